/*
 * Walks the models of the current scene, readjusts those that depend on a deformation and touches
 * each meta system.
 */
#include "core/deform/metaball.h"
#include "core/model/current_scene.h"
#include "core/model/edited_models.h"
#include "core/model/model.h"

void VN_updateDeformation()
{
    const VN_GrafList *list = vn_currentGrafList();
    for (const __VN_GrafNode *node : vn_nodes(list)) {
        __VN_Model *model = vn_modelOf(node);
        if (!model)
            continue;
        // A model without a deformer still qualifies when its latdep points to something other
        // than itself.
        if (vn_modelHasDeformer(model) || model->latdep != model)
            VN_modelReadjustDefinition(model);
        if (model->type == VN_MODELTYPE_META_SYSTEM)
            VN_metaballTouch(/*ball=*/nullptr, static_cast<VN_MetaSystem *>(model->definition));
    }
}
