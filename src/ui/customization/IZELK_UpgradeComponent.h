#pragma once

class ZELK_CarController;

// A manager of upgrades. It meets its vehicle after all modules did.
class IZELK_UpgradeComponent {
public:
    virtual ~IZELK_UpgradeComponent() = default;
    virtual void Initialize(ZELK_CarController* connectedCarController) = 0;
};
