#include "selfcheck/replay/ZELK_ReplayTrack.h"

#include <algorithm>

#include "engine/audio/AudioSource.h"
#include "vehicle/drivetrain/ZELK_Engine.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;

namespace ZELK_ReplayBench {

namespace {

constexpr float kKmhPerMetreASecond = 3.6f;

float HeardVolume(const Ref<AudioSource>& source) { return source && source->ActiveAndEnabled() && source->Playing() ? source->volume : 0; }

}

TrackSampler::TrackSampler(ZELK_CarController& vehicle) : car(&vehicle), wheels(vehicle.AllWheelColliders()) {
    if (wheels.size() > TRACK_MAX_WHEELS) wheels.resize(TRACK_MAX_WHEELS);
    const auto collect = [this](AudioSource& source) {
        const std::string& name = source.Host().name;
        if (name.starts_with("Engine_") && engineSources.size() < TRACK_MAX_ENGINE_LAYERS) engineSources.emplace_back(&source);
        else if (name.starts_with("Skid")) skidSources.emplace_back(&source);
    };
    vehicle.Host().Each<AudioSource>(collect, Inactive::Include);
}

TrackRow TrackSampler::Sample() const {
    TrackRow row{
        .valid = true, .position = car->Rigid()->Position(), .speedKmh = glm::length(car->Rigid()->Velocity()) * kKmhPerMetreASecond};
    for (std::size_t w = 0; w < wheels.size(); ++w) {
        if (!wheels[w]) continue;
        row.wheelRpm[w] = wheels[w]->Rpm();
        row.grounded[w] = wheels[w]->isGrounded;
        row.compression[w] = wheels[w]->Host().PointToLocal(wheels[w]->HubPosition()).y;
    }
    row.vInputs = {car->throttleInput_V, car->brakeInput_V, car->steerInput_V, car->handbrakeInput_V,
                   car->clutchInput_V,   car->gearInput_V,  car->fuelInput_V};
    for (std::size_t k = 0; k < engineSources.size(); ++k) {
        row.enginePitch[k] = engineSources[k] ? engineSources[k]->pitch : 0;
        row.engineVolume[k] = HeardVolume(engineSources[k]);
    }
    row.skidAudible = std::ranges::any_of(skidSources, [](const auto& source) { return HeardVolume(source) >= SKID_AUDIBLE_VOLUME; });
    row.gear = GearOf(*car);
    row.blowOut = car->Engine() && car->Engine()->turboBlowOut;
    return row;
}

}
