// Draws a scene without hidden lines in a view

#include "core/editor_calls.h"
#include "core/model/graflist/colour.h"
#include "core/model/view.h"
#include "core/render/hiddenline/visible_lines.h"
#include "core/system/status.h"
#include "draw/interface_colours.h"
#include "editor/ui/event.h"
#include "editor/view/refresh.h"
#include "platform/gl/gl.h"
#include "platform/irix/clock.h"

void vn_drawVisibleLines(const __VN_Grafport *view, const std::vector<vn_VisibleLine> &lines)
{
    const int mask = gl::getwritemask(), colour = gl::getcolor();
    const VN_Irect &area = view->viewport;
    gl::pushmatrix();
    gl::pushviewport();
    gl::viewport(area.xmin, area.xmax, area.ymin, area.ymax);
    gl::ortho2(-1, 1, -1, 1);
    gl::writemask(VN_gridWM);
    gl::color(VN_unselectWM);
    gl::clear();
    vn_clearAll();
    gl::writemask(VN_objectWM);
    gl::color(VN_color1 + VN_select7WM);
    for (const vn_VisibleLine &line : lines) {
        gl::bgnline();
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

// Waits for a click. A short click can be over before it is seen as held, but its press is still in the queue.
void vn_waitAtDrawing()
{
    VN_displayStatus("Press a mouse button to continue...");
    while (gl::inputPossible() && vn_buttonHeld())
        irix::pause(0.01);
    gl::qreset();
    while (gl::inputPossible() && !VN_mouseInterrupt() && !vn_buttonHeld())
        irix::pause(0.01);
    gl::qreset();
    VN_displayStatus("");
}
