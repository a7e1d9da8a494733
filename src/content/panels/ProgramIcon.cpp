/*
 * Paints the program's icon: a dark steering wheel on a rounded square in the accent colour,
 * transparent around it.
 */
#include "content/panels/ProgramIcon.h"

#include "content/panels/Drawing.h"
#include "content/panels/PanelKit.h"

using namespace content::drawing;
using engine::Color;

namespace {

constexpr int kSize = 128;  // pixels

float SteeringWheel(Vector2 place) {
    // Mirroring x lets one line draw both side spokes, besides the one towards negative y; the
    // smallest distance joins the shapes.
    const Vector2 half{std::abs(place.x), place.y};
    return std::min({Ring(place, 0.62f, 0.09f), Disc(place, 0.21f), Line(half, {{0.6f, 0.08f}, {0, 0}, {0, -0.6f}}, 0.08f)});
}

}

std::shared_ptr<engine::Texture> content::DrawProgramIcon() {
    return Draw(kSize, [](Vector2 place) {
        Color color = glm::mix(kit::kAccent, kit::kDarkInk, Coverage(SteeringWheel(place), kSize));
        color.a = Coverage(Box(place, Vector2{0.94f}, 0.36f), kSize);
        return color;
    });
}
