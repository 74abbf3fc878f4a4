#pragma once

struct __VN_FourSidedData;
struct __VN_Model;
struct VN_Event;

// Commands on splines, faces and NURBS curves, and cuts through models

// ---- Drawing

enum : int { VN_DRAW_NURBS = 4 };

void vn_addSpline(int type); // VN_SplineType, or VN_DRAW_NURBS. vn_insertPoint() then adds the point
void vn_freeFormDraw(VN_Event *event); // follows the mouse
void vn_freeFormNurbsDraw(VN_Event *event);
void vn_extractSpline(VN_Event *event); // from the surface that the user picks
void vn_drafting();                     // continues an open curve from its end, by numbers

// ---- Changing them

void vn_mdlClose(); // opens or closes the selected curves and surfaces
void vn_dialogSplineMerge(VN_Event **event);
void vn_dialogCurveControls(); // where they begin, and which way they run
void vn_nurbsCrvSetup();       // settings for NURBS curves that are drawn from then on

// ---- Faces

void vn_createFace();
void vn_attachHole(VN_Event *event);
void vn_detachDeleteHole(VN_Event *event);

// ---- Surfaces from curves that the user picks

int vn_doSkin(VN_Event *event);    // a surface through all curves; 0: the mode ends
int vn_fourSided(VN_Event *event); // 1: tried to make a surface
// Gives a new record with the choice, even if cancelled
void vn_nurbsFourSidedDialog(__VN_FourSidedData **data);

void vn_modelCut(VN_Event *event);             // cuts a curve or surface in two where it is picked
void vn_cutPatch(__VN_Model *model, int pick); // pick: a sample of a line (VN_patchHitAll)
