// Writing to parts of a panel that a scene may have left out.
#pragma once

#include <string_view>

#include "engine/core/SceneObject.h"
#include "engine/ui/Image.h"
#include "engine/ui/Text.h"

namespace widgets {

inline void Show(const engine::Ref<engine::SceneObject>& object, bool shown) {
    if (engine::SceneObject* present = object.get(); present && present->Active() != shown) present->SetActive(shown);
}

inline bool Seen(const engine::Ref<engine::SceneObject>& object) { return object && object->ActiveInTree(); }

inline void Write(const engine::Ref<engine::Text>& label, std::string_view words) {
    if (engine::Text* present = label.get()) present->Set(words);
}

inline void Fill(const engine::Ref<engine::Image>& image, float amount) {
    if (engine::Image* present = image.get()) present->amount = amount;
}

template <class Graphic>
void Paint(const engine::Ref<Graphic>& graphic, engine::Color color) {
    if (Graphic* present = graphic.get()) present->color = color;
}

template <class Control>
void Allow(const engine::Ref<Control>& control, bool interactable) {
    if (Control* present = control.get()) present->interactable = interactable;
}

}
