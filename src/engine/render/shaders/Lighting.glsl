// The fragment stage of all surfaces: sun with shadow map, sky, tiled lights, clear coat and fog.

#if MATT
#define FINE mediump    // wide highlights take half precision
#else
#define FINE highp
#endif

const mediump float kCoatRoughness = 0.12;

// What lies in the direction of a reflection: the probe's picture in its box, else the sky.
mediump vec3 SampleEnvironment(vec3 direction, mediump float roughness, int cloudOctaves) {
    if (probeLevels > 0.0 && all(lessThan(abs(fromEye - probePosition), probeHalfSize))) {
        mediump vec3 seen = textureLod(probe, vec3(direction.x, -direction.y, direction.z), roughness * probeLevels).rgb;
        return seen * seen;
    }
    mediump vec3 light = Surroundings(direction, roughness);
    return mix(shelterAmbient, cloudOctaves > 0 ? AddClouds(light, direction, cloudOctaves) : light, daylight);
}

// The GGX term of one light (Walter et al. 2007), still without the specular colour. The cosines are those between the normal,
// the light and the eye; from them follows the half vector, whose length squared is "square".
FINE float Highlight(FINE float nl, FINE float nv, float lv, mediump float roughness) {
    FINE float a = max(roughness * roughness, 0.0016), a2 = a * a, square = 2.001 + 2.0 * lv;
    FINE float lobe = square / max(square - (nl + nv) * (nl + nv) * (1.0 - a2), square * a2);
    return nl * (a2 / (4.0 * roughness + 2.0)) * min(4.0 / square, 10.0) * lobe * lobe;
}

// What a rough surface throws back towards a light beyond Lambert's share (Oren and Nayar 1994, in Fujii's form).
// It is why a driver sees the road by headlights that only graze it.
mediump float Backscatter(mediump float nl, mediump float nv, mediump float lv, mediump float roughness) {
    return 0.55 * roughness * roughness * max(lv - nl * nv, 0.0) * nl / max(nl, nv);
}

// Fresnel and geometry terms of image-based specular light, by the analytic fit of Karis (2014).
mediump vec3 EnvironmentBrdf(mediump vec3 f0, mediump float roughness, mediump float nv) {
    mediump vec4 r = roughness * vec4(-1, -0.0275, -0.572, 0.022) + vec4(1, 0.0425, 1.04, -0.04);
    mediump float a = min(r.x * r.x, exp2(-9.28 * nv)) * r.x + r.y;
    mediump vec2 ab = vec2(-1.04, 1.04) * a + r.zw;
    return f0 * ab.x + max(ab.y, 0.0);
}

// The same for something as rough as ground, as a share of the light from all sides: it mirrors no more than the mean of that.
mediump float Sheen(mediump float roughness, mediump float nv) {
    mediump float smoothness = 1.0 - roughness;
    return 0.05 + 2.4 * smoothness * min(smoothness * smoothness, exp2(-9.28 * nv));
}

// Diffuse and specular light are kept apart, since glass shows all of the latter whatever its alpha.
void Illuminate(Surface s, out mediump vec3 diffuse, out mediump vec3 specular) {
    vec3 n = s.normal;
    float nv = dot(n, toEye), nl = max(dot(n, toSun), 0.0), lv = dot(toSun, toEye);
    mediump float seen = max(nv, 0.001);
    mediump vec3 color = s.color * s.color, f0 = mix(vec3(0.04), color, s.metal);

    mediump float lit = SunShadow(inShadowMap), share = daylight * daylight * lit, indirect = 0.6 + 0.4 * lit;
    mediump vec3 fromSky = Ambient(n.y, daylight);
    diffuse = fromSky + sunlight * (share * nl);
    specular = sunlight * (share * Highlight(nl, nv, lv, s.roughness));
    vec3 smoothNormal = normalize(meshNormal);
    float facing = dot(smoothNormal, toEye);
    mediump vec3 onCoat = sunlight * (share * Highlight(max(dot(smoothNormal, toSun), 0.0), facing, lv, kCoatRoughness));

    uint reach = texelFetch(tileLightMasks, ivec2(gl_FragCoord.xy * tilesPerPixel), 0).r;
    while (reach != 0u) {
        int i = findLSB(reach);
        reach &= reach - 1u;
        vec3 way = lights[i].position - fromEye;
        float squared = dot(way, way);
        vec3 l = way * inversesqrt(squared);
        mediump vec3 arriving = lights[i].color * Attenuation(lights[i], l, squared);
        nl = max(dot(n, l), 0.0);
        lv = dot(l, toEye);
        diffuse += arriving * (nl + Backscatter(nl, seen, lv, s.roughness));
        specular += arriving * Highlight(nl, nv, lv, s.roughness);
        if (s.clearCoat > 0.0) onCoat += arriving * Highlight(max(dot(smoothNormal, l), 0.0), facing, lv, kCoatRoughness);
    }
    diffuse *= color - color * s.metal;
    specular *= f0;
#if MATT
    specular += fromSky * (Sheen(s.roughness, seen) * indirect);
#else
    specular += EnvironmentBrdf(f0, s.roughness, seen) * SampleEnvironment(2.0 * nv * n - toEye, s.roughness, 0) * indirect;
#endif

    if (s.clearCoat > 0.0) {
        mediump float grazing = s.clearCoat * (0.08 + 0.92 * pow(1.0 - clamp(facing, 0.0, 1.0), 5.0));
        mediump vec3 mirrored = SampleEnvironment(2.0 * facing * smoothNormal - toEye, 0.02, 3);
        diffuse *= 1.0 - grazing;
        specular = mix(specular, mirrored * indirect, grazing) + 0.04 * s.clearCoat * onCoat;
    }
}

void main() {
    float squared = dot(fromEye, fromEye), inverse = inversesqrt(squared);
    distanceToEye = squared * inverse;
    toEye = -inverse * fromEye;
#if SHADOW      // which the sun sees from far away
    distanceToEye = 1e4;
    toEye = toSun;
#endif
    // Comes to "gl_FrontFacing". But the driver of virtual machines (virgl) takes the opposite of that for always true, so compilers
    // must not see that they could use it.
    seesFront = (gl_FrontFacing ? squared : -squared) > 0.0;
    position = eye + fromEye;
    daylight = Daylight(inShelter);
    Surface s = Surface(vec3(0.8), 1.0, 0.0, 0.6, 1.0, 0.0, vec3(0), MATT == 1 ? meshNormal : normalize(meshNormal));
#if BOTH_SIDES
    if (!seesFront) s.normal = -s.normal;
#endif
#if DECAL
    vec4 place = vec4(fromEye, 1.0);
    vec3 inBox = vec3(dot(decalBox[0], place), dot(decalBox[1], place), dot(decalBox[2], place));
    if (any(greaterThan(abs(inBox), vec3(1)))) discard;
    if (dot(decalBox[2].xyz, s.normal) >= 0.0) discard;        // faces away from what is thrown at it
    uv = inBox.xy * 0.5 + 0.5;
#endif
    Describe(s);
#if HOLES
    // Its edges take some of a pixel's samples, where the device lets a shader choose them.
    mediump float cover = clamp((s.alpha - 0.5) / max(fwidth(s.alpha), 0.01) + 0.5, 0.0, 1.0);
    if (cover < 0.2) discard;
  #ifdef GL_OES_sample_variables
    gl_SampleMask[0] = (1 << int(4.0 * cover + 0.5)) - 1;
  #endif
#endif
#if SHADOW
    return;
#endif
#if DECAL
    s.alpha *= decalBox[3].x;
#endif

#if LIT_PER_VERTEX
    result = vec4(s.color * s.alpha, s.alpha);
#else
    mediump float clear = Clearness(distanceToEye);
    mediump vec3 haze = FogColor(-toEye.y, -dot(toEye, toSun)) * daylight;
#if LIT
    mediump vec3 diffuse, specular;
    Illuminate(s, diffuse, specular);
    diffuse += Linear(s.emission);
    specular *= s.shine;
  #if OPAQUE
    result = vec4(ToneMap(mix(haze, diffuse + specular, clear)), 1.0);
  #else
    diffuse = mix(haze, diffuse, clear);
    specular *= clear;
    mediump float mirror = max(specular.r, max(specular.g, specular.b));
    result = vec4(ToneMap(diffuse) * s.alpha + ToneMap(specular), clamp(s.alpha + 0.5 * mirror, 0.0, 1.0));
  #endif
#else
  #if ADDS
    result = vec4((s.color + s.emission) * s.alpha * clear, 0.0);
  #else
    result = vec4(mix(ToneMap(haze), s.color + s.emission, clear) * s.alpha, s.alpha);
  #endif
#endif
#endif
#if !MATT       // its grain hides the steps between two shades
    result.rgb += OPAQUE == 1 ? Dither() : Dither() * result.a;
#endif
}
