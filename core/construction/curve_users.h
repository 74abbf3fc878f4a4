#pragma once

struct __VN_Model;

// Who shows a curve, a spline or NURBS curve, and who is bent along it. A scene may have many thousand models, and each
// edit of a curve asks.

// To be told when a model gets a curve as its working geometry, and when it gets frames along the curve of another model.
// Once too often does no harm, and nobody tells when that ends
void vn_curveNoteShown(__VN_Model *model);
void vn_curveNoteBent(const __VN_Model *curve, const __VN_Model *model);
void vn_curveForgetUsers(const void *used); // the curve or the model is about to be freed

int VN_splineIsPath(__VN_Model *model);     // 1 = spline or NURBS curve in use as a path or for a deformation
int VN_splineIsInExtRel(__VN_Model *model); // 1 = an extrusion runs along it
