/*
 * Checks meshes as plain data and the visuals that place them in the world. A mesh derives
 * normals, tangents, bounds and coarse levels from its positions, texture coordinates and
 * triangles. Visuals share meshes and materials until one asks for its own, and a skin bends its
 * mesh by shapes and bones. The results are read from the objects themselves, without drawing a
 * picture.
 */
#include <gtest/gtest.h>

#include "engine/core/Application.h"
#include "engine/core/World.h"
#include "engine/math/Rotation.h"
#include "engine/render/MeshVisual.h"
#include "engine/render/Shader.h"
#include "engine/render/SkinVisual.h"

using namespace engine;

TEST(Meshes, PointOutwardsAndMeasureThemselves) {
    // A copy, because Mesh::Cube() hands the same mesh to everyone and this one is cut up below.
    Mesh cube = *Mesh::Cube();
    EXPECT_EQ(cube.bounds.Half(), Vector3(0.5f));
    const std::vector<Vector3> normals(cube.Normals().begin(), cube.Normals().end());
    cube.RecalculateNormals();
    for (std::size_t i = 0; i < normals.size(); ++i) {
        EXPECT_TRUE(NearlyEqual(cube.Normals()[i], normals[i])) << i;
        EXPECT_GT(glm::dot(normals[i], cube.Positions()[i]), 0) << i;
    }

    // A corner that does not exist takes its triangle with it, and a vertex without triangles has no direction.
    cube.SetPositions(cube.Positions().first(5));
    cube.RecalculateNormals();
    ASSERT_EQ(cube.Normals().size(), 5u);
    EXPECT_TRUE(NearlyEqual(cube.Normals()[0], kRight));
    // Vertex 4 is left, but its triangles needed corners that are gone. Its sum of normals is zero
    // and has to stay so; dividing by its length would give NaN.
    EXPECT_EQ(cube.Normals()[4], Vector3(0));
}

TEST(Meshes, TangentsFollowTheTexture) {
    Mesh mesh;
    mesh.SetPositions(std::vector<Vector3>{{0, 0, 0}, {0, 1, 0}, {1, 1, 0}, {1, 0, 0}});
    mesh.SetTriangles(std::vector<std::uint32_t>{0, 1, 2, 0, 2, 3});
    mesh.RecalculateNormals();
    mesh.SetUvs(std::vector<Vector2>{{0, 0}, {0, 1}, {1, 1}, {1, 0}});
    mesh.RecalculateTangents();
    const Vector4 straight = mesh.Tangents()[0];
    mesh.SetUvs(std::vector<Vector2>{{1, 0}, {1, 1}, {0, 1}, {0, 0}});
    mesh.RecalculateTangents();
    EXPECT_TRUE(NearlyEqual(Vector3(straight), kRight));
    EXPECT_TRUE(NearlyEqual(Vector3(mesh.Tangents()[0]), -kRight));
    // The fourth component tells on which side the bitangent lies. Turning u around flips the
    // tangent while v and the normal stay, so the sign has to flip to keep the bitangent along v.
    EXPECT_EQ(straight.w, -mesh.Tangents()[0].w);
}

TEST(Meshes, CoarseLevelsKeepTheShapeAndTheBordersOfColours) {
    // A sheet of 1 x 1 m with a ridge across it, red up to x = 0.25.
    constexpr int kCells = 20;
    constexpr float kRidge = 0.1f;  // m
    constexpr Color kRed{1, 0, 0, 1};
    std::vector<Vector3> positions;
    std::vector<Color> colors;
    std::vector<std::uint32_t> corners;
    // Each cell has four vertices of its own, so colours change sharply between cells. Neighbours
    // share places but no vertices, and a coarse level can join cells only by matching positions.
    for (int cell = 0; cell < kCells * kCells; ++cell) {
        const int column = cell % kCells, row = cell / kCells;
        for (const int corner : {0, 1, 2, 0, 2, 3}) corners.push_back(4 * cell + corner);
        // This order makes the triangles face up: the edges (0, 0, 1) and (1, 0, 1) have a cross
        // product with y = +1.
        for (const auto& [x, z] : {std::pair(column, row), {column, row + 1}, {column + 1, row + 1}, {column + 1, row}}) {
            positions.emplace_back(static_cast<float>(x) / kCells, z == kCells / 2 ? kRidge : 0, static_cast<float>(z) / kCells);
            colors.push_back(column < kCells / 4 ? kRed : Color{1});
        }
    }
    Mesh sheet;
    sheet.SetPositions(positions);
    sheet.SetColors(colors);
    sheet.SetTriangles(corners);
    sheet.AddCoarseLevels();
    // No coarse level is exact to a millimetre, so the answer is 0, the full mesh.
    EXPECT_EQ(sheet.CoarsestLevelWithin(0.001f), 0);

    const std::span<const std::uint32_t> coarse = sheet.Triangles(0, sheet.CoarsestLevelWithin(0.1f));
    // The full sheet has 400 cells of 6 indices, 2400 in all; fewer than 600 may remain.
    EXPECT_LT(coarse.size(), corners.size() / 4);
    float area = 0, red = 0, volume = 0;  // seen from above; below the sheet
    for (std::size_t i = 0; i < coarse.size(); i += 3) {
        const Vector3 a = positions[coarse[i]], b = positions[coarse[i + 1]], c = positions[coarse[i + 2]];
        // Half the cross product's y is the area seen from above. A triangle folded over counts as
        // negative, so folds cannot hide in the sum.
        const float share = glm::cross(b - a, c - a).y / 2;
        area += share;
        volume += share * (a.y + b.y + c.y) / 3;
        // Each corner stands for a third of its triangle, so a triangle across the border counts
        // as partly red.
        for (const std::uint32_t corner : coarse.subspan(i, 3)) red += colors[corner] == kRed ? share / 3 : 0;
    }
    EXPECT_NEAR(area, 1, 0.01f);
    EXPECT_NEAR(red, 0.25f, 0.01f);
    // The ridge is a prism two cells wide: 0.1 m wide, 0.1 m high, 1 m long, halved, is 0.005
    // cubic metres, which is kRidge / kCells.
    EXPECT_NEAR(volume, kRidge / kCells, 0.3f * kRidge / kCells);

    // New triangles void the coarse levels made from the old ones.
    sheet.SetTriangles(std::span(corners).first(6));
    EXPECT_EQ(sheet.CoarsestLevelWithin(0.1f), 0);
}

TEST(Visuals, BoundsFollowAtOnceAlsoOnTemplates) {
    Application app{{.simulatedClock = true}};
    for (SceneObject* object : {&World::Create("In the scene"), &World::CreateTemplate("Template")}) {
        auto& visual = object->Add<MeshVisual>();
        visual.mesh = Mesh::Cube();
        object->SetLocalScale({1, 2, 4});
        EXPECT_TRUE(NearlyEqual(visual.WorldBounds().Half(), Vector3(0.5f, 1, 2)));
        object->SetRotation(TurnAbout(kUp, 90));
        // A quarter turn about the vertical swaps the extents along x and z.
        EXPECT_TRUE(NearlyEqual(visual.WorldBounds().Half(), Vector3(2, 1, 0.5f)));
        object->SetPosition({5, 0, 0});
        visual.mesh = nullptr;
        // Without a mesh the bounds shrink to a point where the object stands, not at the origin.
        EXPECT_EQ(visual.WorldBounds().Center(), Vector3(5, 0, 0));
        EXPECT_EQ(visual.WorldBounds().Half(), Vector3(0));
    }
}

TEST(Visuals, OwnMeshesAndMaterialsAreCopiedOncePerObject) {
    Application app{{.simulatedClock = true}};
    const auto paint = std::make_shared<Material>(std::make_shared<Shader>(Shader{.properties = {{"_BaseColor", Color{1, 0, 0, 1}}}}));
    auto& original = World::CreateTemplate("Car").Add<MeshVisual>();
    original.mesh = Mesh::Cube();
    // The empty slot is there for OwnMaterial(1), which has nothing to copy and returns null.
    original.materials = {paint, nullptr};
    MeshVisual &first = World::Instantiate(original), &second = World::Instantiate(original);

    Mesh* mesh = first.OwnMesh();
    Material* material = first.OwnMaterial(0);
    material->Set("_BaseColor", Color{0, 1, 0, 1});
    EXPECT_EQ(first.OwnMesh(), mesh);
    EXPECT_EQ(first.mesh.get(), mesh);
    EXPECT_EQ(first.OwnMaterial(0), material);
    EXPECT_EQ(first.materials[0].get(), material);
    EXPECT_EQ(first.OwnMaterial(1), nullptr);
    for (const MeshVisual* other : {&original, &second}) {
        EXPECT_EQ(other->mesh, Mesh::Cube());
        EXPECT_EQ(other->materials[0], paint);
    }
    EXPECT_EQ(paint->GetColor("_BaseColor"), Color(1, 0, 0, 1));

    // An instance of an object with its own mesh does not inherit the ownership: its first request
    // makes another copy, so changes to one cannot reach the other.
    MeshVisual& copy = World::Instantiate(first);
    EXPECT_EQ(copy.mesh.get(), mesh);  // shared until it asks
    EXPECT_NE(copy.OwnMesh(), mesh);
    EXPECT_NE(copy.OwnMaterial(0), material);

    first.mesh = Mesh::Cube();  // showing another one ends it
    EXPECT_NE(first.OwnMesh(), mesh);
}

TEST(Visuals, ShapesGoOnStraightBeyondTheirFrames) {
    Application app{{.simulatedClock = true}};
    SceneObject& object = World::Create("Body");
    object.SetLocalScale({2, 2, 2});
    object.SetPosition({0, 0, 3});
    auto& skin = object.Add<SkinVisual>();
    skin.mesh = std::make_shared<Mesh>();
    skin.mesh->SetPositions(std::vector<Vector3>{{1, 0, 0}});
    // One frame at weight 100 lifts the vertex by 1. Weight 50 gives 0.5, and beyond the frame the
    // line goes on: 200 gives 2 and -100 gives -1.
    skin.mesh->shapes = {{"Dent", {{100, {{0, 1, 0}}}}}};

    Mesh baked;
    for (const auto& [weight, offset] : {std::pair{50.0f, 0.5f}, {200.0f, 2.0f}, {-100.0f, -1.0f}}) {
        skin.SetShapeWeight(skin.mesh->FindShape("Dent"), weight);
        skin.Bake(baked);
        // Baked positions are in the object's own space, so its scale of 2 does not show here.
        EXPECT_TRUE(NearlyEqual(baked.Positions()[0], Vector3(1, offset, 0))) << weight;
    }

    // A bone that moved takes its vertices along, wherever the object itself stands.
    SceneObject& bone = World::Create("Bone");
    skin.SetShapeWeight(0, 0);
    skin.bones = {&bone};
    skin.mesh->boneWeights = {{.bones = {0}, .weights = {1}}};
    // The pose at binding, with the bone still at the origin: the vertex (1, 0, 0) then stands at
    // (2, 0, 3) in the world. Raising the bone by 7 brings it to (2, 7, 3).
    skin.mesh->bindPoses = {object.LocalToWorld()};
    bone.SetPosition({0, 7, 0});
    skin.Bake(baked);
    EXPECT_TRUE(NearlyEqual(object.PointToWorld(baked.Positions()[0]), Vector3(2, 7, 3)));
}
