// Puts items on a path and takes them off.

#include <algorithm>
#include <vector>

#include "core/anim/element_anim.h"
#include "core/anim/fcurve.h"
#include "core/anim/path.h"
#include "core/anim/path/path_item.h"
#include "core/database/attdict.h"
#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"

// --- off again

void vn_itemResetPath(__VN_GrafNode *node)
{
    const VN_PathItem item = node ? vn_pathItem(node->data, node->type) : VN_PathItem{};
    if (!item)
        return;

    // The table chooses which curve types the reset acts on. Clearing it first and then setting
    // only the path curve's type spares the translation curves, which vn_motionPathToExplicit has
    // made just before this call.
    VN_fcvTableSet(VN_NO_TYPES);
    VN_attdictSetFcurveFlag(&VN_ATD, item.kind->curveType, /*flag=*/1);
    VN_elemdictResetElemAnim(vn_currentDict(), item.elem, item.chapter, item.index, VN_FREE_CURVES);
}

// Switches on the curve types of a relation to a curve that something follows or is deformed by
static void switchOnCurvesOf(int relid)
{
    VN_fcvTableSet(VN_NO_TYPES);
    // The types of one relation are consecutive: first 40 and count 3 switch on 40, 41 and 42. A
    // negative first switches on none.
    const int first = VN_relGetFcvType(relid), count = VN_attdictGetNbFcurvesForAttId(&VN_ATD, relid);
    for (int type = first; first >= 0 && type < first + count; ++type)
        VN_attdictSetFcurveFlag(&VN_ATD, type, /*flag=*/1);
}

void VN_pathDelete(__VN_Model *path)
{
    VN_ElemDict *dict = vn_currentDict();
    const __VN_Elem *elem = vn_elementOf(path);
    if (!elem)
        return;

    struct Follower {
        int chapter, index, relid;
        bool operator==(const Follower &) const = default;
    };
    // Collected before anything is changed, since removing relations below alters the list that
    // this loop walks. An item is related to its path by more than one rule, so the same follower
    // can turn up repeatedly and is kept once.
    std::vector<Follower> followers;
    for (const VN_ARelation &rel : vn_relations(elem->backward)) {
        const Follower follower = {rel.chapter, rel.elem, rel.id};
        const bool follows = vn_pathKindOfRelation(rel.id) || rel.id == VN_REL_NODE_CURVE_FITTING ||
                             rel.id == VN_REL_BRANCH_CURVE_FITTING;
        if (follows && std::find(followers.begin(), followers.end(), follower) == followers.end())
            followers.push_back(follower);
    }

    for (const auto &[chapter, index, relid] : followers) {
        __VN_Elem *follower = VN_elemdictGetElem(dict, chapter, index);
        if (!follower)
            continue;
        // Set again for each follower, because the curve types depend on its relation.
        switchOnCurvesOf(relid);
        VN_elemdictResetElemAnim(dict, follower, chapter, index, VN_FREE_CURVES);
        vn_itemRelaxRelationPtrs(dict, chapter, follower, relid);
        // A relation without a curve is still there
        VN_elemdictRemoveRelationId(dict, &VN_RD, index, relid);
    }
}
