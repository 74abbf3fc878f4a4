// Builds chains joint by joint, and names them.

#include <algorithm>
#include <cmath>
#include <span>
#include <string>

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemname.h"
#include "core/database/relation_types.h"
#include "core/database/sceneelem.h"
#include "core/database/settings.h"
#include "core/geometry/spline.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/constraint.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/kinematics/inverse_kinematics/chain_edit.h"
#include "core/model/brothers.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/scene_valid.h"
#include "core/model/schematic.h"
#include "core/model/transform.h"
#include "core/system/vector_operators.h"

// Grows chains one bone at a time, starting from a single null model that becomes the root when
// its first bone is added. vn_chainAddBone does the main work: findLeaf gives the present end,
// addEffector hangs a new effector below it and makes the former end a joint, and then the new
// bone gets its pose. The returned effector can be passed in again for the next bone, which is how
// skeSplineToChain follows the keys of a curve. Renaming walks the same line of first children,
// from the root down to the effector.
static constexpr float SHORTEST_BONE = 0.2f; // in scene units

// ---- Parts

// Adds a null model to the scene, as the first child of `father`, which may be null
static __VN_Model *addPart(const char *name, __VN_Model *father, VN_Vector position)
{
    VN_GrafList *list = vn_currentGrafList();
    __VN_GrafNode *fatherNode = father ? VN_findGlData(list, father, VN_GRAF_MODEL) : nullptr;
    // A father that isn't in the list stops this before anything is allocated, so a failure leaves
    // the scene as it was.
    __VN_Model *part = father && !fatherNode ? nullptr : VN_modelAllocate(name);
    if (!part)
        return nullptr;

    part->trans = position;
    __VN_GrafNode *node = VN_graflistAddData(list, part, VN_GRAF_MODEL, VN_ADD_SELECTED);
    if (!node) {
        VN_modelDispose(&part, VN_WITHOUT_BROTHERS);
        return nullptr;
    }
    if (father) {
        VN_modelCreateParentship(father, part);
        VN_graflistLinkModel(list, fatherNode, node, /*select=*/1);
    }
    VN_modelUpdateSonState(father, part, VN_MODEL_ALONE);
    return part;
}

// The old record goes with its settings, so an effector that becomes a joint starts with a fresh
// one.
static void renewRecord(__VN_Model *model, VN_ModelType type, VN_AlgoType role)
{
    VN_invKinDispose(&model->invKin);
    model->invKin = VN_invKinAllocate();
    model->type = type;
    model->role = role;
}

__VN_Model *VN_chainCreate(VN_Vector translation, VN_Vector rotation)
{
    __VN_Model *root = addPart(VN_edModelGetNewName("null"), /*father=*/nullptr, translation);
    if (root) {
        root->vrot = rotation;
        // addPart computed the matrices before the rotation was set, so they are computed again.
        VN_modelUpdateSonState(nullptr, root, VN_MODEL_ALONE);
    }
    return root;
}

// ---- Joints

// Adds a null model beside the first joint, and constrains the joint by it: as up vector or as preferred axis
static void addConstrainingModel(__VN_Model *root, VN_IKCnsType constraint)
{
    const bool isUpVector = constraint == VN_IKCNS_UP_VECTOR;
    // Taken before addPart gives the root another child.
    __VN_Model *joint = root->son;
    __VN_Model *model = addPart("resplane", root, isUpVector ? VN_Vector{0, 2, 0} : VN_Vector{0, 0, 2});
    if (model)
        VN_itemSetConstraint(joint, VN_GRAF_SUBMODEL, model, VN_GRAF_SUBMODEL,
                             isUpVector ? VN_REL_UP_VECTOR_CONSTRAINT : VN_REL_PREFERRED_AXIS);
}

// The model to which the next bone is added: a single null model, which becomes a root, or the end of the chain. Null:
// no bone can be added
static __VN_Model *findLeaf(__VN_Model *model)
{
    if (model->type == VN_MODELTYPE_NULL && model->role == VN_ALGO_NONE && !model->father && !model->son)
        return model;
    if (!vn_modelIsSkeletonPart(model))
        return nullptr;

    // Any part of the chain may be given, so this goes down to the effector. It stops there
    // because an effector can have children of its own.
    while (!vn_modelIsEffector(model) && model->son)
        model = model->son;
    return model->role == VN_ALGO_EFFECTOR && model->father && !model->envInfo ? model : nullptr;
}

static __VN_Model *beginChain(__VN_Model *root)
{
    __VN_Model *joint = addPart("jnt", root, {});
    // The root gets its role only once the joint exists. If addPart fails, it remains a plain null
    // model.
    if (joint)
        renewRecord(root, VN_MODELTYPE_NULL, VN_ALGO_CHAIN);
    return joint;
}

static __VN_Model *addEffector(__VN_Model *leaf, bool is3D)
{
    __VN_Model *effector = addPart("eff", leaf, {});
    if (!effector)
        return nullptr;
    vn_modelPlaceBefore(effector, leaf->son); // as the first child, since chains follow first children
    renewRecord(effector, VN_MODELTYPE_NULL, VN_ALGO_EFFECTOR);
    renewRecord(leaf, VN_MODELTYPE_JOINT, VN_ALGO_CHAIN);

    __VN_Model *root = VN_skeChainRoot(leaf);
    // The root's record is set up again for the present number of joints. is3D applies to the
    // chain as a whole, so the bone added last decides.
    if (root && root->invKin)
        VN_invKinRootAllocate(root->invKin, vn_skeJointNumber(root), is3D);
    if (VN_glbSchem.useDefColours)
        VN_schemSetDefaultColor(VN_findGlData(vn_currentGrafList(), leaf, VN_GRAF_MODEL));
    return effector;
}

__VN_Model *VN_chainAddJoint(__VN_Model *model, int is3D, int byPosition, VN_Vector v, float length,
                             VN_IKCnsType constraint)
{
    return vn_chainAddBone(model, is3D, byPosition, v, length, constraint, SHORTEST_BONE);
}

// With byPosition, v is a place in the world and length is ignored; otherwise v holds the joint's
// angles and the sign of length is dropped. Returns the new effector, or null if no bone was
// added.
__VN_Model *vn_chainAddBone(__VN_Model *model, bool is3D, bool byPosition, VN_Vector v, float length,
                            VN_IKCnsType constraint, float shortest)
{
    __VN_Model *leaf = model ? findLeaf(model) : nullptr;
    const float size = !leaf ? 0 : byPosition ? ::length(v - leaf->gtrs) : std::fabs(length);
    // Without a leaf the size is 0, so leaf isn't null after this. Written as a negated test, it
    // also refuses a size that isn't a number. With the limit of 0.2, a target 0.1 from the leaf
    // is refused.
    if (!(size > 0 && size >= shortest))
        return nullptr;

    // Must be read here, since beginChain changes the role.
    __VN_Model *newRoot = leaf->role == VN_ALGO_NONE ? leaf : nullptr;
    vn_modelSaveHistorySkeleton(VN_skeChainRoot(leaf));
    if (vn_historyClusterIsOpen())
        VN_modelSaveHistoryTransform(VN_findGlData(vn_currentGrafList(), leaf, VN_GRAF_MODEL), VN_SONS_FOLLOW,
                                     VN_POINTS_FOLLOW, VN_TRSFTARGET_MODEL);
    if (newRoot)
        leaf = beginChain(newRoot);
    __VN_Model *effector = leaf ? addEffector(leaf, is3D) : nullptr;
    if (!effector)
        return nullptr;

    if (byPosition) {
        vn_skeMoveJointBranch(effector, v);
    } else {
        // The bone lies along the joint's own X axis, so the angles alone give its direction.
        leaf->vrot = v;
        effector->trans = {std::fabs(length), 0, 0};
        vn_modelUpdateBranch(leaf->father, leaf);
    }
    // The solver starts from the preferred angles, so the pose just made becomes the preferred
    // one.
    VN_invKinResetPrefAngle(leaf, VN_ALL_AXES, leaf->vrot);

    if (newRoot && constraint != VN_IKCNS_NONE)
        addConstrainingModel(newRoot, constraint);
    vn_checkScene();
    return effector;
}

__VN_Model *skeSplineToChain(VN_Spline *spline)
{
    // Some types of curves don't pass through their first and last key.
    const int ends = spline && spline->phantom && !spline->closed ? 1 : 0;
    // An open curve with phantom keys loses one at each end: of 6 keys, the 4 from index 1 on are
    // used.
    const int count = spline ? spline->nbKey - 2 * ends : 0;
    if (count < 2)
        return nullptr;

    const std::span keys(spline->keys + ends, size_t(count));
    const VN_Vector start = keys[0].position;
    // One key this far from the start is enough for a bone, so no root is created that would stay
    // without joints.
    if (std::ranges::none_of(
            keys, [&](const VN_SplineKey &key) { return length(key.position - start) >= SHORTEST_BONE; }))
        return nullptr;

    const bool is3D =
        std::ranges::any_of(keys, [&](const VN_SplineKey &key) { return key.position.z != start.z; });
    __VN_Model *root = VN_chainCreate(start, {});
    __VN_Model *end = root;
    // A refused key leaves `end` where it is, and the next distance is measured from there. With
    // keys at x = 0, 0.1 and 0.25, the first two are skipped and one bone of 0.25 is made.
    for (const VN_SplineKey &key : keys)
        if (__VN_Model *next =
                VN_chainAddJoint(end, is3D, VN_BONE_TO_POSITION, key.position, /*length=*/0, VN_IKCNS_NONE))
            end = next;
    return root;
}

// ---- Names

void VN_skeChainRename(__VN_Model *root, int newChain)
{
    if (!root || !vn_modelIsChainRoot(root))
        return;

    int chain = 0;
    const std::string name =
        VN_elemdictGetNewNameId(vn_currentDict(), chapters::models, "chn", &chain, /*usePrefixes=*/0);
    // If the dictionary gives 5, a new chain gets joints jnt5_1, jnt5_2 and effector eff5.
    // Otherwise the root keeps its name and the parts are numbered with 4.
    if (newChain)
        VN_edModelChangeName(root, name.c_str());
    else
        --chain;

    int joint = 0;
    __VN_Model *part = root->son;
    for (; part && !vn_modelIsEffector(part); part = part->son)
        VN_edModelChangeName(part, ("jnt" + std::to_string(chain) + "_" + std::to_string(++joint)).c_str());
    if (part)
        VN_edModelChangeName(part, ("eff" + std::to_string(chain)).c_str());
}

// Only chains get new names; other models are just passed through to find chains below them.
// Without recurse, this ends after the given model and leaves its brothers alone.
void VN_modelRename(__VN_Model *model, int recurse, int newChain)
{
    for (; model; model = model->brother) {
        const bool isChain = vn_modelIsChainRoot(model);
        if (isChain)
            VN_skeChainRename(model, newChain);
        if (!recurse)
            return;

        // The joints of the chain have their names already, so this continues below its effector.
        while (isChain && model->son && !vn_modelIsEffector(model))
            model = model->son;
        VN_modelRename(model->son, /*recurse=*/1, newChain);
    }
}
