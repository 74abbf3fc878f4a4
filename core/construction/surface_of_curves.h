#pragma once

#include <stdint.h>

#include "core/database/relation_types.h"
#include "core/geometry/curve_pointers.h"

enum VN_ModelType : int32_t;
struct __VN_Model;
struct VN_Patch;
struct VN_UpdNode;

// What extrusions, revolutions, skins and four-sided surfaces share: they are made from the curves of other
// models, in the world, and made again in place when these change.

// ---- Curves

// The curve of a model, or the outer contour of a face. Null: it has none of that kind
VN_Spline *vn_modelSpline(const __VN_Model *model);
__VN_NurbsCrv *vn_modelNurbsCrv(const __VN_Model *model);

// Copies of them, placed in the world. A bezier is expanded
vn_SplinePtr vn_worldSpline(const __VN_Model *model);
vn_NurbsCrvPtr vn_worldNurbsCrv(const __VN_Model *model);

// ---- The surface

// Gives the model this geometry in place of its first shape; *model null: makes one of that name. The geometry is
// taken over in any case. 0 without memory
int vn_modelTakeSurface(__VN_Model **model, const char *name, VN_ModelType type, void *geometry);

// ---- Its relation. Each curve is linked twice: curve i is the input 2i of the node

// Null: missing, not readable here, switched off or without geometry, and so there is nothing to do
__VN_Model *vn_updNodeCurve(const VN_UpdNode *node, int curve);

// After new geometry: the scene draws it
void vn_surfaceIsNew(__VN_Model *surface);

// Tells the user that the curves don't allow it any more
void vn_surfaceMessage(const char *text, int severity);

// All that this relation has made from the curve forgets how. The data of those relations are gone then: they aren't
// read again, not even by the nodes of the evaluation under way
void vn_surfaceForgetCurve(__VN_Model *curve, int relation);

// ---- Still surfaces are not made again: a digest (digest.h) of what they are made from tells whether it has changed

// Nothing has changed since the surface was made, and nothing but that has given it its shape
bool vn_surfaceIsUpToDate(const __VN_Model *surface, uint64_t madeFrom, uint64_t digest);

// By these a model is made anew from others when they change
inline constexpr VN_RelationType vn_madeFromOthers[] = {
    VN_REL_ANIMATED_BOOLEAN,   VN_REL_EXTRUDED_SURFACE, VN_REL_REVOLVED_SURFACE,  VN_REL_SKINNED_SURFACE,
    VN_REL_FOUR_SIDED_SURFACE, VN_REL_EXTRACTED_CURVE,  VN_REL_TRIM_OR_PROJECTION};
