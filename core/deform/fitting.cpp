#include "core/deform/fitting.h"

#include "core/graphic/graflist.h"
#include "core/model/current_scene.h"
#include "core/model/model.h"

void VN_patchRemoveFitting(__VN_Model *surface)
{
    const VN_GrafList *list = vn_currentGrafList();
    for (const __VN_GrafNode *node = list ? list->first : nullptr; node; node = node->next) {
        if (!vn_graftypeIsModel(node->type) || !node->data)
            continue;
        auto *model = static_cast<__VN_Model *>(node->data);
        if (model->nodePtchFit && model->nodePtchFit->surface == surface)
            VN_modelPatchFittingReset(model, 0);
        if (model->branchPtchFit && model->branchPtchFit->surface == surface)
            VN_modelPatchFittingReset(model, 1);
    }
}
