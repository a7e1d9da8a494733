/*
 * Describes the shaders of vehicle and ground surfaces, each as a piece of GLSL with its textures,
 * its way of blending and the starting values of its properties. The functions return a new Shader
 * by value, so a caller may alter its copy, as Body does with Paint. Materials later set the
 * properties and textures under the names given here.
 */
#include "content/materials/SurfaceShaders.h"

#include "content/materials/Asphalt.glsl.h"
#include "content/materials/Body.glsl.h"
#include "content/materials/Cabin.glsl.h"
#include "content/materials/Foliage.glsl.h"
#include "content/materials/Glass.glsl.h"
#include "content/materials/Glow.glsl.h"
#include "content/materials/Grass.glsl.h"
#include "content/materials/Lens.glsl.h"
#include "content/materials/Paint.glsl.h"
#include "content/materials/Tyre.glsl.h"

using namespace engine;

namespace content {

Shader SurfaceShaders::Paint() {
    // Designated initialisers have to follow the order in which Shader declares its fields, here
    // and in the functions below.
    return {.name = "Paint",
            .properties = {{"_BaseColor", Color{0.8f, 0.1f, 0.08f, 1}},
                           {"_RimColor", Color{0}},
                           {"_EmissionColor", Color{0}},
                           {"_EMISSION", Color{0}}},
            .surface = glsl::kPaint};
}

Shader SurfaceShaders::Body() {
    Shader shader = Paint();
    shader.name = "Body";
    shader.bothSides = true;
    // Added behind the properties of Paint, so a body keeps its base colour, rim and emission.
    shader.properties.insert(shader.properties.end(), {{"_LiveryFrame", Color{0}}, {"_LiningColor", Color{0.7f}}});
    shader.textures = {"_LiveryColor", "_LiveryFinish"};
    // Follows the paint's code in the same source, so it can build on what that has worked out.
    shader.surface += glsl::kBody;
    return shader;
}

Shader SurfaceShaders::Cabin() { return {.name = "Cabin", .surface = glsl::kCabin}; }

// Adds its colour to what is behind it, so black leaves the picture as it was. The zeros for
// frame, span and heights stay in force for a material from Glow() without a livery.
Shader SurfaceShaders::Glow() {
    return {.name = "Glow",
            .blend = Shader::Blend::Add,
            .lit = false,
            .shownBy = "_EmissionColor",
            .properties = {{"_EmissionColor", Color{0}},
                           {"_EMISSION", Color{0}},
                           {"_LiveryFrame", Color{0}},
                           {"_Span", Color{0}},
                           {"_Heights", Color{0}}},
            .textures = {"_LiveryColor"},
            .surface = glsl::kGlow};
}

// Starting values; content::Glass replaces them with a darker colour and an alpha of 0.62.
Shader SurfaceShaders::Glass() {
    return {.name = "Glass",
            .blend = Shader::Blend::Fade,
            .properties = {{"_BaseColor", Color{0.05f, 0.07f, 0.08f, 0.7f}}},
            .surface = glsl::kGlass};
}

// Both emission properties start at 0; AddBeacon, for one, raises _EMISSION to 1 on its covers.
Shader SurfaceShaders::Lens() {
    return {.name = "Lens",
            .properties = {{"_BaseColor", Color{0.85f, 0.87f, 0.9f, 1}}, {"_EmissionColor", Color{0}}, {"_EMISSION", Color{0}}},
            .surface = glsl::kLens};
}

// Starts as a tyre of 0.32 m radius and 0.22 m width, until content::Rubber sets the sizes of the
// wheel at hand.
Shader SurfaceShaders::Tyre() {
    return {.name = "Tyre",
            .properties = {{"_BaseColor", Color{0.115f, 0.12f, 0.13f, 1}}, {"_Radius", Color{0.32f}}, {"_Width", Color{0.22f}}},
            .surface = glsl::kTyre};
}

// Paved puts a declaration of place ahead of this surface, so the piece must not declare that name
// again at the same level.
Shader SurfaceShaders::Asphalt() {
    return {.name = "Asphalt",
            .matt = true,
            .properties = {{"_BaseColor", Color{0.40f, 0.40f, 0.41f, 1}}},
            .textures = {"_Pattern"},
            .surface = glsl::kAsphalt};
}

Shader SurfaceShaders::Grass() {
    return {.name = "Grass",
            .matt = true,
            .properties = {{"_BaseColor", Color{0.36f, 0.50f, 0.22f, 1}}},
            .textures = {"_Pattern"},
            .surface = glsl::kGrass};
}

// The texture's alpha is spread evenly over the tile, so a threshold on it cuts holes of a known
// share.
Shader SurfaceShaders::Foliage() {
    return {.name = "Foliage", .matt = true, .holes = true, .textures = {"_Leaves"}, .surface = glsl::kFoliage};
}

}
