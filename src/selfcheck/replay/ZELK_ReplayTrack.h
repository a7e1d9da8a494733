// A drive, live or replayed, with one row for each physics step.
#pragma once

#include <array>
#include <functional>
#include <vector>

#include "selfcheck/replay/ZELK_ReplayFixtures.h"

namespace engine {
class AudioSource;
}

class ZELK_WheelCollider;

namespace ZELK_ReplayBench {

constexpr int TRACK_MAX_WHEELS = 8, TRACK_V_CHANNELS = 7, TRACK_MAX_ENGINE_LAYERS = 12;
constexpr float SKID_AUDIBLE_VOLUME = 0.05f;
constexpr float REWIND_SECONDS = 3, REWIND_SETTLE_SECONDS = 0.5f, REWIND_MIN_RPM = 20;
constexpr float kDriveTimeout = 70, kRewindTimeout = 20;  // s of real time
inline constexpr std::array<const char*, TRACK_V_CHANNELS> V_CHANNEL_NAMES{"throttleV", "brakeV",     "steerV", "handbrakeV",
                                                                           "clutchV",   "gearInputV", "fuelV"};

struct TrackRow {
    bool valid = false;        // it was sampled
    engine::Vector3 position;  // m, world
    float speedKmh = 0;
    std::array<float, TRACK_MAX_WHEELS> wheelRpm{}, compression{};  // signed; m, the hub's height in the wheel's frame
    std::array<bool, TRACK_MAX_WHEELS> grounded{};
    std::array<float, TRACK_V_CHANNELS> vInputs{};
    std::array<float, TRACK_MAX_ENGINE_LAYERS> enginePitch{}, engineVolume{};
    bool skidAudible = false, blowOut = false;
    int gear = 0;
};
using Track = std::vector<TrackRow>;

// What the rows are read from
struct TrackSampler {
    explicit TrackSampler(ZELK_CarController& vehicle);
    TrackRow SampleTrack() const;
    bool SkidAudible() const;
    std::string WheelLabel(std::size_t wheel) const;  // its name, and "(driven)" or "(free)"

    engine::Ref<ZELK_CarController> car;
    std::vector<engine::Ref<ZELK_WheelCollider>> wheels;
    std::vector<engine::Ref<engine::AudioSource>> engineSources, skidSources;

private:
    void CollectAudioSources();
};

// Twelve seconds of the driver's script. Row i is the moment after the step that recorded, or showed, frame probeStart + i.
// Its routines wait for physics steps, and hand each row to their caller as it comes.
struct ScriptedDrive {
    using Sample = std::function<void(int row)>;

    explicit ScriptedDrive(ZELK_ReplayProbe& probe);
    engine::Routine Record(Sample sample);
    engine::Routine Replay(Sample sample) const;  // from the frame shown to the drive's end
    engine::Routine Rewind(Sample sample) const;  // while the director rewinds, once the wheels have had time to turn round

    ZELK_ReplayProbe& probe;
    int steps;
    std::int64_t probeStart = -1;
};

// By wheel: the steps in which it rolled live, and those of them in which it turns the other way in the rewind
struct RewindCounts {
    void Add(const TrackRow& live, const TrackSampler& now);

    std::array<int, TRACK_MAX_WHEELS> counted{}, flipped{};
};

// The same drive twice
struct DrivePair : ScriptedDrive {
    explicit DrivePair(ZELK_ReplayProbe& probe)
        : ScriptedDrive(probe), sampler(*probe.car), live(steps), replay(steps), replayContacts(steps, -1) {}

    TrackSampler sampler;
    Track live, replay;
    std::vector<int> replayContacts;  // by row: live contacts that the replay has swallowed so far; -1: not sampled
    int slot = -1;
    int liveImpacts = 0, replayImpacts = 0;
};

void EvaluateDriveGates(ZELK_ReplayProbe& probe, const DrivePair& drive);

}
