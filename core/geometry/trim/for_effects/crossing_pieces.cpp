/*
 * Turns a line with gaps into closed loops that follow the border between its pieces.
 * vn_splitAtCrossings cuts the line at its marks into pieces that begin and end on the border, and
 * vn_closePieces has traceLoop connect them until none is left. The pieces hold copies of the
 * points, so the old line can be deleted once all loops exist. Until then `status` isn't touched,
 * so a failure leaves the line as it was.
 */
#include "core/geometry/trim/for_effects/crossing_pieces.h"

#include <algorithm>
#include <cmath>

#include "core/geometry/nurbs.h"
#include "core/geometry/trim/composite.h"
#include "core/geometry/trim/for_effects/border_walk.h"
#include "core/geometry/trim/for_effects/seam_join.h"
#include "core/geometry/trim/for_effects/trim_status.h"
#include "core/system/alloc.h"

static VN_Dpoint2D positionOf(const VN_trimData &point)
{
    return {point.u, point.v};
}

// Makes a loop from the last piece: follows the border to the left to the next piece, and so on back to the start.
// Removes the pieces that it has used.
static VN_trimLine *traceLoop(const vn_Border &border, std::vector<vn_CrossingPiece> *pieces)
{
    const auto edgeOf = [&](const VN_Dpoint2D &point) { return vn_nearestEdge(border, point.u, point.v); };
    // Distance along the border in the negative direction. Adding `round` keeps it from going
    // below zero: from position 0.5 to 3.5 on a border of length 4 it is (-3 + 4) mod 4 = 1.
    const auto distanceTo = [&](const VN_Dpoint2D &from, const VN_Dpoint2D &to) {
        const double round = 2 * (border.u.size() + border.v.size());
        const double distance = vn_perimeterPos(border, from.u, from.v, edgeOf(from)) -
                                vn_perimeterPos(border, to.u, to.v, edgeOf(to));
        return std::fmod(distance + round, round);
    };
    auto *line = static_cast<VN_trimLine *>(VN_calloc(1, sizeof(VN_trimLine)));
    if (!line)
        return nullptr;

    const VN_Dpoint2D start = pieces->back().front();
    for (size_t next = pieces->size() - 1;;) {
        const vn_CrossingPiece piece = std::move((*pieces)[next]);
        pieces->erase(pieces->begin() + int64_t(next));
        // If the line already ends on the piece's first point, that point must not be added twice.
        const bool continuesLine = line->last && line->last->u == piece[0].u && line->last->v == piece[0].v;
        for (size_t i = continuesLine; i < piece.size(); ++i)
            vn_trmDataIns(line, piece[i].u, piece[i].v);

        const VN_Dpoint2D out = piece.back();
        // The loop's own start competes with the pieces that are left and wins ties, so the loop
        // closes unless another piece begins nearer.
        VN_Dpoint2D in = start;
        next = pieces->size();
        for (size_t i = 0; i < pieces->size(); ++i)
            if (distanceTo(out, (*pieces)[i].front()) < distanceTo(out, in)) {
                in = (*pieces)[i].front();
                next = i;
            }
        if (distanceTo(out, in) > 0)
            vn_addBorderPathNeg(border, line, edgeOf(out), edgeOf(in), out, in);
        if (next == pieces->size())
            break;
    }
    vn_trmDataIns(line, start.u, start.v);

    // On a closed surface, long steps would be taken for seam crossings.
    vn_Border open = border;
    open.u.closed = open.v.closed = false;
    vn_trmCrvBBox(open, line);
    return line;
}

int vn_closePieces(const vn_Border &border, VN_TrimStatus *status, int index,
                   std::vector<vn_CrossingPiece> pieces)
{
    std::vector<VN_trimLine *> loops;
    bool isComplete = !pieces.empty();
    while (isComplete && !pieces.empty()) {
        loops.push_back(traceLoop(border, &pieces));
        // The old line gives up its place, hence the -1: with 3 lines, 2 loops make 4.
        isComplete = loops.back() && status->numLines - 1 + int(loops.size()) <= vn_mostTrimLines;
    }
    if (!isComplete) {
        for (VN_trimLine *loop : loops)
            vn_delTrimLine(loop);
        return 1;
    }

    vn_delTrimLine(status->lines[index]);
    status->lines[index] = loops[0];
    // The other loops go to the end, so the indices of the other lines stay valid.
    for (size_t i = 1; i < loops.size(); ++i)
        status->lines[status->numLines++] = loops[i];
    if (status->srf)
        status->srf->flags |= VN_NURBS_TRIMS_ON_BORDER;
    return 0;
}

static VN_Dpoint2D onBorder(const vn_Border &border, VN_Dpoint2D point)
{
    switch (vn_nearestEdge(border, point.u, point.v)) {
    case VN_EDGE_U_START:
        return {border.u.start, point.v};
    case VN_EDGE_U_END:
        return {border.u.end, point.v};
    case VN_EDGE_V_START:
        return {point.u, border.v.start};
    default:
        return {point.u, border.v.end};
    }
}

int vn_splitAtCrossings(const vn_Border &border, VN_TrimStatus *status, int index)
{
    const VN_trimLine &line = *status->lines[index];
    std::vector<const VN_trimData *> points;
    for (const VN_trimData *point = line.first; point; point = point->next)
        points.push_back(point);
    if (points.size() > 1 && points.back()->u == line.first->u && points.back()->v == line.first->v)
        points.pop_back(); // repeats the first point

    const auto first = std::find_if(points.begin(), points.end(), [](const VN_trimData *point) {
        return (point->flags & VN_TRIM_COMES_IN) != 0;
    });
    if (first == points.end())
        return 0;
    // Starting at a marked point keeps each piece whole and makes sure that a piece exists before
    // a point is added to it. With marks on B and E, A B C D E F becomes B C D E F A and gives the
    // pieces B C D and E F A, each with a border point at both ends.
    std::rotate(points.begin(), first, points.end());

    std::vector<vn_CrossingPiece> pieces;
    for (const VN_trimData *point : points) {
        if (point->flags & VN_TRIM_COMES_IN) {
            if (!pieces.empty())
                pieces.back().push_back(onBorder(border, pieces.back().back()));
            pieces.push_back({onBorder(border, positionOf(*point))});
        }
        pieces.back().push_back(positionOf(*point));
    }
    pieces.back().push_back(onBorder(border, pieces.back().back()));
    if (line.dir > 0) // the line encloses the region on its right
        for (vn_CrossingPiece &piece : pieces)
            std::reverse(piece.begin(), piece.end());
    return vn_closePieces(border, status, index, std::move(pieces));
}
