#pragma once

#include "engine/core/Ref.h"
#include "engine/physics/Joint.h"

class ZELK_DetachablePart;

namespace engine {
class ParentConstraint;
}

namespace QuorvanGames::Wendmoor {

// Swings a door or a lid by the drive of its joint. Latched, it is a firm panel of its vehicle again.
class DrivenHinge {
public:
    DrivenHinge() = default;
    explicit DrivenHinge(engine::SceneObject& object);  // while it is shut; it has a part, a body and a connected joint

    static float WiderLimit(const engine::Joint& joint);  // degrees, with its sign

    bool CanOperate() const;  // a part that is loose or broken is left to the damage
    bool IsLatched() const { return latched; }
    float Angle() const;  // degrees from shut

    void SwingTo(float degrees);
    void SwingShut();
    void LatchIfSettled();
    void SnapShut();

private:
    engine::Joint& Joint() const;
    void Unlatch();
    void Latch();
    void RefreshColliders();

    engine::Ref<ZELK_DetachablePart> part;
    engine::Ref<engine::RigidBody> body, chassis;
    engine::Ref<engine::ParentConstraint> tiltConstraint;  // optional
    bool restoreTiltConstraint = false;
    bool latched = true;

    engine::Vector3 closedPosition;  // m, in the frame of the chassis, like the next one
    engine::Quaternion closedRotation, closedTarget;
    engine::Joint::Drive closedDrive;
    engine::Joint::DriveMode closedDriveMode = engine::Joint::DriveMode::XAndYZ;
};

}
