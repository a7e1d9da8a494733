/*
 * Turns the player's camera to a wanted side of the vehicle and shifts the picture so that the
 * vehicle stands in the middle of the free screen. In each late frame the rig first gets a picture
 * angle that suits the free width, then a step of any running turn, and last the camera itself is
 * turned past the panel. OnDisable puts back the values that TakeOver saved.
 */
#include "content/workshop/WorkshopView.h"

#include <cmath>

#include "camera/ZELK_ShowroomCamera.h"
#include "content/panels/PanelKit.h"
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
    if (playerCamera && playerCamera->ActiveAndEnabled() && playerCamera->cameraTarget.playerVehicle) {
        // Must precede the next line, which overwrites the angle that TakeOver saves.
        if (!rig) TakeOver(*playerCamera);
        rig->TPSMinimumFOV = FittingAngle();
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
    angleBefore = rig->TPSMinimumFOV;
    now = {ToEuler(rig->Host().Rotation()).y - ToEuler(rig->GetPlayerRotation()).y, goal.y};
}

void WorkshopView::Turn() {
    constexpr float kRate = 7, kArrived = 0.2f;  // 1/s, degrees
    // The heading takes the shorter way round: from 170 to -170 it is 20 degrees, not -340.
    const Vector2 way(Wrap180(goal.x - now.x), goal.y - now.y);
    // The share covered depends on the time passed, not on the frame rate: 0.1 s covers 1 -
    // exp(-0.7), about half of the way.
    now += way * (1 - std::exp(-kRate * Time::UnscaledDelta()));
    turning = glm::length(way) > kArrived;
    rig->ApplyActivityOpeningOrbit(rig->cameraTarget.playerVehicle.get(), now);
}

Vector2 WorkshopView::Covered() const {
    const Element& plate = *panel->Get<Element>();
    const Rectangle area = plate.Area();
    const Vector2 corner = plate.ToScreen({area.x, area.y + area.height}), screen(Screen::width, std::max(Screen::height, 1));
    // With 1920 x 1080 and the panel's left edge at 1380, this gives 540 / 1080 = 0.5.
    return (kit::Upright() ? Vector2(0, corner.y) : Vector2(screen.x - corner.x, 0)) / screen.y;
}

// Holds a vehicle from the side, also on a screen of 4:3.
float WorkshopView::FittingAngle() const {
    constexpr float kUsual = 49, kNeeded = 1.1f;  // degrees, and the free width that they need
    const float free = static_cast<float>(Screen::width) / static_cast<float>(std::max(Screen::height, 1)) - Covered().x;
    // At 4:3 with 0.5 covered, 0.83 is free; 1.1 / 0.83 = 1.32 widens the angle from 49 to about
    // 62 degrees.
    const float narrower = std::max(kNeeded / std::max(free, 0.1f), 1.0f);
    return 2 * glm::degrees(std::atan(std::tan(glm::radians(kUsual) / 2) * narrower));
}

void WorkshopView::LookPastPanel(const Camera& camera) const {
    // The full picture height spans twice this tangent, and the middle of the free area lies half
    // the panel's width off centre, so the two factors cancel.
    const Vector2 tangent = std::tan(glm::radians(camera.fieldOfView) / 2) * Covered();
    const Quaternion aside = TurnAbout(kUp, glm::degrees(std::atan(tangent.x))),
                     down = TurnAbout(kRight, glm::degrees(std::atan(tangent.y)));
    // Starts from the parent's rotation, not the camera's own, or the turn would add up frame
    // after frame.
    camera.Host().SetRotation(aside * camera.Host().Parent()->Rotation() * down);
}

void WorkshopView::OnDisable() {
    if (const Camera* camera = std::exchange(turned, nullptr).get()) camera->Host().SetLocalRotation({});
    ZELK_Camera* const borrowed = std::exchange(rig, nullptr).get();
    if (!borrowed) return;
    borrowed->TPSMinimumFOV = angleBefore;
    borrowed->SeedTPSOrbit(0, 0);
    using Mode = ZELK_Camera::CameraMode;
    // A mode that was set to something other than TPS in the meantime stands, and a crash or
    // replay view is not brought back.
    if (borrowed->cameraMode == Mode::TPS && modeBefore != Mode::CRASH && modeBefore != Mode::REPLAY) borrowed->cameraMode = modeBefore;
}
