#pragma once

struct VN_RelZipData;
struct __VN_Model;

// Two patches, or two NURBS surfaces, are zipped together: a band of control points of one lies on a band of the
// other, wherever their models stand. A band is so many rows before and after a picked point, and so many points
// of each row before and after its own. With VN_glbManip.modellingRelation on it stays there while the other one,
// the support, moves and changes (VN_zipUpdate). A surface is zipped to one other at most.

// 1: done. 0: other kinds, the same model, a point that isn't there, or a band that goes beyond one of the surfaces
int vn_zipSurfaces(__VN_Model *support, __VN_Model *zipped, const VN_RelZipData &band);

// The largest band round the points of `band`, whose own size doesn't matter. 0: no such points
int vn_zipLimits(const __VN_Model *support, const __VN_Model *zipped, const VN_RelZipData &band,
                 VN_RelZipData *limits);

// Moves the points; NURBS also take the intervals between the support's knots, so that both surfaces have the same
// parameters along the seam. Nothing remembers it. Where that would leave an open direction without a range at its
// border, it keeps its knots, or with mustFit 1 all is refused. 0: refused, nothing was changed
int vn_zipMove(__VN_Model *support, __VN_Model *zipped, const VN_RelZipData &band, int mustFit);
