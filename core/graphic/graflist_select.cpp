// Nodes are selected one by one, with their branches, or with the chain that they belong to.

#include "core/editors/dopesheet.h"
#include "core/editors/spreadsheet.h"
#include "core/graphic/graflist.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/model/model.h"
#include "core/model/named_selection.h"
#include "core/system/settings.h"

// The node and those below it
template <class Step>
static void forBranch(__VN_GrafNode *node, Step step)
{
    // Selects and unselects nodes of a list, then has the dope sheet and the spreadsheet follow.
    // The list is flat: the nbSub nodes after a node are its branch, so nbSub 2 means three steps
    // here. Selecting a branch marks its head and members differently, and unselecting relies on
    // these marks to find out how much to clear. Without multiSelect, lastSelected holds the node
    // that must give way to the next one.
    for (int left = node->nbSub; node && left >= 0; --left, node = node->next)
        step(*node);
}

static void selectionChanged()
{
    VN_dopeFlagsSet(1, 1, 0, 0);
    VN_sprdUpdateSelect();
}

void VN_unselectGrafnode(VN_GrafList *list, __VN_GrafNode *node)
{
    if (!list || !node)
        return;
    if (node->type == VN_GRAF_SELECTION && node->selected)
        return VN_nselectionSelectContent(node, VN_SELECT_OFF);

    if (node->selected == VN_SELECTED_MEMBER || node->selected == VN_SELECTED_HEAD) {
        __VN_GrafNode *head = node;
        // A skeleton part releases its chain from the root down. Elsewhere the node itself is the
        // head, so what lies above it keeps its marks.
        if (__VN_Model *model = vn_grafnodeModel(node); model && vn_modelIsSkeletonPart(model))
            if (__VN_GrafNode *root = VN_findGlData(list, VN_skeChainRoot(model), VN_GRAF_MODEL))
                head = root;
        forBranch(head, [](__VN_GrafNode &part) { part.selected = VN_SELECTED_NOT; });
    }
    node->selected = VN_SELECTED_NOT;
    if (!list->multiSelect)
        list->lastSelected = nullptr;
    selectionChanged();
}

// Whose branch is meant: that of the root for a whole tree or a chain. Null: a chain without root
static __VN_GrafNode *headOfBranch(VN_GrafList *list, __VN_GrafNode *node, VN_SelectMode mode)
{
    __VN_Model *part = vn_grafnodeModel(node);
    if (mode == VN_SELECT_BRANCH && part) {
        // An effector isn't a joint itself, so its father decides whether there is a chain to
        // climb.
        if (vn_modelIsEffector(part))
            part = part->father;
        if (!part || part->type != VN_MODELTYPE_JOINT)
            return node;
        while (part && part->type != VN_MODELTYPE_NULL)
            part = part->father;
        return part ? VN_findGlData(list, part, VN_GRAF_MODEL) : nullptr;
    }
    while (mode == VN_SELECT_TREE && node && node->type != VN_GRAF_MODEL)
        node = node->prev;
    return node;
}

// One node in place of the one selected before
static void takeTurn(VN_GrafList *list, __VN_GrafNode *node, bool unselectFormer)
{
    if (list->multiSelect)
        return;
    __VN_GrafNode *former = list->lastSelected;
    if (unselectFormer && former && former != node)
        VN_unselectGrafnode(list, former);
    // Must come after the call above, which sets lastSelected to null.
    list->lastSelected = node;
}

void VN_selectGrafnode(VN_GrafList *list, __VN_GrafNode *node, VN_SelectMode mode)
{
    if (!list || !node || node->type == VN_GRAF_SCANNER)
        return;
    if (node->type == VN_GRAF_SELECTION && node->selected)
        return VN_nselectionSelectContent(node, VN_SELECT_ON);

    if (mode == VN_SELECT_NODE || !vn_graftypeIsModel(node->type)) {
        if (node->selected == VN_SELECTED_NOT) {
            node->selected = VN_SELECTED_NODE;
            takeTurn(list, node, true);
        }
        return selectionChanged();
    }

    __VN_GrafNode *head = headOfBranch(list, node, mode);
    if (!head)
        return;
    // Read before the marks are overwritten. A head or member is already selected with its branch,
    // and nothing is marked again.
    const VN_SelectState before = head->selected;
    if (before == VN_SELECTED_NOT || before == VN_SELECTED_NODE) {
        // Parts marked as single nodes can later be unselected one at a time, without their
        // branch.
        const bool each = VN_glbManip.multiNode && list->multiSelect;
        bool hadMember = false;
        forBranch(head, [&](__VN_GrafNode &part) {
            // If part of the branch was selected before, lastSelected may lie in it, and
            // unselecting that node would clear marks just set. So the former node is then left
            // alone.
            hadMember |= &part != head && part.selected != VN_SELECTED_NOT;
            part.selected = each ? VN_SELECTED_NODE : VN_SELECTED_MEMBER;
        });
        head->selected = each ? VN_SELECTED_NODE : VN_SELECTED_HEAD;
        takeTurn(list, mode == VN_SELECT_TREE ? head : node, before == VN_SELECTED_NOT && !hadMember);
    }
    selectionChanged();
}
