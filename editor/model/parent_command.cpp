// The commands that join models into hierarchies and cut them from their parents.

#include <algorithm>
#include <string>
#include <vector>

#include "core/anim/element_anim/element_relations.h"
#include "core/anim/expression.h"
#include "core/anim/fcurve_types.h"
#include "core/anim/updlist.h"
#include "core/anim/updlist/many_followers.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/deform/envelope.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/constraint.h"
#include "core/kinematics/dynamics.h"
#include "core/matter/own_looks.h"
#include "core/model/current_scene.h"
#include "core/model/edited_models.h"
#include "core/model/graflist/display_triangles.h"
#include "core/model/graflist/shown_model.h"
#include "core/model/history.h"
#include "core/model/instance.h"
#include "core/model/model.h"
#include "core/model/parenting.h"
#include "core/model/scene_valid.h"
#include "core/model/schematic.h"
#include "core/model/view.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/question.h"
#include "core/system/status.h"
#include "editor/deform/envelope.h"
#include "editor/model/commands.h"
#include "editor/ui/canvas.h"
#include "editor/view/pick.h"
#include "platform/gl/gl.h"

bool vn_nullMakesSurface(const __VN_Model *model)
{
    // A null pointer, a model of another type and a model without an element all end up as a null
    // elem, for which the loop finds nothing.
    const __VN_Elem *elem = model && model->type == VN_MODELTYPE_NULL ? vn_elementOf(model) : nullptr;
    for (const int relation : {VN_REL_EXTRUDED_SURFACE, VN_REL_REVOLVED_SURFACE})
        if (elem &&
            !vn_relationTargets(vn_currentDict(), elem, VN_RELGR_GEOM, relation, chapters::models).empty())
            return true;
    return false;
}

// The result is false in every case, so that a check can show its reason and refuse in a single
// return statement. Commands that only want the message ignore it.
static bool refuse(const char *reason, int severity = VN_SEVERITY_WARNING)
{
    VN_statusDisplayMessage(reason, severity);
    return false;
}

// ---- Whether models may be joined

// Asks before a hierarchy is changed that other scenes use, too.
static bool mayChangeShared(__VN_Model *model, const char *consequence)
{
    // The flag is read at the root, so callers may pass any model of the hierarchy. Without a root
    // element, or if it isn't shared, the change is allowed without a question. Otherwise only
    // answer 1, the second button, allows it.
    const __VN_Elem *root = vn_elementOf(VN_modelRoot(model));
    return !root || !root->shared ||
           VN_dialogRequest2("The parent root model is designated as SHARED.", consequence,
                             "problems to other scenes that use it.", "Cancel", "Continue") == 1;
}

static bool physicsAllow(__VN_Model *father, __VN_Model *child)
{
    // Only 1 allows the join. 0 is explained to the user here, and any other value refuses without
    // a message from this function.
    const int allowed = VN_dynaPhyPropsValidateParent(father, child);
    if (allowed == 0)
        VN_dialogRequest("This operation would lead to", "an inconsistent configuration of",
                         "physical properties.", "Ok");
    return allowed == 1;
}

static bool mayJoin(__VN_Model *father, __VN_Model *child)
{
    // The refusals that no answer can change come first. The user is asked about a shared
    // hierarchy only if these have passed.
    if (vn_nullMakesSurface(father))
        return refuse("Can't add to a hierarchy when it is in relation.");
    if (vn_instanceCheckCycle(father, child, nullptr)) {
        VN_dialogRequest("This operation would lead to an inconsistent",
                         "configuration of instantiation properties.",
                         "An instance cannot be a child of its master.", "Ok");
        return false;
    }
    return mayChangeShared(father, "Adding nodes to this hierarchy might induce");
}

bool vn_modelMayJoin(__VN_Model *father, __VN_Model *child)
{
    // The physical properties are checked only after mayJoin has agreed. Callers run this before
    // they change the parent, because a refusal doesn't undo anything.
    return mayJoin(father, child) && physicsAllow(father, child);
}

// ---- Effects of a new child on skins and skeletons

static bool isSimplePart(const __VN_Model *child)
{
    // Nulls and plain geometry count if they have no role. Other types, such as joints, don't, so
    // below a skin that isn't rigid they are taken as skeleton parts instead of being offered as
    // parts of the envelope.
    switch (child->type) {
    case VN_MODELTYPE_NULL:
    case VN_MODELTYPE_PATCH:
    case VN_MODELTYPE_MESH:
    case VN_MODELTYPE_SPLINE:
    case VN_MODELTYPE_NURBS_CURVE:
    case VN_MODELTYPE_NURBS_SURFACE:
        return !child->role;
    default:
        return false;
    }
}

static bool isSkeleton(const __VN_Model *model)
{
    return model->envRole == VN_ENV_ROOT_CHAIN || model->envRole == VN_ENV_SKEL ||
           model->envRole == VN_ENV_ROOT_GLOBAL || model->envRole == VN_ENV_ROOT_LOCAL;
}

// Runs after the child has got its new father. A joint gets a role of its own if it has none.
// Below a skin or a rigid part, the child becomes a part of the envelope if the user agrees, or
// else it is handled as skeleton, depending on its type and role.
static void joinEnvelope(__VN_Model *father, __VN_Model *child)
{
    const bool isSkinPart = vn_modelIsSkin(father) || father->envRole == VN_ENV_RIGID;
    if (father->type == VN_MODELTYPE_JOINT) {
        if (!father->envRole)
            father->envRole = VN_ENV_PARENT;
        // Tested apart from the envelope role, so a dynamic chain is updated whether or not the
        // joint had a role before.
        if (father->role == VN_ALGO_DYN_CHAIN)
            VN_dynaGeometryUpdate(father);
    } else if (isSkinPart && !child->envRole && (father->envRole == VN_ENV_RIGID || isSimplePart(child))) {
        // Answering "No" leaves the child out of the envelope. It isn't tried as a skeleton part
        // in the next branch, since that belongs to the same if chain.
        if (VN_dialogRequest2("The parent model is an envelope.", "Do you want the selected child to become",
                              "part of this envelope?", "No", "Yes") == 1)
            VN_envelopAddNewParts(father, child);
    } else if (isSkinPart) {
        VN_envelopAddNewSkelParts(father, child);
    }
    // Not part of the chain above: a father that is a joint reaches this too, provided that it has
    // envelope data and one of the four skeleton roles.
    if (father->envInfo && isSkeleton(father))
        VN_envelopAddNewSkelParts(father, child);
}

// ---- Effects on keys

static bool isPlacement(int curve)
{
    // Relies on the order of the curve constants: everything numbered from scaling X to rotation Z
    // counts, and so does everything from translation X to Z. A constant inserted inside these
    // ranges would become placement, too.
    return (curve >= VN_FCV_MODEL_SCALING_X && curve <= VN_FCV_MODEL_ROTATION_Z) ||
           (curve >= VN_FCV_MODEL_TRANSLATION_X && curve <= VN_FCV_MODEL_TRANSLATION_Z);
}

static bool isPlacedByFormula(const __VN_Model *model)
{
    VN_ElemDict *dict = vn_currentDict();
    const __VN_Elem *elem = vn_elementOf(model);
    return elem && vn_anyRelated(dict, elem, chapters::expressions,
                                 [](const __VN_Elem *, const VN_ARelation &rel, int) {
                                     // The id has to be tested before the cast, because only the
                                     // data of an expression link is read as VN_ExprRelData. Other
                                     // relations give null and don't count.
                                     const auto *driven = rel.id == VN_REL_EXPRESSION_LINK
                                                              ? static_cast<const VN_ExprRelData *>(rel.data)
                                                              : nullptr;
                                     return driven && isPlacement(driven->fcvType);
                                 });
}

bool vn_hasPlacementKeys(const __VN_Model *model)
{
    VN_ElemDict *dict = vn_currentDict();
    const __VN_Elem *elem = vn_elementOf(model);
    return elem && vn_anyCurve(dict, elem, [](const fcurve *curve) { return isPlacement(curve->type); });
}

bool vn_isKeyedBelowParent(const __VN_Model *model)
{
    // Keys and formulas both supply values relative to the parent. After a change of parent the
    // same values mean another place, which is why the user is told about them.
    return vn_hasPlacementKeys(model) || isPlacedByFormula(model);
}

static bool hasPartPlacedByFormula(__VN_Model *branch)
{
    // Starts with the branch itself and goes on through its descendants until one matches or none
    // is left. The pointer converts to the result, so null means false.
    __VN_Model *part = branch;
    while (part && !isPlacedByFormula(part))
        part = VN_modelNextSon(branch, part);
    return part;
}

// During a command, models have the user's values. Formulas that start from these have to change the new ones, too, or
// the models would jump until the next frame is shown.
static void runFormulas(const std::vector<__VN_Model *> &moved)
{
    // One update serves all moved models, so call this after the last of them has its new parent.
    // Without a formula on any placement below them, it is skipped.
    if (std::ranges::any_of(moved, hasPartPlacedByFormula))
        vn_updateAfterPlacing();
}

// Whether formulas of other objects may read the values of its placement, which are relative to the parent
static bool isReadByFormula(const __VN_Model *model)
{
    const __VN_Elem *elem = vn_elementOf(model);
    // The number of groups has to be checked before the group is indexed, since an element may
    // have fewer. Links from the model to itself, with the same chapter and index, don't count as
    // other objects.
    if (elem && elem->backward.nbGroups > VN_RELGR_TRANSFO)
        for (const VN_ARelation &relation : vn_relations(elem->backward.groups[VN_RELGR_TRANSFO]))
            if (relation.id == VN_REL_EXPRESSION_LINK &&
                (relation.chapter != chapters::models || relation.elem != elem->index))
                return true;
    return false;
}

// Names just the first model that fits each warning, so at most two messages appear however many
// were moved. An empty list gives none. A null father stands for the world, as after a cut.
static void tellChangedValues(const std::vector<__VN_Model *> &children, const __VN_Model *father)
{
    const std::string space = father ? "\"" + std::string(father->name) + "\"" : "the world";
    if (const auto read = std::ranges::find_if(children, isReadByFormula); read != children.end())
        vn_printMessage(VN_SEVERITY_WARNING, "Formulas now read \"%s\" relative to %s.", (*read)->name,
                        space.c_str());
    if (const auto keyed = std::ranges::find_if(children, vn_isKeyedBelowParent); keyed != children.end())
        vn_printMessage(VN_SEVERITY_WARNING, "Keys of \"%s\" are now relative to %s.", (*keyed)->name,
                        space.c_str());
}

// ---- Parent

// Returns the looks of all visible parts of a branch.
static std::vector<std::vector<vn_Look>> looksIn(__VN_Model *branch)
{
    // The looks are listed in the order of the walk. Comparing two such lists tells whether a
    // branch changed only if its parts and their order stayed the same in between. Instances are
    // included even if they have no surface themselves.
    std::vector<std::vector<vn_Look>> looks;
    for (__VN_Model *part = branch; part; part = VN_modelNextSon(branch, part))
        if (vn_modelHasSurface(part) || part->role == VN_ALGO_INSTANCE)
            looks.push_back(vn_looksOf(part));
    return looks;
}

static void join(__VN_GrafNode *father, __VN_GrafNode *child)
{
    // The history is saved while the child still has its old place. The envelope step comes last,
    // as it works on models that are already joined.
    VN_modelSaveHistoryParenting(child, father, VN_SAVE_JOIN);
    VN_modelCreateParent(father, child, VN_KEEP_SELECTION);
    joinEnvelope(vn_modelOf(father), vn_modelOf(child));
}

// Joins the hierarchies of these models to the father. Returns the roots that were joined.
static std::vector<__VN_Model *> joinAll(VN_GrafList *list, __VN_Model *father,
                                         const std::vector<__VN_Model *> &models)
{
    std::vector<__VN_Model *> joined;
    const __VN_Model *recoloured = nullptr;
    for (__VN_Model *model : models) {
        // Whole hierarchies are joined, whichever part was selected. If a and b have the same root
        // r, a brings r below the father. For b, the root is then that of the father, so b is
        // skipped with a message.
        __VN_Model *child = VN_modelRoot(model);
        if (VN_modelRoot(father) == child) {
            refuse(model == father
                       ? "A model can't be its own parent."
                       : "These objects are already in the same hierarchy. \"Cut\" takes one out of it.");
            continue;
        }
        // Unlike the case above, a refusal here ends the loop. Models joined before it stay joined
        // and are returned.
        if (!vn_modelMayJoin(father, child))
            break;
        // Has to be taken before the join, as it is compared with the looks below the new father.
        // If several branches change, the warning names the last one.
        const std::vector<std::vector<vn_Look>> looks = looksIn(child);
        join(VN_findGlData(list, father, VN_GRAF_MODEL), VN_findGlData(list, child, VN_GRAF_MODEL));
        joined.push_back(child);
        if (looks != looksIn(child))
            recoloured = child;
    }
    // If nothing was joined, the user's selection stays as it is.
    if (!joined.empty())
        vn_graflistSelectFather(list, VN_findGlData(list, father, VN_GRAF_MODEL));
    if (recoloured)
        vn_printMessage(VN_SEVERITY_WARNING, "\"%s\" looks different below \"%s\".", recoloured->name,
                        father->name);
    tellChangedValues(joined, father);
    return joined;
}

// The list must not be empty, because its first entry is read. All its models must have the same
// father, since the followers are collected for that one only.
static void showJoined(const std::vector<__VN_Model *> &joined)
{
    VN_schemComputeHierarchiesBBox(vn_currentDict());
    VN_cleanUpGlist(/*onlySelected=*/1);
    const vn_ManyFollowers sons(vn_currentDict(), {vn_elementOf(joined[0]->father)});
    const auto closesCycle = [&](const __VN_Model *model) {
        __VN_Elem *elem = vn_elementOf(model);
        return elem && vn_elemdictClosesCycle(&VN_RD, vn_currentDict(), elem, &sons);
    };
    // The cycle is reported but not undone. The join stays in the scene until the user cuts the
    // model.
    if (std::any_of(joined.begin(), joined.end(), closesCycle))
        VN_dialogRequest("A dependancy cycle was created.", "PLEASE CUT THE MODEL!!!", "", "Ok");
}

// Returns the selected models. If a whole chain is selected, only the part that the user clicked counts.
static std::vector<__VN_Model *> selectedModels(VN_GrafList *list)
{
    std::vector<__VN_Model *> models;
    // The last clicked node decides between the whole chain and one of its parts. It counts only
    // if it is a skeleton part and differs from the selected head.
    const __VN_Model *last = vn_modelOf(list->lastSelected);
    for (const __VN_GrafNode *node : vn_nodes(list)) {
        if (!VN_grafNodeIsSelected(node))
            continue;
        if (node->selected == VN_SELECTED_HEAD && last && last != vn_modelOf(node) &&
            vn_modelIsSkeletonPart(last)) {
            // Replaces everything collected so far, including models found before the head. The
            // loop ends right after the selection is cleared, as its remaining tests would read
            // the cleared state.
            models = {const_cast<__VN_Model *>(last)};
            VN_clearSelection();
            break;
        }
        models.push_back(vn_modelOf(node));
    }
    return models;
}

// Creates a null as the father of the picked models.
static std::vector<__VN_Model *> joinToNull(VN_GrafList *list, __VN_Model *child)
{
    __VN_Model *null = VN_modelAllocate("null");
    // The node is null if either the allocation or the adding failed, so one test below covers
    // both, and what was allocated is disposed of.
    __VN_GrafNode *node = null ? VN_graflistAddData(list, null, VN_GRAF_MODEL, VN_ADD_SELECTED) : nullptr;
    if (!node) {
        VN_modelDispose(&null, VN_WITHOUT_BROTHERS);
        return {};
    }
    // The null is already in the list at this point, so a refusal has to remove its node again.
    if (!vn_modelMayJoin(null, child)) {
        VN_graflistDeleteGrafnode(list, node);
        return {};
    }
    // The result tells whether this call opened the cluster. If one was open already, it is left
    // for its owner to close.
    const int opened = VN_historyOpenCluster();
    // Adding the null is recorded before the join, which saves the null's node as the new father.
    vn_grafnodeSaveHistoryAdd(node);
    join(node, VN_findGlData(list, child, VN_GRAF_MODEL));
    vn_graflistSelectFather(list, node);
    if (opened)
        VN_historyCloseCluster();
    // The caller passes a root, so this matches joinAll, which returns the joined roots.
    return {child};
}

void VN_doFather(VN_Event *event)
{
    VN_GrafList *list = vn_currentGrafList();
    if (!event || !list)
        return;

    // The left button picks a child for the one selected model. Any other button picks the father
    // for all selected models.
    const bool picksChild = event->code == gl::LEFTMOUSE;
    const int selected = VN_graflistCountSelected(list, nullptr);
    // Checked before anything changes, so a single selected item without a model stops the whole
    // command.
    for (const __VN_GrafNode *node : vn_nodes(list))
        if (VN_grafNodeIsSelected(node) && !vn_modelOf(node)) {
            refuse("Some selected item cannot be part of a hierarchy");
            return;
        }
    // With the left button an empty selection is allowed, because a new null then becomes the
    // father.
    if (selected == 0 && !picksChild) {
        refuse("Select at least one model", VN_SEVERITY_MESSAGE);
        return;
    }

    const std::vector<__VN_Model *> models = selectedModels(list);
    if (picksChild && models.size() > 1) {
        refuse("Only one model can be selected as a parent");
        return;
    }
    const __VN_GrafNode *pickedNode = vn_pickForSelected(static_cast<__VN_Grafport *>(event->data));
    __VN_Model *picked = vn_modelOf(pickedNode);
    if (!picked) {
        refuse("You must pick a model.");
        return;
    }

    const vn_HistoryStep step; // joining and its effects on skins are one step
    // With a and b selected and c picked by another button, the hierarchies of a and b go below c.
    // With the left button and only a selected, that of c goes below a. With nothing selected, a
    // new null is put above the root of c.
    const std::vector<__VN_Model *> joined = !picksChild      ? joinAll(list, picked, models)
                                             : models.empty() ? joinToNull(list, VN_modelRoot(picked))
                                                              : joinAll(list, models[0], {picked});
    // showJoined reads the first entry, so an empty result must not reach it. The formulas run
    // first, so that the boxes are computed from the final placement.
    if (!joined.empty()) {
        runFormulas(joined);
        showJoined(joined);
    }
    vn_checkScene();
}

// ---- Cut

// Whether ancestors or a skeleton deform the model
static bool isBentByOthers(const __VN_Model *model)
{
    return model->latdep != model || vn_modelIsSkin(model);
}

void VN_cutSelected()
{
    // Only nodes of type VN_GRAF_SUBMODEL are taken, so other selected nodes are ignored. They are
    // collected first, so that no cut happens while the list is being walked.
    VN_GrafList *list = vn_currentGrafList();
    std::vector<__VN_Model *> models;
    for (const __VN_GrafNode *node : vn_nodes(list))
        if (node->type == VN_GRAF_SUBMODEL && VN_grafNodeIsSelected(node))
            models.push_back(vn_modelOf(node));
    if (models.empty()) {
        refuse("Select what is to be cut without its parent.");
        return;
    }

    const int opened = VN_historyOpenCluster();
    std::vector<__VN_Model *> cut;
    const __VN_Model *straightened = nullptr;
    // A declined question or a failed cut ends the loop, but earlier cuts stay. The steps after
    // the loop still run for those.
    for (__VN_Model *model : models) {
        if (!mayChangeShared(model, "Cutting nodes from this hierarchy might induce"))
            break;
        char reason[256] = "";
        // Both values describe the state before the cut. The former father is needed afterwards to
        // keep what was inherited, and wasBent to notice a lost deformation.
        __VN_Model *father = model->father;
        const bool wasBent = isBentByOthers(model);
        if (!VN_modelCut(VN_findGlData(list, model, VN_GRAF_MODEL), reason)) {
            refuse(reason);
            break;
        }
        // Keeps the first model that was deformed before the cut and no longer is, so the user
        // gets one message for the whole command.
        if (!straightened && wasBent && !isBentByOthers(model))
            straightened = model;
        vn_keepInherited(model, father, /*copies=*/true);
        cut.push_back(model);
    }
    if (opened)
        VN_historyCloseCluster();
    // Runs once for all models that were cut, after each has lost its parent.
    runFormulas(cut);
    if (straightened)
        vn_printMessage(VN_SEVERITY_WARNING, "\"%s\" has its own shape again.", straightened->name);
    tellChangedValues(cut, nullptr);
    VN_cleanUpGlist(/*onlySelected=*/0);
}
