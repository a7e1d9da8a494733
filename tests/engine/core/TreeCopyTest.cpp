/*
 * Checks what a copied tree shares with its source and what it gets for itself. BuildCar wires a
 * template with many kinds of links, and World::Instantiate must turn those that point inside the
 * tree towards the copy while leaving outside ones alone. Further tests cover flags and hooks,
 * copies of templates, stray component copies and a copy that throws halfway.
 */
#include <gtest/gtest.h>

#include "engine/core/Shared.h"
#include "engine/core/Transient.h"
#include "engine/core/WiredEvent.h"
#include "tests/engine/core/Trace.h"

using namespace engine;

namespace {

// As second base of Clutch it usually lies at another address than the component, so a copied
// reference to it must be adjusted and not just replaced by the new component's address.
struct Winch {
    virtual ~Winch() = default;
    float pull = 0;
};

struct Inputs {
    float throttle = 0;
};

class Clutch : public Component, public Winch {
public:
    Shared<Inputs> inputs;
    float received = 0;
    void Receive(float torque) { received += torque; }
    void Reset() { received = 0; }
};

// Holds one field for each sort of link, so a kind that is not carried over shows up in a check of
// its own.
class Engine : public Component {
public:
    Ref<Clutch> clutch;
    Ref<Winch> winch;
    std::vector<Ref<SceneObject>> parts;
    Ref<SceneObject> ground;
    Shared<Inputs> inputs;
    Transient<int> handle;
    WiredEvent<float> output;
    WiredEvent<float> named;
    std::function<void()> closure;

    void Attach(Clutch* other) { clutch = other; }
};

// Returns the engine of a template, which the caller has to destroy. The ground stays outside the
// copied tree.
Engine& BuildCar(SceneObject& ground) {
    SceneObject& car = World::CreateTemplate("Car");
    auto& engine = car.Add<Engine>();
    SceneObject& modules = car.AddChild("Modules");
    auto& clutch = modules.Add<Clutch>();
    engine.clutch = &clutch;
    engine.winch = &clutch;
    engine.parts = {&car, &modules};
    engine.ground = &ground;
    // Both components now hold the same Inputs; a copied car needs one of its own, again shared by
    // its two components.
    engine.inputs = clutch.inputs;
    *engine.handle = 7;
    engine.output.Wire(clutch, &Clutch::Receive);
    // The clutch is fixed here as the argument, so the number given to Raise is not what Attach
    // receives.
    engine.named.Wire(engine, &Engine::Attach, &clutch);
    // The reference is hidden inside a closure, yet it must lead to the copy's clutch as well.
    engine.closure = [clutch = Ref<Clutch>(&clutch)] { clutch->Receive(100); };
    return engine;
}

}

TEST(Copies, KeepAllReferencesInsideEachCar) {
    TestRun run;
    SceneObject& ground = World::Create("Ground");
    Engine& original = BuildCar(ground);
    original.Host().layer = 7;
    const Quaternion turned{0, 0, 1, 0};
    Engine& first = World::Instantiate(original, {1, 2, 3}, turned);
    // Made from a copy and not from the template, so the links must survive a second round too.
    Engine& second = World::Instantiate(first);

    EXPECT_EQ(first.Host().name, "Car(Clone)");
    EXPECT_EQ(first.Host().Position(), (Vector3{1, 2, 3}));
    EXPECT_EQ(first.Host().Rotation(), turned);
    EXPECT_EQ(first.Host().layer, 7);
    for (Engine* car : {&first, &second}) {
        auto* const clutch = car->Host().FindBelow<Clutch>();
        EXPECT_NE(clutch, original.clutch);
        EXPECT_EQ(car->clutch, clutch);
        EXPECT_EQ(car->winch, static_cast<Winch*>(clutch));
        EXPECT_EQ(car->parts[1], &clutch->Host());
        EXPECT_EQ(car->ground, &ground);
        EXPECT_EQ(car->inputs, clutch->inputs);
        // The 7 set in the template is not taken over; a Transient starts afresh.
        EXPECT_EQ(*car->handle, 0);

        car->output.Raise(5);
        car->closure();
        // 5 come from the event and 100 from the closure. The original's clutch is still at 0 at
        // the end, so nothing went astray.
        EXPECT_EQ(clutch->received, 105);
        EXPECT_TRUE(car->output.Wired(*clutch, &Clutch::Receive));
        // Cleared first, so that only the wired argument can bring it back, and it must be this
        // car's own clutch.
        car->clutch = nullptr;
        car->named.Raise(0);
        EXPECT_EQ(car->clutch, clutch);
    }
    first.inputs->throttle = 1;
    EXPECT_EQ(second.inputs->throttle, 0);
    EXPECT_EQ(original.clutch->received, 0);
    World::DestroyNow(&original.Host());
}

TEST(Copies, TakeOverFlagsButNoHistory) {
    TestRun run;
    SceneObject& live = World::Create("Wheel");
    live.Add<Traced<>>();
    live.Add<Traced<1>>().SetEnabled(false);
    live.AddChild("Spare").SetActive(false);
    live.FindChild("Spare")->Add<Traced<2>>();
    run.Frames();
    TakeTrace();

    SceneObject& copy = World::Instantiate(live);
    // Both components are created, but only one is enabled, as the other was copied switched off.
    // The inactive Spare stays silent until it is activated.
    EXPECT_EQ(TakeTrace(), (Lines{"Wheel(Clone) create", "Wheel(Clone) create", "Wheel(Clone) enable"}));
    copy.FindChild("Spare")->SetActive(true);
    EXPECT_EQ(TakeTrace(), (Lines{"Spare create", "Spare enable"}));
}

TEST(Copies, OfATemplateIntoATemplateStayAsleep) {
    TestRun run;
    SceneObject& source = World::CreateTemplate("Lamp");
    source.Add<Traced<>>();
    source.SetLocalPosition({0, 1, 0});
    SceneObject& holder = World::CreateTemplate("Holder");
    holder.SetLocalPosition({5, 0, 0});
    SceneObject& copy = World::Instantiate(source, &holder);
    run.Frames();
    EXPECT_EQ(TakeTrace(), Lines{});
    EXPECT_FALSE(copy.InScene());
    // Being asleep as a template is not the same as being switched off: the copy counts as active
    // and still gets no hooks.
    EXPECT_TRUE(copy.ActiveInTree());
    EXPECT_EQ(copy.Position(), (Vector3{5, 1, 0}));
    World::DestroyNow(&source);
    World::DestroyNow(&holder);
}

TEST(Copies, StrayOnesThrowAtOnce) {
    TestRun run;
    SceneObject& object = World::Create("Lamp");
    // Add itself succeeds and only the copy into a local variable throws, so the Lamp keeps the
    // Clutch that is fetched below.
    EXPECT_THROW(auto stray = object.Add<Clutch>(), std::logic_error);
    EXPECT_THROW(Clutch{}, std::logic_error);

    // The copy of a component's fields leaves its host and flags alone.
    SceneObject& other = World::Create("Other");
    auto& from = *object.Get<Clutch>();
    auto& to = other.Add<Clutch>();
    from.received = 3;
    from.SetEnabled(false);
    to = from;
    EXPECT_EQ(to.received, 3);
    EXPECT_EQ(&to.Host(), &other);
    EXPECT_TRUE(to.Enabled());
}

// A copy constructor that fails leaves nothing behind.
TEST(Copies, ThatFailLeaveTheWorldAsItWas) {
    struct Fragile : Component {
        Fragile() = default;
        // The body throws when the base and memory are already built, so both have to be cleaned
        // up again.
        Fragile(const Fragile& other) : Component(other) { throw std::runtime_error("broken"); }
        std::vector<int> memory = std::vector<int>(10);
    };
    TestRun run;
    SceneObject& box = World::Create("Box");
    box.Add<Clutch>();
    box.AddChild("Vase").Add<Fragile>();
    // Stands after the failing object, with another Clutch before it, so the copy breaks off in
    // the middle of the tree.
    box.AddChild("Lid").Add<Clutch>();
    EXPECT_THROW(World::Instantiate(box), std::runtime_error);
    EXPECT_EQ(World::FindObject("Box(Clone)"), nullptr);

    // Without the failing part the same tree can be copied, so the failure has not damaged the
    // source.
    World::DestroyNow(box.FindChild("Vase"));
    EXPECT_NE(World::Instantiate(box).FindChild("Lid"), nullptr);
}
