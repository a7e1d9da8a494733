// A clip holds names and poses, not objects. To play it, its vehicles and props are looked up in the scene,
// and an ordinary replay runs on a second reel.

#include <algorithm>

#include "engine/core/Log.h"
#include "engine/core/Scenes.h"
#include "engine/core/Strings.h"
#include "engine/core/World.h"
#include "engine/physics/RigidBody.h"
#include "replay/ZELK_ReplayDirector.h"
#include "replay/ZELK_ReplayPlayback.h"
#include "replay/ZELK_ReplayWorldState.h"
#include "replay/clip/ZELK_ReplayClipIO.h"
#include "vehicle/ZELK.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/settings/ZELK_Settings.h"

using namespace engine;
using Result = ZELK_ReplayStartResult;

namespace {

void Append(std::string& list, const std::string& item) { list += (list.empty() ? "" : ", ") + item; }

// Both names are reduced by BaseName before they are compared, so a scene object, a template and a
// name stored in a clip can meet in the same form.
bool IsNamed(const ZELK_CarController& car, const std::string& name) {
    return ZELK_ReplayClipIO::BaseName(car.Host().name) == ZELK_ReplayClipIO::BaseName(name);
}

// The result has one entry for each path, null where no usable body was found, so an index into it
// is also the index into clip.propPaths.
std::vector<Ref<RigidBody>> ResolveClipProps(const ZELK_ReplayClip& clip) {
    constexpr int kNamed = 5;  // of those that are missing
    std::vector<Ref<RigidBody>> bodies;
    std::string missing;
    int missingCount = 0;
    for (const std::string& path : clip.propPaths) {
        const SceneObject* const object = path.empty() ? nullptr : World::FindObject("/" + path);
        RigidBody* const body = object ? object->Get<RigidBody>() : nullptr;
        // A body that is kinematic or belongs to a vehicle does not count as a prop. A path that
        // leads to a body already taken gets null, so no body is driven by two props.
        const bool loose = body && !body->kinematic && !object->FindAbove<ZELK_CarController>() &&
                           std::find(bodies.begin(), bodies.end(), body) == bodies.end();
        bodies.push_back(loose ? body : nullptr);
        // The count goes on after the names stop: with 7 missing props the warning says 7, lists
        // the first five and ends in an ellipsis.
        if (!loose && ++missingCount <= kNamed) Append(missing, path);
    }
    if (missingCount > 0)
        Log::Warning("ZELK_ReplayDirector: " + ToText(missingCount) + " of the clip's " + ToText(clip.PropCount()) +
                     " props are not in the scene as loose Rigidbodies and stay where they are: " + missing +
                     (missingCount > kNamed ? ", …." : "."));
    return bodies;
}

}

// Saving

std::unique_ptr<ZELK_ReplayClip> ZELK_ReplayDirector::CaptureClip(const std::string& clipName, std::string& error) {
    const auto refuse = [&](std::string reason) {
        error = std::move(reason);
        return nullptr;
    };
    error.clear();
    if (!Buffer() || Buffer()->Count() == 0) return refuse("Nothing has been recorded yet.");

    // During a replay the clip is exactly the window on screen. Otherwise it ends at the newest
    // frame and begins no earlier than the last cut, so that it does not run across a gap.
    const std::int64_t end = IsReplaying() ? Playback()->WindowEnd() : Buffer()->NewestFrame();
    std::int64_t start = IsReplaying() ? Playback()->WindowStart() : Buffer()->LastCut(Buffer()->OldestFrame(), end);
    // The player's vehicle should be there from the first frame. With a cut at 100 and the newest
    // frame at 900, a vehicle that joined at 400 moves the start to 400, while one that joined at
    // 50 leaves it at 100.
    if (const int slot = Capture()->SlotOf(PlayerVehicle()); slot >= 0 && !IsReplaying())
        start = std::clamp(Capture()->SlotFirstFrame(slot), start, end);

    if (const float seconds = Buffer()->Seconds(end - start); seconds < MIN_WINDOW_SECONDS)
        return refuse("Less than 1 second has been recorded since the last cut or player vehicle change (" + ToText(seconds, "F2") +
                      " s).");
    // Buffer and Capture are the clip's own while one plays, so capturing then copies from that
    // clip and not from the live recording.
    std::unique_ptr<ZELK_ReplayClip> clip = ZELK_ReplayClipIO::FromBuffer(*Buffer(), *Capture(), start, end, clipName);
    if (!clip) return refuse("No recorded vehicle is present in the replay window.");
    return clip;
}

// The path is emptied first, so a refused capture leaves no old one behind. The error comes from
// whichever step failed.
bool ZELK_ReplayDirector::SaveClip(const std::string& clipName, std::string& path, std::string& error) {
    path.clear();
    const std::unique_ptr<ZELK_ReplayClip> clip = CaptureClip(clipName, error);
    if (!clip || !ZELK_ReplayClipIO::Save(clip.get(), path, error)) return false;
    if (ZELKSettings().verboseLog)
        Log::Info("ZELK_ReplayDirector: saved replay clip '" + clip->name + "' (" + ToText(clip->Seconds(), "F1") + " s, " +
                  ToText(clip->VehicleCount()) + " vehicles) to " + path);
    return true;
}

bool ZELK_ReplayDirector::SaveClip(const std::string& clipName) {
    std::string path, error;
    if (SaveClip(clipName, path, error)) return true;
    Log::Warning("ZELK_ReplayDirector: the replay clip was not saved. " + error);
    return false;
}

// Playing

Result ZELK_ReplayDirector::PlayClip(const ZELK_ReplayClip& clip) {
    // Started here means only that nothing stands in the way; no replay is running yet.
    if (const Result busy = RefuseWhenBusy(); busy != Result::Started) return busy;
    // This comes before the matching, which indexes the clip's arrays by vehicle and frame.
    if (std::string reason; !ZELK_ReplayClipIO::Validate(&clip, reason))
        return Fail(Result::Failed, "The clip cannot be played: " + reason + ".");
    if (clip.Seconds() < MIN_WINDOW_SECONDS)
        return Fail(Result::BufferTooShort, "The clip is shorter than 1 second (" + ToText(clip.Seconds(), "F2") + " s).");

    // MatchClipVehicles reads the vehicle list through this reference, so it has to be set by now.
    if (!sceneManager) sceneManager = &ZELKSceneManager();
    if (!clip.sceneName.empty() && clip.sceneName != Scenes::ActiveName())
        Log::Warning("ZELK_ReplayDirector: the clip '" + clip.name + "' was recorded in scene '" + clip.sceneName +
                     "' and is playing in '" + std::string(Scenes::ActiveName()) +
                     "'. Its poses are world positions, so it may not line up with this scene.");

    std::string skipped;
    try {
        // False needs no EndClip: every match was null, so no vehicle was spawned and no reel was
        // put in place.
        if (!PrepareClip(clip, skipped))
            return Fail(Result::Failed, "None of the clip's vehicles (" + skipped + ") is in the scene or in Clip Vehicle Prefabs.");
    } catch (const std::exception& error) {
        Log::Exception(error);
        // Vehicles may already have been spawned when the exception came, and this removes them.
        EndClip();
        return Fail(Result::Failed, std::string("The clip could not be prepared: ") + error.what());
    }

    // PrepareClip has filled clipReel, so StartReplay finds the clip wherever it asks for the
    // buffer, capture or playback. If it refuses, EndClip brings the live reel back.
    const Result result = StartReplay();
    if (result != Result::Started) EndClip();
    else if (!skipped.empty())
        lastStartMessage +=
            (lastStartMessage.empty() ? "" : " ") + ("Skipped (not in the scene, no matching Clip Vehicle Prefab): " + skipped + ".");
    return result;
}

bool ZELK_ReplayDirector::PrepareClip(const ZELK_ReplayClip& clip, std::string& skipped) {
    const std::vector<Ref<ZELK_CarController>> matched = MatchClipVehicles(clip, skipped);
    // One vehicle that can be shown is enough. A clip without vehicles also ends here, as 0 equals
    // 0.
    if (std::count(matched.begin(), matched.end(), nullptr) == std::ssize(matched)) return false;

    // The reel is completed in a local variable and moved into clipReel at the end, so an
    // exception on the way leaves the live reel in use.
    Reel reel = MakeReel(ZELK_ReplayClipIO::ToBuffer(clip));
    // The null entries are passed on too, which keeps slot numbers equal to the clip's vehicle
    // numbers.
    reel.capture->OverrideSlots(matched);
    reel.capture->OverrideProps(ResolveClipProps(clip));
    reel.playback->clipMode = true;
    reel.playback->frameScale = ClipFrameScale(clip.fixedDeltaTime);
    *clipReel = std::move(reel);
    WorldState().SetTransientVehicles(spawnedForClip);
    return true;
}

std::vector<Ref<ZELK_CarController>> ZELK_ReplayDirector::MatchClipVehicles(const ZELK_ReplayClip& clip, std::string& skipped) {
    // The player's vehicle is added in case the list lacks it. If it is there twice, the check
    // against matched keeps it from being used twice.
    std::vector<Ref<ZELK_CarController>> candidates = sceneManager->allVehicles, matched;
    candidates.push_back(PlayerVehicle());

    for (int vehicle = 0; vehicle < clip.VehicleCount(); ++vehicle) {
        const std::string& name = clip.vehicleNames[vehicle];
        // Each live vehicle serves once. If the clip has two vehicles of one name and the scene
        // has one, the first takes it and the second is spawned from a template.
        const auto live = std::ranges::find_if(candidates, [&](const Ref<ZELK_CarController>& car) {
            return car && car->ActiveAndEnabled() && car->Rigid() && IsNamed(*car, name) &&
                   std::find(matched.begin(), matched.end(), car) == matched.end();
        });
        matched.push_back(live != candidates.end() ? live->get() : SpawnForClip(clip, vehicle));
        if (matched.back()) continue;
        Log::Warning("ZELK_ReplayDirector: the clip's vehicle '" + name +
                     "' is skipped — no live vehicle of that name is in the scene, and no template in clipVehiclePrefabs is named after "
                     "it. Add its template to that list to have it spawned.");
        Append(skipped, name);
    }
    return matched;
}

ZELK_CarController* ZELK_ReplayDirector::SpawnForClip(const ZELK_ReplayClip& clip, int vehicle) {
    const auto prefab = std::ranges::find_if(
        clipVehiclePrefabs, [&](const Ref<ZELK_CarController>& car) { return car && IsNamed(*car, clip.vehicleNames[vehicle]); });
    if (prefab == clipVehiclePrefabs.end()) return nullptr;

    // The vehicle appears in the pose of the first frame it has in the clip, which need not be the
    // clip's first frame.
    const ZELK_ReplayVehicleFrame& first = clip.vehicleFrames[clip.Cell(clip.vehicleFirstFrame[vehicle], vehicle)];
    ZELK_CarController* const car = ZELK::SpawnKWEP(prefab->get(), first.position, first.rotation, false, false, true);
    // EndClip destroys what is in this list, so live vehicles must never enter it.
    if (car) spawnedForClip.push_back(car);
    return car;
}

float ZELK_ReplayDirector::ClipFrameScale(float clipStep) {
    constexpr float kSame = 1e-4f;
    const float step = ResolveBaseFixedDeltaTime();
    // A clip recorded at 0.01 s and played at a step of 0.02 s gives 2, one recorded at 0.04 s
    // gives 0.5. Ratios within 0.0001 of 1 become exactly 1, and the tests for zero come first to
    // keep it out of the division.
    return clipStep <= 0 || step <= 0 || std::abs(step / clipStep - 1) < kSame ? 1 : step / clipStep;
}

void ZELK_ReplayDirector::EndClip() {
    *clipReel = {};
    // The world state lets go of the spawned vehicles before they are destroyed.
    WorldState().SetTransientVehicles({});
    // The member is empty before the loop starts, so a second call finds nothing to destroy.
    for (const Ref<ZELK_CarController>& car : std::exchange(spawnedForClip, {})) {
        if (!car) continue;
        car->Host().SetActive(false);
        World::Destroy(&car->Host());
    }
}
