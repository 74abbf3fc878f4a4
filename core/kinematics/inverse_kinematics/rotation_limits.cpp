// Joints with rotation limits: the solvers turn them freely, then they are put back.

#include "core/database/chapters.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldata.h"
#include "core/database/sceneelem.h"
#include "core/kinematics/inverse_kinematics/limb.h"
#include "core/model/current_scene.h"

const VN_RelRotLimData *limbLimitsOf(__VN_Model *joint)
{
    __VN_Elem *elem = VN_edGetElemFromModel(joint, nullptr);
    const VN_ARelation *rel = elem ? VN_elemdictGetRelation(vn_currentDict(), elem, VN_REL_ROTATION_LIMIT,
                                                            VN_cid.id[VN_CHAP_MODELS], 0)
                                   : nullptr;
    return rel ? static_cast<const VN_RelRotLimData *>(rel->data) : nullptr;
}

bool limbIsLimited(const LimbJoint &joint)
{
    for (int axis = 0; joint.limits && axis < 3; ++axis)
        if (joint.limits->minActive[axis] || joint.limits->maxActive[axis])
            return true;
    return false;
}

int limbLimit(LimbJoint &joint)
{
    const VN_RelRotLimData *limits = joint.limits;
    if (!limits)
        return 0;

    int count = 0;
    float *const angles[] = {&joint.angles.x, &joint.angles.y, &joint.angles.z};
    for (int axis = 0; axis < 3; ++axis) {
        float &angle = *angles[axis];
        if (limits->maxActive[axis] && angle >= limits->maxLimitRad[axis])
            angle = limits->maxLimitRad[axis];
        else if (limits->minActive[axis] && angle <= limits->minLimitRad[axis])
            angle = limits->minLimitRad[axis];
        else
            continue;
        ++count;
    }
    return count;
}
