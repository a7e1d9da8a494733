#pragma once

namespace content {

struct BodySpec;
class MeshBuilder;

// What one sees through the glass, and what the driver sees: dashboard, doors, seats and the mirror above.
void AddInterior(MeshBuilder& mesh, const BodySpec& spec, float originHeight);

}
