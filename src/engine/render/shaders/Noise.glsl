// Hashes, value noise and the clouds made from it.

float Hash(vec3 p) {
    p = fract(p * 0.1031);
    p += dot(p, p.zyx + 31.32);
    return fract((p.x + p.y) * p.z);
}
float Hash(vec2 p) {
    vec3 q = fract(p.xyx * 0.1031);
    q += dot(q, q.yzx + 33.33);
    return fract((q.x + q.y) * q.z);
}

// Random values on a lattice. One read brings the four corners of a cell, where hashing them would take forty operations.
layout(binding = 3) uniform sampler2D noiseLattice;
float InCell(vec2 cell, vec2 share) {
    vec4 corners = textureGather(noiseLattice, fract((cell + 1.0) / 256.0));
    vec2 rows = mix(corners.wx, corners.zy, share.x);
    return mix(rows.x, rows.y, share.y);
}
float Noise(vec2 p) {       // 0..1, one bump per unit
    vec2 f = fract(p);
    return InCell(floor(p), f * f * (3.0 - 2.0 * f));
}
float Noise(vec3 p) {
    const vec2 kNextLayer = vec2(37, 17);
    vec3 i = floor(p), f = fract(p);
    f = f * f * (3.0 - 2.0 * f);
    vec2 cell = i.xy + kNextLayer * i.z;
    return mix(InCell(cell, f.xy), InCell(cell + kNextLayer, f.xy), f.z);
}

float Dither() { return (fract(52.9829189 * fract(dot(gl_FragCoord.xy, vec2(0.06711056, 0.00583715)))) - 0.5) / 255.0; }
// Thin fair-weather clouds on a flat ceiling that drifts with the wind.
vec3 AddClouds(vec3 light, vec3 d, int octaves) {
    if (d.y <= 0.02) return light;
    vec2 p = d.xz / (d.y + 0.08) * 1.4 + seconds * 0.004 + 131.0;      // where the day begins fair all round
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
