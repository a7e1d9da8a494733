/*
 * Turns the state of the wheels, the engine and the body's contacts into particles and short
 * flashes of light. OnStart makes the systems from templates, and everything later only moves them
 * and switches them on or off. OnFrame polls the wheels and the engine and ends scrapes and
 * flashes whose time is over, while collisions and breakage arrive as calls between frames. Lists
 * that belong together share one index, by wheel, by ground or by spark system, so missing things
 * are kept as null entries rather than left out.
 */
#include "effects/particles/ZELK_Particles.h"

#include <algorithm>
#include <cmath>

#include "damage/ZELK_Damage.h"
#include "damage/ZELK_DamageMechanics.h"
#include "damage/ZELK_DamageZone.h"
#include "damage/ZELK_DetachablePart.h"
#include "effects/lights/ZELK_Light.h"
#include "effects/particles/ZELK_PlayState.h"
#include "effects/particles/ZELK_WheelSlipParticles.h"
#include "engine/core/Time.h"
#include "engine/core/World.h"
#include "engine/physics/Collision.h"
#include "engine/render/Light.h"
#include "engine/render/MeshVisual.h"
#include "engine/render/SkinVisual.h"
#include "vehicle/base/ZELK_Events.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/settings/ZELK_GroundMaterials.h"
#include "vehicle/settings/ZELK_Settings.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;

namespace {

// These bound the heat of a tyre as it is used for the smoke: 72.5 degrees lie half way and give
// 0.5.
constexpr float kColdTyre = 20, kHotTyre = 125;  // degrees Celsius
constexpr float kRimSparkRpm = 250;

constexpr float kMinImpactSpeed = 5;         // m/s
// An impulse of 15000 N s is strength 2, which is also the default threshold for a flash.
constexpr float kImpulsePerStrength = 7500;  // N s
constexpr float kMaxStrength = 10;
constexpr float kImpulsePerSparkRate = 500;          // N s
constexpr float kExtraSparksFrom = 0.5f;             // strength
constexpr float kDimFlash = 1.5f, kBrightFlash = 4;  // intensities
constexpr float kDimFlashUpTo = 2;                   // strength
constexpr float kFlashRange = 4;                     // m
constexpr Color kFlashColor{1, 0.6f, 0.3f, 1};

constexpr float kMinScrapeSpeed = 0.75f;  // m/s
constexpr float kScrapeRampSeconds = 3;
constexpr float kScrapePause = 0.1f;  // s in which another touch goes on with a scrape: a car skips over the joints of a rail

constexpr float kSmokingHealth = 0.7f;                     // below which the engine smokes
constexpr float kHealthLostToHeat = 0.5f;                  // of an engine at its hottest
constexpr float kThinSmokeRate = 6, kThickSmokeRate = 28;  // rate multipliers
constexpr Color kThinSmoke{0.8f, 0.8f, 0.8f, 0.35f}, kThickSmoke{0.12f, 0.12f, 0.12f, 0.6f};
constexpr Vector3 kEngineBay{0, 0.55f, 0.6f};  // shares of the body's half sizes

// A copy of a template, with the emission of the system on its root switched off. Null: there is no such system.
ParticleSystem* InstantiateSparks(const SceneObject& effectTemplate, Vector3 position, Quaternion rotation, SceneObject& parent) {
    ParticleSystem* const system = World::Instantiate(effectTemplate, position, rotation, &parent).Get<ParticleSystem>();
    if (system) system->emission = false;
    return system;
}

// A ground without a template yields null, which the caller stores as well, so that the position
// in the list stays the index of the ground.
ZELK_WheelSlipParticles* InstantiateSlipParticles(const SceneObject* effectTemplate, SceneObject& wheel) {
    if (!effectTemplate) return nullptr;
    SceneObject& instance = World::Instantiate(*effectTemplate, &wheel);
    instance.SetLocalPosition({});
    instance.SetLocalRotation({});
    if (auto* system = instance.Get<ParticleSystem>()) system->emission = false;
    return instance.Get<ZELK_WheelSlipParticles>();
}

// The light sits on the object of the sparks, so moving that object to an impact moves the light
// too. It stays off until Flash.
Light& AddFlashLight(SceneObject& sparks) {
    auto& light = sparks.Add<Light>();
    light.range = kFlashRange;
    light.color = kFlashColor;
    light.SetEnabled(false);
    return light;
}

// Of all meshes of a car, along its own axes: its heading must not matter.
Vector3 HalfSizeOf(const SceneObject& car) {
    // Only the rotation is undone. The box stays away from the origin, but its half size is all
    // that is read. Measured along the world's axes, a car of 4.5 by 2 m turned by 45 degrees
    // would seem about 4.6 m wide and long.
    const Matrix4 toCarAxes = glm::mat4_cast(glm::inverse(car.Rotation()));
    Bounds bounds;
    const auto include = [&](const Visual& visual) {
        bounds.Include(visual.LocalBounds().Transformed(toCarAxes * visual.BoundsToWorld()));
    };
    car.Each<MeshVisual>(include);
    car.Each<SkinVisual>(include);
    // A car without any mesh counts as a cube of 1 m.
    return bounds.Empty() ? Vector3(0.5f) : bounds.Half();
}

void StartWithChildren(ParticleSystem& system) {
    system.emission = true;
    system.Play();
}

// Clearing the emission flag matters beyond the stop itself: ShowEngineDamage reads it to tell
// whether the fire is already on.
void StopWithChildren(ParticleSystem* system) {
    if (!system) return;
    system->emission = false;
    system->Stop();
}

// There is one system for each kind of burst, and it is moved to every new event of that kind.
void PlayBurstAt(ParticleSystem* system, Vector3 position) {
    if (!system) return;
    system->Host().SetPosition(position);
    system->Play();
}

void ShowSmoke(ParticleSystem& smoke, float health) {
    if (health < kSmokingHealth) {
        // Damage runs from 0 at the smoking threshold to 1 at no health. Health 0.35 gives 0.5,
        // and with it a rate multiplier of 17 between 6 and 28.
        const float damage = Fraction(kSmokingHealth, 0, health);
        smoke.emission = true;
        smoke.rateMultiplier = Mix(kThinSmokeRate, kThickSmokeRate, damage);
        smoke.startColor = {.max = Mix(kThinSmoke, kThickSmoke, damage)};
        if (!smoke.Playing()) smoke.Play();
    } else if (smoke.emission) {
        smoke.emission = false;
        // A system with some other stop action only ceases to emit, so that this call does not
        // bring the action about. It can smoke again when health falls.
        if (smoke.stopAction == ParticleSystem::StopAction::None) smoke.Stop();
    }
}

}

// Set-up

void ZELK_Particles::SetUpForAuthoring() {
    const auto settings = ZELK_Settings::Instance();
    if (!settings) return;
    contactSparklePrefab = settings->contactParticles;
    scratchSparklePrefab = settings->scratchParticles;
    wheelSparklePrefab = settings->wheelSparkleParticles;
    // TakeDamageTemplates fills only empty fields, so these must be cleared first for the settings
    // to replace them. Without settings the method has returned above, and the old templates stay.
    damageSmokePrefab = damageFirePrefab = blowoutBurstPrefab = detachDebrisPrefab = glassShardPrefab = nullptr;
    TakeDamageTemplates();
}

void ZELK_Particles::OnStart() {
    ZELK_Component::OnStart();
    ZELK_CarController* const car = CarController();
    if (!car) return;
    // This must come before the smoke and the bursts are made, as they read the templates it fills
    // in.
    TakeDamageTemplates();
    CreateSparkPools();
    CreateWheelEffects(*car);
    InitializeDamageSmoke(*car);
    // A copy of a running vehicle may bring its instances along; the checks keep it from making a
    // second set.
    if (!blowoutInstance) blowoutInstance = InstantiateBurst(blowoutBurstPrefab.get());
    if (!detachDebrisInstance) detachDebrisInstance = InstantiateBurst(detachDebrisPrefab.get());
    if (!glassShardInstance) glassShardInstance = InstantiateBurst(glassShardPrefab.get());
}

void ZELK_Particles::TakeDamageTemplates() {
    const auto settings = ZELK_Settings::Instance();
    if (!settings) return;
    // A template set on the component itself takes precedence over that of the settings.
    if (!damageSmokePrefab) damageSmokePrefab = settings->damageSmokeParticles;
    if (!damageFirePrefab) damageFirePrefab = settings->damageFireParticles;
    if (!blowoutBurstPrefab) blowoutBurstPrefab = settings->blowoutParticles;
    if (!detachDebrisPrefab) detachDebrisPrefab = settings->detachDebrisParticles;
    if (!glassShardPrefab) glassShardPrefab = settings->glassShardParticles;
}

void ZELK_Particles::CreateSparkPools() {
    const auto fill = [this](std::vector<Ref<ParticleSystem>>& pool, const SceneObject* effectTemplate) {
        // A filled pool is left as it is, so a copied vehicle does not double its systems.
        if (!effectTemplate || !pool.empty()) return;
        for (int i = 0; i < maximumContactSparkle; ++i)
            pool.push_back(InstantiateSparks(*effectTemplate, Host().Position(), Host().Rotation(), Host()));
    };
    fill(contactSparkeList, contactSparklePrefab.get());
    fill(scratchSparkeList, scratchSparklePrefab.get());

    // Lights are added only for systems that have none yet. A null is stored for a missing system,
    // because Flash looks up the light by the index of the sparks.
    for (std::size_t i = contactLights.size(); i < contactSparkeList.size(); ++i)
        contactLights.push_back(contactSparkeList[i] ? &AddFlashLight(contactSparkeList[i]->Host()) : nullptr);
    contactLightTimes.assign(contactLights.size(), 0);
    contactLightBaseIntensity.assign(contactLights.size(), 0);
    // This has the same length as the scrape pool, and the loops over it index that pool without a
    // further check.
    scratchEmitting.assign(scratchSparkeList.size(), false);
}

void ZELK_Particles::CreateWheelEffects(ZELK_CarController& car) {
    const std::vector<Ref<ZELK_WheelCollider>>& wheels = car.AllWheelColliders();
    if (wheelSparklePrefab && wheelSparkleList.empty())
        for (const Ref<ZELK_WheelCollider>& wheel : wheels)
            wheelSparkleList.push_back(
                wheel ? InstantiateSparks(*wheelSparklePrefab, wheel->Host().Position(), Host().Rotation(), wheel->Host()) : nullptr);

    if (!wheelParticles.empty()) return;  // the copy of a running vehicle
    const ZELK_GroundMaterials* const grounds = ZELKGroundMaterials();
    for (const Ref<ZELK_WheelCollider>& wheel : wheels) {
        // A tyre that is flat from the start is recorded as such and gives no burst in the first
        // frame. Missing wheels get entries too, to keep both lists in step.
        wheelWasDeflated.push_back(wheel && wheel->deflated);
        wheelParticles.push_back({.wheelCollider = wheel});
        if (!wheel || !grounds) continue;
        // One emitter for each ground, in the order of the settings, since the wheel's groundIndex
        // later picks from this list.
        for (const auto& ground : grounds->frictions)
            wheelParticles.back().allWheelParticles.push_back(InstantiateSlipParticles(ground.groundParticles.get(), wheel->Host()));
    }
}

void ZELK_Particles::InitializeDamageSmoke(ZELK_CarController& car) {
    // The switch is read here, when the systems are made. ShowEngineDamage goes by the instances
    // alone, so changing the switch afterwards does not affect them.
    if (damageSmokeInstance || damageFireInstance || !enableDamageSmoke) return;
    SceneObject& parent = damageSmokeAnchor ? *damageSmokeAnchor : car.Host();
    // An anchor is used as it stands. Otherwise half sizes of 0.9, 0.7 and 2.25 m give an offset
    // of 0, 0.385 and 1.35 m along the car's own axes.
    const Vector3 position = parent.Position() + (damageSmokeAnchor ? Vector3() : parent.DirectionToWorld(kEngineBay * HalfSizeOf(parent)));

    const auto instantiate = [&](const SceneObject* effectTemplate) -> ParticleSystem* {
        if (!effectTemplate) return nullptr;
        auto* const system = World::Instantiate(*effectTemplate, position, Host().Rotation(), &parent).FindBelow<ParticleSystem>();
        if (system) system->emission = false;
        return system;
    };
    damageSmokeInstance = instantiate(damageSmokePrefab.get());
    damageFireInstance = instantiate(damageFirePrefab.get());
}

// Emission is left as the template has it, unlike for the sparks, because PlayBurstAt only calls
// Play and never switches it on.
ParticleSystem* ZELK_Particles::InstantiateBurst(const SceneObject* effectTemplate) {
    return effectTemplate ? World::Instantiate(*effectTemplate, Host().Position(), {}, &Host()).FindBelow<ParticleSystem>() : nullptr;
}

void ZELK_Particles::OnEnable() {
    ZELK_Component::OnEnable();
    // These events are shared by all vehicles, so each handler first checks whether the sender is
    // its own car. Every Add here needs its Remove in OnDisable.
    ZELK_Events::OnZELKPartDetached.Add(*this, &ZELK_Particles::OnPartDetachedVFX);
    ZELK_Events::OnZELKLightBroken.Add(*this, &ZELK_Particles::OnLightBrokenVFX);
    ZELK_Events::OnZELKWheelDetached.Add(*this, &ZELK_Particles::OnWheelDetachedVFX);
}

void ZELK_Particles::OnDisable() {
    ZELK_Component::OnDisable();
    ZELK_Events::OnZELKPartDetached.Remove(*this, &ZELK_Particles::OnPartDetachedVFX);
    ZELK_Events::OnZELKLightBroken.Remove(*this, &ZELK_Particles::OnLightBrokenVFX);
    ZELK_Events::OnZELKWheelDetached.Remove(*this, &ZELK_Particles::OnWheelDetachedVFX);
    // The flashes and the scrape are otherwise ended by OnFrame, so they must be ended here once
    // frames no longer reach this component.
    StopEmitters();
}

// Impact sparks, blowouts, debris and glass are not stopped; of the impacts only the lights go
// out.
void ZELK_Particles::StopEmitters() {
    for (WheelParticles& wheel : wheelParticles) wheel.DisableParticles();
    for (const Ref<ParticleSystem>& sparks : wheelSparkleList) SwitchEmission(sparks.get(), false);
    StopAllScratch();
    for (const Ref<Light>& light : contactLights)
        if (light) light->SetEnabled(false);
    StopWithChildren(damageSmokeInstance.get());
    StopWithChildren(damageFireInstance.get());
}

// The frame

void ZELK_Particles::OnFrame() {
    ThrowRimSparks();
    BurstBlownTyres();
    ThrowUpGround();
    // While nothing is scraped, scrapeEnd is kNoLimit and this does not fire. ContactStay and
    // ContactExit set it a short time ahead.
    if (Time::Now() > scrapeEnd) StopAllScratch();
    FadeFlashes();
    ShowEngineDamage();
}

void ZELK_Particles::ThrowRimSparks() {
    // The lists can differ in length: without a template for rim sparks the first one stays empty.
    for (std::size_t i = 0; i < std::min(wheelSparkleList.size(), wheelParticles.size()); ++i) {
        const ZELK_WheelCollider* const wheel = wheelParticles[i].wheelCollider.get();
        // The speed is taken without its sign, so a flat tyre also throws sparks in reverse.
        SwitchEmission(wheelSparkleList[i].get(), wheel && wheel->IsLive() && wheel->deflated && std::abs(wheel->Rpm()) >= kRimSparkRpm);
    }
}

void ZELK_Particles::BurstBlownTyres() {
    for (std::size_t i = 0; i < std::min(wheelWasDeflated.size(), wheelParticles.size()); ++i) {
        const ZELK_WheelCollider* const wheel = wheelParticles[i].wheelCollider.get();
        if (!wheel) continue;
        // Only the change from inflated to flat bursts. The line below records the state each
        // frame, so a tyre that has taken air again can burst once more.
        if (wheel->deflated && !wheelWasDeflated[i]) PlayBurstAt(blowoutInstance.get(), wheel->Host().Position());
        wheelWasDeflated[i] = wheel->deflated;
    }
}

void ZELK_Particles::ThrowUpGround() {
    for (WheelParticles& effects : wheelParticles) {
        ZELK_WheelCollider* const wheel = effects.wheelCollider.get();
        const bool live = wheel && wheel->IsLive();
        // A skid goes before the afterglow of a hot tyre; a wheel that is gone, not live, or
        // neither skidding nor hot enough has its emitters switched off.
        if (live && wheel->isSkidding) {
            effects.EnableParticleByIndex(wheel->groundIndex, wheel->TotalSlip(), wheel->totalWheelTemp);
        } else if (live && tireSmolder && wheel->totalWheelTemp > SMOLDER_TEMPERATURE) {
            // At 121 degrees, half way from 117 to 125, the default volume of 0.4 gives 0.2.
            // EnableParticleByIndex then multiplies by the heat, about 0.96, which leaves 0.19.
            const float smolder = maxSmolderVolume * Fraction(SMOLDER_TEMPERATURE, kHotTyre, wheel->totalWheelTemp);
            effects.EnableParticleByIndex(wheel->groundIndex, smolder, wheel->totalWheelTemp);
        } else {
            effects.DisableParticles();
        }
    }
}

void ZELK_Particles::WheelParticles::EnableParticleByIndex(int index, float totalSlip, float totalTemp) {
    // Heat scales the volume as well as being passed on: a slip of 0.8 at 72.5 degrees emits with
    // 0.4, and a tyre at 20 degrees with 0 however much it slides.
    const float heat = Fraction(kColdTyre, kHotTyre, totalTemp);
    for (int ground = 0; ground < std::ssize(allWheelParticles); ++ground) {
        ZELK_WheelSlipParticles* const emitter = allWheelParticles[ground].get();
        if (!emitter) continue;
        // The other grounds are switched off in the same pass, so a wheel that rolls from one
        // ground to the next does not leave the old emitter running. An index outside the list
        // switches all of them off.
        if (ground == index) emitter->Emit(true, heat * totalSlip, heat);
        else emitter->Emit(false, 0);
    }
}

void ZELK_Particles::WheelParticles::DisableParticles() {
    for (const Ref<ZELK_WheelSlipParticles>& emitter : allWheelParticles)
        if (emitter) emitter->Emit(false, 0);
}

void ZELK_Particles::FadeFlashes() {
    for (std::size_t i = 0; i < contactLights.size(); ++i) {
        Light* const light = contactLights[i].get();
        if (!light || !light->Enabled()) continue;
        // The fade is linear over 0.15 s: after 0.075 s half the intensity is left. It starts from
        // the stored base, because the light's own intensity is overwritten in each frame.
        const float faded = static_cast<float>(Time::Now() - contactLightTimes[i]) / impactLightFadeSeconds;
        if (faded >= 1) light->SetEnabled(false);
        else light->intensity = (1 - faded) * contactLightBaseIntensity[i];
    }
}

void ZELK_Particles::ShowEngineDamage() {
    ZELK_CarController* const car = CarController();
    if (!(damageSmokeInstance || damageFireInstance) || !car || !car->Damage()) return;
    ZELK_DamageMechanics* const mechanics = car->DamageMechanics();

    if (ParticleSystem* smoke = damageSmokeInstance.get()) {
        // Without damage mechanics to name the engine's zone, the front of the car stands in for
        // it.
        const float health = car->Damage()->GetZoneHealth(mechanics ? mechanics->engineZone : ZELK_DamageZone::Front);
        // The worse of damage and heat counts. With health 0.9 and heat 0.8 the engine is treated
        // as 0.6 and smokes; an undamaged one begins above heat 0.6.
        ShowSmoke(*smoke, mechanics ? std::min(health, 1 - kHealthLostToHeat * mechanics->EngineHeat01()) : health);
    }
    if (ParticleSystem* fire = damageFireInstance.get()) {
        // A fire also goes out when the damage mechanics are disabled or missing.
        const bool burning = mechanics && mechanics->ActiveAndEnabled() && mechanics->IsOnFire();
        // Started and stopped only on a change, with the emission flag as the memory of the last
        // state.
        if (burning && !fire->emission) StartWithChildren(*fire);
        if (!burning && fire->emission) StopWithChildren(fire);
    }
}

// Impacts and scrapes

bool ZELK_Particles::PassesFilter(const Collision& collision) const { return collisionFilter >> collision.other.layer & 1; }

void ZELK_Particles::OnCollision(const Collision& collision) {
    if (collision.contacts.empty()) return;
    // The whole impulse is shown at the first contact point; the others are not used.
    OnCollisionRaw(collision.contacts.front().point, glm::length(collision.impulse), glm::length(collision.relativeVelocity),
                   PassesFilter(collision));
}

void ZELK_Particles::OnCollisionRaw(Vector3 point, float impulse, float relativeSpeed, bool passedFilter) {
    // Written as a negated comparison, so that a speed that is not a number is turned away too.
    if (!(relativeSpeed >= kMinImpactSpeed) || !passedFilter || !Enabled()) return;
    const auto idle =
        std::ranges::find_if(contactSparkeList, [](const Ref<ParticleSystem>& system) { return system && !system->Playing(); });
    // With all systems still playing, a further impact is dropped rather than cutting off an
    // earlier one.
    if (idle == contactSparkeList.end()) return;

    const float strength = Clamp(impulse / kImpulsePerStrength, 0, kMaxStrength);
    ParticleSystem& sparks = **idle;
    sparks.Host().SetPosition(point);
    // The rate follows the impulse without the cap that strength has: 15000 N s give a multiplier
    // of 30.
    sparks.rateMultiplier = impulse / kImpulsePerSparkRate;
    StartWithChildren(sparks);
    // Strength 2 lies 1.5 / 9.5 of the way from 0.5 to 10, which adds 9 of the default 60 sparks.
    sparks.Emit(RoundToInt(Fraction(kExtraSparksFrom, kMaxStrength, strength) * static_cast<float>(impactExtraParticlesMax)));
    if (impactLights && strength >= impactLightMinImpulse) Flash(idle - contactSparkeList.begin(), strength);
}

void ZELK_Particles::Flash(std::size_t index, float strength) {
    Light* const light = index < contactLights.size() ? contactLights[index].get() : nullptr;
    if (!light) return;
    // The base is kept for FadeFlashes. Strength 2 gives intensity 1.5, strength 6 gives 2.75 and
    // strength 10 gives 4.
    light->intensity = contactLightBaseIntensity[index] = Mix(kDimFlash, kBrightFlash, Fraction(kDimFlashUpTo, kMaxStrength, strength));
    light->SetEnabled(true);
    contactLightTimes[index] = Time::Now();
}

void ZELK_Particles::ContactStay(const Collision& collision) {
    if (!Enabled()) return;
    const float speed = glm::length(collision.relativeVelocity);
    // A touch that is too slow or filtered out does not prolong the scrape, which then ends after
    // the pause.
    if (collision.contacts.empty() || speed < kMinScrapeSpeed || !PassesFilter(collision)) return;

    ContactExit(collision);  // each touch may be the last: no exit is told when what is scraped was destroyed
    scrapeTime += Time::Delta();
    // With the default delay of 1 s and maximum of 3, a scrape of 2.5 s is half way up the ramp
    // and doubles the rate. The lower bound of 1 keeps a smaller setting from making the sparks
    // fade.
    const float ramp = Mix(1, std::max(1.0f, scrapeRampMaxMultiplier), (scrapeTime - scrapeRampDelay) / kScrapeRampSeconds);
    for (std::size_t i = 0; i < scratchEmitting.size(); ++i) {
        ParticleSystem* const sparks = scratchSparkeList[i].get();
        if (!sparks) continue;
        // System i follows contact i. Contacts beyond the size of the pool get no sparks, and
        // systems beyond the number of contacts are stopped.
        const bool touching = i < collision.contacts.size();
        if (touching) {
            sparks->Host().SetPosition(collision.contacts[i].point);
            sparks->rateMultiplier = speed * ramp;
        }
        // Play and Stop are called only when the state changes, while position and rate are
        // renewed with every touch.
        if (touching && !scratchEmitting[i]) StartWithChildren(*sparks);
        if (!touching && scratchEmitting[i]) StopWithChildren(sparks);
        scratchEmitting[i] = touching;
    }
}

// Nothing stops here; only the end is set. OnFrame stops the sparks once it has passed, unless
// another touch has moved it on.
void ZELK_Particles::ContactExit(const Collision&) { scrapeEnd = Time::Now() + kScrapePause; }

void ZELK_Particles::StopAllScratch() {
    scrapeTime = 0;
    // Without this reset OnFrame would come back here in every frame after a scrape. The cleared
    // scrapeTime makes the next scrape begin its ramp anew.
    scrapeEnd = kNoLimit;
    for (std::size_t i = 0; i < scratchEmitting.size(); ++i) {
        if (scratchEmitting[i]) StopWithChildren(scratchSparkeList[i].get());
        scratchEmitting[i] = false;
    }
}

// What breaks

bool ZELK_Particles::ShowsBreakageOf(const ZELK_CarController& vehicle) { return DamageVFXSuppression <= 0 && &vehicle == CarController(); }

// Nothing is shown for other cars, nor while a ZELK_QuietDamage lives, for instance when damage is
// being restored.
void ZELK_Particles::OnPartDetachedVFX(ZELK_CarController& vehicle, ZELK_DetachablePart& part) {
    if (ShowsBreakageOf(vehicle)) PlayBurstAt(detachDebrisInstance.get(), part.Host().Position());
}

// Wheels share the debris system with parts, so the later of two events moves it to its own place.
void ZELK_Particles::OnWheelDetachedVFX(ZELK_CarController& vehicle, ZELK_WheelCollider& wheel) {
    if (ShowsBreakageOf(vehicle)) PlayBurstAt(detachDebrisInstance.get(), wheel.Host().Position());
}

// The burst appears where the lamp itself is, not at the point of impact, which the event does not
// carry.
void ZELK_Particles::OnLightBrokenVFX(ZELK_CarController& vehicle, ZELK_Light& light) {
    if (ShowsBreakageOf(vehicle)) PlayBurstAt(glassShardInstance.get(), light.Host().Position());
}
