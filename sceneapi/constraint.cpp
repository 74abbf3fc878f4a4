// Makes constraints and their relations

#include "sceneapi/constraint.h"

#include <stdlib.h>

#include <string>

#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldata.h"
#include "core/database/sceneelem.h"
#include "core/kinematics/constraint.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/system/alloc.h"
#include "sceneapi/cluster_record.h"

namespace
{
// Keeps the arguments of one create call together, so that the null check, the node lookup and the
// error texts all work from the same names and handles.
struct Call {
    const char *function;
    const QLN_Scene *scene;
    const QLN_Elem *reference, *element;

    // The text is appended straight to the function's name, so `function` has to end in its own
    // separator: "qln_modelRelationCreateCnsDir(): " and "reference:" give
    // "qln_modelRelationCreateCnsDir(): reference:".
    int complain(int code, const char *text) const
    {
        return VN_error(code, (std::string(function) + text).c_str());
    }
};
} // namespace

// Has to run before withNodes, which goes on to use the handles. The constrained model is reported
// as "model:", although the field is called `element`.
static int refuseNull(const Call &call)
{
    return qln_refuseNull(call.function,
                          {{call.scene, "scene:"}, {call.reference, "reference:"}, {call.element, "model:"}});
}

// Calls work(model, node of the model, node of the reference). The reference may be an element of any kind that has a
// node.
template <class Work>
static int withNodes(const Call &call, Work work)
{
    return qln_withModel(call.scene, call.element, [&](__VN_Elem *, __VN_Model *model) {
        // The reference doesn't go through qln_withModel because it needn't be a model. Callers
        // that need one check that themselves with qln_modelVerify.
        if (const int status = qln_elementCheck(call.scene, call.reference))
            return status;
        __VN_Elem *reference;
        if (const int status = QLN_elemQLN2VANT(call.reference, &reference))
            return status;

        // The current list is fetched inside the callback, since only there has qln_withModel made
        // the caller's scene current.
        VN_GrafList *list = vn_currentGrafList();
        __VN_GrafNode *node = VN_findGlData(list, model, VN_GRAF_ANY);
        // A deleted element or one without data is not looked up. It ends in the same error as an
        // element that has no node in the list.
        __VN_GrafNode *referenceNode = reference->deleteState == VN_ELEM_LIVE && reference->data
                                           ? VN_findGlData(list, reference->data, VN_GRAF_ANY)
                                           : nullptr;
        if (!referenceNode)
            return call.complain(VN_ERR_ELEMENT, "reference:");
        // The nodes are passed as references, so `work` never sees a null one.
        return node ? work(model, *node, *referenceNode) : call.complain(VN_ERR_ELEMENT, "model:");
    });
}

// If this succeeds, the relation owns the settings.
static int relate(const __VN_GrafNode &node, const __VN_GrafNode &reference, int relation, void *settings)
{
    // Callers pass on the result of their allocation unchecked; a null pointer becomes
    // VN_ERR_MEMORY here.
    if (!settings)
        return VN_error(VN_ERR_MEMORY, "Constraint");
    if (VN_edElementSetConstraint(node.data, node.type, reference.data, reference.type, relation, settings))
        return 0;
    // No relation took the settings, so they still belong to this function and would leak without
    // this.
    free(settings);
    return VN_error(VN_ERR_INTERNAL, "build/constraint", __LINE__);
}

// ---- Limits

static VN_RelPosLimData *newPositionLimit()
{
    // Fields that aren't set below stay zero.
    auto *limit = static_cast<VN_RelPosLimData *>(VN_calloc(1, sizeof(VN_RelPosLimData)));
    if (!limit)
        return nullptr;
    for (int axis = 0; axis < 3; ++axis) {
        limit->minLimit[axis] = -999;
        limit->maxLimit[axis] = 999;
    }
    limit->dampingStrength = 0.5f;
    // A new limit is a box measured from the world's origin, although its relation names a
    // reference.
    limit->isRefWorld = limit->isAreaBox = 1;
    return limit;
}

// The reference may be of any kind that has a node, as withNodes is the only check on it.
int qln_modelRelationCreateCnsPosLim(const QLN_Scene *scene, const QLN_Elem *reference, const QLN_Elem *model)
{
    const Call call = {"qln_modelRelationCreateCnsPosLim(): ", scene, reference, model};
    if (const int status = refuseNull(call))
        return status;

    return withNodes(call, [&](const __VN_Model *constrained, const __VN_GrafNode &node,
                               const __VN_GrafNode &referenceNode) {
        // Only the chosen branch is evaluated, so no settings are allocated for a joint that is
        // turned away.
        return constrained->type == VN_MODELTYPE_JOINT
                   ? call.complain(VN_ERR_ERROR, "Can't apply CnsPosLim to joint")
                   : relate(node, referenceNode, VN_REL_POSITION_LIMIT, newPositionLimit());
    });
}

int qln_modelRelationCreateCnsRotLim(const QLN_Scene *scene, const QLN_Elem *reference, const QLN_Elem *model)
{
    const Call call = {"qln_modelRelationCreateCnsRotLim(): ", scene, reference, model};
    if (const int status = refuseNull(call))
        return status;
    // withNodes would accept a reference of another kind, so this narrows it to models before
    // anything is allocated.
    if (const int status = qln_modelVerify(scene, reference))
        return status;

    return withNodes(
        call, [&](__VN_Model *constrained, const __VN_GrafNode &node, const __VN_GrafNode &referenceNode) {
            auto *limit = static_cast<VN_RelRotLimData *>(VN_calloc(1, sizeof(VN_RelRotLimData)));
            // The defaults are skipped if the allocation failed; relate then reports the null
            // pointer.
            if (limit)
                vn_rotlimSetDefault(limit);
            const int status = relate(node, referenceNode, VN_REL_ROTATION_LIMIT, limit);
            // The clamp gets only the joint and not the limit, so it comes after the relation that
            // ties the two together. If the relation failed, the joint's preferred rotation is
            // left alone.
            if (status == 0 && constrained->type == VN_MODELTYPE_JOINT)
                vn_jntRotlimClampPrefRot(constrained);
            return status;
        });
}

// ---- Directions

int qln_modelRelationCreateCnsDir(const QLN_Scene *scene, const QLN_Elem *reference, const QLN_Elem *model)
{
    const Call call = {"qln_modelRelationCreateCnsDir(): ", scene, reference, model};
    if (const int status = refuseNull(call))
        return status;

    return withNodes(call, [](const __VN_Model *, const __VN_GrafNode &node,
                              const __VN_GrafNode &referenceNode) {
        // The settings start out all zero, with no defaults to fill in. A failed allocation is
        // handled by relate.
        return relate(node, referenceNode, VN_REL_DIRECTION_CONSTRAINT, VN_calloc(1, sizeof(VN_RelDirData)));
    });
}

int qln_modelRelationCreateCnsTang(const QLN_Scene *scene, const QLN_Elem *reference, const QLN_Elem *model)
{
    const Call call = {"qln_modelRelationCreateCnsTang(): ", scene, reference, model};
    if (const int status = refuseNull(call))
        return status;
    // As with rotation limits, the reference has to be a model.
    if (const int status = qln_modelVerify(scene, reference))
        return status;

    return withNodes(call, [&](const __VN_Model *constrained, const __VN_GrafNode &node,
                               const __VN_GrafNode &referenceNode) {
        // This turns away whatever vn_modelIsSkeletonPart accepts, which is a different test from
        // the joint type that position limits look at. The settings are created only once the
        // model has passed.
        return vn_modelIsSkeletonPart(constrained)
                   ? call.complain(VN_ERR_ERROR, "Can't apply CnsTang to chain")
                   : relate(node, referenceNode, VN_REL_TANGENT_CONSTRAINT, vn_tanConstrCreateData());
    });
}

// ---- Clusters

int qln_modelRelationCreateClusterCtr(const QLN_Scene *scene, const QLN_Elem *reference,
                                      const QLN_Elem *cluster, const QLN_Elem *model)
{
    if (const int status = qln_refuseNull(
            "qln_modelRelationCreateClusterCtr(): ",
            {{scene, "scene:"}, {reference, "reference:"}, {cluster, "cluster:"}, {model, "model:"}}))
        return status;

    // The two lookups are nested so that both models are at hand in the inner callback. The
    // reference is resolved first, so if both handles are bad, the reference's error is returned.
    return qln_withModel(scene, reference, [&](__VN_Elem *, __VN_Model *holding) {
        // The cluster is searched for in the constrained model. A cluster of the reference fails
        // here, unless both handles name the same model.
        return qln_withCluster(scene, model, cluster, [&](__VN_Model *held, kluster *clusterRecord) {
            auto *data = static_cast<VN_ClusCtrData *>(VN_calloc(1, sizeof(VN_ClusCtrData)));
            if (!data)
                return VN_error(VN_ERR_MEMORY, "qln_modelRelationCreateClusterCtr()");
            // The data is filled in from both models before the relation is made with it.
            VN_klusterCnsSetData(held, holding, data);
            return vn_itemHoldCluster(held, clusterRecord, holding, VN_REL_CLUSTER_CENTRE_MATRIX, data)
                       ? 0
                       : VN_error(VN_ERR_INTERNAL, "build/constraint", __LINE__);
        });
    });
}
