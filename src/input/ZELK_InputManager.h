/*
 * Declares the meeting point between input and the rest of the game. Continuous values are polled
 * from a shared record got through GetInputs, while single presses are told through static events.
 * Handlers in the action maps and buttons on the screen call the same static functions, so a
 * listener cannot tell them apart. The events exist without an instance and are cleared together
 * through one list; the record, the override flag and the gate of the shifter belong to the
 * instance.
 */
#pragma once

#include <limits>
#include <memory>
#include <string_view>

#include "engine/core/Event.h"
#include "engine/core/Shared.h"
#include "engine/core/Transient.h"
#include "input/ZELK_Inputs.h"
#include "vehicle/base/ZELK_Singleton.h"
#include "vehicle/drivetrain/ZELK_Gearbox.h"

namespace engine {
class InputActions;
class InputMap;
struct InputControl;
}

// Reads the player: one shared record of the driving axes per frame, and an event for every button.
class ZELK_InputManager : public ZELK_Singleton<ZELK_InputManager> {
    // Stands before the events because their initializers refer to it. An event declared without
    // it would be missed by ResetEvents.
    inline static engine::EventList all;

public:
    static constexpr int kExecutionOrder = -50;  // after the touch controls, before every vehicle
    // Cannot be -1 or 0, which already mean reverse and first gear.
    static constexpr int kNoGate = std::numeric_limits<int>::min();

    // Maps and actions are looked up by these texts, so each must match its name in the asset; a
    // wrong map name is logged, a wrong action name is passed over silently.
    static constexpr std::string_view DRIVING_MAP_NAME = "Vehicle", CAMERA_MAP_NAME = "Camera", REPLAY_MAP_NAME = "Optional";

    // The actions of the three maps that are read here.
    static constexpr std::string_view ACTION_THROTTLE = "Throttle", ACTION_BRAKE = "Brake", ACTION_STEER = "Steering",
                                      ACTION_HANDBRAKE = "Handbrake", ACTION_NOS = "NOS", ACTION_CLUTCH = "Clutch";
    // The one engine key raises OnStartEngine, also when the engine runs; no key in the tables
    // raises OnStopEngine.
    static constexpr std::string_view ACTION_START_ENGINE = "Start/Stop Engine", ACTION_TRAIL_DETACH = "Trail Detach";
    static constexpr std::string_view ACTION_LOW_BEAM = "Low Beam Lights", ACTION_HIGH_BEAM = "High Beam Lights",
                                      ACTION_INDICATOR_RIGHT = "Indicator Right", ACTION_INDICATOR_LEFT = "Indicator Left",
                                      ACTION_INDICATORS = "Indicator Hazard";
    // The names count from one and the event from zero: Gear_1 is raised as 0, Gear_6 as 5.
    static constexpr std::string_view ACTION_GEAR_SHIFT_UP = "Gear Shift Up", ACTION_GEAR_SHIFT_DOWN = "Gear Shift Down",
                                      ACTION_N_GEAR = "Gear_N", ACTION_1ST_GEAR = "Gear_1", ACTION_2ND_GEAR = "Gear_2",
                                      ACTION_3RD_GEAR = "Gear_3", ACTION_4TH_GEAR = "Gear_4", ACTION_5TH_GEAR = "Gear_5",
                                      ACTION_6TH_GEAR = "Gear_6", ACTION_R_GEAR = "Gear_R";
    // MouseInput is polled as a vector each frame; the other three arrive as button events.
    static constexpr std::string_view ACTION_MOUSE_INPUT = "MouseInput", ACTION_CHANGE_CAMERA = "Change Camera",
                                      ACTION_LOOK_BACK = "Look Back", ACTION_ORBIT_CAMERA_HOLD = "Hold";
    // These three are looked up in the map named Optional.
    static constexpr std::string_view ACTION_RECORD = "Record", ACTION_REPLAY = "Replay", ACTION_FEATURE_LAB = "Feature Lab";

    // Raised by devices and by buttons on the screen alike.
    inline static engine::ListedEvent<> OnGearShiftedUp{all}, OnGearShiftedDown{all};
    inline static engine::ListedEvent<int> OnGearShiftedTo{all};  // 0 first .. 5 sixth, -1 reverse
    // Separate from OnGearShiftedTo, whose numbers leave no natural place for neutral between -1
    // and 0.
    inline static engine::ListedEvent<> OnGearShiftedToN{all};
    // This and OnAutomaticGear have no key in the tables; ToggleGear and AutomaticGear raise them.
    inline static engine::ListedEvent<ZELK_Gearbox::TransmissionType> OnGearToggle{all};
    inline static engine::ListedEvent<ZELK_Gearbox::SemiAutomaticDNRPGear> OnAutomaticGear{all};
    inline static engine::ListedEvent<> OnChangedCamera{all};
    // True when the button goes down, false when it is let go.
    inline static engine::ListedEvent<bool> OnLookBackCamera{all}, OnHoldOrbitCamera{all};
    inline static engine::ListedEvent<> OnPressedLowBeamLights{all}, OnPressedHighBeamLights{all};
    inline static engine::ListedEvent<> OnPressedLeftIndicatorLights{all}, OnPressedRightIndicatorLights{all},
        OnPressedIndicatorLights{all};
    inline static engine::ListedEvent<> OnStartEngine{all}, OnStopEngine{all};
    // The driving aids have no key in the tables either and are raised through the functions
    // below.
    inline static engine::ListedEvent<> OnSteeringHelper{all}, OnTractionHelper{all}, OnAngularDragHelper{all}, OnABS{all}, OnESP{all},
        OnTCS{all};
    inline static engine::ListedEvent<> OnRecord{all}, OnReplay{all}, OnTrailerDetach{all}, OnOptions{all}, OnFeatureLab{all};

    // Remains kNoGate when the gear was chosen with a key or pad button, as those hold no lever in
    // place.
    int hShifterGear = kNoGate;          // gear whose gate holds the lever, as in OnGearShiftedTo
    // Must not be null, because OnFrame writes through it without a check.
    engine::Shared<ZELK_Inputs> inputs;  // the player's record; cars and cameras keep it
    // Also spares the record from being silenced by menus or cleared by a pause.
    bool overrideInputs = false;         // devices are not read into it

    // Refers to the manager's own handle, which OverrideInputs may replace; copy it to hold on to
    // one record.
    const engine::Shared<ZELK_Inputs>& GetInputs() const { return inputs; }
    void OverrideInputs(engine::Shared<ZELK_Inputs> record);
    void DisableOverrideInputs();

    bool OrbitInputIsPointer() const { return orbitInputIsPointer; }  // a mouse or finger looks around, not a stick
    // Lasts only until ReadDevices next reads an enabled look action; with touch controls or an
    // override it stays as set.
    void SetOrbitInputIsPointer(bool pointer) { orbitInputIsPointer = pointer; }
    static bool IsTypingInInputField();  // driving keys and hotkeys stay quiet
    // Includes typing, so a driving key needs this test alone.
    static bool DrivingKeysSilent();     // the same keys type or operate a menu, or the touch controls are being moved

    // What buttons on the screen call.
    static void GearShiftUp() { OnGearShiftedUp.Raise(); }
    static void GearShiftDown() { OnGearShiftedDown.Raise(); }
    static void GearShiftToN() { OnGearShiftedToN.Raise(); }
    static void ToggleGear(ZELK_Gearbox::TransmissionType type) { OnGearToggle.Raise(type); }
    static void AutomaticGear(ZELK_Gearbox::SemiAutomaticDNRPGear gear) { OnAutomaticGear.Raise(gear); }
    static void ChangeCamera() { OnChangedCamera.Raise(); }
    static void LookBackCamera(bool state) { OnLookBackCamera.Raise(state); }
    static void HoldOrbitCamera(bool state) { OnHoldOrbitCamera.Raise(state); }
    static void LowBeamHeadlights() { OnPressedLowBeamLights.Raise(); }
    static void HighBeamHeadlights() { OnPressedHighBeamLights.Raise(); }
    static void IndicatorLeftlights() { OnPressedLeftIndicatorLights.Raise(); }
    static void IndicatorRightlights() { OnPressedRightIndicatorLights.Raise(); }
    static void Indicatorlights() { OnPressedIndicatorLights.Raise(); }
    static void StartEngine() { OnStartEngine.Raise(); }
    static void StopEngine() { OnStopEngine.Raise(); }
    static void SteeringHelper() { OnSteeringHelper.Raise(); }
    static void TractionHelper() { OnTractionHelper.Raise(); }
    static void AngularDragHelper() { OnAngularDragHelper.Raise(); }
    static void ABS() { OnABS.Raise(); }
    static void ESP() { OnESP.Raise(); }
    static void TCS() { OnTCS.Raise(); }
    static void Record() { OnRecord.Raise(); }
    static void Replay() { OnReplay.Raise(); }
    static void TrailDetach() { OnTrailerDetach.Raise(); }
    static void Options() { OnOptions.Raise(); }
    static void FeatureLab() { OnFeatureLab.Raise(); }

    // Objects that live on must subscribe again afterwards to hear anything.
    static void ResetEvents() { all.Clear(); }  // nobody listens any more

    void OnCreate() override;
    void OnEnable() override;
    void OnFrame() override;
    void OnDisable() override;
    void OnPause(bool paused) override;

private:
    // Leaves actions as it was if the asset is missing, which on first use means null.
    void FindActions();
    void ListenToButtons();
    void ReadDevices();
    void ReadTouchControls();
    // A null control is treated as a key, so no gate is remembered.
    void EngageGate(int gear, const engine::InputControl* control);
    void LeaveGate(int gear, const engine::InputControl* control);

    bool orbitInputIsPointer = true;
    // Shared ownership keeps the actions alive for the two plain map pointers below, which were
    // found in them.
    std::shared_ptr<engine::InputActions> actions;
    // Null if the asset lacks the map; ReadDevices then reads nothing, even if the other map
    // exists.
    engine::InputMap* drivingMap = nullptr;
    engine::InputMap* cameraMap = nullptr;
    struct Listener : engine::Object {};  // the handlers of the actions leave with it
    // Made anew by ListenToButtons and dropped in OnDisable, so there is one set of handlers at a
    // time.
    engine::Transient<std::unique_ptr<Listener>> listener;
};
