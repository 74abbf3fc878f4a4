// Lights take their place from curves or from what constrains them, and their settings from curves.

#include "core/anim/fcurve_types.h"
#include "core/anim/updlist/update_node.h"
#include "core/database/elemdict.h"
#include "core/database/relation_types.h"
#include "core/database/sceneelem.h"
#include "core/graphic/graflist.h"
#include "core/matter/light.h"

static constexpr vn_AnimatedField<light> fields[] = {
    {VN_ATTR_SPOT_CONE, &light::cone, VN_LIMIT_DEGREES},
    {VN_ATTR_SPOT_SPREAD, &light::spread, VN_LIMIT_DEGREES},
    {VN_ATTR_LIGHT_START, &light::start, VN_LIMIT_NONE},
    {VN_ATTR_LIGHT_END, &light::end, VN_LIMIT_NONE},
    {VN_ATTR_LIGHT_UMBRA, &light::umbra, VN_LIMIT_NONE},
};

void vn_animLigConstrUpdate(VN_UpdNode *node, float time)
{
    auto *lit = static_cast<light *>(node->object);
    if (!lit)
        return;

    const int index =
        node->relation == VN_REL_LIGHT_CONSTRAINT ? VN_edGetLigFromLigInt(node->element) : node->element;
    switch (VN_dbChapter2GrafType(node->chapter, index)) {
    case VN_GRAF_SPOT:
    case VN_GRAF_POINT:
    case VN_GRAF_INFINITE:
        vn_meanLocation(node, time, &lit->position);
        return;
    case VN_GRAF_SPOT_INTEREST:
        vn_meanLocation(node, time, &lit->interest);
        return;
    default:
        return;
    }
}

void vn_animLigVecUpdate(VN_UpdNode *node, float time)
{
    auto *lit = static_cast<light *>(node->object);
    if (!lit)
        return;

    VN_Vector *point = node->relation == VN_ATTR_LIGHT_POSITION ? &lit->position : &lit->interest;
    vn_eachCurve(node, [=](fcurve *fcv) {
        const float value = VN_fcurveValue(fcv, time, 1);
        vn_setComponent(point, fcv->type, VN_FCV_LIGHT_POSITION_X, value) ||
            vn_setComponent(point, fcv->type, VN_FCV_LIGHT_INTEREST_X, value);
    });
}

static void updateArea(light *lit)
{
    if (lit->area && lit->areaType == VN_AREA_RECTANGLE)
        VN_setAreaRect(lit);
    else if (lit->area && lit->areaType == VN_AREA_DISK)
        VN_setAreaDisk(lit);
}

// The matrix is what was turned last. Of its angles those are taken that are nearest to the former ones, or else a
// single curve would find the other two elsewhere. These curves are in radians.
static void turnArea(const VN_UpdNode *node, light *lit, float time)
{
    VN_matrixExtractXyzRotation(lit->areaMatrix, &lit->areaRotation);
    vn_eachCurve(node, [=](fcurve *fcv) {
        vn_setComponent(&lit->areaRotation, fcv->type, VN_FCV_AREA_ROTATION_X, VN_fcurveValue(fcv, time, 1));
    });
    VN_matrixXyzRotation(&lit->areaRotation, lit->areaMatrix);
    updateArea(lit);
}

static void scaleArea(const VN_UpdNode *node, light *lit, float time)
{
    vn_eachCurve(node, [=](fcurve *fcv) {
        const float value = VN_fcurveValue(fcv, time, 1);
        vn_setComponent(&lit->areaScaling, fcv->type, VN_FCV_AREA_SCALING_X, value);
        if (fcv->type == VN_FCV_AREA_SCALING_X && lit->area && lit->areaType == VN_AREA_SPHERE)
            lit->areaShape[0] = value;
        if (fcv->type == VN_FCV_AREA_SCALING_X && lit->area && lit->areaType == VN_AREA_DISK)
            lit->areaShape[3] = value;
    });
    updateArea(lit);
}

static void setColour(const VN_UpdNode *node, light *lit, float time)
{
    VN_Vector colour = {lit->colour.red, lit->colour.green, lit->colour.blue};
    vn_eachCurve(node, [&](fcurve *fcv) {
        vn_setComponent(&colour, fcv->type, VN_FCV_LIGHT_COLOUR_RED, VN_fcurveValue(fcv, time, 1));
    });
    lit->colour = {colour.x, colour.y, colour.z, lit->colour.alpha};
}

void vn_animLigParamUpdate(VN_UpdNode *node, float time)
{
    auto *lit = static_cast<light *>(node->object);
    if (!lit)
        return;

    vn_animateField(fields, node, time);
    switch (node->relation) {
    case VN_ATTR_LIGHT_VISIBLE:
        if (fcurve *fcv = vn_firstCurve(node)) {
            lit->visible = VN_fcurveValue(fcv, time, 1) == 1.0f;
            vn_showNodes(node, lit->visible);
        }
        return;
    case VN_ATTR_LIGHT_COLOUR:
        setColour(node, lit, time);
        return;
    case VN_ATTR_AREA_ROTATION:
        turnArea(node, lit, time);
        return;
    case VN_ATTR_AREA_SCALING:
        scaleArea(node, lit, time);
        return;
    }
}

void vn_animSunUpdate(VN_UpdNode *node, float time)
{
    auto *lit = static_cast<light *>(node->object);
    if (!lit || !lit->sun)
        return;

    vn_eachCurve(node, [=](fcurve *fcv) {
        if (fcv->type == VN_FCV_SUN_TIME)
            lit->sun->time = int64_t(VN_fcurveValue(fcv, time, 1));
    });
    VN_lightSunGetPosition(lit, &lit->position);
}
