/*
 * Tests for surfaces and curves that stay bound to the models they were made from, and for cuts
 * and knot insertion next to them. A typical test builds models in the scene, joins them, moves or
 * reshapes a source, evaluates with at() and then compares positions in the result with positions
 * in the source. The first fixture adds world positions and relation lookup to the curve scene and
 * turns on a global flag for as long as a test runs. The second one fills the scene with several
 * kinds of dependent model, so that deletion, editing, undo and redo go through the same loops.
 * Those loops return the sources to their starting height before going on, because the next step
 * compares with a shape taken there.
 */
#include <gtest/gtest.h>

#include <numeric>

#include "core/anim/fcurve_types.h"
#include "core/construction/boolean_relation.h"
#include "core/construction/curve_extraction.h"
#include "core/construction/extrusion.h"
#include "core/construction/four_sided.h"
#include "core/construction/live_trim.h"
#include "core/construction/revolution.h"
#include "core/construction/skinning.h"
#include "core/construction/solid_parts.h"
#include "core/construction/surface_zip.h"
#include "core/database/reldata.h"
#include "core/deform/point_remap.h"
#include "core/geometry/boolean.h"
#include "core/geometry/digest.h"
#include "core/geometry/extrusion/extrude.h"
#include "core/geometry/mesh/mesh_edit.h"
#include "core/geometry/point_flag.h"
#include "core/geometry/primitive.h"
#include "core/geometry/revolution/revolve.h"
#include "core/geometry/trim/composite.h"
#include "core/geometry/trim/trim.h"
#include "core/model/history.h"
#include "core/system/manipulation.h"
#include "editor/geometry/nurbs_command.h"
#include "tests/construction/curve_scene.h"
#include "tests/geometry/sample_mesh.h"
#include "tests/geometry/sample_nurbs.h"
#include "tests/geometry/sample_patch.h"
#include "tests/one_command.h"

// Surfaces that stay joined to others, and curves that stay on their surface
struct LiveSurfaces : CurveScene {
    // The flag is global, so it is set after the base scene is up and cleared before that scene
    // goes. While it is 1, a newly extracted curve keeps a relation to its surface; with 0 it
    // comes out as a loose copy.
    void SetUp() override
    {
        CurveScene::SetUp();
        VN_glbManip.modellingRelation = 1;
    }
    void TearDown() override
    {
        VN_glbManip.modellingRelation = 0;
        CurveScene::TearDown();
    }

    // release() gives up the smart pointer's ownership, so from here on the geometry is in the
    // hands of the model and must not be freed by the test.
    __VN_Model *addPatch(const PatchKind &kind)
    {
        return add("patch", VN_MODELTYPE_PATCH, makePatch(kind).release());
    }
    __VN_Model *addSurface(const Layout &u, const Layout &v)
    {
        return add("surface", VN_MODELTYPE_NURBS_SURFACE, makeSurface(u, v).release());
    }

    // Points are stored relative to their model. Two models can be compared only after each point
    // went through the matrix of its own model, which is what happens here on a local copy; the
    // stored point stays as it is.
    static VN_Vector inWorld(const __VN_Model *model, int point)
    {
        VN_Vector position = pointsOf(model)[size_t(point)];
        VN_vectorMultiplyMatrix(&position, model->gmat, &position, /*count=*/1);
        return position;
    }

    // Looks among the forward relations of the dependent model, so pass the zipped or extracted
    // one and not its source. vn_relCheck gives an index into the group, negative if there is no
    // such relation; index 0 is a valid hit, hence >= 0.
    bool isTied(__VN_Model *model, int relation)
    {
        return vn_relCheck(&vn_elementOf(model)->forward, VN_RELGR_GEOM, relation) >= 0;
    }
};

// Six rows along U with five points each. Point numbers run along a row first, so number = 5 * row
// + place: 7 is place 2 of row 1, and 29 is the last one.
static constexpr PatchKind sheet = {VN_SPLINETYPE_BSPLINE, VN_SPLINETYPE_BSPLINE, 6, 5, false, false};

// ---- Zips

TEST_F(LiveSurfaces, AZippedBandFollowsItsSupport)
{
    __VN_Model *support = addPatch(sheet), *zipped = addPatch(sheet);
    lift(support, 3);
    lift(zipped, -2);
    // Point 29 (row 5, place 4) lies outside the band joined below. Its position is kept to show
    // that a zip leaves the rest of the surface alone.
    const VN_Vector apart = inWorld(zipped, 29);

    // Rows 1 and 2 of the support along U, points 1 to 3. The other surface is turned: its rows run along V.
    const VN_RelZipData band = {1 * 5 + 2, 3 * 5 + 1, 0, 1, 1, 1, 0, 1};
    ASSERT_TRUE(vn_zipSurfaces(support, zipped, band));
    // Both sides of the seam are walked in step. For row 1 and point -1 this compares support
    // point 2 * 5 + 2 - 1 = 11 with zipped point 2 * 5 + 1 + 1 = 12. Points in the band may differ
    // by rounding, but point 29 must not move at all, so its distance is compared with exactly 0.
    const auto expectZipped = [&] {
        for (int row = 0; row < 2; ++row)
            for (int point = -1; point <= 1; ++point)
                EXPECT_LT(length(inWorld(support, (1 + row) * 5 + 2 + point) -
                                 inWorld(zipped, (3 + point) * 5 + 1 + row)),
                          1e-5f)
                    << row << " " << point;
        EXPECT_EQ(length(inWorld(zipped, 29) - apart), 0);
    };
    expectZipped();

    // One change goes through the matrix of the support and one straight into its points. The next
    // evaluation has to carry both over to the zipped patch, without being told about the second.
    lift(support, 8);
    static_cast<VN_Patch *>(support->definition)->points[7].x += 5;
    at(0);
    expectZipped();
    EXPECT_TRUE(static_cast<VN_Patch *>(zipped->definition)->pointFlags[16] & VN_POINT_ZIPPED);

    // The picked point gets the number 0, and its own one again. The mark goes with it.
    std::vector<int32_t> numbers(30);
    std::iota(numbers.begin(), numbers.end(), 0);
    for (const int picked : {0, 7}) {
        // The table is indexed by the old number and holds the new one. Rotating by 23 makes
        // numbers[7] = (7 + 23) % 30 = 0. The rotation by 14 is added to it, which gives a shift
        // of 37 % 30 = 7, so numbers[0] becomes 7 and the point has its old number back.
        std::ranges::rotate(numbers, numbers.begin() + (picked == 0 ? 23 : 14));
        vn_zipsFollow(support, {numbers.data(), 30});
        EXPECT_TRUE(isTied(zipped, VN_REL_SURFACE_ZIP));
        // On the support, the picked point alone carries the mark, not the whole band. Exactly one
        // of the 30 flags may be set after each renumbering.
        for (int i = 0; i < 30; ++i)
            EXPECT_EQ(i == picked,
                      bool(static_cast<VN_Patch *>(support->definition)->pointFlags[i] & VN_POINT_ZIPPED))
                << i;
    }

    // Deleting a zipped point ends the zip.
    numbers[7] = -1;
    // In the table, -1 stands for a point that is gone. The picked point has number 7 again by
    // now, so this entry hits it, and the mark on the other surface must vanish together with the
    // relation.
    vn_zipsFollow(support, {numbers.data(), 30});
    EXPECT_FALSE(isTied(zipped, VN_REL_SURFACE_ZIP));
    EXPECT_FALSE(static_cast<VN_Patch *>(zipped->definition)->pointFlags[16] & VN_POINT_ZIPPED);
}

// Each end of the bridge must follow its own support, even if its points get other numbers.
TEST_F(LiveSurfaces, ASurfaceIsZippedToTwoOthers)
{
    for (const bool nurbs : {false, true}) {
        SCOPED_TRACE(nurbs);
        const auto newSheet = [&] {
            // A knot list holds two values less than order plus number of points: 4 + 6 - 2 = 8
            // along U and 4 + 5 - 2 = 7 along V. Both kinds of sheet thus have 6 by 5 points.
            return nurbs ? addSurface({4, 6, 0, {0, 1, 2, 3, 4, 5, 6, 7}}, {4, 5, 0, {0, 1, 2, 3, 4, 5, 6}})
                         : addPatch(sheet);
        };
        __VN_Model *bridge = newSheet(), *banks[] = {newSheet(), newSheet(), newSheet()};
        const int across = nurbs ? 6 : 5; // points in memory from one row to the next
        // Patches store V neighbours side by side, NURBS surfaces U neighbours. In either layout,
        // first is the point at u 1, v 1 and last the one at u 4, v 3: 4 * 5 + 3 = 23 for a patch,
        // 4 + 3 * 6 = 22 for a NURBS surface.
        const int first = across + 1, last = 4 * (nurbs ? 1 : 5) + 3 * (nurbs ? 6 : 1);
        // The band goes one point and one row down from the picked place, which makes 2 * 2 = 4
        // points. At first it covers u 0 to 1 and v 0 to 1, at last u 3 to 4 and v 2 to 3, so the
        // two bands on the bridge do not overlap.
        const auto zip = [&](__VN_Model *bank, int point) {
            const int picked = across + 2;
            ASSERT_TRUE(vn_zipSurfaces(bank, bridge, {picked, point, 0, 0, 1, 0, 1, 0}));
        };
        // Counts pairs of points that coincide, comparing every point with every other. It goes by
        // place and not by number, so the count still holds after the points were renumbered.
        const auto touches = [&](__VN_Model *bank) {
            int count = 0;
            for (size_t i = 0; i < pointsOf(bridge).size(); ++i)
                for (size_t k = 0; k < pointsOf(bank).size(); ++k)
                    count += length(inWorld(bridge, int(i)) - inWorld(bank, int(k))) < 1e-4f;
            return count;
        };
        float time = 0;
        // The heights differ from bank to bank and from call to call: the first call lifts to 3.1,
        // 6.2 and 9.3 and evaluates at time 3. A bridge that was not computed again would
        // therefore miss its banks, and an end that follows the wrong bank would be noticed.
        const auto expectTouching = [&](int a, int b, int c) {
            for (int i = 0; i < 3; ++i)
                lift(banks[i], 3.0f * float(i + 1) + 0.1f * ++time);
            at(time);
            EXPECT_EQ(touches(banks[0]), a);
            EXPECT_EQ(touches(banks[1]), b);
            EXPECT_EQ(touches(banks[2]), c);
        };
        zip(banks[0], first);
        zip(banks[1], last);
        expectTouching(4, 4, 0);
        VN_selectGrafnode(list, VN_findGlData(list, bridge, VN_GRAF_MODEL), VN_ONLY_NODE);
        for (__VN_Model *turned : {bridge, banks[0]}) {
            // With an empty history, the single undo below can take back nothing but this
            // inversion. The geometry has to be saved before it is inverted, within the same
            // cluster.
            VN_historyDispose();
            VN_historySetActive(1);
            VN_historyOpenCluster();
            VN_modelSaveHistoryGeometry(VN_findGlData(list, turned, VN_GRAF_MODEL), VN_GEOTARGET_GEOMETRY);
            VN_modelInverse(turned);
            VN_historyCloseCluster();
            expectTouching(4, 4, 0);
            EXPECT_EQ(VN_historyUndoRedo(VN_UNDO), 1);
            expectTouching(4, 4, 0);
            // The loop ends with the inversion redone, so when the bank is turned in the second
            // round, the bridge is still a turned one.
            EXPECT_EQ(VN_historyUndoRedo(VN_REDO), 1);
            expectTouching(4, 4, 0);
        }
        VN_historyDispose();

        // The same point is zipped to another surface.
        const auto *data = static_cast<VN_RelZipData *>(
            vn_elementOf(bridge)
                ->forward.groups[VN_RELGR_GEOM]
                .rels[vn_relCheck(&vn_elementOf(bridge)->forward, VN_RELGR_GEOM, VN_REL_SURFACE_ZIP)]
                ->data);
        ASSERT_TRUE(vn_zipSurfaces(banks[2], bridge, {across + 2, data->zipIndex, 0, 0, 0, 0, 0, 0}));
        at(++time);
        EXPECT_EQ(touches(banks[2]), 1);
        // Four targets are two for each of two zips. The new zip has replaced the one that held
        // this point instead of being added as a third.
        EXPECT_EQ(vn_relationTargets(dict, vn_elementOf(bridge), VN_RELGR_GEOM, VN_REL_SURFACE_ZIP,
                                     chapters::models)
                      .size(),
                  4u)
            << "two of each";
        // The third bank becomes a curve with a single point, to which nothing can be zipped. The
        // scene is evaluated twice, so the remaining zip is also checked after the evaluation that
        // meets the broken one.
        VN_modelDeleteDefinition(banks[2], VN_ALL_DEFINITIONS);
        VN_modelAddDefinition(banks[2], VN_MODELTYPE_SPLINE, splineOf(VN_SPLINETYPE_LINEAR, {{0, 0, 0}}));
        lift(banks[1], 20);
        at(++time);
        at(++time);
        EXPECT_EQ(touches(banks[1]), 4) << "the other zip goes on";
    }
}

// The scene is evaluated from the last surface on, which was made first.
TEST_F(LiveSurfaces, AnAnimatedSurfaceIsZippedWhereItIsNow)
{
    __VN_Model *last = addPatch(sheet), *middle = addPatch(sheet), *first = addPatch(sheet);
    const VN_RelZipData border = {0, 0, 0, 0, 0, 4, 0, 0};
    // The models form a chain: the middle one takes its row 0 from the first, the last one takes
    // it from the middle. The band goes 4 points up from point 0, so it covers the whole row of
    // five, including point 3 that is compared below.
    ASSERT_TRUE(vn_zipSurfaces(first, middle, border));
    ASSERT_TRUE(vn_zipSurfaces(middle, last, border));
    animate(middle, VN_FCV_MODEL_TRANSLATION_Z, {{0, 0}, {2, 10}});
    at(1);
    // Makes sure that the middle model itself has moved. Its border must still lie on the first
    // surface, so the points have to be set in the moved coordinates of their model.
    EXPECT_GT(middle->gmat[3][2], 1);
    for (const __VN_Model *zipped : {middle, last})
        EXPECT_LT(length(inWorld(zipped, 3) - inWorld(first, 3)), 1e-4f);
}

TEST_F(LiveSurfaces, ABandStaysWithinBothSurfaces)
{
    PatchKind ring = sheet;
    ring.uClosed = true;
    ring.uPoints = 8;
    __VN_Model *open = addPatch(sheet), *closed = addPatch(ring);
    VN_RelZipData limits, band = {2 * 5 + 1, 3 * 5 + 2, 0, 0, 0, 0, 0, 0};
    // Point 11 is row 2, place 1 of the open sheet, point 17 is row 3, place 2 of the ring. The
    // six open rows leave 2 down and 3 up, while the ring with its 8 rows has room for that.
    // Within the row the nearer end counts: min(1, 2) = 1 down and min(3, 2) = 2 up.
    ASSERT_TRUE(vn_zipLimits(open, closed, band, &limits));
    EXPECT_EQ((std::vector<int>{limits.rwDown, limits.rwUp, limits.ptDown, limits.ptUp}),
              (std::vector<int>{2, 3, 1, 2}));

    // The numbers of a band are the two picked points, the two directions, then how many points
    // down and up, and how many rows down and up. The limits found above thus allow 2, 3 in the
    // last two places, and a point 3 up is one too many.
    const struct {
        VN_RelZipData band;
        int done;
        const char *why;
    } cases[] = {
        {{11, 17, 0, 0, 0, 0, 2, 3}, 1, "as far as it goes"},
        {{11, 17, 0, 0, 0, 0, 3, 0}, 0, "beyond the support"},
        {{11, 17, 0, 0, 0, 3, 0, 0}, 0, "beyond the row"},
        {{30, 17, 0, 0, 0, 0, 0, 0}, 0, "no such point"},
        {{-1, 17, 0, 0, 0, 0, 0, 0}, 0, "no such point"},
        {{11, 17, 0, 7, 0, 0, 0, 0}, 0, "no such direction"},
        {{11, 17, 0, 0, 0, 0, -1, 0}, 0, "less than nothing"},
    };
    for (const auto &one : cases)
        EXPECT_EQ(vn_zipMove(open, closed, one.band, /*mustFit=*/true), one.done) << one.why;

    // On a closed surface a zip can go all around, but must not overlap itself.
    __VN_Model *other = addPatch(ring);
    // The ring has 8 rows. 4 down, 3 up and the picked one make 8, which just closes it; with 4 up
    // there would be 9, and one row would be joined twice.
    EXPECT_TRUE(vn_zipMove(closed, other, {17, 17, 0, 0, 0, 0, 4, 3}, /*mustFit=*/true));
    EXPECT_FALSE(vn_zipMove(closed, other, {17, 17, 0, 0, 0, 0, 4, 4}, /*mustFit=*/true));
    // A surface cannot be zipped to itself, nor a patch to a NURBS surface.
    EXPECT_FALSE(vn_zipMove(open, open, band, /*mustFit=*/true));
    EXPECT_FALSE(vn_zipMove(open, addSurface({4, 6, 0, {}}, {4, 5, 0, {}}), band, /*mustFit=*/true));
}

// Along the seam, both surfaces must have the same points at the same parameters.
TEST_F(LiveSurfaces, ZippedNurbsShareTheirParameters)
{
    __VN_Model *support =
        addSurface({4, 8, 0, {0, 0, 0, 1, 3, 4, 7, 9, 9, 9}}, {3, 5, 0, {0, 0, 1, 2, 3, 3}});
    __VN_Model *zipped = addSurface({3, 4, 0, {}}, {4, 8, 0, {}});
    lift(support, 4);
    // The support's border at v = 0 is joined with the other one's at u = 0.
    const VN_RelZipData band = {3, 3 * 4, 1, 0, 3, 4, 0, 0};
    // Number 3 is u 3, v 0 in rows of eight, and 12 is u 0, v 3 in rows of four. Direction 1 runs
    // along U and direction 0 along V, so 3 points down and 4 up take in all eight points of both
    // borders.
    ASSERT_TRUE(vn_zipSurfaces(support, zipped, band));
    const auto *below = static_cast<VN_NurbsSrf *>(support->definition);
    auto *above = static_cast<VN_NurbsSrf *>(zipped->definition);
    // Compares the borders at equal fractions of their parameter ranges. Equal control points
    // would not be enough for this: with other knots the two would form different curves, or pass
    // the same places at different parameters.
    const auto expectSeam = [&] {
        for (int i = 0; i <= 20; ++i) {
            const double fraction = i / 20.0;
            const VN_Dvector a =
                VN_nurbsSrfValue(below, below->uDir.start + fraction * (below->uDir.end - below->uDir.start),
                                 below->vDir.start);
            VN_Dvector b =
                VN_nurbsSrfValue(above, above->uDir.start,
                                 above->vDir.start + fraction * (above->vDir.end - above->vDir.start));
            // Both values are in the coordinates of their own surface. The support alone is
            // lifted, so its height is taken off the other one's value before the two are
            // compared.
            b.z -= support->gmat[3][2];
            EXPECT_LT(length(a - b), 1e-4) << i;
        }
    };
    expectSeam();
    lift(support, -1);
    at(0);
    expectSeam();
}

// After zipping, the first evaluation must not change anything.
TEST_F(LiveSurfaces, AZippedNurbsWithoutRepeatedEndKnotsKeepsItsShape)
{
    const std::vector<double> knots = {0, 1, 2, 3, 4, 5, 6, 7};
    __VN_Model *support = addSurface({4, 6, 0, knots}, {4, 6, 0, knots});
    __VN_Model *zipped = addSurface({4, 6, 0, knots}, {4, 6, 0, knots});
    lift(support, 1);
    ASSERT_TRUE(vn_zipSurfaces(support, zipped, {0, 0, 1, 1, 0, 5, 0, 0}));
    const auto *srf = static_cast<VN_NurbsSrf *>(zipped->definition);
    // Samples a grid of 6 by 6: i % 6 / 5.0 runs from 0 to 1 along U, and i / 6 is a whole number
    // that is then divided by 5.0 for V. The lambda copies the pointer, not the surface, so the
    // second call sees what the evaluation has left.
    const auto positions = [=] {
        std::vector<VN_Dvector> result;
        for (int i = 0; i < 36; ++i)
            result.push_back(
                VN_nurbsSrfValue(srf, srf->uDir.start + i % 6 / 5.0 * (srf->uDir.end - srf->uDir.start),
                                 srf->vDir.start + i / 6 / 5.0 * (srf->vDir.end - srf->vDir.start)));
        return result;
    };
    // Taken after the zip, which may move the border to the lifted support. From then on the shape
    // has to stay the same.
    const std::vector<VN_Dvector> before = positions();
    at(0);
    const std::vector<VN_Dvector> after = positions();
    for (size_t i = 0; i < before.size(); ++i)
        EXPECT_LT(length(after[i] - before[i]), 1e-6) << i;
}

// ---- Extracted curves

TEST_F(LiveSurfaces, ACurveStaysOnItsSurface)
{
    __VN_Model *surface = addSurface({4, 6, 0, {}}, {3, 5, 0, {}});
    const auto *srf = static_cast<VN_NurbsSrf *>(surface->definition);
    const double v = (srf->vDir.start + srf->vDir.end) / 3;
    // The first number picks the direction: 1 takes the curve at a fixed v, 0 the one at a fixed
    // u. The third is the parameter where it is taken.
    __VN_Model *curve = vn_modelExtractCurve(surface, {1, VN_EXTRACT_ISO, v, 0, 0, 0}, /*select=*/true);
    ASSERT_TRUE(curve);
    models.push_back(curve);
    const auto expectOnSurface = [&] {
        for (const double fraction : {0.0, 0.3, 1.0}) {
            const VN_Dvector on =
                VN_nurbsSrfValue(srf, srf->uDir.start + fraction * (srf->uDir.end - srf->uDir.start), v);
            // The surface value is in the surface's own coordinates, so its height is added before
            // comparing. The ends and one place between them must fit.
            EXPECT_LT(length(atFactor(curve, fraction) - toFloat(on) - VN_Vector{0, 0, surface->gmat[3][2]}),
                      1e-4f);
        }
    };
    expectOnSurface();
    lift(surface, 5);
    at(0);
    expectOnSurface();

    // Without a change nothing may be computed.
    const void *made = curve->definition;
    at(0);
    // Building the curve again replaces its definition, so the address tells whether anything was
    // computed. It has to stay the same after an idle evaluation and to differ once point 8 of the
    // surface was moved.
    EXPECT_EQ(curve->definition, made);
    VN_nurbsSrfMovePoint(const_cast<VN_NurbsSrf *>(srf), 8, 1, 2, 3, 1);
    at(0);
    EXPECT_NE(curve->definition, made);
    expectOnSurface();

    // Both borders belong to the surface.
    VN_glbManip.modellingRelation = 0;
    for (const double u : {srf->uDir.start, srf->uDir.end}) {
        __VN_Model *loose = vn_modelExtractCurve(surface, {0, VN_EXTRACT_ISO, u, 0, 0, 0}, /*select=*/false);
        ASSERT_TRUE(loose);
        models.push_back(loose);
        // With the flag off, the curve is made once and not tied. It still comes out where the
        // surface is now, which is at height 5.
        EXPECT_FALSE(isTied(loose, VN_REL_EXTRACTED_CURVE));
        const VN_Dvector middle = VN_nurbsSrfValue(srf, u, (srf->vDir.start + srf->vDir.end) / 2);
        EXPECT_LT(length(atFactor(loose, 0.5) - toFloat(middle) - VN_Vector{0, 0, 5}), 1e-4f);
    }
}

TEST_F(LiveSurfaces, ACurveThatCannotBeTakenAnyMoreStaysAsItIs)
{
    __VN_Model *surface = addPatch(sheet);
    EXPECT_FALSE(vn_modelExtractCurve(surface, {0, VN_EXTRACT_ISO, 99, 0, 0, 0}, /*select=*/false));
    // NAN compares false with every number, so a test for being below the start or above the end
    // does not catch it. It needs to be refused like the 99, which is out of range.
    EXPECT_FALSE(vn_modelExtractCurve(surface, {0, VN_EXTRACT_ISO, NAN, 0, 0, 0}, /*select=*/false));
    __VN_Model *curves[2];
    for (int i = 0; i < 2; ++i) {
        curves[i] = vn_modelExtractCurve(surface, {i, VN_EXTRACT_ISO, 0.5, 0, 0, 0}, /*select=*/false);
        ASSERT_TRUE(curves[i]);
        models.push_back(curves[i]);
    }
    const Points before = pointsOf(curves[0]);
    EXPECT_TRUE(isTied(curves[1], VN_REL_EXTRACTED_CURVE));
    MeshPtr cube = makeBox();
    // A mesh has no curve at parameter 0.5, so neither relation can be kept. The curves must
    // survive with the last shape they had.
    VN_modelDeleteDefinition(surface, VN_ALL_DEFINITIONS);
    VN_meshUpdate(cube.get());
    VN_modelAddDefinition(surface, VN_MODELTYPE_MESH, cube.release());
    at(0);
    for (__VN_Model *curve : curves)
        EXPECT_FALSE(isTied(curve, VN_REL_EXTRACTED_CURVE));
    expectNear(pointsOf(curves[0]), before);
}

TEST_F(LiveSurfaces, ACutAndAProjectedCurveStayOnTheirSurface)
{
    VN_NurbsSrf *square = makeSquare().release();
    __VN_Model *surface = add("square", VN_MODELTYPE_NURBS_SURFACE, square);
    // Draws a closed square outline at z = 1 and sends it straight down onto the surface. The last
    // argument decides whether it cuts a hole or is merely drawn there.
    const auto draw = [&](float from, float to, trimOpType operation, surfaceOpType kind) {
        const CurvePtr outline(
            nurbsOf({{from, from, 1}, {to, from, 1}, {to, to, 1}, {from, to, 1}}, 2, /*closed=*/true));
        Trim *trim = VN_nurbsTrimCreateP(square, outline.get(), operation, trimProjParallel, trimCoordSurface,
                                         {}, {0, 0, -1}, VN_identite, VN_identite, 10, kind);
        EXPECT_EQ(VN_nurbsTrimTrim(trim), 1);
        VN_nurbsTrimDestroy(&trim);
    };
    // The two squares lie apart, 0.2 to 0.4 and 0.5 to 0.8, so the extent of an extracted curve
    // tells which of them it came from.
    draw(0.2f, 0.4f, trimOpHole, surfaceOpTrim);
    draw(0.5f, 0.8f, trimOpHole, surfaceOpProject);

    __VN_Model *const cut =
        addMade(vn_modelExtractCurve(surface, {0, VN_EXTRACT_TRIM, 0, 0, 0, 0}, /*select=*/false));
    __VN_Model *const drawn =
        addMade(vn_modelExtractCurve(surface, {0, VN_EXTRACT_PROJECTED, 0, 0, 0, 0}, /*select=*/false));
    ASSERT_TRUE(cut && drawn);
    lift(surface, 6);
    at(0);
    const struct {
        __VN_Model *curve;
        float low, high;
    } cases[] = {{cut, 0.2f, 0.4f}, {drawn, 0.5f, 0.8f}};
    for (const auto &one : cases) {
        // The box starts inside out, so that the first sample sets all its sides. Afterwards it
        // must reach from low to high in x and y, with z at the height 6 of the lifted surface.
        VN_Vector low = {9, 9, 9}, high = {-9, -9, -9};
        for (int i = 0; i <= 40; ++i) {
            const VN_Vector p = atFactor(one.curve, i / 40.0);
            low = {std::min(low.x, p.x), std::min(low.y, p.y), std::min(low.z, p.z)};
            high = {std::max(high.x, p.x), std::max(high.y, p.y), std::max(high.z, p.z)};
        }
        EXPECT_LT(length(low - VN_Vector{one.low, one.low, 6}), 0.01f);
        EXPECT_LT(length(high - VN_Vector{one.high, one.high, 6}), 0.01f);
    }

    // The corner is written directly into the projected curve, with no call that reports the
    // change. On this square, parameters and positions are the same, so the drawn curve must now
    // reach x = 0.95 where it ended at 0.8 before.
    VN_NurbsPoint &corner = square->projs[0]->curves[0]->points[0];
    const double former = std::exchange(corner.x, 0.95);
    at(0);
    float farthest = 0;
    for (int i = 0; i <= 40; ++i)
        farthest = std::max(farthest, atFactor(drawn, i / 40.0).x);
    EXPECT_NEAR(farthest, 0.95f, 0.01f) << "the projected curve was moved";
    corner.x = former;

    // Without the cut, its curve must stay as an independent one.
    int count;
    __VN_NurbsCrv **lines = VN_nurbsTrimRemvPtsOnBorder(square, &count);
    EXPECT_EQ(VN_nurbsNoBorderTrimDelete(square, lines, 0), 1);
    // The removed lines belong to the caller: first each curve is disposed of, then the array that
    // held them.
    for (int i = 0; i < count; ++i)
        VN_nurbsCrvDispose(&lines[i]);
    free(lines);
    at(0);
    EXPECT_FALSE(isTied(cut, VN_REL_EXTRACTED_CURVE));
    EXPECT_TRUE(cut->definition);
}

TEST_F(LiveSurfaces, ContoursOfAFaceAreTakenByNumber)
{
    VN_Face *face = VN_faceAllocate();
    face->nbHoles = 2;
    face->holes = static_cast<VN_Spline *>(VN_calloc(2, sizeof(VN_Spline)));
    for (int i = 0; i < 3; ++i) {
        const float x = float(i);
        VN_Spline *contour =
            splineOf(VN_SPLINETYPE_LINEAR, {{x, x, 0}, {x + 1, x, 0}, {x, x + 1, 0}}, /*closed=*/true);
        // Number -1 is the outline of the face, 0 and 1 are its holes. The splines lie inside the
        // face and not behind pointers of their own, so each is initialised before the contour is
        // handed over, and the temporary one is disposed of afterwards.
        VN_splineInit(vn_faceSpline(face, i - 1));
        VN_splineTransfer(contour, vn_faceSpline(face, i - 1));
        VN_splineDispose(&contour);
    }
    __VN_Model *model = add("face", VN_MODELTYPE_FACE, face);
    for (int i = 0; i < 3; ++i) {
        __VN_Model *curve = vn_modelExtractCurve(model, {1, VN_EXTRACT_ISO, 0, i, 0, 0}, /*select=*/false);
        ASSERT_TRUE(curve);
        models.push_back(curve);
        // Contour i starts at x = i, so the first point shows which one was taken. Here the
        // outline is number 0 and the holes are 1 and 2, which makes 3 the first number to be
        // refused.
        EXPECT_EQ(pointsOf(curve)[0].x, float(i));
    }
    EXPECT_FALSE(vn_modelExtractCurve(model, {1, VN_EXTRACT_ISO, 0, 3, 0, 0}, /*select=*/false));
}

// ---- Cuts

TEST_F(LiveSurfaces, PiecesOfACutLieWhereTheWholeDoes)
{
    __VN_Model *model = addSurface({4, 7, 0, {}}, {3, 5, 0, {}});
    lift(model, 2);
    const auto *srf = static_cast<VN_NurbsSrf *>(model->definition);
    // A cut at the border would leave an empty piece, so nothing is made.
    EXPECT_FALSE(vn_cutNurbsSurface(model, srf, srf->uDir.start, VN_PARAMETER_U).first);
    const double cut = srf->uDir.start + 0.4 * (srf->uDir.end - srf->uDir.start);
    const vn_Pieces pieces = vn_cutNurbsSurface(model, srf, cut, VN_PARAMETER_U);
    ASSERT_TRUE(pieces.first && pieces.second);
    // The pieces are new models next to the whole one, which is still read below. They are entered
    // in the list of the scene like the models made by the test itself.
    models.insert(models.end(), {pieces.first, pieces.second});
    EXPECT_EQ(pieces.second->gmat[3][2], 2);
    const auto *second = static_cast<VN_NurbsSrf *>(pieces.second->definition);
    EXPECT_LT(length(VN_nurbsSrfValue(second, second->uDir.start, second->vDir.end) -
                     VN_nurbsSrfValue(srf, cut, srf->vDir.end)),
              1e-6);

    __VN_Model *ring = addNurbs({{0, 0, 0}, {3, 0, 0}, {3, 3, 0}, {0, 3, 0}, {-2, 1, 0}}, 4, /*closed=*/true);
    const auto *closed = static_cast<__VN_NurbsCrv *>(ring->definition);
    // Cutting a closed curve once opens it and leaves one piece. It may come back in either place,
    // so exactly one of the two must be set.
    const vn_Pieces opened = vn_cutNurbsCurve(ring, closed, closed->dir.start);
    ASSERT_TRUE(opened.first || opened.second);
    EXPECT_FALSE(opened.first && opened.second);
    models.push_back(opened.first ? opened.first : opened.second);
}

TEST_F(LiveSurfaces, SubdivisionKeepsTheCurveInAllShapes)
{
    __VN_Model *model = addNurbs({{0, 0, 0}, {1, 2, 0}, {3, 2, 0}, {4, 0, 0}, {6, 1, 0}});
    __VN_NurbsCrv *wide = nurbsOf({{0, 0, 0}, {2, 2, 0}, {6, 2, 0}, {8, 0, 0}, {12, 1, 0}});
    VN_modelAddDefinition(model, VN_MODELTYPE_NURBS_CURVE, wide);
    const VN_Vector before = atFactor(model, 0.7);
    EXPECT_TRUE(vn_subdivideNurbsCurve(model, 0.3, /*continuity=*/1)); // two knots
    // For continuity 1, a cubic curve needs 3 - 1 = 2 knots at the same place, and each adds a
    // point: 5 + 2 = 7. The second shape must get them as well, though the call names the model
    // only once.
    EXPECT_EQ(static_cast<__VN_NurbsCrv *>(model->definition)->dir.noPoints, 7);
    EXPECT_EQ(wide->dir.noPoints, 7);
    // Inserting knots adds points but must not change the curve, so a place away from the new
    // knots stays where it was.
    EXPECT_LT(length(atFactor(model, 0.7) - before), 1e-5f);
    EXPECT_TRUE(vn_subdivideNurbsCurve(model, 0.3, /*continuity=*/1)); // up to three at this place
    EXPECT_FALSE(vn_subdivideNurbsCurve(model, 0.3, /*continuity=*/1));
}

// The knots depend on the distances between points. In the second shape these are a third, so the middle of the first
// one lies beyond its end.
TEST_F(LiveSurfaces, SubdivisionTakesTheSameSpanOfEachShape)
{
    const Points wide = {{0, 0, 0}, {3, 0, 0}, {6, 0, 0}, {9, 0, 0}, {12, 0, 0}, {15, 0, 0}};
    Points narrow = wide;
    for (VN_Vector &point : narrow)
        point.x /= 3;
    __VN_NurbsCrv *shapes[] = {nurbsOf(wide), nurbsOf(narrow)};
    for (__VN_NurbsCrv *curve : shapes) {
        curve->uniformity = VN_KNOTS_CHORD_LENGTH;
        VN_knotsCrvReparametrization(curve);
    }
    // Without this condition the test would prove nothing: the parameter used below has to lie
    // beyond the end of the second shape.
    ASSERT_LT(shapes[1]->dir.end, shapes[0]->dir.end / 2);
    __VN_Model *model = add("curve", VN_MODELTYPE_NURBS_CURVE, shapes[0]);
    VN_modelAddDefinition(model, VN_MODELTYPE_NURBS_CURVE, shapes[1]);

    const VN_NurbsDir &dir = shapes[0]->dir;
    EXPECT_TRUE(vn_subdivideNurbsCurve(model, (dir.start + dir.end) / 2, /*continuity=*/2));
    ASSERT_EQ(shapes[0]->dir.noPoints, 7);
    ASSERT_EQ(shapes[1]->dir.noPoints, 7);
    // The shapes differ by a factor of 3. The factor also holds for the new points only if the
    // knot went in at the same fraction of each range. Continuity 2 takes one knot, hence 7 points
    // from 6.
    for (int i = 0; i < 7; ++i)
        EXPECT_NEAR(shapes[0]->points[i].x, 3 * shapes[1]->points[i].x, 1e-5) << i;
}

// ---- Sources are deleted and restored

// One of each kind
struct AllLiveSurfaces : LiveSurfaces {
    // The order of the sources matters, since it is the one in which the functions below expect
    // them. Tests lift the first and spoil the last.
    struct Case {
        const char *name;
        int relation;
        std::vector<__VN_Model *> sources;
        __VN_Model *made = nullptr;
    };
    std::vector<Case> cases;

    void SetUp() override
    {
        LiveSurfaces::SetUp();
        VN_historyDispose();
        VN_historySetActive(1);
        addAll();
    }
    // The history is emptied first, while the models that its entries were saved from still exist.
    void TearDown() override
    {
        VN_historyDispose();
        LiveSurfaces::TearDown();
    }

    void addAll();

    // Resolves the targets that the relation has at this moment. Comparing two such lists shows
    // whether a source was lost or taken hold of again.
    std::vector<__VN_Elem *> sourcesOf(const Case &test)
    {
        return vn_relationTargets(dict, vn_elementOf(test.made), VN_RELGR_GEOM, test.relation,
                                  chapters::models);
    }

    // Changes the first shape by one point, whatever the kind of geometry. A mesh also needs its
    // normals computed again. FAIL() returns at once, so a kind that is not listed is not marked
    // as touched.
    static void movePoint(__VN_Model *model)
    {
        void *geometry = model->data[0];
        if (model->type == VN_MODELTYPE_MESH) {
            auto *mesh = static_cast<VN_Mesh *>(geometry);
            mesh->vertices[1].position.x += 0.25f;
            VN_meshComputesPolygonNormal(mesh, VN_MESH_ALL);
        } else if (model->type == VN_MODELTYPE_PATCH)
            static_cast<VN_Patch *>(geometry)->points[1].x += 0.25f;
        else if (model->type == VN_MODELTYPE_SPLINE)
            static_cast<VN_Spline *>(geometry)->keys[1].position.x += 0.25f;
        else if (model->type == VN_MODELTYPE_NURBS_SURFACE)
            static_cast<VN_NurbsSrf *>(geometry)->points[1].x += 0.25;
        else
            FAIL();
        VN_modelTouchGeometry(model);
    }

    // Sets one normal of unit length (0.36 + 0.64 = 1) and moves no point. The change is reported
    // as one of materials, so it must be noticed without a change of the geometry.
    static void giveNormal(__VN_Model *model)
    {
        auto *mesh = static_cast<VN_Mesh *>(model->data[0]);
        mesh->polygons[0].nodes[0].normal = {0.6f, 0, 0.8f};
        vn_modelMarkChanged(model, VN_CHANGED_MATERIALS);
    }

    // Projects a line from y = 9 straight down and leaves it on the surface without cutting.
    // Points and trims stay the same; just the number of projections grows.
    static void drawOn(__VN_Model *model)
    {
        const CurvePtr line(nurbsOf({{-1, 9, -1}, {2, 9, 1}, {1, 9, 3}}, 2));
        Trim *projection = VN_nurbsTrimCreateP(static_cast<VN_NurbsSrf *>(model->data[0]), line.get(),
                                               trimOpHole, trimProjParallel, trimCoordSurface, {}, {0, -1, 0},
                                               VN_identite, VN_identite, 10, surfaceOpProject);
        EXPECT_EQ(VN_nurbsTrimTrim(projection), 1);
        VN_nurbsTrimDestroy(&projection);
        VN_modelTouchGeometry(model);
    }

    // Covers more than the points, because a given normal or a projected curve would otherwise go
    // unnoticed. The bytes themselves are digested, so equal values mean the very same numbers and
    // not just close ones.
    static uint64_t shapeOf(const __VN_Model *model)
    {
        vn_Digest digest;
        const std::vector<VN_Vector> points = pointsOf(model);
        digest.add(points.data(), points.size() * sizeof(VN_Vector));
        if (model->type == VN_MODELTYPE_NURBS_SURFACE) {
            const auto *srf = static_cast<VN_NurbsSrf *>(model->definition);
            digest.addTrimmed(*srf);
            digest.add(srf->noProjs);
        }
        if (model->type == VN_MODELTYPE_MESH) {
            const auto *mesh = static_cast<VN_Mesh *>(model->definition);
            digest.add(vn_givenNormalsDigest(mesh, 0, mesh->nbVertices));
        }
        return digest.value();
    }
};

void AllLiveSurfaces::addAll()
{
    // A line with three points whose middle stands out by 1 in x, going from y = 0 to 4 at the
    // given z.
    const auto line = [&](float x, float z) {
        return addSpline(VN_SPLINETYPE_LINEAR, {{x, 0, z}, {x + 1, 2, z}, {x, 4, z}});
    };
    // A closed square with sides of 2 around x, z. It lies at y = 2, so that it can be sent down
    // along -y onto a sheet.
    const auto window = [&](float x, float z) {
        return addNurbs({{x - 1, 2, z - 1}, {x + 1, 2, z - 1}, {x + 1, 2, z + 1}, {x - 1, 2, z + 1}}, 2,
                        /*closed=*/true);
    };
    Case skin = {"skin", VN_REL_SKINNED_SURFACE, {line(0, 0), line(0, 2), line(1, 4)}};
    __VN_SkinningData *settings = VN_skinningDataAllocate();
    settings->IS_PATCH = settings->STEP = 1;
    settings->NB_SPLINE = 3;
    // The surface is made first, then entered in the scene, and the relation to its sources is set
    // last. Revolution, extrusion and four sides go the same way.
    vn_createSkinFromSpline(skin.sources.data(), &skin.made, settings);
    VN_edModelSetSkinning(addMade(skin.made), skin.sources.data(), settings);

    Case turned = {"revolution", VN_REL_REVOLVED_SURFACE, {line(3, 0), line(0, 0)}};
    __VN_RevolutionData *turn = VN_revolutionDataAllocate();
    // The second source is the axis here and not another profile, so moving it must change the
    // surface too.
    turn->AXIS = VN_REVOL_PICKED_CURVE;
    std::string why;
    vn_revolveModel(turned.sources[0], turned.sources[1], &turned.made, *turn, &why);
    VN_edModelSetRevolution(addMade(turned.made), turned.sources[0], turned.sources[1], turn);

    Case trimmed = {"trim", VN_REL_TRIM_OR_PROJECTION, {}};
    // The source sheet and the one to be trimmed start as equal grids. The pointer into the vector
    // is used up within this loop, before push_back can move the elements.
    for (__VN_Model **sheet : {&trimmed.sources.emplace_back(), &trimmed.made})
        *sheet = add("sheet", VN_MODELTYPE_NURBS_SURFACE, VN_nurbsGrid(4, 4, 10, 10, 2, 2));
    for (__VN_Model *curve : {window(2, 2), window(-2, -1), window(-2, 3)}) {
        __VN_TrimmingData *cut = VN_trimmingDataAllocate();
        cut->coordType = trimCoordGlobal;
        cut->paraAxis = {0, -1, 0};
        // Each curve adds a relation of its own with its own settings, all from the same untrimmed
        // sheet. The windows do not overlap: two share the x range -3 to -1, but with z from -2 to
        // 0 and from 2 to 4.
        vn_trimAddRelation(trimmed.made, trimmed.sources[0], curve, cut);
        trimmed.sources.push_back(curve);
    }

    Case solid = {"extrusion", VN_REL_EXTRUDED_SURFACE, {line(0, 0), line(9, 1)}};
    __VN_ExtrusionData *path = VN_extrusionDataAllocate();
    path->SIMPLE = VN_EXTRUDE_PATH;
    vn_extrudeModel(solid.sources[0], solid.sources[1], &solid.made, *path, &why);
    VN_edModelSetExtrusion(addMade(solid.made), solid.sources[0], solid.sources[1], path);

    Case stretched = {"four sides", VN_REL_FOUR_SIDED_SURFACE, {}};
    const VN_Vector corners[] = {{0, 0, 0}, {6, 0, 1}, {6, 4, 0}, {0, 4, 1}};
    // Each side ends where the next begins, and % 4 leads the last one back to the first corner.
    // The heights 0, 1, 0, 1 keep the corners out of one plane.
    for (int side = 0; side < 4; ++side)
        stretched.sources.push_back(
            addSpline(VN_SPLINETYPE_LINEAR, {corners[side], corners[(side + 1) % 4]}));
    char message[67] = "";
    ASSERT_TRUE(vn_createFourSidedPatch(stretched.sources.data(), &stretched.made, message)) << message;
    VN_edModelSetFourSided(addMade(stretched.made), stretched.sources.data(), nullptr);

    Case taken = {"extracted curve", VN_REL_EXTRACTED_CURVE, {addPatch(sheet)}};
    taken.made = vn_modelExtractCurve(taken.sources[0], {1, VN_EXTRACT_ISO, 0.5, 0, 0, 0}, /*select=*/false);
    models.push_back(taken.made);

    Case zipped = {"zip", VN_REL_SURFACE_ZIP, {addPatch(sheet)}, addPatch(sheet)};
    // Unlike the others, this model exists before its relation, and the zip holds only 2 * 3 = 6
    // of its 30 points.
    ASSERT_TRUE(vn_zipSurfaces(zipped.sources[0], zipped.made, {7, 16, 0, 1, 1, 1, 0, 1}));

    Case cut = {"boolean", VN_REL_ANIMATED_BOOLEAN, {}};
    for (const float height : {2.0f, 3.0f})
        cut.sources.push_back(
            add("box", VN_MODELTYPE_MESH, VN_meshCube({height, height, height}, {height - 2, 0, 0})));
    VN_RelAnimBoolData *operation = VN_animBoolAllocate();
    operation->operation = VN_BOOLEAN_UNION;
    cut.made = vn_modelMakeBoolean(cut.sources[0], cut.sources[1], operation);
    models.push_back(cut.made);

    // Filled at the very end, when the made models are known. An ASSERT that fails above returns
    // earlier and leaves the list empty.
    cases = {skin, turned, trimmed, solid, stretched, taken, zipped, cut};
}

TEST_F(AllLiveSurfaces, TakeHoldOfAllTheirSourcesAgain)
{
    float time = 0;
    at(++time);
    for (const Case &test : cases)
        for (__VN_Model *source : test.sources) {
            SCOPED_TRACE(test.name + std::string(", source ") +
                         std::to_string(std::find(test.sources.begin(), test.sources.end(), source) -
                                        test.sources.begin()));
            const std::vector<__VN_Elem *> before = sourcesOf(test);
            const uint64_t shape = shapeOf(test.made);
            VN_historyOpenCluster();
            // The deletion has a cluster of its own, so one undo brings the source back. The test
            // goes on using the same pointer, which means that the same model must return and not
            // a copy.
            VN_graflistDeleteNode(list, VN_findGlData(list, source, VN_GRAF_MODEL), /*deleteBranch=*/1);
            VN_historyCloseCluster();
            at(++time);
            EXPECT_LT(sourcesOf(test).size(), before.size());
            ASSERT_EQ(VN_historyUndoRedo(VN_UNDO), 1);
            // The targets have to be complete right after the undo, before anything is evaluated.
            // The lift further down then shows that the relation works again and is not merely
            // listed.
            EXPECT_EQ(sourcesOf(test), before);
            at(++time);
            EXPECT_EQ(shapeOf(test.made), shape);
            lift(source, 0.5f);
            at(++time);
            EXPECT_NE(shapeOf(test.made), shape) << "it follows";
            lift(source, 0);
            at(++time);
        }
}

// Otherwise the edit would be lost when a source changes, or when the scene is loaded.
TEST_F(AllLiveSurfaces, AnEditEndsTheRelation)
{
    float time = 0;
    at(++time);
    at(++time);
    for (const Case &test : cases) {
        if (test.relation == VN_REL_SURFACE_ZIP)
            continue; // holds only some of the points
        SCOPED_TRACE(test.name);
        const uint64_t made = shapeOf(test.made);
        // A tied model must look as it was made, change when its first source is lifted, and
        // return with it. An untied one must keep its edited shape throughout. The source is put
        // back at the end, so the check can be repeated after every undo and redo.
        const auto expectFollowing = [&](bool follows) {
            EXPECT_EQ(isTied(test.made, test.relation), follows);
            const uint64_t now = shapeOf(test.made);
            EXPECT_EQ(now == made, follows);
            lift(test.sources[0], 0.5f);
            at(++time);
            EXPECT_EQ(shapeOf(test.made) != now, follows);
            lift(test.sources[0], 0);
            at(++time);
            EXPECT_EQ(shapeOf(test.made), now);
        };
        expectFollowing(true);

        // Moving a point applies to every kind, a given normal to meshes only, and a drawn line to
        // NURBS surfaces only.
        for (const auto edit : {movePoint, giveNormal, drawOn}) {
            if ((edit == giveNormal && test.made->type != VN_MODELTYPE_MESH) ||
                (edit == drawOn && test.made->type != VN_MODELTYPE_NURBS_SURFACE))
                continue;
            inOneCommand([&] {
                // Saved before the edit and in the same command, so that a single undo brings back
                // the old shape and the relation together.
                VN_modelSaveHistoryGeometry(VN_findGlData(list, test.made, VN_GRAF_MODEL),
                                            VN_GEOTARGET_GEOMETRY);
                edit(test.made);
            });
            expectFollowing(false);
            // The sequence ends with an undo, so the next kind of edit finds the model tied and in
            // its original shape.
            for (const bool redo : {false, true, false}) {
                ASSERT_EQ(VN_historyUndoRedo(redo), 1);
                expectFollowing(!redo);
            }
        }
    }
}

// With one point too few, or another kind of geometry
TEST_F(AllLiveSurfaces, AChangeOfASourceThatEndsARelationIsUndoneWithIt)
{
    float time = 0;
    at(++time);
    for (const Case &test : cases) {
        if (test.relation == VN_REL_ANIMATED_BOOLEAN)
            continue; // accepts any change
        SCOPED_TRACE(test.name);
        __VN_Model *source = test.sources.back();
        const std::vector<__VN_Elem *> before = sourcesOf(test);
        const uint64_t shape = shapeOf(test.made);
        inOneCommand([&] {
            VN_modelSaveHistoryGeometry(VN_findGlData(list, source, VN_GRAF_MODEL), VN_GEOTARGET_GEOMETRY);
            VN_modelDeleteDefinition(source, VN_ALL_DEFINITIONS);
            VN_modelAddDefinition(source, VN_MODELTYPE_SPLINE, splineOf(VN_SPLINETYPE_LINEAR, {{0, 0, 0}}));
            // The evaluation is what finds the source unusable and ends the relation. It runs
            // inside the command, so that this end is recorded together with the change that
            // caused it.
            at(++time);
        });
        EXPECT_LT(sourcesOf(test).size(), before.size());
        for (const bool redo : {false, true, false}) {
            ASSERT_EQ(VN_historyUndoRedo(redo), 1);
            at(++time);
            EXPECT_EQ(sourcesOf(test) == before, !redo);
        }
        // The last step was an undo, so the result must be the one from before. Having the old
        // shape does not prove that it is tied, which is why the source is lifted once more.
        EXPECT_EQ(shapeOf(test.made), shape);
        lift(source, 0.5f);
        at(++time);
        EXPECT_NE(shapeOf(test.made), shape) << "it follows";
        lift(source, 0);
        at(++time);
    }
}
