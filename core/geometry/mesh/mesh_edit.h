#pragma once

#include <stdint.h>
#include <stdio.h>
#include <stdlib.h>

#include <algorithm>
#include <memory>
#include <vector>

#include "core/geometry/mesh.h"
#include "core/system/alloc.h"
#include "core/system/parallel.h"
#include "core/system/sum_by_batch.h"

struct vn_FoldedMesh;

// Functions for the mesh tools, which change a mesh step by step and keep it linked (mesh.h). The numbers of vertices,
// polygons and edges change only where a comment says so.

struct vn_MeshDisposer {
    void operator()(VN_Mesh *mesh) const { VN_meshDispose(&mesh); }
};
using vn_MeshPtr = std::unique_ptr<VN_Mesh, vn_MeshDisposer>;

// ---- Corners

inline bool vn_meshHasVertex(const VN_Mesh *mesh, int vertex)
{
    return vertex >= 0 && vertex < mesh->nbVertices;
}

// Calls visit(first, last) for each loop, with its first and its last corner, until a call returns false.
template <class Visit>
bool vn_eachLoop(const VN_Polygon &polygon, Visit visit)
{
    for (int first = 0, i = 0; i <= polygon.nbNodes; ++i) {
        if (i < polygon.nbNodes && polygon.nodes[i].vertex != -1)
            continue;
        if (i > first && !visit(first, i - 1))
            return false;
        first = i + 1;
    }
    return true;
}

// Returns the first corner of a polygon at that vertex, or null
inline VN_Node *vn_polygonCorner(const VN_Polygon &polygon, int vertex)
{
    for (int i = 0; i < polygon.nbNodes; ++i)
        if (polygon.nodes[i].vertex == vertex)
            return &polygon.nodes[i];
    return nullptr;
}

inline bool vn_meshHasCornersInBlock(const VN_Mesh *mesh, const VN_Polygon &polygon)
{
    return polygon.nodes >= mesh->corners && polygon.nodes < mesh->corners + mesh->nbCorners;
}

// Free the corners of a polygon or the fan of a vertex, whether or not they are in a block. The record has none
// afterwards
inline void vn_meshFreeCorners(const VN_Mesh *mesh, VN_Polygon &polygon)
{
    if (!vn_meshHasCornersInBlock(mesh, polygon))
        free(polygon.nodes);
    polygon.nodes = nullptr;
    polygon.nbNodes = 0;
}
inline bool vn_meshFanIsInBlock(const VN_Mesh *mesh, const VN_Vertex &vertex)
{
    return vertex.neighbors >= mesh->fans && vertex.neighbors < mesh->fans + mesh->nbFans;
}
inline void vn_meshFreeFan(const VN_Mesh *mesh, VN_Vertex &vertex)
{
    if (!vn_meshFanIsInBlock(mesh, vertex))
        free(vertex.neighbors);
    vertex.neighbors = nullptr;
    vertex.nbNeighbors = 0;
}
void vn_meshDisposePolygons(VN_Mesh *mesh); // frees all polygons and their array

// Like VN_vertexAllocate and VN_polygonAllocate, but without zeroing, for callers that fill in every record
VN_Vertex *vn_vertexAllocateUnset(int count);
VN_Polygon *vn_polygonAllocateUnset(int count);

// Computes the unit normal, or 0 for a degenerate polygon. The polygon needn't be in the mesh yet
VN_Vector vn_polygonNormal(const VN_Mesh *mesh, const VN_Polygon &polygon);

// ---- Links between vertices, edges and polygons

// Links a polygon. Returns 0 if there is no such polygon, or if a corner can't be linked since another polygon runs
// along one of its edges in the same direction. The corners before that one stay linked
int vn_meshInsertIPolygon(VN_Mesh *mesh, int polygon);

// Links all polygons of an unlinked mesh on all cores, with the same result as vn_meshInsertIPolygon for each of them.
// Returns false and links nothing if a polygon needs special treatment
bool vn_meshLinkAll(VN_Mesh *mesh);

// vn_meshLinkAll, or if that fails, one by one. False: some aren't linked
bool vn_meshLinkPolygons(VN_Mesh *mesh);

// Edges as a file stores them
struct vn_StoredEdge {
    int32_t vertex1, vertex2;
    uint16_t flags;
};
struct vn_StoredEdges : std::vector<vn_StoredEdge, VN_LargeAllocator<vn_StoredEdge>> {
    bool arePlain = false; // no flags but borders, and edge numbers don't matter: the array is then empty
    // If not null, all arrays of the mesh still have to be made (folded_mesh.h)
    std::shared_ptr<const vn_FoldedMesh> folded;
};
void vn_meshMarkEdges(VN_Mesh *mesh, const vn_StoredEdges &stored); // gives edges the stored flags

// Links the mesh and gives its edges the stored numbers and flags. With `canWait` this is left to vn_meshNeedLinks if
// it is sure to succeed; faults of a mesh are always reported at once
void vn_meshLinkAsStored(VN_Mesh *mesh, vn_StoredEdges stored, bool canWait);

void vn_meshNeedEdges(const VN_Mesh *mesh); // like vn_meshNeedLinks, but doesn't compute normals

// A side of a polygon whose edge has marks set by the user, to restore them when the mesh is linked anew
struct vn_MarkedSide {
    int32_t from, to; // vertex numbers
    uint16_t marks;   // flags of VN_EDGE_SET_BY_USER
};
// Keeps the corner normals. Returns false if polygons collide
bool vn_meshLinkMarked(VN_Mesh *mesh, const std::vector<vn_MarkedSide> &marked);

// Links corner c of the polygon, whose loop runs a, c, b. Returns the signed edge from c to b, or 0 if refused
int vn_meshLinkCorner(VN_Mesh *mesh, int polygon, int a, int c, int b);
// Also deletes edges that have no polygon left
int vn_meshUnlinkCorner(VN_Mesh *mesh, int c, int polygon, int a, int b);
int vn_meshFindEdge(const VN_Mesh *mesh, int from, int to); // returns the signed edge, or 0

// While an object of this class lives, the user isn't told of faults in the meshes that this thread links, since they
// are temporary or will be corrected
struct vn_SilenceMeshFaults {
    vn_SilenceMeshFaults();
    ~vn_SilenceMeshFaults();
    vn_SilenceMeshFaults(const vn_SilenceMeshFaults &) = delete;

  private:
    const bool before;
};

// While an object of this class lives, collisions of polygons that run along an edge in the same direction are only
// counted. The outermost object of the thread reports the first one and the number when it is destroyed
struct vn_SumUpCollisions {
    vn_SumUpCollisions();
    ~vn_SumUpCollisions();
    vn_SumUpCollisions(const vn_SumUpCollisions &) = delete;
};

// Makes an edge and returns its number, or 0 without memory. polygon1 runs along it forwards. The caller updates the
// fans of both ends
int vn_meshNewEdge(VN_Mesh *mesh, int vertex1, int vertex2, int polygon1, int polygon2);

// Unlinks a polygon; 0: failed. compress: a VN_PolygonRemoval
enum VN_PolygonRemoval : int32_t {
    VN_ONLY_UNLINK_POLYGON,
    VN_REMOVE_POLYGON // also removes it from the array; the last polygon takes its number
};
int meshRemoveIPolygon(VN_Mesh *mesh, int polygon, int compress);

void vn_meshFreeLinks(VN_Mesh *mesh); // frees all edges and fans, so that VN_meshUpdate can be called

// Links the mesh anew after many corners were given other vertices. Edges keep the user's marks, and corners keep their
// normals. The caller updates display lines and lists
void vn_meshRelink(VN_Mesh *mesh);
void vn_meshDisposeEdges(VN_Mesh *mesh); // frees only the edges
void vn_meshDelete(VN_Mesh *mesh);       // frees all that the mesh owns; the record stays and is empty

// ---- Removing and adding records. If VN_gblIndex is set, functions that remove vertices write the new numbers into it

// Remove an unlinked polygon, or a vertex without polygons and edges. The last one takes its number.
void vn_meshCompressPolygonsArray(VN_Mesh *mesh, int polygon);
void vn_meshCompressVerticesArray(VN_Mesh *mesh, int vertex);

void vn_meshDropIsolatedVertices(VN_Mesh *mesh); // removes vertices without polygons; the order stays

// Add empty records at the end. Return the number of the first one, or -1 without memory. The arrays may move, so call
// VN_meshUpdatePolygonLists afterwards, since the lists of selected polygons point into them
int vn_meshAppendVertices(VN_Mesh *mesh, int count);
int vn_meshAppendPolygons(VN_Mesh *mesh, int count);

// ---- Selected polygons

// Sets VN_POLYGON_CHANGED on the polygons whose vertices all have one of these flags, and clears it on others. 1: there
// are such polygons
int VN_meshTagPolygonByVertex(VN_Mesh *mesh, int flags);
// Also selects polygons whose vertices are all tagged. 1: there are some
int meshSelectPolygonByVertex(VN_Mesh *mesh);

int VN_meshCntList(__VN_MeshListNode **list);
void VN_meshConcatList(__VN_MeshListNode **list, __VN_MeshListNode *other);

// Returns the data of the first entry whose data begin with this number
void *VN_meshFindVertex(__VN_MeshListNode **list, int32_t key);

// Adds entries for the selected polygons and their vertices, without frames. Pass empty lists
void VN_meshGetSelPolInfo(__VN_MeshListNode **polygons, __VN_MeshListNode **vertices, VN_Mesh *mesh);
void VN_meshGetSelPolCoordSys(__VN_MeshListNode **polygons, VN_Mesh *mesh); // sets the frames of the entries

// Gives the frame of a group of polygons: x along one of the edges, y the mean normal, z, and the mean of the centroids
void vn_meshGroupFrame(__VN_MeshListNode *group, VN_Mesh *mesh, float frame[4][4]);

// Makes new lists for `to`, but with the frames of `from`, which polygon tools have moved. Both may be the same mesh
void VN_meshCopyPolygonLists(VN_Mesh *from, VN_Mesh *to);

// Gives the frame of a polygon: x along the first edge, y the normal, z, and the centroid
void getPolyCoordSystem(VN_Polygon *polygon, VN_Mesh *mesh, float frame[4][4]);

// Returns a new list of the polygons that share a vertex with this one and are neither walked nor reached yet, and
// marks them as reached
__VN_MeshListNode *getPolygonNeighbors(VN_Mesh *mesh, VN_Polygon *polygon, int selectedOnly);

// Adds the polygon, and all others that are connected with it through shared vertices, to `group` and marks them as
// walked
void getConnectedPolygons(VN_Mesh *mesh, VN_Polygon *polygon, int selectedOnly, __VN_MeshListNode **group);
void clearTagMark(__VN_MeshListNode *list); // clears both marks of the listed polygons

// Joins vertices in the same place, but for rounding, as a sampled surface has them at poles and seams.
// neighboursOnly: a vn_SeamSearch
enum vn_SeamSearch : bool { VN_JOIN_ALL_VERTICES, VN_JOIN_NEIGHBOURS };
void vn_meshCloseSeams(VN_Mesh *mesh, bool neighboursOnly);

// ---- Others

using vn_LargeRow = std::vector<int32_t, VN_LargeAllocator<int32_t>>;

// Returns whether no edge is hard and all corners at each vertex are the same. polygonOf then has one polygon for each
// vertex, or -1
bool vn_meshIsSmooth(const VN_Mesh *mesh, vn_LargeRow *polygonOf);

// Returns whether all corners at each vertex share one normal: no edge is hard, and there is at most one gap in each
// fan. Then vn_meshVertexNormal computes the normal without looking at edges and corners
bool vn_meshHasVertexNormals(const VN_Mesh *mesh);
VN_Vector vn_meshVertexNormal(const VN_Mesh *mesh, int number);

// Returns a digest of those corner normals at the vertices from `first` to `last`, excluded, that differ from computed
// ones; 0: there are none. The mesh must be linked
uint64_t vn_givenNormalsDigest(const VN_Mesh *mesh, int first, int last);

// Updates normals and hard edges of these polygons and around them, without searching the rest of the mesh
void vn_meshUpdateAround(VN_Mesh *mesh, std::vector<int> polygons, bool cornerNormals);
void VN_meshUpdateTagged(VN_Mesh *mesh); // the same for polygons with VN_POLYGON_CHANGED; clears the flag

// Sets the crease angle, in degrees, and takes from `flags` whether the mesh is faceted and keeps its corner normals
void vn_meshSetLook(VN_Mesh *mesh, float creaseAngle, uint16_t flags);

// Like vn_meshChanged, but keeps the state of polygon normals
void vn_meshChangedExceptNormals(VN_Mesh *mesh);
VN_Mesh *meshRead(FILE *file); // a new mesh from a text block; if incomplete, what is there
void VN_meshDumpVertexPolygon(FILE *file, VN_Mesh *mesh); // writes the polygons, as VN_meshDump does
void VN_meshDumpPolygonVertex(FILE *file, VN_Mesh *mesh); // writes the vertices
// Like VN_orderMesh, but orients each connected part like most of its polygons, and corners keep their normals
VN_Mesh *vn_orderMeshByMost(VN_Mesh *mesh);
// Like VN_orderMesh, but links the result and gives it the crease angle, shading and edge marks of the source
VN_Mesh *vn_orderMeshWithLook(VN_Mesh *mesh);
// Orders a linked mesh like vn_orderMeshByMost, but in place. `marked` becomes the edge marks of the result. Without
// memory, both stay as they are
void vn_meshSeparateSheets(VN_Mesh *mesh, std::vector<vn_MarkedSide> &marked);
VN_Mesh *makeConvexMesh(VN_Mesh *mesh); // returns a new mesh whose polygons are convex and have no holes

// The bevel width at which two corners of a polygon meet
double vn_bevelLimit(const VN_Mesh *mesh, bool taggedOnly);
