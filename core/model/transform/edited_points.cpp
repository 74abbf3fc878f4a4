/*
 * Decides which geometry a point edit works on, and brings what depends on its points up to date
 * in two stages. While points move, vn_editedPointsMoved refreshes the geometry by type, and
 * vn_meshPointsMoved passes the change of a mesh on to the display. vn_pointsSettled belongs after
 * the last move, since new knots and a new undeformed shape are computed from the final points. It
 * looks up the geometry again itself, so both stages work on the one that vn_editedGeometry
 * chooses.
 */
#include "core/model/transform/edited_points.h"

#include "core/deform/envelope.h"
#include "core/deform/unkeyed_points.h"
#include "core/geometry/face.h"
#include "core/geometry/mesh.h"
#include "core/geometry/mesh_changes.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/geometry/spline.h"
#include "core/matter/render/rendertri.h"
#include "core/model/graflist/display_record.h"
#include "core/model/graflist/display_triangles.h"
#include "core/model/model.h"
#include "core/qstretch/quick_stretch.h"
#include "core/system/matrix.h"

void *vn_editedGeometry(__VN_Model *model)
{
    // With an active envelope the points being moved are those of the definition, not of an entry
    // in data. Faces are excepted and use data even then.
    if (model->type != VN_MODELTYPE_FACE && VN_envelopActive(model))
        return model->definition;
    // An index past the end gives null, so callers must test the result: with nbdef 3, curdef 2 is
    // the last that yields geometry.
    return model->data && model->curdef < model->nbdef ? model->data[model->curdef] : nullptr;
}

// Updates lines, normals and borders. Moving a point to its own place marks the whole curve as changed.
static void touchCurve(__VN_NurbsCrv *curve)
{
    if (curve->dir.noPoints > 0 && curve->points) {
        const VN_NurbsPoint &point = curve->points[0];
        // Points are stored multiplied by their weight, while the function takes plain
        // coordinates. A stored x of 6 with w 2 is passed as 3; passing 6 would really move the
        // point.
        VN_nurbsCrvMovePoint(curve, /*index=*/0, point.x / point.w, point.y / point.w, point.z / point.w);
    }
}

void vn_editedPointsMoved(void *geometry, VN_ModelType type)
{
    switch (type) {
    case VN_MODELTYPE_SPLINE:
        return VN_splineTouch(static_cast<VN_Spline *>(geometry));
    case VN_MODELTYPE_FACE: {
        auto *face = static_cast<VN_Face *>(geometry);
        VN_faceTouch(face);
        // The test of isSpline is part of the loop condition, so for a spline face no curve is
        // touched.
        for (int i = 0; !face->isSpline && i < face->nbHoles; ++i)
            touchCurve(&face->nurbsCurves[i]);
        return;
    }
    case VN_MODELTYPE_PATCH:
        return VN_patchComputeSurface(static_cast<VN_Patch *>(geometry));
    case VN_MODELTYPE_MESH:
        // The identity matrix without a position leaves the vertices where they are; the call is
        // made for the updates that come with it.
        return VN_meshTransformSelectedVertices(static_cast<VN_Mesh *>(geometry), /*position=*/nullptr,
                                                /*absolute=*/0, VN_identite);
    case VN_MODELTYPE_NURBS_CURVE:
        return touchCurve(static_cast<__VN_NurbsCrv *>(geometry));
    case VN_MODELTYPE_NURBS_SURFACE: {
        auto *surface = static_cast<VN_NurbsSrf *>(geometry);
        const VN_NurbsPoint &point = surface->points[0];
        return VN_nurbsSrfMovePoint(surface, /*index=*/0, point.x / point.w, point.y / point.w,
                                    point.z / point.w, point.w);
    }
    default:
        return;
    }
}

void vn_meshPointsMoved(__VN_Model *model)
{
    // The short way below is only for a mesh that is displayed from its own current data. If a
    // deformer, skin, other latdep or bounding box stands between, the whole model is touched.
    const bool isShownItself = model->type == VN_MODELTYPE_MESH && model->data &&
                               model->definition == model->data[model->curdef] && model->latdep == model &&
                               !model->bboxDisp && !vn_modelHasDeformer(model) && !vn_modelIsSkin(model);
    if (!isShownItself)
        return VN_modelTouchGeometry(model);

    const vn_KeepMeshState told(static_cast<VN_Mesh *>(model->definition));
    vn_modelMarkChanged(model, VN_CHANGED_GEOMETRY);
    vn_outdateRenderArrays(model);
    vn_freeRenderArrays(model); // no function updates these arrays in places
    if (model->tmesh && model->tmesh->drawing)
        VN_mdlRemoveTmesh(model); // a recorded drawing can't be updated in places
}

void vn_pointsSettled(__VN_Model *model, bool ofLattice)
{
    vn_keepUnkeyedPoints(model);
    // For a lattice this is null, so the function ends after keeping the unkeyed points.
    void *geometry = ofLattice ? nullptr : vn_editedGeometry(model);
    if (!geometry)
        return;
    // For chord length and centripetal knots (NURBS_KNOTS_NAME)
    const auto followsPoints = [](int uniformity) { return uniformity == 3 || uniformity == 4; };
    if (model->type == VN_MODELTYPE_MESH) {
        auto *mesh = static_cast<VN_Mesh *>(geometry);
        vn_meshUpdateNormals(mesh);
        VN_meshUpdatePolygonLists(mesh);
    } else if (model->type == VN_MODELTYPE_NURBS_CURVE) {
        if (auto *curve = static_cast<__VN_NurbsCrv *>(geometry); followsPoints(curve->uniformity)) {
            // New knots change the shape even though no point moves, so the model must be touched
            // afterwards.
            VN_knotsCrvReparametrization(curve);
            VN_modelTouchGeometry(model);
        }
    } else if (model->type == VN_MODELTYPE_NURBS_SURFACE) {
        if (auto *surface = static_cast<VN_NurbsSrf *>(geometry); followsPoints(surface->uniformity)) {
            VN_knotsSrfReparametrization(surface);
            VN_modelTouchGeometry(model);
        }
    }
    // This comes last, when normals and knots already match the moved points. During a quick
    // stretch the undeformed shape stays as it was.
    if (VN_envelopActive(model) && !VN_quickStretchActive(model)) {
        VN_mdlPnt = -1;
        VN_envelopUpdateInitDef(model);
    }
}
