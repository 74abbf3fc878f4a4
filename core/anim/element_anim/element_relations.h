#pragma once

#include "core/anim/fcurve.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"

// These read an element's relations directly. They don't change the positions of searches (VN_edFindNextFcv), so they
// may be called during one.

// Curves of render settings and custom effects don't count as animation of the element, and neither do animation files,
// whose relations begin with VN_REL_MOD_ANIMATION.
inline bool vn_animatesElement(int relid, int group)
{
    return relid < VN_REL_MOD_ANIMATION && group != VN_RELGR_RENDER && group != VN_RELGR_CUSTOM;
}

// Calls visit(other element, relation, group) for all elements of a chapter that are related to this one. True ends the
// loop.
template <class Visit>
bool vn_anyRelated(VN_ElemDict *dict, const __VN_Elem *elem, int chapter, Visit visit)
{
    for (int group = 0; group < elem->forward.nbGroups; ++group) {
        const VN_RelList &list = elem->forward.groups[group];
        for (const VN_ARelation &rel : vn_relations(list)) {
            __VN_Elem *other = rel.chapter == chapter ? VN_elemdictGetElem(dict, chapter, rel.elem) : nullptr;
            if (other && visit(other, rel, group))
                return true;
        }
    }
    return false;
}

// Calls visit for the curves of an element in the order of its relations. True ends the loop.
template <class Visit>
bool vn_anyCurve(VN_ElemDict *dict, const __VN_Elem *elem, Visit visit)
{
    return vn_anyRelated(dict, elem, chapters::animation,
                         [&](__VN_Elem *other, const VN_ARelation &rel, int) {
                             fcurve *fcv = vn_curveOf(other);
                             return fcv && !vn_isAnimFileRelation(rel.id) && visit(fcv);
                         });
}

// The first curve of a relation, or null
inline fcurve *vn_firstCurve(VN_ElemDict *dict, const __VN_Elem *elem, int group, int relid)
{
    fcurve *result = nullptr;
    if (dict && elem)
        vn_anyRelated(dict, elem, chapters::animation,
                      [&](__VN_Elem *other, const VN_ARelation &rel, int relGroup) {
                          if (relGroup == group && rel.id == relid)
                              result = vn_curveOf(other);
                          return result != nullptr;
                      });
    return result;
}

// A part of a model with an element of its own: the shapes, a cluster or a lattice
struct VN_ModelPart {
    __VN_Elem *elem;
    int chapter;
    int relid; // one of the types below
};

// Visits the parts in this order: all clusters, but only the first lattice of each kind.
template <class Visit>
void vn_forEachModelPart(VN_ElemDict *dict, const __VN_Elem *model, Visit visit)
{
    static const struct {
        int relid;
        VN_ChapKind chapter;
        bool several;
    } kinds[] = {{VN_REL_SHAPE_ANIMATION, VN_CHAP_SHAPES, false},
                 {VN_REL_MODEL_CLUSTER, VN_CHAP_CLUSTERS, true},
                 {VN_REL_NODE_LATTICE, VN_CHAP_LATTICES, false},
                 {VN_REL_BRANCH_LATTICE, VN_CHAP_LATTICES, false}};

    for (const auto &kind : kinds) {
        const int chapter = VN_cid.id[kind.chapter];
        vn_anyRelated(dict, model, chapter, [&](__VN_Elem *part, const VN_ARelation &rel, int group) {
            if (group != VN_RELGR_GEOM || rel.id != kind.relid)
                return false;
            visit(VN_ModelPart{part, chapter, kind.relid});
            return !kind.several;
        });
    }
}

// Saves a part for undo before its keys are removed or changed
void vn_modelPartSaveHistory(VN_ElemDict *dict, const __VN_Elem *part, int chapter);

// The animation file of an element's hierarchy, which is made if it is missing. Null: the chapter has none, or
// `onlyIfAnimated` is set and nothing is animated. `index` may be null.
__VN_Elem *vn_edFindOrAddAnimFile(__VN_Elem *elem, int chapter, int onlyIfAnimated, int *index = nullptr);

// Frees the curves of all parameters that elements of this chapter can have
void vn_edFcvRemoveAll(void *data, int chapter);
