// Values of curves, as the records take them that they animate.

#include <stdlib.h>

#include "core/anim/access_info.h"
#include "core/anim/expression.h"
#include "core/anim/updlist/update_node.h"
#include "core/database/elemdict.h"
#include "core/database/relation_types.h"
#include "core/model/current_scene.h"
#include "core/render/rencontrol.h"

void vn_animCurvesUpdate(VN_UpdNode *node, float time)
{
    if (node->object)
        vn_writeCurves(node, node->object, [=](fcurve *fcv) { return VN_fcurveValue(fcv, time, 1); });
}

// They are no element's object. A render under way works on a copy, which then changes as well.
void vn_animSettingsUpdate(VN_UpdNode *node, float time)
{
    auto write = [=](VN_RenControl *control) {
        vn_writeCurves(node, control, [=](fcurve *fcv) { return VN_fcurveValue(fcv, time, 1); });
    };
    write(&VN_defaultControl);
    if (vn_renderPass)
        write(&VN_ren);
}

// Waves read the value that this leaves in the curve.
void vn_animWaveParamUpdate(VN_UpdNode *node, float time)
{
    if (node->object)
        VN_fcurveValue(vn_firstCurve(node), time, 1);
}

static bool hasExpression(const __VN_Elem *elem)
{
    for (int group = 0; elem && group < elem->forward.nbGroups; ++group)
        if (vn_relCheck(&elem->forward, group, VN_REL_EXPRESSION_LINK) >= 0)
            return true;
    return false;
}

float vn_drivenValue(const VN_UpdNode *node, fcurve *fcv, float time)
{
    __VN_Elem *elem = VN_elemdictGetElem(vn_currentDict(), node->chapter, node->element);
    if (!hasExpression(elem))
        return VN_fcurveValue(fcv, time, 1);

    int count = 0;
    VN_FcvAccessInfo *access = nullptr;
    free(VN_getExprFcurveUsed(elem, &count, nullptr, nullptr, &access, fcv->type));
    free(access);
    return count > 0 ? fcv->lastValue : VN_fcurveValue(fcv, time, 1);
}
