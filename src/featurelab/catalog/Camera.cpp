/*
 * Fills the camera page of a settings table, where each row ties an id, a label and often a range
 * to functions that read and write camera state. Many rows bind a field directly. The small
 * functions serve the rows where a plain write is not enough, such as the view, the fitted chase
 * distance and height, and the crash shot. The view row and the jolt's status both go through
 * View, so a towed trailer counts as the chase view in each. An action that cannot run throws, and
 * the exception's text is the reason.
 */
#include <stdexcept>
#include <string>

#include "camera/ZELK_Camera.h"
#include "featurelab/catalog/Bindings.h"
#include "vehicle/ZELK.h"

using namespace engine;

namespace catalog {

namespace {

using Mode = ZELK_Camera::CameraMode;

// The view of a trailer is the chase view's own idea, and no choice.
int View(Context ctx) {
    // The trailer mode is folded into TPS because the Camera View list has no entry for it. Other
    // modes come back as their own number, even one that lies past the end of the list.
    const Mode mode = ctx.Cam()->cameraMode;
    return static_cast<int>(mode == Mode::TRUCKTRAILER ? Mode::TPS : mode);
}

// A crash or a replay may have the camera when the defaults are captured.
int DefaultView(Context ctx) {
    const int view = View(ctx);
    // The number serves as an index into the labels of cam-mode, so the order of the labels and
    // the order of the enum up to TOP have to agree. A mode numbered above TOP has no label and
    // becomes TPS here.
    return view <= static_cast<int>(Mode::TOP) ? view : static_cast<int>(Mode::TPS);
}

// The cast is not checked: view has to be an index of the cam-mode list, whose entries stand for
// the modes themselves.
void SetView(Context ctx, int view) { ctx.Cam()->ChangeCamera(static_cast<Mode>(view)); }

template <auto field>
void SetByHand(Context ctx, float metres) {
    // Auto-fit goes off before the value is written, or the camera would size itself to the car
    // again and the value would not last. It is the flag that cam-tpsautofocus shows, so moving
    // the distance or the height turns that toggle off too.
    ctx.Cam()->TPSAutoFocus = false;
    Set<field>(ctx, metres);
}

// The camera is still fitting itself to a new vehicle when the defaults are captured: they are where it will arrive.
template <auto field, auto settled>
constexpr Binding<float> kFitted{.get = Get<field>, .set = SetByHand<field>, .getDefault = Get<settled>};

void Jolt(Context ctx) { ctx.Cam()->TriggerCollisionShake(0.5f); }
// Only this text depends on the view; Jolt itself does not check it. Because View reports a
// trailer as TPS, "Ready" also shows while towing.
std::string JoltStatus(Context ctx) { return View(ctx) == static_cast<int>(Mode::TPS) ? "Ready" : "Switch to Chase view to see it"; }

void PlayCrashShot(Context) {
    // Asked first, so that a second press during the shot gets its own message and does not reach
    // TriggerCrashCam.
    if (ZELK_CrashCamera::IsActive()) throw std::runtime_error("It is playing.");
    // False means that no shot has started. Without the throw the press would pass for a success.
    if (!ZELK::TriggerCrashCam()) throw std::runtime_error("No place for the camera here.");
}

std::string CrashShotStatus(Context) { return ZELK_CrashCamera::IsActive() ? "Playing" : "Ready"; }

}

void BuildCamera(const Table& table) {
    // The rows below go to this narrowed table, so they share one condition and one message. The
    // functions above use ctx.Cam() without a check and count on that condition.
    const Table camera = table.Needing(Has<ZELK_Camera>, "No ZELK camera in the scene (ZELK_SceneManager.activePlayerCamera is null).");

    // clang-format off
    camera.Enum("cam-mode", "Camera View", {"Chase (TPS)", "Hood", "Wheel", "Fixed", "Cinematic", "Top"},
        {.get = View, .set = SetView, .getDefault = DefaultView},
        "Which view the camera uses to follow the car. Hood and Wheel need camera mounts on the vehicle; towing a trailer switches to a "
        "special trailer view automatically.");
    camera.Slider("cam-tpsdistance", "Chase Distance", {0, 20, "m"}, kFitted<&ZELK_Camera::TPSDistance, &ZELK_Camera::SettledTPSDistance>,
        "How far the chase camera sits behind the car, in meters. Lower = closer and more intense, higher = wider view. Turns off "
        "auto-fit so your value sticks.");
    camera.Slider("cam-tpsheight", "Chase Height", {0, 10, "m"}, kFitted<&ZELK_Camera::TPSHeight, &ZELK_Camera::SettledTPSHeight>,
        "How high the chase camera sits above the car, in meters. Higher gives a more top-down feel. Turns off auto-fit so your value "
        "sticks.");
    camera.Toggle("cam-tpsautofocus", "Auto-Fit Chase Camera", kField<&ZELK_Camera::TPSAutoFocus>,
        "Automatically sizes the chase camera's distance and height to fit the car. Turn off to keep your own distance and height "
        "settings.");
    camera.Slider("cam-tpsfovmin", "Chase Zoom (Standing)", {10, 90, "deg"}, kField<&ZELK_Camera::TPSMinimumFOV>,
        "Chase camera field of view when the car is standing still. Lower = more zoomed in. The view widens toward the top-speed value "
        "as you accelerate.");
    camera.Slider("cam-tpsfovmax", "Chase Zoom (Top Speed)", {10, 160, "deg"}, kField<&ZELK_Camera::TPSMaximumFOV>,
        "Chase camera field of view at very high speed. Higher = wider, faster-feeling view. The camera blends from the standing value "
        "to this as speed rises.");
    // Names ResetCamera beside the field, so that the new angle shows in a hood view that is
    // already open. The wheel row does the same, while the chase zoom rows name only their field.
    camera.Slider("cam-hoodfov", "Hood View Zoom", {10, 160, "deg"}, kField<&ZELK_Camera::hoodCameraFOV, &ZELK_Camera::ResetCamera>,
        "Field of view of the hood (driver) camera. Lower = more zoomed in, higher = wider. Applies immediately, even while already in "
        "the hood view.");
    camera.Slider("cam-wheelfov", "Wheel View Zoom", {10, 160, "deg"}, kField<&ZELK_Camera::wheelCameraFOV, &ZELK_Camera::ResetCamera>,
        "Field of view of the wheel close-up camera. Lower = more zoomed in, higher = wider. Applies immediately, even while already in "
        "the wheel view.");
    camera.Toggle("cam-tpsshake", "Speed Shake", kField<&ZELK_Camera::TPSShake>,
        "Adds a subtle handheld shake to the chase camera that grows with speed, for a stronger sense of velocity. Off = perfectly "
        "steady camera.");
    camera.Action("cam-testcollisionshake", "Test Collision Shake", {Jolt, JoltStatus},
        "Gives the camera a quick crash-style jolt so you can preview impact feedback without hitting anything. Only visible in the "
        "chase (or trailer) view.");
    camera.Toggle("cam-autochange", "Auto-Cycle Views", kField<&ZELK_Camera::useAutoChangeCamera>,
        "Automatically cycles through the camera views every few seconds, like a replay director. Set the pace with the interval slider.");
    camera.Slider("cam-autochangeinterval", "Auto-Cycle Interval", {1, 30, "s"}, kField<&ZELK_Camera::autoChangeCameraInterval>,
        "Seconds between automatic view switches when auto-cycle is on. Lower = faster cuts between cameras.");

    camera.Toggle("cam-muffle", "Interior Audio Muffle", kField<&ZELK_Camera::useInteriorAudioMuffle>,
        "Muffles outside sounds while in the hood or wheel view, as if you're sitting inside the car. Off = full outside audio in every "
        "view.");
    camera.Slider("cam-mufflecutoff", "Muffle Strength (Cutoff)", {500, 22000, "Hz"}, kField<&ZELK_Camera::interiorLowPassCutoff>,
        "How muffled interior audio sounds, as a frequency cutoff. Lower = heavier, more closed-in muffling; higher = brighter, closer "
        "to normal.");
    camera.Toggle("cam-muffleinhood", "Muffle in Hood View", kField<&ZELK_Camera::muffleInFPSCamera>,
        "Applies the interior muffle while in the hood (driver) view. Turn off if you want full outside audio from behind the windshield.");
    camera.Toggle("cam-muffleinwheel", "Muffle in Wheel View", kField<&ZELK_Camera::muffleInWheelCamera>,
        "Applies the interior muffle while in the wheel close-up view.");
    camera.Toggle("cam-occlusion", "Camera Obstacle Avoidance", kField<&ZELK_Camera::useOcclusion>,
        "Keeps the car visible when something blocks the camera by moving the camera in front of the obstacle. Off = the camera can end "
        "up hidden behind walls.");

    // The last three rows concern ZELK_CrashCamera, but they hang on the same table and so on the
    // same condition, a ZELK_Camera in the scene.
    camera.Toggle("cam-crashcam", "Crash Cinematic", kField<&ZELK_CrashCamera::autoTrigger>,
        "Drops into slow motion on a big crash and cuts to a camera framed on the point of impact, so you can watch the panels crumple. "
        "Only fires on genuinely heavy impacts, not scrapes.");
    // The value scales time, so the low end is the strongest effect: 0.05 slows things 1 / 0.05 =
    // 20 times. The range stops short of 0, at which time would stand still during the shot.
    camera.Slider("cam-crashcam-slowmo", "Crash Slow Motion", {0.05f, 1, "x"}, kField<&ZELK_CrashCamera::slowMotionScale>,
        "How far time slows during a crash cinematic. 0.15 is about a 6.7x slowdown; 1 keeps the camera cut but removes the slow motion "
        "entirely.");
    camera.Action("cam-crashcam-trigger", "Test Crash Cinematic", {PlayCrashShot, CrashShotStatus, "Play Crash Cinematic"},
        "Plays the crash cinematic right now without needing to crash, so you can preview the camera move and the slow motion.");
    // clang-format on
}

}
