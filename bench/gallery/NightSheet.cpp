// The country road from day to night, its tunnel, and the police car.

#include "Gallery.h"
#include "content/scenery/RoadLine.h"
#include "content/scenes/FreeDrive.h"
#include "content/settings/DayNight.h"
#include "effects/lights/ZELK_Lights.h"
#include "effects/lights/ZELK_PoliceLights.h"
#include "engine/core/World.h"
#include "engine/math/Rotation.h"
#include "engine/physics/RigidBody.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/settings/ZELK_Settings.h"

using namespace engine;
using content::DayNight;

namespace {

// The player's car on the road of a scene.
struct Outing {
    // Only borrowed: the caller makes the sheet first, which fixes the screen's size before the
    // studio starts, and keeps it until the outing is over.
    gallery::Sheet& sheet;
    gallery::Studio studio{content::kFreeDrive};

    // Asks the scene manager on each call instead of keeping a reference, so it follows a change
    // of the active vehicle.
    ZELK_CarController& Car() { return *ZELK_Services::ZELKSceneManager().activePlayerVehicle; }

    void Park(float along, float hour) {
        studio.Run(2);
        const content::RoadLine::RoadSample place = content::FreeDriveRoad().At(along);
        // 2.1 m to the right of the sampled line puts the car in a lane, and the lift keeps its
        // origin above the road.
        Car().Host().SetPosition(place.position + place.right * 2.1f + kUp * 0.46f);
        Car().Host().SetRotation(Facing(place.forward));
        // Without this the car would keep the speed it had at the last place.
        Car().Rigid()->SetVelocity({});
        ZELK_TimeOfDay::Instance()->SetHour(hour);
    }

    // Places are in the car's frame; the defaults look over the car from behind. The 0.6 s give
    // lamps and picture time to follow a change made just before the call.
    void Shoot(std::string_view label, Vector3 from = {0, 1.9f, -6.5f}, Vector3 at = {0, 0.9f, 2}) {
        studio.Look(Car().Host(), from, at, 50);
        studio.RunSeconds(0.6f);
        sheet.Add(studio, label);
    }
};

const gallery::Entry night{"night", [] {
                               gallery::Sheet sheet("night", 3, 640, 360);
                               Outing outing{sheet};
                               // Night comes last, and the three lamp pictures after the loop rely
                               // on that hour.
                               for (const float hour : {DayNight::kAfternoon, DayNight::kDusk, DayNight::kNight}) {
                                   outing.Park(120, hour);
                                   outing.Shoot(ZELK_TimeOfDay::FormatHour(hour));
                               }
                               ZELK_Lights& lights = *outing.Car().Lights();
                               lights.lowBeamHeadlights = false;
                               outing.Shoot("Unlit");
                               // Both flags are set, since the low beam was put out for the
                               // picture before; clearing the high beam then leaves the low beam
                               // alone.
                               lights.lowBeamHeadlights = lights.highBeamHeadlights = true;
                               outing.Shoot("High beam");
                               lights.highBeamHeadlights = false;
                               outing.Shoot("Low beam", {-7, 1.6f, 13}, {0, 0.3f, 4});

                               // 30 m before the entrance, so the tunnel's mouth is ahead of the
                               // car.
                               outing.Park(content::kTunnelEntrance - 30, DayNight::kAfternoon);
                               outing.Shoot("Tunnel");
                               // Counted back from the exit: 45 m before it, with the way out in
                               // view ahead.
                               outing.Park(content::kTunnelExit - 45, DayNight::kAfternoon);
                               lights.lowBeamHeadlights = true;
                               outing.Shoot("Inside");
                               outing.Park(content::kTunnelEntrance - 30, DayNight::kNight);
                               outing.Shoot("Tunnel by night");

                               outing.Park(100, DayNight::kAfternoon);
                               outing.Shoot("Contact shadow", {4.2f, 0.3f, 3}, {0, -0.1f, 0});
                               outing.Shoot("The sky mirrored", {-2.4f, 1.3f, -3.4f}, {});
                               // The last two pictures share camera, place and hour, so what
                               // differs between them comes from this setting.
                               ZELK_Services::ZELKSettings().realtimeReflections = true;
                               outing.Shoot("The probe mirrored", {-2.4f, 1.3f, -3.4f}, {});
                           }};

const gallery::Entry police{
    "police", [] {
        // Four columns for the four moments below: one row by night, one by day.
        gallery::Sheet sheet("police", 4);
        gallery::Studio studio(content::kNightDrive);
        ZELK_PoliceLights& bar = *World::Find<ZELK_PoliceLights>();
        for (const float hour : {DayNight::kNight, DayNight::kAfternoon}) {
            ZELK_TimeOfDay::Instance()->SetHour(hour);
            // Filmed from behind by night and from ahead by day.
            studio.Look(bar.CarController()->Host(), {-2.5f, 1.5f, hour == DayNight::kNight ? -7 : 7}, {0, 0.6f, 0}, 40);
            studio.RunSeconds(1);
            // Off and on again starts the siren anew, so that both rows show the same moments of
            // its cycle.
            bar.SetSiren(false);
            bar.SetSiren(true);
            for (const char* label : {"0.02 s", "0.36 s", "0.7 s", "1.04 s"}) {
                sheet.Add(studio, label);
                // Add runs one frame of 0.02 s itself, so the pictures lie 0.34 s apart: 0.02,
                // 0.36, 0.7 and 1.04 s. A change to this wait or to the frame's length makes the
                // labels wrong.
                studio.RunSeconds(0.32f);
            }
        }
    }};

}
