// Film on the paint, in the pattern "_Pattern". It is laid out in half heights of the projector's box, whatever the length of that.

#if DECAL
float aspect = length(decalBox[1].xyz) / length(decalBox[0].xyz);
#else
float aspect = 1.0;
#endif
vec2 box = uv * 2.0 - 1.0, p = box * vec2(aspect, 1.0);

// Distances to the edges of the film and of what is printed on it, negative inside
float film, print = 1.0;
if (_Pattern.x < 0.5) {  // two stripes with a fine line beside each
    film = min(abs(abs(p.y) - 0.3) - 0.22, abs(abs(p.y) - 0.66) - 0.04);
} else if (_Pattern.x < 1.5) {  // a chequered band
    film = abs(p.y) - 0.75;
    print = 0.16 * sin(p.x * 6.2832) * sin((p.y + 0.25) * 6.2832);
} else if (_Pattern.x < 2.5) {  // tongues of flame, from the middle to both ends
    float along = abs(box.x), wave = p.y + 0.16 * sin(along * 9.0) * along;
    float tongue = abs(fract(wave * 1.9 + 0.5) - 0.5) * 2.0, reach = (1.0 - 0.62 * sqrt(tongue)) * (1.0 - 0.5 * wave * wave);
    film = max(along - reach, abs(wave) - 0.8);
    print = max(along - 0.6 * reach, abs(wave) - 0.62);
} else {  // the number 7 on a disc
    p /= min(aspect, 1.0);
    film = length(p) - 0.95;
    float bar = max(abs(p.y - 0.42) - 0.11, abs(p.x) - 0.36), stem = max(abs(p.x - 0.42 * p.y - 0.07) - 0.13, abs(p.y + 0.05) - 0.5);
    print = min(min(bar, stem), abs(film + 0.1) - 0.03);
}

surface.color = mix(_BaseColor.rgb, _PrintColor.rgb, clamp(0.5 - print / max(fwidth(print), 1e-4), 0.0, 1.0));
surface.alpha = clamp(0.5 - film / max(fwidth(film), 1e-4), 0.0, 1.0);
surface.roughness = 0.5;
surface.shine = surface.alpha;
