// Drags the boxes of the schematic with the commands that transform objects in other views.

#include "core/database/elemdict.h"
#include "core/database/settings.h"
#include "core/matter/camera.h"
#include "core/model/graflist.h"
#include "core/model/model_types.h"
#include "core/model/schematic.h"
#include "core/model/view.h"
#include "core/system/vector.h"
#include "core/system/vector_operators.h"
#include "editor/model/transform/step.h"
#include "editor/schematic.h"
#include "editor/ui/event.h"
#include "editor/view/pick.h"
#include "editor/view/refresh.h"
#include "editor/view/view.h"
#include "platform/gl/gl.h"

// While the pointer is outside the view, the boxes keep moving, faster with the middle and right buttons.
static bool scrollsAtEdge(const __VN_Grafport *view, HeldButtons held, VN_Vector *offset)
{
    // The offset is written only when this returns true, so otherwise the caller keeps the one
    // measured from the pointer.
    const VN_Irect &area = view->viewport;
    const int x = gl::getvaluator(VN_coordx), y = gl::getvaluator(VN_coordy);
    const int across = x > area.xmax   ? 1
                       : x < area.xmin ? -1
                                       : 0,
              up = y > area.ymax   ? 1
                   : y < area.ymin ? -1
                                   : 0;
    if (!VN_glbSchem.autoScroll || (!across && !up))
        return false;
    // Middle and right multiply, so both together give tenfold speed. With a fov of 200 and only
    // the middle button held, a pass moves the boxes by 0.01 * 200 * 2 = 4 units.
    const float step = 0.01f * view->camera->fov * (held.middle ? 2 : 1) * (held.right ? 5 : 1);
    *offset = {step * float(across), step * float(up), 0};
    return true;
}

static void dragBoxes(__VN_Grafport *view, const VN_GrafList *list)
{
    // Must come before the first vn_dragStep, since its constructor measures the pixels and the
    // start position.
    const Dragging dragging(view);
    HeldButtons held = vn_heldButtons();
    // Fixed for the whole drag: a button pressed later changes only the speed at the edge.
    const int directions = vn_dragDirections(held);
    for (; held.any(); held = vn_heldButtons()) {
        // Called even when scrolling at the edge replaces the result, because it also records the
        // pointer position. Otherwise the boxes would jump when the pointer returns to the view.
        VN_Vector offset = vn_dragStep(directions);
        if (!scrollsAtEdge(view, held, &offset) && offset.x == 0 && offset.y == 0) {
            gl::gsync();
            continue;
        }

        bool hasLeftView = false;
        for (__VN_GrafNode *node : vn_nodes(list))
            if (node->selected != VN_SELECTED_NOT)
                hasLeftView |= vn_schemGrafNodeAddDelta(node, &offset) != 0;
        // The camera follows by the same offset as the boxes. Position and interest move together,
        // so the direction of view stays the same.
        if (hasLeftView && VN_glbSchem.autoScroll) {
            view->camera->position += offset;
            view->camera->interest += offset;
        }
        VN_refreshSystem(view, nullptr, VN_REFRESH_CLEAR | VN_REFRESH_ALL | VN_REFRESH_GHOSTED);
    }
    VN_schemComputeHierarchiesBBox(vn_currentDict());
}

bool vn_transformInSchematic(__VN_Grafport *view, bool drags)
{
    if (view->camera->viewType != VN_VIEW_SCHEMATIC || VN_glbManip.inputKind == VN_INPUT_TYPED)
        return false;

    // A double click acts even where a drag was requested. True is returned even if neither branch
    // runs.
    const bool acts = VN_DoubleClickStatus() || (!drags && VN_schematicMode);
    if (acts)
        VN_schematicAction(view, VN_gLSelect(view));
    else if (drags)
        dragBoxes(view, vn_viewGrafList(view));
    return true;
}
