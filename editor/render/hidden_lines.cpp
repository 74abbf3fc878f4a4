/*
 * Finds the visible lines of the scene and writes them into a file, draws them over the view, or
 * both. VN_hiddenRefresh does this for one frame: it keeps the view in wireframe, lets
 * vn_findLinesInSight collect the lines, and then serves file and screen from the same result.
 * vn_drawHiddenLineSequence calls it for each frame without waiting and refreshes the views once
 * at the end.
 */
#include "editor/render/hidden_lines.h"

#include <vector>

#include "core/matter/render/rencontrol.h"
#include "core/model/graflist/colour.h"
#include "core/model/view.h"
#include "core/render/hiddenline.h"
#include "core/render/view_sequence.h"
#include "core/system/process.h"
#include "core/system/status.h"
#include "draw/interface_colours.h"
#include "editor/render/render_window.h"
#include "editor/ui/status.h"
#include "editor/view/display_modes.h"
#include "editor/view/refresh.h"
#include "platform/gl/gl.h"

namespace
{
// Switches the view to wireframe while the object lives: hidden lines are drawn there.
class WireMode
{
  public:
    // Without a view the former mode is taken to be wireframe, so neither the constructor nor the
    // destructor switches anything.
    explicit WireMode(__VN_Grafport *ofView)
        : view(ofView), former(view ? view->displayType : VN_DISPLAY_WIRE)
    {
        if (former != VN_DISPLAY_WIRE)
            VN_dispModeToggle(view, VN_DISPLAY_WIRE);
    }
    ~WireMode()
    {
        if (former != VN_DISPLAY_WIRE)
            VN_dispModeToggle(view, former);
    }
    WireMode(const WireMode &) = delete;

  private:
    // Must stay ahead of former: members are initialised in this order, and former is read through
    // view.
    __VN_Grafport *view;
    const VN_DisplayType former;
};
} // namespace

static void drawLines(const __VN_Grafport *view, const std::vector<vn_VisibleLine> &lines)
{
    // Notes the write mask and the colour, because the drawing changes both and they have to be
    // put back at the end.
    const int mask = gl::getwritemask(), colour = gl::getcolor();
    const VN_Irect &area = view->viewport;
    gl::pushmatrix();
    gl::pushviewport();
    gl::viewport(area.xmin, area.xmax, area.ymin, area.ymax);
    // The end points of the lines reach from -1 to 1 across the viewport, whatever its size in
    // pixels.
    gl::ortho2(-1, 1, -1, 1);
    // The write mask decides which bit planes a clear or a line changes. The grid's planes are
    // cleared first, and the lines then go into those of the objects.
    gl::writemask(VN_gridWM);
    gl::color(VN_unselectWM);
    gl::clear();
    vn_clearAll();
    gl::writemask(VN_objectWM);
    gl::color(VN_color1 + VN_select7WM);
    for (const vn_VisibleLine &line : lines) {
        gl::bgnline();
        // Reads two floats from this address, so y must directly follow x.
        gl::v2f(&line.from.x);
        gl::v2f(&line.to.x);
        gl::endline();
    }

    gl::color(colour);
    gl::writemask(mask);
    gl::popmatrix();
    gl::popviewport();
    gl::swapbuffers();
}

static void waitAtDrawing()
{
    VN_displayStatus("Press a mouse button to continue...");
    vn_waitForClick();
    VN_displayStatus("");
}

int VN_hiddenRefresh(const char *file, int display, int wait, int allEdges)
{
    // The standalone renderer has no view and goes on with null: it can write the file but skips
    // everything on the screen.
    __VN_Grafport *view = VN_standaloneRenderer ? nullptr : vn_viewOfLines();
    if (!view && !VN_standaloneRenderer)
        return 0;

    // Lives until the function returns, so the former display mode comes back on the early return
    // as well.
    const WireMode mode(view);
    vn_LinesInSight linesInSight;
    const bool isWhole = vn_findLinesInSight(view, allEdges != 0, &linesInSight);
    VN_stopActivity();
    // An interrupted search leaves before the file is touched.
    if (!isWhole) {
        vn_refreshContents();
        return 0;
    }

    // Having no file to write counts as success, so drawing on the screen alone returns 1.
    const bool isWritten = !file || vn_writeLinesInSight(file, linesInSight);
    // Without a file the lines are drawn even if display is 0, as there would be no result
    // otherwise.
    const bool isOnScreen = view && (display || !file) && view->active && view->visible;
    if (isOnScreen)
        drawLines(view, linesInSight.lines);
    if (view && wait && linesInSight.hasEdges)
        waitAtDrawing();
    // Only a drawing that was waited for is replaced by the usual views here. Without the wait it
    // would vanish at once.
    if (isOnScreen && wait)
        vn_refreshViews();
    return isWritten;
}

bool vn_drawHiddenLineSequence(bool allEdges)
{
    const VN_RenControl &control = VN_defaultControl;
    const bool isWhole = vn_eachDrawnFrame(VN_DRAWN_LINES, [&](const char *name) {
        return VN_hiddenRefresh(control.outtofil ? name : nullptr, control.dispfb, /*wait=*/0, allEdges) != 0;
    });
    vn_refreshViews(); // the lines were drawn over the grid, too
    return isWhole;
}
