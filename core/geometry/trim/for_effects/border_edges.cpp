/*
 * Measures points against the four edges of a surface's (u, v) rectangle. vn_borderOf reduces the
 * surface to two ranges, on which most of the rest works. An edge is found either by plain
 * distance, which always gives one, or by band, which gives none for points far inside. The
 * perimeter position turns a point and its edge into one number, so that the order of points along
 * the border becomes a comparison. The last functions deal with closed directions, where opposite
 * edges are the same seam.
 */
#include "core/geometry/trim/for_effects/border_edges.h"

#include <algorithm>
#include <cmath>

#include "core/geometry/nurbs.h"

// Reads count + 1 knots. For the knots 0, 1, 3, 4 and 4 divisions, the longest interval is 2 and
// the result 0.5. A count of 0 gives 0, and divisions below 1 count as 1.
double vn_getEdgeSteps(const double *knots, int count, int divisions)
{
    double longest = 0;
    for (int i = 0; i < count; ++i)
        longest = std::max(longest, knots[i + 1] - knots[i]);
    return longest / std::max(divisions, 1);
}

static vn_BorderRange rangeOf(const VN_NurbsDir &dir, int divisions)
{
    const double size = dir.end - dir.start, step = vn_getEdgeSteps(dir.knots, dir.noKnots - 1, divisions);
    // If all knots coincide, the step would be 0, and walking an edge with it would not get
    // anywhere; the full size takes its place.
    return {dir.start, dir.end, dir.closed != 0, step > 0 ? std::min(step, size) : size};
}

vn_Border vn_borderOf(const VN_NurbsSrf &srf)
{
    return {rangeOf(srf.uDir, srf.uNoStep), rangeOf(srf.vDir, srf.vNoStep)};
}

// In a tie, a u edge wins over a v edge, the u end over the u start and the v start over the v
// end. The middle of a square gives VN_EDGE_U_END.
vn_BorderEdge vn_nearestEdge(const vn_Border &border, double u, double v)
{
    const double left = u - border.u.start, right = border.u.end - u;
    const double low = v - border.v.start, high = border.v.end - v;
    const double side = std::min(left, right);
    if (std::min(low, high) < side)
        return high < low ? VN_EDGE_V_END : VN_EDGE_V_START;
    return left < right ? VN_EDGE_U_START : VN_EDGE_U_END;
}

vn_BorderEdge vn_edgeBand(const vn_Border &border, double u, double v)
{
    // Distances in band widths, so that the bands of long and short sides meet in the corners
    const double left = (u - border.u.start) / border.u.band(), right = (border.u.end - u) / border.u.band();
    const double low = (v - border.v.start) / border.v.band(), high = (border.v.end - v) / border.v.band();
    // With sides of 100 and 10, the bands are 5 and 0.5 wide. A point 2 from the u start and 0.3
    // from the v start is 0.4 and 0.6 bands away, so it belongs to the u start although the v
    // start is nearer.
    const double side = std::min(left, right), level = std::min(low, high);
    if (std::min(side, level) >= 1)
        return VN_NO_EDGE;
    if (level < side)
        return low <= high ? VN_EDGE_V_START : VN_EDGE_V_END;
    return left <= right ? VN_EDGE_U_START : VN_EDGE_U_END;
}

double vn_perimeterPos(const vn_Border &border, double u, double v, vn_BorderEdge edge)
{
    // With a width of 4 and a height of 2, the left edge covers 0 to 2, the top 2 to 6, the right
    // 6 to 8 and the bottom 8 to 12. The corner where u and v start is 0 on the left edge but 12
    // on the bottom one, so the edge matters there.
    const double width = border.u.size(), height = border.v.size();
    switch (edge == VN_NO_EDGE ? vn_nearestEdge(border, u, v) : edge) {
    case VN_EDGE_U_START:
        return v - border.v.start;
    case VN_EDGE_V_END:
        return height + u - border.u.start;
    case VN_EDGE_U_END:
        return height + width + border.v.end - v;
    default:
        return 2 * height + width + border.u.end - u;
    }
}

// Returns 0 if the edges alone don't decide.
static int sideOfOnePoint(const vn_Border &border, const VN_trimData &p0, const VN_trimData &p1,
                          vn_BorderEdge e0, vn_BorderEdge e1, vn_BorderEdge e2)
{
    const auto minusOneIf = [](bool beside) { return beside ? -1 : 1; };
    // Twice the offset of the midpoint of p0 and p1 from the centre of the rectangle. Only the
    // signs are used.
    const double u = p1.u + p0.u - border.u.start - border.u.end,
                 v = p1.v + p0.v - border.v.start - border.v.end;
    if (e1 == VN_NO_EDGE || e2 == VN_NO_EDGE)
        return 0;
    // On a shared edge, the coordinates decide: the perimeter position rises with v at the u start
    // and with u at the v end, and falls on the other two edges.
    if (e1 == e2)
        switch (e1) {
        case VN_EDGE_U_START:
            return minusOneIf(p1.v < p0.v);
        case VN_EDGE_U_END:
            return minusOneIf(p0.v < p1.v);
        case VN_EDGE_V_START:
            return minusOneIf(p0.u < p1.u);
        default:
            return minusOneIf(p1.u < p0.u);
        }
    // Each sum stands for one kind of pair only because equal edges are already dealt with: 4 is 1
    // + 3 here, but could also be 2 + 2. What remains for the default is 5, a start edge with the
    // end edge of the other direction.
    switch (e1 + e2) {
    case VN_EDGE_U_START + VN_EDGE_U_END:
        return minusOneIf(e1 == VN_EDGE_U_START ? v > 0 : v <= 0);
    case VN_EDGE_V_START + VN_EDGE_V_END:
        return minusOneIf(e1 == VN_EDGE_V_START ? u <= 0 : u > 0);
    case VN_EDGE_U_START + VN_EDGE_V_START:
        return minusOneIf(e0 == VN_EDGE_U_START);
    case VN_EDGE_U_END + VN_EDGE_V_END:
        return minusOneIf(e0 == VN_EDGE_U_END);
    default:
        return minusOneIf(e0 == VN_EDGE_V_START || e0 == VN_EDGE_V_END);
    }
}

int vn_perimeterSide(const vn_Border &border, const VN_trimData *p0, const VN_trimData *p1,
                     const VN_trimData *p2, vn_BorderEdge e0, vn_BorderEdge e1, vn_BorderEdge e2)
{
    // This compares addresses: two separate points at the same place go on to the comparison of
    // positions.
    if (p0 == p2)
        if (const int side = sideOfOnePoint(border, *p0, *p1, e0, e1, e2))
            return side;

    const double from = vn_perimeterPos(border, p0->u, p0->v, e0),
                 middle = vn_perimeterPos(border, p1->u, p1->v, e1),
                 to = vn_perimeterPos(border, p2->u, p2->v, e2);
    if (from < to + 1e-6)
        return from <= middle && middle <= to ? 1 : -1;
    // The way from p0 to p2 passes the corner where the position falls back to 0. On a perimeter
    // of 12, from 10 to 1, a middle of 11 gives 1 and a middle of 5 gives -1.
    return to < middle && middle < from ? -1 : 1;
}

static bool snap(const vn_BorderRange &range, bool atEnd, double *value)
{
    // A value beyond the edge has a negative distance and is pulled back onto it too.
    if ((atEnd ? range.end - *value : *value - range.start) >= range.snap())
        return false;
    *value = atEnd ? range.end : range.start;
    return true;
}

void vn_snapToEdge(const vn_Border &border, VN_trimData *point, vn_BorderEdge *edge)
{
    if (*edge == VN_NO_EDGE)
        return;
    const bool isU = *edge == VN_EDGE_U_START || *edge == VN_EDGE_U_END;
    const bool atEnd = *edge == VN_EDGE_U_END || *edge == VN_EDGE_V_END;
    const vn_BorderRange &across = isU ? border.u : border.v, &along = isU ? border.v : border.u;
    if (snap(across, atEnd, isU ? &point->u : &point->v))
        point->flags |= VN_TRIM_BORDER_END;

    // Near an end of its edge, the point moves onto the adjacent edge, which takes over. This
    // happens even if the first snap left the point where it was.
    for (const bool end : {false, true})
        if (snap(along, end, isU ? &point->v : &point->u)) {
            point->flags |= VN_TRIM_BORDER_END;
            *edge = isU ? (end ? VN_EDGE_V_END : VN_EDGE_V_START) : (end ? VN_EDGE_U_END : VN_EDGE_U_START);
            return;
        }
}

void vn_pushInside(const vn_Border &border, VN_trimData *point, vn_BorderEdge edge)
{
    constexpr double INSIDE = 1e-5;
    // `edge` is a copy: if the snap switches it in a corner, the point is pushed away from the
    // adjacent edge, and the caller doesn't see the switch.
    vn_snapToEdge(border, point, &edge);
    switch (edge) {
    case VN_EDGE_U_START:
        point->u = border.u.start + INSIDE;
        break;
    case VN_EDGE_U_END:
        point->u = border.u.end - INSIDE;
        break;
    case VN_EDGE_V_START:
        point->v = border.v.start + INSIDE;
        break;
    case VN_EDGE_V_END:
        point->v = border.v.end - INSIDE;
        break;
    default:
        break;
    }
}

static bool isNear(double a, double b)
{
    return std::fabs(a - b) < 1e-5;
}

static bool isAcross(const VN_NurbsDir &dir, double a, double b)
{
    return dir.closed && isNear(std::min(a, b), dir.start) && isNear(std::max(a, b), dir.end);
}

vn_SamePoint vn_uniqueD(const VN_NurbsSrf *srf, double uA, double vA, double uB, double vB)
{
    const bool sameU = isNear(uA, uB), sameV = isNear(vA, vB);
    if (sameU && sameV)
        return VN_POINT_SAME;

    const bool acrossU = isAcross(srf->uDir, uA, uB), acrossV = isAcross(srf->vDir, vA, vB);
    // If both directions are closed, opposite corners are the same point as well; they are
    // reported as lying across u.
    if (acrossU && (sameV || acrossV))
        return VN_POINT_ACROSS_U;
    return sameU && acrossV ? VN_POINT_ACROSS_V : VN_POINT_OTHER;
}

double vn_seamCrossValue(const vn_BorderRange &x, double x1, double y1, double x2, double y2)
{
    // If x1 is the smaller one, the line leaves over the start and comes back from the end. In a
    // range of 0 to 10, from (1, 2) to (7, 6), it has 1 to go before the seam and 3 behind it, so
    // y is 2 + 4 * 1 / 4 = 3. Two points on the seam give y1.
    const double before = x1 < x2 ? x1 - x.start : x.end - x1, behind = x1 < x2 ? x.end - x2 : x2 - x.start;
    return before + behind > 0 ? y1 + (y2 - y1) * before / (before + behind) : y1;
}
