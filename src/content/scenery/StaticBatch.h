#pragma once

#include <compare>
#include <initializer_list>
#include <map>
#include <span>

#include "content/scenery/ColoredMesh.h"
#include "content/scenery/Pattern.h"

namespace engine {
class SceneObject;
}

namespace content {

// Static batching. What stands close together becomes one mesh, so a thousand trees cost few calls.
class StaticBatch {
public:
    // The frame that shapes are given in, until the next one. Its place says to which mesh they belong.
    void StandAt(engine::Vector3 place, engine::Quaternion turn = {}, float scale = 1);

    void Box(engine::Vector3 center, engine::Vector3 size, engine::Color color);

    // A convex plane; front as in engine::Mesh. Only windows need texture coordinates, and only pieces of something round own normals.
    void Flat(std::span<const engine::Vector3> corners, engine::Color color, std::span<const engine::Vector2> uvs = {},
              std::span<const engine::Vector3> normals = {});

    // Turns a profile about the upright axis: x is the radius, y the height, from the top down. Roughness, 0..1, dents it.
    void Round(std::span<const engine::Vector2> profile, int sides, engine::Color top, engine::Color bottom, float roughness = 0);

    // With simpler collections, each piece is drawn from one of those when it is far away. Without, it loses its specks.
    struct Simpler {
        const StaticBatch& batch;
        float from;  // m
    };
    void Finish(engine::SceneObject& parent, std::initializer_list<Simpler> simpler = {}) const;

    bool castsShadow = true;

private:
    struct Place {
        int x, z;
        bool grows;  // in which case it has another material

        auto operator<=>(const Place&) const = default;
    };
    ColoredMesh& PieceFor(engine::Color color);
    void AddCorner(ColoredMesh& piece, engine::Vector3 position, engine::Vector3 normal, engine::Color color) const;

    std::map<Place, ColoredMesh> pieces;
    engine::Vector3 place;
    engine::Quaternion turn;
    float scale = 1;
};

}
