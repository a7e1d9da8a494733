#pragma once

#include <span>
#include <string>

#include "content/panels/Advice.h"
#include "engine/core/Scenes.h"
#include "engine/math/Vector.h"

namespace content {

// A scene as the main menu offers it.
struct MenuCard {
    std::string title;  // "Timed Stage"
    std::string scene;  // "Scenes/TimedStage"
    std::string goal;   // two short sentences

    // A line on what is special here, for each device. The menu itself tells how to drive, to retry and to get home.
    Advice controls{};

    // From where "bench_gallery cards" takes its picture
    struct {
        engine::Vector3 from{8, 4, -10}, at;  // m
        float fieldOfView = 40;               // degrees
        float seconds = 2;                    // into the scene
    } view{};
};

void AddCard(MenuCard card, engine::Scenes::Builder build);  // with its scene; the menu keeps the order of the calls
std::span<const MenuCard> Cards();

}
