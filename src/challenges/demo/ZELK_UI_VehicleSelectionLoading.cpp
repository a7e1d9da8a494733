/*
 * Shows the progress of a car selection's warm-up. OnFrame polls the selection for the panel, bar
 * and label, while its completion event leads to Finish, which tells the listeners of this
 * component.
 */
#include "challenges/demo/ZELK_UI_VehicleSelectionLoading.h"

#include "challenges/demo/ZELK_CarSelectionExample.h"
#include "engine/core/Log.h"
#include "engine/core/World.h"
#include "ui/Widgets.h"

using namespace engine;
using namespace widgets;

void ZELK_UI_VehicleSelectionLoading::OnEnable() {
    if (!carSelection) carSelection = World::Find<ZELK_CarSelectionExample>();
    if (!carSelection)
        return Log::Warning("ZELK_UI_VehicleSelectionLoading on '" + Host().name +
                            "' found no ZELK_CarSelectionExample in the scene. The loading panel will stay hidden.");
    carSelection->onWarmUpCompleted.Add(*this, &ZELK_UI_VehicleSelectionLoading::Finish);
}

void ZELK_UI_VehicleSelectionLoading::OnDisable() {
    if (carSelection) carSelection->onWarmUpCompleted.Remove(*this, &ZELK_UI_VehicleSelectionLoading::Finish);
}

void ZELK_UI_VehicleSelectionLoading::OnFrame() {
    if (!carSelection) return;
    // Polling also hides the panel when the warm-up stops without the event.
    Show(loadingPanel, carSelection->IsWarmingUp());
    if (!carSelection->IsWarmingUp()) return;

    constexpr std::string_view kPlace = "{0}";
    const float progress = carSelection->WarmUpProgress();
    // Works on a copy, so that labelFormat keeps its placeholder. Only the first one is replaced:
    // a progress of 0.42 gives "42%" with the default format.
    std::string label = labelFormat;
    if (const std::size_t at = label.find(kPlace); at != label.npos)
        label.replace(at, kPlace.size(), std::to_string(RoundToInt(progress * 100)));
    Fill(progressFill, progress);
    Write(progressLabel, label);
}

void ZELK_UI_VehicleSelectionLoading::Finish() {
    // Hidden first, so that listeners find the panel already gone.
    Show(loadingPanel, false);
    onLoadingFinished.Raise();
}
