// The ribs of the tread draw lines along the mark; the grain of the ground frays its edges.
vec2 place = OnSurface();
float grain = Detail(place, 45.0), blotch = Noise(kAskew * place * 1.3);
float across = abs(uv.x * 2.0 - 1.0);
float sharp = clamp(1.0 - fwidth(uv.x) * 7.0, 0.0, 1.0);
float ribs = mix(0.8, smoothstep(0.02, 0.22, abs(fract(uv.x * 5.0 + 0.5) - 0.5)), sharp);
float edge = 1.0 - smoothstep(0.8, 1.0, across + 0.25 * (grain - 0.5) * across);
// Loose ground shows the lightest slip; on asphalt a tyre leaves rubber only once it has lost its grip.
float strength = _Furrow.x > 0.0 ? 1.0 - exp(-4.0 * vertexColor.a) : smoothstep(0.85, 1.0, vertexColor.a);

// In loose ground the tyre digs a dark rut, and pushes up lighter ridges beside it.
float ridge = smoothstep(0.5, 0.85, across) * _Furrow.x;
surface.color = _BaseColor.rgb * (1.0 + 0.45 * ridge) * (0.85 + 0.3 * grain);
surface.alpha = _BaseColor.a * strength * edge * (0.6 + 0.4 * ribs) * (0.72 + 0.3 * blotch + 0.26 * grain);
surface.roughness = 0.9;
surface.shine = 0.0;
