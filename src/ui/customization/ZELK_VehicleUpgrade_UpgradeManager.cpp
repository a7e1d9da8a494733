/*
 * Raises engine torque, brake torque, traction help and top speed by upgrade level. The manager
 * sets a track's level and then calls UpdateStats, which computes the new value from the
 * remembered stock value and writes it to the vehicle. Because the result never builds on an
 * already raised value, a level can be applied repeatedly or lowered again. Upgrade also keeps the
 * new level, while Initialize reads the levels back from the loadout.
 */
#include "ui/customization/ZELK_VehicleUpgrade_UpgradeManager.h"

#include "engine/core/Log.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/control/ZELK_Stability.h"
#include "vehicle/drivetrain/ZELK_Axle.h"
#include "vehicle/drivetrain/ZELK_Axles.h"
#include "vehicle/drivetrain/ZELK_Differential.h"
#include "vehicle/drivetrain/ZELK_Engine.h"

using namespace engine;
using Track = ZELK_VehicleUpgrade_Track;
using FieldTrack = ZELK_VehicleUpgrade_FieldTrack;
using UpgradeManager = ZELK_VehicleUpgrade_UpgradeManager;

// Changes the number only; the vehicle follows at the next UpdateStats.
void Track::SetLevel(int newLevel) {
    if (newLevel <= kTopLevel) level = newLevel;
}

// With an efficiency of 1.2, a value of 1000 at level 2 lies 2/5 of the way to 1200, which is
// 1080. Without the cast, integer division would give 0 for levels 1 to 4.
float Track::Raised(float value, int atLevel) const { return Mix(value, value * efficiency, static_cast<float>(atLevel) / kTopLevel); }

void Track::Restore() {
    level = 0;
    UpdateStats();
}

void Track::GiveUp(const char* error) {
    Log::Error(error);
    SetEnabled(false);
}

// Engine and handling

std::optional<float> FieldTrack::Value() { return Field() ? std::optional(*Field()) : std::nullopt; }

void FieldTrack::UpdateStats() {
    float* const field = Field();
    if (!field) return GiveUp(missing);
    // Taken only while unset. If it were read again at level 5 with an efficiency of 1.15, 400
    // would become 460 and then 529.
    if (stock <= 0) stock = *field;
    *field = Raised(stock, Level());
}

void FieldTrack::Restore() {
    SetLevel(0);
    // Without the module only the level is reset; UpdateStats would log an error and switch the
    // track off.
    if (Field()) UpdateStats();
}

void FieldTrack::OnFrame() {
    if (!Field()) GiveUp(missing);
}

ZELK_VehicleUpgrade_Engine::ZELK_VehicleUpgrade_Engine()
    : FieldTrack(1.15f, "Engine couldn't found in the vehicle. ZELK_VehicleUpgrade_Engine needs it to upgrade the engine level") {}

float* ZELK_VehicleUpgrade_Engine::Field() {
    ZELK_Engine* const motor = CarController() ? CarController()->Engine() : nullptr;
    return motor ? &motor->maximumTorqueAsNM : nullptr;
}

ZELK_VehicleUpgrade_Handling::ZELK_VehicleUpgrade_Handling()
    : FieldTrack(1.2f, "Stability component couldn't found in the vehicle. ZELK_VehicleUpgrade_Handling needs it to upgrade handling") {}

float* ZELK_VehicleUpgrade_Handling::Field() {
    ZELK_Stability* const stability = CarController() ? CarController()->Stability() : nullptr;
    return stability ? &stability->tractionHelperStrength : nullptr;
}

// Brakes

std::optional<float> ZELK_VehicleUpgrade_Brake::Value() {
    const ZELK_Axle* const front = CarController() ? CarController()->FrontAxle() : nullptr;
    return front ? std::optional(front->maxBrakeTorque) : std::nullopt;
}

void ZELK_VehicleUpgrade_Brake::UpdateStats() {
    ZELK_Axles* const axles = CarController() ? CarController()->AxleManager() : nullptr;
    if (!axles || axles->Axles().empty())
        return GiveUp("Axles couldn't found in your vehicle. ZELK_VehicleUpgrade_Brake needs it to upgrade the brake level.");
    // Must come before the loop, which raises the front axle's torque too. Without a front axle
    // stock stays unset, but the axles are still raised, each from its own stock torque.
    if (stock <= 0) stock = Value().value_or(stock);
    for (const Ref<ZELK_Axle>& axle : axles->Axles())
        if (axle) axle->maxBrakeTorque = Raised(StockOf(*axle), Level());
}

// Taken once for each axle: later it would be the upgraded torque.
float ZELK_VehicleUpgrade_Brake::StockOf(ZELK_Axle& axle) {
    // An axle that joins later gets its own entry on the first call for it, while the known ones
    // keep theirs.
    for (const StockBrake& known : defAxleBrakes)
        if (known.axle == &axle) return known.torque;
    defAxleBrakes.push_back({&axle, axle.maxBrakeTorque});
    return axle.maxBrakeTorque;
}

// Speed

std::optional<float> ZELK_VehicleUpgrade_Speed::Value() {
    const ZELK_Engine* const motor = CarController() ? CarController()->Engine() : nullptr;
    return motor ? std::optional(motor->maximumSpeed) : std::nullopt;
}

void ZELK_VehicleUpgrade_Speed::UpdateStats() {
    // This check also guarantees the car controller and the engine that the next line
    // dereferences.
    if (!Value()) return GiveUp("Engine couldn't found in the vehicle. ZELK_VehicleUpgrade_Speed needs it to upgrade the speed level");
    ZELK_Engine& motor = *CarController()->Engine();
    // exchange returns the old flag and sets it, so the capture runs once, before maximumSpeed is
    // overwritten below.
    if (!std::exchange(baseCaptured, true)) CaptureBase(*CarController());

    // At the top level the factor is 1.1: a stock speed of 200 becomes 220, and a final drive of
    // 3.3 becomes 3.3 / 1.1 = 3.
    const float factor = Raised(1, Level());
    motor.maximumSpeed = factor * stock;
    // Here the ratios are left to the engine, so the stock ones are not written.
    if (motor.autoCalculateDifferentialRatio) return motor.UpdateMaximumSpeed();
    // An efficiency of zero or less can bring the factor down to this, and the ratios are divided
    // by it.
    if (factor <= 0) return;
    for (const auto& [differential, ratio] : stockDifferentials)
        if (differential && differential->Host().Active() && differential->connectedAxle) differential->finalDriveRatio = ratio / factor;
}

void ZELK_VehicleUpgrade_Speed::CaptureBase(ZELK_CarController& car) {
    stock = car.Engine()->maximumSpeed;
    const auto capture = [this](ZELK_Differential& found) { stockDifferentials.push_back({&found, found.finalDriveRatio}); };
    // Inactive differentials are captured as well, so one that is switched on later has a stock
    // ratio for the next UpdateStats.
    car.Host().Each<ZELK_Differential>(capture, Inactive::Include);
}

// The manager

void UpgradeManager::Initialize() {
    const ZELK_CustomizationLoadout* const loadout = Loadout();
    if (!loadout) return;
    // Unlike Apply, this runs UpdateStats even if the stored level is above the top: SetLevel then
    // keeps the present level, and that one is applied.
    const auto start = [](Track& track, int stored) {
        track.SetLevel(stored);
        track.UpdateStats();
    };
    start(Engine(), loadout->engineLevel);
    start(Brake(), loadout->brakeLevel);
    start(Handling(), loadout->handlingLevel);
    start(Speed(), loadout->speedLevel);
}

void UpgradeManager::Apply(Track& track, int level) {
    if (level > Track::kTopLevel) return;
    track.SetLevel(level);
    track.UpdateStats();
}

void UpgradeManager::Upgrade(Track& track) {
    // At the top it returns before Keep, so nothing is stored when nothing changes.
    if (track.Level() >= Track::kTopLevel) return;
    Apply(track, track.Level() + 1);
    Keep();
}

void UpgradeManager::Restore() {
    Engine().Restore();
    Brake().Restore();
    Handling().Restore();
    Speed().Restore();
}

void UpgradeManager::WriteTo(ZELK_CustomizationLoadout& loadout) {
    loadout.engineLevel = EngineLevel();
    loadout.brakeLevel = BrakeLevel();
    loadout.handlingLevel = HandlingLevel();
    loadout.speedLevel = SpeedLevel();
}
