// Cameras take their place from curves or from what constrains them, and their settings from curves.

#include "core/anim/attribute_value/parameter.h"
#include "core/anim/fcurve_types.h"
#include "core/anim/updlist/update_node.h"
#include "core/database/elemdict.h"
#include "core/database/relation_types.h"
#include "core/database/sceneelem.h"
#include "core/matter/camera.h"
#include "core/model/current_scene.h"

static constexpr vn_AnimatedField<VN_Camera> fields[] = {
    {VN_ATTR_FIELD_OF_VIEW, &VN_Camera::fov, VN_LIMIT_DEGREES},
    {VN_ATTR_CAMERA_NEAR, &VN_Camera::nearPlane, VN_LIMIT_NONE},
    {VN_ATTR_CAMERA_FAR, &VN_Camera::farPlane, VN_LIMIT_NONE},
    {VN_ATTR_FOCAL_LENGTH, &VN_Camera::focalLength, VN_LIMIT_NONE},
    {VN_ATTR_CAMERA_F_STOP, &VN_Camera::fStop, VN_LIMIT_NONE},
    {VN_ATTR_FOCUS_DISTANCE, &VN_Camera::focusDistance, VN_LIMIT_NONE},
    {VN_ATTR_NEAR_FOCUS, &VN_Camera::nearFocus, VN_LIMIT_NONE},
    {VN_ATTR_FAR_FOCUS, &VN_Camera::farFocus, VN_LIMIT_NONE},
    {VN_ATTR_OUT_OF_FOCUS, &VN_Camera::outOfFocus, VN_LIMIT_NONE},
    {VN_ATTR_CONFUSION_CIRCLE, &VN_Camera::maxCoc, VN_LIMIT_NONE},
    {VN_ATTR_PLANE_DISTANCE, &VN_Camera::projPlaneDistance, VN_LIMIT_NOT_0},
};

void vn_showNodes(const VN_UpdNode *node, bool shown)
{
    VN_GrafList *list = vn_currentGrafList();
    if (!list)
        return;

    const auto nodes = list->byData.equal_range(node->object);
    for (auto i = nodes.first; i != nodes.second; ++i)
        i->second->display = shown ? VN_SHOW_VISIBLE : VN_SHOW_HIDDEN;
    if (__VN_Elem *elem = VN_elemdictGetElem(vn_currentDict(), node->chapter, node->element))
        elem->dispState = shown ? VN_SHOW_VISIBLE : elem->dispState & ~VN_SHOW_VISIBLE;
}

void vn_animCamConstrUpdate(VN_UpdNode *node, float time)
{
    auto *camera = static_cast<VN_Camera *>(node->object);
    if (!camera)
        return;

    const int index =
        node->relation == VN_REL_CAMERA_CONSTRAINT ? VN_edGetCamFromCamInt(node->element) : node->element;
    const VN_GrafType type = VN_dbChapter2GrafType(node->chapter, index);
    if (type == VN_GRAF_CAMERA)
        vn_meanLocation(node, time, &camera->position);
    else if (type == VN_GRAF_CAMERA_INTEREST)
        vn_meanLocation(node, time, &camera->interest);
}

void vn_animCamVecUpdate(VN_UpdNode *node, float time)
{
    auto *camera = static_cast<VN_Camera *>(node->object);
    if (!camera)
        return;

    VN_Vector *point = node->relation == VN_ATTR_CAMERA_POSITION ? &camera->position : &camera->interest;
    vn_eachCurve(node, [=](fcurve *fcv) {
        const float value = VN_fcurveValue(fcv, time, 1);
        vn_setComponent(point, fcv->type, VN_FCV_CAMERA_POSITION_X, value) ||
            vn_setComponent(point, fcv->type, VN_FCV_CAMERA_INTEREST_X, value);
    });
}

static void setPlane(VN_Camera *camera, int type, float value)
{
    switch (type) {
    case VN_FCV_PLANE_SIZE_X:
        camera->projPlaneWidth = vn_limited(value, VN_LIMIT_NOT_0);
        return;
    case VN_FCV_PLANE_SIZE_Y:
        camera->projPlaneHeight = vn_limited(value, VN_LIMIT_NOT_0);
        vn_camFitFov(camera);
        return;
    case VN_FCV_PLANE_OFFSET_X:
    case VN_FCV_PLANE_OFFSET_Y:
        camera->projPlaneOffset[type - VN_FCV_PLANE_OFFSET_X] = value;
        return;
    }
}

void vn_animCamParamUpdate(VN_UpdNode *node, float time)
{
    auto *camera = static_cast<VN_Camera *>(node->object);
    fcurve *fcv = vn_firstCurve(node);
    if (!camera)
        return;
    if (node->relation == VN_ATTR_PLANE_SIZE || node->relation == VN_ATTR_PLANE_OFFSET) {
        vn_eachCurve(node,
                     [=](fcurve *each) { setPlane(camera, each->type, VN_fcurveValue(each, time, 1)); });
        return;
    }
    if (!fcv)
        return;

    vn_animateField(fields, node, time);
    switch (node->relation) {
    case VN_ATTR_CAMERA_VISIBLE:
        vn_showNodes(node, VN_fcurveValue(fcv, time, 1) == 1.0f);
        return;
    case VN_ATTR_CAMERA_ROLL:
        camera->rotation.z = vn_radians(VN_fcurveValue(fcv, time, 1));
        return;
    case VN_ATTR_FIELD_OF_VIEW:
        vn_camFitPlane(camera);
        return;
    case VN_ATTR_PLANE_DISTANCE:
        vn_camFitFov(camera);
        return;
    case VN_ATTR_PLANE_ACTIVE:
        camera->projPlaneActive = int16_t(VN_fcurveValue(fcv, time, 1));
        return;
    }
}
