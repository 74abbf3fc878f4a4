/*
 * Shifts the trims and projected curves of a surface in its parameter range when a closed
 * direction gets a new start. The work is done in the unit square, where the new seam is a
 * straight line at some position between 0 and 1. Trims are handled as a region: it is split at
 * the new seam, both halves change places, and their union closes the old seam. Projected curves
 * are shifted as they are if they lie on one side, and otherwise rebuilt from their points. All
 * conversions use the knots of the surface, which must still be the old ones.
 */
#include "core/geometry/trim/seam_move.h"

#include <algorithm>
#include <functional>
#include <stdlib.h>

#include "core/geometry/nurbs.h"
#include "core/geometry/nurbs/nurbs_edit.h"
#include "core/geometry/trim/projection.h"
#include "core/geometry/trim/surface_trims.h"
#include "core/system/alloc.h"

namespace
{
using Points = std::vector<VN_Dpoint2D>;

// The place in the unit square that becomes the new border.
struct NewSeam {
    // The direction in which the seam moves: true for v, false for u.
    bool inV;
    double position;

    double along(const VN_Dpoint2D &p) const { return inV ? p.v : p.u; }
    VN_Dpoint2D moved(VN_Dpoint2D p, double by) const
    {
        (inV ? p.v : p.u) += by;
        return p;
    }
};

// An outline of the region between the trims, at its new place
struct MovedOutline {
    vn_Outline outline;
    vn_CurveStyle style;
    int trim;  // the trim that it covers completely, else -1
    double by; // the distance by which it was moved
};
} // namespace

// `by` is a fraction of the unit square, while the curves are in surface parameters: in a range
// from 0 to 4, -0.25 becomes -1.
static void moveCurves(const VN_NurbsSrf &srf, const NewSeam &seam, double by, VN_NurbsCompCrv *composite)
{
    const VN_NurbsDir &dir = seam.inV ? srf.vDir : srf.uDir;
    vn_nurbsCompMove(composite, [&](double u, double v) {
        return seam.moved({u, v}, by * (dir.end - dir.start));
    });
}

// --- trims

enum SeamSide : bool { BEFORE_SEAM, BEHIND_SEAM };

// Adds the outlines of one half of the region, already shifted. The source of each is its own
// index in `parts`, which goes on counting over both calls, so that moveTrims can find part and
// style by it.
static void addParts(const VN_NurbsSrf &srf, const NewSeam &seam, bool isBehind,
                     std::vector<MovedOutline> *parts)
{
    std::vector<vn_CurveStyle> styles;
    const std::vector<vn_Outline> kept = vn_surfaceOutlines(srf, &styles);
    // The first number after those of the existing outlines stands for the cutting rectangle; its
    // style is the straight one added next.
    const int cut = int(styles.size());
    styles.push_back(vn_linearStyle());
    const double end = seam.position;
    const Points before =
        seam.inV ? Points{{0, 0}, {1, 0}, {1, end}, {0, end}} : Points{{0, 0}, {end, 0}, {end, 1}, {0, 1}};

    // The halves change places. With the seam at 0.25, what was before it moves by 0.75 and fills
    // 0.75 to 1, and what was behind it moves by -0.25 and fills 0 to 0.75.
    const double by = isBehind ? -end : 1.0 - end;
    for (vn_RegionLoop &loop :
         vn_combineRegions(kept, {{before, cut, false}}, isBehind ? trimOpHole : trimOpIntersection)) {
        for (VN_Dpoint2D &point : loop.points)
            point = seam.moved(point, by);
        // A loop can be made of several outlines but gets only one style, that of the first
        // existing outline found in it. Border and cutting line do not count; a loop with nothing
        // else becomes straight.
        const auto source = std::find_if(loop.sources.begin(), loop.sources.end(),
                                         [=](int number) { return number >= 0 && number < cut; });
        for (size_t i = 0; i < loop.parts.size(); ++i)
            if (source == loop.sources.end() || loop.sources[i] != *source)
                loop.parts[i] = -1; // belongs to another source
        parts->push_back({{std::move(loop.points), int(parts->size()), false, std::move(loop.parts)},
                          styles[size_t(source == loop.sources.end() ? cut : *source)],
                          loop.wholeSource < srf.noTrims ? loop.wholeSource : -1,
                          by});
    }
}

static bool moveTrims(VN_NurbsSrf *srf, const NewSeam &seam)
{
    std::vector<MovedOutline> parts;
    addParts(*srf, seam, BEFORE_SEAM, &parts);
    const size_t middle = parts.size();
    addParts(*srf, seam, BEHIND_SEAM, &parts);

    std::vector<vn_Outline> sides[2];
    std::vector<vn_CurveStyle> styles;
    for (const MovedOutline &part : parts) {
        // Each part adds one style, so the number of styles so far is the index of this part.
        // Those below `middle` come from before the seam.
        sides[styles.size() >= middle].push_back(part.outline);
        styles.push_back(part.style);
    }
    const bool isOnBoth = !sides[0].empty() && !sides[1].empty();
    if (!isOnBoth) // a region without outlines would count as the whole square
        sides[0].insert(sides[0].end(), sides[1].begin(), sides[1].end());
    // In the union, the line at the old seam where both halves meet disappears. With one side
    // only, the whole surface takes the next free number, for which a style is added below.
    std::vector<vn_RegionLoop> loops =
        isOnBoth ? vn_combineRegions(sides[0], sides[1], trimOpUnion)
                 : vn_combineRegions(sides[0], {vn_wholeSurface(int(styles.size()))}, trimOpIntersection);
    styles.push_back(vn_linearStyle());

    // Trims that lie completely on one side of the seam keep their curves.
    for (vn_RegionLoop &loop : loops) {
        // Up to here `wholeSource` is an index into `parts`; vn_replaceTrims needs the number of
        // the trim. The whole surface has the number parts.size() and so is no part.
        const MovedOutline *part = loop.wholeSource >= 0 && size_t(loop.wholeSource) < parts.size()
                                       ? &parts[size_t(loop.wholeSource)]
                                       : nullptr;
        loop.wholeSource = part ? part->trim : -1;
        if (loop.wholeSource >= 0)
            moveCurves(*srf, seam, part->by, srf->trims[loop.wholeSource]);
    }
    return vn_replaceTrims(srf, loops, styles);
}

// --- projected curves

// Cuts a projected curve so that its pieces begin and end at the seam. False: no memory
static bool cutAtSeam(const VN_NurbsSrf &srf, const NewSeam &seam, VN_NurbsCompCrv *composite)
{
    const __VN_NurbsCrv &first = *composite->curves[0];
    const vn_CurveStyle style = {first.dir.order, first.noStep};
    const bool isLoop = first.dir.closed != 0;
    // A loop is read without its last point and then gets the first one appended, so that the
    // closing edge is checked for crossings too.
    Points points = vn_compositePoints(*composite, vn_LastPoint(!isLoop));
    if (points.empty())
        return true;
    if (isLoop)
        points.push_back(points[0]);
    // With the seam at 0.25, 0.1 goes to 0.85 and 0.6 to 0.35. Both sides of the old seam, 0 and
    // 1, go to 0.75, which is how pieces that were separated there come together.
    for (VN_Dpoint2D &point : points) {
        const VN_Dpoint2D p = vn_toUnitSquare(srf, point);
        point = vn_fromUnitSquare(srf,
                                  seam.moved(p, (seam.along(p) < seam.position ? 1.0 : 0.0) - seam.position));
    }

    std::vector<Points> pieces = {{points[0]}};
    for (size_t i = 1; i < points.size(); ++i)
        vn_addAcrossSeams(srf, points[i], &pieces);
    if (isLoop && pieces.size() > 1) { // the loop starts between two crossings, so both ends belong together
        // The last piece ends with the point that the first one begins with, so that point is
        // skipped.
        pieces.back().insert(pieces.back().end(), pieces[0].begin() + 1, pieces[0].end());
        pieces.erase(pieces.begin());
    }

    // Allocated before the old curves are disposed of, so that the composite is unchanged if this
    // fails. Pieces of a single point yield no curve, so `count` can stay below the size.
    auto **curves =
        static_cast<__VN_NurbsCrv **>(VN_calloc(unsigned(pieces.size()), sizeof(__VN_NurbsCrv *)));
    if (!curves)
        return false;
    int count = 0;
    for (const Points &piece : pieces)
        if (piece.size() > 1)
            if (__VN_NurbsCrv *curve =
                    vn_styledCurve(piece, isLoop && pieces.size() == 1, style, "projected curve"))
                curves[count++] = curve;
    std::for_each_n(composite->curves, composite->count,
                    [](__VN_NurbsCrv *&old) { VN_nurbsCrvDispose(&old); });
    free(composite->curves);
    composite->curves = curves;
    composite->count = count;
    return count > 0;
}

// Shifting keeps the curves themselves, while cutting builds new ones through the points; so a
// curve is cut only if it has points on both sides.
static bool moveProjected(const VN_NurbsSrf &srf, const NewSeam &seam, VN_NurbsCompCrv *composite)
{
    if (composite->count < 1)
        return true;
    const Points points = vn_compositePoints(*composite, VN_WITH_LAST_POINT);
    const auto isBefore = [&](const VN_Dpoint2D &p) {
        return seam.along(vn_toUnitSquare(srf, p)) < seam.position;
    };
    const auto before = std::count_if(points.begin(), points.end(), isBefore);
    if (before != 0 && size_t(before) != points.size())
        return cutAtSeam(srf, seam, composite);
    moveCurves(srf, seam, (before ? 1.0 : 0.0) - seam.position, composite);
    return true;
}

bool vn_moveSeam(VN_NurbsSrf *srf, bool inV, int spans)
{
    const VN_NurbsDir &dir = inV ? srf->vDir : srf->uDir;
    if (!dir.closed || !vn_nurbsDirValid(&dir) || (srf->noTrims < 1 && srf->noProjs < 1))
        return true;
    // Brings negative and large numbers into range: with 8 points, -1 becomes 7 and 9 becomes 1.
    const int ahead = (spans % dir.noPoints + dir.noPoints) % dir.noPoints;
    const NewSeam seam = {inV, (dir.knots[ahead] - dir.start) / (dir.end - dir.start)};
    // At 0 the start stays where it is, as after a full turn. Written so that a position that is
    // not a number also ends here.
    if (!(seam.position > 0.0 && seam.position < 1.0))
        return true;

    VN_nurbsSrfDisposeLines(srf);
    bool areMoved = srf->noTrims < 1 || moveTrims(srf, seam);
    // The call stands before the && so that the remaining curves are still moved after one has
    // failed.
    for (int i = 0; i < srf->noProjs; ++i)
        areMoved = moveProjected(*srf, seam, srf->projs[i]) && areMoved;
    return areMoved;
}
