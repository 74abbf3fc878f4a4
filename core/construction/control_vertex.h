#pragma once

struct VN_CtrlVertex;
struct VN_NurbsSrf;
struct __VN_NurbsCrv;

// Return a control point of a NURBS curve or surface for clients. Result: 0, or VN_ERR_VERTEX_INDEX if there is no
// point with this index.
int VN_nurbsCrvGetCtrlVertex(const __VN_NurbsCrv *curve, int index, VN_CtrlVertex *vertex);
int VN_nurbsSrfGetCtrlVertex(const VN_NurbsSrf *srf, int index, VN_CtrlVertex *vertex);
