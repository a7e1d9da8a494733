// The timed stage and the drift square: at the start, under way and with their results.
#include "Gallery.h"
#include "challenges/drift/DriftChallenge.h"
#include "challenges/timed_stage/TimedStageChallenge.h"
#include "engine/core/World.h"
#include "engine/physics/RigidBody.h"
#include "vehicle/ZELK.h"
#include "vehicle/car/ZELK_CarController.h"

using namespace engine;
using namespace QuorvanGames::Wendmoor;

namespace {

void PhotographStage(const std::string& name, int width, int height) {
    gallery::Sheet sheet(name, 2, width, height);
    gallery::Studio studio("Scenes/TimedStage");
    auto& stage = *World::Find<TimedStage::TimedStageChallenge>();
    // The vehicle is put 12 behind the gate, rests for a second and is then pushed through. At 16
    // for 1.5 s it would cover 24, twice the distance, which leaves room for slowing down.
    const auto pass = [&](const TimedStage::TimedStageGate& gate, bool photograph) {
        ZELK::Transport(stage.Vehicle(), gate.Host().PointToWorld({0, -1, -12}), gate.Host().Rotation(), true);
        studio.RunSeconds(1);
        if (photograph) sheet.Add(studio, gate.Host().name);
        stage.Vehicle()->Rigid()->SetVelocity(gate.Host().Forward() * 16.0f);
        studio.RunSeconds(1.5f);
    };
    studio.RunSeconds(2);
    sheet.Add(studio, "Start");
    pass(*stage.startGate, false);
    // Checkpoints are passed in list order. The second and the fifth are photographed, so the list
    // needs at least five; with the start and the result that makes two rows of two.
    for (const auto& gate : stage.checkpoints) pass(*gate, gate == stage.checkpoints[1] || gate == stage.checkpoints[4]);
    pass(*stage.finishGate, false);
    sheet.Add(studio, "Result");
}

void PhotographDrift(const std::string& name, int width, int height) {
    gallery::Sheet sheet(name, 2, width, height);
    gallery::Studio studio("Scenes/Drift");
    auto& drift = *World::Find<Drift::DriftChallenge>();
    studio.RunSeconds(2);
    sheet.Add(studio, "Start");
    // The run is shortened before it starts. The slide below takes 20 steps of 0.1 s, so its
    // picture falls at 2 s of 3, and the result at 4.2 s.
    drift.settings->duration = 3;
    drift.settings->personalBestId.clear();
    drift.StartRun();
    for (int i = 0; i < 20; ++i) {
        // The slide is given in the car's own space: 8 to the left and 13 forward, about 32
        // degrees off its nose. It is renewed at each step, with the rotation of that moment,
        // because the tyres would soon end it.
        drift.Vehicle()->Rigid()->SetVelocity(drift.Vehicle()->Host().Rotation() * Vector3(-8, 0, 13));
        studio.RunSeconds(0.1f);
    }
    sheet.Add(studio, "Sliding");
    studio.RunSeconds(2.2f);
    sheet.Add(studio, "Result");
}

const gallery::Entry stage{"stage", [] { PhotographStage("stage", 960, 540); }};
const gallery::Entry drift{"drift", [] { PhotographDrift("drift", 960, 540); }};
const gallery::Entry stageOnPhone{"stage-phone", [] { gallery::OnPhone(&PhotographStage, "stage-phone"); }};
const gallery::Entry driftOnPhone{"drift-phone", [] { gallery::OnPhone(&PhotographDrift, "drift-phone"); }};

}
