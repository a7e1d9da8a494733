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

struct GroundSpec {
    const char* name;
    float forwardStiffness, sidewaysStiffness;  // share of the tyre's grip
    bool hard = false;
    float contactFriction = 0.6f;  // of everything else that lies on it
};

// Slip from which a tyre is heard and leaves marks, and how much more makes it as loud as it gets. On hard ground a wheel that the
// brakes' aid keeps at its grip does neither.
struct Skid {
    float from, range;
};
constexpr Skid kLooseSkid{0.25f, 0.4f}, kHardSkid{1, 0.8f};

// By content::Ground
constexpr GroundSpec kGrounds[] = {
    {"Asphalt", 1, 1, true},     {"Gravel", 0.72f, 0.68f},    {"Grass", 0.6f, 0.55f},
    {"Sand", 0.5f, 0.5f},        {"Wet", 0.78f, 0.72f, true}, {"Ice", 0.18f, 0.15f, false, 0.05f},
    {"Rock", 0.95f, 0.9f, true},
};
static_assert(std::size(kGrounds) == content::kGroundCount);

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
            const Skid& slips = kGrounds[i].hard ? kHardSkid : kLooseSkid;
            ground.slip = slips.from;
            ground.volumeSlipRange = slips.range;
            const SkidSound skid = MakeSkidSound(static_cast<Ground>(i));
            ground.groundSound = skid.clip;
            ground.volume = skid.volume;
            ground.groundParticles = BuildGroundParticles(static_cast<Ground>(i));
            ground.skidmark = BuildSkidmarks(static_cast<Ground>(i));
        }
        auto& field = asset.terrainFrictions.emplace_back();
        field.groundMaterial = FieldMaterial();
        for (const Ground layer : {Ground::Grass, Ground::Gravel, Ground::Sand}) field.splatmapIndexes.push_back({static_cast<int>(layer)});
    });
}
