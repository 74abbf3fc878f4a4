// Merges materials that look the same. Copying, loading and editing leave many of them in a scene.

#include "core/matter/material.h"

#include <stdlib.h>
#include <string.h>

#include <algorithm>
#include <utility>

#include "core/database/relation_types.h"
#include "core/database/sceneelem.h"
#include "core/database/scenefile/scene_digest.h"
#include "core/geometry/mesh.h"
#include "core/matter/texture2d.h"
#include "core/matter/users.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/scene_valid.h"

// Materials and textures with expressions aren't merged, since an expression is lost with any object that it drives or
// reads.
static bool hasExpressions(VN_ElemDict *dict, __VN_Elem *elem)
{
    return VN_elemdictRelationCheck(dict, elem, VN_FORWARD, VN_REL_EXPRESSION_LINK, /*chapter=*/-1) ||
           VN_elemdictRelationCheck(dict, elem, VN_BACKWARD, VN_REL_EXPRESSION_LINK, /*chapter=*/-1);
}

static bool moveTheSame(VN_ElemDict *dict, __VN_Elem *a, __VN_Elem *b)
{
    return a == b || (!hasExpressions(dict, a) && !hasExpressions(dict, b) &&
                      vn_curvesDigest(dict, a) == vn_curvesDigest(dict, b));
}

static bool haveTexturesThatMoveTheSame(VN_ElemDict *dict, const __VN_Material &a, const __VN_Material &b)
{
    __VN_LclMap *one = a.texture2D, *other = b.texture2D;
    for (; one && other; one = one->next, other = other->next)
        if (!moveTheSame(dict, vn_elementOf(one), vn_elementOf(other)))
            return false;
    return moveTheSame(dict, vn_elementOf(a.texture3D), vn_elementOf(b.texture3D));
}

// vn_materialEqual compares textures without their pictures.
static bool showSamePictures(const __VN_LclMap *a, const __VN_LclMap *b)
{
    for (; a && b; a = a->next, b = b->next)
        if (strcmp(a->picName ? a->picName : "", b->picName ? b->picName : "") != 0)
            return false;
    return true;
}

static bool lookTheSame(VN_ElemDict *dict, __VN_Elem *a, __VN_Elem *b)
{
    const __VN_Material *one = vn_materialOf(a);
    const __VN_Material *other = vn_materialOf(b);
    return vn_materialEqual(one, other) && showSamePictures(one->texture2D, other->texture2D) &&
           moveTheSame(dict, a, b) && haveTexturesThatMoveTheSame(dict, *one, *other);
}

static bool takesPart(VN_ElemDict *dict, __VN_Elem *elem, bool selectedOnly)
{
    return elem->deleteState == VN_ELEM_LIVE && !hasExpressions(dict, elem) &&
           !(selectedOnly && elem->grafNode && elem->grafNode->selected == VN_SELECTED_NOT);
}

// The models of an animated boolean that use a material. Source models and result refer to materials by their position
// in a list, so two materials of one such model must not be merged.
static std::vector<const __VN_Elem *> booleanModelsWith(VN_ElemDict *dict, const __VN_Elem *material)
{
    std::vector<const __VN_Elem *> result;
    for (const __VN_Elem *model :
         vn_relationSources(dict, material, VN_RELGR_PARAM, VN_REL_MODEL_MATERIAL, chapters::models))
        for (const int direction : {VN_BACKWARD, VN_FORWARD})
            if (!vn_relatedElems(dict, model, direction, VN_RELGR_GEOM, VN_REL_ANIMATED_BOOLEAN,
                                 chapters::models)
                     .empty())
                result.push_back(model);
    return result;
}

// Stores in each element's workFlag the index of the element that it merges into, its own if it stays. Of three similar
// materials the first and the last may differ too much, so all are compared with the first one. Returns the number of
// materials that will go.
static int findMerges(VN_ElemDict *dict, const VN_ElemList &materials, bool selectedOnly)
{
    std::vector<__VN_Elem *> candidates;
    std::vector<std::vector<const __VN_Elem *>> booleanModels; // of each candidate
    for (int i = 0; i < materials.nbElems; ++i) {
        materials.elems[i]->workFlag = i;
        if (takesPart(dict, materials.elems[i], selectedOnly))
            candidates.push_back(materials.elems[i]);
    }
    for (const __VN_Elem *candidate : candidates)
        booleanModels.push_back(booleanModelsWith(dict, candidate));
    const auto areApart = [&](size_t i, size_t j) {
        return std::ranges::find_first_of(booleanModels[i], booleanModels[j]) == booleanModels[i].end();
    };

    int merged = 0;
    for (size_t i = 0; i < candidates.size(); ++i) {
        if (candidates[i]->workFlag != candidates[i]->index)
            continue;
        for (size_t j = i + 1; j < candidates.size(); ++j)
            if (candidates[j]->workFlag == candidates[j]->index && areApart(i, j) &&
                lookTheSame(dict, candidates[i], candidates[j])) {
                candidates[j]->workFlag = candidates[i]->index;
                booleanModels[i].insert(booleanModels[i].end(), booleanModels[j].begin(),
                                        booleanModels[j].end());
                ++merged;
            }
    }
    return merged;
}

// Removes duplicates from a model's list of materials, and updates the indexes in its polygons.
static void removeDuplicates(__VN_Model *model)
{
    std::vector<__VN_Material *> kept;
    std::vector<int16_t> indexes;
    for (int i = 0; i < model->nbMtrl; ++i) {
        const auto known = std::find(kept.begin(), kept.end(), model->mtrl[i]);
        indexes.push_back(int16_t(known - kept.begin()));
        if (known == kept.end())
            kept.push_back(model->mtrl[i]);
    }
    if (kept.size() == indexes.size())
        return;

    VN_modelTouchDefinition(model);
    int next = 0;
    while (void *shape = model->type == VN_MODELTYPE_MESH ? VN_modelNextDefGet(model, &next) : nullptr) {
        const auto *mesh = static_cast<const VN_Mesh *>(shape);
        for (int i = 0; i < mesh->nbPolygons; ++i) {
            int16_t &material = mesh->polygons[i].material;
            material = material >= 0 && material < int(indexes.size()) ? indexes[material] : 0;
        }
    }
    std::copy(kept.begin(), kept.end(), model->mtrl);
    model->nbMtrl = int32_t(kept.size());
    model->curMtrl = 0;
    model->curMtrlPtr = model->mtrl[0];
}

static void relateAnew(VN_ElemDict *dict, const __VN_Elem *elem, const __VN_Model *model)
{
    VN_elemdictRemoveRelationId(dict, &VN_RD, elem->index, VN_REL_MODEL_MATERIAL);
    for (int i = 0; i < model->nbMtrl; ++i) {
        const int material = VN_elemdictFindElemByData(dict, chapters::materials, model->mtrl[i]);
        if (material >= 0)
            VN_elemdictAddRelation(dict, &VN_RD, elem->index, material, VN_REL_MODEL_MATERIAL, /*rule=*/1,
                                   /*position=*/0);
    }
}

// Replaces merged materials in the lists of all models by the one that stays.
static void reconnect(VN_ElemDict *dict, const VN_ElemList &materials)
{
    std::vector<__VN_Elem *> changed;
    for (int i = 0; i < materials.nbElems; ++i) {
        const __VN_Elem *elem = materials.elems[i];
        if (elem->workFlag == i)
            continue;
        __VN_Material *survivor = vn_materialOf(materials.elems[elem->workFlag]);
        for (__VN_Elem *user :
             vn_relationSources(dict, elem, VN_RELGR_PARAM, VN_REL_MODEL_MATERIAL, chapters::models)) {
            __VN_Model *model = vn_modelOf(user);
            if (!model || !model->mtrl)
                continue;
            vn_modelSaveHistoryMaterials(model);
            std::replace(model->mtrl, model->mtrl + model->nbMtrl, vn_materialOf(elem), survivor);
            changed.push_back(user);
        }
    }
    std::sort(changed.begin(), changed.end(), [](auto *a, auto *b) { return a->index < b->index; });
    changed.erase(std::unique(changed.begin(), changed.end()), changed.end());

    for (const __VN_Elem *elem : changed) {
        __VN_Model *model = vn_modelOf(elem);
        removeDuplicates(model);
        relateAnew(dict, elem, model);
        vn_modelMarkChanged(model, VN_CHANGED_MATERIALS);
    }
}

void vn_materialRemoveNode(__VN_Elem *elem)
{
    __VN_GrafNode *node = std::exchange(elem->grafNode, nullptr);
    VN_grafnodeCutConnections(node);
    VN_graflistRemoveGrafnode(vn_currentGrafList(), node);
    free(node);
}

// Removes the merged materials from the views. Their elements stay in the chapter, without users. If undo can restore
// them, they stay live, and saves leave them out (core/database/scenefile/merged_materials.h). Otherwise they are
// marked as deleted, and freed with their scene.
static void removeNodes(const VN_ElemList &materials)
{
    for (int i = 0; i < materials.nbElems; ++i)
        if (__VN_Elem *elem = materials.elems[i]; elem->workFlag != i && elem->grafNode) {
            vn_materialSaveHistoryNode(vn_materialOf(elem));
            if (!vn_historyClusterIsOpen())
                VN_edGrafNodeSetDeleteFlag(elem->grafNode, 1);
            vn_materialRemoveNode(elem);
        }
}

int VN_materialOptimize(VN_ElemDict *dict, int selectedOnly)
{
    if (!dict)
        return 0;

    const VN_ElemList &materials = dict->chapters[chapters::materials];
    const int merged = findMerges(dict, materials, selectedOnly);
    if (merged == 0)
        return 0;

    const int32_t noRefresh = vn_schematicNoRefreshFlag;
    VN_schematicNoRefresh(1);
    reconnect(dict, materials);
    removeNodes(materials);
    VN_schematicNoRefresh(noRefresh);
    vn_checkScene();
    return merged;
}
