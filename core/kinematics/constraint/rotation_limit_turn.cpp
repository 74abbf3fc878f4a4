// Turns models with limits as near as possible to a wanted rotation, independent of the frame that was shown before.

#include <algorithm>
#include <cmath>
#include <numbers>

#include "core/anim/element_anim.h"
#include "core/anim/fcurve.h"
#include "core/anim/updlist.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldata.h"
#include "core/kinematics/constraint.h"
#include "core/kinematics/constraint/limit.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "core/system/vector_operators.h"

static constexpr float HALF_TURN = std::numbers::pi_v<float>;
static constexpr float BEYOND = 0.001f; // tolerance past a limit, so that the limit counts as reached

namespace
{
// The angles within the limits of an axis, modulo whole turns.
struct Range {
    float middle = 0.0f, half = HALF_TURN;

    // If only one side has a limit, the other end of the range is the next odd half turn: 180 degrees, 540 and so on.
    Range(const VN_RelRotLimData &limit, int axis)
    {
        if (!limit.minActive[axis] && !limit.maxActive[axis])
            return;

        float low = limit.minLimitRad[axis], high = limit.maxLimitRad[axis];
        if (!limit.minActive[axis])
            low = high - HALF_TURN - std::remainder(high, 2 * HALF_TURN);
        if (!limit.maxActive[axis])
            high = low + HALF_TURN - std::remainder(low, 2 * HALF_TURN);
        middle = 0.5f * (low + high);
        half = 0.5f * std::max(high - low, 0.0f) + BEYOND;
    }

    bool isWholeTurn() const { return half >= HALF_TURN; }
    float fromMiddle(float angle) const { return std::remainder(angle - middle, 2 * HALF_TURN); }
    bool has(float angle) const { return std::fabs(fromMiddle(angle)) <= half; }
    float nearest(float angle) const { return middle + std::clamp(fromMiddle(angle), -half, half); }
};
} // namespace

// Null: the model has no limits, or they are inactive.
static const VN_RelRotLimData *limitOf(__VN_Model *model)
{
    const VN_ARelation *rel = vn_constraintOf(model, VN_REL_ROTATION_LIMIT);
    if (!rel || !rel->active)
        return nullptr;

    fcurve *activation = VN_edGetFcvFromRelation(rel);
    if (activation &&
        VN_fcurveIntegerValue(activation, vn_evaluatedTime(), VN_READ_ANY_TIME, VN_AS_SWITCH) < 1)
        return nullptr;
    return static_cast<const VN_RelRotLimData *>(rel->data);
}

void vn_rotlimExpect(__VN_Model *model, VN_Vector angles)
{
    const VN_RelRotLimData *limit = limitOf(model);
    if (!limit)
        return;

    // If only one side has a limit, just the wanted angle says how many whole turns the model has made.
    const auto start = [limit](int axis, float angle) {
        return limit->minActive[axis] == limit->maxActive[axis] ? Range(*limit, axis).middle : angle;
    };
    model->vrot = {start(0, angles.x), start(1, angles.y), start(2, angles.z)};
}

// The nearest heading to that of the target which the limits allow. Headings are relative to the middle of the range.
// distance: the target's distance divided by its horizontal distance.
static float allowedHeading(const Range &y, float heading, float distance)
{
    // If the target is above or below the model, its heading can go farther before Y reaches the limit.
    const float angle = y.middle + std::copysign(y.half, heading);
    const float ahead = std::asin(std::clamp(std::sin(angle) * distance, -1.0f, 1.0f));
    const float reached = std::fabs(y.fromMiddle(std::cos(angle) < 0.0f ? HALF_TURN - ahead : ahead));
    const float farthest = std::max(reached, y.half);
    if (std::fabs(heading) <= farthest)
        return heading;

    // If only a small range is forbidden, a small jump is better than turning all the way round within a few frames.
    if (HALF_TURN - y.half < HALF_TURN / 12)
        return std::copysign(farthest, heading);

    // Turns to the other limit gradually while the target passes behind the model.
    const float behind = std::min(HALF_TURN / 6, HALF_TURN - farthest);
    return std::copysign(farthest, heading) * std::min((HALF_TURN - std::fabs(heading)) / behind, 1.0f);
}

// Limits of Y alone don't keep a head from looking backwards, since it could tip over instead. So if the limits allow 0
// for X and Z, those of Y also apply to the heading.
VN_Vector vn_rotlimDirection(__VN_Model *model, VN_Vector direction)
{
    const VN_RelRotLimData *limit = limitOf(model);
    if (!limit)
        return direction;
    const Range x(*limit, /*axis=*/0), y(*limit, /*axis=*/1), z(*limit, /*axis=*/2);
    if (y.isWholeTurn() || !x.has(0.0f) || !z.has(0.0f))
        return direction;

    VN_Vector localDirection = direction;
    float back[4][4];
    if (model->father) {
        VN_matrixTranspose(model->father->grot, back);
        VN_vectorMultiplyMatrix(&localDirection, back, &localDirection, 1);
    }
    const float flat = std::hypot(localDirection.x, localDirection.z);
    if (flat < 0.0001f)
        return direction;

    // Keeps a direction whose angles are within all limits.
    if (!z.isWholeTurn()) {
        const float aboutY = std::atan2(-localDirection.z, std::hypot(localDirection.x, localDirection.y)),
                    aboutZ = std::atan2(localDirection.y, localDirection.x);
        if ((y.has(aboutY) && z.has(aboutZ)) || (y.has(HALF_TURN - aboutY) && z.has(aboutZ + HALF_TURN)))
            return direction;
    }

    const float heading = y.fromMiddle(std::atan2(-localDirection.z, localDirection.x));
    const float allowed = allowedHeading(y, heading, length(localDirection) / flat);
    if (allowed == heading)
        return direction;

    localDirection = {flat * std::cos(y.middle + allowed), localDirection.y,
                      -flat * std::sin(y.middle + allowed)};
    if (model->father)
        VN_vectorMultiplyMatrix(&localDirection, model->father->grot, &localDirection, 1);
    return localDirection;
}

// The sum of the cosines between corresponding axes of two rotations; 3 if they are equal
static float likeness(const VN_Vector &angles, const float rotation[4][4])
{
    float turn[4][4], sum = 0.0f;
    VN_matrixXyzRotation(&angles, turn);
    for (int row = 0; row < 3; ++row)
        for (int column = 0; column < 3; ++column)
            sum += turn[row][column] * rotation[row][column];
    return sum;
}

// Improves angles within the limits: gives each angle its best value for the other two, in several passes.
static float approach(const Range (&ranges)[3], const float rotation[4][4], VN_Vector *angles)
{
    float *const components[3] = {&angles->x, &angles->y, &angles->z};
    for (int pass = 0; pass < 5; ++pass) // three passes are nearly always enough
        for (int axis = 2; axis >= 0; --axis) {
            // The likeness is a sine function of each angle, so three values are enough to find its maximum.
            float values[3];
            for (int i = 0; i < 3; ++i) {
                *components[axis] = 0.5f * HALF_TURN * float(i);
                values[i] = likeness(*angles, rotation);
            }
            const float mean = 0.5f * (values[0] + values[2]);
            *components[axis] = ranges[axis].nearest(std::atan2(values[1] - mean, values[0] - mean));
        }
    return likeness(*angles, rotation);
}

bool vn_rotlimTurn(__VN_Model *model, const float rotation[4][4])
{
    const VN_RelRotLimData *limit = limitOf(model);
    if (!limit)
        return false;

    float localRotation[4][4], back[4][4];
    VN_matrixCopy(rotation, localRotation);
    if (model->father) {
        VN_matrixTranspose(model->father->grot, back);
        VN_matrixMultiplySub3(localRotation, back, localRotation);
    }

    // There are two sets of angles for the same rotation, and often only one is within the limits.
    const Range ranges[3] = {{*limit, 0}, {*limit, 1}, {*limit, 2}};
    VN_Vector solution = {ranges[0].middle, ranges[1].middle, ranges[2].middle}, best = VN_origin;
    VN_matrixExtractXyzRotation(localRotation, &solution);
    float most = -INFINITY;
    for (const VN_Vector &free :
         {solution, VN_Vector{solution.x + HALF_TURN, HALF_TURN - solution.y, solution.z + HALF_TURN}}) {
        VN_Vector angles = {ranges[0].nearest(free.x), ranges[1].nearest(free.y), ranges[2].nearest(free.z)};
        if (ranges[0].has(free.x) && ranges[1].has(free.y) && ranges[2].has(free.z)) {
            best = angles;
            break;
        }
        const float like = approach(ranges, localRotation, &angles);
        if (like > most + 0.0001f) {
            most = like;
            best = angles;
        }
    }
    VN_modelSetRotation(model, &best, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    return true;
}
