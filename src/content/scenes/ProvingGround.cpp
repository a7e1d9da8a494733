#include "content/scenes/ProvingGround.h"

#include <memory>
#include <span>
#include <string>
#include <vector>

#include "content/materials/SceneMaterials.h"
#include "content/scenery/ColoredMesh.h"
#include "content/scenes/SceneKit.h"
#include "content/scenes/Stations.h"
#include "content/settings/Grounds.h"
#include "engine/core/SceneObject.h"
#include "engine/math/Rotation.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/Cube.h"
#include "engine/physics/MeshCollider.h"
#include "engine/physics/RigidBody.h"
#include "engine/render/Mesh.h"
#include "engine/render/MeshVisual.h"

using namespace engine;

namespace {

struct Obstacle {
    Vector3 center, size;  // m
    Quaternion turn;
    Color color;
};

constexpr Color kConcrete{0.66f, 0.65f, 0.62f, 1}, kYellow{0.90f, 0.68f, 0.12f, 1}, kRed{0.74f, 0.16f, 0.10f, 1},
    kWood{0.60f, 0.44f, 0.27f, 1};

// Rises from its foot toward +z and is closed below.
Obstacle Ramp(Vector3 foot, float width, float height, float degrees) {
    constexpr float kThickness = 0.6f;  // m
    const Quaternion turn = TurnAbout(kRight, -degrees);
    const float length = height / std::sin(glm::radians(degrees));
    return {foot + turn * Vector3(0, -kThickness / 2, length / 2), {width, kThickness, length}, turn, kConcrete};
}

Obstacle Standing(Vector3 foot, Vector3 size, Color color) {
    constexpr float kSunk = 0.2f;  // m, so that no lower side lies in the floor
    return {foot + kUp * (size.y - kSunk) / 2.0f, size + kUp * kSunk, {}, color};
}

// Two lanes, driven toward +z.
std::vector<Obstacle> Obstacles() {
    constexpr float kLane = 7, kWidth = 5;      // m
    constexpr float kDrop = 1.5f, kGentle = 4;  // m, degrees
    const float top = 30 + kDrop / std::tan(glm::radians(kGentle));
    return {Standing({0, 0, 0}, {kWidth, 0.1f, 1.2f}, kYellow),  // low and high kerb
            Standing({kLane, 0, 0}, {kWidth, 0.3f, 1.2f}, kRed),
            Standing({0, 0, 16}, {kWidth, 0.005f, 10}, kConcrete),  // a slab that stands out by 5 mm
            Ramp({0, 0, 30}, kWidth, kDrop, kGentle),               // up to the drop
            Standing({0, 0, top + 4}, {kWidth, kDrop, 8}, kConcrete),
            Ramp({kLane, 0, 30}, kWidth, 1, 20),
            Ramp({kLane, 0, 60}, kWidth, 1.2f, 72),
            Standing({kLane, 0, 85}, {kWidth, 2, 0.4f}, kRed),  // the wall
            Standing({0, 0, 90}, {1, 1, 1}, kWood),             // fixed crates
            Standing({1.2f, 0, 90.2f}, {1, 1, 1}, kWood),
            Standing({0.5f, 1, 90}, {1, 1, 1}, kWood)};
}

std::shared_ptr<Mesh> MeshOf(std::span<const Obstacle> blocks) {
    const Mesh& cube = *Mesh::Cube();
    content::ColoredMesh mesh;
    for (const Obstacle& block : blocks) {
        const auto first = static_cast<std::uint32_t>(mesh.positions.size());
        for (const std::uint32_t corner : cube.Triangles()) mesh.triangles.push_back(first + corner);
        for (const Vector3& corner : cube.Positions()) mesh.positions.push_back(block.center + block.turn * (corner * block.size));
        for (const Vector3& normal : cube.Normals()) mesh.normals.push_back(block.turn * normal);
        mesh.colors.resize(mesh.positions.size(), block.color);
    }
    return mesh.Finish();
}

SceneObject& AddCourse(SceneObject& scene, std::string name, Vector3 place, const std::shared_ptr<Mesh>& mesh) {
    SceneObject& course = scene.AddChild(std::move(name));
    course.SetPosition(place);
    auto& visual = course.Add<MeshVisual>();
    visual.mesh = mesh;
    visual.materials = {content::SceneMaterials::VertexColored()};
    return course;
}

void AddLooseCrates(SceneObject& scene, Vector3 place) {
    constexpr Vector3 kPlaces[]{{0, 0, 0}, {1.15f, 0, 0.1f}, {2.3f, 0, 0}, {0.6f, 1, 0}, {1.7f, 1, 0.05f}, {1.15f, 2, 0}};
    int number = 0;
    for (const Vector3& offset : kPlaces) {
        SceneObject& crate = MakeCube(scene.AddChild("Crate " + std::to_string(++number)));
        crate.SetPosition(place + offset + kUp * 0.5f);
        crate.Get<MeshVisual>()->materials = {content::SceneMaterials::VertexColored()};
        crate.Get<MeshVisual>()->overrides.Set("_BaseColor", kWood);
        crate.Get<BoxCollider>()->material = content::MaterialOf(content::Ground::Asphalt);
        crate.Add<RigidBody>().mass = 40;
    }
}

// The floor leaves a hole for the strips, so that all lie level.
void AddFloor(SceneObject& scene, Vector3 corner) {
    constexpr float kStrip = 8, kLength = 60, kThick = 1;  // m
    constexpr Vector2 kHole{5, 60};
    const float right = kHole.x + 7 * kStrip, far = kHole.y + kLength;
    const auto add = [&](Vector2 low, Vector2 high, content::Ground ground) {
        const Vector2 middle = (low + high) / 2.0f, size = high - low;
        content::SceneKit::AddBlock(scene, corner + Vector3(middle.x, -kThick / 2, middle.y), {size.x, kThick, size.y}, ground);
    };
    const Vector2 size = content::kProvingGround;
    add({0, 0}, {size.x, kHole.y}, content::Ground::Asphalt);
    add({0, far}, size, content::Ground::Asphalt);
    add({0, kHole.y}, {kHole.x, far}, content::Ground::Asphalt);
    add({right, kHole.y}, {size.x, far}, content::Ground::Asphalt);
    for (int i = 0; i < 7; ++i) {
        const float left = kHole.x + kStrip * static_cast<float>(i);
        add({left, kHole.y}, {left + kStrip, far}, static_cast<content::Ground>(i));
    }
}

}

void content::AddProvingGround(SceneObject& scene, Vector3 corner) {
    AddFloor(scene, corner);

    const std::vector<Obstacle> obstacles = Obstacles();
    const auto mesh = MeshOf(obstacles);
    SceneObject& solid = AddCourse(scene, "Obstacles from blocks", corner + Vector3(80, 0, 25), mesh);
    for (const Obstacle& block : obstacles) {
        auto& box = solid.AddChild("Block").Add<BoxCollider>();
        box.Host().SetLocalPosition(block.center);
        box.Host().SetLocalRotation(block.turn);
        box.size = block.size;
        box.material = MaterialOf(Ground::Asphalt);
    }
    auto& whole = AddCourse(scene, "Obstacles as one mesh", corner + Vector3(115, 0, 25), mesh).Add<MeshCollider>();
    whole.mesh = mesh;
    whole.material = MaterialOf(Ground::Asphalt);

    AddLooseCrates(scene, corner + Vector3(87, 0, 130));
    AddRepairBay(scene, corner + Vector3(45, 0, 140), kRight);  // straight on from the entrance
    AddFillingStation(scene, corner + Vector3(45, 0, 155), kRight);
    AddWorkshopBay(scene, corner + Vector3(45, 0, 170), kRight);
    AddCrashMachines(scene, corner + Vector3(108, 0, 165), kForward);
    AddSpeedTrap(scene, corner + Vector3(138, 0, 40), kForward);
    AddSpikes(scene, corner + Vector3(100, 0, 60), kForward);
}
