// The life of the module, the order of its frame, and what all its voices have in common.
#include "effects/audio/ZELK_Audio.h"

#include <algorithm>

#include "effects/particles/ZELK_Exhaust.h"
#include "engine/audio/AudioClip.h"
#include "engine/audio/AudioSource.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/base/ZELK_Events.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/car/ZELK_OtherAddons.h"
#include "vehicle/drivetrain/ZELK_Axle.h"
#include "vehicle/drivetrain/ZELK_Engine.h"
#include "vehicle/drivetrain/ZELK_Gearbox.h"
#include "vehicle/settings/ZELK_Settings.h"

using namespace engine;

namespace {

// A null clip gives an empty name, so CacheClipNames can run over sounds that have no recording
// without checks of its own.
std::string NameOf(const ZELK_Audio::Clip& clip) { return clip ? clip->name : std::string(); }

// Null clips keep their place as empty names, so an index into the clips is also valid for the
// names.
std::vector<std::string> NamesOf(const ZELK_Audio::Clips& clips) {
    std::vector<std::string> names;
    for (const ZELK_Audio::Clip& clip : clips) names.push_back(NameOf(clip));
    return names;
}

// Sources take 0 as the most important and kLowestPriority as the least; sums with the player bias
// can leave that range.
int ClampPriority(int priority) { return std::clamp(priority, 0, ZELK_AudioSource::kLowestPriority); }

}

// Events queued by the physics steps are played first, then the loops follow the current state.
// The steps below rely on the check for a car made here.
void ZELK_Audio::OnFrame() {
    if (!CarController()) return;
    DrainEvents();
    EngineStep();
    GearboxStep();
    WheelStep();
    ExhaustStep();
    Wind();
}

// The engine has stepped before this, so what it reports for a single step is seen.
void ZELK_Audio::OnPhysicsStep() {
    if (!CarController()) return;
    UpdateEngineLoadSample();
    DetectEvents();
}

void ZELK_Audio::EngineStep() {
    if (!cachedEngine) return;
    Starter();
    Shutdown();
    EngineLayersStep();
    TurboWhine();
    IntakeRasp();
    SuperchargerWhine();
    BlowOffVoice();
    // Written last, so that everything called above still sees the previous frame's state. An
    // engine that started since then shows as wasEngineRunning false with engineRunning true for
    // exactly this pass; set earlier, the change would be lost.
    wasEngineRunning = cachedEngine->engineRunning;
}

void ZELK_Audio::GearboxStep() {
    if (!cachedGearbox) return;
    TransmissionWhine();
    ReverseWhine();
}

void ZELK_Audio::WheelStep() {
    // CarController() needs no check here because OnFrame has already returned when there is none.
    if (CarController()->AllWheelColliders().empty()) return;
    BrakeSqueal();
    FlatTireFlapping();
}

void ZELK_Audio::ExhaustStep() {
    // The tailpipe needs only the engine, so it also sounds on a vehicle without the other addons,
    // which the nitrous and the pops require.
    if (cachedEngine) TailpipeResonance();
    if (!cachedOtherAddons) return;
    NitrousHiss(*cachedOtherAddons);
    ExhaustPops(*cachedOtherAddons);
}

// Life

void ZELK_Audio::OnStart() {
    ZELK_CarController* const car = CarController();
    if (!car) return;
    cachedFrontAxle = car->FrontAxle();
    cachedEngine = car->Engine();
    cachedGearbox = car->Gearbox();
    cachedOtherAddons = car->OtherAddonsManager();
    CacheClipNames();
    // Comes after the drivetrain parts are cached. OnEnable leaves the seeding to this call as
    // long as cachedGearbox is still empty.
    SeedEventLatches();
    ResolveBlendMode();
    // The event only tells of changes, so the vehicle that is already active is passed to the
    // handler by hand.
    ZELK_Events_OnVehicleChangedToVehicle(ZELKSceneManager().activePlayerVehicle.get());
    StartRoutine(GetAllAudioSources());
}

void ZELK_Audio::OnEnable() {
    ZELK_Component::OnEnable();
    ZELK_Events::OnVehicleChangedToVehicle.Add(*this, &ZELK_Audio::ZELK_Events_OnVehicleChangedToVehicle);
    ZELK_Events_OnVehicleChangedToVehicle(ZELKSceneManager().activePlayerVehicle.get());

    // Whatever was queued before the module was disabled is dropped, and the latches are seeded
    // anew, so that a gear changed in the meantime is not taken for a fresh event.
    pendingEventCount = 0;
    audioEventLatchesSeeded = false;
    if (cachedGearbox) SeedEventLatches();

    // The states are matched to the sources by index alone. If the list was collected again with
    // another length since OnDisable, no state can be assigned and nothing is touched. On the
    // first enabling both lists are empty.
    if (allAudioSources.size() != audioStatesBeforeDisabling.size()) return;
    for (std::size_t i = 0; i < allAudioSources.size(); ++i)
        if (allAudioSources[i]) allAudioSources[i]->Host().SetActive(audioStatesBeforeDisabling[i]);
}

void ZELK_Audio::OnDisable() {
    ZELK_Component::OnDisable();
    ZELK_Events::OnVehicleChangedToVehicle.Remove(*this, &ZELK_Audio::ZELK_Events_OnVehicleChangedToVehicle);

    // Collected afresh to include voices made since the last time. The states are then pushed in
    // the same order, one for each source, which is what OnEnable depends on.
    CollectSources();
    audioStatesBeforeDisabling.clear();
    for (const Source& source : allAudioSources) {
        // The state must be read before the object is switched off; a source that was already
        // inactive thus stays so after the next enabling.
        audioStatesBeforeDisabling.push_back(source->Host().Active());
        source->Host().SetActive(false);
    }
}

Routine ZELK_Audio::GetAllAudioSources() {
    co_await NextPhysicsStep();
    CollectSources();
}

// Replaces the list instead of adding to it, so repeated calls leave no duplicates. Sources on
// inactive objects count too.
void ZELK_Audio::CollectSources() {
    allAudioSources.clear();
    Host().Each<AudioSource>([this](AudioSource& source) { allAudioSources.push_back(&source); }, Inactive::Include);
}

void ZELK_Audio::CacheClipNames() {
    engineStartName = NameOf(engineStart.audioClips);
    engineStopName = NameOf(engineStopSound.audioClip);
    intakeSoundName = NameOf(intakeSound.audioClip);
    tailpipeSoundName = NameOf(tailpipeSound.audioClip);
    transmissionOnName = NameOf(transmissionSound.audioClipOn);
    transmissionOffName = NameOf(transmissionSound.audioClipOff);
    superchargerOnName = NameOf(superchargerSound.audioClipOn);
    superchargerOffName = NameOf(superchargerSound.audioClipOff);
    turboSoundName = NameOf(turboSound.audioClips);
    blowSoundName = NameOf(FirstBlowOffClip());
    reverseSoundName = NameOf(reverseSound.audioClips);
    brakeSoundName = NameOf(brakeSound.audioClips);
    wheelFlatSoundName = NameOf(wheelFlatSound.audioClips);
    nosSoundName = NameOf(nosSound.audioClips);
    windSoundName = NameOf(windSound.audioClips);
    wheelDeflateSoundName = NameOf(wheelDeflateSound.audioClips);
    wheelInflateSoundName = NameOf(wheelInflateSound.audioClips);
    exhaustFlameSoundNames = NamesOf(exhaustFlameSound.audioClips);
    crashSoundNames = NamesOf(crashSound.audioClips);
    oneShotPoolNames.assign(DefaultOneShotPoolNames.begin(), DefaultOneShotPoolNames.end());

    // These two lists grow by push_back and must be emptied first. Each layer slot adds one name
    // to both, even an empty slot, so that the indexes stay those of engineSounds.
    engineSoundOnNames.clear();
    engineSoundOffNames.clear();
    for (const std::optional<EngineSound>& layer : engineSounds) {
        engineSoundOnNames.push_back(NameOf(layer ? layer->audioClipOn : nullptr));
        engineSoundOffNames.push_back(NameOf(layer ? layer->audioClipOff : nullptr));
    }
}

// An index past the end gives an empty name, as happens when layers or clips were added after the
// names were cached. The index must not be negative.
std::string ZELK_Audio::NameAt(const std::vector<std::string>& names, int index) {
    return index < std::ssize(names) ? names[index] : std::string();
}

// Priorities

int ZELK_Audio::EffectivePriority(int basePriority) const { return ClampPriority(basePriority + priorityBias); }

void ZELK_Audio::ZELK_Events_OnVehicleChangedToVehicle(ZELK_CarController* player) {
    // The test for null keeps a missing player from matching a missing car.
    SetPlayerPriorityBias(player && player == CarController());
}

// Applies only the difference to the bias already in force, so repeated calls do not add up. On
// becoming the player the change is -32 - 0 = -32 and a source at 128 goes to 96; a second call
// gives 0 and returns; on losing the role, 0 + 32 brings it back to 128.
void ZELK_Audio::SetPlayerPriorityBias(bool isPlayer) {
    const int change = (isPlayer ? -playerPriorityBonus : 0) - priorityBias;
    ZELK_CarController* const car = CarController();
    if (change == 0 || !car) return;
    // Reaches the sources of the whole vehicle, not just those below this module.
    car->Host().Each<AudioSource>([change](AudioSource& source) { source.priority = ClampPriority(source.priority + change); },
                                  Inactive::Include);
    // Voices made later get the same bias through EffectivePriority. Without a car the bias stays
    // as it was, so a later call can still apply the change.
    priorityBias += change;
}

// Voices

AudioSource& ZELK_Audio::NewVoice(const Placement& place, ZELK_AudioCategory category, int basePriority, ZELK_AudioSource::Sound sound) {
    // Group, distances and priority are filled in here for every kind of voice, overwriting what
    // the caller put in those fields of the record.
    sound.group = GroupFor(category);
    sound.minDistance = place.minDistance;
    sound.maxDistance = place.maxDistance;
    sound.priority = EffectivePriority(basePriority);
    AudioSource& source = ZELK_AudioSource::NewAudioSource(Host(), std::move(sound));
    source.Host().SetLocalPosition(place.localPosition);
    return source;
}

AudioSource& ZELK_Audio::NewLoop(Placement place, ZELK_AudioCategory category, const std::string& name, const Clip& clip, bool playNow,
                                 int basePriority) {
    // Starts at volume 0, so a loop that plays at once is silent until a frame step raises it.
    return NewVoice(place, category, basePriority, {.name = name, .clip = clip, .volume = 0, .loop = true, .playNow = playNow});
}

AudioSource& ZELK_Audio::NewReusableVoice(Placement place, ZELK_AudioCategory category, const std::string& name, const Clip& clip,
                                          float volume, int basePriority) {
    return NewVoice(place, category, basePriority, {.name = name, .clip = clip, .volume = volume});
}

AudioSource& ZELK_Audio::NewSelfDestroyingVoice(Placement place, ZELK_AudioCategory category, const std::string& name, const Clip& clip,
                                                float volume) {
    // The source goes away once its clip has finished, so callers must not count on the returned
    // reference beyond that.
    return NewVoice(place, category, defaultPriority,
                    {.name = name, .clip = clip, .volume = volume, .playNow = true, .destroyAfterFinished = true});
}

// Authoring

void ZELK_Audio::SetUpForAuthoring() {
    normalizeCrashByMass = true;
    // Goes with the flag above, which makes this a change of speed: 14.3 m/s is about 51 km/h.
    // Without the flag the same number would be an impulse in N s.
    crashMaxVolumeReference = 14.3f;
    effectVolumeSmoothing = 25;
    pitchRandomness = 0.08f;
    limiterLoadDuck = 0.65f;
    offLoadVolumeScale = 0.92f;
    ApplyDefaultEngineLayers();

    engineStopSound = {};
    intakeSound = {};
    tailpipeSound = {};
    transmissionSound = {};
    superchargerSound = {};
    // Must follow the reset of tailpipeSound, which would otherwise put the default position back.
    // Without exhaust tips that default stays.
    if (Vector3 center; TryGetExhaustCenter(center)) tailpipeSound.localPosition = center;

    const std::shared_ptr<ZELK_Settings> shipped = ZELK_Settings::Instance();
    // Stands in when there are no shipped settings, so the assignments below need no null checks.
    const ZELK_Settings withoutClips;
    const ZELK_Settings& settings = shipped ? *shipped : withoutClips;
    audioMixer = settings.audioMixer;
    // Here and below the whole record is replaced: fields that are not named return to their
    // defaults, including distances and volumes tuned by hand.
    engineStart = {.audioClips = settings.engineStartClip};
    gearboxSound = {.audioClips = settings.gearClips};
    crashSound = {.audioClips = settings.crashClips};
    reverseSound = {.audioClips = settings.reversingClip};
    windSound = {.audioClips = settings.windClip};
    brakeSound = {.audioClips = settings.brakeClip};
    nosSound = {.audioClips = settings.NOSClip};
    exhaustFlameSound = {.audioClips = settings.exhaustFlameClips};
    turboSound = {.audioClips = settings.turboClip, .minPitch = 0.9f, .maxPitch = 1.35f};
    blowSound = {.audioClips = settings.blowoutClip};
    wheelDeflateSound = {.audioClips = settings.wheelDeflateClip};
    wheelInflateSound = {.audioClips = settings.wheelInflateClip};
    wheelFlatSound = {.audioClips = settings.wheelFlatClip};
}

void ZELK_Audio::ApplyDefaultEngineLayers() {
    const auto layer = [](float minRPM, float maxRPM, float referenceRPM, float referenceRPMOff, float minPitch, float maxPitch) {
        return EngineSound{.minPitch = minPitch,
                           .maxPitch = maxPitch,
                           .minRPM = minRPM,
                           .maxRPM = maxRPM,
                           .minDistance = 10,
                           .maxDistance = 120,
                           .maxVolume = 0.7f,
                           .referenceRPM = referenceRPM,
                           .referenceRPMOff = referenceRPMOff};
    };
    // The windows overlap on purpose of the blend: at 3000 rpm both low and medium are open, and
    // by reference speed 3000 lies between their 2000 and 4000. An off reference of 0 means that
    // of the on clip.
    EngineSound low = layer(1008, 4000, 2000, 0, 0.5f, 2);
    EngineSound medium = layer(2000, 8731, 4000, 0, 0.5f, 2.18f);
    EngineSound high = layer(4000, 9000, 8731, 8002, 0.46f, 1.03f);
    EngineSound idle = layer(350, 2000, 1008, 0, 0.35f, 1.98f);
    // Without settings the layers keep their numbers but have no clips.
    if (const std::shared_ptr<ZELK_Settings> settings = ZELK_Settings::Instance()) {
        low.audioClipOn = settings->engineLowClipOn;
        low.audioClipOff = settings->engineLowClipOff;
        medium.audioClipOn = settings->engineMedClipOn;
        medium.audioClipOff = settings->engineMedClipOff;
        high.audioClipOn = settings->engineHighClipOn;
        high.audioClipOff = settings->engineHighClipOff;
        idle.audioClipOn = settings->engineIdleClipOn;
        idle.audioClipOff = settings->engineIdleClipOff;
    }
    DisableEngineSounds();  // nobody would ever stop the voices of the old layers
    engineSounds = {low, medium, high, idle};
    // This is only the wish; ResolveBlendMode, called by OnStart and ReloadBlendMode, settles
    // which mode is used.
    engineBlendMode = EngineBlendMode::EqualPower;
}

// Averages the tips of the whole car, or of the module's own object when no car is above it. Each
// position is converted to the module's frame first, so tips at x = -0.5 and 0.5 give x = 0.
bool ZELK_Audio::TryGetExhaustCenter(Vector3& localCenter) const {
    const ZELK_CarController* const car = Host().FindAbove<ZELK_CarController>();
    Vector3 sum;
    int tips = 0;
    const auto add = [&](ZELK_Exhaust& tip) {
        sum += Host().PointToLocal(tip.Host().Position());
        ++tips;
    };
    (car ? car->Host() : Host()).Each<ZELK_Exhaust>(add, Inactive::Include);
    // Without tips the result is the zero vector, which also avoids a division by zero.
    localCenter = tips > 0 ? sum / static_cast<float>(tips) : Vector3();
    return tips > 0;
}
