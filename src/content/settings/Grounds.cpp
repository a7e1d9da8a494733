/*
 * Keeps the properties of the grounds in one table and makes from it the physics materials and the
 * asset with grip, sound, particles and skidmarks. The materials are made once and shared, so a
 * collider marked through MaterialOf and the asset's entry hold the same object. The enum, the
 * table and the asset's list have one order, and the code goes from one to the other by index
 * alone.
 */
#include "content/settings/Grounds.h"

#include <string>

#include "content/effects/EffectTemplates.h"
#include "content/sound/TireSounds.h"
#include "effects/particles/ZELK_Skidmarks.h"
#include "engine/core/Assets.h"
#include "engine/physics/PhysicsMaterial.h"
#include "vehicle/settings/ZELK_GroundMaterials.h"

using engine::PhysicsMaterial;

namespace {

// A row may end early and then takes the defaults: gravel gets 0.4 and 0.6. Ice has to repeat the
// 0.4 to reach the friction behind it.
struct GroundSpec {
    const char* name;
    float forwardStiffness, sidewaysStiffness;  // share of the tyre's grip
    float fullSlide = 0.4f;                     // slip beyond the first sound that makes a tyre as loud as it gets
    float contactFriction = 0.6f;               // of everything else that lies on it
};

constexpr float kSqueal = 1.5f;  // full slide on hard ground: it tells a locked wheel from one that the brakes' aid keeps at its grip

// By content::Ground
constexpr GroundSpec kGrounds[] = {
    {"Asphalt", 1, 1, kSqueal},     {"Gravel", 0.72f, 0.68f},           {"Grass", 0.6f, 0.55f},         {"Sand", 0.5f, 0.5f},
    {"Wet", 0.78f, 0.72f, kSqueal}, {"Ice", 0.18f, 0.15f, 0.4f, 0.05f}, {"Rock", 0.95f, 0.9f, kSqueal},
};
// This compares the number of rows only. Two rows in the wrong order would compile and swap the
// grounds' properties.
static_assert(std::size(kGrounds) == content::kGroundCount);

// Makes a new object at each call, so the callers keep the result in a static.
std::shared_ptr<PhysicsMaterial> Make(std::string name, float friction) {
    return std::make_shared<PhysicsMaterial>(PhysicsMaterial{std::move(name), friction});
}

}

std::shared_ptr<PhysicsMaterial> content::MaterialOf(Ground ground) {
    static const auto materials = [] {
        std::vector<std::shared_ptr<PhysicsMaterial>> made;
        for (const GroundSpec& spec : kGrounds) made.push_back(Make(spec.name, spec.contactFriction));
        return made;
    }();
    // A number cast to Ground from outside its range throws here instead of reading past the end.
    return materials.at(static_cast<std::size_t>(ground));
}

std::shared_ptr<PhysicsMaterial> content::FieldMaterial() {
    static const auto material = Make("Field", 0.6f);
    return material;
}

std::shared_ptr<PhysicsMaterial> content::HullMaterial() {
    static const auto material = Make("Body", 0.3f);
    return material;
}

void content::AddGrounds() {
    engine::Assets::Add<ZELK_GroundMaterials>("ZELK_GroundMaterials", [](ZELK_GroundMaterials& asset) {
        for (std::size_t i = 0; i < std::size(kGrounds); ++i) {
            auto& ground = asset.frictions.emplace_back();
            ground.groundMaterial = MaterialOf(static_cast<Ground>(i));
            ground.forwardStiffness = kGrounds[i].forwardStiffness;
            ground.sidewaysStiffness = kGrounds[i].sidewaysStiffness;
            ground.volumeSlipRange = kGrounds[i].fullSlide;
            const SkidSound skid = MakeSkidSound(static_cast<Ground>(i));
            ground.groundSound = skid.clip;
            ground.volume = skid.volume;
            ground.groundParticles = BuildGroundParticles(static_cast<Ground>(i));
            ground.skidmark = BuildSkidmarks(static_cast<Ground>(i));
        }
        auto& field = asset.terrainFrictions.emplace_back();
        field.groundMaterial = FieldMaterial();
        // The numbers stored are 2, 1 and 3, which are also the places of these grounds in
        // asset.frictions, because the loop above fills it in the order of the enum.
        for (const Ground layer : {Ground::Grass, Ground::Gravel, Ground::Sand}) field.splatmapIndexes.push_back({static_cast<int>(layer)});
    });
}
