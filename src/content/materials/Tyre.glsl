// Tread and sidewall of a tyre that turns about x.

// By the texture coordinates, so that the pattern stays on its rubber where the tyre flattens.
vec2 fromHub = (2.0 * uv - 1.0) * _Radius.x;
float radius = length(fromHub), around = atan(fromHub.y, fromHub.x) / 6.2831853;
float across = objectPosition.x / _Width.x;
float tread = smoothstep(0.93, 0.955, radius / _Radius.x);

// Four grooves run around, and slanted cuts part the blocks between them.
float ribs = smoothstep(0.04, 0.10, abs(fract(across * 5.0 + 0.5) - 0.5));
float cuts = smoothstep(0.06, 0.14, abs(fract(around * 64.0 + abs(across) * 2.5) - 0.5));
float block = mix(1.0, ribs * cuts, tread);

float rings = 0.5 + 0.5 * cos(radius * 900.0);
surface.color = _BaseColor.rgb * mix(0.94 + 0.12 * rings, 0.45 + 0.6 * block, tread);
surface.color *= 0.92 + 0.16 * Noise(objectPosition * 70.0);
surface.roughness = mix(0.62, 0.85, tread);
surface.shine = 0.3;  // else a flank has the colour of the ground that it mirrors
