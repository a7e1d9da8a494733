#pragma once

#include <future>
#include <memory>
#include <stop_token>
#include <vector>

#include "effects/particles/ZELK_SkidmarkMesh.h"
#include "engine/core/Transient.h"
#include "vehicle/base/ZELK_GenericComponent.h"

namespace engine {
class MeshVisual;
}

// The skidmarks of all vehicles on one kind of ground: a ring of sections, shown by the mesh visual on the same object.
// After a change the mesh is filled anew, in the background where that is allowed.
class ZELK_Skidmarks : public ZELK_GenericComponent {
public:
    using MarkSection = ZELK_MarkSection;

    int maxMarks = 1024;         // sections in the ring, at least 2; counts at creation
    float groundOffset = 0.02f;  // m above the ground
    float minDistance = 0.04f;   // m2, the square of the least distance between two sections

    // Continues the mark that ends at lastIndex, or begins one with -1. Intensity 0..1, width in m.
    // Returns what to pass as lastIndex next time; -1 when the section was refused.
    int AddSkidMark(engine::Vector3 position, engine::Vector3 normal, float intensity, float width, int lastIndex);
    void Clean();
    int NumMarks() const { return numMarks; }

    void OnCreate() override;
    void OnEnable() override;
    void OnLateFrame() override;
    void OnDisable() override;
    void OnDestroy() override;

private:
    // All that a background fill touches. The fill shares its ownership, since the component may go first.
    struct Buffers {
        std::vector<MarkSection> drawSnapshot;
        ZELK_SkidmarkMesh arrays;
    };

    MarkSection& Section(int index) { return skidmarks[index % skidmarks.size()]; }
    bool IsPresent(int index) const;
    bool BuffersBusy() const { return backgroundFill->valid(); }

    void EnsureBuffers();
    void RebuildOnMainThread();
    void StartBackgroundFill();
    void FinishBackgroundFill();
    void ApplyBuffers(std::size_t quads);

    std::vector<MarkSection> skidmarks;  // the ring
    int numMarks = 0;                    // sections added since the last clean, and so the number of the next one
    bool updated = false;                // the mesh is out of date
    engine::Ref<engine::MeshVisual> meshFilter;

    engine::Transient<std::shared_ptr<Buffers>> buffers;
    engine::Transient<std::future<std::size_t>> backgroundFill;  // its number of quads
    engine::Transient<std::stop_source> cancellationTokenSource;
    int drawVersion = 0;           // grows whenever a fill that is under way becomes worthless
    int filledVersion = 0;         // under which the background fill began
    bool threadingFailed = false;  // from then on all fills run on the main thread
};
