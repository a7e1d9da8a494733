/*
 * Checks how elements derive size and position from their anchors, and how points travel between
 * an element and the screen. No frame is run: each result is read directly after the fields it
 * depends on were set.
 */
#include "engine/math/Rotation.h"
#include "tests/engine/ui/Screen.h"

using namespace engine;

struct Geometry : Interface {};

TEST_F(Geometry, FollowsAnchorsAtOnceAndWithoutBeingActive) {
    Element& container = Add(canvas, "Container", 0, 0, 1000, 500);
    Element& child = Add(container.Host(), "Child", 0, 0, 40, 40);
    child.Host().SetActive(false);
    // Both anchors sit at the middle of the right edge. That edge is 500 from the container's
    // center, so 100 to its left is 400; at a width of 1200 it becomes 500.
    child.anchorMin = child.anchorMax = {1, 0.5f};
    child.position = {-100, 0};
    EXPECT_EQ(child.LocalPosition(), Vector2(400, 0));
    container.sizeDelta.x = 1200;
    EXPECT_EQ(child.LocalPosition(), Vector2(500, 0));

    container.sizeDelta = {300, 56};
    child.Fill();
    child.SetOffsets({12, 4}, {-12, -4});
    EXPECT_EQ(child.Size(), Vector2(276, 48));
    EXPECT_EQ(child.OffsetMin(), Vector2(12, 4));
    EXPECT_EQ(child.OffsetMax(), Vector2(-12, -4));
}

TEST_F(Geometry, GoesToTheScreenAndBackThroughTurnedParents) {
    Screen::width = 2400;
    Screen::height = 1080;
    auto& scaler = *canvas.Get<Canvas>();
    scaler.reference = {1920, 1080};
    // The width ratio is 1.25 and the height ratio 1; their geometric mean is the root of 1.25.
    EXPECT_NEAR(scaler.ScaleFactor(), 1.118f, 0.001f);

    Element& dial = Add(canvas, "Dial", 200, 100, 300, 300);
    dial.Host().SetLocalRotation(TurnAbout(kForward, 30));
    dial.Host().SetLocalScale(Vector3{0.5f});
    Element& mark = Add(dial.Host(), "Mark", 10, 20, 30, 40);

    const Vector2 pixel = mark.ToScreen({7, -3});
    Vector2 back;
    ASSERT_TRUE(mark.FromScreen(pixel, back));
    EXPECT_NEAR(back.x, 7, 0.001f);
    EXPECT_NEAR(back.y, -3, 0.001f);

    mark.MoveOnScreen({25, -10});
    EXPECT_NEAR(mark.ToScreen({7, -3}).x, pixel.x + 25, 0.01f);
    EXPECT_NEAR(mark.ToScreen({7, -3}).y, pixel.y - 10, 0.01f);

    const Vector2 up = mark.ToScreen({0, 100}) - mark.ToScreen();  // a positive turn is counter-clockwise
    EXPECT_LT(up.x, 0);
    EXPECT_GT(up.y, 0);

    // A scale of zero puts every point on one spot, so there is no way back and the call must
    // report failure.
    dial.Host().SetLocalScale(Vector3{0});
    EXPECT_FALSE(mark.FromScreen(pixel, back));
}
