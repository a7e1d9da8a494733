#include "content/materials/SceneMaterials.h"

#include <vector>

#include "content/materials/Materials.h"
#include "content/materials/SurfaceShaders.h"
#include "engine/render/Material.h"
#include "engine/render/Shader.h"

using engine::Color;
using engine::Material;
using engine::Shader;
namespace SurfaceShaders = content::SurfaceShaders;

namespace {

std::shared_ptr<Material> Make(const std::shared_ptr<const Shader>& shader, Color color) {
    auto material = std::make_shared<Material>(shader);
    material->Set("_BaseColor", color);
    return material;
}

// Meadows, and all that is loose: one shader, since each takes a while to be made.
std::shared_ptr<const Shader> Soft() {
    static const auto shader = std::make_shared<const Shader>(SurfaceShaders::Grass());
    return shader;
}

Shader Hard() {
    Shader hard = SurfaceShaders::Asphalt();
    hard.name = "Hard ground";
    hard.properties.emplace_back("_Wet", Color{0});
    hard.surface += R"(
    surface.roughness = mix(surface.roughness, 0.12 + 0.3 * wear, _Wet.x);

    // Joints between slabs of eight metres tell speed where nothing else does. Far away they are thinner than a pixel.
    vec2 toJoint = 4.0 - abs(mod(place, 8.0) - 4.0), pixels = max(fwidth(place), 0.001);
    vec2 joints = clamp(0.5 + (0.02 - toJoint) / pixels, 0.0, 1.0) * min(0.04 / pixels, 1.0);
    surface.color *= 1.0 - 0.35 * max(joints.x, joints.y) * (1.0 - _Wet.x);
)";
    return hard;
}

Shader PaintedRoad() {
    Shader road = SurfaceShaders::Asphalt();
    road.name = "Road";
    road.surface += R"(
    // Long streaks and two tracks in each lane, which tyres polish. Here and there a piece was mended.
    float across = abs(uv.x), soft = max(fwidth(uv.x), 0.004), softAlong = max(fwidth(uv.y), 0.004);
    float streaks = Noise(vec2(uv.x * 1.9, uv.y * 0.05)), track = smoothstep(0.6, 0.0, abs(abs(across - 2.1) - 0.78));
    surface.color *= 1.0 + 0.16 * (streaks - 0.5) - 0.14 * track;
    vec2 cell = vec2(uv.x / 2.1, uv.y / 23.0), inCell = abs(fract(cell) - 0.5) * vec2(2.1, 23.0);
    float chance = Hash(floor(cell) + 5.0), inside = min(0.95 - inCell.x, 12.0 * chance - 8.5 - inCell.y);
    float mended = smoothstep(-soft - softAlong, soft + softAlong, inside), seam = mended * (1.0 - smoothstep(0.03, 0.04 + soft + softAlong, inside));
    surface.color *= 1.0 - 0.08 * mended - 0.14 * seam;
    surface.roughness -= 0.1 * track;

    // Lines at both edges, dashes in the middle; outside kerb stones, painted where alpha is low. Edges are one pixel soft.
    float edgeLine = 1.0 - smoothstep(0.07 - soft, 0.07 + soft, abs(across - 4.2));
    float dash = abs(fract(uv.y / 12.0) * 12.0 - 6.0);
    float middleLine = (1.0 - smoothstep(0.06 - soft, 0.06 + soft, across)) * (1.0 - smoothstep(2.0 - softAlong, 2.0 + softAlong, dash));
    float line = max(edgeLine, middleLine) * (0.72 + 0.25 * wear + 0.3 * (stone - 0.5));
    surface.color = mix(surface.color, vec3(0.88, 0.87, 0.83), line);

    float kerb = smoothstep(4.5 - soft, 4.5 + soft, across);
    float joint = smoothstep(0.012, 0.012 + softAlong, abs(fract(uv.y) - 0.5));
    vec3 slab = mix(vec3(0.62, 0.61, 0.58), mod(floor(uv.y + 0.5), 2.0) < 0.5 ? vec3(0.72, 0.13, 0.10) : vec3(0.86, 0.85, 0.82), 1.0 - vertexColor.a);
    surface.color = mix(surface.color, slab * (0.85 + 0.2 * wear) * mix(0.75, 1.0, joint), kerb);

    // Grass creeps over the outer edge of the stones.
    float grown = across - 5.03 + 0.1 * Noise(uv * 2.3) + 0.07 * Detail(uv, 19.0) + 0.03 * grain;
    surface.color = mix(surface.color, vec3(0.30, 0.38, 0.15) * (0.65 + 0.7 * grain), smoothstep(-soft, soft, grown));
)";
    return road;
}

}

std::shared_ptr<Material> content::SceneMaterials::Road() {
    static const auto material = Make(std::make_shared<const Shader>(PaintedRoad()), {0.345f, 0.35f, 0.36f, 1});
    return material;
}

std::shared_ptr<Material> content::SceneMaterials::Of(Ground ground) {
    static const auto materials = [] {
        const auto hard = std::make_shared<const Shader>(Hard());
        // By Ground
        std::vector made{Make(hard, {0.42f, 0.42f, 0.42f, 1}),   Make(Soft(), {0.58f, 0.55f, 0.50f, 1}),
                         Make(Soft(), {0.33f, 0.43f, 0.21f, 1}), Make(Soft(), {0.80f, 0.70f, 0.48f, 1}),
                         Make(hard, {0.27f, 0.28f, 0.30f, 1}),   Make(hard, {0.80f, 0.88f, 0.93f, 1}),
                         Make(hard, {0.55f, 0.52f, 0.48f, 1})};
        for (const Ground wet : {Ground::Wet, Ground::Ice}) made[static_cast<std::size_t>(wet)]->Set("_Wet", 1);
        return made;
    }();
    return materials.at(static_cast<std::size_t>(ground));
}

std::shared_ptr<Material> content::SceneMaterials::Land() {
    static const auto material = Make(Soft(), Color(1));
    return material;
}

std::shared_ptr<Material> content::SceneMaterials::Steel() {
    static const auto material = Plain({0.66f, 0.68f, 0.70f, 1}, 0.5f, 0.7f);
    return material;
}

std::shared_ptr<Material> content::SceneMaterials::VertexColored() {
    static const auto material = [] {
        Shader things = Shader::Plain();
        things.name = "Things";
        things.surface += R"(
    if (vertexColor.a < 0.99) {
        // Tufts of leaves, that melt together far away.
        float near = clamp(1.4 - length(fwidth(fromEye)) * 4.0, 0.0, 1.0), tufts = 0.5;
        if (near > 0.0) tufts = mix(0.5, 0.6 * Noise(position * 3.1) + 0.4 * Noise(position * 9.0), near);
        surface.color *= 0.7 + 0.6 * tufts;
        surface.normal = Bumped(surface.normal, tufts * 0.22 * near);
        surface.roughness = 0.95;
    } else if (Seen(4.0) > 0.0) {
        surface.color *= 1.0 + Seen(4.0) * (0.24 * Noise(objectPosition * vec3(3.0, 11.0, 3.0)) - 0.12);       // weathered
    }
)";
        return Make(std::make_shared<const Shader>(std::move(things)), Color(1));
    }();
    return material;
}
