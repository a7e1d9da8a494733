#pragma once

#include <vector>

#include "vehicle/base/ZELK_Component.h"

namespace engine {
class Light;
class Visual;
}

// A police light bar. With reflectors it burns steadily while they spin; without, red and blue give double flashes in turn.
class ZELK_PoliceLights : public ZELK_Component {
public:
    enum class SirenMode { Off, On };
    using Lights = std::vector<engine::Ref<engine::Light>>;
    using Bulbs = std::vector<engine::Ref<engine::Visual>>;

    SirenMode sirenMode = SirenMode::Off;
    Lights redLights, blueLights;
    Bulbs redBulbs, blueBulbs;                                         // with materials that can glow
    float emissionIntensity = 8;                                       // of a lit bulb
    std::vector<engine::Ref<engine::SceneObject>> rotatingReflectors;  // each spins about its own y
    float rotationSpeed = 360;                                         // degrees/s
    Lights whiteLights;                                                // lit only in a bar with reflectors
    Bulbs whiteBulbs;

    void SetSiren(bool state);
    bool HasRotators() const { return !rotatingReflectors.empty(); }

    void OnEnable() override;
    void OnFrame() override;
    void OnDisable() override;

private:
    void Spin();
    void Flash();
    void ApplyState(bool red, bool blue);
    void ApplyGroup(const Lights& lights, const Bulbs& bulbs, engine::Color color, bool on) const;

    double startedAt = 0;  // s, when the pattern of flashes began
    bool redActive = false, blueActive = false;
};
