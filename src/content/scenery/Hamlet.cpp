// Five houses with their gardens, a barn and a church, along a lane of setts.
#include <algorithm>
#include <array>
#include <random>
#include <vector>

#include "content/scenery/Building.h"
#include "content/scenery/Land.h"
#include "content/scenery/RoadLine.h"
#include "content/scenery/Scenery.h"
#include "content/scenery/Town.h"
#include "engine/core/SceneObject.h"
#include "engine/math/Rotation.h"

using namespace engine;
using namespace content;
using town::kSlate;
using town::kTiles;

namespace {

constexpr Color kCopper{0.25f, 0.47f, 0.41f, 1}, kGilt{0.9f, 0.72f, 0.25f, 1};
constexpr Color kWhite = With(Pattern::Plaster, {0.86f, 0.84f, 0.78f}), kOchre = With(Pattern::Plaster, {0.82f, 0.68f, 0.42f}),
                kRose = With(Pattern::Plaster, {0.78f, 0.56f, 0.48f}), kAshlar = With(Pattern::Stone, {0.62f, 0.55f, 0.45f}),
                kRubble = With(Pattern::Stone, {0.50f, 0.48f, 0.45f}), kBoards = With(Pattern::Planks, {0.50f, 0.22f, 0.15f}),
                kOak = With(Pattern::Planks, {0.36f, 0.24f, 0.15f}), kSetts = With(Pattern::Setts, {0.47f, 0.46f, 0.45f}),
                kLawn = With(Pattern::Clipped, {0.29f, 0.41f, 0.18f});

// Places are x and z in metres from the first house.
struct Site {
    Vector2 place;
    float heading;  // degrees, of the ridge
    // x goes across the ridge and z along it, so the gables are x wide.
    Vector3 size;   // m, up to the eaves
    Color walls;
};

struct House {
    Site site;
    Color roof, woodwork;
    Building::Side door, garden;
};

constexpr House kHouses[]{{{{0, 0}, 20, {8, 5.6f, 12}, kWhite}, kTiles, Course::kGreen, Building::kRight, Building::kFront},
                          {{{19, 6}, 105, {7.5f, 3, 10}, kOchre}, kTiles, kOak, Building::kLeft, Building::kRight},
                          {{{-18, 9}, -15, {8, 5.6f, 10}, kRose}, kSlate, kWhite, Building::kBack, Building::kFront},
                          {{{24, 27}, 10, {7, 5.6f, 9}, kWhite}, kTiles, Course::kBlue, Building::kLeft, Building::kRight},
                          {{{-28, 31}, 50, {7, 3, 11}, kOchre}, kTiles, Course::kGreen, Building::kRight, Building::kLeft}};
constexpr Site kBarn{{-4, 24}, 80, {9, 4.2f, 16}, kBoards}, kNave{{3, 47}, 95, {8, 7, 17}, kAshlar},
    kTower{{-8.5f, 46}, 95, {5, 17, 5}, kAshlar};

constexpr Vector2 kLane[]{{-14, 38}, {-2, 37.5f}, {7, 36}, {12, 29}, {11.5f, 18}, {9.6f, 6}, {10, -6}, {13, -18}};  // from the church
// Branches off the main lane, which passes x = 10.9 at z = 14, and ends on its first point, so the
// two close a loop.
constexpr Vector2 kSideLane[]{{11, 14}, {0, 13}, {-9, 15}, {-17, 19.5f}, {-21, 28}, {-19, 35}, {-14, 38}};
constexpr Vector2 kLamps[]{{7, 9.5f}, {7.5f, 31.5f}, {-13, 20.5f}, {8.4f, -13}}, kWell{17, 19}, kLimeTree{18, 39};

// Multiplied by the number of a coat: side lane and lawns lie 2.5 cm up and the main lane 5 cm, so
// that where lanes overlap their surfaces do not coincide.
constexpr float kCoat = 0.025f;  // m, of what covers the ground

Vector2 FromAbove(Vector3 place) { return {place.x, place.z}; }

// Builds the hamlet once, from Build. Plain places are relative to origin, while Ground returns
// scene coordinates, so a place from Ground must not be given to it again. What is drawn goes into
// one batch and is placed in the frame last set by course.At or batch.StandAt; a method that moves
// this frame ends the drawing in the former one.
class HamletMaker {
public:
    HamletMaker(SceneObject& scene, const Land& land, Vector2 origin) : root(scene.AddChild("Hamlet")), land(land), origin(origin) {}

    std::vector<Vector2> Build(const RoadLine::RoadSample& junction) {
        for (const House& house : kHouses) AddHouse(house);
        AddBarn();
        AddNave();
        AddTower();
        AddLanes(junction);
        for (const Vector2& lamp : kLamps) town::AddStreetLamp(course.At(Ground(lamp), -kRight).Solid(kUp, {0.2f, 2, 0.2f}), 0);
        AddWell();
        AddTree(root, batch, Ground(kLimeTree), 1.4f);
        course.Finish();
        return built;
    }

private:
    Vector3 Ground(Vector2 place) const { return land.OnGround(origin + place); }

    static Vector2 PlaceOf(const Site& site, Vector3 inItsFrame) {
        return site.place + FromAbove(TurnAbout(kUp, site.heading) * inItsFrame);
    }

    // A step above the highest corner
    Vector3 FloorOf(const Site& site) const {
        constexpr float kStep = 0.25f;  // m
        Vector3 floor = Ground(site.place);
        for (const float x : {-0.5f, 0.5f})
            for (const float z : {-0.5f, 0.5f}) floor.y = std::max(floor.y, Ground(PlaceOf(site, site.size * Vector3(x, 0, z))).y);
        // With corners at 0.8, 1.0, 1.1 and 1.3 m and the middle at 1.05 m the floor comes to 1.55
        // m, so the ground does not come up through it at these five points.
        return floor + kUp * kStep;
    }

    // Walls on a plinth that makes up for the slope. Leaves the course in their frame.
    Building Raise(const Site& site) {
        // How far walls and plinth reach below the floor. The ground beside a building may not lie
        // deeper than this, or a gap shows.
        constexpr float kCellar = 4;  // m
        const Building building{batch, {}, site.size, site.walls};
        course.At(FloorOf(site), TurnAbout(kUp, site.heading) * kForward);
        // One block from cellar to eaves: for eaves of 5.6 m its middle is at 0.8 m and its height
        // 9.6 m, so it spans -4 to 5.6 m.
        course.Solid(kUp * (site.size.y - kCellar) / 2.0f, site.size + kUp * kCellar);
        batch.Box(-kUp * kCellar / 2.0f, {site.size.x + 0.14f, kCellar, site.size.z + 0.14f}, kRubble);
        building.AddWalls();
        for (const Building::Side side : Building::kSides) built.push_back(origin + PlaceOf(site, building.Wall(side).foot));
        return building;
    }

    // m above the floor, so many metres before the middle of a wall
    float GroundBefore(const Site& site, const Facade& wall, float out) const {
        return Ground(PlaceOf(site, wall.At({}, out))).y - FloorOf(site).y;
    }

    // From the middle of a wall down to the ground
    void AddSteps(const Site& site, const Facade& wall, float width) {
        constexpr float kRise = 0.2f, kTread = 0.3f, kDeep = 2;  // m
        const Vector3 size = glm::abs(wall.inward) * kTread + glm::abs(glm::cross(kUp, wall.inward)) * width + kUp * kDeep;
        // Goes on until a step would start below the ground: on level ground tops at 0 and -0.2
        // are laid, and -0.4 is under -0.25. The flight falls 0.2 m for 0.3 m of way, so the
        // ground must fall less steeply than that for the loop to end.
        for (float top = 0, out = kTread / 2; top > GroundBefore(site, wall, out); top -= kRise, out += kTread)
            course.Block(wall.At({0, top - kDeep / 2}, out), size, Course::kConcrete);
    }

    // Houses

    void AddHouse(const House& house) {
        const Building building = Raise(house.site);
        const float rise = 0.43f * building.size.x;
        building.AddRoof(rise, 0.5f, house.roof);
        building.AddChimney(rise);
        for (const Building::Side side : Building::kSides) AddWindows(building.Wall(side), house, side == house.door);
        for (const Building::Side side : {Building::kFront, Building::kBack})
            building.Wall(side).Window({0, building.size.y + 0.3f * rise}, {1, 1.1f}, false);

        const Facade entrance = building.Wall(house.door);
        entrance.Door(0, 0, house.woodwork);
        entrance.Ledge({0, 2.6f}, {1.9f, 0.12f, 0.8f}, house.roof);
        AddSteps(house.site, entrance, 1.7f);
        // Comes last because the lawn and the fence move the frame that the lines above draw in.
        AddGarden(house.site, building.Wall(house.garden));
    }

    void AddWindows(const Facade& wall, const House& house, bool withDoor) {
        constexpr float kFirst = 1.55f, kStorey = 2.7f;  // m
        constexpr Vector2 kWindow{1, 1.25f};
        // Rows at 1.55 and 4.25 m for eaves of 5.6 m; under eaves of 3 m there is room for the
        // first alone.
        for (float y = kFirst; y < house.site.size.y; y += kStorey)
            for (const float bay : {-0.31f, 0.0f, 0.31f}) {
                // The door takes the place of the middle window in the first row, where y still
                // holds kFirst exactly, so the comparison works. On other walls the middle needs 9
                // m: a window with shutters takes 2.18 m, and on a 7 m wall the bays are just 2.17
                // m apart.
                if (bay == 0 && (withDoor ? y == kFirst : wall.width < 9)) continue;
                const Vector2 center(bay * wall.width, y);
                wall.Window(center, kWindow, chance() % 2);
                wall.Ledge(center - Vector2(0, 0.78f), {1.3f, 0.1f, 0.18f}, Course::kConcrete);
                for (const float side : {-1.0f, 1.0f})
                    wall.Patch(center + Vector2(side * 0.86f, 0), {0.46f, 1.4f}, With(Pattern::Planks, house.woodwork));
            }
    }

    void AddGarden(const Site& site, const Facade& wall) {
        constexpr float kDepth = 7;  // m
        const auto at = [&](float across, float out) { return PlaceOf(site, wall.At({across * wall.width, 0}, out * kDepth)); };
        const std::array corners{at(-0.5f, 0), at(-0.5f, 1), at(0.5f, 1), at(0.5f, 0)};
        Drape({corners[1], corners[2]}, {corners[0], corners[3]}, kLawn, 1);
        for (std::size_t i = 1; i < corners.size(); ++i) AddFence(corners[i - 1], corners[i]);
        AddTree(root, batch, Ground(at(0.32f, 0.7f)), 0.5f);
    }

    void AddFence(Vector2 from, Vector2 to) {
        constexpr float kHeight = 1, kEvery = 0.3f, kHalf = 0.06f;  // m
        // Keeps its rise, so the frame's z axis runs along the slope, and rails, pickets and the
        // solid box all follow it.
        const Vector3 way = Ground(to) - Ground(from);
        const float length = glm::length(way);
        course.At(Ground(from), way).Solid({0, kHeight / 2, length / 2}, {0.2f, kHeight, length});
        for (const float y : {0.3f, 0.72f}) batch.Box({0, y, length / 2}, {0.05f, 0.07f, length}, kWhite);
        for (float z = 0; z < length; z += kEvery)
            for (const float side : {-1.0f, 1.0f}) {
                const Facade picket{batch, {0, -0.2f, z}, kRight * side, 2 * kHalf};
                picket.Shape(
                    std::array{Vector2(-kHalf, 0), Vector2(-kHalf, kHeight + 0.1f), Vector2(kHalf, kHeight + 0.2f), Vector2(kHalf, 0)},
                    kWhite, 1);
            }
    }

    // Barn and church

    void AddBarn() {
        const Building barn = Raise(kBarn);
        barn.AddRoof(3.8f, 0.8f, kSlate);
        for (const Building::Side side : Building::kSides) {
            const Facade wall = barn.Wall(side);
            for (const float edge : {-1.0f, 1.0f}) {
                wall.Patch({edge * (wall.width / 2 - 0.12f), barn.size.y / 2}, {0.24f, barn.size.y}, kWhite);
                wall.Window({edge * 0.34f * wall.width, 2}, {1.1f, 0.6f}, false);
            }
            if (wall.width == barn.size.x) AddBarnDoor(wall, {0, barn.size.y + 1.1f}, {1.6f, 1.6f});  // of the hayloft
            // Measured from the ground instead of the floor, as no steps lead up to it: 3.8 m high
            // with its middle 1.7 m up, it reaches 0.2 m into the earth.
            AddBarnDoor(wall, {0, GroundBefore(kBarn, wall, 0) + 1.7f}, {3.6f, 3.8f});
        }
        // y is the height of a bale above the ground: the third lies 1.2 m up, between the first
        // two. Rolls of 0.75 m radius with their middle at 0.65 m sink in by 0.1 m.
        for (const Vector3& bale : {Vector3(-8, 0, 31.5f), Vector3(-6.4f, 0, 31.9f), Vector3(-7.2f, 1.2f, 31.7f), Vector3(-4.2f, 0, 32.4f)})
            AddBale(Ground(FromAbove(bale)) + kUp * (bale.y + 0.65f));
    }

    // Braced with a white cross
    static void AddBarnDoor(const Facade& wall, Vector2 center, Vector2 size) {
        wall.Patch(center, size + 0.4f, kWhite, 2);
        wall.Patch(center, size, Shaded(kBoards, 0.8f), 3);
        for (const float lean : {-1.0f, 1.0f}) {
            // The half width goes along x alone, so for both leans the corners go the same way
            // round. The bar ends 0.12 m beyond the boards, within the frame's 0.2 m.
            const Vector2 reach = size / 2.0f * Vector2(lean, 1), half(0.12f, 0);
            wall.Shape(std::array{center - reach - half, center + reach - half, center + reach + half, center - reach + half}, kWhite, 4);
        }
    }

    void AddBale(Vector3 center) {
        constexpr Color kStraw = With(Pattern::Clipped, {0.78f, 0.65f, 0.33f});
        constexpr Vector2 kRoll[]{{0, 0.6f}, {0.66f, 0.6f}, {0.75f, 0.5f}, {0.75f, -0.5f}, {0.66f, -0.6f}, {0, -0.6f}};
        course.At(center).Solid({}, {1.4f, 1.4f, 1.2f});
        // Turns the batch alone: the solid box stays upright, while the roll's axis, along y in
        // its outline, comes to lie along the box's 1.2 m.
        batch.StandAt(center, TurnAbout(kRight, 90));
        batch.Round(kRoll, 10, kStraw, kStraw);
    }

    static void AddArch(const Facade& wall, float x, float bottom, Vector2 size, Color filling) {
        wall.Arch(x, bottom - 0.2f, size + 0.4f, kWhite);
        wall.Arch(x, bottom, size, filling, 2);
    }

    void AddNave() {
        constexpr Color kLeaded = With(Pattern::LitWindow, {0.2f, 0.2f, 0.22f});
        constexpr float kBay = 4.1f;  // m
        const Building nave = Raise(kNave);
        nave.AddRoof(4.8f, 0.4f, kTiles);
        for (const Building::Side side : {Building::kLeft, Building::kRight}) {
            const Facade wall = nave.Wall(side);
            // Windows stand at half bays, 2.05 and 6.15 m to either side, and buttresses at whole
            // ones, 0, 4.1 and 8.2 m, so they alternate. The outermost buttress is 0.6 m wide and
            // ends with the wall at 8.5 m.
            for (float bay = -1.5f; bay < 2; ++bay) AddArch(wall, bay * kBay, 2, {1.4f, 3.9f}, kLeaded);
            for (float bay = -2; bay <= 2; ++bay) wall.Ledge({bay * kBay, 1.5f}, {0.6f, 9, 0.35f}, Shaded(kAshlar, 0.88f));  // a buttress
        }
        const Facade choir = nave.Wall(Building::kBack);
        for (const float x : {-2.1f, 0.0f, 2.1f}) AddArch(choir, x, 2, {1.2f, x == 0 ? 4.8f : 3.9f}, kLeaded);
        choir.Disc({0, 8.6f}, 1, kWhite);
        choir.Disc({0, 8.6f}, 0.8f, kLeaded, 2);
    }

    void AddTower() {
        constexpr float kClock = 11.4f, kBelfry = 13.6f, kSpire = 11;  // m
        const Building tower = Raise(kTower);
        const float top = tower.size.y;
        for (const float y : {5.0f, kBelfry - 0.7f, top}) batch.Box(kUp * y, {tower.size.x + 0.4f, 0.3f, tower.size.z + 0.4f}, kWhite);
        for (const Building::Side side : Building::kSides) {
            const Facade wall = tower.Wall(side);
            for (const float x : {-0.85f, 0.85f}) AddArch(wall, x, kBelfry, {0.9f, 2.5f}, Shaded(kOak, 0.4f));
            AddArch(wall, 0, 6.6f, {0.5f, 1.7f}, With(Pattern::Window, kSlate));
            AddClock(wall, {0, kClock});
            // As far beyond the corner as the edge stands out from the wall, so that the triangles
            // of neighbouring sides share their lower corners, 2.85 m from the middle both ways,
            // as well as the tip.
            const float eaves = wall.width / 2 + 0.35f;
            batch.Flat(std::array{wall.At({-eaves, top + 0.15f}, 0.35f), kUp * (top + kSpire), wall.At({eaves, top + 0.15f}, 0.35f)},
                       With(Pattern::Tiles, kCopper));
        }
        batch.Box(kUp * (top + kSpire + 0.5f), {0.16f, 2.2f, 0.16f}, kGilt);
        batch.Box(kUp * (top + kSpire + 1), {0.16f, 0.16f, 1.1f}, kGilt);

        const Facade porch = tower.Wall(Building::kRight);
        AddArch(porch, 0, 0, {1.9f, 3.3f}, kOak);
        AddSteps(kTower, porch, 3);
    }

    static void AddClock(const Facade& wall, Vector2 center) {
        wall.Disc(center, 1.1f, kSlate);
        wall.Disc(center, 0.95f, With(Pattern::Sign, Course::kWhite), 2);
        wall.Patch(center + Vector2(0, 0.35f), {0.1f, 0.85f}, Course::kBlack, 3);
        wall.Patch(center + Vector2(0.24f, 0), {0.6f, 0.14f}, Course::kBlack, 3);
    }

    // What lies between them

    struct Edge {
        // As seen when going from one edge to the next; swapped, the corners of the pieces would
        // go round the other way.
        Vector2 left, right;
    };

    // Covers the ground from one edge on to another, in pieces small enough to follow it.
    void Drape(Edge from, Edge to, Color color, int coat) {
        constexpr float kPiece = 2.2f;  // m
        // Rounded up to keep a piece within 2.2 m: an edge of 4.2 m and a left side of 12 m give 2
        // by 6. The right side is not measured.
        const Vector2 pieces = glm::ceil(Vector2(glm::distance(from.left, from.right), glm::distance(from.left, to.left)) / kPiece);
        const Vector3 base = Ground(from.left);
        const auto at = [&](float across, float along) {
            const Vector2 share = Vector2(across, along) / pieces;
            return Ground(glm::mix(glm::mix(from.left, from.right, share.x), glm::mix(to.left, to.right, share.x), share.y)) - base;
        };
        batch.StandAt(base + kUp * (kCoat * static_cast<float>(coat)));
        for (float z = 0; z < pieces.y; ++z) {
            for (float x = 0; x < pieces.x; ++x) batch.Flat(std::array{at(x, z), at(x, z + 1), at(x + 1, z + 1), at(x + 1, z)}, color);
            built.push_back(FromAbove(base + at(pieces.x / 2, z)));
        }
    }

    void AddLane(std::span<const Vector2> line, float width, int coat) {
        const auto edge = [&](std::size_t i) {
            // Looks from the point before to the point after, at the ends from or to the point
            // itself. Neighbouring stretches ask for the same edge at a shared point, so they meet
            // without a gap. The two points must differ, or there is no direction to normalize.
            const Vector2 way = glm::normalize(line[std::min(i + 1, line.size() - 1)] - line[i ? i - 1 : 0]) * width / 2.0f;
            return Edge{line[i] + Vector2(-way.y, way.x), line[i] + Vector2(way.y, -way.x)};
        };
        for (std::size_t i = 1; i < line.size(); ++i) Drape(edge(i - 1), edge(i), kSetts, coat);
    }

    // The main lane meets the road squarely, and climbs its verge.
    void AddLanes(const RoadLine::RoadSample& junction) {
        constexpr float kWidth = 4.2f;  // m
        const Vector3 out = junction.right * glm::sign(glm::dot(junction.right, Ground({}) - junction.position));
        const auto beside = [&](float metres) { return FromAbove(junction.position + out * metres) - origin; };
        std::vector<Vector2> lane(std::begin(kLane), std::end(kLane));
        lane.insert(lane.end(), {beside(18), beside(13), beside(kRoadEdge + 3)});
        AddLane(lane, kWidth, 2);
        AddLane(kSideLane, 3.2f, 1);

        // Half the width along the road, with its sign tied to out, so that the strips turn the
        // same way up on either side of the road.
        const Vector3 half = junction.forward * glm::sign(glm::dot(junction.forward, glm::cross(kUp, out))) * kWidth / 2.0f;
        batch.StandAt(junction.position + kUp * kCoat);
        for (std::size_t i = 1; i < std::size(kVergeProfile); ++i) {
            const Vector3 from = out * kVergeProfile[i - 1].x + kUp * kVergeProfile[i - 1].y,
                          to = out * kVergeProfile[i].x + kUp * kVergeProfile[i].y;
            batch.Flat(std::array{from - half, to - half, to + half, from + half}, kSetts);
        }
        course.At(Ground(beside(14) + FromAbove(half) * 3.0f), out).Board("Wendmoor", Course::kYellow, 0.45f);
    }

    void AddWell() {
        // The outline goes from the axis over the rim at 0.9 m and down the outside to 0.5 m under
        // the ground, which makes up for a slope.
        constexpr Vector2 kRing[]{{0, 0.6f}, {0.75f, 0.6f}, {0.75f, 0.9f}, {1, 0.9f}, {1, -0.5f}};
        course.At(Ground(kWell)).Solid(kUp * 0.4f, {1.8f, 1, 1.8f});
        batch.Round(kRing, 12, Course::kConcrete, Course::kConcrete);
        for (const float z : {-0.88f, 0.88f}) batch.Box({0, 1.5f, z}, {0.14f, 1.6f, 0.14f}, kOak);
        Building{batch, {}, {1.4f, 2.3f, 1.9f}, kOak}.AddRoof(0.6f, 0.35f, kTiles);
    }

    SceneObject& root;
    const Land& land;
    const Vector2 origin;
    // Made from root and giving batch, so these three must stay declared in this order.
    Course course{root};
    StaticBatch& batch = course.batch;
    // Starts from its default seed, so the windows come out alike in each run; another draw in
    // between changes those after it.
    std::minstd_rand chance;
    std::vector<Vector2> built;  // in the scene
};

}

// The junction needs to be near the road but not on it: the nearest place along the road is taken.
// What comes back are places in x and z of the scene.
std::vector<Vector2> content::AddHamlet(SceneObject& scene, const Land& land, Vector2 place, const RoadLine& road, Vector2 junction) {
    return HamletMaker(scene, land, place).Build(road.At(road.NearestTo({junction.x, 0, junction.y})));
}
