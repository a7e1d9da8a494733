#pragma once

#include <vector>

#include "engine/math/Gradient.h"
#include "vehicle/base/ZELK_UIComponent.h"

namespace engine {
class FadeGroup;
class Image;
class Slider;
}
class ZELK_CarController;

// The outline of the player's vehicle with its damaged zones, flat tyres, heat and fire. Sits beside the ZELK_UIManager.
class ZELK_SportyDamageUI : public ZELK_UIComponent {
public:
    enum class DisplayMode { AlwaysOn, ShowOnCollision };

    engine::Ref<engine::FadeGroup> canvasGroup;  // on another object than this
    DisplayMode displayMode = DisplayMode::ShowOnCollision;
    float visibilityDuration = 5;        // s after a hit, a new flat or a fire, unscaled
    float fadeSpeed = 3;                 // alpha a second
    float minCollisionForce = 2.5f;      // m/s of a hit
    bool holdWhileCritical = true;       // stays with a flat, a fire or a hot engine
    float criticalHeatThreshold = 0.5f;  // 0..1

    engine::Ref<engine::Image> frontZoneGlow, rearZoneGlow, leftZoneGlow, rightZoneGlow;
    std::vector<engine::Ref<engine::Image>> wheelFlatIcons;  // in the order of the vehicle's wheels
    engine::Ref<engine::Slider> tempSlider, fireIntensitySlider;
    engine::Ref<engine::Image> tempGaugeFill;
    engine::Ref<engine::SceneObject> fireWarningBadge;
    engine::Color normalColor{1};     // of an intact zone; alpha 0 hides it
    engine::Gradient healthGradient;  // from destroyed to intact; with fewer than two colours: red, yellow, cyan

    bool IsInCriticalState(ZELK_CarController* car) const;
    void UpdateZoneGlow(engine::Image* zoneGlow, float health01) const;

    void OnEnable() override;
    void OnStart() override;
    void OnFrame() override;
    void OnDisable() override;

private:
    void ZELK_Events_OnZELKCollision(ZELK_CarController& car, const engine::Collision& collision);
    bool MustHide(ZELK_CarController* car) const;
    bool NoticeNews(ZELK_CarController& car);  // true: something got worse
    void Fade(ZELK_CarController& car);
    void ShowFlats(ZELK_CarController& car);
    void ShowHeat(ZELK_CarController& car);

    float visibilityTimer = 0;  // s left
    float lastDamageRatio = 0;
    std::vector<bool> lastFlatStates;
    bool lastOnFireState = false;
};
