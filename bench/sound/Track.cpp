/*
 * Sets up a scene without a picture, drives cars through it frame by frame and records what the
 * mixer puts out. RunFrame hands each driver's inputs to its car and runs the application, whose
 * loop calls back into Mix; that times the mixing and appends the sound with the player's engine
 * speed.
 */
#include "Track.h"

#include <algorithm>
#include <ctime>

#include "content/scenes/SceneKit.h"
#include "engine/audio/Audio.h"
#include "engine/core/Time.h"
#include "engine/core/World.h"
#include "engine/math/Scalar.h"
#include "engine/player/Player.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/control/ZELK_Input.h"

using namespace engine;

namespace {

Loop UnseenLoop(bool simulatedClock, std::function<void()> mixSound) {
    Loop loop = engine::Player::HeadlessLoop();
    loop.simulatedClock = simulatedClock;
    loop.draw = nullptr;
    loop.mixSound = std::move(mixSound);
    return loop;
}

}

double ProcessorSeconds() {
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return static_cast<double>(time.tv_sec) + 1e-9 * static_cast<double>(time.tv_nsec);
}

Track::Track(content::Vehicle vehicle, content::Ground ground, bool simulatedClock)
    : application(UnseenLoop(simulatedClock, [this] { Mix(); })), scene(World::Create("Track")) {
    Audio::Start(false, Recording::kRate);
    Time::frameLength = 1.0f / Recording::kFrameRate;
    content::SceneKit::AddServices(scene);
    content::SceneKit::AddBlock(scene, {0, -0.5f, 0}, {8000, 1, 8000}, ground);
    Add(vehicle, {}, kForward);
    // Two seconds let everything settle; clearing the recording afterwards makes its time 0 the
    // end of them.
    Run(2);
    recording = {};
}

// The body runs before the members are destroyed, so the audio stops while application and drivers
// still exist.
Track::~Track() { Audio::Stop(); }

Track::Driver& Track::Add(content::Vehicle vehicle, Vector3 ground, Vector3 forward) {
    // Must be set before the vehicle is made. It is false only for the first one, which Player()
    // returns.
    ZELK_CarController::SetPendingNeverAutoRegister(!drivers.empty());
    drivers.push_back({content::SceneKit::AddVehicle(scene, vehicle, ground, forward)});
    // A deque keeps earlier references valid when more drivers are added.
    return drivers.back();
}

// Centred at z + 1 and 2 deep, the wall has its near face at z.
void Track::AddWall(float z) { content::SceneKit::AddBlock(scene, {0, 1, z + 1}, {20, 2, 2}); }

void Track::RunFrame() {
    for (Driver& driver : drivers) driver.car.Inputs()->OverrideInputs(driver.inputs);
    application.RunFrame();
}

void Track::Run(float seconds) {
    for (int frames = RoundToInt(seconds * Recording::kFrameRate); frames > 0; --frames) RunFrame();
}

void Track::Mix() {
    const double begin = ProcessorSeconds();
    Audio::MixFrame();
    const double seconds = ProcessorSeconds() - begin;
    mixSeconds += seconds;
    longestMix = std::max(longestMix, seconds);

    // Sound and engine speed are skipped together, so that RPMAt stays in step with the samples.
    if (!records) return;
    recording.samples.insert(recording.samples.end(), Audio::LastMix().begin(), Audio::LastMix().end());
    recording.rpm.push_back(Player().car.engineRPM);
}
