/*
 * Fetches the asset with the demo's scene paths by name.
 */
#include "vehicle/settings/ZELK_DemoScenes.h"

#include "engine/core/Assets.h"

std::shared_ptr<ZELK_DemoScenes> ZELK_DemoScenes::Instance() { return engine::Assets::Load<ZELK_DemoScenes>("ZELK_DemoScenes"); }
