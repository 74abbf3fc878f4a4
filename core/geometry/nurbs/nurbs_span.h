#pragma once

#include <cmath>
#include <memory>
#include <vector>

#include "core/geometry/nurbs.h"

// For the sources that calculate with NURBS: knots by number, and what the control points around a parameter
// weigh there.

constexpr double NURBS_SAME = 1e-6; // knots and parameters this near are one

// Room for `count` items, from the heap only for high orders
template <class T>
class vn_Room
{
  public:
    explicit vn_Room(int count) : many(count > FEW ? new T[count] : nullptr), items(many ? many.get() : few)
    {
    }
    vn_Room(const vn_Room &) = delete;

    T &operator[](int i) { return items[i]; }
    const T &operator[](int i) const { return items[i]; }
    operator T *() { return items; }

  private:
    static constexpr int FEW = 8;
    std::unique_ptr<T[]> many;
    T few[FEW];
    T *items;
};

// i modulo count, never negative
inline int vn_wrapped(int64_t i, int count)
{
    const int rest = int(i % count);
    return rest < 0 ? rest + count : rest;
}

// A closed direction has knots without end on both sides, one period after the other. They are reckoned from the nearer end
// of the stored ones: so none is smaller than the one before, whatever is rounded
inline double vn_knotAt(const VN_NurbsDir &dir, int i)
{
    const int spans = dir.noKnots - 1;
    if (!dir.closed || (i >= 0 && i <= spans))
        return dir.knots[i];

    const int inside = vn_wrapped(i, spans), turns = (i - inside) / spans;
    const double first = dir.knots[0], last = dir.knots[spans], period = last - first;
    return turns > 0 ? last + (turns - 1) * period + (dir.knots[inside] - first)
                     : first + (turns + 1) * period - (last - dir.knots[inside]);
}

// The counts allow evaluation. vn_nurbsDirValid looks at the knots as well
inline bool vn_nurbsDirFilled(const VN_NurbsDir &dir)
{
    return dir.knots && dir.order >= 2 && dir.noPoints >= dir.order &&
           dir.noKnots == (dir.closed ? dir.noPoints + 1 : dir.noPoints + dir.order - 2);
}

// The first and last knot that bound the valid range
inline int vn_firstKnot(const VN_NurbsDir &dir)
{
    return dir.closed ? 0 : dir.order - 2;
}
inline int vn_lastKnot(const VN_NurbsDir &dir)
{
    return dir.closed ? dir.noKnots - 1 : dir.noKnots - dir.order + 1;
}

// The knots fit the points, are finite, never fall and leave a range.
bool vn_nurbsKnotsUsable(const VN_NurbsDir &dir);
void vn_nurbsDirSetRange(VN_NurbsDir *dir); // start and end from the knots

// New knots 0 1 2 3; an open direction stands still at both ends: 0 0 0 1 2 2 2. None without memory
void vn_nurbsUniformKnots(VN_NurbsDir &dir);

// False: knots that are made of lengths are the same from both ends
bool vn_nurbsLegsHaveDirection(const VN_NurbsDir &dir);
void vn_nurbsMirrorKnots(VN_NurbsDir &dir); // first and last stay

bool vn_nurbsDirCopy(const VN_NurbsDir &from, VN_NurbsDir *to); // with new knots; false without memory

// Knots that are there as often as the degree: the tangent may turn. Of a closed direction also the first one
std::vector<double> vn_nurbsCreases(const VN_NurbsDir &dir);
double vn_nurbsBeforeCrease(const VN_NurbsDir &dir,
                            double crease); // near enough for the derivatives on that side

std::vector<double> vn_nurbsSampleParams(const VN_NurbsDir &dir, int64_t steps); // empty when far too many

// Where the views draw corners: what is straight has them at its knots only
inline std::vector<double> vn_nurbsShownParams(const VN_NurbsDir &dir, int steps)
{
    return vn_nurbsSampleParams(dir, dir.order == 2 ? 1 : steps);
}

// The position. Where nearly no weight is left, the stored numbers themselves
inline VN_Dvector vn_cartesian(const VN_NurbsPoint &point)
{
    const double factor = std::fabs(point.w) > 1e-6 ? 1.0 / point.w : 1.0;
    return {point.x * factor, point.y * factor, point.z * factor};
}

// De Boor's scheme at one parameter: level by level, neighbours among the `order` control points of the span are
// mixed, until one is left.
class vn_NurbsSpan
{
  public:
    vn_NurbsSpan(const VN_NurbsDir &dir, double u);

    int span;
    int first; // control point of the span; below 0 where a closed direction goes on from its end
    int order;

    // What entry i keeps when it is mixed with entry i + 1
    double share(int level, int i) const
    {
        const double length = left[order - 2 - level - i] + right[i];
        const double part = length > 0.0 ? right[i] / length : 1.0;
        return std::fabs(1.0 - part) < 1e-6 ? 1.0 : std::fabs(part) < 1e-6 ? 0.0 : part;
    }

    // The same seen from the end: what each of the `order` control points weighs in the point, or in the
    // homogeneous derivative. Returns which of them gives the result its flags
    int weights(int derivative, double *weights) const;

    double length() const { return left[0] + right[0]; }

  private:
    vn_Room<double> left, right; // distances from u to the knots before and after it
};

// Sums up `order` control points from `first` on. They lie `stride` apart and go round after `count`
inline VN_NurbsPoint vn_nurbsMix(const VN_NurbsPoint *points, int64_t stride, int count, int first,
                                 const double *weights, int order)
{
    VN_NurbsPoint sum = {};
    for (int i = 0, at = vn_wrapped(first, count); i < order; ++i, at = at + 1 < count ? at + 1 : 0) {
        const VN_NurbsPoint &point = points[at * stride];
        sum.x += weights[i] * point.x;
        sum.y += weights[i] * point.y;
        sum.z += weights[i] * point.z;
        sum.w += weights[i] * point.w;
    }
    return sum;
}

// The derivative of a curve x/w, y/w, z/w from its homogeneous point and derivative there
inline VN_Dvector vn_projectedDerivative(const VN_NurbsPoint &derivative, const VN_NurbsPoint &point)
{
    const VN_Dvector position = vn_cartesian(point);
    const double factor = std::fabs(point.w) > 1e-6 ? 1.0 / point.w : 1.0;
    return {(derivative.x - derivative.w * position.x) * factor,
            (derivative.y - derivative.w * position.y) * factor,
            (derivative.z - derivative.w * position.z) * factor};
}

// The largest coordinate of some control points
double vn_nurbsReach(const VN_NurbsPoint *points, int64_t count);

// A derivative along the direction that is no longer comes from the rounding of control points that should lie in one
// place: files hold them in single precision. `reach` is theirs.
inline double vn_nurbsLeastSlope(const vn_NurbsSpan &span, double reach)
{
    constexpr double ROUNDING = 5e-7;
    return ROUNDING * reach * 2 * (span.order - 1) / span.length();
}

// How far to step aside where the surface has no direction: a little of the range
double vn_nurbsSmallStep(const VN_NurbsDir &dir);

// Where a normal is wanted
struct vn_NurbsPlace {
    double u, v;
    double uStep, vStep;   // small ones, which lead into the surface
    double uLeast, vLeast; // vn_nurbsLeastSlope
};

// The unit normal dS/du x dS/dv. Where one of them vanishes, as at a pole, it is taken from the nearest place where it
// does not. 0 where the surface is only a line
VN_Dvector vn_nurbsNormal(const VN_NurbsSrf &srf, const vn_NurbsPlace &at, VN_Dvector du, VN_Dvector dv);

// After control points changed: rays would still hit the old shape.
void vn_nurbsSrfDropBezierPatches(VN_NurbsSrf *srf);

// The point with dS/du, dS/dv and the normal of VN_nurbsSrfValueAndNormal
VN_Dvector vn_nurbsSrfValueAndTangents(const VN_NurbsSrf *srf, double u, double v, VN_Dvector *du,
                                       VN_Dvector *dv, VN_Dvector *normal);
