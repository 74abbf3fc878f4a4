#pragma once

#include <stdint.h>

#include "core/geometry/bound.h"
#include "core/system/vector.h"

struct VN_Ray;
struct tn;
struct tree;

// The triangles of a frame as traced rays meet them, in camera space. Two structures hold them:
//
// - The box tree (box_tree.h) finds hits. It is there in every frame that traces rays.
// - The cells cut the scene's box into empty and filled parts. They are built when they matter: a light that lights
//   only some models tells by them what an unlit model hides, and the statistics count them.

// Triangles side by side, in memory that stays until the frame is done
struct vn_TriangleRun {
    tn *triangles;
    int64_t count;
    vn_TriangleRun *next;
    bool hasStrays = false; // some lie nowhere, or too far away for any number
};

// A triangle in a cell. <unistd.h> has a function link: write struct link everywhere
struct link {
    VN_Bound box;
    tn *triangle;
    struct link *next;
};

// For each face of a cell the nearest node whose split plane holds it: beyond a low face lies its low child, beyond a
// high face its high child
struct VN_Ancestors {
    tree *lowX, *lowY, *lowZ, *highX, *highY, *highZ;
};

struct tree {
    int32_t kind; // 0 cell; 1, 2, 3 split across x, y, z; 4 the scene's boundary, and the node outside it
    int32_t level;
    float split;        // what lies on it belongs to the high child
    tree *low, *high;   // splits and boundary
    struct link *links; // cells
    VN_Ancestors ancestors;
};

// Files the triangles of VN_database.traced. VN_update calls it last, when `rtflags` asks for traced rays and
// something is visible. Sets `boxes`, and where cells are needed `bspRoot`
void vn_fileTracedTriangles();

// A ray doesn't meet the surface that it leaves, nor one that lies on it
constexpr float vn_rayMargin = 0.0001f;

// One that looks for surfaces does so from nearly its start: at an edge, the next face of glass is as near as that. What it begins on
// is told by its place (vn_distance)
constexpr float vn_sightMargin = 1e-6f;

// The nearest hit of a ray that leaves the triangle `from`: 1, and it is in the ray; 0: the ray leaves the scene. Goes
// from cell to cell when there are no boxes; the ray's cell must be set then
int vn_trace(VN_Ray *ray, tn *from);

// The same for one that goes on through what `before` has hit: the next surface in that place comes first
int vn_traceThrough(const VN_Ray &before, VN_Ray *ray);

// ---- Cells

void vn_fileInCells();           // VN_database.traced: sets `tracedBound`, `outside` and `bspRoot`
VN_Ancestors *vn_initAncestry(); // the scene's six faces, from VN_database.tracedBound

// The tree below a cell that holds these links; they are relinked, and narrowed where a split cuts them. Never null.
// The whole scene is depth 2
tree *vn_bsptree(struct link *links, int count, const VN_Bound *box, const VN_Ancestors *ancestors,
                 int depth);

// The cell below node that holds the point; null outside the scene
tree *vn_search(VN_Vector point, tree *node);

// Where the ray leaves its cell: the point just beyond goes into exit, the distance, with a margin, into the ray's t.
// The result holds the next cell, or is the node outside the scene
tree *vn_cellExit(VN_Ray *ray, VN_Vector *exit);
