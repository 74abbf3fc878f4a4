#pragma once

struct VN_Mesh;
struct VN_NurbsSrf;
struct VN_Patch;

// Surfaces as they are shown become meshes, linked. `textured`: the corners get the surface's own coordinates. Null: it shows nothing

VN_Mesh *vn_nurbsSurfaceMesh(VN_NurbsSrf *srf, bool textured);
VN_Mesh *vn_patchMesh(VN_Patch *patch, bool textured);
