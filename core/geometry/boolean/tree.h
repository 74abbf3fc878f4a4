#pragma once

#include <math.h>
#include <stddef.h>
#include <stdint.h>

#include "core/geometry/boolean/boxes.h"

struct VN_Mesh;
struct bsp_tree;
struct csg_face;
struct edge_list;
struct VN_BoolContour;
struct VN_BoolEdge;
struct VN_BoolVertex;
struct VN_FaceListEntry;

// Surfaces while they are cut and joined: faces whose contours are rings of nodes over edges and vertices that
// neighbours share, and binary space partition trees of them. All records come from the memory pool of the thread's run,
// which frees them together:
//
//     const vn_BoolRun run(farthest);
//     csg_face *faces = vn_generateFaceList(mesh, 0, nullptr, nullptr);
//     vn_buildMesh(&result, faces, mesh);
//
// In a run everything has the same size, for which the distances are made: the farthest vertex is 64 to 128 away. A plane
// is a, b, c, d: the unit normal and the offset.

enum VN_EdgeFlag : uint16_t;
enum vn_BoolSide { VN_ON_PLANE = 1, VN_BEHIND, VN_IN_FRONT, VN_SPANNING, VN_DEGENERATE };
enum vn_FaceStatus { VN_UNCLASSIFIED = 1, VN_KEPT, VN_DISCARDED };
enum VN_RegionType : int32_t { VN_REGION_INSIDE, VN_REGION_OUTSIDE }; // of the solid

struct csg_face {
    double plane[4];                          // looks out of the solid
    double bbMin[3], bbMax[3];                // of the outer contour
    int32_t id;                               // of the polygon that it comes from; its pieces have the same
    int32_t flags, material;                  // the polygon's
    int8_t status;                            // vn_FaceStatus
    int8_t operand;                           // 0 or 1
    bool isThin;                              // has no area, so its plane tells nothing
    VN_BoolContour *contours;                 // the outer one, then the holes
    VN_FaceListEntry *frontEntry, *backEntry; // in the lists of the regions on both sides
    bsp_tree *frontLeaf, *backLeaf;           // these regions, until the face has its place
    csg_face *prev, *next;
};

struct VN_BoolContour {
    edge_list *edges; // any node of the ring
    VN_BoolContour *next;
};

// A node of a contour's ring: the contour runs along the edge from vertex `side` to the other one
struct edge_list {
    uint32_t stamp; // the visit that saw it last
    uint8_t side;
    VN_BoolEdge *edge;
    edge_list *prev, *next;
};

struct VN_BoolCorner {
    float normal[3], u, v;
    uint32_t color;
};

struct VN_BoolEdge {
    int32_t mark;  // scratch, 0 between uses
    int16_t flags; // the mesh edge's
    bool onCut;    // made by a cut
    bool isBorder; // its mesh ends there
    bool isMet;    // the other solid's surface may run along it: its faces needn't share their fate
    VN_BoolVertex *vertex[2];
    csg_face *face[2];          // who runs it forwards, backwards
    edge_list *node[2];         // and its node there
    VN_BoolCorner corner[2][2]; // of each side's face, at each vertex
    VN_BoolEdge *sibling;       // ring of edges in the same place, all in one direction
};

struct VN_BoolVertex {
    double at[3];
    double distance;        // to the plane of lastNode
    bsp_tree *lastNode;     // last classified against
    VN_BoolVertex *becomes; // collapsed into that one
    int32_t number;         // from 0, as they were made
    int32_t mark;           // scratch, 0 between uses
    int8_t side;            // vn_BoolSide
    bool onCut;             // made by a cut
    bool isShared;          // surfaces that have no edge in common may meet here
};

struct VN_FaceListEntry {
    csg_face *face;
    bsp_tree *node; // whose coplanar list holds it
    bsp_tree *leaf; // whose list this is
    VN_FaceListEntry *prev, *next;
};

struct bsp_tree {
    bool isLeaf;             // else it parts a region
    VN_RegionType type;      // of a leaf
    VN_FaceListEntry *faces; // around a leaf's region
    double plane[4];
    csg_face *coplanar; // the face that gave the plane comes first; a plane by itself has none
    bsp_tree *front, *back;
};

struct VN_FaceGroup {
    double bbMin[3], bbMax[3];
    csg_face *faces;
};

struct vn_BoolState {
    uint32_t stamp;
    double scale;       // of places here against those of meshes; a power of two
    bool classifying;   // cuts go by the vertices of the faces in whose plane they lie, and these by the cuts
    bool keepsOutside;  // a union keeps what lies outside the other solid, an intersection what lies inside
    bool facesCleanup;  // polygons in one plane are joined, not only what was cut
    bool edgesCleanup;  // all vertices on straight lines go, not only new ones
    bool joinsOperands; // polygons of both operands may be joined
    csg_face *dropped;  // vn_dropFace
};
extern thread_local vn_BoolState vn_bool;

// ---- The run

// The farthest vertex of what is to be cut, in its own measure
class vn_BoolRun
{
  public:
    explicit vn_BoolRun(double farthest);
    ~vn_BoolRun();
    vn_BoolRun(const vn_BoolRun &) = delete;
    vn_BoolRun &operator=(const vn_BoolRun &) = delete;
};

// Vertices of a damaged mesh don't count that are so far away that beside them all others would be one. The matrix may be
// null
double vn_farthestVertex(const VN_Mesh *mesh, const float matrix[4][4]);

void *vn_getMem(size_t size); // zeroed; throws std::bad_alloc
template <class Record>
Record *vn_newRecord()
{
    return static_cast<Record *>(vn_getMem(sizeof(Record)));
}

edge_list *vn_createEdgeNode(VN_BoolEdge *edge, int side);
VN_BoolContour *vn_createContour(edge_list *edges);
csg_face *vn_createBoolFace(const csg_face *model); // null: a blank one
bsp_tree *vn_createRegBspNode(VN_RegionType type);
VN_BoolVertex *vn_newBoolVertex(const double (&at)[3]);
VN_BoolEdge *vn_newBoolEdge(VN_BoolVertex *from, VN_BoolVertex *to);
VN_BoolVertex *vn_findBoolVertex(const double (&at)[3]); // the first one so near that both are one, or null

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
inline VN_Dvector vn_placeOf(const VN_BoolVertex *vertex)
{
    return {vertex->at[0], vertex->at[1], vertex->at[2]};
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
void vn_eachNode(const csg_face *face, Visit visit) // of all contours
{
    for (const VN_BoolContour *contour = face->contours; contour; contour = contour->next)
        vn_eachNode(contour->edges, visit);
}

inline double vn_distance(const double (&plane)[4], const double (&at)[3])
{
    return plane[0] * at[0] + plane[1] * at[1] + plane[2] * at[2] + plane[3];
}
inline double vn_cosineOf(const double (&a)[4], const double (&b)[4])
{
    return a[0] * b[0] + a[1] * b[1] + a[2] * b[2];
}
double vn_areaOf(const csg_face *face);                  // without its holes
double vn_areaOf(const csg_face *face, edge_list *ring); // below 0: it turns like a hole

void vn_setEdgeFace(edge_list *node, csg_face *face); // it is this node that runs the edge there
void vn_contourBox(edge_list *ring, double (&low)[3], double (&high)[3]);
void vn_pointInside(const csg_face *face, double (&point)[3]);

void vn_pushFace(csg_face *&list, csg_face *face); // at its head
void vn_takeFace(csg_face *&list, csg_face *face);
csg_face *vn_joinLists(csg_face *first, csg_face *second);
void vn_discardFace(csg_face *face); // its edges forget it
void vn_dropFace(csg_face *face);    // discards it later: its neighbours may want to know what became of it

// ---- Cutting

int vn_vertexSide(bsp_tree *node, VN_BoolVertex *vertex);
int vn_boxSide(const double (&low)[3], const double (&high)[3], const double (&plane)[4]);
int vn_whichSide(csg_face *face, bsp_tree *node);

// In pieces in front of the node's plane and behind it, and calls use(piece, isInFront) for each
void vn_splitFace(bsp_tree *node, csg_face *face, csg_face **front, csg_face **back);
template <class Use>
void vn_eachPiece(bsp_tree *node, csg_face *face, Use use)
{
    csg_face *pieces[2];
    vn_splitFace(node, face, &pieces[1], &pieces[0]);
    for (const bool isInFront : {false, true})
        while (csg_face *piece = pieces[isInFront]) {
            vn_takeFace(pieces[isInFront], piece);
            use(piece, isInFront);
        }
}

// The faces in whose plane a cut lies share its vertices, and it theirs
void vn_conformCut(const bsp_tree *node, VN_BoolEdge *cut);
constexpr double vn_cutDistance = 7e-4; // a cut meets vertices that are no farther away
inline bool vn_isNear(const csg_face *face, const double (&from)[3],
                      const double (&to)[3]) // the line between them
{
    for (int k = 0; k < 3; ++k)
        if (fmin(from[k], to[k]) > face->bbMax[k] + vn_cutDistance ||
            fmax(from[k], to[k]) < face->bbMin[k] - vn_cutDistance)
            return false;
    return true;
}

// Together with its siblings, in all faces. The second half
VN_BoolEdge *vn_splitEdge(VN_BoolEdge *edge, VN_BoolVertex *vertex);
void vn_joinSiblings(VN_BoolEdge *edge, VN_BoolEdge *other); // both between the same vertices

// A face has shrunk to these two nodes: its neighbours meet in one edge
void vn_closeSliver(edge_list *first, edge_list *second);

// ---- Trees

// operand 1: the mesh is transformed
csg_face *vn_generateFaceList(VN_Mesh *mesh, int operand, const float matrix[4][4],
                              const float normalMatrix[4][4]);
// Neighbours that have points of their own share them from now on, and the edge that they had between them stays.
void vn_markParted(csg_face *faces, VN_EdgeFlag flag);
void vn_computeFaceGroupSize(VN_FaceGroup *group);
bsp_tree *vn_buildBsp(bsp_tree *tree, VN_FaceGroup *group,
                      int status); // takes the faces; tree: null, a leaf or a node
VN_FaceListEntry *vn_enterRegion(bsp_tree *leaf, csg_face *face,
                                 bsp_tree *node); // the face, of that node, bounds it
void vn_getResultingFaces(bsp_tree *tree, csg_face **head, csg_face **tail); // takes them out of the tree
bsp_tree *vn_mergeFaces(bsp_tree *tree,
                        VN_FaceGroup *group); // of the other solid: those in regions that are kept
bsp_tree *vn_resolveFaces(bsp_tree *tree,
                          bsp_tree *other); // drops what the other solid doesn't leave of this one

// ---- Solids

void vn_complementFaces(csg_face *faces);  // a solid becomes all that is around it
csg_face *vn_uniteBodies(csg_face *faces); // of one mesh: nothing of its surface is inside the solid any more

// What a union or an intersection (vn_bool.keepsOutside) leaves of two solids. Takes the faces
csg_face *vn_combineSolids(csg_face *first, csg_face *second);

// ---- The result

bool vn_hasOpenEdges(csg_face *faces);  // with a face on one side only
void vn_closeSeams(csg_face *faces);    // where open edges lie on each other, their faces become neighbours
void vn_cleanUpFaces(csg_face **faces); // pieces of one polygon are joined
void vn_cleanUpEdges(csg_face **faces); // vertices on straight lines, short edges and slivers go

// What VN_meshUpdateNodes says. No faces: 0 and null. The third gives crease angle and flags
int vn_buildMesh(VN_Mesh **mesh, csg_face *faces, const VN_Mesh *like);
