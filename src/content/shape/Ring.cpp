#include "content/shape/Ring.h"

#include <cmath>

#include "engine/math/Scalar.h"

using engine::Clamp;
using engine::Vector2;

namespace {

constexpr float kCorner = 0.93f;  // share of the half width at which front and rear end

float SignedPower(float base, float exponent) { return std::copysign(std::pow(std::abs(base), exponent), base); }

// The other coordinate of a point on |x|^a + |z|^b = 1
float Partner(float share, float own, float others) { return std::pow(std::max(0.0f, 1 - std::pow(std::abs(share), own)), 1 / others); }

}

float content::Ring::CornerAlong() const { return Partner(kCorner, frontBow, sideBow); }

Vector2 content::Ring::At(float around) const {
    const float side = around < 0 || around > 3 ? -1.0f : 1.0f;
    const float way = around < 0 ? -around : around > 3 ? 6 - around : around;
    float x, z;
    if (way >= 1 && way <= 2) {
        z = CornerAlong() * (3 - 2 * way);
        x = Partner(z, sideBow, frontBow);
    } else {
        x = kCorner * (way < 1 ? way : 3 - way);
        z = std::copysign(Partner(x, frontBow, sideBow), 1.5f - way);
    }
    return {side * x * halfWidth, Middle() + z * HalfLength()};
}

Vector2 content::Ring::Normal(float around) const {
    const Vector2 place = At(around);
    const float x = place.x / halfWidth, z = (place.y - Middle()) / HalfLength();
    return glm::normalize(
        Vector2(SignedPower(x, frontBow - 1) * frontBow / halfWidth, SignedPower(z, sideBow - 1) * sideBow / HalfLength()));
}

float content::Ring::Around(RingPoint place) const {
    float x = Clamp(place.at / halfWidth, -1, 1), z = Clamp((place.at - Middle()) / HalfLength(), -1, 1);
    if (place.face == RingPoint::Side) x = Partner(z, sideBow, frontBow);
    else z = std::copysign(Partner(x, frontBow, sideBow), place.face == RingPoint::Front ? 1.0f : -1.0f);

    if (std::abs(x) >= kCorner) return (3 - Clamp(z / CornerAlong(), -1, 1)) / 2;
    return z > 0 ? x / kCorner : 3 - x / kCorner;
}

float content::Ring::Metres(float around) const {
    const float end = kCorner * halfWidth, side = 2 * CornerAlong() * HalfLength();
    return around < 1 ? around * end : around < 2 ? end + (around - 1) * side : end + side + (around - 2) * end;
}

float content::Ring::Between(float from, float to, float share) const {
    const float end = kCorner * halfWidth, side = 2 * CornerAlong() * HalfLength();
    const float way = Metres(from) + (Metres(to) - Metres(from)) * share;
    return way < end ? way / end : way < end + side ? 1 + (way - end) / side : 2 + (way - end - side) / end;
}

bool content::Ring::Holds(Vector2 place, float scale) const {
    return std::pow(std::abs(place.x) / (halfWidth * scale), frontBow) +
               std::pow(std::abs(place.y - Middle()) / (HalfLength() * scale), sideBow) <
           1;
}
