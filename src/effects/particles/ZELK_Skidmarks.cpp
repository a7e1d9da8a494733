/*
 * Collects skidmark sections in a ring and keeps a mesh in step with them. AddSkidMark and Clean
 * change the ring and raise the updated flag; OnLateFrame first takes in a finished background
 * fill, then starts the next one or fills on the main thread. One fill at a time uses the buffers,
 * and the flag stays up while they are busy, so no change is lost. A fill that drawVersion has
 * outrun is thrown away when it arrives.
 */
#include "effects/particles/ZELK_Skidmarks.h"

#include <algorithm>

#include "engine/core/Log.h"
#include "engine/core/Tasks.h"
#include "engine/render/MeshVisual.h"
#include "vehicle/ZELK_SceneManager.h"

using namespace engine;

void ZELK_Skidmarks::OnCreate() {
    Host().SetPosition({});  // the mesh holds places in the world
    skidmarks.assign(std::max(2, maxMarks), {});
    meshFilter = Host().Get<MeshVisual>();
    if (meshFilter) meshFilter->mesh = std::make_shared<Mesh>();
}

void ZELK_Skidmarks::OnEnable() { updated = true; }

// The new version makes a fill under way worthless, and the flag has the mesh rebuilt once late
// frames come again.
void ZELK_Skidmarks::OnDisable() {
    updated = true;
    ++drawVersion;
}

void ZELK_Skidmarks::OnDestroy() { cancellationTokenSource->request_stop(); }

// The oldest stored section doesn't count, because the next one takes its slot. With a ring of 4
// and 6 marks, sections 3 to 5 are present; section 2 shares slot 2 with the coming section 6, and
// as its predecessor would be overwritten while still being read.
bool ZELK_Skidmarks::IsPresent(int index) const { return index >= 0 && index < numMarks && index > numMarks - std::ssize(skidmarks); }

int ZELK_Skidmarks::AddSkidMark(Vector3 position, Vector3 normal, float intensity, float width, int lastIndex) {
    if (skidmarks.empty() || intensity < 0 || NearlyEqual(position, Vector3()) || NearlyEqual(normal, Vector3())) return -1;
    MarkSection* const previous = IsPresent(lastIndex) ? &Section(lastIndex) : nullptr;
    // The tyre has hardly moved: the mark keeps its end, and the caller goes on with the same
    // number. The default 0.04 m2 means 0.2 m.
    if (previous && SquaredDistance(position, previous->pos) < minDistance) return lastIndex;

    MarkSection& section = Section(numMarks);
    section.pos = position + normal * groundOffset;
    section.normal = normal;
    section.intensity = std::min(intensity, 1.0f);
    // A number that is no longer present begins a new mark. The edges of such a first section stay
    // as the slot had them, which is harmless to Fill: it draws no quad toward this section, and
    // the next one sets them.
    section.lastIndex = previous ? lastIndex : -1;
    if (previous) {
        const Vector3 left = NormalizedOrZero(glm::cross(section.pos - previous->pos, normal));
        section.tangent = {left, 1};
        section.posl = section.pos + left * (width / 2);
        section.posr = section.pos - left * (width / 2);

        // The first section of a mark had no direction to find its edges by.
        if (previous->lastIndex == -1) {
            previous->tangent = section.tangent;
            previous->posl = section.posl;
            previous->posr = section.posr;
        }
    }
    updated = true;
    return numMarks++;
}

void ZELK_Skidmarks::Clean() {
    numMarks = 0;
    updated = true;
    ++drawVersion;
    // Cleared here, since OnLateFrame returns without touching the mesh while there are no marks.
    if (meshFilter && meshFilter->mesh) meshFilter->mesh->Clear();
}

void ZELK_Skidmarks::OnLateFrame() {
    if (Tasks::Ready(*backgroundFill)) FinishBackgroundFill();
    if (!updated || BuffersBusy()) return;
    updated = false;
    if (numMarks == 0) return;  // the mesh is empty already, and a ground that nobody slides on needs no buffers
    if (threadingFailed || !ZELK_SceneManager::CanUseMultithreading()) RebuildOnMainThread();
    else StartBackgroundFill();
}

void ZELK_Skidmarks::EnsureBuffers() {
    if (*buffers) return;
    *buffers = std::make_shared<Buffers>(Buffers{skidmarks, ZELK_SkidmarkMesh(skidmarks.size())});
    ApplyBuffers(skidmarks.size());  // empty quads: the mesh takes its full size now, not a little more with every section
}

void ZELK_Skidmarks::RebuildOnMainThread() {
    EnsureBuffers();
    ApplyBuffers((*buffers)->arrays.Fill(skidmarks, numMarks));
}

// The worker reads a copy, because AddSkidMark may change the ring meanwhile. It captures the
// shared buffers and the count, not this component.
void ZELK_Skidmarks::StartBackgroundFill() {
    static TaskGate gate(2);
    EnsureBuffers();
    (*buffers)->drawSnapshot = skidmarks;
    filledVersion = drawVersion;
    *backgroundFill = Tasks::Start(gate, cancellationTokenSource->get_token(),
                                   [owned = *buffers, marks = numMarks] { return owned->arrays.Fill(owned->drawSnapshot, marks); });
}

void ZELK_Skidmarks::FinishBackgroundFill() {
    try {
        // get() rethrows what the worker threw and leaves the future invalid, which ends
        // BuffersBusy. OnLateFrame can therefore begin the next fill in the same call, also after
        // a failure.
        const std::size_t quads = backgroundFill->get();
        if (filledVersion == drawVersion) ApplyBuffers(quads);
    } catch (const std::exception& failure) {
        Log::Warning(std::string("ZELK skidmark background rebuild failed; using the main thread. ") + failure.what());
        threadingFailed = updated = true;
        buffers->reset();
    }
}

void ZELK_Skidmarks::ApplyBuffers(std::size_t quads) {
    Mesh* const mesh = meshFilter ? meshFilter->mesh.get() : nullptr;
    if (!mesh) return;
    const ZELK_SkidmarkMesh& arrays = (*buffers)->arrays;
    const std::size_t vertices = quads * ZELK_SkidmarkMesh::kQuadVertices;
    mesh->SetPositions({arrays.meshVertices.data(), vertices});
    mesh->SetNormals({arrays.meshNormals.data(), vertices});
    mesh->SetTangents({arrays.meshTangents.data(), vertices});
    mesh->SetColors({arrays.meshColors.data(), vertices});
    mesh->SetUvs({arrays.meshUVs.data(), vertices});
    mesh->SetTriangles({arrays.meshTriangles.data(), quads * ZELK_SkidmarkMesh::kQuadIndices});
    mesh->RecalculateBounds();
}
