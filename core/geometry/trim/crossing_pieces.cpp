/*
 * Cuts a trim line that crosses the border several times into closed loops. One pass over the
 * linked points moves the later pieces into new lines of the status, and what remains is closed
 * last. Each loop follows its own points, then the border back to where it came in, and is turned
 * left at the end. The line's `dir` chooses the way along the border, so it must be set beforehand
 * and stay as it is until all pieces are cut.
 */
#include "core/geometry/trim/crossing_pieces.h"

#include "core/geometry/trim/border_walk.h"
#include "core/geometry/trim/seam_join.h"
#include "core/geometry/trim/trim_status.h"
#include "core/system/alloc.h"

constexpr int32_t IN_MARK = 0x100, OUT_MARK = 0x200;

static VN_Dpoint2D placeOf(const VN_trimData &point)
{
    return {point.u, point.v};
}

// Along the border from behind `out` to `in`, which the line reaches next
static void closeAlongBorder(const vn_Border &border, VN_trimLine *line, VN_trimData *out,
                             const VN_trimData &in, VN_Dpoint2D from, VN_Dpoint2D to)
{
    const auto addPath = line->dir == 1 ? vn_addBorderPathPos : vn_addBorderPathNeg;
    // The path is inserted behind `last`, so `last` has to be `out` before the call.
    line->last = out;
    addPath(border, line, vn_nearestEdge(border, out->u, out->v), vn_nearestEdge(border, in.u, in.v), from,
            to);
}

static void repeatFirst(VN_trimLine *line)
{
    vn_trmDataIns(line, line->first->u, line->first->v);
    line->last->flags = line->first->flags;
}

static void turnLeft(const vn_Border &border, VN_trimLine *line)
{
    // This also finds the direction of the closed loop, so `dir` may no longer hold the value that
    // chose the border path.
    vn_trmCrvBBox(border, line);
    VN_trimData *point = line->first;
    if (line->dir > 0)
        VN_trmCvrRve(line);
    // `last` may still be the end of the inserted path, in the middle of the line, and a reversal
    // changes the end as well.
    while (point->next)
        point = point->next;
    line->last = point;
}

VN_trimLine *vn_extractCrossPiece(const vn_Border &border, VN_TrimStatus *status, int index,
                                  VN_trimData *before, VN_trimData *out, VN_Dpoint2D from, VN_Dpoint2D to)
{
    // Both ways to fail come before the first change to the line.
    if (status->numLines >= vn_mostTrimLines)
        return nullptr;
    auto *piece = static_cast<VN_trimLine *>(VN_calloc(1, sizeof(VN_trimLine)));
    if (!piece)
        return nullptr;
    status->lines[status->numLines++] = piece;

    VN_trimLine *line = status->lines[index];
    // Copied before turnLeft, because closing the piece needs the direction of the line that it
    // comes from.
    piece->dir = line->dir;
    piece->first = before->next;
    piece->numPts = 1;
    for (const VN_trimData *point = piece->first; point != out; point = point->next)
        ++piece->numPts;
    line->numPts -= piece->numPts;
    before->next = out->next;
    line->last = before;
    out->next = nullptr;

    closeAlongBorder(border, piece, out, *piece->first, from, to);
    repeatFirst(piece);
    turnLeft(border, piece);
    return piece;
}

static int countOuts(const VN_trimLine &line)
{
    int count = 0;
    for (const VN_trimData *point = line.first; point; point = point->next)
        count += (point->flags & OUT_MARK) != 0;
    return count;
}

int vn_splitAtCrossings(const vn_Border &border, VN_TrimStatus *status, int index)
{
    VN_trimLine *line = status->lines[index];
    // Each outward mark but one can cost a new line, so the room is checked up front: 3 lines and
    // 4 marks may become 3 + 4 - 1 = 6 lines.
    if (!line->first || status->numLines + countOuts(*line) - 1 > vn_mostTrimLines)
        return 1;

    // `out` ends the piece that the first point lies in; `before` is the point before the piece that goes on.
    VN_trimData *out = nullptr, *before = nullptr, *previous = line->first;
    // With the points a, b (out), c (in), d, e (out), f (in), g, the loop sets `out` to b, moves c
    // to e into a line of their own and ends with `before` at b, so that b gets joined to f. It
    // starts at the second point, so a mark on the first one isn't looked at.
    for (VN_trimData *point = previous->next; point;) {
        VN_trimData *next = point->next;
        if (point->flags & IN_MARK)
            before = previous;
        previous = point;
        if (point->flags & OUT_MARK) {
            // A final point that goes out isn't cut off while there is no `out` yet: it ends the
            // piece that stays.
            if (!before || (!next && !out)) {
                out = point;
            } else {
                if (!vn_extractCrossPiece(border, status, index, before, point, placeOf(*point),
                                          placeOf(*before->next)))
                    return 1;
                // The points up to `point` have left the line, so `before` now precedes `next`.
                previous = before;
            }
        }
        point = next;
    }
    if (!out)
        return 0;

    // A line that begins where it goes out has that point again at its end, behind the whole piece.
    const bool beginsOutside = before == line->first && !out->next;
    if (beginsOutside)
        vn_trmDataRem(status, index, nullptr);
    // If the first point was removed, `before` still refers to it, so `beginsOutside` must be
    // asked first.
    const VN_trimData &in = !beginsOutside && before && before->next ? *before->next : *line->first;
    VN_Dpoint2D from = placeOf(*out), to = placeOf(in);
    const int edges = vn_nearestEdge(border, out->u, out->v) + vn_nearestEdge(border, in.u, in.v);
    // The edges are numbered 1 to 4, so only the two u edges add up to 3 and only the two v edges
    // to 7. At a seam, both ends of the path move to the one place where the line crosses it.
    if (edges == VN_EDGE_U_START + VN_EDGE_U_END && border.u.closed)
        from.v = to.v = vn_seamCrossValue(border.u, from.u, from.v, to.u, to.v);
    else if (edges == VN_EDGE_V_START + VN_EDGE_V_END && border.v.closed)
        from.u = to.u = vn_seamCrossValue(border.v, from.v, from.u, to.v, to.u);
    closeAlongBorder(border, line, out, in, from, to);
    if (beginsOutside)
        repeatFirst(line);
    turnLeft(border, line);
    return 0;
}
