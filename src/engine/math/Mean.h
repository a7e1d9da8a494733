#pragma once

namespace engine {

// The mean of what it was given; 0 of nothing.
struct Mean {
    float sum = 0;
    int count = 0;

    void Add(float value) {
        sum += value;
        ++count;
    }
    float Value() const { return count > 0 ? sum / static_cast<float>(count) : 0; }
};

}
