#pragma once

struct VN_RelZipData;
struct __VN_Model;
struct vn_Renumbering;

// Zips two patches or two NURBS surfaces together: a band of control points of one surface is placed on a band of the
// other, the support, wherever their models are. A band has a number of rows before and after a picked point, and in
// each row a number of points before and after it. With VN_glbManip.modellingRelation on, the band follows the support
// when this moves or changes (VN_zipUpdate). A surface may be zipped at several of its points, for example as a bridge
// between two others, but only once at each point.

// Returns true: done; false: other types or different ones, the same model twice, no such point, or a band that extends
// beyond one of the surfaces.
bool vn_zipSurfaces(__VN_Model *support, __VN_Model *zipped, const VN_RelZipData &band);

// Computes the largest possible band around the picked points of `band`, whose own size is ignored. Returns false if
// there are no such points.
bool vn_zipLimits(const __VN_Model *support, const __VN_Model *zipped, const VN_RelZipData &band,
                  VN_RelZipData *limits);

// Moves the points once, without a relation. NURBS surfaces also take the knot intervals of the support, so that both
// have the same parameters along the seam. If this leaves an open direction without a range at its border, the surface
// keeps its knots there, or with mustFit true refuses. Returns false: refused, nothing was changed.
bool vn_zipMove(__VN_Model *support, __VN_Model *zipped, const VN_RelZipData &band, bool mustFit);

bool vn_surfaceIsZipped(const __VN_Model *model); // either to a support, or as the support of another

// Updates the zips of a model whose points have new numbers. Zips at deleted points end.
void vn_zipsFollow(__VN_Model *model, const vn_Renumbering &numbers);
void vn_zipsFollowReversal(__VN_Model *model, bool inU); // after the points were reversed in one direction

void vn_zipMarkPoints(__VN_Model *model); // marks the picked points of its zips, after these have changed
