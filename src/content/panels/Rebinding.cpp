/*
 * Builds the dialog in which the player assigns keys and gamepad buttons, and the question that is
 * shown while a new one is awaited. RebindList makes a row for each action that has a binding on
 * either device. Each button in it gets its own ZELK_UI_RebindInput, while the question, its
 * prompt, Cancel and the reset behind "Defaults" are shared. The rows are therefore filled last,
 * when all of these exist.
 */
#include "content/panels/DrivingPanels.h"
#include "content/panels/PadIcons.h"
#include "content/panels/PanelKit.h"
#include "engine/core/Screen.h"
#include "engine/input/InputActions.h"
#include "engine/ui/LayoutHints.h"
#include "input/ZELK_InputActions.h"
#include "input/rebinding/ZELK_GamepadIcons.h"
#include "input/rebinding/ZELK_UI_RebindInput.h"
#include "input/rebinding/ZELK_UI_RebindInputReset.h"
#include "ui/ZELK_UI_PageFader.h"
#include "ui/hud/ZELK_UI_ModernDashboard.h"

using namespace engine;
using namespace content::kit;

namespace {

constexpr float kBindingWidth = 250, kIconSize = 38;
// A row can thus shrink to 200 + 2 x 150 + 2 x 12 = 524 units.
constexpr float kLeastName = 200, kLeastBinding = 150;  // on an upright phone

// The first one on a device. That of an axis is its head, which asks for both ends.
const InputBinding* FirstBinding(const InputAction& action, std::string_view device) {
    const InputBinding* head = nullptr;
    for (const InputBinding& binding : action.Bindings()) {
        // Remembers the latest binding that is no Part. For a head followed by the parts
        // "<Keyboard>/a" and "<Keyboard>/d", the first part matches and the head is given; a
        // single binding is its own head.
        if (binding.kind != InputBinding::Kind::Part) head = &binding;
        if (binding.path.starts_with(device)) return head;
    }
    return nullptr;
}

struct RebindList {
    SceneObject& rows;
    ZELK_UI_RebindInputReset& reset;
    SceneObject& question;
    Text& prompt;
    Button& cancel;

    void Add(const InputAction& action) const {
        const InputBinding *key = FirstBinding(action, "<Keyboard>"), *pad = FirstBinding(action, "<Gamepad>");
        if (!key && !pad) return;
        SceneObject& row = Row(rows, action.Name());
        SceneObject& name = Label(row, action.title).Host();
        Grow(name);
        name.Get<LayoutHints>()->min.x = kLeastName;
        AddCell(row, "Key", action, key);
        AddCell(row, "Pad", action, pad);
    }

    static void FixWidth(SceneObject& cell) {
        Fix(cell, {kBindingWidth, -1});
        cell.Get<LayoutHints>()->min.x = kLeastBinding;
    }

    void AddCell(SceneObject& row, std::string name, const InputAction& action, const InputBinding* binding) const {
        // An empty group of the same width keeps the columns in line when an action lacks one
        // device.
        if (!binding) return FixWidth(Group(row, "None"));
        Button& button = AddButton(row, "?", {.name = std::move(name)});
        // Replaces the size that AddButton worked out from the "?", which is no measure for the
        // names to come.
        Fix(button.Host(), {-1, Screen::mobile ? kControl : 48});
        FixWidth(button.Host());
        auto& rebind = button.Host().Add<ZELK_UI_RebindInput>();
        rebind.action = action.Map().Name() + "/" + action.Name();
        rebind.bindingId = binding->id;
        rebind.bindingText = button.Host().FindBelow<Text>(Inactive::Include);
        rebind.bindingText->style = {.autoSize = true, .minSize = 18, .maxSize = 20, .wrap = false, .align = Vector2{0.5f}};
        SceneObject& icon = Picture(button.Host(), "ActionBindingIcon", nullptr).Host();
        Pin(icon, kMiddle, Vector2{kIconSize}, {});
        icon.SetActive(false);
        rebind.rebindOverlay = &question;
        rebind.rebindPrompt = &prompt;
        button.clicked.Wire(rebind, &ZELK_UI_RebindInput::StartInteractiveRebind);
        // Cancel is wired to each cell, so one press also reaches those that are not waiting for
        // input.
        cancel.clicked.Wire(rebind, &ZELK_UI_RebindInput::CancelInteractiveRebind);
        reset.rebindInputs.push_back(&rebind);
    }
};

}

void content::AddRebinding(ZELK_UI_ModernDashboard& dashboard) {
    const DialogParts panel = Dialog(dashboard.Host(), "Bindings", "Keys and gamepad", 920);
    panel.root.Get<Image>()->color.a = 0.85f;  // the settings lie below
    SaveWhenClosed(panel.root);
    dashboard.rebindInputs = &panel.root;
    GivePadPictures(panel.root.Add<ZELK_GamepadIcons>());
    SceneObject& rows = ScrollList(panel.card, "List", Screen::mobile ? 460 : 620);
    SceneObject& buttons = Row(panel.card, "Buttons");
    auto& reset = panel.root.Add<ZELK_UI_RebindInputReset>();
    AddButton(buttons, "Defaults").clicked.Wire(reset, &ZELK_UI_RebindInputReset::OnClick);
    AddButton(buttons, "Back", {.look = Look::Primary, .keys = kBack})
        .clicked.Wire(*panel.root.Get<ZELK_UI_PageFader>(), &ZELK_UI_PageFader::FadeOutAndDisable);

    const DialogParts question = Dialog(dashboard.Host(), "Question", "");
    Text& prompt = Label(question.card, "", kHeading.Centred(), "Prompt");
    // Escape and start cancel here; buttonEast, which is part of kBack, does not.
    const RebindList list{rows, reset, question.root, prompt, AddButton(question.card, "Cancel", {.keys = {"escape", "start"}})};
    const auto asset = ZELK_InputActions::Instance();
    // Without the actions both dialogs still exist, but the list stays empty.
    if (!asset || !asset->inputActions) return;
    for (const auto& map : asset->inputActions->Maps())
        for (const auto& action : map->Actions()) list.Add(*action);
}
