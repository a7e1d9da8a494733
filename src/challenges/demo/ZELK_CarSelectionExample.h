#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/core/WiredEvent.h"
#include "vehicle/base/ZELK_GenericComponent.h"

namespace engine {
class FadeGroup;
}
class ZELK_Camera;
class ZELK_CarController;

// A showroom: all of the demo's vehicles stand in one place, and one of them is shown. The choice is remembered.
class ZELK_CarSelectionExample : public ZELK_GenericComponent {
public:
    static constexpr std::string_view kSelectionKey = "SelectedZELKVehicle";  // of the preference: an index into the registry

    engine::Ref<engine::SceneObject> spawnPosition;
    engine::Ref<ZELK_Camera> KWEPCamera;  // none: the player's
    bool isNight = false;                 // vehicles come with their low beams on
    std::string nextScene;                // after the choice; empty: it is driven here
    bool warmUpAllVehicles = true;
    float warmUpTimeoutPerVehicle = 10;              // s, at least 1
    engine::Ref<engine::FadeGroup> menuCanvasGroup;  // locked during the warm-up
    engine::WiredEvent<> onWarmUpCompleted;

    std::vector<engine::Ref<ZELK_CarController>> spawnedVehicles;
    int selectedIndex = 0;

    bool IsWarmingUp() const { return warmingUp; }
    float WarmUpProgress() const;  // 0..1

    // For buttons
    void NextVehicle() { Browse(1); }
    void PreviousVehicle() { Browse(-1); }
    void SpawnVehicle();  // shows the selected one
    void SelectVehicle();
    void DeSelectVehicle();
    void OpenScene();

    void OnStart() override;
    void OnDisable() override;

private:
    void CreateVehicles();
    engine::Routine WarmUpAll();
    engine::Routine WarmUp(int index);
    void SetWarmingUp(bool state);
    void Browse(int step);
    void ShowOnly(int index);
    ZELK_CarController* Selected() const;
    void Circle(bool circling);

    bool warmingUp = false;
    int warmUpDone = 0, warmUpTotal = 0;
};
