#pragma once

#include <string_view>

#include "engine/math/Vector.h"

namespace content {

class StaticBatch;

// Capitals, digits and "+-/<>" in round strokes, for signs and road paint. They lie in the xy plane of the batch's frame, about
// its origin, and are read looking along z.
void Letter(StaticBatch& batch, std::string_view words, float height, engine::Color color);  // m
float LetteringWidth(std::string_view words, float height);                                  // m

}
