#pragma once

#include "engine/render/ParticleSystem.h"
#include "vehicle/base/ZELK_Component.h"

// The smoke, dust or spray that one tyre throws up from one kind of ground. Cold tyres make thin smoke, hot ones dense smoke.
class ZELK_WheelSlipParticles : public ZELK_Component {
public:
    engine::Ref<engine::ParticleSystem> wheelParticles;             // none: the one on its own object
    float minEmissionRate = 2.5f, maxEmissionRate = 25;             // particles per second at volume 0 and 1
    engine::Ref<engine::ParticleSystem> contactPatchParticles;      // optional, follows the main system
    float minContactEmissionRate = 5, maxContactEmissionRate = 80;  // particles per second at volume 0 and 1
    float coldSmokeAlphaMultiplier = 0.55f;                         // 0..1 of the authored alpha on a cold tyre

    engine::ParticleSystem* WheelParticles();  // null, and one error: it has none

    void Emit(bool state, float volume = 0.5f);  // volume 0..1
    void Emit(bool state, float volume, float temperatureNormalized);
    void SetEmissionRate(float volume);
    void SetSmokeDensity(float temperatureNormalized);  // 0: cold, 1: hot
    void SetStartColor(engine::Color color);            // of the main system; the density scales this one from now on

    static engine::StartColor ScaleAlpha(engine::StartColor setting, float multiplier);  // gradients stay as they are

protected:
    bool NeedsVehicle() const override { return false; }

private:
    bool loggedMissingParticles = false;
    bool baseColorsCached = false;
    engine::StartColor baseStartColor, baseContactStartColor;  // as authored
};
