#pragma once

#include <string>
#include <vector>

#include "content/shape/Ring.h"
#include "engine/math/Curve.h"
#include "engine/math/Vector.h"

namespace content {

// What a part of a body is made of. The submeshes of its mesh, in this order.
enum BodyPart {
    kPaint,
    kSecondPaint,
    kTrim,
    kChrome,
    kPlate,
    kInterior,
    kLining,
    kHeadLens,
    kTailLens,
    kAmberLens,
    kBlueLens,
    kGlass,
    kBodyPartCount
};

// A piece of another material that lies on the body's skin: a lamp, a grille, the gap of a door. Later ones cover earlier ones.
struct Inlay {
    BodyPart part;
    RingPoint from, to;             // in the order front, right side, rear
    float low, high;                // m above the road, where it begins
    float lowEnd = 0, highEnd = 0;  // where it ends; 0: the same heights
    bool round = false;             // an ellipse in that frame
};

// A box with rounded edges: bumpers, racks, a loading bed.
struct Block {
    BodyPart part;
    engine::Vector3 center, size;  // m from the origin on the road below the vehicle's
    float bevel = 0.02f;           // m
    float pitch = 0;               // degrees, positive: its front end points down
    bool onBothSides = false;
};

// The looks of a vehicle. Heights are metres above the road, lengths metres before the origin.
struct BodySpec {
    engine::Color paint{0.5f, 0.5f, 0.5f, 1}, secondPaint{0.9f, 0.9f, 0.9f, 1};

    float front = 2.3f, rear = -2.3f, halfWidth = 0.9f;
    float frontBow = 4, sideBow = 9;          // exponents of the outline from above: the higher, the squarer
    float noseRake = 0.16f, tailRake = 0.1f;  // m that front and rear lean back at their upper edge
    engine::Curve shoulder;                   // height by z: edge of bonnet, doors and boot
    engine::Curve sill;                       // height by z: lower edge
    float bonnetCrown = 0.05f;                // m that bonnet and boot are higher in the middle

    struct {
        float front = 1, rear = -1.7f, halfWidth = 0.78f;  // where the glass begins
        float roofFront = 0.2f, roofRear = -1, roofHalfWidth = 0.58f;
        float height = 1.42f, crown = 0.04f;
        float bow = 4;                       // as frontBow
        float glassFrom = 0.05f;             // 0..1 of the way up
        std::vector<float> pillars{-0.35f};  // places of the pillars between side windows
        float lastPillar = -1.15f;           // behind it there is no side window
        std::vector<float> seatRows{-0.25f, -0.95f};
    } cabin;

    float archGap = 0.05f;         // m between tyre and body
    float archFlare = 0.015f;      // m that the arches stand out
    bool cladding = false;         // black sills
    bool twoTone = false;          // the second paint below the windows
    std::string plate = "ZE 417";  // digits and the letters A E H K L P Z
    std::vector<Inlay> inlays;     // each on both sides, unless it crosses the middle
    std::vector<Block> blocks;
};

}
