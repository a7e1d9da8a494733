/*
 * Turns the state of the match into the keys for one step. A target chosen among the rivals goes
 * through eyes, and the answer is then to brake, to lap or to drive at the target with full
 * throttle. The step counter carries over from call to call, so one object has to serve the whole
 * drive and be called once a step.
 */
#pragma once

#include <algorithm>

#include "challenges/destruction_derby/DerbyMatch.h"
#include "engine/math/Rotation.h"
#include "engine/physics/RigidBody.h"
#include "tests/support/TestPlayer.h"
#include "vehicle/ai/ZELK_AI.h"

// Plays a derby. He rams who is ahead of him, and backs off for a new run-up once he is stopped. Battered and leading on
// points, he laps the arena instead.
class Rammer {
public:
    using DerbyMatch = QuorvanGames::Wendmoor::DestructionDerby::DerbyMatch;

    Rammer(TestPlayer& player, DerbyMatch& match) : player(player), match(match) {}

    TestPlayer::Keys operator()() {
        constexpr int kBacking = 80, kGettingGoing = 100;  // steps
        constexpr float kShoving = 8, kLapping = 40;       // km/h
        constexpr float kBattered = 0.6f;
        // Comes before the returns below, so that eyes is fed on every step, also while he backs
        // off or laps.
        const engine::Vector3 prey = eyes.Pass(Prey());
        // A start from rest gets 100 steps before slowness counts as being stopped. The counter
        // then climbs from -80 to 0, which makes 80 steps of braking.
        if (++steps > kGettingGoing && player.seen.speed < kShoving) steps = -kBacking;
        if (steps < 0) return {.brake = true};
        if (match.PlayerIntegrity() < kBattered && Leads()) return player.Towards(AlongTheWall(), kLapping);
        return {.throttle = true, .steer = player.SteerTo(prey)};
    }

private:
    bool Leads() const {
        // A rival with no integrity left counts as beaten whatever his score, and a tie is not a
        // lead.
        return std::ranges::all_of(match.rivals, [this](const auto& rival) {
            return match.GetIntegrity(rival->CarController()) <= 0 || match.GetScore(rival->CarController()) < match.Score();
        });
    }

    engine::Vector3 AlongTheWall() const {
        constexpr float kRadius = 28, kLead = 35;  // m, degrees
        const engine::Vector3 outward = engine::NormalizedOrZero(player.seen.position);
        // The sign of the cross product keeps him going round the way he already goes.
        return engine::TurnAbout(engine::kUp, std::copysign(kLead, glm::cross(outward, player.seen.forward).y)) * outward * kRadius;
    }

    engine::Vector3 Prey() const {
        constexpr float kRunUp = 25, kUnderWay = 20, kLead = 0.4f;  // m, km/h, s
        const float bestDistance = player.seen.speed < kUnderWay ? kRunUp : 0;
        engine::Vector3 best;
        float least = engine::kNoLimit;
        for (const auto& rival : match.rivals) {
            ZELK_CarController& car = *rival->CarController();
            const engine::Vector3 way = car.Rigid()->Position() - player.seen.position;
            // At low speed a rival 25 m straight ahead costs 0 - 25 = -25, and one 5 m behind
            // costs 20 + 25 = 45. The least effort wins.
            const float effort = std::abs(glm::length(way) - bestDistance) - kRunUp * glm::dot(glm::normalize(way), player.seen.forward);
            if (match.GetIntegrity(&car) <= 0 || effort >= least) continue;
            least = effort;
            best = car.Rigid()->Position() + car.Rigid()->Velocity() * kLead;
        }
        return best;
    }

    TestPlayer& player;
    DerbyMatch& match;
    SeenLate<engine::Vector3> eyes;
    int steps = 0;  // since he last set off; negative while he backs off
};
