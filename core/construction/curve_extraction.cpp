/*
 * Takes a curve from a patch, NURBS surface or face and makes it a model of its own. The type of
 * the surface decides how the curve is found; it is then transformed by the surface's matrix and
 * stored in the new model. If relations are on, the model is linked to the surface, and updates
 * repeat the extraction when a digest of surface, settings and curve has changed.
 */
#include "core/construction/curve_extraction.h"
#include "core/anim/updlist.h"
#include "core/construction/model_digest.h"

#include <stdlib.h>

#include "core/construction/surface_of_curves.h"
#include "core/database/relation_types.h"
#include "core/database/reldata.h"
#include "core/database/sceneelem.h"
#include "core/geometry/face.h"
#include "core/geometry/patch/patch_grid.h"
#include "core/geometry/trim/composite.h"
#include "core/model/current_scene.h"
#include "core/model/geometry_kind.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/system/alloc.h"
#include "core/system/errors.h"
#include "core/system/manipulation.h"
#include "core/system/matrix.h"
#include "core/system/text.h"

__VN_ExtractData *VN_extractDataAllocate()
{
    auto *data = static_cast<__VN_ExtractData *>(VN_calloc(1, sizeof(__VN_ExtractData)));
    if (data)
        data->inUDir = 1;
    return data;
}

void VN_extractDataDispose(__VN_ExtractData **data)
{
    if (!data)
        return;
    // The struct comes from calloc and goes back with free; a null *data is fine here.
    free(*data);
    *data = nullptr;
}

// ---- Taking a curve from a surface; null: it has no such curve

static VN_Spline *extractFromPatch(VN_Patch *patch, const __VN_ExtractData &extraction)
{
    const bool alongV = extraction.inUDir != 0;
    // The location is checked against the direction across the curve, hence the negated flag. Both
    // borders count: with 4 segments, 0 to 4 are valid and 4.5 gives no curve.
    const int segments = patchDirection(patch, !alongV).segments;
    const bool isOnSurface = extraction.location >= 0 && extraction.location <= segments && segments > 0;
    return isOnSurface ? VN_patchExtractSpline(patch, alongV, float(extraction.location)) : nullptr;
}

static __VN_NurbsCrv *extractDrawnCurve(VN_NurbsSrf *srf, const __VN_ExtractData &extraction)
{
    int count = 0;
    __VN_NurbsCrv **curves = extraction.crvType == VN_EXTRACT_TRIM ? VN_nurbsTrimRemvPtsOnBorder(srf, &count)
                                                                   : VN_nurbsSrfGetProjCrv(srf, &count);
    __VN_NurbsCrv *curve = nullptr;
    if (curves && extraction.trimNo >= 0 && extraction.trimNo < count)
        curve = VN_nurbsSrfExtractTrimCurve(srf, extraction.trimNo, curves);
    // The list and its curves belong to this function and are disposed of whether or not one was
    // chosen. The curve returned outlives them.
    for (int i = 0; curves && i < count; ++i)
        VN_nurbsCrvDispose(&curves[i]);
    free(curves);
    return curve;
}

static __VN_NurbsCrv *extractFromNurbs(VN_NurbsSrf *srf, const __VN_ExtractData &extraction)
{
    if (extraction.crvType != VN_EXTRACT_ISO)
        return extractDrawnCurve(srf, extraction);
    const VN_NurbsDir &across = extraction.inUDir == 0 ? srf->uDir : srf->vDir;
    // Here the location is a parameter of the surface between the two ends of its range, not a
    // number of segments as for patches.
    const bool isOnSurface = extraction.location >= across.start && extraction.location <= across.end;
    return isOnSurface ? VN_nurbsSrfExtractCurve(srf, extraction.location, extraction.inUDir != 0) : nullptr;
}

namespace
{
struct ExtractedCurve {
    VN_ModelType type;
    void *geometry;
};
} // namespace

static ExtractedCurve extractCurve(const __VN_Model *surface, const __VN_ExtractData &extraction)
{
    // Null geometry stands for "no such curve", which callers test before they use the type.
    ExtractedCurve curve = {VN_MODELTYPE_SPLINE, nullptr};
    void *geometry = surface->definition;
    if (surface->type == VN_MODELTYPE_PATCH) {
        curve.geometry = extractFromPatch(static_cast<VN_Patch *>(geometry), extraction);
    } else if (surface->type == VN_MODELTYPE_NURBS_SURFACE) {
        curve = {VN_MODELTYPE_NURBS_CURVE,
                 extractFromNurbs(static_cast<VN_NurbsSrf *>(geometry), extraction)};
    } else if (surface->type == VN_MODELTYPE_FACE) {
        auto *face = static_cast<VN_Face *>(geometry);
        // A spline face with 2 holes has 3 contours: holeNo 0 is the outer one, 1 and 2 are
        // holes[0] and holes[1]. A NURBS face with nbHoles 3 uses holeNo 0 to 2 directly as index.
        const int contours =
            face->nbHoles + (face->isSpline ? 1 : 0); // NURBS faces count the outer one as a hole
        if (extraction.holeNo < 0 || extraction.holeNo >= contours)
            return curve;
        // Copies are needed because the curve is transformed below and then owned by another
        // model.
        if (face->isSpline)
            curve.geometry =
                VN_splineCopy(extraction.holeNo == 0 ? &face->contour : &face->holes[extraction.holeNo - 1]);
        else
            curve = {VN_MODELTYPE_NURBS_CURVE, VN_nurbsCrvCopy(&face->nurbsCurves[extraction.holeNo])};
    }

    // The matrix is worked into the points, so the curve lies on the surface without sharing its
    // transformation. Normals need the transposed inverse to stay right under uneven scaling.
    if (curve.geometry) {
        float normals[4][4];
        VN_matrixTransposeInverse(surface->latdep->gmat, normals);
        vn_geometryKind(curve.type)->transform(curve.geometry, surface->latdep->gmat, normals);
    }
    return curve;
}

__VN_Model *vn_modelExtractCurve(__VN_Model *surface, const __VN_ExtractData &extraction, bool select)
{
    VN_GrafList *list = vn_currentGrafList();
    const ExtractedCurve extracted = list ? extractCurve(surface, extraction) : ExtractedCurve();
    __VN_Model *curve = nullptr;
    // The model is made only once there is geometry, so a refusal adds nothing to the scene and
    // leaves the selection as it was.
    if (!extracted.geometry ||
        !vn_modelTakeSurface(&curve, extracted.type == VN_MODELTYPE_SPLINE ? "spline" : "nurbs",
                             extracted.type, extracted.geometry))
        return nullptr;

    if (select)
        vn_unselectAll();
    VN_graflistAddData(list, curve, VN_GRAF_MODEL, select);
    // Without the relation the curve is still returned, but it does not follow the surface. The
    // relation gets its own copy of the settings, as the caller's may not last.
    if (VN_glbManip.modellingRelation)
        if (__VN_ExtractData *data = VN_extractDataAllocate()) {
            *data = extraction;
            VN_edModelSetExtract(curve, surface, data);
        }
    return curve;
}

// ---- Following the surface

static uint64_t digestOf(const __VN_Model *surface, const __VN_Model *curve,
                         const __VN_ExtractData &extraction)
{
    // Whatever extractCurve reads has to enter this digest; a setting left out could change
    // without the curve being updated.
    vn_Digest digest;
    vn_digestCurve(&digest, surface); // its matrix, and the contours of a face
    if (surface->type == VN_MODELTYPE_PATCH) {
        const auto *patch = static_cast<VN_Patch *>(surface->definition);
        for (const int setting : {int(patch->uType), int(patch->vType), patch->uNbPoints, patch->vNbPoints,
                                  int(patch->uClosed), int(patch->vClosed), patch->uStep, patch->vStep})
            digest.add(setting);
        digest.add(patch->uTension);
        digest.add(patch->vTension);
        if (patch->points)
            digest.add(patch->points,
                       size_t(patch->uNbPoints) * size_t(patch->vNbPoints) * sizeof(VN_Hvector));
    } else if (surface->type == VN_MODELTYPE_NURBS_SURFACE) {
        const auto *srf = static_cast<VN_NurbsSrf *>(surface->definition);
        digest.addSurface(*srf);
        // The same choice between trims and projections as in extractDrawnCurve. For an iso curve
        // the loop below does not run, so changes of the drawn curves cause no new extraction.
        const VN_NurbsCompCrv *const *drawn = extraction.crvType == VN_EXTRACT_TRIM ? srf->trims : srf->projs;
        const int count = extraction.crvType == VN_EXTRACT_TRIM ? srf->noTrims : srf->noProjs;
        for (int i = 0; extraction.crvType != VN_EXTRACT_ISO && i < count; ++i)
            for (int k = 0; k < drawn[i]->count; ++k)
                digest.addNurbs(*drawn[i]->curves[k]);
    }
    digest.add(extraction.location);
    for (const int number :
         {extraction.inUDir, int(extraction.crvType), extraction.holeNo, extraction.trimNo})
        digest.add(number);
    // With the address of the curve's own geometry included, replacing that geometry also counts
    // as a change.
    digest.add(curve->nbdef > 0 ? curve->data[0] : nullptr);
    return digest.value();
}

void VN_extractionUpdate(VN_UpdNode *node, float)
{
    __VN_Model *curve = vn_modelOf(node);
    auto *extraction = static_cast<__VN_ExtractData *>(node->data);
    __VN_Model *surface = vn_updNodeCurve(node, 0);
    if (!curve || !extraction || !surface ||
        vn_surfaceIsUpToDate(curve, extraction->madeFrom, digestOf(surface, curve, *extraction)))
        return;

    const ExtractedCurve extracted = extractCurve(surface, *extraction);
    // The surface may have lost the curve, for example when a hole was removed or the location is
    // now beyond its border. The user is told, and no new geometry is stored.
    if (!extracted.geometry) {
        vn_surfaceMessage("Your relation has been deleted.", VN_SEVERITY_WARNING);
        vn_surfaceForgetCurve(surface, VN_REL_EXTRACTED_CURVE);
        return;
    }
    // The name has to be carried over before vn_modelTakeSurface puts the new spline in place of
    // the former one.
    if (const VN_Spline *former = vn_modelSpline(curve); former && extracted.type == VN_MODELTYPE_SPLINE)
        VN_strSet(&static_cast<VN_Spline *>(extracted.geometry)->name, former->name);
    vn_modelTakeSurface(&curve, "", extracted.type, extracted.geometry);
    // The digest is taken again after the exchange, since the one compared above contained the
    // address of the former geometry.
    extraction->madeFrom = digestOf(surface, curve, *extraction);
    vn_surfaceChanged(curve);
}
