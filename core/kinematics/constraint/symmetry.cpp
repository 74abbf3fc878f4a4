// A model is the mirror image of another one, across a plane of the world's or of their common ancestor's axes.

#include <cmath>

#include "core/database/chapters.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/editors/dopesheet.h"
#include "core/graphic/graflist.h"
#include "core/kinematics/constraint.h"
#include "core/model/current_scene.h"
#include "core/model/model.h"
#include "core/model/placement.h"
#include "core/system/alloc.h"
#include "core/system/vector_operators.h"

VN_RelSymmData vn_symmetryDefaults = {VN_MIRROR_YZ, 0, 0, 0, 0, {}, {}, {}};

VN_RelSymmData *VN_symmetryCreateData(int plane, int hcLen, int fStrt, int fDurn, const VN_Vector *lRot,
                                      const VN_Vector *gRot, const VN_Vector *aRot)
{
    auto *data = static_cast<VN_RelSymmData *>(VN_calloc(1, sizeof(VN_RelSymmData)));
    if (data)
        *data = {plane,
                 hcLen,
                 fStrt,
                 fDurn,
                 0,
                 lRot ? *lRot : VN_origin,
                 gRot ? *gRot : VN_origin,
                 aRot ? *aRot : VN_origin};
    return data;
}

// --- the pair

__VN_Elem *VN_symmetryGetElem(__VN_Model *model, int *index, VN_RelSymmData **data, int propagatingOnly,
                              int own)
{
    VN_ElemDict *dict = vn_currentDict();
    const int models = VN_cid.id[VN_CHAP_MODELS];
    *data = nullptr;

    __VN_Elem *elem = VN_edGetElemFromModel(model, nullptr);
    if (!elem)
        return nullptr;
    __VN_Elem *partner = VN_elemdictFindRelatedElem(dict, elem, 1, VN_RELGR_TRANSFO,
                                                    VN_REL_SYMMETRY_CONSTRAINT, models, nullptr, index);
    __VN_Elem *holder = partner ? elem : nullptr;
    if (!partner)
        holder = partner = VN_elemdictFindRelatedElem(dict, elem, 0, VN_RELGR_TRANSFO,
                                                      VN_REL_SYMMETRY_CONSTRAINT, models, nullptr, index);

    const VN_ARelation *rel =
        holder ? VN_elemdictGetRelation(dict, holder, VN_REL_SYMMETRY_CONSTRAINT, models, 0) : nullptr;
    if (!rel || !rel->active)
        return nullptr;

    *data = static_cast<VN_RelSymmData *>(rel->data);
    if (*data && propagatingOnly && (*data)->hcLen <= 0)
        return nullptr;
    return own ? holder : partner;
}

static VN_Vector anglesOf(const float rotation[4][4])
{
    VN_Vector angles = VN_origin;
    VN_matrixExtractXyzRotation(rotation, &angles);
    return angles;
}

// a, then the way back through b
static void turnFrom(const float b[4][4], const float a[4][4], float out[4][4])
{
    float back[4][4];
    VN_matrixTranspose(b, back);
    VN_matrixMultiplySub3(a, back, out);
}

void vn_symmetrySetPair(__VN_Model *model, __VN_Model *reference)
{
    const VN_Vector inWorld = anglesOf(model->grot);
    VN_Vector inAncestor = VN_origin;
    if (const __VN_Model *ancestor =
            model != reference ? VN_modelCommonAncestor(model, reference) : nullptr) {
        float turn[4][4];
        turnFrom(ancestor->grot, model->grot, turn);
        inAncestor = anglesOf(turn);
    }

    const VN_RelSymmData &chosen = vn_symmetryDefaults;
    VN_RelSymmData *data = VN_symmetryCreateData(chosen.plane, chosen.hcLen, chosen.fStrt, chosen.fDurn,
                                                 &model->vrot, &inWorld, &inAncestor);
    if (!data)
        return;
    data->ref = chosen.ref;
    VN_edModelSetSymmetry(model, reference, data);
    VN_dopeFlagsSet(1, 0, 1, 1);
}

int VN_symmetryRelax()
{
    const VN_GrafList *list = vn_currentGrafList();
    int relaxed = 0;
    for (const __VN_GrafNode *node = list ? list->first : nullptr; node; node = node->next) {
        if (node->selected == VN_SELECTED_NOT || !vn_graftypeIsModel(node->type))
            continue;

        int index;
        VN_RelSymmData *data;
        const __VN_Elem *holder =
            VN_symmetryGetElem(static_cast<__VN_Model *>(node->data), &index, &data, 0, 1);
        if (auto *mirrored = holder ? static_cast<__VN_Model *>(holder->data) : nullptr) {
            VN_edElementRelaxConstraint(mirrored, node->type, VN_REL_SYMMETRY_CONSTRAINT);
            VN_symmetryCheckTagPropagation(mirrored);
            relaxed = 1;
        }
    }
    if (relaxed)
        VN_dopeFlagsSet(1, 0, 1, 1);
    return relaxed;
}

// --- the mirror

static float &squareToPlane(VN_Vector &v, int plane)
{
    return plane == VN_MIRROR_XY ? v.z : plane == VN_MIRROR_XZ ? v.y : v.x;
}

// From what the reference has turned since the pair was made, in the axes of the ancestor, or of the father or the world
// without one.
static VN_Vector mirroredRotation(const __VN_Model *reference, const __VN_Model *ancestor,
                                  const VN_RelSymmData &data, int local)
{
    float start[4][4], axes[4][4], turn[4][4];
    VN_matrixXyzRotation(ancestor ? &data.initARot : &data.initGRot, axes);
    VN_matrixXyzRotation(ancestor ? &data.initARot : local ? &data.initLRot : &data.initGRot, start);
    if (ancestor) {
        float now[4][4];
        turnFrom(ancestor->grot, reference->grot, now);
        turnFrom(now, start, turn);
    } else {
        turnFrom(start, local ? reference->mrot : reference->grot, turn);
    }

    // A turn about an axis that lies in the plane goes the other way.
    VN_Vector inPlane = {1, 1, 1};
    squareToPlane(inPlane, data.plane) = 0;
    VN_Vector angles = anglesOf(turn);
    float *const angle[] = {&angles.x, &angles.y, &angles.z};
    for (int i = 0; i < 3; ++i)
        if (std::fabs(axes[i][0] * inPlane.x + axes[i][1] * inPlane.y + axes[i][2] * inPlane.z) > 0.5f)
            *angle[i] = -*angle[i];

    float result[4][4];
    VN_matrixXyzRotation(&angles, turn);
    if (ancestor) {
        float back[4][4];
        VN_matrixTranspose(turn, back);
        VN_matrixMultiplySub3(start, ancestor->grot, result);
        VN_matrixMultiplySub3(back, result, result);
    } else {
        VN_matrixMultiplySub3(turn, start, result);
    }
    return anglesOf(result);
}

// The pose itself mirrored, without a thought for where it started: what keys need under a common ancestor
static VN_Vector mirroredAngles(const __VN_Model *model, const __VN_Model *reference,
                                const __VN_Model *ancestor, int plane)
{
    float turn[4][4];
    turnFrom(ancestor->grot, reference->grot, turn);
    VN_Vector angles = -anglesOf(turn);
    squareToPlane(angles, plane) *= -1.0f;

    VN_matrixXyzRotation(&angles, turn);
    VN_matrixMultiplySub3(turn, ancestor->grot, turn);
    if (model->father)
        turnFrom(model->father->grot, turn, turn);
    return anglesOf(turn);
}

static VN_Vector mirroredPlace(const __VN_Model *model, const __VN_Model *reference,
                               const __VN_Model *ancestor, int plane, int local)
{
    VN_Vector place = local ? reference->trans : reference->gtrs;
    if (!ancestor) {
        squareToPlane(place, plane) *= -1.0f;
        return place;
    }

    float back[4][4];
    VN_matrixTranspose(ancestor->grot, back);
    const VN_Vector away = reference->gtrs - ancestor->gtrs;
    VN_vectorMultiplyMatrix(&away, back, &place, 1);
    squareToPlane(place, plane) *= -1.0f;
    VN_vectorMultiplyMatrix(&place, ancestor->grot, &place, 1);
    place += ancestor->gtrs;

    if (local && model->father && vn_placementInverse(model->father->gmat, back))
        VN_vectorMultiplyMatrix(&place, back, &place, 1);
    return place;
}

void vn_symmetryVector(__VN_Model *model, __VN_Model *reference, int transfo, VN_RelSymmData *data, int local,
                       VN_Vector *out)
{
    const VN_RelSymmData &settings = data ? *data : vn_symmetryDefaults;
    const __VN_Model *ancestor =
        data && data->ref && model != reference ? VN_modelCommonAncestor(model, reference) : nullptr;

    if (transfo == VN_CNSMODE_SCALING)
        *out = local ? reference->scal : reference->gscl;
    else if (transfo == VN_CNSMODE_TRANSLATION)
        *out = mirroredPlace(model, reference, ancestor, settings.plane, local);
    else if (local && ancestor)
        *out = mirroredAngles(model, reference, ancestor, settings.plane);
    else
        *out = mirroredRotation(reference, ancestor, settings, local);
}
