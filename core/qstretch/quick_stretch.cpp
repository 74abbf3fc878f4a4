/*
 * Finds, creates and removes the quick stretch settings of a model, which are the data of a
 * relation from the model's element to itself. Both queries go through relationOf, so they agree
 * on what counts as a quick stretch: the right id, and data that is not null. Removal takes away
 * curves, relations and control nodes, and updates the dependencies last.
 */
#include "core/qstretch/quick_stretch.h"

#include <vector>

#include "core/anim/element_anim.h"
#include "core/anim/element_anim/element_relations.h"
#include "core/database/sceneelem.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/system/alloc.h"

// Returns the relation of the model to itself, which has the settings. The relations to its controls have no data.
static const VN_ARelation *relationOf(__VN_Model *model, __VN_Elem **elem)
{
    VN_ElemDict *dict = vn_currentDict();
    *elem = vn_elementOf(model);
    const VN_ARelation *result = nullptr;
    if (*elem)
        vn_anyRelated(dict, *elem, chapters::models, [&](const __VN_Elem *, const VN_ARelation &rel, int) {
            if (rel.id == VN_REL_QUICK_STRETCH && rel.data)
                result = &rel;
            return result != nullptr;
        });
    return result;
}

int VN_quickStretchActive(__VN_Model *model)
{
    __VN_Elem *elem;
    const VN_ARelation *relation = relationOf(model, &elem);
    return relation ? relation->active : 0;
}

// *index is written only if a quick stretch is found. index may be null, data may not.
__VN_Elem *VN_QuickStretchGetElem(__VN_Model *model, int *index, VN_RelQSData **data)
{
    __VN_Elem *elem;
    const VN_ARelation *relation = relationOf(model, &elem);
    *data = relation ? static_cast<VN_RelQSData *>(relation->data) : nullptr;
    if (!relation)
        return nullptr;
    if (index)
        *index = elem->index;
    return elem;
}

static VN_RelQSData defaults()
{
    VN_RelQSData data = {};
    for (int k = 0; k < 12; ++k) {
        // Odd motions are accelerations: k = 4 gives motion 1. Sensitivity times limit is the same
        // for both sorts, 0.005 * 100 = 0.0005 * 1000 = 0.5.
        const bool ofAcceleration = vn_qsMotion(k) % 2 == 1;
        data.effect[k].sensitivity = ofAcceleration ? 0.0005f : 0.005f;
        data.effect[k].maxDeform = ofAcceleration ? 1000.0f : 100.0f;
    }
    // The other modes stay 0 from the initialisation, so only effects 0 and 6, both flexing, start
    // switched on.
    data.effect[vn_qsEffect(VN_QS_LINEAR_VELOCITY, VN_QS_FLEXING)].mode = 1;
    data.effect[vn_qsEffect(VN_QS_ANGULAR_VELOCITY, VN_QS_FLEXING)].mode = 1;
    data.effect[vn_qsEffect(VN_QS_ANGULAR_VELOCITY, VN_QS_YIELDING)].option = 1;
    data.effect[vn_qsEffect(VN_QS_ANGULAR_ACCEL, VN_QS_YIELDING)].option = 1;
    data.parentOver = 1;
    return data;
}

VN_RelQSData *VN_QuickStretchCreateData(const VN_RelQSData *source)
{
    auto *data = static_cast<VN_RelQSData *>(VN_malloc(sizeof(VN_RelQSData)));
    // Without memory, null is returned, so the caller has to check the result.
    if (data)
        *data = source ? *source : defaults();
    return data;
}

void vn_removeQuickStretch(__VN_Model *model)
{
    VN_ElemDict *dict = vn_currentDict();
    __VN_Elem *elem = vn_elementOf(model);
    const int index = vn_indexOf(elem);
    vn_edFcvRemove(model, chapters::models, VN_RELGR_GEOM, VN_REL_QUICK_STRETCH, VN_REL_QUICK_STRETCH);

    // Collect the controls now: they are found through the velocity control relations, which are
    // removed below.
    std::vector<__VN_Model *> controls;
    for (const __VN_Elem *control :
         vn_relationSources(dict, elem, VN_RELGR_TRANSFO, VN_REL_VELOCITY_CONTROL, chapters::models))
        controls.push_back(vn_modelOf(control));
    VN_elemdictRemoveRelationId(dict, &VN_RD, index, VN_REL_QUICK_STRETCH);
    VN_elemdictRemoveBackwardRelId(dict, chapters::models, index, VN_REL_VELOCITY_CONTROL, /*serial=*/-1);

    VN_GrafList *list = vn_currentGrafList();
    // A control without a model, or without a node in the list, is skipped.
    for (__VN_Model *control : controls)
        if (__VN_GrafNode *node = control ? VN_findGlData(list, control, VN_GRAF_MODEL) : nullptr)
            VN_graflistDeleteNode(list, node, /*deleteBranch=*/0);
    VN_modelUpdateDependency(VN_modelRoot(model), nullptr);
}
