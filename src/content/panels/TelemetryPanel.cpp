#include "content/panels/DrivingCanvas.h"
#include "content/panels/DrivingPanels.h"
#include "content/panels/PanelKit.h"
#include "engine/core/Screen.h"
#include "engine/core/World.h"
#include "ui/telemetry/ZELK_Telemetry.h"
#include "ui/telemetry/ZELK_UIGraph.h"
#include "ui/telemetry/ZELK_UIGraphDriver.h"

using namespace engine;
using namespace content::kit;
using Channel = ZELK_UIGraphDriver::DataChannel;

namespace {

constexpr float kWidth = 850, kInner = kWidth - 2 * kPadding, kLine = 21.5f, kGraphHeight = 110;
constexpr float kWheelsTop = 14, kVehicleTop = kWheelsTop + 9 * kLine + kGap, kLegendTop = kVehicleTop + 7 * kLine + kGap;
constexpr float kGraphTop = kLegendTop + kLine + 6, kHeight = kGraphTop + kGraphHeight + kPadding;

// A desktop can read it smaller, and then sees the vehicle beside it.
class SizeForDevice : public Component {
public:
    void OnCreate() override { Host().SetLocalScale(Vector3{Screen::mobile ? 1 : 0.82f}); }
};

// In fixed places: a stack would measure every line again whenever its number changes.
Text& AddLine(SceneObject& plate, float top, int column, int columns, int line, Color color = kInk) {
    const float width = kInner / static_cast<float>(columns);
    Text& text = Label(plate, "", kSmall.In(color), "Line");
    text.style.wrap = text.style.tags = false;
    Element::On(text.Host()).Place(kPadding + width * static_cast<float>(column), top + kLine * static_cast<float>(line), width, kLine);
    return text;
}

void AddColumn(SceneObject& plate, float top, int column, int columns, std::initializer_list<ZELK_Telemetry::Label*> labels) {
    int line = 0;
    for (ZELK_Telemetry::Label* label : labels) *label = &AddLine(plate, top, column, columns, line++);
}

void AddGraph(SceneObject& plate) {
    struct Trace {
        const char* name;
        Channel channel;
        Color color;
    };
    constexpr Trace kTraces[] = {
        {"Throttle", Channel::ThrottleInput, kGood}, {"Brake", Channel::BrakeInput, kBad}, {"Lateral g", Channel::GForce_Lateral, kCool}};

    SceneObject& object = Group(plate, "Graph");
    Element::On(object).Place(kPadding, kGraphTop, kInner, kGraphHeight);
    auto& graph = object.Add<ZELK_UIGraph>();
    graph.catchesPointer = graph.autoRange = false;
    graph.fixedRange = {-1.2f, 1.2f};
    graph.maxSamples = 150;
    auto& driver = object.Add<ZELK_UIGraphDriver>();
    driver.targetGraph = &graph;
    for (const Trace& trace : kTraces) {
        const int index = static_cast<int>(graph.series.size());
        graph.series.push_back({.label = trace.name, .color = trace.color, .lineWidth = 2});
        driver.bindings.push_back({trace.channel, index});
        AddLine(plate, kLegendTop, index, 3, 0, trace.color).Set(trace.name);
    }
}

}

SceneObject& content::BuildTelemetry() {
    SceneObject& root = World::CreateTemplate("Telemetry");
    auto& t = root.Add<ZELK_Telemetry>();
    SceneObject& plate = Plate(WhileDriving(AddCanvas(root, "Canvas")), "Plate", kGlass, 1.5f * kRadius);
    Pin(plate, kLeft, {kWidth, kHeight});
    plate.Add<SizeForDevice>();

    t.wheelInfos.resize(4);
    for (int i = 0; i < 4; ++i) {
        ZELK_Telemetry::WheelInfo& w = t.wheelInfos[i];
        AddColumn(plate, kWheelsTop, i, 4,
                  {&w.wheelName, &w.RPM_Wheel, &w.Torque_Wheel, &w.Brake_Wheel, &w.Force_Wheel, &w.Angle_Wheel, &w.Sideways_Wheel,
                   &w.Forward_Wheel, &w.GroundHit_Wheel});
        w.wheelName->color = kAccent;
    }
    AddColumn(plate, kVehicleTop, 0, 3, {&t.physicalSpeed, &t.wheelSpeed, &t.engineRPM, &t.gear, &t.finalTorque, &t.controllable, &t.ABS});
    AddColumn(plate, kVehicleTop, 1, 3, {&t.throttle_P, &t.steer_P, &t.brake_P, &t.handbrake_P, &t.clutch_P});
    AddColumn(plate, kVehicleTop, 2, 3, {&t.throttle_V, &t.steer_V, &t.brake_V, &t.handbrake_V, &t.clutch_V});
    t.ESP = &AddLine(plate, kVehicleTop, 1, 3, 6);
    t.TCS = &AddLine(plate, kVehicleTop, 2, 3, 6);
    AddGraph(plate);
    return root;
}
