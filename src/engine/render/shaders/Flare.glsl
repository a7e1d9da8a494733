// The glare of a lamp: a hot core in a soft halo, with six faint rays.

vec2 place = uv * 2.0 - 1.0;
float away = length(place), halo = max(1.0 - away, 0.0);
float rays = pow(abs(cos(3.0 * atan(place.y, place.x + 1e-6))), 24.0);
surface.color = vertexColor.rgb;
surface.alpha = halo * halo * (0.06 / (0.05 + 6.0 * away * away) + 0.12 * halo + 0.12 * rays * halo);
