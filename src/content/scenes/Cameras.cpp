#include "content/scenes/Cameras.h"

#include "camera/ZELK_CinematicCamera.h"
#include "camera/ZELK_CrashCamera.h"
#include "camera/ZELK_FOVForCinematicCamera.h"
#include "camera/ZELK_FixedCamera.h"
#include "content/Content.h"
#include "engine/animation/AnimationClip.h"
#include "engine/animation/AnimationPlayer.h"
#include "engine/audio/AudioListener.h"
#include "engine/core/World.h"
#include "engine/math/Rotation.h"
#include "engine/render/Camera.h"
#include "vehicle/base/ZELK_Events.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/car/ZELK_GetBounds.h"
#include "vehicle/settings/ZELK_Settings.h"

using namespace engine;

namespace {

// A slow ride past a car of the usual length, which stands at the origin and faces forward.
struct Shot {
    Vector3 from, to;        // m
    float fieldOfView = 30;  // degrees
    float seconds = 6;
};

constexpr Shot kShots[] = {
    {{-3.2f, 1, 5.5f}, {-1, 1.3f, 7}, 32},              // the face
    {{4.2f, 0.9f, -2}, {4.6f, 1.1f, 2.5f}, 45, 7},      // alongside
    {{-2, 2.4f, -7.5f}, {2.5f, 2.8f, -6.5f}, 40},       // the road ahead
    {{-2.3f, 0.7f, 3.2f}, {-2.6f, 0.8f, 0.6f}, 45, 5},  // the wheels at work
};

constexpr float kAhead = 10;  // m from the vehicle to the cinematic camera, which looks back at it

std::shared_ptr<AnimationClip> MakeShots(float size) {  // of the vehicle, 1: as long as that car
    std::vector<AnimationClip::Key<Vector3>> places;
    std::vector<AnimationClip::Key<Quaternion>> views;
    std::vector<AnimationClip::Key<float>> angles;
    const Vector3 middle{0, 0.3f * size, 0};
    float time = 0;
    for (const Shot& shot : kShots) {
        const auto add = [&](Vector3 place) {
            const Vector3 seen{-place.x, place.y, kAhead - place.z};
            places.push_back({time, seen});
            views.push_back({time, Facing(middle + kForward * kAhead - seen)});
            angles.push_back({time, shot.fieldOfView});
        };
        add(shot.from * size);
        time += shot.seconds;
        add(shot.to * size);
    }
    auto clip = std::make_shared<AnimationClip>();
    clip->AddPosition("Pivot", std::move(places));
    clip->AddRotation("Pivot", std::move(views));
    clip->AddNumber("Pivot", std::move(angles),
                    [](SceneObject& pivot, float angle) { pivot.Get<ZELK_FOVForCinematicCamera>()->FOV = angle; });
    return clip;
}

AnimationPlayer& AddCinematicCamera(SceneObject& scene) {
    SceneObject& host = scene.AddChild("Cinematic Camera");
    SceneObject& pivot = host.AddChild("Pivot");
    host.Add<ZELK_CinematicCamera>().pivot = &pivot;
    pivot.Add<ZELK_FOVForCinematicCamera>();
    auto& player = host.Add<AnimationPlayer>();
    player.loop = true;
    return player;
}

// A truck needs more room than a car.
class ShotFitter : public Component {
public:
    Ref<AnimationPlayer> ride;

    void OnEnable() override { ZELK_Events::OnVehicleChangedToVehicle.Add(*this, &ShotFitter::Fit); }
    void OnDisable() override { ZELK_Events::OnVehicleChangedToVehicle.Remove(*this, &ShotFitter::Fit); }

private:
    void Fit(ZELK_CarController* vehicle) {
        if (!vehicle) return;
        constexpr float kUsual = 2.3f, kAway = 17;  // m: half a car's length, and from where a crash shows it
        const float size = ZELK_GetBounds::GetVehicleBounds(vehicle->Host()).Half().z / kUsual;
        if (ride) ride->clip = MakeShots(size);
        // What was hit hides the vehicle from most sides, so it must fit in from where it is seen lengthwise.
        if (auto* const crash = Host().Get<ZELK_CrashCamera>()) crash->shotDistance = kAway * size;
    }
};

}

ZELK_Camera& content::BuildPlayerCamera() {
    SceneObject& host = World::CreateTemplate("Player Camera");
    auto& rig = host.Add<ZELK_Camera>();
    rig.zoomScrollMultiplier = 25;  // half a metre per notch
    rig.maximumScroll = 2;          // m; from nearer, the car would leave the picture
    rig.hoodMotion.enabled = true;
    rig.topCameraDistance = 50;  // m; from 64 on, ZELK_Lod would stop the car's wheels, and then its sound
    rig.minimumOrtSize = 20;
    rig.maximumOrtSize = 39;
    auto& camera = host.AddChild("Pivot").AddChild("Camera").Add<Camera>();
    camera.isMain = true;
    camera.nearPlane = 0.12f;  // fits into the free space that the rig keeps around itself
    camera.farPlane = 2500;
    camera.Host().Add<AudioListener>();
    return rig;
}

void content::AddCameras(SceneObject& scene) {
    RequireContent();
    World::Instantiate(*ZELK_Settings::Instance()->ZELKMainCamera, &scene);
    auto& crash = scene.AddChild("Crash Camera").Add<ZELK_CrashCamera>();
    crash.crashFOV = 30;
    scene.AddChild("Roadside Camera").Add<ZELK_FixedCamera>();
    crash.Host().Add<ShotFitter>().ride = &AddCinematicCamera(scene);
}
