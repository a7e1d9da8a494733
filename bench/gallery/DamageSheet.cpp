// Every vehicle new, crashed in four ways, stripped and repaired: two rows each.

#include "Gallery.h"
#include "content/scenes/SceneKit.h"
#include "damage/ZELK_Damage.h"
#include "damage/ZELK_DetachablePart.h"
#include "engine/core/World.h"
#include "engine/physics/RigidBody.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/settings/ZELK_DemoVehicles.h"

using namespace engine;

namespace {

constexpr Vector3 kHeading{-1, 0, 0};  // so that the sun shines on the nose and the left side
// Camera places for a vehicle of scale 1, in its own frame; Show multiplies them by the scale.
constexpr Vector3 kFromFront{-3.1f, 1.5f, 4.8f}, kFromSide{-5.4f, 1.3f, 2.4f}, kFromRear{-3.6f, 2.2f, -4.8f};

// A vehicle on a plain of its own, old enough to take damage.
class CrashSite {
public:
    CrashSite(gallery::Sheet& sheet, content::Vehicle vehicle)
        : sheet(sheet), car(studio.AddVehicle(vehicle, {20, 0, 20}, kHeading)), scale(gallery::SizeOf(vehicle)) {
        studio.RunSeconds(1.2f);
    }

    // The size is given along the world's axes, not the car's. As the car heads along -x, the wall
    // is 0.4 thick in its way and 8 wide across it.
    void HitWall(float kph) { Hit({0, 0, 3.6f * scale}, {0.4f, 4, 8}, kForward * kph); }
    void HitPole(float kph) {
        // The car slides sideways to its left into a pole set 0.55 behind the front left door's
        // origin, so the hit lands on the door in every vehicle.
        Hit({-1.6f, 0, car.Host().FindChild("Parts/Door_FL")->LocalPosition().z - 0.55f}, {0.25f, 4, 0.25f}, -kRight * kph);
    }

    void LoseParts() {
        for (const Ref<ZELK_DetachablePart>& part : car.Damage()->parts) {
            // The delay is set to 0 first, and the short run afterwards gives the parts frames in
            // which to vanish.
            part->deactiveAfterSeconds = 0;
            part->RestoreState(0, true);
        }
        studio.RunSeconds(0.2f);
    }

    void Repair() {
        // The flag is only a request, worked off while frames run, hence the seven seconds.
        car.Damage()->repairNow = true;
        studio.RunSeconds(7);
    }

    void Show(std::string_view label, Vector3 from = kFromFront) {
        // The point looked at moves toward the end that faces the camera: at scale 1 it lies 0.53
        // ahead of the middle for the front view, and as far behind it for the rear view.
        studio.Look(car.Host(), from * scale, Vector3(0, scale - 0.9f, 0.11f * from.z * scale));
        sheet.Add(studio, label.empty() ? ZELK_DemoVehicles::GetDisplayName(car.Host().name) : std::string(label));
    }

private:
    // The obstacle stands in the vehicle's frame, and is gone before the picture.
    void Hit(Vector3 place, Vector3 size, Vector3 kph) {
        SceneObject& obstacle = content::SceneKit::AddBlock(studio.Root(), car.Host().PointToWorld(place), size);
        // Turned from the car's frame into the world's, and from km/h to m/s: 60 become about
        // 16.7.
        const Vector3 velocity = car.Host().Rotation() * kph / kKphPerMps;
        car.Host().Each<RigidBody>([&](RigidBody& body) { body.SetVelocity(velocity); });
        studio.RunSeconds(3);
        // Destroy takes effect later, so one more frame runs to clear the obstacle out of the
        // picture.
        World::Destroy(&obstacle);
        studio.Run(1);
    }

    gallery::Sheet& sheet;
    // Must stay above car, because members are built in this order and the studio makes the car.
    gallery::Studio studio;
    ZELK_CarController& car;
    const float scale;
};

// Adds 1 + 2 + 2 + 1 + 2 = 8 pictures, which fill two rows of four; one more would shift all later
// vehicles. Each crash gets a new site, so that damage does not add up.
void AddRows(gallery::Sheet& sheet, content::Vehicle vehicle) {
    CrashSite(sheet, vehicle).Show("");
    for (const int kph : {30, 60}) {
        CrashSite site(sheet, vehicle);
        site.HitWall(static_cast<float>(kph));
        site.Show("Wall at " + std::to_string(kph) + " km/h");
    }
    {
        CrashSite site(sheet, vehicle);
        site.HitWall(100);
        site.Show("Wall at 100 km/h");
        site.Repair();
        site.Show("Repaired");
    }
    {
        CrashSite site(sheet, vehicle);
        site.HitPole(40);
        site.Show("Pole at 40 km/h", kFromSide);
    }
    CrashSite site(sheet, vehicle);
    site.LoseParts();
    site.Show("Without its parts");
    site.Show("Without its parts", kFromRear);
}

const gallery::Entry entry{"damage", [] {
                               gallery::Sheet sheet("damage", 4);
                               for (int vehicle = content::kSedan; vehicle < std::ssize(content::kVehicles); ++vehicle)
                                   AddRows(sheet, static_cast<content::Vehicle>(vehicle));
                           }};

}
