// For effects only.
//
// Updates a single part of a chain, for code that goes through a chain and then updates it as a whole.

#include "core/kinematics/inverse_kinematics.h"
#include "core/model/model.h"
#include "core/model/scaling.h"
#include "core/system/manipulation.h"
#include "core/system/matrix.h"
#include "core/system/scaling_method.h"

// Computes the world rotation, scaling, position and matrix of one part from the values of its
// parent, which must be up to date already. Children aren't touched, so a caller has to go down
// the chain in order.
void VN_modelSpecialUpdateSonState(__VN_Model *parent, __VN_Model *son)
{
    const __VN_Model *scaledBy = parent ? parent : son->father;
    if (scaledBy)
        son->hscl = scaledBy->gscl;
    VN_matrixCopy(parent ? parent->grot : VN_identite, son->hrot);
    son->htrs = parent ? parent->gtrs : VN_origin;
    son->gtrs = VN_origin;
    if (parent)
        VN_vectorMultiplyMatrix(&son->trans, parent->gmat, &son->gtrs, 1);

    son->gscl = vn_scaleTimes(son->hscl, son->scal);
    VN_matrixXyzRotation(&son->vrot, son->mrot);
    // An effector that turns by itself takes over position and scaling from its parent, but not
    // rotation.
    if (vn_effectorTurnsByItself(son->father, son))
        VN_matrixCopy(son->mrot, son->grot);
    else
        VN_matrixMultiplySub3(son->mrot, son->hrot, son->grot);

    VN_Vector size = son->gscl;
    if (VN_glbManip.scalingMethod == VN_SCALING_CLASSICAL) {
        size = VN_glbManip.scaleMode == VN_MANIP_UNI ? son->cScl : VN_Vector{1, 1, 1};
        son->cVec = son->gtrs;
    }
    float scaling[4][4];
    VN_matrixScaling(&size, scaling);
    VN_matrixMultiply(scaling, son->grot, son->gmat);
    // Written after the product, which fills the whole matrix and would overwrite the position.
    son->gmat[3][0] = son->gtrs.x;
    son->gmat[3][1] = son->gtrs.y;
    son->gmat[3][2] = son->gtrs.z;
}
