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
    VN_MESH_FACETED = 0x2,       // polygon normal at every corner, every edge drawn
    VN_MESH_KEEPS_NORMALS = 0x4, // those of the corners ("process normals"): deformations transform them
    VN_MESH_CREASED = 0x8,       // corner normals averaged by the crease angle
    VN_MESH_SPARSE_WIRE = 0x10,
    VN_MESH_HAS_MODIFIED = 0x20,   // edges carry the modified mark
    VN_MESH_HOLDS_NORMALS = 0x100, // vn_meshHoldNormals: they wait
    VN_MESH_POLYGONS_WAIT = 0x200, // for their normals
    VN_MESH_CORNERS_WAIT = 0x400,
    VN_MESH_MIRRORED = 0x800 // of deformed copies: corners turn right, seen from the side of the normal
};

enum VN_VertexFlag : uint16_t {
    VN_VERTEX_TAGGED = 0x1,
    VN_VERTEX_IN_RECTANGLE = 0x2, // of a selection
    VN_VERTEX_MOVED = 0x20,
    VN_VERTEX_ENVELOPE = 0x0F00, // the colour of its joint, 0 to 7
    VN_VERTEX_MARKED = 0x8000    // work mark: waits for its normal
};

enum VN_PolygonFlag : uint16_t {
    VN_POLYGON_SELECTED = 0x1,
    VN_POLYGON_HIGHLIGHTED = 0x2,
    VN_POLYGON_WALKED = 0x4, // while groups are looked for
    VN_POLYGON_REACHED = 0x8,
    VN_POLYGON_CHANGED = 0x400 // or all its vertices tagged: its corners keep their normals
};

enum VN_EdgeFlag : uint16_t {
    VN_EDGE_SELECTED = 0x1,
    VN_EDGE_VISIBLE = 0x2,      // always drawn
    VN_EDGE_HIDDEN = 0x4,       // set on triangulation diagonals
    VN_EDGE_HARD_BY_HAND = 0x8, // a discontinuity that is never recomputed
    VN_EDGE_HARD = 0x10,        // by crease angle
    VN_EDGE_BORDER = 0x20,
    VN_EDGE_MODIFIED = 0x100,
    VN_EDGE_MARKED = 0x8000, // work mark

    VN_EDGE_SET_BY_USER = VN_EDGE_VISIBLE | VN_EDGE_HIDDEN | VN_EDGE_HARD_BY_HAND,
    VN_EDGE_IS_HARD = VN_EDGE_HARD | VN_EDGE_HARD_BY_HAND,
    VN_EDGE_PARTS_NORMALS = VN_EDGE_IS_HARD | VN_EDGE_BORDER
};

// A polygon mesh, model type 4. Vertices and polygons are numbered from 0, -1 means none; edges from 1, 0
// means none. VN_meshAllocate makes one. Give it vertices with their positions and polygons with their corners,
// and VN_meshUpdate finds all the rest: edges, the fan of neighbours around each vertex, normals.
//
//     mesh->vertices = VN_vertexAllocate(4);       mesh->nbVertices = 4;       // set each position
//     mesh->polygons = VN_polygonAllocate(1);      mesh->nbPolygons = 1;
//     VN_polygonInitialize(&mesh->polygons[0], 4, 0, 1, 2, 3);
//     VN_meshUpdate(mesh);
struct VN_Mesh {
    VN_Vertex *vertices;  // owned, room for a multiple of 32
    VN_Polygon *polygons; // owned, room for a multiple of 32
    // Owned pages of 1024, the last one shorter; edge e = edges[e / 1024][e % 1024], or vn_meshEdge(mesh, e). There
    // are nbEdges / 1024 + 1 pages. Null: not linked, or not yet (vn_meshNeedLinks)
    VN_Edge **edges;
    float creaseAngle; // = 60; degrees
    float creaseCos;   // = 0.5; whoever sets the angle sets its cosine
    int32_t nbVertices;
    int32_t nbPolygons;
    int32_t nbEdges;
    uint16_t flags;           // VN_MeshFlag; = VN_MESH_KEEPS_NORMALS
    int32_t nbDisplayIndices; // the last -1 not counted
    int32_t *displayIndices;  // owned; wire polylines, each ended by -1; null: to be made by who draws first
    __VN_MeshListNode *polygonList; // owned; selected polygons with their group's frame, highest first
    __VN_MeshListNode *vertexList;  // owned; their vertices
    uint64_t state;                 // vn_meshState; 0: changed since somebody asked
    uint64_t frameState;            // vn_meshFrameState; 0: changed since somebody asked
    uint64_t normalsState;          // when the normals of all polygons were computed
    bool isPlain;                   // vn_isPlainPolygon was true of all then
    // What was read, copied or linked at once has its corners and fans in these two blocks, others by themselves. Free or
    // replace either only through vn_meshFreeCorners and vn_meshFreeFan (mesh/mesh_edit.h)
    VN_Node *corners;
    VN_VertexNeighbor *fans;
    int64_t nbCorners, nbFans; // room
    vn_StoredEdges *waiting;   // owned; not null: its links are still to be made, by vn_meshNeedLinks
    vn_MadeTriangles *made;    // owned; what vn_meshMoveTriangles needs, or null
};

struct VN_Vertex {
    VN_Vector position;
    // Its fan: the vertices joined to this one by an edge, in the order in which
    // the polygons around it follow each other
    VN_VertexNeighbor *neighbors;
    int32_t nbNeighbors;
    uint16_t flags; // VN_VertexFlag
};

// Where a polygon's loop runs a, c, b, the fan of c holds b, which names the polygon, and right behind it a.
struct VN_VertexNeighbor {
    int32_t vertex;  // the other end, never -1
    int32_t edge;    // e stored from here, -e towards here, 0 unknown
    int32_t polygon; // between this neighbour and the next one round, -1 gap
};

// Its corners turn left seen from the side that the normal points to; holes turn right.
struct VN_Polygon {
    VN_Vector normal; // unit, zero when degenerate
    VN_Node *nodes;   // its corners
    int32_t nbNodes;  // separators included; 16 bits in files
    // index into the model's materials, 0 the global one; -1 only during automatic colouring
    int16_t material;
    uint16_t flags; // VN_PolygonFlag
};

// a corner
struct VN_Node {
    int32_t vertex; // -1 = separator before the next loop (hole)
    int32_t edge;   // signed, to the next corner of the loop
    VN_Vector normal;
    float u, v;
    uint32_t color; // = 0x00B2B2B2, 0xAABBGGRR
};

struct VN_Edge {
    int32_t vertex1, vertex2;   // -1 in an unused entry
    int32_t polygon1, polygon2; // who runs it forwards, backwards; -1 none
    uint16_t flags;             // VN_EdgeFlag
};

// VN_meshFreeList frees nodes and sub-lists, never the data
struct __VN_MeshListNode {
    void *data; // not owned
    // owned sub-lists; in vertexList, list1 = the selected polygons at the vertex
    __VN_MeshListNode *list1, *list2;
    // in polygonList: x axis, mean normal, z axis, centre. The polygons of a group are the entries
    // with an equal frame
    float frame[4][4];
    __VN_MeshListNode *next;
};

extern int32_t VN_nbPolMax; // = 60000: most polygons an operation may make

// ---- Making one

VN_Mesh *VN_meshAllocate();          // empty
VN_Mesh *VN_meshCopy(VN_Mesh *mesh); // deep
void VN_meshDispose(VN_Mesh **mesh);
VN_Vertex *VN_vertexAllocate(int count);    // zeroed, room for a multiple of 32; null for 0
VN_Polygon *VN_polygonAllocate(int count);  // zeroed, room for a multiple of 32; null for 0
VN_Node *VN_polygonNodeAllocate(int count); // room for a multiple of 4; vertex -1, grey; null for 0
VN_Edge **VN_edgeAllocate(int last);        // pages that hold the edges 0 to last
int vn_edgePageRoom(int used);              // edges that a page of so many is allocated for

// allocates the corners; their vertex indexes follow as ints
void VN_polygonInitialize(VN_Polygon *polygon, int nbNodes, ...);

// ---- Did it change?

// A number that stays the same while positions, polygons with their corners, and edges do. No other mesh of the process
// ever gets it. So what was made from a mesh, its normals or its triangles for a render, is good as long as the number is
// the one that it was made for. Tags, selections and marks don't count.
uint64_t vn_meshState(VN_Mesh *mesh);

// Whoever writes into a mesh by hand calls this, or something that does: the functions of this header that change one,
// and for the meshes of a model VN_modelTouchGeometry, VN_modelTouchDefinition and vn_modelMarkChanged
void vn_meshChanged(VN_Mesh *mesh);

// The same of all but points and normals, as long as whoever moves them says so: vn_PointsMove (core/deform/move_points.h)
uint64_t vn_meshFrameState(VN_Mesh *mesh);

// ---- Links

// Edges, fans and the edges of corners. Where scenes are only rendered, a large mesh that was read has none until somebody
// needs them: whoever looks at them in the course of a frame, or of the scene API, calls this first. Any thread may; the
// mesh doesn't change by it. Programs in which scenes are edited link all that they read.
// Normals of corners that wait are computed by it, too
void vn_meshNeedLinks(const VN_Mesh *mesh);

// ---- Upkeep. VN_meshUpdate does it all; the steps serve whoever changes a part

// After vertices and polygons were filled: edges, fans, normals, hard edges, display, lists. The mesh is not
// linked yet: vn_meshUnlink first where it is.
void VN_meshUpdate(VN_Mesh *mesh);

// VN_meshUpdate that can keep the stored corner normals, with 0; answers 0 when a polygon could not be linked
int VN_meshUpdateNodes(VN_Mesh *mesh, int cornerNormals);
void VN_meshComputesPolygonNormal(VN_Mesh *mesh, int polygon); // -1 all
void VN_meshComputeHardEdge(VN_Mesh *mesh, int edge);          // from 1; -1 all
void VN_meshComputesVertexNormal(VN_Mesh *mesh, int vertex);   // -1 all, -2 those with flag 0x8000
void vn_meshRenewPolygonNormals(VN_Mesh *mesh); // all, unless they were computed for this state

// Deformers work on a mesh one after the other, and each asks for new normals. Between these two they wait, and are
// computed once. Where scenes are only rendered, those of the corners wait on until somebody needs them, as links do: most of
// such meshes are bent again before that
void vn_meshHoldNormals(VN_Mesh *mesh);
void vn_meshReleaseNormals(VN_Mesh *mesh);
void vn_meshNeedCornerNormals(const VN_Mesh *mesh);
void VN_meshOptimizeDisplay(VN_Mesh *mesh);    // wire polylines, now
void vn_meshForgetDisplay(VN_Mesh *mesh);      // they are made when the mesh is drawn again
void VN_meshUpdatePolygonLists(VN_Mesh *mesh); // selected polygons and the frames of their groups

__VN_MeshListNode *VN_meshAddList(__VN_MeshListNode **list, void *data); // the new head

// null = not there; takes the head's address
__VN_MeshListNode *VN_meshFindList(__VN_MeshListNode **list, void *data);
void VN_meshFreeList(__VN_MeshListNode **list); // the data stay

// ---- Questions

int VN_meshNbTriangles(VN_Mesh *mesh);        // counts polygons under 3 corners below 0: no size for an array
int VN_meshPlanar(VN_Mesh *mesh);             // 1 = every polygon is flat, to the last bit
int VN_validMesh(VN_Mesh *mesh, int verbose); // 1 sound; verbose prints the fault
void VN_meshCentroid(VN_Mesh *mesh, VN_Vector *centre);                    // by volume
int VN_meshPolygonCentroid(VN_Mesh *mesh, int polygon, VN_Vector *centre); // 0 = no such polygon, centre 0
void VN_meshComputesVolumeSurface(VN_Mesh *mesh, float *volume, float *surface);

// scale 0 leaves out the factors 1/6 and 1/2
void VN_meshPolygonVolumeSurface(VN_Mesh *mesh, int polygon, int scale, float *volume, float *surface);

// mean of the corners, not unit; the zero vector without polygons
VN_Vector VN_computeMeshVertexNormal(VN_Mesh *mesh, int vertex);

// ---- Changes that keep a mesh linked

int VN_meshTriangulate(VN_Mesh *mesh, int unused); // in place; 0 = a polygon failed and was dropped

// the second = transposed inverse; a mirror does not turn the polygons: vn_meshInverse next
void VN_meshTransform(VN_Mesh *mesh, const float matrix[4][4], const float normalMatrix[4][4]);
void vn_meshInverse(VN_Mesh *mesh); // turns all polygons round

// positions and corner normals, no more than both have
void VN_meshTransferVertices(VN_Mesh *from, VN_Mesh *to);
int VN_meshMoveVertex(VN_Mesh *mesh, int vertex, const VN_Vector *position); // 0 = no such vertex

// absolute 0: by the matrix, position may be null
void VN_meshTransformSelectedVertices(VN_Mesh *mesh, const VN_Vector *position, int absolute,
                                      const float matrix[4][4]);

void VN_meshRandomize(VN_Mesh *mesh, const VN_Vector *amplitude, int passes, int taggedOnly);

void VN_meshInitVertexColors(VN_Mesh *mesh); // grey
void VN_removeFaceted(VN_Mesh *mesh);        // every corner takes its polygon's normal

// edge -1: a lone vertex, the third makes a triangle; no nearest edge, no map
void VN_addVertexToMesh(VN_Mesh *mesh, VN_Vector position, int edge);

// 1 = some went; writes VN_gblIndex, VN_gblIndex2; byTag: polygons whose vertices are all tagged, one isn't
// enough
int VN_meshDeletePolygonSelected(VN_Mesh *mesh, int byTag);

// new; null = beyond VN_nbPolMax; offset 1 distance (bevel), 0 factor (rounding)
VN_Mesh *VN_bevelMesh(VN_Mesh *mesh, const float unused[4][4], float width, int taggedOnly, int offset);

// angle in radians
void VN_newMeshCleanup(VN_Mesh *mesh, float distance, float angle, int mergeVertices, int mergePolygons,
                       int neighboursOnly);
VN_Mesh *VN_orderMesh(VN_Mesh *mesh); // new, consistently oriented, not linked: run VN_meshUpdate on it

void VN_meshDump(FILE *file, VN_Mesh *mesh, int unused, const char *title);
void VN_maxNbPolWarning();             // request dialog on VN_nbPolMax
void VN_polyGLLimitation(int nbNodes); // warns once above 255

// The record of an edge, whichever way it is named. No edge (0) has a record too, without flags
inline VN_Edge &vn_meshEdge(const VN_Mesh *mesh, int edge)
{
    const int number = edge < 0 ? -edge : edge;
    VN_CHECK(mesh->edges && number <= mesh->nbEdges);
    return mesh->edges[number / 1024][number % 1024];
}
