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

// The lines of curves and surfaces, drawn in the axes of their model and in the present colour. For clicks: which part of them
// lies under the pointer, in the world of the view after `matrix`.

// ---- Splines and faces

void VN_splineDraw(VN_Spline *spline);
void VN_splineDrawModif(VN_Spline *spline); // what a command has changed
void VN_splineDrawStart(VN_Spline *spline); // a mark at its first key
void VN_faceDraw(VN_Face *face);
void VN_faceDrawModif(VN_Face *face);

// 1 hit; *hit = the key where the segment ends + base, nbKey + base where it closes the curve
int VN_splineHit(__VN_Grafport *view, VN_Spline *spline, const float matrix[4][4], int base, int *hit);

// ---- NURBS curves and surfaces

void VN_nurbsCrvDraw(__VN_NurbsCrv *curve);
void vn_nurbsCrvDrawModified(const __VN_NurbsCrv *curve); // what highlighted points bend
void VN_nurbsSrfDraw(VN_NurbsSrf *srf, int unused);
void VN_nurbsSrfDrawControlMesh(VN_NurbsSrf *srf);

// 1 hit; *hit = SAMPLE, no control point; of order 2 a leg of the polygon
int VN_nurbsCrvHit(__VN_Grafport *view, __VN_NurbsCrv *curve, const float matrix[4][4], int *hit);

// 1 hit; *hit = place among the points of all lines
int VN_nurbsSrfHit(__VN_Grafport *view, VN_NurbsSrf *srf, const float matrix[4][4], int *hit);

// What such a place lies on: *kind is a VN_NurbsLineKind. For lines of constant u and v *param is that constant, or with
// `along` the place on the line; for the others *curve is an index, of trims among VN_nurbsTrimRemvPtsOnBorder. The second
// serves trimmed surfaces alone
void VN_nurbsSrfIndHit(VN_NurbsSrf *srf, int hit, int along, int *kind, int *curve, double *param);
void vn_trmSrfHitInd(VN_NurbsSrf *srf, int hit, int along, int *kind, int *curve, double *param);

// ---- Meshes and lattices

void VN_meshDraw(VN_Mesh *mesh);
void VN_latticeDraw(VN_Lattice *lattice);

// ---- Patches

void VN_patchDraw(VN_Patch *patch);
void VN_patchDrawModif(VN_Patch *patch); // changed samples
void VN_patchDrawControlMesh(VN_Patch *patch);
void VN_patchDrawNormal(VN_Patch *patch); // one a segment
void VN_patchHit(VN_Patch *patch);        // lines with GL names, U lines first

// 1 hit; *hit = SAMPLE of a line, no control point
int VN_patchHitAll(__VN_Grafport *view, VN_Patch *patch, const float matrix[4][4], int *hit);

// ---- Metaballs

void VN_metaballDraw(VN_Metaball *ball);
void VN_metaballDrawInfluence(VN_Metaball *ball);
void VN_metaballDrawContour(VN_MetaSystem *system);

// 1 hit; *polygon = the triangle of the surface
int VN_metaballHitContour(__VN_Grafport *view, VN_MetaSystem *system, const float matrix[4][4], int *polygon);
