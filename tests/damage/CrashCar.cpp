/*
 * Builds a small car that can be broken, and gives the damage tests a way to strike it and to
 * measure the dent. The template is put together first, and the caller's function has the last
 * word on its damage module. The constructor then binds its references to the finished car and
 * lets it settle. Hits go straight to the damage module without a real collision, so a test sets
 * their place and strength exactly. The dent is read by comparing the mesh that is shown with the
 * stored original.
 */
#include "tests/damage/CrashCar.h"

#include "effects/lights/ZELK_Light.h"
#include "effects/lights/ZELK_Lights.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/RigidBody.h"
#include "engine/render/MeshVisual.h"
#include "vehicle/car/ZELK_CarController.h"

using namespace engine;

namespace {

// Hinged at its rear edge; it reaches to 0.5 m behind the nose.
void AddBonnet(SceneObject& root) {
    SceneObject& object = root.AddChild("Bonnet");
    object.SetLocalPosition({0, 0, 1});
    object.AddChild("Shape").Add<BoxCollider>().size = {1, 0.05f, 1};
    auto& part = object.Add<ZELK_DetachablePart>();
    part.SetUpForAuthoring();
    Joint& joint = *part.Joint();
    ZELK_Joint::LockPart(joint);
    // Half a metre behind the bonnet's middle at z = 1, so the hinge lies at z = 0.5 of the car.
    joint.anchor = {0, 0, -0.5f};
    joint.angularX = Joint::Motion::Limited;
    // The bonnet can turn by up to 60 degrees about the hinge.
    joint.lowX = -60;
}

ZELK_CarController& Plan(const std::function<void(ZELK_Damage&)>& author) {
    ZELK_CarController& car = SmallCar::Plan();
    SceneObject& root = car.Host();
    root.layer = 8;
    car.Rigid()->interpolated = true;
    root.AddChild("Panel").Add<MeshVisual>().mesh = MakePanel();
    AddBonnet(root);

    SceneObject& lamp = root.AddChild("Lights").Add<ZELK_Lights>().Host().AddChild("Lamp");
    // On the panel's plane, half a metre to the right of its middle, near enough for a hit on the
    // nose to reach it.
    lamp.SetLocalPosition(CrashCar::kNose + kRight * 0.5f);
    lamp.Add<ZELK_Light>();

    auto& damage = root.AddChild("Damage").Add<ZELK_Damage>();
    damage.SetUpForAuthoring();
    // Runs after the module's own set-up, so the values that a test chooses are not overwritten.
    // An empty function leaves the defaults.
    if (author) author(damage);
    return car;
}

}

std::shared_ptr<Mesh> MakePanel() {
    constexpr std::uint32_t kSide = 21;
    std::vector<Vector3> positions;
    std::vector<std::uint32_t> indices;
    for (std::uint32_t i = 0; i < kSide * kSide; ++i) {
        const std::uint32_t column = i % kSide, row = i / kSide;
        // Vertex 0 lands at (-1, -1, 2) and the last one, 440, at (1, 1, 2).
        positions.push_back(CrashCar::kNose + (Vector3(column, row, 0) - Vector3(10, 10, 0)) / 10.0f);
        // Vertices of the last column and row begin no square. Each other one gives two triangles,
        // for vertex 0 these are 0, 1, 21 and 1, 22, 21, which makes 800 in all.
        if (column + 1 < kSide && row + 1 < kSide) indices.insert(indices.end(), {i, i + 1, i + kSide, i + 1, i + kSide + 1, i + kSide});
    }
    auto mesh = std::make_shared<Mesh>();
    mesh->SetPositions(positions);
    mesh->SetTriangles(indices);
    mesh->RecalculateNormals();
    mesh->RecalculateBounds();
    return mesh;
}

void Mechanical(ZELK_Damage& damage) {
    damage.wheelDamageMode = ZELK_Damage::WheelDamageMode::Mechanical;
    damage.mechanicalDamage = true;
}

void SoftBody(ZELK_Damage& damage) { damage.softBodyDeformation = true; }

// The base is built first, so the car exists when the references are bound. The leading :: is
// needed, because the plain name would find SmallCar::Plan.
CrashCar::CrashCar(TestWorld& world, const std::function<void(ZELK_Damage&)>& author)
    : SmallCar(::Plan(author)), damage(*car.Damage()), bonnet(*car.Host().FindBelow<ZELK_DetachablePart>()) {
    world.RunSeconds(1.5f);
}

void CrashCar::Hit(float scaledImpulse, Vector3 localPoint) {
    // The force points against the car's forward direction. The factor lets tests write small
    // numbers such as 3 or 10.
    damage.ApplyImpact(car.Host().PointToWorld(localPoint), -car.Host().Forward(), scaledImpulse * ZELK_Damage::kImpulseUnit, true, 0);
}

Mesh& CrashCar::Panel() const { return *damage.meshFilters[0]->mesh; }

float CrashCar::DentDepth() const {
    float deepest = 0;
    // Vertices are paired by index, so both lists must keep the same order and length. An undented
    // panel gives 0.
    for (std::size_t i = 0; i < Panel().Positions().size(); ++i)
        deepest = std::max(deepest, glm::distance(Panel().Positions()[i], damage.originalMeshData[0].meshVerts[i]));
    return deepest;
}
