#pragma once

struct VN_Mesh;
struct VN_NurbsSrf;
struct VN_Patch;
struct VN_Spline;
struct VN_Vector;
struct __VN_Grafport;
struct __VN_Model;
struct __VN_RepetitionData;

// Meshes of models: made of their surface, whatever kind it is, and edited where the model has a say

// new, in the model's own space; null = no surface
VN_Mesh *VN_modelConvertToMesh(__VN_Model *model);
VN_Mesh *vn_modelShownMesh(__VN_Model *model); // as deformed so far, in the space of latdep
bool vn_exceedsPolygonLimit(
    __VN_Model *model); // its surface as a mesh: who makes one for the user asks first

// Its own surface, or a shape of it. The first empties the model's render arrays
VN_Mesh *VN_nurbsConvertToMesh(__VN_Model *model, VN_NurbsSrf *srf);
VN_Mesh *VN_patchConvertToMesh(__VN_Model *model, VN_Patch *patch);

// copies corner u, v (what 1), colours (2) or both (3) to the model's other definitions; 0 = one does not match
int VN_meshUpdateDefinitions(__VN_Model *model, VN_Mesh *mesh, int what);

// 0 translate, 1 rotate (radians), 2 scale; view may be null
void VN_meshTransformSelectedPolygons(VN_Mesh *mesh, __VN_Model *model, int kind, VN_Vector value,
                                      __VN_Grafport *view, const float unused[4][4]);

// -1 nothing selected; -2 beyond VN_nbPolMax
int VN_meshDuplicatePolygonSelected(__VN_Model *model, VN_Mesh *mesh, int connected);

// 0 or more: done; -1 nothing selected; -2 beyond VN_nbPolMax
int VN_meshExtrudePolygonSelected(VN_Mesh *mesh);

// matrix for the path; steps may be null
void VN_meshExtrudePolOnSpline(VN_Mesh *mesh, __VN_Model *model, VN_Spline *path, const float matrix[4][4],
                               __VN_RepetitionData *steps, int atPolygons);
