#pragma once

#include <stdint.h>
#include <vector>

#include "core/system/vector.h"

struct VN_HlCell;
struct VN_HlEdge;
struct VN_HlPierceNode;
struct VN_HlPoint;
struct VN_HlSideCut;
struct VN_HlTreeNode;
struct VN_HlTriangle;
struct VN_Vector;
struct vn_HlStore;

// Drawings without the lines that surfaces hide. One at a time: all records live for one call of VN_hiddenRefresh.
// Vertices, triangles and edges count from 1; 0 means none.

struct VN_HlEdge {
    VN_HlTreeNode *candidates; // header of its set
    int32_t start, end;
    int32_t triangle1, triangle2;
    // 0 drawn mesh edge, -1 smooth, kept for intersections, 1 piece of 0 or 1, 2 intersection line, 3
    // piece of 2 or 3; hidden or too short: -2 for 0, -3 for 1, -4 for 2 and 3
    int32_t kind;
};

struct VN_HlPoint {
    int32_t x, y, z;
};

// What is drawn, and the grid in which hidden lines are looked for
struct vn_HlStore {
    std::vector<VN_HlPoint> screen; // projected x 2^29; larger z is nearer
    std::vector<VN_Vector> world;   // under the same indexes; freed before hiding
    VN_HlTriangle *triangles;       // entry 0: normal z -1
    int32_t nbTriangles, nbVertices;
    std::vector<VN_HlEdge> drawn, smooth, intersections; // edges of kinds 0 and 1; -1
    int32_t box[4];        // x min, x max, y min, y max; 2^29, -2^29, 2^29, -2^29
    double clip[6][4];     // near, right, far, left, top, bottom
    VN_Vector halfExtents; // (sx, sy, 1) of the output, also given to vn_linInit
    float shortEdge;       // = 10000; squared projected units
    int32_t allEdges, nbModels;
    VN_HlCell **grid; // [row][column]
    int32_t nbRows, nbCols, boxWidth, boxHeight;
    double cellWidth, cellHeight;
};

struct VN_HlTriangle {
    float slope[3];          // sides 0-1, 0-2, 1-2
    double normal[3];        // projected, unit
    VN_HlPierceNode *pierce; // header of its map
    int32_t vertex[3];
    uint8_t order;
};

// one a side of the current triangle
struct VN_HlSideCut {
    double u, s;                             // along the side, along the piece
    int32_t notParallel, crossing, position; // the last two 0 or 4
};

// kept by the triangle of the smaller index
struct VN_HlPierceNode {
    VN_HlPierceNode *left, *right;
    int32_t key; // the other triangle
    int32_t vertex, balance;
};

struct VN_HlTreeNode {
    VN_HlTreeNode *left, *right, *parent;
    int32_t key;           // triangle
    int32_t balance, side; // side 0 left, 1 right, 2 header, 3 root
};

struct VN_HlCell {
    std::vector<int32_t> triangles;
    int32_t depth; // = -2^29
};

// Output mode: 1 line file, 2 screen, 3 both.

// file null = screen only; 0 no view, no file or aborted
int VN_hiddenRefresh(const char *file, int display, int wait, int allEdges);
void VN_sequenceHiddenLine(int allEdges); // a line file a frame; 1 render type 1, 0 render type 2
int VN_sequenceWireFrame();               // the same as wireframe; always 1
