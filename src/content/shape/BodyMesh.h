#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "content/shape/Fittings.h"
#include "content/shape/Livery.h"
#include "engine/math/Bounds.h"

namespace engine {
class Mesh;
}

namespace content {

// One panel of a body, in the vehicle's frame.
struct PanelMesh {
    // Its submeshes: all that is solid, the glass, then the glow of each lens.
    static constexpr int kSolidSlot = 0, kGlassSlot = 1, kFirstLensSlot = 2;

    struct Lens {
        Lamp lamp;
        engine::Vector3 position;
        std::optional<Livery::Frame> frame;  // none: it is a block, not an inlay
    };

    Panel panel;
    std::shared_ptr<engine::Mesh> mesh;
    std::vector<Lens> lenses;
    std::optional<Hinge> hinge;
    engine::Bounds sheet;  // of a panel on a hinge, without window and mirror
};

std::vector<PanelMesh> BuildPanels(const BodySpec& spec, const BodySurface& skin, float originHeight);  // in the order of Panel

// The outside of the whole body as one coarse submesh, for vehicles far away.
std::shared_ptr<engine::Mesh> BuildFarBody(const BodySpec& spec, const BodySurface& skin, float originHeight);

}
