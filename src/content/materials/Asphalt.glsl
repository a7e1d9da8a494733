// Asphalt, or what is as hard. "place" is in metres on it; what follows multiplies the colour by "tone".

// Stones of a centimetre on patches of wear. "_Pattern" is GroundPatterns::Asphalt.
mediump vec4 stones = texture(_Pattern, place / 3.2, -0.5);
mediump float wear = texture(_Pattern, place / 70.0).a, grain = stones.r - 0.5, tone = 0.87 + 0.12 * wear + 0.66 * grain;
surface.color = _BaseColor.rgb;
surface.normal.xz += stones.gb - 0.5;
surface.roughness = 0.80 - 0.18 * wear;
