// The light of all surfaces, and the programs that shaders become.

#include <epoxy/gl.h>

#include <regex>

#include "engine/core/Log.h"
#include "engine/render/gl/Renderer.h"

namespace engine {

namespace {

// What every program knows of the picture. The order is that of Renderer::WriteFrame.
constexpr const char* kFrame = R"(#version 320 es
precision highp float;
precision highp int;
precision highp sampler2DShadow;
precision highp usampler2D;
layout(std140, binding = 0) uniform Frame {
    mat4 eyeToClip;
    mat4 clipToEye;
    mat4 eyeToShadow;
    vec4 eye;               // w: seconds
    vec4 toSun;             // w: size of a shadow map's pixel, 0 without shadows
    vec4 sun;
    vec4 skyAbove;
    vec4 skyHorizon;
    vec4 skyBelow;          // w: fog
    vec4 picture;           // parts with lamp masks per pixel; z: tone curve; w: metres per pixel of the shadow map
    vec4 probePlace;        // from the eye; w: size as a power of 2, 0 without a probe
    vec4 probeBox;          // half sizes
};
)";

constexpr const char* kVertex = R"(
layout(location = 0) in vec3 inPosition;
layout(location = 1) in vec3 inNormal;
layout(location = 2) in vec4 inTangent;
layout(location = 3) in vec2 inUv;
layout(location = 4) in vec4 inColor;
uniform vec4 object[4];     // three rows from the mesh to the eye; then: receives shadows
invariant gl_Position;
out vec3 fromEye;
out vec3 objectPosition;
out vec3 meshNormal;
out vec4 meshTangent;
out vec2 uv;
out vec4 vertexColor;
void main() {
    vec4 place = vec4(inPosition, 1.0);
    fromEye = vec3(dot(object[0], place), dot(object[1], place), dot(object[2], place));
    mat3 turn = transpose(mat3(object[0].xyz, object[1].xyz, object[2].xyz));
    // Normals turn by the cofactors, which are also right under uneven scale; mirrored objects change their sign.
    mat3 cofactors = mat3(cross(turn[1], turn[2]), cross(turn[2], turn[0]), cross(turn[0], turn[1]));
    meshNormal = cofactors * inNormal * sign(dot(cofactors[0], turn[0]));
    meshTangent = vec4(turn * inTangent.xyz, inTangent.w);
    objectPosition = inPosition;
    uv = inUv;
    vertexColor = inColor;
    gl_Position = eyeToClip * vec4(fromEye, 1.0);
}
)";

constexpr const char* kColors = R"(
vec3 Linear(vec3 color) {
    float most = max(1.0, max(color.r, max(color.g, color.b)));
    vec3 hue = color / most;
    return most * hue * hue;
}
vec3 ToneMap(vec3 light) {        // with the film curve of Narkowicz, 2015
    light = max(light, 0.0);
    if (picture.z > 0.0) light = light * (2.51 * light + 0.03) / (light * (2.43 * light + 0.59) + 0.14);
    return sqrt(light);
}
// Eyes take light from the sky for white.
vec3 Paler(vec3 light, float share) { return mix(light, vec3(dot(light, vec3(0.3, 0.6, 0.1))), share); }
// The sky in a direction; a rough mirror sees the horizon less sharply.
vec3 SkyLight(vec3 direction, float blur) {
    float height = direction.y;
    vec3 upper = mix(skyHorizon.rgb, skyAbove.rgb, 1.0 - exp(-5.0 * max(height, 0.0)));
    float glare = max(dot(direction, toSun.xyz), 0.0);
    glare *= glare * glare * glare * glare * glare;
    float corona = glare * glare * glare * glare;
    corona *= corona * corona * corona;
    upper += sun.rgb * (0.12 * glare + 0.4 * corona) * (1.0 - 0.7 * blur);
    return mix(skyBelow.rgb, upper, smoothstep(-0.02 - blur, 0.02 + 0.6 * blur, height));
}
// What a mirror sees: the same sky above a dark edge of trees and hills, which is what makes paint look like paint.
vec3 Surroundings(vec3 direction, float blur) {
    vec3 light = Paler(SkyLight(direction, blur), 0.5);
    float hills = (1.0 - smoothstep(0.05 - blur, 0.12 + blur, direction.y)) * smoothstep(-0.12 - blur, -0.02 + blur, direction.y);
    return light * (1.0 - 0.5 * hills);
}
float Dither() { return (fract(52.9829189 * fract(dot(gl_FragCoord.xy, vec2(0.06711056, 0.00583715)))) - 0.5) / 255.0; }
)";

// For the texts of surfaces: noise, and bumps without a normal map.
constexpr const char* kHelpers = R"(
float Hash(vec3 p) {
    p = fract(p * 0.1031);
    p += dot(p, p.zyx + 31.32);
    return fract((p.x + p.y) * p.z);
}
float Noise(vec3 p) {       // 0..1, one bump per unit
    vec3 i = floor(p), f = fract(p);
    f = f * f * (3.0 - 2.0 * f);
    return mix(mix(mix(Hash(i), Hash(i + vec3(1, 0, 0)), f.x), mix(Hash(i + vec3(0, 1, 0)), Hash(i + vec3(1, 1, 0)), f.x), f.y),
               mix(mix(Hash(i + vec3(0, 0, 1)), Hash(i + vec3(1, 0, 1)), f.x), mix(Hash(i + vec3(0, 1, 1)), Hash(i + vec3(1, 1, 1)), f.x), f.y), f.z);
}
float Hash(vec2 p) {
    vec3 q = fract(p.xyx * 0.1031);
    q += dot(q, q.yzx + 33.33);
    return fract((q.x + q.y) * q.z);
}
float Noise(vec2 p) {
    vec2 i = floor(p), f = fract(p);
    f = f * f * (3.0 - 2.0 * f);
    return mix(mix(Hash(i), Hash(i + vec2(1, 0)), f.x), mix(Hash(i + vec2(0, 1)), Hash(i + vec2(1, 1)), f.x), f.y);
}
// Thin fair-weather clouds on a flat ceiling that drifts with the wind.
vec3 AddClouds(vec3 light, vec3 d, int octaves) {
    if (d.y <= 0.02) return light;
    vec2 p = d.xz / (d.y + 0.08) * 1.4 + eye.w * 0.004 + 50.0;
    float sum = 0.0, share = 0.5;
    for (int i = 0; i < octaves; ++i) {
        sum += share * Noise(p);
        p = p * 2.17 + 3.1;
        share *= 0.5;
    }
    float thick = sum + share, cover = smoothstep(0.50, 0.72, thick) * smoothstep(0.02, 0.2, d.y);
    float lit = 0.75 - 0.45 * smoothstep(0.60, 0.95, thick) + 0.5 * pow(max(dot(d, toSun.xyz), 0.0), 8.0);      // thick ones are darker below
    return mix(light, Paler(skyHorizon.rgb, 0.5) * 0.7 + sun.rgb * lit, 0.85 * cover);
}
)";

constexpr const char* kSurface = R"(
in vec3 fromEye;
in vec3 objectPosition;     // in the mesh's own frame, so that patterns travel with it
in vec3 meshNormal;
in vec4 meshTangent;
#if DECAL
vec2 uv;
uniform vec4 decalBox[4];      // three rows from the eye to the decal's box; then its fade
#else
in vec2 uv;
#endif
in vec4 vertexColor;
uniform vec4 object[4];
layout(binding = 0) uniform sampler2DShadow shadowMap;
layout(binding = 1) uniform usampler2D tileLightMasks;
struct Light { vec4 position; vec4 color; vec4 direction; };     // w: range, -, cosine of half the beam
layout(binding = 2) uniform samplerCube probe;
layout(std140, binding = 1) uniform Lights { Light lights[32]; };
out vec4 result;

struct Surface {
    vec3 color;             // as it shall look in white light
    float alpha;
    float metal;            // 0..1
    float roughness;        // 0..1
    float shine;            // 0..1, share of the specular light; none for smoke
    float clearCoat;             // 0..1, of lacquer above all
    vec3 emission;              // light of its own
    vec3 normal;
};
vec3 position;              // in the world, m
vec3 toEye;                 // of length 1
float distanceToEye;        // m

// Metres on the surface, for patterns of the ground: seen from above, or, where it stands upright, from the side.
vec2 OnSurface() {
    vec3 side = abs(meshNormal);
    return side.y > 0.7 * max(side.x, side.z) ? position.xz : side.x > side.z ? position.zy : position.xy;
}
// Turns a pattern, so that its rows do not line up with those of another.
const mat2 kAskew = mat2(0.8, 0.6, -0.6, 0.8);
// 0 where a pattern of so many bumps per metre is finer than the pixels.
float Seen(float perMetre) { return clamp(1.5 - length(fwidth(fromEye)) * perMetre * 0.8, 0.0, 1.0); }
// Noise that fades to its mean there. Large places would blur it, so it begins anew every 64 m.
float Detail(vec2 place, float perMetre) {
    float seen = Seen(perMetre);
    return seen > 0.0 ? mix(0.5, Noise(mod(place, 64.0) * perMetre), seen) : 0.5;
}

// Bends a normal by a height in metres that changes from pixel to pixel.
vec3 Bumped(vec3 normal, float height) {
    vec3 dx = dFdx(fromEye), dy = dFdy(fromEye);
    vec3 r1 = cross(dy, normal), r2 = cross(normal, dx);
    float area = dot(dx, r1);
    return normalize(abs(area) * normal - sign(area) * (dFdx(height) * r1 + dFdy(height) * r2));
}
vec3 FromNormalMap(vec3 texel) {
    vec3 n = normalize(meshNormal), t = normalize(meshTangent.xyz), bump = texel * 2.0 - 1.0;
    return normalize(t * bump.x + cross(n, t) * meshTangent.w * bump.y + n * bump.z);
}
)";

constexpr const char* kLight = R"(
const float kSunPower = 1.9, kSkyPower = 0.42;

float SunShadow(vec3 normal) {
    if (toSun.w == 0.0 || object[3].x == 0.0) return 1.0;
    // Asking a little above the surface keeps it from shadowing itself.
    vec3 place = fromEye + normal * picture.w * (1.0 + 1.5 * (1.0 - max(dot(normal, toSun.xyz), 0.0)));
    vec3 map = (eyeToShadow * vec4(place, 1.0)).xyz * 0.5 + 0.5;
    vec2 fromMiddle = abs(map.xy * 2.0 - 1.0);
    float fade = smoothstep(0.85, 1.0, max(fromMiddle.x, fromMiddle.y));
    if (fade >= 1.0) return 1.0;
    float t = toSun.w * 0.9;
    float lit = texture(shadowMap, map + vec3(-t, -0.4 * t, 0)) + texture(shadowMap, map + vec3(0.4 * t, -t, 0)) +
                texture(shadowMap, map + vec3(t, 0.4 * t, 0)) + texture(shadowMap, map + vec3(-0.4 * t, t, 0));
    return mix(lit * 0.25, 1.0, fade);
}

// What lies in the direction of a reflection: the probe's picture in its box, else the sky.
vec3 SampleEnvironment(vec3 direction, float roughness, int cloudOctaves) {
    if (probePlace.w > 0.0 && all(lessThan(abs(fromEye - probePlace.xyz), probeBox.xyz))) {
        vec3 seen = textureLod(probe, vec3(direction.x, -direction.y, direction.z), roughness * probePlace.w).rgb;
        return seen * seen;
    }
    vec3 light = Surroundings(direction, roughness);
    return cloudOctaves > 0 ? AddClouds(light, direction, cloudOctaves) : light;
}

// The Lambert (x) and GGX (y, Walter et al. 2007) terms of one light; y is still to be multiplied by the specular colour.
vec2 DirectBrdf(vec3 n, vec3 l, float roughness) {
    float facing = max(dot(n, l), 0.0);
    vec3 h = normalize(l + toEye);
    float a2 = pow(max(roughness, 0.04), 4.0), nh = max(dot(n, h), 0.0), lh = max(dot(l, h), 0.0);
    float d = nh * nh * (a2 - 1.0) + 1.0;
    return vec2(facing, facing * a2 / (d * d * max(0.1, lh * lh) * (4.0 * roughness + 2.0)));
}

// Fresnel and geometry terms of image-based specular light, by the analytic fit of Karis (2014).
vec3 EnvironmentBrdf(vec3 f0, float roughness, float nv) {
    vec4 r = roughness * vec4(-1, -0.0275, -0.572, 0.022) + vec4(1, 0.0425, 1.04, -0.04);
    float a = min(r.x * r.x, exp2(-9.28 * nv)) * r.x + r.y;
    vec2 ab = vec2(-1.04, 1.04) * a + r.zw;
    return f0 * ab.x + ab.y;
}

// Diffuse and specular light are kept apart, since glass shows all of the latter whatever its alpha.
void Illuminate(Surface s, out vec3 diffuse, out vec3 specular) {
    vec3 n = s.normal, color = Linear(s.color);
    float nv = max(dot(n, toEye), 0.001);
    vec3 f0 = mix(vec3(0.04), color, s.metal), body = color * (1.0 - s.metal);

    float share = SunShadow(normalize(meshNormal));
    vec3 upper = Paler(mix(skyHorizon.rgb, skyAbove.rgb, 0.35), 0.45);
    vec3 sunlight = sun.rgb * kSunPower;
    vec3 lower = skyBelow.rgb * (1.0 + 2.4 * sunlight * max(toSun.y, 0.0));      // the ground throws sunlight up
    vec3 sky = mix(lower, upper, 0.5 + 0.5 * n.y) * kSkyPower;
    vec2 fromSun = DirectBrdf(n, toSun.xyz, s.roughness) * share;
    vec3 bounced = reflect(-toEye, n);
    diffuse = body * (sky + sunlight * fromSun.x);
    specular = f0 * sunlight * fromSun.y + EnvironmentBrdf(f0, s.roughness, nv) * SampleEnvironment(bounced, s.roughness, 0) * mix(0.6, 1.0, share);

    uint reach = texelFetch(tileLightMasks, ivec2(gl_FragCoord.xy * picture.xy), 0).r;
    while (reach != 0u) {
        int i = findLSB(reach);
        reach &= reach - 1u;
        vec3 way = lights[i].position.xyz - fromEye;
        float range = lights[i].position.w, far2 = dot(way, way) / (range * range);
        vec3 l = normalize(way);
        float cosine = lights[i].direction.w;
        float beam = cosine < 0.0 ? 1.0 : smoothstep(cosine, mix(cosine, 1.0, 0.8), dot(-l, lights[i].direction.xyz));
        float edge = max(1.0 - far2 * far2, 0.0);
        vec2 back = DirectBrdf(n, l, s.roughness) * beam * edge * edge / (0.4 + 7.0 * far2);
        diffuse += body * lights[i].color.rgb * back.x;
        specular += f0 * lights[i].color.rgb * back.y;
    }

    if (s.clearCoat > 0.0) {
        vec3 smoothNormal = normalize(meshNormal);
        vec3 coatBounced = reflect(-toEye, smoothNormal);
        float grazing = s.clearCoat * (0.08 + 0.92 * pow(1.0 - max(dot(smoothNormal, toEye), 0.0), 5.0));
        diffuse *= 1.0 - grazing;
        specular = specular * (1.0 - grazing) + grazing * SampleEnvironment(coatBounced, 0.02, 3) * mix(0.6, 1.0, share) +
                   0.04 * s.clearCoat * sunlight * share * DirectBrdf(smoothNormal, toSun.xyz, 0.12).y;
    }
}

void main() {
    distanceToEye = length(fromEye);
    toEye = -fromEye / distanceToEye;
    position = eye.xyz + fromEye;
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

    float clear = exp(-distanceToEye * skyBelow.w * 0.02);
    vec3 fog = clear < 1.0 ? SkyLight(normalize(vec3(-toEye.x, max(-toEye.y, 0.03), -toEye.z)), 0.3) : vec3(0);
#if LIT
    vec3 diffuse, specular;
    Illuminate(s, diffuse, specular);
    diffuse = mix(fog, diffuse + Linear(s.emission), clear);
    specular *= clear * s.shine;
  #if SOLID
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
    result.rgb += Dither() * result.a;
}
)";

constexpr const char* kSkyVertex = R"(
out vec3 direction;
void main() {
    vec2 corner = vec2(gl_VertexID & 1, gl_VertexID >> 1) * 4.0 - 1.0;
    vec4 far = clipToEye * vec4(corner, 1.0, 1.0), near = clipToEye * vec4(corner, -1.0, 1.0);
    direction = far.xyz / far.w - near.xyz / near.w;
    gl_Position = vec4(corner, 1.0, 1.0);
}
)";

constexpr const char* kSkyFragment = R"(
in vec3 direction;
out vec4 result;
void main() {
    vec3 d = normalize(direction);
    vec3 light = AddClouds(SkyLight(d, 0.0), d, 4);
    light += sun.rgb * smoothstep(0.99985, 0.99995, dot(d, toSun.xyz)) * smoothstep(0.0, 0.02, d.y) * 20.0;
    // Near the horizon the sky melts into the fog that far ground has.
    vec3 fog = SkyLight(normalize(vec3(d.x, max(d.y, 0.03), d.z)), 0.3);
    light = mix(light, fog, exp(-max(d.y, 0.0) * 14.0) * min(skyBelow.w * 10.0, 1.0));
    result = vec4(ToneMap(light) + Dither(), 1.0);
}
)";

constexpr const char* kShadowVertex = R"(
layout(location = 0) in vec3 inPosition;
uniform vec4 object[4];
void main() {
    vec4 place = vec4(inPosition, 1.0);
    gl_Position = eyeToShadow * vec4(dot(object[0], place), dot(object[1], place), dot(object[2], place), 1.0);
}
)";

constexpr const char* kShadowFragment = "void main() {}\n";

constexpr const char* kOverlayVertex = R"(
layout(location = 0) in vec2 inPosition;
layout(location = 1) in vec2 inUv;
layout(location = 2) in vec4 inColor;
uniform vec2 size;
out vec2 uv;
out vec4 color;
void main() {
    uv = inUv;
    color = inColor;
    gl_Position = vec4(inPosition.x / size.x * 2.0 - 1.0, 1.0 - inPosition.y / size.y * 2.0, 0.0, 1.0);
}
)";

constexpr const char* kOverlayFragment = R"(
in vec2 uv;
in vec4 color;
uniform bool distances;
layout(binding = 3) uniform sampler2D picture2D;
out vec4 result;
void main() {
    vec4 texel = texture(picture2D, uv);
    if (distances) {
        // 0.5 lies on the outline, 0 and 1 four texels away; the edge is one pixel wide at any size.
        float texelsPerPixel = length(dFdx(uv * vec2(textureSize(picture2D, 0))));
        texel = vec4(1, 1, 1, clamp((texel.a - 0.5) / clamp(texelsPerPixel / 8.0, 0.001, 1.0) + 0.5, 0.0, 1.0));
    }
    result = texel * color;
    result.rgb *= result.a;
}
)";

// Texts of content are numbered from here on, to tell their lines from ours.
constexpr int kFirstLine = 100001;
const std::string kContentBegins = "\n#line " + std::to_string(kFirstLine) + "\n";

// Compiles one stage. A fault in the text of a surface is told by its name and line, one of ours as the compiler says it.
unsigned Compile(unsigned kind, const std::string& name, const std::string& text) {
    const unsigned shader = glCreateShader(kind);
    const char* source = text.c_str();
    glShaderSource(shader, 1, &source, nullptr);
    glCompileShader(shader);
    int compiled = 0;
    glGetShaderiv(shader, GL_COMPILE_STATUS, &compiled);
    if (compiled) return shader;

    std::string message(4096, '\0');
    int length = 0;
    glGetShaderInfoLog(shader, static_cast<int>(message.size()), &length, message.data());
    message.resize(length);
    glDeleteShader(shader);

    // Compilers write "0:12(5): error: ..." or "ERROR: 0:12: ...".
    std::smatch found;
    static const std::regex place(R"(\b0:(\d+)(?:\(\d+\))?:(?!\s*warning)\s*([^\n]*))");
    if (std::regex_search(message, found, place) && std::stoi(found[1]) >= kFirstLine)
        Log::Error("Shader \"" + name + "\", line " + std::to_string(std::stoi(found[1]) - kFirstLine + 1) + ": " + found[2].str());
    else Log::Error("Shader \"" + name + "\": " + message);
    return 0;
}

GlHandle Join(const std::string& name, std::initializer_list<unsigned> stages) {
    GlHandle program(GlHandle::Kind::Program);
    for (const unsigned stage : stages) glAttachShader(*program, stage);
    glLinkProgram(*program);
    for (const unsigned stage : stages) glDeleteShader(stage);

    int linked = 0;
    glGetProgramiv(*program, GL_LINK_STATUS, &linked);
    if (linked) return program;
    char message[2048] = {};
    glGetProgramInfoLog(*program, sizeof message, nullptr, message);
    Log::Error("Shader \"" + name + "\": " + message);
    return {};
}

// Each property under its name in the text of the surface.
std::string Declare(const Shader& shader) {
    std::string text;
    if (!shader.properties.empty()) text += "uniform vec4 properties[" + std::to_string(shader.properties.size()) + "];\n";
    for (std::size_t i = 0; i < shader.properties.size(); ++i)
        text += "#define " + shader.properties[i].first + " properties[" + std::to_string(i) + "]\n";
    for (const std::string& texture : shader.textures) text += "uniform sampler2D " + texture + ";\n";
    return text;
}

}

GlHandle Renderer::Link(const std::string& name, const std::string& vertex, const std::string& fragment) {
    const unsigned first = Compile(GL_VERTEX_SHADER, name, vertex);
    const unsigned second = first ? Compile(GL_FRAGMENT_SHADER, name, fragment) : 0;
    if (!second) {
        glDeleteShader(first);
        return {};
    }
    return Join(name, {first, second});
}

GlHandle Renderer::LinkCompute(const std::string& name, const std::string& source) {
    const unsigned shader =
        Compile(GL_COMPUTE_SHADER, name, "#version 320 es\nprecision highp float;\nprecision highp int;" + kContentBegins + source);
    return shader ? Join(name, {shader}) : GlHandle();
}

void Renderer::CreateSharedPrograms() {
    const std::string frame = kFrame;
    skyProgram = Link("Sky", frame + kSkyVertex, frame + kColors + kHelpers + kSkyFragment);
    shadowProgram = Link("Shadow", frame + kShadowVertex, frame + kShadowFragment);
    overlayProgram = Link("Overlay", frame + kOverlayVertex, frame + kOverlayFragment);
}

const ShaderPrograms& Renderer::Programs(const Shader& shader, bool decal) {
    std::shared_ptr<ShaderPrograms>& programs = (*shader.programs)[decal];
    if (programs && programs->device == device) return *programs;
    programs = std::make_shared<ShaderPrograms>();
    programs->device = device;

    const std::string kind = std::string("#define LIT ") + (shader.lit ? "1" : "0") + "\n#define SOLID " +
                             (shader.blend == Shader::Blend::Solid ? "1" : "0") + "\n#define ADDS " +
                             (shader.blend == Shader::Blend::Add ? "1" : "0") + "\n#define DECAL " + (decal ? "1" : "0") + "\n";
    programs->program = Link(shader.name, std::string(kFrame) + kVertex,
                             kFrame + kind + kColors + kHelpers + kSurface + Declare(shader) + "void Describe(inout Surface surface) {" +
                                 kContentBegins + shader.surface + "\n}\n#line 1\n" + kLight);
    if (!programs->program) return *programs;

    const unsigned program = *programs->program;
    programs->object = glGetUniformLocation(program, "object");
    programs->decalBox = glGetUniformLocation(program, "decalBox");
    programs->properties = glGetUniformLocation(program, "properties");
    for (const auto& [name, value] : shader.properties) {
        programs->propertyNames.emplace_back(std::string_view(name));
        programs->defaults.push_back(value);
    }
    glUseProgram(program);
    for (std::size_t i = 0; i < shader.textures.size(); ++i) {
        programs->textureNames.emplace_back(std::string_view(shader.textures[i]));
        glUniform1i(glGetUniformLocation(program, shader.textures[i].c_str()), kFirstTextureUnit + static_cast<int>(i));
    }
    return *programs;
}

}
