/*
 * Pushes the vertices of a mesh into dents and mends the normals afterwards. The functions keep no
 * state: they work on spans that run in parallel, one entry per vertex, and change vertices or
 * normals in place. BuildSeamNormalGroups finds the repeated vertices whose normals belong
 * together, and WeldSeams uses those groups to give each of them one shared normal. BlendNormals
 * then weighs recomputed against authored normals by how far each vertex has moved, with a quick
 * series for the common case and BlendNormal for the rest.
 */
#include "damage/ZELK_DentMath.h"

#include <algorithm>
#include <cassert>
#include <cmath>
#include <numeric>
#include <tuple>

using namespace engine;

namespace {

constexpr float kUnmovedSqr = 1e-10f;  // m2

template <class Vector>
auto Squared(Vector v) {
    return glm::dot(v, v);
}

// Of the vertices at one place, each joins the first group that it agrees with.
void SplitByNormal(std::span<const int> coincident, std::span<const Vector3> normals, std::vector<std::vector<int>>& groups) {
    // Groups before this index belong to other places and must not be joined. It is an index and
    // not an iterator because push_back may move the storage.
    const auto first = std::ssize(groups);
    for (const int vertex : coincident) {
        const auto group = std::find_if(groups.begin() + first, groups.end(), [&](const std::vector<int>& members) {
            // Compared with the first member only. The limit is about 2.6 degrees, so of normals
            // at 0, 2 and 4 degrees the first two join and the third starts its own group.
            return glm::dot(normals[members.front()], normals[vertex]) >= ZELK_DentMath::SEAM_NORMAL_AGREEMENT;
        });
        if (group == groups.end()) groups.push_back({vertex});
        else group->push_back(vertex);
    }
}

}

bool ZELK_DentMath::AnyVertexInRadius(std::span<const Vector3> vertices, Vector3 point, float radiusSqr) {
    return std::ranges::any_of(vertices, [&](const Vector3& vertex) { return Squared(vertex - point) <= radiusSqr; });
}

Vector3 ZELK_DentMath::NearestVertex(std::span<const Vector3> vertices, Vector3 point) {
    if (vertices.empty()) return {};
    return std::ranges::min(vertices, {}, [&](const Vector3& vertex) { return Squared(vertex - point); });
}

void ZELK_DentMath::Push(std::span<Vector3> vertices, std::span<const Vector3> undamaged, const ZELK_Dent& dent) {
    assert(vertices.size() == undamaged.size());
    for (std::size_t i = 0; i < vertices.size(); ++i) {
        const float distanceSqr = Squared(dent.point - vertices[i]);
        if (distanceSqr > dent.radius * dent.radius) continue;
        // With a radius of 0.5 m, a vertex 0.2 m from the middle takes 0.6 of the push.
        vertices[i] += dent.push * std::max(1 - std::sqrt(distanceSqr) / dent.radius, 0.0f);

        // The limit holds for the sum of all dents, not for this one: at a limit of 0.1 m, a
        // vertex already 0.08 m out and pushed 0.05 m further the same way stops at 0.1 m.
        const Vector3 offset = vertices[i] - undamaged[i];
        if (dent.limit > 0 && Squared(offset) > dent.limit * dent.limit) vertices[i] = undamaged[i] + NormalizedOrZero(offset) * dent.limit;
    }
}

std::vector<std::vector<int>> ZELK_DentMath::BuildSeamNormalGroups(std::span<const Vector3> verts, std::span<const Vector3> normals) {
    if (verts.size() != normals.size()) return {};
    std::vector<int> order(verts.size());
    std::iota(order.begin(), order.end(), 0);
    // Brings equal places next to each other. The index as last key fixes which vertex founds a
    // group, and keeps the members in ascending order.
    std::ranges::sort(order, {}, [&](int i) { return std::tuple(verts[i].x, verts[i].y, verts[i].z, i); });

    std::vector<std::vector<int>> groups;
    for (auto first = order.begin(); first != order.end();) {
        // Places must match exactly; the groups are therefore meant to be built from vertices that
        // no dent has moved apart.
        const auto last = std::find_if(first + 1, order.end(), [&](int i) { return verts[i] != verts[*first]; });
        if (last - first > 1) SplitByNormal({first, last}, normals, groups);
        first = last;
    }
    // Vertices that agreed with no other at their place are left as groups of one, which have
    // nothing to weld.
    std::erase_if(groups, [](const std::vector<int>& members) { return members.size() < 2; });
    std::ranges::sort(groups);
    return groups;
}

void ZELK_DentMath::WeldSeams(std::span<Vector3> normals, std::span<const std::vector<int>> groups) {
    constexpr float kCancelledSqr = 1e-12f;
    for (const std::vector<int>& members : groups) {
        Vector3 sum;
        for (const int vertex : members) sum += normals[vertex];
        // Opposite normals cancel out and leave no direction to normalize, so these members keep
        // their own.
        if (Squared(sum) < kCancelledSqr) continue;
        const Vector3 shared = glm::normalize(sum);
        for (const int vertex : members) normals[vertex] = shared;
    }
}

void ZELK_DentMath::BlendNormals(std::span<Vector3> normals, std::span<const Vector3> authored, std::span<const Vector3> vertices,
                                 std::span<const Vector3> undamaged, float range) {
    assert(authored.size() == normals.size() && vertices.size() == normals.size() && undamaged.size() == normals.size());
    // The short cuts stay clear of both ends of the range by more than rounding, so that BlendNormal alone decides there.
    constexpr double kBelow = 0.999999, kAbove = 1.000001;
    const float rangeSqr = range * range;
    for (std::size_t i = 0; i < normals.size(); ++i) {
        // Beyond the range no branch applies and the recomputed normal stays. With a range of zero
        // that holds for every moved vertex, so the division by range is not reached.
        const double movedSqr = Squared(glm::dvec3(vertices[i]) - glm::dvec3(undamaged[i]));
        if (movedSqr < kUnmovedSqr * kBelow) {
            normals[i] = authored[i];
        } else if (movedSqr <= rangeSqr * kAbove) {
            const bool wellInside = movedSqr > kUnmovedSqr * kAbove && movedSqr < rangeSqr * kBelow;
            Vector3 blended;
            // For a range of 0.02 m, a vertex moved by 0.005 m is turned a quarter of the way from
            // authored to recomputed.
            if (!wellInside || !TrySlerpNormalSeries(authored[i], normals[i], std::sqrt(movedSqr) / range, blended))
                blended = BlendNormal(authored[i], normals[i], vertices[i], undamaged[i], rangeSqr, 1 / range);
            normals[i] = blended;
        }
    }
}

Vector3 ZELK_DentMath::BlendNormal(Vector3 authored, Vector3 recomputed, Vector3 position, Vector3 undamaged, float rangeSqr,
                                   float inverseRange) {
    const float movedSqr = Squared(position - undamaged);
    // Tested before the range, so that an unmoved vertex gets its authored normal even if the
    // range is zero.
    if (movedSqr <= kUnmovedSqr) return authored;
    if (movedSqr >= rangeSqr) return recomputed;
    return NormalizedOrZero(Slerp(authored, recomputed, std::sqrt(movedSqr) * inverseRange));
}

bool ZELK_DentMath::TrySlerpNormalSeries(Vector3 from, Vector3 to, double t, Vector3& result) {
    constexpr double kMinCosine = 0.85;
    const glm::dvec3 a(from), b(to);
    const auto isUnit = [](const glm::dvec3& v) { return Squared(v) > 0.9999 && Squared(v) < 1.0001; };
    const double cosine = glm::dot(a, b);
    result = {};
    // Written as a negation so that a cosine that is not a number is refused too. The caller then
    // has to interpolate another way; result is zero.
    if (!(cosine >= kMinCosine) || !isUnit(a) || !isUnit(b)) return false;

    // Taylor series of acos(1 - x) squared, and of sin(s theta) / sin(theta).
    const double x = std::max(1 - cosine, 0.0);
    const double thetaSqr = x * (2 + x * (1.0 / 3 + x * (4.0 / 45)));
    // Needs no division by the sine, which would fail for equal normals; there the weight is
    // simply s.
    const auto weight = [&](double s) { return s * (1 + (1 - s * s) * thetaSqr * (1.0 / 6 + (7 - 3 * s * s) * thetaSqr * (1.0 / 360))); };

    const glm::dvec3 v = weight(1 - t) * a + weight(t) * b;
    if (!(Squared(v) > 0.5)) return false;
    result = Vector3(glm::normalize(v));
    return true;
}
