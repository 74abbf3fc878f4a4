/*
 * Opens a dialog with a shaded picture of a scene, drawn in a GL window of its own, and moves the
 * camera while a mouse button is held over it. The state lies in viewer, which VN_viewer fills
 * before the dialog runs and resets afterwards. The dialog's change hook, drawPicture, opens the
 * GL window at its first call. Clicks either start the mouse loop in navigate or change a setting
 * and refresh the controls, and both ways end in draw. While it runs, VN_viewerUpdateScene can
 * show another frame from outside.
 */
#include "core/view/scene_viewer.h"

#include <cmath>
#include <initializer_list>

#include "core/anim/updlist.h"
#include "core/database/elemdict.h"
#include "core/database/playctrl.h"
#include "core/editors/playbox.h"
#include "core/graphic/draw_state.h"
#include "core/graphic/gl_definitions.h"
#include "core/graphic/gl_layer.h"
#include "core/graphic/gprops.h"
#include "core/matter/camera.h"
#include "core/model/current_scene.h"
#include "core/system/errors.h"
#include "core/ui/event.h"
#include "core/ui/status.h"
#include "core/view/settings/dialog.h"
#include "core/view/settings/settings.h"

enum : int {
    PICTURE = 3,
    MODULATE = 4,
    DECAL = 5,
    ONCE = 8,
    TILED = 9,
    FIRST_OPTIMIZE = 10, // what moves leave out: nothing, textures, shading
    TEXTURES = 14,
    ICONS = 15,
    LOCAL_FIRST = 17,
    GLOBAL_FIRST = 18
};

// A scene that isn't null marks the viewer as running, and a negative window means that nothing
// can be drawn yet. camera is only a wrapper, so that the camera functions get an element; its
// data points to a camera owned elsewhere.
static struct {
    VN_ElemDict *scene = nullptr;
    VN_ViewerFunc callback = nullptr;
    int window = -1;
    __VN_Elem camera = {};
    VN_GraphicProps look = {};
    VN_GpropsGbl shared = VN_gpropsGblDef;
} viewer;

VN_ElemDict *VN_viewerGetScene()
{
    return viewer.scene;
}

// The callback runs before the clear and the drawing, so that what it changes is in this same
// picture. The window that was current on entry is current again at the end.
static void draw()
{
    const int window = gl::winget();
    gl::winset(viewer.window);
    auto *camera = static_cast<VN_Camera *>(viewer.camera.data);
    if (viewer.callback)
        viewer.callback(viewer.scene, camera, VN_frameCurrent);
    VN_glClear(&viewer.look);
    VN_sceneDrawAntialias(viewer.scene, camera, &viewer.look);
    gl::swapbuffers();
    gl::winset(window);
}

void VN_viewerUpdateScene(int frame)
{
    if (!viewer.scene || viewer.window < 0)
        return;
    // Set before draw, which hands this number to the callback.
    VN_frameCurrent = frame;
    // Only the current scene is evaluated here; for another one, the callback is the place to
    // bring it to the frame. The time is in seconds: frame 36 at a rate of 24 gives 1.5.
    if (viewer.scene == vn_currentDict())
        VN_sceneUpdate(float(frame) / VN_frameRate);
    draw();
}

// ---- The mouse ----

static int heldButton()
{
    // With several buttons down the first in this order wins. The 0 below ends the loop in
    // navigate.
    for (const int button : {gl::LEFTMOUSE, gl::MIDDLEMOUSE, gl::RIGHTMOUSE})
        if (gl::getbutton(button))
            return button;
    return 0;
}

// across and up are fractions of the picture's width and height, so a drag has the same effect at
// any picture size. A quarter of the width orbits by 2 * pi * 0.25, a quarter turn.
static void move(int button, float across, float up)
{
    constexpr float halfTurn = 3.14159265f;
    const auto *camera = static_cast<const VN_Camera *>(viewer.camera.data);
    const VN_Vector sight = {camera->position.x - camera->interest.x, camera->position.y - camera->interest.y,
                             camera->position.z - camera->interest.z};
    // Scales the dolly, so that steps get finer near the interest: at distance 10, a drag up by a
    // quarter of the height gives -5, at distance 2 only -1.
    const float distance = std::sqrt(sight.x * sight.x + sight.y * sight.y + sight.z * sight.z);
    if (button == gl::LEFTMOUSE)
        VN_camOrbit(viewer.scene, &viewer.camera, 2 * halfTurn * across, halfTurn * up);
    else if (button == gl::MIDDLEMOUSE)
        VN_camPan(viewer.scene, &viewer.camera, across, up);
    else
        VN_camDolly(viewer.scene, &viewer.camera, -2 * distance * up);
}

// Keeps control until the buttons are released. Textures or shading are switched off meanwhile, as
// optimize says, to make the moving picture cheaper.
static void navigate(const VN_Irect &area)
{
    const int textures = viewer.look.texture.active;
    if (viewer.look.optimize == 1)
        viewer.look.texture.active = 0;
    else if (viewer.look.optimize == 2)
        viewer.look.material.shade = 0;

    int x = gl::getvaluator(gl::MOUSEX), y = gl::getvaluator(gl::MOUSEY);
    while (const int button = heldButton()) {
        const int nowX = gl::getvaluator(gl::MOUSEX), nowY = gl::getvaluator(gl::MOUSEY);
        // Waits for the next vertical retrace. It stands before the test for movement, so that a
        // resting pointer doesn't make the loop spin.
        gl::gsync();
        if (nowX == x && nowY == y)
            continue;
        // The bounds are inclusive, hence + 1: an area from 100 to 499 is 400 pixels wide, and 40
        // pixels of movement give 0.1.
        move(button, float(nowX - x) / float(area.xmax - area.xmin + 1),
             float(nowY - y) / float(area.ymax - area.ymin + 1));
        x = nowX;
        y = nowY;
        draw();
    }

    // The last picture is drawn with the full look again. Shading can be set to plain 1, since
    // beginLook starts with that and only this function changes it.
    viewer.look.texture.active = textures;
    viewer.look.material.shade = 1;
    draw();
}

// ---- The dialog ----

static void ghostTextures(__VN_Dialog *dialog)
{
    // These items belong to the texture settings and are ghosted while textures are off.
    for (const int item : {4, 5, 6, 7, 8, 9, 16, 17, 18, 19})
        VN_setStateGhost(dialog, item, !viewer.look.texture.active);
}

// Blending, tiling and optimize are stored as offsets from the first item of their group: blending
// 1 selects item 5, DECAL. clicked does the reverse, so the items of a group must stay
// consecutive.
static void showSettings(__VN_Dialog *dialog)
{
    vn_chooseRadio(dialog, std::initializer_list<int>{MODULATE, DECAL}, MODULATE + viewer.shared.blending);
    vn_chooseRadio(dialog, std::initializer_list<int>{ONCE, TILED}, ONCE + viewer.shared.tiling);
    vn_chooseRadio(dialog, std::initializer_list<int>{10, 11, 12}, FIRST_OPTIMIZE + viewer.look.optimize);
    vn_chooseRadio(dialog, std::initializer_list<int>{LOCAL_FIRST, GLOBAL_FIRST},
                   viewer.shared.lclOverGlobal ? LOCAL_FIRST : GLOBAL_FIRST);
    VN_setStateItem(dialog, TEXTURES, viewer.look.texture.active);
    VN_setStateItem(dialog, ICONS, viewer.look.icons);
    ghostTextures(dialog);
}

static void clicked(__VN_Dialog *dialog, int item, const VN_Irect &area)
{
    // Camera moves leave the settings alone and navigate has drawn already, so the texture reset
    // below is skipped.
    if (item == PICTURE)
        return navigate(area);
    if (item == MODULATE || item == DECAL)
        viewer.shared.blending = item - MODULATE;
    else if (item == ONCE || item == TILED)
        viewer.shared.tiling = item - ONCE;
    else if (item >= FIRST_OPTIMIZE && item < FIRST_OPTIMIZE + 3)
        viewer.look.optimize = item - FIRST_OPTIMIZE;
    else if (item == LOCAL_FIRST || item == GLOBAL_FIRST)
        viewer.shared.lclOverGlobal = item == LOCAL_FIRST;
    else if (item == TEXTURES)
        viewer.look.texture.active = !viewer.look.texture.active;
    else if (item == ICONS)
        viewer.look.icons = !viewer.look.icons;
    else
        return;

    showSettings(dialog);
    gl::winset(viewer.window);
    VN_txtReset(viewer.scene, &viewer.look);
    VN_cleanUpGlist(0); // display lists have textures in them
    draw();
}

// Once the dialog has its window, the picture lies in one of its own on it.
static int drawPicture(__VN_Dialog *dialog)
{
    // The window is opened once; later calls only redraw. After a failure it stays negative, and
    // the next call tries again.
    if (viewer.window < 0) {
        const VN_Scroll &area = dialog->items[PICTURE - 1];
        const int window = gl::winget();
        viewer.window = gl::swinopen(dialog->window);
        if (viewer.window < 0)
            return 0;
        // A subwindow is placed relative to its parent, but the item has the dialog's coordinates:
        // x1 340 in a dialog at 300 becomes 40.
        gl::winposition(area.x1 - dialog->x1, area.x2 - dialog->x1, area.y1 - dialog->y1,
                        area.y2 - dialog->y1);
        gl::reshapeviewport();
        gl::RGBmode();
        gl::doublebuffer();
        gl::zbsize(24);
        gl::stensize(1);
        // The modes and buffer sizes asked for above take effect only with this call, so new
        // requests belong before it.
        gl::gconfig();
        gl::mmode(gl::MVIEWING);
        VN_glStateInit(viewer.scene, &viewer.look);
        gl::winset(window);
    }
    draw();
    return 1;
}

// Icons, optimize and textures outlive a closed viewer, so they are read before look is wiped. A
// null glbVar tells the first run, which starts with optimize 1 and textures on. Blending and
// tiling persist as well, because shared is kept but for its palette.
static void beginLook(VN_Camera *camera)
{
    const int icons = viewer.look.icons, optimize = viewer.look.glbVar ? viewer.look.optimize : 1,
              textures = viewer.look.glbVar ? viewer.look.texture.active : 1;
    viewer.look = {};
    VN_GpropsInit(&viewer.look);
    viewer.look.glbVar = &viewer.shared;
    viewer.look.camera = camera;
    viewer.look.headLight = 1;
    viewer.look.inViewer = 1;
    viewer.look.material.shade = 1;
    viewer.look.icons = icons;
    viewer.look.optimize = optimize;
    viewer.look.texture.active = textures;
    viewer.look.texture.selected = 0;
    viewer.look.clearColor = VN_GPROPS.wireBg;
    viewer.shared.palette = VN_GPROPS.palette;
}

int VN_viewer(VN_ElemDict *scene, VN_ViewerFunc callback)
{
    VN_Camera *camera = VN_procData ? VN_procData->camera : nullptr;
    // A viewer that is already running refuses a second one, as there is only one state.
    if (!scene || !camera || viewer.scene || VN_sysid <= 0)
        return 0;

    const VN_Camera formerCamera = *camera; // the scene keeps its own view
    int current, start, end, step;
    // Playing in the viewer may move the play box, so its values are put back at the end.
    VN_getPlaybox(&current, &start, &end, &step);
    viewer.scene = scene;
    viewer.callback = callback;
    viewer.camera.data = camera;
    beginLook(camera);
    VN_playBoxMode = 1; // its buttons run the viewer

    bool opened = false;
    {
        const vn_RgbDialogs rgb;
        vn_runDialog(
            6000,
            [&](__VN_Dialog *dialog) {
                const VN_Scroll &area = dialog->items[PICTURE - 1];
                // The camera takes the proportions of the picture, inclusive bounds again: 400 by
                // 300 pixels give 1.33. The copy made above undoes this, too.
                camera->aspect = float(area.x2 - area.x1 + 1) / float(area.y2 - area.y1 + 1);
                showSettings(dialog);
                dialog->changeHook = drawPicture;
                // Stays false when the dialog never gets as far as this setup, which is how
                // failure is told below.
                opened = true;
            },
            [](__VN_Dialog *dialog, int item) {
                const VN_Scroll &area = dialog->items[PICTURE - 1];
                clicked(dialog, item, {area.x1, area.x2, area.y1, area.y2});
            },
            [](__VN_Dialog *) {});
    }

    if (viewer.window > 0)
        gl::winclose(viewer.window);
    gl::winset(VN_sysid);
    viewer.window = -1;
    // From here VN_viewerUpdateScene does nothing and VN_viewer can be called again.
    viewer.scene = nullptr;
    *camera = formerCamera;
    VN_playBoxMode = 0;
    VN_setPlaybox(current, start, end, step);
    if (!opened) {
        VN_statusDisplayMessage("Error, cannot open Viewer", VN_SEVERITY_ERROR);
        return 0;
    }
    VN_sceneRefresh();
    return 1;
}
