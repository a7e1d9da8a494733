#include "content/scenery/Town.h"

#include <array>
#include <random>

using namespace engine;
using content::Course;

namespace {

constexpr Color kPane{0.13f, 0.18f, 0.24f, 1}, kSlate{0.3f, 0.32f, 0.36f, 1}, kTiles{0.6f, 0.27f, 0.18f, 1};
constexpr Color kPlasters[]{{0.88f, 0.85f, 0.77f, 1}, {0.85f, 0.7f, 0.44f, 1},  {0.8f, 0.56f, 0.48f, 1},
                            {0.6f, 0.71f, 0.74f, 1},  {0.66f, 0.73f, 0.58f, 1}, {0.62f, 0.34f, 0.26f, 1}};
constexpr Color kPaints[]{Course::kRed, Course::kBlue, Course::kGreen, Course::kOrange, Course::kSteel};

// A rectangle on a facade; later layers lie before earlier ones.
void Face(Course& course, Vector2 center, Vector2 size, Color color, float layer = 1) {
    const Vector2 low = center - size / 2.0f, high = center + size / 2.0f;
    const float z = -0.04f * layer;
    course.batch.Flat(std::array{Vector3(low, z), Vector3(low.x, high.y, z), Vector3(high, z), Vector3(high.x, low.y, z)}, color);
}

// Its gable faces the street.
void AddRoof(Course& course, float x, Vector3 house, Color walls, Color roof) {
    const Vector3 ridge(x, house.y + 0.42f * house.x, 0), left(x - house.x / 2, house.y, 0), right(x + house.x / 2, house.y, 0);
    const Vector3 back = kForward * house.z, eaves = -0.4f * kForward;
    course.batch.Flat(std::array{left, ridge, right}, walls);
    course.batch.Flat(std::array{right + back, ridge + back, left + back}, walls);
    course.batch.Flat(std::array{left + eaves, left + back, ridge + back, ridge + eaves}, roof);
    course.batch.Flat(std::array{ridge + eaves, ridge + back, right + back, right + eaves}, roof);
}

void AddHouse(Course& course, float x, float width, std::minstd_rand& chance) {
    constexpr float kStorey = 3.1f;  // m
    const Vector3 size(width, kStorey * static_cast<float>(2 + chance() % 3) + 0.5f, content::town::kHouseDepth);
    const Color walls = kPlasters[chance() % std::size(kPlasters)], trim = kPaints[chance() % std::size(kPaints)];
    course.batch.Box({x, size.y / 2, size.z / 2}, size, walls);
    AddRoof(course, x, size, walls, chance() % 3 ? kTiles : kSlate);

    const bool shop = chance() % 2;
    for (float y = 2; y < size.y - 1; y += kStorey)
        for (const float across : {-0.3f, 0.0f, 0.3f}) {
            const bool street = y < kStorey, door = street && across == 0;
            const Vector2 center(x + across * width, door ? 1.4f : y), opening(street && shop && !door ? 2.4f : 1.1f, door ? 2.4f : 1.6f);
            Face(course, center, opening + 0.3f, Course::kWhite);
            Face(course, center, opening, door ? trim : kPane, 2);
        }
    if (shop) course.batch.Box({x, 3.15f, -0.5f}, {0.9f * width, 0.3f, 1}, trim);  // an awning
}

}

void content::town::AddTerrace(Course& course, float length, int seed) {
    constexpr float kFrontage = 9.5f, kSolid = 6;  // m: about; of height, which all houses have
    std::minstd_rand chance(static_cast<unsigned>(seed) * 7919 + 1);
    const float width = length / std::round(length / kFrontage);
    for (float x = (width - length) / 2; x < length / 2; x += width) AddHouse(course, x, width, chance);
    course.Block({0, kSolid / 2, kHouseDepth / 2}, {length - 0.1f, kSolid, kHouseDepth - 0.1f}, Course::kConcrete);
}

void content::town::AddWarehouse(Course& course, float length, std::string_view name, Color middleDoor) {
    constexpr float kHeight = 8, kDepth = 14;  // m
    course.Block({0, kHeight / 2, kDepth / 2}, {length, kHeight, kDepth}, {0.78f, 0.8f, 0.8f, 1});
    course.batch.Box({0, kHeight, kDepth / 2}, {length + 0.6f, 0.8f, kDepth + 0.6f}, Course::kBlue);
    course.batch.Box({0, 4.7f, -0.8f}, {length, 0.2f, 1.6f}, Course::kBlue);
    for (float x = -std::floor(length / kDockSpacing / 2 - 0.5f) * kDockSpacing; x < (length - kDockSpacing) / 2 + 0.1f;
         x += kDockSpacing) {
        Face(course, {x, 2.1f}, {4, 4.2f}, Course::kBlack);
        for (float y = 0.4f; y < 3.8f; y += 0.55f) Face(course, {x, y}, {3.4f, 0.5f}, x == 0 ? middleDoor : Course::kSteel, 2);
        Face(course, {x, 6.2f}, {4.4f, 1.1f}, kPane);
    }
    course.Gate(0.9f * length, kHeight + 0.4f, name);
}

void content::town::AddContainers(Course& course, int count, int seed) {
    constexpr Vector3 kSize{2.44f, 2.6f, 6.06f};
    std::minstd_rand chance(static_cast<unsigned>(seed) * 7919 + 1);
    for (int i = 0; i < count; ++i)
        for (auto level = static_cast<int>(chance() % 3); level >= 0; --level) {
            const Vector3 center(2.6f * (static_cast<float>(i) - static_cast<float>(count - 1) / 2),
                                 kSize.y * (static_cast<float>(level) + 0.5f), kSize.z / 2);
            const Color paint = kPaints[chance() % std::size(kPaints)];
            course.Block(center, kSize - 0.04f, paint);
            for (const float x : {-0.7f, -0.25f, 0.25f, 0.7f}) Face(course, {center.x + x, center.y}, {0.06f, 2.3f}, Course::kWhite);
        }
}

void content::town::AddStreetLamp(Course& course, float x) {
    course.batch.Box({x, 3, 0}, {0.14f, 6, 0.14f}, kSlate);
    course.batch.Box({x, 6, -0.7f}, {0.1f, 0.1f, 1.5f}, kSlate);
    course.batch.Box({x, 5.92f, -1.3f}, {0.34f, 0.12f, 0.6f}, Course::kWhite);
}

void content::town::AddShelter(Course& course) {
    course.batch.Box({0, 2.7f, 0}, {5, 0.14f, 1.6f}, Course::kYellow);
    course.batch.Box({0, 1.5f, 0.7f}, {4.6f, 1.9f, 0.05f}, kPlasters[3]);
    course.batch.Box({0, 0.68f, 0.4f}, {3.4f, 0.08f, 0.45f}, kTiles);
    for (const float x : {-2.35f, 2.35f}) course.batch.Box({x, 1.35f, 0.7f}, {0.1f, 2.7f, 0.1f}, kSlate);
}
