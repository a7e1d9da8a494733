// A small car with one lamp of each kind, each on its own slot of one lens mesh, with beams and a shadow; and a camera behind it.
#pragma once

#include "effects/lights/ZELK_Light.h"
#include "effects/lights/ZELK_LightCones.h"
#include "effects/lights/ZELK_Lights.h"
#include "effects/particles/ZELK_FakeShadow.h"
#include "engine/core/World.h"
#include "engine/render/Camera.h"
#include "engine/render/MeshVisual.h"
#include "engine/render/Shader.h"
#include "tests/support/SmallCar.h"

// Plan() builds the car with its effects, the constructor hands that plan to SmallCar, and the
// accessors look the parts up again in car on each call.
struct LitCar : SmallCar {
    using Type = ZELK_Light::LightType;
    // Sets both the number of lamps and the number of material slots. Plan() casts each index
    // below it to a Type, so it must stay in step with the light types.
    static constexpr int kLamps = 7;

    static ZELK_CarController& Plan() {
        ZELK_CarController& car = SmallCar::Plan();
        auto& body = car.Host().AddChild("Body").Add<engine::MeshVisual>();
        body.mesh = engine::Mesh::Cube();
        body.Host().SetLocalPosition({0, 0.6f, 0});
        body.Host().SetLocalScale({1.8f, 0.6f, 4.2f});
        body.materials.assign(kLamps, engine::Material::Plain());

        engine::SceneObject& lights = car.Host().AddChild("Lights").Add<ZELK_Lights>().Host();
        for (int i = 0; i < kLamps; ++i) {
            auto& lamp = lights.AddChild("Lamp").Add<engine::Light>().Host().Add<ZELK_Light>();
            lamp.lightType = static_cast<Type>(i);
            lamp.emissiveRenderer = &body;
            lamp.emissiveMaterialIndex = i;
        }
        // Comes after the lamps, so that child i of Lights is the lamp of type i, as Lamp()
        // expects.
        lights.AddChild("Beams").Add<ZELK_LightCones>();
        car.Host().AddChild("Shadow").Add<ZELK_FakeShadow>();
        return car;
    }

    static engine::SceneObject& AddCamera(engine::Vector3 position = {0, 2, -8}) {
        auto& camera = engine::World::Create("Camera").Add<engine::Camera>();
        camera.isMain = true;
        camera.Host().SetPosition(position);
        return camera.Host();
    }

    // The default plan is built anew for each car, so a test that wants a changed plan must build
    // one and pass it in.
    explicit LitCar(const ZELK_CarController& plan = Plan(), engine::Vector3 position = {0, 0.2f, 0}) : SmallCar(plan, position) {}

    ZELK_Lights& Lights() { return *car.Lights(); }
    // Finds the lamp by its place among the children: type 3 is child 3. A child added before the
    // lamps in Plan() would shift them all.
    ZELK_Light& Lamp(Type type) { return *Lights().Host().Children()[static_cast<int>(type)]->Get<ZELK_Light>(); }
    engine::MeshVisual& Body() { return *car.Host().FindBelow<engine::MeshVisual>(); }
    ZELK_LightCones& Cones() { return *Lights().LightCones(); }
    ZELK_FakeShadow& Shadow() { return *car.Host().FindBelow<ZELK_FakeShadow>(); }
};
