#pragma once

#include "effects/lights/ZELK_TimeOfDay.h"

namespace engine {
class Light;
class Sky;
}

namespace content {

// The clock of a scene, on a day in spring; north is +z. It stands at the hour that it was given, and sets sky and sun for it.
// At night the sun's light is that of a full moon.
class DayNight : public ZELK_TimeOfDay {
public:
    static constexpr float kAfternoon = 13.9f, kDusk = 18.35f, kNight = 22.5f;  // hours

    static DayNight& AddTo(engine::SceneObject& scene, float hour);  // with its sun and its sky

    float Hour() const override { return hour; }
    void SetHour(float hour) override;
    bool IsNight() const override;  // dark enough for headlights

    void OnStart() override;

private:
    void SetSunAndSky();

    float hour = kAfternoon;
    engine::Ref<engine::Light> sun;
    engine::Ref<engine::Sky> sky;
};

}
