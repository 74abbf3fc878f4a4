/*
 * Edits curves in the ways a user can, with the mouse, by commands and in dialogs, and compares
 * the keys that result as short strings. The fixture gives each test one selected spline curve,
 * which drives the height of a model. A test presses and drags at given frames and values, or
 * queues the answers for the dialogs before it calls the command that opens them. It then often
 * undoes the edit, to see that one command made one step and that the former keys return.
 * Selection, current frame, frame range and settings are global, so tests that change them for a
 * while put them back.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "core/anim/edited_curves.h"
#include "core/database/playctrl.h"
#include "core/database/settings.h"
#include "core/model/model_types.h"
#include "core/model/named_selection.h"
#include "core/system/temporary_value.h"
#include "dialogs/animation_preferences.h"
#include "dialogs/expression.h"
#include "dialogs/f_curve_information.h"
#include "dialogs/f_curve_key.h"
#include "dialogs/f_curve_manager.h"
#include "dialogs/f_curve_section.h"
#include "dialogs/insert_options.h"
#include "dialogs/point_list.h"
#include "dialogs/track_filter.h"
#include "editor/anim/dialogs.h"
#include "editor/anim/expression.h"
#include "editor/anim/playback.h"
#include "editor/fcurve_editor.h"
#include "editor/fcurve_editor/key_marks.h"
#include "editor/info_dialog.h"
#include "editor/model/transform.h"
#include "editor/system/settings_dialogs.h"
#include "editor/view/pick.h"
#include "tests/editor/anim/curve_view.h"
#include "tests/editor/dialog_user.h"

namespace
{
// Returns keys as "10:1 20:2": frames and values, rounded to the precision of a pixel.
std::string shown(const fcurve *fcv)
{
    // Frames are rounded to quarters and values to 0.05, which is two and four pixels in a view of
    // 8 pixels a frame and 80 a unit. A curve without keys gives an empty string.
    std::string text;
    char key[60];
    for (int i = 0; i < fcv->nbKeys; ++i) {
        snprintf(key, sizeof key, "%s%g:%g", i ? " " : "",
                 std::round(4 * VN_secAsFrame(fcv->keys[i].time)) / 4,
                 std::round(20 * fcv->keys[i].value) / 20);
        text += key;
    }
    return text;
}

// Both ends are included, so 5 to 45 gives 41 values, and a frame's value stands at index frame -
// from.
std::vector<float> valuesOf(fcurve *fcv, int from, int to)
{
    std::vector<float> values;
    for (int frame = from; frame <= to; ++frame)
        values.push_back(VN_fcurveFrameValue(fcv, frame));
    return values;
}

// A difference in size ends this helper before an index can run past the shorter list; the calling
// test goes on.
void expectNear(const std::vector<float> &a, const std::vector<float> &b, const char *what)
{
    ASSERT_EQ(a.size(), b.size());
    for (size_t i = 0; i < a.size(); ++i)
        EXPECT_NEAR(a[i], b[i], 2e-3) << what << ", frame " << i;
}

// Starts each test with the keys 10:1, 20:3 and 40:2, joined by splines and already selected. The
// expected strings below all derive from these numbers.
struct CurveEdit : CurveView {
    void SetUp() override
    {
        CurveView::SetUp();
        for (const auto &[frame, value] : {std::pair(10, 1.0f), {20, 3.0f}, {40, 2.0f}})
            key(frame, value, VN_INTERP_SPLINE);
        VN_fcvScnglAdd(curve, "box", /*select=*/1);
    }
    // Adds a curve of linear keys to the same model and selects it beside the first. Multiple
    // selection has to be on before the node is selected, or the first curve would lose its
    // selection and commands for all selected curves would miss it.
    fcurve *second(std::initializer_list<std::pair<int, float>> keys)
    {
        fcurve *fcv = animate(model, VN_FCV_MODEL_ROTATION_X);
        for (const auto &[frame, value] : keys)
            VN_fcurveAddKeyAfter(fcv, vn_newFrameKey(frame, value, VN_INTERP_LINEAR));
        VN_graflistSetMultiSelection(VN_scngl, 1);
        VN_fcvScnglAdd(fcv, "box", /*select=*/0);
        VN_selectGrafnode(VN_scngl, VN_findGlData(VN_scngl, fcv, VN_GRAF_FCURVE), VN_ONLY_NODE);
        return fcv;
    }
};
} // namespace

TEST_F(CurveEdit, KeysAreMovedAddedAndDeletedWithTheMouse)
{
    // The drag along one axis takes its direction from the button: the middle one changes the time
    // alone and the right one the value alone, as two of the cases show.
    const auto constrained = [](VN_Event *event) {
        VN_cdragVector(event, VN_KEY_AT_POINTER, VN_DRAG_ALONG_AXIS);
    };
    // Each case acts on the key at 20:3 or on the empty spot at 30:1. An empty result means that
    // the keys stay as they are and that no undo step is made. A key dragged past another changes
    // its index too, since keys are kept in order of time: 20 dragged to 45 comes after 40.
    const struct {
        const char *what;
        void (*command)(VN_Event *);
        int button, type;
        float frame, value, toFrame, toValue;
        const char *result;
    } cases[] = {
        {"move", VN_fcurveMoveKey, gl::LEFTMOUSE, 0, 20, 3, 25, 4, "10:1 25:4 40:2"},
        {"past its neighbour", VN_fcurveMoveKey, gl::LEFTMOUSE, 0, 20, 3, 45, 4, "10:1 40:2 45:4"},
        {"in time alone", constrained, gl::MIDDLEMOUSE, 0, 20, 3, 25, 4, "10:1 25:3 40:2"},
        {"in value alone", constrained, gl::RIGHTMOUSE, 0, 20, 3, 25, 4, "10:1 20:4 40:2"},
        {"a path key", VN_fcurveMoveKey, gl::LEFTMOUSE, VN_KEY_PATH, 20, 3, 25, 4, "10:1 25:3 40:2"},
        {"a locked one", VN_fcurveMoveKey, gl::LEFTMOUSE, VN_KEY_LOCKED, 20, 3, 25, 4, ""},
        {"add", VN_fcurveMoveKey, gl::MIDDLEMOUSE, 0, 30, 1, 32, 1.5f, "10:1 20:3 32:1.5 40:2"},
        {"add where it was clicked", VN_fcurveMoveKey, gl::MIDDLEMOUSE, 0, 30, 1, 30, 1,
         "10:1 20:3 30:1 40:2"},
        {"delete", VN_fcurveMoveKey, gl::RIGHTMOUSE, 0, 20, 3, 20, 3, "10:1 40:2"},
        {"delete a locked one", VN_fcurveMoveKey, gl::RIGHTMOUSE, VN_KEY_LOCKED, 20, 3, 20, 3, ""},
        {"beside all keys", VN_fcurveMoveKey, gl::RIGHTMOUSE, 0, 30, 1, 30, 1, ""},
    };
    const std::string before = shown(curve);
    // Frame 24 lies between the second and third keys, so moving, adding or deleting keys there
    // changes the height of the model, which must follow without a further refresh.
    const TemporaryValue frame(VN_frameCurrent, 24);
    VN_sceneRefresh();
    for (const auto &each : cases) {
        // The type is set outside a command, so undo can't be relied on to take it back; it is
        // reset by hand below.
        vn_fkeySetType(curve->keys[1], each.type);
        press(each.command, each.frame, each.value, each.toFrame, each.toValue, each.button);
        EXPECT_FLOAT_EQ(model->trans.y, VN_fcurveFrameValue(curve, 24)) << each.what;
        EXPECT_EQ(shown(curve), *each.result ? each.result : before) << each.what;
        EXPECT_EQ(VN_historyUndoRedo(VN_UNDO), *each.result != 0) << each.what << ": one step, or none";
        EXPECT_EQ(shown(curve), before) << each.what;
        vn_fkeySetType(curve->keys[1], VN_KEY_FREE);
        // Empties the history, so that a case which makes no step can't undo something of an
        // earlier case and seem to have made one.
        VN_historyDispose();
    }
}

TEST_F(CurveEdit, TheModelFollowsKeysMovedByATypedNumber)
{
    VN_selectGrafnode(VN_scngl, VN_findGlData(VN_scngl, curve, VN_GRAF_FCURVE), VN_ONLY_NODE);
    curve->keys[0].tag = 1;
    const VN_Vector typed = {0, 1, 0};
    // The typed vector adds 1 to the values. The model has the value of the first key, which goes
    // from 1 to 2 with all keys and on to 3 as the tagged one.
    VN_doTrans(&view, VN_ONLY_Y, /*centre=*/0, &typed, '\0');
    EXPECT_FLOAT_EQ(model->trans.y, 2) << "all keys";
    VN_tagTrans(&view, VN_ONLY_Y, &typed, '\0');
    EXPECT_FLOAT_EQ(model->trans.y, 3) << "tagged keys";
}

TEST_F(CurveEdit, OneUndoPutsBackTheTaggedKeysOfAllCurves)
{
    fcurve *other = second({{10, 1}, {20, 2}});
    curve->keys[1].tag = other->keys[1].tag = 1;
    // Both curves lose their key at 20 within one command, so the single undo below has to bring
    // back the two together.
    inOneCommand(vn_fcvDeleteTaggedKeys);
    EXPECT_EQ(shown(curve), "10:1 40:2");
    EXPECT_EQ(shown(other), "10:1");
    VN_historyUndoRedo(VN_UNDO);
    EXPECT_EQ(shown(curve), "10:1 20:3 40:2");
    EXPECT_EQ(shown(other), "10:1 20:2");
}

// The node of a curve has its centre at the view's origin, which must not get in the way of keys.
TEST_F(CurveEdit, AKeyNearTheOriginIsHit)
{
    // First brings the key from 10:1 to 1:0.1, close to the origin. The second press lands 6
    // pixels left of it and 4 below, which is near enough to pick it, and the key then goes to
    // where the pointer is released.
    press(VN_fcurveMoveKey, 10, 1, 1, 0.1f);
    press(VN_fcurveMoveKey, 0.25f, 0.05f, 5, 1);
    EXPECT_EQ(shown(curve), "5:1 20:3 40:2");
}

TEST_F(CurveEdit, AKeyAddedOntoTheCurveLeavesItsShape)
{
    const std::vector<float> before = valuesOf(curve, 5, 45);
    // Shift is queued and its press read before the command starts, so that the key counts as held
    // when the middle button adds a key.
    gl::qdevice(gl::LEFTSHIFTKEY);
    VN_setGrafport(&view);
    VN_unsetGrafport();
    VN_Event event = {};
    event.data = &view;
    event.code = gl::MIDDLEMOUSE;
    // Only x is set, for frame 27. The y of 0 is far from the curve, so the new key must get its
    // value from the curve and not from the pointer.
    event.x = 27 * 8;
    gl::play({gl::press(gl::LEFTSHIFTKEY), gl::polls(1000)});
    gl::qread(nullptr);
    inOneCommand([&] { VN_fcurveMoveKey(&event); });
    ASSERT_EQ(curve->nbKeys, 4);
    EXPECT_EQ(VN_fkeyFrame(&curve->keys[2]), 27);
    // The slopes of the new key have to fit as well: with the right value but other slopes, the
    // curve would bend differently between 20 and 40.
    expectNear(valuesOf(curve, 5, 45), before, "with the key");
}

TEST_F(CurveEdit, SlopesFollowTheirHandles)
{
    // Projects the points of the selected curve and returns one in pixels. There are three entries
    // for a key, with the incoming handle at 1 and the outgoing one at 2, so handle(1, 2) reads
    // entry 5.
    const auto handle = [this](int key, int part) {
        VN_setGrafport(&view);
        VN_unsetGrafport();
        VN_grafnodeInitProjection(&view, VN_scngl->lastSelected, /*unused=*/0, /*selectedOnly=*/0,
                                  /*checkFitting=*/1);
        return view.pickProjection->entries[3 * key + part];
    };
    const VN_PickPoint out = handle(1, 2);
    // The pixels are turned back into frames and values, as press takes these. Dragging to 25:4
    // leads from the key at 20:3 up by 1 in 5 frames. Slopes are per second, hence the frame rate
    // divided by 5: at 30 frames a second, 6.
    press(VN_fcurveMoveKey, float(out.x) / 8, float(out.y) / 80, 25, 4);
    EXPECT_NEAR(curve->keys[1].rightSlope, VN_frameRate / 5, 0.1);
    EXPECT_EQ(curve->keys[1].leftSlope, curve->keys[1].rightSlope);

    // The middle button separates the two slopes of the key. The incoming handle can then be drawn
    // level with the key, to 15:3, which gives slope 0 and leaves the outgoing slope alone.
    press([](VN_Event *event) { VN_fcurveSlopeManagement(event, /*pick=*/-1); }, 20, 3, 20, 3,
          gl::MIDDLEMOUSE);
    const VN_PickPoint in = handle(1, 1);
    press(VN_fcurveMoveKey, float(in.x) / 8, float(in.y) / 80, 15, 3);
    EXPECT_NEAR(curve->keys[1].leftSlope, 0, 0.1);
    EXPECT_NEAR(curve->keys[1].rightSlope, VN_frameRate / 5, 0.1) << "they have parted";

    // Straight segments have no handles.
    press([](VN_Event *event) { VN_fcurveInterpPoint(event, /*pick=*/-1); }, 20, 3, 20, 3, gl::MIDDLEMOUSE);
    EXPECT_EQ(curve->keys[1].interp, VN_INTERP_LINEAR);
    // The interpolation of a key applies to the segment after it. The segment before it belongs to
    // the first key, which is still a spline, so the incoming handle stays.
    EXPECT_FALSE(vn_hasSlopeHandle(curve, 1, /*out=*/true));
    EXPECT_TRUE(vn_hasSlopeHandle(curve, 1, /*out=*/false));
}

TEST_F(CurveEdit, WholeCurvesAreMovedAndScaled)
{
    fcurve *other = second({{0, 0}, {30, 1}});
    const std::string before = shown(curve) + " | " + shown(other);
    // The key that is grasped decides what happens. With the left button, the first key moves all
    // selected curves and a middle one its own curve. The others scale about the opposite end:
    // taking the last key from 40 to 25 halves the length from 10, so 20 becomes 15, and the other
    // curve shrinks from 0-30 to 0-15. In value, going from 2 to 3 doubles the distance from the
    // first key's 1, so 3 becomes 5. A middle key scaled in time stops at its neighbour, here at
    // 40.
    const struct {
        const char *what;
        int button;
        float frame, value, toFrame, toValue;
        const char *result;
    } cases[] = {
        {"first key: all move", gl::LEFTMOUSE, 10, 1, 15, 2, "15:2 25:4 45:3 | 5:1 35:2"},
        {"a middle one: its own", gl::LEFTMOUSE, 20, 3, 25, 4, "15:2 25:4 45:3 | 0:0 30:1"},
        {"last key in time", gl::MIDDLEMOUSE, 40, 2, 25, 2, "10:1 15:3 25:2 | 0:0 15:1"},
        {"first key in time", gl::MIDDLEMOUSE, 10, 1, 25, 1, "25:1 30:3 40:2 | 15:0 30:1"},
        {"a middle one stays between", gl::MIDDLEMOUSE, 20, 3, 48, 3, "10:1 40:3 40:2 | 0:0 30:1"},
        {"last key in value", gl::RIGHTMOUSE, 40, 2, 40, 3, "10:1 20:5 40:3 | 0:0 30:2"},
    };
    for (const auto &each : cases) {
        press(VN_fcurveTransScl, each.frame, each.value, each.toFrame, each.toValue, each.button);
        EXPECT_EQ(shown(curve) + " | " + shown(other), each.result) << each.what;
        EXPECT_EQ(VN_historyUndoRedo(VN_UNDO), 1);
        EXPECT_EQ(shown(curve) + " | " + shown(other), before) << each.what;
        EXPECT_EQ(VN_historyUndoRedo(VN_UNDO), 0) << "one step for all curves";
    }

    // Moves only tagged keys, and never locked ones.
    press(VN_fcurveTransSclTag, 10, 1, 15, 2);
    EXPECT_EQ(shown(curve) + " | " + shown(other), before) << "the key isn't tagged";
    // Tags the first two keys and locks the second. The drag is by 15 frames and 1 in value, so
    // the first key goes from 10:1 to 25:2 and passes the locked one, which stays at 20:3.
    for (const int i : {0, 1, 2})
        curve->keys[i].tag = i != 2;
    vn_fkeySetType(curve->keys[1], VN_KEY_LOCKED);
    press(VN_fcurveTransSclTag, 10, 1, 25, 2);
    EXPECT_EQ(shown(curve) + " | " + shown(other), "20:3 25:2 40:2 | 0:0 30:1");
}

TEST_F(CurveEdit, SectionsAreCopiedCutAndPasted)
{
    // Sampled from frame 0, so that an index into it is the frame itself.
    const std::vector<float> before = valuesOf(curve, 0, 50);
    // Sections are given to the editor in seconds; the test thinks in frames.
    const auto edit = [this](float from, float to, int operation) {
        vn_fcvEditSegsByFrames(curve, from / VN_frameRate, to / VN_frameRate, operation);
    };
    constexpr int COPY = VN_SECTION_COPY, PASTE = VN_SECTION_PASTE, CUT = VN_SECTION_CUT;

    // The limits may be given in either order. The buffer starts at time 0: frames 15, 20 and 30
    // become 0, 5 and 15, where the outer two are keys made at the limits.
    edit(30, 15, COPY);
    EXPECT_EQ(shown(VN_getRawFcurvePointer()).substr(0, 2), "0:");
    EXPECT_EQ(VN_getRawFcurvePointer()->nbKeys, 3) << "one at each end";
    expectNear(valuesOf(VN_getRawFcurvePointer(), 0, 15), {before.begin() + 15, before.begin() + 31},
               "copied");
    EXPECT_EQ(shown(curve), "10:1 20:3 40:2") << "the curve stays";

    // Pasting puts in the 15 frames of the buffer at frame 12 and moves what follows by as much,
    // so the last key goes from 40 to 55. Cutting the same 15 frames out again must bring back the
    // three original keys.
    edit(12, 12, PASTE);
    expectNear(valuesOf(curve, 12, 27), {before.begin() + 15, before.begin() + 31}, "pasted");
    EXPECT_EQ(shown(curve).substr(shown(curve).rfind(' ')), " 55:2") << "what follows made room";
    edit(12, 27, CUT);
    EXPECT_EQ(shown(curve), "10:1 20:3 40:2");

    curve->keys[curve->nbKeys - 1].keyType = VN_KEY_LOCKED;
    const std::string locked = shown(curve);
    // Either operation would have to shift the last key in time, which a locked key doesn't allow,
    // so the whole edit is refused and not just the move of that key.
    for (const int operation : {PASTE, CUT})
        edit(11, 20, operation);
    EXPECT_EQ(shown(curve), locked) << "a locked key behind the section stays where it is";
    curve->keys[curve->nbKeys - 1].keyType = VN_KEY_FREE;
    // Cutting out everything leaves a single key of value 0 at frame 1, so the curve never ends up
    // without keys.
    edit(0, 50, CUT);
    EXPECT_EQ(shown(curve), "1:0") << "a curve has a value";
}

TEST_F(CurveEdit, UndoKeepsSnapshotsAndKnowsTaggedKeys)
{
    VN_fcvFreeze(curve);
    // An empty command makes no step of its own: the two steps counted below are the deletion and
    // the tagging.
    inOneCommand([] {});
    VN_snapshotSelectedFcvs(); // as when the curve is shown
    curve->keys[1].tag = 1;
    inOneCommand(vn_fcvDeleteTaggedKeys);
    // Tagging is recorded too, although it changes no shape. The first undo takes back these tags
    // and leaves the key deleted; the second one returns the key.
    inOneCommand([] { vn_fcurveSetAllKeyTags(/*tag=*/1, /*toggle=*/0); }, UNSAVED_CHANGE);
    EXPECT_EQ(vn_historySteps(), 2);
    VN_historyUndoRedo(VN_UNDO);
    EXPECT_EQ(shown(curve), "10:1 40:2");
    EXPECT_EQ(curve->keys[0].tag, 0);

    VN_historyUndoRedo(VN_UNDO);
    EXPECT_EQ(shown(curve), "10:1 20:3 40:2");
    // The tag was set before the deletion and comes back with the key, so the same deletion could
    // be repeated at once.
    EXPECT_EQ(curve->keys[1].tag, 1);
    ASSERT_TRUE(curve->aux);
    EXPECT_EQ(shown(curve->aux), "10:1 20:3 40:2");

    // The snapshot taken after this change holds 20:4. Undoing the later deletion must leave this
    // newer snapshot, not bring back the one with 20:3.
    inOneCommand([&] { curve->keys[1].value = 4; });
    VN_snapshotSelectedFcvs(); // takes the place of the first
    inOneCommand(vn_fcvDeleteTaggedKeys);
    VN_historyUndoRedo(VN_UNDO);
    EXPECT_EQ(shown(curve->aux), "10:1 20:4 40:2");
}

TEST_F(CurveEdit, CyclesBecomeKeysOfTheSameShape)
{
    // The ends now differ, 1 at frame 10 and 1.5 at frame 40, so the curve jumps where one cycle
    // of 30 frames meets the next. The frozen keys have to reproduce these jumps.
    curve->keys[2].value = 1.5f;
    VN_fcurveDefaultSlope(curve);
    curve->preExtrap = curve->postExtrap = VN_EXTRAP_CYCLE;
    // Frames 15 to 30 lie within the keys, where no cycle is shown, so there is nothing to freeze
    // and the result is 0.
    EXPECT_EQ(vn_freezeSelectedFcurveCycle(VN_scngl->first, 15 / VN_frameRate, 30 / VN_frameRate), 0);
    const auto freeze = [this](float from, float to) {
        return inOneCommand([=] {
            return vn_freezeSelectedFcurveCycle(VN_scngl->first, from / VN_frameRate, to / VN_frameRate);
        });
    };
    std::vector<float> before;
    // The three pairs have a cycle before the keys, after them, and on both sides. A linear end
    // within the range must keep its shape as well, and the curve is constant after the last key
    // once it is frozen.
    for (const auto &[back, on] : {std::pair(VN_EXTRAP_CYCLE, VN_EXTRAP_LINEAR),
                                   {VN_EXTRAP_LINEAR, VN_EXTRAP_CYCLE},
                                   {VN_EXTRAP_CYCLE, VN_EXTRAP_CYCLE}}) {
        curve->preExtrap = back;
        curve->postExtrap = on;
        before = valuesOf(curve, 1, 100);
        EXPECT_EQ(freeze(1, 100), 1);
        EXPECT_EQ(curve->postExtrap, VN_EXTRAP_CONSTANT);
        expectNear(valuesOf(curve, 1, 100), before, "frozen");
        EXPECT_EQ(VN_historyUndoRedo(VN_UNDO), 1);
        EXPECT_EQ(curve->postExtrap, on);
    }
    // The result is 1 here too, although no key is made, so the count of keys is what shows the
    // refusal.
    EXPECT_EQ(vn_freezeSelectedFcurveCycle(VN_scngl->first, 0, 1e9f), 1);
    EXPECT_EQ(curve->nbKeys, 3) << "a range without end is refused";

    // The range may end at a key at which the curve bends.
    curve->keys[1].interp = VN_INTERP_CONSTANT;
    // The middle key at 20 returns every 30 frames, so the ends 50, 80 and so on up to 380 each
    // fall on a copy of it, just where the curve leaves the spline and holds its value.
    for (int end = 50; end < 400; end += 30) {
        before = valuesOf(curve, 1, end);
        freeze(1, float(end));
        expectNear(valuesOf(curve, 1, end), before, "up to a key");
        EXPECT_EQ(VN_historyUndoRedo(VN_UNDO), 1);
    }

    // This curve has a key at each frame and a cycle of 3 frames. Freezing 8 to 17 has to continue
    // that density with one key a frame, without doubles where two cycles meet.
    fcurve *plotted = second({{10, 1}, {11, 3}, {12, 4}, {13, 2}});
    plotted->preExtrap = plotted->postExtrap = VN_EXTRAP_CYCLE;
    freeze(8, 17);
    EXPECT_EQ(frames(plotted), (std::vector{8, 9, 10, 11, 12, 13, 14, 15, 16, 17})) << "one key for each";
}

TEST_F(CurveEdit, AnglesKeepWithinATurnOrGoOn)
{
    // Going on, each angle takes the turn nearest to the angle before it: -170 becomes 190 after
    // 170, and 540 becomes 180 after 175. Limiting brings them into the range from -180 up to but
    // not including 180, so 190 becomes -170 and 180 becomes -180.
    fcurve *angle = second({{0, 170}, {10, -170}, {20, 175}, {30, 540}});
    vn_fcvSetContinuousAngles();
    EXPECT_EQ(shown(angle), "0:170 10:190 20:175 30:180");
    vn_fcvSetLimitedAngles();
    EXPECT_EQ(shown(angle), "0:170 10:-170 20:175 30:-180");
    EXPECT_EQ(shown(curve), "10:1 20:3 40:2") << "it is no angle";
}

TEST_F(CurveEdit, TaggedKeysGoThroughTheBuffer)
{
    // The middle button cuts the tagged keys into the buffer and the right one pastes them at the
    // pointer. The first key of the buffer lands on frame 15 and the others keep their distance,
    // so 10 and 20 become 15 and 25. Each of the two is a step of its own.
    curve->keys[0].tag = curve->keys[1].tag = 1;
    press(VN_fcurveCopyCutPasteTag, 0, 0, 0, 0, gl::MIDDLEMOUSE);
    EXPECT_EQ(shown(curve), "40:2");
    press(VN_fcurveCopyCutPasteTag, 15, 0, 15, 0, gl::RIGHTMOUSE);
    EXPECT_EQ(shown(curve), "15:1 25:3 40:2");
    EXPECT_EQ(VN_historyUndoRedo(VN_UNDO) + VN_historyUndoRedo(VN_UNDO), 2);
    EXPECT_EQ(shown(curve), "10:1 20:3 40:2");
}

TEST_F(CurveEdit, AClickOnANameSelectsItsCurve)
{
    fcurve *other = second({{0, 0}, {30, 1}});
    VN_graflistSetMultiSelection(VN_scngl, 0);
    VN_graflistUnselectAll(VN_scngl);
    view.active = 1;
    // The names stand at the right edge in rows of 20 pixels, counted from the top, while y grows
    // upwards. Row 0 is clicked at y 389 and row 1 at 369.
    const auto click = [this](int row) {
        const int x = 399 - 60, y = 399 - 20 * row - 10;
        ASSERT_TRUE(vn_inWFcvList(&view, x, y));
        vn_fcvTxtLstHandler(&view, x, y);
    };
    const auto isSelected = [](fcurve *fcv) {
        return VN_findGlData(VN_scngl, fcv, VN_GRAF_FCURVE)->selected != VN_SELECTED_NOT;
    };
    click(1);
    EXPECT_TRUE(isSelected(other) && !isSelected(curve)) << "the latest one stands below";
    click(0);
    EXPECT_TRUE(!isSelected(other) && isSelected(curve));
    // A click on a name that is already selected takes the selection away.
    click(0);
    EXPECT_FALSE(isSelected(curve));
    EXPECT_FALSE(vn_inWFcvList(&view, 399 - 60, 399 - 60)) << "below the last name";

    // A named selection stands above the curves.
    VN_graflistSetMultiSelection(VN_scngl, 1);
    for (fcurve *fcv : {curve, other})
        VN_selectGrafnode(VN_scngl, VN_findGlData(VN_scngl, fcv, VN_GRAF_FCURVE), VN_ONLY_NODE);
    __VN_GrafNode *both = vn_nselectionCreate(strdup("both"), VN_NSEL_SELECTION);
    vn_nselectionSetContent(both, {false, false, true}, /*isNew=*/1);
    // The named selection has taken row 0, so the same click now switches both curves: off first,
    // as they were selected above, when selects is true
    for (const bool selects : {true, false}) {
        click(0);
        EXPECT_EQ(isSelected(curve), selects);
        EXPECT_EQ(isSelected(other), selects);
    }
    VN_graflistDeleteNode(list, both, /*deleteBranch=*/0);
    EXPECT_FALSE(vn_inWFcvList(&view, 200, 390));
}

// ---- By numbers

TEST_F(CurveEdit, OneKeyIsEditedInItsDialog)
{
    using enum dialogs::f_curve_key::Item;
    PresentUser user;
    // Frame 15 lies between the first two keys, so the position of the model depends on the keys
    // being edited.
    const TemporaryValue frame(VN_frameCurrent, 15);
    user.inViews = [this] { return "the box is at " + std::to_string(model->trans.y); };
    // Key numbers count from 1. The dialog opens at key 2, goes on to 3 and round to 1. That key
    // moves from 10 to 30, past the one at 20, and so becomes number 2; the value typed next must
    // still reach it, which gives 30:4.
    user.dialogs = {{{NEXT},
                     {NEXT}, // from the last key on to the first
                     DialogUser::typedThen(FRAME, "30", APPLY),
                     DialogUser::typedThen(VALUE, "4", OK)}};
    EXPECT_EQ(inOneCommand([this] { return vn_fcurveSetKeyDialog(curve, 2); }), 1);
    EXPECT_EQ(shown(curve), "20:3 30:4 40:2");
    EXPECT_EQ(user.seen.at(0)[NUMBER], "    2");
    EXPECT_EQ(user.seen.at(2)[NUMBER], "    1");
    EXPECT_EQ(user.seen.at(3)[NUMBER], "    2") << "the key has gone past another one";
    for (int i = 0; i < curve->nbKeys; ++i)
        EXPECT_EQ(curve->keys[i].keyType, VN_KEY_FREE) << "nothing is highlighted any more";
    // The changes applied on the way and the final one make a single step, so a second undo finds
    // nothing.
    EXPECT_EQ(VN_historyUndoRedo(VN_UNDO), 1);
    EXPECT_EQ(shown(curve), "10:1 20:3 40:2");
    EXPECT_EQ(curve->keys[0].keyType, VN_KEY_FREE);
    EXPECT_EQ(VN_historyUndoRedo(VN_UNDO), 0);

    vn_fkeySetType(curve->keys[2], VN_KEY_LOCKED);
    // The OK is turned down because frame 40 is taken by the locked key, and the dialog waits for
    // another answer. Cancelling then gives -1.
    user.dialogs = {{DialogUser::typedThen(FRAME, "40", OK), {CANCEL}}};
    EXPECT_EQ(vn_fcurveSetKeyDialog(curve, 1), -1);
    EXPECT_EQ(shown(curve), "10:1 20:3 40:2") << "a locked key stands there";
}

TEST_F(CurveEdit, AClickedKeyIsEditedOrGetsLevelSlopes)
{
    using enum dialogs::f_curve_key::Item;
    PresentUser user;
    user.dialogs = {{DialogUser::typedThen(VALUE, "4", OK)}};
    VN_setGrafport(&view);
    VN_unsetGrafport();
    VN_Event click = {.type = VN_EVENT_VIEW,
                      .value = 0,
                      .code = gl::LEFTMOUSE,
                      .x = 20 * 8,
                      .y = 3 * 80,
                      .data = &view,
                      .subCode = 0,
                      .device = 0};
    inOneCommand([&] { VN_editFcurvePoint(&click); });
    EXPECT_EQ(shown(curve), "10:1 20:4 40:2");
    // Makes sure that the slope isn't level yet, or the check after the middle click would prove
    // nothing.
    ASSERT_NE(curve->keys[1].leftSlope, 0);
    click.code = gl::MIDDLEMOUSE;
    // The dialog has raised the key from 3 to 4, so the second click has to aim at its new place.
    click.y = 4 * 80;
    inOneCommand([&] { VN_editFcurvePoint(&click); });
    EXPECT_EQ(curve->keys[1].leftSlope, 0);
    EXPECT_EQ(curve->keys[1].slopeFlags, VN_SLOPE_SET_BY_USER);
}

TEST_F(CurveEdit, AllKeysAreEditedInAList)
{
    using enum dialogs::f_curve_information::Item;
    PresentUser user;
    curve->keys[0].tag = curve->keys[1].tag = 1;
    // Typing a value and levelling the slopes both take effect while the dialog is open;
    // cancelling has to take them back without leaving a step in the history.
    user.dialogs = {{DialogUser::typedThen(VALUE, "5", ZERO), {CANCEL}}};
    inOneCommand(VN_selFcvInfo);
    EXPECT_EQ(shown(curve), "10:1 20:3 40:2") << "given up";
    EXPECT_EQ(VN_historyUndoRedo(VN_UNDO), 0);

    // The value 5 goes to both tagged keys, at 10 and 20. Row 2, counted from 0, is the key at 40,
    // which then moves to 15 and so comes between them.
    user.dialogs = {
        {DialogUser::typedThen(VALUE, "5", ZERO), {KEYS, 2}, DialogUser::typedThen(FRAME, "15", OK)}};
    inOneCommand(VN_selFcvInfo);
    EXPECT_EQ(shown(curve), "10:5 15:2 20:5");
    EXPECT_EQ(curve->keys[0].slopeFlags, VN_SLOPE_SET_BY_USER);
    EXPECT_EQ(VN_historyUndoRedo(VN_UNDO), 1);
    EXPECT_EQ(shown(curve), "10:1 20:3 40:2");
}

TEST_F(CurveEdit, KeysAreTypedInSeconds)
{
    using enum dialogs::point_list::Item;
    PresentUser user;
    // A row has the time in its first field and the value in the next. One second is frame 30, so
    // the first key passes the one at 20. Its row must still stand for it, or the 5 would go to
    // the wrong key.
    user.dialogs = {
        {DialogUser::typedThen(VALUES, "1", APPLY), DialogUser::typedThen(VALUES + 1, "5", APPLY), {OK}}};
    inOneCommand([] { VN_infoPoints(VN_scngl); });
    EXPECT_EQ(shown(curve), "20:3 30:5 40:2");
}

TEST_F(CurveEdit, BrowsingGoesFromKeyToKeyOfTheSelectedCurve)
{
    view.active = view.visible = 1;
    // The template is put back when the test ends, as it would otherwise keep a pointer to this
    // test's view.
    const TemporaryValue screen(VN_template);
    VN_template.views = &view;
    VN_template.nbViews = 1;
    VN_selectGrafnode(VN_scngl, VN_findGlData(VN_scngl, curve, VN_GRAF_FCURVE), VN_ONLY_NODE);
    // Without wrapping, the search stays at the last key going forwards and at the first going
    // backwards. With it, 40 leads on to 10, and 10 back to 40.
    const struct {
        int from, next, wrap, to;
    } cases[] = {{10, 1, 0, 20}, {20, 1, 0, 40}, {40, 1, 0, 40}, {40, 1, 1, 10},
                 {40, 0, 0, 20}, {10, 0, 0, 10}, {10, 0, 1, 40}};
    for (const auto &[from, next, wrap, to] : cases) {
        const TemporaryValue frame(VN_frameCurrent, from);
        EXPECT_EQ(1, VN_nextKeyDisplay(next, wrap, /*refresh=*/0));
        EXPECT_EQ(to, VN_frameCurrent) << from << next << wrap;
    }
}

// What is chosen is there when the dialog opens again.
TEST_F(CurveEdit, PreferencesAndFiltersAreKept)
{
    const TemporaryValue settings(VN_glbAnim);
    PresentUser user;
    // The second round changes nothing and cancels: it opens the dialog with what the first round
    // accepted.
    for (const bool accepts : {true, false}) {
        using enum dialogs::animation_preferences::Item;
        user.dialogs = {accepts ? std::deque<DialogUser::Action>{{NO_CONFIRMATION},
                                                                 {HIGHLIGHT},
                                                                 {PLATEAU},
                                                                 DialogUser::typedThen(TOLERANCE, "0.25", OK)}
                                : std::deque<DialogUser::Action>{{CANCEL}}};
        VN_dialogAnimationPref();
    }
    VN_graflistAddData(list, model, VN_GRAF_MODEL, 0)->selected = VN_SELECTED_NODE;
    for (const bool accepts : {true, false}) {
        using enum dialogs::track_filter::Item;
        user.dialogs = {accepts ? std::deque<DialogUser::Action>{{CLEAR}, {TRACKS, 2}, {OK}}
                                : std::deque<DialogUser::Action>{{ALL}, {CANCEL}}};
        EXPECT_EQ(accepts, VN_dialogFilterTracks() != 0);
    }
    VN_setFilterTrackTable(1, -1);
}

TEST_F(CurveEdit, SectionsAreEditedByNumbers)
{
    using enum dialogs::f_curve_section::Item;
    PresentUser user;
    // Straight segments keep their shape when they are copied and reversed, so the keys alone tell
    // whether the result is right.
    curve->interp = VN_INTERP_LINEAR;
    for (int i = 0; i < 3; ++i)
        curve->keys[i].interp = VN_INTERP_LINEAR;
    // Copies 10 to 20 into the buffer as 0:1 10:3. A time scale of -2 inserts it reversed and
    // twice as long: it starts at 50 with value 3 and ends 20 frames later, at 70, with value 1.
    user.dialogs = {{{COPY},
                     DialogUser::typed(START, "10"),
                     DialogUser::typedThen(END, "20", APPLY),
                     {INSERT},
                     DialogUser::typed(START, "50"),
                     DialogUser::typed(TIME_SCALE, "-2"),
                     {APPLY},
                     {OK}}};
    inOneCommand(vn_pasteFcurveInfoDialog);
    EXPECT_EQ(shown(curve), "10:1 20:3 40:2 50:3 70:1") << "backwards, and half as fast";
    EXPECT_EQ(shown(VN_getRawFcurvePointer()), "0:1 10:3") << "the buffer stays as it is";
    EXPECT_EQ(VN_historyUndoRedo(VN_UNDO), 1);
    EXPECT_EQ(shown(curve), "10:1 20:3 40:2");

    // The options are there when the dialog opens again.
    {
        const TemporaryValue settings(VN_glbAnim);
        const auto options = [&](std::deque<DialogUser::Action> actions) {
            // Three dialogs open in turn: the section dialog leads to its options, these are
            // answered with the given actions, and the section dialog is then cancelled.
            user.dialogs = {{{OPTIONS}}, std::move(actions), {{CANCEL}}};
            vn_pasteFcurveInfoDialog();
        };
        using namespace dialogs;
        options({{insert_options::OFFSET},
                 {insert_options::CONTINUE},
                 DialogUser::typed(insert_options::DROP_FIRST, "2"),
                 DialogUser::typed(insert_options::DROP_BEFORE, "4"),
                 DialogUser::typed(insert_options::DROP_LAST, "5"),
                 DialogUser::typed(insert_options::DROP_AFTER, "6"),
                 DialogUser::typedThen(insert_options::PADDING, "3", insert_options::OK)});
        options({{insert_options::CANCEL}});
    }

    // The cut is applied before the dialog is cancelled, so cancelling has to put the keys back.
    user.dialogs = {
        {{CUT}, DialogUser::typed(START, "0"), DialogUser::typedThen(END, "60", APPLY), {CANCEL}}};
    inOneCommand(vn_pasteFcurveInfoDialog);
    EXPECT_EQ(shown(curve), "10:1 20:3 40:2") << "given up";
    // Item numbers start at 1 and the array at 0. The dialog outlives the test, so its choice of
    // operation is set to inserting again after the cut.
    VN_dialogGet(DIALOG)->items[INSERT - 1].state = VN_STATE_ACTIVE;
}

TEST_F(CurveEdit, TheManagerTakesKeysAtTheCurrentFrame)
{
    using enum dialogs::f_curve_manager::Item;
    PresentUser user;
    fcurve *other = second({{0, 0}, {20, 1}});
    // With the second curve unselected, the first dialog takes the key at frame 20 from the
    // selected curve alone. The second dialog reaches the other curve too, and finds no key left
    // at 20 in the first.
    VN_unselectGrafnode(VN_scngl, VN_findGlData(VN_scngl, other, VN_GRAF_FCURVE));
    VN_frameCurrent = 20;
    user.dialogs = {{{SELECTED}}, {{ALL}}};
    vn_dialogFcurveManager();
    EXPECT_EQ(shown(curve) + " | " + shown(other), "10:1 40:2 | 0:0 20:1");
    vn_dialogFcurveManager();
    EXPECT_EQ(shown(curve) + " | " + shown(other), "10:1 40:2 | 0:0");
    VN_frameCurrent = 1;
}

TEST_F(CurveEdit, AFormulaGivesAKeyForEachFrame)
{
    using enum dialogs::expression::Item;
    PresentUser user;
    VN_frameEnd = 50;
    user.dialogs = {{DialogUser::typedThen(FORMULA, "2 * Fc", OK)}};
    inOneCommand(VN_expressOnFcurves);
    // Fc is the current frame, so frames 1 to 50 give the values 2 to 100 at the indices 0 to 49.
    // The three old keys are replaced.
    ASSERT_EQ(curve->nbKeys, 50);
    for (int i = 0; i < 50; ++i)
        EXPECT_EQ(curve->keys[i].value, 2 * float(i + 1));
    // Swapping exchanges the curve with its snapshot and is a step too, so two undos are needed to
    // get back to the start: one for the swap and one for the formula.
    inOneCommand(VN_swapSelectedFcvsToAux);
    EXPECT_EQ(shown(curve), "10:1 20:3 40:2") << "its snapshot is what it was";
    EXPECT_EQ(VN_historyUndoRedo(VN_UNDO) + VN_historyUndoRedo(VN_UNDO), 2);
    EXPECT_EQ(shown(curve), "10:1 20:3 40:2");

    // "+=" adds to the whole curve, whichever part of it is active.
    curve->rangeStart = 20 / VN_frameRate;
    curve->rangeEnd = 30 / VN_frameRate;
    const std::vector<float> before = valuesOf(curve, 1, 50);
    user.dialogs = {{{OPERATOR, 1}, DialogUser::typedThen(FORMULA, "5", OK)}};
    inOneCommand(VN_expressOnFcurves);
    for (size_t i = 0; i < 50; ++i)
        EXPECT_EQ(curve->keys[i].value, before[i] + 5);
    VN_frameEnd = 100;
}
