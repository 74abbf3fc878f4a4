/*
 * Turns two closed shapes, a metaball surface and a bounding box, into triangles and checks that
 * these close and look outwards. The area vectors of a closed surface add up to zero, and the
 * order of corners has to agree with the normals. The volumes are known, and their sign shows the
 * orientation as well.
 */
#include <gtest/gtest.h>

#include "core/deform/metaball.h"
#include "core/deform/metaball/metaball_triangles.h"
#include "core/deform/metaball_engine.h"
#include "core/matter/render/rendertri.h"
#include "core/model/model.h"
#include "tests/geometry/made_triangles.h"
#include "tests/geometry/sample_mesh.h"
#include "tests/geometry/sample_spline.h"

TEST(MetaballTriangles, TurnTheSurfaceRound)
{
    // A surface in the format of the metaball system: a tetrahedron with its faces inwards
    vcVtxDataStruct vertices[4] = {{{0, 0, 0}, {-1, -1, -1}, {}},
                                   {{3, 0, 0}, {1, 0, 0}, {}},
                                   {{0, 3, 0}, {0, 1, 0}, {}},
                                   {{0, 0, 3}, {0, 0, 1}, {}}};
    // The corners {0, 1, 2} lie in the plane z = 0, and their cross product points along +Z, into
    // the tetrahedron. The conversion therefore has to reverse each face.
    int32_t corners[4][3] = {{0, 1, 2}, {0, 3, 1}, {0, 2, 3}, {1, 3, 2}};
    vcPolyDataStruct polygons[4] = {};
    for (int i = 0; i < 4; ++i)
        polygons[i] = {3, corners[i], {}};
    VN_MetaSystem system = {};
    system.hasNormals = 1;
    system.nbVertices = system.nbPolygons = 4;
    system.vertices = vertices;
    system.polygons = polygons;

    Triangles out;
    VN_convertMeta2Triangles(&system, nullptr, 5, &out.nbVertices, &out.vertices, &out.nbTriangles,
                             &out.triangles, /*fine=*/0);
    ASSERT_EQ(out.nbTriangles, 4);
    EXPECT_LT(length(out.sumOfAreas()), 1e-5);
    EXPECT_TRUE(out.looksAlongNormals());

    MeshPtr mesh(VN_meta2Mesh(&system));
    float volume, surface;
    VN_meshComputesVolumeSurface(mesh.get(), &volume, &surface);
    // 3 * 3 * 3 / 6 = 4.5. Faces that were left as they are would make it negative.
    EXPECT_NEAR(volume, 4.5f, 1e-4);
    // {0, 1, 2} has become {2, 1, 0}, so the last corner is vertex 0, with its normal.
    EXPECT_EQ(mesh->polygons[0].nodes[2].normal.x, -1);
}

TEST(BoxTriangles, CloseTheBoxAndLookOutwards)
{
    __VN_Model *model = VN_modelAllocate(nullptr);
    model->type = VN_MODELTYPE_MESH;
    model->bmin = {0, 0, 0};
    model->bmax = {1, 2, 3};

    Triangles out;
    VN_bounding2triangle(model);
    // The arrays change hands here, so the model and `out` don't hold the same ones when they are
    // freed.
    std::swap(out.vertices, model->renVrt);
    std::swap(out.triangles, model->renTri);
    EXPECT_EQ(model->nbRenTri, 12);
    out.nbTriangles = model->nbRenTri;
    EXPECT_LT(apart(out.vertices[0].position, {0, 2, 0}), 1e-6);
    EXPECT_LT(length(out.sumOfAreas()), 1e-5);
    EXPECT_TRUE(out.looksAlongNormals());
    float volume = 0;
    // Each triangle makes a tetrahedron with the origin, whose signed volume is a · (b × c) / 6.
    // Over a closed surface that looks outwards these add up to the box: 1 * 2 * 3 = 6.
    for (const tn *t = out.triangles; t < out.triangles + out.nbTriangles; ++t)
        volume += dot(t->vertex[0]->position, cross(t->vertex[1]->position, t->vertex[2]->position)) / 6;
    EXPECT_NEAR(volume, 6, 1e-5);
    VN_modelDispose(&model, VN_WITHOUT_BROTHERS);
}
