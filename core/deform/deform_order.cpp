/*
 * Tells whether another deformer acts on a model's points ahead of a given stage. One table pairs
 * a printable name with a test for each stage, and a search from its top stops at the first test
 * that succeeds.
 */
#include "core/deform/deform_order.h"

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation_types.h"
#include "core/database/sceneelem.h"
#include "core/deform/envelope.h"
#include "core/deform/lattice.h"
#include "core/deform/wave.h"
#include "core/model/model.h"
#include "core/qstretch/quick_stretch.h"
#include "core/system/process.h"

bool vn_hasHeldClusters(__VN_Model *model)
{
    VN_ElemDict *dict = vn_currentDict();
    __VN_Elem *elem = vn_elementOf(model);
    // Either kind of cluster relation is enough. A model without an element has no relations, so
    // the answer is false.
    for (const int relation : {VN_REL_CLUSTER_CENTRE, VN_REL_CLUSTER_CENTRE_MATRIX})
        if (elem && VN_elemdictRelationCheck(dict, elem, VN_FORWARD, relation, chapters::models))
            return true;
    return false;
}

std::string vn_deformedBefore(__VN_Model *model, vn_DeformStage stage)
{
    struct Row {
        const char *name;
        bool (*acts)(__VN_Model *);
    };
    // Row i belongs to stage i of vn_DeformStage, so both must change together. A missing row
    // would leave a null function pointer at the end, which the search would call.
    static constexpr Row rows[VN_DEFORM_STAGES] = {
        {"an envelope", [](__VN_Model *m) { return vn_modelIsSkin(m) && VN_envelopActive(m); }},
        {"a wave", [](__VN_Model *m) { return VN_modelNodeWave(m) != nullptr; }},
        {"a lattice", [](__VN_Model *m) { return VN_modelNodeLattice(m) != nullptr; }},
        {"a curve deformation", [](__VN_Model *m) { return VN_modelNodeSplineFitting(m) != nullptr; }},
        {"a surface deformation", [](__VN_Model *m) { return VN_modelNodePatchFitting(m) != nullptr; }},
        {"a quick stretch", [](__VN_Model *m) { return VN_quickStretchActive(m) != 0; }},
        {"a cluster constraint", vn_hasHeldClusters},
        {"a wave", [](__VN_Model *m) { return VN_modelBranchWave(m) != nullptr; }},
        {"a lattice", [](__VN_Model *m) { return VN_modelTreeLattice(m) != nullptr; }},
        {"a curve deformation", [](__VN_Model *m) { return VN_modelTreeSplineFitting(m) != nullptr; }},
        {"a surface deformation", [](__VN_Model *m) { return VN_modelBranchPatchFitting(m) != nullptr; }},
    };
    // The stage itself is left out: for VN_DEFORM_LATTICE, which is 2, rows 0 and 1 are tested.
    // VN_DEFORM_STAGES tests the whole table.
    for (int i = 0; i < stage; ++i)
        if (rows[i].acts(model))
            return rows[i].name;
    return "";
}
