#pragma once

struct VN_NurbsSrf;
struct __VN_ExtractData;
struct __VN_Model;

// Curves taken from surfaces: lines of constant u or v of patches and NURBS surfaces, contours of faces, the cuts
// and projected curves of NURBS surfaces. With VN_glbManip.modellingRelation on they stay on their surface: they
// are taken anew whenever it has changed (VN_extractionUpdate).

// A new model of the scene with that curve, in the world. Null: the surface has no such curve. select 1: it alone is
// selected
__VN_Model *vn_modelExtractCurve(__VN_Model *surface, const __VN_ExtractData &which, int select);
