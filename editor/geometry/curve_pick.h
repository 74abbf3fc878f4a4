#pragma once

struct __VN_ExtrusionData;
struct __VN_Model;

// Commands that go along a curve: the user shows it to them.

// Waits for a click on a spline or NURBS curve; other models only flash. Null: given up. Another kind of event ends it too,
// and is left to the caller, with VN_gotcha 1
__VN_Model *VN_splineGet();

// Extrudes the selected polygons of the selected meshes along the curve, by the steps and the repetition of the data.
// Nothing remembers the curve. Always 0
int vn_meshExtrudeSelectedPolOnCurve(__VN_Model *curve, __VN_ExtrusionData *data);
