// The places beside the country road, and every scene of the menu by night.
#include <span>

#include "Gallery.h"
#include "content/scenes/Cards.h"
#include "content/scenes/FreeDrive.h"
#include "content/settings/DayNight.h"
#include "engine/core/World.h"
#include "engine/ui/Canvas.h"

using namespace engine;
using content::DayNight;

namespace {

// Photographs fixed places of the country road scene from tables of views, and the menu's scenes
// by night. A View holds a label, the camera's place, the point it looks at and an hour.
// PhotographPlace runs one studio for a whole table and sets hour and camera before each picture,
// so views do not depend on their order. PhotographStartsByNight needs no views: it opens a studio
// per card and leaves the camera to the game.
struct View {
    const char* label;
    Vector3 from, at;  // m
    // Views that name no hour are taken in the afternoon.
    float hour = DayNight::kAfternoon;
};

// Nine views fill three rows. The last two share one camera, so they differ by the hour alone.
constexpr View kHamlet[]{{"From the road, 120 m", {125, 7, -364}, {40, 6, -255}},
                         {"From the road", {75, 4, -338}, {48, 5, -280}},
                         {"From above", {-15, 42, -330}, {40, 2, -252}},
                         {"Houses", {52, 4, -296}, {40, 5, -272}},
                         {"Church", {4, 9, -262}, {38, 17, -228}},
                         {"Barn", {50, 5.6f, -276}, {44, 7, -250}},
                         {"From the north, 120 m", {-40, 5, -165}, {40, 8, -245}},
                         {"At dusk", {30, 3, -312}, {38, 5, -265}, DayNight::kDusk},
                         {"By night", {30, 3, -312}, {38, 5, -265}, DayNight::kNight}};

// The last view repeats the camera of Entrance, for comparison by night.
constexpr View kProvingGround[]{{"Turning in", {-213, 2.5f, -135}, {-185, 2, -108}},
                                {"Entrance", {-190, 2.5f, -110}, {-125, 2, -110}},
                                {"From above", {-200, 75, -290}, {-100, 0, -165}},
                                {"Grounds", {-137, 3, -212}, {-137, 1, -170}},
                                {"Obstacles", {-86, 3, -249}, {-80, 1, -200}},
                                {"Toward the south", {-100, 3, -100}, {-90, 1, -200}},
                                {"Machines", {-75, 3, -125}, {-62, 3, -85}},
                                {"Stations", {-90, 3, -125}, {-125, 3, -95}},
                                {"By night", {-190, 2.5f, -110}, {-125, 2, -110}, DayNight::kNight}};

void PhotographPlace(const std::string& name, std::span<const View> views) {
    gallery::Sheet sheet(name, 3, 640, 360);
    gallery::Studio studio(content::kFreeDrive);
    studio.RunSeconds(2);
    // Clears the screen of the interface but spares canvases in the world and the one named
    // Caption. It runs once, after two seconds, so a canvas added later would not be caught.
    World::Each<Canvas>([](Canvas& canvas) { canvas.SetEnabled(canvas.inWorld || canvas.Host().name == "Caption"); });
    for (const View& view : views) {
        // Set for each view, also for the default hour, since the clock may have moved or the view
        // before may have been a night one.
        ZELK_TimeOfDay::Instance()->SetHour(view.hour);
        // The root serves as the subject, so the coordinates are those of the scene, not of the
        // car.
        studio.Look(studio.Root(), view.from, view.at, 45);
        sheet.Add(studio, view.label);
    }
}

void PhotographStartsByNight() {
    gallery::Sheet sheet("starts-night", 3, 640, 360);
    for (const content::MenuCard& card : content::Cards()) {
        gallery::Studio studio(card.scene);
        studio.RunSeconds(1);
        // The clock belongs to the running scene, so the hour can be set only once the studio is
        // open. The second after it lets the scene adapt to the dark before the picture.
        ZELK_TimeOfDay::Instance()->SetHour(DayNight::kNight);
        studio.RunSeconds(1);
        sheet.Add(studio, card.title);
    }
}

const gallery::Entry hamlet{"hamlet", [] { PhotographPlace("hamlet", kHamlet); }};
const gallery::Entry provingGround{"proving-ground", [] { PhotographPlace("proving-ground", kProvingGround); }};
const gallery::Entry startsByNight{"starts-night", &PhotographStartsByNight};

}
