// Hashes, value noise and the clouds made from it.

float Hash(vec3 p) {
    p = fract(p * 0.1031);
    p += dot(p, p.zyx + 31.32);
    return fract((p.x + p.y) * p.z);
}
float Noise(vec3 p) {       // 0..1, one bump per unit
    vec3 i = floor(p), f = fract(p);
    f = f * f * (3.0 - 2.0 * f);
    return mix(mix(mix(Hash(i), Hash(i + vec3(1, 0, 0)), f.x), mix(Hash(i + vec3(0, 1, 0)), Hash(i + vec3(1, 1, 0)), f.x), f.y),
               mix(mix(Hash(i + vec3(0, 0, 1)), Hash(i + vec3(1, 0, 1)), f.x),
                   mix(Hash(i + vec3(0, 1, 1)), Hash(i + vec3(1, 1, 1)), f.x), f.y), f.z);
}
float Hash(vec2 p) {
    vec3 q = fract(p.xyx * 0.1031);
    q += dot(q, q.yzx + 33.33);
    return fract((q.x + q.y) * q.z);
}
float Noise(vec2 p) {
    vec2 i = floor(p), f = fract(p);
    f = f * f * (3.0 - 2.0 * f);
    return mix(mix(Hash(i), Hash(i + vec2(1, 0)), f.x), mix(Hash(i + vec2(0, 1)), Hash(i + vec2(1, 1)), f.x), f.y);
}
float Dither() { return (fract(52.9829189 * fract(dot(gl_FragCoord.xy, vec2(0.06711056, 0.00583715)))) - 0.5) / 255.0; }
// Thin fair-weather clouds on a flat ceiling that drifts with the wind.
vec3 AddClouds(vec3 light, vec3 d, int octaves) {
    if (d.y <= 0.02) return light;
    vec2 p = d.xz / (d.y + 0.08) * 1.4 + seconds * 0.004 + 50.0;
    float sum = 0.0, share = 0.5;
    for (int i = 0; i < octaves; ++i) {
        sum += share * Noise(p);
        p = p * 2.17 + 3.1;
        share *= 0.5;
    }
    float thick = sum + share, cover = smoothstep(0.50, 0.72, thick) * smoothstep(0.02, 0.2, d.y);
    float lit = 0.75 - 0.45 * smoothstep(0.60, 0.95, thick) + 0.5 * pow(max(dot(d, toSun), 0.0), 8.0);      // thick ones are darker below
    return mix(light, Paler(skyHorizon, 0.5) * 0.7 + sun * lit, 0.85 * cover);
}
