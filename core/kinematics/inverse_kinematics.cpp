#include "core/kinematics/inverse_kinematics.h"

#include <stdlib.h>

#include "core/database/chapters.h"
#include "core/database/relation_types.h"
#include "core/database/sceneelem.h"
#include "core/kinematics/algo_type.h"
#include "core/model/current_scene.h"
#include "core/model/model.h"
#include "core/system/alloc.h"
#include "core/system/genmatrix.h"

VN_InvKin *VN_invKinAllocate()
{
    auto *record = static_cast<VN_InvKin *>(VN_calloc(1, sizeof(VN_InvKin)));
    if (record)
        record->freeOfRotLimits = 1;
    return record;
}

void VN_invKinRootAllocate(VN_InvKin *record, int nbJoints, int is3D)
{
    if (!record)
        return;
    record->nbJoints = nbJoints;
    record->fromFile = 0;

    int rows = 0, cols = 0;
    if (is3D) {
        record->chainType = 40;
        rows = 3;
        cols = 3 * nbJoints;
    } else if (nbJoints > 2) {
        record->chainType = 30;
        rows = 2;
        cols = nbJoints;
    } else if (nbJoints > 0) {
        record->chainType = 10 * nbJoints;
    }

    if (rows) {
        record->jacobian = VN_generalMatrixAllocateDbl(rows, cols);
        record->pseudoInverse = VN_generalMatrixAllocateDbl(cols, rows);
    }
}

void VN_invKinDispose(VN_InvKin **record)
{
    if (!record || !*record)
        return;

    VN_generalMatrixDisposeDbl(&(*record)->jacobian);
    VN_generalMatrixDisposeDbl(&(*record)->pseudoInverse);
    free(*record);
    *record = nullptr;
}

// ---- Where constraints split a chain

int VN_invKinIsBreakJnt(__VN_Model *joint, int checkActive, float time)
{
    const __VN_Model *father = joint && joint->type == VN_MODELTYPE_JOINT ? joint->father : nullptr;
    const bool atRoot = father && vn_modelIsChainRoot(father);
    if (!father || atRoot)
        return 0;

    for (const int relation :
         {int(VN_REL_POSITION_CONSTRAINT), int(VN_REL_NAIL_CONSTRAINT), int(VN_REL_MODEL_PATH),
          int(VN_ATTR_MODEL_TRANSLATION), int(VN_REL_EXPLICIT_PATH)})
        if (VN_edIsItemConstrained(vn_currentDict(), joint, VN_cid.id[VN_CHAP_MODELS], relation, checkActive,
                                   time))
            return 1;
    return 0;
}
