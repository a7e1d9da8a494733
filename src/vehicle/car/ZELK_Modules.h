#pragma once

#include "vehicle/base/ZELK_Component.h"

// Groups modules: sits on a child of the vehicle's root, with the objects of the modules below it.
class ZELK_Modules : public ZELK_Component {
public:
    static constexpr const char* DefaultName = "ZELK_Modules";
};
