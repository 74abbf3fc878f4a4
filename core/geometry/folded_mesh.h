#pragma once

#include <memory>

#include "core/geometry/mesh.h"

struct vn_FoldedMesh;

// A model may have hundreds of shapes, which have the same polygons and edges as a rule. So a new one is folded: it has its points,
// and shares the rest with the others. Nothing is lost by it, to the last bit.
//
// A folded mesh has its counts, flags and states, but no arrays: they wait for somebody who needs them, as links do. Then it gets
// arrays of its own, and keeps them. vn_meshNeedLinks does it and all that begins with it, vn_pointRun, and for the shapes of a model
// VN_modelNextDefGet and vn_wholeShape (core/model/geometry_kind.h). A copy of a folded mesh is folded, too.

inline bool vn_meshIsFolded(const VN_Mesh *mesh)
{
    return !mesh->vertices && mesh->waiting;
}

// A new mesh. like: a folded one that it shares with where they are the same, or null. Null without memory
VN_Mesh *vn_meshFoldedCopy(VN_Mesh *mesh, const VN_Mesh *like);

void vn_meshUnfold(const VN_Mesh *mesh); // the mesh doesn't change by it. std::bad_alloc: it is as before
void vn_meshTakeArrays(VN_Mesh *mesh, const vn_FoldedMesh &folded); // for vn_meshNeedEdges alone

// ---- To look at one that stays folded

bool vn_areFoldedAlike(const VN_Mesh *a, const VN_Mesh *b); // false: unfolded, they may still be the same

// All of it, as a copy where it is folded
class vn_WholeMesh
{
  public:
    explicit vn_WholeMesh(VN_Mesh *mesh); // std::bad_alloc
    ~vn_WholeMesh();
    vn_WholeMesh(const vn_WholeMesh &) = delete;
    vn_WholeMesh &operator=(const vn_WholeMesh &) = delete;
    VN_Mesh *get() const { return whole; }

  private:
    VN_Mesh *const given, *const whole;
};

const VN_Vector *vn_foldedPoints(const VN_Mesh *mesh); // by vertex
bool vn_foldedHasMarks(const VN_Mesh *mesh);           // of selections, or such as are made for a while
// A whole mesh with the same polygons and edges, which others share: only to be read. Null: it is unfolded, or its normals don't
// follow from its points
VN_Mesh *vn_foldedFrame(const VN_Mesh *mesh);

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
