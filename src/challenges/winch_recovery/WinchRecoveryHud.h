#pragma once

#include "challenges/WendmoorTaskNotification.h"
#include "challenges/winch_recovery/WinchRecoveryChallenge.h"

namespace QuorvanGames::Wendmoor::WinchRecovery {

// What to do next, with the sled's way and the cable's length and tension.
class WinchRecoveryHud : public engine::Component {
public:
    static constexpr float AttachFailSeconds = 3;  // for which a miss is told

    engine::Ref<WinchRecoveryChallenge> challenge;
    engine::Ref<WendmoorTaskNotification> resultNotification;  // optional
    engine::Ref<engine::Text> status;

    void Retry();

    void OnStart() override;
    void OnFrame() override;

private:
    void ReportMissingChallenge();
    void Refresh();
    std::string Instruction() const;

    double nextRefresh = 0;  // s, unscaled
    bool missingChallengeReported = false;
};

}
