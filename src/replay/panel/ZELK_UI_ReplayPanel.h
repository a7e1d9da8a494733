#pragma once

// The controls of a replay. The panel comes and goes with the replay, fades out while it is left alone, and plays nothing
// itself: every action is a call on the current director. It runs on unscaled time, on an object that stays active.

#include <array>
#include <optional>
#include <string>
#include <vector>

#include "engine/math/Vector.h"
#include "replay/ZELK_ReplayDirector.h"
#include "vehicle/base/ZELK_UIComponent.h"

namespace engine {
class Button;
class Drawable;
class Dropdown;
class Element;
class FadeGroup;
class Slider;
class Text;
}

class ZELK_UI_ReplayPanel : public ZELK_UIComponent {
public:
    using Shot = ZELK_ReplayDirector::ReplayShot;

    static constexpr std::array SHOT_ORDER{Shot::Auto, Shot::TV, Shot::Chase, Shot::Orbit, Shot::Free, Shot::Hood};  // of the buttons
    static constexpr int HOOD_INDEX = 5;
    static constexpr float IMPACT_LEAD_SECONDS = 1.5f;  // a marker seeks this long before its impact

    // The widgets of one layout. Any may be missing.
    struct Controls {
        engine::Ref<engine::Button> playPauseButton, rewindButton, speedButton;
        engine::Ref<engine::SceneObject> playIcon, pauseIcon;
        engine::Ref<engine::Text> speedLabel, timeLabel, lengthLabel;
        engine::Ref<engine::Slider> timeline;                                  // 0..1
        engine::Ref<engine::Element> impactMarkerTemplate, cutMarkerTemplate;  // inactive, in an area as wide as the timeline
        float markerMergeDistance = 0;                                         // units; impacts that lie closer share a marker
        engine::Ref<engine::Button> saveButton, exitButton, resumeButton;
        engine::Ref<engine::Text> resumeLabel;  // none: the first below its button
        std::vector<engine::Ref<engine::Button>> shotButtons;
        engine::Ref<engine::Button> shotPopupButton;
        engine::Ref<engine::Text> shotPopupLabel;
        engine::Ref<engine::SceneObject> shotPopupRoot;  // holds the shot buttons on a phone
        engine::Ref<engine::Button> focusPrevButton, focusNextButton;
        engine::Ref<engine::Text> focusLabel, tagLabel;
    };

    engine::Ref<engine::SceneObject> panelRoot;
    engine::Ref<engine::FadeGroup> canvasGroup;
    engine::Ref<engine::SceneObject> desktopRoot, mobileRoot;
    Controls desktop, mobile;
    engine::Ref<engine::Drawable> dragSurface;    // over the picture, behind the widgets
    engine::Ref<engine::Drawable> revealBlocker;  // takes the first tap on a phone after the panel has faded
    engine::Ref<engine::SceneObject> settingsReplayButton, settingsSlowMoRow;
    engine::Ref<engine::Dropdown> settingsSlowMoDropdown;
    std::vector<engine::Ref<engine::SceneObject>> hideWhileReplaying;
    engine::Color selectedShotColor{1, 0.706f, 0.227f, 1}, selectedShotLabelColor{0.07f, 0.07f, 0.08f, 1};

    // To be wired to the widgets

    void TogglePause();
    void CycleSpeed();
    void SaveReplay();
    void ExitReplay();
    void ResumeReplay();
    void SelectShotIndex(int index);  // in SHOT_ORDER
    void ToggleShotPopup();
    void FocusPrevious();
    void FocusNext();
    void OnTimelineValueChanged(float value);
    void SetCrashSlowMoFromSettings(int index);  // off, 0.25, 0.5, 0.75
    void StartReplayFromSettings();              // the informer tells why not

    // For the relays that the panel puts on its widgets

    void BeginScrub();
    void EndScrub();
    void BeginRewindHold();
    void EndRewindHold();
    void Reveal();
    void SeekFromMarker(float seconds);
    void OnSurfaceDrag(engine::PointerEvent& event);
    void OnSurfaceEndDrag();
    void OnSurfacePinch(float delta);  // pixels by which the fingers have spread
    void OnSurfaceScroll(float scroll);

    bool IsShown() const { return shown; }
    bool IsMobileLayout() const { return mobileActive; }
    float Visibility() const { return visibility; }  // 0..1
    float AutoHideSeconds() const { return director ? director->autoHideSeconds : 3; }
    bool HoodButtonShown() const { return hoodAvailable; }
    static std::string FormatTime(int seconds);  // 1:15

    // Of the layout in use
    int ActiveImpactMarkerCount() const;
    int ActiveCutMarkerCount() const;
    engine::Element* ActiveImpactMarker(int index) const;  // null: there is no such one

    void OnCreate() override { Bind(); }
    void OnEnable() override;
    void OnFrame() override;
    void OnDisable() override;

private:
    using MarkerPool = std::vector<engine::Ref<engine::Element>>;

    struct Markers {
        MarkerPool impacts, cuts;
    };
    // A shot button as it looks while its shot is not selected
    struct ShotButton {
        Shot shot = Shot::Auto;
        engine::Ref<engine::Button> button;
        engine::Ref<engine::Drawable> plate;
        engine::Ref<engine::Text> label;
        engine::Color plateColor{1}, labelColor{1};
    };
    // What the labels show. Nothing: the label is written anew.
    struct Written {
        std::optional<int> seconds, length, resumes, focusSlot;
        std::optional<Shot> selectedShot;
    };

    Controls& Active() { return mobileActive ? mobile : desktop; }
    const Markers& ActiveMarkers() const { return mobileActive ? mobileMarkers : desktopMarkers; }
    bool Operable() const { return director && shown; }

    // Coming and going
    void Bind();
    void BindControls(const Controls& controls);
    void Director_OnStateChanged(ZELK_ReplayDirector&);
    void Sync();
    void Show();
    void Hide(bool immediate);
    bool FollowPhotoMode();  // true: it has the screen
    void SelectLayout(bool force);
    void CloseShotPopup();
    void UpdateAutoHide();
    void ApplyAlpha(float alpha);

    // What it shows
    void RefreshControls();
    void ShowTime();
    void ShowResume();
    void ShowShot();
    void ShowFocus();
    void PaintShotButtons(Shot selected);
    void RefreshShotAvailability();
    void BuildImpactMarkers(const Controls& controls, MarkerPool& pool);
    void BuildCutMarkers(const Controls& controls, MarkerPool& pool);
    void RefreshSettingsButton();
    static int SpeedIndex(float speed);

    // What it is told
    bool AnyInput() const;
    void ReadKeyboard();
    void StepSpeed(int direction);
    void EndKeyRewind();
    void ReleaseHolds();

    engine::Ref<ZELK_ReplayDirector> director;
    bool bound = false, shown = false, mobileActive = false, hoodAvailable = true;
    double nextReevaluateTime = 0;  // s, of the layout and the hood button
    std::vector<bool> hudStates;    // of hideWhileReplaying, before the replay

    float visibility = 1;
    float idleSeconds = 0;
    bool wasPaused = false, photoModeHidden = false;

    bool scrubbing = false, scrubWasPaused = false;
    bool rewindHeldByButton = false, rewindHeldByKey = false;

    std::string toastText;  // stands in the tag label for a while
    double toastUntil = 0;  // s
    Written written;
    Markers desktopMarkers, mobileMarkers;
    std::vector<ShotButton> allShotButtons;  // of both layouts
};
