/*
 * Runs a light bar in one of two ways, chosen in each frame by whether it has reflectors: they
 * spin under steady light, or red and blue flash by the clock. Both ways work out which colours
 * should be lit and pass a change on to lights and bulbs through one shared step, which also
 * remembers it.
 */
#include "effects/lights/ZELK_PoliceLights.h"

#include "engine/core/Time.h"
#include "engine/math/Rotation.h"
#include "engine/render/Light.h"
#include "engine/render/Visual.h"

using namespace engine;

namespace {

// Each colour has its turn of half a second, and flashes twice in it.
constexpr double kTurn = 0.5;            // s
constexpr double kFlash = 0.1;           // s
constexpr double kSecondFlashAt = 0.17;  // s

}

void ZELK_PoliceLights::SetSiren(bool state) {
    // Switching on a siren that is already on does not restart the pattern.
    if (state && sirenMode != SirenMode::On) startedAt = Time::Now();
    sirenMode = state ? SirenMode::On : SirenMode::Off;
    // Goes dark at once, without waiting for the next frame.
    if (!state) ApplyState(false, false);
}

void ZELK_PoliceLights::OnEnable() {
    ZELK_Component::OnEnable();
    startedAt = Time::Now();
    ApplyState(false, false);
}

void ZELK_PoliceLights::OnDisable() {
    ApplyState(false, false);
    ZELK_Component::OnDisable();
}

void ZELK_PoliceLights::OnFrame() {
    if (HasRotators()) Spin();
    else Flash();
}

void ZELK_PoliceLights::Spin() {
    const bool lit = sirenMode == SirenMode::On;
    if (redActive != lit || blueActive != lit) ApplyState(lit, lit);
    if (!lit) return;

    const Quaternion turn = TurnAbout(kUp, std::max(0.0f, rotationSpeed) * Time::Delta());
    // Multiplying on the right turns the reflector about its own axis; normalizing keeps rounding
    // errors from building up over many frames.
    for (const Ref<SceneObject>& reflector : rotatingReflectors)
        if (reflector) reflector->SetLocalRotation(glm::normalize(reflector->LocalRotation() * turn));
}

void ZELK_PoliceLights::Flash() {
    const double inCycle = std::fmod(Time::Now() - startedAt, 2 * kTurn), inTurn = std::fmod(inCycle, kTurn);
    // Lit from 0 to 0.1 s and from 0.17 to 0.27 s of a turn. At 0.7 s the cycle is in its second
    // turn, 0.2 s in, so blue gives its second flash.
    const bool flashing = inTurn < kFlash || (inTurn >= kSecondFlashAt && inTurn < kSecondFlashAt + kFlash);
    const bool lit = sirenMode == SirenMode::On && flashing;
    const bool red = lit && inCycle < kTurn, blue = lit && !red;
    if (red != redActive || blue != blueActive) ApplyState(red, blue);
}

void ZELK_PoliceLights::ApplyState(bool red, bool blue) {
    // Remembered for Spin and Flash, which write to the lamps only when the state differs.
    redActive = red;
    blueActive = blue;
    const float white = HasRotators() ? 1 : 0;  // the bulbs of a rotating beacon burn white behind a coloured cover
    ApplyGroup(redLights, redBulbs, {1, white, white, 1}, red);
    ApplyGroup(blueLights, blueBulbs, {white, white, 1, 1}, blue);
    ApplyGroup(whiteLights, whiteBulbs, Color{1}, HasRotators() && (red || blue));
}

void ZELK_PoliceLights::ApplyGroup(const Lights& lights, const Bulbs& bulbs, Color color, bool on) const {
    static const Property EmissionColorId{"_EmissionColor"};
    for (const Ref<Light>& light : lights)
        if (light) light->intensity = on ? 1 : 0;
    // An unlit bulb is set to black explicitly, or it would keep its last glow. Red at intensity 8
    // becomes 8, 0, 0, 8, as alpha is scaled too.
    const Color glow = on ? color * std::max(0.0f, emissionIntensity) : Color{0, 0, 0, 1};
    for (const Ref<Visual>& bulb : bulbs)
        if (bulb) bulb->overrides.Set(EmissionColorId, glow);
}
