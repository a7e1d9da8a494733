#include "content/shape/BodySurface.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <numbers>

#include "engine/math/Keys.h"

using engine::Vector2;
using engine::Vector3;

namespace {

constexpr float kHalfTurn = std::numbers::pi_v<float>;

struct Profile {
    float up, in;  // 0..1 from sill to shoulder; m
};
// Doors bulge below their waist line and lean inward above it. Bumpers stand out in the middle.
const std::vector<Profile> kSideProfile{{0, 0.07f},      {0.1f, 0.035f}, {0.3f, 0.008f},  {0.55f, 0}, {0.7f, 0.006f},
                                        {0.74f, 0.018f}, {0.9f, 0.03f},  {0.96f, 0.045f}, {1, 0.075f}};
const std::vector<Profile> kEndProfile{{0, 0.09f}, {0.12f, 0.03f}, {0.3f, 0}, {0.55f, 0.005f}, {0.7f, 0.03f}, {0.88f, 0.08f}, {1, 0.15f}};

}

content::BodySurface::BodySurface(const BodySpec& spec, std::vector<Arch> arches, float originHeight)
    : outline{spec.front, spec.rear, spec.halfWidth, spec.frontBow, spec.sideBow},
      spec(spec),
      arches(std::move(arches)),
      originHeight(originHeight) {
    for (const float share : {0.0f, 0.27f, 0.54f, 0.75f, 0.9f, 1.0f}) {
        columns.push_back(share);
        columns.push_back(3 - share);
    }
    const auto addSide = [this](float z) { columns.push_back(outline.Around({RingPoint::Side, z})); };
    for (float z = spec.rear + 0.12f; z < spec.front - 0.1f; z += 0.24f)
        if (std::ranges::none_of(this->arches, [z](const Arch& arch) { return std::abs(z - arch.z) < arch.radius + 0.06f; })) addSide(z);
    for (const Arch& arch : this->arches) {
        constexpr int kSteps = 12;
        for (int i = 0; i <= kSteps; ++i) addSide(arch.z + arch.radius * 0.9995f * std::cos(kHalfTurn * static_cast<float>(i) / kSteps));
        for (const int side : {-1, 1}) addSide(arch.z + side * (arch.radius + 0.002f)), addSide(arch.z + side * (arch.radius + 0.07f));
    }
    std::ranges::sort(columns, std::greater());
    columns.erase(std::unique(columns.begin(), columns.end(), [](float a, float b) { return a - b < 1e-5f; }), columns.end());
}

const content::BodySurface::Arch* content::BodySurface::ArchAt(float around) const {
    const float z = outline.At(around).y;
    const auto found = std::ranges::find_if(arches, [z](const Arch& arch) { return std::abs(z - arch.z) < arch.radius; });
    return found == arches.end() ? nullptr : &*found;
}

content::BodySurface::Spot content::BodySurface::SpotAt(float around) const {
    const Vector2 normal = outline.Normal(around);
    return {outline.At(around), normal, normal.y * normal.y};
}

float content::BodySurface::Inset(const Spot& spot, float up) const {
    const float side = engine::MixKeys(kSideProfile, &Profile::up, &Profile::in, up),
                end = engine::MixKeys(kEndProfile, &Profile::up, &Profile::in, up);
    return engine::Mix(side, end, spot.end) + spot.end * (spot.normal.y > 0 ? spec.noseRake : spec.tailRake) * up * up;
}

// Told by where the edge lies at last, so that it runs straight round the nose.
float content::BodySurface::Shoulder(float around) const {
    const Spot spot = SpotAt(around);
    return spec.shoulder.At(spot.place.y - spot.normal.y * Inset(spot, 1));
}

float content::BodySurface::Sill(float around) const { return spec.sill.At(outline.At(around).y); }

float content::BodySurface::Lower(float around) const {
    const Arch* const arch = ArchAt(around);
    if (!arch) return Sill(around);
    const float along = outline.At(around).y - arch->z;
    return std::max(Sill(around), arch->hub + std::sqrt(arch->radius * arch->radius - along * along));
}

float content::BodySurface::Deck(float across, float z) const {
    constexpr float kRise = 0.5f;  // m from the ends of the body to the full crown
    const float toEnd = std::min(spec.front - spec.noseRake - z, z - spec.rear - spec.tailRake);
    return spec.shoulder.At(z) + spec.bonnetCrown * engine::SmoothStep(toEnd / kRise) * (1 - across * across);
}

Vector3 content::BodySurface::At(float around, float height, float outward) const {
    const Spot spot = SpotAt(around);
    const auto& [place, normal, end] = spot;
    float inset = Inset(spot, engine::Fraction(spec.sill.At(place.y), Shoulder(around), height));
    for (const Arch& arch : arches) {
        const float away = glm::length(Vector2(place.y - arch.z, height - arch.hub)) - arch.radius;
        inset -= (1 - end) * spec.archFlare * engine::SmoothStep(1 - std::max(0.0f, away) / 0.11f);
    }
    const Vector2 point = place + normal * (outward - inset);
    return {point.x, height - originHeight, point.y};
}
