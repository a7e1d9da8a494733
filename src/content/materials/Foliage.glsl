// All that grows. The alpha of the vertex colour is a Pattern, and "_Leaves" is GroundPatterns::Leaves.

const float kBark = -3.0, kClipped = -2.0, kNeedles = -1.0;
float pattern = floor(vertexColor.a + 0.5);

// Boughs hang down a fir, and are seen from below.
vec3 side = abs(meshNormal);
bool level = pattern == kNeedles ? meshNormal.y < -0.85 : side.y > max(side.x, side.z);
vec2 place = level ? position.xz : side.x > side.z ? position.zy : position.xy;
vec2 tile = pattern == kBark ? vec2(0.9, 8.0) : pattern == kClipped ? vec2(1.2) : pattern == kNeedles ? vec2(1.6, 4.0) : vec2(3.0);     // m
mediump vec4 leaf = texture(_Leaves, place / tile, -0.5);

surface.color = vertexColor.rgb * (0.45 + 0.9 * leaf.r);
surface.roughness = 0.95;
if (pattern != kBark) {
    // Each leaf is tilted its own way, and lets the sun through.
    surface.normal = normalize(meshNormal + 1.2 * vec3(leaf.g - 0.5, 0.2, leaf.b - 0.5));
    mediump float through = max(-dot(toEye, toSun), 0.0);
    surface.color *= mix(vec3(1), vec3(1.3, 1.3, 0.9), through * through);
}
if (pattern >= kNeedles) {
    // Gaps between the leaves: a few everywhere, more in what hangs below a bough, and most at the outline and close before the eye.
    float outline = 1.5 - 2.5 * abs(dot(meshNormal, toEye)), close = 1.3 - 0.2 * distanceToEye;
    float gaps = SHADOW == 1 ? 0.25 : pattern == kNeedles ? clamp(-1.2 * meshNormal.y, 0.08, 0.6) : 0.08;
    surface.alpha = 0.5 + leaf.a - max(gaps, max(outline, close));
}
