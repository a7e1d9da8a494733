// What the wheel stands on: its grip, and the marks, heat and noise that a sliding tyre makes.

#include <algorithm>
#include <cmath>

#include "effects/audio/ZELK_Audio.h"
#include "effects/audio/ZELK_AudioSource.h"
#include "effects/particles/ZELK_SkidmarksManager.h"
#include "engine/audio/AudioSource.h"
#include "engine/core/Time.h"
#include "engine/physics/Collider.h"
#include "engine/physics/RigidBody.h"
#include "engine/physics/Terrain.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/control/ZELK_Input.h"
#include "vehicle/drivetrain/ZELK_Axle.h"
#include "vehicle/settings/ZELK_GroundMaterials.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;

namespace {

constexpr float kHeating = 25, kCooling = 4;             // degrees per second; heating also per slip
constexpr float kCold = 20, kHot = 125;                  // degrees Celsius
constexpr float kMoving = 0.1f;                          // m/s of the car, below which nothing slides
constexpr float kBump = 5000, kBumpSpeed = 5;            // N in a step, km/h
constexpr float kInaudible = 0.02f, kStopBelow = 0.05f;  // volumes
constexpr float kUsualSlipRange = 0.4f;
constexpr float kSkidPitchMin = 0.7f;

}

// On null the callers skip their surface work: ScaleFriction leaves the ground scales as they
// were, and DrawSkidmark and PlaySkid do nothing.
const ZELK_GroundMaterialFrictions* ZELK_WheelCollider::Ground() const {
    if (!groundMaterials || groundIndex < 0 || groundIndex >= static_cast<int>(groundMaterials->frictions.size())) return nullptr;
    return &groundMaterials->frictions[groundIndex];
}

void ZELK_WheelCollider::LeaveGround() {
    isGrounded = isSkidding = false;
    wheelHit = {};
    // With oldForce at zero, the next PlayBump takes the whole suspension force for a rise, so a
    // hard landing can be heard.
    bumpForce = oldForce = 0;
    SilenceSkid();
}

void ZELK_WheelCollider::FindGroundMaterial() {
    // Done even under an override, because the later stages read isGrounded and wheelHit.
    isGrounded = GetGroundHit(wheelHit);
    const int count = groundMaterials ? static_cast<int>(groundMaterials->frictions.size()) : 0;
    if (groundIndexOverride >= 0) {
        // The inner max keeps the upper bound from falling below the lower one when there are no
        // frictions; index 0 then makes Ground() return null.
        groundIndex = std::clamp(groundIndexOverride, 0, std::max(0, count - 1));
        return;
    }
    Collider* ground = wheelHit.collider.get();
    // A contact point within 0.00001 m of the world's origin counts as none, since a zero point
    // stands for a wheel in the air.
    if (!isGrounded || !ground || count == 0 || glm::dot(wheelHit.point, wheelHit.point) < 1e-10f) {
        groundIndex = 0;
        return;
    }
    const auto& frictions = groundMaterials->frictions;
    const auto match = std::ranges::find(frictions, ground->material, &ZELK_GroundMaterialFrictions::groundMaterial);
    groundIndex = match != frictions.end() ? static_cast<int>(match - frictions.begin()) : FindPaintedGround(*ground);
}

// On a terrain the strongest paint below the wheel tells. Where there is none, the wheel keeps the ground it had.
int ZELK_WheelCollider::FindPaintedGround(Collider& ground) const {
    ZELK_SceneManager& scene = ZELKSceneManager();
    if (!scene.terrainsInitialized || groundMaterials->terrainFrictions.empty()) return 0;
    const auto& terrains = groundMaterials->terrainFrictions;
    const auto match = std::ranges::find(terrains, ground.material, &ZELK_GroundMaterials::TerrainFrictions::groundMaterial);
    // A collider whose material is in neither list also ends here and leaves the index unchanged.
    if (match == terrains.end()) return groundIndex;
    const ZELK_SceneManager::Terrains* painted = scene.GetTerrain(&ground);
    if (!painted || !painted->terrain || !painted->mTerrainData) return groundIndex;

    const TerrainData& data = *painted->mTerrainData;
    // The wheel's place as a share of the terrain's size, then in cells of the paint: 125 m into
    // 500 m is 0.25, which is x = 128 on a paint 512 wide.
    const Vector3 place = (Host().Position() - painted->terrain->Host().Position()) / data.size;
    const float x = place.x * data.paintWidth, z = place.z * data.paintHeight;
    // Written as a negation so that NaN is turned away too; it would pass a test for being outside
    // and then be cast to an index.
    if (!(x >= 0 && x < data.paintWidth && z >= 0 && z < data.paintHeight) || data.paintLayers == 0) return groundIndex;

    // The weights of one cell lie side by side, cells run along x, then z. With a width of 512 and
    // 4 layers, x = 3.7 and z = 2 start at (2 * 512 + 3) * 4 = 4108. Both must be cut to whole
    // cells before the multiplication.
    const auto weights = data.paint.begin() + (std::size_t(z) * data.paintWidth + std::size_t(x)) * data.paintLayers;
    // Of equally strong layers the first wins.
    const int layer = static_cast<int>(std::max_element(weights, weights + data.paintLayers) - weights);
    // The layer is translated through the terrain's own table; a layer beyond the table serves as
    // the index itself if frictions has that many entries.
    if (layer < static_cast<int>(match->splatmapIndexes.size())) return match->splatmapIndexes[layer].index;
    return layer < static_cast<int>(groundMaterials->frictions.size()) ? layer : 0;
}

void ZELK_WheelCollider::ScaleFriction() {
    if (const auto* ground = Ground()) {
        // Uses the slips smoothed once a frame, while marks, heat and sound go by TotalSlip, so
        // the two can differ for a few steps.
        isSkidding = ground->slip <= std::abs(ForwardSlip()) + std::abs(SidewaysSlip());
        float forward = ground->forwardStiffness * grip;
        float sideways = ground->sidewaysStiffness * grip * (connectedAxle ? connectedAxle->tractionHelpedSidewaysStiffness : 1);
        if (deflated) {
            // Grip fades along with the air: half flat with a multiplier of 0.25 leaves 0.625 of
            // it.
            const float left = Mix(1, deflatedStiffnessMultiplier, deflationT);
            forward *= left;
            sideways *= left;
        }
        if (driftMode) {
            forward *= driftForwardStiffnessMultiplier;
            sideways *= driftSidewaysStiffnessMultiplier;
        }
        if (ZELK_Input* input = CarController() ? CarController()->Inputs() : nullptr;
            input && input->IsBurningOut() && connectedAxle && input->BurnoutAxle == connectedAxle) {
            forward *= 0.25f;
            sideways *= 0.1f;
        }
        // The ground scales are kept apart from the solver's, so that ModifyFriction starts from
        // unmodified values in each step and its changes do not pile up.
        solverMuLongitudinal = groundMuLongitudinal = forward;
        solverMuLateral = groundMuLateral = sideways;
    }
    // Outside the branch above, so the modifier also runs without surface data, on the ground
    // scales last set, or 1 from the start.
    if (frictionModifier) ModifyFriction();
}

void ZELK_WheelCollider::ModifyFriction() {
    ZELK_WheelFriction forward = wheelSettings.forwardFriction, sideways = wheelSettings.sidewaysFriction;
    forward.stiffness = groundMuLongitudinal;
    sideways.stiffness = groundMuLateral;
    frictionModifier(*this, forward, sideways);
    const auto scale = [](const ZELK_WheelFriction& modified, const ZELK_WheelFriction& stored) {
        // The solver gets one scale per direction, so a changed peak is folded in as a ratio to
        // the stored one: stiffness 0.9 with a peak raised from 1 to 1.2 gives 1.08. Changes to
        // the slips or the asymptote have no effect here.
        return modified.stiffness * modified.extremumValue / std::max(stored.extremumValue, 0.0001f);
    };
    solverMuLongitudinal = scale(forward, wheelSettings.forwardFriction);
    solverMuLateral = scale(sideways, wheelSettings.sidewaysFriction);
}

float ZELK_WheelCollider::BodySpeed() {
    ZELK_CarController* car = CarController();
    return car && car->Rigid() ? glm::length(car->Rigid()->Velocity()) : 0;
}

void ZELK_WheelCollider::DrawSkidmark() {
    const auto* ground = Ground();
    if (!drawSkid || !ground) return;
    const bool sliding = isGrounded && TotalSlip() > ground->slip && BodySpeed() > kMoving && wheelHit.normal != Vector3();
    // The mark is set where the contact will be one step on: 0.4 m ahead at 20 m/s and 0.02 s. A
    // speed above kMoving proves that car and body exist, so they are not checked again.
    const Vector3 point = sliding ? wheelHit.point + CarController()->Rigid()->Velocity() * Time::Delta() : Vector3();
    if (!sliding || glm::length(point) < 0.1f) {
        skid.mark = -1;  // the next one starts a new strip
        return;
    }
    if (skid.markGround != groundIndex) skid.mark = -1;
    skid.markGround = groundIndex;
    // The returned mark goes in again at the next step, which ties the strip together; -1 goes in
    // where a new strip begins.
    skid.mark =
        ZELK_SkidmarksManager::Instance().AddSkidMark(point, wheelHit.normal, TotalSlip() - ground->slip, width, skid.mark, groundIndex);
}

void ZELK_WheelCollider::HeatTyre() {
    // A skidding tyre warms above a total slip of 4 / 25 = 0.16 and cools below it; at a slip of 1
    // it gains 21 degrees per second.
    const float heat = (isSkidding ? kHeating * TotalSlip() : 0) - kCooling;
    totalWheelTemp = Clamp(totalWheelTemp + heat * Time::Delta(), kCold, kHot);
}

void ZELK_WheelCollider::PlayBump() {
    bumpForce = wheelHit.force - oldForce;
    // Updated before the conditions below, so that a bump too slow to be heard is not counted
    // again in the next step.
    oldForce = wheelHit.force;
    ZELK_CarController* car = CarController();
    if (isGrounded && bumpForce >= kBump && car && car->absoluteSpeed() >= kBumpSpeed && car->Audio())
        car->Audio()->PlayWheelBump(wheelHit.point, bumpForce / kBump);
}

void ZELK_WheelCollider::PlaySkid() {
    const auto* ground = Ground();
    if (!ground || !skidAudioSource) return;
    AudioSource& source = *skidAudioSource;
    // The part of the way that volume and pitch go in this step, a fifth at 0.02 s; the clamp
    // keeps a long step from overshooting.
    const float share = Clamp01(Time::Delta() * 10);
    const bool sliding = TotalSlip() > ground->slip, moving = BodySpeed() > kMoving;

    if (sliding) {
        if (source.Clip() != ground->groundSound) {
            source.SetClip(ground->groundSound);
            skid.pitchGround = -1;
        }
        if (!source.Playing()) {
            skid.pitchGround = -1;
            if (source.ActiveAndEnabled()) source.Play();
        }
    }

    float volume = 0, pitch = 1;
    if (sliding && moving) {
        // How far the slip is past the threshold, in units of the range: a slip of 0.45 over a
        // threshold of 0.25 with a range of 0.4 gives 0.5, half the ground's volume.
        const float excess = (TotalSlip() - ground->slip) / (ground->volumeSlipRange > 0 ? ground->volumeSlipRange : kUsualSlipRange);
        volume = Clamp01(excess) * ground->volume;
        pitch = ground->dynamicSkidPitch ? DynamicSkidPitch(*ground, excess) : Mix(kSkidPitchMin, 1, excess);
    }
    // Forgets the slip followed so far, so the next skid starts without a jump in pitch.
    if (!sliding || !moving || !ground->dynamicSkidPitch) skid.pitchGround = -1;

    source.volume = Mix(source.volume, volume, share);
    source.pitch = Mix(source.pitch, pitch, share);
    // The fade alone only creeps towards zero. The source is stopped further down only once the
    // tyre no longer slides; one sliding on a car at rest plays on silently.
    if (volume <= 0 && source.volume < kInaudible) source.volume = 0;
    if (!sliding && source.volume <= kStopBelow && source.Playing()) source.Stop();
}

// A tyre that loses grip squeals higher for a moment, one that finds it again lower.
float ZELK_WheelCollider::DynamicSkidPitch(const ZELK_GroundMaterialFrictions& ground, float excess) {
    // The two limits may be given in either order.
    const float low = Clamp(std::min(ground.minimumSkidPitch, ground.maximumSkidPitch), 0.1f, 3);
    const float high = Clamp(std::max(ground.minimumSkidPitch, ground.maximumSkidPitch), 0.1f, 3);
    const float slip = std::min(excess, 2.0f), most = Clamp(ground.maximumSkidPitchChange, 0, 0.5f);
    // On a new ground, or after a reset, the follower starts at the present slip, so the first
    // step has no change.
    if (skid.pitchGround != groundIndex) skid.pitchSlip = slip;
    skid.pitchGround = groundIndex;

    // The change is the lead of the slip over its slower follower: 0.8 against 0.5 with a response
    // of 1 gives 0.3, cut to 0.2 if that is the most allowed. At steady slip the follower catches
    // up and it dies away.
    const float change = Clamp((slip - skid.pitchSlip) * std::max(0.0f, ground.skidPitchResponse), -most, most);
    skid.pitchSlip = Mix(skid.pitchSlip, slip, Time::Delta() * 6);
    // The pitch may leave its usual range by the full change upwards but two thirds of it
    // downwards: 0.8 to 1.2 with a change of 0.3 allows 0.6 to 1.5.
    return Clamp(Mix(low, high, excess) + change, std::max(0.1f, low - most * 2 / 3), std::min(3.0f, high + most));
}

void ZELK_WheelCollider::SilenceSkid() {
    skid.pitchGround = -1;
    if (!skidAudioSource) return;
    skidAudioSource->volume = 0;
    skidAudioSource->pitch = 1;
}

Routine ZELK_WheelCollider::CreateSkidSound() {
    co_await Seconds(0.02);  // the audio module finds its mixer first
    ZELK_CarController* car = CarController();
    // Checked after the wait, as a source may have been set in the meantime.
    if (!car || skidAudioSource) co_return;

    constexpr int kPriority = 160;
    ZELK_Audio* audio = car->Audio();
    skidAudioSource = &ZELK_AudioSource::NewAudioSource(
        car->Host(), {.name = "Skid Sound AudioSource",
                      .group = audio && audio->audioMixer ? audio->GroupFor(ZELK_AudioCategory::Tires) : nullptr,
                      .minDistance = 8,
                      .maxDistance = 50,
                      .volume = 0,
                      .loop = true,
                      .playNow = true,
                      .priority = audio ? audio->EffectivePriority(kPriority) : kPriority});
    if (!audio) co_return;
    SceneObject& home = audio->Host();
    skidAudioSource->Host().SetParent(home.Children().empty() ? &home : home.Children().front());
}

// Damage makes a wheel that does not steer point off straight; on steered ones it enters with the steering.
void ZELK_WheelCollider::SteerByDamage() {
    if (connectedAxle && connectedAxle->isSteer) return;
    // toeErrorApplied lets one more write through after the bias has gone back to zero, which sets
    // the wheel straight; from then on solverSteerDeg is left alone.
    if (damageSteerBias != 0 || toeErrorApplied) solverSteerDeg = damageSteerBias;
    toeErrorApplied = damageSteerBias != 0;
}
