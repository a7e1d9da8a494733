// Ashlar in running bond, streaked by rain.
const vec2 kStone = vec2(1.3, 0.55);  // m
vec2 place = OnSurface(), pixel = max(fwidth(place), 0.002);
vec2 cell = place / kStone;
cell.x += 0.5 * floor(cell.y);
vec2 toJoint = (0.5 - abs(fract(cell) - 0.5)) * kStone;
vec2 joints = clamp(0.5 + (0.018 - toJoint) / pixel, 0.0, 1.0) * min(0.036 / pixel, 1.0);

float tone = Hash(floor(cell)), streaks = Noise(place * vec2(1.1, 0.12)), grain = Detail(place, 9.0);
surface.color = mix(vec3(0.5, 0.49, 0.47), vec3(0.63, 0.59, 0.52), tone) * (0.78 + 0.24 * streaks + 0.16 * grain);
surface.color *= 1.0 - 0.5 * max(joints.x, joints.y);
surface.normal = Bumped(surface.normal, 0.012 * grain);
surface.roughness = 0.9;
