// A loop with nothing but physics in it, and things to put into its world.
#pragma once

#include "engine/core/Application.h"
#include "engine/core/Time.h"
#include "engine/core/World.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/Physics.h"
#include "engine/physics/RigidBody.h"

// Must be made before objects are added and must outlive their use, since it holds the
// application.
struct PhysicsLoop {
    engine::Application app{{.simulatedClock = true,
                             .beginStep = &engine::Physics::BeginStep,
                             .simulate = &engine::Physics::Simulate,
                             .showFrame = &engine::Physics::ShowFrame}};

    // A frame as long as a step makes RunFrame do just one step, which Steps relies on. Tests that
    // want another length set both after this.
    PhysicsLoop() { engine::Time::frameLength = engine::Time::stepLength = 0.02f; }
    // Time is shared by the whole program, so the frame length would otherwise carry over to later
    // tests.
    ~PhysicsLoop() { engine::Time::frameLength = 0; }
    void Steps(int count) {
        while (count-- > 0) app.RunFrame();  // one step each
    }
};

inline engine::BoxCollider& AddBox(std::string name, engine::Vector3 position, engine::Vector3 size, engine::Quaternion rotation = {}) {
    engine::SceneObject& object = engine::World::Create(std::move(name));
    object.SetPosition(position);
    object.SetRotation(rotation);
    auto& box = object.Add<engine::BoxCollider>();
    box.size = size;
    return box;
}

inline engine::RigidBody& AddBody(std::string name, engine::Vector3 position, engine::Vector3 size, float mass,
                                  engine::Quaternion rotation = {}) {
    // The box comes first, so the body finds its collider on the same object when it is added.
    auto& body = AddBox(std::move(name), position, size, rotation).Host().Add<engine::RigidBody>();
    body.mass = mass;
    return body;
}
