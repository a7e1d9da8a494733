// The program's own vehicles against walls, kerbs and each other.

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "content/vehicles/VehicleBuilder.h"
#include "damage/ZELK_DamageData.h"
#include "damage/ZELK_DetachablePart.h"
#include "engine/core/Json.h"
#include "engine/core/Time.h"
#include "engine/core/World.h"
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
    ZELK_Damage& damage = *car.Damage();

    Victim(TestWorld& world, const VehicleSpec& spec) : TestDriver(spec, {0, spec.originHeight, 0}) { world.RunSeconds(1.2f); }

    void Launch(Vector3 velocity) {
        car.Rigid()->SetVelocity(velocity);
        for (const Ref<ZELK_DetachablePart>& part : damage.parts) part->Rigid()->SetVelocity(velocity);
    }
    void HitWall(TestWorld& world, float speed) {  // m/s
        TestWorld::AddBox(Position() + kForward * 6.0f, {10, 8, 0.4f});
        Launch(kForward * speed);
        world.RunSeconds(1);
    }
    std::vector<Vector3> Shown() const {
        std::vector<Vector3> all;
        for (const Ref<MeshVisual>& panel : damage.meshFilters)
            for (const auto values : {panel->mesh->Positions(), panel->mesh->Normals()})
                all.insert(all.end(), values.begin(), values.end());
        return all;
    }
};

float LargestDistance(const std::vector<Vector3>& a, const std::vector<Vector3>& b) {
    float largest = 0;
    for (std::size_t i = 0; i < a.size(); ++i) largest = std::max(largest, glm::distance(a[i], b[i]));
    return largest;
}

}

TEST(Crash, AFasterOneNeverCostsLessAndTheCarBacksAway) {
    float before = 100;
    for (const float speed : {10.0f, 20.0f, 30.0f, 40.0f, 55.0f}) {
        TestWorld world;
        Victim victim(world, content::Sedan());
        victim.HitWall(world, speed);
        const float health = victim.damage.zoneHealth[0];
        EXPECT_LT(health, before) << speed;
        EXPECT_EQ(victim.damage.zoneHealth[1], 100) << speed;
        before = health;

        const float atTheWall = victim.Position().z;
        victim.inputs->brakeInput = 1;
        EXPECT_LT(world.RunUntil([&] { return victim.Position().z < atTheWall - 3; }, 6), 6) << speed;
    }
}

TEST(Crash, EveryVehicleDentsAndIsNewAfterARepair) {
    for (const VehicleSpec& spec :
         {content::Sedan(), content::Coupe(), content::OffRoader(), content::Minibus(), content::RecoveryTruck()}) {
        SCOPED_TRACE(spec.name);
        TestWorld world;
        Victim victim(world, spec);
        const std::vector<Vector3> whole = victim.Shown();
        victim.HitWall(world, 28);
        EXPECT_NE(victim.damage.damagedMeshData, victim.damage.originalMeshData);
        EXPECT_GT(LargestDistance(victim.Shown(), whole), 0.1f);

        ZELK::Repair(&victim.car);
        world.RunUntil([&] { return victim.damage.repaired; }, 7);
        EXPECT_EQ(LargestDistance(victim.Shown(), whole), 0);
        EXPECT_EQ(victim.damage.GetOverallDamageRatio(), 0);
        EXPECT_TRUE(TestWorld::log.empty()) << TestWorld::log.front();
    }
}

TEST(Crash, ALowKerbAndADropLeaveNoMark) {
    for (const VehicleSpec& spec :
         {content::Sedan(), content::Coupe(), content::OffRoader(), content::Minibus(), content::RecoveryTruck()}) {
        TestWorld world;
        Victim victim(world, spec);
        TestWorld::AddBox({0, 0, 8}, {5, 0.2f, 1.2f});
        victim.Launch(kForward * 14.0f);
        world.RunSeconds(1.2f);
        ZELK::Transport(&victim.car, {0, spec.originHeight + 1.5f, 30}, {}, false);
        world.RunSeconds(1.5f);
        EXPECT_EQ(victim.damage.DamageStamp(), 0) << spec.name;
    }
}
