// The element whose curves an animation command of the menus means: of a picked model it may be a part

#include "core/anim/fcurve.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/sceneelem.h"
#include "core/deform/cluster.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/model/graflist.h"
#include "core/model/model.h"

namespace
{
enum class Part {
    MATERIAL,
    TEXTURE2D,
    MATERIAL_TEXTURE2D,
    TEXTURE3D,
    MATERIAL_TEXTURE3D,
    SCENE,
    METABALL,
    ALL
};

struct Target {
    VN_ChapKind chapter;
    __VN_Elem *elem;
};
} // namespace

// To select, copy and reset
static constexpr struct {
    int commands[4];
    Part part;
} parts[] = {
    {{704, 746, 1795}, Part::MATERIAL},
    {{799, 798, 1796}, Part::TEXTURE2D},
    {{802, 800, 1797}, Part::MATERIAL_TEXTURE2D},
    {{794, 747, 1798}, Part::TEXTURE3D},
    {{803, 801, 1799}, Part::MATERIAL_TEXTURE3D},
    {{795, 1800, 775, 1830}, Part::SCENE},
    {{427, 428, 429}, Part::METABALL},
    {{701, 743, 731}, Part::ALL},
};

static __VN_Material *currentMaterial(const __VN_Model *model)
{
    const bool isThere = model->mtrl && model->curMtrl >= 0 && model->curMtrl < model->nbMtrl;
    return isThere ? model->mtrl[model->curMtrl] : nullptr;
}

// By the entry of the submenu of all curves of a model
static Target partOfModel(__VN_Model *model, int choice, int *index)
{
    enum { SHAPES = 5, SHAPE_WEIGHTS, CLUSTER, CLUSTER_WEIGHTS, NODE_LATTICE, BRANCH_LATTICE = 12 };
    switch (choice) {
    case SHAPES:
    case SHAPE_WEIGHTS:
        return {VN_CHAP_SHAPES, VN_edGetElemFromShape(model, index)};
    case CLUSTER:
    case CLUSTER_WEIGHTS: {
        kluster *active = VN_klusterGetActive(model);
        return {VN_CHAP_CLUSTERS, active ? VN_edGetElemFromCluster(active, index) : nullptr};
    }
    case NODE_LATTICE:
        if (model->nbNodeLat > 0)
            return {VN_CHAP_LATTICES, VN_edGetElemFromLattice(model, 0, index)};
        break;
    case BRANCH_LATTICE:
        if (model->nbBranchLat > 0)
            return {VN_CHAP_LATTICES, VN_edGetElemFromLattice(model, 1, index)};
        break;
    }
    return {VN_CHAP_MODELS, VN_edGetElemFromModel(model, index)};
}

static Target targetOf(__VN_Model *model, Part part, int choice, int *index)
{
    __VN_Material *material = currentMaterial(model);
    const auto texture2D = [index](__VN_LclMap *texture) {
        return Target{VN_CHAP_TEXTURES2D, texture ? VN_edGetElemFromTexture2D(texture, index) : nullptr};
    };
    const auto texture3D = [index](__VN_Texture3D *texture) {
        return Target{VN_CHAP_TEXTURES3D, texture ? VN_edGetElemFromTexture3D(texture, index) : nullptr};
    };
    switch (part) {
    case Part::MATERIAL:
        return {VN_CHAP_MATERIALS, material ? VN_edGetElemFromMaterial(material, index) : nullptr};
    case Part::TEXTURE2D:
        return texture2D(model->gTxt);
    case Part::MATERIAL_TEXTURE2D:
        return texture2D(material ? material->lastTexture2D : nullptr);
    case Part::TEXTURE3D:
        return texture3D(model->txt3D);
    case Part::MATERIAL_TEXTURE3D:
        return texture3D(material ? material->texture3D : nullptr);
    case Part::ALL:
        return partOfModel(model, choice, index);
    default:
        return {VN_CHAP_MODELS, VN_edGetElemFromModel(model, index)};
    }
}

__VN_Elem *vn_getDicInfoFromGrafnode(__VN_GrafNode *node, int command, int choice, int *chapter, int *index)
{
    for (const auto &row : parts)
        for (const int each : row.commands) {
            if (each != command || !command)
                continue;
            Target target = {VN_CHAP_SCENES, nullptr};
            if (row.part == Part::SCENE)
                target.elem = VN_edGetElemFromScene(index);
            else if (__VN_Model *model = node ? vn_grafnodeModel(node) : nullptr)
                target = targetOf(model, row.part, choice, index);
            else
                break;
            *chapter = VN_cid.id[target.chapter];
            return target.elem;
        }
    return node ? VN_elemdictFindElemFromGrafNode(node, chapter, index) : nullptr;
}
