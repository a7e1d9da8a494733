// The one look of all panels: dark rounded plates, light type, one accent colour.
//
//     SceneObject& screen = WhileDriving(kit::AddCanvas(scene, "Race Canvas"));  // DrivingCanvas.h
//     SceneObject& card = kit::Card(screen, "Times", kit::kTop, 420);
//     hud.clock = &kit::Label(card, "0:00.0", kit::kFigure.Centred());
//     kit::AddButton(card, "Retry", {.sign = Sign::Retry, .keys = kit::kRetry}).clicked.Wire(race, &Race::Retry);
//
// Each function adds one child, in reading order; columns and rows arrange theirs. Lengths are canvas units: a desktop has
// 1920 x 1080 of them, a phone about 1500 x 720, so that kControl is wide enough for a finger and kSmall can be read.
// Controls below a Menu (see Dialog) can be selected by keys and gamepad; all others never take the selection.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "content/panels/Signs.h"
#include "engine/ui/Button.h"
#include "engine/ui/Dropdown.h"
#include "engine/ui/Element.h"
#include "engine/ui/Image.h"
#include "engine/ui/Menu.h"
#include "engine/ui/Slider.h"
#include "engine/ui/Text.h"
#include "engine/ui/Toggle.h"

namespace content::kit {

using engine::Color;
using engine::SceneObject;
using engine::Vector2;

inline constexpr Color kAccent{1, 0.58f, 0, 1}, kGood{0.36f, 0.85f, 0.48f, 1}, kBad{1, 0.3f, 0.24f, 1}, kCool{0.3f, 0.72f, 1, 1};
inline constexpr Color kInk{0.94f, 0.95f, 0.97f, 1}, kMuted{0.67f, 0.72f, 0.77f, 1}, kDarkInk{0.07f, 0.06f, 0.04f, 1};
inline constexpr Color kGlass{0.035f, 0.045f, 0.06f, 0.78f};   // over the scene
inline constexpr Color kSheet{0.065f, 0.075f, 0.095f, 0.98f};  // of menus
inline constexpr Color kRaised{0.17f, 0.19f, 0.23f, 1};        // controls
inline constexpr Color kTrack{1, 1, 1, 0.14f};                 // empty bars, rules
inline constexpr Color kDim{0, 0, 0, 0.5f};                    // behind a dialog

inline constexpr float kControl = 64, kGap = 12, kPadding = 20, kMargin = 24, kRadius = 10;
bool Upright();     // a phone that is held so
float ThumbSize();  // of what is pressed while driving, when a thumb cannot aim: 7 mm on a phone

// Places in a parent
inline constexpr Vector2 kUpperLeft{0, 1}, kTop{0.5f, 1}, kUpperRight{1, 1}, kLeft{0, 0.5f}, kMiddle{0.5f, 0.5f}, kRight{1, 0.5f},
    kLowerLeft{0, 0}, kBottom{0.5f, 0}, kLowerRight{1, 0};

struct Type {
    float size = 22;
    Color color = kInk;
    bool bold = false, capitals = false;
    float align = 0;  // 0 left .. 1 right

    Type In(Color other) const { return {size, other, bold, capitals, align}; }
    Type Sized(float other) const { return {other, color, bold, capitals, align}; }
    Type Centred() const { return {size, color, bold, capitals, 0.5f}; }
    Type Right() const { return {size, color, bold, capitals, 1}; }
};
inline constexpr Type kSmall{18, kMuted}, kCaption{18, kMuted, true, true}, kBody{22}, kStrong{22, kInk, true}, kHeading{28, kInk, true},
    kTitle{38, kAccent, true, true}, kFigure{56, kInk, true};

struct Keys {
    std::string_view key{}, pad{};  // "escape", "buttonEast"; empty: none. Only to be shown: "leftBracket rightBracket"
};
inline constexpr Keys kBack{"escape", "buttonEast"}, kRetry{"backspace", "select"};

// Frames

SceneObject& AddCanvas(SceneObject& parent, std::string name, int order = 0);  // its buttons answer to hover and press
SceneObject& Group(SceneObject& parent, std::string name);                     // fills the parent
SceneObject& SafeArea(SceneObject& parent, std::string name = "Safe Area");    // the screen without notches
SceneObject& Plate(SceneObject& parent, std::string name, Color color = kGlass, float radius = kRadius);  // fills it; lets pointers through
SceneObject& Card(SceneObject& parent, std::string name, Vector2 place, float width,
                  Vector2 margin = Vector2{kMargin});  // a column on a plate, as high as its content

// A card in the middle of a dimmed screen, which takes keys and pointers while the root is active. It starts inactive.
struct DialogParts {
    SceneObject &root, &card;
};
DialogParts Dialog(SceneObject& canvas, std::string name, std::string_view title, float width = 640);
void MakePage(SceneObject& root);  // makes a dialog of one's own: a Menu that fades in and starts inactive

// Arranging

SceneObject& Column(SceneObject& parent, std::string name, float spacing = kGap, float padding = 0);  // children get its whole width
SceneObject& Row(SceneObject& parent, std::string name, float spacing = kGap);                        // children get its whole height
SceneObject& Cells(SceneObject& parent, std::string name, int columns, Vector2 cell, float spacing = kGap);
SceneObject& ScrollList(SceneObject& parent, std::string name, float height = 0);  // gives the column inside; 0: the room that is left

// Outside of columns and rows. The margin counts inwards from the place; from a middle, to the right and up. Height 0: as its content.
engine::Element& Pin(SceneObject& object, Vector2 place, Vector2 size, Vector2 margin = Vector2{kMargin});
engine::Element& Inset(SceneObject& object, engine::Edges edges);     // fills its parent but for these
void PinUpright(SceneObject& object, Vector2 place, Vector2 margin);  // where the same object stands on an upright phone
void OnTurn(SceneObject& object, std::function<void(SceneObject&, bool upright)> arrange);  // now, and when it was turned
// Inside of them
void Fix(SceneObject& object, Vector2 size);       // -1 leaves a length alone
void Grow(SceneObject& object, float weight = 1);  // in a row: takes a share of the width that the others leave

// Things to look at

engine::Text& Label(SceneObject& parent, std::string_view words, Type type = kBody, std::string name = "Label");
engine::Text& Readout(SceneObject& parent, std::string_view caption, std::string_view value,
                      Type type = kStrong);  // a line; gives the value
engine::Image& Picture(SceneObject& parent, std::string name, std::shared_ptr<engine::Texture> texture,
                       Color color = Color{1});                                            // fills the parent
engine::Image& Icon(SceneObject& parent, Sign sign, float size = 28, Color color = kInk);  // stays square, in the middle of its place
engine::Image& Bar(SceneObject& parent, std::string name, Color color = kAccent, float thickness = 10);  // gives the fill: set its amount
SceneObject& Rule(SceneObject& parent, std::string name = "Rule");

// Controls

enum class Look { Plain, Primary, Glass, Quiet };  // in menus; the one to press; over the scene; without a plate

struct ButtonSpec {
    Look look = Look::Plain;
    Sign sign = Sign::None;
    Keys keys{};         // press it, and are shown on it for the device at hand
    std::string name{};  // of its object; empty: its words
};
engine::Button& AddButton(SceneObject& parent, std::string_view words, const ButtonSpec& spec = {});  // square without words
void Bind(SceneObject& object, Keys keys);                                                            // further ones, which are not shown
std::string KeyName(std::string_view key);             // "Esc"; for "w" what is printed there on the player's keyboard
std::string PadName(std::string_view button);          // "B"
std::string_view WithKeyNames(std::string_view text);  // "Press {P}": names that key, too. Holds until the next call

engine::Slider& AddSlider(SceneObject& parent, float min = 0, float max = 1, std::string name = "Slider");
engine::Toggle& AddToggle(SceneObject& parent, std::string_view words = {}, std::string name = "Toggle");
struct SwitchButton {
    engine::Button& button;
    SceneObject& on;  // to be shown while the state holds
};
SwitchButton AddSwitchButton(SceneObject& parent, std::string_view words);  // looks like a toggle, for a state that is kept elsewhere
engine::Dropdown& AddDropdown(SceneObject& parent, const std::vector<std::string>& options, std::string name = "Dropdown");

// On a phone, raises the type of all texts below to the 2 mm that can be read while driving.
void KeepLegible(SceneObject& panel);

// "Row_<label>" with the children "Label" and "Value"; gives the latter, a row for the controls.
SceneObject& Field(SceneObject& parent, std::string_view label);
engine::Text& ValueLabel(SceneObject& field, std::string_view words = {}, float width = 96);  // beside a slider

}
