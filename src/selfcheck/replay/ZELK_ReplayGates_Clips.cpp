// A drive is saved as a clip and played: as it is, with other vehicles in it, at other step lengths, and sought across its crash.

#include <algorithm>
#include <cmath>
#include <limits>

#include "damage/ZELK_DamageData.h"
#include "replay/clip/ZELK_ReplayClipIO.h"
#include "selfcheck/ZELK_LogWatch.h"
#include "selfcheck/replay/ZELK_ReplayClipFiles.h"
#include "selfcheck/replay/ZELK_ReplayGates.h"
#include "vehicle/ZELK.h"

using namespace engine;

namespace ZELK_ReplayBench {

namespace {

using Clip = ZELK_ReplayClip;

constexpr Gate kPlay{"replay-clip-play",
                     "The clip is not played as an ordinary replay on a buffer of its own (wrong window, vehicle not matched by name, "
                     "frames not pinned). Or the stop does not bring back the live world and the director's own buffer and capture. Or "
                     "the facade does not save, list or play."};
constexpr Gate kSpawnSkip{"replay-clip-spawn-skip",
                          "A live vehicle is not matched by its name, or is matched twice. Or a missing one is not spawned from the "
                          "templates at its first frame, or outlives the stop. Or one without a template is not skipped with exactly one "
                          "warning."};
constexpr Gate kFrameScale{"replay-clip-frame-scale",
                           "A clip of another step length plays at the wrong speed, snaps to the frame below instead of interpolating, "
                           "does not take its gear from that frame, or loses the impacts of the frames that it steps over."};
constexpr Gate kSeekDamage{"replay-clip-seek-damage",
                           "Seeking in a clip keeps a dent that lies ahead, applies impacts on top of their own dents, or not again. Or a "
                           "snapshot that no longer fits the rig wipes the vehicle's dents instead of being abandoned."};
constexpr Gate kTimeline{"replay-clip-timeline-damaging",
                         "A clip's weak but damaging impact is missing from the timeline: the timeline does not read the damaging flag, "
                         "or the clip was made without it."};

constexpr const char* kNoClip = "no director / clip under test, or a replay is still active";
constexpr const char* CLIP_SKIPPED_NAME = "ZELK_ReplayProbe_NoSuchCar";
constexpr const char* CLIP_OTHER_SCENE = "ZELK_ReplayProbe_OtherScene";

// What the first gate leaves to the others
struct ClipUnderTest {
    // The clip must be there and the frame inside it; neither is tested here. The gates test the
    // clip before they come to this.
    const ZELK_ReplayVehicleFrame& Row(int frame) const { return clip->vehicleFrames[clip->Cell(frame, v)]; }

    std::unique_ptr<Clip> clip;  // null: it was not saved, listed and loaded
    int v = -1;                  // the probe's vehicle in it
};

std::string BaseName(const ZELK_CarController& vehicle) { return ZELK_ReplayClipIO::BaseName(NameOf(&vehicle)); }

// Once in each physics step, the vehicle's body against the clip at the playhead
struct ClipSamples {
    void BeginClipSampling(ZELK_ReplayProbe& probe, const ClipUnderTest& tested, ZELK_Undo& undo) {
        // The hook keeps a pointer to these samples and references to the probe and the clip until
        // undo takes it back. So a caller declares the samples before the undo: locals go in
        // reverse order, and the hook is gone before what it writes to.
        undo.Set(probe, &ZELK_ReplayProbe::stepHook, [this, &probe, &tested] {
            if (probe.director && Playing(*probe.director) && probe.car && probe.car->Rigid())
                SampleClipStep(*probe.car, tested, probe.director->Playback()->FramePosition());
        });
    }

    void SampleClipStep(ZELK_CarController& car, const ClipUnderTest& tested, double playhead) {
        const int frame = static_cast<int>(std::floor(playhead)), frameCount = tested.clip->frameCount;
        // A step with the playhead outside the clip, or on a row where the vehicle is absent,
        // leaves no sample. The gates therefore also ask for a minimum number of samples where an
        // empty set could pass.
        if (frame < 0 || frame >= frameCount || !tested.Row(frame).Present()) return;

        ZELK_ReplayVehicleFrame expected = tested.Row(frame);
        // At playhead 12.5 the frame is 12 and t is 0.5, so the expected pose and velocity lie
        // halfway between rows 12 and 13. The gear is not mixed and stays that of row 12. On a
        // whole frame, at the last row, or before an absent one, the row is taken as it is.
        if (const auto t = static_cast<float>(playhead - frame); t > 0 && frame + 1 < frameCount && tested.Row(frame + 1).Present()) {
            const ZELK_ReplayVehicleFrame& next = tested.Row(frame + 1);
            expected.position = Mix(expected.position, next.position, t);
            expected.rotation = Mix(expected.rotation, next.rotation, t);
            expected.velocity = Mix(expected.velocity, next.velocity, t);
            ++interpolated;
            // How far the right position lies from the one in the row below. If this stayed near
            // zero, a player that does not interpolate at all would pass as well.
            maxInterpolationOffset = std::max(maxInterpolationOffset, glm::distance(expected.position, tested.Row(frame).position));
        }

        const RigidBody& body = *car.Rigid();
        positions.push_back(playhead);
        maxPosition = std::max(maxPosition, glm::distance(body.Position(), expected.position));
        maxRotation = std::max(maxRotation, ComponentError(body.Rotation(), expected.rotation));
        maxVelocity = std::max(maxVelocity, glm::distance(body.Velocity(), expected.velocity));
        gearMismatches += car.Gearbox() && GearOf(car) != expected.gear;
    }

    // The velocity is left out: its error is measured too, but only the half-step check sets a
    // limit for it.
    bool Pinned() const { return maxPosition <= 1e-4f && maxRotation <= 1e-5f && gearMismatches == 0; }

    // At the end of the window the last step may be a shorter one.
    bool AdvancesBy(double frames, bool toTheEnd) const {
        for (std::size_t i = 1; i < positions.size(); ++i) {
            const double step = positions[i] - positions[i - 1];
            const bool clamped = toTheEnd && i + 1 == positions.size() && step > 0 && step < frames;
            // With 2 frames a step and a window that ends at 299, the playhead may go 296, 298,
            // 299: the last step of 1 is accepted when toTheEnd is set. A step of zero, a step
            // back or a short one in the middle is refused in either case.
            if (std::abs(step - frames) > 1e-9 && !clamped) return false;
        }
        // One sample has no step to judge, so it must not count as steady progress.
        return positions.size() > 1;
    }

    std::vector<double> positions;  // of the playhead, in frames
    int interpolated = 0, gearMismatches = 0;
    float maxPosition = 0, maxRotation = 0, maxVelocity = 0;  // m, of a component, m/s
    float maxInterpolationOffset = 0;                         // m from the frame below
};

// The drive

void SetAside(RigidBody& box, const SceneObject& car) {
    // 4 m to the left, 2 m behind and 0.6 m up, out of the way of a vehicle that is about to drive
    // forwards.
    PlaceBody(box, car.Position() - car.Right() * 4.f - car.Forward() * 2.f + kUp * 0.6f, car.Rotation());
}

Routine AwayAndIntoBend(Driver& driver) {
    constexpr float kStraight = 2, kWhole = 3;  // s
    for (const GameTimer timer; timer.Elapsed() < kWhole;) {
        // Two seconds of full throttle straight ahead give the speed that the half-step check
        // looks for; the third second steers, so that the rotation changes as well. The input is
        // set anew in each physics step.
        if (timer.Elapsed() < kStraight) driver.Set({.throttleInput = 1});
        else driver.Set({.throttleInput = 0.6f, .steerInput = 0.5f});
        co_await NextPhysicsStep();
    }
}

// A box falls on the vehicle, which then drives off: an impact, a prop and some speed.
Routine RecordClipDrive(ZELK_ReplayProbe& probe, Ref<RigidBody>& dropBox, ZELK_Undo& boxOwner) {
    constexpr float kDriveTimeout = 20;  // s
    // Returns without a verdict. The gates that follow test the same condition and report it
    // themselves.
    if (!ReadyToReplay(probe)) co_return;
    // Must be declared before the counter, which is given this variable to count in and has to be
    // gone before it.
    int clipDriveImpacts = 0;
    const ImpactCounter counter(*probe.car, clipDriveImpacts);
    Driver driver(probe);

    // The box belongs to the caller's undo and not to this routine, since the play gate later
    // looks for it as a prop of the clip and compares its position.
    dropBox = SpawnDropBox(*probe.car, boxOwner).Get<RigidBody>();
    driver.SetHold();
    // The vehicle is held while the box falls on it. After the wait the box is tested again, as
    // the reference may have become null in the meantime.
    co_await probe.WaitGameSeconds(1.5f);
    if (dropBox) SetAside(*dropBox, probe.car->Host());
    co_await probe.RunSteps(AwayAndIntoBend(driver), kDriveTimeout);
    driver.SetHold();
    co_await probe.WaitGameSeconds(0.5f);
    probe.AddMetric("clip.drive", "impactsOnPlayerDuringDrive=", clipDriveImpacts,
                    " recordedSeconds=", F1(probe.director->RecordedSeconds()));
}

// Playing it as it is

// What the stop must give back
struct LiveState {
    // Needs a vehicle with a body and inputs, while the damage component may be missing. The time
    // scale is read by the initializer of its member, so it too is that of the moment of
    // construction.
    explicit LiveState(ZELK_CarController& car)
        : pose(PoseOf(car)),
          velocity(car.Rigid()->Velocity()),
          angularVelocity(car.Rigid()->AngularVelocity()),
          gear(GearOf(car)),
          zones(CopyZones(car)),
          kinematic(car.Rigid()->kinematic),
          damageFilter(car.Damage() ? car.Damage()->damageFilter : LayerMask{}),
          overridden(car.Inputs()->overridePlayerInputs) {}

    ZELK_ReplayProbe::Pose pose;
    Vector3 velocity, angularVelocity;
    int gear;
    std::vector<float> zones;
    bool kinematic;
    LayerMask damageFilter;
    bool overridden;
    float timeScale = Time::scale;
};

// The values come from two moments. Pose, velocities and gear are those of the sample, taken when
// the body is back and before it has moved on; zones, kinematic flag, filter, override and time
// scale are read afterwards from now. The latter are compared exactly, as they are put back and
// not computed.
void JudgeRestore(Verdict& verdict, const LiveState& before, const RestoreSample& sample, const LiveState& now, float boxError) {
    const float positionError = glm::distance(sample.position, before.pose.position);
    const float rotationError = ComponentError(sample.rotation, before.pose.rotation);
    const float velocityError = glm::distance(sample.velocity, before.velocity);
    const float angularError = glm::distance(sample.angularVelocity, before.angularVelocity);
    const bool body = sample.sampled && positionError <= 1e-5f && rotationError <= 1e-6f && velocityError <= 1e-4f && angularError <= 1e-4f;
    const bool modules = sample.gear == before.gear && now.zones == before.zones && now.kinematic == before.kinematic &&
                         now.damageFilter == before.damageFilter && now.overridden == before.overridden;
    const bool restored = body && modules && now.timeScale == before.timeScale && boxError <= 1e-4f;
    verdict.Add(restored, "restore: positionError=", G4(positionError), "m rotationError=", G4(rotationError),
                " velocityError=", G4(velocityError), " angularError=", G4(angularError), " gear ", before.gear, "->", sample.gear,
                " zones ", Zones(before.zones), "->", Zones(now.zones), " timeScale ", before.timeScale, "->", now.timeScale,
                " dropBoxError=", G4(boxError), "m restored(1e-5 m)=", restored);
}

// The buffer and the capture that a director works with
struct Reel {
    explicit Reel(const ZELK_ReplayDirector& director) : buffer(director.Buffer()), capture(director.Capture()) {}
    // Compares the two pointers, not what they point to: the director must return to the very same
    // buffer and capture, not to equal ones.
    bool operator==(const Reel&) const = default;

    const ZELK_ReplayBuffer* buffer;
    const ZELK_ReplayCapture* capture;
};

void JudgeStart(Verdict& verdict, ZELK_ReplayProbe& probe, const ClipUnderTest& tested, Result result, Reel own, const RigidBody* dropBox) {
    const ZELK_ReplayDirector& director = *probe.director;
    const bool started = result == Result::Started;
    // Both must have changed. A clip played on the director's own buffer would overwrite the
    // recording that has to go on after the stop.
    const bool swapped = director.Buffer() != own.buffer && director.Capture() != own.capture;
    const bool slotIsCar = started && director.Playback()->SlotVehicle(tested.v) == probe.car.get();
    const float frameScale = started ? director.Playback()->frameScale : 0;
    const bool clipHasDropBox = std::ranges::count(tested.clip->propPaths, "ZELK_ReplayProbe_DropBox") > 0;
    const bool dropBoxResolved = started && PropIndex(*director.Capture(), dropBox) >= 0;
    // A clip recorded at the live step has to give a frameScale of exactly 1. The box is only
    // required to be found if the clip has it as a prop; a clip without it does not fail for that.
    verdict.Add(director.IsPlayingClip() && swapped && slotIsCar && frameScale == 1 && (dropBoxResolved || !clipHasDropBox),
                "result=", result, " message='", director.LastStartMessage(), "' playingClip=", director.IsPlayingClip(),
                " bufferAndCaptureSwapped=", swapped, " slot[", tested.v, "]IsPlayer=", slotIsCar, " frameScale=", frameScale,
                " clipHasDropBox=", clipHasDropBox, " dropBoxResolvedByPath=", dropBoxResolved);
}

Routine JudgeOneSecond(Verdict& verdict, ZELK_ReplayProbe& probe, const ClipUnderTest& tested, bool started) {
    // The range lies around 50 frames, six to either side, because a wait in game time does not
    // end on an exact physics step. The number of samples has its own minimum, so that Pinned is
    // not true merely for want of data.
    constexpr int kFewestFrames = 44, kMostFrames = 56, kFewestSteps = 40;
    const std::int64_t frameAtStart = probe.director->Playback()->Frame();
    ClipSamples samples;
    ZELK_Undo undo;
    // Sampling goes on until undo leaves the scope at the end of this routine; the replay itself
    // is stopped by the caller.
    samples.BeginClipSampling(probe, tested, undo);
    if (started) co_await probe.WaitGameSeconds(1, kPlay);

    const std::int64_t advanced = probe.director->Playback()->Frame() - frameAtStart;
    verdict.Add(advanced >= kFewestFrames && advanced <= kMostFrames && samples.positions.size() >= kFewestSteps && samples.Pinned(),
                "1 s: framesAdvanced=", advanced, " (", kFewestFrames, "..", kMostFrames, ") pinnedSteps=", samples.positions.size(),
                " maxPinError=", G3(samples.maxPosition), "m rot=", G3(samples.maxRotation), " gearMismatches=", samples.gearMismatches);
}

// Through the facade. A failure is the gate's.
ClipUnderTest SaveListAndLoad(Verdict& verdict, ZELK_ReplayProbe& probe, ProbeClipFiles& files) {
    const ProbeClipFiles::Saved file = files.SaveByFacade("ZELK_ReplayProbe play");
    std::unique_ptr<Clip> clip;
    std::string loadError;
    const bool loaded = !file.path.empty() && ZELK_ReplayClipIO::Load(file.path, clip, loadError);
    const int v = loaded ? VehicleIndex(*clip, *probe.car) : -1;
    // v is below zero both when the clip could not be loaded and when the probe's vehicle is not
    // in it by name, so one test covers the two.
    if (!file.saved || v < 0) {
        verdict.Add(false, "saved=", file.saved, " listed=", ZELK::ListReplayClips().size(), " path='", file.path, "' loaded=", loaded,
                    " ('", loadError, "') vehicleIndex=", v);
        // An empty result has a null clip, and by that the later gates see that there is nothing
        // to test and fail with their own message.
        return {};
    }
    verdict.Add(true, "file='", file.Name(), "' clip=", clip->frameCount, " frames, ", clip->VehicleCount(), " vehicles, ",
                clip->PropCount(), " props, ", clip->events.size(), " events");
    return {std::move(clip), v};
}

Routine RunClipPlayGate(ZELK_ReplayProbe& probe, ProbeClipFiles& files, Ref<RigidBody> dropBox, ClipUnderTest& tested) {
    constexpr float kSampleTimeout = 5;  // s
    if (!ReadyToReplay(probe)) co_return probe.Check(kPlay, false, "no director, or a replay is still active");
    Verdict verdict;
    // Stored with the caller at once. If a later check of this gate fails, the remaining gates
    // still have a clip to work with.
    tested = SaveListAndLoad(verdict, probe, files);
    if (!verdict.pass) co_return probe.Check(kPlay, false, verdict.detail);
    // Buffer, capture, live state and box position have to be noted before the start, because
    // playing changes all of them.
    const Reel own(*probe.director);
    const LiveState before(*probe.car);
    const Vector3 boxBefore = dropBox ? dropBox->Position() : Vector3();

    ZELK_Undo undo;
    // The stop is registered before the start, so that the replay also ends when this routine is
    // left early. Restore below then stops it at a known point, in the middle of the gate.
    undo.Add(&ZELK::StopReplay);
    const Result result = ZELK::PlayReplayClip(*tested.clip);
    JudgeStart(verdict, probe, tested, result, own, dropBox.get());
    co_await JudgeOneSecond(verdict, probe, tested, result == Result::Started);
    undo.Restore();

    // Read with no wait since the stop: the director must have its own buffer back when StopReplay
    // returns, not some frames later.
    const bool ownBack = Reel(*probe.director) == own && !probe.director->IsPlayingClip() && !ZELK_ReplayDirector::IsActive();
    const std::int64_t newestAtStop = own.buffer->NewestFrame();
    const float boxError = dropBox ? glm::distance(dropBox->Position(), boxBefore) : 0;
    RestoreSample sample;
    co_await sample.Take(probe, before.pose, kSampleTimeout);
    JudgeRestore(verdict, before, sample, LiveState(*probe.car), boxError);

    co_await probe.WaitGameSeconds(0.3f);
    // The recording must have gained frames since the stop, and the first of them must be marked
    // as a cut. If newestAtStop is 800, frame 801 is the cut; without it a later capture would
    // join the time before the replay to the time after it.
    const bool resumed = probe.director && own.buffer->NewestFrame() > newestAtStop && own.buffer->IsCut(newestAtStop + 1);
    verdict.Add(ownBack && resumed, "ownBufferAndCaptureBack=", ownBack, " recordingResumedAfterCut=", resumed);
    probe.Check(kPlay, verdict.pass, verdict.detail);
}

// Matching, spawning and skipping its vehicles

struct Double {
    std::string name;
    Vector3 offset;  // m
};

// The recorded vehicle several times over. The first takes its impacts.
Clip DoctorClip(const Clip& source, int v, const std::vector<Double>& doubles) {
    // Starts from a full copy, so props, step length and the rest stay as recorded, and then
    // rebuilds whatever is kept per vehicle. These arrays must all have one entry for each double,
    // or the clip would contradict itself.
    Clip clip = source;
    clip.name += " (probe spawn-skip)";
    clip.vehicleWheelCounts.assign(doubles.size(), source.vehicleWheelCounts[v]);
    clip.vehicleFirstFrame.assign(doubles.size(), source.vehicleFirstFrame[v]);
    clip.vehicleLastFrame.assign(doubles.size(), source.vehicleLastFrame[v]);
    clip.vehicleNames.clear();
    for (const Double& vehicle : doubles) clip.vehicleNames.push_back(vehicle.name);

    clip.vehicleFrames.clear();
    clip.wheelFrames.clear();
    for (int frame = 0; frame < source.frameCount; ++frame) {
        // The row is looked up in the source, whose number of vehicles is another one than that of
        // the copy; the same cell number would mean a different row there.
        const std::size_t cell = source.Cell(frame, v);
        for (const Double& vehicle : doubles) {
            // Rows are appended frame by frame and, within a frame, vehicle by vehicle. With three
            // doubles, vehicle 1 of frame 2 becomes row 2 * 3 + 1 = 7. The offset moves only the
            // position, so all the doubles drive in parallel.
            clip.vehicleFrames.emplace_back(source.vehicleFrames[cell]).position += vehicle.offset;
            std::copy_n(&source.wheelFrames[cell * Clip::WheelsPerVehicle], Clip::WheelsPerVehicle, std::back_inserter(clip.wheelFrames));
        }
    }

    // Filter first, renumber second: v is an index of the source. Setting the slots to 0
    // beforehand would hand the impacts of other vehicles to the first double, or lose them all.
    std::erase_if(clip.events, [v](const ZELK_ReplayEvent& event) { return event.slot != v; });
    for (ZELK_ReplayEvent& event : clip.events) event.slot = 0;
    return clip;
}

bool Among(const std::vector<Ref<ZELK_CarController>>& vehicles, const ZELK_CarController* vehicle) {
    return std::ranges::count(vehicles, vehicle, &Ref<ZELK_CarController>::get) > 0;
}

Routine RunClipSpawnSkipGate(ZELK_ReplayProbe& probe, const ClipUnderTest& tested) {
    constexpr float kBeside = 6, kSeparationLimit = 0.25f;  // m
    ZELK_CarController* const prototype = PrototypeTemplate(probe);
    // The prototype must be another vehicle than the probe's own, otherwise the second double
    // would carry the name of the first and could not show a spawn.
    if (!ReadyToReplay(probe) || !tested.clip || !prototype || prototype == probe.car.get())
        co_return probe.Check(kSpawnSkip, false,
                              "no director / clip under test / prototype template (ZELK_PrototypeContent), or a replay is still active");
    const std::string prototypeName = BaseName(*prototype);
    // Taken before the start, to tell later whether the vehicle in slot 1 is a new one or was
    // there before.
    const std::vector<Ref<ZELK_CarController>> live = AllVehicles();
    // Must come to zero. A live vehicle with the prototype's base name could be matched to slot 1,
    // and then nothing would need to be spawned.
    const auto otherSameName =
        std::ranges::count_if(live, [&](const auto& other) { return other && other != probe.car && BaseName(*other) == prototypeName; });
    const Vector3 offset = probe.car->Host().Right() * kBeside;
    // One double for each way a vehicle can go: the first has the live vehicle's name, the second
    // is found only among the templates, beside the first by the offset, and the third has
    // neither.
    Clip doctored = DoctorClip(*tested.clip, tested.v, {{NameOf(probe.car.get())}, {NameOf(prototype), offset}, {CLIP_SKIPPED_NAME}});
    doctored.sceneName = CLIP_OTHER_SCENE;

    ZELK_Undo undo;
    // The prototype becomes the only template while the gate runs, so the third name cannot be
    // found by chance. Undo puts the director's own list back.
    undo.Set(*probe.director, &ZELK_ReplayDirector::clipVehiclePrefabs, {prototype});
    // Watches from just before the start, so that both counts below contain only the warnings of
    // this one.
    const ZELK_LogWatch log;
    const Result result = PlayClip(probe, doctored, undo);
    const int skipWarnings = log.Warnings(CLIP_SKIPPED_NAME);
    const int sceneWarnings = log.Warnings(Join("was recorded in scene '", CLIP_OTHER_SCENE, "'"));

    const bool started = result == Result::Started;
    const auto inSlot = [&](int slot) { return started ? probe.director->Playback()->SlotVehicle(slot) : nullptr; };
    // Held as a Ref and not as a plain pointer: it reads as null once the vehicle is destroyed,
    // and the last check of this gate relies on that.
    const Ref<ZELK_CarController> spawned = inSlot(1);
    // An empty slot 2 would also be seen without a start, but the verdict above already asks for
    // started.
    const bool matched = inSlot(0) == probe.car.get(), skipped = !inSlot(2);
    const bool spawnedIsNew = spawned && spawned != probe.car && !Among(live, spawned.get()) && BaseName(*spawned) == prototypeName;
    const bool spawnedNotPlayer = spawned && spawned.get() != PlayerVehicle();
    Verdict verdict;
    verdict.Add(started && otherSameName == 0, "result=", result, " message='", probe.director->LastStartMessage(),
                "' precondition otherLiveCarsNamed'", prototypeName, "'=", otherSameName);
    verdict.Add(matched && spawnedIsNew && spawnedNotPlayer && skipped && skipWarnings == 1 && sceneWarnings == 1,
                "slot0 matched player=", matched, " slot1 spawned='", NameOf(spawned.get(), "none"), "' new=", spawnedIsNew,
                " notPlayer=", spawnedNotPlayer, " slot2 skipped=", skipped, " warningsNaming'", CLIP_SKIPPED_NAME, "'=", skipWarnings,
                " sceneMismatchWarnings=", sceneWarnings, " (clip scene '", CLIP_OTHER_SCENE, "')");

    if (started) co_await probe.WaitGameSeconds(1, kSpawnSkip);
    // Both vehicles follow the same rows, so their distance must stay at the offset however far
    // they have driven. Without a spawned vehicle the value is -1, which would lie under the
    // limit; that is why the verdict asks for spawned as well.
    const float separationError = spawned ? glm::distance(spawned->Host().Position(), probe.car->Host().Position() + offset) : -1;
    verdict.Add(spawned && separationError <= kSeparationLimit, "separation error after 1 s=", F3(separationError), "m (limit ",
                kSeparationLimit, ")");

    undo.Restore();
    // Checked before anything is awaited: the vehicle must be inactive and out of the list as soon
    // as the stop returns, even though the object may still exist. Its destruction is given two
    // more frames.
    const bool releasedAtStop = spawned && !spawned->Host().Active() && !Among(AllVehicles(), spawned.get());
    co_await ZELK_Probe::WaitFrames(2);
    // The reference is also null if there never was a spawned vehicle. Asking for started does not
    // exclude that, but releasedAtStop does.
    const bool destroyed = started && !spawned;
    verdict.Add(releasedAtStop && destroyed && !ZELK_ReplayDirector::IsActive() && !probe.director->IsPlayingClip(),
                "spawnedInactiveAndUnregisteredInStopReplayFrame=", releasedAtStop, " spawnedDestroyedAfterStop=", destroyed);
    probe.Check(kSpawnSkip, verdict.pass, verdict.detail);
}

// Other step lengths

constexpr float kScaleTolerance = 1e-4f;

Clip CopyClipWithStep(Clip clip, float step) {
    // Only the stated step changes, the rows stay as they are. So the same drive is meant to run
    // faster when the step is made shorter.
    clip.fixedDeltaTime = step;
    return clip;
}

struct SpeedPeak {
    explicit SpeedPeak(const ClipUnderTest& tested) {
        for (int f = 0; f < tested.clip->frameCount; ++f) {
            // Only the speed along the ground counts, so a fall or a jolt does not make a peak.
            // Since an equal speed is passed over, the first of several equal peaks wins; without
            // any movement the peak stays at frame 0.
            const float level = glm::length(ProjectOntoPlane(tested.Row(f).velocity, kUp));
            if (!tested.Row(f).Present() || level <= speed) continue;
            speed = level;
            frame = f;
        }
    }

    float speed = 0;  // m/s
    int frame = 0;
};

Routine SampleHalfStepClip(int& steps) {
    // Counts in the caller's variable, so that the report can say how many steps were made even if
    // the time ran out before the 61st.
    for (constexpr int kSteps = 61; steps < kSteps; ++steps) co_await NextPhysicsStep();
}

Routine SampleDoubleStepClip(ZELK_ReplayProbe& probe) {
    while (Playing(*probe.director)) co_await NextPhysicsStep();
}

// Where the vehicle is fastest, a pose that snaps to the frame below is furthest from the right one.
Routine JudgeHalfStep(Verdict& verdict, ZELK_ReplayProbe& probe, const ClipUnderTest& tested) {
    constexpr int kLeadFrames = 30, kFewestSamples = 50, kFewestInterpolated = 20;
    constexpr float kTimeout = 10, kLeastOffset = 0.01f, kVelocityLimit = 1e-3f;  // s, m, m/s
    const float clipStep = tested.clip->fixedDeltaTime;
    const SpeedPeak peak(tested);
    // Starts 30 frames ahead of the peak, or at 0 if it comes earlier. 61 steps of half a frame
    // are 30.5 frames, so the samples reach just past the fastest point.
    const int seekFrame = std::max(0, peak.frame - kLeadFrames);

    ClipSamples samples;
    ZELK_Undo undo;
    // Halved before the clip starts. With a clip step of 0.02 s the live step is 0.01 s, and each
    // physics step moves the playhead by 0.01 / 0.02 = 0.5 frames.
    undo.Set(Time::stepLength, clipStep / 2);
    const Result result = PlayClip(probe, *tested.clip, undo);
    const float scale = result == Result::Started ? probe.director->Playback()->frameScale : 0;
    probe.director->Seek(static_cast<float>(seekFrame) * clipStep);
    // Begun after the seek, so that the jump to seekFrame is not among the positions and does not
    // count as a wrong step.
    samples.BeginClipSampling(probe, tested, undo);
    int steps = 0;
    if (result == Result::Started)
        co_await probe.RunReplaySteps(SampleHalfStepClip(steps), kFrameScale, "the half-step clip physics step", kTimeout);

    const std::vector<double>& at = samples.positions;
    const bool increments = samples.AdvancesBy(scale, false);
    // At 10 m/s and a step of 0.02 s two rows lie 0.2 m apart, so a half frame is 0.1 m from the
    // row below. At least 0.01 m is wanted, a hundred times what Pinned forgives: a vehicle that
    // snaps to the row below is then sure to be noticed.
    const bool pass = std::abs(scale - 0.5f) < kScaleTolerance && at.size() >= kFewestSamples && increments &&
                      samples.interpolated >= kFewestInterpolated && samples.maxInterpolationOffset >= kLeastOffset && samples.Pinned() &&
                      samples.maxVelocity <= kVelocityLimit;
    verdict.Add(pass, "A (clip step ", clipStep, " s at live step ", Time::stepLength, " s): result=", result, " frameScale=", scale,
                " steps=", steps, " seek to frame ", seekFrame, " (peak ", F1(peak.speed * kKphPerMps), " km/h at frame ", peak.frame,
                ") samples=", at.size(), " playhead ", at.empty() ? "none" : Join(ToText(at.front(), "F2"), "..", ToText(at.back(), "F2")),
                " +frameScale/step=", increments, " interpolatedSteps=", samples.interpolated,
                " maxInterpolationOffsetFromFloorFrame=", F4(samples.maxInterpolationOffset), "m (need >= ", kLeastOffset,
                ") maxPoseError=", G3(samples.maxPosition), "m rot=", G3(samples.maxRotation), " vel=", G3(samples.maxVelocity),
                "m/s gearMismatches=", samples.gearMismatches, " pass=", pass);
}

Routine JudgeDoubleStep(Verdict& verdict, ZELK_ReplayProbe& probe, const ClipUnderTest& tested) {
    constexpr float kTimeout = 15;  // s
    // The rows are those of the tested clip, merely declared to be half as far apart in time. Each
    // live step then has to pass over two of them, 0.02 / 0.01 = 2, and an impact may lie in the
    // one that is stepped over.
    const Clip fast = CopyClipWithStep(*tested.clip, Time::stepLength / 2);
    const auto expectedImpacts = std::ranges::count(fast.events, tested.v, &ZELK_ReplayEvent::slot);

    ClipSamples samples;
    ZELK_Undo undo;
    const Result result = PlayClip(probe, fast, undo);
    const float scale = result == Result::Started ? probe.director->Playback()->frameScale : 0;
    // The original clip serves for the comparison, as its rows are the same as those of the faster
    // copy. Only the playhead's progress is judged from these samples, not the pose.
    samples.BeginClipSampling(probe, tested, undo);
    co_await probe.RunReplaySteps(SampleDoubleStepClip(probe), kFrameScale, "the double-step clip physics step", kTimeout);

    const ZELK_ReplayPlayback* const playback = probe.director->IsPlayingClip() ? probe.director->Playback() : nullptr;
    // The two fallbacks differ on purpose of the comparison: without a playback -1 is not equal to
    // -2, so a replay that is not there cannot look as if it had reached its end.
    const std::int64_t reached = playback ? playback->Frame() : -1, windowEnd = playback ? playback->WindowEnd() : -2;
    const int impactsApplied = playback ? playback->AppliedImpacts(tested.v) : -1;
    const bool increments = samples.AdvancesBy(scale, true);
    // At least one impact is required in the clip. With none, zero applied of zero expected would
    // pass and say nothing about the frames that are stepped over.
    const bool pass = std::abs(scale - 2) < kScaleTolerance && increments && reached == windowEnd && expectedImpacts > 0 &&
                      impactsApplied == expectedImpacts;
    verdict.Add(pass, "B (clip marked ", fast.fixedDeltaTime, " s at live ", Time::stepLength, " s): result=", result,
                " frameScale=", scale, " samples=", samples.positions.size(), " +frameScale/step=", increments, " reached ", reached, "/",
                windowEnd, " impactsApplied=", impactsApplied, "/", expectedImpacts, " pass=", pass);
}

Routine RunClipFrameScaleGate(ZELK_ReplayProbe& probe, const ClipUnderTest& tested) {
    if (!ReadyToReplay(probe) || !tested.clip) co_return probe.Check(kFrameScale, false, kNoClip);
    Verdict verdict;
    co_await JudgeHalfStep(verdict, probe, tested);
    co_await probe.WaitGameSeconds(0.2f);
    // The first part has taken back its replay and its step length on returning. This one depends
    // on it, since it derives the clip's step from the live one.
    co_await JudgeDoubleStep(verdict, probe, tested);
    probe.Check(kFrameScale, verdict.pass, verdict.detail);
}

// Damage follows the playhead

using Snapshot = ZELK_ReplayPlayback::Snapshot;
using Health = std::optional<std::vector<float>>;  // of the zones; none: not read

constexpr float kZoneLimit = 1e-3f;

std::string Text(const Health& zones) { return zones ? Zones(*zones) : "null"; }

float MaxZoneDifference(const Health& a, const Health& b) {
    // Zones that were not read, or lists of different length, count as infinitely different, so
    // that they fail any upper limit instead of being compared in part.
    if (!a || !b || a->size() != b->size()) return std::numeric_limits<float>::infinity();
    float largest = 0;
    for (std::size_t i = 0; i < a->size(); ++i) largest = std::max(largest, std::abs((*a)[i] - (*b)[i]));
    return largest;
}

double DentSum(const ZELK_Damage& damage) {  // m, over all vertices
    double sum = 0;
    for (std::size_t mesh = 0; mesh < std::min(damage.originalMeshData.size(), damage.damagedMeshData.size()); ++mesh) {
        const std::vector<Vector3>&original = damage.originalMeshData[mesh].meshVerts, &dented = damage.damagedMeshData[mesh].meshVerts;
        // Vertices are compared by index, so a mesh whose two lists differ in length adds nothing
        // to the sum. The sum notices a change of the dents anywhere on the vehicle without naming
        // the place.
        if (original.size() != dented.size()) continue;
        for (std::size_t i = 0; i < original.size(); ++i) sum += glm::distance(dented[i], original[i]);
    }
    return sum;
}

// Of a vehicle that has not started: it has no rig yet, so this fits no other.
std::shared_ptr<Snapshot> PreStartSnapshot(const ZELK_ReplayProbe& probe) {
    constexpr float kOutOfTheWay = 500;  // m
    const ZELK_CarController* const prototype = PrototypeTemplate(probe);
    if (prototype == probe.car.get()) return nullptr;
    const Vector3 place = probe.car->Host().Position() + kUp * kOutOfTheWay;
    ZELK_CarController* const other = ZELK::SpawnKWEP(prototype, place, Facing(kForward), false, false, false);
    if (!other) return nullptr;
    // Taken in the same call as the spawn, before the vehicle gets a frame in which to start. The
    // vehicle is then given up at once, and the snapshot alone goes on to the caller.
    std::shared_ptr<Snapshot> snapshot = ZELK_DamageData::CaptureSnapshot(other);
    DestroyTracked(&other->Host());
    return snapshot;
}

// A seek back that would have to start from another vehicle's snapshot
struct MisfitSeek {
    void Try(ZELK_ReplayProbe& probe, int v, float seconds) {
        // A reference to the playback's own list, not a copy: the snapshot put in below is the one
        // that the seek finds.
        std::vector<std::shared_ptr<Snapshot>>& bases = probe.director->Playback()->clipBaseSnapshots;
        injected = snapshot && v < std::ssize(bases);
        if (!injected) return;
        bases[v] = snapshot;
        // Zones and dents are read right before the seek. At this point the playhead is past the
        // impacts, so there is damage that a wrong restore could wipe out.
        before = CopyZones(*probe.car);
        dentBefore = DentSum(*probe.car->Damage());

        const ZELK_LogWatch log;
        probe.director->Seek(seconds);
        rigWarnings = log.Warnings("doesn't match the current rig");  // a restore was attempted
        after = CopyZones(*probe.car);
        dentAfter = DentSum(*probe.car->Damage());
        // The playback is expected to clear the entry that does not fit. rigWarnings shows the
        // other half: zero means that a restore with it was not even begun.
        abandoned = !bases[v];
    }

    void Judge(Verdict& verdict) const {
        const float error = MaxZoneDifference(after, before);
        // The allowed change is a millionth of the sum: 5e-6 m for 5 m of dents, and never less
        // than 1e-6 m, so that rounding does not fail a vehicle with hardly any.
        const bool kept = injected && std::abs(dentAfter - dentBefore) <= std::max(1.0, dentBefore) * 1e-6;
        verdict.Add(kept && error <= kZoneLimit && abandoned && rigWarnings == 0, "misfit clip-start snapshot (",
                    snapshot ? Join(snapshot->ApproximateBytes(), " B") : "none", ") injected=", injected, ": seek back left zones ",
                    Text(before), " -> ", Text(after), " (error ", G3(error), ") meshDentSum ", ToText(dentBefore, "F4"), " -> ",
                    ToText(dentAfter, "F4"), " m (kept=", kept, ") rigMismatchWarnings=", rigWarnings, " abandoned=", abandoned);
    }

    std::shared_ptr<Snapshot> snapshot;
    bool injected = false, abandoned = false;
    Health before, after;
    double dentBefore = -1, dentAfter = -2;  // m
    int rigWarnings = 0;
};

std::pair<std::int64_t, std::int64_t> DamagingFrames(const ClipUnderTest& tested) {  // the first and the last; -1: none
    std::int64_t first = -1, last = -1;
    for (const ZELK_ReplayEvent& event : tested.clip->events) {
        if (event.slot != tested.v || !(event.filterFlags & Clip::ImpactFlagDamaging)) continue;
        // The first hit is kept and the last one overwritten, so the pair is the earliest and the
        // latest frame only as long as the clip lists its impacts in the order of their frames.
        if (first < 0) first = event.frame;
        last = event.frame;
    }
    return {first, last};
}

void RunClipSeekDamageGate(ZELK_ReplayProbe& probe, const ClipUnderTest& tested) {
    constexpr int kRoom = 5;              // frames around the impacts
    constexpr float kLeastDamage = 0.1f;  // of a zone's health
    if (!ReadyToReplay(probe) || !tested.clip || !probe.car->Damage())
        return probe.Check(kSeekDamage, false, "no director / clip under test / ZELK_Damage, or a replay is still active");
    const Clip& clip = *tested.clip;
    const auto [first, last] = DamagingFrames(tested);
    // Also catches a clip without damaging impacts, as first is -1 then. With impacts at 100 and
    // 140 the seeks go to frames 95 and 145, and both must lie inside the clip.
    if (first <= kRoom || last + kRoom >= clip.frameCount)
        return probe.Check(kSeekDamage, false, "provocation missing: no damaging impact with room around it in the clip (first=", first,
                           " last=", last, " frames=", clip.frameCount, ")");
    const float early = static_cast<float>(first - kRoom) * clip.fixedDeltaTime;  // s
    const float late = static_cast<float>(last + kRoom) * clip.fixedDeltaTime;
    // Has to be made before the replay starts, since it spawns a vehicle and removes it again.
    MisfitSeek misfit{PreStartSnapshot(probe)};

    ZELK_Undo undo;
    const Result result = PlayClip(probe, clip, undo);
    const bool started = result == Result::Started;
    const auto zonesAt = [&](float seconds) {
        // The zones are read right after the seek, with nothing awaited. Thus the seek itself must
        // have brought the damage to the new position.
        probe.director->Seek(seconds);
        return started ? Health(CopyZones(*probe.car)) : std::nullopt;
    };
    const Health start = CopyZones(*probe.car);
    // With the playhead paused, nothing but the seeks below can change the damage.
    probe.director->SetPaused(true);
    // The three are initialized from left to right, and the order is the test: over the impacts,
    // back before them, over them again. The playhead is left at late, so the misfit attempt that
    // follows is again a seek back.
    const Health past = zonesAt(late), back = zonesAt(early), pastAgain = zonesAt(late);
    if (started) misfit.Try(probe, tested.v, early);
    undo.Restore();
    const Health afterStop = CopyZones(*probe.car);

    // If the clip did not start, past is unread and provocation infinite, which is above its lower
    // limit. backError is infinite too in that case and fails the verdict.
    const float provocation = MaxZoneDifference(past, start), backError = MaxZoneDifference(back, start);
    // Impacts applied on top of dents that are already there would make pastAgain worse than past;
    // impacts not applied again would leave it at the state of back. Both show up in againError.
    const float againError = MaxZoneDifference(pastAgain, past), stopError = MaxZoneDifference(afterStop, start);
    Verdict verdict;
    verdict.Add(started, "result=", result, " damaging impacts at frames ", first, "..", last, " (clip ", clip.frameCount, " frames)");
    verdict.Add(provocation >= kLeastDamage && backError <= kZoneLimit && againError <= kZoneLimit, "zones clipStart ", Text(start),
                " -> seek past ", Text(past), " (provocation ", F3(provocation), ", need >= ", kLeastDamage, ") -> seek back ", Text(back),
                " (error ", G3(backError), ", limit 1e-3) -> seek past again ", Text(pastAgain), " (error ", G3(againError), ")");
    misfit.Judge(verdict);
    verdict.Add(stopError <= kZoneLimit, "after StopReplay ", Text(afterStop), " (vs clip start, error ", G3(stopError), ")");
    probe.Check(kSeekDamage, verdict.pass, verdict.detail);
}

// The timeline

// Too weak for the timeline unless it did damage
Clip WithSingleWeakImpact(Clip clip, int v, int frame, bool damaging) {
    // Replaces the whole list, so the impacts of the drive are gone and the timeline's count
    // depends on this one alone.
    clip.events = {{.frame = frame,
                    .slot = v,
                    .localPoint = {0, 0.5f, 2},
                    .localNormal = {0, 0, -1},
                    .localImpulse = {0, 0, -100},
                    .relativeVelocity = 1,
                    .filterFlags = damaging ? Clip::ImpactFlagDamaging : 0}};
    return clip;
}

struct Timeline {
    Result result;
    int impacts = -1;      // -1: the clip did not start
    float firstTime = -1;  // s
};

Timeline ReadTimeline(ZELK_ReplayProbe& probe, const Clip& clip) {
    // Ends the replay when this function returns. The timeline must therefore be read in here, and
    // the next call finds no replay running.
    ZELK_Undo undo;
    Timeline timeline{PlayClip(probe, clip, undo)};
    if (timeline.result == Result::Started) timeline.impacts = probe.director->ImpactCount();
    // Asked only if there is an impact; otherwise firstTime stays at -1, which no expected time
    // can equal.
    if (timeline.impacts > 0) timeline.firstTime = probe.director->ImpactTime(0);
    return timeline;
}

Routine RunClipTimelineDamagingGate(ZELK_ReplayProbe& probe, const ClipUnderTest& tested) {
    if (!ReadyToReplay(probe) || !tested.clip) co_return probe.Check(kTimeline, false, kNoClip);
    const int frame = tested.clip->frameCount / 2;
    const float expectedTime = tested.clip->fixedDeltaTime * static_cast<float>(frame);
    // The two clips differ in the flag alone. The plain one is the control: if it showed an impact
    // as well, the impact would be strong enough by itself and the flag would not have been
    // tested.
    const Timeline flagged = ReadTimeline(probe, WithSingleWeakImpact(*tested.clip, tested.v, frame, true));
    const Timeline plain = ReadTimeline(probe, WithSingleWeakImpact(*tested.clip, tested.v, frame, false));
    co_await NextFrame();
    probe.Check(kTimeline, flagged.impacts == 1 && std::abs(flagged.firstTime - expectedTime) < 1e-4f && plain.impacts == 0,
                "one 100 N·s impact at frame ", frame, ": flagged damaging -> result=", flagged.result,
                " timelineImpacts=", flagged.impacts, " at ", F4(flagged.firstTime), " s (expected 1 at ", F4(expectedTime),
                " s) | unflagged control -> result=", plain.result, " timelineImpacts=", plain.impacts, " (expected 0)");
}

}

Routine RunClipGates(ZELK_ReplayProbe& probe) {
    co_await RunPhotoModeInactiveHostGate(probe);  // its replay ends with a cut, so the clips hold only the drive below

    ProbeClipFiles files(probe);
    // Lives until the last gate is done and owns the box, which must still be in the scene when
    // the clips are played.
    ZELK_Undo undo;
    Ref<RigidBody> dropBox;
    co_await RecordClipDrive(probe, dropBox, undo);
    // Comes directly after the drive, because it captures from the end of the recording. Each
    // replay in between would leave a cut and shorten what can be captured.
    RunClipRoundTripGate(probe, files);
    RunClipIOGate(probe, files);

    ClipUnderTest clipUnderTest;
    // Fills clipUnderTest, on which the next four gates depend; it has to come before them.
    co_await RunClipPlayGate(probe, files, dropBox, clipUnderTest);
    co_await RunClipSpawnSkipGate(probe, clipUnderTest);
    co_await RunClipFrameScaleGate(probe, clipUnderTest);
    RunClipSeekDamageGate(probe, clipUnderTest);
    co_await RunClipTimelineDamagingGate(probe, clipUnderTest);
    // Last for a reason: it needs a recording that has only just been cut, and the timeline gate's
    // replays leave it that way.
    co_await RunClipValidateGate(probe, files);
}

}

void ZELK_ReplayProbe::RunClips() { Start(Run({&ZELK_ReplayBench::LeadIn, &ZELK_ReplayBench::RunClipGates})); }
