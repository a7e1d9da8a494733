/*
 * Finds or adds the constraint on first use and keeps it, and can dissolve its object.
 */
#include "damage/ZELK_ParentConst.h"

#include "engine/animation/ParentConstraint.h"
#include "engine/core/World.h"

engine::ParentConstraint& ZELK_ParentConst::ParentConstraint() {
    if (!parentConstraint) parentConstraint = Host().Get<engine::ParentConstraint>();
    if (!parentConstraint) parentConstraint = &Host().Add<engine::ParentConstraint>();
    return *parentConstraint;
}

void ZELK_ParentConst::Restore() {
    while (!Host().Children().empty()) Host().Children().front()->SetParent(Host().Parent());
    // The children have left by now, so none goes down with the object.
    engine::World::Destroy(&Host());
}
