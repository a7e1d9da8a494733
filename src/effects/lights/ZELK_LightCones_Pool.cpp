// The pool of light ahead of a vehicle. It is flat, so it fades wherever the road is not: at kerbs, ramps and walls.

#include <array>

#include "effects/lights/ZELK_LightConeMath.h"
#include "effects/lights/ZELK_LightCones.h"
#include "engine/core/Time.h"
#include "engine/math/Rotation.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/render/Decal.h"
#include "engine/render/MeshVisual.h"
#include "engine/render/Texture.h"
#include "vehicle/settings/ZELK_Settings.h"

using namespace engine;

namespace {

// Lifts the pool off the road along its normal; a quad lying exactly in the surface would flicker
// against it.
constexpr float GroundHoverMeters = 0.05f;
// Measured along the normal under the vehicle: a ray starts 2 m above that plane and ends 10 m
// below it.
constexpr float GroundRayUpMeters = 2, GroundRayLengthMeters = 12;        // of the rays on the road ahead
constexpr float kCarGroundRayUpMeters = 1, CarGroundRayLengthMeters = 3;  // above and below the vehicle's origin
constexpr float ForwardProbeHeightMeters = 0.6f;
constexpr float SurfaceAgreeFullDot = 0.985f, SurfaceAgreeNoneDot = 0.866f;  // 10 and 30 degrees
constexpr float SurfaceFadePerSecond = 5;
constexpr float kMinFade = 0.001f;  // that is drawn

constexpr int DecalTintTextureSize = 128;
constexpr float DecalHoverMeters = 3, DecalDepthMeters = 6;

// The bounds are cosines, so the lower one, at 30 degrees, comes first. Both normals must have
// unit length.
float Agreement(Vector3 normal, Vector3 other) { return Fraction(SurfaceAgreeNoneDot, SurfaceAgreeFullDot, glm::dot(normal, other)); }

// A direction almost square to the plane leaves a projection too short to normalize, so below
// 0.001 the caller's substitute is returned as it is.
Vector3 DirectionOnPlane(Vector3 direction, Vector3 normal, Vector3 whenSquareToIt) {
    const Vector3 projected = ProjectOntoPlane(direction, normal);
    return glm::length(projected) < 0.001f ? whenSquareToIt : glm::normalize(projected);
}

std::shared_ptr<Texture> TintTexture(Color tint, float falloffPower) {
    constexpr float kHalf = DecalTintTextureSize / 2.0f;
    std::vector<Color> pixels;
    for (int row = 0; row < DecalTintTextureSize; ++row)
        for (int column = 0; column < DecalTintTextureSize; ++column) {
            // Samples the middle of each pixel. Radius 1 is reached at the middle of an edge, and
            // a corner lies at about 1.4, so the falloff is also asked beyond 1.
            const float radius = glm::length(Vector2(column, row) + 0.5f - kHalf) / kHalf;
            const Color color{Vector3(tint), ZELK_LightConeMath::PoolFalloff(radius, falloffPower)};
            // Rounds down to steps of 1/255 after clamping: 0.5 becomes 127.5, then 127/255.
            pixels.push_back(glm::floor(glm::clamp(color, 0.0f, 1.0f) * 255.0f) / 255.0f);
        }
    return Texture::FromPixels(DecalTintTextureSize, DecalTintTextureSize, pixels, Texture::Wrap::Clamp, Texture::Filter::Linear, false);
}

}

bool ZELK_LightCones::RoadRaycast(Vector3 origin, Vector3 direction, float length, LayerMask layers, Hit& hit) {
    // One buffer of 16 hits serves every call, so the chosen hit is copied out before the next ray
    // overwrites it.
    static std::array<Hit, 16> RoadHits;
    const int count = Physics::RayCastAll({origin, direction}, length, layers, RoadHits);
    const auto end = RoadHits.begin() + count;
    // Colliders with a body are passed over, so that vehicles and loose objects do not count as
    // road.
    const auto road = std::find_if(RoadHits.begin(), end, [](const Hit& found) { return !found.collider->Body(); });
    hit = road != end ? *road : Hit{};
    return road != end;
}

bool ZELK_LightCones::GroundPoolVisible() const {
    if (_decalMode) return *_decal && (*_decal)->Host().Active();
    return *_poolRenderer && (*_poolRenderer)->Enabled();
}

// Either presenter may not have been made yet, so each is checked by itself.
void ZELK_LightCones::HidePoolPresenters() {
    if (MeshVisual* quad = _poolRenderer->get()) quad->SetEnabled(false);
    if (const Decal* decal = _decal->get()) decal->Host().SetActive(false);
}

void ZELK_LightCones::DrivePool(float distanceFade) {
    if (!groundPoolEnabled) return HidePoolPresenters();
    // Without a decal material the quad is used, whatever mode was asked for. DriveDecal relies on
    // this, since EnsureDecal dereferences the template.
    const bool decalMode = groundMode != GroundMode::Quad && DecalTemplate();
    // The exchange stores the new mode and yields the old one. Hiding both on a change keeps the
    // former presenter from staying lit beside the new one.
    if (std::exchange(_decalMode, decalMode) != decalMode) HidePoolPresenters();

    if (_decalMode) DriveDecal(BrightestLamp(), distanceFade);
    else DriveQuad(BrightestLamp(), distanceFade);
}

void ZELK_LightCones::DriveQuad(float lamp, float distanceFade) {
    EnsurePool();
    MeshVisual* const quad = _poolRenderer->get();
    // Dark lamps leave here, before any ray is cast.
    if (!quad || lamp <= minLampIntensity) return HidePoolPresenters();

    UpdateGroundPose();
    if (!_poolPosValid || _surfaceFade <= kMinFade) return HidePoolPresenters();
    quad->Host().SetPosition(_poolPos);
    quad->Host().SetRotation(_poolRot);
    Show(*quad, _surfaceFade * distanceFade * lamp * poolIntensity, 0);
}

// Builds the quad once. While it exists, a changed width, length or falloff does not reach its
// mesh, whereas DriveDecal sets the decal's size anew in each call.
void ZELK_LightCones::EnsurePool() {
    if (!groundPoolEnabled || *_poolRenderer) return;
    std::shared_ptr<Material> material = poolMaterial;
    // The lamp's own material comes first, then the one from the settings, and last a runtime
    // material made from the shader.
    if (const auto settings = ZELK_Settings::Instance(); !material && settings) material = settings->lightPoolMaterial;
    if (!material && !*_runtimePoolMaterial) {
        *_runtimePoolMaterial = ZELK_SharedVisuals::NewMaterial("ZELK_LightPool (runtime)", ShaderName);
        // Without the shader there is no quad; DriveQuad then hides the pool, and the next call
        // tries again.
        if (!*_runtimePoolMaterial) return;
        (*_runtimePoolMaterial)->Set("_EdgeSoftness", 0.0f);
    }
    const ZELK_MeshArrays shape = ZELK_LightConeMath::BuildPool(poolWidth, poolLength, poolGridSegments, poolFalloffPower);
    *_poolRenderer =
        &shared.NewRenderer("LightPool", ZELK_SharedVisuals::NewMesh("ZELK_LightPool", shape), material ? material : *_runtimePoolMaterial);
}

std::shared_ptr<Material> ZELK_LightCones::DecalTemplate() const {
    if (decalMaterialTemplate) return decalMaterialTemplate;
    const auto settings = ZELK_Settings::Instance();
    return settings ? settings->lightPoolDecalMaterial : nullptr;
}

void ZELK_LightCones::DriveDecal(float lamp, float distanceFade) {
    static const Property kIntensity{"_Intensity"};
    UpdateGroundPose();
    EnsureDecal();
    Decal& decal = **_decal;
    // The decal exists by now even if the lamps are dark, so its object is switched here instead
    // of being left unmade.
    decal.Host().SetActive(lamp > minLampIntensity && _poolPosValid);
    if (!decal.Host().Active()) return;

    decal.Host().SetPosition(_poolPos + kUp * DecalHoverMeters);
    // Looks straight down in world space and turns only with the vehicle, so the slope in _poolRot
    // is not used here.
    decal.Host().SetRotation(Facing(-kUp, VehicleTransform().Forward()));
    decal.size = {poolWidth, poolLength, DecalDepthMeters};

    // A decal fades only up to 1; the shader carries the rest.
    const float brightness = poolIntensity * lamp * _surfaceFade * distanceFade;
    // A brightness of 2.5 gives fade 1 and intensity 2.5; 0.4 gives fade 0.4 and intensity 1. The
    // product is the brightness either way.
    decal.fade = Clamp01(brightness);
    decal.material->Set(kIntensity, std::max(1.0f, brightness));
}

void ZELK_LightCones::EnsureDecal() {
    if (*_decal) return;
    std::shared_ptr<Material>& material = *_runtimeDecalMaterial;
    if (!material) {
        // Works on a copy, so that the texture set below does not end up in the template. Tint and
        // falloff are baked in at this moment.
        material = std::make_shared<Material>(*DecalTemplate());
        material->name = "ZELK_LightPoolDecal (runtime)";
        material->Set("Base_Map", TintTexture(coneTint, poolFalloffPower));
    }
    auto& decal = shared.VisualsContainer().AddChild("LightPoolDecal").Add<Decal>();
    decal.material = material;
    *_decal = &decal;
}

void ZELK_LightCones::UpdateGroundPose() {
    const SceneObject& vehicle = VehicleTransform();
    // Rays are cast only at intervals, but in every call until the road has been found once. Fade
    // and pose below are still brought up to date each time.
    if (Time::UnscaledNow() >= _nextGroundRayAt || !_poolPosValid) {
        _nextGroundRayAt = Time::UnscaledNow() + std::max(0.0f, groundRaycastIntervalSeconds);
        ProbeRoad(vehicle);
    }
    // At 5 per second a full change takes 0.2 s, which hides the jumps between two probes.
    _surfaceFade = StepTo(_surfaceFade, _surfaceFadeTarget, SurfaceFadePerSecond * Time::UnscaledDelta());
    if (!_poolPosValid) return;

    const Vector3 forward = vehicle.Forward(), middle = vehicle.Position() + forward * poolForwardOffset;
    // Drops the point ahead of the vehicle onto the last plane found, so the pool glides along
    // with the vehicle between probes.
    _poolPos = _groundPoint + ProjectOntoPlane(middle - _groundPoint, _groundNormal) + _groundNormal * GroundHoverMeters;
    _poolRot = Facing(DirectionOnPlane(forward, _groundNormal, forward), _groundNormal);
}

void ZELK_LightCones::ProbeRoad(const SceneObject& vehicle) {
    Hit below;
    const Vector3 up = vehicle.Up();
    // Starts 1 m above the origin and is 4 m long, so it ends 3 m below.
    if (!RoadRaycast(vehicle.Position() + up * kCarGroundRayUpMeters, -up, kCarGroundRayUpMeters + CarGroundRayLengthMeters, groundMask,
                     below)) {
        // Only the target changes. The last point and normal stay valid, so the pool fades out on
        // the old plane instead of vanishing.
        _surfaceFadeTarget = 0;
        return;
    }
    const Vector3 normal = below.normal, forward = DirectionOnPlane(vehicle.Forward(), normal, {});
    const auto roadAhead = [&](float distance, Hit& hit) {
        return RoadRaycast(below.point + forward * distance + normal * GroundRayUpMeters, -normal, GroundRayLengthMeters, groundMask, hit);
    };

    // The pool lies on the road at its middle, unless that is another surface than the vehicle's.
    Hit middle;
    const bool foundMiddle = roadAhead(poolForwardOffset, middle);
    // A middle tilted more than 30 degrees from the vehicle's ground is rejected, and the plane
    // under the vehicle is used instead.
    const Hit& ground = foundMiddle && glm::dot(normal, middle.normal) >= SurfaceAgreeNoneDot ? middle : below;
    _groundPoint = ground.point;
    _groundNormal = ground.normal;
    _poolPosValid = true;

    // A ray that finds no road does not dim the pool; only a differing normal does.
    float fade = foundMiddle ? Agreement(normal, middle.normal) : 1;
    const float reach = poolForwardOffset + poolLength / 2;
    if (Hit farEnd; roadAhead(reach, farEnd)) fade = std::min(fade, Agreement(normal, farEnd.normal));
    // Runs parallel to the road at 0.6 m, above low kerbs. With an offset of 6 and a length of 8,
    // the reach is 10 m, and a wall dims the pool between 10 m and 3 m.
    if (Hit wall; RoadRaycast(below.point + normal * ForwardProbeHeightMeters, forward, reach, groundMask, wall))
        fade = std::min(fade, Fraction(poolForwardOffset / 2, reach, wall.distance));
    // The worst of the three tests decides, as they are joined by their minimum.
    _surfaceFadeTarget = fade;
}
