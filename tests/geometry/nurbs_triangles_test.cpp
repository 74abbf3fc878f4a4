/*
 * Checks the triangles made from NURBS surfaces: their number, shape, normals and the fields of
 * their records. A small owner runs the conversion, frees the arrays and works out areas from the
 * triangles themselves. The shapes have known areas, volumes or seams, so that gaps, double
 * covering and reversed sides show up in the numbers. A large mesh is also compared with direct
 * evaluation, and bad input must yield no mesh.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <stdlib.h>

#include "core/geometry/render_triangle.h"
#include "core/geometry/triangles.h"
#include "core/system/vector_operators.h"
#include "tests/geometry/sample_nurbs.h"

namespace
{
// Owns both arrays. The triangles point into vertices, so the two belong together, and a copy
// would free them twice. With steps at 0, the surface's own uNoStep and vNoStep apply.
struct Triangles {
    int nbVertices = 0, nbTriangles = 0;
    VN_RVertex *vertices = nullptr;
    tn *triangles = nullptr;

    explicit Triangles(VN_NurbsSrf *srf, int steps = 0)
    {
        VN_nurbs2Triangle(/*ref=*/nullptr, srf, nullptr, 7, &nbVertices, &vertices, &nbTriangles, &triangles,
                          steps);
    }
    Triangles(const Triangles &) = delete;
    ~Triangles()
    {
        free(vertices);
        free(triangles);
    }

    // Half the cross product of two edges: its length is the area of the triangle, and its
    // direction follows the order of the corners.
    VN_Vector normal(int i) const
    {
        const tn &t = triangles[i];
        return cross(t.vertex[1]->position - t.vertex[0]->position,
                     t.vertex[2]->position - t.vertex[0]->position) *
               0.5f;
    }
    double area() const
    {
        double sum = 0;
        for (int i = 0; i < nbTriangles; ++i)
            sum += length(normal(i));
        return sum;
    }
};
} // namespace

// A sphere as a surface of revolution about the Z axis: nine weighted points round the axis, five from pole to pole
static SurfacePtr makeSphere()
{
    const std::vector<double> quarters = {0, 0, 1, 1, 2, 2, 3, 3, 4, 4}, half = {0, 0, 1, 1, 2, 2};
    SurfacePtr srf = makeSurface({3, 9, 0, quarters}, {3, 5, 0, half});
    const double round[9][2] = {{1, 0}, {1, 1}, {0, 1}, {-1, 1}, {-1, 0}, {-1, -1}, {0, -1}, {1, -1}, {1, 0}};
    const double down[5][2] = {{0, -1}, {1, -1}, {1, 0}, {1, 1}, {0, 1}};
    for (int v = 0; v < 5; ++v)
        for (int u = 0; u < 9; ++u) {
            // A quarter arc needs the weight sqrt(0.5) at its middle point, which has an odd
            // index; a point in the middle both ways gets 0.5. U runs anticlockwise and V upwards,
            // so the cross product of the derivatives points outwards.
            const double w = (u % 2 ? std::sqrt(0.5) : 1) * (v % 2 ? std::sqrt(0.5) : 1);
            srf->points[v * 9 + u] = {w * round[u][0] * down[v][0], w * round[u][1] * down[v][0],
                                      w * down[v][1], w, 0};
        }
    return srf;
}

TEST(NurbsTriangles, ASphereIsCoveredOnceAndLooksOutwards)
{
    SurfacePtr sphere = makeSphere();
    const Triangles all(sphere.get(), 16);
    // Four spans of 16 steps round the axis and two from pole to pole make 64 * 32 cells of two
    // triangles.
    EXPECT_EQ(all.nbTriangles, 2 * 64 * 32);
    EXPECT_NEAR(all.area(), 4 * M_PI, 0.03);

    // The normals must also be right at the poles, where one derivative is 0
    for (int i = 0; i < all.nbVertices; ++i) {
        const VN_RVertex &vertex = all.vertices[i];
        EXPECT_NEAR(length(vertex.position), 1, 1e-5);
        EXPECT_GT(dot(vertex.normal, vertex.position), 0.999) << i;
    }
    double volume = 0;
    // Each triangle forms a tetrahedron with the origin, whose volume is negative if the triangle
    // faces inwards. Reversed triangles therefore lower the sum, which the area wouldn't show.
    for (int i = 0; i < all.nbTriangles; ++i)
        volume += dot(all.normal(i), all.triangles[i].vertex[0]->position) / 3;
    EXPECT_NEAR(volume, 4 * M_PI / 3, 0.02);
}

// The unit of the model must not matter, nor the rounding in files
TEST(NurbsTriangles, ASphereLooksOutwardsAtAnySize)
{
    for (const double size : {1e-4, 1e-2, 1.0, 1e3, 1e5})
        for (const bool lengths : {false, true}) {
            SurfacePtr sphere = makeSphere();
            for (int i = 0; i < sphere->noPoints; ++i) {
                VN_NurbsPoint &point = sphere->points[i];
                // Coordinates are stored multiplied by the weight, so scaling x, y and z alone
                // scales the position, and w must stay.
                point = {float(size * point.x), float(size * point.y), float(size * point.z), float(point.w),
                         0};
            }
            for (VN_NurbsDir *dir : {&sphere->uDir, &sphere->vDir}) {
                // Scaled knots make the spans between 1e-4 and 1e5 long, which changes the size of
                // the derivatives behind each normal.
                for (int i = 0; lengths && i < dir->noKnots; ++i)
                    dir->knots[i] *= size;
                dir->end = dir->knots[dir->noKnots - 1];
            }
            const Triangles all(sphere.get(), 8);
            for (int i = 0; i < all.nbVertices; ++i) {
                const VN_RVertex &vertex = all.vertices[i];
                EXPECT_GT(dot(vertex.normal, vertex.position) / size, 0.999) << size << ", vertex " << i;
                EXPECT_GE(vertex.u, 0);
                EXPECT_LE(vertex.v, 1);
            }
        }
}

TEST(NurbsTriangles, RecordsAreReadyForTheRenderer)
{
    SurfacePtr square = makeSquare();
    square->uNoStep = square->vNoStep = 3;
    const Triangles all(square.get());
    ASSERT_EQ(all.nbVertices, 16);
    ASSERT_EQ(all.nbTriangles, 18);
    EXPECT_EQ(VN_nurbsSrfNoTriangles(square.get()), 18);
    EXPECT_NEAR(all.area(), 1, 1e-6);

    const VN_RVertex &first = all.vertices[0], &last = all.vertices[15];
    EXPECT_EQ(first.u, 1);
    EXPECT_EQ(first.v, 0);
    EXPECT_EQ(last.u, 0);
    EXPECT_EQ(last.v, 1);
    EXPECT_EQ(last.color, 0xB2B2B2u);
    EXPECT_EQ(last.refPosition.x, last.position.x);

    ASSERT_EQ(all.nbTriangles, 18);
    for (int i = 0; i < all.nbTriangles; ++i) {
        EXPECT_EQ(all.triangles[i].elemIndex, 7);
        EXPECT_GT(all.normal(i).z, 0);
    }

    // A count given here replaces the surface's 3 for this call only: 6 * 6 = 36 vertices.
    const Triangles finer(square.get(), 5);
    EXPECT_EQ(finer.nbVertices, 36);
    EXPECT_EQ(square->uNoStep, 3);
}

TEST(NurbsTriangles, ACreaseHasTheNormalsOfBothSides)
{
    // Two planes that meet at x = 1 in a triple knot, with U and V in both orders
    for (const bool swapped : {false, true}) {
        const Layout bent = {4, 7, 0, {0, 0, 0, 1, 1, 1, 2, 2, 2}}, straight = {2, 2, 0, {}};
        SurfacePtr roof = swapped ? makeSurface(straight, bent) : makeSurface(bent, straight);
        for (int i = 0; i < 14; ++i) {
            const int along = swapped ? i / 2 : i % 7, other = swapped ? i % 2 : i / 7;
            const double x = along / 3.0;
            roof->points[i] = {x, double(other), x < 1 ? x : 2 - x, 1, 0};
        }
        const Triangles all(roof.get(), 3);
        // Two spans of 3 steps make 7 places along the roof, and the crease is there twice, once
        // for each side. No triangles join the two copies, so 6 strips remain.
        EXPECT_EQ(all.nbVertices, (7 + 1) * 4);
        EXPECT_EQ(all.nbTriangles, 2 * 6 * 3);
        EXPECT_NEAR(all.area(), 2 * std::sqrt(2), 1e-5);
        for (int i = 0; i < all.nbTriangles; ++i)
            for (const VN_RVertex *vertex : all.triangles[i].vertex) {
                const VN_Vector normal = all.normal(i);
                // The planes meet at a right angle, so a normal averaged over the crease would
                // give about 0.71 here.
                EXPECT_GT(dot(vertex->normal, normal) / length(normal), 0.999);
            }
    }
}

TEST(NurbsTriangles, AClosedSurfaceMeetsItself)
{
    SurfacePtr tube = makeSurface({4, 8, 1, {}}, {2, 2, 0, {}});
    for (int i = 0; i < 16; ++i)
        tube->points[i] = {std::cos(i * M_PI / 4), std::sin(i * M_PI / 4), double(i / 8), 1, 0};
    const Triangles all(tube.get(), 2);
    // Eight spans of 2 steps make 17 places round the tube with three vertices each. The last
    // three start at 16 * 3 = 48 and must lie on the first.
    ASSERT_EQ(all.nbVertices, 17 * 3);
    for (int i = 0; i < 3; ++i)
        EXPECT_LT(length(all.vertices[i].position - all.vertices[48 + i].position), 1e-6);
}

TEST(NurbsTriangles, ManyRowsComeOutAsFewDo)
{
    // Enough points for several threads, which must give the same vertices as one
    SurfacePtr srf = makeSurface({4, 20, 0, {}}, {4, 20, 1, {}}, /*rational=*/true);
    const Triangles all(srf.get(), 10);
    // With 20 points of order 4, the open U has 17 spans and the closed V 20, so 10 steps give 171
    // by 201 vertices. The spans are 1 long, which makes row / 10.0 the parameter.
    ASSERT_EQ(all.nbVertices, 171 * 201);
    for (int row = 0; row < 171; row += 17)
        for (int column = 0; column < 201; column += 20) {
            VN_Dvector normal;
            const VN_Dvector point = VN_nurbsSrfValueAndNormal(srf.get(), row / 10.0, column / 10.0, &normal,
                                                               /*row=*/nullptr, /*rowDerivative=*/nullptr);
            const VN_RVertex &vertex = all.vertices[row * 201 + column];
            expectNear(toDouble(vertex.position), point, 1e-5);
            expectNear(toDouble(vertex.normal), normal, 1e-4);
        }
}

TEST(NurbsTriangles, DamagedSurfacesGiveNone)
{
    // In turn: an order above the two points there are, a point count that isn't 2 * 2, a falling
    // knot, an infinite coordinate and two step counts that are too large. Even 1000000 each way
    // would mean 2 * 10^12 triangles, more than an int can count.
    const std::vector<void (*)(VN_NurbsSrf *)> faults = {
        [](VN_NurbsSrf *srf) { srf->vDir.order = 9; },
        [](VN_NurbsSrf *srf) { srf->noPoints = 3; },
        [](VN_NurbsSrf *srf) { srf->uDir.knots[0] = 5; },
        [](VN_NurbsSrf *srf) { srf->points[2].y = std::numeric_limits<double>::infinity(); },
        [](VN_NurbsSrf *srf) { srf->uNoStep = srf->vNoStep = 2000000000; },
        [](VN_NurbsSrf *srf) { srf->uNoStep = srf->vNoStep = 1000000; },
    };
    for (size_t i = 0; i < faults.size(); ++i) {
        SurfacePtr srf = makeSquare();
        faults[i](srf.get());
        const Triangles none(srf.get());
        EXPECT_EQ(none.nbVertices, 0) << i;
        EXPECT_FALSE(none.vertices || none.triangles) << i;
        EXPECT_EQ(VN_nurbsSrfNoTriangles(srf.get()), 0) << i;
    }
    const Triangles none(/*srf=*/nullptr);
    EXPECT_EQ(none.nbTriangles, 0);
}
