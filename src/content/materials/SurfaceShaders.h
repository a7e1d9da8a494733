#pragma once

#include "engine/render/Shader.h"

namespace content {

// Procedural surfaces: they need no textures, all detail is computed. Most have "_BaseColor".
namespace SurfaceShaders {
engine::Shader Paint();    // flakes under clear lacquer; "_RimColor" shows at flat angles, "_EmissionColor" where "_EMISSION" is 1
engine::Shader Body();     // Paint and all else of a panel in one draw, told apart by vertex colour and livery
engine::Shader Cabin();    // lit from all around; it has no colour but that of the vertices
engine::Shader Glow();     // adds "_EmissionColor" to the part of a panel that lies in a lamp's frame
engine::Shader Glass();    // see-through, alpha of the colour
engine::Shader Lens();     // of a lamp, that glows like Paint
engine::Shader Tyre();     // turns about x; "_Radius" and "_Width" in metres place tread and side
engine::Shader Asphalt();  // in world places, so that pieces of road join
engine::Shader Grass();
engine::Shader Foliage();  // trees and hedges, in the colours of the vertices
}

}
