/*
 * Holds the starting brightness and colour for the kinds of lamp as plain data without checks;
 * headlights begin at 2.5, the other intensities at 1.
 */
#pragma once

#include "engine/math/Vector.h"

// How content sets up a new lamp.
struct ZELK_LightSetupData {
    float defaultIntensityForHeadlights = 2.5f;
    float defaultIntensityForBrakeLights = 1, defaultIntensityForReverseLights = 1, defaultIntensityForIndicatorLights = 1;
    engine::Color headlightColor{1, 1, 0.9f, 1};
    engine::Color brakelightColor{1, 0.1f, 0.05f, 1}, taillightColor{1, 0.05f, 0.05f, 1};
    engine::Color reverselightColor{0.9f, 1, 1, 1}, indicatorColor{1, 0.5f, 0, 1};
    bool useLensFlares = true;
};
