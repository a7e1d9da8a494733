#include "content/panels/TouchControls.h"

#include <cmath>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "engine/core/SceneObject.h"
#include "engine/render/Texture.h"
#include "engine/ui/Button.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Element.h"
#include "engine/ui/FadeGroup.h"
#include "engine/ui/Image.h"
#include "engine/ui/Text.h"
#include "input/ZELK_MobileInputs.h"
#include "input/ZELK_UIController.h"
#include "input/ZELK_UI_Drag.h"
#include "input/ZELK_UI_Joystick.h"
#include "input/ZELK_UI_MobileLayoutManager.h"
#include "input/ZELK_UI_MobileSafeArea.h"
#include "input/ZELK_UI_SteeringWheelController.h"

using namespace engine;

namespace {

constexpr Vector2 kReference{1920, 1080};               // units that the screen counts
constexpr Color kPlate{0.04f, 0.05f, 0.07f, 0.62f}, kAccent{1, 0.58f, 0, 1};

// A white picture whose alpha is asked for by the distance from the middle (0..1 at the edge) and the place.
std::shared_ptr<Texture> Round(const std::function<float(float away, Vector2 place)>& alpha) {
    constexpr int kSize = 256;
    std::vector<Color> pixels;
    for (int y = 0; y < kSize; ++y)
        for (int x = 0; x < kSize; ++x) {
            const Vector2 place = (Vector2(x, y) + 0.5f) / (kSize / 2.0f) - 1.0f;
            pixels.emplace_back(1, 1, 1, alpha(glm::length(place), place));
        }
    return Texture::FromPixels(kSize, kSize, pixels, Texture::Edge::Clamp);
}

float Inside(float distance) { return Clamp01(0.5f - distance * 128); }        // of an edge in a picture of 256 pixels

const std::shared_ptr<Texture>& Plate() {
    static const auto texture = Round([](float away, Vector2) { return Inside(away - 0.99f) * (0.8f + 0.2f * Inside(0.93f - away)); });
    return texture;
}

const std::shared_ptr<Texture>& Wheel() {
    static const auto texture = Round([](float away, Vector2 place) {
        const float rim = std::abs(away - 0.88f) - 0.1f, hub = away - 0.24f;
        const float across = std::max(std::abs(place.y) - 0.07f, away - 0.85f), down = std::max({std::abs(place.x) - 0.07f, place.y, away - 0.85f});
        return Inside(std::min({rim, hub, across, down}));
    });
    return texture;
}

Element& AddPicture(SceneObject& parent, std::string name, Vector2 anchor, Vector2 position, Vector2 size, std::shared_ptr<Texture> texture, Color color) {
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

constexpr Vector2 kLowerLeft{0, 0}, kLowerRight{1, 0};            // lower corners

ZELK_UIController* AddPedal(SceneObject& controls, std::string name, std::string_view sign, Vector2 corner, Vector2 position, float size) {
    SceneObject& pedal = AddPicture(controls, std::move(name), corner, position, Vector2(size), Plate(), kPlate).Host();
    pedal.Add<Button>().tints.pressed = kAccent * 4.0f;                                 // brightens the dark plate
    AddLabel(pedal, sign, size * 0.4f);
    return &pedal.Add<ZELK_UIController>();
}

ZELK_UI_Joystick* AddStick(SceneObject& controls) {
    Element& base = AddPicture(controls, "joystick", kLowerLeft, {300, 270}, Vector2(330), Plate(), kPlate);
    Element& knob = AddPicture(base.Host(), "Knob", {0.5f, 0.5f}, {}, Vector2(150), Plate(), {1, 1, 1, 0.7f});
    knob.Host().Get<Image>()->catchesPointer = false;
    auto& stick = base.Host().Add<ZELK_UI_Joystick>();
    stick.backgroundSprite = &base;
    stick.handleSprite = &knob;
    return &stick;
}

ZELK_UI_SteeringWheelController* AddWheel(SceneObject& controls) {
    SceneObject& wheel = AddPicture(controls, "wheel", kLowerLeft, {320, 300}, Vector2(430), Wheel(), {1, 1, 1, 0.75f}).Host();
    wheel.Add<FadeGroup>();
    return &wheel.Add<ZELK_UI_SteeringWheelController>();
}

Button& AddKey(SceneObject& parent, std::string_view words, Vector2 anchor, Vector2 position, Vector2 size, Color color) {
    SceneObject& key = AddPicture(parent, std::string(words), anchor, position, size, nullptr, color).Host();
    AddLabel(key, words, 28);
    return key.Add<Button>();
}

void AddEditor(SceneObject& canvas, SceneObject& controls) {
    auto& editor = canvas.Add<ZELK_UI_MobileLayoutManager>();
    editor.controlsContainer = controls.Get<Element>();

    Button& open = AddKey(controls, "Edit controls", {1, 1}, {-130, -45}, {220, 56}, kPlate);
    open.clicked.Wire(editor, &ZELK_UI_MobileLayoutManager::EnterEditMode);
    editor.hideWhileEditing = {&open.Host()};

    SceneObject& overlay = canvas.AddChild("Editor");
    overlay.Add<Element>().Fill();
    editor.editorOverlay = &overlay;
    constexpr Vector2 kTop{0.5f, 1}, kKey{220, 64};
    AddKey(overlay, "Done", kTop, {-240, -60}, kKey, kAccent).clicked.Wire(editor, &ZELK_UI_MobileLayoutManager::ExitEditMode);
    AddKey(overlay, "Cancel", kTop, {0, -60}, kKey, kPlate).clicked.Wire(editor, &ZELK_UI_MobileLayoutManager::CancelEditMode);
    AddKey(overlay, "Defaults", kTop, {240, -60}, kKey, kPlate).clicked.Wire(editor, &ZELK_UI_MobileLayoutManager::RestoreDefaults);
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
    inputs.throttle = AddPedal(controls, "throttle", "▲", kLowerRight, {-190, 240}, 230);
    inputs.brake = AddPedal(controls, "brake", "▼", kLowerRight, {-450, 190}, 200);
    inputs.left = AddPedal(controls, "left", "◀", kLowerLeft, {180, 200}, 210);
    inputs.right = AddPedal(controls, "right", "▶", kLowerLeft, {430, 200}, 210);
    inputs.ebrake = AddPedal(controls, "ebrake", "P", kLowerRight, {-450, 400}, 130);
    inputs.nos = AddPedal(controls, "nos", "N", kLowerRight, {-190, 450}, 130);
    inputs.steeringWheel = AddWheel(controls);
    inputs.joystick = AddStick(controls);
    AddEditor(canvas, controls);
}
