// The stunt arena and the rock crawl: at the start, under way and with their results.
#include "Gallery.h"
#include "challenges/rock_crawl/RockCrawlChallenge.h"
#include "challenges/stunt_arena/StuntArenaChallenge.h"
#include "engine/core/World.h"
#include "engine/physics/RigidBody.h"
#include "vehicle/ZELK.h"
#include "vehicle/car/ZELK_CarController.h"

using namespace engine;
using namespace QuorvanGames::Wendmoor;

namespace {

// Replays the two challenges by throwing the car at each ramp or gate in turn rather than driving
// there. Launch puts the car down, lets it settle for half a second and then sets its velocity
// along its heading, with the speed given in km/h: 68 becomes about 18.9 m/s. The Photograph
// functions take the ramps and gates in the order of the challenge's own list, and run game time
// after each launch so that the attempt can play out.
void Launch(gallery::Studio& studio, ZELK_CarController& car, Vector3 place, Quaternion turn, float speed) {
    ZELK::Transport(&car, place, turn, true);
    studio.RunSeconds(0.5f);
    car.Rigid()->SetVelocity(turn * kForward * speed / kKphPerMps);
}

void PhotographJumps(const std::string& name, int width, int height) {
    gallery::Sheet sheet(name, 2, width, height);
    gallery::Studio studio("Scenes/StuntArena");
    auto& arena = *World::Find<StuntArena::StuntArenaChallenge>();
    studio.RunSeconds(2);
    sheet.Add(studio, "Start");
    for (const auto& ramp : arena.ramps) {
        const SceneObject& pad = ramp->landingPad->Host();
        // Starts 45 m short of the landing pad, in line with it. At a steady 18.9 m/s the next 2.1
        // s would cover about 40 m, so the picture falls near the landing.
        Launch(studio, *arena.Vehicle(), pad.Position() - pad.Forward() * 45.0f + kUp * 0.6f, pad.Rotation(), 68);
        studio.RunSeconds(2.1f);
        // All ramps are jumped, but just the second and fourth are photographed, which takes a
        // list of at least four.
        if (ramp == arena.ramps[1] || ramp == arena.ramps[3]) sheet.Add(studio, ramp->Host().name);
        studio.RunSeconds(1.4f);
    }
    sheet.Add(studio, "Result");
}

void PhotographCrawl(const std::string& name, int width, int height) {
    gallery::Sheet sheet(name, 2, width, height);
    gallery::Studio studio("Scenes/RockCrawl");
    auto& crawl = *World::Find<RockCrawl::RockCrawlChallenge>();
    studio.RunSeconds(2);
    sheet.Add(studio, "Start");
    for (const auto& gate : crawl.gates) {
        const bool last = gate == crawl.gates.back();
        // Half a metre before the gate and 1.3 m below its origin, in the gate's own frame, so a
        // tilted gate tilts the start too.
        Launch(studio, *crawl.Vehicle(), gate->Host().PointToWorld({0, -1.3f, -0.5f}), gate->Host().Rotation(), last ? 16 : 10);
        studio.RunSeconds(last ? 2.2f : 1.5f);
        // The first gate is passed without a picture. The last one is taken faster, and
        // photographed 0.7 s later than the others.
        if (gate != crawl.gates.front()) sheet.Add(studio, gate->Host().name);
    }
}

const gallery::Entry jumps{"stunt", [] { PhotographJumps("stunt", 960, 540); }};
const gallery::Entry crawl{"crawl", [] { PhotographCrawl("crawl", 960, 540); }};
const gallery::Entry jumpsOnPhone{"stunt-phone", [] { gallery::OnPhone(&PhotographJumps, "stunt-phone"); }};
const gallery::Entry crawlOnPhone{"crawl-phone", [] { gallery::OnPhone(&PhotographCrawl, "crawl-phone"); }};

}
