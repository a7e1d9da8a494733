// Somebody who plays the program by keyboard: his keys are down or up, and he sees what was 0.2 s ago.
//
//     TestPlayer player("Timed Stage");                 // the title of a card
//     auto& stage = player.Find<TimedStageChallenge>();
//     player.Follow(gates, 70);
//     EXPECT_TRUE(player.Reads("TASK COMPLETE"));
//     player.Retry();
//
// A way of driving of one's own is a loop: player.Step({.throttle = true, .steer = player.SteerTo(point)}).
#pragma once

#include <deque>
#include <functional>
#include <span>
#include <string>
#include <string_view>

#include "engine/core/World.h"
#include "tests/support/TestUser.h"
#include "tests/support/TestWorld.h"

// Gives each value ten steps after it got it, and the first one until then.
template <class T>
class SeenLate {
public:
    const T& Pass(const T& now) {
        if (values.size() > kSteps) values.pop_front();
        values.push_back(now);
        return values.front();
    }
    void Forget() { values.clear(); }

private:
    static constexpr std::size_t kSteps = 10;
    std::deque<T> values;
};

class TestPlayer {
public:
    struct Keys {
        bool throttle = false, brake = false, handbrake = false;  // the brake key also reverses
        int steer = 0;                                            // -1 left, 1 right
    };
    struct Sight {
        engine::Vector3 position, forward, velocity;  // m, m/s
        float speed = 0;                              // km/h, negative backwards
        float yawRate = 0;                            // degrees/s, positive to the right
    };

    explicit TestPlayer(std::string_view card);  // enters it from the menu

    void Step(Keys keys);  // one frame and one physics step
    void Hold(Keys keys, float seconds);
    bool Until(const std::function<bool()>& reached, const std::function<Keys()>& drive, float atMost = 180);  // s; false: in vain
    void Retry();
    void PlayReplay();  // from its start; it opens paused, when no clock could run anyway

    int SteerTo(engine::Vector3 point) const;                // allows for his lateness; also backwards
    Keys Towards(engine::Vector3 point, float speed) const;  // km/h; negative: backwards
    bool Follow(std::span<const engine::Vector3> points, float speed, float near = 5, float atMost = 180);  // km/h, m, s
    void Stop();                                                                                            // ends on the handbrake

    static bool Reads(std::string_view words);  // in a text that is shown
    static std::string Screen();                // all such texts, for the message of a failure

    template <class T>
    static T& Find() {
        return *engine::World::Find<T>(engine::Inactive::Include);
    }
    static ZELK_CarController& Car();

    TestWorld world;
    TestUser user;  // the same keyboard, for other keys and for buttons; he sees nothing in frames that it takes
    Sight seen;

private:
    void Look();

    SeenLate<Sight> eyes;
};
