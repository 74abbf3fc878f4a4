// Redraws one view, into the buffers that the caller has chosen.

#include "core/model/view.h"
#include "core/matter/camera.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/graflist/colour.h"
#include "core/system/hardware.h"
#include "core/system/process.h"
#include "draw/colours.h"
#include "draw/graphic_start.h"
#include "draw/planes.h"
#include "draw/view_projection.h"
#include "editor/dopesheet.h"
#include "editor/ui/canvas/main_window.h"
#include "editor/ui/event.h"
#include "editor/view/depth_cue.h"
#include "editor/view/draw_list.h"
#include "editor/view/pick.h"
#include "editor/view/refresh.h"
#include "editor/view/view.h"
#include "platform/gl/gl.h"

// Marked views come without VN_REFRESH_BOTH, because markViews() strips it. They draw with
// VN_DRAWING_FRONT_OFF, and draw() then swaps and copies the buffers.
static VN_DrawingMode buffersOf(int flags)
{
    return flags & VN_REFRESH_BOTH ? VN_DRAWING_BOTH : VN_DRAWING_FRONT_OFF;
}

void vn_refreshWire(__VN_Grafport *view, int flags)
{
    const bool isWire = view->displayType == VN_DISPLAY_WIRE;
    // Only a wire display sets up its window here. For other display types the caller must have
    // chosen the window with gl::winset(), as refreshOverPicture() does.
    if (isWire)
        VN_windowSet(buffersOf(flags));
    VN_setGrafport(view);

    // The clearing must match what is drawn below. Without VN_REFRESH_ALL the unselected nodes are
    // not drawn again, so their lines have to survive. vn_refreshSelected(), for example, sends
    // CLEAR and GHOSTED and so gets VN_clearSelect().
    if ((flags & VN_REFRESH_CLEAR) && (flags & VN_REFRESH_ALL))
        vn_clearAll();
    else if (flags & VN_REFRESH_CLEAR)
        VN_clearSelect();
    if (flags & VN_REFRESH_DECOR)
        vn_refreshDecorations(view);
    VN_drawGraflist(view, flags & VN_REFRESH_ALL, /*unused=*/0, /*drawSelected=*/1,
                    flags & VN_REFRESH_GHOSTED);

    VN_unsetGrafport();
    if (isWire)
        VN_windowUnset();
}

void vn_refreshDepth(__VN_Grafport *view, int flags)
{
    VN_setGrafport(view);
    VN_windowSet(buffersOf(flags));
    const VN_DepthCue &cue = view->depthCue;
    // Red goes into the lowest byte, then green, then blue: 255, 128, 0 gives 0x0080FF. A
    // component above 255 would spill into the next one.
    if (flags & VN_REFRESH_CLEAR)
        gl::czclear(uint32_t(cue.dcRed) | uint32_t(cue.dcGreen) << 8 | uint32_t(cue.dcBlue) << 16,
                    VN_zbufferMax);
    VN_depthcueValidateNearFar(view);

    // This global points into the view itself and is reset after the nodes, so that later drawing
    // of other views does not pick up this cue.
    vn_drawingDepthCue = &cue;
    // Unselected nodes are drawn whatever was requested, since the clearing above spares nothing.
    VN_drawGraflist(view, /*drawUnselected=*/1, /*unused=*/0, /*drawSelected=*/1, flags & VN_REFRESH_GHOSTED);
    vn_drawingDepthCue = nullptr;

    gl::swapbuffers();
    VN_unsetGrafport();
    VN_windowUnset();
}

void VN_drawDopeSheet(__VN_Grafport *view, int flags)
{
    if (VN_standaloneRenderer)
        return;

    // mark() keeps VN_REFRESH_OVERLAY only if all merged requests carry it, so a single ordinary
    // request leads to a complete drawing.
    const bool onlyOverlay = flags & VN_REFRESH_OVERLAY;
    VN_setGrafport(view);
    VN_windowSet(buffersOf(flags));
    if (flags & VN_REFRESH_CLEAR)
        onlyOverlay ? VN_clearSelect() : vn_clearAll();
    if (onlyOverlay) {
        const vn_KeepPlanes former;
        vn_dopeOverlayDraw(view);
    } else {
        vn_clearDecorations();
        vn_drawViewRulers(view);
        vn_dopeSheetItemKeysDraw(view);
    }
    VN_unsetGrafport();
    VN_windowUnset();
}

// ---- Single nodes, drawn straight into the views ----

namespace
{
// Draws nodes into a wire view, except hidden ones.
struct NodePainter {
    __VN_Grafport *view;
    bool withGhosted;

    void draw(__VN_GrafNode *node) const
    {
        // Visible nodes pass, ghosted ones only if withGhosted is set, and any other display state
        // is skipped.
        if (node->display != VN_SHOW_VISIBLE && !(withGhosted && node->display == VN_SHOW_GHOSTED))
            return;
        gl::setlinestyle(node->display == VN_SHOW_VISIBLE ? VN_STYLE_SOLID : VN_STYLE_DASHED);
        vn_drawGrafnode(view, node, /*stateNode=*/node, /*withOverlay=*/0);
        // The line style is shared GL state, so dashes from a ghosted node would otherwise carry
        // over to whatever is drawn next.
        gl::setlinestyle(VN_STYLE_SOLID);
    }
    void drawSelected() const
    {
        VN_GrafList *list = vn_currentGrafList();
        for (__VN_GrafNode *node : vn_nodes(list))
            if (node->selected)
                draw(node);
    }
};
} // namespace

// Calls paint for each active view that passes isMeant. The view is current, and only the given planes are written.
template <class IsMeant, class Paint>
static void paintViews(int buffers, int planes, const IsMeant &isMeant, const Paint &paint)
{
    for (__VN_Grafport *view = nullptr; VN_windowGetNextActive(&view);) {
        if (!isMeant(*view))
            continue;
        vn_drawingcam = view->camera;
        VN_windowSet(buffers);
        VN_setGrafport(view);
        {
            // Lives only for this block, so that planes chosen for one view do not carry over to
            // the next.
            const vn_KeepPlanes former;
            // With 0 the planes stay as they are.
            if (planes)
                vn_drawIntoPlanes(planes);
            paint(view);
        }
        VN_unsetGrafport();
        VN_windowUnset();
    }
}

static bool isTable(const __VN_Grafport &view)
{
    return view.camera->viewType == VN_VIEW_DOPESHEET || view.camera->viewType == VN_VIEW_SPREADSHEET;
}

template <class Paint>
static void paintIntoPlanes(const VN_GrafList *list, bool bothBuffers, int highlight, const Paint &paint)
{
    // Pending changes are drawn first. Otherwise the nodes would be painted over an outdated
    // picture, and the overdue redraw would soon wipe them out.
    vn_refreshChanged();
    vn_refreshNow();
    const int masks[] = {VN_unselectWM, VN_select1WM, VN_select2WM, VN_select7WM};
    // A highlight of 2 gives VN_select2WM; -1 or 4 gives 0, which means no restriction to planes.
    const int mask = highlight >= 0 && highlight < 4 ? masks[highlight] : 0;
    paintViews(
        bothBuffers ? VN_DRAWING_BOTH : VN_DRAWING_FRONT_OFF, mask,
        [=](const __VN_Grafport &view) {
            return view.displayType == VN_DISPLAY_WIRE && !isTable(view) && vn_viewGrafList(&view) == list;
        },
        [&](__VN_Grafport *view) {
            paint(NodePainter{view, /*withGhosted=*/true});
        });
}

void VN_foolDisplay(VN_GrafList *list, int bothBuffers, int highlight, __VN_GrafNode *node)
{
    paintIntoPlanes(list, bothBuffers, highlight, [=](const NodePainter &painter) {
        // A null or hidden node stands for the whole selection; a ghosted one is still drawn by
        // itself, dashed.
        if (node && node->display != VN_SHOW_HIDDEN)
            painter.draw(node);
        else
            painter.drawSelected();
    });
}

void vn_showNodes(int highlight, const std::vector<__VN_GrafNode *> &nodes)
{
    paintIntoPlanes(vn_currentGrafList(), /*bothBuffers=*/false, highlight, [&](const NodePainter &painter) {
        for (__VN_GrafNode *node : nodes)
            painter.draw(node);
    });
}

void VN_flashSelected(int highlight)
{
    VN_myclearSelect();
    VN_foolDisplay(vn_currentGrafList(), /*bothBuffers=*/0, highlight, /*node=*/nullptr);
    {
        const InMainWindow current;
        // The nodes were painted with VN_DRAWING_FRONT_OFF, so they appear only with this swap,
        // which must come before the pause.
        gl::swapbuffers();
    }
    vn_letUserLook(/*seconds=*/0.5f);
    // This only marks the views; the normal look returns when they are next drawn.
    vn_refreshSelected();
}
