#pragma once

#include <cmath>
#include <string>

#include "challenges/drift/DriftRun.h"

namespace QuorvanGames::Wendmoor::Drift {

struct DriftSettings {
    std::string name = "Drift Settings";
    float duration = 60;  // s
    float minimumSpeedKph = 25;
    float minimumAngle = 15, maximumAngle = 60;                // degrees between the car's forward and its motion
    float pointsPerSecond = DriftRun::DefaultPointsPerSecond;  // at the maximum angle, before the multiplier
    float comboStep = DriftRun::DefaultComboStep, maxCombo = DriftRun::DefaultMaxCombo;
    float comboInterval = DriftRun::DefaultComboInterval;  // s of drifting for each step of the multiplier
    float comboGrace = DriftRun::DefaultComboGrace;        // s without, until it is lost
    std::string personalBestId;                            // of the course; empty: the best is not stored

    bool HasValidLimits() const {
        return AtLeast(duration, 0.1f) && AtLeast(minimumSpeedKph, 0) && minimumAngle >= 0 && minimumAngle < maximumAngle &&
               maximumAngle < 90;
    }
    bool HasValidScoring() const {
        return AtLeast(pointsPerSecond, 0.01f) && AtLeast(comboStep, 0) && AtLeast(maxCombo, 1) && AtLeast(comboInterval, 0.01f) &&
               AtLeast(comboGrace, 0);
    }

private:
    static bool AtLeast(float value, float least) { return std::isfinite(value) && value >= least; }
};

}
