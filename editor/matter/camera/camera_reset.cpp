/*
 * Resets cameras to the defaults for their type of view and redraws the views that show them.
 * VN_initCamDefault fills the table of defaults from the view template, and the resets copy from
 * it, so it has to run before them. A reset of all views changes every visible view first and then
 * redraws them together.
 */
#include <iterator>

#include "core/matter/camera.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/view.h"
#include "core/system/progress.h"
#include "core/system/status.h"
#include "draw/over_picture.h"
#include "editor/matter/camera.h"
#include "editor/ui/canvas.h"
#include "editor/ui/status.h"
#include "editor/view/display_modes.h"
#include "editor/view/draw_over.h"
#include "editor/view/gadgets.h"
#include "editor/view/layout.h"
#include "editor/view/refresh.h"
#include "editor/view/view.h"

// --- Redraw

// Redraws a view; null: all views. Draws twice with a swap between, so that both buffers are the same.
static void redraw(__VN_Grafport *view, int flags)
{
    VN_refreshSystem(view, vn_currentGrafList(), flags | VN_REFRESH_SWAP);
    VN_refreshSystem(view, vn_currentGrafList(), flags);
}

static constexpr int wholeScene = VN_REFRESH_CLEAR | VN_REFRESH_ALL | VN_REFRESH_GHOSTED;

// Redraws a view in its display mode. Changing the mode and back draws both of its buffers.
static void redrawWithMode(__VN_Grafport *view)
{
    // The mode is remembered because the first toggle changes it. A view in wire mode has nothing
    // to toggle and isn't drawn here.
    const VN_DisplayType mode = view->displayType;
    if (mode != VN_DISPLAY_WIRE) {
        VN_dispModeToggle(view, VN_DISPLAY_WIRE);
        VN_dispModeToggle(view, mode);
    }
}

void vn_camRefreshViews(VN_Camera *camera)
{
    bool isShown = false;
    // A null camera ends the loop at once, so nothing is drawn. Several views may show the same
    // camera, hence no break after the first match.
    for (__VN_Grafport *view = nullptr; camera && VN_windowGetNextVisible(&view);) {
        if (view->camera != camera)
            continue;

        isShown = true;
        VN_getWindowViewport(view);
        VN_windowDraw(view);
        if (VN_rgbActive)
            redrawWithMode(view);
        else
            VN_drawGrid(view, /*bothBuffers=*/1);
    }
    // Without RGB the loop has drawn only windows and grids, so the scene follows in one pass over
    // all views.
    if (isShown && !VN_rgbActive)
        redraw(nullptr, wholeScene);
}

// --- Reset to defaults

void VN_camReset(VN_Camera *camera, VN_Camera *defaults)
{
    if (!camera || !defaults)
        return;

    // Views of curves, schematics and tables keep their camera as it is.
    switch (camera->viewType) {
    case VN_VIEW_FCURVES:
    case VN_VIEW_SCHEMATIC:
    case VN_VIEW_DOPESHEET:
    case VN_VIEW_SPREADSHEET:
        return;
    case VN_VIEW_PERSPECTIVE: {
        // The transfer overwrites the picture format as well, which belongs to the user's picture
        // and not to the point of view. It is put back from this copy, and the projection plane is
        // computed last, from the restored values.
        const VN_Camera former = *camera;
        VN_cameraTransfer(defaults, camera);
        camera->pictureFormat = former.pictureFormat;
        camera->customAspect = former.customAspect;
        camera->customWidth = former.customWidth;
        camera->customHeight = former.customHeight;
        camera->aspect = former.aspect;
        VN_resetCamProjPlane(camera);
        return;
    }
    default:
        VN_cameraTransfer(defaults, camera);
    }
}

void vn_camResetAllViews()
{
    for (__VN_Grafport *view = nullptr; VN_windowGetNextVisible(&view);) {
        if (view->ctrlCam)
            view->ctrlCam->angle = 0;
        // The table is indexed by the converted view type, so each view gets the defaults of its
        // own kind.
        if (view->camera)
            VN_camReset(view->camera, &vn_camDefaults[VN_camIdConvert(view->camera->viewType)]);
        if (vn_isOverPicture(*view))
            VN_dovViewReset(view);
        VN_windowGadjet(view, VN_PART_NONE, /*frontBuffer=*/1);
    }
}

void VN_cameraReset()
{
    VN_cursorChange(VN_CURSOR_BUSY);
    vn_statusWork("Reset camera, please wait...");

    vn_camResetAllViews();
    redraw(nullptr, wholeScene | VN_REFRESH_DECOR);

    VN_cursorChange(VN_CURSOR_NORMAL);
}

void VN_initCamDefault()
{
    // All views start with the same nine cameras.
    const VN_VantWindow *slots = VN_template.views ? VN_template.views->slots : nullptr;
    // Without a template slots is null, the loop doesn't run and the table stays unchanged.
    for (int i = 0; slots && i < std::ssize(vn_camDefaults); ++i)
        VN_cameraTransfer(slots[i].camera, &vn_camDefaults[i]);
}
