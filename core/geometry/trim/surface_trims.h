#pragma once

#include <unordered_map>
#include <vector>

#include "core/geometry/trim/loop_curves.h"
#include "core/geometry/trim/regions.h"

// Conversion between the trims of a surface and regions of the unit square.

VN_Dpoint2D vn_toUnitSquare(const VN_NurbsSrf &srf, const VN_Dpoint2D &point);
VN_Dpoint2D vn_fromUnitSquare(const VN_NurbsSrf &srf, const VN_Dpoint2D &point);
bool vn_isOnBorder(const VN_Dpoint2D &point); // whether a point is on the border of the square

// Returns the points of a trim, oriented so that the region is on their left
vn_Outline vn_trimOutline(const VN_NurbsSrf &srf, const VN_NurbsCompCrv &trim, int source);

vn_Outline vn_wholeSurface(int source);

// Returns the region that the trims leave of the surface. The sources are the numbers of the trims; `styles` gets an
// entry for each trim and one for the border. known: the outlines found by the call before, or null, since sampling
// trims takes long. Between two such calls, only vn_replaceTrims may change the surface, and only once
using vn_KnownOutlines = std::unordered_map<const VN_NurbsCompCrv *, vn_Outline>;
std::vector<vn_Outline> vn_surfaceOutlines(const VN_NurbsSrf &srf, std::vector<vn_CurveStyle> *styles,
                                           vn_KnownOutlines *known = nullptr);

// Like VN_nurbsTrimTrim, for many cuts into the same surface
bool vn_nurbsTrimNext(Trim *trim, vn_KnownOutlines *known);

// Replaces the trims. `styles` are those of vn_surfaceOutlines, followed by those of further sources. A loop that is a
// whole trim keeps its curves. If the only loop is the border, there are no trims. False: no memory, and the surface is
// unchanged
bool vn_replaceTrims(VN_NurbsSrf *srf, const std::vector<vn_RegionLoop> &loops,
                     const std::vector<vn_CurveStyle> &styles);
