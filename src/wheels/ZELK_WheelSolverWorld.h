#pragma once

// Steps the wheels of all cars together, once per physics step. Everything about them lies in flat arrays: a car owns a range of
// wheels, a wheel a range of samples, and each stage of the step is one walk over them.

#include <array>
#include <cassert>
#include <cstdint>
#include <limits>
#include <span>
#include <vector>

#include "engine/core/Ref.h"
#include "engine/physics/Physics.h"
#include "wheels/ZELK_WheelAlignment.h"
#include "wheels/ZELK_WheelContact.h"
#include "wheels/ZELK_WheelIntegrator.h"
#include "wheels/ZELK_WheelSolverMath.h"

class ZELK_WheelSolver;

// One car in the arrays.
struct ZELK_WheelSolverSlot {
    int firstWheel = 0, wheelCount = 0;
    int substeps = ZELK_WheelIntegrator::MinSubsteps;
    engine::LayerMask layerMask = 0;  // what its wheels touch
    engine::Vector3 position;         // m
    engine::Quaternion rotation;
    ZELK_BodyState body;
    engine::Vector3 linearImpulse, angularImpulse;  // N s, N m s that the wheels give the body
};

// What a wheel is asked to do in this step.
struct ZELK_WheelRequest {
    bool live = false;
    float drive = 0, brake = 0;               // N m
    float steer = 0;                          // rad, toe included
    float muLongitudinal = 1, muLateral = 1;  // friction scales of the ground
    ZELK_WheelAlignmentInput alignment;
};

// One entry per wheel, but for the samples.
struct ZELK_WheelArrays {
    // They follow from the settings.
    std::vector<ZELK_WheelSolverConstants> constants;
    std::vector<ZELK_ContactSettings> contactSettings;
    std::vector<ZELK_WheelSettingsCache> settingsCache;
    std::vector<ZELK_SuspensionSettings> suspension;
    std::vector<ZELK_SuspensionDerived> derived;
    std::vector<ZELK_TireParams> tires;

    std::vector<ZELK_WheelState> states;  // the memory of the wheels

    // Each step fills these anew.
    std::vector<ZELK_WheelRequest> requests;
    std::vector<ZELK_ContactFrame> frames;
    std::vector<engine::Hit> fallbackResults;
    std::vector<ZELK_FallbackHit> fallbackHits;
    std::vector<ZELK_ContactResult> contacts;
    std::vector<float> axial;  // N along the suspension
    std::vector<ZELK_WheelStepInput> inputs;
    std::vector<ZELK_WheelStepOutput> outputs;

    // As many entries per wheel as the one with the most samples needs
    int samplesPerWheel = 0;
    std::vector<engine::SphereCast> samples;
    std::vector<engine::Hit> hits;
    std::vector<ZELK_ValidatedSample> validatedSamples;

    void Resize(std::size_t wheels);  // everything becomes new
    void FitSamples();                // once the settings are known
    std::size_t Bytes() const;
    template <class Array>
    auto SamplesOf(Array& all, int wheel) const {
        assert(wheel >= 0 && wheel < std::ssize(settingsCache) && settingsCache[wheel].sampleCount <= samplesPerWheel);
        return std::span(all).subspan(wheel * samplesPerWheel, settingsCache[wheel].sampleCount);
    }
};

class ZELK_WheelSolverWorld {
public:
    static void Register(ZELK_WheelSolver& vehicle);  // takes part from the next step on
    static void Unregister(ZELK_WheelSolver& vehicle);
    static int Count() { return static_cast<int>(vehicles.size()); }  // cars
    static std::size_t AllocatedNativeBytes();                        // in all arrays; 0 once the last car has left
    static void Clear();

    static void StepFixed();  // by every car; the first one in a physics step moves them all

    inline static int StepCount = 0;
    inline static std::array<double, 4> LastStageMilliseconds{};  // sweeps built, cast and judged, cars solved, results given back

private:
    static bool ClaimStep(double time);
    static void ReRegisterCarsThatLostAPart();
    static void EnsureBuilt();
    static void DisposeAll();

    static void GatherCars(float deltaTime);
    static void BuildSweeps();
    static void LimitEdgeSlopes(float deltaTime);
    static void ValidateContacts();
    static void FindRayFallbacks();
    static void SolveCars(float deltaTime);
    static void ApplyImpulses();
    static void PushObstacles(float deltaTime);
    static void Publish();

    static void SolveContacts(const ZELK_WheelSolverSlot& car, float deltaTime);
    static void SolveAntiRoll(const ZELK_WheelSolverSlot& car);
    static void FillInputs(const ZELK_WheelSolverSlot& car);
    static bool HasHigherSupport(int wheel);

    inline static std::vector<ZELK_WheelSolver*> vehicles;
    inline static std::vector<ZELK_WheelSolverSlot> slots;  // one per car
    inline static ZELK_WheelArrays wheels;
    inline static bool dirty = false;  // a car came or went
    inline static double lastFixedTime = std::numeric_limits<double>::quiet_NaN();
};
