/*
 * Lets the player browse demo vehicles and take one over. All of them are spawned at the start and
 * switched off, and ShowOnly keeps one visible at the spawn place. If asked to, WarmUpAll first
 * shows each in turn until its soft body is built; meanwhile warmingUp blocks browsing and
 * selecting. Afterwards, selectedIndex decides what is shown and what SelectVehicle hands to the
 * player. DeSelectVehicle brings that car back and lets the camera circle again.
 */
#include "challenges/demo/ZELK_CarSelectionExample.h"

#include "camera/ZELK_Camera.h"
#include "camera/ZELK_CameraCarSelection.h"
#include "challenges/demo/WarmUp.h"
#include "engine/core/Log.h"
#include "engine/core/Preferences.h"
#include "engine/core/Scenes.h"
#include "engine/core/Strings.h"
#include "engine/ui/FadeGroup.h"
#include "ui/Widgets.h"
#include "vehicle/ZELK.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/settings/ZELK_DemoVehicles.h"
#include "vehicle/trailer/ZELK_TrailerController.h"

using namespace engine;

float ZELK_CarSelectionExample::WarmUpProgress() const { return warm_up::Progress(warmUpDone, warmUpTotal); }

void ZELK_CarSelectionExample::OnStart() {
    if (!KWEPCamera) KWEPCamera = ZELKSceneManager().activePlayerCamera;
    // The stored index may be too high for the present list; SpawnVehicle clamps it before use.
    selectedIndex = Preferences::Int(kSelectionKey);
    CreateVehicles();
}

void ZELK_CarSelectionExample::OnDisable() {
    if (!warmingUp) return;
    // A warm-up cut short would never reach its own end, so the menu has to be released here.
    StopRoutines();
    SetWarmingUp(false);
}

void ZELK_CarSelectionExample::CreateVehicles() {
    const auto registry = ZELK_DemoVehicles::Instance();
    if (!registry)
        return Log::Error(
            "ZELK_DemoVehicles registry not found. Import the Demo Content package (Welcome Window > Demos) before using the car selection "
            "example.");
    for (const Ref<ZELK_CarController>& source : registry->vehicles) {
        ZELK_CarController* const car =
            source ? ZELK::SpawnKWEP(source.get(), spawnPosition->Position(), spawnPosition->Rotation(), false, false, false) : nullptr;
        // Vehicles that could not be spawned leave no gap, so an index counts the spawned ones,
        // not those of the registry.
        if (!car) continue;
        if (isNight) warm_up::SwitchOnLowBeams(*car);
        car->Host().SetActive(false);
        spawnedVehicles.push_back(car);
    }
    if (warmUpAllVehicles && !spawnedVehicles.empty()) StartRoutine(WarmUpAll());
    else SpawnVehicle();
    Circle(true);
}

Routine ZELK_CarSelectionExample::WarmUpAll() {
    warmUpDone = 0;
    warmUpTotal = static_cast<int>(spawnedVehicles.size());
    SetWarmingUp(true);
    for (int i = 0; i < warmUpTotal; ++i) {
        // A vehicle may be destroyed during the waits. It still counts as done, so that the
        // progress reaches 1.
        const bool present = static_cast<bool>(spawnedVehicles[i]);
        if (present) co_await WarmUp(i);
        ++warmUpDone;
        if (present) co_await NextFrame();
    }
    SetWarmingUp(false);
    // The warm-up left the last vehicle visible. The selected one is back before the listeners are
    // told.
    SpawnVehicle();
    onWarmUpCompleted.Raise();
}

Routine ZELK_CarSelectionExample::WarmUp(int index) {
    // The vehicle must be active first, since Build neither hurries nor waits for a solver that is
    // not.
    ShowOnly(index);
    warm_up::Build build(*spawnedVehicles[index], warmUpTimeoutPerVehicle);
    // The usual pace comes back when build goes out of scope, also after a timeout.
    build.Hurry();
    // Ends when the solver is finished, gone or disabled, or when the time is up; only an
    // unfinished one is worth a warning.
    while (build.WorthWaiting()) {
        const Wait next = Time::scale > 0 ? NextPhysicsStep() : NextFrame();  // while time stands, no step would come
        co_await next;
    }
    if (build.Unfinished())
        Log::Warning("ZELK_CarSelectionExample: warm-up of '" + spawnedVehicles[index]->Host().name + "' timed out after " +
                     ToText(build.Timeout(), "F1") +
                     "s. Its deformation solver had not finished building; the first switch onto this vehicle may still stutter.");
}

void ZELK_CarSelectionExample::SetWarmingUp(bool state) {
    warmingUp = state;
    if (menuCanvasGroup) menuCanvasGroup->interactable = menuCanvasGroup->blocksPointer = !state;
}

void ZELK_CarSelectionExample::Browse(int step) {
    const int count = static_cast<int>(spawnedVehicles.size());
    if (warmingUp || count == 0) return;
    // Adding the count keeps a step back from going negative: of 5 vehicles, -1 from the first
    // gives (0 - 1 + 5) % 5 = 4. A step must not go below -count.
    selectedIndex = (std::clamp(selectedIndex, 0, count - 1) + step + count) % count;
    SpawnVehicle();
}

void ZELK_CarSelectionExample::SpawnVehicle() {
    if (spawnedVehicles.empty()) return;
    selectedIndex = std::clamp(selectedIndex, 0, static_cast<int>(spawnedVehicles.size()) - 1);
    ShowOnly(selectedIndex);
}

void ZELK_CarSelectionExample::ShowOnly(int index) {
    // Hiding all first means that nobody has to know which one was visible.
    for (const Ref<ZELK_CarController>& car : spawnedVehicles) widgets::ShowHost(car, false);
    widgets::ShowHost(spawnedVehicles[index], true);
}

ZELK_CarController* ZELK_CarSelectionExample::Selected() const {
    return selectedIndex >= 0 && selectedIndex < std::ssize(spawnedVehicles) ? spawnedVehicles[selectedIndex].get() : nullptr;
}

void ZELK_CarSelectionExample::Circle(bool circling) {
    if (auto* orbit = KWEPCamera ? KWEPCamera->Host().Get<ZELK_CameraCarSelection>() : nullptr) orbit->SetEnabled(circling);
}

void ZELK_CarSelectionExample::SelectVehicle() {
    ZELK_CarController* const car = Selected();
    if (warmingUp || !car) return;
    if (ZELK_Camera* camera = ZELKSceneManager().activePlayerCamera.get()) camera->ChangeCamera(ZELK_Camera::CameraMode::TPS);
    ZELK::RegisterPlayerVehicle(car, true, true);
    car->StartEngine();
    // Stored before the next scene is opened, so that the choice is already there for it.
    Preferences::SetInt(kSelectionKey, selectedIndex);
    Circle(false);
    if (!nextScene.empty()) OpenScene();
}

void ZELK_CarSelectionExample::DeSelectVehicle() {
    ZELK_CarController* const car = Selected();
    if (!car) return;
    if (ZELK_Camera* camera = ZELKSceneManager().activePlayerCamera.get()) {
        camera->ChangeCamera(ZELK_Camera::CameraMode::TPS);
        camera->ResetCamera();
    }
    ZELK::DeRegisterPlayerVehicle();
    // Detached before the move, so that the car returns to the spawn place alone.
    if (ZELK_TrailerController* trailer = car->ConnectedTrailer()) trailer->DetachTrailer();
    ZELK::Transport(car, spawnPosition->Position(), spawnPosition->Rotation());
    car->KillEngine();
    car->SetCanControl(false);
    Circle(true);
}

void ZELK_CarSelectionExample::OpenScene() {
    if (!Scenes::Load(nextScene)) Log::Warning("ZELK_CarSelectionExample: there is no scene '" + nextScene + "'. Correct Next Scene.");
}
