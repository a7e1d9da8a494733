#pragma once

#include <array>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_set>
#include <vector>

#include "engine/core/Component.h"
#include "engine/math/Vector.h"

namespace engine {
class SkinVisual;
}

class ZELK_WheelCollider;

// On the root of a vehicle. Poses models of its running gear after the wheel models, without touching the physics: first uprights,
// then rockers, links and leaf springs, so that each may hang on markers that those before it have moved.
// A rig that is wrongly authored, or loses a part, says so once and disables itself.
class ZELK_MechanicalVisualRig : public engine::Component {
public:
    static constexpr int kExecutionOrder = 110;

    // Blend shapes of a leaf spring. Weight 100 moves its centre or its rear end by a metre along that axis.
    static constexpr std::array<std::string_view, 6> LeafShapes{"CenterX", "CenterY", "CenterZ", "EndX", "EndY", "EndZ"};

    // An upright, which follows its wheel in all but the spin.
    struct WheelBinding {
        engine::Ref<ZELK_WheelCollider> wheel;
        engine::Ref<engine::SceneObject> upright;
        engine::Vector3 positionOffset;       // m from the wheel's centre, in its frame without spin
        engine::Vector3 rotationOffsetEuler;  // degrees

        engine::Quaternion rotationOffset;  // worked out by the rig
    };

    // A part that stays on one marker and points at another. A damper is two links without fitLength, from opposite ends.
    struct Link {
        engine::Ref<engine::SceneObject> part;  // authored at start, pointing at end
        engine::Ref<engine::SceneObject> start, end;
        engine::Vector3 localAxis = engine::kForward;  // the part's centre line: along x, y or z
        bool fitLength = true;                         // it is stretched to reach the end

        // The neutral pose, worked out by the rig, in the vehicle's frame
        engine::Vector3 restDirection, restScale;
        engine::Quaternion restRotation;
        float restLength = 0;  // m
        int axis = -1;         // of localAxis: 0 x, 1 y, 2 z
    };

    // A rocker, which turns with the travel of a wheel.
    struct LeverBinding {
        engine::Ref<engine::SceneObject> part;  // a child of visualRoot
        engine::Ref<ZELK_WheelCollider> wheel;
        engine::Vector3 localAxis;  // that it turns about; not mirrored between the sides
        float degreesPerMeter = 0;  // of the wheel's rise
        float maximumAngle = 0;     // 0..89 degrees from neutral

        // Worked out by the rig
        engine::Quaternion restRotation;
        float restWheelHeight = 0;  // m, in the vehicle's frame
        float currentAngle = 0;     // degrees

        float CurrentAngle() const { return currentAngle; }
    };

    // A leaf spring. Its front end stays where it is.
    struct LeafBinding {
        engine::Ref<engine::SkinVisual> renderer;      // with a mesh that has all LeafShapes
        engine::Ref<engine::SceneObject> center, end;  // markers
        engine::Vector3 restCenter, restEnd;           // m, of the mesh, in its own frame

        std::array<int, LeafShapes.size()> shapes{};  // worked out by the rig: where the mesh has them
    };

    engine::Ref<engine::SceneObject> visualRoot;  // below the vehicle; holds all parts, and no physics
    std::vector<WheelBinding> wheels;
    std::vector<Link> links;  // posed in this order
    std::vector<LeafBinding> leaves;
    std::vector<LeverBinding> levers;

    bool PoseValid() const { return poseValid; }  // the last frame posed every part
    const std::optional<std::string>& ValidationError() const { return validationError; }

    static engine::Quaternion Alignment(const ZELK_WheelCollider& wheel);  // of its carrier, in the world

    void OnStart() override;
    void OnLateFrame() override;
    void OnDisable() override { poseValid = false; }

private:
    using DrivenParts = std::unordered_set<const engine::SceneObject*>;

    // Each of these stages returns false after it has failed.
    bool ValidateRoot();
    bool InitializeWheels(DrivenParts& driven);
    bool InitializeLevers(DrivenParts& driven);
    bool InitializeLinks(DrivenParts& driven);
    bool InitializeLeaves();
    bool UpdateUprights();
    bool UpdateLevers();
    bool UpdateLinks();
    bool UpdateLeaves();
    bool Fail(std::string message);

    bool MeasureLink(Link& link);
    bool Owned(const engine::SceneObject* part) const;
    bool InVehicle(const engine::SceneObject* object) const { return object && object->Inside(Host()); }
    bool IsOwnWheel(const ZELK_WheelCollider* wheel) const;
    bool StaysOutside(const ZELK_WheelCollider& wheel);
    engine::Vector3 WheelPosition(const ZELK_WheelCollider& wheel) const;  // m, in the vehicle's frame

    bool ready = false;  // the validation passed, and nothing has failed since
    bool poseValid = false;
    std::optional<std::string> validationError;
};
