// The workshop's sliders. They change the player's vehicle while they are dragged, and save once they rest.
#pragma once

#include <utility>

#include "ui/customization/ZELK_Customizer.h"
#include "vehicle/base/ZELK_UIComponent.h"

namespace engine {
class Slider;
class Text;
}

// Debounces the customizer's automatic save. One that is pending is never lost.
class ZELK_UI_DeferredSave : public ZELK_UIComponent {
public:
    static constexpr double kSaveDelay = 0.15;  // s of unscaled time after the last change

    void OnLateFrame() override;
    void OnDisable() override { Flush(); }

protected:
    template <class Change>
    void Apply(ZELK_Customizer& customizer, Change change) {
        if (pendingSave != &customizer) Flush();
        customizer.WithoutAutoSave(std::move(change));
        if (customizer.autoSave) Schedule(customizer);
    }

private:
    void Schedule(ZELK_Customizer& customizer);
    void Flush();

    engine::Ref<ZELK_Customizer> pendingSave;
    double saveAt = 0;  // s, unscaled
};

class ZELK_UI_CustomizationSlider : public ZELK_UI_DeferredSave {
public:
    // clang-format off
    enum class CustomizationClass {
        Cambers_Front, Cambers_Rear,
        SuspensionSprings_Front, SuspensionSprings_Rear,
        SuspensionDistances_Front, SuspensionDistances_Rear,
        SuspensionDampers_Front, SuspensionDampers_Rear,
        SuspensionTargets_Front, SuspensionTargets_Rear
    };
    // clang-format on

    CustomizationClass customizationClass = CustomizationClass::Cambers_Front;
    engine::Ref<engine::Slider> slider;     // none: the one on its object
    engine::Ref<engine::Text> sliderValue;  // optional; without decimals

    float ValueIn(const ZELK_CustomizationData& data) const;
    void OnSlider();  // for the slider's change

    void OnEnable() override;

private:
    bool FindSlider();
    void ShowValue();
};

// Mixes a colour from three sliders of 0..1.
class ZELK_ColorPickerBySliders : public ZELK_UI_DeferredSave {
public:
    enum class ColorType { WheelSmoke, Headlights, Paint };

    ColorType colorType = ColorType::WheelSmoke;
    engine::Ref<engine::Slider> redSlider, greenSlider, blueSlider;
    engine::Color color{1};  // that they show

    void ShowVehicleColor();

    void OnEnable() override { ShowVehicleColor(); }
    void OnFrame() override;

private:
    bool HasSliders() const { return redSlider && greenSlider && blueSlider; }
    engine::Color Mixed() const;
    const engine::Color* VehicleColor() const;  // null: nothing has one
    static const engine::Color* PaintOf(ZELK_Customizer& customizer);
    void Recolor(ZELK_Customizer& customizer) const;
};
