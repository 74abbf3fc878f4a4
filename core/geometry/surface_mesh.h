#pragma once

struct VN_Mesh;
struct VN_NurbsSrf;
struct VN_Patch;

// Converts surfaces, as they are displayed, to linked meshes. textured: the corners get the surface's own texture
// coordinates. Null: nothing of the surface is visible

VN_Mesh *vn_nurbsSurfaceMesh(VN_NurbsSrf *srf, bool textured);
VN_Mesh *vn_patchMesh(VN_Patch *patch, bool textured);
