/*
 * Hangs a coarser visual under the near one and sets when it takes over. Mesh, materials and
 * shadow of the near visual are read here, so they must be set before.
 */
#include "content/scenery/FarLevel.h"

#include "engine/core/SceneObject.h"
#include "engine/render/DetailLevels.h"
#include "engine/render/MeshVisual.h"

using namespace engine;

void content::AddFarLevel(MeshVisual& near, std::shared_ptr<Mesh> mesh, float distance) {
    constexpr float kHeightPerMetre = 1.15f;  // of a view of 60 degrees
    const float radius = glm::length(near.mesh->bounds.Half());

    auto& far = near.Host().AddChild("Far").Add<MeshVisual>();
    far.mesh = std::move(mesh);
    far.materials = near.materials;
    far.castsShadow = near.castsShadow;

    if (!near.Host().Get<DetailLevels>()) near.Host().Add<DetailLevels>().levels = {{.visuals = {&near}}};
    std::vector<DetailLevels::Level>& levels = near.Host().Get<DetailLevels>()->levels;
    // With a radius of 10 m and a distance of 130 m: 0.124.
    levels.back().height = 2 * radius / (kHeightPerMetre * (distance + radius));
    levels.push_back({.visuals = {&far}});
}
