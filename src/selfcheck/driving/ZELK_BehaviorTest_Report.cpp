// The report of the behaviour bench. Its JSON is written here, line by line, since tools compare reports as text.

#include <algorithm>
#include <cstdio>

#include "engine/core/Date.h"
#include "engine/core/Log.h"
#include "selfcheck/ZELK_BenchReport.h"
#include "selfcheck/ZELK_BenchText.h"
#include "selfcheck/driving/ZELK_BehaviorTest.h"
#include "vehicle/ZELK_Version.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/settings/ZELK_Settings.h"

using namespace engine;
using namespace ZELK_BenchText;
using Bench = ZELK_BehaviorTest;

namespace {

using Lines = std::vector<std::string>;

// A fixed text copied into each report, not read from the scene that is loaded, so it has to be
// kept in step with the scene by hand.
constexpr std::string_view kScenePath = "Scenes/ZELK_Scene_Blank_BehaviorTest";

// Keys pass through the same escaping as values. The Member overloads below add the value in its
// JSON form, chosen by the type of the argument.
std::string Key(std::string_view key) { return Bench::JsonStr(key) + ": "; }
std::string Member(std::string_view key, std::string_view text) { return Key(key) + Bench::JsonStr(text); }
// A number that is not finite is written as null, so whoever reads a report must accept null in
// place of a number.
std::string Member(std::string_view key, float number) { return Key(key) + Bench::JsonFloat(number); }
// A plain const char* would land here and be written as true, since C++ prefers the conversion
// from pointer to bool over the one to string_view. Text must therefore arrive as a string or
// string_view.
std::string Member(std::string_view key, bool flag) { return Key(key) + (flag ? "true" : "false"); }

// An object or an array whose brackets stand at this depth, an entry a line.
std::string Block(char open, const Lines& entries, char close, int depth) {
    // Two spaces are written per level.
    const auto newLine = [](int level) { return "\n" + std::string(2 * static_cast<std::size_t>(level), ' '); };
    std::string text(1, open);
    // The last entry is recognised by its address, because two entries may have equal text. It is
    // followed by the line break before the closing bracket, the others by a comma. At depth 1,
    // entries are indented by four spaces and the bracket by two. With no entries the loop does
    // nothing and the brackets stand together, as in {}.
    for (const std::string& entry : entries) text += newLine(depth + 1) + entry + (&entry == &entries.back() ? newLine(depth) : ",");
    return text + close;
}

std::string BehaviorJson(const ZELK_Settings::BehaviorType& preset) {
    // The order here is the order in the report. Moving or renaming an entry shows up as a
    // difference when reports are compared, even if the preset is the same. Some keys are shorter
    // than their fields, such as counterSteeringMin for counterSteeringMinimum, so they cannot be
    // derived from the field names.
    const Lines members{
        Member("name", preset.behaviorName),
        Member("abs", preset.ABS),
        Member("esp", preset.ESP),
        Member("tcs", preset.TCS),
        Member("steeringHelper", preset.steeringHelper),
        Member("tractionHelper", preset.tractionHelper),
        Member("angularDragHelper", preset.angularDragHelper),
        Member("differentialType", EnumName(preset.differentialType)),
        Member("steeringSensitivity", preset.steeringSensitivity),
        Member("counterSteering", preset.counterSteering),
        Member("limitSteering", preset.limitSteering),
        Member("steeringLimiterMultiplier", preset.steeringLimiterMultiplier),
        Member("counterSteeringMin", preset.counterSteeringMinimum),
        Member("counterSteeringMax", preset.counterSteeringMaximum),
        Member("steeringSpeedMin", preset.steeringSpeedMinimum),
        Member("steeringSpeedMax", preset.steeringSpeedMaximum),
        Member("steeringHelperStrengthMin", preset.steeringHelperStrengthMinimum),
        Member("steeringHelperStrengthMax", preset.steeringHelperStrengthMaximum),
        Member("tractionHelperStrengthMin", preset.tractionHelperStrengthMinimum),
        Member("tractionHelperStrengthMax", preset.tractionHelperStrengthMaximum),
        Member("angularDragHelperMin", preset.angularDragHelperMinimum),
        Member("angularDragHelperMax", preset.angularDragHelperMaximum),
        Member("suspensionSpringMultiplier", preset.suspensionSpringMultiplier),
        Member("suspensionDamperMultiplier", preset.suspensionDamperMultiplier),
        Member("antiRollMinimum", preset.antiRollMinimum),
        Member("angularDrag", preset.angularDrag),
        Member("gearShiftingThreshold", preset.gearShiftingThreshold),
        Member("gearShiftingDelayMin", preset.gearShiftingDelayMinimum),
        Member("gearShiftingDelayMax", preset.gearShiftingDelayMaximum),
        Member("forwardExtremumSlip_F", preset.forwardExtremumSlip_F),
        Member("forwardExtremumValue_F", preset.forwardExtremumValue_F),
        Member("forwardAsymptoteSlip_F", preset.forwardAsymptoteSlip_F),
        Member("forwardAsymptoteValue_F", preset.forwardAsymptoteValue_F),
        Member("forwardExtremumSlip_R", preset.forwardExtremumSlip_R),
        Member("forwardExtremumValue_R", preset.forwardExtremumValue_R),
        Member("forwardAsymptoteSlip_R", preset.forwardAsymptoteSlip_R),
        Member("forwardAsymptoteValue_R", preset.forwardAsymptoteValue_R),
        Member("sidewaysExtremumSlip_F", preset.sidewaysExtremumSlip_F),
        Member("sidewaysExtremumValue_F", preset.sidewaysExtremumValue_F),
        Member("sidewaysAsymptoteSlip_F", preset.sidewaysAsymptoteSlip_F),
        Member("sidewaysAsymptoteValue_F", preset.sidewaysAsymptoteValue_F),
        Member("sidewaysExtremumSlip_R", preset.sidewaysExtremumSlip_R),
        Member("sidewaysExtremumValue_R", preset.sidewaysExtremumValue_R),
        Member("sidewaysAsymptoteSlip_R", preset.sidewaysAsymptoteSlip_R),
        Member("sidewaysAsymptoteValue_R", preset.sidewaysAsymptoteValue_R),
        Member("driftMode", preset.driftMode),
        Member("driftAngleLimiter", preset.driftAngleLimiter),
        Member("driftAngleLimit", preset.driftAngleLimit),
        Member("driftAngleCorrectionFactor", preset.driftAngleCorrectionFactor),
        Member("driftYawTorqueMultiplier", preset.driftYawTorqueMultiplier),
        Member("driftForwardForceMultiplier", preset.driftForwardForceMultiplier),
        Member("driftSidewaysForceMultiplier", preset.driftSidewaysForceMultiplier),
        Member("driftMinSpeed", preset.driftMinSpeed),
        Member("driftFullForceSpeed", preset.driftFullForceSpeed),
        Member("driftThrottleYawFactor", preset.driftThrottleYawFactor),
        Member("driftRearSidewaysStiffnessMin", preset.driftRearSidewaysStiffnessMin),
        Member("driftRearForwardStiffnessMin", preset.driftRearForwardStiffnessMin),
        Member("driftFrontSidewaysStiffnessMin", preset.driftFrontSidewaysStiffnessMin),
        Member("driftFrictionResponseSpeed", preset.driftFrictionResponseSpeed),
        Member("driftFrictionRecoverySpeed", preset.driftFrictionRecoverySpeed),
        Member("driftMaxAngularVelocity", preset.driftMaxAngularVelocity),
        Member("driftCounterSteerRecoveryBoost", preset.driftCounterSteerRecoveryBoost),
        Member("driftMomentumMaintenanceForce", preset.driftMomentumMaintenanceForce),
        Member("driftForceSmoothing", preset.driftForceSmoothing),
    };
    // Depth 1, because the object is the value of a member of the root object.
    return Block('{', members, '}', 1);
}

// The depths follow the nesting: the root is at 0, the tests array at 1, each test at 2 and its
// metrics at 3. If this object is moved to another level, both numbers have to change with it.
std::string TestJson(const Bench::TestResult& result) {
    Lines metrics;
    // Metrics keep the order in which the evaluating method listed them.
    for (const auto& [name, value] : result.metrics) metrics.push_back(Member(name, value));
    const Lines members{
        Member("name", result.testName),   Member("suite", EnumName(result.suite)), Member("passed", result.passed),
        Member("summary", result.summary), Member("detail", result.detail),         Key("metrics") + Block('{', metrics, '}', 3),
    };
    return Block('{', members, '}', 2);
}

}

void Bench::ExportReport(Suite suite) {
    // Nothing is written for an empty run. The panel shows this note where the path would stand.
    if (results.empty()) {
        lastReportPath = "(no results)";
        return;
    }
    const ZELK_BenchReport report{"ZELK_BehaviorTests", Join("zelk_behavior_", Lower(EnumName(suite)), "_"), ".json"};
    const auto path = report.Write(BuildReportJson(suite));
    // A failed write leaves the path and suite of the last successful report in place, so the two
    // fields still belong together.
    if (!path) return;
    lastReportPath = *path;
    lastReportSuite = suite;
    Log::Info(Join("[ZELK_BehaviorTest] Exported ", suite, " report (", results.size(), " tests) to: ", lastReportPath));
}

// The suite is only a label here: all the results held are written and counted, whichever suite
// they came from. The caller has to pick a label that fits them.
std::string Bench::BuildReportJson(Suite suite) const {
    // Both variables share one auto and so must have the same type; std::ssize gives the signed
    // type that the count has, which size() would not.
    const auto total = std::ssize(results), passed = std::ranges::count(results, true, &TestResult::passed);
    // This is the preset the vehicle has when the report is built, not one remembered from the
    // tests. Without a vehicle the behavior member becomes null but is still present.
    const ZELK_Settings::BehaviorType* const preset = vehicle ? vehicle->GetVehicleBehaviorType() : nullptr;
    Lines tests;
    for (const TestResult& result : results) tests.push_back(TestJson(result));

    // The version and the nested values are joined to Key directly, because Member would put
    // quotes around them. The summary stays on one line: 8 passes in 10 results give passed 8,
    // failed 2, total 10.
    const Lines members{
        Key("schemaVersion") + "1",
        Member("timestamp", Date::Utc("%Y-%m-%dT%H:%M:%SZ")),
        Member("zelkVersion", ZELK_Version::version),
        Member("scenePath", kScenePath),
        Member("vehiclePrefab", SelectedVehicleName("(none)")),
        Member("suite", EnumName(suite)),
        Join(Key("summary"), "{ ", Key("passed"), passed, ", ", Key("failed"), total - passed, ", ", Key("total"), total, " }"),
        Key("behavior") + (preset ? BehaviorJson(*preset) : "null"),
        Key("tests") + Block('[', tests, ']', 1),
    };
    // The root stands at depth 0, and the text ends with a line break.
    return Block('{', members, '}', 0) + "\n";
}

std::string Bench::JsonStr(std::string_view text) {
    std::string json = "\"";
    // Works byte by byte. The quote, the backslash and three common control characters get their
    // short escapes, and the other control characters the numeric form.
    for (const char c : text) {
        switch (c) {
            case '\t': json += "\\t"; break;
            case '\n': json += "\\n"; break;
            case '\r': json += "\\r"; break;
            case '"': json += "\\\""; break;
            case '\\': json += "\\\\"; break;
            default:
                // The cast to unsigned char comes first because char may be signed. The bytes of a
                // UTF-8 character such as the Δ in a summary would then be negative, compare below
                // the space and be escaped one by one; as it is, they pass through unchanged.
                if (const unsigned code = static_cast<unsigned char>(c); code < ' ') {
                    char escape[8];
                    std::snprintf(escape, sizeof escape, "\\u%04X", code);
                    json += escape;
                } else {
                    json += c;
                }
        }
    }
    return json + '"';
}

// JSON has no notation for NaN or infinity, and writing one would make the whole report unreadable
// to a parser.
std::string Bench::JsonFloat(float value) { return Finite(value) ? ToText(value, "0.######") : "null"; }
