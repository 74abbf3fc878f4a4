// The camera that every scene has of its own

#include "sceneapi/camera.h"

#include "core/graphic/graflist.h"
#include "core/matter/camera.h"
#include "core/model/current_scene.h"
#include "core/system/errors.h"
#include "core/ui/canvas.h"
#include "core/view/view.h"
#include "sceneapi/in_scene.h"

int qln_cameraCreate(const QLN_Scene *scene)
{
    if (!scene)
        return VN_error(VN_ERR_BAD_ARGUMENT, "qln_cameraCreate():scn:");
    if (const int status = qln_sidCameraReallocate(1))
        return status;

    return qln_inScene(scene, [] {
        VN_Camera *camera = VN_procData->camera;
        camera->viewType = VN_VIEW_PERSPECTIVE;
        VN_graflistAddData(vn_currentGrafList(), camera, VN_GRAF_CAMERA, 0);

        if (__VN_GrafNode *node = VN_findGlData(vn_currentGrafList(), camera, VN_GRAF_CAMERA)) {
            node->display = VN_SHOW_HIDDEN;
            if (node->prev && node->prev->type == VN_GRAF_CAMERA_INTEREST)
                node->prev->display = VN_SHOW_HIDDEN;
        }
        return 0;
    });
}

void qln_cameraSetCurrent(const QLN_Scene *scene)
{
    VN_Camera *camera = qln_sceneGetCamera(scene);
    VN_procData->camera = camera;
    if (VN_template.nbViews <= 0 || !VN_template.views)
        return;

    __VN_Grafport &last = VN_template.views[VN_template.nbViews - 1];
    if (last.slots)
        last.slots[VN_camIdConvert(VN_VIEW_PERSPECTIVE)].camera = camera;
    if (last.camera && last.camera->viewType == VN_VIEW_PERSPECTIVE)
        last.camera = camera;
}
