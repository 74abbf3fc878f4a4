/*
 * Gives deformer tests a scene that takes its deformers apart in the right order, and helpers to
 * compare geometry of different kinds. pointsOf() flattens a geometry into a list of positions,
 * usually taken before and after a deformation, and expectNear() compares two such lists point by
 * point. The order of the points depends only on the type and layout of the geometry, so lists of
 * equally built geometries can be matched by index.
 */
#pragma once

#include "core/deform/fitting.h"
#include "core/deform/lattice.h"
#include "core/geometry/face.h"
#include "core/model/transform.h"
#include "samples/shapes.h"
#include "tests/anim/animated_scene.h"

// A scene of models with deformers
class DeformedScene : public AnimatedScene
{
  protected:
    // Deformers refer to their curves, which the scene frees, so they must be removed before.
    void TearDown() override
    {
        for (__VN_Model *model : models) {
            VN_modelRemoveAllFittings(model);
            // Lattices are removed from both branches, 0 and 1.
            for (const int branch : {0, 1})
                VN_modelRemoveLattice(model, branch, /*updateDependents=*/0);
        }
        AnimatedScene::TearDown();
    }

    static void at(float time) { VN_sceneUpdateItems(time); }

    // Overloads the base class's add(), which the using declaration below keeps visible.
    __VN_Model *add(const char *name, VN_ModelType type, void *geometry, __VN_Model *father = nullptr)
    {
        __VN_Model *model = newModel(name, father);
        VN_modelAddDefinition(model, type, geometry);
        // Only a model without a father gets its own node in the scene's list; a child hangs from
        // its father.
        if (!father)
            VN_graflistAddData(list, model, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
        return model;
    }

    using AnimatedScene::add;
};

// The positions of all control points, including handles
inline std::vector<VN_Vector> pointsOf(VN_ModelType type, void *geometry)
{
    std::vector<VN_Vector> points;
    // A Bezier key gives three entries, its position and then its in and out handles, while other
    // splines give one. Four Bezier keys make 12 entries.
    const auto takeSpline = [&](const VN_Spline &spline) {
        for (int i = 0; i < spline.nbKey; ++i) {
            points.push_back(spline.keys[i].position);
            if (spline.type == VN_SPLINETYPE_BEZIER)
                points.insert(points.end(), {spline.keys[i].inHandle, spline.keys[i].outHandle});
        }
    };
    // The stored coordinates are multiplied by the weight, so they are divided by `w` to get the
    // real position: x = 6 with w = 2 lies at 3. The weight must not be 0.
    const auto takeNurbs = [&](const VN_NurbsPoint *from, int count) {
        for (int i = 0; i < count; ++i)
            points.push_back(vector(from[i].x / from[i].w, from[i].y / from[i].w, from[i].z / from[i].w));
    };

    if (type == VN_MODELTYPE_MESH) {
        const auto *mesh = static_cast<VN_Mesh *>(geometry);
        for (int i = 0; i < mesh->nbVertices; ++i)
            points.push_back(mesh->vertices[i].position);
    } else if (type == VN_MODELTYPE_PATCH) {
        const auto *patch = static_cast<VN_Patch *>(geometry);
        for (int i = 0; i < patch->uNbPoints * patch->vNbPoints; ++i)
            points.push_back({patch->points[i].x, patch->points[i].y, patch->points[i].z});
    } else if (type == VN_MODELTYPE_SPLINE) {
        takeSpline(*static_cast<VN_Spline *>(geometry));
    } else if (type == VN_MODELTYPE_FACE) {
        const auto *face = static_cast<VN_Face *>(geometry);
        // The outline is a spline in either case; `isSpline` decides only where the holes are read
        // from.
        takeSpline(face->contour);
        for (int i = 0; i < face->nbHoles; ++i)
            if (face->isSpline)
                takeSpline(face->holes[i]);
            else
                takeNurbs(face->nurbsCurves[i].points, face->nurbsCurves[i].dir.noPoints);
    } else if (type == VN_MODELTYPE_NURBS_CURVE) {
        const auto *curve = static_cast<__VN_NurbsCrv *>(geometry);
        takeNurbs(curve->points, curve->dir.noPoints);
    } else if (type == VN_MODELTYPE_NURBS_SURFACE) {
        const auto *surface = static_cast<VN_NurbsSrf *>(geometry);
        takeNurbs(surface->points, surface->noPoints);
    }
    // A type without a branch above gives an empty list, and two empty lists count as equal in
    // expectNear().
    return points;
}

inline std::vector<VN_Vector> pointsOf(const __VN_Model *model)
{
    // Reads `definition`, not `orgdef` or `data`.
    return pointsOf(model->type, model->definition);
}

inline void expectNear(const std::vector<VN_Vector> &a, const std::vector<VN_Vector> &b,
                       float tolerance = 1e-4f)
{
    // A failing ASSERT leaves only this function, and the calling test goes on. The sizes must be
    // checked first because the loop indexes both lists.
    ASSERT_EQ(a.size(), b.size());
    for (size_t i = 0; i < a.size(); ++i)
        ASSERT_LT(length(a[i] - b[i]), tolerance)
            << i << ": (" << a[i].x << ", " << a[i].y << ", " << a[i].z << ") is not (" << b[i].x << ", "
            << b[i].y << ", " << b[i].z << ")";
}

// For meshes with flat faces: the stored normals of the corners must be perpendicular to the faces. `tolerance` is for
// faces that bend a little
inline void expectNormalsPerpendicular(const VN_Mesh *mesh, float tolerance = 1e-3f)
{
    // Compares whole vectors, so a corner normal of the wrong length fails as well as a tilted
    // one. The polygon's own normal is the reference and must be up to date.
    for (int i = 0; i < mesh->nbPolygons; ++i)
        for (int k = 0; k < mesh->polygons[i].nbNodes; ++k)
            ASSERT_LT(length(mesh->polygons[i].nodes[k].normal - mesh->polygons[i].normal), tolerance) << i;
}
