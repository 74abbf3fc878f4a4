// Shows the kind of view that a command needs.

#include "core/dialog/menu.h"
#include "core/matter/camera.h"
#include "core/model/graflist.h"
#include "core/model/view.h"
#include "editor/ui/canvas.h"
#include "editor/ui/menu.h"
#include "editor/view/framing.h"
#include "editor/view/gadgets.h"
#include "editor/view/layout.h"

// Brings the f-curve editor or the perspective view onto the screen, and places the menus of the
// views. Both commands first undo enlargements that may cover the wanted view. If the view has
// another kind, they prepare the new one and then select it through the camera menu. The corners
// are indices in VN_template.views, so their order must stay that of the views: left column first,
// and lower before upper.
enum Corner { LOWER_LEFT, UPPER_LEFT, LOWER_RIGHT, UPPER_RIGHT };

// Returns the visible f-curve editor, or null. Enlarged views get their normal size back during the search
static __VN_Grafport *findCurves()
{
    for (__VN_Grafport *view = nullptr; VN_windowGetNext(&view);) {
        if (view->camera->viewType == VN_VIEW_FCURVES && view->visible)
            return view;
        // The test above comes first, so an enlarged f-curve editor is returned at its present
        // size.
        if (view->zoomed)
            VN_unZoomWindow(view);
    }
    return nullptr;
}

static __VN_Grafport *openCurves()
{
    // A tall view reaches into both rows, and would overlap the lower row that the editor is about
    // to fill.
    for (const Corner corner : {UPPER_RIGHT, UPPER_LEFT, LOWER_LEFT, LOWER_RIGHT})
        if (VN_template.views[corner].sizeMode == VN_SIZE_TALL)
            VN_windowSizeSet(&VN_template.views[corner], VN_SIZE_NORMAL);

    __VN_Grafport *view = &VN_template.views[LOWER_LEFT];
    vn_windowPrepareKind(view, VN_SLOT_FCURVES);
    view->active = 1;
    vn_windowCameraMenuSet(view, VN_SLOT_FCURVES);
    // The slot may hold the normal size, and vn_windowPrepareKind takes over what the slot holds.
    // The editor is widened here in that case.
    if (view->sizeMode == VN_SIZE_NORMAL)
        VN_windowSizeSet(view, VN_SIZE_WIDE);
    return view;
}

void VN_windowSetFcurveActive()
{
    if (VN_template.nbViews == 0)
        return;

    __VN_Grafport *shown = findCurves(), *view = shown ? shown : openCurves();
    VN_autozoom(VN_scngl, view);
    if (!shown)
        vn_windowDrawAllInBoth();
}

void VN_windowSetPerspectiveActive()
{
    if (VN_template.nbViews == 0)
        return;

    __VN_Grafport *view = &VN_template.views[UPPER_RIGHT];
    // Besides a zoomed view, two neighbours can cover this corner: a wide upper left view and a
    // tall lower right one.
    if (!view->visible) {
        for (__VN_Grafport *other = nullptr; VN_windowGetNext(&other);)
            if (other != view && other->zoomed)
                VN_unZoomWindow(other);
        if (VN_template.views[UPPER_LEFT].sizeMode == VN_SIZE_WIDE)
            VN_windowSizeSet(&VN_template.views[UPPER_LEFT], VN_SIZE_NORMAL);
        if (VN_template.views[LOWER_RIGHT].sizeMode == VN_SIZE_TALL)
            VN_windowSizeSet(&VN_template.views[LOWER_RIGHT], VN_SIZE_NORMAL);
        view->visible = 1;
    }
    if (view->camera->viewType != VN_VIEW_PERSPECTIVE) {
        vn_windowPrepareKind(view, VN_SLOT_PERSPECTIVE);
        view->active = 1;
        vn_windowCameraMenuSet(view, VN_SLOT_PERSPECTIVE);
    }
    vn_windowDrawAllInBoth();
}

// Places a menu below its gadget. Each view has four menus with consecutive ids, in the order of the layout file.
void vn_windowPopupSetPos(__VN_Grafport *view, __VN_Menu *menu)
{
    if (menu->id < 1 || menu->id > 16)
        return;

    // The menu is fitted before its width and height are used for the place.
    vn_menuFit(menu);
    const VN_Irect &frame = view->frame;
    const int left[] = {frame.xmin + 60, frame.xmax - menu->width - 10,
                        frame.xmin + vn_gadgetExtent(VN_PART_SCHEM_MODES).x,
                        frame.xmin + vn_gadgetExtent(VN_PART_QUERIES).x};
    // Ids 1 to 16 are four for each view. Id 6 gives (6 - 1) % 4 = 1, the second menu, which ends
    // 10 pixels before the frame's right edge.
    menu->x1 = left[(menu->id - 1) % 4];
    menu->x2 = menu->x1 + menu->width;
    menu->y2 = frame.ymax - 10;
    menu->y1 = menu->y2 - menu->height;
}
