// Lights the vertices of billboards as something that scatters to all sides, such as smoke (Gouraud shading).

// The colour as the picture shows it. Height: of the vertex above the ground, in whose shadow it must not lie.
vec3 Scatter(vec3 color, vec3 place, float height) {
    const float kSunShare = 0.55, kLampShare = 0.3;     // of what a surface gets that faces the light
    place.y += max(0.25 - height, 0.0);
    float daylight = Daylight(InShelter(place));
    vec3 light = 1.3 * Ambient(0.6, daylight) + Sunlight(daylight) * kSunShare * mix(0.15, 1.0, SunShadow(InShadowMap(place)));
    for (int i = 0; i < MAX_LIGHTS && lights[i].reach > 0.0; ++i) {
        vec3 way = lights[i].position - place;
        light += lights[i].color * kLampShare * Attenuation(lights[i], normalize(way), dot(way, way));
    }
    vec3 sight = normalize(place);
    return ToneMap(mix(FogColor(sight.y, dot(sight, toSun)) * daylight, Linear(color) * light, Clearness(length(place))));
}
