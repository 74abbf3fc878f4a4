/*
 * Cuts a closed line at its steps over the seam and passes the pieces to vn_closePieces, which
 * joins them along the border. pointsOf puts the points in the order with the region on the left;
 * piecesOf then walks round once and adds a seam point at both ends of each piece. The same code
 * serves both seams by swapping the coordinates.
 */
#include "core/geometry/trim/for_effects/seam_cut.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "core/geometry/trim/for_effects/crossing_pieces.h"
#include "core/geometry/trim/for_effects/trim_status.h"
#include "core/geometry/trim/loop_curves.h"

// Returns the points without the repeated first one, in the order that has the enclosed region on the left.
static std::vector<VN_Dpoint2D> pointsOf(const VN_trimLine &line)
{
    std::vector<VN_Dpoint2D> points = vn_linePoints(line);
    if (line.dir > 0)
        std::reverse(points.begin(), points.end());
    return points;
}

static std::vector<vn_CrossingPiece> piecesOf(const vn_BorderRange &range, bool overU,
                                              const std::vector<VN_Dpoint2D> &points)
{
    // x runs across the seam, y along it.
    const auto x = [&](const VN_Dpoint2D &point) { return overU ? point.u : point.v; };
    const auto y = [&](const VN_Dpoint2D &point) { return overU ? point.v : point.u; };
    const auto pointAt = [&](double x, double y) { return overU ? VN_Dpoint2D{x, y} : VN_Dpoint2D{y, x}; };
    const size_t count = points.size();
    const auto crosses = [&](size_t i) {
        // In a range from 0 to 1, a step from 0.9 to 0.1 crosses the seam, one from 0.7 to 0.3
        // doesn't.
        return std::fabs(x(points[i % count]) - x(points[(i + 1) % count])) > range.size() / 2;
    };
    size_t first = 0;
    while (first < count && !crosses(first))
        ++first;
    if (first == count)
        return {};

    // Go round once, from the first crossing back to it.
    std::vector<vn_CrossingPiece> pieces;
    // The first and the last step are the same crossing: it opens the first piece and finally
    // closes the last. With 4 points and crossings after points 1 and 3, the pieces are 2, 3 and
    // 0, 1.
    for (size_t i = first; i <= first + count; ++i) {
        const VN_Dpoint2D &a = points[i % count], &b = points[(i + 1) % count];
        if (i > first)
            pieces.back().push_back(a);
        if (!crosses(i))
            continue;
        const double seam = vn_seamCrossValue(range, x(a), y(a), x(b), y(b));
        // From 0.9 to 0.1, the line goes out at range.end and comes in again at range.start.
        const bool outAtEnd = x(a) > x(b);
        if (i > first)
            pieces.back().push_back(pointAt(outAtEnd ? range.end : range.start, seam));
        if (i < first + count)
            pieces.push_back({pointAt(outAtEnd ? range.start : range.end, seam)});
    }
    return pieces;
}

static int cutSeam(const vn_Border &border, VN_TrimStatus *status, int index, bool overU)
{
    std::vector<vn_CrossingPiece> pieces =
        piecesOf(overU ? border.u : border.v, overU, pointsOf(*status->lines[index]));
    return pieces.empty() ? 0 : vn_closePieces(border, status, index, std::move(pieces));
}

int vn_cutSeamCrossU(const vn_Border &border, VN_TrimStatus *status, int index)
{
    return cutSeam(border, status, index, /*overU=*/true);
}

int vn_cutSeamCrossV(const vn_Border &border, VN_TrimStatus *status, int index)
{
    return cutSeam(border, status, index, /*overU=*/false);
}
