#pragma once

#include <array>
#include <memory>
#include <vector>

#include "effects/lights/ZELK_SharedVisuals.h"
#include "engine/core/AtStart.h"
#include "engine/core/Component.h"
#include "engine/core/Layers.h"
#include "engine/core/Transient.h"

class ZELK_CarController;
class ZELK_WheelCollider;

// A contact shadow that needs no shadow map: a soft rectangle on the ground below the body, bent where a ramp begins or ends,
// and a dark spot where each tyre stands. It may sit anywhere in a vehicle; outside one it shades what is below its own object.
class ZELK_FakeShadow : public engine::Component {
public:
    static constexpr const char* ShaderName = "Quorvan Games/ZELK/Fake Shadow";

    float strength = 0.7f;  // 0..1, darkness below the middle of the body

    // Changes of the shape show after Rebuild.
    float widthScale = 1, lengthScale = 1;  // of the body's outline
    float softness = 0.6f;                  // m, width of the edge; half of it lies outside the outline
    float cornerRadius = 0.3f;              // m
    int gridSegments = 24;                  // 2..64

    float fadeStartHeight = 0.3f, fadeEndHeight = 3;    // m of the vehicle above the ground
    engine::LayerMask groundMask = engine::kAllLayers;  // what counts as road
    float groundRaycastIntervalSeconds = 0.1f;          // unscaled; 0: in every frame
    bool wheelSpots = true;
    float wheelSpotStrength = 0.6f;                        // 0..1, on top of the body's shadow
    float wheelSpotSize = 1;                               // 1: as long as the wheel, 2.5 times as wide as the tyre
    float fadeStartMeters = 60, cullDistanceMeters = 100;  // from the camera
    std::shared_ptr<engine::Material> shadowMaterial;      // none: that of the settings, else one of the shader

    void Rebuild();

    bool BodyShadowVisible() const;
    float HeightAboveGround() const { return heightAboveGround; }  // m, of the lowest corner of the vehicle's box
    float CurrentStrength() const { return currentStrength; }      // 0..1, of the body's shadow
    int VisibleSpotCount() const { return visibleSpotCount; }

    void OnLateFrame() override;
    void OnDisable() override { HideAll(); }
    void OnDestroy() override { Rebuild(); }

private:
    static constexpr int ProfileSamples = 5;

    struct Spot {
        engine::Ref<ZELK_WheelCollider> wheel;
        engine::Ref<engine::MeshVisual> renderer;
        engine::Vector3 point, normal = engine::kUp;  // of the last contact, world
        bool valid = false;                           // that normal is usable
        float fade = 0;                               // 0..1
    };

    engine::SceneObject& VehicleTransform();
    bool EnsureBuilt();
    std::shared_ptr<engine::Material> ResolveMaterial();
    bool MeasureFootprint(const engine::SceneObject& vehicle);
    void BuildBody(const engine::SceneObject& vehicle, const std::shared_ptr<engine::Material>& material);
    void BuildSpots(const std::shared_ptr<engine::Material>& material);
    void DestroyVisuals();

    void DriveBody(const engine::SceneObject& vehicle, float distanceFade);
    engine::Vector3 Bottom(const engine::SceneObject& vehicle) const;  // the middle of its box's underside, world
    float LowestCornerHeight(const engine::SceneObject& vehicle) const;
    void ProbeGround(const engine::SceneObject& vehicle);
    void ProbeProfile(const engine::SceneObject& vehicle);
    void BendBody(engine::Vector3 basePoint, engine::Vector3 forward, engine::Vector3 normal);
    void DriveSpots(const engine::SceneObject& vehicle, float distanceFade);
    void PlaceSpot(const Spot& spot, const engine::SceneObject& vehicle) const;
    void HideBody();
    void HideAll();

    static void ResetStatics();
    inline static ZELK_SharedVisuals shared{"ZELK_FakeShadowVisuals"};
    inline static std::shared_ptr<engine::Mesh> _spotMesh;
    inline static const engine::AtStart resetAtStart{&ResetStatics};

    // What it made in the scene does not travel with a copy of the vehicle.
    engine::Transient<engine::Ref<engine::MeshVisual>> _bodyRenderer;  // absent: not built
    engine::Transient<std::vector<Spot>> _spots;
    std::shared_ptr<engine::Material> _runtimeMaterial;

    engine::Ref<ZELK_CarController> _car;
    engine::Vector3 _localBottomCentre, _localBoxCentre, _localBoxExtents;  // m, in the vehicle's frame; down to the tyres' treads
    std::vector<engine::Vector3> _bodyVertices;
    int _bodyGridSide = 0;      // vertices in a row
    float _bodyHalfLength = 0;  // m
    bool _bodyBent = false;

    double _nextGroundRayAt = 0;  // s, unscaled
    bool _groundValid = false;    // a probe has found ground
    engine::Vector3 _groundPoint, _groundNormal = engine::kUp;
    float _groundFadeTarget = 0, _groundFade = 0;                               // 0..1
    std::array<engine::Vector3, ProfileSamples> _profilePoint, _profileNormal;  // the ground along the vehicle, world
    int _profileCount = 0;

    float heightAboveGround = 0, currentStrength = 0;
    int visibleSpotCount = 0;
};
