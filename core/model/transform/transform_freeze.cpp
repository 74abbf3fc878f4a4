// Freezing applies a model's transformation to its points and textures.

#include "core/anim/expression.h"
#include "core/matter/own_looks.h"
#include "core/model/bare_model.h"
#include "core/model/model.h"
#include "core/model/placement.h"
#include "core/model/transform.h"
#include "core/system/manipulation.h"
#include "core/system/matrix.h"
#include "core/system/scaling_method.h"

// Changes the textures in the same way as the new placement will change the points
static void transformTextures(__VN_Model *model)
{
    // The new placement is worked out on a copy, because the model's own gmat must still hold the
    // old one for the comparison below.
    __VN_Model placed = vn_bareModel(*model);
    placed.latdep = &placed;
    VN_modelUpdateSonState(model->father, &placed, VN_MODEL_ALONE);
    float back[4][4], change[4][4];
    vn_worldToPlacement(placed.gmat, back);
    // Old placement times the inverse of the new one. For a root whose scaling goes from 2 to 1,
    // change scales by 2: what was at x 3 goes to 6 and stays at 6 in the world.
    VN_matrixMultiply(model->gmat, back, change);
    vn_carryLooks(model, change);
}

// Callers reset the local values first and leave gmat alone. Textures and points are then adapted
// from the difference between the two, so the update of gmat has to come last.
static void freezePlacement(__VN_Model *model, bool withSubtree)
{
    vn_exprShowEdited(model);
    transformTextures(model);
    VN_modelCompensateMatrix(model, VN_ONLY_NODE, VN_POINTS_STAY);
    if (withSubtree)
        vn_modelUpdateBranch(model->father, model);
    else
        VN_modelUpdateSonState(model->father, model, VN_MODEL_ALONE);
}

static void resetRotation(__VN_Model *model)
{
    // The rotation is held both as angles and as a matrix, so both are reset together.
    model->vrot = {0.0f, 0.0f, 0.0f};
    VN_matrixCopy(VN_identite, model->mrot);
}

void VN_modelFreeze(__VN_Model *model)
{
    if (!model)
        return;

    const bool isFree = !vn_modelIsSkeletonPart(model);
    model->scal = {1.0f, 1.0f, 1.0f};
    if (isFree) {
        resetRotation(model);
        model->trans = {0.0f, 0.0f, 0.0f};
    }
    freezePlacement(model, /*withSubtree=*/true);
}

void VN_modelFreezeScaling(__VN_Model *model)
{
    if (!model)
        return;

    model->scal = {1.0f, 1.0f, 1.0f};
    freezePlacement(model, VN_glbManip.scalingMethod != VN_SCALING_CLASSICAL);
}

void VN_modelFreezeRotation(__VN_Model *model)
{
    // Effectors are let through here, although VN_modelFreeze leaves their rotation as it is.
    if (!model || (vn_modelIsSkeletonPart(model) && !vn_modelIsEffector(model)))
        return;

    resetRotation(model);
    freezePlacement(model, /*withSubtree=*/true);
}

void VN_modelFreezeTranslation(__VN_Model *model)
{
    if (!model || vn_modelIsSkeletonPart(model))
        return;

    model->trans = {0.0f, 0.0f, 0.0f};
    freezePlacement(model, /*withSubtree=*/true);
}
