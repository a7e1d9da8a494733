/*
 * Swaps the look, and if asked the radius, of a vehicle's wheels for a set from the catalogue, and
 * can undo it. The stock parts below each wheel model are hidden rather than destroyed, and a copy
 * of the template is hung there instead. A change begins by taking off the set fitted before, so
 * sets never pile up. hiddenWheelParts and stockRadii collect what Restore needs to bring the
 * stock wheels back. Initialize applies the loadout's choice without saving it again; UpdateWheel
 * is the path that also saves.
 */
#include "ui/customization/ZELK_VehicleUpgrade_WheelManager.h"

#include <algorithm>

#include "damage/tire/ZELK_TireDeformation.h"
#include "engine/core/Log.h"
#include "engine/core/World.h"
#include "ui/customization/ZELK_ChangableWheels.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/car/ZELK_GetBounds.h"
#include "vehicle/drivetrain/ZELK_Axles.h"
#include "vehicle/drivetrain/ZELK_Engine.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;
using WheelManager = ZELK_VehicleUpgrade_WheelManager;

namespace {

// A missing catalogue counts as an empty one. std::ssize is signed, so a negative index is
// compared correctly.
bool InCatalog(int index) {
    const ZELK_ChangableWheels* const catalog = ZELK_Services::ZELKChangableWheels();
    return catalog && index >= 0 && index < std::ssize(catalog->wheels);
}

SceneObject* TemplateAt(int index) { return InCatalog(index) ? ZELK_Services::ZELKChangableWheels()->wheels[index].wheel.get() : nullptr; }

// The top speed stays what it was, whatever the size of the wheels.
void Regear(ZELK_CarController& car) {
    if (ZELK_Engine* engine = car.Engine(); engine && engine->autoCalculateDifferentialRatio) engine->UpdateMaximumSpeed();
}

}

void WheelManager::Initialize() {
    const ZELK_CustomizationLoadout* const loadout = Loadout();
    if (!loadout) return;
    // The copy has to be taken before any set is fitted: afterwards the stock parts are hidden and
    // a fitted wheel hangs below the model, and both would be copied.
    DefaultWheelObj();

    int index = loadout->wheel;
    if (index != kStock && !TemplateAt(index)) {
        Log::Warning("ZELK: the saved wheel " + std::to_string(index) + " is no longer in ZELK_ChangableWheels; using the stock wheels.");
        index = kStock;
    }
    UpdateWheelWithoutSave(index);
}

void WheelManager::UpdateWheel(int index) {
    if (UpdateWheelWithoutSave(index)) Keep();
}

bool WheelManager::UpdateWheelWithoutSave(int index) {
    if (index == kStock) {
        Restore();
    } else if (SceneObject* wheelTemplate = TemplateAt(index)) {
        wheelIndex = index;
        ChangeWheels(wheelTemplate, true);
    } else {
        // TemplateAt gives null both for an index outside the list and for an entry without a
        // wheel; asking InCatalog again tells the two apart for the log.
        Log::Error(InCatalog(index) ? "ZELK_ChangableWheels wheel at index " + std::to_string(index) + " is null"
                                    : "ZELK_ChangableWheels doesn't have wheelIndex " + std::to_string(index));
        return false;
    }
    return true;
}

void WheelManager::ChangeWheels(SceneObject* wheelTemplate, bool applyRadius) {
    ZELK_CarController* const car = CarController();
    if (!wheelTemplate || !wheelTemplate->Active() || !car || car->AllWheelColliders().empty()) return;
    // The old copies are children of the wheel models, so they must be gone before HideBelow runs,
    // or they would be recorded as stock parts.
    TakeOffFittedWheels(*car);

    const float radius = ZELK_GetBounds::MaxBoundsExtent(*wheelTemplate);
    for (const Ref<ZELK_WheelCollider>& wheel : car->AllWheelColliders()) {
        if (!wheel || !wheel->wheelModel) continue;
        HideBelow(*wheel->wheelModel);
        FitCopy(*wheelTemplate, *wheel);
        if (applyRadius) FitRadius(*wheel, radius);
    }
    // Done once, after the loop, so that the engine works with the new radius on all the wheels.
    if (applyRadius) Regear(*car);
}

void WheelManager::Restore() {
    wheelIndex = kStock;
    ZELK_CarController* const car = CarController();
    if (!car) return;
    TakeOffFittedWheels(*car);
    for (const Ref<SceneObject>& part : std::exchange(hiddenWheelParts, {}))
        if (part) part->SetActive(true);

    // No recorded radius means that none was changed, so the gearing can stay as it is.
    if (stockRadii.empty()) return;
    for (const auto& [wheel, radius] : std::exchange(stockRadii, {}))
        if (wheel) wheel->SetFittedRadius(radius);
    Regear(*car);
}

void WheelManager::TakeOffFittedWheels(ZELK_CarController& car) {
    if (ZELK_Axles* axles = car.AxleManager(); axles && axles->TireDeformation()) axles->TireDeformation()->RefreshWheelModels();
    // Destroyed at once rather than later, because ChangeWheels walks the same children straight
    // after this.
    for (const Ref<SceneObject>& wheel : std::exchange(instantiatedWheels, {})) World::DestroyNow(wheel);
}

// The object itself stays on, since the new wheel hangs from it. Only parts found active are
// recorded: Restore then leaves off what was off before, and a second set doesn't record the same
// parts twice.
void WheelManager::HideBelow(const SceneObject& object) {
    for (SceneObject* part : object.Children()) {
        if (part->Active()) hiddenWheelParts.emplace_back(part);
        part->SetActive(false);
        HideBelow(*part);
    }
}

void WheelManager::FitCopy(const SceneObject& wheelTemplate, const ZELK_WheelCollider& wheel) {
    SceneObject& copy = World::Instantiate(wheelTemplate, wheel.wheelModel.get());
    copy.SetLocalPosition({});
    copy.SetLocalRotation({});
    // Wheels at a positive x are mirrored so that one template serves both sides: a scale of (1.2,
    // 1.2, 1.2) becomes (-1.2, 1.2, 1.2).
    if (wheel.Host().LocalPosition().x > 0) copy.SetLocalScale(copy.LocalScale() * Vector3(-1, 1, 1));
    instantiatedWheels.emplace_back(&copy);
}

void WheelManager::FitRadius(ZELK_WheelCollider& wheel, float radius) {
    // Only the first radius of a wheel is the stock one. Going from 0.30 to 0.34 and then to 0.38
    // must keep 0.30 alone; a second entry of 0.34 would be applied last by Restore.
    if (std::ranges::none_of(stockRadii, [&](const StockRadius& known) { return known.wheel == &wheel; }))
        stockRadii.push_back({&wheel, wheel.FittedRadius()});
    wheel.SetFittedRadius(radius);
}

SceneObject* WheelManager::DefaultWheelObj() {
    if (defaultWheelObj || !CarController()) return defaultWheelObj.get();
    for (const Ref<ZELK_WheelCollider>& wheel : CarController()->AllWheelColliders()) {
        if (!wheel || !wheel->wheelModel) continue;
        defaultWheelObj = &World::Instantiate(*wheel->wheelModel, Host().Position(), Host().Rotation(), &Host());
        defaultWheelObj->SetLocalScale(Vector3{1});
        defaultWheelObj->SetActive(false);
        break;
    }
    return defaultWheelObj.get();
}

void WheelManager::OnDestroy() {
    // The fitted wheels are parented to the wheel models, not to this object, so they are removed
    // explicitly.
    for (const Ref<SceneObject>& wheel : instantiatedWheels) World::Destroy(wheel);
    World::Destroy(defaultWheelObj);
}
