/*
 * Frees triangles and vertex arrays of one model, a branch or the current scene's nodes, and makes
 * the triangles of a chosen shape after freeing the old ones.
 */
#include "core/model/graflist/display_triangles.h"
#include "core/matter/render/rendertri.h"
#include "core/model/current_scene.h"
#include "core/model/graflist/gprops.h"
#include "core/model/model.h"
#include "core/system/temporary_value.h"

// Loops over brothers instead of recursing, since a model may have thousands of sons.
void VN_removeTriangle(__VN_Model *model, int recurse)
{
    if (!model)
        return;

    vn_freeRenderArrays(model);
    if (model->tmesh)
        VN_mdlRemoveTmesh(model);
    // Brothers of the model passed in are left alone.
    for (__VN_Model *son = recurse ? model->son : nullptr; son; son = son->brother)
        VN_removeTriangle(son, VN_WITH_SUBTREE);
}

template <class Free>
static void eachModel(bool onlySelected, const Free &free)
{
    const VN_GrafList *list = vn_currentGrafList();
    for (const __VN_GrafNode *node : vn_nodes(list))
        if (node->selected || !onlySelected)
            free(vn_modelOf(node));
}

void VN_cleanUpTriangle(int onlySelected)
{
    eachModel(onlySelected, [](__VN_Model *model) { VN_removeTriangle(model, VN_MODEL_ALONE); });
}

void VN_cleanUpGlist(int onlySelected)
{
    eachModel(onlySelected, VN_mdlRemoveTmesh);
}

int VN_makeTriangles(__VN_Model *model, VN_GeomType geom, int shape, int precision)
{
    if (!model)
        return VN_DRAW_NO_SHAPE;

    // This frees the vertex arrays too, since they were made from the old triangles.
    VN_removeTriangle(model, VN_MODEL_ALONE);
    // VN_makeVertices gets only the model, so the chosen shape takes the place of its definition
    // until this function returns.
    const TemporaryValue shown(model->definition, VN_modelGetData(model, geom, shape));
    VN_makeVertices(model, precision > 0 ? precision : -1);
    return VN_DRAW_DONE;
}
