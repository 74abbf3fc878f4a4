// Writes the values of curves into the records that they animate.

#include "core/anim/updlist/update_node.h"
#include "core/matter/render/rencontrol.h"

void vn_animCurvesUpdate(VN_UpdNode *node, float time)
{
    if (node->object)
        vn_writeCurves(node, node->object, [=](fcurve *fcv) { return vn_drivenValue(fcv, time); });
}

// Settings of the scene aren't in an element's record. During a render they also change in the copy that it works on.
void vn_animSettingsUpdate(VN_UpdNode *node, float time)
{
    auto write = [=](VN_RenControl *control) {
        vn_writeCurves(node, control, [=](fcurve *fcv) { return vn_drivenValue(fcv, time); });
    };
    write(&VN_defaultControl);
    if (vn_renderPass)
        write(&VN_ren);
}

// Waves read the value that this stores in the curve.
void vn_animWaveParamUpdate(VN_UpdNode *node, float time)
{
    if (node->object)
        VN_fcurveValue(vn_firstCurve(node), time, VN_READ_ACTIVE_RANGE);
}

float vn_drivenValue(fcurve *fcv, float time)
{
    vn_curveDropSetValue(fcv);
    return fcv->held ? fcv->lastValue : VN_fcurveValue(fcv, time, VN_READ_ACTIVE_RANGE);
}
