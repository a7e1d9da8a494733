/*
 * Looks up one object by name at the start, takes its first material and switches on that
 * material's emission. From then on the hue moves with time in each frame and is written into that
 * material as its emission colour.
 */
#include "effects/rig/ZELK_RainbowEmission.h"

#include "engine/core/Log.h"
#include "engine/core/Time.h"
#include "engine/core/World.h"
#include "engine/render/Visual.h"

using namespace engine;

namespace {

// HSV to RGB at full saturation and value.
Vector3 PureColor(float hue) { return glm::clamp(glm::abs(glm::mod(6 * hue + Vector3(0, 4, 2), 6.0f) - 3.0f) - 1.0f, 0.0f, 1.0f); }

}

void ZELK_RainbowEmission::OnStart() {
    const SceneObject* const target = World::FindObject(targetName);
    Visual* const renderer = target ? target->Get<Visual>() : nullptr;
    if (!renderer) {
        Log::Warning(target ? "ZELK_RainbowEmission: '" + targetName + "' has no Renderer component."
                            : "ZELK_RainbowEmission: No object named '" + targetName + "' was found in the scene.");
        return SetEnabled(false);
    }
    if (!renderer->OwnMaterial(0)) return;
    targetMaterial = renderer->materials[0];
    targetMaterial->Set("_EMISSION", 1.0f);
}

void ZELK_RainbowEmission::OnFrame() {
    static const Property EmissionColorId{"_EmissionColor"};
    // The fraction keeps the hue within the circle, for a negative speed too: 0.1 - 0.25 is -0.15,
    // which becomes 0.85.
    hue = glm::fract(hue + cycleSpeed * Time::Delta());
    if (targetMaterial) targetMaterial->Set(EmissionColorId, Color{PureColor(hue) * intensity, 1});
}
