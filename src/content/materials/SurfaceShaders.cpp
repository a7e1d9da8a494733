#include "content/materials/SurfaceShaders.h"

using namespace engine;

namespace content {

Shader SurfaceShaders::Paint() {
    return {.name = "Paint",
            .properties = {{"_BaseColor", Color{0.8f, 0.1f, 0.08f, 1}},
                           {"_RimColor", Color{0}},
                           {"_EmissionColor", Color{0}},
                           {"_EMISSION", Color{0}}},
            .surface = R"(
    float facing = max(dot(surface.normal, toEye), 0.0);
    surface.color = mix(_BaseColor.rgb, _RimColor.rgb, _RimColor.a * pow(1.0 - facing, 3.0));

    // Each flake of half a millimetre is tilted its own way. They melt together where they are smaller than a pixel.
    float seen = clamp(1.5 - length(fwidth(objectPosition)) * 1500.0, 0.0, 1.0);
    vec3 flake = floor(objectPosition * 2000.0);
    vec3 tilt = vec3(Hash(flake), Hash(flake + 17.0), Hash(flake + 43.0)) - 0.5;
    surface.normal = normalize(surface.normal + tilt * 0.35 * seen);
    surface.metal = 0.45;
    surface.roughness = 0.38;
    surface.clearCoat = 1.0;
    surface.emission = _EmissionColor.rgb * _EMISSION.x;
)"};
}

Shader SurfaceShaders::Glass() {
    return {.name = "Glass", .blend = Shader::Blend::Fade, .properties = {{"_BaseColor", Color{0.05f, 0.07f, 0.08f, 0.7f}}}, .surface = R"(
    surface.color = _BaseColor.rgb;
    surface.alpha = _BaseColor.a;
    surface.roughness = 0.03;
)"};
}

Shader SurfaceShaders::Lens() {
    return {.name = "Lens",
            .properties = {{"_BaseColor", Color{0.85f, 0.87f, 0.9f, 1}}, {"_EmissionColor", Color{0}}, {"_EMISSION", Color{0}}},
            .surface = R"(
    // Fluted glass before a mirror.
    float flute = mix(0.5, abs(fract(objectPosition.x * 60.0) - 0.5) * 2.0, clamp(1.5 - fwidth(objectPosition.x) * 240.0, 0.0, 1.0));
    surface.color = _BaseColor.rgb * (0.75 + 0.25 * flute);
    surface.metal = 0.1;
    surface.roughness = 0.4;
    surface.clearCoat = 1.0;
    surface.emission = _EmissionColor.rgb * _EMISSION.x;
)"};
}

Shader SurfaceShaders::Tyre() {
    return {.name = "Tyre",
            .properties = {{"_BaseColor", Color{0.2f, 0.2f, 0.21f, 1}}, {"_Radius", Color{0.32f}}, {"_Width", Color{0.22f}}},
            .surface = R"(
    float radius = length(objectPosition.yz), around = atan(objectPosition.y, objectPosition.z) / 6.2831853;
    float across = objectPosition.x / _Width.x;
    float tread = smoothstep(0.93, 0.955, radius / _Radius.x);

    // Four grooves run around, and slanted cuts part the blocks between them.
    float ribs = smoothstep(0.04, 0.10, abs(fract(across * 5.0 + 0.5) - 0.5));
    float cuts = smoothstep(0.06, 0.14, abs(fract(around * 64.0 + abs(across) * 2.5) - 0.5));
    float block = mix(1.0, ribs * cuts, tread);

    float rings = 0.5 + 0.5 * cos(radius * 900.0);
    surface.color = _BaseColor.rgb * mix(0.94 + 0.12 * rings, 0.45 + 0.6 * block, tread);
    surface.color *= 0.92 + 0.16 * Noise(objectPosition * 70.0);
    surface.roughness = mix(0.62, 0.85, tread);
)"};
}

Shader SurfaceShaders::Asphalt() {
    return {.name = "Asphalt", .properties = {{"_BaseColor", Color{0.40f, 0.40f, 0.41f, 1}}}, .surface = R"(
    // Stones of a centimetre on patches of wear.
    vec2 place = OnSurface();
    float wear = 0.6 * Noise(kAskew * place * 0.23) + 0.4 * Noise(place * 1.3);
    float grain = Detail(place, 160.0), stone = Detail(kAskew * place, 75.0);
    surface.color = _BaseColor.rgb * vertexColor.rgb * (0.93 + 0.12 * (wear - 0.5) + 0.36 * (grain - 0.5) + 0.30 * (stone - 0.5));
    surface.normal = Bumped(surface.normal, grain * 0.0015 + stone * 0.002);
    surface.roughness = 0.80 - 0.18 * wear;
)"};
}

Shader SurfaceShaders::Grass() {
    return {.name = "Grass", .properties = {{"_BaseColor", Color{0.36f, 0.50f, 0.22f, 1}}}, .surface = R"(
    // Ridges of noise look like blades; tufts and clumps are what is left of them from afar.
    vec2 place = OnSurface(), askew = kAskew * place;
    float meadow = 0.6 * Noise(askew * 0.07) + 0.4 * Noise(place * 0.4);
    float clumps = Detail(askew, 1.7), tufts = Detail(place, 6.0);
    float blades = 1.0 - abs(Detail(askew + tufts * 0.1, 34.0) * 2.0 - 1.0) - 0.5 * abs(Detail(place, 71.0) * 2.0 - 1.0);
    blades = mix(0.5, blades, Seen(34.0));
    surface.color = _BaseColor.rgb * vertexColor.rgb * (0.90 + 0.22 * (meadow - 0.5) + 0.22 * (clumps - 0.5) + 0.30 * (tufts - 0.5) + 0.55 * (blades - 0.5));
    surface.color *= mix(vec3(1), vec3(1.16, 1.04, 0.80), meadow * meadow);

    // Blades let the sun through.
    float through = max(dot(-toEye, toSun.xyz), 0.0);
    surface.color *= mix(vec3(1), vec3(1.20, 1.20, 0.95), through * through);
    surface.roughness = 0.95;
)"};
}

Shader SurfaceShaders::Smoke() {
    return {.name = "Smoke", .blend = Shader::Blend::Fade, .properties = {{"_BaseColor", Color{1}}}, .surface = R"(
    float away = length(uv * 2.0 - 1.0);
    surface.color = _BaseColor.rgb * vertexColor.rgb;
    surface.alpha = _BaseColor.a * vertexColor.a * (1.0 - smoothstep(0.1, 1.0, away)) * (0.5 + 0.7 * Noise(uv * 3.5));
    surface.shine = 0.0;
)"};
}

}
