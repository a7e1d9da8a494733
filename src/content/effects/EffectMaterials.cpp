/*
 * Builds the materials of particles, skidmarks and blurred wheels from shader descriptions. The
 * four for particles are made on first request and then shared, so a change to one shows wherever
 * it is used; they also share one puff picture, which is computed here from noise. Skidmarks and
 * wheel blur instead get a new material per call over a shared shader, since colour, furrow or
 * radius differ between them.
 */
#include "content/effects/EffectMaterials.h"

#include <cmath>
#include <vector>

#include "content/effects/Flame.glsl.h"
#include "content/effects/Grit.glsl.h"
#include "content/effects/Skidmark.glsl.h"
#include "content/effects/Smoke.glsl.h"
#include "content/effects/Spark.glsl.h"
#include "content/effects/WheelBlur.glsl.h"
#include "engine/math/Noise.h"
#include "engine/render/Material.h"
#include "engine/render/Shader.h"
#include "engine/render/Texture.h"

using namespace engine;

namespace {

// Among what is transparent: marks lie below shadows and pools of light, and what glows shines through smoke.
constexpr int kSkidmarkOrder = -20, kGritOrder = 10, kSmokeOrder = 11, kGlowOrder = 12;

// 0..1, billows of several sizes (turbulence after Perlin 1985).
float Billows(Vector2 place) {
    // Folding the noise at 0.5 leaves creases between round billows. A noise of 0.7 in the first
    // octave adds 0.55 * 3 * 0.2 = 0.33. Each further octave has half the weight and 2.1 times the
    // detail, and is shifted so that the octaves do not line up at the origin.
    float sum = 0, weight = 0.55f;
    for (int octave = 0; octave < 4; ++octave, weight *= 0.5f, place = place * 2.1f + 7.3f)
        sum += weight * 3 * std::abs(Noise(place.x, place.y) - 0.5f);
    // The weights add up to about 1.03 and are tripled, so strong noise can pass 1.
    return Clamp01(sum);
}

// Of a puff at a place in -1..1: a ball, eaten away by billows.
float Thickness(Vector2 place) {
    const float ball = 1 - glm::dot(place, place);
    // Zero on and outside the unit circle, which keeps the corners of the picture empty. In the
    // middle, where ball is 1, billows of 0.5 give 1 * (0.45 + 0.55) - 0.04 = 0.96 before
    // smoothing. The last factor fades the rim, where ball is under a third, from about 0.82 of
    // the radius outwards.
    return ball <= 0 ? 0 : SmoothStep(ball * (0.45f + 1.1f * Billows(place * 1.5f + 20.0f)) - 0.04f) * Clamp01(ball * 3);
}

// Alpha: its thickness. Red and green: which way its surface slopes, for the light. Blue: fine wisps.
const std::shared_ptr<Texture>& PuffTexture() {
    static const auto texture = [] {
        constexpr int kSize = 96;
        constexpr float kStep = 0.07f;  // over which slopes are measured
        std::vector<Color> pixels;
        for (int y = 0; y < kSize; ++y)
            for (int x = 0; x < kSize; ++x) {
                // The centre of the pixel: x runs from about -0.99 at 0 to 0.99 at 95, the same on
                // both sides.
                const Vector2 place = (Vector2(x, y) + 0.5f) / (kSize / 2.0f) - 1.0f;
                const float thickness = Thickness(place);
                // Positive where the puff gets thinner towards greater x or y, so it points
                // outwards, as the place itself does.
                const Vector2 slope = thickness - Vector2(Thickness(place + Vector2(kStep, 0)), Thickness(place + Vector2(0, kStep)));
                // A slope has a sign and a colour has none, so 0.5 stands for flat.
                pixels.emplace_back(0.5f + 0.3f * place + 1.3f * slope, Billows(place * 2.3f + 50.0f), thickness);
            }
        // Clamped, so that filtering at one edge does not take in the opposite one.
        return Texture::FromPixels(kSize, kSize, pixels, Texture::Wrap::Clamp);
    }();
    return texture;
}

std::shared_ptr<Material> ParticleMaterial(Shader shader) {
    // Must happen before the shader is moved into its const shared form, and under the same name
    // that Set uses below.
    shader.textures = {"_Puff"};
    auto material = std::make_shared<Material>(std::make_shared<const Shader>(std::move(shader)));
    material->Set("_Puff", PuffTexture());
    return material;
}

}

const std::shared_ptr<Material>& content::SmokeMaterial() {
    static const auto material = ParticleMaterial(
        {.name = "Smoke", .blend = Shader::Blend::Fade, .litPerVertex = true, .order = kSmokeOrder, .surface = glsl::kSmoke});
    return material;
}

const std::shared_ptr<Material>& content::GritMaterial() {
    static const auto material =
        ParticleMaterial({.name = "Grit", .blend = Shader::Blend::Fade, .litPerVertex = true, .order = kGritOrder, .surface = glsl::kGrit});
    return material;
}

const std::shared_ptr<Material>& content::SparkMaterial() {
    // Adding makes overlapping sparks brighter and never darkens what lies behind them.
    static const auto material =
        ParticleMaterial({.name = "Spark", .blend = Shader::Blend::Add, .lit = false, .order = kGlowOrder, .surface = glsl::kSpark});
    return material;
}

const std::shared_ptr<Material>& content::FlameMaterial() {
    // Unlit like sparks, but faded over the background, so dense flames cover it instead of adding
    // up towards white.
    static const auto material =
        ParticleMaterial({.name = "Flame", .blend = Shader::Blend::Fade, .lit = false, .order = kGlowOrder, .surface = glsl::kFlame});
    return material;
}

std::shared_ptr<Material> content::SkidmarkMaterial(Color color, float furrow) {
    // The properties hold only defaults; both are replaced for each material below.
    static const auto shader = std::make_shared<const Shader>(Shader{.name = "Skidmark",
                                                                     .blend = Shader::Blend::Fade,
                                                                     .onGround = true,
                                                                     .order = kSkidmarkOrder,
                                                                     .properties = {{"_BaseColor", Color{0}}, {"_Furrow", Color{0}}},
                                                                     .surface = glsl::kSkidmark});
    auto material = std::make_shared<Material>(shader);
    material->Set("_BaseColor", color);
    material->Set("_Furrow", furrow);
    return material;
}

std::shared_ptr<Material> content::WheelBlurMaterial(float discRadius) {
    // Only the radius is set per material. The blur intensity stays at its default of 0 here.
    static const auto shader = std::make_shared<const Shader>(
        Shader{.name = "Wheel Blur",
               .blend = Shader::Blend::Fade,
               .properties = {{"_BaseColor", Color{0.72f, 0.73f, 0.75f, 1}}, {"_Radius", Color{1}}, {"_BlurIntensity", Color{0}}},
               .surface = glsl::kWheelBlur});
    auto material = std::make_shared<Material>(shader);
    material->Set("_Radius", discRadius);
    return material;
}
