/*
 * Puts the player's camera through each mode that its vehicle offers, once with collision effects
 * and once without, and measures how far the pivot rests from where the mode should place it.
 * RunCases notes the camera's state and then runs the cases one after another. RunCase fills in
 * the measurements, and Grade turns them into a verdict for both the report and results.
 */
#include "selfcheck/camera/ZELK_CameraModeProbe.h"

#include <algorithm>

#include "engine/core/Json.h"
#include "engine/core/Log.h"
#include "engine/core/World.h"
#include "selfcheck/ZELK_BenchReport.h"
#include "selfcheck/ZELK_Undo.h"

using namespace engine;
using namespace ZELK_BenchText;

namespace {

void Publish(const ZELK_CameraModeProbe::ProbeReport& report) {
    const ZELK_BenchReport file{"ZELK_CameraModeProbe", "CameraModeProbe_", ".json"};
    if (const auto path = file.Write(Json::Write(report, Json::Layout::Indented)))
        Log::Info(Join("ZELK_CameraModeProbe: ", report.allPass ? "ALL PASS" : "FAILURES", " (", report.cases.size(),
                       " cases). Report: ", *path));
}

}

Routine ZELK_CameraModeProbe::RunAllRoutine() {
    cam = World::Find<ZELK_Camera>();
    if (!cam || !cam->pivot) co_return Log::Error("ZELK_CameraModeProbe: no ZELK_Camera (with pivot) in the scene.");
    if (!cam->cameraTarget.playerVehicle) co_return Log::Error("ZELK_CameraModeProbe: ZELK_Camera has no player vehicle.");

    ProbeReport report{.vehicleName = cam->cameraTarget.playerVehicle->Host().name};
    co_await RunCases(report.cases);
    report.allPass = std::ranges::all_of(report.cases, &CaseResult::pass);
    Publish(report);
}

Routine ZELK_CameraModeProbe::RunCases(std::vector<CaseResult>& cases) {
    ZELK_Undo undo;
    undo.KeepMode(*cam);
    undo.Keep(*cam, &ZELK_Camera::enableCollisionEffects);

    for (const CameraMode mode : Modes()) {
        co_await RunCase(mode, /*effects=*/true, cases.emplace_back());
        co_await RunCase(mode, /*effects=*/false, cases.emplace_back());
    }
}

Routine ZELK_CameraModeProbe::RunCase(CameraMode mode, bool effects, CaseResult& result) {
    result.cameraMode = EnumName(mode);
    // Set before the mode changes, so that the whole settling time runs under the setting being
    // tested.
    result.collisionEffects = cam->enableCollisionEffects = effects;
    cam->ChangeCamera(mode);
    co_await WaitReal(settleSeconds);
    // Read after the wait and again after the shake, so each error is measured against the
    // camera's distance at that moment.
    result.expectedBase = ExpectedBase(mode);
    result.settledPivotLocalPos = cam->pivot->LocalPosition();
    result.settledError = glm::distance(result.settledPivotLocalPos, result.expectedBase);

    // Without effects there is no shake, and postShakeError stays at -1, which Grade does not look
    // at.
    if (effects) {
        cam->TriggerCollisionShake(1);
        co_await WaitReal(shakeDecaySeconds);
        result.postShakeError = glm::distance(cam->pivot->LocalPosition(), ExpectedBase(mode));
    }
    Grade(result);
}

void ZELK_CameraModeProbe::Grade(CaseResult& result) {
    const bool settled = result.settledError <= positionTolerance;
    const bool returned = !result.collisionEffects || result.postShakeError <= positionTolerance;
    result.pass = settled && returned;
    // A pivot that never settled is reported as such, even if the shake error is too large as
    // well.
    if (result.pass) result.note = "OK";
    else if (settled)
        result.note = Join("Pivot did not return to the mode base after a collision shake (error ", F3(result.postShakeError), ").");
    else
        result.note = Join("Pivot settled ", F3(result.settledError),
                           " away from the expected base — collision system is stomping the mode-authored pivot offset.");
    results.push_back({result.cameraMode + (result.collisionEffects ? "-effects-on" : "-effects-off"), result.pass, result.note});
}

// Two modes are always tested, which makes four cases; a vehicle with both a hood and a wheel
// camera gets eight.
std::vector<ZELK_Camera::CameraMode> ZELK_CameraModeProbe::Modes() const {
    std::vector modes{CameraMode::TPS, CameraMode::TOP};
    if (cam->cameraTarget.HoodCamera()) modes.push_back(CameraMode::FPS);
    if (cam->cameraTarget.WheelCamera()) modes.push_back(CameraMode::WHEEL);
    return modes;
}

// A topCameraDistance of 10 gives (0, 0, -10); the other modes expect the pivot at its origin.
Vector3 ZELK_CameraModeProbe::ExpectedBase(CameraMode mode) const { return {0, 0, mode == CameraMode::TOP ? -cam->topCameraDistance : 0}; }
