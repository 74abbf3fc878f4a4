// The cameras of the views, and the views that show a camera

#include <algorithm>
#include <iterator>

#include "core/geometry/mesh.h"
#include "core/graphic/graflist.h"
#include "core/matter/camera.h"
#include "core/model/current_scene.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/system/errors.h"
#include "core/system/matrix.h"
#include "core/system/vector_operators.h"
#include "core/ui/canvas.h"
#include "core/ui/status.h"
#include "core/ui/told.h"
#include "core/view/over_picture.h"
#include "core/view/view.h"

static constexpr int viewTypes[] = {VN_VIEW_FRONT,       VN_VIEW_TOP,          VN_VIEW_RIGHT,
                                    VN_VIEW_PERSPECTIVE, VN_VIEW_ORTHOGRAPHIC, VN_VIEW_FCURVES,
                                    VN_VIEW_SCHEMATIC,   VN_VIEW_DOPESHEET,    VN_VIEW_SPREADSHEET};
enum : int { NB_DEFAULTS = std::size(viewTypes) };

VN_Camera vn_camDefaults[NB_DEFAULTS];

int VN_camIdConvert(int viewType)
{
    const int *found = std::find(std::begin(viewTypes), std::end(viewTypes), viewType);
    if (found != std::end(viewTypes))
        return int(found - viewTypes);

    vn_printMessage(VN_SEVERITY_ERROR, "Unexpected default in file '%s' at line %d:\n   %s",
                    "system/sys_camera", __LINE__, "Camera unknown");
    return 0;
}

int VN_camGetDefaultFromId(int viewType, VN_Camera *camera)
{
    if (!camera)
        return 0;

    *camera = vn_camDefaults[VN_camIdConvert(viewType)];
    return 1;
}

void VN_initCamDefault()
{
    // All views start with the same nine cameras
    const VN_VantWindow *slots = VN_template.views ? VN_template.views->slots : nullptr;
    for (int i = 0; slots && i < NB_DEFAULTS; ++i)
        VN_cameraTransfer(slots[i].camera, &vn_camDefaults[i]);
}

int camIsActive(int viewType)
{
    for (__VN_Grafport *view = nullptr; VN_windowGetNextVisible(&view);)
        if (view->camera && view->camera->viewType == viewType)
            return 1;
    return 0;
}

// --- redrawing

// Of one view, or of all. What is drawn is shown by the swap, and then stands in the other buffer too.
static void redraw(__VN_Grafport *view, int flags)
{
    VN_refreshSystem(view, vn_currentGrafList(), flags | VN_REFRESH_SWAP);
    VN_refreshSystem(view, vn_currentGrafList(), flags);
}

static constexpr int wholeScene = VN_REFRESH_CLEAR | VN_REFRESH_ALL | VN_REFRESH_GHOSTED;

// Leaving a display mode and coming back draws both of its buffers.
static void redrawWithMode(__VN_Grafport *view)
{
    const VN_DisplayType mode = view->displayType;
    if (mode != VN_DISPLAY_WIRE) {
        VN_dispModeToggle(view, VN_DISPLAY_WIRE);
        VN_dispModeToggle(view, mode);
    }
    redraw(view, wholeScene | VN_REFRESH_DECOR);
}

void vn_camRefreshViews(VN_Camera *camera)
{
    bool shown = false;
    for (__VN_Grafport *view = nullptr; camera && VN_windowGetNextVisible(&view);) {
        if (view->camera != camera)
            continue;

        shown = true;
        VN_getWindowViewport(view);
        VN_windowDraw(view);
        if (VN_rgbActive)
            redrawWithMode(view);
        else
            VN_drawGrid(view, 1);
    }
    if (shown && !VN_rgbActive)
        redraw(nullptr, wholeScene);
}

void VN_changeCameraAspect(VN_Camera *camera, int format)
{
    if (VN_camAspSet(camera, format))
        vn_camRefreshViews(camera);
}

// --- back to the defaults

void VN_camReset(VN_Camera *camera, VN_Camera *defaults)
{
    if (!camera || !defaults)
        return;

    switch (camera->viewType) {
    case VN_VIEW_FCURVES:
    case VN_VIEW_SCHEMATIC:
    case VN_VIEW_DOPESHEET:
    case VN_VIEW_SPREADSHEET:
        return;
    case VN_VIEW_PERSPECTIVE: {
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
        if (view->camera)
            VN_camReset(view->camera, &vn_camDefaults[VN_camIdConvert(view->camera->viewType)]);
        if (vn_isOverPicture(*view))
            VN_dovViewReset(view);
        VN_windowGadjet(view, VN_PART_NONE, 1);
    }
}

void VN_cameraReset()
{
    VN_cursorChange(VN_CURSOR_BUSY);
    vn_statusWork("Reset camera, please wait...");

    if (__VN_GrafNode *node = VN_findGlData(vn_currentGrafList(), VN_procData->camera, VN_GRAF_ANY))
        VN_cameraSaveHistory(node);
    vn_camResetAllViews();
    redraw(nullptr, wholeScene | VN_REFRESH_DECOR);

    VN_cursorChange(VN_CURSOR_NORMAL);
}

// --- face to face with a polygon

void vn_arbitraryView()
{
    const __VN_GrafNode *node = vn_currentGrafList() ? vn_currentGrafList()->lastSelected : nullptr;
    const __VN_Model *model = node ? vn_grafnodeModel(node) : nullptr;
    VN_Camera *camera = VN_procData->camera;
    const auto *mesh =
        model && model->type == VN_MODELTYPE_MESH ? static_cast<VN_Mesh *>(model->definition) : nullptr;
    if (!camera || !mesh || mesh->nbPolygons < 1)
        return VN_statusDisplayMessage("Select a mesh, and the polygon to look at.", VN_SEVERITY_WARNING);

    constexpr uint16_t SELECTED = 0x1;
    int chosen = 0;
    while (chosen < mesh->nbPolygons && !(mesh->polygons[chosen].flags & SELECTED))
        ++chosen;
    const VN_Polygon &polygon = mesh->polygons[chosen % mesh->nbPolygons];
    const float(*toWorld)[4] = (model->latdep ? model->latdep : model)->gmat;
    float forNormals[4][4];
    VN_Vector place, normal;
    VN_matrixTransposeInverse(toWorld, forNormals);
    VN_vectorMultiplyMatrix(&polygon.normal, forNormals, &normal, 1);
    VN_vectorMultiplyMatrix(&mesh->vertices[polygon.nodes[0].vertex].position, toWorld, &place, 1);
    if (!(length(normal) > 0))
        return VN_statusDisplayMessage("The polygon has no area.", VN_SEVERITY_WARNING);

    if (__VN_GrafNode *own = VN_findGlData(vn_currentGrafList(), camera, VN_GRAF_ANY))
        VN_cameraSaveHistory(own);
    const float distance = length(camera->position - camera->interest);
    camera->interest = place;
    camera->position = place + normal * (distance / length(normal));
    VN_refreshView(1, 1);
}
