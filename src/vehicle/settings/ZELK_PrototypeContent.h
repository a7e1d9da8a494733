#pragma once

#include <memory>
#include <vector>

#include "engine/core/Ref.h"

class ZELK_CarController;

// Plain vehicles for trying things out, an asset of this name.
class ZELK_PrototypeContent {
public:
    std::vector<engine::Ref<ZELK_CarController>> vehicles;  // templates

    static std::shared_ptr<ZELK_PrototypeContent> Instance();  // null: the program has none
};
