// Smoke, dust and marks; sparks, flames and a burning wreck; blurred wheels, the lean, and the suspension at work.

#include <string>

#include "Stunt.h"
#include "content/scenes/SceneKit.h"
#include "content/settings/DayNight.h"
#include "damage/ZELK_Damage.h"
#include "effects/particles/ZELK_Exhaust.h"
#include "effects/rig/ZELK_BodyShellToggle.h"
#include "engine/core/Time.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;
using content::Ground;
using gallery::Sheet;
using gallery::Stunt;

namespace {

// Behind and above the car, in its own frame.
constexpr Vector3 kChase{0, 1.7f, -6.2f};

void Burnout(Sheet& sheet) {
    Stunt stunt(content::kCoupe);
    stunt.Film({-5.5f, 1.4f, -4.5f}, {0, 0.2f, -0.8f});
    // Only sets the inputs; the time passes within the strip.
    stunt.Drive({.throttleInput = 1, .steerInput = 1}, 0);
    stunt.Strip(sheet, "Burnout", 3, 1.6f);
    stunt.Film(kChase, {0, 0.5f, 0}, 55);
    sheet.Add(stunt, "From the chase camera");
}

void LockedWheels(Sheet& sheet) {
    Stunt stunt(content::kSedan);
    stunt.SpeedUpTo(120);
    // Heated after the run-up, so that the tyres are hot when the wheels lock.
    stunt.HeatTyres();
    // Longer frames leave wider gaps between the places where smoke and marks are laid down, which
    // is what this row tests. The setting is global, but the next studio puts it back when it
    // opens.
    Time::frameLength = 1.0f / 30;
    stunt.Drive({.handbrakeInput = 1}, 0.9f);
    stunt.Film({-16, 3, -7}, {0, 0, -7});
    sheet.Add(stunt, "100 km/h at 30 frames a second");
    stunt.Film(kChase, {0, 0.5f, 0}, 55);
    sheet.Add(stunt, "From the chase camera");
    // The car slides on for 3.5 s before the camera turns to the marks it has left.
    stunt.Drive({.brakeInput = 1, .steerInput = 0.3f, .handbrakeInput = 1}, 3.5f);
    stunt.Film({3, 6, 7}, {0, 0, -4});
    sheet.Add(stunt, "Marks");
    stunt.Film({-2.6f, 1.2f, -4}, {-0.5f, -0.45f, -2});
    sheet.Add(stunt, "As wide as the tyre");
}

void Drift(Sheet& sheet, Ground ground, std::string_view name, float hour = content::DayNight::kAfternoon) {
    Stunt stunt(content::kCoupe, ground);
    stunt.Root().FindBelow<content::DayNight>()->SetHour(hour);
    stunt.SpeedUpTo(55);
    if (ground == Ground::Asphalt) stunt.HeatTyres();
    // A short pull of the handbrake in a turn swings the tail out; then full throttle and a little
    // opposite lock hold the slide.
    stunt.Drive({.steerInput = 0.6f, .handbrakeInput = 1}, 0.4f);
    stunt.Drive({.throttleInput = 1, .steerInput = -0.15f}, 0.8f);
    stunt.Film({7.5f, 3.2f, -6}, {-0.5f, 0, -2});
    sheet.Add(stunt, name);
}

const gallery::Entry tyres{"tyre-effects", [] {
                               Sheet sheet("tyre-effects", 4);
                               Burnout(sheet);
                               LockedWheels(sheet);
                               // In the order of the Ground enumerators, since the loop casts the
                               // index: name 1, Gravel, goes with ground 1. A new ground needs its
                               // name at the same place.
                               const char* const names[]{"Asphalt", "Gravel", "Grass", "Sand", "Wet", "Ice", "Rock"};
                               for (int ground = 0; ground < std::ssize(names); ++ground)
                                   Drift(sheet, static_cast<Ground>(ground), names[ground]);
                               Drift(sheet, Ground::Asphalt, "By night", content::DayNight::kNight);
                           }};

void Scrape(Sheet& sheet) {
    Stunt stunt(content::kSedan);
    stunt.SpeedUpTo(80);
    // The wall runs from 10 behind the car to 210 ahead, with its near face 1.45 to the right. The
    // light steering to the right below presses the car against it.
    content::SceneKit::AddBlock(stunt.Root(), stunt.car.Host().Position() + Vector3(1.6f, -0.2f, 100), {0.3f, 0.5f, 220}, Ground::Rock);
    stunt.Film({1.5f, 1.9f, -6.5f}, {0.8f, 0, -1});
    stunt.Drive({.throttleInput = 1, .steerInput = 0.12f}, 0.4f);
    stunt.Strip(sheet, "Along a wall", 2, 0.7f);
}

void FlatTyre(Sheet& sheet) {
    Stunt stunt(content::kSedan);
    stunt.SpeedUpTo(70);
    // The camera is in place before the tyre goes down, so the first picture can follow 0.1 s
    // after.
    stunt.Film({-4, 0.6f, -4}, {0, -0.1f, -1.4f});
    stunt.car.AllWheelColliders()[2]->Deflate();
    stunt.Strip(sheet, "Blowout", 1, 0.1f);
    stunt.Strip(sheet, "On the rim", 1, 1);
}

void Wreck(Sheet& sheet) {
    Stunt stunt(content::kSedan);
    stunt.SpeedUpTo(85);
    // At 85 km/h, about 23.6 m/s, the car reaches this low block in less than half a second.
    content::SceneKit::AddBlock(stunt.Root(), stunt.car.Host().Position() + Vector3(0, 0, 10), {6, 1, 1}, Ground::Rock);
    stunt.Film({-6, 1.8f, -0.5f}, {0, 0.7f, 1.2f});
    while (stunt.car.speed > 60) stunt.Run(1);
    // The loop above steps one frame at a time and ends when the crash has brought the speed to 60
    // or below, so the strip starts right at the impact.
    stunt.Drive({.handbrakeInput = 1}, 0);
    stunt.Strip(sheet, "Impact", 2, 0.06f);
    for (const auto& [health, label] : {std::pair{45.0f, "A hurt engine"}, {0, "A wreck burns"}}) {
        // All zones are set to one value, so that smoke and fire do not depend on how hard the
        // crash was.
        stunt.car.Damage()->zoneHealth.fill(health);
        stunt.Strip(sheet, label, 1, 5);
    }
}

void Exhaust(Sheet& sheet) {
    Stunt stunt(content::kCoupe);
    // With traction control the wheels grip, and the speed can rise along with the revs. The loop
    // below goes on until both 6000 rpm and a speed of 40 are reached.
    stunt.car.Stability()->TCS = true;
    stunt.Film({-2.4f, 0.4f, -4.8f}, {0, -0.05f, -2.3f});
    stunt.Strip(sheet, "Idling", 1, 1);
    while (stunt.car.engineRPM < 6000 || stunt.car.speed < 40) stunt.Drive({.throttleInput = 0.8f}, 0.02f);
    const ZELK_Exhaust& tip = *stunt.car.Host().FindBelow<ZELK_Exhaust>();
    // Off the throttle, it waits for a pop in steps of 0.02 s. It gives up after 50 steps, or 1 s,
    // and the strip is then taken anyway.
    for (int i = 0; i < 50 && !tip.popping; ++i) stunt.Drive({}, 0.02f);
    stunt.Strip(sheet, "Backfire", 2, 0.05f);
    stunt.Drive({.throttleInput = 1, .nosInput = 1}, 1);
    sheet.Add(stunt, "Nitrous");
}

void Pipes(Sheet& sheet) {
    for (const content::Vehicle vehicle : {content::kSedan, content::kMinibus, content::kOffRoader, content::kRecoveryTruck}) {
        Stunt stunt(vehicle);
        // The truck is taken from higher up and aimed at 1.8 above its origin, the others low from
        // behind.
        if (vehicle == content::kRecoveryTruck) stunt.Film({6, 2.5f, -4}, {0, 1.8f, 0});
        else stunt.Film({3, 0.6f, -5.5f}, {0, 0, -2.3f});
        stunt.Drive({.throttleInput = 0.7f}, 0);
        stunt.Strip(sheet, "Pulling away", 1, 1);
    }
}

const gallery::Entry sparks{"sparks-and-fire", [] {
                                Sheet sheet("sparks-and-fire", 4);
                                // The functions share one signature, and the order here is the
                                // order on the sheet. Scrape and FlatTyre add two pictures each
                                // and share the first row; the other three add four each.
                                for (const auto row : {&Scrape, &FlatTyre, &Wreck, &Exhaust, &Pipes}) row(sheet);
                            }};

void Wheels(Sheet& sheet, content::Vehicle vehicle, float size) {
    Stunt stunt(vehicle);
    // Size moves only the camera: at 1.8 it stands 9.9 to the left instead of 5.5, so that larger
    // vehicles fit the same narrow view.
    stunt.Film(Vector3(-5.5f, 0.3f, 1.5f) * size, {}, 26);
    stunt.Drive({.steerInput = -0.5f}, 0.5f);
    sheet.Add(stunt, "Calipers");
    stunt.SpeedUpTo(60);
    stunt.Drive({.throttleInput = 0.4f, .steerInput = 0.2f}, 1);
    sheet.Add(stunt, "Blur, and the lean in a bend");
}

void Suspension(Sheet& sheet) {
    Stunt stunt(content::kOffRoader);
    stunt.Film({-3.4f, 0, -4.4f}, {0, 0, -0.6f});
    sheet.Add(stunt, "Below the body");
    // This flips the shell's state, and it stays off for the rest of the stunt.
    stunt.car.Host().Get<ZELK_BodyShellToggle>()->ToggleShell();
    stunt.Film({-3.2f, 2.4f, 3.4f});
    sheet.Add(stunt, "Without the shell");
    stunt.Film({2.2f, 2.2f, -3.6f}, {0, -0.2f, -0.4f});
    sheet.Add(stunt, "From behind");
    stunt.Drive({.steerInput = 1}, 1);
    stunt.Film({0.3f, 1, 3.3f}, {0, -0.1f, 1.35f});
    sheet.Add(stunt, "Full lock");

    // Steps lie in turn right and left of x = 20, 1.35 apart, so that one side is lifted at a
    // time. Their tops are at 0.22, and their lower edge is sunk slightly into the ground.
    for (int i = 0; i < 12; ++i)
        content::SceneKit::AddBlock(stunt.Root(), {i % 2 ? 19.2f : 20.8f, 0.1f, 23.5f + 1.35f * i}, {0.6f, 0.24f, 0.8f}, Ground::Rock);
    // Lets the steering return from full lock before the car drives at the steps.
    stunt.Drive({}, 1);
    for (const float end : {1.0f, -1.0f}) {
        stunt.Film({1.1f, 0.75f, 3.3f * end}, {0, -0.1f, 1.35f * end});
        // The first round needs 2.5 s to reach the steps; the second, seen from behind, goes on
        // without a pause.
        stunt.Drive({.throttleInput = 0.25f}, end > 0 ? 2.5f : 0);
        stunt.Strip(sheet, "Over steps", 4, 0.25f);
    }
}

const gallery::Entry rig{"running-gear", [] {
                             Sheet sheet("running-gear", 4);
                             Wheels(sheet, content::kCoupe, 1);
                             Wheels(sheet, content::kSedan, 1);
                             Wheels(sheet, content::kOffRoader, 1.1f);
                             Wheels(sheet, content::kRecoveryTruck, 1.8f);
                             Suspension(sheet);
                         }};

}
