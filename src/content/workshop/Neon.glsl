// The light of tubes below the sills: brightest under them, and gone at the edge of the projector's box.

vec2 fromMiddle = abs(uv * 2.0 - 1.0);
float fade = 1.0 - smoothstep(0.0, 1.0, length(max(fromMiddle - vec2(0.35, 0.55), 0.0) / vec2(0.65, 0.45)));
surface.color = _BaseColor.rgb + 0.2 * fade * fade * fade;
surface.alpha = fade * fade * smoothstep(0.6, 0.95, surface.normal.y);
