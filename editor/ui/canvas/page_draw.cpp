// Draws the whole screen page of a module

#include <utility>

#include "core/database/playctrl.h"
#include "core/model/graflist/colour.h"
#include "core/model/view.h"
#include "core/system/hardware.h"
#include "core/system/status.h"
#include "draw/boxes.h"
#include "draw/interface_colours.h"
#include "editor/ui/canvas.h"
#include "editor/ui/canvas/main_window.h"
#include "editor/ui/canvas/play_box.h"
#include "editor/ui/canvas/status_boxes.h"
#include "editor/ui/message_field.h"
#include "editor/ui/module.h"
#include "editor/ui/status.h"
#include "editor/view/layout.h"
#include "editor/view/refresh.h"
#include "platform/gl/gl.h"

using namespace gl;

static void fill(const VN_Irect &zone, int colour)
{
    color(colour);
    VN_sboxfi(zone.xmin, zone.ymin, zone.xmax, zone.ymax);
}

static void drawBackground(const VN_Canvas *canvas)
{
    const OnWholeScreen window;
    fill(canvas->statusZone, VN_statusBack);

    // Frames for the rows of messages, mouse buttons and the frame slider. The boxes to the right of the lower two rows
    // have their own frames.
    static const struct {
        int bottom, top, right;
    } rows[][3] = {{{1, 24, 223}, {27, 50, 223}, {53, 76, 2}}, {{1, 19, 182}, {21, 40, 182}, {42, 59, 2}}};
    const VN_Irect &zone = canvas->statusZone;
    color(VN_statusText);
    // The comparison serves as the index: 1 on a small screen, otherwise 0. `right` is a distance
    // from the zone's right edge, so 223 leaves room for the boxes there.
    for (const auto &row : rows[VN_screenRes == VN_SCREEN_SMALL])
        sboxi(zone.xmin + 2, zone.ymin + row.bottom, zone.xmax - row.right, zone.ymin + row.top);
}

static void drawStatusArea()
{
    static bool drawn = false;
    // `exchange` returns the former value, so only the first call resets the mode box, before it
    // is drawn.
    if (!std::exchange(drawn, true))
        vn_modeBoxInit();
    VN_statusDisplayMouse(VN_currentLeftmouse, VN_currentMiddlemouse, VN_currentRightmouse);
    vn_statusDisplayUserLogin();
    vn_statusRedraw();
    vn_statusDisplayModeBox();
    VN_fsliderDraw(VN_frameCurrent);
}

void vn_panelUpdate()
{
    VN_refreshAllControls();
    vn_modeBoxUpdate();
    vn_fsliderUpdate();
    VN_playboxUpdate();
}

static void drawViews(const VN_Canvas *canvas)
{
    {
        const OnWholeScreen window(OnWholeScreen::BACK);
        // Replaces the mask that OnWholeScreen has just set. The block ends before the views are
        // drawn, so that the former mask, window and coordinates are back by then.
        if (VN_bitPlanes > 8)
            writemask(VN_objectWM);
        fill(canvas->viewArea, VN_viewBack);
    }
    const __VN_Grafport *zoomed = nullptr;
    __VN_Grafport *view = nullptr;
    while (!zoomed && VN_windowGetNextVisible(&view))
        zoomed = view->zoomed ? view : nullptr;
    // The search above stops at the first zoomed view, perhaps midway, so `view` must be null
    // again for the second pass to start over.
    view = nullptr;
    // A zoomed view is drawn alone; without one, each visible view is drawn.
    while (VN_windowGetNextVisible(&view))
        if (!zoomed || view == zoomed) {
            VN_windowDraw(view);
            VN_drawGrid(view, /*bothBuffers=*/0);
        }
}

// Without `full`, the status area, views and play box are left as they are. The panel zones are
// filled before VN_controlInit, since a later fill would erase any controls in them.
void VN_canvasDraw(VN_Canvas *canvas, int full)
{
    if (!canvas || !hasMainWindow())
        return;
    if (full) {
        drawBackground(canvas);
        drawStatusArea();
    }
    {
        const OnWholeScreen window;
        VN_serverDraw(canvas);
        fill(canvas->panelZone1, VN_background);
        fill(canvas->panelZone2, VN_background);
    }
    VN_controlInit(canvas, /*front=*/0);
    if (full) {
        drawViews(canvas);
        vn_colorBoxDisplay();
        vn_colorBoxHide();
        VN_playBoxDisplay();
    }
}
