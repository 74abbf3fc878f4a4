#include <gtest/gtest.h>

#include "core/geometry/mesh.h"
#include "core/geometry/primitive.h"
#include "core/system/vector_operators.h"

TEST(Primitive, ACubeLiesBetweenItsCornersAndLooksOutwards)
{
    VN_Mesh *mesh = VN_meshCube({3, 2, 1}, {-1, 0, 0});
    ASSERT_NE(mesh, nullptr);
    EXPECT_EQ(mesh->nbEdges, 12);

    float volume = 0, surface = 0;
    VN_meshComputesVolumeSurface(mesh, &volume, &surface);
    EXPECT_FLOAT_EQ(volume, 8);
    EXPECT_FLOAT_EQ(surface, 28);
    for (int i = 0; i < 6; ++i) {
        const VN_Polygon &side = mesh->polygons[i];
        const VN_Vector fromMiddle = mesh->vertices[side.nodes[0].vertex].position - VN_Vector{1, 1, 0.5f};
        EXPECT_GT(dot(side.normal, fromMiddle), 0) << i;
    }
    VN_meshDispose(&mesh);
}
