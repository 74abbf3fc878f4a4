// Moves lights to what constrains them or by the sun, shows or hides them, and transforms their areas.

#include <algorithm>
#include <cmath>
#include <vector>

#include "core/anim/fcurve_types.h"
#include "core/anim/updlist/update_node.h"
#include "core/database/elemdict.h"
#include "core/database/relation_types.h"
#include "core/database/sceneelem.h"
#include "core/matter/light.h"
#include "core/matter/light_types.h"
#include "core/model/graflist.h"
#include "core/system/matrix.h"

void vn_animLigConstrUpdate(VN_UpdNode *node, float time)
{
    light *lit = vn_lightOf(node);
    if (!lit)
        return;

    const int index =
        node->relation == VN_REL_LIGHT_CONSTRAINT ? VN_edGetLigFromLigInt(node->element) : node->element;
    const VN_GrafType type = VN_dbChapter2GrafType(node->chapter, index);
    if (type == VN_GRAF_SPOT_INTEREST)
        vn_constrainPoint(node, time, &lit->interest);
    else if (vn_graftypeIsLight(type) && type != VN_GRAF_SUN)
        vn_constrainPoint(node, time, &lit->position);
}

void vn_placeArea(light *lit)
{
    if (lit && lit->area && lit->areaType == VN_AREA_RECTANGLE)
        VN_setAreaRect(lit);
    else if (lit && lit->area && lit->areaType == VN_AREA_DISK)
        VN_setAreaDisk(lit);
}

// The matrix has the last rotation. Of its possible angles, those nearest to the former ones are taken; otherwise a
// single curve would meet different values for the other two.
void vn_animAreaRotationUpdate(VN_UpdNode *node, float time)
{
    light *lit = vn_lightOf(node);
    if (!lit)
        return;

    VN_matrixExtractXyzRotation(lit->areaMatrix, &lit->areaRotation);
    vn_animCurvesUpdate(node, time);
    VN_matrixXyzRotation(&lit->areaRotation, lit->areaMatrix);
    for (auto &row : lit->areaMatrix)
        for (float &element : row)
            element += 0.0f; // turns -0 into 0, so that files saved at this frame are always the same
    vn_placeArea(lit);
}

// Spheres and disks have a single size, their radius.
void vn_animAreaScalingUpdate(VN_UpdNode *node, float time)
{
    light *lit = vn_lightOf(node);
    if (!lit)
        return;

    vn_animCurvesUpdate(node, time);
    vn_eachCurve(node, [=](const fcurve *fcv) {
        if (fcv->type == VN_FCV_AREA_SCALING_X && lit->area && lit->areaType == VN_AREA_SPHERE)
            lit->areaShape[0] = lit->areaScaling.x;
        if (fcv->type == VN_FCV_AREA_SCALING_X && lit->area && lit->areaType == VN_AREA_DISK)
            lit->areaShape[3] = lit->areaScaling.x;
    });
    vn_placeArea(lit);
}

void vn_animLigVisibleUpdate(VN_UpdNode *node, float time)
{
    light *lit = vn_lightOf(node);
    fcurve *fcv = vn_firstCurve(node);
    if (!lit || !vn_hasCurveValue(fcv))
        return;

    lit->visible = VN_fcurveValue(fcv, time, VN_READ_ACTIVE_RANGE) == 1.0f;
    vn_setNodesShown(node, lit->visible);
}

// Keys have the seconds since 1970 as floats, in steps of two minutes by now. A key means the full five minutes that
// give the same float, if any. The time counts from the first key, so that the sun moves in each frame
static double sunTime(const fcurve &fcv, float time)
{
    auto meant = [](float value) {
        const double full = 300 * std::round(value / 300.0);
        return float(full) == value ? full : value;
    };
    const double start = meant(fcv.keys[0].value);
    std::vector<VN_Fcvkey> keys(fcv.keys, fcv.keys + fcv.nbKeys);
    for (VN_Fcvkey &key : keys)
        key.value = float(meant(key.value) - start);
    fcurve counted = fcv;
    counted.keys = keys.data();
    return std::round(start + VN_fcurveValue(&counted, time, VN_READ_ACTIVE_RANGE));
}

void vn_animSunUpdate(VN_UpdNode *node, float time)
{
    light *lit = vn_lightOf(node);
    if (!lit || !lit->sun)
        return;

    vn_eachTarget(node, [=](const fcurve *fcv, const vn_CurveTarget &target) {
        vn_fieldSetNumber(lit->sun, target.field, /*index=*/0, sunTime(*fcv, time));
    });
    VN_lightSunGetPosition(lit, &lit->position);
}
