/*
 * Fetches the shared asset of player actions by its fixed name.
 */
#include "input/ZELK_InputActions.h"

#include "engine/core/Assets.h"

std::shared_ptr<ZELK_InputActions> ZELK_InputActions::Instance() { return engine::Assets::Load<ZELK_InputActions>("ZELK_InputActions"); }
