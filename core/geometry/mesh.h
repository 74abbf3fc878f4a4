#pragma once

#include <stdint.h>
#include <stdio.h>

#include "core/system/check.h"
#include "core/system/vector.h"

struct __VN_MeshListNode;
struct VN_Edge;
struct VN_Node;
struct VN_Polygon;
struct vn_MadeTriangles;
struct vn_StoredEdges;
struct VN_Vector;
struct VN_Vertex;
struct VN_VertexNeighbor;

enum VN_MeshFlag : uint16_t {
    VN_MESH_FACETED = 0x2,             // every corner has its polygon's normal, and every edge is drawn
    VN_MESH_KEEPS_NORMALS = 0x4,       // "process normals": deformations transform the corner normals
    VN_MESH_CREASED = 0x8,             // corner normals averaged by the crease angle
    VN_MESH_SPARSE_WIRE = 0x10,        // only as many edges are drawn as reach every vertex
    VN_MESH_HAS_MODIFIED = 0x20,       // some edges have VN_EDGE_MODIFIED
    VN_MESH_POSTPONES_NORMALS = 0x100, // normals are computed later: vn_meshPostponeNormals
    VN_MESH_POLYGONS_WAIT = 0x200,     // polygon normals are still to be computed
    VN_MESH_CORNERS_WAIT = 0x400,      // corner normals are still to be computed
    VN_MESH_MIRRORED = 0x800 // only deformed copies: corners turn right, seen from the side of the normal
};

enum VN_VertexFlag : uint16_t {
    VN_VERTEX_TAGGED = 0x1,
    VN_VERTEX_IN_RECTANGLE = 0x2, // inside the selection rectangle
    VN_VERTEX_MOVED = 0x20,
    VN_VERTEX_ENVELOPE = 0x0F00, // the colour of its joint, 0 to 7
    VN_VERTEX_MARKED = 0x8000    // work mark: the normals here are still to be computed
};

enum VN_PolygonFlag : uint16_t {
    VN_POLYGON_SELECTED = 0x1,
    VN_POLYGON_HIGHLIGHTED = 0x2,
    VN_POLYGON_WALKED = 0x4,   // work mark of the search for groups
    VN_POLYGON_REACHED = 0x8,  // work mark of this search: a neighbour that is still to be visited
    VN_POLYGON_CHANGED = 0x400 // work mark: changed or to be deleted; corner normals aren't recomputed then
};

enum VN_EdgeFlag : uint16_t {
    VN_EDGE_SELECTED = 0x1,
    VN_EDGE_VISIBLE = 0x2,      // always drawn
    VN_EDGE_HIDDEN = 0x4,       // a diagonal that triangulation has added
    VN_EDGE_HARD_BY_HAND = 0x8, // set by the user; the crease angle doesn't change it
    VN_EDGE_HARD = 0x10,        // computed from the crease angle
    VN_EDGE_BORDER = 0x20,
    VN_EDGE_MODIFIED = 0x100,
    VN_EDGE_MARKED = 0x8000, // work mark

    VN_EDGE_SET_BY_USER = VN_EDGE_VISIBLE | VN_EDGE_HIDDEN | VN_EDGE_HARD_BY_HAND,
    VN_EDGE_IS_HARD = VN_EDGE_HARD | VN_EDGE_HARD_BY_HAND,
    VN_EDGE_PARTS_NORMALS = VN_EDGE_IS_HARD | VN_EDGE_BORDER
};

constexpr int VN_EDGES_PER_PAGE = 1024;
constexpr uint32_t VN_CORNER_GREY = 0x00B2B2B2; // the colour of new corners

// A polygon mesh, model type 4. Vertices and polygons are numbered from 0, and -1 means none; edges are numbered from
// 1, and 0 means none. To make a mesh, call VN_meshAllocate, add vertices with their positions and polygons with their
// corners, and call VN_meshUpdate. It finds all the rest: edges, the fan of neighbours around each vertex, normals.
//
//     mesh->vertices = VN_vertexAllocate(4);       mesh->nbVertices = 4;       // set each position
//     mesh->polygons = VN_polygonAllocate(1);      mesh->nbPolygons = 1;
//     VN_polygonInitialize(&mesh->polygons[0], 4, 0, 1, 2, 3);
//     VN_meshUpdate(mesh);
struct VN_Mesh {
    VN_Vertex *vertices;  // owned, room for a multiple of 32
    VN_Polygon *polygons; // owned, room for a multiple of 32
    // Owned pages of VN_EDGES_PER_PAGE edges, the last one shorter. vn_meshEdge(mesh, e) returns edge e. Null: the mesh
    // isn't linked yet (vn_meshNeedLinks)
    VN_Edge **edges;
    float creaseAngle; // = 60; degrees
    float creaseCos;   // = 0.5; the cosine of creaseAngle: always set both
    int32_t nbVertices;
    int32_t nbPolygons;
    int32_t nbEdges;
    uint16_t flags;                 // VN_MeshFlag; = VN_MESH_KEEPS_NORMALS
    int32_t nbDisplayIndices;       // without the last -1
    int32_t *displayIndices;        // owned; wire polylines, each ended by -1. Null until the mesh is drawn
    __VN_MeshListNode *polygonList; // owned; selected polygons with their group's frame, highest first
    __VN_MeshListNode *vertexList;  // owned; the vertices of the selected polygons
    uint64_t state;                 // vn_meshState; 0: changed since the last call
    uint64_t stateWithoutPoints;    // vn_meshStateWithoutPoints; 0: changed since the last call
    uint64_t normalsState;          // the state for which all polygon normals were computed
    bool isPlain;                   // vn_isPlainPolygon was true of all polygons in that state
    // Blocks that hold the corners and fans of what was read, copied or linked in one go. Others are allocated singly,
    // so free or replace corners and fans only through vn_meshFreeCorners and vn_meshFreeFan (mesh/mesh_edit.h)
    VN_Node *corners;
    VN_VertexNeighbor *fans;
    int64_t nbCorners, nbFans; // sizes of the blocks
    vn_StoredEdges *waiting;   // owned; not null: vn_meshNeedLinks still has to make the links
    vn_MadeTriangles *made;    // owned; the record that vn_meshMoveTriangles needs, or null
};

struct VN_Vertex {
    VN_Vector position;
    // The vertex's fan: the vertices that edges join to it, in the order in
    // which the polygons around it follow each other
    VN_VertexNeighbor *neighbors;
    int32_t nbNeighbors;
    uint16_t flags; // VN_VertexFlag
};

// For a polygon with the corners a, c, b in a row, the fan of c has an entry for b with that polygon, followed by one
// for a.
struct VN_VertexNeighbor {
    int32_t vertex;  // the other end, never -1
    int32_t edge;    // e: stored from this vertex to the other, -e: the other way round, 0: unknown
    int32_t polygon; // between this neighbour and the next one in the fan; -1: a gap
};

// Seen from the side to which the normal points, the outer loop turns left and holes turn right.
struct VN_Polygon {
    VN_Vector normal; // unit length; 0 if the polygon is degenerate
    VN_Node *nodes;   // the corners
    int32_t nbNodes;  // separators included; 16 bits in files
    // index into the model's materials, 0 for the global material; -1 only during automatic colouring
    int16_t material;
    uint16_t flags; // VN_PolygonFlag
};

// A corner of a polygon
struct VN_Node {
    int32_t vertex; // -1: a separator before the next loop, which is a hole
    int32_t edge;   // the edge to the next corner of the loop; negative if it is stored the other way round
    VN_Vector normal;
    float u, v;
    uint32_t color; // = VN_CORNER_GREY; 0xAABBGGRR
};

struct VN_Edge {
    int32_t vertex1, vertex2;   // -1 in an unused entry
    int32_t polygon1, polygon2; // the polygons that run along the edge forwards and backwards; -1: none
    uint16_t flags;             // VN_EdgeFlag
};

// Lists of polygons and vertices. VN_meshFreeList frees nodes and sub-lists, never `data`
struct __VN_MeshListNode {
    void *data; // not owned
    // Owned sub-lists. vertexPolygons: in vertexList, the selected polygons at the vertex; list2: unused
    __VN_MeshListNode *vertexPolygons, *list2;
    // In polygonList: x axis, mean normal, z axis and centre of a group of selected polygons. Entries
    // with equal frames belong to the same group
    float frame[4][4];
    __VN_MeshListNode *next;
};

extern int32_t VN_nbPolMax; // = 60000; the most polygons that an operation may make

// ---- Making one

VN_Mesh *VN_meshAllocate();          // an empty mesh
VN_Mesh *VN_meshCopy(VN_Mesh *mesh); // a deep copy
void VN_meshDispose(VN_Mesh **mesh);
VN_Vertex *VN_vertexAllocate(int count);    // zeroed, room for a multiple of 32; null for 0
VN_Polygon *VN_polygonAllocate(int count);  // zeroed, room for a multiple of 32; null for 0
VN_Node *VN_polygonNodeAllocate(int count); // room for a multiple of 4; vertex -1, grey; null for 0
VN_Edge **VN_edgeAllocate(int last);        // pages that hold the edges 0 to last
int vn_edgePageRoom(int used);              // number of edges for which a page with `used` edges is allocated

// Allocates the corners; the further arguments are their vertex indexes, as ints
void VN_polygonInitialize(VN_Polygon *polygon, int nbNodes, ...);

// ---- Has it changed?

// Returns a number that changes whenever positions, polygons, corners or edges do. No other mesh of the process ever
// gets the same number. So data made from a mesh, such as normals or render triangles, are valid as long as the number
// is the one for which they were made. Tags, selections and marks don't count.
uint64_t vn_meshState(VN_Mesh *mesh);

// Call this after writing into a mesh directly. Functions of this header that change a mesh do it themselves, and so do
// VN_modelTouchGeometry, VN_modelTouchDefinition and vn_modelMarkChanged for the meshes of a model
void vn_meshChanged(VN_Mesh *mesh);

// Like vn_meshState, but stays the same when points move and normals change, if the move is announced by vn_PointsMove
// (core/deform/move_points.h)
uint64_t vn_meshStateWithoutPoints(VN_Mesh *mesh);

// ---- Links

// Makes edges, fans and the edge numbers of corners, and computes corner normals that are still to be computed. A
// program that only renders doesn't link large meshes when it reads them. So call this before looking at links during a
// frame or in the scene API. Any thread may call it; the mesh doesn't count as changed. Programs in which scenes are
// edited link every mesh when they read it
void vn_meshNeedLinks(const VN_Mesh *mesh);

// ---- Upkeep. VN_meshUpdate does everything; the single steps are for callers that change only a part

// Call this after filling in vertices and polygons. It makes edges, fans, normals, hard edges, display lines and lists.
// If the mesh is linked already, call vn_meshFreeLinks first.
void VN_meshUpdate(VN_Mesh *mesh);

// Like VN_meshUpdate. cornerNormals: a VN_CornerNormalUpdate. Returns 0 if a polygon couldn't be linked
enum VN_CornerNormalUpdate : int32_t { VN_KEEP_CORNER_NORMALS, VN_COMPUTE_CORNER_NORMALS };
int VN_meshUpdateNodes(VN_Mesh *mesh, int cornerNormals);

// Compute the values of one polygon, edge or vertex, or of those that a VN_MeshChoice stands for
enum VN_MeshChoice : int32_t {
    VN_MESH_ALL = -1,
    VN_MESH_MARKED = -2 // vertices with VN_VERTEX_MARKED
};
void VN_meshComputesPolygonNormal(VN_Mesh *mesh, int polygon);
void VN_meshComputeHardEdge(VN_Mesh *mesh, int edge); // edges are numbered from 1
void VN_meshComputesVertexNormal(VN_Mesh *mesh, int vertex);
void vn_meshRenewPolygonNormals(VN_Mesh *mesh); // all, unless they are up to date

// Between these two calls, normals of the whole mesh aren't computed but only noted as missing. So a row of deformers,
// each of which asks for new normals, has them computed once. In programs that only render, corner normals are not
// computed before they are needed: most meshes are deformed again before that
void vn_meshPostponeNormals(VN_Mesh *mesh);
void vn_meshResumeNormals(VN_Mesh *mesh);
void vn_meshNeedCornerNormals(const VN_Mesh *mesh);
void VN_meshOptimizeDisplay(VN_Mesh *mesh);    // makes the wire polylines now
void vn_meshForgetDisplay(VN_Mesh *mesh);      // drops the wire polylines; the next draw makes them
void VN_meshUpdatePolygonLists(VN_Mesh *mesh); // updates both lists after a change of the selection

__VN_MeshListNode *VN_meshAddList(__VN_MeshListNode **list, void *data); // adds a node in front

// Returns the node with these data, or null
__VN_MeshListNode *VN_meshFindList(__VN_MeshListNode **list, void *data);
void VN_meshFreeList(__VN_MeshListNode **list); // doesn't free the data

// ---- Questions

int VN_meshNbTriangles(VN_Mesh *mesh);                  // polygons with fewer than 3 corners count below 0
int VN_meshPlanar(VN_Mesh *mesh);                       // 1: every polygon is exactly flat
bool vn_meshHasTextureCoordinates(const VN_Mesh *mesh); // of any corner
int VN_validMesh(VN_Mesh *mesh, int verbose);           // 1: the mesh is sound; verbose prints the fault
void VN_meshCentroid(VN_Mesh *mesh, VN_Vector *centre); // the centre of the volume
int VN_meshPolygonCentroid(VN_Mesh *mesh, int polygon, VN_Vector *centre); // 0: no such polygon; centre is 0
void VN_meshComputesVolumeSurface(VN_Mesh *mesh, float *volume, float *surface);

// scale = 0 leaves out the factors 1/6 of the volume and 1/2 of the surface
void VN_meshPolygonVolumeSurface(VN_Mesh *mesh, int polygon, int scale, float *volume, float *surface);

// The mean of the normals of the corners here, not of unit length; 0 for a vertex without polygons
VN_Vector VN_computeMeshVertexNormal(VN_Mesh *mesh, int vertex);

// ---- Changes that keep a mesh linked

// Works in place. 0: a polygon couldn't be cut and was dropped
int VN_meshTriangulate(VN_Mesh *mesh, int unused = 0);

// `normalMatrix` is the transposed inverse of `matrix`. If the matrix mirrors, call vn_meshInverse afterwards
void VN_meshTransform(VN_Mesh *mesh, const float matrix[4][4], const float normalMatrix[4][4]);
void vn_meshInverse(VN_Mesh *mesh); // reverses all polygons

// Copies positions and corner normals, as many as both meshes have
void VN_meshTransferVertices(VN_Mesh *from, VN_Mesh *to);
int VN_meshMoveVertex(VN_Mesh *mesh, int vertex, const VN_Vector *position); // 0: no such vertex

// Moves tagged vertices to `position` if `absolute` is set, else transforms them by the matrix; `position` may then be
// null
void VN_meshTransformSelectedVertices(VN_Mesh *mesh, const VN_Vector *position, int absolute,
                                      const float matrix[4][4]);

void VN_meshRandomize(VN_Mesh *mesh, const VN_Vector *amplitude, int passes, int taggedOnly);

void VN_meshInitVertexColors(VN_Mesh *mesh); // sets all corners to grey
void VN_removeFaceted(VN_Mesh *mesh);        // gives every corner its polygon's normal

// Adds a vertex, which splits the edge if there is such an edge. A third vertex without edges makes a triangle. It
// writes no point numbers (point_numbers.h)
void VN_addVertexToMesh(VN_Mesh *mesh, VN_Vector position, int edge);

// Deletes the selected polygons, or, if `byTag` is set, those whose vertices are all tagged. Returns 1 if any were
// deleted, and writes VN_gblIndex and VN_gblIndex2
int VN_meshDeletePolygonSelected(VN_Mesh *mesh, int byTag);

// Returns a new mesh, or null if it would have more than VN_nbPolMax polygons. offset: a VN_BevelWidth
enum VN_BevelWidth : int32_t { VN_BEVEL_BY_FACTOR, VN_BEVEL_BY_DISTANCE }; // rounding, bevel
VN_Mesh *VN_bevelMesh(VN_Mesh *mesh, const float unused[4][4], float width, int taggedOnly, int offset);

// Joins vertices that are closer than `distance`, and polygons whose planes differ by less than `angle`, in radians.
// neighboursOnly: only joins vertices with a common edge
void VN_newMeshCleanup(VN_Mesh *mesh, float distance, float angle, int mergeVertices, int mergePolygons,
                       int neighboursOnly);
VN_Mesh *VN_orderMesh(VN_Mesh *mesh); // a new mesh with consistent orientation; call VN_meshUpdate to link it

void VN_meshDump(FILE *file, VN_Mesh *mesh, int unused, const char *title);
void VN_maxNbPolWarning();             // shows a dialog about VN_nbPolMax
void VN_polyGLLimitation(int nbNodes); // warns once if a polygon has more than 255 corners

// The record of an edge, whichever sign its number has. The number 0, no edge, also has a record; its flags are 0
inline VN_Edge &vn_meshEdge(const VN_Mesh *mesh, int edge)
{
    const int number = edge < 0 ? -edge : edge;
    VN_CHECK(mesh->edges && number <= mesh->nbEdges);
    return mesh->edges[number / VN_EDGES_PER_PAGE][number % VN_EDGES_PER_PAGE];
}
