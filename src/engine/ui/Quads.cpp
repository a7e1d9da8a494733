#include "engine/ui/Quads.h"

#include <algorithm>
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

void Quads::AddSliced(Rectangle place, Color color, Rectangle part, float border) {
    border = std::min({border, place.width / 2, place.height / 2});
    constexpr float kBegin[] = {0, 0.5f, 0.5f}, kLength[] = {0.5f, 0, 0.5f};  // shares of the part
    const float x[] = {place.x, place.x + border, place.x + place.width - border, place.x + place.width};
    const float y[] = {place.y, place.y + border, place.y + place.height - border, place.y + place.height};
    const auto corner = [&](int column, int row, int right, int up) {
        return Corner{{x[column + right], y[row + up]},
                      {part.x + part.width * (kBegin[column] + kLength[column] * static_cast<float>(right)),
                       part.y + part.height * (kBegin[row] + kLength[row] * static_cast<float>(up))}};
    };
    for (int row = 0; row < 3; ++row)
        for (int column = 0; column < 3; ++column)
            if (x[column + 1] > x[column] && y[row + 1] > y[row])
                Add({{corner(column, row, 0, 0), corner(column, row, 0, 1), corner(column, row, 1, 1), corner(column, row, 1, 0)}, color});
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
