/*
 * Works through the commands of the Model module as a user would: models are added and selected, a
 * scripted DialogUser answers the dialogs, and the resulting geometry, materials, clusters and
 * animation are checked. ModelCommand prepares the scene, the history and this user, and
 * modelMadeBy runs a command and finds the model it has added. Expected values are worked out by
 * hand or taken from accepted texts. Many commands read global settings such as VN_glbDuplic and
 * VN_glbManip, which the tests set and put back. Undo is checked often, so the history is active
 * throughout.
 */
#include "dialogs/animated_boolean_settings.h"
#include "dialogs/arc.h"
#include "dialogs/assign_2d_texture.h"
#include "dialogs/circle.h"
#include "dialogs/cleanup.h"
#include "dialogs/convert_curve.h"
#include "dialogs/convert_face.h"
#include "dialogs/convert_patch.h"
#include "dialogs/cube.h"
#include "dialogs/cut_nurbs_curve.h"
#include "dialogs/cylinder.h"
#include "dialogs/extract_curve.h"
#include "dialogs/extrusion.h"
#include "dialogs/grid.h"
#include "dialogs/merge_nurbs.h"
#include "dialogs/merge_options.h"
#include "dialogs/nurbs_drawing_settings.h"
#include "dialogs/nurbs_parametrisation.h"
#include "dialogs/plane_intersection.h"
#include "dialogs/randomize.h"
#include "dialogs/revolution.h"
#include "dialogs/rounding.h"
#include "dialogs/sphere.h"
#include "dialogs/spiral.h"
#include "dialogs/subdivide.h"
#include "dialogs/subdivide_nurbs_curve.h"
#include "dialogs/symmetry_plane.h"
#include "dialogs/text_3d.h"
#include "dialogs/texture_file_2d.h"
#include "dialogs/torus.h"
#include "editor/geometry/curve_command.h"
#include "editor/geometry/model_command.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <iomanip>
#include <set>
#include <sstream>
#include <tuple>
#include <utility>

#include "core/anim/element_anim.h"
#include "core/anim/fcurve_types.h"
#include "core/construction/boolean_relation.h"
#include "core/construction/surface_of_curves.h"
#include "core/database/playctrl.h"
#include "core/database/relation_types.h"
#include "core/database/reldata.h"
#include "core/database/sceneelem.h"
#include "core/database/settings.h"
#include "core/deform/cluster.h"
#include "core/deform/envelope.h"
#include "core/deform/fitting.h"
#include "core/deform/lattice.h"
#include "core/deform/shape.h"
#include "core/geometry/boolean.h"
#include "core/geometry/fitting.h"
#include "core/geometry/mesh.h"
#include "core/geometry/mesh/mesh_edit.h"
#include "core/geometry/primitive.h"
#include "core/geometry/revolution/revolve.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/constraint.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/matter/camera.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/model/edited_models.h"
#include "core/model/history.h"
#include "core/model/instance.h"
#include "core/model/model_types.h"
#include "core/model/parenting.h"
#include "core/model/view.h"
#include "core/qstretch/quick_stretch.h"
#include "core/system/long_work.h"
#include "core/system/manipulation.h"
#include "core/system/scaling_method.h"
#include "core/system/status.h"
#include "core/system/status_log.h"
#include "core/system/temporary_value.h"
#include "core/system/text.h"
#include "draw/view_projection.h"
#include "editor/geometry/extrude_command.h"
#include "editor/geometry/mesh_command.h"
#include "editor/geometry/nurbs_command.h"
#include "editor/geometry/primitive_dialogs.h"
#include "editor/geometry/revolve_command.h"
#include "editor/model/duplicate.h"
#include "editor/ui/one_step.h"
#include "platform/irix/clock.h"
#include "tests/construction/curve_scene.h"
#include "tests/editor/dialog_user.h"
#include "tests/one_command.h"
#ifndef LUMACAST_CHECKS // the sanitizers have an allocator of their own
#include "tests/refused_memory.h"
#endif

using namespace dialogs;

namespace
{
// A simulated user who works with the menus of the Model module
struct ModelCommand : CurveScene {
    void SetUp() override
    {
        CurveScene::SetUp();
        person.begin();
        VN_historySetActive(1);
    }
    void TearDown() override
    {
        // The history is emptied before the scene goes, while the models and materials of its
        // steps still exist.
        VN_historyDispose();
        VN_historySetActive(0);
        person.end();
        disposeMaterials();
        CurveScene::TearDown();
    }

    // Runs a command and returns the model that it has added and selected, or null if there is none.
    __VN_Model *modelMadeBy(void (*command)(), const std::deque<DialogUser::Action> &actions)
    {
        // One dialog with these actions is queued. Assigning replaces whatever a former command
        // has left unanswered.
        person.dialogs = {actions};
        return modelMadeBy(command);
    }
    // Compares the list with models, which has the roots known so far, and adds new ones to it.
    // The result is null if no root was added, if several were, or if none is selected. A command
    // that makes two models therefore can't be checked with this.
    __VN_Model *modelMadeBy(void (*command)())
    {
        const size_t before = models.size();
        command();
        __VN_Model *selected = nullptr;
        // Models with a father are passed over, since they belong to a root that is counted
        // already.
        for (const __VN_GrafNode *node = list->first; node; node = node->next) {
            __VN_Model *model = vn_modelOf(node);
            if (!model || model->father)
                continue;
            if (std::find(models.begin(), models.end(), model) == models.end())
                models.push_back(model);
            if (node->selected) {
                EXPECT_FALSE(selected);
                selected = model;
            }
        }
        return models.size() == before + 1 ? selected : nullptr;
    }
    // The cast isn't checked, so the model must be a mesh. Ask again after a command rather than
    // keeping the pointer, because a command may put another mesh in its place.
    static VN_Mesh *meshOf(const __VN_Model *model) { return static_cast<VN_Mesh *>(model->definition); }

    DialogUser person;
};

using User = DialogUser;

const Points square = {{0, 0, 0}, {2, 0, 0}, {2, 2, 0}, {0, 2, 0}};

VN_Face *faceOf(const Points &contour)
{
    // The contour has to be closed. The spline itself is freed on return, and the caller owns the
    // face until a model takes it.
    const vn_SplinePtr curve(splineOf(VN_SPLINETYPE_LINEAR, contour, /*closed=*/true));
    VN_Face *face = VN_faceAllocate();
    VN_splineTransfer(curve.get(), &face->contour);
    return face;
}
} // namespace

TEST_F(ModelCommand, EachPrimitiveIsWhatTheDialogSays)
{
    // Where points is 0, the number of points isn't compared and the accepted text alone decides.
    struct Case {
        void (*command)();
        std::deque<User::Action> actions;
        VN_ModelType type;
        size_t points;
    };
    const User::Action ok = {cube::OK}; // the other dialogs have it at the same place
    // The order of the cases counts, because the dialogs keep their settings: the third sphere
    // relies on the second. For the first sphere, -8 is taken as 8, and 8 steps round with 6 along
    // give five rings of eight and two poles, 42 points. The grid has 2 by 3 cells and so 3 * 4
    // points, whatever kind was shown when the counts were typed.
    const Case cases[] = {
        {VN_dialogGetCube, {ok}, VN_MODELTYPE_MESH, 8},
        {VN_dialogGetIcosahedron, {ok}, VN_MODELTYPE_MESH, 12},
        {VN_dialogGetSphere,
         {User::typedThen(sphere::U_STEPS, "-8", sphere::MESH),
          User::typedThen(sphere::V_STEPS, "6", sphere::OK)},
         VN_MODELTYPE_MESH,
         8 * 5 + 2},
        {VN_dialogGetSphere,
         {{sphere::U_DEGREE_2}, User::typedThen(sphere::U_STEPS, "8", sphere::OK)},
         VN_MODELTYPE_NURBS_SURFACE,
         0},
        {VN_dialogGetSphere, {ok}, VN_MODELTYPE_NURBS_SURFACE, 0}, // with the former settings
        {VN_dialogGetCircle,
         {{circle::CARDINAL}, User::typedThen(circle::STEPS, "9", circle::OK)},
         VN_MODELTYPE_SPLINE,
         9},
        {VN_dialogGetRectGrid,
         {{grid::PATCH},
          User::typedThen(grid::U_COUNT, "2", grid::MESH),
          {grid::PATCH},
          User::typedThen(grid::V_COUNT, "3", grid::OK)},
         VN_MODELTYPE_PATCH,
         3 * 4},
        {VN_dialogGetTetrahedron, {ok}, VN_MODELTYPE_MESH, 4},
        {VN_dialogGetOctahedron, {ok}, VN_MODELTYPE_MESH, 6},
        {VN_dialogGetDodecahedron, {ok}, VN_MODELTYPE_MESH, 20},
        {VN_dialogGetCone, {User::typedThen(cylinder::RADIUS, "3", cylinder::OK)}, VN_MODELTYPE_MESH, 0},
        {VN_dialogGetTorus,
         {{torus::MESH}, User::typedThen(torus::U_STEPS, "5", torus::OK)},
         VN_MODELTYPE_MESH,
         0},
        {VN_dialogGetSquare, {ok}, VN_MODELTYPE_SPLINE, 4},
        {VN_dialogGetArc,
         {User::typedThen(arc::START, "30", arc::TYPES + 1), User::typedThen(arc::END, "120", arc::OK)},
         VN_MODELTYPE_SPLINE,
         0},
        {VN_dialogGetSpiral,
         {{spiral::NURBS},
          User::typedThen(spiral::HEIGHT, "7", spiral::END_RADIUS),
          User::typedThen(spiral::START, "90", spiral::OK)},
         VN_MODELTYPE_NURBS_CURVE,
         0},
        {VN_dialogGetNull, {}, VN_MODELTYPE_NULL, 0},
    };
    // The first points, and the sum of all
    const auto text = [](const Points &points) {
        VN_Vector sum = {};
        std::ostringstream out;
        out << std::fixed << std::setprecision(2) << points.size() << " points:";
        const auto add = [&](const VN_Vector &point) {
            // Values that would be printed as 0.00 are written as 0, so that rounding can't turn
            // them into -0.00 and change the text.
            for (const float value : {point.x, point.y, point.z})
                out << " " << (std::fabs(value) < 0.005f ? 0 : value);
        };
        for (size_t i = 0; i < points.size(); ++i) {
            // The weight i + 1 makes the sum depend on the order. Points 1 and 2 exchanged would
            // give the same plain sum, but not the same weighted one.
            sum += float(i + 1) * points[i];
            if (i < 3)
                add(points[i]), out << ",";
        }
        add(sum);
        return out.str() + "\n";
    };
    for (const Case &test : cases) {
        SCOPED_TRACE(&test - cases);
        const __VN_Model *model = modelMadeBy(test.command, test.actions);
        ASSERT_TRUE(model);
        EXPECT_EQ(model->type, test.type);
        if (test.points) {
            EXPECT_EQ(pointsOf(model).size(), test.points);
        }
        // A null model has no geometry, so it adds nothing to the text.
        if (model->definition)
            addToAccepted(text(pointsOf(model)));
    }
}

// The accepted text says what follows in each dialog, and what is kept for the next time.
TEST_F(ModelCommand, EachControlOfADialogCounts)
{
    // Where a command needs more than a dialog to succeed, cancel stands in the place of ok, so
    // that the controls are tried without anything being built.
    const struct {
        void (*command)();
        int dialog, ok, cancel;
    } cases[] = {
        {VN_dialogGetSphere, sphere::DIALOG, sphere::OK, sphere::CANCEL},
        {VN_dialogGetRectGrid, grid::DIALOG, grid::OK, grid::CANCEL},
        {VN_dialogGetTorus, torus::DIALOG, torus::OK, torus::CANCEL},
        {VN_dialogGetCylinder, cylinder::DIALOG, cylinder::OK, cylinder::CANCEL},
        {VN_dialogGetCircle, circle::DIALOG, circle::OK, circle::CANCEL},
        {VN_dialogGetArc, arc::DIALOG, arc::OK, arc::CANCEL},
        {VN_dialogGetSpiral, spiral::DIALOG, spiral::OK, spiral::CANCEL},
        {vn_nurbsCrvSetup, nurbs_drawing_settings::DIALOG, nurbs_drawing_settings::CANCEL,
         nurbs_drawing_settings::CANCEL},
        {[] { vn_extrusion(); }, extrusion::DIALOG, extrusion::CANCEL, extrusion::CANCEL},
        {vn_revolution, revolution::DIALOG, revolution::CANCEL, revolution::CANCEL},
    };
    for (const auto &[command, dialog, ok, cancel] : cases) {
        SCOPED_TRACE(dialog);
        // The extrusion and the revolution work on what is selected, so every round gets a face of
        // its own. Right after add it is the last one in models.
        add("face", VN_MODELTYPE_FACE, faceOf(square));
        VN_selectGrafnode(list, VN_findGlData(list, models.back(), VN_GRAF_MODEL), VN_ONLY_NODE);
        person.dialogs = {User::eachControl(dialog, ok)};
        modelMadeBy(command);
        VN_graflistUnselectAll(list);
        // The command may have added and selected a model, so the first face, which is in the list
        // from the first round on, is selected instead.
        VN_selectGrafnode(list, VN_findGlData(list, models[0], VN_GRAF_MODEL), VN_ONLY_NODE);
        // The dialog is opened a second time and left at once, which shows the settings kept from
        // the first time.
        modelMadeBy(command, {{cancel}});
        // Answers that are left over would mean that one of the two dialogs hasn't opened.
        EXPECT_TRUE(person.dialogs.empty());
    }
}

TEST_F(ModelCommand, WhatCantBeBuiltIsRefused)
{
    EXPECT_FALSE(
        modelMadeBy(VN_dialogGetCone, {User::typedThen(cylinder::RADIUS, "0.000001", cylinder::OK)}));
    EXPECT_FALSE(modelMadeBy(VN_dialogGetTorus, {User::typedThen(torus::U_STEPS, "2", torus::OK)}));
    // Every kind of grid has its own way of being built, so no cells at all are tried with all
    // three.
    for (const int kind : {grid::MESH, grid::PATCH, grid::NURBS})
        EXPECT_FALSE(
            modelMadeBy(VN_dialogGetRectGrid, {{kind}, User::typedThen(grid::U_COUNT, "0", grid::OK)}));
    // Sets the count back
    EXPECT_FALSE(modelMadeBy(VN_dialogGetRectGrid,
                             {{grid::MESH}, User::typedThen(grid::U_COUNT, "10", grid::CANCEL)}));
    // This needs the count of 10 again, or the refusal would come from the missing cells and not
    // from the size of 0.
    EXPECT_FALSE(modelMadeBy(VN_dialogGetRectGrid, {User::typedThen(grid::SIZE_Z, "0", grid::OK)}));
    // 30000 by 100 steps make about three million polygons.
    person.readsMessages = true; // too many polygons cause a message
    EXPECT_FALSE(
        modelMadeBy(VN_dialogGetCylinder, {User::typedThen(cylinder::LONGITUDE, "30000", cylinder::LATITUDE),
                                           User::typedThen(cylinder::LATITUDE, "100", cylinder::OK)}));
    person.readsMessages = false;
    EXPECT_FALSE(modelMadeBy(VN_dialogGetCube, {{cube::CANCEL}}));
    // None of the refused commands may leave anything in the list.
    EXPECT_EQ(list->first, nullptr);

    // What can't be drawn with is told, and the dialog stays until it is right.
    using enum nurbs_drawing_settings::Item;
    // The accepted values below really change the settings, so the angle is kept here and put back
    // at the end.
    const int32_t angle = vn_nurbsAngleDiscontinuity;
    // The wrong value is followed by one that just fits. Exactly one message means that the first
    // was refused and the second was accepted in the same dialog.
    for (const auto &[field, wrong, right] :
         {std::tuple(ANGLE, "181", "180"), {ANGLE, "-1", "0"}, {TOLERANCE, "2", "0.5"}}) {
        person.asked.clear();
        person.dialogs = {{User::typedThen(field, wrong, nurbs_drawing_settings::OK),
                           User::typedThen(field, right, nurbs_drawing_settings::OK)}};
        vn_nurbsCrvSetup();
        EXPECT_EQ(person.asked.size(), 1u) << wrong;
    }
    // The last angle accepted was 0; the tolerance tried after it must not touch the angle.
    EXPECT_EQ(vn_nurbsAngleDiscontinuity, 0);
    vn_nurbsAngleDiscontinuity = angle;
}

TEST_F(ModelCommand, ABevelledCubeComesBackAsItWas)
{
    __VN_Model *cube = modelMadeBy(VN_dialogGetCube, {User::typedThen(cube::SIZE, "2", cube::OK)});
    ASSERT_TRUE(cube);
    // The amount is meant in world space: 0.3 there is 0.3 / 3 = 0.1 in the model, so corners at 1
    // give points at 0.9. The negative factor mirrors the cube, which must not turn its polygons
    // inside out.
    const VN_Vector size = {3, 3, -3}, none = {};
    VN_modelSetState(cube, &size, &none, &none); // mirrored, and larger in world space
    const std::vector<VN_Vector> before = pointsOf(cube);
    // Side 0 gets another material than the rest, to see which one the new polygons take.
    for (int i = 0; i < 6; ++i)
        meshOf(cube)->polygons[i].material = i == 0 ? 3 : 2;

    person.dialogs = {{User::typedThen(rounding::AMOUNT, "0.3", rounding::OK)}};
    vn_bevelPerform();
    // Each of the eight corners becomes three points, one for each side that met there.
    EXPECT_EQ(meshOf(cube)->nbVertices, 24);
    // The six sides stay, and every edge becomes a strip and every corner a triangle.
    EXPECT_EQ(meshOf(cube)->nbPolygons, 6 + 12 + 8);
    EXPECT_TRUE(VN_validMesh(meshOf(cube), /*verbose=*/1));
    for (const VN_Vector &point : pointsOf(cube)) {
        // A point of the bevelled cube lies in the plane of one side, at 1, and is set back by 0.1
        // in the other two directions, as in (1, 0.9, 0.9).
        int onSide = 0, inside = 0;
        for (const float coordinate : {point.x, point.y, point.z}) {
            onSide += std::fabs(std::fabs(coordinate) - 1) < 1e-4f;
            inside += std::fabs(std::fabs(coordinate) - 0.9f) < 1e-4f;
        }
        EXPECT_EQ(onSide, 1);
        EXPECT_EQ(inside, 2);
    }
    for (int i = 0; i < meshOf(cube)->nbPolygons; ++i) {
        const VN_Polygon &polygon = meshOf(cube)->polygons[i];
        // The cube lies around the origin, so a normal that points outwards has a positive product
        // with the place of any corner.
        EXPECT_GT(dot(polygon.normal, meshOf(cube)->vertices[polygon.nodes[0].vertex].position), 0);
        // Side 0 keeps its number and its material 3, while the strips and triangles around it all
        // have 2.
        EXPECT_EQ(polygon.material, i == 0 ? 3 : 2) << i;
    }

    EXPECT_EQ(VN_historyUndoRedo(VN_UNDO), 1);
    expectNear(pointsOf(cube), before);
}

TEST_F(ModelCommand, RoundingCutsTaggedCornersOnly)
{
    __VN_Model *cube = modelMadeBy(VN_dialogGetCube, {User::typedThen(cube::SIZE, "2", cube::OK)});
    // The target of manipulations is a global setting, which other tests rely on.
    const VN_Manipulation settings = VN_glbManip;
    VN_glbManip.target = VN_MANIP_TAG;
    // Nothing is queued for the user here, so a dialog that opened would find no answers.
    vn_roundSelection();
    EXPECT_EQ(meshOf(cube)->nbVertices, 8); // without a tag no dialog opens

    meshOf(cube)->vertices[2].flags |= VN_VERTEX_TAGGED;
    person.dialogs = {{User::typedThen(rounding::AMOUNT, "0.5", rounding::OK)}};
    vn_roundSelection();
    // The tagged corner goes and three points take its place: 8 - 1 + 3 = 10.
    EXPECT_EQ(meshOf(cube)->nbVertices, 7 + 3);
    EXPECT_EQ(meshOf(cube)->nbPolygons, 6 + 3 + 1);
    VN_glbManip = settings;
}

TEST_F(ModelCommand, CleanupTakesMeshesOnly)
{
    using enum dialogs::cleanup::Item;
    __VN_Model *grid = modelMadeBy(VN_dialogGetRectGrid, {{grid::MESH}, {grid::OK}});
    const int vertices = meshOf(grid)->nbVertices;
    person.dialogs = {{User::typed(ANGLE, "1"), {OK}}};
    vn_cleanupSelection(); // it is flat: one polygon with four corners remains
    EXPECT_LT(meshOf(grid)->nbVertices, vertices);
    EXPECT_TRUE(VN_validMesh(meshOf(grid), /*verbose=*/1));
    EXPECT_EQ(VN_historyUndoRedo(VN_UNDO), 1);
    EXPECT_EQ(meshOf(grid)->nbVertices, vertices);

    // The null model is now the selected one, and it has no polygons that could be cleaned up.
    modelMadeBy(VN_dialogGetNull);
    person.readsMessages = true;
    vn_cleanupSelection();
    person.readsMessages = false;
    ASSERT_EQ(person.asked.size(), 1u);
    // The sentence has 42 characters. What the user was shown after it isn't compared.
    EXPECT_EQ(person.asked[0].substr(0, 42), "A cleanup can only be performed on a mesh.");
}

TEST_F(ModelCommand, SurfacesBecomeMeshesWithTheirShape)
{
    using enum dialogs::convert_patch::Item;
    constexpr auto TO_MESH = TARGETS; // the first button of the row
    for (const int kind : {sphere::PATCH, sphere::NURBS}) {
        __VN_Model *ball = modelMadeBy(VN_dialogGetSphere, {{kind}, {sphere::OK}});
        ASSERT_TRUE(ball);
        const VN_ModelType type = ball->type;

        // The number of polygons made by the user is limited, which is reported.
        const int limit = std::exchange(VN_nbPolMax, 10);
        person.readsMessages = true;
        person.dialogs = {{{TO_MESH}, {OK}}};
        vn_convert();
        EXPECT_EQ(ball->type, type);
        person.readsMessages = false;
        VN_nbPolMax = limit;

        person.dialogs = {{{TO_MESH}, {OK}}};
        vn_convert();
        // A NURBS surface may be converted without this dialog, and its queued answers must not
        // reach the next command.
        person.dialogs.clear();
        ASSERT_EQ(ball->type, VN_MODELTYPE_MESH);
        EXPECT_TRUE(VN_validMesh(meshOf(ball), /*verbose=*/1));
        // The radius is 5. The tolerance is wide because a surface of few patches only comes near
        // to a sphere.
        for (const VN_Vector &point : pointsOf(ball))
            EXPECT_NEAR(length(point), 5, 0.8f);
        EXPECT_EQ(VN_historyUndoRedo(VN_UNDO), 1);
        EXPECT_EQ(ball->type, type);
    }
}

// On its own, the second shape would be cut along the other diagonal.
TEST_F(ModelCommand, AllShapesGetTheSameTriangles)
{
    // A grid of one cell with one corner pushed in. Corner 0 or 1 gives two shapes with the same
    // four vertices but their bays at different corners, so each would choose its own diagonal.
    const auto dart = [](int corner) {
        VN_Mesh *mesh = VN_meshGrid(1, 1, 10, 10);
        VN_Vector &pushedIn = mesh->vertices[corner].position;
        // The factor -0.5 takes the corner through the origin to the other side, and the lift of
        // corner + 1 bends the quadrangle out of its plane.
        pushedIn = pushedIn * -0.5f + VN_Vector{0, float(corner + 1), 0};
        VN_meshComputesPolygonNormal(mesh, VN_MESH_ALL);
        return mesh;
    };
    __VN_Model *model = add("dart", VN_MODELTYPE_MESH, dart(0));
    VN_modelAddDefinition(model, VN_MODELTYPE_MESH, dart(1));
    VN_selectGrafnode(list, VN_findGlData(list, model, VN_GRAF_MODEL), VN_ONLY_NODE);
    inOneCommand(vn_convert);
    const auto *first = static_cast<VN_Mesh *>(model->data[0]);
    for (const int shape : {0, 1}) {
        const auto *mesh = static_cast<VN_Mesh *>(model->data[shape]);
        // The conversion works on the model's own meshes, so a new dart is made to compare the
        // positions with.
        const vn_MeshPtr former(dart(shape));
        ASSERT_EQ(2, mesh->nbPolygons);
        for (int i = 0; i < 4; ++i)
            EXPECT_LT(length(mesh->vertices[i].position - former->vertices[i].position), 1e-5f) << shape << i;
        for (int i = 0; i < 2; ++i) {
            const VN_Polygon &triangle = mesh->polygons[i];
            VN_Vector corners[3];
            for (int k = 0; k < 3; ++k) {
                // The triangles of the first shape are the rule for both, down to the order of
                // their corners.
                EXPECT_EQ(first->polygons[i].nodes[k].vertex, triangle.nodes[k].vertex) << shape;
                corners[k] = mesh->vertices[triangle.nodes[k].vertex].position;
            }
            // The corners are the same, but their places aren't, so every shape needs normals
            // computed from its own positions.
            const VN_Vector normal = cross(corners[1] - corners[0], corners[2] - corners[0]);
            EXPECT_LT(length(triangle.normal - normal * (1 / length(normal))), 1e-4f) << shape << i;
        }
    }
}

// Models that lie on the surface must be named before it is converted.
TEST_F(ModelCommand, SurfacesThatOthersLieOnAreConvertedOnRequest)
{
    using enum dialogs::convert_patch::Item;
    constexpr auto TO_MESH = TARGETS; // the first button of the row
    for (const int kind : {sphere::PATCH, sphere::NURBS}) {
        __VN_Model *ball = modelMadeBy(VN_dialogGetSphere, {{kind}, {sphere::OK}});
        const VN_ModelType type = ball->type;
        __VN_Model *stud = add("stud", VN_MODELTYPE_MESH, VN_meshCube({1, 1, 1}, {-1, 0, -1}));
        // The stud is bent along the ball from now on. Its points at time 1 are the reference for
        // what an undo has to bring back.
        ASSERT_TRUE(vn_modelFitToSurface(stud, ball, /*branch=*/0));
        at(1);
        const Points bent = pointsOf(stud);

        // Answer 1 keeps the surface, 0 converts it. The question has to name the stud, and only a
        // patch has a dialog before it.
        const auto convert = [&](int answer) {
            person.dialogs.clear();
            if (type == VN_MODELTYPE_PATCH)
                person.dialogs = {{{TO_MESH}, {OK}}};
            person.answers = {answer};
            inOneCommand(vn_convert);
            ASSERT_FALSE(person.asked.empty());
            EXPECT_NE(person.asked.back().find("stud"), std::string::npos) << person.asked.back();
        };
        convert(1);
        EXPECT_EQ(ball->type, type);
        // Another time than before makes the scene compute the stud anew. It must still follow the
        // ball, as the conversion was declined.
        at(5);
        expectNear(pointsOf(stud), bent);
        convert(0);
        EXPECT_EQ(ball->type, VN_MODELTYPE_MESH);
        // Once the ball is a mesh, there is no surface to lie on, so the fitting is gone. The undo
        // has to bring back the surface and the fitting together.
        EXPECT_FALSE(stud->nodePtchFit);
        EXPECT_EQ(VN_historyUndoRedo(VN_UNDO), 1);
        EXPECT_EQ(ball->type, type);
        at(9);
        expectNear(pointsOf(stud), bent);
        // Ends the fitting before the next round adds another ball and stud to the same scene.
        VN_modelRemoveFitting(stud, VN_FITTED_TO_SURFACE, /*branch=*/0);
    }
}

// Open b-splines have an extra key beyond each end.
TEST_F(ModelCommand, ACurveChangesItsBasisAndBack)
{
    using enum dialogs::convert_curve::Item;
    __VN_Model *curve = addSpline(VN_SPLINETYPE_LINEAR, {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}});
    const std::vector<VN_Vector> before = pointsOf(curve);
    VN_selectGrafnode(list, VN_findGlData(list, curve, VN_GRAF_MODEL), VN_ONLY_NODE);
    person.dialogs = {{{BASE_B_SPLINE}, {OK}}};
    vn_convert();
    // Four keys and one more beyond each end make six.
    EXPECT_EQ(pointsOf(curve).size(), 6u);
    constexpr auto BASE_LINEAR = BASES; // the first button of the row
    person.dialogs = {{{BASE_LINEAR}, {OK}}};
    vn_convert();
    // On the way back, the extra keys have to vanish and the four corners return to their places.
    expectNear(pointsOf(curve), before);

    // As a NURBS curve of the same shape, a new model is added.
    person.dialogs = {{{KEEP_SHAPE}, {TO_NURBS}, {OK}}};
    const __VN_Model *converted = modelMadeBy(vn_convert);
    ASSERT_TRUE(converted);
    EXPECT_EQ(converted->type, VN_MODELTYPE_NURBS_CURVE);
}

TEST_F(ModelCommand, TheImageStandsBehindThePlane)
{
    using enum dialogs::symmetry_plane::Item;
    __VN_Model *cube = modelMadeBy(VN_dialogGetCube, {User::typedThen(cube::SIZE, "2", cube::OK)});
    const VN_Vector one = {1, 1, 1}, none = {}, position = {5, 1, 0};
    VN_modelSetState(cube, &one, &none, &position);
    person.dialogs = {{{YZ_PLANE}, {OK}}};
    const __VN_Model *image = modelMadeBy([] { vn_symmetrySelection(); });
    ASSERT_TRUE(image);
    EXPECT_NE(image, cube);
    // The plane lies at x = 0, so the cube at 5 has its image at -5.
    EXPECT_NEAR(image->gmat[3][0], -5, 1e-4f);

    // Not a plane: 0x + 0y + 0z = 1
    person.dialogs = {{{EQUATION}, User::typed(THIRD_NUMBER, "0"), User::typedThen(LAST_NUMBER, "1", OK)}};
    EXPECT_EQ(vn_symmetrySelection(), 0);
}

#ifndef LUMACAST_CHECKS
static int grantedBlocks; // once the dialog is closed and the command works; -1: all
static irix::Clock usualClock;

// The clock serves as a hook. The dialog comes first and must have memory, so the limit is set at
// the first look at the time during long work. The exchange with -1 makes that happen once per
// run.
static double clockThatLimitsMemory()
{
    if (vn_isLongWork() && grantedBlocks >= 0)
        untilRefusal = std::exchange(grantedBlocks, -1);
    return usualClock.now();
}

TEST_F(ModelCommand, AnImageThatLacksMemoryLeavesTheSettingsForCopies)
{
    using enum dialogs::symmetry_plane::Item;
    __VN_GrafNode *node = VN_findGlData(list, modelMadeBy(VN_dialogGetCube, {{cube::OK}}), VN_GRAF_MODEL);
    // The command changes this setting while it works. It has to be 1 again afterwards, even if
    // missing memory has broken the command off halfway.
    const TemporaryValue follows(VN_glbDuplic.deformAnim, 1);
    const TemporaryValue refusesSmallBlocks(leastRefused, 1);
    usualClock = irix::setClock({clockThatLimitsMemory, [](double) {}});
    int number = 0, nbGivenUp = 0;
    // Each round grants one block more, so the command fails at its first block, then at its
    // second, and so on until it gets through. The bound of 1000 ends the loop should that never
    // happen.
    for (bool isWhole = false; !isWhole && number < 1000; ++number) {
        // A run that was broken off may leave another selection, so the cube is selected anew each
        // time.
        vn_unselectAll();
        VN_selectGrafnode(list, node, VN_ONLY_NODE);
        grantedBlocks = number;
        person.dialogs = {{{YZ_PLANE}, {OK}}};
        // Counted as given up in advance. Taking it back comes after the command, so it is skipped
        // when an exception leaves the step.
        ++nbGivenUp;
        vn_asOneStep("Symmetry", [&] {
            vn_symmetrySelection();
            --nbGivenUp;
            // Blocks left over mean that nothing was refused. The exchange also ends the limit, so
            // that the checks below have memory again.
            isWhole = untilRefusal.exchange(-1) >= 0;
        });
        EXPECT_EQ(1, VN_glbDuplic.deformAnim) << "after " << number << " blocks";
    }
    irix::setClock(usualClock);
    EXPECT_LT(number, 1000);
    // If the limit didn't take effect, the first round would succeed and the loop would have
    // tested nothing.
    EXPECT_GT(nbGivenUp, 10);
}
#endif

// The ground plane is that of the world, wherever the model is.
TEST_F(ModelCommand, CutsFollowPlanes)
{
    using enum dialogs::subdivide::Item;
    __VN_Model *cube = modelMadeBy(VN_dialogGetCube, {User::typedThen(cube::SIZE, "2", cube::OK)});
    person.dialogs = {{User::typed(FIRST_COUNT, "1"), User::typed(SECOND_COUNT, "0"),
                       User::typedThen(THIRD_COUNT, "0", OK)}};
    vn_subdivideSelection();
    // One cut across the cube leaves two sides whole and divides the other four.
    EXPECT_EQ(meshOf(cube)->nbPolygons, 2 + 4 * 2);

    const VN_Vector one = {1, 1, 1}, none = {}, high = {0, 0.5f, 0}, away = {0, 9, 0};
    VN_modelSetState(cube, &one, &none, &away);
    // The cube reaches from 8 to 10 in the world, so the ground doesn't meet it and all ten
    // polygons stay.
    vn_clipSelection();
    EXPECT_EQ(meshOf(cube)->nbPolygons, 2 + 4 * 2);
    VN_modelSetState(cube, &one, &none, &high);
    vn_clipSelection();
    // With the cube lifted by 0.5, the ground is at -0.5 in its own coordinates, and what remains
    // lies at or below that.
    for (const VN_Vector &point : pointsOf(cube))
        EXPECT_LT(point.y, -0.499f);
    // Two steps lead back to the plain cube: the cut by the ground and the subdivision. The clip
    // that met nothing has left no step.
    EXPECT_EQ(VN_historyUndoRedo(VN_UNDO), 1);
    EXPECT_EQ(VN_historyUndoRedo(VN_UNDO), 1);
    EXPECT_EQ(meshOf(cube)->nbVertices, 8);
}

// One surface is turned by 180 degrees, so that the borders run in opposite directions.
TEST_F(ModelCommand, NurbsSurfacesAreBridgedWithoutATwist)
{
    __VN_Model *sheets[2];
    for (__VN_Model *&sheet : sheets)
        sheet = add("sheet", VN_MODELTYPE_NURBS_SURFACE, VN_nurbsGrid(3, 3, 10, 10, 4, 4));
    // A sheet is three cells of 10 wide and reaches from -15 to 15. Turned about Y and moved to
    // 50, the second one has its U end at 50 - 15 = 35, facing the U end of the first at 15.
    const VN_Vector one = {1, 1, 1}, turned = {0, float(M_PI), 0}, beside = {50, 0, 0};
    VN_modelSetState(sheets[1], &one, &turned, &beside);
    person.dialogs = {{{merge_nurbs::LINEAR}, {merge_nurbs::OK}}};
    vn_dialogBlendNurbsSrf(sheets[0], VN_BORDER_U_END, sheets[1], VN_BORDER_U_END);
    __VN_Model *merged = vn_modelOf(list->lastSelected);
    ASSERT_TRUE(merged && merged != sheets[1]);
    // This command isn't run by modelMadeBy, so the new model has to be noted by hand.
    models.push_back(merged);
    const auto *srf = static_cast<const VN_NurbsSrf *>(merged->definition);
    const double middle = (srf->uDir.start + srf->uDir.end) / 2;
    const VN_Dvector from = VN_nurbsSrfValue(srf, middle, srf->vDir.start),
                     to = VN_nurbsSrfValue(srf, middle, srf->vDir.end);
    // Halfway between 15 and 35 lies 25. In a twisted surface the lines from border to border
    // would cross here, and the width measured next would shrink towards 0 instead of being 3 *
    // 10.
    EXPECT_NEAR(from.x, 25, 1e-4);
    EXPECT_NEAR(length(to - from), 30, 1e-4); // as wide as both

    __VN_Model *ball = add("ball", VN_MODELTYPE_NURBS_SURFACE, VN_nurbsSphere(1, 8, 8, 4, 4));
    person.readsMessages = true;
    vn_dialogBlendNurbsSrf(sheets[0], VN_BORDER_U_END, ball, VN_BORDER_U_END); // tells that it is closed
    person.readsMessages = false;
}

// The second tube is turned about its axis and so starts at another point. The surface must not be turned inside out by
// that.
TEST_F(ModelCommand, NurbsTubesGoOnTheSameWayRound)
{
    constexpr int around = 8;
    __VN_Model *tubes[2];
    for (__VN_Model *&tube : tubes) {
        // A line at the distance 2 from the axis, 4 high. Turned about Y, it becomes a tube with
        // eight points in each row.
        __VN_NurbsCrv *profile = nurbsOf({{2, 0, 0}, {2, 4, 0}}, 2);
        VN_NurbsSrf *srf =
            vn_revolveToNurbs(profile, around, /*degree=*/1, float(2 * M_PI), {VN_REVOL_Y, {}, {0, 1, 0}, {}},
                              /*widened=*/false, /*uSteps=*/1);
        VN_nurbsCrvDispose(&profile);
        ASSERT_TRUE(srf);
        tube = add("tube", VN_MODELTYPE_NURBS_SURFACE, srf);
    }
    // The second tube starts at 8, so the bridge has to span the heights from 4 to 8. The turn of
    // 2 isn't a multiple of the angle between two points, so the rows don't fit each other by
    // chance.
    const VN_Vector one = {1, 1, 1}, turned = {0, 2, 0}, above = {0, 8, 0};
    VN_modelSetState(tubes[1], &one, &turned, &above);
    person.dialogs = {{{merge_nurbs::LINEAR}, {merge_nurbs::OK}}};
    vn_dialogBlendNurbsSrf(tubes[0], VN_BORDER_V_END, tubes[1], VN_BORDER_V_START);
    __VN_Model *merged = vn_modelOf(list->lastSelected);
    ASSERT_TRUE(merged && merged != tubes[1]);
    models.push_back(merged);
    const auto *srf = static_cast<const VN_NurbsSrf *>(merged->definition);
    // Four rows of eight points are expected in the merged surface.
    ASSERT_EQ(srf->noPoints, 4 * around);
    for (int i = 0; i < srf->noPoints; i += around) {
        const VN_NurbsPoint &from = srf->points[i], &to = srf->points[i + 1];
        // The sign tells which way round Y a row runs from its first point to its second. A row
        // that ran the other way would have a positive value and turn the surface inside out.
        EXPECT_LT(from.x * to.z - from.z * to.x, 0) << i;
    }
}

// Each face has its own points, so nothing may be smoothed, whatever the crease angle.
TEST_F(ModelCommand, LooseFacesStayFlatInCells)
{
    using enum dialogs::subdivide::Item;
    const vn_MeshPtr cube(VN_meshCube({1, 1, 1}, {-1, -1, -1}));
    Faces faces;
    for (int i = 0; i < cube->nbPolygons; ++i) {
        // Every side gets four positions of its own, 24 points in all, so no two sides share an
        // edge.
        faces.emplace_back();
        for (int k = 0; k < 4; ++k)
            faces.back().push_back(cube->vertices[cube->polygons[i].nodes[k].vertex].position);
    }
    __VN_Model *model = add("loose", VN_MODELTYPE_MESH, meshOfFaces(faces));
    // With 180 degrees, no edge between joined polygons would count as sharp. What keeps the sides
    // flat can only be that they aren't joined.
    vn_meshSetLook(meshOf(model), 180, VN_MESH_CREASED);
    VN_selectGrafnode(list, VN_findGlData(list, model, VN_GRAF_MODEL), VN_ONLY_NODE);
    person.dialogs = {{User::typed(FIRST_COUNT, "1"), User::typed(SECOND_COUNT, "1"),
                       User::typedThen(THIRD_COUNT, "1", OK)}};
    vn_subdivideSelection();
    // One cut in each direction divides each of the six sides into four.
    ASSERT_EQ(meshOf(model)->nbPolygons, 24);
    VN_meshComputesVertexNormal(meshOf(model), VN_MESH_ALL);
    expectNormalsPerpendicular(meshOf(model));
}

// The points must not be empty, as std::ranges::max needs at least one.
static float highest(const Points &points)
{
    return std::ranges::max(points, {}, &VN_Vector::y).y;
}

// A lattice lifts the upper end from 1 to 3, so that the height of 2 becomes 4.
TEST_F(ModelCommand, ADeformedMeshIsClippedWhereItIsSeen)
{
    __VN_Model *cube = modelMadeBy(VN_dialogGetCube, {User::typedThen(cube::SIZE, "2", cube::OK)});
    const int cells[] = {1, 1, 1};
    const VN_LatInterp kinds[] = {VN_LATINTERP_LINEAR, VN_LATINTERP_LINEAR, VN_LATINTERP_LINEAR};
    vn_modelPutIntoLattice(cube, /*branch=*/false, vn_latticeAround(cube, /*branch=*/false, cells, kinds));
    // One cell has eight points; the four upper ones are raised by 2.
    VN_Lattice *lattice = cube->nodeLat[0];
    for (int i = 0; i < 8; ++i)
        if (lattice->points[i].y > 0)
            lattice->points[i].y += 2;
    VN_modelTouchGeometry(cube);
    at(1);
    ASSERT_NEAR(highest(pointsOf(cube)), 3, 1e-3f);
    vn_clipSelection();
    const Points undeformed = pointsOf(VN_MODELTYPE_MESH, cube->data[0]);
    // The deformed cube reaches from -1 to 3, so the ground is a quarter of the way up. In the
    // undeformed cube this is -1 + 2 / 4 = -0.5, while the displayed one ends at 0.
    EXPECT_NEAR(highest(undeformed), -0.5f, 1e-3f);
    // Another time makes the scene deform the new points, instead of showing what was computed
    // before the cut.
    at(2);
    EXPECT_NEAR(highest(pointsOf(cube)), 0, 1e-3f);
}

// A lattice with two cells bends the edges, so points in their middle don't move as the middle between their ends does.
TEST_F(ModelCommand, BentEdgesAreClippedAtTheGround)
{
    __VN_Model *cube = modelMadeBy(VN_dialogGetCube, {User::typedThen(cube::SIZE, "4", cube::OK)});
    const int cells[] = {2, 2, 2};
    const VN_LatInterp kinds[] = {VN_LATINTERP_LINEAR, VN_LATINTERP_LINEAR, VN_LATINTERP_LINEAR};
    vn_modelPutIntoLattice(cube, /*branch=*/false, vn_latticeAround(cube, /*branch=*/false, cells, kinds));
    VN_Lattice *lattice = cube->nodeLat[0];
    // Of the 27 points, those at y = 0 stay and the nine at the top rise, by 3 where x is positive
    // and by 1 elsewhere. The upright edges are bent in the middle and end at different heights.
    for (int i = 0; i < 27; ++i)
        if (lattice->points[i].y > 0)
            lattice->points[i].y += lattice->points[i].x > 0 ? 3 : 1;
    VN_modelTouchGeometry(cube);
    // Lowered by 0.5, the cube meets the ground at 0.5 in its own coordinates.
    const VN_Vector one = {1, 1, 1}, none = {}, lower = {0, -0.5f, 0};
    VN_modelSetState(cube, &one, &none, &lower);
    at(1);
    vn_clipSelection();
    at(2);
    int count = 0;
    for (const VN_Vector &point : pointsOf(cube)) {
        // Points above -1 are those of the cut and must lie at 0.5. The bottom at -2 passes
        // through the bound of 9. On the side with x above 0, the upper half grows from 2 to 5, so
        // the cut is at 0.2 in the undeformed cube; a straight line from -2 to 5 would give about
        // -0.57.
        EXPECT_LT(std::fabs(point.y - 0.5f), point.y > -1 ? 1e-3f : 9);
        count += point.y > -1;
    }
    // The cut crosses the four upright edges once each.
    EXPECT_EQ(count, 4);
}

// Moving up three times as fast as its sensitivity counts makes the cube four times as high.
TEST_F(ModelCommand, AStretchedMeshIsClippedAtTheGround)
{
    __VN_Model *cube = modelMadeBy(VN_dialogGetCube, {User::typedThen(cube::SIZE, "4", cube::OK)});
    VN_RelQSData *data = VN_QuickStretchCreateData(nullptr);
    // All effects are turned off first, so that the one set next is the only one to deform the
    // cube.
    for (VN_QSEffect &effect : data->effect)
        effect.mode = 0;
    data->effect[vn_qsEffect(VN_QS_LINEAR_VELOCITY, VN_QS_STRETCHING)] = {1, 1, {0, 0, 0}, 1, 1000};
    const int index = vn_elementOf(cube)->index;
    // The cube is related to itself: its own movement stretches it.
    relate(VN_CHAP_MODELS, index, VN_CHAP_MODELS, index, VN_REL_QUICK_STRETCH, 1, data);
    // From -29 to 271 in 100 seconds is 3 per second, which puts the cube at y = 1 at the time 10.
    animate(cube, VN_FCV_MODEL_TRANSLATION_Y, {{0, -29}, {100, 271}});
    // The speed comes from the way between two times, so the scene has to be computed at 9 before
    // 10.
    at(9), at(10);
    // Half of the size is 2, and four times that is 8.
    ASSERT_NEAR(highest(pointsOf(cube)), 8, 1e-2f);
    vn_clipSelection();
    at(9), at(10);
    // The cube stands at y = 1, so the ground is at -1 in its own coordinates.
    EXPECT_NEAR(highest(pointsOf(cube)), -1, 1e-2f);
}

TEST_F(ModelCommand, ClippingTellsThatHeldClustersDontMoveNewPoints)
{
    __VN_Model *holder = modelMadeBy(VN_dialogGetNull);
    VN_ClusterData keys = {};
    // A free cluster can simply take part in the cut. One with keys or with a constraint is held,
    // and new points wouldn't move with it, which the command has to tell.
    for (const std::string what : {"free", "keyed", "constrained"}) {
        __VN_Model *cube = modelMadeBy(VN_dialogGetCube, {User::typedThen(cube::SIZE, "10", cube::OK)});
        meshOf(cube)->vertices[0].flags = VN_VERTEX_TAGGED;
        kluster *cluster = VN_klusterAddToList(cube, vn_klusterNewName(cube), /*makesElement=*/1);
        vn_klusterSetFromTagged(cube, cluster);
        if (what == "keyed")
            cluster->anim = &keys;
        else if (what == "constrained")
            VN_itemSetClusterConstraint(cube, holder, VN_REL_CLUSTER_CENTRE, nullptr);
        // The messages go to a status file, which vn_messagesOfRun reads. It is opened for each
        // kind and deleted again, so the message of one kind can't be found in the next.
        VN_statusInitPath();
        VN_statusOpenFile();
        vn_clipSelection();
        EXPECT_EQ(what != "free", vn_messagesOfRun().find("don't move new points") != std::string::npos)
            << what;
        vn_statusCloseFile();
        VN_statusDeleteFile();
        // keys belongs to this test, so the cluster must let go of it before anything disposes of
        // the cluster.
        cluster->anim = nullptr;
    }
}

TEST_F(ModelCommand, AClusterStaysWithItsPointWhenTheMeshIsCut)
{
    using enum dialogs::subdivide::Item;
    __VN_Model *cube = modelMadeBy(VN_dialogGetCube, {User::typedThen(cube::SIZE, "2", cube::OK)});
    // The reference leads into the mesh before the cut and isn't used after it. The position is
    // copied, because it is needed afterwards.
    VN_Vertex &last = meshOf(cube)->vertices[7];
    const VN_Vector position = last.position;
    last.flags |= VN_VERTEX_TAGGED;
    kluster *cluster = VN_klusterAddToList(cube, vn_klusterNewName(cube), /*makesElement=*/1);
    vn_klusterSetFromTagged(cube, cluster);
    person.dialogs = {{User::typed(FIRST_COUNT, "3"), User::typed(SECOND_COUNT, "3"),
                       User::typedThen(THIRD_COUNT, "3", OK)}};
    vn_subdivideSelection();
    ASSERT_EQ(cluster->nbPoints, 1);
    // The cut gives the points new numbers, so the corner is found through the cluster and not as
    // number 7.
    EXPECT_LT(length(meshOf(cube)->vertices[cluster->indexes[0]].position - position), 1e-4f);
}

// Clusters pull a side of a cube out to twice the length, and another holds a corner. Nothing of the former points
// remains.
TEST_F(ModelCommand, RoundedAndBevelledCornersStayInTheirClusters)
{
    for (void (*command)() : {vn_roundSelection, vn_bevelPerform}) {
        __VN_Model *cube = modelMadeBy(VN_dialogGetCube, {User::typedThen(cube::SIZE, "10", cube::OK)});
        // Makes a cluster of the first count vertices. The others lose their tags, so that the
        // second cluster doesn't depend on the first.
        const auto hold = [=](int count) {
            for (int i = 0; i < 8; ++i)
                meshOf(cube)->vertices[i].flags = i < count ? VN_VERTEX_TAGGED : 0;
            vn_klusterSetFromTagged(cube, VN_klusterAddToList(cube, vn_klusterNewName(cube), /*makesElement=*/1));
        };
        // One cluster holds corner 0 alone, the other corners 0 to 3, which are a side. Corner 0
        // thus belongs to both.
        hold(1);
        hold(4);
        VN_frameCurrent = 1;
        ASSERT_EQ(vn_clusterAddKey(cube), 0); // the number of the key
        // The side moves by the size of the cube, 10, between frame 1 and frame 11, which is twice
        // the length.
        const VN_Vector offset = {0, 10, 0};
        for (int i = 0; i < 4; ++i)
            meshOf(cube)->vertices[i].position += offset;
        VN_frameCurrent = 11;
        ASSERT_EQ(vn_clusterAddKey(cube), 1);

        // The command has to run where the clusters are at rest, so the time goes back to the
        // first key.
        VN_frameCurrent = 1;
        at(VN_frameToSec(1));
        inOneCommand([&] {
            person.dialogs = {{{rounding::OK}}};
            command();
        });
        const auto sizes = [=] {
            std::multiset<int> all;
            for (const kluster *cluster = cube->klusters; cluster; cluster = cluster->next)
                all.insert(cluster->nbPoints);
            return all;
        };
        // Each corner becomes three points, so 1 grows to 3 and 4 to 12. A multiset is used
        // because the order of the clusters doesn't matter.
        EXPECT_EQ(sizes(), (std::multiset<int>{3, 12}));
        const Points before = pointsOf(cube);
        at(VN_frameToSec(11));
        const Points after = pointsOf(cube);
        // Exactly the twelve points made from the pulled side may move, and each by the whole way.
        // A point that hung between old and new numbers would move by another amount or not at
        // all.
        int moved = 0;
        for (size_t i = 0; i < before.size(); ++i)
            if (length(after[i] - before[i]) > 1e-4f) {
                ++moved;
                EXPECT_LT(length(after[i] - before[i] - offset), 1e-4f);
            }
        EXPECT_EQ(moved, 12);
        EXPECT_EQ(VN_historyUndoRedo(VN_UNDO), 1);
        EXPECT_EQ(sizes(), (std::multiset<int>{1, 4}));
        // The clusters are removed before the next command gets a new cube.
        VN_klusterDisposeAll(cube);
    }
}

TEST_F(ModelCommand, ClustersOfNurbsStayAnimatedWhenTheDialogOfSubdivideIsClosed)
{
    __VN_Model *curve = addNurbs({{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {3, 0, 0}, {4, 0, 0}, {5, 0, 0}});
    VN_selectGrafnode(list, VN_findGlData(list, curve, VN_GRAF_MODEL), VN_ONLY_NODE);
    int16_t on = 1;
    VN_ctrlVertexGetSetTagged(curve, 2, /*get=*/0, &on);
    vn_klusterSetFromTagged(curve, VN_klusterAddToList(curve, vn_klusterNewName(curve), /*makesElement=*/1));
    VN_frameCurrent = 1;
    ASSERT_EQ(vn_clusterAddKey(curve), 0);
    // Point 2 goes from y = 0 to 7, which the second key then stores at frame 11.
    VN_nurbsCrvMovePoint(static_cast<__VN_NurbsCrv *>(curve->data[0]), 2, 2, 7, 0);
    VN_frameCurrent = 11;
    ASSERT_EQ(vn_clusterAddKey(curve), 1);

    at(VN_frameToSec(1));
    person.dialogs = {{{subdivide_nurbs_curve::OK}}};
    vn_subdivideSelection();
    // Both keys are looked at after the dialog: 0 at frame 1 and 7 at frame 11. If the cluster had
    // lost its curve, one of the two would be wrong.
    EXPECT_NEAR(pointsOf(curve)[2].y, 0, 1e-4f);
    at(VN_frameToSec(11));
    EXPECT_NEAR(pointsOf(curve)[2].y, 7, 1e-4f);
    VN_klusterDisposeAll(curve);
}

TEST_F(ModelCommand, SelectingPolygonsByTagsCanBeUndone)
{
    __VN_Model *cube = modelMadeBy(VN_dialogGetCube, {{cube::OK}});
    const auto selected = [=] {
        int count = 0;
        for (int i = 0; i < meshOf(cube)->nbPolygons; ++i)
            count += (meshOf(cube)->polygons[i].flags & VN_POLYGON_SELECTED) != 0;
        return count;
    };
    // Polygons next to this side have two tagged corners only, so one polygon must be selected.
    for (int i = 0; i < 4; ++i) // a side
        meshOf(cube)->vertices[i].flags |= VN_VERTEX_TAGGED;
    VN_Event event = {};
    event.code = gl::LEFTMOUSE;
    inOneCommand([&] { VN_tagSelectPolygonMode(&event); }, UNSAVED_CHANGE);
    EXPECT_EQ(selected(), 1);
    EXPECT_EQ(VN_historyUndoRedo(VN_UNDO), 1);
    EXPECT_EQ(selected(), 0);
}

// A boolean that is switched off has a shape that nothing else could bring back.
TEST_F(ModelCommand, UndoSwitchesABooleanOffWithItsShape)
{
    using enum dialogs::animated_boolean_settings::Item;
    __VN_Model *first = add("first", VN_MODELTYPE_MESH, VN_meshCube({1, 1, 1}, {-1, -1, -1})),
               *second = add("second", VN_MODELTYPE_MESH, VN_meshCube({9, 9, 9}, {0, 0, 0}));
    VN_RelAnimBoolData *data = VN_animBoolAllocate();
    data->operation = VN_BOOLEAN_INTERSECTION;
    __VN_Model *result = vn_modelMakeBoolean(first, second, data);
    models.push_back(result);
    const auto volume = [=] {
        // Computing the scene again brings the result up to date. The mesh is asked for
        // afterwards, as it may be replaced by then.
        at(1);
        float size = 0, surface;
        VN_meshComputesVolumeSurface(meshOf(result), &size, &surface);
        return size;
    };
    // The first cube reaches from -1 to 1 and the second from 0 to 9, so they share a cube with
    // the side 1.
    EXPECT_NEAR(volume(), 1, 1e-4f);
    VN_graflistUnselectAll(list);
    VN_selectGrafnode(list, VN_findGlData(list, result, VN_GRAF_MODEL), VN_ONLY_NODE);
    // ACTIVE is a switch. The first dialog turns the boolean off, and the second, used further
    // down, turns it on again.
    person.dialogs = {{{ACTIVE}, {OK}}, {{ACTIVE}, {OK}}};
    ASSERT_EQ(VN_dialogInfoAnimBoolean(), 1);
    const VN_Vector one = {1, 1, 1}, none = {}, lower = {-0.5f, 0, 0};
    // Moved by -0.5, the second cube would share 1.5 * 1 * 1, but while the boolean is off, the
    // result keeps the volume 1.
    VN_modelSetState(second, &one, &none, &lower);
    EXPECT_NEAR(volume(), 1, 1e-4f);

    inOneCommand([&] { ASSERT_EQ(VN_dialogInfoAnimBoolean(), 1); });
    EXPECT_NEAR(volume(), 1.5f, 1e-4f);
    EXPECT_EQ(VN_historyUndoRedo(VN_UNDO), 1);
    // The undo must bring back the old shape too: computing it from the present cubes would give
    // 1.5.
    EXPECT_NEAR(volume(), 1, 1e-4f);
}

TEST_F(ModelCommand, MergedModelsKeepTheirPlacesAndMaterials)
{
    using enum dialogs::cube::Item;
    const VN_Vector mirrored = {-1, 1, 1}, none = {}, position = {1, 1, 1};
    for (const int unites : {0, 1}) {
        __VN_Model *first = modelMadeBy(VN_dialogGetCube, {User::typedThen(SIZE, "2", OK)});
        // Two materials, so that one polygon can have another than the rest. The merged model
        // needs both as well as the one of the second cube, which makes three.
        VN_mdlAddDefaultMaterial(first);
        VN_mdlAddDefaultMaterial(first);
        meshOf(first)->polygons[0].material = 1;
        __VN_Model *second = modelMadeBy(VN_dialogGetCube, {User::typedThen(SIZE, "2", OK)});
        VN_modelSetState(second, &mirrored, &none, &position);
        VN_graflistSetMultiSelection(list, /*on=*/1);
        VN_selectGrafnode(list, VN_findGlData(list, first, VN_GRAF_MODEL), VN_ONLY_NODE);
        person.dialogs = {unites ? std::deque<User::Action>{{merge_options::UNION}, {merge_options::OK}}
                                 : std::deque<User::Action>{{merge_options::OK}}};
        const __VN_Model *merged = modelMadeBy([] { VN_mergePerform(); });
        VN_graflistSetMultiSelection(list, /*on=*/0);
        ASSERT_TRUE(merged);
        EXPECT_EQ(merged->nbMtrl, 3);
        // The merged model stands halfway between its parts at 0 and 1.
        EXPECT_NEAR(merged->gmat[3][0], 0.5f, 1e-4f);
        EXPECT_TRUE(VN_validMesh(meshOf(merged), /*verbose=*/1));
        float volume, surface;
        VN_meshComputesVolumeSurface(meshOf(merged), &volume, &surface);
        // Each cube has the volume 8. They overlap from 0 to 1 in all directions, so a union has
        // 16 - 1 = 15. A mirrored part that came in inside out would count negative.
        EXPECT_NEAR(volume, unites ? 15 : 16, 0.01f);
        std::vector<int> wearing(3); // the number of polygons with each material
        for (int i = 0; i < meshOf(merged)->nbPolygons; ++i)
            ++wearing.at(size_t(meshOf(merged)->polygons[i].material));
        // The six polygons of one cube come with material 0, and those of the first cube with 1
        // and 2, five and one. The union notches some sides, but divides none.
        EXPECT_EQ(wearing, (std::vector{6, 5, 1}));
    }
}

// The accepted text has the message.
TEST_F(ModelCommand, APatchWithTooFewPointsIsToldWhenNothingIsMerged)
{
    VN_graflistSetMultiSelection(list, /*on=*/1);
    modelMadeBy(VN_dialogGetCube, {{cube::OK}});
    // The grid is made as a linear patch, which may have so few points, and is then declared a
    // b-spline.
    VN_Patch *patch = VN_patchGrid(1, 1, 2, 2, VN_SPLINETYPE_LINEAR, VN_SPLINETYPE_LINEAR);
    patch->uType = patch->vType = VN_SPLINETYPE_BSPLINE; // needs four in each direction
    VN_patchUpdateMatrix(patch);
    add("scrap", VN_MODELTYPE_PATCH, patch);
    for (__VN_Model *model : models)
        VN_selectGrafnode(list, VN_findGlData(list, model, VN_GRAF_MODEL), VN_ONLY_NODE);
    person.dialogs = {{{merge_options::OK}}};
    VN_mergePerform();
    // The dialog did open, so the refusal comes from the merge itself and not from a missing
    // selection.
    EXPECT_TRUE(person.dialogs.empty());
    VN_graflistSetMultiSelection(list, /*on=*/0);
}

// With two materials, the next change of colour would only be visible on a part of the model.
TEST_F(ModelCommand, PlainModelsAreMergedIntoOneWithOneMaterial)
{
    VN_graflistSetMultiSelection(list, /*on=*/1);
    modelMadeBy(VN_dialogGetCube, {{cube::OK}});
    modelMadeBy(VN_dialogGetCube, {{cube::OK}});
    for (__VN_Model *model : models)
        VN_selectGrafnode(list, VN_findGlData(list, model, VN_GRAF_MODEL), VN_ONLY_NODE);
    person.dialogs = {{{merge_options::OK}}};
    const __VN_Model *merged = modelMadeBy([] { VN_mergePerform(); });
    VN_graflistSetMultiSelection(list, /*on=*/0);
    ASSERT_TRUE(merged);
    EXPECT_EQ(merged->nbMtrl, 1);
    // Two cubes have twelve polygons, so 11 is the last one of the second part. It must have been
    // given the number of the common material.
    EXPECT_EQ(meshOf(merged)->polygons[11].material, 0);
}

TEST_F(ModelCommand, AMergedModelLooksAsItsPartsDid)
{
    using enum dialogs::merge_options::Item;
    const VN_Vector one = {1, 1, 1}, none = {}, position = {30, 0, 0};
    for (const int unites : {0, 1}) {
        const auto addBall = [] {
            vn_addNewModel(VN_modelGetNode(VN_meshSphere(5, 8, 12), VN_MODELTYPE_MESH, "ball"));
        };
        __VN_Model *first = modelMadeBy(addBall), *second = modelMadeBy(addBall);
        VN_modelSetState(second, &one, &none, &position);
        VN_Mesh *mesh = meshOf(second);
        // The second ball is faceted and has one edge marked by hand, while the first is smooth.
        // Both properties have to survive in their half of the merged mesh.
        mesh->flags |= VN_MESH_FACETED;
        VN_meshComputesVertexNormal(mesh, VN_MESH_ALL);
        vn_meshEdge(mesh, 7).flags |= VN_EDGE_HARD_BY_HAND;
        VN_graflistSetMultiSelection(list, /*on=*/1);
        VN_selectGrafnode(list, VN_findGlData(list, first, VN_GRAF_MODEL), VN_ONLY_NODE);
        // With a distance, a union is made; 0 joins nothing beyond that.
        person.dialogs = {{User::typed(DISTANCE, "0"), {OK}}};
        // The typed distance asks for a union, so it is the round without one that has to click on
        // the switch.
        if (!unites)
            person.dialogs[0].insert(person.dialogs[0].begin() + 1, {UNION});
        const __VN_Model *merged = modelMadeBy([] { VN_mergePerform(); });
        VN_graflistSetMultiSelection(list, /*on=*/0);
        ASSERT_TRUE(merged);
        // The balls stood at 0 and 30, so around the middle of the merged model the first has
        // negative x and the second positive. A polygon counts as flat if the normal at its first
        // corner is its own normal.
        int flat[2] = {}, marked = 0;
        const VN_Mesh *mergedMesh = meshOf(merged);
        for (int i = 0; i < mergedMesh->nbPolygons; ++i)
            flat[mergedMesh->vertices[mergedMesh->polygons[i].nodes[0].vertex].position.x > 0] +=
                length(mergedMesh->polygons[i].nodes[0].normal - mergedMesh->polygons[i].normal) < 1e-4f;
        for (int e = 1; e <= mergedMesh->nbEdges; ++e)
            marked += (vn_meshEdge(mergedMesh, e).flags & VN_EDGE_HARD_BY_HAND) != 0;
        EXPECT_EQ(flat[0], 0) << unites;
        // Both balls have the same number of polygons, so the faceted one makes up half of them.
        EXPECT_EQ(flat[1], mergedMesh->nbPolygons / 2) << unites;
        EXPECT_EQ(marked, 1) << unites;
    }
}

// All edges of these balls are hard by their crease angle.
TEST_F(ModelCommand, ReorderedMeshesStayAsSharpAsTheyWere)
{
    const struct {
        const char *what;
        void (*command)();
        std::deque<User::Action> dialog;
    } cases[] = {{"order", VN_orderPerform, {}},
                 {"clean up", vn_cleanupSelection, {{cleanup::REORDER}, {cleanup::OK}}},
                 {"merge", [] { VN_mergePerform(); }, {{merge_options::REORDER}, {merge_options::OK}}}};
    for (const auto &[what, command, dialog] : cases)
        for (const bool isAgain : {false, true}) { // the switch must be off again
            SCOPED_TRACE(what + std::string(isAgain ? ", again" : ""));
            VN_graflistUnselectAll(list);
            VN_graflistSetMultiSelection(list, /*on=*/1);
            for (int i = 0; i < 2; ++i) {
                VN_Mesh *mesh = VN_meshSphere(5, 8, 12);
                vn_meshFreeLinks(mesh);
                // An angle of 5 is smaller than that between any two neighbours of this ball, so
                // every edge parts its normals.
                vn_meshSetLook(mesh, 5, mesh->flags);
                VN_meshUpdate(mesh);
                __VN_Model *ball = addMade(VN_modelGetNode(mesh, VN_MODELTYPE_MESH, "ball"));
                VN_selectGrafnode(list, VN_findGlData(list, ball, VN_GRAF_MODEL), VN_ONLY_NODE);
            }
            // The second ball needs nothing but the last action, OK, since REORDER is still on
            // from the first. Clicking it again would turn it off.
            if (!dialog.empty())
                person.dialogs = {dialog, {dialog.back()}}; // the second ball like the first
            command();
            // The merge asks once for both balls and leaves the second dialog unused.
            person.dialogs.clear();
            __VN_Model *ordered = vn_modelOf(vn_selectedModels(VN_WALK_ALL).back());
            VN_graflistSetMultiSelection(list, /*on=*/0);
            // Ordering and cleaning change a ball in place, so it is known already; the merged
            // model is new and has to be noted.
            if (!std::ranges::count(models, ordered))
                models.push_back(ordered);
            const VN_Mesh *mesh = meshOf(ordered);
            EXPECT_EQ(mesh->creaseAngle, 5);
            int soft = 0;
            for (int i = 1; i <= mesh->nbEdges; ++i)
                soft += !(vn_meshEdge(mesh, i).flags & VN_EDGE_PARTS_NORMALS);
            // A reordering that lost the crease angle or the marks of the edges would leave some
            // of them soft.
            EXPECT_EQ(soft, 0);
        }
}

TEST_F(ModelCommand, PointsAreShakenWithinTheStep)
{
    Points ring;
    // The step of 0.157 is about a fortieth of a full turn, so the points go round once at the
    // radius 20.
    for (int i = 0; i < 40; ++i)
        ring.push_back({20 * std::cos(float(i) * 0.157f), 20 * std::sin(float(i) * 0.157f), 0});
    const std::pair<VN_ModelType, void *> shapes[] = {
        {VN_MODELTYPE_MESH, VN_meshSphere(20, 8, 8)},
        {VN_MODELTYPE_PATCH, VN_patchSphere(20, 8, 8, VN_SPLINETYPE_CARDINAL, VN_SPLINETYPE_CARDINAL)},
        {VN_MODELTYPE_FACE, faceOf(ring)},
        {VN_MODELTYPE_SPLINE, splineOf(VN_SPLINETYPE_BEZIER, ring)},
        {VN_MODELTYPE_NURBS_CURVE, nurbsOf(ring)},
        {VN_MODELTYPE_NURBS_SURFACE, VN_nurbsSphere(20, 8, 8, 4, 4)},
    };
    // A fixed start makes the random offsets the same in every run, so the bounds below can't fail
    // by chance.
    srand48(1);
    for (const auto &[type, geometry] : shapes) {
        SCOPED_TRACE(type);
        const bool staysLevel = type == VN_MODELTYPE_NURBS_SURFACE; // a step of 0 leaves an axis alone
        const float largest[] = {0.2f, staysLevel ? 0.0f : 1.0f, 5};
        __VN_Model *model = add("shaken", type, geometry);
        VN_clearSelection(nullptr);
        VN_selectGrafnode(list, VN_findGlData(list, model, VN_GRAF_MODEL), VN_ONLY_NODE);
        const std::vector<VN_Vector> before = pointsOf(model);
        person.dialogs = {{User::typed(randomize::X, "0.2"),
                           User::typed(randomize::Y, staysLevel ? "0" : "1"),
                           User::typed(randomize::Z, "5"),
                           {randomize::OK}}};
        EXPECT_EQ(vn_randomizeSelection(), 1);
        const std::vector<VN_Vector> after = pointsOf(model);
        for (int axis = 0; axis < 3; ++axis) {
            // Both begin at 0, so a direction in which nothing was shaken shows as 0.
            float least = 0, most = 0;
            for (size_t i = 0; i < before.size(); ++i) {
                const float offset = (&after[i].x)[axis] - (&before[i].x)[axis];
                least = std::min(least, offset);
                most = std::max(most, offset);
            }
            // The largest offsets to both sides must come near to the step without passing it: for
            // a step of 5, between 3 and about 5.005. For a step of 0, only rounding errors are
            // allowed.
            for (const float offset : {-least, most})
                EXPECT_TRUE(offset >= 0.6f * largest[axis] && offset < 1.001f * largest[axis] + 1e-5f)
                    << axis << ": " << offset;
        }
    }
}

TEST_F(ModelCommand, OtherParametersKeepTheControlPoints)
{
    using enum dialogs::nurbs_parametrisation::Item;
    // The distances between these points are 1, 8, 1 and 9, so knots by chord length are far from
    // uniform ones.
    __VN_Model *curve = addNurbs({{0, 0, 0}, {1, 0, 0}, {9, 0, 0}, {9, 1, 0}, {0, 1, 0}});
    // The pointer is kept through both commands, which must change the knots of this curve and not
    // replace it.
    const auto *nurbs = static_cast<__VN_NurbsCrv *>(curve->definition);
    VN_selectGrafnode(list, VN_findGlData(list, curve, VN_GRAF_MODEL), VN_ONLY_NODE);
    constexpr auto UNIFORM = PARAMETRISATIONS; // the first button of the row
    for (const int item : {CHORD_LENGTH, UNIFORM}) {
        person.dialogs = {{{item}, {OK}}};
        vn_nurbsParametrization();
        EXPECT_EQ(nurbs->uniformity, item == CHORD_LENGTH ? VN_KNOTS_CHORD_LENGTH : VN_KNOTS_UNIFORM);
        EXPECT_TRUE(vn_nurbsDirValid(&nurbs->dir));
    }
}

TEST_F(ModelCommand, PolygonsAreSelectedAsTheMousePassesOverThem)
{
    using enum dialogs::cube::Item;
    __VN_Model *cube = modelMadeBy(VN_dialogGetCube, {User::typedThen(SIZE, "100", OK)});
    VN_Camera camera = {};
    camera.viewType = VN_VIEW_FRONT;
    camera.position = {0, 0, 500};
    camera.nearPlane = 1;
    camera.farPlane = 1000;
    camera.fov = 200;
    camera.aspectScale = 1;
    __VN_Grafport view = {};
    view.camera = &camera;
    view.viewport = {0, 199, 0, 199};
    view.grafList = VN_procData->grafIndex;
    gl::winset(VN_sysid);
    VN_setView(&view, 0, 199, 0, 199, /*setViewport=*/1);

    // An event that comes from a menu belongs to no view, so the command has nothing to select in
    // and must simply return.
    vn_pushQE(VN_EVENT_MENU);
    VN_getEvent();
    VN_polySelection(); // outside of all views

    // Drags from the front of the cube to a place beside it. Only the front may be selected, not the polygons behind
    // it.
    short start = 120;
    // Pushes a click in the view and takes events until it is the current one. The script then
    // holds the button for some polls, moves the pointer to (190, 190), outside of the cube, and
    // holds on. The command therefore sees the drag from its start to a place with no polygon.
    const auto drag = [&](int button) {
        vn_pushQE(VN_EVENT_VIEW, 0, button, 0, 0, &view);
        while (VN_getEvent()->type != VN_EVENT_VIEW) {
        }
        gl::setvaluator(gl::MOUSEX, start, 0, VN_xmaxscreen);
        gl::setvaluator(gl::MOUSEY, 90, 0, VN_ymaxscreen);
        gl::play({gl::polls(1), gl::press(button), gl::polls(9), gl::pointer(190, 190), gl::polls(9)});
        gl::getbutton(button);
        VN_polySelection();
    };
    const auto selected = [&] {
        std::vector<int> polygons;
        for (int i = 0; i < meshOf(cube)->nbPolygons; ++i)
            if (meshOf(cube)->polygons[i].flags & VN_POLYGON_SELECTED)
                polygons.push_back(i);
        return polygons;
    };
    const auto turnTo = [&](float turn) {
        const VN_Vector scaling = {1, 1, 1}, angles = {0, turn, 0}, position = {};
        VN_modelSetState(cube, &scaling, &angles, &position);
    };
    // Turned by half a turn, the cube shows the polygon that was at its back, whose own normal has
    // z = -1 = cos(pi).
    for (const float turn : {0.0f, float(M_PI)}) {
        turnTo(turn);
        drag(gl::LEFTMOUSE);
        ASSERT_EQ(selected().size(), 1u);
        EXPECT_NEAR(meshOf(cube)->polygons[selected()[0]].normal.z, std::cos(turn), 0.1f);
        drag(gl::RIGHTMOUSE);
        EXPECT_TRUE(selected().empty());
    }

    // Only a view without perspective shows this narrow side.
    turnTo(-0.09f);
    start = 149;
    drag(gl::LEFTMOUSE);
    ASSERT_EQ(selected().size(), 1u);
    EXPECT_NEAR(meshOf(cube)->polygons[selected()[0]].normal.x, 1, 0.1f);
}

TEST_F(ModelCommand, ACurveIsClippedByTheChosenPlane)
{
    using enum dialogs::plane_intersection::Item;
    __VN_Model *curve = addSpline(VN_SPLINETYPE_LINEAR, {{0, 0, 0}, {4, 2, 0}, {4, 8, 0}});
    const VN_Vector one = {1, 1, 1}, none = {}, aside = {10, 0, 0};
    // The curve stands at x = 10, so the plane and the expected points are in world space, from 10
    // to 14.
    VN_modelSetState(curve, &one, &none, &aside);
    VN_selectGrafnode(list, VN_findGlData(list, curve, VN_GRAF_MODEL), VN_ONLY_NODE);
    // In multiple selection the command can't know which curve is meant and has to say so, even if
    // just one is selected.
    VN_graflistSetMultiSelection(list, /*on=*/1);
    person.readsMessages = true;
    vn_clipSelection();
    person.readsMessages = false;
    EXPECT_EQ(person.asked.size(), 1u) << "only for a single one";

    VN_graflistSetMultiSelection(list, /*on=*/0);
    // The planes and their values are in rows of the dialog, so + 2 takes the third of each, which
    // gives the plane x = 12.
    person.dialogs = {{{FIRST_PLANE + 2}, User::typedThen(FIRST_VALUE + 2, "12", OK)}};
    const __VN_Model *clipped = modelMadeBy(vn_clipSelection);
    ASSERT_TRUE(clipped);
    // The first side goes from (10, 0) to (14, 2) and meets x = 12 halfway, at y = 1. The other
    // points stay.
    expectNear(pointsOf(clipped), {{10, 0, 0}, {12, 1, 0}, {14, 2, 0}, {14, 8, 0}});
}

// The corners of the selected cells lie at the ends of the picture.
TEST_F(ModelCommand, APictureIsLaidOnRowsOfPolygons)
{
    using enum dialogs::assign_2d_texture::Item;
    __VN_Model *sheet = add("sheet", VN_MODELTYPE_MESH, VN_meshGrid(3, 2, 1, 1));
    VN_Mesh *mesh = meshOf(sheet);
    // The four cells make up a block of two rows with two cells each; 0 and 1 are left out.
    for (const int polygon : {2, 3, 4, 5})
        mesh->polygons[polygon].flags |= VN_POLYGON_SELECTED;
    VN_selectGrafnode(list, VN_findGlData(list, sheet, VN_GRAF_MODEL), VN_ONLY_NODE);
    // NEW_TEXTURE makes the first dialog open a second one for the picture, so two sets of answers
    // are needed.
    person.dialogs = {{{NEW_TEXTURE}, {FLIP_U}, {OK}},
                      {User::typedThen(texture_file_2d::PICTURE, "tiles", texture_file_2d::OK)}};
    TARN_t2dAutoAssign();
    ASSERT_EQ(sheet->nbMtrl, 2) << "the other cells keep theirs";
    ASSERT_TRUE(sheet->mtrl[1]->texture2D);
    EXPECT_EQ(sheet->mtrl[1]->texture2D->method, VN_T2D_UV);
    std::string corners;
    // Writes the material of each cell and its coordinates in whole hundredths, so that rounding
    // errors don't get into the accepted text.
    for (int i = 0; i < mesh->nbPolygons; ++i) {
        corners += std::to_string(mesh->polygons[i].material) + ":";
        for (int k = 0; k < 4; ++k)
            corners += " " + std::to_string(std::lround(100 * mesh->polygons[i].nodes[k].u)) + "," +
                       std::to_string(std::lround(100 * mesh->polygons[i].nodes[k].v));
        corners += "\n";
    }
    addToAccepted(corners);
}

TEST_F(ModelCommand, WrongNormalsAreComputedAnew)
{
    const __VN_Model *cube = modelMadeBy(VN_dialogGetCube, {{cube::OK}});
    VN_Mesh *mesh = meshOf(cube);
    // The normal is copied before it is spoiled.
    const VN_Vector right = mesh->polygons[2].normal;
    // The wrong normal has the length 1, as 0.36 + 0.64 = 1, so it can't be recognized by its
    // length. The polygon and one of its corners both get it.
    mesh->polygons[2].normal = mesh->polygons[2].nodes[1].normal = {0.6f, 0.8f, 0};
    vn_recomputeNormal();
    EXPECT_EQ(length(meshOf(cube)->polygons[2].normal - right), 0);
    expectNormalsPerpendicular(meshOf(cube));
}

TEST_F(ModelCommand, AFaceBecomesAPolygonBesideIt)
{
    using enum dialogs::convert_face::Item;
    __VN_Model *model = add("face", VN_MODELTYPE_FACE, faceOf(square));
    // The face itself stays, and each target adds a model beside it. The new one is selected then,
    // so the face has to be selected again for the next target.
    for (const int item : {FIRST_TARGET, LINEAR_FACE, NURBS_FACE}) {
        VN_selectGrafnode(list, VN_findGlData(list, model, VN_GRAF_MODEL), VN_ONLY_NODE);
        person.dialogs = {{{item}, {OK}}};
        const __VN_Model *converted = modelMadeBy(vn_convert);
        ASSERT_TRUE(converted);
        EXPECT_EQ(converted->type, item == FIRST_TARGET ? VN_MODELTYPE_MESH : VN_MODELTYPE_FACE);
        EXPECT_EQ(pointsOf(converted).size(), 4u);
    }
}

// The model has a material and textures of its own, which are copied and undone with it.
TEST_F(ModelCommand, WhatIsMadeOfAModelLooksLikeIt)
{
    // The type tells what geometry points to. Each piece of geometry is made once and handed over
    // to a model, so a case can't be run twice.
    const struct {
        const char *name;
        VN_ModelType type;
        void *geometry;
        void (*command)(__VN_Model *model);
        std::deque<User::Action> dialog;
        size_t nbMade;
    } cases[] = {
        {"convert a face",
         VN_MODELTYPE_FACE,
         faceOf(square),
         [](__VN_Model *) { vn_convert(); },
         {{convert_face::FIRST_TARGET}, {convert_face::OK}},
         1},
        {"convert a curve",
         VN_MODELTYPE_SPLINE,
         splineOf(VN_SPLINETYPE_LINEAR, square),
         [](__VN_Model *) { vn_convert(); },
         {{convert_curve::KEEP_SHAPE}, {convert_curve::TO_NURBS}, {convert_curve::OK}},
         1},
        {"create a face beside the path of the camera",
         VN_MODELTYPE_SPLINE,
         splineOf(VN_SPLINETYPE_LINEAR, square, /*closed=*/true),
         [](__VN_Model *path) {
             VN_Camera camera = {};
             // The curve is the path of a camera now, so it must stay a curve, and the face has to
             // be a new model. The camera is a local variable, so VN_procData must give it up
             // before the function ends.
             camera.positionPath = path;
             VN_Camera *former = std::exchange(VN_procData->camera, &camera);
             vn_createFace();
             VN_procData->camera = former;
         },
         {},
         1},
        {"cut a NURBS curve",
         VN_MODELTYPE_NURBS_CURVE,
         nurbsOf(square),
         [](__VN_Model *model) { VN_nurbsCrvCut(model, /*sample=*/3); },
         {{cut_nurbs_curve::CUT}, {cut_nurbs_curve::EXIT}},
         2},
        {"cut a NURBS surface",
         VN_MODELTYPE_NURBS_SURFACE,
         VN_nurbsSphere(1, 8, 8, 4, 4),
         [](__VN_Model *model) { VN_nurbsSrfExtract(model, VN_SURFACE_CUT, /*sample=*/0); },
         {{extract_curve::IN_V}, {extract_curve::APPLY}, {extract_curve::EXIT}},
         2},
    };
    // The middle of the box around all points in world space. It tells whether several parts
    // together lie where their source was, even if they have other points than it.
    const auto centreInWorld = [](const std::vector<const __VN_Model *> &shown) {
        // The bounds start the wrong way round, so the first point replaces all six of them.
        VN_Vector least = {1e9f, 1e9f, 1e9f}, most = -least;
        for (const __VN_Model *model : shown)
            for (VN_Vector point : pointsOf(model)) {
                VN_vectorMultiplyMatrix(&point, model->gmat, &point, /*count=*/1);
                least = {std::min(least.x, point.x), std::min(least.y, point.y), std::min(least.z, point.z)};
                most = {std::max(most.x, point.x), std::max(most.y, point.y), std::max(most.z, point.z)};
            }
        return 0.5f * (least + most);
    };
    for (const auto &test : cases) {
        SCOPED_TRACE(test.name);
        __VN_Model *source = add(test.name, test.type, test.geometry);
        VN_mdlAddDefaultMaterial(source);
        __VN_Material *material = source->mtrl[0];
        // The green part is looked for in the copies: 0.25 there shows that the colour came along.
        material->diffuse = {0.5f, 0.25f, 0.125f, 0};
        __VN_LclMap *texture = VN_textureAllocate();
        VN_strSet(&texture->picName, "tiles");
        VN_graflistAddData(list, texture, VN_GRAF_TEXTURE2D, VN_ADD_UNSELECTED);
        vn_textureLink(&material->texture2D, &material->lastTexture2D, &material->nbTexture2D, texture);
        VN_edModelSetLTexture2D(material, texture);
        VN_selectGrafnode(list, VN_findGlData(list, source, VN_GRAF_MODEL), VN_ONLY_NODE);

        // Different factors and two angles, so that a new model which forgets any part of the
        // source's state comes to lie elsewhere.
        const VN_Vector scaling = {1, 2, 3}, angles = {0.5f, 0, 0.25f}, position = {7, 8, 9};
        VN_modelSetState(source, &scaling, &angles, &position);
        const VN_Vector centre = centreInWorld({source});

        const auto count = [&](VN_GrafType type) {
            size_t result = 0;
            for (const __VN_GrafNode *node = list->first; node; node = node->next)
                result += node->type == type;
            return result;
        };
        // Looks at the models that aren't in models, which are those the command has made. They
        // aren't noted there, because the undo takes them away again.
        const auto expectLooks = [&] {
            size_t nbOfType = 0;
            std::vector<const __VN_Model *> made;
            for (const __VN_GrafNode *node = list->first; node; node = node->next) {
                const __VN_Model *model = vn_modelOf(node);
                if (!model || std::find(models.begin(), models.end(), model) != models.end())
                    continue;
                ++nbOfType;
                made.push_back(model);
                ASSERT_EQ(1, model->nbMtrl);
                // The material must be a copy: with the same one, a change of colour on the new
                // model would also colour the source.
                EXPECT_NE(material, model->mtrl[0]);
                EXPECT_EQ(0.25f, model->mtrl[0]->diffuse.green);
                ASSERT_EQ(1, model->mtrl[0]->nbTexture2D);
                EXPECT_STREQ("tiles", model->mtrl[0]->texture2D->picName);
            }
            EXPECT_EQ(test.nbMade, nbOfType);
            EXPECT_LT(length(centreInWorld(made) - centre), 0.5f);
        };
        // Counted after the source has its own material and texture, so the undo has to come back
        // to exactly these numbers.
        const size_t nbMaterials = count(VN_GRAF_MATERIAL), nbTextures = count(VN_GRAF_TEXTURE2D);
        person.dialogs = {test.dialog};
        inOneCommand([&] { test.command(source); });
        expectLooks();
        EXPECT_EQ(1, VN_historyUndoRedo(VN_UNDO));
        EXPECT_EQ(nbMaterials, count(VN_GRAF_MATERIAL));
        EXPECT_EQ(nbTextures, count(VN_GRAF_TEXTURE2D));
        EXPECT_EQ(1, VN_historyUndoRedo(VN_REDO));
        expectLooks();
        // The last undo removes the new models before the next case, which would otherwise count
        // them as its own.
        EXPECT_EQ(1, VN_historyUndoRedo(VN_UNDO));
    }
}

// Fonts are searched once per run. If none were found, the next call must search again.
TEST_F(ModelCommand, TextIsWrittenInTheChosenFont)
{
    using enum dialogs::text_3d::Item;
    const char *folder = "/usr/share/fonts/truetype/dejavu";
    if (!std::filesystem::exists(folder))
        GTEST_SKIP() << "no fonts";
    // The folder doesn't exist, so no font is found and no dialog opens.
    setenv("VN_FONTS", "/nowhere", 1);
    EXPECT_FALSE(modelMadeBy(VN_dialogGetText, {}));
    // Folders are parted by colons, and one that is missing must not stop the search in the next.
    setenv("VN_FONTS", (std::string("/nowhere:") + folder).c_str(), 1);
    EXPECT_FALSE(modelMadeBy(VN_dialogGetText, {{OK}})); // no text
    const __VN_Model *text = modelMadeBy(VN_dialogGetText, {{LIST, 0}, User::typedThen(TEXT, "Hi", OK)});
    // H is one face, and i has two, its stem and its dot, which makes three. With a group for each
    // of the two letters, there are five models below the text.
    ASSERT_TRUE(text);
    // A group for each letter, and the faces
    EXPECT_EQ(VN_modelNbSubModels(const_cast<__VN_Model *>(text)), 2 + 3);
}

// All parts must be moved together, even in single selection: the letters of a word are one selection.
TEST_F(ModelCommand, WhatIsMadeOfSeveralModelsStaysSelected)
{
    // The 0 stands for the dialog that converts faces, whose button is put in below.
    const auto commands = {std::pair<void (*)(), int>{[] { vn_extrusion(); }, dialogs::extrusion::OK},
                           {vn_revolution, dialogs::revolution::OK},
                           {vn_convert, 0}};
    for (const auto &[command, ok] : commands)
        for (const int multiple : {0, 1}) {
            // A word is a group with a face for each letter, like the text that the module makes.
            __VN_GrafNode *word =
                VN_graflistAddData(list, VN_modelAllocate("word"), VN_GRAF_MODEL, VN_ADD_UNSELECTED);
            for (const char *name : {"n", "o"})
                VN_modelCreateParent(
                    word,
                    VN_graflistAddData(list, VN_modelGetNode(faceOf(square), VN_MODELTYPE_FACE, name),
                                       VN_GRAF_MODEL, VN_ADD_UNSELECTED),
                    VN_KEEP_SELECTION);
            VN_graflistUnselectAll(list);
            VN_graflistSetMultiSelection(list, multiple);
            VN_selectGrafnode(list, word, VN_WHOLE_BRANCH);
            const int items[] = {ok ? ok : int(dialogs::convert_face::OK)};
            // A command may ask once for the word or once for each letter, so answers for two
            // dialogs are queued.
            person.dialogs = {{{items[0]}}, {{items[0]}}};
            command();
            int solids = 0;
            for (const __VN_GrafNode *node = list->first; node; node = node->next)
                solids += node->selected && node->type == VN_GRAF_MODEL;
            // The two new models are selected and the word isn't. For that, the list must be in
            // multiple selection, even if it wasn't before.
            EXPECT_EQ(2, solids) << ok;
            EXPECT_FALSE(word->selected) << ok;
            EXPECT_TRUE(list->multiSelect);
        }
    // The models were made without modelMadeBy, so models is filled anew from the list, to have
    // what is really in the scene.
    models.clear();
    for (const __VN_GrafNode *node = list->first; node; node = node->next)
        if (node->type == VN_GRAF_MODEL)
            models.push_back(vn_modelOf(node));
}

// Returns the points in world space, as displayed.
static std::vector<VN_Vector> shownPoints(const std::vector<const __VN_Model *> &models)
{
    std::vector<VN_Vector> points;
    for (const __VN_Model *model : models)
        for (VN_Vector &point : pointsOf(model)) {
            // The points come deformed in the coordinates of latdep, the model whose lattice
            // deforms them, so its matrix takes them to the world and not the model's own.
            VN_vectorMultiplyMatrix(&point, model->latdep->gmat, &point, /*count=*/1);
            points.push_back(point);
        }
    // Commands may put the points in another order, so both sides are sorted before they are
    // compared. Sorting by hundredths keeps tiny differences from changing the order: 1.2341 and
    // 1.2342 both count as 123.
    std::sort(points.begin(), points.end(), [](const VN_Vector &a, const VN_Vector &b) {
        const auto rounded = [](float value) { return std::lround(value * 100); };
        return std::tuple(rounded(a.x), rounded(a.y), rounded(a.z)) <
               std::tuple(rounded(b.x), rounded(b.y), rounded(b.z));
    });
    return points;
}

static void putIntoBentLattice(__VN_Model *model, bool branch)
{
    const int cells[] = {1, 1, 1};
    const VN_LatInterp linear[] = {VN_LATINTERP_LINEAR, VN_LATINTERP_LINEAR, VN_LATINTERP_LINEAR};
    VN_Lattice *lattice = vn_latticeAround(model, branch, cells, linear);
    // Moving one of the eight corners bends the lattice unevenly in all three directions, so a
    // wrong place or a mirrored deformation shows.
    lattice->points[7] += VN_Vector{0.2f, 0.3f, 1};
    vn_modelPutIntoLattice(model, branch, lattice);
    // Sets latdep for the model and what is below it, which shownPoints needs.
    VN_modelUpdateDependency(model, nullptr);
}

// The father is moved and scaled, and its lattice deforms the whole branch.
TEST_F(ModelCommand, WhatIsMadeBelowALatticeLiesWhereItsSourceIsSeen)
{
    using enum dialogs::convert_curve::Item;
    const struct {
        const char *name;
        VN_ModelType type;
        void *geometry;
        void (*command)();
        std::deque<User::Action> dialog;
    } cases[] = {
        {"merge",
         VN_MODELTYPE_MESH,
         VN_meshCube({1, 1, 1}, {-1, -1, -1}),
         [] { VN_mergePerform(); },
         {{merge_options::OK}}},
        {"convert a curve",
         VN_MODELTYPE_SPLINE,
         splineOf(VN_SPLINETYPE_LINEAR, square),
         vn_convert,
         {{KEEP_SHAPE}, {TO_NURBS}, {OK}}},
        {"convert a face",
         VN_MODELTYPE_FACE,
         faceOf(square),
         vn_convert,
         {{convert_face::FIRST_TARGET}, {convert_face::OK}}},
    };
    for (const auto &test : cases) {
        SCOPED_TRACE(test.name);
        __VN_Model *father = newModel("father"), *model = newModel("model", father);
        VN_modelAddDefinition(model, test.type, test.geometry);
        VN_graflistAddData(list, father, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
        const VN_Vector one = {1, 1, 1}, two = {2, 2, 2}, none = {}, high = {0, 5, 0}, away = {10, 0, 0};
        VN_modelSetState(father, &two, &none, &away);
        VN_modelSetState(model, &one, &none, &high);
        putIntoBentLattice(father, /*branch=*/true);
        ASSERT_EQ(model->latdep, father);
        std::vector<const __VN_Model *> sources = {model};
        // A merge needs a second model. It stands outside of the lattice, so deformed and plain
        // points are joined in one mesh.
        if (test.type == VN_MODELTYPE_MESH)
            sources.push_back(add("other", VN_MODELTYPE_MESH, VN_meshCube({1, 1, 1}, {-1, -1, -1})));
        // Taken before the command runs, because a merge or a conversion may change or replace its
        // sources.
        const std::vector<VN_Vector> seen = shownPoints(sources);

        VN_clearSelection(nullptr);
        VN_graflistSetMultiSelection(list, /*on=*/1);
        for (const __VN_Model *source : sources)
            VN_selectGrafnode(list, VN_findGlData(list, const_cast<__VN_Model *>(source), VN_GRAF_MODEL),
                              VN_ONLY_NODE);
        const __VN_Model *converted = modelMadeBy(test.command, test.dialog);
        VN_graflistSetMultiSelection(list, /*on=*/0);
        ASSERT_TRUE(converted);
        expectNear(shownPoints({converted}), seen, 1e-3f);
    }
}

// Checks that the image is mirrored at the YZ plane.
static void expectMirrored(const std::vector<VN_Vector> &image, const std::vector<VN_Vector> &original)
{
    // With equal numbers, it is enough to look for a partner for each point of the image. The
    // order of the points may differ.
    EXPECT_EQ(image.size(), original.size());
    for (const VN_Vector &point : image) {
        const VN_Vector before = {-point.x, point.y, point.z};
        EXPECT_TRUE(std::any_of(original.begin(), original.end(),
                                [&](const VN_Vector &p) { return length(p - before) < 1e-3f; }))
            << before.x << " " << before.y << " " << before.z;
    }
}
static void expectMirrored(const __VN_Model *image, const __VN_Model *model)
{
    expectMirrored(shownPoints({image}), shownPoints({model}));
}

TEST_F(ModelCommand, TheImageOfADeformedModelIsItsMirrorImage)
{
    using enum dialogs::symmetry_plane::Item;
    const VN_DuplicSettings former = VN_glbDuplic;
    // With this setting, copies get the animation of the shapes too.
    VN_glbDuplic.shapeAnim = 1;
    for (const bool hasShapes : {false, true}) {
        SCOPED_TRACE(hasShapes ? "shapes" : "lattice");
        __VN_Model *box = add("box", VN_MODELTYPE_MESH, VN_meshCube({1, 1, 4}, {-1, -1, 0}));
        const VN_Vector one = {1, 1, 1}, turn = {0.2f, 0.5f, 0}, position = {5, 1, 0};
        VN_modelSetState(box, &one, &turn, &position);
        if (hasShapes) {
            // The corner moves a bit further before each key, so the shapes at 0 and 1 differ and
            // the time 0.5 lies between them.
            for (const float time : {0.0f, 1.0f}) {
                auto *mesh = static_cast<VN_Mesh *>(box->data[0]);
                const VN_Vector moved = mesh->vertices[7].position + VN_Vector{0.2f, 0.3f, 1};
                VN_meshMoveVertex(mesh, 7, &moved);
                ASSERT_GT(vn_shapeInsertKey(box, time), 0);
            }
        } else {
            putIntoBentLattice(box, /*branch=*/false);
        }

        VN_clearSelection(nullptr);
        VN_selectGrafnode(list, VN_findGlData(list, box, VN_GRAF_MODEL), VN_ONLY_NODE);
        const __VN_Model *image = modelMadeBy([] { vn_symmetrySelection(); }, {{YZ_PLANE}, {OK}});
        ASSERT_TRUE(image);
        // The image must have as many shapes as the box, or it couldn't follow its animation.
        EXPECT_EQ(image->nbdef, box->nbdef);
        for (const float time : {0.0f, 0.5f, 1.0f}) {
            at(time);
            expectMirrored(image, box);
        }
    }
    VN_glbDuplic = former;
}

TEST_F(ModelCommand, TheImageOfAMovingModelMovesUnderClassicalScaling)
{
    using enum dialogs::symmetry_plane::Item;
    const VN_DuplicSettings former = VN_glbDuplic;
    // Classical scaling treats the factors of a father and his sons in its own way, so the test
    // runs under it and puts the former method back.
    const int32_t method = std::exchange(VN_glbManip.scalingMethod, VN_SCALING_CLASSICAL);
    VN_glbDuplic.transfoAnim = 1;
    for (const bool isGrouped : {false, true}) { // the image then has copies of what is above the box
        __VN_Model *box = add("box", VN_MODELTYPE_MESH, VN_meshCube({1, 1, 4}, {-1, -1, 0}));
        const VN_Vector uneven = {1, 2, 3}, turn = {0.2f, 0.5f, 0}, position = {5, 1, 0};
        VN_modelSetState(box, &uneven, &turn, &position);
        if (isGrouped) {
            vn_modelJoinInPlace(VN_findGlData(list, add("group", VN_MODELTYPE_NULL, nullptr), VN_GRAF_MODEL),
                                VN_findGlData(list, box, VN_GRAF_MODEL));
            // The box now belongs to the group, which stays in models as the root.
            std::erase(models, box);
        }
        // The image must move the other way, from -5 to -20, so its curve has to be mirrored and
        // not just its present place.
        animate(box, VN_FCV_MODEL_TRANSLATION_X, {{0, 5}, {1, 20}});

        VN_clearSelection(nullptr);
        VN_selectGrafnode(list, VN_findGlData(list, box, VN_GRAF_MODEL), VN_ONLY_NODE);
        const __VN_Model *image = modelMadeBy([] { vn_symmetrySelection(); }, {{YZ_PLANE}, {OK}});
        ASSERT_TRUE(image);
        for (const float time : {0.0f, 0.5f, 1.0f}) {
            at(time);
            // The image of a grouped box has a copy of the group as its root, with the mirrored
            // box below.
            expectMirrored(isGrouped ? image->son : image, box);
        }
    }
    VN_glbManip.scalingMethod = method;
    VN_glbDuplic = former;
}

// A master's son may be turned about one axis only, and the instance is mirrored along this axis.
TEST_F(ModelCommand, TheImageOfAnInstanceIsItsMirrorImage)
{
    using enum dialogs::symmetry_plane::Item;
    const TemporaryValue withAnimation(VN_glbDuplic.transfoAnim, 1);
    for (int axis = 0; axis < 3; ++axis) {
        SCOPED_TRACE(axis);
        __VN_Model *master = add("master", VN_MODELTYPE_MESH, VN_meshCube({1, 2, 4}, {0, -1, 0}));
        __VN_Model *son = add("son", VN_MODELTYPE_MESH, VN_meshCube({3, 1, 2}, {0, 0, -1}));
        VN_modelCreateParent(VN_findGlData(list, master, VN_GRAF_MODEL),
                             VN_findGlData(list, son, VN_GRAF_MODEL), VN_KEEP_SELECTION);
        // The son goes with its master, so it must not stay in models as a root.
        std::erase(models, son);
        VN_Vector turn = {};
        (&turn.x)[axis] = 0.6f;
        const VN_Vector one = {1, 1, 1}, uneven = {1, 2, 3}, beside = {2, 3, 4}, tilted = {0.2f, 0.5f, -0.9f};
        VN_modelSetState(son, &one, &turn, &beside);
        __VN_Model *instance = add("instance", VN_MODELTYPE_NULL, nullptr);
        // An instance has no geometry of its own. It shows the master and his son, with its own
        // place, angles and scaling.
        instance->role = VN_ALGO_INSTANCE;
        VN_instSetRelation(instance, master);
        VN_modelSetState(instance, &uneven, &tilted, &beside);
        animate(instance, VN_FCV_MODEL_ROTATION_X, {{0, 10}, {1, 80}});
        // The scaling is animated along the axis about which the son is turned, so that this axis
        // changes with each round of the loop.
        animate(instance, VN_FCV_MODEL_SCALING_X + axis, {{0, 1}, {1, 2}});

        VN_clearSelection(nullptr);
        VN_selectGrafnode(list, VN_findGlData(list, instance, VN_GRAF_MODEL), VN_ONLY_NODE);
        __VN_Model *image = modelMadeBy([] { vn_symmetrySelection(); }, {{YZ_PLANE}, {OK}});
        ASSERT_TRUE(image);
        // Expands the instance into real parts, takes their points to the world and disposes of
        // the parts again. This is what would be displayed, whichever way the image is built
        // inside.
        const auto pointsShownBy = [](__VN_Model *model) {
            __VN_Model *expanded = VN_modelExpandAllWithoutGeometry(model, /*father=*/nullptr, VN_SHOW_PARTS,
                                                                    VN_EXPAND_INSTANCES);
            std::vector<VN_Vector> points;
            for (__VN_Model *part = expanded; part; part = VN_modelNextSon(expanded, part))
                for (VN_Vector &point : pointsOf(part)) {
                    VN_vectorMultiplyMatrix(&point, part->gmat, &point, /*count=*/1);
                    points.push_back(point);
                }
            VN_instanceDispose(&expanded, /*siblings=*/0);
            return points;
        };
        for (const float time : {0.0f, 0.5f, 1.0f}) {
            at(time);
            // The master and his son are cubes with eight corners each. Fewer points would mean
            // that a part wasn't expanded.
            EXPECT_EQ(pointsShownBy(instance).size(), 16u);
            expectMirrored(pointsShownBy(image), pointsShownBy(instance));
        }
    }
}

// The skin must follow the mirrored joints, also when they are bent later.
TEST_F(ModelCommand, TheImageOfALimbBends)
{
    using enum dialogs::symmetry_plane::Item;
    __VN_Model *limb = VN_chainCreate({2, 0, 0}, {}), *end = limb;
    models.push_back(limb);
    for (int i = 0; i < 3; ++i)
        end = VN_chainAddJoint(end, VN_IN_PLANE, VN_BONE_BY_ANGLES, {}, /*length=*/2, VN_IKCNS_NONE);
    ASSERT_TRUE(end);
    // A tube with the radius 0.4 and the length 6, the same as three joints of 2. Exchanging x and
    // y lays it along the limb, which runs in the direction of x.
    __VN_Model *skin =
        add("skin", VN_MODELTYPE_MESH, meshOver(8, 12, /*round=*/true, [](double round, double along) {
                const VN_Vector point = turned(round, 0.4, 6 * along);
                return VN_Vector{point.y, point.x, point.z};
            }));
    std::erase(models, skin);
    VN_modelCreateParent(VN_findGlData(list, limb->son, VN_GRAF_MODEL),
                         VN_findGlData(list, skin, VN_GRAF_MODEL), VN_KEEP_SELECTION);
    const VN_Vector one = {1, 1, 1}, none = {};
    VN_modelSetState(skin, &one, &none, &none);
    skin->envRole = VN_ENV_LOCAL;
    VN_envelopSkelAssign(skin, limb, /*levels=*/100, VN_ASSMTHD_NEAREST);
    // Turns the second joint with all that is below it. The skin follows once the envelopes are
    // updated, so the second call must not be left out.
    const auto bend = [](__VN_Model *root, float angle) {
        const VN_Vector turn = {0, 0, angle};
        VN_modelSetRotation(root->son->son, &turn, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
        VN_envelopHierUpdate(root);
    };
    // The limb is bent before it is mirrored, so the image has to take over the rest pose as well
    // as the present one.
    bend(limb, 0.8f);

    VN_clearSelection(nullptr);
    VN_selectGrafnode(list, VN_findGlData(list, limb, VN_GRAF_MODEL), VN_WHOLE_BRANCH);
    __VN_Model *image = modelMadeBy([] { vn_symmetrySelection(); }, {{YZ_PLANE}, {OK}});
    ASSERT_TRUE(image);
    // The skin is a son of the first joint like the next joint is, so its image is looked for
    // among the brothers.
    const __VN_Model *mirrored = image->son->son;
    while (mirrored && mirrored->type != VN_MODELTYPE_MESH)
        mirrored = mirrored->brother;
    ASSERT_TRUE(mirrored);
    expectMirrored(mirrored, skin);
    // Both get the same angle: the axes of the image are mirrored with it, so equal angles must
    // bend it in the mirrored way.
    bend(limb, -0.5f);
    bend(image, -0.5f);
    expectMirrored(mirrored, skin);
}

// Keys of a hand are places in the world. Its height has none, and when the arm is mirrored, the hand is out of reach.
TEST_F(ModelCommand, TheImageOfAnArmReachesForMirroredPlaces)
{
    const VN_DuplicSettings former = std::exchange(VN_glbDuplic, {});
    VN_glbDuplic.transfoAnim = 1;
    __VN_Model *arm = VN_chainCreate({2, 0, 0}, {0, 0.3f, 0}), *hand = arm;
    models.push_back(arm);
    for (int i = 0; i < 2; ++i)
        hand =
            VN_chainAddJoint(hand, VN_IN_PLANE, VN_BONE_BY_ANGLES, {0, 0, 0.3f}, /*length=*/2, VN_IKCNS_NONE);
    ASSERT_TRUE(hand);
    animate(hand, VN_FCV_MODEL_TRANSLATION_X, {{0, 5}, {1, 20}});
    animate(hand, VN_FCV_MODEL_TRANSLATION_Z, {{0, 0}, {1, -2}});
    // Both ends of the movement are computed once before the arm is copied.
    for (const float time : {0.0f, 1.0f})
        at(time);

    const char *const planes[] = {"0", "1"}; // perpendicular to X, and between the axes
    for (const char *second : planes) {
        VN_clearSelection(nullptr);
        VN_selectGrafnode(list, VN_findGlData(list, arm, VN_GRAF_MODEL), VN_WHOLE_BRANCH);
        using enum symmetry_plane::Item;
        const __VN_Model *image =
            modelMadeBy([] { vn_symmetrySelection(); }, {{EQUATION},
                                                         User::typed(FIRST_NUMBER, "1"),
                                                         User::typed(SECOND_NUMBER, second),
                                                         User::typed(THIRD_NUMBER, "0"),
                                                         User::typed(LAST_NUMBER, "0"),
                                                         {OK}});
        ASSERT_TRUE(image);
        // The plane goes through the origin, and its normal needn't have the length 1, since the
        // formula below divides by its square. With (1, 1, 0), the point (3, 1, 0) goes to (-1,
        // -3, 0).
        const VN_Vector normal = {1, float(atof(second)), 0};
        for (const float time : {0.0f, 0.5f, 1.0f}) {
            at(time);
            const __VN_Model *part = image;
            // The image has the same structure as the arm, so both are walked down in step, one
            // joint at a time.
            for (const __VN_Model *of = arm; of; of = of->son, part = part->son)
                EXPECT_LT(length(of->gtrs - normal * (2 * dot(of->gtrs, normal) / dot(normal, normal)) -
                                 part->gtrs),
                          1e-3f)
                    << second << ", " << time << ", " << of->name;
        }
    }
    VN_glbDuplic = former;
}

// The hand has no keys for its height, so it is lifted with the arm, also if the copy hasn't been evaluated yet.
TEST_F(ModelCommand, ACopiedArmIsLiftedWithItsHand)
{
    const VN_DuplicSettings former = std::exchange(VN_glbDuplic, {});
    VN_glbDuplic.transfoAnim = 1;
    __VN_Model *arm = VN_chainCreate({}, {});
    models.push_back(arm);
    __VN_Model *elbow = VN_chainAddJoint(arm, VN_IN_PLANE, VN_BONE_BY_ANGLES, {0, 0, 0.5f}, /*length=*/2,
                                         VN_IKCNS_NONE),
               *hand = VN_chainAddJoint(elbow, VN_IN_PLANE, VN_BONE_BY_ANGLES, {0, 0, -1}, /*length=*/2,
                                        VN_IKCNS_NONE);
    ASSERT_TRUE(hand);
    animate(hand, VN_FCV_MODEL_TRANSLATION_X, {{0, 3}, {1, 2}});
    at(0);
    VN_clearSelection(nullptr);
    VN_selectGrafnode(list, VN_findGlData(list, arm, VN_GRAF_MODEL), VN_WHOLE_BRANCH);
    // The scene isn't computed between this copy and the lift, which is the case that matters
    // here.
    __VN_Model *copy = modelMadeBy([] { vn_duplicateSelection(/*polygons=*/0, /*instance=*/0); });
    ASSERT_TRUE(copy);

    const VN_Vector up = {0, 5, 0};
    // The root is moved with its whole branch, so a hand that kept its old height would stay 5
    // behind.
    VN_modelSafeSetTranslation(copy, &up, /*local=*/1, VN_WHOLE_BRANCH, /*centre=*/0);
    for (const float time : {0.0f, 1.0f}) {
        at(time);
        // The hand is three levels below the root of the copy, as it is in the arm itself.
        EXPECT_LT(length(hand->gtrs + up - copy->son->son->son->gtrs), 1e-3f) << time;
    }
    VN_glbDuplic = former;
}

// Larger cuts would leave crossing polygons, and cuts of 0 coinciding corners.
TEST_F(ModelCommand, CornersAreOnlyCutAsFarAsTheyGo)
{
    __VN_Model *cube = modelMadeBy(VN_dialogGetCube, {User::typedThen(cube::SIZE, "2", cube::OK)});
    const VN_Vector two = {2, 2, 2}, none = {};
    VN_modelSetState(cube, &two, &none, &none); // its sides are 4 long in world space
    // The only cut that succeeds comes last, since it changes the cube for good. Two bevels meet
    // in the middle of an edge of 4, so 1.9 still fits and 2.1 doesn't.
    const struct {
        void (*command)();
        const char *amount;
        bool isPossible;
    } cases[] = {{vn_roundSelection, "5", false}, {vn_roundSelection, "-1", false},
                 {vn_bevelPerform, "2.1", false}, {vn_bevelPerform, "-1", false},
                 {vn_roundSelection, "0", false}, {vn_bevelPerform, "0", false},
                 {vn_bevelPerform, "1.9", true}};
    for (const auto &[command, amount, isPossible] : cases) {
        person.dialogs = {{User::typedThen(rounding::AMOUNT, amount, rounding::OK)}};
        command();
        EXPECT_EQ(meshOf(cube)->nbVertices, isPossible ? 24 : 8) << amount;
    }
}

// The keys of a cluster contain the handles of its points, which must be exchanged when the curve is reversed.
TEST_F(ModelCommand, AClusterStaysOnItsPointWhenWhatHasItIsTurnedRoundOrMirrored)
{
    using enum dialogs::symmetry_plane::Item;
    const VN_DuplicSettings former = VN_glbDuplic;
    VN_glbDuplic.klusterDup = VN_glbDuplic.klusterAnim = 1;
    for (const bool isFace : {false, true})
        for (const bool isMirrored : {false, true}) {
            SCOPED_TRACE(std::string(isFace ? "face" : "curve") + (isMirrored ? " mirrored" : " turned"));
            vn_SplinePtr spline(splineOf(VN_SPLINETYPE_BEZIER, {{1, 0, 0}, {4, 0, 0}, {4, 6, 0}, {1, 5, 0}},
                                         /*closed=*/true));
            // The z of the handles is the number of the key, so handles that were exchanged or
            // taken from another key can be told apart.
            for (int i = 0; i < spline->nbKey; ++i)
                spline->keys[i].outHandle = spline->keys[i].position + VN_Vector{0.25f, 0.5f, float(i)};
            __VN_Model *model = add("curve", VN_MODELTYPE_SPLINE, spline.release());
            VN_clearSelection(nullptr);
            VN_selectGrafnode(list, VN_findGlData(list, model, VN_GRAF_MODEL), VN_ONLY_NODE);
            if (isFace)
                vn_createFace();
            // Key 1 is at (4, 0, 0), which is what the checks below look for.
            int16_t on = 1;
            VN_ctrlVertexGetSetTagged(model, 1, /*get=*/0, &on);
            kluster *cluster = VN_klusterAddToList(model, vn_klusterNewName(model), /*makesElement=*/1);
            ASSERT_TRUE(vn_klusterSetFromTagged(model, cluster));
            ASSERT_EQ(vn_clusterAddKey(model), 0);

            __VN_Model *now = model;
            // Mirroring makes a new model, whereas turning round changes the model itself, so now
            // is the one to look at in both cases.
            if (isMirrored)
                now = modelMadeBy([] { vn_symmetrySelection(); }, {{YZ_PLANE}, {OK}});
            else
                vn_inverseSelection();
            ASSERT_TRUE(now && now->klusters && now->klusters->anim && now->klusters->anim->keys);
            const int32_t *index = now->klusters->indexes;
            const VN_Spline *curve = isFace ? &static_cast<VN_Face *>(now->data[0])->contour
                                            : static_cast<VN_Spline *>(now->data[0]);
            // A cluster of a face has two numbers for a point, the curve and the key in it. For a
            // curve, one number is enough.
            const int32_t number = isFace ? index[1] : index[0]; // in a face, the contour comes first
            const VN_SplineKey &key = curve->keys[number];
            // A key of the cluster stores nine numbers for this point: the handle before it, its
            // position and the handle after it. They must agree with the curve in this order, or
            // the animation would exchange the handles.
            const float *entry = now->klusters->anim->keys->entries;
            // The sign of x depends on whether the curve was mirrored, so the amount alone is
            // compared.
            EXPECT_NEAR(fabsf(key.position.x), 4, 1e-4f);
            EXPECT_NEAR(key.position.y, 0, 1e-4f);
            EXPECT_LT(length(vector(entry[0], entry[1], entry[2]) - key.inHandle), 1e-4f);
            EXPECT_LT(length(vector(entry[3], entry[4], entry[5]) - key.position), 1e-4f);
            EXPECT_LT(length(vector(entry[6], entry[7], entry[8]) - key.outHandle), 1e-4f);
            // After turning round, now is the model itself, and the second call then finds no
            // clusters.
            VN_klusterDisposeAll(now);
            VN_klusterDisposeAll(model);
        }
    VN_glbDuplic = former;
}

TEST_F(ModelCommand, WhatIsCopiedKeepsTheAnimationOfItsClustersWhenTheCopyIsUndone)
{
    using enum dialogs::symmetry_plane::Item;
    const VN_DuplicSettings former = VN_glbDuplic;
    VN_glbDuplic.klusterDup = VN_glbDuplic.klusterAnim = 1;
    __VN_Model *model = modelMadeBy(VN_dialogGetCube, {{cube::OK}});
    int16_t on = 1;
    VN_ctrlVertexGetSetTagged(model, 1, /*get=*/0, &on);
    kluster *cluster = VN_klusterAddToList(model, vn_klusterNewName(model), /*makesElement=*/1);
    ASSERT_TRUE(vn_klusterSetFromTagged(model, cluster));
    ASSERT_EQ(vn_clusterAddKey(model), 0);
    // The curve hangs on the element of the cluster, so both have to be there. The first cluster
    // of the model is enough, since there is only one.
    const auto hasCurve = [](const __VN_Model *each) {
        __VN_Elem *elem = vn_elementOf(each->klusters);
        return elem && VN_edFindFcv(elem, VN_RELGR_GEOM, VN_ATTR_CLUSTER_INTERPOLATION);
    };
    ASSERT_TRUE(hasCurve(model));

    __VN_Model *copy = inOneCommand([this] {
        return modelMadeBy([] { vn_symmetrySelection(); }, {{YZ_PLANE}, {OK}});
    });
    ASSERT_TRUE(copy && hasCurve(copy));
    // The loop variable is the direction itself: 0 undoes the copy, and 1 makes it again.
    for (const int redo : {0, 1}) {
        EXPECT_EQ(1, VN_historyUndoRedo(redo));
        EXPECT_TRUE(hasCurve(model)) << redo;
        // A second cluster would mean that undo or redo had added the cluster once more instead of
        // restoring it.
        EXPECT_FALSE(model->klusters->next) << redo;
    }
    EXPECT_TRUE(hasCurve(copy));
    VN_klusterDisposeAll(copy);
    VN_klusterDisposeAll(model);
    VN_glbDuplic = former;
}

// If undo made second elements for the shapes, the files would lose their curves.
TEST_F(ModelCommand, TheShapesOfACopyHaveOneElementHoweverOftenItIsUndone)
{
    using enum dialogs::symmetry_plane::Item;
    const VN_DuplicSettings former = VN_glbDuplic;
    VN_glbDuplic.shapeAnim = 1;
    // A copy made on its own and one that comes as the son of another are both tried, as elements
    // might be missed or doubled further down the branch.
    for (const bool isSon : {false, true}) {
        SCOPED_TRACE(isSon);
        __VN_Model *top = add("top", VN_MODELTYPE_MESH, VN_meshCube({1, 1, 4}, {-1, -1, 0}));
        __VN_Model *box = isSon ? add("box", VN_MODELTYPE_MESH, VN_meshCube({1, 1, 4}, {-1, -1, 0})) : top;
        if (isSon) {
            VN_modelCreateParent(VN_findGlData(list, top, VN_GRAF_MODEL),
                                 VN_findGlData(list, box, VN_GRAF_MODEL), VN_KEEP_SELECTION);
            std::erase(models, box);
        }
        for (const float time : {0.0f, 1.0f})
            ASSERT_GT(vn_shapeInsertKey(box, time), 0);
        VN_clearSelection(nullptr);
        VN_selectGrafnode(list, VN_findGlData(list, top, VN_GRAF_MODEL), VN_WHOLE_BRANCH);

        __VN_Model *image = inOneCommand([this] {
            return modelMadeBy([] { vn_symmetrySelection(); }, {{YZ_PLANE}, {OK}});
        });
        ASSERT_TRUE(image);
        // The pointer is kept through undo and redo, and the same model has to come back, or no
        // element would be found for it.
        const __VN_Model *copy = isSon ? image->son : image;
        for (const int redo : {0, 1, 0, 1}) {
            EXPECT_EQ(1, VN_historyUndoRedo(redo));
            // Counts the living elements of the chapter that belong to the copy: none after an
            // undo, one after a redo. The second round would show elements that pile up.
            int count = 0;
            for (const __VN_Elem *elem :
                 vn_liveElements(vn_elemdictChapter(vn_currentDict(), chapters::shapes)))
                count += elem->data == copy;
            EXPECT_EQ(count, redo);
        }
    }
    VN_glbDuplic = former;
}

// A curve that becomes a face is reversed, so that its points get other numbers.
TEST_F(ModelCommand, AClusterStaysOnItsPointWhenANurbsCurveBecomesAFace)
{
    __VN_Model *model =
        addNurbs({{0, 0, 0}, {4, 0, 0}, {4, 6, 0}, {0, 6, 0}, {-2, 3, 0}}, 4, /*closed=*/true);
    auto *curve = static_cast<__VN_NurbsCrv *>(model->definition);
    // The position is copied now, since the curve is reversed and moved into the face.
    const VN_Vector position = vector(curve->points[1].x, curve->points[1].y, 0);
    int16_t on = 1;
    VN_ctrlVertexGetSetTagged(model, 1, /*get=*/0, &on);
    kluster *cluster = VN_klusterAddToList(model, vn_klusterNewName(model), /*makesElement=*/1);
    ASSERT_TRUE(vn_klusterSetFromTagged(model, cluster));
    VN_selectGrafnode(list, VN_findGlData(list, model, VN_GRAF_MODEL), VN_ONLY_NODE);
    vn_createFace();
    ASSERT_EQ(model->type, VN_MODELTYPE_FACE);
    cluster = model->klusters;
    ASSERT_TRUE(cluster && cluster->nbPoints == 1);
    // In the face, the point has two numbers, first the curve and then the point in it. Looking it
    // up this way must lead to the place of the tagged point, whatever number it has now.
    const VN_NurbsPoint &point = static_cast<VN_Face *>(model->definition)
                                     ->nurbsCurves[cluster->indexes[0]]
                                     .points[cluster->indexes[1]];
    EXPECT_LT(length(vector(point.x, point.y, 0) - position), 1e-4f);
}
