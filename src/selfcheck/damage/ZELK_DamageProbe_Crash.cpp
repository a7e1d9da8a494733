// A real crash into the wall: zones, events and parts; then its repair, and what the save slot brings back.

#include <cmath>

#include "damage/ZELK_Damage.h"
#include "damage/ZELK_DetachablePart.h"
#include "selfcheck/damage/ZELK_DamageProbe.h"
#include "vehicle/car/ZELK_CarController.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;
using namespace ZELK_BenchText;
using enum ZELK_DamageZone;

namespace {

// Below this the crash counts as not delivered, and the gates that need it are skipped rather than
// failed.
constexpr float kQualifyingImpulse = 0.5f;  // scaled
constexpr float kIntactPart = 100;
// Names the gates that a missing crash takes out, here and in RepairAndLoadSection. Keep it in
// step with the checks that depend on crashConnected.
constexpr const char* kNeedACrash =
    " — skipped, not failed: front-zone-drops, rear-zone-intact, deformed-latched, zone-event-fired, damaged-event-fired, "
    "overall-ratio-positive, part-strength-drops (when parts exist), repaired-event-fired, load-restores-deform";

}

Routine ZELK_DamageProbe::CrashSection() {
    const float frontBefore = damage->GetZoneHealth(Front);
    // Cleared before the launch so that the peak belongs to this crash alone. crashConnected is
    // also false before the first early return, because RepairAndLoadSection reads it to decide on
    // its own gates.
    crashMaxScaledImpulse = 0;
    crashConnected = false;
    if (!lane.crashEnvironmentSupported)
        co_return Skip("crash-section-skipped", "no usable crash lane (no consistent ground for a ", lane.WallDistance, " m runway at +/-",
                       lane.LaneXOffset, " m of the vehicle)", kNeedACrash);

    co_await lane.Launch();
    crashConnected = crashMaxScaledImpulse >= kQualifyingImpulse;
    if (!crashConnected)
        co_return Skip("crash-section-skipped", "the wall crash never delivered a qualifying impulse (max scaled impulse ",
                       F3(crashMaxScaledImpulse), " vs the 0.5 processing floor)", kNeedACrash);

    const float front = damage->GetZoneHealth(Front), rear = damage->GetZoneHealth(Rear), overall = damage->GetOverallDamageRatio();
    Check("front-zone-drops", front < frontBefore, "front=", front);
    Check("rear-zone-intact", NearlyEqual(rear, 1), "rear=", rear);
    Check("deformed-latched", damage->deformed && !damage->repaired, "deformed=", damage->deformed);
    Check("zone-event-fired", zoneEvents > 0, "zoneEvents=", zoneEvents);
    Check("damaged-event-fired", damagedEvents > 0, "damagedEvents=", damagedEvents);
    Check("overall-ratio-positive", overall > 0, "overall=", overall);

    int parts = 0, weakened = 0;
    const auto count = [&](const ZELK_DetachablePart& part) {
        ++parts;
        weakened += part.strength < kIntactPart;
    };
    // Parts on inactive objects count too. A car without parts emits no strength gate at all.
    car->Host().Each<ZELK_DetachablePart>(count, Inactive::Include);
    if (parts > 0) Check("part-strength-drops", weakened > 0, "parts=", parts);
}

// Works without a crash as well: the repair and the zone round trip are still checked, and just
// the repaired event and the restored deformation need crashConnected. Save must come before
// Repair, so that Load has the damaged state to bring back.
Routine ZELK_DamageProbe::RepairAndLoadSection() {
    const float savedFront = damage->GetZoneHealth(Front);
    damage->Save();
    co_await Repair(5);
    float front = damage->GetZoneHealth(Front);
    Check("repair-restores", damage->repaired && NearlyEqual(front, 1), "repaired=", damage->repaired, " front=", front);
    if (crashConnected) Check("repaired-event-fired", repairedEvents > 0, "repairedEvents=", repairedEvents);

    damage->Load();
    co_await WaitFrames(5);
    front = damage->GetZoneHealth(Front);
    Check("load-restores-zones", std::abs(front - savedFront) < 0.01f, "front=", front, " saved=", savedFront);
    if (crashConnected) Check("load-restores-deform", damage->deformed, "deformed=", damage->deformed);
}

Routine ZELK_DamageProbe::FlatTyreSection() {
    Wheel().Deflate();
    damage->Save();
    // Inflating after the save makes the live wheel differ from the saved one, so a flat tyre
    // afterwards has to come from Load. When the gate passes, the wheel is left flat.
    Wheel().Inflate();
    damage->Load();
    co_await WaitFrames(3);
    Check("deflation-persists", Wheel().deflated, "deflated=", Wheel().deflated);
}
