#include "featurelab/ZELK_UI_FeatureSettings.h"

#include <algorithm>

#include "camera/ZELK_CrashCamera.h"
#include "camera/ZELK_PhotoMode.h"
#include "engine/core/Strings.h"
#include "engine/core/Time.h"
#include "engine/core/World.h"
#include "engine/ui/Button.h"
#include "engine/ui/Toggle.h"
#include "featurelab/ZELK_FeatureLab.h"
#include "featurelab/ZELK_FeatureLabCatalog.h"
#include "featurelab/ZELK_UI_FeatureControl.h"
#include "featurelab/panel/ZELK_FeatureLabUI.h"
#include "input/touch/ZELK_UI_MobileLayoutManager.h"
#include "replay/ZELK_ReplayDirector.h"
#include "replay/panel/ZELK_UI_ReplayPanel.h"
#include "ui/Widgets.h"
#include "ui/hud/ZELK_UI_ModernDashboard.h"
#include "vehicle/base/ZELK_Events.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/car/ZELK_OtherAddons.h"
#include "vehicle/recorder/ZELK_Recorder.h"

using namespace engine;
using namespace widgets;
using Director = ZELK_ReplayDirector;
using Mode = ZELK_Recorder::RecorderMode;
using Page = ZELK_UI_FeatureSettings;

namespace {

constexpr double kRefreshPeriod = 0.1;  // s of real time

constexpr std::string_view kRecord = "recorder-record", kPlay = "recorder-replay", kStop = "recorder-stop", kState = "recorder-mode";

const ZELK_Recorder* RecorderOf(const Ref<ZELK_CarController>& car) { return car ? car->Addon(&ZELK_OtherAddons::Recorder) : nullptr; }

bool RecorderBusy(const Ref<ZELK_CarController>& car) {
    const ZELK_Recorder* recorder = RecorderOf(car);
    return recorder && recorder->mode != Mode::Neutral;
}

std::string_view RecorderReason(const ZELK_Recorder& recorder, std::string_view featureId) {
    const bool hasClip = recorder.recorded && !recorder.recorded->inputs.empty();
    if (featureId == kRecord && recorder.mode == Mode::Play) return "Stop playback before recording a new drive.";
    if (featureId == kPlay && recorder.mode == Mode::Record) return "Stop and save the recording before playing it.";
    if (featureId == kPlay && recorder.mode != Mode::Play && !hasClip) return "Record a drive before playing the last clip.";
    if (featureId == kStop && recorder.mode == Mode::Neutral) return "The vehicle Recorder is idle.";
    return {};
}

bool IsSharedNotice(std::string_view reason) { return reason == Page::NoRecorder || reason == Page::NoRecorderVehicle; }

}

void Page::OnStart() {
    dashboard = Host().Get<ZELK_UI_ModernDashboard>();
    replayPanel = Host().Get<ZELK_UI_ReplayPanel>();
    catalog = ZELK_FeatureLabCatalog::Build();
    Host().Each<ZELK_UI_FeatureControl>(
        [this](ZELK_UI_FeatureControl& row) {
            const auto entry = std::ranges::find(catalog, row.featureId, &ZELK_FeatureLabEntry::id);
            row.Bind(*this, entry != catalog.end() ? entry->get() : nullptr, context);
            controls.push_back(&row);
        },
        Inactive::Include);
    if (instantReplayToggle) instantReplayToggle->changed.Add(*this, &Page::SetInstantReplayEnabled);
}

void Page::OnFrame() {
    if (returnToSettings && !LabIsUp()) CloseFeatureLab();  // it was closed from inside
    if (Time::UnscaledNow() < nextRefresh || !dashboard || !Seen(dashboard->settings)) return;
    nextRefresh = Time::UnscaledNow() + kRefreshPeriod;
    RefreshControls();
}

// The lab's panel

bool Page::LabIsUp() const { return activeLab && activeLab->ActiveAndEnabled() && activeLab->IsPanelVisible(); }
bool Page::IsFeatureLabOpen() const { return LabIsUp() && !ZELK_PhotoMode::IsActiveOrReplay(); }

void Page::OpenFeatureLab() {
    if (!dashboard || ZELK_PhotoMode::IsActiveOrReplay() || ZELK_UI_MobileLayoutManager::IsAnyEditing) return;
    const ZELK_FeatureLab* lab = ZELK_FeatureLab::Instance();
    ZELK_FeatureLabUI* panel = lab ? lab->Host().Get<ZELK_FeatureLabUI>() : featureLab.get();
    if (!panel) return ZELK_Events::Event_OnZELKUIInformer("The active Feature Lab has no UI.");

    if (!returnToSettings) previousLabOwner = panel->settingsOwner;  // else that is the dashboard by now
    activeLab = panel;
    panel->settingsOwner = dashboard;
    panel->startOpen = true;
    panel->Host().SetActive(true);
    panel->SetPanelVisible(true);
    returnToSettings = true;
    Show(dashboard->settings, false);
}

void Page::CloseFeatureLab() {
    ReleaseLab();
    if (dashboard) Show(dashboard->settings, true);
}

void Page::ReleaseLab() {
    if (activeLab) {
        activeLab->SetPanelVisible(false);
        activeLab->settingsOwner = previousLabOwner;
    }
    activeLab = nullptr;
    returnToSettings = false;
}

// The rows

std::string_view Page::BlockReason(std::string_view featureId) const {
    if (featureId.empty()) return kNotConfigured;
    if (ZELK_PhotoMode::IsActiveOrReplay() || ZELK_CrashCamera::IsActive()) return "Return to driving to change this setting.";
    if (!featureId.starts_with("recorder-")) return {};
    const ZELK_Recorder* recorder = RecorderOf(context.V());
    return recorder ? RecorderReason(*recorder, featureId) : context.V() ? NoRecorder : NoRecorderVehicle;
}

bool Page::TellsReason(std::string_view featureId, std::string_view reason) const {
    return (recorderAvailabilityStatus && IsSharedNotice(reason)) ||
           (featureId == OpenPausedFeature && replayStatus && replayStatus->Host().ActiveInTree());
}

void Page::ControlApplied(std::string_view featureId) {
    RefreshControls();
    if ((featureId == kRecord || featureId == kPlay) && RecorderBusy(context.V()) && dashboard) dashboard->CloseSettings();
}

void Page::RefreshControls() {
    const std::string_view notice = BlockReason(kState);
    Write(recorderAvailabilityStatus, notice);
    ShowHost(recorderAvailabilityStatus, IsSharedNotice(notice));
    for (const Ref<ZELK_UI_FeatureControl>& row : controls)
        if (row && row->Host().ActiveInTree()) row->Refresh();
    RefreshReplay();
}

// The instant replay

std::string_view Page::ReplayRequirement() const {
    if (!Director::Current()) return "Enable Instant Replay, then drive to record recent history.";
    if (!context.V()) return "Spawn a vehicle to record a drive.";
    if (RecorderBusy(context.V())) return "Stop the vehicle Recorder before starting instant replay.";
    if (Director::Current()->RecordedSeconds() < Director::MIN_WINDOW_SECONDS)
        return "Drive for at least one second to create replay history.";
    return {};
}

void Page::RefreshReplay() {
    if (Toggle* toggle = instantReplayToggle.get()) {
        toggle->SetSilently(Director::Current() != nullptr);
        ZELK_UI_FeatureControl::RefreshToggleVisual(*toggle);
        toggle->interactable = !ZELK_PhotoMode::IsActiveOrReplay();
    }
    const std::string_view requirement = ReplayRequirement(), blocked = BlockReason(OpenPausedFeature);
    Allow(replayButton, requirement.empty() && !Director::IsActive());
    if (!blocked.empty()) Write(replayStatus, blocked);
    else if (!requirement.empty()) Write(replayStatus, requirement);
    else Write(replayStatus, "Recorded history  " + ToText(Director::Current()->RecordedSeconds(), "F1") + " s");
}

Director& Page::FindOrAddDirector() {
    for (Director* known : {Director::Current(), replayDirector.get(), World::Find<Director>(Inactive::Include)})
        if (known) return *known;
    return Host().AddChild("ZELK Replay Director").Add<Director>();
}

void Page::SetInstantReplayEnabled(bool enabled) {
    Director* director = ZELK_PhotoMode::IsActiveOrReplay() ? nullptr : enabled ? &FindOrAddDirector() : Director::Current();
    if (director) {
        replayDirector = director;
        if (enabled) director->Host().SetActive(true);
        director->SetEnabled(enabled);
    }
    RefreshControls();
}

void Page::StartReplay() {
    if (!replayPanel) return;
    replayPanel->StartReplayFromSettings();
    if (Director::IsActive() && dashboard) dashboard->CloseSettings();
    RefreshControls();
}
