#include "content/settings/DayNight.h"

#include <algorithm>

#include "engine/math/Rotation.h"
#include "engine/render/Light.h"
#include "engine/render/Sky.h"

using namespace engine;

namespace {

constexpr float kLatitude = 52, kDeclination = 6;  // degrees
constexpr float kHeadlightElevation = 3;           // degrees of the sun, below which it counts as night
constexpr float kMoonElevation = -3;               // degrees of the sun at which its light has gone and the moon's begins
constexpr float kFog = 0.032f;

// The light while the sun stands at one elevation.
struct Mood {
    float elevation;  // degrees
    Vector3 sun;
    float intensity;
    Vector3 above, horizon, below;
};

// clang-format off
constexpr Mood kMoods[]{
    {-12,            {0.6f, 0.7f,  1},     0.14f, {0.06f, 0.09f, 0.2f},  {0.17f, 0.2f,  0.3f},  {0.07f, 0.07f, 0.09f}},  // night
    {kMoonElevation, {0.8f, 0.55f, 0.5f},  0,     {0.13f, 0.19f, 0.42f}, {0.55f, 0.42f, 0.45f}, {0.13f, 0.12f, 0.14f}},  // blue hour
    {1.5f,           {1,    0.58f, 0.3f},  0.65f, {0.19f, 0.28f, 0.56f}, {0.88f, 0.62f, 0.47f}, {0.2f,  0.18f, 0.17f}},  // sunset
    {9,              {1,    0.8f,  0.56f}, 0.9f,  {0.2f,  0.37f, 0.74f}, {0.84f, 0.79f, 0.74f}, {0.28f, 0.27f, 0.25f}},  // golden hour
    {25,             {1,    0.93f, 0.81f}, 1,     {0.2f,  0.42f, 0.86f}, {0.72f, 0.84f, 0.95f}, {0.33f, 0.33f, 0.31f}},  // day
};
// clang-format on

// From the hour angle: the sun circles the celestial pole, which stands in the north as high as the latitude.
Vector3 ToSun(float hour) {
    constexpr float kNoon = 12, kDegreesPerHour = 15;
    const Vector3 pole = TurnAbout(kRight, -kLatitude) * kForward;
    const Vector3 atNoon = TurnAbout(kRight, 90 - kLatitude + kDeclination) * -kForward;
    return TurnAbout(pole, (hour - kNoon) * kDegreesPerHour) * atNoon;
}

float Elevation(Vector3 direction) { return 90 - AngleBetween(direction, kUp); }

}

content::DayNight& content::DayNight::AddTo(SceneObject& scene, float hour) {
    SceneObject& host = scene.AddChild("Sun");
    auto& clock = host.Add<DayNight>();
    clock.hour = hour;
    clock.sky = &host.Add<Sky>();
    clock.sky->fog = kFog;
    clock.sun = &host.Add<Light>();
    clock.sun->kind = Light::Kind::Sun;
    clock.sun->shadows = true;
    clock.SetSunAndSky();
    return clock;
}

bool content::DayNight::IsNight() const { return Elevation(ToSun(hour)) < kHeadlightElevation; }

// Vehicles that came with the scene were there before the clock listened.
void content::DayNight::OnStart() {
    if (IsNight()) NotifyDayNight(true);
}

void content::DayNight::SetHour(float newHour) {
    const bool wasNight = IsNight();
    hour = Clamp(newHour, 0, 24);
    SetSunAndSky();
    if (IsNight() != wasNight) NotifyDayNight(!wasNight);
}

void content::DayNight::SetSunAndSky() {
    const Vector3 toSun = ToSun(hour);
    const float elevation = Elevation(toSun);
    const Mood* const next = std::ranges::upper_bound(kMoods + 1, std::end(kMoods) - 1, elevation, {}, &Mood::elevation);
    const Mood &darker = next[-1], &lighter = *next;
    const float t = Fraction(darker.elevation, lighter.elevation, elevation);
    const auto between = [&](Vector3 Mood::*color) { return Color{Mix(darker.*color, lighter.*color, t), 1}; };

    sun->Host().SetRotation(Facing(elevation > kMoonElevation ? -toSun : toSun));
    sun->color = between(&Mood::sun);
    sun->intensity = Mix(darker.intensity, lighter.intensity, t);
    sky->above = between(&Mood::above);
    sky->horizon = between(&Mood::horizon);
    sky->below = between(&Mood::below);
}
