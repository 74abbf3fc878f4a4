#pragma once

struct __VN_Model;
struct VN_NurbsSrf;

// Open closed curves and surfaces, and close open ones. This also adds or removes phantom keys or knots. Data that
// refer to points of the model are updated by VN_gblIndex, which gives the new point numbers.

// Toggles any geometry of the model. inV: the direction of a surface. The points stay where they are.
void vn_toggleClosed(__VN_Model *model, void *geometry, int inV);

// Does the same as VN_nurbsSrfClose, but in either direction.
void vn_nurbsSrfToggleClosed(__VN_Model *model, VN_NurbsSrf *srf, int mode, bool inV);
void vn_nurbsSrfSwapUV(__VN_Model *model, VN_NurbsSrf *srf); // swaps u and v
