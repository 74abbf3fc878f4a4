#pragma once

struct __VN_Grafport;
struct __VN_NurbsCrv;
struct VN_NurbsSrf;

void VN_nurbsSrfDraw(VN_NurbsSrf *srf, int unused);
void VN_nurbsSrfDrawControlMesh(VN_NurbsSrf *srf);
void VN_nurbsCrvDraw(__VN_NurbsCrv *curve);

// 1 = hit; *hit = SAMPLE, no control point; of order 2 a leg of the polygon
int VN_nurbsCrvHit(__VN_Grafport *view, __VN_NurbsCrv *curve, const float matrix[4][4], int *hit);

// *hit = place among the points of all lines
int VN_nurbsSrfHit(__VN_Grafport *view, VN_NurbsSrf *srf, const float matrix[4][4], int *hit);

// What such a place lies on: *kind is a VN_NurbsLineKind. For lines of constant u and v *param is that constant, or with
// `along` the place on the line; for the others *curve is an index, of trims among VN_nurbsTrimRemvPtsOnBorder
void VN_nurbsSrfIndHit(VN_NurbsSrf *srf, int hit, int along, int *kind, int *curve, double *param);

// VN_nurbsSrfIndHit for trimmed surfaces
void vn_trmSrfHitInd(VN_NurbsSrf *srf, int hit, int along, int *kind, int *curve, double *param);

void vn_nurbsCrvDrawModified(const __VN_NurbsCrv *curve); // what highlighted points bend
