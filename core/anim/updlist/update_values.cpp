// Values of curves, as the records take them that they animate.

#include <algorithm>
#include <stdlib.h>

#include "core/anim/access_info.h"
#include "core/anim/expression.h"
#include "core/anim/updlist/update_node.h"
#include "core/database/elemdict.h"
#include "core/database/relation_types.h"
#include "core/model/current_scene.h"
#include "core/model/scaling.h"

float vn_limited(float value, vn_CurveLimit limit)
{
    switch (limit) {
    case VN_LIMIT_FROM_0:
        return std::max(value, 0.0f);
    case VN_LIMIT_0_TO_1:
        return std::clamp(value, 0.0f, 1.0f);
    case VN_LIMIT_FROM_MINUS_1:
        return std::max(value, -1.0f);
    case VN_LIMIT_NOT_0:
        return vn_keepFromZero(value, 0.0001f);
    case VN_LIMIT_DEGREES:
        return vn_radians(value);
    default:
        return value;
    }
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
