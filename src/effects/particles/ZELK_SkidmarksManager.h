#pragma once

#include "engine/math/Vector.h"
#include "vehicle/base/ZELK_Singleton.h"

// Draws what sliding tyres leave on the ground.
class ZELK_SkidmarksManager : public ZELK_Singleton<ZELK_SkidmarksManager> {
public:
    static constexpr int kExecutionOrder = -50;

    // The index of the new section, to be given back as lastIndex; -1: none was drawn. Width in m.
    int AddSkidMark(engine::Vector3 /*position*/, engine::Vector3 /*normal*/, float /*intensity*/, float /*width*/, int /*lastIndex*/,
                    int /*groundIndex*/) {
        return -1;
    }
    void CleanSkidmarks() {}
    void CleanSkidmarks(int /*index*/) {}
};
