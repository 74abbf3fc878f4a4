// The camera that each scene has

#include "sceneapi/camera.h"

#include "core/anim/fcurve_types.h"
#include "core/matter/camera.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/view.h"
#include "sceneapi/accessor.h"
#include "sceneapi/types.h"

// The camera's node stands behind that of its interest in the list.
static void hide(VN_Camera *camera)
{
    __VN_GrafNode *node = VN_findGlData(vn_currentGrafList(), camera, VN_GRAF_CAMERA);
    // A camera that isn't in the current list has nothing to hide.
    if (!node)
        return;

    node->display = VN_SHOW_HIDDEN;
    // The type is checked because the node in front need not be an interest.
    if (node->prev && node->prev->type == VN_GRAF_CAMERA_INTEREST)
        node->prev->display = VN_SHOW_HIDDEN;
}

int qln_cameraCreate(const QLN_Scene *scene)
{
    if (const int status = qln_refuseNull("qln_cameraCreate():", {{scene, "scn:"}}))
        return status;
    if (const int status = qln_sidCameraReallocate(/*forCameraCreate=*/1))
        return status;

    return qln_inScene(scene, [&] {
        // The scene may have been made current before it had a camera.
        qln_cameraSetCurrent(scene);
        // Reads back what qln_cameraSetCurrent has just stored, which is null if the scene has no
        // camera.
        VN_Camera *camera = VN_procData->camera;
        if (!camera)
            return VN_error(QLN_ERR_SCENE, "qln_cameraCreate():scn:");

        camera->viewType = VN_VIEW_PERSPECTIVE;
        VN_graflistAddData(vn_currentGrafList(), camera, VN_GRAF_CAMERA, VN_ADD_UNSELECTED);
        // Must follow the adding, since hide() looks the camera up in the same list.
        hide(camera);

        return 0;
    });
}

void qln_cameraSetCurrent(const QLN_Scene *scene)
{
    VN_Camera *camera = qln_sceneGetCamera(scene);
    // Stored even if null, so that the camera of the former scene doesn't stay current.
    VN_procData->camera = camera;
    __VN_Grafport *last = nullptr;
    // The empty loop walks to the last view; without views, `last` stays null.
    while (VN_windowGetNext(&last)) {
    }
    if (!camera || !last)
        return;

    // The perspective slot gets the camera even while the view shows another projection.
    if (last->slots)
        last->slots[VN_camIdConvert(VN_VIEW_PERSPECTIVE)].camera = camera;
    // A view that shows another projection keeps its present camera.
    if (last->camera && last->camera->viewType == VN_VIEW_PERSPECTIVE)
        last->camera = camera;
}

int qln_cameraVerify(const QLN_Scene *scene, const QLN_Elem *element)
{
    // A null scene is passed on with chapter -1 instead of being dereferenced here.
    return qln_kindVerify(scene, element, QLN_VERIFY_CAMERAS, scene ? scene->chapIds.id[VN_CHAP_CAMERAS] : -1,
                          "Element is not a Camera");
}

int QLN_cameraVerify(const QLN_Scene *scene, const QLN_Elem *element)
{
    return qln_cameraVerify(scene, element);
}

int QLN_cameraGetAspectRatio(const QLN_Scene *scene, const QLN_Elem *element, float *aspect)
{
    // qln_cameraVerify is handed over as the check for the element, so the interest's element
    // works here too.
    return qln_attributesGet<float>({"QLN_cameraGetAspectRatio(): ", qln_cameraVerify, scene, element},
                                    {{VN_FCV_CAMERA_ASPECT, aspect, "cmaspr:"}});
}

int QLN_cameraSetAspectRatio(const QLN_Scene *scene, const QLN_Elem *element, float aspect)
{
    return qln_attributesSet<float>({"QLN_cameraSetAspectRatio(): ", qln_cameraVerify, scene, element},
                                    {{VN_FCV_CAMERA_ASPECT, aspect}});
}
