// An animation file can be taken from its hierarchy and given to another one whose elements have the same names. While
// the file belongs to no hierarchy, its record holds the curves under these names.

#include "editor/anim/animation_owner.h"
#include "core/anim/element_anim.h"

#include <stdlib.h>

#include <string>
#include <vector>

#include "core/anim/element_anim/element_relations.h"
#include "core/anim/fcurve.h"
#include "core/anim/path/path_item.h"
#include "core/database/attdict.h"
#include "core/database/elemdict/elemhierarchy.h"
#include "core/database/hieranim.h"
#include "core/database/listnode.h"
#include "core/database/relation_types.h"
#include "core/database/sceneelem.h"
#include "core/database/scenefile/load_steps.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/model/view.h"
#include "core/render/ray/space_tree.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/question.h"
#include "core/system/status.h"
#include "editor/matter/pick_command.h"
#include "editor/view/pick.h"

// Lets a failed check show its reason and leave in one statement. In the functions that return
// int, the false becomes 0.
static bool refuse(const char *reason)
{
    displayStatusWarning(reason);
    return false;
}

static int animationChapter()
{
    return chapters::animation;
}

// Returns the relation from the hierarchy that owns the file, or null.
static const VN_ARelation *ownerOf(const __VN_Elem *file)
{
    // The hierarchy points forward to the file, so the file finds its owner among its backward
    // relations. The first match is enough, because vn_animDialAssociate turns down a file that
    // already has an owner.
    for (VN_ARelation &relation : vn_relations(file->backward))
        if (vn_isAnimFileRelation(relation.id))
            return &relation;
    return nullptr;
}

static const VN_ARelation *fileRelation(VN_ElemDict *dict, __VN_Elem *elem, int relid)
{
    return VN_elemdictGetRelation(dict, elem, relid, animationChapter(), /*n=*/0);
}

// Only models have elements below them. For other chapters the result is the element alone with
// parent -1, so callers can loop over it in the same way.
static std::vector<VN_TreeElem> treeOf(VN_ElemDict *dict, int chapter, __VN_Elem *elem)
{
    return chapter == chapters::models ? vn_elemdictTree(dict, elem) : std::vector<VN_TreeElem>{{elem, -1}};
}

// Returns the name of an element that moves on a path, or "". Animation files store how far along a path an element is,
// but not the path.
static std::string nameOfPathFollower(VN_ElemDict *dict, const std::vector<VN_TreeElem> &tree)
{
    // Yields the first follower in tree order; others aren't reported. Elements without a list
    // node are skipped, as they have no name to show.
    for (const VN_TreeElem &node : tree)
        if (node.elem->listNode && vn_anyCurve(dict, node.elem, [](const fcurve *curve) {
                return vn_pathKindOfPathCurve(curve->type) != nullptr;
            }))
            return node.elem->listNode->name;
    return "";
}

// ---- Associate with a hierarchy

static bool anyNameFits(VN_ElemDict *dict, VN_HierAnim *anim, __VN_Elem *elem)
{
    // Entries without curves don't count. collect writes an entry for each element, animated or
    // not, so a match with an empty entry would bring no keys.
    for (int i = 0; i < anim->nbElems; ++i)
        if (anim->elems[i].nbItems > 0 &&
            VN_elemdictGetElemFromHierAnim(dict, anim, &anim->elems[i], elem, elem->hierRoot) >= 0)
            return true;
    return false;
}

// All checks come before the first change, so a refusal leaves the database as it was. Whether the
// file already has an owner isn't checked here; callers have to do that first.
int vn_animAssociate(int chapter, __VN_Elem *elem, __VN_Elem *file, int onlyFirst)
{
    VN_ElemDict *dict = vn_currentDict();
    VN_HierAnim *anim = vn_animationOf(file);
    const int relid = VN_relGetAnimFRelFromChapter(chapter);
    if (!dict || !elem || !anim || relid < 0)
        return 0;
    if (fileRelation(dict, elem, relid))
        return refuse("Item already has some animation.");
    // With onlyFirst the names play no part, so they needn't match.
    if (!onlyFirst && !anyNameFits(dict, anim, elem))
        return refuse("No match between items and animation names.");

    VN_elemdictAddRelation(dict, &VN_RD, elem->index, file->index, relid, /*rule=*/1, /*position=*/0);
    VN_elemdictSetAnimRelation(dict, &VN_RD, file, file->index, elem, /*selectedOnly=*/0, /*asStored=*/0,
                               onlyFirst, /*offset=*/0);
    // Has to follow the hand-over above, which still needs the names and curves in the record. The
    // record itself stays allocated, since the file goes on pointing to it; it is only emptied and
    // set up again for the chapter.
    VN_hieranimDispose(anim); // the curves belong to the elements now
    VN_hieranimInit(anim, chapter);

    const VN_DbListNode *names = elem->listNode;
    if (names)
        VN_edChapterAnimElemChangeName(elem, chapter, names->name, names->prefix, names->name);
    // Followers are recognized by their curves, so this search works only after the curves have
    // been attached to the elements.
    if (const std::string pathFollower = nameOfPathFollower(dict, treeOf(dict, chapter, elem));
        !pathFollower.empty())
        vn_printMessage(VN_SEVERITY_WARNING, "\"%s\" has its keys again, but no path: pick one.",
                        pathFollower.c_str());
    return 1;
}

// ---- Dissociate

// Collects the curves of a hierarchy under the names of its elements. Only types that are switched on in VN_ATD
// count. Null: there are none.
static VN_HierAnim *collect(VN_ElemDict *dict, int chapter, const std::vector<VN_TreeElem> &tree)
{
    VN_HierAnim *anim = VN_hieranimAllocate(chapter);
    if (!anim)
        return nullptr;

    int curves = 0;
    // Each element gets an entry in tree order, even without curves. node.parent is passed on
    // unchanged, so leaving out an element would shift the entries that later parents refer to.
    for (const VN_TreeElem &node : tree) {
        const char *name = node.elem->listNode ? node.elem->listNode->fullName : "";
        const int entry = VN_hieranimAddElem(anim, name, node.parent);
        // The callback returns false to see all curves of the element; true would end the walk at
        // the first one.
        vn_anyCurve(dict, node.elem, [&](fcurve *fcv) {
            // The caller must have set the switches in VN_ATD for this chapter, as
            // vn_animDissociate does just before.
            if (VN_attdictGetFcurveFlag(&VN_ATD, fcv->type)) {
                VN_hieranimAddItem(anim, entry, VN_HIERITEM_CURVE, /*relid=*/-1, /*occid=*/-1, /*active=*/1,
                                   fcv);
                ++curves;
            }
            return false;
        });
    }
    // A record with names but no curves is given up, and null tells the caller to keep the one
    // that the file has.
    if (curves > 0)
        return anim;
    VN_hieranimDispose(anim);
    free(anim);
    return nullptr;
}

// Takes ownership of anim and frees the record that the file had before.
static void replaceRecord(__VN_Elem *file, VN_HierAnim *anim)
{
    VN_HierAnim *former = vn_animationOf(file);
    VN_GrafList *list = vn_currentGrafList();
    // The node is found by the record it shows, so the search needs the former pointer and comes
    // before the swap.
    __VN_GrafNode *node = list && former ? VN_findGlData(list, former, VN_GRAF_ANIMATION) : nullptr;
    file->data = anim;
    // Without this the node would still point to the former record, which is freed below.
    if (node)
        VN_grafnodeSetData(list, node, anim);
    if (former)
        VN_hieranimDispose(former);
    free(former);
}

// Works in a fixed order: check, read names and curves from the elements, store them in the file,
// then detach the curves and remove the relation. Nothing is changed until all checks have passed.
int vn_animDissociate(int chapter, __VN_Elem *elem, __VN_Elem *file)
{
    VN_ElemDict *dict = vn_currentDict();
    if (!dict || !elem || !file)
        return 0;

    const VN_ARelation *owner = ownerOf(file);
    const int relid = VN_relGetAnimFRelFromChapter(chapter);
    const VN_ARelation *ownFile = relid >= 0 ? fileRelation(dict, elem, relid) : nullptr;
    if (!owner)
        return refuse("Animation file not associated to anything");
    // These are told apart by the relation of the file's owner, not by the chapter of elem, so
    // they are refused whatever is selected.
    if (owner->id == VN_REL_CLU_ANIMATION || owner->id == VN_REL_LAT_ANIMATION ||
        owner->id == VN_REL_SHP_ANIMATION)
        return refuse("Lattice, shape and cluster keys can't be separated.");
    if (!ownFile)
        return refuse("Model currently has no animation..");
    // The relation stores the index of the file. If it differs, elem has animation, but from
    // another file.
    if (ownFile->elem != file->index)
        return refuse("Animation file not used by selected element");

    const std::vector<VN_TreeElem> tree = treeOf(dict, chapter, elem);
    // Must be read now: once the curves are detached, nothing shows any more that an element was
    // on a path.
    const std::string pathFollower = nameOfPathFollower(dict, tree);
    VN_setFcvTableEntriesFromChap(chapter);
    // If there is nothing to collect, the file keeps its record and the separation still goes on.
    if (VN_HierAnim *anim = collect(dict, chapter, tree))
        replaceRecord(file, anim);

    // Comes after collect, which could find no curves on the elements once they are detached.
    for (const VN_TreeElem &node : tree)
        VN_elemdictResetElemAnim(dict, node.elem, chapter, node.elem->index, VN_DETACH_CURVES);
    VN_elemdictRemoveRelationPair(dict, &VN_RD, elem->index, file->index, relid, /*rule=*/1);
    if (!pathFollower.empty())
        vn_printMessage(VN_SEVERITY_WARNING, "\"%s\" leaves its path: associating won't undo it.",
                        pathFollower.c_str());
    return 1;
}

// ---- Commands, with a file that the user picks

static bool isRootItem(const __VN_GrafNode *node)
{
    // Any state other than VN_SELECTED_NOT counts as selected. Leaving out animation items also
    // keeps the picked file itself from being treated as a hierarchy.
    return node->selected != VN_SELECTED_NOT && node->type != VN_GRAF_SUBMODEL &&
           node->type != VN_GRAF_SELECTION && node->type != VN_GRAF_SCENE && node->type != VN_GRAF_ANIMATION;
}

// Associates the file with the node's hierarchy or, with associate false, takes it away from there.
static bool associateNode(__VN_GrafNode *node, __VN_Elem *file, bool associate, bool onlyFirst)
{
    int chapter, index;
    __VN_Elem *elem = VN_elemdictFindElemFromGrafNode(node, &chapter, &index);
    // A node without an element takes this way in both modes, as vn_animDissociate returns 0 for a
    // null elem and changes nothing.
    if (!elem || !associate)
        return vn_animDissociate(chapter, elem, file);

    const VN_HierAnim *anim = vn_animationOf(file);
    // Tested before the general comparison of chapters, so that the user gets the more exact
    // reason. A file without a record passes both tests and ends in vn_animAssociate, which
    // returns 0 for it.
    for (const VN_ChapKind kind : {VN_CHAP_CLUSTERS, VN_CHAP_SHAPES, VN_CHAP_LATTICES})
        if (anim && anim->chapid == VN_cid.id[kind])
            return refuse("Lattice, shape and cluster keys can't be associated.");
    if (anim && anim->chapid != chapter)
        return refuse("Anim file not compatible with selected element.");
    return vn_animAssociate(chapter, elem, file, onlyFirst);
}

void vn_animDialAssociate(VN_Event *event, int associate)
{
    VN_GrafList *list = vn_currentGrafList();
    if (!list || !event)
        return;
    // A file can have only one owner, so associating needs a single hierarchy. Dissociating may
    // run over several, because vn_animDissociate refuses those that don't use the file.
    if (associate && VN_graflistCountSelHierarchies(list) > 1) {
        VN_displayStatusMessage("You must have only one hierarchy selected");
        return;
    }

    __VN_GrafNode *picked = VN_gLSelect(static_cast<__VN_Grafport *>(event->data));
    if (!picked)
        return;
    if (picked->type != VN_GRAF_ANIMATION) {
        VN_displayStatusMessage("You must pick an animation item..");
        return;
    }
    __VN_Elem *file = VN_edGetElemFromAnimFile(picked->data, /*index=*/nullptr);
    if (!file) {
        refuse("The animation file element seems invalid");
        return;
    }
    if (associate && ownerOf(file)) {
        refuse("Sorry, Anim file elements cannot be shared for now");
        return;
    }

    std::vector<__VN_GrafNode *> nodes;
    for (__VN_GrafNode *node : vn_nodes(list))
        if (isRootItem(node))
            nodes.push_back(node);
    const VN_HierAnim *anim = vn_animationOf(file);
    // A record of one element may go to a single selected item whatever its name: keys saved from
    // "ball" then fit "box". With two or more entries the names decide. This is worked out before
    // the loop, since associating empties the record.
    const bool single = anim && anim->nbElems == 1 && VN_graflistCountSelected(list, /*first=*/nullptr) == 1;
    // The condition does the real work: associateNode runs once for each node, and the nodes where
    // it fails drop out. What remains is flashed together with the picked file.
    std::erase_if(nodes, [=](__VN_GrafNode *node) { return !associateNode(node, file, associate, single); });
    if (!nodes.empty()) {
        nodes.push_back(picked);
        vn_flashNodes(nodes);
    }
}

int vn_animOpCheck()
{
    // Uses the same test as the command, so 1 means that there is at least one node to try.
    // Whether that node has animation isn't looked at.
    const VN_GrafList *list = vn_currentGrafList();
    for (const __VN_GrafNode *node : vn_nodes(list))
        if (isRootItem(node))
            return 1;
    VN_displayStatusMessage("You must select a root item first..");
    return 0;
}

__VN_Model *vn_modelActive()
{
    const auto isModel = [](const __VN_GrafNode *node) { return vn_graftypeIsModel(node->type); };
    const VN_GrafList *list = vn_currentGrafList();
    __VN_GrafNode *active = nullptr;
    int count = 0;
    // With multiple selection all nodes are searched, so that a second model is noticed. Otherwise
    // the last selected node is taken, which may be null or no model; the check further down
    // covers both ways.
    if (list && list->multiSelect) {
        for (__VN_GrafNode *node : vn_nodes(list))
            if (isModel(node) && VN_grafNodeIsSelected(node)) {
                active = node;
                ++count;
            }
    } else if (list) {
        active = list->lastSelected;
    }

    if (count > 1) {
        VN_dialogRequest("This button does not work", "when many models are selected.",
                         "Select one model to use this button.", "Ok");
        return nullptr;
    }
    if (!active || !isModel(active)) {
        VN_displayStatusError("A model must be selected.");
        return nullptr;
    }
    return vn_modelOf(active);
}
