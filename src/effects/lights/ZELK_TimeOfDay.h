#pragma once

#include <string>

#include "engine/core/AtStart.h"
#include "engine/core/Component.h"

class ZELK_CarController;

// Base of the clock of a scene. It keeps the low beams of all vehicles on at night; a subclass keeps the hour and says what night is.
// A subclass that overrides OnEnable or OnDisable calls the one here.
class ZELK_TimeOfDay : public engine::Component {
public:
    static ZELK_TimeOfDay* Instance() { return instance.get(); }  // the one enabled last; null: none

    virtual float Hour() const = 0;  // 0..24
    virtual void SetHour(float hour) = 0;
    virtual bool IsNight() const = 0;

    static std::string FormatHour(float hour);  // "13:30"
    static void SetLowBeams(ZELK_CarController* vehicle, bool isNight);

    void OnEnable() override;
    void OnDisable() override;

protected:
    void NotifyDayNight(bool isNight);  // to be called when day turns to night, and back

private:
    void ZELK_Events_OnZELKSpawned(ZELK_CarController& vehicle) { SetLowBeams(&vehicle, IsNight()); }

    static void ResetStatics() { instance = nullptr; }
    inline static engine::Ref<ZELK_TimeOfDay> instance;
    inline static const engine::AtStart resetAtStart{&ResetStatics};
};
