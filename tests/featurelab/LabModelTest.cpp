/*
 * Drives the lab's entries directly, without its panel, and checks what lands on the vehicle and
 * in the clock. Each lab test starts from a LabWorld that has run for a second, so the defaults
 * that a reset writes back are already captured. Values go in and out through the entries' own
 * callbacks, and several tests swap such a callback for one that throws or does nothing, to see
 * that the other entries still work. The self test runs over many frames and leaves its results in
 * a JSON file, which the helpers wait for and read back.
 */
#include <gtest/gtest.h>

#include <filesystem>
#include <optional>

#include "camera/ZELK_CrashCamera.h"
#include "engine/core/Files.h"
#include "engine/core/Json.h"
#include "engine/core/Preferences.h"
#include "engine/core/Time.h"
#include "featurelab/ZELK_FeatureLabSelfTest.h"
#include "tests/featurelab/LabWorld.h"
#include "ui/customization/Managers.h"
#include "ui/customization/ZELK_Customizer.h"
#include "vehicle/ZELK.h"
#include "vehicle/base/ZELK_Events.h"
#include "vehicle/drivetrain/ZELK_Axle.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;
using Context = ZELK_FeatureLabEntry::Context;
using Report = ZELK_FeatureLabSelfTest::Report;

namespace {

// RunAll only starts the run, so the world has to be stepped until the test says it has ended.
void RunToItsEnd(TestWorld& world, ZELK_FeatureLabSelfTest& test) {
    test.RunAll();
    world.RunUntil([&] { return !test.IsRunning(); });
}

// Reads the file of the latest run, so take the report before starting another run if the earlier
// results are still needed.
Report ReportOf(const ZELK_FeatureLabSelfTest& test) { return Json::Read<Report>(Files::ReadText(test.LastReportPath())).value(); }

std::string Outcome(const Report& report, const std::string& id) {
    // The found position is used unchecked, so the id has to be in the report. A result without
    // detail comes out with the separator still there, as in "pass: ".
    const auto& result = *std::ranges::find(report.results, id, &ZELK_FeatureLabSelfTest::EntryResult::id);
    return result.outcome + ": " + result.detail;
}

}

TEST(FeatureLab, ResetsAnEntryACategoryOrAllDespiteABindingThatThrows) {
    LabWorld world;
    // Read before anything is written, these are the values that the resets below must bring back.
    const float torque = world.Get("engine-max-torque"), grip = world.Get("wheels-grip");
    world.Set("engine-max-torque", 900);
    world.Set("wheels-grip", 0.2f);
    EXPECT_GT(world.lab.ResetCategory(ZELK_FeatureLabCategory::Engine), 0);
    EXPECT_EQ(world.Get("engine-max-torque"), torque);
    // The grip belongs to another category, so resetting the engine leaves it at the 0.2 written
    // above.
    EXPECT_EQ(world.Get("wheels-grip"), 0.2f);
    EXPECT_TRUE(world.lab.ResetEntry(world.Entry("wheels-grip")));
    EXPECT_EQ(world.Get("wheels-grip"), grip);
    // A readout has no value to write back, so its reset reports false.
    EXPECT_FALSE(world.lab.ResetEntry(world.Entry("phys-mass")));

    // Counts a full reset while all bindings work. With the setter of "abs" throwing, the next one
    // must reach exactly one entry fewer, which shows that the failure costs only that entry.
    const int all = world.lab.ResetAll();
    int rebounds = 0;
    // Added after the first full reset, so only the second is counted: one signal for the whole
    // reset, not one for each entry.
    world.lab.OnRebound.Add(world.lab, [&] { ++rebounds; });
    world.Entry<ZELK_FeatureLabToggle>("abs").set = [](Context, bool) { throw std::runtime_error("stuck"); };
    EXPECT_EQ(world.lab.ResetAll(), all - 1);
    EXPECT_EQ(rebounds, 1);
    EXPECT_EQ(TestWorld::Logged("reset failed for 'abs': stuck"), 1);
}

TEST(FeatureLab, CapturesANewVehiclesDefaultsButNotTheSlowMotionOfACrash) {
    LabWorld world;
    // Replaced after the first car's defaults were captured, so the failure shows up only when the
    // next car is captured.
    world.Entry<ZELK_FeatureLabToggle>("abs").get = [](Context) -> bool { throw std::runtime_error("stuck"); };
    world.Press("cam-crashcam-trigger");
    world.Run(10);
    const TestDriver next(LabWorld::Template(content::kCoupe), {20, 0.5f, 0});
    // Stops in the gap between the change of vehicle and the new capture. A reset there has no
    // defaults to write and must return 0 instead of giving the new car the old car's values.
    world.RunUntil([&] { return !world.lab.HasDefaultFor("esp"); });
    EXPECT_EQ(world.lab.ResetAll(), 0);

    world.RunUntil([&] { return world.lab.HasDefaultFor("esp"); });
    // The capture must fall into the slow motion, or the last check would prove nothing; hence an
    // assertion that ends the test.
    ASSERT_LT(Time::scale, 0.9f);
    EXPECT_EQ(TestWorld::Logged("default capture failed for 'abs': stuck"), 1);
    // Once the camera has let go of the time, the reset must give 1 and not the slowed scale that
    // was in force during the capture.
    world.RunUntil([] { return !ZELK_CrashCamera::OwnsTimeNow(); });
    world.lab.ResetAll();
    EXPECT_EQ(Time::scale, 1);
}

TEST(FeatureLab, ResetsAVehicleThatComesBackButKeepsTheWorkshopsWork) {
    LabWorld world;
    const auto rear = [&] { return world.car.RearAxle()->leftWheelCollider->camber; };
    const float torque = world.Get("engine-max-torque"), grip = world.Get("wheels-grip");
    // The car goes away with this grip still on it. If coming back captured it afresh, 0.2 would
    // become its default and the reset would keep it.
    world.Set("wheels-grip", 0.2f);
    const TestDriver other(LabWorld::Template(content::kCoupe), {20, 0.5f, 0});
    world.Run(5);
    ZELK::RegisterPlayerVehicle(&world.car);
    world.Run(5);

    ZELK_Customizer& customizer = *world.car.Customizer();
    // Done after the return, these changes come from the customizer and not from an entry, so the
    // reset must leave the higher torque and the camber of 2 in place.
    customizer.UpgradeManager()->UpgradeEngine();
    customizer.CustomizationManager()->SetRearCambers(2);
    world.lab.ResetAll();
    world.Run(1);
    EXPECT_EQ(world.Get("wheels-grip"), grip);
    EXPECT_GT(world.Get("engine-max-torque"), torque);
    EXPECT_EQ(rear(), 2);
    // What the customizer saved under this name would otherwise carry over into later tests.
    Preferences::Remove(customizer.saveFileName);
}

TEST(FeatureLab, ResetsOneEntryOfAPaintedCarAndLeavesTheOthers) {
    LabWorld world;
    world.car.Customizer()->PaintManager()->Paint({1, 0, 0, 1});
    world.Set("engine-max-torque", 900);
    world.lab.ResetEntry(world.Entry("wheels-grip"));
    // Gives work that the reset puts off to the next frame the chance to overwrite the 900 before
    // it is checked.
    world.Run(1);
    EXPECT_EQ(world.Get("engine-max-torque"), 900);
    Preferences::Remove(world.car.Customizer()->saveFileName);
}

TEST(FeatureLab, AListenerOfAResetMayGiveThePlayerAnotherVehicle) {
    LabWorld world;
    std::optional<TestDriver> next;
    ZELK_Events::OnBehaviorChanged.Add(world.lab, [&] {
        // Runs in the middle of ResetAll. The check lets only the first call create a car, and the
        // optional keeps its driver alive after the callback has returned.
        if (!next) next.emplace(LabWorld::Template(content::kCoupe), Vector3{20, 0.5f, 0});
    });
    EXPECT_GT(world.lab.ResetAll(), 0);
    // No frame has run since the swap, so the new vehicle must still be without defaults; the rest
    // of the reset must not have counted as its capture.
    EXPECT_TRUE(next && !world.lab.HasDefaultFor("esp"));
}

TEST(FeatureLab, TicksInRealTimeAndAloneGivesTheTimeBack) {
    LabWorld world;
    int ticks = 0;
    world.lab.OnTick.Add(world.lab, [&] { ++ticks; });
    world.Set("time-scale", 0.01f);
    // The reference turns false when its component is destroyed, which is how the test sees that a
    // second lab does not stay.
    const Ref<ZELK_FeatureLab> second = &World::Create("Second").Add<ZELK_FeatureLab>();
    world.Run(50);
    // Accepts 8 to 10 ticks in 50 frames although the time is slowed; ticks counted in scaled time
    // would be far fewer.
    EXPECT_NEAR(ticks, 9, 1);
    EXPECT_FALSE(second);
    // The 0.01 written above arrives as 0.05, and the second lab's end has not put it back to 1.
    EXPECT_EQ(Time::scale, 0.05f);

    ZELK::EnterPhotoMode();
    ticks = 0;
    world.Run(20);
    EXPECT_EQ(ticks, 0);
    ZELK::ExitPhotoMode();
    // The reference world.lab is dead from here on, so this has to stay the last use of it.
    World::DestroyNow(&world.lab);
    EXPECT_EQ(Time::scale, 1);
    EXPECT_EQ(ZELK_FeatureLab::Instance(), nullptr);
}

TEST(FeatureLabSelfTest, ReportsWhatDoesNotReadBackOrThrows) {
    LabWorld world;
    world.car.Host().name = "My car/2";
    // Swallows the write: the slider stands at 1, the self test writes 0 and reads 1, which is a
    // mismatch.
    world.Entry<ZELK_FeatureLabSlider>("abs-intensity").set = [](Context, float) {};
    // Swallows the write too, yet this entry must pass: its result notes the difference without
    // counting it as a fault.
    world.Entry<ZELK_FeatureLabToggle>("engine-running").set = [](Context, bool) {};
    world.Entry<ZELK_FeatureLabReadout>("phys-mass").read = [](Context) -> std::string { throw std::runtime_error("stuck"); };
    auto& test = world.lab.Host().Add<ZELK_FeatureLabSelfTest>();
    RunToItsEnd(world, test);

    const Report report = ReportOf(test);
    EXPECT_TRUE(std::filesystem::path(test.LastReportPath()).filename().string().starts_with("selftest_My_car_2_"));
    EXPECT_EQ(Outcome(report, "abs-intensity"), "mismatch: wrote 0 read 1");
    EXPECT_EQ(Outcome(report, "engine-running"), "pass: wrote False read True");
    EXPECT_EQ(Outcome(report, "phys-mass"), "error: std.runtime_error: stuck");
    // The 2 are the one mismatch and the one error provoked above, so all other entries have to
    // pass, be skipped or be unavailable.
    EXPECT_EQ(report.passed + report.skipped + report.unavailable + 2, report.total);

    test.invokeActions = true;  // photo mode stops the time
    RunToItsEnd(world, test);
    EXPECT_EQ(Outcome(ReportOf(test), "photo-exit"), "pass: ");
}

TEST(FeatureLabSelfTest, EndsWithoutAVehicleAndWithoutAPlaceForItsReport) {
    TestWorld world;
    auto& test = World::Create("Test").Add<ZELK_FeatureLabSelfTest>();
    const std::filesystem::path folder = Files::DataFolder() / "ZELK_FeatureLab";
    std::filesystem::remove_all(folder);
    // A plain file under the folder's name keeps the folder from being created, so writing the
    // report fails while the run itself must still end.
    Files::WriteText(folder, "a file in the folder's place");
    RunToItsEnd(world, test);
    EXPECT_EQ(TestWorld::Logged("could not be written"), 1);
    EXPECT_EQ(test.LastReportPath(), "");

    // With the obstacle gone the same component runs again, which shows that the failed report
    // left it usable.
    std::filesystem::remove(folder);
    RunToItsEnd(world, test);
    EXPECT_EQ(ReportOf(test).vehicle, "NO VEHICLE");
}
