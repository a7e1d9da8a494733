// How tyres flatten: by pressure at rest, and by the load of a bend.

#include "Gallery.h"
#include "damage/tire/ZELK_TireDeformation.h"
#include "engine/core/Strings.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/control/ZELK_Input.h"
#include "vehicle/drivetrain/ZELK_Axles.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;

namespace {

constexpr int kFrontLeft = 0, kFrontRight = 1, kRearLeft = 2;

// From the kerb, beside the vehicle and a little toward its nearer end.
void AddWheel(gallery::Sheet& sheet, gallery::Studio& studio, ZELK_CarController& car, int index, const std::string& label) {
    // The index is checked by at(), which throws if the vehicle has fewer wheels.
    const auto& visual = car.AxleManager()->TireDeformation()->wheels.at(index);
    const float radius = visual.wheel->Radius();
    const Vector3 hub = car.Host().PointToLocal(visual.wheel->wheelModel->Position());
    // The signs of the hub's position choose the side and the end. A front left hub, with x below
    // and z above zero, puts the camera further left and further forward. Offsets are multiples of
    // the radius, so large and small tyres fill the picture alike.
    const Vector3 away(std::copysign(2.5f, hub.x), -0.2f, std::copysign(4.5f, hub.z));
    // The aim is a third of a radius below the hub, nearer to where the tyre meets the ground.
    studio.Look(car.Host(), hub + away * radius, hub - kUp * (0.35f * radius), 20);
    // Compression is held in metres: 0.012 is shown as "12 mm".
    sheet.Add(studio, label + ": " + ToText(visual.compression * 1000, "F0") + " mm");
}

const gallery::Entry entry{"tyres", [] {
                               gallery::Sheet sheet("tyres", 3, 640, 360);
                               {
                                   gallery::Studio studio;
                                   ZELK_CarController& car = studio.AddVehicle(content::kSedan, {20, 0, 20}, {-1, 0, -0.4f});
                                   ZELK_TireDeformation& tyres = *car.AxleManager()->TireDeformation();
                                   // The order matters: 2.2 comes last and stays set for the bend
                                   // below.
                                   for (const float pressure : {4.0f, 0.8f, 2.2f}) {
                                       tyres.pressureBar = pressure;
                                       studio.RunSeconds(1.5f);
                                       AddWheel(sheet, studio, car, kFrontLeft, "At rest, " + ToText(pressure, "F1") + " bar");
                                   }

                                   Shared<ZELK_Inputs> inputs;
                                   // With this steering the car turns right, so the front left
                                   // wheel is on the outside and carries more load.
                                   inputs->throttleInput = inputs->steerInput = 0.5f;
                                   for (int frame = 0; frame < 300; ++frame) {
                                       car.Inputs()->OverrideInputs(inputs);
                                       studio.Run(1);
                                   }
                                   AddWheel(sheet, studio, car, kFrontLeft, "Outside in a bend");
                                   AddWheel(sheet, studio, car, kFrontRight, "Inside in a bend");
                               }
                               // The first studio has closed with its block, so the truck is
                               // photographed in a fresh one.
                               gallery::Studio studio;
                               ZELK_CarController& truck = studio.AddVehicle(content::kRecoveryTruck, {20, 0, 20}, {0.4f, 0, 1});
                               studio.RunSeconds(2);
                               // Index 4 is the first beyond the four wheels of a car, so this
                               // needs a vehicle with at least five.
                               AddWheel(sheet, studio, truck, kRearLeft + 2, "Twin tyres");
                           }};

}
