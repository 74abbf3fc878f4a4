/*
 * Checks patches against independent ways to reach the same result: curves extracted from them,
 * direct evaluation at a parameter, a copy made before a change, or counts worked out by hand. The
 * parameters u and v count segments, so 1.5 is the middle of the second one. valueAt evaluates the
 * surface directly, and lineError holds the stored display lines against it, which shows whether
 * an operation left them out of date. Tests that change steps or points by hand call the update or
 * compute function before they look at the lines. Many tests run over patchKinds, to cover various
 * spline types and borders.
 */
#include <algorithm>
#include <cmath>
#include <gtest/gtest.h>
#include <numeric>
#include <stdlib.h>
#include <vector>

#include "core/geometry/mesh.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/point_flag.h"
#include "core/geometry/surface_mesh.h"
#include "core/system/vector_operators.h"
#include "tests/geometry/sample_mesh.h"
#include "tests/geometry/sample_nurbs.h"
#include "tests/geometry/sample_patch.h"
#include "tests/geometry/sample_spline.h"

// An open B-spline direction has three segments fewer than points, here 6 - 3 = 3 in U and 5 - 3 =
// 2 in V.
static const PatchKind smooth = {VN_SPLINETYPE_BSPLINE, VN_SPLINETYPE_BSPLINE, 6, 5, false, false};

static VN_Vector valueAt(const PatchPtr &patch, float u, float v)
{
    // The point starts at zero, so the result is defined even if the call doesn't write it.
    VN_Vector point{}, normal;
    VN_patchValueAndNormal(patch.get(), u, v, &point, &normal);
    return point;
}

static VN_Vector controlPoint(const PatchPtr &patch, int index)
{
    // The weight w is dropped without dividing by it, so this is the stored position.
    const VN_Hvector &p = patch->points[index];
    return {p.x, p.y, p.z};
}

static int segmentsOf(const PatchPtr &patch, bool inV)
{
    int segments, step;
    // The step is a second result of the call that isn't needed here.
    VN_splineNbSegmentStep(inV ? patch->vType : patch->uType, inV ? patch->vNbPoints : patch->uNbPoints,
                           inV ? patch->vClosed : patch->uClosed, &segments, &step);
    return segments;
}

// The largest distance between the display lines and the surface
static float lineError(const PatchPtr &patch)
{
    float error = 0;
    for (int line = 0; line < patch->nbULines; ++line)
        for (int i = 0; i < patch->uLinePoints; ++i)
            error =
                std::max(error, apart(patch->uLines[line * patch->uLinePoints + i],
                                      valueAt(patch, float(i) / patch->uStep, float(line) / patch->uCurve)));
    for (int line = 0; line < patch->nbVLines; ++line)
        for (int i = 0; i < patch->vLinePoints; ++i)
            error =
                std::max(error, apart(patch->vLines[line * patch->vLinePoints + i],
                                      valueAt(patch, float(line) / patch->vCurve, float(i) / patch->vStep)));
    return error;
}

// ---- Evaluation

TEST(PatchValue, IsThatOfTheCurveThroughIt)
{
    for (const PatchKind &kind : patchKinds) {
        PatchPtr patch = makePatch(kind);
        // Both parameters lie inside the first segment, away from borders, where the tangent could
        // depend on the side it is taken from.
        const float u = 0.4f, v = 0.7f;
        // The curve along U is taken at the fixed v and then evaluated at u, and the other way
        // round for the curve along V.
        SplinePtr alongU(VN_patchExtractSpline(patch.get(), VN_PATCH_ALONG_U, v)),
            alongV(VN_patchExtractSpline(patch.get(), VN_PATCH_ALONG_V, u));
        EXPECT_LT(apart(valueAt(patch, u, v), valueAt(alongU, u)), 1e-4);
        EXPECT_LT(apart(valueAt(patch, u, v), valueAt(alongV, v)), 1e-4);

        VN_Vector point, tangentU, tangentV, curveTangent;
        ASSERT_EQ(VN_patchValueAndTangent(patch.get(), u, v, &point, &tangentU, &tangentV), 1);
        VN_splineTangent(alongU.get(), u, &curveTangent);
        EXPECT_LT(apart(tangentU, curveTangent), 1e-3);
        VN_splineTangent(alongV.get(), v, &curveTangent);
        EXPECT_LT(apart(tangentV, curveTangent), 1e-3);

        VN_Vector value;
        VN_patchValue(patch.get(), u, v, &value);
        EXPECT_LT(apart(value, point), 1e-6);
    }
}

TEST(PatchValue, RunsOnStraightBeyondAnOpenBorderAndRoundAClosedOne)
{
    PatchPtr open = makePatch(smooth); // has 3 by 2 segments
    VN_Vector point, tangentU, tangentV;
    VN_patchValueAndTangent(open.get(), 3, 1, &point, &tangentU, &tangentV);
    // Beyond the border the surface follows its tangent there: half a unit past u = 3 is the
    // border point plus half the tangent.
    EXPECT_LT(apart(valueAt(open, 3.5f, 1), point + 0.5f * tangentU), 1e-4);
    VN_patchValueAndTangent(open.get(), 0, 1, &point, &tangentU, &tangentV);
    EXPECT_LT(apart(valueAt(open, -1, 1), point - tangentU), 1e-4);

    // Four points in a closed direction make four segments, so 5 is the same place as 1, and -1
    // the same as 3.
    PatchPtr closed = makePatch({VN_SPLINETYPE_BSPLINE, VN_SPLINETYPE_BSPLINE, 4, 4, true, false});
    EXPECT_LT(apart(valueAt(closed, 5, 0.5f), valueAt(closed, 1, 0.5f)), 1e-5);
    EXPECT_LT(apart(valueAt(closed, -1, 0.5f), valueAt(closed, 3, 0.5f)), 1e-5);
    // A parameter this large doesn't fit an int, so it can't be brought into range by way of a
    // segment number, yet the result must be finite.
    EXPECT_TRUE(std::isfinite(valueAt(closed, 1e30f, 0.5f).x));
}

TEST(PatchValue, IsMissingWithoutSegments)
{
    // A B-spline segment takes four points, so three in an open direction make no segment, even
    // though the V direction has some.
    PatchPtr patch = makePatch({VN_SPLINETYPE_BSPLINE, VN_SPLINETYPE_LINEAR, 3, 4, false, false});
    VN_Vector point, normal, *samples;
    int nU, nV;
    EXPECT_EQ(VN_patchValueAndNormal(patch.get(), 0, 0, &point, &normal), 0);
    VN_patchSurface(patch.get(), &samples, &nU, &nV);
    EXPECT_EQ(samples, nullptr);
    EXPECT_EQ(VN_patchNbTriangles(patch.get()), 0);

    PatchPtr empty(VN_patchAllocate());
    VN_patchUpdateSurface(empty.get());
    VN_patchValue(empty.get(), 2, 2, &point);
    EXPECT_EQ(point.x, 0);
}

// ---- Samples

TEST(PatchSamples, LieOnTheSurface)
{
    for (const PatchKind &kind : patchKinds) {
        PatchPtr patch = makePatch(kind);
        // In a closed direction the line at the end would coincide with the first, so it is left
        // out: 3 segments with uCurve = 2 give 7 lines if V is open and 6 if it is closed. The
        // points within a line do repeat the start, so that it can be drawn in one go, hence the +
        // 1 in both cases.
        EXPECT_EQ(patch->nbULines, segmentsOf(patch, /*inV=*/true) * patch->uCurve + !kind.vClosed);
        EXPECT_EQ(patch->uLinePoints, segmentsOf(patch, /*inV=*/false) * patch->uStep + 1);
        EXPECT_LT(lineError(patch), 2e-3);

        VN_Vector *samples;
        int nU, nV;
        VN_patchSurface(patch.get(), &samples, &nU, &nV);
        // Unlike a display line, the grid doesn't repeat its start in a closed direction. V runs
        // fastest, so sample (i, j) is at i * nV + j. The caller owns the array and releases it
        // with free.
        EXPECT_EQ(nU, segmentsOf(patch, /*inV=*/false) * patch->uStep + !kind.uClosed);
        for (int i = 0; i < nU; ++i)
            for (int j = 0; j < nV; ++j)
                EXPECT_LT(apart(samples[i * nV + j],
                                valueAt(patch, float(i) / patch->uStep, float(j) / patch->vStep)),
                          2e-3);
        free(samples);
    }
}

TEST(PatchSamples, FollowAMovedPointWithoutTheRest)
{
    for (const PatchKind &kind : patchKinds)
        for (const int mode : {VN_PATCH_CURRENT_POINT, VN_PATCH_TAGGED_POINTS}) {
            PatchPtr patch = makePatch(kind);
            // The point is the very first one or the third of the second row, so both a corner and
            // a place further in are covered.
            const int moved = mode == VN_PATCH_CURRENT_POINT ? 0 : kind.vPoints + 2;
            patch->points[moved].z += 5;
            patch->curPoint = moved;
            patch->pointFlags[moved] = VN_POINT_TAGGED;
            VN_patchComputeSurface(patch.get(), mode);
            // The flag tells that just a part was computed anew. lineError then goes over the
            // whole set of lines, so one that was wrongly passed over would show up.
            EXPECT_EQ(patch->partialUpdate, 1);
            EXPECT_LT(lineError(patch), 2e-3);
        }

    // Moving a corner of a single bezier segment affects two of its four lines.
    PatchPtr patch = makePatch({VN_SPLINETYPE_BEZIER, VN_SPLINETYPE_BEZIER, 4, 4, false, false});
    patch->uCurve = 1;
    // The matrices depend on the numbers of lines and steps, so they are brought up to date before
    // the surface is computed with them.
    VN_patchUpdateMatrix(patch.get());
    VN_patchUpdateSurface(patch.get());
    VN_patchComputeSurface(patch.get(), VN_PATCH_CURRENT_POINT);
    const auto marked = [](const uint16_t *flags, int count) {
        return std::accumulate(flags, flags + count, 0);
    };
    // A flag is 1 where a line point was computed anew, so the sum counts them. The first U line,
    // at v = 0, depends on the corner. The second lies at v = 1, where the corner's bezier weight
    // is 0.
    EXPECT_EQ(marked(patch->uLineFlags, patch->uLinePoints), patch->uLinePoints);
    EXPECT_EQ(marked(patch->uLineFlags + patch->uLinePoints, patch->uLinePoints), 0);
    EXPECT_EQ(marked(patch->vLineFlags + patch->vLinePoints, patch->vLinePoints), 0);
}

TEST(PatchSamples, AreNotWrittenWhereTheirArraysDontFit)
{
    PatchPtr patch = makePatch(smooth);
    // The arrays still have the size for the former step, so computing with 9 steps must not write
    // beyond them. The call has to come back, and no result is expected.
    patch->uStep = 9; // without a call of VN_patchUpdateSurface
    VN_patchComputeSurface(patch.get());

    // The U lines would have 3 * 32767 + 1 = 98302 points each, and there would be 2 * 32767 + 1 =
    // 65535 of them. That is more than six thousand million points, beyond the range of an int, so
    // no array may be made.
    patch->uStep = patch->vStep = patch->uCurve = patch->vCurve = 32767; // as in a damaged file
    VN_patchUpdateMatrix(patch.get());
    VN_patchUpdateSurface(patch.get());
    EXPECT_EQ(patch->uLines, nullptr);
    VN_patchComputesSubdivision(patch.get());
    EXPECT_EQ(patch->subdivPoints, nullptr);

    // Steps are divisors when a parameter is computed, so 0 is raised to 1.
    patch->uStep = patch->vCurve = 0;
    VN_patchUpdateSurface(patch.get());
    EXPECT_EQ(patch->uStep, 1);
}

TEST(Patch, CopiesAreTheirOwn)
{
    PatchPtr patch = makePatch(smooth);
    patch->pointFlags[3] = VN_POINT_TAGGED;
    patch->hiddenLineFlag = 7;
    PatchPtr copy(VN_patchCopy(patch.get()));
    // Just the original is changed. If the two shared their points, the lines of the copy would no
    // longer fit its surface.
    patch->points[0].x = 50;
    EXPECT_LT(lineError(copy), 2e-3);
    EXPECT_EQ(copy->pointFlags[3], VN_POINT_TAGGED);
    EXPECT_EQ(copy->hiddenLineFlag, 7);

    // The display lines are copied, while the grid for rendering is made anew.
    VN_patchComputeSurface(patch.get());
    // The subdivision of the copy is made before the transfer, so that subdivDone = 0 afterwards
    // shows that the new points made it invalid.
    VN_patchComputesSubdivision(copy.get());
    VN_patchTransferPoints(patch.get(), copy.get());
    EXPECT_EQ(copy->points[0].x, 50);
    EXPECT_LT(lineError(copy), 2e-3);
    EXPECT_EQ(copy->subdivDone, 0);

    // Points are multiplied as rows, with the shift in the last row. The new y is 2 * x + 2, so x
    // = 50 becomes 102.
    const float move[4][4] = {{0, 2, 0, 0}, {1, 0, 0, 0}, {0, 0, 1, 0}, {1, 2, 3, 1}};
    VN_patchTransform(copy.get(), move);
    EXPECT_EQ(copy->points[0].y, 102);
    EXPECT_LT(lineError(copy), 2e-3);
}

// ---- Capping

// A tube round z, whose ends may be capped
static VN_Vector tube(int u, int v)
{
    // Eight points make a full turn. The centre moves by 0.05 per row, so the rings aren't exactly
    // above each other and x tells the rows apart.
    const float angle = float(2 * M_PI * v / 8);
    return {std::cos(angle) + 0.05f * u, std::sin(angle), float(u)};
}

TEST(PatchCapping, DrawsABorderTogetherWithASmoothPole)
{
    const VN_SplineType uTypes[] = {VN_SPLINETYPE_LINEAR, VN_SPLINETYPE_BEZIER, VN_SPLINETYPE_BSPLINE,
                                    VN_SPLINETYPE_CARDINAL};
    for (const VN_SplineType type : uTypes)
        for (const int average : {0, 1}) {
            // Seven points suit the four types alike: for bezier they are two segments of four
            // points that share one.
            PatchPtr patch = makePatch({type, VN_SPLINETYPE_BSPLINE, 7, 8, false, true}, tube);
            VN_patchForceCapping(patch.get(), VN_CAP_U_START, average);
            VN_patchForceCapping(patch.get(), VN_CAP_U_END, average);

            const float end = float(segmentsOf(patch, /*inV=*/false));
            for (const float u : {0.0f, end}) {
                const VN_Vector pole = valueAt(patch, u, 0);
                // The border is looked at in the middle of each of the eight V segments, and must
                // be at one place there.
                for (float v = 0.5f; v < 8; ++v)
                    EXPECT_LT(apart(valueAt(patch, u, v), pole), 1e-4) << type;
            }
            // The linear and bezier types are held to a common pole, but not to a smooth one.
            if (type == VN_SPLINETYPE_LINEAR || type == VN_SPLINETYPE_BEZIER)
                continue;

            // All tangents at the pole must lie in one plane.
            VN_Vector point, first, second, other, along;
            VN_patchValueAndTangent(patch.get(), 0, 0, &point, &first, &along);
            VN_patchValueAndTangent(patch.get(), 0, 2, &point, &second, &along);
            VN_patchValueAndTangent(patch.get(), 0, 5, &point, &other, &along);
            // The triple product is the volume spanned by three tangents, and is 0 if they lie in
            // one plane. They are taken 2 and 5 segments of 8 from the first, so they point in
            // clearly different directions.
            EXPECT_NEAR(dot(cross(first, second), other), 0, 1e-3) << type;
        }
}

TEST(PatchCapping, HoldsAtEveryComputationOfAnOpenBorder)
{
    PatchPtr patch = makePatch({VN_SPLINETYPE_BEZIER, VN_SPLINETYPE_BSPLINE, 4, 5, false, true}, tube);
    patch->capUStart = patch->capVStart = 1; // V is closed, so it has no end to cap
    patch->points[1].x = 77;
    VN_patchComputeSurface(patch.get(), VN_PATCH_CURRENT_POINT);
    // The cap moves the whole first row, not just the current point, so the partial update has to
    // give way to a full one.
    EXPECT_EQ(patch->partialUpdate, 0);
    EXPECT_EQ(patch->points[1].x, patch->points[0].x);
    // Points 5 and 10 begin the second and third row. If the start of V were capped too, they
    // would coincide.
    EXPECT_NE(patch->points[5].x, patch->points[10].x);

    // Without a further row, nothing can shape the pole.
    PatchPtr small = makePatch({VN_SPLINETYPE_BSPLINE, VN_SPLINETYPE_BSPLINE, 2, 2, true, true});
    const VN_Vector before = controlPoint(small, 0);
    VN_patchForceCapping(small.get(), VN_CAP_U_START, VN_CAP_AT_FIRST_POINT);
    EXPECT_EQ(controlPoint(small, 0).x, before.x);
}

// ---- Subdivision

TEST(PatchSubdivision, HasThePointsAndNormalsOfTheSurface)
{
    for (const PatchKind &kind : patchKinds) {
        PatchPtr patch = makePatch(kind);
        VN_patchComputesSubdivision(patch.get());
        const int segU = segmentsOf(patch, /*inV=*/false), segV = segmentsOf(patch, /*inV=*/true);
        int index = 0;
        // The points are stored one segment after the other, with V running fastest. With segV =
        // 2, segment 3 starts at u = 1 and v = 1. Neighbouring segments both hold their common
        // border, so the index advances by (uStep + 1) * (vStep + 1) per segment, also where no
        // normal is compared.
        for (int segment = 0; segment < segU * segV; ++segment)
            for (int i = 0; i <= patch->uStep; ++i)
                for (int j = 0; j <= patch->vStep; ++j, ++index) {
                    const float u = segment / segV + float(i) / patch->uStep;
                    const float v = segment % segV + float(j) / patch->vStep;
                    VN_Vector point, normal;
                    VN_patchValueAndNormal(patch.get(), u, v, &point, &normal);
                    EXPECT_LT(apart(patch->subdivPoints[index], point), 2e-3);
                    // Between segments, a surface with creases has two normals.
                    if (i > 0 && j > 0 && length(normal) > 0.9f) {
                        EXPECT_LT(apart(patch->subdivNormals[index], normal), 5e-3);
                    }
                }
    }
}

TEST(PatchSubdivision, GivesAPoleTheNormalOfItsSurroundings)
{
    PatchPtr patch = makePatch({VN_SPLINETYPE_BEZIER, VN_SPLINETYPE_BSPLINE, 4, 8, false, true}, tube);
    patch->capUStart = 1;
    // This call moves the first row to the pole, so it has to come before the subdivision.
    VN_patchComputeSurface(patch.get());
    VN_patchComputesSubdivision(patch.get());
    // The first vStep + 1 normals belong to the pole. The surface doesn't extend along V there, so
    // the cross product of the two tangents is 0 and can't give a normal.
    for (int j = 0; j <= patch->vStep; ++j)
        EXPECT_NEAR(length(patch->subdivNormals[j]), 1, 1e-5);
}

// ---- Reordering

// The parameter of the same place after a direction was reversed. In a closed direction the start also moves, by the
// number of control points between the first one of a segment and the start of the curve in it.
static float fromTheEnd(const PatchPtr &patch, bool inV, float u)
{
    const VN_SplineType type = inV ? patch->vType : patch->uType;
    // In an open direction of 3 segments, 0.3 becomes 2.7. In a closed B-spline of 6 segments, it
    // becomes 6 - 0.3 - 3 = 2.7.
    const int shift = type == VN_SPLINETYPE_LINEAR ? 1 : type == VN_SPLINETYPE_BEZIER ? 0 : 3;
    return float(segmentsOf(patch, inV)) - u - float((inV ? patch->vClosed : patch->uClosed) ? shift : 0);
}

TEST(PatchControls, TurnTheSurfaceRound)
{
    for (const PatchKind &kind : patchKinds)
        for (const int operation : {VN_PATCH_REVERSE_U, VN_PATCH_REVERSE_V, VN_PATCH_SWAP_UV}) {
            PatchPtr patch = makePatch(kind), former = makePatch(kind);
            for (const PatchPtr *each : {&patch, &former}) {
                (operation == VN_PATCH_REVERSE_V ? (*each)->capVEnd : (*each)->capUStart) = 1;
                VN_patchUpdateSurface(each->get());
            }
            const int count = kind.uPoints * kind.vPoints;
            std::vector<int> map(count);
            std::iota(map.begin(), map.end(), 0);
            // The flag of a point is its own index, so afterwards it tells which point has arrived
            // at a place, independently of the map.
            for (int i = 0; i < count; ++i)
                patch->pointFlags[i] = uint16_t(i);
            VN_patchPerformControls(patch.get(), operation, map.data());

            for (int i = 0; i < count; ++i) {
                EXPECT_LT(apart(controlPoint(patch, map[i]), controlPoint(former, i)), 1e-4);
                EXPECT_EQ(patch->pointFlags[map[i]], i);
            }
            EXPECT_LT(lineError(patch), 2e-3);

            const float u = 0.3f, v = 0.6f;
            const VN_Vector then =
                valueAt(former, operation == VN_PATCH_REVERSE_U ? fromTheEnd(former, /*inV=*/false, u) : u,
                        operation == VN_PATCH_REVERSE_V ? fromTheEnd(former, /*inV=*/true, v) : v);
            // After the swap, the former u is the second parameter.
            const VN_Vector now = operation == VN_PATCH_SWAP_UV ? valueAt(patch, v, u) : valueAt(patch, u, v);
            EXPECT_LT(apart(now, then), 1e-3) << operation;
        }
}

// ---- Mesh

TEST(PatchMesh, CoversThePatchOnce)
{
    for (const PatchKind &kind : patchKinds) {
        PatchPtr patch = makePatch(kind);
        MeshPtr mesh(vn_patchMesh(patch.get(), /*textured=*/false));
        ASSERT_TRUE(mesh);
        // A quad counts as two triangles, so this also finds polygons that were left out.
        EXPECT_EQ(mesh->nbPolygons * 2, VN_patchNbTriangles(patch.get()));
        EXPECT_EQ(VN_validMesh(mesh.get(), /*verbose=*/1), 1);
    }

    PatchPtr bezier = makePatch({VN_SPLINETYPE_BEZIER, VN_SPLINETYPE_BEZIER, 4, 4, false, false});
    MeshPtr mesh(vn_patchMesh(bezier.get(), /*textured=*/false));
    // The second row of vertices begins at 4, so the first quad goes from 0 to 1, over to 5 and
    // back to 4. This fixes the side to which the polygons face.
    const int corners[] = {0, 1, 5, 4};
    for (int i = 0; i < 4; ++i)
        EXPECT_EQ(mesh->polygons[0].nodes[i].vertex, corners[i]);

    // The steps are read when the mesh is made, without an update of the surface. The 301 * 301 =
    // 90601 vertices are more than 16 bits can number.
    bezier->uStep = bezier->vStep = 300;
    EXPECT_EQ(MeshPtr(vn_patchMesh(bezier.get(), /*textured=*/false))->nbPolygons, 90000);
    bezier->uStep = bezier->vStep = 30000; // as in a damaged file
    EXPECT_EQ(vn_patchMesh(bezier.get(), /*textured=*/false), nullptr);
}

// A ball whose rows begin and end in a pole. Only the points of a pole become one vertex, at any size
TEST(PatchMesh, OnlyPolesAndSeamsCloseUp)
{
    // No fixed distance for joining points suits these sizes. In the smallest ball, neighbours on
    // the ring next to a pole are about 1e-5 apart and must stay separate. In the largest, the
    // points of the second pole are off by nearly 1e-4, since float(M_PI) isn't exactly pi, and
    // must become one.
    for (const float size : {0.01f, 1.0f, 1000.0f}) {
        const PatchPtr ball =
            makePatch({VN_SPLINETYPE_LINEAR, VN_SPLINETYPE_BSPLINE, 7, 8, false, true}, [=](int u, int v) {
                const float height = float(M_PI) * float(u) / 6, around = float(M_PI) * float(v) / 4;
                return VN_Vector{std::sin(height) * std::cos(around), std::cos(height),
                                 std::sin(height) * std::sin(around)} *
                           size +
                       VN_Vector{1, 1, 1};
            });
        ball->uStep = 10;
        ball->vStep = 40;
        VN_patchUpdateSurface(ball.get());
        MeshPtr mesh(vn_patchMesh(ball.get(), /*textured=*/false));
        ASSERT_TRUE(mesh);
        // Six linear segments with 10 steps make 60 bands, and eight closed ones with 40 steps
        // make 320 columns.
        EXPECT_EQ(mesh->nbPolygons, 60 * 320) << size;
        // Of the 61 rings, 59 have 320 vertices, without a second set at the seam, and the two
        // poles have one each.
        EXPECT_EQ(mesh->nbVertices, 59 * 320 + 2) << size;

        const SurfacePtr srf(VN_patchConvertToNurbsSrf(ball.get()));
        srf->uNoStep = 10;
        srf->vNoStep = 40;
        // The same ball as a NURBS surface has to give the same counts.
        mesh.reset(vn_nurbsSurfaceMesh(srf.get(), /*textured=*/false));
        ASSERT_TRUE(mesh);
        EXPECT_EQ(mesh->nbPolygons, 60 * 320) << size;
        EXPECT_EQ(mesh->nbVertices, 59 * 320 + 2) << size;
    }
}
