#pragma once

struct VN_Mesh;
struct VN_NurbsSrf;
struct VN_Patch;
struct VN_Spline;
struct VN_Vector;
struct __VN_Grafport;
struct __VN_Model;
struct __VN_RepetitionData;

// Meshes of models: conversion of any kind of surface, and edits that depend on the model

// Returns a new mesh in the model's own space. Null: the model has no surface.
VN_Mesh *VN_modelConvertToMesh(__VN_Model *model);
VN_Mesh *vn_modelShownMesh(__VN_Model *model); // new; as deformed so far, in the space of latdep
// Whether the model has too many polygons for a mesh. Ask this before a conversion for the user
bool vn_exceedsPolygonLimit(__VN_Model *model);

// Convert the model's own surface, or one of its shapes. The first function also frees the model's render arrays.
VN_Mesh *VN_nurbsConvertToMesh(__VN_Model *model, VN_NurbsSrf *srf);
VN_Mesh *VN_patchConvertToMesh(__VN_Model *model, VN_Patch *patch);

// Copies values of the corners to the model's other shapes. what: VN_CornerValue, one or both. Returns 0 if one of
// the shapes doesn't match.
enum VN_CornerValue { VN_CORNER_TEXTURE = 1, VN_CORNER_COLOR = 2 };
int VN_meshUpdateDefinitions(__VN_Model *model, VN_Mesh *mesh, int what);

// Moves the selected polygons, each group in its own frame. value: of the kind; angles are radians. `view` may be
// null.
enum VN_PolygonMove { VN_POLYGON_TRANSLATION, VN_POLYGON_ROTATION, VN_POLYGON_SCALING };
void VN_meshTransformSelectedPolygons(VN_Mesh *mesh, __VN_Model *model, int kind, VN_Vector value,
                                      __VN_Grafport *view, const float unused[4][4]);

// Extrudes the selected polygons without moving them yet. connected 0: each polygon by itself. Returns 1: done;
// -1: nothing selected; -2: more than VN_nbPolMax polygons.
int VN_meshDuplicatePolygonSelected(__VN_Model *model, VN_Mesh *mesh, int connected);

// Does the same with the polygons whose vertices are tagged. Returns 0 or more: done; -1: nothing selected; -2: more
// than VN_nbPolMax polygons.
int VN_meshExtrudePolygonSelected(VN_Mesh *mesh);

// Extrudes the selected polygons along a path, with a section for each of its segments. matrix: from the path to the
// world. steps: transforms the polygons further at each key; may be null. atPolygons: the path starts at the centre of
// each polygon.
void VN_meshExtrudePolOnSpline(VN_Mesh *mesh, __VN_Model *model, VN_Spline *path, const float matrix[4][4],
                               __VN_RepetitionData *steps, int atPolygons);
