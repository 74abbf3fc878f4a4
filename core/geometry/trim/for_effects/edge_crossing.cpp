#include <cmath>

#include "core/geometry/nurbs.h"
#include "core/geometry/trim/for_effects/border_edges.h"
#include "core/geometry/trim/for_effects/crossing_pieces.h"
#include "core/geometry/trim/for_effects/seam_cut.h"
#include "core/geometry/trim/for_effects/seam_join.h"
#include "core/geometry/trim/for_effects/trim_status.h"
#include "core/system/errors.h"
#include "core/system/status.h"

// Converts lines that leave the surface or cross its seam into loops that don't, before they trim the surface.

enum Course { STAYS, LEAVES, OVER_U_SEAM, OVER_V_SEAM, LEAVES_OVER_SEAM, BREAKS_OFF };

// Makes the last point repeat the first one. line->last must be set.
static void closeLine(const VN_NurbsSrf *srf, VN_trimLine *line)
{
    const VN_trimData &first = *line->first;
    VN_trimData *&end = line->last;
    while (end->next)
        end = end->next;
    if (vn_uniqueD(srf, end->u, end->v, first.u, first.v) == VN_POINT_OTHER)
        vn_trmDataIns(line, first.u, first.v);
    end->u = first.u;
    end->v = first.v;
    end->flags = first.flags;
}

static bool goesOver(const vn_BorderRange &seam, double from, double to)
{
    return seam.closed && std::fabs(to - from) > seam.size() / 2;
}

// Returns twice the enclosed area; positive: the line turns left. A gap between adjacent edges goes around the corner
// of the surface.
static double areaOf(const vn_Border &border, const VN_trimLine &line)
{
    const VN_trimData &first = *line.first;
    const auto across = [&](const VN_Dpoint2D &a, const VN_Dpoint2D &b) {
        return (a.u - first.u) * (b.v - first.v) - (b.u - first.u) * (a.v - first.v);
    };
    double area = 0;
    for (const VN_trimData *a = line.first, *b; (b = a->next); a = b) {
        const VN_Dpoint2D from = {a->u, a->v}, to = {b->u, b->v};
        const vn_BorderEdge out = vn_nearestEdge(border, a->u, a->v), in = vn_nearestEdge(border, b->u, b->v);
        const auto isOn = [&](vn_BorderEdge edge) { return out == edge || in == edge; };
        const bool besideU = isOn(VN_EDGE_U_START) != isOn(VN_EDGE_U_END),
                   besideV = isOn(VN_EDGE_V_START) != isOn(VN_EDGE_V_END);
        if (!(b->flags & VN_TRIM_COMES_IN) || !besideU || !besideV) {
            area += across(from, to);
            continue;
        }
        const VN_Dpoint2D corner = {isOn(VN_EDGE_U_START) ? border.u.start : border.u.end,
                                    isOn(VN_EDGE_V_START) ? border.v.start : border.v.end};
        area += across(from, corner) + across(corner, to);
    }
    return area;
}

// For a line that leaves the surface, sets `dir` to 1 if the line encloses the region on its right, else to -1. A line
// that leaves once encloses the side on which the border is shorter.
static Course classify(const vn_Border &border, VN_trimLine *line)
{
    const VN_trimData *out = nullptr, *in = nullptr;
    int gaps = 0;
    bool overU = false, overV = false;
    for (const VN_trimData *before = line->first, *point; (point = before->next); before = point) {
        if (!(point->flags & VN_TRIM_COMES_IN)) {
            overU |= goesOver(border.u, before->u, point->u);
            overV |= goesOver(border.v, before->v, point->v);
            continue;
        }
        if (!vn_edgeBand(border, before->u, before->v) || !vn_edgeBand(border, point->u, point->v))
            return BREAKS_OFF;
        out = before;
        in = point;
        ++gaps;
    }
    if (gaps == 0)
        return overU && !border.v.closed ? OVER_U_SEAM : overV && !border.u.closed ? OVER_V_SEAM : STAYS;
    if (overU || overV)
        return LEAVES_OVER_SEAM;

    const vn_BorderEdge outEdge = vn_nearestEdge(border, out->u, out->v),
                        inEdge = vn_nearestEdge(border, in->u, in->v);
    line->dir = gaps > 1 ? (areaOf(border, *line) < 0 ? 1 : -1)
                         : -vn_perimeterSide(border, in, out, in, inEdge, outEdge, inEdge);
    return LEAVES;
}

static int refuse(const char *fault)
{
    vn_printMessage(VN_SEVERITY_ERROR, "A trim line %s: the surface stays as it is.", fault);
    return 1;
}

int vn_detectEdgeCross(VN_TrimStatus *status)
{
    if (!status || !status->srf || !status->lines)
        return 1;

    const vn_Border border = vn_borderOf(*status->srf);
    vn_removeShortLines(status);
    if (status->numLines == 1)
        vn_fixSeamCrossOne(border, status->lines[0]);
    else if (status->numLines == 2)
        vn_fixSeamCrossTwo(border, status);

    const uint32_t flags = status->srf->flags;
    int refused = 0;
    const int count = status->numLines; // lines added in the loop are closed already
    for (int i = 0; i < count && !refused; ++i) {
        VN_trimLine *line = status->lines[i];
        closeLine(status->srf, line);
        line->dir = 0;
        vn_trmCrvBBox(border, line);
        switch (classify(border, line)) {
        case STAYS:
            break;
        case LEAVES:
            if (vn_splitAtCrossings(border, status, i))
                refused = refuse("leaves the surface too often");
            break;
        case OVER_U_SEAM: // if there is no room for its loops, the line is cut during trimming
            vn_cutSeamCrossU(border, status, i);
            break;
        case OVER_V_SEAM:
            vn_cutSeamCrossV(border, status, i);
            break;
        case LEAVES_OVER_SEAM:
            refused = refuse("leaves the surface and goes over its seam");
            break;
        case BREAKS_OFF:
            refused = refuse("breaks off in the middle of the surface");
            break;
        }
    }

    // Move points close to the border exactly onto it.
    for (int i = 0; i < status->numLines; ++i)
        for (VN_trimData *point = status->lines[i]->first; point; point = point->next) {
            vn_BorderEdge edge = vn_edgeBand(border, point->u, point->v);
            vn_snapToEdge(border, point, &edge);
        }
    refused = refused || vn_intersectTrimLines(status);
    if (refused)
        status->srf->flags = flags;
    return refused;
}
