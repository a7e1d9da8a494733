/*
 * Fills a stand with figures and merges them into a few meshes. BuildModel makes a model for each
 * stance and level of detail, with the numbers of clothes for colours. Seat draws a stance,
 * clothes, turn and size, and has Copy append the figure to each level of the block its seat falls
 * in. Finish then makes one visual of each block, with the coarser levels for greater distances.
 * Draws are taken in sequence from chance, so one more or less changes the figures after it.
 */
#include "content/scenery/Crowd.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>
#include <vector>

#include "content/materials/SceneMaterials.h"
#include "content/scenery/Course.h"
#include "content/scenery/FarLevel.h"
#include "content/shape/MeshBuilder.h"
#include "engine/core/SceneObject.h"
#include "engine/math/Rotation.h"
#include "engine/render/Mesh.h"
#include "engine/render/MeshVisual.h"

using namespace engine;
using content::ColoredMesh;
using content::Course;
using content::MeshBuilder;

namespace {

// Length along x that shares a mesh. A stand from -20 to 20 m fills two blocks, -1 and 0.
constexpr float kBlock = 26;  // m

struct Level {
    int sides;
    float from;  // m
};
// Must go from near to far: BuildModel takes the first entry for the detailed one, and Finish uses
// it as the mesh that the others are added to.
constexpr Level kLevels[]{{6, 0}, {4, 12}, {3, 50}};

// The order is that of the colours in an Outfit, which Seat fills in by position.
enum Cloth { kShirt, kTrousers, kSkin, kHair, kClothCount };
using Outfit = std::array<Color, kClothCount>;

// The left arm uses the same numbers with x mirrored, so a negative x reaches across the body on
// either side.
struct Arm {
    Vector3 elbow, hand;  // m from the right shoulder
};
constexpr Arm kAtRest{{0.06f, -0.27f, 0.05f}, {-0.06f, -0.36f, 0.32f}}, kFolded{{0.06f, -0.26f, 0.06f}, {-0.24f, -0.2f, 0.2f}},
    kClapping{{0.08f, -0.24f, 0.1f}, {-0.18f, -0.12f, 0.32f}}, kShouting{{0.1f, -0.12f, 0.2f}, {-0.12f, 0.12f, 0.2f}},
    kRaised{{0.1f, 0.2f, 0.1f}, {0.06f, 0.47f, 0.08f}};

// Of the right leg, m from the edge of the step
using Leg = std::array<Vector3, 4>;  // hip, knee, ankle, toe
// Who sits has feet hanging 0.36 m below the edge; who stands has them on the step, behind the
// edge.
constexpr Leg kSitting{{{0.09f, 0.1f, -0.16f}, {0.13f, 0.1f, 0.32f}, {0.12f, -0.36f, 0.3f}, {0.14f, -0.38f, 0.46f}}},
    kStanding{{{0.09f, 0.88f, -0.3f}, {0.11f, 0.46f, -0.28f}, {0.11f, 0.06f, -0.32f}, {0.13f, 0.05f, -0.15f}}};

struct Stance {
    Arm left, right;
    Leg leg = kSitting;
};
// Entries are drawn with equal chance, so two in nine people stand.
constexpr Stance kStances[]{{kAtRest, kAtRest},     {kAtRest, kClapping},          {kFolded, kFolded},
                            {kClapping, kClapping}, {kShouting, kShouting},        {kRaised, kAtRest},
                            {kRaised, kRaised},     {kRaised, kRaised, kStanding}, {kClapping, kClapping, kStanding}};

// Looks along z. In place of colours it has the numbers of its clothes. With three sides there is no row left for its hair.
std::shared_ptr<Mesh> BuildModel(const Stance& stance, int sides) {
    const auto& [hip, knee, ankle, toe] = stance.leg;
    const Vector3 waist(0, hip.y, hip.z);
    const bool near = sides == kLevels[0].sides;
    MeshBuilder mesh;
    mesh.Pebble(kShirt, waist + kUp * 0.29f, {0.4f, 0.64f, 0.25f}, 0.6f, sides, std::max(sides - 1, 3));
    mesh.Pebble(kSkin, waist + Vector3(0, 0.7f, 0.02f), {0.17f, 0.26f, 0.19f}, 0.85f, sides, sides - 1);
    mesh.Pebble(kHair, waist + Vector3(0, 0.75f, -0.015f), {0.2f, 0.2f, 0.21f}, 0.85f, sides, sides - 2);
    for (const float side : {-1.0f, 1.0f}) {
        // The mirror flips x for the left side; the shoulder already has its side in it.
        const Vector3 mirror(side, 1, 1), shoulder = waist + Vector3(0.2f * side, 0.5f, 0);
        const Arm& arm = side < 0 ? stance.left : stance.right;
        const Vector3 elbow = shoulder + arm.elbow * mirror, hand = shoulder + arm.hand * mirror;
        if (near) {
            mesh.Tube(kShirt, std::array{shoulder, elbow}, 0.055f, 4);
            mesh.Tube(kSkin, std::array{elbow, hand}, 0.04f, 4);
            mesh.Tube(kTrousers, std::array{hip * mirror, knee * mirror, ankle * mirror, toe * mirror}, 0.07f, 4);
            continue;
        }
        // Far figures lose their arms, except for hands above the shoulder, as in shouting and
        // raised ones: a single triangle shows those.
        if (arm.hand.y > 0) mesh.Triangle(kSkin, shoulder - kRight * 0.05f, shoulder + kRight * 0.05f, hand);
        for (const auto& [low, high] : {std::pair(ankle, knee), std::pair(knee, hip)}) {
            const Vector3 half(0.07f, 0, 0);
            mesh.Quad(kTrousers, low * mirror - half, low * mirror + half, high * mirror + half, high * mirror - half);
        }
    }

    std::vector<MeshBuilder::Look> looks;
    // The number of the cloth goes into the colour, for Copy to read back from its red part.
    for (int cloth = 0; cloth < kClothCount; ++cloth) looks.push_back({.color = Color(cloth)});
    return mesh.Finish(100, looks);
}

void Copy(const Mesh& model, Vector3 place, Quaternion turn, float scale, const Outfit& outfit, ColoredMesh& to) {
    // Taken before the corners are added, since the model's triangles count from 0.
    const auto first = static_cast<std::uint32_t>(to.positions.size());
    for (const Vector3& position : model.Positions()) to.positions.push_back(place + turn * position * scale);
    // The scale is the same along all axes, so normals need turning but no scaling.
    for (const Vector3& normal : model.Normals()) to.normals.push_back(turn * normal);
    for (const Color& cloth : model.Colors()) to.colors.push_back(outfit[static_cast<int>(cloth.r)]);
    for (const std::uint32_t corner : model.Triangles()) to.triangles.push_back(first + corner);
}

}

void content::Crowd::Seat(Vector3 edge) {
    // Leaves about one seat in four empty.
    if (chance() % 4 == 0) return;

    constexpr Color kShirts[]{Course::kRed,   Course::kBlue,   Course::kYellow, Course::kWhite,
                              Course::kGreen, Course::kOrange, Course::kBlack};
    constexpr Color kPants[]{{0.12f, 0.17f, 0.3f, 1}, {0.2f, 0.28f, 0.42f, 1}, {0.1f, 0.1f, 0.11f, 1}, {0.45f, 0.38f, 0.28f, 1}};
    constexpr Color kSkins[]{{0.87f, 0.68f, 0.55f, 1}, {0.66f, 0.46f, 0.33f, 1}, {0.42f, 0.28f, 0.20f, 1}};
    constexpr Color kHairs[]{{0.09f, 0.07f, 0.06f, 1},
                             {0.24f, 0.15f, 0.09f, 1},
                             {0.62f, 0.47f, 0.25f, 1},
                             {0.5f, 0.49f, 0.48f, 1},
                             Course::kRed,
                             Course::kWhite};
    // Built at the first person seated and shared by all crowds after that, as the models hold no
    // colours of their own.
    static const auto models = [] {
        std::array<std::array<std::shared_ptr<Mesh>, std::size(kLevels)>, std::size(kStances)> made;
        for (std::size_t stance = 0; stance < made.size(); ++stance)
            for (std::size_t level = 0; level < std::size(kLevels); ++level)
                made[stance][level] = BuildModel(kStances[stance], kLevels[level].sides);
        return made;
    }();

    const auto any = [this](const auto& choices) { return choices[chance() % std::size(choices)]; };
    // The draw of 0 to 200 becomes -1 to 1, so a middle of 180 and a most of 20 give 160 to 200.
    const auto about = [this](float middle, float most) { return middle + most * (static_cast<float>(chance() % 201) / 100 - 1); };

    const Outfit outfit{any(kShirts), any(kPants), any(kSkins), any(kHairs)};
    const auto& model = any(models);
    // Models look along z, which is up the stand, so they are turned about to face its front.
    const Quaternion turn = TurnAbout(kUp, about(180, 20));
    const float scale = about(1, 0.07f);
    // Floor, not a cast, since a cast would put -20 m and 20 m into the same block 0.
    Block& block = blocks[static_cast<int>(std::floor(edge.x / kBlock))];
    // All levels get the same turn, size and clothes, so that a person stays the same from afar.
    for (std::size_t level = 0; level < block.size(); ++level) Copy(*model[level], edge, turn, scale, outfit, block[level]);
}

void content::Crowd::Finish(SceneObject& stand) const {
    for (const auto& [place, block] : blocks) {
        auto& visual = stand.AddChild("Block").Add<MeshVisual>();
        visual.mesh = block.front().Finish();
        visual.materials = {SceneMaterials::VertexColored()};
        visual.castsShadow = false;
        // Level 0 is already the visual's own mesh, so this starts at 1.
        for (std::size_t level = 1; level < block.size(); ++level) AddFarLevel(visual, block[level].Finish(), kLevels[level].from);
    }
}
