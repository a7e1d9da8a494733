/*
 * Collects the exhaust tips below the vehicle when created; collecting again replaces the list, so
 * none is held twice.
 */
#include "effects/particles/ZELK_Exhausts.h"

#include "effects/particles/ZELK_Exhaust.h"

void ZELK_Exhausts::OnCreate() {
    ZELK_Component::OnCreate();
    GetAllExhausts();
}

void ZELK_Exhausts::GetAllExhausts() {
    _exhausts.clear();
    Host().Each<ZELK_Exhaust>([this](ZELK_Exhaust& tip) { _exhausts.push_back(&tip); }, engine::Inactive::Include);
}
