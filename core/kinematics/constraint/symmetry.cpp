// Symmetry between two models: finding and setting the pair, and mirroring transformations.

#include <cmath>

#include "core/anim/dopesheet.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/kinematics/constraint.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/system/alloc.h"
#include "core/system/matrix.h"

VN_RelSymmData vn_symmetryDefaults = {VN_MIRROR_YZ, 0, 0, 0, 0, {}, {}, {}};

VN_RelSymmData *VN_symmetryCreateData(int plane, int hcLen, int fStrt, int fDurn, const VN_Vector *lRot,
                                      const VN_Vector *gRot, const VN_Vector *aRot)
{
    auto *data = static_cast<VN_RelSymmData *>(VN_calloc(1, sizeof(VN_RelSymmData)));
    if (!data)
        return nullptr;

    const VN_Vector none = {};
    *data = {plane, hcLen, fStrt, fDurn, 0, lRot ? *lRot : none, gRot ? *gRot : none, aRot ? *aRot : none};
    return data;
}

// The relation goes from the symmetric model to the one it mirrors. Only the symmetric model has the data.
__VN_Elem *VN_symmetryGetElem(__VN_Model *model, int *index, VN_RelSymmData **data, int propagatingOnly,
                              int wanted)
{
    if (data)
        *data = nullptr;
    VN_ElemDict *dict = vn_currentDict();
    __VN_Elem *elem = model && dict ? vn_elementOf(model) : nullptr;
    if (!elem)
        return nullptr;

    __VN_Elem *holder = elem, *other = nullptr;
    VN_ARelation *rel = VN_elemdictGetRelation(dict, elem, VN_REL_SYMMETRY_CONSTRAINT, chapters::models, 0);
    if (rel) {
        other = VN_elemdictGetElem(dict, chapters::models, rel->elem);
    } else {
        holder = other =
            VN_elemdictFindRelatedElem(dict, elem, VN_BACKWARD, VN_RELGR_TRANSFO, VN_REL_SYMMETRY_CONSTRAINT,
                                       chapters::models, nullptr, nullptr);
        rel = holder ? VN_elemdictGetRelationFromIds(dict, holder, VN_REL_SYMMETRY_CONSTRAINT,
                                                     chapters::models, elem->index, /*serial=*/-1)
                     : nullptr;
    }

    auto *relationData = rel ? static_cast<VN_RelSymmData *>(rel->data) : nullptr;
    if (!rel || !other || !rel->active || (propagatingOnly && relationData && relationData->hcLen <= 0))
        return nullptr;

    if (data)
        *data = relationData;
    __VN_Elem *result = wanted ? holder : other;
    if (index)
        *index = result->index;
    return result;
}

// --- setting and removing

// Multiply a rotation in place: by another one, or by its inverse
static void multiplyBy(float matrix[4][4], const float rotation[4][4])
{
    float result[4][4];
    VN_matrixMultiplySub3(matrix, rotation, result);
    VN_matrixCopy(result, matrix);
}

static void multiplyByInverse(float matrix[4][4], const float rotation[4][4])
{
    float back[4][4];
    VN_matrixTranspose(rotation, back);
    multiplyBy(matrix, back);
}

static VN_Vector anglesOf(const float rotation[4][4])
{
    VN_Vector angles = {};
    VN_matrixExtractXyzRotation(rotation, &angles);
    return angles;
}

static bool mirrorsAlong(int axis, const float matrix[4][4])
{
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j)
            if (!(std::fabs(matrix[i][j] - (i != j ? 0.0f : i == axis ? -1.0f : 1.0f)) < 1e-4f))
                return false;
    return true;
}

// Rotations are mirrored relative to the model's present rotation. But the models may be mirror images already, such as
// a left and a right wing, where the geometry of one is that of the other, or is mirrored along an axis of its own.
// The angles returned then keep them mirror images.
static VN_Vector startOf(const float model[4][4], const float reference[4][4], const VN_Vector &present)
{
    const int plane = vn_symmetryDefaults.plane;
    const int across = plane == VN_MIRROR_YZ ? 0 : plane == VN_MIRROR_XZ ? 1 : 2;
    float mirroring[4][4]; // mirrors the geometry of one into that of the other
    VN_matrixCopy(model, mirroring);
    for (int i = 0; i < 3; ++i)
        mirroring[i][across] = -mirroring[i][across];
    multiplyByInverse(mirroring, reference);

    VN_Vector start = {};
    if (mirrorsAlong(across, mirroring))
        return start;
    for (int axis = 0; axis < 3; ++axis)
        if (axis != across && mirrorsAlong(axis, mirroring)) {
            (&start.x)[3 - axis - across] = float(M_PI / 2); // turns one axis into the other
            return start;
        }
    return present;
}

void vn_symmetrySetPair(__VN_Model *model, __VN_Model *reference)
{
    const VN_Vector inWorld = startOf(model->grot, reference->grot, anglesOf(model->grot));
    const VN_Vector inFather = startOf(model->mrot, reference->mrot, model->vrot);
    VN_Vector inAncestor = VN_origin;
    if (const __VN_Model *ancestor =
            model != reference ? VN_modelCommonAncestor(model, reference) : nullptr) {
        float turn[4][4], other[4][4];
        VN_matrixCopy(model->grot, turn);
        VN_matrixCopy(reference->grot, other);
        multiplyByInverse(turn, ancestor->grot);
        multiplyByInverse(other, ancestor->grot);
        inAncestor = startOf(turn, other, anglesOf(turn));
    }

    const VN_RelSymmData &chosen = vn_symmetryDefaults;
    VN_RelSymmData *data = VN_symmetryCreateData(chosen.plane, chosen.hcLen, chosen.fStrt, chosen.fDurn,
                                                 &inFather, &inWorld, &inAncestor);
    if (!data)
        return;
    data->ref = chosen.ref;
    VN_edModelSetSymmetry(model, reference, data);
}

int VN_symmetryRelax()
{
    const VN_GrafList *list = vn_currentGrafList();
    int relaxed = 0;
    for (const __VN_GrafNode *node : vn_nodes(list)) {
        if (node->selected == VN_SELECTED_NOT || !vn_graftypeIsModel(node->type))
            continue;

        const __VN_Elem *holder = VN_symmetryGetElem(vn_modelOf(node), /*index=*/nullptr, /*data=*/nullptr,
                                                     VN_ANY_SYMMETRY, VN_GET_HOLDER);
        if (__VN_Model *mirrored = vn_modelOf(holder)) {
            VN_edElementRelaxConstraint(mirrored, node->type, VN_REL_SYMMETRY_CONSTRAINT);
            VN_symmetryCheckTagPropagation(mirrored);
            relaxed = 1;
        }
    }
    if (relaxed)
        vn_dopeRequest(VN_DOPE_NEW_RELATIONS | VN_DOPE_NEW_KEYS);
    return relaxed;
}

// --- mirroring

namespace
{
// The mirror plane in the axes of the world, or of a common ancestor
struct Mirror {
    VN_Vector signs; // -1 for the axis perpendicular to the plane
    const __VN_Model *axes;

    Mirror(__VN_Model *model, __VN_Model *reference, const VN_RelSymmData *data)
    {
        const int plane = data ? data->plane : vn_symmetryDefaults.plane;
        signs = {plane == VN_MIRROR_YZ ? -1.0f : 1.0f, plane == VN_MIRROR_XZ ? -1.0f : 1.0f,
                 plane == VN_MIRROR_XY ? -1.0f : 1.0f};
        axes = data && data->ref && model != reference ? VN_modelCommonAncestor(model, reference) : nullptr;
    }

    VN_Vector point(VN_Vector p) const { return {p.x * signs.x, p.y * signs.y, p.z * signs.z}; }

    // Multiplying a matrix by this one on both sides gives the mirrored transformation.
    void matrix(float out[4][4]) const
    {
        VN_matrixCopy(VN_identite, out);
        out[0][0] = signs.x;
        out[1][1] = signs.y;
        out[2][2] = signs.z;
    }
};
} // namespace

static VN_Vector mirroredPosition(const Mirror &mirror, __VN_Model *model, __VN_Model *reference, bool local)
{
    if (!mirror.axes)
        return mirror.point(local ? reference->trans : reference->gtrs);

    // Mirrors in the ancestor's axes
    const auto &rows = mirror.axes->grot;
    const VN_Vector centre = mirror.axes->gtrs;
    const VN_Vector d = {reference->gtrs.x - centre.x, reference->gtrs.y - centre.y,
                         reference->gtrs.z - centre.z};
    const auto along = [&](int i) { return rows[i][0] * d.x + rows[i][1] * d.y + rows[i][2] * d.z; };
    const VN_Vector p = mirror.point({along(0), along(1), along(2)});
    const auto world = [&](int i) { return p.x * rows[0][i] + p.y * rows[1][i] + p.z * rows[2][i]; };
    VN_Vector result = {world(0) + centre.x, world(1) + centre.y, world(2) + centre.z};
    if (local && model->father)
        VN_elemConvertPos(nullptr, model->father, &result, &result);
    return result;
}

// Mirrors the rotation of the reference, and applies it to the rotation that the model had when the constraint was
// made.
static VN_Vector mirroredRotation(const Mirror &mirror, __VN_Model *model, __VN_Model *reference, bool local,
                                  const VN_RelSymmData *data)
{
    float turn[4][4], start[4][4], across[4][4], result[4][4];
    VN_matrixCopy(local && !mirror.axes ? reference->mrot : reference->grot, turn);
    if (mirror.axes)
        multiplyByInverse(turn, mirror.axes->grot);

    const VN_Vector none = {};
    const VN_Vector &angles = !data         ? none
                              : mirror.axes ? data->initARot
                              : local       ? data->initLRot
                                            : data->initGRot;
    VN_matrixXyzRotation(&angles, start);
    mirror.matrix(across);

    VN_matrixCopy(start, result);
    multiplyBy(result, across);
    multiplyByInverse(result, start);
    multiplyBy(result, turn);
    multiplyBy(result, across);
    if (mirror.axes) {
        multiplyBy(result, mirror.axes->grot);
        if (local && model->father)
            multiplyByInverse(result, model->father->grot);
    }

    // The solution nearest to these angles is returned.
    VN_Vector solution = local ? model->vrot : VN_Vector{};
    VN_matrixExtractXyzRotation(result, &solution);
    return solution;
}

void vn_symmetryVector(__VN_Model *model, __VN_Model *reference, int transfo, VN_RelSymmData *data, int local,
                       VN_Vector *out)
{
    const Mirror mirror(model, reference, data);
    if (transfo == VN_CNSMODE_SCALING)
        *out = local ? reference->scal : reference->gscl;
    else if (transfo == VN_CNSMODE_ROTATION)
        *out = mirroredRotation(mirror, model, reference, local, data);
    else
        *out = mirroredPosition(mirror, model, reference, local);
}
