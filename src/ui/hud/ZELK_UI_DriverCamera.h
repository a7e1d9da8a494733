#pragma once

#include <memory>
#include <vector>

#include "engine/core/Component.h"
#include "engine/core/Transient.h"

namespace engine {
class Button;
class Camera;
class Image;
class Texture;
class Visual;
}
class ZELK_CarController;
class ZELK_SceneManager;
class ZELK_SeatedDriver;

// A small live picture of the player's driver. Closed, it holds neither a camera nor a render target.
class ZELK_UI_DriverCamera : public engine::Component {
public:
    static constexpr int kExecutionOrder = 120;  // after the driver is posed

    engine::Ref<engine::SceneObject> panelRoot;  // another object than this
    engine::Ref<engine::Image> previewImage;
    engine::Ref<engine::Button> toggleButton;       // optional; can be pressed while there is a driver
    int textureWidth = 512;                         // pixels, 128..1024; the picture is 16:9
    int refreshRate = 40;                           // pictures a second, held to 5..30
    float fieldOfView = 30;                         // degrees, 30..70
    float framingPadding = 1.15f;                   // 1..1.5, around head and hands
    engine::Vector3 cameraOffset{0.18f, 0.04f, 0};  // m in the seat's frame, x toward the passenger
    int captureCount = 0;                           // pictures so far

    bool IsOpen() const { return Texture() != nullptr; }
    engine::Texture* Texture() const { return previewTexture->get(); }
    void Toggle();
    bool Open();  // false: there is nobody to show
    void Close();

    void OnEnable() override;
    void OnLateFrame() override;
    void OnDisable() override;

private:
    void OnVehicleChanged(ZELK_CarController*);
    void OnVehicleSpawned(ZELK_CarController&) { RefreshAvailability(); }
    void OnVehicleRemoved(ZELK_CarController& removed);

    bool BindCurrentDriver();
    bool DriverValid() const;
    void FrameDriver();
    engine::Vector3 CameraPosition() const;
    float Angle() const;
    void RefreshAvailability();
    void Capture();

    engine::Ref<ZELK_SceneManager> sceneManager;
    engine::Ref<ZELK_CarController> vehicle;
    engine::Ref<ZELK_SeatedDriver> driver;
    engine::Ref<engine::SceneObject> seatFrame;
    std::vector<engine::Ref<engine::Visual>> renderers;  // the driver's
    engine::Transient<engine::Ref<engine::Camera>> previewCamera;
    engine::Transient<std::shared_ptr<engine::Texture>> previewTexture;

    engine::Vector3 focusLocal;                         // m in the seat's frame
    float cameraDistance = 0, cameraNearClip = 0;       // m
    double nextCapture = 0, nextAvailabilityCheck = 0;  // s, unscaled
};
