// Which gauge is shown, and the numbers on its scale.
#include <algorithm>

#include "engine/core/Preferences.h"
#include "engine/core/Strings.h"
#include "engine/ui/Dropdown.h"
#include "engine/ui/Element.h"
#include "ui/Widgets.h"
#include "ui/hud/ZELK_UI_ModernDashboard.h"
#include "vehicle/car/ZELK_CarController.h"

using namespace engine;
using namespace widgets;
using Dashboard = ZELK_UI_ModernDashboard;

namespace {

// Telemetry has the value 4 and a root of its own, so the search for a substitute ends before it.
constexpr int kClusterStyles = 4;
constexpr float kStatusGap = 12;                                    // units
// Must stay in rising order, because ResolveGaugeScale takes the first step that fits.
constexpr float kTickSteps[] = {250, 500, 1000, 2000, 2500, 5000};  // rpm
constexpr int kMinTickDivisions = 4, kMaxTickDivisions = 10, kMostAuthoredTicks = 64;

std::string TickName(std::size_t index) { return "Tick_" + std::to_string(index); }

// Empty references are dropped so that the first entry can serve as the pattern for copies.
Dashboard::Labels Existing(Dashboard::Labels labels) {
    std::erase_if(labels, [](const Ref<Element>& label) { return !label; });
    return labels;
}

Dashboard::Labels TicksBelow(const SceneObject* root) {
    Dashboard::Labels ticks;
    while (root && ticks.size() < kMostAuthoredTicks) {
        const SceneObject* tick = root->FindChild(TickName(ticks.size()));
        // The numbering may have no gaps: with Tick_0, Tick_1 and Tick_3, only two are found.
        if (!tick) break;
        ticks.push_back(tick->Get<Element>());
    }
    return ticks;
}

// Shows one label more than there are divisions, in thousands of rpm, and has each placed at its share of the scale.
template <class Place>
void LayOutTicks(Dashboard::Labels& pool, float step, int divisions, Place place) {
    if (pool.empty() || !pool[0]) return;
    // Eight divisions need nine labels, 0 to 8. Missing ones are copied from the first and stay in
    // the pool; surplus ones are hidden below, not destroyed, so a later scale can use them again.
    while (std::ssize(pool) <= divisions) {
        Element& copy = World::Instantiate(*pool[0], pool[0]->Host().Parent());
        copy.Host().name = TickName(pool.size());
        pool.push_back(&copy);
    }
    for (int i = 0; i < std::ssize(pool); ++i) {
        ShowHost(pool[i], i <= divisions);
        if (!pool[i] || i > divisions) continue;
        place(*pool[i], static_cast<float>(i) / static_cast<float>(divisions));
        // With a step of 250, label 3 reads "0.75", which is why two decimals are allowed for.
        Write(pool[i]->Host().FindBelow<Text>(Inactive::Include), ToText(static_cast<float>(i) * step / 1000, "0.##"));
    }
}

}

void Dashboard::SetGaugeStyle(int styleIndex) {
    gaugeStyle = static_cast<GaugeStyle>(styleIndex);
    ApplyGaugeStyle();
    // Stored after ApplyGaugeStyle, which may have put another style in place of a missing one, so
    // the style remembered is the one in use.
    Preferences::SetInt(gaugeStylePrefKey, static_cast<int>(gaugeStyle));
}

SceneObject* Dashboard::StyleRoot(int index) const { return index < std::ssize(gaugeStyleRoots) ? gaugeStyleRoots[index].get() : nullptr; }

// A style without a root gives way to the first cluster style that has one; if none has, the
// request stands. Telemetry is returned only when telemetryRoot exists, and ApplyGaugeStyle counts
// on that when it reads the root untested.
Dashboard::GaugeStyle Dashboard::AvailableStyle() const {
    GaugeStyle requested = std::clamp(gaugeStyle, GaugeStyle::Radial, GaugeStyle::Telemetry);
    if (requested == GaugeStyle::Telemetry) {
        if (telemetryRoot) return requested;
        requested = GaugeStyle::Radial;
    }
    if (StyleRoot(static_cast<int>(requested))) return requested;
    for (int index = 0; index < kClusterStyles; ++index)
        if (StyleRoot(index)) return static_cast<GaugeStyle>(index);
    return requested;
}

void Dashboard::ApplyGaugeStyle() {
    gaugeStyle = AvailableStyle();
    const bool compact = gaugeStyle == GaugeStyle::Telemetry;

    const Element* anchor = compact ? telemetryRoot->Get<Element>() : legacyUtilityPanel.get();
    if (Element* status = vehicleStatusPanel.get(); status && anchor) {
        status->anchorMin = anchor->anchorMin;
        status->anchorMax = anchor->anchorMax;
        status->pivot = anchor->pivot;
        // The size is taken before scaling, so the scale is multiplied in: a panel 100 high at
        // scale 0.8 moves the status down by 80 + 12 = 92.
        status->position = anchor->position - Vector2{0, anchor->Size().y * std::abs(anchor->Host().LocalScale().y) + kStatusGap};
    }

    Show(legacyClusterRoot, !compact);
    Show(telemetryRoot, compact);
    // Under a menu, the change waits for the instruments to return.
    for (std::size_t i = 0; hudHidden && i < std::min(hudRoots.size(), hudCachedStates.size()); ++i) {
        if (!hudRoots[i] || (hudRoots[i] != legacyClusterRoot && hudRoots[i] != telemetryRoot)) continue;
        // Active() holds what the two Show calls above have just set. It is saved before the root
        // is hidden again, so Restore brings back the new style, not the one from before the menu.
        hudCachedStates[i] = hudRoots[i]->Active();
        Show(hudRoots[i], false);
    }
    for (int index = 0; index < std::ssize(gaugeStyleRoots); ++index) Show(gaugeStyleRoots[index], index == static_cast<int>(gaugeStyle));
    if (gaugeStyleDropdown) gaugeStyleDropdown->SetSilently(static_cast<int>(gaugeStyle));
}

void Dashboard::ResolveGaugeScale(const ZELK_CarController& car) {
    const float limit = std::max(autoMaxRPM && car.maxEngineRPM > 1 ? car.maxEngineRPM : maxRPM, 1.0f);
    // The labels are laid out again only for a new limit. The initial -1 lets the first call
    // through, as a limit is at least 1.
    if (NearlyEqual(limit, resolvedFromMaxRPM)) return;
    resolvedFromMaxRPM = limit;

    Scale scale;
    // For 6500 rpm, 250 gives 26 divisions, 500 gives 13 and 1000 gives 7, so the scale ends at
    // 7000. For 800 rpm the minimum of 4 divisions makes it 1000. If even 5000 gives more than
    // ten, that last step is kept.
    for (const float step : kTickSteps) {
        scale = {step, std::max(RoundToInt(std::ceil(limit / step)), kMinTickDivisions)};
        if (scale.divisions <= kMaxTickDivisions) break;
    }
    gaugeFullScale = scale.step * static_cast<float>(scale.divisions);
    LayOutDial(radial, radialTicks, StyleRoot(0), needlePivot.get(), scale);
    LayOutDial(analog, analogTicks, StyleRoot(1), analogNeedlePivot.get(), scale);
    LayOutStrip(scale);
}

void Dashboard::LayOutDial(Dial& dial, const Labels& authored, const SceneObject* root, const Element* pivot, Scale scale) {
    if (!pivot) return;
    // Measured once, before any label has been moved. A radius of 0 records that no usable label
    // was found and ends the search for good.
    if (dial.radius < 0) {
        dial.pool = authored.empty() ? TicksBelow(root) : Existing(authored);
        dial.radius = dial.pool.empty() || !dial.pool[0] ? 0 : glm::length(dial.pool[0]->position - pivot->position);
    }
    if (dial.radius <= 0) return;
    LayOutTicks(dial.pool, scale.step, scale.divisions, [&](Element& label, float share) {
        // The 90 turns the needle's zero, straight up, into the angle that cosine and sine expect.
        // Share 0 lies at 210 degrees, 0.5 at 90 and 1 at -30, in step with the needle.
        const float angle = glm::radians(90 + needleStartZ - arcSweep * share);
        label.position = pivot->position + dial.radius * Vector2{std::cos(angle), std::sin(angle)};
    });
}

void Dashboard::LayOutStrip(Scale scale) {
    if (telemetryTicks.empty() || !telemetryTicks[0]) return;
    if (telemetryTickPool.empty()) telemetryTickPool = Existing(telemetryTicks);
    LayOutTicks(telemetryTickPool, scale.step, scale.divisions, [](Element& label, float share) {
        // The share alone places a label, through its anchor, so no length has to be measured
        // here.
        label.anchorMin = label.anchorMax = {share, 0.5f};
        label.position = {};
    });
}
