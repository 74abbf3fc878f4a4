#pragma once

#include <stddef.h>
#include <stdint.h>

enum VN_RegionType : int32_t;
struct VN_BoolContour;
struct VN_BoolEdge;
struct VN_BoolVertex;
struct VN_CrossingPoint;
struct VN_FaceGroup;
struct VN_FaceListEntry;
struct VN_Mesh;
struct bsp_tree;
struct csg_face;
struct edge_list;
struct tree;
struct vn_BoolState;

// : comes from one pool, freed whole by vn_releaseMem. Planes are double, normal and offset.

struct csg_face {
    double plane[4];                          // normal outwards
    double bbMin[3], bbMax[3];                // of the outer contour
    int32_t id;                               // from 1, negative = discarded
    int32_t mark;                             // scratch
    int32_t flags, material;                  // the source polygon's
    int32_t noCorners;                        // scratch
    int8_t status;                            // 1 unclassified, 2 kept, 3 discarded
    int8_t operand;                           // 0 first, 1 second, -1 none; negated when discarded
    VN_BoolContour *contours;                 // first the outer one
    VN_FaceListEntry *frontEntry, *backEntry; // in the leaves' boundary lists
    bsp_tree *frontLeaf, *backLeaf;           // while a coplanar face is merged
    csg_face *prev, *next;
};

struct VN_BoolContour {
    edge_list *edges;            // any node of the ring
    VN_BoolContour *prev, *next; // one with a previous contour is a hole
};

// a node of a contour's ring
struct edge_list {
    uint32_t stamp; // visit mark; 0 = new, so the module's stamp skips 0 (its 16-bit wrap is not needed)
    uint8_t side;   // 0 forwards, 1 backwards, 2 not set
    VN_BoolEdge *edge;
    edge_list *prev, *next; // circular
};

struct VN_BoolEdge {
    int32_t mark;  // scratch: 1 reversed, -1 done
    int16_t flags; // the mesh edge's
    uint8_t onCut; // made along a cutting line
    VN_BoolVertex *vertex[2];
    csg_face *face[2];       // by side
    double normals[2][2][3]; // side, vertex
    VN_BoolEdge *sibling;    // ring of edges in the same place
};

struct VN_BoolVertex {
    double x, y, z;
    double distance;    // to the plane of lastNode
    bsp_tree *lastNode; // last classified against
    int32_t alias;      // earlier vertex at the same place, number + 1
    uint32_t stamp;     // conforming of cut edges
    int32_t mark;       // result vertex number
    int16_t flags;      // the mesh vertex's
    int8_t side;        // 1 on, 2 behind, 3 in front, -1 none
    uint8_t onCut;
};

struct VN_FaceListEntry {
    csg_face *face;
    bsp_tree *node; // whose coplanar list holds it
    VN_FaceListEntry *prev, *next;
};

enum VN_RegionType : int32_t { VN_REGION_INSIDE, VN_REGION_OUTSIDE }; // of the solid

// partition node or region leaf
struct bsp_tree {
    int32_t kind;            // 0 partition node, 1 leaf
    VN_FaceListEntry *faces; // leaf
    VN_RegionType type;      // leaf
    double plane[4];         // node
    csg_face *coplanar;      // node, the defining face first
    bsp_tree *front, *back;  // node; new: an outside and an inside leaf
};

struct VN_FaceGroup {
    double bbMin[3], bbMax[3];
    csg_face *faces;
};

// recycled from split to split
struct VN_CrossingPoint {
    VN_BoolVertex *vertex;
    double normal[3];
    double position;       // signed squared distance along the cut
    int32_t inRun, inSide; // = -1
    edge_list *inNode;
    int32_t outRun, outSide; // = -1
    edge_list *outNode;
    VN_CrossingPoint *prev, *next; // by position
};

// Side codes: 1 on the plane, 2 behind, 3 in front, 4 spanning, 5 degenerate.
// module state, set by vn_initBoolean and the vn_set... functions; the pool's blocks stand here too
struct vn_BoolState {
    uint32_t stamp;     // = 1
    int32_t nextFaceId; // = 1; never reset
    double mergeDist;   // squared
    uint8_t classifying, mergePhase, facesCleanup, edgesCleanup;
    int32_t operation;
};
extern vn_BoolState vn_bool;

void vn_setMergeDist(double squared); // a SQUARED distance; first call of an operation
void vn_initBoolean();                // second
void vn_setClassifying(int on);
void vn_setCleanup(int faces, int edges);

// operand 1: transforms the mesh; 0: matrices may be null
csg_face *vn_generateFaceList(VN_Mesh *mesh, int operand, const float matrix[4][4],
                              const float normalMatrix[4][4]);
void vn_computeFaceGroupSize(VN_FaceGroup *group); // its box

// tree may be null; takes the group's faces
bsp_tree *vn_buildBsp(bsp_tree *tree, VN_FaceGroup *group, int status);
int vn_whichSide(csg_face *face, bsp_tree *node);                                     // side code 1 to 5
void vn_splitFace(bsp_tree *node, csg_face *face, csg_face **front, csg_face **back); // discards the face
void vn_getResultingFaces(bsp_tree *tree, csg_face **head, csg_face **tail); // takes them out of the tree
void vn_cleanUpFaces(csg_face **faces);
void vn_cleanUpEdges(csg_face **faces);

// answer of VN_meshUpdateNodes; no faces: 0 and a null mesh
int vn_buildMesh(VN_Mesh **mesh, csg_face *faces);
void *vn_getMem(size_t size); // from the pool, never null; without memory it throws
void vn_releaseMem();         // frees the whole pool; last call
