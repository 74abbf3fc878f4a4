#pragma once

#include <unordered_map>
#include <vector>

#include "core/geometry/trim/loop_curves.h"
#include "core/geometry/trim/regions.h"

// The trims of a surface as regions of the unit square, and back.

VN_Dpoint2D vn_inSquare(const VN_NurbsSrf &srf, const VN_Dpoint2D &point);
VN_Dpoint2D vn_fromSquare(const VN_NurbsSrf &srf, const VN_Dpoint2D &point);
bool vn_isOnBorder(const VN_Dpoint2D &point); // of the square

// The points of a trim, turned so that the region lies on their left
vn_Outline vn_trimOutline(const VN_NurbsSrf &srf, const VN_NurbsCompCrv &trim, int source);

vn_Outline vn_wholeSurface(int source);

// What the trims leave of the surface. Their numbers are the sources; `styles` gets an entry for each, and one for the
// border. known: the outlines that the call before has found, or null. Between the two only vn_replaceTrims may change the
// surface, once: it keeps most trims, and to sample them takes long
using vn_KnownOutlines = std::unordered_map<const VN_NurbsCompCrv *, vn_Outline>;
std::vector<vn_Outline> vn_surfaceOutlines(const VN_NurbsSrf &srf, std::vector<vn_CurveStyle> *styles,
                                           vn_KnownOutlines *known = nullptr);

// VN_nurbsTrimTrim as one of many cuts into the same surface
int vn_nurbsTrimNext(Trim *trim, vn_KnownOutlines *known);

// Sources beyond the trims have their styles behind those of vn_surfaceOutlines. Loops that are a whole trim keep its
// curves; the border alone is no trim. 0 without memory: the surface is as it was
int vn_replaceTrims(VN_NurbsSrf *srf, const std::vector<vn_RegionLoop> &loops,
                    const std::vector<vn_CurveStyle> &styles);
