#include "selfcheck/ZELK_Undo.h"

#include "engine/core/Finally.h"
#include "engine/core/World.h"

using namespace engine;

void ZELK_Undo::Restore() {
    while (!steps.empty()) {
        const Finally putBack{std::move(steps.back())};
        steps.pop_back();
    }
}

void ZELK_Undo::SetEnabled(Component* component, bool enabled) {
    if (!component) return;
    Add([kept = Ref(component), was = component->Enabled()] {
        if (kept) kept->SetEnabled(was);
    });
    component->SetEnabled(enabled);
}

void ZELK_Undo::SetActive(SceneObject* object, bool active) {
    if (!object) return;
    Add([kept = Ref(object), was = object->Active()] {
        if (kept) kept->SetActive(was);
    });
    object->SetActive(active);
}

void ZELK_Undo::Destroy(Object& made) {
    Add([kept = Ref(&made)] { World::Destroy(kept); });
}
