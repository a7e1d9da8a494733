#pragma once

#include "vehicle/base/ZELK_Singleton.h"

class ZELK_CarController;

// Stands beside the road and looks after the player's vehicle. When that is gone, it waits for it further on.
class ZELK_FixedCamera : public ZELK_Singleton<ZELK_FixedCamera> {
public:
    float maxDistance = 50;                  // m to the vehicle, before it looks for another place
    float minimumFOV = 20, maximumFOV = 60;  // degrees, far and near
    bool canTrackNow = false;                // while the player's camera shows this view

    void ChangePosition(const ZELK_CarController& vehicle);  // to where it sees that come

    void OnLateFrame() override;

private:
    bool IsTaken(engine::Vector3 place) const;  // by the vehicle or another
    float WayToWall(const ZELK_CarController& vehicle, engine::Vector3 direction) const;
};
