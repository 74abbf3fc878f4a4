// Cuts meshes by planes. Each plane is a tree node of its own and splits the faces that it crosses. Neighbours share
// the vertices on their common edge.

#include <cmath>
#include <new>

#include "core/geometry/boolean.h"
#include "core/geometry/boolean/tree.h"
#include "core/geometry/mesh/mesh_edit.h"
#include "core/system/errors.h"
#include "core/system/vector_operators.h"

static bsp_tree *makePlane(const VN_PlaneCoef &plane)
{
    auto *node = vn_newRecord<bsp_tree>();
    const double size = length(VN_Dvector{plane.a, plane.b, plane.c}), scale = size > 0 ? 1 / size : 1;
    node->plane[0] = plane.a * scale;
    node->plane[1] = plane.b * scale;
    node->plane[2] = plane.c * scale;
    node->plane[3] = plane.d * scale * vn_bool.scale;
    return node;
}

// Sorts faces into those behind the plane or in it, and those in front, and splits faces that it crosses. Keeps their
// order. Returns how many faces the splits have added
static int sortFaces(bsp_tree *plane, csg_face *faces, csg_face *&behind, csg_face *&inFront)
{
    int added = 0;
    csg_face *halves[2] = {};
    while (csg_face *face = faces) {
        vn_unlinkFace(faces, face);
        const int side = vn_whichSide(face, plane);
        if (side != VN_SPANNING) {
            vn_pushFace(halves[side == VN_IN_FRONT], face);
            continue;
        }
        --added;
        vn_eachPiece(plane, face, [&](csg_face *piece, bool isInFront) {
            vn_pushFace(halves[isInFront], piece);
            ++added;
        });
    }
    for (const bool isInFront : {false, true})
        while (csg_face *face = halves[isInFront]) {
            vn_unlinkFace(halves[isInFront], face);
            vn_pushFace(isInFront ? inFront : behind, face);
        }
    return added;
}

// Polygons that aren't flat are joined from their triangles again: to cut a polygon, it is enough to know on which side
// of the plane each vertex lies.
static csg_face *polygonsOf(VN_Mesh *mesh, VN_EdgeFlag seamFlag)
{
    csg_face *faces = vn_generateFaceList(mesh);
    vn_markSeams(faces, seamFlag);
    vn_cleanUpFaces(&faces);
    return faces;
}

static VN_Mesh *clip(VN_Mesh *mesh, int count, const VN_PlaneCoef *planes, VN_EdgeFlag seamFlag)
{
    const vn_BoolRun run(vn_largestCoordinate(mesh, nullptr));
    csg_face *faces = polygonsOf(mesh, seamFlag);
    for (int i = 0; i < count && faces; ++i) {
        csg_face *kept = nullptr, *removed = nullptr;
        sortFaces(makePlane(planes[i]), faces, kept, removed);
        while (csg_face *face = removed) {
            vn_unlinkFace(removed, face);
            vn_discardFace(face);
        }
        faces = kept;
    }
    VN_Mesh *result;
    vn_buildMesh(&result, faces, mesh);
    return result;
}

VN_Mesh *VN_meshClipPlanes(VN_Mesh *mesh, int count, const VN_PlaneCoef *planes)
{
    return vn_meshClip(mesh, count, planes, VN_EDGE_HARD_BY_HAND);
}

VN_Mesh *vn_meshClip(VN_Mesh *mesh, int count, const VN_PlaneCoef *planes, VN_EdgeFlag seamFlag)
{
    if (!mesh || (count > 0 && !planes))
        return nullptr;

    try {
        return clip(mesh, count, planes, seamFlag);
    } catch (const std::bad_alloc &) {
        VN_error(VN_ERR_MEMORY, "VN_meshClipPlanes()");
        return nullptr;
    }
}

// Along each axis, faces in front of a plane are cut by the next one. `tooMany` is that of VN_meshCutPlanes
static VN_Mesh *cutByGrid(VN_Mesh *mesh, VN_Vector min, VN_Vector max, const int (&counts)[3], bool *tooMany)
{
    const vn_BoolRun run(vn_largestCoordinate(mesh, nullptr));
    csg_face *faces = polygonsOf(mesh, VN_EDGE_HARD_BY_HAND);
    int pieces = 0;
    for (const csg_face *face = faces; face; face = face->next)
        ++pieces;
    for (int axis = 0; axis < 3; ++axis) {
        const float low = (&min.x)[axis], high = (&max.x)[axis];
        const float step = (high - low) / float(counts[axis] + 1);
        csg_face *behind = nullptr;
        for (int i = 1; i <= counts[axis] && faces; ++i) {
            VN_PlaneCoef plane = {0, 0, 0, -(double(low) + i * double(step))};
            (&plane.a)[axis] = 1;
            csg_face *next = nullptr;
            pieces += sortFaces(makePlane(plane), faces, behind, next);
            faces = next;
            if (tooMany && pieces > VN_nbPolMax) {
                *tooMany = true;
                return nullptr;
            }
        }
        faces = vn_joinLists(faces, behind);
    }
    VN_Mesh *result;
    vn_buildMesh(&result, faces, mesh);
    return result;
}

VN_Mesh *VN_meshCutPlanes(VN_Mesh *mesh, VN_Vector min, VN_Vector max, int nx, int ny, int nz, bool *tooMany)
{
    if (tooMany)
        *tooMany = false;
    if (!mesh)
        return nullptr;

    vn_MeshPtr ordered;
    if (!VN_validMesh(mesh, /*verbose=*/0)) {
        ordered.reset(vn_orderMeshWithLook(mesh));
        if (!ordered)
            return nullptr;
    }
    try {
        return cutByGrid(ordered ? ordered.get() : mesh, min, max, {nx, ny, nz}, tooMany);
    } catch (const std::bad_alloc &) {
        VN_error(VN_ERR_MEMORY, "VN_meshCutPlanes()");
        return nullptr;
    }
}
