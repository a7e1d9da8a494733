// The glow of a lamp's lenses. Each lens slot gets one copy of its material, however many lamps write to it.

#include <algorithm>

#include "effects/lights/ZELK_Light.h"
#include "engine/render/Visual.h"

using namespace engine;

namespace {

using State = ZELK_Light::EmissiveMaterialState;

constexpr float kExposureWeight = 0.5f;

// Null for a missing renderer or an index out of range. The pointer leads into the renderer's own
// list, so it must not be kept once that list may change.
std::shared_ptr<Material>* SlotOf(Visual* renderer, int index) {
    return renderer && index >= 0 && index < std::ssize(renderer->materials) ? &renderer->materials[index] : nullptr;
}

// Writes only what differs from the last write. The state goes with the material and not with the
// lamp, so lamps that share a slot compare with what any of them wrote last.
void ApplyEmission(const std::shared_ptr<Material>& material, State* state, Color color, const std::string& keyword,
                   const std::string& property) {
    static const Property emissiveExposureWeightId{"_EmissiveExposureWeight"};
    if (!material || !state) return;

    // A first use or another material makes every remembered value worthless, so keyword, property
    // and colour are all written again.
    const bool changed = !state->initialized || material != state->lastAppliedMaterial;
    if (changed || keyword != state->lastKeyword) {
        material->Set(Property(keyword), 1.0f);
        state->lastKeyword = keyword;
    }
    const bool otherProperty = changed || property != state->lastProperty;
    if (otherProperty) {
        state->lastProperty = property;
        state->propertyId = Property(property);
    }
    if (otherProperty || color != state->lastColor) material->Set(state->propertyId, color);
    state->lastColor = color;
    if (!changed) return;

    if (material->Has(emissiveExposureWeightId)) material->Set(emissiveExposureWeightId, kExposureWeight);
    state->lastAppliedMaterial = material;
    state->initialized = true;
}

}

void ZELK_Light::Validate() {
    const ZELK_EmissiveRenderer usual;
    // The lamp's own names are filled in first, because the entries below inherit them.
    if (shaderKeywordEmissionEnable.empty()) shaderKeywordEmissionEnable = usual.shaderKeywordEmissionEnable;
    if (shaderKeywordEmissionColor.empty()) shaderKeywordEmissionColor = usual.shaderKeywordEmissionColor;
    for (ZELK_EmissiveRenderer& entry : additionalEmissiveRenderers) {
        // All four channels at zero count as not set; black with an alpha of 1 is kept.
        if (NearlyEqual(entry.emissiveColor, Color{0})) entry.emissiveColor = usual.emissiveColor;
        if (entry.shaderKeywordEmissionEnable.empty()) entry.shaderKeywordEmissionEnable = shaderKeywordEmissionEnable;
        if (entry.shaderKeywordEmissionColor.empty()) entry.shaderKeywordEmissionColor = shaderKeywordEmissionColor;
    }
}

void ZELK_Light::AcquireEmission() {
    const auto acquire = [this](auto& lens, StateHandle& state) {
        // A lens that holds a state keeps it, so a repeated call does not count it as a user
        // twice.
        if (state) return;
        const auto isLent = [&](const StateHandle& other) { return other->owned && other->material == lens.emissiveMaterial; };
        // Clearing the borrowed material makes Acquire go by this lens's own renderer and slot.
        if (std::ranges::any_of(emissiveStates, isLent)) lens.emissiveMaterial = nullptr;  // this is a copy of a lamp that was lit
        state = Acquire(lens.emissiveRenderer.get(), lens.emissiveMaterialIndex, lens.emissiveMaterial);
        if (state) lens.emissiveMaterial = state->material;
    };
    acquire(*this, *emissiveState);
    for (ZELK_EmissiveRenderer& entry : additionalEmissiveRenderers) acquire(entry, *entry.state);
}

ZELK_Light::StateHandle ZELK_Light::Acquire(Visual* renderer, int index, const std::shared_ptr<Material>& supplied) {
    // A supplied material takes precedence over the slot and is written to directly, without a
    // copy.
    std::shared_ptr<Material>* const slot = supplied ? nullptr : SlotOf(renderer, index);
    const std::shared_ptr<Material> source = slot ? *slot : supplied;
    if (!source) return nullptr;

    // For a slot, the material must match too: if something else has been put there since, the old
    // state no longer fits and a new copy is made.
    auto found = std::ranges::find_if(emissiveStates, [&](const StateHandle& state) {
        return state->material == source && (supplied || (state->renderer == renderer && state->index == index));
    });
    if (found == emissiveStates.end()) {
        State state{.material = source};
        if (slot) {
            *slot = std::make_shared<Material>(*source);
            // Keeps the original so that ReleaseEmission can put it back.
            state = {.renderer = renderer, .index = index, .original = source, .material = *slot, .owned = true};
        }
        found = emissiveStates.insert(found, std::make_shared<State>(std::move(state)));
    }
    // Each count is paired with one entry in ownedEmissiveStates, which ReleaseEmission uses to
    // take it back.
    ++(*found)->users;
    return ownedEmissiveStates->emplace_back(*found);
}

void ZELK_Light::UpdateEmission() {
    const auto apply = [this](const auto& lens, const StateHandle& state) {
        ApplyEmission(lens.emissiveMaterial, state.get(), lens.emissiveColor * currentIntensity, lens.shaderKeywordEmissionEnable,
                      lens.shaderKeywordEmissionColor);
    };
    apply(*this, *emissiveState);
    for (ZELK_EmissiveRenderer& entry : additionalEmissiveRenderers) {
        // An entry may be given its material after AcquireEmission has run; it is picked up here
        // as a supplied one.
        if (entry.emissiveMaterial && !*entry.state) *entry.state = Acquire(nullptr, 0, entry.emissiveMaterial);
        apply(entry, *entry.state);
    }
}

void ZELK_Light::ReleaseEmission() {
    for (const StateHandle& state : *ownedEmissiveStates) {
        // Other lamps still use this material, so it stays in the slot.
        if (--state->users > 0) continue;
        std::erase(emissiveStates, state);
        std::shared_ptr<Material>* const slot = state->owned ? SlotOf(state->renderer.get(), state->index) : nullptr;
        // Restores the original only while the slot still holds the copy, so a material set by
        // someone else in the meantime survives.
        if (slot && *slot == state->material) *slot = state->original;
    }
    // Emptied so that a second release cannot lower the counts again.
    ownedEmissiveStates->clear();
}
