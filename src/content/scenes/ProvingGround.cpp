/*
 * Builds a driving test area in code: a floor with seven strips of ground, two copies of an
 * obstacle course, loose crates, service bays and machines, and the paint and scenery round them.
 * One list of obstacles feeds the visible mesh, the colliders and the painted marks, so a change
 * to the list reaches them all. AddProvingGround places the floor first, then the solid things,
 * and hands the same list to Dresser last. Places are written in metres from the corner, or from
 * the start of a course for an obstacle, and are shifted only when something is put into the
 * scene.
 */
#include "content/scenes/ProvingGround.h"

#include <memory>
#include <span>
#include <string>
#include <vector>

#include "content/materials/SceneMaterials.h"
#include "content/scenery/ColoredMesh.h"
#include "content/scenery/Town.h"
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
using content::Course;

namespace {

// The plan, in metres from the corner. Strips and lanes are driven toward +z, the bays toward +x.
constexpr float kEntrance = 140;  // z
// The order must be that of content::Ground, because AddFloor casts the index into this list to a
// ground. A name in the wrong place would hang above another surface.
constexpr const char* kGrounds[]{"Asphalt", "Gravel", "Grass", "Sand", "Wet", "Ice", "Rock"};
// Seven strips of 8 m take x from 5 to 61 and z from 60 to 120. AddFloor leaves just this
// rectangle open, and MarkStrips centres its gantries on it.
constexpr Vector2 kStrips{5, 60}, kStrip{8, 60};  // where they begin, and the size of each
constexpr float kStripsWidth = kStrip.x * std::size(kGrounds);
constexpr Vector3 kBlockCourse{80, 0, 25}, kMeshCourse{115, 0, 25};
constexpr float kLane = 7, kLaneWidth = 6.7f;  // from one lane of a course to the other; between the middles of its lines
constexpr Vector3 kRepair{45, 0, kEntrance}, kFuel{45, 0, 155}, kWorkshop{45, 0, 170}, kMachines{108, 0, 165};
constexpr Vector3 kSpeedTrap{138, 0, 40}, kSpikes{100, 0, 60};

// A turned box with its middle given from the start of the course. MeshOf draws it,
// AddProvingGround makes a collider of it, and MarkObstacles paints before it, so none of them
// keeps measures of its own.
struct Obstacle {
    Vector3 center, size;  // m
    Quaternion turn;
    Color color;
    const char* name = "";  // painted before it
};

constexpr Color kConcrete{0.66f, 0.65f, 0.62f, 1}, kYellow{0.90f, 0.68f, 0.12f, 1}, kRed{0.74f, 0.16f, 0.10f, 1},
    kWood = With(content::Pattern::Planks, {0.60f, 0.44f, 0.27f});

// Rises from its foot toward +z and is closed below.
Obstacle Ramp(Vector3 foot, float width, float height, float degrees, const char* name) {
    // The slab hangs below its driven face: the middle is moved down by half the thickness and
    // forward by half the length, both in turned axes. So the lower edge of the upper face lies
    // exactly at the foot, without a step.
    constexpr float kThickness = 0.6f;  // m
    const Quaternion turn = TurnAbout(kRight, -degrees);
    // The length is measured along the slope, so the far edge ends at the wanted height. The Drop
    // rises 1.5 m at 4 degrees: 1.5 / sin 4° gives about 21.5 m.
    const float length = height / std::sin(glm::radians(degrees));
    return {foot + turn * Vector3(0, -kThickness / 2, length / 2), {width, kThickness, length}, turn, kConcrete, name};
}

Obstacle Standing(Vector3 foot, Vector3 size, Color color, const char* name = "") {
    // The box grows downward only, and its top stays at foot plus size.y. The wall of 2 m becomes
    // 2.2 m high with its middle at 0.9 m, so it reaches from -0.2 to 2 m.
    constexpr float kSunk = 0.2f;  // m, so that no lower side lies in the floor
    return {foot + kUp * (size.y - kSunk) / 2.0f, size + kUp * kSunk, {}, color, name};
}

// Two lanes, driven toward +z.
std::vector<Obstacle> Obstacles() {
    constexpr float kWidth = 5;                 // m
    constexpr float kDrop = 1.5f, kGentle = 4;  // m, degrees
    // Where the gentle ramp has reached its full height: 30 + 1.5 / tan 4° is about 51.45 m. The
    // platform of 8 m has its middle 4 m further on, so it joins the ramp without a gap and ends
    // in a drop of 1.5 m.
    const float top = 30 + kDrop / std::tan(glm::radians(kGentle));
    return {Standing({0, 0, 0}, {kWidth, 0.1f, 1.2f}, kYellow, "10 cm"),  // low and high kerb
            Standing({kLane, 0, 0}, {kWidth, 0.3f, 1.2f}, kRed, "30 cm"),
            Standing({0, 0, 16}, {kWidth, 0.005f, 10}, kConcrete, "Seam"),  // a slab that stands out by 5 mm
            Ramp({0, 0, 30}, kWidth, kDrop, kGentle, "Drop"),
            Standing({0, 0, top + 4}, {kWidth, kDrop, 8}, kConcrete),
            Ramp({kLane, 0, 30}, kWidth, 1, 20, "Jump"),
            Ramp({kLane, 0, 60}, kWidth, 1.2f, 72, "Steep"),
            Standing({kLane, 0, 85}, {kWidth, 2, 0.4f}, kRed, "Wall"),
            Standing({0, 0, 90}, {1, 1, 1}, kWood),  // fixed crates
            Standing({1.2f, 0, 90.2f}, {1, 1, 1}, kWood),
            Standing({0.5f, 1, 90}, {1, 1, 1}, kWood)};
}

// Joins all blocks into one mesh by writing a scaled, turned and moved copy of the cube for each,
// with its colour on every corner.
std::shared_ptr<Mesh> MeshOf(std::span<const Obstacle> blocks) {
    const Mesh& cube = *Mesh::Cube();
    content::ColoredMesh mesh;
    for (const Obstacle& block : blocks) {
        // Taken before this block's corners are added. The cube's triangles count from 0, so each
        // copy has to be shifted past the corners already there, or it would draw the first block
        // again.
        const auto first = static_cast<std::uint32_t>(mesh.positions.size());
        for (const std::uint32_t corner : cube.Triangles()) mesh.triangles.push_back(first + corner);
        for (const Vector3& corner : cube.Positions()) mesh.positions.push_back(block.center + block.turn * (corner * block.size));
        // Turned but not scaled: the sides of a box keep their directions when it is stretched
        // along its own axes, so the normals keep their length as well.
        for (const Vector3& normal : cube.Normals()) mesh.normals.push_back(block.turn * normal);
        // Fills only the corners that are new since the last block; those before keep their
        // colours. It must follow the loop that adds the positions.
        mesh.colors.resize(mesh.positions.size(), block.color);
    }
    return mesh.Finish();
}

// Gives only the look; the caller adds the colliders. Both courses point to the same mesh, so a
// change to that mesh would show in both.
SceneObject& AddCourse(SceneObject& scene, std::string name, Vector3 place, const std::shared_ptr<Mesh>& mesh) {
    SceneObject& course = scene.AddChild(std::move(name));
    course.SetPosition(place);
    auto& visual = course.Add<MeshVisual>();
    visual.mesh = mesh;
    visual.materials = {content::SceneMaterials::VertexColored()};
    return course;
}

void AddLooseCrates(SceneObject& scene, Vector3 place) {
    // Three crates below, two on the gaps between them and one on top. The lower ones stand 1.15 m
    // apart, which leaves 0.15 m between crates 1 m wide, and each upper one still rests on two.
    constexpr Vector3 kPlaces[]{{0, 0, 0}, {1.15f, 0, 0.1f}, {2.3f, 0, 0}, {0.6f, 1, 0}, {1.7f, 1, 0.05f}, {1.15f, 2, 0}};
    int number = 0;
    for (const Vector3& offset : kPlaces) {
        SceneObject& crate = MakeCube(scene.AddChild("Crate " + std::to_string(++number)));
        // The offsets name the foot of a crate, while a cube is placed by its middle, hence half a
        // metre up.
        crate.SetPosition(place + offset + kUp * 0.5f);
        crate.Get<MeshVisual>()->materials = {content::SceneMaterials::VertexColored()};
        crate.Get<MeshVisual>()->overrides.Set("_BaseColor", Color(Vector3(kWood), 1));
        crate.Get<BoxCollider>()->material = content::MaterialOf(content::Ground::Asphalt);
        // The body is what makes these crates movable, unlike the crates in Obstacles(), which are
        // colliders without one.
        crate.Add<RigidBody>().mass = 40;
    }
}

// The floor leaves a hole for the strips, so that all lie level.
void AddFloor(SceneObject& scene, Vector3 corner) {
    constexpr float kThick = 1;  // m
    const float right = kStrips.x + kStripsWidth, far = kStrips.y + kStrip.y;
    // Takes the least and the greatest corner in plan. The middle lies half a thickness down, so
    // each upper face is at the height of the corner, whatever the ground.
    const auto add = [&](Vector2 low, Vector2 high, content::Ground ground) {
        const Vector2 middle = (low + high) / 2.0f, size = high - low;
        content::SceneKit::AddBlock(scene, corner + Vector3(middle.x, -kThick / 2, middle.y), {size.x, kThick, size.y}, ground);
    };
    const Vector2 size = content::kProvingGround;
    // Four asphalt pieces frame the hole: before it (z 0 to 60), behind it (120 to 190), left (x 0
    // to 5) and right (61 to 150). They meet without overlapping, so no two surfaces share a
    // place.
    add({0, 0}, {size.x, kStrips.y}, content::Ground::Asphalt);
    add({0, far}, size, content::Ground::Asphalt);
    add({0, kStrips.y}, {kStrips.x, far}, content::Ground::Asphalt);
    add({right, kStrips.y}, {size.x, far}, content::Ground::Asphalt);
    for (int i = 0; i < std::ssize(kGrounds); ++i) {
        const float left = kStrips.x + kStrip.x * static_cast<float>(i);
        add({left, kStrips.y}, {left + kStrip.x, far}, static_cast<content::Ground>(i));
    }
}

// Paint, signs, and what stands round the edge. Nothing solid stands in a lane.
class Dresser {
public:
    Dresser(SceneObject& scene, Vector3 corner) : course(scene), corner(corner) {}

    // Expects the list from which the courses were built, or the paint would miss the obstacles.
    // Finish comes last, once all marks and buildings have been given to the course.
    void Dress(std::span<const Obstacle> obstacles) {
        MarkEntrance();
        MarkStrips();
        MarkSkidPad();
        MarkObstacles(kBlockCourse, obstacles, "Obstacles A");
        MarkObstacles(kMeshCourse, obstacles, "Obstacles B");
        MarkWays();
        AddEdge();
        AddBuildings();
        course.Finish();
    }

private:
    // Moves the course's origin and heading, and later calls on it count from there until the next
    // At. Some methods below rely on this and go on with plain course calls.
    Course& At(Vector3 place, Vector3 forward = kForward) { return course.At(corner + place, forward); }

    void MarkEntrance() {
        constexpr float kRoad = -33;  // x of its verge
        At({-2, 0, kEntrance}, kRight).Gate(11, 5.5f, "Proving ground", Course::kOrange);
        // Reaches from 5.5 to 6.7 m, so its underside is level with the height given to the gate
        // and the way below stays open.
        course.Solid({0, 6.1f, 0}, {11, 1.2f, 0.4f});  // the roadside camera would stand behind it
        At({kRoad + 9, -0.2f, kEntrance - 9}).Board("Proving ground >", Course::kOrange, 0.5f);
        At({kRoad, 0, kEntrance}, kRight);
        for (const float x : {-4.6f, 4.6f}) course.Line({x, 0}, {x, -kRoad});
        // Dashes of 3 m with gaps of 3 m, counted from the verge toward the ground. They start at
        // 1, 7, 13, 19, 25 and 31 m.
        for (float z = 1; z < -kRoad; z += 6) course.Line({0, z}, {0, z + 3});
    }

    // Their names hang on a gantry at each end.
    void MarkStrips() {
        constexpr float kHeight = 5.5f;  // m
        const Vector3 middle(kStrips.x + kStripsWidth / 2, 0, kStrips.y + kStrip.y / 2);
        // One gantry at z 60 facing +z, one at z 120 facing -z, so that each is read by those who
        // drive in under it.
        for (const float way : {-1.0f, 1.0f}) {
            At(middle - kForward * (way * kStrip.y / 2), kForward * way).Gate(kStripsWidth + 1, kHeight, {}, kGantry);
            for (int i = 0; i < std::ssize(kGrounds); ++i) {
                // The far gantry looks the other way, so its x is mirrored to keep a name over its
                // own strip. Asphalt, the first, hangs at -24 m on the near gantry and at +24 m on
                // the far one, and both are x = 9 in the plan.
                const float x = way * (kStrip.x * (static_cast<float>(i) + 0.5f) - kStripsWidth / 2);
                course.Sign({x, kHeight + 0.6f, -0.3f}, kGrounds[i], Course::kBlue, 0.8f);
                for (const float side : {-1.0f, 1.0f}) course.Line({x + side * kStrip.x / 2, -5}, {x + side * kStrip.x / 2, 0});
            }
        }
    }

    void MarkSkidPad() {
        constexpr float kRadius = 23, kWidth = 7;  // m
        const Vector3 center(33, 0, 28);
        At(center).Ring(kRadius, kWidth, kPad, 1).Ring(kRadius, 0.3f).Ring(kRadius - kWidth, 0.3f).Ring(6, 0.3f);
        course.Words("Skid pad", 1.2f);
        for (float degrees = 0; degrees < 360; degrees += 45) {
            const Vector3 out = TurnAbout(kUp, degrees) * kForward;
            // Halfway between the rings of 16 and 23 m, at 19.5 m. The cross product gives the
            // tangent, so the eight arrows all point the same way round: the one on the +z side
            // points to +x.
            At(center + out * (kRadius - kWidth / 2), glm::cross(kUp, out)).Arrow();
        }
    }

    void MarkObstacles(Vector3 start, std::span<const Obstacle> obstacles, std::string_view name) {
        constexpr float kRunUp = 12, kLength = 108;  // m
        At(start + Vector3(kLane / 2, 0, -kRunUp)).Gate(2 * kLane + 1, 5, name, Course::kOrange);
        for (const float x : {0.0f, kLane}) At(start + Vector3(x, 0, -kRunUp)).Lane({kLaneWidth, kLength});
        for (const Obstacle& block : obstacles) {
            // The middle of the upper face, found in the block's own axes so that it also holds
            // for ramps.
            const Vector3 top = block.center + block.turn * (kUp * block.size.y / 2.0f), along = block.turn * kForward;
            // The near edge of that face, brought down to the floor by the zero in y. For a ramp
            // this is the foot it was built from; the name is painted 2.5 m before it.
            const Vector3 foot = (top - along * block.size.z / 2.0f) * Vector3(1, 0, 1);
            At(start + foot).Words(block.name, 1, Course::kYellow, {0, -2.5f});
            // Short pieces such as the kerbs, the wall and the steep ramp get no edges. The length
            // is rounded down to whole metres, so the Drop's 21.5 m becomes 21 and the paint is
            // never longer than the face.
            if (block.size.z > 2) At(start + top, along).HazardEdges({block.size.x, std::floor(block.size.z)});
        }
    }

    void MarkWays() {
        const std::pair<Vector3, Color> bays[]{{kRepair, Course::kGreen}, {kFuel, Course::kRed}, {kWorkshop, Course::kBlue}};
        for (const auto& [bay, color] : bays) At(bay - kRight * 26.0f, kRight).Lane({kLaneWidth, 20}, color);
        for (const float lane : {-1.0f, 0.0f, 1.0f})
            At(kMachines + Vector3(lane * content::kMachineSpacing, 0, -24)).Lane({kLaneWidth, 16}, Course::kYellow);
        At(kSpikes - kForward * 22.0f).Lane({kLaneWidth, 19}, Course::kRed);
        At(kSpeedTrap - kForward * 27.0f).Lane({kLaneWidth, 15}, Course::kYellow);
        At(kSpeedTrap + kForward * 40.0f).Lane({kLaneWidth, 26});

        // Back to where the lanes begin
        At({69, 0, 126}, -kForward).Words("Return", 1, Course::kWhite, {0, -2});
        // Four pieces of 24 m, begun at z 126, 98, 70 and 42. The step of 28 m leaves 4 m between
        // them.
        for (float z = 126; z > 30; z -= 28) At({69, 0, z}, -kForward).Lane({kLaneWidth, 24});
    }

    // A painted kerb all round, with banners and floodlights on the grass behind it
    void AddEdge() {
        constexpr float kStone = 5, kBanners = 4 * kStone;  // m
        // Serves twice, as the middle of the ground and as its half size: (75, 0, 95).
        const Vector3 half = Vector3(content::kProvingGround.x, 0, content::kProvingGround.y) / 2.0f;
        for (const Vector3& out : {kForward, kRight, -kForward, -kRight}) {
            const Vector3 middle = half + out * half, along = glm::cross(kUp, out);
            const float reach = glm::length(along * half);
            // Begins half a stone in from the end of the side. Both measures of the ground divide
            // by 5 m, so 30 stones fill a short side and 38 a long one; another size could leave
            // an odd end.
            for (float x = kStone / 2 - reach; x < reach; x += kStone) {
                const Vector3 place = middle + along * x;
                // Leaves out the stones at z 137.5 and 142.5 on the entrance side, which opens 10
                // m for the road. It also skips the banner that would fall on the first of them.
                if (glm::distance(place, {0, 0, kEntrance}) < kStone) continue;
                // Distance from the start of the side picks the colour: 2.5 m is red, 7.5 m white,
                // 12.5 m red again.
                const bool even = std::fmod(x + reach, 2 * kStone) < kStone;
                At(place, out).Field({kStone, 0.8f}, even ? Course::kRed : Course::kWhite, {0, -0.4f}, out.x == 0 ? 1 : 2);
                // A banner at every fourth stone, first at 17.5 m, then 37.5 m, with orange and
                // white in turn. The +z side has none, because the buildings stand there.
                if (out != kForward && std::fmod(x + reach + kStone, kBanners) < kStone)
                    At(place + out * 2.0f - kUp * 0.1f, out)
                        .Banner(std::fmod(x + reach, 2 * kBanners) < kBanners ? Course::kOrange : Course::kWhite);
            }
            // Three on each long side. The short sides leave out the one at a tenth of the reach,
            // which makes ten in all.
            for (const float x : {-0.7f * reach, 0.1f * reach, 0.8f * reach})
                if (out.x != 0 || x < 0 || x > reach / 2) At(middle + along * x + out * 4.0f, out).Floodlight(18);
        }
    }

    // Along the far side
    void AddBuildings() {
        const float edge = content::kProvingGround.y;
        content::town::AddContainers(At({10, -0.05f, edge + 1}), 5, 6);
        At({kMachines.x, -0.05f, edge + 2}).Grandstand(30, 4);
        content::town::AddWarehouse(At({52, -0.05f, edge - 5}), 42, "Wendmoor test centre", Course::kOrange);  // short of the trees
        // Set again, because AddWarehouse was handed the course and the lines must count from this
        // spot, at floor height and not 5 cm below it.
        At({52, 0, edge - 5});
        for (float x = -21; x <= 21; x += content::town::kDockSpacing) course.Line({x, -9}, {x, -1});
    }

    static constexpr Color kGantry{0.3f, 0.32f, 0.36f, 1}, kPad = With(content::Pattern::Plaster, {0.25f, 0.34f, 0.46f});

    Course course;
    const Vector3 corner;
};

}

// The corner is the least x and z, at the height of the driven surface. The list made here must
// outlive Dresser's work, which only views it.
void content::AddProvingGround(SceneObject& scene, Vector3 corner) {
    AddFloor(scene, corner);

    const std::vector<Obstacle> obstacles = Obstacles();
    const auto mesh = MeshOf(obstacles);
    SceneObject& solid = AddCourse(scene, "Obstacles from blocks", corner + kBlockCourse, mesh);
    for (const Obstacle& block : obstacles) {
        // Each block gets an object of its own, since the box takes its turn from the object that
        // carries it.
        auto& box = solid.AddChild("Block").Add<BoxCollider>();
        box.Host().SetLocalPosition(block.center);
        box.Host().SetLocalRotation(block.turn);
        box.size = block.size;
        box.material = MaterialOf(Ground::Asphalt);
    }
    // Touch and sight use the same mesh here. The ground is the same as for the blocks, so the two
    // courses differ only in the kind of collider.
    auto& whole = AddCourse(scene, "Obstacles as one mesh", corner + kMeshCourse, mesh).Add<MeshCollider>();
    whole.mesh = mesh;
    whole.material = MaterialOf(Ground::Asphalt);

    AddLooseCrates(scene, corner + Vector3(87, 0, 130));
    AddRepairBay(scene, corner + kRepair, kRight);  // straight on from the entrance
    AddFillingStation(scene, corner + kFuel, kRight);
    AddWorkshopBay(scene, corner + kWorkshop, kRight);
    AddCrashMachines(scene, corner + kMachines, kForward);
    AddSpeedTrap(scene, corner + kSpeedTrap, kForward);
    AddSpikes(scene, corner + kSpikes, kForward);
    Dresser(scene, corner).Dress(obstacles);
}
