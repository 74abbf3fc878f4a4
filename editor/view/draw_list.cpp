// Draws a view's objects, each in the planes and the line style of its state.

#include "editor/view/draw_list.h"
#include "core/matter/camera.h"
#include "core/model/graflist.h"
#include "core/model/graflist/colour.h"
#include "core/model/model.h"
#include "core/model/view.h"
#include "core/system/hardware.h"
#include "core/system/temporary_value.h"
#include "draw/graphic_start.h"
#include "draw/planes.h"
#include "editor/schematic.h"
#include "editor/view/pick.h"
#include "editor/view/refresh.h"
#include "editor/view/view.h"
#include "platform/gl/gl.h"
#include "platform/gl/point_arrays.h"

namespace
{
// Goes through nodes of a scene and decides for each whether it is drawn, into which planes and
// with which line style. VN_drawGraflist does this for a whole list and vn_drawNodes for a given
// selection; both pass selected nodes to drawSelectedNode, and drawNode finally sets planes and
// style and draws. Planes and line style are GL state that outlasts a node, so drawNode sets them
// each time and both loops end with solid lines.
enum LineStyle { SOLID = VN_STYLE_SOLID, GHOST = VN_STYLE_DASHED };

// Draws the model as its bounding box until the end of the block
class AsBox
{
  public:
    // A model that is already shown as a box is left out, so that the destructor doesn't clear a
    // setting that was there before.
    explicit AsBox(__VN_Model *model) : boxed(model && !model->bboxDisp ? model : nullptr)
    {
        if (!boxed)
            return;
        VN_modelComputeBounding(boxed);
        boxed->bboxDisp = 1;
    }
    ~AsBox()
    {
        if (boxed)
            boxed->bboxDisp = 0;
    }
    // A copy would clear bboxDisp at its own end, while the first object still needs it.
    AsBox(const AsBox &) = delete;

  private:
    __VN_Model *boxed;
};
} // namespace

static void drawNode(__VN_Grafport *view, __VN_GrafNode *node, int planes, LineStyle style)
{
    vn_drawIntoPlanes(planes);
    gl::setlinestyle(style);

    // Ghost and depth views have no planes for selected objects: only the colour marks them.
    const TemporaryValue colour(node->colour);
    const bool hasPlanes = view->displayType != VN_DISPLAY_DEPTH && view->displayType != VN_DISPLAY_GHOST;
    // Unselected nodes lose the colour bits outside VN_unselectWM and selected ones keep them. The
    // change is meant for this drawing only, hence the temporary value.
    if (!hasPlanes && !node->selected)
        node->colour &= VN_unselectWM;
    vn_drawGrafnode(view, node, /*stateNode=*/node, /*withOverlay=*/1);
}

// A selected node that isn't plainly visible is drawn dashed, or, if ghosts aren't wanted, as a
// solid bounding box.
static void drawSelectedNode(__VN_Grafport *view, __VN_GrafNode *node, bool asGhost)
{
    if (node->display == VN_SHOW_VISIBLE)
        return drawNode(view, node, VN_select7WM, SOLID);
    if (asGhost)
        return drawNode(view, node, VN_select7WM, GHOST);

    // The object needs a name: an unnamed one would end on this line, before the node is drawn.
    const AsBox box(vn_modelOf(node));
    drawNode(view, node, VN_select7WM, SOLID);
}

void VN_drawGraflist(__VN_Grafport *view, int drawUnselected, int, int drawSelected, int ghostSelected)
{
    VN_GrafList *list = vn_viewGrafList(view);
    const int viewType = view->camera->viewType;
    vn_drawingcam = view->camera;
    const vn_KeepPlanes former;
    const gl::PointBatch together;

    if (viewType == VN_VIEW_SCHEMATIC)
        vn_schemSetWindowData(view);
    if (VN_bitPlanes == 8) { // here the grid shares the planes of the objects
        vn_drawGrid(view);
        vn_drawAxis(view);
        if (view->camera->fieldGuide)
            vn_drawField(view);
    }

    // With drawSelected 0 and ghostSelected 1, a selected ghosted node is drawn dashed, while a
    // selected visible one is skipped.
    for (__VN_GrafNode *node : vn_nodes(list)) {
        // Tested before the hidden state, so a scanner appears among the function curves even when
        // it is hidden.
        if (node->type == VN_GRAF_SCANNER && viewType == VN_VIEW_FCURVES)
            drawNode(view, node, VN_select7WM, SOLID);
        else if (node->display == VN_SHOW_HIDDEN) {
            // Schematic views show hidden nodes too, whatever the draw flags say.
            if (viewType == VN_VIEW_SCHEMATIC)
                drawNode(view, node, node->selected ? VN_select7WM : VN_unselectWM, SOLID);
        } else if (!node->selected) {
            if (drawUnselected)
                drawNode(view, node, VN_unselectWM, node->display == VN_SHOW_GHOSTED ? GHOST : SOLID);
        } else if (drawSelected || (ghostSelected && node->display == VN_SHOW_GHOSTED))
            drawSelectedNode(view, node, ghostSelected != 0);
    }
    gl::setlinestyle(SOLID);
}

// Treats visible and ghosted nodes as VN_drawGraflist does with its three flags set, but draws no
// grid, axis or field.
void vn_drawNodes(__VN_Grafport *view, const std::vector<__VN_GrafNode *> &nodes)
{
    const vn_KeepPlanes former;
    const gl::PointBatch together;
    for (__VN_GrafNode *node : nodes)
        if (node->display != VN_SHOW_HIDDEN && node->selected)
            drawSelectedNode(view, node, /*asGhost=*/true);
        else if (node->display != VN_SHOW_HIDDEN)
            drawNode(view, node, VN_unselectWM, node->display == VN_SHOW_GHOSTED ? GHOST : SOLID);
    gl::setlinestyle(SOLID);
}
