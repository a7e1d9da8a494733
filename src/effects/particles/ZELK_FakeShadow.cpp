/*
 * Draws a soft shadow under a vehicle, bent to the ground, and a spot under each wheel that
 * touches it. A late frame first builds what is missing, then works out a fade from the camera's
 * distance, which DriveBody and DriveSpots multiply by their own. DriveBody casts rays only at
 * intervals and in between reuses the stored ground plane and profile samples; the spots take
 * their contacts from the wheels and need no rays. The visuals live in a shared container, not
 * below the vehicle, so DestroyVisuals removes them one by one.
 */
#include "effects/particles/ZELK_FakeShadow.h"

#include <algorithm>

#include "effects/lights/ZELK_LightConeMath.h"
#include "effects/lights/ZELK_LightCones.h"
#include "effects/particles/ZELK_FakeShadowMath.h"
#include "engine/core/Log.h"
#include "engine/core/Time.h"
#include "engine/math/Rotation.h"
#include "engine/physics/Physics.h"
#include "engine/physics/RigidBody.h"
#include "engine/render/Camera.h"
#include "engine/render/MeshVisual.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/car/ZELK_GetBounds.h"
#include "vehicle/settings/ZELK_Settings.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;
using ProfileSample = ZELK_FakeShadowMath::ProfileSample;

namespace {

constexpr float BodyHoverMeters = 0.005f, SpotHoverMeters = 0.005f;
constexpr float RayStartAboveBottomMeters = 1;
constexpr float kRayBeyondFadeMeters = 1;  // the ground is found before the shadow begins to show on it
constexpr float GroundFadePerSecond = 5, SpotFadePerSecond = 8;
constexpr float kMinStrength = 0.001f;  // that is drawn

// A sample of the profile is the same ground while it is no steeper than this, as a surface and as seen from the vehicle.
constexpr float ProfileMinNormalDot = 0.85f, ProfileMaxSlope = 0.6f, kProfileToleranceMeters = 0.05f;
constexpr float kProfileLeadIntervals = 1.5f, ProfileMaxLeadMeters = 6;  // the samples reach to where the vehicle will be
constexpr float ProfileFlatMeters = 0.002f;

constexpr int kSpotSegments = 16;
constexpr float SpotWidthPerTireWidth = 2.5f, SpotLengthPerRadius = 2;

bool HasDirection(Vector3 v) { return glm::dot(v, v) >= 1e-6f; }

// Where the vehicle points on the ground; one that stands on its nose points with its roof.
Vector3 Heading(const SceneObject& vehicle, Vector3 normal) {
    const Vector3 forward = ProjectOntoPlane(vehicle.Forward(), normal);
    return NormalizedOrZero(HasDirection(forward) ? forward : ProjectOntoPlane(vehicle.Up(), normal));
}

// The normal must have length 1, or the point lands off the plane.
Vector3 DropOnto(Vector3 point, Vector3 planePoint, Vector3 normal) { return point - normal * glm::dot(normal, point - planePoint); }

void Show(MeshVisual& renderer, float strength) {
    static const Property IntensityId{"_Intensity"};
    renderer.SetEnabled(true);
    renderer.overrides.Set(IntensityId, strength);
}

}

void ZELK_FakeShadow::ResetStatics() {
    shared.ResetStatics();
    _spotMesh = nullptr;
}

SceneObject& ZELK_FakeShadow::VehicleTransform() {
    // Looked up again while no car is found; until then the component's own object stands in for
    // the vehicle.
    if (!_car) _car = Host().FindAbove<ZELK_CarController>();
    return _car ? _car->Host() : Host();
}

bool ZELK_FakeShadow::BodyShadowVisible() const { return *_bodyRenderer && (*_bodyRenderer)->Enabled(); }

void ZELK_FakeShadow::OnLateFrame() {
    if (!EnsureBuilt()) return;
    const SceneObject& vehicle = VehicleTransform();
    const Camera* const camera = shared.ResolveCamera();
    if (!camera) return HideAll();
    const float distance = glm::distance(camera->Host().Position(), vehicle.Position());
    if (distance > cullDistanceMeters) return HideAll();

    const float distanceFade = ZELK_LightConeMath::DistanceFade01(distance, fadeStartMeters, cullDistanceMeters);
    DriveBody(vehicle, distanceFade);
    DriveSpots(vehicle, distanceFade);
}

// Building

bool ZELK_FakeShadow::EnsureBuilt() {
    // The body's renderer stands for the whole set. The failures below switch the component off,
    // so their warnings are not repeated frame after frame.
    if (*_bodyRenderer) return true;
    DestroyVisuals();  // what is left when somebody else destroyed the body's shadow

    const std::shared_ptr<Material> material = ResolveMaterial();
    if (!material) return false;
    // Must come before the test of _car below, since this call is what looks the car up.
    const SceneObject& vehicle = VehicleTransform();
    if (!MeasureFootprint(vehicle)) {
        Log::Warning("[ZELK_FakeShadow] No body renderer found on " + vehicle.name +
                     " - shadow disabled. Enable the component again after the body exists.");
        SetEnabled(false);
        return false;
    }
    BuildBody(vehicle, material);
    if (_car) BuildSpots(material);
    // Makes DriveBody cast a ray at once instead of using a plane from before the build.
    _groundValid = false;
    return true;
}

std::shared_ptr<Material> ZELK_FakeShadow::ResolveMaterial() {
    if (shadowMaterial) return shadowMaterial;
    if (const auto settings = ZELK_Settings::Instance(); settings && settings->fakeShadowMaterial) return settings->fakeShadowMaterial;
    if (!_runtimeMaterial) _runtimeMaterial = ZELK_SharedVisuals::NewMaterial("ZELK_FakeShadow (runtime)", ShaderName);
    if (_runtimeMaterial) return _runtimeMaterial;

    Log::Warning(std::string("[ZELK_FakeShadow] Shader '") + ShaderName +
                 "' not found - shadow disabled. Assign shadowMaterial of this component or fakeShadowMaterial of the settings: "
                 "a shader is found by its name only when the program has added it to its assets.");
    SetEnabled(false);
    return nullptr;
}

// Takes width and length from the body but the bottom from the wheels. With the body from 0.3 to
// 1.3 m and the wheels down to 0, the box is centred at 0.65 with a half height of 0.65. Empty
// body bounds make the caller disable the component.
bool ZELK_FakeShadow::MeasureFootprint(const SceneObject& vehicle) {
    const Bounds body = ZELK_GetBounds::GetBodyBounds(vehicle);
    if (body.Empty()) return false;

    const Vector3 center = body.Center(), half = body.Half();
    Bounds wheels;
    if (_car)
        for (const Ref<ZELK_WheelCollider>& wheel : _car->AllWheelColliders())
            if (wheel) wheels.Include(ZELK_GetBounds::GetWheelBounds(vehicle, *wheel));
    const Bounds& lowest = wheels.Empty() ? body : wheels;
    const float bottom = lowest.Center().y - lowest.Half().y, top = std::max(center.y + half.y, bottom);

    _localBottomCentre = {center.x, bottom, center.z};
    _localBoxCentre = {center.x, (bottom + top) / 2, center.z};
    _localBoxExtents = {half.x, (top - bottom) / 2, half.z};
    return true;
}

void ZELK_FakeShadow::BuildBody(const SceneObject& vehicle, const std::shared_ptr<Material>& material) {
    // Softness is added once across, half to either side: 2 * 0.9 m at scale 1 with 0.4 m of
    // softness makes 2.2 m.
    const float width = 2 * _localBoxExtents.x * widthScale + softness, length = 2 * _localBoxExtents.z * lengthScale + softness;
    const ZELK_MeshArrays shape = ZELK_FakeShadowMath::BuildBodyShadow(width, length, softness, cornerRadius, gridSegments);
    _bodyVertices = shape.vertices;
    _bodyGridSide = ZELK_FakeShadowMath::GridSide(gridSegments);
    _bodyHalfLength = length / 2;
    *_bodyRenderer = &shared.NewRenderer("FakeShadow_" + vehicle.name, ZELK_SharedVisuals::NewMesh("ZELK_FakeShadow", shape), material);
}

void ZELK_FakeShadow::BuildSpots(const std::shared_ptr<Material>& material) {
    if (!_spotMesh) _spotMesh = ZELK_SharedVisuals::NewMesh("ZELK_FakeShadowSpot", ZELK_FakeShadowMath::BuildSpot(kSpotSegments));
    for (const Ref<ZELK_WheelCollider>& wheel : _car->AllWheelColliders())
        if (wheel)
            _spots->push_back(
                {.wheel = wheel, .renderer = &shared.NewRenderer("FakeShadowSpot_" + wheel->Host().name, _spotMesh, material)});
}

// The next late frame finds no body renderer and builds anew with the current settings.
void ZELK_FakeShadow::Rebuild() { DestroyVisuals(); }

void ZELK_FakeShadow::DestroyVisuals() {
    ZELK_SharedVisuals::Destroy(*_bodyRenderer);
    for (Spot& spot : *_spots) ZELK_SharedVisuals::Destroy(spot.renderer);
    _spots->clear();
    _bodyBent = false;
    _profileCount = 0;
}

// The body's shadow

Vector3 ZELK_FakeShadow::Bottom(const SceneObject& vehicle) const { return vehicle.Position() + vehicle.Rotation() * _localBottomCentre; }

// Takes the height of the box's centre over the ground plane and subtracts the reach of the box
// towards it. Level, a centre at 0.65 m and a half height of 0.65 give 0; on its side, the half
// width takes the place of the half height. The absolute values pick the lowest corner without
// trying all eight.
float ZELK_FakeShadow::LowestCornerHeight(const SceneObject& vehicle) const {
    const Vector3 center = vehicle.Position() + vehicle.Rotation() * _localBoxCentre;
    return glm::dot(_groundNormal, center - _groundPoint) - glm::dot(_localBoxExtents, glm::abs(vehicle.DirectionToLocal(_groundNormal)));
}

void ZELK_FakeShadow::DriveBody(const SceneObject& vehicle, float distanceFade) {
    // Unscaled time keeps the probes and fades going while the game is slowed or paused. Until
    // ground has been found once, a probe runs each frame.
    if (Time::UnscaledNow() >= _nextGroundRayAt || !_groundValid) {
        _nextGroundRayAt = Time::UnscaledNow() + std::max(groundRaycastIntervalSeconds, 0.0f);
        ProbeGround(vehicle);
    }
    _groundFade = StepTo(_groundFade, _groundFadeTarget, GroundFadePerSecond * Time::UnscaledDelta());
    // Only before the first hit. Once ground has been found, its plane stays after a miss, so the
    // shadow fades out over it instead of vanishing.
    if (!_groundValid) return HideBody();

    heightAboveGround = LowestCornerHeight(vehicle);
    const float heightFade = ZELK_LightConeMath::DistanceFade01(std::max(heightAboveGround, 0.0f), fadeStartHeight, fadeEndHeight);
    currentStrength = strength * distanceFade * _groundFade * heightFade;
    if (currentStrength <= kMinStrength) return HideBody();

    const Vector3 forward = Heading(vehicle, _groundNormal), base = DropOnto(Bottom(vehicle), _groundPoint, _groundNormal);
    MeshVisual& body = **_bodyRenderer;
    body.Host().SetPosition(base + _groundNormal * BodyHoverMeters);
    body.Host().SetRotation(Facing(forward, _groundNormal));
    BendBody(base, forward, _groundNormal);
    Show(body, currentStrength);
}

// Along the vehicle's own down first, which finds the wall that it drives on; then straight down, for one that lies on its side.
void ZELK_FakeShadow::ProbeGround(const SceneObject& vehicle) {
    Hit ground;
    const auto probe = [&](Vector3 up) {
        return ZELK_LightCones::RoadRaycast(Bottom(vehicle) + up * RayStartAboveBottomMeters, -up,
                                            RayStartAboveBottomMeters + fadeEndHeight + kRayBeyondFadeMeters, groundMask, ground);
    };
    const bool found = probe(vehicle.Up()) || probe(kUp);
    _groundFadeTarget = found ? 1 : 0;
    if (!found) return;

    _groundPoint = ground.point;
    _groundNormal = ground.normal;
    // exchange returns the old value, so only the first hit after a build skips the fade; ground
    // found again later fades in.
    if (!std::exchange(_groundValid, true)) _groundFade = 1;
    ProbeProfile(vehicle);
}

void ZELK_FakeShadow::ProbeProfile(const SceneObject& vehicle) {
    _profileCount = 0;
    const Vector3 normal = _groundNormal, forward = Heading(vehicle, normal), base = DropOnto(Bottom(vehicle), _groundPoint, normal);

    float lead = 0;
    if (const RigidBody* body = _car ? _car->Rigid() : nullptr) {
        const float untilNextProbe = Time::scale * std::max(groundRaycastIntervalSeconds, 0.0f);
        // At 20 m/s with probes 0.1 s apart, 1.5 * 0.1 * 20 looks 3 m ahead; in reverse the lead
        // is negative. The vehicle moves in game time while probes run in unscaled time, hence the
        // factor Time::scale.
        lead = Clamp(kProfileLeadIntervals * untilNextProbe * glm::dot(forward, body->Velocity()), -ProfileMaxLeadMeters,
                     ProfileMaxLeadMeters);
    }
    // The lead stretches the range to one side only: with a half length of 2.5 m, a lead of 3 m
    // samples -2.5 to 5.5 m.
    const float from = std::min(lead, 0.0f) - _bodyHalfLength, to = std::max(lead, 0.0f) + _bodyHalfLength;

    for (int i = 0; i < ProfileSamples; ++i) {
        const float along = Mix(from, to, static_cast<float>(i) / (ProfileSamples - 1));
        const Vector3 origin = base + forward * along + normal * RayStartAboveBottomMeters;
        Hit hit;
        if (!ZELK_LightCones::RoadRaycast(origin, -normal, 2 * RayStartAboveBottomMeters, groundMask, hit)) continue;
        const float height = std::abs(glm::dot(normal, hit.point - base));
        // The allowed height grows with the distance: 0.11 m at 0.1 m, 0.35 m at 0.5 m. A step of
        // 0.2 m is thus dropped close to the middle and kept farther out.
        if (glm::dot(normal, hit.normal) < ProfileMinNormalDot || height > std::abs(along) * ProfileMaxSlope + kProfileToleranceMeters)
            continue;
        _profilePoint[_profileCount] = hit.point;
        _profileNormal[_profileCount++] = hit.normal;
    }
}

// The samples stay where they are in the world, so the shadow follows the ground between two probes.
void ZELK_FakeShadow::BendBody(Vector3 basePoint, Vector3 forward, Vector3 normal) {
    std::array<ProfileSample, ProfileSamples> samples;
    auto end = samples.begin();
    bool flat = true;
    for (int i = 0; i < _profileCount; ++i) {
        const float upright = glm::dot(normal, _profileNormal[i]);
        if (upright < ProfileMinNormalDot) continue;
        // A normal that leans back means rising ground: -0.1 along forward and 0.995 upright give
        // a slope of 0.1.
        const Vector3 offset = _profilePoint[i] - basePoint;
        *end = {
            .z = glm::dot(forward, offset), .height = glm::dot(normal, offset), .slope = -glm::dot(forward, _profileNormal[i]) / upright};
        // Flat means within 2 mm over the half length: a slope of 0.001 at 2.5 m is 2.5 mm and so
        // already bends the mesh.
        flat &= std::abs(end->slope) * _bodyHalfLength + std::abs(end->height) <= ProfileFlatMeters;
        // The vehicle may have turned since the probe, so the order of the samples along its
        // heading can have changed.
        std::rotate(std::ranges::upper_bound(samples.begin(), end, end->z, {}, &ProfileSample::z), end, end + 1);  // insertion sort
        ++end;
    }
    // A bent mesh gets one more pass that sets it flat; after that nothing is uploaded on level
    // ground.
    if (flat && !_bodyBent) return;

    // A row takes the z of its first vertex and gets a single height, so the shadow bends only
    // along its length.
    for (auto row = _bodyVertices.begin(); row != _bodyVertices.end(); row += _bodyGridSide) {
        const float height = flat ? 0 : ZELK_FakeShadowMath::ProfileHeight(row->z, {samples.begin(), end});
        for (Vector3& vertex : std::span(row, _bodyGridSide)) vertex.y = height;
    }
    Mesh& mesh = *(*_bodyRenderer)->mesh;
    mesh.SetPositions(_bodyVertices);
    mesh.RecalculateBounds();
    _bodyBent = !flat;
}

// The tyres' spots

void ZELK_FakeShadow::DriveSpots(const SceneObject& vehicle, float distanceFade) {
    visibleSpotCount = 0;
    for (Spot& spot : *_spots) {
        const ZELK_WheelCollider* const wheel = spot.wheel.get();
        // Turning wheelSpots off counts as losing contact, so the spots fade out, on their last
        // contact plane, rather than vanish.
        const bool touches = wheelSpots && wheel && wheel->ActiveAndEnabled() && wheel->IsLive() && wheel->IsGrounded();
        if (touches) {
            spot.point = wheel->ContactPoint();
            spot.normal = wheel->ContactNormal();
            spot.valid = glm::dot(spot.normal, spot.normal) > 0.5f;
        }
        spot.fade = StepTo(spot.fade, touches ? 1 : 0, SpotFadePerSecond * Time::UnscaledDelta());
        if (!spot.renderer) continue;

        const float spotStrength = wheelSpotStrength * distanceFade * spot.fade;
        // PlaceSpot reads the wheel, so one that is gone must stop here.
        if (!wheel || spotStrength <= kMinStrength || !spot.valid) {
            spot.renderer->SetEnabled(false);
            continue;
        }
        PlaceSpot(spot, vehicle);
        Show(*spot.renderer, spotStrength);
        ++visibleSpotCount;
    }
}

void ZELK_FakeShadow::PlaceSpot(const Spot& spot, const SceneObject& vehicle) const {
    const ZELK_WheelCollider& wheel = *spot.wheel;
    Vector3 hub;
    Quaternion pose;
    wheel.GetWheelPose(hub, pose);
    // The axle crossed with the ground normal gives the rolling direction: (1, 0, 0) and (0, 1, 0)
    // make (0, 0, 1). Spin about the axle does not change it. A wheel lying flat has none, and the
    // vehicle's heading steps in.
    const Vector3 rolling = glm::cross(pose * kRight, spot.normal);
    const float size = wheelSpotSize * wheel.Host().WorldScale().y;

    SceneObject& object = spot.renderer->Host();
    object.SetPosition(DropOnto(hub, spot.point, spot.normal) + spot.normal * SpotHoverMeters);
    object.SetRotation(Facing(HasDirection(rolling) ? rolling : Heading(vehicle, spot.normal), spot.normal));
    // At size 1, a tyre 0.2 m wide with a radius of 0.35 m gets the scales 0.5 across and 0.7
    // along.
    object.SetLocalScale({size * SpotWidthPerTireWidth * wheel.width, 1, size * SpotLengthPerRadius * wheel.Radius()});
}

void ZELK_FakeShadow::HideBody() {
    currentStrength = 0;
    if (MeshVisual* body = _bodyRenderer->get()) body->SetEnabled(false);
}

// The fades are not stepped while hidden, so they resume from where they stood.
void ZELK_FakeShadow::HideAll() {
    HideBody();
    for (const Spot& spot : *_spots)
        if (spot.renderer) spot.renderer->SetEnabled(false);
    visibleSpotCount = 0;
}
