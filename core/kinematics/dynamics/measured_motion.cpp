// Measures the motion of models between two evaluations of the scene.

#include <math.h>

#include "core/database/settings.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/dynamics.h"
#include "core/kinematics/dynamics/body.h"

// The simulation itself sets the state of such models.
static bool isBeingSimulated(const __VN_Model *model)
{
    if (!VN_glbAnim.simulating)
        return false;
    // A chain model that isn't a joint counts only without posLock; with the lock, its motion is
    // still measured here.
    return model->role == VN_ALGO_DYN_MODEL ||
           (model->role == VN_ALGO_DYN_CHAIN &&
            (model->type == VN_MODELTYPE_JOINT || (model->chnVars && !model->chnVars->posLock)));
}

// The turn as a vector, axis times radians, in the model's axes. For a quarter turn about z,
// `twice` is (0, 0, 2) and the trace minus 1 is 0, so atan2f(2, 0) gives 1.57 about z.
VN_Vector vn_turnBetween(const float from[3][3], const float to[4][4])
{
    float m[3][3];
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j)
            m[i][j] = from[i][0] * to[j][0] + from[i][1] * to[j][1] + from[i][2] * to[j][2];

    const VN_Vector twice = {m[2][1] - m[1][2], m[0][2] - m[2][0], m[1][0] - m[0][1]};
    // Also keeps `size` above 0 for the division below.
    if (fabsf(twice.x) <= 0.0001f && fabsf(twice.y) <= 0.0001f && fabsf(twice.z) <= 0.0001f)
        return {};
    const float size = length(twice); // twice the sine
    return twice * (atan2f(size, m[0][0] + m[1][1] + m[2][2] - 1) / size);
}

static void notePosition(const __VN_Model *model, __VN_KineInfo &state)
{
    state.pos = model->gtrs;
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j)
            state.rot[i][j] = model->grot[i][j];
}

void VN_modelKineStateRecordState(__VN_Model *model)
{
    if (model && model->kineInfo)
        notePosition(model, *model->kineInfo);
}

void VN_modelKineStateCompute(__VN_Model *model, float step)
{
    if (!model || !model->kineInfo || step == 0 || isBeingSimulated(model))
        return;

    __VN_KineInfo &state = *model->kineInfo;
    const float rate = 1 / step;
    const VN_Vector v = (model->gtrs - state.pos) * rate;
    const VN_Vector w = vn_turnBetween(state.rot, model->grot) * rate;
    // Must come before state.v and state.w are overwritten, as the accelerations need the old
    // velocities.
    state.a = (v - state.v) * rate;
    state.dw = (w - state.w) * rate;
    state.v = v;
    state.w = w;
    notePosition(model, state);
}

void vn_modelMeasureMotion(__VN_Model *model, float time)
{
    if (!model || !model->kineInfo)
        return;

    __VN_KineInfo &state = *model->kineInfo;
    // The first time there is no earlier position to compare with, so only the position is noted
    // and the velocities stay as they are.
    if (state.isMeasured)
        VN_modelKineStateCompute(model, time - state.time);
    else
        notePosition(model, state);
    state.isMeasured = 1;
    state.time = time;
}
