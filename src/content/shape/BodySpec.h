#pragma once

#include <string>
#include <vector>

#include "content/shape/Ring.h"
#include "engine/math/Curve.h"
#include "engine/math/Vector.h"

namespace content {

// What a part of a body is made of.
enum BodyPart {
    kPaint,
    kRoofPaint,    // with the headlining on its back
    kSecondPaint,  // with the headlining on its back
    kTrim,
    kGrille,
    kChrome,
    kPlate,
    kUnderbody,
    kCastMetal,
    kInterior,
    kLining,
    kSeat,
    kDisplay,
    kClearLens,  // two that never light
    kAmberLens,
    kLowBeamLens,  // each of these is a lamp, in the order of Lamp
    kHighBeamLens,
    kBrakeLens,
    kTailLens,
    kReverseLens,
    kIndicatorLens,
    kGlass,
    kBodyPartCount
};

// The meshes that a body is cut into, in the order in which the damage module lists them. Not every body has them all.
enum class Panel {
    FrontBumper,
    Hood,
    LeftDoor,
    RightDoor,
    Trunk,
    LeftTailDoor,
    RightTailDoor,
    RearBumper,
    Shell,     // roof, pillars, sills
    Fenders,   // before the doors
    Quarters,  // behind them
    Chassis,   // what shows when parts are gone: floor, bulkheads, engine
    Cabin,
    Boom,
    Count
};

// A piece of another material in the body's skin: a lamp, a grille, a stripe. Later ones cover earlier ones.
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
    Panel panel = Panel::Shell;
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
    } cabin;

    struct {
        engine::Vector3 eye{-0.36f, 1.17f, -0.1f};  // the driver's; seats, dashboard and controls are laid out from here
        std::vector<float> rearRows{0.66f};         // m behind the front seats; further back, they would stand in the wheels
        float wheelRake = 22;                       // degrees that the top of the steering wheel leans away
        engine::Color seats{0.62f, 0.56f, 0.47f, 1}, jacket{0.2f, 0.3f, 0.42f, 1};
    } cockpit;

    // Where the parts on hinges are cut out of the skin. A size of 0: no such part, unless blocks make it.
    struct {
        float frontBumper = 0.52f, rearBumper = 0.3f;  // 0..1 from sill to shoulder, their upper edges
        float doorFront = 0.88f;                       // z; the doors end at the first pillar
        float hood = 0.66f, trunk = 0.66f;             // m, half widths
        float trunkFace = 0;                           // m, half width of what the lid takes of the tail, down to the bumper
        float tailDoors = 0;                           // m, width of each
        bool skinnedHood = false;                      // it has a blend shape in place of a hinge
    } cuts;

    float archGap = 0.05f;         // m between tyre and body
    float archFlare = 0.015f;      // m that the arches stand out
    bool cladding = false;         // black sills
    bool twoTone = false;          // the second paint from the windows up
    bool frontEngine = true;       // it shows when the bonnet is gone
    std::string plate = "ZE 417";  // digits and the letters A E H K L P Z
    std::vector<Inlay> inlays;     // each on both sides, unless it crosses the middle
    std::vector<Block> blocks;
    float longestEdge = 0.12f;  // m, of the triangles of the skin
    engine::Vector3 boomHinge;  // m, as the blocks, if any belong to a boom
    engine::Vector3 lightBar;   // m, the middle of its right half; zero: none

    Ring CabinBase() const { return {cabin.front, cabin.rear, cabin.halfWidth, cabin.bow, 7}; }
};

}
