// The scene's camera and its interest as objects that are selected, shown and hidden

#include "core/matter/camera/shown_camera.h"

#include "core/database/elemdict.h"
#include "core/matter/camera.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/model_types.h"

__VN_GrafNode *vn_cameraNode(VN_Camera *camera, VN_GrafType type)
{
    VN_GrafList *list = vn_currentGrafList();
    return list && camera ? VN_findGlData(list, camera, type) : nullptr;
}

// Judged by the camera's node alone, whatever the interest shows. A camera without a node counts
// as hidden.
bool vn_cameraIsShown()
{
    const __VN_GrafNode *node = vn_cameraNode(VN_procData->camera, VN_GRAF_CAMERA);
    return node && node->display == VN_SHOW_VISIBLE;
}

static void show(VN_ShowState state)
{
    VN_Camera *camera = VN_procData->camera;
    VN_GrafList *list = vn_currentGrafList();
    if (!camera || !list)
        return;
    // The node is added first because vn_cameraShow only changes nodes that exist. Without this, a
    // camera that isn't in the graph yet would stay out of it.
    if (!vn_cameraNode(camera, VN_GRAF_CAMERA))
        VN_graflistAddData(list, camera, VN_GRAF_CAMERA, VN_ADD_UNSELECTED);
    vn_cameraShow(camera, state);
}

void vn_cameraShow(VN_Camera *camera, VN_ShowState state)
{
    for (const VN_GrafType type : {VN_GRAF_CAMERA, VN_GRAF_CAMERA_INTEREST})
        if (__VN_GrafNode *node = vn_cameraNode(camera, type))
            node->display = state;
}

void VN_showCamera()
{
    show(VN_SHOW_VISIBLE);
}

void VN_hideCamera()
{
    show(VN_SHOW_HIDDEN);
}

static void select(VN_GrafType type)
{
    VN_Camera *camera = VN_procData->camera;
    // A missing node is added as hidden, so that selecting the camera doesn't make it appear in
    // the views.
    if (!vn_cameraNode(camera, type))
        show(VN_SHOW_HIDDEN);
    // Looked up again, since show() may just have added it. Without a scene or camera there is
    // still none, and the selection stays as it was.
    if (__VN_GrafNode *node = vn_cameraNode(camera, type))
        VN_selectGrafnode(vn_currentGrafList(), node, VN_ONLY_NODE);
}

void VN_selectCamera()
{
    select(VN_GRAF_CAMERA);
}

void VN_selectInterest()
{
    select(VN_GRAF_CAMERA_INTEREST);
}

// Takes the first live element of the cameras chapter that has data, or null if there is none.
__VN_Elem *VN_camGetActive(VN_ElemDict *dict)
{
    for (__VN_Elem *elem : vn_liveElements(dict->chapters[chapters::cameras]))
        if (elem->data)
            return elem;
    return nullptr;
}
