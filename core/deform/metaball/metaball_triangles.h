#pragma once

struct VN_Mesh;
struct VN_MetaSystem;
struct VN_RVertex;
struct __VN_Material;
struct tn;

// As those of core/geometry/triangles.h, of the surface of metaballs

void VN_metaTriangles(VN_MetaSystem *system, __VN_Material **mat, int elem, int *nbVrt, VN_RVertex **vrt,
                      int *nbTri, tn **tri, int fine);

// mat: one for all, or null
void VN_convertMeta2Triangles(VN_MetaSystem *system, __VN_Material *mat, int elem, int *nbVrt,
                              VN_RVertex **vrt, int *nbTri, tn **tri, int fine);

VN_Mesh *VN_meta2Mesh(VN_MetaSystem *system);          // new
VN_Mesh *vn_metaMesh(VN_MetaSystem *system, int fine); // the same; 1: in the cells of renders
