// A plain with a scene's cameras, on which cars are driven and heard through the real mixer.
#pragma once

#include <deque>

#include "Recording.h"
#include "content/settings/Grounds.h"
#include "content/vehicles/Vehicles.h"
#include "engine/core/Application.h"
#include "engine/core/Shared.h"
#include "input/ZELK_Inputs.h"

namespace engine {
class SceneObject;
}
class ZELK_CarController;

class Track {
public:
    struct Driver {
        ZELK_CarController& car;
        engine::Shared<ZELK_Inputs> inputs;
    };

    Recording recording;
    bool records = true;
    double mixSeconds = 0, longestMix = 0;  // s of the processor's time, so far

    // The player's vehicle stands at the origin, and the chase camera has come to rest behind it.
    // Without the simulated clock, clips are made beside the main thread, as in a window.
    explicit Track(content::Vehicle vehicle = content::kSedan, content::Ground ground = content::Ground::Asphalt,
                   bool simulatedClock = true);
    ~Track();

    Driver& Player() { return drivers.front(); }
    std::deque<Driver>& Drivers() { return drivers; }
    Driver& Add(content::Vehicle vehicle, engine::Vector3 ground, engine::Vector3 forward);
    void AddWall(float z);

    void RunFrame();
    void Run(float seconds);  // real ones, whatever the time scale
    float Now() const { return recording.Length(); }

private:
    void Mix();

    engine::Application application;
    engine::SceneObject& scene;
    std::deque<Driver> drivers;
};

double ProcessorSeconds();  // that this thread has used
