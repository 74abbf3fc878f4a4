#pragma once

#include <vector>

#include "core/geometry/trim/trim.h"

// Gives the images of the curve on the surface. Returns false, after a message, if the curve can't be projected
bool vn_projectCurve(const Trim &trim, std::vector<CurveOrient> *images);

// ---- Lines in (u, v) are split where they cross a seam. Each piece begins on the other side of the seam, where the
// one before has ended

void vn_addAcrossSeams(const VN_NurbsSrf &srf, VN_Dpoint2D to, std::vector<std::vector<VN_Dpoint2D>> *pieces);

// Call it when the line has returned to its start. Returns true if it is in one piece; its last point, which repeats
// the first, is then removed. Otherwise the last piece is joined with the first one
bool vn_joinEnds(std::vector<std::vector<VN_Dpoint2D>> *pieces);
