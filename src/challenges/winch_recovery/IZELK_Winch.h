#pragma once

// What the winch panel asks of a component on the player's vehicle.
class IZELK_Winch {
public:
    virtual bool HasWinchLoad() const = 0;
    virtual void SetWinchSpool(float value) = 0;  // 1 pays out, -1 reels in
    virtual bool TryAttachWinchLoad() = 0;
    virtual void DetachWinchLoad() = 0;

protected:
    ~IZELK_Winch() = default;
};

// Nothing else has the player's attention: no menu, photo, replay, text field or pause.
bool IsPlayerFreeToWinch();
