#include "content/shape/BodyMesh.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "content/shape/MeshBuilder.h"
#include "engine/math/Rotation.h"

using engine::Mix;
using engine::Vector2;
using engine::Vector3;

namespace {

using namespace content;

constexpr float kHalfTurn = std::numbers::pi_v<float>;
constexpr float kRoofEdge = 0.04f;              // m that the roof's rounded edge is high

// One body, built from the outside in.
class BodyMaker {
public:
    BodyMaker(const BodySpec& spec, std::vector<BodySurface::Arch> arches, float originHeight)
        : spec(spec), skin(spec, arches, originHeight), arches(std::move(arches)), originHeight(originHeight) {}

    std::shared_ptr<engine::Mesh> Make() {
        AddSides();
        AddDeck();
        AddWheelWells();
        AddFloor();
        for (const Inlay& inlay : spec.inlays) AddInlay(inlay);
        for (const Block& block : spec.blocks) AddBlock(block);
        AddCabin();
        if (spec.mirrors) AddMirrors();
        AddSeats();
        return mesh.Finish();
    }

private:
    // Front, sides and rear, up to the shoulder. Rows that an arch cuts off end on its edge.
    void AddSides() {
        static constexpr float kRows[]{0, 0.06f, 0.14f, 0.3f, 0.52f, 0.7f, 0.74f, 0.86f, 0.93f, 0.97f, 1};
        const std::vector<float>& columns = skin.Columns();
        const auto point = [&](int column, int row) {
            const float around = columns[column], sill = std::min(skin.Lower(around), spec.sill.At(skin.outline.At(around).y));
            return skin.At(around, std::max(skin.Lower(around), Mix(sill, skin.Shoulder(around), kRows[row])));
        };
        const auto part = [&](int column, int row) {
            const bool arch = skin.ArchAt((columns[column] + columns[column + 1]) / 2);
            return int(!arch && row < (spec.cladding ? 3 : 1) ? kTrim : spec.twoTone ? kSecondPaint : kPaint);
        };
        mesh.Grid(int(columns.size()) - 1, int(std::size(kRows)) - 1, [&](int c, int r) { return point(int(columns.size()) - 1 - c, r); },
                  [&](int c, int r) { return part(int(columns.size()) - 2 - c, r); });
        mesh.Mirror();
    }

    // Bonnet, boot and the ledge below the windows: from edge to edge, open where the cabin stands.
    void AddDeck() {
        static constexpr float kAcross[]{-1, -0.95f, -0.84f, -0.62f, -0.3f, 0, 0.3f, 0.62f, 0.84f, 0.95f, 1};
        const std::vector<float>& columns = skin.Columns();
        const auto point = [&](int across, int column) {
            const Vector3 edge = skin.At(columns[column], skin.Shoulder(columns[column]));
            return Vector3(edge.x * kAcross[across], skin.Deck(kAcross[across], edge.z) - originHeight, edge.z);
        };
        const auto part = [&](int across, int column) {
            int inside = 0, deep = 0;
            for (const int i : {0, 1})
                for (const int j : {0, 1}) {
                    const Vector3 corner = point(across + i, column + j);
                    inside += cabinBase.Holds({corner.x, corner.z}, 1.01f);
                    deep += cabinBase.Holds({corner.x, corner.z}, 0.86f);
                }
            return deep == 4 ? -1 : int(inside == 4 ? kTrim : kPaint);
        };
        // Columns run backward, so that rows run from the front to the rear: seen from above, that is turned round.
        const int last = int(columns.size()) - 1;
        mesh.Grid(10, last, [&](int a, int c) { return point(a, last - c); }, [&](int a, int c) { return part(a, last - c - 1); });
    }

    void AddWheelWells() {
        constexpr float kDeep = 0.34f;
        MeshBuilder wells;
        for (const BodySurface::Arch& arch : arches) {
            const std::vector<float>& columns = skin.Columns();
            std::vector<Vector3> edge;
            for (const float around : columns)
                if (const BodySurface::Arch* at = skin.ArchAt(around); at && at->z == arch.z) edge.push_back(skin.At(around, skin.Lower(around)));
            if (edge.size() < 2) continue;
            const float inner = edge[edge.size() / 2].x - kDeep;
            const auto in = [&](Vector3 p) { return Vector3(inner, p.y, p.z); };
            const auto down = [&](Vector3 p) { return Vector3(p.x, spec.sill.At(p.z) - originHeight, p.z); };
            for (std::size_t i = 0; i + 1 < edge.size(); ++i) {
                const Vector3 a = edge[i], b = edge[i + 1];
                wells.Quad(kTrim, a, in(a), in(b), b);
                wells.Quad(kTrim, down(in(a)), down(in(b)), in(b), in(a));
            }
            for (const bool front : {true, false}) {
                const Vector3 a = front ? edge.front() : edge.back();
                if (front) wells.Quad(kTrim, a, down(a), down(in(a)), in(a));
                else wells.Quad(kTrim, a, in(a), down(in(a)), down(a));
            }
        }
        wells.Mirror();
        mesh.Add(wells);
    }

    void AddFloor() {
        const std::vector<float>& columns = skin.Columns();
        const auto edge = [&](int column) {
            const float around = columns[column];
            Vector3 point = skin.At(around, spec.sill.At(skin.outline.At(around).y));
            if (skin.ArchAt(around)) point.x -= 0.34f;
            return point;
        };
        const auto left = [](Vector3 p) { return Vector3(-p.x, p.y, p.z); };
        for (int i = 0; i + 1 < int(columns.size()); ++i) mesh.Quad(kTrim, edge(i), left(edge(i)), left(edge(i + 1)), edge(i + 1));
    }

    void AddInlay(const Inlay& inlay) {
        const float from = skin.outline.Around(inlay.from), to = skin.outline.Around(inlay.to);
        const float lowEnd = inlay.lowEnd > 0 ? inlay.lowEnd : inlay.low, highEnd = inlay.highEnd > 0 ? inlay.highEnd : inlay.high;
        int layer = 1;                              // above all that it covers
        for (const Laid& other : laid)
            if (other.from < to && from < other.to && other.low < std::max(inlay.high, highEnd) && std::min(inlay.low, lowEnd) < other.high) layer = std::max(layer, other.layer + 1);
        laid.push_back({from, to, std::min(inlay.low, lowEnd), std::max(inlay.high, highEnd), layer});
        const float proud = 0.0045f * float(layer);         // m

        const auto at = [&](float along, float up) {
            return skin.At(skin.outline.Between(from, to, along), Mix(Mix(inlay.low, lowEnd, along), Mix(inlay.high, highEnd, along), up), proud);
        };
        const auto part = [&](int, int) { return int(inlay.part); };

        MeshBuilder piece;
        if (inlay.round) {
            constexpr int kSteps = 20;
            piece.Grid(kSteps, 3, [&](int c, int r) {
                const float angle = 2 * kHalfTurn * float(c % kSteps) / kSteps, size = 0.5f * (1 - float(r) / 3);
                return at(0.5f - size * std::cos(angle), 0.5f + size * std::sin(angle));
            }, part);
        } else {
            const int columns = std::max(1, int(std::ceil(glm::length(skin.outline.At(to) - skin.outline.At(from)) / 0.06f)));
            const int rows = columns > 1 ? 3 : 8;
            piece.Grid(columns, rows, [&](int c, int r) { return at(1 - float(c) / float(columns), float(r) / float(rows)); }, part);
        }
        const bool crossesTheMiddle = inlay.from.at * inlay.to.at < 0 && inlay.from.face == inlay.to.face && inlay.from.face != Place::Side;
        if (!crossesTheMiddle) piece.Mirror();
        mesh.Add(piece);
    }

    void AddBlock(const Block& block) {
        MeshBuilder piece;
        piece.Box(block.part, {}, block.size, block.bevel);
        piece.Move(engine::TurnAbout(engine::kRight, block.pitch), block.center - Vector3(0, originHeight, 0));
        if (block.onBothSides) piece.Mirror();
        mesh.Add(piece);
    }

    // The greenhouse stands on a ring and narrows to the roof.
    Vector3 CabinPoint(float around, float up, float outward = 0) const {
        const auto& cabin = spec.cabin;
        const Vector2 base = cabinBase.At(around), roof = cabinRoof.At(around);
        const Vector2 place = Mix(base, roof, up), middle(0, (cabin.roofFront + cabin.roofRear) / 2);
        const Vector2 away = place - middle;
        const float bulge = 0.035f * 4 * up * (1 - up) + outward;
        const Vector2 point = place + away / std::max(0.01f, glm::length(away)) * bulge;
        return {point.x, Mix(skin.Deck(base.x / spec.halfWidth, base.y) - 0.015f, cabin.height - kRoofEdge - cabin.crown, up) - originHeight, point.y};
    }

    void AddCabin() {
        const auto& cabin = spec.cabin;
        struct Column {
            float around;
            BodyPart next;                          // between this one and the next
        };
        std::vector<Column> columns;
        const auto side = [this](float z) { return cabinBase.Around({Place::Side, z}); };
        for (const float front : {0.0f, 0.4f, 0.7f, 0.9f}) columns.push_back({front, kGlass});
        columns.push_back({0.97f, kPaint});
        columns.push_back({side(cabin.front - 0.11f * (cabin.front - cabin.rear)), kGlass});
        for (const float pillar : cabin.pillars) {
            columns.push_back({side(pillar + 0.035f), kTrim});
            columns.push_back({side(pillar - 0.035f), kGlass});
        }
        columns.push_back({side(cabin.lastPillar), kPaint});
        for (const float rear : {0.95f, 0.7f, 0.4f, 0.0f}) columns.push_back({3 - rear, kGlass});
        std::ranges::sort(columns, {}, &Column::around);

        const float rows[]{0, cabin.glassFrom, 0.35f, 0.65f, 0.93f, 1};
        const int last = int(columns.size()) - 1;
        const auto part = [&](int column, int row) {
            const BodyPart own = columns[column].next;
            if (own == kPaint) return int(kPaint);
            return int(row == 0 ? kTrim : row == 4 ? kPaint : own);
        };
        MeshBuilder half;
        half.Grid(last, 5, [&](int c, int r) { return CabinPoint(columns[last - c].around, rows[r]); }, [&](int c, int r) { return part(last - c - 1, r); });
        // The same from within, but for the glass.
        half.Grid(last, 5, [&](int c, int r) { return CabinPoint(columns[c].around, rows[r], -0.025f); },
                  [&](int c, int r) { return part(c, r) == kGlass ? -1 : int(kInterior); });

        static constexpr float kRings[]{1, 0.965f, 0.9f, 0.6f, 0.3f, 0};
        const auto roof = [&](int column, int ring, float lower) {
            const Vector3 edge = CabinPoint(columns[column].around, 1);
            const float middle = (cabin.roofFront + cabin.roofRear) / 2, scale = kRings[ring], rounding = engine::Fraction(0.9f, 1, scale);
            const float rise = kRoofEdge * std::sqrt(1 - rounding * rounding) + cabin.crown * (1 - scale * scale);
            return Vector3(edge.x * scale, edge.y + rise - lower, middle + (edge.z - middle) * scale);
        };
        half.Grid(last, 5, [&](int c, int r) { return roof(last - c, r, 0); }, [&](int, int) { return int(kPaint); });
        half.Grid(last, 5, [&](int c, int r) { return roof(c, r, 0.03f); }, [&](int, int) { return int(kInterior); });
        half.Mirror();
        mesh.Add(half);
    }

    void AddMirrors() {
        const float z = spec.cabin.front - 0.42f, x = skin.outline.At(skin.outline.Around({Place::Side, z})).x + 0.06f;
        const Vector3 center(x, spec.shoulder.At(z) + 0.07f - originHeight, z);
        MeshBuilder mirror;
        mirror.Box(kPaint, center, {0.2f, 0.12f, 0.09f}, 0.028f);
        mirror.Box(kTrim, center - Vector3(0.09f, 0.05f, 0), {0.12f, 0.03f, 0.05f});
        mirror.Quad(kChrome, center + Vector3(-0.08f, -0.04f, -0.047f), center + Vector3(-0.08f, 0.04f, -0.047f), center + Vector3(0.08f, 0.04f, -0.047f),
                    center + Vector3(0.08f, -0.04f, -0.047f));
        mirror.Mirror();
        mesh.Add(mirror);
    }

    // What one sees through the glass.
    void AddSeats() {
        const auto& cabin = spec.cabin;
        const float waist = spec.shoulder.At((cabin.front + cabin.rear) / 2) - originHeight, floor = waist - 0.55f, width = spec.halfWidth - 0.13f;
        const Vector3 low(-width, floor, cabin.rear + 0.15f), high(width, waist - 0.01f, cabin.front - 0.05f);
        MeshBuilder seats;
        const auto wall = [&](Vector3 a, Vector3 b, Vector3 c, Vector3 d) { seats.Quad(kInterior, a, b, c, d); };
        wall({low.x, low.y, low.z}, {low.x, low.y, high.z}, {high.x, low.y, high.z}, {high.x, low.y, low.z});             // floor
        wall({low.x, low.y, high.z}, {low.x, high.y, high.z}, {high.x, high.y, high.z}, {high.x, low.y, high.z});         // to the engine
        wall({high.x, low.y, low.z}, {high.x, high.y, low.z}, {low.x, high.y, low.z}, {low.x, low.y, low.z});             // to the boot
        wall({high.x, low.y, high.z}, {high.x, high.y, high.z}, {high.x, high.y, low.z}, {high.x, low.y, low.z});
        wall({low.x, low.y, low.z}, {low.x, high.y, low.z}, {low.x, high.y, high.z}, {low.x, low.y, high.z});

        seats.Box(kInterior, {0, waist - 0.055f, cabin.front - 0.36f}, {1.7f * cabin.halfWidth, 0.16f, 0.42f}, 0.04f);                    // dashboard
        for (const float z : spec.cabin.seatRows)
            for (const float x : {-0.36f, 0.36f}) {
                seats.Box(kInterior, {x, waist - 0.42f, z}, {0.5f, 0.16f, 0.52f}, 0.05f);
                seats.Box(kInterior, {x, waist - 0.12f, z - 0.28f}, {0.48f, 0.62f, 0.13f}, 0.05f);
                if (z - 0.35f > cabin.roofRear) seats.Box(kInterior, {x, waist + 0.27f, z - 0.3f}, {0.26f, 0.16f, 0.09f}, 0.035f);
            }
        mesh.Add(seats);
    }

    const BodySpec& spec;
    const BodySurface skin;
    const Ring cabinBase{spec.cabin.front, spec.cabin.rear, spec.cabin.halfWidth, spec.cabin.bow, 7};
    const Ring cabinRoof{spec.cabin.roofFront, spec.cabin.roofRear, spec.cabin.roofHalfWidth, spec.cabin.bow, 7};
    const std::vector<BodySurface::Arch> arches;
    const float originHeight;
    struct Laid {
        float from, to, low, high;                  // the frame of an inlay
        int layer;
    };
    std::vector<Laid> laid;
    MeshBuilder mesh;
};

}

std::shared_ptr<engine::Mesh> content::BuildBodyMesh(const BodySpec& spec, std::vector<BodySurface::Arch> arches, float originHeight) {
    return BodyMaker(spec, std::move(arches), originHeight).Make();
}
