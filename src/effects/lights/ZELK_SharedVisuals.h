#pragma once

#include <memory>
#include <string>

#include "engine/core/Ref.h"

namespace engine {
class Camera;
class Material;
class Mesh;
class MeshVisual;
class SceneObject;
}

class ZELK_SceneManager;
struct ZELK_MeshArrays;

// What one effect of all vehicles shares when it is placed in the world instead of on a vehicle: a root of the scene for its
// objects, and the camera by whose distance it fades.
class ZELK_SharedVisuals {
public:
    static constexpr float CameraRefreshSeconds = 1;  // unscaled

    explicit ZELK_SharedVisuals(const char* containerName) : containerName(containerName) {}

    engine::Camera* ResolveCamera();          // null: the scene has none
    engine::SceneObject& VisualsContainer();  // made when the scene has none

    // On a new object in the container; switched off, and neither casting nor receiving shadows.
    engine::MeshVisual& NewRenderer(std::string name, std::shared_ptr<engine::Mesh> mesh, std::shared_ptr<engine::Material> material);

    static std::shared_ptr<engine::Mesh> NewMesh(std::string name, const ZELK_MeshArrays& arrays);
    static std::shared_ptr<engine::Material> NewMaterial(std::string name, const char* shaderName);  // null: no such shader
    static void Destroy(engine::Ref<engine::MeshVisual>& renderer);                                  // with its object, if it still has one

    void ResetStatics() { *this = ZELK_SharedVisuals(containerName); }

private:
    const char* containerName;
    engine::Ref<engine::SceneObject> _visualsContainer;
    engine::Ref<ZELK_SceneManager> _sceneManager;
    engine::Ref<engine::Camera> _sharedCamera;
    double _nextCameraRefreshAt = 0;  // s, unscaled
};
