#pragma once

#include "engine/math/Vector.h"

// What a driver asks of a car right now. Held as engine::Shared, so that writer and car see one record.
struct ZELK_Inputs {
    float throttleInput = 0;     // 0..1
    float brakeInput = 0;        // 0..1
    float steerInput = 0;        // -1 left .. 1 right
    float handbrakeInput = 0;    // 0..1
    float clutchInput = 0;       // 0..1, 1 = pedal down
    float nosInput = 0;          // 0..1
    engine::Vector2 mouseInput;  // look around, this frame

    void Clear() { *this = {}; }
};
