/*
 * Builds the hub and gives it three panels, which start switched off: the menu with cards and
 * preview, the way home over a running scene, and a loading curtain above both. The builders store
 * buttons, labels and images in the hub's fields, and later steps read them there, so the preview
 * has to exist before Quit is linked to Play. A card's index in the hub's lists must match its
 * index in Cards(). From then on MenuFitter adapts layout and texts frame by frame, while CardKeys
 * and WayToQuit steer the selection.
 */
#include "content/panels/MainMenu.h"

#include <cassert>

#include "challenges/hub/WendmoorDemoHub.h"
#include "content/cards/CardPictures.h"
#include "content/panels/DrivingCanvas.h"
#include "content/panels/PanelKit.h"
#include "content/scenes/Cards.h"
#include "engine/core/Application.h"
#include "engine/core/Screen.h"
#include "engine/input/Input.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/CanvasInput.h"
#include "engine/ui/Grid.h"
#include "ui/ZELK_UI_ButtonTransition.h"

using namespace engine;
using namespace content;
using namespace content::kit;
using Hub = QuorvanGames::Wendmoor::WendmoorDemoHub;

namespace {

constexpr Vector2 kCard{192, 156}, kPreview{448, 680};
constexpr float kAspect = 16.0f / 9;
constexpr int kMenuOrder = kDrivingCanvasOrder + 1, kCurtainOrder = 1000;
constexpr Color kNight{0.035f, 0.04f, 0.055f, 1};

constexpr Advice kDriving{
    .keys =
        "Drive with {W} {A} {S} {D} or the arrows  ·  Space: handbrake  ·  {C}: camera  ·  Drag to look around\n"
        "{P}: replay  ·  Backspace: retry, in challenges  ·  Esc: settings, all the other keys, and home",
    .gamepad =
        "Drive with the triggers and the left stick  ·  A: handbrake  ·  Y: camera  ·  Right stick: look around\n"
        "X: replay  ·  Select: retry, in challenges  ·  Start: settings, all the other buttons, and home",
    .touch = "Steer on the left, pedals on the right  ·  Drag to look around\nThe house in the corner leads back here"};

// The preview stands beside the cards, on an upright screen below fewer columns of them.
struct Arrangement {
    int columns;
    Vector2 board, room;  // the menu, and the least screen around it
    Vector2 preview;      // its place
};
// Beside the preview the wide board keeps 1480 - 448 = 1032 units for the cards; above it the
// upright one keeps 1570 - 680 = 890. Arrange tells the two apart by address, so they must stay
// objects with a lasting place.
constexpr Arrangement kWide{5, {1480, 680}, {1570, 720}, kit::kRight}, kUpright{4, {804, 1570}, {844, 1660}, kBottom};

// Fits the menu to the screen, to the device at hand and to the chosen card.
class MenuFitter : public Component {
public:
    Ref<Hub> hub;
    Ref<Canvas> canvas;
    Ref<Element> board, cards, preview;
    Ref<Text> driving;
    Ref<Image> backdrop;

    // Polls instead of waiting for events, so a resized window, a change of device or another
    // chosen card shows without anyone having to report it.
    void OnLateFrame() override {
        const Vector2 screen{Screen::width, Screen::height};
        // Goes by the shape of the screen alone and not by kit::Upright(), so a tall desktop
        // window gets the upright menu too. A square one counts as wide.
        Arrange(screen.x < screen.y ? kUpright : kWide);
        // Compares the aspect ratios without dividing, and needs the reference that Arrange has
        // just set. A 1920 x 1080 screen and a room of 1570 x 720 give 1382400 against 1695600, so
        // match is 0 and the width decides: the scale is 1920 / 1570 = 1.22, which leaves 883
        // units of height where 720 are needed.
        canvas->match = screen.x * canvas->reference.y > screen.y * canvas->reference.x ? 1 : 0;
        backdrop->texture = hub->previewImage->texture;
        TellControls();
    }

private:
    void Arrange(const Arrangement& arrangement) {
        // Stores the new arrangement and compares the old one in one step. The rest runs on the
        // first call, when the old one is null, and after that only on a change.
        if (std::exchange(arranged, &arrangement) == &arrangement) return;
        canvas->reference = {arrangement.room.x, arrangement.room.y};
        board->sizeDelta = arrangement.board;
        Pin(preview->Host(), arrangement.preview, kPreview, {});
        // Grid and hub must agree on the columns before ConfigureMenuNavigation runs below.
        cards->Host().FindBelow<Grid>()->columns = hub->cardsPerRow = arrangement.columns;
        // The last column has no gap after it: four columns take 4 * 192 = 768 units and three
        // gaps.
        cards->sizeDelta.x = static_cast<float>(arrangement.columns) * (kCard.x + kGap) - kGap;
        hub->ConfigureMenuNavigation();
    }
    void TellControls() {
        driving->Set(kDriving.ForDeviceAtHand());
        // Relies on AddCardButton having appended the modules in the order of Cards(). A module
        // inserted elsewhere would shift the texts to the wrong cards.
        for (std::size_t i = 0; i < hub->modules.size(); ++i) hub->modules[i].Controls = Cards()[i].controls.ForDeviceAtHand();
        hub->previewControls->Set(hub->modules[hub->SelectedIndex()].Controls);
    }

    const Arrangement* arranged = nullptr;
};

// With keys and gamepad the preview follows the selection, and confirming a card moves on to Play.
class CardKeys : public Component {
public:
    Ref<Hub> hub;
    int index = 0;

    void OnSelect() override {
        // Skips the card that is already chosen, so coming back to it from Play does not choose it
        // again.
        if (hub->SelectedIndex() != index) hub->SelectModule(index);
    }
    void OnPointerClick(PointerEvent& event) override {
        // A click with the pointer chooses nothing here; only a confirmation by key or gamepad
        // moves the selection to Play.
        if (event.byKey) CanvasInput::Current()->Select(&hub->playButton->Host());
    }
};

// Keys and gamepad find Quit to the left of Play. Who holds that direction to run through the cards ends on Play.
class WayToQuit : public Component {
public:
    Ref<Button> quit;

    void OnFrame() override {
        const bool running =
            Input::Held("<Keyboard>/leftArrow") || Input::Held("<Gamepad>/dpad/left") || Input::Held("<Gamepad>/leftStick/left");
        // Without a left neighbour the selection stays on Play for as long as the direction is
        // held. Letting go puts Quit back, which is why the link is written anew each frame.
        Host().Get<Button>()->left = running ? nullptr : quit.get();
    }
};

void AddCardButton(Hub& hub, SceneObject& grid, const MenuCard& card) {
    // The picture is 192 - 4 * 3 = 180 units wide and 180 / (16 / 9) = 101.25 high. With 6 units
    // above it and 3 at the lower edge of the card, 45.75 of the 156 remain for the title.
    constexpr float kOutline = 3, kPictureHeight = (kCard.x - 4 * kOutline) / kAspect;
    // "Scenes/Harbour" would give "Harbour". Without a slash rfind returns npos, adding 1 wraps to
    // 0, and the whole string stays.
    const std::string name = card.scene.substr(card.scene.rfind('/') + 1);
    const auto picture = CardPicture(name);

    Button& button = AddButton(grid, "", {.name = card.title});
    SceneObject& object = button.Host();
    button.target = object.Get<Image>();
    // The button's own image, its target, stays visible for 3 units around this face and so forms
    // the frame. The radius is smaller by the same 3 units to keep both curves parallel.
    Inset(Plate(object, "Face", kSheet, kRadius - kOutline), {kOutline, kOutline, kOutline, kOutline});
    Image& thumbnail = Picture(object, "Picture", picture, picture ? Color{1} : kRaised);
    thumbnail.region = Hub::PreviewCrop(picture.get());
    Pin(thumbnail.Host(), kTop, {kPictureHeight * kAspect, kPictureHeight}, {0, 2 * kOutline});
    Inset(Label(object, card.title, kStrong.Centred(), "Title").Host(), {0, kPictureHeight + 2 * kOutline, 0, kOutline});

    auto& keys = object.Add<CardKeys>();
    keys.hub = &hub;
    // Takes the size before the push below, which is the index this card is about to get. Both
    // lists have to grow together, or buttons and modules no longer match.
    keys.index = static_cast<int>(hub.modules.size());
    hub.moduleButtons.push_back(&button);
    hub.modules.push_back({name, card.title, card.goal, std::string(card.controls.ForDeviceAtHand()), card.scene, picture});
}

// From the top of the parent, as large as its room allows.
Text& AddParagraph(SceneObject& parent, std::string name, Type type, float top, float height) {
    Text& text = Label(parent, "", type, std::move(name));
    text.style.align.y = 0;
    // Long words shrink from the size of the type down to that of kSmall, so the type passed in
    // should not be smaller than kSmall.
    text.style.autoSize = true;
    text.style.minSize = kSmall.size;
    text.style.maxSize = type.size;
    Element::On(text.Host()).Place(kPadding, top, kPreview.x - 2 * kPadding, height);
    return text;
}

SceneObject& AddPreview(Hub& hub, SceneObject& board) {
    // The picture begins half a padding down, so the words begin half a padding below its lower
    // edge. Counted from there, the title takes 0 to 44, the goal 48 to 198 and the controls 204
    // to 316.
    constexpr float kWidth = kPreview.x - kPadding, kWords = kWidth / kAspect + kPadding;
    SceneObject& preview = Plate(board, "Preview", kSheet, 1.5f * kRadius);
    hub.previewImage = &Picture(preview, "Picture", nullptr);
    Pin(hub.previewImage->Host(), kTop, {kWidth, kWidth / kAspect}, {0, kPadding / 2});
    hub.previewTitle = &AddParagraph(preview, "Name", kTitle.Sized(32), kWords, 44);
    hub.previewDescription = &AddParagraph(preview, "Goal", kBody, kWords + 48, 150);
    hub.previewControls = &AddParagraph(preview, "Controls", kSmall.Sized(20), kWords + 204, 112);
    hub.playButton = &AddButton(preview, "Play", {.look = Look::Primary, .sign = Sign::Play});
    Pin(hub.playButton->Host(), kBottom, {kPreview.x - 2 * kPadding, Screen::mobile ? 80 : kControl}, {0, kPadding});
    return preview;
}

void AddHeader(Hub& hub, SceneObject& cards) {
    SceneObject& header = Row(cards, "Header");
    Fix(header, {-1, kControl});
    Label(header, "Wendmoor", kTitle.Sized(56).In(kInk), "Name").style.wrap = false;
    hub.statusLabel = &Label(header, "", kStrong.In(kBad).Right(), "Status");
    // The status takes the width the name leaves over and so pushes Quit, which joins the row
    // later, to the right end.
    Grow(hub.statusLabel->Host());
}

// Reads hub.playButton, so AddPreview must have run before.
void AddQuit(const Hub& hub, SceneObject& header) {
    Button& quit = AddButton(header, "Quit", {.sign = Sign::Power, .keys = {.key = "q"}});
    quit.clicked.Add(quit, [] { Application::Quit(); });
    Fix(quit.Host(), {kCard.x, -1});
    hub.playButton->Host().Add<WayToQuit>().quit = &quit;
}

SceneObject& AddCards(Hub& hub, SceneObject& board) {
    SceneObject& cards = Column(board, "Choice", kMargin);
    AddHeader(hub, cards);
    SceneObject& grid = Cells(cards, "Cards", hub.cardsPerRow, kCard);
    // Three rows of five make 15 cards; the upright board shows as many in four rows of four.
    assert(std::ssize(Cards()) <= 3 * kWide.columns);  // one more would push the lines below them off the board
    for (const MenuCard& card : Cards()) AddCardButton(hub, grid, card);
    return cards;
}

void AddMenuPanel(Hub& hub) {
    SceneObject& panel = AddCanvas(hub.Host(), "Menu", kMenuOrder);
    hub.menuPanel = &panel;
    panel.SetActive(false);
    panel.Add<Menu>();
    panel.Get<ZELK_UI_ButtonTransition>()->SetEnabled(false);  // the hub paints the cards
    auto& fitter = panel.Add<MenuFitter>();
    fitter.hub = &hub;
    fitter.canvas = panel.Get<Canvas>();
    // Night and backdrop hang on the panel itself and reach the edges of the screen, while the
    // board goes into the safe area. The backdrop repeats the chosen card's picture at 22 percent
    // opacity.
    Picture(panel, "Night", nullptr, kNight);
    fitter.backdrop = &Picture(panel, "Backdrop", nullptr, {0.5f, 0.55f, 0.65f, 0.22f});

    fitter.board = &Pin(Group(SafeArea(panel), "Board"), kMiddle, kWide.board);
    // No size is given here: Pin lets the height follow the contents, and MenuFitter sets the
    // width once it knows the number of columns.
    fitter.cards = &Pin(AddCards(hub, fitter.board->Host()), kUpperLeft, {}, {});
    fitter.driving = &Label(fitter.cards->Host(), "", kSmall.Sized(20), "Driving");
    fitter.preview = AddPreview(hub, fitter.board->Host()).Get<Element>();
    if (!Screen::mobile) AddQuit(hub, *fitter.cards->Host().FindChild("Header"));  // a phone has its own way out of a program
}

// A thumb touches the house by accident, too, and would end the run.
void AskBeforeHome(Hub& hub, SceneObject& canvas, Button& house) {
    const auto [question, card] = Dialog(canvas, "Question", "Back to the menu?", 520);
    SceneObject& answers = Row(card, "Answers");
    // The hub's home button is Leave and not the house, so a run ends with the answer and not with
    // the first touch. Leave closes the question as well, or it would still stand open in the next
    // scene.
    hub.homeButton = &AddButton(answers, "Leave", {.look = Look::Primary, .sign = Sign::Home});
    hub.homeButton->clicked.Wire(question, &SceneObject::SetActive, false);
    AddButton(answers, "Drive on", {.keys = kBack}).clicked.Wire(question, &SceneObject::SetActive, false);
    house.clicked.Wire(question, &SceneObject::SetActive, true);
}

void AddGamePanel(Hub& hub) {
    SceneObject& panel = AddCanvas(hub.Host(), "Game", kMenuOrder);
    hub.gamePanel = &panel;
    panel.SetActive(false);
    SceneObject& screen = WhileDriving(panel);
    SceneObject& corner = HomeCorner(screen);
    Button& house = AddButton(corner, "", {.look = Look::Glass, .sign = Sign::Home});
    Pin(house.Host(), kUpperLeft, Vector2{ThumbSize()});
    if (Screen::mobile) AskBeforeHome(hub, panel, house);
    else hub.homeButton = &house;
    SceneObject& plate = Plate(corner, "Title");
    // The offset adds ThumbSize() + kGap and the width takes the same off, so the plate ends at
    // kMargin + CornerWidth() on phone and desktop alike.
    Pin(plate, kUpperLeft, {CornerWidth() - ThumbSize() - kGap, ThumbSize()}, {kMargin + ThumbSize() + kGap, kMargin});
    hub.gameTitle = &Label(plate, "WENDMOOR", kHeading.Centred());
    hub.gameStatusLabel = &Label(screen, "", kStrong.In(kBad).Centred(), "Status");
    Pin(hub.gameStatusLabel->Host(), kMiddle, {800, kControl});
}

void AddCurtain(Hub& hub) {
    SceneObject& curtain = AddCanvas(hub.Host(), "Loading", kCurtainOrder);
    hub.loadingPanel = &curtain;
    curtain.SetActive(false);
    // Picture turns this off. Here it has to be on, so that the pointer does not reach the panels
    // under the curtain.
    Picture(curtain, "Night", nullptr, kNight).catchesPointer = true;
    hub.loadingLabel = &Label(curtain, "", kHeading.Centred());
}

}

float content::CornerWidth() { return Screen::mobile ? 400 : 440; }
float content::BelowHome() { return kMargin + ThumbSize() + kGap; }

// The hub comes first, because the builders hang their canvases below its object and write into
// its fields. The caller gets it with the three panels still inactive.
Hub& content::AddMainMenu(SceneObject& scene) {
    auto& hub = scene.AddChild("Demo Hub").Add<Hub>();
    AddMenuPanel(hub);
    AddGamePanel(hub);
    AddCurtain(hub);
    return hub;
}
