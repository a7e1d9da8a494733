// Repair. Wheels, parts and lamps are whole at once. A soft body springs back over the next seconds, and ends the repair when it rests.

#include "damage/ZELK_Damage.h"
#include "damage/ZELK_DetachablePart.h"
#include "damage/ZELK_SkinnedVertexDamage.h"
#include "damage/softbody/ZELK_DeformationSolver.h"
#include "effects/lights/ZELK_Light.h"
#include "effects/lights/ZELK_Lights.h"
#include "engine/core/Time.h"
#include "vehicle/base/ZELK_Events.h"
#include "vehicle/car/ZELK_CarController.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;

// Asked for again and again until it takes the request: with no car ready it leaves repairNow set,
// so that a request made too early waits instead of being lost.
void ZELK_Damage::CheckRepairRaw() {
    ZELK_CarController* const car = !repaired && repairNow ? ReadyCar() : nullptr;
    if (!car) return;
    repairNow = false;
    BeforeRepair.Raise(*car);

    const bool springingBack = BeginSolverRepair();
    if (!SolverOwnsMeshes()) RepairMeshes();
    RepairWheels(*car);
    RepairPartsAndLights(*car);

    // Everything lies exactly in its place now, which only a tolerance of zero does not accept.
    if (springingBack || minimumVertDistanceForDamagedMesh <= 0) return;
    lastRepairSeconds = 0;
    FinishRepair(SolverOwnsMeshes() ? RepairRoute::InstantSnap : RepairRoute::LegacySameFrame);
}

// True only if the body needs time to spring back. False stands both for no solver and for an
// instant snap, which the caller tells apart by asking SolverOwnsMeshes again.
bool ZELK_Damage::BeginSolverRepair() {
    if (!SolverOwnsMeshes()) return false;
    ZELK_DeformationSolver& solver = *CarController()->DeformationSolver();
    if (solver.instantRepair) {
        solver.SnapToAuthored();
        return false;
    }
    solver.BeginRepair();
    repairElapsed = 0;
    repairPending = true;
    // Any later change of damageStamp tells PollSolverRepair that new damage came while the body
    // was springing back.
    repairStamp = damageStamp;
    return true;
}

void ZELK_Damage::RepairMeshes() {
    for (int i = 0; i < std::ssize(originalMeshData); ++i) {
        damagedMeshData[i] = originalMeshData[i];
        UploadMesh(i);
    }
}

void ZELK_Damage::RepairWheels(ZELK_CarController& car) {
    for (int i = 0; i < std::ssize(originalWheelData); ++i) {
        ZELK_WheelCollider* const wheel = car.AllWheelColliders()[i].get();
        if (!wheel) continue;
        // The data must be reset before ApplyWheelPose reads it. Both poses are then equal, so the
        // visual offset and the wobble come out as zero too.
        damagedWheelData[i] = {originalWheelData[i].wheelPosition, GetOriginalWheelRotation(i)};
        ApplyWheelPose(i);
        wheel->OnRepair();
        wheel->Inflate();
    }
}

void ZELK_Damage::RepairPartsAndLights(ZELK_CarController& car) {
    for (const Ref<ZELK_DetachablePart>& part : parts)
        if (part) part->OnRepair();
    if (ZELK_Lights* const lamps = car.Lights())
        for (const Ref<ZELK_Light>& lamp : lamps->lights)
            if (lamp) lamp->OnRepair();
}

// One step of a pending repair. It ends early on new damage, otherwise when nothing moves any more
// or when repairSettleTimeout is reached; with a timeout of 5, a body still moving after 5 seconds
// is snapped.
void ZELK_Damage::PollSolverRepair() {
    if (!SolverOwnsMeshes()) {
        repairPending = false;
        return;
    }
    if (damageStamp != repairStamp) return PreemptRepair();

    ZELK_DeformationSolver& solver = *CarController()->DeformationSolver();
    repairElapsed += Time::UnscaledDelta();
    const bool moving = solver.HasLiveIslands();
    if (moving && repairElapsed < solver.repairSettleTimeout) return;

    // Chosen before the snap, so that it tells how far the springs came by themselves.
    const RepairRoute route = moving                    ? RepairRoute::BackstopSnap
                              : solver.IsFullySettled() ? RepairRoute::SettledClean
                                                        : RepairRoute::SettledShortSnap;
    solver.SnapToAuthored();
    lastRepairSeconds = repairElapsed;
    repairPending = false;
    FinishRepair(route);
}

// The panels go back to the dents that they had when the repair began.
void ZELK_Damage::PreemptRepair() {
    // FinishRepair is left out on purpose: no event is raised and zoneHealth is not refilled. What
    // CheckRepairRaw did to wheels, parts and lamps is not undone here.
    repairPending = false;
    lastRepairRoute = RepairRoute::Preempted;
    if (ZELK_DeformationSolver* const solver = CarController() ? CarController()->DeformationSolver() : nullptr)
        solver->RestoreRepairSnapshot();
}

// The panels stay as far as they have come.
void ZELK_Damage::AbandonPendingRepair() {
    if (!repairPending) return;
    repairPending = false;
    if (ZELK_DeformationSolver* const solver = CarController()->DeformationSolver()) solver->BakeAndSleepAll();
}

void ZELK_Damage::FinishRepair(RepairRoute route) {
    lastRepairRoute = route;
    for (const auto& skin : *skinnedVertexDamage) skin->Repair();
    // Also drops a request that came in after CheckRepairRaw had cleared the flag, which would
    // otherwise outlive this repair. The event goes out last, so that its listeners find the
    // finished state.
    repairNow = false;
    repaired = true;
    zoneHealth.fill(kFullHealth);
    ZELK_Events::Event_OnZELKRepaired(*CarController());
}
