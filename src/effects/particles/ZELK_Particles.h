#pragma once

#include <vector>

#include "engine/core/AtStart.h"
#include "engine/core/Layers.h"
#include "engine/math/Vector.h"
#include "vehicle/base/ZELK_Component.h"

namespace engine {
struct Collision;
class Light;
class ParticleSystem;
}

class ZELK_DetachablePart;
class ZELK_Light;
class ZELK_WheelCollider;
class ZELK_WheelSlipParticles;

// Shows what happens at the wheels and the body: smoke and dust of sliding tyres, sparks, debris, and a smoking or burning engine.
// All systems are made once at the start, from templates that carry a particle system on their root. No template, no such effect.
class ZELK_Particles : public ZELK_Component {
public:
    static constexpr float impactLightFadeSeconds = 0.15f;
    static constexpr float SMOLDER_TEMPERATURE = 117;  // degrees Celsius, above which a tyre smokes on after its slide

    // What one wheel can throw up.
    struct WheelParticles {
        engine::Ref<ZELK_WheelCollider> wheelCollider;
        std::vector<engine::Ref<ZELK_WheelSlipParticles>> allWheelParticles;  // by ground; absent where a ground throws nothing

        void EnableParticleByIndex(int index, float totalSlip, float totalTemp);  // and disables all others; degrees Celsius
        void DisableParticles();
    };

    engine::Ref<engine::SceneObject> contactSparklePrefab;   // burst at an impact
    engine::Ref<engine::SceneObject> scratchSparklePrefab;   // trail while the body scrapes along something
    engine::Ref<engine::SceneObject> wheelSparklePrefab;     // from the rim of a flat tyre
    engine::LayerMask collisionFilter = engine::kAllLayers;  // only these layers strike sparks
    int maximumContactSparkle = 5;                           // systems for impacts, and as many for scrapes
    int impactExtraParticlesMax = 60;                        // sparks that the hardest impact adds
    bool impactLights = true;                                // a hard impact flashes
    float impactLightMinImpulse = 2;                         // 0..10, in units of 7500 N s
    float scrapeRampDelay = 1;                               // s of scraping after which the sparks begin to grow
    float scrapeRampMaxMultiplier = 3;                       // that they reach 3 s later; 1 or less: they do not grow

    bool enableDamageSmoke = false;                                        // a damaged engine smokes and burns
    engine::Ref<engine::SceneObject> damageSmokeAnchor;                    // none: a place from the size of the body
    engine::Ref<engine::SceneObject> damageSmokePrefab, damageFirePrefab;  // looping
    engine::Ref<engine::SceneObject> blowoutBurstPrefab;                   // a tyre goes flat
    engine::Ref<engine::SceneObject> detachDebrisPrefab;                   // a part or a wheel comes off
    engine::Ref<engine::SceneObject> glassShardPrefab;                     // a lamp breaks

    bool tireSmolder = true;
    float maxSmolderVolume = 0.4f;  // 0..1 of a full slide, for the hottest tyre

    // Made at the start. Entries are absent where a wheel or a template's system is missing.

    std::vector<WheelParticles> wheelParticles;                         // by wheel
    std::vector<engine::Ref<engine::ParticleSystem>> wheelSparkleList;  // by wheel
    std::vector<engine::Ref<engine::ParticleSystem>> contactSparkeList, scratchSparkeList;
    std::vector<engine::Ref<engine::Light>> contactLights;  // by impact system
    engine::Ref<engine::ParticleSystem> damageSmokeInstance, damageFireInstance;
    engine::Ref<engine::ParticleSystem> blowoutInstance, detachDebrisInstance, glassShardInstance;

    // Above 0, parts, wheels and lamps break without a burst, and tyres lose and take air without a sound. See ZELK_QuietDamage.
    inline static int DamageVFXSuppression = 0;
    static void ResetStatics() { DamageVFXSuppression = 0; }

    // From the car controller
    void OnCollision(const engine::Collision& collision);
    void OnCollisionRaw(engine::Vector3 point, float impulse, float relativeSpeed, bool passedFilter);  // world; N s; m/s
    void ContactStay(const engine::Collision& collision);
    void ContactExit(const engine::Collision& collision);

    void SetUpForAuthoring();  // takes all templates from the settings

    void OnEnable() override;
    void OnStart() override;
    void OnFrame() override;
    void OnDisable() override;

private:
    void TakeDamageTemplates();
    void CreateSparkPools();
    void CreateWheelEffects(ZELK_CarController& car);
    void InitializeDamageSmoke(ZELK_CarController& car);
    engine::ParticleSystem* InstantiateBurst(const engine::SceneObject* effectTemplate);

    // The stages of a frame
    void ThrowRimSparks();
    void BurstBlownTyres();
    void ThrowUpGround();
    void FadeFlashes();
    void ShowEngineDamage();

    bool PassesFilter(const engine::Collision& collision) const;
    void Flash(std::size_t index, float strength);
    void StopAllScratch();
    void StopEmitters();

    void OnPartDetachedVFX(ZELK_CarController& vehicle, ZELK_DetachablePart& part);
    void OnWheelDetachedVFX(ZELK_CarController& vehicle, ZELK_WheelCollider& wheel);
    void OnLightBrokenVFX(ZELK_CarController& vehicle, ZELK_Light& light);
    bool ShowsBreakageOf(const ZELK_CarController& vehicle);

    inline static const engine::AtStart resetAtStart{&ResetStatics};

    std::vector<double> contactLightTimes;         // s of game time at which each flash began
    std::vector<float> contactLightBaseIntensity;  // with which it began
    std::vector<bool> scratchEmitting;             // by scrape system
    std::vector<bool> wheelWasDeflated;            // by wheel, in the frame before
    float scrapeTime = 0;                          // s that the present scrape has lasted
    double scrapeEnd = engine::kNoLimit;           // s of game time at which it ends, if nothing else is touched before
};

// Keeps damage quiet that is restored while it lives.
class ZELK_QuietDamage {
public:
    ZELK_QuietDamage() { ++ZELK_Particles::DamageVFXSuppression; }
    ~ZELK_QuietDamage() { --ZELK_Particles::DamageVFXSuppression; }
    ZELK_QuietDamage(const ZELK_QuietDamage&) = delete;
    ZELK_QuietDamage& operator=(const ZELK_QuietDamage&) = delete;
};
