/*
 * Drags and clicks the mouse in a simulated window of 20 by 20 pixels and checks where the camera
 * goes. SetUp() puts a camera into the scene and lets the pointer's view look through it; drag()
 * then scripts the mouse, fills in the event and runs a navigation command as one step of the
 * history. The expected numbers follow from the pixels of the drag, the distance to the origin and
 * the size of the window. Formulas, a path and an animated clock are added by the tests that need
 * them.
 */
#include <cmath>
#include <optional>

#include "core/anim/expression.h"
#include "core/anim/path/path_item.h"
#include "core/anim/updlist.h"
#include "core/database/listnode.h"
#include "core/database/playctrl.h"
#include "core/database/settings.h"
#include "core/model/history.h"
#include "core/system/status.h"
#include "core/system/status_log.h"
#include "core/system/vector_operators.h"
#include "editor/model/transform.h"
#include "editor/ui/keymode.h"
#include "editor/view/view.h"
#include "platform/irix/clock.h"
#include "tests/database/current_scene.h"
#include "tests/editor/view/pointer.h"
#include "tests/formula.h"
#include "tests/near.h"
#include "tests/one_command.h"

namespace
{

// The scene's camera in a perspective view, 10 units in front of the origin
struct Navigation : CurrentScene {
    void SetUp() override
    {
        CurrentScene::SetUp();
        camera = VN_newCamera("camera", VN_CAMERA_PERSPECTIVE);
        camera->viewType = VN_VIEW_PERSPECTIVE;
        camera->position = {0, 0, 10};
        VN_procData->camera = camera;
        // The camera stands in the list twice, as itself and as its point of interest, and both
        // nodes are needed to add it to the scene.
        VN_edAddCamera(VN_graflistAddData(list, camera, VN_GRAF_CAMERA, VN_ADD_UNSELECTED),
                       VN_graflistAddData(list, camera, VN_GRAF_CAMERA_INTEREST, VN_ADD_UNSELECTED),
                       /*rename=*/1);
        // Made only when the scene exists and reset before it is taken down, which is why it is an
        // optional and not a plain member.
        pointer.emplace();
        pointer->view.camera = camera;
        VN_sysid = gl::winget();
    }
    void TearDown() override
    {
        // The view and the history are given up before the scene, and the camera that they refer
        // to is freed at the very end.
        VN_sysid = 0;
        pointer.reset();
        VN_historyDispose();
        CurrentScene::TearDown();
        cameraFree(camera);
        disposeCamera(&camera);
    }

    // Drags the mouse by this many pixels at once.
    void drag(void (*command)(VN_Event *), int button, int across, int up, int fromX = 10, int fromY = 10)
    {
        // Places the pointer at the start of the drag. The valuators run from 0 to 19, so start
        // and end have to lie in that range.
        gl::setvaluator(gl::MOUSEX, fromX, 0, 19);
        gl::setvaluator(gl::MOUSEY, fromY, 0, 19);
        gl::play({gl::polls(1), gl::press(button), gl::pointer(fromX + across, fromY + up)});
        gl::getbutton(button);
        pointer->event.code = button;
        pointer->event.data = &pointer->view;
        // Lives until the end of the function and so makes each drag one step for undo.
        const OneCommand step;
        command(&pointer->event);
    }

    VN_Camera *camera;
    std::optional<Pointer> pointer;
};

} // namespace

TEST_F(Navigation, OrbitsRoundTheInterestAndUndoesItAtOnce)
{
    drag(VN_tumbling, gl::LEFTMOUSE, 5, 4);
    // 5 pixels across turn by 0.05, which is 0.01 a pixel, and 4 upward by 0.02, half as much. The
    // camera is 10 units from the origin, so its height divided by 10 is the sine of the second
    // angle.
    EXPECT_NEAR(std::atan2(camera->position.x, camera->position.z), -0.05f, 1e-4f);
    EXPECT_NEAR(std::asin(camera->position.y / 10), -0.02f, 1e-4f);
    EXPECT_NEAR(length(camera->position), 10, 1e-4f);
    drag(VN_tumbling, gl::MIDDLEMOUSE, 5, 4);
    EXPECT_NEAR(std::atan2(camera->position.x, camera->position.z), -0.05f, 1e-4f) << "only up and down";

    // Two drags are two steps. The third undo must find nothing left.
    EXPECT_EQ(1, VN_historyUndoRedo(VN_UNDO));
    EXPECT_EQ(1, VN_historyUndoRedo(VN_UNDO));
    EXPECT_TRUE(near(camera->position, {0, 0, 10}));
    EXPECT_EQ(0, VN_historyUndoRedo(VN_UNDO));
}

TEST_F(Navigation, DolliesAlongItsSight)
{
    drag(VN_dolly, gl::RIGHTMOUSE, 3, 9);
    // The 9 pixels upward count at 0.32 each, and the 3 across are ignored: 10 + 2.88 = 12.88. The
    // middle button below is eight times finer, and its -5 pixels give -0.2.
    EXPECT_TRUE(near(camera->position, {0, 0, 10 + 9 * 0.32f}));
    drag(VN_dolly, gl::MIDDLEMOUSE, -5, /*up=*/0);
    EXPECT_TRUE(near(camera->position, {0, 0, 10 + 9 * 0.32f - 5 * 0.04f}));
    EXPECT_TRUE(near(camera->interest, {0, 0, 0}));

    camera->position = {0, 0, 20000}; // in front of a whole site
    drag(VN_dolly, gl::RIGHTMOUSE, /*across=*/0, -10);
    // 10 pixels cover 640 units here, where steps of 0.32 would give 3.2. The step grows with the
    // distance, or a large site could hardly be crossed.
    EXPECT_NEAR(camera->position.z, 19360, 1);
}

// Commands start from what is seen, and their result is seen afterwards.
TEST_F(Navigation, MovesACameraThatAFormulaShakes)
{
    __VN_Elem *elem = vn_elementOf(camera);
    addFormula("CAM " + std::string(elem->listNode->name) + ".cmetnx += 3");
    const VN_Vector shaken = {3, 0, 10};
    // Checks the place, calculates the frame again and checks once more. A position in which the
    // formula was counted twice, or not at all, would jump by 3 at the second look.
    const auto isSeenAt = [this](const VN_Vector &position) {
        const bool isThere = near(camera->position, position);
        VN_sceneFrameUpdate(VN_frameCurrent);
        return isThere && near(camera->position, position);
    };
    VN_sceneFrameUpdate(VN_frameCurrent);
    ASSERT_TRUE(isSeenAt(shaken));
    inOneCommand([&] {
        EXPECT_TRUE(near(camera->position, shaken));
        drag(VN_dolly, gl::RIGHTMOUSE, 3, 9);
    });
    // The way is measured from the shaken place: 2.88 units along the line from the origin through
    // it.
    EXPECT_TRUE(isSeenAt(shaken + shaken * (9 * 0.32f / length(shaken))));
    EXPECT_EQ(1, VN_historyUndoRedo(VN_UNDO));
    EXPECT_TRUE(isSeenAt(shaken));
    // The formula names this camera, so it is removed before the camera is freed.
    VN_edRemoveElemExpressions(vn_currentDict(), elem, chapters::cameras, elem->index);
}

// Angles are stored in radians, and formulas read degrees. Rounding isn't an edit.
TEST_F(Navigation, RollsACameraThatAFormulaRolls)
{
    __VN_Elem *elem = vn_elementOf(camera);
    addFormula("CAM " + std::string(elem->listNode->name) + ".cmroll += 30");
    VN_sceneFrameUpdate(VN_frameCurrent);
    // Each command sets what should be seen, so the 30 degrees of the formula must not be added on
    // top. A hundred different angles bring out errors of the conversion between degrees and
    // radians.
    for (int i = 0; i < 100; ++i) {
        const float roll = 0.0123f * float(i);
        inOneCommand([&] { camera->rotation.z = roll; });
        ASSERT_NEAR(roll, camera->rotation.z, 1e-5);
    }
    VN_edRemoveElemExpressions(vn_currentDict(), elem, chapters::cameras, elem->index);
}

TEST_F(Navigation, TellsThatACameraGoesBackToItsPath)
{
    __VN_Model **path = vn_pathSlot(camera, VN_GRAF_CAMERA);
    *path = newModel("rail");
    VN_statusInitPath();
    VN_statusOpenFile();
    const auto isTold = [] { return vn_messagesOfRun().find("goes back to it") != std::string::npos; };
    // Comes first because the search covers all messages of the run: once the hint has been given,
    // its absence can't be tested any more.
    drag(VN_cameraRoll, gl::MIDDLEMOUSE, /*across=*/0, 5, 19, 9);
    EXPECT_FALSE(isTold()) << "a rolled camera stays on its path";
    drag(VN_tumbling, gl::LEFTMOUSE, 5, 4);
    EXPECT_TRUE(isTold());
    vn_statusCloseFile();
    VN_statusDeleteFile();
    *path = nullptr;
}

// The place under the pointer must stay there.
TEST_F(Navigation, TracksWithThePointer)
{
    // Both points start from the interest. The pointer goes from (10, 10) by (6, 3) to (16, 13),
    // and the same place in the scene must lie under it there.
    VN_Vector before = camera->interest, after;
    VN_screenToWorld(&pointer->view, 10, 10, &before);
    drag(VN_tracking, gl::LEFTMOUSE, 6, 3);
    after = camera->interest;
    VN_screenToWorld(&pointer->view, 16, 13, &after);
    EXPECT_TRUE(near(before, after));
    EXPECT_NEAR(camera->position.z, 10, 1e-4f);
}

TEST_F(Navigation, RollsByTheWayRoundTheCentre)
{
    // Two pixels from the centre, the direction is too uncertain to give an angle.
    drag(VN_cameraRoll, gl::LEFTMOUSE, 2, /*up=*/0); // too near
    EXPECT_EQ(0, camera->rotation.z);
    drag(VN_cameraRoll, gl::MIDDLEMOUSE, /*across=*/0, -8, 18, 18);
    const float clockwise = camera->rotation.z;
    EXPECT_GT(clockwise, 0);
    // The same way back at the right edge must turn the camera the other way.
    drag(VN_cameraRoll, gl::MIDDLEMOUSE, /*across=*/0, 8, 18, 10);
    EXPECT_LT(camera->rotation.z, clockwise);
}

TEST_F(Navigation, ZoomsOnThePointerWithinLimits)
{
    VN_zoomONCursor = 1;
    VN_Vector before = {}, after = {};
    VN_screenToWorld(&pointer->view, 15, 4, &before);
    // A drag without any movement: holding the button is enough to zoom in.
    drag(VN_doCam, gl::MIDDLEMOUSE, /*across=*/0, /*up=*/0);
    const float narrower = camera->fov;
    EXPECT_LT(narrower, 0.78f);
    EXPECT_EQ(VN_KEYMODE_NIL, VN_supraMode);
    // Returns to the first field of view, for which the point before was calculated.
    EXPECT_EQ(1, VN_historyUndoRedo(VN_UNDO));

    gl::setvaluator(gl::MOUSEX, 15, 0, 19);
    gl::setvaluator(gl::MOUSEY, 4, 0, 19);
    pointer->event.code = gl::MIDDLEMOUSE;
    // An empty script, so no button is held and each call below is a single click.
    gl::play({});
    VN_doCam(&pointer->event); // a click is a step
    VN_screenToWorld(&pointer->view, 15, 4, &after);
    EXPECT_TRUE(near(before, after));
    // More clicks than needed to reach the limit, so that going beyond it would show.
    for (int i = 0; i < 100; ++i)
        VN_doCam(&pointer->event);
    EXPECT_NEAR(camera->fov, 0.05f, 1e-5f);
    pointer->event.code = gl::RIGHTMOUSE;
    for (int i = 0; i < 200; ++i)
        VN_doCam(&pointer->event);
    EXPECT_NEAR(camera->fov, 2.1f, 1e-5f) << "a scene is still seen";
    VN_zoomONCursor = 0;
}

// The zoom must not depend on how fast the view is drawn.
TEST_F(Navigation, ZoomsByTheTimeThatTheButtonIsHeld)
{
    // Static, because the clock below is made of lambdas without captures, which can't reach local
    // variables.
    static double now, pass;
    for (const double each : {0.01, 0.05}) {
        now = 0;
        pass = each;
        // Time passes only when it is asked for, a quarter of a pass at each question, so the
        // result doesn't depend on the speed of the machine.
        const irix::Clock former = irix::setClock({[] { return now += pass / 4; }, [](double) {}});
        camera->fov = 0.5f;
        gl::setvaluator(gl::MOUSEX, 10, 0, 19);
        gl::setvaluator(gl::MOUSEY, 10, 0, 19);
        gl::play({gl::polls(1), gl::press(gl::RIGHTMOUSE), gl::polls(100), gl::release(gl::RIGHTMOUSE)});
        gl::getbutton(gl::RIGHTMOUSE);
        pointer->event.code = gl::RIGHTMOUSE;
        VN_doCam(&pointer->event);
        const double seconds = now;
        irix::setClock(former);
        // The field of view doubles each second, so its logarithm to base 2 is the time. It stops
        // at 2.1, and log2(2.1 / 0.5) is 2.07.
        EXPECT_NEAR(std::log2(camera->fov / 0.5f), std::min(seconds, 2.07), 0.5) << pass;
    }
}

TEST_F(Navigation, DragsAFlatViewLikePaper)
{
    VN_GridDef grid = {};
    VN_Camera top = pointer->camera;
    top.viewType = VN_VIEW_TOP;
    top.position = {0, 10, 0};
    // In a flat view this is a width. With 19 units for valuators from 0 to 19, one pixel is one
    // unit.
    top.fov = 19;
    pointer->view.camera = &top;
    pointer->view.grid = &grid;
    drag(VN_doCam, gl::LEFTMOUSE, 5, 3);
    // The paper follows the hand, so the camera goes the other way: 5 to the right give -5 in x,
    // and 3 upward give +3 in z. The interest moves along, so the view isn't tilted.
    EXPECT_TRUE(near(top.position, {-5, 10, 3}));
    EXPECT_TRUE(near(top.interest, {-5, 0, 3}));

    grid.snap[0] = 1;
    grid.snapStep[0] = 4;
    // With a grid step of 4, the 5 pixels snap to 4, and x goes from -5 to -9.
    drag(VN_doCam, gl::LEFTMOUSE, 5, /*up=*/0);
    EXPECT_TRUE(near(top.position, {-9, 10, 3}));
}
