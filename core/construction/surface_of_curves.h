#pragma once

#include <stdint.h>

#include "core/database/relation_types.h"
#include "core/geometry/curve_pointers.h"

enum VN_ModelType : int32_t;
struct __VN_Model;
struct VN_Patch;
struct VN_UpdNode;

// Shared by extrusions, revolutions, skins and four-sided surfaces: they are built from the curves of other models, in
// world coordinates, and built anew in the same model when the curves change.

// ---- Curves

// Return the curve of a model, or the outer contour of a face. Null: it has no curve of this type.
VN_Spline *vn_modelSpline(const __VN_Model *model);
__VN_NurbsCrv *vn_modelNurbsCrv(const __VN_Model *model);

// Return copies of these curves in world coordinates. Beziers are expanded.
vn_SplinePtr vn_worldSpline(const __VN_Model *model);
vn_NurbsCrvPtr vn_worldNurbsCrv(const __VN_Model *model);

// ---- The surface

// Gives the model this geometry in place of its first shape; *model null: makes a new model of this name. Takes
// ownership of the geometry in any case. Returns false if there is no memory.
bool vn_modelTakeSurface(__VN_Model **model, const char *name, VN_ModelType type, void *geometry);

// ---- The relation. Each curve is linked twice: curve i is the input 2i of the node

// Returns the model of a curve. Null: it is missing, unreadable in this process, switched off or without geometry, and
// the update does nothing.
__VN_Model *vn_updNodeCurve(const VN_UpdNode *node, int curve);

// Call it after the geometry has changed, so that the scene draws it.
void vn_surfaceChanged(__VN_Model *surface);

// Shows a message about the relation to the user.
void vn_surfaceMessage(const char *text, int severity);

// Ends all relations of this type that build something from the curve. Their data are freed, so the nodes of a running
// evaluation are switched off, too.
void vn_surfaceForgetCurve(__VN_Model *curve, int relation);

// ---- Unchanged surfaces aren't built anew: a digest (digest.h) of their sources tells whether these have changed

// Whether nothing has changed since the surface was built, and neither shapes nor deformers have changed its geometry.
bool vn_surfaceIsUpToDate(const __VN_Model *surface, uint64_t madeFrom, uint64_t digest);

// The relations that build a model anew when its sources change
inline constexpr VN_RelationType vn_madeFromOthers[] = {
    VN_REL_ANIMATED_BOOLEAN,   VN_REL_EXTRUDED_SURFACE, VN_REL_REVOLVED_SURFACE,  VN_REL_SKINNED_SURFACE,
    VN_REL_FOUR_SIDED_SURFACE, VN_REL_EXTRACTED_CURVE,  VN_REL_TRIM_OR_PROJECTION};
