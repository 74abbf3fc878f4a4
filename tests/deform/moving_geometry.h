/*
 * Makes a small geometry of each kind, copies it with a shift along X and measures how far its
 * control points have moved. A test picks a Kind, gets the original from newGeometry and compares
 * it with a changed geometry by movedBy. Points are reached through the model type that typeOf
 * gives, so the comparison needs no code for a single kind. Geometries that are returned belong to
 * the caller, as nothing here disposes of them.
 */
#pragma once

#include "core/geometry/face.h"
#include "core/geometry/mesh.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/geometry/spline.h"
#include "core/model/control_points.h"
#include "core/model/geometry_kind.h"
#include "tests/anim/animated_scene.h"

// Small samples of each type of geometry that can be deformed. Their points differ in x, y and z
enum Kind { MESH, PATCH, SPLINE, SPLINE_FACE, CURVE, CURVE_FACE, SURFACE, KINDS };

// Rows of four points in x and y, with an uneven z. Point 6, for example, is at (2, 1, 1), since
// 36 % 5 is 1.
inline VN_Vector samplePoint(int i)
{
    return {float(i % 4), float(i / 4), float(i * i % 5)};
}

inline VN_ModelType typeOf(Kind kind)
{
    // The order must be that of Kind. Both kinds of face have the same model type, though one is
    // made from a spline and the other from a NURBS curve. KINDS is only the count and has no
    // entry.
    constexpr VN_ModelType types[] = {VN_MODELTYPE_MESH,        VN_MODELTYPE_PATCH, VN_MODELTYPE_SPLINE,
                                      VN_MODELTYPE_FACE,        VN_MODELTYPE_NURBS_CURVE,
                                      VN_MODELTYPE_FACE,        VN_MODELTYPE_NURBS_SURFACE};
    return types[kind];
}

inline VN_Mesh *newMesh(int nbVertices)
{
    VN_Mesh *mesh = VN_meshAllocate();
    mesh->vertices = VN_vertexAllocate(nbVertices);
    mesh->nbVertices = nbVertices;
    for (int i = 0; i < nbVertices; ++i)
        mesh->vertices[i].position = samplePoint(i);
    mesh->polygons = VN_polygonAllocate(1);
    mesh->nbPolygons = 1;
    // Points 0, 1, 5 and 4 go round one cell of the sample rows: (0, 0), (1, 0), (1, 1), (0, 1).
    // The mesh therefore needs at least six vertices.
    VN_polygonInitialize(mesh->polygons, 4, /*left=*/0, /*right=*/1, 5, 4);
    VN_meshUpdate(mesh);
    return mesh;
}

inline void fillSpline(VN_Spline *spline)
{
    for (int i = 0; i < 5; ++i) {
        const VN_Vector point = samplePoint(i);
        VN_splineAddPoint(spline, i, &point);
    }
    VN_splineUpdateMatrix(spline);
}

inline VN_Patch *newPatch()
{
    VN_Patch *patch = VN_patchAllocate();
    patch->uType = patch->vType = VN_SPLINETYPE_BSPLINE;
    patch->uNbPoints = patch->vNbPoints = 4;
    // Both arrays need uNbPoints * vNbPoints = 16 entries. The flags stay zero, so no point starts
    // out tagged.
    patch->points = static_cast<VN_Hvector *>(calloc(16, sizeof(VN_Hvector)));
    patch->pointFlags = static_cast<uint16_t *>(calloc(16, sizeof(uint16_t)));
    for (int i = 0; i < 16; ++i)
        patch->points[i] = {samplePoint(i).x, samplePoint(i).y, samplePoint(i).z, 1};
    VN_patchUpdateMatrix(patch);
    VN_patchUpdateSurface(patch);
    VN_patchComputeSurface(patch);
    return patch;
}

inline void *newGeometry(Kind kind)
{
    switch (kind) {
    case MESH:
        return newMesh(8);
    case PATCH:
        return newPatch();
    case SPLINE: {
        VN_Spline *spline = VN_splineAllocate();
        fillSpline(spline);
        return spline;
    }
    case SPLINE_FACE: {
        VN_Face *face = VN_faceAllocate();
        fillSpline(&face->contour);
        return face;
    }
    case CURVE: {
        // The spline is only needed for the conversion and is disposed of here. The same goes for
        // the curve of CURVE_FACE and the patch of the surface below.
        auto *spline = static_cast<VN_Spline *>(newGeometry(SPLINE));
        __VN_NurbsCrv *curve = VN_spline2NurbsCrvKeepCP(spline);
        VN_splineDispose(&spline);
        return curve;
    }
    case CURVE_FACE: {
        VN_Face *face = VN_faceAllocate();
        auto *curve = static_cast<__VN_NurbsCrv *>(newGeometry(CURVE));
        VN_nurbsConvertToFace(curve, face);
        VN_nurbsCrvDispose(&curve);
        return face;
    }
    default: {
        VN_Patch *patch = newPatch();
        VN_NurbsSrf *surface = VN_patchConvertToNurbsSrf(patch);
        VN_patchDispose(&patch);
        return surface;
    }
    }
}

// A copy that is moved along X
inline void *movedCopy(Kind kind, void *geometry, float x)
{
    const vn_GeometryKind *of = vn_geometryKind(typeOf(kind));
    // The shift is in the last row, as points are multiplied as row vectors. Only the copy is
    // transformed.
    const float matrix[4][4] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {x, 0, 0, 1}};
    const float same[4][4] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}};
    void *copy = of->copy(geometry);
    of->transform(copy, matrix, same);
    return copy;
}

// The number is passed by value, so vn_findPointRun can change it to suit the run without touching
// the caller's variable.
inline VN_Vector pointOf(Kind kind, void *geometry, int point)
{
    vn_PointRun run;
    EXPECT_EQ(0, vn_findPointRun(geometry, typeOf(kind), &point, &run));
    return vn_readPosition(run, point);
}

// How far the geometry was moved along X from the original, as a whole
inline float movedBy(Kind kind, void *geometry, void *original)
{
    const int count = vn_nbControlPoints(geometry, typeOf(kind));
    // Point 0 sets the shift that the other points are compared with. Both geometries must have at
    // least one point, and the original no fewer than the moved one.
    const float x = pointOf(kind, geometry, 0).x - pointOf(kind, original, 0).x;
    for (int i = 0; i < count; ++i) {
        const VN_Vector a = pointOf(kind, geometry, i), b = pointOf(kind, original, i);
        EXPECT_NEAR(x, a.x - b.x, 1e-4) << "kind " << kind << ", point " << i;
        EXPECT_NEAR(b.y, a.y, 1e-4) << "kind " << kind << ", point " << i;
        EXPECT_NEAR(b.z, a.z, 1e-4) << "kind " << kind << ", point " << i;
    }
    return x;
}
