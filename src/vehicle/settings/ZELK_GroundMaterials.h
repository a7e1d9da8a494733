#pragma once

#include <memory>
#include <vector>

#include "engine/core/Ref.h"

namespace engine {
class AudioClip;
struct PhysicsMaterial;
class SceneObject;
}

class ZELK_Skidmarks;

// One surface. It stands outside of ZELK_GroundMaterials so that the wheel's header can do with its name.
struct ZELK_GroundMaterialFrictions {
    std::shared_ptr<engine::PhysicsMaterial> groundMaterial;   // marks this surface
    float forwardStiffness = 1, sidewaysStiffness = 1;         // times the grip of the tyre
    float slip = 0.25f;                                        // from here on a wheel skids
    float volume = 1;                                          // 0..1, of a full slide
    float volumeSlipRange = 0.4f;                              // slip above the last one that makes a full slide
    bool dynamicSkidPitch = false;                             // the next four count
    float minimumSkidPitch = 0.99f, maximumSkidPitch = 1.07f;  // when a skid starts, in a full slide
    float skidPitchResponse = 0.16f;                           // to changes of the slip, 0: none
    float maximumSkidPitchChange = 0.03f;                      // of that response
    engine::Ref<engine::SceneObject> groundParticles;          // template of what a sliding tyre throws up
    std::shared_ptr<engine::AudioClip> groundSound;
    engine::Ref<ZELK_Skidmarks> skidmark;  // template
};

// The surfaces of the roads, an asset of this name. Wheels look up here what they stand on.
class ZELK_GroundMaterials {
public:
    using GroundMaterialFrictions = ZELK_GroundMaterialFrictions;

    struct TerrainFrictions {
        struct SplatmapIndexes {
            int index = 0;  // into frictions
        };
        std::shared_ptr<engine::PhysicsMaterial> groundMaterial;  // of the terrain's collider
        std::vector<SplatmapIndexes> splatmapIndexes;             // by layer of paint
    };

    std::vector<GroundMaterialFrictions> frictions;  // the first one is the default
    std::vector<TerrainFrictions> terrainFrictions;

    static std::shared_ptr<ZELK_GroundMaterials> Instance();  // as shipped; null: the program has none
    void CheckWheelPrefabsForMissingScript();                 // completes templates of particles; for content
};
