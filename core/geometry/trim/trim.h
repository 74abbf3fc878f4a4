#pragma once

#include <stdint.h>
#include <vector>

#include "core/geometry/trim/trim_line.h"
#include "core/system/vector.h"

struct GenList;
struct VN_NurbsSrf;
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
