// Jointed figures, 1.7 m tall.
#include "content/scenes/challenges/Passengers.h"

#include "content/materials/SceneMaterials.h"
#include "content/shape/MeshBuilder.h"
#include "engine/animation/AnimationClip.h"
#include "engine/math/Rotation.h"
#include "engine/render/MeshVisual.h"

using namespace engine;
using content::MeshBuilder;

namespace {

// Makes four passenger styles, pairing a jointed figure with clips for idling, walking, stepping
// in and sitting. AddLimb gives a limb its own object and returns it, so that AddModel can hang
// arms and thighs on the trunk and shins on the thighs. MakeClip finds the same limbs by path,
// such as "Trunk/Left Leg/Shin", so the names used in the two places have to agree. The figures
// differ in colour and scale, but share the clips.
constexpr float kHips = 0.88f;  // m

// The values index an Outfit, so AddPassengerStyles has to list its colours in this order. The
// blob at the foot of the shin uses kHair as well.
enum Cloth { kJacket, kTrousers, kSkin, kHair };
using Outfit = std::array<MeshBuilder::Look, 4>;  // by Cloth

struct Blob {
    Cloth cloth;
    Vector3 center, size;  // m from the joint
};

SceneObject& AddLimb(SceneObject& parent, std::string name, Vector3 joint, const Outfit& outfit, std::initializer_list<Blob> blobs) {
    MeshBuilder mesh;
    for (const Blob& blob : blobs) mesh.Pebble(blob.cloth, blob.center, blob.size, 0.75f);
    auto& visual = parent.AddChild(std::move(name)).Add<MeshVisual>();
    // The mesh is built around the joint, so turning this object swings the limb about that point.
    visual.Host().SetLocalPosition(joint);
    visual.mesh = mesh.Finish(80, outfit);
    visual.materials = {content::SceneMaterials::VertexColored()};
    return visual.Host();
}

SceneObject& AddModel(SceneObject& parent, const Outfit& outfit) {
    SceneObject& model = parent.AddChild("Person");
    SceneObject& trunk = AddLimb(model, "Trunk", kUp * kHips, outfit,
                                 {{kTrousers, {0, 0.02f, 0}, {0.34f, 0.24f, 0.22f}},
                                  {kJacket, {0, 0.31f, 0}, {0.38f, 0.58f, 0.24f}},
                                  {kSkin, {0, 0.7f, 0.015f}, {0.17f, 0.24f, 0.19f}},
                                  {kHair, {0, 0.75f, -0.015f}, {0.19f, 0.18f, 0.2f}}});
    for (const float side : {-1.0f, 1.0f}) {
        const std::string which = side < 0 ? "Left " : "Right ";
        AddLimb(trunk, which + "Arm", {0.23f * side, 0.52f, 0}, outfit,
                {{kJacket, {0, -0.24f, 0}, {0.1f, 0.58f, 0.11f}}, {kSkin, {0, -0.57f, 0}, {0.06f, 0.13f, 0.09f}}});
        SceneObject& thigh =
            AddLimb(trunk, which + "Leg", {0.09f * side, 0, 0}, outfit, {{kTrousers, {0, -0.2f, 0}, {0.16f, 0.54f, 0.17f}}});
        // The sole just meets the floor when standing: hips at 0.88, less 0.42 for the thigh, 0.42
        // to the middle of the foot and 0.04 for half its height, leaves 0.
        AddLimb(thigh, "Shin", {0, -0.42f, 0}, outfit,
                {{kTrousers, {0, -0.18f, 0}, {0.12f, 0.48f, 0.13f}}, {kHair, {0, -0.42f, 0.05f}, {0.11f, 0.08f, 0.26f}}});
    }
    return model;
}

// Limbs swing forward by degrees, left and right.
struct Stance {
    // An empty Stance stands upright with its limbs hanging straight. In the vectors below, the
    // first number is the left limb.
    float hips = kHips, lean = 0;  // m, degrees
    Vector2 legs, shins, arms;
};

// The stances follow each other evenly.
std::shared_ptr<AnimationClip> MakeClip(float seconds, std::initializer_list<Stance> stances) {
    const auto keys = [&](auto valueOf) {
        std::vector<AnimationClip::Key<decltype(valueOf(Stance{}))>> made;
        // The number of keys made so far is the index of the stance: five stances over 0.8 s fall
        // at 0, 0.2, 0.4, 0.6 and 0.8. At least two stances are needed, or the division is by
        // zero.
        for (const Stance& stance : stances)
            made.push_back({seconds * static_cast<float>(made.size()) / static_cast<float>(stances.size() - 1), valueOf(stance)});
        return made;
    };
    auto clip = std::make_shared<AnimationClip>();
    clip->AddPosition("Trunk", keys([](const Stance& stance) { return kUp * stance.hips; }));
    clip->AddRotation("Trunk", keys([](const Stance& stance) { return TurnAbout(kRight, stance.lean); }));
    for (const int side : {0, 1}) {
        // A positive turn about kRight tips the trunk forward but would swing a hanging limb back,
        // hence the minus sign on the limb angles.
        const auto swing = [&](const char* limb, Vector2 Stance::*angles) {
            clip->AddRotation(std::string(side ? "Trunk/Right " : "Trunk/Left ") + limb,
                              keys([&](const Stance& stance) { return TurnAbout(kRight, -(stance.*angles)[side]); }));
        };
        swing("Leg", &Stance::legs);
        swing("Leg/Shin", &Stance::shins);
        swing("Arm", &Stance::arms);
    }
    return clip;
}

}

std::vector<QuorvanGames::Wendmoor::MinibusRoute::PassengerStyle> content::AddPassengerStyles(SceneObject& parent) {
    constexpr Stance kLeftAhead{0.84f, 4, {30, -20}, {-8, -20}, {-24, 24}}, kRightAhead{0.84f, 4, {-20, 30}, {-20, -8}, {24, -24}};
    constexpr Stance kRightPasses{kHips, 4, {2, 18}, {-4, -55}, {}}, kLeftPasses{kHips, 4, {18, 2}, {-55, -4}, {}};
    // Angles add up from joint to joint. The trunk leans back 6 degrees, so a thigh points 82
    // forward of straight down and a shin, bent back by 70, still 12.
    constexpr Stance kSeated{0.56f, -6, {76, 76}, {-70, -70}, {24, 24}};
    // Idle and walk end on the stance they start with, so that they can repeat without a jerk.
    const auto idle = MakeClip(3, {{}, {kHips, 2, {2, 2}, {}, {5, -2}}, {}});
    const auto walk = MakeClip(0.8f, {kLeftAhead, kRightPasses, kRightAhead, kLeftPasses, kLeftAhead});
    // Ends in the same stance as the seated clip, so the one can take over from the other without
    // a jump.
    const auto step =
        MakeClip(0.8f, {{}, {0.84f, 22, {90, 12}, {-85, -10}, {45, 20}}, {0.8f, 25, {40, 70}, {-35, -80}, {20, 40}}, kSeated});
    const auto seated = MakeClip(0.3f, {{}, kSeated});

    constexpr Color kJackets[]{{0.8f, 0.16f, 0.12f, 1}, {0.95f, 0.74f, 0.14f, 1}, {0.16f, 0.42f, 0.74f, 1}, {0.22f, 0.55f, 0.32f, 1}};
    constexpr Color kSkins[]{{0.87f, 0.68f, 0.55f, 1}, {0.42f, 0.28f, 0.2f, 1}, {0.66f, 0.46f, 0.33f, 1}, {0.9f, 0.74f, 0.62f, 1}};
    constexpr float kScales[]{1, 0.94f, 1.03f, 0.9f};
    SceneObject& wardrobe = parent.AddChild("Passenger Models");
    wardrobe.SetActive(false);
    std::vector<QuorvanGames::Wendmoor::MinibusRoute::PassengerStyle> styles;
    // Jackets, skins and scales are read with one index, so a new jacket needs an entry in the
    // other two tables.
    for (std::size_t i = 0; i < std::size(kJackets); ++i) {
        const Outfit outfit{
            {{.color = kJackets[i]}, {.color = {0.17f, 0.2f, 0.3f, 1}}, {.color = kSkins[i]}, {.color = {0.2f, 0.14f, 0.1f, 1}}}};
        // A style keeps the address of its model, so the wardrobe has to outlive the styles.
        styles.push_back({&AddModel(wardrobe, outfit), idle, walk, step, seated, kScales[i]});
    }
    return styles;
}
