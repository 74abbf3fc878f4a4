#pragma once

#include <math.h>
#include <stddef.h>
#include <stdint.h>
#include <vector>

#include "core/geometry/boolean/boxes.h"

struct VN_Mesh;
struct bsp_tree;
struct csg_face;
struct edge_list;
struct VN_BoolContour;
struct VN_BoolEdge;
struct VN_BoolVertex;
struct VN_FaceListEntry;
struct VN_Itriangle;
struct VN_Polygon;

// The data structures for boolean operations: faces, and binary space partition trees of faces. The contours of a face
// are rings of nodes, and neighbours share edges and vertices. All records come from the memory pool of the thread's
// current run, which frees them together:
//
//     const vn_BoolRun run(farthest);
//     csg_face *faces = vn_generateFaceList(mesh);
//     vn_buildMesh(&result, faces, mesh);
//
// Meshes are scaled to the size for which the tolerances are made: the farthest vertex is 64 to 128 away from the
// origin. A plane is a, b, c, d: the unit normal and the offset.

enum VN_EdgeFlag : uint16_t;
enum vn_BoolSide { VN_ON_PLANE = 1, VN_BEHIND, VN_IN_FRONT, VN_SPANNING, VN_DEGENERATE };
enum vn_FaceStatus { VN_UNCLASSIFIED = 1, VN_KEPT, VN_DISCARDED };
enum VN_RegionType : int32_t { VN_REGION_INSIDE, VN_REGION_OUTSIDE }; // of the solid

struct csg_face {
    double plane[4];                          // the normal points out of the solid
    double bbMin[3], bbMax[3];                // bounding box of the outer contour
    int32_t id;                               // of the source polygon; all its pieces have the same
    int32_t flags, material;                  // of the source polygon
    int8_t status;                            // vn_FaceStatus
    int8_t operand;                           // 0 or 1
    bool isThin;                              // has no area, so its plane is arbitrary
    VN_BoolContour *contours;                 // the outer contour, then the holes
    VN_FaceListEntry *frontEntry, *backEntry; // entries in the lists of the regions on both sides
    bsp_tree *frontLeaf, *backLeaf;           // these regions, while the face is being inserted
    csg_face *prev, *next;
};

struct VN_BoolContour {
    edge_list *edges; // any node of the ring
    VN_BoolContour *next;
};

// A node of a contour's ring: the contour runs along the edge from vertex `side` to the other one
struct edge_list {
    uint32_t stamp; // number of the last walk that visited the node
    uint8_t side;
    VN_BoolEdge *edge;
    edge_list *prev, *next;
};

struct VN_BoolCorner {
    float normal[3], u, v;
    uint32_t color;
};

struct VN_BoolEdge {
    int32_t mark;  // for temporary use; 0 otherwise
    int16_t flags; // VN_EdgeFlag of the source edge
    bool onCut;    // made by a cut
    bool isBorder; // a border of the source mesh
    // the other surface may run along it, so its two faces may lie on different sides of the other surface
    bool isMet;
    VN_BoolVertex *vertex[2];
    csg_face *face[2];          // the faces that run along it forwards and backwards
    edge_list *node[2];         // the nodes of these faces
    VN_BoolCorner corner[2][2]; // for each side's face, the corner at each vertex
    VN_BoolEdge *sibling;       // ring of edges in the same place, all with the same direction
};

struct VN_BoolVertex {
    double position[3];
    double distance;        // distance to the plane of lastNode
    bsp_tree *lastNode;     // the last tree node whose plane the vertex was tested against
    VN_BoolVertex *becomes; // the vertex that replaces this one after an edge collapse
    int32_t number;         // from 0, in the order of creation
    int32_t mark;           // for temporary use; 0 otherwise
    int8_t side;            // vn_BoolSide, for the plane of lastNode
    bool onCut;             // made by a cut
    bool isShared;          // surfaces without a common edge may touch here
};

struct VN_FaceListEntry {
    csg_face *face;
    bsp_tree *node; // the tree node in whose coplanar list the face is
    bsp_tree *leaf; // the region to whose list this entry belongs
    VN_FaceListEntry *prev, *next;
};

struct bsp_tree {
    bool isLeaf;             // a leaf is a region; other nodes split one
    VN_RegionType type;      // only of a leaf
    VN_FaceListEntry *faces; // only of a leaf: the faces around its region
    double plane[4];
    csg_face *coplanar; // faces in the plane, first the one that defines it; empty for a separate cut plane
    bsp_tree *front, *back;
};

struct VN_FaceGroup {
    double bbMin[3], bbMax[3];
    csg_face *faces;
};

struct vn_BoolState {
    uint32_t stamp;
    double scale;       // from mesh coordinates to those of the run; a power of two
    bool classifying;   // cuts and the coplanar faces of the plane that makes them get the same vertices
    bool keepsOutside;  // true: keeps what is outside the other solid (union); false: what is inside
    bool facesCleanup;  // joins all polygons in one plane, not only pieces of the same polygon
    bool edgesCleanup;  // removes all vertices on straight lines, not only new ones
    bool joinsOperands; // may join polygons of different operands
    bool cutHasGaps;    // the two solids may not cut each other in closed lines
    bool isDelaunay;    // cuts polygons that aren't flat by vn_makeDelaunay
    csg_face *dropped;  // list of faces: vn_dropFace
};
extern thread_local vn_BoolState vn_bool;

// ---- The run

// While an object of this class lives, records can be made. `farthest` is the result of vn_largestCoordinate for all
// meshes of the run
class vn_BoolRun
{
  public:
    explicit vn_BoolRun(double farthest);
    ~vn_BoolRun();
    vn_BoolRun(const vn_BoolRun &) = delete;
    vn_BoolRun &operator=(const vn_BoolRun &) = delete;
};

// Returns the largest coordinate of a vertex. Ignores vertices of damaged meshes that are extremely far away, since
// beside them all others would coincide. The matrix may be null
double vn_largestCoordinate(const VN_Mesh *mesh, const float matrix[4][4]);

void *vn_getMem(size_t size); // zeroed memory of the pool; throws std::bad_alloc
template <class Record>
Record *vn_newRecord()
{
    return static_cast<Record *>(vn_getMem(sizeof(Record)));
}

edge_list *vn_createEdgeNode(VN_BoolEdge *edge, int side);
VN_BoolContour *vn_createContour(edge_list *edges);
csg_face *vn_createBoolFace(const csg_face *model); // copies `model`; null: an empty face
bsp_tree *vn_createRegBspNode(VN_RegionType type);
VN_BoolVertex *vn_newBoolVertex(const double (&position)[3]);
VN_BoolEdge *vn_newBoolEdge(VN_BoolVertex *from, VN_BoolVertex *to);
VN_BoolVertex *vn_findBoolVertex(const double (&position)[3]); // the first vertex there, or null

// ---- Faces and their nodes

inline VN_BoolVertex *vn_startOf(const edge_list *node)
{
    return node->edge->vertex[node->side];
}
inline VN_BoolVertex *vn_endOf(const edge_list *node)
{
    return node->edge->vertex[1 - node->side];
}
inline VN_BoolCorner &vn_cornerAtStart(const edge_list *node)
{
    return node->edge->corner[node->side][node->side];
}
inline VN_BoolCorner &vn_cornerAtEnd(const edge_list *node)
{
    return node->edge->corner[node->side][1 - node->side];
}
inline VN_Dvector vn_vertexPosition(const VN_BoolVertex *vertex)
{
    return {vertex->position[0], vertex->position[1], vertex->position[2]};
}
inline vn_BoolBox vn_boxOf(const csg_face *face)
{
    return {{face->bbMin[0], face->bbMin[1], face->bbMin[2]},
            {face->bbMax[0], face->bbMax[1], face->bbMax[2]}};
}

template <class Visit>
void vn_eachNode(edge_list *ring, Visit visit)
{
    edge_list *node = ring;
    if (node)
        do {
            edge_list *next = node->next;
            visit(node);
            node = next;
        } while (node != ring);
}
template <class Visit>
void vn_eachNode(const csg_face *face, Visit visit) // the nodes of all contours
{
    for (const VN_BoolContour *contour = face->contours; contour; contour = contour->next)
        vn_eachNode(contour->edges, visit);
}

inline double vn_distance(const double (&plane)[4], const double (&point)[3])
{
    return plane[0] * point[0] + plane[1] * point[1] + plane[2] * point[2] + plane[3];
}
inline double vn_cosineOf(const double (&a)[4], const double (&b)[4])
{
    return a[0] * b[0] + a[1] * b[1] + a[2] * b[2];
}
double vn_areaOf(const csg_face *face);                  // without the area of its holes
double vn_areaOf(const csg_face *face, edge_list *ring); // negative for a hole

void vn_setEdgeFace(edge_list *node, csg_face *face); // registers the node and its face in the edge
void vn_contourBox(edge_list *ring, double (&low)[3], double (&high)[3]);
void vn_findPointInside(const csg_face *face, double (&point)[3]);

void vn_pushFace(csg_face *&list, csg_face *face); // adds it in front
void vn_unlinkFace(csg_face *&list, csg_face *face);
csg_face *vn_joinLists(csg_face *first, csg_face *second);
void vn_discardFace(csg_face *face); // removes it from its edges
void vn_dropFace(csg_face *face);    // to be discarded later, since neighbours still need its status

// ---- Cutting

// On which side of the plane something lies: a vn_BoolSide. A box is never VN_ON_PLANE
int vn_vertexSide(bsp_tree *node, VN_BoolVertex *vertex);
int vn_boxSide(const double (&low)[3], const double (&high)[3], const double (&plane)[4]);
int vn_whichSide(csg_face *face, bsp_tree *node);

// Splits a face by the node's plane. vn_eachPiece calls use(piece, isInFront) for each piece
void vn_splitFace(bsp_tree *node, csg_face *face, csg_face **front, csg_face **back);
template <class Use>
void vn_eachPiece(bsp_tree *node, csg_face *face, Use use)
{
    csg_face *pieces[2];
    vn_splitFace(node, face, &pieces[1], &pieces[0]);
    for (const bool isInFront : {false, true})
        while (csg_face *piece = pieces[isInFront]) {
            vn_unlinkFace(pieces[isInFront], piece);
            use(piece, isInFront);
        }
}

// Gives the cut and the faces in the node's plane the same vertices
void vn_conformCut(const bsp_tree *node, VN_BoolEdge *cut);
constexpr double vn_cutDistance = 7e-4; // a vertex no farther away than this lies on a cut
// Whether the face's box is near the line from `from` to `to`.
inline bool vn_isNear(const csg_face *face, const double (&from)[3], const double (&to)[3])
{
    for (int k = 0; k < 3; ++k)
        if (fmin(from[k], to[k]) > face->bbMax[k] + vn_cutDistance ||
            fmax(from[k], to[k]) < face->bbMin[k] - vn_cutDistance)
            return false;
    return true;
}

// Splits the edge and its siblings in all faces, and returns the second half
VN_BoolEdge *vn_splitEdge(VN_BoolEdge *edge, VN_BoolVertex *vertex);
void vn_joinSiblings(VN_BoolEdge *edge, VN_BoolEdge *other); // both must have the same vertices

// Removes a face that has shrunk to these two nodes; its neighbours then share an edge
void vn_closeSliver(edge_list *first, edge_list *second);

// ---- Trees

// Makes faces of a mesh. operand 1: transforms the mesh first, so pass a copy
csg_face *vn_generateFaceList(VN_Mesh *mesh, int operand = 0, const float matrix[4][4] = nullptr,
                              const float normalMatrix[4][4] = nullptr);
// Exchanges diagonals of a triangulated polygon. Long, narrow triangles of a bent polygon stand on edge, and may cross
// the polygons beside it
void vn_makeDelaunay(const VN_Mesh *mesh, const VN_Polygon &polygon, std::vector<VN_Itriangle> &triangles);
// Sets the flag on edges between neighbours that didn't share their vertices in the mesh. As faces they do share them.
void vn_markSeams(csg_face *faces, VN_EdgeFlag flag);
void vn_computeFaceGroupSize(VN_FaceGroup *group); // computes its bounding box
// Inserts the faces of the group with this vn_FaceStatus into a tree, and empties the group. tree: null for a new
// tree
bsp_tree *vn_buildBsp(bsp_tree *tree, VN_FaceGroup *group, int status);
// Adds a face to the list of the faces around a region. node: the tree node in whose coplanar list the face is
VN_FaceListEntry *vn_enterRegion(bsp_tree *leaf, csg_face *face, bsp_tree *node);
void vn_getResultingFaces(bsp_tree *tree, csg_face **head, csg_face **tail); // moves the faces out
// Inserts faces of the other solid in regions to be kept
bsp_tree *vn_mergeFaces(bsp_tree *tree, VN_FaceGroup *group);
// Drops the faces of the first solid that the other tree excludes
bsp_tree *vn_resolveFaces(bsp_tree *tree, bsp_tree *other);

// ---- Solids

// Whether a surface made by vn_generateFaceList is open, or has polygons that run in different directions
bool vn_hasBorders(const csg_face *faces);
void vn_complementFaces(csg_face *faces);  // turns a solid inside out
csg_face *vn_uniteBodies(csg_face *faces); // unites the bodies of one mesh; no face lies inside then

// Where the surface of a closed solid crosses itself, cuts off the parts that don't separate the inside from the
// outside. Returns false if it doesn't cross itself, or in too many faces
bool vn_uncross(csg_face *&faces);
csg_face *vn_outerFaces(csg_face *faces); // drops all such parts; no face may cross another one

// Returns the union of two solids, or without `keepsOutside` their intersection. Takes both lists
csg_face *vn_combineSolids(csg_face *first, csg_face *second, bool keepsOutside);

// ---- The result

bool vn_hasOpenEdges(csg_face *faces);  // whether an edge has a face on only one side
void vn_closeSeams(csg_face *faces);    // joins open edges that lie on each other
void vn_cleanUpFaces(csg_face **faces); // joins the pieces of each polygon
void vn_cleanUpEdges(csg_face **faces); // removes vertices on straight lines, short edges and slivers

// Returns the result of VN_meshUpdateNodes; without faces returns 0, and *mesh is null. `like` gives the crease angle
// and flags
int vn_buildMesh(VN_Mesh **mesh, csg_face *faces, const VN_Mesh *like);
