/*
 * Frees the render triangles and display records of models, down a branch of the model tree or
 * along the list of the current scene.
 */
#include "core/graphic/draw_state.h"
#include "core/model/current_scene.h"
#include "core/model/model.h"
#include "core/render/rendertri.h"

// Iterative along the brothers: a model may have thousands of sons.
void VN_removeTriangle(__VN_Model *model, int recurse)
{
    if (!model)
        return;

    vn_freeRenderArrays(model);
    if (model->tmesh)
        VN_mdlRemoveTmesh(model);
    for (__VN_Model *son = recurse ? model->son : nullptr; son; son = son->brother)
        VN_removeTriangle(son, 1);
}

void VN_cleanUpTriangle(int onlySelected)
{
    const VN_GrafList *list = vn_currentGrafList();
    // Passes 0 for recurse, so that a selected father doesn't take its unselected sons along.
    for (const __VN_GrafNode *node = list ? list->first : nullptr; node; node = node->next)
        if (node->selected || !onlySelected)
            VN_removeTriangle(vn_grafnodeModel(node), 0);
}
