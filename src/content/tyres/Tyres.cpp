// Tyres that flatten under load.

#include "content/tyres/Tyres.h"

#include "content/tyres/DeformVertices.glsl.h"
#include "content/tyres/RestoreVertices.glsl.h"
#include "content/tyres/TriangleFrames.glsl.h"
#include "content/tyres/TyreRest.glsl.h"
#include "content/tyres/TyreVertices.glsl.h"
#include "content/tyres/VertexFrames.glsl.h"
#include "content/vehicles/VehicleSpec.h"
#include "damage/tire/ZELK_TireDeformation.h"
#include "engine/physics/Physics.h"
#include "engine/render/ComputeShader.h"
#include "engine/render/Graphics.h"

using namespace engine;

namespace {

// All vehicles share them.
std::shared_ptr<ComputeShader> TyreKernels() {
    static const std::shared_ptr<ComputeShader> shader = [] {
        const std::string vertices = glsl::kTyreVertices, withRest = vertices + glsl::kTyreRest;
        return std::make_shared<ComputeShader>(std::vector<ComputeShader::Kernel>{{"DeformVertices", withRest + glsl::kDeformVertices},
                                                                                  {"TriangleFrames", withRest + glsl::kTriangleFrames},
                                                                                  {"VertexFrames", vertices + glsl::kVertexFrames},
                                                                                  {"RestoreVertices", withRest + glsl::kRestoreVertices}});
    }();
    return shader;
}

}

void content::AddTyreDeformation(SceneObject& axles, const VehicleSpec& spec) {
    constexpr float kFlatteningAtRest = 0.05f;  // of the radius, so that there is room for twice the load

    const auto wheels = static_cast<float>(2 * spec.axles.size());

    auto& deformation = axles.AddChild("Tire Deformation").Add<ZELK_TireDeformation>();
    deformation.tireStiffness = spec.mass * glm::length(Physics::gravity) / wheels / (kFlatteningAtRest * spec.wheels.radius);
    deformation.deformationShader = TyreKernels();

    // A device that is only software takes several times as long for the kernels as the processor for the formula.
    deformation.useGpu = Graphics::DrawsScreen() && Graphics::IsAccelerated();
}
