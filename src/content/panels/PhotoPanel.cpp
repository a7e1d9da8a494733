#include "camera/ZELK_PhotoMode.h"
#include "content/panels/Advice.h"
#include "content/panels/DrivingPanels.h"
#include "content/panels/PanelKit.h"
#include "content/panels/TouchControls.h"
#include "engine/core/Files.h"
#include "engine/core/Time.h"
#include "engine/ui/PointerTrigger.h"
#include "input/touch/ZELK_UI_Joystick.h"
#include "ui/ZELK_UI_PhotoMode.h"
#include "ui/hud/ZELK_UI_ModernDashboard.h"

using namespace engine;
using namespace content;
using namespace content::kit;
using Photo = ZELK_UI_PhotoMode;

namespace {

constexpr float kBarHeight = kControl + 2 * kGap, kStick = 220;

Advice HowToMove() {
    if (ZELK_PhotoMode::Instance().cameraMode == ZELK_PhotoMode::PhotoCameraMode::FreeCam)
        return {.keys = "W A S D: fly  ·  Q, E: down, up  ·  Shift: faster  ·  Right mouse button: look",
                .gamepad = "The free camera needs keys and a mouse",
                .touch = "Left stick: fly  ·  Right stick: look"};
    return {.keys = "Move the mouse to circle the car  ·  Wheel: nearer, further",
            .gamepad = "Right stick: circle the car",
            .touch = "Left stick: circle the car  ·  Right stick: nearer, further"};
}

// Goes after some seconds.
class Note : public Component {
public:
    void OnEnable() override { end = Time::UnscaledNow() + 6; }
    void OnFrame() override {
        if (Time::UnscaledNow() > end) Host().SetActive(false);
    }

private:
    double end = 0;  // s
};

// It comes with each photo.
SceneObject& AddFolderNote(SceneObject& overlay) {
    SceneObject& note = Card(overlay, "Folder", kBottom, 720, {0, kMargin + kBarHeight + kGap});
    Label(note, "Photos go to " + (Files::DataFolder() / "Photos").string(), kSmall.In(kInk).Centred()).style.tags = false;
    note.Add<Note>();
    note.SetActive(false);
    return note;
}

// The lab and host code enter the mode without this panel. All else makes way for the picture, so there would be no way back.
class WayBack : public Component {
public:
    void OnLateFrame() override {
        if (ZELK_PhotoMode::IsActive()) Host().Get<Photo>()->ShowPhotoUI();
    }
};

void AddBar(Photo& photo, SceneObject& overlay) {
    SceneObject& plate = Pin(Plate(overlay, "Bar", kGlass, 1.5f * kRadius), kBottom, {1240, kBarHeight}).Host();
    SceneObject& bar = Inset(Row(plate, "Controls"), {kGap, kGap, kGap, kGap}).Host();

    Button& back = AddButton(bar, "Back", {.keys = kBack});
    back.clicked.Wire(photo, &Photo::TogglePhotoMode);
    Button& mode = AddButton(bar, "Camera: Auto-Orbit", {.keys = {"m", "rightShoulder"}, .name = "Mode"});
    mode.clicked.Wire(photo, &Photo::CycleCameraMode);
    photo.modeLabel = mode.Host().FindBelow<Text>(Inactive::Include);

    Fix(Label(bar, "Angle", kCaption.Right()).Host(), {80, -1});
    photo.fovSlider = &AddSlider(bar, 0, 1, "Angle");
    Grow(photo.fovSlider->Host(), 20);
    photo.fovSlider->changed.Wire(photo, &Photo::OnFOVChanged);
    photo.fovLabel = &ValueLabel(bar, "", 48);
    photo.fovLabel->style.align.x = 0;

    Button& shutter = AddButton(bar, "Take photo", {.look = Look::Primary, .sign = Sign::Photo, .keys = {"space", "start"}});
    shutter.clicked.Wire(photo, &Photo::Capture);
    shutter.clicked.Wire(AddFolderNote(overlay), &SceneObject::SetActive, true);
    overlay.Get<Menu>()->first = &shutter;
}

void AddSticks(Photo& photo, SceneObject& overlay) {
    constexpr float kAboveBar = 2 * kMargin + kBarHeight;
    SceneObject& sticks = Group(overlay, "Sticks");
    photo.mobileJoysticksRoot = &sticks;
    photo.leftJoystick = &AddStick(sticks, "Move", kLowerLeft, {kMargin + kStick / 2, kAboveBar + kStick / 2}, kStick);
    photo.rightJoystick = &AddStick(sticks, "Look", kLowerRight, {-kMargin - kStick / 2, kAboveBar + kStick / 2}, kStick);

    SceneObject& lift = Pin(Column(sticks, "Lift"), kUpperRight, {kControl + kGap, 0}, {kMargin, 120}).Host();
    const auto add = [&](Sign sign, void (Photo::*start)(), void (Photo::*stop)()) {
        auto& trigger = AddButton(lift, "", {.look = Look::Glass, .sign = sign}).Host().Add<PointerTrigger>();
        trigger.down.Wire(photo, start);
        trigger.up.Wire(photo, stop);
    };
    add(Sign::Up, &Photo::StartElevateUp, &Photo::StopElevateUp);
    add(Sign::Down, &Photo::StartElevateDown, &Photo::StopElevateDown);
}

}

void content::AddPhotoPanel(ZELK_UI_ModernDashboard& dashboard) {
    auto& photo = dashboard.Host().Add<Photo>();
    SceneObject& overlay = SafeArea(dashboard.Host(), "Photo Mode");
    overlay.SetActive(false);
    overlay.Add<Menu>();
    photo.photoModeOverlay = photo.hideWhileCapturing = &overlay;
    photo.hideWhilePhotoMode = dashboard.hudRoots;
    photo.hideWhilePhotoMode.insert(photo.hideWhilePhotoMode.end(), {dashboard.settings, dashboard.mobileControllers});
    AddBar(photo, overlay);
    AddSticks(photo, overlay);
    AddAdviceLine(overlay, &HowToMove);
    dashboard.Host().Add<WayBack>();
}
