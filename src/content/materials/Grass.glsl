// Meadows and all loose ground.

// Blades and tufts; clumps and colours are what is left of them from afar. "_Pattern" is GroundPatterns::Meadow.
vec2 place = kAskew * OnSurface();
mediump float blades = texture(_Pattern, place / 3.0, -0.5).r;
mediump vec2 land = texture(_Pattern, place / 128.0).ga;
mediump vec3 tint = _BaseColor.rgb;
surface.color = tint * vertexColor.rgb * (0.22 * land.x + 0.22 * land.y + blades - 0.04);
surface.color *= mix(vec3(1), vec3(1.16, 1.04, 0.80), land.y * land.y);

// Blades let the sun through.
mediump float through = max(-dot(toEye, toSun), 0.0);
surface.color *= mix(vec3(1), vec3(1.20, 1.20, 0.95), through * through);
surface.roughness = 0.95;
