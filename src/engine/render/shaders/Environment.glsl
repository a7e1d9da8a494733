// Colour spaces, tone mapping and the analytic sky.
// Colours are worked out at half precision, which phones do twice as fast; places, directions and highlights need all of it.

mediump vec3 Linear(mediump vec3 color) {
    mediump float most = max(1.0, max(color.r, max(color.g, color.b)));
    mediump vec3 hue = color / most;
    return most * hue * hue;
}
mediump vec3 ToneMap(mediump vec3 light) {      // with the film curve of Narkowicz, 2015
    light = min(light, 50.0);                   // whose square half precision can hold
    if (toneCurve) light *= (light + 0.012) / (light * (0.968 * light + 0.235) + 0.0558);
    return sqrt(light);
}
// Eyes take light from the sky for white.
mediump vec3 Paler(mediump vec3 light, mediump float share) { return (1.0 - share) * light + share * dot(light, vec3(0.3, 0.6, 0.1)); }
// Round the sun, by the cosine of the angle to it
mediump float Glow(float towardSun) {
    float squared = towardSun * max(towardSun, 0.0);
    mediump float glare = squared * squared * squared, corona = glare * glare;
    corona *= corona;
    corona *= corona;
    corona *= corona;
    return 0.12 * glare + 0.4 * corona;
}
// The sky in a direction; a rough mirror sees the horizon less sharply.
mediump vec3 SkyLight(vec3 direction, mediump float blur) {
    mediump float height = direction.y, glow = Glow(dot(direction, toSun)) * (1.0 - 0.7 * blur);
    mediump vec3 upper = mix(skyAbove, skyHorizon, exp2(-7.2 * max(height, 0.0))) + sun * glow;
    return mix(skyBelow, upper, smoothstep(-0.02 - blur, 0.02 + 0.6 * blur, height));
}
// The colour of fog in a direction, by its height and the cosine of the angle to the sun
mediump vec3 FogColor(mediump float height, float towardSun) {
    return mix(hazeLow, hazeHigh, clamp(5.0 * height, 0.0, 1.0)) + sun * (0.7 * Glow(towardSun));
}
// What a mirror sees: the same sky above a dark edge of trees and hills, which is what makes paint look like paint.
mediump vec3 Surroundings(vec3 direction, mediump float blur) {
    mediump float hills = clamp((0.12 + blur - abs(direction.y)) / (0.08 + 2.0 * blur), 0.0, 1.0);
    return Paler(SkyLight(direction, blur), 0.5) * (1.0 - 0.5 * hills * hills);
}
