// The replay's panel on a desktop and a phone, and every shot of a lap and of a crash.
#include "Gallery.h"
#include "content/scenes/FreeDrive.h"
#include "content/scenes/SceneKit.h"
#include "content/vehicles/Driver.h"
#include "engine/core/Screen.h"
#include "engine/core/Strings.h"
#include "engine/core/World.h"
#include "engine/input/Input.h"
#include "engine/render/Graphics.h"
#include "replay/panel/ZELK_UI_ReplayPanel.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/control/ZELK_Input.h"
#include "vehicle/settings/ZELK_Settings.h"

using namespace engine;
using Shot = ZELK_ReplayDirector::ReplayShot;

namespace {

// Both helpers look their object up on each call, so nothing is kept from a studio that has
// closed. They dereference without a check: the player needs a scene with an active vehicle.
ZELK_CarController& Player() { return *ZELK_SceneManager::Instance().activePlayerVehicle; }
ZELK_ReplayDirector& Director() { return *ZELK_ReplayDirector::Current(); }

// Full throttle, into a block on the road.
void Crash(gallery::Studio& studio) {
    studio.Run(5);
    const SceneObject& car = Player().Host();
    // The block stands 70 ahead but 1.3 to the side, so a car that goes straight on meets it off
    // centre.
    content::SceneKit::AddBlock(studio.Root(), car.Position() + car.Forward() * 70.0f + car.Right() * 1.3f, {2.4f, 1.6f, 1.2f});
    Shared<ZELK_Inputs> inputs;
    inputs->throttleInput = 1;
    Player().Inputs()->OverrideInputs(inputs);
    studio.RunSeconds(7);
    // There is no second call of OverrideInputs: the throttle is released through the shared
    // object, which the override was given above.
    inputs->throttleInput = 0;
    studio.RunSeconds(3);
    Director().StartReplay();
}

void PlayTo(gallery::Studio& studio, float seconds, Shot shot) {
    // Playback starts a second early and runs up to the moment, so the shot has frames in which to
    // follow the car. For 4 s it seeks to 3 s and plays until 4 s. A director that pauses itself
    // also ends the loop, which would otherwise never finish.
    Director().Seek(seconds - 1);
    Director().SelectShot(shot);
    Director().SetPaused(false);
    while (Director().TimelinePosition() < seconds && !Director().IsPaused()) studio.Run(1);
}

void MakePanelSheet(std::string name, int width, int height, Edges notch = {}) {
    // The notch alone decides between phone and desktop: with no covered edge, mobile is false and
    // the dpi 0.
    Screen::mobile = notch != Edges{};
    Screen::dpi = Screen::mobile ? 440 : 0;
    Screen::covered = notch;
    {
        gallery::Sheet sheet(std::move(name), 1, width, height);
        gallery::Studio studio(content::kFreeDrive);
        Graphics::SetQuality(0);
        ZELK_Services::ZELKSettings().mobileControllerEnabled = Screen::mobile;
        Crash(studio);
        PlayTo(studio, Director().ImpactTime(0) + 0.1f, Shot::Auto);
        sheet.Add(studio, "A crash");

        PlayTo(studio, 4, Shot::Orbit);
        Director().SetPaused(true);
        if (Screen::mobile) World::Find<ZELK_UI_ReplayPanel>()->ToggleShotPopup();
        else Input::AddDevice("Gamepad").Set("leftStickPress", 1.0f);
        studio.Run(15);
        sheet.Add(studio, Screen::mobile ? "Choosing a shot" : "With a gamepad");
    }
    // The screen's values are static and outlast the studio, so they are put back for whichever
    // entry runs next. The block above has closed the sheet and the studio by then.
    Screen::mobile = false;
    Screen::dpi = 0;
    Screen::covered = {};
}

// A row for each moment
void AddShots(gallery::Sheet& sheet, gallery::Studio& studio, std::initializer_list<float> moments, Shot last) {
    World::Find<ZELK_UI_ReplayPanel>()->panelRoot->SetActive(false);
    for (const float seconds : moments) {
        // Six fixed shots and the caller's last one make seven, the number of columns of the
        // sheet, so each moment fills one row.
        for (const Shot shot : {Shot::TV, Shot::Chase, Shot::Orbit, Shot::Hood, Shot::Top, Shot::Cinematic, last}) {
            PlayTo(studio, seconds, shot);
            // The label names the shot the director is really showing, which needn't be the one
            // PlayTo asked for.
            sheet.Add(studio, ToText(Director().ActiveShot()) + ", " + ToText(seconds, "F1") + " s");
        }
    }
}

void MakeShotsSheet() {
    gallery::Sheet sheet("replay-shots", 7, 320, 180);
    {
        // This studio has a block of its own, so that it is gone before the one for the crash is
        // made.
        gallery::Studio studio(content::kFreeDrive);
        studio.Run(5);
        ZELK_CarController& car = Player();
        content::AddDriver(car);
        // The drive has to outlast the latest moment below, 48 s.
        studio.RunSeconds(55);
        Director().StartReplay();
        AddShots(sheet, studio, {5, 14, 30, 48}, Shot::Free);
    }
    gallery::Studio studio(content::kFreeDrive);
    Crash(studio);
    const float impact = Director().ImpactTime(0);
    AddShots(sheet, studio, {impact - 0.2f, impact + 0.3f}, Shot::Impact);
}

const gallery::Entry desktop{"replay", [] { MakePanelSheet("replay", 1920, 1080); }};
const gallery::Entry phone{"replay-phone", [] { MakePanelSheet("replay-phone", 2400, 1080, {.left = 110}); }};
const gallery::Entry shots{"replay-shots", &MakeShotsSheet};

}
