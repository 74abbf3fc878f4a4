// Creates constraints between two items.

#include "core/kinematics/constraint.h"

#include "core/anim/path/path_item.h"
#include "core/anim/updlist.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldata.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/deform/cluster.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/matter/camera.h"
#include "core/matter/light.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/system/alloc.h"
#include "core/system/errors.h"
#include "core/system/question.h"
#include "core/system/status.h"

// Returns true, since VN_itemSetConstraint() returns 1 if the user was told why there is no constraint.
static bool refuse(const char *why)
{
    VN_statusDisplayMessage(why, VN_SEVERITY_ERROR);
    return true;
}

// --- clusters

// Makes the model follow the active cluster of the reference.
static void followCluster(__VN_Model *model, __VN_Model *reference)
{
    VN_ElemDict *dict = vn_currentDict();
    const int source = vn_edModelIndex(model), dest = vn_edModelIndex(reference);
    // A negative index for either model ends the call without a message.
    if (source < 0 || dest < 0)
        return;

    kluster *active = VN_klusterGetActive(reference);
    const __VN_Elem *cluster = active ? vn_elementOf(active) : nullptr;
    if (!cluster) {
        refuse(" No cluster....");
        return;
    }
    __VN_Elem *elem = vn_elementOf(model);
    // The search runs forward from the following model, so it limits that model to one such
    // constraint. It doesn't limit how many models follow the same reference.
    if (VN_elemdictFindRelatedElem(dict, elem, VN_FORWARD, VN_RELGR_TRANSFO, VN_REL_CLUSTER_CONSTRAINT,
                                   /*chapter=*/-1, nullptr, nullptr)) {
        refuse("Selected model already has a cluster constraint");
        return;
    }

    // One constraint consists of three relations: rules 1 and 2 lead to the reference, rule 3 to
    // its cluster. For model 4, reference 7 and cluster 2 these are 4 to 7, 4 to 7 and 4 to 2.
    const int ends[] = {dest, dest, cluster->index};
    for (int rule = 1; rule <= 3; ++rule)
        VN_elemdictAddRelation(dict, &VN_RD, source, ends[rule - 1], VN_REL_CLUSTER_CONSTRAINT, rule,
                               /*position=*/0);
}

// Stores the constraint as a pair of relations with the same serial number. Rule 1 leads to the
// reference and carries the data, rule 2 leads to the held cluster without data. The function
// takes over `data`, so callers don't free it afterwards.
bool vn_itemHoldCluster(__VN_Model *model, kluster *held, __VN_Model *reference, int relation, void *data)
{
    VN_ElemDict *dict = vn_currentDict();
    const int source = vn_edModelIndex(model), dest = vn_edModelIndex(reference),
              serial = VN_elemdictGetRelSerialNumber();
    const __VN_Elem *cluster = vn_elementOf(held);
    if (source < 0 || dest < 0 || !cluster ||
        !VN_elemdictAddSerialRelation(dict, &VN_RD, chapters::models, chapters::models, VN_RELGR_GEOM,
                                      VN_RELGR_TRANSFO, source, dest, relation, serial, /*rule=*/1,
                                      /*position=*/0, data, /*active=*/1, /*checkFanout=*/0)) {
        // No relation has taken the data at this point, so it is freed here.
        vn_relFreeData(relation, chapters::models, dest, data);
        return false;
    }
    if (VN_elemdictAddSerialRelation(dict, &VN_RD, chapters::models, chapters::clusters, VN_RELGR_GEOM,
                                     VN_RELGR_PARAM, source, cluster->index, relation, serial, /*rule=*/2,
                                     /*position=*/0, /*data=*/nullptr, /*active=*/1, /*checkFanout=*/0))
        return true;

    // The serial number identifies the rule 1 relation just added. Removing it keeps half a
    // constraint from staying behind when rule 2 fails.
    VN_elemdictRemoveSerialRelId(dict, &VN_RD, chapters::models, source, relation, serial);
    return false;
}

// Makes the active cluster of the model follow the reference.
void VN_itemSetClusterConstraint(__VN_Model *model, __VN_Model *reference, int relation, void *data)
{
    // Here the cluster belongs to the model that is constrained, whereas followCluster takes it
    // from the reference.
    kluster *active = VN_klusterGetActive(model);
    if (!active) {
        refuse("Selected model doesn't have any active cluster");
        // The data was handed over with the call, so it has to be freed on a refusal too.
        vn_relFreeData(relation, chapters::models, vn_edModelIndex(reference), data);
        return;
    }
    vn_itemHoldCluster(model, active, reference, relation, data);
}

static void setClusterCentre(__VN_Model *model, __VN_Model *reference, int relation)
{
    VN_ClusCtrData *data = nullptr;
    // Only the matrix variant needs data, and only with an active cluster to compute it from.
    // Without one, null is passed on and VN_itemSetClusterConstraint tells the user.
    if (relation == VN_REL_CLUSTER_CENTRE_MATRIX && VN_klusterGetActive(model)) {
        data = static_cast<VN_ClusCtrData *>(VN_calloc(1, sizeof(VN_ClusCtrData)));
        if (!data)
            return;
        VN_klusterCnsSetData(model, reference, data);
    }
    VN_itemSetClusterConstraint(model, reference, relation, data);
}

// --- other constraints

static bool setPosition(void *item, VN_GrafType type, void *reference, VN_GrafType referenceType,
                        const vn_ManyFollowers *followers)
{
    if (type == VN_GRAF_WAVE)
        return refuse("Waves cannot be constrained");
    // The question appears only if the item has a slot for a path and the slot is filled. Any
    // answer but 0 leaves the item as it was, and true is returned because the user has already
    // decided.
    if (__VN_Model *const *path = vn_pathSlot(item, type);
        path && *path &&
        VN_dialogRequest2("The selected item is already on a path.", "Constraint will override path unless",
                          "deactivated. Add constraint anyway?", "Ok", "Cancel") != 0)
        return true;

    VN_edElementSetConstraint(item, type, reference, referenceType, VN_REL_POSITION_CONSTRAINT,
                              /*data=*/nullptr);
    __VN_Elem *elem = vn_edConstrainedElem(item, type);
    // The check for cycles comes after the constraint is set, so that it sees the new relation.
    // False means that a cycle was found; an item without a constrained element counts as done.
    return !elem || !vn_elemdictClosesCycle(&VN_RD, vn_currentDict(), elem, followers);
}

// Creates the parameters for relations that have their own, and returns null for all others. The
// caller owns the result until a constraint takes it.
static void *newData(int relation)
{
    switch (relation) {
    case VN_REL_POSITION_LIMIT:
        return vn_poslimCreateData();
    case VN_REL_ROTATION_LIMIT:
        return vn_rotlimCreateData();
    case VN_REL_DIRECTION_CONSTRAINT:
        return VN_calloc(1, sizeof(VN_RelDirData));
    case VN_REL_TANGENT_CONSTRAINT:
        return vn_tanConstrCreateData();
    default:
        return nullptr;
    }
}

int VN_itemSetConstraint(void *item, VN_GrafType type, void *reference, VN_GrafType referenceType,
                         int relation)
{
    return VN_itemSetConstraint(item, type, reference, referenceType, relation, /*followers=*/nullptr);
}

// Returns 0 if an item is missing, if the pair isn't valid, or if a position constraint closes a
// cycle. Otherwise it returns 1, also when the user was told of a refusal or cancelled. Position
// and cluster relations have their own functions, and the rest share the code after the switch.
int VN_itemSetConstraint(void *item, VN_GrafType type, void *reference, VN_GrafType referenceType,
                         int relation, const vn_ManyFollowers *followers)
{
    if (!item || !reference || !VN_ikValidConstraint(item, type, reference, referenceType))
        return 0;

    // Either pointer can be null, since items needn't be models. The cluster cases then set
    // nothing.
    __VN_Model *model = vn_modelOf(item, type), *other = vn_modelOf(reference, referenceType);
    const bool isJoint = model && model->type == VN_MODELTYPE_JOINT;

    switch (relation) {
    case VN_REL_POSITION_CONSTRAINT:
        return setPosition(item, type, reference, referenceType, followers);
    case VN_REL_CLUSTER_CONSTRAINT:
        if (model && other)
            followCluster(model, other);
        return 1;
    case VN_REL_CLUSTER_CENTRE:
    case VN_REL_CLUSTER_CENTRE_MATRIX:
        if (model && other)
            setClusterCentre(model, other, relation);
        return 1;
    default:
        break;
    }
    // Refused before newData is called, so there is nothing to free on this way out.
    if (relation == VN_REL_POSITION_LIMIT && isJoint)
        return refuse("No PosLim constraint for joint");

    void *data = model ? newData(relation) : nullptr;
    // If setting fails, the data still belongs to this function and is freed; for relations
    // without data, free gets null, which is harmless. After success it must not be freed here. A
    // new rotation limit on a joint also needs the joint's preferred rotation clamped, which is
    // done only once the limit is in place.
    if (!VN_edElementSetConstraint(item, type, reference, referenceType, relation, data))
        free(data);
    else if (relation == VN_REL_ROTATION_LIMIT && isJoint)
        vn_jntRotlimClampPrefRot(model);
    return 1;
}

int VN_anyVisibleCameraConstraints()
{
    // Searches the update list and stops at the first of the three camera relations. Without a
    // dictionary the loop doesn't run and the result is 0.
    const VN_ElemDict *dict = vn_currentDict();
    for (int i = 0; dict && i < dict->updList.count; ++i) {
        const int relation = dict->updList.nodes[i].relation;
        if (relation == VN_REL_CAMERA_CONSTRAINT || relation == VN_REL_INTEREST_CONSTRAINT ||
            relation == VN_REL_CAMERA_UP_VECTOR)
            return 1;
    }
    return 0;
}
