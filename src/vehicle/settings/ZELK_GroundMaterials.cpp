/*
 * Loads the surfaces asset and completes its particle templates.
 */
#include "vehicle/settings/ZELK_GroundMaterials.h"

#include "effects/particles/ZELK_WheelSlipParticles.h"
#include "engine/core/Assets.h"
#include "engine/core/SceneObject.h"

std::shared_ptr<ZELK_GroundMaterials> ZELK_GroundMaterials::Instance() {
    return engine::Assets::Load<ZELK_GroundMaterials>("ZELK_GroundMaterials");
}

// Changes the templates themselves. Surfaces without particles are passed over, and a template
// that has the component gets no second one.
void ZELK_GroundMaterials::CheckWheelPrefabsForMissingScript() {
    for (const GroundMaterialFrictions& surface : frictions)
        if (surface.groundParticles && !surface.groundParticles->Get<ZELK_WheelSlipParticles>())
            surface.groundParticles->Add<ZELK_WheelSlipParticles>();
}
