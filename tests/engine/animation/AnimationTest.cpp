/*
 * Checks what moves objects without physics: clips sampled by hand, a player that runs them by the
 * clock, and a constraint that ties one object to another. The figure's clip turns, moves and
 * scales at once, so the position of its hand shows whether all three were applied together. The
 * constraint tests run whole frames, as following happens inside a frame and not in a call. The
 * last one adds the physics steps, to show that the visible place of an object and that of its
 * body can differ.
 */
#include <gtest/gtest.h>

#include "engine/animation/AnimationClip.h"
#include "engine/animation/AnimationPlayer.h"
#include "engine/animation/ParentConstraint.h"
#include "engine/core/Allocations.h"
#include "engine/core/Application.h"
#include "engine/core/Time.h"
#include "engine/core/World.h"
#include "engine/math/Rotation.h"
#include "engine/physics/Physics.h"
#include "engine/physics/RigidBody.h"

using namespace engine;

namespace {

// Compares by distance, so the tolerance holds for the whole vector and not for each axis.
void ExpectNear(Vector3 expected, Vector3 actual, float tolerance = 1e-4f) {
    EXPECT_LE(glm::distance(expected, actual), tolerance) << "expected " << expected.x << ' ' << expected.y << ' ' << expected.z << ", got "
                                                          << actual.x << ' ' << actual.y << ' ' << actual.z;
}

// A figure whose arm turns by a quarter in a second, while it grows by a number of its own.
class Figure : public testing::Test {
protected:
    Figure() {
        // Paths start below the sampled object, and the empty path means the object itself.
        clip->AddRotation("Body/Arm", {{0, {}}, {1, TurnAbout(kUp, 90)}});
        clip->AddPosition("", {{0, {0, 0, 0}}, {1, {0, 2, 0}}});
        clip->AddNumber("", {{0, 1}, {1, 3}}, [](SceneObject& node, float value) { node.SetLocalScale(Vector3(value)); });
        clip->AddPosition("Tail", {{0, {9, 9, 9}}});  // that it does not have
        // One unit away from the arm's pivot, so that turning the arm and scaling the figure both
        // move the hand.
        hand.SetLocalPosition({0, 0, 1});
        // The clip does not mention the leg, so its place must come through every sample
        // unchanged.
        leg.SetLocalPosition({5, 6, 7});
    }

    // Stands before the objects, because members are built in order and destroyed in reverse: the
    // application outlives the use of them.
    Application application{{.simulatedClock = true}};
    std::shared_ptr<AnimationClip> clip = std::make_shared<AnimationClip>();
    SceneObject& figure = World::Create("Figure");
    SceneObject& body = figure.AddChild("Body");
    SceneObject& arm = body.AddChild("Arm");
    SceneObject& leg = body.AddChild("Leg");
    SceneObject& hand = arm.AddChild("Hand");
};

}

TEST_F(Figure, IsPosedInsideTheCall) {
    // Sampling needs neither a frame nor an active figure.
    figure.SetActive(false);
    EXPECT_EQ(clip->Length(), 1);
    clip->Sample(figure, 0.5f);
    EXPECT_NEAR(AngleBetween(Quaternion(), arm.LocalRotation()), 45, 0.01f);
    // Half way the arm has turned by 45 degrees, the scale is 2 and the figure stands at height 1.
    // The hand, one unit ahead, lands at 2 * sin 45 = 1.414 on both level axes.
    ExpectNear(Vector3(std::sqrt(2.0f), 1, std::sqrt(2.0f)), hand.Position());
    EXPECT_EQ(leg.LocalPosition(), Vector3(5, 6, 7));

    // Past the last key the last pose stays: scale 3, a quarter turn and height 2.
    for (const float time : {1.0f, 7.0f}) {
        clip->Sample(figure, time);
        ExpectNear({3, 2, 0}, hand.Position());
    }
    const std::int64_t before = Allocations::ThisThread();
    // Before the first key the first pose holds. The clip was sampled on this figure before, so
    // this call has nothing left to allocate.
    clip->Sample(figure, -1);
    EXPECT_EQ(Allocations::ThisThread(), before);
    ExpectNear({0, 0, 1}, hand.Position());
}

TEST_F(Figure, PlaysOnceOrForEver) {
    auto& player = figure.Add<AnimationPlayer>();
    player.clip = clip;
    Time::frameLength = 0.25f;
    const auto heightAfter = [&](int frames) {
        for (int i = 0; i < frames; ++i) application.RunFrame();
        return figure.Position().y;
    };
    // Height is twice the clip's time. The first frame shows the start, so three frames reach 0.5
    // seconds and height 1.
    EXPECT_FLOAT_EQ(heightAfter(3), 1);
    // Without a loop the end pose is kept, however many frames follow.
    EXPECT_FLOAT_EQ(heightAfter(9), 2);

    player.loop = true;
    player.PlayFromStart();
    // Six steps of 0.25 make 1.5 seconds, which wraps to 0.5.
    EXPECT_FLOAT_EQ(heightAfter(7), 1);

    Time::scale = 0;
    const float frozen = heightAfter(2);
    EXPECT_EQ(heightAfter(2), frozen);
    // Two frames are half a round of the loop, so the figure cannot come back to the same height
    // by chance.
    player.unscaledTime = true;
    EXPECT_NE(heightAfter(2), frozen);
}

TEST(ParentConstraint, FollowsItsSourceWithOffsets) {
    Application application{{.simulatedClock = true}};
    SceneObject& source = World::Create("Source");
    SceneObject& follower = World::Create("Follower");
    auto& constraint = follower.Add<ParentConstraint>();
    application.RunFrame();  // without a source: nothing

    constraint.source = &source;
    // Offsets are in the frame of the source: its quarter turn carries one unit ahead to one unit
    // to the right, and the 30 degrees are applied inside that turn.
    constraint.positionOffset = {0, 0, 1};
    constraint.rotationOffset = {0, 0, 30};
    source.SetRotation(TurnAbout(kUp, 90));
    application.RunFrame();
    ExpectNear({1, 0, 0}, follower.Position());
    EXPECT_NEAR(AngleBetween(follower.Rotation(), FromEuler({0, 90, 30})), 0, 0.2f);

    // The constraint still refers to the destroyed source. It must notice this and leave the
    // follower where it is put.
    World::DestroyNow(&source);
    follower.SetPosition({4, 5, 6});
    application.RunFrame();
    EXPECT_EQ(follower.Position(), Vector3(4, 5, 6));
}

TEST(ParentConstraint, MovesOnlyItsAxes) {
    Application application{{.simulatedClock = true}};
    SceneObject& source = World::Create("Source");
    SceneObject& parent = World::Create("Parent");
    SceneObject& follower = parent.AddChild("Follower");
    parent.SetRotation(TurnAbout(kForward, 90));  // its y axis points to the left
    follower.SetLocalPosition({1, 2, 3});
    source.SetPosition({-7, 8, 9});

    auto& constraint = follower.Add<ParentConstraint>();
    constraint.source = &source;
    // Axes are those of the parent. Its y axis is the world's negative x, so the source at x = -7
    // has the local height 7, while the follower's own 1 and 3 remain.
    constraint.positionAxes = {false, true, false};
    constraint.rotationAxes = Axes(false);
    application.RunFrame();
    ExpectNear({1, 7, 3}, follower.LocalPosition());
    EXPECT_NEAR(AngleBetween(follower.LocalRotation(), Quaternion()), 0, 0.1f);
}

// A body panel leans with the visible car, while its body stays where the physics has it.
TEST(ParentConstraint, ShowsABodyElsewhereWithoutMovingIt) {
    Application application{
        {.simulatedClock = true, .beginStep = Physics::BeginStep, .simulate = Physics::Simulate, .showFrame = Physics::ShowFrame}};
    SceneObject& tiltRoot = World::Create("Tilt root");
    tiltRoot.SetRotation(TurnAbout(kForward, 5));
    SceneObject& panel = World::Create("Panel");
    panel.SetPosition({0, 1, 0});
    auto& rigid = panel.Add<RigidBody>();
    // Nothing pulls at the body, so any change of its position would come from the constraint.
    rigid.useGravity = false;
    auto& constraint = panel.Add<ParentConstraint>();
    constraint.source = &tiltRoot;
    constraint.positionOffset = {0, 1, 0};

    for (int i = 0; i < 100; ++i) application.RunFrame();
    ExpectNear(tiltRoot.Up(), panel.Position());
    // Compared exactly after 100 frames: if the shown place were ever written back into the body,
    // the lean would get into it.
    EXPECT_EQ(rigid.Position(), Vector3(0, 1, 0));

    // With the constraint off, the next frame shows the panel at its body's place again.
    constraint.SetEnabled(false);
    application.RunFrame();
    EXPECT_EQ(panel.Position(), Vector3(0, 1, 0));
}
