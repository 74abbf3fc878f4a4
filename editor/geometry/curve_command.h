#pragma once

struct VN_Event;
struct VN_Spline;

void vn_extractSpline(VN_Event *event);
void vn_modelCut(VN_Event *event);
void vn_freeFormDraw(VN_Event *event);
void vn_freeFormNurbsDraw(VN_Event *event);
void vn_attachHole(VN_Event *event);
void vn_detachDeleteHole(VN_Event *event);
int vn_doSkin(VN_Event *event); // 0 = leave the mode
void vn_addSpline(int type);    // VN_SplineType, or 4 for NURBS; the same click then goes to vn_insertPoint
int vn_fourSided(VN_Event *event); // 1 = a surface was tried
void vn_mdlClose();                // opens or closes
void vn_createFace();
void vn_dialogSplineMerge(VN_Event **event);
void vn_drafting();
void vn_nurbsCrvSetup();
void vn_dialogCurveControls();

void vn_toggleClosedSpline(VN_Spline *spline); // opens or closes, with its phantom keys
