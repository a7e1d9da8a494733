// The replay's panel, operated as a player would, in a replay of the camera's drive: both layouts, the timeline, the buttons, and
// the dashboard that has to make way for it.

#include <algorithm>
#include <cmath>

#include "engine/core/World.h"
#include "engine/ui/Button.h"
#include "engine/ui/Element.h"
#include "engine/ui/FadeGroup.h"
#include "engine/ui/Slider.h"
#include "input/ZELK_InputManager.h"
#include "replay/panel/ZELK_UI_ReplayPanel.h"
#include "replay/panel/ZELK_UI_ReplaySurfaces.h"
#include "selfcheck/ZELK_LogWatch.h"
#include "selfcheck/replay/ZELK_ReplayCameraFixtures.h"
#include "selfcheck/replay/ZELK_ReplayGates.h"
#include "ui/Widgets.h"
#include "ui/hud/ZELK_UI_ModernDashboard.h"
#include "vehicle/car/ZELK_OtherAddons.h"
#include "vehicle/drivetrain/ZELK_Gearbox.h"
#include "vehicle/settings/ZELK_RuntimeSettings.h"
#include "vehicle/settings/ZELK_Settings.h"

using namespace engine;

namespace ZELK_ReplayBench {

namespace {

using Controls = ZELK_UI_ReplayPanel::Controls;
using widgets::Seen;

// Two gates share this hint. The cut ticks are judged in each run, the impact markers only if the
// drive has recorded an impact.
constexpr const char* kMarkersHint =
    "The markers are not rebuilt at the start or are misplaced, a click on one does not seek 1.5 s before its impact, or the cut ticks do "
    "not follow the director's cuts.";
// Shared in the same way: the popup is judged in each run, the merged markers only if there are
// impacts to merge.
constexpr const char* kMobileHint =
    "The layout is not read again from the run-time settings within 0.5 s, close markers are not merged or have no count, or the popup "
    "does not open, select, close or change its label.";

// Entered as passed and then marked as skipped by RunUIGates, so that a scene without the panel
// leaves a trace in the results.
constexpr Gate kSkipped{"replay-ui-section-skipped", "Sentinel — never fails."};
constexpr Gate kVisibility{"replay-ui-panel-visibility",
                           "The panel is not shown during a replay, or in the wrong layout; or the settings' replay button is hidden, or "
                           "is not wired to close the page and start the replay."};
constexpr Gate kHudHidden{"replay-ui-hud-hidden",
                          "A root of the HUD stays over the replay: it is not hidden at the start, is missing from the list, or the "
                          "dashboard shows it again. Without the gear-up button on beforehand the gate cannot see that."};
constexpr Gate kCutTicks{"replay-ui-impact-markers-cut-ticks", kMarkersHint};
constexpr Gate kMarkers{"replay-ui-impact-markers", kMarkersHint};
constexpr Gate kScrub{
    "replay-ui-scrub",
    "The slider has no scrub handler, a press or a drag does not seek, or the release does not give the pause state back."};
constexpr Gate kButtons{"replay-ui-buttons",
                        "A transport or shot button is not wired; icons, speed label, highlight or tag are not refreshed; the rewind "
                        "button does not hold; or the Hood button ignores whether its shot is available."};
constexpr Gate kMobilePopup{"replay-ui-mobile-layout-popup", kMobileHint};
constexpr Gate kMobileLayout{"replay-ui-mobile-layout", kMobileHint};
constexpr Gate kAutoHide{"replay-ui-autohide-reveal",
                         "The panel does not fade when left alone, the reveal blocker is not armed, or a tap on it does not bring the "
                         "panel back or reaches a control. A pointer that moves meanwhile also fails this gate."};
constexpr Gate kHudRestored{"replay-ui-hud-restored",
                            "The exit button does not stop the replay, the panel stays up, a root of the HUD does not get its own state "
                            "back, or the replay indicator stays on."};
constexpr Gate kReplayKey{"replay-ui-replay-key",
                          "The director does not listen to the replay action, or a press logs a warning. The gate needs a vehicle without "
                          "a ZELK_Recorder."};
constexpr Gate kSettingsButton{"replay-ui-settings-button",
                               "The panel does not show and hide the settings' replay button with the current director in every frame."};
constexpr Gate kIndicator{"replay-ui-no-indicator-overlap",
                          "The dashboard shows its replay indicator under a shown panel, does not give it its state back, or no longer "
                          "shows it on a canvas without a working panel."};
constexpr Gate kNoErrors{"replay-ui-no-console-errors",
                         "The replay's panel throws or logs an error: a missing template, no director, a marker without a button."};

constexpr const char* kNoImpact = "NOT PROVOKED (the camera drive never hit its wall): ";
// Positions in Controls::shotButtons, the same for the desktop and the mobile controls. ShotButton
// returns null for a position beyond the end.
constexpr int kAutoButton = 0, kChaseButton = 2, kOrbitButton = 3, kHoodButton = 5;
constexpr float kMarkerLeadSeconds = 1.5f;
// This is 0.2 s more than the 0.5 s within which the panel has to read the layout again.
constexpr float kLayoutSeconds = 0.7f;  // in which the panel notices another layout
constexpr int kLogCharacters = 160;

// Any widget may be missing. It is then neither on nor off, and fails the gate that needs it.

bool On(const Ref<SceneObject>& object) { return object && object->Active(); }
bool Off(const Ref<SceneObject>& object) { return object && !object->Active(); }
SceneObject* HostOf(const Component* widget) { return widget ? &widget->Host() : nullptr; }
std::string TextOf(const Text* label) { return label ? label->Value() : ""; }
Button* ShotButton(const Controls& controls, std::size_t index) {
    return index < controls.shotButtons.size() ? controls.shotButtons[index].get() : nullptr;
}

// The colour is looked for on the button's target, or else on a drawable of its own object. The
// squared distance must be below 1e-10, so no channel may differ by more than 0.00001.
bool IsPainted(const Button* button, Color color) {
    if (!button) return false;
    const Drawable* plate = button->target ? button->target.get() : button->Host().Get<Drawable>();
    return plate && glm::dot(plate->color - color, plate->color - color) < 1e-10f;
}

// A missing button is passed over without an error. The gate notices because the state it reads
// next has not changed.
void Click(Button* button) {
    if (button) button->Click();
}

void Drag(Slider* slider, float value) {
    if (slider) slider->Set(value);
}

// The hook is passed as a member pointer, so press and release share the search for the handler.
// Without a target, or without a handler on its object, nothing is called, and the expected effect
// is missing.
void Touch(const Component* target, void (ZELK_UI_ReplayScrubHandler::*hook)(PointerEvent&)) {
    PointerEvent event;
    if (auto* handler = target ? target->Host().Get<ZELK_UI_ReplayScrubHandler>() : nullptr) (handler->*hook)(event);
}
void Press(const Component* target) { Touch(target, &ZELK_UI_ReplayScrubHandler::OnPointerDown); }
void Release(const Component* target) { Touch(target, &ZELK_UI_ReplayScrubHandler::OnPointerUp); }

// A reference is returned so that the same call can be assigned to and handed to ZELK_Undo, which
// needs the field itself to put the old value back.
bool& MobileLayout() { return ZELK_RuntimeSettings::ZELKSettingsInstance().mobileControllerEnabled; }

// The panel is not told of the change and has to notice it by itself. The wait is in unscaled
// time, as the game may be slowed or paused during a replay.
Routine SwitchLayout(bool mobile) {
    MobileLayout() = mobile;
    co_await WaitUnscaled(kLayoutSeconds);
}

// The sizes of the groups of impacts that lie too close on a track of that width for a marker each
std::vector<int> ImpactGroups(const ZELK_ReplayDirector& director, float trackWidth, float mergeDistance) {
    std::vector<int> groups;
    for (int i = 0; i < director.ImpactCount(); ++i) {
        // The gap is measured to the previous impact, not to the first of the group, so a chain
        // can merge although its ends lie far apart. On a track of 600 units for 12 s, with a
        // merge distance of 30, impacts at 1, 1.5, 2 and 4 s have gaps of 25, 25 and 100 units and
        // give groups of 3 and 1. A gap of exactly 30 starts a new group.
        if (i == 0 || mergeDistance <= trackWidth * (director.ImpactTime(i) - director.ImpactTime(i - 1)) / director.TimelineLength())
            groups.push_back(0);
        ++groups.back();
    }
    return groups;
}

// Each gate finds the replay as the one before has left it.
class PanelSection {
public:
    // The dashboard is looked for on the panel's own object. Without one the three references stay
    // empty: the start gate then takes the settings page as closed, and the indicator gate fails.
    PanelSection(ZELK_ReplayProbe& probe, ZELK_UI_ReplayPanel& panel) : probe(probe), director(probe.director), panel(&panel) {
        if (const auto* dashboard = panel.Host().Get<ZELK_UI_ModernDashboard>()) {
            replayingIndicator = dashboard->replayingIndicator;
            recordingIndicator = dashboard->recordingIndicator;
            settingsPage = dashboard->settings;
        }
    }

    // The order is fixed. RunStartGate starts one replay, which the gates up to RunExitGate
    // operate and finally leave; the replay key and indicator gates start their own. The errors
    // are judged last, so that they cover the whole section.
    Routine Run() {
        co_await Arrange();
        co_await RunStartGate();
        RunHudHiddenGate();
        co_await RunMarkerGates();
        co_await RunScrubGate();
        co_await RunButtonsGate();
        co_await RunMobileGates();
        co_await RunAutoHideGate();
        co_await RunExitGate();
        co_await RunReplayKeyGate();
        co_await RunSettingsButtonGate();
        co_await RunIndicatorOverlapGate(replayingIndicator);
        probe.Check(kNoErrors, log.Errors() == 0, "errors/exceptions logged during the UI section: ", log.Errors(), " (warnings ",
                    log.Warnings(), ")", FirstLogged(" first: ", ""));
    }

private:
    // wasOn is the state before the replay. RunHudHiddenGate uses it to see whether the test was
    // armed, RunExitGate to see whether each root got its own state back.
    struct HudRoot {
        Ref<SceneObject> object;
        bool wasOn = false;

        std::string Name() const { return object ? object->name : "null"; }
    };

    std::string FirstLogged(const char* before, const char* after) const {
        const std::string first = log.First(kLogCharacters);
        return first.empty() ? "" : Join(before, first, after);
    }
    // A replay stands on recorded frames, so a seek may end up to one step from the time asked
    // for. At 0.02 s a step the limit is 0.0202 s; the extra hundredth leaves room for rounding.
    bool WithinAFrame(float seconds, float expected) const {
        return std::abs(seconds - expected) <= 1.01f * director->Buffer()->StepSeconds();
    }
    // Without an impact there is no marker that could be right or wrong, so the gate is reported
    // as not provoked and neither passes nor fails on an empty timeline.
    void CheckWithImpacts(const Gate& gate, bool pass, const std::string& detail) const {
        if (director->ImpactCount() > 0) probe.Check(gate, pass, detail);
        else probe.CheckNotProvoked(gate, kNoImpact, detail);
    }

    // The desktop layout, which does not fade; and a manual gearbox, whose buttons the dashboard shows anew in every frame
    Routine Arrange() {
        undo.Set(MobileLayout(), false);
        // A delay of 0 switches the fading off, so that the panel does not vanish while the gates
        // before RunAutoHideGate operate it. That gate sets a delay of its own for a short time.
        undo.Set(*director, &ZELK_ReplayDirector::autoHideSeconds, 0);
        co_await RecordCameraDrive(probe, drive, undo);
        if (ZELK_Gearbox* gearbox = probe.car->Gearbox())
            undo.Set(*gearbox, &ZELK_Gearbox::transmissionType, ZELK_Gearbox::TransmissionType::Manual);
        StopAtRestore(director, undo);
        co_await WaitUnscaled(0.2f);
        // The states are taken only now, after the gearbox has been made manual and the dashboard
        // has had 0.2 s to show the gear buttons. Taken earlier, they would hold the gear-up
        // button as off and leave the hidden gate unarmed.
        for (const Ref<SceneObject>& root : panel->hideWhileReplaying) hud.push_back({root, On(root)});
    }

    // The first replay is started the way a player does it, through the button on the settings
    // page, and not by a call to the director. This also tests the wiring and the closing of the
    // page.
    Routine RunStartGate() {
        const bool panelHidden = Off(panel->panelRoot), buttonShown = On(panel->settingsReplayButton);
        undo.SetActive(settingsPage.get(), true);
        co_await NextFrame();
        Click(panel->settingsReplayButton ? panel->settingsReplayButton->Get<Button>() : nullptr);
        // This is read directly after the click, with no frame in between, so the button must
        // start the replay at once. The panel and its layout get time to appear first.
        const bool started = ZELK_ReplayDirector::IsActive();
        const std::string message = director->LastStartMessage();
        co_await ZELK_Probe::WaitFrames(10);
        co_await WaitUnscaled(0.3f);

        const bool panelShown = panel->IsShown() && Seen(panel->panelRoot);
        const bool desktopRootOnly = On(panel->desktopRoot) && Off(panel->mobileRoot) && !panel->IsMobileLayout();
        const bool settingsClosed = !On(settingsPage);
        probe.Check(kVisibility, panelHidden && buttonShown && started && panelShown && desktopRootOnly && settingsClosed,
                    "before: panelHidden=", panelHidden, " settingsReplayButton=", buttonShown,
                    " | settings Replay button → replayActive=", started, " '", message, "' panelShown=", panelShown,
                    " desktopRootOnly=", desktopRootOnly, " settingsClosed=", settingsClosed);
    }

    // A root that is still on is named in the detail. The recording indicator must be off too,
    // while the replay indicator is only reported here.
    void RunHudHiddenGate() const {
        std::string before, stillActive;
        bool armed = false;
        for (const HudRoot& root : hud) {
            before += Join(root.Name(), "=", root.wasOn, " ");
            if (On(root.object)) stillActive += root.Name() + " ";
            // The gear-up button is one that the dashboard shows anew by itself. If it was off
            // before the replay, its being off now proves nothing, so the gate fails as unarmed.
            if (root.Name() == "GearUpButton") armed = root.wasOn;
        }
        probe.Check(kHudHidden, stillActive.empty() && !On(recordingIndicator) && armed, "hideWhileReplaying=", hud.size(),
                    " before: ", before, "| still active during replay: [", stillActive, "] RecIndicator off=", !On(recordingIndicator),
                    " (ReplayIndicator=", On(replayingIndicator),
                    ", judged by replay-ui-no-indicator-overlap) (arming: GearUpButton on before the replay=", armed, ")");
    }

    Routine RunMarkerGates() {
        const int impacts = director->ImpactCount(), markers = panel->ActiveImpactMarkerCount(), ticks = panel->ActiveCutMarkerCount();
        const float length = director->TimelineLength();
        // The anchor is a share of the timeline: an impact at 3 s of 12 s belongs at 0.25. Without
        // an impact or a length the expectation is -1, and the gate is then judged only if there
        // are impacts.
        const float expectedPlace = impacts > 0 && length > 0 ? director->ImpactTime(0) / length : -1;
        // A click on the marker for 3 s must lead to 1.5 s. For an impact at 1 s the result would
        // be -0.5 s and is clamped to 0.
        const float expectedSeek = impacts > 0 ? std::max(0.f, director->ImpactTime(0) - kMarkerLeadSeconds) : -1;
        const Element* marker = panel->ActiveImpactMarker(0);
        float position = -1;
        if (marker) {
            // The replay is paused before the click, so that the position read afterwards is the
            // one sought to and has not moved on.
            director->SetPaused(true);
            Click(marker->Host().Get<Button>());
            position = director->TimelinePosition();
        }

        const bool placed = marker && std::abs(marker->anchorMin.x - expectedPlace) <= 0.001f;
        const std::string detail =
            Join("ImpactCount=", impacts, " desktop markers=", markers, " marker0.x=", marker ? F4(marker->anchorMin.x) : "none",
                 " expected ", F4(expectedPlace), " | click → position ", F3(position), " s (expected ", F3(expectedSeek),
                 " = impact − 1.5 s) | CutCount=", director->CutCount(), " cut ticks=", ticks);
        probe.Check(kCutTicks, ticks == director->CutCount(), detail);
        // The desktop layout does not merge, so it must have exactly one marker for each impact.
        CheckWithImpacts(kMarkers, placed && markers == impacts && WithinAFrame(position, expectedSeek), detail);
        // The scrub gate expects a running replay, because it checks that a press pauses it.
        director->SetPaused(false);
        co_await NextFrame();
    }

    // There are two rounds, since the release must give back the state from before the press: the
    // first starts while playing and must play on, the second starts paused and must stay so. On a
    // timeline of 12 s the press must lead to 3 s and the drag to 7.2 s.
    Routine RunScrubGate() {
        constexpr float kPressAt = 0.25f, kDragTo = 0.6f, kPausedDragTo = 0.4f;  // of the timeline
        Slider* timeline = panel->desktop.timeline.get();
        Drag(timeline, kPressAt);
        Press(timeline);
        // Each state is read at once after its action, with no frame in between, so the running
        // replay cannot move the position away from the one sought to.
        const bool pausedOnPress = director->IsPaused();
        const float pressed = director->TimelinePosition();
        Drag(timeline, kDragTo);
        const bool pausedInDrag = director->IsPaused();
        const float dragged = director->TimelinePosition();
        Release(timeline);
        const bool playsAgain = !director->IsPaused();

        director->SetPaused(true);
        Press(timeline);
        Drag(timeline, kPausedDragTo);
        Release(timeline);
        const bool staysPaused = director->IsPaused();

        const float length = director->TimelineLength();
        const bool seeks = WithinAFrame(pressed, kPressAt * length) && WithinAFrame(dragged, kDragTo * length);
        probe.Check(kScrub, seeks && pausedOnPress && pausedInDrag && playsAgain && staysPaused, "playing → press: paused=", pausedOnPress,
                    " position ", F3(pressed), " (expect ", F3(kPressAt * length), ") drag: ", F3(dragged), " (expect ",
                    F3(kDragTo * length), ") paused=", pausedInDrag, " → release: playing=", playsAgain,
                    " | paused → press/drag/release: paused=", staysPaused);
        // The second round ends paused, but the buttons gate needs a playing replay: its first
        // click has to pause.
        director->SetPaused(false);
        co_await NextFrame();
    }

    // The parts add their findings to one verdict and go on after a failure, so that the detail
    // shows the state of each control and not just the first that is wrong.
    Routine RunButtonsGate() {
        Verdict found;
        co_await TryPlayPause(found);
        co_await TrySpeed(found);
        TryRewind(found);
        co_await TryShotButtons(found);
        probe.Check(kButtons, found.pass, found.detail);
    }

    Routine TryPlayPause(Verdict& found) {
        Click(panel->desktop.playPauseButton.get());
        const bool pauses = director->IsPaused();
        Click(panel->desktop.playPauseButton.get());
        const bool plays = !director->IsPaused();
        // The director changes at once, the icons only when the panel refreshes, so they are
        // looked at a frame later. While playing, the button must show the pause icon.
        co_await NextFrame();
        const bool pauseIcon = On(panel->desktop.pauseIcon) && Off(panel->desktop.playIcon);
        found.Add(pauses && plays && pauseIcon, "play/pause ", pauses, "/", plays, " pauseIconWhilePlaying=", pauseIcon);
    }

    // One click must lead from 1 to 2, and three more back to 1, so the series of speeds has to
    // close after four clicks. The speeds in between are not checked; the last is reported in the
    // detail. Ending at 1 also leaves the later gates a replay at normal speed.
    Routine TrySpeed(Verdict& found) {
        const float first = director->PlaybackSpeed();
        Click(panel->desktop.speedButton.get());
        co_await NextFrame();
        const float second = director->PlaybackSpeed();
        const std::string label = TextOf(panel->desktop.speedLabel.get());
        for (int click = 0; click < 3; ++click) Click(panel->desktop.speedButton.get());
        const float last = director->PlaybackSpeed();
        found.Add(NearlyEqual(first, 1) && NearlyEqual(second, 2) && label == "2x" && NearlyEqual(last, 1), "speed ", first, " → ", second,
                  " label '", label, "' → ×3 → ", last);
    }

    // Rewinding lasts as long as the button is held, so it is operated by press and release
    // through its scrub handler and not by a click.
    void TryRewind(Verdict& found) {
        Press(panel->desktop.rewindButton.get());
        const bool holds = director->IsRewinding();
        Release(panel->desktop.rewindButton.get());
        const bool ends = !director->IsRewinding();
        found.Add(holds && ends, "rewind hold on/off ", holds, "/", ends);
    }

    Routine TryShotButtons(Verdict& found) {
        Click(ShotButton(panel->desktop, kOrbitButton));
        co_await NextFrame();
        const Controls& desktop = panel->desktop;
        const bool orbit = director->SelectedShot() == Shot::Orbit;
        // Two buttons are compared, because a highlight that is set but not taken off again would
        // leave both Orbit and Auto painted.
        const bool painted = IsPainted(ShotButton(desktop, kOrbitButton), panel->selectedShotColor) &&
                             !IsPainted(ShotButton(desktop, kAutoButton), panel->selectedShotColor);
        Click(ShotButton(desktop, kAutoButton));
        const bool automatic = director->SelectedShot() == Shot::Auto;
        found.Add(orbit && painted && automatic, "Orbit selected=", orbit, " painted=", painted, " → Auto ", automatic);

        const bool hoodShown = On(HostOf(ShotButton(desktop, kHoodButton))), hoodAvailable = director->IsShotAvailable(Shot::Hood);
        // The two must agree in both directions: the button has to be there for an available shot
        // and gone for one that is not. A missing button counts as not shown.
        found.Add(hoodShown == hoodAvailable, "Hood button shown=", hoodShown, " available=", hoodAvailable);
        const std::string tag = TextOf(desktop.tagLabel.get());
        found.Add(tag.starts_with("REPLAY | "), "tag '", tag, "'");
    }

    // The replay goes on while the layout changes, so the panel must rebuild itself in the middle
    // of it. The gate leaves the mobile layout on; RunAutoHideGate works in it, and RunExitGate
    // switches back.
    Routine RunMobileGates() {
        co_await SwitchLayout(true);
        const bool mobileShown = panel->IsMobileLayout() && On(panel->mobileRoot) && Off(panel->desktopRoot);
        const Verdict markers = InspectMobileMarkers();

        Click(panel->mobile.shotPopupButton.get());
        const bool opened = On(panel->mobile.shotPopupRoot);
        Click(ShotButton(panel->mobile, kChaseButton));
        // The choice must both reach the director and close the popup, and do so within the click.
        const bool picked = director->SelectedShot() == Shot::Chase && Off(panel->mobile.shotPopupRoot);
        co_await NextFrame();
        const std::string label = TextOf(panel->mobile.shotPopupLabel.get());
        // The choice goes back to Auto, so that the later gates do not run with the Chase shot.
        Click(ShotButton(panel->mobile, kAutoButton));

        const std::string detail = Join("runtime clone mobileControllerEnabled=true → mobile root=", mobileShown, markers.detail,
                                        " | popup opened=", opened, " Chase picked & closed=", picked, " popup label '", label, "'");
        probe.Check(kMobilePopup, mobileShown && opened && picked && label == "CHASE", detail);
        CheckWithImpacts(kMobileLayout, markers.pass, detail);
    }

    // The expected groups are worked out here from the director's impacts and the real width of
    // the track, and are then compared with what the panel shows.
    Verdict InspectMobileMarkers() const {
        const Controls& mobile = panel->mobile;
        // The markers are copies of a template that lies on the track, so the template's parent
        // gives the width. Without a template or its parent the width is 0.
        const SceneObject* area = mobile.impactMarkerTemplate ? mobile.impactMarkerTemplate->Host().Parent() : nullptr;
        const float width = area && area->Get<Element>() ? area->Get<Element>()->Size().x : 0;
        const std::vector<int> groups = ImpactGroups(*director, width, mobile.markerMergeDistance);
        const int firstGroup = groups.empty() ? 0 : groups.front(), markers = panel->ActiveImpactMarkerCount();

        const Element* marker = panel->ActiveImpactMarker(0);
        // Inactive objects are searched too. A hidden badge is the right state for a single impact
        // and must be told from a badge that does not exist.
        const Text* badge = marker ? marker->Host().FindBelow<Text>(Inactive::Include) : nullptr;
        // A group of more than one needs a visible badge with its size, a single impact a hidden
        // one. For groups of 3 and 1 there must be two markers, the first with the badge "3". Only
        // the first badge is checked.
        const bool badgeRight = firstGroup > 1 ? On(HostOf(badge)) && badge->Value() == Join(firstGroup) : Off(HostOf(badge));
        return {badgeRight && markers == std::ssize(groups),
                Join(" | impacts ", director->ImpactCount(), " → mobile markers ", markers, " (expected ", groups.size(), " groups at ",
                     mobile.markerMergeDistance, " units over a ", F0(width), "-unit track), first group ", firstGroup, " badge '",
                     badge ? badge->Value() : "none", "' shown=", On(HostOf(badge)))};
    }

    // Three stages are tested in turn: the panel fades when left alone, the blocker then lies over
    // it, and a tap on the blocker brings the panel back without doing anything else.
    Routine RunAutoHideGate() {
        constexpr float kDelay = 0.5f, kTimeout = 6;  // s
        constexpr float kHidden = 0.05f, kShown = 0.99f;
        director->autoHideSeconds = kDelay;
        const Timer timer;
        co_await ZELK_Probe::WaitUntil([this] { return panel->Visibility() < kHidden; }, kTimeout);
        // Both values are read: visibility is what the panel reports, alpha what its canvas group
        // really draws. Without a group alpha counts as 1, which fails the gate.
        const float visibility = panel->Visibility(), alpha = panel->canvasGroup ? panel->canvasGroup->alpha : 1;
        const Drawable* blocker = panel->revealBlocker.get();
        const bool armed = On(HostOf(blocker));

        // The state is noted before the tap. If the tap got through to a control, the pause state,
        // the shot or the replay itself would differ afterwards.
        const bool paused = director->IsPaused();
        const Shot shot = director->SelectedShot();
        Press(blocker);
        const bool revealed = panel->Visibility() >= kShown && Off(HostOf(blocker));
        const bool swallowed = director->IsPaused() == paused && director->SelectedShot() == shot && ZELK_ReplayDirector::IsActive();
        Release(blocker);
        // The fading is switched off again for the gates that follow. The value from before the
        // section is still kept by the undo from Arrange.
        director->autoHideSeconds = 0;
        probe.Check(kAutoHide, visibility < kHidden && alpha < kHidden && armed && revealed && swallowed, "autoHideSeconds ", kDelay,
                    " → hidden after ", F2(timer.Elapsed()), " s (visibility ", F2(visibility), ", alpha ", F2(alpha),
                    ") revealBlocker armed=", armed, " | tap on the blocker → revealed=", revealed,
                    " swallowed (pause/shot/replay unchanged)=", swallowed);
    }

    Routine RunExitGate() {
        // The exit button that is clicked belongs to the desktop controls, so that layout has to
        // be back first.
        co_await SwitchLayout(false);
        Click(panel->desktop.exitButton.get());
        const bool stillActive = ZELK_ReplayDirector::IsActive();
        co_await WaitUnscaled(0.5f);

        std::string mismatches;
        // Each root is compared with its own earlier state, so a root that was off before must
        // still be off. One that no longer exists is passed over.
        for (const HudRoot& root : hud)
            if (root.object && On(root.object) != root.wasOn) mismatches += Join(root.Name(), " ", root.wasOn, "→", On(root.object), " ");
        const bool panelHidden = !panel->IsShown() && Off(panel->panelRoot);
        probe.Check(kHudRestored, !stillActive && mismatches.empty() && panelHidden && !On(replayingIndicator),
                    "Exit button → replayActive=", stillActive, " | HUD mismatches vs before: [", mismatches, "] panelHidden=", panelHidden,
                    " ReplayIndicator off=", !On(replayingIndicator));
    }

    // The input action is called twice, and the same action must first start and then stop the
    // replay. Each effect is read directly after its call.
    Routine RunReplayKeyGate() {
        // New driving is recorded first, so that there is enough for a replay of its own after the
        // exit.
        co_await probe.WaitGameSeconds(kPlayableSeconds);
        // A log watch of its own counts only what is logged from here on; the one of the section
        // has been running since its beginning.
        const ZELK_LogWatch presses;
        const bool hasRecorder = probe.car->Addon(&ZELK_OtherAddons::Recorder);
        ZELK_InputManager::Replay();
        const bool started = ZELK_ReplayDirector::IsActive();
        co_await WaitUnscaled(0.2f);
        ZELK_InputManager::Replay();
        const bool stopped = !ZELK_ReplayDirector::IsActive();
        co_await WaitUnscaled(0.2f);
        probe.Check(kReplayKey, presses.Warnings() == 0 && presses.Errors() == 0 && !hasRecorder && started && stopped,
                    "player has ZELK_Recorder=", hasRecorder, " | Replay action → started=", started, " → again stopped=", stopped,
                    " | warnings ", presses.Warnings(), " errors ", presses.Errors(), FirstLogged(" (first logged: ", ")"));
    }

    // The director is taken away while no replay runs, and the button must follow in both
    // directions. Two frames are allowed for each change, as the panel updates the button frame by
    // frame.
    Routine RunSettingsButtonGate() {
        ZELK_Undo disabled;
        disabled.SetEnabled(director.get(), false);
        co_await ZELK_Probe::WaitFrames(2);
        // Off also demands that the button exists; a missing one does not pass as hidden.
        const bool hidden = !ZELK_ReplayDirector::Current() && Off(panel->settingsReplayButton);
        disabled.Restore();
        co_await ZELK_Probe::WaitFrames(2);
        const bool shown = ZELK_ReplayDirector::Current() == director.get() && On(panel->settingsReplayButton);
        probe.Check(kSettingsButton, hidden && shown, "director disabled (Current null) → button hidden=", hidden,
                    " | re-enabled → shown=", shown);
    }

    // The gate runs two replays, one with the panel and one without, and compares the indicator
    // after each with the single state noted before the first. Fresh driving is recorded before
    // each of them.
    Routine RunIndicatorOverlapGate(Ref<SceneObject> indicator) {
        if (!indicator || !director) co_return probe.Check(kIndicator, false, "no dashboard replayingIndicator or no director");
        co_await probe.WaitGameSeconds(kPlayableSeconds);
        const bool before = On(indicator);
        Verdict found;
        // This entry always passes; it only puts the starting state into the detail.
        found.Add(true, "pre-replay indicator=", before);
        co_await WatchUnderPanel(indicator, before, found);
        co_await probe.WaitGameSeconds(kPlayableSeconds);
        co_await WatchWithoutPanel(indicator, before, found);
        co_await NextFrame();
        probe.Check(kIndicator, found.pass, found.detail);
    }

    // The indicator is sampled in single frames, since a dashboard that shows it anew now and then
    // would slip past one look at the end. One frame of the 30 is enough to fail.
    Routine WatchUnderPanel(Ref<SceneObject> indicator, bool before, Verdict& found) {
        constexpr int kDesktopFrames = 10, kMobileFrames = 20;
        int framesOn = 0;
        const auto noteLayout = [&](bool mobile, bool started, const std::string& label) {
            const bool shown = panel->IsShown() && panel->IsMobileLayout() == mobile;
            found.Add(started && shown && !Seen(indicator), label, " panelShown=", shown, " indicatorHidden=", !Seen(indicator));
        };
        const Result result = director->StartReplay();
        for (int frame = 0; frame < kDesktopFrames; ++frame) {
            co_await NextFrame();
            framesOn += Seen(indicator);
        }
        noteLayout(false, result == Result::Started, Join("desktop: start=", result));

        co_await SwitchLayout(true);
        // The start has been judged with the desktop layout, so the mobile entry passes true for
        // it and rests on the panel and the indicator alone.
        noteLayout(true, true, "mobile:");
        for (int frame = 0; frame < kMobileFrames; ++frame) {
            // The first mobile sample is taken at once, because SwitchLayout has already waited.
            // The other 19 follow a frame apart.
            if (frame > 0) co_await NextFrame();
            framesOn += Seen(indicator);
        }
        found.Add(framesOn == 0, "indicator on in ", framesOn, "/", kDesktopFrames + kMobileFrames, " sampled replay frames");

        // The desktop layout is set again before the replay stops, so that the next replay starts
        // as the first one did.
        MobileLayout() = false;
        director->StopReplay();
        co_await WaitUnscaled(0.5f);
        found.Add(On(indicator) == before, "after StopReplay back to pre-replay=", On(indicator) == before);
    }

    // This is the counterpart: with the panel's component switched off the dashboard has to show
    // the indicator itself. It keeps a dashboard that simply never shows one from passing.
    Routine WatchWithoutPanel(Ref<SceneObject> indicator, bool before, Verdict& found) {
        ZELK_Undo disabled;
        disabled.SetEnabled(panel.get(), false);
        const Result result = director->StartReplay();
        co_await ZELK_Probe::WaitFrames(5);
        const bool shown = Seen(indicator);
        director->StopReplay();
        co_await WaitUnscaled(0.3f);
        // This is read while the panel is still switched off, so it is the dashboard alone that
        // has to put the indicator back.
        const bool back = On(indicator) == before;
        found.Add(result == Result::Started && shown && back, "panel component disabled: start=", result,
                  " indicator shown during the replay=", shown, " back after StopReplay=", back);
    }

    ZELK_ReplayProbe& probe;
    const Ref<ZELK_ReplayDirector> director;
    const Ref<ZELK_UI_ReplayPanel> panel;
    Ref<SceneObject> replayingIndicator, recordingIndicator, settingsPage;  // of the dashboard, if there is one
    std::vector<HudRoot> hud;

    // Counting starts when the section is constructed, so the recording of the drive and the
    // arranging are covered as well.
    const ZELK_LogWatch log;
    CameraDrive drive;
    // The undo is the last member and is therefore destroyed first, while the references, the log
    // and the drive declared above it still exist. Keep it last.
    ZELK_Undo undo;
};

}

Routine RunUIGates(ZELK_ReplayProbe& probe) {
    const Ref<ZELK_UI_ReplayPanel> panel = World::Find<ZELK_UI_ReplayPanel>();
    if (!panel) {
        probe.Check(kSkipped, true, "No ZELK_UI_ReplayPanel in the scene (no ZELK_Canvas): UI gates not applicable.");
        // The flag goes to the entry that the Check just above has added, so nothing may be
        // recorded between the two.
        probe.results.back().skipped = true;
        co_return;
    }
    co_await NextFrame();
    // The director in force now is preferred to the one the probe knew; if there is none at the
    // moment, the probe keeps its own. This comes before the section is built, because the section
    // copies the reference.
    if (ZELK_ReplayDirector::Current()) probe.director = ZELK_ReplayDirector::Current();
    // The section lives in this routine until Run has finished, and with it the undo for the
    // settings that its gates have changed.
    PanelSection section(probe, *panel);
    co_await section.Run();
}

}

// LeadIn comes before the gates in the list that Run is given, so the UI gates can be started on
// their own.
void ZELK_ReplayProbe::RunUI() { Start(Run({&ZELK_ReplayBench::LeadIn, &ZELK_ReplayBench::RunUIGates})); }
