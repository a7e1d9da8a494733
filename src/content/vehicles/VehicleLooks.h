// What the step that builds a vehicle's looks hands to the later steps of the builder. All pointers lead into the template.
#pragma once

#include <vector>

#include "content/shape/Fittings.h"
#include "engine/math/Bounds.h"

namespace engine {
class MeshVisual;
class SceneObject;
class SkinVisual;
}

namespace content {

struct VehicleLooks {
    // A panel on a hinge. Its object stands at the hinge, unturned, and its mesh hangs on a child of that.
    struct Part {
        engine::SceneObject* object;
        Hinge hinge;
        engine::Bounds box;  // for its collider, in the object's frame
    };

    // The glow of one lamp: a material slot of the panel that the lamp sits in, so that it dents and leans with it.
    // Its material has "_EmissionColor" and "_EMISSION", and takes no draw while it is dark.
    struct Lens {
        Lamp lamp;
        engine::Vector3 position;  // m, on the skin, in the vehicle's frame; lamps with z > 0 shine forward, the others back
        engine::MeshVisual* visual;
        int slot;
    };

    // One half of a light bar: a visual of its own with one material, which has "_EmissionColor" and "_EMISSION" at 1.
    struct Beacon {
        engine::Vector3 position;  // m, in the vehicle's frame; the left one is red, the right one blue
        engine::MeshVisual* visual;
    };

    engine::SceneObject* body = nullptr;      // "Body": all that leans. The parts hang below its sibling "Parts"
    std::vector<engine::MeshVisual*> panels;  // all that dents, front bumper first; their vertices are in the vehicle's frame
    engine::SkinVisual* skinnedBonnet = nullptr;
    engine::SceneObject* boom = nullptr;  // of a recovery truck: stands at its hinge, turns about x
    std::vector<Part> parts;              // front bumper first
    std::vector<Lens> lenses;
    std::vector<Beacon> beacons;
};

}
