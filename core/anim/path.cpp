// Items and the paths that they follow: a pointer in the item, relations of its element to that of the path, and a curve
// that tells how far it has come.

#include "core/anim/path.h"

#include <vector>

#include "core/anim/element_anim.h"
#include "core/anim/fcurve.h"
#include "core/anim/fcurve_types.h"
#include "core/database/attdict.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/graphic/graflist.h"
#include "core/model/current_scene.h"
#include "core/model/model.h"

static int pathRelation(VN_GrafType type) // -1: such items follow no path
{
    switch (type) {
    case VN_GRAF_MODEL:
    case VN_GRAF_SUBMODEL:
        return VN_REL_MODEL_PATH;
    case VN_GRAF_WAVE:
        return VN_REL_WAVE_PATH;
    case VN_GRAF_CAMERA:
        return VN_REL_CAMERA_PATH;
    case VN_GRAF_CAMERA_INTEREST:
        return VN_REL_INTEREST_PATH;
    case VN_GRAF_SPOT:
    case VN_GRAF_POINT:
    case VN_GRAF_INFINITE:
        return VN_REL_LIGHT_PATH;
    case VN_GRAF_SPOT_INTEREST:
        return VN_REL_LIGHT_INTEREST_PATH;
    default:
        return -1;
    }
}

static int pathCurve(int relation) // VN_FCV_..., -1: no path
{
    switch (relation) {
    case VN_REL_MODEL_PATH:
        return VN_FCV_MODEL_PATH;
    case VN_REL_WAVE_PATH:
        return VN_FCV_WAVE_PATH;
    case VN_REL_CAMERA_PATH:
        return VN_FCV_CAMERA_PATH;
    case VN_REL_INTEREST_PATH:
        return VN_FCV_INTEREST_PATH;
    case VN_REL_LIGHT_PATH:
        return VN_FCV_LIGHT_PATH;
    case VN_REL_LIGHT_INTEREST_PATH:
        return VN_FCV_LIGHT_INTEREST_PATH;
    default:
        return -1;
    }
}

static __VN_Elem *elementOf(void *item, VN_GrafType type)
{
    switch (type) {
    case VN_GRAF_CAMERA:
    case VN_GRAF_CAMERA_INTEREST:
        return VN_edGetElemFromCamera(static_cast<VN_Camera *>(item), nullptr);
    case VN_GRAF_SPOT:
    case VN_GRAF_POINT:
    case VN_GRAF_INFINITE:
    case VN_GRAF_SPOT_INTEREST:
        return VN_edGetElemFromLight(static_cast<light *>(item), nullptr);
    default:
        return VN_elemdictGetElemFromData(vn_currentDict(), VN_dbGrafType2Chapter(type), item, nullptr);
    }
}

// --- coming

void VN_modelSetPath(__VN_Model *model, __VN_Model *path)
{
    model->path = path;
}

void VN_pathElementSet(void *item, VN_GrafType type, __VN_Model *path)
{
    const int relation = pathRelation(type);
    const __VN_Elem *follower = relation < 0 ? nullptr : elementOf(item, type);
    int index = -1;
    if (!follower || !VN_edGetElemFromModel(path, &index))
        return;
    for (const int rule : {1, 2})
        VN_elemdictAddRelation(vn_currentDict(), &VN_RD, follower->index, index, relation, rule, 0);
}

__VN_Elem *VN_findElementPath(__VN_Elem *elem, VN_GrafType type)
{
    const int relation = pathRelation(type);
    return relation < 0 ? nullptr
                        : VN_elemdictFindRelatedElem(vn_currentDict(), elem, 1, VN_RELGR_TRANSFO, relation,
                                                     VN_cid.id[VN_CHAP_MODELS], nullptr, nullptr);
}

// --- going

// With its timing, which would else be that of the next path
static void leavePath(__VN_Elem *follower, int chapter, int relation)
{
    VN_ElemDict *dict = vn_currentDict();
    VN_fcvTableSet(0);
    VN_attdictSetFcurveFlag(&VN_ATD, pathCurve(relation), 1);
    VN_elemdictResetElemAnim(dict, follower, chapter, follower->index, 1);
    VN_elemdictRemoveSerialRelId(dict, &VN_RD, chapter, follower->index, relation, -1);
}

void VN_pathElementRelax(void *item, VN_GrafType type)
{
    const int relation = pathRelation(type);
    if (__VN_Elem *follower = relation < 0 ? nullptr : elementOf(item, type))
        leavePath(follower, VN_dbGrafType2Chapter(type), relation);
}

static void leaveDeformation(__VN_Elem *deformed, int chapter, int relation)
{
    constexpr int branchCommand = 792, nodeCommand = 793; // which tell the types of its curves
    VN_fcvTableSet(0);
    vn_setFcvTableFromMenu(relation == VN_REL_NODE_CURVE_FITTING ? nodeCommand : branchCommand, 0);
    VN_elemdictResetElemAnim(vn_currentDict(), deformed, chapter, deformed->index, 1);
}

void VN_pathDelete(__VN_Model *path)
{
    const __VN_Elem *elem = VN_edGetElemFromModel(path, nullptr);
    if (!elem)
        return;

    // Copies: each follower that leaves takes its relations away.
    std::vector<VN_ARelation> users;
    for (int group = 0; group < elem->backward.nbGroups; ++group)
        for (int i = 0; i < elem->backward.groups[group].nbRels; ++i)
            users.push_back(*elem->backward.groups[group].rels[i]);

    VN_ElemDict *dict = vn_currentDict();
    for (const VN_ARelation &use : users) {
        __VN_Elem *user = VN_elemdictGetElem(dict, use.chapter, use.elem);
        if (!user)
            continue;
        if (pathCurve(use.id) >= 0)
            leavePath(user, use.chapter, use.id);
        else if (use.id == VN_REL_NODE_CURVE_FITTING || use.id == VN_REL_BRANCH_CURVE_FITTING)
            leaveDeformation(user, use.chapter, use.id);
        else
            continue;
        vn_itemRelaxRelationPtrs(dict, use.chapter, user, use.id);
    }
}
