// The parameters of cameras.

#include <cmath>

#include "core/anim/attribute_value/curve_target.h"
#include "core/matter/camera.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/scaling.h"

// The smallest size of camera values by which others are divided
static constexpr float nearestToZero = 0.0001f;

// The height of the plane stays and the distance follows. With a height of 2 and a field of view
// of 1.5708 (90 degrees), the tangent is 1 and so is the distance.
void vn_camFitPlane(VN_Camera *camera)
{
    // The tangent of 0 would be a divisor of 0 below, so the angle in the record itself is
    // corrected first.
    camera->fov = vn_keepFromZero(camera->fov, nearestToZero);
    camera->projPlaneDistance = float(0.5 * camera->projPlaneHeight / std::tan(0.5 * camera->fov));
}

// The inverse of vn_camFitPlane: a height of 2 and a distance of 1 give 2 * atan(1) = 1.5708. It
// divides by the distance, which keepFromZero corrects before it calls this.
void vn_camFitFov(VN_Camera *camera)
{
    camera->fov = float(2 * std::atan(0.5 * camera->projPlaneHeight / camera->projPlaneDistance));
}

// Runs after vn_paramSet has stored the number, and so corrects it in place. As the member is a
// template argument, each instance is a plain function that a row can hold.
template <float VN_Camera::*side>
static void keepFromZero(VN_Camera *camera)
{
    camera->*side = vn_keepFromZero(camera->*side, nearestToZero);
    // The field of view depends on height and distance, so a new width leaves it alone.
    if (side != &VN_Camera::projPlaneWidth)
        vn_camFitFov(camera);
}

// Gets the number before anything is stored and can therefore refuse it. The 1 makes vn_paramSet
// return 0, and the camera keeps its aspect.
static int setAspect(VN_Camera *camera, float aspect)
{
    if (!std::isfinite(aspect) || aspect <= 0)
        return 1;

    // VN_changeCameraAspect is given the format but not the number, so the camera and the entry of
    // VN_fmtAspect get the number first. That entry is shared and not part of this camera.
    camera->pictureFormat = VN_FORMAT_CUSTOM_ASPECT;
    camera->customAspect = VN_fmtAspect[VN_FORMAT_CUSTOM_ASPECT] = aspect;
    VN_changeCameraAspect(camera, VN_FORMAT_CUSTOM_ASPECT);
    return 0;
}

// Field of view, plane distance and plane height are tied together: setting the first refits the
// distance, and setting either of the others refits the field of view. Rows without a function are
// just stored.
static constexpr vn_Param<VN_Camera> params[] = {
    {VN_FCV_CAMERA_POSITION_X, VN_FIELD(VN_Camera, position)},
    {VN_FCV_CAMERA_INTEREST_X, VN_FIELD(VN_Camera, interest)},
    {VN_FCV_CAMERA_ROLL, VN_FIELD(VN_Camera, rotation.z), VN_FORM_DEGREES},
    {VN_FCV_FIELD_OF_VIEW, VN_FIELD(VN_Camera, fov), VN_FORM_DEGREES, vn_camFitPlane},
    {VN_FCV_AUTO_FIELD_OF_VIEW, VN_FIELD(VN_Camera, autoFov), VN_FORM_SWITCH},
    {VN_FCV_CAMERA_NEAR, VN_FIELD(VN_Camera, nearPlane)},
    {VN_FCV_CAMERA_FAR, VN_FIELD(VN_Camera, farPlane)},
    {VN_FCV_CAMERA_ASPECT, VN_FIELD(VN_Camera, aspect), VN_FORM_FLOAT, setAspect},

    {VN_FCV_DEPTH_OF_FIELD, VN_FIELD(VN_Camera, dofType), VN_FORM_CHOICE},
    {VN_FCV_FOCAL_LENGTH, VN_FIELD(VN_Camera, focalLength)},
    {VN_FCV_CAMERA_F_STOP, VN_FIELD(VN_Camera, fStop)},
    {VN_FCV_FOCUS_DISTANCE, VN_FIELD(VN_Camera, focusDistance)},
    {VN_FCV_NEAR_FOCUS, VN_FIELD(VN_Camera, nearFocus)},
    {VN_FCV_FAR_FOCUS, VN_FIELD(VN_Camera, farFocus)},
    {VN_FCV_OUT_OF_FOCUS, VN_FIELD(VN_Camera, outOfFocus)},
    {VN_FCV_CONFUSION_CIRCLE, VN_FIELD(VN_Camera, maxCoc)},

    {VN_FCV_PLANE_ACTIVE, VN_FIELD(VN_Camera, projPlaneActive), VN_FORM_SWITCH},
    {VN_FCV_PLANE_DISTANCE, VN_FIELD(VN_Camera, projPlaneDistance), VN_FORM_FLOAT,
     keepFromZero<&VN_Camera::projPlaneDistance>},
    {VN_FCV_PLANE_SIZE_X, VN_FIELD(VN_Camera, projPlaneWidth), VN_FORM_FLOAT,
     keepFromZero<&VN_Camera::projPlaneWidth>},
    {VN_FCV_PLANE_SIZE_Y, VN_FIELD(VN_Camera, projPlaneHeight), VN_FORM_FLOAT,
     keepFromZero<&VN_Camera::projPlaneHeight>},
    {VN_FCV_PLANE_OFFSET_X, VN_FIELD(VN_Camera, projPlaneOffset)},
};
static const vn_CurveRows driven(params);

// Visibility isn't in the camera's record but in its node of the current graf list. Both callers
// expect that there may be no node.
static __VN_GrafNode *nodeOf(VN_Camera *camera)
{
    return VN_findGlData(vn_currentGrafList(), camera, VN_GRAF_CAMERA);
}

// A camera without a node still has the parameter, which then stays the FLOAT 0 from
// vn_valueReset.
static bool getVisible(VN_Camera *camera, VN_AttributeValue *value)
{
    if (const __VN_GrafNode *node = nodeOf(camera)) {
        value->type = VN_TYP_BOOLEAN;
        value->value.h = node->display == VN_SHOW_VISIBLE;
    }
    return true;
}

int VN_camGetParam(int fcvType, VN_Camera *camera, fcurve *fcv, VN_AttributeValue *value)
{
    vn_valueReset(value);
    // Has to come before vn_curveParamGet, which would otherwise return a number set at another
    // frame.
    vn_curveDropSetValue(fcv);
    switch (fcvType) {
    case VN_FCV_CAMERA_PATH:
    case VN_FCV_INTEREST_PATH:
        return vn_curveParamGet(fcv, value);
    case VN_FCV_CAMERA_VISIBLE:
        return getVisible(camera, value);
    default:
        return vn_paramGet(params, fcvType, camera, value);
    }
}

static bool setVisible(VN_Camera *camera, const VN_AttributeValue *value)
{
    // Only exactly 1 shows the camera: 0.5 and 2 hide it. Without a node nothing changes, but the
    // call still counts as done.
    if (__VN_GrafNode *node = nodeOf(camera))
        node->display = VN_getAttrValInFloat(value) == 1.0f ? VN_SHOW_VISIBLE : VN_SHOW_HIDDEN;
    return true;
}

int VN_camSetParam(int fcvType, VN_Camera *camera, fcurve *fcv, VN_AttributeValue *value)
{
    // A held value needn't be dropped first as when reading, since vn_curveParamSet overwrites
    // held, lastTime and lastValue anyway.
    switch (fcvType) {
    case VN_FCV_CAMERA_PATH:
    case VN_FCV_INTEREST_PATH:
        return vn_pathParamSet(fcvType, VN_CHAP_CAMERAS, camera, fcv, value);
    case VN_FCV_CAMERA_VISIBLE:
        return setVisible(camera, value);
    default:
        return vn_paramSet(params, fcvType, camera, value);
    }
}
