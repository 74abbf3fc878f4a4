// Enlarges a view to the whole area of the views, or to its width or height, and restores its former size.

#include <stdlib.h>

#include <algorithm>
#include <cmath>
#include <iterator>
#include <utility>

#include "core/anim/dopesheet.h"
#include "core/matter/camera.h"
#include "core/system/check.h"
#include "draw/boxes.h"
#include "draw/interface_colours.h"
#include "draw/over_picture.h"
#include "editor/spreadsheet.h"
#include "editor/ui/canvas.h"
#include "editor/ui/canvas/main_window.h"
#include "editor/view/display_modes.h"
#include "editor/view/draw_over.h"
#include "editor/view/layout.h"
#include "editor/view/refresh.h"
#include "editor/view/view.h"
#include "platform/gl/gl.h"

// Lets one view fill the whole area, a full width or a full height, hides the views it covers, and
// puts everything back later. VN_template.zoomSaved keeps the frame of the one view that fills the
// area; enlarged keeps the frames of wide and tall views. Displays are closed before frames change
// and reopened afterwards, and closedDisplays remembers them in between, also while a view is
// hidden. VN_windowZoomWin and VN_unZoomWindowWin change only the frames; vn_windowZoomToggle and
// VN_unZoomWindow add the closing, redrawing and reopening. scaledFor lets the field of view
// follow the height.
VN_Irect vn_layoutFrame;

enum { NB_PLACES = 4 };

// Index into closedDisplays, which goes by the view's position and not by its index in
// VN_template.views. A position outside the four places counts as the first.
static int positionIndex(const __VN_Grafport *view)
{
    const int index = view->position - VN_FIRST_POSITION;
    return index >= 0 && index < NB_PLACES ? index : 0;
}

static int indexOf(const __VN_Grafport *view)
{
    // The pointer must point into VN_template.views itself; for a copy of a view the difference
    // has no meaning.
    const int index = int(view - VN_template.views);
    VN_CHECK(index >= 0 && index < NB_PLACES);
    return index;
}

// ---- Displays in windows of their own ----

static VN_DisplayType closedDisplays[NB_PLACES]; // WIRE: nothing was closed

// Forgets the closed displays without reopening them: a later vn_windowRestoreDisplay finds WIRE
// and returns.
void vn_resetToggleFlag()
{
    std::fill(std::begin(closedDisplays), std::end(closedDisplays), VN_DISPLAY_WIRE);
}

// Changes the display type, but keeps the one that the middle button restores.
static void changeDisplay(__VN_Grafport *view, VN_DisplayType display)
{
    const VN_DisplayType other = view->altDisplayType;
    VN_dispModeToggle(view, VN_dispModeConvert(view, display));
    view->altDisplayType = other;
}

static void fillInside(const __VN_Grafport *view, int colour)
{
    const VN_Irect &frame = view->frame;
    gl::color(colour);
    VN_sboxfi(frame.xmin + 1, frame.ymin + 1, frame.xmax - 1, frame.ymax - VN_titleHeight);
}

// Notes the display type for vn_windowRestoreDisplay, then closes the display. A view that is
// hidden or has no window is skipped, so a type that was noted for it earlier survives.
void vn_windowCloseDisplay(__VN_Grafport *view)
{
    if (!view->visible || view->glWindow == -1)
        return;

    closedDisplays[positionIndex(view)] = view->displayType;
    if (!vn_isOverPicture(*view))
        return changeDisplay(view, VN_DISPLAY_WIRE);

    if (view->displayType == VN_DISPLAY_ROTO_SH)
        vn_endShading(view);
    VN_displayModeClose(view);
    const InMainWindow current;
    gl::frontbuffer(1);
    fillInside(view, VN_windowBack);
    gl::frontbuffer(0);
}

static void reopenPicture(__VN_Grafport *view, VN_DisplayType display)
{
    view->displayType = VN_DISPLAY_ROTO_W; // the view may have been hidden and set to lines
    vn_windowFrameRedraw(view);
    VN_dovSetViewport(view);
    --view->rotoSettings.dovShown; // forces a new drawing
    VN_dispModeWindOpen(view, VN_WINDOW_PICTURE);
    if (display == VN_DISPLAY_ROTO_SH) {
        const VN_DisplayType other = view->altDisplayType;
        VN_drawOver2ShadeDo(view);
        view->altDisplayType = other;
    }
    VN_dovPictureOffset(view);
}

// Counterpart of vn_windowCloseDisplay. A hidden view keeps its noted type, so its display comes
// back with the first call after it has become visible.
void vn_windowRestoreDisplay(__VN_Grafport *view)
{
    if (!view->visible)
        return;

    // Taking the type also clears the entry, so a second call does nothing.
    const VN_DisplayType closed = std::exchange(closedDisplays[positionIndex(view)], VN_DISPLAY_WIRE);
    const int window = gl::winget();
    switch (closed) {
    case VN_DISPLAY_WIRE:
        return;
    case VN_DISPLAY_ROTO_W:
        reopenPicture(view, closed);
        break;
    case VN_DISPLAY_ROTO_SH:
        reopenPicture(view, closed);
        VN_rgbRefreshOne(view, /*swap=*/1);
        break;
    default:
        changeDisplay(view, closed);
        if (closed == VN_DISPLAY_SHADE || closed == VN_DISPLAY_MATTE)
            VN_rgbRefreshOne(view, /*swap=*/1);
    }
    gl::winset(window);
}

void vn_windowCloseDisplayAll()
{
    for (__VN_Grafport *view = nullptr; VN_windowGetNext(&view);)
        vn_windowCloseDisplay(view);
}

void vn_windowRestoreDisplayAll()
{
    for (__VN_Grafport *view = nullptr; VN_windowGetNext(&view);)
        vn_windowRestoreDisplay(view);
}

// ---- Frames ----

static void hide(__VN_Grafport *view)
{
    view->visible = 0;
    // The real type is in closedDisplays by now, provided that the display was closed before the
    // view was hidden.
    if (closedDisplays[positionIndex(view)] != VN_DISPLAY_WIRE)
        view->displayType = VN_DISPLAY_WIRE; // until it is shown again
    if (view->camera->viewType == VN_VIEW_DOPESHEET) {
        vn_dopeCatchUp();
        VN_dopeSh.zoneShown = 0;
    }
}

// Call this after view->frame has changed, since the viewport is derived from the frame.
static void frameChanged(__VN_Grafport *view)
{
    VN_getWindowViewport(view);
    if (view->camera->viewType == VN_VIEW_SPREADSHEET)
        VN_spdViewSizeNew(view);
}

// Fits the picture behind the scene to the view.
static void fitPictureBehind(__VN_Grafport *view)
{
    const VN_PictureBuf &pictures = view->rotoSettings.dovFull;
    if (!vn_isOverPicture(*view) || !pictures.slots || pictures.current < 0 ||
        pictures.current >= pictures.count)
        return;

    VN_dovSetViewport(view);
    VN_Camera *camera = view->camera;
    const int pictureHeight = pictures.slots[pictures.current].picture.height;
    if (!camera->pictureFit) {
        VN_dovOffsetReset(view);
    } else if (camera->viewType != VN_VIEW_PERSPECTIVE && pictureHeight > 0 && camera->zoom > 0) {
        float wholeAngle = camera->fov;
        VN_dovGetDefaultFovCam(view, &wholeAngle);
        const int height = view->viewport.ymax - view->viewport.ymin;
        // The default angle belongs to the whole picture, so the view gets the share that its
        // height covers, divided by the zoom. With an angle of 40, a view 300 high, a picture 600
        // high and zoom 2, this gives 40 * 300 / 600 / 2 = 10.
        camera->fov = wholeAngle * float(height) / float(pictureHeight) / camera->zoom;
    }
    vn_windowFrameRedraw(view);
}

// ---- The whole area ----

// The margin takes the place of the frames of the four views.
static VN_Irect areaInside()
{
    const VN_Irect &area = VN_template.viewArea;
    return {area.xmin + 2, area.xmax - 2, area.ymin + 2, area.ymax - 2};
}

// There is only one zoomSaved, so no more than one view may be zoomed at a time.
static void restoreFrame(__VN_Grafport *view)
{
    view->zoomed = 0;
    view->frame = VN_template.zoomSaved;
}

// Changes frames and flags only; the caller closes the displays before and redraws after. It may
// be called for a view that is already zoomed.
void VN_windowZoomWin(__VN_Grafport *view)
{
    for (__VN_Grafport *other = nullptr; VN_windowGetNext(&other);) {
        if (other == view)
            continue;
        // The former zoomed view must take its frame back before zoomSaved is overwritten below.
        if (other->zoomed) {
            restoreFrame(other);
            VN_getWindowViewport(other);
        }
        hide(other);
    }

    // For a view that is already zoomed, this would save the enlarged frame and lose the normal
    // one.
    if (!view->zoomed)
        VN_template.zoomSaved = view->frame;
    view->zoomed = view->visible = 1;
    view->frame = areaInside();
    VN_getWindowViewport(view);
    fitPictureBehind(view);
}

// Only enlarges; VN_unZoomWindow leads back. Displays of the views that get hidden stay noted in
// closedDisplays, because the last step skips hidden views.
void vn_windowZoomToggle(__VN_Grafport *view)
{
    vn_windowCloseDisplayAll();
    VN_windowZoomWin(view);
    vn_windowDrawAllInBoth(); // frames of other views may show in the margin
    vn_windowRestoreDisplayAll();
    if (view->camera->viewType == VN_VIEW_SPREADSHEET)
        VN_spdViewSizeNew(view);
}

static void applySize(__VN_Grafport *view, VN_Grafsize size);

void VN_unZoomWindowWin(__VN_Grafport *view)
{
    if (!view->zoomed)
        return;

    restoreFrame(view);
    frameChanged(view);
    fitPictureBehind(view);
    // All views are shown first; applying the sizes then hides those that a wide or tall view
    // covers.
    for (__VN_Grafport *each = nullptr; VN_windowGetNext(&each);)
        each->visible = 1;
    // A size chosen while the view was zoomed was only noted in sizeMode, and takes effect here.
    for (__VN_Grafport *each = nullptr; VN_windowGetNext(&each);)
        applySize(each, each->sizeMode);
}

void VN_unZoomWindow(__VN_Grafport *view)
{
    if (!view->zoomed)
        return;

    vn_windowCloseDisplayAll();
    VN_unZoomWindowWin(view);
    vn_windowDrawAllInBoth();
    vn_windowRestoreDisplayAll();
}

// ---- Width or height ----

// The size that is applied to a view's frame, and the frame before that. The view's own sizeMode may differ for a
// while: when its kind changes while it fills the whole area, or when a setup is loaded.
static struct {
    VN_Grafsize size;
    // Holds a frame to go back to only while size isn't NORMAL.
    VN_Irect before;
} enlarged[NB_PLACES];

// Stores the size in the slot of the current view kind too, so each kind can have its own.
static void noteSize(__VN_Grafport *view, VN_Grafsize size)
{
    view->sizeMode = size;
    if (view->slots)
        view->slots[VN_camIdConvert(view->camera->viewType)].sizeMode = size;
}

// Returns the view that a wide or tall view hides, or null if that index isn't among the views in
// use.
static __VN_Grafport *coveredView(__VN_Grafport *view, VN_Grafsize size)
{
    const int index = size == VN_SIZE_WIDE ? vn_viewBeside(indexOf(view)) : vn_viewAbove(indexOf(view));
    return index < VN_template.nbViews ? &VN_template.views[index] : nullptr;
}

// The height of the view for which each camera's field of view was set
static int scaledFor[NB_PLACES][NB_VIEW_KINDS];

// Returns the height that a view has when it doesn't fill the whole area.
static int heightOf(const __VN_Grafport *view)
{
    // The wanted size counts before the applied one. A zoomed view that was tall but is now set to
    // normal still has TALL applied, so its height comes from before. Width doesn't matter here,
    // so a wide view needs no case of its own.
    const auto &[applied, before] = enlarged[indexOf(view)];
    const VN_Irect &frame = view->sizeMode == VN_SIZE_TALL ? vn_layoutFrame
                            : applied == VN_SIZE_TALL      ? before
                            : view->zoomed                 ? VN_template.zoomSaved
                                                           : view->frame;
    return frame.ymax - frame.ymin - VN_titleHeight;
}

// Records the height that the field of view in this slot fits, without changing the camera.
// VN_windowRestoreAll does this for loaded cameras before any size is applied.
void vn_windowNoteHeight(const __VN_Grafport *view, int slot)
{
    scaledFor[indexOf(view)][slot] = heightOf(view);
}

// A higher view shows more of the world at the same scale.
static void keepScale(__VN_Grafport *view)
{
    VN_Camera *camera = view->camera;
    const int slot = VN_camIdConvert(camera->viewType);
    const int before = scaledFor[indexOf(view)][slot], now = heightOf(view);
    // Noted even if the angle stays as it is. A second call then finds equal heights and changes
    // nothing.
    vn_windowNoteHeight(view, slot);
    const bool followsPicture = vn_isOverPicture(*view) && !camera->pictureFit;
    // From a height of 400 to one of 800, an angle of 30 becomes 60. A former height of 0 means
    // that none was noted yet, so the angle is kept.
    if (camera->viewType != VN_VIEW_PERSPECTIVE && !followsPicture && before > 0 && now > 0)
        camera->fov *= float(now) / float(before);
}

void vn_windowRestoreSize(__VN_Grafport *view)
{
    noteSize(view, VN_SIZE_NORMAL);
    auto &[applied, before] = enlarged[indexOf(view)];
    // The old size is still needed below to find the view that was covered.
    const VN_Grafsize size = std::exchange(applied, VN_SIZE_NORMAL);
    if (size == VN_SIZE_NORMAL)
        return;
    (view->zoomed ? VN_template.zoomSaved : view->frame) = before;
    // Must come after the frame and the applied size were reset, because heightOf reads both.
    keepScale(view);
    if (view->zoomed)
        return;
    frameChanged(view);
    // While the view is zoomed this isn't reached: the other views stay hidden until
    // VN_unZoomWindowWin shows them.
    if (__VN_Grafport *other = coveredView(view, size)) {
        other->visible = 1;
        vn_windowRestoreDisplay(other);
    }
}

// Views that would be partly covered return to their normal size first.
static void makeRoom(__VN_Grafport *view, VN_Grafsize size)
{
    const VN_Grafsize crossing = size == VN_SIZE_WIDE ? VN_SIZE_TALL : VN_SIZE_WIDE;
    for (__VN_Grafport *other = nullptr; VN_windowGetNext(&other);) {
        if (other != view && other->zoomed)
            VN_unZoomWindow(other);
        // This includes the view itself. A tall view that becomes wide first gets its normal frame
        // back, otherwise the tall frame would be saved as the one to return to.
        if (enlarged[indexOf(other)].size == crossing || other == coveredView(view, size))
            vn_windowRestoreSize(other);
    }
}

static void enlarge(__VN_Grafport *view, VN_Grafsize size)
{
    // The frame of a zoomed view stays as it is; VN_unZoomWindowWin applies the noted size later.
    if (view->zoomed)
        return noteSize(view, size);

    makeRoom(view, size);
    // Must follow makeRoom, which may have set this view's size to normal.
    noteSize(view, size);
    if (__VN_Grafport *other = coveredView(view, size)) {
        // Close before hiding, as vn_windowCloseDisplay ignores hidden views.
        vn_windowCloseDisplay(other);
        hide(other);
    }
    auto &[applied, before] = enlarged[indexOf(view)];
    // The frame is already enlarged, as after leaving the whole area; only the covered view had to
    // be hidden again. Going on would save the enlarged frame as the normal one.
    if (applied == size)
        return;

    applied = size;
    before = view->frame;
    if (size == VN_SIZE_WIDE) {
        view->frame.xmin = vn_layoutFrame.xmin;
        view->frame.xmax = vn_layoutFrame.xmax;
    } else {
        view->frame.ymin = vn_layoutFrame.ymin;
        view->frame.ymax = vn_layoutFrame.ymax;
    }
    frameChanged(view);
}

static void applySize(__VN_Grafport *view, VN_Grafsize size)
{
    if (size == VN_SIZE_NORMAL)
        vn_windowRestoreSize(view);
    else
        enlarge(view, size);
    keepScale(view); // also if only the camera has changed
}

void VN_windowSizeSet(__VN_Grafport *view, VN_Grafsize size)
{
    vn_windowCloseDisplay(view);
    applySize(view, size);
    vn_windowRestoreDisplay(view);
}

// ---- Changes of the whole area ----

VN_Irect vn_inOtherArea(const VN_Irect &frame, const VN_Irect &from, const VN_Irect &to)
{
    // Edges that touch still touch afterwards.
    const auto moved = [](int edge, int low, int high, int newLow, int newHigh) {
        // Edges are inclusive, hence the + 1 in both lengths. The lower limit of 1 prevents a
        // division by zero for an empty area.
        return newLow +
               int(std::lround(double(edge - low) * (newHigh - newLow + 1) / std::max(high - low + 1, 1)));
    };
    // Upper edges are moved as the start of the next pixel. From 0..99 to 0..199, a frame ending
    // at 49 ends at 100 - 1 = 99, and its neighbour starting at 50 starts at 100.
    return {moved(frame.xmin, from.xmin, from.xmax, to.xmin, to.xmax),
            moved(frame.xmax + 1, from.xmin, from.xmax, to.xmin, to.xmax) - 1,
            moved(frame.ymin, from.ymin, from.ymax, to.ymin, to.ymax),
            moved(frame.ymax + 1, from.ymin, from.ymax, to.ymin, to.ymax) - 1};
}

// Moves the current frames and the saved ones in proportion to the new area, so that leaving an
// enlarged size later still fits.
void vn_layoutFollow(const VN_Irect &area)
{
    // Set first, because areaInside reads the new area further down.
    const VN_Irect former = std::exchange(VN_template.viewArea, area);
    const auto follow = [&](VN_Irect *frame) { *frame = vn_inOtherArea(*frame, former, area); };
    vn_windowCloseDisplayAll();
    follow(&vn_layoutFrame);
    follow(&VN_template.zoomSaved);
    // The saved frames must be moved before the loop over the views, where keepScale takes heights
    // from them.
    for (auto &each : enlarged)
        follow(&each.before);
    for (__VN_Grafport *view = nullptr; VN_windowGetNext(&view);) {
        follow(&view->frame);
        // Scaling would also scale the margin, so a zoomed frame is built anew.
        if (view->zoomed)
            view->frame = areaInside();
        keepScale(view);
        frameChanged(view);
        fitPictureBehind(view);
    }
    vn_windowRestoreDisplayAll();
}

// Derives only the visible flags from the loaded zoomed and sizeMode values. Frames and displays
// stay untouched; VN_windowRestoreAll then restores the views that are still visible.
void vn_windowHideCovered()
{
    for (__VN_Grafport *view = nullptr; VN_windowGetNext(&view);) {
        if (view->zoomed) {
            for (__VN_Grafport *other = nullptr; VN_windowGetNext(&other);)
                if (other != view)
                    other->visible = 0;
        } else if (view->sizeMode != VN_SIZE_NORMAL) {
            if (__VN_Grafport *other = coveredView(view, view->sizeMode))
                other->visible = 0;
        }
    }
}
