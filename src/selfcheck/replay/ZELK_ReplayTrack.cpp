/*
 * Turns a drive into rows that can be compared step by step. TrackSampler reads one row from the
 * vehicle, its wheels and its sound sources; ScriptedDrive decides when a row is due and which
 * index it has. Record must run first, since it fixes probeStart, and Replay and Rewind subtract
 * that from the frame on show to find the matching row. RewindCounts then sets a live row against
 * the wheels as they turn now.
 */
#include "selfcheck/replay/ZELK_ReplayTrack.h"

#include <algorithm>
#include <cmath>

#include "engine/audio/AudioSource.h"
#include "vehicle/drivetrain/ZELK_Axle.h"
#include "vehicle/drivetrain/ZELK_Engine.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;

namespace ZELK_ReplayBench {

namespace {

constexpr float DRIVE_SECONDS = 12;
constexpr float kKmhPerMetreASecond = 3.6f;

// A source that is missing, inactive or not playing counts as silent, whatever its volume setting
// says.
float HeardVolume(const Ref<AudioSource>& source) { return source && source->ActiveAndEnabled() && source->Playing() ? source->volume : 0; }

}

TrackSampler::TrackSampler(ZELK_CarController& vehicle) : car(&vehicle), wheels(vehicle.AllWheelColliders()) {
    // The rows hold fixed arrays, so the surplus wheels are dropped here and each later index into
    // them fits.
    if (wheels.size() > TRACK_MAX_WHEELS) wheels.resize(TRACK_MAX_WHEELS);
    CollectAudioSources();
}

void TrackSampler::CollectAudioSources() {
    const auto collect = [this](AudioSource& source) {
        const std::string& name = source.Host().name;
        // Sources are told apart by the start of their object's name. Engine layers beyond the
        // array's size fail both tests and are left out.
        if (name.starts_with("Engine_") && engineSources.size() < TRACK_MAX_ENGINE_LAYERS) engineSources.emplace_back(&source);
        else if (name.starts_with("Skid")) skidSources.emplace_back(&source);
    };
    car->Host().Each<AudioSource>(collect, Inactive::Include);
}

TrackRow TrackSampler::SampleTrack() const {
    TrackRow row{
        .valid = true, .position = car->Rigid()->Position(), .speedKmh = glm::length(car->Rigid()->Velocity()) * kKmhPerMetreASecond};
    for (std::size_t w = 0; w < wheels.size(); ++w) {
        // A wheel that has gone keeps its place, with zeros in the row, so the other wheels keep
        // their indices.
        if (!wheels[w]) continue;
        row.wheelRpm[w] = wheels[w]->Rpm();
        row.grounded[w] = wheels[w]->isGrounded;
        row.compression[w] = wheels[w]->Host().PointToLocal(wheels[w]->HubPosition()).y;
    }
    // The order must match V_CHANNEL_NAMES, as the array carries no names of its own.
    row.vInputs = {car->throttleInput_V, car->brakeInput_V, car->steerInput_V, car->handbrakeInput_V,
                   car->clutchInput_V,   car->gearInput_V,  car->fuelInput_V};
    for (std::size_t k = 0; k < engineSources.size(); ++k) {
        // Pitch is read even from a silent source; the volume beside it shows whether it was
        // heard.
        row.enginePitch[k] = engineSources[k] ? engineSources[k]->pitch : 0;
        row.engineVolume[k] = HeardVolume(engineSources[k]);
    }
    row.skidAudible = SkidAudible();
    row.gear = GearOf(*car);
    row.blowOut = car->Engine() && car->Engine()->turboBlowOut;
    return row;
}

bool TrackSampler::SkidAudible() const {
    return std::ranges::any_of(skidSources, [](const auto& source) { return HeardVolume(source) >= SKID_AUDIBLE_VOLUME; });
}

std::string TrackSampler::WheelLabel(std::size_t wheel) const {
    const bool driven = wheels[wheel] && wheels[wheel]->connectedAxle && wheels[wheel]->connectedAxle->isPower;
    return NameOf(wheels[wheel].get()) + (driven ? "(driven)" : "(free)");
}

// Rounds before the cast, which would cut 599.99 down to 599. At a step of 0.02 s the drive has
// 600 rows. The director must exist already, as its buffer gives the step length.
ScriptedDrive::ScriptedDrive(ZELK_ReplayProbe& probe)
    : probe(probe), steps(static_cast<int>(std::nearbyint(DRIVE_SECONDS / probe.director->Buffer()->StepSeconds()))) {}

Routine ScriptedDrive::Record(Sample sample) {
    Driver driver(probe);
    driver.SetDrive(0);
    while (true) {
        co_await NextPhysicsStep();
        const std::int64_t frame = probe.director->CurrentFrame();
        // No frame has been recorded yet, so this step belongs to no row.
        if (frame < 0) continue;
        // The first recorded frame becomes row 0: with a start at frame 37, frame 40 is row 3.
        if (probeStart < 0) probeStart = frame;
        const std::int64_t row = frame - probeStart;
        if (row >= steps) co_return;
        sample(static_cast<int>(row));
        // Sets the input for the step to come, hence row + 1, and only after the sample has been
        // taken.
        driver.SetDrive(probe.director->Buffer()->Seconds(row + 1));
    }
}

Routine ScriptedDrive::Replay(Sample sample) const {
    while (ZELK_ReplayDirector::IsActive()) {
        co_await NextPhysicsStep();
        const std::int64_t row = probe.director->Playback()->Frame() - probeStart;
        // The replay may show frames from before the drive; those give a negative row and are
        // passed over.
        if (row >= 0 && row < steps) sample(static_cast<int>(row));
        // Tested after sampling, so the last row is still delivered. A paused replay also ends the
        // routine, as no further rows would come.
        if (row >= steps - 1 || probe.director->IsPaused()) co_return;
    }
}

Routine ScriptedDrive::Rewind(Sample sample) const {
    for (const GameTimer timer; ZELK_ReplayDirector::IsActive() && probe.director->IsRewinding() && timer.Elapsed() < REWIND_SECONDS;) {
        co_await NextPhysicsStep();
        const std::int64_t row = probe.director->Playback()->Frame() - probeStart;
        // Rows are taken from 0.5 s to about 3 s into the rewind; the loop's own limit ends it if
        // the director rewinds for longer.
        if (timer.Elapsed() >= REWIND_SETTLE_SECONDS && row >= 0 && row < steps) sample(static_cast<int>(row));
    }
}

void RewindCounts::Add(const TrackRow& live, const TrackSampler& now) {
    for (std::size_t w = 0; w < now.wheels.size(); ++w) {
        // Near standstill the sign of the speed says little, so live speeds up to 20 rpm in either
        // direction are not counted.
        if (!now.wheels[w] || std::abs(live.wheelRpm[w]) <= REWIND_MIN_RPM) continue;
        ++counted[w];
        // The product is negative only for opposite signs: 300 live and -280 now adds one, while a
        // wheel at 0 adds nothing.
        flipped[w] += live.wheelRpm[w] * now.wheels[w]->Rpm() < 0;
    }
}

}
