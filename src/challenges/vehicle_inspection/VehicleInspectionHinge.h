#pragma once

#include "challenges/DrivenHinge.h"
#include "engine/core/Component.h"

namespace QuorvanGames::Wendmoor::VehicleInspection {

// Opens and closes the detachable part that it sits on.
class VehicleInspectionHinge : public engine::Component {
public:
    float openingFraction = 0.8f;  // of the hinge's travel

    bool IsOpenRequested() const { return openRequested; }
    bool IsLatched() const { return hinge.IsLatched(); }
    float OpenAngle() const { return std::abs(signedOpenAngle); }  // degrees, like the next one
    float CurrentAngle() const { return hinge.Angle(); }
    bool CanOperate() const { return ActiveAndEnabled() && hinge.CanOperate(); }

    void Open() { SetOpen(true); }
    void Close() { SetOpen(false); }
    void Toggle() { SetOpen(!openRequested); }
    void SetOpen(bool open);

    void OnStart() override;
    void OnPhysicsStep() override;

private:
    DrivenHinge hinge;          // can't operate unless the set-up passed
    float signedOpenAngle = 0;  // degrees
    bool openRequested = false;
};

}
