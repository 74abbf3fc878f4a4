#pragma once

#include <memory>
#include <random>
#include <vector>

#include "core/geometry/nurbs.h"

struct NurbsDisposer {
    void operator()(__VN_NurbsCrv *curve) const { VN_nurbsCrvDispose(&curve); }
    void operator()(VN_NurbsSrf *srf) const { VN_nurbsSrfDispose(&srf); }
};
using CurvePtr = std::unique_ptr<__VN_NurbsCrv, NurbsDisposer>;
using SurfacePtr = std::unique_ptr<VN_NurbsSrf, NurbsDisposer>;

// One direction of a curve or surface: its number of points and its knots. Without knots, these are whole numbers
struct Layout {
    int order, points, closed;
    std::vector<double> knots;
};

// A random order from 2 to 7 with random knots, some of them multiple. Directions may be open (clamped or not) or
// closed.
Layout randomLayout(std::mt19937 &random);

// The points lie on a fixed wavy line or sheet. rational: with weights between 1 and 2
CurvePtr makeCurve(const Layout &layout, bool rational = false);
SurfacePtr makeSurface(const Layout &u, const Layout &v, bool rational = false);

// The unit square in the XY plane, of order 2, with its normal along +Z
SurfacePtr makeSquare();

// Reference values by the recursive definition of the basis functions, with the full knot vector
VN_NurbsPoint textbookPoint(const VN_NurbsDir &dir, const std::vector<VN_NurbsPoint> &points, double u);
VN_Dvector textbookValue(const __VN_NurbsCrv &curve, double u);
VN_Dvector textbookValue(const VN_NurbsSrf &srf, double u, double v);

std::vector<double> knotsOf(const VN_NurbsDir &dir);

// `count` + 1 parameters from the start to the end, both included
std::vector<double> along(const VN_NurbsDir &dir, int count);

void expectNear(VN_Dvector a, VN_Dvector b, double tolerance);
