/*
 * Builds the controls for driving with fingers and keeps them fitting the screen. AddTouchControls
 * puts pedals, buttons, wheel and stick into one container and hands them to ZELK_MobileInputs,
 * which sits on the canvas with the editor and TakesTurns. TakesTurns switches the controls
 * through mobileControllerEnabled in the shared settings. BesideSteering reads the same settings
 * each frame, to place other panels clear of the steering that is chosen. The positions there and
 * the width in FitsPedals are worked out from the places in AddTouchControls, so they have to
 * change together.
 */
#include "content/panels/TouchControls.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "content/panels/DrivingPanels.h"
#include "content/panels/PanelKit.h"
#include "content/panels/TouchIcons.h"
#include "engine/core/Screen.h"
#include "engine/input/Input.h"
#include "engine/ui/Canvas.h"
#include "input/ZELK_InputManager.h"
#include "input/touch/ZELK_MobileInputs.h"
#include "input/touch/ZELK_UIController.h"
#include "input/touch/ZELK_UI_Drag.h"
#include "input/touch/ZELK_UI_Joystick.h"
#include "input/touch/ZELK_UI_MobileLayoutManager.h"
#include "input/touch/ZELK_UI_SteeringWheelController.h"
#include "vehicle/settings/ZELK_Settings.h"

using namespace engine;
using namespace content::kit;
using content::TouchIcons;

namespace {

constexpr Color kPlate{0.04f, 0.05f, 0.07f, 0.5f}, kSign{1, 1, 1, 0.9f};

const TouchIcons& Pictures() { return TouchIcons::Drawn(); }

SceneObject& AddRound(SceneObject& parent, std::string name, Vector2 corner, Vector2 position, float size, TouchIcons::Picture texture,
                      Color color) {
    Image& image = Picture(parent, std::move(name), std::move(texture), color);
    image.catchesPointer = true;
    Element& element = Element::On(image.Host());
    // Both anchors on one point make sizeDelta the full size, whatever the size of the parent.
    element.anchorMin = element.anchorMax = corner;
    element.position = position;
    element.sizeDelta = Vector2{size};
    return image.Host();
}

// A dark disc with a bright sign, which lights up under the finger.
ZELK_UIController* AddPedal(SceneObject& controls, std::string name, const TouchIcons::Picture& sign, Vector2 corner, Vector2 position,
                            float size, std::string_view letters = {}) {
    SceneObject& pedal = AddRound(controls, std::move(name), corner, position, size, Pictures().disc, kPlate);
    auto& button = pedal.Add<Button>();
    // Keeps the focus of a keyboard or gamepad from wandering onto the pedals.
    button.navigation = Control::Navigation::None;
    // The tint goes to the sign, so the plate stays dark while the sign lights up.
    button.target = &Picture(pedal, "Sign", sign, kSign);
    button.tints.pressed = kAccent;
    if (!letters.empty()) Label(pedal, letters, kStrong.Sized(size * 0.28f).Centred());
    return &pedal.Add<ZELK_UIController>();
}

class BesideSteering : public ZELK_UIComponent {
public:
    Ref<SceneObject> below;

    void OnLateFrame() override {
        // The handbrake's middle is 325 from the right and it is 98 wide, so it begins at 374;
        // this leaves 6 units more.
        constexpr float kHandbrake = 380;  // units from the right, where its button begins
        Element& panel = *Host().Get<Element>();
        const bool raised = below && below->Active();
        // Worked out afresh each frame, since the steering can be changed and the panel below can
        // come and go while driving.
        panel.position = Corner() + Vector2{0, raised ? ThumbSize() + kGap : 0};
        const float free = Host().Parent()->Get<Element>()->Size().x - kHandbrake;
        // On an upright screen 800 wide, free is 420. A panel 300 wide beside the wheel would end
        // at 392 + 300 = 692, so it moves to the left margin and above the pedals. The max keeps
        // it higher still if it was raised further than that.
        if (Upright() && panel.position.x + panel.sizeDelta.x > free)
            panel.position = {kMargin, std::max(panel.position.y, content::kAbovePedals)};
    }

private:
    static Vector2 Corner() {
        using Steering = ZELK_Settings::MobileController;
        // The left and right buttons end 125 + 79 = 204 above the edge, and the wheel ends 220 +
        // 160 = 380 from it, so both places leave 12 units. The stick ends at 338 and shares the
        // wheel's place.
        constexpr Vector2 kFree{kMargin}, kAboveButtons{kMargin, 216}, kBesideWheel{392, kMargin + kControl + kGap};
        const ZELK_Settings& settings = ZELKSettings();
        if (!settings.mobileControllerEnabled || settings.mobileController == Steering::Gyro) return kFree;
        return settings.mobileController == Steering::TouchScreen ? kAboveButtons : kBesideWheel;
    }
};

// On a phone, fingers take turns with a gamepad or a keyboard: the controls on the screen go while those are in use.
// Elsewhere only the lab shows them, for as long as its scene lasts.
class TakesTurns : public ZELK_UIComponent {
public:
    static constexpr int kExecutionOrder = -53;  // before the controls

    void OnCreate() override { ZELKSettings().mobileControllerEnabled = Screen::mobile; }

    void OnFrame() override {
        const Input::Means means = Input::LastUsed();
        // The order of the tests matters: a mouse returns before seen is written, so touch, mouse,
        // touch counts as no change. As seen starts empty, the first other device does count as
        // one. Acting on changes alone leaves the setting to others in between.
        if (!Screen::mobile || means == Input::Means::Mouse || std::exchange(seen, means) == means) return;
        ZELKSettings().mobileControllerEnabled = means == Input::Means::Touch;
        ZELK_InputManager::Instance().inputs->Clear();  // what the other device held
    }

private:
    std::optional<Input::Means> seen;
};

// On a narrow screen all pedals are smaller, so that none lies on another.
class FitsPedals : public Component {
public:
    // Fits them at once, so that they do not show at full size for a frame.
    void OnEnable() override { OnFrame(); }
    void OnFrame() override {
        // The right button ends 389 from the left and the brake begins 400 from the right, which
        // makes 789 and leaves a little between them.
        constexpr float kWidth = 800;  // units that they need
        const Vector2 room = Host().Parent()->Get<Element>()->Size();
        const float scale = std::min(room.x / kWidth, 1.0f);
        Host().SetLocalScale(Vector3{scale});
        // Widens the group by as much as the scale shrinks it, so that its corners stay in the
        // corners of the screen. With a room 400 wide the scale is 0.5 and sizeDelta.x is 400: 800
        // units, drawn at half size, fill the 400 again.
        Host().Get<Element>()->sizeDelta = room * (1 / scale - 1);
    }
};

void AddEditor(SceneObject& canvas, SceneObject& controls) {
    using Editor = ZELK_UI_MobileLayoutManager;
    auto& editor = canvas.Add<Editor>();
    // The same container that AddTouchControls fills, so the editor moves the real controls and no
    // copies.
    editor.controlsContainer = controls.Get<Element>();
    editor.editorOverlay = &SafeArea(canvas, "Editor");

    SceneObject& card = Card(*editor.editorOverlay, "Card", kTop, 620);
    PinUpright(card, kTop, {0, content::kBelowAll + ThumbSize() + kGap});
    Label(card, "Drag the controls to where your thumbs are", kBody.Centred());
    SceneObject& buttons = Row(card, "Buttons");
    AddButton(buttons, "Done", {.look = Look::Primary}).clicked.Wire(editor, &Editor::ExitEditMode);
    AddButton(buttons, "Cancel", {.keys = kBack}).clicked.Wire(editor, &Editor::CancelEditMode);
    AddButton(buttons, "Defaults").clicked.Wire(editor, &Editor::RestoreDefaults);
}

}

ZELK_UI_Joystick& content::AddStick(SceneObject& parent, std::string name, Vector2 corner, Vector2 position, float size) {
    SceneObject& base = AddRound(parent, std::move(name), corner, position, size, Pictures().disc, kPlate);
    Picture(base, "Ring", Pictures().ring, kSign);
    auto& stick = base.Add<ZELK_UI_Joystick>();
    stick.backgroundSprite = base.Get<Element>();
    // The knob is 0.44 of the base: about 113 units for a stick of 256.
    stick.handleSprite = &Pin(Picture(base, "Knob", Pictures().disc, {1, 1, 1, 0.75f}).Host(), kMiddle, Vector2{0.44f * size});
    return stick;
}

SceneObject& content::AddDragSurface(SceneObject& parent, int order) {
    SceneObject& view = Group(parent, "View");
    view.Add<Canvas>().order = order;
    // Fully transparent, but the image has to be there to give pointers something to hit.
    view.Add<Image>().color = Color(0);
    return view;
}

void content::AddViewDrag(SceneObject& scene) { AddDragSurface(scene, kViewDragOrder).Add<ZELK_UI_Drag>(); }

void content::PlaceBesideSteering(SceneObject& panel, SceneObject* below) { panel.Add<BesideSteering>().below = below; }

void content::AddTouchControls(SceneObject& canvas) {
    // The pedals get a group of their own because FitsPedals scales its whole host; the editor's
    // card hangs on the canvas and keeps its size.
    SceneObject& pedals = Group(canvas, "Pedals");
    pedals.Add<FitsPedals>();
    SceneObject& controls = SafeArea(pedals, "Controls");
    if (!Screen::mobile) Inset(controls, {.right = kMargin + InstrumentsWidth()});  // which stand in the pedals' corner there

    // Their places are remembered by these names.
    auto& inputs = canvas.Add<ZELK_MobileInputs>();
    inputs.mobileCanvas = &controls;
    inputs.throttle = AddPedal(controls, "throttle", Pictures().throttle, kLowerRight, {-130, 130}, 172);
    inputs.brake = AddPedal(controls, "brake", Pictures().brake, kLowerRight, {-325, 120}, 150);
    inputs.left = AddPedal(controls, "left", Pictures().left, kLowerLeft, {120, 125}, 158);
    inputs.right = AddPedal(controls, "right", Pictures().right, kLowerLeft, {310, 125}, 158);
    inputs.ebrake = AddPedal(controls, "ebrake", Pictures().handbrake, kLowerRight, {-325, 262}, 98, "P");
    inputs.nos = AddPedal(controls, "nos", Pictures().ring, kLowerRight, {-130, 285}, 98, "N₂O");
    // The wheel, the stick and the two buttons share the lower left corner, so they are meant to
    // be shown one way at a time.
    inputs.steeringWheel =
        &AddRound(controls, "wheel", kLowerLeft, {220, 186}, 320, Pictures().wheel, Color(1)).Add<ZELK_UI_SteeringWheelController>();
    inputs.joystick = &AddStick(controls, "joystick", kLowerLeft, {210, 190}, 256);
    AddEditor(canvas, controls);
    canvas.Add<TakesTurns>();
}
