// Every vehicle as it leaves the factory, from all round, and as it is drawn from afar.

#include "Gallery.h"
#include "engine/render/DetailLevels.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/settings/ZELK_DemoVehicles.h"

using namespace engine;

namespace {

const gallery::Entry entry{
    "vehicles", [] {
        gallery::Sheet sheet("vehicles", 4, 640, 360);
        // The enum's values serve as positions in kVehicles, so both must keep the same order.
        // Three views and the coarsest level fill one row of four for each vehicle.
        for (int vehicle = content::kSedan; vehicle < std::ssize(content::kVehicles); ++vehicle) {
            gallery::Studio studio;
            SceneObject& car = studio.AddVehicle(static_cast<content::Vehicle>(vehicle), {20, 0, 20}, {-1, 0, -0.4f}).Host();
            studio.RunSeconds(1);
            const float scale = gallery::SizeOf(static_cast<content::Vehicle>(vehicle));
            for (const Vector3& from : {Vector3(-3.7f, 1.1f, 5.2f), Vector3(-6.4f, 0.5f, 0), Vector3(-3, 1.6f, -5.6f)}) {
                // Distance and aim grow with the vehicle: a scale of 1 aims 0.15 above its origin,
                // a scale of 1.5 aims at 0.65.
                studio.Look(car, from * scale, {0, scale - 0.85f, 0});
                sheet.Add(studio, ZELK_DemoVehicles::GetDisplayName(car.name));
            }
            DetailLevels& detail = *car.FindBelow<DetailLevels>();
            // Levels run from fine to coarse, so the last index is forced. The camera stays at the
            // last view.
            detail.forced = static_cast<int>(detail.levels.size()) - 1;
            sheet.Add(studio, "Coarsest level");
        }
    }};

}
