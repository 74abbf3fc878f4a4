// Keys are edited in the dope sheet with the mouse.

#include "core/anim/dopesheet.h"
#include "editor/dopesheet.h"

#include <array>
#include <cmath>

#include "core/anim/dopesheet_rows.h"
#include "core/anim/element_anim/element_relations.h"
#include "core/anim/expression.h"
#include "core/anim/fcurve_types.h"
#include "core/anim/updlist.h"
#include "core/deform/cluster.h"
#include "core/deform/shape.h"
#include "core/geometry/mesh.h"
#include "core/geometry/primitive.h"
#include "core/geometry/spline.h"
#include "core/kinematics/constraint.h"
#include "core/matter/render/rencontrol.h"
#include "core/model/graflist/colour.h"
#include "core/model/history.h"
#include "core/model/named_selection.h"
#include "core/model/transform.h"
#include "core/model/unsaved.h"
#include "core/model/view.h"
#include "core/system/event.h"
#include "core/system/process.h"
#include "core/system/temporary_value.h"
#include "draw/graphic_start.h"
#include "draw/planes.h"
#include "draw/view_projection.h"
#include "dialogs/symmetry.h"
#include "editor/dopesheet/draw.h"
#include "editor/dopesheet/keys.h"
#include "editor/kinematics/constraint.h"
#include "editor/render/frame_render.h"
#include "editor/ui/canvas.h"
#include "editor/view/layout.h"
#include "platform/gl/gl_test.h"
#include "tests/anim/item_scene.h"
#include "tests/built.h"
#include "tests/editor/transcript.h"
#include "tests/editor/dialog_user.h"
#include "tests/formula.h"
#include "tests/one_command.h"

namespace
{
// Scene with a dope sheet of 600 x 400 pixels, whose left 100 pixels show the names. A test adds
// models, calls update to list the rows and then works with the mouse: the left button marks a
// zone of frames, the middle one moves its keys and the right one removes the zone. Commands such
// as copy and paste work on the zone that is marked at that time.
class DopeSheet : public ItemScene
{
  protected:
    void SetUp() override
    {
        ItemScene::SetUp();
        unsetenv("DISPLAY");
        gl::resetAll();
        gl::prefposition(0, 599, 0, 399);
        VN_sysid = gl::winopen("dope sheet");
        VN_graphicInit();
        VN_canvasReadColor(built("rsrc/Colours.rsrc").c_str(), /*verbose=*/0);
        VN_standaloneRenderer = 0;
        camera.position = {0, 0, 10};
        camera.nearPlane = 1;
        camera.farPlane = 100;
        camera.viewType = VN_VIEW_DOPESHEET;
        camera.aspectScale = camera.aspect = 1;
        view.camera = &camera;
        names.size = 100;
        names.minTicks = 1;
        view.vertRuler = &names;
        // The frame includes the strip with the names, the viewport begins beside it. A press at x
        // = 30 or 90 therefore hits a name or its switch, not a key.
        view.frame = {0, 599, 0, 399};
        view.viewport = {100, 599, 0, 399};
        // The film has the frames 0 to 60. Tests mark up to 61 to reach its end.
        VN_frameStart = 0;
        VN_frameEnd = 60;
    }
    void TearDown() override
    {
        // The rows may be older than the last change of the test. Everything is drawn for the
        // transcript before the sheet and the history are freed.
        update();
        VN_setGrafport(&view);
        gl::color(VN_windowViewport);
        gl::clear();
        vn_dopeSheetItemKeysDraw(&view);
        VN_unsetGrafport();
        VN_dopeSheetAllItemDraw(&view);
        transcriptScreen();
        VN_dopeSheetFree();
        VN_historyDispose();
        for (const __VN_GrafNode *node : vn_nodes(list))
            if (node->type == VN_GRAF_SELECTION)
                vn_nselectionDispose(vn_selectionOf(node));
        VN_sysid = 0;
        gl::resetAll();
        ItemScene::TearDown();
    }

    // To be called after the selection or the animation has changed and before vn_dopeRows is read
    // or the mouse is used, because drag takes the height of a row from that table.
    void update()
    {
        VN_dopeItemTableUpdate();
        VN_dopeSheetFrame(&view, /*force=*/1);
    }
    // Makes a selected model with keys at these frames. The value of each key is its frame.
    __VN_Model *addMoving(const char *name, const std::vector<int> &at, int type = VN_FCV_MODEL_TRANSLATION_X)
    {
        __VN_Model *model = shown(name);
        std::vector<std::pair<float, float>> keys;
        for (const int frame : at)
            keys.push_back({VN_frameToSec(frame), float(frame)});
        curve = animate(model, type, keys);
        // Only adds to the selection, so several models made one after the other are listed
        // together. The member curve is replaced each time; a test that needs an earlier one must
        // keep it.
        nodeOf(model)->selected = VN_SELECTED_NODE;
        return model;
    }

    // Presses the button in a row and releases it at another frame.
    void drag(int frame, int toFrame, int button = gl::LEFTMOUSE, bool shift = false, size_t row = 0)
    {
        const vn_DopeArea area(&view);
        const int y = area.pixelOfHeight(float(vn_dopeRows.at(row).bottom + vn_dopeRows[row].top) / 2);
        // A third of a frame to the right, so that rounding to pixels can't end up in the frame
        // before.
        press(area.pixelOfFrame(float(frame) + 0.3f), y, area.pixelOfFrame(float(toFrame) + 0.3f), button,
              shift);
    }
    void press(int x, int y, int toX, int button, bool shift = false)
    {
        VN_Event event = {};
        event.type = VN_EVENT_VIEW;
        event.data = &view;
        event.code = button;
        event.x = x;
        event.y = y;
        gl::setvaluator(gl::MOUSEX, short(x), 0, 599);
        gl::setvaluator(gl::MOUSEY, short(y), 0, 399);
        // Script of the input: shift goes down before the button and up after it, and the pointer
        // moves while the button is held. The pauses are counted in polls, so the handler gets to
        // see each state.
        std::vector<gl::Step> steps = {gl::polls(1)};
        if (shift)
            steps.insert(steps.end(), {gl::press(gl::LEFTSHIFTKEY), gl::polls(1)});
        steps.push_back(gl::press(button));
        steps.insert(steps.end(), {gl::polls(20), gl::pointer(toX, y), gl::polls(20), gl::release(button)});
        if (shift)
            steps.push_back(gl::release(gl::LEFTSHIFTKEY));
        gl::play(steps);
        // One poll for each gl::polls(1) of the script, so shift and the button are down when the
        // handler starts.
        if (shift)
            gl::getbutton(gl::LEFTSHIFTKEY);
        gl::getbutton(button);
        // Joins what the handler does into one step of the history.
        const OneCommand command;
        VN_dopeSheetHandle(&event);
    }
    static float x(__VN_Model *model)
    {
        VN_Vector scaling, rotation, translation;
        VN_modelState(model, &scaling, &rotation, &translation);
        return translation.x;
    }
    std::string rows() const
    {
        std::string text;
        for (const vn_DopeRow &row : vn_dopeRows) {
            const vn_DopeItem &item = vn_itemOf(row);
            text += (text.empty() ? "" : ", ") + vn_dopeName(item.chapter, item.elem);
            // A closed row stands for the whole item and has no relation; an open item has a row
            // for each, such as "arm1.ModelRotation".
            if (row.relation >= 0)
                text += "." + vn_dopeName(item.relations[size_t(row.relation)]);
        }
        return text;
    }

    VN_Camera camera = {};
    __VN_Grafport view = {};
    VN_Ruler names = {};     // strip beside the view
    fcurve *curve = nullptr; // of the model made last
};
using Frames = std::vector<int>;
} // namespace

TEST_F(DopeSheet, ListsTheSelectionAndOpensWhatIsClicked)
{
    __VN_Model *arm = addMoving("arm", {1});
    animate(arm, VN_FCV_MODEL_ROTATION_X, {{0, 1}});
    addMoving("leg", {1});
    update();
    EXPECT_EQ(rows(), "leg1, arm1");

    const vn_DopeArea area(&view);
    // Just below the upper edge of the row, where its name stands. The click opens the item, and
    // the handler renews the rows itself, without a call of update.
    const int y = area.pixelOfHeight(float(vn_dopeRows[1].top) - 1);
    press(30, y, 30, gl::LEFTMOUSE);
    EXPECT_EQ(rows(), "leg1, arm1.ModelRotation, arm1.ModelTranslation");

    selectOnly(nodeOf(arm));
    update();
    EXPECT_EQ(rows(), "arm1.ModelRotation, arm1.ModelTranslation") << "it stays open";
    selectOnly(nullptr);
    update();
    // With nothing selected there is one row, which stands for all that is in the scene.
    EXPECT_EQ(vn_dopeRows.size(), 1u) << "the scene";
}

// A branch has a row for each parameter that is animated in it. Their order doesn't tell what was animated first, or
// which part has them.
TEST_F(DopeSheet, ListsParametersInTheirOrder)
{
    __VN_Model *hand = shown("hand"), *thumb = shown("thumb", hand), *target = shown("target");
    // Animated in another order than the rows are expected in, and spread over hand and thumb.
    animate(hand, VN_FCV_NODE_MATTE, {{0, 1}});
    VN_itemSetConstraint(hand, VN_GRAF_MODEL, target, VN_GRAF_MODEL, VN_REL_DIRECTION_CONSTRAINT);
    animate(hand, VN_FCV_MODEL_TRANSLATION_Y, {{0, 1}});
    animate(thumb, VN_FCV_MODEL_ROTATION_Z, {{0, 1}});
    animate(thumb, VN_FCV_MODEL_SCALING_X, {{0, 1}});
    // Opened directly, without the click on its name.
    vn_elementOf(hand)->dopeState = VN_DOPE_ITEM_OPEN;
    selectOnly(nodeOf(hand));
    update();
    EXPECT_EQ(rows(), "hand1.ModelTranslation, hand1.NodeMatte, hand1.DirectionConstraint");
    // The node alone shows only what the hand has. As a head it stands for its branch, so scaling
    // and rotation of the thumb join the rows.
    nodeOf(hand)->selected = VN_SELECTED_HEAD;
    update();
    EXPECT_EQ(rows(), "hand1.ModelScaling, hand1.ModelRotation, hand1.ModelTranslation, hand1.NodeMatte, "
                      "hand1.DirectionConstraint");
}

TEST_F(DopeSheet, NamesASpotAndItsInterestTogether)
{
    light *lamp = VN_newLight(VN_LIGHT_SPOT);
    // The lamp has two nodes in the list. Whichever is selected, there must be one row with the
    // name of the lamp.
    for (const VN_GrafType type : {VN_GRAF_SPOT, VN_GRAF_SPOT_INTEREST}) {
        selectOnly(nodeOf(lamp, type));
        update();
        EXPECT_EQ(rows(), lamp->name);
    }
    selectOnly(nodeOf(VN_procData->camera, VN_GRAF_CAMERA));
    update();
    EXPECT_EQ(rows(), "Camera1");
}

TEST_F(DopeSheet, KnowsWhoseNumberStandsAboveAKey)
{
    addMoving("ball", {10, 40});
    // The number that is shown above the key at frame 40. The function returns it, or -1 if no
    // number is there: the key at 10 has none, and 20 pixels lower the pointer isn't above the
    // keys any more.
    curve->keys[1].spare = 3;
    update();
    const vn_DopeArea area(&view);
    const int above = area.pixelOfHeight(float(vn_dopeRows.at(0).top) + 0.1f) + 4;
    EXPECT_EQ(3, vn_dopeStructureKeyAt(area, area.pixelOfFrame(40) + 2, above));
    EXPECT_EQ(-1, vn_dopeStructureKeyAt(area, area.pixelOfFrame(10) + 2, above));
    EXPECT_EQ(-1, vn_dopeStructureKeyAt(area, area.pixelOfFrame(40) + 2, above - 20));
}

TEST_F(DopeSheet, DragsKeysInOneStepOfTheHistory)
{
    const Frames keys = {5, 10, 15, 20, 30};
    addMoving("ball", keys);
    update();
    // The end doesn't belong to the zone: of these keys it holds 10 and 15, but not 20.
    drag(10, 20); // the zone
    ASSERT_EQ((std::array{VN_dopeSh.zoneShown, VN_dopeSh.startFrame, VN_dopeSh.endFrame}),
              (std::array{1, 10, 20}));

    // Pushing moves the keys on that side along: 5 to the right turns 10, 15, 20, 30 into 15, 20,
    // 25, 35. Dropped, 15 lands on 20 and replaces it, while 30 stays. Pulling the end from 20 to
    // 30 doubles the length, so 15 goes to 10 + 2 * 5 = 20 and later keys move by 10. Pulling the
    // start to 0 takes 15 to 10 and the key before it from 5 to -5.
    static const struct {
        const char *name;
        int from, to;
        bool drop;
        Frames expected;
    } cases[] = {{"pushed to the right", 15, 20, false, {5, 15, 20, 25, 35}},
                 {"pushed to the left", 15, 10, false, {0, 5, 10, 20, 30}},
                 {"dropped on another", 15, 20, true, {5, 15, 20, 30}},
                 {"the end pulled out", 20, 30, false, {5, 10, 20, 30, 40}},
                 {"the end pulled over others", 20, 30, true, {5, 10, 20, 30}},
                 {"the start pulled out", 10, 0, false, {-5, 0, 10, 20, 30}}};
    for (const auto &each : cases) {
        drag(each.from, each.to, gl::MIDDLEMOUSE, each.drop);
        EXPECT_EQ(frames(curve), each.expected) << each.name;
        // One undo must be enough to bring everything back, for the next case starts from the same
        // keys and zone.
        EXPECT_EQ(VN_historyUndoRedo(VN_UNDO), 1);
        EXPECT_EQ(frames(curve), keys) << each.name;
        EXPECT_EQ((std::array{VN_dopeSh.startFrame, VN_dopeSh.endFrame}), (std::array{10, 20}))
            << "the zone came back with its keys";
    }

    // The move has put the zone at 15 to 25. Marking another zone is no step of the history, so
    // undo takes back the move of the keys, but must leave the new zone alone.
    drag(15, 20, gl::MIDDLEMOUSE);
    drag(32, 37);
    EXPECT_EQ(VN_historyUndoRedo(VN_UNDO), 1);
    EXPECT_EQ((std::array{VN_dopeSh.startFrame, VN_dopeSh.endFrame}), (std::array{32, 37}))
        << "the user has chosen other frames since";
}

TEST_F(DopeSheet, MovesTheKeysOfANamedSelectionTogether)
{
    addMoving("ball", {5, 10});
    // Kept because the next addMoving replaces the member.
    const fcurve *balls = curve;
    addMoving("box", {7, 12});
    VN_graflistSetMultiSelection(list, 1);
    __VN_GrafNode *both = vn_nselectionCreate(strdup("both"), VN_NSEL_SELECTION);
    vn_nselectionSetContent(both, {true, false, false}, /*isNew=*/1);
    selectOnly(both);
    update();
    ASSERT_EQ(rows(), "both");
    // The zone holds 10 of the ball and 7 of the box. Moved by 2 frames they become 12 and 9, and
    // the later key of the box goes from 12 to 14.
    drag(6, 11); // the zone
    drag(8, 10, gl::MIDDLEMOUSE);
    EXPECT_EQ(frames(balls), (Frames{5, 12}));
    EXPECT_EQ(frames(curve), (Frames{9, 14})) << "later ones moved up";
}

TEST_F(DopeSheet, CopiesKeysToOtherObjects)
{
    addMoving("ball", {5, 10, 15, 20, 30});
    const fcurve *balls = curve;
    update();
    drag(10, 20);
    // Removes 10 and 15 and closes the gap of 10 frames, so 20 and 30 become 10 and 20.
    VN_dopeItemOper(VN_DOPE_CUT);
    EXPECT_EQ(frames(balls), (Frames{5, 10, 20})) << "later ones moved up";

    __VN_Model *box = addMoving("box", {0, 40});
    selectOnly(nodeOf(box));
    update();
    EXPECT_FALSE(VN_dopeSh.zoneShown) << "its row has gone";
    drag(30, 30); // no frames: the keys are inserted there
    // The zone that was cut is 10 frames long. Inserted at 30, its keys come to 30 and 35, the key
    // at 40 moves to 50, and the zone now ends at 40.
    VN_dopeItemOper(VN_DOPE_PASTE);
    EXPECT_EQ(frames(curve), (Frames{0, 30, 35, 50}));
    EXPECT_EQ(VN_dopeSh.endFrame, 40);

    // An object without such a curve gets one. After undo it must be at its old place.
    __VN_Model *still = shown("still");
    const VN_Vector one = {1, 1, 1}, none = {}, position = {7, 0, 0};
    VN_modelSetState(still, &one, &none, &position);
    selectOnly(nodeOf(still));
    update();
    // Twice as long as what was cut, so the keys come to 10 and 20, with their values 10 and 15.
    drag(10, 30);
    inOneCommand([] { VN_dopeItemOper(VN_DOPE_PASTE); });
    VN_sceneFrameUpdate(10);
    EXPECT_NEAR(x(still), 10, 1e-3);
    VN_historyUndoRedo(VN_UNDO);
    VN_modelSetState(still, &one, &none, &position);
    // A curve that undo had left behind would give another value than 7 here.
    VN_sceneFrameUpdate(20);
    EXPECT_NEAR(x(still), 7, 1e-3);
}

// Parts without keys must not get those of the object that they hang on.
TEST_F(DopeSheet, CopiesOfABranchGoToTheSamePlaceInIt)
{
    __VN_Model *hips = addMoving("hips", {0, 10}), *other = addMoving("other", {0, 10});
    for (__VN_Model *father : {hips, other})
        shown("arm", father);
    // Selects one model in the given way, marks a single frame and runs the operation there. The
    // former zone is hidden first, so that the drag marks a new one.
    const auto oper = [&](__VN_Model *model, VN_SelectState selection, int frame, VN_DopeOper operation) {
        selectOnly(nullptr);
        nodeOf(model)->selected = selection;
        update();
        vn_dopeHideZone();
        drag(frame, frame + 1);
        VN_dopeItemOper(operation);
    };
    const auto curveOf = [](__VN_Model *model) {
        return VN_edFindFcv(vn_elementOf(model), VN_RELGR_TRANSFO, VN_ATTR_MODEL_TRANSLATION);
    };
    // Grows with each paste, so the key that was pasted last is at the end of its curve.
    int frame = 20;
    // Copied once with its branch and once alone, and pasted to the hips themselves and to another
    // model. In each case the arm below must stay without a curve, since no arm had a key to copy.
    for (const VN_SelectState selection : {VN_SELECTED_HEAD, VN_SELECTED_NODE})
        for (__VN_Model *target : {hips, other}) {
            oper(hips, selection, 10, VN_DOPE_COPY);
            oper(target, VN_SELECTED_HEAD, ++frame, VN_DOPE_PASTE);
            EXPECT_EQ(frames(curveOf(target)).back(), frame);
            EXPECT_FALSE(curveOf(target->son));
        }

    // The hips now have a second part with a key at 10. The other model has an arm but no hand, so
    // the pose can't be matched by names and nothing may be pasted.
    VN_modelCreateParent(nodeOf(hips), nodeOf(addMoving("hand", {10})), VN_KEEP_SELECTION);
    const Frames before = frames(curveOf(other));
    oper(hips, VN_SELECTED_HEAD, 10, VN_DOPE_COPY);
    oper(other, VN_SELECTED_HEAD, ++frame, VN_DOPE_PASTE);
    EXPECT_EQ(frames(curveOf(other)), before) << "a pose of several objects doesn't fit other names";
}

TEST_F(DopeSheet, ARowOfABranchTakesTheKeysThatOnlyItsPartsHave)
{
    __VN_Model *hips = shown("hips");
    // The arm becomes a part of the hips, which have no keys of their own. The row exists only
    // because of the arm, and what is pasted there must go to the arm's curve.
    VN_modelCreateParent(nodeOf(hips), nodeOf(addMoving("arm", {10})), VN_KEEP_SELECTION);
    selectOnly(nullptr);
    nodeOf(hips)->selected = VN_SELECTED_HEAD;
    vn_elementOf(hips)->dopeState = VN_DOPE_ITEM_OPEN;
    update();
    ASSERT_EQ(rows(), "hips1.ModelTranslation");
    drag(10, 11);
    VN_dopeItemOper(VN_DOPE_COPY);
    vn_dopeHideZone();
    drag(30, 31);
    VN_dopeItemOper(VN_DOPE_PASTE);
    EXPECT_EQ(frames(curve), (Frames{10, 30}));
}

TEST_F(DopeSheet, KeysBetweenFramesBelongToTheFrameThatShowsThem)
{
    addMoving("ball", {0, 13, 20});
    // The keys go to 0, 19.5 and 30. The second one is shown at frame 20, so a zone from 20 to 21
    // must include it although it lies before the zone in time.
    vn_fcurveScale(curve, 1.5f);
    const Frames keys = {0, 20, 30};
    ASSERT_EQ(frames(curve), keys) << "the second one is at 19.5";
    update();
    drag(20, 21);
    VN_dopeItemOper(VN_DOPE_COPY);
    inOneCommand([] { VN_dopeItemOper(VN_DOPE_CLEAR); });
    EXPECT_EQ(frames(curve), (Frames{0, 30}));
    VN_historyUndoRedo(VN_UNDO);
    // The key moves by 5 frames to 24.5, which is shown at 25.
    drag(20, 25, gl::MIDDLEMOUSE, /*shift=*/true);
    EXPECT_EQ(frames(curve), (Frames{0, 25, 30}));
    VN_historyUndoRedo(VN_UNDO);
    vn_dopeHideZone();
    drag(40, 41);
    VN_dopeItemOper(VN_DOPE_PASTE);
    EXPECT_EQ(frames(curve), (Frames{0, 20, 30, 40}));
}

TEST_F(DopeSheet, CopiesKeepTheirShapeInALongerZone)
{
    addMoving("ball", {10, 14});
    for (VN_Fcvkey *key : {&curve->keys[0], &curve->keys[1]}) {
        // Slopes set by hand depend on the length of time. If they were copied as they are, the
        // curve would have another shape in a zone of another length.
        key->interp = VN_INTERP_SPLINE;
        key->slopeFlags = VN_SLOPE_SET_BY_USER;
        key->leftSlope = key->rightSlope = 600;
    }
    const float before = VN_fcurveFrameValue(curve, 11);
    update();
    drag(10, 20);
    VN_dopeItemOper(VN_DOPE_COPY);
    // Removes the zone, so that the next drag marks a new one.
    drag(10, 10, gl::RIGHTMOUSE);
    drag(30, 50);
    VN_dopeItemOper(VN_DOPE_PASTE);
    // From 10 to 20 frames everything is doubled: the key 4 frames after the start comes 8 after
    // it, at 38. Frame 32 then corresponds to 11, one frame after the first key.
    EXPECT_EQ(frames(curve), (Frames{10, 14, 30, 38}));
    EXPECT_NEAR(VN_fcurveFrameValue(curve, 32), before, 1e-3);
}

TEST_F(DopeSheet, CopiesKeepTheirTimingAtAnotherFrameRate)
{
    addMoving("ball", {10, 14});
    update();
    drag(10, 20);
    VN_dopeItemOper(VN_DOPE_COPY);
    drag(10, 10, gl::RIGHTMOUSE);
    // Keys are kept in seconds, so those at 10 and 14 are now at 20 and 28. The zone of 20 frames
    // lasts as long as the former one of 10, and the copies must keep their distance in seconds,
    // which is 8 frames now.
    const TemporaryValue faster(VN_frameRate, 2 * VN_frameRate);
    drag(30, 50); // as long as the former zone
    VN_dopeItemOper(VN_DOPE_PASTE);
    EXPECT_EQ(frames(curve), (Frames{20, 28, 30, 38}));
}

TEST_F(DopeSheet, CopiesStayInsideOfAShorterZone)
{
    addMoving("ball", {10, 19, 33});
    update();
    drag(10, 20);
    VN_dopeItemOper(VN_DOPE_COPY);
    drag(10, 10, gl::RIGHTMOUSE);
    // 10 frames are squeezed into 3. The key at 19 would come to 30 + 9 * 0.3 = 32.7, which is
    // shown at 33, already beyond the zone. It has to go to 32, or it would get in the way of the
    // key at 33.
    drag(30, 33);
    VN_dopeItemOper(VN_DOPE_PASTE);
    EXPECT_EQ(frames(curve), (Frames{10, 19, 30, 32, 33}));
    EXPECT_NEAR(VN_fcurveFrameValue(curve, 33), 33, 1e-3);
}

TEST_F(DopeSheet, MovesAndCopiesTheKeysOfModelsOnPaths)
{
    const auto follower = [&](const char *name, const Frames &at) {
        __VN_Model *path = VN_pathNew(VN_SPLINETYPE_LINEAR), *model = addMoving(name, at, VN_FCV_MODEL_PATH);
        for (int i = 0; i < 3; ++i) {
            const VN_Vector point = {10.0f * float(i), 0, 0};
            // Three points at x = 0, 10 and 20, with i as their index.
            VN_splineAddPoint(static_cast<VN_Spline *>(path->definition), i, &point);
        }
        vn_itemSetPath(model, VN_GRAF_MODEL, path);
        selectOnly(nodeOf(model));
        update();
        return model;
    };
    follower("ball", {0, 10, 20});
    // Holds the key at 10, which is then moved by 3 frames. The zone goes along and now starts at
    // 8, so the key is 5 frames after its start, and the copy comes to 35 in the zone from 30.
    drag(5, 15);
    drag(10, 13, gl::MIDDLEMOUSE, /*shift=*/true);
    EXPECT_EQ(frames(curve), (Frames{0, 13, 20}));
    // Binds the key to the second point of the ball's path. On the path of the cart this point has
    // no meaning, so the copy must be a free key.
    vn_fkeySetType(curve->keys[1], VN_KEY_PATH);
    curve->keys[1].pathPoint = 1;
    VN_dopeItemOper(VN_DOPE_COPY);

    follower("cart", {0});
    drag(30, 40);
    VN_dopeItemOper(VN_DOPE_PASTE);
    EXPECT_EQ(frames(curve), (Frames{0, 35}));
    EXPECT_EQ(vn_fkeyType(curve->keys[1]), VN_KEY_FREE) << "its point is on the other path";

    __VN_Model *still = shown("still");
    selectOnly(nodeOf(still));
    update();
    drag(30, 40);
    VN_dopeItemOper(VN_DOPE_PASTE);
    EXPECT_EQ(curveOf(still, VN_GRAF_MODEL), nullptr) << "it has no path";
}

TEST_F(DopeSheet, MovesOnlyWhatTheZoneStandsFor)
{
    __VN_Model *ball = addMoving("ball", {0, 10}), *box = addMoving("box", {0, 10});
    update();
    VN_frameCurrent = 0;
    drag(0, 10, gl::LEFTMOUSE, /*shift=*/false, /*row=*/1); // the ball's row
    // While a zone is shown, only what it stands for is evaluated. The box isn't moved and keeps
    // its pose of frame 0.
    VN_sceneFrameUpdate(VN_frameCurrent = 10);
    EXPECT_NEAR(x(ball), 10, 1e-3);
    EXPECT_NEAR(x(box), 0, 1e-3);

    {
        // As long as this object lives, the zone doesn't limit the evaluation and the box moves as
        // well.
        const vn_IgnoreDopeZone rendering;
        VN_sceneFrameUpdate(5);
        EXPECT_NEAR(x(box), 5, 1e-3);
    }

    selectOnly(nodeOf(ball)); // another row now
    update();
    EXPECT_TRUE(VN_dopeIsElemActive(chapter(VN_CHAP_MODELS), vn_elementOf(ball)->index));
    // The click removes the zone, and the box must be brought to the current frame, which is 10.
    drag(5, 5, gl::RIGHTMOUSE);
    EXPECT_NEAR(x(box), 10, 1e-3) << "it has caught up";
}

// What was moved at this frame without a key must stay there: first the ball, which is in the zone, then the box.
TEST_F(DopeSheet, PreviewsShowTheWholeSceneAtItsFrame)
{
    __VN_Model *ball = addMoving("ball", {0, 10}), *box = addMoving("box", {0, 10});
    update();
    VN_sceneFrameUpdate(VN_frameCurrent = 0);
    drag(0, 10, gl::LEFTMOUSE, /*shift=*/false, /*row=*/1); // the ball's row
    VN_sceneFrameUpdate(VN_frameCurrent = 5);
    // A pose without a key. Evaluating the curve of the ball again would bring it back to 5.
    inOneCommand([=] { ball->trans.x = 7; });
    // A small picture keeps the rendering short; only its effect on the scene matters here.
    VN_defaultControl.prv.xres = VN_defaultControl.prv.yres = 16;
    // The box was still at the pose of frame 0. It is brought to frame 5 for the picture, but the
    // ball, which had been evaluated at this frame already, must not be touched.
    vn_frameRender(/*allVisible=*/1);
    EXPECT_NEAR(x(box), 5, 1e-3);
    EXPECT_NEAR(x(ball), 7, 1e-3);

    inOneCommand([=] { box->trans.x = 8; });
    vn_frameRender(/*allVisible=*/1);
    EXPECT_NEAR(x(box), 8, 1e-3);
    VN_sceneFrameUpdate(VN_frameCurrent = 10);
    EXPECT_NEAR(x(box), 8, 1e-3) << "the zone still holds it back";

    // Enlarging the second view hides the first one. With the dope sheet covered, the zone no
    // longer holds the box back.
    __VN_Grafport views[] = {view, view};
    const VN_Canvas former = VN_template;
    VN_template.views = views;
    VN_template.nbViews = 2;
    VN_windowZoomWin(&views[1]);
    // The array of views is a local variable, so the template must not refer to it after the test.
    VN_template = former;
    EXPECT_NEAR(x(box), 10, 1e-3) << "the dope sheet is covered";
}

TEST_F(DopeSheet, PosesWithoutKeysStayWhenTheWholeSceneIsNeeded)
{
    __VN_Model *ball = addMoving("ball", {0, 10}), *box = addMoving("box", {0, 10});
    update();
    VN_defaultControl.prv.xres = VN_defaultControl.prv.yres = 16;
    // Both a preview and removing the zone need the whole scene. They may bring the box up to
    // date, but must leave the values that were set at this frame.
    for (const bool isPreview : {false, true}) {
        VN_sceneFrameUpdate(VN_frameCurrent = 0);
        drag(0, 10, gl::LEFTMOUSE, /*shift=*/false, /*row=*/1); // the ball's row
        VN_sceneFrameUpdate(VN_frameCurrent = 5);
        inOneCommand([=] {
            ball->trans.x = 7;
            box->trans.x = 8;
        });
        isPreview ? vn_frameRender(/*allVisible=*/1)
                  : drag(5, 5, gl::RIGHTMOUSE, /*shift=*/false, /*row=*/1); // removes the zone
        // The preview uses the scene without the zone but leaves it shown. After the second pass
        // it is therefore still there.
        EXPECT_EQ(isPreview, VN_dopeSh.zoneShown);
        EXPECT_NEAR(x(ball), 7, 1e-3) << isPreview;
        EXPECT_NEAR(x(box), 8, 1e-3) << isPreview;
    }

    // Only the number of the frame changes, the scene isn't updated. Hiding the zone must then
    // evaluate at frame 10, where the poses of frame 5 don't count any more.
    VN_frameCurrent = 10; // as when recorded frames are played
    vn_dopeHideZone();
    EXPECT_NEAR(x(ball), 10, 1e-3);
    EXPECT_NEAR(x(box), 10, 1e-3);
}

TEST_F(DopeSheet, PreviewsMoveWhatUndoHasAnimatedAgain)
{
    addMoving("ball", {0, 10});
    __VN_Model *box = addMoving("box", {0, 10});
    update();
    VN_sceneFrameUpdate(VN_frameCurrent = 0);
    drag(0, 10, gl::LEFTMOUSE, /*shift=*/false, /*row=*/1); // the ball's row
    VN_sceneFrameUpdate(VN_frameCurrent = 5);
    // Reads the curve of the box at another time than the current frame. What the curve remembers
    // of this must not be taken for the pose of the model.
    VN_fcurveValue(curve, VN_frameToSec(9), VN_READ_ANY_TIME); // as when the curve is drawn

    const int models = chapter(VN_CHAP_MODELS);
    // Undo gives the box its curve back while the zone of the ball is shown. The preview has to
    // notice that the box is animated again and evaluate it at frame 5.
    inOneCommand([&] { vn_edFcvRemoveAll(box, models); });
    VN_historyUndoRedo(VN_UNDO);
    VN_defaultControl.prv.xres = VN_defaultControl.prv.yres = 16;
    vn_frameRender(/*allVisible=*/1);
    EXPECT_NEAR(x(box), 5, 1e-3);
}

TEST_F(DopeSheet, TakesLinkedKeysOfTheHierarchyAlong)
{
    __VN_Model *arm = addMoving("arm", {10, 20});
    const fcurve *arms = curve;
    __VN_Model *hand = shown("hand", arm);
    fcurve *hands =
        animate(hand, VN_FCV_MODEL_TRANSLATION_X, {{VN_frameToSec(10), 1}, {VN_frameToSec(12), 2}});
    selectOnly(nodeOf(hand));
    update();
    // Links the key of the hand at 10. The one at 12 lies outside the zone.
    drag(9, 11);
    VN_dopeItemOper(VN_DOPE_LINK);

    selectOnly(nodeOf(arm));
    update();
    drag(8, 15);
    // The key of the arm at 10 moves by 4 frames to 14. The linked key of the hand goes along,
    // although only the arm is selected, and passes the one at 12, which stays.
    drag(12, 16, gl::MIDDLEMOUSE, /*shift=*/true);
    EXPECT_EQ(frames(arms), (Frames{14, 20}));
    EXPECT_EQ(frames(hands), (Frames{12, 14})) << "the other one isn't linked";
    VN_historyUndoRedo(VN_UNDO);
    EXPECT_EQ(frames(hands), (Frames{10, 12}));

    vn_dopeHideZone();
    drag(8, 15);
    // Deleting follows the link as well: 10 disappears from both curves.
    inOneCommand([] { VN_dopeItemOper(VN_DOPE_CLEAR); });
    EXPECT_EQ(frames(arms), (Frames{20}));
    EXPECT_EQ(frames(hands), (Frames{12}));
}

TEST_F(DopeSheet, SwitchesCurvesOffForAWhileOrForGood)
{
    __VN_Model *ball = addMoving("ball", {0, 40});
    update();
    drag(10, 20);
    VN_dopeItemOper(VN_DOPE_DEACTIVATE);
    // Moves the scene to a frame and tells where the ball is, which is the number of the frame as
    // long as its curve is active.
    const auto at = [&](int frame) {
        VN_frameCurrent = frame;
        VN_sceneFrameUpdate(frame);
        return x(ball);
    };
    EXPECT_NEAR(at(5), 5, 1e-3);
    // Off from 10 to 20, the ball keeps the place that it had at the start of the zone. The
    // tolerance is wider, as the last value may be from just before it.
    EXPECT_NEAR(at(15), 10, 0.1) << "it waits";
    EXPECT_NEAR(at(30), 30, 1e-3);
    // The zone is still marked, so this works on the same frames.
    VN_dopeItemOper(VN_DOPE_ACTIVATE);
    EXPECT_NEAR(at(15), 15, 1e-3);

    update();
    const vn_DopeArea area(&view);
    const int y = area.pixelOfHeight(float(vn_dopeRows[0].top) - 1);
    // The ball must be at a known place before its curve is switched off for good, since it stays
    // there.
    at(30);
    press(90, y, 90, gl::LEFTMOUSE); // its switch
    EXPECT_NEAR(at(5), 30, 1e-3) << "nothing moves it";
    press(90, y, 90, gl::LEFTMOUSE);
    EXPECT_NEAR(at(5), 5, 1e-3);
}

// The mark stands above the row of the mirrored model, at the end of each half cycle.
TEST_F(DopeSheet, OpensTheSettingsOfAHalfCycleAtItsMark)
{
    __VN_Model *left = addMoving("left", {0, 20}), *right = addMoving("right", {0, 20});
    {
        // Keeps the defaults, which are changed only for this pair, and puts them back at the end
        // of the block.
        const TemporaryValue settings(vn_symmetryDefaults);
        vn_symmetryDefaults.hcLen = 12;
        vn_symmetryDefaults.fStrt = 5;
        vn_symmetryDefaults.fDurn = 3;
        vn_symmetrySetPair(left, right);
    }
    selectOnly(nodeOf(left));
    update();
    const std::vector<vn_DopeMark> marks = vn_dopeHalfCycles(vn_dopeRows.at(0));
    // Stops the test if there is no second mark, because marks[1] is read below.
    ASSERT_LT(1u, marks.size());
    const vn_DopeArea area(&view);
    const int x = area.pixelOfFrame(marks[1].frame),
              y = area.pixelOfHeight(float(vn_dopeRows[0].top) + marks[1].height / 2);
    // The simulated user closes the dialog with Cancel. If no dialog opened, this answer would be
    // left over, and the check at the end would fail.
    PresentUser user;
    user.dialogs = {{{dialogs::symmetry::CANCEL}}};
    VN_Event click = {VN_EVENT_VIEW, 0, gl::LEFTMOUSE, x, y, &view, 0, 0};
    VN_dopeSheetHandle(&click);
    EXPECT_TRUE(user.dialogs.empty());
}

TEST_F(DopeSheet, SwitchesTheShapesOfAModelOff)
{
    __VN_Model *glove = VN_modelGetNode(VN_meshCube({1, 1, 1}, {-1, -1, -1}), VN_MODELTYPE_MESH, "glove");
    VN_graflistAddData(list, glove, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    for (const int frame : {1, 10}) {
        // The shape is recorded at the current frame, so the frame is changed just for this call.
        const TemporaryValue current(VN_frameCurrent, frame);
        VN_shapeAddKey(glove, 0, 0);
    }
    selectOnly(nodeOf(glove));
    update();
    // The same call switches in both directions: the first one turns the shapes off, the second
    // one on again.
    for (const vn_DopeState state : {vn_DopeState::OFF, vn_DopeState::ON}) {
        vn_dopeSwitch(vn_dopeRows.at(0));
        EXPECT_EQ(state, vn_dopeState(vn_dopeRows.at(0)));
    }
}

TEST_F(DopeSheet, WhatIsOffUpToAnEndOfTheFilmStaysOffWhenItGetsLonger)
{
    __VN_Model *hat = shown("hat"), *hand = addMoving("hand", {0, 100});
    // Before its first key the hand would go on to the left, to values below 0. This matters at
    // the end of the test.
    curve->preExtrap = VN_EXTRAP_LINEAR;
    VN_itemSetConstraint(hat, VN_GRAF_MODEL, hand, VN_GRAF_MODEL, VN_REL_POSITION_CONSTRAINT);
    // Changes a zone and tells for five frames if the hat is constrained: '+' is on, '-' is off.
    // The frames -1000 and 1000 lie far outside of the film.
    const auto switched = [&](int from, int to, VN_DopeOper operation) {
        update();
        vn_dopeHideZone();
        drag(from, to);
        VN_dopeItemOper(operation);
        std::string states;
        for (const int frame : {-1000, 10, 30, 50, 1000})
            states += VN_edIsItemConstrained(dict, hat, chapter(VN_CHAP_MODELS), VN_REL_POSITION_CONSTRAINT,
                                             /*atTime=*/1, VN_frameToSec(frame))
                          ? '+'
                          : '-';
        return states;
    };
    selectOnly(nodeOf(hat));
    // The steps add up. A zone that reaches the end of the film also covers what comes after it,
    // so 1000 is off, and one from the first frame covers what comes before, so -1000 is off.
    // Switching 5 to 20 off again changes nothing. With 20 to 40 on, only frame 30 comes back, as
    // this zone touches no end.
    EXPECT_EQ("+++--", switched(40, 61, VN_DOPE_DEACTIVATE));
    EXPECT_EQ("--+--", switched(0, 20, VN_DOPE_DEACTIVATE));
    EXPECT_EQ("-----", switched(0, 61, VN_DOPE_DEACTIVATE));
    EXPECT_EQ("-----", switched(5, 20, VN_DOPE_DEACTIVATE));
    EXPECT_EQ("--+--", switched(20, 40, VN_DOPE_ACTIVATE));
    EXPECT_EQ("+++++", switched(0, 61, VN_DOPE_ACTIVATE));

    selectOnly(nodeOf(hand));
    switched(0, 20, VN_DOPE_DEACTIVATE);
    VN_sceneFrameUpdate(10);
    // The curve is now off for any time before 20. The place to wait at must be that of frame 0,
    // not one that was extrapolated from earlier.
    EXPECT_NEAR(x(hand), 0, 1e-3) << "it waits at the first frame";
}

TEST_F(DopeSheet, ConstraintsThatAreSwitchedOffLetGoOfClusters)
{
    __VN_Model *glove = VN_modelGetNode(VN_meshCube({1, 1, 1}, {-1, -1, -1}), VN_MODELTYPE_MESH, "glove"),
               *hand = shown("hand");
    VN_graflistAddData(list, glove, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    kluster *finger = VN_klusterAddToList(glove, strdup("finger"), /*makesElement=*/1);
    // The cluster is made of the tagged vertices, here a single corner of the cube, so the place
    // of this corner shows whether the constraint holds.
    static_cast<VN_Mesh *>(glove->definition)->vertices[7].flags |= VN_VERTEX_TAGGED;
    ASSERT_EQ(1, vn_klusterSetFromTagged(glove, finger));
    VN_klusterActivate(glove, finger, /*tag=*/0, /*saveHistory=*/0);
    VN_itemSetConstraint(glove, VN_GRAF_MODEL, hand, VN_GRAF_MODEL, VN_REL_CLUSTER_CENTRE);
    selectOnly(nodeOf(glove));
    update();
    // The constraint pulls the corner to x = 0. Each pass checks and then switches: off, the
    // corner must return to its own place at a distance of 1; on again, it is pulled back.
    for (const float away : {0.0f, 1.0f, 0.0f}) {
        VN_sceneFrameUpdate(1);
        EXPECT_FLOAT_EQ(std::fabs(static_cast<VN_Mesh *>(glove->definition)->vertices[7].position.x), away);
        vn_dopeSwitch(vn_dopeRows.at(0));
    }
}

// Models outside the zone aren't evaluated, so what a formula has added to their values must stay: nothing would add it
// again. The same holds while only the selection is evaluated.
TEST_F(DopeSheet, WhatFormulasHaveAddedStaysBesideTheZone)
{
    __VN_Model *leg = addMoving("leg", {0, 40}), *arm = addMoving("arm", {0, 40});
    // Adds 100 to what the curve gives, so the leg is at 110 at frame 10.
    addFormula(leg->name + std::string(".etrnx += 100"));
    const auto expect = [&](int frame, float ofArm, float ofLeg) {
        VN_frameCurrent = frame;
        VN_sceneFrameUpdate(frame);
        EXPECT_NEAR(x(arm), ofArm, 1e-3f) << frame;
        EXPECT_NEAR(x(leg), ofLeg, 1e-3f) << frame;
    };
    selectOnly(nodeOf(arm));
    update();
    expect(10, 10, 110);
    // The zone is only for the arm. The leg must stay at 110: 10 would mean that the addition was
    // lost, 210 that it was made twice.
    drag(5, 30);
    expect(20, 20, 110);
    expect(25, 25, 110);
    vn_dopeHideZone();
    expect(10, 10, 110);
    // Without a zone, but limited to the selection, the leg must be left alone in the same way.
    VN_updateSelection = 1;
    expect(20, 20, 110);
    VN_updateSelection = 0;
    // With no limit the leg is evaluated again: 20 from the curve and 100 from the formula.
    expect(20, 20, 120);
    VN_edRemoveElemExpressions(dict, vn_elementOf(leg), chapter(VN_CHAP_MODELS), vn_elementOf(leg)->index);
}

// The undone command ran at another frame. Models outside the zone aren't moved at the current one, so undo itself must
// bring them there.
TEST_F(DopeSheet, WhatIsUndoneComesToThePresentFrameBesideTheZone)
{
    __VN_Model *leg = addMoving("leg", {0, 40});
    selectOnly(nodeOf(addMoving("arm", {0, 40})));
    const auto at = [](int frame) {
        VN_frameCurrent = frame;
        VN_sceneRefresh();
    };
    at(1);
    // From here on there is nothing to save, so the last check of the loop can tell if undo leads
    // back to the saved state.
    vn_noteAllSaved();
    at(5);
    inOneCommand([&] {
        // Must come before the change, as it stores the transformation that undo brings back.
        VN_modelSaveHistoryTransform(nodeOf(leg), VN_SONS_FOLLOW, VN_POINTS_FOLLOW, VN_TRSFTARGET_MODEL);
        leg->trans.y = 3;
        VN_sceneRefresh();
    });
    update();
    drag(10, 20);
    ASSERT_TRUE(VN_dopeSh.zoneShown);
    // The leg isn't in the zone and stays where frame 5 had put it.
    at(30);
    ASSERT_NE(x(leg), 30) << "it isn't in the zone";
    // Undo, redo and undo again. The command ran at frame 5, yet each time the leg must come to x
    // = 30 for the present frame. That movement must not count as a change: there is unsaved work
    // only after the redo.
    for (const int redo : {0, 1, 0}) {
        EXPECT_TRUE(VN_historyUndoRedo(redo));
        EXPECT_NEAR(x(leg), 30, 1e-3f);
        EXPECT_EQ(vn_hasUnsavedWork(), redo != 0);
    }
}
