#pragma once

struct __VN_Model;
struct VN_NurbsSrf;

// Curves and surfaces are opened where they are closed, and closed where they are open. More than their flag changes: keys
// beyond the ends, or knots, come and go. What hangs on the points of the model takes their new numbers from VN_gblIndex.

// Any of its geometries, in its only direction or in one of two. The points stay where they are
void vn_toggleClosed(__VN_Model *model, void *geometry, int inV);

// As VN_nurbsSrfClose, in either direction
void vn_nurbsSrfToggleClosed(__VN_Model *model, VN_NurbsSrf *srf, int mode, int inV);
void vn_nurbsSrfSwapFollowed(__VN_Model *model, VN_NurbsSrf *srf); // U becomes V
