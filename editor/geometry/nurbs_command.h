#pragma once

struct __VN_Model;
struct __VN_NurbsCrv;
struct VN_NurbsSrf;

// Commands that cut and refine NURBS, and extract curves from surfaces. Pieces and curves become new models of the
// scene, with the transformation of the original model, which isn't changed.

// The pieces of a cut. Closed curves and surfaces are only opened by it, so they have no second piece
struct vn_Pieces {
    __VN_Model *first, *second;
};

// curve: the geometry that the model shows. Returns no pieces if an open curve ends at u, and tells the user
vn_Pieces vn_cutNurbsCurve(__VN_Model *model, const __VN_NurbsCrv *curve, double u);

// Whether `t` is a parameter in u or in v: for `direction` below
enum vn_SurfaceParameter : int { VN_PARAMETER_U, VN_PARAMETER_V };
vn_Pieces vn_cutNurbsSurface(__VN_Model *model, const VN_NurbsSrf *srf, double t, int direction);

// Inserts knots at a parameter into all shapes, until only as many derivatives as `continuity` are continuous there.
// The curve keeps its shape, and clusters follow. Returns false if there are enough knots already, and tells the user
bool vn_subdivideNurbsCurve(__VN_Model *model, double u, int continuity);
bool vn_subdivideNurbsSurface(__VN_Model *model, double t, int direction, int continuity);

// ---- Dialogs, in which the user chooses the parameter. sample: a picked sample, whose parameter is shown first

void VN_nurbsCrvCut(__VN_Model *model, int sample);
enum : int { VN_SURFACE_CUT, VN_SURFACE_EXTRACT }; // for `extract`
void VN_nurbsSrfExtract(__VN_Model *model, int extract, int sample);
void VN_nurbsSubdivision(__VN_Model *model);
// atPick 1: starts at the line `hit` that the user picked; 0: the user also chooses the continuity
void VN_nurbsSrfAddRowCol(__VN_Model *model, int hit, int atPick);

// ---- Open or close. 1: confirmed and done

int VN_dialogNurbsCrvClose(__VN_Model *model);
int VN_dialogNurbsSrfClose(__VN_Model *model);

// ---- Merge two into a new one

void vn_dialogNurbsCrvMerge(__VN_Model *model); // with a curve that the user picks

enum vn_NurbsBorder { VN_BORDER_U_START, VN_BORDER_U_END, VN_BORDER_V_START, VN_BORDER_V_END };
void vn_dialogBlendNurbsSrf(__VN_Model *first, vn_NurbsBorder ofFirst, __VN_Model *second,
                            vn_NurbsBorder ofSecond);
