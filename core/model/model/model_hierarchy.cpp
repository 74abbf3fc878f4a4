/*
 * Keeps models in trees through father, first-son and brother links, and changes those links at
 * two levels. VN_modelCreateParentship and VN_modelCutFather alter the bare links and the lastSon
 * shortcut. The scene operations take nodes of the graf list and wrap these two with matrix
 * compensation, dependency updates, change marks and the matching change to the list. The order
 * inside them matters, because some steps must still see the old links and others need the new
 * ones. The walks rely on father links agreeing with son and brother links, which
 * VN_modelHierarchyFault verifies.
 */
#include <cstring>
#include <unordered_set>

#include "core/construction/surface_frame.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/sceneelem.h"
#include "core/database/settings.h"
#include "core/deform/envelope.h"
#include "core/deform/metaball.h"
#include "core/kinematics/dynamics.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/parenting.h"
#include "core/model/scene_valid.h"
#include "core/model/schematic.h"
#include "core/model/transform.h"

// Links

static void rememberLastSon(__VN_Model *father, __VN_Model *son)
{
    // The two pointers form a one-to-one pair, so both former partners are released before the new
    // pair is made. Otherwise a father could keep a lastSon that no longer points back to it.
    if (father->lastSon)
        father->lastSon->lastSonOf = nullptr;
    if (son->lastSonOf)
        son->lastSonOf->lastSon = nullptr;

    father->lastSon = son;
    son->lastSonOf = father;
}

// A model without sons can't be an ancestor, so appending to a long chain needs no walk up to its root.
static bool wouldCloseCircle(__VN_Model *father, __VN_Model *son)
{
    return son == father || (son->son && VN_modelIsFather(son, father));
}

// Appends the son behind the last brother and returns 1, or returns 0 with nothing changed if a
// model is null, the son already has a father, or the link would close a circle. The son's own
// brother link isn't cleared here, so the caller must pass a son without brothers.
int VN_modelCreateParentship(__VN_Model *father, __VN_Model *son)
{
    if (!father || !son || son->father || wouldCloseCircle(father, son))
        return 0;

    // Starts at the son that was linked last, which saves a walk over all brothers. If the chain of brothers was
    // rebuilt by hand, it starts at the first son.
    __VN_Model *last = father->lastSon;
    if (!father->son || !last || last->father != father)
        last = father->son;
    while (last && last->brother)
        last = last->brother;

    (last ? last->brother : father->son) = son;
    son->father = father;
    rememberLastSon(father, son);
    return 1;
}

// Goes from the model itself up to the root, so it has to run while the father links still stand.
// Null is accepted and does nothing.
static void touchMetaSystems(__VN_Model *model)
{
    for (; model; model = model->father)
        if (model->type == VN_MODELTYPE_META_SYSTEM && model->definition)
            VN_metaballTouch(/*ball=*/nullptr, static_cast<VN_MetaSystem *>(model->definition));
}

// Needs a model with a father. The place in the graf list only gives a guess, which counts only if
// its links confirm it; otherwise the sons are walked from the first. Returns null for the first
// son.
static __VN_Model *brotherBefore(__VN_Model *model)
{
    // Nodes of sons that were added one by one lie in reverse order, so the previous brother is probably the node
    // behind the branch.
    const __VN_GrafNode *node = VN_findGlData(vn_currentGrafList(), model, VN_GRAF_MODEL);
    // Takes nbSub + 1 steps: with nbSub 2, left runs 2, 1, 0 and node moves three places on.
    for (int left = node ? node->nbSub : 0; node && left >= 0; --left)
        node = node->next;
    __VN_Model *beside = vn_modelOf(node);
    if (beside && beside->father == model->father && beside->brother == model)
        return beside;

    __VN_Model *previous = nullptr;
    for (__VN_Model *son = model->father->son; son && son != model; son = son->brother)
        previous = son;
    return previous;
}

void VN_modelCutFather(__VN_Model *model)
{
    if (!model)
        return;

    // This and VN_envelopCut come before the unlinking, while the ancestors can still be reached
    // from the model.
    touchMetaSystems(model);
    __VN_Model *father = model->father;
    if (!father)
        return;
    VN_envelopCut(model);

    __VN_Model *previous = brotherBefore(model);
    (previous ? previous->brother : father->son) = model->brother;

    // The shortcut moves to the previous brother, or stays null if the model was the only son.
    if (father->lastSon == model) {
        model->lastSonOf = nullptr;
        father->lastSon = nullptr;
        if (previous)
            rememberLastSon(father, previous);
    }
    model->father = nullptr;
    model->brother = nullptr;
}

// Walks

__VN_Model *VN_modelRoot(__VN_Model *model)
{
    while (model && model->father)
        model = model->father;

    return model;
}

// Visits a model before its sons and isn't bound to a branch: after the last descendant it climbs
// on to the brothers of ancestors. Returns null once no ancestor has a further brother.
__VN_Model *VN_modelNextNode(__VN_Model *model)
{
    if (!model)
        return nullptr;
    if (model->son)
        return model->son;

    while (model && !model->brother)
        model = model->father;

    return model ? model->brother : nullptr;
}

// Steps through the descendants of root, starting with current null and ending with null. For a
// root with sons A and B, where A has a son C, it gives A, C, B. The climb stops at root, so the
// brothers of root are never visited.
__VN_Model *VN_modelNextSon(__VN_Model *root, __VN_Model *current)
{
    if (!root)
        return nullptr;
    if (!current || current == root)
        return root->son;
    if (current->son)
        return current->son;

    while (current && current != root && !current->brother)
        current = current->father;

    return current && current != root ? current->brother : nullptr;
}

int VN_modelNbSubModels(__VN_Model *model)
{
    int count = 0;
    for (__VN_Model *son = VN_modelNextSon(model, nullptr); son; son = VN_modelNextSon(model, son))
        ++count;

    return count;
}

// A model counts as its own father here, so equal arguments give 1. A null candidate gives 0.
int VN_modelIsFather(__VN_Model *candidate, __VN_Model *model)
{
    while (model && model != candidate)
        model = model->father;

    return model != nullptr;
}

static int depth(__VN_Model *model)
{
    int levels = 0;
    for (; model; model = model->father)
        ++levels;

    return levels;
}

// The deeper model is first raised to the level of the other: with depths 4 and 2, a climbs twice
// and b stays. Then both climb together. In separate trees they reach null at the same step, so
// the result is null. If one is an ancestor of the other, that one is returned.
__VN_Model *VN_modelCommonAncestor(__VN_Model *a, __VN_Model *b)
{
    if (!a || !b)
        return nullptr;

    const int depthA = depth(a), depthB = depth(b);
    for (int i = depthA; i > depthB; --i)
        a = a->father;
    for (int i = depthB; i > depthA; --i)
        b = b->father;

    while (a != b) {
        a = a->father;
        b = b->father;
    }
    return a;
}

// The search begins at the model and, as VN_modelNextNode does, continues past its branch. Models
// without a name are skipped.
__VN_Model *VN_modelNodeFindByName(__VN_Model *model, const char *name)
{
    if (!name)
        return nullptr;

    while (model && !(model->name && strcmp(model->name, name) == 0))
        model = VN_modelNextNode(model);

    return model;
}

// Finds the nearest ancestor that isn't selected; the selection of the starting node itself isn't
// looked at. If it returns 0, ancestor is left unwritten.
int VN_modelUnselectedParent(__VN_GrafNode *node, __VN_GrafNode **ancestor)
{
    VN_GrafList *list = vn_currentGrafList();
    if (!node || !ancestor || !list)
        return 0;

    for (__VN_Model *model = vn_modelOf(node); model; model = model->father) {
        __VN_GrafNode *father = model->father ? VN_findGlData(list, model->father, VN_GRAF_MODEL) : nullptr;
        if (!father)
            return 0;
        if (father->selected == VN_SELECTED_NOT) {
            *ancestor = father;
            return 1;
        }
    }
    return 0;
}

const char *VN_modelHierarchyFault(__VN_Model *root)
{
    if (!root)
        return nullptr;

    // A model that is met twice is a fault, since a link that leads back would make all loops endless.
    std::unordered_set<const __VN_Model *> met;
    // Both links are checked before the walk follows them, since VN_modelNextSon climbs back
    // through father and a wrong one would lead it out of the branch.
    for (__VN_Model *model = root; model; model = VN_modelNextSon(root, model)) {
        if (!met.insert(model).second)
            return "a model is linked twice";
        if (model->son && model->son->father != model)
            return "a son names another father";
        if (model != root && model->brother && model->brother->father != model->father)
            return "brothers name different fathers";
    }
    return nullptr;
}

// Cutting a node of the scene

static bool inModellingRelation(__VN_Model *model)
{
    VN_ElemDict *dict = vn_currentDict();
    __VN_Elem *elem = vn_elementOf(model);
    if (!elem)
        return false;

    for (int id : {VN_REL_EXTRUDED_SURFACE, VN_REL_REVOLVED_SURFACE})
        if (VN_elemdictRelationCheck(dict, elem, VN_FORWARD, id, chapters::models) ||
            VN_elemdictRelationCheck(dict, elem, VN_BACKWARD, id, chapters::models))
            return true;

    return false;
}

bool vn_modelHasBodies(__VN_Model *model)
{
    if (model->phyProps)
        return true;
    for (__VN_Model *son = VN_modelNextSon(model, nullptr); son; son = VN_modelNextSon(model, son))
        if (son->phyProps)
            return true;

    return false;
}

// Returns the first reason that applies, or null if the cut is allowed.
static const char *whyNotCut(__VN_Model *model, __VN_GrafNode *node)
{
    if (model->type == VN_MODELTYPE_JOINT || vn_modelIsEffector(model))
        return "A part of a chain cannot be cut";

    if (const char *refusal = vn_dynaDeleteRefusal(model, node->selected))
        return refusal;

    if (model->father && model->father->type == VN_MODELTYPE_NULL && inModellingRelation(model))
        return "Can't cut a part of a hierarchy that is in relation.";

    return nullptr;
}

int VN_modelCut(__VN_GrafNode *node, char *reason)
{
    __VN_Model *model = vn_modelOf(node);
    if (!model)
        return 0;

    if (const char *refusal = whyNotCut(model, node)) {
        if (reason)
            strcpy(reason, refusal);
        return 0;
    }

    // The history is saved before the cut, while the father can still be read from the model.
    VN_modelSaveHistoryParenting(
        node, model->father ? VN_findGlData(vn_currentGrafList(), model->father, VN_GRAF_MODEL) : nullptr,
        VN_SAVE_CUT);
    vn_modelCutFromFather(node);
    vn_checkScene();
    return 1;
}

void vn_modelCutFromFather(__VN_GrafNode *node)
{
    __VN_Model *model = vn_modelOf(node);
    VN_GrafList *list = vn_currentGrafList();
    // Kept for the steps after VN_modelCutFather, which clears the link.
    __VN_Model *father = model->father;
    const vn_KeepSurfaceFrames frames(model);
    VN_dynaPhyPropsSetNewRoot(model);
    // Marked before the cut, so that the root found is still the old one and the former hierarchy
    // is covered too.
    vn_modelMarkHierarchyChanged(model);
    touchMetaSystems(father);

    if (VN_hrchCpst && father)
        VN_modelCompensateCuttingMatrix(model, father);
    VN_modelCutFather(model);

    if (model->latdep != model) // branch deformers of ancestors no longer act on the branch
        VN_modelUpdateDependency(model, nullptr);

    vn_modelUpdateBranch(model->father, model);
    VN_dynaGeometryUpdate(model); // its mass no longer includes the former hierarchy
    if (list)
        VN_graflistCutModel(list, node, father);
}

// If the root is marked, the rest of its hierarchy is marked too, and only the new branch has to be. So building a
// large hierarchy link by link doesn't walk over all of it each time.
void vn_modelMarkHierarchyChanged(__VN_Model *child)
{
    __VN_Model *root = VN_modelRoot(child);
    // The bit must be set in both fields. If either lacks it, the walk starts at the root again.
    const bool marked = root->changed & root->changedHw & VN_CHANGED_HIERARCHY;
    __VN_Model *top = marked ? child : root;
    for (__VN_Model *model = top; model; model = VN_modelNextSon(top, model))
        vn_modelMarkChanged(model, VN_CHANGED_HIERARCHY);
}

// The refusals are tested before anything is altered, because the compensation changes the child
// ahead of the link.
static void joinFather(__VN_GrafNode *fatherNode, __VN_GrafNode *childNode, int selectFather, bool inPlace)
{
    if (!fatherNode || !childNode)
        return;
    __VN_Model *father = vn_modelOf(fatherNode);
    __VN_Model *child = vn_modelOf(childNode);
    if (child->father || wouldCloseCircle(father, child))
        return;

    const vn_KeepSurfaceFrames frames(child);
    if (inPlace)
        VN_modelCompensateParentingMatrix(child, father);
    child->brother = nullptr; // roots that were read together may still be linked as brothers
    VN_modelCreateParentship(father, child);
    vn_modelUpdateBranch(father, child);
    VN_graflistLinkModel(vn_currentGrafList(), fatherNode, childNode, selectFather);

    // Branch deformers above the new father now act on the branch.
    if (child->latdep != child || vn_deformerOfSons(father))
        VN_modelUpdateDependency(child, nullptr);
    // Comes after the link, so the root found is that of the new hierarchy.
    vn_modelMarkHierarchyChanged(child);
    touchMetaSystems(father);
    vn_checkScene();
}

void VN_modelCreateParent(__VN_GrafNode *father, __VN_GrafNode *child, int selectFather)
{
    joinFather(father, child, selectFather, VN_hrchCpst != 0);
}

// Compensates the matrix whatever VN_hrchCpst says, and leaves the selection alone.
void vn_modelJoinInPlace(__VN_GrafNode *father, __VN_GrafNode *child)
{
    joinFather(father, child, VN_KEEP_SELECTION, /*inPlace=*/true);
}
