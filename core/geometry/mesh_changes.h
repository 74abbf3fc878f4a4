#pragma once

#include <memory>
#include <span>
#include <stdint.h>
#include <vector>

#include "core/geometry/bound.h"
#include "core/system/alloc.h"
#include "core/system/vector.h"
#include "platform/gl/reach.h"

struct __VN_LclMap;
struct __VN_Material;
struct tn;
struct VN_Mesh;
struct VN_RVertex;

// Records where a mesh has changed between two of its states (vn_meshState), so that data made from it are renewed only
// there.

struct vn_MeshChange {
    // Sorted, without repeats. All changes lie at these vertices, and at the polygons around them with their corners
    // and edges
    std::vector<int32_t> vertices;
    std::vector<VN_Vector> formerPositions; // where moved vertices were before, in any order
};

// Returns false if the changes aren't known, as after polygons were added or removed or much of the mesh has moved.
// Data made from the mesh must then be made anew
bool vn_meshChangedSince(VN_Mesh *mesh, uint64_t state, vn_MeshChange *change);

// Makes the render triangles of some polygons, just as triangles.h makes those of all. The corners of each lie in
// `vertices`. False: a polygon gives fewer triangles than there is room for
bool vn_meshTrianglesOf(VN_Mesh *mesh, std::span<const int32_t> polygons, int nMat, __VN_Material **mat,
                        __VN_LclMap *map, std::vector<VN_RVertex> *vertices, std::vector<tn> *triangles);

// Moves vertices, and updates the normals and hard edges around them as if all were computed anew, provided that they
// were up to date before. `positions` has an entry for each of `vertices`
void vn_meshMoveVertices(VN_Mesh *mesh, std::span<const int32_t> vertices,
                         std::span<const VN_Vector> positions);

// Computes all normals and hard edges, unless they are up to date
void vn_meshUpdateNormals(VN_Mesh *mesh);
bool vn_meshIsUpToDate(VN_Mesh *mesh); // normals and hard edges are up to date, and nothing is marked changed
// For a mesh about which nothing is known, as after it was read: compares all normals and hard edges with computed
// ones. If they are equal, the first change of the mesh can be followed, too
void vn_meshNoteIfUpToDate(VN_Mesh *mesh);

// Numbers of vertices or polygons, in ascending order, found by all cores. Callers share the array and must not change
// it
using vn_Numbers = std::shared_ptr<const std::vector<int32_t, VN_LargeAllocator<int32_t>>>;
vn_Numbers vn_meshTaggedVertices(VN_Mesh *mesh);
vn_Numbers vn_meshMarkedPolygons(VN_Mesh *mesh); // selected or highlighted polygons

// While an object of this class lives, as during a draw or a drag, tags and selections must not change. So each mesh is
// searched only once for them. This holds for the current thread
class vn_MeshMarksStay
{
  public:
    vn_MeshMarksStay();
    ~vn_MeshMarksStay();
    vn_MeshMarksStay(const vn_MeshMarksStay &) = delete;

  private:
    const uint64_t before;
};

// The bounding box of all vertices. It is computed only once until the mesh changes
VN_Bound vn_meshBound(VN_Mesh *mesh);

// Bounding boxes of the parts of displayIndices, for drawlines (platform/gl/point_arrays.h). They may be larger than
// necessary. Empty for a small mesh
std::span<const gl::Reach> vn_meshLineReaches(VN_Mesh *mesh);
std::span<const gl::Reach> vn_meshLineCells(VN_Mesh *mesh); // the boxes of smaller cells in these parts

// Restores the states of a mesh when it is destroyed. For work that changes only marks, but calls functions that report
// more
class vn_KeepMeshState
{
  public:
    explicit vn_KeepMeshState(VN_Mesh *mesh);
    ~vn_KeepMeshState();
    vn_KeepMeshState(const vn_KeepMeshState &) = delete;

  private:
    VN_Mesh *const mesh;
    const uint64_t state, stateWithoutPoints;
};

// When it is destroyed, it records `change` as the only change of the mesh, whatever else was reported in the meantime
class vn_OverrideMeshChange
{
  public:
    explicit vn_OverrideMeshChange(VN_Mesh *mesh);
    ~vn_OverrideMeshChange();
    vn_OverrideMeshChange(const vn_OverrideMeshChange &) = delete;

    vn_MeshChange change;      // vertices in any order; repeats are allowed
    bool isEverywhere = false; // true: too much has changed, and `change` is empty
    bool isUpToDate;           // whether vn_meshIsUpToDate holds afterwards; initially as before the change

  private:
    VN_Mesh *const mesh;
    const uint64_t before, withoutPointsBefore;
};
