/*
 * Lets unique_ptr own curves and surfaces: one deleter has an overload for each type, which calls
 * the matching dispose function.
 */
#pragma once

#include <memory>

#include "core/geometry/nurbs.h"
#include "core/geometry/spline.h"

// Smart pointers that dispose of curves and NURBS surfaces

struct vn_CurveDisposer {
    // The function takes the address of the local copy.
    void operator()(VN_Spline *spline) const { VN_splineDispose(&spline); }
    void operator()(__VN_NurbsCrv *curve) const { VN_nurbsCrvDispose(&curve); }
    void operator()(VN_NurbsSrf *srf) const { VN_nurbsSrfDispose(&srf); }
};
using vn_SplinePtr = std::unique_ptr<VN_Spline, vn_CurveDisposer>;
using vn_NurbsCrvPtr = std::unique_ptr<__VN_NurbsCrv, vn_CurveDisposer>;
using vn_NurbsSrfPtr = std::unique_ptr<VN_NurbsSrf, vn_CurveDisposer>;
