// DEPTH views: which distances their lines fade between

#include <algorithm>
#include <cmath>

#include "core/matter/camera.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/model/view.h"
#include "core/system/vector_operators.h"
#include "editor/view/depth_cue.h"

// What the models take of the view, from front to back
static VN_DepthRange rangeOfModels(const VN_Camera &camera, bool onlySelected)
{
    const VN_Vector sight = camera.interest - camera.position;
    const float length = std::sqrt(dot(sight, sight));
    VN_GrafList *list = vn_currentGrafList();
    VN_DepthRange range = {INFINITY, -INFINITY};
    if (!list || !(length > 0))
        return range;

    for (const __VN_GrafNode *node = list->first; node; node = node->next) {
        __VN_Model *model = vn_grafnodeModel(node);
        if (!model || node->display == VN_SHOW_HIDDEN || (onlySelected && !node->selected))
            continue;
        VN_Vector low = {1e10f, 1e10f, 1e10f}, high = {-1e10f, -1e10f, -1e10f};
        if (VN_modelComputeBoundingEL(model, &low, &high, VN_identite) != 0)
            continue;
        for (int corner = 0; corner < 8; ++corner) {
            const VN_Vector point = {corner & 1 ? high.x : low.x, corner & 2 ? high.y : low.y,
                                     corner & 4 ? high.z : low.z};
            const float distance = dot(point - camera.position, sight) / length;
            range = {std::min(range.near, distance), std::max(range.far, distance)};
        }
    }
    return {std::max(range.near, camera.nearPlane), std::min(range.far, camera.farPlane)};
}

VN_DepthRange vn_depthRange(const VN_Camera &camera, int reference)
{
    return reference == VN_DEPTH_CAMERA ? VN_DepthRange{camera.nearPlane, camera.farPlane}
                                        : rangeOfModels(camera, reference == VN_DEPTH_SELECTED);
}

int vn_validDepthReference(const VN_Camera &camera, int reference)
{
    reference = std::clamp<int>(reference, VN_DEPTH_SELECTED, VN_DEPTH_CAMERA);
    while (reference < VN_DEPTH_CAMERA && !vn_depthRange(camera, reference).valid())
        ++reference;
    return reference;
}

void VN_depthcueValidateNearFar(__VN_Grafport *view)
{
    const VN_Camera &camera = *view->camera;
    VN_DepthCue &cue = view->depthCue;
    const bool isNew = cue.dcNear == -1 && cue.dcFar == -1;
    if (!isNew && cue.dcClipNear == camera.nearPlane && cue.dcClipFar == camera.farPlane)
        return;

    // The distances stay when the clipping planes move, not the depths.
    VN_DepthRange range;
    if (isNew) {
        range = vn_depthRange(camera, vn_validDepthReference(camera, cue.dcReference));
        // Depths crowd at the far end. From a model around the camera on, all else would be as dark as the ground.
        if (camera.mode != VN_CAMERA_ORTHOGRAPHIC)
            range.near = std::max(range.near, range.far / 5);
    } else {
        VN_Camera former = camera;
        former.nearPlane = cue.dcClipNear;
        former.farPlane = cue.dcClipFar;
        range = {VN_DepthScale(former).distanceOf(cue.dcNear), VN_DepthScale(former).distanceOf(cue.dcFar)};
    }
    cue.dcNear = VN_DepthScale(camera).depthAt(range.near);
    cue.dcFar = VN_DepthScale(camera).depthAt(range.far);
    cue.dcClipNear = camera.nearPlane;
    cue.dcClipFar = camera.farPlane;
}
