#pragma once

#include <memory>
#include <vector>

#include "effects/lights/ZELK_SharedVisuals.h"
#include "engine/core/AtStart.h"
#include "engine/core/Layers.h"
#include "engine/core/Transient.h"
#include "vehicle/base/ZELK_GenericComponent.h"

namespace engine {
class Decal;
class Light;
struct Hit;
}

class ZELK_CarController;
class ZELK_Light;

// Headlights that show without real light: an additive cone for each headlamp of a vehicle, and a pool of light on the road ahead.
class ZELK_LightCones : public ZELK_GenericComponent {
public:
    enum class GroundMode { Quad, Decal, Auto };  // the last two: a decal if there is a template for it, else the flat mesh

    static constexpr const char* ShaderName = "Quorvan Games/ZELK/Light Cone";
    static constexpr const char* DecalShaderName = "Quorvan Games/ZELK/Light Splash Decal";

    // Changes of a shape show after Rebuild, all others in the next frame.
    float coneLength = 14;                                // m
    float coneStartRadius = 0.12f, coneEndRadius = 2.2f;  // m
    int radialSegments = 16, lengthSegments = 3;
    float falloffPower = 1.6f;                   // of the fade along a beam
    engine::Color coneTint{1, 0.96f, 0.85f, 1};  // of the pool, too
    float coneIntensity = 0.1f;
    float edgeSoftness = 5;    // fade towards the silhouette, 0: none
    float frontFade = 0.5f;    // 0..1, brightness of a beam that is seen head-on
    float softFadeFactor = 1;  // for shaders that fade where a beam meets something solid

    bool groundPoolEnabled = true;
    float poolWidth = 8, poolLength = 17;  // m
    float poolForwardOffset = 10;          // m from the vehicle to its middle
    float poolIntensity = 0.2f;
    float poolFalloffPower = 1.5f;  // of the fade from its middle to its rim
    int poolGridSegments = 24;
    engine::LayerMask groundMask = engine::kAllLayers;  // what counts as road
    float groundRaycastIntervalSeconds = 0.1f;          // unscaled; 0: in every frame
    GroundMode groundMode = GroundMode::Auto;

    float fadeStartMeters = 45, cullDistanceMeters = 70;  // from the camera
    float minLampIntensity = 0.05f;                       // 0..1 of a lamp's full brightness, up to which nothing shows
    bool disableRealHeadlights = false;                   // the beams stand in for the lamps' lights

    // None: that of the settings; for beams and flat pool at last one of the beam shader.
    std::shared_ptr<engine::Material> coneMaterial, poolMaterial, decalMaterialTemplate;
    engine::Ref<engine::Camera> cameraOverride;  // none: the scene's

    static ZELK_LightCones* GetOrCreate(ZELK_CarController* car);  // null for no vehicle
    static ZELK_LightCones* FindOnChildren(const engine::SceneObject& parent, const ZELK_CarController& car);
    bool BelongsTo(const ZELK_CarController& car) const;

    // The nearest hit of something fixed: vehicles and loose things are no road.
    static bool RoadRaycast(engine::Vector3 origin, engine::Vector3 direction, float length, engine::LayerMask layers, engine::Hit& hit);

    void SetRealHeadlightsDisabled(bool disable);
    virtual void Rebuild();

    bool IsBuilt() const { return *_built; }
    int ConeCount() const { return static_cast<int>(_cones->size()); }
    int ActiveConeCount() const;
    float BrightestLamp() const;  // 0..1
    bool UsingDecalPool() const { return _decalMode; }
    bool GroundPoolVisible() const;
    bool RealHeadlightsTrimmed() const { return _realLightsTrimmed; }
    engine::SceneObject& VehicleTransform();  // its own object without a vehicle

    void OnEnable() override;
    void OnLateFrame() override;
    void OnDisable() override;
    void OnDestroy() override;

protected:
    virtual bool EnsureBuilt();
    virtual void EnsurePool();
    virtual void DrivePool(float distanceFade);
    virtual void HidePoolPresenters();
    virtual void HideAll();

private:
    struct Cone {
        engine::Ref<ZELK_Light> zelkLight;
        engine::Ref<engine::Light> light;
        engine::Ref<engine::MeshVisual> renderer;
        float referenceIntensity = 1;  // of the lamp when the beam was built
        bool realLightWasEnabled = true;

        float Brightness() const;  // 0..1
    };

    std::shared_ptr<engine::Material> ResolveConeMaterial();
    void DriveCones(engine::Vector3 cameraPosition, float distanceFade);
    void Show(engine::MeshVisual& renderer, float intensity, float softness) const;
    void TrimRealHeadlights();
    void RestoreRealHeadlights();

    std::shared_ptr<engine::Material> DecalTemplate() const;
    void EnsureDecal();
    void DriveQuad(float lamp, float distanceFade);
    void DriveDecal(float lamp, float distanceFade);
    void UpdateGroundPose();
    void ProbeRoad(const engine::SceneObject& vehicle);

    static void ResetStatics() { shared.ResetStatics(); }
    inline static ZELK_SharedVisuals shared{"ZELK_LightConeVisuals"};
    inline static const engine::AtStart resetAtStart{&ResetStatics};

    // What it made in the scene does not travel with a copy of the vehicle.
    engine::Transient<bool> _built;
    engine::Transient<std::vector<Cone>> _cones;
    engine::Transient<engine::Ref<engine::MeshVisual>> _poolRenderer;
    engine::Transient<engine::Ref<engine::Decal>> _decal;
    engine::Transient<std::shared_ptr<engine::Material>> _runtimeMaterial, _runtimePoolMaterial, _runtimeDecalMaterial;

    engine::Ref<ZELK_CarController> _car;
    bool _warnedOfShader = false;
    bool _realLightsTrimmed = false;
    bool _decalMode = false;
    float _reportedDistance = 0;  // m, to the budget in the last frame

    engine::Vector3 _poolPos;  // m, world
    engine::Quaternion _poolRot;
    bool _poolPosValid = false;                                 // a probe has found the road
    double _nextGroundRayAt = 0;                                // s, unscaled
    engine::Vector3 _groundPoint, _groundNormal = engine::kUp;  // the plane in which the pool lies
    float _surfaceFadeTarget = 1, _surfaceFade = 1;             // 0..1, how well the road ahead fits that plane
};
