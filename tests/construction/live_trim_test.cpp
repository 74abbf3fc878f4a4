/*
 * Checks that a trimmed surface keeps up with the curves that cut it. The fixture adds two equal
 * sheets; each relation takes the shape of source, cuts it with one curve and leaves the result in
 * trimmed. A test places windows, links them with cutBy, calls at() with a rising number and then
 * reads the surface in trimmed. Changes to the models or to a relation's data therefore have to
 * come before the at() whose result they should show.
 */
#include "core/construction/live_trim.h"
#include "core/geometry/primitive.h"
#include "core/geometry/trim/composite.h"
#include "core/geometry/trim/trim.h"
#include "tests/construction/curve_scene.h"

struct LiveTrim : CurveScene {
    void SetUp() override
    {
        CurveScene::SetUp();
        source = addSheet("sheet");
        trimmed = addSheet("trimmed");
    }

    // A surface of 4 x 4 cells of 10 units in the XZ plane. Windows are projected along Y
    __VN_Model *addSheet(const char *name)
    {
        return add(
            name, VN_MODELTYPE_NURBS_SURFACE,
            VN_nurbsGrid(/*uCells=*/4, /*vCells=*/4, /*sizeX=*/10, /*sizeZ=*/10, /*uOrder=*/2, /*vOrder=*/2));
    }

    __VN_Model *addWindow(float x, float z)
    {
        // The corners lie one unit to either side of (x, z), so their mean is (x, z), which is
        // what holes() gives back after a projection straight down.
        return addNurbs({{x - 1, 2, z - 1}, {x + 1, 2, z - 1}, {x + 1, 2, z + 1}, {x - 1, 2, z + 1}}, 2,
                        /*closed=*/true);
    }

    // Returns the data that the relation goes on using. Tests write to it after this call to
    // change the direction, the operation or the excluded images.
    __VN_TrimmingData *cutBy(__VN_Model *curve)
    {
        __VN_TrimmingData *data = VN_trimmingDataAllocate();
        data->coordType = trimCoordGlobal;
        data->paraAxis = {0, -1, 0};
        vn_trimAddRelation(trimmed, source, curve, data);
        return data;
    }

    // The middle of each hole
    Points holes() const
    {
        const auto *srf = static_cast<VN_NurbsSrf *>(trimmed->definition);
        Points middles;
        for (int i = 0; i < srf->noTrims; ++i) {
            // The outline of the sheet is stored as a trim as well, but it is not a hole.
            if (srf->trims[i]->boundary)
                continue;
            // Trim curves lie in the parameter plane, with u in x and v in y. Their mean becomes a
            // position only through the surface, and since no model matrix is applied, it is in
            // the surface's own coordinates.
            const __VN_NurbsCrv *curve = srf->trims[i]->curves[0];
            double u = 0, v = 0;
            for (int k = 0; k < curve->dir.noPoints; ++k) {
                u += curve->points[k].x / curve->dir.noPoints;
                v += curve->points[k].y / curve->dir.noPoints;
            }
            middles.push_back(toFloat(VN_nurbsSrfValue(srf, u, v)));
        }
        return middles;
    }

    __VN_Model *source, *trimmed;
};

TEST_F(LiveTrim, HolesFollowTheirCurvesAndTheSurface)
{
    __VN_Model *first = addWindow(2, 2);
    cutBy(first);
    cutBy(addWindow(-2, -1));
    at(0);
    expectNear(holes(), {{2, 0, 2}, {-2, 0, -1}}, 1e-3f);

    // The address of the geometry shows whether the surface was built anew: it must stay the same
    // when nothing has changed.
    const void *geometry = trimmed->data[0];
    at(1);
    EXPECT_EQ(geometry, trimmed->data[0]) << "nothing has moved";

    // The window moves by -1 in x, so its hole goes from x = 2 to x = 1. The 5 in y has no effect,
    // because the projection runs along Y.
    const VN_Vector one = {1, 1, 1}, none = {}, position = {-1, 5, 0}, aside = {1, 0, 0};
    VN_modelSetState(first, &one, &none, &position);
    at(2);
    expectNear(holes(), {{1, 0, 2}, {-2, 0, -1}}, 1e-3f);

    // The trimmed model stays in its place. The holes depend on the position of the source.
    VN_modelSetState(source, &one, &none, &aside);
    at(3);
    // Seen from the source, which moved by 1 in x, the windows lie at 1 - 1 = 0 and -2 - 1 = -3.
    expectNear(holes(), {{0, 0, 2}, {-3, 0, -1}}, 1e-3f);

    static_cast<VN_NurbsSrf *>(source->definition)->points[0].x -= 1;
    geometry = trimmed->data[0];
    at(4);
    EXPECT_NE(geometry, trimmed->data[0]);
}

// As long as the file of the source is missing, a cube stands for it.
TEST_F(LiveTrim, StaysAsItIsWithoutItsSource)
{
    cutBy(addWindow(2, 2));
    at(0);
    // The surface is only set aside here, and goes back into both definition and data[0] before
    // the cube is disposed of.
    void *const geometry = source->definition;
    const VN_ModelType type = source->type;
    VN_Mesh *cube = VN_meshCube({0.5f, 0.5f, 0.5f}, {-0.5f, -0.5f, -0.5f});
    source->type = VN_MODELTYPE_MESH;
    source->definition = source->data[0] = cube;
    vn_elementOf(source)->standIn = 1;
    at(1);
    expectNear(holes(), {{2, 0, 2}}, 1e-3f);

    vn_elementOf(source)->standIn = 0;
    source->type = type;
    source->definition = source->data[0] = geometry;
    VN_meshDispose(&cube);
    at(2);
    expectNear(holes(), {{2, 0, 2}}, 1e-3f);
}

TEST_F(LiveTrim, ACurveCutsTwiceFromTwoDirections)
{
    __VN_Model *window = addWindow(2, 2);
    cutBy(window);
    // From y = 2 down to the sheet at y = 0 this direction shifts x by -4, so the second hole lies
    // at 2 - 4 = -2.
    cutBy(window)->paraAxis = {-2, -1, 0};
    at(0);
    expectNear(holes(), {{2, 0, 2}, {-2, 0, 2}}, 1e-3f);
}

// Each cut works on the result of those before it: holes stay, merge or are filled again.
TEST_F(LiveTrim, ManyCutsGiveWhatTheyGiveOneByOne)
{
    std::vector<std::pair<__VN_Model *, __VN_TrimmingData *>> cuts;
    const struct {
        float x, z;
        trimOpType operation = trimOpHole;
    } windows[] = {{2, 2},
                   {-3, -3},
                   {2.5f, 2.5f},
                   {-3, 2},
                   {3, -3, trimOpUnion},
                   {-3, 3.5f},
                   {0, 0},
                   {2.2f, 1.5f, trimOpUnion},
                   {1, 1},
                   {-2.5f, -2.5f}};
    for (const auto &[x, z, operation] : windows) {
        __VN_Model *window = addWindow(x, z);
        cuts.emplace_back(window, cutBy(window));
        cuts.back().second->trimRegion = operation;
    }
    at(0);

    VN_NurbsSrf *expected = VN_nurbsSrfCopy(static_cast<VN_NurbsSrf *>(source->definition));
    for (const auto &[window, data] : cuts) {
        Trim *trim = vn_trimFrom(*data, expected, source, window);
        VN_nurbsTrimTrim(trim);
        VN_nurbsTrimDestroy(&trim);
    }
    auto *actual = static_cast<VN_NurbsSrf *>(trimmed->definition);
    // Without several trims left over, the comparison below would prove little.
    EXPECT_GT(expected->noTrims, 3);
    ASSERT_EQ(expected->noTrims, actual->noTrims);
    for (int i = 0; i < actual->noTrims; ++i) {
        std::vector<double> numbers[2];
        for (const VN_NurbsSrf *srf : {expected, actual})
            for (int k = 0; k < srf->trims[i]->count; ++k)
                for (int p = 0; p < srf->trims[i]->curves[k]->dir.noPoints; ++p) {
                    const auto &point = srf->trims[i]->curves[k]->points[p];
                    // The index is 0 for expected and 1 for actual. The numbers must agree
                    // exactly, not just nearly.
                    numbers[srf == actual].insert(numbers[srf == actual].end(), {point.x, point.y});
                }
        EXPECT_EQ(numbers[0], numbers[1]) << i;
    }
    VN_nurbsSrfDispose(&expected);
}

TEST_F(LiveTrim, ImagesThatWereExcludedStayAway)
{
    __VN_TrimmingData *data = cutBy(addWindow(2, 2));
    data->nbProjCurve = 1;
    data->projCurve = static_cast<int16_t *>(calloc(1, sizeof(int16_t)));
    data->projCurve[0] = 1;
    at(0);
    EXPECT_TRUE(holes().empty());

    // A change in the relation's data alone, with no model moved, must bring the hole back.
    data->projCurve[0] = 0;
    at(1);
    EXPECT_EQ(holes().size(), 1u);
}

TEST_F(LiveTrim, EndsWhenACurveIsNoCurveAnyMore)
{
    __VN_Model *curve = addWindow(2, 2);
    cutBy(curve);
    cutBy(addWindow(-2, -1));
    at(0);
    VN_modelDeleteDefinition(curve, VN_ALL_DEFINITIONS);
    VN_modelAddDefinition(curve, VN_MODELTYPE_SPLINE, splineOf(VN_SPLINETYPE_LINEAR, {{0, 0, 0}, {1, 0, 0}}));
    testing::internal::CaptureStderr();
    at(1);
    at(2);
    const std::string messages = testing::internal::GetCapturedStderr();
    EXPECT_NE(std::string::npos, messages.find("Your relation has been deleted."));
    // The first and the last match are the same, so the message came once, although at() ran
    // twice.
    EXPECT_EQ(messages.find("deleted"), messages.rfind("deleted")) << messages;
    EXPECT_EQ(holes().size(), 2u) << "its last shape stays";
}
