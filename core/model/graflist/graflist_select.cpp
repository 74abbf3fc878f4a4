// Selecting nodes, either alone, with their branches, or with the chain to which they belong.

#include <string>
#include <unordered_map>

#include "core/anim/dopesheet.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/sceneelem.h"
#include "core/database/settings.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/matter/camera.h"
#include "core/matter/light.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/graflist/node_kind.h"
#include "core/model/graflist/selected_last.h"
#include "core/model/model.h"
#include "core/model/named_selection.h"
#include "core/model/schematic/tree.h"
#include "core/model/view.h"
#include "core/system/errors.h"
#include "core/system/status.h"

// Calls step(node) for the node and all nodes below it
template <class Step>
static void forBranch(__VN_GrafNode *node, Step step)
{
    for (int left = node->nbSub; node && left >= 0; --left, node = node->next)
        step(*node);
}

// ---- One node

void VN_unselectGrafnode(VN_GrafList *list, __VN_GrafNode *node)
{
    if (!list || !node)
        return;
    if (node->type == VN_GRAF_SELECTION && node->selected)
        return VN_nselectionSelectContent(node, VN_SELECT_OFF);

    if (node->selected == VN_SELECTED_MEMBER || node->selected == VN_SELECTED_HEAD) {
        __VN_GrafNode *head = node;
        if (__VN_Model *model = vn_modelOf(node); model && vn_modelIsSkeletonPart(model))
            if (__VN_GrafNode *root = VN_findGlData(list, VN_skeChainRoot(model), VN_GRAF_MODEL))
                head = root;
        forBranch(head, [](__VN_GrafNode &part) { part.selected = VN_SELECTED_NOT; });
    }
    node->selected = VN_SELECTED_NOT;
    if (!list->multiSelect)
        list->lastSelected = nullptr;
    vn_dopeRequest(VN_DOPE_NEW_SELECTION);
}

// The top of the branch to select: for a whole tree or a part of a chain, the root. Null: a chain without root
static __VN_GrafNode *headOfBranch(VN_GrafList *list, __VN_GrafNode *node, VN_SelectMode mode)
{
    __VN_Model *part = vn_modelOf(node);
    if (mode == VN_WHOLE_BRANCH && part) {
        if (vn_modelIsEffector(part))
            part = part->father;
        if (!part || part->type != VN_MODELTYPE_JOINT)
            return node;
        while (part && part->type != VN_MODELTYPE_NULL)
            part = part->father;
        return part ? VN_findGlData(list, part, VN_GRAF_MODEL) : nullptr;
    }
    while (mode == VN_WHOLE_TREE && node && node->type != VN_GRAF_MODEL)
        node = node->prev;
    return node;
}

// The node that was selected since the status line last named one; it may be deleted by now
static struct {
    const __VN_GrafNode *node;
    bool several; // it isn't the only one
} selectedSinceMessage;

// Nodes that were selected later have higher numbers. They may be deleted by now
static std::unordered_map<const __VN_GrafNode *, int> selectionOrder;

static void noteSelection(const __VN_GrafNode *node)
{
    if (!VN_grafNodeIsSelected(node))
        return;
    selectedSinceMessage.several |= selectedSinceMessage.node && selectedSinceMessage.node != node;
    selectedSinceMessage.node = node;
    static int turn = 0;
    selectionOrder[node] = ++turn;
}

// In single selection, replaces the node that was selected before
static void replaceSingleSelection(VN_GrafList *list, __VN_GrafNode *node, bool unselectFormer)
{
    if (list->multiSelect)
        return;
    __VN_GrafNode *former = list->lastSelected;
    if (unselectFormer && former && former != node)
        VN_unselectGrafnode(list, former);
    list->lastSelected = node;
}

void VN_selectGrafnode(VN_GrafList *list, __VN_GrafNode *node, VN_SelectMode mode)
{
    if (!list || !node || node->type == VN_GRAF_SCANNER)
        return;
    if (node->type == VN_GRAF_SELECTION && node->selected)
        return VN_nselectionSelectContent(node, VN_SELECT_ON);

    if (mode == VN_ONLY_NODE || !vn_graftypeIsModel(node->type)) {
        if (node->selected == VN_SELECTED_NOT) {
            node->selected = VN_SELECTED_NODE;
            replaceSingleSelection(list, node, /*unselectFormer=*/true);
        }
        noteSelection(node);
        return vn_dopeRequest(VN_DOPE_NEW_SELECTION);
    }

    __VN_GrafNode *head = headOfBranch(list, node, mode);
    if (!head)
        return;
    const VN_SelectState before = head->selected;
    if (before == VN_SELECTED_NOT || before == VN_SELECTED_NODE) {
        const bool selectsNodeByNode = VN_glbManip.multiNode && list->multiSelect;
        bool hadMember = false;
        forBranch(head, [&](__VN_GrafNode &part) {
            hadMember |= &part != head && part.selected != VN_SELECTED_NOT;
            part.selected = selectsNodeByNode ? VN_SELECTED_NODE : VN_SELECTED_MEMBER;
        });
        head->selected = selectsNodeByNode ? VN_SELECTED_NODE : VN_SELECTED_HEAD;
        replaceSingleSelection(list, mode == VN_WHOLE_TREE ? head : node,
                               before == VN_SELECTED_NOT && !hadMember);
    }
    noteSelection(head);
    vn_dopeRequest(VN_DOPE_NEW_SELECTION);
}

__VN_GrafNode *vn_selectedLast(VN_ChapKind kind)
{
    __VN_GrafNode *last = nullptr;
    bool several = false;
    for (__VN_GrafNode *node : vn_nodes(vn_currentGrafList())) {
        if (!VN_grafNodeIsSelected(node) || vn_kindOfNode(node->type) != kind)
            continue;
        several |= last && last->data != node->data; // a light and its interest are one object
        if (!last || selectionOrder[node] > selectionOrder[last])
            last = node;
    }
    if (several)
        vn_printMessage(VN_SEVERITY_STATUS, "Only %s is used, which was selected last%s",
                        VN_grafnodeGetName(last),
                        kind == VN_CHAP_LIGHTS ? ". The spreadsheet changes several" : "");
    return last;
}

// ---- Toggling

// The light of a node if it has an area, which can be selected too.
static light *areaLightOf(const __VN_GrafNode *node)
{
    light *source = node->type == VN_GRAF_POINT || node->type == VN_GRAF_SPOT ? vn_lightOf(node) : nullptr;
    return source && source->area ? source : nullptr;
}

static bool hasBranch(const __VN_GrafNode *node)
{
    switch (node->type) {
    case VN_GRAF_MODEL:
    case VN_GRAF_SUBMODEL:
    case VN_GRAF_CAMERA:
    case VN_GRAF_CAMERA_INTEREST:
    case VN_GRAF_SPOT:
    case VN_GRAF_SPOT_INTEREST:
        return true;
    default:
        return areaLightOf(node) != nullptr;
    }
}

static bool headsTree(const __VN_GrafNode *node)
{
    return node->type == VN_GRAF_MODEL || node->type == VN_GRAF_CAMERA_INTEREST ||
           node->type == VN_GRAF_SPOT_INTEREST || node->type == VN_GRAF_POINT;
}

// Toggles a node that is selected alone, not with a branch
static void toggleSelectedNode(VN_GrafList *list, __VN_GrafNode *node, VN_SelectMode mode)
{
    if (mode == VN_ONLY_NODE)
        return VN_unselectGrafnode(list, node);

    if (light *source = areaLightOf(node)) {
        source->areaSelected = !source->areaSelected;
    } else if (VN_glbManip.multiNode && list->multiSelect) {
        node->selected = VN_SELECTED_HEAD; // since its branch was selected node by node
        return VN_unselectGrafnode(list, node);
    }
    VN_selectGrafnode(list, node, VN_WHOLE_BRANCH);
}

// Toggles a node that was selected with a branch. In single selection it replaces the branch. Otherwise it is
// unselected, and the others stay selected one by one, since a command on the head of a branch acts on the whole
// branch.
static void toggleInBranch(VN_GrafList *list, __VN_GrafNode *node, VN_SelectMode mode)
{
    __VN_GrafNode *head = node;
    while (head->selected != VN_SELECTED_HEAD && head->prev)
        head = head->prev;
    if (!list->multiSelect) {
        VN_unselectGrafnode(list, head);
        return VN_selectGrafnode(list, node, mode);
    }

    forBranch(head, [](__VN_GrafNode &part) {
        if (part.selected == VN_SELECTED_MEMBER || part.selected == VN_SELECTED_HEAD)
            part.selected = VN_SELECTED_NODE;
    });
    __VN_GrafNode *branchHead = mode == VN_ONLY_NODE ? nullptr : headOfBranch(list, node, mode);
    if (branchHead)
        forBranch(branchHead, [](__VN_GrafNode &part) { part.selected = VN_SELECTED_NOT; });
    node->selected = VN_SELECTED_NOT;
    vn_dopeRequest(VN_DOPE_NEW_SELECTION);
}

void VN_toggleGrafnode(VN_GrafList *list, __VN_GrafNode *node, VN_SelectMode mode)
{
    if (!list || !node)
        return;
    if (node->type == VN_GRAF_SELECTION && node->selected)
        return VN_nselectionSelectContent(node, VN_SELECT_TOGGLE);

    if (!hasBranch(node))
        mode = VN_ONLY_NODE;
    if (mode == VN_WHOLE_TREE) {
        while (node->prev && !headsTree(node))
            node = node->prev;
        mode = VN_WHOLE_BRANCH;
    }

    if (node->selected == VN_SELECTED_NOT)
        VN_selectGrafnode(list, node, mode);
    else if (node->selected == VN_SELECTED_NODE)
        toggleSelectedNode(list, node, mode);
    else if (node->selected == VN_SELECTED_HEAD && mode == VN_WHOLE_BRANCH)
        VN_unselectGrafnode(list, node);
    else
        toggleInBranch(list, node, mode);
}

// ---- The whole list

// Whether a schematic view shows materials and textures, which no other view does.
static bool materialsAreSeen()
{
    __VN_Grafport *view = nullptr;
    while (VN_windowGetNextVisible(&view))
        if (view->camera && view->camera->viewType == VN_VIEW_SCHEMATIC &&
            view->camera->schematicFlags & VN_SCHEM_SHOW_MATTER)
            return true;
    return false;
}

// Whether selecting all nodes selects this one: it must be visible.
static bool canBeSelected(const __VN_GrafNode *node, bool withMaterials)
{
    if (node->display == VN_SHOW_HIDDEN)
        return false;
    switch (node->type) {
    case VN_GRAF_MATERIAL:
    case VN_GRAF_TEXTURE2D:
    case VN_GRAF_TEXTURE3D:
        return withMaterials;
    case VN_GRAF_ANIMATION:
        return false;
    default:
        return true;
    }
}

static bool hidesSome(const __VN_GrafNode *root)
{
    int left = root->nbSub;
    for (const __VN_GrafNode *node = root; node && left >= 0; node = node->next, --left)
        if (node->display == VN_SHOW_HIDDEN)
            return true;
    return false;
}

void VN_allSelect(VN_Event *)
{
    VN_GrafList *list = vn_currentGrafList();
    if (!list)
        return;

    VN_graflistSetMultiSelection(list, /*on=*/1);
    const bool withMaterials = materialsAreSeen();
    int left = -1; // remaining nodes of the tree for which `mode` was chosen
    VN_SelectMode mode = VN_WHOLE_TREE;
    for (__VN_GrafNode *node : vn_nodes(list)) {
        if (left-- < 0) {
            left = node->nbSub - 1;
            mode = hidesSome(node) ? VN_ONLY_NODE : VN_WHOLE_TREE;
        }
        if (node->selected == VN_SELECTED_NOT && canBeSelected(node, withMaterials))
            VN_selectGrafnode(list, node, mode);
    }
}

void VN_clearSelection(VN_Event *)
{
    VN_GrafList *list = vn_currentGrafList();
    for (__VN_GrafNode *node : vn_nodes(list))
        if (node->selected)
            VN_unselectGrafnode(list, node);
}

void VN_toggleSelect(VN_Event *)
{
    VN_GrafList *list = vn_currentGrafList();
    if (!list)
        return;

    VN_graflistSetMultiSelection(list, /*on=*/1);
    const bool withMaterials = materialsAreSeen();
    for (__VN_GrafNode *node : vn_nodes(list))
        node->selected =
            node->selected || !canBeSelected(node, withMaterials) ? VN_SELECTED_NOT : VN_SELECTED_NODE;
    vn_dopeRequest(VN_DOPE_NEW_SELECTION);
}

void VN_graflistCheckMulti()
{
    VN_GrafList *list = vn_currentGrafList();
    if (!list)
        return;

    __VN_GrafNode *selected = nullptr;
    const int multi = VN_graflistCountSelected(list, &selected) >= 2;
    list->multiSelect = multi;
    list->lastSelected = multi ? nullptr : selected;
    if (VN_scngl) {
        VN_scngl->multiSelect = multi;
        VN_graflistCountSelected(VN_scngl, &selected);
        VN_scngl->lastSelected = multi ? nullptr : selected;
    }
}

// ---- Text for the status line

static std::string nameOf(__VN_GrafNode *node)
{
    const __VN_Elem *elem = VN_elemdictFindTrueElemFromGrafNode(node, /*chapter=*/nullptr, /*index=*/nullptr);
    const VN_DbListNode *names = elem ? elem->listNode : nullptr;
    const std::string prefix = names && names->prefix ? names->prefix : "",
                      name = names && names->name ? names->name : "";
    return prefix.empty() || name.empty() ? prefix + name : prefix + "-" + name;
}

// The node that the status line names: the only selected one, or the one selected last
static __VN_GrafNode *nodeToName(VN_GrafList *list)
{
    if (!list->multiSelect)
        return list->lastSelected;

    __VN_GrafNode *node = selectedSinceMessage.several ? nullptr : list->first;
    while (node && node != selectedSinceMessage.node)
        node = node->next;
    __VN_GrafNode *selected = nullptr;
    return node ? node : VN_graflistCountSelected(list, &selected) == 1 ? selected : nullptr;
}

const char *VN_selectedString(const char *prefix)
{
    static std::string text;
    text = prefix ? prefix : "";
    VN_GrafList *list = vn_currentGrafList();
    if (!list)
        return text.c_str();

    if (list->multiSelect)
        text += " Multi";
    __VN_GrafNode *node = nodeToName(list);
    selectedSinceMessage = {};
    if (!node || !node->selected)
        return text.c_str();

    if (const std::string name = nameOf(node); !name.empty())
        text += ": " + name;
    if (node->selected == VN_SELECTED_HEAD)
        text += "[Br]";
    return text.c_str();
}
