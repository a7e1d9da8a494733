// The lamps of the program's vehicles and of the trailer.
#include <gtest/gtest.h>

#include <set>

#include "content/vehicles/Trailer.h"
#include "effects/lights/ZELK_Light.h"
#include "effects/lights/ZELK_Lights.h"
#include "engine/core/World.h"
#include "engine/input/Input.h"
#include "engine/render/Visual.h"
#include "tests/support/TestWorld.h"
#include "vehicle/settings/ZELK_DemoVehicles.h"
#include "vehicle/trailer/ZELK_TrailerController.h"

using namespace engine;
using enum ZELK_Light::LightType;

TEST(VehicleLamps, AreCompleteAndEachHasItsOwnLensAndShinesItsOwnWay) {
    TestWorld world;
    // The lamps are checked on the registered vehicles themselves; none is spawned for it.
    for (const auto& vehicle : ZELK_DemoVehicles::Instance()->vehicles) {
        SCOPED_TRACE(vehicle->Host().name);
        // A multiset, since the number of lamps of each kind is needed at the end.
        std::multiset<ZELK_Light::LightType> types;
        // A lens is a renderer together with a material index, so two lamps may share a renderer
        // but not the same slot of it.
        std::set<std::pair<Visual*, int>> lenses;
        const auto check = [&](const ZELK_Light& lamp) {
            const ZELK_Light::LightType type = *types.insert(lamp.lightType);
            // The insertion reports false when another lamp of this vehicle already has the lens.
            EXPECT_TRUE(lenses.emplace(lamp.emissiveRenderer.get(), lamp.emissiveMaterialIndex).second) << lamp.Host().name;
            const bool indicator = type == IndicatorLeftLight || type == IndicatorRightLight;
            // Indicators are told apart by the side they sit on, all other lamps by the direction
            // they shine in.
            const bool rightOrAhead = indicator ? lamp.Host().Position().x > 0 : lamp.Host().Forward().z > 0;
            // The equality works both ways: right indicators and headlights must give true, all
            // others false. A tail light that shines forwards fails just as a headlight that
            // shines backwards does.
            EXPECT_EQ(rightOrAhead, type == IndicatorRightLight || type == Headlight_LowBeam || type == Headlight_HighBeam)
                << lamp.Host().name;
        };
        // Lamps on inactive objects count too.
        vehicle->Host().Each<ZELK_Light>(check, Inactive::Include);
        for (const auto type :
             {Headlight_LowBeam, Headlight_HighBeam, Brakelight, Taillight, Reverselight, IndicatorLeftLight, IndicatorRightLight})
            EXPECT_GE(types.count(type), 2u) << static_cast<int>(type);
    }
}

TEST(VehicleLamps, OfATrailerShineOnlyWhileItIsTowed) {
    TestWorld world;
    TestDriver driver(content::OffRoader(), {0, 0.6f, 0});
    ZELK_TrailerController& trailer = World::Instantiate(content::BuildTrailer(), {0, 0.6f, -4.9f});
    // Two frames let the lamps follow the change of the hitch before the burning tail lights are
    // counted.
    const auto lit = [&] {
        world.Run(2);
        int count = 0;
        trailer.Host().Each<ZELK_Light>([&](const ZELK_Light& lamp) { count += lamp.lightType == Taillight && lamp.currentIntensity > 0; });
        return count;
    };
    // Low beam brings the tail lights with it, and the trailer has to take this over from the car
    // that tows it.
    driver.car.Lights()->lowBeamHeadlights = true;
    world.RunSeconds(1.1f);  // a new trailer waits before it can be hitched
    trailer.AttachTrailer(&driver.car);
    EXPECT_EQ(lit(), 2);
    trailer.DetachTrailer();
    // The car's low beam is still on, so only the lost hitch can have put the trailer's lamps out.
    EXPECT_EQ(lit(), 0);
}

TEST(VehicleLamps, ObeyTheirKeys) {
    TestWorld world;
    InputDevice& keyboard = Input::AddDevice("Keyboard");
    ZELK_CarController& car = World::Instantiate(*ZELK_DemoVehicles::Instance()->vehicles.front(), {0, 0.5f, 0});
    world.Run(5);
    // The rows build on each other, so their order matters. After q the key e swaps left for
    // right, z lights both sides and a second z clears them; l then adds low beam and tail lights,
    // and k adds high beam to those.
    const std::pair<const char*, std::set<ZELK_Light::LightType>> cases[]{{"q", {IndicatorLeftLight}},
                                                                          {"e", {IndicatorRightLight}},
                                                                          {"z", {IndicatorLeftLight, IndicatorRightLight}},
                                                                          {"z", {}},
                                                                          {"l", {Headlight_LowBeam, Taillight}},
                                                                          {"k", {Headlight_LowBeam, Headlight_HighBeam, Taillight}}};
    for (const auto& [key, wanted] : cases) {
        // Each key is pressed and let go again, with two frames for each. Without the release the
        // second z would not be a new press.
        for (const float pressed : {1.0f, 0.0f}) {
            keyboard.Set(key, pressed);
            world.Run(2);
        }
        // A set, so the two or more lamps of one kind count once.
        std::set<ZELK_Light::LightType> lit;
        for (const Ref<ZELK_Light>& lamp : car.Lights()->lights)
            if (lamp->currentIntensity > 0) lit.insert(lamp->lightType);
        EXPECT_EQ(lit, wanted) << key;
    }
}
