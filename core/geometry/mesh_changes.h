#pragma once

#include <memory>
#include <span>
#include <stdint.h>
#include <vector>

#include "core/system/alloc.h"
#include "core/system/vector.h"
#include "platform/gl/reach.h"

struct __VN_LclMap;
struct __VN_Material;
struct tn;
struct VN_Mesh;
struct VN_RVertex;

// Where a mesh has changed between two of its states (vn_meshState), so that what was made of it is renewed there alone.

struct vn_MeshChange {
    // In order, each once. All that differs lies at them and on the polygons around them, with their corners and edges
    std::vector<int32_t> vertices;
    std::vector<VN_Vector> formerPlaces; // of those that have moved, in any order
};

// False: nobody knows, as when polygons came or went, or much of it has moved. Then all has to be made anew
bool vn_meshChangedSince(VN_Mesh *mesh, uint64_t state, vn_MeshChange *change);

// The triangles of some polygons, as those of all are made (triangles.h): each has its corners among `vertices`. False: a polygon
// gives fewer than it has room for
bool vn_meshTrianglesOf(VN_Mesh *mesh, std::span<const int32_t> polygons, int nMat, __VN_Material **mat,
                        __VN_LclMap *map, std::vector<VN_RVertex> *vertices, std::vector<tn> *triangles);

// Points move, and normals and hard edges around them follow: these are as if all were computed, where they were so before.
// places: one for each vertex
void vn_meshMoveVertices(VN_Mesh *mesh, std::span<const int32_t> vertices, std::span<const VN_Vector> places);

// All normals and hard edges, unless they have followed all that changed since they were computed
void vn_meshSettle(VN_Mesh *mesh);
bool vn_meshIsSettled(VN_Mesh *mesh); // and no polygon waits for its next move (VN_POLYGON_CHANGED)
// Looks through all of it where nobody knows, as of one that was read. So its first change is followed, too
void vn_meshFindSettled(VN_Mesh *mesh);

// By number, found by all cores. Who keeps them shares them
using vn_Numbers = std::shared_ptr<const std::vector<int32_t, VN_LargeAllocator<int32_t>>>;
vn_Numbers vn_meshTaggedVertices(VN_Mesh *mesh);
vn_Numbers vn_meshMarkedPolygons(VN_Mesh *mesh); // selected or highlighted

// While one lives, as during a drawing or a drag, nobody tags or selects: large meshes are looked through once. Of one thread
class vn_MeshMarksStay
{
  public:
    vn_MeshMarksStay();
    ~vn_MeshMarksStay();
    vn_MeshMarksStay(const vn_MeshMarksStay &) = delete;

  private:
    const uint64_t before;
};

// Where the parts of its displayIndices lie, for drawlines (platform/gl/point_arrays.h): boxes, which may be larger than they
// need to be. None: it is small
std::span<const gl::Reach> vn_meshLineReaches(VN_Mesh *mesh);
std::span<const gl::Reach> vn_meshLineCells(VN_Mesh *mesh); // the same of their cells

// While it lives, only marks of a mesh change, whatever is told of it
class vn_MeshStays
{
  public:
    explicit vn_MeshStays(VN_Mesh *which);
    ~vn_MeshStays();
    vn_MeshStays(const vn_MeshStays &) = delete;

  private:
    VN_Mesh *const mesh;
    const uint64_t state, frameState;
};

// While it lives, nothing changes of a mesh but what the record tells, whatever else is told of it
class vn_MeshChangesThere
{
  public:
    explicit vn_MeshChangesThere(VN_Mesh *which);
    ~vn_MeshChangesThere();
    vn_MeshChangesThere(const vn_MeshChangesThere &) = delete;

    vn_MeshChange change;      // in any order, repeated or not
    bool isEverywhere = false; // and the record is empty
    bool isSettled;            // vn_meshIsSettled afterwards; = as before

  private:
    VN_Mesh *const mesh;
    const uint64_t before, frameBefore;
};
