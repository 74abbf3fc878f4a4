/*
 * Tests the conversion of patches and faces to triangles. The results are collected in a Triangles
 * object, whose sum of area vectors shows whether a shape is covered once and faces one way. Other
 * checks count shared vertices, match triangle edges exactly to find gaps, and compare rest
 * positions with a reference shape. The face test cuts a hole out of a square.
 */
#include <array>
#include <cmath>
#include <gtest/gtest.h>
#include <map>
#include <stdlib.h>

#include "core/geometry/face.h"
#include "core/geometry/triangles.h"
#include "core/system/vector_operators.h"
#include "tests/geometry/made_triangles.h"
#include "tests/geometry/sample_mesh.h"
#include "tests/geometry/sample_patch.h"
#include "tests/geometry/sample_spline.h"

// A step of 0 leaves the patch's own uStep and vStep in force; another value replaces them for
// this call. ref may be null when no rest position is wanted.
static void convert(VN_Patch *ref, VN_Patch *patch, int step, Triangles &out)
{
    vn_patch2triangle(ref, patch, 0, nullptr, 5, &out.nbVertices, &out.vertices, &out.nbTriangles,
                      &out.triangles, step);
}

TEST(PatchTriangles, ShareBordersOnlyWhereTheSurfaceIsSmooth)
{
    // With 3 steps a segment has 4 * 4 vertices and 3 * 3 * 2 triangles; with 5 it has 36 and 50.
    // Two smooth B-spline segments share a border, 7 * 4 = 28, while two Bezier segments keep
    // their own, 2 * 16 = 32. Three B-spline points make no segment.
    const struct {
        PatchKind kind;
        int step, vertices, triangles;
    } cases[] = {{{VN_SPLINETYPE_BSPLINE, VN_SPLINETYPE_BSPLINE, 4, 4, false, false}, 0, 16, 18},
                 {{VN_SPLINETYPE_BSPLINE, VN_SPLINETYPE_BSPLINE, 4, 4, false, false}, 5, 36, 50},
                 {{VN_SPLINETYPE_BSPLINE, VN_SPLINETYPE_BSPLINE, 5, 4, false, false}, 0, 28, 36},
                 {{VN_SPLINETYPE_BEZIER, VN_SPLINETYPE_BEZIER, 7, 4, false, false}, 0, 32, 36},
                 {{VN_SPLINETYPE_BSPLINE, VN_SPLINETYPE_BSPLINE, 3, 4, false, false}, 0, 0, 0}};
    for (const auto &c : cases) {
        PatchPtr patch = makePatch(c.kind);
        patch->uStep = patch->vStep = 3;
        Triangles out;
        convert(patch.get(), patch.get(), c.step, out);
        EXPECT_EQ(out.nbVertices, c.vertices);
        EXPECT_EQ(out.nbTriangles, c.triangles);
        // The step of 5 in the second case must not stay behind in the patch.
        EXPECT_EQ(patch->uStep, 3);
    }
}

TEST(PatchTriangles, CoverTheSurfaceOnce)
{
    // Flat sheets. Their corners lie on the outer control points, or near the next ones for b-splines
    const struct {
        // The linear sheet spans 2 * 2 by 3 * 3. In the other, the Bezier side spans 6 * 2 = 12,
        // and the B-spline side runs only from point 1 to point 3, which is 2 * 3 = 6.
        PatchKind kind;
        float area;
    } sheets[] = {{{VN_SPLINETYPE_LINEAR, VN_SPLINETYPE_LINEAR, 3, 4, false, false}, 4 * 9},
                  {{VN_SPLINETYPE_BEZIER, VN_SPLINETYPE_BSPLINE, 7, 5, false, false}, 12 * 6}};
    for (const auto &sheet : sheets) {
        PatchPtr patch = makePatch(sheet.kind, [](int u, int v) { return VN_Vector{2.0f * u, 3.0f * v, 0}; });
        Triangles out;
        convert(/*ref=*/nullptr, patch.get(), /*step=*/0, out);
        // The vectors add up to the full area only if all triangles face the same way; a doubled
        // triangle would make the sum too large, a flipped one too small.
        EXPECT_NEAR(length(out.sumOfAreas()), sheet.area, 1e-3);
        EXPECT_TRUE(out.looksAlongNormals());
        EXPECT_EQ(out.vertices[out.nbVertices - 1].u, 1);
    }

    // A torus is closed, so its area vectors add up to 0.
    PatchPtr torus =
        makePatch({VN_SPLINETYPE_BSPLINE, VN_SPLINETYPE_CARDINAL, 8, 6, true, true}, [](int u, int v) {
            // Divides by the number of points and not by one less, since the closed patch itself
            // leads from point 7 back to point 0.
            const float a = float(2 * M_PI * u / 8), b = float(2 * M_PI * v / 6), r = 5 + std::cos(b);
            return VN_Vector{r * std::cos(a), r * std::sin(a), std::sin(b)};
        });
    Triangles out;
    convert(/*ref=*/nullptr, torus.get(), 4, out);
    EXPECT_LT(length(out.sumOfAreas()), 1e-3);
    EXPECT_TRUE(out.looksAlongNormals());
}

// Even a very narrow gap would be visible as a bright pixel somewhere.
TEST(PatchTriangles, MeetExactlyWhereSegmentsMeet)
{
    for (const VN_SplineType type : {VN_SPLINETYPE_BEZIER, VN_SPLINETYPE_BSPLINE, VN_SPLINETYPE_CARDINAL}) {
        // The shift by 100 leaves fewer float digits for the fraction, so a border computed in two
        // different ways would differ in its last bits. The 12 and 9 points are multiples of
        // three, as a closed Bezier direction needs.
        PatchPtr torus = makePatch({type, type, 12, 9, true, true}, [](int u, int v) {
            const float a = float(2 * M_PI * u / 12), b = float(2 * M_PI * v / 9), r = 5 + std::cos(b);
            return VN_Vector{100 + r * std::cos(a), r * std::sin(a), std::sin(b)};
        });
        Triangles out;
        convert(/*ref=*/nullptr, torus.get(), 50, out);

        std::map<std::array<float, 6>, int> open; // edges that no neighbour uses in the other direction
        for (const tn *t = out.triangles; t < out.triangles + out.nbTriangles; ++t)
            for (int k = 0; k < 3; ++k) {
                const VN_Vector a = t->vertex[k]->position, b = t->vertex[(k + 1) % 3]->position;
                // Neighbours that face the same way run along their common edge in opposite
                // directions, so a to b is cancelled by b to a. The key holds the bare
                // coordinates, so the slightest difference leaves both edges open.
                const auto back = open.find({b.x, b.y, b.z, a.x, a.y, a.z});
                if (back == open.end())
                    ++open[{a.x, a.y, a.z, b.x, b.y, b.z}];
                else if (--back->second == 0)
                    open.erase(back);
            }
        EXPECT_EQ(open.size(), 0u) << type;
    }
}

TEST(PatchTriangles, TakeTheRestPositionFromTheReference)
{
    const PatchKind kind = {VN_SPLINETYPE_BSPLINE, VN_SPLINETYPE_BEZIER, 5, 7, true, false};
    PatchPtr patch = makePatch(kind), rest = makePatch(kind);
    // The move of 10 along x stands in the last row. Only patch is moved, so its vertices must lie
    // 10 beyond their rest positions.
    const float move[4][4] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {10, 0, 0, 1}};
    VN_patchTransform(patch.get(), move);

    Triangles out;
    convert(rest.get(), patch.get(), /*step=*/0, out);
    for (int i = 0; i < out.nbVertices; ++i)
        EXPECT_LT(apart(out.vertices[i].refPosition + VN_Vector{10, 0, 0}, out.vertices[i].position), 2e-3);

    // A reference shape with another layout is ignored.
    PatchPtr other = makePatch(patchKinds[0]);
    Triangles without;
    convert(other.get(), patch.get(), /*step=*/0, without);
    // Without a usable reference the vertex's own position serves as its rest position.
    EXPECT_EQ(without.vertices[9].refPosition.x, without.vertices[9].position.x);
}

TEST(FaceTriangles, LeaveOutTheHole)
{
    VN_Face *face = VN_faceAllocate();
    const struct {
        float from, to;
    } squares[] = {{0, 9}, {2, 4}};
    // The array is handed over to the face, and the test itself releases only the face.
    face->holes = static_cast<VN_Spline *>(calloc(1, sizeof(VN_Spline)));
    face->nbHoles = 1;
    // Curve -1 is the outline and 0 the first hole, hence squares[curve + 1].
    for (int curve = -1; curve < 1; ++curve) {
        const auto [a, b] = squares[curve + 1];
        VN_splineInit(vn_faceSpline(face, curve));
        // The temporary curve lives until the end of this statement, so the transfer can still
        // read it.
        VN_splineTransfer(
            makeSpline(VN_SPLINETYPE_LINEAR, {{a, a, 3}, {b, a, 3}, {b, b, 3}, {a, b, 3}}, /*closed=*/true)
                .get(),
            vn_faceSpline(face, curve));
    }

    Triangles out;
    VN_convertFace2triangle(face, face, nullptr, 5, &out.nbVertices, &out.vertices, &out.nbTriangles,
                            &out.triangles);
    // Eight corners and one hole give 8 + 2 * 1 - 2 = 8 triangles, and the area is 9 * 9 - 2 * 2 =
    // 77.
    EXPECT_EQ(out.nbTriangles, 8);
    EXPECT_LT(apart(out.sumOfAreas(), {0, 0, 77}), 1e-3);
    EXPECT_TRUE(out.looksAlongNormals());
    // The 5 is the number passed to the conversion, which marks the triangles with it.
    EXPECT_EQ(out.triangles[0].elemIndex, 5);
    VN_faceDispose(&face);
}
