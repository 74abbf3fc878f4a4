// How a view shows its scene: as lines in the main window, or in full colour in a window of its own

#include "editor/view/display_modes.h"

#include <stdint.h>

#include "core/database/elemdict.h"
#include "core/database/playctrl.h"
#include "core/dialog/menu.h"
#include "core/matter/camera.h"
#include "core/model/graflist/gprops.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/hardware.h"
#include "core/system/process.h"
#include "core/system/status.h"
#include "draw/gl_definitions.h"
#include "draw/gl_layer.h"
#include "draw/planes.h"
#include "editor/ui/menu.h"
#include "editor/ui/status.h"
#include "editor/view/depth_cue.h"
#include "editor/view/draw_over.h"
#include "editor/view/fastplay.h"
#include "editor/view/layout.h"
#include "editor/view/refresh.h"
#include "editor/view/settings.h"
#include "editor/view/shading_dialog.h"
#include "editor/view/view.h"
#include "platform/gl/detail.h"
#include "platform/gl/gl.h"

// Switches a view between lines in the main window and the displays that have a GL window of their
// own. VN_dispModeToggle does the switching: leave() takes the present display apart, enter() sets
// up the wanted one, and if that fails enter() is called again for the former display. Both go by
// view->displayType, so it has to match what is set up at that moment. view->glWindow is -1 while
// the view has no window, and view->altDisplayType keeps the display to flip back to. The mouse
// handlers pick a display or open the dialog for its settings.
int32_t VN_optionRotoscopy = 1;

// The test takes VN_DISPLAY_WIRE and VN_DISPLAY_MATTE as the two ends of the known types, so a
// type added outside them would be refused here.
int VN_dispModeConvert(__VN_Grafport *, VN_DisplayType type)
{
    if (type >= VN_DISPLAY_WIRE && type <= VN_DISPLAY_MATTE)
        return type;
    vn_printMessage(VN_SEVERITY_ERROR, "Display mode unknown: %d", int(type));
    return VN_DISPLAY_WIRE;
}

// A request for 0 is only a proposal: the loop sets the flag to 1 again as soon as it finds a view
// that still has a window. With a nonzero value the loop ends before its first step.
void VN_rgbActiveSet(int on)
{
    VN_rgbActive = on;
    for (__VN_Grafport *view = nullptr; !VN_rgbActive && VN_windowGetNext(&view);)
        if (view->glWindow != -1)
            VN_rgbActive = 1;
}

// ---- The view's own window ----

void VN_dispModeWindOpen(__VN_Grafport *view, int windowMode)
{
    if (VN_sysid <= 0)
        return;

    // The new window becomes a child of the main window, and winposition below places it by the
    // view's viewport.
    gl::winset(VN_sysid);
    view->glWindow = gl::swinopen(VN_sysid);
    // The rest of the code compares glWindow with -1 alone, so a failure is stored as exactly that
    // value. Callers must test it, since nothing is returned.
    if (view->glWindow < 0) {
        view->glWindow = -1;
        return;
    }
    VN_rgbActive = 1;
    const VN_Irect &area = view->viewport;
    gl::winposition(area.xmin, area.xmax, area.ymin, area.ymax);
    gl::reshapeviewport();

    const bool isDouble = windowMode == VN_WINDOW_DOUBLE || windowMode == VN_WINDOW_DOUBLE2;
    // VN_WINDOW_PICTURE is stored as VN_WINDOW_SINGLE: bufferMode tells how the window is
    // buffered, not whether a picture lies behind the lines.
    view->bufferMode = isDouble ? windowMode : VN_WINDOW_SINGLE;
    // RGBmode, doublebuffer and the buffer sizes are only requests until gconfig, so they all have
    // to come before it.
    gl::RGBmode();
    if (isDouble) {
        gl::doublebuffer();
        gl::zbsize(24);
        gl::stensize(1);
        gl::acsize(gl::getgdesc(gl::GD_BITS_ACBUF));
    }
    gl::overlay(VN_olbitPlanes);
    gl::gconfig();
    // The overlay planes are configured separately, in their own draw mode. Normal mode has to be
    // back before the clearing below, which is meant for the normal planes.
    if (VN_olbitPlanes > 4) {
        gl::drawmode(gl::OVERDRAW);
        gl::doublebuffer();
        gl::gconfig();
        gl::drawmode(gl::NORMALDRAW);
    }
    // The depth range depends on the configuration that was granted, so it can be asked for only
    // after gconfig.
    gl::lsetdepth(gl::getgconfig(gl::GC_ZMIN), gl::getgconfig(gl::GC_ZMAX));
    gl::cpack(0);
    gl::clear();
    gl::swapbuffers();
}

// Makes the main window current again, so that later GL calls don't go to a deleted window. The
// view isn't known here: the caller has to reset its glWindow.
void VN_displayWindowClose(int window)
{
    gl::winclose(window);
    gl::winset(VN_sysid);
}

void VN_displayModeClose(__VN_Grafport *view)
{
    if (view->glWindow != -1)
        VN_displayWindowClose(view->glWindow);
    view->glWindow = -1;
    view->bufferMode = VN_WINDOW_CLOSED;
    // This has to follow the reset of glWindow, or the search in VN_rgbActiveSet would find this
    // view and keep the flag on.
    VN_rgbActiveSet(/*on=*/0);
}

// The view's window must be open. Smooth lines carry their coverage in alpha and are blended with
// what lies below; the factors one and zero simply overwrite it. The window that was current
// before is current again afterwards.
void VN_displaySetHardAliasing(__VN_Grafport *view, int on)
{
    const int window = gl::winget();
    gl::winset(view->glWindow);
    gl::blendfunction(on ? gl::BF_SA : gl::BF_ONE, on ? gl::BF_MSA : gl::BF_ZERO);
    gl::linesmooth(on ? gl::SML_ON : gl::SML_OFF);
    gl::winset(window);
}

// ---- Entering ----

// Materials, lights and textures are defined for each window, and deleted with it.
static void beginShading(__VN_Grafport *view)
{
    // The definitions below go to the current window, so the view's own window has to be selected
    // first.
    gl::winset(view->glWindow);
    gl::mmode(gl::MVIEWING);
    gl::zbuffer(1);
    gl::zclear();
    VN_txtDisableDirtyReset(/*on=*/1);
    if (VN_ElemDict *dict = vn_currentDict()) {
        VN_glStateInit(dict, view->gprops);
        if (view->gprops->texture.active)
            VN_txtDefineAll(dict, view->gprops); // other windows keep theirs and needn't read them again
    }
    VN_txtDisableDirtyReset(/*on=*/0);
    VN_stopActivity();
}

// Has to run while the window still exists, which is why leave() calls it before backToWire().
void vn_endShading(__VN_Grafport *view)
{
    gl::winset(view->glWindow);
    VN_txtDisableDirtyReset(/*on=*/1);
    if (VN_ElemDict *dict = vn_currentDict())
        VN_resetGL(dict, view->gprops);
    VN_txtDisableDirtyReset(/*on=*/0);
}

// displayType changes only once the window is open. After a failure it is still what leave() made
// it, and VN_dispModeToggle can go back from there.
static bool enterShaded(__VN_Grafport *view, VN_DisplayType display)
{
    if (!view->visible)
        return false;
    VN_dispModeWindOpen(view, VN_WINDOW_DOUBLE);
    if (view->glWindow == -1)
        return false;
    gl::finepixels();
    view->displayType = display;
    beginShading(view);
    return true;
}

static bool enterDepth(__VN_Grafport *view)
{
    // Opening a second window would overwrite the number of the first in glWindow, and the first
    // could then no longer be closed.
    if (!view->visible || view->glWindow != -1)
        return false;
    VN_dispModeWindOpen(view, VN_WINDOW_DOUBLE);
    if (view->glWindow == -1)
        return false;
    gl::finepixels();
    view->displayType = VN_DISPLAY_DEPTH;
    const VN_DepthCue &cue = view->depthCue;
    // The background colour is cleared and swapped to the front at once, so that the window
    // doesn't stay black until the first drawing.
    gl::RGBcolor(short(cue.dcRed), short(cue.dcGreen), short(cue.dcBlue));
    gl::clear();
    gl::swapbuffers();
    gl::mmode(gl::MVIEWING);
    gl::depthcue(1);
    gl::zbuffer(1);
    gl::zclear();
    VN_displaySetHardAliasing(view, cue.dcAntialias);
    VN_depthcueValidateNearFar(view);
    return true;
}

static bool enterGhost(__VN_Grafport *view)
{
    if (!view->visible)
        return false;
    VN_dispModeWindOpen(view, VN_WINDOW_DOUBLE);
    if (view->glWindow == -1)
        return false;
    gl::finepixels(gl::ALL_LINES);
    view->displayType = VN_DISPLAY_GHOST;
    view->ghost.ghActive = 1;
    VN_fastPlaySet(/*on=*/1);
    return true;
}

static bool ensurePictureBehind(__VN_Grafport *view)
{
    // Messages are held back during this test, because a missing picture is no error here: the
    // dialog then asks for one. Cancelling the dialog makes the result false.
    VN_pictDisplayError(/*on=*/0);
    const bool valid = VN_dovPictValid(view, /*header=*/nullptr);
    VN_pictDisplayError(/*on=*/1);
    return valid || VN_dialogDrawOver(view);
}

static bool enterOverPicture(__VN_Grafport *view)
{
    if (!VN_playBackRun)
        vn_windowFrameRedraw(view);
    if (view->camera->viewType == VN_VIEW_PERSPECTIVE)
        vn_dovCamReset(view->camera); // a zoom to a rectangle was for the lines alone
    VN_dovPictSetPos(view);
    // The window is opened with the size of view->viewport, so the viewport has to be fitted to
    // the picture before that.
    VN_dovSetViewport(view);
    VN_dispModeWindOpen(view, VN_WINDOW_PICTURE);
    if (view->glWindow == -1)
        return false;
    view->displayType = VN_DISPLAY_ROTO_W;
    view->rotoSettings.dovShown = INT32_MAX; // forces a new drawing
    return true;
}

// Turns the open window of lines over a picture into a double-buffered one with depth, without
// closing it. altDisplayType is set for direct callers; VN_dispModeToggle replaces it afterwards,
// so that after a switch from lines straight to surfaces over a picture it is VN_DISPLAY_WIRE.
void VN_drawOver2ShadeDo(__VN_Grafport *view)
{
    const int window = gl::winget();
    gl::winset(view->glWindow);
    view->altDisplayType = VN_DISPLAY_ROTO_W;
    view->displayType = VN_DISPLAY_ROTO_SH;
    view->bufferMode = VN_WINDOW_DOUBLE;
    gl::doublebuffer();
    gl::gconfig();
    // Index 0 is transparent in overlay planes, so clearing with it uncovers the normal planes.
    gl::drawmode(VN_overplane);
    gl::color(0);
    gl::clear();
    gl::mswapbuffers(gl::OVERDRAW); // both overlay buffers have to be cleared
    gl::clear();
    gl::drawmode(gl::NORMALDRAW);
    gl::lsetdepth(/*zNear=*/0, VN_zbufferMax);
    beginShading(view);
    gl::winset(window);
}

// Expects that leave() has run with the same display, so that the view shows plain lines or,
// between the two picture displays, lines over a picture.
static bool enter(__VN_Grafport *view, VN_DisplayType display)
{
    switch (display) {
    case VN_DISPLAY_SHADE:
    case VN_DISPLAY_MATTE:
        return enterShaded(view, display);
    case VN_DISPLAY_DEPTH:
        return enterDepth(view);
    case VN_DISPLAY_GHOST:
        return enterGhost(view);
    case VN_DISPLAY_ROTO_W:
        // Coming from surfaces over a picture, leave() has already turned the window back to
        // lines, and nothing is left to open.
        return view->displayType == VN_DISPLAY_ROTO_W || enterOverPicture(view);
    case VN_DISPLAY_ROTO_SH:
        if (view->displayType != VN_DISPLAY_ROTO_W && !enterOverPicture(view))
            return false;
        VN_drawOver2ShadeDo(view);
        return true;
    case VN_DISPLAY_WIRE:
        return true;
    }
    return false;
}

// ---- Leaving ----

static void backToWire(__VN_Grafport *view)
{
    VN_displayModeClose(view);
    view->displayType = VN_DISPLAY_WIRE;
}

static void leavePicture(__VN_Grafport *view)
{
    backToWire(view);
    vn_releaseDrawOver(view);
    if (view->camera->viewType == VN_VIEW_PERSPECTIVE) {
        vn_dovCamReset(view->camera);
        vn_doRestoreFormat(view);
    }
    // The viewport was fitted to the picture on entering, so the view's ordinary one has to be
    // fetched again.
    VN_getWindowViewport(view);
}

// Leaves the present display. Lines over a picture and surfaces over a picture share a window, which stays open between
// them.
static void leave(__VN_Grafport *view, VN_DisplayType next)
{
    switch (view->displayType) {
    case VN_DISPLAY_WIRE:
        return;
    case VN_DISPLAY_SHADE:
    case VN_DISPLAY_MATTE:
        vn_endShading(view);
        return backToWire(view);
    case VN_DISPLAY_GHOST:
        backToWire(view);
        return vn_ghostRelease(view);
    case VN_DISPLAY_DEPTH:
        return backToWire(view);
    case VN_DISPLAY_ROTO_SH:
        vn_endShading(view);
        // Undoes the buffers, matrix mode and depth test of VN_drawOver2ShadeDo. From surfaces to
        // lines over a picture the window stays; towards VN_DISPLAY_SHADE, for example,
        // leavePicture() then closes it and enterShaded() opens a new one.
        gl::singlebuffer();
        gl::gconfig();
        gl::mmode(gl::MSINGLE);
        gl::zbuffer(0);
        view->displayType = VN_DISPLAY_ROTO_W;
        if (next != VN_DISPLAY_ROTO_W)
            leavePicture(view);
        return;
    case VN_DISPLAY_ROTO_W:
        if (next != VN_DISPLAY_ROTO_SH)
            leavePicture(view);
        return;
    }
}

int VN_dispModeToggle(__VN_Grafport *view, int mode)
{
    if (VN_standaloneRenderer || !view || !view->active || VN_sysid <= 0)
        return 0;

    const VN_DisplayType former = view->displayType;
    auto wanted = static_cast<VN_DisplayType>(mode);
    if (former == wanted) {
        // Without this, a view with lines whose altDisplayType is also VN_DISPLAY_WIRE could never
        // be flipped. The first middle click changes only altDisplayType, the second one shows the
        // shaded display.
        if (former == VN_DISPLAY_WIRE)
            view->altDisplayType = VN_DISPLAY_SHADE;
        return 0;
    }

    const bool isOverPicture = wanted == VN_DISPLAY_ROTO_W || wanted == VN_DISPLAY_ROTO_SH;
    if (isOverPicture && !ensurePictureBehind(view)) // checked first: cancelling leaves the view as it is
        return 0;

    VN_cursorChange(VN_CURSOR_BUSY);
    leave(view, wanted);
    const bool entered = enter(view, wanted);
    // By now leave() has taken the former display apart, so it has to be built anew and the view
    // redrawn.
    if (!entered) {
        enter(view, former);
        VN_refreshSystem(view, /*list=*/nullptr, VN_REFRESH_CLEAR | VN_REFRESH_ALL);
    }
    VN_cursorChange(VN_CURSOR_NORMAL);
    // Two middle clicks lead back to the start: from lines to shaded, altDisplayType becomes
    // VN_DISPLAY_WIRE, which the next click asks for.
    if (entered)
        view->altDisplayType = former;
    gl::winset(VN_sysid);
    return entered;
}

// ---- The view's gadget and menu ----

int VN_displayModeHandle(__VN_Grafport *view, VN_Event *event)
{
    if (event->code == gl::MIDDLEMOUSE)
        return VN_dispModeToggle(view, VN_dispModeConvert(view, view->altDisplayType));
    if (event->code != gl::LEFTMOUSE || !view->displayMenu || !view->active)
        return 0;

    // The entries of the menu are numbered by VN_DisplayType, so a type serves as an entry here
    // and the chosen entry as a type below.
    for (int entry = VN_DISPLAY_WIRE; entry <= VN_DISPLAY_MATTE; ++entry)
        VN_setMenuFlag(view->displayMenu, entry, /*check=*/0);
    VN_setMenuFlag(view->displayMenu, view->displayType, /*check=*/1);
    const bool hasPictures = view->camera->viewType != VN_VIEW_ORTHOGRAPHIC && VN_optionRotoscopy;
    for (const int entry : {VN_DISPLAY_ROTO_W, VN_DISPLAY_ROTO_SH})
        VN_setMenuGhost(view->displayMenu, entry, !hasPictures);

    const int chosen = VN_popupList(view, view->displayMenu);
    // A result outside the types, or the display already shown, changes nothing.
    const bool isOther =
        chosen >= VN_DISPLAY_WIRE && chosen <= VN_DISPLAY_MATTE && chosen != view->displayType;
    return isOther && VN_dispModeToggle(view, chosen);
}

// The window has the size of the old picture, so the display is left and entered again to fit the
// new one. Both switches overwrite altDisplayType: with surfaces over a picture and
// VN_DISPLAY_SHADE to flip to, it would end as VN_DISPLAY_WIRE. It is therefore put back.
static bool choosePicture(__VN_Grafport *view)
{
    if (!VN_dialogDrawOver(view))
        return false;
    const VN_DisplayType display = view->displayType;
    const VN_DisplayType other = view->altDisplayType;
    VN_dispModeToggle(view, VN_DISPLAY_WIRE);
    VN_dispModeToggle(view, display);
    view->altDisplayType = other;
    return true;
}

int VN_displayModeSetup(__VN_Grafport *view, VN_Event *event)
{
    // The codes of the three mouse buttons follow each other from right to left, so this lets any
    // button through and nothing else.
    if (event->code < gl::RIGHTMOUSE || event->code > gl::LEFTMOUSE)
        return 0;

    switch (view->displayType) {
    case VN_DISPLAY_SHADE:
    case VN_DISPLAY_MATTE:
        VN_dialogHardShade(view->gprops);
        return 1;
    case VN_DISPLAY_ROTO_W:
    case VN_DISPLAY_ROTO_SH:
        return choosePicture(view);
    case VN_DISPLAY_DEPTH:
        return VN_dialogDepthcue(view);
    case VN_DISPLAY_GHOST:
        return vn_dialogGhostFrame(view);
    case VN_DISPLAY_WIRE:
        return 0;
    }
    return 0;
}
