#pragma once

#include <vector>

#include "core/geometry/trim/trim.h"

// The images of the curve on the surface. False, after a message, when it cannot be projected
bool vn_projectCurve(const Trim &trim, std::vector<CurveOrient> *images);

// ---- Lines in (u, v) are cut where they cross a seam: each piece begins on the other side of where the one before ends

void vn_addAcrossSeams(const VN_NurbsSrf &srf, VN_Dpoint2D to, std::vector<std::vector<VN_Dpoint2D>> *pieces);

// The line is back where it began. True: in one piece, whose first point is not repeated. Else the last piece leads on
// into the first
bool vn_joinEnds(std::vector<std::vector<VN_Dpoint2D>> *pieces);
