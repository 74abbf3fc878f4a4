#include <algorithm>
#include <cmath>
#include <functional>
#include <numbers>
#include <stdio.h>
#include <stdlib.h>
#include <vector>

#include "core/geometry/point_numbers.h"
#include "core/geometry/spline.h"
#include "core/geometry/spline/spline_refine.h"
#include "core/system/alloc.h"
#include "core/system/textlist.h"

// ---- Cubic equations

static constexpr double tolerance = 1e-6;

static int solveQuadratic(const float c[3], float *roots)
{
    if (std::abs(c[2]) < tolerance) {
        if (std::abs(c[1]) < tolerance)
            return 0;
        roots[0] = -c[0] / c[1];
        return 1;
    }

    const double p = c[1] / (2.0 * c[2]), d = p * p - double(c[0]) / c[2];
    if (std::abs(d) < tolerance) {
        roots[0] = float(-p);
        return 1;
    }
    if (!(d > 0))
        return 0;
    roots[0] = float(std::sqrt(d) - p);
    roots[1] = float(-std::sqrt(d) - p);
    return 2;
}

// Uses Cardano's formula, or the trigonometric solution if there are three roots
int VN_solveCubic(float *coefficients, float *roots, float value)
{
    coefficients[0] -= value;
    const double lead = coefficients[3];
    if (std::abs(lead) < tolerance)
        return solveQuadratic(coefficients, roots);

    // The substitution x = y - shift gives y^3 + 3 p y + 2 q = 0.
    const double a = coefficients[2] / lead, b = coefficients[1] / lead, e = coefficients[0] / lead;
    const double shift = a / 3;
    const double p = (b - a * a / 3) / 3, q = (2 * a * a * a / 27 - a * b / 3 + e) / 2;
    const double d = q * q + p * p * p;

    // At its turning point, the curve passes the value by 2 (turn - |q|). If this is nearly 0, the curve only touches
    // it: a double root.
    const double turn = p < 0 ? std::sqrt(-p) * -p : 0;
    const bool touches = p < 0 && std::abs(lead * (turn - std::abs(q))) < tolerance;

    double y[3];
    int count;
    if (touches && std::abs(lead * q) < tolerance) {
        y[0] = 0;
        count = 1;
    } else if (touches) {
        const double u = std::cbrt(-q);
        y[0] = 2 * u;
        y[1] = -u;
        count = 2;
    } else if (d < 0) {
        const double third = std::numbers::pi / 3, phi = std::atan2(std::sqrt(-d), -q) / 3;
        const double reach = 2 * std::sqrt(-p);
        y[0] = reach * std::cos(phi);
        y[1] = -reach * std::cos(phi + third);
        y[2] = -reach * std::cos(phi - third);
        count = 3;
    } else {
        y[0] = std::cbrt(std::sqrt(d) - q) - std::cbrt(std::sqrt(d) + q);
        count = 1;
    }
    for (int i = 0; i < count; ++i)
        roots[i] = float(y[i] - shift);
    return count;
}

// ---- Crossings of a curve with a plane across an axis

struct Crossing {
    int segment;
    float t;
};

static std::vector<Crossing> findCrossings(VN_Spline *spline, float VN_Vector::*axis, float value)
{
    float basis[4][4] = {};
    VN_splineBasisMatrix(spline->type, spline->tension, basis);

    std::vector<Crossing> crossings;
    const int segments = VN_splineNbSegment(spline);
    for (int segment = 0; segment < segments; ++segment) {
        VN_Vector points[4];
        vn_splineSegmentPoints(spline, segment, points);

        // The first row of the basis belongs to t^3.
        float coefficients[4] = {}, roots[3];
        for (int power = 0; power < 4; ++power)
            for (int i = 0; i < 4; ++i)
                coefficients[power] += basis[3 - power][i] * points[i].*axis;

        const int count = VN_solveCubic(coefficients, roots, value);
        for (int i = 0; i < count; ++i)
            if (roots[i] > -1e-6f && roots[i] < 1.000001f)
                crossings.push_back({segment, roots[i]});
    }
    return crossings;
}

static char *describe(VN_Spline *spline, const Crossing &crossing)
{
    VN_Vector point;
    VN_splineValue(spline, crossing.segment + crossing.t, &point);

    const auto print = [&](char *text, size_t size) {
        return snprintf(text, size, "%3d)     %7.5f  %7.5f  %7.5f     %7.5f", crossing.segment, point.x,
                        point.y, point.z, crossing.t);
    };
    const size_t size = std::max(size_t(print(nullptr, 0)) + 1, size_t(64));
    char *text = static_cast<char *>(VN_calloc(size, 1));
    if (text)
        print(text, size);
    return text;
}

static void listCrossings(VN_Spline *spline, const std::vector<Crossing> &crossings,
                          VN_IntersectionList *list)
{
    list->entries = static_cast<__VN_Textnode *>(VN_calloc(crossings.size(), sizeof(__VN_Textnode)));
    if (!list->entries)
        return;
    for (const Crossing &crossing : crossings)
        if (char *text = describe(spline, crossing))
            list->entries[list->count++].text = text;
}

// Goes from the end of the curve to its start, so that segments that are still to be split keep their number and their
// start
static int insertCrossings(VN_Spline *spline, std::vector<Crossing> crossings)
{
    std::ranges::sort(crossings, std::greater(), [](const Crossing &c) { return c.segment + double(c.t); });

    const int formerCount = spline->nbKey;
    std::vector<int> added(size_t(formerCount) + 1); // by key: new keys in the segment that ends at it
    int total = 0;
    {
        const vn_IgnoreIndexTables ignoreTables;
        int segment = -1;
        float end = 1;
        for (const Crossing &crossing : crossings) {
            if (crossing.segment != segment)
                end = 1;
            segment = crossing.segment;

            const float t = crossing.t / end;
            if (!(t >= 0.0001f && t <= 0.9999f) || !vn_splineSplitSegment(spline, segment, t))
                continue;
            end = crossing.t;
            ++added[size_t(segment) + 1];
            ++total;

            // The shape on both sides of the new key stays the same only if no handle is constrained by another.
            if (spline->type == VN_SPLINETYPE_BEZIER)
                for (int i = 0; i < 3; ++i)
                    spline->keys[(segment + i) % spline->nbKey].constraint = VN_HANDLES_FREE;
        }
    }

    for (int i = 0, before = 0; VN_gblIndex && total > 0 && i < formerCount; ++i) {
        before += added[size_t(i)];
        VN_gblIndex[i] = i + before;
    }
    return total;
}

VN_IntersectionList *VN_intersectionPerform(VN_Spline *spline, int axis, float x, float y, float z,
                                            int insert)
{
    const bool passesThroughKeys =
        spline->type == VN_SPLINETYPE_LINEAR || spline->type == VN_SPLINETYPE_BEZIER;
    if (axis < 0 || axis > 2 || (insert && !passesThroughKeys))
        return nullptr;

    // In the order of VN_CrossedAxis
    static constexpr float VN_Vector::*axes[] = {&VN_Vector::z, &VN_Vector::y, &VN_Vector::x};
    const float values[] = {z, y, x};
    const std::vector<Crossing> crossings = findCrossings(spline, axes[axis], values[axis]);
    if (crossings.empty() || (insert && insertCrossings(spline, crossings) == 0))
        return nullptr;

    auto *list = static_cast<VN_IntersectionList *>(VN_calloc(1, sizeof(VN_IntersectionList)));
    if (list && !insert)
        listCrossings(spline, crossings, list);
    return list;
}
