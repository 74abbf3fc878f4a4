/*
 * Limits what a deformation marks as changed, and refreshes what depends on the points. For a mesh
 * model, vn_PointsMove notes two state numbers of each mesh when it is created and writes them
 * back when it is destroyed, so the deformer has to run within its lifetime. vn_finishMove is
 * separate: it takes a single geometry, after its points have moved.
 */
#include "core/deform/move_points.h"

#include <algorithm>

#include "core/deform/key_blend.h"
#include "core/geometry/face.h"
#include "core/geometry/mesh.h"
#include "core/model/geometry_kind.h"
#include "core/model/model.h"

template <class Visit>
static void eachMesh(__VN_Model *model, Visit visit)
{
    if (model->type != VN_MODELTYPE_MESH)
        return;
    int iterator = 0;
    while (void *shape = vn_nextShapeAsItIs(model, &iterator))
        visit(static_cast<VN_Mesh *>(shape));
}

vn_PointsMove::vn_PointsMove(__VN_Model *model, const void *shape) : model(model), moved(shape)
{
    eachMesh(model, [this](VN_Mesh *mesh) {
        shapes.push_back({mesh, vn_meshState(mesh), vn_meshStateWithoutPoints(mesh)});
    });
}

vn_PointsMove::~vn_PointsMove()
{
    eachMesh(model, [this](VN_Mesh *mesh) {
        const auto before = std::ranges::find(shapes, mesh, &Before::mesh);
        if (before == shapes.end())
            return;
        // Nothing but points has changed, so this number goes back for each recorded mesh. The
        // moved mesh keeps its new state, which shows that its points differ.
        mesh->stateWithoutPoints = before->stateWithoutPoints;
        if (mesh != (moved ? moved : model->definition))
            mesh->state = before->state;
    });
}

void vn_finishMove(VN_ModelType type, void *geometry)
{
    if (type == VN_MODELTYPE_MESH) {
        auto *mesh = static_cast<VN_Mesh *>(geometry);
        VN_meshComputesPolygonNormal(mesh, VN_MESH_ALL);
        VN_meshComputesVertexNormal(mesh, VN_MESH_ALL);
        return;
    }
    if (type == VN_MODELTYPE_FACE) {
        auto *face = static_cast<VN_Face *>(geometry);
        // Contours made of splines have no NURBS curves to mark.
        for (int i = 0; !face->isSpline && i < face->nbHoles; ++i)
            face->nurbsCurves[i].flags |= VN_NURBS_CHANGED;
        VN_faceTouch(face);
    } else if (type == VN_MODELTYPE_NURBS_CURVE) {
        static_cast<__VN_NurbsCrv *>(geometry)->flags |= VN_NURBS_CHANGED;
    } else if (type == VN_MODELTYPE_NURBS_SURFACE) {
        auto *surface = static_cast<VN_NurbsSrf *>(geometry);
        VN_nurbsSrfDisposeLines(surface);
        surface->flags |= VN_NURBS_CHANGED;
    }
    vn_pointsMoved(type, geometry, VN_KEEP_KNOTS);
}
