// The sky with clouds and the disc of the sun.

in vec3 direction;
out vec4 result;
void main() {
    vec3 d = normalize(direction);
    vec3 light = AddClouds(SkyLight(d, 0.0), d, 4);
    light += sun * smoothstep(0.99985, 0.99995, dot(d, toSun)) * smoothstep(0.0, 0.02, d.y) * 20.0;
    // Near the horizon the sky melts into the fog that far ground has.
    vec3 fog = SkyLight(normalize(vec3(d.x, max(d.y, 0.03), d.z)), 0.3);
    light = mix(light, fog, exp(-max(d.y, 0.0) * 14.0) * min(fogDensity * 10.0, 1.0));
    result = vec4(ToneMap(light) + Dither(), 1.0);
}
