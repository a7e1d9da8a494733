// A drive, live or replayed, with one row for each physics step.
#pragma once

#include <array>
#include <vector>

#include "selfcheck/replay/ZELK_ReplayFixtures.h"

namespace engine {
class AudioSource;
}

class ZELK_WheelCollider;

namespace ZELK_ReplayBench {

constexpr int TRACK_MAX_WHEELS = 8, TRACK_V_CHANNELS = 7, TRACK_MAX_ENGINE_LAYERS = 12;
constexpr float SKID_AUDIBLE_VOLUME = 0.05f;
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
    TrackRow Sample() const;

    engine::Ref<ZELK_CarController> car;
    std::vector<engine::Ref<ZELK_WheelCollider>> wheels;
    std::vector<engine::Ref<engine::AudioSource>> engineSources, skidSources;
};

// The same drive twice. Row i of each was taken after the step that recorded, or showed, frame probeStart + i.
struct DrivePair {
    DrivePair(ZELK_CarController& car, int steps) : sampler(car), steps(steps), live(steps), replay(steps), replayContacts(steps, -1) {}

    TrackSampler sampler;
    int steps;
    Track live, replay;
    std::vector<int> replayContacts;  // by row: live contacts that the replay has swallowed so far; -1: not sampled
    std::int64_t probeStart = -1;
    int slot = -1;
    int liveImpacts = 0, replayImpacts = 0;
};

void EvaluateDriveGates(ZELK_ReplayProbe& probe, const DrivePair& drive);

}
