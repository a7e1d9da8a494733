// The light that reaches a place, for both stages: sun with shadow map, sky and lamps; and the fog before it. Places are from the eye.

const float kSunPower = 1.9, kSkyPower = 0.42;

layout(binding = 0) uniform sampler2DShadow shadowMap;
struct Light {
    vec3 position;          // from the eye, m
    float range;            // m
    vec3 color;
    vec3 direction;
    float cosine;           // of half the beam; below 0: to all sides
    vec3 stretch;           // see DrawList::LightItem
};
layout(std140, binding = 1) uniform Lights { Light lights[MAX_LIGHTS]; };

// 0 in the shade, 1 in the sun.
float SunShadowAt(vec3 place) {
    if (shadowTexel == 0.0) return 1.0;
    vec3 map = (eyeToShadow * vec4(place, 1.0)).xyz * 0.5 + 0.5;
    vec2 fromMiddle = abs(map.xy * 2.0 - 1.0);
    float fade = smoothstep(0.85, 1.0, max(fromMiddle.x, fromMiddle.y));
    if (fade >= 1.0) return 1.0;

    // A tent filter three texels wide from four bilinear reads (Castano 2013): the steps of an edge melt into a line.
    vec2 texels = map.xy / shadowTexel + 0.5, corner = floor(texels), within = texels - corner;
    vec2 lowWeight = 3.0 - 2.0 * within, highWeight = 1.0 + 2.0 * within;
    vec2 low = (corner - 1.5 + (2.0 - within) / lowWeight) * shadowTexel, high = (corner + 0.5 + within / highWeight) * shadowTexel;
    mediump vec4 reads = vec4(texture(shadowMap, vec3(low, map.z)), texture(shadowMap, vec3(high.x, low.y, map.z)),
                      texture(shadowMap, vec3(low.x, high.y, map.z)), texture(shadowMap, vec3(high, map.z)));
    vec2 across = vec2(lowWeight.x, highWeight.x);
    float lit = dot(reads, vec4(across * lowWeight.y, across * highWeight.y));
    return mix(lit / 16.0, 1.0, fade);
}

// Share of the sky's light that comes to a place: below 1 in a shelter.
float Daylight(vec3 place) {
    vec3 inside = shelterHalfSize - abs((eyeToShelter * vec4(place, 1.0)).xyz);
    return all(greaterThan(inside, vec3(0))) ? exp(-inside.z / shelterDepth) : 1.0;
}

vec3 Sunlight(float daylight) { return sun * (kSunPower * daylight * daylight); }

// From sky and ground, on a surface whose normal rises so much, -1..1.
vec3 Ambient(float rise, float daylight) {
    mediump vec3 upper = Paler(mix(skyHorizon, skyAbove, 0.35), 0.45);
    mediump vec3 lower = skyBelow * (1.0 + 2.4 * Sunlight(daylight) * max(toSun.y, 0.0));      // the ground throws sunlight up
    return mix(shelterAmbient, mix(lower, upper, 0.5 + 0.5 * rise) * kSkyPower, daylight);
}

// How much of a light arrives, by the angle to its beam and by its distance; l points towards it.
float Attenuation(Light light, vec3 l, float distanceSquared) {
    float beam = 1.0;
    if (light.cosine >= 0.0) {
        vec3 inRoundBeam = normalize(l + light.stretch * dot(l, light.stretch));
        beam = smoothstep(light.cosine, mix(light.cosine, 1.0, 0.8), -dot(inRoundBeam, light.direction));
    }
    float far2 = distanceSquared / (light.range * light.range), edge = max(1.0 - far2 * far2, 0.0);
    return beam * edge * edge / (0.4 + 7.0 * far2);
}

float Clearness(float distance) { return exp(-distance * fogDensity * 0.02); }
vec3 FogColor(vec3 sight) { return SkyLight(normalize(vec3(sight.x, max(sight.y, 0.03), sight.z)), 0.3); }
