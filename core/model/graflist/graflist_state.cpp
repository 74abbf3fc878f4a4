// Selecting, showing, ghosting and boxing all nodes of a list.

#include <unordered_set>
#include <vector>

#include "core/anim/dopesheet.h"
#include "core/database/settings.h"
#include "core/deform/metaball.h"
#include "core/kinematics/algo_type.h"
#include "core/model/current_scene.h"
#include "core/model/edits.h"
#include "core/model/graflist.h"
#include "core/model/graflist/shown_model.h"
#include "core/model/instance.h"
#include "core/model/model.h"

static __VN_GrafNode *firstOf(VN_GrafList *list)
{
    return list ? list->first : nullptr;
}

// ---- Selection

int VN_grafNodeIsSelected(const __VN_GrafNode *node)
{
    // Members of a selected branch don't count, since the head stands for them. Code that must
    // include them tests the field `selected` itself.
    return node && (node->selected == VN_SELECTED_NODE || node->selected == VN_SELECTED_HEAD);
}

// Counts what the user selected rather than the nodes affected: a head with four members counts as
// 1. `first` gets the first one in list order, or null if there is none.
int VN_graflistCountSelected(VN_GrafList *list, __VN_GrafNode **first)
{
    if (first)
        *first = nullptr;

    int count = 0;
    for (__VN_GrafNode *node : vn_nodes(list)) {
        if (!VN_grafNodeIsSelected(node))
            continue;
        if (first && !count)
            *first = node;
        ++count;
    }
    return count;
}

// Counts the trees in which at least one node is selected in any way, members included.
int VN_graflistCountSelHierarchies(VN_GrafList *list)
{
    int count = 0;
    const __VN_GrafNode *node = firstOf(list);
    while (node) {
        // The nodes of a tree follow their root directly in the list, and nbSub is the number
        // below it. With nbSub 2, `left` runs through 2, 1 and 0, so three nodes are read and
        // `node` ends on the root of the next tree. A wrong nbSub would shift all later trees.
        bool selected = false;
        for (int left = node->nbSub; node && left >= 0; --left, node = node->next)
            selected |= node->selected != VN_SELECTED_NOT;
        count += selected;
    }
    return count;
}

// Includes the members of selected branches, unlike VN_graflistCountSelected: a head with four
// members of the same type counts as 5. `last` is the last one in list order, not the one selected
// last.
int VN_graflistTypeCount(VN_GrafList *list, VN_GrafType type1, VN_GrafType type2, __VN_GrafNode **last)
{
    if (last)
        *last = nullptr;

    int count = 0;
    // Both types must be VN_GRAF_ANY to count everything. If just one is, it is compared like an
    // ordinary type.
    const bool all = type1 == VN_GRAF_ANY && type2 == VN_GRAF_ANY;
    for (__VN_GrafNode *node : vn_nodes(list)) {
        if (!node->selected || !(all || node->type == type1 || node->type == type2))
            continue;
        if (last)
            *last = node;
        ++count;
    }
    return count;
}

void VN_graflistUnselectAll(VN_GrafList *list)
{
    if (!list)
        return;

    // Writes the states directly instead of calling VN_unselectGrafnode, which would pass a
    // selected named selection on to its content and request a dope sheet update for each node.
    // The multiSelect mode stays as it is.
    for (__VN_GrafNode *node : vn_nodes(list))
        node->selected = VN_SELECTED_NOT;
    list->lastSelected = nullptr;
    vn_dopeRequest(VN_DOPE_NEW_SELECTION);
}

void vn_unselectAll()
{
    VN_graflistUnselectAll(vn_currentGrafList());
}

void VN_graflistSetMultiSelection(VN_GrafList *list, int on)
{
    if (!list || on == list->multiSelect)
        return;

    list->multiSelect = on;
    if (on)
        return;

    // Single selection allows one selected object, and lastSelected must point to it, because the
    // next selection uses that pointer to unselect it. A whole branch passes as one, since its
    // head alone is counted. With two or more, or none, everything is unselected.
    __VN_GrafNode *selected = nullptr;
    if (VN_graflistCountSelected(list, &selected) == 1)
        list->lastSelected = selected;
    else
        VN_graflistUnselectAll(list);
}

// Visits single nodes and heads; members follow when VN_unselectGrafnode clears the branch of
// their head. With onlyHidden, the display of the head decides for its branch.
static void unselectWhere(VN_GrafList *list, bool onlyHidden)
{
    for (__VN_GrafNode *node : vn_nodes(list))
        if (VN_grafNodeIsSelected(node) && (!onlyHidden || node->display == VN_SHOW_HIDDEN))
            VN_unselectGrafnode(list, node);
}

// ---- Display

// stateAfter(node) returns the new display state. Ghosts of metaballs still shape the surface.
template <class StateAfter>
static void setDisplay(VN_GrafList *list, StateAfter stateAfter)
{
    for (__VN_GrafNode *node : vn_nodes(list)) {
        const int32_t display = stateAfter(node);
        // Nodes that keep their state are skipped, so that a command without effect counts no
        // edits.
        if (display == node->display)
            continue;
        // This must come before the assignment, since it compares the old state with the new one.
        // Changes between ghosted and visible don't get here.
        if (display == VN_SHOW_HIDDEN || node->display == VN_SHOW_HIDDEN)
            vn_metaHiddenOrShown(vn_modelOf(node));
        node->display = display;
        vn_countEdit();
    }
}

static void replaceState(VN_GrafList *list, int from, int to)
{
    setDisplay(list, [=](const __VN_GrafNode *node) { return node->display == from ? to : node->display; });
}

void graflistAllVisible(VN_GrafList *list)
{
    setDisplay(list, [](const __VN_GrafNode *) { return VN_SHOW_VISIBLE; });
}

void VN_graflistUnghostAll(VN_GrafList *list)
{
    replaceState(list, VN_SHOW_GHOSTED, VN_SHOW_VISIBLE);
}

void VN_graflistGhostHidden(VN_GrafList *list)
{
    replaceState(list, VN_SHOW_HIDDEN, VN_SHOW_GHOSTED);
}

void VN_unhideGlAll(VN_GrafList *list)
{
    replaceState(list, VN_SHOW_HIDDEN, VN_SHOW_VISIBLE);
}

void VN_hideGlGhosted(VN_GrafList *list)
{
    replaceState(list, VN_SHOW_GHOSTED, VN_SHOW_HIDDEN);
    // Unselects everything, including nodes that weren't ghosted and are still shown.
    unselectWhere(list, /*onlyHidden=*/false);
}

void VN_graflistToggleGhostSelection(VN_GrafList *list)
{
    setDisplay(list, [](const __VN_GrafNode *node) {
        // Members of a selected branch have a nonzero state too, so they toggle along with their
        // head. Hidden nodes are left out because the subtraction is meant for the two shown
        // states.
        const bool toggled = node->selected && node->display != VN_SHOW_HIDDEN;
        return toggled ? 3 - node->display : node->display; // swaps ghosted, 1, and visible, 2
    });
}

void VN_graflistGhostUnselected(VN_GrafList *list)
{
    setDisplay(list, [](const __VN_GrafNode *node) {
        // Hidden nodes stay hidden; ghosting must not bring them back.
        return !node->selected && node->display == VN_SHOW_VISIBLE ? VN_SHOW_GHOSTED : node->display;
    });
}

void VN_hideGlUnselected(VN_GrafList *list)
{
    setDisplay(list, [](const __VN_GrafNode *node) {
        // Selected nodes keep their state, so a selected ghost stays a ghost and a hidden one
        // isn't shown.
        return node->selected ? node->display : int32_t(VN_SHOW_HIDDEN);
    });
}

void VN_toggleHideGlSelected(VN_GrafList *list, int keepSelection)
{
    // Each node toggles by itself: in a mixed selection, the hidden nodes appear while the shown
    // ones vanish.
    setDisplay(list, [](const __VN_GrafNode *node) {
        const int32_t toggled = node->display == VN_SHOW_HIDDEN ? VN_SHOW_VISIBLE : VN_SHOW_HIDDEN;
        return node->selected ? toggled : node->display;
    });
    // Must run after setDisplay, since it looks at the new states. Nodes that have just appeared
    // stay selected.
    if (!keepSelection)
        unselectWhere(list, /*onlyHidden=*/true);
}

// ---- Models as boxes

static void setBoxed(VN_GrafList *list, bool boxed)
{
    for (const __VN_GrafNode *node : vn_nodes(list)) {
        __VN_Model *model = vn_modelOf(node);
        // bboxDisp is reduced to yes or no before the comparison, so models already in the wanted
        // state aren't touched again.
        if (!model || (model->bboxDisp != 0) == boxed)
            continue;
        model->bboxDisp = boxed;
        VN_modelTouchGeometry(model);
    }
}

void VN_boundGlAll(VN_GrafList *list)
{
    setBoxed(list, /*boxed=*/true);
}

void VN_unboundGlAll(VN_GrafList *list)
{
    setBoxed(list, /*boxed=*/false);
}

// Computes the bounding boxes of all that a master shows: its hierarchy, and the masters of instances in it.
static void instanceComputeBoundingBox(__VN_Model *master)
{
    std::vector<__VN_Model *> models{master};
    std::unordered_set<const __VN_Model *> masters{master};
    // The list grows while it is read, so the loop uses an index: push_back may move the elements
    // and would invalidate iterators.
    for (size_t i = 0; i < models.size(); ++i) {
        __VN_Model *model = models[i];
        for (__VN_Model *son = model->son; son; son = son->brother)
            models.push_back(son);

        __VN_Model *shown = model->role == VN_ALGO_INSTANCE ? VN_modelMasterFromInstance(model) : nullptr;
        // insert() reports true the first time a master is seen. Two instances of one master thus
        // add it once, and an instance inside its own master can't make the loop endless.
        if (shown && masters.insert(shown).second)
            models.push_back(shown);
    }

    // Sons were appended after their father, so going backward computes them first. A father A
    // with sons B and C is listed as A, B, C and computed as C, B, A.
    for (size_t i = models.size(); i-- > 0;)
        VN_modelComputeBounding(models[i]);
}

void VN_toggleBoundGlSelected(VN_GrafList *list)
{
    for (const __VN_GrafNode *node : vn_nodes(list)) {
        __VN_Model *model = node->selected ? vn_modelOf(node) : nullptr;
        if (!model)
            continue;

        model->bboxDisp ^= 1;
        vn_countEdit();
        // An instance shows the geometry of its master, so the boxes there are computed instead of
        // touching the instance.
        if (model->role != VN_ALGO_INSTANCE)
            VN_modelTouchGeometry(model);
        else if (__VN_Model *master = VN_modelMasterFromInstance(model))
            instanceComputeBoundingBox(master);
    }
}

bool vn_modelHasSurface(const __VN_Model *model)
{
    switch (model->type) {
    case VN_MODELTYPE_PATCH:
    case VN_MODELTYPE_FACE:
    case VN_MODELTYPE_MESH:
    case VN_MODELTYPE_META_SYSTEM:
    case VN_MODELTYPE_NURBS_SURFACE:
        return true;
    default:
        return false;
    }
}

// The order of the tests matters: control volumes and skeleton parts follow their own display
// settings, whatever their type. Other models return 1 unless they are null objects, which need a
// plain role and nullDisplay; without a current list, nullDisplay counts as on.
int vn_modelShowsLines(const __VN_Model *model)
{
    if (vn_isControlVolume(model))
        return VN_shwCtl;
    if (vn_modelIsSkeletonPart(model))
        return VN_shwSke;
    if (model->type != VN_MODELTYPE_NULL)
        return 1;
    const bool isPlain = model->role == VN_ALGO_NONE || model->role == VN_ALGO_INSTANCE; // no icon
    const VN_GrafList *list = vn_currentGrafList();
    return isPlain && (!list || list->nullDisplay);
}

bool vn_isControlVolume(const __VN_Model *model)
{
    // Relies on the order of the enum: a role inserted between these two becomes a control volume
    // as well.
    return model->role >= VN_ALGO_OLD_BOX && model->role <= VN_ALGO_MESHBOX_FORCING;
}
