// Puts programs together from the shader files, and compiles them.

#include <epoxy/gl.h>

#include <regex>

#include "engine/core/Log.h"
#include "engine/render/gl/Renderer.h"
#include "engine/render/shaders/Environment.glsl.h"
#include "engine/render/shaders/Frame.glsl.h"
#include "engine/render/shaders/Lighting.glsl.h"
#include "engine/render/shaders/Lights.glsl.h"
#include "engine/render/shaders/MeshVertex.glsl.h"
#include "engine/render/shaders/Noise.glsl.h"
#include "engine/render/shaders/OverlayFragment.glsl.h"
#include "engine/render/shaders/OverlayVertex.glsl.h"
#include "engine/render/shaders/ScalingFragment.glsl.h"
#include "engine/render/shaders/ScalingVertex.glsl.h"
#include "engine/render/shaders/Scattering.glsl.h"
#include "engine/render/shaders/ShadowFragment.glsl.h"
#include "engine/render/shaders/ShadowVertex.glsl.h"
#include "engine/render/shaders/SkyFragment.glsl.h"
#include "engine/render/shaders/SkyVertex.glsl.h"
#include "engine/render/shaders/SurfaceInputs.glsl.h"

namespace engine {

namespace {

std::string Define(const std::string& name, int value) { return "#define " + name + " " + std::to_string(value) + "\n"; }

const std::string kPreamble =
    "#version 310 es\n"
    "#ifdef GL_OES_sample_variables\n#extension GL_OES_sample_variables : enable\n#endif\n"
    "precision highp float;\nprecision highp int;\n" +
    Define("MAX_PARTS", MergedMesh::kMaxParts);
const std::string kUnnamedText = "\n#line 1 \"\"\n";  // before a text that may not come from a file

// The source of one stage. GLSL knows no file names, so each '#line 1 "file"' becomes a range of line numbers of its own.
class StageSource {
public:
    explicit StageSource(const std::string& named) : text(kPreamble + named) {
        constexpr std::string_view kMark = "#line 1 \"";
        for (std::size_t at = text.find(kMark); at != text.npos; at = text.find(kMark, at)) {
            const std::size_t begin = at + kMark.size(), end = text.find('"', begin);
            files.push_back(text.substr(begin, end - begin));
            text.replace(at, end + 1 - at, "#line " + std::to_string(files.size() * kLinesPerFile + 1));
        }
    }

    const char* Text() const { return text.c_str(); }

    // The first error of a compiler's log, by file and line. Compilers write "0:12(5): error: ..." or "ERROR: 0:12: ...".
    std::string Explain(const std::string& log) const {
        static const std::regex kError(R"(\b0:(\d+)(?:\(\d+\))?:(?!\s*warning)\s*([^\n]*))");
        std::smatch found;
        const std::size_t line = std::regex_search(log, found, kError) ? std::stoul(found[1]) : 0, file = line / kLinesPerFile;
        if (file == 0 || file > files.size()) return log;
        const std::string& path = files[file - 1];
        return (path.empty() ? "line " : path + ":") + std::to_string(line % kLinesPerFile) + ": " + found[2].str();
    }

private:
    static constexpr std::size_t kLinesPerFile = 10000;

    std::string text;
    std::vector<std::string> files;
};

// 0 after a fault, which is logged.
unsigned Compile(unsigned kind, const std::string& name, const std::string& text) {
    const StageSource source(text);
    const char* const characters = source.Text();
    const unsigned shader = glCreateShader(kind);
    glShaderSource(shader, 1, &characters, nullptr);
    glCompileShader(shader);
    int compiled = 0;
    glGetShaderiv(shader, GL_COMPILE_STATUS, &compiled);
    if (compiled) return shader;

    char log[4096] = {};
    glGetShaderInfoLog(shader, sizeof log, nullptr, log);
    glDeleteShader(shader);
    Log::Error("Shader \"" + name + "\", " + source.Explain(log));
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

// Each property under its name in the text of the surface, with the value that it has for the part.
std::string Declare(const Shader& shader) {
    std::string text;
    const std::string count = std::to_string(shader.properties.size());
    if (!shader.properties.empty()) text += "uniform vec4 properties[MAX_PARTS * " + count + "];\n";
    for (std::size_t i = 0; i < shader.properties.size(); ++i)
        text += "#define " + shader.properties[i].first + " properties[part * " + count + " + " + std::to_string(i) + "]\n";
    for (const std::string& texture : shader.textures) text += "uniform sampler2D " + texture + ";\n";
    return text;
}

// What every stage that lights something begins with.
std::string SharedText(const Shader& shader) {
    return Define("LIT_PER_VERTEX", shader.litPerVertex) + Define("MAX_LIGHTS", DrawList::kMaxLights) + glsl::kFrame + glsl::kEnvironment +
           glsl::kLights;
}

std::string VertexStage(const Shader& shader, bool shadow) {
    return Define("SHADOW", shadow) + SharedText(shader) + (shader.litPerVertex ? glsl::kScattering : "") + glsl::kMeshVertex;
}

// The text of the surface becomes a function between its inputs and the lighting.
std::string FragmentStage(const Shader& shader, bool decal, bool shadow) {
    return Define("LIT", shader.lit) + Define("OPAQUE", shader.blend == Shader::Blend::Solid) +
           Define("ADDS", shader.blend == Shader::Blend::Add) + Define("DECAL", decal) + Define("MATT", shader.matt) +
           Define("BOTH_SIDES", shader.bothSides) + Define("HOLES", shader.holes) + Define("SHADOW", shadow) + SharedText(shader) +
           glsl::kNoise + glsl::kSurfaceInputs + Declare(shader) + "void Describe(inout Surface surface) {" + kUnnamedText +
           shader.surface + "\n}" + glsl::kLighting;
}

}

GlHandle Renderer::Link(const std::string& name, const std::string& vertex, const std::string& fragment) {
    const std::string precision = IsAccelerated() ? "" : "#define mediump highp\n";  // in software, half precision is the slower
    const unsigned first = Compile(GL_VERTEX_SHADER, name, precision + vertex);
    const unsigned second = first ? Compile(GL_FRAGMENT_SHADER, name, precision + fragment) : 0;
    if (!second) {
        glDeleteShader(first);
        return {};
    }
    return Join(name, {first, second});
}

GlHandle Renderer::LinkCompute(const std::string& name, const std::string& source) {
    const unsigned shader = Compile(GL_COMPUTE_SHADER, name, kUnnamedText + source);
    return shader ? Join(name, {shader}) : GlHandle();
}

void Renderer::CreateSharedPrograms() {
    const std::string frame = glsl::kFrame;
    skyProgram = Link("Sky", frame + glsl::kSkyVertex, frame + glsl::kEnvironment + glsl::kNoise + glsl::kSkyFragment);
    shadowProgram = Link("Shadow", frame + glsl::kShadowVertex, glsl::kShadowFragment);
    scalingProgram = Link("Scaling", glsl::kScalingVertex, glsl::kScalingFragment);
    overlayProgram = Link("Overlay", glsl::kOverlayVertex, glsl::kOverlayFragment);
}

void Renderer::CompileShadersInUse() {
    for (const std::weak_ptr<const Shader>& known : Shader::InUse())
        if (const std::shared_ptr<const Shader> shader = known.lock()) {
            Programs(*shader, shader->onDecals ? ForDecals : ForVisuals);
            if (shader->holes) Programs(*shader, ForShadows);
        }
}

const ShaderPrograms& Renderer::Programs(const Shader& shader, Use use) {
    std::shared_ptr<ShaderPrograms>& programs = (*shader.programs)[use];
    if (programs && programs->device == device) return *programs;
    programs = std::make_shared<ShaderPrograms>();
    programs->device = device;

    programs->program =
        Link(shader.name, VertexStage(shader, use == ForShadows), FragmentStage(shader, use == ForDecals, use == ForShadows));
    if (!programs->program) return *programs;

    const unsigned program = *programs->program;
    programs->objects = glGetUniformLocation(program, "objects");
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
