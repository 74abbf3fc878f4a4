/*
 * Replaces a trim line that crosses the seam of a closed direction by loops that stay inside the
 * parameter range. The line is split wherever it jumps over the seam, so that each piece begins
 * and ends exactly on the border. The pieces are then linked along the border into closed loops
 * until none is left. The status changes only once all loops exist, so a failure leaves the old
 * line in its place.
 */
#include "core/geometry/trim/seam_cut.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "core/geometry/nurbs.h"
#include "core/geometry/trim/border_walk.h"
#include "core/geometry/trim/composite.h"
#include "core/geometry/trim/loop_curves.h"
#include "core/geometry/trim/seam_join.h"
#include "core/geometry/trim/trim_status.h"
#include "core/system/alloc.h"

// From where a line comes in over the seam to where it goes out
using Piece = std::vector<VN_Dpoint2D>;

// Without the first one again, and with what the line surrounds on the left
static Piece pointsOf(const VN_trimLine &line)
{
    Piece points = vn_linePoints(line);
    if (line.dir > 0)
        std::reverse(points.begin(), points.end());
    return points;
}

// The points form a ring: the last one leads back to the first. There are no pieces if the line is
// empty or never crosses.
static std::vector<Piece> piecesOf(const vn_BorderRange &range, bool overU, const Piece &points)
{
    const auto x = [&](const VN_Dpoint2D &point) { return overU ? point.u : point.v; };
    const auto y = [&](const VN_Dpoint2D &point) { return overU ? point.v : point.u; };
    const auto at = [&](double x, double y) { return overU ? VN_Dpoint2D{x, y} : VN_Dpoint2D{y, x}; };
    const size_t count = points.size();
    // A step of more than half the range counts as a step over the seam, not as a long edge: in a
    // range from 0 to 1, going from 0.9 to 0.1 is 0.8 and crosses.
    const auto crosses = [&](size_t i) {
        return std::fabs(x(points[i % count]) - x(points[(i + 1) % count])) > range.size() / 2;
    };
    size_t first = 0;
    while (first < count && !crosses(first))
        ++first;
    if (first == count)
        return {};

    // Once round, from the first crossing to the same one
    std::vector<Piece> pieces;
    // The edge at `first` is visited twice: at first it only opens a piece, at the end it only
    // closes the last one. With 5 points and the first crossing at 3, i runs from 3 to 8.
    for (size_t i = first; i <= first + count; ++i) {
        const VN_Dpoint2D &a = points[i % count], &b = points[(i + 1) % count];
        if (i > first)
            pieces.back().push_back(a);
        if (!crosses(i))
            continue;
        const double seam = vn_seamCrossValue(range, x(a), y(a), x(b), y(b));
        // Falling from 0.9 to 0.1 means going out at the end of the range and coming in at its
        // start. The border values are stored unrounded, since traceLoop finds the edge with ==.
        const bool outAtEnd = x(a) > x(b);
        if (i > first)
            pieces.back().push_back(at(outAtEnd ? range.end : range.start, seam));
        if (i < first + count)
            pieces.push_back({at(outAtEnd ? range.start : range.end, seam)});
    }
    return pieces;
}

// Follows pieces, and the border to the left from one to the next, back to the first of them. Takes them out
static VN_trimLine *traceLoop(const vn_Border &border, bool overU, std::vector<Piece> *pieces)
{
    const auto edgeOf = [&](const VN_Dpoint2D &point) {
        if (overU)
            return point.u == border.u.start ? VN_EDGE_U_START : VN_EDGE_U_END;
        return point.v == border.v.start ? VN_EDGE_V_START : VN_EDGE_V_END;
    };
    // Length of the way along the border towards falling perimeter positions. A negative
    // difference has passed position 0 and gets a whole perimeter added: with a perimeter of 4,
    // from 0.5 to 3.5 is -3 + 4 = 1.
    const auto wayTo = [&](const VN_Dpoint2D &from, const VN_Dpoint2D &to) {
        const double way = vn_perimeterPos(border, from.u, from.v, edgeOf(from)) -
                           vn_perimeterPos(border, to.u, to.v, edgeOf(to));
        return way < 0 ? way + 2 * (border.u.size() + border.v.size()) : way;
    };
    auto *line = static_cast<VN_trimLine *>(VN_calloc(1, sizeof(VN_trimLine)));
    if (!line)
        return nullptr;

    const VN_Dpoint2D start = pieces->back().front();
    for (size_t next = pieces->size() - 1;;) {
        const Piece piece = std::move((*pieces)[next]);
        pieces->erase(pieces->begin() + next);
        // The path along the border may already have ended at the first point of this piece, which
        // must not be entered twice.
        const bool isThere = line->last && line->last->u == piece[0].u && line->last->v == piece[0].v;
        for (size_t i = isThere; i < piece.size(); ++i)
            vn_trmDataIns(line, piece[i].u, piece[i].v);

        const VN_Dpoint2D out = piece.back();
        VN_Dpoint2D in = start;
        // Stands for the start of the loop. It stays if no remaining piece begins strictly nearer,
        // and then the loop is complete.
        next = pieces->size();
        for (size_t i = 0; i < pieces->size(); ++i)
            if (wayTo(out, (*pieces)[i].front()) < wayTo(out, in)) {
                in = (*pieces)[i].front();
                next = i;
            }
        if (wayTo(out, in) > 0)
            vn_addBorderPathNeg(border, line, edgeOf(out), edgeOf(in), out, in);
        if (next == pieces->size())
            break;
    }
    // A trim line repeats its first point at the end.
    vn_trmDataIns(line, start.u, start.v);

    vn_Border open = border; // the line runs inside: long steps are no crossings
    open.u.closed = open.v.closed = false;
    vn_trmCrvBBox(open, line);
    return line;
}

// Returns 0 also if nothing crosses the seam, and 1 if memory or room for lines runs out.
static int cutSeam(const vn_Border &border, VN_TrimStatus *status, int index, bool overU)
{
    std::vector<Piece> pieces = piecesOf(overU ? border.u : border.v, overU, pointsOf(*status->lines[index]));
    if (pieces.empty())
        return 0;

    std::vector<VN_trimLine *> loops;
    bool done = true;
    while (done && !pieces.empty()) {
        loops.push_back(traceLoop(border, overU, &pieces));
        // The old line gives up its place, hence the -1: 5 lines and 3 loops make 7.
        done = loops.back() && status->numLines - 1 + int(loops.size()) <= vn_mostTrimLines;
    }
    if (!done) {
        for (VN_trimLine *loop : loops)
            vn_disposeTrimLine(loop);
        return 1;
    }

    // The first loop takes over the old number and the others go to the end, so the numbers of the
    // other lines stay valid.
    vn_disposeTrimLine(status->lines[index]);
    status->lines[index] = loops[0];
    for (size_t i = 1; i < loops.size(); ++i)
        status->lines[status->numLines++] = loops[i];
    if (status->srf)
        status->srf->flags |= 0x01000000;
    return 0;
}

int vn_cutSeamCrossU(const vn_Border &border, VN_TrimStatus *status, int index)
{
    return cutSeam(border, status, index, true);
}

int vn_cutSeamCrossV(const vn_Border &border, VN_TrimStatus *status, int index)
{
    return cutSeam(border, status, index, false);
}
