/*
 * Opens the information dialogs on small models and checks what OK writes, what Cancel leaves
 * alone and what Undo takes back. A test builds a model, enters it in the scene list with show(),
 * queues actions in a PresentUser and then calls the dialog function. VN_dialogGrafNodeInfo shows
 * a page that fits the data of the model, while VN_infoPoints works on list->lastSelected. An edit
 * can replace the data of a model, so the tests fetch pointers into it again after a dialog. What
 * a page showed before each action is kept in user.seen.
 */
#include "editor/info_dialog.h"

#include <array>
#include <span>

#include "core/anim/fcurve_types.h"
#include "core/anim/updlist.h"
#include "core/construction/boolean_relation.h"
#include "core/construction/live_surface.h"
#include "core/database/playctrl.h"
#include "core/database/relation_types.h"
#include "core/database/reldata.h"
#include "core/deform/cluster.h"
#include "core/deform/metaball.h"
#include "core/deform/shape.h"
#include "core/geometry/face.h"
#include "core/geometry/mesh.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/geometry/primitive.h"
#include "core/geometry/spline.h"
#include "core/geometry/trim/composite.h"
#include "core/kinematics/algo_type.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/model/history.h"
#include "core/model/transform.h"
#include "core/system/alloc.h"
#include "core/system/status.h"
#include "core/system/status_log.h"
#include "dialogs/bezier_keys.h"
#include "dialogs/face_contours.h"
#include "dialogs/face_information.h"
#include "dialogs/metaball.h"
#include "dialogs/metaball_system.h"
#include "dialogs/node_information.h"
#include "dialogs/nurbs_curve_information.h"
#include "dialogs/nurbs_surface_information.h"
#include "dialogs/patch_information.h"
#include "dialogs/plane_intersection.h"
#include "dialogs/point_list.h"
#include "dialogs/point_list_with_trim_curves.h"
#include "dialogs/polygon_mesh_information.h"
#include "dialogs/render_properties.h"
#include "dialogs/render_setup_of_model.h"
#include "dialogs/shapes.h"
#include "dialogs/spline_information.h"
#include "dialogs/texture_coordinates.h"
#include "dialogs/texture_information.h"
#include "dialogs/trimmed_nurbs_surface_information.h"
#include "draw/overlay.h"
#include "tests/anim/animated_scene.h"
#include "tests/database/sample_models.h"
#include "tests/editor/dialog_user.h"

using namespace dialogs;

namespace
{

struct InfoDialog : AnimatedScene {
    void SetUp() override
    {
        AnimatedScene::SetUp();
        // The flag is global, so TearDown sets it to 1 again.
        VN_uniqueNameFlag = 0;
    }
    void TearDown() override
    {
        EXPECT_EQ(0, VN_mdlDragPoint) << "a point stays marked in the views";
        VN_uniqueNameFlag = 1;
        VN_historyDispose();
        AnimatedScene::TearDown();
    }
    // Enters the model in the scene list, unselected, and returns the node that stands for it
    // there. The dialogs are opened on this node, not on the model.
    __VN_GrafNode *show(__VN_Model *model)
    {
        VN_graflistAddData(list, model, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
        return VN_findGlData(list, model, VN_GRAF_MODEL);
    }
};

TEST_F(InfoDialog, RenamesOnlyToAFreeName)
{
    using enum dialogs::node_information::Item;
    __VN_Model *model = newModel("first");
    // The child carries the name that the first rename asks for, so that name is taken.
    VN_modelAddDefinition(newModel("below", model), VN_MODELTYPE_MESH, VN_meshCube({1, 1, 1}, {0, 0, 0}));
    __VN_GrafNode *node = show(model);
    node->selected = VN_SELECTED_HEAD;
    // The flags are set by hand to have known letters in the CHANGES field below.
    model->changed = VN_CHANGED_AT_START;

    PresentUser user;
    // The first dialog refuses "below" and stays open, which is why it needs a Cancel. The second
    // accepts "free" and closes by itself.
    user.dialogs = {{DialogUser::typedThen(NAME, "below", OK), {CANCEL}},
                    {DialogUser::typedThen(NAME, "free", OK)}};
    VN_dialogGrafNodeInfo(node);
    EXPECT_STREQ(model->name, "first");
    ASSERT_GE(user.seen.size(), 2u);
    EXPECT_EQ(user.seen[0][PARENT], "nil");
    EXPECT_EQ(user.seen[0][CHILD], "below");
    EXPECT_EQ(user.seen[0][CHANGES], "SRTGH    ");
    EXPECT_EQ(user.seen[0][KIND], "Standard");
    // The last page seen is the one after the refusal, where the typed name has been replaced by a
    // free one.
    EXPECT_NE(user.seen.back()[NAME], "below") << "a name that would do is offered";
    VN_dialogGrafNodeInfo(node);
    EXPECT_STREQ(model->name, "free");

    // The dialog names the kind of each icon.
    for (const VN_AlgoType role : {VN_ALGO_GRAVITY, VN_ALGO_FORCE, VN_ALGO_WIND, VN_ALGO_FAN, VN_ALGO_NAIL,
                                   VN_ALGO_LIN_CONTROL, VN_ALGO_ANG_CONTROL}) {
        // The dialog is opened and cancelled once for each role.
        model->role = role;
        user.dialogs = {{{CANCEL}}};
        VN_dialogGrafNodeInfo(node);
    }
    model->role = VN_ALGO_NONE;
}

TEST_F(InfoDialog, ChangesNormalsAndMatteOfAMeshUnlessCancelled)
{
    using enum dialogs::polygon_mesh_information::Item;
    __VN_Model *lift = newModel("lift"), *model = newModel("cube");
    show(lift);
    // At the time 0 this curve would put the model at y = 3. Its y must still be 0 at the end,
    // which shows that the dialog didn't evaluate the whole scene.
    animate(lift, VN_FCV_MODEL_TRANSLATION_Y, {{0, 3}, {1, 5}});
    VN_modelAddDefinition(model, VN_MODELTYPE_MESH, VN_meshCube({1, 1, 1}, {-1, -1, -1}));
    __VN_GrafNode *node = show(model);
    auto *mesh = static_cast<VN_Mesh *>(model->data[0]);
    mesh->flags = VN_MESH_FACETED | VN_MESH_KEEPS_NORMALS;

    PresentUser user;
    // Both dialogs choose averaged normals and the matte, the first one to be cancelled and the
    // second one to be kept.
    user.dialogs = {{{AVERAGED}, {HOLD_OUT}, {CANCEL}},
                    {{AVERAGED},
                     DialogUser::typedThen(MATTE, "0.25", HOLD_OUT),
                     DialogUser::typedThen(ANGLE, "100", OK)}};
    VN_dialogGrafNodeInfo(node);
    EXPECT_EQ(mesh->flags & (VN_MESH_FACETED | VN_MESH_KEEPS_NORMALS | VN_MESH_CREASED),
              (VN_MESH_FACETED | VN_MESH_KEEPS_NORMALS));
    EXPECT_EQ(model->matteMode, 0);
    EXPECT_EQ(user.seen[0][CLOSED], "Yes");
    // The cube reaches from -1 to 1, so its volume is 2 * 2 * 2 = 8. The sign is left out of the
    // check.
    EXPECT_FLOAT_EQ(std::abs(std::stof(user.seen[0][VOLUME])), 8);

    VN_dialogGrafNodeInfo(node);
    // OK can have put another mesh in the place of the first.
    mesh = static_cast<VN_Mesh *>(model->data[0]);
    EXPECT_EQ(mesh->flags & (VN_MESH_FACETED | VN_MESH_KEEPS_NORMALS | VN_MESH_CREASED),
              (VN_MESH_KEEPS_NORMALS | VN_MESH_CREASED));
    EXPECT_FLOAT_EQ(mesh->creaseAngle, 100);
    // The edges of a cube have 90 degrees, less than the 100 typed, so the normals of the three
    // faces at a corner are averaged. The result is (1, 1, 1) / sqrt(3) but for the signs, and the
    // square of x is 1/3.
    EXPECT_NEAR(mesh->polygons[0].nodes[0].normal.x * mesh->polygons[0].nodes[0].normal.x, 1 / 3.0, 1e-3)
        << "its edges are round now";
    EXPECT_EQ(model->matteMode, 1);
    EXPECT_FLOAT_EQ(model->matte, 0.25f);
    EXPECT_EQ(lift->trans.y, 0) << "only the mesh is evaluated";

    // The log is opened so that the messages can be read back below.
    VN_statusInitPath();
    VN_statusOpenFile();
    const VN_Vector one = {1, 1, 1}, scaling = {1, 2, 1}, none = {};
    for (const bool isScaled : {false, true}) {
        // The search begins at the length that the log had before, so that older messages don't
        // count.
        const size_t logged = vn_messagesOfRun().size();
        // A scaling of 2 along y alone must bring the message; a scaling of 1 must not.
        VN_modelSetState(model, isScaled ? &scaling : &one, &none, &none);
        user.dialogs = {{{CANCEL}}};
        VN_dialogGrafNodeInfo(node);
        EXPECT_EQ(isScaled, vn_messagesOfRun().find("without its scaling", logged) != std::string::npos);
    }
    vn_statusCloseFile();
    VN_statusDeleteFile();
}

// The normals are averaged anew at each OK, which must not pass for a change by the user.
TEST_F(InfoDialog, RenamesALiveBooleanThatGoesOnFollowingItsOperands)
{
    using enum dialogs::polygon_mesh_information::Item;
    // Makes a cube whose stored normals differ from those that a new averaging would give. The
    // dialog thus has a reason to change the mesh at OK even if the user typed nothing but a name.
    const auto addCube = [&](const char *name, VN_Vector high) {
        VN_Mesh *mesh = VN_meshCube(high, {0, 0, 0});
        // No cosine is below -1, so no edge counts as hard while the normals are computed.
        mesh->creaseCos = -1; // all edges are round
        VN_meshComputeHardEdge(mesh, VN_MESH_ALL);
        VN_meshComputesVertexNormal(mesh, VN_MESH_ALL);
        // 0.5 is the cosine of 60 degrees. The faces of a cube meet at 90 degrees, whose cosine is
        // 0, so its edges are hard now. The normals aren't computed again after this.
        mesh->creaseCos = 0.5f; // the edges turn hard, but keep their round normals
        VN_meshComputeHardEdge(mesh, VN_MESH_ALL);
        __VN_Model *model = newModel(name);
        VN_modelAddDefinition(model, VN_MODELTYPE_MESH, mesh);
        show(model);
        return model;
    };
    const auto evaluate = [] { VN_sceneUpdateItems(/*seconds=*/0); };
    __VN_Model *rest =
        vn_modelMakeBoolean(addCube("block", {2, 2, 2}), addCube("hole", {1, 1, 1}), VN_animBoolAllocate());
    ASSERT_TRUE(rest);
    // This model doesn't come from newModel, so it is entered in the fixture's list by hand.
    models.push_back(rest);
    evaluate();

    PresentUser user;
    user.dialogs = {{DialogUser::typedThen(NAME, "rest", OK)}};
    VN_dialogGrafNodeInfo(VN_findGlData(list, rest, VN_GRAF_MODEL));
    // If the dialog had taken the new normals for an edit, the result would no longer follow its
    // operands; the evaluation gives that a chance to show.
    evaluate();
    EXPECT_STREQ(rest->name, "rest");
    EXPECT_TRUE(vn_surfaceData(vn_elementOf(rest), VN_REL_ANIMATED_BOOLEAN));
}

// Makes a flat Bezier patch of 4 by 4 points with a distance of 1.
static VN_Patch *newPatch()
{
    VN_Patch *patch = VN_patchAllocate();
    patch->uType = patch->vType = VN_SPLINETYPE_BEZIER;
    patch->uNbPoints = patch->vNbPoints = 4;
    patch->points = static_cast<VN_Hvector *>(calloc(16, sizeof(VN_Hvector)));
    patch->pointFlags = static_cast<uint16_t *>(calloc(16, sizeof(uint16_t)));
    // The integer division is meant: point 6 gets x = 6 / 4 = 1 and y = 6 % 4 = 2. The last 1 is
    // the weight.
    for (int i = 0; i < 16; ++i)
        patch->points[i] = {float(i / 4), float(i % 4), 0, 1};
    // The matrix is brought up to date before the surface is computed.
    VN_patchUpdateMatrix(patch);
    VN_patchUpdateSurface(patch);
    return patch;
}

TEST_F(InfoDialog, DividesAndCapsAPatchInOneStepOfTheHistory)
{
    using enum dialogs::patch_information::Item;
    VN_Patch *patch = newPatch();
    __VN_Model *model = newModel("sheet");
    VN_modelAddDefinition(model, VN_MODELTYPE_PATCH, patch);
    __VN_GrafNode *node = show(model);

    PresentUser user;
    user.dialogs = {{DialogUser::typedThen(STEPS, "6", CAPPING), {OK}}};
    VN_dialogGrafNodeInfo(node);
    // There are two triangles for each field of the grid: 3 * 3 * 2 = 18 with the steps at the
    // start, and 6 * 3 * 2 = 36 once 6 is typed for one direction.
    EXPECT_EQ(user.seen[0][TRIANGLES], "18");
    EXPECT_EQ(user.seen[1][TRIANGLES], "36") << "of the steps that were typed";
    patch = static_cast<VN_Patch *>(model->data[0]);
    EXPECT_EQ(patch->uStep, 6);
    EXPECT_EQ(patch->capUStart, 1);
    // The points 0 and 3 were at y = 0 and y = 3, the two ends of the border that the cap draws
    // together.
    EXPECT_FLOAT_EQ(patch->points[0].y, patch->points[3].y) << "its first border lies in one point";
    // A single undo must take back the steps and the cap together.
    EXPECT_EQ(VN_historyUndoRedo(VN_UNDO), 1);
    // The undo, too, can put another patch in place, so the pointer is fetched again.
    patch = static_cast<VN_Patch *>(model->data[0]);
    EXPECT_EQ(patch->uStep, 3);
    EXPECT_FLOAT_EQ(patch->points[3].y, 3);
}

// While the page of the surface is open, each shape that is shown is deformed again.
TEST_F(InfoDialog, RemovesTheShapesOfADeformedSurface)
{
    using enum dialogs::shapes::Item;
    __VN_Model *model = newModel("sheet");
    VN_modelAddDefinition(model, VN_MODELTYPE_NURBS_SURFACE, VN_nurbsGrid(4, 4, 10, 10, 2, 2));
    __VN_GrafNode *node = show(model);
    // Each of these frames gets a shape, which makes four sets of data with the first one.
    for (const int frame : {1, 10, 20}) {
        VN_frameCurrent = frame;
        VN_shapeAddKey(model, /*ask=*/0, /*fromDefinition=*/0);
    }
    VN_frameCurrent = 1;
    ASSERT_EQ(model->nbdef, 4);
    // From here on the surface that is shown is no longer data[0] but a copy, as with a deformed
    // surface. Changes must still reach data[0].
    model->definition = VN_nurbsSrfCopy(static_cast<VN_NurbsSrf *>(model->data[0]));

    PresentUser user;
    // Up to the first OK the actions belong to the page of shapes, the rest to the page of the
    // surface. REMOVE comes three times without a new choice in the list, so the selection must
    // pass on to a remaining shape.
    user.dialogs = {
        {{nurbs_surface_information::SHAPES},
         {LIST, 1},
         {REMOVE},
         {REMOVE},
         {REMOVE},
         {OK},
         DialogUser::typed(nurbs_surface_information::LINES + 1, "4"),
         DialogUser::typedThen(nurbs_surface_information::STEPS, "7", nurbs_surface_information::OK)}};
    VN_dialogGrafNodeInfo(node);
    ASSERT_EQ(model->nbdef, 1);
    const auto *surface = static_cast<const VN_NurbsSrf *>(model->data[0]);
    // Of each pair only the typed direction changes: 4 lines in v and 7 steps in u. The other two
    // values stay at 1.
    EXPECT_EQ((std::array{surface->uCurveDraw, surface->vCurveDraw, surface->uNoStep, surface->vNoStep}),
              (std::array{1, 4, 7, 1}));
}

TEST_F(InfoDialog, WritesTypedPointsInTheWorldOrTheModel)
{
    using enum dialogs::point_list::Item;
    __VN_Model *model = newModel("cube");
    VN_modelAddDefinition(model, VN_MODELTYPE_MESH, VN_meshCube({1, 1, 1}, {-1, -1, -1}));
    list->lastSelected = show(model);
    // The model is moved by 10 in x, so that points in the world and in the model differ.
    const VN_Vector one = {1, 1, 1}, none = {}, position = {10, 0, 0};
    VN_modelSetState(model, &one, &none, &position);
    // Reads the mesh anew at each call, since the dialog and the undo can replace it.
    const auto vertex = [&](int i) { return static_cast<VN_Mesh *>(model->data[0])->vertices[i].position; };
    const VN_Vector first = vertex(0), third = vertex(2);

    PresentUser user;
    user.dialogs = {{{GLOBAL}, {LIST, 2}, DialogUser::typedThen(VALUES, "15", APPLY), {OK}}};
    VN_infoPoints(list);
    // 15 was typed in the world, and 15 - 10 = 5 is stored in the model. Row 2 of the list is
    // vertex 2, counted from 0.
    EXPECT_FLOAT_EQ(vertex(2).x, 5);
    EXPECT_EQ(vertex(2).y, third.y);
    EXPECT_EQ(vertex(0).x, first.x);
    // The undo brings back the position from before the dialog.
    VN_historyUndoRedo(VN_UNDO);
    EXPECT_EQ(vertex(2).x, third.x);
}

TEST_F(InfoDialog, GivesOutlinesFinerSteps)
{
    PresentUser user;
    __VN_Model *curve = newModel("curve");
    VN_modelAddDefinition(curve, VN_MODELTYPE_NURBS_CURVE, VN_nurbsCompGetOpenNC(4, 2, 4));
    using nurbs_curve_information::Item::STEPS;
    user.dialogs = {{DialogUser::typedThen(STEPS, "7", nurbs_curve_information::OK)}};
    VN_dialogGrafNodeInfo(show(curve));
    EXPECT_EQ(static_cast<__VN_NurbsCrv *>(curve->definition)->noStep, 7);

    __VN_Model *square = newModel("square");
    VN_modelAddDefinition(square, VN_MODELTYPE_SPLINE, VN_splineSquare(2));
    user.dialogs = {{{spline_information::PHANTOM},
                     DialogUser::typedThen(spline_information::STEPS, "5", spline_information::OK)}};
    VN_dialogGrafNodeInfo(show(square));
    EXPECT_EQ(static_cast<VN_Spline *>(square->definition)->step, 5);

    // The points of the hole are edited, too.
    __VN_Model *ring = newModel("ring");
    VN_modelAddDefinition(ring, VN_MODELTYPE_FACE, sampleFace(/*nurbs=*/false));
    list->lastSelected = show(ring);
    // The page begins with the outer contour, which gets the 9. Row 1 of the list is the hole,
    // which gets the 8, and the change of row must not lose the 9.
    user.dialogs = {{DialogUser::typed(face_information::STEPS, "9"),
                     {face_information::LIST, 1},
                     DialogUser::typedThen(face_information::STEPS, "8", face_information::OK)}};
    VN_dialogGrafNodeInfo(list->lastSelected);
    EXPECT_EQ(static_cast<VN_Face *>(ring->definition)->contour.step, 9);
    EXPECT_EQ(static_cast<VN_Face *>(ring->definition)->holes[0].step, 8);
    // Three dialogs follow each other: the list of contours, the page of keys for the hole, and
    // the list again, which then has to be closed.
    user.dialogs = {
        {{face_contours::LIST, 1}, {face_contours::EDIT}},
        {DialogUser::typedThen(bezier_keys::POSITION, "0.5", bezier_keys::APPLY), {bezier_keys::OK}},
        {{face_contours::LIST, 0}, {face_contours::OK}}};
    VN_infoPoints(list);
    EXPECT_EQ(static_cast<VN_Face *>(ring->definition)->holes[0].keys[0].position.x, 0.5f);
}

TEST_F(InfoDialog, KeepsThePointsOfASurfaceAndOfEachCurveOnIt)
{
    using enum dialogs::point_list::Item;
    VN_NurbsSrf *srf = VN_nurbsGrid(4, 4, 10, 10, 2, 2);
    __VN_NurbsCrv *curve = VN_nurbsCompGetOpenNC(4, 2, 4);
    // The curve runs along the surface at 0.5 in the first direction, from 0 to 0.3 in the second.
    for (int i = 0; i < 4; ++i)
        curve->points[i] = {0.5, 0.1 * i, 0, 1, 0};
    srf->noTrims = 2;
    srf->trims = static_cast<VN_NurbsCompCrv **>(VN_calloc(2, sizeof(VN_NurbsCompCrv *)));
    // One curve serves both trims and is disposed after the loop. Each trim must have points of
    // its own, since the dialog later gives them different values.
    for (int i = 0; i < 2; ++i)
        srf->trims[i] = VN_nurbsCompFromCurve(curve);
    VN_nurbsCrvDispose(&curve);
    __VN_Model *model = newModel("sheet");
    VN_modelAddDefinition(model, VN_MODELTYPE_NURBS_SURFACE, srf);
    show(model);

    PresentUser user;
    // The first value goes to the surface, the next ones to the curves chosen in TRIMS. All three
    // edits are made before the one OK, so changing to another curve must keep what was applied
    // before.
    user.dialogs = {{DialogUser::typedThen(VALUES, "7", APPLY),
                     {point_list_with_trim_curves::TRIMS, 0},
                     DialogUser::typedThen(VALUES, "0.25", APPLY),
                     {point_list_with_trim_curves::TRIMS, 1},
                     DialogUser::typedThen(VALUES, "0.75", APPLY),
                     {OK}}};
    VN_dialogPointsInfo(list, model, /*contour=*/0);
    srf = static_cast<VN_NurbsSrf *>(model->data[0]);
    EXPECT_EQ(srf->points[0].x, 7);
    EXPECT_EQ(srf->trims[0]->curves[0]->points[0].x, 0.25);
    EXPECT_EQ(srf->trims[1]->curves[0]->points[0].x, 0.75);

    // The steps of a curve are set at once, whatever becomes of the rest of the page.
    model->changed = 0;
    // The page of the surface opens the page of the second curve, comes back and is cancelled.
    user.dialogs = {{{trimmed_nurbs_surface_information::CURVES, 1},
                     {trimmed_nurbs_surface_information::EDIT_CURVE}},
                    {DialogUser::typedThen(nurbs_curve_information::STEPS, "9", nurbs_curve_information::OK)},
                    {{trimmed_nurbs_surface_information::CANCEL}}};
    VN_dialogGrafNodeInfo(VN_findGlData(list, model, VN_GRAF_MODEL));
    srf = static_cast<VN_NurbsSrf *>(model->data[0]);
    EXPECT_EQ(srf->trims[1]->curves[0]->noStep, 9);
    // The first curve wasn't chosen and must keep its steps.
    EXPECT_NE(srf->trims[0]->curves[0]->noStep, 9);
    EXPECT_TRUE(model->changed & VN_CHANGED_GEOMETRY) << "else it isn't saved";
}

TEST_F(InfoDialog, MovesABezierKeyUnlessCancelled)
{
    using enum dialogs::bezier_keys::Item;
    VN_Spline *spline = VN_splineAllocate();
    spline->type = VN_SPLINETYPE_BEZIER;
    for (const VN_Vector position : {VN_Vector{0, 0, 0}, VN_Vector{4, 0, 0}})
        VN_splineAddPoint(spline, spline->nbKey, &position);
    __VN_Model *model = newModel("curve");
    VN_modelAddDefinition(model, VN_MODELTYPE_SPLINE, spline);
    __VN_GrafNode *node = show(model);
    const auto x = [&] { return static_cast<VN_Spline *>(model->data[0])->keys[1].position.x; };

    PresentUser user;
    // NEXT goes from the first key to the second, whose x is 4. Even an applied value must be
    // taken back by Cancel.
    user.dialogs = {{{NEXT}, DialogUser::typedThen(POSITION, "7", APPLY), {CANCEL}},
                    {{NEXT}, DialogUser::typedThen(POSITION, "7", APPLY), {OK}}};
    VN_dialogGrafNodeInfo(node);
    EXPECT_EQ(x(), 4);
    VN_dialogGrafNodeInfo(node);
    EXPECT_EQ(x(), 7);
    // The applied value and OK are one step of the history.
    VN_historyUndoRedo(VN_UNDO);
    EXPECT_EQ(x(), 4);
    list->lastSelected = node;
    user.dialogs = {{{CANCEL}}};
    VN_infoPoints(list); // begins with the first key

    // Free handles that are constrained lie on one line with their key.
    VN_SplineKey &key = static_cast<VN_Spline *>(model->data[0])->keys[1];
    key.constraint = VN_HANDLES_FREE;
    // The handles lie left of the key and above it, so they don't form a line with it.
    key.inHandle = {3, 0, 0};
    key.outHandle = {4, 1, 0};
    user.dialogs = {{{NEXT}, {SYMMETRIC}, {OK}}};
    VN_dialogGrafNodeInfo(node);
    // OK can have replaced the spline, so the reference from above isn't used again.
    const VN_SplineKey &constrained = static_cast<VN_Spline *>(model->data[0])->keys[1];
    EXPECT_EQ(VN_HANDLES_SYMMETRIC, constrained.constraint);
    // Half the way from the old in handle (3, 0, 0) to the out handle (4, 1, 0) is (0.5, 0.5, 0).
    // It is taken from the key at (4, 0, 0) for one side and added for the other. These numbers
    // are exact in floating point, which allows the comparison with 0.
    const VN_Vector in = {3.5f, -0.5f, 0}, out = {4.5f, 0.5f, 0};
    EXPECT_EQ(0, VN_vectorDistance(&constrained.inHandle, &in));
    EXPECT_EQ(0, VN_vectorDistance(&constrained.outHandle, &out));
}

// The new key is in none, and the others stay in theirs.
TEST_F(InfoDialog, GivesACutCurveTheClustersOfItsSource)
{
    using enum dialogs::plane_intersection::Item;
    VN_Spline *spline = VN_splineAllocate();
    spline->type = VN_SPLINETYPE_LINEAR;
    for (const VN_Vector position : {VN_Vector{0, 0, 0}, {4, 1, 0}, {8, 0, 0}, {12, 2, 0}})
        VN_splineAddPoint(spline, spline->nbKey, &position);
    __VN_Model *model = newModel("curve");
    VN_modelAddDefinition(model, VN_MODELTYPE_SPLINE, spline);
    kluster *cluster = VN_klusterAddToList(model, strdup("bends"), /*makesElement=*/0);
    // The cluster holds the second and the last key, one on each side of the cut.
    cluster->nbPoints = 2;
    cluster->indexes = static_cast<int32_t *>(VN_calloc(2, sizeof(int32_t)));
    cluster->indexes[0] = 1;
    cluster->indexes[1] = 3;
    list->lastSelected = show(model);
    VN_modelUpdateSonState(/*father=*/nullptr, model, VN_WITH_SUBTREE);

    PresentUser user;
    // The third plane is switched on and placed at 6. The curve passes x = 6 between its keys at 4
    // and 8.
    user.dialogs = {{{FIRST_PLANE + 2}, DialogUser::typedThen(FIRST_VALUE + 2, "6", OK)}};
    VN_intersectionInfo(/*insert=*/1);
    __VN_Model *cut = nullptr;
    // The cut curve is the model in the list that isn't the source.
    for (const __VN_GrafNode *node = list->first; node; node = node->next)
        cut = vn_modelOf(node) == model ? cut : vn_modelOf(node);
    ASSERT_TRUE(cut);
    models.push_back(cut);
    ASSERT_EQ(static_cast<const VN_Spline *>(cut->definition)->nbKey, 5);
    ASSERT_TRUE(cut->klusters && cut->klusters->nbPoints == 2);
    // The new key gets the index 2, so the key 3 becomes 4 and the cluster must follow it, while
    // the key 1 keeps its index.
    EXPECT_EQ(std::pair(cut->klusters->indexes[0], cut->klusters->indexes[1]), std::pair(1, 4));
}

TEST_F(InfoDialog, ScalesAMetaballByItsSize)
{
    using enum dialogs::metaball::Item;
    __VN_Model *system = newModel("system"), *model = newModel("ball", system);
    VN_MetaSystem *surface = VN_metaSystemAllocate();
    surface->owner = system;
    VN_modelAddDefinition(system, VN_MODELTYPE_META_SYSTEM, surface);
    VN_Metaball *ball = VN_metaballAllocate(model);
    VN_modelAddDefinition(model, VN_MODELTYPE_METABALL, ball);
    show(system);
    // Only the system was entered by show(), and the node of the ball is found because the
    // children come along.
    __VN_GrafNode *node = VN_findGlData(list, model, VN_GRAF_MODEL);

    PresentUser user;
    // The same size is typed twice, first cancelled and then kept. The third dialog types a ratio
    // that is too large.
    user.dialogs = {{DialogUser::typedThen(SIZE, "4", LIVE), {CANCEL}},
                    {DialogUser::typedThen(SIZE, "4", LIVE), {OK}},
                    {DialogUser::typedThen(RATIO, "1.5", LIVE), {OK}}};
    VN_dialogGrafNodeInfo(node);
    EXPECT_EQ(model->scal.x, 1);
    EXPECT_EQ(ball->ratio, 0.5);
    VN_dialogGrafNodeInfo(node);
    // The scaling goes from 1 to 2 and the ratio from 0.5 to 0.25, so their product stays 0.5.
    EXPECT_FLOAT_EQ(model->scal.x, 2);
    EXPECT_NEAR(ball->ratio, 0.25, 1e-6);
    VN_dialogGrafNodeInfo(node);
    EXPECT_NEAR(ball->ratio, 0.999, 1e-6) << "a ball has no larger one";

    surface->step = 0.25f;
    // The surface is computed first, so that the page of the system has one to describe.
    VN_metaSysGetSurface(surface, /*normals=*/1, /*fine=*/0);
    user.dialogs = {{{metaball_system::OK}}};
    VN_dialogGrafNodeInfo(VN_findGlData(list, system, VN_GRAF_MODEL));
}

TEST_F(InfoDialog, SetsHowRenderersTreatModels)
{
    using enum dialogs::render_properties::Item;
    __VN_Model *one = newModel("one"), *other = newModel("other");
    // Both are selected, because the dialog for render properties works on the selection.
    for (__VN_Model *model : {one, other})
        show(model)->selected = VN_SELECTED_NODE;
    PresentUser user;
    user.dialogs = {{{render_setup_of_model::SECONDARY},
                     {render_setup_of_model::POINT_BLUR},
                     {render_setup_of_model::OK}}};
    VN_dialogRenderSetup(one);
    EXPECT_EQ(one->renderFlags, 5);
    EXPECT_EQ(one->renderMode, 2);

    // Only the chosen settings are applied to all.
    user.dialogs = {{{SHADOWS}, {VALUES}, {SHADOWS}, {SECONDARY}, {APPLY}, {EXIT}}};
    VN_dialPropDoModal();
    EXPECT_EQ(one->renderFlags, 1);
    EXPECT_EQ(other->renderFlags, 3);
    EXPECT_EQ(one->renderMode, 2);

    // Invalid values must be corrected, and the dialog must show that.
    VN_Patch *patch = newPatch();
    VN_modelAddDefinition(other, VN_MODELTYPE_PATCH, patch);
    user.dialogs = {{{SPATIAL}, {VALUES}, {SPATIAL}, DialogUser::typedThen(LENGTH, "0.25", APPLY), {EXIT}}};
    VN_dialPropDoModal();
    EXPECT_EQ(patch->approxLength, 1);
    // The page seen last is the one before EXIT, when the value had been applied and raised from
    // 0.25 to 1.
    EXPECT_EQ(std::stof(user.seen.back()[LENGTH]), 1);

    // Surfaces of both kinds keep all that is chosen and typed: the dialog shows it when it opens again.
    VN_modelAddDefinition(one, VN_MODELTYPE_NURBS_SURFACE, VN_nurbsGrid(4, 4, 10, 10, 2, 2));
    using surface = render_setup_of_model::Item;
    const int fields[] = {surface::LENGTH, surface::DISTANCE, surface::ANGLE,    surface::MIN,
                          surface::MAX,    surface::STEPS,    surface::STEPS + 1};
    for (__VN_Model *model : {one, other}) {
        std::deque<DialogUser::Action> typed = {{surface::CURVATURE}, {surface::LIMITS}, {surface::VIEW_YES}};
        // Each field gets its own item number as text, so that no two hold the same value and a
        // mix-up would show.
        for (const int field : fields)
            typed.push_back(DialogUser::typed(field, std::to_string(field)));
        typed.push_back({surface::OK});
        user.dialogs = {typed, {{surface::CANCEL}}};
        VN_dialogRenderSetup(model);
        VN_dialogRenderSetup(model);
    }
}

TEST_F(InfoDialog, PlacesThePictureOnTheCornersUnlessCancelled)
{
    using enum dialogs::texture_coordinates::Item;
    DIALOGMeshUVTxtCoord(/*global=*/1); // tells what is missing
    __VN_Model *model = newModel("cube");
    list->lastSelected = show(model);
    // Now a model is selected, but it has no mesh.
    DIALOGMeshUVTxtCoord(/*global=*/1);
    VN_modelAddDefinition(model, VN_MODELTYPE_MESH, VN_meshCube({1, 1, 1}, {-1, -1, -1}));
    // Now there is a mesh, but no texture.
    DIALOGMeshUVTxtCoord(/*global=*/1);
    __VN_LclMap *texture = VN_textureAllocate();
    texture->method = VN_T2D_XY;
    // The texture is entered both as the model's list and as its global texture, since the dialog
    // is opened for the global one.
    model->txt = model->gTxt = texture;
    model->nbTxt = 1;
    // Collects u of each polygon corner that lies on this vertex. Every polygon stores its own
    // coordinates, so a vertex of a cube has three of them.
    const auto corners = [&](int vertex) {
        std::vector<float> result;
        const auto *mesh = static_cast<const VN_Mesh *>(model->data[0]);
        for (int i = 0; i < mesh->nbPolygons; ++i)
            for (int k = 0; k < mesh->polygons[i].nbNodes; ++k)
                if (mesh->polygons[i].nodes[k].vertex == vertex)
                    result.push_back(mesh->polygons[i].nodes[k].u);
        return result;
    };
    const std::vector<float> before = corners(0);

    PresentUser user;
    // Puts into words what is marked in the views, for example "vertex 0 polygon 3". It reads the
    // definition of the model, where the dialog sets the highlights.
    user.inViews = [&] {
        std::string marked = VN_mdlDragPoint ? "vertex " + std::to_string(VN_mdlPnt) : "";
        const auto *mesh = static_cast<const VN_Mesh *>(model->definition);
        for (int i = 0; i < mesh->nbPolygons; ++i)
            if (mesh->polygons[i].flags & VN_POLYGON_HIGHLIGHTED)
                marked += " polygon " + std::to_string(i);
        return marked;
    };
    // The same edit is first cancelled and then kept.
    user.dialogs = {{{BY_VERTEX}, {LIST, 0}, DialogUser::typedThen(U, "0.375", APPLY_TO_VERTEX), {CANCEL}},
                    {{BY_VERTEX}, {LIST, 0}, DialogUser::typedThen(U, "0.375", APPLY_TO_VERTEX), {OK}}};
    DIALOGMeshUVTxtCoord(/*global=*/1);
    EXPECT_EQ(corners(0), before);
    EXPECT_EQ(texture->method, VN_T2D_XY);
    const auto *shown = static_cast<const VN_Mesh *>(model->definition);
    // The highlights are flags in the mesh itself and would stay in the model if the dialog left
    // them there.
    for (const VN_Polygon &polygon : std::span(shown->polygons, size_t(shown->nbPolygons)))
        EXPECT_FALSE(polygon.flags & VN_POLYGON_HIGHLIGHTED) << "in the views, after the dialog";
    DIALOGMeshUVTxtCoord(/*global=*/1);
    EXPECT_EQ(corners(0), std::vector<float>(3, 0.375f)) << "in all polygons that meet there";
    // Coordinates typed by hand take effect only if the texture uses them and no longer projects
    // along an axis. After Cancel the projection had to stay.
    EXPECT_EQ(texture->method, VN_T2D_UV);

    // The texture dialog lists the textures of the scene's database, so this one must be entered
    // there first. It then stands in row 0, and the cube is its first user.
    add(VN_CHAP_TEXTURES2D, "cloth", texture);
    user.dialogs = {
        {{texture_information::TEXTURES, 0}, {texture_information::USERS, 0}, {texture_information::EXIT}}};
    VN_textureInfoDialogBox();
}

} // namespace
