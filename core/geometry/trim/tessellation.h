#pragma once

struct VN_Itriangle;
struct VN_NurbsSrf;
struct VN_RVertex;
struct __VN_Material;
struct tn;

// Converts trimmed surfaces to render triangles; triangles.h does it for all surfaces. The region between the trim
// loops is covered exactly once. Neighbouring triangles share their vertices, except at creases.
//
// The surface is sampled like an untrimmed one, by uNoStep and vNoStep. If all trims are holes, they are cut from the
// whole surface. The caller owns the arrays and releases them with free(). If nothing is left or there is no memory,
// all are null and the counts 0.

// Unlike in triangles.h, both counts come before the arrays. indexed: *indexes gets the same triangles as vertex
// indexes; else it isn't written
void TriangulateTrimmedNurbsSrf(VN_NurbsSrf *srf, __VN_Material **mat, int elem, int *nbVrt, int *nbTri,
                                VN_RVertex **vrt, tn **tri, int indexed = 0,
                                VN_Itriangle **indexes = nullptr);
int VN_noTrimmedTriangles(VN_NurbsSrf *srf); // the number of triangles
