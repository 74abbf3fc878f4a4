// Lets the user drag the corner where the four views meet, to give each view more or less room.

#include <algorithm>
#include <cmath>
#include <optional>

#include "core/matter/camera.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/status.h"
#include "draw/boxes.h"
#include "draw/interface_colours.h"
#include "editor/devices/tablet.h"
#include "editor/spreadsheet.h"
#include "editor/ui/canvas.h"
#include "editor/ui/canvas/main_window.h"
#include "editor/ui/event.h"
#include "editor/ui/status.h"
#include "editor/view/layout.h"
#include "editor/view/refresh.h"
#include "editor/view/view.h"
#include "platform/gl/gl.h"

// Lets the user resize the four views together by dragging their common corner, and put the layout
// back. The corner isn't stored: sharedCorner reads it from the first view's frame, and moveCorner
// changes the four frames by the same distance. A button press comes in through
// vn_windowCustomLayout, which closes the views' own windows, moves the corner and opens the
// windows again. The handle lies in the overlay planes, so it can be erased without redrawing the
// views.
enum { NB_VIEWS = 4 };
// How far the handle extends from the corner, in pixels: to the left and below, and to the right and above
static constexpr int HANDLE_BEFORE = 7, HANDLE_BEHIND = 13;

namespace
{
struct Corner {
    int x, y;
    bool operator==(const Corner &) const = default;
};
} // namespace

static bool allVisible()
{
    int count = 0;
    for (__VN_Grafport *view = nullptr; VN_windowGetNextVisible(&view);)
        ++count;
    return count == NB_VIEWS;
}

// Returns the corner where the views meet: the upper right corner of the lower left view. The views are lower left,
// upper left, lower right and upper right, in this order.
static Corner sharedCorner()
{
    const VN_Irect &frame = VN_template.views[0].frame;
    return {frame.xmax, frame.ymax};
}

static void moveCorner(int dx, int dy)
{
    // Only inner edges move. With dx = 10 and dy = -5, view 0 gets xmax + 10 and ymax - 5, while
    // view 3 gets xmin + 10 and ymin - 5. The gaps between the frames stay as they are.
    for (int i = 0; i < NB_VIEWS; ++i) {
        __VN_Grafport &view = VN_template.views[i];
        (i < 2 ? view.frame.xmax : view.frame.xmin) += dx;
        (i % 2 ? view.frame.ymin : view.frame.ymax) += dy;
        VN_getWindowViewport(&view);
        // Comes after the viewport was updated. The new height becomes the reference for the
        // camera in use, so the scale changes with the view.
        vn_windowNoteHeight(&view, VN_camIdConvert(view.camera->viewType));
    }
}

// ---- The handle, in the overlay planes ----

void vn_winCusLayClear()
{
    const InMainWindow current;
    gl::drawmode(gl::PUPDRAW);
    gl::color(0);
    gl::clear();
    gl::drawmode(gl::NORMALDRAW);
}

static void drawHandle()
{
    const InMainWindow current;
    const Corner corner = sharedCorner();
    gl::drawmode(gl::PUPDRAW);
    gl::color(VN_dialogDark);
    // Covers 21 x 21 pixels with the corner off its middle: 7 to the left and below, 13 to the
    // right and above.
    gl::sboxi(corner.x - HANDLE_BEFORE, corner.y - HANDLE_BEFORE, corner.x + HANDLE_BEHIND,
              corner.y + HANDLE_BEHIND);
    gl::color(VN_dialogGray);
    VN_sboxfi(corner.x - HANDLE_BEFORE + 1, corner.y - HANDLE_BEFORE + 1, corner.x + HANDLE_BEHIND - 1,
              corner.y + HANDLE_BEHIND - 1);
    gl::drawmode(gl::NORMALDRAW);
}

void vn_winCusLayDispMsg()
{
    if (!allVisible())
        return VN_statusDisplayMessage("The layout changes only while 4 views are visible.",
                                       VN_SEVERITY_WARNING);

    VN_statusDisplayMessage("Drag the mouse to change the 4 views' shape", VN_SEVERITY_MODE);
    VN_statusDisplayMouse("Resize views", "Restore layout", "");
    drawHandle();
}

// ---- Dragging ----

static bool stillDragging()
{
    if (VN_tabletActive)
        VN_tabletGetButtonUpEvent();
    return vn_isPressed(gl::LEFTMOUSE);
}

static void followPointer()
{
    const VN_Irect &area = VN_template.viewArea;
    const Corner start = sharedCorner();
    // Only the distance from here counts, so the corner doesn't jump to the pointer. With the
    // corner at 640 and a press at 645, a pointer at 700 puts it at 695.
    const int startX = gl::getvaluator(VN_coordx), startY = gl::getvaluator(VN_coordy);
    while (stillDragging()) {
        // In an area from 0 to 1000, x stays between 13 and 987. std::clamp needs a lower limit
        // that isn't above the upper one, and std::max ensures this: in an area from 0 to 20 both
        // limits are 13.
        const Corner wanted = {
            std::clamp(start.x + gl::getvaluator(VN_coordx) - startX, area.xmin + HANDLE_BEHIND,
                       std::max(area.xmin, area.xmax - 2 * HANDLE_BEHIND) + HANDLE_BEHIND),
            std::clamp(start.y + gl::getvaluator(VN_coordy) - startY, area.ymin + VN_titleHeight,
                       std::max(area.ymin, area.ymax - 2 * VN_titleHeight) + VN_titleHeight)};
        const Corner now = sharedCorner();
        gl::gsync();
        // A resting pointer causes no redraw.
        if (wanted == now)
            continue;

        // The corner moves before the handle is drawn again, because drawHandle takes its place
        // from the frames. The swap then shows the new frames and grid in one step.
        vn_winCusLayClear();
        moveCorner(wanted.x - now.x, wanted.y - now.y);
        VN_windowDrawAll();
        VN_drawGrid(nullptr, /*bothBuffers=*/0);
        drawHandle();
        const InMainWindow current;
        gl::swapbuffers();
    }
}

// The corner before the first drag, and the area of the views at that time
static std::optional<Corner> cornerBefore;
// Has a meaning only while cornerBefore holds a value.
static VN_Irect areaBefore;

static Corner formerCorner()
{
    // vn_inOtherArea converts frames, so the corner travels as the upper right corner of one. This
    // keeps its share of the area if the area has changed since the first drag. cornerBefore must
    // hold a value.
    const VN_Irect frame = {0, cornerBefore->x, 0, cornerBefore->y};
    const VN_Irect fitted = vn_inOtherArea(frame, areaBefore, VN_template.viewArea);
    return {fitted.xmax, fitted.ymax};
}

void vn_windowCustomLayout(VN_Event *event, int x, int y)
{
    if (!allVisible())
        return;

    const Corner corner = sharedCorner();
    if (event->code == gl::LEFTMOUSE) {
        if (x < corner.x - HANDLE_BEFORE || x > corner.x + HANDLE_BEHIND || y < corner.y - HANDLE_BEFORE ||
            y > corner.y + HANDLE_BEHIND) {
            // A press beside the handle is used up here.
            event->type = VN_EVENT_NONE;
            return;
        }
        // Later drags keep the first value, so a restore goes back to the layout before the first
        // drag, not the last one.
        if (!cornerBefore) {
            cornerBefore = corner;
            areaBefore = VN_template.viewArea;
        }
        vn_windowCloseDisplayAll();
        followPointer();
    } else if ((event->code == gl::MIDDLEMOUSE || event->code == gl::RIGHTMOUSE) && cornerBefore) {
        // cornerBefore stays set after a restore, so the layout can be restored again after
        // another drag. Before the first drag these buttons leave the event unchanged.
        vn_windowCloseDisplayAll();
        const Corner former = formerCorner();
        moveCorner(former.x - corner.x, former.y - corner.y);
        vn_winCusLayClear();
    } else {
        return;
    }

    drawHandle();
    // Pairs with vn_windowCloseDisplayAll in both branches above, once the frames have their final
    // places.
    vn_windowRestoreDisplayAll();
    event->type = VN_EVENT_REDRAW_LAYOUT;
    // Spreadsheet views are told of their new size one by one, including those that were not
    // dragged wider.
    for (__VN_Grafport *view = nullptr; VN_windowGetNext(&view);)
        if (view->camera->viewType == VN_VIEW_SPREADSHEET)
            VN_spdViewSizeNew(view);
}
