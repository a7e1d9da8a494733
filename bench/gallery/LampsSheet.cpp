// Every vehicle and the trailer at dusk, with each lamp lit in turn.

#include "Stunt.h"
#include "content/settings/DayNight.h"
#include "content/vehicles/Trailer.h"
#include "effects/lights/ZELK_Lights.h"
#include "engine/core/World.h"
#include "engine/physics/RigidBody.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/car/ZELK_GetBounds.h"
#include "vehicle/trailer/ZELK_TrailerController.h"

using namespace engine;

namespace {

// Photographs vehicles with one lamp flag set at a time, then a sedan whose lamps must hold their
// place while it leans and after it is dented. A Shot joins a label to a flag of ZELK_Lights and
// to the end of the body to film. AddRow walks the table for one subject and closes the row, so
// each subject gets a row of its own. The second sheet uses a Stunt instead, and damages the same
// car further from one row to the next.
struct Shot {
    const char* label;
    bool ZELK_Lights::*lit;
    float end;  // 1: from ahead, -1: from behind
};

// The five shots from behind must stay in front: the trailer's row takes just the first five.
constexpr Shot kShots[]{{"Tail", &ZELK_Lights::lowBeamHeadlights, -1},      {"Brake", &ZELK_Lights::brakeLights, -1},
                        {"Reverse", &ZELK_Lights::reverseLights, -1},       {"Left", &ZELK_Lights::indicatorsLeft, -1},
                        {"Right", &ZELK_Lights::indicatorsRight, -1},       {"Low beam", &ZELK_Lights::lowBeamHeadlights, 1},
                        {"High beam", &ZELK_Lights::highBeamHeadlights, 1}, {"Hazard", &ZELK_Lights::indicatorsAll, 1}};

// The lamps are switched on the car but the subject is filmed. For the trailer these are two
// different objects.
void AddRow(gallery::Sheet& sheet, gallery::Studio& studio, ZELK_CarController& car, SceneObject& subject, int shots) {
    studio.RunSeconds(1);
    ZELK_Lights& lights = *car.Lights();
    lights.SetEnabled(false);  // the pedals have no say, and indicators stay lit
    const Bounds body = ZELK_GetBounds::GetBodyBounds(subject);
    for (const Shot& shot : std::span(kShots).first(shots)) {
        // Compares flags, not entries. Tail and Low beam share one flag, so while Tail is shot the
        // Low beam entry sets it to true again instead of clearing it.
        for (const Shot& other : kShots) lights.*other.lit = other.lit == shot.lit;
        const Vector3 end{0, body.Center().y - 0.15f, body.Center().z + shot.end * body.Half().z};
        // The distance grows with the body's half width: 0.9 m puts the camera 4.1 m beyond the
        // end. It aims half a metre inside the body, whichever end is filmed.
        studio.Look(subject, end + Vector3(-1.2f, 0.5f, 4.6f * shot.end) * body.Half().x, end - kForward * (0.5f * shot.end));
        studio.RunSeconds(0.2f);
        sheet.Add(studio, shot.label);
    }
    sheet.EndRow();
}

const gallery::Entry entry{
    "lamps", [] {
        constexpr int kFromBehind = 5;
        gallery::Sheet sheet("lamps", std::size(kShots), 300, 220);
        for (int vehicle = content::kSedan; vehicle < std::ssize(content::kVehicles); ++vehicle) {
            // Made anew for each vehicle and gone before the next, as just one studio may exist at
            // a time.
            gallery::Studio studio;
            ZELK_TimeOfDay::Instance()->SetHour(content::DayNight::kDusk);
            ZELK_CarController& car = studio.AddVehicle(static_cast<content::Vehicle>(vehicle));
            AddRow(sheet, studio, car, car.Host(), std::size(kShots));
            // The off-roader alone goes on to tow the trailer.
            if (vehicle != content::kOffRoader) continue;

            ZELK_TrailerController& trailer = World::Instantiate(content::BuildTrailer(), car.Host().PointToWorld({0, 0, -4.9f}));
            studio.RunSeconds(1.1f);  // a new trailer waits before it can be hitched
            trailer.AttachTrailer(&car);
            // Five pictures in a sheet of eight columns; EndRow lets the next vehicle start on a
            // fresh row.
            AddRow(sheet, studio, car, trailer.Host(), kFromBehind);
        }
    }};

// Lenses, flares and beams shall stay together on a body that leans, and on one that is dented.
const gallery::Entry strained{
    "lamps-under-strain", [] {
        gallery::Sheet sheet("lamps-under-strain", 3, 640, 360);
        gallery::Stunt stunt(content::kSedan);
        ZELK_TimeOfDay::Instance()->SetHour(content::DayNight::kDusk);
        stunt.car.Lights()->lowBeamHeadlights = true;
        const auto shoot = [&](std::string_view label) {
            for (const Vector3& from : {Vector3(-1, 0.5f, 7), Vector3(-4.5f, 0.6f, 3.5f), Vector3(1, 0.7f, -7)}) {
                // Aims at the end on the camera's side: a camera at z = 7 looks at z = 1.8, one at
                // z = -7 at z = -1.8.
                stunt.Film(from, {0, 0.2f, std::copysign(1.8f, from.z)}, 30);
                stunt.Strip(sheet, label, 1, 0.1f);
            }
        };
        stunt.Film({0, 1, 7});  // lamps take a while to find a new camera
        stunt.SpeedUpTo(70);
        stunt.Drive({.throttleInput = 0.3f, .steerInput = 0.6f}, 1);
        shoot("Leaning");

        stunt.Drive({.brakeInput = 1}, 1.5f);
        // The sign is the direction: ahead, backwards, ahead again. After the first crash no
        // picture is taken, so the first row shows both ends hit.
        for (const float kph : {35.0f, -35.0f, 60.0f}) {
            stunt.Drive({.handbrakeInput = 1}, 2);
            const Vector3 way = stunt.car.Host().Forward() * std::copysign(1.0f, kph);
            SceneObject& wall = content::SceneKit::AddBlock(stunt.Root(), stunt.car.Host().Position() + way * 3.2f, {6, 4, 0.4f});
            wall.SetRotation(stunt.car.Host().Rotation());
            // The direction already holds the sign, hence the absolute speed; a signed one would
            // send the car away from the wall. All bodies of the car get the same velocity, so
            // none is left behind.
            stunt.car.Host().Each<RigidBody>([&](RigidBody& body) { body.SetVelocity(way * std::abs(kph) / kKphPerMps); });
            stunt.RunSeconds(2.5f);
            // Gone before the pictures, where it would stand in front of the dented end, and
            // before the next run.
            World::Destroy(&wall);
            if (kph != 35) shoot(kph < 0 ? "35 km/h into a wall, with both ends" : "And 60 km/h");
        }
    }};

}
