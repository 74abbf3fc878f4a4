#pragma once

#include <stdint.h>
#include <vector>

#include "core/construction/live_surface.h"
#include "core/geometry/trim/trim_line.h"
#include "core/system/vector.h"

struct GenList;
struct VN_NurbsSrf;
struct VN_UpdNode;
struct __VN_Model;
struct __VN_NurbsCrv;

// Trimming a NURBS surface by a curve. The curve is projected onto the surface, along a direction or from a centre; what
// of the surface lies inside the projected curve is cut out, kept alone or added, or the curve is only drawn on it.
//
// A line is cast from each sample of the curve. Its hits, followed from line to line, are chains of (u, v) points; they
// have what lies inside the curve on their left. An open curve cuts what it crosses from border to border. Inside is
// then the side on which its ends would meet; of a straight one, its left as seen along the projection.

enum surfaceOpType : int32_t { surfaceOpProject, surfaceOpTrim };
enum trimProjType : int32_t { trimProjParallel, trimProjPerspective };
enum trimCoordType : int32_t { trimCoordGlobal, trimCoordCurve, trimCoordSurface };
// The inside is cut out; is all that stays; comes back where it had been cut away
enum trimOpType : int32_t { trimOpHole, trimOpIntersection, trimOpUnion };

// One image of the curve on the surface, in (u, v): a ball has one in front and one at the back
struct CurveOrient {
    // Cut where it crosses a seam or a pole, or leaves the surface: each begins where the one before it ends
    std::vector<std::vector<VN_Dpoint2D>> pieces;
    bool closed;     // a loop in one piece, its first point not repeated
    bool endsInside; // the curve ends above the surface: it parts nothing
    bool excluded;   // by the user; not drawn
};

// One operation. VN_nurbsTrimCreateP, VN_nurbsTrimDestroy
struct Trim {
    VN_NurbsSrf *srf; // the caller's: gets the result
    // = srf. When that is a copy made for the result: its source, which keeps what was made ready for ray casting, and shows
    // the preview
    VN_NurbsSrf *shape;
    __VN_NurbsCrv *worldCrv; // owned copy, in world space
    trimOpType trimOp;
    trimProjType projType;
    VN_DblPnt center;     // in world space, as the direction
    VN_Dvector direction; // of any length
    float srfMatrix[4][4], crvMatrix[4][4];
    int32_t step; // samples a span, at least 1
    surfaceOpType surfaceOp;
    GenList *orientList; // owned, CurveOrient: the preview. null = not made
};

// The centre and the direction are given in the coordinates that `coord` tells. Null without memory
Trim *VN_nurbsTrimCreateP(VN_NurbsSrf *srf, __VN_NurbsCrv *crv, trimOpType op, trimProjType proj,
                          trimCoordType coord, VN_DblPnt eye, VN_Dvector dir, const float srfM[4][4],
                          const float crvM[4][4], int step, surfaceOpType kind);
void VN_nurbsTrimDestroy(Trim **trim); // takes the preview off the surface, too

void vn_nurbsTrimSetCenter(Trim *trim, trimCoordType coord, VN_DblPnt point);
void vn_nurbsTrimSetDirection(Trim *trim, trimCoordType coord, VN_Dvector direction);

// Projects the curve anew, as after a change of settings. 1 = done, also when it misses the surface
int vn_nurbsTrimPreview(Trim *trim);
void vn_nurbsTrimShowPreview(Trim *trim, int show); // `shape` draws it

// 1 = done: the surface has the result, or the curve missed it. 0 = refused with a message, the surface is as it was.
// Takes an existing preview, with what the user excluded from it
int VN_nurbsTrimTrim(Trim *trim);

// The same by loops that are given in (u, v), with what is inside on their left. They may cross seams
int vn_nurbsTrimByLines(VN_NurbsSrf *srf, const std::vector<std::vector<VN_Dpoint2D>> &lines,
                        trimOpType operation);

// ---- Live trims: VN_REL_TRIM_OR_PROJECTION, from the trimmed model to its source and to each curve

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
