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

// One direction: how many points, and its knots; none: whole numbers
struct Layout {
    int order, points, closed;
    std::vector<double> knots;
};

// Random knots of orders 2 to 7, some there several times, open (clamped or not) and closed.
Layout randomLayout(std::mt19937 &random);

// Points on a wavy line or sheet, always the same, with weights between 1 and 2 when rational
CurvePtr makeCurve(const Layout &layout, bool rational = false);
SurfacePtr makeSurface(const Layout &u, const Layout &v, bool rational = false);

// Unit square in the XY plane, order 2, seen along its normal +Z
SurfacePtr makeSquare();

// By the recursive definition of the basis functions, on the full knot vector
VN_NurbsPoint textbookPoint(const VN_NurbsDir &dir, const std::vector<VN_NurbsPoint> &points, double u);
VN_Dvector textbookValue(const __VN_NurbsCrv &curve, double u);
VN_Dvector textbookValue(const VN_NurbsSrf &srf, double u, double v);

std::vector<double> knotsOf(const VN_NurbsDir &dir);

// `count` + 1 parameters from the start to the end, both included
std::vector<double> along(const VN_NurbsDir &dir, int count);

void expectNear(VN_Dvector a, VN_Dvector b, double tolerance);
