#pragma once

// Hand-over-hand steering. The wheel carries both hands; one that is carried too far lets go, flies back along the rim and grips
// again, and then it is the other's turn. Angles are degrees in the sense of the wheel's sweep.
class ZELK_Regrip {
public:
    enum class Hand { None, Left, Right };

    struct Grip {
        float arc = 0;      // its place on the rim, from where it holds a straight wheel
        float release = 0;  // 0: closed .. 1: open and clear of the rim
    };

    explicit ZELK_Regrip(float sweep = 0) : previousSweep(sweep) {}

    void Update(float sweep, float wheelSpeed, bool shifting, float dt);  // degrees/s; shifting: the right hand is away
    Grip Of(Hand hand) const { return {hand == Hand::Left ? leftArc : rightArc, hand == activeHand ? transferOpen : 0}; }

private:
    void Fly(float travel, float dt);
    void Land(bool shifting, float dt);
    void TakeOff(float travel);
    void CloseGrip();
    float& ActiveArc() { return activeHand == Hand::Left ? leftArc : rightArc; }

    static constexpr float kLeastCarry = 8;  // between a landing and the next flight

    float previousSweep;
    float leftArc = 0, rightArc = 0;
    float stillTime = 0;  // s that the wheel has stood
    float carrySinceLanding = kLeastCarry;
    Hand activeHand = Hand::None, lastHand = Hand::None;  // the one off the rim, and the last that let go

    // Of the active hand
    bool landing = false;         // its flight was cut short
    float transferDirection = 1;  // of the wheel, 1 or -1
    float transferStart = 0;      // arc
    float transferProgress = 0;   // 0..1
    float transferOpen = 0;       // 0..1
};
