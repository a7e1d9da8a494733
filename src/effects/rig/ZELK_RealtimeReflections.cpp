/*
 * Renders the surroundings of the active vehicle into a reflection probe that is moved along with
 * it. Each late frame first decides whether there is a vehicle to reflect: if not, the probe is
 * released, otherwise it is made when needed and captures again once the last capture is done and
 * the interval is over. Settings are read anew at each capture, so changes take effect with the
 * next one.
 */
#include "effects/rig/ZELK_RealtimeReflections.h"

#include <bit>

#include "engine/core/Log.h"
#include "engine/core/Time.h"
#include "engine/core/World.h"
#include "engine/render/Graphics.h"
#include "engine/render/Probe.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/settings/ZELK_Settings.h"

using namespace engine;

namespace {

constexpr float kHeight = 1;                           // m above the vehicle's origin
constexpr float kBox = 30;                             // m
constexpr float kNearPlane = 0.3f, kMinFarPlane = 10;  // m
constexpr float kMinInterval = 0.05f;                  // s
constexpr int kMinResolution = 64, kMaxResolution = 512;

// Of two that are equally near, the larger.
int NearestPowerOfTwo(int value) {
    // 300 lies 44 above 256 and 212 below 512, so it gives 256; 384 is a tie and gives 512. The
    // value must be positive, which the clamp in Capture ensures.
    const auto lower = static_cast<int>(std::bit_floor(static_cast<unsigned>(value)));
    return value - lower < 2 * lower - value ? lower : 2 * lower;
}

}

const char* ZELK_RealtimeReflections::ConfigurationWarning() {
    if (Graphics::Qualities()[Graphics::QualityIndex()].probes) return nullptr;
    return "ZELK realtime reflections require Realtime Reflection Probes. Enable the option in Project Settings > Quality for the "
           "active quality level.";
}

void ZELK_RealtimeReflections::OnCreate() {
    sceneManager = Host().Get<ZELK_SceneManager>();
    const ZELK_Settings& settings = ZELKSettings();
    const std::string_view names[]{settings.ZELKLayer, settings.ZELKWheelColliderLayer, settings.ZELKDetachablePartLayer, "UI",
                                   "Ignore Raycast"};
    // A layer that is not found has a negative index and is skipped, as it can't be shifted by.
    for (const std::string_view name : names)
        if (const int layer = Layers::Find(name); layer >= 0) excludedLayers |= LayerMask{1} << layer;
}

void ZELK_RealtimeReflections::OnLateFrame() {
    ZELK_CarController* const player = PlayerToReflect();
    if (!player) return ReleaseProbe();
    if (!probe) CreateProbe();

    // A capture may take several frames. Until it is done no other starts, not even for a new
    // vehicle.
    if (renderId >= 0 && !probe->Done(renderId)) return;
    if (lastPlayer != player || Time::UnscaledNow() >= nextCapture) Capture(*player);
}

ZELK_CarController* ZELK_RealtimeReflections::PlayerToReflect() {
    const bool wanted = sceneManager && sceneManager->ActiveAndEnabled() && ZELKSettings().realtimeReflections;
    const char* const warning = wanted ? ConfigurationWarning() : nullptr;
    // Logged once for as long as the obstacle lasts. Turning the reflections off and on again
    // brings the warning back.
    if (warning && !warned) Log::Warning(warning);
    warned = warning != nullptr;
    if (!wanted || warning) return nullptr;

    ZELK_CarController* const player = sceneManager->activePlayerVehicle.get();
    return player && player->ActiveAndEnabled() ? player : nullptr;
}

void ZELK_RealtimeReflections::Capture(ZELK_CarController& player) {
    const ZELK_Settings& settings = ZELKSettings();
    lastPlayer = &player;
    probe->Host().SetPosition(player.Host().Position() + kUp * kHeight);
    probe->Host().SetRotation({});
    probe->resolution = NearestPowerOfTwo(std::clamp(settings.reflectionResolution, kMinResolution, kMaxResolution));
    probe->layers = settings.reflectionCullingMask & ~excludedLayers;
    probe->farPlane = std::max(kMinFarPlane, settings.reflectionRenderDistance);
    probe->slicing = settings.reflectionTimeSlicing;
    renderId = probe->Capture();
    // Counted from the start of a capture. The lower bound turns an interval of 0 into 0.05 s, at
    // most 20 captures a second.
    nextCapture = Time::UnscaledNow() + std::max(kMinInterval, settings.reflectionUpdateInterval);
}

void ZELK_RealtimeReflections::CreateProbe() {
    probe = &Host().AddChild("ZELK Player Reflection Probe").Add<Probe>();
    probe->box = Vector3(kBox);
    probe->nearPlane = kNearPlane;
    // With no capture to wait for and a due time of 0, a new probe captures in the same frame.
    renderId = -1;
    nextCapture = 0;
}

// Runs in every frame without a vehicle to reflect and on disabling, so it must bear a probe that
// is already gone.
void ZELK_RealtimeReflections::ReleaseProbe() {
    if (probe) {
        probe->Host().SetActive(false);
        World::Destroy(&probe->Host());
    }
    probe = nullptr;
    lastPlayer = nullptr;
    renderId = -1;
}
