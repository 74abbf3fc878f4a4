#pragma once

struct VN_Itriangle;
struct VN_NurbsSrf;
struct VN_RVertex;
struct __VN_Material;
struct tn;

// Trimmed surfaces become render triangles here; triangles.h does so for all surfaces. What the trim loops leave is
// covered once. Neighbouring triangles share their vertices, but not over a crease.
//
// The surface is sampled as without trims, by uNoStep and vNoStep. Only holes given: they are cut from the whole
// surface. The arrays are the caller's, free; all null and 0 when nothing is left or memory runs out.

// Counts come before arrays, unlike in triangles.h. `indexed`: *indexes are the same triangles by the numbers of their
// vertices, else it is left alone
void TriangulateTrimmedNurbsSrf(VN_NurbsSrf *srf, __VN_Material **mat, int elem, int *nbVrt, int *nbTri,
                                VN_RVertex **vrt, tn **tri, int indexed, VN_Itriangle **indexes);
int VN_noTrimmedTriangles(VN_NurbsSrf *srf); // how many that gives
