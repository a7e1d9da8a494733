/*
 * Turns a body's specification and surface into meshes: either one per panel, with hinge and
 * lenses, or a single coarse one for the view from afar. BodyMaker lays a grid over the right
 * side, spans the deck from that grid's upper edge and stands the cabin on the deck. Cells are
 * sorted by their place into panels and materials, and go with their mirror images into one piece
 * per panel. Finishing adds still more to those pieces, so a maker serves for one result only, and
 * both functions at the end make a fresh one.
 */
#include "content/shape/BodyMesh.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

#include "content/shape/Interior.h"
#include "content/shape/MeshBuilder.h"
#include "engine/math/Rotation.h"

using namespace engine;

namespace {

using namespace content;
using Corner = MeshBuilder::Corner;
using Cell = MeshBuilder::Cell;

constexpr float kWellDepth = 0.38f;     // m from the outline to the inner end of a wheel's well
constexpr float kRoofEdge = 0.05f;      // m that the roof's rounded edge is high
constexpr float kShutGap = 0.006f;      // m round a part on hinges
constexpr float kFlangeDepth = 0.03f;   // m
constexpr float kDoorSill = 0.14f;      // 0..1 from sill to shoulder, the lower edge of doors
constexpr float kFarEdge = 0.36f;       // m, longest edge of the body seen from afar
// Places round a ring run from 0 at the middle of the front, past the front corner at 1 and the
// rear corner at 2, to 3 at the middle of the rear. They grow toward the rear while z falls.
constexpr float kScreenEdge = 0.965f;   // round the cabin's ring: where the windscreen ends
constexpr float kSideWindow = 1.012f;   // and the first side window begins
constexpr float kWindowTop = 0.96f;     // 0..1 of the cabin's wall
constexpr float kHalfPillar = 0.04f;    // m
constexpr float kChassisInset = 0.24f;  // m behind nose and tail
constexpr float kSmoothUpTo = 38;       // degrees
constexpr Vector3 kMirrored{-1, 1, 1};

// Only doors and tail doors have a left twin. Any other panel is returned as it is, so both halves
// of a bonnet or bumper gather in one piece.
Panel OnSide(Panel panel, bool left) {
    return !left ? panel : panel == Panel::RightDoor ? Panel::LeftDoor : panel == Panel::RightTailDoor ? Panel::LeftTailDoor : panel;
}

// Lens parts and lamps are matched by number, so the two enums must list them in the same order.
// Both sides share a lamp except for the indicators, which blink apart.
std::optional<Lamp> LampOf(BodyPart part, bool left) {
    if (part < kLowBeamLens || part > kIndicatorLens) return {};
    return part == kIndicatorLens && !left ? Lamp::IndicatorRight : static_cast<Lamp>(part - kLowBeamLens);
}

Vector3 Middle(const Cell& cell) { return (cell[0].position + cell[1].position + cell[2].position + cell[3].position) / 4.0f; }

// Mirroring turns the winding of a cell round, and its face would point inward. Swapping the
// second and fourth corners turns it back. Texture coordinates stay those of the right side.
Cell Mirrored(Cell cell) {
    for (Corner& corner : cell) corner.position *= kMirrored, corner.normal *= kMirrored;
    std::swap(cell[1], cell[3]);
    return cell;
}

// The stations in order, with evenly spaced ones wherever they lie further apart than the step.
std::vector<float> Filled(std::vector<float> stations, float step) {
    // There must be at least one station, as the first one starts the result.
    std::ranges::sort(stations);
    std::vector<float> filled{stations.front()};
    for (const float next : stations) {
        // From 0 to 1 with a step of 0.3 this gives 4 steps, hence 0.25, 0.5, 0.75 and 1. A
        // station equal to the last gives 0 steps and is dropped, so duplicates make no empty
        // cells.
        const float from = filled.back(), steps = std::ceil((next - from) / step);
        // The last step takes the station itself rather than a computed value, so that cuts lie
        // exactly on it.
        for (float i = 1; i <= steps; ++i) filled.push_back(i < steps ? Mix(from, next, i / steps) : next);
    }
    return filled;
}

// A grid of corners, seen from outside with its columns to the right and its rows upward.
class Sheet {
public:
    // Corners are stored row by row, with the column running fastest; At counts on that order.
    Sheet(std::size_t columnCount, std::size_t rowCount, auto cornerAt)
        : columns(static_cast<int>(columnCount)), rows(static_cast<int>(rowCount)) {
        for (int row = 0; row < rows; ++row)
            for (int column = 0; column < columns; ++column) corners.push_back(cornerAt(column, row));
    }

    const int columns, rows;

    const Corner& At(int column, int row) const { return corners[row * columns + column]; }
    // Cells are one fewer than corners each way. Their corners go lower left, upper left, upper
    // right, lower right, so the four edges are left, top, right and bottom. Mirrored, AddSides
    // and AddCabin depend on this order.
    void EachCell(auto visit) const {
        for (int row = 0; row + 1 < rows; ++row)
            for (int column = 0; column + 1 < columns; ++column)
                visit(column, row, Cell{At(column, row), At(column, row + 1), At(column + 1, row + 1), At(column + 1, row)});
    }

    // The right half of a lid on the upper edge, as a Coons patch: columns run from the middle outward, rows from the rear forward.
    // The first and the last columns of this sheet, as many as given, are its rear and front.
    Sheet Lid(int endColumns, auto crownAt) const {
        // The lid takes only positions from the topmost row, so whatever moves that row moves the
        // lid with it.
        const auto edge = [this](int column) { return At(column, rows - 1).position; };
        // With 20 columns and 5 at each end, the rear corner is column 4 and the front corner
        // column 15. The lid then has 5 columns and 12 rows.
        const int rearCorner = endColumns - 1, frontCorner = columns - endColumns;
        return Sheet(endColumns, frontCorner - rearCorner + 1, [&](int column, int row) {
            const Vector3 side = edge(rearCorner + row), rear = edge(column), front = edge(columns - 1 - column);
            // On its rim the lid repeats the positions of this sheet exactly, which leaves no gap
            // between the two.
            if (column == rearCorner) return Corner{side};
            if (row == 0 || rearCorner + row == frontCorner) return Corner{row ? front : rear};
            const float along = Fraction(edge(rearCorner).z, edge(frontCorner).z, side.z);
            // How far out the corner lies, from 0 in the middle to 1 at the side. The spacing
            // passes gradually from that of the rear to that of the front. Both corners need an x
            // other than 0.
            const float across = Mix(rear.x / edge(rearCorner).x, front.x / edge(frontCorner).x, along);
            const Vector3 toRear = rear - edge(rearCorner), toFront = front - edge(frontCorner);
            // The power makes the ends' own height fade fast: a tenth of the way in, 0.43 of it is
            // left, and halfway 0.004.
            const float rise = toRear.y * std::pow(1 - along, 8.0f) + toFront.y * std::pow(along, 8.0f);  // felt only near its end
            const float toEnd = std::min(side.z - edge(rearCorner).z, edge(frontCorner).z - side.z);
            // The crown is full in the middle and falls to nothing at the side, where across is 1.
            // Rows bend in z as the two ends do, so they do not run straight across a rounded
            // nose.
            return Corner{
                {side.x * across, side.y + rise + crownAt(toEnd) * (1 - across * across), side.z + Mix(toRear.z, toFront.z, along)}};
        });
    }

private:
    std::vector<Corner> corners;
};

// Counts the columns of the front, its corner included. Lid uses the same number for the rear, so
// both ends must have equally many.
int EndColumns(const std::vector<float>& columns) {
    return static_cast<int>(std::ranges::count_if(columns, [](float around) { return around <= 1; }));
}

// One body, built from the outside in. All is made for the right side and mirrored. Every cut between two panels is a row or a
// column of a sheet, so that their edges are smooth.
class BodyMaker {
public:
    // The longest edge of a square cell is its diagonal, hence the division: 0.36 m allows a
    // spacing of about 0.25 m. The specification and the skin are held by reference and must
    // outlive the maker.
    BodyMaker(const BodySpec& spec, const BodySurface& skin, float originHeight, float longestEdge)
        : spec(spec), skin(skin), originHeight(originHeight), spacing(longestEdge / std::numbers::sqrt2_v<float>) {
        AddSides();
        AddDeck();
        AddCabin();
        AddMirrors();
        for (const Block& block : spec.blocks) AddBlock(block);
    }

    // Adds what shows only when panels open or come off, then finishes the pieces in the order of
    // the Panel enum. Panels that got no faces, such as tail doors on a body without them, are
    // left out.
    std::vector<PanelMesh> Panels() {
        AddFloor();
        AddWalls();
        AddEngine();
        AddInterior(PieceOf(Panel::Cabin).fittings, spec, {std::bind_front(&BodyMaker::CabinPoint, this), (kScreenEdge + kSideWindow) / 2},
                    originHeight);

        std::vector<PanelMesh> panels;
        for (std::size_t i = 0; i < pieces.size(); ++i)
            if (!pieces[i].sheet.Empty() || !pieces[i].fittings.Empty()) panels.push_back(FinishPanel(static_cast<Panel>(i)));
        return panels;
    }

    // Takes neither glow nor lenses, so part numbers stay below the count of body parts and Looks
    // alone covers them. Glass stays in the solid slot here.
    std::shared_ptr<Mesh> AsOneMesh() {
        AddFloor();  // for its shadow
        MeshBuilder whole;
        for (const Piece& piece : pieces) whole.Add(piece.sheet), whole.Add(piece.fittings);
        return whole.Finish(kSmoothUpTo, Looks());
    }

private:
    // What is gathered for a panel
    struct Piece {
        MeshBuilder sheet;     // its share of sides and deck
        MeshBuilder fittings;  // all else
        MeshBuilder glow;      // the faces of its lenses once more; their parts follow those of BodyPart
        std::vector<PanelMesh::Lens> lenses;
    };
    Piece& PieceOf(Panel panel, bool left = false) { return pieces[static_cast<std::size_t>(OnSide(panel, left))]; }

    // ---- Sides and deck

    float OnSideAt(float z) const { return skin.outline.Around({RingPoint::Side, z}); }
    float OnFrontAt(float x) const { return skin.outline.Around({RingPoint::Front, x}); }
    // The front door ends at the first pillar, or at the last one if there are none between.
    float DoorRear() const { return spec.cabin.pillars.empty() ? spec.cabin.lastPillar : spec.cabin.pillars.front(); }

    std::vector<float> MakeColumns() const {
        const auto& cuts = spec.cuts;
        // Cuts for boot and tail doors are given as places at the front as well. Lid pairs columns
        // of the rear with columns of the front, so the two ends have to be divided alike.
        return skin.outline.Columns({OnSideAt(cuts.doorFront), OnSideAt(DoorRear()), OnFrontAt(cuts.hood), OnFrontAt(cuts.trunk),
                                     OnFrontAt(cuts.trunkFace), OnFrontAt(cuts.tailDoors)},
                                    spacing);
    }

    std::vector<float> MakeRows() const {
        // Rows are shares of the height, so the step in metres is divided by the tallest spot.
        // With 0.07 m between rows and sides 0.6 m tall, the step is 0.117, and one row is added
        // between 0.3 and 0.52.
        float tallest = 0;
        for (const float around : columns) tallest = std::max(tallest, skin.Shoulder(around) - skin.Sill(around));
        // A bumper cut of 0 falls together with the first row and vanishes in Filled.
        return Filled({0, 0.06f, kDoorSill, 0.3f, 0.52f, 0.7f, 0.76f, 0.86f, 0.93f, 0.97f, 1, spec.cuts.frontBumper, spec.cuts.rearBumper},
                      spacing / tallest);
    }

    float HeightOf(int column, int row) const { return Mix(skin.Sill(columns[column]), skin.Shoulder(columns[column]), rows[row]); }

    // The arch in whose opening a corner of the sides would lie, if any
    const BodySurface::Arch* ArchAt(int column, int row) const {
        const Vector2 place(skin.outline.At(columns[column]).y, HeightOf(column, row));
        // Below the hub the centre is taken at the corner's own height, so that only the distance
        // along the car counts and the opening goes straight down. The extra quarter of a cell
        // also catches corners just outside, which would otherwise leave slivers at the edge.
        for (const BodySurface::Arch& arch : skin.arches)
            if (glm::distance(place, Vector2(arch.z, std::min(arch.hub, place.y))) < arch.radius + 0.25f * spacing) return &arch;
        return nullptr;
    }

    // Corners in an arch move onto its edge. That keeps the grid even, where columns of its own would be slivers that buckle.
    Corner SideCorner(int column, int row) const {
        float around = columns[column], height = HeightOf(column, row);
        // The top row stays where it is, even inside an arch, because the deck is spanned from it.
        if (const BodySurface::Arch* const arch = ArchAt(column, row); arch && row + 1 < static_cast<int>(rows.size())) {
            const Vector2 center(arch->z, std::min(arch->hub, height)), away = Vector2(skin.outline.At(around).y, height) - center;
            // Pushes the corner outward from the centre until it is one radius away: with a radius
            // of 0.35 m, one that lies 0.2 m ahead of the hub ends up 0.35 m ahead. The small
            // lower limit avoids a division by zero at the centre itself.
            const Vector2 onEdge = center + arch->radius * away / std::max(glm::length(away), 1e-6f);
            around = OnSideAt(onEdge.x);
            height = onEdge.y;
        }
        // Coordinates are metres round the outline and height, taken after the move, so the livery
        // does not stretch near the arches.
        return {skin.At(around, height), skin.Normal(around, height), {skin.outline.Metres(around), height}};
    }

    const BodySurface::Arch* OpeningAt(int column, int row) const {
        // A cell is open only if all four of its corners lie in an arch; one that is partly inside
        // stays and ends on the arch's edge. Cells beyond the grid count as closed, so AddSides
        // may ask about any neighbour.
        const bool exists = column >= 0 && row >= 0 && column + 1 < sides.columns && row + 1 < sides.rows;
        return exists && ArchAt(column + 1, row) && ArchAt(column, row + 1) && ArchAt(column + 1, row + 1) ? ArchAt(column, row) : nullptr;
    }

    // The panels without hinges: fenders before the door, quarters behind it and the shell
    // between.
    Panel FixedPanelAt(float z) const { return z > spec.cuts.doorFront ? Panel::Fenders : z < DoorRear() ? Panel::Quarters : Panel::Shell; }

    // Cuts are rows and columns of the grid, so a cell's middle speaks for the whole cell. The
    // first match wins: bumpers go before boot, tail doors and doors. A cut of 0 leaves its panel
    // without cells here, since no middle lies below 0.
    Panel SidePanel(int column, int row) const {
        const auto& cuts = spec.cuts;
        const float around = (columns[column] + columns[column + 1]) / 2, up = (rows[row] + rows[row + 1]) / 2;
        const Vector2 place = skin.outline.At(around);
        if (place.y > skin.arches.front().z && up < cuts.frontBumper) return Panel::FrontBumper;
        if (place.y < skin.arches.back().z && up < cuts.rearBumper) return Panel::RearBumper;
        if (around > 2 && place.x < cuts.trunkFace) return Panel::Trunk;
        if (around > 2 && place.x < cuts.tailDoors && up > kDoorSill) return Panel::RightTailDoor;
        const Panel fixed = FixedPanelAt(place.y);
        return fixed == Panel::Shell && up > kDoorSill ? Panel::RightDoor : fixed;
    }

    void AddSides() {
        sides.EachCell([&](int column, int row, const Cell& cell) {
            if (OpeningAt(column, row)) return;
            const Panel panel = SidePanel(column, row);
            // With cladding, rows that begin below 0.25 are trim; of the fixed rows those are 0,
            // 0.06 and 0.14, so it reaches up to 0.3. Without it, the fixed rows give trim up to
            // 0.06.
            const BodyPart part = rows[row] < (spec.cladding ? 0.25f : 0.03f) ? kTrim : kPaint;
            PieceOf(panel).sheet.Quad(part, cell);
            PieceOf(panel, true).sheet.Quad(part, OnLeftOfLivery(Mirrored(cell)));

            constexpr int kBeside[4][2]{{-1, 0}, {0, 1}, {1, 0}, {0, -1}};  // the cells beyond its edges
            // Edge n joins corner n to the next, and the last edge leads back to corner 0. The
            // table must therefore keep the order left, top, right, bottom. An edge with an
            // opening beyond it is part of the arch, and a strip of the well starts there.
            for (int edge = 0; edge < 4; ++edge)
                if (const BodySurface::Arch* const arch = OpeningAt(column + kBeside[edge][0], row + kBeside[edge][1]))
                    AddWell(*arch, cell[edge].position, cell[(edge + 1) % 4].position);
        });
        for (const Inlay& inlay : spec.inlays)
            if (LampOf(inlay.part, false)) AddLens(inlay);
    }

    // Near the middle, the left side has its own margin of the livery.
    Cell OnLeftOfLivery(Cell cell) const {
        // Reflects the coordinate about the middle of the front, at 0, or of the rear. At the
        // front 0.1 becomes -0.1. A cell with even one corner outside the margin keeps the
        // coordinates of the right side.
        for (const float middle : {0.0f, skin.outline.Metres(3)})
            if (std::ranges::all_of(cell, [&](const Corner& corner) { return std::abs(corner.uv.x - middle) < Livery::kMargin; }))
                for (Corner& corner : cell) corner.uv.x = 2 * middle - corner.uv.x;
        return cell;
    }

    // A lens glows on the panel that holds its middle.
    void AddLens(const Inlay& inlay) {
        const Livery::Frame frame = Livery::Frame::Of(inlay, skin.outline);
        // The lens may have slanted edges, so its box takes the lower of the two bottoms and the
        // higher of the two tops.
        const Vector2 low(frame.from, std::min(frame.low, frame.lowEnd)), high(frame.to, std::max(frame.high, frame.highEnd));
        struct Covered {
            Cell cell;
            Panel panel;
        };
        std::vector<Covered> covered;
        sides.EachCell([&](int column, int row, const Cell& cell) {
            Vector2 least = cell[0].uv, most = least;
            for (const Corner& corner : cell) least = glm::min(least, corner.uv), most = glm::max(most, corner.uv);
            // Any cell that overlaps the box counts, though it may reach beyond the lens. Cells
            // that only touch it do not.
            if (least.x < high.x && least.y < high.y && most.x > low.x && most.y > low.y && !OpeningAt(column, row))
                covered.push_back({cell, SidePanel(column, row)});
        });
        const Vector3 position = skin.At((skin.outline.Around(inlay.from) + skin.outline.Around(inlay.to)) / 2, (low.y + high.y) / 2);
        // At least one cell must have been covered, as there is no smallest of nothing. A lens in
        // the outline of the sides therefore has to overlap their grid.
        const Panel panel =
            std::ranges::min(covered, {}, [&](const Covered& one) { return glm::distance(Middle(one.cell), position); }).panel;

        for (const bool left : {true, false}) {
            Piece& piece = PieceOf(panel, left);
            const int part = NewLens(piece, {*LampOf(inlay.part, left), left ? position * kMirrored : position, frame});
            // Only cells of the chosen panel glow, so a lens that crosses a cut goes dark as a
            // whole when that panel is lost. The mirrored cells skip OnLeftOfLivery, because the
            // frame is in the coordinates of the right side.
            for (const Covered& one : covered)
                if (one.panel == panel) piece.glow.Quad(part, left ? Mirrored(one.cell) : one.cell);
        }
    }

    // The first lens of a piece gets the number just after the last body part, the second the next
    // one. FinishPanel appends its looks in the same order.
    static int NewLens(Piece& piece, const PanelMesh::Lens& lens) {
        piece.lenses.push_back(lens);
        return kBodyPartCount + static_cast<int>(piece.lenses.size()) - 1;
    }

    // The strip of a wheel's well that begins at one edge of its arch.
    void AddWell(const BodySurface::Arch& arch, Vector3 from, Vector3 to) {
        // All strips of one arch meet at this point, at the inner end of the well and on the
        // height of the sill.
        const Vector3 foot(spec.halfWidth - kWellDepth, spec.sill.At(arch.z) - originHeight, arch.z);
        const auto inward = [&](Vector3 edge, int row) {
            const Vector3 inner(foot.x, edge.y, edge.z);
            // Rows 0 to 3 run straight inward from the edge, then 4 and 5 run to the foot and
            // close the well's inner wall. In row 5 both columns coincide, so the last cell is a
            // triangle.
            return row <= 3 ? Mix(edge, inner, static_cast<float>(row) / 3) : Mix(inner, foot, static_cast<float>(row - 3) / 2);
        };
        const Sheet strip(2, 6, [&](int column, int row) { return Corner{inward(column ? to : from, row)}; });
        // Wells belong to fenders or quarters, even beside a bumper, and so stay when the bumper
        // falls off.
        AddFittings(arch.z > DoorRear() ? Panel::Fenders : Panel::Quarters, kUnderbody, strip);
    }

    // Bonnet, boot and the ledge below the windows; open where the cabin stands.
    void AddDeck() {
        const auto& cuts = spec.cuts;
        deck.EachCell([&](int column, int row, const Cell& cell) {
            const auto inCabin = [&](float scale) {
                return std::ranges::all_of(cell, [&](const Corner& corner) {
                    return cabinBase.Holds({corner.position.x, corner.position.z}, scale);
                });
            };
            // Only cells wholly within the slightly shrunken ring are left out. Those that the
            // ring cuts through remain and run in under the cabin, so there is no gap at its foot.
            if (inCabin(0.99f)) return;
            const float across = skin.outline.At((columns[column] + columns[column + 1]) / 2).x;
            // Row 0 of the deck starts at the rear corner of the sides. With 5 deck columns it
            // lies between side columns 4 and 5, and taking z from those keeps the cuts of deck
            // and sides in line.
            const int sideColumn = deck.columns - 1 + row;
            const float z = skin.outline.At((columns[sideColumn] + columns[sideColumn + 1]) / 2).y;

            // Starts from the fixed panel and lets a movable one take over. Bonnet cells must lie
            // wholly before the cabin and boot cells wholly behind it, each with 0.02 m to spare.
            // Beside the door, the three outermost strips of cells go with the door.
            Panel panel = FixedPanelAt(z);
            if (across < cuts.hood && deck.At(0, row).position.z > spec.cabin.front + 0.02f) panel = Panel::Hood;
            else if (across < cuts.trunk && deck.At(0, row + 1).position.z < spec.cabin.rear - 0.02f) panel = Panel::Trunk;
            else if (across < cuts.tailDoors && Middle(cell).z < spec.cabin.rear + 0.25f) panel = Panel::RightTailDoor;
            else if (panel == Panel::Shell && column >= deck.columns - 4) panel = Panel::RightDoor;
            PieceOf(panel).sheet.Quad(upperPaint, cell);
            PieceOf(panel, true).sheet.Quad(upperPaint, Mirrored(cell));
        });
    }

    // ---- Cabin

    // The height of the deck below a place
    float DeckHeight(Vector2 place) const {
        // Both searches start at 1, so that there is a row behind, and stop at the last one. The
        // column is found on the middle row only, and the height is blended along z, not across.
        int row = 1, column = 1;
        while (column + 1 < deck.columns && deck.At(column, deck.rows / 2).position.x < place.x) ++column;
        while (row + 1 < deck.rows && deck.At(column, row).position.z < place.y) ++row;
        const Vector3 behind = deck.At(column, row - 1).position, before = deck.At(column, row).position;
        return Mix(behind.y, before.y, Fraction(behind.z, before.z, place.y));
    }

    // The cabin stands on a ring and narrows toward the roof at 1. Up to 2 it bends over into the roof, on a Bézier curve.
    Vector3 CabinPoint(float around, float up) const {
        const Vector2 base = cabinBase.At(around), top = cabinRoof.At(around), outward = cabinBase.Normal(around);
        // The crown is taken off because Lid puts it back on top, so that the middle of the roof
        // reaches the given height.
        const float roof = spec.cabin.height - spec.cabin.crown - originHeight;
        // The foot sinks 0.015 m into the deck, which hides the joint.
        const Vector3 foot(base.x, DeckHeight(base) - 0.015f, base.y), eaves(top.x, roof - kRoofEdge, top.y);
        const Vector3 out(outward.x, 0, outward.y), bulge = 0.16f * out;
        // The wall bulges most halfway up, by 0.16 / 4 = 0.04 m, and not at all at foot and eaves.
        if (up <= 1) return Mix(foot, eaves, up) + bulge * up * (1 - up);

        // The slope is the wall's own direction at the eaves, bulge included. Placing the bend
        // along it makes the curve begin without a crease. The eaves must lie above the foot, or
        // the division fails.
        const Vector3 slope = eaves - foot - bulge, bend = eaves + slope * (0.8f * kRoofEdge / slope.y);
        const Vector3 end = Vector3(bend.x, roof, bend.z) - out * Vector3(0.08f, 0, 0.1f);
        // At 1 this gives the eaves and at 2 the end; at 1.5 it is a quarter eaves, half bend and
        // a quarter end.
        return Mix(Mix(eaves, bend, up - 1), Mix(bend, end, up - 1), up - 1);
    }

    float OnCabinSideAt(float z) const { return cabinBase.Around({RingPoint::Side, z}); }
    float OnCabinRearAt(float x) const { return cabinBase.Around({RingPoint::Rear, x}); }
    // Without tail doors the rear window ends at 2.035, as far from the middle of its end as the
    // windscreen does.
    float RearWindowEdge() const { return spec.cuts.tailDoors > 0 ? OnCabinRearAt(spec.cuts.tailDoors) : 3 - kScreenEdge; }

    BodyPart WallPart(float around, float up) const {
        const auto& cabin = spec.cabin;
        // One painted pillar stands beside the windscreen, the other reaches from the last side
        // pillar round the corner to the rear window. They are tested before the trim, so they are
        // painted down to the deck.
        const bool cornerPillar =
            (around > kScreenEdge && around < kSideWindow) || (around > OnCabinSideAt(cabin.lastPillar) && around < RearWindowEdge());
        if (cornerPillar || up > kWindowTop) return roofPaint;
        const auto covers = [&](float pillar) {
            // Places grow toward the rear, so the front face of a pillar, at the greater z, is the
            // lower bound. A pillar is 0.08 m wide.
            return around > OnCabinSideAt(pillar + kHalfPillar) && around < OnCabinSideAt(pillar - kHalfPillar);
        };
        return up < cabin.glassFrom || std::ranges::any_of(cabin.pillars, covers) ? kTrim : kGlass;
    }

    // Whatever lies above the windows stays with the shell, so the roof holds when doors are gone.
    // The front door takes the side window up to the front face of its pillar.
    Panel WallPanel(float around, float up) const {
        if (up > kWindowTop) return Panel::Shell;
        if (spec.cuts.tailDoors > 0 && around > RearWindowEdge()) return Panel::RightTailDoor;
        return around > kSideWindow && around < OnCabinSideAt(DoorRear() + (spec.cabin.pillars.empty() ? 0 : kHalfPillar))
                   ? Panel::RightDoor
                   : Panel::Shell;
    }

    void AddCabin() {
        const auto& cabin = spec.cabin;
        // Every place along the wall where WallPart or WallPanel changes its answer gets a column,
        // otherwise a cell could straddle glass and pillar.
        std::vector<float> cuts{kScreenEdge, kSideWindow, OnCabinSideAt(cabin.lastPillar), RearWindowEdge()};
        for (const float pillar : cabin.pillars)
            cuts.insert(cuts.end(), {OnCabinSideAt(pillar + kHalfPillar), OnCabinSideAt(pillar - kHalfPillar)});
        const std::vector<float> arounds = cabinBase.Columns(cuts, spacing);
        // Windscreen and rear window slope, so their length along the glass, not the height of the
        // cabin, sets the number of rows.
        const float longest =
            std::max(glm::distance(CabinPoint(0, 0), CabinPoint(0, 1)), glm::distance(CabinPoint(3, 0), CabinPoint(3, 1)));
        std::vector<float> ups = Filled({0, cabin.glassFrom, kWindowTop, 1}, spacing / longest);
        // Added after Filled, because the bend is always made in three steps, however coarse the
        // body is.
        ups.insert(ups.end(), {1.33f, 1.67f, 2});

        const Sheet wall(arounds.size(), ups.size(), [&](int column, int row) { return Corner{CabinPoint(arounds[column], ups[row])}; });
        wall.EachCell([&](int column, int row, const Cell& cell) {
            const float around = (arounds[column] + arounds[column + 1]) / 2, up = (ups[row] + ups[row + 1]) / 2;
            AddFitting(WallPanel(around, up), WallPart(around, up), cell);
            // The lower corners of the bottom cells, 0 and 3, carry the ledge, which belongs to
            // the same panel as the window above and swings with it.
            if (row == 0) AddFitting(WallPanel(around, up), kInterior, WindowSill(cell[0].position, cell[3].position));
        });
        AddFittings(Panel::Shell, roofPaint, wall.Lid(EndColumns(arounds), [&](float toEnd) { return Crown(cabin.crown, toEnd, 0.35f); }));
    }

    // It hides the ragged edge of the deck from those within.
    Cell WindowSill(Vector3 from, Vector3 to) const {
        // Moves a point of the foot inward: at the full share x shrinks by 18 percent, and z
        // shifts 0.14 m toward the middle from either end, less the nearer it is to the middle.
        const auto in = [&](Vector3 foot, float share, float rise) {
            const float middle = (spec.cabin.front + spec.cabin.rear) / 2;
            return Corner{
                {foot.x * (1 - share * 0.18f), foot.y + rise, foot.z + share * 0.14f * (middle - foot.z) / (spec.cabin.front - middle)}};
        };
        return {in(from, 0.3f, 0.028f), in(from, 1, 0.03f), in(to, 1, 0.03f), in(to, 0.3f, 0.028f)};
    }

    // Zero at the end, full height from the reach onward, and level there so that no crease shows.
    // Halfway to the reach it already has 0.75 of the height.
    static float Crown(float height, float toEnd, float reach) { return height * (1 - std::pow(1 - Clamp01(toEnd / reach), 2.0f)); }

    void AddMirrors() {
        // At least 0.42 m behind the cabin's front and 0.12 m behind the door's front edge,
        // whichever lies further back, and 0.06 m out from the side.
        const float z = std::min(spec.cabin.front - 0.42f, spec.cuts.doorFront - 0.12f), x = skin.outline.At(OnSideAt(z)).x + 0.06f;
        const Vector3 center(x, spec.shoulder.At(z) + 0.07f - originHeight, z);
        for (const bool left : {true, false}) {
            const auto at = [&](Vector3 offset) { return (center + offset) * (left ? kMirrored : Vector3(1)); };
            MeshBuilder& door = PieceOf(Panel::RightDoor, left).fittings;
            door.Pebble(upperPaint, at({}), {0.2f, 0.13f, 0.12f}, 0.85f);
            // Glass and rim are built round the origin, then turned and moved together, so the rim
            // stays fitted to the glass.
            MeshBuilder face = MirrorGlass({0.15f, 0.085f});
            face.Pebble(kTrim, {0, 0, 0.024f}, {0.185f, 0.118f, 0.046f}, 0.4f);
            // Worked out anew for each side, since the driver does not have to sit in the middle
            // and the two mirrors then need different angles. The eye's height is brought to the
            // mesh's origin first.
            const Vector3 glass = at({0, 0, -0.068f}), toEye = spec.cockpit.eye - kUp * originHeight - glass;
            face.Move(MirrorAim(toEye * Vector3(0.25f, 1, 1)), glass);  // turned less, to stay in its shell
            door.Add(face);
            door.Pebble(kTrim, at({-0.11f, -0.06f, 0}), {0.22f, 0.045f, 0.06f}, 0.6f);
        }
    }

    void AddBlock(const Block& block) {
        // Built anew for each use, because the part number is fixed when the box is made, and a
        // lens needs the box twice: as a solid and as glow.
        const auto shape = [&](int part, Vector3 center) {
            MeshBuilder box;
            box.RoundedBox(part, block.size, block.bevel, 2 * spacing);
            // Pitch is about the sideways axis, which mirroring leaves alone, so for the left side
            // only the centre is mirrored.
            box.Move(TurnAbout(kRight, block.pitch), center);
            return box;
        };
        for (const bool left : {true, false}) {
            // A block for one side only is made where its centre says, and is not mirrored.
            if (left && !block.onBothSides) continue;
            const Vector3 center = (block.center - kUp * originHeight) * (left ? kMirrored : Vector3(1));
            Piece& piece = PieceOf(block.panel, left);
            piece.fittings.Add(shape(block.part, center));
            if (const std::optional<Lamp> lamp = LampOf(block.part, left)) piece.glow.Add(shape(NewLens(piece, {*lamp, center}), center));
        }
    }

    // ---- What shows when parts are gone. It keeps its distance from the skin, so that a dent does not lay it bare.

    // Within the wheels, a hand's breadth within the bumpers, and out to the sills.
    float FloorHalfWidth(float z) const {
        // Within an arch the floor must end at the inner wall of the well, or it would show in the
        // wheel's opening.
        const auto opens = [z](const BodySurface::Arch& arch) { return std::abs(z - arch.z) < arch.radius; };
        if (std::ranges::any_of(skin.arches, opens)) return spec.halfWidth - kWellDepth;
        const bool behindBumper =
            (z > skin.arches.front().z && spec.cuts.frontBumper > 0) || (z < skin.arches.back().z && spec.cuts.rearBumper > 0);
        return skin.At(OnSideAt(z), spec.sill.At(z)).x - (behindBumper ? 0.12f : 0.01f);
    }

    // A point at a share of the way from the floor to just below the deck
    Corner InChassis(float x, float up, float z) const {
        // Share 0 is 0.02 m above the sill and share 1 is 0.05 m below the shoulder.
        return {{x, Mix(spec.sill.At(z) + 0.02f, spec.shoulder.At(z) - 0.05f, up) - originHeight, z}};
    }

    void AddFloor() {
        const float inner = spec.halfWidth - kWellDepth;
        std::vector<float> stations{spec.rear + kChassisInset, spec.front - kChassisInset};
        // Stations at both edges of each arch let the floor change its width there.
        for (const BodySurface::Arch& arch : skin.arches) stations.insert(stations.end(), {arch.z - arch.radius, arch.z + arch.radius});
        stations = Filled(stations, 2 * spacing);
        for (std::size_t i = 0; i + 1 < stations.size(); ++i) {
            // The width is taken at the middle of a strip and used for both its ends, so the floor
            // steps at an arch instead of slanting into it. Beside a well the last two places
            // coincide and the outer cells have no width.
            const float xs[]{0, inner / 2, inner, std::max(inner, FloorHalfWidth((stations[i] + stations[i + 1]) / 2))};
            AddFittings(Panel::Chassis, kUnderbody,
                        Sheet(std::size(xs), 2, [&](int column, int row) { return InChassis(xs[column], 0, stations[i + row]); }));
        }
    }

    // An upright wall between two places, seen from above, and two shares of the height
    void AddWall(Vector2 from, Vector2 to, float low, float high) {
        constexpr int kSteps = 4;
        AddFittings(Panel::Chassis, kUnderbody, Sheet(kSteps + 1, kSteps + 1, [&](int column, int row) {
                        const Vector2 place = Mix(from, to, static_cast<float>(column) / kSteps);
                        return InChassis(place.x, Mix(low, high, static_cast<float>(row) / kSteps), place.y);
                    }));
    }

    // Behind a bumper: across the end, and from there to the wheel's well.
    void AddBacking(float end, float well, float bumperTop) {
        // No bumper, nothing to cover: the body's own panels close that end.
        if (bumperTop <= 0) return;
        const Vector2 corner(FloorHalfWidth(end), end);
        AddWall({0, end}, corner, 0, bumperTop + 0.25f);
        AddWall(corner, {FloorHalfWidth(well), well}, 0, bumperTop + 0.25f);
    }

    // Between the cabin and what lies before or behind it. Above the wheels it is as wide as the body.
    void AddBulkhead(float z) {
        // Below this share of the height the wall must fit between the wells; above it, it can
        // spread to 0.12 m from the body's greatest half width.
        constexpr float kAboveWheels = 0.62f;
        AddWall({0, z}, {FloorHalfWidth(z) - 0.03f, z}, 0, kAboveWheels);
        AddWall({0, z}, {spec.halfWidth - 0.12f, z}, kAboveWheels, 1);
    }

    void AddWalls() {
        const BodySurface::Arch &front = skin.arches.front(), &rear = skin.arches.back();
        // The extra millimetre puts the wall's end just outside the arch, where FloorHalfWidth
        // answers with the width of the body and not of the well.
        AddBacking(spec.front - kChassisInset, front.z + front.radius + 0.001f, spec.cuts.frontBumper);
        AddBacking(spec.rear + kChassisInset, rear.z - rear.radius - 0.001f, spec.cuts.rearBumper);
        if (spec.cuts.hood > 0) AddBulkhead(spec.cabin.front - 0.02f);
        if (spec.cuts.trunk > 0) AddBulkhead(spec.cabin.rear + 0.04f);
    }

    void AddEngine() {
        if (!spec.frontEngine) return;
        // The block reaches from 0.1 m before the cabin to 0.6 m behind the nose. With the cabin's
        // front at 0.8 and the nose at 2.2, it runs from 0.9 to 1.6, with its middle at 1.25.
        const float rear = spec.cabin.front + 0.1f, length = spec.front - 0.6f - rear, z = rear + length / 2;
        const float low = spec.sill.At(z) + 0.06f, top = spec.shoulder.At(rear + length) - 0.12f;
        const auto add = [this](BodyPart part, Vector3 center, Vector3 size) {
            // Parts beside the middle are made twice, those on it once; a mirrored copy of these
            // would lie in the same place. Heights still include the origin's, which AddBlock
            // takes off.
            AddBlock({part, center, size, 0.025f, 0, center.x > 0, Panel::Chassis});
        };
        add(kUnderbody, {0, (low + top) / 2, z}, {0.56f, top - low, length});
        add(kCastMetal, {0.13f, top + 0.02f, z}, {0.17f, 0.09f, length - 0.06f});
        add(kTrim, {0.41f, top - 0.04f, rear + 0.15f}, {0.18f, 0.16f, 0.26f});
        add(kCastMetal, {0, (low + top) / 2, spec.front - 0.5f}, {0.9f, top - low, 0.06f});  // radiator
    }

    void AddFitting(Panel panel, BodyPart part, const Cell& cell) {
        PieceOf(panel).fittings.Quad(part, cell);
        PieceOf(panel, true).fittings.Quad(part, Mirrored(cell));
    }

    void AddFittings(Panel panel, BodyPart part, const Sheet& sheet) {
        sheet.EachCell([&](int, int, const Cell& cell) { AddFitting(panel, part, cell); });
    }

    // ---- From pieces to panels

    std::optional<Hinge> HingeOf(Panel panel, const Bounds& box) const {
        using Kind = Hinge::Kind;
        // Hinges sit on the edges of the panel's box. Doors turn about their front edge, tail
        // doors about their outer edge at the rear, the bonnet about its rear edge and the boot
        // lid about its front edge. Left and right have the same range with opposite signs.
        const Vector3 middle = box.Center(), low = middle - box.Half(), high = middle + box.Half();
        switch (panel) {
            case Panel::FrontBumper: return Hinge{Kind::FrontBumper, {low.x, middle.y, middle.z}, kForward, -8, 8};
            case Panel::RearBumper: return Hinge{Kind::RearBumper, {high.x, middle.y, middle.z}, kForward, -8, 8};
            case Panel::Hood: return spec.cuts.skinnedHood ? std::optional<Hinge>() : Hinge{Kind::Hood, {0, high.y, low.z}, kRight, -60, 0};
            case Panel::Trunk: return Hinge{Kind::Trunk, {0, high.y, high.z}, kRight, 0, 70};
            case Panel::LeftDoor: return Hinge{Kind::Door, {low.x, middle.y, high.z}, kUp, 0, 70};
            case Panel::RightDoor: return Hinge{Kind::Door, {high.x, middle.y, high.z}, kUp, -70, 0};
            case Panel::LeftTailDoor: return Hinge{Kind::Door, {low.x, middle.y, low.z}, kUp, 0, 95};
            case Panel::RightTailDoor: return Hinge{Kind::Door, {high.x, middle.y, low.z}, kUp, -95, 0};
            default: return {};
        }
    }

    // The index is the part number, so the looks have to follow the order of BodyPart. The coating
    // travels in the fourth component of the colour.
    std::vector<MeshBuilder::Look> Looks() const {
        std::vector<MeshBuilder::Look> looks;
        for (int part = 0; part < kBodyPartCount; ++part) {
            const Finish finish = FinishOf(static_cast<BodyPart>(part), spec.secondPaint);
            looks.push_back({PanelMesh::kSolidSlot, {Vector3(finish.color), static_cast<float>(finish.coating)}});
        }
        // The seats' finish is multiplied by the colour that the cockpit asks for.
        looks[kSeat].color *= spec.cockpit.seats;
        return looks;
    }

    PanelMesh FinishPanel(Panel panel) {
        Piece& piece = PieceOf(panel);
        // Measured before anything is added, so a mirror does not widen the door's box or shift
        // its hinge. Panels with no sheet, such as the chassis, are measured by their fittings.
        const Bounds box = (piece.sheet.Empty() ? piece.fittings : piece.sheet).Extent();
        // Panels listed before the shell get a gap and a folded edge, so their place in the enum
        // matters. This comes before the fittings are added, or these would be hemmed as well.
        if (panel < Panel::Shell) piece.sheet.Hem(kTrim, kShutGap, kFlangeDepth);
        piece.sheet.Add(piece.fittings);
        piece.sheet.Add(piece.glow);

        std::vector<MeshBuilder::Look> looks = Looks();
        looks[kGlass] = {.submesh = PanelMesh::kGlassSlot};
        // Each look lands at the number that NewLens gave out, and each lens gets a slot of its
        // own, in the order of the piece's list.
        for (int lens = 0; lens < static_cast<int>(piece.lenses.size()); ++lens)
            looks.push_back({.submesh = PanelMesh::kFirstLensSlot + lens, .overlay = true});
        return {panel, piece.sheet.Finish(kSmoothUpTo, looks), piece.lenses, HingeOf(panel, box), box};
    }

    const BodySpec& spec;
    const BodySurface& skin;
    const float originHeight;
    const float spacing;  // m between rows and between columns
    // These fields are initialised in the order written, and the later ones call methods that read
    // the earlier: rows need columns and spacing, the sides need both, and the deck needs the
    // sides. Moving one up would read what is not there yet.
    const BodyPart upperPaint = spec.twoTone ? kSecondPaint : kPaint, roofPaint = spec.twoTone ? kSecondPaint : kRoofPaint;
    const Ring cabinBase = spec.CabinBase();
    const Ring cabinRoof{spec.cabin.roofFront, spec.cabin.roofRear, spec.cabin.roofHalfWidth, spec.cabin.bow, 7};
    const std::vector<float> columns = MakeColumns(), rows = MakeRows();
    const Sheet sides{columns.size(), rows.size(), [this](int column, int row) { return SideCorner(column, row); }};
    const Sheet deck = sides.Lid(EndColumns(columns), [this](float toEnd) { return Crown(spec.bonnetCrown, toEnd, 0.5f); });
    std::array<Piece, static_cast<std::size_t>(Panel::Count)> pieces;
};

}

std::vector<PanelMesh> content::BuildPanels(const BodySpec& spec, const BodySurface& skin, float originHeight) {
    return BodyMaker(spec, skin, originHeight, spec.longestEdge).Panels();
}

// Uses a fixed edge length in place of the specification's, so distant bodies cost about the same
// whatever detail was asked for up close.
std::shared_ptr<Mesh> content::BuildFarBody(const BodySpec& spec, const BodySurface& skin, float originHeight) {
    return BodyMaker(spec, skin, originHeight, kFarEdge).AsOneMesh();
}
