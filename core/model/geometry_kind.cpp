/*
 * Gives each of six geometry types a row of functions, so that callers can copy, free, compare and
 * transform a definition without knowing its record. vn_geometryKind finds the row for a model
 * type, and the functions in it cast the untyped pointer back and call the geometry library.
 * Nothing checks that cast, so a record must be passed to the row of its own type. The transfer
 * functions compare the layouts of both records and return 0 before they write points if these
 * differ. vn_modelShownCopy uses the same table to copy what a model shows.
 */
#include "core/model/geometry_kind.h"

#include <algorithm>
#include <cstring>

#include "core/geometry/face.h"
#include "core/geometry/folded_mesh.h"
#include "core/geometry/mesh.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/geometry/spline.h"
#include "core/model/model.h"

// `auto` lets copy functions with different parameter and return types fit the one signature of
// the table.
template <class Record, auto Copy>
static void *copyAs(void *geometry)
{
    return Copy(static_cast<Record *>(geometry));
}

// The dispose functions want the address of a pointer and get that of a local one. The caller's
// own pointer therefore keeps its old value and must not be used afterwards.
template <class Record, void (*Dispose)(Record **)>
static void disposeAs(void *geometry)
{
    auto *record = static_cast<Record *>(geometry);
    Dispose(&record);
}

// Drops the normal matrix, which is passed on for meshes alone.
template <class Record, void (*Transform)(Record *, const float (*)[4])>
static void transformAs(void *geometry, const float matrix[4][4], const float (*)[4])
{
    Transform(static_cast<Record *>(geometry), matrix);
}

template <class Record, void (*Apply)(Record *, const float (*)[4], int)>
static void applyAs(void *geometry, const float matrix[4][4], const float (*)[4])
{
    Apply(static_cast<Record *>(geometry), matrix, /*mask=*/0);
}

static void transformMesh(void *geometry, const float matrix[4][4], const float normalMatrix[4][4])
{
    VN_meshTransform(static_cast<VN_Mesh *>(geometry), matrix, normalMatrix);
}

// These copy points from one record to another, which must have the same number of points.

static int transferMesh(void *from, void *to)
{
    // The counts are compared before unfolding, so that shapes which can't match stay folded.
    auto *source = static_cast<VN_Mesh *>(from), *target = static_cast<VN_Mesh *>(to);
    if (source->nbVertices != target->nbVertices || source->nbPolygons != target->nbPolygons)
        return 0;
    // A folded shape may lack its arrays, and the loop below reads the polygons of both.
    vn_meshUnfold(source);
    vn_meshUnfold(target);
    // Equal counts don't prove equal polygons: two with 3 and 5 nodes pass the test above against
    // two with 4 each, and are refused here.
    for (int i = 0; i < source->nbPolygons; ++i)
        if (source->polygons[i].nbNodes != target->polygons[i].nbNodes)
            return 0;

    VN_meshTransferVertices(source, target);
    return 1;
}

static int transferPatch(void *from, void *to)
{
    auto *source = static_cast<VN_Patch *>(from), *target = static_cast<VN_Patch *>(to);
    if (source->uNbPoints != target->uNbPoints || source->vNbPoints != target->vNbPoints)
        return 0;

    // A different number of lines is no reason to refuse, as the points alone decide. It only
    // rules out the plain transfer, which needs equal sampling.
    const bool sameLines = source->uLinePoints == target->uLinePoints &&
                           source->nbULines == target->nbULines &&
                           source->vLinePoints == target->vLinePoints && source->nbVLines == target->nbVLines;
    if (sameLines) {
        VN_patchTransferPoints(source, target);
    } else if (source->points && target->points) {
        // The target may be sampled more finely, so its lines are computed from the points.
        std::copy_n(source->points, size_t(source->uNbPoints) * source->vNbPoints, target->points);
        VN_patchComputeSurface(target);
    }
    return 1;
}

static int transferSpline(void *from, void *to)
{
    auto *source = static_cast<VN_Spline *>(from), *target = static_cast<VN_Spline *>(to);
    if (source->nbKey != target->nbKey)
        return 0;

    VN_splineTransferPoints(source, target);
    return 1;
}

// The number of knots must match too, because the NURBS transfers copy knots along with the
// points.
static bool sameLayout(const VN_NurbsDir &a, const VN_NurbsDir &b)
{
    return a.order == b.order && a.noPoints == b.noPoints && a.noKnots == b.noKnots;
}

// isSpline tells which array holds the curves, `holes` or `nurbsCurves`. It is compared first,
// together with nbHoles, so that the loop reads the same array in both faces and its index is
// valid for both.
static bool sameLayout(const VN_Face &a, const VN_Face &b)
{
    if (a.isSpline != b.isSpline || a.nbHoles != b.nbHoles || a.contour.nbKey != b.contour.nbKey)
        return false;

    for (int i = 0; i < a.nbHoles; ++i)
        if (a.isSpline ? a.holes[i].nbKey != b.holes[i].nbKey
                       : !sameLayout(a.nurbsCurves[i].dir, b.nurbsCurves[i].dir))
            return false;
    return true;
}

static int transferFace(void *from, void *to)
{
    auto *source = static_cast<VN_Face *>(from), *target = static_cast<VN_Face *>(to);
    if (!sameLayout(*source, *target))
        return 0;

    VN_faceTransferPoints(source, target);
    return 1;
}

static int transferCurve(void *from, void *to)
{
    auto *source = static_cast<__VN_NurbsCrv *>(from), *target = static_cast<__VN_NurbsCrv *>(to);
    if (!sameLayout(source->dir, target->dir))
        return 0;

    VN_nurbsCrvTransferPointsKnots(source, target);
    return 1;
}

static int transferSurface(void *from, void *to)
{
    auto *source = static_cast<VN_NurbsSrf *>(from), *target = static_cast<VN_NurbsSrf *>(to);
    if (!sameLayout(source->uDir, target->uDir) || !sameLayout(source->vDir, target->vDir))
        return 0;

    VN_nurbsSrfTransferPointsKnots(source, target);
    return 1;
}

// The number of points by which shapes are compared; for a face it is that of the outer contour.

static int countMesh(const void *geometry)
{
    return static_cast<const VN_Mesh *>(geometry)->nbVertices;
}

static int countPatch(const void *geometry)
{
    const auto *patch = static_cast<const VN_Patch *>(geometry);
    return patch->uNbPoints * patch->vNbPoints;
}

// In a face of NURBS curves the outer contour is nurbsCurves[0], so nbHoles includes it. With
// nbHoles at 0 there is no curve to read, and the result is 0.
static int countFace(const void *geometry)
{
    const auto *face = static_cast<const VN_Face *>(geometry);
    if (face->isSpline)
        return face->contour.nbKey;

    return face->nbHoles > 0 ? face->nurbsCurves[0].dir.noPoints : 0;
}

static int countSpline(const void *geometry)
{
    return static_cast<const VN_Spline *>(geometry)->nbKey;
}

static int countCurve(const void *geometry)
{
    return static_cast<const __VN_NurbsCrv *>(geometry)->dir.noPoints;
}

static int countSurface(const void *geometry)
{
    return static_cast<const VN_NurbsSrf *>(geometry)->noPoints;
}

// Rows are found by their type, so their order is free, but the functions within a row must follow
// the order of the fields in vn_GeometryKind. The table is static: a returned pointer stays valid
// and must not be freed.
const vn_GeometryKind *vn_geometryKind(VN_ModelType type)
{
    static const vn_GeometryKind kinds[] = {
        {VN_MODELTYPE_PATCH, copyAs<VN_Patch, VN_patchCopy>, disposeAs<VN_Patch, VN_patchDispose>,
         transferPatch, countPatch, transformAs<VN_Patch, VN_patchTransform>},
        {VN_MODELTYPE_FACE, copyAs<VN_Face, VN_faceCopy>, disposeAs<VN_Face, VN_faceDispose>, transferFace,
         countFace, transformAs<VN_Face, VN_faceTransform>},
        {VN_MODELTYPE_MESH, copyAs<VN_Mesh, VN_meshCopy>, disposeAs<VN_Mesh, VN_meshDispose>, transferMesh,
         countMesh, transformMesh},
        {VN_MODELTYPE_SPLINE, copyAs<VN_Spline, VN_splineCopy>, disposeAs<VN_Spline, VN_splineDispose>,
         transferSpline, countSpline, transformAs<VN_Spline, VN_splineTransform>},
        {VN_MODELTYPE_NURBS_CURVE, copyAs<__VN_NurbsCrv, VN_nurbsCrvCopy>,
         disposeAs<__VN_NurbsCrv, VN_nurbsCrvDispose>, transferCurve, countCurve,
         applyAs<__VN_NurbsCrv, VN_nurbsCrvApplyMatrix>},
        {VN_MODELTYPE_NURBS_SURFACE, copyAs<VN_NurbsSrf, VN_nurbsSrfCopy>,
         disposeAs<VN_NurbsSrf, VN_nurbsSrfDispose>, transferSurface, countSurface,
         applyAs<VN_NurbsSrf, VN_nurbsSrfApplyMatrix>},
    };

    for (const vn_GeometryKind &kind : kinds)
        if (kind.type == type)
            return &kind;

    return nullptr;
}

// The caller owns the result and frees it with the dispose function of the same kind.
void *vn_modelShownCopy(const __VN_Model *model)
{
    // A missing definition is treated like a type without a row: the copy stays null.
    const vn_GeometryKind *kind = model->definition ? vn_geometryKind(model->type) : nullptr;
    void *copy = kind ? kind->copy(model->definition) : nullptr;
    // Works on the copy, so the model's own definition keeps its points.
    vn_modelToOwnSpace(model, model->type, copy);
    return copy;
}
