/*
 * Builds the screen of the photo mode on the dashboard's object: a bar with the camera, angle and
 * shutter controls, and above it the touch sticks, a note about the folder and a line of advice.
 * The controls are wired to one ZELK_UI_PhotoMode, which is also given the objects to show and
 * hide. BarFitter rearranges the bar when the width changes, and WayBack brings the screen up when
 * the mode was entered elsewhere. The overlay gets its Menu before its buttons, which look for one
 * as they are added.
 */
#include "camera/ZELK_PhotoMode.h"
#include "content/panels/Advice.h"
#include "content/panels/DrivingPanels.h"
#include "content/panels/PanelKit.h"
#include "content/panels/TouchControls.h"
#include "engine/core/Files.h"
#include "engine/core/Time.h"
#include "engine/ui/PointerTrigger.h"
#include "engine/ui/Stack.h"
#include "input/touch/ZELK_UI_Joystick.h"
#include "ui/ZELK_UI_PhotoMode.h"
#include "ui/hud/ZELK_UI_ModernDashboard.h"

using namespace engine;
using namespace content;
using namespace content::kit;
using Photo = ZELK_UI_PhotoMode;

namespace {

// Upright, three rows of 64 and four gaps of 12 make 240; in one row the bar is 64 + 2 x 12 = 88
// high.
constexpr Vector2 kBar{1240, kControl + 2 * kGap}, kUprightBar{600, 3 * kControl + 4 * kGap};
constexpr float kStick = 220;

// Handed to AddAdviceLine as a function, not as a finished text, because the answer depends on the
// camera mode of the moment. Letters in braces have the form that WithKeyNames replaces.
Advice HowToMove() {
    using Mode = ZELK_PhotoMode::PhotoCameraMode;
    switch (ZELK_PhotoMode::Instance().cameraMode) {
        case Mode::FreeCam:
            return {.keys = "{W} {A} {S} {D}: fly  ·  {Q}, {E}: down, up  ·  Shift: faster  ·  Right mouse button: look",
                    .gamepad = "The free camera needs keys and a mouse",
                    .touch = "Left stick: fly  ·  Right stick: look"};
        case Mode::AutoOrbit:
            return {.keys = "The camera circles the car by itself  ·  Wheel: nearer, further",
                    .gamepad = "The camera circles the car by itself",
                    .touch = "The camera circles the car by itself  ·  Right stick: nearer, further"};
        // Takes each mode not named above, so a new one gets this advice until it has its own
        // case.
        default:
            return {.keys = "Move the mouse to circle the car  ·  Wheel: nearer, further",
                    .gamepad = "Right stick: circle the car",
                    .touch = "Left stick: circle the car  ·  Right stick: nearer, further"};
    }
}

// Goes after some seconds.
class Note : public Component {
public:
    // Starts the six seconds anew whenever the note is shown. Unscaled time goes on even while the
    // game's time is halted.
    void OnEnable() override { end = Time::UnscaledNow() + 6; }
    void OnFrame() override {
        if (Time::UnscaledNow() > end) Host().SetActive(false);
    }

private:
    double end = 0;  // s
};

// It comes with each photo.
SceneObject& AddFolderNote(SceneObject& above) {
    SceneObject& note = Card(above, "Folder", kBottom, 640, {0, kGap});
    // Tags are off, since a path may hold characters that would otherwise be read as markup.
    Label(note, "Photos go to " + (Files::DataFolder() / "Photos").string(), kSmall.In(kInk).Centred()).style.tags = false;
    note.Add<Note>();
    note.SetActive(false);
    return note;
}

// The lab and host code enter the mode without this panel. All else makes way for the picture, so there would be no way back.
class WayBack : public Component {
public:
    // Needs the Photo on the same object. It sits on the dashboard and not on the overlay, because
    // the overlay is inactive just when it is needed.
    void OnLateFrame() override {
        if (ZELK_PhotoMode::IsActive()) Host().Get<Photo>()->ShowPhotoUI();
    }
};

// Where the screen is too narrow for it, its three parts stand above each other.
class BarFitter : public Component {
public:
    Ref<Element> bar, above;  // the other is the screen above the bar
    Ref<Stack> parts;

    void OnLateFrame() override {
        // Measures the overlay and not the bar, whose own width is set below and would feed back
        // into the choice. At 1500 the parts share a row and the space above starts at 24 + 88 =
        // 112; at 720 they are stacked and it starts at 24 + 240 = 264.
        parts->horizontal = Host().Get<Element>()->Size().x >= kBar.x;
        bar->sizeDelta = parts->horizontal ? kBar : kUprightBar;
        Inset(above->Host(), {.bottom = kMargin + bar->sizeDelta.y});
    }
};

void AddBar(Photo& photo, SceneObject& overlay, SceneObject& above) {
    SceneObject& plate = Pin(Plate(overlay, "Bar", kGlass, 1.5f * kRadius), kBottom, kBar).Host();
    SceneObject& bar = Inset(Row(plate, "Controls"), {kGap, kGap, kGap, kGap}).Host();
    auto& fitter = overlay.Add<BarFitter>();
    fitter.bar = plate.Get<Element>();
    fitter.above = above.Get<Element>();
    fitter.parts = bar.Get<Stack>();

    SceneObject& camera = Row(bar, "Camera");
    Button& back = AddButton(camera, "Back", {.keys = kBack});
    back.clicked.Wire(photo, &Photo::TogglePhotoMode);
    Button& mode = AddButton(camera, "Camera: Auto-Orbit", {.keys = {"m", "rightShoulder"}, .name = "Mode"});
    mode.clicked.Wire(photo, &Photo::CycleCameraMode);
    // Must find the words of the button and not the name on its key cap, which is a Text as well;
    // AddButton adds the words first.
    photo.modeLabel = mode.Host().FindBelow<Text>(Inactive::Include);

    SceneObject& angle = Row(bar, "Angle");
    // Buttons with words ask for a weight of 1, so 20 gives the slider by far the larger share of
    // the spare width.
    Grow(angle, 20);
    Fix(Label(angle, "Angle", kCaption.Right()).Host(), {80, -1});
    photo.fovSlider = &AddSlider(angle, 0, 1, "Angle");
    photo.fovSlider->changed.Wire(photo, &Photo::OnFOVChanged);
    photo.fovLabel = &ValueLabel(angle, "", 48);
    photo.fovLabel->style.align.x = 0;

    Button& shutter = AddButton(bar, "Take photo", {.look = Look::Primary, .sign = Sign::Photo, .keys = {"space", "start"}});
    shutter.clicked.Wire(photo, &Photo::Capture);
    shutter.clicked.Wire(AddFolderNote(above), &SceneObject::SetActive, true);
    overlay.Get<Menu>()->first = &shutter;
}

void AddSticks(Photo& photo, SceneObject& above) {
    SceneObject& sticks = Group(above, "Sticks");
    photo.mobileJoysticksRoot = &sticks;
    // AddStick is given the stick's centre, 24 + 110 = 134 from both edges. Its offsets count to
    // the right and up, so the right stick needs a negative x, unlike the margin of Pin.
    photo.leftJoystick = &AddStick(sticks, "Move", kLowerLeft, Vector2{kMargin + kStick / 2}, kStick);
    photo.rightJoystick = &AddStick(sticks, "Look", kLowerRight, {-kMargin - kStick / 2, kMargin + kStick / 2}, kStick);

    SceneObject& lift = Pin(Column(sticks, "Lift"), kUpperRight, {kControl + kGap, 0}, {kMargin, 120}).Host();
    photo.elevationButtons = &lift;
    const auto add = [&](Sign sign, void (Photo::*start)(), void (Photo::*stop)()) {
        // Uses press and release instead of a click, so that the camera rises or sinks for as long
        // as the button is held.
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
    // This is a copy, so the dashboard's roots, settings and touch controls must be in place
    // before this function is called.
    photo.hideWhilePhotoMode = dashboard.hudRoots;
    photo.hideWhilePhotoMode.insert(photo.hideWhilePhotoMode.end(), {dashboard.settings, dashboard.mobileControllers});
    SceneObject& above = Group(overlay, "Above");
    AddSticks(photo, above);
    AddBar(photo, overlay, above);
    AddAdviceLine(overlay, &HowToMove);
    dashboard.Host().Add<WayBack>();
}
