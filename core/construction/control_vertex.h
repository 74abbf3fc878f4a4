#pragma once

struct VN_CtrlVertex;
struct VN_NurbsSrf;
struct __VN_NurbsCrv;

// Points of NURBS geometry as clients get them. 0 done, 59 = no such point
int VN_nurbsCrvGetCtrlVertex(const __VN_NurbsCrv *curve, int index, VN_CtrlVertex *vertex);
int VN_nurbsSrfGetCtrlVertex(const VN_NurbsSrf *srf, int index, VN_CtrlVertex *vertex);
