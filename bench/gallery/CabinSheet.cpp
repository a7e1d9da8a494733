// The view from every driver's seat, and the driver at work.

#include "Stunt.h"
#include "camera/ZELK_Camera.h"
#include "content/scenery/RoadLine.h"
#include "content/scenes/FreeDrive.h"
#include "content/settings/DayNight.h"
#include "effects/rig/ZELK_SeatedDriver.h"
#include "engine/physics/RigidBody.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/drivetrain/ZELK_Gearbox.h"
#include "vehicle/settings/ZELK_DemoVehicles.h"

using namespace engine;
using gallery::Sheet;
using gallery::Stunt;

namespace {

// Each vehicle in turn takes the player's place on the country road.
void DriversViews() {
    // Three pictures to a row, each 640 by 360.
    Sheet sheet("drivers-views", 3, 640, 360);
    gallery::Studio studio(content::kFreeDrive);
    studio.Run(2);
    ZELK_SceneManager& manager = ZELK_Services::ZELKSceneManager();
    const content::RoadLine::RoadSample start = content::FreeDriveRoad().At(100);
    // All vehicles use the same start, so the former player is switched off before the next one is
    // placed there. The new car must be registered before the camera is told to change, so that
    // the view belongs to it.
    const auto shoot = [&](content::Vehicle vehicle, float hour) {
        manager.activePlayerVehicle->Host().SetActive(false);
        ZELK_TimeOfDay::Instance()->SetHour(hour);
        ZELK_CarController& car = studio.AddVehicle(vehicle, start.position + start.right * 2.1f, start.forward);
        manager.RegisterPlayer(&car);
        studio.RunSeconds(0.5f);
        manager.activePlayerCamera->ChangeCamera(ZELK_Camera::CameraMode::FPS);
        // Every body below the car gets the same speed, or loose parts would be left behind. 10
        // m/s are 36 km/h.
        car.Host().Each<RigidBody>([&](RigidBody& body) { body.SetVelocity(start.forward * 10.0f); });
        studio.RunSeconds(1);
        sheet.Add(studio, ZELK_DemoVehicles::GetDisplayName(car.Host().name));
    };
    // Runs through the enumerators by number, so they must follow kVehicles in order and without
    // gaps.
    for (int vehicle = content::kSedan; vehicle < std::ssize(content::kVehicles); ++vehicle)
        shoot(static_cast<content::Vehicle>(vehicle), content::DayNight::kAfternoon);
    shoot(content::kSedan, content::DayNight::kDusk);
    for (const content::Vehicle vehicle : {content::kSedan, content::kMinibus}) shoot(vehicle, content::DayNight::kNight);
}

void DriverAtWork() {
    Sheet sheet("cabin", 4);
    {
        Stunt stunt(content::kSedan);
        // With manual gears the box changes when the film asks for it, as in the strip of the
        // shift into second.
        stunt.car.Gearbox()->transmissionType = ZELK_Gearbox::TransmissionType::Manual;
        stunt.Film({0.22f, 0.78f, -0.42f}, {-0.3f, 0.4f, 0.3f}, 55);
        stunt.Drive({.handbrakeInput = 1}, 1);
        // A length of 0 only sets the inputs, so the strip that follows catches the hands from the
        // start of the turn.
        stunt.Drive({.steerInput = 1, .handbrakeInput = 1}, 0);
        stunt.Strip(sheet, "Hand over hand", 3, 0.14f);
        stunt.Strip(sheet, "Full lock", 1, 1);

        stunt.Drive({.throttleInput = 0.6f}, 2.5f);
        // The shift comes right before its strip, whose pictures 0.1 s apart show the whole
        // movement.
        stunt.car.Gearbox()->ShiftUp();
        stunt.Strip(sheet, "Into second gear", 4, 0.1f);

        stunt.Film({0.45f, 0.66f, 0.4f}, {-0.36f, 0.48f, 0}, 60);
        stunt.SpeedUpTo(60);
        stunt.Strip(sheet, "Driving", 1, 0);
        stunt.Drive({.throttleInput = 0.3f, .steerInput = -0.6f}, 0);
        stunt.Strip(sheet, "In a left bend", 1, 0.8f);
        stunt.Drive({.brakeInput = 1}, 0);
        stunt.Strip(sheet, "Braking", 1, 0.6f);
        // The brake stays on for two more seconds, so that the car has slowed down before the
        // reverse gear goes in.
        stunt.RunSeconds(2);
        stunt.car.Gearbox()->ShiftToGear(-1);
        stunt.Strip(sheet, "Reversing", 1, 1);
    }
    for (const content::Vehicle vehicle : {content::kCoupe, content::kOffRoader, content::kMinibus, content::kRecoveryTruck}) {
        Stunt stunt(vehicle);
        // The head is taken in the car's own frame, so that each cabin is framed alike whatever
        // its height. With a head at (-0.4, 1.2, 0) the camera stands at (-3, 1.7, 2).
        const Vector3 head = stunt.car.Host().PointToLocal(stunt.car.Host().FindBelow<ZELK_SeatedDriver>()->head->Position());
        stunt.Film(head + Vector3(-2.6f, 0.5f, 2), head + Vector3(0.2f, -0.15f, 0.1f), 30);
        sheet.Add(stunt, ZELK_DemoVehicles::GetDisplayName(stunt.car.Host().name));
    }
}

// Building these objects enters both sheets under their names before main runs.
const gallery::Entry driversViews{"drivers-views", DriversViews}, cabin{"cabin", DriverAtWork};

}
