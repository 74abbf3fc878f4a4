// Freezing carries a model's transformation into its points and its textures.

#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "core/system/manipulation.h"
#include "core/system/matrix.h"

static void freezeTextureChain(__VN_LclMap *texture, const float (*turn)[4])
{
    for (; texture; texture = texture->next) {
        if (turn) {
            // The inverse of the model's turn, followed by the texture's own.
            float rotation[4][4];
            VN_matrixXyzRotation(&texture->rot, rotation);
            VN_matrixInverse(rotation, rotation);
            VN_matrixMultiply(rotation, turn, rotation);
            VN_matrixInverse(rotation, rotation);
            VN_matrixExtractXyzRotation(rotation, &texture->rot);
        }
        VN_texture2DSetDirty(texture);
    }
}

// Reads grot: before the model is placed anew.
static void freezeTextures(__VN_Model *model, bool rotation)
{
    const float(*turn)[4] = rotation ? model->grot : nullptr;
    for (int i = 0; i < model->nbMtrl; ++i)
        if (model->mtrl[i])
            freezeTextureChain(model->mtrl[i]->texture2D, turn);
    freezeTextureChain(model->txt, turn);
}

static void freezePlacement(__VN_Model *model, bool rotation, bool withSubtree)
{
    freezeTextures(model, rotation);
    VN_modelCompensateMatrix(model, VN_SELECT_NODE, 1);
    if (withSubtree)
        vn_modelUpdateBranch(model->father, model);
    else
        VN_modelUpdateSonState(model->father, model, 0);
}

static void resetRotation(__VN_Model *model)
{
    model->vrot = {0.0f, 0.0f, 0.0f};
    VN_matrixCopy(VN_identite, model->mrot);
}

void VN_modelFreeze(__VN_Model *model)
{
    if (!model)
        return;

    const bool free = !vn_modelIsSkeletonPart(model);
    model->scal = {1.0f, 1.0f, 1.0f};
    if (free) {
        resetRotation(model);
        model->trans = {0.0f, 0.0f, 0.0f};
    }
    freezePlacement(model, free, true);
}

void VN_modelFreezeScaling(__VN_Model *model)
{
    if (!model)
        return;

    model->scal = {1.0f, 1.0f, 1.0f};
    freezePlacement(model, false, VN_glbManip.scalingMethod != 1);
}

void VN_modelFreezeRotation(__VN_Model *model)
{
    if (!model || (vn_modelIsSkeletonPart(model) && !vn_modelIsEffector(model)))
        return;

    resetRotation(model);
    freezePlacement(model, true, true);
}

void VN_modelFreezeTranslation(__VN_Model *model)
{
    if (!model || vn_modelIsSkeletonPart(model))
        return;

    model->trans = {0.0f, 0.0f, 0.0f};
    freezePlacement(model, false, true);
}
