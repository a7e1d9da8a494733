/*
 * Builds the telemetry panel as a template: a card with blocks for the wheels, the inputs, the
 * vehicle and a graph. The builder makes the text lines and stores their addresses in the fields
 * of ZELK_Telemetry, and binds the graph's series to channels of its driver. FitToDevice, on the
 * card, then settles size and place: once on a phone, and again in each late frame on a desktop.
 */
#include "content/panels/DrivingCanvas.h"
#include "content/panels/DrivingPanels.h"
#include "content/panels/MainMenu.h"
#include "content/panels/PanelKit.h"
#include "engine/core/Screen.h"
#include "engine/core/World.h"
#include "engine/ui/Canvas.h"
#include "ui/Widgets.h"
#include "ui/telemetry/ZELK_Telemetry.h"
#include "ui/telemetry/ZELK_UIGraph.h"
#include "ui/telemetry/ZELK_UIGraphDriver.h"

using namespace engine;
using namespace content::kit;
using Channel = ZELK_UIGraphDriver::DataChannel;

namespace {

constexpr float kWidth = 700, kInner = kWidth - 2 * kPadding, kLine = 21.5f, kGraphHeight = 90;

// A desktop can read it smaller, and then sees the vehicle beside it. A phone only has room above the vehicle.
class FitToDevice : public Component {
public:
    // BuildTelemetry fills these after it has added the component, so OnCreate has to run later
    // than that: on a phone it dereferences graph.
    std::vector<Ref<SceneObject>> details;
    Ref<SceneObject> graph;

    void OnCreate() override {
        constexpr float kLowGraph = 50;  // units
        if (!Screen::mobile)
            return Host().SetLocalScale(
                Vector3{std::max(0.82f, widgets::kLeastType / kSmall.size / Host().FindAbove<Canvas>()->ScaleFactor())});
        for (const Ref<SceneObject>& block : details) block->SetActive(false);
        Fix(*graph, {-1, kLowGraph});
        Pin(Host(), kUpperLeft, {kWidth, 0}, {kMargin, content::BelowHome()});
        PinUpright(Host(), kTop, {0, content::kBelowAll + ThumbSize() + kGap});
    }

    void OnLateFrame() override {
        // A phone keeps the place from OnCreate. A desktop is pinned anew each frame because the
        // lab can dock or leave while the panel is up.
        if (Screen::mobile) return;
        if (content::LabIsDocked()) Pin(Host(), kUpperRight, {kWidth, 0}, {kMargin, content::BelowHome() + kMargin});
        else Pin(Host(), kLeft, {kWidth, 0});
    }
};

SceneObject& AddBlock(SceneObject& plate, std::string name, float height) {
    SceneObject& block = Group(plate, std::move(name));
    Fix(block, {-1, height});
    return block;
}

// In fixed places: a stack would measure every line again whenever its number changes.
Text& AddLine(SceneObject& block, int column, int columns, int line, Color color = kInk) {
    const float width = kInner / static_cast<float>(columns);
    Text& text = Label(block, "", kSmall.In(color), "Line");
    // Without wrapping, a long value stays on its own line and does not run into the one below.
    text.style.wrap = text.style.tags = false;
    Element::On(text.Host()).Place(width * static_cast<float>(column), kLine * static_cast<float>(line), width, kLine);
    return text;
}

// Writes each new line's address through the given pointer, downwards in the order of the list.
// Two columns with the same order therefore line up, as the inputs do.
void AddColumn(SceneObject& block, int column, int columns, std::initializer_list<ZELK_Telemetry::Label*> labels, int line = 0) {
    for (ZELK_Telemetry::Label* label : labels) *label = &AddLine(block, column, columns, line++);
}

SceneObject& AddGraph(SceneObject& plate) {
    struct Trace {
        const char* name;
        Channel channel;
        Color color;
    };
    constexpr Trace kTraces[] = {
        {"Throttle", Channel::ThrottleInput, kGood}, {"Brake", Channel::BrakeInput, kBad}, {"Lateral g", Channel::GForce_Lateral, kCool}};

    SceneObject& legend = AddBlock(plate, "Legend", kLine);
    SceneObject& object = AddBlock(plate, "Graph", kGraphHeight);
    auto& graph = object.Add<ZELK_UIGraph>();
    // With the automatic range off, the scale stands still at -1.2 to 1.2 and the heights of the
    // curves can be compared over time.
    graph.catchesPointer = graph.autoRange = false;
    graph.fixedRange = {-1.2f, 1.2f};
    graph.maxSamples = 150;
    auto& driver = object.Add<ZELK_UIGraphDriver>();
    driver.targetGraph = &graph;
    for (const Trace& trace : kTraces) {
        // Taken before the push, so it is the index of the series that the next line adds. The
        // driver's binding and the legend's column both rely on it. The 3 below is the number of
        // traces and has to grow with them.
        const int index = static_cast<int>(graph.series.size());
        graph.series.push_back({.label = trace.name, .color = trace.color, .lineWidth = 2});
        driver.bindings.push_back({trace.channel, index});
        AddLine(legend, index, 3, 0, trace.color).Set(trace.name);
    }
    return object;
}

}

SceneObject& content::BuildTelemetry() {
    SceneObject& root = World::CreateTemplate("Telemetry");
    auto& t = root.Add<ZELK_Telemetry>();
    SceneObject& plate = Card(WhileDriving(AddCanvas(root, "Canvas")), "Plate", kLeft, kWidth);
    // One line for the name of the place and eight for the readings. Another reading needs another
    // line here.
    SceneObject& wheels = AddBlock(plate, "Wheels", 9 * kLine);
    constexpr const char* kPlaces[] = {"Axle 1, left", "Axle 1, right", "Axle 2, left", "Axle 2, right"};  // all axles name theirs alike
    for (int i = 0; i < std::ssize(kPlaces); ++i) {
        AddLine(wheels, i, 4, 0, kAccent).Set(kPlaces[i]);
        // The reference is used up before the next round, since adding to wheelInfos may move its
        // earlier entries.
        ZELK_Telemetry::WheelInfo& w = t.wheelInfos.emplace_back();
        AddColumn(wheels, i, 4,
                  {&w.RPM_Wheel, &w.Torque_Wheel, &w.Brake_Wheel, &w.Force_Wheel, &w.Angle_Wheel, &w.Sideways_Wheel, &w.Forward_Wheel,
                   &w.GroundHit_Wheel},
                  1);
    }

    SceneObject& inputs = AddBlock(plate, "Inputs", 5 * kLine);
    AddColumn(inputs, 0, 3, {&t.throttle_P, &t.steer_P, &t.brake_P, &t.handbrake_P, &t.clutch_P});
    AddColumn(inputs, 1, 3, {&t.throttle_V, &t.steer_V, &t.brake_V, &t.handbrake_V, &t.clutch_V});

    SceneObject& vehicle = AddBlock(plate, "Vehicle", 3 * kLine);
    AddColumn(vehicle, 0, 3, {&t.physicalSpeed, &t.wheelSpeed, &t.ABS});
    AddColumn(vehicle, 1, 3, {&t.engineRPM, &t.finalTorque, &t.ESP});
    AddColumn(vehicle, 2, 3, {&t.gear, &t.controllable, &t.TCS});
    // It goes on the plate because it scales and pins its own host. With the wheels and inputs as
    // details, a phone keeps the vehicle's lines, the legend and a lower graph.
    auto& fit = plate.Add<FitToDevice>();
    fit.details = {&wheels, &inputs};
    fit.graph = &AddGraph(plate);
    return root;
}
