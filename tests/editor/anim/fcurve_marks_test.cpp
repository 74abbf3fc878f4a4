/*
 * Tests the commands that lock, tag and mark the keys of f-curves, whether they act on all keys,
 * on the one under the pointer or on those in a dragged area. The fixture puts a curve with keys
 * at frames 0, 10 and 20 into a list of its own and makes that the current list, where the
 * commands look for selected curves. Mouse input is scripted: drag() has to queue it before a
 * command that frames keys runs. Results are read straight from the key array.
 */
#include <stdlib.h>
#include <vector>

#include "core/matter/camera.h"
#include "core/model/graflist.h"
#include "core/model/view.h"
#include "core/model/view/pick.h"
#include "core/system/event.h"
#include "editor/fcurve_editor/key_marks.h"
#include "platform/gl/gl_test.h"
#include "tests/anim/curve_fixture.h"

namespace
{

class MarksTest : public CurveTest
{
  protected:
    void SetUp() override
    {
        CurveTest::SetUp();
        for (int i = 0; i < 3; ++i)
            addFrame(float(i * 10), 0);

        // The list pointer is global. Without putting it back in TearDown, later tests would work
        // on a node that no longer exists.
        formerList = VN_scngl;
        view.grafList = VN_grafListAdd();
        VN_scngl = &VN_grafLists[view.grafList];
        VN_scngl->first = &node;
        node.type = VN_GRAF_FCURVE;
        node.data = fcv;
        node.selected = VN_SELECTED_NODE;
        event.data = &view;
        view.camera = &camera;
        VN_matrixCopy(VN_identite, camera.screenMatrix); // a frame is a pixel
    }

    void TearDown() override
    {
        // The entries hang from the projection, so they go first. The projection stays null in
        // tests that never pick.
        if (view.pickProjection)
            free(view.pickProjection->entries);
        free(view.pickProjection);
        VN_scngl->first = nullptr;
        VN_scngl = formerList;
        CurveTest::TearDown();
    }

    // Drags the mouse around keys. The button is already down at the first corner.
    void drag(int x1, int x2, int y1, int y2)
    {
        unsetenv("DISPLAY");
        gl::resetAll();
        view.viewport = {0, 99, 0, 99};
        gl::qdevice(gl::LEFTMOUSE);
        gl::play(
            {gl::pointer(x1, y1), gl::press(gl::LEFTMOUSE), gl::pointer(x2, y2), gl::release(gl::LEFTMOUSE)});
        // Takes the press off the queue, so that the command starts with the button held and has
        // the release still ahead.
        gl::qread(nullptr);
    }

    void setTypes(int a, int b, int c)
    {
        fcv->keys[0].keyType = int16_t(a);
        fcv->keys[1].keyType = int16_t(b);
        fcv->keys[2].keyType = int16_t(c);
    }

    std::vector<int> types() { return {fcv->keys[0].keyType, fcv->keys[1].keyType, fcv->keys[2].keyType}; }
    std::vector<int> tags() { return {fcv->keys[0].tag, fcv->keys[1].tag, fcv->keys[2].tag}; }

    VN_Camera camera = {};
    __VN_Grafport view = {};
    __VN_GrafNode node = {};
    VN_Event event = {};
    VN_GrafList *formerList = nullptr;
};

using Ints = std::vector<int>;

TEST_F(MarksTest, LocksKeepTheOtherMarks)
{
    // A lock takes the place of the path mark, while the structure mark survives. Toggling one
    // path key frees it, whereas toggling all keys locks it.
    const int marked = VN_KEY_PATH | VN_KEY_STRUCTURE;
    const struct {
        const char *what;
        void (*run)(VN_Event *);
        Ints types;
    } cases[] = {
        {"lock all",
         [](VN_Event *) { vn_fcurveSetAllKeyLocks(/*lock=*/1, /*toggle=*/0); },
         {VN_KEY_LOCKED, VN_KEY_LOCKED, VN_KEY_STRUCTURE | VN_KEY_LOCKED}},
        {"unlock all",
         [](VN_Event *) { vn_fcurveSetAllKeyLocks(/*lock=*/0, /*toggle=*/0); },
         {VN_KEY_FREE, VN_KEY_FREE, marked}},
        {"toggle all",
         [](VN_Event *) { vn_fcurveSetAllKeyLocks(/*lock=*/0, /*toggle=*/1); },
         {VN_KEY_LOCKED, VN_KEY_FREE, VN_KEY_STRUCTURE | VN_KEY_LOCKED}},
        {"toggle one",
         [](VN_Event *e) { vn_fcurveSetKeyLocks(e, /*lock=*/0, /*toggle=*/1); },
         {VN_KEY_FREE, VN_KEY_LOCKED, VN_KEY_STRUCTURE}},
        {"lock one",
         [](VN_Event *e) { vn_fcurveSetKeyLocks(e, /*lock=*/1, /*toggle=*/0); },
         {VN_KEY_FREE, VN_KEY_LOCKED, VN_KEY_STRUCTURE | VN_KEY_LOCKED}},
        {"lock framed",
         [](VN_Event *e) { vn_fcurveRectSetKeyLocks(e, gl::LEFTMOUSE); },
         {VN_KEY_LOCKED, VN_KEY_LOCKED, marked}},
        {"unlock framed",
         [](VN_Event *e) { vn_fcurveRectSetKeyLocks(e, gl::MIDDLEMOUSE); },
         {VN_KEY_FREE, VN_KEY_FREE, marked}},
        {"toggle framed",
         [](VN_Event *e) { vn_fcurveRectSetKeyLocks(e, gl::RIGHTMOUSE); },
         {VN_KEY_LOCKED, VN_KEY_FREE, marked}},
        {"other button",
         [](VN_Event *e) { vn_fcurveRectSetKeyLocks(e, 7); },
         {VN_KEY_FREE, VN_KEY_LOCKED, marked}},
    };
    event.x = 20; // the last key
    for (const auto &c : cases) {
        drag(0, 10, 0, 0); // the edge of the area crosses the first two keys
        // Set anew for each row, so the order of the rows doesn't matter. The last key, at 20, is
        // outside the dragged area and keeps its marks in the framed cases.
        setTypes(VN_KEY_FREE, VN_KEY_LOCKED, marked);
        c.run(&event);
        EXPECT_EQ(types(), c.types) << c.what;
    }
}

TEST_F(MarksTest, TagsFollowThePointerButNotItsHandles)
{
    vn_fcurveSetAllKeyTags(/*tag=*/1, /*toggle=*/0);
    EXPECT_EQ(tags(), (Ints{1, 1, 1}));
    // Halfway between the keys at 0 and 10.
    event.x = 5; // a handle
    vn_fcurveSetKeyTags(&event, /*tag=*/0, /*toggle=*/0);
    EXPECT_EQ(tags(), (Ints{1, 1, 1})) << "a slope handle";
    event.x = 10;
    vn_fcurveSetKeyTags(&event, /*tag=*/0, /*toggle=*/0);
    EXPECT_EQ(tags(), (Ints{1, 0, 1}));
    vn_fcurveSetAllKeyTags(/*tag=*/0, /*toggle=*/1);
    EXPECT_EQ(tags(), (Ints{0, 1, 0}));

    int first, last;
    EXPECT_EQ(vn_fcvCheckTagIndex(fcv, &first, &last), 1);
    // With a single tagged key, last is -1 and not a repetition of first.
    EXPECT_EQ((Ints{first, last}), (Ints{1, -1}));
    // Frames 15 to 25 hold just the key at 20.
    drag(15, 25, 0, 9);
    VN_fcurveRectSetKeyTags(&event, gl::LEFTMOUSE);
    EXPECT_EQ(vn_fcvCheckTagIndex(fcv, &first, &last), 1);
    EXPECT_EQ((Ints{first, last}), (Ints{1, 2}));

    // Commands for all keys pass over curves whose node isn't selected.
    node.selected = VN_SELECTED_NOT;
    vn_fcurveSetAllKeyTags(/*tag=*/0, /*toggle=*/0);
    EXPECT_EQ(tags(), (Ints{0, 1, 1}));
}

TEST_F(MarksTest, StructureKeysAreMarkedByTime)
{
    setTypes(VN_KEY_PATH, VN_KEY_LOCKED | VN_KEY_PROPAGATED, VN_KEY_FREE);
    // The end of the range counts: the key at 10 / 30 s is marked, the one at 20 / 30 s isn't.
    EXPECT_EQ(vn_fcvSetStructKeyState(fcv, 0, 10 / 30.0f, /*state=*/1), 1);
    EXPECT_EQ(types(), (Ints{VN_KEY_PATH | VN_KEY_STRUCTURE,
                             VN_KEY_LOCKED | VN_KEY_STRUCTURE | VN_KEY_PROPAGATED, VN_KEY_FREE}));
    EXPECT_EQ(vn_fcvCheckStructKey(fcv, 0.3f, 9), 1);
    EXPECT_EQ(vn_fcvCheckStructKey(fcv, 0.5f, 9), 0);
    // Clearing the structure mark clears the propagated mark too, but not the lock. The key at 0
    // is before the range.
    EXPECT_EQ(vn_fcvSetStructKeyState(fcv, 0.1f, 9, /*state=*/0), 1);
    EXPECT_EQ(types(), (Ints{VN_KEY_PATH | VN_KEY_STRUCTURE, VN_KEY_LOCKED, VN_KEY_FREE}));
    EXPECT_EQ(vn_fcvSetStructKeyState(fcv, 5, 9, /*state=*/1), 0);
}

} // namespace
