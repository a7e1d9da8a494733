// What is on the screen while driving, besides the instruments.
#include "content/panels/Drawing.h"
#include "content/panels/DrivingCanvas.h"
#include "content/panels/DrivingPanels.h"
#include "content/panels/MainMenu.h"
#include "content/panels/PanelKit.h"
#include "content/panels/TouchControls.h"
#include "engine/core/Screen.h"
#include "engine/ui/FadeGroup.h"
#include "engine/ui/Grid.h"
#include "featurelab/ZELK_UI_FeatureSettings.h"
#include "replay/ZELK_ReplayDirector.h"
#include "ui/ZELK_UI_PageFader.h"
#include "ui/ZELK_UI_PhotoMode.h"
#include "ui/hud/ZELK_SportyDamageUI.h"
#include "ui/hud/ZELK_UI_DashboardButton.h"
#include "ui/hud/ZELK_UI_DashboardSlider.h"
#include "ui/hud/ZELK_UI_DriverCamera.h"
#include "ui/hud/ZELK_UI_Informer.h"
#include "ui/hud/ZELK_UI_ModernDashboard.h"
#include "vehicle/base/ZELK_Events.h"

using namespace engine;
using namespace content;
using namespace content::kit;
using Action = ZELK_UI_DashboardButton::ButtonType;

namespace {

// 350 + 192 = 542: the selector and the damage plate start at this height, and the badges one
// control and a gap higher.
constexpr float kAboveWinch = kAbovePedals + 192;  // units, on an upright phone

// The click is not wired here: buttonType tells ZELK_UI_DashboardButton what to do. The object is
// returned, so that callers can order or hide it.
SceneObject& AddAction(SceneObject& parent, std::string name, Sign sign, Action action, Keys keys = {}) {
    SceneObject& button = AddButton(parent, "", {.look = Look::Glass, .sign = sign, .keys = keys, .name = std::move(name)}).Host();
    button.Add<ZELK_UI_DashboardButton>().buttonType = action;
    return button;
}

SceneObject& AddSelector(SceneObject& hud) {
    constexpr std::string_view kGears[] = {"D", "N", "R", "P"};
    SceneObject& plate = Pin(Plate(hud, "Selector"), kBottom, {4 * kControl, kControl}).Host();
    PinUpright(plate, kLowerRight, {kMargin, kAboveWinch});
    plate.Get<Image>()->catchesPointer = true;
    // Half a control off each end leaves a track of 3 * kControl for the steps 0 to 3. The handle
    // thus stops at 0.5, 1.5, 2.5 and 3.5 controls from the left, the middles of the four letters.
    SceneObject& track = Inset(Group(plate, "Track"), {kControl / 2, 0, kControl / 2, 0}).Host();
    auto& slider = plate.Add<Slider>();
    slider.navigation = Control::Navigation::None;
    slider.wholeNumbers = true;
    slider.handle = &Pin(Plate(track, "Handle", {Vector3(kAccent), 0.8f}), kMiddle, Vector2{kControl - 10});
    slider.SetRange(0, 3);
    SceneObject& letters = Row(plate, "Gears", 0);
    for (const std::string_view gear : kGears) Grow(Label(letters, gear, kHeading.Centred()).Host());
    plate.Add<ZELK_UI_DashboardSlider>();
    return plate;
}

SceneObject& AddBadge(SceneObject& parent, std::string_view words, Sign sign, Color color) {
    SceneObject& badge = Pin(Plate(parent, std::string(words)), kBottom, {190, 40}, {0, kMargin + kControl + kGap}).Host();
    PinUpright(badge, kBottom, {0, kAboveWinch + kControl + kGap});
    Pin(Icon(badge, sign, 18, color).Host(), kLeft, Vector2{18}, {16, 0});
    Inset(Label(badge, words, kCaption.In(kInk).Centred()).Host(), {34, 0, 0, 0});
    badge.SetActive(false);
    return badge;
}

// A car from above, with its nose up
struct CarArt {
    std::shared_ptr<Texture> outline, front, rear, left, right;
};

CarArt DrawCar() {
    using namespace drawing;
    constexpr int kPixels = 160;
    // Half the width shrinks from 0.42 in the middle to about 0.37 at nose and tail.
    const auto body = [](Vector2 place) { return Box(place, {0.42f - 0.06f * place.y * place.y, 0.95f}, 0.24f); };
    const auto cabin = [](Vector2 place) { return Box(place + Vector2(0, 0.08f), {0.22f, 0.42f}, 0.12f); };
    // way points from the cabin to the side of the zone. at is scaled so that the cabin reaches
    // from -1 to 1 both ways, and beside is negative in the quarter around way. For the front,
    // (0.5, 1.5) gives 0.5 - 1.5 = -1, inside; for the right side the same place gives 1.5 - 0.5 =
    // 1, outside.
    const auto zone = [&](Vector2 way) {
        return DrawShape(kPixels, [&](Vector2 place) {
            const Vector2 at = (place + Vector2(0, 0.08f)) / Vector2(0.22f, 0.42f);
            const float beside = std::abs(glm::dot(at, Vector2(way.y, way.x))) - glm::dot(at, way);
            // The greatest of three keeps what they share: the body less a rim of 0.04, all but
            // the cabin with its rim, and the quarter. The factor 0.2 brings the scaled value back
            // to about the size of places, and 0.015 leaves a gap between zones.
            return std::max({body(place) + 0.04f, 0.04f - cabin(place), 0.2f * beside + 0.015f});
        });
    };
    // The absolute distance is 0 on an edge, so less 0.014 it leaves a line along it, and the
    // lesser of two draws body and cabin together.
    return {DrawShape(kPixels, [&](Vector2 place) { return std::min(std::abs(body(place)), std::abs(cabin(place))) - 0.014f; }),
            zone({0, 1}), zone({0, -1}), zone({-1, 0}), zone({1, 0})};
}

// A sign and a bar that only shows
Slider& AddGauge(SceneObject& parent, std::string name, Sign sign, Color color, float y) {
    SceneObject& line = Pin(Group(parent, std::move(name)), kBottom, {112, 22}, {0, y}).Host();
    Pin(Icon(line, sign, 22, color).Host(), kLeft, Vector2{22}, {});
    Image& fill = Bar(line, "Bar", color, 6);
    Inset(*line.FindChild("Bar"), {28, 0, 0, 0});
    auto& slider = line.Add<Slider>();
    slider.SetEnabled(false);
    slider.fill = &Element::On(fill.Host());
    return slider;
}

}

// A phone has its instruments in the corner, so its buttons stand beside them.
void content::AddHudButtons(ZELK_UI_ModernDashboard& dashboard, SceneObject& hud) {
    const bool phone = Screen::mobile;
    // Four buttons with three gaps: the width of the row, and the height of the column.
    const float size = ThumbSize(), apart = phone ? 16 : kGap, length = 4 * size + 3 * apart;
    SceneObject& buttons = Cells(hud, "Buttons", phone ? 1 : 4, Vector2{size}, apart);
    Pin(buttons, kUpperRight, {length, size});
    if (phone)
        OnTurn(buttons, [=](SceneObject& object, bool upright) {
            // The values are copied into the function, as it runs again at later turns, when this
            // call is over.
            object.Get<Grid>()->columns = upright ? 4 : 1;
            if (upright) Pin(object, kUpperRight, {length, size}, {kGap, kBelowAll});
            else Pin(object, kUpperRight, {size, length}, {InstrumentsWidth() + 2 * kGap, kGap});
        });
    AddAction(buttons, "Headlights", Sign::Headlight, Action::Headlights);
    AddAction(buttons, "Camera", Sign::Film, Action::ChangeCamera);
    // The key's event belongs to the recorder of a vehicle that has one.
    AddButton(buttons, "", {.look = Look::Glass, .sign = Sign::Rewind, .name = "Instant Replay"}).clicked.Add(dashboard, [&dashboard] {
        // featureSettings is read at the press, since AddFeaturePage sets it only after this
        // function has run. Without a director there is nothing to play, and a message says how to
        // get it.
        if (ZELK_ReplayDirector::Current()) dashboard.featureSettings->StartReplay();
        else ZELK_Events::Event_OnZELKUIInformer("The replay is off. Settings > Features turns it on.");
    });
    // Options was added last, at index 3, and stays there; on a phone index 0 makes it the first
    // of the column.
    AddAction(buttons, "Options", Sign::Menu, Action::Options, {"escape", "start"}).SetSiblingIndex(phone ? 0 : 3);

    const Vector2 paddle{96, size};
    SceneObject& paddles = Cells(hud, "Paddles", 2, paddle, apart);
    Pin(paddles, phone ? kLowerLeft : kBottom, {2 * paddle.x + apart, size});
    if (phone) PlaceBesideSteering(paddles);
    dashboard.gearDownButton = &AddAction(paddles, "GearDownButton", Sign::Minus, Action::GearDown);
    dashboard.gearUpButton = &AddAction(paddles, "GearUpButton", Sign::Plus, Action::GearUp);
    dashboard.dnrpSelector = &AddSelector(hud);
    for (const Ref<SceneObject>& selector : {dashboard.gearDownButton, dashboard.gearUpButton, dashboard.dnrpSelector})
        selector->SetActive(false);
}

void content::AddDriverPicture(SceneObject& canvas) {
    constexpr float kFrame = 6;
    auto& picture = canvas.Add<ZELK_UI_DriverCamera>();
    SceneObject& panel = Plate(SeenWhileDriving(canvas, "Driver's Picture"), "Driver");
    constexpr float kBanner = 108;  // units that the one of a challenge takes there
    // The frame adds 6 units on each side: 224 by 126 becomes 236 by 138, and the inset below
    // gives the picture back its 16:9.
    if (Screen::mobile) Pin(panel, kUpperLeft, Vector2{224, 126} + 2 * kFrame, {kMargin + CornerWidth() + kGap, BelowHome() + kBanner});
    else Pin(panel, kUpperRight, Vector2{384, 216} + 2 * kFrame, {kMargin, 2 * kMargin + kControl});
    PinUpright(panel, kUpperRight, {kGap, kBelowAll + 2 * (ThumbSize() + kGap) + kBanner});
    picture.panelRoot = &panel;
    picture.previewImage = &Picture(panel, "Picture", nullptr);
    Inset(picture.previewImage->Host(), {kFrame, kFrame, kFrame, kFrame});
}

void content::AddDamageDisplay(SceneObject& canvas) {
    // Drawn at the first call and kept, so that later canvases share the pictures.
    static const CarArt art = DrawCar();
    auto& display = canvas.Add<ZELK_SportyDamageUI>();
    SceneObject& area = SafeArea(canvas, "Damage");
    display.canvasGroup = &area.Add<FadeGroup>();
    const float beside = Screen::mobile ? 430 : kMargin + InstrumentsWidth() + kGap;  // of the pedals, or of the instruments
    SceneObject& plate = Pin(Plate(area, "Plate"), kLowerRight, {140, 222}, {beside, kMargin}).Host();
    PinUpright(plate, kLowerLeft, {kMargin, kAboveWinch});

    SceneObject& car = Pin(Picture(plate, "Car", art.outline, kMuted).Host(), kTop, Vector2{156}, {0, 8}).Host();
    display.normalColor = {1, 1, 1, 0.1f};
    display.frontZoneGlow = &Picture(car, "Front", art.front);
    display.rearZoneGlow = &Picture(car, "Rear", art.rear);
    display.leftZoneGlow = &Picture(car, "Left", art.left);
    display.rightZoneGlow = &Picture(car, "Right", art.right);
    // Upper left, upper right, lower left, lower right: only the place in wheelFlatIcons tells
    // which wheel an icon stands for, so the order must stay.
    for (const Vector2& wheel : {Vector2{-1, 1}, Vector2{1, 1}, Vector2{-1, -1}, Vector2{1, -1}}) {
        display.wheelFlatIcons.push_back(&Icon(car, Sign::Tyre));
        Pin(display.wheelFlatIcons.back()->Host(), kMiddle, Vector2{26}, wheel * Vector2{50, 44}).Host().SetActive(false);
    }

    display.tempSlider = &AddGauge(plate, "Heat", Sign::Heat, kMuted, 32);
    // The image of the slider's own fill, so that length and colour can change on the same bar.
    display.tempGaugeFill = display.tempSlider->fill->Host().Get<Image>();
    display.fireIntensitySlider = &AddGauge(plate, "Fire", Sign::Flame, kBad, 8);
    display.fireWarningBadge = &Pin(Icon(car, Sign::Flame, 30, kBad).Host(), kMiddle, Vector2{28}, {0, -6}).Host();
}

namespace {

// In a menu, a message must not hide the rows.
class OutOfTheWay : public ZELK_UIComponent {
public:
    void OnLateFrame() override {
        const ZELK_UIManager* const canvas = ZELK_UIManager::Instance();
        const float belowTop = Upright() ? kBelowAll + 4 * (ThumbSize() + kGap) : kBelowTop;
        // y points up, so a place below the top is negative. This replaces the 200 that Card was
        // given whenever the line is active.
        Host().Get<Element>()->position.y = canvas && canvas->IsMenuOpen() ? -kGap : -belowTop;
    }

    static constexpr float kBelowTop = 200;
};

}

void content::AddMessages(ZELK_UI_ModernDashboard& dashboard, SceneObject& hud) {
    SceneObject& area = SafeArea(dashboard.Host(), "Messages");
    dashboard.recordingIndicator = &AddBadge(hud, "Recording", Sign::Disc, kBad);
    // In the area of messages and not in the HUD, so that it can show while the HUD is hidden.
    dashboard.replayingIndicator = &AddBadge(area, "Replay", Sign::Play, kAccent);

    dashboard.Host().Get<ZELK_UI_PhotoMode>()->hideWhilePhotoMode.push_back(&area);

    SceneObject& line = Card(area, "Informer", kTop, 560, {0, OutOfTheWay::kBelowTop});
    line.Add<OutOfTheWay>();
    KeepLegible(line);
    line.SetActive(false);
    // On the area and not on the line, which starts inactive and must be switched on from outside.
    auto& informer = area.Add<ZELK_UI_Informer>();
    informer.cGroup = &line.Add<FadeGroup>();
    line.Add<ZELK_UI_PageFader>();
    informer.informerText = &Label(line, "", kStrong.Centred());
}
