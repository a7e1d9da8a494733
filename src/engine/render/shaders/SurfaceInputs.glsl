// What the text of a surface reads, calls and fills.

in vec3 fromEye;
in vec3 objectPosition;     // in the mesh's own frame, so that patterns travel with it
in vec3 meshNormal;
in vec4 meshTangent;
#if DECAL
vec2 uv;
uniform vec4 decalBox[4];      // three rows from the eye to the decal's box; then its fade
#else
in vec2 uv;
#endif
in mediump vec4 vertexColor;
flat in int part;           // of a merged mesh; else 0
in vec3 inShadowMap;
in vec3 inShelter;
layout(binding = 1) uniform usampler2D tileLightMasks;
layout(binding = 2) uniform samplerCube probe;
out mediump vec4 result;

struct Surface {
    mediump vec3 color;         // as it shall look in white light
    mediump float alpha;
    mediump float metal;        // 0..1
    mediump float roughness;    // 0..1
    mediump float shine;        // 0..1, share of the specular light; none for smoke
    mediump float clearCoat;    // 0..1, of lacquer above all
    mediump vec3 emission;      // light of its own
    vec3 normal;
};
vec3 position;              // in the world, m
vec3 toEye;                 // of length 1
float distanceToEye;        // m
bool seesFront;             // of the triangle; for shaders, in place of gl_FrontFacing
mediump float daylight;     // 0..1, share of the sky's light that comes here; below 1 in a shelter

// Metres on the surface, for patterns of the ground: seen from above, or, where it stands upright, from the side.
vec2 OnSurface() {
    vec3 side = abs(meshNormal);
    return side.y > 0.7 * max(side.x, side.z) ? position.xz : side.x > side.z ? position.zy : position.xy;
}
// Turns a pattern, so that its rows do not line up with those of another.
const mat2 kAskew = mat2(0.8, 0.6, -0.6, 0.8);
// 0 where a pattern of so many bumps per metre is finer than the pixels.
float Seen(float perMetre) { return clamp(1.5 - length(fwidth(fromEye)) * perMetre * 0.8, 0.0, 1.0); }
// Noise that fades to its mean there. Large places would blur it, so it begins anew every 64 m.
float Detail(vec2 place, float perMetre) {
    float seen = Seen(perMetre);
    return seen > 0.0 ? mix(0.5, Noise(mod(place, 64.0) * perMetre), seen) : 0.5;
}

// What windows let into a small room, and its walls throw about: most from above, least on what curves away from the eye.
float LightIndoors(vec3 normal) {
    return sqrt(mix(shelterAmbient.g, skyHorizon.g, daylight)) * (0.42 + 0.08 * normal.y + 0.26 * abs(dot(normal, toEye)));
}

// Bends a normal by a height in metres that changes from pixel to pixel.
vec3 Bumped(vec3 normal, float height) {
    vec3 dx = dFdx(fromEye), dy = dFdy(fromEye);
    vec3 r1 = cross(dy, normal), r2 = cross(normal, dx);
    float area = dot(dx, r1);
    return normalize(abs(area) * normal - sign(area) * (dFdx(height) * r1 + dFdy(height) * r2));
}
vec3 FromNormalMap(vec3 texel) {
    vec3 n = normalize(meshNormal), t = normalize(meshTangent.xyz), bump = texel * 2.0 - 1.0;
    return normalize(t * bump.x + cross(n, t) * meshTangent.w * bump.y + n * bump.z);
}
