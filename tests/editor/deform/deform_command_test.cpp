// Models are put into lattices, on curves and on surfaces, and waves are made.

#include "core/anim/fcurve_types.h"
#include "core/deform/fitting.h"
#include "core/deform/wave.h"
#include "core/geometry/primitive.h"
#include "core/matter/camera.h"
#include "core/model/history.h"
#include "core/model/parenting.h"
#include "core/model/transform.h"
#include "core/model/view.h"
#include "core/qstretch/quick_stretch.h"
#include "core/system/matrix.h"
#include "core/system/temporary_value.h"
#include "dialogs/lattice.h"
#include "dialogs/lattice_information.h"
#include "dialogs/quick_stretch.h"
#include "dialogs/wave.h"
#include "editor/deform/fitting_commands.h"
#include "editor/deform/lattice_commands.h"
#include "editor/deform/stretch_commands.h"
#include "editor/deform/wave_commands.h"
#include "editor/deform/wave_pick.h"
#include "editor/model/commands.h"
#include "editor/ui/message_field.h"
#include "tests/deform/deformed_scene.h"
#include "tests/editor/deform/dialog_user.h"
#include "tests/one_command.h"

using namespace dialogs;

// Runs the commands that put models into lattices, fit them to curves and surfaces, make waves and
// give models a quick stretch. Each test starts with a selected cube whose undeformed points are
// kept in rest. The commands work on the selection and take their input from dialogUser, which
// must be given its dialogs, answers or picks beforehand. Results are judged mostly by where the
// points of the cube end up, and often once more after undo and redo, since the deformers have to
// come back with the points.
class DeformCommand : public DeformedScene
{
  protected:
    void SetUp() override
    {
        DeformedScene::SetUp();
        // The two vectors are opposite corners, so the cube is 2 wide and 3 high, from -1 to 2 in
        // y. Later numbers depend on this height.
        cube = add("cube", VN_MODELTYPE_MESH, VN_meshCube({-1, -1, -1}, {1, 2, 1}));
        rest = pointsOf(cube);
        select(cube);
        dialogUser.begin();
    }
    // The history is emptied while the models of the scene still exist, because its entries may
    // refer to them.
    void TearDown() override
    {
        dialogUser.end();
        VN_historyDispose();
        DeformedScene::TearDown();
    }
    __VN_GrafNode *nodeOf(void *object) { return VN_findGlData(list, object, VN_GRAF_ANY); }
    // Clears the selection first, so that a command finds this object alone. Adding another object
    // may change the selection, so the tests select the cube again afterwards.
    void select(void *object)
    {
        VN_graflistUnselectAll(list);
        VN_selectGrafnode(list, nodeOf(object), VN_ONLY_NODE);
    }
    // The curve is linear, so its length is simply the sum of the straight pieces between its
    // points. Each point is added at index nbKey, which means at the end.
    __VN_Model *addCurve(const std::vector<VN_Vector> &positions)
    {
        VN_Spline *spline = VN_splineAllocate();
        spline->type = VN_SPLINETYPE_LINEAR;
        for (const VN_Vector &position : positions)
            VN_splineAddPoint(spline, spline->nbKey, &position);
        return add("curve", VN_MODELTYPE_SPLINE, spline);
    }

    __VN_Model *cube = nullptr;
    std::vector<VN_Vector> rest;
};

// One key after the other is made, 10, 20 ... high. The user is asked if the frame already has one.
TEST_F(DeformCommand, ASecondLatticeKeyInAFrameReplacesTheFirstIfTheUserWantsIt)
{
    // The order matters: the values are the numbers of the answers that the user can give to the
    // question.
    enum { REPLACE, ADD, CANCEL };
    const int cells[] = {1, 1, 1};
    const VN_LatInterp kinds[] = {VN_LATINTERP_LINEAR, VN_LATINTERP_LINEAR, VN_LATINTERP_LINEAR};
    for (const bool branch : {false, true}) {
        vn_modelPutIntoLattice(cube, branch, vn_latticeAround(cube, branch, cells, kinds));
        // Entry 0 is the lattice being worked on, and the keys follow from entry 1. The array is
        // looked up again at each call, because adding a key changes it.
        const auto heightOf = [&](int i) -> float & {
            return (branch ? cube->branchLat : cube->nodeLat)[i]->points[0].y;
        };
        float height = 0;
        // Raises the working lattice by 10 and makes a key of it in the given frame, then returns
        // the heights of the keys alone. The height also grows when the user cancels, so each
        // attempt can be told from the others.
        const auto addKey = [&](int frame, std::deque<int> answers) {
            const TemporaryValue now(VN_frameCurrent, frame);
            heightOf(0) = height += 10;
            dialogUser.answers = std::move(answers);
            vn_latticeAddKey(cube, branch);
            std::vector<float> heights;
            for (int i = 1; i < (branch ? cube->nbBranchLat : cube->nbNodeLat); ++i)
                heights.push_back(heightOf(i));
            return heights;
        };
        EXPECT_EQ(addKey(1, {}), (std::vector{10.0f}));
        EXPECT_EQ(addKey(9, {}), (std::vector{10.0f, 20.0f}));
        // This attempt was 30 high and left no trace, so the next one, which replaces the key in
        // frame 9, is 40 high. Frame 1 then gets 50, and ADD puts 60 next to the 40 in the same
        // frame. The keys stay in the order of their frames.
        EXPECT_EQ(addKey(9, {CANCEL}), (std::vector{10.0f, 20.0f}));
        EXPECT_EQ(addKey(9, {REPLACE}), (std::vector{10.0f, 40.0f}));
        EXPECT_EQ(addKey(1, {REPLACE}), (std::vector{50.0f, 40.0f}));
        EXPECT_EQ(addKey(9, {ADD}), (std::vector{50.0f, 40.0f, 60.0f}));
        // The second round needs a model without lattices, and the keys must go together with the
        // working lattice.
        VN_modelRemoveLattice(cube, branch, /*updateDependents=*/1);
    }
}

TEST_F(DeformCommand, LatticesAreMadeSetAndRemoved)
{
    using enum dialogs::lattice::Item;
    for (const int branch : {0, 1}) {
        const auto working = [&] { return branch ? VN_modelTreeLattice(cube) : VN_modelNodeLattice(cube); };
        // The first dialog has each of its controls used and is then cancelled, so it must make
        // nothing. In the second one the 0 typed for the cells is not taken as it is: one cell
        // remains, which gives nx = 2. Three cells along y need four rows of points, hence ny = 4.
        dialogUser.dialogs = {
            DialogUser::eachControl(DIALOG, CANCEL),
            {{SPLINE_Y}, DialogUser::typed(CELLS, "0"), DialogUser::typedThen(CELLS_Y, "3", CREATE)}};
        vn_dialogGetLattice(branch);
        EXPECT_EQ(working(), nullptr);
        vn_dialogGetLattice(branch);
        VN_Lattice *lattice = working();
        ASSERT_NE(lattice, nullptr);
        EXPECT_EQ(lattice->nx, 2);
        EXPECT_EQ(lattice->ny, 4);
        EXPECT_EQ(lattice->interpY, VN_LATINTERP_BSPLINE);

        // Moving all points of the lattice by the same amount has to move the cube by just that
        // amount, whatever the interpolation.
        for (int i = 0; i < lattice->nx * lattice->ny * lattice->nz; ++i)
            lattice->points[i].x += 5;
        VN_latticeTouch(cube, branch);
        EXPECT_NEAR(pointsOf(cube)[0].x, rest[0].x + 5, 1e-3f);
        // Switching the lattice off keeps its moved points, which is why the cube is 5 off again
        // as soon as the lattice comes back.
        vn_deactivateLattice(branch);
        expectNear(rest, pointsOf(cube));
        vn_dialogGetLattice(branch); // brings the lattice back, without a dialog
        EXPECT_NEAR(pointsOf(cube)[0].x, rest[0].x + 5, 1e-3f);
        for (int time = 0; time < 2; ++time) // the second changes nothing
            inOneCommand([&] { vn_resetLattice(branch); });
        expectNear(rest, pointsOf(cube));
        // One undo must be enough. If the second reset had left an entry of its own, this step
        // would only undo that one and the cube would still be at rest.
        EXPECT_EQ(VN_historyUndoRedo(VN_UNDO), 1);
        EXPECT_NEAR(pointsOf(cube)[0].x, rest[0].x + 5, 1e-3f);

        // The lattice is on, so ACTIVE switches it off and APPLY puts this into effect, which
        // brings the points back to rest. The dialog shows cells, not points: 3 for ny = 4.
        dialogUser.dialogs = {{{lattice_information::ACTIVE}, {lattice_information::APPLY}}};
        vn_dialogInfoLattice(branch);
        EXPECT_EQ(dialogUser.seen.back()[lattice_information::CELLS_ALONG_Y], "3");
        expectNear(rest, pointsOf(cube));
        vn_removeLattice(branch);
        EXPECT_EQ(branch ? cube->nbBranchLat : cube->nbNodeLat, 0);
        dialogUser.seen.clear();
    }
}

TEST_F(DeformCommand, ModelsArePutOnPickedCurves)
{
    __VN_Model *curve = addCurve({{10, 0, 0}, {22, 0, 0}});
    select(cube);
    VN_Event *event = nullptr;
    // The cube can be picked but is no curve, so the command must say so and end without making a
    // fitting.
    dialogUser.picks = {nodeOf(cube), nodeOf(cube)};
    vn_splineFittingCreate(&event, /*branch=*/0);
    std::string shown;
    // The message is found among the recorded drawing calls of the status line, joined to one text
    // so that it can be searched.
    for (const std::string &call : gl::record(vn_statusRedraw))
        shown += call;
    EXPECT_NE(shown.find("There is no curve under the pointer."), std::string::npos) << shown;
    EXPECT_EQ(cube->nodeSplFit, nullptr) << "a click on anything else ends it";

    // The cube is nearer to the pointer, but the curve is in reach, too.
    VN_Camera camera = {};
    // The camera looks straight at (16, 0, 0), the middle of the curve from x = 10 to 22. The view
    // is 200 pixels wide and high, and the pointer is 3 pixels off its middle, so it does not hit
    // the curve exactly.
    camera.viewType = VN_VIEW_FRONT;
    camera.position = {16, 0, 10};
    camera.interest = {16, 0, 0};
    camera.nearPlane = 1;
    camera.farPlane = 100;
    camera.fov = 20;
    camera.aspectScale = 1;
    __VN_Grafport view = {};
    view.camera = &camera;
    view.grafList = VN_procData->grafIndex;
    view.viewport = {0, 199, 0, 199};
    gl::setvaluator(gl::MOUSEX, 100, 0, 1279);
    gl::setvaluator(gl::MOUSEY, 103, 0, 1023);
    dialogUser.view = &view;
    vn_splineFittingCreate(&event, /*branch=*/0);
    // The view is a local variable, so the dialog user must not keep its address beyond this test.
    dialogUser.view = nullptr;
    ASSERT_NE(cube->nodeSplFit, nullptr);
    EXPECT_EQ(cube->nodeSplFit->curve, curve);
    // The curve is 12 long and a fifth of it is 2.4. Divided by the height of 3, this gives a
    // scale of 0.8.
    EXPECT_NEAR(cube->nodeSplFit->scaling.y, 0.8f, 1e-5f) << "a fifth of 12 for a height of 3";

    const std::vector<VN_Vector> placed = pointsOf(cube);
    // The y axis of the fitting runs along the curve. This curve runs along x, so the cube is 3
    // further in x, as the check after undo shows. The matrix has to be updated before the points
    // are computed again, or they would still use the old translation.
    cube->nodeSplFit->translation.y += 3;
    VN_fittingUpdateMatrix(cube->nodeSplFit);
    VN_splineFitTouch(cube, /*branch=*/0);
    vn_resetSplineFitting(/*branch=*/0);
    expectNear(placed, pointsOf(cube));
    EXPECT_EQ(VN_historyUndoRedo(VN_UNDO), 1);
    EXPECT_NEAR(pointsOf(cube)[0].x, placed[0].x + 3, 1e-3f);
    // Deactivating brings back the points but keeps the fitting; only the removal below clears the
    // pointer.
    vn_deactivateSplineFitting(/*branch=*/0);
    expectNear(rest, pointsOf(cube));
    vn_removeSplineFitting(/*branch=*/0);
    EXPECT_EQ(cube->nodeSplFit, nullptr);
}

TEST_F(DeformCommand, AGroupIsBentWithItsBranch)
{
    // The group has no shape of its own, only the cube below it. Fitting just its node would bend
    // nothing, so both commands must leave it without a fitting.
    __VN_Model *group = newModel("group");
    VN_graflistAddData(list, group, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    vn_modelJoinInPlace(nodeOf(group), nodeOf(cube));
    select(group);
    VN_Event *event = nullptr;
    vn_splineFittingCreate(&event, /*branch=*/0); // tells what to choose
    vn_patchFittingCreate(&event, /*branch=*/0);
    EXPECT_TRUE(!group->nodeSplFit && !group->nodePtchFit);
}

// Most models have a surface, but only two kinds can carry others.
TEST_F(DeformCommand, AClickOnAMeshIsNoSurface)
{
    __VN_Model *floor = add("floor", VN_MODELTYPE_MESH, VN_meshCube({9, 1, 9}, {0, -1, 0}));
    select(cube);
    VN_Event *event = nullptr;
    // The floor is a mesh. The command has to refuse it with a message instead of fitting the cube
    // to it.
    dialogUser.picks = {nodeOf(floor)};
    vn_patchFittingCreate(&event, /*branch=*/0);
    std::string shown;
    for (const std::string &call : gl::record(vn_statusRedraw))
        shown += call;
    EXPECT_NE(shown.find("There is no patch or NURBS surface"), std::string::npos) << shown;
    EXPECT_EQ(cube->nodePtchFit, nullptr);
}

TEST_F(DeformCommand, ABentBranchIsMeasuredAsItWasBefore)
{
    // The curve rises, so a bent branch has other bounds than a straight one. The son reaches from
    // x = 5 to 6 and makes the branch longer than the cube alone.
    __VN_Model *curve = addCurve({{10, 0, 0}, {22, 5, 0}}),
               *son = add("son", VN_MODELTYPE_MESH, VN_meshCube({6, 1, 1}, {5, 0, 0}));
    vn_modelJoinInPlace(nodeOf(cube), nodeOf(son));
    ASSERT_EQ(vn_modelFitToCurve(cube, curve, /*branch=*/1), 1);
    const std::vector<VN_Vector> first = pointsOf(cube), ofSon = pointsOf(son);
    // Resetting has to find the same placement as the first fitting did. That works only if the
    // branch is measured in its straight form and not as it lies on the curve now.
    cube->branchSplFit->translation.y += 3;
    VN_fittingUpdateMatrix(cube->branchSplFit);
    VN_splineFitTouch(cube, /*branch=*/1);
    select(cube);
    vn_resetSplineFitting(/*branch=*/1);
    expectNear(first, pointsOf(cube));
    expectNear(ofSon, pointsOf(son));

    // The lattice acts before the branch is bent, so it has to lie around the straight branch.
    dialogUser.dialogs = {{{lattice::CREATE}}};
    vn_dialogGetLattice(/*branch=*/1);
    ASSERT_NE(VN_modelTreeLattice(cube), nullptr);
    // These are the bounds of the straight branch: the bottom of the cube at y = -1 and the far
    // end of the son at x = 6.
    EXPECT_NEAR(VN_modelTreeLattice(cube)->boxMin.y, -1, 1e-4f);
    EXPECT_NEAR(VN_modelTreeLattice(cube)->boxMax.x, 6, 1e-4f);
    vn_modelCutFromFather(nodeOf(son));
}

TEST_F(DeformCommand, WhatLiesOnACurveStaysThereWhereverItsModelGoes)
{
    // The points of a model are in its own coordinates, so they are compared only after
    // multiplying them by its world matrix.
    const auto inWorld = [this] {
        std::vector<VN_Vector> points = pointsOf(cube);
        for (VN_Vector &point : points)
            VN_vectorMultiplyMatrix(&point, cube->gmat, &point, /*count=*/1);
        return points;
    };
    __VN_Model *curve = addCurve({{10, 0, 0}, {22, 5, 0}});
    ASSERT_EQ(vn_modelFitToCurve(cube, curve, /*branch=*/0), 1);
    const std::vector<VN_Vector> placed = inWorld();

    // Uneven scaling, a rotation and a move together: the fitting has to make up for the whole
    // matrix of the model, not just for its position.
    const VN_Vector scaling = {2, 1, 3}, angles = {0, .5f, 0}, position = {5, 6, 7};
    VN_modelSetState(cube, &scaling, &angles, &position);
    expectNear(placed, inWorld());
    select(cube);
    // Freezing removes the fitting but must leave the points where it had put them.
    vn_freezeSplineFitting(/*branch=*/0);
    EXPECT_EQ(cube->nodeSplFit, nullptr);
    expectNear(placed, inWorld());
}

TEST_F(DeformCommand, UndoBringsDeformersBackAndTakesThemAway)
{
    __VN_Model *curve = addCurve({{10, 0, 0}, {22, 0, 0}});
    select(cube);
    VN_Event *event = nullptr;
    dialogUser.picks = {nodeOf(curve)};
    vn_splineFittingCreate(&event, /*branch=*/0);
    const std::vector<VN_Vector> placed = pointsOf(cube);
    // Undoes, redoes and undoes again, so it ends in the state before the command. What follows
    // therefore starts with that command taken back, unless it is redone first.
    const auto undoAndRedo = [&](const std::vector<VN_Vector> &before, const std::vector<VN_Vector> &after) {
        for (const int redo : {0, 1, 0}) {
            ASSERT_EQ(1, VN_historyUndoRedo(redo));
            expectNear(redo ? after : before, pointsOf(cube));
        }
    };
    undoAndRedo(rest, placed);
    EXPECT_EQ(nullptr, cube->nodeSplFit);
    VN_historyUndoRedo(VN_REDO);

    vn_freezeSplineFitting(/*branch=*/0);
    // The points are the same before and after freezing, so only the pointer below shows that undo
    // brought the fitting back.
    undoAndRedo(placed, placed);
    ASSERT_NE(nullptr, cube->nodeSplFit);
    vn_removeSplineFitting(/*branch=*/0);
    undoAndRedo(placed, rest); // the frozen points are gone, too

    // The removal above ended undone, so the fitting is removed once more to leave the cube plain
    // for the lattice.
    vn_removeSplineFitting(/*branch=*/0);
    const int cells[3] = {1, 2, 1};
    const VN_LatInterp kinds[3] = {};
    VN_Lattice *lattice = vn_latticeAround(cube, /*branch=*/true, cells, kinds);
    // Moving a single corner of the lattice changes the shape of the cube and not just its place,
    // so a lattice restored with wrong points would be noticed.
    lattice->points[0].x -= 3;
    vn_modelPutIntoLattice(cube, /*branch=*/true, lattice);
    const std::vector<VN_Vector> squeezed = pointsOf(cube);
    vn_removeLattice(/*branch=*/1);
    undoAndRedo(squeezed, rest);
    ASSERT_NE(nullptr, VN_modelTreeLattice(cube));
    vn_freezeLattice(/*branch=*/1);
    EXPECT_EQ(nullptr, VN_modelTreeLattice(cube));
    undoAndRedo(squeezed, squeezed);
    // The freezing was undone last, so the lattice is there again and its removal must lead back
    // to the points at rest.
    vn_removeLattice(/*branch=*/1);
    expectNear(rest, pointsOf(cube));
}

TEST_F(DeformCommand, AWaveIsMadeOfACurve)
{
    using enum dialogs::wave::Item;
    addCurve({{0, 0, 0}, {1, 1, 0}, {2, 0, 0}});
    select(models.back());
    // The first dialog is cancelled and must leave the list of waves empty. The second accepts the
    // values as they are offered.
    dialogUser.dialogs = {DialogUser::eachControl(DIALOG, CANCEL), {{OK}}};
    VN_waveCreateItem();
    EXPECT_EQ(vn_waveStatus.waves, nullptr);
    VN_waveCreateItem();
    wave_list_struct *wave = vn_waveFindFromSelection();
    ASSERT_NE(wave, nullptr);
    EXPECT_NE(wave->icon, nullptr);

    // The curves must be stretched to the new frames. An end before the start is refused.
    dialogUser.dialogs = {{DialogUser::typedThen(END, "0", OK), DialogUser::typedThen(START, "11", PERIODIC),
                           DialogUser::typedThen(END, "60", OK)}};
    VN_waveEditItem();
    EXPECT_EQ(wave->frame_end, 60);
    const fcurve *decay = VN_getWaveFcurvePointer(wave, VN_FCV_WAVE_DECAY);
    EXPECT_EQ(VN_fkeyFrame(&decay->keys[0]), 11);
    EXPECT_EQ(VN_fkeyFrame(&decay->keys[decay->nbKeys - 1]), 60);
    EXPECT_EQ(decay->postExtrap, VN_EXTRAP_CYCLE);

    // A change must be visible at once and can be undone.
    VN_waveAddMdl(wave, cube, /*branch=*/0, /*fromFile=*/0);
    const std::vector<VN_Vector> before = pointsOf(cube);
    dialogUser.dialogs = {{DialogUser::typedThen(START, "0", OK)}};
    // Puts all changes of the dialog into one entry, so that a single undo takes the edit back and
    // a single redo repeats it.
    VN_historyOpenCluster();
    VN_waveEditItem();
    VN_historyCloseCluster();
    const std::vector<VN_Vector> after = pointsOf(cube);
    EXPECT_NE(after[0].y, before[0].y);
    VN_historyUndoRedo(VN_UNDO);
    expectNear(before, pointsOf(cube));
    VN_historyUndoRedo(VN_REDO);
    expectNear(after, pointsOf(cube));
    // Detaching only cuts the link to the model. The wave itself remains until its node is
    // deleted, and then the list must be empty.
    VN_waveDetachItem();
    EXPECT_EQ(wave->model, nullptr);
    VN_graflistDeleteNode(list, nodeOf(wave), /*deleteBranch=*/0);
    EXPECT_EQ(vn_waveStatus.waves, nullptr);
}

TEST_F(DeformCommand, AQuickStretchIsGivenSetAndTakenAway)
{
    using enum dialogs::quick_stretch::Item;
    const auto nbModels = [this] {
        int count = 0;
        for (const __VN_GrafNode *node = list->first; node; node = node->next)
            count += node->type == VN_GRAF_MODEL;
        return count;
    };
    const int before = nbModels();
    VN_RelQSData *settings;
    // Cancelling must not leave any control models behind, though each control was used before.
    dialogUser.dialogs = {DialogUser::eachControl(DIALOG, CANCEL)};
    VN_dialogQuickStretchSetup();
    EXPECT_EQ(nbModels(), before);
    // The two STRETCHING steps are on different pages, the first for the linear and the second for
    // the angular velocity, so both effects are checked below. The limit is typed just before the
    // page is changed, without any OK in between, and must not be lost.
    dialogUser.dialogs = {{{STRETCHING},
                           {OPTIONS, 1, "0.8", LIMIT_FLEXING},
                           {PAGE, 2},
                           {STRETCHING},
                           DialogUser::typedThen(SENSITIVITY_FLEXING, "0", OK)}};
    VN_dialogQuickStretchSetup();
    ASSERT_NE(VN_QuickStretchGetElem(cube, nullptr, &settings), nullptr);
    // The stretch brings two models of its own, which are its controls.
    EXPECT_EQ(nbModels(), before + 2);
    EXPECT_EQ(settings->effect[vn_qsEffect(VN_QS_LINEAR_VELOCITY, VN_QS_STRETCHING)].mode, 1);
    EXPECT_EQ(settings->effect[vn_qsEffect(VN_QS_ANGULAR_VELOCITY, VN_QS_STRETCHING)].mode, 1);
    // The typed 0 is not stored as zero but as a tiny positive sensitivity.
    EXPECT_FLOAT_EQ(settings->effect[vn_qsEffect(VN_QS_ANGULAR_VELOCITY, VN_QS_FLEXING)].sensitivity,
                    2.5e-9f);
    const VN_QSEffect &flexing = settings->effect[vn_qsEffect(VN_QS_LINEAR_VELOCITY, VN_QS_FLEXING)];
    // The dialog shows another scale than the one that is stored: 0.8 becomes 160, which is 200
    // times as much.
    EXPECT_FLOAT_EQ(flexing.maxDeform, 160) << "it was typed before the page was left";
    EXPECT_EQ(flexing.option, 1);

    // Keys are made as soon as KEY_PAGE is pressed, so cancelling the dialog afterwards does not
    // take them back.
    dialogUser.dialogs = {{{KEY_PAGE}, {CANCEL}}};
    VN_dialogQuickStretchSetup();
    std::set<int> keyed;
    // Collects the kinds of all animation curves. Elements at level 0 are left out, and the set
    // ignores a kind that occurs twice.
    for (const __VN_Elem *each : vn_liveElements(dict->chapters[chapter(VN_CHAP_ANIMATION)]))
        if (each->hierLevel > 0)
            keyed.insert(vn_curveOf(each)->type);
    EXPECT_EQ(keyed, (std::set<int>{VN_FCV_QUICK_STRETCH_DEFORM7, VN_FCV_QUICK_STRETCH_DEFORM8,
                                    VN_FCV_QUICK_STRETCH_SENSITIVITY7, VN_FCV_QUICK_STRETCH_SENSITIVITY8}))
        << "only effects that are on";

    // Its controls are deleted with the model, and undo must restore all of them.
    VN_deleteSelection(/*noQuestions=*/1);
    // The cube and its two controls are gone: 2 more than before, less 3, is 1 less than before.
    EXPECT_EQ(nbModels(), before - 1);
    EXPECT_EQ(VN_historyUndoRedo(VN_UNDO), 1);
    // The settings are fetched again, because the earlier pointer belongs to what was deleted.
    ASSERT_NE(VN_QuickStretchGetElem(cube, nullptr, &settings), nullptr);
    EXPECT_FLOAT_EQ(settings->effect[vn_qsEffect(VN_QS_ANGULAR_VELOCITY, VN_QS_FLEXING)].sensitivity,
                    2.5e-9f);
    select(cube);

    VN_QuickStretchGetControl(); // it exists already
    EXPECT_EQ(nbModels(), before + 2);
    // Taking the stretch away deletes its two controls but not the cube, all in one entry, so that
    // one undo restores the settings and both models.
    inOneCommand(VN_QuickStretchRelax);
    EXPECT_EQ(nbModels(), before);
    EXPECT_EQ(VN_QuickStretchGetElem(cube, nullptr, &settings), nullptr);
    EXPECT_EQ(VN_historyUndoRedo(VN_UNDO), 1);
    EXPECT_EQ(nbModels(), before + 2);
    EXPECT_NE(VN_QuickStretchGetElem(cube, nullptr, &settings), nullptr);
    EXPECT_EQ(VN_historyUndoRedo(VN_REDO), 1);
    EXPECT_EQ(nbModels(), before);
}
