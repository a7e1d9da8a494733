#pragma once

#include <memory>

#include "engine/core/Assets.h"
#include "engine/core/SceneObject.h"

// One template for each manager, which content copies below a vehicle's customizer. An asset of this name.
struct ZELK_CustomizationSetups {
    engine::Ref<engine::SceneObject> customization, decals, neons, paints, sirens, spoilers, upgrades, wheels;

    static std::shared_ptr<ZELK_CustomizationSetups> Instance() {
        return engine::Assets::Load<ZELK_CustomizationSetups>("ZELK_CustomizationSetups");
    }
};
