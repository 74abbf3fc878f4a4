// Keeps the order of the list like the model hierarchy: a branch that gets a father is moved behind it, a branch that
// is cut is moved to the head of the list, and all ancestors count their sub-models again.

#include "core/anim/dopesheet.h"
#include "core/database/elemdict.h"
#include "core/database/sceneelem.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/model/parenting.h"
#include "core/model/schematic.h"
#include "core/system/check.h"

static __VN_GrafNode *lastOfBranch(__VN_GrafNode *node)
{
    for (int left = node->nbSub; left > 0 && node->next; --left)
        node = node->next;

    return node;
}

// Moves the nodes from `first` to `last` behind `after`, or to the head of the list if `after` is null.
static void moveBranch(VN_GrafList *list, __VN_GrafNode *first, __VN_GrafNode *last, __VN_GrafNode *after)
{
    VN_CHECK(after != last && (first->prev ? first->prev->next : list->first) == first);
    (first->prev ? first->prev->next : list->first) = last->next;
    if (last->next)
        last->next->prev = first->prev;

    __VN_GrafNode *&link = after ? after->next : list->first;
    last->next = link;
    if (link)
        link->prev = last;
    link = first;
    first->prev = after;
}

static void addToCounts(VN_GrafList *list, const __VN_Model *model, int difference)
{
    for (; model; model = model->father)
        if (__VN_GrafNode *node = VN_findGlData(list, const_cast<__VN_Model *>(model), VN_GRAF_ANY))
            node->nbSub += difference;
}

static void relayout(__VN_GrafNode *node, VN_SchematicOperation operation)
{
    int chapter = -1;
    __VN_Elem *elem = VN_elemdictFindElemFromGrafNode(node, &chapter, /*index=*/nullptr);
    if (elem && !vn_schematicNoRefreshFlag)
        VN_schematicHierOperation(nullptr, vn_currentDict(), elem, chapter, operation);
}

void vn_graflistSelectFather(VN_GrafList *list, __VN_GrafNode *father)
{
    // Selecting the branch of a joint would select the root of its chain, and the next child would be added there.
    const __VN_Model *model = vn_modelOf(father);
    const bool isInChain = vn_modelIsSkeletonPart(model) && !vn_modelIsChainRoot(model);
    father->selected = isInChain ? VN_SELECTED_NOT : VN_SELECTED_NODE;
    VN_selectGrafnode(list, father, isInChain ? VN_ONLY_NODE : VN_WHOLE_BRANCH);
}

void VN_graflistLinkModel(VN_GrafList *list, __VN_GrafNode *parent, __VN_GrafNode *child, int select)
{
    if (!list || !parent || !child)
        return;

    VN_CHECK(vn_modelOf(child)->father == parent->data); // parent the models first

    __VN_Elem *elem = VN_elemdictFindElemFromGrafNode(child, /*chapter=*/nullptr, /*index=*/nullptr);
    vn_schematicCloseGap(elem, /*slides=*/false); // while it is still a tree of its own
    vn_schematicRelease(elem);
    vn_schematicRelease(VN_elemdictFindElemFromGrafNode(parent, /*chapter=*/nullptr, /*index=*/nullptr));
    moveBranch(list, child, lastOfBranch(child), parent);
    child->type = VN_GRAF_SUBMODEL;
    VN_edLinkModel(parent, child);
    addToCounts(list, vn_modelOf(parent), child->nbSub + 1);

    if (select)
        vn_graflistSelectFather(list, parent);
    relayout(child, VN_SCHEMATIC_LINKED);
    vn_dopeRequest(VN_DOPE_ALL_NEW);
}

void VN_graflistCutModel(VN_GrafList *list, __VN_GrafNode *node, __VN_Model *formerParent)
{
    if (!list || !node)
        return;

    VN_CHECK(!vn_modelOf(node)->father); // the models must be cut first
    moveBranch(list, node, lastOfBranch(node), /*after=*/nullptr);
    node->type = VN_GRAF_MODEL;
    VN_edCutModel(formerParent, node);
    addToCounts(list, formerParent, -(node->nbSub + 1));

    relayout(node, VN_SCHEMATIC_CUT);
}
