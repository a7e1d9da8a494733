#pragma once

#include <string>

#include "vehicle/base/ZELK_UIComponent.h"

namespace engine {
class FadeGroup;
class Text;
}

// The line for short messages, which anybody can fill through ZELK_Events::OnZELKUIInformer.
class ZELK_UI_Informer : public ZELK_UIComponent {
public:
    engine::Ref<engine::Text> informerText;
    engine::Ref<engine::FadeGroup> cGroup;  // of the panel; on another object than this
    float timer = 3;                        // s that a message stays, unscaled

    static ZELK_UI_Informer* Instance();  // null: the scene has none
    void Display(const std::string& info);

    void OnEnable() override;
    void OnFrame() override;
    void OnDisable() override;

private:
    void ZELK_Events_OnZELKUIInformer(const std::string& info) { Display(info); }

    inline static engine::Ref<ZELK_UI_Informer> instance;
    float time = 0;  // s left
};
