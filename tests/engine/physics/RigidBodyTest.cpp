/*
 * Drives rigid bodies through a physics loop and compares what they do with figures derived from
 * mass, force, damping and friction, and checks sleeping, joints, parenting and interpolation as
 * well. A test sets up a PhysicsLoop, places bodies and colliders, writes forces, velocities or
 * positions, advances with Steps, then reads the body or its host object back. Motion captures a
 * body's state so that a run can be replayed or compared bit by bit. The expected numbers rest on
 * a physics step of 0.02 s, so another step length means working them out again.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <cstring>
#include <random>

#include "engine/core/Log.h"
#include "engine/math/Rotation.h"
#include "engine/math/Scalar.h"
#include "engine/physics/CapsuleCollider.h"
#include "engine/physics/Joint.h"
#include "engine/physics/MeshCollider.h"
#include "engine/physics/SphereCollider.h"
#include "engine/render/Mesh.h"
#include "tests/engine/physics/PhysicsLoop.h"

using namespace engine;

namespace {

// Consists of floats alone, which is what lets the tests compare snapshots with memcmp. A member
// that brings padding would make that comparison read indeterminate bytes.
struct Motion {
    Vector3 position;
    Quaternion rotation;
    Vector3 velocity, turn;

    static Motion Of(const RigidBody& body) { return {body.Position(), body.Rotation(), body.Velocity(), body.AngularVelocity()}; }
    // Restores motion only. Pending forces are not part of a snapshot, so a caller that replays a
    // step has to push the body again.
    void PutBack(RigidBody& body) const {
        body.SetPosition(position);
        body.SetRotation(rotation);
        body.SetVelocity(velocity);
        body.SetAngularVelocity(turn);
    }
};

// Lays (cells + 1) squared corners row by row, so the corner at (x, z) has index z * (cells + 1) +
// x. The sheet starts at the origin and reaches cells * cell along positive x and z; bodies have
// to be placed over that quadrant to land on it.
std::shared_ptr<Mesh> FlatGround(int cells, float cell) {
    auto mesh = std::make_shared<Mesh>();
    std::vector<Vector3> corners;
    std::vector<std::uint32_t> indices;
    for (int z = 0; z <= cells; ++z)
        for (int x = 0; x <= cells; ++x) corners.push_back(Vector3(x, 0, z) * cell);
    for (int z = 0; z < cells; ++z)
        for (int x = 0; x < cells; ++x) {
            // With a single cell, a, b, c, d are 0, 1, 2, 3 and the triangles are 0 2 3 and 0 3 1.
            // Both wind so that their normal points up; swapping two indices would turn that face
            // downwards.
            const std::uint32_t a = z * (cells + 1) + x, b = a + 1, c = a + cells + 1, d = c + 1;
            indices.insert(indices.end(), {a, c, d, a, d, b});
        }
    mesh->SetPositions(corners);
    mesh->SetTriangles(indices);
    return mesh;
}

}

TEST(Bodies, WrittenValuesKeepTheirBits) {
    PhysicsLoop loop;
    RigidBody& body = AddBody("Body", {}, {2, 1, 4}, 1300);
    // A negated quaternion describes the same rotation as the positive one, so only a comparison
    // of bits notices when its sign gets changed on the way.
    const Motion written{{130.1234f, 4.4321f, -77.7f}, -FromEuler({10, 200, 30}), {1.1f, 2.2f, 3.3f}, {0.1f, -0.2f, 0.3f}};
    written.PutBack(body);
    body.AddForce({1000, 2000, 3000});
    body.AddForceAt({10, 0, 0}, body.WorldCenterOfMass() + kUp, ForceKind::Impulse);
    const Motion read = Motion::Of(body);
    EXPECT_EQ(std::memcmp(&written, &read, sizeof written), 0);
    EXPECT_EQ(body.Host().Position(), written.position);
    // The impulse of 10 counts as 10 / 0.02 = 500 N over one step, which raises x from 1000 to
    // 1500. The torque it causes by acting above the centre of mass is not part of this sum.
    EXPECT_TRUE(NearlyEqual(body.PendingForce(0.02f), {1500, 2000, 3000}));

    loop.Steps(1);
    // A product near 1, not near -1, means the sign of the quaternion survived the step as well.
    EXPECT_GT(glm::dot(body.Rotation(), written.rotation), 0.99f);
    EXPECT_EQ(body.PendingForce(0.02f), Vector3());
}

// Replays 600 recorded steps one at a time. A replayed step starts from its own recorded state, so
// errors cannot add up, and its result is held against the following entry. That is why one more
// entry is recorded after the first loop.
TEST(Bodies, PutBackItRepeatsEachStep) {
    PhysicsLoop loop;
    RigidBody& body = AddBody("Body", {130, 20, 130}, {2, 1, 4}, 1300);
    std::vector<Motion> recorded;
    const auto push = [&](int step) {
        const float phase = static_cast<float>(step) * 0.05f;
        // 12753 N is the weight of 1300 kg at 9.81 m/s2, so the upward part cancels gravity while
        // the sideways part swings the body around.
        body.AddForce(Vector3{std::sin(phase), 1, std::cos(phase)} * 12753.0f);
        body.AddTorque({0, 2000 * std::cos(phase), 300 * std::sin(phase)});
    };
    for (int step = 0; step < 600; ++step) {
        recorded.push_back(Motion::Of(body));
        push(step);
        loop.Steps(1);
    }
    recorded.push_back(Motion::Of(body));
    float worst = 0;
    for (int step = 0; step < 600; ++step) {
        recorded[step].PutBack(body);
        push(step);
        loop.Steps(1);
        worst = std::max(worst, glm::length(body.Position() - recorded[step + 1].position));
    }
    EXPECT_LT(worst, 1e-4f);
}

// Builds the same scene twice, each time in a PhysicsLoop of its own, and demands identical bits
// after 1000 steps. Stacked crates and a jointed chain bring contacts and joints into play, where
// a change in solving order would show.
TEST(Bodies, SameRunGivesTheSameBits) {
    const auto run = [] {
        PhysicsLoop loop;
        AddBox("Ground", {0, -0.5f, 0}, {100, 1, 100});
        std::vector<RigidBody*> bodies;
        // Centres are 1.1 apart for crates 1 high, so they start with gaps of 0.1 and drop onto
        // each other. The x offset cycles through 0, 0.3 and 0.6, which makes the pile uneven.
        for (int i = 0; i < 20; ++i)
            bodies.push_back(&AddBody("Crate", {0.3f * static_cast<float>(i % 3), 0.6f + 1.1f * static_cast<float>(i), 0}, Vector3(1), 20));
        for (int i = 0; i < 8; ++i) {
            bodies.push_back(&AddBody("Link", {3, 8, static_cast<float>(i)}, {0.2f, 0.2f, 0.8f}, 5));
            if (i == 0) continue;
            Joint& joint = bodies.back()->Host().Add<Joint>();
            // Links sit 1 apart along z, so half a unit back is the midpoint to the link before.
            // The first link has no joint, which leaves the chain free to fall.
            joint.anchor = {0, 0, -0.5f};
            joint.x = joint.y = joint.z = Joint::Motion::Locked;
            joint.Connect(bodies[bodies.size() - 2]);
        }
        loop.Steps(1000);
        std::vector<Motion> poses;
        for (const RigidBody* body : bodies) poses.push_back(Motion::Of(*body));
        return poses;
    };
    const std::vector<Motion> once = run(), again = run();
    EXPECT_EQ(std::memcmp(once.data(), again.data(), once.size() * sizeof(Motion)), 0);
    // The ground's top is at 0 and the thinnest half extent is 0.1, so a centre below 0.05 would
    // mean a body has sunk in. This also keeps two equally broken runs from passing.
    for (const Motion& motion : once) EXPECT_GT(motion.position.y, 0.05f);
}

// The body exists before the loop does. Ten steps are 0.2 s, in which it falls about 0.2 m, so
// staying above 4.9 would mean it was left out.
TEST(Bodies, MadeBeforeARunTakePartInIt) {
    AddBody("Early", {0, 5, 0}, Vector3(1), 1);
    PhysicsLoop loop;
    loop.Steps(10);
    EXPECT_LT(World::FindObject("Early")->Position().y, 4.9f);
}

TEST(Bodies, SlidesOverSeamsOfFlatGround) {
    PhysicsLoop loop;
    auto& ground = World::Create("Ground").Add<MeshCollider>();
    ground.mesh = FlatGround(100, 0.7f);
    RigidBody& crate = AddBody("Crate", {10, 0.5f, 10}, Vector3(1), 20);
    // With damping off, friction alone brakes the crate, as the stopping distance below assumes.
    crate.linearDamping = crate.angularDamping = 0;
    loop.Steps(10);
    const Vector3 start = crate.Position();
    crate.SetVelocity({14, 0, 14});
    float highest = 0;
    for (int i = 0; i < 250; ++i) {
        loop.Steps(1);
        // Starting from zero, this keeps only rises above the settled height, such as a hop caused
        // by an inner edge of the mesh.
        highest = std::max(highest, crate.Position().y - start.y);
    }
    EXPECT_LT(highest, 0.01f);
    // Distance is v squared / (2 * friction * g): 392 / 11.772, about 33.3 m. At 19.8 m/s the
    // crate stops after some 3.4 s, well within the 5 s simulated and before the end of the 70 m
    // sheet.
    EXPECT_NEAR(glm::length(crate.Position() - start), 14 * 14 * 2 / (2 * 0.6f * 9.81f), 2.5f);
}

TEST(Bodies, RefusesWhatIsNotFiniteWithOneWarning) {
    // The handler is a lambda without captures, turned into a plain function pointer, so it can
    // reach only a static. The value outlives the test, hence the reset for repeated runs.
    static int warnings;
    warnings = 0;
    PhysicsLoop loop;
    Log::written.Add(+[](const std::string&, const std::string&, Log::Kind kind) { warnings += kind == Log::Kind::Warning; });
    RigidBody& body = AddBody("Body", {0, 5, 0}, Vector3(1), 20);
    const float broken = std::numeric_limits<float>::quiet_NaN();
    // Six bad writes follow, through the body, its host object and a separate collider, yet a
    // single warning is expected for all of them together.
    body.AddForce({broken, 0, 0});
    body.AddForceAt({1, 0, 0}, {0, kNoLimit, 0});
    body.SetPosition({0, broken, 0});
    body.SetVelocity({kNoLimit, 0, 0});
    body.Host().SetPosition({0, 0, broken});
    AddBox("Nowhere", {0, broken, 0}, Vector3(1));
    loop.Steps(5);
    EXPECT_EQ(warnings, 1);
    EXPECT_TRUE(Finite(body.Position()));
    // The refused velocity was along x, so x shows whether it slipped through. The host, which was
    // given a broken z, has to agree with the body again.
    EXPECT_NEAR(body.Position().x, 0, 1e-6f);
    EXPECT_EQ(body.Host().Position(), body.Position());
}

// Gives each row a cube of its own, 10 apart so that they don't touch, and checks both velocities
// after one step. Gravity is off, so what a row writes is what its expected values account for.
TEST(Bodies, MoveAsPushesDampingAndLimitsSay) {
    PhysicsLoop loop;
    constexpr float kInertia = 4 / 6.0f;  // kg m2, of a cube of 4 kg
    const struct {
        void (*act)(RigidBody& body);
        Vector3 velocity, turn;  // after one step
    } cases[] = {
        {[](RigidBody& body) {
             // 40 N / 4 kg * 0.02 s = 0.2 m/s. The acceleration row reaches the same without the
             // mass, and the impulse row gets 4 / 4 = 1 without the time.
             body.AddForce({40, 0, 0});
         },
         {0.2f, 0, 0},
         {}},
        {[](RigidBody& body) {
             body.AddForce({10, 0, 0}, ForceKind::Acceleration);
         },
         {0.2f, 0, 0},
         {}},
        {[](RigidBody& body) {
             body.AddForce({4, 0, 0}, ForceKind::Impulse);
         },
         {1, 0, 0},
         {}},
        {[](RigidBody& body) {
             body.AddTorque({0, 10, 0});
         },
         {},
         {0, 0.2f / kInertia, 0}},
        {[](RigidBody& body) {
             body.AddTorque({0, 10, 0}, ForceKind::Acceleration);
         },
         {},
         {0, 0.2f, 0}},
        {[](RigidBody& body) {
             body.AddTorque({0, 1, 0}, ForceKind::Impulse);
         },
         {},
         {0, 1 / kInertia, 0}},
        {[](RigidBody& body) {
             // Damping scales the velocity by 1 - 10 * 0.02 = 0.8, so 5 becomes 4.
             body.linearDamping = 10, body.SetVelocity({5, 0, 0});
         },
         {4, 0, 0},
         {}},
        {[](RigidBody& body) {
             // Here 1 - 60 * 0.02 is negative; the spin has to stop at zero and not reverse.
             body.angularDamping = 60, body.SetAngularVelocity({0, 5, 0});
         },
         {},
         {}},
        {[](RigidBody& body) {
             // Speed is capped at 10000, and spin at 20 in the next row.
             body.SetVelocity({0, 20000, 0});
         },
         {0, 10000, 0},
         {}},
        {[](RigidBody& body) {
             body.SetAngularVelocity({0, 30, 0});
         },
         {},
         {0, 20, 0}},
    };
    std::vector<RigidBody*> bodies;
    for (const auto& one : cases) {
        bodies.push_back(&AddBody("Cube", {10.0f * static_cast<float>(bodies.size()), 0, 0}, Vector3(1), 4));
        bodies.back()->useGravity = false;
        one.act(*bodies.back());
    }
    loop.Steps(1);
    for (std::size_t i = 0; i < bodies.size(); ++i) {
        // The tolerance grows with the expected speed, since a float near 10000 cannot hold an
        // error of 1e-4.
        EXPECT_LT(glm::distance(bodies[i]->Velocity(), cases[i].velocity), 1e-4f * (1 + glm::length(cases[i].velocity))) << i;
        EXPECT_LT(glm::distance(bodies[i]->AngularVelocity(), cases[i].turn), 1e-3f) << i;
    }
}

TEST(Bodies, ComeBackAtRestWithTheCollidersThatHangBelow) {
    PhysicsLoop loop;
    RigidBody &car = AddBody("Car", {0, 5, 0}, {2, 1, 4}, 1500), &truck = AddBody("Truck", {9, 5, 0}, {2, 1, 4}, 1500);
    auto& crate = car.Host().AddChild("Crate").Add<BoxCollider>();
    EXPECT_EQ(crate.Body(), &car);
    // The collider must follow its new parent and belong to the truck once a step has run.
    crate.Host().SetParent(&truck.Host());
    car.SetVelocity({0, 0, 9});
    loop.Steps(1);
    EXPECT_EQ(crate.Body(), &truck);

    car.Host().SetActive(false);
    // Moved while inactive, the body has to pick up the new place on activation and lose the 9 m/s
    // it had.
    car.Host().SetPosition({0, 7, 0});
    car.Host().SetActive(true);
    EXPECT_EQ(car.Position(), Vector3(0, 7, 0));
    EXPECT_EQ(car.Velocity(), Vector3());
}

// Both bodies move at the same 60 m/s. If the panel were also carried by its parent's motion, it
// would gain 1.2 m per step on the car; the distance must stay at the square root of 2.
TEST(Bodies, TakeAlongWhatHangsBelow) {
    PhysicsLoop loop;
    RigidBody& car = AddBody("Car", {0, 5, 0}, {2, 1, 4}, 1500);
    SceneObject& hood = car.Host().AddChild("Hood");
    hood.SetLocalPosition({0, 1, 1});
    RigidBody& panel = hood.Add<RigidBody>();
    for (RigidBody* body : {&car, &panel}) {
        body->useGravity = false;
        body->SetVelocity({0, 0, 60});
    }
    loop.Steps(3);
    EXPECT_NEAR(glm::length(panel.Position() - car.Position()), std::sqrt(2.0f), 1e-4f);

    car.SetPosition({0, -10000, 0});
    loop.Steps(1);
    // Floats near 10000 are about 0.001 apart, hence the wider tolerance. The jump carries the
    // panel along but must not turn into velocity.
    EXPECT_NEAR(glm::length(panel.Position() - car.Position()), std::sqrt(2.0f), 5e-3f);
    EXPECT_EQ(panel.Velocity(), Vector3(0, 0, 60));
}

// Frames of 0.005 s put four frames into one physics step, and Steps counts frames here. The host
// should advance 10 * 0.005 = 0.05 per frame instead of jumping 0.2 on every fourth.
TEST(Bodies, ShowsFramesBetweenTwoSteps) {
    PhysicsLoop loop;
    Time::frameLength = 0.005f;
    RigidBody& body = AddBody("Body", {}, Vector3(1), 1);
    body.useGravity = false;
    body.interpolated = true;
    body.SetVelocity({0, 0, 10});
    loop.Steps(40);
    float last = body.Host().Position().z;
    for (int i = 0; i < 12; ++i) {
        loop.Steps(1);
        EXPECT_NEAR(body.Host().Position().z - last, 0.05f, 2e-4f);
        last = body.Host().Position().z;
    }
    body.SetPosition({5, 0, 0});
    EXPECT_EQ(body.Host().Position(), Vector3(5, 0, 0));
    loop.Steps(1);
    // A jump must not be blended from the old place; at most one physics step of 0.2 may have
    // passed since.
    EXPECT_LT(body.Host().Position().z, 0.21f);
}

TEST(Bodies, ObjectsWrittenWhileTimeStandsStillStayThere) {
    PhysicsLoop loop;
    RigidBody& body = AddBody("Body", {0, 5, 0}, Vector3(1), 1);
    body.interpolated = true;
    loop.Steps(5);
    Time::scale = 0;
    loop.Steps(1);
    body.Host().SetPosition({3, 3, 3});
    loop.Steps(3);
    EXPECT_EQ(body.Host().Position(), Vector3(3, 3, 3));
    EXPECT_EQ(body.Position(), Vector3(3, 3, 3));
    // The scale is shared by the whole program, so it has to be put back for the tests that run
    // after this one.
    Time::scale = 1;
}

// Each shape reaches 0.5 below its centre, so one expected height serves all, on a box and on a
// mesh alike.
TEST(Bodies, OfEveryShapeRestOnTheTrueSurface) {
    for (const bool onMesh : {false, true}) {
        PhysicsLoop loop;
        if (onMesh) {
            World::Create("Ground").Add<MeshCollider>().mesh = FlatGround(20, 0.7f);
        } else {
            AddBox("Ground", {0, -0.5f, 0}, {100, 1, 100});
        }
        std::vector<RigidBody*> bodies;
        const auto add = [&](auto& collider) {
            collider.Host().SetPosition({2 + 2 * static_cast<float>(bodies.size()), 0.6f, 5});
            // The word template is required because the collider's type depends on the lambda's
            // parameter.
            bodies.push_back(&collider.Host().template Add<RigidBody>());
            bodies.back()->mass = 20;
        };
        add(World::Create("Box").Add<BoxCollider>());
        add(World::Create("Sphere").Add<SphereCollider>());
        auto& lying = World::Create("Capsule").Add<CapsuleCollider>();
        lying.axis = 0;
        add(lying);
        auto& hull = World::Create("Hull").Add<MeshCollider>();
        hull.mesh = Mesh::Cube();
        hull.convex = true;
        add(hull);
        loop.Steps(150);
        for (const RigidBody* body : bodies)
            EXPECT_NEAR(body->Position().y, 0.5f, 0.003f) << body->Host().name << (onMesh ? " on a mesh" : "");
    }
}

TEST(Bodies, KinematicOnesCarryOthers) {
    PhysicsLoop loop;
    RigidBody& lift = AddBody("Lift", {0, 0, 0}, {4, 1, 4}, 1);
    lift.kinematic = true;
    RigidBody& crate = AddBody("Crate", {0, 1, 0}, Vector3(1), 20);
    loop.Steps(150);
    for (int i = 1; i <= 100; ++i) {
        // Moving the host by 0.02 per step of 0.02 s has to yield a velocity of 1 m/s, which
        // friction passes on to the crate. After 100 steps both have gone 2 along x and 1 up.
        lift.Host().SetPosition({0.02f * static_cast<float>(i), 0.01f * static_cast<float>(i), 0});
        loop.Steps(1);
    }
    EXPECT_NEAR(lift.Velocity().x, 1, 1e-3f);
    EXPECT_NEAR(crate.Position().x, 2, 0.1f);
    EXPECT_NEAR(crate.Position().y, 2, 0.01f);
    // Writing the position through the body is a jump, so no velocity may come of it, and the
    // crate loses its support.
    lift.SetPosition({0, -10000, 0});
    loop.Steps(1);
    EXPECT_EQ(lift.Velocity(), Vector3());
    loop.Steps(20);
    EXPECT_LT(crate.Position().y, 1.9f);
}

TEST(Bodies, SleepUntilTheirSupportLeaves) {
    enum class Gone { FixedCollider, Body };
    for (const Gone gone : {Gone::FixedCollider, Gone::Body}) {
        PhysicsLoop loop;
        AddBox("Floor", {0, -1, 0}, {9, 1, 9});
        SceneObject& table = AddBox("Table", {0, 0, 0}, {4, 1, 4}).Host();
        if (gone != Gone::FixedCollider) table.Add<RigidBody>().mass = 50;
        RigidBody& crate = AddBody("Crate", {0, 1, 0}, Vector3(1), 20);
        loop.Steps(200);
        const Vector3 resting = crate.Position();
        loop.Steps(10);
        // Exact equality over ten steps holds only if the crate is truly at rest. Destroying the
        // table must then wake it, whether the table was a bare collider or a body.
        EXPECT_EQ(crate.Position(), resting);
        World::Destroy(&table);
        loop.Steps(20);
        EXPECT_LT(crate.Position().y, resting.y - 0.3f);
    }
}

TEST(Bodies, AGhostKeepsTheInertiaOfTheCollidersThatAreOff) {
    PhysicsLoop loop;
    RigidBody& body = AddBody("Ghost", {0, 1, 0}, {2, 1, 4}, 1200);
    const Vector3 inertia = body.Inertia();
    body.Host().Get<BoxCollider>()->SetEnabled(false);
    loop.Steps(1);
    EXPECT_EQ(body.Inertia(), inertia);
    // An angular impulse as large as the inertia about z, 1200 * (4 + 1) / 12 = 500, gives 1
    // rad/s, provided the disabled box still counts.
    body.AddTorque({0, 0, inertia.z}, ForceKind::Impulse);
    loop.Steps(1);
    EXPECT_NEAR(body.AngularVelocity().z, 1, 0.01f);
}

TEST(Bodies, MeasuresItsColliders) {
    PhysicsLoop loop;
    RigidBody& body = AddBody("Body", {3, 0, 0}, {2, 1, 4}, 1200);
    EXPECT_TRUE(NearlyEqual(body.CenterOfMass(), Vector3()));
    // A box has m * (h2 + d2) / 12 about x: 1200 * 17 / 12 = 1700.
    EXPECT_NEAR(body.Inertia().x, 1200 * (1 + 16) / 12.0f, 0.1f);
    EXPECT_NEAR(body.Inertia().y, 1200 * (4 + 16) / 12.0f, 0.1f);
    SceneObject& tank = body.Host().AddChild("Tank");
    tank.SetLocalPosition({0, 0, 4});
    tank.Add<BoxCollider>().size = {2, 1, 4};
    // Takes in the new collider without advancing time. Two equal boxes at z 0 and 4 put the
    // centre at 2.
    Physics::Synchronize();
    EXPECT_TRUE(NearlyEqual(body.CenterOfMass(), {0, 0, 2}));
    body.SetCenterOfMass({0, -0.5f, 0});
    EXPECT_EQ(body.Position(), Vector3(3, 0, 0));
    EXPECT_EQ(body.WorldCenterOfMass(), Vector3(3, -0.5f, 0));
}

// Most of them: a thin box that arrives fast and on its edge still may.
TEST(Bodies, TornOffPanelsLieOnAMeshInsteadOfFallingThrough) {
    constexpr int kPanels = 40;
    PhysicsLoop loop;
    // The sheet is 160 wide. Doors start at x 20 to 137 and the fastest covers about 49 along z in
    // 2 s, so none runs off the edge.
    World::Create("Ground").Add<MeshCollider>().mesh = FlatGround(8, 20);
    std::vector<RigidBody*> doors;
    for (int i = 0; i < kPanels; ++i) {
        const auto turn = static_cast<float>(i);
        doors.push_back(&AddBody("Door", {3 * turn + 20, 0.8f, 40}, {0.1f, 0.69f, 1.27f}, 10, FromEuler({0, 37 * turn, 9 * turn})));
        doors.back()->SetVelocity({0, 0, 5 + turn / 2});
    }
    loop.Steps(100);
    int lying = 0;
    // The ground lies at 0, so a door whose centre is below it has fallen through.
    for (const RigidBody* door : doors) lying += door->Position().y > 0;
    EXPECT_GT(lying, kPanels / 2);
}
