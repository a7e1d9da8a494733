// Meadows and all loose ground.

// Ridges of noise look like blades; tufts and clumps are what is left of them from afar.
vec2 place = OnSurface(), askew = kAskew * place;
float meadow = 0.6 * Noise(askew * 0.07) + 0.4 * Noise(place * 0.4);
float clumps = Detail(askew, 1.7), tufts = Detail(place, 6.0);
float blades = 1.0 - abs(Detail(askew + tufts * 0.1, 34.0) * 2.0 - 1.0) - 0.5 * abs(Detail(place, 71.0) * 2.0 - 1.0);
blades = mix(0.5, blades, Seen(34.0));
surface.color = _BaseColor.rgb * vertexColor.rgb *
                (0.90 + 0.22 * (meadow - 0.5) + 0.22 * (clumps - 0.5) + 0.30 * (tufts - 0.5) + 0.55 * (blades - 0.5));
surface.color *= mix(vec3(1), vec3(1.16, 1.04, 0.80), meadow * meadow);

// Blades let the sun through.
float through = max(dot(-toEye, toSun), 0.0);
surface.color *= mix(vec3(1), vec3(1.20, 1.20, 0.95), through * through);
surface.roughness = 0.95;
