#pragma once

#include <vector>

struct VN_Hvector;
struct VN_NurbsPoint;
struct __VN_NurbsCrv;

// Cubic b-splines through given points, with continuous curvature. What depends only on the points' parameters is
// worked out once; then any number of point rows is solved, each in linear time:
//
//     const vn_Interpolation through(spans, false);
//     for (...)
//         through.solve(points, controls);
//
// A closed curve passes point i at knot i + 1: there the span behind point i begins. So its knots are the spans in
// turn, the last one first.
class vn_Interpolation
{
  public:
    // Parameter spans from each point to the next, above 0. Open: one less than points, at least one. Closed: one for
    // each point, at least three; the last leads back to the first point
    vn_Interpolation(std::vector<double> spans, bool closed);

    int points() const; // that solve() reads
    int controls()
        const; // and writes: two more in an open curve, which begins and ends with its first and last point

    // All four coordinates, as they are stored; flags stay. Beside its ends an open curve has the control points
    // `second` and `secondLast`; without them it leaves as the parabola through its first three points does, and
    // arrives as that through its last three
    void solve(const VN_NurbsPoint *points, VN_NurbsPoint *controls, const VN_NurbsPoint *second = nullptr,
               const VN_NurbsPoint *secondLast = nullptr) const;

  private:
    double span(int i) const; // an open curve has spans of length 0 beyond its ends
    void eliminate(std::vector<double> &values) const;

    std::vector<double> spans;
    bool closed;

    // The rows of the band matrix, eliminated from the top: pivots, and the entries beside them. In a closed curve the
    // last unknown is left out and found at the end; `share` is what it takes from each of the others
    std::vector<double> before, pivot, after, share;
};

// A new cubic curve, without knots yet: uniform ones let it pass point i at parameter i. The points are the control points
// of `data`, at least two. givenEnds: these are its second and second-last control point, else its ends bend as the first
// and the last three points do
__VN_NurbsCrv *VN_besselEndNurbsCrv(__VN_NurbsCrv *data, int givenEnds, VN_Hvector second,
                                    VN_Hvector secondLast);
