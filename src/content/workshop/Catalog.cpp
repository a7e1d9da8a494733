/*
 * Builds what the workshop can fit to a vehicle: decal and neon materials, wheel sets, and the
 * setup templates that hold the managers. AddAssets registers the two builders under their asset
 * names. Decals, Neons and Nothing each make their materials on the first call and hand out the
 * same ones afterwards, so the managers and the settings share them. Wheel sets are stored style
 * by style, each in every size, and WheelSetIndex counts on that order.
 */
#include "content/workshop/Catalog.h"

#include <algorithm>

#include "content/materials/Materials.h"
#include "content/settings/Layers.h"
#include "content/shape/WheelMesh.h"
#include "content/vehicles/VehicleBuilder.h"
#include "content/workshop/Decal.glsl.h"
#include "content/workshop/Neon.glsl.h"
#include "effects/rig/ZELK_WheelBlur.h"
#include "engine/core/World.h"
#include "engine/math/Rotation.h"
#include "engine/render/MeshVisual.h"
#include "engine/render/Shader.h"
#include "ui/customization/Managers.h"
#include "ui/customization/ZELK_ChangableWheels.h"
#include "ui/customization/ZELK_CustomizationSetups.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/car/ZELK_OtherAddons.h"
#include "vehicle/settings/ZELK_Settings.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;
using namespace content;
using namespace content::catalog;

namespace {

struct WheelSize {
    float radius, width;  // m
};
// A size's place here is part of every wheel set's index, so adding or moving one shifts the
// indices that WheelSetIndex returns.
constexpr WheelSize kWheelSizes[] = {{0.32f, 0.23f}, {0.35f, 0.23f}, {0.4f, 0.26f}, {0.5f, 0.42f}};  // the last stands in for twins, too

// All decals share one shader, made on the first call. What sets them apart is in each one's own
// material: two colours and the pattern number that the surface code receives.
Projection NewDecal(std::string_view name, float pattern, Color color, Color print = Color{0}) {
    static const auto shader =
        std::make_shared<const Shader>(Shader{.name = "Decal",
                                              .blend = Shader::Blend::Fade,
                                              .onDecals = true,
                                              .properties = {{"_BaseColor", Color{1}}, {"_PrintColor", Color{0}}, {"_Pattern", Color{0}}},
                                              .surface = glsl::kDecal});
    const auto material = std::make_shared<Material>(shader);
    material->Set("_BaseColor", color);
    material->Set("_PrintColor", print);
    material->Set("_Pattern", pattern);
    return {name, color, material};
}

// The blend adds the colour to what lies beneath and the shader is unlit, so a neon brightens a
// surface whatever the lighting, and black would leave no trace.
Projection NewNeon(std::string_view name, Color color) {
    static const auto shader = std::make_shared<const Shader>(Shader{.name = "Neon",
                                                                     .blend = Shader::Blend::Add,
                                                                     .lit = false,
                                                                     .onDecals = true,
                                                                     .properties = {{"_BaseColor", Color{1}}},
                                                                     .surface = glsl::kNeon});
    const auto material = std::make_shared<Material>(shader);
    material->Set("_BaseColor", color);
    return {name, color, material};
}

// Keeps the order, so a material's place in the result is also the place of its projection.
std::vector<std::shared_ptr<Material>> MaterialsOf(std::span<const Projection> projections) {
    std::vector<std::shared_ptr<Material>> materials;
    for (const Projection& projection : projections) materials.push_back(projection.material);
    return materials;
}

// At speed a disc stands in for the spokes. While the wheel is fitted, it has their colour.
class SpokeColor : public Component {
public:
    static constexpr int kExecutionOrder = ZELK_WheelBlur::kExecutionOrder + 1;  // when the discs are there

    Color color{1};

    // Finds the disc by way of the car: the matching wheel is the one whose collider has this
    // set's direct parent as its model. Without a car, a blur addon or a match, disc stays empty
    // and OnDestroy has nothing to undo.
    void OnStart() override {
        ZELK_CarController* const car = Host().FindAbove<ZELK_CarController>();
        const ZELK_WheelBlur* const blur = car ? car->Addon(&ZELK_OtherAddons::WheelBlur) : nullptr;
        if (!blur) return;
        for (const ZELK_WheelBlur::Wheel& wheel : blur->wheelBlurRenderers)
            if (wheel.wheelCollider && wheel.wheelCollider->wheelModel == Host().Parent()) *disc = wheel.blurredWheel;
        // The colour goes into this visual's overrides and the material keeps its own, which
        // OnDestroy reads to put the disc back.
        if (*disc) (*disc)->overrides.Set("_BaseColor", color);
    }
    void OnDestroy() override {
        if (*disc) (*disc)->overrides.Set("_BaseColor", (*disc)->materials.front()->GetColor("_BaseColor"));
    }

private:
    Transient<Ref<MeshVisual>> disc;
};

// Makes one template for a style in one size. The style's colour is used twice, for the rim
// material and for the SpokeColor that tints the disc, so spokes and disc match.
SceneObject& BuildWheelSet(const WheelStyle& style, WheelSize size) {
    SceneObject& root = World::CreateTemplate(std::string(style.name));
    SceneObject& wheel = root.AddChild("Wheel");
    wheel.layer = kVehicleLayer;
    wheel.SetLocalRotation(TurnAbout(kUp, 180));  // a left one

    auto& visual = wheel.Add<MeshVisual>();
    visual.mesh =
        BuildWheelMesh({.radius = size.radius, .width = size.width, .rim = style.rim, .spokes = style.spokes, .dish = style.dish});
    visual.materials = WheelMaterials(size.radius, size.width);
    // WheelMaterials fills the whole list first; only then can the rim's slot be replaced with the
    // style's own finish.
    visual.materials[kRim] = Plain(style.color, style.roughness, style.metal);
    root.Add<SpokeColor>().color = style.color;
    MakeCheapToDraw(root);
    return root;
}

// Creates the template, stores it in the given reference and returns its new manager, so the
// caller can go on to fill it.
template <class Manager>
Manager& NewSetup(Ref<SceneObject>& setup, std::string name) {
    setup = &World::CreateTemplate(std::move(name));
    return setup->Add<Manager>();
}

void BuildSetups(ZELK_CustomizationSetups& setups) {
    NewSetup<ZELK_VehicleUpgrade_PaintManager>(setups.paints, "Paints").SetUpForAuthoring();
    NewSetup<ZELK_VehicleUpgrade_WheelManager>(setups.wheels, "Wheels");
    NewSetup<ZELK_VehicleUpgrade_UpgradeManager>(setups.upgrades, "Upgrades");
    NewSetup<ZELK_VehicleUpgrade_CustomizationManager>(setups.customization, "Customization");
    NewSetup<ZELK_VehicleUpgrade_SpoilerManager>(setups.spoilers, "Spoilers");
    NewSetup<ZELK_VehicleUpgrade_SirenManager>(setups.sirens, "Sirens");

    auto& decals = NewSetup<ZELK_VehicleUpgrade_DecalManager>(setups.decals, "Decals");
    auto& neons = NewSetup<ZELK_VehicleUpgrade_NeonManager>(setups.neons, "Neons");
    // The managers' lists follow the order of Decals() and Neons(), so one index means the same
    // item in both places.
    decals.decals = MaterialsOf(Decals());
    neons.neons = MaterialsOf(Neons());
    decals.decal_Null = neons.neon_Null = Nothing();
}

}

// The span refers to a static array, so it stays valid after the call. The order matters, because
// the decal manager's list copies it.
std::span<const Projection> catalog::Decals() {
    constexpr Color kWhite{0.95f, 0.95f, 0.93f, 1}, kBlack{0.05f, 0.05f, 0.06f, 1};
    static const Projection decals[] = {NewDecal("Stripes", 0, kWhite), NewDecal("Chequers", 1, kWhite, kBlack),
                                        NewDecal("Flames", 2, {0.95f, 0.25f, 0.03f, 1}, {1, 0.8f, 0.1f, 1}),
                                        NewDecal("Number", 3, kWhite, kBlack)};
    return decals;
}

std::span<const Projection> catalog::Neons() {
    static const Projection neons[] = {NewNeon("Blue", {0.1f, 0.45f, 1, 1}), NewNeon("Green", {0.1f, 1, 0.3f, 1}),
                                       NewNeon("Violet", {0.75f, 0.15f, 1, 1}), NewNeon("Red", {1, 0.12f, 0.08f, 1})};
    return neons;
}

// A material without a shader stands for "no decal" and "no neon". There is a single one, so the
// managers' null entries and the defaults in the settings are the same object.
const std::shared_ptr<Material>& catalog::Nothing() {
    static const auto nothing = std::make_shared<Material>(nullptr);
    return nothing;
}

// Picks the size with the nearest radius; on a tie the earlier one wins, and a radius beyond the
// table gets the size at that end. For style 2 and radius 0.36 the nearest is 0.35, at place 1, so
// the index is 2 * 4 + 1 = 9. The style must be a place in kWheelStyles.
int catalog::WheelSetIndex(int style, float radius) {
    const WheelSize* const nearest =
        std::ranges::min_element(kWheelSizes, {}, [radius](WheelSize size) { return std::abs(size.radius - radius); });
    return style * static_cast<int>(std::size(kWheelSizes)) + static_cast<int>(nearest - kWheelSizes);
}

void catalog::AddAssets() {
    Assets::Add<ZELK_CustomizationSetups>("ZELK_CustomizationSetups", &BuildSetups);
    Assets::Add<ZELK_ChangableWheels>("ZELK_ChangableWheels", [](ZELK_ChangableWheels& asset) {
        // Styles outside, sizes inside: WheelSetIndex multiplies the style by the number of sizes,
        // so swapping the loops would make it return other wheels.
        for (const WheelStyle& style : kWheelStyles)
            for (const WheelSize size : kWheelSizes) asset.wheels.push_back({&BuildWheelSet(style, size)});
    });
}

void catalog::SetDefaultMaterials(ZELK_Settings& settings) { settings.defaultDecalMaterial = settings.defaultNeonMaterial = Nothing(); }
