#pragma once

struct VN_RelZipData;
struct __VN_Model;
struct vn_Renumbering;

// Two patches, or two NURBS surfaces, are zipped together: a band of control points of one lies on a band of the
// other, wherever their models stand. A band is so many rows before and after a picked point, and so many points
// of each row before and after its own. With VN_glbManip.modellingRelation on it stays there while the other one,
// the support, moves and changes (VN_zipUpdate). A surface may be zipped at several of its points, as a bridge between
// two others is; each point to one.

// 1: done. 0: other kinds, the same model, a point that isn't there, or a band that goes beyond one of the surfaces
int vn_zipSurfaces(__VN_Model *support, __VN_Model *zipped, const VN_RelZipData &band);

// The largest band round the points of `band`, whose own size doesn't matter. 0: no such points
int vn_zipLimits(const __VN_Model *support, const __VN_Model *zipped, const VN_RelZipData &band,
                 VN_RelZipData *limits);

// Moves the points; NURBS also take the intervals between the support's knots, so that both surfaces have the same
// parameters along the seam. Nothing remembers it. Where that would leave an open direction without a range at its
// border, it keeps its knots, or with mustFit 1 all is refused. 0: refused, nothing was changed
int vn_zipMove(__VN_Model *support, __VN_Model *zipped, const VN_RelZipData &band, int mustFit);

bool vn_surfaceIsZipped(const __VN_Model *model); // to another, or another to it

// After the points of either got new numbers. What was zipped at a point that has gone follows no longer
void vn_zipsFollow(__VN_Model *model, const vn_Renumbering &numbers);
void vn_zipsTurn(__VN_Model *model, bool inU); // after its points were reversed in one direction

void vn_zipMarkPoints(__VN_Model *model); // the picked points of all its zips, after these have changed
