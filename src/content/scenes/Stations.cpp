/*
 * Builds places on the ground that act on a vehicle driving through them. A Course first draws the
 * gates, paint and boxes in a frame set by `At`, and `Finish` closes that work. Then AddZone puts
 * a separate trigger box over the same spot, and the component that does something to the car sits
 * on that trigger's object. Look and effect are thus sized apart: changing a gate or a field does
 * not move the zone, unless both use the same constant.
 */
#include "content/scenes/Stations.h"

#include "challenges/demo/ZELK_CustomizationStation.h"
#include "challenges/demo/ZELK_GasStation.h"
#include "challenges/demo/ZELK_RepairStation.h"
#include "challenges/demo/ZELK_SpeedLimiter.h"
#include "challenges/demo/ZELK_SpikeStrip.h"
#include "content/scenery/Course.h"
#include "content/settings/Layers.h"
#include "engine/core/SceneObject.h"
#include "engine/math/Rotation.h"
#include "engine/physics/BoxCollider.h"

using namespace engine;
using content::Course;

namespace {

constexpr Vector3 kRoom{7, 4.6f, 11};  // m under a canopy, and of a gate
constexpr Color kViolet{0.42f, 0.20f, 0.62f, 1};

// Smaller than the floor, so that it acts when the car is in the bay, not when its nose is.
constexpr Vector3 kBayZone{kRoom.x - 2, 3, kRoom.z / 2};

// The box stands on `ground`: its center is raised by half its height, so a height of 3 m covers 0
// to 3 m. It has to be a trigger, or the car would hit it instead of entering.
SceneObject& AddZone(SceneObject& scene, std::string name, Vector3 ground, Vector3 forward, Vector3 size) {
    SceneObject& zone = scene.AddChild(std::move(name));
    zone.SetPosition(ground);
    zone.SetRotation(Facing(forward));
    zone.layer = content::kIgnoreRaycastLayer;
    auto& trigger = zone.Add<BoxCollider>();
    trigger.trigger = true;
    trigger.size = size;
    trigger.center = kUp * size.y / 2.0f;
    return zone;
}

// Leaves the course in the bay's frame.
void BuildBay(Course& course, Vector3 ground, Vector3 forward, std::string_view words, Color color, Vector3 room = kRoom) {
    // One gate at either end, turned towards the middle. With a room 11 m long they stand 5.5 m
    // before and behind `ground`.
    for (const Vector3& way : {forward, -forward}) course.At(ground - way * (room.z / 2), way).Gate(room.x, room.y, words, color);
    // This second `At` goes back to the middle, which AddRoof and the calls after BuildBay count
    // on.
    course.At(ground, forward).Field({room.x - 1, room.z}, color).HazardEdges({room.x, room.z});
}

void AddRoof(Course& course, Color color) {
    constexpr float kThick = 0.9f;  // m
    // The roof's center is at 4.6 + 0.45 + 0.1 = 5.15 m, so its underside is at 4.7 m, just above
    // the gates.
    course.Block(kUp * (kRoom.y + kThick / 2 + 0.1f), {kRoom.x + 0.7f, kThick, kRoom.z}, color);
}

}

SceneObject& content::AddRepairBay(SceneObject& scene, Vector3 ground, Vector3 forward) {
    Course course(scene);
    BuildBay(course, ground, forward, "Repair", Course::kGreen);
    AddRoof(course, Course::kGreen);
    // Two bars, one along and one across the lane, make a white cross on the green field.
    course.Field({3.2f, 1}, Course::kWhite, {}, 2).Field({1, 3.2f}, Course::kWhite, {}, 2).Finish();
    SceneObject& zone = AddZone(scene, "Repair Bay", ground, forward, kBayZone);
    zone.Add<ZELK_RepairStation>();
    return zone;
}

void content::AddFillingStation(SceneObject& scene, Vector3 ground, Vector3 forward) {
    Course course(scene);
    BuildBay(course, ground, forward, "Fuel", Course::kRed);
    AddRoof(course, Course::kRed);
    course.Words("Stop", 1);
    for (const float side : {-1.0f, 1.0f}) {
        // The islands are 1 m wide with their middle at 4 m, so they begin at 3.5 m, where the
        // lane's half width ends.
        const float x = side * (kRoom.x / 2 + 0.5f);
        course.Block({x, 0.08f, 0}, {1, 0.16f, 6}, Course::kConcrete);
        for (const float z : {-1.6f, 1.6f}) {
            course.Block({x, 0.95f, z}, {0.5f, 1.9f, 0.9f}, Course::kWhite);
            // 2 cm proud of the white pump on both sides, so that the faces do not coincide and
            // flicker.
            course.batch.Box({x, 1.4f, z}, {0.54f, 0.4f, 0.6f}, Course::kBlack);
            course.batch.Box({x, 0.5f, z}, {0.54f, 0.7f, 0.94f}, Course::kRed);
        }
    }
    course.Finish();
    AddZone(scene, "Filling Station", ground, forward, kBayZone).Add<ZELK_GasStation>().refillSpeed = 10;
}

void content::AddWorkshopBay(SceneObject& scene, Vector3 ground, Vector3 forward) {
    constexpr Vector3 kOpen{12, kRoom.y, 17};  // m; the camera goes round a car without meeting a post, and paint is seen by daylight
    Course course(scene);
    // The larger room goes to gates and paint alone. The zone below keeps the size of the other
    // bays, so the car must still stand near the middle.
    BuildBay(course, ground, forward, "Workshop", Course::kBlue, kOpen);
    course.Words("Stop", 1).Finish();
    AddZone(scene, "Workshop Bay", ground, forward, kBayZone).Add<ZELK_CustomizationStation>();
}

void content::AddSpeedTrap(SceneObject& scene, Vector3 ground, Vector3 forward) {
    constexpr float kLength = 24;  // m
    Course course(scene);
    // The gate belongs at the near end, but the stripes are placed from the middle, hence the
    // second `At`.
    course.At(ground - forward * (kLength / 2), forward).Gate(kRoom.x, kRoom.y, "Slow zone", Course::kYellow).At(ground, forward);
    // Stripes at -11, -9 and so on up to 11 m: twelve of them, 1 m inside either end of the zone.
    for (float z = 1 - kLength / 2; z < kLength / 2; z += 2) course.Field({kRoom.x, 0.8f}, Course::kYellow, {0, z});
    course.Finish();
    AddZone(scene, "Speed Limiter", ground, forward, {kRoom.x, 3, kLength}).Add<ZELK_SpeedLimiter>();
}

void content::AddSpikes(SceneObject& scene, Vector3 ground, Vector3 forward) {
    constexpr Vector2 kSpike[]{{0, 0.14f}, {0.04f, 0}};
    constexpr Vector3 kStrip{kRoom.x - 1, 1.2f, 1.6f};  // m; it reaches the hubs of a truck, and no wheel skips it in a step
    Course course(scene);
    course.At(ground, forward)
        .Gate(kRoom.x, kRoom.y, "Spikes", Course::kRed)
        .Field({kStrip.x, 1}, Course::kBlack)
        .HazardEdges({kRoom.x, 5});
    // Starts half a step from the edge: -2.85 to 2.85 m makes 20 columns of three spikes.
    for (float x = 0.15f - kStrip.x / 2; x < kStrip.x / 2; x += 0.3f)
        for (const float z : {-0.3f, 0.0f, 0.3f}) {
            // `StandAt` takes a place in the scene, so the offset is turned by hand. It moves the
            // batch away from the strip's frame; call `At` again before drawing anything else
            // there.
            course.batch.StandAt(ground + Facing(forward) * Vector3(x, 0, z));
            course.batch.Round(kSpike, 4, Course::kWhite, Course::kSteel);
        }
    course.Finish();
    AddZone(scene, "Spike Strip", ground, forward, kStrip).Add<ZELK_SpikeStrip>();
}

SceneObject& content::AddPortal(SceneObject& scene, Vector3 ground, Vector3 forward, std::string_view words) {
    Course course(scene);
    course.At(ground, forward).Gate(kRoom.x, kRoom.y, words, kViolet).Ring(3.2f, 3.2f, kViolet, 1);
    course.Ring(2.6f, 0.25f).Ring(1.6f, 0.25f).Ring(0.6f, 0.6f).Finish();
    return AddZone(scene, "Portal", ground, forward, {kRoom.x - 2, 3, 2});
}
