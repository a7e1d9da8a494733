/*
 * Tests the geometry behind dents on bare arrays, without a world or a car. Seam groups are built
 * from the authored mesh and then used to weld recomputed normals, normals are blended by how far
 * their vertex moved, and the octree has to agree with a plain scan over the same vertices.
 */
#include <gtest/gtest.h>

#include "damage/ZELK_DentMath.h"
#include "damage/ZELK_Octree.h"
#include "engine/math/Rotation.h"

using namespace engine;

TEST(DentMath, SmoothSeamsShareANormalAndHardEdgesKeepTheirCrease) {
    // Vertices are grouped when both position and authored normal match. Vertex 1 lies elsewhere
    // and 5 has a normal of its own, so neither gets a group.
    const Vector3 verts[]{kUp, kRight, kUp, kUp, kUp, kUp}, authored[]{kUp, kUp, kRight, kUp, kRight, kForward};
    const auto groups = ZELK_DentMath::BuildSeamNormalGroups(verts, authored);
    ASSERT_EQ(groups, (std::vector<std::vector<int>>{{0, 3}, {2, 4}}));

    Vector3 normals[]{kUp, kUp, kRight, kForward, -kRight, kForward};
    ZELK_DentMath::WeldSeams(normals, groups);
    EXPECT_TRUE(NearlyEqual(normals[0], glm::normalize(kUp + kForward)));
    EXPECT_EQ(normals[3], normals[0]);
    EXPECT_EQ(normals[2], kRight);  // these two cancel, and are left alone
}

TEST(DentMath, ANormalTurnsFromAuthoredToRecomputedOverTheRange) {
    for (const float degrees : {3.0f, 30.0f, 90.0f})  // by the series, and beyond it
        for (const float moved : {0.0f, 0.025f, 0.07f, 0.1f, 0.5f}) {
            Vector3 normal[]{TurnAbout(kRight, degrees) * kUp};
            const Vector3 authored[]{kUp}, vertex[]{kRight * moved}, undamaged[1];
            ZELK_DentMath::BlendNormals(normal, authored, vertex, undamaged, 0.1f);
            // The angle grows evenly: 90 degrees at 0.025 of 0.1 gives 22.5. A straight mix of the
            // two vectors would give about 18.4.
            const Vector3 expected = TurnAbout(kRight, degrees * Clamp01(moved / 0.1f)) * kUp;
            EXPECT_LT(glm::distance(normal[0], expected), 2e-5f) << degrees << " " << moved;
        }
}

TEST(Octree, FindsWhatAScanFinds) {
    ZELK_Octree tree(Bounds({}, Vector3(1)));
    // An empty tree answers with the zero vector.
    EXPECT_EQ(tree.FindNearestVertex(kUp), Vector3());

    const auto scattered = [](int i) { return glm::sin(Vector3(12.9f, 78.2f, 37.7f) * static_cast<float>(i)); };
    tree.maxVerticesPerNode = 8;
    // Twenty equal points exceed the limit of 8 in whichever node holds them, so splitting has to
    // end by some other rule.
    std::vector<Vector3> vertices(20, Vector3(0.5f));  // these never part, however deep
    for (int i = 0; i < 500; ++i) vertices.push_back(scattered(i));
    // Lies outside the bounds of the tree and must still be found.
    vertices.emplace_back(0, 5, 0);
    for (const Vector3& vertex : vertices) tree.Insert(vertex);

    // Without a split the comparison below would test no descent through child nodes.
    EXPECT_FALSE(tree.root.IsLeaf());
    for (int i = 1000; i < 1200; ++i) EXPECT_EQ(tree.FindNearestVertex(scattered(i)), ZELK_DentMath::NearestVertex(vertices, scattered(i)));
    EXPECT_EQ(tree.FindNearestVertex({0, 4, 0}), vertices.back());
}
