// What the panel is told: buttons, keys, holds and gestures.

#include <algorithm>

#include "camera/ZELK_Camera.h"
#include "engine/core/Date.h"
#include "engine/core/Log.h"
#include "engine/core/Strings.h"
#include "engine/core/Time.h"
#include "engine/input/Input.h"
#include "engine/ui/CanvasInput.h"
#include "engine/ui/Slider.h"
#include "input/ZELK_InputManager.h"
#include "replay/panel/ZELK_UI_ReplayPanel.h"
#include "ui/Widgets.h"
#include "vehicle/ZELK.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/base/ZELK_Events.h"

using namespace engine;
using Panel = ZELK_UI_ReplayPanel;

namespace {

constexpr float KEY_SEEK_SECONDS = 5;
constexpr double TOAST_SECONDS = 2;
constexpr int TOAST_MAX_CHARS = 60;
constexpr float PINCH_ZOOM_SCALE = 0.0015f;    // m for each pixel
constexpr float SCROLL_ZOOM_SCALE = 0.01f;     // m; a notch counts 120
constexpr float FREE_DRAG_LOOK_SCALE = 0.02f;  // of a stick's travel for each pixel

// A button that stayed selected would take Space and Enter.
void Deselect() {
    if (CanvasInput* const input = CanvasInput::Current()) input->Select(nullptr);
}

std::string Toast(const std::string& message) {
    constexpr int kDots = 3;
    // A message of 60 stays whole. One of 75 keeps its first 57 and gets three dots, which makes
    // 60 again.
    return Utf16Length(message) > TOAST_MAX_CHARS ? std::string(FirstCharacters(message, TOAST_MAX_CHARS - kDots)) + "..." : message;
}

}

// Buttons

void Panel::TogglePause() {
    if (director) director->SetPaused(!director->IsPaused());
    Deselect();
}

void Panel::CycleSpeed() {
    if (director && ZELK_ReplayDirector::IsActive()) director->CyclePlaybackSpeed();
    Deselect();
}

void Panel::SaveReplay() {
    Deselect();
    if (!director || !ZELK_ReplayDirector::IsActive()) return;
    std::string path, error;
    const bool saved = director->SaveClip("Replay " + Date::Local("%Y-%m-%d %H-%M-%S"), path, error);
    // ShowShot puts this text in the tag label until toastUntil has passed. An empty error falls
    // back to a plain "Not saved".
    toastText = saved ? "Saved" : error.empty() ? "Not saved" : Toast(error);
    toastUntil = Time::UnscaledNow() + TOAST_SECONDS;
    // Starts the auto-hide wait again, so that the panel does not begin to fade just as the toast
    // appears.
    idleSeconds = 0;
    if (!saved) Log::Warning("ZELK_UI_ReplayPanel: the replay clip was not saved. " + error);
}

void Panel::ExitReplay() {
    Deselect();
    if (director) director->StopReplay();
}

void Panel::ResumeReplay() {
    Deselect();
    if (director) director->ResumeFromReplay();
}

void Panel::SelectShotIndex(int index) {
    Deselect();
    if (!director || index < 0 || index >= std::ssize(SHOT_ORDER)) return;
    CloseShotPopup();
    director->SelectShot(SHOT_ORDER[index]);
}

void Panel::ToggleShotPopup() {
    Deselect();
    // An open popup also holds off the fading, since UpdateAutoHide counts it as a hold.
    if (SceneObject* const popup = Active().shotPopupRoot.get()) popup->SetActive(!popup->Active());
}

void Panel::FocusPrevious() {
    Deselect();
    if (director) director->FocusPrevious();
}

void Panel::FocusNext() {
    Deselect();
    if (director) director->FocusNext();
}

void Panel::StartReplayFromSettings() {
    Deselect();
    const ZELK_ReplayStartResult result = ZELK::StartReplay();
    if (result == ZELK_ReplayStartResult::Started) return;
    // Asked for after the attempt, because the member is only refreshed by Sync. Without a
    // director or a message, the result itself is named.
    const ZELK_ReplayDirector* const current = ZELK_ReplayDirector::Current();
    const bool explained = current && !current->LastStartMessage().empty();
    ZELK_Events::Event_OnZELKUIInformer(explained ? current->LastStartMessage() : "The replay could not start (" + ToText(result) + ").");
}

// Keys

// While the blocker is up, a touch must land on it, not on a button that fades in below the finger.
bool Panel::AnyInput() const {
    constexpr float kStillMouse = 0.1f;  // pixels
    // Keys count even while the blocker is up, so a key brings a faded panel back. The pointer
    // counts again once a press on the blocker has called Reveal, which takes it down.
    if (Input::Held("<Keyboard>/anyKey")) return true;
    if (revealBlocker && revealBlocker->Host().Active()) return false;
    return glm::length(Input::Vector("<Mouse>/delta")) > kStillMouse || Input::Vector("<Mouse>/scroll") != Vector2{0} ||
           Input::Held("<Mouse>/leftButton") || Input::Held("<Mouse>/rightButton") || Input::Held("<Touchscreen>/press");
}

void Panel::ReadKeyboard() {
    // Typing turns the shortcuts off. A left arrow that is held at that moment is let go here, as
    // the rewind would otherwise run on while the field has the keys.
    if (ZELK_InputManager::IsTypingInInputField()) return EndKeyRewind();

    if (Input::PressedNow("<Keyboard>/space")) TogglePause();
    // The director is told once for each hold. The exchange sets the flag on the first frame, and
    // later frames with the key down do nothing.
    if (!Input::Held("<Keyboard>/leftArrow")) EndKeyRewind();
    else if (!std::exchange(rewindHeldByKey, true)) director->SetRewinding(true);
    // Stops at the end: from 58 s in a replay of 60 s it seeks to 60, not 63. During a scrub the
    // slider alone sets the position.
    if (Input::PressedNow("<Keyboard>/rightArrow") && !scrubbing)
        director->Seek(std::min(director->TimelineLength(), director->TimelinePosition() + KEY_SEEK_SECONDS));
    if (Input::PressedNow("<Keyboard>/leftBracket")) StepSpeed(-1);
    if (Input::PressedNow("<Keyboard>/rightBracket")) StepSpeed(1);
    // The keys that leave the replay come last. The lines above use the director unchecked, while
    // ExitReplay and ResumeReplay check it themselves.
    if (Input::PressedNow("<Keyboard>/escape")) ExitReplay();
    if (Input::PressedNow("<Keyboard>/enter") || Input::PressedNow("<Keyboard>/numpadEnter")) ResumeReplay();
}

void Panel::StepSpeed(int direction) {
    constexpr auto& speeds = ZELK_ReplayDirector::SPEEDS;
    // The step starts from the nearest offered speed and stops at both ends: a step down from
    // index 0 stays at 0.
    director->SetPlaybackSpeed(
        speeds[std::clamp(SpeedIndex(director->PlaybackSpeed()) + direction, 0, static_cast<int>(speeds.size()) - 1)]);
}

// Holds. The replay rewinds for as long as the button or the key is held.

void Panel::BeginRewindHold() {
    if (!Operable()) return;
    // The button and the key have a flag each, and the rewind stops only when both are released.
    // If the button is let go while the arrow is still down, it goes on.
    rewindHeldByButton = true;
    director->SetRewinding(true);
}

void Panel::EndRewindHold() {
    // A release without a hold ends here, so ReleaseHolds can call this at any time without
    // touching the selection.
    if (!std::exchange(rewindHeldByButton, false)) return;
    if (director && !rewindHeldByKey) director->SetRewinding(false);
    Deselect();
}

void Panel::EndKeyRewind() {
    if (std::exchange(rewindHeldByKey, false) && director && !rewindHeldByButton) director->SetRewinding(false);
}

void Panel::BeginScrub() {
    constexpr float kSameMoment = 0.01f;  // s
    // Operable comes first, so that a refused press does not set the flag. A second press must not
    // get further either: it would store the pause of the scrub itself as the state to return to.
    if (!Operable() || std::exchange(scrubbing, true)) return;
    scrubWasPaused = director->IsPaused();
    director->SetPaused(true);
    if (!Active().timeline) return;
    // A value that changed before the flag was set has been ignored by OnTimelineValueChanged, so
    // the pressed point is read here. At 0.25 of 80 s that is 20 s, and a replay that stands at
    // 20.005 s is left where it is.
    const float pressed = Clamp01(Active().timeline->Value()) * director->TimelineLength();
    if (std::abs(pressed - director->TimelinePosition()) > kSameMoment) director->Seek(pressed);
}

void Panel::OnTimelineValueChanged(float value) {
    if (scrubbing && director) director->Seek(Clamp01(value) * director->TimelineLength());
}

void Panel::EndScrub() {
    if (!std::exchange(scrubbing, false)) return;
    // Back to the state before the press: a replay that was paused stays paused, one that was
    // running runs on.
    if (director) director->SetPaused(scrubWasPaused);
    Deselect();
}

void Panel::ReleaseHolds() {
    EndScrub();
    // With both rewind holds on, this call leaves the rewind running for the key, and the next one
    // stops it, as the button's flag is down by then.
    EndRewindHold();
    EndKeyRewind();
}

void Panel::SeekFromMarker(float seconds) {
    if (!Operable()) return;
    director->Seek(seconds);
    Deselect();
}

// Gestures on the picture

void Panel::OnSurfaceDrag(PointerEvent& event) {
    if (!Operable()) return;
    if (director->ActiveShot() == Shot::Orbit) return director->OrbitInput(event.delta, 0);
    // 50 pixels in one event count as a stick pushed all the way.
    if (director->ActiveShot() == Shot::Free) return director->FreeInput({}, event.delta * FREE_DRAG_LOOK_SCALE);
    if (ZELK_Camera* const camera = ZELKSceneManager().activePlayerCamera.get()) {
        camera->OnDrag(event);
        camera->orbitHolding = true;
    }
}

void Panel::OnSurfaceEndDrag() {
    if (!director) return;
    // Both kinds of drag are ended whatever the shot is now, since it may have changed during the
    // drag. The panel need not be shown either, so a drag that outlasts it is still let go.
    director->FreeInput({}, {});
    if (ZELK_Camera* const camera = ZELKSceneManager().activePlayerCamera.get()) camera->orbitHolding = false;
}

void Panel::OnSurfacePinch(float delta) {
    // Spreading the fingers gives a negative distance: 100 pixels make -0.15 m.
    if (Operable() && director->ActiveShot() == Shot::Orbit) director->OrbitInput({}, -delta * PINCH_ZOOM_SCALE);
}

void Panel::OnSurfaceScroll(float scroll) {
    // One notch forward, 120, makes -1.2 m.
    if (Operable() && director->ActiveShot() == Shot::Orbit) director->OrbitInput({}, -scroll * SCROLL_ZOOM_SCALE);
}
