// What the panel shows: labels, shot buttons, the markers of the timeline, and its row in the settings.

#include <algorithm>

#include "engine/core/Strings.h"
#include "engine/core/Time.h"
#include "engine/core/World.h"
#include "engine/ui/Button.h"
#include "engine/ui/Dropdown.h"
#include "engine/ui/Element.h"
#include "engine/ui/LayoutHints.h"
#include "engine/ui/Slider.h"
#include "replay/panel/ZELK_UI_ReplayPanel.h"
#include "replay/panel/ZELK_UI_ReplaySurfaces.h"
#include "ui/Widgets.h"
#include "ui/ZELK_UI_ButtonTransitionHandler.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/settings/ZELK_DemoVehicles.h"

using namespace engine;
using Panel = ZELK_UI_ReplayPanel;
using widgets::Changes;
using widgets::Paint;
using widgets::ShowHost;
using widgets::Write;

namespace {

// Read by SpeedIndex, so the order and the number must match SPEEDS of the director.
constexpr std::string_view SPEED_LABELS[] = {"0.25x", "0.5x", "1x", "2x"};
// Read by the numeric value of the active shot, so the order is that of the enum and not of
// SHOT_ORDER. It also covers shots that have no button.
constexpr std::string_view SHOT_TAGS[] = {"REPLAY | AUTO", "REPLAY | TV",     "REPLAY | CHASE", "REPLAY | ORBIT",    "REPLAY | FREE",
                                          "REPLAY | HOOD", "REPLAY | IMPACT", "REPLAY | TOP",   "REPLAY | CINEMATIC"};
constexpr std::string_view CRASH_TAG = "REPLAY | CRASH";

constexpr std::array kSlowMoScales{0.25f, 0.5f, 0.75f};  // of the options behind "Off"
// Option n stands for kSlowMoScales[n - 1], because "Off" takes the first place. The two lists
// must change together.
const std::vector<std::string> kSlowMoCaptions{"Off", "0.25x", "0.5x", "0.75x"};

// The first of equals
int IndexOfNearest(std::span<const float> offered, float value) {
    // Among 0.25, 0.5 and 0.75, a value of 0.6 gives index 1. A value of 0.375 lies midway between
    // the first two and gives 0.
    return static_cast<int>(std::ranges::min_element(offered, {}, [&](float entry) { return std::abs(entry - value); }) - offered.begin());
}

float WidthOf(const SceneObject* object) {
    const Element* const element = object ? object->Get<Element>() : nullptr;
    return element ? element->Size().x : 0;
}

void SetFittedText(Text& label, std::string_view text) {
    float width = WidthOf(&label.Host());
    // An element that has not been laid out yet may have no usable width, so the preferred one
    // stands in. If that is no more than 1 as well, the text stays uncut.
    if (const auto* hints = label.Host().Get<LayoutHints>(); hints && width <= 1) width = hints->preferred.x;
    label.Set(text);
    // Takes one character more off the original text each round and measures it with the dots,
    // until it fits or a single character is left.
    for (int kept = static_cast<int>(Utf16Length(text)) - 1; kept > 0 && width > 1 && label.PreferredSize().x > width; --kept)
        label.Set(std::string(FirstCharacters(text, kept)) + "...");
}

// Gives the pool's marker of that index at a share of the timeline. A pool only grows.
SceneObject& PlaceMarker(const Element& pattern, std::vector<Ref<Element>>& pool, std::size_t index, float fraction) {
    constexpr std::string_view kSuffix = "Template";
    if (index >= pool.size()) pool.resize(index + 1);
    // Markers from an earlier replay are used again, and only an empty slot gets a copy. A
    // template called "CutMarkerTemplate" would give "CutMarker 2" at index 2.
    if (!pool[index]) {
        std::string name = pattern.Host().name;
        if (name.ends_with(kSuffix)) name.resize(name.size() - kSuffix.size());
        pool[index] = &World::Instantiate(pattern, pattern.Host().Parent());
        pool[index]->Host().name = name + " " + ToText(index);
    }
    Element& marker = *pool[index];
    // Both anchors take the same share, so the marker keeps its place on the timeline when the
    // area changes its width.
    marker.anchorMin.x = marker.anchorMax.x = Clamp01(fraction);
    marker.position.x = 0;
    // Needed for new and old markers alike: a copy is as inactive as its template, and the
    // builders hide the whole pool first.
    marker.Host().SetActive(true);
    return marker.Host();
}

bool InUse(const Ref<Element>& marker) { return marker && marker->Host().Active(); }

}

std::string Panel::FormatTime(int seconds) {
    seconds = std::max(0, seconds);
    // Minutes are not turned into hours: 65 gives 1:05 and 3600 gives 60:00. Anything below zero
    // shows as 0:00.
    return ToText(seconds / 60) + (seconds % 60 < 10 ? ":0" : ":") + ToText(seconds % 60);
}

int Panel::SpeedIndex(float speed) { return IndexOfNearest(ZELK_ReplayDirector::SPEEDS, speed); }

// Runs every frame and uses the director unchecked, so callers must know that the panel is shown.
// Labels that need formatting are rewritten only when their value differs from the one in written.
void Panel::RefreshControls() {
    const Controls& controls = Active();
    ShowTime();
    ShowResume();
    Write(controls.speedLabel, SPEED_LABELS[SpeedIndex(director->PlaybackSpeed())]);
    widgets::Show(controls.playIcon, !director->IsStepping());
    widgets::Show(controls.pauseIcon, director->IsStepping());
    ShowShot();
    ShowFocus();
}

void Panel::ShowTime() {
    const Controls& controls = Active();
    const float position = director->TimelinePosition(), length = director->TimelineLength();
    // During a scrub the slider leads and the director follows. Writing the position back would
    // pull the handle from under the finger.
    if (controls.timeline && !scrubbing) controls.timeline->SetSilently(Fraction(0, length, position));
    // The position is cut to whole seconds but the length is rounded: 74.9 s reads 1:14 as a
    // position and 1:15 as a length.
    if (Changes(written.seconds, static_cast<int>(position))) Write(controls.timeLabel, FormatTime(*written.seconds));
    if (Changes(written.length, RoundToInt(length))) Write(controls.lengthLabel, FormatTime(*written.length));
}

void Panel::ShowResume() {
    Controls& controls = Active();
    if (!controls.resumeButton) return;
    ShowHost(controls.resumeButton, director->CanResume());
    const int remaining = director->ResumesRemaining();
    if (!Changes(written.resumes, remaining)) return;
    // Looked up once and kept in the controls of this layout. Inactive labels are included because
    // the button may just have been hidden above.
    if (!controls.resumeLabel) controls.resumeLabel = controls.resumeButton->Host().FindBelow<Text>(Inactive::Include);
    // A negative count shows no number, while 3 gives "RESUME (3)".
    Write(controls.resumeLabel, remaining < 0 ? "RESUME" : "RESUME (" + ToText(remaining) + ")");
}

void Panel::ShowShot() {
    const Controls& controls = Active();
    const std::string_view tag = director->IsCrashSlowMoActive() ? CRASH_TAG : SHOT_TAGS[static_cast<int>(director->ActiveShot())];
    Write(controls.tagLabel, Time::UnscaledNow() < toastUntil ? toastText : tag);

    // The buttons and the popup label follow the selected shot, whereas the tag above follows the
    // active one.
    const Shot selected = director->SelectedShot();
    if (!Changes(written.selectedShot, selected)) return;
    PaintShotButtons(selected);
    Write(controls.shotPopupLabel, Upper(EnumName(selected)));
}

void Panel::PaintShotButtons(Shot selected) {
    // The list holds the buttons of both layouts, so the highlight is already right when the
    // layout changes. If the selected shot has no button, all of them get their own colours back.
    for (const ShotButton& entry : allShotButtons) {
        if (!entry.button) continue;
        Paint(entry.plate, entry.shot == selected ? selectedShotColor : entry.plateColor);
        Paint(entry.label, entry.shot == selected ? selectedShotLabelColor : entry.labelColor);
        // Must follow the painting, so that the handler samples the new label colour and not the
        // old one.
        if (auto* const transition = entry.button->Host().Get<ZELK_UI_ButtonTransitionHandler>()) transition->ResampleLabelColors();
    }
}

void Panel::ShowFocus() {
    if (!Changes(written.focusSlot, director->FocusSlot())) return;
    const ZELK_CarController* const car = director->FocusVehicle();
    if (Text* const label = Active().focusLabel.get())
        SetFittedText(*label, car ? ZELK_DemoVehicles::GetDisplayName(car->Host().name) : "-");
    // The hood shot can depend on the vehicle in focus, so it is checked at once instead of at the
    // next timed check in OnFrame.
    RefreshShotAvailability();
}

void Panel::RefreshShotAvailability() {
    hoodAvailable = director->IsShotAvailable(Shot::Hood);
    // The hood button is known only by its place, so a list of five buttons or fewer is left
    // alone.
    for (const Controls* controls : {&desktop, &mobile})
        if (std::ssize(controls->shotButtons) > HOOD_INDEX) ShowHost(controls->shotButtons[HOOD_INDEX], hoodAvailable);
}

// The timeline

void Panel::BuildImpactMarkers(const Controls& controls, MarkerPool& pool) {
    // Hidden before any return, since the pool never shrinks: a replay with fewer impacts, or
    // none, must not show the markers of the last one.
    for (const Ref<Element>& marker : pool) ShowHost(marker, false);
    const float length = director->TimelineLength();
    if (!controls.impactMarkerTemplate || length <= 0) return;

    const float width = WidthOf(controls.impactMarkerTemplate->Host().Parent());
    const auto joinsPrevious = [&](int impact) {
        // The gap in time is turned into units of the timeline. At a width of 800 and a length of
        // 40 s, impacts 1 s apart lie 20 units apart and join if the merge distance is 24.
        return width * (director->ImpactTime(impact) - director->ImpactTime(impact - 1)) / length < controls.markerMergeDistance;
    };
    for (int first = 0, used = 0, size; first < director->ImpactCount(); first += size) {
        // Each impact is compared with the one before it, not with the first of its group, so a
        // chain may grow longer than the merge distance. With the numbers above, impacts at 10,
        // 11, 12 and 15 s give one marker for three, at a quarter of the timeline, and one for the
        // last.
        for (size = 1; first + size < director->ImpactCount() && joinsPrevious(first + size);) ++size;
        const float time = director->ImpactTime(first);
        SceneObject& marker = PlaceMarker(*controls.impactMarkerTemplate, pool, used++, time / length);

        if (Text* const badge = marker.FindBelow<Text>(Inactive::Include)) {
            badge->Host().SetActive(size > 1);
            badge->Set(ToText(size));
        }
        if (Button* const button = marker.Get<Button>()) {
            // The marker may come from an earlier replay. Its old handler would still seek to the
            // time of that one.
            button->clicked.Clear();
            // An impact at 10 s is entered at 8.5 s, one at 0.8 s from the very start.
            button->clicked.Add(*this, [this, time] { SeekFromMarker(std::max(0.0f, time - IMPACT_LEAD_SECONDS)); });
            RelayOn<ZELK_UI_ReplayMarkerDrag>(*button).timeline = controls.timeline;
        }
    }
}

void Panel::BuildCutMarkers(const Controls& controls, MarkerPool& pool) {
    for (const Ref<Element>& marker : pool) ShowHost(marker, false);
    const float length = director->TimelineLength();
    if (!controls.cutMarkerTemplate || length <= 0) return;
    // Cuts are not merged, so the index of a cut is also that of its marker in the pool.
    for (int cut = 0; cut < director->CutCount(); ++cut)
        PlaceMarker(*controls.cutMarkerTemplate, pool, cut, director->CutTime(cut) / length);
}

// The size of the pool would be too high, as it keeps the hidden markers of earlier replays.
int Panel::ActiveImpactMarkerCount() const { return static_cast<int>(std::ranges::count_if(ActiveMarkers().impacts, InUse)); }
int Panel::ActiveCutMarkerCount() const { return static_cast<int>(std::ranges::count_if(ActiveMarkers().cuts, InUse)); }

Element* Panel::ActiveImpactMarker(int index) const {
    const MarkerPool& pool = ActiveMarkers().impacts;
    // The builder fills the pool from the front, so the markers in use have the lowest indices. A
    // hidden one counts as missing.
    return index >= 0 && index < std::ssize(pool) && InUse(pool[index]) ? pool[index].get() : nullptr;
}

// The settings

void Panel::RefreshSettingsButton() {
    const bool available = static_cast<bool>(director);
    widgets::Show(settingsReplayButton, available);
    Dropdown* const dropdown = settingsSlowMoDropdown.get();
    if (!dropdown) return;
    // Without a row of its own, the dropdown is shown and hidden by itself.
    widgets::Show(settingsSlowMoRow ? settingsSlowMoRow.get() : &dropdown->Host(), available);
    if (!available) return;

    if (dropdown->Options() != kSlowMoCaptions) dropdown->SetOptions(kSlowMoCaptions);
    // Off gives option 0, and a scale of 0.5 gives 1 + 1 = 2.
    const int wanted = director->slowMoOnCrashes ? 1 + IndexOfNearest(kSlowMoScales, director->crashSlowMoScale) : 0;
    // Set silently, because a change event could come back through SetCrashSlowMoFromSettings and
    // write the rounded scale to the director. A scale of 0.6 is shown as "0.5x" but stays 0.6.
    if (wanted != dropdown->Value()) dropdown->SetSilently(wanted);
}

void Panel::SetCrashSlowMoFromSettings(int index) {
    ZELK_ReplayDirector* const current = ZELK_ReplayDirector::Current();
    if (!current) return;
    current->slowMoOnCrashes = index > 0;
    // "Off" leaves the scale as it was. Option 2 gives 0.5, and an index past the end, such as 7,
    // is held at the last scale, 0.75.
    if (index > 0) current->crashSlowMoScale = kSlowMoScales[std::min<std::size_t>(index, kSlowMoScales.size()) - 1];
}
