#pragma once

#include <memory>

#include "engine/core/AtStart.h"

class ZELK_ChangableWheels;
class ZELK_GroundMaterials;
class ZELK_Settings;

// Copies of the shipped assets that may be changed while the program runs. They outlive scenes, not the program.
class ZELK_RuntimeSettings {
public:
    static ZELK_Settings& ZELKSettingsInstance();                // without a shipped asset: one with default values
    static ZELK_GroundMaterials* ZELKGroundMaterialsInstance();  // null: none is shipped
    static ZELK_ChangableWheels* ZELKChangableWheelsInstance();  // null: none is shipped

    static void Clear();  // the next readers get new copies

private:
    inline static const engine::AtStart clearAtStart{&Clear};

    inline static std::shared_ptr<ZELK_Settings> _runtimeInstance;
    inline static std::shared_ptr<ZELK_GroundMaterials> _ZELKGroundMaterials;
    inline static std::shared_ptr<ZELK_ChangableWheels> _ZELKChangableWheels;
};
