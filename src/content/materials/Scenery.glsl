// Follows Plain.glsl. The alpha of the vertex colour is a Pattern.

const float kWeathered = 1.0, kPlaster = 2.0, kTiles = 3.0, kPlanks = 4.0, kSetts = 6.0, kLitWindow = 8.0, kLamp = 10.0;

float pattern = floor(vertexColor.a + 0.5);
float night = 1.0 - smoothstep(0.41, 0.45, skyHorizon.g);       // about when headlights come on

if (pattern == kWeathered) {
    if (Seen(4.0) > 0.0) surface.color *= 1.0 + Seen(4.0) * (0.16 * Noise(objectPosition * vec3(2.0, 5.0, 2.0)) - 0.08);
    if (Seen(60.0) > 0.0) surface.color *= 1.0 + Seen(60.0) * (0.24 * Noise(objectPosition * 60.0) - 0.12);
} else if (pattern == kPlaster) {
    surface.color *= 0.95 + 0.07 * Noise(objectPosition * vec3(1.1, 0.3, 1.1));     // streaked by rain
    surface.roughness = 0.9;
} else if (pattern <= kSetts) {
    // Pieces in running bond, each of its own tone. Places are metres along the surface, level and uphill.
    float steep = max(length(surface.normal.xz), 0.01);
    vec2 place = vec2(dot(objectPosition.zx, surface.normal.xz * vec2(1, -1)), objectPosition.y) / steep;
    vec2 piece = pattern == kTiles ? vec2(0.3, 0.38) : pattern == kPlanks ? vec2(0.26, 40.0) : vec2(0.85, 0.42);        // m
    if (pattern == kSetts) {
        place = objectPosition.xz;
        piece = vec2(0.36, 0.26);
    }
    vec2 cell = place / piece, pixel = max(fwidth(place), 0.002);
    cell.x += 0.5 * floor(cell.y);
    vec2 joints = clamp(0.5 + (0.016 - (0.5 - abs(fract(cell) - 0.5)) * piece) / pixel, 0.0, 1.0);
    float tone = 0.2 * (Hash(floor(cell)) - 0.5) - 0.3 * max(joints.x, joints.y);
    if (pattern == kTiles) tone += 0.25 * (0.5 - fract(cell.y));        // each row lies in the shade of the next
    surface.color *= 0.96 + tone * Seen(1.2 / piece.x);
    surface.roughness = 0.85;
} else if (pattern <= kLitWindow) {
    const float kBar = 0.055;       // of a pane, to each side
    vec2 pixel = max(fwidth(uv), 0.001);
    vec2 bars = clamp(0.5 + (kBar - 0.5 + abs(fract(uv) - 0.5)) / pixel, 0.0, 1.0) * min(2.0 * kBar / pixel, 1.0);
    float glass = 1.0 - max(bars.x, bars.y);
    surface.color = mix(surface.color, vec3(0.3, 0.38, 0.46) * (0.75 + 0.5 * Noise(objectPosition * 0.9)), glass);
    surface.metal = 0.7 * glass;
    surface.roughness = mix(0.7, 0.15, glass);
    if (pattern == kLitWindow) surface.emission = vec3(0.85, 0.62, 0.33) * (0.7 + 0.4 * Noise(objectPosition * 0.7)) * glass * night;
} else {
    surface.emission = surface.color * night * (pattern == kLamp ? 2.0 : 0.5);
}
