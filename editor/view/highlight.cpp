// Highlights without a refresh: clears single planes of a view, and draws nodes straight into the visible buffer.

#include "core/matter/camera.h"
#include "core/model/graflist.h"
#include "core/model/graflist/colour.h"
#include "core/model/view.h"
#include "core/system/process.h"
#include "draw/colours.h"
#include "draw/graphic_start.h"
#include "draw/planes.h"
#include "draw/view_projection.h"
#include "editor/view/draw_list.h"
#include "editor/view/refresh.h"
#include "editor/view/view.h"
#include "platform/gl/gl.h"

// ---- Clearing, in the current view

static void clearPlanes(int mask)
{
    const vn_KeepPlanes kept;
    vn_drawIntoPlanes(mask);
    VN_winColour(VN_windowViewport);
    gl::clear();
}

void vn_clearAll()
{
    clearPlanes(VN_objectWM);
}

void VN_clearSelect()
{
    clearPlanes(VN_select7WM);
}

void VN_myclearSelect()
{
    if (VN_standaloneRenderer)
        return;

    // Pending redraws run before the clearing, so that none of them is left to draw into the
    // cleared planes afterwards.
    vn_refreshChanged();
    vn_refreshNow();
    __VN_Grafport *view = nullptr;
    while (VN_windowGetNextActive(&view)) {
        if (view->camera->viewType == VN_VIEW_FCURVES || view->displayType != VN_DISPLAY_WIRE)
            continue;
        // The window is set before the view, and the two are released in reverse order. A view
        // that is skipped above must not reach either pair.
        VN_windowSet(VN_DRAWING_BOTH);
        vn_softSetGrafport(view);
        VN_clearSelect();
        VN_unsetGrafport();
        VN_windowUnset();
    }
}

// ---- Highlighting

static bool showsHighlights(const __VN_Grafport &view)
{
    const int kind = view.camera->viewType;
    return kind != VN_VIEW_FCURVES && kind != VN_VIEW_DOPESHEET &&
           (view.displayType == VN_DISPLAY_WIRE || view.displayType == VN_DISPLAY_ROTO_W ||
            view.displayType == VN_DISPLAY_DEPTH);
}

void VN_graflistHiliteData(VN_GrafList *list, void *data)
{
    // Data without a node, or with a hidden one, ends the call before any refresh is forced.
    __VN_GrafNode *node = VN_findGlData(list, data, VN_GRAF_ANY);
    if (!node || node->display == VN_SHOW_HIDDEN)
        return;

    vn_refreshChanged();
    vn_refreshNow();
    __VN_Grafport *view = nullptr;
    while (VN_windowGetNextActive(&view)) {
        if (!showsHighlights(*view))
            continue;
        VN_setGrafport(view);
        {
            // The inner block ends the life of `kept` before VN_unsetGrafport, so its destructor
            // runs while the view is still current.
            const vn_KeepPlanes kept;
            // The buffer setting is read before front drawing is switched on. Masked with
            // FRNTBUFFER below, it leaves front drawing on if it was on before, and otherwise
            // switches it off.
            const int buffers = gl::getbuffer();
            gl::frontbuffer(1);
            gl::setlinestyle(VN_STYLE_SOLID);
            vn_drawIntoPlanes(VN_select7WM);
            // The node stands for itself here, not for an instance that shows its master's node,
            // so it is also its own state node.
            vn_drawGrafnode(view, node, /*stateNode=*/node, /*withOverlay=*/0);
            gl::frontbuffer(buffers & gl::FRNTBUFFER);
        }
        VN_unsetGrafport();
    }
}
