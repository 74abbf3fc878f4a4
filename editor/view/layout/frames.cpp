// Draws the frames of the views: outline, title bar and background.

#include "core/matter/camera.h"
#include "core/model/graflist/colour.h"
#include "core/system/event.h"
#include "draw/boxes.h"
#include "draw/interface_colours.h"
#include "draw/over_picture.h"
#include "editor/ui/canvas.h"
#include "editor/ui/canvas/main_window.h"
#include "editor/view/gadgets.h"
#include "editor/view/layout.h"
#include "editor/view/refresh.h"
#include "platform/gl/gl.h"

// Paints the views' frames into the main window, and does nothing there while VN_sysid isn't
// positive. VN_windowDrawAll fills the background, then passes either the zoomed view or the
// visible ones to VN_windowDraw, directly or through vn_windowFrameRedraw. This helper tells
// whether the viewport fills the inside of the frame, which needs an orthographic camera and no
// active ruler. Other views get a margin painted first.
static bool fillsItsFrame(const __VN_Grafport *view)
{
    const bool hasRulers =
        (view->vertRuler && view->vertRuler->active) || (view->horizRuler && view->horizRuler->active);
    return view->camera->mode == VN_CAMERA_ORTHOGRAPHIC && !hasRulers;
}

void VN_windowDraw(__VN_Grafport *view)
{
    if (VN_sysid <= 0 || !view->camera)
        return;

    const InMainWindow current;
    const VN_Irect &frame = view->frame, &area = view->viewport;
    gl::writemask(VN_wholeSystemWM);
    if (!fillsItsFrame(view)) {
        gl::color(VN_windowBack);
        VN_sboxfi(frame.xmin + 1, frame.ymin + 1, frame.xmax - 1, frame.ymax - VN_titleHeight);
        gl::color(VN_windowText);
        // Lies one pixel outside the viewport, so the fill below doesn't cover it.
        gl::sboxi(area.xmin - 1, area.ymin - 1, area.xmax + 1, area.ymax + 1);
    }
    gl::color(VN_windowViewport);
    VN_sboxfi(area.xmin, area.ymin, area.xmax, area.ymax);
    gl::color(view->hilite ? VN_windowFrameHilite : VN_windowText);
    gl::sboxi(frame.xmin, frame.ymin, frame.xmax, frame.ymax);
    VN_windowGadjet(view, VN_PART_NONE, /*frontBuffer=*/0);
}

void vn_windowFrameRedraw(__VN_Grafport *view)
{
    if (VN_sysid <= 0)
        return;

    const InMainWindow current;
    const VN_Irect &frame = view->frame;
    // VN_windowDraw leaves this setting alone, so its lines and areas also reach the front buffer.
    // Front drawing is off afterwards, whatever it was before.
    gl::frontbuffer(1);
    gl::writemask(VN_wholeSystemWM);
    gl::color(VN_windowViewport);
    VN_sboxfi(frame.xmin + 1, frame.ymin + 1, frame.xmax - 1, frame.ymax - VN_titleHeight);
    VN_windowDraw(view);
    gl::frontbuffer(0);
}

void VN_windowDrawAll()
{
    if (VN_sysid <= 0)
        return;

    const InMainWindow current;
    const VN_Irect &area = VN_activeCanvas ? VN_activeCanvas->viewArea : VN_template.viewArea;
    gl::writemask(0xFFF);
    gl::color(VN_viewBack);
    VN_sboxfi(area.xmin, area.ymin, area.xmax, area.ymax);

    __VN_Grafport *zoomed = nullptr;
    for (__VN_Grafport *view = nullptr; VN_windowGetNextVisible(&view);)
        if (view->zoomed)
            zoomed = view;
    // A zoomed view takes the whole area, so the frames of the others are left out.
    if (zoomed)
        return VN_windowDraw(zoomed);
    for (__VN_Grafport *view = nullptr; VN_windowGetNextVisible(&view);) {
        if (vn_isOverPicture(*view))
            vn_windowFrameRedraw(view);
        else
            VN_windowDraw(view);
    }
}

void vn_windowDrawAllInBoth()
{
    VN_windowDrawAll();
    {
        // The block limits `current` to the swap. VN_windowDrawAll makes its own.
        const InMainWindow current;
        gl::swapbuffers();
    }
    // The swap has brought the other buffer to the back, and it gets the same frames.
    VN_windowDrawAll();
    vn_refreshViews(); // the frames' backgrounds cover the scene and the grid
}
