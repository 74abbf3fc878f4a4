#pragma once

#include "core/geometry/nurbs.h"

struct VN_Itriangle;
struct VN_RVertex;
struct __VN_Material;
struct tn;

// The triangles of a surface as VN_nurbs2Triangle gives them, with what makes a mesh of them. The arrays are the
// caller's
struct vn_NurbsTriangles {
    int32_t nbVertices, nbTriangles;
    VN_RVertex *vertices;
    tn *triangles;
    int32_t rows, columns; // untrimmed: vertex (i along U, j along V) at i x columns + j; creases stand twice
    VN_Itriangle *indexes; // trimmed and asked for: the triangles by number
};

// steps above 0 replace the surface's own; 0 = refused, nothing made
int vn_nurbsTriangles(VN_NurbsSrf *srf, __VN_Material **mat, int elem, int steps, bool indexed,
                      vn_NurbsTriangles *out);
