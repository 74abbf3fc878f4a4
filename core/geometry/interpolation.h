#pragma once

#include <vector>

struct VN_Hvector;
struct VN_NurbsPoint;
struct __VN_NurbsCrv;

// Cubic b-splines through given points, with continuous curvature. The constructor does the work that depends only on
// the parameters of the points. Then each row of points is solved in linear time:
//
//     const vn_Interpolation interpolation(spans, /*closed=*/false);
//     for (...)
//         interpolation.solve(points, controls);
//
// A closed curve passes point i at knot i + 1, where the span from point i to the next one begins. So its knot spacing
// is that of the points, but starts with the last span.
class vn_Interpolation
{
  public:
    // `spans` are the parameter distances from each point to the next, above 0. An open curve has one less than points,
    // and at least one. A closed curve has one for each point, and at least three; the last leads back to the first
    // point
    vn_Interpolation(std::vector<double> spans, bool closed);

    int nbPoints() const; // number of points that solve() reads
    // Number that solve() writes: an open curve has two more control points than points
    int nbControls() const;

    // Interpolates x, y, z and w as they are stored; flags stay. `second` and `secondLast` give the control points next
    // to the ends of an open curve. Without them the curve starts with the tangent of the parabola through its first
    // three points, and ends with that of the parabola through its last three
    void solve(const VN_NurbsPoint *points, VN_NurbsPoint *controls, const VN_NurbsPoint *second = nullptr,
               const VN_NurbsPoint *secondLast = nullptr) const;

  private:
    double span(int i) const; // 0 beyond the ends of an open curve
    void eliminate(std::vector<double> &values) const;

    std::vector<double> spans;
    bool closed;

    // The tridiagonal matrix after forward elimination: the pivots and the entries beside them. For a closed curve the
    // last unknown is solved at the end; `share` says how much of it to subtract from each of the others
    std::vector<double> before, pivot, after, share;
};

// Returns a new cubic curve through the control points of `data`, at least two. It has no knots yet; with uniform
// ones it passes point i at parameter i. With VN_ENDS_GIVEN, `second` and `secondLast` are its control points next to
// the ends, else its ends have the tangents of parabolas through the first and the last three points
enum VN_CurveEnds { VN_ENDS_OF_PARABOLAS, VN_ENDS_GIVEN };
__VN_NurbsCrv *VN_besselEndNurbsCrv(__VN_NurbsCrv *data, int givenEnds, VN_Hvector second,
                                    VN_Hvector secondLast);
