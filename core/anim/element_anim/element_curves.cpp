// Curves of elements. A curve doesn't belong to the record that it animates: it is an element of ANIMATION, to which
// the animated element has a relation with the parameter's id.

#include "core/anim/element_anim.h"

#include <algorithm>
#include <vector>

#include "core/anim/dopesheet.h"
#include "core/anim/element_anim/element_relations.h"
#include "core/database/attdict.h"
#include "core/database/elemdict/elemhierarchy.h"
#include "core/database/listnode.h"
#include "core/database/relation_types.h"
#include "core/database/sceneelem.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/system/text.h"

// --- searches

fcurve *VN_edFindFcv(__VN_Elem *elem, int group, int relid)
{
    // Starts a search that VN_edFindNextFcv continues with the same arguments. No position is
    // passed between the two, so it is kept by the search functions, and one search should be
    // finished before another starts.
    return vn_curveOf(VN_elemdictFindRelatedElem(vn_currentDict(), elem, VN_FORWARD, group, relid,
                                                 chapters::animation, /*outChapter=*/nullptr,
                                                 /*outIndex=*/nullptr));
}

fcurve *VN_edFindNextFcv(__VN_Elem *elem, int group, int relid)
{
    return vn_curveOf(VN_elemdictFindNextRelatedElem(vn_currentDict(), elem, VN_FORWARD, group, relid,
                                                     chapters::animation, /*outChapter=*/nullptr,
                                                     /*outIndex=*/nullptr));
}

// Finds the first curve whose relation id lies between `first` and `last`. The relation to an
// animation file can fall into that range too. Its element isn't a curve, so the search then goes
// on with the next match.
fcurve *VN_edFindRangeFcv(__VN_Elem *elem, int group, int first, int last)
{
    int relid = 0;
    __VN_Elem *curveElem = VN_elemdictFindRangeRelatedElem(vn_currentDict(), elem, VN_FORWARD, group, first,
                                                           last, chapters::animation, &relid,
                                                           /*outIndex=*/nullptr);
    return curveElem && vn_isAnimFileRelation(relid) ? VN_edFindRangeNextFcv(elem, group, first, last)
                                                     : vn_curveOf(curveElem);
}

fcurve *VN_edFindRangeNextFcv(__VN_Elem *elem, int group, int first, int last)
{
    int relid = 0;
    __VN_Elem *curveElem;
    // Passes over animation files as well, so that the loop ends at a curve or, with null, after
    // the last match.
    do
        curveElem = VN_elemdictFindRangeNextRelatedElem(vn_currentDict(), elem, VN_FORWARD, group, first,
                                                        last, chapters::animation, &relid,
                                                        /*outIndex=*/nullptr);
    while (curveElem && vn_isAnimFileRelation(relid));
    return vn_curveOf(curveElem);
}

// `curves` needs room for `limit` entries. With three curves and a limit of 2, the first two are
// stored, the third isn't searched for, and the result is 2.
int VN_edFindFcvs(__VN_Elem *elem, int group, int relid, int limit, fcurve **curves)
{
    fcurve *fcv = VN_edFindFcv(elem, group, relid);
    if (!fcv)
        return 0;

    int count = 0;
    while (fcv && count < limit) {
        curves[count++] = fcv;
        if (count < limit)
            fcv = VN_edFindNextFcv(elem, group, relid);
    }
    return std::min(count, limit);
}

fcurve *VN_edGetFcvFromRelation(const VN_ARelation *rel)
{
    // A negative index means that the relation has no curve of its own to switch it.
    return rel->fcvElem < 0
               ? nullptr
               : vn_curveOf(VN_elemdictGetElem(vn_currentDict(), chapters::animation, rel->fcvElem));
}

// --- what is animated

static bool hasCurve(VN_ElemDict *dict, const __VN_Elem *elem)
{
    // A relation into ANIMATION isn't enough: its id and group decide whether it counts as
    // animating the element.
    return vn_anyRelated(
        dict, elem, chapters::animation,
        [](__VN_Elem *, const VN_ARelation &rel, int group) { return vn_animatesElement(rel.id, group); });
}

// A camera or spot light has its curves at the element of its interest, together with those of the interest itself.
static bool hasCurveOfItsOwn(VN_ElemDict *dict, __VN_Elem *elem)
{
    // An element without a node is treated as neither a camera or spot light nor an interest.
    const VN_GrafType type = elem->grafNode ? elem->grafNode->type : VN_GRAF_ANY;
    // Taken from the element that was passed in, before the code below replaces it by the one that
    // has the curves.
    const bool isInterest = type == VN_GRAF_CAMERA_INTEREST || type == VN_GRAF_SPOT_INTEREST;
    if (type == VN_GRAF_CAMERA || type == VN_GRAF_SPOT) {
        int chapter, index;
        elem = VN_elemdictFindElemFromGrafNode(elem->grafNode, &chapter, &index);
        if (!elem)
            return false;
    }

    return vn_anyRelated(dict, elem, chapters::animation,
                         [=](__VN_Elem *, const VN_ARelation &rel, int group) {
                             const bool movesInterest =
                                 rel.id == VN_REL_INTEREST_PATH || rel.id == VN_ATTR_CAMERA_INTEREST ||
                                 rel.id == VN_REL_LIGHT_INTEREST_PATH || rel.id == VN_ATTR_LIGHT_INTEREST;
                             // Divides the shared curves between the two. If the only curve is one
                             // for VN_ATTR_CAMERA_INTEREST, the interest is animated (true ==
                             // true), but the camera isn't (true == false).
                             return vn_animatesElement(rel.id, group) && movesInterest == isInterest;
                         });
}

int VN_edIsElementAnimated(VN_ElemDict *dict, int chapter, __VN_Elem *elem, int related, int interest)
{
    if (!dict || !elem)
        return 0;
    // Without `interest`, a camera or light goes through the plain check below, which doesn't tell
    // its own curves from those of the interest.
    if (interest && (chapter == chapters::cameras || chapter == chapters::lights))
        return hasCurveOfItsOwn(dict, elem);
    if (hasCurve(dict, elem))
        return 1;
    if (!related || chapter != chapters::models)
        return 0;

    // Also checks the models below and, with their trees, later brothers
    for (__VN_Model *top = vn_modelOf(elem); top; top = top->brother)
        for (__VN_Model *model = top; model; model = VN_modelNextSon(top, model)) {
            const __VN_Elem *other = vn_elementOf(model);
            // The walk starts at the model of `elem` itself, which has been checked above.
            if (other && other != elem && hasCurve(dict, other))
                return 1;
        }
    return 0;
}

int vn_edIsAnimRootElemSelected(VN_ElemDict *dict)
{
    for (__VN_Elem *file : vn_liveElements(dict->chapters[chapters::animation])) {
        // Curves are at level 1, which VN_edFcvInsert sets, so this leaves the files.
        if (file->hierLevel != 0)
            continue;

        // Goes back from the file to the element that it was made for, by the range of relation
        // ids that lead to animation files.
        const __VN_Elem *owner = VN_elemdictFindRangeRelatedElem(
            dict, file, VN_BACKWARD, VN_RELGR_PARAM, VN_REL_MOD_ANIMATION, VN_REL_SHP_ANIMATION,
            /*chapter=*/-1, /*outId=*/nullptr, /*outIndex=*/nullptr);
        // The owner itself has to be a selected root. A selected model further down in its
        // hierarchy doesn't count.
        if (owner && owner->data && owner->deleteState == VN_ELEM_LIVE && owner->hierLevel == 0 &&
            owner->selected)
            return 1;
    }
    return 0;
}

// --- adding

// The curve's element has the name of the parameter, and the name of the animated element as prefix.
static VN_DbListNode *newListNode(const __VN_Elem *elem, const fcurve *fcv)
{
    VN_DbListNode *node = VN_dbListNodeAllocate();
    if (!node)
        return nullptr;

    // The copied info comes first, since the prefix and the name are replaced afterwards. The full
    // name is formatted last, from the final values.
    VN_dbListNodeCopyInfo(elem->listNode, node);
    // VN_edChapterAnimElemChangeName() recognizes the curves of a renamed element by this prefix,
    // so it has to be the element's name.
    VN_strSet(&node->prefix, elem->listNode ? elem->listNode->name : nullptr);
    VN_strSet(&node->name, VN_fcvGetName(fcv));
    node->fullName = VN_dbFormatFullName(node);
    return node;
}

// Makes an element for the curve, puts it under the animation file of the hierarchy and relates
// the animated element to it. Returns the index of the new element, or -1. After -1 the curve
// still belongs to the caller, and addCurve() for example disposes of it.
int VN_edFcvInsert(fcurve *fcv, __VN_Elem *elem, int chapter, int index, int position)
{
    VN_ElemDict *dict = vn_currentDict();
    if (!fcv || !elem || !dict)
        return -1;

    int file = -1;
    // The new curve has no relation yet, so the element may not count as animated, and the file
    // has to be added regardless. `file` stays -1 if there is none.
    vn_edFindOrAddAnimFile(elem, chapter, /*onlyIfAnimated=*/0, &file);

    const int added = VN_elemdictAddElem(dict, chapters::animation, newListNode(elem, fcv), fcv);
    __VN_Elem *curve = VN_elemdictGetElem(dict, chapters::animation, added);
    if (!curve)
        return -1;
    // The root makes the curve a member of the file: merging, separating and deleting files find
    // their curves by it. The level keeps the curve from being taken for a file.
    curve->hierLevel = 1;
    curve->hierRoot = file;

    int relid, group, rule, component;
    // The type of the curve determines the relation and its rule. The component is used as
    // position unless the caller gives one: position 2 is used as it is, 0 is replaced by the
    // component.
    VN_attdictGetInfoFromFcurve(&VN_ATD, fcv->type, &relid, &group, &rule, &component);
    VN_elemdictAddUnCompleteRelation(dict, &VN_RD, chapter, chapters::animation, index, added, relid, rule,
                                     position > 0 ? position : component);

    // Reported once root, level and relation are all set.
    vn_elemlistHierChanged(&dict->chapters[chapters::animation]);
    vn_dopeRequest(VN_DOPE_NEW_RELATIONS | VN_DOPE_NEW_KEYS);
    return added;
}

int VN_edFcvAdd(fcurve *fcv, __VN_Elem *elem, int chapter, int index)
{
    return VN_edFcvInsert(fcv, elem, chapter, index, /*position=*/0);
}

void edElementFcvAdd(void *data, VN_GrafType type, fcurve *fcv)
{
    VN_ElemDict *dict = vn_currentDict();
    const int chapter = VN_dbGrafType2Chapter(type);
    // -1 also if there is no dictionary, so that nothing is added in either case.
    const int index = dict ? VN_elemdictFindElemByData(dict, chapter, data) : -1;
    if (index >= 0)
        VN_edFcvAdd(fcv, VN_elemdictGetElem(dict, chapter, index), chapter, index);
}

// --- removing

// A curve that another element uses too only loses its relation with this one, and belongs to the other element's file
// from now on.
static void moveToUser(VN_ElemDict *dict, __VN_Elem *curve)
{
    // Stays -1 if no other user is found or no file can be added, since the index is written only
    // on success.
    curve->hierRoot = -1;
    for (int group = 0; group < curve->backward.nbGroups; ++group) {
        const VN_RelList &list = curve->backward.groups[group];
        if (list.nbRels == 0)
            continue;

        // A copy, so that it doesn't depend on the relation lists while a file is being added.
        const VN_ARelation user = *list.rels[0];
        if (__VN_Elem *elem = vn_elementAt(dict, user))
            vn_edFindOrAddAnimFile(elem, user.chapter, /*onlyIfAnimated=*/0, &curve->hierRoot);
        // The first relation found decides, even if the curve has more users in other hierarchies.
        return;
    }
}

// Removes the curves for which choose(curve, relation id, group) is true. Returns those that no other element uses
template <class Choose>
static std::vector<fcurve *> detachCurves(__VN_Elem *elem, int chapter, Choose choose)
{
    VN_ElemDict *dict = vn_currentDict();
    if (!dict || !elem)
        return {};
    const int index = elem->index;

    // Collected first, since deleting a curve changes the relations that the walk goes through. A
    // curve can be related to the element more than once, but must be deleted only once.
    std::vector<__VN_Elem *> chosen;
    vn_anyRelated(dict, elem, chapters::animation, [&](__VN_Elem *curve, const VN_ARelation &rel, int group) {
        // Files are ruled out before choose() is called, because their data isn't a curve.
        // choose() sees the curves in the order of the relations, which VN_edFcvFilterDispose
        // needs for counting.
        if (!vn_isAnimFileRelation(rel.id) && choose(vn_curveOf(curve), rel.id, group) &&
            std::find(chosen.begin(), chosen.end(), curve) == chosen.end())
            chosen.push_back(curve);
        return false;
    });

    std::vector<fcurve *> unused;
    for (__VN_Elem *curve : chosen) {
        // Read before the deletion, after which the element may no longer lead to its curve.
        fcurve *fcv = vn_curveOf(curve);
        VN_elemdictSetDeleteElem(dict, chapters::animation, curve, curve->index, index, /*keepIfShared=*/1,
                                 /*freeSlot=*/1, chapter);
        // Still live means that another element uses the curve, so it must not get into the list
        // that callers remove.
        if (curve->deleteState == VN_ELEM_LIVE)
            moveToUser(dict, curve);
        else
            unused.push_back(fcv);
    }
    // Only after the loop, since the file is kept as long as the hierarchy has a curve.
    VN_edCheckAnimFileDispose(elem, chapter);
    vn_elemlistHierChanged(&dict->chapters[chapters::animation]);
    return unused;
}

// Cameras and spot lights have two elements, the second one for the interest. The element of the scene has no data.
static std::vector<__VN_Elem *> elementsOf(void *data, int chapter)
{
    VN_ElemDict *dict = vn_currentDict();
    std::vector<__VN_Elem *> elems;
    if (chapter == chapters::scenes && !data) {
        if (__VN_Elem *elem = VN_edGetElemFromScene(nullptr))
            elems.push_back(elem);
        return elems;
    }
    if (chapter != chapters::cameras && chapter != chapters::lights) {
        if (__VN_Elem *elem = VN_elemdictGetElemFromData(dict, chapter, data, nullptr))
            elems.push_back(elem);
        return elems;
    }
    // A lookup by data would give one element, but both the object's and the interest's have the
    // same data, so the whole chapter is searched.
    const VN_ElemList *list = vn_elemdictChapter(dict, chapter);
    for (__VN_Elem *elem : vn_liveElements(list))
        if (elem->data == data)
            elems.push_back(elem);
    return elems;
}

template <class Choose>
static std::vector<fcurve *> detachCurves(void *data, int chapter, Choose choose)
{
    std::vector<fcurve *> unused;
    // A curve that both elements of a camera use is still shared at the first one and is returned
    // only at the second, so it is in the list once.
    for (__VN_Elem *elem : elementsOf(data, chapter)) {
        const std::vector<fcurve *> more = detachCurves(elem, chapter, choose);
        unused.insert(unused.end(), more.begin(), more.end());
    }
    return unused;
}

static auto ofRelations(int group, int first, int last)
{
    // Both ends of the range are included. The values are captured by copy, since the test is used
    // after this function has returned.
    return [=](const fcurve *, int relid, int relGroup) {
        return relGroup == group && relid >= first && relid <= last;
    };
}

// Only detaches the curves. The returned list is dropped, so they don't go to VN_fcurveRemove as
// in vn_edFcvRemove.
void VN_edFcvDispose(void *data, int chapter, int group, int first, int last)
{
    detachCurves(data, chapter, ofRelations(group, first, last));
}

void vn_edFcvRemove(void *data, int chapter, int group, int first, int last)
{
    for (fcurve *fcv : detachCurves(data, chapter, ofRelations(group, first, last)))
        VN_fcurveRemove(&fcv);
}

void vn_edFcvRemoveAll(void *data, int chapter)
{
    // Goes from the relation to its first curve type and from there to the chapter, so relations
    // that belong to the parameters of another chapter are left alone.
    const auto isParameter = [=](const fcurve *, int relid, int) {
        return VN_fcvGetChapidFromType(VN_relGetFcvType(relid)) == chapter;
    };
    for (fcurve *fcv : detachCurves(data, chapter, isParameter))
        VN_fcurveRemove(&fcv);
}

void vn_edFcvRemoveCurve(void *data, int chapter, fcurve *fcv)
{
    // Compares the pointer only, whatever the relation is. If another element uses the curve too,
    // the list is empty and the curve stays.
    for (fcurve *unused :
         detachCurves(data, chapter, [=](const fcurve *each, int, int) { return each == fcv; }))
        VN_fcurveRemove(&unused);
}

void vn_edRemoveSwitchCurve(VN_ARelation *relation, void *owner, int chapter)
{
    fcurve *fcv = VN_edGetFcvFromRelation(relation);
    // Reset after the curve has been looked up and before it is deleted, so that the relation
    // never refers to a slot that is free or used again.
    relation->fcvElem = -1;
    if (fcv)
        vn_edFcvRemoveCurve(owner, chapter, fcv);
}

void vn_edRemoveSwitchCurves(__VN_Elem *elem, int chapter)
{
    struct SwitchedRelation {
        VN_ARelation *relation;
        void *owner;
        int chapter;
    };
    // All relations are collected before the first curve is removed, since removing one changes
    // the relation lists.
    std::vector<SwitchedRelation> switches;
    for (VN_ARelation &relation : vn_relations(elem->forward))
        switches.push_back({&relation, elem->data, chapter});
    // A relation from another element to this one can have a switch curve too, which belongs to
    // that other element. The backward entry only tells where it comes from, so the forward
    // relation with the same id, chapter and target is looked up there.
    for (const VN_ARelation &back : vn_relations(elem->backward)) {
        const __VN_Elem *other =
            back.id == VN_REL_PARENT_LINK ? nullptr : vn_elementAt(vn_currentDict(), back);
        // The group must exist at the other element before it is used as an index.
        if (!other || back.group >= other->forward.nbGroups)
            continue;
        const VN_RelList &list = other->forward.groups[back.group];
        for (VN_ARelation &relation : vn_relations(list))
            if (relation.id == back.id && relation.chapter == chapter && relation.elem == elem->index)
                switches.push_back({&relation, other->data, back.chapter});
    }

    // Leaves only relations with a switch curve before anything is deleted, so the loop below
    // doesn't touch the others, among them relations that the deletion may take away.
    std::erase_if(switches, [](const SwitchedRelation &each) { return each.relation->fcvElem < 0; });
    // If a relation was collected from both sides, the second call finds -1 in it and does
    // nothing.
    for (const SwitchedRelation &each : switches)
        vn_edRemoveSwitchCurve(each.relation, each.owner, each.chapter);
}

// With `match` above 0, detaches the curve that is the match-th in an unbroken run of the type,
// otherwise all curves of the type. For the types 5, 5, 6, 5 and fcvType 5, a match of 2 takes the
// second curve, 3 takes none because the 6 ends the run, and 0 takes the first, second and fourth.
void VN_edFcvFilterDispose(void *data, int chapter, int group, int relid, int fcvType, int match)
{
    // Both variables are captured by reference, since the test is copied for each element. For a
    // camera, the count goes on from one element to the other, and only one match is taken in
    // total.
    int consecutive = 0; // curves of the type
    bool isFound = false;
    detachCurves(data, chapter, [&](const fcurve *fcv, int curveRelid, int relGroup) {
        if (relGroup != group || curveRelid != relid || !fcv || isFound)
            return false;
        // Curves of other relations have already returned above, so they don't interrupt a run.
        consecutive = VN_fcvCheckTypeRange(fcv, fcvType, fcvType) ? consecutive + 1 : 0;
        isFound = match > 0 && consecutive == match;
        return isFound || (match <= 0 && consecutive > 0);
    });
}
