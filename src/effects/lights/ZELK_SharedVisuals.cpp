/*
 * Makes and looks after what several light effects have in common: the camera, a container object,
 * and the meshes, materials and renderers placed in it. Container and camera are looked up or
 * created on demand and then remembered. A renderer is built from a mesh and a material made
 * beforehand, and hangs below the container.
 */
#include "effects/lights/ZELK_SharedVisuals.h"

#include "effects/lights/ZELK_MeshArrays.h"
#include "engine/core/Assets.h"
#include "engine/core/Time.h"
#include "engine/core/World.h"
#include "engine/render/Camera.h"
#include "engine/render/MeshVisual.h"
#include "engine/render/Shader.h"
#include "vehicle/ZELK_SceneManager.h"

using namespace engine;

Camera* ZELK_SharedVisuals::ResolveCamera() {
    // A camera that is gone is looked up at once, without waiting for the interval to end.
    if (_sharedCamera && Time::UnscaledNow() < _nextCameraRefreshAt) return _sharedCamera.get();
    _nextCameraRefreshAt = Time::UnscaledNow() + CameraRefreshSeconds;
    if (!_sceneManager) _sceneManager = World::Find<ZELK_SceneManager>();
    // The scene manager's active camera takes precedence over the main one; the result may still
    // be null.
    _sharedCamera = _sceneManager && _sceneManager->activeMainCamera ? _sceneManager->activeMainCamera.get() : Camera::Main();
    return _sharedCamera.get();
}

SceneObject& ZELK_SharedVisuals::VisualsContainer() {
    // Made again if the former container has been destroyed.
    if (!_visualsContainer) _visualsContainer = &World::Create(containerName);
    return *_visualsContainer;
}

MeshVisual& ZELK_SharedVisuals::NewRenderer(std::string name, std::shared_ptr<Mesh> mesh, std::shared_ptr<Material> material) {
    auto& renderer = VisualsContainer().AddChild(std::move(name)).Add<MeshVisual>();
    renderer.mesh = std::move(mesh);
    renderer.materials = {std::move(material)};
    renderer.castsShadow = renderer.receivesShadow = false;
    renderer.batched = true;
    // Starts hidden, so that nothing is drawn at the origin before the caller has placed it.
    renderer.SetEnabled(false);
    return renderer;
}

std::shared_ptr<Mesh> ZELK_SharedVisuals::NewMesh(std::string name, const ZELK_MeshArrays& arrays) {
    auto mesh = std::make_shared<Mesh>();
    mesh->name = std::move(name);
    mesh->SetPositions(arrays.vertices);
    mesh->SetNormals(arrays.normals);
    mesh->SetColors(arrays.colors);
    mesh->SetTriangles(arrays.triangles);
    mesh->RecalculateBounds();
    return mesh;
}

std::shared_ptr<Material> ZELK_SharedVisuals::NewMaterial(std::string name, const char* shaderName) {
    const std::shared_ptr<Shader> shader = Assets::Load<Shader>(shaderName);
    // Callers must be ready for null when the shader cannot be loaded.
    if (!shader) return nullptr;
    auto material = std::make_shared<Material>(shader);
    material->name = std::move(name);
    return material;
}

void ZELK_SharedVisuals::Destroy(Ref<MeshVisual>& renderer) {
    if (renderer) {
        renderer->SetEnabled(false);  // the object itself lasts until the end of the frame
        World::Destroy(&renderer->Host());
    }
    // Clears the caller's own reference, so its next check finds no renderer.
    renderer = nullptr;
}
