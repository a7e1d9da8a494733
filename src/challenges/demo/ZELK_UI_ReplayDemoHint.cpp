/*
 * Shows a hint while no replay is active, and a short-lived status text after a hard crash or a
 * new start message of the replay director. Replay and collision events drive the hint and the
 * crash prompt, while OnFrame polls the director and takes down a status whose time is up.
 */
#include "challenges/demo/ZELK_UI_ReplayDemoHint.h"

#include "engine/core/Time.h"
#include "engine/physics/Collision.h"
#include "replay/ZELK_ReplayDirector.h"
#include "ui/Widgets.h"
#include "vehicle/ZELK.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/base/ZELK_Events.h"
#include "vehicle/car/ZELK_CarController.h"

using namespace engine;
using Hint = ZELK_UI_ReplayDemoHint;

void Hint::OnEnable() {
    ZELK_Events::OnZELKReplayStarted.Add(*this, &Hint::Refresh);
    ZELK_Events::OnZELKReplayEnded.Add(*this, &Hint::OnReplayEnded);
    ZELK_Events::OnZELKCollision.Add(*this, &Hint::OnCollision);
    ClearStatus();
    Refresh();
}

void Hint::OnDisable() {
    ZELK_Events::OnZELKReplayStarted.Remove(*this, &Hint::Refresh);
    ZELK_Events::OnZELKReplayEnded.Remove(*this, &Hint::OnReplayEnded);
    ZELK_Events::OnZELKCollision.Remove(*this, &Hint::OnCollision);
}

void Hint::Refresh() {
    widgets::Show(hintRoot, !ZELK::IsReplayActive());
    if (ZELK::IsReplayActive()) ClearStatus();
}

void Hint::OnReplayEnded() {
    // Once forgotten, a start message with the same words counts as new and can be shown again.
    shownMessage.clear();
    Refresh();
}

void Hint::OnCollision(ZELK_CarController& vehicle, const Collision& collision) {
    if (!statusText || crashPromptImpulse <= 0 || ZELK::IsReplayActive() || ZELKSceneManager().activePlayerVehicle != &vehicle) return;
    if (glm::length(collision.impulse) < crashPromptImpulse) return;
    const ZELK_ReplayDirector* const replays = Director();
    // The prompt promises to drive on from the replay, so resuming must be allowed. Only a count
    // of exactly 0 rules it out.
    if (replays && replays->allowResume && replays->ResumesRemaining() != 0) ShowStatus(crashPrompt);
}

void Hint::OnFrame() {
    const ZELK_ReplayDirector* const replays = Director();
    // Without the comparison to shownMessage, the same message would restart its timer in each
    // frame and never go away.
    if (replays && !replays->IsReplaying() && !replays->LastStartMessage().empty() && replays->LastStartMessage() != shownMessage) {
        shownMessage = replays->LastStartMessage();
        ShowStatus(shownMessage);
    }
    if (statusUntil >= 0 && Time::UnscaledNow() > statusUntil) ClearStatus();
}

const ZELK_ReplayDirector* Hint::Director() {
    // Looked up again for as long as the reference is empty, so a director that appears later is
    // still found.
    if (!director) director = ZELK_ReplayDirector::Current();
    return director.get();
}

void Hint::ShowStatus(std::string_view text) {
    widgets::Write(statusText, text);
    statusUntil = Time::UnscaledNow() + statusSeconds;
}

void Hint::ClearStatus() {
    widgets::Write(statusText, "");
    statusUntil = -1;
}
