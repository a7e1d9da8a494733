/*
 * Finds the first place where two replay clips differ, and builds an artificial clip that is hard
 * to store without loss. A comparison goes from the header fields to the vehicle, wheel, prop and
 * event rows, and stops at the first part that yields a text. The header goes first because it
 * also compares the lengths of the row lists, on which the row by row comparison relies. The
 * artificial clip draws its floats from one running counter, so the order of the fill calls
 * decides which field gets which value.
 */
#include "selfcheck/replay/ZELK_ReplayClipDiff.h"

#include <initializer_list>
#include <limits>

#include "selfcheck/replay/ZELK_ReplayFixtures.h"

using namespace engine;

namespace ZELK_ReplayBench {

namespace {

// Two NaNs with different bits count as different, so a payload that changed on the way shows up
// as well.
bool Same(float a, float b) { return FloatBits(a) == FloatBits(b); }
bool Same(Vector3 a, Vector3 b) { return Same(a.x, b.x) && Same(a.y, b.y) && Same(a.z, b.z); }
bool Same(Quaternion a, Quaternion b) { return Same(a.x, b.x) && Same(a.y, b.y) && Same(a.z, b.z) && Same(a.w, b.w); }

// Pairs a label with the outcome of a comparison that has already been made. The label is only a
// view, in places of a text that Join has just built, so a Field must not outlive the expression
// that lists it.
struct Field {
    std::string_view name;
    bool same;
};

// The order of the list decides which of several differences is told. All comparisons have run
// before the loop starts. The result is a copy, because the labels built by Join end with the
// caller's return statement.
std::string FirstDiffering(std::initializer_list<Field> fields) {
    for (const Field& field : fields)
        if (!field.same) return std::string(field.name);
    return {};
}

std::string WheelFrameDiff(const ZELK_ReplayWheelFrame& a, const ZELK_ReplayWheelFrame& b) {
    return FirstDiffering({
        {"rpm", Same(a.rpm, b.rpm)},
        {"forwardSlip", Same(a.forwardSlip, b.forwardSlip)},
        {"sidewaysSlip", Same(a.sidewaysSlip, b.sidewaysSlip)},
        {"temperature", Same(a.temperature, b.temperature)},
        {"flags", a.flags == b.flags},
    });
}

// The pose is compared even where both props are absent, so a stale position in an absent row
// still counts as a difference.
std::string PropFrameDiff(const ZELK_ReplayPropFrame& a, const ZELK_ReplayPropFrame& b) {
    return FirstDiffering({
        {"position", Same(a.position, b.position)},
        {"rotation", Same(a.rotation, b.rotation)},
        {"present", a.present == b.present},
    });
}

std::string HeaderDiff(const ZELK_ReplayClip& a, const ZELK_ReplayClip& b) {
    return FirstDiffering({
        {Join("name '", a.name, "'!='", b.name, "'"), a.name == b.name},
        {"sceneName", a.sceneName == b.sceneName},
        {"createdUtcTicks", a.createdUtcTicks == b.createdUtcTicks},
        {"fixedDeltaTime", Same(a.fixedDeltaTime, b.fixedDeltaTime)},
        {"frameCount", a.frameCount == b.frameCount},
        {"vehicleNames", Joined(a.vehicleNames, "|") == Joined(b.vehicleNames, "|")},
        {"vehicleWheelCounts", a.vehicleWheelCounts == b.vehicleWheelCounts},
        {"vehicleFirstFrame", a.vehicleFirstFrame == b.vehicleFirstFrame},
        {"vehicleLastFrame", a.vehicleLastFrame == b.vehicleLastFrame},
        {"propPaths", Joined(a.propPaths, "|") == Joined(b.propPaths, "|")},
        {"vehicleFrames.Length", a.vehicleFrames.size() == b.vehicleFrames.size()},
        {"wheelFrames.Length", a.wheelFrames.size() == b.wheelFrames.size()},
        {"propFrames.Length", a.propFrames.size() == b.propFrames.size()},
        {"events.Length", a.events.size() == b.events.size()},
    });
}

// Of two equally long lists
template <class Row, class RowDiff>
std::string RowsDiff(const char* name, const std::vector<Row>& a, const std::vector<Row>& b, RowDiff rowDiff) {
    // b is indexed up to a's length, so HeaderDiff must have turned unequal lengths away before. A
    // find reads like "vehicleFrames[2].engineRPM".
    for (std::size_t i = 0; i < a.size(); ++i)
        if (const std::string diff = rowDiff(a[i], b[i]); !diff.empty()) return Join(name, "[", i, "].", diff);
    return {};
}

// Grows with k from 1 on, since the shrinking fraction takes back less than the 1.37 added, so no
// two fields share a value by chance and swapped fields show. Synth(1) is 1.37 - 11.1 + 0.25 =
// -9.48; the sign turns between k = 8 and k = 9. k must not be -3.
float Synth(int k) { return static_cast<float>(k) * 1.37f - 11.1f + 1 / static_cast<float>(k + 3); }

// Gives each float that it is handed the next of those values.
class SynthFiller {
public:
    // The comma fold runs from left to right, and vectors and quaternions come back here with
    // their components. In the first vehicle row, position thus takes values 1 to 3 and rotation 4
    // to 7.
    void operator()(auto&... fields) { (Fill(fields), ...); }

private:
    void Fill(float& value) { value = Synth(++k); }
    void Fill(Vector3& v) { (*this)(v.x, v.y, v.z); }
    void Fill(Quaternion& q) { (*this)(q.x, q.y, q.z, q.w); }

    // Raised before use, so the first value is Synth(1). Hand the filler on by reference: a copy
    // would deal out the same values again.
    int k = 0;
};

std::vector<ZELK_ReplayVehicleFrame> SyntheticVehicleFrames(SynthFiller& fill) {
    // Two vehicles times three frames, to match vehicleNames and frameCount in SyntheticClip; the
    // three must change together.
    std::vector<ZELK_ReplayVehicleFrame> rows(6);
    for (int i = 0; i < std::ssize(rows); ++i) {
        ZELK_ReplayVehicleFrame& row = rows[i];
        fill(row.position, row.rotation, row.velocity, row.angularVelocity);
        fill(row.throttleP, row.brakeP, row.steerP, row.handbrakeP, row.clutchP, row.nosP);
        fill(row.throttleV, row.brakeV, row.steerV, row.handbrakeV, row.clutchV, row.gearInputV, row.fuelV, row.nosV);
        fill(row.engineRPM, row.turboPsi);
        // The lowest value of the signed byte, then 0 to 4.
        row.gear = static_cast<std::int8_t>(i == 0 ? -128 : i - 1);
        // 250 to 255, the top of the unsigned byte; read as a signed one, 250 would come back as
        // -6.
        row.gearState = static_cast<std::uint8_t>(250 + i);
        // 2 * i is even, so the lowest bit stays set while the others vary: row 1 gets 0xFFFD, row
        // 5 0xFFF5.
        row.flags = static_cast<ZELK_ReplayVehicleFlags>(0xFFFF ^ (2 * i));  // always present
    }
    using Limits = std::numeric_limits<float>;
    // These replace values that fill has already dealt out, so they have to come after the loop.
    // An ordinary == would find the NaN unequal to itself and take -0 for 0; the smallest denormal
    // is lost wherever tiny values are flushed to zero.
    rows[0].turboPsi = Limits::quiet_NaN();
    rows[1].velocity.x = -0.f;
    rows[2].engineRPM = Limits::denorm_min();
    rows[3].fuelV = Limits::max();
    rows[4].nosV = -Limits::infinity();
    return rows;
}

}

std::string VehicleFrameDiff(const ZELK_ReplayVehicleFrame& a, const ZELK_ReplayVehicleFrame& b) {
    // A field that is not listed here can differ unnoticed, so a new field of the frame needs its
    // own line.
    return FirstDiffering({
        {"position", Same(a.position, b.position)},
        {"rotation", Same(a.rotation, b.rotation)},
        {"velocity", Same(a.velocity, b.velocity)},
        {"angularVelocity", Same(a.angularVelocity, b.angularVelocity)},
        {"throttleP", Same(a.throttleP, b.throttleP)},
        {"brakeP", Same(a.brakeP, b.brakeP)},
        {"steerP", Same(a.steerP, b.steerP)},
        {"handbrakeP", Same(a.handbrakeP, b.handbrakeP)},
        {"clutchP", Same(a.clutchP, b.clutchP)},
        {"nosP", Same(a.nosP, b.nosP)},
        {"throttleV", Same(a.throttleV, b.throttleV)},
        {"brakeV", Same(a.brakeV, b.brakeV)},
        {"steerV", Same(a.steerV, b.steerV)},
        {"handbrakeV", Same(a.handbrakeV, b.handbrakeV)},
        {"clutchV", Same(a.clutchV, b.clutchV)},
        {"gearInputV", Same(a.gearInputV, b.gearInputV)},
        {"fuelV", Same(a.fuelV, b.fuelV)},
        {"nosV", Same(a.nosV, b.nosV)},
        {"gear", a.gear == b.gear},
        {"gearState", a.gearState == b.gearState},
        {"engineRPM", Same(a.engineRPM, b.engineRPM)},
        {"turboPsi", Same(a.turboPsi, b.turboPsi)},
        {"flags", a.flags == b.flags},
    });
}

std::string EventDiff(const ZELK_ReplayEvent& a, const ZELK_ReplayEvent& b) {
    // The labels for frame and snapshotId carry both values, as in "frame 12!=13". They are built
    // for each pair compared, equal or not.
    return FirstDiffering({
        {Join("frame ", a.frame, "!=", b.frame), a.frame == b.frame},
        {"slot", a.slot == b.slot},
        {"localPoint", Same(a.localPoint, b.localPoint)},
        {"localNormal", Same(a.localNormal, b.localNormal)},
        {"localImpulse", Same(a.localImpulse, b.localImpulse)},
        {"relativeVelocity", Same(a.relativeVelocity, b.relativeVelocity)},
        {"filterFlags", a.filterFlags == b.filterFlags},
        {Join("snapshotId ", a.snapshotId, "!=", b.snapshotId), a.snapshotId == b.snapshotId},
    });
}

std::string ClipDiff(const ZELK_ReplayClip& a, const ZELK_ReplayClip& b) {
    std::string diff = HeaderDiff(a, b);
    // Reached only with equal headers, and so with lists of equal length. Each further step runs
    // only while nothing has been found.
    if (diff.empty()) diff = RowsDiff("vehicleFrames", a.vehicleFrames, b.vehicleFrames, VehicleFrameDiff);
    if (diff.empty()) diff = RowsDiff("wheelFrames", a.wheelFrames, b.wheelFrames, WheelFrameDiff);
    if (diff.empty()) diff = RowsDiff("propFrames", a.propFrames, b.propFrames, PropFrameDiff);
    if (diff.empty()) diff = RowsDiff("events", a.events, b.events, EventDiff);
    return diff;
}

ZELK_ReplayClip SyntheticClip() {
    SynthFiller fill;
    // The texts hold characters that take several bytes in UTF-8, so a length counted in
    // characters would cut them short. The tick count needs more digits than a double holds and
    // would be rounded on a detour through one.
    ZELK_ReplayClip clip{
        .name = "ZELK_ReplayProbe synthetic Çğ✓",
        .sceneName = "Probe/Scène ★",
        .createdUtcTicks = 638912345678901234,
        .fixedDeltaTime = 0.0166667f,
        .frameCount = 3,
        .vehicleNames = {"Probe Car Ünicöde", "Probe Car 2(Clone)"},
        .vehicleWheelCounts = {4, 8},
        .vehicleFirstFrame = {0, 1},
        .vehicleLastFrame = {2, 2},
        .propPaths = {"Root/Child/Prop ★"},
        .vehicleFrames = SyntheticVehicleFrames(fill),
        .propFrames = {{.present = true}, {.present = false}, {.present = true}},
        .events = {{.frame = 0, .slot = 1, .filterFlags = 3}, {.frame = 2, .slot = 0, .filterFlags = 1}},
    };
    // Needs the finished vehicleFrames, as each vehicle row gets its own WheelsPerVehicle wheel
    // rows. The flags run through 0, 1, 2, 3 and start over.
    for (std::size_t j = 0; j < clip.vehicleFrames.size() * ZELK_ReplayClip::WheelsPerVehicle; ++j)
        clip.wheelFrames.push_back({.flags = static_cast<std::uint8_t>(j % 4)});

    // The counter goes on where the vehicle rows left it: they took 6 times 29 values, so the
    // first rpm is Synth(175), about 228.66.
    for (ZELK_ReplayWheelFrame& row : clip.wheelFrames) fill(row.rpm, row.forwardSlip, row.sidewaysSlip, row.temperature);
    for (ZELK_ReplayPropFrame& row : clip.propFrames) fill(row.position, row.rotation);
    for (ZELK_ReplayEvent& event : clip.events) fill(event.localPoint, event.localNormal, event.localImpulse, event.relativeVelocity);
    return clip;
}

}
