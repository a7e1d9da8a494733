// What shows a driver the way: paint, gates, boards and barriers. All that stands still becomes a few meshes.
//
//     Course course(scene);
//     course.At({0, 0, 20}).Chequer({8, 1}).Gate(8, 5, "Start");
//     course.At({0, 0, 40}, kRight).Arrow(5);
//     course.Fence({70, 70});
//     course.Finish();
//
// Lengths are metres. Sizes on the ground are across and along. Things face who comes along `forward`.
#pragma once

#include <span>
#include <string_view>

#include "content/scenery/StaticBatch.h"

namespace content {

class Course {
public:
    using Color = engine::Color;
    using Vector2 = engine::Vector2;
    using Vector3 = engine::Vector3;

    static constexpr Color kWhite{0.92f, 0.92f, 0.90f, 1}, kBlack{0.07f, 0.07f, 0.08f, 1}, kYellow{0.93f, 0.72f, 0.10f, 1},
        kOrange{0.95f, 0.42f, 0.06f, 1}, kRed{0.76f, 0.12f, 0.09f, 1}, kGreen{0.10f, 0.48f, 0.27f, 1}, kBlue{0.10f, 0.33f, 0.66f, 1},
        kSteel{0.62f, 0.64f, 0.66f, 1}, kConcrete{0.66f, 0.65f, 0.62f, 1};

    explicit Course(engine::SceneObject& scene);

    Course& At(Vector3 ground, Vector3 forward = engine::kForward);  // the frame of what follows; on a slope, forward points along it

    // Paint. Later coats cover earlier ones: fields are the first, lines the second.
    Course& Field(Vector2 size, Color color, Vector2 center = {}, int coat = 1);
    Course& Line(Vector2 from, Vector2 to, float width = 0.15f, Color color = kWhite, int coat = 2);
    Course& Ring(float radius, float width, Color color = kWhite, int coat = 2);  // as wide as its radius: a disc
    Course& Arrow(float length = 4, Color color = kWhite, Vector2 center = {});
    Course& Lane(Vector2 size, Color color = kWhite);  // from here on between two lines, with an arrow
    Course& Bay(Vector2 size, Color color = kGreen);   // a field with a white border, and chevrons that point forward
    Course& HazardEdges(Vector2 size);                 // yellow and black, left and right
    Course& Chequer(Vector2 size);
    Course& Words(std::string_view words, float height, Color color = kWhite, Vector2 center = {});

    // What stands up, and is solid
    Course& Solid(Vector3 center, Vector3 size);  // unseen, for shapes of one's own
    Course& Block(Vector3 center, Vector3 size, Color color);
    Course& Gate(float width, float height, std::string_view words = {}, Color color = kBlue);  // of the opening
    Course& Board(std::string_view words, Color color = kBlue, float height = 0.6f);            // on two posts; of its letters
    Course& Grandstand(float width, int rows = 6);                                              // rises along forward, full of people
    Course& Floodlight(float height = 14);
    Course& Banner(Color color, float clear = 4.4f);  // on a pole; m below the cloth, where cameras follow a car

    // What hangs above
    Course& Sign(Vector3 center, std::string_view words, Color color, float height);  // of its letters
    Course& NightLight(Vector3 from, Vector3 toward, Color color, float range);       // a wide beam, while the clock says night

    // In the scene's frame
    Course& Barrier(std::span<const Vector3> line, float height = 0.9f);  // red and white, centred on the line
    Course& Fence(Vector2 size, float height = 0.9f);                     // a barrier just outside a rectangle about the origin
    engine::SceneObject& Cone(Vector3 ground);                            // a prop that flies when it is hit

    void Finish();

    StaticBatch batch;  // stands in the frame, for shapes of one's own

private:
    void Paint(std::span<const Vector2> clockwise, Color color, int coat);
    void Inscribe(Vector3 center, engine::Quaternion facing, std::string_view words, float height, Color color);

    engine::SceneObject &root, &crowds;
    Vector3 place;
    engine::Quaternion turn;
};

}
