// The sky with stars, clouds and the disc of the sun.

in vec3 direction;
out vec4 result;

// At most one in each cell of a grid round the eye. They come out as the sky darkens.
vec3 Stars(vec3 d) {
    const float kCells = 70.0;
    float pixel = length(fwidth(d)) * kCells;
    float night = 1.0 - smoothstep(0.04, 0.14, skyAbove.b);
    if (night == 0.0) return vec3(0);

    vec3 cell = floor(d * kCells);
    vec3 star = cell + 0.3 + 0.4 * vec3(Hash(cell + 11.0), Hash(cell + 23.0), Hash(cell + 37.0));
    float away = length(d - normalize(star)) * kCells, brightness = pow(Hash(cell), 24.0);
    return vec3(0.8, 0.85, 1.0) * (0.5 * night * brightness * (1.0 - smoothstep(0.0, min(0.6 * pixel, 0.3), away)));
}

void main() {
    vec3 d = normalize(direction);
    vec3 light = AddClouds(SkyLight(d, 0.0) + Stars(d), d, 4);
    light += sun * smoothstep(0.99985, 0.99995, dot(d, toSun)) * smoothstep(0.0, 0.02, d.y) * 20.0;
    // Near the horizon the sky melts into the fog that far ground has.
    light = mix(light, FogColor(d.y, dot(d, toSun)), exp(-max(d.y, 0.0) * 14.0) * min(fogDensity * 10.0, 1.0));
    result = vec4(ToneMap(light) + Dither(), 1.0);
}
