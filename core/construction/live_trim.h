#pragma once

#include <stdint.h>

#include "core/construction/live_surface.h"
#include "core/geometry/trim/trim.h"

struct VN_UpdNode;
struct __VN_Model;

// Surfaces that stay trimmed while the curves change. VN_REL_TRIM_OR_PROJECTION leads from the trimmed model to its
// source and to each curve.

// The data for one curve, owned by the relation. VN_trimmingDataAllocate, VN_trimmingDataDispose
struct __VN_TrimmingData {
    trimProjType projMethod;
    VN_Dvector paraAxis;     // = 0 0 1
    VN_DblPnt perspAxis;     // in the coordinates of coordType, as is paraAxis
    trimCoordType coordType; // = trimCoordSurface
    trimOpType trimRegion;
    int32_t nbProjCurve;
    int16_t *projCurve;         // owned; by index in the preview: 1 = excluded
    surfaceOpType surfOperator; // = surfaceOpTrim

    // Digest of what the trimmed model was last made from; only for the first curve, not stored
    uint64_t madeFrom;
    vn_SurfaceNote lastNote = {}; // only for the first curve
};

__VN_TrimmingData *VN_trimmingDataAllocate();
void VN_trimmingDataDispose(__VN_TrimmingData **data);
void VN_trimUpdate(VN_UpdNode *node, float time);

// Creates a trim of `result`, which is a copy of the source's surface, trimmed before or not. Null: no memory.
Trim *vn_trimFrom(const __VN_TrimmingData &data, VN_NurbsSrf *result, const __VN_Model *source,
                  __VN_Model *curve);

// Records that `trimmed` is the source, trimmed by this curve after those recorded before. Takes ownership of `data`.
void vn_trimAddRelation(__VN_Model *trimmed, __VN_Model *source, __VN_Model *curve, __VN_TrimmingData *data);

bool vn_trimIsLive(__VN_Model *trimmed);

// Returns the source of a live trim if both have the same place, so that a further cut can be added to the present
// ones; else null.
__VN_Model *vn_trimSource(__VN_Model *trimmed);

// Removes a trim or projected curve from a live surface. drawn: one of VN_nurbsTrimRemvPtsOnBorder or
// VN_nurbsSrfGetProjCrv. Later updates don't bring it back: the images of the cutting curves that it came from are
// excluded, and a relation without another image ends. Returns the new surface. Null: no cutting curve made it, because
// the source itself has it.
VN_NurbsSrf *vn_trimRemoveCurve(__VN_Model *trimmed, surfaceOpType kind, const __VN_NurbsCrv &drawn);
