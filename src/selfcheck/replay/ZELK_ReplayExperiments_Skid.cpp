// Why a replayed drive may skid more than the live one did: does it depend on the camera's shot, or on how steps fall into frames?

#include <algorithm>
#include <cmath>

#include "engine/audio/AudioSource.h"
#include "selfcheck/replay/ZELK_ReplayTrack.h"
#include "vehicle/control/ZELK_Stability.h"
#include "vehicle/settings/ZELK_GroundMaterials.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;
using namespace ZELK_ReplayBench;

namespace {

constexpr Gate kStart{"experiment-start", "The experiment could not start its replay."};

// Adds the sizes of both slips, so opposite signs do not cancel: -0.2 forward and 0.1 sideways
// give 0.3. A missing wheel or one off the ground gives 0.
float RawSlip(const Ref<ZELK_WheelCollider>& wheel) {
    ZELK_WheelHit hit;
    return wheel && wheel->GetGroundHit(hit) ? std::abs(hit.forwardSlip) + std::abs(hit.sidewaysSlip) : 0;
}

// The camera gets a frame to take up the shot before the first step.
Routine ReplayUnder(Shot shot, const ScriptedDrive& drive, ScriptedDrive::Sample sample, const char* waitingFor, float timeout) {
    ZELK_ReplayProbe& probe = drive.probe;
    // Everything is set up while paused, so that no step is played before the speed, the shot and
    // the start frame are in place.
    probe.director->SetPaused(true);
    probe.director->SetPlaybackSpeed(1);
    probe.director->SelectShot(shot);
    SeekToFrame(*probe.director, drive.probeStart);
    co_await NextFrame();
    probe.director->SetPaused(false);
    co_await probe.RunReplaySteps(drive.Replay(std::move(sample)), kStart, waitingFor, timeout);
}

}

// By shot

namespace {

// Chase comes twice on purpose: the difference between its two passes shows how much replays vary
// under the same shot, and Orbit has to be judged against that.
constexpr std::array kShots{Shot::Chase, Shot::Orbit, Shot::Chase};

// What one replayed step looked and sounded like. A step that was never reached keeps sampled at
// false and the rest at zero.
struct ShotRow {
    bool sampled = false;
    float slip = 0;                                       // of all wheels
    bool playing = false, loud = false, audible = false;  // some skid sound; audible: one that is both
};
using ShotPass = std::vector<ShotRow>;

ShotRow SampleShot(const TrackSampler& sampler) {
    ShotRow row{.sampled = true, .audible = sampler.SkidAudible()};
    for (const Ref<ZELK_WheelCollider>& wheel : sampler.car->AllWheelColliders()) row.slip += RawSlip(wheel);
    // playing and loud are gathered over all sources and may come from two different ones, so both
    // being true does not make the step audible.
    for (const Ref<AudioSource>& source : sampler.skidSources) {
        row.playing |= source && source->ActiveAndEnabled() && source->Playing();
        row.loud |= source && source->volume >= SKID_AUDIBLE_VOLUME;
    }
    return row;
}

// The member pointer itself serves as the test that is applied to each row.
int Count(const ShotPass& pass, bool ShotRow::*flag) { return static_cast<int>(std::ranges::count_if(pass, flag)); }

std::string Compare(const ShotPass& pass, const ShotPass& first) {
    // A pass without any sample holds only zeros and would otherwise look like a silent one.
    if (Count(pass, &ShotRow::sampled) == 0 || Count(first, &ShotRow::sampled) == 0) return "not measured";
    float slip = 0;
    int audible = 0, loud = 0, playing = 0;
    // Row s is the same recorded step in both passes, and both have drive.steps rows, so they can
    // be compared index by index.
    for (std::size_t s = 0; s < pass.size(); ++s) {
        slip = std::max(slip, std::abs(pass[s].slip - first[s].slip));
        audible += pass[s].audible != first[s].audible;
        loud += pass[s].loud != first[s].loud;
        playing += pass[s].playing != first[s].playing;
    }
    return Join("maxSummedSlipDiff=", G4(slip), " stepsWhereAudibleDiffers=", audible, " (volume>=0.05 differs ", loud,
                ", isPlaying differs ", playing, ") audibleSteps=", Count(pass, &ShotRow::audible));
}

Routine CompareShots(ZELK_ReplayProbe& probe) {
    co_await LeadIn(probe);
    const TrackSampler sampler(*probe.car);
    ScriptedDrive drive(probe);
    // The live drive is recorded without samples, because the passes are compared with each other
    // and not with it.
    co_await probe.RunSteps(drive.Record([](int) {}), kDriveTimeout);
    ZELK_Undo undo;
    if (StartReplay(probe, undo) != ZELK_ReplayStartResult::Started) co_return;

    std::vector<ShotPass> passes;
    for (const Shot shot : kShots) {
        // The reference holds for this round only: the next emplace_back may move the passes. The
        // replay has ended by then, since it is awaited below.
        ShotPass& pass = passes.emplace_back(drive.steps);
        const auto sample = [&](int row) { pass[row] = SampleShot(sampler); };
        co_await ReplayUnder(shot, drive, sample, "the skid shot replay physics step", kDriveTimeout);
    }
    std::string compared;
    // Starts at 1, as pass 0 is the one that the others are measured against.
    for (std::size_t p = 1; p < passes.size(); ++p)
        compared += Join(" | pass ", kShots[p], " vs pass Chase#1: ", Compare(passes[p], passes[0]));
    Say("METRIC camera.skidShotComparison = steps ", drive.steps, " audibleSteps(Chase#1)=", Count(passes[0], &ShotRow::audible), compared);
}

}

void ZELK_ReplayProbe::RunSkidShotComparison() { Start(RunSkidShotComparisonRoutine()); }

Routine ZELK_ReplayProbe::RunSkidShotComparisonRoutine() {
    if (TakeCar()) co_await RunRestored(CompareShots(*this));
}

// By pacing

namespace {

constexpr Gate kPacingSetup{"experiment-setup", "No player vehicle in the scene."};
constexpr float kPacingLeadIn = 2.5f, kPacingTimeout = 106;  // s of game time, of real time
constexpr float kUsualSkidSlip = 0.25f;                      // where no ground material has one
// Raw slips count as close below the first and as identical below the second; filtered slips count
// as different above the third.
constexpr float kCloseRawSlip = 0.02f, kIdenticalRawSlip = 1e-4f, kDifferentFilteredSlip = 1e-3f;
constexpr int kMostStepsPerFrame = 5;  // and more

using WheelSlips = std::array<float, TRACK_MAX_WHEELS>;

// One physics step of a run. raw is the slip at the ground contact, filtered the wheel's own
// TotalSlip; keeping both shows whether a difference arose before or after the filter.
struct PacingRow {
    bool valid = false;
    std::int64_t frame = 0;  // the rendered one that the step fell into
    WheelSlips raw{}, filtered{};
    bool audible = false;
};

// Holds one run, live or replayed, with a row for each step of the drive. Rows that no sample
// reached stay invalid.
struct PacingRun {
    PacingRun(const char* name, int steps) : name(name), rows(steps) {}

    void SamplePacing(int step, const TrackSampler& sampler) {
        // Assigns the whole row, so the slips start at zero, and a missing wheel reads 0 in every
        // run.
        PacingRow& row = rows[step] = {.valid = true, .frame = Time::FrameCount(), .audible = sampler.SkidAudible()};
        for (std::size_t w = 0; w < sampler.wheels.size(); ++w) {
            row.raw[w] = RawSlip(sampler.wheels[w]);
            row.filtered[w] = sampler.wheels[w] ? sampler.wheels[w]->TotalSlip() : 0;
        }
        if (const ZELK_Stability* aids = sampler.car->Stability()) {
            espSteps += aids->ESPEngaged;
            tcsSteps += aids->TCSEngaged;
            absSteps += aids->ABSEngaged;
        }
    }

    // Counts how many physics steps fell into each rendered frame, by gathering neighbouring valid
    // rows with the same frame number. Rows in frames 10, 10, 11, 12, 12, 12 give one frame with 1
    // step, one with 2 and one with 3. A frame without a step leaves no row and is not counted.
    std::string StepsPerFrame() const {
        std::array<int, kMostStepsPerFrame> frames{};
        for (auto first = rows.begin(); (first = std::ranges::find_if(first, rows.end(), &PacingRow::valid)) != rows.end();) {
            // The row at first belongs to its own group, so a group has at least one row, the
            // index below cannot fall under 0, and the loop moves on.
            const auto end =
                std::find_if(first, rows.end(), [first](const PacingRow& row) { return !row.valid || row.frame != first->frame; });
            // A frame with 7 steps is cut to 5 and lands in the last slot, index 4.
            ++frames[std::min<std::ptrdiff_t>(end - first, kMostStepsPerFrame) - 1];
            first = end;
        }
        return Join("rendered frames with 1 step=", frames[0], ", 2=", frames[1], ", 3=", frames[2], ", 4=", frames[3], ", 5+=", frames[4]);
    }

    std::string Engaged() const { return Join(name, " ", espSteps, "/", tcsSteps, "/", absSteps); }

    const char* name;
    std::vector<PacingRow> rows;
    int espSteps = 0, tcsSteps = 0, absSteps = 0;  // in which the aid was engaged
};

float LargestDifference(const WheelSlips& a, const WheelSlips& b) {
    float largest = 0;
    // Goes over the whole array; places beyond the car's wheels are zero in both and add nothing.
    for (std::size_t w = 0; w < a.size(); ++w) largest = std::max(largest, std::abs(a[w] - b[w]));
    return largest;
}

// The slip of the first ground material stands for all of them; without materials the usual value
// is taken.
float SkidThreshold() {
    const auto materials = ZELK_GroundMaterials::Instance();
    return materials && !materials->frictions.empty() ? materials->frictions.front().slip : kUsualSkidSlip;
}

// Holds the live run and two replays of the same drive, and compares them step by step. The
// samplers from Into keep pointers to this object and its runs, so it must stay where it is until
// the runs are over.
struct Pacing {
    explicit Pacing(ZELK_ReplayProbe& probe) : probe(probe), sampler(*probe.car), drive(probe) {}

    ScriptedDrive::Sample Into(PacingRun& run) const {
        return [this, &run](int row) { run.SamplePacing(row, sampler); };
    }

    // An extra step is audible in the replay but was silent live. A live row without a sample does
    // not count as silent, and a replay row without one is not audible.
    bool IsExtra(const PacingRun& replay, int s) const { return live.rows[s].valid && !live.rows[s].audible && replay.rows[s].audible; }

    // Tells the two causes of an extra step apart: another raw slip, or the same one filtered across the threshold.
    std::string AgainstLive(const PacingRun& replay) const {
        int recorded = 0, hit = 0, extra = 0, close = 0, crossing = 0;
        std::array<int, TRACK_MAX_WHEELS> crossingByWheel{};
        for (int s = 0; s < drive.steps; ++s) {
            const PacingRow &then = live.rows[s], &again = replay.rows[s];
            // A recorded skid step counts only if the replay has sampled it too, so steps that it
            // never reached are not held against it.
            recorded += then.audible && again.valid;
            hit += then.audible && again.audible;
            if (!IsExtra(replay, s)) continue;
            bool crosses = false;
            for (std::size_t w = 0; w < sampler.wheels.size(); ++w) {
                // With a threshold of 0.25, a wheel at 0.24 live and 0.26 in the replay crosses
                // it. If the raw slips were within 0.02 of each other, the same step also counts
                // as close, which points to the filter and not to the contact.
                const bool above = again.filtered[w] > threshold && then.filtered[w] <= threshold;
                crossingByWheel[w] += above;
                crosses |= above;
            }
            ++extra;
            // close and crossing are counted independently, so a step may be in both or in
            // neither.
            close += LargestDifference(again.raw, then.raw) < kCloseRawSlip;
            crossing += crosses;
        }
        std::string perWheel;
        for (std::size_t w = 0; w < sampler.wheels.size(); ++w)
            perWheel += Join(w > 0 ? " " : "", NameOf(sampler.wheels[w].get()), "=", crossingByWheel[w]);
        // The percentage sets extra steps against recorded ones, so 12 extra to 80 recorded give
        // 15, and it can exceed 100. Without recorded skid steps there is nothing to divide by.
        return Join("recordedSkidSteps=", recorded, " hit=", hit, " extra=", extra, " (",
                    recorded > 0 ? F1(100.f * static_cast<float>(extra) / static_cast<float>(recorded)) : "n/a",
                    "%) | extra steps whose max per-wheel RAW slip differs from live by < 0.02: ", close,
                    "; extra steps where a wheel's FILTERED TotalSlip is above the threshold in the replay but not live: ", crossing,
                    " | per wheel (filtered above in replay, not live): ", perWheel);
    }

    std::string ExtraByPhase() const {
        std::array<int, Driver::kPhases> extra{};
        // Sorts the extra steps of the first replay by what the driver was doing. Row 0 is the
        // result of the first step, hence s + 1. The labels below follow the order of the phase
        // numbers.
        for (int s = 0; s < drive.steps; ++s) extra[Driver::DrivePhase(probe.director->Buffer()->Seconds(s + 1))] += IsExtra(first, s);
        return Join("launch(0-4 s)=", extra[0], " steer+throttle(4-6 s)=", extra[1], " handbrake(6-7 s)=", extra[2],
                    " brake(7-9 s)=", extra[3], " cruise(9-12 s)=", extra[4], " (no impact in this drive)");
    }

    // Both replays play the same recording under the same shot, so what differs here does not come
    // from either of these.
    std::string BetweenReplays() const {
        int differs = 0, identical = 0, stillDiffers = 0;
        float maxRaw = 0, maxFiltered = 0;
        for (int s = 0; s < drive.steps; ++s) {
            const PacingRow &a = first.rows[s], &b = second.rows[s];
            // A step is compared only if both replays sampled it.
            if (!a.valid || !b.valid) continue;
            const float raw = LargestDifference(a.raw, b.raw), filtered = LargestDifference(a.filtered, b.filtered);
            differs += a.audible != b.audible;
            maxRaw = std::max(maxRaw, raw);
            maxFiltered = std::max(maxFiltered, filtered);
            identical += raw < kIdenticalRawSlip;
            // Raw slips that agree while the filtered ones do not show that the filter gave
            // another result for the same contact at this step.
            stillDiffers += raw < kIdenticalRawSlip && filtered > kDifferentFilteredSlip;
        }
        return Join("steps where skid audibility differs=", differs, "/", drive.steps, " | max per-wheel RAW slip difference=", G4(maxRaw),
                    " max FILTERED TotalSlip difference=", G4(maxFiltered),
                    " | steps with identical raw slip (< 1e-4 on every wheel)=", identical,
                    ", of which the filtered TotalSlip still differs by > 1e-3=", stillDiffers);
    }

    void Report(bool fixedPacing, bool assistsOff) const {
        probe.AddMetric("pacing.setup", "fixedPacing=", fixedPacing, " frameLength=", Time::frameLength,
                        " fixedDeltaTime=", Time::stepLength, " steps=", drive.steps, " wheels=", static_cast<int>(sampler.wheels.size()),
                        " skid threshold (ground material 0 slip)=", threshold, " vehicle=", NameOf(probe.car.get()));
        // Makes sense only after all three runs; a run that was not sampled would report zeros.
        for (const PacingRun* run : {&live, &first, &second})
            probe.AddMetric(Join("pacing.stepsPerRenderedFrame.", run->name), run->StepsPerFrame());
        for (const PacingRun* run : {&first, &second}) probe.AddMetric(Join("pacing.liveVs", run->name), AgainstLive(*run));
        probe.AddMetric("pacing.extraByPhase.replay#1", ExtraByPhase());
        probe.AddMetric("pacing.assistSteps", "assistsOff=", assistsOff, " | steps with ESP / TCS / ABS engaged: ", live.Engaged(), ", ",
                        first.Engaged(), ", ", second.Engaged());
        probe.AddMetric("pacing.replay1VsReplay2", BetweenReplays());
    }

    ZELK_ReplayProbe& probe;
    TrackSampler sampler;
    ScriptedDrive drive;
    // Built after sampler and drive, as members are initialized in the order of their declaration;
    // the runs take their size from drive.steps and must stay below it.
    PacingRun live{"live", drive.steps}, first{"replay#1", drive.steps}, second{"replay#2", drive.steps};
    float threshold = SkidThreshold();
};

Routine ComparePacing(ZELK_ReplayProbe& probe, bool fixedPacing, bool assistsOff) {
    ZELK_Undo undo;
    // Makes a rendered frame as long as a physics step. The stepsPerRenderedFrame metrics tell how
    // the steps really fell.
    if (fixedPacing) undo.Set(Time::frameLength, Time::stepLength);
    // Switched off before the lead-in, so that the live drive runs without the aids from its
    // start.
    if (ZELK_Stability* aids = probe.car->Stability(); aids && assistsOff)
        for (const auto aid : {&ZELK_Stability::ESP, &ZELK_Stability::TCS, &ZELK_Stability::ABS}) undo.Set(*aids, aid, false);
    co_await probe.WaitGameSeconds(kPacingLeadIn);

    Pacing pacing(probe);
    co_await probe.RunSteps(pacing.drive.Record(pacing.Into(pacing.live)), kPacingTimeout);
    if (StartReplay(probe, undo) != ZELK_ReplayStartResult::Started)
        co_return probe.Check(kStart, false, "StartReplay refused: ", probe.director->LastStartMessage());
    // Both replays use the same shot, which leaves the shot out of the comparison.
    for (PacingRun* run : {&pacing.first, &pacing.second})
        co_await ReplayUnder(Shot::Chase, pacing.drive, pacing.Into(*run), "the skid pacing replay physics step", kPacingTimeout);
    probe.director->StopReplay();
    // Runs before undo goes out of scope, so the setup metric shows the frame length that was in
    // force during the runs.
    pacing.Report(fixedPacing, assistsOff);
}

}

void ZELK_ReplayProbe::RunSkidPacingExperiment(bool fixedPacing) { Start(RunSkidPacingExperimentRoutine(fixedPacing, false)); }

void ZELK_ReplayProbe::RunSkidPacingExperimentAssistsOff(bool fixedPacing) { Start(RunSkidPacingExperimentRoutine(fixedPacing, true)); }

Routine ZELK_ReplayProbe::RunSkidPacingExperimentRoutine(bool fixedPacing, bool assistsOff) {
    if (!TakeCar()) co_return ReportFailure(kPacingSetup, "no player vehicle");
    co_await RunRestored(ComparePacing(*this, fixedPacing, assistsOff));
    WriteReport();
}
