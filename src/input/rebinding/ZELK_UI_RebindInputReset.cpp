/*
 * Resets each listed row through its own ResetToDefault and skips missing ones.
 */
#include "input/rebinding/ZELK_UI_RebindInputReset.h"

#include "input/rebinding/ZELK_UI_RebindInput.h"

void ZELK_UI_RebindInputReset::OnClick() {
    for (const engine::Ref<ZELK_UI_RebindInput>& row : rebindInputs)
        if (row) row->ResetToDefault();
}
