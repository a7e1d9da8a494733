// Writing to parts of a panel that a scene may have left out.
#pragma once

#include <cmath>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/core/SceneObject.h"
#include "engine/ui/Image.h"
#include "engine/ui/Text.h"

namespace widgets {

inline constexpr float kLeastType = 12;  // pixels, of text on the smallest desktop screen

inline void Show(const engine::Ref<engine::SceneObject>& object, bool shown) {
    if (engine::SceneObject* present = object.get(); present && present->Active() != shown) present->SetActive(shown);
}

template <class Part>
void ShowHost(const engine::Ref<Part>& part, bool shown) {
    if (Part* present = part.get()) Show(&present->Host(), shown);
}

// Gives what Restore needs to bring back exactly those that were shown.
inline std::vector<bool> HideAll(std::span<const engine::Ref<engine::SceneObject>> roots) {
    std::vector<bool> wasShown;
    for (const engine::Ref<engine::SceneObject>& root : roots) {
        wasShown.push_back(root && root->Active());
        Show(root, false);
    }
    return wasShown;
}

inline void Restore(std::span<const engine::Ref<engine::SceneObject>> roots, const std::vector<bool>& wasShown) {
    for (std::size_t i = 0; i < roots.size(); ++i) Show(roots[i], i >= wasShown.size() || wasShown[i]);
}

inline bool Seen(const engine::Ref<engine::SceneObject>& object) { return object && object->ActiveInTree(); }

inline void Write(const engine::Ref<engine::Text>& label, std::string_view words) {
    if (engine::Text* present = label.get()) present->Set(words);
}

// Notes what is to be shown. False: it is shown already.
template <class Shown, class Value>
bool Changes(Shown& shown, const Value& value) {
    return std::exchange(shown, value) != value;
}

inline void Fill(const engine::Ref<engine::Image>& image, float amount) {
    if (engine::Image* present = image.get()) present->amount = amount;
}

template <class Graphic>
void Paint(const engine::Ref<Graphic>& graphic, engine::Color color) {
    if (Graphic* present = graphic.get()) present->color = color;
}

// 0 to 1 and back, in two units of time
inline float PingPong(double time) { return 1 - std::abs(static_cast<float>(std::fmod(time, 2.0)) - 1); }

inline std::string Percent(float share) { return std::to_string(engine::RoundToInt(share * 100)) + "%"; }

template <class Control>
void Allow(const engine::Ref<Control>& control, bool interactable) {
    if (Control* present = control.get()) present->interactable = interactable;
}

}
