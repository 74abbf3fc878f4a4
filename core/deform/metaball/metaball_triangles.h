#pragma once

struct VN_Mesh;
struct VN_MetaSystem;
struct VN_RVertex;
struct __VN_Material;
struct tn;

// Make triangles from the surface of a metaball system, like the functions of core/geometry/triangles.h

void VN_metaTriangles(VN_MetaSystem *system, __VN_Material **mat, int elem, int *nbVrt, VN_RVertex **vrt,
                      int *nbTri, tn **tri, int fine);

// mat: the material of all triangles, or null
void VN_convertMeta2Triangles(VN_MetaSystem *system, __VN_Material *mat, int elem, int *nbVrt,
                              VN_RVertex **vrt, int *nbTri, tn **tri, int fine);

VN_Mesh *VN_meta2Mesh(VN_MetaSystem *system);           // a new mesh
VN_Mesh *vn_metaMesh(VN_MetaSystem *system, bool fine); // the same; fine true: with the cell size of renders
