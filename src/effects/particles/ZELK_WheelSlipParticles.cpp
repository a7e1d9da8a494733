/*
 * Drives the particle systems of a slipping wheel: a main one and an optional one at the contact
 * patch. Emit switches both and sets their rates from the volume; the longer form also sets their
 * opacity from the tyre temperature. Each setter finds the main system through WheelParticles and
 * does nothing without it.
 */
#include "effects/particles/ZELK_WheelSlipParticles.h"

#include <utility>

#include "effects/particles/ZELK_PlayState.h"
#include "engine/core/Log.h"

using namespace engine;

ParticleSystem* ZELK_WheelSlipParticles::WheelParticles() {
    if (ParticleSystem* system = wheelParticles.get()) return system;
    wheelParticles = Host().Get<ParticleSystem>();
    // The exchange returns the old flag, so the error is logged at the first failure and not at
    // every call.
    if (!wheelParticles && !std::exchange(loggedMissingParticles, true))
        Log::Error("ZELK_WheelSlipParticles on '" + Host().name + "' found no particle system on its object. Wheel slip effects need one.");
    return wheelParticles.get();
}

void ZELK_WheelSlipParticles::Emit(bool state, float volume) {
    ParticleSystem* const main = WheelParticles();
    if (!main) return;
    SwitchEmission(main, state);
    SwitchEmission(contactPatchParticles.get(), state);
    SetEmissionRate(volume);
}

void ZELK_WheelSlipParticles::Emit(bool state, float volume, float temperatureNormalized) {
    Emit(state, volume);
    SetSmokeDensity(temperatureNormalized);
}

void ZELK_WheelSlipParticles::SetEmissionRate(float volume) {
    ParticleSystem* const main = WheelParticles();
    if (!main) return;
    // Volume 0.5 with the default limits gives 13.75 particles per second here and 42.5 at the
    // contact patch.
    main->rate = Mix(minEmissionRate, maxEmissionRate, volume);
    if (ParticleSystem* patch = contactPatchParticles.get()) patch->rate = Mix(minContactEmissionRate, maxContactEmissionRate, volume);
}

void ZELK_WheelSlipParticles::SetSmokeDensity(float temperatureNormalized) {
    ParticleSystem* const main = WheelParticles();
    if (!main) return;
    ParticleSystem* const patch = contactPatchParticles.get();
    // The colors are kept before the first scaling, and each density starts from them. Scaling the
    // current color instead would fade it further with every call: 0.55, then 0.3025.
    if (!std::exchange(baseColorsCached, true)) {
        baseStartColor = main->startColor;
        if (patch) baseContactStartColor = patch->startColor;
    }
    const float density = Mix(coldSmokeAlphaMultiplier, 1, temperatureNormalized);
    main->startColor = ScaleAlpha(baseStartColor, density);
    if (patch) patch->startColor = ScaleAlpha(baseContactStartColor, density);
}

void ZELK_WheelSlipParticles::SetStartColor(Color color) {
    // The base is replaced as well, or the next density change would bring the old color back.
    if (ParticleSystem* main = WheelParticles()) main->startColor = baseStartColor = {.max = color};
}

StartColor ZELK_WheelSlipParticles::ScaleAlpha(StartColor setting, float multiplier) {
    if (setting.mode == StartColor::Mode::TwoColors) setting.min.a *= multiplier;
    if (setting.mode == StartColor::Mode::TwoColors || setting.mode == StartColor::Mode::Solid) setting.max.a *= multiplier;
    return setting;
}
