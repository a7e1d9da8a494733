/*
 * Fetches the asset of plain trial vehicles by its name.
 */
#include "vehicle/settings/ZELK_PrototypeContent.h"

#include "engine/core/Assets.h"

std::shared_ptr<ZELK_PrototypeContent> ZELK_PrototypeContent::Instance() {
    return engine::Assets::Load<ZELK_PrototypeContent>("ZELK_PrototypeContent");
}
