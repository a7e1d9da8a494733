/*
 * Swaps tyre meshes for private copies and reshapes those copies as load and ground change.
 * BuildWheelMeshes fills `wheels` at the start and again after RefreshWheelModels; an entry holds
 * the copies of one wheel and its eased flattening. OnLateFrame rebuilds if asked, renews lost
 * device buffers, then lets DeformWheel turn the ground contact into a Stance or, without contact,
 * spring the wheel back through ResetVisual. DeformMesh skips a mesh whose ShapeKey still matches,
 * and otherwise passes it to the device or the processor. ReleaseWheelMeshes puts the sources
 * back, which has to happen before copies are built anew.
 */
#include "damage/tire/ZELK_TireDeformation.h"

#include <algorithm>
#include <unordered_set>

#include "engine/core/Log.h"
#include "engine/core/Strings.h"
#include "engine/core/Time.h"
#include "engine/render/ComputeShader.h"
#include "engine/render/DetailLevels.h"
#include "engine/render/Graphics.h"
#include "engine/render/MeshVisual.h"
#include "vehicle/car/ZELK_CarController.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;

namespace {

using Math = ZELK_TireDeformationMath;
using ShapeKey = ZELK_TireDeformation::ShapeKey;
using TireMesh = ZELK_TireDeformation::TireMesh;
using WheelVisual = ZELK_TireDeformation::WheelVisual;

// Tells the stand-ins of a vehicle for the distance, whose tyres stay round.
class FarLevels {
public:
    explicit FarLevels(const SceneObject& vehicle) {
        const auto add = [this](const DetailLevels& group) {
            for (const DetailLevels::Level& level : group.levels)
                for (const Ref<Visual>& visual : level.visuals) (&level == &group.levels.front() ? first : later).insert(visual.get());
        };
        vehicle.Each<DetailLevels>(add, Inactive::Include);
    }

    bool Hold(const Visual& visual) const {
        // A visual that the nearest level uses too is deformed, whatever the later levels or its
        // name say.
        if (first.contains(&visual)) return false;
        const std::string& name = visual.Host().name;
        return later.contains(&visual) || name.starts_with("__ZELK_LOD") || name.starts_with("LOD1") || name.starts_with("LOD2");
    }

private:
    std::unordered_set<const Visual*> first, later;
};

// The model of a lost wheel is hidden as a whole, until a repair shows it again.
bool IsPartOfWheel(const SceneObject& part, const SceneObject& model) {
    // Climbs from the part towards the model and gives up at the first inactive object on the way.
    // The model's own state is not asked, so a hidden wheel still yields its tyres. The part has
    // to lie under the model, or the climb would run past the topmost parent.
    return &part == &model || (part.Active() && IsPartOfWheel(*part.Parent(), model));
}

std::vector<MeshVisual*> CollectWheelFilters(const SceneObject& model, const FarLevels& farLevels) {
    std::vector<MeshVisual*> filters;
    const auto add = [&](MeshVisual& filter) {
        if (IsPartOfWheel(filter.Host(), model) && !farLevels.Hold(filter)) filters.push_back(&filter);
    };
    model.Each<MeshVisual>(add, Inactive::Include);
    return filters;
}

// In metres of the world. A mirrored wheel has a negative scale, but Build accepts only a radius
// above zero.
float VisualRadius(const ZELK_WheelCollider& wheel) { return wheel.FittedRadius() * std::abs(wheel.Host().WorldScale().y); }

// False also for a tyre that is shown round although it stands on the ground.
bool FindContact(const ZELK_WheelCollider& wheel, ZELK_WheelHit& hit) {
    // The ground is asked last, as the other tests need no hit. After false, `hit` must not be
    // used.
    if (!wheel.IsLive() || !wheel.alignWheels || wheel.deflated || !wheel.GetGroundHit(hit)) return false;
    // The squared length is tested: a normal shorter than about 0.71 is refused, so a zero one
    // does not reach the Stance.
    return Finite(hit.normal) && Finite(hit.point) && glm::dot(hit.normal, hit.normal) >= 0.5f;
}

void DeformOnProcessor(TireMesh& tire, const Matrix4& toWorld, const Matrix4& toLocal, const Math::Stance& stance, const ShapeKey& key) {
    const float band = Math::ContactBand(stance.radius, stance.compression);
    for (std::size_t i = 0; i < tire.rest.size(); ++i) {
        tire.vertices[i] = tire.rest[i];
        // The key holds the ground in the mesh's own frame, so a height costs one dot product and
        // no transform. The band here is at least as wide as the one in Deform, which also ends at
        // the height of the axle, so no point that Deform would move is passed over.
        if (tire.weights[i] <= 0 || key.plane + glm::dot(key.normal, tire.rest[i]) >= band) continue;
        const Vector3 point(toWorld * Vector4(tire.rest[i], 1));
        // Only the shift goes back to the mesh's frame. The 3x3 part of the matrix leaves out the
        // translation, which must not act on a difference.
        tire.vertices[i] += glm::mat3(toLocal) * (Math::Deform(point, stance, tire.centers[i]) - point);
    }
    tire.clone->SetPositions(tire.vertices);
    tire.clone->RecalculateNormals();
    tire.clone->RecalculateTangents();
    tire.clone->RecalculateBounds();
}

void DeformMesh(TireMesh& tire, const Math::Stance& stance) {
    const SceneObject& holder = tire.filter->Host();
    const Matrix4 toWorld = holder.LocalToWorld();
    // A vertex v lies at M v + p in the world, so its height n · (M v + p - contact) splits into
    // (transposed M times n) · v, the normal here, and n · (p - contact), the plane. Sliding over
    // flat ground without turning changes neither.
    const ShapeKey key{.normal = glm::transpose(glm::mat3(toWorld)) * stance.normal,
                       .plane = glm::dot(stance.normal, holder.Position() - stance.contact),
                       .compression = stance.compression,
                       .radius = stance.radius,
                       .bulge = stance.bulgeRatio};
    if (tire.cached && tire.cached->Matches(key)) return;

    if (tire.gpu) tire.gpu->Enqueue(toWorld, holder.WorldToLocal(), stance);
    else DeformOnProcessor(tire, toWorld, holder.WorldToLocal(), stance, key);
    // Stored only after a redraw, so the next comparison is with the shape that is shown. Changes
    // too small to redraw thus add up until they count, where a key renewed in each frame would
    // let a slow drift go unseen.
    tire.cached = key;
}

void RestoreOnProcessor(TireMesh& tire) {
    tire.clone->SetPositions(tire.rest);
    // Taken from the source instead of being recalculated, so that the authored shading returns
    // exactly.
    tire.clone->SetNormals(tire.source->Normals());
    tire.clone->SetTangents(tire.source->Tangents());
    tire.clone->bounds = tire.source->bounds;
}

// The tyres spring back at once: only the flattening is eased.
void ResetVisual(WheelVisual& visual) {
    // Zero means that the copies are at rest already, which spares a wheel in the air the same
    // work in each frame.
    if (visual.compression == 0) return;
    visual.compression = 0;
    for (TireMesh& tire : visual.meshes) {
        if (tire.gpu) tire.gpu->Restore();
        else RestoreOnProcessor(tire);
        // Otherwise a landing in the same stance would match the old key, and the tyre would stay
        // round.
        tire.cached.reset();
    }
}

}

// Each frame

void ZELK_TireDeformation::OnLateFrame() {
    if (rebuildPending) BuildWheelMeshes();

    std::optional<DebugGroup> gpuSampler;
    if (gpuActive) gpuSampler.emplace("ZELK Tire GPU");
    RenewLostMeshes();
    // The share of the remaining way to cover in this frame. At 15 per second and 1/60 s it is 1 -
    // exp(-0.25), about 0.22; two frames of half that length come to the same result, so the
    // easing does not depend on the frame rate.
    const float easing = 1 - std::exp(-std::max(1.0f, response) * Time::Delta());
    for (WheelVisual& visual : wheels)
        if (visual.wheel && visual.wheel->wheelModel) DeformWheel(visual, easing);
}

void ZELK_TireDeformation::DeformWheel(WheelVisual& visual, float easing) const {
    const ZELK_WheelCollider& wheel = *visual.wheel;
    ZELK_WheelHit hit;
    if (!FindContact(wheel, hit)) return ResetVisual(visual);

    // Twin tyres divide the load: 8000 N on a wheel with two of them is 4000 N for one. The count
    // is held at 1 or more to keep the division valid.
    const float radius = VisualRadius(wheel), load = wheel.NormalLoadN() / static_cast<float>(std::max(1, visual.tireCount));
    // The limit is a share of the radius: 0.12 of 0.35 m allows 0.042 m.
    const float target = Math::Compression(load, pressureBar, nominalPressureBar, tireStiffness, radius * maximumCompression);
    visual.compression += easing * (target - visual.compression);

    const Stance stance{.center = wheel.wheelModel->Position(),
                        .axle = NormalizedOrZero(wheel.wheelModel->Right()),
                        .contact = hit.point,
                        .normal = NormalizedOrZero(hit.normal),
                        .radius = radius,
                        .compression = visual.compression,
                        .bulgeRatio = sidewallBulge,
                        .beadRatio = visual.beadRatio};
    // A filter that has since been given another mesh is left alone.
    for (TireMesh& tire : visual.meshes)
        if (tire.IsShown()) DeformMesh(tire, stance);
}

bool ZELK_TireDeformation::ShapeKey::Matches(const ShapeKey& other) const {
    constexpr float kUnseen = 1e-5f;  // m
    // Radius and bulge are compared exactly, since they come from settings and scale and do not
    // drift as a pose does.
    return NearlyEqual(normal, other.normal) && std::abs(compression - other.compression) < kUnseen &&
           std::abs(plane - other.plane) < kUnseen && radius == other.radius && bulge == other.bulge;
}

bool ZELK_TireDeformation::TireMesh::IsShown() const { return filter && filter->mesh == clone; }

void ZELK_TireDeformation::OnDisable() {
    // The copies stay in their filters, round, so that work can go on once the component is
    // enabled again.
    for (WheelVisual& visual : wheels) ResetVisual(visual);
}

// The copies of the meshes

void ZELK_TireDeformation::OnStart() {
    // Settled once, because the copies are built to suit: with gpuActive set, RenewLostMeshes uses
    // `tire.gpu` without a test. It must not change while `wheels` holds meshes.
    gpuActive = useGpu && Graphics::HasCompute();
    BuildWheelMeshes();
}

// Whatever is wrong with one wheel leaves all of them round.
void ZELK_TireDeformation::BuildWheelMeshes() {
    // Cleared before the attempt, so that a failed build is not repeated until RefreshWheelModels
    // asks for it.
    rebuildPending = false;
    ZELK_CarController* const car = Host().FindAbove<ZELK_CarController>();
    if (!car) {
        Log::Error("Tire deformation needs a parent ZELK_CarController.");
    } else if (gpuActive && !deformationShader) {
        Log::Error("Tire GPU deformation needs an assigned compute shader.");
    } else {
        try {
            return BuildWheels(*car);
        } catch (const std::exception& error) {
            Log::Exception(error);
        }
    }
    // A failure halfway leaves earlier wheels with their copies shown, so these are taken back
    // before the component goes to rest.
    ReleaseWheelMeshes();
    SetEnabled(false);
}

void ZELK_TireDeformation::BuildWheels(ZELK_CarController& car) {
    // Gathered from the whole car, since a group of levels may sit above the wheel models.
    const FarLevels farLevels(car.Host());
    const auto build = [&](ZELK_WheelCollider& wheel) {
        if (!wheel.wheelModel || !wheel.alignWheels) return;
        auto profile = ZELK_TireMeshSetup::Build(wheel.wheelModel.get(), CollectWheelFilters(*wheel.wheelModel, farLevels),
                                                 VisualRadius(wheel), rubberMaterials, UsesRubberMaterialNames());
        // Entered before its meshes, so that ReleaseWheelMeshes finds the copies already shown if
        // a later mesh throws.
        wheels.push_back({.wheel = &wheel, .beadRatio = profile.beadRatio, .tireCount = profile.tireCount});
        for (ZELK_TireMeshSetup::MeshProfile& mesh : profile.meshes)
            if (mesh.deform) wheels.back().meshes.push_back(ShowCopy(std::move(mesh)));
    };
    car.Host().Each<ZELK_WheelCollider>(build, Inactive::Include);
    if (wheels.empty()) Log::Warning("Tire deformation found no wheel models. Assign wheel models and readable LOD0 tire meshes.");
}

TireMesh ZELK_TireDeformation::ShowCopy(ZELK_TireMeshSetup::MeshProfile profile) const {
    TireMesh tire{.filter = profile.filter,
                  .source = profile.filter->mesh,
                  .clone = std::make_shared<Mesh>(*profile.filter->mesh),
                  .rest = std::move(profile.rest),
                  .weights = std::move(profile.weights),
                  .centers = std::move(profile.centers)};
    tire.clone->name += " (Tire Deformation)";
    if (gpuActive) SendToDevice(tire);
    else tire.vertices = tire.rest;
    // Comes after SendToDevice, which may throw: the filter then still shows its source, and
    // nothing has to be undone.
    tire.filter->mesh = tire.clone;
    return tire;
}

void ZELK_TireDeformation::SendToDevice(TireMesh& tire) const {
    tire.gpu = std::make_shared<ZELK_TireGpuMesh>(tire.clone, *tire.source, deformationShader, tire.weights, tire.centers);
    // A car at rest would otherwise match its old key and keep the new, round buffers on show.
    tire.cached.reset();
}

// With a new device, all tyres are round.
void ZELK_TireDeformation::RenewLostMeshes() {
    // While compute is not available the lost buffers wait, and a later frame makes them anew.
    if (!gpuActive || !Graphics::HasCompute()) return;
    for (WheelVisual& visual : wheels)
        for (TireMesh& tire : visual.meshes)
            if (tire.gpu->IsLost()) SendToDevice(tire);
}

bool ZELK_TireDeformation::UsesRubberMaterialNames() const {
    // An empty list counts as none, just like a list of nulls, because all_of holds for an empty
    // range.
    return std::ranges::all_of(rubberMaterials, std::logical_not()) || detectedRubberMaterials == rubberMaterials;
}

void ZELK_TireDeformation::ReleaseWheelMeshes() {
    // A mesh that someone else has put into the filter stays. The sources are held by `wheels`, so
    // they go back before it is cleared; a second call finds nothing to do.
    for (const WheelVisual& visual : wheels)
        for (const TireMesh& tire : visual.meshes)
            if (tire.IsShown()) tire.filter->mesh = tire.source;
    wheels.clear();
}

void ZELK_TireDeformation::RefreshWheelModels() {
    // Released at once, while the filters still show the copies, and built in the next late frame.
    // Without the release, ShowCopy would take a flattened copy for the source.
    ReleaseWheelMeshes();
    rebuildPending = true;
}

void ZELK_TireDeformation::PrepareDetachedWheel(SceneObject* detachedWheel) {
    const auto showSource = [this](MeshVisual& filter) {
        // The detached model has filters of its own, so the tyre is recognised by the mesh it
        // shows. This needs the entries in `wheels`: after a release there is nothing left to
        // compare with.
        for (const WheelVisual& visual : wheels)
            for (const TireMesh& tire : visual.meshes)
                if (filter.mesh == tire.clone) filter.mesh = tire.source;
    };
    if (detachedWheel) detachedWheel->Each<MeshVisual>(showSource, Inactive::Include);
}

void ZELK_TireDeformation::LogMeasurements() const {
    for (const WheelVisual& visual : wheels)
        if (visual.wheel)
            Log::Info("Tire prototype | " + visual.wheel->Host().name + " | " + ToText(pressureBar, "F2") + " bar | " +
                      ToText(visual.wheel->NormalLoadN(), "F0") + " N | " + ToText(visual.compression * 1000, "F2") + " mm");
}
