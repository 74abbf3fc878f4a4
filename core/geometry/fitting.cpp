#include "core/geometry/fitting.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "core/geometry/spline.h"
#include "core/system/alloc.h"
#include "core/system/vector_operators.h"

// Bezier curves through rows of points (Schneider's method): find the handle lengths that fit best for the given end
// tangents. If the curve isn't near enough, split the row at the worst point and fit both parts.

VN_Spline *VN_cBez;
int32_t vn_fitBreak;

static constexpr double NO_LENGTH = 1e-4;
static constexpr int MOST_ROUNDS = 16;

static VN_Dvector withLength(VN_Dvector v, double size)
{
    const double oldLength = length(v);
    return oldLength > NO_LENGTH ? v * (size / oldLength) : v;
}

// --- one piece

namespace
{
struct Piece {
    VN_Dvector p[4];

    VN_Dvector at(double u) const
    {
        const double v = 1.0 - u;
        return v * v * v * p[0] + 3.0 * v * v * u * p[1] + 3.0 * v * u * u * p[2] + u * u * u * p[3];
    }
    VN_Dvector derivative(double u) const
    {
        const double v = 1.0 - u;
        return 3.0 * (v * v * (p[1] - p[0]) + 2.0 * v * u * (p[2] - p[1]) + u * u * (p[3] - p[2]));
    }
    VN_Dvector secondDerivative(double u) const
    {
        return 6.0 * ((1.0 - u) * (p[2] - 2.0 * p[1] + p[0]) + u * (p[3] - 2.0 * p[2] + p[1]));
    }
};

// The points to fit, and the unit tangents at both ends, which point into the row
struct Row {
    const VN_DblPnt *points;
    int count;
    VN_Dvector startTangent, endTangent;

    const VN_DblPnt &last() const { return points[count - 1]; }
};
} // namespace

static Piece pieceWithHandles(const Row &row, double start, double end)
{
    return {{row.points[0], row.points[0] + withLength(row.startTangent, start),
             row.last() + withLength(row.endTangent, end), row.last()}};
}

static std::vector<double> chordParameters(const Row &row)
{
    std::vector<double> u(size_t(row.count));
    for (int i = 1; i < row.count; ++i)
        u[i] = u[i - 1] + length(row.points[i] - row.points[i - 1]);
    if (u.back() > 0.0)
        for (double &parameter : u)
            parameter /= u.back();
    return u;
}

// Finds the lengths of the two handles by least squares
static Piece fitHandles(const Row &row, const std::vector<double> &u)
{
    double c11 = 0, c12 = 0, c22 = 0, x1 = 0, x2 = 0;
    for (int i = 0; i < row.count; ++i) {
        const double v = 1.0 - u[i], b1 = 3.0 * u[i] * v * v, b2 = 3.0 * u[i] * u[i] * v;
        const VN_Dvector a1 = withLength(row.startTangent, b1), a2 = withLength(row.endTangent, b2);
        const VN_Dvector rest =
            row.points[i] - (v * v * v + b1) * row.points[0] - (u[i] * u[i] * u[i] + b2) * row.last();
        c11 += dot(a1, a1);
        c12 += dot(a1, a2);
        c22 += dot(a2, a2);
        x1 += dot(a1, rest);
        x2 += dot(a2, rest);
    }

    double det = c11 * c22 - c12 * c12;
    if (det == 0.0)
        det = c11 * c22 * 1e-11;
    const double start = (x1 * c22 - x2 * c12) / det, end = (c11 * x2 - c12 * x1) / det;
    const double third = length(row.last() - row.points[0]) / 3.0;
    return start >= 0.0 && end >= 0.0 ? pieceWithHandles(row, start, end)
                                      : pieceWithHandles(row, third, third);
}

// Returns the largest squared distance of a point from the curve, and sets *worst to that point
static double worstError(const Row &row, const Piece &piece, const std::vector<double> &u, int *worst)
{
    double largest = 0.0;
    *worst = row.count / 2;
    for (int i = 1; i < row.count - 1; ++i) {
        const VN_Dvector offset = row.points[i] - piece.at(u[i]);
        if (const double error = dot(offset, offset); error >= largest) {
            largest = error;
            *worst = i;
        }
    }
    return largest;
}

// Moves the parameter of each point towards the nearest place on the curve, by one step of Newton's method
static void improve(const Row &row, const Piece &piece, std::vector<double> &u)
{
    for (int i = 0; i < row.count; ++i) {
        const VN_Dvector offset = piece.at(u[i]) - row.points[i], slope = piece.derivative(u[i]);
        const double divisor = dot(slope, slope) + dot(offset, piece.secondDerivative(u[i]));
        if (divisor != 0.0)
            u[i] -= dot(offset, slope) / divisor;
    }
}

// --- the result

static VN_SplineKey *appendKey(VN_Spline *spline)
{
    if (spline->nbKey % 16 == 0) {
        void *keys = VN_realloc(spline->keys, (size_t(spline->nbKey) + 16) * sizeof(VN_SplineKey));
        if (!keys)
            return nullptr;
        spline->keys = static_cast<VN_SplineKey *>(keys);
    }
    return &spline->keys[spline->nbKey++];
}

static void appendPiece(const Piece &piece)
{
    const VN_Dvector *p = piece.p;
    if (VN_cBez->nbKey > 0) {
        VN_SplineKey &joint = VN_cBez->keys[VN_cBez->nbKey - 1];
        joint.outHandle = toFloat(p[1]);
        joint.constraint = vn_fitBreak ? VN_HANDLES_FREE : VN_HANDLES_ALIGNED;
        vn_fitBreak = 0;
    } else if (VN_SplineKey *first = appendKey(VN_cBez)) {
        *first = {
            toFloat(2.0 * p[0] - p[1]), toFloat(p[0]), toFloat(p[1]), VN_HANDLES_FREE, VN_SEGMENT_CURVED, 0};
    }
    if (VN_SplineKey *key = appendKey(VN_cBez))
        *key = {toFloat(p[2]),      toFloat(p[3]),     toFloat(2.0 * p[3] - p[2]),
                VN_HANDLES_ALIGNED, VN_SEGMENT_CURVED, 0};
}

// --- rows of points

// Returns true if one piece fits the row; else false, and *worst is the point at which to split it. `tolerance` is a
// squared distance, like the errors. If it is at most 1, there are no rounds that improve the fit
static bool fitRow(const Row &row, double tolerance, int *worst)
{
    if (row.count == 2) {
        const double third = length(row.last() - row.points[0]) / 3.0;
        appendPiece(pieceWithHandles(row, third, third));
        return true;
    }

    std::vector<double> u = chordParameters(row);
    Piece piece = fitHandles(row, u);
    double error = worstError(row, piece, u, worst);
    const int rounds = error < tolerance * tolerance ? MOST_ROUNDS : 0;
    for (int round = 0; round < rounds && error >= tolerance; ++round) {
        improve(row, piece, u);
        piece = fitHandles(row, u);
        error = worstError(row, piece, u, worst);
    }
    if (!(error < tolerance))
        return false;
    appendPiece(piece);
    return true;
}

VN_Spline *vn_fitBezBegin()
{
    vn_fitBreak = 0;
    VN_cBez = VN_splineAllocate();
    if (VN_cBez) {
        VN_cBez->type = VN_SPLINETYPE_BEZIER;
        VN_splineUpdateMatrix(VN_cBez);
    }
    return VN_cBez;
}

void VN_fitBezCurve(const VN_DblPnt *points, int count, double tolerance)
{
    if (!VN_cBez || !points || count < 2)
        return;

    // A stack of the parts that are still to be fitted, the first part on top.
    std::vector<Row> rows = {{points, count, withLength(points[1] - points[0], 1.0),
                              withLength(points[count - 2] - points[count - 1], 1.0)}};
    while (!rows.empty()) {
        const Row row = rows.back();
        rows.pop_back();
        int worst = 0;
        if (fitRow(row, tolerance, &worst))
            continue;

        const VN_DblPnt *middle = row.points + worst;
        const VN_Dvector back = withLength(0.5 * ((middle[-1] - middle[0]) + (middle[0] - middle[1])), 1.0);
        rows.push_back({middle, row.count - worst, -back, row.endTangent});
        rows.push_back({row.points, worst + 1, row.startTangent, back});
    }
}

// --- curves with corners

double vn_turnCosine(VN_Dvector a, VN_Dvector b, VN_Dvector c)
{
    const double sizes = length(b - a) * length(c - b);
    return sizes < NO_LENGTH ? 1.0 : dot(b - a, c - b) / sizes;
}

VN_Spline *VN_fitCurve(VN_Spline *spline, double angle, double tolerance)
{
    const double straight = std::cos(angle);
    const int keys = spline->nbKey;
    const auto key = [=](int i) { return toDouble(spline->keys[(i + keys) % keys].position); };
    const auto isCorner = [=](VN_Dvector a, VN_Dvector b, VN_Dvector c) {
        return vn_turnCosine(a, b, c) < straight;
    };

    if (!vn_fitBezBegin())
        return nullptr;

    // A closed curve starts at a corner if there is one.
    int start = 0;
    while (spline->closed && start < keys && !isCorner(key(start - 1), key(start), key(start + 1)))
        ++start;
    std::vector<VN_DblPnt> points;
    for (int i = 0; i < keys + (spline->closed && keys > 0); ++i)
        points.push_back(key(start + i));

    const int last = int(points.size()) - 1;
    for (int i = 1, from = 0; i <= last; ++i)
        if (i == last || isCorner(points[i - 1], points[i], points[i + 1])) {
            VN_fitBezCurve(&points[from], i - from + 1, tolerance * tolerance);
            vn_fitBreak = 1;
            from = i;
        }

    if (spline->closed && VN_cBez->nbKey > 1) {
        VN_cBez->keys[0].inHandle = VN_cBez->keys[VN_cBez->nbKey - 1].inHandle;
        VN_splineDeletePoint(VN_cBez, VN_cBez->nbKey - 1);
        VN_cBez->closed = 1;
    }
    return VN_cBez;
}
