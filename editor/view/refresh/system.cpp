// Redraws the views, each according to its kind and display type. Other code only marks the views. They are drawn once,
// before the program waits for the next event or in each step of a drag.

#include <algorithm>
#include <map>
#include <memory>
#include <tuple>
#include <utility>
#include <vector>

#include "core/anim/dopesheet.h"
#include "core/database/elemdict.h"
#include "core/database/playctrl.h"
#include "core/database/settings.h"
#include "core/geometry/mesh_changes.h"
#include "core/matter/camera.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/graflist/gprops.h"
#include "core/model/view.h"
#include "core/system/event.h"
#include "core/system/process.h"
#include "core/system/thread.h"
#include "draw/over_picture.h"
#include "editor/dopesheet.h"
#include "editor/fcurve_editor.h"
#include "editor/matter/camera.h"
#include "editor/spreadsheet.h"
#include "editor/ui/canvas.h"
#include "editor/ui/canvas/main_window.h"
#include "editor/ui/canvas/status_boxes.h"
#include "editor/ui/keymode.h"
#include "editor/ui/message_field.h"
#include "editor/view/camera_control.h"
#include "editor/view/draw_over.h"
#include "editor/view/fastplay.h"
#include "editor/view/refresh.h"
#include "editor/view/refresh/part.h"
#include "editor/view/refresh/shown_state.h"
#include "editor/view/view.h"
#include "platform/gl/gl.h"

using Views = std::vector<__VN_Grafport *>;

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

// ---- Recorded frames, during playback ----

static void replay(__VN_Grafport *view)
{
    if (VN_fastGetDirty(view, VN_frameCurrent, /*allFrames=*/0))
        vn_fastPlayRec(view, VN_frameCurrent);
    vn_fastPlayDraw(view, VN_frameCurrent);
}

static void replayInOwnWindow(__VN_Grafport *view)
{
    const bool shaded = vn_isShaded(view);
    gl::winset(view->glWindow);
    if (shaded)
        gl::mmode(gl::MSINGLE);
    replay(view);
    gl::swapbuffers();
    if (shaded)
        gl::mmode(gl::MVIEWING);
    gl::winset(VN_sysid);
}

// Returns true if the view needs no further drawing.
static bool drawRecorded(__VN_Grafport *view, int flags)
{
    if (view->displayType == VN_DISPLAY_GHOST) {
        if ((flags & VN_REFRESH_DECOR) && !VN_playBackRun)
            vn_drawViewRulers(view);
        vn_refreshGhost(view, (flags & (VN_REFRESH_CLEAR | VN_REFRESH_GHOSTED)) | VN_REFRESH_SWAP);
        return false;
    }
    if (!view->fastPlay.on || VN_interactive || !VN_playBackRun)
        return false;

    if (view->displayType != VN_DISPLAY_WIRE)
        replayInOwnWindow(view);
    else if (view->camera->viewType < VN_VIEW_FCURVES)
        replay(view);
    else
        return false;
    return true;
}

// ---- Drawing ----

// While a command drags, leaves antialiasing out of a shaded view, and textures or shading, until the end of the
// block.
class QuickLook
{
  public:
    explicit QuickLook(VN_GraphicProps *look) : props(look)
    {
        if (!props)
            return;
        antialias = props->anti_lev;
        textures = props->texture.active;
        if (!props->glbVar || !props->glbVar->do_optimize) {
            props->material.shade = 1;
            props = nullptr;
            return;
        }
        props->anti_lev = 0;
        if (props->optimize == NO_TEXTURES)
            props->texture.active = 0;
        else if (props->optimize == NO_SHADING)
            props->material.shade = 0;
    }
    ~QuickLook()
    {
        if (!props)
            return;
        props->anti_lev = antialias;
        if (props->optimize == NO_TEXTURES)
            props->texture.active = textures;
        else if (props->optimize == NO_SHADING)
            props->material.shade = 1;
    }
    QuickLook(const QuickLook &) = delete;

  private:
    enum { NO_TEXTURES = 1, NO_SHADING }; // values of VN_GraphicProps::optimize

    VN_GraphicProps *props;
    int antialias = 0, textures = 0;
};

// Makes the rows of the dope sheet anew if the scene was edited or a command has asked for it.
static void updateDopeSheet(__VN_Grafport *view)
{
    VN_ElemDict *dict = vn_currentDict();
    const bool edited = dict && dict->modified;
    const int requests = VN_dopeSh.requests;
    if ((requests & VN_DOPE_REBUILD) || edited) {
        VN_dopeItemTableUpdate();
        VN_dopeSheetFrame(view, (requests & VN_DOPE_NEW_SELECTION) &&
                                    ((requests & VN_DOPE_NEW_RELATIONS) || edited));
        VN_dopeSh.requests = 0;
        if (dict)
            dict->modified = 0;
    }
}

static void refreshSpreadsheet(__VN_Grafport *view, int flags)
{
    if (!view->sprdSetup)
        VN_sprdLoadPreDefSetup(view, /*setup=*/0, /*redraw=*/0);
    else if (flags & VN_REFRESH_SWAP)
        VN_sprdUpdateViewContent(view);
    vn_spdViewDraw(view, flags & VN_REFRESH_CLEAR, flags & VN_REFRESH_BOTH);
}

static void refreshFcurves(__VN_Grafport *view, int flags)
{
    vn_refreshWire(view, flags);
    VN_displayfcvScroll(view);
}

static constexpr int OF_LINES =
    VN_REFRESH_CLEAR | VN_REFRESH_ALL | VN_REFRESH_GHOSTED | VN_REFRESH_BOTH | VN_REFRESH_DECOR;

static void refreshLines(__VN_Grafport *view, int flags)
{
    gl::winset(VN_sysid);
    switch (view->camera->viewType) {
    case VN_VIEW_DOPESHEET:
        return VN_drawDopeSheet(view, flags);
    case VN_VIEW_SPREADSHEET:
        return refreshSpreadsheet(view, flags);
    case VN_VIEW_FCURVES:
        return refreshFcurves(view, flags & OF_LINES);
    case VN_VIEW_SCHEMATIC:
        if (flags & VN_REFRESH_OVERLAY)
            return;
        break;
    }
    vn_refreshWire(view, flags & OF_LINES);
}

static void refreshPictureBehind(__VN_Grafport *view)
{
    const int window = gl::winget();
    const bool zooming = VN_supraMode == VN_KEYMODE_ZOOM || VN_supraMode == VN_KEYMODE_RECTANGULAR_ZOOM;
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
    refreshPictureBehind(view);
    vn_refreshWire(view, flags & OF_LINES);
    gl::winset(window);
}

static void showOverlay(const __VN_Grafport *view)
{
    const int window = gl::winget();
    gl::winset(view->glWindow);
    gl::mswapbuffers(gl::OVERDRAW);
    gl::winset(window);
}

static bool hasRulersDrawn(const __VN_Grafport *view)
{
    return view->displayType != VN_DISPLAY_WIRE && view->displayType != VN_DISPLAY_ROTO_W &&
           view->displayType != VN_DISPLAY_GHOST;
}

static void refreshOne(__VN_Grafport *view, int flags)
{
    if ((flags & VN_REFRESH_DECOR) && hasRulersDrawn(view))
        vn_drawViewRulers(view);

    switch (view->displayType) {
    case VN_DISPLAY_GHOST: // drawn by drawRecorded()
        return;
    case VN_DISPLAY_WIRE:
        refreshLines(view, flags);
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
        VN_rgbRefreshOne(view, /*swap=*/1);
        if (view->glWindow == -1) {
            gl::winset(VN_sysid);
            vn_refreshWire(view, flags & OF_LINES);
        }
        break;
    }

    if (view->ctrlCam && view->ctrlCam->shown)
        VN_camHandDrawCtrl(view);
    if (view->displayType == VN_DISPLAY_ROTO_W)
        showOverlay(view);
}

// ---- Marked views ----

namespace
{
struct DueView {
    __VN_Grafport *view;
    int flags;
    bool isAsked; // false: vn_ShownState tells all that has changed
    bool isInParts = false;
};
} // namespace

static std::vector<DueView> due;
static int32_t dueDict = 0; // the scene that the marked views will show
static bool isDrawing = false;
static vn_ShownState seenBefore;   // at the last comparison; empty: the views may show something else
static bool isAboutToWait = false; // nothing has been marked since the last comparison

static void mark(__VN_Grafport *view, int flags, bool isAsked)
{
    const auto known = std::ranges::find(due, view, &DueView::view);
    if (known == due.end())
        return due.push_back({view, flags, isAsked});
    known->isAsked |= isAsked;
    const int onlyOverlay = known->flags & flags & VN_REFRESH_OVERLAY;
    known->flags = ((known->flags | flags) & ~VN_REFRESH_OVERLAY) | onlyOverlay;
}

namespace
{
// The destructor also runs when the connection to the display is lost, which throws an exception.
struct Drawing {
    Drawing() { isDrawing = true; }
    ~Drawing() { isDrawing = false; }
};
} // namespace

static bool haveSameSelection(const vn_ShownState &one, const vn_ShownState &other)
{
    return std::ranges::equal(one.nodes, other.nodes, [](const vn_ShownNode &a, const vn_ShownNode &b) {
        return a.node == b.node && a.selected == b.selected;
    });
}

static void draw(std::vector<DueView> views)
{
    const Drawing drawing;
    const vn_MeshMarksStay marksStay;
    const InMainWindow current;
    for (const DueView &each : views) // first, so that all views show the same state
        if (isKind(each.view, VN_VIEW_DOPESHEET))
            updateDopeSheet(each.view);
    bool fromRecords = false;
    if (VN_fastPlayBackActive)
        for (const DueView &each : views)
            fromRecords |= !isKind(each.view, VN_VIEW_FCURVES) && drawRecorded(each.view, each.flags);
    const bool programWaits = std::exchange(isAboutToWait, false),
               needsState = programWaits || !std::ranges::all_of(views, &DueView::isAsked);
    std::shared_ptr<const vn_ShownState> seen;
    if (needsState && !VN_fastPlayBackActive)
        seen = std::make_shared<const vn_ShownState>(vn_shownState());
    // A drag that begins with another selection would erase the former one if it drew the selected nodes alone.
    if (seen && !seenBefore.nodes.empty() && !haveSameSelection(*seen, seenBefore))
        for (DueView &each : views)
            each.flags |= VN_REFRESH_ALL;
    if (!programWaits || (seen && *seen != seenBefore)) // a command draws while it runs
        seenBefore = {};
    for (auto &[view, flags, isAsked, isInParts] : views) {
        const QuickLook look(view->gprops);
        // During a drag, a complete drawing of lines is faster than a drawing in parts.
        const bool isWorthParts = programWaits || flags & VN_REFRESH_ALL || vn_isShaded(view);
        isInParts = !isAsked && seen && vn_redrawParts(view, seen, !isWorthParts);
        if (!isInParts && (!fromRecords || isKind(view, VN_VIEW_FCURVES)))
            refreshOne(view, flags);
    }

    // Both buffers get the same contents, because later drawings may go into either.
    gl::winset(VN_sysid);
    gl::swapbuffers();
    gl::samebuffers();
    for (const DueView &drawn : views)
        if (drawn.view->glWindow != -1) {
            gl::winset(drawn.view->glWindow);
            gl::samebuffers();
        }
    for (const auto &[view, flags, isAsked, isInParts] : views) {
        const QuickLook look(view->gprops);
        if (isInParts || (programWaits && flags & VN_REFRESH_GHOSTED) || vn_isShaded(view))
            vn_keepPicture(view, seen);
        else if (isAsked || programWaits)
            vn_keepPicture(view,
                           /*seen=*/nullptr); // else that from before the drag stays, for drawing in parts
    }
}

static void drawLater()
{
    gl::drawlater([] { vn_refreshNow(); });
}

bool vn_refreshNow()
{
    if (isDrawing || VN_standaloneRenderer || VN_sysid <= 0)
        return false;
    vn_fsliderUpdate();
    if (due.empty())
        return false;
    if (dueDict != VN_procData->dictIndex) { // a render is using this thread
        drawLater();
        return false;
    }

    // Views may have been closed since they were marked.
    std::vector<DueView> views;
    for (__VN_Grafport *view : activeViews())
        if (const auto known = std::ranges::find(due, view, &DueView::view); known != due.end())
            views.push_back({view, known->flags | VN_REFRESH_CLEAR | VN_REFRESH_SWAP, known->isAsked});
    due.clear();
    if (views.empty())
        return false;
    const vn_TemporaryWorkText reading; // for reading pictures
    draw(std::move(views));
    if (!due.empty()) // marked during the drawing
        drawLater();
    return true;
}

static void markViews(__VN_Grafport *only, VN_GrafList *list, int flags, bool isAsked = false)
{
    for (__VN_Grafport *view : activeViews()) {
        const bool isMeant =
            !only || view == only || (isKind(only, VN_VIEW_FCURVES) && isKind(view, VN_VIEW_FCURVES));
        if (isMeant && (!list || vn_viewGrafList(view) == list))
            mark(view, flags & ~VN_REFRESH_BOTH, isAsked);
    }
    dueDict = VN_procData->dictIndex;
    isAboutToWait = false;
    drawLater();
}

void VN_refreshSystem(__VN_Grafport *only, VN_GrafList *list, int flags)
{
    if (!VN_standaloneRenderer)
        markViews(only, list, flags, /*isAsked=*/true);
}

void vn_refreshForStep(int flags)
{
    markViews(/*only=*/nullptr, /*list=*/nullptr, VN_REFRESH_CLEAR | flags);
}

// The part of a perspective view that shows the scene has the aspect ratio of the camera's picture format. Views over a
// picture fit themselves to that picture, and its size overrides the camera's format meanwhile.
static void fitToFormats()
{
    using Format = std::tuple<const VN_Camera *, int, float, float, float>;
    static std::map<const __VN_Grafport *, Format> formats;
    for (__VN_Grafport *view = nullptr; VN_windowGetNextVisible(&view);) {
        if (vn_isOverPicture(*view))
            continue;
        VN_Camera *camera = view->camera;
        const Format now = {camera, camera->pictureFormat, camera->customAspect, camera->customWidth,
                            camera->customHeight},
                     former = std::exchange(formats[view], now);
        if (former != now && std::get<0>(former) == camera)
            vn_camRefreshViews(camera);
    }
}

void vn_refreshChanged()
{
    if (VN_standaloneRenderer || VN_sysid <= 0 || isDrawing)
        return;
    fitToFormats();
    vn_panelUpdate();
    vn_fastPlayDropOutdated();
    if (vn_ShownState seen = vn_shownState(); seen != seenBefore) {
        seenBefore = std::move(seen);
        markViews(/*only=*/nullptr, /*list=*/nullptr,
                  VN_REFRESH_CLEAR | VN_REFRESH_ALL | VN_REFRESH_GHOSTED | VN_REFRESH_DECOR);
    }
    isAboutToWait = !due.empty();
}

// ---- Common requests ----

static constexpr int ALL = VN_REFRESH_CLEAR | VN_REFRESH_ALL;
static constexpr int WHOLE = ALL | VN_REFRESH_GHOSTED | VN_REFRESH_DECOR;

void vn_refreshContents()
{
    VN_refreshSystem(/*view=*/nullptr, /*list=*/nullptr, ALL | VN_REFRESH_GHOSTED);
}

void vn_refreshViews()
{
    VN_refreshSystem(/*view=*/nullptr, /*list=*/nullptr, WHOLE);
}

void vn_refreshSelected()
{
    VN_refreshSystem(/*view=*/nullptr, /*list=*/nullptr, VN_REFRESH_CLEAR | VN_REFRESH_GHOSTED);
}

static void refreshEditor(int flags)
{
    if (VN_glbSchem.loading != 1 && VN_scngl)
        VN_refreshSystem(/*view=*/nullptr, VN_scngl, flags);
}

void vn_refreshFcurves()
{
    refreshEditor(ALL | VN_REFRESH_GHOSTED);
}

void vn_refreshSelectedFcurves()
{
    refreshEditor(VN_REFRESH_CLEAR | VN_REFRESH_GHOSTED);
}

void vn_refreshDopeSheets()
{
    for (__VN_Grafport *view : activeViews())
        if (isKind(view, VN_VIEW_DOPESHEET))
            VN_refreshSystem(view, vn_currentGrafList(), ALL | VN_REFRESH_GHOSTED);
}
