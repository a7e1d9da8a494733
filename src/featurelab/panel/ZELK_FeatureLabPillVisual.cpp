/*
 * Draws a switch by following its toggle: nobody reports a change, as OnLateFrame reads the value
 * itself. Bind has to hand over the three widgets before anything moves.
 */
#include "featurelab/panel/ZELK_FeatureLabPillVisual.h"

#include "engine/core/Time.h"
#include "engine/math/Scalar.h"
#include "engine/ui/Element.h"
#include "engine/ui/Image.h"
#include "engine/ui/Toggle.h"
#include "featurelab/panel/ZELK_FeatureLabUIFactory.h"

using namespace engine;
using UI = ZELK_FeatureLabUIFactory;

void ZELK_FeatureLabPillVisual::Bind(Toggle& targetToggle, Image& trackImage, Image& knobImage) {
    toggle = &targetToggle;
    track = &trackImage;
    knob = &knobImage;
}

void ZELK_FeatureLabPillVisual::OnLateFrame() {
    if (!toggle || !track || !knob) return;
    const float target = toggle->Value() ? 1 : 0;
    if (NearlyEqual(blend, target)) return;
    // A full swing takes 1/8 s at a BlendSpeed of 8. The -1 set by OnEnable equals neither target,
    // so the first frame gets past the check above and jumps.
    blend = blend < 0 ? target : StepTo(blend, target, BlendSpeed * Time::UnscaledDelta());

    const float eased = SmoothStep(blend);
    UI::RectOf(*knob).position.x = Mix(KnobXOff, KnobXOn, eased);
    knob->color = Mix(KnobOff, UI::Accent, eased);
    track->color = Mix(TrackOff, TrackOn, eased);
}
