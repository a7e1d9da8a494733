// What all challenges have in common. A challenge's source reads:
//
//     void Build(SceneObject& scene) {
//         ChallengeScene stage(scene);
//         AddCountry(scene, {220, 140});                                    // Scenery.h; Course.h for paint, gates and barriers
//         ZELK_CarController& car = stage.AddPlayer(kCoupe, {0, 0, -50}, kForward, "Drift");
//         auto& challenge = scene.AddChild("Drift Challenge").Add<DriftChallenge>();
//         challenge.SetVehicle(&car);
//         auto& hud = stage.canvas.Add<DriftHUD>();
//         hud.challenge = &challenge;
//         hud.readout = &kit::Label(stage.plate, "", kit::kStrong);
//         hud.resultNotification = &stage.banner;
//         hud.retrySpawn = &stage.MarkPose(car.Host());
//         stage.AddRetry().clicked.Wire(hud, &DriftHUD::Retry);
//     }
//     void content::AddDriftCard() { AddCard({.title = "Drift", .scene = "Scenes/Drift", .goal = ...}, &Build); }
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "challenges/WendmoorTaskNotification.h"
#include "content/panels/PanelKit.h"
#include "content/scenes/Cards.h"
#include "content/scenes/challenges/Challenges.h"
#include "content/scenes/challenges/Marshal.h"
#include "content/settings/DayNight.h"
#include "content/vehicles/Vehicles.h"

class ZELK_CarController;
class ZELK_UI_ModernDashboard;

namespace content {

class ChallengeScene {
public:
    // Services, the driving canvas, an empty HUD and the way home. Driving cannot be resumed from a replay.
    explicit ChallengeScene(engine::SceneObject& scene, float hour = DayNight::kAfternoon);

    // Each keeps its preset, whatever is chosen for all. Others never become the player's.
    ZELK_CarController& AddPlayer(Vehicle vehicle, engine::Vector3 ground, engine::Vector3 forward, std::string_view preset = "Balanced");
    ZELK_CarController& AddOther(Vehicle vehicle, engine::Vector3 ground, engine::Vector3 forward, std::string_view preset = "Balanced",
                                 std::optional<engine::Color> paint = {});

    engine::SceneObject& MarkPose(const engine::SceneObject& object, std::string name = "Retry Pose");  // where it stands now

    // Its object is named "Retry", whatever its words. It repairs, refuels and starts all vehicles added here; wire the challenge to it.
    engine::Button& AddRetry(std::string_view words = "Retry");
    engine::Button& AddAction(std::string_view words, Sign sign, kit::Keys keys);  // beside it

    engine::Text& AddLongStatus();                                // on the plate, for lines of up to 45 characters
    void RaiseCamera(float distance, float height, float pitch);  // m, m, degrees down: where the car would hide the ground ahead

    engine::SceneObject& scene;
    ZELK_UI_ModernDashboard& dashboard;
    engine::SceneObject& canvas;   // always active: the place for the HUD's component
    engine::SceneObject& screen;   // hidden in menus, replays and photo mode; so are the next three
    engine::SceneObject& plate;    // a column in the upper left, below Home; a phone has room for 280 units of its height
    engine::SceneObject& actions;  // a row along the top edge
    QuorvanGames::Wendmoor::WendmoorTaskNotification& banner;
    Marshal& marshal;  // points to Retry, if nothing else is set

private:
    class PitCrew;
    PitCrew& crew;
};

}
