// What is seen of a vehicle: its body and its wheels.

#include "content/effects/Lamps.h"
#include "content/materials/Materials.h"
#include "content/shape/BodyMesh.h"
#include "content/shape/MeshBuilder.h"
#include "content/shape/WheelMesh.h"
#include "content/vehicles/VehicleBuilder.h"
#include "content/vehicles/VehicleLooks.h"
#include "content/vehicles/VehicleSpec.h"
#include "engine/core/SceneObject.h"
#include "engine/math/Rotation.h"
#include "engine/render/DetailLevels.h"
#include "engine/render/Graphics.h"
#include "engine/render/MeshVisual.h"
#include "engine/render/SkinVisual.h"

using namespace content;
using namespace engine;

namespace {

std::shared_ptr<Mesh> WheelMesh(const content::VehicleSpec& spec, bool twin) {
    return content::BuildWheelMesh({.radius = spec.wheels.radius, .width = spec.wheels.width, .spokes = spec.spokes, .twin = twin});
}

// HolderOf reads this by the number of the Panel, so the names must keep the order of the enum.
// The check below catches a missing name, but not two that have changed places.
constexpr const char* kPanelNames[]{"Bumper_F", "Hood",  "Door_FL", "Door_FR",  "Trunk",   "Door_Rear_L", "Door_Rear_R",
                                    "Bumper_R", "Shell", "Fenders", "Quarters", "Chassis", "Cabin",       "Boom"};
static_assert(std::size(kPanelNames) == static_cast<std::size_t>(Panel::Count));

// Shares of the screen's height below which a coarse body stands in for the panels, and one mesh for the wheels: for a sedan, at
// about 40 m and 70 m.
constexpr float kCoarseBody = 0.07f, kCoarseWheels = 0.04f;

// An axle beyond the body's ends gets no arch. The recovery truck's body spans z 0.5 to 3.5, so of
// its axles at 2.4, -1.3 and -2.7 only the first is cut out, with a radius of 0.5 + 0.12 = 0.62 m
// around a hub one wheel radius above the road.
std::vector<BodySurface::Arch> ArchesOf(const VehicleSpec& spec) {
    std::vector<BodySurface::Arch> arches;
    for (const AxleSpec& axle : spec.axles)
        if (axle.z > spec.body.rear && axle.z < spec.body.front)
            arches.push_back({axle.z, spec.wheels.radius, spec.wheels.radius + spec.body.archGap});
    return arches;
}

// While a part is firm its box counts as the vehicle's. So it is thin, lies within the hull's bounds, and leaves the wheels free.
Bounds ColliderOf(const PanelMesh& part, const VehicleSpec& spec) {
    constexpr float kHalfThickness = 0.05f;  // m
    Vector3 low = part.sheet.Center() - part.sheet.Half(), high = part.sheet.Center() + part.sheet.Half();
    // A door that spans an axle must not foul the wheel, so its box starts above the arch plus
    // half the travel. Arches count from the road, hence the origin's height comes off: with a
    // wheel radius of 0.35, a travel of 0.2 and an origin at 0.5 the edge lies at 0.3 m plus the
    // arch gap.
    if (part.hinge->kind == Hinge::Kind::Door)
        for (const BodySurface::Arch& arch : ArchesOf(spec))
            if (low.z < arch.z && arch.z < high.z) low.y = arch.hub + arch.radius + spec.wheels.travel / 2 - spec.originHeight;

    Vector3 center = (low + high) / 2.0f, half = (high - low) / 2.0f;
    const bool lid = part.panel == Panel::Hood || part.panel == Panel::Trunk,
               door = part.panel == Panel::LeftDoor || part.panel == Panel::RightDoor;
    const int thin = lid ? 1 : door ? 0 : 2;
    // Uses the full depth, so it must run before the next line flattens it. With a centre at 0.8
    // and a half depth of 0.4 the centre moves by 0.35 to 1.15, and the flat box ends at 1.2,
    // where the panel did.
    if (!lid) center[thin] += std::copysign(half[thin] - kHalfThickness, center[thin]);  // to its outer face
    half[thin] = kHalfThickness;

    Bounds hull;
    for (const HullBox& box : spec.hull) hull.Include(Bounds(box.center, box.size / 2.0f));
    hull.Grow(-0.04f);
    // The size is cut before the centre is moved, as otherwise the room left for the centre could
    // turn negative. A hull of 0.9 to each side and a part of 0.05 leave the centre 0.85 each way.
    half = glm::min(half, hull.Half());
    return {Bounds(hull.Center(), hull.Half() - half).Nearest(center), half};
}

// All wheels at rest, as drums with a light disc on each side.
std::shared_ptr<Mesh> BuildFarWheels(const VehicleSpec& spec) {
    constexpr int kSteps = 10;
    constexpr float kRadii[]{0, 0.62f, 1, 1, 0.62f, 0};  // from the right of a wheel over its tread to its left
    const MeshBuilder::Look looks[]{{.color = {0.16f, 0.16f, 0.17f, 1}}, {.color = {0.4f, 0.41f, 0.43f, 1}}};
    MeshBuilder wheels;
    for (const AxleSpec& axle : spec.axles) {
        const Vector3 hub(axle.halfTrack, spec.wheels.radius - spec.originHeight, axle.z);
        const float halfWidth = spec.wheels.width * (axle.twinTyres ? 0.9f : 0.5f);
        const auto point = [&](int step, int ring) {
            const Vector3 spoke = TurnAbout(kRight, 360.0f / kSteps * static_cast<float>(step % kSteps)) * kUp;
            return hub + kRight * (ring < 3 ? halfWidth : -halfWidth) + spoke * spec.wheels.radius * kRadii[ring];
        };
        // Six rings make five strips; the innermost on each side, 0 and 4, take the second look,
        // that of the light disc. The step wraps round in the lambda above, so the drum closes
        // exactly.
        wheels.Grid(kSteps, static_cast<int>(std::size(kRadii)) - 1, point, [](int, int ring) { return ring == 0 || ring == 4; });
    }
    wheels.Mirror();
    return wheels.Finish(60, looks);
}

// The bonnet's middle swells to a dome.
void AddDome(Mesh& bonnet) {
    constexpr float kHeight = 0.06f;  // m
    BlendShape::Frame frame;
    for (const Vector3& position : bonnet.Positions()) {
        // 0 in the middle and 1 at the edge. Across, the swelling is full up to a quarter of the
        // way out and gone at three quarters; lengthwise it is full up to half and gone at the
        // edge.
        const Vector3 share = glm::abs(position - bonnet.bounds.Center()) / bonnet.bounds.Half();
        frame.offsets.push_back(kUp * kHeight * SmoothStep(1.5f - 2 * share.x) * SmoothStep(2 - 2 * share.z));
    }
    // The frame needs one offset for each vertex, in their order. AddSkinnedBonnet sets the weight
    // of shape 0, so this has to be the mesh's first shape.
    bonnet.shapes.push_back({"Dome", {frame}});
}

// Puts the meshes of a body into the vehicle's tree, and notes what the later steps need.
class BodyFitter {
public:
    BodyFitter(SceneObject& root, const VehicleSpec& spec) : spec(spec), body(root.AddChild("Body")), parts(root.AddChild("Parts")) {}

    // The panels come first because AddDetailLevels copies the list that they fill. The spare
    // wheel and the light bar are not in that list, so the far body does not stand in for them.
    VehicleLooks Fit() {
        looks.body = &body;
        for (const PanelMesh& panel : BuildPanels(spec.body, skin, spec.originHeight)) AddPanel(panel);
        AddDetailLevels();
        if (spec.spareWheel != Vector3()) AddSpareWheel();
        if (spec.body.lightBar != Vector3()) AddLightBar();
        return looks;
    }

private:
    void AddPanel(const PanelMesh& panel) {
        if (panel.panel == Panel::Hood && spec.body.cuts.skinnedHood) return AddSkinnedBonnet(panel);
        auto& visual = HolderOf(panel).Add<MeshVisual>();
        visual.mesh = panel.mesh;
        const bool cabin = panel.panel == Panel::Cabin;  // its walls face inward only, so that one sees in where a door is gone
        visual.materials = {cabin ? Cabin() : paint, glass};
        visual.castsShadow = !cabin;
        for (const PanelMesh::Lens& lens : panel.lenses) {
            // The slot is the count before the material is added: after paint and glass the first
            // lens takes 2, the next one 3.
            looks.lenses.push_back({lens.lamp, lens.position, &visual, static_cast<int>(visual.materials.size())});
            visual.materials.push_back(lens.frame ? Glow(livery, *lens.frame) : Glow());
        }
        if (panel.panel != Panel::Boom) looks.panels.push_back(&visual);
        near.insert(panel.panel == Panel::Shell ? near.begin() : near.end(), &visual);  // the first tells the size on the screen
    }

    // The object for a panel's mesh. Where the panel turns, it hangs below one that stands at the hinge.
    SceneObject& HolderOf(const PanelMesh& panel) {
        SceneObject& object = (panel.hinge ? parts : body).AddChild(kPanelNames[static_cast<int>(panel.panel)]);
        if (!panel.hinge && panel.panel != Panel::Boom) return object;

        // The boom's hinge is given from the road and a panel's in the vehicle's frame, so only
        // the former is lowered: for the recovery truck from 1.76 to 0.96 m.
        const Vector3 pivot = panel.hinge ? panel.hinge->position : spec.body.boomHinge - kUp * spec.originHeight;
        if (panel.hinge) {
            const Bounds box = ColliderOf(panel, spec);
            looks.parts.push_back({&object, *panel.hinge, Bounds(box.Center() - pivot, box.Half())});
        } else {
            looks.boom = &object;
        }
        object.SetLocalPosition(pivot);
        SceneObject& holder = object.AddChild(object.name + "_Mesh");
        // Undoes the shift to the hinge, so that the vertices stay in the vehicle's frame while
        // the object above turns about the pivot.
        holder.SetLocalPosition(-pivot);
        return holder;
    }

    void AddSkinnedBonnet(const PanelMesh& panel) {
        AddDome(*panel.mesh);
        auto& visual = HolderOf(panel).Add<SkinVisual>();
        visual.mesh = panel.mesh;
        visual.materials = {paint};
        visual.localBounds = panel.mesh->bounds;
        visual.localBounds.Grow(0.3f);
        visual.SetShapeWeight(0, 50);
        looks.skinnedBonnet = &visual;
        near.emplace_back(&visual);
    }

    void AddDetailLevels() {
        auto& far = body.AddChild("Far Body").Add<MeshVisual>();
        far.mesh = BuildFarBody(spec.body, skin, spec.originHeight);
        far.materials = {paint};
        // The far body fills two levels so that the wheels can change later than the body does:
        // AddFarWheels puts the real ones into the first two levels and the coarse ones into the
        // last.
        body.Add<DetailLevels>().levels = {{kCoarseBody, near}, {kCoarseWheels, {&far}}, {0, {&far}}};
    }

    void AddSpareWheel() {
        SceneObject& spare = body.AddChild("Spare Wheel");
        spare.SetLocalPosition(spec.spareWheel);
        spare.SetLocalRotation(TurnAbout(kUp, 90));
        auto& wheel = spare.Add<MeshVisual>();
        wheel.mesh = WheelMesh(spec, false);
        wheel.materials = WheelMaterials(spec.wheels.radius, spec.wheels.width);
    }

    void AddLightBar() {
        MeshBuilder shape;
        shape.RoundedBox(0, {0.42f, 0.085f, 0.22f}, 0.035f, 1);
        const std::shared_ptr<Mesh> mesh = shape.Finish();
        for (const float side : {-1.0f, 1.0f})
            looks.beacons.push_back(AddBeacon(body, (spec.body.lightBar - kUp * spec.originHeight) * Vector3(side, 1, 1), mesh));
    }

    // The members are built in the order in which they stand here: the skin needs the spec, the
    // livery needs the skin, and the paint needs the livery.
    const VehicleSpec& spec;
    SceneObject &body, &parts;
    const BodySurface skin{spec.body, ArchesOf(spec), spec.originHeight};
    const Livery livery = PaintLivery(spec.body, skin);
    const std::shared_ptr<Material> paint = BodyPaint(spec.body.paint, livery), glass = Glass();
    std::vector<Ref<Visual>> near;  // what the far body stands in for
    VehicleLooks looks;
};

}

VehicleLooks content::AddBodyLooks(SceneObject& root, const VehicleSpec& spec) { return BodyFitter(root, spec).Fit(); }

void content::AddWheelLooks(SceneObject& models, const VehicleSpec& spec) {
    const std::vector<std::shared_ptr<Material>> materials = WheelMaterials(spec.wheels.radius, spec.wheels.width);
    std::shared_ptr<Mesh> meshes[2];  // single and twin, each shared by all its wheels
    for (std::size_t i = 0; i < models.Children().size(); ++i) {
        SceneObject& model = *models.Children()[i];
        // Expects two models to an axle, in the order of the axles: children 2 and 3 belong to
        // axle 1.
        const bool twin = spec.axles[i / 2].twinTyres;
        std::shared_ptr<Mesh>& mesh = meshes[twin];
        if (!mesh) mesh = WheelMesh(spec, twin);

        SceneObject& wheel = model.AddChild("Wheel");
        // Both sides share one mesh, so the wheels at negative x are turned round to show their
        // outer face.
        if (model.LocalPosition().x < 0) wheel.SetLocalRotation(TurnAbout(kUp, 180));
        auto& visual = wheel.Add<MeshVisual>();
        visual.mesh = mesh;
        visual.materials = materials;
    }
}

void content::MakeCheapToDraw(SceneObject& root) {
    const auto simplify = [](const std::shared_ptr<Mesh>& mesh) {
        if (mesh && Graphics::HasDevice()) mesh->AddCoarseLevels();
    };
    root.Each<MeshVisual>(
        [&](MeshVisual& visual) {
            visual.batched = true;
            simplify(visual.mesh);
        },
        Inactive::Include);
    root.Each<SkinVisual>(
        [&](SkinVisual& skin) {
            skin.batched = skin.bones.empty();  // a figure moves all the time, and would have the whole cabin uploaded with it
            simplify(skin.mesh);
        },
        Inactive::Include);
}

// Needs the levels that AddBodyLooks made and a child "Wheel Models" that already holds its
// visuals, since a wheel added later would be in no level.
void content::AddFarWheels(SceneObject& root, const VehicleSpec& spec, const VehicleLooks& looks) {
    std::vector<DetailLevels::Level>& levels = looks.body->Get<DetailLevels>()->levels;
    root.FindChild("Wheel Models")
        ->Each<Visual>(
            [&](Visual& wheel) {
                for (const int level : {0, 1}) levels[level].visuals.emplace_back(&wheel);
            },
            Inactive::Include);
    auto& far = root.AddChild("Far Wheels").Add<MeshVisual>();
    far.mesh = BuildFarWheels(spec);
    far.materials = {Plain(Color{1}, 0.7f)};
    levels.back().visuals.emplace_back(&far);
}
