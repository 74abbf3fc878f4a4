#pragma once

#include <stdint.h>

#include "core/construction/live_surface.h"
#include "core/geometry/trim/trim.h"

struct VN_UpdNode;
struct __VN_Model;

// Surfaces that stay trimmed while the curves change: VN_REL_TRIM_OR_PROJECTION, from the trimmed model to its source and to each curve

// One a curve. VN_trimmingDataAllocate, VN_trimmingDataDispose; the relation owns it
struct __VN_TrimmingData {
    trimProjType projMethod;
    VN_Dvector paraAxis;     // = 0 0 1
    VN_DblPnt perspAxis;     // in the coordinates of coordType, as the direction
    trimCoordType coordType; // = trimCoordSurface
    trimOpType trimRegion;
    int32_t nbProjCurve;
    int16_t *projCurve;         // owned; 1 = excluded, by the place in the preview
    surfaceOpType surfOperator; // = surfaceOpTrim

    uint64_t
        madeFrom; // digest of what the trimmed model was made from last, with the first curve. Not in files
    vn_SurfaceNote left = {}; // with the first curve, too
};

__VN_TrimmingData *VN_trimmingDataAllocate();
void VN_trimmingDataDispose(__VN_TrimmingData **data);
void VN_trimUpdate(VN_UpdNode *node, float time);

// A trim of `result`, a copy of the source's surface or one that was trimmed before. Null without memory
Trim *vn_trimFrom(const __VN_TrimmingData &data, VN_NurbsSrf *result, const __VN_Model *source,
                  __VN_Model *curve);

// From now on `trimmed` is the source, trimmed by this curve and those before it. Takes the data over
void vn_trimAddRelation(__VN_Model *trimmed, __VN_Model *source, __VN_Model *curve, __VN_TrimmingData *data);

bool vn_trimIsLive(__VN_Model *trimmed);

// What a live trim is made from, while it stands in the same place: a further cut can join those that are there. Else null
__VN_Model *vn_trimSource(__VN_Model *trimmed);

// Takes a curve off a live surface, one of VN_nurbsTrimRemvPtsOnBorder or VN_nurbsSrfGetProjCrv. It doesn't come back: what
// it is the image of makes it no longer, and a relation that has no other image ends. The new surface; null: none of the
// curves made it, as the source has it itself
VN_NurbsSrf *vn_trimTakeAway(__VN_Model *trimmed, surfaceOpType kind, const __VN_NurbsCrv &drawn);
