// Shows the f-curves of the selected objects in the editor, deletes them, or copies them from another object; copies
// expressions, too. The menu and its entry say which parameters are meant (core/anim/fcurve/menu_curves.h).

#include <algorithm>
#include <string>
#include <unordered_map>
#include <vector>

#include "core/anim/edited_curves.h"
#include "core/anim/element_anim.h"
#include "core/anim/element_anim/element_relations.h"
#include "core/anim/expression.h"
#include "core/anim/fcurve.h"
#include "core/anim/fcurve_types.h"
#include "core/anim/path/path_item.h"
#include "core/anim/updlist.h"
#include "core/database/attdict.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/playctrl.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/deform/shape.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/model/current_scene.h"
#include "core/model/graflist/node_kind.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/view.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/status.h"
#include "editor/matter/pick_command.h"
#include "editor/motion/commands.h"
#include "editor/motion/constrain.h"
#include "editor/ui/message_field.h"
#include "editor/view/layout.h"
#include "editor/view/pick.h"

// Turns a menu entry into a set of f-curve types and applies an operation to the elements of the
// selected nodes. The curve commands build a Curves from the menu and the entry, collect elements
// through selectedOf() and call the dictionary for one element at a time. The types reach those
// calls through the flags of the global VN_ATD, so the flags must be set again right before them.
// Copying expressions works without the table and compares links before and after the copy.
int32_t vn_selectsBranches = 0;

// ---- The parameters of a menu entry

namespace
{
// Keeps the types in a list of its own, because the flags in VN_ATD are shared and may change
// after the constructor has read them.
struct Curves {
    int menu, choice;
    std::vector<int> types;

    Curves(int fromMenu, int entry) : menu(fromMenu), choice(entry)
    {
        chooseInTable();
        for (int i = 0; i < VN_ATD.nbFcvs; ++i)
            if (VN_ATD.fcvIndex[i].flag)
                types.push_back(VN_ATD.fcvIndex[i].id);
    }

    // Sets the flags in VN_ATD, which functions for the curves of whole elements read.
    void chooseInTable() const
    {
        VN_fcvTableSet(VN_NO_TYPES);
        vn_setFcvTableFromMenu(menu, choice);
    }

    int chapter() const { return types.empty() ? -1 : VN_fcvGetChapidFromType(types[0]); }
    bool areOfScene() const { return chapter() == chapters::scenes; }

    // Tells by the chapter of the types whether the node's item can have these curves. Nodes
    // without data and entries without types are refused, so later code may read types[0] once an
    // element was found.
    bool areOf(const __VN_GrafNode &node) const
    {
        if (!node.data || types.empty())
            return false;
        if (chapter() == chapters::cameras)
            return vn_kindOfNode(node.type) == VN_CHAP_CAMERAS;
        if (chapter() == chapters::lights)
            return vn_kindOfNode(node.type) == VN_CHAP_LIGHTS;
        if (chapter() == chapters::waves)
            return node.type == VN_GRAF_WAVE;
        // Scene curves don't depend on the node, so any node with data will do. Chapters not
        // handled above, such as lattices, are taken to belong to models.
        return areOfScene() || vn_graftypeIsModel(node.type);
    }

    bool areOfPlacement() const
    {
        return std::ranges::any_of(types, [](int type) {
            int relation, rule, component;
            VN_fcvGetRelInfo(type, &relation, &rule, &component);
            return relation == VN_ATTR_MODEL_TRANSLATION || relation == VN_ATTR_MODEL_ROTATION ||
                   relation == VN_REL_MODEL_PATH;
        });
    }

    // Returns the name of the attribute, such as "ModelScaling", if all curves belong to a single one. Otherwise null.
    const char *attribute() const
    {
        // -1 stands for no type seen yet. With relations 4, 4 the name of relation 4 is returned;
        // with 4, 7 the second type ends the loop with null. An entry without types gives null,
        // too.
        int first = -1;
        for (const int type : types) {
            int relation, rule, component;
            VN_fcvGetRelInfo(type, &relation, &rule, &component);
            if (first >= 0 && relation != first)
                return nullptr;
            first = relation;
        }
        return first >= 0 ? VN_reldictGetRelName(&VN_RD, first) : nullptr;
    }
};

struct AnimatedElement {
    __VN_GrafNode *node;
    __VN_Elem *elem;
    int chapter, index;
};
} // namespace

static AnimatedElement animatedOf(__VN_GrafNode *node, const Curves &curves)
{
    AnimatedElement result = {node, nullptr, -1, -1};
    if (node && curves.areOf(*node))
        result.elem =
            vn_getDicInfoFromGrafnode(node, curves.menu, curves.choice, &result.chapter, &result.index);
    return result;
}

// Returns the elements of the selected objects, each once: a camera and its interest share one. Tells the user if there
// are none.
static std::vector<AnimatedElement> selectedOf(const Curves &curves, bool withMembers)
{
    std::vector<AnimatedElement> all;
    __VN_GrafNode *node = nullptr;
    while (VN_nextGrafnode(vn_currentGrafList(), &node)) {
        // Scene curves need no selection, so they are looked up from whatever nodes exist.
        // withMembers also accepts nodes that are not selected themselves but whose selected field
        // differs from VN_SELECTED_NOT.
        const bool isSelected = curves.areOfScene() || VN_grafNodeIsSelected(node) ||
                                (withMembers && node->selected != VN_SELECTED_NOT);
        const AnimatedElement animated = isSelected ? animatedOf(node, curves) : AnimatedElement{};
        // Compares elements, not nodes. The first node found stands for the element, so a camera
        // with both nodes selected gives one entry, which keeps an operation from running twice on
        // the same curves.
        if (animated.elem && std::ranges::none_of(all, [&](const AnimatedElement &each) {
                return each.elem == animated.elem;
            }))
            all.push_back(animated);
    }
    if (all.empty())
        displayStatusWarning("No valid element selected.");
    return all;
}

// ---- Showing curves in the editor

void vn_selectCurves(VN_Event *event)
{
    const Curves curves(event->value, event->code);
    const std::vector<AnimatedElement> all = selectedOf(curves, vn_selectsBranches);
    if (all.empty())
        return;
    // Done only after an element was found, so a command without a valid selection leaves the
    // curves in the editor as they are. With VN_clearSelectedFcv at 0, the new curves join those
    // already chosen.
    if (VN_clearSelectedFcv)
        VN_fcvScnglClear();

    int count = 0;
    for (const AnimatedElement &each : all) {
        curves.chooseInTable();
        count += vn_elemdictSelectElemAnim(vn_currentDict(), each.elem, each.chapter, each.index);
    }
    if (count)
        return VN_windowSetFcurveActive();
    // If all types belong to ModelScaling, the message reads "No valid ModelScaling fcurve found";
    // with mixed attributes it is "No valid fcurve found".
    const char *attribute = curves.attribute();
    VN_displayStatus(
        (std::string("No valid ") + (attribute ? attribute + std::string(" ") : "") + "fcurve found")
            .c_str());
}

// ---- Deleting curves

// The user may have drawn a path, or may need it again, so it stays in the scene.
static void tellPathsThatStay(std::vector<__VN_Model *> paths)
{
    // Drops the paths that something else still uses, not counting the hierarchy. This has to run
    // after the curves were deleted, otherwise the object that has just left the path would count
    // as a user.
    std::erase_if(paths, [](__VN_Model *path) {
        return VN_elemdictIsElemUsed(vn_elementOf(path), /*ignoreHierarchy=*/1);
    });
    if (!paths.empty())
        vn_printMessage(VN_SEVERITY_MESSAGE, "The path stays as a curve: \"%s\"%s", paths[0]->name,
                        vn_andMore(int(paths.size())).c_str());
}

void vn_resetCurves(VN_Event *event)
{
    const Curves curves(event->value, event->code);
    const std::vector<AnimatedElement> all = selectedOf(curves, /*withMembers=*/false);
    // A camera has a node for its position and one for its interest, and both can follow a path.
    std::unordered_multimap<const void *, VN_GrafType> nodeTypes;
    // selectedOf() keeps one node per element, so the other nodes with the same data are looked up
    // here by that data.
    for (const __VN_GrafNode *node : vn_nodes(vn_currentGrafList()))
        nodeTypes.emplace(node->data, node->type);
    std::vector<__VN_Model *> paths;
    const int opened = VN_historyOpenCluster();
    for (const AnimatedElement &each : all) {
        const auto [first, last] = nodeTypes.equal_range(each.node->data);
        for (auto nodeType = first; nodeType != last; ++nodeType) {
            // The slots must be read before the reset, which may empty them. A path shared by
            // several objects is listed once.
            __VN_Model **path = vn_pathSlot(each.node->data, nodeType->second);
            if (path && *path && std::ranges::find(paths, *path) == paths.end())
                paths.push_back(*path);
        }
        curves.chooseInTable();
        VN_elemdictResetElemAnim(vn_currentDict(), each.elem, each.chapter, each.index, VN_FREE_CURVES);
        if (__VN_Model *model = vn_modelOf(each.node))
            vn_dropUnusedRestGeometry(model);
        // The field of view and the distance of the projection plane determine each other, so the one that is still
        // animated has to set the other.
        if (each.chapter == chapters::cameras)
            VN_itemUpdate(each.chapter, each.index, VN_frameToSec(VN_frameCurrent));
    }
    if (opened)
        VN_historyCloseCluster();
    tellPathsThatStay(paths);
}

// ---- Copying from another object

// Returns why the curves can't be copied. Null: they can.
static const char *faultOfCopy(const AnimatedElement &to, const AnimatedElement &from, const Curves &curves)
{
    if (to.elem == from.elem)
        return "Cannot copy fcurve to self";

    const __VN_Model *model = vn_modelOf(to.node), *source = vn_modelOf(from.node);
    constexpr int COPY_DYNAMICS = 821;
    if (curves.menu == COPY_DYNAMICS && !(model && model->phyProps))
        return "Model has no physical properties, fcv not copied";
    if (model && source && to.chapter == chapters::lattices) {
        // Branch lattices are compared by nbBranchLat, others by nbNodeLat: a target with 8 keys
        // refuses the curves of a source with 12. types[0] exists, as areOf() has accepted both
        // nodes.
        const bool isBranch = curves.types[0] == VN_FCV_BRANCH_LATTICE_KEYS;
        if (isBranch ? model->nbBranchLat != source->nbBranchLat : model->nbNodeLat != source->nbNodeLat)
            return "Not copied: the numbers of lattice keys differ.";
    }
    return nullptr;
}

// Copies the curves of one picked object to the selected ones. A target that can't take them is
// reported and skipped, and the rest still get theirs.
void vn_copyCurves(VN_Event *event, int menu, int choice)
{
    const Curves curves(menu, choice);
    const auto hasCurves = [&](const __VN_GrafNode *node) { return curves.areOf(*node); };
    const AnimatedElement from =
        animatedOf(vn_pickForSelected(static_cast<__VN_Grafport *>(event->data), hasCurves), curves);
    if (!from.node)
        return vn_statusNothingPicked("object");
    if (!from.elem)
        return displayStatusWarning("The picked item can't have such f-curves.");

    VN_flashObject(from.node, /*unused=*/0);
    for (const AnimatedElement &to : selectedOf(curves, /*withMembers=*/false)) {
        if (const char *fault = faultOfCopy(to, from, curves)) {
            VN_displayStatusError(fault);
            continue;
        }
        curves.chooseInTable();
        // The call takes a single chapter for both elements, so they must be in the same one;
        // their indices may differ.
        if (to.chapter == from.chapter)
            VN_elemdictCopyElemAnim(vn_currentDict(), from.elem, to.elem, to.chapter, from.index, to.index);
        if (curves.areOfPlacement()) // held chains below the model follow it to its new place
            vn_invKinInvalidateFollowers(vn_modelOf(to.node));
    }
    VN_sceneRefresh();
}

static bool hasExpressions(__VN_Elem *elem)
{
    return VN_elemdictRelationCheck(vn_currentDict(), elem, VN_FORWARD, VN_REL_EXPRESSION_LINK,
                                    chapters::expressions);
}

// Counts the values of one element that the formulas of another element read.
static int countRead(const __VN_Elem *reader, const __VN_Elem *read, int chapter)
{
    int count = 0;
    vn_anyRelated(vn_currentDict(), reader, chapter,
                  [&](const __VN_Elem *other, const VN_ARelation &rel, int) {
                      count += other == read && rel.id == VN_REL_EXPRESSION_LINK;
                      // Returning false keeps the search going, so the callback can count all
                      // matching relations instead of stopping at the first.
                      return false;
                  });
    return count;
}

void vn_copyExpressions(VN_Event *event)
{
    const std::vector<__VN_GrafNode *> nodes = vn_selectedNodes();
    if (nodes.empty())
        return VN_displayStatusError("An item must be selected.");
    // Compares with the first selected node only. In a mixed selection, other nodes can still
    // differ from the picked one; the chapter test in the loop catches these.
    const auto isAlike = [&](const __VN_GrafNode *node) {
        return vn_kindOfNode(node->type) == vn_kindOfNode(nodes[0]->type);
    };
    __VN_GrafNode *picked = vn_pickForSelected(static_cast<__VN_Grafport *>(event->data), isAlike);
    int chapter, index;
    __VN_Elem *from = picked ? VN_elemdictFindElemFromGrafNode(picked, &chapter, &index) : nullptr;
    if (!from)
        return vn_statusNothingPicked("object");
    if (!hasExpressions(from))
        return VN_displayStatusError("Item picked has no expression");

    VN_flashObject(picked, /*unused=*/0);
    for (__VN_GrafNode *node : nodes) {
        int ownChapter, ownIndex;
        __VN_Elem *to = VN_elemdictFindElemFromGrafNode(node, &ownChapter, &ownIndex);
        if (!to || to == from)
            continue;
        if (ownChapter != chapter) {
            displayStatusWarning("Not copied: the picked item is of another type.");
            continue;
        }
        // Taken before the copy, because the target may have read values of the source already.
        // With 2 links before and 2 after, the plain message appears; with 3 after, the copied
        // formulas have brought a new link, and the user is told that they still depend on the
        // source.
        const int readBefore = countRead(to, from, chapter);
        const char *name = from->listNode->name, *ownName = to->listNode->name;
        if (VN_copyElemExpression(from, to, ownIndex, ownChapter))
            VN_displayStatus("Cycles detected while copying expressions");
        else if (countRead(to, from, chapter) > readBefore)
            vn_printMessage(VN_SEVERITY_STATUS,
                            "Expressions copied from %s to %s. They still read values of %s.", name, ownName,
                            name);
        else
            vn_printMessage(VN_SEVERITY_STATUS, "Expressions copied from %s to %s", name, ownName);
    }
    VN_sceneRefresh();
}
