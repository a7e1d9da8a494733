// Soft puffs that take the light around them.

float away = length(uv * 2.0 - 1.0);
surface.color = _BaseColor.rgb * vertexColor.rgb;
surface.alpha = _BaseColor.a * vertexColor.a * (1.0 - smoothstep(0.1, 1.0, away)) * (0.5 + 0.7 * Noise(uv * 3.5));
surface.shine = 0.0;
