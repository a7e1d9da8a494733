// What a vehicle sounds like beside its engine's layers, and what becomes of its voices.

#include "effects/audio/ZELK_AudioSourceAutoDestroy.h"
#include "engine/physics/RigidBody.h"
#include "tests/effects/audio/SoundWorld.h"
#include "vehicle/drivetrain/ZELK_Gearbox.h"

using namespace engine;

namespace {

struct VehicleSound : SoundWorld {
    // Leaves the throttle fully open when it returns.
    void RunUpTo(float speed) {  // km/h
        driver.inputs->throttleInput = 1;
        world.RunUntil([&] { return car.speed > speed; });
    }
    int SelfDestroying() const {
        return Sources([](AudioSource& source) { return source.Host().Get<ZELK_AudioSourceAutoDestroy>() != nullptr; });
    }
    // Finds the sources by the name of their object. Volume decides and not Playing, as a skid
    // voice may run on unheard.
    int Skidding() const {
        return Sources([](AudioSource& source) { return source.Host().name == "Skid Sound AudioSource" && source.volume > 0.01f; });
    }
};

}

TEST_F(VehicleSound, StopsWithOneShudderAndStartsWithTheStarter) {
    Listen();
    // One-shots are counted before and after, which also catches a sound that has ended by the
    // time of the check.
    const int before = audio.PooledOneShotCount();
    motor.StopEngine();
    world.RunSeconds(4);
    EXPECT_EQ(audio.PooledOneShotCount(), before + 1);
    EXPECT_LT(Level(0.2f), kSilence);

    motor.StartEngine();
    // The starter is heard half a second in and has to be over two seconds later, when the engine
    // alone makes the level.
    world.RunSeconds(0.5f);
    EXPECT_TRUE(audio.engineStart.audioSource->Playing());
    world.RunSeconds(2);
    EXPECT_FALSE(audio.engineStart.audioSource->Playing());
    EXPECT_GT(Level(0.2f), -40);
}

TEST_F(VehicleSound, AShiftSoundsOnceWhenTheGearIsIn) {
    ZELK_Gearbox& gearbox = *car.Gearbox();
    // An automatic gearbox would shift by itself and spoil the count.
    gearbox.transmissionType = ZELK_Gearbox::TransmissionType::Manual;
    // Without this the pitch could not be compared exactly.
    audio.pitchRandomness = 0;
    RunUpTo(30);
    // Up into gear 1 first, then back down to 0, so the second case starts where the first one
    // ended.
    for (const auto& [gear, pitch] : {std::pair{1, audio.gearboxSound.upshiftPitch}, {0, audio.gearboxSound.downshiftPitch}}) {
        const int before = audio.PooledOneShotCount();
        gearbox.ShiftToGear(gear);
        // Two frames after the request the shift is still under way, and nothing may have sounded
        // yet.
        world.Run(2);
        EXPECT_EQ(audio.PooledOneShotCount(), before);
        world.RunSeconds(1);
        EXPECT_EQ(audio.PooledOneShotCount(), before + 1);
        EXPECT_EQ(audio.gearboxSound.audioSource->pitch, pitch);
    }
}

TEST_F(VehicleSound, ALiftBlowsOffAndKnocksUntilTheThrottleOpensAgain) {
    // Keeps shift sounds out of the count of one-shots, so that the one awaited below is the knock
    // of the drivetrain.
    car.Gearbox()->transmissionType = ZELK_Gearbox::TransmissionType::Manual;
    audio.gearboxSound.backlashAudioClips = {Hum()};
    RunUpTo(45);
    // The turbo must have spun up, or there would be no pressure to blow off.
    EXPECT_GT(audio.turboSound.audioSource->volume, 0);
    const int before = audio.PooledOneShotCount();
    driver.inputs->throttleInput = 0;
    const AudioSource& valve = *audio.blowSound.audioSource;
    // RunUntil returns the seconds it took and gives up after the limit of 1, so an event that
    // does not come fails the comparison instead of hanging the test.
    EXPECT_LT(world.RunUntil([&] { return valve.Playing(); }, 1), 0.5f);
    EXPECT_GT(valve.volume, 0.1f);
    EXPECT_LT(world.RunUntil([&] { return audio.PooledOneShotCount() > before; }, 1), 0.3f);
    // If the valve had already run out, the last check would pass without showing that the
    // throttle cuts it off.
    ASSERT_TRUE(valve.Playing());
    driver.inputs->throttleInput = 1;
    EXPECT_LT(world.RunUntil([&] { return !valve.Playing(); }, 1), 0.25f);
}

TEST_F(VehicleSound, WindRisesAndTyresAreSilentUntilTheySlide) {
    RunUpTo(60);
    driver.inputs->throttleInput = 0.25f;
    world.RunSeconds(1);
    // Wind grows in proportion to speed and is full at 200 km/h: at 60 it has 0.3 of its maximum.
    EXPECT_NEAR(audio.windSound.audioSource->volume, car.speed / 200 * audio.windSound.maxVolume, 0.01f);
    while (driver.LateralG() < 0.6f) {
        ASSERT_EQ(Skidding(), 0) << driver.LateralG();
        // The assertion itself turns the wheel a little further in each frame. It also ends the
        // loop: after some 500 frames the steering is at its stop, and the test fails if 0.6 g was
        // not reached.
        ASSERT_LT(driver.inputs->steerInput += 0.002f, 1);
        world.Run(1);
    }
    driver.inputs->handbrakeInput = 1;
    world.RunSeconds(0.5f);
    EXPECT_GE(Skidding(), 2);
}

TEST_F(VehicleSound, ACrashIsAsLoudAsItWasHardAndLeavesNothingBehind) {
    // The reference is a change of speed, and times the mass it becomes the impulse of the loudest
    // crash.
    const float full = audio.crashMaxVolumeReference * car.Rigid()->mass;  // N s
    // A touch of 3 percent is too weak to make a sound.
    audio.OnCollisionRaw({}, 0.03f * full);
    EXPECT_EQ(SelfDestroying(), 0);
    audio.OnCollisionRaw({1, 2, 3}, 0.5f * full);
    EXPECT_NEAR(audio.crashSound.audioSource->volume, 0.5f * audio.crashSound.maxVolume, 1e-5f);
    EXPECT_LT(glm::distance(audio.crashSound.audioSource->Host().Position(), Vector3(1, 2, 3)), 1e-4f);

    Time::scale = 0;
    // Of twenty crashes during the pause only five voices may stay, so a pile-up cannot fill the
    // scene with sources.
    for (int i = 0; i < 20; ++i) audio.OnCollisionRaw({}, full);
    world.RunSeconds(2);
    EXPECT_EQ(SelfDestroying(), 5);  // the others fade in real time, these wait for the end of the pause
    Time::scale = 1;
    audio.DeflateWheel();
    world.RunSeconds(2);
    EXPECT_EQ(SelfDestroying(), 0);
}

TEST_F(VehicleSound, IsSilentWhileSwitchedOffAndComesBackAsItWas) {
    Listen();
    // Switched off by hand before the count. Enabling the audio again must not wake this voice
    // along with the others.
    audio.reverseSound.audioSource->Host().SetActive(false);
    const int playing = Playing();
    audio.SetEnabled(false);
    // Neither a crash nor a burst tyre may start a sound while the component is off.
    audio.OnCollisionRaw({}, 1e5f);
    audio.DeflateWheel();
    world.Run(2);
    EXPECT_EQ(Playing(), 0);
    EXPECT_LT(Level(0.1f), kSilence);
    audio.SetEnabled(true);
    world.Run(2);
    EXPECT_EQ(Playing(), playing);
}

TEST_F(VehicleSound, ThePlayersVoicesComeFirst) {
    const AudioSource& wind = *audio.windSound.audioSource;
    EXPECT_EQ(wind.priority, 128);
    // Ten metres to the side, so the two cars do not touch.
    TestDriver other(content::Sedan(), {10, 0.5f, 0});
    // The first car loses its place as the player's, and its wind gives way: 160 ranks behind 128.
    manager.RegisterPlayer(&other.car);
    world.Run(3);
    EXPECT_EQ(wind.priority, 160);
    EXPECT_EQ(other.car.Audio()->windSound.audioSource->priority, 128);
}

TEST_F(VehicleSound, BearsMissingAndFailedClips) {
    Listen();
    audio.SetUpForAuthoring();
    audio.audioMixer = nullptr;
    audio.crashSound.audioClips = {nullptr};
    audio.gearboxSound.audioClips = {nullptr};
    audio.engineSounds[0]->audioClipOff = nullptr;
    // The maker returns no samples although 1000 were announced, which counts as a failure to
    // load.
    audio.engineSounds[1]->audioClipOn = std::make_shared<AudioClip>("Broken", 1000, 1000, [] { return std::vector<float>(); });
    audio.ReloadBlendMode();
    audio.OnCollisionRaw({}, 1e5f);
    // Long enough for the automatic gearbox to shift with no shift sound to play, and for the
    // broken layer to be needed.
    RunUpTo(70);
    EXPECT_GT(Level(0.2f), -40);
    EXPECT_EQ(SelfDestroying(), 0);
    // Missing clips are passed over in silence. The broken one is reported once, not each time it
    // is wanted.
    EXPECT_EQ(TestWorld::log.size(), 1);
    EXPECT_EQ(TestWorld::Logged("Broken"), 1);
}
