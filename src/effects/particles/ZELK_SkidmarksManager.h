#pragma once

#include <vector>

#include "engine/math/Vector.h"
#include "vehicle/base/ZELK_Singleton.h"

class ZELK_Skidmarks;

// Keeps what sliding tyres leave behind: one mesh of marks for each kind of ground, made from that ground's template.
class ZELK_SkidmarksManager : public ZELK_Singleton<ZELK_SkidmarksManager> {
public:
    static constexpr int kExecutionOrder = -50;

    std::vector<engine::Ref<ZELK_Skidmarks>> skidmarks;  // by ground; absent where tyres leave no marks
    std::vector<int> skidmarksIndexes;                   // by ground, what AddSkidMark returned last

    // As ZELK_Skidmarks::AddSkidMark; -1 also for a ground without marks.
    int AddSkidMark(engine::Vector3 position, engine::Vector3 normal, float intensity, float width, int lastIndex, int groundIndex);
    void CleanSkidmarks();
    void CleanSkidmarks(int groundIndex);

    void OnCreate() override;

private:
    ZELK_Skidmarks* MarksOn(int groundIndex) const;  // null: none
};
