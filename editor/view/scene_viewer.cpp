/*
 * Runs a dialog that shows a scene through a camera the user can move with the mouse. VN_viewer
 * fills the static viewer state, which all functions share, and puts the borrowed camera and the
 * playbox back at the end. In between, runDialog opens the dialog, whose change hook drawPicture
 * opens the picture's window at the first drawing, and handleEvents passes clicks to clicked and
 * navigate until a button closes it. Whatever changes the picture ends in draw. As the state
 * exists once, only one viewer can run at a time.
 */
#include "editor/view/scene_viewer.h"
#include "platform/gl/gl.h"

#include <cmath>
#include <initializer_list>
#include <numbers>

#include "core/anim/updlist.h"
#include "core/database/elemdict.h"
#include "core/database/playctrl.h"
#include "core/matter/camera.h"
#include "core/model/graflist.h"
#include "core/model/graflist/display_triangles.h"
#include "core/model/graflist/gprops.h"
#include "core/model/on_scene.h"
#include "core/model/present_frame.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/status.h"
#include "core/system/temporary_value.h"
#include "core/system/thread.h"
#include "core/system/vector_operators.h"
#include "dialogs/scene_viewer.h"
#include "draw/gl_definitions.h"
#include "draw/gl_layer.h"
#include "draw/scene_draw.h"
#include "editor/ui/canvas/play_box.h"
#include "editor/ui/dialog/colour_fields.h"
#include "editor/ui/dialog/event.h"
#include "editor/ui/dialog/run_dialog.h"
#include "editor/ui/keymode.h"
#include "editor/ui/status.h"
#include "editor/view/refresh.h"

using enum dialogs::scene_viewer::Item;

static struct {
    // Set only while a viewer runs: VN_viewer refuses to start a second one, and
    // VN_viewerUpdateScene does nothing when it is null.
    VN_ElemDict *scene = nullptr;
    int dictIndex = -1, grafIndex = -1; // indices in VN_elemDicts and VN_grafLists
    VN_ViewerFunc callback = nullptr;
    // Negative while the picture has no window. After the first drawing of the dialog, this is
    // also how runDialog learns whether opening worked.
    int window = -1;
    // A bare element around the borrowed camera, because the functions that move a camera take an
    // element.
    __VN_Elem camera = {};
    // Both keep their values after the dialog closes, so the next viewer starts with the user's
    // last choices.
    VN_GraphicProps look = {};
    VN_GpropsGbl shared = VN_gpropsGblDef;
} viewer;

VN_ElemDict *VN_viewerGetScene()
{
    return viewer.scene;
}

static int dictIndexOf(const VN_ElemDict *scene)
{
    // A slot of the table may be unused, so its existence is tested before the pointer is
    // compared.
    for (int i = 0; i < VN_nbElemDicts; ++i)
        if (VN_elemdictExists(i) && VN_elemDicts[i] == scene)
            return i;
    return -1;
}

// The scene's graph list is the one that has the node of one of its models.
static int grafIndexOf(VN_ElemDict *scene)
{
    // The lookup goes by data and type, so the result is also compared with the node itself:
    // another list may have its own node for the same data. The first model with a match decides.
    for (const __VN_Elem *elem : vn_liveElements(scene->chapters[chapters::models]))
        if (const __VN_GrafNode *node = elem->grafNode)
            for (int list = 0; list < VN_nbGrafLists; ++list)
                if (VN_findGlData(&VN_grafLists[list], node->data, node->type) == node)
                    return list;
    // Without models, or if no list has their nodes, the current list has to do.
    return VN_procData->grafIndex;
}

static void draw()
{
    // Holds until the end of the function, so the callback and the drawing both run with the
    // viewer's scene selected. Callers may already hold such an object.
    const vn_OnScene scene(viewer.dictIndex, viewer.grafIndex);
    const int window = gl::winget();
    gl::winset(viewer.window);
    VN_Camera *camera = vn_cameraOf(&viewer.camera);
    // Before the clearing and drawing, so that what the callback changes in the scene or camera
    // shows in this very picture.
    if (viewer.callback)
        viewer.callback(viewer.scene, camera, VN_frameCurrent);
    VN_glClear(&viewer.look);
    VN_sceneDrawAntialias(viewer.scene, camera, &viewer.look);
    VN_stopActivity();
    gl::swapbuffers();
    // The window that was current before is selected again, since draw is called from many places,
    // also during the dialog's own drawing.
    gl::winset(window);
}

void VN_viewerUpdateScene(int frame)
{
    if (!viewer.scene || viewer.window < 0)
        return;
    const vn_OnScene scene(viewer.dictIndex, viewer.grafIndex);
    // Set before draw, which passes it to the callback.
    VN_frameCurrent = frame;
    // Scene time is in seconds: with a rate of 24, frame 12 is 0.5. The cast avoids an integer
    // division, which would give 0.
    VN_sceneUpdate(float(frame) / VN_frameRate);
    draw();
}

// ---- Mouse and keys ----

static constexpr float PI = std::numbers::pi_v<float>;

static int heldButton()
{
    // If several buttons are down, left goes before middle and middle before right. The 0 for none
    // ends the loop in navigate.
    for (const int button : {gl::LEFTMOUSE, gl::MIDDLEMOUSE, gl::RIGHTMOUSE})
        if (gl::getbutton(button))
            return button;
    return 0;
}

// across and up are fractions of the picture's width and height.
static void moveFreely(int button, float across, float up)
{
    // Needed for the dolly, whose amount grows with the distance to the point of interest: at a
    // distance of 100, a drag up by a tenth of the picture gives -20. So the mouse feels the same
    // in small and large scenes.
    const VN_Camera *camera = vn_cameraOf(&viewer.camera);
    // A drag across the whole width is a full turn, one over the whole height half a turn.
    if (button == gl::LEFTMOUSE)
        VN_camOrbit(viewer.scene, &viewer.camera, 2 * PI * across, PI * up);
    else if (button == gl::MIDDLEMOUSE)
        VN_camPan(viewer.scene, &viewer.camera, across, up);
    else
        VN_camDolly(viewer.scene, &viewer.camera, -2 * length(camera->position - camera->interest) * up);
}

// A held key chooses the move. The mouse button then chooses its direction or speed.
static void move(int button, float across, float up)
{
    if (VN_isSupraModeValid(VN_KEYMODE_ORBIT)) {
        // The left button turns both ways, the middle one only up and down, the right one only
        // sideways.
        VN_camOrbit(viewer.scene, &viewer.camera, button == gl::MIDDLEMOUSE ? 0 : 2 * PI * across,
                    button == gl::RIGHTMOUSE ? 0 : PI * up);
    } else if (VN_isSupraModeValid(VN_KEYMODE_DOLLY)) {
        // World units for a drag over the whole picture. The larger of the two movements counts,
        // with its sign: with the middle button, 0.1 across and -0.3 up give -15.
        const float speed = button == gl::LEFTMOUSE ? 10 : button == gl::MIDDLEMOUSE ? 50 : 200;
        VN_camDolly(viewer.scene, &viewer.camera, speed * (std::fabs(up) < std::fabs(across) ? across : up));
    } else if (!VN_isSupraModeValid(VN_KEYMODE_ZOOM)) {
        moveFreely(button, across, up);
    } else if (button == gl::LEFTMOUSE) {
        // With the ZOOM key, the left button pans. The other two do nothing here, because zoom
        // handles them.
        VN_camPan(viewer.scene, &viewer.camera, across, up);
    }
}

// Zooms by one step. It is called for as long as the button is held, whether the mouse moves or not.
static bool zoom(int button)
{
    // The result tells navigate whether the view changed and must be drawn although the mouse
    // stood still.
    if (button == gl::LEFTMOUSE || !VN_isSupraModeValid(VN_KEYMODE_ZOOM))
        return false;
    VN_camZoom(viewer.scene, &viewer.camera, button == gl::MIDDLEMOUSE);
    // Sets the pace of the steps while the button stays down.
    vn_waitToRepeat();
    return true;
}

static void navigate(const VN_Irect &area)
{
    // Remembered because a drag may switch textures off to draw faster. The user's setting returns
    // at the end.
    const int textures = viewer.look.texture.active;
    // The three buttons are in the order of the values of VN_GraphicProps::optimize
    if (viewer.look.optimize == NO_TEXTURES - EVERYTHING)
        viewer.look.texture.active = 0;
    else if (viewer.look.optimize == NO_SHADING - EVERYTHING)
        viewer.look.material.shade = 0;

    int x = gl::getvaluator(gl::MOUSEX), y = gl::getvaluator(gl::MOUSEY);
    // Polls the mouse itself until all buttons are up, so the dialog gets no events during a drag.
    while (const int button = heldButton()) {
        const int nowX = gl::getvaluator(gl::MOUSEX), nowY = gl::getvaluator(gl::MOUSEY);
        // Waits for the screen's next refresh, so that the loop doesn't spin faster than a picture
        // can be shown.
        gl::gsync();
        const bool moved = nowX != x || nowY != y;
        // The edges belong to the area, hence the + 1: from 100 to 499 there are 400 pixels, and
        // 40 of them are 0.1.
        if (moved)
            move(button, float(nowX - x) / float(area.xmax - area.xmin + 1),
                 float(nowY - y) / float(area.ymax - area.ymin + 1));
        // zoom has to come first in the condition: after a test of moved, it would be skipped
        // whenever the mouse moves.
        if (!zoom(button) && !moved)
            continue;
        x = nowX;
        y = nowY;
        draw();
    }

    viewer.look.texture.active = textures;
    // Can be a constant, as shading is on outside a drag: resetLook sets it and no button changes
    // it.
    viewer.look.material.shade = 1;
    // Once more in full quality, also after a click without any movement.
    draw();
}

static void frameAll()
{
    const vn_OnScene scene(viewer.dictIndex, viewer.grafIndex);
    VN_camFit(viewer.scene, &viewer.camera, /*elem=*/nullptr, chapters::models, /*selectedOnly=*/0);
    draw();
}

static void obeyKeys()
{
    // handleEvents calls this whenever an event belongs to no item, so a held key acts again each
    // time.
    if (VN_isSupraModeValid(VN_KEYMODE_FRAME))
        frameAll();
    else if (VN_isSupraModeValid(VN_KEYMODE_REFRESH_SCENE))
        VN_viewerUpdateScene(VN_frameCurrent);
}

// ---- The dialog ----

static void ghostTextures(__VN_Dialog *dialog)
{
    // These items matter only when textures are drawn.
    for (const int item : {MODULATE, DECAL, BLENDING_LABEL, TILING_LABEL, ONCE, TILED, LOCAL_LABEL,
                           LOCAL_FIRST, GLOBAL_FIRST, LOCAL_OVER_GLOBAL_LABEL})
        VN_setStateGhost(dialog, item, !viewer.look.texture.active);
}

static void showSettings(__VN_Dialog *dialog)
{
    // The settings are stored as offsets from the first button of a group, so the item numbers in
    // a group must stay consecutive: a blending of 1 selects the item after MODULATE. clicked does
    // the reverse.
    vn_chooseRadio(dialog, std::initializer_list<int>{MODULATE, DECAL}, MODULATE + viewer.shared.blending);
    vn_chooseRadio(dialog, std::initializer_list<int>{ONCE, TILED}, ONCE + viewer.shared.tiling);
    vn_chooseRadio(dialog, std::initializer_list<int>{EVERYTHING, NO_TEXTURES, NO_SHADING},
                   EVERYTHING + viewer.look.optimize);
    vn_chooseRadio(dialog, std::initializer_list<int>{LOCAL_FIRST, GLOBAL_FIRST},
                   viewer.shared.lclOverGlobal ? LOCAL_FIRST : GLOBAL_FIRST);
    VN_setStateItem(dialog, TEXTURES, viewer.look.texture.active);
    VN_setStateItem(dialog, ICONS, viewer.look.icons);
    ghostTextures(dialog);
}

static void clicked(__VN_Dialog *dialog, int item, const VN_Irect &area)
{
    // The picture changes no setting, so the reset of textures below is skipped for it.
    if (item == PICTURE)
        return navigate(area);
    if (item == MODULATE || item == DECAL)
        viewer.shared.blending = item - MODULATE;
    else if (item == ONCE || item == TILED)
        viewer.shared.tiling = item - ONCE;
    else if (item >= EVERYTHING && item < EVERYTHING + 3)
        viewer.look.optimize = item - EVERYTHING;
    else if (item == LOCAL_FIRST || item == GLOBAL_FIRST)
        viewer.shared.lclOverGlobal = item == LOCAL_FIRST;
    else if (item == TEXTURES)
        viewer.look.texture.active = !viewer.look.texture.active;
    else if (item == ICONS)
        viewer.look.icons = !viewer.look.icons;
    else
        return;

    // Shows all settings again, as one click can alter other items: TEXTURES also ghosts or frees
    // the texture options.
    showSettings(dialog);
    const vn_OnScene scene(viewer.dictIndex, viewer.grafIndex);
    // Textures are defined per window, so the picture's window must be current before they are
    // reset.
    gl::winset(viewer.window);
    VN_txtReset(viewer.scene, &viewer.look);
    VN_cleanUpGlist(/*onlySelected=*/0); // display lists contain textures
    draw();
}

// The picture has a window of its own on the dialog's window, and is opened when that is there.
static int drawPicture(__VN_Dialog *dialog)
{
    // Only the first call opens the window; later ones just draw. If opening fails, the number
    // stays negative and nothing is drawn.
    if (viewer.window < 0) {
        const VN_Scroll &area = dialog->item(PICTURE);
        const int window = gl::winget();
        viewer.window = gl::swinopen(dialog->window);
        if (viewer.window < 0)
            return 0;
        // Item positions and the dialog's are in the same coordinates, but a subwindow is placed
        // relative to its parent: a dialog at 200 with an item at 220 gives 20.
        gl::winposition(area.x1 - dialog->x1, area.x2 - dialog->x1, area.y1 - dialog->y1,
                        area.y2 - dialog->y1);
        gl::reshapeviewport();
        gl::RGBmode();
        gl::doublebuffer();
        gl::zbsize(24);
        gl::stensize(1);
        // The modes and buffer sizes requested above take effect only with this call, so it must
        // come after them and before the drawing state is set up.
        gl::gconfig();
        gl::mmode(gl::MVIEWING);
        VN_glStateInit(viewer.scene, &viewer.look);
        gl::winset(window);
    }
    draw();
    return 1;
}

static void resetLook(VN_Camera *camera)
{
    // glbVar is null until this function has run once, and so marks the first viewer, which starts
    // with 1 for both. Later ones keep the user's choices, saved here because the whole structure
    // is cleared next.
    const int icons = viewer.look.icons, optimize = viewer.look.glbVar ? viewer.look.optimize : 1,
              textures = viewer.look.glbVar ? viewer.look.texture.active : 1;
    viewer.look = {};
    VN_GpropsInit(&viewer.look);
    // All assignments from here on must follow VN_GpropsInit, which sets up the same structure.
    viewer.look.stopFct = VN_stopFunction;
    viewer.look.glbVar = &viewer.shared;
    viewer.look.camera = camera;
    viewer.look.headLight = 1;
    viewer.look.material.shade = 1;
    viewer.look.icons = icons;
    viewer.look.optimize = optimize;
    viewer.look.texture.active = textures;
    viewer.look.texture.selected = 0;
    viewer.shared.wireBgOn = 1;
    // Taken from the main program at each start, so that changes made there since the last viewer
    // show.
    viewer.shared.wireBg = VN_GPROPS.wireBg;
    viewer.shared.palette = VN_GPROPS.palette;
}

// Handles events until a button closes the dialog.
static void handleEvents(__VN_Dialog *dialog)
{
    const VN_Scroll &area = dialog->item(PICTURE);
    for (int item = 0; item != OK && item != EXIT;) {
        const VN_Event *event = VN_dialogHandleEvent(dialog);
        // No event and an event of no interest both become 0, which leads to the held keys.
        item = event && event->type != VN_EVENT_DIALOG_NONE ? event->code : 0;
        // Items numbered above EXIT are the controls and the picture.
        if (item > EXIT)
            clicked(dialog, item, {area.x1, area.x2, area.y1, area.y2});
        else if (item <= 0)
            obeyKeys();
    }
}

static bool runDialog(VN_Camera *camera)
{
    const vn_UseRgbMode inRgb;
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return false;

    const VN_Scroll &area = dialog->item(PICTURE);
    // The ratio of the picture in pixels, edges included: 400 by 300 gives 1.33 before scaling. It
    // must be known before the first drawing.
    camera->aspect = float(area.x2 - area.x1 + 1) / float(area.y2 - area.y1 + 1) * camera->aspectScale;
    showSettings(dialog);
    // Set before the first drawing, since that call is what opens the picture's window.
    dialog->changeHook = drawPicture;
    VN_dialDraw(dialog, VN_DIALOG_FIRST_DRAWING);
    const bool opened = viewer.window >= 0;
    if (opened) {
        VN_viewerUpdateScene(VN_frameCurrent);
        if (viewer.dictIndex != VN_procData->dictIndex)
            frameAll(); // another scene may be out of view
        handleEvents(dialog);
        // Closed before the dialog, on whose window it lies.
        gl::winclose(viewer.window);
    }
    // viewer.window still holds the closed window's number here, so the hook must not run again.
    dialog->changeHook = nullptr;
    VN_dialogClose(dialog);
    return opened;
}

int VN_viewer(VN_ElemDict *scene, VN_ViewerFunc callback)
{
    VN_Camera *camera = VN_procData->camera;
    const int dictIndex = dictIndexOf(scene);
    // Refuses a scene that isn't in the table, a missing camera, a second viewer, or a start
    // without the main window.
    if (dictIndex < 0 || !camera || viewer.scene || VN_sysid <= 0)
        return 0;

    const vn_BackToPresentFrame present;
    int current, start, end, step;
    // Saved because the playback controls act on the viewer and may change these values meanwhile.
    VN_getPlaybox(&current, &start, &end, &step);
    viewer.scene = scene;
    viewer.dictIndex = dictIndex;
    viewer.grafIndex = grafIndexOf(scene);
    viewer.callback = callback;
    viewer.camera.data = camera;
    // Declared outside the block, whose end puts the camera and playbox mode back before the main
    // window is refreshed.
    bool opened;
    {
        const TemporaryValue former(*camera);         // the viewer uses the scene's camera
        const TemporaryValue mode(VN_playBoxMode, 1); // the playback buttons control the viewer
        VN_resetCamera(camera, VN_CAMERA_PERSPECTIVE);
        resetLook(camera);
        opened = runDialog(camera);
    }

    // The picture's window is closed, so a window that still exists has to become current. The
    // resets at the end also define their textures and materials here.
    gl::winset(VN_sysid);
    // Cleared before the playbox is put back: should that ask for an update, VN_viewerUpdateScene
    // returns at once instead of drawing in a closed window.
    viewer.window = -1;
    viewer.scene = nullptr;
    VN_setPlaybox(current, start, end, step);
    if (!opened) {
        VN_statusDisplayMessage("Error, cannot open Viewer", VN_SEVERITY_ERROR);
        return 0;
    }

    // Changes made in the viewer are defined in its window only: define them everywhere.
    VN_matReset(scene, &viewer.look);
    VN_txtReset(scene, &viewer.look);
    VN_sceneRefresh();
    return 1;
}
