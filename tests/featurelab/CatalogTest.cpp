/*
 * Runs the feature catalogue against a simulated car, mostly by entry id: a test sets or presses
 * an entry, lets the world run, and reads back the entry's value or status text. Some tests sweep
 * every entry to check ids, availability, extreme values and resetting; the others look at single
 * features such as lights, engine sound, damage, replay, camera and trailer. The helpers read an
 * entry the way a row would, check that the simulation is still finite, and record car state that
 * the entries' own values do not reveal.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <map>
#include <random>
#include <set>

#include "camera/ZELK_Camera.h"
#include "content/vehicles/Trailer.h"
#include "effects/audio/ZELK_Audio.h"
#include "engine/physics/RigidBody.h"
#include "featurelab/ZELK_FeatureLabSelfTest.h"
#include "tests/featurelab/LabWorld.h"
#include "vehicle/car/ZELK_AeroDynamics.h"
#include "vehicle/control/ZELK_Stability.h"
#include "vehicle/drivetrain/ZELK_Engine.h"
#include "vehicle/trailer/ZELK_TrailerController.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;

namespace {

// Reads all that a row shows.
void Show(const LabWorld& world, const ZELK_FeatureLabEntry& entry) {
    const auto* action = entry.As<ZELK_FeatureLabAction>();
    // An action without a status has nothing to read.
    if (action && !action->status) return;
    if (action || entry.As<ZELK_FeatureLabReadout>()) world.Text(entry.id);
    else EXPECT_TRUE(std::isfinite(world.Get(entry.id))) << entry.id;
}

void ExpectSound(LabWorld& world, const std::string& after) {
    // Adding everything up needs one check only: a NaN or an infinity in any part makes the sum
    // not finite either. The assertions leave this helper, not the calling test, so a sweep goes
    // on after a failure.
    const Vector3 sum = world.driver.Position() + world.car.Rigid()->AngularVelocity() + world.ctx.Cam()->Host().Position();
    ASSERT_TRUE(std::isfinite(glm::length(sum) + world.car.speed + world.car.engineRPM)) << after;
    ASSERT_EQ(TestWorld::exceptions, 0) << after;
}

// What the setters change beside the values that they show
std::vector<float> HiddenState(ZELK_CarController& car) {
    // Flattened into plain floats so that two states compare exactly, place by place.
    std::vector<float> state{float(car.Engine()->autoCalculateDifferentialRatio), float(car.AeroDynamics()->inertiaTensorMode)};
    for (const auto& wheel : car.AllWheelColliders())
        state.insert(state.end(), {wheel->BaseSuspensionSpring, wheel->BaseSuspensionDamper, wheel->SuspensionSpring(),
                                   wheel->SuspensionDamper(), wheel->SuspensionDistance(), wheel->camber, wheel->grip});
    // An empty layer still takes a place, which keeps the list aligned.
    for (const auto& layer : car.Audio()->engineSounds) state.push_back(layer ? layer->maxVolume : 0);
    return state;
}

}

TEST(Catalog, HoldsEachFeatureOnce) {
    LabWorld world;
    std::set<std::string> ids;
    std::vector<int> counts(kFeatureLabCategoryLabels.size());
    for (const auto& entry : world.lab.Entries()) {
        EXPECT_TRUE(ids.insert(entry->id).second) << entry->id;
        // An entry that can be unavailable must give a reason, and one that cannot must not.
        EXPECT_EQ(entry->availability != nullptr, !entry->availabilityReason.empty()) << entry->id;
        // A category without a label lies outside the vector, and at() throws for it.
        ++counts.at(static_cast<int>(entry->category));
    }
    EXPECT_EQ(std::ranges::count(counts, 0), 0);
}

TEST(Catalog, GreysOutWhatIsMissingAndThrowsInsteadOfCrashing) {
    LabWorld world;
    // Reads each entry and writes its own value back. Exceptions are expected from unavailable
    // entries; only the ids that fail while claiming to be available are returned.
    const auto useAll = [&] {
        std::set<std::string> failed;  // although available
        for (const auto& entry : world.lab.Entries()) {
            try {
                Show(world, *entry);
                if (const auto value = entry->CaptureValue(world.ctx)) entry->RestoreValue(world.ctx, *value);
            } catch (const std::exception&) {
                if (entry->IsAvailable(world.ctx)) failed.insert(entry->id);
            }
        }
        return failed;
    };
    World::DestroyNow(world.car.Stability());
    World::DestroyNow(world.car.AllWheelColliders().back());
    EXPECT_FALSE(world.Available("abs"));
    EXPECT_TRUE(world.Available("cruise-control"));
    // One of the four wheels is gone, so the total has to shrink as well.
    EXPECT_EQ(world.Text("wheels-deflate"), "0/3 flat");
    EXPECT_EQ(useAll(), std::set<std::string>());

    while (!world.car.Host().Children().empty()) World::DestroyNow(world.car.Host().Children().front());
    EXPECT_TRUE(useAll().contains("wheels-grip"));  // its list holds destroyed wheels only
    World::DestroyNow(&world.car.Host());
    // What fails no longer matters here; getting through without a crash is the check.
    useAll();
    for (const auto& entry : world.lab.Entries()) EXPECT_FALSE(entry->IsAvailable(world.ctx)) << entry->id;
}

TEST(Catalog, ResetAndSelfTestLeaveAnUntouchedCarAsItWas) {
    for (const content::Vehicle vehicle : {content::kCoupe, content::kRecoveryTruck}) {
        // Times a fresh car to 100 with or without the lab's reset and self test. Both runs wait
        // the same three seconds, so the lab is the only difference between them, and the times
        // may differ by two steps at most.
        const auto timeTo100 = [vehicle](bool withLab) {
            LabWorld world(vehicle);
            const std::vector<float> before = HiddenState(world.car);
            if (withLab) {
                world.lab.ResetAll();
                world.lab.Host().Add<ZELK_FeatureLabSelfTest>().RunAll();
            }
            world.RunSeconds(3);
            // Compared after the wait, so a late change by one of the car's modules shows too.
            EXPECT_EQ(HiddenState(world.car), before);
            return world.TimeTo(100);
        };
        EXPECT_NEAR(timeTo100(true), timeTo100(false), 2 * TestWorld::kStep);
    }
}

TEST(Catalog, ResetLeavesNothingForAModuleToWriteAfterwards) {
    LabWorld world;
    // Never set in this test, yet compared at the end: neither the changed top speed nor the reset
    // may leave a different ratio behind.
    const float ratio = world.Get("drivetrain-final-drive-ratio");
    world.Set("engine-max-speed", 300);
    world.Set("phys-air-drag", 0.5f);
    world.Set("phys-ignore-drag-on-accel", 1);
    world.Press("wheels-deflate");
    world.RunSeconds(5);
    world.lab.ResetAll();
    // Gives the modules time to write an outdated value back over the reset one.
    world.Run(5);
    EXPECT_EQ(world.Get("drivetrain-final-drive-ratio"), ratio);
    EXPECT_EQ(world.Get("phys-air-drag"), 0);
}

TEST(Catalog, SurvivesEverySliderEndAndRandomChangesAndResetsThemAll) {
    LabWorld world;
    world.RunSeconds(2);  // the camera has fitted itself
    std::map<std::string, float> defaults;
    // Taken before anything is touched; entries without a default are left out of the final
    // comparison.
    for (const auto& entry : world.lab.Entries())
        if (world.lab.HasDefaultFor(entry->id)) defaults[entry->id] = world.Get(entry->id);
    world.TimeTo(60);
    world.driver.inputs->steerInput = 0.2f;

    world.Set("phys-inertia-override", true);
    for (const auto& entry : world.lab.Entries()) {
        const auto* slider = entry->As<ZELK_FeatureLabSlider>();
        // Unavailable sliders are passed over, so the override above has to be on before this
        // loop.
        if (!slider || !slider->IsAvailable(world.ctx)) continue;
        const auto before = slider->CaptureValue(world.ctx);
        for (const float end : {slider->min, slider->max}) {
            slider->set(world.ctx, end);
            world.Run(15);
            ExpectSound(world, slider->id);
        }
        // Put back before the next slider, so that each extreme is tried by itself.
        slider->RestoreValue(world.ctx, *before);
    }

    // A fixed seed, so a failure comes back with the same sequence of changes.
    std::mt19937 random(1);
    // Counts changes made, not draws: unavailable entries, readouts and actions are drawn too but
    // do not count towards the thousand.
    for (int changes = 0; changes < 1000;) {
        const ZELK_FeatureLabEntry& entry = *world.lab.Entries()[random() % world.lab.Entries().size()];
        if (!entry.IsAvailable(world.ctx)) continue;
        Show(world, entry);
        // Picks one of five even positions, both ends included: a range from 0 to 8 gives 0, 2, 4,
        // 6 or 8.
        if (const auto* slider = entry.As<ZELK_FeatureLabSlider>())
            world.Set(entry.id, std::lerp(slider->min, slider->max, random() % 5 / 4.0f));
        else if (const auto* choice = entry.As<ZELK_FeatureLabEnum>()) world.Set(entry.id, random() % choice->labels.size());
        else if (entry.As<ZELK_FeatureLabToggle>()) world.Set(entry.id, !world.Get(entry.id));
        else continue;
        world.Run(2);
        ExpectSound(world, entry.id);
        ++changes;
    }

    world.lab.ResetAll();
    world.Run(2);
    // The tolerance is a thousandth of the default, so 200 may be off by 0.2 while a default of 0
    // has to come back exactly.
    for (const auto& [id, value] : defaults) EXPECT_NEAR(world.Get(id), value, 1e-3f * std::abs(value)) << id;
}

TEST(Catalog, IndicatorsWorkLikeAStalk) {
    LabWorld world;
    world.Set("lights-hazards", true);
    // Switching off an indicator leaves the hazards alone; switching one on, as below, takes over
    // from them.
    world.Set("lights-indicator-right", false);
    EXPECT_TRUE(world.Get("lights-hazards"));
    world.Set("lights-indicator-left", true);
    EXPECT_FALSE(world.Get("lights-hazards"));
}

TEST(Catalog, ScalesEngineLayersAndSaysWhyTheyBlendTheOldWay) {
    LabWorld world;
    ZELK_Audio::EngineLayers& layers = world.car.Audio()->engineSounds;
    layers = {ZELK_Audio::EngineSound{.maxVolume = 0.5f, .referenceRPM = 8731}, std::nullopt,
              ZELK_Audio::EngineSound{.maxVolume = 1, .referenceRPM = 2000},
              ZELK_Audio::EngineSound{.maxVolume = 0.25f, .referenceRPM = 2000}};
    world.Set("audio-engine-volume", 0.8f);
    // Going from 0.5 to 0.8 on the first layer is a factor of 1.6. It would bring this layer to
    // 1.6, so it stops at 1, and it lifts the last one from 0.25 to 0.4.
    EXPECT_EQ(layers[2]->maxVolume, 1);
    EXPECT_FLOAT_EQ(layers[3]->maxVolume, 0.4f);

    world.Set("audio-engine-blend-mode", 1);
    // Layers go by their place in the list, the empty one included, while the references are
    // listed in rising order without it.
    EXPECT_EQ(world.Text("audio-blend-regime"), "Legacy FALLBACK — layers 2 and 3 share reference RPM 2000 (refs 2000 / 2000 / 8731)");
    layers[0]->referenceRPM = 0;
    // Layers 2 and 3 still share 2000, but a missing reference is reported first.
    EXPECT_EQ(world.Text("audio-blend-regime"), "Legacy FALLBACK — layer 0 has no reference RPM (refs 0 / 2000 / 2000)");
}

TEST(Catalog, DentsEachSideAndRepairsOnlyWithDamageOn) {
    LabWorld world;
    world.Set("damage-deformation-solver", true);
    for (const std::string side : {"front", "rear", "left", "right"}) {
        const std::string dent = "damage-deformation-impact-" + side;
        // The dent before must have settled, or its movement would pass for this one's.
        world.RunUntil([&] { return world.Text(dent) == "0 moving"; });
        world.Press(dent);
        world.Run(2);
        EXPECT_NE(world.Text(dent), "0 moving") << side;
    }
    world.Press("damage-front-zone-test");
    // Flattens the tyres too, to show below that one repair brings back both the body and the
    // wheels.
    world.Press("wheels-deflate");
    EXPECT_EQ(world.Text("damage-zone-health"), "F 75  R 100  L 100  Rt 100");
    EXPECT_EQ(world.Text("wheels-inflate"), "4/4 flat");

    world.Set("damage-enabled", false);
    EXPECT_THROW(world.Press("damage-repair"), std::runtime_error);
    world.Set("damage-enabled", true);
    world.Press("damage-repair");
    world.RunUntil([&] { return world.Text("damage-repair") == "Intact"; }, 10);
    EXPECT_EQ(world.Text("damage-front-zone-test"), "Front 100/100");
    EXPECT_EQ(world.Text("wheels-inflate"), "0/4 flat");
}

TEST(Catalog, SaysWhyAReplayDoesNotStart) {
    LabWorld world;
    world.TimeTo(30);
    world.Press("replay-start");
    world.Press("replay-stop");
    world.RunSeconds(0.5f);
    // Half a second after stopping, a new start has to be refused with an exception.
    EXPECT_THROW(world.Press("replay-start"), std::runtime_error);
}

TEST(Catalog, KeepsTheCarAtFullDetailInTheTopView) {
    LabWorld world;
    world.Set("cam-mode", static_cast<int>(ZELK_Camera::CameraMode::TOP));
    world.driver.inputs->throttleInput = 1;
    world.driver.inputs->steerInput = 0.3f;
    // RunUntil waits for something that must not happen, skid drawing or vehicle sound going off;
    // returning the full 10 means that it never did.
    EXPECT_EQ(world.RunUntil([&] { return !world.Get("wheels-draw-skid") || !world.Get("audio-vehicle-sound"); }, 10), 10);
}

TEST(Catalog, ResetsToAViewThatCanBeChosenThoughACrashHadTheCamera) {
    LabWorld world;
    world.TimeTo(30);
    world.Press("cam-crashcam-trigger");
    // The crash camera has the view at this moment, yet the captured value, which a reset would go
    // back to, must be mode 0.
    EXPECT_EQ(std::get<int>(world.Entry("cam-mode").CaptureValue(world.ctx)->value), 0);
}

TEST(Catalog, LeavesTheTrailerBehind) {
    LabWorld world(content::kOffRoader);
    auto& trailer = World::Instantiate(content::BuildTrailer(), {0, 0.6f, -4.9f});
    world.RunSeconds(1.1f);  // a new trailer waits before it can be hitched
    trailer.AttachTrailer(&world.car);
    world.TimeTo(20);
    EXPECT_EQ(world.Text("trailer-detach"), "Attached");
    world.Press("trailer-detach");
    world.RunSeconds(4);
    EXPECT_EQ(world.Text("trailer-detach"), "None");
    // It started 4.9 behind the car, so a distance above 15 shows that it was really left there
    // and not towed along.
    EXPECT_GT(glm::distance(trailer.Host().Position(), world.driver.Position()), 15);
}
