// A cut-and-cover tunnel: a vault below a grassy mound, lit by sodium lamps.

#include <numbers>

#include "content/materials/Materials.h"
#include "content/materials/SceneMaterials.h"
#include "content/scenery/Land.h"
#include "content/scenery/Masonry.glsl.h"
#include "content/scenery/RoadLine.h"
#include "content/scenery/Scenery.h"
#include "content/scenery/TunnelLining.glsl.h"
#include "content/shape/MeshBuilder.h"
#include "engine/core/SceneObject.h"
#include "engine/math/Noise.h"
#include "engine/math/Rotation.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/MeshCollider.h"
#include "engine/render/Light.h"
#include "engine/render/MeshVisual.h"
#include "engine/render/Shader.h"
#include "engine/render/Shelter.h"

using namespace engine;
using content::MeshBuilder;

namespace {

constexpr float kHalfWidth = 6.6f, kWallHeight = 3, kHeight = 6;  // m, inside
constexpr float kKerb = 4.8f;                                     // m from the middle, where the footway begins
constexpr float kFoundation = -1;                                 // m, below the verges
constexpr int kVaultSegments = 16;

constexpr float kMoundHalfWidth = 28, kMoundHeight = 13, kHummocks = 4;  // m
constexpr float kPortalHeight = 7.4f, kParapet = 0.4f;                   // m: of the mound at a portal, and of the wall above it
constexpr float kHillLength = 30;                                        // m from a portal, in which the mound rises to its full height

constexpr float kLampSpacing = 5;  // m
constexpr int kLampsPerLight = 3;  // one real light stands for so many
constexpr Color kSodium{1, 0.86f, 0.64f, 1};

// Part numbers in the mesh, and so places in the material list that AddStonework hands to Show:
// plain concrete first, masonry second.
enum Stone { kConcrete, kMasonry };

// Its frame: the origin lies on the road in the middle of the tunnel, z runs along it.
class TunnelMaker {
public:
    // Keeps references only, so the scene object and the land must outlive the maker. The tunnel
    // must have its pose before the Add methods run, for AddLining and MoundHeight read it.
    TunnelMaker(SceneObject& tunnel, const content::Land& land, float length) : tunnel(tunnel), land(land), halfLength(length / 2) {}

    void AddLining(const content::RoadLine& road, float from, float to) const;
    void AddStonework() const;
    void AddMound() const;
    void AddWalls() const;
    void AddLamps() const;
    void AddShelter() const;

private:
    MeshVisual& Show(const char* name, std::shared_ptr<Mesh> mesh, std::vector<std::shared_ptr<Material>> materials) const;
    float MoundHeight(float x, float z) const;
    MeshBuilder Portal() const;

    SceneObject& tunnel;
    const content::Land& land;
    const float halfLength;  // m
};

// Half an ellipse on upright walls, from the right foot to the left one.
std::vector<Vector2> Vault() {
    // Nineteen points: a foot at (6.6, -1), seventeen from (6.6, 3) over the crown at (0, 6) to
    // (-6.6, 3), and the other foot. The portal's arch uses the same points and so fits the
    // lining.
    std::vector<Vector2> profile{{kHalfWidth, kFoundation}};
    for (int i = 0; i <= kVaultSegments; ++i) {
        const float angle = std::numbers::pi_v<float> * static_cast<float>(i) / kVaultSegments;
        profile.emplace_back(kHalfWidth * std::cos(angle), kWallHeight + (kHeight - kWallHeight) * std::sin(angle));
    }
    profile.emplace_back(-kHalfWidth, kFoundation);
    return profile;
}

MeshVisual& TunnelMaker::Show(const char* name, std::shared_ptr<Mesh> mesh, std::vector<std::shared_ptr<Material>> materials) const {
    auto& visual = tunnel.AddChild(name).Add<MeshVisual>();
    visual.mesh = std::move(mesh);
    visual.materials = std::move(materials);
    return visual;
}

void TunnelMaker::AddLining(const content::RoadLine& road, float from, float to) const {
    const auto shader = std::make_shared<const Shader>(
        Shader{.name = "Tunnel lining", .properties = {{"_RoadHeight", Color{tunnel.Position().y}}}, .surface = glsl::kTunnelLining});
    SceneObject& lining = Show("Lining", road.Sweep(Vault(), from, to), {std::make_shared<Material>(shader)}).Host();
    lining.SetPosition({});  // a swept mesh lies in the world's frame
    lining.SetRotation({});
}

// Height of the mound's surface in the tunnel's frame. AddMound, Portal and AddWalls all ask here,
// so that earth, wall and colliders agree.
float TunnelMaker::MoundHeight(float x, float z) const {
    // 0 at either portal, 1 from kHillLength inward; a tunnel shorter than twice that never gets
    // its full mound.
    const float inward = SmoothStep((halfLength - std::abs(z)) / kHillLength);
    const float crest = Mix(kPortalHeight, kMoundHeight + kHummocks * Noise(x / 19 + 4, z / 23 + 9), inward);
    const Vector3 place = tunnel.PointToWorld({x, 0, z});
    // At its foot the mound ends kParapet below the land, so that no gap shows along the edge.
    // Portal adds the same kParapet again, which brings the wall's top level with the ground
    // there.
    const float belowGround = land.Height({place.x, place.z}) - place.y - kParapet;
    // 0 at the foot, 28 m out, and 1 on the crest. At a portal the crest is flat for 6.6 m to
    // either side, to clear the opening; far inside it narrows to a ridge at x = 0. At a portal, x
    // = 17.3 is halfway: (28 - 17.3) / (28 - 6.6) = 0.5.
    return Mix(belowGround, crest, SmoothStep(Fraction(kMoundHalfWidth, Mix(kHalfWidth, 0, inward), std::abs(x))));
}

// The end at -z: an arch round the opening, in a wall that holds the mound back and has a coping along its top.
MeshBuilder TunnelMaker::Portal() const {
    constexpr float kArchWidth = 0.7f, kProud = 0.3f, kCoping = 0.35f, kThickness = 0.8f;  // m
    const float z = -halfLength;
    const auto top = [&](float x) { return MoundHeight(x, z) + kParapet; };
    const std::vector<Vector2> vault = Vault();
    MeshBuilder portal;

    // Four rows make three strips round the opening: outer rim, front and inner rim, the front
    // standing kProud before the wall.
    const auto arch = [&](int column, int row) {
        const Vector2 inner = vault[column];
        // Outward from the vault: level along the upright walls, where max() cuts the height to 0,
        // and straight up at the crown, which puts the rim at 6 + 0.7 = 6.7 m, below the coping at
        // 7.45 m.
        const Vector2 outer = inner + kArchWidth * glm::normalize(Vector2(inner.x, std::max(inner.y - kWallHeight, 0.0f) * 2));
        return Vector3(row < 2 ? outer : inner, row == 0 || row == 3 ? z : z - kProud);
    };
    portal.Grid(static_cast<int>(vault.size()) - 1, 3, arch, [](int, int) { return kConcrete; });

    // The wall's lower edge: along the ground, over the vault, and on along the ground.
    constexpr int kWingSegments = 12;
    // Reversed, the vault runs from left to right. The wings then grow at both ends, so x never
    // falls from one point to the next and the grid doesn't fold over.
    std::vector<Vector2> foot(vault.rbegin(), vault.rend());
    for (int i = 1; i <= kWingSegments; ++i) {
        const float x = Mix(kHalfWidth, kMoundHalfWidth, static_cast<float>(i) / kWingSegments);
        foot.insert(foot.begin(), {-x, 2 * kFoundation});
        foot.emplace_back(x, 2 * kFoundation);
    }
    const auto wall = [&](int column, int row) {
        const float x = foot[column].x, y = top(x);
        // From the foot up the face, out under the coping, up its front, back over the top and 2 m
        // down into the mound, whose surface lies kParapet below the top.
        const Vector2 heightAndDepth[]{{foot[column].y, 0}, {y - kCoping, 0}, {y - kCoping, -kProud},
                                       {y, -kProud},        {y, kThickness},  {y - 2, kThickness}};
        return Vector3(x, heightAndDepth[row].x, z + heightAndDepth[row].y);
    };
    portal.Grid(static_cast<int>(foot.size()) - 1, 5, wall, [](int, int row) { return row == 0 ? kMasonry : kConcrete; });
    return portal;
}

void TunnelMaker::AddStonework() const {
    // One end and one footway are enough: a half turn about the upright axis carries the portal
    // from -z to +z and the footway from +x to -x. The copy must be made before this half is
    // turned.
    MeshBuilder half = Portal();
    half.Box(kConcrete, {(kKerb + kHalfWidth) / 2, -0.24f, 0}, {kHalfWidth - kKerb, 0.5f, 2 * halfLength});  // footway, level with the road
    MeshBuilder whole = half;
    half.Move(TurnAbout(kUp, 180), {});
    whole.Add(half);

    const auto masonry = std::make_shared<const Shader>(Shader{.name = "Masonry", .surface = glsl::kMasonry});
    Show("Stonework", whole.Finish(), {content::Plain({0.62f, 0.61f, 0.58f, 1}, 0.85f), std::make_shared<Material>(masonry)});
}

void TunnelMaker::AddMound() const {
    constexpr int kAcross = 26, kAlong = 22;
    MeshBuilder builder;
    const auto point = [this](int column, int row) {
        const float x = Mix(-kMoundHalfWidth, kMoundHalfWidth, static_cast<float>(column) / kAcross);
        const float z = Mix(-halfLength, halfLength, static_cast<float>(row) / kAlong);
        return Vector3(x, MoundHeight(x, z), z);
    };
    builder.Grid(kAcross, kAlong, point, [](int, int) { return 0; });
    const std::shared_ptr<Mesh> mesh = builder.Finish();
    std::vector<Color> colors;
    // One colour per vertex, in the order of the finished mesh, taken from the land at the same
    // place in the world so that the mound blends with its surroundings.
    for (const Vector3& position : mesh->Positions()) colors.push_back(land.ColorAt(tunnel.PointToWorld(position)));
    mesh->SetColors(colors);

    auto& collider = Show("Mound", mesh, {content::SceneMaterials::Land()}).Host().Add<MeshCollider>();
    collider.mesh = mesh;
    collider.material = content::MaterialOf(content::Ground::Grass);
}

// Solid where the concrete is: beside the vault, above it, and at the portals' wings.
void TunnelMaker::AddWalls() const {
    SceneObject& walls = tunnel.AddChild("Walls");
    const auto add = [&](Vector2 from, Vector2 to, float z, float length) {
        auto& box = walls.Add<BoxCollider>();
        box.center = {(from + to) / 2.0f, z};
        box.size = {glm::abs(to - from), length};
        box.material = content::HullMaterial();
    };
    constexpr float kThickness = 2;  // m
    constexpr float kHaunch = 4.6f;  // m from the middle and above the road, where the vault comes down to the walls
    // Boxes follow the vault in steps: a ceiling at 5.4 m as far as 4.6 m from the middle, then
    // one at 4.6 m as far as the walls at 6.6 m.
    add({-kHaunch, kHeight - 0.6f}, {kHaunch, kHeight + 0.5f}, 0, 2 * halfLength);
    for (const float side : {-1.0f, 1.0f}) {
        add({side * kHalfWidth, kFoundation}, {side * (kHalfWidth + kThickness), kHeight}, 0, 2 * halfLength);
        add({side * kHaunch, kHaunch}, {side * kHalfWidth, kHeight}, 0, 2 * halfLength);
        // Blocks 2 m wide behind each wing, from 8.6 m out, nine to a side. Each is as high as the
        // mound at its outer edge, so that it doesn't stick out of the falling slope, and its end
        // is flush with the portal.
        for (const float end : {-1.0f, 1.0f})
            for (float x = kHalfWidth + kThickness; x < kMoundHalfWidth - kThickness; x += kThickness)
                add({side * x, 2 * kFoundation}, {side * (x + kThickness), MoundHeight(side * (x + kThickness), end * halfLength)},
                    end * (halfLength - kThickness / 2), kThickness);
    }
}

void TunnelMaker::AddLamps() const {
    constexpr float kHang = 0.25f;  // m below the crown
    MeshBuilder lamps;
    // Leaves a spacing free at each end: 100 m give 19 lamps, from -45 to 45 m. Under 10 m there
    // are none.
    const int count = static_cast<int>(2 * halfLength / kLampSpacing) - 1;
    for (int i = 0; i < count; ++i) {
        const Vector3 place{0, kHeight - kHang, (static_cast<float>(i) - static_cast<float>(count - 1) / 2) * kLampSpacing};
        lamps.Box(0, place + kUp * 0.14f, {0.5f, 0.2f, 1.7f}, 0.02f);
        lamps.Box(1, place, {0.4f, 0.12f, 1.5f}, 0.04f);
        // The middle one of each three carries the light: of 19 lamps, counted from 0, those are
        // 1, 4, 7, 10, 13 and 16. That is a light every 15 m, within the range of 16.
        if (i % kLampsPerLight != kLampsPerLight / 2) continue;

        auto& light = tunnel.AddChild("Lamp").Add<Light>();
        light.Host().SetLocalPosition(place - kUp * 0.6f);
        light.color = kSodium;
        light.intensity = 0.6f;
        light.range = 16;
    }
    const std::shared_ptr<Material> glowing = content::Lens(kSodium);
    glowing->Set("_EMISSION", 1.0f);
    glowing->Set("_EmissionColor", kSodium * 5.0f);
    Show("Lamps", lamps.Finish(), {content::SceneMaterials::Steel(), glowing}).castsShadow = false;
}

void TunnelMaker::AddShelter() const {
    auto& shelter = tunnel.Add<Shelter>();
    shelter.size = 2.0f * Vector3(kHalfWidth + 0.2f, kHeight + 0.2f, halfLength);
    shelter.depth = 7;
    shelter.ambient = {0.27f, 0.24f, 0.21f, 1};
}

}

void content::AddTunnel(SceneObject& scene, const Land& land, const RoadLine& road, float from, float to) {
    // The straight line between the two ends. All but the lining is built along it, while the
    // lining follows the road, so the stretch must be nearly straight for the two to meet.
    const Vector3 entrance = road.At(from).position, way = road.At(to).position - entrance;
    SceneObject& tunnel = scene.AddChild("Tunnel");
    tunnel.SetPosition(entrance + way / 2.0f);
    tunnel.SetRotation(Facing(way));

    const TunnelMaker maker(tunnel, land, glm::length(way));
    maker.AddLining(road, from, to);
    maker.AddStonework();
    maker.AddMound();
    maker.AddWalls();
    maker.AddLamps();
    maker.AddShelter();
}
