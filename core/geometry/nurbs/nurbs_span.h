#pragma once

#include <cmath>
#include <memory>
#include <vector>

#include "core/geometry/nurbs.h"

// For sources that evaluate NURBS: knots by number, and the weights of the control points at a parameter.

constexpr double NURBS_SAME = 1e-6; // knots and parameters closer than this count as equal

// An array of `count` items, which is on the heap only for high orders
template <class T>
class vn_SmallBuffer
{
  public:
    explicit vn_SmallBuffer(int count)
        : heapItems(count > OWN_COUNT ? new T[count] : nullptr), items(heapItems ? heapItems.get() : ownItems)
    {
    }
    vn_SmallBuffer(const vn_SmallBuffer &) = delete;

    T &operator[](int i) { return items[i]; }
    const T &operator[](int i) const { return items[i]; }
    operator T *() { return items; }

  private:
    static constexpr int OWN_COUNT = 8;
    std::unique_ptr<T[]> heapItems;
    T ownItems[OWN_COUNT];
    T *items;
};

// i modulo count, never negative
inline int vn_wrapped(int64_t i, int count)
{
    const int rest = int(i % count);
    return rest < 0 ? rest + count : rest;
}

// Returns a knot by its number. In a closed direction the knots repeat periodically on both sides. They are computed
// from the nearer end of the array, so that rounding never lets them descend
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

// Whether the counts allow evaluation. vn_nurbsDirValid also checks the knots
inline bool vn_nurbsDirFilled(const VN_NurbsDir &dir)
{
    return dir.knots && dir.order >= 2 && dir.noPoints >= dir.order &&
           dir.noKnots == (dir.closed ? dir.noPoints + 1 : dir.noPoints + dir.order - 2);
}

// The indexes of the first and the last knot of the valid range
inline int vn_firstKnot(const VN_NurbsDir &dir)
{
    return dir.closed ? 0 : dir.order - 2;
}
inline int vn_lastKnot(const VN_NurbsDir &dir)
{
    return dir.closed ? dir.noKnots - 1 : dir.noKnots - dir.order + 1;
}

// Whether the knots fit the number of points, are finite, never descend and have a range.
bool vn_nurbsKnotsUsable(const VN_NurbsDir &dir);
void vn_nurbsDirSetRange(VN_NurbsDir *dir); // sets start and end from the knots

// Makes the knots 0 1 2 3; in an open direction the ends repeat: 0 0 0 1 2 2 2. Without memory there are none
void vn_nurbsMakeUniformKnots(VN_NurbsDir &dir);

// Whether knots computed from lengths depend on the end from which they are computed
bool vn_nurbsKnotsDependOnStart(const VN_NurbsDir &dir);
void vn_nurbsMirrorKnots(VN_NurbsDir &dir); // reverses the knots; the first and last value stay

bool vn_nurbsDirCopy(const VN_NurbsDir &from, VN_NurbsDir *to); // also copies the knots; false without memory

// Returns the knots that occur as often as the degree, where the shape can have a crease. In a closed direction, they
// may include the first one
std::vector<double> vn_nurbsCreases(const VN_NurbsDir &dir);
// Slightly before the crease, for derivatives on that side
double vn_nurbsBeforeCrease(const VN_NurbsDir &dir, double crease);

std::vector<double> vn_nurbsSampleParams(const VN_NurbsDir &dir, int64_t steps); // empty: too many

// The samples of the views. A linear direction needs them only at its knots
inline std::vector<double> vn_nurbsShownParams(const VN_NurbsDir &dir, int steps)
{
    return vn_nurbsSampleParams(dir, dir.order == 2 ? 1 : steps);
}

// Returns the position. If the weight is nearly 0, returns the stored numbers
inline VN_Dvector vn_cartesian(const VN_NurbsPoint &point)
{
    const double factor = std::fabs(point.w) > 1e-6 ? 1.0 / point.w : 1.0;
    return {point.x * factor, point.y * factor, point.z * factor};
}

// De Boor's scheme at one parameter: neighbours among the span's `order` control points are interpolated, level by
// level, until only one point is left.
class vn_NurbsSpan
{
  public:
    vn_NurbsSpan(const VN_NurbsDir &dir, double u);

    int span;
    int first; // first control point of the span; negative: before the start of a closed direction
    int order;

    // The weight of entry i when it is interpolated with entry i + 1
    double share(int level, int i) const
    {
        const double length = left[order - 2 - level - i] + right[i];
        const double fraction = length > 0.0 ? right[i] / length : 1.0;
        return std::fabs(1.0 - fraction) < 1e-6 ? 1.0 : std::fabs(fraction) < 1e-6 ? 0.0 : fraction;
    }

    // Gives the weight of each of the `order` control points in the point at this parameter, or in the homogeneous
    // derivative. Returns the control point from which the result takes its flags
    int weights(int derivative, double *weights) const;

    double length() const { return left[0] + right[0]; }

  private:
    vn_SmallBuffer<double> left, right; // distances from the parameter to the knots before and after it
};

// Returns the weighted sum of `order` control points from `first` on. They are `stride` apart and wrap after `count`
inline VN_NurbsPoint vn_nurbsMix(const VN_NurbsPoint *points, int64_t stride, int count, int first,
                                 const double *weights, int order)
{
    VN_NurbsPoint sum = {};
    for (int i = 0, index = vn_wrapped(first, count); i < order;
         ++i, index = index + 1 < count ? index + 1 : 0) {
        const VN_NurbsPoint &point = points[index * stride];
        sum.x += weights[i] * point.x;
        sum.y += weights[i] * point.y;
        sum.z += weights[i] * point.z;
        sum.w += weights[i] * point.w;
    }
    return sum;
}

// Returns the derivative of the curve x/w, y/w, z/w from its homogeneous point and derivative
inline VN_Dvector vn_projectedDerivative(const VN_NurbsPoint &derivative, const VN_NurbsPoint &point)
{
    const VN_Dvector position = vn_cartesian(point);
    const double factor = std::fabs(point.w) > 1e-6 ? 1.0 / point.w : 1.0;
    return {(derivative.x - derivative.w * position.x) * factor,
            (derivative.y - derivative.w * position.y) * factor,
            (derivative.z - derivative.w * position.z) * factor};
}

// Returns the largest absolute coordinate of some control points
double vn_nurbsReach(const VN_NurbsPoint *points, int64_t count);

// Returns the length below which a derivative is only rounding. This happens if control points should coincide, since
// files store them in single precision. `reach` is the result of vn_nurbsReach
inline double vn_nurbsLeastSlope(const vn_NurbsSpan &span, double reach)
{
    constexpr double ROUNDING = 5e-7;
    return ROUNDING * reach * 2 * (span.order - 1) / span.length();
}

// The distance to a neighbouring place, for use where the surface has no normal: a small part of the range
double vn_nurbsSmallStep(const VN_NurbsDir &dir);

// Where a normal is computed
struct vn_NurbsParameters {
    double u, v;
    double uStep, vStep;   // small steps that lead into the surface
    double uLeast, vLeast; // results of vn_nurbsLeastSlope
};

// Returns the unit normal dS/du x dS/dv. If a derivative vanishes, as at a pole, the one of a place nearby is used. 0
// if the surface is only a line
VN_Dvector vn_nurbsNormal(const VN_NurbsSrf &srf, const vn_NurbsParameters &place, VN_Dvector du,
                          VN_Dvector dv);

// Call it after changing control points, since ray casting would still use the old shape.
void vn_nurbsSrfDropBezierPatches(VN_NurbsSrf *srf);

// Returns the point, and gives dS/du, dS/dv and the same normal as VN_nurbsSrfValueAndNormal
VN_Dvector vn_nurbsSrfValueAndTangents(const VN_NurbsSrf *srf, double u, double v, VN_Dvector *du,
                                       VN_Dvector *dv, VN_Dvector *normal);
