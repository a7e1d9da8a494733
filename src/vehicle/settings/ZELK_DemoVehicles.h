#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/Ref.h"

class ZELK_CarController;

// The vehicles that the demo offers, an asset of this name.
class ZELK_DemoVehicles {
public:
    std::vector<engine::Ref<ZELK_CarController>> vehicles;  // templates, in the order of the menus

    static std::shared_ptr<ZELK_DemoVehicles> Instance();  // null: the program has none
    static std::string GetDisplayName(std::string_view vehicleName);
};
