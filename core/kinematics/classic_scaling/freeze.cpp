// Freezes the scaling of skeletons and envelopes before they are connected.

#include "core/kinematics/classic_scaling.h"
#include "core/model/model.h"
#include "core/model/transform.h"

// Applies the shear to the geometry together with the scaling.
static void freeze(__VN_Model *model)
{
    model->cComp[0] = model->cComp[1] = {};
    VN_classicMdlCompInfoDispose(&model->cCompList);
    VN_modelFreezeScaling(model);
}

void vn_classicFreezeRootScaling(__VN_Model *model, int recurse)
{
    for (; model; model = recurse ? model->brother : nullptr) {
        freeze(model);
        __VN_Model *below = recurse ? VN_modelNextSon(model, nullptr) : nullptr;
        for (; below; below = VN_modelNextSon(model, below))
            freeze(below);
    }
}

void vn_envAdjustBeforeSet(__VN_Model *first, __VN_Model *second)
{
    vn_classicFreezeRootScaling(second, /*recurse=*/1);
    vn_classicFreezeRootScaling(first, /*recurse=*/0);
}
