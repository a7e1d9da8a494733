#include "engine/ui/Quads.h"

#include <glm/common.hpp>

namespace engine {

// Where there is no texture, uv 0 is the solid spot of the glyphs.
void Quads::Add(Vector2 a, Vector2 b, Vector2 c, Vector2 d, Color color) { Add({{{a, {}}, {b, {}}, {c, {}}, {d, {}}}, color}); }

void Quads::Add(Rectangle place, Color color, Rectangle part) {
    const float right = place.x + place.width, top = place.y + place.height;
    const float partRight = part.x + part.width, partTop = part.y + part.height;
    Add({{{{place.x, place.y}, {part.x, part.y}},
          {{place.x, top}, {part.x, partTop}},
          {{right, top}, {partRight, partTop}},
          {{right, place.y}, {partRight, part.y}}},
         color});
}

void Quads::Add(const Quad& quad) {
    quads.push_back(quad);
    for (const Corner& corner : quad.corners) {
        min = glm::min(min, corner.position);
        max = glm::max(max, corner.position);
    }
}

void Quads::Clear() {
    quads.clear();
    texture = nullptr;
    baseline.reset();
    min = Vector2{kNoLimit};
    max = Vector2{-kNoLimit};
}

}
