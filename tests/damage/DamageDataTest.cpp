/*
 * Wrecks the small car, keeps its damage either as text in the preferences or as a snapshot in
 * memory, and checks what comes back. Whole states are compared as JSON text, so a difference in
 * any recorded value shows up. Altered records test the other side: what does not fit the car must
 * be refused without touching it. The fixture's car has mechanical damage, while the last test
 * builds its own with a soft body. Repairs between saving and loading make sure that the damage
 * really comes from the record.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "damage/ZELK_DamageData.h"
#include "effects/lights/ZELK_Light.h"
#include "effects/particles/ZELK_Particles.h"
#include "engine/core/Json.h"
#include "engine/core/Preferences.h"
#include "engine/render/Mesh.h"
#include "tests/damage/CrashCar.h"
#include "vehicle/base/ZELK_Events.h"

using namespace engine;
using Record = ZELK_Damage::DamageData;

namespace {

struct DamageData : testing::Test {
    // Must match the key under which the damage module saves this car, since tests write to it
    // directly.
    static constexpr const char* kKey = "Small Car_DamageData";

    // Declared before the car, so it is built first and destroyed last.
    TestWorld world;
    CrashCar crash{world, Mechanical};

    // Removes the saved text, so that one test cannot load what another one left.
    ~DamageData() override { Preferences::Remove(kKey); }

    // Dents, both front wheels and the bonnet off, the lamp broken, a rear tyre flat
    void Wreck() {
        for (int hit = 0; hit < 3; ++hit) crash.Hit(10);
        crash.Wheel(3).Deflate();
        world.Run(1);
    }
    // Calls the check directly instead of running the world; the tests rely on the car being whole
    // when this returns.
    void Repair() {
        crash.damage.repairNow = true;
        crash.damage.CheckRepair();
    }
    std::string State() { return Json::Write(ZELK_DamageData::CaptureSnapshot(&crash.car)->data); }
};

}

TEST_F(DamageData, AWreckComesBackAsItWasSaved) {
    Wreck();
    const std::string wreck = State();
    const float depth = crash.DentDepth();
    crash.damage.Save();
    // Pins down the stored format: the record begins with the original mesh, whose first vertex
    // has x = -1.
    EXPECT_TRUE(Preferences::Text(kKey).starts_with(R"({"originalMeshData":[{"meshVerts":[{"x":-1)"));
    Repair();

    // Counting starts after the wreck and the repair, so only what the load itself reports is
    // counted.
    EventCount damaged(ZELK_Events::OnZELKDamaged), wheelsLost(ZELK_Events::OnZELKWheelDetached);
    crash.damage.Load();
    EXPECT_EQ(State(), wreck);
    EXPECT_EQ(crash.DentDepth(), depth);
    EXPECT_EQ(crash.Wheel(0).Host().LocalPosition(), crash.damage.damagedWheelData[0].wheelPosition);
    EXPECT_FALSE(crash.damage.repaired);
    // One report for the whole load, not one for each dent or part.
    EXPECT_EQ(damaged.count, 1);
    // Both front wheels come off again, and each is reported.
    EXPECT_EQ(wheelsLost.count, 2);

    crash.damage.Delete();
    crash.damage.Load();
    EXPECT_EQ(TestWorld::Logged("No saved damage data found for key 'Small Car_DamageData'."), 1);
}

TEST_F(DamageData, RefusesWhatDoesNotFitAndLeavesTheCarAlone) {
    Wreck();
    const Record wreck = ZELK_DamageData::CaptureSnapshot(&crash.car)->data;
    Repair();
    const std::string intact = State();

    const auto expectRefusal = [&](const std::string& text, const char* message) {
        // Cleared each time, so that exactly one message belongs to this refusal.
        TestWorld::log.clear();
        Preferences::SetText(kKey, text);
        crash.damage.Load();
        EXPECT_EQ(TestWorld::Logged(message), 1);
        // A refused record must not be applied in part: the state is the same text as before.
        EXPECT_TRUE(crash.damage.repaired && State() == intact);
    };
    // Works on a copy, so each case differs from a valid record in one place only.
    const auto altered = [&](void (*alter)(Record&)) {
        Record record = wreck;
        alter(record);
        return Json::Write(record);
    };
    // The text is cut off in the middle, so it cannot be parsed.
    expectRefusal(Json::Write(wreck).substr(0, 5000), "Damage data couldn't found");
    // The number is too large for a float and is refused like broken text.
    expectRefusal(R"({"zoneHealth":[1e999]})", "Damage data couldn't found");
    expectRefusal("{}", "different original mesh geometry");
    // One millionth of a metre on one vertex is enough, so a record from a slightly different mesh
    // is not accepted.
    expectRefusal(altered([](Record& r) { r.originalMeshData[0].meshVerts[7].x += 1e-6f; }), "different original mesh geometry");

    // All of these leave the original mesh as it is, so they pass the geometry check and must be
    // caught by the next one: missing entries, a vertex or wheel far out of reach, a rotation
    // component of 7 where a unit quaternion stays within 1, a wheel that was built elsewhere, and
    // skinned meshes that the car does not have.
    void (*const misfits[])(Record&){[](Record& r) { r.damagedMeshData[0].meshVerts.pop_back(); },
                                     [](Record& r) { r.damagedMeshData[0].meshVerts[7].y = 1e30f; },
                                     [](Record& r) { r.damagedWheelData.pop_back(); },
                                     [](Record& r) { r.damagedWheelData[2].wheelPosition.z = 40; },
                                     [](Record& r) { r.damagedWheelData[2].wheelRotation.x = 7; },
                                     [](Record& r) { r.originalWheelData[2].wheelPosition.z += 0.5f; },
                                     [](Record& r) { r.skinnedMeshData.emplace(1); }};
    for (const auto misfit : misfits) expectRefusal(altered(misfit), "doesn't match the current rig");

    auto snapshot = *ZELK_DamageData::CaptureSnapshot(&crash.car);
    // JSON has no NaN, so this case goes in through a snapshot.
    snapshot.data.damagedMeshData[0].meshVerts[0].x = NAN;
    EXPECT_FALSE(ZELK_DamageData::RestoreSnapshot(&crash.car, &snapshot, true));
    // The effects are held back by a counter. A refusal has to leave it at 0, or the particles
    // would stay off for good.
    EXPECT_EQ(ZELK_Particles::DamageVFXSuppression, 0);
}

TEST_F(DamageData, TakesOnlyWhatCountsOfARecord) {
    Wreck();
    auto snapshot = *ZELK_DamageData::CaptureSnapshot(&crash.car);
    // Two values lie outside 0 to 100 on purpose; they are expected back as 100 and 0.
    snapshot.data.zoneHealth = {150, -5, 30, 40};
    snapshot.data.dataVersion = 0;
    Repair();
    ZELK_DamageData::RestoreSnapshot(&crash.car, &snapshot, false);
    EXPECT_TRUE(crash.DentDepth() > 0 && crash.damage.lights[0]->broken);
    // With version 0 only dents and lamps are taken over. Wheels, bonnet and zones stay as the
    // repair left them, so zone 2 has 100 and not 30.
    EXPECT_TRUE(crash.Wheel(0).IsLive() && !crash.bonnet.Broken() && crash.damage.zoneHealth[2] == 100);

    snapshot.data.dataVersion = 1;
    // Where wheel damage is only for show, the record must neither take a wheel off nor flatten a
    // tyre, though zones and bonnet do follow it.
    crash.damage.wheelDamageMode = ZELK_Damage::WheelDamageMode::VisualOnly;
    ZELK_DamageData::RestoreSnapshot(&crash.car, &snapshot, false);
    EXPECT_EQ(crash.damage.zoneHealth, (std::array<float, 4>{100, 0, 30, 40}));
    EXPECT_TRUE(crash.Wheel(0).IsLive() && !crash.Wheel(3).deflated && crash.bonnet.Broken());
}

TEST_F(DamageData, SnapshotsGoBackAndForthQuietly) {
    const auto intact = ZELK_DamageData::CaptureSnapshot(&crash.car);
    // Two hits on the bonnet's middle that loosen it without tearing it off, for a state between
    // whole and wrecked.
    crash.Hit(7, {0, 0, 1});
    crash.Hit(5, {0, 0, 1});
    const auto loose = ZELK_DamageData::CaptureSnapshot(&crash.car);
    Wreck();
    const auto wreck = ZELK_DamageData::CaptureSnapshot(&crash.car);
    // The panel's 441 vertices take 12 bytes each, and original and damaged ones together make
    // 10584. Four wheels at 28 bytes, also twice, add 224.
    EXPECT_EQ(wreck->ApproximateBytes(), 2 * 441 * 12 + 2 * 4 * 28 + 4 * 4 + 8 + 1 + 2 * 4);

    EventCount wheelsLost(ZELK_Events::OnZELKWheelDetached);
    // The order covers steps towards more and towards less damage, and comes to the wreck twice.
    for (const auto& snapshot : {intact, wreck, loose, intact, wreck}) {
        ASSERT_TRUE(ZELK_DamageData::RestoreSnapshot(&crash.car, snapshot.get(), true));
        EXPECT_EQ(State(), Json::Write(snapshot->data));
        EXPECT_EQ(crash.damage.repaired, snapshot == intact);
        EXPECT_EQ(crash.bonnet.Joint()->Rigid(), snapshot == intact);
    }
    // Restoring with this flag detaches wheels without reporting them.
    EXPECT_EQ(wheelsLost.count, 0);
    // The wheel came off several times, yet only one piece of debris is left.
    EXPECT_EQ(crash.Wheel(0).PruneDetachedDebris(), 1);
}

TEST_F(DamageData, AWheelThatCannotComeOffMayBePushedFarAway) {
    crash.damage.wheelDetachment = false;
    for (int hit = 0; hit < 20; ++hit) crash.Hit(10);
    // The wheel has to be pushed out beyond 2.5 m first, or the checks below would prove nothing.
    ASSERT_GT(crash.damage.GetWheelDamageOffset(0), 2.5f);
    crash.damage.Save();
    const auto wreck = ZELK_DamageData::CaptureSnapshot(&crash.car);
    EXPECT_TRUE(ZELK_DamageData::RestoreSnapshot(&crash.car, wreck.get(), true));
    Repair();
    crash.damage.Load();
    EXPECT_GT(crash.damage.GetWheelDamageOffset(0), 2.5f);
    Repair();
    crash.damage.wheelDetachment = true;
    // The record stays valid even when wheels can come off again, although the offset was reached
    // while they could not.
    EXPECT_TRUE(ZELK_DamageData::RestoreSnapshot(&crash.car, wreck.get(), true));
}

TEST(SoftBodyDamageData, LoadsThePanelOfAPartThatTheLoadBreaksOff) {
    TestWorld world;
    CrashCar crash(world, [](ZELK_Damage& damage) {
        SoftBody(damage);
        const SceneObject& root = damage.Host().Root();
        // Hangs the panel under the bonnet, so the dented mesh goes with the part when it breaks
        // off.
        root.FindChild("Panel")->SetParent(root.FindChild("Bonnet"));
    });
    const auto intact = ZELK_DamageData::CaptureSnapshot(&crash.car);
    crash.Hit(3);
    // The soft body needs time to take its final shape, so the depth is measured only after this.
    world.RunSeconds(3.5f);
    crash.bonnet.OnCollision(20);
    const auto wreck = ZELK_DamageData::CaptureSnapshot(&crash.car);
    const float depth = crash.DentDepth();
    ASSERT_GT(depth, 0.05f);

    ZELK_DamageData::RestoreSnapshot(&crash.car, intact.get(), true);
    // The snapshot has made the car whole, so it is marked as damaged to let a full repair run
    // before the load.
    crash.damage.MarkDamaged();
    crash.damage.repairNow = true;
    world.RunSeconds(2);
    ASSERT_EQ(crash.DentDepth(), 0);

    ZELK_DamageData::RestoreSnapshot(&crash.car, wreck.get(), true);
    // The load breaks the bonnet off and dents its panel in the same step; the dent must not be
    // lost or applied twice.
    EXPECT_NEAR(crash.DentDepth(), depth, 1e-5f);
}
