// Colour spaces, tone mapping and the analytic sky.
// Colours are worked out at half precision, which phones do twice as fast; places, directions and highlights need all of it.

mediump vec3 Linear(mediump vec3 color) {
    mediump float most = max(1.0, max(color.r, max(color.g, color.b)));
    mediump vec3 hue = color / most;
    return most * hue * hue;
}
vec3 ToneMap(vec3 light) {        // with the film curve of Narkowicz, 2015
    light = max(light, 0.0);
    if (toneCurve) light = light * (2.51 * light + 0.03) / (light * (2.43 * light + 0.59) + 0.14);
    return sqrt(light);
}
// Eyes take light from the sky for white.
mediump vec3 Paler(mediump vec3 light, mediump float share) { return mix(light, vec3(dot(light, vec3(0.3, 0.6, 0.1))), share); }
// The sky in a direction; a rough mirror sees the horizon less sharply.
vec3 SkyLight(vec3 direction, float blur) {
    float height = direction.y;
    mediump vec3 upper = mix(skyHorizon, skyAbove, 1.0 - exp(-5.0 * max(height, 0.0)));
    float glare = max(dot(direction, toSun), 0.0);
    glare *= glare * glare * glare * glare * glare;
    float corona = glare * glare * glare * glare;
    corona *= corona * corona * corona;
    upper += sun * (0.12 * glare + 0.4 * corona) * (1.0 - 0.7 * blur);
    return mix(skyBelow, upper, smoothstep(-0.02 - blur, 0.02 + 0.6 * blur, height));
}
// What a mirror sees: the same sky above a dark edge of trees and hills, which is what makes paint look like paint.
vec3 Surroundings(vec3 direction, float blur) {
    mediump vec3 light = Paler(SkyLight(direction, blur), 0.5);
    mediump float hills = (1.0 - smoothstep(0.05 - blur, 0.12 + blur, direction.y)) * smoothstep(-0.12 - blur, -0.02 + blur, direction.y);
    return light * (1.0 - 0.5 * hills);
}
