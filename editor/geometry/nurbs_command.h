#pragma once

struct __VN_Model;
struct __VN_NurbsCrv;
struct VN_NurbsSrf;

// Cutting and refining NURBS, and taking curves off their surfaces. Pieces and curves are new models of the scene,
// placed as the model that they come from, which stays as it is.

// The pieces; what was closed, and is opened there, gives only one
struct vn_Pieces {
    __VN_Model *first, *second;
};

// `curve` is what the model shows. None: an open one ends there, which the user is told
vn_Pieces vn_cutNurbsCurve(__VN_Model *model, const __VN_NurbsCrv *curve, double u);
vn_Pieces vn_cutNurbsSurface(__VN_Model *model, const VN_NurbsSrf *srf, double t,
                             int direction); // 0 at u = t

// Knots in all shapes, so many that as many derivatives as `continuity` still go on there. The curve keeps its
// shape, its clusters follow. 0: there are enough, which the user is told
int vn_subdivideNurbsCurve(__VN_Model *model, double u, int continuity);
int vn_subdivideNurbsSurface(__VN_Model *model, double t, int direction, int continuity); // 0 at u = t

// ---- In dialogs, at a parameter that the user chooses. With `sample` they begin at one that was picked

void VN_nurbsCrvCut(__VN_Model *model, int sample);
void VN_nurbsSrfExtract(__VN_Model *model, int extract, int sample); // 0 cuts the surface, 1 takes curves off it
void VN_nurbsSubdivision(__VN_Model *model);
void VN_nurbsSrfAddRowCol(__VN_Model *model, int hit, int atPick);

// ---- They open what is closed, and close what is open. 1 = confirmed and done

int VN_dialogNurbsCrvClose(__VN_Model *model);
int VN_dialogNurbsSrfClose(__VN_Model *model);

// ---- Two become one, which is new

void vn_dialogNurbsCrvMerge(__VN_Model *model); // with a curve that the user picks

enum vn_NurbsBorder { VN_BORDER_U_START, VN_BORDER_U_END, VN_BORDER_V_START, VN_BORDER_V_END };
void vn_dialogBlendNurbsSrf(__VN_Model *first, vn_NurbsBorder ofFirst, __VN_Model *second,
                            vn_NurbsBorder ofSecond);
