/*
 * Finds wheel masses that vary linearly with position and add up to the total while their moments
 * about the centre of mass cancel. Sums over the stations form a system of three equations, solved
 * by Cramer's rule, or a simpler one along z if its determinant is too close to 0. Equal shares
 * are the last resort.
 */
#include "wheels/ZELK_SprungMass.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double kDegenerate = 1e-9;  // determinant / its largest term

}

bool ZELK_SprungMass::Solve(std::span<const float> stationsX, std::span<const float> stationsZ, float totalMass, std::span<float> result) {
    const std::size_t count = std::min({stationsX.size(), stationsZ.size(), result.size()});
    if (count == 0) return false;
    if (count == 1) {
        result[0] = totalMass;
        return true;
    }

    const double n = static_cast<double>(count), equal = totalMass / n;
    double x = 0, z = 0, xx = 0, xz = 0, zz = 0;
    for (std::size_t i = 0; i < count; ++i) {
        const double xi = stationsX[i], zi = stationsZ[i];
        x += xi;
        z += zi;
        xx += xi * xi;
        xz += xi * zi;
        zz += zi * zi;
    }

    // mass(i) = equal + constant + perX x(i) + perZ z(i), with the right sum and no moment about either axis.
    double constant = 0, perX = 0, perZ = 0;
    const double determinant = n * (xx * zz - xz * xz) - x * (x * zz - xz * z) + z * (x * xz - xx * z);
    bool solved = std::abs(determinant) > std::max(zz * xx * n, 1e-12) * kDegenerate;
    if (solved) {
        const double rx = -equal * x, rz = -equal * z;
        constant = (-x * (rx * zz - xz * rz) + z * (rx * xz - xx * rz)) / determinant;
        perX = (n * (rx * zz - xz * rz) + z * (x * rz - rx * z)) / determinant;
        perZ = (n * (xx * rz - rx * xz) - x * (x * rz - rx * z)) / determinant;
    } else {
        // All in one line, like a motorcycle: the balance along the car is what remains.
        const double line = n * zz - z * z;
        solved = std::abs(line) > std::max(zz * n, 1e-12) * kDegenerate;
        if (solved) {
            // For wheels at z = 1 and -2 m and 300 kg, line is 9, constant 16.7 and perZ 33.3, so
            // they carry 200 and 100 kg.
            constant = equal * z * z / line;
            perZ = -equal * z * n / line;
        }
    }

    for (std::size_t i = 0; i < count && solved; ++i) {
        result[i] = static_cast<float>(equal + constant + perX * stationsX[i] + perZ * stationsZ[i]);
        // A share of 0 or less, as when all wheels stand ahead of the centre of mass, ends the
        // loop; the fill below then replaces the shares already written.
        solved = result[i] > 0;
    }
    if (!solved) std::fill_n(result.begin(), count, static_cast<float>(equal));
    return solved;
}
