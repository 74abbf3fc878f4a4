/*
 * Makes bicubic patch models out of a caller's arrays, or puts such a patch in the place of a
 * model's present geometry. Both ways gather the arrays in one Description, which verifyArgs must
 * accept before newPatch reads it, since newPatch indexes and multiplies without checks of its
 * own. The shared helpers then call newPatch through a lambda and take the finished patch, or the
 * status if there is none. The `kind` record ties these helpers to patches, with the model type,
 * the complaint for other models and the function that frees a patch.
 */
#include "sceneapi/patch.h"

#include "core/geometry/patch.h"
#include "core/geometry/spline.h"
#include "core/system/alloc.h"
#include "sceneapi/new_geometry.h"

// Creating, replacing and verifying all go by this one record, so the type that is checked is also
// the type that is made.
static constexpr qln_GeometryKind<VN_Patch> kind = {
    VN_MODELTYPE_PATCH, "qln_patchVerify(): Model is not a Patch", VN_patchDispose};

int qln_patchVerify(const QLN_Scene *scene, const QLN_Elem *el)
{
    return qln_modelTypeVerify(scene, el, kind.type, kind.complaint);
}

int qln_patchCtrlVertexGetIndices(const QLN_Scene *scn, const QLN_Elem *el, int nb, QLN_SubElem *sub_el,
                                  int *vtx_idx)
{
    // The model is checked with qln_patchVerify, and the handles must be of the kind
    // QLN_PART_PATCH_POINT.
    return qln_pointIndices({"qln_patchCtrlVertexGetIndices():", scn, el, nb, sub_el}, qln_patchVerify,
                            QLN_PART_PATCH_POINT, vtx_idx);
}

namespace
{
// Borrows the caller's arrays and owns nothing, so it is good only during the call. The first
// three are pairs, U at [0] and V at [1], and `vertices` holds nbVertices[0] x nbVertices[1]
// points.
struct Description {
    const int *type;
    const short *closed;
    const int *nbVertices;
    const QLN_DVector *vertices;
};
} // namespace

static constexpr int mostPoints = 32767; // the most that files can count

// Returns 0 if newPatch can work with the arrays. The order matters: null pointers are refused
// before the pairs are read, and the counts are checked before their product tells how many
// vertices to read.
static int verifyArgs(const char *function, const Description &given)
{
    if (const int status = qln_refuseNull(function, {{given.type, "pType:"},
                                                     {given.closed, "pbClosed:"},
                                                     {given.nbVertices, "pnCtrlVertices:"},
                                                     {given.vertices, "pvecCtrlVertices:"}}))
        return status;
    for (int i = 0; i < 2; ++i)
        if (given.nbVertices[i] < 1 || given.nbVertices[i] > mostPoints)
            return VN_error(VN_ERR_BAD_ARGUMENT, "pnCtrlVertices:");
    // Unknown spline types are refused only while models are verified. With that flag off they go
    // on to qln_setSplineType as they are.
    if (qln_verifyFlagGet(QLN_VERIFY_MODELS))
        for (int i = 0; i < 2; ++i)
            if (!qln_isSplineType(given.type[i]))
                return VN_error(VN_ERR_BAD_ARGUMENT, i == 0 ? "U type:" : "V type:");
    // Two counts of at most 32767 give at most 1073676289 vertices. The product is formed in 64
    // bits.
    return qln_refuseInfinite(function, int64_t(given.nbVertices[0]) * given.nbVertices[1], given.vertices);
}

// Returns a patch that the caller owns, or null with the reason in `*status`. On success `*status`
// isn't touched.
static VN_Patch *newPatch(const Description &given, int *status)
{
    VN_Patch *patch = VN_patchAllocate();
    if (!patch) {
        *status = VN_error(VN_ERR_MEMORY, "Patch");
        return nullptr;
    }

    qln_setSplineType(given.type[0], &patch->uType, &patch->uStep, &patch->uTension);
    qln_setSplineType(given.type[1], &patch->vType, &patch->vStep, &patch->vTension);
    patch->uClosed = given.closed[0] != 0;
    patch->vClosed = given.closed[1] != 0;
    const size_t nbU = size_t(given.nbVertices[0]), nbV = size_t(given.nbVertices[1]);
    patch->pointFlags = static_cast<uint16_t *>(VN_calloc(nbU * nbV, sizeof(uint16_t)));
    patch->points = static_cast<VN_Hvector *>(VN_calloc(nbU * nbV, sizeof(VN_Hvector)));
    if (!patch->pointFlags || !patch->points) {
        // One of the two arrays may exist already, so the whole patch is disposed of. Its counts
        // are set only further down, once both arrays are there.
        VN_patchDispose(&patch);
        *status = VN_error(VN_ERR_ERROR, "Error allocating memory");
        return nullptr;
    }

    patch->uNbPoints = given.nbVertices[0];
    patch->vNbPoints = given.nbVertices[1];
    for (size_t u = 0; u < nbU; ++u)
        for (size_t v = 0; v < nbV; ++v) {
            // The caller's grid runs along U first, the patch's own along V first, so the points
            // are transposed. With 4 x 3 points, u = 1 and v = 2 is read from 2 x 4 + 1 = 9 and
            // stored at 1 x 3 + 2 = 5.
            const QLN_DVector &from = given.vertices[v * nbU + u];
            VN_Hvector &to = patch->points[u * nbV + v];
            to.x = float(from.x);
            to.y = float(from.y);
            to.z = float(from.z);
        }
    // These three work on the filled patch, so they come after the types, closed flags, counts and
    // points.
    VN_patchUpdateMatrix(patch);
    VN_patchUpdateSurface(patch);
    VN_patchComputeSurface(patch);

    return patch;
}

int QLN_patchCreate(const QLN_Scene *pscn, const int *pType, const short *pbClosed, const int *pnCtrlVertices,
                    const QLN_DVector *pvecCtrlVertices, QLN_Elem *pelmPtc)
{
    const char *function = "QLN_patchCreate():";
    if (const int status = qln_refuseNull(function, {{pscn, "pscn:"}}))
        return status;
    const Description given = {pType, pbClosed, pnCtrlVertices, pvecCtrlVertices};
    if (const int status = verifyArgs(function, given))
        return status;
    // The place for the new element is checked last, so bad geometry is reported before a null
    // `pelmPtc`.
    if (const int status = qln_refuseNull(function, {{pelmPtc, "pelmPtc:"}}))
        return status;

    return qln_createModelOf(pscn, kind, pelmPtc, [&](int *status) { return newPatch(given, status); });
}

int QLN_patchEdit(const QLN_Scene *pscn, const QLN_Elem *pelmPtc, const int *pType, const short *pbClosed,
                  const int *pnCtrlVertices, const QLN_DVector *pvecCtrlVertices)
{
    // The plain edit is the extended one for the original geometry, with index 0. Complaints about
    // arguments thus carry the extended function's name.
    return QLN_patchEditExtended(pscn, pelmPtc, QLN_GEOM_ORIGINAL, /*index=*/0, pType, pbClosed,
                                 pnCtrlVertices, pvecCtrlVertices);
}

int QLN_patchEditExtended(const QLN_Scene *pscn, const QLN_Elem *pelmPtc, VN_GeomType geom, int index,
                          const int *pType, const short *pbClosed, const int *pnCtrlVertices,
                          const QLN_DVector *pvecCtrlVertices)
{
    const char *function = "QLN_patchEditExtended():";
    if (const int status = qln_refuseNull(function, {{pscn, "pscn:"}, {pelmPtc, "pelmPtc:"}}))
        return status;
    const Description given = {pType, pbClosed, pnCtrlVertices, pvecCtrlVertices};
    if (const int status = verifyArgs(function, given))
        return status;

    // The arrays have passed verifyArgs by now, so bad arguments end the call before any geometry
    // is replaced.
    return qln_replaceGeometry(pscn, pelmPtc, kind, geom, index,
                               [&](int *status) { return newPatch(given, status); });
}
