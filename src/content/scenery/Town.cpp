/*
 * Puts together street scenery from patterned boxes, facades and lights: terraces, warehouses,
 * container stacks, lamps and shelters. Each function works in the course's current frame, where
 * fronts lie at z = 0, buildings extend along +z and the street is on the -z side. Terraces and
 * stacks draw their variety from one generator per call, handed down by reference, so a seed
 * repeats its result, and one more or one fewer draw changes everything built after it.
 */
#include "content/scenery/Town.h"

#include <random>

#include "content/scenery/Building.h"

using namespace engine;
using content::Building;
using content::Course;
using content::Facade;
using content::Pattern;
using content::town::kSlate;
using content::town::kTiles;

namespace {

constexpr Color kPlinth = With(Pattern::Stone, {0.55f, 0.53f, 0.5f}), kLamplight{1, 0.87f, 0.66f, 1};
constexpr Color kPlasters[]{{0.88f, 0.85f, 0.77f, 1}, {0.85f, 0.7f, 0.44f, 1},  {0.8f, 0.56f, 0.48f, 1},
                            {0.6f, 0.71f, 0.74f, 1},  {0.66f, 0.73f, 0.58f, 1}, {0.62f, 0.34f, 0.26f, 1}};
constexpr Color kPaints[]{Course::kRed, Course::kBlue, Course::kGreen, Course::kOrange, Course::kSteel};

constexpr float kStorey = 3.1f, kFirstWindow = 2;  // m
constexpr float kBays[]{-0.3f, 0, 0.3f};           // of a wall's width
constexpr float kAwning = 3.15f;                   // m above the pavement
constexpr Vector2 kAwningSize{0.3f, 1};            // m

void AddWindows(const Facade& wall, float from, float to, std::minstd_rand& chance) {
    // Rows stop 1 m below the top. A house of three storeys is 9.8 m high, so from 5.1 m it gets
    // rows at 5.1 and 8.2 m.
    for (float y = from; y < to - 1; y += kStorey)
        for (const float bay : kBays) wall.Window({bay * wall.width, y}, {1.1f, 1.6f}, chance() % 3 == 0);
}

void AddGroundFloor(const Facade& front, bool shop, Color trim) {
    front.Door(0, 0.2f, trim);
    for (const float side : {-1.0f, 1.0f}) {
        // Leaves 0.7 m free on either side of the middle for the door. At a width of 9.5 m the
        // patch runs from 0.7 to 4.75 m, the corner of the house.
        front.Patch({side * (0.25f * front.width + 0.35f), 0.45f}, {front.width / 2 - 0.7f, 0.9f}, kPlinth);
        // The outer bay's share of the width keeps these windows under those of the upper storeys.
        front.Window({side * kBays[2] * front.width, kFirstWindow}, {shop ? 2.4f : 1.1f, 1.6f}, shop);
    }
    if (shop) front.Ledge({0, kAwning}, {0.9f * front.width, kAwningSize}, trim);
    else front.Patch({0, 3.5f}, {front.width, 0.2f}, Course::kWhite);
}

// Its gable faces the street.
Building AddHouse(Course& course, float x, float width, std::minstd_rand& chance) {
    // Two to four storeys, so 6.7, 9.8 or 12.9 m to the eaves. Each draw has a statement to
    // itself, which fixes their order; among the arguments of one call the order would be open.
    const Vector3 size(width, kStorey * static_cast<float>(2 + chance() % 3) + 0.5f, content::town::kHouseDepth);
    const Building house{course.batch, {x, 0, size.z / 2}, size, With(Pattern::Plaster, kPlasters[chance() % std::size(kPlasters)])};
    const float rise = 0.42f * width;
    const Color trim = kPaints[chance() % std::size(kPaints)];
    house.AddWalls();
    house.AddRoof(rise, 0, chance() % 3 ? kTiles : kSlate);
    house.AddChimney(rise);

    const Facade front = house.Wall(Building::kFront);
    AddGroundFloor(front, chance() % 2, trim);
    AddWindows(front, kFirstWindow + kStorey, size.y, chance);
    front.Window({0, size.y + 0.3f * rise}, {1, 1.1f}, false);
    return house;
}

}

void content::town::AddTerrace(Course& course, float length, int seed) {
    constexpr float kFrontage = 9.5f;  // m, about
    // A house of four storeys and 9.5 m width has its ridge at 12.9 + 3.99 = 16.89 m. More storeys
    // or a steeper roof need a higher value here.
    constexpr float kSolid = 17.6f;    // m, above all chimneys, so that no camera stands in a house
    // Unsigned, so that a large product wraps instead of overflowing.
    std::minstd_rand chance(static_cast<unsigned>(seed) * 7919 + 1);
    // The houses share the length evenly: 60 m gives 6 houses of 10 m. Below about half a frontage
    // the count is 0 and no house is built.
    const int count = RoundToInt(length / kFrontage);
    const float width = length / static_cast<float>(count);
    for (int i = 0; i < count; ++i) {
        const Building house = AddHouse(course, (static_cast<float>(i) + 0.5f) * width - length / 2, width, chance);
        // Only the ends of the row get windows in a side wall, and these start at the ground
        // floor, as there is no shop or door there.
        if (i == 0 || i == count - 1) AddWindows(house.Wall(i ? Building::kRight : Building::kLeft), kFirstWindow, house.size.y, chance);
    }
    // Covers the houses from the pavement up, whereas the second box starts at 3.15 m, so that the
    // pavement below the awnings stays open.
    course.Solid({0, kSolid / 2, kHouseDepth / 2}, {length - 0.1f, kSolid, kHouseDepth - 0.1f});
    // The awnings, and the air above them, from where the chase camera would see nothing else.
    course.Solid({0, (kAwning + kSolid) / 2, -kAwningSize.y / 2}, {length, kSolid - kAwning, kAwningSize.y});
}

void content::town::AddWarehouse(Course& course, float length, std::string_view name, Color middleDoor) {
    constexpr float kHeight = 8, kDepth = 14, kWindows = 6.2f;                                   // m
    constexpr float kEaves = 0.3f, kLoadingAwning = 4.6f, kAwningDepth = 1.6f, kSignTop = 9.6f;  // m
    constexpr Color kGlazing = With(Pattern::LitWindow, Course::kSteel);
    const Building hall{course.batch, kForward * kDepth / 2.0f, {length, kHeight, kDepth}, With(Pattern::Planks, {0.78f, 0.8f, 0.8f})};
    course.Block(hall.foot + kUp * kHeight / 2.0f, hall.size, hall.walls);
    course.batch.Box({0, kHeight, kDepth / 2}, {length + 2 * kEaves, 0.8f, kDepth + 2 * kEaves}, Course::kBlue);
    // Awning, roof and sign, with the air between them, from where cameras would see nothing else. No vehicle is so tall.
    const Vector3 low{-length / 2 - kEaves, kLoadingAwning, -kAwningDepth}, high{length / 2 + kEaves, kSignTop, kDepth + kEaves};
    course.Solid((low + high) / 2.0f, high - low);
    for (const Building::Side side : {Building::kLeft, Building::kRight})
        hall.Wall(side).Patch({0, kWindows}, {kDepth - 3, 1.1f}, kGlazing);

    const Facade front = hall.Wall(Building::kFront);
    front.Ledge({0, kLoadingAwning + 0.1f}, {length, 0.2f, kAwningDepth}, Course::kBlue);
    // Doors stand at whole multiples of the spacing, evenly about the middle, so their number is
    // odd: a hall of 5.5 spacings gets five, from -2 to 2. The extra 0.1 m keeps the last door
    // when rounding puts it just past the limit.
    for (float x = -std::floor(length / kDockSpacing / 2 - 0.5f) * kDockSpacing; x < (length - kDockSpacing) / 2 + 0.1f;
         x += kDockSpacing) {
        front.Patch({x, 2.1f}, {4, 4.2f}, Course::kBlack);
        // Seven strips with 5 cm of black between them. The middle door is found by an exact
        // comparison with 0, which relies on the loop starting at a whole multiple of the spacing.
        for (float y = 0.4f; y < 3.8f; y += 0.55f) front.Patch({x, y}, {3.4f, 0.5f}, x == 0 ? middleDoor : Course::kSteel, 2);
        front.Patch({x, kWindows}, {4.4f, 1.1f}, kGlazing);
    }
    course.Gate(0.9f * length, kHeight + 0.4f, name);
    course.NightLight({0, kHeight, -2}, {0, 0, -8}, kLamplight, length);
}

void content::town::AddContainers(Course& course, int count, int seed) {
    constexpr Vector3 kSize{2.44f, 2.6f, 6.06f};
    std::minstd_rand chance(static_cast<unsigned>(seed) * 7919 + 1);
    for (int i = 0; i < count; ++i)
        for (auto level = static_cast<int>(chance() % 3); level >= 0; --level) {
            // Stacks are 2.6 m apart, 0.16 m more than their width, and centred: four stand at
            // -3.9, -1.3, 1.3 and 3.9 m.
            const Vector3 center(2.6f * (static_cast<float>(i) - static_cast<float>(count - 1) / 2),
                                 kSize.y * (static_cast<float>(level) + 0.5f), kSize.z / 2);
            const Color paint = kPaints[chance() % std::size(kPaints)];
            // Taking 2 cm off each side leaves a visible seam between stacked containers and puts
            // the door bars, at z = 0, just ahead of the front.
            course.Block(center, kSize - 0.04f, With(Pattern::Planks, paint));
            const Facade doors{course.batch, {center.x, center.y, 0}, kForward, kSize.x};
            for (const float x : {-0.7f, -0.25f, 0.25f, 0.7f}) doors.Patch({x, 0}, {0.06f, 2.3f}, Course::kWhite);
        }
}

void content::town::AddStreetLamp(Course& course, float x) {
    course.batch.Box({x, 3, 0}, {0.14f, 6, 0.14f}, kSlate);
    course.batch.Box({x, 6, -0.7f}, {0.1f, 0.1f, 1.5f}, kSlate);
    course.batch.Box({x, 5.92f, -1.3f}, {0.34f, 0.12f, 0.6f}, With(Pattern::Lamp, {1, 0.93f, 0.8f}));
    // The light sits at 5.8 m, just under the lamp box, whose lower face is at 5.86 m, and is
    // aimed further out into the street.
    course.NightLight({x, 5.8f, -1.3f}, {x, 0, -3}, kLamplight, 20);
}

void content::town::AddShelter(Course& course) {
    course.batch.Box({0, 2.7f, 0}, {5, 0.14f, 1.6f}, Course::kYellow);
    // The colour is taken by its index, so a change in the order of the plasters also repaints the
    // shelter.
    course.batch.Box({0, 1.5f, 0.7f}, {4.6f, 1.9f, 0.05f}, With(Pattern::Plaster, kPlasters[3]));
    course.batch.Box({0, 0.68f, 0.4f}, {3.4f, 0.08f, 0.45f}, kTiles);
    for (const float x : {-2.35f, 2.35f}) course.batch.Box({x, 1.35f, 0.7f}, {0.1f, 2.7f, 0.1f}, kSlate);
}
