// The program's own vehicles against walls, kerbs and each other.

#include <gtest/gtest.h>

#include <algorithm>

#include "damage/ZELK_Damage.h"
#include "damage/ZELK_DetachablePart.h"
#include "effects/lights/ZELK_Light.h"
#include "engine/core/Time.h"
#include "engine/math/Rotation.h"
#include "engine/physics/RigidBody.h"
#include "engine/render/MeshVisual.h"
#include "tests/support/TestWorld.h"
#include "vehicle/ZELK.h"

using namespace engine;
using content::VehicleSpec;

namespace {

// At rest on the road, and past its spawn protection.
struct Victim : TestDriver {
    // Initialised after the base class, so the car is already there.
    ZELK_Damage& damage = *car.Damage();
    const SceneObject& body = *car.Host().FindChild("Body");  // all that leans

    // The wait is part of the construction, so a test can launch the car at once.
    Victim(TestWorld& world, const VehicleSpec& spec) : TestDriver(spec, {0, spec.originHeight, 0}) { world.RunSeconds(1.2f); }

    // Detachable parts have bodies of their own. If only the car were given the speed, they would
    // stay behind and tear at their joints before anything was hit.
    void Launch(Vector3 velocity) {
        car.Rigid()->SetVelocity(velocity);
        for (const Ref<ZELK_DetachablePart>& part : damage.parts) part->Rigid()->SetVelocity(velocity);
    }
    void HitWall(TestWorld& world, float speed) {  // m/s
        // The wall stands 6 m ahead of the car's origin. Even the slowest crash, at 30 km/h or 8.3
        // m/s, gets there in under 0.7 s, within the second that follows.
        TestWorld::AddBox(Position() + kForward * 6.0f, {10, 8, 0.4f});
        Launch(kForward * speed);
        world.RunSeconds(1);
    }
    std::vector<Vector3> Shown() const {
        // Positions and normals go into one list in a fixed order, so two results can be compared
        // entry by entry and a repair has to restore the shading too.
        std::vector<Vector3> all;
        for (const Ref<MeshVisual>& panel : damage.meshFilters)
            for (const auto values : {panel->mesh->Positions(), panel->mesh->Normals()})
                all.insert(all.end(), values.begin(), values.end());
        return all;
    }
};

// Both lists must be of the same length; equal ones give exactly 0.
float LargestDistance(const std::vector<Vector3>& a, const std::vector<Vector3>& b) {
    float largest = 0;
    for (std::size_t i = 0; i < a.size(); ++i) largest = std::max(largest, glm::distance(a[i], b[i]));
    return largest;
}

}

TEST(Crash, AFasterOneNeverCostsLessAndTheCarBacksAway) {
    // Starts at full health, so that even the slowest crash has to cost something.
    float before = 100;
    for (const float speed : {10.0f, 20.0f, 30.0f, 40.0f, 55.0f}) {
        TestWorld world;
        Victim victim(world, content::Sedan());
        victim.HitWall(world, speed);
        const float health = victim.damage.zoneHealth[0];
        // Strictly less: a zone that was already used up at a lower speed would fail here as well.
        EXPECT_LT(health, before) << speed;
        // A frontal crash must leave this other zone untouched at any speed.
        EXPECT_EQ(victim.damage.zoneHealth[1], 100) << speed;
        before = health;

        const float atTheWall = victim.Position().z;
        // The brake pedal makes the stopped car reverse. It must come 3 m away from the wall,
        // whatever the crash did to it.
        victim.inputs->brakeInput = 1;
        EXPECT_LT(world.RunUntil([&] { return victim.Position().z < atTheWall - 3; }, 6), 6) << speed;
    }
}

TEST(Crash, EveryVehicleDentsAndIsNewAfterARepair) {
    for (const content::VehicleModel& model : content::kVehicles) {
        const content::VehicleSpec spec = model.spec();
        SCOPED_TRACE(spec.name);
        TestWorld world;
        Victim victim(world, spec);
        const std::vector<Vector3> whole = victim.Shown();
        victim.HitWall(world, 28);
        EXPECT_NE(victim.damage.damagedMeshData, victim.damage.originalMeshData);
        EXPECT_GT(LargestDistance(victim.Shown(), whole), 0.1f);

        ZELK::Repair(&victim.car);
        // A repair takes time, so the world runs until the module reports it done, for seven
        // seconds at most.
        world.RunUntil([&] { return victim.damage.repaired; }, 7);
        // Exactly 0 and not merely near it: the repaired panels must have their original values
        // back, without any rest of the dent.
        EXPECT_EQ(LargestDistance(victim.Shown(), whole), 0);
        EXPECT_EQ(victim.damage.GetOverallDamageRatio(), 0);
        EXPECT_TRUE(TestWorld::log.empty()) << TestWorld::log.front();
    }
}

TEST(Crash, ALowKerbAndADropLeaveNoMark) {
    for (const content::VehicleModel& model : content::kVehicles) {
        const content::VehicleSpec spec = model.spec();
        TestWorld world;
        Victim victim(world, spec);
        // A low bump across the way, which the wheels should roll over at 14 m/s without the body
        // taking damage.
        TestWorld::AddBox({0, 0, 8}, {5, 0.2f, 1.2f});
        victim.Launch(kForward * 14.0f);
        world.RunSeconds(1.2f);
        // Lifts the car 1.5 m above its resting height, well past the kerb. It falls for a little
        // over half a second and lands within the time given.
        ZELK::Transport(&victim.car, {0, spec.originHeight + 1.5f, 30}, {}, false);
        world.RunSeconds(1.5f);
        // The stamp is still 0, so no damage was recorded at all, not even a slight one.
        EXPECT_EQ(victim.damage.DamageStamp(), 0) << spec.name;
    }
}

TEST(Crash, LoosensTheBumperAtSixtyAndTearsItOffAtAHundred) {
    for (const float kmh : {30.0f, 60.0f, 100.0f}) {
        TestWorld world;
        Victim victim(world, content::Sedan());
        victim.HitWall(world, kmh / 3.6f);
        ZELK_DetachablePart& bumper = *victim.damage.parts.at(0);
        // At 30 km/h the joint still holds firmly; at 60 and 100 it does not.
        EXPECT_EQ(bumper.Joint()->Rigid(), kmh == 30) << kmh;
        // At 60 the bumper hangs loose but stays on, so loose and broken are separate steps.
        EXPECT_EQ(bumper.Broken(), kmh == 100) << kmh;
    }
}

TEST(Crash, ACopyOfAWreckTakesNothingFromIt) {
    TestWorld world;
    Victim victim(world, content::Sedan());
    victim.HitWall(world, 28);
    ZELK_CarController& copy = *ZELK::SpawnKWEP(&victim.car, {30, 1, 0}, {}, false, false, false);
    world.RunSeconds(1);
    // Repairs only the copy. If the two shared any state, the wreck's bumper would be back in its
    // place too.
    ZELK::Repair(&copy);
    world.Run(1);
    EXPECT_TRUE(victim.damage.parts.at(0)->Broken());
    // Each car needs its own lamp material, or switching a lamp on one would light it on the
    // other.
    EXPECT_NE(copy.Host().FindBelow<ZELK_Light>()->emissiveMaterial, victim.car.Host().FindBelow<ZELK_Light>()->emissiveMaterial);
}

TEST(Crash, TheWindLiftsALooseBonnetOnlyAtSpeed) {
    TestWorld world;
    Victim victim(world, content::Sedan());
    ZELK_DetachablePart& bonnet = *victim.damage.parts.at(1);
    // Brings the bonnet to its loose point directly, without a crash that would dent or break
    // anything else.
    bonnet.RestoreState(static_cast<float>(bonnet.loosePoint), false);
    // 54 and 126 km/h. The slow run comes first, while the bonnet is still shut.
    for (const float speed : {15.0f, 35.0f}) {
        victim.Launch(kForward * speed);
        world.RunSeconds(1.5f);
        // The angle between bonnet and car is the opening, whichever way the car itself has
        // turned.
        const float opening = AngleBetween(bonnet.Host().Rotation(), victim.car.Host().Rotation());
        EXPECT_TRUE(speed < 20 ? opening < 3 : opening > 30) << opening << " degrees at " << speed;
    }
}

TEST(Crash, AVehicleTurnsAsEasilyWithItsPartsAsWithout) {
    TestWorld world;
    Victim victim(world, content::Sedan());
    const Vector3 inertia = victim.car.Rigid()->Inertia();
    victim.damage.parts.at(0)->OnCollision(100);
    world.Run(1);
    // Compared exactly: a blow to one of the parts must not change how the car's own body turns.
    EXPECT_EQ(victim.car.Rigid()->Inertia(), inertia);
}

TEST(Crash, PartsAreShownInTheirPlacesAtSpeedInBendsAndAfterATeleport) {
    for (const float frameRate : {30.0f, 60.0f, 144.0f}) {
        TestWorld world;
        Victim victim(world, content::Sedan());
        std::vector<Vector3> hinges;
        for (const Ref<ZELK_DetachablePart>& part : victim.damage.parts)
            hinges.push_back(victim.body.PointToLocal(part->Host().Position()));
        // Stops here if the number is wrong, since the loop below uses these indices for both
        // lists.
        ASSERT_EQ(hinges.size(), 6u);

        const auto expectWithin = [&](float tolerance, const char* when) {  // m, through a second of slalom
            float worst = 0;
            for (int frame = 0; frame < frameRate; ++frame) {
                // Full lock to the right for the first half of the second, then to the left: at 30
                // frames, 0 to 14 and 15 to 29.
                victim.inputs->steerInput = 2 * frame < frameRate ? 1 : -1;
                world.Run(1);
                for (std::size_t i = 0; i < hinges.size(); ++i)
                    worst = std::max(worst, glm::distance(victim.body.PointToWorld(hinges[i]), victim.damage.parts[i]->Host().Position()));
            }
            EXPECT_LT(worst, tolerance) << when << " at " << frameRate;
        };
        // Set only now, so the car came to rest under the usual frame length at each of the rates.
        Time::frameLength = 1 / frameRate;
        // 200 km/h is 55.6 m/s, or 1.85 m in a frame at 30 per second. A part that is drawn one
        // frame late is far beyond the millimetre allowed.
        victim.Launch(kForward * (200 / 3.6f));
        expectWithin(0.001f, "firm");
        ZELK::Transport(&victim.car, {300, 0.45f, 0}, FromEuler({0, 90, 0}));
        expectWithin(0.001f, "firm, teleported");

        // The car was turned by 90 degrees in the teleport, so its way ahead is now to the right.
        victim.Launch(kRight * (200 / 3.6f));
        // Loose parts may rattle, so they get 5 cm instead of 1 mm.
        for (const Ref<ZELK_DetachablePart>& part : victim.damage.parts) part->RestoreState(part->loosePoint, false);
        expectWithin(0.05f, "loose");
        ZELK::Transport(&victim.car, {0, 0.45f, 0}, {});
        expectWithin(0.05f, "loose, teleported");

        victim.Launch(kForward * (200 / 3.6f));
        // After the repair the strict tolerance holds again, so no play may be left in the joints.
        for (const Ref<ZELK_DetachablePart>& part : victim.damage.parts) part->OnRepair();
        expectWithin(0.001f, "repaired");
    }
}
