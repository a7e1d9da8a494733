#include "content/workshop/WorkshopView.h"

#include <cmath>

#include "camera/ZELK_ShowroomCamera.h"
#include "engine/core/Screen.h"
#include "engine/core/Time.h"
#include "engine/math/Rotation.h"
#include "engine/render/Camera.h"
#include "engine/ui/Element.h"
#include "vehicle/ZELK_SceneManager.h"

using namespace engine;
using content::WorkshopView;

constexpr float kFieldOfView = 49;  // degrees that hold a vehicle from the side

void WorkshopView::TurnTo(Vector2 angles) {
    goal = angles;
    turning = true;
}

void WorkshopView::OnEnable() { turning = true; }

void WorkshopView::OnLateFrame() {
    ZELK_Camera* const playerCamera = ZELKSceneManager().activePlayerCamera.get();
    if (playerCamera && playerCamera->ActiveAndEnabled() && playerCamera->cameraTarget.playerVehicle) {
        if (!rig) TakeOver(*playerCamera);
        if (turning) Turn();
        turned = rig->actualCamera;
    } else if (Camera* camera = Camera::Main(); camera && camera->Host().Parent() && camera->Host().Parent()->Get<ZELK_ShowroomCamera>()) {
        turned = camera;
    }
    if (turned) LookPastPanel(*turned);
}

void WorkshopView::TakeOver(ZELK_Camera& playerCamera) {
    rig = &playerCamera;
    modeBefore = rig->cameraMode;
    angleBefore = std::exchange(rig->TPSMinimumFOV, kFieldOfView);
    now = {ToEuler(rig->Host().Rotation()).y - ToEuler(rig->GetPlayerRotation()).y, goal.y};
}

void WorkshopView::Turn() {
    constexpr float kRate = 7, kArrived = 0.2f;  // 1/s, degrees
    const Vector2 way(Wrap180(goal.x - now.x), goal.y - now.y);
    now += way * (1 - std::exp(-kRate * Time::UnscaledDelta()));
    turning = glm::length(way) > kArrived;
    rig->ApplyActivityOpeningOrbit(rig->cameraTarget.playerVehicle.get(), now);
}

void WorkshopView::LookPastPanel(const Camera& camera) const {
    const Element& plate = *panel->Get<Element>();
    const float covered = static_cast<float>(Screen::width) - plate.ToScreen({plate.Area().x, 0}).x;  // pixels
    const float tangent = std::tan(glm::radians(camera.fieldOfView) / 2) * covered / static_cast<float>(std::max(Screen::height, 1));
    camera.Host().SetRotation(TurnAbout(kUp, glm::degrees(std::atan(tangent))) * camera.Host().Parent()->Rotation());
}

void WorkshopView::OnDisable() {
    if (const Camera* camera = std::exchange(turned, nullptr).get()) camera->Host().SetLocalRotation({});
    ZELK_Camera* const borrowed = std::exchange(rig, nullptr).get();
    if (!borrowed) return;
    borrowed->TPSMinimumFOV = angleBefore;
    borrowed->SeedTPSOrbit(0, 0);
    using Mode = ZELK_Camera::CameraMode;
    if (borrowed->cameraMode == Mode::TPS && modeBefore != Mode::CRASH && modeBefore != Mode::REPLAY) borrowed->cameraMode = modeBefore;
}
