/*
 * Drives the editor's transform commands the way a user does and checks what they leave behind. A
 * test selects nodes, scripts a press and two pointer positions or supplies typed numbers, runs
 * one command, and then compares positions, messages and the number of steps that undo finds. The
 * tests share global state, above all the manipulation settings, the selection list and the
 * history, so fixtures and tests put back what they change, and objects that the test itself frees
 * leave the list first. Later tests work on tagged points, polygons, lattices and textures instead
 * of whole models, and the last ones on models that also obey curves, keys, trajectories or
 * formulas.
 */
#include <string.h>

#include <algorithm>
#include <functional>
#include <optional>
#include <utility>
#include <vector>

#include "core/anim/expression.h"
#include "core/anim/fcurve.h"
#include "core/anim/fcurve_types.h"
#include "core/anim/path/path_item.h"
#include "core/anim/updlist.h"
#include "core/construction/boolean_relation.h"
#include "core/construction/extrusion.h"
#include "core/construction/model_mesh.h"
#include "core/database/listnode.h"
#include "core/database/playctrl.h"
#include "core/database/reldata.h"
#include "core/database/settings.h"
#include "core/deform/envelope.h"
#include "core/deform/envelope/bind.h"
#include "core/deform/fitting.h"
#include "core/deform/lattice.h"
#include "core/deform/proportion.h"
#include "core/deform/wave.h"
#include "core/geometry/boolean.h"
#include "core/geometry/mesh.h"
#include "core/geometry/point_flag.h"
#include "core/geometry/primitive.h"
#include "core/matter/light.h"
#include "core/matter/light_types.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/model/history.h"
#include "core/model/history/step.h"
#include "core/model/parenting.h"
#include "core/model/transform.h"
#include "core/model/transform/transform_keys.h"
#include "core/system/process.h"
#include "core/system/status.h"
#include "core/system/status_log.h"
#include "core/system/temporary_value.h"
#include "core/system/vector_operators.h"
#include "dialogs/increments.h"
#include "dialogs/translation.h"
#include "editor/geometry/proportion_dialog.h"
#include "editor/model/transform.h"
#include "editor/model/transform/panel_numbers.h"
#include "editor/ui/canvas/groups.h"
#include "editor/ui/keymode.h"
#include "editor/ui/keymode/keys.h"
#include "tests/construction/curve_scene.h"
#include "tests/database/current_scene.h"
#include "tests/editor/dialog_user.h"
#include "tests/editor/view/pointer.h"
#include "tests/formula.h"
#include "tests/kinematics/chain_fixture.h"
#include "tests/near.h"
#include "tests/one_command.h"

namespace
{

// Selected objects are dragged with the mouse in a front view. A pixel is a unit of the world.
struct MouseTransform : CurrentScene {
    // Builds the smallest branch on which father and son can be told apart: body at the origin and
    // arm 5 above it. The manipulation settings are copied before they are changed, since they are
    // global and TearDown() has to give them back.
    void SetUp() override
    {
        CurrentScene::SetUp();
        former = VN_glbManip;
        VN_glbManip.translateMode = VN_MANIP_DRG;
        VN_glbManip.inputKind = VN_INPUT_DRAG;
        body = newModel("body");
        arm = newModel("arm", body);
        arm->trans = {0, 5, 0};
        VN_modelUpdateSonState(/*father=*/nullptr, body, VN_WITH_SUBTREE);
        node = VN_graflistAddData(list, body, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
        // From here on the list tells which models there are: TearDown() refills this vector from
        // it. Tests that add models of their own therefore empty it again once those are in the
        // list.
        models.clear();
        pointer.emplace();
        // The same span as the range 0 to 19 that drag() gives to the pointer. The expected
        // positions in the tests count on this match of one unit to a pixel.
        pointer->camera.fov = 19;
    }
    void TearDown() override
    {
        pointer.reset();
        VN_glbManip = former;
        // Walks along the top level of the list and gathers the models there, including those that
        // a test added or joined under another. Nodes of other types are passed over, so a test
        // that adds a light or a camera has to free it itself.
        for (const __VN_GrafNode *each = list->first; each; each = each->next)
            if (each->type == VN_GRAF_MODEL)
                models.push_back(vn_modelOf(each));
        // The steps of the history were recorded on these models, so they go while the models
        // still exist.
        VN_historyDispose();
        CurrentScene::TearDown();
    }

    // Drags from the centre by this many pixels, in two steps.
    static void drag(int button, int across, int up, const std::function<void()> &command)
    {
        // The pointer starts at (10, 10). The first step goes half of the way across and not yet
        // upward, the second one to the end: for 4 and -2 it passes (12, 10) and stops at (14, 8).
        // Two steps show whether a command adds up its increments rightly. An odd distance is
        // halved downward, so with 1 the first step stays at the centre.
        gl::setvaluator(gl::MOUSEX, 10, 0, 19);
        gl::setvaluator(gl::MOUSEY, 10, 0, 19);
        gl::play({gl::polls(1), gl::press(button), gl::pointer(10 + across / 2, 10),
                  gl::pointer(10 + across, 10 + up)});
        // The script puts one poll ahead of the press. This call uses it up, so the command finds
        // the button already down.
        gl::getbutton(button);
        inOneCommand(command);
        // The command must follow the drag to its end, even if it moves nothing. Steps left over
        // would mean that it returned early.
        EXPECT_EQ(gl::stepsLeft(), 0u);
    }
    // Without typed numbers the command takes its input from the source in VN_glbManip.inputKind,
    // which SetUp() has set to dragging.
    void move(int button, int across, int up, int group = VN_ALL_AXES, int centre = 0)
    {
        drag(button, across, up,
             [&] { VN_doTrans(&pointer->view, group, centre, /*typed=*/nullptr, /*op=*/'\0'); });
    }

    // The global settings as they were before SetUp(), written back in TearDown().
    VN_Manipulation former;
    __VN_Model *body, *arm;
    __VN_GrafNode *node;
    std::optional<Pointer> pointer;
};

} // namespace

// Sons stay behind when the user moves only their father. When the father is then keyed, a message must say once that
// the sons are elsewhere at other frames.
TEST_F(MouseTransform, SonsThatStayedBehindAreKnownUntilTheirFatherIsKeyed)
{
    for (const VN_SelectMode mode : {VN_WHOLE_BRANCH, VN_ONLY_NODE}) {
        VN_graflistUnselectAll(list);
        VN_selectGrafnode(list, node, mode);
        move(gl::LEFTMOUSE, 4, -2);
        // With the whole branch the arm travels along, so nothing was held back. With the node
        // alone the arm was kept in its place, and that is remembered on the father.
        EXPECT_EQ(vn_forgetHeldSons(body), mode == VN_ONLY_NODE);
        // Asking takes the mark away, so a second question right after the first must find
        // nothing.
        EXPECT_FALSE(vn_forgetHeldSons(body));
    }
    // The last pass of the loop left the body selected alone, so this move holds the arm back
    // again. Undo brings the father back to where the sons fit, and the mark must go with it.
    move(gl::LEFTMOUSE, 4, -2);
    ASSERT_EQ(VN_historyUndoRedo(VN_UNDO), 1);
    EXPECT_FALSE(vn_forgetHeldSons(body));
}

TEST_F(MouseTransform, DragsModelsAndUndoesItInOneStep)
{
    VN_selectGrafnode(list, node, VN_WHOLE_BRANCH);
    move(gl::LEFTMOUSE, 4, -2);
    EXPECT_TRUE(near(body->gtrs, {4, -2, 0}));
    EXPECT_TRUE(near(arm->gtrs, {4, 3, 0})) << "the branch goes with its head";
    // The middle button takes only the upward part of the drag: y goes from -2 to 1, and the 4
    // pixels across are ignored. The next drag is limited to x by its group instead, so x goes
    // from 4 to 8 and y stays at 1.
    move(gl::MIDDLEMOUSE, 4, 3);
    EXPECT_TRUE(near(body->gtrs, {4, 1, 0})) << "only upward";
    move(gl::LEFTMOUSE, 4, 3, VN_ONLY_X);
    EXPECT_TRUE(near(body->gtrs, {8, 1, 0}));

    // Three drags have made three steps, whatever number of pointer positions each had. Undo
    // passes the places in reverse order, and a fourth undo finds nothing.
    for (const VN_Vector &position : {VN_Vector{4, 1, 0}, VN_Vector{4, -2, 0}, VN_Vector{0, 0, 0}}) {
        EXPECT_EQ(1, VN_historyUndoRedo(VN_UNDO));
        EXPECT_TRUE(near(body->gtrs, position));
    }
    EXPECT_EQ(0, VN_historyUndoRedo(VN_UNDO));
    EXPECT_TRUE(near(arm->gtrs, {0, 5, 0}));
}

// The pointer has moved on since the press, while the program was busy.
TEST_F(MouseTransform, BeginsWhereThePressWas)
{
    VN_selectGrafnode(list, node, VN_WHOLE_BRANCH);
    *VN_activeEvent = pointer->event;
    // The event says that the button went down at (7, 11), while polling would give (10, 10). The
    // drag ends at (14, 10), so counted from the press the way is 7 across and -1 upward.
    VN_activeEvent->x = 7;
    VN_activeEvent->y = 11;
    move(gl::LEFTMOUSE, 4, 0);
    EXPECT_TRUE(near(body->gtrs, {7, -1, 0}));
}

TEST_F(MouseTransform, LeavesWhatIsNotSelectedInItsPlace)
{
    VN_selectGrafnode(list, node, VN_ONLY_NODE);
    move(gl::LEFTMOUSE, 4, 0);
    EXPECT_TRUE(near(body->gtrs, {4, 0, 0}));
    // The arm keeps its place in the world although its father moved, so its position relative to
    // the father must have been changed by -4.
    EXPECT_TRUE(near(arm->gtrs, {0, 5, 0}));

    // Father and son are selected: the son must be moved only once.
    VN_glbManip.hierarchyManip = 1;
    // Sets the mark directly, so the body stays selected as well. The arm then goes from 0 to 4
    // with its father; if it were also moved for its own selection, it would end at 8.
    VN_findGlData(list, arm, VN_GRAF_ANY)->selected = VN_SELECTED_NODE;
    move(gl::LEFTMOUSE, 4, 0);
    EXPECT_TRUE(near(body->gtrs, {8, 0, 0}));
    EXPECT_TRUE(near(arm->gtrs, {4, 5, 0}));
}

TEST_F(MouseTransform, AClickWithoutAMoveIsNoStepOfTheHistory)
{
    VN_selectGrafnode(list, node, VN_WHOLE_BRANCH);
    move(gl::LEFTMOUSE, 0, 0);
    EXPECT_EQ(0, VN_historyUndoRedo(VN_UNDO));
    // The command must have left its interactive state, even though the drag ended without a
    // change.
    EXPECT_EQ(0, VN_interactive);
}

// While a boolean is active its result follows from the operands, so dragging the result must do
// nothing and record nothing. Once it is stopped, the result is moved like an ordinary model.
TEST_F(MouseTransform, OnlyABooleanThatIsStoppedGoesWithTheMouse)
{
    __VN_Model *operands[2];
    for (__VN_Model *&each : operands) {
        each = newModel("operand");
        VN_modelAddDefinition(each, VN_MODELTYPE_MESH, VN_meshCube({1, 1, 1}, {-1, -1, -1}));
        VN_graflistAddData(list, each, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    }
    VN_RelAnimBoolData *settings = VN_animBoolAllocate();
    __VN_Model *result = vn_modelMakeBoolean(operands[0], operands[1], settings);
    models.clear();
    // The result is computed once and the steps made so far are dropped, so that the undo calls
    // below count nothing but the drags.
    VN_sceneFrameUpdate(VN_frameCurrent);
    VN_historyDispose();
    VN_graflistUnselectAll(list);
    VN_selectGrafnode(list, VN_findGlData(list, result, VN_GRAF_ANY), VN_ONLY_NODE);

    settings->active = 1;
    move(gl::LEFTMOUSE, 4, 0);
    EXPECT_TRUE(near(result->gtrs, {0, 0, 0}));
    EXPECT_EQ(0, VN_historyUndoRedo(VN_UNDO)) << "nothing was done";
    settings->active = 0;
    move(gl::LEFTMOUSE, 4, 0);
    EXPECT_TRUE(near(result->gtrs, {4, 0, 0}));
    EXPECT_EQ(1, VN_historyUndoRedo(VN_UNDO));
    EXPECT_TRUE(near(result->gtrs, {0, 0, 0}));
}

TEST_F(MouseTransform, SnapsToTheGridAndKeepsTheRest)
{
    // Snapping is on for x alone, so y takes its 3 pixels unchanged. In x the first 3 pixels round
    // up to a step of 4, which is 1 too much. Of the next 3 pixels 2 are left, and they do not
    // suffice for another step.
    VN_GridDef grid = {};
    grid.snap[0] = 1;
    grid.snapStep[0] = 4;
    pointer->view.grid = &grid;
    VN_selectGrafnode(list, node, VN_WHOLE_BRANCH);
    move(gl::LEFTMOUSE, 6, 3);
    EXPECT_TRUE(near(body->gtrs, {4, 3, 0})) << "3 pixels are a step, of the next 3 one had been taken";
    // What is left of a drag is not carried into the next one: the 2 pixels from before and this
    // one would make 3, which was enough for a step above.
    move(gl::LEFTMOUSE, 1, 0);
    EXPECT_TRUE(near(body->gtrs, {4, 3, 0}));
}

TEST_F(MouseTransform, ScalesByTheModeThatTheUserChose)
{
    VN_selectGrafnode(list, node, VN_WHOLE_BRANCH);
    // The scale starts at 1 each time, so the result is the factor itself. Both directions count
    // together: 6 across and 2 up make 8 pixels.
    const auto scaledBy = [&](int mode, int button, int group) {
        VN_glbManip.scaleMode = mode;
        body->scal = {1, 1, 1};
        drag(button, 6, 2,
             [&] { VN_doScal(&pointer->view, group, /*centre=*/0, /*typed=*/nullptr, /*op=*/'\0'); });
        return body->scal;
    };
    // The buttons stand for speeds: left is slow, middle normal and right fast. With 8 pixels the
    // factors are 1.016, 1.4 and 1.08. With all axes in the mode for single axes, the middle
    // button also picks y, as it does for moving.
    const float slow = 1 + 8 * 0.002f, fast = 1 + 8 * 0.05f, normal = 1 + 8 * 0.01f;
    EXPECT_TRUE(near(scaledBy(VN_MANIP_XYZ, gl::MIDDLEMOUSE, VN_ALL_AXES), {1, normal, 1}));
    EXPECT_TRUE(near(scaledBy(VN_MANIP_XYZ, gl::RIGHTMOUSE, VN_ONLY_Z), {1, 1, fast}));
    EXPECT_TRUE(near(scaledBy(VN_MANIP_UNI, gl::LEFTMOUSE, VN_ALL_AXES), {slow, slow, slow}));

    // While the key is held, the button has selected the axis, and not the speed, too.
    VN_supraMode = VN_KEYMODE_SCALE;
    EXPECT_TRUE(near(scaledBy(VN_MANIP_XYZ, gl::LEFTMOUSE, VN_ONLY_X), {normal, 1, 1}));
    EXPECT_TRUE(near(scaledBy(VN_MANIP_XYZ, gl::RIGHTMOUSE, VN_ONLY_Z), {1, 1, normal}));
    // Without the held key the right button means the fast speed again, which the next check
    // relies on.
    VN_supraMode = VN_KEYMODE_NIL;

    // The chosen axis gets the full factor and the other two make up for it: with x at 1.4 the
    // product of y and z must be 1 / 1.4, about 0.714.
    const VN_Vector kept = scaledBy(VN_MANIP_VOL, gl::RIGHTMOUSE, VN_ONLY_X);
    EXPECT_NEAR(kept.x, fast, 1e-4f);
    EXPECT_NEAR(kept.x * kept.y * kept.z, 1, 1e-4f);
}

TEST_F(MouseTransform, EachButtonHasItsAxisWhileAKeyIsHeld)
{
    const TemporaryValue page(VN_activeCanvas, modulePages()[0]);
    VN_selectGrafnode(list, node, VN_WHOLE_BRANCH);
    VN_glbManip.translateMode = VN_MANIP_GBL;
    // For each mode, changed lists the axes that the left, middle and right button altered, in
    // this order and with a blank after each button. A button without effect leaves just its
    // blank, hence the two blanks after y for the translation.
    const struct {
        VN_TSupraMode mode;
        VN_Vector __VN_Model::*values;
        const char *changed;
    } cases[] = {{VN_KEYMODE_SCALE, &__VN_Model::scal, "x y z "},
                 {VN_KEYMODE_ROTATION, &__VN_Model::vrot, "x y z "},
                 {VN_KEYMODE_TRANSLATION, &__VN_Model::trans, "x y  "}}; // nothing moves towards the camera
    for (const auto &[mode, values, expected] : cases) {
        std::string changed;
        for (const int button : {gl::LEFTMOUSE, gl::MIDDLEMOUSE, gl::RIGHTMOUSE}) {
            const TemporaryValue held(VN_supraMode, mode);
            const VN_Vector before = body->*values;
            // The command gets the press as an event, so its position must be the one where drag()
            // starts, or the difference would count as a movement.
            VN_Event press = pointer->event;
            press.code = button;
            press.x = press.y = 10;
            drag(button, 6, 2, [&] { vn_transformAlong(&press); });
            const VN_Vector &now = body->*values;
            changed += std::string(now.x != before.x ? "x" : "") + (now.y != before.y ? "y" : "") +
                       (now.z != before.z ? "z" : "") + " ";
        }
        EXPECT_EQ(expected, changed) << mode;
    }
}

// The numbers typed into the panel must be those that it shows then, whatever axes were chosen.
TEST_F(MouseTransform, TypedNumbersComeTrueInTheChosenAxes)
{
    // The father is moved and turned by a quarter, so that the axes of the modes really differ.
    // The arm, at (0, 5, 0) below it, stands at (5, 0, 0) in the world, so a number taken in the
    // wrong axes would be displayed as another one.
    body->trans = {10, 0, 0};
    body->vrot = {0, 0, 1.57079633f};
    VN_matrixXyzRotation(&body->vrot, body->mrot);
    VN_modelUpdateSonState(/*father=*/nullptr, body, VN_WITH_SUBTREE);
    __VN_GrafNode *armNode = VN_findGlData(list, arm, VN_GRAF_ANY);
    VN_selectGrafnode(list, armNode, VN_ONLY_NODE);

    // The reference mode measures in the axes of this node, here the father's.
    VN_glbManip.refNode = node;
    for (const int mode : {VN_MANIP_LCL, VN_MANIP_GBL, VN_MANIP_REF}) {
        VN_glbManip.translateMode = mode;
        const VN_Vector typed = {7, 0, 0};
        // Without an operator the number replaces the displayed one, and with '+' it is added: 7,
        // then 14. A division by the zero vector must leave the 14 alone.
        VN_doTrans(&pointer->view, VN_ONLY_X, /*centre=*/0, &typed, /*op=*/'\0');
        EXPECT_NEAR(VN_displayModelTrans(arm, /*show=*/0).x, 7, 1e-4f) << mode;
        VN_doTrans(&pointer->view, VN_ONLY_X, /*centre=*/0, &typed, '+');
        EXPECT_NEAR(VN_displayModelTrans(arm, /*show=*/0).x, 14, 1e-4f) << mode;
        VN_doTrans(&pointer->view, VN_ONLY_X, /*centre=*/0, &VN_origin, '/');
        EXPECT_NEAR(VN_displayModelTrans(arm, /*show=*/0).x, 14, 1e-4f) << "nothing is divided by 0";
    }
    // 30 degrees in radians. A number that replaces the angle is passed in radians and one that is
    // added in degrees, so both calls mean the same angle and the second must show twice as much.
    const float angle = 0.52359878f;
    const VN_Vector radians = {angle, 0, 0}, degrees = {30, 0, 0}; // what is added comes in degrees
    for (const int mode : {VN_MANIP_LCL, VN_MANIP_GBL, VN_MANIP_ADD, VN_MANIP_REF, VN_MANIP_PLN}) {
        VN_glbManip.rotateMode = mode;
        // Each mode starts from the same pose. The turn about z keeps the test from passing merely
        // because the other angles are 0: typing x must leave the displayed y and z as they were.
        arm->vrot = {0, 0, 0.5f};
        VN_modelUpdateSonState(body, arm, VN_WITH_SUBTREE);
        const VN_Vector before = VN_displayModelRot(arm, /*show=*/0);
        VN_doRot(&pointer->view, VN_ONLY_X, /*centre=*/0, &radians, /*op=*/'\0');
        EXPECT_TRUE(near(VN_displayModelRot(arm, /*show=*/0), {angle, before.y, before.z})) << mode;
        VN_doRot(&pointer->view, VN_ONLY_X, /*centre=*/0, &degrees, '+');
        EXPECT_TRUE(near(VN_displayModelRot(arm, /*show=*/0), {2 * angle, before.y, before.z})) << mode;
    }
}

TEST_F(MouseTransform, NumbersOfTheDialogCountOnce)
{
    using enum dialogs::translation::Item; // the other two dialogs have the same items
    VN_selectGrafnode(list, node, VN_WHOLE_BRANCH);
    const float half = 1.57079633f;
    // One number is typed into the X field. Relative, it changes the present value: 1 + 3 = 4 for
    // moving, 2 * 3 = 6 for scaling, and 90 degrees more for turning. Absolute, it replaces the
    // value, and the untouched fields count too, as 0 for moving and turning and as 1 for scaling.
    const struct {
        const char *what;
        decltype(&VN_doTrans) transform;
        VN_Vector __VN_Model::*value, before;
        const char *typed;
        VN_Vector relative, absolute;
    } cases[] = {
        {"moved", VN_doTrans, &__VN_Model::trans, {1, 1, 1}, "3", {4, 1, 1}, {3, 0, 0}},
        {"scaled", VN_doScal, &__VN_Model::scal, {2, 4, 5}, "3", {6, 4, 5}, {3, 1, 1}},
        {"turned", VN_doRot, &__VN_Model::vrot, {0.5f, 0, 0}, "90", {0.5f + half, 0, 0}, {half, 0, 0}},
    };
    for (const auto &each : cases) {
        SCOPED_TRACE(each.what);
        body->*each.value = each.before;
        VN_modelUpdateSonState(/*father=*/nullptr, body, VN_WITH_SUBTREE);
        const auto type = [&](int button) {
            PresentUser user;
            user.dialogs = {{DialogUser::typed(X, each.typed), {button}}};
            // With this kind of input and no typed vector, the command opens its dialog. The user
            // prepared above types into X and presses the given button.
            VN_glbManip.inputKind = VN_INPUT_TYPED;
            each.transform(&pointer->view, VN_ALL_AXES, /*centre=*/0, /*typed=*/nullptr, /*op=*/'\0');
            return body->*each.value;
        };
        EXPECT_TRUE(near(type(CANCEL), each.before)) << "cancelled";
        EXPECT_EQ(0, VN_historyUndoRedo(VN_UNDO));
        EXPECT_TRUE(near(type(RELATIVE), each.relative));
        // Starts from what the relative input left, which must not show in an absolute result.
        EXPECT_TRUE(near(type(ABSOLUTE), each.absolute));
        // The next case expects that a cancelled dialog leaves nothing to undo, so the two steps
        // of this one have to go.
        VN_historyDispose();
    }
}

TEST_F(MouseTransform, MovesAndTurnsLights)
{
    light *spot = VN_lightAllocate(VN_LIGHT_SPOT);
    spot->position = {0, 0, 10};
    spot->interest = {0, 0, 0};
    VN_graflistAddData(list, spot, VN_GRAF_SPOT, VN_ADD_UNSELECTED);
    VN_selectGrafnode(list, VN_findGlData(list, spot, VN_GRAF_SPOT), VN_ONLY_NODE);
    // The light and the point that it looks at are separate nodes. With the light alone selected,
    // the other one must stay.
    move(gl::LEFTMOUSE, 4, 2);
    EXPECT_TRUE(near(spot->position, {4, 2, 10}));
    EXPECT_TRUE(near(spot->interest, {0, 0, 0}));
    EXPECT_EQ(1, VN_historyUndoRedo(VN_UNDO));
    EXPECT_TRUE(near(spot->position, {0, 0, 10}));

    // A light turns about its own position, which swings its point of interest around. The way to
    // the interest is (0, 0, -10); a quarter turn about y makes it (-10, 0, 0), and from the
    // position (0, 0, 10) this leads to (-10, 0, 10).
    const VN_Vector typed = {0, 1.57079633f, 0};
    VN_doRot(&pointer->view, VN_ONLY_Y, /*centre=*/0, &typed, /*op=*/'\0');
    EXPECT_TRUE(near(spot->interest, {-10, 0, 10}));

    // The history and both nodes in the list go before the light is freed. Adding the light has
    // entered two nodes, one for it and one for its interest.
    VN_historyDispose();
    vn_graflistDropGrafnode(list, VN_findGlData(list, spot, VN_GRAF_SPOT));
    vn_graflistDropGrafnode(list, VN_findGlData(list, spot, VN_GRAF_SPOT_INTEREST));
    VN_lightDispose(spot);
}

TEST_F(MouseTransform, AnEffectorBringsItsChainAlong)
{
    Chain chain({2, 2, 1}, /*spatial=*/false);
    chain.standAtOrigin();
    chain.bend({{0, 0, 0.5f}, {0, 0, 0.6f}, {0, 0, 0.4f}});
    VN_graflistAddData(list, chain.root(), VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    VN_selectGrafnode(list, VN_findGlData(list, chain.effector(), VN_GRAF_ANY), VN_ONLY_NODE);
    // Both are kept because undo has to restore more than the effector: the joints were turned by
    // the drag, too.
    const VN_Vector from = chain.end(), turn = chain.joint(0)->vrot;
    move(gl::LEFTMOUSE, 0, -2);
    // The joints are solved for the new place of the effector, so the end only has to come close
    // to it, here within 0.01.
    EXPECT_LT(length(chain.end() - (from - VN_Vector{0, 2, 0})), 0.01f);
    EXPECT_EQ(1, VN_historyUndoRedo(VN_UNDO));
    EXPECT_TRUE(near(chain.end(), from));
    EXPECT_TRUE(near(chain.joint(0)->vrot, turn));

    // The chain is a local object and is destroyed before TearDown() runs. Its parts therefore
    // leave the list here, or TearDown() would gather them among the models of the scene.
    VN_historyDispose();
    for (__VN_Model *part = chain.root(); part; part = part->son)
        vn_graflistDropGrafnode(list, VN_findGlData(list, part, VN_GRAF_ANY));
}

// Parts of chains that can't be moved with the mouse must stay, and the user must be told.
TEST_F(MouseTransform, PartsOfChainsThatStaySayWhy)
{
    Chain chain({2, 2, 1}, /*spatial=*/false);
    chain.standAtOrigin();
    VN_graflistAddData(list, chain.root(), VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    for (__VN_Model *part : {chain.root(), chain.joint(1)}) {
        VN_graflistUnselectAll(list);
        VN_selectGrafnode(list, VN_findGlData(list, part, VN_GRAF_ANY), VN_ONLY_NODE);
        const VN_Vector position = part->gtrs;
        // The message is expected on the error output, so just the move is captured. That the part
        // stays is not enough: a drag without effect must also give a reason and must not make a
        // step.
        testing::internal::CaptureStderr();
        move(gl::LEFTMOUSE, 0, -2);
        EXPECT_NE("", testing::internal::GetCapturedStderr());
        EXPECT_TRUE(near(part->gtrs, position));
        EXPECT_EQ(0, VN_historyUndoRedo(VN_UNDO));
    }

    VN_historyDispose();
    for (__VN_Model *part = chain.root(); part; part = part->son)
        vn_graflistDropGrafnode(list, VN_findGlData(list, part, VN_GRAF_ANY));
}

TEST_F(MouseTransform, AModelThatIsHiddenSaysWhyItStays)
{
    VN_selectGrafnode(list, node, VN_WHOLE_BRANCH);
    // Hides the model but keeps it selected, so the command still reaches it and has to decide by
    // its display state.
    VN_toggleHideGlSelected(list, /*keepSelection=*/1);
    const VN_Vector typed = {7, 0, 0};
    testing::internal::CaptureStderr();
    VN_doTrans(&pointer->view, VN_ONLY_X, /*centre=*/0, &typed, /*op=*/'\0');
    EXPECT_NE(testing::internal::GetCapturedStderr().find("The model is hidden"), std::string::npos);
    EXPECT_EQ(0, body->trans.x);
}

TEST_F(MouseTransform, ACameraThatIsHiddenSaysWhyItStays)
{
    VN_Camera *camera = VN_procData->camera = VN_newCamera("camera", VN_CAMERA_PERSPECTIVE);
    VN_graflistAddData(list, camera, VN_GRAF_CAMERA, VN_ADD_UNSELECTED);
    __VN_GrafNode *shown = VN_findGlData(list, camera, VN_GRAF_CAMERA);
    shown->selected = VN_SELECTED_NODE;
    // The hidden pass must come first: the visible one puts the camera at 7, after which a
    // position other than 7 would no longer prove that the camera stayed.
    for (const bool isHidden : {true, false}) {
        shown->display = isHidden ? VN_SHOW_HIDDEN : VN_SHOW_VISIBLE;
        const VN_Vector typed = {7, 0, 0};
        testing::internal::CaptureStderr();
        VN_doTrans(&pointer->view, VN_ONLY_X, /*centre=*/0, &typed, /*op=*/'\0');
        const std::string told = testing::internal::GetCapturedStderr();
        EXPECT_EQ(isHidden, told.find("Show Camera") != told.npos) << told;
        EXPECT_EQ(isHidden, camera->position.x != 7);
    }
    // Now the camera's point of interest is selected instead of the camera itself, and it must
    // follow the mouse on its own.
    shown->selected = VN_SELECTED_NOT;
    VN_findGlData(list, camera, VN_GRAF_CAMERA_INTEREST)->selected = VN_SELECTED_NODE;
    const VN_Vector interest = camera->interest;
    move(gl::LEFTMOUSE, 4, 2);
    EXPECT_TRUE(near(camera->interest, interest + VN_Vector{4, 2, 0}));

    // The steps and the two nodes go before the camera, and the global pointer to it is cleared
    // before it is disposed, so that nothing is left pointing to it.
    VN_historyDispose();
    for (const VN_GrafType type : {VN_GRAF_CAMERA, VN_GRAF_CAMERA_INTEREST})
        vn_graflistDropGrafnode(list, VN_findGlData(list, camera, type));
    cameraFree(camera);
    VN_procData->camera = nullptr;
    disposeCamera(&camera);
}

TEST_F(MouseTransform, ATypedLengthOfABoneCounts)
{
    Chain chain({2, 2, 1}, /*spatial=*/false);
    chain.standAtOrigin();
    chain.bend({{0, 0, 0.5f}, {0, 0, 0.6f}, {0, 0, 0.4f}});
    VN_graflistAddData(list, chain.root(), VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    const auto type = [&](size_t joint, float number) {
        VN_selectGrafnode(list, VN_findGlData(list, chain.joint(joint), VN_GRAF_ANY), VN_ONLY_NODE);
        const VN_Vector typed = {number, 0, 0};
        VN_doTrans(&pointer->view, VN_ONLY_X, /*centre=*/0, &typed, /*op=*/'\0');
    };
    // In its own axes a joint lies along x of the joint before it, so the typed x is the length of
    // the bone.
    VN_glbManip.translateMode = VN_MANIP_LCL;
    const VN_Vector knee = chain.joint(1)->gtrs, foot = chain.joint(2)->gtrs;
    // The first bone grows from 2 to 2.5. The chain starts at the origin, so the knee moves out on
    // the same line by 2.5 / 2 = 1.25. The joints after it must turn to keep the foot in place.
    type(1, 2.5f);
    EXPECT_TRUE(near(chain.joint(1)->trans, {2.5f, 0, 0}));
    EXPECT_TRUE(near(chain.joint(1)->gtrs, knee * 1.25f)) << "along the bone";
    EXPECT_TRUE(near(chain.joint(2)->gtrs, foot)) << "the rest of the chain stays";
    EXPECT_EQ(1, VN_historyUndoRedo(VN_UNDO));
    EXPECT_TRUE(near(chain.joint(1)->gtrs, knee));
    EXPECT_TRUE(near(chain.joint(2)->gtrs, foot));

    // The first joint has no bone before it that could get a length, so the number must have no
    // effect.
    type(0, 1);
    EXPECT_TRUE(near(chain.joint(0)->trans, {}));
    EXPECT_EQ(0, VN_historyUndoRedo(VN_UNDO)) << "the first joint stays at the root, without a step";

    VN_historyDispose();
    for (__VN_Model *part = chain.root(); part; part = part->son)
        vn_graflistDropGrafnode(list, VN_findGlData(list, part, VN_GRAF_ANY));
}

TEST_F(MouseTransform, MovesWavesByTheirIcons)
{
    wave_list_struct *wave = vn_waveAllocate();
    ASSERT_NE(wave, nullptr);
    wave->type = VN_WAVE_PLANAR;
    vn_waveCreateIconMdl(wave);
    VN_graflistAddData(list, wave, VN_GRAF_WAVE, VN_ADD_UNSELECTED);
    VN_selectGrafnode(list, VN_findGlData(list, wave, VN_GRAF_WAVE), VN_ONLY_NODE);
    // The icon need not start at the origin, so the way it has gone is compared and not its place.
    const VN_Vector from = wave->icon->trans;
    move(gl::LEFTMOUSE, 4, 2);
    EXPECT_TRUE(near(wave->icon->trans - from, {4, 2, 0}));
    EXPECT_EQ(1, VN_historyUndoRedo(VN_UNDO));
    EXPECT_TRUE(near(wave->icon->trans, from));
    VN_waveDispose(&wave);
}

// Needs no scene, as the functions work on a single curve. The point at 1.25 lies between the
// keys, where the value depends on the slopes as well; checking the keys alone would not show
// whether the slopes were treated rightly.
TEST(TransformedKeys, KeepTheShapeOfTheirCurve)
{
    fcurve *curve = VN_fcurveAllocate(VN_FCV_MODEL_TRANSLATION_X, nullptr);
    for (const float time : {1.0f, 2.0f})
        VN_fcurveAddKey(curve,
                        VN_fkeyCreate(time, 3 * time, /*slope=*/4, VN_SLOPE_SET_BY_USER, VN_INTERP_SPLINE));
    const float middle = VN_fcurveValue(curve, 1.25f, VN_READ_ANY_TIME);

    // Times are doubled and values tripled, so a slope of 4 must become 4 * 3 / 2 = 6. Then the
    // value at 2 * 1.25 = 2.5 is three times the former one.
    EXPECT_TRUE(vn_scaleKeys(curve, {2, 3, 1}, /*markedOnly=*/false));
    EXPECT_NEAR(VN_fcurveValue(curve, 2.5f, VN_READ_ANY_TIME), 3 * middle, 1e-3f);
    // A negative factor turns the order of the keys around: those at 2 and 4 go to -2 and -4. Keys
    // must stay sorted by time for the curve to be read, and the slopes change their sign.
    EXPECT_TRUE(vn_scaleKeys(curve, {-1, 1, 1}, /*markedOnly=*/false));
    EXPECT_NEAR(VN_fcurveValue(curve, -2.5f, VN_READ_ANY_TIME), 3 * middle, 1e-3f) << "mirrored";

    for (int i = 0; i < curve->nbKeys; ++i)
        vn_fkeySetType(curve->keys[i], VN_KEY_LOCKED);
    // With each key locked there is nothing that may be moved, and the result must say so.
    EXPECT_FALSE(vn_moveKeys(curve, {30, 0, 0}, /*markedOnly=*/false));
    VN_fcurveDispose(&curve);
}

namespace
{

// The body gets a cube instead of its empty geometry. The upper points are tagged.
struct PointTransform : MouseTransform {
    // The body is set to x = 2, so that the space of the model and that of the world differ: a
    // point at 1 in the mesh is at 3 in the world. The box() checks below are in the space of the
    // mesh.
    void SetUp() override
    {
        MouseTransform::SetUp();
        VN_selectGrafnode(list, node, VN_ONLY_NODE);
        VN_modelAddDefinition(body, VN_MODELTYPE_MESH, VN_meshCube({-1, -1, -1}, {1, 1, 1}));
        body->trans = {2, 0, 0};
        VN_modelUpdateSonState(/*father=*/nullptr, body, VN_WITH_SUBTREE);
        for (int i = 0; i < 8; ++i)
            if (mesh()->vertices[i].position.y > 0)
                mesh()->vertices[i].flags |= VN_VERTEX_TAGGED;
    }
    // Looks the shape up anew each time, so a test does not hold on to one that the body no longer
    // has. It is valid only for a body whose first shape is a mesh.
    VN_Mesh *mesh() { return static_cast<VN_Mesh *>(body->data[0]); }

    enum Points : bool { UNTAGGED, TAGGED };

    // Returns the lowest and the highest corner of the box around these points.
    std::pair<VN_Vector, VN_Vector> box(Points points)
    {
        // The box starts inside out, so the first matching point sets both corners. Points are
        // expected to lie within 100 of the origin; if none matches, the box is returned inside
        // out.
        VN_Vector low = {100, 100, 100}, high = -low;
        for (int i = 0; i < 8; ++i)
            if (const VN_Vertex &vertex = mesh()->vertices[i];
                bool(vertex.flags & VN_VERTEX_TAGGED) == (points == TAGGED)) {
                const VN_Vector &p = vertex.position;
                low = {std::min(low.x, p.x), std::min(low.y, p.y), std::min(low.z, p.z)};
                high = {std::max(high.x, p.x), std::max(high.y, p.y), std::max(high.z, p.z)};
            }
        return {low, high};
    }
};

} // namespace

TEST_F(PointTransform, TaggedPointsMoveAlone)
{
    drag(gl::LEFTMOUSE, 4, 2,
         [&] { VN_tagTrans(&pointer->view, VN_ALL_AXES, /*typed=*/nullptr, /*op=*/'\0'); });
    EXPECT_TRUE(near(box(TAGGED).first, {3, 3, -1}));
    EXPECT_TRUE(near(box(TAGGED).second, {5, 3, 1}));
    EXPECT_TRUE(near(box(UNTAGGED).first, {-1, -1, -1}));
    EXPECT_EQ(1, VN_historyUndoRedo(VN_UNDO));
    EXPECT_TRUE(near(box(TAGGED).first, {-1, 1, -1}));

    // The drag is (4, 2) in the world. The body is turned by a quarter about z, so in the mesh
    // this is (2, -4), and the lowest corner goes from (-1, 1, -1) to (1, -3, -1).
    const VN_Vector one = {1, 1, 1}, quarter = {0, 0, 1.57079633f}, none = {}, aside = {2, 0, 0};
    VN_modelSetState(body, &one, &quarter, &aside);
    drag(gl::LEFTMOUSE, 4, 2,
         [&] { VN_tagTrans(&pointer->view, VN_ALL_AXES, /*typed=*/nullptr, /*op=*/'\0'); });
    EXPECT_TRUE(near(box(TAGGED).first, {1, -3, -1}))
        << "they follow the pointer, however the model is turned";
    EXPECT_EQ(1, VN_historyUndoRedo(VN_UNDO));
    VN_modelSetState(body, &one, &none, &aside);

    // Typed positions are in world space here. The model is at 2.
    VN_glbManip.translateMode = VN_MANIP_GBL;
    const VN_Vector typed = {7, 0, 0};
    // 7 in the world is 5 in the mesh, as the body stands at 2. A typed position is the same for
    // each tagged point, so the box becomes flat in x, while y and z keep their extent.
    VN_tagTrans(&pointer->view, VN_ONLY_X, &typed, /*op=*/'\0');
    EXPECT_TRUE(near(box(TAGGED).first, {5, 1, -1}));
    EXPECT_TRUE(near(box(TAGGED).second, {5, 1, 1}));
}

// They take the place of the points that the lattice bends, and are scaled about its middle.
TEST_F(PointTransform, TaggedPointsOfALatticeMoveAlone)
{
    // The middle of the box is at x = 1 and not at the origin of the model. Scaling about the
    // wrong one of the two would thus be noticed.
    VN_modelAddILattice(body, VN_DEFORM_NODE, /*index=*/0,
                        VN_latticeInitialize(2, 2, 2, VN_LATINTERP_LINEAR, VN_LATINTERP_LINEAR,
                                             VN_LATINTERP_LINEAR, {-1, -1, -1}, {3, 1, 1}));
    VN_edAddLattice(body, /*branch=*/0);
    VN_modelTouchGeometry(body);
    VN_Lattice &lattice = *body->nodeLat[0];
    // A copy of the points, changed below by hand for the one that is tagged. The other seven are
    // compared as well and must stay.
    std::vector<VN_Vector> wanted(lattice.points, lattice.points + 8);
    const auto isAsWanted = [&] {
        return std::ranges::equal(wanted, std::span(lattice.points, 8),
                                  [](auto &a, auto &b) { return bool(near(a, b)); });
    };
    lattice.flags[5] |= VN_POINT_TAGGED;
    drag(gl::LEFTMOUSE, 4, 2,
         [&] { VN_tagTrans(&pointer->view, VN_ALL_AXES, /*typed=*/nullptr, /*op=*/'\0'); });
    wanted[5] += VN_Vector{4, 2, 0};
    EXPECT_TRUE(isAsWanted());

    const VN_Vector twice = {2, 1, 1};
    VN_tagScal(&pointer->view, VN_ONLY_X, &twice, '*');
    // About the middle at 1, doubling gives 1 + 2 * (x - 1), which is x plus (x - 1): a point at 3
    // goes to 5.
    wanted[5].x += wanted[5].x - 1;
    EXPECT_TRUE(isAsWanted());
}

TEST_F(PointTransform, OthersFollowBySharesOfTheWholeWay)
{
    // These settings are not part of what the fixture restores, so the test saves them and puts
    // them back itself.
    const VN_ProportionSettings former = vn_proportion;
    VN_editProp = 1;
    vn_proportion.limit = vn_proportion.profile[4] = 100;
    drag(gl::LEFTMOUSE, 4, 0,
         [&] { VN_tagTrans(&pointer->view, VN_ALL_AXES, /*typed=*/nullptr, /*op=*/'\0'); });
    // The tagged points go the full 4 units, from -1 to 3. The others must go more than 1 and less
    // than 4 units, from -1 to somewhere between 0 and 3.
    EXPECT_TRUE(near(box(TAGGED).first, {3, 1, -1}));
    EXPECT_GT(box(UNTAGGED).first.x, 0);
    EXPECT_LT(box(UNTAGGED).first.x, 3);

    EXPECT_EQ(1, VN_historyUndoRedo(VN_UNDO));
    VN_glbManip.translateMode = VN_MANIP_LCL;
    // The typed 9 is a place for the tagged points alone. They rise by 8, and the others follow by
    // a share of this way: from -1 by more than 4 but less than 8. Put at 9 themselves, they would
    // fail the upper limit.
    const VN_Vector typed = {0, 9, 0};
    VN_tagTrans(&pointer->view, VN_ONLY_Y, &typed, /*op=*/'\0');
    EXPECT_TRUE(near(box(TAGGED).first, {-1, 9, -1}));
    EXPECT_GT(box(UNTAGGED).first.y, 3);
    EXPECT_LT(box(UNTAGGED).second.y, 7);
    EXPECT_EQ(1, VN_historyUndoRedo(VN_UNDO));
    EXPECT_TRUE(near(box(UNTAGGED).first, {-1, -1, -1}));

    // Here the followers get a share of the factor: at the full 2 they would reach -2, and without
    // any they would stay at -1.
    const VN_Vector twice = {1, 2, 1};
    VN_tagScal(&pointer->view, VN_ONLY_Y, &twice, '*');
    VN_editProp = 0;
    vn_proportion = former;
    EXPECT_TRUE(near(box(TAGGED).first, {-1, 2, -1}));
    EXPECT_LT(box(UNTAGGED).first.y, -1);
    EXPECT_GT(box(UNTAGGED).first.y, -2);
}

TEST_F(PointTransform, TurnsAndScalesAboutTheModelsOrigin)
{
    VN_glbManip.rotateMode = VN_MANIP_LCL;
    const VN_Vector quarter = {0, 0, 1.57079633f}, twice = {2, 1, 1};
    // The upper face lies at y = 1. A quarter turn about z takes (x, y) to (-y, x), so the face
    // stands at x = -1 and reaches from -1 to 1 in y. Doubling x then gives -2, and tripling z
    // gives 3 on either side, both counted from the origin of the mesh and not from the middle of
    // the tagged points.
    VN_tagRot(&pointer->view, VN_ONLY_Z, &quarter, /*op=*/'\0');
    EXPECT_TRUE(near(box(TAGGED).first, {-1, -1, -1}));
    EXPECT_TRUE(near(box(TAGGED).second, {-1, 1, 1}));
    VN_tagScal(&pointer->view, VN_ONLY_X, &twice, '*');
    EXPECT_TRUE(near(box(TAGGED).first, {-2, -1, -1}));
    const VN_Vector deep = {1, 1, 3};
    VN_tagScal(&pointer->view, VN_ONLY_Z, &deep, '*');
    EXPECT_TRUE(near(box(TAGGED).first, {-2, -1, -3}));
    EXPECT_TRUE(near(box(TAGGED).second, {-2, 1, 3}));
}

TEST_F(PointTransform, SelectedPolygonsMoveWithTheirCorners)
{
    for (int i = 0; i < mesh()->nbPolygons; ++i) {
        VN_Polygon &polygon = mesh()->polygons[i];
        // Takes the face whose corners are all tagged, which is the upper one; each side face has
        // lower corners too. A negative index stands for no vertex and is tested first, so it is
        // not used to read the array.
        const bool above =
            std::all_of(polygon.nodes, polygon.nodes + polygon.nbNodes, [&](const VN_Node &corner) {
                return corner.vertex < 0 || mesh()->vertices[corner.vertex].flags & VN_VERTEX_TAGGED;
            });
        if (above)
            polygon.flags |= VN_POLYGON_SELECTED;
    }
    drag(gl::LEFTMOUSE, 4, 2, [&] { VN_polyTransform(&pointer->view, VN_ALL_AXES, VN_POLYGON_TRANSLATION); });
    EXPECT_TRUE(near(box(TAGGED).first, {3, 3, -1}));
    EXPECT_TRUE(near(box(UNTAGGED).first, {-1, -1, -1}));
    EXPECT_EQ(1, VN_historyUndoRedo(VN_UNDO));
    EXPECT_TRUE(near(box(TAGGED).first, {-1, 1, -1}));

    __VN_Model *curve = newModel("curve");
    VN_modelAddDefinition(curve, VN_MODELTYPE_SPLINE, splineOf(VN_SPLINETYPE_LINEAR, {{0, 0, 0}, {0, 9, 0}}));
    VN_graflistAddData(list, curve, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    models.clear();
    VN_graflistUnselectAll(list);
    VN_selectGrafnode(list, VN_findGlData(list, curve, VN_GRAF_MODEL), VN_ONLY_NODE);
    VN_polyTransform(&pointer->view, VN_ALL_AXES, VN_POLYGON_TRANSLATION); // tells why nothing happens
}

namespace
{
// All data of a mesh's points that a save writes, or that are visible
struct MeshContent {
    std::vector<VN_Vector> vectors;
    std::vector<uint16_t> marks;

    // Compares bits and not values, so even 0 and -0 count as different. The sizes are compared
    // before, since memcmp() reads as many bytes from both.
    bool operator==(const MeshContent &other) const
    {
        return marks == other.marks && vectors.size() == other.vectors.size() &&
               memcmp(vectors.data(), other.vectors.data(), vectors.size() * sizeof vectors[0]) == 0;
    }
};
} // namespace

static void addContent(const VN_Mesh &mesh, MeshContent *content)
{
    for (int i = 0; i < mesh.nbVertices; ++i) {
        content->vectors.push_back(mesh.vertices[i].position);
        content->marks.push_back(mesh.vertices[i].flags);
    }
    for (int i = 0; i < mesh.nbPolygons; ++i) {
        content->vectors.push_back(mesh.polygons[i].normal);
        content->marks.push_back(mesh.polygons[i].flags);
        for (int k = 0; k < mesh.polygons[i].nbNodes; ++k)
            content->vectors.push_back(mesh.polygons[i].nodes[k].normal);
    }
    // Edges are counted from 1, unlike vertices and polygons.
    for (int i = 1; i <= mesh.nbEdges; ++i)
        content->marks.push_back(vn_meshEdge(&mesh, i).flags);
}

// Gathers the shapes one after the other, then the points of a lattice if there is one, in an
// order that depends only on the model. Two results can thus be compared as a whole. Each shape is
// taken as a mesh, so it must not be called for models with other geometry.
static MeshContent contentOf(__VN_Model *model)
{
    MeshContent content;
    int next = 0;
    while (void *shape = VN_modelNextDefGet(model, &next))
        addContent(*static_cast<VN_Mesh *>(shape), &content);
    if (const VN_Lattice *lattice = VN_modelLattice(model, /*branch=*/nullptr))
        content.vectors.insert(content.vectors.end(), lattice->points,
                               lattice->points + int(lattice->nx) * lattice->ny * lattice->nz);
    return content;
}

// The order matters: the angle between the normals of two polygons decides whether their edge is
// hard, and the normals at the corners are smoothed only across edges that are not.
static void computeAll(VN_Mesh *mesh)
{
    VN_meshComputesPolygonNormal(mesh, VN_MESH_ALL);
    VN_meshComputeHardEdge(mesh, VN_MESH_ALL);
    VN_meshComputesVertexNormal(mesh, VN_MESH_ALL);
}

// A drag computes only the surroundings of the moved points, and undo stores only the differences. The result must be
// the same as if all were computed.
TEST_F(PointTransform, DragsUndoAndRedoLeaveAMeshRightToTheLastBit)
{
    static constexpr int SIDE = 12;
    // Static, so the functions of the cases can use it without capturing it. Each pass of the loop
    // below puts a new sheet in, and mesh() and tag() then work on that one.
    static __VN_Model *sheet;
    static const auto mesh = [] { return static_cast<VN_Mesh *>(sheet->data[0]); };
    static const auto tag = [](int first, int last) {
        for (int i = first; i <= last; ++i)
            mesh()->vertices[i].flags |= VN_VERTEX_TAGGED;
    };
    // A row of 12 cells has 13 points, so 6 * 14 = 84 is 6 * 13 + 6: the seventh point of the
    // seventh row, with 84 points before it and 84 after it.
    const int middle = SIDE / 2 * (SIDE + 2);
    const struct {
        const char *what;
        std::function<void()> prepare;
        int up; // in pixels; cells are a pixel wide
        // False where the model holds something that a full computation need not reproduce, such
        // as normals given by hand. The drags, undo and redo are still compared there, just not
        // the full computation.
        bool hasComputedNormals = true;
    } cases[] = {
        {"a point, by little", [&] { tag(middle, middle); }, 0},
        {"a point whose edges turn hard", [&] { tag(middle, middle); }, 4},
        {"some rows", [&] { tag(middle, middle + 3 * SIDE); }, 4},
        {"all", [] { tag(0, mesh()->nbVertices - 1); }, 2},
        {"a crease set by hand",
         [&] {
             tag(middle, middle);
             vn_meshEdge(mesh(), 40).flags |= VN_EDGE_HARD_BY_HAND;
             vn_meshChanged(mesh());
         },
         3},
        {"normals given by hand",
         [&] {
             tag(middle, middle);
             // Has the length 1, as 0.36 + 0.64 = 1, but does not point straight up as a computed
             // normal of the flat sheet would. It can thus be seen whether a drag elsewhere or its
             // undo touches it.
             mesh()->polygons[3].nodes[1].normal = {0.6f, 0, 0.8f};
             vn_meshChanged(mesh());
         },
         3, false},
        {"polygons that wait since an extrusion",
         [&] {
             tag(middle, middle);
             mesh()->polygons[3].flags |= VN_POLYGON_CHANGED;
             vn_meshChanged(mesh());
         },
         3, false},
        {"several shapes",
         [&] {
             tag(middle, middle);
             VN_modelAddDefinition(sheet, VN_MODELTYPE_MESH, VN_meshCopy(mesh()));
         },
         3},
        {"a lattice",
         [] {
             VN_modelAddILattice(sheet, VN_DEFORM_NODE, /*index=*/0,
                                 VN_latticeInitialize(2, 3, 4, VN_LATINTERP_LINEAR, VN_LATINTERP_LINEAR,
                                                      VN_LATINTERP_LINEAR, {-6, -1, -6}, {6, 1, 6}));
             VN_edAddLattice(sheet, /*branch=*/0);
             // The drag then works on this point of the lattice and not on those of the mesh.
             // contentOf() adds the 2 * 3 * 4 points of the lattice to the comparison.
             sheet->nodeLat[0]->flags[5] |= VN_POINT_TAGGED;
             VN_modelTouchGeometry(sheet);
         },
         3, false},
        {"a skin, as it is posed",
         [&] {
             __VN_Model *root = VN_chainCreate({-6, 0, 0}, {});
             __VN_Model *joint = VN_chainAddJoint(root, /*is3D=*/0, VN_BONE_TO_POSITION, {0, 1, 0},
                                                  /*length=*/0, VN_IKCNS_NONE);
             VN_chainAddJoint(joint, /*is3D=*/0, VN_BONE_TO_POSITION, {6, 0, 0}, /*length=*/0, VN_IKCNS_NONE);
             VN_modelCreateParent(VN_findGlData(list, sheet, VN_GRAF_MODEL),
                                  VN_findGlData(list, root, VN_GRAF_MODEL), VN_KEEP_SELECTION);
             vn_envelopeBind(sheet, VN_ENV_GLOBAL, root, /*levels=*/100, VN_ASSMTHD_WEIGHTED);
             // A failed assertion leaves just this function; the pass of the loop still goes on.
             ASSERT_TRUE(VN_envelopActive(sheet));
             int16_t on = 1;
             // On the skin the point is tagged through the model and not by its flag in the mesh,
             // as the other cases do it.
             VN_ctrlVertexGetSetTagged(sheet, middle, /*get=*/0, &on);
             VN_graflistUnselectAll(list);
             VN_selectGrafnode(list, VN_findGlData(list, sheet, VN_GRAF_MODEL), VN_ONLY_NODE);
         },
         3, false},
    };
    for (const auto &[what, prepare, up, hasComputedNormals] : cases) {
        SCOPED_TRACE(what);
        // Steps of the case before would otherwise still be there to undo, on a sheet that is no
        // longer used.
        VN_historyDispose();
        VN_graflistUnselectAll(list);
        sheet = VN_modelGetNode(VN_meshGrid(SIDE, SIDE, 1, 1), VN_MODELTYPE_MESH, "sheet");
        VN_modelUpdateSonState(/*father=*/nullptr, sheet, VN_WITH_SUBTREE);
        VN_selectGrafnode(list, VN_graflistAddData(list, sheet, VN_GRAF_MODEL, VN_ADD_UNSELECTED),
                          VN_ONLY_NODE);
        prepare();

        // Holds the content before the first drag, after it and after the second one, so the index
        // is the number of steps that are in effect.
        std::vector<MeshContent> states = {contentOf(sheet)};
        for (const int across : {2, 4}) {
            vn_historyBeginCommand("drag");
            drag(gl::LEFTMOUSE, across, up,
                 [&] { VN_tagTrans(&pointer->view, VN_ALL_AXES, /*typed=*/nullptr, /*op=*/'\0'); });
            vn_historyEndCommand();
            states.push_back(contentOf(sheet));
            // Without a real change the comparisons after undo and redo would hold even if these
            // did nothing.
            EXPECT_FALSE(states.back() == states[states.size() - 2]) << "nothing has moved";
            if (hasComputedNormals) {
                // Computes everything anew in the same mesh. Since this must not change a bit, the
                // history still fits the mesh afterwards.
                computeAll(mesh());
                EXPECT_TRUE(contentOf(sheet) == states.back()) << "as when all is computed";
            }
        }
        int before = 2;
        // The argument is true for redo, when the wanted state is a later one. From state 2 this
        // makes two undos, two redos and two undos, so each step is replayed in both directions
        // and more than once.
        for (const int now : {1, 0, 1, 2, 1, 0}) {
            EXPECT_EQ(1, VN_historyUndoRedo(now > before));
            EXPECT_TRUE(contentOf(sheet) == states[size_t(now)]) << "from " << before << " to " << now;
            before = now;
        }
    }
}

TEST_F(PointTransform, ATextureKeepsItsMiddleWhenItIsScaled)
{
    __VN_LclMap *texture = VN_textureAllocate();
    texture->uRepeat = texture->vRepeat = 0;
    body->txt = body->gTxt = texture;
    body->nbTxt = 1;
    const VN_Vector typed = {2, 1, 1};
    VN_txtScal(&pointer->view, VN_ONLY_X, &typed, '*');
    // The middle of the picture stays at 0.5: with a scale of 2 the offset must have become -0.5.
    EXPECT_FLOAT_EQ(0.5f, texture->uScale / 2 + texture->uOffset);
    EXPECT_FLOAT_EQ(2, texture->uScale);
    drag(gl::MIDDLEMOUSE, 6, 4,
         [&] { VN_txtTrans(&pointer->view, VN_ALL_AXES, /*typed=*/nullptr, /*op=*/'\0'); });
    // The middle button changes v, and both directions of the drag count: 6 across and 4 up make
    // the 10 pixels.
    EXPECT_FLOAT_EQ(10 * 0.02f * 0.2f, texture->vOffset);
    EXPECT_EQ(VN_INPUT_DRAG, VN_glbManip.inputKind);

    // Moving the support changes only round projections.
    VN_shwSup = 1;
    VN_statusInitPath();
    VN_statusOpenFile();
    // The case without a message stands first, so that the message of the other one cannot be
    // found in its pass.
    for (const auto &[method, isTold] : {std::pair(VN_T2D_SPHERICAL, false), {VN_T2D_XY, true}}) {
        texture->method = method;
        VN_txtTrans(&pointer->view, VN_ONLY_X, &typed, '=');
        EXPECT_EQ(isTold, vn_messagesOfRun().find("Flat pictures") != std::string::npos);
    }
    vn_statusCloseFile();
    VN_statusDeleteFile();
    VN_shwSup = 0;
}

// The dialog is opened by pressing two buttons while the key is held, so no command of a module is running.
TEST_F(PointTransform, TypedForATextureCanBeUndone)
{
    using enum dialogs::translation::Item;
    __VN_LclMap *texture = VN_textureAllocate();
    VN_graflistAddData(list, texture, VN_GRAF_TEXTURE2D, VN_ADD_UNSELECTED);
    body->txt = body->gTxt = texture;
    body->nbTxt = 1;
    // The function is given just the group. The view and the kind of thing to transform are set
    // here in global state beforehand.
    const TemporaryValue view(VN_mdlPers, &pointer->view);
    VN_glbManip.target = VN_MANIP_TXT;
    PresentUser user;
    user.dialogs = {{DialogUser::typed(X, "3"), {ABSOLUTE}}};
    vn_typeTransformation(VN_GROUP_TRANSLATE);
    EXPECT_FLOAT_EQ(3, texture->uOffset);
    // Although no command of a module surrounds the call, it must have made a step of its own.
    EXPECT_EQ(1, VN_historyUndoRedo(VN_UNDO));
    EXPECT_FLOAT_EQ(0, texture->uOffset);
}

TEST(Increments, AreTypedInDegrees)
{
    using enum dialogs::increments::Item;
    PresentUser user;
    // The increments are global and not restored by a fixture, so they are kept here both for the
    // comparison after the cancelled dialog and for putting them back at the end.
    const std::vector<float> former(&VN_glbIncrem[0][0], &VN_glbIncrem[0][0] + 12);
    user.dialogs = {{DialogUser::typed(ROTATION, "1"), DialogUser::typed(TRANSLATION_FAST, "5"), {CANCEL}},
                    {DialogUser::typed(ROTATION, "1"), DialogUser::typed(TRANSLATION_FAST, "5"), {OK}}};
    VN_dialogIncrementPref();
    EXPECT_EQ(former, std::vector<float>(&VN_glbIncrem[0][0], &VN_glbIncrem[0][0] + 12)) << "cancelled";
    VN_dialogIncrementPref();
    // The dialog shows degrees while radians are stored: 0.572958 degrees are 0.01 radians. The
    // typed 1 is therefore stored as 0.0174532925. The first index of the table is the speed, the
    // second the kind of transformation.
    EXPECT_EQ("0.572958", user.seen[0][ROTATION]);
    EXPECT_FLOAT_EQ(0.0174532925f, VN_glbIncrem[1][0]) << "rotation at normal speed";
    EXPECT_FLOAT_EQ(5, VN_glbIncrem[2][3]) << "fast translation";
    std::copy(former.begin(), former.end(), &VN_glbIncrem[0][0]);
}

// The surface is made from its curve. Moving it as well would transform it twice.
TEST_F(MouseTransform, ASurfaceThatIsSelectedWithItsCurveFollowsIt)
{
    __VN_Model *curve = newModel("curve"), *solid = newModel("solid");
    VN_modelAddDefinition(curve, VN_MODELTYPE_SPLINE,
                          splineOf(VN_SPLINETYPE_LINEAR, {{1, 0, 0}, {3, 0, 0}, {3, 2, 0}}, true));
    const VN_Vector one = {1, 1, 1}, none = {}, aside = {2, 1, 0};
    VN_modelSetState(curve, &one, &none, &aside);
    for (__VN_Model *model : {curve, solid})
        VN_graflistAddData(list, model, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    models.clear();
    VN_edModelSetExtrusion(solid, curve, /*path=*/nullptr, VN_extrusionDataAllocate());
    // Evaluates the scene first, so the surface is rebuilt from the present curve, and then takes
    // its points into the world. A surface that was moved itself and also rebuilt from a moved
    // curve would show up here with both transformations.
    const auto shape = [&] {
        VN_sceneUpdateItems(/*seconds=*/0);
        std::vector<VN_Vector> points = pointsOf(solid);
        VN_vectorMultiplyMatrix(points.data(), solid->gmat, points.data(), int(points.size()));
        return points;
    };
    const std::vector<VN_Vector> start = shape();
    const auto expectShape = [&](const std::vector<VN_Vector> &wanted) {
        const std::vector<VN_Vector> actual = shape();
        ASSERT_EQ(wanted.size(), actual.size());
        for (size_t i = 0; i < actual.size(); ++i)
            EXPECT_TRUE(near(wanted[i], actual[i])) << i;
    };

    const auto changed = [&](decltype(&VN_doTrans) command, VN_SelectMode mode,
                             std::initializer_list<__VN_Model *> selected) {
        VN_graflistUnselectAll(list);
        // Lets the second selected model join the first instead of replacing it.
        list->multiSelect = 1;
        for (__VN_Model *model : selected)
            VN_selectGrafnode(list, VN_findGlData(list, model, VN_GRAF_ANY), mode);
        drag(gl::LEFTMOUSE, 4, 2,
             [&] { command(&pointer->view, VN_ALL_AXES, /*centre=*/0, /*typed=*/nullptr, /*op=*/'\0'); });
        return shape();
    };

    const std::pair<const char *, decltype(&VN_doTrans)> commands[] = {
        {"moved", VN_doTrans}, {"turned", VN_doRot}, {"scaled", VN_doScal}};
    for (const auto &[how, command] : commands) {
        SCOPED_TRACE(how);
        // Dragging the curve alone gives the shape that is right. The same drag with the surface
        // selected as well must lead to the same points, and undo must bring back the start in
        // both cases.
        const std::vector<VN_Vector> wanted = changed(command, VN_WHOLE_BRANCH, {curve});
        // Makes sure that the command has an effect at all; otherwise the comparison below would
        // prove nothing.
        EXPECT_FALSE(std::ranges::equal(start, wanted, [](auto &a, auto &b) { return bool(near(a, b)); }));
        EXPECT_EQ(1, VN_historyUndoRedo(VN_UNDO));
        changed(command, VN_WHOLE_BRANCH, {solid, curve});
        expectShape(wanted);
        EXPECT_EQ(1, VN_historyUndoRedo(VN_UNDO));
        expectShape(start);
    }

    // Their father is moved without them.
    __VN_Model *group = newModel("group");
    models.clear();
    VN_graflistAddData(list, group, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    for (__VN_Model *model : {curve, solid})
        vn_modelJoinInPlace(VN_findGlData(list, group, VN_GRAF_MODEL),
                            VN_findGlData(list, model, VN_GRAF_MODEL));
    // Only the group is selected, so curve and surface are held back. The surface must neither
    // follow the group nor be displaced by being held back itself while its curve is, too.
    changed(VN_doTrans, VN_ONLY_NODE, {group});
    EXPECT_TRUE(near(group->gtrs, {4, 2, 0}));
    expectShape(start);

    // On keyed models the next evaluation takes the move back, which must leave no traces.
    for (__VN_Model *model : {curve, solid}) {
        fcurve *keys = VN_fcurveAllocate(VN_FCV_MODEL_TRANSLATION_X, nullptr);
        // The key holds the present x, and shape() evaluates at 0 seconds, just where the key is.
        // The 4 units across are thus taken back, while the 2 units upward remain.
        VN_fcurveAddKey(keys, vn_newKey(0, model->trans.x, VN_INTERP_LINEAR));
        VN_edFcvAdd(keys, vn_elementOf(model), chapter(VN_CHAP_MODELS), vn_elementOf(model)->index);
    }
    changed(VN_doTrans, VN_WHOLE_BRANCH, {solid, curve});
    const VN_Vector up = {0, 2, 0}; // this axis has no keys
    std::vector<VN_Vector> raised = start;
    for (VN_Vector &point : raised)
        point += up;
    expectShape(raised);
    for (__VN_Model *model : {curve, solid})
        VN_edRemoveElemAnim(dict, chapter(VN_CHAP_MODELS), vn_elementOf(model), vn_elementOf(model)->index,
                            /*remove=*/1);
}

// The boxes follow the pointer. The view only follows them if the user wants it.
TEST_F(MouseTransform, BoxesOfTheSchematicAreDragged)
{
    pointer->camera.viewType = VN_VIEW_SCHEMATIC;
    const TemporaryValue scrolls(VN_glbSchem.autoScroll, 0);
    VN_selectGrafnode(list, node, VN_WHOLE_BRANCH);
    vn_schematicUpdate();
    const __VN_Elem &box = *vn_elementOf(body), &below = *vn_elementOf(arm);
    const float x = box.schemX, y = box.schemY, apart = below.schemX - x;
    const VN_Vector position = pointer->camera.position;
    gl::play({gl::polls(1), gl::press(gl::LEFTMOUSE), gl::pointer(14, 12)});
    gl::getbutton(gl::LEFTMOUSE);
    VN_doTrans(&pointer->view, VN_ALL_AXES, /*centre=*/0, nullptr, '\0');
    // The pointer goes from (10, 10) to (14, 12), and the box must go with it by the same 4 and 2.
    EXPECT_NEAR(box.schemX - x, 4, 0.01f);
    EXPECT_NEAR(box.schemY - y, 2, 0.01f);
    // The whole branch is selected, so the box of the son keeps its distance.
    EXPECT_FLOAT_EQ(below.schemX - box.schemX, apart);
    EXPECT_TRUE(near(pointer->camera.position, position));
    // Dragging a box changes the drawing of the tree, not the place of the model in the scene.
    EXPECT_TRUE(near(body->trans, {0, 0, 0}));
}

// The curve moves together with the model on it, so the two must not wait for each other.
TEST_F(MouseTransform, AModelSlidesAlongACurveThatHangsOnIt)
{
    VN_modelAddDefinition(body, VN_MODELTYPE_MESH, VN_meshCube({1, 1, 1}, {-1, -1, -1}));
    __VN_Model *curve = newModel("curve");
    VN_modelAddDefinition(curve, VN_MODELTYPE_SPLINE, splineOf(VN_SPLINETYPE_LINEAR, {{0, 0, 0}, {0, 9, 0}}));
    VN_graflistAddData(list, curve, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    models.clear();
    vn_modelJoinInPlace(node, VN_findGlData(list, curve, VN_GRAF_MODEL));
    ASSERT_EQ(1, vn_modelFitToCurve(body, curve, /*branch=*/0));
    // The place of the model relative to the curve is kept in the fit, so this is where the drag
    // has to show.
    const VN_Vector before = body->nodeSplFit->translation;
    VN_selectGrafnode(list, node, VN_WHOLE_BRANCH);
    move(gl::LEFTMOUSE, 4, 2);
    EXPECT_FALSE(near(before, body->nodeSplFit->translation));
    const VN_Vector turn = {1, 0, 0};
    VN_doRot(&pointer->view, VN_ONLY_X, /*centre=*/0, &turn, /*op=*/'\0'); // tells why the model stays
}

TEST_F(MouseTransform, AModelKeepsItsPlaceOnACurveThatMovesWithItsFather)
{
    VN_modelAddDefinition(body, VN_MODELTYPE_MESH, VN_meshCube({1, 1, 1}, {-1, -1, -1}));
    __VN_Model *curve = newModel("curve"), *group = newModel("group");
    VN_modelAddDefinition(curve, VN_MODELTYPE_SPLINE, splineOf(VN_SPLINETYPE_LINEAR, {{0, 0, 0}, {0, 9, 0}}));
    for (__VN_Model *model : {curve, group})
        VN_graflistAddData(list, model, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    models.clear();
    __VN_GrafNode *groupNode = VN_findGlData(list, group, VN_GRAF_MODEL);
    vn_modelJoinInPlace(groupNode, VN_findGlData(list, curve, VN_GRAF_MODEL));
    ASSERT_EQ(1, vn_modelFitToCurve(body, curve, /*branch=*/0));
    const VN_Vector before = body->nodeSplFit->translation;
    list->multiSelect = 1;
    VN_selectGrafnode(list, groupNode, VN_WHOLE_BRANCH);
    // Both are selected: the group takes the curve along, and the curve takes the body along. If
    // the drag were also applied to the body's own place on the curve, the body would move twice.
    VN_selectGrafnode(list, node, VN_WHOLE_BRANCH);
    move(gl::LEFTMOUSE, 0, 2);
    EXPECT_TRUE(near(group->gtrs, {0, 2, 0}));
    EXPECT_TRUE(near(before, body->nodeSplFit->translation));
}

// If each model of the branch stored its own branch for undo, the memory would grow quadratically.
TEST_F(MouseTransform, OfADeepBranchOnlyTheHeadIsKeptForUndo)
{
    // The chain has 3001 models. If each stored its branch, about 4.5 million states would be kept
    // for one drag.
    __VN_Model *chain = VN_modelAllocate("chain"), *last = chain;
    for (int i = 0; i < 3000; ++i) {
        __VN_Model *next = VN_modelAllocate("link");
        VN_modelCreateParentship(last, next);
        last = next;
    }
    VN_selectGrafnode(list, VN_graflistAddData(list, chain, VN_GRAF_MODEL, VN_ADD_UNSELECTED),
                      VN_WHOLE_BRANCH);
    move(gl::LEFTMOUSE, 4, 0);
    // Looks at the step that undo would replay next: the head's state must be its only one, and
    // still be enough to bring the last link back.
    EXPECT_EQ(1u, history::stepToReplay(/*redo=*/false)->states.size());
    EXPECT_EQ(1, VN_historyUndoRedo(VN_UNDO));
    EXPECT_TRUE(near(last->gtrs, {0, 0, 0}));
}

// Users make a pose of several moves before they save its keys.
TEST_F(MouseTransform, APoseWithoutKeysStaysWhileItsPartsMove)
{
    for (__VN_Model *model : {body, arm}) {
        fcurve *curve = VN_fcurveCheckAdd(vn_elementOf(model), VN_FCV_MODEL_TRANSLATION_X);
        // The single key lies 10 frames ahead and has the value 1, which also holds before it.
        // Both models thus start at x = 1, and the present frame has no key that could store a
        // move.
        VN_fcurveAddKey(curve, vn_newKey(VN_frameToSec(VN_frameCurrent + 10), 1, VN_INTERP_LINEAR));
    }
    VN_sceneFrameUpdate(VN_frameCurrent);
    // Each entry gives the model that is dragged by 4 and then x of the body and of the arm.
    // Evaluating the curves again while one model is dragged would put the other back to 1, so the
    // last line must still show the 5 of the arm.
    const std::pair<__VN_Model *, VN_Vector> moves[] = {
        {body, {5, 1, 0}}, {arm, {5, 5, 0}}, {body, {9, 5, 0}}};
    for (const auto &[model, positions] : moves) {
        VN_graflistUnselectAll(list);
        VN_selectGrafnode(list, VN_findGlData(list, model, VN_GRAF_ANY), VN_WHOLE_BRANCH);
        move(gl::LEFTMOUSE, 4, 0);
        EXPECT_FLOAT_EQ(positions.x, body->trans.x) << model->name;
        EXPECT_FLOAT_EQ(positions.y, arm->trans.x) << model->name;
    }
    for (__VN_Model *model : {body, arm})
        VN_edRemoveElemAnim(dict, chapter(VN_CHAP_MODELS), vn_elementOf(model), vn_elementOf(model)->index,
                            /*remove=*/1);
}

// The trajectory takes the model back at once, so its son must not make room for the move.
TEST_F(MouseTransform, AModelOnATrajectoryStaysThereWithItsSons)
{
    vn_explicitPathConnect(body, vn_pathOfPoints(nullptr, {{1, 0, 0}, {2, 0, 0}}), 1);
    VN_sceneFrameUpdate(VN_frameCurrent);
    const VN_Vector position = body->gtrs, ofArm = arm->gtrs;
    VN_selectGrafnode(list, node, VN_ONLY_NODE);
    move(gl::LEFTMOUSE, 4, 0);
    EXPECT_TRUE(near(body->gtrs, position));
    // If the arm had been shifted by -4 to stay behind, it would now be 4 units off, as its father
    // did not move in the end.
    EXPECT_TRUE(near(arm->gtrs, ofArm));
}

TEST_F(MouseTransform, APoseWithoutKeysStaysInPlaceWhileItsFatherMovesAlone)
{
    fcurve *curve = VN_fcurveCheckAdd(vn_elementOf(arm), VN_FCV_MODEL_TRANSLATION_X);
    VN_fcurveAddKey(curve, vn_newKey(VN_frameToSec(VN_frameCurrent + 10), 1, VN_INTERP_LINEAR));
    VN_sceneFrameUpdate(VN_frameCurrent);
    VN_graflistUnselectAll(list);
    VN_selectGrafnode(list, VN_findGlData(list, arm, VN_GRAF_ANY), VN_WHOLE_BRANCH);
    // The key gives the arm x = 1, so this drag makes it 5, a pose that no key holds.
    move(gl::LEFTMOUSE, 4, 0);
    VN_graflistUnselectAll(list);
    VN_selectGrafnode(list, node, VN_ONLY_NODE);
    // Each drag takes the father 3 units to the right, so the arm's own x falls from 5 to 2 and
    // then to -1, and its place in the world stays at 5.
    for (const float left : {2.f, -1.f}) {
        move(gl::LEFTMOUSE, 3, 0);
        EXPECT_FLOAT_EQ(left, arm->trans.x);
        EXPECT_FLOAT_EQ(5, arm->gtrs.x);
    }
    VN_edRemoveElemAnim(dict, chapter(VN_CHAP_MODELS), vn_elementOf(arm), vn_elementOf(arm)->index,
                        /*remove=*/1);
}

// Formulas must add to the value dragged so far at each step of the mouse, and to the value of the key afterwards.
TEST_F(MouseTransform, FormulasAddOnceToWhatIsDragged)
{
    fcurve *curve = VN_fcurveCheckAdd(vn_elementOf(body), VN_FCV_MODEL_TRANSLATION_X);
    VN_fcurveAddKey(curve, vn_newKey(VN_frameToSec(VN_frameCurrent), 0, VN_INTERP_LINEAR));
    addFormula(vn_elementOf(body)->listNode->name + std::string(".etrnx += 3"));
    VN_sceneFrameUpdate(VN_frameCurrent);
    VN_selectGrafnode(list, node, VN_WHOLE_BRANCH);
    // The drag changes a value that has a key at this frame. The question about it is turned off
    // meanwhile, and the former setting is put back below, before the checks.
    const int asks = std::exchange(VN_glbAnim.confirmKeyEdit, 0);
    move(gl::LEFTMOUSE, 4, 0);
    // The dragged 4 plus the 3 of the formula. Adding the formula's result once more at the second
    // step of the drag would give 10.
    EXPECT_FLOAT_EQ(7, body->trans.x);
    VN_sceneFrameUpdate(VN_frameCurrent);
    EXPECT_FLOAT_EQ(7, body->trans.x);

    // Moved alone, it leaves its son behind at each step.
    const VN_Vector position = arm->gtrs;
    VN_graflistUnselectAll(list);
    VN_selectGrafnode(list, node, VN_ONLY_NODE);
    move(gl::LEFTMOUSE, 4, 0);
    VN_sceneFrameUpdate(VN_frameCurrent);
    VN_glbAnim.confirmKeyEdit = asks;
    // The second drag raises the value without the formula from 4 to 8, and 3 are added once. The
    // arm must make up for 4 units and not for the 3 of the formula again.
    EXPECT_FLOAT_EQ(11, body->trans.x);
    EXPECT_TRUE(near(arm->gtrs, position)) << arm->gtrs.x << " instead of " << position.x;
    VN_edRemoveElemExpressions(dict, vn_elementOf(body), chapter(VN_CHAP_MODELS), vn_elementOf(body)->index);
    VN_edRemoveElemAnim(dict, chapter(VN_CHAP_MODELS), vn_elementOf(body), vn_elementOf(body)->index,
                        /*remove=*/1);
}
