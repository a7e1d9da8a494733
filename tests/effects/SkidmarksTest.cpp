/*
 * Checks how skid marks are joined, forgotten, cleaned and counted. The fixture tests run twice,
 * with and without multithreading, on a small set of marks that holds 8 sections. They add
 * sections by hand and measure the area of the finished mesh. The remaining tests go through the
 * shared manager: one with grounds that take no marks, one with a sliding car at three frame
 * rates.
 */
#include <gtest/gtest.h>

#include "effects/particles/ZELK_Skidmarks.h"
#include "effects/particles/ZELK_SkidmarksManager.h"
#include "engine/core/Time.h"
#include "engine/core/World.h"
#include "engine/physics/RigidBody.h"
#include "engine/render/MeshVisual.h"
#include "tests/support/TestWorld.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/drivetrain/ZELK_Axle.h"
#include "vehicle/settings/ZELK_Settings.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;

namespace {

struct Skidmarks : testing::TestWithParam<bool> {
    TestWorld world;
    ZELK_Skidmarks* marks = nullptr;
    int last = -1;

    Skidmarks() {
        // Chosen before the scene manager is asked for, so that it finds the setting already in
        // place.
        ZELK_Services::ZELKSettings().multithreading = GetParam();
        ZELK_SceneManager::Instance();
        SceneObject& source = World::CreateTemplate("Marks");
        source.Add<MeshVisual>();
        source.Add<ZELK_Skidmarks>().maxMarks = 8;
        marks = World::Instantiate(source).Get<ZELK_Skidmarks>();
        world.Run(2);
    }
    // The settings outlive the test, so the value is put back for those that follow.
    ~Skidmarks() override { ZELK_Services::ZELKSettings().multithreading = true; }

    // Passes on the index of the previous section, so that calls in a row build one mark.
    int Add(float z) { return last = marks->AddSkidMark({5, 0, z}, kUp, 0.5f, 0.2f, last); }

    // Runs three steps first, to let a fill in the background finish. Taking the y part of each
    // cross product makes triangles that face down count as negative.
    float ShownArea() {
        world.Run(3);
        const Mesh& mesh = *marks->Host().Get<MeshVisual>()->mesh;
        const auto corner = [&](std::size_t i) { return mesh.Positions()[mesh.Triangles()[i]]; };
        float area = 0;  // of what looks up
        for (std::size_t i = 0; mesh.SubmeshCount() > 0 && i < mesh.Triangles().size(); i += 3)
            area += glm::cross(corner(i + 1) - corner(i), corner(i + 2) - corner(i)).y / 2;
        return area;
    }
};

}

TEST_P(Skidmarks, JoinSectionsThatAreNeitherTooNearNorTooFar) {
    EXPECT_EQ(ZELK_SceneManager::CanUseMultithreading(), GetParam());
    EXPECT_EQ(Add(0), 0);
    // Too near to be a new section, so the index of the old one comes back.
    EXPECT_EQ(Add(0.19f), 0);
    Add(1);
    EXPECT_EQ(ShownArea(), 0);  // a mark shows from its second joint on
    Add(2);
    EXPECT_NEAR(ShownArea(), 0.2f, 1e-4f);
    // A gap of 10 is too far to join, so 2 to 12 stays bare. Section 13 joins 12 and adds 1 * 0.2.
    Add(12);
    Add(13);
    EXPECT_NEAR(ShownArea(), 0.4f, 1e-4f);
}

TEST_P(Skidmarks, ForgetTheOldestAndWhatIsCleaned) {
    for (float z = 0; z < 20; ++z) Add(z);
    // Of twenty sections the last 8 are kept, at 12 to 19, with 7 stretches between them.
    EXPECT_NEAR(ShownArea(), 7 * 0.2f, 1e-4f);

    Add(20);
    world.Run(1);  // a fill is under way
    marks->Clean();
    // The fill that was under way must not bring the old marks back.
    EXPECT_EQ(ShownArea(), 0);

    // The first call still passes an index from before the cleaning, which must not tie the new
    // mark to the old one.
    Add(21), Add(22), Add(23);
    EXPECT_NEAR(ShownArea(), 0.2f, 1e-4f);
    Add(24);
    world.Run(1);
    // Goes while a fill may still be running; the empty log shows that this raised no complaint.
    World::DestroyNow(&marks->Host());
    world.Run(2);
    EXPECT_TRUE(world.log.empty());
}

INSTANTIATE_TEST_SUITE_P(InTheBackground, Skidmarks, testing::Bool());

TEST(SkidmarksManager, RefusesGroundsWithoutMarks) {
    TestWorld world;
    // A refusal gives -1, the same value that stands for having no previous section.
    for (const int ground : {-1, static_cast<int>(content::Ground::Ice), 99})
        EXPECT_EQ(ZELK_SkidmarksManager::Instance().AddSkidMark({5, 0, 5}, kUp, 1, 0.2f, -1, ground), -1);
}

TEST(SkidmarksManager, GetsTheSameMarksAtAnyFrameRate) {
    std::vector<int> sections;
    for (const float rate : {30.0f, 60.0f, 144.0f}) {
        TestWorld world;
        TestDriver driver(content::Sedan(), {20, 0.45f, 20});
        Time::frameLength = 1 / rate;
        driver.inputs->handbrakeInput = 1;
        // One second at each rate: 30 frames, 60 or 144.
        world.Run(RoundToInt(rate));
        for (ZELK_WheelCollider* wheel : driver.car.FrontAxle()->Wheels()) wheel->drawSkid = false;  // they roll
        driver.car.Rigid()->SetVelocity({0, 0, 20});
        world.Run(RoundToInt(rate));
        sections.push_back(ZELK_SkidmarksManager::Instance().skidmarks[0]->NumMarks());
    }
    EXPECT_GT(sections[0], 80);
    // The count may differ by 4 sections at most, though the last rate has nearly five times as
    // many frames.
    EXPECT_NEAR(sections[1], sections[0], 4);
    EXPECT_NEAR(sections[2], sections[0], 4);
}
