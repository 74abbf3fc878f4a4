#pragma once

#include <memory>
#include <vector>

#include "core/geometry/trim/trim.h"

struct VN_ARelation;
struct __VN_Elem;
struct __VN_Model;
struct __VN_TrimmingData;

// Shared by the sources of live trims: the curves that cut a surface, and the surface that they leave

struct vn_TrimCutter {
    __VN_Model *curve;
    __VN_TrimmingData *data;
};

// Returns the relations from a trimmed model to its source or to a curve: two for each cut, of which one has the data,
// if any.
std::vector<VN_ARelation *> vn_trimRelationsTo(const __VN_Elem *from, const __VN_Elem *to);

// Returns the cutting curves in the order in which they cut. *source is null if the surface isn't live.
std::vector<vn_TrimCutter> vn_trimCuttersOf(__VN_Model *trimmed, __VN_Model **source);

struct vn_TrimDisposer {
    void operator()(Trim *trim) const { VN_nurbsTrimDestroy(&trim); }
};
using vn_TrimPtr = std::unique_ptr<Trim, vn_TrimDisposer>;

// Returns the projected trim without the images that the user has excluded. Null: the projection failed.
vn_TrimPtr vn_trimProjected(VN_NurbsSrf *result, const __VN_Model *source, const vn_TrimCutter &cutter);

// Returns a new surface: that of the source, cut by all curves in their order.
VN_NurbsSrf *vn_trimmedBy(const std::vector<vn_TrimCutter> &cutters, const __VN_Model *source);
