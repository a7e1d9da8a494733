#pragma once

// A wheel of a vehicle. In each physics step it sums up what drivetrain and aids want of it, the wheel solver moves it, and
// everybody reads here what came of it.

#include <cstdint>
#include <functional>
#include <memory>
#include <numbers>
#include <vector>

#include "engine/core/Ref.h"
#include "engine/math/Vector.h"
#include "vehicle/base/ZELK_Component.h"
#include "wheels/ZELK_WheelAlignment.h"
#include "wheels/ZELK_WheelData.h"
#include "wheels/ZELK_WheelSettings.h"

namespace engine {
class AudioSource;
class Collider;
}

class ZELK_Axle;
class ZELK_GroundMaterials;
class ZELK_TireDeformation;
struct ZELK_GroundMaterialFrictions;
struct ZELK_LegacyWheelData;

// What the solver made of a wheel in its last step.
struct ZELK_WheelPublished {
    bool grounded = false;
    bool wallContact = false;                       // it stands against something too steep to drive on
    bool bottomed = false;                          // the suspension is fully compressed
    engine::Vector3 hub;                            // m, world
    engine::Vector3 contactPoint;                   // m, world; zero in the air
    engine::Vector3 contactNormal;                  // of length 1, smoothed
    engine::Vector3 forwardDir, sidewaysDir;        // of the tyre, in the plane of the road
    engine::Vector3 hubLocal;                       // m, in the frame of the wheel object
    engine::Ref<engine::Collider> contactCollider;  // what it stands on
    float compression01 = 0;                        // 0..1 of the travel
    float suspensionForce = 0;                      // N, along the suspension
    float normalLoad = 0;                           // N, on the tyre
    float omega = 0;                                // rad/s
    float spinAngleDeg = 0;                         // 0..360 degrees
    float slipRatio = 0;
    float slipAngleDeg = 0;                         // degrees
    float normalizedSlip = 0;                       // 1: at the peak of the grip
    float forwardSlipLegacy = 0;                    // 0.4 at the peak
    float sidewaysSlipLegacy = 0;                   // -0.249 at the peak
    float longitudinalForce = 0, lateralForce = 0;  // N
    float appliedDrive = 0, appliedBrake = 0;       // N m
    bool hasAlignment = false;                      // the next two hold something
    engine::Quaternion alignmentRotationLocal;      // steer, camber, caster and toe, in the frame of the wheel object
    float effectiveSlipAngleDeg = 0;                // degrees, camber thrust included
};

struct ZELK_WheelHit {
    engine::Vector3 point, normal;  // m, world
    engine::Vector3 forwardDir, sidewaysDir;
    float force = 0;                          // N, along the suspension
    float forwardSlip = 0, sidewaysSlip = 0;  // 0.4 and -0.249 at the peak
    engine::Ref<engine::Collider> collider;
};

// What a wheel has come to.
struct ZELK_WheelCondition {
    bool deflated = false;
    float deflationT = 0;       // 0..1, 1: flat
    float leakDuration = 0;     // s in which it goes flat; 0: at once
    bool leakedByBlow = false;  // pumped up again, it does not leak twice from one blow
    float totalWheelTemp = 20;  // 20..125 degrees Celsius
    float solverSteerDeg = 0;   // degrees; the solver writes the limited angle back
};

class ZELK_WheelCollider : public ZELK_Component, public ZELK_WheelCondition {
public:
    static constexpr int kExecutionOrder = 0;
    static constexpr int CurrentWheelDataVersion = 1;

    // Set by content

    ZELK_WheelSettings wheelSettings;  // at run time change it through the setters below
    ZELK_WheelData wheelData;
    int wheelDataVersion = 0;                     // 0: the tyre follows from the friction curves, 1: from wheelData
    engine::Ref<engine::SceneObject> wheelModel;  // the visible wheel; from its start on a pivot above it
    bool alignWheels = true;                      // the model follows the wheel
    float width = 0.25f;                          // m, of skidmarks
    float offset = 0;                             // m that the model stands further inward
    float wheelbase = 2.55f;                      // m, of the car, for the steering angles
    float trackWidth = 1.5f;                      // m

    bool physicalAlignment = true;  // camber, caster and toe act on the tyre, not on the model alone
    float camber = 0;               // degrees, positive: the top leans inward
    float caster = 0;               // degrees
    float toe = 0;                  // degrees, positive: toe-in
    float camberGain = 50;          // degrees per metre of compression from rest
    float camberStiffness = 1.5f;   // side force per load and radian

    float grip = 1;  // 0..2, times the grip of the ground
    bool drawSkid = true;
    float deflatedRadiusMultiplier = 0.8f;      // of a flat tyre
    float deflatedStiffnessMultiplier = 0.25f;  // of its grip
    float deflationWobble = 0;                  // degrees that a flat tyre's model sways

    // What the step wants of the wheel. Call these before the wheel's own step; they count for one step and while it is live.

    void AddMotorTorque(float torque);          // N m, signed
    void AddBrakeTorque(float torque);          // N m
    void AddHandbrakeTorque(float torque);      // N m
    void AddEngineBrakeTorque(float torque);    // N m at the wheel, against its rolling
    void AddNegativeFeedback(float intensity);  // 0..1 of 500 N m, the same
    void CutTractionESP(float cut);             // 0..1 of the drive
    void CutTractionTCS(float cut);
    void CutBrakeABS(float cut);              // 0..1 of the brake
    void ApplySteering(float steeringAngle);  // degrees of the axle; each wheel takes its own angle

    float motorTorque = 0;                                          // N m so far in this step; may be scaled
    float brakeTorque = 0;                                          // N m
    float engineBrakeTorqueNm = 0;                                  // N m
    float cutTractionESP = 0, cutTractionTCS = 0, cutBrakeABS = 0;  // 0..1

    // What came of it, after the solver's last step

    bool IsLive() const { return solverLive; }  // takes part in the simulation: not detached
    void SetIsLive(bool live) { solverLive = live; }
    bool IsGrounded() const { return published.grounded; }
    bool IsWallContact() const { return published.wallContact; }
    bool IsBottomed() const { return published.bottomed; }
    engine::Vector3 HubPosition() const;   // m, world
    engine::Vector3 ContactPoint() const;  // m, world; zero in the air
    engine::Vector3 ContactNormal() const { return published.contactNormal; }
    engine::Collider* ContactCollider() const;
    bool GetGroundHit(ZELK_WheelHit& hit) const;                                          // false in the air
    float Rpm() const { return published.omega * 60 / (2 * std::numbers::pi_v<float>); }  // signed
    float WheelRPM();                                                                     // smoothed; each call advances the filter
    float SteerAngleDeg() const { return solverSteerDeg; }
    float AppliedMotorTorque() const { return published.appliedDrive; }  // N m
    float AppliedBrakeTorque() const { return published.appliedBrake; }  // N m
    float SuspensionForceN() const { return published.suspensionForce; }
    float NormalLoadN() const { return published.normalLoad; }
    float SuspensionTravel01() const { return published.compression01; }
    float LongitudinalForceN() const { return published.longitudinalForce; }
    float LateralForceN() const { return published.lateralForce; }
    float SlipRatio() const { return published.slipRatio; }
    float SlipAngleDeg() const { return published.slipAngleDeg; }
    float NormalizedSlip() const { return published.normalizedSlip; }             // 1: at the peak of the grip
    float PeakGripLongitudinal() const { return publishedPeakGripLongitudinal; }  // force / load on this ground
    float PeakGripLateral() const { return publishedPeakGripLateral; }
    float LongitudinalPeakUnits() const;  // 1: at the peak
    float LateralPeakUnits() const;
    float AbsCut() const { return cutBrakeABS; }
    float AbsSlipSignal(bool yawControlBrake) const;  // peak units
    float TcsSlipSignal(bool drivingSlip) const;      // peak units
    float ForwardSlip();                              // smoothed once a frame, 0.4 at the peak
    float SidewaysSlip();                             // smoothed once a frame
    float TotalSlip();                                // sum of both sizes, smoothed in each step
    void GetWheelPose(engine::Vector3& position, engine::Quaternion& rotation) const;
    engine::Quaternion GetAlignmentRotation() const;  // world, without spin
    ZELK_WheelAlignmentInput GetAlignmentInput() const;
    engine::Vector3 ClosestPointOnWheelBounds(engine::Vector3 position) const;

    // Settings at run time; the solver takes them over at its next step

    const ZELK_WheelSettings& WheelSettings() const { return wheelSettings; }
    void SetWheelSettings(const ZELK_WheelSettings& settings);
    float Radius() const { return wheelSettings.radius; }  // m
    void SetRadius(float radius);
    float FittedRadius() const;  // m, as if it were not flat
    void SetFittedRadius(float radius);
    float WheelMass() const { return wheelSettings.mass; }  // kg
    void SetWheelMass(float mass);
    engine::Vector3 Center() const { return wheelSettings.center; }
    void SetCenter(engine::Vector3 center);
    float SuspensionSpring() const { return wheelSettings.spring; }  // N/m
    void SetSuspensionSpring(float spring);
    float SuspensionDamper() const { return wheelSettings.damper; }  // N s/m
    void SetSuspensionDamper(float damper);
    float SuspensionDistance() const { return wheelSettings.suspensionDistance; }  // m
    void SetSuspensionDistance(float distance);
    void SetSuspension(float spring, float damper, float distance);
    void SetSuspensionForces(float spring, float damper);
    float SuspensionTargetPosition() const { return wheelSettings.targetPosition; }  // 0..1 from full droop
    void SetSuspensionTargetPosition(float position);
    float ForceAppPointDistance() const { return wheelSettings.forceAppPointDistance; }  // m
    void SetForceAppPointDistance(float distance);
    float WheelDampingRate() const { return wheelSettings.wheelDampingRate; }
    void SetWheelDampingRate(float rate);
    const ZELK_WheelFriction& ForwardFriction() const { return wheelSettings.forwardFriction; }
    void SetForwardFriction(const ZELK_WheelFriction& friction);
    const ZELK_WheelFriction& SidewaysFriction() const { return wheelSettings.sidewaysFriction; }
    void SetSidewaysFriction(const ZELK_WheelFriction& friction);
    void SetFrictionCurvesForward(float extremumSlip, float extremumValue, float asymptoteSlip, float asymptoteValue);
    void SetFrictionCurvesSideways(float extremumSlip, float extremumValue, float asymptoteSlip, float asymptoteValue);
    void RefreshWheelSettings();                // after a direct change of wheelSettings
    ZELK_WheelData EffectiveWheelData() const;  // what the solver uses
    void SetWheelData(const ZELK_WheelData& data);
    static bool IsValidSuspensionValue(float value);  // finite and above 0

    // Damage, repair and replay

    void Deflate();  // at once, with a push
    void Deflate(float seconds);
    void BeginDeflation(float progress);  // 0..1, without a push
    void Inflate();
    void RestoreState(const ZELK_WheelCondition& noted);
    void DetachWheel();         // leaves a loose copy of the model behind
    void OnRepair();            // brings a detached wheel back
    int PruneDetachedDebris();  // forgets destroyed copies; how many are left
    engine::Quaternion ApplyDamageWobble(engine::Quaternion rotation) const;
    void ResetWheelState();  // spin, slips and suspension start anew at the next step

    std::vector<engine::Ref<engine::SceneObject>> detachedDebris;
    float defRadius = -1;                     // m, of the tyre before it went flat; -1: none
    float damageSteerBias = 0;                // degrees
    float damageWobble = 0;                   // degrees
    engine::Vector3 visualDamageOffset;       // m, in the frame of the object above the wheel
    engine::Quaternion visualDamageRotation;  // in that frame, too
    bool replaySlipOverride = false;          // the next two count instead of the simulated slips
    float replayForwardSlip = 0, replaySidewaysSlip = 0;

    // State that other modules read or steer

    engine::Ref<ZELK_Axle> connectedAxle;              // set by the axle
    bool isGrounded = false, isSkidding = false;       // as this wheel's last step found them
    ZELK_WheelHit wheelHit;                            // likewise
    int groundIndex = 0;                               // into ZELK_GroundMaterials::frictions
    int groundIndexOverride = -1;                      // -1: off
    float wheelRPM2Speed = 0;                          // km/h, signed
    float wheelRotation = 0;                           // degrees, of the model
    float bumpForce = 0;                               // N more on the suspension than a step ago
    engine::Ref<engine::AudioSource> skidAudioSource;  // made soon after the start
    bool driftMode = false;
    float driftForwardStiffnessMultiplier = 1, driftSidewaysStiffnessMultiplier = 1;
    float BaseSuspensionSpring = 0, BaseSuspensionDamper = 0;  // as authored, N/m and N s/m

    // Rewrites the friction curves of each step: (wheel, forward, sideways)
    using FrictionModifier = std::function<void(ZELK_WheelCollider&, ZELK_WheelFriction&, ZELK_WheelFriction&)>;
    FrictionModifier frictionModifier;

    // Between the wheel, the aids and the solver

    bool solverDriven = false;  // a solver has the wheel
    float solverDrive = 0;      // N m
    float solverBrake = 0;      // N m
    float solverMuLongitudinal = 1, solverMuLateral = 1;
    bool solverResetRequested = false;
    int settingsRevision = 0;                          // grows with each change of the settings
    float absBrakeFraction = 1, tcsDriveFraction = 1;  // 0..1, of the stability aids
    ZELK_WheelPublished published;
    float publishedPeakGripLongitudinal = 0, publishedPeakGripLateral = 0;  // force / load
    float publishedPeakSlipLateral = 0;                                     // tangent of the slip angle

    ZELK_LegacyWheelData ReadLegacyData();  // for the solver

    // For content: a new wheel with the usual settings; and the wheel where its model is

    void SetUpForAuthoring();
    void AlignWheel();

    void Reload() override;
    void OnCreate() override;
    void OnStart() override;
    void OnPhysicsStep() override;
    void OnFrame() override;

private:
    struct FilteredSlip {
        float value = 0;          // smoothed once a frame, for the aids
        float shown = 0;          // and in each step of a frame that has several, for what is seen and heard
        std::int64_t frame = -1;  // of the last change
        double step = 0;          // s, the latest physics step by then
    };

    // Skidmark and skid sound between steps; -1: none yet
    struct Skid {
        int mark = -1, markGround = -1;
        int pitchGround = -1;
        float pitchSlip = 0;
    };

    struct Suspension {
        float travel = 0, spring = 0, damper = 0;  // m, N/m, N s/m; 0: none yet

        bool operator==(const Suspension&) const = default;
    };

    // The stages of a step
    void TakeDriveTorque();
    void TakeBrakeTorque();
    void FindGroundMaterial();
    void ScaleFriction();
    void DrawSkidmark();
    void HeatTyre();
    void PlayBump();
    void PlaySkid();
    void SteerByDamage();
    void LeaveGround();

    void TakeLayer();
    void PutModelOnPivot();
    bool OverTorque(ZELK_CarController& car) const;
    const ZELK_GroundMaterialFrictions* Ground() const;  // none: no surface data
    int FindPaintedGround(engine::Collider& ground) const;
    void ModifyFriction();
    float BodySpeed();  // m/s
    float DynamicSkidPitch(const ZELK_GroundMaterialFrictions& ground, float excess);
    void SilenceSkid();
    engine::Routine CreateSkidSound();

    void SetDeflation(float progress);
    void LoseAir();
    void AddDebrisShape(engine::SceneObject& debris) const;
    ZELK_TireDeformation* FindTireDeformation();

    float Side() const;    // -1 left, +1 right
    float PhysicalMass();  // kg
    const FilteredSlip& Advance(FilteredSlip& slip, float source) const;
    const FilteredSlip& AdvanceForward();
    const FilteredSlip& AdvanceSideways();
    engine::Quaternion RotationWithoutSpin() const;
    void PoseModel();
    void ValidateSuspension();
    template <class T>
    void Set(T& setting, const T& value) {
        setting = value;
        RefreshWheelSettings();
    }

    bool solverLive = true;
    bool modelOnPivot = false;  // so it is in the copy of a running vehicle, too
    Suspension lastValid;
    float filteredRpm = 0;
    FilteredSlip forwardSlip, sidewaysSlip;
    float oldForce = 0;                                   // N on the suspension a step ago
    float groundMuLongitudinal = 1, groundMuLateral = 1;  // friction scales before the frictionModifier
    Skid skid;
    bool toeErrorApplied = false;
    std::shared_ptr<ZELK_GroundMaterials> groundMaterials;
};
