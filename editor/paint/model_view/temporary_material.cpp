// Vertex colours need a material, so a mesh without one gets a temporary material for the session. If it was painted,
// it keeps it.

#include "core/matter/material.h"
#include "core/matter/texture2d_types.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "editor/paint/model_view/parts.h"

static __VN_Material *inherited = nullptr; // the temporary material is a copy of it; null: there is none

static __VN_Material *materialAbove(const __VN_Model *model)
{
    for (const __VN_Model *father = model->father; father; father = father->father)
        if (father->nbMtrl > 0)
            return father->mtrl[0];
    return &VN_defaultMaterial;
}

void vn_paintTempMaterialMake()
{
    inherited = nullptr;
    __VN_Model *model = vn_paintSession->model;
    if (!model || model->type != VN_MODELTYPE_MESH || model->nbMtrl > 0)
        return;

    __VN_Material *above = materialAbove(model);
    __VN_Material *copy = vn_materialCopyInScene(above);
    if (copy && VN_materialAssociate(model, copy, /*force=*/0, /*askProjection=*/0, VN_T2D_UV))
        inherited = above;
}

static void deleteMaterial(__VN_Model *model)
{
    __VN_Material *material = model->mtrl[0];
    VN_materialDisassociate(model, material, /*relax=*/1, /*askReset=*/0);
    VN_GrafList *list = vn_currentGrafList();
    if (__VN_GrafNode *node = VN_findGlData(list, material, VN_GRAF_MATERIAL))
        VN_graflistDeleteNode(list, node, /*deleteBranch=*/0);
}

// Sons without a material inherit the father's. They get the material that they have inherited so far, so that they
// don't change.
static void assignToSons(const __VN_Model *father, __VN_Material *material)
{
    for (__VN_Model *son = father->son; son && material; son = son->brother)
        if (son->type != VN_MODELTYPE_METABALL && son->nbMtrl == 0)
            VN_materialAssociate(son, material, /*force=*/0);
}

static bool hasBareSons(const __VN_Model *father)
{
    for (const __VN_Model *son = father->son; son; son = son->brother)
        if (son->type != VN_MODELTYPE_METABALL && son->nbMtrl == 0)
            return true;
    return false;
}

void vn_paintTempMaterialEnd(bool keeps)
{
    __VN_Model *model = vn_paintSession->model;
    __VN_Material *above = inherited;
    inherited = nullptr;
    if (!model || model->type != VN_MODELTYPE_MESH || model->nbMtrl == 0)
        return;

    __VN_Material *material = model->mtrl[0];
    const bool isPainted = material->shadingModel == VN_SHADING_VERTEX_COLOUR;
    if (above) {
        if (!keeps || !isPainted || above->shadingModel == VN_SHADING_VERTEX_COLOUR)
            return deleteMaterial(model);
        VN_statusDisplayMessage("A new material has been added to the node. ", VN_SEVERITY_WARNING);
        if (hasBareSons(model))
            assignToSons(model, above == &VN_defaultMaterial ? vn_materialCopyInScene(above) : above);
        return;
    }

    const int former = vn_formerShading(0);
    if (!keeps || !former || material->shadingModel == former || !hasBareSons(model))
        return;
    if (__VN_Material *copy = vn_materialCopyInScene(material)) {
        copy->shadingModel = int16_t(former);
        assignToSons(model, copy);
    }
}
