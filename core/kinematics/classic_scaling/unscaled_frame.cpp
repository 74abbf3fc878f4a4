/*
 * Keeps a rotation, position and total scaling free of shear for each model, and converts world
 * points to that unscaled frame. Every frame is built from the stored frame of the parent, so
 * parents have to be updated before the models below them.
 */
#include "core/kinematics/classic_scaling/unscaled_frame.h"

#include <cmath>

#include "core/kinematics/classic_scaling.h"
#include "core/kinematics/inverse_kinematics/limb.h"
#include "core/model/model.h"
#include "core/model/placement.h"
#include "core/model/scaling.h"
#include "core/system/manipulation.h"
#include "core/system/matrix.h"
#include "core/system/scaling_method.h"

static void updateFrame(const __VN_Model *parent, __VN_Model *model)
{
    model->cScl = parent ? vn_scaleTimes(parent->cScl, model->scal) : model->scal;
    model->cVec = model->trans;
    if (parent)
        VN_vectorMultiplyMatrix(&model->trans, parent->cRot, &model->cVec, 1);

    // An effector that turns by itself ignores the rotation above it and keeps its own, as a model
    // without a parent does.
    if (parent && !vn_effectorTurnsByItself(parent, model))
        VN_matrixMultiplySub3(model->mrot, parent->cRot, model->cRot);
    else
        VN_matrixCopy(model->mrot, model->cRot);
    model->cRot[3][0] = model->cVec.x;
    model->cRot[3][1] = model->cVec.y;
    model->cRot[3][2] = model->cVec.z;
}

void VN_modelUpdateCScalingInfo(__VN_Model *parent, __VN_Model *model, int recurse)
{
    for (; model; model = recurse ? model->brother : nullptr) {
        updateFrame(parent, model);
        __VN_Model *below = recurse ? VN_modelNextSon(model, nullptr) : nullptr;
        for (; below; below = VN_modelNextSon(model, below))
            updateFrame(below->father, below);
    }
}

VN_Dvector vn_unscaledFrom(const __VN_Model *model, VN_Vector point)
{
    const __VN_Model *father = model->father;
    float inverse[4][4];
    if (VN_glbManip.scalingMethod != VN_SCALING_CLASSICAL || !father ||
        !vn_placementInverse(father->gmat, inverse))
        return toDouble(point);

    VN_vectorMultiplyMatrix(&point, inverse, &point, 1);
    // The offset from the model is measured in the father's space, where scaling is undone, and
    // then only rotated. Below an unrotated father at the origin with scaling 2, a model at x = 1
    // sees world x = 6 as local 3, so the result lies 2 from gtrs.
    return toDouble(model->gtrs) + limbAxesOf(father->grot).out(toDouble(point - model->trans));
}

bool vn_isUniform(const VN_Vector &scaling)
{
    // Signs count: (1, -1, 1) isn't uniform.
    return std::fabs(scaling.x - scaling.y) < 0.00001f && std::fabs(scaling.x - scaling.z) < 0.00001f;
}
