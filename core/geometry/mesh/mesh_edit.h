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
#include "core/system/sum_by_piece.h"

struct vn_FoldedMesh;

// What the mesh tools share: they change a mesh piece by piece and keep it linked, as mesh.h tells. Numbers of
// vertices, polygons and edges change only where it says so.

struct vn_MeshDisposer {
    void operator()(VN_Mesh *mesh) const { VN_meshDispose(&mesh); }
};
using vn_MeshPtr = std::unique_ptr<VN_Mesh, vn_MeshDisposer>;

// ---- Corners

inline bool vn_meshHasVertex(const VN_Mesh *mesh, int vertex)
{
    return vertex >= 0 && vertex < mesh->nbVertices;
}

// Calls visit(first, last) for each closed loop of corners, the last included, until one answers false.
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

// the first corner of a polygon at that vertex, null for none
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

// Frees them, in a block or not. The polygon has none then, the vertex no neighbours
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
void vn_meshDisposePolygons(VN_Mesh *mesh); // all, with their array

// As VN_vertexAllocate and VN_polygonAllocate, for those who fill them all at once: they aren't cleared
VN_Vertex *vn_vertexRoom(int count);
VN_Polygon *vn_polygonRoom(int count);

// unit, zero when degenerate; the polygon needn't be in the mesh yet
VN_Vector vn_polygonNormal(const VN_Mesh *mesh, const VN_Polygon &polygon);

// ---- Links between vertices, edges and polygons

// 0: no such polygon, or a corner can't be linked, since another polygon runs one of its edges the same way.
// The corners before that one stay linked
int vn_meshInsertIPolygon(VN_Mesh *mesh, int polygon);

// All polygons of a mesh without links, on all cores: as the function above would link them one by one. False: nothing is
// linked, as some polygon needs to be looked at by itself
bool vn_meshLinkAll(VN_Mesh *mesh);

int vn_meshLinkPolygons(VN_Mesh *mesh); // that way, or else one by one. 0: some can't be

// What a file tells of the edges
struct vn_StoredEdge {
    int32_t vertex1, vertex2;
    uint16_t flags;
};
struct vn_StoredEdges : std::vector<vn_StoredEdge, VN_LargeAllocator<vn_StoredEdge>> {
    bool arePlain = false; // there are only borders to mark, and nobody needs their numbers: the row is empty
    std::shared_ptr<const vn_FoldedMesh>
        folded; // all of the mesh is still to be made (folded_mesh.h); mostly null
};
void vn_meshMarkEdges(VN_Mesh *mesh, const vn_StoredEdges &stored); // they get its numbers, too

// Links it, and numbers and marks its edges so. That can wait until somebody needs them (vn_meshNeedLinks) where it is sure
// to go well: what is wrong with a mesh is told at once
void vn_meshLinkAsStored(VN_Mesh *mesh, vn_StoredEdges stored, bool canWait);

void vn_meshNeedEdges(const VN_Mesh *mesh); // vn_meshNeedLinks, but normals go on waiting

// What users have set of an edge. A mesh that is made anew of another one gets it back
struct vn_MarkedSide {
    int32_t from, to; // vertices
    uint16_t marks;   // of VN_EDGE_SET_BY_USER
};
void vn_meshLinkMarked(VN_Mesh *mesh, const std::vector<vn_MarkedSide> &marked); // corners keep their normals

// corner c of the polygon, whose loop runs a, c, b: signed edge from c to b, 0 refused
int vn_meshLinkCorner(VN_Mesh *mesh, int polygon, int a, int c, int b);
int vn_meshUnlinkCorner(VN_Mesh *mesh, int c, int polygon, int a,
                        int b);                             // deletes edges left without polygon
int vn_meshFindEdge(const VN_Mesh *mesh, int from, int to); // signed, 0 none

// While it is set, what the thread links is no model of the user, who isn't told its faults. = false
extern thread_local bool vn_meshIsTemporary;

// While one lives, polygons that run an edge the same way are counted. The thread's outermost one tells the first, and how
// many there are
struct vn_CollisionsTold {
    vn_CollisionsTold();
    ~vn_CollisionsTold();
    vn_CollisionsTold(const vn_CollisionsTold &) = delete;
};

// Its number, 0 without memory. The first polygon runs it forwards; the fans of its ends are the caller's
int vn_meshNewEdge(VN_Mesh *mesh, int vertex1, int vertex2, int polygon1, int polygon2);

// Takes a polygon out of edges and fans; 0 failed. compress 1: out of the array too, the last polygon takes its
// number
int meshRemoveIPolygon(VN_Mesh *mesh, int polygon, int compress);

void vn_meshUnlink(VN_Mesh *mesh); // frees all edges and fans, for VN_meshUpdate

// After corners were given other vertices all over the mesh: links it anew. Edges keep what the user set of them, and
// corners their normals. Display and lists are left to the caller
void vn_meshRelink(VN_Mesh *mesh);
void vn_meshDisposeEdges(VN_Mesh *mesh); // edges only
void vn_meshDelete(VN_Mesh *mesh);       // frees all it owns, the record stays and is empty

// ---- Numbers. The two for vertices write VN_gblIndex when it is set

// The last one takes the number of the one that goes, a polygon that is unlinked or a vertex without polygons and edges.
void vn_meshCompressPolygonsArray(VN_Mesh *mesh, int polygon);
void vn_meshCompressVerticesArray(VN_Mesh *mesh, int vertex);

void vn_meshDropIsolatedVertices(VN_Mesh *mesh); // those without neighbours; the rest keep order

// That many empty ones behind the last. The first one's number, -1 without memory. Lists of selected polygons
// point at the old place of both: VN_meshUpdatePolygonLists makes them anew
int vn_meshAppendVertices(VN_Mesh *mesh, int count);
int vn_meshAppendPolygons(VN_Mesh *mesh, int count);

// ---- Selected polygons

// Marks the polygons whose vertices all have one of these flags as changed, and no others. 1: there are some
int VN_meshTagPolygonByVertex(VN_Mesh *mesh, int flags);
int meshSelectPolygonByVertex(
    VN_Mesh *mesh); // selects those whose vertices are all tagged; the others stay. 1: some

int VN_meshCntList(__VN_MeshListNode **list);
void VN_meshConcatList(__VN_MeshListNode **list, __VN_MeshListNode *other);

// data of the first entry whose data begin with this int32_t
void *VN_meshFindVertex(__VN_MeshListNode **list, int32_t key);

// entries for the selection, without frames; pass empty lists
void VN_meshGetSelPolInfo(__VN_MeshListNode **polygons, __VN_MeshListNode **vertices, VN_Mesh *mesh);
void VN_meshGetSelPolCoordSys(__VN_MeshListNode **polygons, VN_Mesh *mesh); // the frames

// of a group: an axis along one of its edges, the mean normal, z, the middle of the centroids
void vn_meshGroupFrame(__VN_MeshListNode *group, VN_Mesh *mesh, float frame[4][4]);

// new lists with the old frames, which polygon tools have moved; both may be the same mesh
void VN_meshCopyPolygonLists(VN_Mesh *from, VN_Mesh *to);

// x along the first edge, the normal, z, the centroid
void getPolyCoordSystem(VN_Polygon *polygon, VN_Mesh *mesh, float frame[4][4]);

// New list of the polygons that share a vertex with this one and are neither walked nor reached yet. They are
// reached now
__VN_MeshListNode *getPolygonNeighbors(VN_Mesh *mesh, VN_Polygon *polygon, int selectedOnly);

// adds all that hang together with it through shared vertices, itself first: walked
void getConnectedPolygons(VN_Mesh *mesh, VN_Polygon *polygon, int selectedOnly, __VN_MeshListNode **group);
void clearTagMark(__VN_MeshListNode *list); // takes both marks off

// Of a surface that was sampled: poles and seams have several vertices in one place, but for rounding. They become one;
// neighboursOnly as VN_newMeshCleanup
void vn_meshCloseSeams(VN_Mesh *mesh, int neighboursOnly);

// ---- Others

using vn_LargeRow = std::vector<int32_t, VN_LargeAllocator<int32_t>>;

// The corners at each vertex are alike, and no edge is hard. By vertex, one of its polygons, -1 none
bool vn_meshIsSmooth(const VN_Mesh *mesh, vn_LargeRow *polygonOf);

// A vertex has one normal for all its corners: no edge is hard, and no gap but one lies between its polygons. So it can be had
// without looking at edges and corners
bool vn_meshHasVertexNormals(const VN_Mesh *mesh);
VN_Vector vn_meshVertexNormal(const VN_Mesh *mesh, int number);

// Digest of the corner normals at these vertices that are others than computed ones, last excluded; 0: there are none. The mesh
// is linked
uint64_t vn_meshGivenNormals(const VN_Mesh *mesh, int first, int last);

// Normals and hard edges of and around these polygons; the rest of the mesh isn't looked at
void vn_meshUpdateAround(VN_Mesh *mesh, std::vector<int> polygons, bool cornerNormals);
void VN_meshUpdateTagged(VN_Mesh *mesh); // around the changed ones, which forget it

// How hard its edges are, in degrees, and of the flags whether it is faceted and keeps its corner normals
void vn_meshSetLook(VN_Mesh *mesh, float creaseAngle, uint16_t flags);

void vn_meshNormalsChanged(VN_Mesh *mesh); // vn_meshChanged, but the polygons' normals are as good as before
VN_Mesh *meshRead(FILE *file); // new, from a block of a text file; without its end what there was until then
void VN_meshDumpVertexPolygon(FILE *file, VN_Mesh *mesh); // the polygons of VN_meshDump
void VN_meshDumpPolygonVertex(FILE *file, VN_Mesh *mesh); // the vertices
// VN_orderMesh, but the few polygons turn as the many, and corners keep their normals
VN_Mesh *vn_orderMeshByMost(VN_Mesh *mesh);
// VN_orderMesh, linked, with the crease angle, shading and marked edges of its source
VN_Mesh *vn_orderMeshWithLook(VN_Mesh *mesh);
VN_Mesh *makeConvexMesh(VN_Mesh *mesh); // new, its polygons cut into convex ones without holes

double vn_bevelLimit(const VN_Mesh *mesh,
                     bool taggedOnly); // the distance at which the corners of a polygon meet
