// A lab and a player's vehicle whose defaults it has captured. Entries are used by their ids.
#pragma once

#include <algorithm>
#include <stdexcept>
#include <string>

#include "content/scenes/SceneKit.h"
#include "engine/core/World.h"
#include "featurelab/ZELK_FeatureLab.h"
#include "tests/support/TestWorld.h"
#include "vehicle/settings/ZELK_DemoVehicles.h"

struct LabWorld : TestWorld {
    // The second that is run here gives the lab the time to capture the new car's defaults, which
    // resets depend on.
    explicit LabWorld(content::Vehicle vehicle = content::kSedan) : driver(Template(vehicle)) { RunSeconds(1); }

    static const ZELK_CarController& Template(content::Vehicle vehicle) { return *ZELK_DemoVehicles::Instance()->vehicles.at(vehicle); }

    // An unknown id throws with the id as its message, and a wrong kind throws std::bad_cast, so a
    // mistyped test fails by name rather than on a bad reference.
    template <class Kind = ZELK_FeatureLabEntry>
    Kind& Entry(const std::string& id) const {
        const auto found = std::ranges::find_if(lab.Entries(), [&](const auto& entry) { return entry->id == id; });
        if (found == lab.Entries().end()) throw std::out_of_range(id);
        return dynamic_cast<Kind&>(**found);
    }

    // Toggles are 0 or 1, choices their index.
    float Get(const std::string& id) const {
        // Tries the toggle, then the choice, and takes what is left for a slider; asking for a
        // readout or an action therefore throws std::bad_cast.
        const ZELK_FeatureLabEntry& entry = Entry(id);
        if (const auto* toggle = entry.As<ZELK_FeatureLabToggle>()) return toggle->get(ctx);
        if (const auto* choice = entry.As<ZELK_FeatureLabEnum>()) return static_cast<float>(choice->get(ctx));
        return Entry<ZELK_FeatureLabSlider>(id).get(ctx);
    }
    // The counterpart of Get. Anything but 0 switches a toggle on, and a choice drops the
    // fraction, so 2.9 selects index 2.
    void Set(const std::string& id, float value) const {
        const ZELK_FeatureLabEntry& entry = Entry(id);
        if (const auto* toggle = entry.As<ZELK_FeatureLabToggle>()) toggle->set(ctx, value != 0);
        else if (const auto* choice = entry.As<ZELK_FeatureLabEnum>()) choice->set(ctx, static_cast<int>(value));
        else Entry<ZELK_FeatureLabSlider>(id).set(ctx, value);
    }
    // Invokes the action without asking whether it is available; a test that cares asks Available
    // first.
    void Press(const std::string& id) const { Entry<ZELK_FeatureLabAction>(id).invoke(ctx); }
    std::string Text(const std::string& id) const {  // of a readout, or an action's status
        if (const auto* action = Entry(id).As<ZELK_FeatureLabAction>()) return action->status(ctx);
        return Entry<ZELK_FeatureLabReadout>(id).read(ctx);
    }
    bool Available(const std::string& id) const { return Entry(id).IsAvailable(ctx); }

    // Leaves the throttle down afterwards, so the car goes on accelerating if more frames are run.
    float TimeTo(float speed) {  // s to so many km/h
        driver.inputs->throttleInput = 1;
        return RunUntil([&] { return driver.Speed() >= speed; });
    }

    // The order of these members matters, as they are initialised in it: the lab and the services
    // come first, then the driver, whose template is looked up among the demo vehicles, and then
    // the reference into the driver.
    ZELK_FeatureLab& lab = AddLab();
    TestDriver driver;
    ZELK_CarController& car = driver.car;
    ZELK_FeatureLabContext ctx;

private:
    // Static because it runs while the object is still being built. The services are added before
    // the lab, which can then find them when it starts.
    static ZELK_FeatureLab& AddLab() {
        engine::SceneObject& scene = engine::World::Create("Scene");
        content::SceneKit::AddServices(scene);
        return scene.AddChild("Lab").Add<ZELK_FeatureLab>();
    }
};
