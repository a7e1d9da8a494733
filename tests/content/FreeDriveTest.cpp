// The first scene that everybody sees: its road can be driven fast, and nothing lies on it.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "content/scenery/RoadLine.h"
#include "content/scenes/FreeDrive.h"
#include "content/settings/DayNight.h"
#include "content/settings/Grounds.h"
#include "engine/core/Scenes.h"
#include "engine/core/World.h"
#include "engine/input/Input.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/render/Light.h"
#include "engine/ui/Element.h"
#include "tests/support/TestWorld.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/settings/ZELK_RuntimeSettings.h"
#include "vehicle/settings/ZELK_Settings.h"

using namespace engine;

namespace {

class FreeDrive : public testing::Test {
protected:
    FreeDrive() {
        for (const auto load = Scenes::Load(content::kFreeDrive); !load->done;) world.Run(1);
        world.Run(100);
    }

    static Hit Below(Vector3 place) {
        Hit hit;
        Physics::RayCast({place + kUp * 3.0f, -kUp}, 6, 1, hit);
        return hit;
    }

    TestWorld world;
    const content::RoadLine& road = content::FreeDriveRoad();
};

}

TEST_F(FreeDrive, RunsWithoutComplaint) { EXPECT_TRUE(TestWorld::log.empty()) << TestWorld::log.front(); }

TEST_F(FreeDrive, TheRoadBendsSmoothlyOverAHillOfTenPercent) {
    float steepest = 0, sharpest = 0;
    for (float along = 0; along < road.Length(); ++along) {
        const auto here = road.At(along), next = road.At(along + 1);
        const Vector3 way = next.position - here.position;
        EXPECT_NEAR(glm::length(way), 1, 0.01f) << along;
        EXPECT_LT(AngleBetween(way, here.forward), 0.6f) << along;
        EXPECT_LT(std::abs(next.bend - here.bend), 0.001f) << along;
        steepest = std::max(steepest, std::abs(way.y));
        sharpest = std::max(sharpest, std::abs(here.bend));
    }
    EXPECT_NEAR(steepest, 0.1f, 0.003f);
    EXPECT_LE(sharpest, 1 / 60.0f);
}

TEST_F(FreeDrive, NothingLiesOnTheRoad) {
    for (float along = 0; along < road.Length(); along += 3)
        for (const float beside : {-4.9f, -2.1f, 0.1f, 2.1f, 4.9f}) {
            const auto place = road.At(along);
            const Vector3 point = place.position + place.right * beside;
            const Hit hit = Below(point);
            ASSERT_TRUE(hit) << along << " " << beside;
            EXPECT_EQ(hit.collider->material, content::MaterialOf(content::Ground::Asphalt)) << along << " " << beside;
            EXPECT_NEAR(hit.point.y, point.y, 0.01f) << along << " " << beside;
        }
}

TEST_F(FreeDrive, NothingStandsInTheWayToTheRepairBay) {
    constexpr float kRadius = 0.8f, kLength = 70;  // m
    for (float z = -114; z <= -106; ++z) {
        Hit hit;
        Physics::SphereCastAll({{-205, 1.2f, z}, kRight, kRadius, kLength, 1}, {&hit, 1});
        EXPECT_FALSE(hit) << hit.point.x << " " << hit.point.z;
    }
}

TEST_F(FreeDrive, LampsBurnByNightOnly) {
    const auto burning = [] {
        return std::ranges::count(Light::All(), "Night Light", [](const Light* light) { return light->Host().name; });
    };
    EXPECT_EQ(burning(), 0);
    ZELK_TimeOfDay::Instance()->SetHour(content::DayNight::kNight);
    const auto all = burning();
    EXPECT_GT(all, 0);
    ZELK_TimeOfDay::Instance()->SetHour(content::DayNight::kAfternoon);
    EXPECT_EQ(burning(), 0);

    for (const auto load = Scenes::Load(content::kNightDrive); !load->done;) world.Run(1);
    world.Run(2);
    EXPECT_EQ(burning(), all);
}

TEST_F(FreeDrive, ObstaclesFromBlocksAndAsOneMeshAreTheSame) {
    const SceneObject* const blocks = World::FindObject("Obstacles from blocks");
    const SceneObject* const mesh = World::FindObject("Obstacles as one mesh");
    float highest = 0;
    for (float z = -1; z < 92; z += 0.37f)
        for (const float x : {-2.2f, 0.3f, 5.1f, 7.7f}) {
            const Vector3 offset(x, 0, z);
            const float height = Below(blocks->Position() + offset).point.y;
            EXPECT_NEAR(height, Below(mesh->Position() + offset).point.y, 0.001f) << x << " " << z;
            highest = std::max(highest, height);
        }
    EXPECT_NEAR(highest, 2, 0.01f);
}

TEST_F(FreeDrive, AFingerOnThePedalDrives) {
    ZELK_RuntimeSettings::ZELKSettingsInstance().mobileControllerEnabled = true;
    InputDevice& screen = Input::AddDevice("Touchscreen");
    world.Run(2);
    screen.Set("finger0/position", World::FindObject("throttle")->Get<Element>()->ToScreen());
    screen.Set("finger0/press", 1);
    world.RunSeconds(3);
    EXPECT_GT(ZELK_SceneManager::Instance().activePlayerVehicle->speed, 20);
}
