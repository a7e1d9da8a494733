/*
 * Darkens the ground below a vehicle with a flat, soft-edged rectangle. AddTo sizes it from the
 * body and hands the component the wheels of the first and last axle. OnLateFrame then lays it
 * through the points where those four wheels stand, and fades it out as soon as one of them leaves
 * the ground.
 */
#include "content/vehicles/ContactShade.h"

#include <array>

#include "content/vehicles/VehicleSpec.h"
#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "engine/math/Rotation.h"
#include "engine/render/MeshVisual.h"
#include "engine/render/Shader.h"
#include "vehicle/drivetrain/ZELK_Axle.h"
#include "vehicle/drivetrain/ZELK_Axles.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;

namespace {

// The body's shade ends 0.62 - 0.3 = 0.32 m outside its outline, so with this margin the rectangle
// does not cut it off.
constexpr float kMargin = 0.35f;  // m around the body

// One material serves all vehicles, so what differs between them goes into the overrides of each
// visual. Where both shades are full, alpha is 1 - 0.38 * 0.4 = 0.85 of the strength.
std::shared_ptr<Material> Shade() {
    static const auto material = std::make_shared<Material>(
        std::make_shared<const Shader>(Shader{.name = "Contact shade",
                                              .blend = Shader::Blend::Fade,
                                              .lit = false,
                                              .onGround = true,
                                              .order = -100,
                                              .properties = {{"_Body", Color{1}}, {"_Wheels", Color{1}}, {"_Strength", Color{1}}},
                                              .surface = R"(
    // _Body: half sizes, and how far it reaches ahead of the middle between the axles. _Wheels: half track, half wheelbase, radius.
    vec2 place = objectPosition.xz, outside = max(abs(place - vec2(0, _Body.z)) - _Body.xy + 0.3, 0.0);
    vec2 toWheel = (abs(place) - _Wheels.xy) / (_Wheels.z * vec2(0.75, 1.0));
    float below = 1.0 - smoothstep(0.0, 0.62, length(outside)), beside = 1.0 - smoothstep(0.2, 1.0, length(toWheel));
    surface.color = vec3(0);
    surface.alpha = _Strength.x * (1.0 - (1.0 - 0.62 * below) * (1.0 - 0.6 * beside));
)"}));
    return material;
}

std::shared_ptr<Mesh> Rectangle(Vector2 low, Vector2 high) {
    auto mesh = std::make_shared<Mesh>();
    mesh->SetPositions(
        std::array{Vector3(low.x, 0, low.y), Vector3(low.x, 0, high.y), Vector3(high.x, 0, high.y), Vector3(high.x, 0, low.y)});
    mesh->SetTriangles(std::array<std::uint32_t, 6>{0, 1, 2, 0, 2, 3});
    mesh->RecalculateNormals();
    mesh->RecalculateBounds();
    return mesh;
}

}

void content::ContactShade::AddTo(SceneObject& root, const VehicleSpec& spec) {
    const float front = spec.axles.front().z, rear = spec.axles.back().z;
    // The rectangle's origin is the middle between the axles, where OnLateFrame puts it. A body
    // from 2.3 to -1.9 on axles at 1.4 and -1.2 has its middle (0.4 - 0.2) / 2 = 0.1 m ahead of
    // that.
    const Vector2 half(spec.body.halfWidth, (spec.body.front - spec.body.rear) / 2),
        ahead(0, (spec.body.front + spec.body.rear - front - rear) / 2);
    const auto& axles = root.FindBelow<ZELK_Axles>()->Axles();
    // Below a wheel nothing counts as the body, whose size decides where cameras stand.
    SceneObject& host = axles.front()->leftWheelCollider->Host().AddChild("Contact Shade");
    host.SetPosition(root.Position());
    auto& visual = host.Add<MeshVisual>();
    visual.mesh = Rectangle(ahead - half - kMargin, ahead + half + kMargin);
    visual.materials = {Shade()};
    visual.castsShadow = false;
    visual.overrides.Set("_Body", Color{half, ahead.y, 0});
    visual.overrides.Set("_Wheels", Color{spec.axles.front().halfTrack, (front - rear) / 2, spec.wheels.radius, 0});

    auto& shade = host.Add<ContactShade>();
    for (const Ref<ZELK_Axle>& axle : {axles.front(), axles.back()}) {
        shade.wheels.push_back(axle->leftWheelCollider);
        shade.wheels.push_back(axle->rightWheelCollider);
    }
}

void content::ContactShade::OnLateFrame() {
    Vector3 feet[4];
    bool grounded = true;
    for (std::size_t i = 0; i < std::size(feet); ++i) {
        const ZELK_WheelCollider* const wheel = wheels[i].get();
        if (!wheel) return Host().SetActive(false);
        Quaternion turn;
        wheel->GetWheelPose(feet[i], turn);
        feet[i] -= wheel->Host().Up() * wheel->wheelSettings.radius;
        grounded &= wheel->IsGrounded();
    }

    constexpr float kFade = 6;  // 1/s
    const float change = kFade * Time::Delta();
    // At 60 frames per second this is a step of 0.1, so a full fade takes ten frames. The clamp
    // ends at exactly 0, which the test for hidden needs.
    strength = Clamp01(strength + (grounded ? change : -change));
    auto& visual = *Host().Get<MeshVisual>();
    visual.hidden = strength == 0;
    visual.overrides.Set("_Strength", strength);

    // This relies on the order in which AddTo filled the wheels: front left, front right, rear
    // left, rear right. Forward crossed with right points up, so the shade tilts with the slope.
    const Vector3 forward = feet[0] + feet[1] - feet[2] - feet[3], right = feet[1] + feet[3] - feet[0] - feet[2];
    Host().SetPosition((feet[0] + feet[1] + feet[2] + feet[3]) / 4.0f);
    Host().SetRotation(Facing(forward, glm::cross(forward, right)));
}
