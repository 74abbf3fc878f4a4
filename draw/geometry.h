#pragma once

struct __VN_Grafport;
struct __VN_NurbsCrv;
struct VN_Face;
struct VN_Lattice;
struct VN_Mesh;
struct VN_Metaball;
struct VN_MetaSystem;
struct VN_NurbsSrf;
struct VN_Patch;
struct VN_Spline;

// Draws the lines of curves and surfaces, in the model's coordinates and the present colour. The hit functions find the
// part under the pointer; `matrix` places the model in the world of the view.

// ---- Splines and faces

void VN_splineDraw(VN_Spline *spline);
void VN_splineDrawModif(VN_Spline *spline); // the segments that a command has changed
void VN_splineDrawStart(VN_Spline *spline); // a mark at the first key
void VN_faceDraw(VN_Face *face);
void VN_faceDrawModif(VN_Face *face);

// Returns 1 for a hit. *hit: the number of the key where the segment ends + base, or nbKey + base for the segment that
// closes the curve
int VN_splineHit(__VN_Grafport *view, VN_Spline *spline, const float matrix[4][4], int base, int *hit);

// ---- NURBS curves and surfaces

void VN_nurbsCrvDraw(__VN_NurbsCrv *curve);
void vn_nurbsCrvDrawModified(const __VN_NurbsCrv *curve); // the part influenced by highlighted control points
void VN_nurbsSrfDraw(VN_NurbsSrf *srf, int unused);
void VN_nurbsSrfDrawControlMesh(VN_NurbsSrf *srf);

// Returns 1 for a hit. *hit: a number among the curve's SAMPLES, not its control points; for order 2 a leg of the
// polygon
int VN_nurbsCrvHit(__VN_Grafport *view, __VN_NurbsCrv *curve, const float matrix[4][4], int *hit);

// Returns 1 for a hit. *hit: a number among the points of all display lines
int VN_nurbsSrfHit(__VN_Grafport *view, VN_NurbsSrf *srf, const float matrix[4][4], int *hit);

// What a hit of VN_nurbsSrfHit lies on. *kind is a VN_NurbsLineKind. For lines of constant u or v *param is that
// constant, or with `alongLine` the parameter along the line. For other lines *curve is an index; trims are counted as
// by VN_nurbsTrimRemvPtsOnBorder. vn_trmSrfHitInd is for trimmed surfaces only
void VN_nurbsSrfIndHit(VN_NurbsSrf *srf, int hit, int alongLine, int *kind, int *curve, double *param);
void vn_trmSrfHitInd(VN_NurbsSrf *srf, int hit, int alongLine, int *kind, int *curve, double *param);

// ---- Meshes and lattices

void VN_meshDraw(VN_Mesh *mesh); // in a gl::PointBatch, the mesh must stay until the batch ends
void VN_latticeDraw(VN_Lattice *lattice);

// ---- Patches

void VN_patchDraw(VN_Patch *patch);
void VN_patchDrawModif(VN_Patch *patch); // the changed samples
void VN_patchDrawControlMesh(VN_Patch *patch);
void VN_patchDrawNormal(VN_Patch *patch); // one normal for each segment
void VN_patchHit(VN_Patch *patch);        // draws lines under GL names, U lines first

// Returns 1 for a hit. *hit: a number among the SAMPLES of the lines, not the control points
int VN_patchHitAll(__VN_Grafport *view, VN_Patch *patch, const float matrix[4][4], int *hit);

// ---- Metaballs

void VN_metaballDraw(VN_Metaball *ball);
void VN_metaballDrawInfluence(VN_Metaball *ball);
void VN_metaballDrawContour(VN_MetaSystem *system);

// Returns 1 for a hit. *polygon: the triangle of the surface
int VN_metaballHitContour(__VN_Grafport *view, VN_MetaSystem *system, const float matrix[4][4], int *polygon);
