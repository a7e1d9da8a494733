#pragma once

#include <functional>
#include <optional>
#include <string>

#include "content/panels/Advice.h"
#include "engine/core/Component.h"
#include "engine/math/Vector.h"

class ZELK_CarController;

namespace content {

// Watches the player, and says what helps once he drives in vain.
class Marshal : public engine::Component {
public:
    struct Hint {
        float patience;  // s
        Advice words;
    };
    Hint stuck{10, {"Stuck? Press Backspace to retry.", "Stuck? Press Select to retry.", "Stuck? Tap Retry."}};
    Hint lost = stuck;
    std::function<bool(const ZELK_CarController& car)> isLost;  // though he still moves; optional
    bool brakeReverses = true;                                  // so that who holds it at rest wants to get away

    // Lost is who drives on beyond the gate that comes next. There the function gives the direction in which the course leads.
    void WatchGates(std::function<std::optional<engine::Vector3>(const ZELK_CarController& car)> beyond);

    void StartAnew();  // for another attempt: nothing was in vain yet, and what it said is taken back

    void OnFrame() override;

private:
    engine::Vector3 place;  // that he does not get away from
    float seconds = 0;      // that he tried to
    bool strayed = false, engineOff = false;
    std::string said;
};

}
