#pragma once

#include <algorithm>
#include <vector>

#include "engine/ui/PointerEvent.h"

// The fingers on a control of the screen, in the order in which they came. The first one moves it.
class FingerHold {
public:
    bool Any() const { return !fingers.empty(); }
    engine::Vector2 Position() const { return fingers.front().position; }  // pixels, of the first

    void Touch(const engine::PointerEvent& event) {  // one that came or moved
        const auto known = std::ranges::find(fingers, event.id, &Finger::id);
        if (known != fingers.end()) known->position = event.position;
        else fingers.push_back({event.id, event.position});
    }
    void Lift(const engine::PointerEvent& event) {
        std::erase_if(fingers, [&](const Finger& finger) { return finger.id == event.id; });
    }
    void LetGo() { fingers.clear(); }

private:
    struct Finger {
        int id;
        engine::Vector2 position;
    };
    std::vector<Finger> fingers;
};
