#pragma once

#include <memory>

#include "core/geometry/mesh.h"

struct vn_FoldedMesh;

// Compact storage for the shapes of a model. A model may have hundreds of shapes, and most have the same polygons and
// edges. A folded mesh stores only its own points, and shares all the rest with the other shapes. Nothing is lost, to
// the last bit.
//
// A folded mesh has its counts, flags and states, but no arrays. It gets arrays of its own when they are first needed,
// and then keeps them: vn_meshNeedLinks makes them, and so do the functions that call it first, vn_pointRun, and for
// the shapes of a model VN_modelNextDefGet and vn_wholeShape (core/model/geometry_kind.h). A copy of a folded mesh is
// folded, too.

inline bool vn_meshIsFolded(const VN_Mesh *mesh)
{
    return !mesh->vertices && mesh->waiting;
}

// Returns a new folded mesh, or null without memory. `like` may be null; if it is a folded mesh with the same polygons
// and edges, the new one shares them with it
VN_Mesh *vn_meshFoldedCopy(VN_Mesh *mesh, const VN_Mesh *like);

// Makes the arrays of a mesh; its state number stays the same. On std::bad_alloc, the mesh stays folded.
void vn_meshUnfold(const VN_Mesh *mesh);
void vn_meshMakeArrays(VN_Mesh *mesh, const vn_FoldedMesh &folded); // only for vn_meshNeedEdges

// ---- Reading a mesh that stays folded

// Whether both have the same folded data. If not, they may still be equal once they are unfolded.
bool vn_areFoldedAlike(const VN_Mesh *a, const VN_Mesh *b);

// Gives a mesh with all arrays: a temporary unfolded copy of a folded mesh, else the mesh itself
class vn_WholeMesh
{
  public:
    explicit vn_WholeMesh(VN_Mesh *mesh); // throws std::bad_alloc
    ~vn_WholeMesh();
    vn_WholeMesh(const vn_WholeMesh &) = delete;
    vn_WholeMesh &operator=(const vn_WholeMesh &) = delete;
    VN_Mesh *get() const { return whole; }

  private:
    VN_Mesh *const given, *const whole;
};

const VN_Vector *vn_foldedPoints(const VN_Mesh *mesh); // positions by vertex
bool vn_foldedHasMarks(const VN_Mesh *mesh);           // whether anything is selected or has a work mark
// Returns the mesh that holds the shared polygons and edges. Other shapes use it too, so only read it. Null: the mesh
// isn't folded, or its normals can't be computed from its points
VN_Mesh *vn_foldedSharedMesh(const VN_Mesh *mesh);

// Reads the corner normals of a mesh, whether it is folded or not
class vn_CornerNormals
{
  public:
    explicit vn_CornerNormals(const VN_Mesh *mesh);
    int nbCorners(int polygon) const { return polygons[polygon].nbNodes; }
    const VN_Vector &at(int polygon, int corner) const
    {
        const VN_Node *node = polygons[polygon].nodes + corner;
        return normals ? normals[groupOf ? groupOf[node - corners] : node - corners] : node->normal;
    }

  private:
    const VN_Polygon *polygons;
    const VN_Node *corners = nullptr;
    const int32_t *groupOf = nullptr;
    const VN_Vector *normals = nullptr;
    std::shared_ptr<const void> computed;
};
