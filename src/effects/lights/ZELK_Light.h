#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/core/Transient.h"
#include "engine/render/Light.h"
#include "engine/render/Properties.h"
#include "vehicle/base/ZELK_Component.h"

namespace engine {
class Camera;
class Flare;
class Material;
class Visual;
}

class ZELK_Lights;

// A lamp: fades the light on its object, the glow of its lenses and its flare to what the vehicle's ZELK_Lights asks of its kind.
// On a trailer it follows the vehicle that tows it; without a vehicle it stays dark.
class ZELK_Light : public ZELK_Component {
public:
    enum class LightType {
        Headlight_LowBeam,
        Headlight_HighBeam,
        Brakelight,
        Taillight,
        Reverselight,
        IndicatorLeftLight,
        IndicatorRightLight
    };

    // A glowing material, shared by all lamps that write to it.
    struct EmissiveMaterialState {
        engine::Ref<engine::Visual> renderer;        // whose slot was taken over
        int index = 0;                               // of that slot
        std::shared_ptr<engine::Material> original;  // what stood there before
        std::shared_ptr<engine::Material> material;  // receives the emission
        int users = 0;
        bool owned = false;  // material is a copy of original, which goes back with the last user

        // The last write, so that the same is not written again
        bool initialized = false;
        engine::Color lastColor{0};
        std::string lastKeyword, lastProperty;
        engine::Property propertyId;
        std::shared_ptr<engine::Material> lastAppliedMaterial;
    };
    using StateHandle = std::shared_ptr<EmissiveMaterialState>;

    // A further mesh that glows with the lamp. Its fields mean what the lamp's own do.
    struct ZELK_EmissiveRenderer {
        engine::Ref<engine::Visual> emissiveRenderer;
        int emissiveMaterialIndex = 0;
        std::shared_ptr<engine::Material> emissiveMaterial;
        engine::Color emissiveColor{1};
        std::string shaderKeywordEmissionEnable = "_EMISSION", shaderKeywordEmissionColor = "_EmissionColor";
        engine::Transient<StateHandle> state;
    };

    LightType lightType = LightType::Headlight_LowBeam;
    engine::Light::Detail lightRendererMode = engine::Light::Detail::Auto;
    bool overrideRenderMode = false;  // keeps that mode, whatever the settings say
    float intensity = 1;              // when fully on
    float smoothness = 0.5f;          // rate of the fade, in 100/s

    engine::Ref<engine::Visual> emissiveRenderer;               // the lens
    int emissiveMaterialIndex = 0;                              // its slot
    std::shared_ptr<engine::Material> emissiveMaterial;         // written to as it is; none: a copy of the slot's from the start on
    engine::Color emissiveColor{1};                             // of the lens, per unit of intensity
    std::string shaderKeywordEmissionEnable = "_EMISSION";      // empty: none
    std::string shaderKeywordEmissionColor = "_EmissionColor";  // the property that takes the glow
    std::vector<ZELK_EmissiveRenderer> additionalEmissiveRenderers;

    bool useLensFlares = true;  // drives the flare on its object
    float flareBrightness = 1;
    float flareHalfDistance = 200;  // m at which the flare is half as bright as at 8 m

    bool isBreakable = true;
    float strength = 100;  // toughness that is left
    int breakPoint = 35;   // toughness at which it breaks

    // State
    float currentIntensity = 0;      // 0..intensity
    float finalFlareBrightness = 0;  // by the camera's distance and angle
    bool broken = false;             // dark until it is repaired

    engine::Light* LightSource();   // null: its object has none
    engine::Color GetLightColor();  // white without a light
    void SetLightColor(engine::Color color);
    float MaxLightIntensity() const { return intensity; }
    static constexpr float PipelineIntensityScale() { return 1; }

    void OnCollision(float impulse);  // on the damage module's scale, 0..10
    void OnRepair();

    void Validate();  // for content: fills in the shader names and colours that were left empty

    void Reload() override;
    void OnStart() override;
    void OnFrame() override;
    void OnDestroy() override;

protected:
    bool NeedsVehicle() const override { return false; }

private:
    void ChooseRenderMode();
    float Target(const ZELK_Lights& lights) const;
    void Lighting(float target);
    void UpdateFlare(engine::Flare& flare);

    void AcquireEmission();
    StateHandle Acquire(engine::Visual* renderer, int index, const std::shared_ptr<engine::Material>& supplied);
    void UpdateEmission();
    void ReleaseEmission();

    inline static std::vector<StateHandle> emissiveStates;  // of all lamps

    engine::Ref<engine::Light> _lightSource;
    engine::Transient<std::vector<StateHandle>> ownedEmissiveStates;  // one entry for each use
    engine::Transient<StateHandle> emissiveState;                     // of the lens
    engine::Ref<engine::Flare> lensFlare;
    float orgStrength = 100;  // toughness at the start
    engine::Ref<engine::Camera> mainCam;
    double nextCameraRefreshAt = 0;  // s
};
