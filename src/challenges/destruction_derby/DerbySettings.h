#pragma once

namespace QuorvanGames::Wendmoor::DestructionDerby {

struct DerbySettings {
    float countdownSeconds = 3;
    float roundSeconds = 90;
    float minimumImpulse = 1400;      // N s, the lightest blow that counts
    float fullDamageImpulse = 10500;  // N s, from which a blow does the next
    float maximumDamage = 0.65f;      // 0.05..1 of a car's integrity
    float samePairInterval = 0.28f;   // s until the same two cars can hurt each other again
};

}
