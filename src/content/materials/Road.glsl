// Follows Asphalt.glsl: wear, markings and kerb stones. uv is in metres across and along the road.

float across = abs(uv.x);
mediump vec2 sharp = 0.6 / max(fwidth(uv), 0.004);      // edges are about one pixel soft

// Long streaks and two tracks in each lane, which tyres polish. Here and there a piece was mended.
mediump float streaks = texture(_Pattern, uv * vec2(0.12, 0.003)).a, track = max(1.0 - 2.0 * abs(abs(across - 2.1) - 0.78), 0.0);
vec2 cell = uv * vec2(0.476, 0.0435), number = floor(cell);
mediump float chance = fract(dot(number, vec2(0.37, 0.619)) * number.y);
mediump vec2 toEdge = vec2(0.95, 12.0 * chance - 8.5) - abs(cell - number - 0.5) * vec2(2.1, 23.0);
mediump float inside = min(toEdge.x, toEdge.y) * min(sharp.x, sharp.y), mended = clamp(inside + 0.5, 0.0, 1.0);
surface.color *= 0.92 + 0.16 * streaks - 0.14 * track - mended * max(0.22 - 0.1 * inside, 0.08);
surface.roughness -= 0.1 * track;

// Lines at both edges, dashes in the middle; outside kerb stones, painted where alpha is low.
mediump float fromEdge = across - 4.2, fromDash = abs(fract(uv.y / 12.0) - 0.5) * 12.0;
mediump vec4 drawn = clamp(vec4(0.07 - abs(fromEdge), 0.06 - across, 2.0 - fromDash, fromEdge - 0.3) * sharp.xxyx + 0.5, 0.0, 1.0);
surface.color = mix(surface.color, vec3(0.96, 0.95, 0.91), max(drawn.x, drawn.y * drawn.z) * (0.72 + 0.25 * wear));

mediump vec3 paint = fract(0.5 * uv.y + 0.25) < 0.5 ? vec3(0.10, -0.48, -0.48) : vec3(0.24);
mediump float slab = drawn.w * clamp(0.5 + (abs(fract(uv.y) - 0.5) - 0.016) * sharp.y, 0.4, 1.0);
surface.color = mix(surface.color, vec3(0.62, 0.61, 0.58) + paint * (1.0 - vertexColor.a), slab);

// Grass creeps over the outer edge of the stones.
mediump float grown = clamp((fromEdge - 0.84 + 0.15 * stones.a) * sharp.x + 0.5, 0.0, 1.0);
surface.color = mix(surface.color, vec3(0.30, 0.38, 0.15), grown) * tone;
