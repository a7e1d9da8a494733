#pragma once

#include <string_view>
#include <vector>

#include "featurelab/ZELK_FeatureLabEntry.h"
#include "vehicle/base/ZELK_UIComponent.h"

namespace engine {
class Button;
class Text;
class Toggle;
}
class ZELK_FeatureLabUI;
class ZELK_ReplayDirector;
class ZELK_UI_FeatureControl;
class ZELK_UI_ModernDashboard;
class ZELK_UI_ReplayPanel;
class ZELK_UIManager;

// The settings' page of features: rows that work entries of the lab's catalog, the instant replay, and the way into the lab's
// panel and back. It sits on the dashboard's object. Every reference may be empty.
class ZELK_UI_FeatureSettings : public ZELK_UIComponent {
public:
    static constexpr std::string_view NoRecorder = "This vehicle has no Recorder module.";
    static constexpr std::string_view NoRecorderVehicle = "Spawn a vehicle to use the Recorder.";
    static constexpr std::string_view kNotConfigured = "This feature is not configured.";
    static constexpr std::string_view OpenPausedFeature = "replay-open-at-current-moment";

    engine::Ref<ZELK_FeatureLabUI> featureLab;  // inactive until it is opened; a lab of the scene comes first
    engine::Ref<engine::Toggle> instantReplayToggle;
    engine::Ref<engine::Button> replayButton;  // to be wired to StartReplay
    engine::Ref<engine::Text> replayStatus;
    engine::Ref<engine::Text> recorderAvailabilityStatus;  // says once what all rows of the recorder would say

    // The lab's panel, in place of the settings
    void OpenFeatureLab();
    void CloseFeatureLab();         // and shows the settings again
    bool IsFeatureLabOpen() const;  // it was opened from here, and is seen

    void SetInstantReplayEnabled(bool enabled);
    void StartReplay();

    // For the rows
    std::string_view BlockReason(std::string_view featureId) const;               // empty: none
    bool TellsReason(std::string_view featureId, std::string_view reason) const;  // a notice of the page stands in for the row's
    void ControlApplied(std::string_view featureId);

    void OnStart() override;
    void OnFrame() override;
    void OnDisable() override { ReleaseLab(); }

private:
    bool LabIsUp() const;  // though photo mode or a replay may hide it
    void ReleaseLab();
    void RefreshControls();
    void RefreshReplay();
    std::string_view ReplayRequirement() const;  // empty: a replay can start
    ZELK_ReplayDirector& FindOrAddDirector();

    engine::Ref<ZELK_UI_ModernDashboard> dashboard;
    engine::Ref<ZELK_UI_ReplayPanel> replayPanel;
    std::vector<engine::Ref<ZELK_UI_FeatureControl>> controls;
    ZELK_FeatureLabEntries catalog;  // its own: most scenes never wake a lab
    ZELK_FeatureLabContext context;

    engine::Ref<ZELK_ReplayDirector> replayDirector;  // that the page switched last
    engine::Ref<ZELK_FeatureLabUI> activeLab;
    engine::Ref<ZELK_UIManager> previousLabOwner;
    bool returnToSettings = false;  // the lab is open on the page's behalf
    double nextRefresh = 0;         // s, unscaled
};
