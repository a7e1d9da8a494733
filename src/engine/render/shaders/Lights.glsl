// The light that reaches a place, for both stages: sun with shadow map, sky and lamps; and the fog before it. Places are from the eye.

layout(binding = 0) uniform mediump sampler2DShadow shadowMap;
struct Light {
    vec3 position;          // from the eye, m
    float reach;            // 1 / range², 1/m²; 0 ends the list
    mediump vec3 color;
    float focus;            // of the beam: its brightness rises with focus * cosine + edge, 0..1
    vec3 direction;
    float edge;
    vec3 stretch;           // see DrawList::LightItem
};
layout(std140, binding = 1) uniform Lights { Light lights[MAX_LIGHTS]; };

// Half a texel beside a place, where the four reads of SunShadow begin. Outside the map where there are no shadows.
vec3 InShadowMap(vec3 place) {
    return shadowTexel > 0.0 ? (eyeToShadow * vec4(place, 1.0)).xyz * 0.5 + vec3(0.5 - 0.5 * vec2(shadowTexel), 0.5) : vec3(-1);
}

// 0 in the shade, 1 in the sun. Four bilinear reads half a texel round the place: the steps of an edge melt into a line.
mediump float SunShadow(vec3 inMap) {
    mediump vec2 fromMiddle = abs(inMap.xy - 0.5);
    mediump float fade = max(fromMiddle.x, fromMiddle.y) * 14.0 - 6.0;
    if (fade >= 1.0) return 1.0;
    mediump float lit = 0.25 * (texture(shadowMap, inMap) + textureOffset(shadowMap, inMap, ivec2(1, 0)) +
                                textureOffset(shadowMap, inMap, ivec2(0, 1)) + textureOffset(shadowMap, inMap, ivec2(1, 1)));
    return max(lit, fade);
}

vec3 InShelter(vec3 place) { return (eyeToShelter * vec4(place, 1.0)).xyz; }

// Share of the sky's light that comes to a place: below 1 in a shelter.
mediump float Daylight(vec3 inShelter) {
    vec3 inside = 1.0 - abs(inShelter);
    return min(inside.x, min(inside.y, inside.z)) > 0.0 ? exp2(inside.z * shelterDimming) : 1.0;
}

mediump vec3 Sunlight(mediump float daylight) { return sunlight * (daylight * daylight); }

// From sky and ground, on a surface whose normal rises so much, -1..1.
mediump vec3 Ambient(mediump float rise, mediump float daylight) {
    return mix(shelterAmbient, ambient + ambientRise * rise, daylight);
}

// How much of a light arrives, by the angle to its beam and by its distance; l points towards it.
mediump float Attenuation(Light light, vec3 l, float distanceSquared) {
    float upward = dot(l, light.stretch), cosine = -dot(l, light.direction) * inversesqrt(1.0 + upward * upward);
    mediump float beam = clamp(light.focus * cosine + light.edge, 0.0, 1.0);
    mediump float far2 = min(distanceSquared * light.reach, 1.0), edge = 1.0 - far2 * far2;
    return beam * beam * (3.0 - 2.0 * beam) * edge * edge / (0.4 + 7.0 * far2);
}

mediump float Clearness(float distance) { return exp2(-0.029 * fogDensity * distance); }
