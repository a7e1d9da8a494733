/*
 * Puts a short message on the screen and takes it away again after `timer` seconds. Messages
 * arrive through the event or a direct call of Display, which refills a countdown; OnFrame runs it
 * down and hides the panel at zero.
 */
#include "ui/hud/ZELK_UI_Informer.h"

#include "engine/animation/AnimationPlayer.h"
#include "engine/core/Time.h"
#include "engine/core/World.h"
#include "engine/ui/FadeGroup.h"
#include "ui/Widgets.h"
#include "vehicle/base/ZELK_Events.h"

using namespace engine;

ZELK_UI_Informer* ZELK_UI_Informer::Instance() {
    if (!instance) instance = World::Find<ZELK_UI_Informer>();
    return instance.get();
}

void ZELK_UI_Informer::OnEnable() { ZELK_Events::OnZELKUIInformer.Add(*this, &ZELK_UI_Informer::ZELK_Events_OnZELKUIInformer); }
void ZELK_UI_Informer::OnDisable() { ZELK_Events::OnZELKUIInformer.Remove(*this, &ZELK_UI_Informer::ZELK_Events_OnZELKUIInformer); }

void ZELK_UI_Informer::Display(const std::string& info) {
    if (!informerText || !cGroup) return;
    time = timer;
    widgets::ShowHost(cGroup, true);
    if (auto* animator = informerText->Host().Get<AnimationPlayer>()) animator->PlayFromStart();
    informerText->Set(info);
}

void ZELK_UI_Informer::OnFrame() {
    // The clamp lets the countdown end at exactly 0, which the next test relies on: 0.01 s left
    // and a frame of 0.016 s give 0.
    time = std::max(time - Time::UnscaledDelta(), 0.0f);
    if (time == 0) widgets::ShowHost(cGroup, false);
}
