// Where spoilers, light bar, decals and neon sit on a vehicle. It all follows from the measures of its body.
#include "content/workshop/Customizing.h"

#include <cmath>
#include <span>
#include <vector>

#include "content/effects/Lamps.h"
#include "content/materials/Materials.h"
#include "content/shape/BodySurface.h"
#include "content/shape/MeshBuilder.h"
#include "content/vehicles/VehicleLooks.h"
#include "content/vehicles/VehicleSpec.h"
#include "content/workshop/Catalog.h"
#include "engine/core/World.h"
#include "engine/math/Rotation.h"
#include "engine/render/Decal.h"
#include "engine/render/MeshVisual.h"
#include "ui/customization/Managers.h"
#include "ui/customization/ZELK_CustomizationSetups.h"
#include "vehicle/car/ZELK_CarController.h"

using namespace engine;
using namespace content;

namespace {

// Gives a vehicle its customizer, with copies of the managers' setups under it, and builds the
// parts which those managers can switch on. AddCustomizer runs Outfitter::Fit once; its steps
// instantiate a setup, build the parts inactive and hand the manager pointers to them. Spoilers,
// light bar and decals hang on the body or the boot lid, so they stay behind, inactive, when
// WithoutLoadout takes the customizer away. Meshes name their materials by the numbers of Slot, so
// lists of materials must keep its order.
enum Slot { kPainted, kDark };

// Grows out of the skin along an edge, told from left to right, and sinks back into it at both ends.
std::shared_ptr<Mesh> LipMesh(std::span<const Vector3> edge) {
    // The rows run from behind the edge over the crest and down to the skin in front. At full
    // height the crest, in the third row, stands 0.08 - 0.02 = 0.06 m above the edge. Each foot
    // lies 1 to 3 cm below the edge, so without any rise the lip is buried.
    constexpr struct {
        Vector3 foot, rise;  // m from the edge, and from there to the full height
    } kProfile[]{{{0, -0.03f, -0.03f}, {}},
                 {{0, -0.02f, 0}, {0, 0.065f, -0.065f}},
                 {{0, -0.02f, 0.01f}, {0, 0.08f, -0.065f}},
                 {{0, -0.015f, 0.07f}, {0, 0.04f, -0.02f}},
                 {{0, -0.01f, 0.16f}, {0, 0.01f, 0}}};
    // Needs at least two points: with one there are no columns, and across would divide by zero.
    const int columns = static_cast<int>(edge.size()) - 1, rows = std::size(kProfile) - 1;
    const auto point = [&](int column, int row) {
        const float across = 2 * static_cast<float>(column) / static_cast<float>(columns) - 1;
        // Stays high over most of the width and drops near the ends: at across = 0.5 it has 1 -
        // 0.0625 = 94 % of its rise, at 0.9 only 34 %.
        return edge[column] + kProfile[row].foot + kProfile[row].rise * (1 - std::pow(across, 4.0f));
    };
    MeshBuilder mesh;
    mesh.Grid(columns, rows, point, [](int, int) { return kPainted; });
    return mesh.Finish();
}

// The origin lies on the skin, at the rear edge of boot or roof.
std::shared_ptr<Mesh> WingMesh(float width, float height) {
    // The blade has a builder of its own because it spans both sides already; only upright and end
    // plate, given for one side, go through Mirror.
    MeshBuilder mesh, blade;
    mesh.Box(kDark, {0.3f * width, height / 2 - 0.04f, 0.04f}, {0.02f, height + 0.08f, 0.12f}, 0.008f);
    mesh.Box(kDark, {0.56f * width, height + 0.01f, 0}, {0.012f, 0.14f, 0.34f}, 0.005f);
    mesh.Mirror();
    blade.Box(kPainted, {}, {1.12f * width, 0.03f, 0.3f}, 0.0135f);
    blade.Move(TurnAbout(kRight, 10), {0, height, 0});
    mesh.Add(blade);
    return mesh.Finish();
}

// Heights are metres above the road, as in the body's measures.
class Outfitter {
public:
    Outfitter(SceneObject& customizer, const VehicleSpec& spec, const VehicleLooks& looks)
        : customizer(customizer), spec(spec), body(spec.body), looks(looks) {}

    void Fit() {
        Add<ZELK_VehicleUpgrade_PaintManager>(setups.paints).paints.front()->paintMaterial = looks.panels.front()->materials.front();
        Add<ZELK_VehicleUpgrade_WheelManager>(setups.wheels);
        Add<ZELK_VehicleUpgrade_UpgradeManager>(setups.upgrades);
        Add<ZELK_VehicleUpgrade_CustomizationManager>(setups.customization);
        AddSpoilers();
        // A vehicle with beacons of its own gets neither a light bar nor a siren manager.
        if (looks.beacons.empty()) AddSiren();
        AddDecals();
        AddNeon();
    }

private:
    template <class Manager>
    Manager& Add(const Ref<SceneObject>& setup) {
        SceneObject& copy = World::Instantiate(*setup, &customizer);
        copy.name = setup->name;
        return *copy.Get<Manager>();
    }

    // Turns a height above the road into one above the vehicle's origin: with the origin at 0.5 m,
    // a place at 1.4 m becomes 0.9. SetPosition, not SetLocalPosition, lets the same measures
    // serve under the boot lid and under the body.
    SceneObject& AddInactive(SceneObject& parent, std::string name, Vector3 place) const {
        SceneObject& object = parent.AddChild(std::move(name));
        object.SetPosition(place - kUp * spec.originHeight);
        object.SetActive(false);
        return object;
    }

    SceneObject* BootLid() const {
        for (const VehicleLooks::Part& part : looks.parts)
            if (part.hinge.kind == Hinge::Kind::Trunk) return part.object;
        return nullptr;
    }

    // Of boot or roof, from left to right
    std::vector<Vector3> TailEdge(bool boot, Vector3 origin) const {
        constexpr int kSteps = 16;
        const BodySurface skin(body, {}, 0);
        const Ring roof{body.cabin.roofFront, body.cabin.roofRear, body.cabin.roofHalfWidth, body.cabin.bow, 7};
        const float half = 0.95f * (boot ? body.cuts.trunk : body.cabin.roofHalfWidth);
        std::vector<Vector3> edge;
        for (int step = 0; step <= kSteps; ++step) {
            const RingPoint point{RingPoint::Rear, half * (2 * static_cast<float>(step) / kSteps - 1)};
            const float around = skin.outline.Around(point);
            const Vector2 eaves = roof.At(roof.Around(point));
            // The origin is taken off because vertices count from their object, and AddSpoilers
            // puts that object at the very place it passes here.
            edge.push_back(
                (boot ? skin.At(around, skin.Shoulder(around)) : Vector3(eaves.x, body.cabin.height - body.cabin.crown, eaves.y + 0.08f)) -
                origin);
        }
        return edge;
    }

    // On the boot lid, with which they open and fly off; else on the end of the roof.
    void AddSpoilers() {
        SceneObject* const lid = BootLid();
        const float z = lid ? body.rear + 0.19f : body.cabin.roofRear + 0.02f;
        const Vector3 edge(0, lid ? body.shoulder.At(z) + body.bonnetCrown / 2 : body.cabin.height - body.cabin.crown / 2, z);
        const float width = lid ? 1.5f * body.halfWidth : 1.8f * body.cabin.roofHalfWidth;
        const std::shared_ptr<Material> paint = Paint(body.paint), dark = Plain({0.08f, 0.08f, 0.09f, 1}, 0.4f);

        auto& manager = Add<ZELK_VehicleUpgrade_SpoilerManager>(setups.spoilers);
        // Follows the order of the enum, since a loadout knows a spoiler by its place in
        // manager.spoilers. They are appended, so places and enum agree only if the setup brings
        // an empty list.
        for (const catalog::Spoiler kind : {catalog::kLip, catalog::kWing}) {
            SceneObject& object = AddInactive(lid ? *lid : *looks.body, kind == catalog::kLip ? "Lip" : "Wing", edge);
            auto& visual = object.Add<MeshVisual>();
            visual.mesh = kind == catalog::kLip ? LipMesh(TailEdge(lid, edge)) : WingMesh(width, lid ? 0.29f : 0.2f);
            visual.materials = {paint, dark};
            auto& spoiler = object.Add<ZELK_VehicleUpgrade_Spoiler>();
            spoiler.SetUpForAuthoring();
            // This is the slot of the paint within materials, not the spoiler's place in the list.
            spoiler.index = kPainted;
            manager.spoilers.emplace_back(&spoiler);
        }
    }

    void AddSiren() {
        const float half = 0.8f * body.cabin.roofHalfWidth;  // m
        SceneObject& bar = AddInactive(*looks.body, "Light Bar", {0, body.cabin.height, body.cabin.roofFront - 0.26f});
        MeshBuilder foot, cover;
        foot.Box(0, {0, -0.015f, 0}, {2 * half, 0.08f, 0.16f}, 0.02f);
        // Half the bar less 2 cm: with half = 0.5 a cover is 0.48 wide around 0.25, which leaves a
        // gap of 2 cm between the two.
        cover.RoundedBox(0, {half - 0.02f, 0.07f, 0.18f}, 0.03f, 1);
        auto& base = bar.Add<MeshVisual>();
        base.mesh = foot.Finish();
        base.materials = {Plain({0.08f, 0.08f, 0.09f, 1}, 0.5f)};

        const std::shared_ptr<Mesh> coverMesh = cover.Finish();
        const VehicleLooks::Beacon beacons[] = {AddBeacon(bar, {-half / 2, 0.055f, 0}, coverMesh),
                                                AddBeacon(bar, {half / 2, 0.055f, 0}, coverMesh)};
        AddLightBar(bar, beacons);
        Add<ZELK_VehicleUpgrade_SirenManager>(setups.sirens).sirens = {&bar.Add<ZELK_VehicleUpgrade_Siren>()};
    }

    struct Stretch {
        float front, rear;  // m, in front of the vehicle's middle
    };

    // The longest one without an arch
    Stretch FreeSide() const {
        const float clear = spec.wheels.radius + body.archGap + 0.08f, tail = body.rear + 0.1f;  // m from an axle to the end of its arch
        float from = body.front - 0.1f;
        // Starts with no length, so the negative stretch between two overlapping arches is never
        // taken. Of equal stretches the foremost stays.
        Stretch longest{from, from};
        const auto measure = [&](float to) {
            if (from - to > longest.front - longest.rear) longest = {from, to};
        };
        // Needs the axles from front to rear. With body ends at 2.2 and -2.2, axles at 1.4 and
        // -1.3 and clear = 0.45, the stretches are 2.1 to 1.85, 0.95 to -0.85 and -1.75 to -2.1;
        // the second wins.
        for (const AxleSpec& axle : spec.axles) {
            measure(std::max(axle.z + clear, tail));
            from = axle.z - clear;
        }
        measure(tail);
        return longest;
    }

    // The picture's x runs along the vehicle; on a face, across it.
    void AddDecals() {
        using Manager = ZELK_VehicleUpgrade_DecalManager;
        auto& manager = Add<Manager>(setups.decals);
        const auto add = [&](Manager::Location location, Vector3 place, Vector3 toward, Vector3 up, Vector3 size) {
            SceneObject& object = AddInactive(*looks.body, "Decal", place);
            object.SetLocalRotation(Facing(toward, up));
            object.Add<Decal>().size = size;
            manager.slots[location].decal = &object.Add<ZELK_VehicleUpgrade_Decal>();
            manager.slots[location].decal->Validate();
        };

        if (const float from = body.cabin.front + 0.06f, to = body.front - body.noseRake - 0.08f; body.cuts.hood > 0) {
            // Deep enough for a sloping bonnet: with the shoulder at 0.95 by the cabin and 0.75 by
            // the nose, top is 1.11 and depth 0.38, which ends at 0.73, below the lower end.
            const float top = body.shoulder.At(from) + 0.16f, depth = top - body.shoulder.At(to) + 0.02f;
            add(Manager::kFront, {0, top, (from + to) / 2}, -kUp, kRight, {to - from, 1.5f * body.cuts.hood, depth});
        } else {
            add(Manager::kFront, {0, body.shoulder.At(body.front) - 0.15f, body.front + 0.1f}, -kForward, kUp, {1.2f, 0.26f, 0.3f});
        }

        const auto& cabin = body.cabin;
        add(Manager::kBack, {0, cabin.height + 0.01f, (cabin.roofFront + cabin.roofRear) / 2}, -kUp, kRight,
            {cabin.roofFront - cabin.roofRear, 1.7f * cabin.roofHalfWidth, cabin.crown + 0.06f});

        const auto [front, rear] = FreeSide();
        const float z = (front + rear) / 2;
        const float low = body.sill.At(z) + 0.16f, high = body.shoulder.At(z) - 0.16f;
        for (const float side : {-1.0f, 1.0f})
            add(side < 0 ? Manager::kLeft : Manager::kRight, {side * (body.halfWidth + 0.04f), (low + high) / 2, z}, -side * kRight, kUp,
                {front - rear, high - low, 0.16f});
    }

    void AddNeon() {
        constexpr float kSpill = 0.9f, kAboveRoad = 0.15f, kDepth = 0.8f;  // m
        Bounds hull;
        for (const HullBox& box : spec.hull) hull.Include(Bounds(box.center, box.size / 2.0f));
        ZELK_VehicleUpgrade_Neon& neon = Add<ZELK_VehicleUpgrade_NeonManager>(setups.neons).Neon();
        SceneObject& object = neon.Host();
        object.SetActive(false);
        object.SetLocalPosition({0, kAboveRoad - spec.originHeight, hull.Center().z});
        object.SetLocalRotation(Facing(-kUp, kForward));
        // The light spills past the hull on all four sides: a hull of 1.8 by 4.4 m gets 3.6 by 6.2
        // m. The picture's up points forward, so here x goes across the vehicle, unlike on the
        // decals.
        object.Add<Decal>().size = {2 * (hull.Half().x + kSpill), 2 * (hull.Half().z + kSpill), kDepth};
        neon.Validate();
    }

    SceneObject& customizer;
    const VehicleSpec& spec;
    const BodySpec& body;
    const VehicleLooks& looks;
    // Dereferenced while an Outfitter is constructed, so the setups must exist before the first
    // vehicle is fitted.
    const ZELK_CustomizationSetups& setups = *ZELK_CustomizationSetups::Instance();
};

}

void content::AddCustomizer(ZELK_CarController& car, const VehicleSpec& spec, const VehicleLooks& looks) {
    auto& customizer = car.Host().AddChild("Customizer").Add<ZELK_Customizer>();
    customizer.SetUpForAuthoring();
    Outfitter(customizer.Host(), spec, looks).Fit();
}

// A vehicle without a customizer comes back as it is, and paint is then ignored.
ZELK_CarController& content::WithoutLoadout(ZELK_CarController& car, std::optional<Color> paint) {
    ZELK_Customizer* const customizer = car.Customizer();
    if (!customizer) return car;
    // Must come before the customizer goes, whose paint manager does the work. Nothing is saved,
    // as the stored loadout is the player's.
    if (paint) customizer->PaintManager()->PaintWithoutSave(*paint);
    // Switched off first, so that it is out of action even if the destruction takes effect later.
    customizer->Host().SetActive(false);
    World::Destroy(&customizer->Host());
    return car;
}
