/*
 * Plays the program through simulated keys, one world frame at a time. The constructor loads the
 * hub scene, opens a card from the menu and takes a first look. From then on Step sets the driving
 * keys, runs a frame and calls Look, which refreshes seen through the delay line in eyes. SteerTo
 * and Towards decide from seen alone, so they react as late as a person would, and Hold, Until,
 * Follow and Stop are loops over Step. Frames that run through user or world directly leave seen
 * as it was.
 */
#include "tests/support/TestPlayer.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "content/scenes/Cards.h"
#include "content/scenes/Hub.h"
#include "engine/physics/RigidBody.h"
#include "engine/ui/Text.h"
#include "replay/ZELK_ReplayDirector.h"
#include "vehicle/ZELK_SceneManager.h"

using namespace engine;

// world is declared before user and so is built first and destroyed last; the lambda needs it
// whenever user runs a frame.
TestPlayer::TestPlayer(std::string_view title) : user(TestUser::Means::Keys, [this] { world.Run(1); }) {
    const auto card = std::ranges::find(content::Cards(), title, &content::MenuCard::title);
    if (card == content::Cards().end()) throw std::invalid_argument("The menu has no card \"" + std::string(title) + "\".");
    for (const auto load = Scenes::Load(content::kHub); !load->done;) world.Run(1);
    user.Press(title);
    user.Tap("enter");
    // Tap has already run two frames; the scene gets up to five more to become the active one.
    for (int frames = 0; frames < 5 && Scenes::ActivePath() != card->scene; ++frames) world.Run(1);
    if (Scenes::ActivePath() != card->scene) throw std::runtime_error("The menu did not open \"" + std::string(title) + "\".");
    world.Run(2);
    Look();
}

ZELK_CarController& TestPlayer::Car() { return *ZELK_SceneManager::Instance().activePlayerVehicle; }

void TestPlayer::Look() {
    ZELK_CarController& car = Car();
    const RigidBody& body = *car.Rigid();
    seen = eyes.Pass({body.Position(), body.Rotation() * kForward, body.Velocity(), car.speed, glm::degrees(body.AngularVelocity().y)});
}

// Sets all five keys on each call, so a key that is not named in keys is released.
void TestPlayer::Step(Keys keys) {
    InputDevice& keyboard = *Input::Device("Keyboard");
    const auto set = [&](std::string_view key, bool down) { keyboard.Set(key, down ? 1.0f : 0.0f); };
    set("w", keys.throttle);
    set("s", keys.brake);
    set("a", keys.steer < 0);
    set("d", keys.steer > 0);
    set("space", keys.handbrake);
    world.Run(1);
    Look();
}

void TestPlayer::Hold(Keys keys, float seconds) {
    for (int steps = RoundToInt(seconds / TestWorld::kStep); steps > 0; --steps) Step(keys);
}

// reached is asked before each step, so drive never runs once it holds; the last call covers the
// final step. It may thus be called again after it was true.
bool TestPlayer::Until(const std::function<bool()>& reached, const std::function<Keys()>& drive, float atMost) {
    for (int steps = RoundToInt(atMost / TestWorld::kStep); steps > 0 && !reached(); --steps) Step(drive());
    return reached();
}

// A failed ASSERT_TRUE returns from here, so Current() is not used without an active replay.
void TestPlayer::PlayReplay() {
    user.Tap("p");
    ASSERT_TRUE(ZELK_ReplayDirector::IsActive());
    ZELK_ReplayDirector::Current()->Seek(0);
    ZELK_ReplayDirector::Current()->SetPaused(false);
}

// The driving keys stay down until set again, so they are released before the restart. Forgetting
// the delay line makes the next Look show the new place at once instead of the one before the
// restart.
void TestPlayer::Retry() {
    Step({});
    user.Tap("backspace");
    eyes.Forget();
    Look();
}

int TestPlayer::SteerTo(Vector3 point) const {
    // kLate has to match the ten steps of SeenLate: 10 * 0.02 s = 0.2 s.
    constexpr float kLate = 0.2f, kTurnsOn = 0.45f;  // s: of his eyes; of the car, with them, once the key is up
    constexpr float kGoodEnough = 2;                 // degrees
    const float backwards = seen.speed < -1 ? -1.0f : 1.0f;
    const Vector3 way = point - (seen.position + seen.velocity * kLate), going = seen.forward * backwards;
    // Degrees from the direction of travel to the point, positive to the right. With going (0, 0,
    // 1) and way (1, 0, 1) this is atan2(1, 1) = 45; at a yaw rate of 10 degrees/s the error is 45
    // - 4.5 = 40.5, so the key for right is pressed.
    const float bearing = glm::degrees(std::atan2(going.z * way.x - going.x * way.z, going.x * way.x + going.z * way.z));
    const float error = (bearing - seen.yawRate * kTurnsOn) * backwards;
    return (error > kGoodEnough) - (error < -kGoodEnough);
}

TestPlayer::Keys TestPlayer::Towards(Vector3 point, float speed) const {
    constexpr float kTooFast = 6;  // km/h
    // Positive when the car is too slow in the wanted direction. For 70 km/h, 74 seen gives -4 and
    // no pedal, 80 gives -10 and the brake. For -10 with -4 seen it is 6, which presses the brake
    // key to reverse.
    const float lacking = speed < 0 ? seen.speed - speed : speed - seen.speed;
    const bool push = lacking > 0, slow = lacking < -kTooFast;
    return {.throttle = speed < 0 ? slow : push, .brake = speed < 0 ? push : slow, .steer = SteerTo(point)};
}

bool TestPlayer::Follow(std::span<const Vector3> points, float speed, float near, float atMost) {
    std::size_t next = 0;
    // Also moves next on, past several points at once if they are near. Height is ignored. Until
    // asks this before each call of Towards, which keeps points[next] in range; with no points it
    // holds at once.
    const auto arrived = [&] {
        while (next < points.size() && std::hypot(points[next].x - seen.position.x, points[next].z - seen.position.z) < near) ++next;
        return next == points.size();
    };
    return Until(
        arrived, [&] { return Towards(points[next], speed); }, atMost);
}

void TestPlayer::Stop() {
    constexpr float kStanding = 0.3f, kSlow = 10;  // km/h; below the latter, a pedal held too long would drive off the other way
    // Brakes with the pedal against the motion. Neither time limit reports a failure: after 20 s
    // the handbrake phase starts anyway, and after 10 s more Stop returns.
    Until([&] { return std::abs(seen.speed) < kSlow; }, [&] { return Keys{.throttle = seen.speed<0, .brake = seen.speed> 0}; }, 20);
    Until([&] { return std::abs(seen.speed) < kStanding; }, [] { return Keys{.handbrake = true}; }, 10);
}

std::string TestPlayer::Screen() {
    std::string all;
    World::Each<Text>([&](const Text& text) {
        // The newline after each text keeps Reads from finding words that are split over two
        // neighbouring texts.
        if (!text.Value().empty()) all += text.Value() + "\n";
    });
    return all;
}

bool TestPlayer::Reads(std::string_view words) { return Screen().find(words) != std::string::npos; }
