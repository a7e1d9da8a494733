// The inside of a tunnel. Texture coordinates are metres: from the road's middle, and along it.
float height = objectPosition.y - _RoadHeight.x;
vec2 place = vec2(uv.y, height + abs(uv.x)), pixel = max(fwidth(place), 0.002);
float stains = 0.6 * Noise(place * vec2(0.9, 0.15)) + 0.4 * Detail(place, 5.0);

// Bare concrete in rings, darker where exhaust gathers below the roof.
float toJoint = 2.5 - abs(mod(uv.y, 5.0) - 2.5);
float joint = clamp(0.5 + (0.03 - toJoint) / pixel.x, 0.0, 1.0) * min(0.06 / pixel.x, 1.0);
surface.color = vec3(0.56, 0.55, 0.53) * (0.8 + 0.35 * stains) * mix(1.0, 0.72, smoothstep(3.5, 6.0, height));
surface.roughness = 0.85;

// The walls are tiled in white, with a stripe at the height of a driver's eyes, and dirty at their foot.
float tiled = 1.0 - smoothstep(2.6 - pixel.y, 2.6 + pixel.y, height);
float stripe = 1.0 - smoothstep(0.14 - pixel.y, 0.14 + pixel.y, abs(height - 1.3));
vec3 tiles = mix(vec3(0.84, 0.83, 0.78), vec3(0.16, 0.36, 0.5), stripe) * mix(0.5 + 0.3 * stains, 1.0, smoothstep(0.0, 1.0, height));
surface.color = mix(surface.color, tiles, tiled) * (1.0 - 0.5 * joint);
surface.roughness = mix(surface.roughness, 0.3, tiled);
