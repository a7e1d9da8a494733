/*
 * Swaps the player's car for one built from a list of prefabs, and fills the panel's selector bar
 * with a button for each slot that holds one. At the start it begins to wait for the panel and, if
 * the player has no car yet, spawns the first prefab. Each spawn hands the old car's place and
 * motion to the new one, then marks its button. `buttons` and `buttonSourceIndices` run in
 * parallel, because empty slots get no button, while `selectedIndex` counts slots.
 */
#include "featurelab/panel/ZELK_FeatureLabVehicleSelector.h"

#include "engine/core/Strings.h"
#include "engine/core/World.h"
#include "engine/math/Rotation.h"
#include "engine/physics/RigidBody.h"
#include "engine/ui/Button.h"
#include "engine/ui/Element.h"
#include "engine/ui/Image.h"
#include "engine/ui/Stack.h"
#include "featurelab/ZELK_FeatureLab.h"
#include "featurelab/panel/ZELK_FeatureLabUI.h"
#include "featurelab/panel/ZELK_FeatureLabUIFactory.h"
#include "ui/customization/ZELK_Customizer.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/settings/ZELK_DemoVehicles.h"

using namespace engine;
using Selector = ZELK_FeatureLabVehicleSelector;
using UI = ZELK_FeatureLabUIFactory;

namespace {

constexpr float kDrop = 0.5f;  // m from which the new vehicle falls into place

struct Motion {
    Vector3 position = kUp;  // m
    Quaternion rotation;
    Vector3 velocity, spin;  // m/s, rad/s
};

// Upright, so that a swap also rights a car that lies on its roof.
Motion MotionOf(ZELK_CarController& car) {
    const RigidBody& body = *car.Rigid();
    return {car.Host().Position(), TurnAbout(kUp, ToEuler(car.Host().Rotation()).y), body.Velocity(), body.AngularVelocity()};
}

// Without a place the defaults of Motion apply: no speed, and a position one kUp above the origin,
// to which Launch adds its drop.
Motion AtRest(const SceneObject* place) { return place ? Motion{.position = place->Position(), .rotation = place->Rotation()} : Motion{}; }

ZELK_CarController& Launch(const ZELK_CarController& prefab, const Motion& motion) {
    ZELK_CarController& car = World::Instantiate(prefab, motion.position + kUp * kDrop, motion.rotation);
    car.Host().SetActive(true);
    car.Rigid()->SetVelocity(motion.velocity);
    car.Rigid()->SetAngularVelocity(motion.spin);
    return car;
}

}

void Selector::OnStart() {
    StartRoutine(BuildWhenPanelIsReady());
    if (!ZELKSceneManager().activePlayerVehicle) Spawn(0);
}

// A missing or empty name falls back to one derived from the prefab. The slot must hold a prefab;
// both callers check that first.
std::string Selector::DisplayName(int index) const {
    if (index < std::ssize(displayNames) && !displayNames[index].empty()) return displayNames[index];
    return ZELK_DemoVehicles::GetDisplayName(vehiclePrefabs.at(index)->Host().name);
}

void Selector::Spawn(int index) {
    if (index < 0 || index >= std::ssize(vehiclePrefabs) || !vehiclePrefabs[index]) return;
    // Kept in a local because RegisterPlayer replaces the active vehicle. The old car is destroyed
    // last: its motion is needed for the launch, and this way the manager already has its
    // successor.
    ZELK_CarController* const old = ZELKSceneManager().activePlayerVehicle.get();
    ZELK_CarController& car = Launch(*vehiclePrefabs[index], old ? MotionOf(*old) : AtRest(spawnPoint.get()));
    ZELKSceneManager().RegisterPlayer(&car, true, true);
    if (ZELK_Customizer* customizer = car.Customizer()) customizer->autoSave = false;  // experiments are no loadout
    if (old) World::Destroy(&old->Host());

    // An anchor that is already set stays.
    if (ZELK_FeatureLab* lab = ZELK_FeatureLab::Instance(); lab && !lab->spawnAnchor) lab->spawnAnchor = spawnPoint;
    selectedIndex = index;
    Highlight();
    if (ui) ui->ShowToast(DisplayName(index) + " spawned");
}

// The bar

Routine Selector::BuildWhenPanelIsReady() {
    constexpr int kPatience = 300;  // frames
    // Gives up quietly after 300 frames, about 5 seconds at 60 per second. The cars work without
    // the bar.
    for (int frame = 0; frame < kPatience; ++frame) {
        if (!ui || !ui->SelectorBarRoot())
            if (auto* found = World::Find<ZELK_FeatureLabUI>()) ui = found;
        if (ui && ui->SelectorBarRoot()) co_return BuildBar();
        co_await NextFrame();
    }
}

void Selector::BuildBar() {
    Element& bar = UI::RectOf(UI::Panel("Bg", ui->SelectorBarRoot()->Host(), UI::PanelBg));
    UI::Fill(bar);
    Stack& row = UI::VLayout(bar, 6, 8, true);
    // Turns the vertical stack into a row whose buttons fill the bar's height.
    row.horizontal = row.stretchHeight = true;

    for (int i = 0; i < std::ssize(vehiclePrefabs); ++i) {
        if (!vehiclePrefabs[i]) continue;
        Button& button = UI::TextButton("Vehicle_" + ToText(i), bar.Host(), DisplayName(i), UI::RowBg, UI::TextMain, 12);
        button.clicked.Wire(*this, &Selector::Spawn, i);
        buttons.push_back(&button);
        buttonSourceIndices.push_back(i);
    }
    Highlight();
}

void Selector::Highlight() {
    // The first spawn can come before the bar exists. Then there is nothing to colour, and
    // BuildBar calls this again at its end.
    for (std::size_t i = 0; i < buttons.size(); ++i)
        if (buttons[i]) UI::SetBackground(*buttons[i], buttonSourceIndices[i] == selectedIndex ? UI::AccentAt(0.25f) : UI::RowBg);
}
