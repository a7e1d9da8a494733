/*
 * Records a crash drive for the camera checks and supplies the helpers that examine cameras and
 * steer the playback. RecordCameraDrive places a second car, lets the player's car come to rest,
 * sends it at full throttle towards a wall, and then captures the director's recording as a clip.
 * CameraDrive carries the second car, the wall and the clip between calls: the first two are
 * reused, the clip is made anew each time. The remaining functions work without a recorded drive
 * and query the scene or the director directly.
 */
#include "selfcheck/replay/ZELK_ReplayCameraFixtures.h"

#include <algorithm>
#include <array>

#include "camera/ZELK_ShotScoring.h"
#include "engine/core/World.h"
#include "engine/physics/Physics.h"
#include "vehicle/ZELK_SceneManager.h"

using namespace engine;

namespace ZELK_ReplayBench {

namespace {

constexpr float kSecondCarOffset = 12;                  // m to the right
constexpr Vector3 kWallSize{8, 3, 1};                   // m
constexpr float kWallDistance = 50, kWallLift = 1;      // m
constexpr float kStandingSpeed = 0.5f;                  // m/s
constexpr float kSettleTimeout = 15;                    // s
constexpr float kRunUpSeconds = 8, kRunUpTimeout = 30;  // of game time, of real time
constexpr float kRestBefore = 2, kRestAfter = 1.5f;     // s

float SpeedOf(ZELK_CarController& vehicle) { return glm::length(vehicle.Rigid()->Velocity()); }  // m/s

void SpawnSecondCar(ZELK_ReplayProbe& probe, CameraDrive& drive, ZELK_Undo& owner) {
    drive.cameraSecondCar = SpawnBeside(probe, PrototypeTemplate(probe), kSecondCarOffset, owner);
    if (drive.cameraSecondCar) drive.cameraSecondCar->Host().name = "ZELK_ReplayProbe_SecondCar";
}

// Has no limit of its own, so it must run under a timeout, as DriveIntoWall does.
Routine UntilStanding(ZELK_ReplayProbe& probe) {
    while (SpeedOf(*probe.car) > kStandingSpeed) co_await NextPhysicsStep();
}

// Ends at the first impact or after 8 s of game time. The speed is read before each step, so the
// one left after the crash does not enter the peak. Both references must outlive the routine, and
// impacts changes while it waits.
Routine RunUp(ZELK_ReplayProbe& probe, const int& impacts, float& peakSpeed) {
    for (const GameTimer timer; impacts == 0 && timer.Elapsed() < kRunUpSeconds;) {
        peakSpeed = std::max(peakSpeed, SpeedOf(*probe.car));
        co_await NextPhysicsStep();
    }
}

Routine DriveIntoWall(ZELK_ReplayProbe& probe, CameraDrive& drive, ZELK_Undo& owner, int& impacts, float& peakSpeed) {
    Driver driver(probe);
    driver.SetHold();
    co_await probe.RunSteps(UntilStanding(probe), kSettleTimeout);
    co_await probe.WaitGameSeconds(kRestBefore);

    // Created only after the car has settled, so that bumps on the way to rest are not taken for
    // the wall.
    const ImpactCounter counter(*probe.car, impacts);
    // Built once the car stands, because its place is measured from the car. A wall from an
    // earlier drive is kept.
    if (!drive.cameraWall)
        drive.cameraWall = &owner.Own(BuildWallAhead(*probe.car, "ZELK_ReplayProbe_CameraWall", kWallSize, kWallDistance, kWallLift));
    driver.Set({.throttleInput = 1});
    // The run-up counts game time and this limit counts real time, so a game that runs slowly or
    // stands still cannot hold the probe.
    co_await probe.RunSteps(RunUp(probe, impacts, peakSpeed), kRunUpTimeout);
    driver.SetHold();
    co_await probe.WaitGameSeconds(kRestAfter);
}

}

// Without a second car it returns -1, which FocusOn takes as nothing to do.
int CameraDrive::SecondSlot(const ZELK_ReplayDirector& director) const {
    return cameraSecondCar ? director.Capture()->SlotOf(cameraSecondCar.get()) : -1;
}

Routine RecordCameraDrive(ZELK_ReplayProbe& probe, CameraDrive& drive, ZELK_Undo& owner) {
    // Cleared first, so that an attempt that ends early does not leave the previous clip looking
    // like its result.
    drive.cameraClip = nullptr;
    if (!ReadyToReplay(probe)) co_return;
    if (!drive.cameraSecondCar) SpawnSecondCar(probe, drive, owner);
    int impacts = 0;
    float peakSpeed = 0;
    co_await DriveIntoWall(probe, drive, owner, impacts, peakSpeed);

    ZELK_ReplayDirector& director = *probe.director;
    std::string error;
    drive.cameraClip = director.CaptureClip("ZELK_ReplayProbe camera", error);
    const ZELK_ReplayClip* clip = drive.cameraClip.get();
    // Written even if the capture failed; the clip entry then carries the error text.
    probe.AddMetric("camera.drive", "impactsOnPlayer=", impacts, " peakSpeedBeforeWall=", F1(peakSpeed * kKphPerMps),
                    "km/h recordedSeconds=", F1(director.RecordedSeconds()), " playerSlot=", SlotOf(probe, probe.car),
                    " secondCarSlot=", drive.cameraSecondCar ? Join(drive.SecondSlot(director)) : "none", " clip=",
                    clip ? Join(clip->frameCount, " frames, ", clip->VehicleCount(), " vehicles, ", clip->events.size(), " events")
                         : Join("none (", error, ")"));
}

// Null without a scene manager or an active camera, so callers must check.
ZELK_Camera* PlayerCamera() {
    const auto* manager = World::Find<ZELK_SceneManager>();
    return manager ? manager->activePlayerCamera.get() : nullptr;
}

// Only a direct child of the rig counts.
bool HangsOnRig(const ZELK_Camera& camera, ZELK_ReplayDirector& director) { return camera.Host().Parent() == director.CameraRig(); }

bool IsSightlineBlocked(Vector3 from, Vector3 to, const ZELK_CarController* subject) {
    // Room for the hits of the query. The flag below is demanded by the call, and its value is
    // dropped here.
    std::array<Hit, 32> probeHits;
    bool throughSubject = false;
    return ZELK_ShotScoring::IsSightlineBlocked(from, to, kAllLayers, subject ? &subject->Host() : nullptr, probeHits, throughSubject);
}

// The line starts above the car's origin, at the height the camera looks at, and the car itself is
// passed as the subject.
bool IsHiddenFrom(const ZELK_CarController& vehicle, Vector3 cameraPosition) {
    return IsSightlineBlocked(vehicle.Host().Position() + kUp * CAMERA_LOOK_HEIGHT, cameraPosition, &vehicle);
}

bool IsInsideGeometry(Vector3 cameraPosition) {
    constexpr float kCameraRadius = 0.25f;  // m
    // One slot is enough, as only the number of hits matters, not what was touched.
    std::array<Collider*, 1> touched;
    return Physics::OverlapSphere(cameraPosition, kCameraRadius, kAllLayers, touched) > 0;
}

// A start before the beginning is moved to 0, so a lead-in of 2 s to an event at 1.5 s is merely
// shorter. The pause is lifted after the seek, so playback resumes from the new place.
void PlayFrom(ZELK_ReplayDirector& director, float seconds) {
    director.Seek(std::max(0.f, seconds));
    director.SetPaused(false);
}

// Focus is moved one step at a time, and the limit of 16 turns ends the loop when the slot does
// not come up.
void FocusOn(ZELK_ReplayDirector& director, int slot) {
    constexpr int kMostTurns = 16;
    for (int turn = 0; slot >= 0 && director.FocusSlot() != slot && turn < kMostTurns; ++turn) director.FocusNext();
}

std::string PositionText(Vector3 position, std::string (*number)(float)) {
    return Join("(", number(position.x), ", ", number(position.y), ", ", number(position.z), ")");
}

}
