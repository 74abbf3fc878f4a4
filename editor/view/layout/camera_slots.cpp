// A view has a slot for each kind of view, with a camera and all its settings.

#include <stdlib.h>
#include <string.h>

#include "core/dialog/menu.h"
#include "core/matter/camera.h"
#include "core/system/thread.h"
#include "editor/view/display_modes.h"
#include "editor/view/layout.h"
#include "editor/view/view.h"

// Switches a view between its kinds by exchanging settings with its slots. Cameras, grids and
// rulers are shared by pointer, so changes to them reach the slot at once. Display types,
// rotoscopy settings and size are copies, which vn_windowSaveSlot writes back. This function
// doesn't save them itself, so call vn_windowSaveSlot or vn_windowPrepareKind before it if they
// are to be kept. Without slots, or with a slot out of range, the view stays as it is.
void VN_setCurrentCam(__VN_Grafport *view, int slot)
{
    if (!view || !view->slots || slot < 0 || slot >= NB_VIEW_KINDS)
        return;

    const __VN_Menu *kinds = view->cameraMenu;
    if (kinds && kinds->entries && slot < kinds->count && kinds->entries[slot].label) {
        free(view->name);
        view->name = strdup(kinds->entries[slot].label);
    }
    view->prevSlot = view->camera ? VN_camIdConvert(view->camera->viewType) : VN_SLOT_SCHEMATIC;

    const VN_VantWindow &settings = view->slots[slot];
    view->camera = settings.camera;
    view->grid = settings.grid;
    view->vertRuler = settings.vertRuler;
    view->horizRuler = settings.horizRuler;
    view->memoCams = settings.memoCams;
    view->ctrlCam = settings.ctrlCam;
    view->displayType = settings.displayType;
    view->altDisplayType = settings.altDisplayType;
    view->rotoSettings = settings.rotoSettings;
    view->sizeMode = settings.sizeMode;
    view->gprops = settings.gprops;
}

void VN_showSceneCamera()
{
    VN_Camera *const sceneCamera = VN_procData->camera;
    // A reference to the slot's own pointer, so that the assignment at the end changes the slot.
    VN_Camera *&viewCamera = VN_mdlPers->slots[VN_SLOT_PERSPECTIVE].camera;
    if (!sceneCamera || viewCamera == sceneCamera)
        return;
    VN_cameraTransfer(viewCamera, sceneCamera); // these are the settings of the layout file
    // The view may be showing the camera that is freed next, so its pointer moves to the scene's
    // camera first.
    if (VN_mdlPers->camera == viewCamera)
        VN_mdlPers->camera = sceneCamera;
    cameraFree(viewCamera);
    disposeCamera(&viewCamera);
    viewCamera = sceneCamera;
}

int vn_windowSaveSlot(__VN_Grafport *view)
{
    if (!view->slots)
        return 0;

    int slot = 0;
    // The slot is found by its camera pointer, not by the view type. If slots 0 to 7 don't match,
    // the loop stops at 8, the last one.
    while (slot < NB_VIEW_KINDS - 1 && view->slots[slot].camera != view->camera)
        ++slot;

    VN_VantWindow &settings = view->slots[slot];
    settings.displayType = view->displayType;
    settings.altDisplayType = view->altDisplayType;
    settings.rotoSettings = view->rotoSettings;
    settings.sizeMode = view->sizeMode;
    settings.gprops = view->gprops;
    return slot;
}

void vn_windowPrepareKind(__VN_Grafport *view, int slot)
{
    VN_Camera *camera = view->camera;
    VN_VantWindow &next = view->slots[slot];
    // Read before vn_windowSaveSlot, which overwrites this value if the view is already in that
    // slot.
    const VN_DisplayType display = next.displayType;
    const VN_Grafsize size = view->sizeMode;
    const int formerSlot = vn_windowSaveSlot(view);
    if (!view->zoomed && next.sizeMode != size) {
        VN_windowSizeSet(view, next.sizeMode);
        // Written again after the size change, so that the former kind comes back at the size it
        // had.
        view->slots[formerSlot].sizeMode = size;
    }

    // The view takes the settings of the next kind before its display opens a window, which depends on them.
    const int rulers = view->grid ? view->grid->showRulers : 0;
    const int16_t kind = next.camera->viewType;
    view->rotoSettings = next.rotoSettings;
    view->camera = next.camera;
    view->vertRuler = next.vertRuler;
    view->horizRuler = next.horizRuler;
    if (view->grid)
        view->grid->showRulers = 0;
    VN_getWindowViewport(view);
    // During the toggle the next camera carries the former view type. The order matters: `kind`
    // was read before, and is put back right after.
    next.camera->viewType = camera->viewType;
    VN_dispModeToggle(view, VN_dispModeConvert(view, display));
    next.camera->viewType = kind;
    next.displayType = view->displayType; // the display type may have been refused
    next.rotoSettings = view->rotoSettings;
    // The former camera returns because VN_setCurrentCam, which makes the actual change, derives
    // prevSlot from it.
    view->camera = camera;
    if (view->grid)
        view->grid->showRulers = rulers;
}
