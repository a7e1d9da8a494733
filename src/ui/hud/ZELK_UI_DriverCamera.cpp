/*
 * Films the driver of the player's vehicle into a texture shown on a panel. The texture doubles as
 * the open state: Open creates it with a camera, Close releases both. BindCurrentDriver is the
 * gate for all of this; it finds the driver, the seat and the framing, and says whether there is
 * anyone to show. While open, OnLateFrame repeats that check each frame and draws at a limited
 * rate. While closed, it repeats it every half second to enable or disable the button.
 */
#include "ui/hud/ZELK_UI_DriverCamera.h"

#include <algorithm>

#include "effects/rig/ZELK_SeatedDriver.h"
#include "engine/core/Time.h"
#include "engine/core/World.h"
#include "engine/math/Rotation.h"
#include "engine/render/Camera.h"
#include "engine/render/Texture.h"
#include "engine/render/Visual.h"
#include "engine/ui/Button.h"
#include "ui/Widgets.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/base/ZELK_Events.h"
#include "vehicle/car/ZELK_CarController.h"

using namespace engine;
using DriverCamera = ZELK_UI_DriverCamera;

namespace {

// Height over width. It sizes the texture and also turns a width to be framed into the height it
// needs.
constexpr float kAspect = 9.0f / 16;
constexpr float kNearest = 0.03f, kFarthest = 8;  // m
constexpr double kAvailabilityPeriod = 0.5;       // s

}

void DriverCamera::OnEnable() {
    Close();
    ZELK_Events::OnVehicleChangedToVehicle.Add(*this, &DriverCamera::OnVehicleChanged);
    ZELK_Events::OnZELKSpawned.Add(*this, &DriverCamera::OnVehicleSpawned);
    ZELK_Events::OnZELKDestroyed.Add(*this, &DriverCamera::OnVehicleRemoved);
    ZELK_Events::OnZELKAIDestroyed.Add(*this, &DriverCamera::OnVehicleRemoved);
    RefreshAvailability();
}

void DriverCamera::OnDisable() {
    ZELK_Events::OnVehicleChangedToVehicle.Remove(*this, &DriverCamera::OnVehicleChanged);
    ZELK_Events::OnZELKSpawned.Remove(*this, &DriverCamera::OnVehicleSpawned);
    ZELK_Events::OnZELKDestroyed.Remove(*this, &DriverCamera::OnVehicleRemoved);
    ZELK_Events::OnZELKAIDestroyed.Remove(*this, &DriverCamera::OnVehicleRemoved);
    Close();
}

void DriverCamera::OnVehicleChanged(ZELK_CarController*) {
    // A successful bind has already switched to the new driver and framed him, so an open picture
    // carries on without being reopened.
    if (!BindCurrentDriver()) Close();
    RefreshAvailability();
}

void DriverCamera::OnVehicleRemoved(ZELK_CarController& removed) {
    if (vehicle == &removed) Close();
}

void DriverCamera::Toggle() {
    if (IsOpen()) Close();
    else Open();
}

bool DriverCamera::Open() {
    // The panel can't be this object: hiding the panel would switch this component off with it.
    if (!ActiveAndEnabled() || !panelRoot || panelRoot == &Host() || !previewImage) return false;
    if (IsOpen()) return true;
    // Bound before anything is created, so a failure leaves nothing to undo.
    if (!BindCurrentDriver()) return false;

    // The default width of 512 gives a height of 288; the smallest, 128, gives 72.
    const int width = std::clamp(textureWidth, 128, 1024);
    *previewTexture = engine::Texture::Target(width, RoundToInt(static_cast<float>(width) * kAspect));
    if (!IsOpen()) return false;

    auto& camera = World::Create("ZELK Driver Preview Camera").Add<Camera>();
    camera.SetEnabled(false);  // it draws on request
    camera.target = previewImage->texture = *previewTexture;
    camera.background = Color{0.035f, 0.045f, 0.06f, 1};
    camera.farPlane = kFarthest;
    camera.fieldOfView = Angle();
    // Keeps the interface out of the picture. Without a layer of that name the mask stays as it
    // is.
    if (const int interface = Layers::Find("UI"); interface >= 0) camera.layers &= ~(LayerMask{1} << interface);
    *previewCamera = &camera;
    panelRoot->SetActive(true);
    // Makes the first picture due on the next late frame.
    nextCapture = 0;
    return true;
}

// Works from any state, open, closed or half opened, and can be repeated. The image and the camera
// let go of the texture before it is released.
void DriverCamera::Close() {
    if (panelRoot != &Host()) widgets::Show(panelRoot, false);
    if (previewImage) previewImage->texture = nullptr;
    if (Camera* camera = std::exchange(*previewCamera, nullptr).get()) {
        camera->target = nullptr;
        World::Destroy(&camera->Host());
    }
    *previewTexture = nullptr;
}

void DriverCamera::OnLateFrame() {
    const double now = Time::UnscaledNow();
    if (!IsOpen()) {
        if (now >= nextAvailabilityCheck) RefreshAvailability();
        return;
    }
    // A panel hidden from elsewhere also ends the preview, so camera and texture aren't kept for a
    // picture nobody sees.
    if (!BindCurrentDriver() || !widgets::Seen(panelRoot) || !previewImage || !previewImage->ActiveAndEnabled() || !*previewCamera)
        return Close();
    if (now < nextCapture) return;
    // The default rate of 40 is held to 30, so pictures are at least 1/30 s apart. Counting from
    // now means that late pictures aren't made up for.
    nextCapture = now + 1.0 / std::clamp(refreshRate, 5, 30);
    Capture();
}

void DriverCamera::RefreshAvailability() {
    nextAvailabilityCheck = Time::UnscaledNow() + kAvailabilityPeriod;
    widgets::Allow(toggleButton, BindCurrentDriver());
}

bool DriverCamera::BindCurrentDriver() {
    if (!sceneManager) sceneManager = World::Find<ZELK_SceneManager>();
    ZELK_CarController* candidate = sceneManager && sceneManager->ActiveAndEnabled() ? sceneManager->activePlayerVehicle.get() : nullptr;
    if (!candidate || !candidate->ActiveAndEnabled()) return false;
    // The usual case on each frame: with the same vehicle and a driver still valid, the search and
    // the framing are skipped.
    if (vehicle == candidate && DriverValid()) return true;

    vehicle = candidate;
    driver = nullptr;
    candidate->Host().Each<ZELK_SeatedDriver>([this](ZELK_SeatedDriver& seated) {
        // The first valid driver wins. DriverValid reads driver, seatFrame and renderers, so all
        // three are filled in for a candidate before the next one is tested.
        if (DriverValid()) return;
        driver = &seated;
        seatFrame = seated.seatMount ? seated.seatMount.get() : &seated.Host();
        renderers.clear();
        seated.Host().Each<Visual>([this](Visual& visual) { renderers.push_back(&visual); }, Inactive::Include);
    });
    // The last candidate tried may have failed the test; clearing it makes the next call search
    // again.
    if (!DriverValid()) {
        driver = nullptr;
        return false;
    }
    FrameDriver();
    return true;
}

bool DriverCamera::DriverValid() const {
    // At least one visual must be active, so a driver whose visuals are all switched off counts as
    // nobody.
    return driver && driver->ActiveAndEnabled() && widgets::Seen(seatFrame) &&
           std::ranges::any_of(renderers, [](const Ref<Visual>& visual) { return visual && visual->ActiveAndEnabled(); });
}

float DriverCamera::Angle() const { return Clamp(fieldOfView, 30, 70); }

Vector3 DriverCamera::CameraPosition() const { return seatFrame->PointToWorld(focusLocal + cameraOffset + kForward * cameraDistance); }

// From in front of the seat, with head, chest and hands in the picture and nothing before them.
void DriverCamera::FrameDriver() {
    constexpr float kNeck = 0.3f, kBelowChest = 0.12f, kAboveHead = 0.18f, kLeastHeight = 0.6f, kClearance = 0.2f;  // m
    const auto local = [this](const Ref<SceneObject>& part) { return seatFrame->PointToLocal(part->Position()); };
    const Vector3 chest = driver->upperChest ? local(driver->upperChest) : Vector3{};
    const Vector3 head = driver->head ? local(driver->head) : chest + kUp * kNeck;
    Vector3 min = glm::min(head, chest - kUp * kBelowChest), max = glm::max(chest, head + kUp * kAboveHead);
    for (const Ref<SceneObject>& hand : {driver->leftHand, driver->rightHand}) {
        if (!hand) continue;
        min = glm::min(min, local(hand));
        max = glm::max(max, local(hand));
    }
    focusLocal = (min + max) / 2.0f;
    // The largest need wins, so wide arms push the camera back too: 1.6 m across needs a height of
    // 0.9 m.
    const float height = std::max({max.y - min.y, kLeastHeight, (max.x - min.x) * kAspect});
    // Half the height over the tangent of half the angle: 0.6 m at 30 degrees gives about 1.12 m,
    // or 1.29 m with padding of 1.15.
    cameraDistance = height / 2 / std::tan(glm::radians(Angle() / 2)) * Clamp(framingPadding, 1, 1.5f);

    // CameraPosition reads focusLocal and cameraDistance, so both must be set by now.
    const Vector3 eye = CameraPosition(), direction = NormalizedOrZero(seatFrame->PointToWorld(focusLocal) - eye);
    float nearest = kNoLimit;
    for (const Ref<SceneObject>& part : {driver->head, driver->upperChest, driver->leftHand, driver->rightHand})
        if (part) nearest = std::min(nearest, glm::dot(part->Position() - eye, direction));
    // The near plane sits 0.2 m before the closest part, which cuts away whatever stands between
    // camera and driver: a closest part at 1 m gives 0.8 m. Without any parts the smallest
    // distance is used.
    cameraNearClip = Finite(nearest) ? std::max(nearest - kClearance, kNearest) : kNearest;
}

void DriverCamera::Capture() {
    Camera& camera = **previewCamera;
    // Worked out anew for each picture because the seat moves with the vehicle; distance and near
    // plane stay as framed. The caller has checked that the camera exists.
    const Vector3 eye = CameraPosition();
    camera.nearPlane = cameraNearClip;
    camera.Host().SetPosition(eye);
    // Taking up from the seat keeps the driver upright in the picture when the vehicle tilts.
    camera.Host().SetRotation(Facing(seatFrame->PointToWorld(focusLocal) - eye, seatFrame->Up()));
    camera.Draw();
    ++captureCount;
}
