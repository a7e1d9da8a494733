#pragma once

#include "engine/math/Vector.h"

namespace content {

// The easiest line through the rock crawl, on the floor at this z.
engine::Vector3 CrawlLine(float z);

}
