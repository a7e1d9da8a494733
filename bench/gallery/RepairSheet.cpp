// A wreck drives into the repair bay of the proving ground, and its panels spring back.

#include "Gallery.h"
#include "content/scenes/FreeDrive.h"
#include "damage/ZELK_Damage.h"
#include "engine/core/World.h"
#include "engine/physics/RigidBody.h"
#include "vehicle/car/ZELK_CarController.h"

using namespace engine;

namespace {

// The steps share one studio, so each picture shows the state the steps before it have left, and
// their order can't be changed.
const gallery::Entry entry{"repair", [] {
                               gallery::Sheet sheet("repair", 3);
                               gallery::Studio studio(content::kFreeDrive);
                               const SceneObject& bay = *World::FindObject("Repair Bay");
                               ZELK_CarController& car = studio.AddVehicle(content::kSedan, bay.PointToWorld({0, 0, -14}), bay.Forward());
                               ZELK_Damage& damage = *car.Damage();
                               studio.RunSeconds(1);
                               // The point is in the car's own space, 2.2 ahead of its origin and
                               // slightly to the right. The direction is against the bay's
                               // heading, as if the car had met an obstacle nose first.
                               damage.ApplyImpact(car.Host().PointToWorld({0.3f, 0.1f, 2.2f}), -bay.Forward(), 38000, true, 0);
                               studio.RunSeconds(2);
                               studio.Look(car.Host(), {4, 2.5f, -12}, {0, 1.5f, 8}, 40);
                               sheet.Add(studio, "Before the bay");

                               studio.Look(car.Host(), {2.6f, 1.2f, 5.4f}, {0, 0.1f, 0.6f});
                               sheet.Add(studio, "The wreck");
                               // The velocity is set again before each frame, so that drag and
                               // damage can't stop the wreck on its way. The loop ends as soon as
                               // a repair is pending, or after 200 frames if none begins.
                               for (int frame = 0; frame < 200 && !damage.RepairPending(); ++frame) {
                                   car.Rigid()->SetVelocity(bay.Forward() * 5.0f);
                                   studio.Run(1);
                               }
                               sheet.Add(studio, "The repair begins");
                               studio.RunSeconds(0.04f);
                               sheet.Add(studio, "Springing back");
                               studio.RunSeconds(0.2f);
                               sheet.Add(studio, "Settling");
                               // This wait has a limit too, and the last picture is added even
                               // when the limit ends it.
                               for (int frame = 0; frame < 350 && !damage.repaired; ++frame) studio.Run(1);
                               sheet.Add(studio, "Repaired");
                           }};

}
