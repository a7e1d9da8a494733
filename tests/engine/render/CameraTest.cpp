/*
 * Checks which camera counts as the main one, what a camera sees, and how much of drawing goes on
 * without a graphics device. Each test builds its Application before it creates objects in the
 * World; the last one also starts Graphics ahead of that. Views are judged by frustum planes and
 * screen positions, and only the last test draws.
 */
#include <gtest/gtest.h>

#include "engine/core/Application.h"
#include "engine/core/Screen.h"
#include "engine/core/World.h"
#include "engine/math/Rotation.h"
#include "engine/render/Camera.h"
#include "engine/render/Graphics.h"
#include "engine/render/Texture.h"

using namespace engine;

TEST(Cameras, TheFirstMarkedOneInTheTreeIsMain) {
    Application app{{.simulatedClock = true}};
    SceneObject& rig = World::Create("Rig");
    // Created before the other camera, but Rig stands earlier in the tree, and the tree decides.
    auto& late = World::Create("Late").Add<Camera>();
    auto& early = rig.AddChild("Pivot").AddChild("Camera").Add<Camera>();
    EXPECT_EQ(Camera::Main(), nullptr);
    late.isMain = early.isMain = true;
    EXPECT_EQ(Camera::Main(), &early);
    rig.SetActive(false);
    EXPECT_EQ(Camera::Main(), &late);
    late.SetEnabled(false);
    EXPECT_EQ(Camera::Main(), nullptr);
}

TEST(Cameras, KnowWhatTheySeeWithoutAPicture) {
    Application app{{.simulatedClock = true}};
    auto& camera = World::Create("Camera").Add<Camera>();
    camera.SetEnabled(false);
    camera.Host().SetPosition({3000, 0, 0});
    camera.Host().SetRotation(TurnAbout(kUp, 90));  // looks along x
    for (const bool flat : {false, true}) {
        camera.flat = flat;
        const Frustum planes = camera.Planes();
        EXPECT_TRUE(Bounds({3010, 0, 0}, Vector3{1}).Touches(planes));
        // This box holds the camera itself and still counts as seen.
        EXPECT_TRUE(Bounds({3010, 0, 0}, Vector3{100}).Touches(planes));
        EXPECT_FALSE(Bounds({2990, 0, 0}, Vector3{1}).Touches(planes));
        EXPECT_FALSE(Bounds({3010, 20, 0}, Vector3{1}).Touches(planes));
        EXPECT_FALSE(Bounds({3000 + camera.farPlane + 10, 0, 0}, Vector3{1}).Touches(planes));

        // Upper right of the screen: above, and toward -z, which lies to the right of x.
        const Vector3 point{3010, 2, -3}, pixel = camera.ToScreen(point);
        EXPECT_GT(pixel.x, 0.5f * Screen::width);
        EXPECT_GT(pixel.y, 0.5f * Screen::height);
        // The depth is the distance along the view: 3010 - 3000 = 10, whatever the offset to the
        // side.
        EXPECT_NEAR(pixel.z, 10, 1e-3f);
    }
}

TEST(Cameras, WithoutADeviceOnlyTheDrawingIsMissing) {
    Graphics::Start(Graphics::Pictures::Never);
    Application app{{.simulatedClock = true, .draw = &Graphics::DrawFrame}};
    auto& camera = World::Create("Camera").Add<Camera>();
    camera.target = Texture::Target(32, 16);
    ASSERT_TRUE(camera.target);
    static int before, after;
    before = after = 0;
    Camera::beforeRender.Add(+[](Camera&) { ++before; });
    // Adding up the other counter proves the order: 1 after the first picture, 1 + 2 = 3 after the
    // second. Called before its partner, it would reach only 0 + 1.
    Camera::afterRender.Add(+[](Camera&) { after += before; });
    app.RunFrame();
    camera.Draw();
    Camera::beforeRender.Clear();
    Camera::afterRender.Clear();
    EXPECT_EQ(before, 2);
    EXPECT_EQ(after, 1 + 2);
    EXPECT_EQ(camera.target->ReadPixels().size(), 32u * 16u);
    EXPECT_FALSE(Graphics::HasCompute());
}
