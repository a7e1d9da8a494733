#pragma once

#include <string>
#include <vector>

#include "vehicle/base/ZELK_GenericComponent.h"

namespace engine {
class Button;
}
class ZELK_CarController;
class ZELK_FeatureLabUI;

// A bar of buttons, each of which puts another vehicle in the place of the player's, at its speed.
class ZELK_FeatureLabVehicleSelector : public ZELK_GenericComponent {
public:
    std::vector<engine::Ref<ZELK_CarController>> vehiclePrefabs;  // templates, in the bar's order; an empty one is left out
    std::vector<std::string> displayNames;                        // in the same order; empty: the template's own
    engine::Ref<engine::SceneObject> spawnPoint;                  // of a vehicle that replaces none
    engine::Ref<ZELK_FeatureLabUI> ui;                            // holds the bar; none: the scene's

    void Spawn(int index);
    std::string DisplayName(int index) const;
    int SelectedIndex() const { return selectedIndex; }  // of the template spawned last; -1: none yet

    void OnStart() override;

private:
    engine::Routine BuildWhenPanelIsReady();
    void BuildBar();
    void Highlight();

    std::vector<engine::Ref<engine::Button>> buttons;
    std::vector<int> buttonSourceIndices;  // the template behind each
    int selectedIndex = -1;
};
