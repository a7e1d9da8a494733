// Lamps, the police light bar, and the clock that switches headlights on.
#include <gtest/gtest.h>

#include "content/settings/DayNight.h"
#include "effects/lights/ZELK_PoliceLights.h"
#include "engine/core/Time.h"
#include "engine/math/Rotation.h"
#include "engine/render/Flare.h"
#include "engine/render/Sky.h"
#include "tests/effects/LitCar.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/base/ZELK_Events.h"

using namespace engine;
using enum ZELK_Light::LightType;

namespace {

// One mark for each lens that glows: low, high, brake, tail, reverse, left, right.
std::string Glowing(LitCar& lit) {
    // The marks follow the order of the body's material slots. The red channel alone decides, and
    // anything up to 0.5 counts as dark.
    std::string marks;
    for (const auto& material : lit.Body().materials) marks += material->GetColor("_EmissionColor").r > 0.5f ? '#' : '.';
    return marks;
}

}

TEST(Lamps, GlowOnlyForTheirOwnSwitch) {
    TestWorld world;
    LitCar lit;
    // Each case switches one flag on and off again, so a lamp that answers to a foreign switch
    // shows up as an extra mark. The low beams bring the tail lamps with them.
    const std::pair<bool ZELK_Lights::*, const char*> cases[]{{&ZELK_Lights::lowBeamHeadlights, "#..#..."},
                                                              {&ZELK_Lights::highBeamHeadlights, ".#....."},
                                                              {&ZELK_Lights::indicatorsLeft, ".....#."},
                                                              {&ZELK_Lights::indicatorsRight, "......#"},
                                                              {&ZELK_Lights::indicatorsAll, ".....##"}};
    for (const auto& [flag, marks] : cases) {
        lit.Lights().*flag = true;
        world.Run(2);
        EXPECT_EQ(Glowing(lit), marks);
        lit.Lights().*flag = false;
        world.Run(1);
    }

    lit.Lights().highBeamHeadlights = lit.Lights().highBeamWithLowBeamOnly = true;
    lit.inputs->brakeInput = 1;
    world.Run(5);
    // The high beams are on but tied to the low beams, which are off, so only the brake lamps
    // glow.
    EXPECT_EQ(Glowing(lit), "..#....");
}

TEST(Lamps, IndicatorsAreLitInTheFirstHalfOfEachSecond) {
    TestWorld world;
    LitCar lit;
    world.RunSeconds(0.6f);  // their clock rests until they are switched on
    lit.Lights().indicatorsLeft = true;
    world.RunSeconds(0.1f);
    // Sampled 0.1, 0.36, 0.62, 0.88 and 1.14 s after switching on: the lamp is lit below 0.5 and
    // again once the next second has begun.
    for (const bool on : {true, true, false, false, true}) {
        EXPECT_EQ(lit.Lamp(IndicatorLeftLight).LightSource()->intensity, on ? 1 : 0);
        world.RunSeconds(0.26f);
    }
}

TEST(Lamps, BrakeLampsStandInForMissingTailLamps) {
    TestWorld world;
    LitCar lit;
    World::DestroyNow(&lit.Lamp(Taillight));
    lit.Lights().lowBeamHeadlights = true;
    world.Run(2);
    // The brakes are not pressed. The lamp burns at 0.3 because it does the work of the tail lamp.
    EXPECT_FLOAT_EQ(lit.Lamp(Brakelight).currentIntensity, 0.3f);
}

TEST(Lamps, BreakOnceWhenWornAndComeBackWithARepair) {
    TestWorld world;
    LitCar lit;
    int broken = 0;
    ZELK_Events::OnZELKLightBroken.Add(lit.car, [&](ZELK_CarController&, ZELK_Light&) { ++broken; });
    lit.Lights().lowBeamHeadlights = true;
    world.Run(1);

    ZELK_Light& lamp = lit.Lamp(Headlight_LowBeam);
    // Damage adds up: 3 leaves the lamp whole, and another 0.25 breaks it. The third blow meets a
    // broken lamp and must not raise the event again.
    lamp.OnCollision(3);
    EXPECT_FALSE(lamp.broken);
    lamp.OnCollision(0.25f);
    lamp.OnCollision(5);
    world.Run(1);
    EXPECT_EQ(broken, 1);
    // Its low beam is gone, but the switch is still on, so the tail lamps keep glowing.
    EXPECT_EQ(Glowing(lit), "...#...");

    lamp.OnRepair();
    world.Run(1);
    EXPECT_EQ(lamp.strength, 100);
    EXPECT_EQ(Glowing(lit), "#..#...");
}

TEST(Lamps, OnOneSlotShareACopyUntilTheLastGoes) {
    TestWorld world;
    LitCar lit;
    // Now the tail lamp and the low beam light the same slot, and both must work on one copy of
    // its material.
    lit.Lamp(Taillight).emissiveMaterialIndex = 0;
    lit.Lamp(Brakelight).emissiveMaterialIndex = 99;  // no such slot
    const auto original = lit.Body().materials[0];
    world.Run(1);
    const auto copy = lit.Body().materials[0];
    EXPECT_NE(copy, original);
    EXPECT_EQ(lit.Lamp(Taillight).emissiveMaterial, copy);

    World::DestroyNow(&lit.Lamp(Headlight_LowBeam));
    // The tail lamp still uses the copy. Giving the original back now would leave it writing to a
    // material that no longer shows.
    EXPECT_EQ(lit.Body().materials[0], copy);
    World::DestroyNow(&lit.Lamp(Taillight));
    EXPECT_EQ(lit.Body().materials[0], original);
    EXPECT_EQ(world.exceptions, 0);
}

TEST(Lamps, FlaresFadeWithAngleAndDistance) {
    TestWorld world;
    SceneObject& camera = LitCar::AddCamera();
    LitCar lit;
    SceneObject& lamp = lit.Lamp(Headlight_LowBeam).Host();
    const Flare& flare = lamp.Add<Flare>();
    lit.Lights().lowBeamHeadlights = true;
    world.RunSeconds(2);
    // Angle in degrees off the lamp's axis, distance, and the glare expected. At 10 degrees it
    // halves between 8 and 200, and at 110, behind the lamp, there is none.
    for (const Vector3& angleDistanceGlare : {Vector3(10, 8, 0.3f), {10, 200, 0.15f}, {70, 4, 0.2f}, {110, 8, 0}}) {
        camera.SetPosition(lamp.PointToWorld(TurnAbout(kUp, angleDistanceGlare.x) * kForward * angleDistanceGlare.y));
        world.Run(1);
        EXPECT_NEAR(flare.intensity, angleDistanceGlare.z, 0.002f);
    }
}

TEST(PoliceLights, FlashTwiceInEachColourOrBurnWhileReflectorsSpin) {
    TestWorld world;
    LitCar lit;
    auto& bar = lit.car.Host().Add<ZELK_PoliceLights>();
    for (ZELK_PoliceLights::Lights* group : {&bar.redLights, &bar.blueLights, &bar.whiteLights})
        *group = {&World::Create("Light").Add<Light>(), nullptr};
    bar.redBulbs = {&lit.Body()};
    // Red adds 1 and blue 2, so the index picks a dot for none, r, b, or # for both at once.
    const auto state = [&] { return ".rb#"[(bar.redLights[0]->intensity > 0) + 2 * (bar.blueLights[0]->intensity > 0)]; };

    bar.SetSiren(true);
    Time::frameLength = 0.03f;
    std::string seen;
    for (int frame = 0; frame < 33; ++frame) {
        world.Run(1);
        seen += state();
    }
    // 33 frames of 0.03 s cover one second. Frames 8 and 19 are left out, since they fall on an
    // edge where rounding may decide. Red flashes in frames 0 to 2 and 5 to 7, blue in 16 to 18
    // and 22 to 24.
    EXPECT_EQ(seen.substr(0, 8) + seen.substr(9, 10) + seen.substr(20),
              "rrr..rrr"
              ".......bbb"
              "..bbb........");  // not on an edge

    SceneObject& reflector = World::Create("Reflector");
    bar.rotatingReflectors = {&reflector};
    world.Run(5);
    EXPECT_EQ(state(), '#');
    EXPECT_EQ(bar.whiteLights[0]->intensity, 1);
    EXPECT_EQ(lit.Body().overrides.GetColor("_EmissionColor"), Color{8});
    // Five frames of 0.03 s are 0.15 s, and 54 degrees in that time make one turn a second.
    EXPECT_NEAR(AngleBetween(reflector.Forward(), kForward), 54, 0.1f);
    bar.SetSiren(false);
    EXPECT_EQ(state(), '.');
}

TEST(TimeOfDay, WritesHoursOfOneDay) {
    // Hours outside the day wrap into it, so 24 is midnight and -1 is 23:00. The last case is 59.4
    // minutes past and must not run over into the next hour.
    for (const auto& [hour, text] : {std::pair{13.5f, "13:30"}, {24.0f, "00:00"}, {-1.0f, "23:00"}, {23.99f, "23:59"}})
        EXPECT_EQ(ZELK_TimeOfDay::FormatHour(hour), text);
}

TEST(TimeOfDay, NightDarkensTheSkyAndSwitchesOnTheLowBeamsOfOldAndNewVehicles) {
    TestWorld world;
    ZELK_Services::ZELKSceneManager();
    LitCar early;
    auto& clock = content::DayNight::AddTo(World::Create("Scene"), content::DayNight::kNight);
    world.Run(3);
    // Comes after night has fallen, so the clock has to reach it too and not just the cars that
    // were there at the start.
    LitCar late(LitCar::Plan(), {10, 0.2f, 0});
    world.Run(3);
    EXPECT_EQ(ZELK_TimeOfDay::Instance(), &clock);
    EXPECT_TRUE(early.Lights().lowBeamHeadlights && late.Lights().lowBeamHeadlights);
    EXPECT_LT(clock.Host().Get<Sky>()->above.b, 0.3f);

    clock.SetHour(8);
    // Setting the hour reaches both cars within the call, without a frame in between.
    EXPECT_FALSE(early.Lights().lowBeamHeadlights || late.Lights().lowBeamHeadlights);
    EXPECT_GT(clock.Host().Get<Sky>()->above.b, 0.7f);
    // The light travels along the clock's forward axis, so pointing to -x means that it comes from
    // +x.
    EXPECT_LT(clock.Host().Forward().x, -0.5f) << "the morning sun shines from the east";
    clock.SetEnabled(false);
    EXPECT_EQ(ZELK_TimeOfDay::Instance(), nullptr);
}
