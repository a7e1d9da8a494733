#pragma once

class ZELK_TrailerController;

namespace content {

inline constexpr float kTrailerHeight = 0.6f;  // m above the road, of its origin and of the hitch that it fits

// A template: an open trailer on two axles
ZELK_TrailerController& BuildTrailer();

}
