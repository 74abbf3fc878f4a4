// Commands that link controls and obstacles to bodies, and show and remove these links. Controls are the icons of
// gravity, forces, wind, fans and nails; obstacles are solids.

#include <array>
#include <vector>

#include "core/anim/updlist.h"
#include "core/dialog/dialog.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/dynamic_constraint.h"
#include "core/kinematics/dynamics.h"
#include "core/kinematics/dynamics/body.h"
#include "core/kinematics/dynamics/segment.h"
#include "core/model/graflist.h"
#include "core/model/view.h"
#include "core/render/ray/space_tree.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/process.h"
#include "core/system/question.h"
#include "core/system/status.h"
#include "editor/kinematics/dynamic_link_commands.h"
#include "editor/ui/event.h"
#include "editor/ui/message_field.h"
#include "editor/view/pick.h"
#include "editor/view/refresh.h"
#include "platform/gl/gl.h"

// Flags of VN_refreshSystem()
static constexpr int AFTER_LINKS = VN_REFRESH_CLEAR | VN_REFRESH_GHOSTED | VN_REFRESH_BOTH | VN_REFRESH_SWAP;

void vn_doGetDynamicConstraint(int control)
{
    // The order is that of the numbers callers pass, so 3 gives a fan. Other numbers are ignored
    // and leave the selection alone.
    static constexpr VN_DynaConsType types[] = {VN_DYNCONS_GRAVITY, VN_DYNCONS_FORCE, VN_DYNCONS_WIND,
                                                VN_DYNCONS_FAN, VN_DYNCONS_NAIL};
    if (control < 0 || control >= int(std::size(types)))
        return;
    // The new control is to be the only thing selected, so the former selection goes first.
    vn_unselectAll();
    VN_dynaConstraintGet(types[control], /*select=*/1);
}

// Colours that highlight the two ends of a link, for VN_foolDisplay()
enum : int { BODY_HIGHLIGHT = 1, PICKED_HIGHLIGHT = 2 };

static void showNode(__VN_Model *model, int highlight)
{
    // A model without a node in the current list can't be drawn and is skipped silently.
    __VN_GrafNode *node = VN_findGlData(vn_currentGrafList(), model, VN_GRAF_ANY);
    if (node && !VN_standaloneRenderer)
        VN_foolDisplay(vn_currentGrafList(), /*bothBuffers=*/0, highlight, node);
}

// Keeps what showNode() has drawn on the screen for a moment.
static void pauseToShow()
{
    if (VN_standaloneRenderer)
        return;
    // showNode() draws into one buffer only, so nothing is seen before this swap. The callers
    // refresh afterwards to take the highlights away.
    gl::swapbuffers();
    vn_letUserLook(0.4f);
}

// ---- Linking

namespace
{
// A selected part of a body
struct Item {
    __VN_Model *model;
    __VN_Model *chain; // root of the joint's chain, or the model itself
    VN_SelectState selected;
};

// What linkOfIcon() or linkObstacle() decides and applyLink() carries out.
struct Link {
    VN_DynaConsType type;
    __VN_Model *target;
    bool toAllJoints; // links all joints of the target
};
} // namespace

static std::vector<Item> selectedItems()
{
    std::vector<Item> items;
    const VN_GrafList *list = vn_currentGrafList();
    for (const __VN_GrafNode *node : vn_nodes(list)) {
        __VN_Model *model = vn_modelOf(node), *chain = model;
        if (!model || (node->selected != VN_SELECTED_NODE && node->selected != VN_SELECTED_HEAD))
            continue;
        // Climbs to the first model that is no joint, or to a joint without a father. For a joint
        // below another joint below a null, this gives the null; for a solid, the model itself.
        while (chain->father && chain->type == VN_MODELTYPE_JOINT)
            chain = chain->father;
        // What counts as a body depends on the type: a null needs chnVars, a joint needs jntVars,
        // and a solid needs both and must not be moved by a chain. Other selected models are left
        // out silently.
        const bool isPhysical =
            model->type == VN_MODELTYPE_NULL ? model->chnVars != nullptr
            : model->type == VN_MODELTYPE_JOINT
                ? model->jntVars != nullptr
                : vn_modelIsSolid(model) && model->chnVars && model->jntVars && !vn_isMovedByChain(model);
        if (isPhysical)
            items.push_back({model, chain, node->selected});
    }
    return items;
}

// Gets how the icon acts on the item. Returns false if it can't, and tells the user.
static bool linkOfIcon(const Item &item, const __VN_Model *icon, Link &link)
{
    const bool isJoint = item.model->type == VN_MODELTYPE_JOINT;
    // Gravity goes to the root of the chain alone, while wind and fans go to each body in it.
    switch (icon->role) {
    case VN_ALGO_GRAVITY:
        link = {VN_DYNCONS_GRAVITY, item.chain, false};
        return true;
    case VN_ALGO_DEF_GRAVITY:
        link = {VN_DYNCONS_DEF_GRAVITY, item.chain, false};
        return true;
    case VN_ALGO_WIND:
        link = {VN_DYNCONS_WIND, item.chain, true};
        return true;
    case VN_ALGO_FAN:
        link = {VN_DYNCONS_FAN, item.chain, true};
        return true;
    case VN_ALGO_FORCE:
        // A root selected as a head passes the force to all its joints; a joint selected as a node
        // takes it alone. Any other selection leaves the target null.
        if (item.selected == VN_SELECTED_HEAD && item.model->type == VN_MODELTYPE_NULL)
            link = {VN_DYNCONS_FORCE, item.chain, true};
        else if (item.selected == VN_SELECTED_NODE && isJoint)
            link = {VN_DYNCONS_FORCE, item.model, false};
        else
            VN_displayStatusMessage("A Force can only constrain joints.");
        // The caller passes an empty link, so a target that is still null means that no case
        // applied.
        return link.target;
    case VN_ALGO_NAIL:
        if (isJoint)
            link = {VN_DYNCONS_NAIL, item.model, false};
        else
            VN_displayStatusMessage("A Nail can only constrain a joint.");
        return link.target;
    default:
        VN_displayStatusMessage("Use Nails for positional constraints.");
        return false;
    }
}

static bool linkBody(__VN_Model *target, const Link &link, __VN_Model *picked, int obstacleKind)
{
    // False means that the link was there before, which the user is told.
    const bool isNew = vn_dynaConstraintLink(target, link.type, picked, obstacleKind);
    if (!isNew)
        vn_printMessage(VN_SEVERITY_MESSAGE, "Constraint already exits !! Picked: %s", picked->name);
    return isNew;
}

static bool applyLink(const Link &link, __VN_Model *picked, int obstacleKind)
{
    // Collected with |=, so that each body gets its link even if an earlier one succeeded. The
    // result is true if at least one link is new.
    bool isLinked = false;
    if (link.toAllJoints)
        vn_eachBody(link.target,
                    [&](__VN_Model *body) { isLinked |= linkBody(body, link, picked, obstacleKind); });
    else
        isLinked = linkBody(link.target, link, picked, obstacleKind);
    if (isLinked)
        showNode(picked, PICKED_HIGHLIGHT);
    return isLinked;
}

// Links an obstacle to the item. isBranch: for a group, links all solids in it
static bool linkObstacle(const Item &item, __VN_Model *picked, int obstacleKind, bool isBranch)
{
    if (picked->type == VN_MODELTYPE_JOINT) {
        displayStatusWarning("Invalid control or obstacle.");
        return false;
    }
    // Relies on the icon roles forming one unbroken range, from gravity to nail. A null that is an
    // icon, or has nothing below it, can't be an obstacle.
    const bool isIcon = picked->role >= VN_ALGO_GRAVITY && picked->role <= VN_ALGO_NAIL;
    if (picked->type == VN_MODELTYPE_NULL && (isIcon || !picked->son)) {
        displayStatusWarning("Invalid obstacle.");
        return false;
    }
    if (picked->type == VN_MODELTYPE_NULL && !isBranch) {
        displayStatusWarning("This is a group: the middle button links what is in it.");
        return false;
    }

    const Link link = {VN_DYNCONS_OBSTACLE, item.chain, true};
    // The picked model is linked only if it is solid. With isBranch, the solids below it follow,
    // whether it is a group or a solid itself.
    bool isLinked = vn_modelIsSolid(picked) && applyLink(link, picked, obstacleKind);
    if (isBranch)
        for (__VN_Model *below = VN_modelNextSon(picked, nullptr); below;
             below = VN_modelNextSon(picked, below))
            if (vn_modelIsSolid(below))
                isLinked |= applyLink(link, below, obstacleKind);
    // The body is highlighted even if no link was added, so the user sees what the command was
    // about.
    showNode(item.chain, BODY_HIGHLIGHT);
    return isLinked;
}

static bool linkControl(const Item &item, __VN_Model *picked)
{
    // Must start out empty, because linkOfIcon() takes a null target to mean failure.
    Link link = {};
    if (!linkOfIcon(item, picked, link))
        return false;
    const bool isLinked = applyLink(link, picked, /*obstacleKind=*/0);
    showNode(link.target, BODY_HIGHLIGHT);
    return isLinked;
}

void vn_doDynamicControlLink(VN_Event *event, int linkKind, int obstacleKind)
{
    const __VN_GrafNode *node =
        event ? vn_pickForSelected(static_cast<__VN_Grafport *>(event->data)) : nullptr;
    if (!node)
        return vn_statusNothingPicked("object");

    __VN_Model *picked = vn_modelOf(node);
    const bool isBranch = event->code == gl::MIDDLEMOUSE;
    std::vector<Item> items = selectedItems();
    if (items.empty()) {
        displayStatusWarning("No valid item currently selected.");
        return;
    }
    const bool isObstacle = linkKind == VN_DYNCONS_OBSTACLE;
    // A joint passes here as an obstacle, and linkObstacle() then refuses it.
    if (!picked || (picked->type == VN_MODELTYPE_JOINT && !isObstacle)) {
        displayStatusWarning("Invalid control or obstacle.");
        return;
    }

    // A selected body may be picked as an obstacle for the others.
    if (isObstacle)
        std::erase_if(items, [=](const Item &item) {
            // Drops an item if the picked model is above its chain or below it, since nothing may
            // be its own obstacle. The remaining items are still linked.
            return VN_modelIsFather(item.chain, picked) || VN_modelIsFather(picked, item.chain);
        });
    if (items.empty())
        return displayStatusWarning("This selection would create a cycle");

    // Counts the items that got a new link, not the links. With three items, one of them linked
    // before, the message says 2.
    int linked = 0;
    for (const Item &item : items)
        linked += isObstacle ? linkObstacle(item, picked, obstacleKind, isBranch) : linkControl(item, picked);
    pauseToShow();
    if (isObstacle)
        VN_refreshSystem(nullptr, nullptr, AFTER_LINKS);
    else
        VN_sceneRefresh();
    if (linked > 0)
        vn_printMessage(VN_SEVERITY_MESSAGE, "Done. Linked to %s: %d", picked->name, linked);
}

// ---- Showing

static int showLinksOf(const __VN_Model *owner, bool obstacles)
{
    int count = 0;
    // The list mixes both kinds, and the comparison picks obstacles or everything else. Links to
    // models without a node in the current list are neither shown nor counted.
    for (const __VN_DynaConstrInfo *entry = owner->consList; entry; entry = entry->next)
        if (entry->model && (entry->type == VN_DYNCONS_OBSTACLE) == obstacles &&
            VN_findGlData(vn_currentGrafList(), entry->model, VN_GRAF_ANY)) {
            showNode(entry->model, PICKED_HIGHLIGHT);
            ++count;
        }
    return count;
}

static bool isWholeChain(const __VN_GrafNode *node, const __VN_Model *model)
{
    // Only a root that was selected as a head stands for all its joints; selected as a node, it
    // stands for itself.
    return node && node->selected == VN_SELECTED_HEAD && vn_isRootOfJoints(model) && model->chnVars;
}

int vn_doDynamicControlShow(int obstacles)
{
    const VN_GrafList *list = vn_currentGrafList();
    // Only the last selected node is looked at below, so a multiple selection is turned down.
    if (list && list->multiSelect) {
        VN_displayStatusMessage("Must be done in single mode.");
        return 0;
    }
    const __VN_GrafNode *node = list ? list->lastSelected : nullptr;
    const __VN_Model *model = vn_modelOf(node);
    if (!model) {
        displayStatusWarning("A model must be selected.");
        return 0;
    }

    int count = showLinksOf(model, obstacles);
    // Links can sit on single joints, as nails do, so a whole chain has to be searched joint by
    // joint.
    if (isWholeChain(node, model))
        vn_eachBody(model, [&](const __VN_Model *joint) { count += showLinksOf(joint, obstacles); });
    if (count == 0) {
        VN_displayStatusMessage(obstacles ? "No obstacle found for selected item."
                                          : "No control found for selected item.");
        return 0;
    }
    // Reached only if something was highlighted; otherwise there is nothing to look at or to
    // clear.
    pauseToShow();
    VN_refreshSystem(nullptr, nullptr, AFTER_LINKS);
    return count;
}

// ---- Removing

enum LinkGroup { CONTROLS, OBSTACLES, GRAVITIES };

static void relaxGroup(__VN_Model *owner, LinkGroup group)
{
    constexpr int OLD_OBSTACLE = 12; // in old scenes
    // Indexed by LinkGroup, so the rows must keep the order of that enum.
    static constexpr std::array<int, 4> types[] = {
        // rows with fewer types repeat one
        {VN_DYNCONS_FORCE, VN_DYNCONS_NAIL, VN_DYNCONS_WIND, VN_DYNCONS_FAN},
        {VN_DYNCONS_OBSTACLE, OLD_OBSTACLE, OLD_OBSTACLE, OLD_OBSTACLE},
        {VN_DYNCONS_GRAVITY, VN_DYNCONS_DEF_GRAVITY, VN_DYNCONS_GRAVITY, VN_DYNCONS_GRAVITY}};
    for (const int type : types[group])
        VN_conslistDispose(owner, VN_ONLY_TYPE, type);
}

static void relax(__VN_Model *model, LinkGroup group)
{
    const bool isRoot = model->type == VN_MODELTYPE_NULL, isSolid = vn_modelIsSolid(model);
    // Gravity is linked to the root of a chain or to a solid, so it is removed there and not from
    // a joint selected alone.
    if (group == CONTROLS && (isRoot || isSolid))
        relaxGroup(model, GRAVITIES);
    relaxGroup(model, group);
    // For a chain selected as a head, the links of its joints go too.
    if (isWholeChain(VN_findGlData(vn_currentGrafList(), model, VN_GRAF_ANY), model))
        vn_eachBody(model, [=](__VN_Model *joint) { relaxGroup(joint, group); });
}

static bool hasDefaultGravity(const __VN_Model *model)
{
    const __VN_DynaConstrInfo *entry = model->consList;
    while (entry && entry->type != VN_DYNCONS_DEF_GRAVITY)
        entry = entry->next;
    return entry;
}

void vn_doDynamicControlRelax(int obstacles)
{
    const VN_GrafList *list = vn_currentGrafList();
    if (__VN_Model *model = list && list->lastSelected ? vn_modelOf(list->lastSelected) : nullptr) {
        // Must be read before relax(), which may remove it. Removing obstacles leaves gravity
        // alone, so the message can only follow the removal of controls.
        const bool hadDefaultGravity = hasDefaultGravity(model);
        relax(model, obstacles ? OBSTACLES : CONTROLS);
        if (hadDefaultGravity && !hasDefaultGravity(model))
            VN_displayStatusMessage("Gravity is off, too: \"Link\" and its arrow restore it.");
    }
}

int vn_dynamicEnvelopPrepare(__VN_Model *model)
{
    // Asks only if there is a simulation to lose. Ok is answer 0; any other answer returns before
    // something is removed. The model must have chnVars.
    if (model->chnVars->simExist && vn_dialogAskLoss("Simulation for this item will be lost.", "",
                                                     "Delete anyway ?", "Ok", "Cancel") != 0)
        return 0;

    VN_dynaSimulationDispose(model, VN_BACK_TO_ANIMATION);
    VN_dynaTransitionCrvDispose(model);
    // Both groups are removed, and CONTROLS takes gravity with it for a root or a solid. The user
    // isn't told about that here, unlike in vn_doDynamicControlRelax().
    relax(model, OBSTACLES);
    relax(model, CONTROLS);
    return 1;
}
