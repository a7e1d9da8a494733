#pragma once

#include "vehicle/base/ZELK_GenericComponent.h"

// A loose thing that bodies of vehicles hit and their wheels pass through.
class ZELK_Prop : public ZELK_GenericComponent {
public:
    float destroyAfterCollision = 3;  // s after a hard blow; 0: never

    void OnCreate() override;
    void OnEnable() override;
    void OnCollisionBegin(const engine::Collision& collision) override;
};
