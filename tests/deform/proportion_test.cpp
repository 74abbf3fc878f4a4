/*
 * Checks which points follow a motion, at what distance and with what share of it. Most tests
 * change the global vn_proportion, have one record made for each control point of a model, and
 * compare the followers with distances worked out by hand or by brute force. Others write the
 * records themselves and check the positions after a move, scale or rotation. The settings are
 * shared state: they last from one step of a test to the next, and the fixture puts them back
 * before and after each test.
 */
#include <gtest/gtest.h>

#include <random>

#include "core/deform/proportion.h"
#include "core/geometry/curve_pointers.h"
#include "core/geometry/face.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/geometry/point_flag.h"
#include "core/model/control_points.h"
#include "core/system/manipulation.h"
#include "tests/construction/curve_scene.h"
#include "tests/geometry/sample_mesh.h"

class Proportions : public CurveScene
{
  protected:
    void SetUp() override
    {
        CurveScene::SetUp();
        vn_proportion = usual;
    }
    void TearDown() override
    {
        vn_proportion = usual;
        CurveScene::TearDown();
    }

    // The grid has one more point than cells in each direction: 40 by 30 cells give 41 * 31 = 1271
    // vertices. The model takes the mesh over.
    __VN_Model *addGrid(int columns, int rows)
    {
        MeshPtr mesh = makeGrid(columns, rows);
        VN_meshUpdate(mesh.get());
        return add("grid", VN_MODELTYPE_MESH, mesh.release());
    }

    static void tag(__VN_Model *model, std::initializer_list<int> points)
    {
        // i is a copy, which vn_findPointRun may change to the number within the run.
        for (int i : points) {
            vn_PointRun run;
            vn_findPointRun(model->definition, model->type, &i, &run);
            vn_setTagged(run, i, /*tagged=*/true);
        }
    }

    // The points that follow, each with its distance
    static std::map<int, float> followers(__VN_Model *model, VN_Proportion *records)
    {
        std::map<int, float> result;
        for (int i = 0; i < vn_nbControlPoints(model->definition, model->type); ++i)
            if (records[i].flags & VN_PROPORTION_FOLLOWS)
                result[i] = records[i].distance;
        // The records are used up here, so a caller passes them straight from the call that made
        // them and must not touch them afterwards.
        free(records);
        return result;
    }

    // Copied when the fixture is constructed, which is before SetUp and before a test can change
    // the global settings.
    const VN_ProportionSettings usual = vn_proportion;
};

TEST_F(Proportions, TheWeightFollowsTheProfile)
{
    // The last case differs from the first only in its sixth number. Just before the limit, its
    // weight is then 0.5 instead of nearly 0.
    const struct {
        float profile[6];
        std::vector<std::pair<float, float>> weights;
    } cases[] = {
        {{0.333f, 0.666f, 0.666f, 0.333f, 1, 0},
         {{0, 1}, {0.25f, 0.7494f}, {0.5f, 0.4993f}, {0.999f, 0.001f}}},
        {{0.29f, 1, 0.36f, 0, 1, 0}, {{0.1f, 0.957f}, {0.3f, 0.634f}, {0.5f, 0.287f}, {0.9f, 0.009f}}},
        {{0.13f, 0.5f, 0.15f, 0, 1, 0}, {{0.1f, 0.604f}, {0.3f, 0.226f}, {0.7f, 0.026f}}},
        {{0.333f, 0.666f, 0.666f, 0.333f, 1, 0.5f}, {{0.999f, 0.5f}}},
    };
    for (const auto &one : cases)
        for (const float limit : {1.0f, 0.001f, 5000.0f}) {
            // The even numbers of the profile grow with the limit and the odd ones don't. The
            // weight at the same fraction of the limit must therefore be the same for tiny and for
            // huge limits.
            VN_ProportionSettings settings = usual;
            settings.limit = limit;
            for (int i = 0; i < 6; ++i)
                settings.profile[i] = one.profile[i] * (i % 2 ? 1 : limit);
            const vn_ProportionProfile profile(settings);
            for (const auto &[distance, weight] : one.weights)
                EXPECT_NEAR(profile.weight(distance * limit), weight, 2e-3) << distance << " of " << limit;
        }
}

TEST_F(Proportions, PointsWithinTheDistanceFollowTheNearestTaggedOne)
{
    // The fixed seed gives the same points in each run.
    std::mt19937 random(5);
    std::vector<int> some, upperRows; // many points of the rows have equal coordinates
    for (int i = 0; i < 60; ++i)
        some.push_back(int(random() % 1271));
    for (int i = 600; i < 1271; ++i)
        upperRows.push_back(i);
    vn_proportion.limit = 2;
    for (const std::vector<int> &tagged : {some, upperRows}) {
        __VN_Model *grid = addGrid(40, 30);
        const auto *mesh = static_cast<VN_Mesh *>(grid->definition);
        for (const int point : tagged)
            tag(grid, {point});
        const std::map<int, float> distances = followers(grid, vn_proportionOfTagged(grid));
        size_t expected = 0;
        for (int i = 0; i < mesh->nbVertices; ++i) {
            // Brute force over all tagged points gives the expected distance. The start value only
            // has to be above the limit of 2.
            float nearest = 99;
            for (const int point : tagged)
                nearest =
                    std::min(nearest, length(mesh->vertices[i].position - mesh->vertices[point].position));
            if (nearest >= 2) // points at the limit itself don't follow
                continue;
            ++expected;
            ASSERT_TRUE(distances.count(i));
            EXPECT_EQ(distances.at(i), nearest);
        }
        // The loop finds followers that are missing or have a wrong distance. The count finds
        // those that shouldn't follow at all.
        EXPECT_EQ(distances.size(), expected);
    }
}

TEST_F(Proportions, DistancesAreThoseOfTheWorldOrOfTheModel)
{
    __VN_Model *grid = addGrid(2, 1);
    // Neighbours are 1 apart in the model and 2 in the world. With a limit of 1.5, point 0 follows
    // alone in the world. In the model, its two neighbours and the diagonal one at 1.41 follow
    // too.
    grid->gmat[0][0] = grid->gmat[1][1] = grid->gmat[2][2] = 2;
    vn_proportion.limit = 1.5f;
    EXPECT_EQ(followers(grid, vn_proportionOfPoint(grid, 0, {0, 0, 0})).size(), 1u);
    vn_proportion.inWorld = 0;
    EXPECT_EQ(followers(grid, vn_proportionOfPoint(grid, 0, {0, 0, 0})).size(), 4u);

    tag(grid, {1, 2});
    // Point 0 itself drops out as it isn't tagged, and point 2 is too far away at a distance of 2.
    vn_proportion.taggedOnly = 1;
    EXPECT_EQ(followers(grid, vn_proportionOfPoint(grid, 0, {0, 0, 0})), (std::map<int, float>{{1, 1}}));

    // A weight doesn't change the position of a control point.
    __VN_Model *curve = addNurbs({{0, 0, 0}, {1, 0, 0}, {9, 0, 0}, {10, 0, 0}});
    VN_NurbsPoint &heavy = static_cast<__VN_NurbsCrv *>(curve->definition)->points[1];
    // The coordinates are stored multiplied by the weight: x = 2 with weight 2 is still position
    // 1. Taken as it stands, 2 would be beyond the limit of 1.5.
    heavy = {2, 0, 0, 2, 0};
    vn_proportion = usual;
    vn_proportion.limit = 1.5f;
    EXPECT_EQ(followers(curve, vn_proportionOfPoint(curve, 0, {0, 0, 0})),
              (std::map<int, float>{{0, 0}, {1, 1}}));
}

TEST_F(Proportions, OnlyWhatHangsTogetherFollows)
{
    vn_proportion.connected = 1;
    vn_proportion.limit = 2.5f;
    // A horseshoe: its ends are close to each other, but too far apart along the curve.
    const Points horseshoe = {{0, 0, 0}, {2, 0, 0}, {4, 0, 0}, {4, 1, 0}, {4, 2, 0}, {2, 2, 0}, {0, 2, 0}};
    __VN_Model *open = addSpline(VN_SPLINETYPE_LINEAR, horseshoe),
               *closed = addSpline(VN_SPLINETYPE_LINEAR, horseshoe, true);
    // The ends are 2 apart in space, within the limit, but 10 along the curve, so only point 1
    // follows point 0. Closing the curve joins the ends by a side of length 2, and point 6 follows
    // as well.
    EXPECT_EQ(followers(open, vn_proportionOfPoint(open, 0, {0, 0, 0})).size(), 2u);
    EXPECT_EQ(followers(closed, vn_proportionOfPoint(closed, 0, {0, 0, 0})).size(), 3u);

    MeshPtr shells =
        makeMesh({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {1, 0, 1}, {0, 1, 1}}, {{0, 1, 2}, {3, 4, 5}});
    VN_meshUpdate(shells.get());
    __VN_Model *model = add("shells", VN_MODELTYPE_MESH, shells.release());
    // The second triangle lies only 1 above the first but shares no point with it, so just the
    // three points of the first follow.
    tag(model, {1});
    EXPECT_EQ(followers(model, vn_proportionOfTagged(model)).size(), 3u);

    // A hole is a ring of its own.
    VN_Face *face = VN_faceAllocate();
    face->nbHoles = 1;
    face->holes = static_cast<VN_Spline *>(VN_calloc(1, sizeof(VN_Spline)));
    VN_splineInit(face->holes);
    // The contour comes first and has points 0 to 3, the hole 4 to 7. Each loop is moved into a
    // spline that the face holds, and then its empty shell is disposed of.
    for (const float half : {3.0f, 1.0f}) {
        VN_Spline *loop = splineOf(VN_SPLINETYPE_LINEAR,
                                   {{-half, -half, 0}, {half, -half, 0}, {half, half, 0}, {-half, half, 0}},
                                   /*closed=*/true);
        VN_splineTransfer(loop, half > 1 ? &face->contour : face->holes);
        VN_splineDispose(&loop);
    }
    __VN_Model *frame = add("frame", VN_MODELTYPE_FACE, face);
    // Point 5 is a corner of the hole, whose sides are 2 long. Its neighbours 4 and 6 follow,
    // while 7 is 4 away whichever way round.
    EXPECT_EQ(followers(frame, vn_proportionOfPoint(frame, 5, {})),
              (std::map<int, float>{{4, 2}, {5, 0}, {6, 2}}));

    // Followers of a key that mirrors another one move mirrored, whichever way they were found.
    __VN_Model *straight = addSpline(VN_SPLINETYPE_LINEAR, {{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {4, 0, 0}});
    uint16_t &flags = static_cast<VN_Spline *>(straight->definition)->keys[1].flags;
    for (int plane = 0; plane < 3; ++plane) {
        // The tagged key is on the odd side of one plane, and its followers must get the same
        // plane and side. The keys are 1, 0, 1 and 3 away from it, so the last one is beyond the
        // limit of 2.5.
        flags = uint16_t(VN_POINT_TAGGED | VN_POINT_MIRRORS_0 << plane | VN_POINT_MIRRORS_ODD);
        const uint16_t mirrored = VN_PROPORTION_FOLLOWS | VN_PROPORTION_MIRROR_0 << plane | VN_PROPORTION_ODD;
        for (const int connected : {0, 1}) {
            vn_proportion.connected = connected;
            VN_Proportion *records = vn_proportionOfTagged(straight);
            for (int i = 0; i < 4; ++i)
                EXPECT_EQ(records[i].flags, i < 3 ? mirrored : 0) << i << plane << connected;
            free(records);
        }
    }
}

TEST_F(Proportions, RowsAndColumnsRoundAPoint)
{
    VN_Patch *patch = VN_patchAllocate();
    patch->uNbPoints = 5;
    patch->vNbPoints = 4;
    // All points are zero and so lie in one place. The distances can only come from rows and
    // columns.
    patch->points = static_cast<VN_Hvector *>(VN_calloc(20, sizeof(VN_Hvector)));
    patch->pointFlags = static_cast<uint16_t *>(VN_calloc(20, sizeof(uint16_t)));
    __VN_Model *model = add("patch", VN_MODELTYPE_PATCH, patch);
    vn_proportion.byRows = 1;
    vn_proportion.nbU = 2;
    vn_proportion.limit = 4;
    // Points are numbered along v first, so point 1 is (u 0, v 1) and 5 is (u 1, v 1). One of two
    // rows away is half of the limit: 4 / 2 = 2. The second row is at the limit and doesn't
    // follow.
    EXPECT_EQ(followers(model, vn_proportionOfPoint(model, 1, {})), (std::map<int, float>{{1, 0}, {5, 2}}));
    patch->uClosed = 1;
    // In a closed patch, the row before u 0 is u 4, whose point is 4 * 4 + 1 = 17.
    EXPECT_EQ(followers(model, vn_proportionOfPoint(model, 1, {})),
              (std::map<int, float>{{1, 0}, {5, 2}, {17, 2}}));
    vn_proportion.nbV = 2;
    // Three rows, u 4, 0 and 1, by three columns, v 0 to 2.
    EXPECT_EQ(followers(model, vn_proportionOfPoint(model, 1, {})).size(), 9u);
    vn_proportion.elliptic = 1;
    // Point 6 is half of the way in both directions, which gives 4 * sqrt(0.25 + 0.25).
    EXPECT_NEAR(followers(model, vn_proportionOfPoint(model, 1, {})).at(6), 4 * sqrtf(0.5f), 1e-5f);
    // With a reach of 1, the next row is already at the limit, so the tagged points are left alone
    // with themselves.
    vn_proportion.nbU = vn_proportion.nbV = 1;
    tag(model, {1, 10});
    EXPECT_EQ(followers(model, vn_proportionOfTagged(model)), (std::map<int, float>{{1, 0}, {10, 0}}));
}

TEST_F(Proportions, FollowersTakeTheirShareOfAMotion)
{
    // The rotation mode is global, so it is put back at the end for the tests that follow.
    const VN_Manipulation former = VN_glbManip;
    VN_glbManip.rotateMode = VN_MANIP_LCL;
    // The third record has the full weight but lacks the flag. Its point must stay where it is.
    VN_Proportion records[3] = {{0, 1, VN_PROPORTION_FOLLOWS}, {0, 0.5f, VN_PROPORTION_FOLLOWS}, {0, 1, 0}};
    const auto expectMoved = [&](VN_ModelType type, void *geometry, const Points &positions) {
        vn_PointRun run;
        vn_pointRun(geometry, type, 0, &run);
        for (int i = 0; i < 3; ++i)
            EXPECT_LT(length(vn_readPosition(run, i) - positions[size_t(i)]), 1e-5f) << i;
    };

    VN_Spline *spline = splineOf(VN_SPLINETYPE_BEZIER, {{1, 0, 0}, {1, 0, 0}, {1, 0, 0}});
    const VN_Vector handle = spline->keys[0].inHandle;
    // The motion is the difference of the two positions, (0, 0, 2). The weights 1 and 0.5 make it
    // 2 and 1, and the handles go with their key.
    VN_applyProportion(records, VN_MODELTYPE_SPLINE, spline, {1, 1, 1}, {1, 1, 3});
    expectMoved(VN_MODELTYPE_SPLINE, spline, {{1, 0, 2}, {1, 0, 1}, {1, 0, 0}});
    EXPECT_EQ(spline->keys[0].inHandle.z, handle.z + 2);
    VN_splineDispose(&spline);

    __VN_NurbsCrv *curve = nurbsOf({{1, 0, 0}, {1, 0, 0}, {1, 0, 0}}, 3);
    curve->points[0] = {2, 0, 0, 2, 0};
    // The weight is applied to the change of scale: half of the way from 1 to 3 is 2. The first
    // point is at 2 / 2 = 1 and must keep its own weight of 2.
    VN_applyProportionScl(records, VN_MODELTYPE_NURBS_CURVE, curve, {3, 3, 3});
    expectMoved(VN_MODELTYPE_NURBS_CURVE, curve, {{3, 0, 0}, {2, 0, 0}, {1, 0, 0}});
    EXPECT_EQ(curve->points[0].w, 2);
    VN_nurbsCrvDispose(&curve);

    MeshPtr mesh = makeMesh({{1, 0, 0}, {1, 0, 0}, {1, 0, 0}}, {});
    // The angle is shared out, not the path: half of the half turn takes (1, 0, 0) to (0, 1, 0),
    // whereas half of the straight way would end at the origin.
    VN_applyProportionRot(nullptr, records, VN_MODELTYPE_MESH, mesh.get(), {0, 0, float(M_PI)}, VN_identite);
    expectMoved(VN_MODELTYPE_MESH, mesh.get(), {{-1, 0, 0}, {0, 1, 0}, {1, 0, 0}});
    VN_glbManip = former;
}

// The second and the fourth key begin a half cycle each. All keys from there on go one more step across the plane.
TEST_F(Proportions, MirroredKeysMoveTheOtherWay)
{
    // The whole motion is (1, 2, 3). With the first plane, the third key is odd with weight 0.5: y
    // moves by 1 and z by -1.5. Its x takes the whole step of 1 begun at the second key, whatever
    // its weight. The fourth key adds another step, so the last key moves by 2 in x though it
    // doesn't follow.
    const struct {
        uint16_t plane;
        Points moved;
    } cases[] = {
        {VN_PROPORTION_MIRROR_0, {{0, 0.6f, 0.9f}, {1, 2, 3}, {1, 1, -1.5f}, {2, 2, -3}, {2, 0, 0}}},
        {VN_PROPORTION_MIRROR_1, {{0, 0.6f, 0.9f}, {1, 2, 3}, {1, -1, 1.5f}, {2, -2, 3}, {2, 0, 0}}},
        {VN_PROPORTION_MIRROR_2, {{0.3f, 0.6f, 0}, {1, 2, 3}, {-0.5f, 1, 3}, {-1, 2, 6}, {0, 0, 6}}},
    };
    for (const auto &[plane, moved] : cases)
        for (const VN_SplineType type : {VN_SPLINETYPE_LINEAR, VN_SPLINETYPE_BEZIER}) {
            const uint16_t even = VN_PROPORTION_FOLLOWS | plane, odd = even | VN_PROPORTION_ODD;
            VN_Proportion records[] = {{0, 0.3f, even}, {0, 1, even}, {0, 0.5f, odd}, {0, 1, odd}, {0, 1, 0}};
            const vn_SplinePtr spline(
                splineOf(type, {{0, 0, 0}, {4, 1, 0}, {5, 3, 2}, {7, 0, 1}, {9, 9, 9}}));
            // A tagged key and a mirroring key both begin a half cycle, so each kind is tried
            // once.
            spline->keys[1].flags = VN_POINT_TAGGED;
            spline->keys[3].flags = VN_POINT_MIRRORS;
            const Points before = pointsOf(VN_MODELTYPE_SPLINE, spline.get());
            VN_applyProportion(records, VN_MODELTYPE_SPLINE, spline.get(), {1, 1, 1}, {2, 3, 4});
            const Points after = pointsOf(VN_MODELTYPE_SPLINE, spline.get());
            const size_t perKey = after.size() / moved.size(); // with its handles
            // Dividing by perKey gives the key that a point belongs to, so handles are expected to
            // move exactly as their key does.
            for (size_t i = 0; i < after.size(); ++i)
                EXPECT_LT(length(after[i] - before[i] - moved[i / perKey]), 1e-5f) << plane << " " << i;
        }
}

TEST_F(Proportions, AModelWithoutTaggedPointsIsLeftAlone)
{
    __VN_Model *grid = addGrid(2, 2), *other = addGrid(2, 2);
    tag(grid, {4});
    VN_ProporTag *tags = VN_propTagAllocate(2);
    VN_propTagInit(grid, tags, 0);
    VN_propTagInit(other, tags, 1);
    EXPECT_EQ(tags[0].active, 1);
    // The tag keeps a geometry of its own, apart from the one that the model goes on using.
    EXPECT_NE(tags[0].saved, grid->definition);
    EXPECT_EQ(tags[0].proportion[4].weight, 1);
    EXPECT_EQ(tags[1].active, 0);
    EXPECT_FALSE(tags[1].proportion);
    // Both entries are freed, the inactive one too, and the caller's pointer is cleared.
    vn_propTagsFree(&tags, 2);
    EXPECT_FALSE(tags);
}
