// The fragment stage of all surfaces: sun with shadow map, sky, tiled lights, clear coat and fog.

float SunShadow(vec3 normal) {
    if (receivesShadow == 0.0) return 1.0;
    // Asking a little above the surface keeps it from shadowing itself. Much more, and the road would look over a car's floor.
    float facing = dot(normal, toSun);
    vec3 place = fromEye + normal * shadowTexelMetres * (0.6 + 1.1 * sqrt(max(1.0 - facing * facing, 0.0)));
    return SunShadowAt(place);
}

// What lies in the direction of a reflection: the probe's picture in its box, else the sky.
vec3 SampleEnvironment(vec3 direction, float roughness, int cloudOctaves) {
    if (probeLevels > 0.0 && all(lessThan(abs(fromEye - probePosition), probeHalfSize))) {
        vec3 seen = textureLod(probe, vec3(direction.x, -direction.y, direction.z), roughness * probeLevels).rgb;
        return seen * seen;
    }
    vec3 light = Surroundings(direction, roughness);
    return mix(shelterAmbient, cloudOctaves > 0 ? AddClouds(light, direction, cloudOctaves) : light, daylight);
}

// The Lambert (x) and GGX (y, Walter et al. 2007) terms of one light; y is still to be multiplied by the specular colour.
vec2 DirectBrdf(vec3 n, vec3 l, float roughness) {
    float facing = max(dot(n, l), 0.0);
    vec3 h = normalize(l + toEye);
    float a2 = pow(max(roughness, 0.04), 4.0), nh = max(dot(n, h), 0.0), lh = max(dot(l, h), 0.0);
    float d = nh * nh * (a2 - 1.0) + 1.0;
    return vec2(facing, facing * a2 / (d * d * max(0.1, lh * lh) * (4.0 * roughness + 2.0)));
}

// What a rough surface throws back towards a light beyond Lambert's share (Oren and Nayar 1994, in Fujii's form).
// It is why a driver sees the road by headlights that only graze it.
float Backscatter(vec3 n, vec3 l, float roughness) {
    float nl = max(dot(n, l), 0.0), nv = max(dot(n, toEye), 0.001);
    return 0.55 * roughness * roughness * max(dot(l, toEye) - nl * nv, 0.0) * nl / max(nl, nv);
}

// Fresnel and geometry terms of image-based specular light, by the analytic fit of Karis (2014).
mediump vec3 EnvironmentBrdf(mediump vec3 f0, mediump float roughness, mediump float nv) {
    mediump vec4 r = roughness * vec4(-1, -0.0275, -0.572, 0.022) + vec4(1, 0.0425, 1.04, -0.04);
    mediump float a = min(r.x * r.x, exp2(-9.28 * nv)) * r.x + r.y;
    mediump vec2 ab = vec2(-1.04, 1.04) * a + r.zw;
    return f0 * ab.x + ab.y;
}

// Diffuse and specular light are kept apart, since glass shows all of the latter whatever its alpha.
void Illuminate(Surface s, out vec3 diffuse, out vec3 specular) {
    vec3 n = s.normal;
    float nv = max(dot(n, toEye), 0.001);
    mediump vec3 color = Linear(s.color), f0 = mix(vec3(0.04), color, s.metal), body = color * (1.0 - s.metal);

    float share = SunShadow(normalize(meshNormal));
    mediump vec3 sunlight = Sunlight(daylight), sky = Ambient(n.y, daylight);
    vec2 fromSun = DirectBrdf(n, toSun, s.roughness) * share;
    vec3 bounced = reflect(-toEye, n);
    diffuse = body * (sky + sunlight * fromSun.x);
    specular = f0 * sunlight * fromSun.y +
               EnvironmentBrdf(f0, s.roughness, nv) * SampleEnvironment(bounced, s.roughness, 0) * mix(0.6, 1.0, share);

    uint reach = texelFetch(tileLightMasks, ivec2(gl_FragCoord.xy * tilesPerPixel), 0).r;
    while (reach != 0u) {
        int i = findLSB(reach);
        reach &= reach - 1u;
        vec3 way = lights[i].position - fromEye;
        vec3 l = normalize(way), arriving = lights[i].color * Attenuation(lights[i], l, dot(way, way));
        vec2 back = DirectBrdf(n, l, s.roughness);
        diffuse += body * arriving * (back.x + Backscatter(n, l, s.roughness));
        specular += f0 * arriving * back.y;
        if (s.clearCoat > 0.0) specular += 0.04 * s.clearCoat * arriving * DirectBrdf(normalize(meshNormal), l, 0.12).y;
    }

    if (s.clearCoat > 0.0) {
        vec3 smoothNormal = normalize(meshNormal);
        vec3 coatBounced = reflect(-toEye, smoothNormal);
        float grazing = s.clearCoat * (0.08 + 0.92 * pow(1.0 - max(dot(smoothNormal, toEye), 0.0), 5.0));
        diffuse *= 1.0 - grazing;
        specular = specular * (1.0 - grazing) + grazing * SampleEnvironment(coatBounced, 0.02, 3) * mix(0.6, 1.0, share) +
                   0.04 * s.clearCoat * sunlight * share * DirectBrdf(smoothNormal, toSun, 0.12).y;
    }
}

void main() {
    distanceToEye = length(fromEye);
    toEye = -fromEye / distanceToEye;
    position = eye + fromEye;
    daylight = Daylight(fromEye);
    Surface s = Surface(vec3(0.8), 1.0, 0.0, 0.6, 1.0, 0.0, vec3(0), normalize(meshNormal));
    if (!gl_FrontFacing) s.normal = -s.normal;
#if DECAL
    vec4 place = vec4(fromEye, 1.0);
    vec3 inBox = vec3(dot(decalBox[0], place), dot(decalBox[1], place), dot(decalBox[2], place));
    if (any(greaterThan(abs(inBox), vec3(1)))) discard;
    if (dot(decalBox[2].xyz, s.normal) >= 0.0) discard;        // faces away from what is thrown at it
    uv = inBox.xy * 0.5 + 0.5;
#endif
    Describe(s);
#if DECAL
    s.alpha *= decalBox[3].x;
#endif

#if LIT_PER_VERTEX
    result = vec4(s.color * s.alpha, s.alpha);
#else
    float clear = Clearness(distanceToEye);
    vec3 fog = clear < 1.0 ? FogColor(-toEye) * daylight : vec3(0);
#if LIT
    vec3 diffuse, specular;
    Illuminate(s, diffuse, specular);
    diffuse = mix(fog, diffuse + Linear(s.emission), clear);
    specular *= clear * s.shine;
  #if OPAQUE
    result = vec4(ToneMap(diffuse + specular), 1.0);
  #else
    float mirror = max(specular.r, max(specular.g, specular.b));
    result = vec4(ToneMap(diffuse) * s.alpha + ToneMap(specular), clamp(s.alpha + 0.5 * mirror, 0.0, 1.0));
  #endif
#else
  #if ADDS
    result = vec4((s.color + s.emission) * s.alpha * clear, 0.0);
  #else
    result = vec4(mix(ToneMap(fog), s.color + s.emission, clear) * s.alpha, s.alpha);
  #endif
#endif
#endif
    result.rgb += Dither() * result.a;
}
