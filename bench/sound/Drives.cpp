// Drives for those who cannot listen. Each is heard from the chase camera, measured, and written to sounds/ as a WAV file and a
// spectrogram. "bench_sound gears crash" makes only those; without a name it makes all.
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <set>
#include <string>

#include "Track.h"
#include "camera/ZELK_Camera.h"
#include "content/Content.h"
#include "effects/audio/ZELK_Audio.h"
#include "effects/particles/ZELK_Exhaust.h"
#include "engine/audio/AudioSource.h"
#include "engine/core/Allocations.h"
#include "engine/core/Random.h"
#include "engine/core/Time.h"
#include "engine/core/World.h"
#include "engine/math/Rotation.h"
#include "engine/math/Scalar.h"
#include "engine/physics/RigidBody.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/drivetrain/ZELK_Engine.h"
#include "vehicle/drivetrain/ZELK_Gearbox.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;
using content::Ground;

namespace {

struct Model {
    const char* name;
    content::Vehicle vehicle;
    int cylinders;

    // In a four-stroke engine each cylinder fires once in two turns, hence 120 and not 60. Four
    // cylinders at 3000 rpm give 3000 / 120 * 4 = 100 Hz.
    float FiringFrequency(float rpm) const { return rpm / 120 * static_cast<float>(cylinders); }  // Hz
};
// The cylinder counts serve only to tell Sweep where to look for the firing line.
constexpr Model kModels[] = {{"sedan", content::kSedan, 4},
                             {"coupe", content::kCoupe, 6},
                             {"off-roader", content::kOffRoader, 8},
                             {"minibus", content::kMinibus, 5},
                             {"truck", content::kRecoveryTruck, 6}};

// Ends the line of figures that the drive has begun.
void Keep(const Track& track, const std::string& name) {
    // Relative to the working directory. A name that is used twice overwrites the earlier files,
    // so each drive needs its own.
    const std::filesystem::path folder = "sounds";
    std::filesystem::create_directories(folder);
    track.recording.WriteWav(folder / (name + ".wav"));
    track.recording.WriteSpectrogram(folder / (name + ".png"));
    std::printf("peak %.2f  [%s]\n", track.recording.Peak(), name.c_str());
}

void RunUpTo(Track& track, float speed) {  // km/h
    track.Player().inputs->throttleInput = 1;
    // Gives up after 40 s, so a car that can't reach the speed does not hang the run. The throttle
    // is still down on return, and the caller has to lift it.
    for (const float end = track.Now() + 40; track.Player().car.speed < speed && track.Now() < end;) track.RunFrame();
}

// dB by which the level of a fifth of a second strays most from that of the seconds around it
float Unevenness(const Recording& recording, float from, float to) {
    constexpr float kShort = 0.2f, kAround = 3;  // s
    float largest = 0;
    // Windows overlap by half, so a short dropout can't hide on the border of two. Comparing with
    // the seconds around, and not with the whole, lets a slow rise in level pass as even. At the
    // ends the surroundings are cut to the range: for 8 to 14 s, the first window is held against
    // 8 to 11 s.
    for (float time = from; time + kShort < to; time += kShort / 2) {
        const float around = recording.Level(std::max(time - kAround, from), std::min(time + kAround, to));
        largest = std::max(largest, std::abs(recording.Level(time, time + kShort) - around));
    }
    return largest;
}

void StartAndIdle() {
    Track track;
    ZELK_Engine& engine = *track.Player().car.Engine();
    engine.StopEngine();
    track.Run(4);
    engine.StartEngine();
    track.Run(10);
    // The silence is taken from the last half second before the start, when the engine has had
    // time to run down. The idle is taken from 4 s after it, once the starter and the first revs
    // are over.
    std::printf("switched off %.0f dB, idle %.1f dB and even within %.1f dB, ", track.recording.Level(3.5f, 4),
                track.recording.Level(8, 14), Unevenness(track.recording, 8, 14));
    Keep(track, "start");
}

// Idle, full throttle through the gears, into the limiter in a gear that is held, lift, and brake.
void Gears() {
    for (const Model& model : kModels) {
        Track track(model.vehicle);
        auto& [car, inputs] = track.Player();
        track.Run(2);
        inputs->throttleInput = 1;
        while (car.Gearbox()->currentGear < 3 && track.Now() < 30) track.RunFrame();
        // Both waits have a time limit, so a car that never gets there still leaves a recording.
        const float pulled = track.Now();
        // In manual the gearbox no longer shifts up by itself, which lets the engine run on until
        // its fuel is cut.
        car.Gearbox()->transmissionType = ZELK_Gearbox::TransmissionType::Manual;
        while (!car.Engine()->cutFuel && track.Now() < 50) track.RunFrame();
        track.Run(2);
        const float lifted = track.Now();
        inputs->throttleInput = 0;
        track.Run(4);
        inputs->brakeInput = 0.5f;
        track.Run(3);

        const Recording& heard = track.recording;
        // Full throttle is measured from 3 s, one second after the pedal goes down. The overrun is
        // measured from one second after the lift until the brake comes in, 4 s after the lift.
        std::printf("idle %.1f dB, full throttle %.1f dB with %.0f %% above 300 Hz, overrun %.1f dB, ", heard.Level(0, 2),
                    heard.Level(3, pulled), 100 * heard.ShareAbove(300, 3, pulled), heard.Level(lifted + 1, lifted + 4));
        Keep(track, std::string("gears-") + model.name);
    }
}

// As on a test stand: at full load from idle to the red line, slowly, with nothing but the engine to hear.
void Sweep() {
    constexpr float kSeconds = 30;
    for (const Model& model : kModels) {
        Track track(model.vehicle);
        ZELK_CarController& car = track.Player().car;
        ZELK_Engine& engine = *car.Engine();
        // The body is held still and the gearbox kept in neutral, so neither wheels nor wind nor
        // shifts mix with the engine.
        car.Rigid()->kinematic = true;
        car.Gearbox()->forceToNGear = true;
        track.Player().inputs->throttleInput = 1;
        engine.OverrideRPM(engine.minEngineRPM);
        track.Run(2);
        // Drops the two seconds of running in; times in the recording count from here.
        track.recording = {};
        while (track.Now() < kSeconds) {
            // Grows by an equal ratio in equal times, so that each octave gets the same share of
            // the sweep. From 800 to 7200 rpm, half the time gives 800 * 9^0.5 = 2400. It is set
            // in every frame, as the engine would otherwise go its own way.
            engine.OverrideRPM(engine.minEngineRPM * std::pow(engine.maxEngineRPM / engine.minEngineRPM, track.Now() / kSeconds));
            track.RunFrame();
        }

        const Recording& heard = track.recording;
        float error = 0, dullest = 1;
        // Ends a second early, so that the half-second slice always fits into the recording.
        for (float time = 0.5f; time < kSeconds - 1; time += 0.25f) {
            const float firing = model.FiringFrequency(heard.RPMAt(time));
            // Relative error: a line found at 102 Hz where 100 is due counts as 0.02, printed as 2
            // %. The worst moment of the sweep is kept, as is the least share of high sound.
            error = std::max(error, std::abs(heard.StrongestLineNear(firing, time) / firing - 1));
            dullest = std::min(dullest, heard.ShareAbove(300, time, time + 0.5f));
        }
        std::printf("firing line within %.1f %%, level even within %.1f dB, at least %.0f %% above 300 Hz, ", 100 * error,
                    Unevenness(heard, 0, kSeconds), 100 * dullest);
        Keep(track, std::string("sweep-") + model.name);
    }
}

// Rolling straight, and then a turn with the handbrake.
void Slides() {
    constexpr const char* kNames[] = {"asphalt", "gravel", "grass", "sand", "wet", "ice", "rock"};
    // Guards the number of names only. Their order must follow that of content::Ground by hand.
    static_assert(std::size(kNames) == content::kGroundCount);
    for (int ground = 0; ground < content::kGroundCount; ++ground) {
        Track track(content::kSedan, static_cast<Ground>(ground));
        ZELK_Inputs& inputs = *track.Player().inputs;
        RunUpTo(track, 80);
        inputs.throttleInput = 0;
        track.Run(2);
        // Second 0 to 1 is now plain rolling and the slide starts at 1. It is measured from 1.5 s,
        // when the car has had half a second to break away.
        track.recording = {};
        track.Run(1);
        inputs.steerInput = inputs.handbrakeInput = 1;
        track.Run(4);
        std::printf("rolling %.1f dB, sliding %.1f dB, ", track.recording.Level(0, 1), track.recording.Level(1.5f, 2.5f));
        Keep(track, std::string("slide-") + kNames[ground]);
    }
}

// The crash camera slows the hard one down. At the end the game is paused.
void Crash() {
    for (const int speed : {20, 80}) {
        Track track;
        ZELK_CarController& car = track.Player().car;
        RunUpTo(track, static_cast<float>(speed));
        // Five metres ahead of the car's origin, so it hits almost at the speed it was brought to.
        track.AddWall(car.Host().Position().z + 5);
        track.Player().inputs->throttleInput = 0;
        while (car.speed > static_cast<float>(speed) / 2) track.RunFrame();
        // The blow is taken to be the moment when half the speed is gone.
        const float hit = track.Now();
        track.Run(0.5f);
        // Read half a second after the blow, while the slowing may still be at work, and before
        // the pause overwrites it.
        const float scale = Time::scale;
        track.Run(5);
        Time::scale = 0;
        track.Run(1);
        // The pause is measured without its first tenth of a second, which leaves room for sounds
        // to fade.
        std::printf("blow %.1f dB, time scale %.2f, pause %.0f dB, ", track.recording.Level(hit, hit + 0.2f), scale,
                    track.recording.Level(track.Now() - 0.9f, track.Now()));
        Keep(track, "crash-" + std::to_string(speed));
    }
}

// What must be heard beside the engine. Each drive is made twice, with and without the sound of its event.
struct Event {
    // One row of the table below. The lambdas there capture nothing, so they convert to plain
    // function pointers. Muting comes before the cause, and must touch the sound alone: if it
    // changed the driving, the two recordings could not be compared.
    const char* name;
    void (*mute)(ZELK_CarController& car);
    void (*cause)(Track& track);  // ends with the event
};
constexpr Event kEvents[] = {
    {"backfire", [](ZELK_CarController& car) { car.Host().Each<ZELK_Exhaust>([](ZELK_Exhaust& tip) { tip.backfireSoundVolume = 0; }); },
     [](Track& track) {
         auto& [car, inputs] = track.Player();
         const ZELK_Exhaust& tip = *car.Host().FindBelow<ZELK_Exhaust>();
         // Manual, so that no shift upsets the revs on their way to the middle of the range in
         // which the exhaust pops. Lifting there is what sets it off.
         car.Gearbox()->transmissionType = ZELK_Gearbox::TransmissionType::Manual;
         inputs->throttleInput = 1;
         while (car.engineRPM < (tip.backfireMinRPM + tip.backfireMaxRPM) / 2) track.RunFrame();
         inputs->throttleInput = 0;
         while (!tip.popping) track.RunFrame();
     }},
    {"shift", [](ZELK_CarController& car) { car.Audio()->gearboxSound.maxVolume = 0; },
     [](Track& track) {
         // Waiting for the shift to be over, and not just for the gear, puts the end of the cause
         // at the end of the sound.
         track.Player().inputs->throttleInput = 1;
         while (track.Player().car.Gearbox()->currentGear < 2 || track.Player().car.Gearbox()->shiftingNow) track.RunFrame();
     }},
    {"turbo", [](ZELK_CarController& car) { car.Audio()->turboSound.maxVolume = 0; },
     [](Track& track) {
         const ZELK_Engine& engine = *track.Player().car.Engine();
         track.Player().inputs->throttleInput = 1;
         while (engine.turboChargePsi < 0.8f * engine.maxTurboChargePsi) track.RunFrame();
     }},
    {"reverse", [](ZELK_CarController& car) { car.Audio()->reverseSound.maxVolume = 0; },
     [](Track& track) {
         // The brake pedal makes a standing car go backwards, and its speed then counts as
         // negative.
         track.Player().inputs->brakeInput = 1;
         while (track.Player().car.speed > -20) track.RunFrame();
     }},
    {"skid",
     [](ZELK_CarController& car) {
         // Each wheel has a source of its own, so all of them are switched off.
         car.Host().Each<ZELK_WheelCollider>([](ZELK_WheelCollider& wheel) { wheel.skidAudioSource->SetEnabled(false); });
     },
     [](Track& track) {
         RunUpTo(track, 70);
         track.Player().inputs->steerInput = track.Player().inputs->handbrakeInput = 1;
         track.Run(1);
     }},
    {"crash", [](ZELK_CarController& car) { car.Audio()->crashSound.maxVolume = 0; },
     [](Track& track) {
         const ZELK_CarController& car = track.Player().car;
         RunUpTo(track, 20);
         track.AddWall(car.Host().Position().z + 5);
         while (car.speed > 10) track.RunFrame();
     }},
};

void Events() {
    using View = ZELK_Camera::CameraMode;
    constexpr float kHeard = 0.05f;  // s after its cause
    for (const auto& [place, view] : {std::pair{"chase camera", View::TPS}, {"driver's seat", View::FPS}})
        for (const Event& event : kEvents) {
            float time = 0;
            const auto drive = [&, view = view](bool muted) {
                // The same seed for each drive, so that the muted one differs only in the sound
                // that is missing.
                Random::Seed(1);
                Track track;
                World::Find<ZELK_Camera>()->ChangeCamera(view);
                track.Run(1);
                if (muted) event.mute(track.Player().car);
                event.cause(track);
                // Each drive overwrites this. The one with sound runs last, so the comparison
                // below uses its moment.
                time = track.Now() + kHeard;
                track.Run(0.5f);
                return track.recording;
            };
            drive(true);  // makes the clips
            const Recording without = drive(true), with = drive(false);
            std::printf("%s from the %s: stands out by %.1f dB, right minus left %.1f dB, peak %.2f\n", event.name, place,
                        with.StandsOut(without, time), with.Balance(1, with.Length()), with.Peak());
        }
}

// From left to right, ahead of a player whose engine is off.
void Passing() {
    Track track;
    track.Player().car.KillEngine();
    // Starts 150 m to the left and passes 5 m in front of the origin. The side-to-side figure
    // should thus be negative while it comes and positive once it has gone by.
    auto& [car, inputs] = track.Add(content::kCoupe, {-150, 0, 5}, kRight);
    inputs->throttleInput = 1;
    while (car.Host().Position().x < 0) track.RunFrame();
    const float abreast = track.Now();
    track.Run(5);
    const Recording& heard = track.recording;
    std::printf("right minus left: coming %.1f dB, going %.1f dB, ", heard.Balance(abreast - 2, abreast - 1),
                heard.Balance(abreast + 1, abreast + 2));
    Keep(track, "passing");
}

void FillGrid(Track& track) {
    // Adds seven cars to the one that the track already has, in two columns 5 m apart and rows of
    // 12 m. Car 3 stands at x = 5, z = -12. With five models, car 5 is a sedan again.
    for (int i = 1; i < 8; ++i) track.Add(kModels[i % std::size(kModels)].vehicle, {i % 2 * 5, 0, i / 2 * -12}, kForward);
    for (Track::Driver& driver : track.Drivers()) driver.inputs->throttleInput = 1;
}

// A start from the grid, and then all slide at once.
void EightCars() {
    Track track;
    FillGrid(track);
    track.Run(6);
    // Replaces the whole set of inputs, so nothing is left over from the start.
    for (Track::Driver& driver : track.Drivers()) *driver.inputs = {.throttleInput = 1, .steerInput = 1, .handbrakeInput = 1};
    track.Run(6);
    std::printf("%.1f dB, ", track.recording.Level(1, 12));
    Keep(track, "eight");
}

// Comes first, while no clip is made yet.
void Cost() {
    constexpr int kCalls = 20000;
    constexpr float kSeconds = 10;
    {
        // Runs by the real clock, unlike the other drives, and in a block of its own, so that this
        // track is gone before the next is made.
        Track track(content::kSedan, Ground::Asphalt, /*simulatedClock=*/false);
        FillGrid(track);
        track.Run(20);
        std::printf("longest mix while clips are made %.1f ms, ", 1e3 * track.longestMix);
    }
    Track track;
    track.records = false;
    FillGrid(track);
    track.Run(30);
    // Cleared after 30 s of warming up, so the share covers only the next ten: 0.2 s of mixing in
    // 10 s is 2 %.
    track.mixSeconds = 0;
    track.Run(kSeconds);

    ZELK_Audio& audio = *track.Player().car.Audio();
    const std::int64_t allocated = Allocations::ThisThread();
    const double begin = ProcessorSeconds();
    // Calls the two hooks of one car directly, which leaves out the rest of the frame. 0.1 s for
    // 20000 rounds would be 5 us each. The bytes printed are those of all rounds together.
    for (int i = 0; i < kCalls; ++i) audio.OnPhysicsStep(), audio.OnFrame();
    std::printf("module %.2f us a car and frame with %d bytes allocated, mixing eight cars %.2f %% of a core\n",
                (ProcessorSeconds() - begin) * 1e6 / kCalls, static_cast<int>(Allocations::ThisThread() - allocated),
                100 * track.mixSeconds / kSeconds);
}

// Eight cars are thrown at each other from a ring, again and again.
void Derby() {
    constexpr float kRadius = 15, kSpeed = 10;  // m, m/s
    constexpr float kRound = 4;                 // s
    Track track;
    track.records = false;
    FillGrid(track);
    track.Run(10);  // voices are made at their first use: those for the gears need a shift
    std::printf("most sources and playing ones in each minute:");
    for (int minute = 0; minute < 10; ++minute) {
        int mostSources = 0, mostPlaying = 0;
        for (int frame = 0; frame < 60 * Recording::kFrameRate; ++frame) {
            // At the start of each minute and every 4 s after, all cars go back to the ring. They
            // stand 45 degrees apart, 15 m out, and each faces and moves towards the middle, which
            // it would reach in 1.5 s.
            if (frame % RoundToInt(kRound * Recording::kFrameRate) == 0)
                for (int i = 0; i < 8; ++i) {
                    const Quaternion heading = FromEuler({0, 45.0f * static_cast<float>(i), 0});
                    ZELK_CarController& car = track.Drivers()[i].car;
                    car.Host().SetPosition(heading * Vector3(0, 1, -kRadius));
                    car.Host().SetRotation(heading);
                    car.Rigid()->SetVelocity(heading * kForward * kSpeed);
                }
            track.RunFrame();
            int sources = 0, playing = 0;
            // Inactive sources count too, so voices that are kept for later use show up. If the
            // first number still climbs in late minutes, sources are being made faster than they
            // are reused.
            World::Each<AudioSource>([&](AudioSource& source) { ++sources, playing += source.Playing(); }, Inactive::Include);
            mostSources = std::max(mostSources, sources);
            mostPlaying = std::max(mostPlaying, playing);
        }
        std::printf(" %d/%d", mostSources, mostPlaying);
    }
    std::printf("\n");
}

}

int main(int argc, char** argv) {
    // Drives run in this order, whatever the order of the arguments, which keeps the cost ahead of
    // all that make clips. A name that is not in the list is passed over.
    const std::pair<const char*, void (*)()> drives[] = {
        {"cost", &Cost},   {"start", &StartAndIdle}, {"gears", &Gears},     {"sweep", &Sweep},     {"slides", &Slides},
        {"crash", &Crash}, {"events", &Events},      {"passing", &Passing}, {"eight", &EightCars}, {"derby", &Derby}};
    content::RegisterContent();
    const std::set<std::string> wanted(argv + 1, argv + argc);
    for (const auto& [name, drive] : drives)
        if (wanted.empty() || wanted.contains(name)) drive();
}
