// Patches over sections: the keys of the sections are rows of control points, or the patch passes through them.

#include <algorithm>
#include <cmath>
#include <vector>

#include "core/construction/skinning/skin.h"
#include "core/construction/surface_of_curves.h"
#include "core/geometry/patch.h"
#include "core/model/model.h"
#include "core/system/alloc.h"
#include "core/system/vector_operators.h"

using Column = std::vector<VN_Dvector>; // one point of each section, or of each row of the patch

static double stepsBackwards(size_t i, size_t count)
{
    return double((count - i) % count);
}

// Returns the control points of the closed uniform cubic b-spline through `points`: p(i - 1) + 4 p(i) + p(i + 1) = 6
// point(i). In the inverse of this system, weights decrease by a constant factor from one point to the next, so that
// one pass in each direction solves it.
static Column closedControls(const Column &points)
{
    const double factor = std::sqrt(3.0) - 2;
    const size_t count = points.size();
    const double round = 1 - std::pow(factor, double(count));
    Column controls(count);

    VN_Dvector sum = {};
    for (size_t i = 0; i < count; ++i)
        sum += std::pow(factor, stepsBackwards(i, count)) * points[i];
    controls[0] = sum * (1 / round);
    for (size_t i = 1; i < count; ++i)
        controls[i] = points[i] + factor * controls[i - 1];

    sum = {};
    for (size_t i = 0; i < count; ++i)
        sum += std::pow(factor, double((i + 1) % count)) * controls[i];
    VN_Dvector next = sum * (-factor / round);
    controls[count - 1] = next;
    for (size_t i = count - 1; i-- > 0;)
        next = controls[i] = factor * (next - controls[i]);
    for (VN_Dvector &control : controls)
        control *= 6;
    return controls;
}

// Does the same for an open b-spline with straight ends; the result has one more row at each end. Relative to the
// straight line between its ends, such a curve continues beyond each end as its own reflection in this end. So it can
// be solved as a closed curve of twice the length.
static Column openControls(const Column &points)
{
    const size_t last = points.size() - 1;
    const auto onLine = [&](double i) { return points[0] + i / double(last) * (points[last] - points[0]); };
    Column both(2 * last);
    for (size_t i = 1; i < last; ++i) {
        both[i] = points[i] - onLine(double(i));
        both[2 * last - i] = -both[i];
    }
    const Column beside = closedControls(both);

    Column controls;
    for (size_t i = 0; i < last + 3; ++i)
        controls.push_back(onLine(double(i) - 1) + beside[(i + 2 * last - 1) % (2 * last)]);
    return controls;
}

// Returns the phantom point before the end `a` of a curve; b and c are the points after it. c null: there is none.
static VN_Dvector phantomBefore(const VN_Dvector &a, const VN_Dvector &b, const VN_Dvector *c)
{
    return c ? 2 * a - 2 * b + *c : 2 * a - b;
}

// An open cardinal curve begins at its second control point and ends at its last but one, so this adds a point at each
// end.
static Column withPhantoms(Column points)
{
    const size_t last = points.size() - 1;
    const bool hasTwoPoints = last == 1;
    const VN_Dvector front = phantomBefore(points[0], points[1], hasTwoPoints ? nullptr : &points[2]);
    const VN_Dvector behind =
        phantomBefore(points[last], points[last - 1], hasTwoPoints ? nullptr : &points[last - 2]);
    points.insert(points.begin(), front);
    points.push_back(behind);
    return points;
}

static Column rowsThrough(const Column &points, VN_SplineType type, bool close)
{
    if (type == VN_SPLINETYPE_BSPLINE)
        return close ? closedControls(points) : openControls(points);
    return type == VN_SPLINETYPE_CARDINAL && !close ? withPhantoms(points) : points;
}

static bool areAlike(const VN_Spline &a, const VN_Spline &b)
{
    return a.type == b.type && a.nbKey == b.nbKey && !a.closed == !b.closed;
}

VN_Patch *vn_skin2Patch(__VN_Model *const *models, int count, VN_SplineType type, int close, int steps)
{
    constexpr int most = INT16_MAX; // files store numbers of points in 16 bits
    std::vector<vn_SplinePtr> sections;
    for (int i = 0; i < count; ++i) {
        sections.push_back(vn_worldSpline(models[i]));
        if (!sections.back() || !areAlike(*sections.back(), *sections[0]))
            return nullptr;
    }
    if (type == VN_SPLINETYPE_BEZIER || count < 2 || count + 2 > most || sections[0]->nbKey > most)
        return nullptr;

    const VN_Spline &along = *sections.back();
    const bool hasPhantoms = !close && type != VN_SPLINETYPE_LINEAR;
    const int rows = hasPhantoms ? count + 2 : count, columns = along.nbKey;
    VN_Patch *patch = VN_patchAllocate();
    if (!patch)
        return nullptr;
    const size_t points = size_t(rows) * size_t(columns);
    patch->points = static_cast<VN_Hvector *>(VN_calloc(points, sizeof(VN_Hvector)));
    patch->pointFlags = static_cast<uint16_t *>(VN_calloc(points, sizeof(uint16_t)));
    if (!patch->points || !patch->pointFlags) {
        VN_patchDispose(&patch);
        return nullptr;
    }

    patch->uType = type;
    patch->uNbPoints = rows;
    patch->uClosed = close != 0;
    patch->uTension = type == VN_SPLINETYPE_CARDINAL ? 0.5f : 0.0f;
    patch->uStep = std::clamp(steps, 1, most);
    patch->vType = along.type;
    patch->vNbPoints = columns;
    patch->vClosed = along.closed != 0;
    patch->vTension = along.tension;
    patch->vStep = along.step;

    for (int v = 0; v < columns; ++v) {
        Column through;
        for (const vn_SplinePtr &section : sections)
            through.push_back(toDouble(section->keys[v].position));
        const Column controls = rowsThrough(through, type, close != 0);
        for (int u = 0; u < rows; ++u) {
            const VN_Vector point = toFloat(controls[size_t(u)]);
            patch->points[u * columns + v] = {point.x, point.y, point.z, 1};
        }
    }
    VN_patchUpdateMatrix(patch);
    VN_patchUpdateSurface(patch);
    return patch;
}
