// Keeps models inside a box or a sphere around the world's origin or around another item.

#include <algorithm>
#include <span>

#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldata.h"
#include "core/kinematics/constraint/limit.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "core/system/alloc.h"
#include "core/system/vector_operators.h"

// Template for new limits: vn_poslimApply stores the entered values here and vn_poslimCreateData
// copies them.
VN_RelPosLimData vn_poslimDefaults;

VN_RelPosLimData *vn_poslimCreateData()
{
    auto *data = static_cast<VN_RelPosLimData *>(VN_calloc(1, sizeof(VN_RelPosLimData)));
    if (data)
        *data = vn_poslimDefaults;
    return data;
}

// Shortens the way from the centre and keeps its direction. A position that needs no change is
// returned as it is, which also avoids dividing by zero at the centre.
static VN_Vector keepInSphere(VN_Vector position, VN_Vector centre, float radius, const vn_LimitBand &band)
{
    constexpr float noDirection = 0.0001f;
    radius = std::max(radius, 0.0f);
    const float distance = length(position - centre);
    float allowed = distance;
    // At the inner edge of the band the rest equals its width, so damping sets in without a jump.
    // With radius 10, width 2 and strength 0.5 the slope is -0.25, and a distance of 9 becomes 10
    // - 2 * exp(-0.25), about 8.44.
    if (band.width > 0.0f && distance > radius - band.width && distance > noDirection)
        allowed = radius - band.rest(distance - radius + band.width);
    if (allowed > radius)
        allowed = radius;
    return allowed == distance ? position : centre + (position - centre) * (allowed / distance);
}

static VN_Vector keepInBox(VN_Vector position, VN_Vector centre, const VN_RelPosLimData &limit,
                           const vn_LimitBand &band)
{
    // The limits are relative to the centre and each axis is treated alone: with a centre at 5,
    // limits of -2 and 3 keep the value between 3 and 8.
    auto keep = [&](float value, float origin, int axis) {
        return vn_keepWithin(value,
                             {limit.minActive[axis], limit.maxActive[axis], origin + limit.minLimit[axis],
                              origin + limit.maxLimit[axis]},
                             band);
    };
    return {keep(position.x, centre.x, 0), keep(position.y, centre.y, 1), keep(position.z, centre.z, 2)};
}

static VN_Vector centreOf(const vn_PositionLimit &limit)
{
    return limit.data->isRefWorld ? VN_origin : limit.reference;
}

// If limits contradict each other, the last one wins.
void vn_poslimConstraint(__VN_Model *model, const vn_PositionLimit *limits, int count, int mode)
{
    // Joints and effectors are moved by their goal. Once it is solved, the present position counts, since the chain may
    // have moved.
    const bool goesByGoal = model->type == VN_MODELTYPE_JOINT || vn_modelIsEffector(model);
    const bool hasGoal = goesByGoal && model->invKin && model->invKin->goalState == VN_IKGOAL_SET;
    const VN_Vector current = hasGoal ? model->invKin->goal : model->gtrs;
    const bool isDragged = vn_isDragged(model, mode, VN_CNSMODE_TRANSLATION);

    // Each limit works on the result of the one before.
    VN_Vector position = current;
    for (const vn_PositionLimit &each : std::span(limits, size_t(count))) {
        const VN_RelPosLimData &limit = *each.data;
        const VN_Vector centre = centreOf(each);
        vn_LimitBand band;
        // Damping is for new input only: a goal that is set, or a model that isn't where the last
        // call left it. Joints and effectors without a goal get the hard limits alone.
        const bool isDriven = hasGoal || (!goesByGoal && !vn_isNotedResult(limit, current - centre));
        if (isDriven && !isDragged)
            band = {limit.dampingWidth, limit.dampingStrength};
        position = limit.isAreaBox ? keepInBox(position, centre, limit, band)
                                   : keepInSphere(position, centre, limit.limitRadius, band);
    }

    if (!goesByGoal) {
        VN_modelSetGlobalTranslation(model, &position, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
        // Reads the position back from the model and subtracts the centre just as the test above
        // does, since that test compares floats exactly. It has to follow the move.
        for (const vn_PositionLimit &each : std::span(limits, size_t(count)))
            vn_limitNoteResult(each.data, model->gtrs - centreOf(each));
    } else if (hasGoal || length(position - current) > 0.0f) {
        // A pending goal is set again even if unchanged. Without one, a goal is set only if a
        // limit shifted the position, so a chain within its limits isn't given one.
        VN_invKinSetGoal(model, position);
    }
}

// Initial values of the dialog

void vn_poslimSetDefault(VN_RelPosLimData *limit)
{
    *limit = {};
    // The active flags remain zero, so these bounds have no effect until an axis is switched on.
    std::ranges::fill(limit->minLimit, -999.0f);
    std::ranges::fill(limit->maxLimit, 999.0f);
    limit->dampingStrength = 0.5f;
    limit->isAreaBox = 1;
}

// The entered values become the defaults in either case. True means that no model has been
// constrained yet, because the limit refers to another item; false means that the selected models
// have been dealt with.
bool vn_poslimApply(const VN_RelPosLimData *entered)
{
    vn_poslimDefaults = *entered;
    if (!entered->isRefWorld)
        return true;

    const VN_GrafList *list = vn_currentGrafList();
    for (const __VN_GrafNode *node : vn_nodes(list))
        if (VN_grafNodeIsSelected(node) && vn_graftypeIsModel(node->type))
            VN_itemSetConstraint(node->data, node->type, node->data, node->type, VN_REL_POSITION_LIMIT);
    return false;
}
