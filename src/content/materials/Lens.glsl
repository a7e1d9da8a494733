// The lens of a lamp.

// Fluted glass before a mirror.
float flute = mix(0.5, abs(fract(objectPosition.x * 60.0) - 0.5) * 2.0, clamp(1.5 - fwidth(objectPosition.x) * 240.0, 0.0, 1.0));
surface.color = _BaseColor.rgb * (0.75 + 0.25 * flute);
surface.metal = 0.1;
surface.roughness = 0.4;
surface.clearCoat = 1.0;
surface.emission = _EmissionColor.rgb * _EMISSION.x;
