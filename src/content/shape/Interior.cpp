#include "content/shape/Interior.h"

#include <cmath>

#include "content/shape/BodySpec.h"
#include "content/shape/Cockpit.h"
#include "content/shape/MeshBuilder.h"
#include "engine/math/Rotation.h"

using namespace engine;

namespace {

using namespace content;

constexpr float kSpacing = 0.25f;  // m between vertices, so that all bends with a dent
constexpr float kBrow = 0.66f;     // m before the eyes, where the top of the dashboard ends

// The right half is built and mirrored; what only the driver has is the cockpit's.
class Upholsterer {
public:
    Upholsterer(const BodySpec& spec, const Greenhouse& greenhouse, float originHeight)
        : spec(spec), greenhouse(greenhouse), eye(spec.cockpit.eye - kUp * originHeight), floor(CabinFloor(spec) - originHeight) {}

    MeshBuilder Build() {
        AddWallsAndFloor();
        AddDashboard();
        AddVent(0.075f);
        AddVent(Foot(OnSideAt(eye.z + kBrow)).x - 0.15f);
        AddFrame();
        AddSeat(eye.z);
        for (const float behind : spec.cockpit.rearRows) AddSeat(eye.z - behind);
        mesh.Mirror();

        AddConsole();
        AddMirror();
        AddWiper(-0.75f, -0.03f);
        AddWiper(-0.02f, 0.7f);
        return mesh;
    }

private:
    Vector3 Foot(float around) const { return greenhouse.at(around, 0); }
    float OnSideAt(float z) const { return ring.Around({RingPoint::Side, z}); }

    // A place of the greenhouse, so many metres further in
    Vector3 Within(float around, float up, float depth) const {
        constexpr float kStep = 0.01f;
        const Vector3 along = greenhouse.at(around + kStep, up) - greenhouse.at(around - kStep, up);
        const Vector3 rise = greenhouse.at(around, up + kStep) - greenhouse.at(around, std::max(up - kStep, 0.0f));
        return greenhouse.at(around, up) - glm::normalize(glm::cross(along, rise)) * depth;
    }

    void AddCushion(BodyPart part, Vector3 center, Vector3 size, float pitch = 0) {
        MeshBuilder cushion;
        cushion.RoundedBox(part, size, 0.4f * std::min({size.x, size.y, size.z}), 2 * kSpacing);
        cushion.Move(TurnAbout(kRight, pitch), center);
        mesh.Add(cushion);
    }

    // A tub that hangs from the window sills. It narrows toward the floor, so that it passes between the wheels, and
    // rises to a shelf behind the seats.
    void AddWallsAndFloor() {
        std::vector<float> arounds = ring.Columns({}, kSpacing);
        std::ranges::reverse(arounds);
        const float narrow = spec.halfWidth - 0.4f;
        const float shelf = eye.z - (spec.cockpit.rearRows.empty() ? 0 : spec.cockpit.rearRows.back()) - 0.5f;  // z
        const auto point = [&](int column, int row) {
            constexpr float kDrops[]{0.3f, 0.17f, 0.075f, 0.065f, -0.025f};  // m below the windows
            Vector3 place = Foot(arounds[column]);
            place.x *= 0.93f;
            place.z = Mix(place.z, eye.z, 0.03f);
            const float ground = place.z < shelf ? place.y - kDrops[1] : floor;
            if (row >= 2) return Vector3(place.x, std::max(place.y - kDrops[row - 2], ground), place.z);
            return Vector3(row ? std::min(place.x, narrow) : 0, ground, place.z);
        };
        constexpr BodyPart kBands[]{kInterior, kInterior, kInterior, kSeat, kChrome, kInterior};  // from the floor up
        mesh.Grid(static_cast<int>(arounds.size()) - 1, std::size(kBands), point, [&](int, int row) { return kBands[row]; });
    }

    // It slopes from the foot of the windscreen to a brow below the dials, and has a band of colour toward the seats.
    void AddDashboard() {
        struct Line {
            float back, down;  // m from the brow
            BodyPart part;     // from here to the next
        };
        static constexpr Line kFace[]{{-0.12f, 0.3f, kInterior},  {0.03f, 0.2f, kSeat},        {0.05f, 0.112f, kChrome},
                                      {0.05f, 0.105f, kInterior}, {0.045f, 0.035f, kInterior}, {0.03f, 0.01f, kInterior},
                                      {0, 0, kInterior}};
        constexpr int kFaceRows = std::size(kFace), kTopRows = 3;
        const float end = OnSideAt(eye.z + kBrow - 0.06f);
        constexpr int kColumns = 12;
        const auto point = [&](int column, int row) {
            const float across = 1 - std::pow(1 - static_cast<float>(column) / kColumns, 1.5f);
            const Vector3 foot = Foot(end * across) * Vector3(0.97f, 1, 1) + kUp * 0.035f;
            const Vector3 edge(foot.x, Mix(brow, std::min(brow, foot.y), Fraction(0.8f, 0.97f, foot.x / spec.cabin.halfWidth)),
                               eye.z + kBrow);
            if (row < kFaceRows) return edge - Vector3(0, kFace[row].down, kFace[row].back);
            const float share = static_cast<float>(row - kFaceRows + 1) / kTopRows;
            return Mix(edge, {foot.x, foot.y, std::max(foot.z - 0.04f, edge.z)}, share) + kUp * (0.04f * share * (1 - share));
        };
        mesh.Grid(kColumns, kFaceRows + kTopRows - 1, point, [&](int, int row) { return row < kFaceRows ? kFace[row].part : kInterior; });
    }

    void AddVent(float x) {
        const Vector3 center(x, brow - 0.068f, eye.z + kBrow - 0.05f);
        mesh.Box(kChrome, center, {0.125f, 0.056f, 0.012f});
        mesh.Box(kTrim, center, {0.117f, 0.048f, 0.016f});
        for (const float y : {-0.012f, 0.0f, 0.012f}) mesh.Box(kCastMetal, center + kUp * y, {0.11f, 0.003f, 0.022f});
    }

    // The padding of the windscreen's pillar and of the rail above it, and a sun visor.
    void AddFrame() {
        constexpr int kSteps = 8;
        constexpr float kRadius = 0.022f, kDepth = 0.028f;  // m
        std::vector<Vector3> pillar, header;
        for (float step = 0; step <= kSteps; ++step) {
            pillar.push_back(Within(greenhouse.pillar, step / kSteps, kDepth));
            header.push_back(Within(greenhouse.pillar * step / kSteps, 1, kDepth));
        }
        mesh.Tube(kInterior, pillar, kRadius);
        mesh.Tube(kLining, header, 0.8f * kRadius);
        AddCushion(kLining, header[kSteps / 2 + 1] + Vector3(0, 0.012f, -0.1f), {0.3f, 0.02f, 0.13f}, 8);
    }

    // For somebody whose eyes are at that z
    void AddSeat(float z) {
        constexpr float kRecline = -14;  // degrees
        const Vector3 sitter(-eye.x, eye.y, z), cushion = sitter + Vector3(0, -0.79f, 0.08f);
        AddCushion(kSeat, cushion, {0.48f, 0.13f, 0.52f}, -8);
        AddCushion(kSeat, sitter + Vector3(0, -0.48f, -0.24f), {0.48f, 0.62f, 0.13f}, kRecline);
        mesh.Box(kTrim, {cushion.x, (cushion.y + floor) / 2, cushion.z}, {0.3f, std::max(cushion.y - floor, 0.02f), 0.4f});
        if (z - 0.15f < spec.cabin.roofRear) return;
        AddCushion(kSeat, sitter + Vector3(0, -0.05f, -0.29f), {0.24f, 0.16f, 0.09f});
        for (const float x : {-0.06f, 0.06f}) mesh.Box(kChrome, sitter + Vector3(x, -0.16f, -0.3f), {0.01f, 0.1f, 0.01f});
    }

    // The tunnel that holds the gear lever, and above it the panel with radio and heating.
    void AddConsole() {
        const Vector3 lever = eye + cockpit::kLeverPivot;
        const float width = 2 * (0.09f - lever.x);
        AddCushion(kInterior, {0, (lever.y + floor) / 2, eye.z + 0.3f}, {width, lever.y - floor, 0.9f});
        mesh.Box(kChrome, lever, {0.1f, 0.012f, 0.13f}, 0.005f);

        const Vector3 panel(0, brow - 0.175f, eye.z + kBrow - 0.055f);
        mesh.Box(kInterior, {0, (panel.y + lever.y) / 2, panel.z + 0.08f}, {0.2f, panel.y - lever.y + 0.06f, 0.16f}, 0.01f);
        mesh.Box(kTrim, panel, {0.26f, 0.12f, 0.03f}, 0.008f);
        mesh.Box(kDisplay, panel + Vector3(0, 0.025f, -0.015f), {0.15f, 0.04f, 0.004f});
        for (const float x : {-0.08f, 0.0f, 0.08f}) mesh.Pebble(kChrome, panel + Vector3(x, -0.028f, -0.018f), Vector3(0.03f), 0.8f);
    }

    // Its stalk runs up the windscreen to the roof.
    void AddMirror() {
        float up = 0.95f;
        while (up > 0.5f && (greenhouse.at(0, up).z < eye.z + 0.42f || greenhouse.at(0, up).y > eye.y + 0.3f)) up -= 0.01f;
        const Vector3 holder = Within(0, up, 0.02f), center = holder + Vector3(0, -0.04f, -0.02f);
        mesh.Tube(kTrim, std::array{center, holder, Within(0, (up + 1) / 2, 0.02f), Within(0, 1, 0.02f)}, 0.007f, 6);

        MeshBuilder mirror = MirrorGlass({0.15f, 0.036f});
        mirror.Move({}, -kForward * 0.0135f);
        mirror.RoundedBox(kTrim, {0.17f, 0.052f, 0.026f}, 0.012f, kSpacing);
        mirror.Move(MirrorAim(eye - center), center);
        mesh.Add(mirror);
    }

    // Parked outside, at the foot of the windscreen. Places are shares of its half width, negative to the left.
    void AddWiper(float pivot, float tip) {
        const auto at = [&](float across, float up, float lift) {
            return Within(greenhouse.pillar * std::max(std::abs(across), 0.02f), up, -lift) * Vector3(std::copysign(1.0f, across), 1, 1);
        };
        const float heel = Mix(pivot, tip, 0.25f), middle = (heel + tip) / 2;
        mesh.Tube(kTrim, std::array{at(pivot, 0, 0), at(Mix(pivot, heel, 0.5f), 0.07f, 0.03f), at(middle, 0.14f, 0.025f)}, 0.005f, 4);
        mesh.Tube(kTrim, std::array{at(heel, 0.13f, 0.012f), at(middle, 0.15f, 0.012f), at(tip, 0.17f, 0.012f)}, 0.006f, 4);
    }

    const BodySpec& spec;
    const Greenhouse& greenhouse;
    const Vector3 eye;
    const float floor;
    const float brow = std::min(eye.y - 0.225f, Foot(0).y + 0.1f);
    const Ring ring = spec.CabinBase();
    MeshBuilder mesh;
};

}

void content::AddInterior(MeshBuilder& mesh, const BodySpec& spec, const Greenhouse& greenhouse, float originHeight) {
    mesh.Add(Upholsterer(spec, greenhouse, originHeight).Build());
}

content::MeshBuilder content::MirrorGlass(Vector2 size) {
    constexpr int kRows = 2;
    constexpr float kBulge = 0.09f;  // of its height
    const auto point = [&](int column, int row) {
        return Vector3((Vector2(column, static_cast<float>(row) / kRows) - 0.5f) * size, row == 1 ? -kBulge * size.y : 0);
    };
    MeshBuilder glass;
    glass.Grid(1, kRows, point, [](int, int) { return kChrome; });
    return glass;
}

Quaternion content::MirrorAim(Vector3 toEye) { return Facing(kForward - glm::normalize(toEye)); }

float content::CabinFloor(const BodySpec& spec) {
    constexpr float kLongestLegs = 1;  // m below the eyes
    return std::max(spec.sill.At(spec.cockpit.eye.z) + 0.05f, spec.cockpit.eye.y - kLongestLegs);
}
