#include "content/shape/BodyMesh.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <map>
#include <numbers>

#include "content/shape/Interior.h"
#include "content/shape/MeshBuilder.h"
#include "engine/math/Rotation.h"

using engine::Mix;
using engine::Vector2;
using engine::Vector3;

namespace {

using namespace content;

constexpr float kWellDepth = 0.34f;  // m from the skin to the inner end of a wheel's well
constexpr float kRoofEdge = 0.04f;   // m that the roof's rounded edge is high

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
        AddMirrors();
        AddInterior(mesh, spec, originHeight);
        return mesh.Finish();
    }

private:
    // Front, sides and rear, up to the shoulder. Rows that an arch cuts off end on its edge.
    void AddSides() {
        static constexpr float kRows[]{0, 0.06f, 0.14f, 0.3f, 0.52f, 0.7f, 0.74f, 0.86f, 0.93f, 0.97f, 1};
        const auto point = [this](int column, int row) {
            const float around = columns[column];
            return skin.At(around, std::max(skin.Lower(around), Mix(skin.Sill(around), skin.Shoulder(around), kRows[row])));
        };
        const auto part = [this](int column, int row) {
            const bool arch = skin.ArchAt((columns[column] + columns[column + 1]) / 2);
            return !arch && row < (spec.cladding ? 3 : 1) ? kTrim : spec.twoTone ? kSecondPaint : kPaint;
        };
        MeshBuilder half;
        half.Grid(static_cast<int>(columns.size()) - 1, static_cast<int>(std::size(kRows)) - 1, point, part);
        AddBothSides(half);
    }

    // Bonnet, boot and the ledge below the windows: from edge to edge, open where the cabin stands.
    void AddDeck() {
        static constexpr float kAcross[]{-1, -0.95f, -0.84f, -0.62f, -0.3f, 0, 0.3f, 0.62f, 0.84f, 0.95f, 1};
        const auto point = [this](int across, int column) {
            const Vector3 edge = skin.At(columns[column], skin.Shoulder(columns[column]));
            return Vector3(edge.x * kAcross[across], skin.Deck(kAcross[across], edge.z) - originHeight, edge.z);
        };
        const auto part = [&](int across, int column) {
            const auto inCabin = [&](float scale) {
                for (const int i : {0, 1})
                    for (const int j : {0, 1})
                        if (const Vector3 corner = point(across + i, column + j); !cabinBase.Holds({corner.x, corner.z}, scale))
                            return false;
                return true;
            };
            return inCabin(0.97f) ? MeshBuilder::kHole : static_cast<int>(inCabin(1.01f) ? kTrim : kPaint);
        };
        mesh.Grid(static_cast<int>(std::size(kAcross)) - 1, static_cast<int>(columns.size()) - 1, point, part);
    }

    void AddWheelWells() {
        MeshBuilder wells;
        for (const BodySurface::Arch& arch : arches) {
            std::vector<Vector3> edge, sill;  // from the rear to the front
            for (const float around : columns)
                if (const BodySurface::Arch* const here = skin.ArchAt(around); here && here->z == arch.z) {
                    edge.push_back(skin.At(around, skin.Lower(around)));
                    sill.push_back(skin.At(around, skin.Sill(around)));
                }
            const float inner = edge[edge.size() / 2].x - kWellDepth;
            const auto in = [inner](Vector3 p) { return Vector3(inner, p.y, p.z); };
            const auto down = [this](Vector3 p) { return Vector3(p.x, spec.sill.At(p.z) - originHeight, p.z); };

            for (std::size_t i = 0; i + 1 < edge.size(); ++i) {
                const Vector3 a = edge[i], b = edge[i + 1];
                wells.Quad(kTrim, b, in(b), in(a), a);
                wells.Quad(kTrim, down(in(b)), down(in(a)), in(a), in(b));
            }
            const Vector3 rear = edge.front(), front = edge.back();
            wells.Quad(kTrim, rear, in(rear), down(in(rear)), sill.front());
            wells.Quad(kTrim, front, sill.back(), down(in(front)), in(front));
        }
        AddBothSides(wells);
    }

    void AddFloor() {
        const auto edge = [this](int side, int column) {
            Vector3 point = skin.At(columns[column], skin.Sill(columns[column]));
            if (skin.ArchAt(columns[column])) point.x -= kWellDepth;
            return side ? point : point * Vector3(-1, 1, 1);
        };
        MeshBuilder floor;
        floor.Grid(1, static_cast<int>(columns.size()) - 1, edge, [](int, int) { return kTrim; });
        floor.Flip();
        mesh.Add(floor);
    }

    void AddInlay(const Inlay& inlay) {
        const float from = skin.outline.Around(inlay.from), to = skin.outline.Around(inlay.to);
        const float lowEnd = inlay.lowEnd > 0 ? inlay.lowEnd : inlay.low, highEnd = inlay.highEnd > 0 ? inlay.highEnd : inlay.high;
        const float proud =
            0.0045f *
            static_cast<float>(Layer({from, to, std::min(inlay.low, lowEnd), std::max(inlay.high, highEnd)}));  // m above the skin
        const auto at = [&](float along, float up, float above = 0) {
            const float low = Mix(inlay.low, lowEnd, along), high = Mix(inlay.high, highEnd, along);
            return skin.At(skin.outline.Between(from, to, along), Mix(low, high, up), proud + above);
        };
        const auto part = [&](int, int) { return inlay.part; };

        MeshBuilder piece;
        if (inlay.round) {
            constexpr int kSteps = 20, kRings = 3;
            piece.Grid(
                kSteps, kRings,
                [&](int c, int r) {
                    const float angle = 2 * std::numbers::pi_v<float> * static_cast<float>(c % kSteps) / kSteps,
                                size = 0.5f * (1 - static_cast<float>(r) / kRings);
                    return at(0.5f - size * std::cos(angle), 0.5f + size * std::sin(angle));
                },
                part);
        } else {
            const int steps = std::max(1, static_cast<int>(std::ceil(glm::length(skin.outline.At(to) - skin.outline.At(from)) / 0.06f))),
                      rows = steps > 1 ? 3 : 8;
            piece.Grid(
                steps, rows,
                [&](int c, int r) {
                    return at(1 - static_cast<float>(c) / static_cast<float>(steps), static_cast<float>(r) / static_cast<float>(rows));
                },
                part);
        }
        const bool crossesTheMiddle =
            inlay.from.face == inlay.to.face && inlay.from.face != RingPoint::Side && inlay.from.at * inlay.to.at < 0;
        if (inlay.part == kPlate) AddNumber(piece, {std::abs(inlay.to.at - inlay.from.at), inlay.high - inlay.low}, at);
        if (crossesTheMiddle) mesh.Add(piece);
        else AddBothSides(piece);
    }

    // The characters of a number plate are strokes between nine points, told as the keys of a number pad.
    void AddNumber(MeshBuilder& piece, Vector2 size, const std::function<Vector3(float along, float up, float proud)>& at) const {
        static const std::map<char, const char*> strokes{
            {'0', "17931"},    {'1', "482"},    {'2', "796413"},   {'3', "7931 46"}, {'4', "746 93"},  {'5', "974631"},
            {'6', "971364"},   {'7', "792"},    {'8', "17931 46"}, {'9', "647931"},  {'A', "1793 46"}, {'E', "9713 46"},
            {'H', "71 93 46"}, {'K', "71 943"}, {'L', "713"},      {'P', "17964"},   {'Z', "7913"}};
        const float high = 0.66f * size.y, wide = 0.55f * high, thick = 0.085f * high, step = 1.65f * wide;  // m
        Vector2 corner((size.x - step * static_cast<float>(spec.plate.size()) + step - wide) / 2, (size.y - high) / 2);
        for (const char sign : spec.plate) {
            const auto known = strokes.find(sign);
            for (const char* key = known == strokes.end() ? "" : known->second; *key; ++key) {
                if (*key == ' ' || key[1] == ' ' || !key[1]) continue;
                const auto point = [&](char digit) {
                    return corner +
                           Vector2(static_cast<float>((digit - '1') % 3) / 2 * wide, static_cast<float>((digit - '1') / 3) / 2 * high);
                };
                const Vector2 from = point(key[0]), to = point(key[1]), way = glm::normalize(to - from) * thick, aside(-way.y, way.x);
                const auto on = [&](Vector2 place) { return at(1 - place.x / size.x, place.y / size.y, 0.006f); };
                piece.Quad(kTrim, on(from - way - aside), on(from - way + aside), on(to + way + aside), on(to + way - aside));
            }
            corner.x += step;
        }
    }

    // How many inlays lie one upon the other there, with the new one
    struct Frame {
        float from, to, low, high;
        int layer = 1;
    };
    int Layer(Frame frame) {
        for (const Frame& other : laid)
            if (other.from < frame.to && frame.from < other.to && other.low < frame.high && frame.low < other.high)
                frame.layer = std::max(frame.layer, other.layer + 1);
        laid.push_back(frame);
        return frame.layer;
    }

    void AddBlock(const Block& block) {
        MeshBuilder piece;
        piece.Box(block.part, {}, block.size, block.bevel);
        piece.Move(engine::TurnAbout(engine::kRight, block.pitch), block.center - Vector3(0, originHeight, 0));
        if (block.onBothSides) AddBothSides(piece);
        else mesh.Add(piece);
    }

    // The cabin stands on a ring and narrows to the roof.
    Vector3 CabinPoint(float around, float up, float outward) const {
        const Vector2 place = Mix(cabinBase.At(around), cabinRoof.At(around), up), fromMiddle = place - Vector2(0, RoofMiddle());
        const float bulge = 0.14f * up * (1 - up);
        const Vector2 point = place + fromMiddle / std::max(0.01f, glm::length(fromMiddle)) * (bulge + outward);

        const Vector2 base = cabinBase.At(around);
        const float bottom = skin.Deck(base.x / spec.halfWidth, base.y) - 0.015f, top = spec.cabin.height - kRoofEdge - spec.cabin.crown;
        return {point.x, Mix(bottom, top, up) - originHeight, point.y};
    }
    float RoofMiddle() const { return (spec.cabin.roofFront + spec.cabin.roofRear) / 2; }

    void AddCabin() {
        const auto& cabin = spec.cabin;
        struct Column {
            float around;
            BodyPart behind;  // from here to the next one towards the rear
        };
        const auto side = [this](float z) { return cabinBase.Around({RingPoint::Side, z}); };
        std::vector<Column> frame{{0, kGlass},
                                  {0.4f, kGlass},
                                  {0.7f, kGlass},
                                  {0.972f, kPaint},
                                  {1, kPaint},
                                  {1.006f, kGlass},
                                  {side(cabin.lastPillar), kPaint},
                                  {2.05f, kGlass},
                                  {2.3f, kGlass},
                                  {2.6f, kGlass},
                                  {3, kGlass}};
        for (const float pillar : cabin.pillars) {
            frame.push_back({side(pillar + 0.035f), kTrim});
            frame.push_back({side(pillar - 0.035f), kGlass});
        }
        std::ranges::sort(frame, std::greater(), &Column::around);

        const float rows[]{0, cabin.glassFrom, 0.35f, 0.65f, 0.93f, 1};
        const int steps = static_cast<int>(frame.size()) - 1, lastRow = static_cast<int>(std::size(rows)) - 2;
        const auto wall = [&](float outward) {
            return [&, outward](int column, int row) { return CabinPoint(frame[column].around, rows[row], outward); };
        };
        const auto part = [&](int column, int row) {
            const BodyPart own = frame[column + 1].behind;
            return own == kPaint || row == lastRow ? kPaint : row == 0 ? kTrim : own;
        };

        static constexpr float kRings[]{1, 0.965f, 0.9f, 0.6f, 0.3f, 0};
        const auto roof = [&](float lower) {
            return [&, lower](int column, int ring) {
                const Vector3 edge = CabinPoint(frame[column].around, 1, 0);
                const float scale = kRings[ring], rounding = engine::Fraction(0.9f, 1, scale);
                const float rise = kRoofEdge * std::sqrt(1 - rounding * rounding) + cabin.crown * (1 - scale * scale);
                return Vector3(edge.x * scale, edge.y + rise - lower, Mix(RoofMiddle(), edge.z, scale));
            };
        };
        const int rings = static_cast<int>(std::size(kRings)) - 1;

        MeshBuilder half, lining;
        half.Grid(steps, lastRow + 1, wall(0), part);
        half.Grid(steps, rings, roof(0), [](int, int) { return kPaint; });
        lining.Grid(steps, lastRow + 1, wall(-0.025f),
                    [&](int column, int row) { return part(column, row) == kGlass ? MeshBuilder::kHole : static_cast<int>(kLining); });
        lining.Grid(
            steps, 1,
            [&](int column, int row) {  // window sills
                const Vector3 edge = CabinPoint(frame[column].around, 0, -0.01f) + engine::kUp * 0.022f;
                return row ? edge : Vector3(edge.x * 0.8f, edge.y - 0.01f, Mix(RoofMiddle(), edge.z, 0.93f));
            },
            [](int, int) { return kInterior; });
        lining.Grid(steps, rings, roof(0.03f), [](int, int) { return kLining; });
        lining.Flip();
        half.Add(lining);
        AddBothSides(half);
    }

    void AddMirrors() {
        const float z = spec.cabin.front - 0.42f, x = skin.outline.At(skin.outline.Around({RingPoint::Side, z})).x + 0.06f;
        const Vector3 center(x, spec.shoulder.At(z) + 0.07f - originHeight, z);
        MeshBuilder mirror;
        mirror.Pebble(kPaint, center, {0.2f, 0.13f, 0.12f}, 0.85f);
        mirror.Pebble(kTrim, center - Vector3(0, 0, 0.045f), {0.185f, 0.118f, 0.05f}, 0.5f);
        mirror.Box(kChrome, center - Vector3(0, 0, 0.07f), {0.14f, 0.08f, 0.006f});
        mirror.Pebble(kTrim, center - Vector3(0.09f, 0.055f, 0), {0.16f, 0.035f, 0.06f}, 0.6f);
        AddBothSides(mirror);
    }

    void AddBothSides(MeshBuilder half) {
        half.Mirror();
        mesh.Add(half);
    }

    const BodySpec& spec;
    const BodySurface skin;
    const std::vector<float>& columns = skin.Columns();
    const Ring cabinBase{spec.cabin.front, spec.cabin.rear, spec.cabin.halfWidth, spec.cabin.bow, 7};
    const Ring cabinRoof{spec.cabin.roofFront, spec.cabin.roofRear, spec.cabin.roofHalfWidth, spec.cabin.bow, 7};
    const std::vector<BodySurface::Arch> arches;
    const float originHeight;
    std::vector<Frame> laid;
    MeshBuilder mesh;
};

}

std::shared_ptr<engine::Mesh> content::BuildBodyMesh(const BodySpec& spec, std::vector<BodySurface::Arch> arches, float originHeight) {
    return BodyMaker(spec, std::move(arches), originHeight).Make();
}
