// Mirrored copies of models that are sheared by the scalings above them.

#include "core/kinematics/classic_scaling.h"
#include "core/kinematics/classic_scaling/unscaled_frame.h"
#include "core/model/duplicate.h"
#include "core/model/mirror.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "core/system/manipulation.h"
#include "core/system/temporary_value.h"

static bool isUniform(__VN_Model *model, bool branch)
{
    if (!vn_isUniform(model->cScl))
        return false;
    __VN_Model *below = branch ? VN_modelNextSon(model, nullptr) : nullptr;
    for (; below; below = VN_modelNextSon(model, below))
        if (!vn_isUniform(below->cScl))
            return false;
    return true;
}

static __VN_Model *copyAlone(__VN_Model *model, bool branch, const vn_CopiedBranch &copied)
{
    __VN_Model *copy = VN_modelCopyNode(model, VN_SINGLE_COPY, copied);
    if (copy && branch && model->son)
        copy->son = VN_modelCopy(model->son, copy, copied);
    vn_CopiedTogether together;
    VN_modelCopyFromSetup(model, copy, copied, together);
    return copy;
}

// A null model with the same placement
static __VN_Model *copyPlacement(const __VN_Model *model)
{
    __VN_Model *copy = VN_modelAllocate(model->name);
    if (copy)
        VN_modelSetState(copy, &model->scal, &model->vrot, &model->trans);
    return copy;
}

// Returns a copy with null models in place of all ancestors: the topmost one, or null if memory runs out
static __VN_Model *copyWithAncestors(__VN_Model *model, bool branch, const vn_CopiedBranch &copied)
{
    __VN_Model *top = copyAlone(model, branch, copied);
    for (const __VN_Model *above = model->father; top && above; above = above->father) {
        __VN_Model *copy = copyPlacement(above);
        if (!copy) {
            VN_modelDispose(&top, VN_WITHOUT_BROTHERS);
            return nullptr;
        }
        copy->son = top;
        top->father = copy;
        top = copy;
    }
    if (top)
        vn_modelUpdateBranch(/*father=*/nullptr, top);
    return top;
}

__VN_Model *VN_classicModelSymmetry(__VN_Model **model, VN_Plane *plane, int branch)
{
    return VN_classicModelSymmetry(model, plane, branch, {});
}

__VN_Model *VN_classicModelSymmetry(__VN_Model **model, VN_Plane *plane, int branch,
                                    const vn_CopiedBranch &copied)
{
    if (isUniform(*model, branch)) {
        const TemporaryValue uniform(VN_glbManip.scaleMode, VN_MANIP_UNI);
        return VN_modelSymmetry(*model, plane, branch, copied);
    }
    // Nothing above can shear it. The caller finds the keys only at the model itself.
    if (!(*model)->father)
        return VN_modelSymmetry(*model, plane, branch, copied);

    __VN_Model *top = copyWithAncestors(*model, branch, copied);
    if (!top)
        return nullptr;
    *model = top;
    return VN_modelSymmetry(top, plane, /*branch=*/1, copied);
}
