/*
 * Checks a registry that ties a name and a type to a fill function and builds the object when it
 * is first loaded. Each test registers Presets through Assets::Add, then compares the shared
 * pointers that Assets::Load returns. The later tests cover fill functions that load each other or
 * throw, and copies that must not write back into the shared original.
 */
#include <gtest/gtest.h>

#include <stdexcept>

#include "engine/core/Assets.h"
#include "engine/math/Curve.h"

using namespace engine;

namespace {

struct Preset {
    Curve friction = Curve::Line(0, 1, 100, 0.2f);
    std::shared_ptr<Preset> partner;
};

}

TEST(Assets, AreMadeOnceOnFirstRequest) {
    int fills = 0;
    Assets::Add<Preset>("Road", [&](Preset&) { ++fills; });
    EXPECT_EQ(fills, 0);
    const auto road = Assets::Load<Preset>("Road");
    EXPECT_EQ(Assets::Load<Preset>("Road"), road);
    EXPECT_EQ(fills, 1);
    // The type is part of the lookup, so a known name with another type gives null, like an
    // unknown name.
    EXPECT_FALSE(Assets::Load<Curve>("Road"));
    EXPECT_FALSE(Assets::Load<Preset>("Roads"));

    Assets::Add<Preset>("Road", [](Preset&) {});
    // road still holds the first preset, so the new one cannot reuse its address and the
    // comparison is reliable.
    EXPECT_NE(Assets::Load<Preset>("Road"), road);
}

TEST(Assets, MayLoadEachOther) {
    Assets::Add<Preset>("A", [](Preset& a) { a.partner = Assets::Load<Preset>("B"); });
    Assets::Add<Preset>("B", [](Preset& b) { b.partner = Assets::Load<Preset>("A"); });
    const auto a = Assets::Load<Preset>("A");
    ASSERT_TRUE(a->partner);
    // Filling A loads B, which loads A again: that inner load must return the object still being
    // filled, not start over.
    EXPECT_EQ(a->partner->partner, a);
    // The two presets own each other, so without this cut their reference counts could never reach
    // zero.
    a->partner->partner = nullptr;
}

TEST(Assets, AreNotFoundHalfFilled) {
    bool broken = true;
    Assets::Add<Preset>("Moody", [&](Preset&) {
        if (broken) throw std::runtime_error("not today");
    });
    EXPECT_THROW(Assets::Load<Preset>("Moody"), std::runtime_error);
    broken = false;
    // The failed fill left nothing behind, so this load runs the function again.
    EXPECT_TRUE(Assets::Load<Preset>("Moody"));
}

TEST(Assets, StayUntouchedByTheirRunTimeCopy) {
    Assets::Add<Preset>("Ice", [](Preset&) {});
    const auto original = Assets::Load<Preset>("Ice");
    const auto copy = std::make_shared<Preset>(*original);
    // Taken before the assignment below, to show that it writes into the same curve and leaves
    // this reference valid.
    Curve& held = copy->friction;

    held.keys[0].y = 9;
    EXPECT_EQ(original->friction.At(0), 1);
    *copy = *original;
    EXPECT_EQ(held.At(0), 1);
}
