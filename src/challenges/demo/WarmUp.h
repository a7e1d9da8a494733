// Soft bodies are built over many steps. Whoever offers vehicles has that done before the player asks for one.
#pragma once

#include <algorithm>
#include <utility>

#include "damage/softbody/ZELK_DeformationSolver.h"
#include "effects/lights/ZELK_Lights.h"
#include "engine/core/Time.h"
#include "vehicle/car/ZELK_CarController.h"

namespace warm_up {

inline ZELK_DeformationSolver* SolverOf(const ZELK_CarController& car) {
    return car.Host().FindBelow<ZELK_DeformationSolver>(engine::Inactive::Include);
}

inline float Progress(int done, int total) {
    return total <= 0 ? 1 : engine::Clamp01(static_cast<float>(done) / static_cast<float>(total));
}

inline void SwitchOnLowBeams(ZELK_CarController& car) {
    if (ZELK_Lights* lights = car.Lights()) lights->lowBeamHeadlights = true;
}

// Watches the build of a vehicle's soft body, for a limited real time.
class Build {
public:
    Build(const ZELK_CarController& car, float timeout) : solver(SolverOf(car)), seconds(std::max(timeout, 1.0f)) {}
    Build(const Build&) = delete;
    ~Build() {
        if (solver && usualPace >= 0) solver->islandsPerBuildStep = usualPace;
    }

    void Hurry() {  // all at once, as long as it is watched
        if (solver && solver->ActiveAndEnabled()) usualPace = std::exchange(solver->islandsPerBuildStep, 0);
    }
    bool Unfinished() const { return solver && solver->ActiveAndEnabled() && !solver->IslandsBuilt(); }
    bool WorthWaiting() const { return Unfinished() && engine::Time::UnscaledNow() < begin + seconds; }
    float Timeout() const { return seconds; }

private:
    engine::Ref<ZELK_DeformationSolver> solver;
    float seconds;
    double begin = engine::Time::UnscaledNow();
    int usualPace = -1;  // -1: not changed
};

}
