/*
 * Runs fades as routines that change the alpha of a FadeGroup frame by frame. Restart stops the
 * running fade first, so fading in and out never compete for the alpha.
 */
#include "ui/ZELK_UI_PageFader.h"

#include "engine/core/Time.h"
#include "engine/ui/FadeGroup.h"

using namespace engine;

void ZELK_UI_PageFader::OnCreate() {
    canvasGroup = Host().Get<FadeGroup>();
    if (canvasGroup) defAlpha = canvasGroup->alpha;
}

void ZELK_UI_PageFader::OnEnable() { Restart(FadeIn()); }

void ZELK_UI_PageFader::FadeOutAndDisable() {
    // A page that is not visible has nothing to fade, so it is switched off directly.
    if (Host().ActiveInTree()) Restart(FadeOut());
    else Host().SetActive(false);
}

void ZELK_UI_PageFader::Close(SceneObject* page) {
    if (!page) return;
    if (auto* fader = page->Get<ZELK_UI_PageFader>()) fader->FadeOutAndDisable();
    else page->SetActive(false);
}

void ZELK_UI_PageFader::Restart(Routine fade) {
    if (!canvasGroup) canvasGroup = Host().Get<FadeGroup>();
    StopRoutines();
    StartRoutine(std::move(fade));
}

Routine ZELK_UI_PageFader::FadeIn() {
    co_await Fade(0, 1);
    SetAlpha(defAlpha);
}

Routine ZELK_UI_PageFader::FadeOut() {
    // Starting from the present alpha avoids a jump when a fade-in is cut short.
    co_await Fade(canvasGroup ? canvasGroup->alpha : 0, 0);
    SetAlpha(0);
    Host().SetActive(false);
}

Routine ZELK_UI_PageFader::Fade(float from, float to) {
    // A duration of 0 skips the loop, leaving the callers to set the final alpha.
    for (float elapsed = 0; elapsed < duration;) {
        elapsed += Time::UnscaledDelta();
        SetAlpha(Mix(from, to, elapsed / duration));
        co_await NextFrame();
    }
}

void ZELK_UI_PageFader::SetAlpha(float alpha) {
    if (canvasGroup) canvasGroup->alpha = alpha;
}
