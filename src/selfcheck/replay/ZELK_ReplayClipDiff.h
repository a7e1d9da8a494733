// Clips compared bit for bit: a NaN equals itself, and -0 is not 0. Each Diff names the first field that differs; empty: none does.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "replay/clip/ZELK_ReplayClip.h"
#include "selfcheck/ZELK_BenchText.h"

namespace ZELK_ReplayBench {

std::string VehicleFrameDiff(const ZELK_ReplayVehicleFrame& a, const ZELK_ReplayVehicleFrame& b);
std::string EventDiff(const ZELK_ReplayEvent& a, const ZELK_ReplayEvent& b);
std::string ClipDiff(const ZELK_ReplayClip& a, const ZELK_ReplayClip& b);

// A small valid clip with another value in every field, among them those that a careless writer or reader would change
ZELK_ReplayClip SyntheticClip();

template <class Item>
std::string Joined(const std::vector<Item>& items, std::string_view separator) {
    std::string text;
    for (std::size_t i = 0; i < items.size(); ++i) text += ZELK_BenchText::Join(i > 0 ? separator : "", items[i]);
    return text;
}

}
