/*
 * Shifts the numbering of points in splines, patches and NURBS shapes, and compares the points or
 * values afterwards with those from before. Closed shapes must stay where they are while their
 * start moves on. The last test begins with a given numbering and checks which shapes of a model
 * follow it.
 */
#include "core/construction/point_order.h"

#include <gtest/gtest.h>

#include "core/geometry/point_flag.h"
#include "tests/construction/curve_scene.h"
#include "tests/geometry/sample_nurbs.h"
#include "tests/geometry/sample_patch.h"

using PointOrder = CurveScene;

static const Points uneven = {{0, 0, 0}, {1, 0, 0}, {4, 1, 0}, {4, 3, 0}, {2, 7, 0}, {0, 3, 0}};

TEST_F(PointOrder, PhantomKeysStayAtTheEnds)
{
    __VN_Model *model = addSpline(VN_SPLINETYPE_BSPLINE, uneven);
    static_cast<VN_Spline *>(model->definition)->phantom = 1;
    VN_modelShift(model, /*fromCurrent=*/1, /*countU=*/1, /*countV=*/0);
    // The outer keys 0 and 5 take no part, so a shift by 1 goes round among keys 1 to 4 only. The
    // sums of x and y below are 1, 5, 7 and 9 for these keys, which is enough to tell them apart.
    const int expected[] = {2, 3, 4, 1};
    for (size_t i = 0; i < 4; ++i)
        EXPECT_EQ(pointsOf(model)[i + 1].y + pointsOf(model)[i + 1].x,
                  uneven[size_t(expected[i])].y + uneven[size_t(expected[i])].x);
}

// The knots follow the distances between points: the shape stays only if the knots are shifted or reversed, too.
TEST_F(PointOrder, AClosedNurbsCurveKeepsItsShapeAndShiftsDontAddUp)
{
    __VN_NurbsCrv *curve = nurbsOf(uneven, 4, /*closed=*/true);
    curve->uniformity = VN_KNOTS_CHORD_LENGTH;
    VN_knotsCrvReparametrization(curve);
    __VN_Model *model = add("curve", VN_MODELTYPE_NURBS_CURVE, curve);
    const CurvePtr before(VN_nurbsCrvCopy(curve));

    // While this is set, a shift counts from the copy and not from the present state: 2 and then 5
    // give 5, not 7. It is cleared at the end because the copy is local to this test.
    vn_shiftSource = before.get();
    // 6 is once round all points and has to give the same as 0.
    for (const int by : {2, 5, 0, 6}) {
        SCOPED_TRACE(by);
        VN_modelShift(model, /*fromCurrent=*/0, by, /*countV=*/0);
        for (int i = 0; i < 6; ++i)
            expectNear(VN_nurbsCrvValue(curve, curve->dir.knots[i]),
                       VN_nurbsCrvValue(before.get(), before->dir.knots[(i + by) % 6]), 1e-6);
    }
    vn_shiftSource = nullptr;
}

TEST_F(PointOrder, SurfacesTurnInEachDirection)
{
    PatchPtr made =
        makePatch({VN_SPLINETYPE_BEZIER, VN_SPLINETYPE_LINEAR, 6, 4, true, true}, [](int u, int v) {
            return VN_Vector{float(u), float(v), 0};
        });
    // A shift by 1 moves a bezier direction by a segment, which is 3 rows, and a linear one by a
    // point. So row 3, column 1 becomes point 0 and brings its flag along.
    made->pointFlags[3 * 4 + 1] |= VN_POINT_TAGGED;
    VN_Patch *patch = made.release();
    VN_patchComputeSurface(patch); // the lines that views show
    VN_modelShift(add("patch", VN_MODELTYPE_PATCH, patch), /*fromCurrent=*/1, /*countU=*/1, /*countV=*/1);
    EXPECT_EQ(patch->points[0].x, 3);
    EXPECT_EQ(patch->points[0].y, 1);
    EXPECT_TRUE(patch->pointFlags[0] & VN_POINT_TAGGED);
    VN_Vector first;
    VN_patchValue(patch, 0, 0, &first);
    for (const VN_Vector *line : {patch->uLines, patch->vLines})
        EXPECT_LT(length(line[0] - first), 1e-5f);

    VN_NurbsSrf *surface = makeSquare().release();
    const SurfacePtr before(VN_nurbsSrfCopy(surface));
    VN_modelShift(add("surface", VN_MODELTYPE_NURBS_SURFACE, surface), /*fromCurrent=*/1, /*countU=*/1,
                  /*countV=*/0);
    for (int i = 0; i < surface->noPoints; ++i) {
        // The shift goes round within each row: with nU = 4, point 3 takes point 0, and point 4
        // takes point 5.
        const int nU = surface->uDir.noPoints, from = i / nU * nU + (i + 1) % nU;
        EXPECT_EQ(surface->points[i].x, before->points[from].x);
        EXPECT_EQ(surface->points[i].y, before->points[from].y);
    }
}

TEST_F(PointOrder, OtherShapesFollowANewNumbering)
{
    __VN_Model *model = addSpline(VN_SPLINETYPE_LINEAR, {{0, 0, 0}, {1, 0, 0}, {2, 0, 0}});
    VN_Spline *key = splineOf(VN_SPLINETYPE_LINEAR, {{5, 0, 0}, {6, 0, 0}, {7, 0, 0}});
    ASSERT_TRUE(VN_modelAddDefinition(model, VN_MODELTYPE_SPLINE, key));
    // The first array names 1 twice and 2 never, so it must change nothing. In the other, entry i
    // is the new number of point i: the key at x = 7 goes from 2 to 0.
    const int32_t broken[] = {1, 1, 0}, turned[] = {1, 2, 0};
    vn_shapesRenumberPoints(model, broken);
    EXPECT_EQ(key->keys[0].position.x, 5);
    vn_shapesRenumberPoints(model, turned);
    EXPECT_EQ(key->keys[0].position.x, 7);
    EXPECT_EQ(key->keys[1].position.x, 5);
    EXPECT_EQ(static_cast<VN_Spline *>(model->data[0])->keys[0].position.x, 0);
}
