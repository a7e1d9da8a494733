// Follows Asphalt.glsl: wear, markings and kerb stones. uv is in metres across and along the road.

// Long streaks and two tracks in each lane, which tyres polish. Here and there a piece was mended.
float across = abs(uv.x), soft = max(fwidth(uv.x), 0.004), softAlong = max(fwidth(uv.y), 0.004);
float streaks = Noise(vec2(uv.x * 1.9, uv.y * 0.05)), track = smoothstep(0.6, 0.0, abs(abs(across - 2.1) - 0.78));
surface.color *= 1.0 + 0.16 * (streaks - 0.5) - 0.14 * track;
vec2 cell = vec2(uv.x / 2.1, uv.y / 23.0), inCell = abs(fract(cell) - 0.5) * vec2(2.1, 23.0);
float chance = Hash(floor(cell) + 5.0), inside = min(0.95 - inCell.x, 12.0 * chance - 8.5 - inCell.y);
float mended = smoothstep(-soft - softAlong, soft + softAlong, inside);
float seam = mended * (1.0 - smoothstep(0.03, 0.04 + soft + softAlong, inside));
surface.color *= 1.0 - 0.08 * mended - 0.14 * seam;
surface.roughness -= 0.1 * track;

// Lines at both edges, dashes in the middle; outside kerb stones, painted where alpha is low. Edges are one pixel soft.
float edgeLine = 1.0 - smoothstep(0.07 - soft, 0.07 + soft, abs(across - 4.2));
float dash = abs(fract(uv.y / 12.0) * 12.0 - 6.0);
float middleLine = (1.0 - smoothstep(0.06 - soft, 0.06 + soft, across)) * (1.0 - smoothstep(2.0 - softAlong, 2.0 + softAlong, dash));
float line = max(edgeLine, middleLine) * (0.72 + 0.25 * wear + 0.3 * (stone - 0.5));
surface.color = mix(surface.color, vec3(0.88, 0.87, 0.83), line);

float kerb = smoothstep(4.5 - soft, 4.5 + soft, across);
float joint = smoothstep(0.012, 0.012 + softAlong, abs(fract(uv.y) - 0.5));
vec3 kerbPaint = mod(floor(uv.y + 0.5), 2.0) < 0.5 ? vec3(0.72, 0.13, 0.10) : vec3(0.86, 0.85, 0.82);
vec3 slab = mix(vec3(0.62, 0.61, 0.58), kerbPaint, 1.0 - vertexColor.a);
surface.color = mix(surface.color, slab * (0.85 + 0.2 * wear) * mix(0.75, 1.0, joint), kerb);

// Grass creeps over the outer edge of the stones.
float grown = across - 5.03 + 0.1 * Noise(uv * 2.3) + 0.07 * Detail(uv, 19.0) + 0.03 * grain;
surface.color = mix(surface.color, vec3(0.30, 0.38, 0.15) * (0.65 + 0.7 * grain), smoothstep(-soft, soft, grown));
