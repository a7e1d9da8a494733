// An entry is one feature that can be tried on the running car: its texts, and bindings that read and write the live scene.
// Bindings keep no state, so they are plain functions. Any of them may throw: whoever calls one catches, entry by entry.
#pragma once

#include <array>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "engine/core/Ref.h"

class ZELK_Camera;
class ZELK_CarController;
class ZELK_Settings;

// What the bindings work on. Each read goes to the live scene, so all contexts answer the same.
struct ZELK_FeatureLabContext {
    engine::Ref<ZELK_CarController> V() const;  // the player's vehicle
    engine::Ref<ZELK_Camera> Cam() const;       // the player's camera
    ZELK_Settings& S() const;                   // the run-time copy: the shipped asset is never touched
};

enum class ZELK_FeatureLabCategory { Assists, Engine, Drivetrain, PhysicsAero, Wheels, Camera, Lights, AudioVfx, Damage, Systems };

// By the category's number
inline constexpr std::array kFeatureLabCategoryLabels{"Assists", "Engine", "Drivetrain",  "Physics & Aero", "Wheels",
                                                      "Camera",  "Lights", "Audio & VFX", "Damage",         "Systems"};

class ZELK_FeatureLabEntry {
public:
    using Context = const ZELK_FeatureLabContext&;
    using PutBack = std::function<void()>;

    struct Captured {
        std::variant<bool, float, int> value;
        PutBack sideEffects;  // may be empty
    };

    virtual ~ZELK_FeatureLabEntry() = default;

    std::string id;  // unique and stable: "abs-intensity"
    std::string name, description;
    ZELK_FeatureLabCategory category = ZELK_FeatureLabCategory::Assists;
    std::string vehicleHint;                  // what it is best tried with; may be empty
    std::string availabilityReason;           // shown while it is unavailable
    bool (*availability)(Context) = nullptr;  // null: with any vehicle

    // For a setter that changes more than its getter tells. Notes all of that, so that a value can be put back without a trace.
    PutBack (*noteSideEffects)(Context) = nullptr;

    bool IsAvailable(Context ctx) const;  // never without a vehicle, nor when the rule throws

    virtual std::optional<Captured> CaptureValue(Context) const { return std::nullopt; }  // none: nothing to put back
    virtual void RestoreValue(Context, const Captured&) const {}

    template <class Kind>
    const Kind* As() const {  // null: of another kind
        return dynamic_cast<const Kind*>(this);
    }
};

using ZELK_FeatureLabEntries = std::vector<std::shared_ptr<ZELK_FeatureLabEntry>>;

// The kinds that hold a value
template <class Value>
class ZELK_FeatureLabValue : public ZELK_FeatureLabEntry {
public:
    Value (*get)(Context) = nullptr;
    void (*set)(Context, Value) = nullptr;
    Value (*getDefault)(Context) = nullptr;  // null: the default is what `get` reads

    std::optional<Captured> CaptureValue(Context ctx) const override {
        return Captured{(getDefault ? getDefault : get)(ctx), noteSideEffects ? noteSideEffects(ctx) : nullptr};
    }
    void RestoreValue(Context ctx, const Captured& captured) const override {
        set(ctx, std::get<Value>(captured.value));
        if (captured.sideEffects) captured.sideEffects();
    }
};

class ZELK_FeatureLabToggle final : public ZELK_FeatureLabValue<bool> {};

class ZELK_FeatureLabSlider final : public ZELK_FeatureLabValue<float> {
public:
    float min = 0, max = 1;  // of the control; `get` may read beyond them
    std::string unit;
    std::string format = "0.##";

    std::string Text(float value) const;  // "2.4 bar"
};

// Its value is an index into the labels.
class ZELK_FeatureLabEnum final : public ZELK_FeatureLabValue<int> {
public:
    std::vector<std::string> labels;
};

class ZELK_FeatureLabAction final : public ZELK_FeatureLabEntry {
public:
    std::string buttonLabel = "Run";
    void (*invoke)(Context) = nullptr;
    std::string (*status)(Context) = nullptr;  // a short live state beside the button; null: none
};

class ZELK_FeatureLabReadout final : public ZELK_FeatureLabEntry {
public:
    std::string (*read)(Context) = nullptr;
};
