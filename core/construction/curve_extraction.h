#pragma once

struct VN_NurbsSrf;
struct __VN_ExtractData;
struct __VN_Model;

// Curves taken from surfaces: iso-curves of patches and NURBS surfaces, contours of faces, trims and projected curves
// of NURBS surfaces. With VN_glbManip.modellingRelation on, a curve is taken anew whenever its surface has changed
// (VN_extractionUpdate).

// Adds a new model with the curve to the scene, in world coordinates. select true: selects only this model. Null: the
// surface has no such curve.
__VN_Model *vn_modelExtractCurve(__VN_Model *surface, const __VN_ExtractData &extraction, bool select);
