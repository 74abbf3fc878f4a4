/*
 * Feeds the data that defines a shape into the caller's digest, through the digest's own method
 * for each kind of geometry. One entry point takes an untyped pointer, so the type passed with it
 * must match what it points to. The other starts from a model and adds its latdep matrix before
 * the outline and holes, so the same curve placed elsewhere adds different data.
 */
#include "core/construction/model_digest.h"

#include "core/construction/surface_of_curves.h"
#include "core/geometry/face.h"
#include "core/geometry/mesh.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/geometry/spline.h"
#include "core/geometry/trim/composite.h"
#include "core/model/model.h"

void vn_digestGeometry(vn_Digest *digest, VN_ModelType type, const void *geometry)
{
    if (type == VN_MODELTYPE_MESH)
        return digest->addMesh(*static_cast<const VN_Mesh *>(geometry));
    if (type == VN_MODELTYPE_PATCH)
        return digest->addPatch(*static_cast<const VN_Patch *>(geometry));
    if (type == VN_MODELTYPE_FACE)
        return digest->addFace(*static_cast<const VN_Face *>(geometry));
    if (type == VN_MODELTYPE_SPLINE)
        return digest->addSpline(*static_cast<const VN_Spline *>(geometry));
    if (type == VN_MODELTYPE_NURBS_CURVE)
        return digest->addNurbs(*static_cast<const __VN_NurbsCrv *>(geometry));
    // Types without a branch of their own add nothing, so the digest stays as it was.
    if (type != VN_MODELTYPE_NURBS_SURFACE)
        return;
    const auto &srf = *static_cast<const VN_NurbsSrf *>(geometry);
    digest->addTrimmed(srf);
    for (int i = 0; i < srf.noProjs; ++i)
        for (int k = 0; k < srf.projs[i]->count; ++k)
            digest->addNurbs(*srf.projs[i]->curves[k]);
}

void vn_digestCurve(vn_Digest *digest, const __VN_Model *curve)
{
    digest->add(curve->latdep->gmat, sizeof curve->latdep->gmat);
    if (const VN_Spline *spline = vn_modelSpline(curve))
        digest->addSpline(*spline);
    else if (const __VN_NurbsCrv *nurbs = vn_modelNurbsCrv(curve))
        digest->addNurbs(*nurbs);

    const auto *face = curve->type == VN_MODELTYPE_FACE ? static_cast<VN_Face *>(curve->definition) : nullptr;
    // With nbHoles 3, a spline face adds holes 0, 1 and 2, but a NURBS face adds only nurbsCurves
    // 1 and 2.
    for (int i = face && !face->isSpline ? 1 : 0; face && i < face->nbHoles; ++i)
        if (face->isSpline)
            digest->addSpline(face->holes[i]);
        else
            digest->addNurbs(face->nurbsCurves[i]);
}
