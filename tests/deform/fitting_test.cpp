/*
 * Bends models along curves and lays them over surfaces, then compares their points with places
 * worked out by hand. A test attaches a fitting to a model, changes its values if need be, and
 * updates the dependencies, which writes the deformed points into the model's own geometry. The
 * fixture's scene holds the models and sets the time for animated cases. Later tests check chains
 * of fittings, copies, undo, and the removal of fittings with their keys.
 */
#include "core/deform/fitting.h"

#include <cmath>

#include "core/anim/fcurve_types.h"
#include "core/database/settings.h"
#include "core/geometry/primitive.h"
#include "core/model/duplicate.h"
#include "core/model/history.h"
#include "core/model/model_types.h"
#include "core/system/matrix.h"
#include "tests/deform/deformed_scene.h"

namespace
{

struct Fittings : DeformedScene {
    // Stores the fitting in the model, for the model alone or for its whole branch, then enters
    // the relation and bends the model at once. The model owns the fitting; the pointer returned
    // is for changing it.
    VN_SplFitting *bendAlong(__VN_Model *model, __VN_Model *curve, bool branch = false)
    {
        VN_SplFitting *fitting = VN_fittingAllocate();
        fitting->curve = curve;
        (branch ? model->branchSplFit : model->nodeSplFit) = fitting;
        VN_edModelSetFitting(model, curve, VN_FITTED_TO_CURVE, branch);
        VN_modelUpdateDependency(model, nullptr);
        return fitting;
    }

    // Unlike bendAlong, this doesn't deform the model yet. The caller can still set the fitting or
    // read the undeformed points, and then has to start the update.
    VN_PtchFitting *layOver(__VN_Model *model, __VN_Model *surface)
    {
        VN_PtchFitting *fitting = VN_pfittingAllocate();
        fitting->surface = surface;
        model->nodePtchFit = fitting;
        VN_edModelSetFitting(model, surface, VN_FITTED_TO_SURFACE, /*branch=*/0);
        return fitting;
    }
};

// The points are control points, each with a weight of 1. With order 2 the curve runs straight
// from one to the next; with a higher order it only passes near them. The uniformity has to be set
// before the knots are computed from it.
__VN_NurbsCrv *nurbsThrough(const std::vector<VN_Vector> &points, int order, bool closed = false)
{
    __VN_NurbsCrv *curve = VN_nurbsCrvAllocate();
    curve->dir.order = order;
    curve->dir.closed = int16_t(closed);
    curve->dir.noPoints = int(points.size());
    curve->points = VN_nurbsPointsAllocate(curve->dir.noPoints);
    for (size_t i = 0; i < points.size(); ++i)
        curve->points[i] = {points[i].x, points[i].y, points[i].z, 1, 0};
    curve->uniformity = VN_KNOTS_OPEN_UNIFORM;
    VN_knotsCrvReparametrization(curve);
    return curve;
}

// A thin box of this height that stands on the origin
VN_Mesh *pole(double height)
{
    // 400 sections of 8 points with a radius of 0.2, from the foot upwards. Points 0 and 4 lie
    // opposite each other in the lowest ring, and point i - 8 lies right below point i.
    return meshOver(8, 400, /*round=*/true,
                    [=](double round, double up) { return turned(round, 0.2, up * height); });
}

} // namespace

// A circle of radius 5 in the XY plane. The model keeps its dimensions across the curve, and a model longer than the
// curve goes round it again.
TEST_F(Fittings, BendAModelAlongACurve)
{
    std::vector<VN_Vector> circle;
    // 48 points, 7.5 degrees apart. The circle is about 31.4 long, so the pole of 50 goes round it
    // about 1.6 times.
    for (int i = 0; i < 48; ++i)
        circle.push_back(vector(5 * cos(i * M_PI / 24), 5 * sin(i * M_PI / 24), 0));
    VN_Spline *spline = splineThrough(circle);
    spline->closed = 1;
    VN_splineTouch(spline);
    const std::pair<VN_ModelType, void *> curves[] = {
        {VN_MODELTYPE_SPLINE, spline}, {VN_MODELTYPE_NURBS_CURVE, nurbsThrough(circle, 4, true)}};

    for (const auto &[type, geometry] : curves) {
        SCOPED_TRACE(type);
        __VN_Model *curve = add("curve", type, geometry), *model = add("pole", VN_MODELTYPE_MESH, pole(50));
        const VN_Vector offset = {0, 0, 7};
        // The curve is lifted before the model is bent, so the model must take account of the
        // place of the curve in the world.
        VN_modelSetTranslation(curve, &offset, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
        bendAlong(model, curve);

        VN_Vector before = {};
        for (const VN_Vector &point : pointsOf(model)) {
            // The distance of a point from the circle, measured across it: outwards in the XY
            // plane, and up from z = 7. It must still be the radius of the pole.
            const double out = std::hypot(point.x, point.y) - 5, up = point.z - 7;
            ASSERT_NEAR(0.2, std::hypot(out, up), 0.02);
            before = point;
        }
        ASSERT_TRUE(std::isfinite(before.x));
        const std::vector<VN_Vector> points = pointsOf(model);
        // Neighbouring rings are 50 / 400 = 0.125 apart along the curve. A point 0.2 outside or
        // inside the circle is 4 % further from its neighbour or nearer to it, which the tolerance
        // allows.
        for (size_t i = 8; i < points.size(); ++i)
            ASSERT_NEAR(50.0 / 400, length(points[i] - points[i - 8]), 0.01) << i;
        expectNormalsPerpendicular(static_cast<VN_Mesh *>(model->definition), 0.5f);
    }
}

// A jewel in metres is no flat model.
TEST_F(Fittings, GiveSmallModelsTheSameShareAsLargeOnes)
{
    // The first fit has to choose the same scale for both units: 0.8 * 5 = 4 units, a fifth of the
    // curve of 20. For the surface the scale grows as the cube shrinks, from 0.6 to 600. A fixed
    // threshold would take the pole of 0.005 for flat.
    for (const float unit : {1.0f, 0.001f}) {
        __VN_NurbsCrv *line = nurbsThrough({{0, 0, 0}, {0, 20 * unit, 0}}, 2);
        __VN_Model *curve = add("curve", VN_MODELTYPE_NURBS_CURVE, line),
                   *model = add("pole", VN_MODELTYPE_MESH, pole(5 * unit));
        ASSERT_TRUE(vn_modelFitToCurve(model, curve, /*branch=*/0));
        EXPECT_NEAR(model->nodeSplFit->scaling.y, 0.8f, 1e-3f) << unit;

        __VN_Model *sheet = add("sheet", VN_MODELTYPE_NURBS_SURFACE, VN_nurbsGrid(2, 2, unit, unit, 2, 2)),
                   *other = add("cube", VN_MODELTYPE_MESH, VN_meshCube({unit, unit, unit}, {0, 0, 0}));
        ASSERT_TRUE(vn_modelFitToSurface(other, sheet, /*branch=*/0));
        EXPECT_NEAR(other->nodePtchFit->scaling.y * unit, 0.6f, 1e-3f) << unit;
    }
}

// The curve is 2 long up to its corner and 4 from there. A distance of 4 is therefore 2 above the
// corner, and 7.5 is 1.5 beyond the end in its last direction. Negative distances run backwards
// from the start: -3 gives x = 1 - 3.
TEST_F(Fittings, RunOnStraightBeyondAnOpenCurve)
{
    __VN_Model *curve =
        add("curve", VN_MODELTYPE_NURBS_CURVE, nurbsThrough({{1, 0, 0}, {3, 0, 0}, {3, 4, 0}}, 2));
    // Lives on the stack and belongs to no model, so the frames that the first call allocates in
    // it are freed at the end of the test.
    VN_SplFitting fitting = {};
    fitting.curve = curve;
    const struct {
        float distance;
        VN_Vector position;
    } cases[] = {{-3, {-2, 0, 0}}, {0, {1, 0, 0}}, {1, {2, 0, 0}},
                 {4, {3, 2, 0}},   {6, {3, 4, 0}}, {7.5f, {3, 5.5f, 0}}};
    for (const auto &c : cases) {
        VN_Vector position;
        VN_Coordsys frame;
        VN_curveDistanceToValueFrenet(&fitting, c.distance, &position, &frame);
        // A flat curve has the normal of its plane
        expectNear({position, frame.xAxis}, {c.position, VN_zAxis}, 1e-3f);
    }
    free(fitting.frames);
}

// Slopes are laid over a surface of another size. Their normals must be those of the new shape.
TEST_F(Fittings, LayAModelOverASurface)
{
    // A surface with parameters from 0 to 1, of 20 by 10 units, in the plane z = 3
    VN_NurbsSrf *sheet = VN_nurbsSrfAllocate();
    sheet->uDir.order = sheet->vDir.order = 2;
    sheet->uDir.noPoints = sheet->vDir.noPoints = 2;
    sheet->noPoints = 4;
    sheet->points = VN_nurbsPointsAllocate(4);
    // The first parameter runs along X and the second along Y. The patch below numbers its corners
    // the other way round, yet they describe the same rectangle.
    for (int i = 0; i < 4; ++i)
        sheet->points[i] = {20.0 * (i % 2), 10.0 * (i / 2), 3, 1, 0};
    sheet->uniformity = VN_KNOTS_UNIFORM;
    VN_knotsSrfReparametrization(sheet);

    VN_Patch *patch = VN_patchAllocate();
    patch->uType = patch->vType = VN_SPLINETYPE_LINEAR;
    patch->uNbPoints = patch->vNbPoints = 2;
    patch->points = static_cast<VN_Hvector *>(VN_calloc(4, sizeof(VN_Hvector)));
    patch->pointFlags = static_cast<uint16_t *>(VN_calloc(4, sizeof(uint16_t)));
    for (int i = 0; i < 4; ++i)
        patch->points[i] = {20.0f * float(i / 2), 10.0f * float(i % 2), 3, 1};
    VN_patchUpdateMatrix(patch);
    VN_patchUpdateSurface(patch);

    const std::pair<VN_ModelType, void *> surfaces[] = {{VN_MODELTYPE_NURBS_SURFACE, sheet},
                                                        {VN_MODELTYPE_PATCH, patch}};
    for (const auto &[type, geometry] : surfaces) {
        SCOPED_TRACE(type);
        __VN_Model *surface = add("surface", type, geometry),
                   *model = add("model", VN_MODELTYPE_MESH, octahedron(0.7, 2));
        VN_PtchFitting *fitting = layOver(model, surface);
        // Half of the parameter range each way, which puts the origin of the model at the middle
        // of the surface.
        fitting->translation = {0.5f, 0, 0.5f};
        VN_pfittingUpdateMatrix(fitting);

        // The sides of the model lie beyond the border. Its height points along dS/dv x dS/du, here -Z.
        std::vector<VN_Vector> expected = pointsOf(model);
        // Has to be worked out before the update, while the model still has its undeformed points.
        // X and Z of the model become the two parameters and Y the height. An x of 0.7, for
        // example, lands at 20 * 1.2 = 24, past the border at 20.
        for (VN_Vector &point : expected)
            point = {20 * (point.x + 0.5f), 10 * (point.z + 0.5f), 3 - point.y};
        VN_modelUpdateDependency(model, nullptr);
        expectNear(pointsOf(model), expected);
        expectNormalsPerpendicular(static_cast<VN_Mesh *>(model->definition));

        // The state is saved before the fitting changes, so that the undo below finds it. A step
        // of -0.3 in the parameter is 0.3 * 20 = 6 units along X.
        VN_modelSaveHistoryTransform(VN_findGlData(list, model, VN_GRAF_MODEL), VN_SONS_STAY,
                                     VN_POINTS_FOLLOW, VN_TRSFTARGET_SURFACE_DEFORM);
        fitting->translation.x = 0.2f;
        VN_pfittingUpdateMatrix(fitting);
        // A changed fitting has to be marked, after its matrix is updated and before the model is
        // evaluated again.
        VN_patchFitTouch(model, /*branch=*/0);
        VN_modelUpdateDependency(model, nullptr);
        EXPECT_NEAR(pointsOf(model)[0].x, expected[0].x - 6, 1e-3f);
        EXPECT_EQ(VN_historyUndoRedo(VN_UNDO), 1);
        expectNear(pointsOf(model), expected);
    }
}

// A globe of radius 5 with poles. A model laid over it keeps its height everywhere, and may go round several times.
// Heights point along dS/dv x dS/du: inwards for the NURBS surface, outwards for the patch.
TEST_F(Fittings, GoRoundAClosedSurfaceAndOverItsPoles)
{
    const auto globe = [](double round, double up) { return onSphere(round, up, 5); };
    VN_NurbsSrf *srf = nurbsRound(24, 15, globe);
    // `round` and `up` are the extent of the parameters in each direction, and differ between the
    // two kinds. The shell has a height of 1, so it lies at 5 - 1 = 4 from the centre on the
    // inside or 5 + 1 = 6 on the outside.
    const struct {
        __VN_Model *surface;
        double round, up, radius;
    } cases[] = {{add("nurbs", VN_MODELTYPE_NURBS_SURFACE, srf), srf->uDir.end - srf->uDir.start,
                  srf->vDir.end - srf->vDir.start, 4},
                 {add("patch", VN_MODELTYPE_PATCH, patchRound(24, 17, globe)), 24, 14, 6}};

    for (const auto &c : cases)
        for (const int turns : {0, 3, -2}) {
            // Covers the globe once, moved by whole turns. With 3, the parameter runs from three
            // to four times the range, and with -2 it begins below zero. Both have to be wrapped
            // round, with the same result as 0.
            const auto shell = [&](double x, double y) { return vector(c.round * (x + turns), 1, c.up * y); };
            __VN_Model *model = add("shell", VN_MODELTYPE_MESH, meshOver(24, 10, /*round=*/false, shell));
            layOver(model, c.surface);
            VN_modelUpdateDependency(model, nullptr);
            for (const VN_Vector &point : pointsOf(model))
                ASSERT_NEAR(c.radius, length(point), 0.1) << c.surface->name << ", " << turns;
        }
}

// The carriers in turn: a curve of no length, one without points, a mesh in place of a curve, a
// model without geometry, and a curve that is to follow itself. Each is tried as a surface, too.
// The model must keep its points rather than get undefined ones or end in a loop.
TEST_F(Fittings, LeaveTheGeometryAloneWhereNothingCanBeSaid)
{
    __VN_Model *point = add("point", VN_MODELTYPE_SPLINE,
                            splineThrough({{1, 1, 1}, {1, 1, 1}, {1, 1, 1}, {1, 1, 1}})),
               *empty = add("empty", VN_MODELTYPE_NURBS_CURVE, VN_nurbsCrvAllocate()),
               *noCurve = add("mesh", VN_MODELTYPE_MESH, pole(1)), *nothing = newModel("nothing"),
               *itself = add("itself", VN_MODELTYPE_SPLINE,
                             splineThrough({{0, 0, 0}, {1, 1, 1}, {1, 2, 1}, {4, 2, 1}}));
    for (__VN_Model *curve : {point, empty, noCurve, nothing, itself}) {
        SCOPED_TRACE(curve->name);
        __VN_Model *model = curve == itself ? itself : add("model", VN_MODELTYPE_MESH, pole(3));
        const std::vector<VN_Vector> before = pointsOf(model);
        bendAlong(model, curve);
        expectNear(pointsOf(model), before, 1e-6f);
        layOver(model, curve);
        VN_modelReadjustDefinition(model);
        expectNear(pointsOf(model), before, 1e-6f);
    }
}

// Two poles move along the same curve, which also moves.
TEST_F(Fittings, FollowTheirCurvesInEveryFrame)
{
    // The curve moves along X by 10 per unit of time, and the two poles move along it at speeds of
    // 2 and 4. Both movements have to add up in each frame.
    __VN_Model *curve = add("curve", VN_MODELTYPE_NURBS_CURVE, nurbsThrough({{0, 0, 0}, {0, 9, 0}}, 2));
    animate(curve, VN_FCV_MODEL_TRANSLATION_X, {{0, 0}, {1, 10}});
    std::vector<__VN_Model *> poles;
    for (const float speed : {2.0f, 4.0f}) {
        poles.push_back(add("pole", VN_MODELTYPE_MESH, pole(1)));
        bendAlong(poles.back(), curve);
        animate(poles.back(), VN_FCV_NODE_CURVE_FITTING_TRANSLATION_Y, {{0, 0}, {1, speed}});
    }

    // The last time goes back to the start, so the result may not depend on the frame before.
    for (const float time : {0.5f, 1.0f, 0.0f}) {
        at(time);
        for (int i : {0, 1}) {
            const std::vector<VN_Vector> points = pointsOf(poles[i]);
            // The middle between two opposite points of the lowest ring, which is where the axis
            // of the pole starts.
            const VN_Vector foot = 0.5f * (points[0] + points[4]);
            EXPECT_LT(length(foot - VN_Vector{10 * time, 2.0f * float(i + 1) * time, 0}), 1e-3f) << time;
        }
    }
    // The two models must not make each other's frames of the curve anew.
    EXPECT_TRUE(poles[0]->nodeSplFit->frames && poles[1]->nodeSplFit->frames);

    // A copy has the deformation and its curves, and keeps them when the original loses its deformation.
    __VN_Model *copy = add("copy", VN_MODELTYPE_MESH, pole(1));
    vn_deformationCopyFromSetup(poles[1], copy, {});
    // The first removal reports that there was a fitting, the second that there was none left. The
    // pole then returns to its own shape with its foot at 0, while the copy goes on to 2 * 2 = 4
    // at time 1.
    EXPECT_EQ(1, VN_modelRemoveFitting(poles[1], /*isCurve=*/1, /*branch=*/0));
    EXPECT_EQ(0, VN_modelRemoveFitting(poles[1], /*isCurve=*/1, /*branch=*/0));
    at(1);
    EXPECT_NEAR(4, pointsOf(copy)[0].y, 1e-3f);
    EXPECT_NEAR(0, pointsOf(poles[1])[0].y, 1e-3f);
}

// The pole comes first in the scene, but the curve that it follows must be bent before it.
TEST_F(Fittings, FollowACurveThatIsBentInTheSameFrame)
{
    __VN_Model *model = add("pole", VN_MODELTYPE_MESH, pole(1)),
               *middle = add("middle", VN_MODELTYPE_NURBS_CURVE, nurbsThrough({{0, 0, 0}, {0, 4, 0}}, 2)),
               *last = add("last", VN_MODELTYPE_SPLINE,
                           splineThrough({{-9, 0, 0}, {0, 0, 0}, {9, 0, 0}, {30, 0, 0}}));
    bendAlong(model, middle);
    bendAlong(middle, last);
    animate(middle, VN_FCV_NODE_CURVE_FITTING_TRANSLATION_Y, {{0, 0}, {1, 8}});
    // The times jump about, so a pole that used `middle` as it was in the frame before would show.
    // At 0.25 its foot belongs at x = 2, but the former frame would put it at 8.
    for (const float time : {1.0f, 0.25f, 0.5f}) {
        at(time);
        const std::vector<VN_Vector> points = pointsOf(model);
        EXPECT_LT(length(0.5f * (points[0] + points[4]) - VN_Vector{8 * time, 0, 0}), 1e-2f) << time;
    }
}

// The points of a model and its descendants, in world coordinates
static std::vector<VN_Vector> worldPoints(__VN_Model *root)
{
    std::vector<VN_Vector> points;
    // Begins with the root itself and goes through its descendants in the order of the hierarchy.
    // A model and its copy therefore give their points in the same order and can be compared one
    // by one.
    for (__VN_Model *model = root; model; model = VN_modelNextSon(root, model))
        for (VN_Vector point : pointsOf(model)) {
            VN_vectorMultiplyMatrix(&point, model->latdep->gmat, &point, /*count=*/1);
            points.push_back(point);
        }
    return points;
}

// A deformer that is copied with the model bends the copy, too. Without it, the copy keeps the deformed shape as its
// own.
TEST_F(Fittings, ACopyLooksAsItsOriginalWhicheverDeformersItGets)
{
    const VN_DuplicSettings former = VN_glbDuplic;
    // A box of eight points with one corner pulled out of place, so that the lattice really
    // deforms what lies in it. The model takes the lattice over.
    const auto putIntoLattice = [](__VN_Model *model, bool branch) {
        VN_Lattice *lattice = VN_latticeInitialize(2, 2, 2, VN_LATINTERP_LINEAR, VN_LATINTERP_LINEAR,
                                                   VN_LATINTERP_LINEAR, {-2, -1, -2}, {2, 4, 2});
        lattice->points[7] = lattice->points[7] + VN_Vector{1, 1, 0};
        vn_modelPutIntoLattice(model, branch, lattice);
    };
    for (const bool latticeAbove : {false, true})
        for (const bool twoShapes : {false, true})
            for (const int copied : {0, 1, 2, 3}) {
                // `copied` is read as two bits below: 1 stands for the lattices, 2 for the
                // fittings and 3 for both. With 0, the copy gets neither and must keep the
                // deformed points as its own shape.
                SCOPED_TRACE(testing::Message() << "lattice above: " << latticeAbove
                                                << ", two shapes: " << twoShapes << ", copied: " << copied);
                __VN_Model *curve =
                    add("curve", VN_MODELTYPE_SPLINE, splineThrough({{0, 0, 0}, {0, 3, 1}, {1, 5, 3}}));
                __VN_Model *father = add("father", VN_MODELTYPE_MESH, octahedron(0.7, 2));
                __VN_Model *son = add("son", VN_MODELTYPE_MESH, octahedron(0.5, 1), father);
                if (twoShapes)
                    VN_modelAddDefinition(son, VN_MODELTYPE_MESH, octahedron(0.5, 3));
                const VN_Vector beside = {0.5f, 0, 0.5f};
                VN_modelSetTranslation(son, &beside, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
                putIntoLattice(son, false);
                bendAlong(son, curve);
                if (latticeAbove)
                    putIntoLattice(father, true);
                VN_modelUpdateDependency(father, nullptr);

                VN_glbDuplic.latticeDup = copied & 1;
                VN_glbDuplic.deformAnim = copied >> 1;
                // The copy is made first, then gets the place of the original and joins the scene.
                // Only then are its deformers taken over, and the update evaluates it.
                __VN_Model *copy = VN_modelCopy(father, /*father=*/nullptr);
                VN_modelCopyTransformation(father, copy);
                VN_graflistAddData(list, copy, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
                VN_modelCopyFromSetup(father, copy);
                VN_modelUpdateDependency(copy, nullptr);
                models.push_back(copy);
                expectNear(worldPoints(copy), worldPoints(father));
                for (__VN_Model *each : {son, copy->son}) {
                    VN_modelRemoveAllFittings(each);
                    VN_modelRemoveLattice(each, /*branch=*/0, /*updateDependents=*/0);
                }
            }
    VN_glbDuplic = former;
}

// The curve is copied with the branch, and the fitting in the copy must refer to that copy. As the
// copied branch is then moved away, a son still bound to the original curve wouldn't come out
// shifted by the same amount as the rest.
TEST_F(Fittings, ACopiedBranchBendsAlongItsOwnCurve)
{
    const int32_t former = std::exchange(VN_glbDuplic.deformAnim, 1);
    __VN_Model *father = add("father", VN_MODELTYPE_MESH, octahedron(0.7, 2));
    add("curve", VN_MODELTYPE_SPLINE, splineThrough({{0, 0, 0}, {0, 3, 1}, {1, 5, 3}}), father);
    __VN_Model *son = add("son", VN_MODELTYPE_MESH, octahedron(0.5, 1), father);
    // Takes whichever of the two sons isn't the model itself, so the test doesn't depend on where
    // a new son is put in.
    bendAlong(son, father->son == son ? son->brother : father->son);

    __VN_Model *copy = VN_modelCopy(father, /*father=*/nullptr);
    VN_graflistAddData(list, copy, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    VN_modelCopyFromSetup(father, copy);
    models.push_back(copy);
    const VN_Vector away = {7, 0, 2};
    VN_modelSetTranslation(copy, &away, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    at(1);
    std::vector<VN_Vector> moved = worldPoints(father);
    for (VN_Vector &point : moved)
        point += away;
    expectNear(worldPoints(copy), moved);
    for (__VN_Model *part = copy; part; part = VN_modelNextSon(copy, part))
        VN_modelRemoveAllFittings(part);
    VN_modelRemoveAllFittings(son);
    VN_glbDuplic.deformAnim = former;
}

// Runs through fittings on a curve and on a surface, each for the model alone and for its branch.
// Removing the fitting has to remove the animation of its values, too. The same model serves for
// all four, so anything left behind would carry over into the next case.
TEST_F(Fittings, TakeTheirKeysAlong)
{
    __VN_Model *curve = add("curve", VN_MODELTYPE_SPLINE,
                            splineThrough({{0, 0, 0}, {2, 1, 0}, {5, 1, 0}, {9, 0, 0}})),
               *sheet = add("sheet", VN_MODELTYPE_PATCH,
                            patchRound(5, 6, [](double x, double y) { return vector(6 * x, 0, 5 * y); }));
    const struct {
        int branch, type;
        __VN_Model *carrier;
    } cases[] = {{0, VN_FCV_NODE_CURVE_FITTING_TRANSLATION_X, curve},
                 {1, VN_FCV_BRANCH_CURVE_FITTING_TRANSLATION_X, curve},
                 {0, VN_FCV_NODE_SURFACE_FITTING_TRANSLATION_X, sheet},
                 {1, VN_FCV_BRANCH_SURFACE_FITTING_TRANSLATION_X, sheet}};
    __VN_Model *model = add("pole", VN_MODELTYPE_MESH, pole(3));
    for (const auto &[branch, type, carrier] : cases) {
        ASSERT_TRUE((carrier == curve ? vn_modelFitToCurve : vn_modelFitToSurface)(model, carrier, branch))
            << type;
        // Taken as text with the fitting already in place but before its values are animated.
        // After the removal the text must be the same again.
        const std::string before = relations(vn_elementOf(model));
        fill(animate(model, type), {{0, 0}, {1, 0.5f}});
        EXPECT_NE(before, relations(vn_elementOf(model)));
        VN_modelRemoveAllFittings(model);
        EXPECT_EQ(before, relations(vn_elementOf(model))) << type;
    }
}
