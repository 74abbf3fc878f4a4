// The parameters of cameras.

#include <cmath>

#include "core/anim/attribute_value/parameter.h"
#include "core/graphic/graflist.h"
#include "core/matter/camera.h"
#include "core/model/current_scene.h"
#include "core/model/scaling.h"

// What later divides
static constexpr float nearestToZero = 0.0001f;

void vn_camFitPlane(VN_Camera *camera)
{
    camera->fov = vn_keepFromZero(camera->fov, nearestToZero);
    camera->projPlaneDistance = float(0.5 * camera->projPlaneHeight / std::tan(0.5 * camera->fov));
}

void vn_camFitFov(VN_Camera *camera)
{
    camera->fov = float(2 * std::atan(0.5 * camera->projPlaneHeight / camera->projPlaneDistance));
}

template <float VN_Camera::*side>
static void keepFromZero(VN_Camera *camera)
{
    camera->*side = vn_keepFromZero(camera->*side, nearestToZero);
    if (side != &VN_Camera::projPlaneWidth)
        vn_camFitFov(camera);
}

static int setAspect(VN_Camera *camera, float aspect)
{
    if (!std::isfinite(aspect) || aspect <= 0)
        return 1;

    camera->pictureFormat = 13; // the user's own
    camera->customAspect = VN_fmtAspect[13] = aspect;
    VN_changeCameraAspect(camera, 13);
    return 0;
}

static constexpr vn_Param<VN_Camera> params[] = {
    {142, VN_FIELD(VN_Camera, position)},
    {145, VN_FIELD(VN_Camera, interest)},
    {11, VN_FIELD(VN_Camera, rotation.z), VN_FORM_DEGREES},
    {12, VN_FIELD(VN_Camera, fov), VN_FORM_DEGREES, vn_camFitPlane},
    {563, VN_FIELD(VN_Camera, autoFov), VN_FORM_SWITCH},
    {13, VN_FIELD(VN_Camera, nearPlane)},
    {14, VN_FIELD(VN_Camera, farPlane)},
    {370, VN_FIELD(VN_Camera, aspect), VN_FORM_FLOAT, setAspect},

    {564, VN_FIELD(VN_Camera, dofType), VN_FORM_CHOICE},
    {15, VN_FIELD(VN_Camera, focalLength)},
    {16, VN_FIELD(VN_Camera, fStop)},
    {17, VN_FIELD(VN_Camera, focusDistance)},
    {18, VN_FIELD(VN_Camera, nearFocus)},
    {19, VN_FIELD(VN_Camera, farFocus)},
    {20, VN_FIELD(VN_Camera, outOfFocus)},
    {21, VN_FIELD(VN_Camera, maxCoc)},

    {378, VN_FIELD(VN_Camera, projPlaneActive), VN_FORM_SWITCH},
    {373, VN_FIELD(VN_Camera, projPlaneDistance), VN_FORM_FLOAT, keepFromZero<&VN_Camera::projPlaneDistance>},
    {374, VN_FIELD(VN_Camera, projPlaneWidth), VN_FORM_FLOAT, keepFromZero<&VN_Camera::projPlaneWidth>},
    {375, VN_FIELD(VN_Camera, projPlaneHeight), VN_FORM_FLOAT, keepFromZero<&VN_Camera::projPlaneHeight>},
    {376, VN_FIELD(VN_Camera, projPlaneOffset)},
};

enum { POSITION_ON_PATH = 9, INTEREST_ON_PATH = 10, VISIBLE = 177 };

static __VN_GrafNode *nodeOf(VN_Camera *camera)
{
    return VN_findGlData(vn_currentGrafList(), camera, VN_GRAF_CAMERA);
}

static int getVisible(VN_Camera *camera, VN_AttributeValue *value)
{
    if (const __VN_GrafNode *node = nodeOf(camera)) {
        value->type = VN_TYP_BOOLEAN;
        value->value.h = node->display == VN_SHOW_VISIBLE;
    }
    return 1;
}

int VN_camGetParam(int fcvType, VN_Camera *camera, fcurve *fcv, VN_AttributeValue *value)
{
    vn_valueReset(value);
    vn_curveLetGo(fcv);
    switch (fcvType) {
    case POSITION_ON_PATH:
    case INTEREST_ON_PATH:
        return vn_curveParamGet(fcv, value);
    case VISIBLE:
        return getVisible(camera, value);
    default:
        return vn_paramGet(params, fcvType, camera, value);
    }
}

static int setVisible(VN_Camera *camera, const VN_AttributeValue *value)
{
    if (__VN_GrafNode *node = nodeOf(camera))
        node->display = VN_getAttrValInFloat(value) == 1.0f ? VN_SHOW_VISIBLE : VN_SHOW_HIDDEN;
    return 1;
}

int VN_camSetParam(int fcvType, VN_Camera *camera, fcurve *fcv, VN_AttributeValue *value)
{
    switch (fcvType) {
    case POSITION_ON_PATH:
    case INTEREST_ON_PATH:
        return vn_pathParamSet(fcvType, VN_CHAP_CAMERAS, camera, fcv, value);
    case VISIBLE:
        return setVisible(camera, value);
    default:
        return vn_paramSet(params, fcvType, camera, value);
    }
}
