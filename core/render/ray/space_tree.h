#pragma once

#include <stdint.h>

#include "core/geometry/bound.h"
#include "core/system/vector.h"

struct VN_Ray;
struct tn;
struct tree;

// The triangles of a frame for traced rays, in camera space. There are two structures:
//
// - The box tree (box_tree.h) finds hits. Each frame that traces rays has one.
// - The cells divide the scene's box into empty and filled parts. They are built only if they are needed: for lights
//   that light only some models, to find what an unlit model hides, and for the statistics.

// Adjacent triangles, in memory that is valid until the frame is finished
struct vn_TriangleRun {
    tn *triangles;
    int64_t count;
    vn_TriangleRun *next;
    bool hasStrays = false; // some triangles have undefined or infinite positions
};

// A triangle in a cell. <unistd.h> has a function link: write struct link everywhere
struct link {
    VN_Bound box;
    tn *triangle;
    struct link *next;
};

// For each face of a cell, the nearest node whose split plane contains it. Beyond a low face lies the low child of that
// node, beyond a high face its high child
struct VN_Ancestors {
    tree *lowX, *lowY, *lowZ, *highX, *highY, *highZ;
};

enum VN_TreeKind : int32_t {
    VN_TREE_CELL,
    VN_TREE_SPLIT_X,
    VN_TREE_SPLIT_Y,
    VN_TREE_SPLIT_Z,
    VN_TREE_BOUNDARY // of the scene, and the node outside it
};

struct tree {
    int32_t kind; // VN_TreeKind
    int32_t level;
    float split;        // points on the plane belong to the high child
    tree *low, *high;   // of splits and of the boundary
    struct link *links; // of cells
    VN_Ancestors ancestors;
};

// Bins the triangles of VN_database.traced. VN_update calls it last, if `rtflags` asks for traced rays and a triangle
// is visible. Sets `boxes`, and if cells are needed `bspRoot`
void vn_binTracedTriangles();

// Rays to lights begin at this distance, so that they don't hit the surface that they leave, nor one that lies on it
constexpr float vn_rayMargin = 0.0001f;

// Reflected and refracted rays can hit other surfaces from this distance on: at an edge, the next face of a glass may
// be that near. Surfaces that coincide with the start are recognized by their position (vn_distance)
constexpr float vn_sightMargin = 1e-6f;

// Finds the nearest hit of a ray that leaves the triangle `from`: returns 1 and stores it in the ray; 0: the ray leaves
// the scene. Without a box tree it goes from cell to cell, and the ray's cell must be set
int vn_trace(VN_Ray *ray, tn *from);

// The same for a ray that continues behind the hit of `before`: surfaces that coincide with that hit come first
bool vn_traceThrough(const VN_Ray &before, VN_Ray *ray);

// ---- Cells

void vn_binInCells();            // bins VN_database.traced; sets `tracedBound`, `outside` and `bspRoot`
VN_Ancestors *vn_initAncestry(); // the six faces of the scene's box, VN_database.tracedBound

// Builds the tree for a box with these links. The links are moved into its cells, and their boxes are cut at splits.
// Never null. depth is 2 for the whole scene
tree *vn_bsptree(struct link *links, int count, const VN_Bound *box, const VN_Ancestors *ancestors,
                 int depth);

// Returns the cell below a node that contains the point; null outside the scene
tree *vn_search(VN_Vector point, tree *node);

// Finds where the ray leaves its cell. *exit gets a point just behind the border, ray->t the distance with a margin.
// The result is a node that contains the next cell, or the node outside the scene
tree *vn_cellExit(VN_Ray *ray, VN_Vector *exit);
