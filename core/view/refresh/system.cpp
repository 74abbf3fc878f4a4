// After each change the views are drawn again, each as its kind and its display type ask.

#include <vector>

#include "core/database/elemdict.h"
#include "core/database/playctrl.h"
#include "core/editors/dopesheet.h"
#include "core/editors/fcurve_editor.h"
#include "core/editors/playbox.h"
#include "core/editors/spreadsheet.h"
#include "core/graphic/gprops.h"
#include "core/graphic/graflist.h"
#include "core/matter/camera.h"
#include "core/model/current_scene.h"
#include "core/system/process.h"
#include "core/system/settings.h"
#include "core/ui/event.h"
#include "core/ui/keymode.h"
#include "core/view/main_window.h"
#include "core/view/over_picture.h"
#include "core/view/refresh.h"
#include "core/view/view.h"
#include "platform/gl/gl.h"

using Views = std::vector<__VN_Grafport *>;

// Draws the views again, each by its display type and the kind of its camera. VN_refreshSystem is
// the centre: it gathers the views, tries the recorded frames of playback first, and otherwise
// sends each fitting view through refreshOne. Views in the main window share its two buffers, so
// they are swapped once, after all are drawn; a view with a window of its own is drawn with that
// window current. The functions further down choose flags, views and the number of passes for
// their callers.
static Views activeViews()
{
    Views views;
    for (__VN_Grafport *view = nullptr; VN_windowGetNextActive(&view);)
        views.push_back(view);
    return views;
}

static bool isKind(const __VN_Grafport *view, int viewType)
{
    return view->camera->viewType == viewType;
}

// ---- From what was recorded, during playback ----

static void replay(__VN_Grafport *view)
{
    // Recording comes first and only for a frame marked dirty; the drawing then uses the record
    // either way.
    if (VN_fastGetDirty(view, VN_frameCurrent, 0))
        vn_fastPlayRec(view, VN_frameCurrent);
    vn_fastPlayDraw(view, VN_frameCurrent);
}

static void replayInOwnWindow(__VN_Grafport *view)
{
    // A shaded view replays in single matrix mode and goes back to MVIEWING afterwards, since its
    // usual drawing relies on that mode.
    const bool shaded = vn_isShaded(view);
    gl::winset(view->glWindow);
    if (shaded)
        gl::mmode(gl::MSINGLE);
    replay(view);
    // Swapped here, because VN_refreshSystem swaps the main window and not this one.
    gl::swapbuffers();
    if (shaded)
        gl::mmode(gl::MVIEWING);
    gl::winset(VN_sysid);
}

// True when the view needs no other drawing.
static bool drawRecorded(__VN_Grafport *view, int flags)
{
    // A ghost view is drawn here whether playback runs or not, and still answers false, so that
    // the other views get their usual drawing. refreshOne then passes it over.
    if (view->displayType == VN_DISPLAY_GHOST) {
        if ((flags & VN_REFRESH_DECOR) && !VN_playBackRun)
            vn_drawViewRulers(view);
        vn_refreshGhost(view, (flags & (VN_REFRESH_CLEAR | VN_REFRESH_GHOSTED)) | VN_REFRESH_SWAP);
        return false;
    }
    if (!view->fastPlay.on || VN_interactive || !VN_playBackRun)
        return false;

    // Wire views replay without a swap of their own and wait for the one at the end. Curves and
    // the kinds after them answer false and are drawn the usual way.
    if (view->displayType != VN_DISPLAY_WIRE)
        replayInOwnWindow(view);
    else if (view->camera->viewType < VN_VIEW_FCURVES)
        replay(view);
    else
        return false;
    return true;
}

// ---- Anew ----

// While commands drag something, shaded views leave out what costs most.
class QuickLook
{
  public:
    // A props that is still set after the constructor means that there is something to put back.
    explicit QuickLook(VN_GraphicProps *look) : props(look)
    {
        if (!props)
            return;
        antialias = props->anti_lev;
        textures = props->texture.active;
        // Without optimizing, shading is switched on and props is dropped, so the destructor
        // leaves the settings alone.
        if (!props->glbVar || !props->glbVar->do_optimize) {
            props->material.shade = 1;
            props = nullptr;
            return;
        }
        // Antialiasing goes in every quick look; optimize 1 also drops the textures, 2 the
        // shading, and other values nothing more.
        props->anti_lev = 0;
        if (props->optimize == 1)
            props->texture.active = 0;
        else if (props->optimize == 2)
            props->material.shade = 0;
    }
    // Reads optimize again to know what to restore, so it must not change while the view is drawn.
    // Shading needs no saved value, as it goes back to 1.
    ~QuickLook()
    {
        if (!props)
            return;
        props->anti_lev = antialias;
        if (props->optimize == 1)
            props->texture.active = textures;
        else if (props->optimize == 2)
            props->material.shade = 1;
    }
    // A copy would put the settings back a second time.
    QuickLook(const QuickLook &) = delete;

  private:
    VN_GraphicProps *props;
    int antialias = 0, textures = 0;
};

static void refreshDopeSheet(__VN_Grafport *view, int flags)
{
    enum { REBUILD = 1, SELECTION = 2, RELATIONS = 4 };
    VN_ElemDict *dict = vn_currentDict();
    const bool edited = dict && dict->modified;
    const int requests = VN_dopeSh.requests;
    if ((requests & REBUILD) || edited) {
        VN_dopeItemTableUpdate();
        // The selection counts only together with changed relations or an edit: requests of 3 give
        // false in an unedited scene, but true in an edited one, and 7 gives true in both.
        VN_dopeSheetFrame(view, (requests & SELECTION) && ((requests & RELATIONS) || edited));
        // Cleared only after a rebuild, so a request for the selection alone waits here until the
        // next one.
        VN_dopeSh.requests = 0;
        if (dict)
            dict->modified = 0;
    }
    VN_drawDopeSheet(view, flags);
}

static void refreshSpreadsheet(__VN_Grafport *view, int flags)
{
    // The content is updated in the pass that swaps. A second pass for the other buffer comes
    // without that flag and draws the same content again.
    if (!view->sprdSetup)
        VN_sprdLoadPreDefSetup(view, 0, 0);
    else if (flags & VN_REFRESH_SWAP)
        VN_sprdUpdateViewContent(view);
    vn_spdViewDraw(view, flags & VN_REFRESH_CLEAR, flags & VN_REFRESH_BOTH);
}

static void refreshFcurves(__VN_Grafport *view, int flags)
{
    vn_refreshWire(view, flags);
    VN_displayfcvScroll(view);
}

// VN_REFRESH_SWAP is held back, as the swap belongs to VN_refreshSystem, and VN_REFRESH_OVERLAY is
// dealt with in refreshLines.
static constexpr int OF_LINES =
    VN_REFRESH_CLEAR | VN_REFRESH_ALL | VN_REFRESH_GHOSTED | VN_REFRESH_BOTH | VN_REFRESH_DECOR;

static void refreshLines(__VN_Grafport *view, int flags, bool single)
{
    gl::winset(VN_sysid);
    switch (view->camera->viewType) {
    case VN_VIEW_DOPESHEET:
        return refreshDopeSheet(view, flags);
    case VN_VIEW_SPREADSHEET:
        return refreshSpreadsheet(view, flags);
    case VN_VIEW_FCURVES:
        refreshFcurves(view, flags & OF_LINES);
        // They show the same curves.
        for (__VN_Grafport *next = view; single && VN_windowGetNextActive(&next);)
            if (isKind(next, VN_VIEW_FCURVES))
                refreshFcurves(next, flags & OF_LINES);
        return;
    case VN_VIEW_SCHEMATIC:
        if (flags & VN_REFRESH_OVERLAY)
            return;
        break;
    }
    vn_refreshWire(view, flags & OF_LINES);
}

// A picture behind the scene, which begins at a frame of its own
static void refreshPictureBehind(__VN_Grafport *view)
{
    if (view->rotoSettings.dovStart > VN_frameCurrent)
        return;

    const int window = gl::winget();
    const bool zooming = VN_supraMode == VN_KEYMODE_ZOOM || VN_supraMode == VN_KEYMODE_RECTANGULAR_ZOOM;
    // Two buffers are used while playing or zooming. An answer of 1 means that the view has just
    // switched, and the picture must then be drawn even if it is the one already shown.
    int redraw = vn_dovDoubleBuffers(view, VN_playBackRun || zooming);
    if (!VN_playBackRun && zooming && view->camera->pictureFit)
        redraw = 1;
    VN_overDrawDisplay(view, redraw);
    if (redraw)
        vn_refreshWire(view, VN_REFRESH_CLEAR | VN_REFRESH_ALL | VN_REFRESH_GHOSTED | VN_REFRESH_BOTH);
    gl::winset(window);
}

static void refreshOverPicture(__VN_Grafport *view, int flags)
{
    const int window = gl::winget();
    gl::winset(view->glWindow);
    // The picture goes first, so that the lines come to lie over it.
    refreshPictureBehind(view);
    vn_refreshWire(view, flags & OF_LINES);
    gl::winset(window);
}

static void showOverlay(const __VN_Grafport *view)
{
    const int window = gl::winget();
    gl::winset(view->glWindow);
    // Swaps the overlay planes alone; the picture's own buffers stay as they are.
    gl::mswapbuffers(gl::OVERDRAW);
    gl::winset(window);
}

// The types left out get their decorations elsewhere: wire and picture views receive
// VN_REFRESH_DECOR through OF_LINES, and ghosts have their rulers drawn in drawRecorded.
static bool hasRulersDrawn(const __VN_Grafport *view)
{
    return view->displayType != VN_DISPLAY_WIRE && view->displayType != VN_DISPLAY_ROTO_W &&
           view->displayType != VN_DISPLAY_GHOST;
}

// True when the main window must show its other buffer for it.
static bool refreshOne(__VN_Grafport *view, int flags, bool single)
{
    const int swap = flags & VN_REFRESH_SWAP;
    bool toBeShown = false;
    if ((flags & VN_REFRESH_DECOR) && hasRulersDrawn(view))
        vn_drawViewRulers(view);

    switch (view->displayType) {
    case VN_DISPLAY_GHOST: // is drawn with what was recorded
        return false;
    case VN_DISPLAY_WIRE:
        refreshLines(view, flags, single);
        break;
    case VN_DISPLAY_ROTO_W:
        refreshOverPicture(view, flags);
        break;
    case VN_DISPLAY_DEPTH:
        vn_refreshDepth(view, flags & (VN_REFRESH_CLEAR | VN_REFRESH_BOTH | VN_REFRESH_GHOSTED));
        break;
    case VN_DISPLAY_SHADE:
    case VN_DISPLAY_MATTE:
    case VN_DISPLAY_ROTO_SH:
        VN_rgbRefreshOne(view, swap);
        // Without a window of its own the view lies in the main one. Its lines are added there,
        // and the answer asks for a swap even if the flags did not.
        if (view->glWindow == -1) {
            toBeShown = true;
            gl::winset(VN_sysid);
            vn_refreshWire(view, flags & OF_LINES);
        }
        break;
    }

    if (view->ctrlCam && view->ctrlCam->shown)
        VN_camHandDrawCtrl(view);
    if (view->displayType == VN_DISPLAY_ROTO_W)
        showOverlay(view);
    return toBeShown;
}

// With only, that view is drawn, else the active ones; a list further limits this to views that
// show it, and null sets no limit.
void VN_refreshSystem(__VN_Grafport *only, VN_GrafList *list, int flags)
{
    if (VN_standaloneRenderer)
        return;
    const Views views = only ? Views{only} : activeViews();
    if (views.empty())
        return;

    bool done = false;
    // A request for VN_scngl, as the editors send it, goes past the recorded frames. The |= lets
    // each view have its turn, but one that was replayed is enough to skip the usual drawing for
    // all.
    if (VN_fastPlayBackActive && (!list || list != VN_scngl))
        for (__VN_Grafport *view : views)
            done |= drawRecorded(view, flags);

    bool swap = flags & VN_REFRESH_SWAP;
    for (__VN_Grafport *view : views) {
        if (done)
            break;
        // Lives for one turn of the loop, so a view's settings are back before the next view is
        // drawn.
        const QuickLook look(view->gprops);
        if (!list || vn_viewGrafList(view) == list)
            swap |= refreshOne(view, flags, only != nullptr);
    }
    if (swap) {
        // Drawing may have left another window current, and the swap acts on the current one.
        gl::winset(VN_sysid);
        gl::swapbuffers();
    }
}

// ---- What most callers ask for ----

// What changes the scene ends with these: the first call draws the hidden buffer and shows it, the second one draws the
// other. So both agree, and what is drawn straight into the front buffer later has the scene around it.
static void refreshBoth(int flags)
{
    VN_refreshSystem(nullptr, nullptr, flags | VN_REFRESH_SWAP);
    VN_refreshSystem(nullptr, nullptr, flags);
}

static int ghosted(int on)
{
    return on ? VN_REFRESH_GHOSTED : 0;
}

static constexpr int ALL = VN_REFRESH_CLEAR | VN_REFRESH_ALL;
static constexpr int WHOLE = ALL | VN_REFRESH_GHOSTED | VN_REFRESH_DECOR;

void VN_refreshAll(int ghostSelected)
{
    refreshBoth(ALL | ghosted(ghostSelected));
}

void refAllWind(__VN_Grafport *view, int ghostSelected)
{
    // One pass that asks for both buffers by flag, in place of two passes with a swap between.
    VN_refreshSystem(view, nullptr, ALL | VN_REFRESH_BOTH | ghosted(ghostSelected));
}

void VN_refreshView(int full, int twice)
{
    // With full at 0 nothing is drawn, whatever twice says.
    if (full && twice)
        refreshBoth(WHOLE);
    else if (full)
        VN_refreshSystem(nullptr, nullptr, WHOLE | VN_REFRESH_SWAP);
}

void VN_refreshSelected(int ghostSelected)
{
    VN_refreshSystem(nullptr, nullptr, VN_REFRESH_CLEAR | ghosted(ghostSelected) | VN_REFRESH_SWAP);
}

void VN_refreshSelectedBothBuffers(int ghostSelected)
{
    if (VN_standaloneRenderer)
        return;

    // These passes lack VN_REFRESH_ALL, so views over a picture with a window of their own are
    // then drawn whole, in both buffers.
    refreshBoth(VN_REFRESH_CLEAR | ghosted(ghostSelected));
    for (__VN_Grafport *view = nullptr; VN_windowGetNext(&view);)
        if (view->glWindow != -1 && vn_isOverPicture(*view))
            vn_refreshWire(view, ALL | VN_REFRESH_GHOSTED | VN_REFRESH_BOTH);
}

static void refreshUnderDialog(int flags, int twice)
{
    if (VN_standaloneRenderer)
        return;

    // Needs its name: an unnamed object would end at once, before the drawing.
    const InMainWindow behindDialogs;
    if (twice)
        refreshBoth(flags);
    else
        VN_refreshSystem(nullptr, nullptr, flags | VN_REFRESH_SWAP);
}

void VN_refreshAllUnderDialog(int twice)
{
    refreshUnderDialog(WHOLE, twice);
}

void VN_refreshSelectedUnderDialog(int twice, int ghostSelected)
{
    refreshUnderDialog(VN_REFRESH_CLEAR | ghosted(ghostSelected), twice);
}

static void refreshEditor(int flags, int swap)
{
    // Nothing is drawn while the schematic has its loading flag at 1, or without VN_scngl, which
    // would otherwise reach VN_refreshSystem as a null list and mean every view.
    if (VN_standaloneRenderer || VN_glbSchem.loading == 1 || !VN_scngl)
        return;

    const InMainWindow current;
    VN_refreshSystem(nullptr, VN_scngl, flags | (swap ? VN_REFRESH_SWAP : 0));
}

void VN_refreshFcurve(int swap)
{
    refreshEditor(ALL | VN_REFRESH_GHOSTED, swap);
}

void VN_refreshSelectedFcurve(int swap)
{
    refreshEditor(VN_REFRESH_CLEAR | VN_REFRESH_GHOSTED, swap);
}

static Views activeViewsOf(int viewType)
{
    Views views = activeViews();
    std::erase_if(views, [=](const __VN_Grafport *view) { return !isKind(view, viewType); });
    return views;
}

static void swapMainWindow()
{
    const InMainWindow current;
    gl::swapbuffers();
}

void VN_refreshSchematics(int swap)
{
    if (VN_standaloneRenderer)
        return;

    const Views views = activeViewsOf(VN_VIEW_SCHEMATIC);
    for (__VN_Grafport *view : views)
        VN_refreshSystem(view, vn_currentGrafList(), ALL | VN_REFRESH_GHOSTED);
    // The views were drawn without a swap, so this single one shows them together; with no
    // schematic view there is nothing to show.
    if (swap && !views.empty())
        swapMainWindow();
}

void VN_refreshDopeSheet(int flags)
{
    if (VN_standaloneRenderer)
        return;

    // VN_REFRESH_BOTH asks for a swap as well: the first pass is shown, and the second fills the
    // buffer that is now hidden.
    const int swap = flags & (VN_REFRESH_SWAP | VN_REFRESH_BOTH) ? VN_REFRESH_SWAP : 0;
    const Views views = activeViewsOf(VN_VIEW_DOPESHEET);
    for (__VN_Grafport *view : views) {
        // With two views and a plain swap, the first is now in the shown buffer alone. Swapping
        // again brings that buffer to the back, so that the second view is drawn beside the first.
        if (swap && view != views.front())
            swapMainWindow(); // the one before is in both buffers, or in the one shown
        VN_refreshSystem(view, vn_currentGrafList(), ALL | VN_REFRESH_GHOSTED | swap);
        if (flags & VN_REFRESH_BOTH)
            VN_refreshSystem(view, vn_currentGrafList(), ALL | VN_REFRESH_GHOSTED);
    }
}
