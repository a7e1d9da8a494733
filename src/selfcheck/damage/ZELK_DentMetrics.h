// How dented a body is, measured from outside. All lengths are in m. "Dent" metrics read the vertices that the damage module holds,
// "live" ones those that are drawn; both against the authored shape.
#pragma once

#include <span>
#include <vector>

#include "engine/math/Vector.h"

namespace engine {
class SceneObject;
}
class ZELK_Damage;

namespace ZELK_DentMetrics {

using Vertices = std::span<const engine::Vector3>;
using Profile = std::vector<float>;  // by mesh

struct FoldOver {
    int flipped = 0, total = 0;  // triangles
};

struct Seams {
    float mismatch = -1;  // the most that two vertices of a pair have moved apart; -1 without pairs
    int pairs = 0;        // of vertices of different meshes that lay together
};

float MaxVertexDrift(Vertices a, Vertices b);  // the largest float when they are not equally many
float MaxAxisDrift(Vertices a, Vertices b);    // along one axis

float DentMean(const ZELK_Damage& damage);
float DentMax(const ZELK_Damage& damage);
float DentDepth(const ZELK_Damage& damage, int index);  // of one mesh; 0 for an index that is none
int DeepestDentMeshIndex(const ZELK_Damage& damage);    // -1: no vertex is displaced

float LiveMeshDelta(const ZELK_Damage& damage, int index);
float LiveMeshDeltaMax(const ZELK_Damage& damage);
Profile LiveMeshDeltaProfile(const ZELK_Damage& damage);
float ProfileMax(const Profile& profile);
float ProfileMaxDrift(const Profile& a, const Profile& b);  // -1 when they cannot be compared
int ProfileDentedCount(const Profile& profile, float threshold);

FoldOver CountFlippedTriangles(const ZELK_Damage& damage);
Seams MaxSeamDisplacementMismatch(const ZELK_Damage& damage, const engine::SceneObject& car);

}
