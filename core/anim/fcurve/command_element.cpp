// Finds the element to whose curves an animation command of the menus refers. It may be a part of the selected model

#include <algorithm>
#include <optional>

#include "core/anim/fcurve.h"
#include "core/anim/fcurve/menu_curves.h"
#include "core/anim/fcurve_types.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/sceneelem.h"
#include "core/deform/cluster.h"
#include "core/matter/material.h"
#include "core/model/graflist.h"
#include "core/model/model.h"

// Menus for textures of materials; the other texture menus are for textures of the model.
static constexpr int ofMaterialsTextures[] = {802, 800, 1797, 803, 801, 1799};

static __VN_Material *currentMaterial(const __VN_Model *model)
{
    const bool isThere = model->mtrl && model->curMtrl >= 0 && model->curMtrl < model->nbMtrl;
    return isThere ? model->mtrl[model->curMtrl] : nullptr;
}

// Returns the part of the model that has curves of this type, or null if it is missing. Empty: the model itself has
// them
static std::optional<void *> partOf(__VN_Model *model, int menu, int type)
{
    const auto isOf = [=](VN_ChapKind kind) { return VN_fcvGetChapidFromType(type) == VN_cid.id[kind]; };
    __VN_Material *material = currentMaterial(model);
    const bool isOfModel = std::ranges::count(ofMaterialsTextures, menu) == 0;

    if (isOf(VN_CHAP_MATERIALS))
        return material;
    if (isOf(VN_CHAP_TEXTURES2D))
        return isOfModel ? model->gTxt : material ? material->lastTexture2D : nullptr;
    if (isOf(VN_CHAP_TEXTURES3D))
        return isOfModel ? model->txt3D : material ? material->texture3D : nullptr;
    if (isOf(VN_CHAP_SHAPES))
        return model;
    if (isOf(VN_CHAP_CLUSTERS))
        return VN_klusterGetActive(model);
    if (type == VN_FCV_NODE_LATTICE_KEYS && model->nbNodeLat > 0)
        return model->nodeLat[0];
    if (type == VN_FCV_BRANCH_LATTICE_KEYS && model->nbBranchLat > 0)
        return model->branchLat[0];
    return std::nullopt;
}

__VN_Elem *vn_getDicInfoFromGrafnode(__VN_GrafNode *node, int command, int choice, int *chapter, int *index)
{
    const std::vector<int> types = vn_curvesOfEntry(command, choice);
    const int owner = types.empty() ? -1 : VN_fcvGetChapidFromType(types[0]);
    if (owner == chapters::scenes) {
        *chapter = owner;
        return VN_edGetElemFromScene(index);
    }
    __VN_Model *model = node && !types.empty() ? vn_modelOf(node) : nullptr;
    if (const auto part = model ? partOf(model, command, types[0]) : std::nullopt) {
        *chapter = owner;
        return VN_elemdictGetElemFromData(vn_currentDict(), owner, *part, index);
    }
    return node ? VN_elemdictFindElemFromGrafNode(node, chapter, index) : nullptr;
}
