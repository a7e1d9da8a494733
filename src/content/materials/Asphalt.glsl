// Asphalt, in world coordinates so that pieces of road join.

// Stones of a centimetre on patches of wear.
vec2 place = OnSurface();
float wear = 0.6 * Noise(kAskew * place * 0.23) + 0.4 * Noise(place * 1.3);
float grain = Detail(place, 160.0), stone = Detail(kAskew * place, 75.0);
surface.color = _BaseColor.rgb * vertexColor.rgb * (0.93 + 0.12 * (wear - 0.5) + 0.36 * (grain - 0.5) + 0.30 * (stone - 0.5));
surface.normal = Bumped(surface.normal, grain * 0.0015 + stone * 0.002);
surface.roughness = 0.80 - 0.18 * wear;
