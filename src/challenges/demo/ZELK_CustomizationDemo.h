#pragma once

#include "vehicle/base/ZELK_GenericComponent.h"

class ZELK_Camera;
class ZELK_CarController;
class ZELK_ShowroomCamera;

// A place where a vehicle stands still to be customized. Every reference may be empty.
class ZELK_CustomizationDemo : public ZELK_GenericComponent {
public:
    engine::Ref<ZELK_ShowroomCamera> showroomCamera;
    engine::Ref<ZELK_Camera> KWEPCamera;  // for driving
    engine::Ref<engine::SceneObject> modificationCanvas, location;

    engine::Ref<ZELK_CarController> vehicle;  // that is being customized

    static ZELK_CustomizationDemo* Instance();  // null: the scene has none
    void EnableCustomization(ZELK_CarController* car);
    void DisableCustomization();

private:
    void ShowShowroom(bool shown);

    inline static engine::Ref<ZELK_CustomizationDemo> instance;
};
