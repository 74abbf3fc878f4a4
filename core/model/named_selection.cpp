// Named selections. Their content is stored as relations of their element, so it is saved with the scene, and deleted
// objects drop out of it.

#include "core/model/named_selection.h"

#include <stdlib.h>

#include <algorithm>
#include <vector>

#include "core/anim/dopesheet.h"
#include "core/anim/edited_curves.h"
#include "core/anim/fcurve.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/deform/cluster.h"
#include "core/model/current_scene.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/schematic.h"
#include "core/system/alloc.h"
#include "core/system/errors.h"
#include "core/system/status.h"

int32_t vn_nselCounter = 0, vn_userTagCounter = 0;

// On failure it frees `name` too, so the caller must not touch the string after the call, whatever
// comes back.
VN_NamedSelection *VN_nselectionAllocate(char *name, VN_NselType type)
{
    auto *selection = static_cast<VN_NamedSelection *>(VN_calloc(1, sizeof(VN_NamedSelection)));
    if (!selection) {
        free(name);
        return nullptr;
    }
    // Raised before it is read, so the first record gets 1 and a serial of 0 is not given out at
    // the start.
    static int32_t serials = 0;
    selection->type = type;
    selection->name = name;
    selection->serial = ++serials;
    return selection;
}

// Returns null if the record or its node can't be made, and then leaves neither record nor name
// behind. The new selection has no content until vn_nselectionSetContent gives it some.
__VN_GrafNode *vn_nselectionCreate(char *name, VN_NselType type)
{
    VN_NamedSelection *selection = VN_nselectionAllocate(name, type);
    VN_GrafList *list = vn_currentGrafList();
    __VN_GrafNode *node =
        selection ? VN_graflistAddData(list, selection, VN_GRAF_SELECTION, VN_ADD_UNSELECTED) : nullptr;
    if (!node) {
        // Without a record, VN_nselectionAllocate has already freed the name; freeing it here
        // again would release it twice.
        if (selection)
            free(selection->name);
        free(selection);
        return nullptr;
    }

    // Raised only once the node exists, so a failed attempt uses up no number.
    ++(type == VN_NSEL_SELECTION ? vn_nselCounter : vn_userTagCounter);
    VN_elemdictAddElem(vn_currentDict(), chapters::selections, vn_dbListNodeNamed(nullptr, selection->name),
                       selection, node);
    VN_schematicAdjustNewNode(list, node);
    return node;
}

static void removeContent(const __VN_Elem *elem)
{
    VN_relRemoveRelations(vn_currentDict(), const_cast<__VN_Elem *>(elem), chapters::selections, elem->index,
                          /*backward=*/0);
}

// The record is freed last, because its element is looked up through it. A record without an
// element is simply freed.
void vn_nselectionDispose(VN_NamedSelection *selection)
{
    if (const __VN_Elem *elem = vn_elementOf(selection)) {
        // Must come before the element is freed: the content consists of the element's relations
        // and would be gone from the history.
        vn_nselectionSaveHistory(selection);
        vn_elemdictFreeElement(vn_currentDict(), chapters::selections, elem->index);
    }
    free(selection->name);
    free(selection);
}

// ---- Storing the present selection

namespace
{

// Adds relations that start at one named selection and counts those really made;
// vn_nselectionSetContent recognizes an empty result by this count.
struct Content {
    int source;
    // For objects only: clusters and f-curves are stored with VN_REL_SELECTION_MEMBER in both
    // types of selection.
    int relation;
    int count = 0;

    void add(int chapter, int index, int id)
    {
        // A negative index stands for an element that wasn't found; it adds nothing and isn't
        // counted.
        if (index >= 0 && VN_elemdictAddUnCompleteRelation(vn_currentDict(), &VN_RD, chapters::selections,
                                                           chapter, source, index, id))
            ++count;
    }

    void addNode(__VN_GrafNode *node, bool withCluster)
    {
        int chapter = -1, index = -1;
        if (!VN_elemdictFindElemFromGrafNode(node, &chapter, &index))
            return;
        // An interest is stored as its camera or spot light.
        if (node->type == VN_GRAF_CAMERA)
            index = VN_edGetCamFromCamInt(index);
        else if (node->type == VN_GRAF_SPOT)
            index = VN_edGetLigFromLigInt(index);
        add(chapter, index, relation);

        const __VN_Model *model = withCluster ? vn_modelOf(node) : nullptr;
        if (kluster *cluster = model ? VN_klusterGetActive(const_cast<__VN_Model *>(model)) : nullptr)
            add(chapters::clusters, vn_indexOf(vn_elementOf(cluster)), VN_REL_SELECTION_MEMBER);
    }
};

} // namespace

// Keeps a named selection from containing itself or another one. F-curves don't pass through here,
// as they are taken from their own list, VN_scngl.
static bool canBeMember(VN_GrafType type)
{
    return type != VN_GRAF_SELECTION && type != VN_GRAF_MATERIAL && type != VN_GRAF_TEXTURE2D &&
           type != VN_GRAF_TEXTURE3D && type != VN_GRAF_ANIMATION;
}

// If nothing could be stored, `node` is deleted on return and must not be used again. For example,
// if a selection held three objects and nothing is selected now, the three relations are removed,
// the count stays 0, the node is deleted and the result is 1.
int vn_nselectionSetContent(__VN_GrafNode *node, const vn_NselKinds &kinds, int isNew)
{
    VN_NamedSelection *selection = vn_selectionOf(node);
    const __VN_Elem *elem = vn_elementOf(selection);
    if (!elem)
        return 0;

    // Saved while the old relations still exist, since the next step removes them.
    vn_nselectionSaveHistory(selection);
    removeContent(elem);
    Content content = {elem->index,
                       selection->type == VN_NSEL_USERTAG ? VN_REL_USER_TAG_MEMBER : VN_REL_SELECTION_MEMBER};
    // Either kind stores the selected nodes themselves; `clusters` adds the active cluster of each
    // selected model.
    if (kinds.nodes || kinds.clusters)
        for (__VN_GrafNode *each : vn_nodes(vn_currentGrafList()))
            if (VN_grafNodeIsSelected(each) && canBeMember(each->type))
                content.addNode(each, kinds.clusters);
    for (const __VN_GrafNode *each = kinds.curves && VN_scngl ? VN_scngl->first : nullptr; each;
         each = each->next)
        if (each->type == VN_GRAF_FCURVE && each->data && VN_grafNodeIsSelected(each))
            content.add(chapters::animation, vn_indexOf(vn_elementOf(vn_curveOf(each))),
                        VN_REL_SELECTION_MEMBER);

    // Only a new node calls for a redraw; replacing the content of an old one returns 0.
    if (content.count > 0)
        return isNew != 0;
    VN_statusDisplayMessage(isNew ? "Named selection not created: no selected item found"
                                  : "Named selection removed: no selected item found",
                            VN_SEVERITY_WARNING);
    VN_graflistDeleteGrafnode(vn_currentGrafList(), node);
    return 1;
}

// ---- Selecting the content

namespace
{

struct Member {
    int chapter, index;
};

// Copies the references, so that the caller can count them and then select without walking the
// relation list while other modules are at work.
std::vector<Member> membersOf(const __VN_Elem *elem)
{
    std::vector<Member> members;
    for (const VN_ARelation &rel : vn_relations(elem->forward)) {
        members.push_back({rel.chapter, rel.elem});
    }
    return members;
}

// Any operation other than toggle and on unselects. Children are left as they are, because only
// the stored nodes belong to the content.
void select(VN_GrafList *list, __VN_GrafNode *node, VN_SelectOper oper)
{
    if (oper == VN_SELECT_TOGGLE)
        VN_toggleGrafnode(list, node, VN_ONLY_NODE);
    else if (oper == VN_SELECT_ON)
        VN_selectGrafnode(list, node, VN_ONLY_NODE);
    else
        VN_unselectGrafnode(list, node);
}

// Selects an f-curve, and adds it to the curve editor if it isn't there.
void selectCurve(const __VN_Elem *elem, VN_SelectOper oper)
{
    fcurve *curve = vn_curveOf(elem);
    // Level 0 is an animation file and not a curve, so there is nothing to select.
    if (!VN_scngl || elem->hierLevel < 1 || !curve)
        return;
    __VN_GrafNode *node = VN_findGlData(VN_scngl, curve, VN_GRAF_FCURVE);
    // The curve is looked up again after it was added, because `select` needs its node; if it
    // still isn't found, the curve is passed over.
    if (!node) {
        VN_fcvScnglAdd(curve, elem->listNode ? elem->listNode->name : nullptr, /*select=*/1);
        node = VN_findGlData(VN_scngl, curve, VN_GRAF_FCURVE);
    }
    if (node)
        select(VN_scngl, node, oper);
}

} // namespace

// The node of the named selection gives way to its content. Objects and f-curves get `oper` in
// their own lists, while a cluster is activated on its model.
void VN_nselectionSelectContent(__VN_GrafNode *node, VN_SelectOper oper)
{
    VN_GrafList *list = vn_currentGrafList();
    const __VN_Elem *elem =
        node && node->type == VN_GRAF_SELECTION && node->data ? vn_elementOf(vn_selectionOf(node)) : nullptr;
    if (!list || !elem)
        return;

    node->selected = VN_SELECTED_NOT;
    // The mark above was cleared directly and not by VN_unselectGrafnode, so with single selection
    // the last selected node is reset here by hand.
    if (!list->multiSelect)
        list->lastSelected = nullptr;
    vn_dopeRequest(VN_DOPE_NEW_SELECTION);

    const std::vector<Member> members = membersOf(elem);
    const auto count = [&](auto test) { return std::count_if(members.begin(), members.end(), test); };
    const auto curves = count([=](const Member &each) { return each.chapter == chapters::animation; });
    const auto objects = count([=](const Member &each) {
        return each.chapter != chapters::animation && each.chapter != chapters::clusters;
    });
    // Two members in one list need multiple selection. One object and one curve don't, as they are
    // in different lists; two objects switch both lists. Clusters don't count, because they are
    // activated rather than selected.
    if (curves > 1 || objects > 1)
        for (VN_GrafList *each : {list, VN_scngl})
            if (each && !each->multiSelect)
                VN_graflistSetMultiSelection(each, /*on=*/1);
    // Done once and before the loop, so that it can't affect curves selected below. A content
    // without curves leaves the curve list alone.
    if (curves > 0 && VN_clearSelectedFcv)
        VN_fcvScnglClear();

    VN_ElemDict *dict = vn_currentDict();
    for (const Member &each : members) {
        __VN_Elem *member = vn_elemdictLiveElem(dict, each.chapter, each.index);
        if (!member) {
            continue;
        } else if (each.chapter == chapters::animation) {
            selectCurve(member, oper);
        } else if (each.chapter == chapters::clusters) {
            // A cluster is selected through its model, which is found by following the model's
            // relation to the cluster backwards.
            const std::vector<__VN_Elem *> owners =
                vn_relationSources(dict, member, VN_RELGR_PARAM, VN_REL_MODEL_CLUSTER, chapters::models);
            if (!owners.empty() && owners[0]->data)
                VN_klusterActivate(vn_modelOf(owners[0]), vn_clusterOf(member), /*tag=*/1, /*saveHistory=*/1);
        } else if (member->grafNode && member->grafNode != node) {
            select(list, member->grafNode, oper);
        }
    }
}
