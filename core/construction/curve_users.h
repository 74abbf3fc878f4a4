#pragma once

struct __VN_Model;

// Finds the models that show a spline or NURBS curve, and those that are bent along it. Each edit of a curve needs
// them, and a scene may have too many models for a search.

// Call these when a model gets a curve as its working geometry, and when it gets frames along the curve of another
// model. Repeated calls do no harm. The end of the use needn't be reported.
void vn_curveNoteShown(__VN_Model *model);
void vn_curveNoteBent(const __VN_Model *curve, const __VN_Model *model);
void vn_curveForgetUsers(const void *used); // before the curve or the model is freed

int VN_splineIsPath(__VN_Model *model);     // 1 = spline or NURBS curve in use as a path or for a deformation
int VN_splineIsInExtRel(__VN_Model *model); // 1 = an extrusion runs along it
