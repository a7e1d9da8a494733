// Sheets of labelled pictures, for people to look at. Each source of this folder makes one:
//
//     const gallery::Entry entry{"sedan", [] {
//         gallery::Sheet sheet("sedan", 3);
//         gallery::Studio studio;
//         ZELK_CarController& car = studio.AddVehicle(content::kSedan);
//         studio.RunSeconds(1);
//         studio.Look(car.Host(), {4, 1, 5});
//         sheet.Add(studio, "At rest");
//     }};
//
// "bench_gallery sedan" then writes pictures/sedan.png; without a name it writes all sheets.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "content/vehicles/Vehicles.h"
#include "engine/core/Application.h"
#include "engine/core/Ref.h"

namespace engine {
class Camera;
class SceneObject;
class Text;
}
class ZELK_CarController;

namespace gallery {

struct Entry {
    Entry(std::string_view name, void (*make)());
};

// Has a sheet made for a phone with a notch on the left.
void OnPhone(void (*photograph)(const std::string& name, int width, int height), const std::string& name);

// How much further off a camera stands than for the sedan.
inline float SizeOf(content::Vehicle vehicle) {
    return vehicle == content::kRecoveryTruck ? 1.75f : vehicle == content::kMinibus ? 1.35f : vehicle == content::kOffRoader ? 1.1f : 1;
}

// A run of the whole program without a window, one at a time. Its frames last one physics step, unless Time::frameLength is set anew.
class Studio {
public:
    Studio();                                     // an asphalt plain at height 0 by day, with the services of a scene
    explicit Studio(std::string_view scenePath);  // one of the program's scenes
    ~Studio();

    engine::SceneObject& Root() const { return *root; }  // for what a sheet adds
    ZELK_CarController& AddVehicle(content::Vehicle vehicle, engine::Vector3 ground = {20, 0, 20},
                                   engine::Vector3 forward = engine::kForward);

    void Run(int frames);
    void RunSeconds(float seconds);  // of game time

    // Films from a place in the subject's frame, and follows the subject, upright. Until the first call the game's own cameras film.
    engine::Camera& Look(engine::SceneObject& subject, engine::Vector3 from, engine::Vector3 at = {}, float fieldOfView = 30);

    std::vector<std::uint8_t> Photograph(std::string_view label);  // the next frame at the size of the screen: RGB, from the top

private:
    class Tripod;
    void Open();

    engine::Application application;
    engine::Ref<engine::SceneObject> root;
    engine::Ref<Tripod> tripod;
    engine::Ref<engine::Text> caption;
};

// A grid that fills row by row, and is written when it goes. It sets the size of the screen to that of one picture.
class Sheet {
public:
    Sheet(std::string name, int columns, int width = 480, int height = 270);
    ~Sheet();

    void Add(Studio& studio, std::string_view label);  // runs one frame
    void EndRow();

private:
    const std::string name;
    const int columns, width, height;
    std::vector<std::vector<std::uint8_t>> pictures;  // an empty one stays black
};

}
