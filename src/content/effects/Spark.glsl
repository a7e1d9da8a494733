// A streak that is white-hot in its middle and brightest at its head.
vec2 place = uv * 2.0 - 1.0;
float core = max(1.0 - place.x * place.x, 0.0) * (1.0 - pow(abs(place.y), 4.0)) * (0.35 + 0.65 * uv.y);
surface.color = vertexColor.rgb * (1.0 + 1.2 * core);
surface.alpha = vertexColor.a * core;
