#pragma once

struct __VN_ExtrusionData;
struct __VN_Model;

// Commands for which the user picks a curve

// Waits for a click on a spline or NURBS curve; other models only flash. Returns null if the user cancels. Another kind
// of event also ends the wait, and is left to the caller with VN_gotcha 1
__VN_Model *VN_splineGet();

// Extrudes the selected polygons of the selected meshes along the curve, by the steps and the repetition in the data.
// The meshes don't follow the curve later. Returns 0
int vn_meshExtrudeSelectedPolOnCurve(__VN_Model *curve, __VN_ExtrusionData *data);
