// Metallic paint: flakes under a clear coat.

float facing = clamp(dot(surface.normal, toEye), 0.0, 1.0);
surface.color = mix(_BaseColor.rgb, _RimColor.rgb, 0.15 * _RimColor.a * pow(1.0 - facing, 3.0));

// Each flake of half a millimetre is tilted its own way. They melt together where they are smaller than a pixel.
float seen = clamp(1.5 - length(fwidth(objectPosition)) * 1500.0, 0.0, 1.0);
vec3 flake = floor(objectPosition * 2000.0);
vec3 tilt = vec3(Hash(flake), Hash(flake + 17.0), Hash(flake + 43.0)) - 0.5;
surface.normal = normalize(surface.normal + tilt * 0.35 * seen);
surface.metal = 0.45;
surface.roughness = 0.38;
surface.clearCoat = 1.0;
surface.emission = _EmissionColor.rgb * _EMISSION.x;
