/*
 * Draws additive beams for the headlamps of a vehicle, driven by OnLateFrame. EnsureBuilt first
 * makes a cone for each headlamp that has a light; then the vehicle has to pass the cull distance,
 * the minimum lamp brightness and the budget shared with other vehicles before cones and pool are
 * shown. Brightness is read from the intensity of the real lights, whether they are enabled or
 * not, so the beams go on working while those lights are switched off. Rebuild throws the visuals
 * away and leaves it to the next late frame to make them again.
 */
#include "effects/lights/ZELK_LightCones.h"

#include <algorithm>
#include <utility>

#include "effects/lights/ZELK_Light.h"
#include "effects/lights/ZELK_LightConeBudget.h"
#include "effects/lights/ZELK_LightConeMath.h"
#include "effects/lights/ZELK_Lights.h"
#include "engine/core/Log.h"
#include "engine/core/World.h"
#include "engine/render/Camera.h"
#include "engine/render/Decal.h"
#include "engine/render/Graphics.h"
#include "engine/render/MeshVisual.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/settings/ZELK_Settings.h"

using namespace engine;

namespace {

constexpr const char* SoftFadeKeyword = "_SOFTFADE_ON";
constexpr float kMinReferenceIntensity = 0.001f;
constexpr float kMinCameraDistance = 0.001f;  // m that still give a direction

bool IsHeadlamp(const ZELK_Light& lamp) {
    return lamp.lightType == ZELK_Light::LightType::Headlight_LowBeam || lamp.lightType == ZELK_Light::LightType::Headlight_HighBeam;
}

}

ZELK_LightCones* ZELK_LightCones::GetOrCreate(ZELK_CarController* car) {
    if (!car) return nullptr;
    ZELK_Lights* const lights = car->Lights();
    // Searched from the most direct place outwards: what ZELK_Lights or the car's own object
    // holds, then the car's children. Only if both fail is a new child made, below the lights'
    // object where there is one.
    ZELK_LightCones* cones = lights ? lights->LightCones() : car->Host().Get<ZELK_LightCones>();
    if (!cones) cones = FindOnChildren(car->Host(), *car);
    if (!cones) cones = &(lights ? lights->Host() : car->Host()).AddChild("ZELK_LightCones").Add<ZELK_LightCones>();
    return cones;
}

ZELK_LightCones* ZELK_LightCones::FindOnChildren(const SceneObject& parent, const ZELK_CarController& car) {
    for (const SceneObject* child : parent.Children())
        if (auto* cones = child->Get<ZELK_LightCones>(); cones && cones->BelongsTo(car)) return cones;
    return nullptr;
}

// Keeps a vehicle from taking over the beams of another one that hangs below it.
bool ZELK_LightCones::BelongsTo(const ZELK_CarController& car) const { return Host().FindAbove<ZELK_CarController>() == &car; }

SceneObject& ZELK_LightCones::VehicleTransform() {
    // Looked up until a vehicle is found and kept from then on.
    if (!_car) _car = Host().FindAbove<ZELK_CarController>();
    return _car ? _car->Host() : Host();
}

float ZELK_LightCones::Cone::Brightness() const {
    // The lamp's present full intensity comes first, the one noted at the build serves once the
    // lamp is gone. A light at 1 of a full 2 gives 0.5. The minimum below avoids a division by
    // zero.
    const float reference = zelkLight ? zelkLight->intensity : referenceIntensity;
    return light ? Clamp01(light->intensity / std::max(kMinReferenceIntensity, reference)) : 0;
}

float ZELK_LightCones::BrightestLamp() const {
    float brightest = 0;
    for (const Cone& cone : *_cones) brightest = std::max(brightest, cone.Brightness());
    return brightest;
}

int ZELK_LightCones::ActiveConeCount() const {
    return static_cast<int>(std::ranges::count_if(*_cones, [](const Cone& cone) { return cone.renderer && cone.renderer->Enabled(); }));
}

void ZELK_LightCones::OnLateFrame() {
    if (!EnsureBuilt()) return;
    const Camera* const camera = cameraOverride ? cameraOverride.get() : shared.ResolveCamera();
    if (!camera) return HideAll();

    const Vector3 cameraPosition = camera->Host().Position();
    const float distance = glm::distance(cameraPosition, VehicleTransform().Position());
    // Returns before the report, so a vehicle that is too far away or unlit takes no place in the
    // budget.
    if (distance > cullDistanceMeters || BrightestLamp() <= minLampIntensity) return HideAll();

    // The cutoff is that of the last frame, and so is the distance that it is held against: else all would vanish when all recede.
    ZELK_LightConeBudget::Report(distance);
    // The comparison is strict, so the vehicle that sets the cutoff still draws, and so do others
    // at the same distance.
    if (std::exchange(_reportedDistance, distance) > ZELK_LightConeBudget::CutoffDistance()) return HideAll();

    const float distanceFade = ZELK_LightConeMath::DistanceFade01(distance, fadeStartMeters, cullDistanceMeters);
    DriveCones(cameraPosition, distanceFade);
    DrivePool(distanceFade);
}

void ZELK_LightCones::DriveCones(Vector3 cameraPosition, float distanceFade) {
    for (const Cone& cone : *_cones) {
        if (!cone.renderer || !cone.light || !cone.zelkLight) continue;
        SceneObject& beam = cone.renderer->Host();
        // The pose has to be set before the viewing angle is worked out, which reads the beam's
        // position and direction.
        beam.SetPosition(cone.zelkLight->Host().Position());
        beam.SetRotation(cone.zelkLight->Host().Rotation());

        const float lamp = cone.Brightness();
        if (lamp <= minLampIntensity) {
            cone.renderer->SetEnabled(false);
            continue;
        }
        const Vector3 toCamera = cameraPosition - beam.Position();
        const float distance = glm::length(toCamera);
        // The cosine of the angle between beam and camera: 1 head-on, 0 from the side, negative
        // from behind. A camera almost at the lamp has no usable direction and counts as seen from
        // the side.
        const float headOn = distance > kMinCameraDistance ? glm::dot(beam.Forward(), toCamera) / distance : 0;
        // Head-on with a frontFade of 0.5, a full lamp, a coneIntensity of 0.1 and no distance
        // fade, this is 0.5 * 1 * 0.1 * 1 = 0.05.
        Show(*cone.renderer, ZELK_LightConeMath::FrontFade01(headOn, frontFade) * lamp * coneIntensity * distanceFade, edgeSoftness);
    }
}

void ZELK_LightCones::Show(MeshVisual& renderer, float intensity, float softness) const {
    static const Property kTint{"_TintColor"}, kIntensity{"_Intensity"}, kEdgeSoftness{"_EdgeSoftness"}, kInvFade{"_InvFade"};
    renderer.SetEnabled(true);
    // The cones share one material, so what differs between them is written to the overrides of
    // each renderer.
    renderer.overrides.Set(kTint, coneTint);
    renderer.overrides.Set(kIntensity, intensity);
    renderer.overrides.Set(kEdgeSoftness, softness);
    renderer.overrides.Set(kInvFade, softFadeFactor);
}

void ZELK_LightCones::HideAll() {
    for (const Cone& cone : *_cones)
        if (cone.renderer) cone.renderer->SetEnabled(false);
    HidePoolPresenters();
}

bool ZELK_LightCones::EnsureBuilt() {
    // The first renderer speaks for all: if it is gone, everything is built anew. The list may be
    // empty although built, when no headlamp has a light, and front() must not be called then.
    if (*_built && !_cones->empty() && !_cones->front().renderer) Rebuild();
    if (*_built) return true;

    const SceneObject& vehicle = VehicleTransform();
    // A failure here or at the material leaves _built false, so the next frame tries again.
    if (!vehicle.FindBelow<ZELK_Light>(Inactive::Include)) return false;
    const std::shared_ptr<Material> material = ResolveConeMaterial();
    if (!material) return false;

    const std::shared_ptr<Mesh> mesh = ZELK_SharedVisuals::NewMesh(
        "ZELK_LightCone",
        ZELK_LightConeMath::BuildCone(coneLength, coneStartRadius, coneEndRadius, radialSegments, lengthSegments, falloffPower));
    const auto addCone = [&](ZELK_Light& lamp) {
        Light* const light = lamp.LightSource();
        if (!light || !IsHeadlamp(lamp)) return;
        _cones->push_back({.zelkLight = &lamp,
                           .light = light,
                           .renderer = &shared.NewRenderer("LightCone", mesh, material),
                           .referenceIntensity = std::max(kMinReferenceIntensity, lamp.intensity),
                           .realLightWasEnabled = light->Enabled()});
    };
    vehicle.Each<ZELK_Light>(addCone, Inactive::Include);

    *_built = true;
    // Has to follow _built, without which it returns at once, and the cones, which noted whether
    // each light was enabled before this turns it off.
    TrimRealHeadlights();
    Graphics::globals.Set(SoftFadeKeyword, 0.0f);  // cameras keep no depth texture to fade by
    return true;
}

// The component's own material wins over that of the settings, and one made from the shader comes
// last. If making it fails, each call tries again, but the warning comes only once.
std::shared_ptr<Material> ZELK_LightCones::ResolveConeMaterial() {
    if (coneMaterial) return coneMaterial;
    if (const auto settings = ZELK_Settings::Instance(); settings && settings->lightConeMaterial) return settings->lightConeMaterial;
    if (!*_runtimeMaterial) *_runtimeMaterial = ZELK_SharedVisuals::NewMaterial("ZELK_LightCone (runtime)", ShaderName);

    if (!*_runtimeMaterial && !std::exchange(_warnedOfShader, true))
        Log::Warning(std::string("[ZELK_LightCones] Shader '") + ShaderName +
                     "' not found - beams disabled. A shader is found by its name only when the program has added it to its assets. "
                     "Assign coneMaterial of this component or lightConeMaterial of the settings.");
    return *_runtimeMaterial;
}

void ZELK_LightCones::Rebuild() {
    // Must come before the list is cleared, since the cones hold the lights to be switched back
    // on.
    RestoreRealHeadlights();
    for (Cone& cone : *_cones) ZELK_SharedVisuals::Destroy(cone.renderer);
    _cones->clear();
    ZELK_SharedVisuals::Destroy(*_poolRenderer);
    // Marks the old road position as stale, and makes EnsureBuilt start over.
    _poolPosValid = *_built = false;
}

void ZELK_LightCones::SetRealHeadlightsDisabled(bool disable) {
    disableRealHeadlights = disable;
    if (disable) TrimRealHeadlights();
    else RestoreRealHeadlights();
}

void ZELK_LightCones::TrimRealHeadlights() {
    // Does nothing before the build, as there are no cones to name the lights; EnsureBuilt calls
    // it again at its end.
    if (!disableRealHeadlights || _realLightsTrimmed || !*_built) return;
    for (const Cone& cone : *_cones)
        if (cone.light) cone.light->SetEnabled(false);
    _realLightsTrimmed = true;
}

void ZELK_LightCones::RestoreRealHeadlights() {
    // Resets the flag as it tests it, so repeated calls, as from OnDisable and then OnDestroy, do
    // nothing more. Lights that were already off at the build stay off.
    if (!std::exchange(_realLightsTrimmed, false)) return;
    for (const Cone& cone : *_cones)
        if (cone.light && cone.realLightWasEnabled) cone.light->SetEnabled(true);
}

// For a component that is enabled again with its cones still in place, as EnsureBuilt then returns
// early and does not trim.
void ZELK_LightCones::OnEnable() { TrimRealHeadlights(); }

void ZELK_LightCones::OnDisable() {
    HideAll();
    // Otherwise the vehicle would be left with neither beams nor real headlights.
    RestoreRealHeadlights();
}

void ZELK_LightCones::OnDestroy() {
    Rebuild();
    // Rebuild leaves the decal alone, so its object is destroyed here.
    if (*_decal) World::Destroy(&(*_decal)->Host());
}
