#pragma once

#include <memory>
#include <string>

#include "engine/core/Component.h"

namespace engine {
class Material;
}

// A decoration: turns the glow of one object of the scene through all hues.
class ZELK_RainbowEmission : public engine::Component {
public:
    std::string targetName = "Plane";
    float cycleSpeed = 0.25f;  // turns of the hue circle per second
    float intensity = 1;

    void OnStart() override;
    void OnFrame() override;

private:
    std::shared_ptr<engine::Material> targetMaterial;  // the object's own
    float hue = 0;                                     // 0..1
};
