// A rim averaged over its turn: the more of a circle its spokes cover, the more metal shows there.
float blur = smoothstep(0.05, 0.24, _BlurIntensity.x);  // 100 to 480 rpm, where spokes begin to strobe
if (blur <= 0.0) discard;
vec2 place = objectPosition.xz / _Radius.x;
float radius = length(place);
float nave = 1.0 - smoothstep(0.16, 0.34, radius), lip = smoothstep(0.88, 0.94, radius);
float rings = Noise(vec2(radius * 22.0, 0.0)) - 0.5, ghosts = cos(5.0 * atan(place.y, place.x));
float metal = max(max(nave, lip), 0.72 - 0.3 * radius + 0.14 * rings + 0.05 * ghosts);
surface.color = _BaseColor.rgb * metal;
surface.alpha = blur * 0.94 * (1.0 - smoothstep(0.96, 1.0, radius));
surface.metal = 0.6;
surface.roughness = 0.75;  // the spokes face many ways, so no low sun lights the whole disc at once
surface.shine = surface.alpha;
