#pragma once

namespace QuorvanGames::Wendmoor::Drift {

// Why the last step scored, or did not.
enum class DriftFeedback { SpeedTooLow, OffGround, NotMovingForward, AngleTooShallow, AngleTooWide, Scoring };

// The score of one run. Points grow with the angle of the slide, and with a multiplier for keeping it up.
class DriftRun {
public:
    static constexpr float DefaultPointsPerSecond = 100, DefaultComboStep = 0.25f, DefaultMaxCombo = 2;
    static constexpr float DefaultComboInterval = 2, DefaultComboGrace = 0.35f;  // s
    static constexpr double TimeTolerance = 0.000001;                            // s

    float Score() const { return score; }
    float Combo() const { return combo; }
    double RemainingSeconds() const { return remainingSeconds; }
    bool IsRunning() const { return running; }
    DriftFeedback Feedback() const { return feedback; }

    void Start(float durationSeconds, float pointsPerSecond, float comboStep, float maxCombo, float comboInterval, float comboGrace);
    void Reset(float durationSeconds);
    // The car's velocity in its own frame, m/s; angles in degrees
    void Step(float lateral, float forward, bool grounded, float deltaSeconds, float minimumSpeedKph, float minimumAngle,
              float maximumAngle);

private:
    void Earn(float share, double seconds);
    void Interrupt(double seconds);

    float pointsPerSecond = 0, comboStep = 0, maxCombo = 0, comboInterval = 0, comboGrace = 0;
    double driftSeconds = 0, interruptionSeconds = 0, remainingSeconds = 0;
    float score = 0, combo = 1;
    bool running = false;
    DriftFeedback feedback = DriftFeedback::SpeedTooLow;
};

}
