#include "content/workshop/WorkshopView.h"

#include <cmath>

#include "engine/core/Screen.h"
#include "engine/core/Time.h"
#include "engine/math/Rotation.h"
#include "engine/render/Camera.h"
#include "engine/ui/Element.h"
#include "vehicle/ZELK_SceneManager.h"

using namespace engine;
using content::WorkshopView;

void WorkshopView::TurnTo(Vector2 angles) {
    goal = angles;
    turning = true;
}

void WorkshopView::OnEnable() { turning = true; }

void WorkshopView::OnLateFrame() {
    ZELK_Camera* const playerCamera = ZELKSceneManager().activePlayerCamera.get();
    if (!playerCamera || !playerCamera->ActiveAndEnabled() || !playerCamera->actualCamera || !playerCamera->cameraTarget.playerVehicle)
        return;
    if (!rig) TakeOver(*playerCamera);
    if (turning) Turn();
    LookPastPanel();
}

void WorkshopView::TakeOver(ZELK_Camera& playerCamera) {
    rig = &playerCamera;
    modeBefore = rig->cameraMode;
    now = {ToEuler(rig->Host().Rotation()).y - ToEuler(rig->GetPlayerRotation()).y, goal.y};
}

void WorkshopView::Turn() {
    constexpr float kRate = 7, kArrived = 0.2f;  // 1/s, degrees
    const Vector2 way(Wrap180(goal.x - now.x), goal.y - now.y);
    now += way * (1 - std::exp(-kRate * Time::UnscaledDelta()));
    turning = glm::length(way) > kArrived;
    rig->ApplyActivityOpeningOrbit(rig->cameraTarget.playerVehicle.get(), now);
}

void WorkshopView::LookPastPanel() {
    constexpr float kStepBack = 0.2f;  // of the distance, for a vehicle that is seen from the side
    const Element& plate = *panel->Get<Element>();
    const float covered = static_cast<float>(Screen::width) - plate.ToScreen({plate.Area().x, 0}).x;  // pixels
    const float tangent =
        std::tan(glm::radians(rig->actualCamera->fieldOfView) / 2) * covered / static_cast<float>(std::max(Screen::height, 1));

    SceneObject& eye = rig->actualCamera->Host();
    eye.SetRotation(TurnAbout(kUp, glm::degrees(std::atan(tangent))) * eye.Parent()->Rotation());
    eye.SetLocalPosition(-kForward * (kStepBack * rig->TPSDistance));
}

void WorkshopView::OnDisable() {
    ZELK_Camera* const borrowed = std::exchange(rig, nullptr).get();
    if (!borrowed || !borrowed->actualCamera) return;
    borrowed->actualCamera->Host().SetLocalRotation({});
    borrowed->actualCamera->Host().SetLocalPosition({});
    borrowed->SeedTPSOrbit(0, 0);
    using Mode = ZELK_Camera::CameraMode;
    if (borrowed->cameraMode == Mode::TPS && modeBefore != Mode::CRASH && modeBefore != Mode::REPLAY) borrowed->cameraMode = modeBefore;
}
