/*
 * Draws small scenes on the real renderer and judges them by the pixels read back. The fixture
 * starts Graphics and makes a camera that draws only on request. Tests place things before it,
 * call Draw and compare the mean colours of rectangles in its target. Others look at draw lists,
 * memory counts, photo files and vertex buffers. Complaints from the log are collected, as a wrong
 * shader shows up there and not as an exception. The screen size is global, so tests that change
 * it set it back.
 */
#include <epoxy/gl.h>
#include <gtest/gtest.h>
#include <png.h>

#include <algorithm>
#include <filesystem>

#include "engine/core/Allocations.h"
#include "engine/core/Application.h"
#include "engine/core/Files.h"
#include "engine/core/Log.h"
#include "engine/core/Screen.h"
#include "engine/core/Time.h"
#include "engine/core/World.h"
#include "engine/math/Rotation.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/Cube.h"
#include "engine/physics/Physics.h"
#include "engine/physics/RigidBody.h"
#include "engine/render/Camera.h"
#include "engine/render/ComputeBuffer.h"
#include "engine/render/ComputeShader.h"
#include "engine/render/Decal.h"
#include "engine/render/DetailLevels.h"
#include "engine/render/DrawList.h"
#include "engine/render/Flare.h"
#include "engine/render/Graphics.h"
#include "engine/render/Light.h"
#include "engine/render/LineVisual.h"
#include "engine/render/MeshVisual.h"
#include "engine/render/ParticleSystem.h"
#include "engine/render/Probe.h"
#include "engine/render/Shader.h"
#include "engine/render/Shelter.h"
#include "engine/render/Texture.h"
#include "engine/render/gl/Renderer.h"

using namespace engine;

namespace {

constexpr Color kBlack{0, 0, 0, 1};

// Unlit, so lamps and sky leave the colour alone and tests may compare a channel with exactly 0.
// Each call makes a shader of its own; things that are to share one must share the material.
std::shared_ptr<Material> Flat(Color color) {
    const auto material = std::make_shared<Material>(std::make_shared<Shader>(
        Shader{.name = "Flat", .lit = false, .properties = {{"_BaseColor", color}}, .surface = "surface.color = _BaseColor.rgb;"}));
    return material;
}

// A camera at the origin that looks forward into a small target, on the software device.
struct Pictures : testing::Test {
    Application app{{.simulatedClock = true, .draw = &Graphics::DrawFrame}};
    Camera* camera = nullptr;
    std::vector<std::string> complaints;
    // The log handler below is added in the name of this object. It captures the fixture and
    // writes into its complaints.
    struct Listener : Object {
    } listener;

    Pictures() {
        Graphics::Start(Graphics::Pictures::OnRequest);
        camera = &NewCamera();
        Log::written.Add(listener, [this](const std::string& text, const std::string&, Log::Kind kind) {
            if (kind != Log::Kind::Info) complaints.push_back(text);
        });
    }

    // OpenGL keeps an error until it is asked for, so one question at the end covers all calls of
    // the test.
    ~Pictures() override { EXPECT_EQ(glGetError(), static_cast<GLenum>(GL_NO_ERROR)); }

    Camera& NewCamera() {
        auto& made = World::Create("Camera").Add<Camera>();
        made.SetEnabled(false);  // draws when told
        made.target = Texture::Target(160, 90);
        made.background = kBlack;
        return made;
    }

    MeshVisual& Show(std::shared_ptr<Mesh> mesh, std::shared_ptr<Material> material, Vector3 place = {0, 0, 5}) {
        SceneObject& object = World::Create("Thing");
        object.SetPosition(place);
        auto& visual = object.Add<MeshVisual>();
        visual.mesh = std::move(mesh);
        visual.materials = {std::move(material)};
        return visual;
    }

    // The mean colour of a part of the picture, in shares of its size from the lower left.
    static Color Mean(const Camera& camera, float left, float bottom, float right, float top) {
        const std::vector<Color> pixels = camera.target->ReadPixels();
        const int width = camera.target->Width(), height = camera.target->Height();
        Color sum{0};
        int count = 0;
        // The bounds are cut to whole pixels and the upper ones are left out, so neighbouring
        // rectangles do not overlap: at a width of 160, Left takes columns 0 to 79 and Right 80 to
        // 159. A rectangle has to cover at least one pixel, since the sum is divided by the count.
        for (int y = static_cast<int>(bottom * height); y < static_cast<int>(top * height); ++y)
            for (int x = static_cast<int>(left * width); x < static_cast<int>(right * width); ++x, ++count) sum += pixels[y * width + x];
        return sum / static_cast<float>(count);
    }
    // Only red is measured, which serves for white and red things but reads 0 for green ones.
    static float Left(const Camera& camera) { return Mean(camera, 0, 0, 0.5f, 1).r; }
    static float Right(const Camera& camera) { return Mean(camera, 0.5f, 0, 1, 1).r; }
};

}

TEST_F(Pictures, ShowTheFrontOfTrianglesWhereTheyStand) {
    const auto triangle = std::make_shared<Mesh>();
    triangle->SetPositions(std::vector<Vector3>{{0.5f, -1, 0}, {0.5f, 1, 0}, {2, -1, 0}});  // seen from here, clockwise
    triangle->SetTriangles(std::vector<std::uint32_t>{0, 1, 2});
    triangle->RecalculateNormals();
    triangle->RecalculateBounds();
    ASSERT_EQ(triangle->Normals()[0], -kForward);
    MeshVisual& visual = Show(triangle, Flat({1, 1, 1, 1}));

    camera->Draw();
    EXPECT_EQ(Left(*camera), 0);
    EXPECT_GT(Right(*camera), 0.02f);

    // A negative scale reverses the order in which the corners appear on screen. Unless the
    // renderer turns its idea of the front around as well, the mirrored triangle would vanish.
    visual.Host().SetLocalScale({-1, 1, 1});  // its mirror image still shows its front
    camera->Draw();
    EXPECT_GT(Left(*camera), 0.02f);
    EXPECT_EQ(Right(*camera), 0);

    visual.Host().SetLocalScale({1, 1, 1});
    // Now the corners run the other way and the camera faces the back, which is not drawn.
    triangle->SetTriangles(std::vector<std::uint32_t>{0, 2, 1});
    camera->Draw();
    EXPECT_EQ(Right(*camera), 0);
    EXPECT_TRUE(complaints.empty());
}

TEST_F(Pictures, StandUprightInSunAndShadow) {
    // Without a background colour the camera shows the sky, which is tested for its blue below.
    camera->background.reset();
    SceneObject& sun = World::Create("Sun");
    sun.SetRotation(FromEuler({50, 90, 0}));  // shines to the right
    auto& light = sun.Add<Light>();
    light.kind = Light::Kind::Sun;
    light.shadows = true;
    const auto grey = std::make_shared<Material>(std::make_shared<Shader>(Shader::Plain()));
    // The top of the slab lies at y = -3. The cube is 2 high around y = -2, so it stands exactly
    // on it.
    Show(Mesh::Cube(), grey, {0, -3.5f, 8}).Host().SetLocalScale({40, 1, 40});
    Show(Mesh::Cube(), grey, {0, -2, 8}).Host().SetLocalScale({1, 2, 1});

    camera->Draw();
    const Color sky = Mean(*camera, 0, 0.9f, 1, 1), ground = Mean(*camera, 0.1f, 0, 0.9f, 0.1f);
    EXPECT_GT(sky.b, sky.r + 0.05f);
    EXPECT_NEAR(ground.b, ground.r, 0.08f);
    // The two patches mirror each other about the middle of the picture, so distance and angle of
    // view are the same and only the shadow to the right of the cube tells them apart.
    const float lit = Mean(*camera, 0.39f, 0.16f, 0.45f, 0.19f).g, shadowed = Mean(*camera, 0.55f, 0.16f, 0.61f, 0.19f).g;
    EXPECT_GT(lit, 1.3f * shadowed);

    light.SetEnabled(false);
    camera->Draw();
    // Without the sun the lit patch has to darken too; otherwise the difference above would not be
    // the sun's doing.
    EXPECT_LT(Mean(*camera, 0.39f, 0.16f, 0.45f, 0.19f).g, 0.8f * lit);
    EXPECT_TRUE(complaints.empty());
}

TEST_F(Pictures, LightFallsThroughHoles) {
    auto& sun = World::Create("Sun").Add<Light>();
    sun.Host().SetRotation(FromEuler({50, 90, 0}));
    sun.kind = Light::Kind::Sun;
    sun.shadows = true;
    Show(Mesh::Cube(), Material::Plain(), {0, -3.5f, 8}).Host().SetLocalScale({40, 1, 40});
    // At _Open = 0 the surface is solid, at 1 its alpha is 0 throughout. The same text has to
    // decide both what the camera sees and what casts a shadow.
    const auto sieve = std::make_shared<Material>(std::make_shared<Shader>(
        Shader{.name = "Sieve", .holes = true, .properties = {{"_Open", Color{0}}}, .surface = "surface.alpha = 1.0 - _Open.x;"}));
    Show(Mesh::Cube(), sieve, {0, -2, 8}).Host().SetLocalScale({1, 2, 1});
    // Draws anew on each call, so a change of the material shows in the next value.
    const auto besideIt = [&] {
        camera->Draw();
        return Mean(*camera, 0.55f, 0.16f, 0.61f, 0.19f).g;
    };
    const float shadowed = besideIt();
    sieve->Set("_Open", Color{1});
    EXPECT_GT(besideIt(), 1.3f * shadowed);
    // The cube itself has to be gone as well: the ground behind it is as bright as the ground
    // beside it.
    EXPECT_NEAR(Mean(*camera, 0.48f, 0.2f, 0.52f, 0.25f).g, besideIt(), 0.05f);  // where the cube stands
    EXPECT_TRUE(complaints.empty());
}

TEST_F(Pictures, HandlersHideThingsFromOneCameraOnly) {
    MeshVisual& cube = Show(Mesh::Cube(), Flat({1, 1, 1, 1}));
    // Static, because the handlers capture nothing. Only then does the plus sign turn them into
    // plain function pointers, which Remove can compare with those that were added.
    static MeshVisual* hidden;
    static Camera *without, *inside;
    hidden = &cube;
    without = camera;
    inside = &NewCamera();
    Camera& after = NewCamera();
    const auto hide = [](Camera& drawing) {
        // The handlers run for each camera that draws, also for the one drawn inside this handler.
        // Without this line that inner picture would call Draw again without end.
        if (&drawing != without) return;
        // Drawn while the cube is still visible and before the outer picture is. The outer one has
        // to go on with its own camera and its own choice of things afterwards.
        inside->Draw();  // a picture within the picture
        hidden->hidden = true;
    };
    const auto restore = [](Camera& drawing) {
        if (&drawing == without) hidden->hidden = false;
    };
    Camera::beforeRender.Add(+hide);
    Camera::afterRender.Add(+restore);
    camera->Draw();
    after.Draw();
    Camera::beforeRender.Remove(+hide);
    Camera::afterRender.Remove(+restore);

    EXPECT_EQ(Right(*camera), 0);
    EXPECT_GT(Right(*inside), 0.01f);
    EXPECT_GT(Right(after), 0.01f);
    EXPECT_FALSE(cube.hidden);
}

TEST_F(Pictures, WhatIsNearerCoversWhatIsSeenThroughIt) {
    const auto glass = std::make_shared<Shader>(Shader{.name = "Glass",
                                                       .blend = Shader::Blend::Fade,
                                                       .lit = false,
                                                       .properties = {{"_BaseColor", kBlack}},
                                                       .surface = "surface.color = _BaseColor.rgb; surface.alpha = 0.8;"});
    const auto pane = [&](Color color, float distance) {
        const auto material = std::make_shared<Material>(glass);
        material->Set("_BaseColor", color);
        Show(Mesh::Cube(), material, {0, 0, distance});
    };
    // The order of creation is neither near to far nor far to near. Only the pane at 3 is red, the
    // others are green.
    for (const float distance : {5.0f, 3.0f, 7.0f}) pane({distance == 3 ? 1.0f : 0.0f, distance == 3 ? 0.0f : 1.0f, 0, 1}, distance);
    camera->Draw();
    const Color seen = Mean(*camera, 0.45f, 0.45f, 0.55f, 0.55f);
    // Blended from far to near, the red pane comes last and keeps 0.8 of its colour, which leaves
    // at most 0.2 for the green ones. In the order of creation the green pane at 7 would come
    // last.
    EXPECT_GT(seen.r, 2 * seen.g);
}

TEST_F(Pictures, OverridesWinForOneVisual) {
    const auto red = Flat({1, 0, 0, 1});
    // Both cubes share one material. The override belongs to this visual, so its red disappears
    // completely while the other cube keeps its own.
    Show(Mesh::Cube(), red, {-1.5f, 0, 5}).overrides.Set("_BaseColor", Color{0, 1, 0, 1});
    Show(Mesh::Cube(), red, {1.5f, 0, 5});
    camera->Draw();
    EXPECT_GT(Mean(*camera, 0, 0, 0.5f, 1).g, 0.02f);
    EXPECT_EQ(Mean(*camera, 0, 0, 0.5f, 1).r, 0);
    EXPECT_GT(Mean(*camera, 0.5f, 0, 1, 1).r, 0.02f);
}

TEST_F(Pictures, ABatchTakesFewDrawsAndLooksAsItsPartsDoWhateverBefallsThem) {
    // More than one batch can hold, and still more after one cube is hidden below, so at least two
    // batches are needed.
    constexpr int kCubes = MergedMesh::kMaxParts + 6;
    auto& sun = World::Create("Sun").Add<Light>();
    sun.Host().SetRotation(FromEuler({30, 70, 0}));
    sun.kind = Light::Kind::Sun;
    sun.shadows = true;
    SceneObject& root = World::Create("Root");
    const auto grey = std::make_shared<Material>(std::make_shared<Shader>(Shader::Plain()));
    std::vector<MeshVisual*> cubes;
    for (int i = 0; i < kCubes; ++i) {
        cubes.push_back(&Show(Mesh::Cube(), grey, 1.5f * Vector3(i % 6 - 3, i / 6 - 2, 6)));
        cubes.back()->Host().SetParent(&root);
        // A different red for each cube, so a part drawn with its neighbour's values would change
        // the picture.
        cubes.back()->overrides.Set("_BaseColor", Color{static_cast<float>(i) / kCubes, 0.5f, 0.2f, 1});
    }
    // Draws the same scene with or without batching and returns all of its pixels.
    const auto picture = [&](bool batched) {
        for (MeshVisual* cube : cubes) cube->batched = batched;
        camera->Draw();
        return camera->target->ReadPixels();
    };
    const auto shrink = [&] {
        // The corners are copied first, because OwnMesh may replace the mesh they are read from.
        // Each call shrinks further: 0.7 of the size, then 0.49.
        std::vector<Vector3> corners(cubes[3]->mesh->Positions().begin(), cubes[3]->mesh->Positions().end());
        for (Vector3& corner : corners) corner *= 0.7f;
        cubes[3]->OwnMesh()->SetPositions(corners);
    };
    // The mishaps add up: what one changes stays changed for those after it. Together they cover
    // new positions, colours, triangle counts, visibility, scale and rotation, and a batch has to
    // notice each of them by itself.
    const std::function<void()> mishaps[]{[] {},
                                          shrink,
                                          shrink,  // now of a mesh that the batch knows
                                          [&] {
                                              // The cube has 24 vertices, four for each of its six
                                              // sides, so each gets a colour.
                                              cubes[3]->OwnMesh()->SetColors(std::vector(24, Color{1, 0, 1, 1}));
                                          },
                                          [&] { cubes[3]->OwnMesh()->SetTriangles(Mesh::Cube()->Triangles().first(12)); },
                                          [&] { cubes[7]->hidden = true; },
                                          [&] {
                                              cubes[8]->Host().SetLocalScale({-1, 0.5f, 1});
                                          },
                                          [&] {
                                              cubes[9]->Host().SetRotation(FromEuler({20, 30, 0}));
                                          }};
    for (const auto& mishap : mishaps) {
        mishap();
        const std::vector<Color> apart = picture(false);
        // Compared pixel for pixel without tolerance: batching may change the cost of a picture
        // but not its look.
        EXPECT_TRUE(picture(true) == apart) << "after mishap " << &mishap - mishaps;
    }

    DrawList list;
    list.Collect(camera->Viewpoint(), Graphics::Qualities().back());
    // Two batches, as the cubes exceed the limit of one. For shadows the mirrored cube needs no
    // draw of its own.
    EXPECT_EQ(list.casters.draws.size(), 2u);
    EXPECT_EQ(list.opaque.draws.size(), 3u);  // the mirrored one turns the other way
    // Asking for the vertex buffer is enough to take the cube out of its batch, which costs one
    // draw more.
    cubes[3]->OwnMesh()->VertexBuffer();
    list.Collect(camera->Viewpoint(), Graphics::Qualities().back());
    EXPECT_EQ(list.opaque.draws.size(), 4u);  // what kernels write is drawn from where they wrote it
    EXPECT_TRUE(complaints.empty());
}

TEST_F(Pictures, LetGoOfABatchThatIsLongOutOfSightHoweverSeldomTheyAreTaken) {
    SceneObject& root = World::Create("Root");
    const auto material = Flat(kBlack);
    for (MeshVisual* cube : {&Show(Mesh::Cube(), material), &Show(Mesh::Cube(), material)}) {
        cube->Host().SetParent(&root);
        cube->batched = true;
    }
    DrawList list;
    // Lets the clock advance by the given time in a single frame, then collects once. The count is
    // taken after the frame, so only what Collect itself allocates or frees is measured; a
    // positive result is memory given back.
    const auto bytesFreedAfter = [&](float seconds) {
        Time::frameLength = seconds;
        app.RunFrame();
        const std::int64_t before = Allocations::InUse();
        list.Collect(camera->Viewpoint(), Graphics::Qualities().back());
        return before - Allocations::InUse();
    };
    // The first call builds the batch that the later ones may release.
    bytesFreedAfter(1);
    root.SetActive(false);
    EXPECT_LE(bytesFreedAfter(1), 0);
    // A single call after a long pause has to be enough. If age were counted in calls instead of
    // seconds, a list that is seldom collected would keep its memory.
    EXPECT_GT(bytesFreedAfter(60), 0);
}

TEST_F(Pictures, ShowDecalsOnlyInTheirBox) {
    Show(Mesh::Cube(), Flat({0, 1, 0, 1})).Host().SetLocalScale({20, 20, 1});  // a wall at 4.5 m
    auto& decal = World::Create("Decal").Add<Decal>();
    decal.Host().SetPosition({1.5f, 0, 4});
    decal.size = {1, 1, 0.4f};  // ends before the wall
    // Red over the whole box, and blue only where uv.x is at least 0.5. The blue half tells left
    // from right. Added to the green wall, the red shows wherever the decal reaches it.
    decal.material = std::make_shared<Material>(std::make_shared<Shader>(
        Shader{.name = "Splash", .blend = Shader::Blend::Add, .lit = false, .surface = "surface.color = vec3(1, 0, step(0.5, uv.x));"}));
    camera->Draw();
    // Exactly green: a box that ends before the wall must not touch a single pixel.
    EXPECT_EQ(Mean(*camera, 0, 0, 1, 1), Color(0, 1, 0, 1));

    // Twice the depth carries the box into the wall.
    decal.Host().SetLocalScale({1, 1, 2});
    camera->Draw();
    EXPECT_EQ(Left(*camera), 0);
    EXPECT_GT(Right(*camera), 0.02f);
    EXPECT_EQ(Mean(*camera, 0.6f, 0.45f, 0.64f, 0.55f).b, 0);  // its picture is not mirrored
    EXPECT_GT(Mean(*camera, 0.7f, 0.45f, 0.73f, 0.55f).b, 0.5f);
    EXPECT_TRUE(complaints.empty());
}

TEST_F(Pictures, LampsLightTheirOwnPlaceAndTheFarVertexOnesGoFirst) {
    Show(Mesh::Cube(), Material::Plain()).Host().SetLocalScale({20, 20, 1});
    // The lamps hang at z = 3.8, which is 0.7 before the front of the wall at 4.5. With a range of
    // 1.5 each lights only a small patch.
    const auto add = [](Light::Detail detail, Vector3 place) {
        auto& lamp = World::Create("Lamp").Add<Light>();
        lamp.Host().SetPosition(place);
        lamp.detail = detail;
        lamp.range = 1.5f;
    };
    add(Light::Detail::Vertex, {1.8f, 0, 3.8f});
    camera->Draw();
    const float lit = Mean(*camera, 0.65f, 0.4f, 0.73f, 0.6f).g, unlit = Mean(*camera, 0.27f, 0.4f, 0.35f, 0.6f).g;
    EXPECT_GT(lit, unlit + 0.2f);

    // As many lamps as the current quality allows, all on the left. With the vertex lamp on the
    // right that makes one too many, and that one has to give way.
    const int most = Graphics::Qualities()[Graphics::QualityIndex()].lights;
    for (int i = 0; i < most; ++i) add(Light::Detail::Auto, {-1.8f, 0, 3.8f});
    camera->Draw();
    // The right patch falls back to the unlit value measured on the other side before the new
    // lamps came.
    EXPECT_NEAR(Mean(*camera, 0.65f, 0.4f, 0.73f, 0.6f).g, unlit, 0.05f);
    EXPECT_GT(Mean(*camera, 0.27f, 0.4f, 0.35f, 0.6f).g, lit);
}

TEST_F(Pictures, AFlatSpotLightsAWideLowBand) {
    Show(Mesh::Cube(), Material::Plain()).Host().SetLocalScale({20, 20, 1});
    camera->Draw();
    const float unlit = Mean(*camera, 0.49f, 0.7f, 0.51f, 0.72f).g;

    auto& spot = World::Create("Spot").Add<Light>();
    spot.kind = Light::Kind::Spot;
    spot.angle = 80;
    spot.flatness = 4;
    camera->Draw();
    // Both patches are equally far from the middle: 0.13 of the width is 20.8 pixels and 0.23 of
    // the height 20.7. A round cone would light both alike, so only the flatness can darken the
    // upper one.
    EXPECT_GT(Mean(*camera, 0.62f, 0.49f, 0.64f, 0.51f).g, unlit + 0.1f);    // 15 degrees aside
    EXPECT_NEAR(Mean(*camera, 0.49f, 0.72f, 0.51f, 0.74f).g, unlit, 0.02f);  // and above
}

TEST_F(Pictures, AWallHidesAFlare) {
    SceneObject& lamp = World::Create("Lamp");
    lamp.SetPosition({0, 0, 20});
    lamp.Add<Light>();
    auto& flare = lamp.Add<Flare>();
    flare.intensity = 1;
    flare.size = 0.5f;
    camera->Draw();
    EXPECT_GT(Mean(*camera, 0.49f, 0.48f, 0.51f, 0.52f).r, 0.2f);

    // Stands between the camera and the lamp. The wall is black and unlit, so any red left in the
    // middle would come from the flare.
    Show(Mesh::Cube(), Flat(kBlack), {0, 0, 18}).Host().SetLocalScale({9, 9, 0.2f});
    camera->Draw();
    EXPECT_LT(Mean(*camera, 0.49f, 0.48f, 0.51f, 0.52f).r, 0.01f);
}

TEST_F(Pictures, DaylightEntersAShelterOnlyAtItsEnds) {
    Show(Mesh::Cube(), Material::Plain()).Host().SetLocalScale({20, 20, 1});
    auto& shelter = World::Create("Shelter").Add<Shelter>();
    shelter.Host().SetPosition({5, 0, 5});
    shelter.Host().SetRotation(TurnAbout(kUp, 90));  // it begins in the middle of the picture, and leads to the right
    // Its length of 10 lies along x after the turn and reaches from 0 to 10 around the centre at
    // 5.
    shelter.size = {4, 2, 10};
    shelter.depth = 0.5f;
    camera->Draw();
    const auto grey = [&](float x, float y) { return Mean(*camera, x, y, x + 0.01f, y + 0.02f).g; };
    const float outside = grey(0.3f, 0.5f);
    // Three places on the same wall: just inside the open end it is nearly as bright as outside,
    // deep inside almost dark, and above the roof untouched.
    EXPECT_GT(grey(0.51f, 0.5f), 0.7f * outside);
    EXPECT_LT(grey(0.9f, 0.5f), 0.1f * outside);
    EXPECT_GT(grey(0.9f, 0.9f), 0.9f * outside);
}

TEST_F(Pictures, FarThingsShowTheirSimplerVisual) {
    MeshVisual &fine = Show(Mesh::Cube(), Flat({1, 0, 0, 1})), &coarse = Show(Mesh::Cube(), Flat({0, 1, 0, 1}));
    auto& levels = World::Create("Levels").Add<DetailLevels>();
    // The heights are shares of the picture. The cube is tall enough for the fine visual at a
    // distance of 4, for the coarse one at 15, and for neither at 90.
    levels.levels = {{.height = 0.2f, .visuals = {&fine}}, {.height = 0.05f, .visuals = {&coarse}}};
    struct Case {
        float distance;
        int forced;
        bool red, green;
    };
    for (const auto& [distance, forced, red, green] :
         {Case{4, -1, true, false}, {15, -1, false, true}, {90, -1, false, false}, {15, 0, true, false}}) {
        fine.Host().SetPosition({0, 0, distance});
        coarse.Host().SetPosition({0, 0, distance});
        levels.forced = forced;
        camera->Draw();
        const Color mean = Mean(*camera, 0, 0, 1, 1);
        EXPECT_EQ(mean.r > 0, red) << distance;
        EXPECT_EQ(mean.g > 0, green) << distance;
    }
}

TEST_F(Pictures, MirrorsShowWhatTheProbeSawWithAndWithoutAWindow) {
    const auto mirror = std::make_shared<Material>(std::make_shared<Shader>(Shader::Plain()));
    mirror->Set("_Metal", 1);
    mirror->Set("_Roughness", 0.05f);
    MeshVisual& panel = Show(Mesh::Cube(), mirror, {0, 0, 4});
    panel.Host().SetRotation(TurnAbout(kUp, 45));  // its front left side mirrors what stands on the left, the right one the right
    // The probe stands in the middle of the panel. Its mask leaves out layer 3, so it looks past
    // the panel to the walls.
    panel.Host().layer = 3;
    // Both walls stand far to the sides, so red and green in the middle of the picture can only
    // come from the mirror.
    Show(Mesh::Cube(), Flat({1, 0, 0, 1}), {-12, 0, 4}).Host().SetLocalScale({1, 20, 20});
    Show(Mesh::Cube(), Flat({0, 1, 0, 1}), {12, 0, 4}).Host().SetLocalScale({1, 20, 20});

    // On request a capture is complete after one frame; with pictures always on it is spread over
    // six. The loop below checks that it is not reported early.
    for (const auto& [pictures, frames] : {std::pair{Graphics::Pictures::OnRequest, 1}, {Graphics::Pictures::Always, 6}}) {
        Graphics::Start(pictures);
        camera->target = Texture::Target(160, 90);
        auto& probe = World::Create("Probe").Add<Probe>();
        probe.Host().SetPosition({0, 0, 4});
        probe.layers = ~(1u << 3);
        probe.resolution = 32;
        const int capture = probe.Capture();
        for (int frame = 0; frame < frames; ++frame) {
            EXPECT_FALSE(probe.Done(capture));
            app.RunFrame();
        }
        EXPECT_TRUE(probe.Done(capture));

        for (const bool deviceWasLost : {false, true}) {
            // Starting Graphics again takes the place of a lost device. The probe is not captured
            // a second time, so what it saw has to outlast the device.
            if (deviceWasLost) Graphics::Start(pictures);
            camera->Draw();
            const Color left = Mean(*camera, 0.42f, 0.45f, 0.46f, 0.55f), right = Mean(*camera, 0.54f, 0.45f, 0.58f, 0.55f);
            EXPECT_GT(left.r, 0.5f);
            EXPECT_LT(left.g, 0.2f);
            EXPECT_GT(right.g, 0.5f);
            EXPECT_LT(right.r, 0.2f);
        }
        // The next round makes its own probe, and this one must not take part in it.
        World::DestroyNow(&probe.Host());
    }
    EXPECT_TRUE(complaints.empty());
}

TEST_F(Pictures, LeaveOutAShaderThatDoesNotCompileAndNameItsLine) {
    // The fault is in the second line of the surface text. The complaint has to count from the
    // start of that text and not from the start of the whole program built around it.
    Show(Mesh::Cube(),
         std::make_shared<Material>(std::make_shared<Shader>(Shader{.name = "Broken", .surface = "surface.alpha = 1.0;\nnonsense = 2.0;"})),
         {-1.5f, 0, 5});
    Show(Mesh::Cube(), Flat({1, 1, 1, 1}), {1.5f, 0, 5});
    camera->Draw();
    // The second picture must neither repeat the complaint nor stop drawing the intact cube.
    camera->Draw();
    ASSERT_EQ(complaints.size(), 1u);  // told once
    EXPECT_NE(complaints[0].find("Shader \"Broken\", line 2: "), std::string::npos) << complaints[0];
    EXPECT_EQ(Left(*camera), 0);
    EXPECT_GT(Right(*camera), 0.02f);
}

TEST_F(Pictures, NameTheFileInWhichAShaderHasItsFault) {
    Shader shader = Shader::Plain();
    shader.surface += "\n#line 1 \"content/Rust.glsl\"\n// Rust\n\nnonsense = 2.0;";
    Show(Mesh::Cube(), std::make_shared<Material>(std::make_shared<Shader>(shader)), {0, 0, 5});
    camera->Draw();
    ASSERT_EQ(complaints.size(), 1u);
    EXPECT_NE(complaints[0].find("content/Rust.glsl:3: "), std::string::npos) << complaints[0];
}

TEST_F(Pictures, PhotosHoldTheInterfaceAtTwiceTheSizeWhileTimeStands) {
    Screen::width = 160, Screen::height = 90;
    Files::SetDataFolder(std::filesystem::temp_directory_path() / "zelk-photo-test");
    // Without a target the camera draws to the screen, and being enabled it takes part in
    // RunFrame.
    camera->target = nullptr;
    camera->background = Color{0, 0, 1, 1};
    camera->SetEnabled(true);
    // A standing clock must not hold back the photos, which are taken while the frame is drawn.
    Time::scale = 0;
    const OverlayVertex corners[] = {{{0, 0}}, {{80, 0}}, {{80, 45}}, {{0, 45}}};
    const std::uint16_t indices[] = {0, 1, 2, 0, 2, 3};
    // The piece is 45 high, but its clip box ends at 20. In the photo of twice the size that is
    // row 40.
    const OverlayPiece piece{.indexCount = 6, .clip = {0, 0, 160, 20}};
    Graphics::Overlay(corners, indices, {&piece, 1});
    // Two photos of different size from the same frame; neither may disturb the other.
    Graphics::Capture("a.png", 2);
    Graphics::Capture("b.png", 1);
    app.RunFrame();
    // The files are read only after this call, which completes the captures that are still under
    // way.
    Graphics::FinishCaptures();
    Time::scale = 1;
    Screen::width = 1920, Screen::height = 1080;

    png_image image{.version = PNG_IMAGE_VERSION};
    ASSERT_TRUE(png_image_begin_read_from_file(&image, (Files::DataFolder() / "a.png").c_str()));
    EXPECT_EQ(image.width, 320u);
    EXPECT_EQ(image.height, 180u);
    image.format = PNG_FORMAT_RGB;
    std::vector<png_byte> pixels(PNG_IMAGE_SIZE(image));
    ASSERT_TRUE(png_image_finish_read(&image, nullptr, pixels.data(), 0, nullptr));
    // Three bytes per pixel, rows from the top. The background is blue, so its red is 0 and any
    // red belongs to the piece.
    const auto red = [&](int x, int y) { return static_cast<int>(pixels[3 * (320 * y + x)]); };
    EXPECT_EQ(red(10, 10), 255);  // the white piece, in the upper left
    EXPECT_EQ(red(10, 60), 0);    // below its clip box
    // Inside the clip box, but right of the piece, which ends at column 160.
    EXPECT_EQ(red(300, 10), 0);
    EXPECT_TRUE(std::filesystem::exists(Files::DataFolder() / "b.png"));
    EXPECT_TRUE(complaints.empty());
    std::filesystem::remove_all(Files::DataFolder());
}

TEST_F(Pictures, EachPieceOfTheInterfaceKeepsItsImageInASharedDraw) {
    constexpr int kPieces = 11;  // more than one draw has images
    Screen::width = kPieces, Screen::height = 1;
    std::vector<std::shared_ptr<Texture>> images;
    std::vector<OverlayVertex> corners;
    std::vector<std::uint16_t> indices;
    std::vector<OverlayPiece> pieces;
    for (int i = 0; i < kPieces; ++i) {
        // Piece i has an image whose red byte is exactly i. On a screen one pixel high it covers
        // column i, so the pixel read back names the image that was used.
        images.push_back(Texture::FromPixels(1, 1, std::vector{Color{static_cast<float>(i) / 255, 0, 0, 1}}));
        pieces.push_back({.firstIndex = 6 * i, .indexCount = 6, .clip = {0, 0, kPieces, 1}, .texture = images.back().get()});
        for (const Vector2& corner : {Vector2(0, 0), {1, 0}, {1, 1}, {0, 1}}) corners.push_back({corner + Vector2(i, 0)});
        // Four corners per piece, so piece 2 uses corners 8 to 11. The indices count through the
        // shared list and do not start again for each piece.
        for (const int corner : {0, 1, 2, 0, 2, 3}) indices.push_back(static_cast<std::uint16_t>(4 * i + corner));
    }
    Graphics::Overlay(corners, indices, pieces);
    EXPECT_EQ(Graphics::OverlayCost().draws, 2);

    Renderer& renderer = *Renderer::Current();
    renderer.BeginPhoto(kPieces, 1);
    renderer.DrawOverlay(corners, indices, pieces);
    const std::vector<std::uint32_t> pixels = renderer.EndPhoto();
    Screen::width = 1920, Screen::height = 1080;
    // Red is in the lowest byte of a pixel.
    for (std::uint32_t i = 0; i < kPieces; ++i) EXPECT_EQ(pixels[i] & 0xFF, i);
}

TEST(PicturesAndPhysics, PhotosChangeNothingInTheWorld) {
    // Plays the same fall with or without photos and returns where the cube ends up. Application
    // and world are built anew each time, so the two runs share no objects.
    const auto roll = [](Graphics::Pictures pictures) {
        Graphics::Start(pictures);
        Application app{{.simulatedClock = true,
                         .beginStep = &Physics::BeginStep,
                         .simulate = &Physics::Simulate,
                         .showFrame = &Physics::ShowFrame,
                         .draw = &Graphics::DrawFrame}};
        Screen::width = 32, Screen::height = 18;
        Files::SetDataFolder(std::filesystem::temp_directory_path() / "zelk-roll-test");
        World::Create("Camera").Add<Camera>();
        SceneObject& ground = MakeCube(World::Create("Ground"));
        ground.SetLocalScale({50, 1, 50});
        // The slope keeps the cube moving, so a small disturbance would grow into a different end
        // position.
        ground.SetRotation(FromEuler({12, 0, 5}));
        SceneObject& cube = MakeCube(World::Create("Cube"));
        cube.SetPosition({0, 4, 0});
        auto& body = cube.Add<RigidBody>();
        for (int frame = 0; frame < 180; ++frame) {
            // Photos at frames 0, 60 and 120.
            if (pictures != Graphics::Pictures::Never && frame % 60 == 0) Graphics::Capture("photo.png", 1);
            app.RunFrame();
        }
        Graphics::FinishCaptures();
        std::filesystem::remove_all(Files::DataFolder());
        Screen::width = 1920, Screen::height = 1080;
        return std::pair(body.Position(), body.Rotation());
    };
    // Equal to the last bit: any tolerance would hide a photo that moves something or uses up
    // simulated time.
    EXPECT_EQ(roll(Graphics::Pictures::Never), roll(Graphics::Pictures::OnRequest));
}

TEST_F(Pictures, WarmFramesAllocateNothing) {
    camera->SetEnabled(true);
    MeshVisual& cube = Show(Mesh::Cube(), std::make_shared<Material>(std::make_shared<Shader>(Shader::Plain())));
    auto& lamp = World::Create("Lamp").Add<Light>();
    auto& line = World::Create("Line").Add<LineVisual>();
    line.points = {{-1, 0, 4}, {1, 0, 4}};
    line.materials = {Flat({1, 1, 1, 1})};
    auto& sparks = World::Create("Sparks").Add<ParticleSystem>();
    sparks.material = line.materials[0];
    sparks.Play();

    std::vector<Vector3> corners(cube.OwnMesh()->Positions().begin(), cube.OwnMesh()->Positions().end());
    // Changes the mesh, an override, the lamp and the line in each frame, so the paths that send
    // fresh data to the device are measured and not only those for things at rest.
    const auto frame = [&] {
        // Over all 230 frames this grows the cube by about a quarter, so it stays in view.
        for (Vector3& corner : corners) corner *= 1.001f;
        cube.OwnMesh()->SetPositions(corners);
        cube.overrides.Set("_BaseColor", Color{corners[0], 1});
        lamp.Host().SetPosition(corners[0]);
        line.points[0] = corners[0];
        app.RunFrame();
    };
    // Time for buffers and lists to reach their final size and for the number of living particles
    // to settle. Measured earlier, their growth would be counted.
    for (int i = 0; i < 130; ++i) frame();
    // Counts this thread only, so what others allocate in the meantime does not matter.
    const std::int64_t before = Allocations::ThisThread();
    for (int i = 0; i < 100; ++i) frame();
    EXPECT_EQ(Allocations::ThisThread() - before, 0);
}

TEST_F(Pictures, KernelsRewriteMeshesInPlaceInTheOrderOfTheCalls) {
    ASSERT_TRUE(Graphics::HasCompute());
    // Ten floats per vertex with the position first, so word 10 * v + 1 is the height of vertex v.
    // One group runs 128 times, more than the cube has vertices, and _Count keeps the rest from
    // writing.
    const std::string shared = R"(
        layout(local_size_x = 128) in;
        layout(std430, binding = 3) buffer _Vertices { float words[]; };
        uniform float _Height;
        uniform int _Count;
    )";
    ComputeShader shader(std::vector<ComputeShader::Kernel>{{"Lift", shared + R"(
        void main() { if (int(gl_GlobalInvocationID.x) < _Count) words[gl_GlobalInvocationID.x * 10u + 1u] += _Height; }
    )"},
                                                            {"Double", shared + R"(
        void main() { if (int(gl_GlobalInvocationID.x) < _Count) words[gl_GlobalInvocationID.x * 10u + 1u] *= 2.0; }
    )"}});
    EXPECT_THROW(shader.FindKernel("Sink"), std::invalid_argument);

    Mesh cubes[]{*Mesh::Cube(), *Mesh::Cube()};
    const int lift = shader.FindKernel("Lift"), twice = shader.FindKernel("Double"), count = static_cast<int>(cubes[0].Positions().size());
    shader.Set("_Count", count);
    const auto run = [&](int kernel, Mesh& cube, float height) {
        shader.Bind(kernel, "_Vertices", cube.VertexBuffer());
        // Neither kernel has a buffer of this name. Binding it has to pass without a complaint,
        // which the last line of the test checks.
        shader.Bind(kernel, "_Unused", cube.VertexBuffer());
        shader.Set("_Height", height);
        shader.Dispatch(kernel, 1);
    };
    for (int i = 0; i < 2; ++i) {
        run(lift, cubes[i], 2.0f + static_cast<float>(i));
        // Double does not read _Height. Setting it to 0 here shows that the lift before it has
        // kept its own value, even if the device works later than the call.
        run(twice, cubes[i], 0);
        run(lift, cubes[i], 1);
    }
    for (int i = 0; i < 2; ++i) {
        std::vector<float> words(10 * count);
        cubes[i].VertexBuffer().Read(std::as_writable_bytes(std::span(words)));
        // The kernels changed only the buffer, so Positions still holds the old heights to reckon
        // from. For a corner at 0.5 in the second cube: (0.5 + 3) * 2 + 1 = 8. Doubling last would
        // give 9.
        for (int vertex = 0; vertex < count; ++vertex)
            EXPECT_EQ(words[10 * vertex + 1], (cubes[i].Positions()[vertex].y + 2 + static_cast<float>(i)) * 2 + 1);
    }
    EXPECT_TRUE(complaints.empty());
}

TEST_F(Pictures, ShadersAreCompiledBeforeTheyAreSeen) {
    // Held here but given to no visual, so no picture could cause it to be compiled.
    const std::shared_ptr<Material> unseen = Flat({1, 1, 1, 1});
    app.RunFrame();
    EXPECT_FALSE((*unseen->shader->programs)[0]);  // without a window, only what a picture needs
    // With pictures always on, the next frame prepares the shader too, long before something that
    // uses it comes into view.
    Graphics::Start(Graphics::Pictures::Always);
    app.RunFrame();
    EXPECT_TRUE((*unseen->shader->programs)[0]);
}
