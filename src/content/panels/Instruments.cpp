// The five gauges, the lamps and the bars below them, and the theme that dresses them anew.
#include "content/panels/Drawing.h"
#include "content/panels/DrivingPanels.h"
#include "content/panels/PanelKit.h"
#include "engine/core/Screen.h"
#include "ui/hud/ZELK_UI_ModernDashboard.h"
#include "ui/hud/ZELK_UI_ThemeApplier.h"

using namespace engine;
using namespace content;
using namespace content::kit;
using Dashboard = ZELK_UI_ModernDashboard;

namespace {

constexpr float kLampsHeight = 40, kStatusHeight = 60, kStatusGap = 12, kStripHeight = 156;
constexpr Color kNeedle{1, 0.25f, 0.16f, 1}, kIce{0.35f, 0.8f, 1, 1};

// Pictures

using Texel = Color;
constexpr int kDialPixels = 320;

float Inside(float distance) { return drawing::Coverage(distance, kDialPixels); }
// Lays paint over below, with colours not multiplied by their alpha. Half-clear paint on a full
// ground gives both = 1 and a share of 0.5; on nothing the share is 1, so the paint keeps its own
// colour. Where both is 0 the division is avoided, and the clear texel still carries the colour of
// the paint, so that filtering brings no dark edge.
Texel Over(Texel below, Color paint, float shape) {
    const float alpha = paint.a * Inside(shape), both = alpha + below.a * (1 - alpha);
    return both > 0 ? Texel{Mix(Vector3(below), Vector3(paint), alpha / both), both} : Texel{Vector3(paint), 0};
}

// A place on a dial
struct Polar {
    float radius, degrees;  // clockwise from the top

    // With x before y, atan2 gives 0 at the top and grows to the right, from -180 to 180.
    explicit Polar(Vector2 place) : radius(glm::length(place)), degrees(glm::degrees(std::atan2(place.x, place.y))) {}

    // 0 where the sweep begins, 0.5 at the top, 1 where it ends; beyond the sweep it leaves that
    // range.
    float Share() const { return degrees / Dashboard::arcSweep + 0.5f; }
    float Band(float inner, float outer) const { return std::max(inner - radius, radius - outer); }
    // The band, cut at both ends of the sweep. The angle past an end times the radius is a length,
    // comparable with that of the band; beyond lets the arc run on by so much.
    float Arc(float inner, float outer, float beyond = 0) const {
        return std::max(Band(inner, outer), glm::radians(std::abs(degrees) - Dashboard::arcSweep / 2) * radius - beyond);
    }
    // Segments stand at whole multiples of apart from the top, and half is half their width. With
    // 40, 20 lie on each side of the one at the top, 41 in all; the outermost are centred on the
    // ends of the sweep, so Arc gets half as well, or they would be cut in two. An odd count would
    // put none on the ends.
    float Segments(int count, float inner, float outer, float half) const {
        const float apart = Dashboard::arcSweep / static_cast<float>(count);
        return std::max(Arc(inner, outer, half), glm::radians(std::abs(degrees - apart * std::nearbyint(degrees / apart))) * radius - half);
    }
};

struct DialArt {
    std::shared_ptr<Texture> radialFace, arc, analogFace;
};

DialArt DrawDials(Color accent, Color peak, Color face, bool segmented) {
    const auto arc = [segmented](const Polar& at) { return segmented ? at.Segments(40, 0.84f, 0.95f, 0.034f) : at.Arc(0.87f, 0.95f); };
    const auto draw = [](auto texel) { return drawing::Draw(kDialPixels, [&](Vector2 place) { return texel(Polar(place)); }); };
    // The face ends at radius 1, and the arc changes from accent to peak between the shares 0.55
    // and 0.9.
    return {.radialFace = draw([&](const Polar& at) { return Over(Over({}, face, at.radius - 1), kTrack, arc(at)); }),
            .arc = draw([&](const Polar& at) { return Over({}, Mix(accent, peak, Fraction(0.55f, 0.9f, at.Share())), arc(at)); }),
            .analogFace = draw([&](const Polar& at) {
                // The face brightens from half its colour at the centre to twice at the rim, 0.5 +
                // 1.5 = 2.
                Texel texel = Over({}, {Vector3(face) * (0.5f + 1.5f * at.radius), 0.94f}, at.radius - 1);
                texel = Over(texel, Mix(kMuted, kRaised, std::abs(at.degrees) / 180), at.Band(0.965f, 1));
                return Over(texel, accent, at.Band(0.5f, 0.512f));
            })};
}

// Drawn once. IceTheme names these same textures as the ones to exchange, so the dials must show
// the pictures from here and no copies.
const DialArt& Dials() {
    static const DialArt art = DrawDials(kAccent, kNeedle, kGlass, false);
    return art;
}

// The marks of a dial, five to each number that the vehicle's scale has. The numbers are its neighbours, "Tick_0" and on.
class DialMarks : public Drawable {
protected:
    bool Outdated() const override { return shownDivisions != Divisions(); }

    void OnBuild(Quads& quads) override {
        constexpr int kBetweenNumbers = 5;
        constexpr float kRedFrom = 0.84f;  // share of the scale
        shownDivisions = Divisions();
        // Nine numbers make 8 divisions, 40 steps and 41 marks, as both ends get one. Those past
        // 0.84 are red: 34 / 40 = 0.85 is the first.
        const int count = kBetweenNumbers * shownDivisions;
        const float radius = Host().Get<Element>()->Size().x / 2;
        for (int i = 0; i <= count; ++i) {
            const bool atNumber = i % kBetweenNumbers == 0;
            const float share = static_cast<float>(i) / static_cast<float>(count);
            const float angle = glm::radians((share - 0.5f) * Dashboard::arcSweep);
            const Vector2 out = radius * Vector2{std::sin(angle), std::cos(angle)};
            const Vector2 from = (atNumber ? 0.85f : 0.88f) * out, to = 0.93f * out;
            // out turned by a right angle and as long as the radius, so the mark's half width is a
            // share of the radius too.
            const Vector2 side = (atNumber ? 0.011f : 0.006f) * Vector2{out.y, -out.x};
            quads.Add(from - side, from + side, to + side, to - side, share > kRedFrom ? kNeedle : color);
        }
    }

private:
    // Hidden labels do not count. The lower bound of 1 keeps the share in OnBuild from a division
    // by zero when there is one number or none.
    int Divisions() const {
        const auto isNumber = [](const SceneObject* object) { return object->Active() && object->name.starts_with("Tick_"); };
        return std::max(static_cast<int>(std::ranges::count_if(Host().Parent()->Children(), isNumber)) - 1, 1);
    }

    // Divisions never gives 0, so the marks are outdated until they are first built.
    int shownDivisions = 0;
};

// Gauges

Element& Centre(SceneObject& object, Vector2 size, Vector2 offset = {}) { return Pin(object, kMiddle, size, offset); }

Text& Number(SceneObject& parent, std::string name, std::string_view words, Type type) {
    Text& text = Label(parent, words, type, std::move(name));
    text.style.wrap = false;
    return text;
}

Text& CentredNumber(SceneObject& parent, std::string name, std::string_view words, Type type, float y) {
    Text& text = Number(parent, std::move(name), words, type.Centred());
    Centre(text.Host(), {5 * type.size, 1.2f * type.size}, {0, y});
    return text;
}

// The first label of its scale, and a needle between two shares of the radius that points up.
Element& AddScaleAndNeedle(SceneObject& style, float radius, Vector2 reach, Color color) {
    const float circle = 0.69f * radius;
    Centre(Number(style, "Tick_0", "0", kStrong.Sized(Screen::mobile ? 18 : 20).Centred()).Host(), {48, 26}, {0, circle});
    Element& pivot = Centre(Group(style, "Needle"), {});
    // The pivot has no size and lies at the centre, so turning it swings the blade round the dial.
    // With radius 150 and reach 0.8 to 0.99 the blade starts 120 units out and is 28.5 long.
    Pin(Plate(pivot.Host(), "Blade", color, 3), kBottom, {5, (reach.y - reach.x) * radius}, {0, reach.x * radius});
    return pivot;
}

// The four styles lie on top of each other in one cluster, and the dashboard gets their roots to
// choose by. Speed, unit and gear are added after them, so they lie above whichever shows and need
// to exist only once.
void AddCluster(Dashboard& dashboard, SceneObject& cluster, float size) {
    SceneObject& radial = Picture(cluster, "Radial", Dials().radialFace).Host();
    dashboard.rpmFill = &Picture(radial, "Arc", Dials().arc);
    dashboard.rpmFill->fill = Image::Fill::Radial;
    dashboard.needlePivot = &AddScaleAndNeedle(radial, size / 2, {0.8f, 0.99f}, kInk);

    SceneObject& analog = Picture(cluster, "Analog", Dials().analogFace).Host();
    DialMarks& marks = Group(analog, "Marks").Add<DialMarks>();
    marks.catchesPointer = false;
    marks.color = kInk;
    dashboard.analogNeedlePivot = &AddScaleAndNeedle(analog, size / 2, {0.5f, 0.94f}, kNeedle);

    SceneObject& digital = Plate(cluster, "Digital");
    Pin(digital, kBottom, {InstrumentsWidth(), 0.84f * size}, {});
    dashboard.digitalRpmFill = &Bar(digital, "Engine Speed", kAccent, 18);
    Pin(*digital.FindChild("Engine Speed"), kTop, {InstrumentsWidth() - 2 * kPadding, 18}, {0, 18});
    dashboard.digitalRpmText = &Number(digital, "RPM", "0", kStrong.Right());
    Pin(dashboard.digitalRpmText->Host(), kUpperRight, {80, 26}, {kPadding, 42});
    Pin(Number(digital, "Unit", "rpm", kCaption.Right()).Host(), kUpperRight, {80, 24}, {kPadding, 66});

    SceneObject& minimal = Plate(cluster, "Minimal");
    Pin(minimal, kBottom, {0.6f * size, 0.72f * size}, {});
    dashboard.gaugeStyleRoots = {&radial, &analog, &digital, &minimal};

    dashboard.speedText = &CentredNumber(cluster, "Speed", "0", kFigure.Sized(0.225f * size), 0.03f * size);
    // In the regular weight, whose glyphs are thus drawn at the start and not when the first menu opens.
    dashboard.speedUnitText = &CentredNumber(cluster, "Speed Unit", "KM/H", kSmall, -0.135f * size);
    dashboard.gearText = &CentredNumber(cluster, "Gear", "N", kFigure.Sized(0.14f * size).In(kAccent), -0.36f * size);
}

// AddLamps and AddStrip pair these by index with their lists, so the order must be the same in all
// three.
constexpr std::string_view kAids[] = {"ABS", "ESP", "TCS"};

// Left, the three aids, headlights, right
void AddLamps(Dashboard& dashboard, SceneObject& strip) {
    SceneObject& row = Inset(Row(strip, "Lamps", 6), {kGap, 0, kGap, 0}).Host();
    dashboard.leftIndicatorImage = &Icon(row, Sign::TurnLeft, 24);
    Dashboard::Graphics* const lists[] = {&dashboard.absIndicator, &dashboard.espIndicator, &dashboard.tcsIndicator};
    for (int i = 0; i < 3; ++i) {
        Text& label = Number(row, std::string(kAids[i]), kAids[i], kStrong.Sized(18).Centred());
        Grow(label.Host());
        *lists[i] = {&label};
    }
    dashboard.headlightImage = &Icon(row, Sign::Headlight, 26);
    dashboard.rightIndicatorImage = &Icon(row, Sign::TurnRight, 24);
    KeepLegible(row);
    dashboard.iconOnColor = kGood;
    dashboard.indicatorIdleColor = dashboard.iconOffColor;
}

void AddStrip(Dashboard& dashboard, SceneObject& strip) {
    const float width = InstrumentsWidth() - 2 * kPadding;
    dashboard.telemetrySpeedText = &Number(strip, "Speed", "0", kFigure.Right());
    Pin(dashboard.telemetrySpeedText->Host(), kUpperLeft, {112, 66}, {kGap, 4});
    dashboard.telemetrySpeedUnitText = &Number(strip, "Speed Unit", "KM/H", kCaption);
    Pin(dashboard.telemetrySpeedUnitText->Host(), kUpperLeft, {60, 24}, {132, 38});
    dashboard.telemetryGearText = &Number(strip, "Gear", "N", kFigure.Sized(40).In(kAccent).Right());
    Pin(dashboard.telemetryGearText->Host(), kUpperRight, {84, 48}, {kPadding, 18});

    dashboard.telemetryRpmFill = &Bar(strip, "Engine Speed", kAccent, 12);
    Pin(*strip.FindChild("Engine Speed"), kTop, {width, 12}, {0, 74});
    SceneObject& scale = Pin(Group(strip, "Scale"), kTop, {width - 8, 24}, {0, 89}).Host();
    dashboard.telemetryTicks = {&Centre(Number(scale, "Tick_0", "0", kSmall.Centred()).Host(), {44, 24})};

    SceneObject& aids = Pin(Row(strip, "Aids", 6), kBottom, {width, 28}, {0, 9}).Host();
    Dashboard::Graphics* const lists[] = {&dashboard.telemetryAbsIndicator, &dashboard.telemetryEspIndicator,
                                          &dashboard.telemetryTcsIndicator};
    for (int i = 0; i < 3; ++i) {
        SceneObject& cell = Group(aids, std::string(kAids[i]));
        Grow(cell);
        Text& label = Number(cell, "Label", kAids[i], kStrong.Sized(18).Centred());
        Inset(label.Host(), {20, 0, 0, 0});
        *lists[i] = {&label};
        // Disc and ring share one place beside the words and join the label in its list, so each
        // aid has three graphics here but one in AddLamps.
        for (const Sign sign : {Sign::Disc, Sign::Ring}) {
            lists[i]->push_back(&Icon(cell, sign));
            Centre(lists[i]->back()->Host(), Vector2{14}, {-22, 0});
        }
    }
}

void AddStatus(Dashboard& dashboard, SceneObject& plate) {
    SceneObject& row = Inset(Row(plate, "Bars"), {14, 8, 14, 12}).Host();
    const auto add = [&](std::string name, Sign sign, Color color, Ref<Image>& fill) -> Text& {
        SceneObject& cell = Group(row, std::move(name));
        Grow(cell);
        Pin(Icon(cell, sign, 22, kMuted).Host(), kUpperLeft, Vector2{22}, {0, 2});
        fill = &Bar(cell, "Bar", color, 6);
        Inset(*cell.FindChild("Bar"), {0, 34, 0, 0});
        Text& text = Number(cell, "Value", "", kStrong.Sized(18));
        Inset(text.Host(), {26, 0, 0, 14});
        return text;
    };
    dashboard.fuelPercentText = &add("Fuel", Sign::Fuel, kGood, dashboard.fuelFill);
    dashboard.damagePercentText = &add("Damage", Sign::Wrench, kBad, dashboard.damageFill);
    // No reference is kept to this text, so it stays "NOS"; the two above are empty until the
    // dashboard writes them.
    add("Nitrous", Sign::Bolt, kCool, dashboard.nosFill).Set("NOS");
}

}

float content::InstrumentsWidth() { return Screen::mobile ? 290 : 320; }

// The status goes 12 units below the height of the part above it. With pivots at their tops, that is where that part ends.
void content::AddInstruments(Dashboard& dashboard, SceneObject& hud) {
    const bool phone = Screen::mobile;
    const float width = InstrumentsWidth(), dial = phone ? 216 : 300, below = kStatusGap + kStatusHeight;
    const float height = dial + kGap / 2 + kLampsHeight + below;
    SceneObject& corner =
        Pin(Group(hud, "Instruments"), phone ? kUpperRight : kLowerRight, {width, height}, Vector2{phone ? kGap : kMargin}).Host();

    dashboard.legacyClusterRoot = &Group(corner, "Cluster");
    AddCluster(dashboard, Pin(Group(*dashboard.legacyClusterRoot, "Dial"), kTop, Vector2{dial}, {}).Host(), dial);
    dashboard.legacyUtilityPanel = &Pin(Plate(*dashboard.legacyClusterRoot, "Utility"), kTop, {width, kLampsHeight}, {0, dial + kGap / 2});
    AddLamps(dashboard, dashboard.legacyUtilityPanel->Host());

    // Off the phone the strip ends at height - below, where the lamps end too, so the status keeps
    // its place in either layout. On a phone it starts at the top.
    dashboard.telemetryRoot =
        &Pin(Plate(corner, "Compact"), kTop, {width, kStripHeight}, {0, phone ? 0 : height - below - kStripHeight}).Host();
    AddStrip(dashboard, *dashboard.telemetryRoot);

    dashboard.vehicleStatusPanel = &Pin(Plate(corner, "Status"), kTop, {width, kStatusHeight});
    AddStatus(dashboard, dashboard.vehicleStatusPanel->Host());
}

namespace {

// A theme exchanges pictures. What is only coloured follows it here.
class Accent : public Component {
public:
    Ref<ZELK_UI_ThemeApplier> themes;

    void OnLateFrame() override {
        // Theme 1 is Ice, as in the dropdown. The exchange stores the new accent and hands back
        // the last, so the work below is done only in a frame in which it changed.
        const Vector3 accent(themes->activeTheme == 1 ? kIce : kAccent), before = std::exchange(shown, accent);
        if (accent == before) return;
        const auto recolor = [&](Drawable& part) {
            // Exact equality picks the parts: one with a tint even slightly different keeps it.
            // The alpha is kept, so clear parts stay clear.
            if (Vector3(part.color) == before) part.color = {accent, part.color.a};
        };
        // Inactive parts are included, or the styles that are hidden now would keep the old accent
        // and show it when they are chosen.
        Host().Each<Drawable>(recolor, Inactive::Include);
    }

private:
    Vector3 shown{kAccent};
};

// Cut corners, and dials in cold blue with an arc of segments.
std::shared_ptr<const ZELK_UI_Theme> IceTheme() {
    static const auto theme = [] {
        const DialArt ice = DrawDials(kIce, kInk, {0.02f, 0.07f, 0.14f, 0.85f}, true);
        // |x| + |y| grows by 1.414 per unit straight across the slanted edge, so 0.707 makes a
        // distance of it, as Coverage needs for a soft edge of one pixel.
        const auto bevel = drawing::DrawShape(64, [](Vector2 place) { return (std::abs(place.x) + std::abs(place.y) - 1.02f) * 0.707f; });
        return std::make_shared<const ZELK_UI_Theme>(ZELK_UI_Theme{"Ice",
                                                                   {{PictureOf(Sign::Plate), bevel},
                                                                    {Dials().radialFace, ice.radialFace},
                                                                    {Dials().arc, ice.arc},
                                                                    {Dials().analogFace, ice.analogFace}}});
    }();
    return theme;
}

}

void content::AddThemes(Dashboard& dashboard, SceneObject& row) {
    auto& themes = dashboard.Host().Add<ZELK_UI_ThemeApplier>();
    // Amber is the look that was built, so it has no entry here; it is choice 0 and Ice choice 1,
    // the number that Accent tests for.
    themes.themes = {IceTheme()};
    themes.themeDropdown = &AddDropdown(row, {"Amber", "Ice"}, "Theme");
    themes.themeDropdown->changed.Wire(themes, &ZELK_UI_ThemeApplier::SetTheme);
    // hudRoots must be filled by now. Accent recolours only what belongs to the first root.
    dashboard.hudRoots.front()->Add<Accent>().themes = &themes;
}
