// Buildings and what stands about them. Each is built in the course's frame, with its face to who comes along `forward`.
#pragma once

#include "content/scenery/Course.h"

namespace content::town {

inline constexpr engine::Color kSlate{0.3f, 0.32f, 0.36f, 1}, kTiles{0.6f, 0.27f, 0.18f, 1};  // of roofs
inline constexpr engine::Color kPaving = With(Pattern::Setts, {0.58f, 0.56f, 0.53f});

void AddTerrace(Course& course, float length, int seed);  // a row of houses, kHouseDepth deep
inline constexpr float kHouseDepth = 10;                  // m

void AddWarehouse(Course& course, float length, std::string_view name, Course::Color middleDoor = Course::kSteel);
inline constexpr float kDockSpacing = 6;  // m from door to door

void AddContainers(Course& course, int count, int seed);  // side by side, their ends to the front
void AddStreetLamp(Course& course, float x);
void AddShelter(Course& course);

}
