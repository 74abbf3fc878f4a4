// The roles of simulated models, the bodies of a chain, and the models' physical records.

#include "core/anim/element_anim.h"
#include "core/database/chapters.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/dynamic_constraint.h"
#include "core/kinematics/dynamic_constraint/constraint_type.h"
#include "core/kinematics/dynamics.h"
#include "core/kinematics/dynamics/body.h"
#include "core/kinematics/dynamics/segment.h"
#include "core/model/history.h"

// Holds for the body that a father joint names as its own and for skins. vn_dynaTransitionKey
// refuses to key such models.
bool vn_isMovedByChain(const __VN_Model *model)
{
    return (model->father && vn_bodyOfJoint(model->father) == model) || vn_modelIsSkin(model);
}

bool vn_modelIsSolid(const __VN_Model *model)
{
    return model->type == VN_MODELTYPE_PATCH || model->type == VN_MODELTYPE_MESH ||
           model->type == VN_MODELTYPE_METABALL || model->type == VN_MODELTYPE_NURBS_SURFACE;
}

// Switches a role between its kinematic and its dynamic form. Effectors, gravity and the remaining
// roles are left alone, and so is a null model.
void VN_dynaAlgoTypeSet(__VN_Model *model, int dynamic)
{
    if (!model)
        return;

    if (model->role == VN_ALGO_NONE || model->role == VN_ALGO_DYN_MODEL) {
        // Only a model without a role has to be solid. One that is already VN_ALGO_DYN_MODEL
        // passes whatever its type, so that it can still go back to VN_ALGO_NONE.
        if (model->role == VN_ALGO_DYN_MODEL || vn_modelIsSolid(model))
            model->role = dynamic ? VN_ALGO_DYN_MODEL : VN_ALGO_NONE;
        return;
    }
    if (model->role != VN_ALGO_CHAIN && model->role != VN_ALGO_DYN_CHAIN)
        return;

    const VN_AlgoType role = dynamic ? VN_ALGO_DYN_CHAIN : VN_ALGO_CHAIN;
    if (model->role == role)
        return;
    model->role = role;
    // Bodies carry the role of their chain. They are written only when the chain's own role
    // changes, so code that sets that role directly has to update the bodies too.
    vn_eachBody(model, [=](__VN_Model *body) { body->role = role; });
}

// Copies are moved by their animation first. The default gravity isn't copied as such, since a scene has only one.
void VN_modelAlgoTypeCopy(__VN_Model *source, __VN_Model *target)
{
    switch (source->role) {
    case VN_ALGO_DYN_CHAIN:
        target->role = VN_ALGO_CHAIN;
        break;
    case VN_ALGO_DYN_EFFECTOR:
        target->role = VN_ALGO_EFFECTOR;
        break;
    case VN_ALGO_DYN_MODEL:
        target->role = VN_ALGO_NONE;
        break;
    case VN_ALGO_DEF_GRAVITY:
        target->role = VN_ALGO_GRAVITY;
        break;
    default:
        target->role = source->role;
    }
}

// ---- The list of joints

static void addJoints(std::vector<__VN_Model *> &list, __VN_Model *first, __VN_Model *parent)
{
    // A joint that gets no records is left out, and its sons with it, because the caller descends
    // only from listed joints. The records must exist before parentJnt is written.
    for (__VN_Model *model = first; model; model = model->brother)
        if (model->type == VN_MODELTYPE_JOINT && vn_dynaGiveBodyRecords(model)) {
            model->jntVars->parentJnt = parent;
            list.push_back(model);
        }
}

// Rebuilds the joint links from the model tree. For a root with son A, whose sons are B and C, and
// D below B, the list is A, B, C, D and lastJnt is D. Following prevJnt from lastJnt thus meets
// sons before their parents. A model that is no root becomes a list of one.
void VN_dynachnSetChnListPtrs(__VN_Model *chain)
{
    if (!chain)
        return;

    // Adds joints level by level, so that parents come first. Only the first joint below the root counts.
    std::vector<__VN_Model *> list;
    if (vn_isRootOfJoints(chain)) {
        addJoints(list, chain->son, nullptr);
        // The brothers of the first joint were added too. Cutting the list before the descent
        // keeps out both them and what lies below them.
        list.resize(list.empty() ? 0 : 1);
        // The list grows while it is walked: the size is read again each time, and joints are
        // reached by index because push_back may move the storage.
        for (size_t i = 0; i < list.size(); ++i)
            addJoints(list, list[i]->son, list[i]);
    } else if (vn_dynaGiveBodyRecords(chain)) {
        chain->jntVars->parentJnt = nullptr;
        list.push_back(chain);
    }

    chain->lastJnt = list.empty() ? nullptr : list.back();
    for (size_t i = 0; i < list.size(); ++i) {
        list[i]->prevJnt = i > 0 ? list[i - 1] : nullptr;
        list[i]->nextJnt = i + 1 < list.size() ? list[i + 1] : nullptr;
    }
}

// ---- Creating and freeing records

void VN_dynaLinkRootToGravity(__VN_Model *model)
{
    if (!vn_elementOf(model))
        return;
    if (VN_historyActive && !vn_defaultGravity())
        return; // undo restores the gravity and its relations later in the same step
    if (__VN_Model *icon = VN_dynaConstraintGet(VN_DYNCONS_DEF_GRAVITY, /*select=*/0))
        vn_dynaConstraintLink(model, VN_DYNCONS_DEF_GRAVITY, icon, /*obstacleKind=*/0);
}

// Gives the target the same kinds of records as the source. Its pointers are overwritten without
// being freed, so it must not have records yet. kineInfo and jntVars are only allocated, not
// copied.
void VN_modelDynaInfoCopy(__VN_Model *source, __VN_Model *target)
{
    if (source->chnVars)
        VN_dynaLinkRootToGravity(target);
    if (source->kineInfo)
        target->kineInfo = VN_modelKineStateAllocate();
    if (source->jntVars)
        target->jntVars = VN_dynajntvarAllocate();

    // A failed allocation leaves the pointer null and skips the copy.
    if (source->phyProps && (target->phyProps = VN_dynamatterAllocate()))
        *target->phyProps = *source->phyProps; // including computed values, since the geometry is the same
    if (source->jntInfo && (target->jntInfo = VN_dynajntpropAllocate()))
        VN_dynajntpropCopy(source->jntInfo, target->jntInfo);
    if (source->chnVars && (target->chnVars = VN_dynachnvarAllocate(source->chnVars->posLock)))
        VN_dynachnvarCopy(source->chnVars, target->chnVars, VN_RESET_SIMULATION);
    if (source->phyProps || source->jntInfo || source->chnVars)
        target->changed |= VN_CHANGED_DYNAMICS;
}

// Takes the pointer by reference to leave it null, so a second call frees nothing and returns
// false. Only the record itself is freed; lists that hang from it must go first.
template <class Record>
static bool dispose(Record *&record)
{
    const bool had = record != nullptr;
    free(record);
    record = nullptr;
    return had;
}

void VN_modelDynaInfoDispose(__VN_Model *model, int withSimulation)
{
    if (!model)
        return;

    // Has to come before chnVars is freed, since the disposal of keys looks up simExist there.
    if (model->chnVars && withSimulation) {
        VN_dynaSimulationDispose(model, VN_ONLY_REMOVE_KEYS);
        VN_dynaTransitionCrvDispose(model);
    }
    // Needed when withSimulation is 0, as nothing above has freed the list then. Without chnVars
    // it could no longer be reached.
    if (model->chnVars)
        vn_dynaTransitionsFree(model->chnVars);
    VN_conslistDispose(model, VN_EVERY_TYPE, /*type=*/0);

    dispose(model->kineInfo);
    dispose(model->jntVars);
    // The operator |= evaluates its right side even if saved is already true, so the later records
    // are freed as well.
    bool saved = dispose(model->phyProps);
    saved |= dispose(model->jntInfo);
    saved |= dispose(model->chnVars);
    // A model that had only kineInfo or jntVars isn't marked as changed and keeps its curves.
    if (!saved)
        return;

    model->changed |= VN_CHANGED_DYNAMICS;
    // Removes the curves of the records
    if (__VN_Elem *elem = vn_elementOf(model))
        for (const int attribute : {VN_ATTR_MODEL_ALGORITHM, VN_ATTR_ROOT_ATTACHED, VN_ATTR_MODEL_ELASTICITY,
                                    VN_ATTR_STATIC_FRICTION, VN_ATTR_KINETIC_FRICTION})
            if (VN_edFindFcv(elem, VN_RELGR_PARAM, attribute))
                vn_edFcvRemove(model, chapters::models, VN_RELGR_PARAM, attribute, attribute);
}
