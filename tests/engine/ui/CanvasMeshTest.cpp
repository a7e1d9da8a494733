/*
 * Renders the interface into a picture file, reads it back as gray bytes and checks single pixels.
 * A test builds its scene, calls Take and then asks At. The camera clears to black, so an undrawn
 * pixel reads 0 and a plain white image 255, or about 128 behind a half fade.
 */
#include <png.h>

#include "engine/core/Files.h"
#include "engine/render/Camera.h"
#include "engine/ui/ClipBox.h"
#include "engine/ui/FadeGroup.h"
#include "tests/engine/ui/Screen.h"

using namespace engine;

// A photo of the screen, on the software device.
struct InterfacePictures : Interface {
    std::vector<std::uint8_t> pixels;

    InterfacePictures() {
        Graphics::Start(Graphics::Pictures::OnRequest);
        World::Create("Camera").Add<Camera>().background = Color{0, 0, 0, 1};
    }
    ~InterfacePictures() override { Graphics::Start(Graphics::Pictures::Never); }

    // The capture must be requested before the frame that it records, and finished before the file
    // is read. A failed ASSERT leaves only this method, so the test goes on with the old or
    // incomplete pixels.
    void Take() {
        Graphics::Capture("interface.png", 1);
        app.RunFrame();
        Graphics::FinishCaptures();
        png_image image{.version = PNG_IMAGE_VERSION};
        ASSERT_TRUE(png_image_begin_read_from_file(&image, (Files::DataFolder() / "interface.png").c_str()));
        image.format = PNG_FORMAT_GRAY;
        pixels.resize(PNG_IMAGE_SIZE(image));
        ASSERT_TRUE(png_image_finish_read(&image, nullptr, pixels.data(), 0, nullptr));
    }
    // Does no range check, and relies on the picture being Screen::width pixels wide.
    int At(int x, int y) const { return pixels[y * Screen::width + x]; }  // from the upper left
};

TEST_F(InterfacePictures, TextIsSharpAtAnySize) {
    for (int i = 0; i < 3; ++i) {
        Text& text = Add(canvas, "Bar", 100, 200.0f * i, 300, 200).Host().Add<Text>();
        text.style.size = std::array{14, 40, 190}[i];
        text.style.bold = true;
        text.Set("I");
    }
    Take();
    // The middle rows of the three boxes, which are 200 high and start at 0, 200 and 400.
    for (const int row : {100, 300, 500}) {
        int inside = 0, between = 0;
        for (int x = 100; x < 400; ++x) {
            inside += At(x, row) > 230;
            between += At(x, row) > 25 && At(x, row) <= 230;
        }
        EXPECT_GE(inside, 1) << row;
        EXPECT_LE(between, 3) << row;  // at most two pixels an edge, mostly one
    }
}

TEST_F(InterfacePictures, ClipsFadesAndRootsActTogether) {
    SceneObject& window = Add(canvas, "Window", 100, 100, 100, 100).Host();
    window.Add<ClipBox>();
    window.Add<FadeGroup>().alpha = 0.5f;
    Add(window, "Wide", 0, 0, 500, 50).Host().Add<Image>();
    SceneObject& top = Add(window, "Nested", 0, 60, 500, 20).Host();
    top.Add<Canvas>();
    top.Add<Image>();
    Take();
    EXPECT_NEAR(At(150, 120), 128, 2);
    EXPECT_EQ(At(250, 120), 0);         // cut
    EXPECT_NEAR(At(250, 170), 128, 2);  // a canvas of its own is not
}

TEST_F(InterfacePictures, ACanvasStandsInTheWorld) {
    SceneObject& board = World::Create("Board");
    board.SetPosition({0, 0, 10});
    // 400 by 100 units become 4 by 1 in the world.
    board.SetLocalScale(Vector3{0.01f});
    board.Add<Canvas>().inWorld = true;
    board.Add<Element>().sizeDelta = {400, 100};
    board.Add<Image>();
    Take();
    EXPECT_GT(At(500, 300), 200);
    EXPECT_EQ(At(500, 200), 0);
    board.Get<Canvas>()->SetEnabled(false);
    Take();
    EXPECT_EQ(At(500, 300), 0);
}
