/*
 * Sets up what a challenge scene needs before its own rules: services, canvases, a plate for
 * figures, a row of buttons, a result banner and the vehicles. The constructor builds these in a
 * fixed order, after which a challenge adds cars and buttons through the methods. Every car added
 * here is also handed to the PitCrew. A click on Retry makes it repair and refuel them and has the
 * Marshal start anew; resetting the challenge itself is left to the caller, who wires it to the
 * returned button.
 */
#include "content/scenes/challenges/ChallengeScene.h"

#include <algorithm>

#include "camera/ZELK_Camera.h"
#include "content/panels/DrivingCanvas.h"
#include "content/panels/DrivingPanels.h"
#include "content/panels/MainMenu.h"
#include "content/scenes/Hub.h"
#include "content/scenes/SceneKit.h"
#include "content/workshop/Customizing.h"
#include "damage/ZELK_Damage.h"
#include "engine/core/Screen.h"
#include "engine/ui/FadeGroup.h"
#include "engine/ui/LayoutHints.h"
#include "replay/ZELK_ReplayDirector.h"
#include "vehicle/ZELK.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/drivetrain/ZELK_FuelTank.h"
#include "vehicle/drivetrain/ZELK_Gearbox.h"

using namespace engine;
using namespace content::kit;
using content::ChallengeScene;
using content::Sign;
using Banner = QuorvanGames::Wendmoor::WendmoorTaskNotification;

// Makes vehicles ready for another attempt.
class ChallengeScene::PitCrew : public Component {
public:
    // Filled by AddPlayer, and through it by AddOther. An entry may become empty while the scene
    // runs, so test it before use.
    std::vector<Ref<ZELK_CarController>> vehicles;

    // Does nothing during a replay. A repair may outlast this call, so the vehicle is refuelled
    // and started at once, and one that is not yet whole is handed to OnFrame.
    void Service() {
        if (ZELK::IsReplayActive()) return;
        ZELK::CancelCrashCam();
        for (const Ref<ZELK_CarController>& vehicle : vehicles) {
            if (!vehicle) continue;
            ZELK::Repair(vehicle.get());
            FillUpAndStart(*vehicle);
            SelectDrive(*vehicle);
            if (!ZELK::IsRepaired(vehicle.get())) underRepair.push_back(vehicle);
        }
    }

    // Until its repair ends, a wrecked engine may stall again.
    void OnFrame() override {
        // The test also does the work: it starts the vehicle again, then tells whether to drop it.
        // In this order a vehicle whose repair has just ended gets a last start before it leaves
        // the list. If Retry was clicked twice, it is listed twice, and both entries go when the
        // repair is over.
        std::erase_if(underRepair, [](const Ref<ZELK_CarController>& vehicle) {
            if (!vehicle) return true;
            const ZELK_Damage& damage = *vehicle->Damage();
            if (damage.repaired) FillUpAndStart(*vehicle);
            return !damage.repairNow && !damage.repairPending;
        });
    }

private:
    static void FillUpAndStart(ZELK_CarController& vehicle) {
        // A vehicle without a tank is just started. With one, fuel comes first, so that the engine
        // has something to run on.
        if (ZELK_FuelTank* tank = vehicle.Host().FindBelow<ZELK_FuelTank>()) tank->Refill();
        vehicle.StartEngine();
    }

    static void SelectDrive(ZELK_CarController& vehicle) {
        vehicle.Gearbox()->automaticGearSelector = ZELK_Gearbox::SemiAutomaticDNRPGear::D;
        vehicle.Gearbox()->Reload();
    }

    std::vector<Ref<ZELK_CarController>> underRepair;
};

namespace {

// One function, so that the services exist before the constructor's first canvas. AddServices must
// have added the DayNight and the replay director, whether active or not, as both are set here.
ZELK_UI_ModernDashboard& AddServicesAndCanvas(SceneObject& scene, float hour) {
    content::SceneKit::AddServices(scene);
    scene.FindBelow<content::DayNight>(Inactive::Include)->SetHour(hour);
    scene.FindBelow<ZELK_ReplayDirector>(Inactive::Include)->allowResume = false;
    return content::AddDrivingCanvas(scene);
}

SceneObject& AddActions(SceneObject& screen) {
    SceneObject& row = Row(screen, "Actions");
    // The width starts at zero because AddAction adds each button's share.
    Pin(row, kUpperLeft, {0, ThumbSize()}, {kMargin + content::CornerWidth() + kGap, kMargin});
    PinUpright(row, kUpperLeft, {kMargin, content::kBelowAll + ThumbSize() + kGap});
    return row;
}

Banner& AddBanner(SceneObject& screen) {
    constexpr Vector2 kSize{560, 96};
    // The words begin right of the badge, with a padding on either side of it.
    constexpr float kBadge = 60, kWords = kBadge + 2 * kPadding;
    SceneObject& plate = Plate(screen, "Result", kSheet, 1.5f * kRadius);
    if (Screen::mobile) Pin(plate, kUpperLeft, kSize, {kMargin + content::CornerWidth() + kGap, content::BelowHome()});
    else Pin(plate, kTop, kSize, {0, content::BelowHome()});
    PinUpright(plate, kUpperLeft, {kMargin, content::kBelowAll + 2 * (ThumbSize() + kGap)});
    auto& banner = plate.Add<Banner>();
    banner.group = &plate.Add<FadeGroup>();

    banner.accent = &Picture(plate, "Accent", PictureOf(Sign::Disc));
    SceneObject& badge = Pin(banner.accent->Host(), kLeft, Vector2{kBadge}, {kPadding, 0}).Host();
    // The three icons lie on the same spot of the badge, one for each kind of result.
    banner.successIcon = &Icon(badge, Sign::Check, 36, kDarkInk).Host();
    banner.failureIcon = &Icon(badge, Sign::Close, 36, kDarkInk).Host();
    banner.neutralIcon = &Icon(badge, Sign::Minus, 36, kDarkInk).Host();

    banner.title = &Label(plate, "", kTitle.Sized(30), "Title");
    // Of the plate's 96 units, the title takes 8 to 50 and the detail 46 to 92. Change the height
    // and both insets together.
    Inset(banner.title->Host(), {.left = kWords, .top = 8, .right = kPadding, .bottom = 46});
    banner.detail = &Label(plate, "", kBody, "Detail");
    // Long details shrink down to the small size instead of leaving the plate.
    banner.detail->style.autoSize = true;
    banner.detail->style.minSize = kSmall.size;
    banner.detail->style.maxSize = kBody.size;
    Inset(banner.detail->Host(), {.left = kWords, .top = 46, .right = kPadding, .bottom = 4});
    return banner;
}

}

// Members are initialized in the order of the header, and later ones use earlier ones: the screen
// needs the canvas, and the plate, the actions and the banner need the screen. Keep that order
// when adding or moving a member.
ChallengeScene::ChallengeScene(SceneObject& scene, float hour)
    : scene(scene),
      dashboard(AddServicesAndCanvas(scene, hour)),
      canvas(AddCanvas(scene, "Challenge Canvas")),
      screen(WhileDriving(canvas)),
      plate(kit::Card(screen, "Plate", kUpperLeft, content::CornerWidth(), {kMargin, content::BelowHome()})),
      actions(AddActions(screen)),
      banner(AddBanner(screen)),
      marshal(canvas.Add<Marshal>()),
      crew(canvas.Add<PitCrew>()) {
    KeepLegible(plate);
    KeepLegible(actions);
    KeepLegible(banner.Host());
    AddWayHome(scene, &dashboard);
}

ZELK_CarController& ChallengeScene::AddPlayer(Vehicle vehicle, Vector3 ground, Vector3 forward, std::string_view preset) {
    ZELK_CarController& car = SceneKit::AddVehicle(scene, vehicle, ground, forward);
    car.useCustomBehavior = true;
    car.customBehaviorIndex = ZELK::GetBehaviorIndexByName(preset);
    // From here on, Retry also serves this car.
    crew.vehicles.push_back(&car);
    return car;
}

ZELK_CarController& ChallengeScene::AddOther(Vehicle vehicle, Vector3 ground, Vector3 forward, std::string_view preset,
                                             std::optional<Color> paint) {
    // Shares AddPlayer's steps, so Retry repairs this car too. What sets it apart comes
    // afterwards: no registration by itself, and no loadout.
    ZELK_CarController& car = AddPlayer(vehicle, ground, forward, preset);
    car.neverAutoRegister = true;
    return WithoutLoadout(car, paint);
}

// Copies the pose at the time of the call, so place the object first. The mark is a child of the
// scene and stays behind when the object drives off.
SceneObject& ChallengeScene::MarkPose(const SceneObject& object, std::string name) {
    SceneObject& mark = scene.AddChild(std::move(name));
    mark.SetPosition(object.Position());
    mark.SetRotation(object.Rotation());
    return mark;
}

Button& ChallengeScene::AddRetry(std::string_view words) {
    Button& retry = AddAction(words, Sign::Retry, kRetry);
    retry.Host().name = "Retry";
    retry.clicked.Wire(crew, &PitCrew::Service);
    retry.clicked.Wire(marshal, &Marshal::StartAnew);
    return retry;
}

// On a phone the banner is in the way of a wider plate: there the last words move to a line of their own.
Text& ChallengeScene::AddLongStatus() {
    constexpr float kWide = 560;
    if (!Screen::mobile) Element::On(plate).sizeDelta.x = kWide;
    return Label(plate, "", Screen::mobile ? kBody.Sized(20) : kStrong, "Status");
}

void ChallengeScene::RaiseCamera(float distance, float height, float pitch) {
    constexpr float kWideAngle = 50;  // degrees
    // The scene must hold a camera by now, active or not.
    ZELK_Camera& camera = *scene.FindBelow<ZELK_Camera>(Inactive::Include);
    camera.TPSAutoFocus = false;
    camera.TPSMinimumFOV = kWideAngle;
    camera.TPSDistance = distance;
    camera.TPSHeight = height;
    camera.TPSPitch = pitch;
}

// The row grows with its buttons.
Button& ChallengeScene::AddAction(std::string_view words, Sign sign, Keys keys) {
    Button& button = AddButton(actions, words, {.look = Look::Glass, .sign = sign, .keys = keys});
    // Two buttons 160 and 120 wide make the row 280 plus two gaps. The button must have its
    // LayoutHints with a preferred width by then.
    Element::On(actions).sizeDelta.x += button.Host().Get<LayoutHints>()->preferred.x + kGap;
    return button;
}
