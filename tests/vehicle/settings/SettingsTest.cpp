// Settings, registries, and the boxes around vehicles.
#include <gtest/gtest.h>

#include "content/settings/Settings.h"
#include "engine/core/Assets.h"
#include "engine/core/World.h"
#include "engine/math/Rotation.h"
#include "engine/render/MeshVisual.h"
#include "tests/support/SmallCar.h"
#include "vehicle/car/ZELK_GetBounds.h"
#include "vehicle/settings/ZELK_DemoVehicles.h"
#include "vehicle/settings/ZELK_RuntimeSettings.h"
#include "vehicle/settings/ZELK_Settings.h"

using namespace engine;

// Checks how shared vehicle settings are read and changed, how object names become names for
// people, and what box surrounds a vehicle. The settings exist twice: as an asset, and as a copy
// for the run that is taken anew after a Clear. Changes go to the copy, and the tests compare it
// with the asset.
TEST(Settings, DefaultsStandInForAMissingAsset) {
    TestWorld world;
    Assets::Add<int>("ZELK_Settings", [](int&) {});  // an asset of another type is as good as none
    ZELK_RuntimeSettings::Clear();
    EXPECT_EQ(ZELK_Settings::Instance(), nullptr);
    EXPECT_TRUE(ZELK_RuntimeSettings::ZELKSettingsInstance().behaviorTypes.empty());
    // Instance() and the runtime copy have both gone without the asset by now, yet just one
    // message is expected.
    EXPECT_EQ(TestWorld::Logged("there is no asset \"ZELK_Settings\""), 1);
    // The int asset took the name of the real one, which has to be put back for whatever runs
    // next.
    content::AddSettings();
}

TEST(Settings, ChangesStayInTheCopy) {
    TestWorld world;
    ZELK_Settings& copy = ZELK_RuntimeSettings::ZELKSettingsInstance();
    copy.behaviorSelectedIndex = 1;
    // Emptying a curve inside a list shows that the copy is deep: the asset keeps its 4 keys.
    copy.behaviorTypes[1].steeringCurve.keys.clear();
    EXPECT_EQ(copy.SelectedBehaviorType(), &copy.behaviorTypes[1]);
    EXPECT_EQ(ZELK_Settings::Instance()->behaviorSelectedIndex, 0);
    EXPECT_EQ(ZELK_Settings::Instance()->behaviorTypes[1].steeringCurve.keys.size(), 4u);

    // One below the first index and one past the last; both select nothing.
    for (int index : {-1, static_cast<int>(copy.behaviorTypes.size())}) {
        copy.behaviorSelectedIndex = index;
        EXPECT_EQ(copy.SelectedBehaviorType(), nullptr) << index;
    }
    ZELK_RuntimeSettings::Clear();
    EXPECT_EQ(ZELK_RuntimeSettings::ZELKSettingsInstance().behaviorSelectedIndex, 0);
}

TEST(DemoVehicles, HaveNamesForPeople) {
    // A known name becomes words, an unknown one merely loses its prefix and "(Clone)", and a
    // prefix in small letters is left as it is.
    const std::pair<const char*, const char*> cases[] = {
        {"ZELK_Sedan01(Clone)", "Sedan"},
        {" ZELK_CityBus01_Rig ", "City Bus"},
        {"zelk_Sedan01", "zelk_Sedan01"},
        {"ZELK_Sedan02(Clone)", "Sedan02"},
        {"RecoveryTruck6x6_Opt_ZELK_Pilot", "Recovery Truck 6x6"},
        {"", ""},
    };
    for (const auto& [name, shown] : cases) EXPECT_EQ(ZELK_DemoVehicles::GetDisplayName(name), shown);
}

TEST(Bounds, AreThoseOfBodyAndWheelsHoweverTheVehicleStands) {
    TestWorld world;
    ZELK_CarController& plan = SmallCar::Plan();
    const auto show = [](SceneObject& object, Vector3 half) {
        auto& visual = object.Add<MeshVisual>();
        visual.mesh = std::make_shared<Mesh>();
        visual.mesh->bounds = {{}, half};
    };
    show(plan.Host().AddChild("Body"), {0.8f, 0.5f, 2});
    show(*plan.AxleManager()->Axles()[0]->leftWheelCollider->wheelModel, {5, 5, 5});  // counts as its wheel, not as drawn

    for (float degrees : {0.0f, 90.0f, 200.0f}) {
        const ZELK_CarController& car = World::Instantiate(plan, {30, 2, 5}, TurnAbout(kUp, degrees));
        const Bounds bounds = ZELK_GetBounds::GetVehicleBounds(car.Host());
        // Measured in the vehicle's own axes: at 90 degrees, a box along the world's axes would
        // have 2 in x and 0.8 in z. The centre is near 0 although the car stands at {30, 2, 5}.
        EXPECT_LT(glm::distance(bounds.Half(), Vector3(0.8f, 0.5f, 2)), 0.001f) << degrees;
        EXPECT_LT(glm::length(bounds.Center()), 0.001f) << degrees;
    }
}
