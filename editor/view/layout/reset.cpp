// Resets the views before a scene or a setup is read, and applies the loaded settings afterwards.

#include "core/matter/camera.h"
#include "core/model/active_module.h"
#include "core/model/graflist/display_triangles.h"
#include "core/model/view.h"
#include "core/system/process.h"
#include "editor/ui/canvas.h"
#include "editor/ui/module.h"
#include "editor/view/display_modes.h"
#include "editor/view/gadgets.h"
#include "editor/view/layout.h"
#include "editor/view/view.h"

void VN_windowResetAll()
{
    if (VN_standaloneRenderer)
        return;

    vn_resetToggleFlag();
    for (__VN_Grafport *view = nullptr; VN_windowGetNext(&view);) {
        if (view->zoomed)
            VN_unZoomWindow(view);
        vn_windowRestoreSize(view);
    }
    for (__VN_Grafport *view = nullptr; VN_windowGetNext(&view);) {
        view->visible = 1;
        VN_dispModeToggle(view, VN_DISPLAY_WIRE);
    }
    VN_cleanUpTriangle(/*onlySelected=*/0);
    vn_resetToggleFlag();
}

// The display type was loaded, but its window isn't open yet.
static void openDisplay(__VN_Grafport *view)
{
    const VN_DisplayType wanted = view->displayType, other = view->altDisplayType;
    if (wanted == VN_DISPLAY_WIRE)
        return;
    view->displayType = VN_DISPLAY_WIRE;
    VN_dispModeToggle(view, VN_dispModeConvert(view, wanted));
    view->altDisplayType = other;
}

static void restore(__VN_Grafport *view)
{
    const VN_Grafsize size = view->sizeMode;
    if (view->zoomed) {
        view->zoomed = 0; // the frame isn't enlarged yet
        VN_windowZoomWin(view);
    } else {
        VN_getWindowViewport(view);
    }
    VN_windowSizeSet(view, size);
    openDisplay(view);

    const int former = view->prevSlot;
    vn_windowCameraMenuSet(view, vn_windowSaveSlot(view));
    view->prevSlot = former;
}

void VN_windowRestoreAll()
{
    if (VN_standaloneRenderer)
        return;

    for (__VN_Grafport *view = nullptr; VN_windowGetNext(&view);)
        vn_windowNoteHeight(view, VN_camIdConvert(view->camera->viewType));
    vn_windowHideCovered();
    for (__VN_Grafport *view = nullptr; VN_windowGetNextVisible(&view);)
        restore(view);
    for (__VN_Grafport *view = nullptr; VN_windowGetNext(&view);) {
        // A hidden view has no window of its own: the middle button restores its display later.
        if (!view->visible && view->displayType != VN_DISPLAY_WIRE) {
            view->altDisplayType = view->displayType;
            view->displayType = VN_DISPLAY_WIRE;
        }
        if (view->displayType == view->altDisplayType)
            view->altDisplayType = view->displayType == VN_DISPLAY_WIRE ? VN_DISPLAY_SHADE : VN_DISPLAY_WIRE;
    }

    vn_windowDrawAllInBoth();

    if (!VN_network || !VN_activeCanvas)
        return;
    vn_groupDeactivateCanvas(VN_activeCanvas, /*refresh=*/1);
    for (int i = 0; i < VN_MODULE_COUNT && VN_network[VN_active].disabled; ++i)
        if (!VN_network[i].disabled)
            VN_active = i;
    VN_activeCanvas = VN_network[VN_active].canvas;
    vn_setActiveCanvas(VN_active);
    VN_canvasDraw(VN_activeCanvas, /*full=*/0); // questions may be asked before the module runs
}
