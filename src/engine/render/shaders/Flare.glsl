// A round glow that is brightest in its middle.

float away = length(uv * 2.0 - 1.0);
surface.color = vertexColor.rgb;
surface.alpha = pow(max(1.0 - away, 0.0), 3.0) + 0.6 * (1.0 - smoothstep(0.0, 0.16, away));
