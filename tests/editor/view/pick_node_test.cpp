/*
 * Checks which node a click, a command or a dragged rectangle takes, by placing small shapes at
 * known pixels and asking the picking code what is there. The fixture holds one view, its list of
 * nodes and the models behind them. Tests add nodes with crossAt, then ask for a single node
 * through pickAt or change the selection through pickIn. Picking depends on shared state: the
 * clock VN_timeClk tells one press from the next, and the selection carries over between calls, so
 * the order of checks within a test matters.
 */
#include "core/deform/metaball.h"
#include "core/geometry/face.h"
#include "core/geometry/primitive.h"
#include "core/geometry/spline.h"
#include "core/kinematics/algo_type.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "core/system/event.h"
#include "core/system/vector.h"
#include "editor/ui/event.h"
#include "editor/ui/keymode.h"
#include "editor/view/pick.h"
#include "tests/draw/view_of_curves.h"

namespace
{
// One unit is one pixel. Each node is a null object, drawn as a cross that extends one unit to each side.
struct NodePick : ViewOfCurves {
    void SetUp() override
    {
        ViewOfCurves::SetUp();
        VN_coordx = gl::MOUSEX;
        VN_coordy = gl::MOUSEY;
        VN_sysid = window;
        view.glWindow = -1;
        view.grafList = VN_grafListAdd();
        list = &VN_grafLists[size_t(view.grafList)];
        // Kept so that TearDown can tell whether picking has put the matrix mode back.
        mode = gl::getmmode();
    }
    void TearDown() override
    {
        EXPECT_EQ(VN_pickingMode, 0);
        EXPECT_EQ(gl::getmmode(), mode);
        VN_sysid = 0;
        // The nodes refer to the models, so the list is emptied before the models are disposed of.
        VN_graflistClear(list);
        for (__VN_Model *model : models)
            VN_modelDispose(&model, VN_WITHOUT_BROTHERS);
        ViewOfCurves::TearDown();
    }

    // Adds an unselected node at the given position. Its model becomes models.back(), which tests
    // use right after the call to give it a spline or another scaling; the next crossAt changes
    // what back() is.
    __VN_GrafNode *crossAt(float x, float y)
    {
        models.push_back(VN_modelAllocate("cross"));
        const VN_Vector one = {1, 1, 1}, none = {0, 0, 0}, position = {x, y, 0};
        VN_modelSetState(models.back(), &one, &none, &position);
        return VN_graflistAddData(list, models.back(), VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    }
    // Moves the pointer and asks for one node, without changing the selection. With onlySelected,
    // nodes that aren't selected are passed over.
    __VN_GrafNode *pickAt(float x, float y, bool onlySelected = false)
    {
        pointAt(x, y);
        return VN_gLSelectSelected(&view, onlySelected);
    }
    // Drags a rectangle from one corner to the other.
    void pickIn(int x1, int y1, int x2, int y2, VN_SelectMode reach, VN_SelectOper oper)
    {
        // The first corner is where the pointer stands before the button goes down; the second
        // arrives as an event. Passing the same point twice makes it a click.
        pointAt(float(x1), float(y1));
        gl::play({gl::polls(1), gl::press(gl::LEFTMOUSE), gl::pointer(x2, y2)});
        gl::getbutton(gl::LEFTMOUSE);
        VN_autoGlSelect(&view, reach, oper);
    }

    VN_GrafList *list = nullptr;
    std::vector<__VN_Model *> models;
    int mode = 0;
};
} // namespace

TEST_F(NodePick, FindsWhatIsShownNearThePointer)
{
    // The crosses at 100 and 102 overlap at (101, 101), so either can be taken there once the
    // other is hidden.
    __VN_GrafNode *behind = crossAt(100, 100), *other = crossAt(180, 20), *front = crossAt(102, 102);
    EXPECT_EQ(pickAt(102, 102), front);
    // The cross at (180, 20) ends at 181 and 19, so a pointer 3 pixels off its centre on both axes
    // still reaches it. At x = 188 the pointer is 7 pixels past its end, which is too far.
    EXPECT_EQ(pickAt(183, 17), other);
    EXPECT_EQ(pickAt(188, 20), nullptr);

    front->display = VN_SHOW_HIDDEN;
    EXPECT_EQ(pickAt(101, 101), behind);

    // Having no selected node in reach is an ordinary answer, so it must not write a message.
    testing::internal::CaptureStderr();
    EXPECT_EQ(pickAt(101, 101, true), nullptr); // none is selected
    EXPECT_EQ("", testing::internal::GetCapturedStderr());
    behind->selected = VN_SELECTED_MEMBER;
    EXPECT_EQ(pickAt(101, 101, true), behind);

    // The whole scene is shown in half the width, and nothing can be picked outside.
    view.viewport = {0, 99, 0, 199};
    // The 200 units now fill 100 pixels across, so the cross at x = 100 is shown at 50, while its
    // height on the screen is unchanged.
    EXPECT_EQ(pickAt(50, 101), behind);
    EXPECT_EQ(pickAt(101, 101), nullptr);

    view.grafList = -1;
    EXPECT_EQ(pickAt(50, 101), nullptr);
    camera.viewType = VN_VIEW_DOPESHEET;
    EXPECT_EQ(pickAt(50, 101), nullptr);
}

TEST_F(NodePick, TakesTheNearestAndThenTheNextOfEquals)
{
    __VN_GrafNode *first = crossAt(100, 100), *nearest = crossAt(104, 100), *same = crossAt(104, 100);
    VN_timeClk = 1;
    // The pointer touches the upright lines of both crosses at 104, and is 3 pixels from the end
    // of the one at 100. Which of the two equals comes first is left open, so the checks below
    // compare with this answer.
    __VN_GrafNode *picked = pickAt(104, 101);
    EXPECT_NE(picked, first) << "within reach, but farther";
    EXPECT_EQ(pickAt(104, 101), picked) << "a command may ask twice";
    VN_timeClk = 2; // the next press
    EXPECT_EQ(pickAt(104, 101), picked == nearest ? same : nearest);
    VN_timeClk = 3;
    EXPECT_EQ(pickAt(104, 101), picked);

    VN_timeClk = 4;
    // By turns, press 4 would give the other cross. This call starts again from the first one.
    vn_pickNearestNext();
    EXPECT_EQ(pickAt(104, 101), picked) << "the first one for another command";
    VN_timeClk = 5;
    VN_supraMode = VN_KEYMODE_DELETE;
    EXPECT_EQ(pickAt(104, 101), picked) << "and for another held key";
    // The held key is a global, so it is put back for the tests that follow.
    VN_supraMode = VN_KEYMODE_NIL;
}

// A load sorts the list by name, which must not change what a click takes.
TEST_F(NodePick, TheOrderOfTheListDoesNotMatterWhereLinesCross)
{
    // The size is the scaling of a unit cross, so its lines extend that far to each side of x.
    struct Cross {
        float size, x;
    };
    // In the first row both upright lines pass through (100, 110), as they cover 80 to 120 and 40
    // to 160. In the last one the level lines cover 60 to 140 and 80 to 160, and both hold x =
    // 110. The distance is therefore equal, and size or place has to decide.
    constexpr struct {
        const char *taken;
        Cross first, next;
        float x, y;
        VN_ViewType kind;
    } cases[] = {
        {"the smaller one", {20, 100}, {60, 100}, 100, 110, VN_VIEW_FRONT},
        {"also along another axis", {20, 100}, {60, 100}, 100, 110, VN_VIEW_ORTHOGRAPHIC},
        {"of copies side by side, the left one", {40, 100}, {40, 120}, 110, 100, VN_VIEW_FRONT},
    };
    for (const auto &each : cases)
        for (const bool isReversed : {false, true}) {
            camera.viewType = each.kind;
            __VN_GrafNode *const nodes[] = {crossAt(100, 100), crossAt(100, 100)};
            // Swapping the roles of the two nodes reverses their order in the list while the
            // picture stays the same.
            __VN_GrafNode *const first = nodes[isReversed], *const next = nodes[!isReversed];
            for (const auto &[node, cross] : {std::pair(first, each.first), std::pair(next, each.next)}) {
                const VN_Vector scaling = {cross.size, cross.size, cross.size}, none = {0, 0, 0},
                                position = {cross.x, 100, 0};
                VN_modelSetState(vn_modelOf(node), &scaling, &none, &position);
            }
            first->selected = VN_SELECTED_MEMBER;
            // The clock stands still in this test, so the turn among equals is restarted by hand
            // before each pick.
            vn_pickNearestNext();
            EXPECT_EQ(pickAt(each.x, each.y), first) << each.taken;
            // Hidden nodes can't be picked, so the crosses of this round don't disturb the next.
            for (__VN_GrafNode *node : nodes)
                node->display = VN_SHOW_HIDDEN;
        }
}

// A camera looks at the origin, where new models are made.
TEST_F(NodePick, AModelComesBeforeAnInterestInItsMiddle)
{
    camera.fov = 20; // 10 pixels for each unit
    VN_Camera filming = {};
    filming.interest = {100, 100, 0};
    __VN_GrafNode *interest = VN_graflistAddData(list, &filming, VN_GRAF_CAMERA_INTEREST, VN_ADD_UNSELECTED);
    __VN_GrafNode *model = crossAt(100, 100); // an upright line
    const VN_Vector upright = {0, 5, 0}, none = {0, 0, 0}, position = {100, 100, 0};
    VN_modelSetState(models.back(), &upright, &none, &position);

    // The model's line stands at x = 100. At 3 pixels from it the model still wins, even where the
    // interest is nearer, but at 4 pixels the interest under the pointer does. The second row
    // moves the clock on without moving the pointer: the two don't take turns as equals do.
    const struct {
        const char *where;
        float x, y;
        __VN_GrafNode *taken;
    } cases[] = {{"on both", 100, 105, model},
                 {"the next press there", 100, 105, model},
                 {"beside both", 103, 103, model},
                 {"by an unsteady hand", 103, 101, model},
                 {"on the interest alone", 104, 100, interest},
                 {"where it sticks out", 109, 102, interest}};
    for (const auto &[where, x, y, taken] : cases) {
        ++VN_timeClk;
        EXPECT_EQ(pickAt(x, y), taken) << where;
    }
}

// A square has no lines where users click first: in its middle, where the interest of a camera may be.
TEST_F(NodePick, AModelIsAlsoClickedInItsMiddle)
{
    VN_Camera filming = {};
    filming.interest = {100, 100, 0};
    __VN_GrafNode *interest = VN_graflistAddData(list, &filming, VN_GRAF_CAMERA_INTEREST, VN_ADD_UNSELECTED);
    const auto square = [&](float x, float y, float size) {
        __VN_GrafNode *node = crossAt(x, y);
        VN_modelAddDefinition(models.back(), VN_MODELTYPE_SPLINE, VN_splineSquare(size));
        return node;
    };
    __VN_GrafNode *small = square(100, 100, 40), *outer = square(100, 100, 80), *room = square(100, 100, 160),
                  *copy = square(100, 100, 160), *aside = square(150, 150, 20);

    // Bits that are combined in a row's shown field to say which squares are visible.
    enum Shown { SMALL = 1, OUTER = 2, ROOM = 4, COPY = 8, ASIDE = 16 };
    // The rows run in order and share one selection. The first click selects outer and the second
    // unselects it, so lastSelected becomes null; the third selects it again, and the fourth hits
    // nothing and leaves it. The field selected is the state after a click, and taken is what a
    // command gets at the same point. They differ at (108, 92), where a click still counts as in
    // the middle but a command finds nothing.
    const struct {
        const char *what;
        int shown;
        int x, y;
        __VN_GrafNode *selected, *taken; // by a command
    } cases[] = {
        {"not the interest", OUTER, 100, 100, outer, outer},
        {"again, to unselect it", OUTER, 100, 100, nullptr, outer},
        {"beside the interest", OUTER, 108, 92, outer, nullptr},
        {"neither lines nor the middle", OUTER, 120, 120, outer, nullptr}, // as before
        {"the innermost", SMALL | OUTER | ROOM, 100, 100, small, small},
        {"a large one", ROOM, 100, 100, room, room},
        {"with its copy in the same place", ROOM | COPY, 100, 100, copy, copy},
        {"but no room of others: the interest", ROOM | ASIDE, 100, 100, interest, interest},
        {"nor among them", ROOM | ASIDE, 108, 92, interest, nullptr},
        {"others in their room", OUTER | ROOM | ASIDE, 100, 100, outer, outer},
        {"the interest alone", ASIDE, 100, 100, interest, interest},
    };
    for (const auto &[what, shown, x, y, selected, taken] : cases) {
        // Sets each square's visibility anew, so nothing shown for an earlier row remains.
        for (const auto &[node, bit] :
             {std::pair(small, SMALL), {outer, OUTER}, {room, ROOM}, {copy, COPY}, {aside, ASIDE}})
            node->display = shown & bit ? VN_SHOW_VISIBLE : VN_SHOW_HIDDEN;
        ++VN_timeClk;
        pickIn(x, y, x, y, VN_ONLY_NODE, VN_SELECT_TOGGLE);
        EXPECT_EQ(list->lastSelected, selected) << what;
        EXPECT_EQ(pickAt(float(x), float(y)), taken) << what;
    }

    // The aside square is still visible from the last row, but lies outside outer.
    outer->display = VN_SHOW_VISIBLE;
    VN_graflistUnselectAll(list);
    outer->selected = VN_SELECTED_NODE;
    pointAt(100, 100);
    EXPECT_EQ(vn_pickForSelected(&view), interest) << "the selected model can follow it";
    // Exchanges only the selection flags, so the same point is asked about with the roles
    // reversed.
    std::swap(outer->selected, interest->selected);
    EXPECT_EQ(vn_pickForSelected(&view), outer) << "and the selected interest the model";
    // The view now covers 75 to 125, while the sides of outer lie at 60 and 140. A model without
    // visible lines there doesn't count as clicked in its middle.
    camera.fov = 50; // the lines are outside the view
    EXPECT_EQ(pickAt(100, 100), interest);
}

// A rectangle over the scene also selects the interest in a model's middle.
TEST_F(NodePick, AClickTakesAnInterestOutOfSeveralSelected)
{
    VN_Camera filming = {};
    filming.interest = {100, 100, 0};
    __VN_GrafNode *interest = VN_graflistAddData(list, &filming, VN_GRAF_CAMERA_INTEREST, VN_ADD_UNSELECTED),
                  *model = crossAt(100, 100);
    VN_modelAddDefinition(models.back(), VN_MODELTYPE_SPLINE, VN_splineSquare(80));
    list->multiSelect = 1;
    pickIn(20, 20, 180, 180, VN_ONLY_NODE, VN_SELECT_ON);
    // Clicks the shared middle and reports whether the interest and then the model are selected.
    // The clock is moved so that each call is a new press.
    const auto click = [&](VN_SelectOper oper) {
        ++VN_timeClk;
        pickIn(100, 100, 100, 100, VN_ONLY_NODE, oper);
        return std::pair(interest->selected != VN_SELECTED_NOT, model->selected != VN_SELECTED_NOT);
    };
    // With both selected, toggling takes out the interest first. The next click finds only the
    // model selected and takes that out.
    EXPECT_EQ(click(VN_SELECT_TOGGLE), std::pair(false, true));
    EXPECT_EQ(click(VN_SELECT_TOGGLE), std::pair(false, false));
    interest->selected = VN_SELECTED_NODE;
    EXPECT_EQ(click(VN_SELECT_ON), std::pair(true, true)) << "the model can still be added";

    __VN_GrafNode *beside = crossAt(104, 104);
    beside->selected = VN_SELECTED_NODE;
    ++VN_timeClk;
    // The pointer is on the centre of this cross, so it is the one toggled, though the interest is
    // selected and close by.
    pickIn(104, 104, 104, 104, VN_ONLY_NODE, VN_SELECT_TOGGLE);
    EXPECT_EQ(interest->selected, VN_SELECTED_NODE);
    EXPECT_EQ(beside->selected, VN_SELECTED_NOT) << "it was clicked";
}

TEST_F(NodePick, CommandsTakeWhatTheyCanUse)
{
    // Only the last of these gets a spline on the next line, as models.back() belongs to curve.
    __VN_GrafNode *selected = crossAt(100, 100), *other = crossAt(101, 100), *curve = crossAt(100, 104);
    VN_modelAddDefinition(models.back(), VN_MODELTYPE_SPLINE, VN_splineSquare(2));
    selected->selected = VN_SELECTED_NODE;
    pointAt(100, 100);
    // Three commands at one point get three answers: the selected node, the nearest one that isn't
    // selected, and the one with a spline, though it is farther away.
    EXPECT_EQ(vn_pickSelectedFirst(&view), selected);
    EXPECT_EQ(vn_pickForSelected(&view), other);
    EXPECT_EQ(vn_pickCurve(&view), curve);
    for (__VN_GrafNode *node : {selected, other})
        VN_modelAddDefinition(vn_modelOf(node), VN_MODELTYPE_SPLINE, VN_splineSquare(2));
    EXPECT_EQ(vn_pickCurve(&view), other) << "a curve can't be its own path";

    // With other hidden, only the selected node is in reach, so it is returned rather than null.
    other->display = VN_SHOW_HIDDEN;
    pointAt(97, 97);
    EXPECT_EQ(vn_pickForSelected(&view), selected) << "the command tells why it can't use it";
}

TEST_F(NodePick, ACurveComesBeforeWhatIsNearer)
{
    const __VN_GrafNode *curve = crossAt(100, 100);
    VN_modelAddDefinition(models.back(), VN_MODELTYPE_SPLINE, VN_splineSquare(2));
    const __VN_GrafNode *nearer = crossAt(104, 100);
    // The curve ends at 101, 3 pixels away, while the pointer is on the plain cross. From x = 108
    // the curve is 7 pixels away and out of reach, so the plain cross is the fallback.
    pointAt(104, 101);
    EXPECT_EQ(vn_pickCurve(&view), curve);
    pointAt(108, 101);
    EXPECT_EQ(vn_pickCurve(&view), nearer) << "no curve is in reach";

    VN_Face *shape = VN_faceAllocate();
    VN_Spline *square = VN_splineSquare(2);
    // The face takes over the square's points, and the spline gets the empty contour in exchange.
    // Disposing of the spline then leaves the face's points alone.
    std::swap(shape->contour, *square);
    VN_splineDispose(&square);
    const __VN_GrafNode *face = crossAt(104, 100);
    VN_modelAddDefinition(models.back(), VN_MODELTYPE_FACE, shape);
    pointAt(105, 101);
    EXPECT_EQ(vn_pickCurve(&view), curve);
    // Faces count as curves only when the second argument asks for them; without it the farther
    // curve is taken.
    EXPECT_EQ(vn_pickCurve(&view, true), face) << "a section of a skin, like the curve";
}

// The arrow of a gravity icon is as long as gravity is strong.
TEST_F(NodePick, IconsOfForcesArePickedByWhatTheyShow)
{
    __VN_GrafNode *icon = crossAt(100, 100);
    __VN_Model *model = models.back();
    const VN_Vector none = {0, 0, 0}, position = {100, 100, 0};
    // Here x and y are offsets from the icon's centre to a point on what it shows.
    const struct {
        VN_AlgoType role;
        VN_Vector scaling;
        float x, y;
    } cases[] = {
        {VN_ALGO_GRAVITY, {1, -4000, 1}, 0, -30}, {VN_ALGO_FORCE, {1, 4000, 1}, 0, 30},
        {VN_ALGO_FAN, {40, 4, 1}, 30, 0},         {VN_ALGO_ANG_CONTROL, {1, 40, 1}, 0, 30},
        {VN_ALGO_NAIL, {0, 40, 1}, 25, -25},
    };
    for (const auto &[role, scaling, x, y] : cases) {
        model->role = role;
        VN_modelSetState(model, &scaling, &none, &position);
        EXPECT_EQ(pickAt(100 + x, 100 + y), icon) << role;
        // A point on the opposite side must miss. For the fan that is (62, 100), which a plain
        // cross scaled by 40 would cover, as it would reach from 60 to 140.
        EXPECT_EQ(pickAt(100 - x - 8, 100 - y / 2), nullptr) << role;
    }
}

TEST_F(NodePick, TellsNodesApartInLongLists)
{
    // New nodes go to the front of the list, so this first one ends up last, behind 70000 others
    // outside the window. Its index 70000 doesn't fit in 16 bits: cut down, it would be 4464,
    // another node.
    __VN_GrafNode *last = crossAt(5, 5);
    for (int i = 0; i < 70000; ++i)
        crossAt(500, 500);
    EXPECT_EQ(pickAt(5, 5), last);
}

TEST_F(NodePick, ARectangleTakesWhatItHolds)
{
    __VN_GrafNode *right = crossAt(150, 50), *left = crossAt(50, 50), *hidden = crossAt(52, 52),
                  *above = crossAt(50, 150);
    hidden->display = VN_SHOW_HIDDEN;
    // Writes one digit for each node in the order left, right, above, hidden, which is not the
    // order of the list.
    const auto selected = [&] {
        std::string text;
        for (const __VN_GrafNode *node : {left, right, above, hidden})
            text += char('0' + node->selected);
        return text;
    };

    list->multiSelect = 1;
    pickIn(20, 20, 180, 80, VN_ONLY_NODE, VN_SELECT_ON);
    EXPECT_EQ(selected(), "1100");
    // This rectangle holds left and above. Left was on and goes off, above goes on, and right lies
    // outside and stays on.
    pickIn(20, 20, 80, 180, VN_ONLY_NODE, VN_SELECT_TOGGLE);
    EXPECT_EQ(selected(), "0110");
    pickIn(152, 48, 152, 48, VN_ONLY_NODE, VN_SELECT_OFF); // a click near it
    EXPECT_EQ(selected(), "0010");

    list->multiSelect = 0;
    VN_graflistUnselectAll(list);
    pickIn(0, 0, 199, 199, VN_ONLY_NODE, VN_SELECT_ON);
    // Above was added last and so comes first in the list; without multiple selection it alone is
    // taken.
    EXPECT_EQ(selected(), "0010"); // only the first in the list
}
