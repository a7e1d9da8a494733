#include "content/panels/TouchControls.h"

#include <memory>
#include <string>

#include "content/panels/TouchIcons.h"
#include "engine/core/SceneObject.h"
#include "engine/ui/Button.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Element.h"
#include "engine/ui/Image.h"
#include "engine/ui/Text.h"
#include "input/touch/ZELK_MobileInputs.h"
#include "input/touch/ZELK_UIController.h"
#include "input/touch/ZELK_UI_Drag.h"
#include "input/touch/ZELK_UI_Joystick.h"
#include "input/touch/ZELK_UI_MobileLayoutManager.h"
#include "input/touch/ZELK_UI_MobileSafeArea.h"
#include "input/touch/ZELK_UI_SteeringWheelController.h"

using namespace engine;

namespace {

constexpr Vector2 kReference{1920, 1080};  // units that the screen counts
constexpr Color kPlate{0.04f, 0.05f, 0.07f, 0.5f}, kSign{1, 1, 1, 0.9f}, kAccent{1, 0.58f, 0, 1};

using Picture = content::TouchIcons::Picture;
const content::TouchIcons& Pictures() { return content::TouchIcons::Drawn(); }

Element& AddPicture(SceneObject& parent, std::string name, Vector2 anchor, Vector2 position, Vector2 size, Picture texture, Color color) {
    SceneObject& object = parent.AddChild(std::move(name));
    auto& element = object.Add<Element>();
    element.anchorMin = element.anchorMax = anchor;
    element.position = position;
    element.sizeDelta = size;
    auto& image = object.Add<Image>();
    image.texture = std::move(texture);
    image.color = color;
    return element;
}

void AddLabel(SceneObject& parent, std::string_view words, float size) {
    SceneObject& object = parent.AddChild("Label");
    object.Add<Element>().Fill();
    auto& text = object.Add<Text>();
    text.style.size = size;
    text.style.bold = true;
    text.style.align = {0.5f, 0.5f};
    text.Set(words);
}

constexpr Vector2 kLowerLeft{0, 0}, kLowerRight{1, 0}, kUpperRight{1, 1}, kTop{0.5f, 1}, kMiddle{0.5f, 0.5f};

// A dark disc with a bright sign, which lights up under the finger.
Button& AddRoundButton(SceneObject& parent, std::string name, const Picture& sign, Vector2 corner, Vector2 position, float size) {
    SceneObject& object = AddPicture(parent, std::move(name), corner, position, Vector2(size), Pictures().disc, kPlate).Host();
    Image& picture = *AddPicture(object, "Sign", kMiddle, {}, Vector2(size), sign, kSign).Host().Get<Image>();
    picture.catchesPointer = false;
    auto& button = object.Add<Button>();
    button.navigation = Control::Navigation::None;
    button.target = &picture;
    button.tints.pressed = kAccent;
    return button;
}

ZELK_UIController* AddPedal(SceneObject& controls, std::string name, const Picture& sign, Vector2 corner, Vector2 position, float size,
                            std::string_view letters = {}) {
    SceneObject& pedal = AddRoundButton(controls, std::move(name), sign, corner, position, size).Host();
    if (!letters.empty()) AddLabel(pedal, letters, size * 0.28f);
    return &pedal.Add<ZELK_UIController>();
}

ZELK_UI_Joystick* AddStick(SceneObject& controls) {
    Element& base = AddPicture(controls, "joystick", kLowerLeft, {290, 270}, Vector2(340), Pictures().disc, kPlate);
    AddPicture(base.Host(), "Ring", kMiddle, {}, Vector2(340), Pictures().ring, kSign).Host().Get<Image>()->catchesPointer = false;
    Element& knob = AddPicture(base.Host(), "Knob", kMiddle, {}, Vector2(150), Pictures().disc, {1, 1, 1, 0.75f});
    knob.Host().Get<Image>()->catchesPointer = false;
    auto& stick = base.Host().Add<ZELK_UI_Joystick>();
    stick.backgroundSprite = &base;
    stick.handleSprite = &knob;
    return &stick;
}

ZELK_UI_SteeringWheelController* AddWheel(SceneObject& controls) {
    return &AddPicture(controls, "wheel", kLowerLeft, {310, 290}, Vector2(430), Pictures().wheel, Color(1))
                .Host()
                .Add<ZELK_UI_SteeringWheelController>();
}

Button& AddKey(SceneObject& parent, std::string_view words, float x, Color color) {
    SceneObject& key = AddPicture(parent, std::string(words), kTop, {x, -120}, {220, 64}, nullptr, color).Host();
    AddLabel(key, words, 28);
    return key.Add<Button>();
}

void AddEditor(SceneObject& canvas, SceneObject& controls) {
    auto& editor = canvas.Add<ZELK_UI_MobileLayoutManager>();
    editor.controlsContainer = controls.Get<Element>();

    Button& open = AddRoundButton(controls, "Edit controls", Pictures().move, kUpperRight, {-75, -75}, 90);
    open.clicked.Wire(editor, &ZELK_UI_MobileLayoutManager::EnterEditMode);
    editor.hideWhileEditing = {&open.Host()};

    SceneObject& overlay = canvas.AddChild("Editor");
    overlay.Add<Element>().Fill();
    editor.editorOverlay = &overlay;
    SceneObject& hint = AddPicture(overlay, "Hint", kTop, {0, -50}, {700, 60}, nullptr, kPlate).Host();
    AddLabel(hint, "Drag the controls to where your thumbs are", 28);
    AddKey(overlay, "Done", -240, kAccent).clicked.Wire(editor, &ZELK_UI_MobileLayoutManager::ExitEditMode);
    AddKey(overlay, "Cancel", 0, kPlate).clicked.Wire(editor, &ZELK_UI_MobileLayoutManager::CancelEditMode);
    AddKey(overlay, "Defaults", 240, kPlate).clicked.Wire(editor, &ZELK_UI_MobileLayoutManager::RestoreDefaults);
}

}

void content::AddTouchControls(SceneObject& scene) {
    SceneObject& canvas = scene.AddChild("Touch Canvas");
    canvas.Add<Canvas>().reference = kReference;
    canvas.Add<Element>();

    SceneObject& view = canvas.AddChild("View");
    view.Add<Element>().Fill();
    view.Add<Image>().color = Color(0);
    view.Add<ZELK_UI_Drag>();

    SceneObject& controls = canvas.AddChild("Controls");
    controls.Add<Element>().Fill();
    controls.Add<ZELK_UI_MobileSafeArea>();

    // Their places are remembered by these names.
    auto& inputs = canvas.Add<ZELK_MobileInputs>();
    inputs.mobileCanvas = &controls;
    inputs.throttle = AddPedal(controls, "throttle", Pictures().throttle, kLowerRight, {-190, 210}, 230);
    inputs.brake = AddPedal(controls, "brake", Pictures().brake, kLowerRight, {-445, 195}, 200);
    inputs.left = AddPedal(controls, "left", Pictures().left, kLowerLeft, {180, 200}, 210);
    inputs.right = AddPedal(controls, "right", Pictures().right, kLowerLeft, {430, 200}, 210);
    inputs.ebrake = AddPedal(controls, "ebrake", Pictures().handbrake, kLowerRight, {-445, 385}, 130, "P");
    inputs.nos = AddPedal(controls, "nos", Pictures().ring, kLowerRight, {-190, 415}, 130, "N₂O");
    inputs.steeringWheel = AddWheel(controls);
    inputs.joystick = AddStick(controls);
    AddEditor(canvas, controls);
}
