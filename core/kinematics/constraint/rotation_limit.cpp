// Keeps the angles of models within limits. Inverse kinematics uses the limits of joints, too.

#include <algorithm>
#include <cmath>

#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldata.h"
#include "core/kinematics/constraint/limit.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "core/system/alloc.h"
#include "core/system/process.h"

// Keeps limits in degrees, as they are entered, with copies in radians for evaluation, so each
// change of the degrees needs vn_rotlimUpdateRadians afterwards. Entered settings are sorted and
// validated in the shared defaults, then copied to the relation of the model. Evaluation fits the
// rotation of the model into the limits, sets it for the model and notes the result, by which the
// next evaluation recognises a rotation that was already limited.
static constexpr double RADIANS = 0.0174532925, DEGREES = 57.29577951308232;

// All limits start inactive, so the values of 999 degrees have no effect until a side is switched
// on. The damping width is 0, so the strength doesn't matter yet either.
static VN_RelRotLimData withoutLimits()
{
    VN_RelRotLimData limit = {};
    std::ranges::fill(limit.minLimit, -999.0f);
    std::ranges::fill(limit.maxLimit, 999.0f);
    vn_rotlimUpdateRadians(&limit);
    limit.dampingStrength = 0.5f;
    return limit;
}

// Shared by all models: vn_rotlimApply replaces it with the settings entered last, and
// vn_rotlimCreateData copies it.
VN_RelRotLimData vn_rotlimDefaults = withoutLimits();

// Returns null if there is no memory.
VN_RelRotLimData *vn_rotlimCreateData()
{
    auto *data = static_cast<VN_RelRotLimData *>(VN_calloc(1, sizeof(VN_RelRotLimData)));
    if (data)
        *data = vn_rotlimDefaults;
    return data;
}

// ---- Settings

void vn_rotlimSetDefault(VN_RelRotLimData *limit)
{
    *limit = withoutLimits();
}

// For example, a limit of 90 degrees becomes about 1.5708.
void vn_rotlimUpdateRadians(VN_RelRotLimData *limit)
{
    for (int axis = 0; axis < 3; ++axis) {
        limit->minLimitRad[axis] = float(limit->minLimit[axis] * RADIANS);
        limit->maxLimitRad[axis] = float(limit->maxLimit[axis] * RADIANS);
    }
}

// One damping width serves all axes, so the active limit nearest to 0 bounds it. With limits of
// -30 and 10 degrees, a width of 20 becomes 10. An angle of 0 between such limits then stays
// undamped. A limit of 0 turns damping off.
void vn_rotlimValidate(VN_RelRotLimData *limit)
{
    limit->dampingStrength = std::clamp(limit->dampingStrength, 0.0f, 1.0f);
    limit->dampingWidth = std::max(limit->dampingWidth, 0.0f);
    for (int axis = 0; axis < 3; ++axis) {
        if (limit->minActive[axis])
            limit->dampingWidth = std::min(limit->dampingWidth, std::fabs(limit->minLimit[axis]));
        if (limit->maxActive[axis])
            limit->dampingWidth = std::min(limit->dampingWidth, std::fabs(limit->maxLimit[axis]));
    }
}

// Equal limits don't cross: they hold the axis at one angle.
static bool limitsCross(const VN_RelRotLimData &limit, int axis)
{
    return limit.minActive[axis] && limit.maxActive[axis] && limit.maxLimit[axis] < limit.minLimit[axis];
}

int vn_rotlimCheckMinMax(const VN_RelRotLimData *limit)
{
    return limitsCross(*limit, /*axis=*/0) || limitsCross(*limit, /*axis=*/1) ||
           limitsCross(*limit, /*axis=*/2);
}

// Limits of 40 and -20 degrees become -20 and 40. The radians are updated even if nothing was
// swapped, and vn_rotlimApply relies on that for newly entered degrees.
void vn_rotlimSortMinMax(VN_RelRotLimData *limit)
{
    for (int axis = 0; axis < 3; ++axis)
        if (limitsCross(*limit, axis))
            std::swap(limit->minLimit[axis], limit->maxLimit[axis]);
    vn_rotlimUpdateRadians(limit);
}

// Makes the current rotation the upper or lower limit of all three axes and switches these on. The
// other side stays as it is, so the limits may cross afterwards.
void vn_rotlimFromCurrent(VN_RelRotLimData *limit, const __VN_Model *model, int upper)
{
    const float angles[3] = {model->vrot.x, model->vrot.y, model->vrot.z};
    for (int axis = 0; axis < 3; ++axis) {
        (upper ? limit->maxActive : limit->minActive)[axis] = 1;
        (upper ? limit->maxLimit : limit->minLimit)[axis] = float(angles[axis] * DEGREES);
    }
    vn_rotlimUpdateRadians(limit);
    vn_rotlimValidate(limit);
}

void vn_rotlimApply(const __VN_GrafNode *node, const VN_RelRotLimData *entered)
{
    vn_rotlimDefaults = *entered;
    vn_rotlimSortMinMax(&vn_rotlimDefaults);
    vn_rotlimValidate(&vn_rotlimDefaults);

    const VN_ARelation *rel = vn_constraintOf(vn_modelOf(node), VN_REL_ROTATION_LIMIT);
    // Existing data is overwritten in place, so pointers to it stay valid. Otherwise, the node
    // gets a constraint to itself, and the call passes no limits, which are in the defaults by
    // now.
    if (rel && rel->data)
        *static_cast<VN_RelRotLimData *>(rel->data) = vn_rotlimDefaults;
    else
        VN_itemSetConstraint(node->data, node->type, node->data, node->type, VN_REL_ROTATION_LIMIT);
}

// ---- Evaluation

static vn_LimitBand bandOf(const VN_RelRotLimData &limit)
{
    return {float(limit.dampingWidth * RADIANS), limit.dampingStrength};
}

// The first axis that is near a limit decides. With a maximum of 90 degrees and a width of 10, any
// angle above 80 counts as damped, even one beyond 90. Without a width, only angles beyond 90
// count, as exceeded.
int vn_rotlimLimitState(VN_Vector rotation, const VN_RelRotLimData *limit)
{
    const vn_LimitBand band = bandOf(*limit);
    const float angles[3] = {rotation.x, rotation.y, rotation.z};
    for (int axis = 0; axis < 3; ++axis)
        if ((limit->minActive[axis] && angles[axis] < limit->minLimitRad[axis] + band.width) ||
            (limit->maxActive[axis] && angles[axis] > limit->maxLimitRad[axis] - band.width))
            return band.width > 0.0f ? VN_LIMIT_DAMPED : VN_LIMIT_EXCEEDED;
    return VN_LIMIT_FREE;
}

// Stores the state of the limits for the glyph of the direction constraint, which shows whether the model can follow.
static void tellDirectionConstraint(__VN_Model *model, const VN_RelRotLimData *limit)
{
    VN_ARelation *rel = vn_constraintOf(model, VN_REL_DIRECTION_CONSTRAINT);
    // The data is made when first needed. If that fails, the state just isn't stored.
    if (rel && !rel->data)
        rel->data = VN_calloc(1, sizeof(VN_RelDirData));
    if (rel && rel->data)
        static_cast<VN_RelDirData *>(rel->data)->limitReached = vn_rotlimLimitState(model->vrot, limit);
}

void vn_rotlimConstraint(__VN_Model *model, int mode)
{
    const VN_ARelation *rel = vn_constraintOf(model, VN_REL_ROTATION_LIMIT);
    auto *limit = rel ? static_cast<VN_RelRotLimData *>(rel->data) : nullptr;
    if (!limit)
        return;

    // Must come before the rotation is changed, because it compares the unlimited angles with the
    // limits.
    tellDirectionConstraint(model, limit);

    vn_LimitBand band;
    // Damping its own result again would move the angle a little in each evaluation, so a noted
    // result gets no new band. Neither does a model that is being dragged.
    if (!vn_isDragged(model, mode, VN_CNSMODE_ROTATION) && !vn_isNotedResult(*limit, model->vrot))
        band = bandOf(*limit);
    auto keep = [&](float angle, int axis) {
        return vn_keepWithin(angle,
                             {limit->minActive[axis], limit->maxActive[axis], limit->minLimitRad[axis],
                              limit->maxLimitRad[axis]},
                             band);
    };
    const VN_Vector rotation = {keep(model->vrot.x, 0), keep(model->vrot.y, 1), keep(model->vrot.z, 2)};

    const __VN_GrafNode *node = vn_elementOf(model)->grafNode;
    const bool alone = VN_interactive && node && node->selected == VN_SELECTED_NODE;
    VN_modelSetRotation(model, &rotation, alone ? VN_ONLY_NODE : VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    // Notes the angles after limiting, for the comparison above in the next evaluation.
    vn_limitNoteResult(limit, rotation);
}
