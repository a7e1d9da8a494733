#pragma once

#include "engine/core/Component.h"

namespace engine {
class FadeGroup;
}

// Fades a page in whenever it is shown, and out before it goes. The page needs a FadeGroup.
class ZELK_UI_PageFader : public engine::Component {
public:
    float duration = 0.2f;  // s, unscaled

    void FadeOutAndDisable();
    static void Close(engine::SceneObject* page);  // through its fader, or at once without one

    void OnCreate() override;
    void OnEnable() override;

private:
    void Restart(engine::Routine fade);
    engine::Routine FadeIn();
    engine::Routine FadeOut();
    engine::Routine Fade(float from, float to);
    void SetAlpha(float alpha);

    engine::Ref<engine::FadeGroup> canvasGroup;
    float defAlpha = 1;  // of the page when it is fully there
};
