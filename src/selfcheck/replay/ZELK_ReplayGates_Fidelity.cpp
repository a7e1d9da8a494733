// How faithfully a replay reproduces a drive: arithmetic on the two tracks and the recording.

#include <algorithm>
#include <cmath>
#include <limits>

#include "engine/audio/AudioSource.h"
#include "selfcheck/replay/ZELK_ReplayTrack.h"

namespace ZELK_ReplayBench {

namespace {

constexpr Gate kPoseDrift{"replay-pose-drift",
                          "The body is not pinned to the recorded frame, or to the wrong one, or something else moves it during the step."};
constexpr Gate kWheelRpm{"replay-wheel-rpm",
                         "The wheels do not follow the pinned body: a wrong gear, inputs a step late, or a wrong velocity."};
constexpr Gate kSuspension{"replay-suspension", "The body is pinned at the wrong pose, frame or rotation."};
constexpr Gate kGrounded{"replay-grounded", "The pose is a step off, or the vehicle is parked or kinematic while it should be present."};
constexpr Gate kInputs{"replay-v-inputs", "The replayed inputs, gear engagement or control flags are not what the live step consumed."};
constexpr Gate kEnginePitch{"replay-engine-pitch",
                            "The engine does not get the recorded rpm in every step, or the replayed throttle is wrong."};
constexpr Gate kSkidAudio{"replay-skid-audio", "The replayed wheels lose grip differently, or the drive provoked no skid at all."};
constexpr Gate kEvents{"replay-events", "The gear or the blow-off is not written from the frame, or impacts are not applied exactly once."};

// Two limits, because the mean hides a short jump. In 1000 steps that otherwise match, one step
// that is 30 cm off raises the mean by 0.03 cm only, and the maximum is what catches it.
constexpr float POSE_DRIFT_MEAN_CM = 0.5f, POSE_DRIFT_MAX_CM = 2;
constexpr float WHEEL_RPM_MAX_RELATIVE = 0.15f, WHEEL_RPM_MIN_KMH = 20;
constexpr float SUSPENSION_MAX_CM = 1, GROUNDED_MIN_AGREEMENT = 0.95f;
constexpr float V_INPUT_MAX_ERROR = 0.05f;
constexpr float ENGINE_PITCH_MAX_RELATIVE = 0.03f, ENGINE_AUDIBLE_VOLUME = 0.05f;
constexpr int ENGINE_MIN_AUDIBLE_STEPS = 10;
constexpr float SKID_MIN_HIT = 0.8f, SKID_MAX_EXTRA = 0.25f;
constexpr float EVENTS_TOLERANCE = 0.1f;
constexpr float kMinCoverage = 0.9f;
constexpr int kNearImpact = 10;  // frames
// An index into vInputs, so it has to follow the channel order that V_CHANNEL_NAMES also relies
// on.
constexpr int kFuelChannel = 6;
// Stands for a mean without samples. Being the largest float, it fails each limit of the form "at
// most", so a gate cannot pass for lack of data.
constexpr float kNoData = std::numeric_limits<float>::max();
// Larger than the distance to a real impact, so the first impact replaces it in std::min, and a
// drive without impacts counts as far away from them.
constexpr std::int64_t kNoImpact = std::numeric_limits<std::int64_t>::max();

struct Tally {
    // The maximum starts at 0, so only values that are not negative belong here. A NaN spoils the
    // sum but not the maximum, because std::max keeps its first argument when the comparison is
    // false.
    void Add(float value) {
        sum += value;
        max = std::max(max, value);
        ++count;
    }
    // A caller with a lower limit passes its own ofNone, since the default would satisfy that
    // limit.
    float Mean(float ofNone = kNoData) const { return count > 0 ? static_cast<float>(sum / count) : ofNone; }

    double sum = 0;
    float max = 0;
    int count = 0;
};

// A ratio of sums and not a mean of ratios, so a wheel that hardly turns cannot blow up the
// result. Live 500 and 500 against replayed 550 and 500 gives 50 / 1000, or 5 %.
struct WheelSpeedError {
    void Add(const TrackRow& live, const TrackRow& replay) {
        if (live.speedKmh <= WHEEL_RPM_MIN_KMH) return;
        ++rows;
        for (int w = 0; w < TRACK_MAX_WHEELS; ++w) {
            error += std::abs(replay.wheelRpm[w] - live.wheelRpm[w]);
            total += std::abs(live.wheelRpm[w]);
        }
    }
    float Relative() const { return total > 0 ? static_cast<float>(error / total) : kNoData; }

    double error = 0, total = 0;
    int rows = 0;
};

// Compares each row with the one before it. Both must be valid, so a change that falls into a gap
// of the track is not counted. A track of fewer than two rows gives 0.
template <class Happens>
int CountBetweenRows(const Track& track, Happens happens) {
    int count = 0;
    for (std::size_t i = 1; i < track.size(); ++i) count += track[i - 1].valid && track[i].valid && happens(track[i - 1], track[i]);
    return count;
}
// Each step between gears counts, so 1, 0, 2 makes two changes.
int CountGearChanges(const Track& track) {
    return CountBetweenRows(track, [](const TrackRow& a, const TrackRow& b) { return a.gear != b.gear; });
}
// A blow-off that lasts many rows counts once, at its start. One that is already on in the first
// row does not count.
int CountRisingEdges(const Track& track) {
    return CountBetweenRows(track, [](const TrackRow& a, const TrackRow& b) { return !a.blowOut && b.blowOut; });
}
// The tolerance scales with the live count. With 25 live events 23 to 27 pass, while below 10 live
// events the counts must be equal, and 0 accepts only 0.
bool WithinTolerance(int live, int replay) {
    return static_cast<float>(std::abs(replay - live)) <= static_cast<float>(live) * EVENTS_TOLERANCE;
}

// Holds references only, so the probe, the drive and the director's buffer must outlive it. The
// constructor dereferences the buffer, which therefore has to exist, and fills the rows that most
// comparisons of live with replay go through.
struct Fidelity {
    Fidelity(ZELK_ReplayProbe& probe, const DrivePair& drive)
        : probe(probe), drive(drive), live(drive.live), replay(drive.replay), buffer(*probe.director->Buffer()) {
        for (int i = 0; i < drive.steps; ++i)
            if (live[i].valid && replay[i].valid) rows.push_back(i);
    }

    // Adds the coverage condition to each gate, so good numbers from a thin sample still fail. Of
    // 600 steps at least 540 must be valid in both tracks.
    template <class... Pieces>
    void Check(const Gate& gate, bool pass, const Pieces&... detail) const {
        const int coverage = static_cast<int>(rows.size());
        probe.Check(gate, pass && drive.steps * kMinCoverage <= coverage, detail..., " coverage=", coverage, "/", drive.steps);
    }

    // The next frame holds the pose that the step led to.
    std::optional<float> Drift(int i) const {
        return replay[i].valid ? DriftFrom(buffer, drive.probeStart + i + 1, drive.slot, replay[i].position) : std::nullopt;
    }

    // Measures the replay against the recorded frames and not against the live track, so a step
    // counts here even where its live row is invalid.
    void GradePose() const {
        Tally drift;
        // The last step is left out, because its pose would be in the frame after the drive. With
        // 100 steps the loop ends at 98 and reads frame probeStart + 99.
        for (int i = 0; i < drive.steps - 1; ++i)
            if (const auto cm = Drift(i)) drift.Add(*cm);
        Check(kPoseDrift, drift.Mean() < POSE_DRIFT_MEAN_CM && drift.max < POSE_DRIFT_MAX_CM, "mean=", F3(drift.Mean()), "cm (limit < ",
              POSE_DRIFT_MEAN_CM, ") max=", F3(drift.max), "cm (limit < ", POSE_DRIFT_MAX_CM, ") steps=", drift.count);
    }

    void GradeWheels() const {
        const int wheels = static_cast<int>(drive.sampler.wheels.size());
        WheelSpeedError speed;
        Tally suspension, agreement;
        for (const int i : rows) {
            speed.Add(live[i], replay[i]);
            for (int w = 0; w < wheels; ++w) {
                suspension.Add(std::abs(replay[i].compression[w] - live[i].compression[w]) * kCentimetres);
                // The comparison adds 1 or 0, so the mean is the share of wheel samples that
                // agree. Four wheels over 100 rows with 12 mismatches give 388 / 400 = 0.97, which
                // passes.
                agreement.Add(replay[i].grounded[w] == live[i].grounded[w]);
            }
        }
        // If no row is faster than WHEEL_RPM_MIN_KMH, the relative error is kNoData and the gate
        // fails, so the drive has to reach that speed.
        Check(kWheelRpm, speed.Relative() <= WHEEL_RPM_MAX_RELATIVE, "relativeError=", F2(speed.Relative() * 100),
              "% (limit <= ", WHEEL_RPM_MAX_RELATIVE * 100, "%, sum|replay-live|/sum|live| over ", speed.rows, " steps above ",
              WHEEL_RPM_MIN_KMH, " km/h, ", wheels, " wheels)");
        Check(kSuspension, suspension.Mean() <= SUSPENSION_MAX_CM, "meanError=", F3(suspension.Mean()), "cm (limit <= ", SUSPENSION_MAX_CM,
              ") samples=", suspension.count);
        // This limit is a minimum, so without samples the mean must be 0 to fail.
        Check(kGrounded, agreement.Mean(0) >= GROUNDED_MIN_AGREEMENT, "agreement=", F2(agreement.Mean(0) * 100),
              "% (limit >= ", GROUNDED_MIN_AGREEMENT * 100, "%) samples=", agreement.count);
    }

    float InputError(int i, int channel) const { return std::abs(replay[i].vInputs[channel] - live[i].vInputs[channel]); }

    // Splits the fuel error by whether the recorded frame had its fuel cut. The text only helps to
    // explain a failure of the input gate and has no part in the verdict.
    std::string FuelAttribution() const {
        Tally onCut, offCut;
        int large = 0, largeOnCut = 0;
        for (const int i : rows) {
            // Must come before the flags are read, since a frame that the buffer does not contain
            // has none to offer.
            if (!buffer.Contains(drive.probeStart + i)) continue;
            const bool cut = buffer.Vehicle(drive.probeStart + i, drive.slot).Has(ZELK_ReplayVehicleFlags::CutFuel);
            const float error = InputError(i, kFuelChannel);
            (cut ? onCut : offCut).Add(error);
            large += error > 0.5f;
            largeOnCut += error > 0.5f && cut;
        }
        return Join("[fuelV attribution: recordedCutSteps=", onCut.count, " errorSumOnCut=", F2(static_cast<float>(onCut.sum)),
                    " errorSumOffCut=", F2(static_cast<float>(offCut.sum)), " stepsOver0.5=", large, " (onCut ", largeOnCut, ")]");
    }

    // Each channel has its own mean and must meet the limit alone, so one bad channel cannot hide
    // among good ones.
    void GradeInputs() const {
        std::string channels;
        bool within = true;
        for (int channel = 0; channel < TRACK_V_CHANNELS; ++channel) {
            Tally error;
            for (const int i : rows) error.Add(InputError(i, channel));
            channels += Join(V_CHANNEL_NAMES[channel], "=", F4(error.Mean()), " ");
            within &= error.Mean() <= V_INPUT_MAX_ERROR;
        }
        Check(kInputs, within, channels, FuelAttribution(), " (limit <= ", V_INPUT_MAX_ERROR, " each)");
    }

    // Judges each layer by its relative pitch error, over the rows in which both runs play it
    // audibly. A live pitch of 1.50 against a replayed 1.47 is an error of 2 %. The floor of 0.001
    // keeps the division away from zero.
    void GradeEngineSound() const {
        const int sources = static_cast<int>(drive.sampler.engineSources.size());
        std::string layers;
        Tally audible;
        for (int k = 0; k < sources; ++k) {
            Tally error;
            for (const int i : rows)
                if (live[i].engineVolume[k] > ENGINE_AUDIBLE_VOLUME && replay[i].engineVolume[k] > ENGINE_AUDIBLE_VOLUME)
                    error.Add(std::abs(replay[i].enginePitch[k] - live[i].enginePitch[k]) / std::max(live[i].enginePitch[k], 0.001f));
            // A layer with too few common steps is listed as quiet and not judged.
            const bool quiet = error.count < ENGINE_MIN_AUDIBLE_STEPS;
            layers += NameOf(drive.sampler.engineSources[k].get());
            layers += quiet ? Join("=quiet(", error.count, ") ") : Join("=", F2(error.Mean() * 100), "%/", error.count, " ");
            // Takes the mean of the layer, so audible.max is the worst layer and not the worst
            // single step.
            if (!quiet) audible.Add(error.Mean());
        }
        // The NaN test is needed because a NaN never reaches audible.max, which would then pass.
        // At least one audible layer is required as well.
        Check(kEnginePitch, audible.count > 0 && !std::isnan(audible.sum) && audible.max <= ENGINE_PITCH_MAX_RELATIVE, layers,
              "(limit <= ", ENGINE_PITCH_MAX_RELATIVE * 100, "% on layers audible > ", ENGINE_AUDIBLE_VOLUME,
              " in both runs for >= ", ENGINE_MIN_AUDIBLE_STEPS, " steps) audibleLayers=", audible.count, " sources=", sources);
    }

    void GradeSkidSound() const {
        int recorded = 0, hit = 0, extra = 0;
        for (const int i : rows) {
            recorded += live[i].skidAudible;
            hit += live[i].skidAudible && replay[i].skidAudible;
            extra += !live[i].skidAudible && replay[i].skidAudible;
        }
        // Both rates are relative to the recorded skid steps. With 50 of them, at least 40 must be
        // hit and at most 12 may be extra. With none, the hit rate is 0 and the gate fails.
        const auto rate = [recorded](int count) { return recorded > 0 ? static_cast<float>(count) / static_cast<float>(recorded) : 0; };
        Check(kSkidAudio, rate(hit) >= SKID_MIN_HIT && rate(extra) <= SKID_MAX_EXTRA, "recordedSkidSteps=", recorded, " hit=", hit, " (",
              F1(rate(hit) * 100), "%, limit >= ", SKID_MIN_HIT * 100, "%) extra=", extra, " (", F1(rate(extra) * 100),
              "% of recorded, limit <= ", SKID_MAX_EXTRA * 100, "%) audible=volume >= ", SKID_AUDIBLE_VOLUME,
              " skidSources=", static_cast<int>(drive.sampler.skidSources.size()));
    }

    // Compares counts only, so events that come at other times but in the same number still pass.
    void GradeEvents() const {
        const int gears = CountGearChanges(live), gearsAgain = CountGearChanges(replay);
        const int blowOffs = CountRisingEdges(live), blowOffsAgain = CountRisingEdges(replay);
        Check(kEvents,
              WithinTolerance(gears, gearsAgain) && WithinTolerance(blowOffs, blowOffsAgain) &&
                  WithinTolerance(drive.liveImpacts, drive.replayImpacts),
              "gearChanges live=", gears, " replay=", gearsAgain, "; blowOffs live=", blowOffs, " replay=", blowOffsAgain,
              "; impacts live=", drive.liveImpacts, " replay=", drive.replayImpacts, " (tolerance ±", EVENTS_TOLERANCE * 100, "%)");
    }

    // Turns event frames into row numbers of the drive, and drops other vehicles and events
    // outside it. With 500 steps the rows 0 to 499 remain.
    std::vector<std::int64_t> ImpactRows() const {
        std::vector<std::int64_t> found;
        for (int e = 0; e < buffer.EventCount(); ++e) {
            const std::int64_t row = buffer.EventAt(e).frame - drive.probeStart;
            if (buffer.EventAt(e).slot == drive.slot && row >= 0 && row < drive.steps) found.push_back(row);
        }
        return found;
    }

    // Works on a running count, in which -1 marks a row without a sample. Samples 3, 3, -1, 7 give
    // 4 over the drive, but "n/a" for row 3, as its predecessor is missing.
    std::string SwallowedContacts(int row) const {
        std::vector<int> sampled = drive.replayContacts;
        const bool known = row > 0 && sampled[row] >= 0 && sampled[row - 1] >= 0;
        const std::string during =
            known ? Join(sampled[row] - sampled[row - 1], " during the drift-max step") : "n/a at the drift-max step";
        // Only after the lookups by row, because erasing shifts the indexes.
        std::erase(sampled, -1);
        return Join("; live contacts swallowed by the replay gate: ", during, ", ", sampled.empty() ? 0 : sampled.back() - sampled.front(),
                    " over the replayed drive");
    }

    // Tells the drift that impacts cause from the drift elsewhere.
    void MeasureImpactProximity() const {
        // Reports a metric and judges nothing.
        const std::vector<std::int64_t> impacts = ImpactRows();
        Tally close, away;
        WheelSpeedError speed;
        float worst = 0;
        int worstRow = -1;
        std::int64_t worstNearest = kNoImpact;
        for (int i = 0; i < drive.steps - 1; ++i) {
            std::int64_t nearest = kNoImpact;
            for (const std::int64_t impact : impacts) nearest = std::min(nearest, std::abs(impact - i));
            const std::optional<float> drift = Drift(i);
            if (drift) (nearest <= kNearImpact ? close : away).Add(*drift);
            // The strict comparison keeps the first of equal maxima, and leaves worstRow at -1 if
            // no step drifts at all.
            if (drift && *drift > worst) {
                worst = *drift;
                worstRow = i;
                worstNearest = nearest;
            }
            // Wheel speeds near an impact are left out, so the figure shows how well the wheels
            // follow when no collision disturbs them.
            if (nearest > kNearImpact && live[i].valid && replay[i].valid) speed.Add(live[i], replay[i]);
        }
        probe.AddMetric("drive.impactProximity", "recordedImpacts=", static_cast<int>(impacts.size()), " (window ±", kNearImpact,
                        " frames); driftMax=", F3(worst), "cm at probeStart+", worstRow >= 0 ? worstRow : -1 - drive.probeStart, " (",
                        worstNearest == kNoImpact ? "no impact in the drive" : Join(worstNearest, " frames from the nearest impact"),
                        "); driftMax near impacts=", F3(close.max), "cm, away from impacts=", F3(away.max),
                        "cm; wheelRpm relative error away from impacts=", speed.total > 0 ? F2(speed.Relative() * 100) + "%" : "n/a",
                        " over ", speed.rows, " steps above ", WHEEL_RPM_MIN_KMH, " km/h",
                        worstRow >= 0 ? SwallowedContacts(worstRow) : "");
    }

    ZELK_ReplayProbe& probe;
    const DrivePair& drive;
    const Track &live, &replay;
    const ZELK_ReplayBuffer& buffer;
    std::vector<int> rows;  // sampled in both tracks
};

}

// The methods are const and share only what the constructor set up, so their order decides nothing
// but the order of the report.
void EvaluateDriveGates(ZELK_ReplayProbe& probe, const DrivePair& drive) {
    const Fidelity fidelity(probe, drive);
    fidelity.GradePose();
    fidelity.GradeWheels();
    fidelity.GradeInputs();
    fidelity.GradeEngineSound();
    fidelity.GradeSkidSound();
    fidelity.GradeEvents();
    fidelity.MeasureImpactProximity();
}

}
