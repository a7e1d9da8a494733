/*
 * Hangs a vehicle's lamps and the lights of its police bar under a parent object. For each lens,
 * AddLamps takes a row from KindOf, has AddSpot put a dark spot light and a flare on a child, and
 * adds a ZELK_Light that gets the row's strength and the lens to light. Beacons take two steps:
 * AddBeacon builds a cover and returns it with its place, and AddLightBar then puts one light
 * facing forward and one facing back at each. On those hosts BeaconGlare sets the flare's strength
 * from the light and the camera.
 */
#include "content/effects/Lamps.h"

#include "content/materials/Materials.h"
#include "effects/lights/ZELK_Light.h"
#include "effects/lights/ZELK_LightSetupData.h"
#include "effects/lights/ZELK_PoliceFlare.h"
#include "effects/lights/ZELK_PoliceLights.h"
#include "engine/core/SceneObject.h"
#include "engine/math/Rotation.h"
#include "engine/render/Camera.h"
#include "engine/render/Flare.h"
#include "engine/render/MeshVisual.h"

using namespace engine;
using content::Lamp;
using LightType = ZELK_Light::LightType;

namespace {

// A beam given as {2.5f, 150} is round and level, since the last two fields keep their defaults.
// {62, 84, 4, 3} reaches 62 m, is four times as wide as high and dips by 3 degrees: from a lamp
// 0.7 m up, its axis meets level road after 0.7 / tan 3° = 13 m.
struct Beam {
    float range;         // m
    float angle;         // degrees from side to side
    float flatness = 1;  // width by height
    float dip = 0;       // degrees below the horizon
};

struct LampKind {
    const char* name;
    LightType type;
    Color color;
    // Has to be above 0, since AddLamps divides glow and glare by it.
    float intensity;
    Beam beam;
    float glow;              // of its lens when it is fully on
    float glare, glareSize;  // of its flare when it is fully on; share of the screen's height
};

// clang-format off
LampKind KindOf(Lamp lamp) {
    constexpr ZELK_LightSetupData usual;
    constexpr float kHead = usual.defaultIntensityForHeadlights, kBrake = usual.defaultIntensityForBrakeLights;
    constexpr float kReverse = usual.defaultIntensityForReverseLights, kIndicator = usual.defaultIntensityForIndicatorLights;
    switch (lamp) {
        case Lamp::LowBeam:        return {"Low Beam",        LightType::Headlight_LowBeam,   usual.headlightColor,    kHead,         {62, 84, 4, 3},  6,    4,    0.3f};
        case Lamp::HighBeam:       return {"High Beam",       LightType::Headlight_HighBeam,  usual.headlightColor,    kHead,         {170, 36, 2, 0}, 8,    6,    0.4f};
        case Lamp::Brake:          return {"Brake Lamp",      LightType::Brakelight,          usual.brakelightColor,   kBrake,        {3.5f, 150},     1.9f, 2.4f, 0.2f};
        case Lamp::Tail:           return {"Tail Lamp",       LightType::Taillight,           usual.taillightColor,    0.3f * kBrake, {2.5f, 150},     0.7f, 1.2f, 0.14f};
        case Lamp::Reverse:        return {"Reversing Lamp",  LightType::Reverselight,        usual.reverselightColor, kReverse,      {9, 120, 2, 8},  3,    1.4f, 0.16f};
        case Lamp::IndicatorLeft:  return {"Left Indicator",  LightType::IndicatorLeftLight,  usual.indicatorColor,    kIndicator,    {2.5f, 150},     1.6f, 2.4f, 0.16f};
        case Lamp::IndicatorRight: break;
    }
    // The right indicator copies the left one's row, so a new colour or beam there reaches both.
    // The call goes one level deep, as IndicatorLeft returns from the switch.
    LampKind right = KindOf(Lamp::IndicatorLeft);
    right.name = "Right Indicator";
    right.type = LightType::IndicatorRightLight;
    return right;
}
// clang-format on

// Dark, and with a flare.
Light& AddSpot(SceneObject& host, Vector3 position, bool forward, const Beam& beam, Color color, float glareSize) {
    host.SetLocalPosition(position);
    host.SetLocalRotation(FromEuler({beam.dip, forward ? 0 : 180, 0}));
    host.Add<Flare>().size = glareSize;
    auto& light = host.Add<Light>();
    light.kind = Light::Kind::Spot;
    light.color = color;
    light.intensity = 0;
    light.range = beam.range;
    light.angle = beam.angle;
    light.flatness = beam.flatness;
    return light;
}

// Drives the flare beside it as the ZELK_PoliceFlare beside it describes.
class BeaconGlare : public Component {
public:
    void OnLateFrame() override {
        const ZELK_PoliceFlare* const glare = Host().Get<ZELK_PoliceFlare>();
        Flare* const flare = Host().Get<Flare>();
        if (!flare) return;
        const Camera* const camera = Camera::Main();
        const bool seen = camera && glare && glare->source && glare->source->Enabled();
        // Cosine of the angle between the light's axis and the way to the camera: 1 straight
        // ahead, 0 at the side, negative behind. With brightness 2 and a source at intensity 1, a
        // camera 60 degrees off the axis gets 2 * 1 * 0.5 = 1.
        const float facing = seen ? glm::dot(Host().Forward(), NormalizedOrZero(camera->Host().Position() - Host().Position())) : 0;
        // A facing above 0 implies seen, so glare and its source exist wherever they are read
        // here. In all other cases the flare goes dark instead of keeping its last strength.
        flare->intensity = facing > 0 ? glare->brightness * glare->source->intensity * facing : 0;
    }
};

}

void content::AddLamps(SceneObject& parent, std::span<const VehicleLooks::Lens> lenses) {
    for (const VehicleLooks::Lens& lens : lenses) {
        const LampKind kind = KindOf(lens.lamp);
        SceneObject& host = parent.AddChild(kind.name);
        // A lens ahead of the origin shines forward; one at z = 0 or behind it shines back.
        AddSpot(host, lens.position, lens.position.z > 0, kind.beam, kind.color, kind.glareSize);

        auto& lamp = host.Add<ZELK_Light>();
        lamp.lightType = kind.type;
        lamp.intensity = kind.intensity;
        lamp.emissiveRenderer = lens.visual;
        lamp.emissiveMaterialIndex = lens.slot;
        // Divided by the intensity, so that multiplying by it gives back the glow: the tail lamp
        // runs at 0.3 of the brake lamp's intensity, yet its lens still comes to 0.7. The flare's
        // brightness below follows the same rule.
        lamp.emissiveColor = kind.color * kind.color * (kind.glow / kind.intensity);  // squared: about linear light
        lamp.flareBrightness = kind.glare / kind.intensity;
        lamp.Validate();
    }
}

content::VehicleLooks::Beacon content::AddBeacon(SceneObject& parent, Vector3 position, std::shared_ptr<Mesh> cover) {
    // A beacon at x = 0 counts as right. AddLightBar repeats this test on the position returned
    // from here, so cover and lights agree in colour as long as both tests stay alike.
    const bool left = position.x < 0;
    auto& visual = parent.AddChild(left ? "Beacon_L" : "Beacon_R").Add<MeshVisual>();
    visual.Host().SetLocalPosition(position);
    visual.mesh = std::move(cover);
    visual.materials = {Lens(left ? Color{0.7f, 0.03f, 0.03f, 1} : Color{0.04f, 0.12f, 0.8f, 1})};
    visual.materials[0]->Set("_EMISSION", 1.0f);
    return {position, &visual};
}

void content::AddLightBar(SceneObject& parent, std::span<const VehicleLooks::Beacon> beacons) {
    constexpr Color kRed{0.6f, 0.04f, 0.03f, 1}, kBlue{0.07f, 0.22f, 0.7f, 1};  // dim, since the bar always switches to full intensity
    // Two of these back to back cover 350 of the 360 degrees around a beacon, with a gap of 5
    // degrees on either side.
    constexpr Beam kFan{.range = 18, .angle = 175, .flatness = 3};
    constexpr float kGlare = 2, kGlareSize = 0.45f;

    auto& bar = parent.Add<ZELK_PoliceLights>();
    bar.sirenMode = ZELK_PoliceLights::SirenMode::On;
    for (const VehicleLooks::Beacon& beacon : beacons) {
        const bool red = beacon.position.x < 0;
        (red ? bar.redBulbs : bar.blueBulbs).emplace_back(beacon.visual);
        // With one beacon on either side, the bar gets one bulb but two lights in each colour.
        for (const bool forward : {true, false}) {
            SceneObject& host = parent.AddChild(red ? "Red" : "Blue");
            Light& light = AddSpot(host, beacon.position, forward, kFan, red ? kRed : kBlue, kGlareSize);
            (red ? bar.redLights : bar.blueLights).emplace_back(&light);
            // Has to sit on the same host as the flare from AddSpot, since BeaconGlare looks for
            // both beside itself.
            auto& glare = host.Add<ZELK_PoliceFlare>();
            glare.source = &light;
            glare.brightness = kGlare;
            host.Add<BeaconGlare>();
        }
    }
}
