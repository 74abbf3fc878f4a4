#pragma once

#include <stdint.h>
#include <vector>

#include "core/geometry/trim/trim_line.h"
#include "core/system/vector.h"

struct GenList;
struct VN_NurbsSrf;
struct __VN_NurbsCrv;

// Trimming of a NURBS surface by a curve. The curve is projected onto the surface, in parallel or from a centre. The
// part of the surface inside the projected curve is cut out, kept alone or restored; or the curve is only drawn on the
// surface.
//
// A line is cast from each sample of the curve. The hits of neighbouring lines are linked to chains of (u, v) points,
// which have the inside of the curve on their left. An open curve cuts the surface from border to border. Its inside is
// the side on which a straight line between its ends would lie; for a straight curve, it is the left side, seen in the
// direction of projection.

enum surfaceOpType : int32_t { surfaceOpProject, surfaceOpTrim };
enum trimProjType : int32_t { trimProjParallel, trimProjPerspective };
enum trimCoordType : int32_t { trimCoordGlobal, trimCoordCurve, trimCoordSurface };
// What happens to the inside of the curve: it is cut out, is all that stays, or is restored where it was cut away
enum trimOpType : int32_t { trimOpHole, trimOpIntersection, trimOpUnion };

// An image of the curve on the surface, in (u, v). A sphere has two, one in front and one at the back
struct CurveOrient {
    // Split where the image crosses a seam or a pole, or leaves the surface; each piece starts where the one before
    // ends
    std::vector<std::vector<VN_Dpoint2D>> pieces;
    bool closed = false;     // a loop in one piece, without a last point that repeats the first
    bool endsInside = false; // an end of the curve is above the surface, so the image can't cut it
    bool excluded = false;   // excluded by the user; not drawn
};

// One trim operation: VN_nurbsTrimCreateP, VN_nurbsTrimDestroy
struct Trim {
    VN_NurbsSrf *srf; // not owned; gets the result
    // The surface that rays hit and that shows the preview: `srf`, or the one of which `srf` is a copy
    VN_NurbsSrf *shape;
    __VN_NurbsCrv *worldCrv; // owned copy of the curve in world space
    trimOpType trimOp;
    trimProjType projType;
    VN_DblPnt center;     // the eye of a perspective projection, in world space
    VN_Dvector direction; // in world space, of any length
    float srfMatrix[4][4], crvMatrix[4][4];
    int32_t step; // samples in each span, at least 1
    surfaceOpType surfaceOp;
    GenList *orientList; // owned; a list of CurveOrient: the preview. Null: not made yet
};

// `coord` tells in which coordinates the centre and the direction are given. Null without memory
Trim *VN_nurbsTrimCreateP(VN_NurbsSrf *srf, __VN_NurbsCrv *crv, trimOpType op, trimProjType proj,
                          trimCoordType coord, VN_DblPnt center, VN_Dvector dir, const float srfM[4][4],
                          const float crvM[4][4], int step, surfaceOpType kind);
void VN_nurbsTrimDestroy(Trim **trim); // also removes the preview from the surface

void vn_nurbsTrimSetCenter(Trim *trim, trimCoordType coord, VN_DblPnt point);
void vn_nurbsTrimSetDirection(Trim *trim, trimCoordType coord, VN_Dvector direction);

// Projects the curve again, for instance after a change of settings. 1: done, even if the curve misses the surface
int vn_nurbsTrimPreview(Trim *trim);
void vn_nurbsTrimShowPreview(Trim *trim, int show); // sets whether `shape` draws the preview

// 1: done; the surface has the result, or the curve missed it. 0: refused with a message, and the surface is unchanged.
// Uses the preview if there is one, with the user's exclusions
int VN_nurbsTrimTrim(Trim *trim);

// Trims by given loops in (u, v), which have the inside on their left. They may cross seams
bool vn_nurbsTrimByLines(VN_NurbsSrf *srf, const std::vector<std::vector<VN_Dpoint2D>> &lines,
                         trimOpType operation);
