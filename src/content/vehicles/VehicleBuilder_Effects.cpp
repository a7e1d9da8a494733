// What shows a vehicle at work: smoke and sparks, its exhaust, blurred wheels, brake calipers, and a body that leans.

#include "content/effects/EffectTemplates.h"
#include "content/materials/Materials.h"
#include "content/shape/MeshBuilder.h"
#include "content/shape/WheelMesh.h"
#include "content/vehicles/RunningGear.h"
#include "content/vehicles/VehicleBuilder.h"
#include "content/vehicles/VehicleLooks.h"
#include "content/vehicles/VehicleSpec.h"
#include "effects/particles/ZELK_Exhaust.h"
#include "effects/particles/ZELK_Exhausts.h"
#include "effects/particles/ZELK_Particles.h"
#include "effects/rig/ZELK_BodyShellToggle.h"
#include "effects/rig/ZELK_BodyTilt.h"
#include "effects/rig/ZELK_Caliper.h"
#include "effects/rig/ZELK_WheelBlur.h"
#include "engine/animation/ParentConstraint.h"
#include "engine/core/World.h"
#include "engine/math/Rotation.h"
#include "engine/render/DetailLevels.h"
#include "engine/render/MeshVisual.h"
#include "vehicle/car/ZELK_OtherAddons.h"
#include "vehicle/settings/ZELK_Settings.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;

namespace {

using content::VehicleSpec;

// Pairs a collider with what its spec says of its tyres. outerTyre is 0 for a single tyre.
struct Wheel {
    ZELK_WheelCollider& collider;
    float outerTyre;  // m from the wheel's centre to that of the tyre that is seen
};

// Needs the wheels to be met axle by axle, two to each, which is how AddAxles creates them. The
// wheels found so far then tell the axle: 0 and 1 belong to the first, 2 and 3 to the second.
std::vector<Wheel> WheelsOf(const SceneObject& root, const VehicleSpec& spec) {
    std::vector<Wheel> wheels;
    const auto add = [&](ZELK_WheelCollider& wheel) {
        // A twin pair of radius 0.48 has its outer tyre 0.12 m from the centre of the wheel.
        wheels.push_back({wheel, spec.axles[wheels.size() / 2].twinTyres ? spec.wheels.radius / 4 : 0});
    };
    // Inactive ones count too: one left out would shift the axle of every wheel after it.
    root.Each<ZELK_WheelCollider>(add, Inactive::Include);
    return wheels;
}

float RimRadius(const VehicleSpec& spec) { return spec.wheels.radius * content::WheelShape().rim; }

void AddParticles(SceneObject& root, const VehicleSpec& spec) {
    auto& particles = root.AddChild("Particles").Add<ZELK_Particles>();
    particles.SetUpForAuthoring();
    particles.enableDamageSmoke = true;

    // On the bonnet. Left to itself, the module would choose a place in the cabin of a van.
    const float z = (spec.body.cabin.front + spec.body.front) / 2;
    particles.damageSmokeAnchor = &particles.Host().AddChild("Engine Bay");
    // Halfway between the front of the cabin and that of the body: 0.8 and 2.2 give z = 1.5. The
    // shoulder is measured from the road, so a height of 0.9 with the origin at 0.5 becomes 0.4.
    particles.damageSmokeAnchor->SetLocalPosition({0, spec.body.shoulder.At(z) - spec.originHeight, z});
}

void AddExhausts(SceneObject& addons, const VehicleSpec& spec, SceneObject& body) {
    constexpr float kPopWindowFrom = 0.72f;  // of the rpm at which the gearbox shifts up
    constexpr float kSoot = 0.3f;            // grey of a diesel's smoke
    SceneObject& exhausts = addons.AddChild("Exhausts").Add<ZELK_Exhausts>().Host();
    // The group hangs below the add-ons and not below the body, so without the constraint it would
    // stay level while the body leans.
    exhausts.Add<ParentConstraint>().source = &body;  // the tips lean with their pipes

    for (const auto& [mouth, outward] : spec.exhausts) {
        // Each tip is a copy of the one template in the settings, so what is changed below stays
        // with this vehicle.
        SceneObject& object = World::Instantiate(*ZELK_Settings::Instance()->exhaustGas, &exhausts);
        object.name = "Exhaust";
        object.SetLocalPosition(mouth - kUp * spec.originHeight);
        // The template blows along its forward axis, which is turned here to the direction of the
        // pipe.
        object.SetLocalRotation(TurnFromTo(kForward, outward));

        ZELK_Exhaust& tip = *object.Get<ZELK_Exhaust>();
        tip.flameOnCutOff = spec.backfires;
        // A gearbox that shifts up at 6000 rpm lets the exhaust pop from 4320 rpm up to the red
        // line.
        tip.backfireMinRPM = kPopWindowFrom * spec.gears.upRPM;
        tip.backfireMaxRPM = spec.engine.redLineRPM;
        tip.popDuringShifting = false;
        tip.backfireSoundVolume = 0.8f;
        tip.backfireSoundMinDistance = 8;
        tip.backfireSoundMaxDistance = 80;
        // The new tip is already among the children, so the count is 1 for the first and more for
        // the rest. Otherwise two pipes would double the bang and the shake.
        tip.playBackfireSound = tip.triggerCameraShake = exhausts.Children().size() == 1;  // all tips pop as one
        // Without backfires the engine is shown as a diesel: the upper end of the colour range
        // becomes a dark, thin grey.
        if (!spec.backfires) object.Get<ParticleSystem>()->startColor.max = {Vector3(kSoot), 0.3f};
    }
}

// Each disc covers its rim, just outside the spokes.
void AddWheelBlur(SceneObject& addons, const VehicleSpec& spec, std::span<const Wheel> wheels) {
    constexpr float kRimInset = 0.004f;  // m behind the side of the tyre
    auto& blur = addons.AddChild("WheelBlur").Add<ZELK_WheelBlur>();
    blur.scale = RimRadius(spec) / content::kBlurDiscRadius;
    // The disc's own height is taken off as well, so that its outer face, not its middle, lies 4
    // mm inside the tyre: 0.106 m from the centre at a width of 0.22.
    blur.offset = kRight * (spec.wheels.width / 2 - kRimInset - content::kBlurDiscHeight * blur.scale);
    // The common offset suits single tyres. Twins get an entry of their own, further out by the
    // distance of the outer tyre.
    for (const Wheel& wheel : wheels)
        if (wheel.outerTyre > 0)
            blur.wheelOverrides.push_back(
                {.wheelCollider = &wheel.collider, .offset = blur.offset + kRight * wheel.outerTyre, .scale = blur.scale});
}

// Little enough that no tyre comes through its arch.
void AddBodyTilt(SceneObject& addons, SceneObject& body) {
    auto& tilt = addons.AddChild("BodyTilt").Add<ZELK_BodyTilt>();
    // The body alone leans. The wheel models hang elsewhere below the root and stay on the road.
    tilt.tiltTargets = {&body};
    tilt.maxTiltAngle = 1.6f;
    tilt.forwardTiltMultiplier = 1.5f;
    tilt.sidewaysTiltMultiplier = 3;
    tilt.enableBodySway = true;
    tilt.maxLateralSway = 0.015f;
    tilt.maxSwayYaw = 0.4f;
}

// An arc that grips the rear edge of the brake disc.
std::shared_ptr<Mesh> CaliperMesh(float rim) {
    std::vector<Vector3> arc;
    // Five points, from 18 degrees below the height of the hub to 46 above it, behind the wheel's
    // centre. With a rim of 0.24 m they lie 0.158 m out.
    for (float degrees = -18; degrees <= 46; degrees += 16) arc.push_back(TurnAbout(kRight, degrees) * Vector3(0, 0, -0.66f * rim));
    content::MeshBuilder mesh;
    mesh.Tube(0, arc, 0.17f * rim, 6);
    return mesh.Finish();
}

// The calipers form a group of their own below the root: as children of the wheel models they
// would spin with them. They share one mesh, one paint and one detail level.
std::vector<Ref<SceneObject>> AddCalipers(SceneObject& root, const VehicleSpec& spec, std::span<const Wheel> wheels) {
    constexpr float kSeenFrom = 0.022f;  // of the picture's height
    const std::shared_ptr<Mesh> mesh = CaliperMesh(RimRadius(spec));
    const std::shared_ptr<Material> paint = content::Plain(spec.calipers, 0.4f);
    SceneObject& group = root.AddChild("Calipers");
    // The reference points into the list of levels, so no other level may be added while the loop
    // below fills this one.
    DetailLevels::Level& near = group.Add<DetailLevels>().levels.emplace_back(DetailLevels::Level{.height = kSeenFrom});

    std::vector<Ref<SceneObject>> calipers;
    for (const Wheel& wheel : wheels) {
        const SceneObject& model = *wheel.collider.wheelModel;
        SceneObject& caliper = group.AddChild("Caliper_" + model.name);
        // The sign of the model's x sends the caliper outward on either side: with outerTyre 0.12
        // it moves 0.13 to the right on a right wheel and 0.13 to the left on a left one. Position
        // and kRight are in world axes, so the root must stand unturned here.
        caliper.SetPosition(model.Position() + kRight * std::copysign(wheel.outerTyre + 0.01f, model.LocalPosition().x));
        caliper.Add<ZELK_Caliper>().wheelCollider = &wheel.collider;
        auto& visual = caliper.Add<MeshVisual>();
        visual.mesh = mesh;
        visual.materials = {paint};
        visual.castsShadow = false;
        near.visuals.emplace_back(&visual);
        calipers.emplace_back(&caliper);
    }
    return calipers;
}

}

// The wheels are gathered once, for the blur and the calipers alike.
void content::AddEffects(SceneObject& root, const VehicleSpec& spec, const VehicleLooks& looks) {
    SceneObject& addons = root.FindBelow<ZELK_OtherAddons>(Inactive::Include)->Host();
    const std::vector<Wheel> wheels = WheelsOf(root, spec);
    AddParticles(root, spec);
    AddExhausts(addons, spec, *looks.body);
    AddWheelBlur(addons, spec, wheels);
    AddBodyTilt(addons, *looks.body);
    const std::vector<Ref<SceneObject>> calipers = AddCalipers(root, spec, wheels);
    // What follows matters just to vehicles whose body can be taken away to show the mechanics.
    if (!spec.showsRunningGear) return;

    AddRunningGear(root, spec);
    auto& shell = root.Add<ZELK_BodyShellToggle>();
    shell.keepVisible = calipers;
    // Found by name, which must remain the one that AddWheelBlur gives it.
    shell.keepVisible.emplace_back(addons.FindChild("WheelBlur"));
}
