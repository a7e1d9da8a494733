// The saloon drives as a good saloon does.
#include <gtest/gtest.h>

#include "tests/support/TestWorld.h"
#include "wheels/ZELK_WheelCollider.h"

TEST(Sedan, StandsStillAsItWasBuilt) {
    TestWorld world;
    TestDriver driver(content::Sedan());
    world.RunSeconds(3);

    EXPECT_NEAR(driver.Position().y, 0.45f, 0.002f);
    float carried = 0;
    for (const auto& wheel : driver.car.AllWheelColliders()) {
        EXPECT_NEAR(wheel->SuspensionTravel01(), 0.4f, 0.01f);
        carried += wheel->SuspensionForceN();
    }
    EXPECT_NEAR(carried, 1500 * 9.81f, 30);
    EXPECT_TRUE(TestWorld::log.empty()) << TestWorld::log.front();
}

TEST(Sedan, ReachesAHundredInNineSeconds) {
    TestWorld world;
    TestDriver driver(content::Sedan());
    world.RunSeconds(1);
    driver.wishes->throttleInput = 1;
    EXPECT_NEAR(world.RunUntil([&] { return driver.Speed() >= 100; }), 9.1f, 0.5f);
}
