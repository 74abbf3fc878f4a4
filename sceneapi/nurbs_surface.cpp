/*
 * Creates and edits NURBS surface models, reads and sets their knots, moves their start and makes
 * several compatible. The QLN_ functions refuse null pointers, then pass a lambda to a shared
 * helper along with `kind`, which tells it what sort of model to expect. Create and edit share one
 * path: a Description bundles the arguments, verifyArgs checks them, and newSurface builds the
 * geometry when the helper calls back. Work on knots and points goes through nurbs_knots.h, one
 * direction at a time.
 */
#include "sceneapi/nurbs_surface.h"

#include <algorithm>

#include "core/geometry/trim/seam_move.h"
#include "sceneapi/new_geometry.h"
#include "sceneapi/nurbs_knots.h"

// Handed to the shared helpers, so that creating, editing and reading agree on the model type, the
// complaint and the way to dispose of a surface.
static constexpr qln_GeometryKind<VN_NurbsSrf> kind = {
    VN_MODELTYPE_NURBS_SURFACE, "qln_nurbsSurfaceVerify(): Model is not a NURBS Surface", VN_nurbsSrfDispose};

int qln_nurbsSurfaceVerify(const QLN_Scene *scn, const QLN_Elem *el)
{
    return qln_modelTypeVerify(scn, el, kind.type, kind.complaint);
}

int qln_nurbsSurfaceCtrlVertexGetIndices(const QLN_Scene *scn, const QLN_Elem *el, int nb,
                                         QLN_SubElem *sub_el, int *vtx_idx)
{
    return qln_pointIndices({"qln_nurbsSurfaceCtrlVertexGetIndices():", scn, el, nb, sub_el},
                            qln_nurbsSurfaceVerify, QLN_PART_NURBS_SURFACE_POINT, vtx_idx);
}

// --- from the caller's description

namespace
{
// Borrows the caller's arrays without copying them, so it must not outlive the call. `degree`,
// `closed` and `nbVertices` each hold two values, U first.
struct Description {
    const int *degree;
    int param;
    const short *closed;
    const int *nbVertices;
    const QLN_DVector *vertices;
};
} // namespace

// Checked whatever the verification flags say: a surface with fewer vertices can't be evaluated.
static int verifyArgs(const char *function, const Description &given)
{
    // The null check comes first because the loops below read both entries of these arrays.
    if (const int status = qln_refuseNull(function, {{given.degree, "pnDegree:"},
                                                     {given.closed, "pbClosed:"},
                                                     {given.nbVertices, "pnCtrlVertices:"},
                                                     {given.vertices, "pvecCtrlVertices:"}}))
        return status;
    for (int i = 0; i < 2; ++i)
        if (given.degree[i] < 1 || given.degree[i] >= qln_mostPoints)
            return VN_error(VN_ERR_BAD_ARGUMENT, "pnDegree:");
    // Each direction needs at least degree + 1 vertices, closed or not: a cubic needs 4.
    for (int i = 0; i < 2; ++i)
        if (given.nbVertices[i] <= given.degree[i] || given.nbVertices[i] > qln_mostPoints)
            return VN_error(VN_ERR_BAD_ARGUMENT, "nbCtrlVertices:");
    if (given.param < VN_KNOTS_UNIFORM || given.param > VN_KNOTS_CENTRIPETAL)
        return VN_error(VN_ERR_BAD_ARGUMENT, "param:");
    // The product is taken in 64 bits. The limits above keep it at 32767 x 32767 = 1073676289 or
    // less, so newSurface can hold it in an int.
    return qln_refuseInfinite(function, int64_t(given.nbVertices[0]) * given.nbVertices[1], given.vertices,
                              VN_MODELTYPE_NURBS_SURFACE);
}

// Expects arguments that verifyArgs has passed. On failure it returns null with the error in
// `status`, and nothing half built is left behind; on success the surface goes to the caller.
static VN_NurbsSrf *newSurface(const Description &given, int *status)
{
    VN_NurbsSrf *surface = VN_nurbsSrfAllocate();
    if (!surface) {
        *status = VN_error(VN_ERR_MEMORY, "NURBS Surface");
        return nullptr;
    }

    qln_fillDirection(&surface->uDir, given.degree[0], given.closed[0] != 0, given.nbVertices[0]);
    qln_fillDirection(&surface->vDir, given.degree[1], given.closed[1] != 0, given.nbVertices[1]);
    // U varies fastest in the points, as in the caller's array, so they can be copied straight
    // through.
    surface->noPoints = given.nbVertices[0] * given.nbVertices[1];
    surface->uniformity = given.param;
    if (given.degree[0] == 1)
        surface->uNoStep = 1; // one sample for each straight span
    if (given.degree[1] == 1)
        surface->vNoStep = 1;
    if (!qln_fillPoints(&surface->points, surface->noPoints, given.vertices)) {
        VN_nurbsSrfDispose(&surface);
        *status = VN_error(VN_ERR_ERROR, "Error allocating memory");
        return nullptr;
    }
    // Must come last: it works from the counts, uniformity and points set above, and nothing else
    // here gives the new surface its knots.
    VN_knotsSrfReparametrization(surface);

    return surface;
}

int QLN_nurbsSurfaceCreate(const QLN_Scene *scn, const int *pnDegree, int param, const short *pbClosed,
                           const int *pnCtrlVertices, const QLN_DVector *pvecCtrlVertices, QLN_Elem *pelmSrf)
{
    const char *function = "QLN_nurbsSurfaceCreate():";
    if (const int status = qln_refuseNull(function, {{scn, "pscn:"}}))
        return status;
    const Description given = {pnDegree, param, pbClosed, pnCtrlVertices, pvecCtrlVertices};
    if (const int status = verifyArgs(function, given))
        return status;
    // Checked after the description, so if both are bad the caller hears about the description.
    if (const int status = qln_refuseNull(function, {{pelmSrf, "pelmSrf:"}}))
        return status;

    // The surface is only built when the helper calls back. The inner `status` hides nothing that
    // is needed: it is where newSurface leaves its error.
    return qln_createModelOf(scn, kind, pelmSrf, [&](int *status) { return newSurface(given, status); });
}

int QLN_nurbsSurfaceEdit(const QLN_Scene *scn, const QLN_Elem *el, const int *pnDegree, int param,
                         const short *pbClosed, const int *pnCtrlVertices,
                         const QLN_DVector *pvecCtrlVertices)
{
    // Null pointers and bad arguments are caught by the extended function, so messages carry its
    // name.
    return QLN_nurbsSurfaceEditExtended(scn, el, QLN_GEOM_ORIGINAL, /*index=*/0, pnDegree, param, pbClosed,
                                        pnCtrlVertices, pvecCtrlVertices);
}

int QLN_nurbsSurfaceEditExtended(const QLN_Scene *scn, const QLN_Elem *el, VN_GeomType geom, int index,
                                 const int *pnDegree, int param, const short *pbClosed,
                                 const int *pnCtrlVertices, const QLN_DVector *pvecCtrlVertices)
{
    const char *function = "QLN_nurbsSurfaceEditExtended():";
    if (const int status = qln_refuseNull(function, {{scn, "pscn:"}, {el, "pelmSrf:"}}))
        return status;
    const Description given = {pnDegree, param, pbClosed, pnCtrlVertices, pvecCtrlVertices};
    if (const int status = verifyArgs(function, given))
        return status;

    // The description has been checked in full by now, so bad arguments never reach the existing
    // geometry.
    return qln_replaceGeometry(scn, el, kind, geom, index,
                               [&](int *status) { return newSurface(given, status); });
}

// --- knots

int QLN_nurbsSurfaceGetNbKnots(const QLN_Scene *scn, const QLN_Elem *el, int *nbKnotsU, int *nbKnotsV)
{
    if (const int status = qln_refuseNull(
            "QLN_nurbsSurfaceGetNbKnots(): ",
            {{scn, "scene:"}, {el, "nurbsSurface:"}, {nbKnotsU, "nbKnotsU:"}, {nbKnotsV, "nbKnotsV:"}}))
        return status;

    // Reads the original geometry; the counts of a deformed or other shape are not consulted.
    return qln_withGeometry(scn, el, kind, QLN_GEOM_ORIGINAL, /*index=*/0,
                            [=](__VN_Model *, const VN_NurbsSrf *surface) {
                                *nbKnotsU = surface->uDir.noKnots;
                                *nbKnotsV = surface->vDir.noKnots;
                                return 0;
                            });
}

static int refuseNullKnots(const char *function, const QLN_Scene *scn, const QLN_Elem *el, int nbKnotsU,
                           int nbKnotsV, const double *knotsU, const double *knotsV)
{
    // A count of 0 means that direction is left out, so its array may be null. `scn` then stands
    // in as a pointer that has its own check in the same list.
    return qln_refuseNull(function, {{scn, "scene:"},
                                     {el, "nurbsSurface:"},
                                     {nbKnotsU ? static_cast<const void *>(knotsU) : scn, "knotsU:"},
                                     {nbKnotsV ? static_cast<const void *>(knotsV) : scn, "knotsV:"}});
}

// A count of 0 is no mismatch, since it leaves the direction out.
static bool isCountWrong(const VN_NurbsDir &dir, int count)
{
    return count != 0 && count != dir.noKnots;
}

int QLN_nurbsSurfaceGetKnots(const QLN_Scene *scn, const QLN_Elem *el, VN_GeomType geom, int index,
                             int nbKnotsU, int nbKnotsV, double *knotsU, double *knotsV)
{
    if (const int status =
            refuseNullKnots("QLN_nurbsSurfaceGetKnots(): ", scn, el, nbKnotsU, nbKnotsV, knotsU, knotsV))
        return status;

    return qln_withGeometry(scn, el, kind, geom, index, [=](__VN_Model *, const VN_NurbsSrf *surface) {
        const VN_NurbsDir &u = surface->uDir, &v = surface->vDir;
        // Copies what fits even if the count is wrong: with 9 knots, a count of 5 gives the first
        // 5, and 12 gives all 9 and leaves the rest of the array alone. Negative counts copy
        // nothing. The error is returned after the copying.
        std::copy_n(u.knots, std::clamp(nbKnotsU, 0, u.noKnots), knotsU);
        std::copy_n(v.knots, std::clamp(nbKnotsV, 0, v.noKnots), knotsV);
        return isCountWrong(u, nbKnotsU) || isCountWrong(v, nbKnotsV)
                   ? VN_error(QLN_ERR_COUNT, "QLN_nurbsSurfaceGetKnots(): Incorrect knot count given")
                   : 0;
    });
}

int QLN_nurbsSurfaceSetKnots(const QLN_Scene *scn, const QLN_Elem *el, VN_GeomType geom, int index,
                             int nbKnotsU, int nbKnotsV, const double *knotsU, const double *knotsV)
{
    const char *function = "QLN_nurbsSurfaceSetKnots():";
    if (const int status =
            refuseNullKnots("QLN_nurbsSurfaceSetKnots(): ", scn, el, nbKnotsU, nbKnotsV, knotsU, knotsV))
        return status;

    return qln_withModelOf(scn, el, kind, [=](__VN_Elem *, __VN_Model *model) {
        // Must precede QLN_modelGetData: for the current geometry it may make a separate
        // definition, and a pointer fetched earlier could belong to the original.
        if (const int status = qln_prepareKnots(function, model, geom, index))
            return status;
        auto *surface = static_cast<VN_NurbsSrf *>(QLN_modelGetData(model, geom, index));
        if (!surface)
            return VN_error(QLN_ERR_NO_GEOMETRY, "QLN_nurbsSurfaceSetKnots(): No valid model data.");
        if (isCountWrong(surface->uDir, nbKnotsU) || isCountWrong(surface->vDir, nbKnotsV))
            return VN_error(QLN_ERR_COUNT, "QLN_nurbsSurfaceSetKnots(): Incorrect knot count given");

        // Both directions are checked into copies before either is stored, so bad V knots can't
        // leave the surface with new U knots only.
        std::vector<double> goodU, goodV;
        if (nbKnotsU)
            if (const int status = qln_checkKnots(function, surface->uDir, knotsU, &goodU))
                return status;
        if (nbKnotsV)
            if (const int status = qln_checkKnots(function, surface->vDir, knotsV, &goodV))
                return status;

        // Waits until nothing can fail any more, so a refused call keeps the lines. They were
        // drawn from the old knots.
        VN_nurbsSrfDisposeLines(surface); // those for display
        if (nbKnotsU)
            qln_takeKnots(&surface->uDir, goodU);
        if (nbKnotsV)
            qln_takeKnots(&surface->vDir, goodV);
        surface->uniformity = VN_KNOTS_NON_UNIFORM; // keeps these knots
        qln_knotsChanged(model, geom);
        return 0;
    });
}

int QLN_nurbsSurfaceShiftParameterization(const QLN_Scene *scn, const QLN_Elem *el, int u, int v)
{
    if (const int status = qln_refuseNull("QLN_nurbsSurfaceShiftParameterization(): ",
                                          {{scn, "scene:"}, {el, "nurbsSurface:"}}))
        return status;

    return qln_withGeometry(
        scn, el, kind, QLN_GEOM_ORIGINAL, /*index=*/0, [=](__VN_Model *model, const VN_NurbsSrf *) {
            // One pass for each direction, each with its own table, so clusters and envelopes have
            // followed the U move before the V move starts. The geometry passed in goes unused,
            // because qln_reorderShapes visits all shapes itself.
            for (const bool inV : {false, true})
                qln_reorderShapes(model, [=](void *definition, int *newNumbers) {
                    auto *surface = static_cast<VN_NurbsSrf *>(definition);
                    const int nbU = surface->uDir.noPoints, nbV = surface->vDir.noPoints;
                    VN_nurbsSrfDisposeLines(surface);
                    vn_moveSeam(surface, inV, inV ? v : u); // adapts trims and projected curves
                    // In a grid of 4 x 3 points, neighbours in V are 4 apart and there are 4 such
                    // columns, starting 1 apart. Neighbours in U are 1 apart, in 3 rows that start
                    // 4 apart.
                    if (inV)
                        qln_shiftStart(&surface->vDir, v, surface->points, /*step=*/nbU, /*count=*/nbU,
                                       /*rowStep=*/1, newNumbers);
                    else
                        qln_shiftStart(&surface->uDir, u, surface->points, /*step=*/1, /*count=*/nbV,
                                       /*rowStep=*/nbU, newNumbers);
                });
            return 0;
        });
}

int QLN_nurbsSurfaceMakeCompatible(const QLN_Scene *scn, int nb, const QLN_Elem *surfaces, int direction)
{
    if (const int status = qln_refuseNull("QLN_nurbsSurfaceMakeCompatible(): ",
                                          {{scn, "scene:"}, {surfaces, "nurbsSurfaces:"}}))
        return status;
    // Any other direction returns 0 without touching a surface.
    if (direction != 0 && direction != 1)
        return 0;
    // The change is made on an array of surfaces that the helper supplies, with VN_nurbsSrfCopy
    // given to it for making copies.
    return qln_makeCompatible(scn, nb, surfaces, kind, VN_nurbsSrfCopy, [=](VN_NurbsSrf **copies, int count) {
        VN_nurbsSrfMakeCompatible(copies, count, direction);
    });
}
