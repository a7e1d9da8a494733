/*
 * Exercises the scene tree from outside: searches for components and objects, sibling order,
 * activity, poses, move flags and references to objects that are gone. Each test makes a TestRun
 * first and builds its tree through World and SceneObject while that application lives. The order
 * of hooks is read from the shared trace that Traced components write, and poses go through
 * ExpectNear where rotation brings rounding.
 */
#include <gtest/gtest.h>

#include <unordered_map>

#include "engine/core/Allocations.h"
#include "engine/math/Rotation.h"
#include "tests/engine/core/Trace.h"

using namespace engine;

namespace {

// Has no tie to Component, so a search for Named must find its matches through the second base
// class of Wheel.
struct Named {
    virtual ~Named() = default;
};
class Wheel : public Component, public Named {};
class RearWheel : public Wheel {};
class Trailer : public Component {};

// The tolerance is an absolute distance, so it suits the small coordinates used here. A failure
// prints only a, the computed side.
void ExpectNear(Vector3 a, Vector3 b) { EXPECT_LT(glm::length(a - b), 1e-5f) << a.x << " " << a.y << " " << a.z; }

}

TEST(SceneObject, FindsComponentsInTreeOrder) {
    TestRun run;
    SceneObject& car = World::Create("Car");
    SceneObject& front = car.AddChild("Front");
    SceneObject& hidden = front.AddChild("Hidden");
    SceneObject& rear = car.AddChild("Rear");
    auto& a = front.Add<Wheel>();
    auto& b = hidden.Add<RearWheel>();
    auto& c = rear.Add<RearWheel>();
    // Two different switches: an inactive object is passed over by a plain search, while a
    // disabled component on an active object is still found. That leaves a and c, and b drops out.
    hidden.SetActive(false);
    c.SetEnabled(false);

    std::vector<Named*> found;
    car.Each<Named>([&](Named& wheel) { found.push_back(&wheel); });
    EXPECT_EQ(found, (std::vector<Named*>{&a, &c}));
    EXPECT_EQ(car.FindBelow<RearWheel>(), &c);
    // With inactive objects included, the depth-first order reaches Hidden below Front before it
    // reaches Rear, so b comes ahead of c.
    EXPECT_EQ(car.FindBelow<RearWheel>(Inactive::Include), &b);
    EXPECT_EQ(car.FindInChildren<RearWheel>(), &c);
    // The upward search begins at the object itself and answers although that object is inactive.
    EXPECT_EQ(hidden.FindAbove<Wheel>(), &b);
    // Get looks at the object's own components only; the wheels all sit on children.
    EXPECT_EQ(car.Get<Named>(), nullptr);
    EXPECT_EQ(World::Find<Trailer>(), nullptr);

    // The visitor may change the tree: what it destroys is left out, what it adds waits for the next visit.
    int visited = 0;
    // Of the wheels only a and c are active. The visit to a destroys c and adds a new one, so the
    // count stays at 1. A second call would also use rear after its destruction.
    World::Each<Wheel>([&](Wheel&) {
        ++visited;
        World::DestroyNow(&rear);
        car.AddChild("New").Add<Wheel>();
    });
    EXPECT_EQ(visited, 1);

    // Neither a full visit nor a search without result may allocate on this thread, so both can
    // run in each frame.
    const auto before = Allocations::ThisThread();
    car.Each<Named>([&](Named&) { ++visited; });
    EXPECT_EQ(car.FindBelow<Trailer>(), nullptr);
    EXPECT_EQ(Allocations::ThisThread(), before);
}

// Those who keep what they found rely on it.
TEST(SceneObject, TellsWhenASearchMayFindSomethingElse) {
    TestRun run;
    SceneObject& car = World::Create("Car");
    SceneObject& part = World::Create("Part");
    Wheel* wheel = nullptr;
    // The changes depend on this order: the first sets wheel, which the last destroys, and
    // switching on needs the switching off before it.
    const std::pair<const char*, std::function<void()>> changes[] = {
        {"added", [&] { wheel = &part.Add<Wheel>(); }},      {"moved", [&] { part.SetParent(&car); }},
        {"switched off", [&] { part.SetActive(false); }},    {"switched on", [&] { part.SetActive(true); }},
        {"copied", [&] { World::Instantiate(part, &car); }}, {"destroyed", [&] { World::DestroyNow(wheel); }},
    };
    for (const auto& [name, change] : changes) {
        // The number has to grow on switching off and destroying too, not just on additions.
        // Comparing it with a remembered value then tells whether a kept result is stale.
        const auto before = World::Additions();
        change();
        EXPECT_GT(World::Additions(), before) << name;
    }
}

TEST(SceneObject, IsFoundByNameAndPath) {
    TestRun run;
    SceneObject& lamp = World::Create("Car").AddChild("Track").AddChild("Lamp");
    EXPECT_EQ(lamp.Path(), "/Car/Track/Lamp");
    // A bare name, a full path and a path without its leading slash all lead to the same object.
    for (const char* name : {"Lamp", "/Car/Track/Lamp", "Car/Track/Lamp"}) EXPECT_EQ(World::FindObject(name), &lamp) << name;
    // The path starts below the object asked, so the root's own name is not part of it.
    EXPECT_EQ(lamp.Root().FindChild("Track/Lamp"), &lamp);
    lamp.SetActive(false);
    // The search through the world skips inactive objects, whereas FindChild on the parent still
    // returns them.
    EXPECT_EQ(World::FindObject("Lamp"), nullptr);
    EXPECT_EQ(lamp.Parent()->FindChild("Lamp"), &lamp);
}

TEST(SceneObject, KeepsItsOrderAmongSiblings) {
    TestRun run;
    SceneObject& list = World::Create("List");
    SceneObject& a = list.AddChild("a");
    SceneObject& b = list.AddChild("b");
    SceneObject& c = list.AddChild("c");
    // Moving c to the front shifts the others back without changing their order: a, b, c becomes
    // c, a, b.
    c.SetSiblingIndex(0);
    EXPECT_EQ(std::vector(list.Children().begin(), list.Children().end()), (std::vector<SceneObject*>{&c, &a, &b}));
    // An index past the end is cut to the last place, here 2 among three children.
    a.SetSiblingIndex(99);
    EXPECT_EQ(a.SiblingIndex(), 2);
    // b is a child of list, so this parent would close a circle in the tree.
    EXPECT_THROW(list.SetParent(&b), std::invalid_argument);
}

TEST(SceneObject, SwitchesWithItsNewParent) {
    TestRun run;
    SceneObject& off = World::Create("Off");
    off.SetActive(false);
    SceneObject& part = World::Create("Part");
    part.Add<Traced<>>();
    // Going below an inactive parent disables the component, and leaving it enables it again. The
    // create hook does not run a second time.
    part.SetParent(&off);
    part.SetParent(nullptr);
    EXPECT_EQ(TakeTrace(), (Lines{"Part create", "Part enable", "Part disable", "Part enable"}));
}

TEST(SceneObject, ConvertsBetweenItsOwnFrameAndTheWorld) {
    TestRun run;
    SceneObject& car = World::Create("Car");
    car.SetPosition({10, 0, 0});
    car.SetRotation(FromEuler({0, 90, 0}));
    SceneObject& mirrored = car.AddChild("Mirrored");
    mirrored.SetLocalPosition({0, 0, 2});
    mirrored.SetLocalScale({-1, 2, 1});
    SceneObject& wheel = mirrored.AddChild("Wheel");
    wheel.SetLocalRotation(FromEuler({0, 0, 90}));

    // The quarter turn about y carries local z onto world x, so (0, 0, 2) becomes (2, 0, 0) and is
    // added to 10.
    ExpectNear(mirrored.Position(), {12, 0, 0});
    // The wheel is turned about z, so its x axis lies along the parent's y, scaled by 2, and its y
    // axis along the parent's mirrored x.
    ExpectNear(wheel.WorldScale(), {2, -1, 1});
    // The point is scaled to (-1, 2, 1), shifted to (-1, 2, 3), turned to (3, 2, 1) and moved by
    // 10. A vector leaves out both shifts, and a direction leaves out the scale as well.
    ExpectNear(mirrored.PointToWorld({1, 1, 1}), {13, 2, 1});
    ExpectNear(mirrored.VectorToWorld({1, 1, 1}), {1, 2, 1});
    ExpectNear(mirrored.DirectionToWorld({1, 1, 1}), {1, 1, -1});
    for (const SceneObject* object : {&car, &mirrored, &wheel}) {
        const Vector3 point{1, 2, 3};
        ExpectNear(object->PointToLocal(object->PointToWorld(point)), point);
        ExpectNear(object->VectorToLocal(object->VectorToWorld(point)), point);
        ExpectNear(object->DirectionToLocal(object->DirectionToWorld(point)), point);
        ExpectNear(Vector3{object->LocalToWorld() * Vector4{point, 1}}, object->PointToWorld(point));
        ExpectNear(Vector3{object->WorldToLocal() * Vector4{point, 1}}, object->PointToLocal(point));
    }

    SceneObject& free = World::Create("Free");
    free.SetPosition({1, 2, 3});
    // Without a second argument the world pose is kept. Keep::LocalPose instead keeps the local
    // numbers, which then count as world coordinates.
    free.SetParent(&mirrored);
    ExpectNear(free.Position(), {1, 2, 3});
    free.SetParent(nullptr, Keep::LocalPose);
    ExpectNear(free.Position(), mirrored.PointToLocal({1, 2, 3}));
}

TEST(SceneObject, KeepsLocalPoseAndScaleBitForBitWhileItsRootTurns) {
    TestRun run;
    SceneObject& car = World::Create("Car");
    SceneObject& wheel = car.AddChild("Axle").AddChild("Wheel");
    const Vector3 position{0.7f, 0.3f, 1.1f};
    wheel.SetLocalPosition(position);
    // The comparisons are exact on purpose: a local pose derived from the world pose on each turn
    // would gather rounding errors over the 1000 rounds.
    for (int i = 0; i < 1000; ++i) {
        car.SetRotation(FromEuler({i * 0.37f, i * 1.7f, i * 0.11f}));
        ASSERT_EQ(wheel.LocalPosition(), position);
        ASSERT_EQ(wheel.WorldScale(), Vector3{1});
    }
}

TEST(SceneObject, TellsMovesFromShownPoses) {
    TestRun run;
    SceneObject& car = World::Create("Car");
    SceneObject& collider = car.AddChild("Collider");
    // A new object counts as moved until someone asks, and asking clears the flag.
    EXPECT_TRUE(collider.TakeMoved());
    EXPECT_FALSE(collider.TakeMoved());
    // ShowAt changes the pose that is read, also for children, but does not count as a move.
    car.ShowAt({1, 0, 0}, {});
    ExpectNear(collider.Position(), {1, 0, 0});
    EXPECT_FALSE(collider.TakeMoved());
    car.SetPosition({2, 0, 0});
    // A move of the parent marks the child, and taking the child's flag leaves the parent's
    // standing.
    EXPECT_TRUE(collider.TakeMoved());
    EXPECT_TRUE(car.TakeMoved());
}

TEST(Ref, ReadsAsAbsentOnceItsObjectIsGone) {
    TestRun run;
    std::unordered_map<Ref<SceneObject>, int> distances;
    for (int i = 0; i < 10; ++i) distances[&World::Create("Car")] = i;
    World::Destroy(World::FindObject("Car"));
    run.Frames(2);
    // The new object may get the memory of the destroyed one; the old key must not come back to
    // life through it.
    World::Create("At the same place");
    EXPECT_EQ(std::ranges::count_if(distances, [](const auto& entry) { return bool(entry.first); }), 9);
    // The hash of a dead reference must remain the one it was stored under, or rehashing and
    // erasing would look in the wrong bucket.
    distances.rehash(1000);
    std::erase_if(distances, [](const auto& entry) { return !entry.first; });
    EXPECT_EQ(distances.size(), 9u);

    const Ref<Wheel> none;
    try {
        // There is no object to name here, so the message has to give the type.
        none->Enabled();
        FAIL();
    } catch (const MissingObject& error) {
        EXPECT_NE(std::string(error.what()).find("Wheel"), std::string::npos);
    }
}
