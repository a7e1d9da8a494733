#pragma once

#include <vector>

#include "engine/core/Component.h"
#include "engine/math/Vector.h"
#include "vehicle/base/ZELK_ModuleSlot.h"
#include "vehicle/base/ZELK_Services.h"

namespace engine {
class RigidBody;
}

class ZELK_AeroDynamics;
class ZELK_Audio;
class ZELK_Axle;
class ZELK_Axles;
class ZELK_CarController;
class ZELK_Clutch;
class ZELK_Customizer;
class ZELK_Damage;
class ZELK_DamageMechanics;
class ZELK_DeformationSolver;
class ZELK_Differential;
class ZELK_Engine;
class ZELK_Gearbox;
class ZELK_Input;
class ZELK_Lights;
class ZELK_Lod;
class ZELK_Modules;
class ZELK_OtherAddons;
class ZELK_Particles;
class ZELK_Stability;
class ZELK_WheelCollider;
class ZELK_WheelSolver;

// Knows all modules of a vehicle. Each is found when it is first asked for; null: the vehicle has none.
// They sit on children or grandchildren of the vehicle, or of its ZELK_Modules object.
class ZELK_MainComponent : public engine::Component, public ZELK_Services {
public:
    ZELK_CarController* CarController();
    engine::RigidBody* Rigid();

    ZELK_Input* Inputs();
    ZELK_Engine* Engine();
    ZELK_Clutch* Clutch();
    ZELK_Gearbox* Gearbox();
    ZELK_Axles* AxleManager();
    ZELK_WheelSolver* WheelSolver();
    ZELK_AeroDynamics* AeroDynamics();
    ZELK_Stability* Stability();
    ZELK_Audio* Audio();
    ZELK_Lights* Lights();
    ZELK_Particles* Particles();
    ZELK_Damage* Damage();
    ZELK_DamageMechanics* DamageMechanics();
    ZELK_DeformationSolver* DeformationSolver();
    ZELK_Customizer* Customizer();
    ZELK_Lod* LOD();
    ZELK_OtherAddons* OtherAddonsManager();
    template <class Module>
    Module* Addon(Module* (ZELK_OtherAddons::*module)()) {  // as in Addon(&ZELK_OtherAddons::Nos)
        ZELK_OtherAddons* const manager = OtherAddonsManager();
        return manager ? (manager->*module)() : nullptr;
    }
    ZELK_Modules* ModulesManager();

    // These lists may hold entries that were destroyed since.
    const std::vector<engine::Ref<ZELK_Differential>>& Differentials();
    void UpdateDifferentials();  // collects them anew
    int ActiveDifferentials();   // those that drive an axle now
    const std::vector<engine::Ref<ZELK_WheelCollider>>& AllWheelColliders();

    ZELK_Axle* FrontAxle();  // null with fewer than two axles
    ZELK_Axle* RearAxle();

    // Each is one list for the vehicle's life, filled anew by every call: do not call it while walking the list.
    std::vector<engine::Ref<ZELK_Axle>>& PoweredAxles();
    std::vector<engine::Ref<ZELK_Axle>>& BrakedAxles();
    std::vector<engine::Ref<ZELK_Axle>>& SteeredAxles();
    std::vector<engine::Ref<ZELK_Axle>>& HandbrakedAxles();

    engine::Vector3 CenterPosition();  // m, world: the middle of what the vehicle shows

    void OnCreate() override { GetAllComponents(); }  // introduces all modules to the vehicle

private:
    friend class ZELK_Component;  // registers modules in their slots

    void GetAllComponents();
    template <class Module>
    Module* ResolveModule(ZELK_ModuleSlot<Module>& slot);
    ZELK_Axle* OutermostAxle(float direction);
    std::vector<engine::Ref<ZELK_Axle>>& AxlesWith(bool ZELK_Axle::*flag, std::vector<engine::Ref<ZELK_Axle>>& list);

    engine::Ref<ZELK_CarController> _carController;
    engine::Ref<engine::RigidBody> _rigid;
    ZELK_ModuleSlot<ZELK_Input> _inputs;
    ZELK_ModuleSlot<ZELK_Engine> _engine;
    ZELK_ModuleSlot<ZELK_Clutch> _clutch;
    ZELK_ModuleSlot<ZELK_Gearbox> _gearbox;
    ZELK_ModuleSlot<ZELK_Axles> _axles;
    ZELK_ModuleSlot<ZELK_WheelSolver> _wheelSolver;
    ZELK_ModuleSlot<ZELK_AeroDynamics> _aero;
    ZELK_ModuleSlot<ZELK_Stability> _stability;
    ZELK_ModuleSlot<ZELK_Audio> _audio;
    ZELK_ModuleSlot<ZELK_Lights> _lights;
    ZELK_ModuleSlot<ZELK_Particles> _particles;
    ZELK_ModuleSlot<ZELK_Damage> _damage;
    ZELK_ModuleSlot<ZELK_DamageMechanics> _damageMechanics;
    ZELK_ModuleSlot<ZELK_DeformationSolver> _deformationSolver;
    ZELK_ModuleSlot<ZELK_Customizer> _customizer;
    ZELK_ModuleSlot<ZELK_Lod> _LOD;
    ZELK_ModuleSlot<ZELK_OtherAddons> _otherAddons;
    engine::Ref<ZELK_Modules> _modulesManager;

    std::vector<engine::Ref<ZELK_Differential>> _differentials;
    bool differentialsCollected = false;
    std::vector<engine::Ref<ZELK_WheelCollider>> _allWheelColliders;
    std::vector<engine::Ref<ZELK_Axle>> _poweredAxles, _brakedAxles, _steeredAxles, _handbrakedAxles;
    engine::Ref<engine::SceneObject> _centerPosition;
};
