/*
 * Samples the trims of a surface as closed outlines in the unit square, and builds new trims from
 * the loops that a region operation returns. A cut calls vn_surfaceOutlines first, which numbers
 * the outlines and lists a curve style under each number, and then hands loops and styles to
 * vn_replaceTrims. The numbers are indexes into the present trims, so these must not change in
 * between. A trim that survives whole keeps its address, by which the next cut finds its outline
 * again.
 */
#include "core/geometry/trim/surface_trims.h"

#include <algorithm>
#include <stdlib.h>

#include "core/geometry/nurbs.h"
#include "core/system/alloc.h"
#include "core/system/errors.h"
#include "core/system/status.h"

VN_Dpoint2D vn_toUnitSquare(const VN_NurbsSrf &srf, const VN_Dpoint2D &point)
{
    return {(point.u - srf.uDir.start) / (srf.uDir.end - srf.uDir.start),
            (point.v - srf.vDir.start) / (srf.vDir.end - srf.vDir.start)};
}

VN_Dpoint2D vn_fromUnitSquare(const VN_NurbsSrf &srf, const VN_Dpoint2D &point)
{
    return {srf.uDir.start + point.u * (srf.uDir.end - srf.uDir.start),
            srf.vDir.start + point.v * (srf.vDir.end - srf.vDir.start)};
}

bool vn_isOnBorder(const VN_Dpoint2D &point)
{
    constexpr double SAME = 1e-6;
    // A point outside the square counts as on the border too, since its smallest distance is
    // negative.
    return std::min({point.u, point.v, 1.0 - point.u, 1.0 - point.v}) < SAME;
}

vn_Outline vn_trimOutline(const VN_NurbsSrf &srf, const VN_NurbsCompCrv &trim, int source)
{
    vn_Outline outline = {{}, source};
    outline.points = vn_compositePoints(trim, VN_WITHOUT_LAST_POINT, &outline.parts);
    for (VN_Dpoint2D &point : outline.points)
        point = vn_toUnitSquare(srf, point);
    if ((vn_areaOf(outline.points) > 0.0) != (trim.boundary != 0)) {
        std::reverse(outline.points.begin(), outline.points.end());
        std::reverse(outline.parts.begin(), outline.parts.end());
        // Reversing the points turns each edge round, so the parts need a shift by one to stay
        // with their edges. For the points 0, 1, 2 with edge parts a, b, c, the order 2, 1, 0
        // needs b, a, c: reversing gives c, b, a, and the rotation the rest.
        std::rotate(outline.parts.begin(), outline.parts.begin() + !outline.parts.empty(),
                    outline.parts.end());
    }
    return outline;
}

vn_Outline vn_wholeSurface(int source)
{
    return {{{0, 0}, {1, 0}, {1, 1}, {0, 1}}, source};
}

static vn_Outline knownOutline(const VN_NurbsSrf &srf, int trim, vn_KnownOutlines *known)
{
    const auto entry = known->find(srf.trims[trim]);
    if (entry == known->end())
        return vn_trimOutline(srf, *srf.trims[trim], trim);
    // The trim may have another index than in the call before. Moving the outline out empties the
    // entry, so vn_surfaceOutlines stores a copy in a new map.
    entry->second.source = trim;
    return std::move(entry->second);
}

std::vector<vn_Outline> vn_surfaceOutlines(const VN_NurbsSrf &srf, std::vector<vn_CurveStyle> *styles,
                                           vn_KnownOutlines *known)
{
    constexpr vn_CurveStyle linear = vn_linearStyle();
    std::vector<vn_Outline> outlines;
    vn_KnownOutlines none, kept; // drops entries of deleted trims: a new trim may get the same address
    for (int i = 0; i < srf.noTrims; ++i) {
        const VN_NurbsCompCrv &trim = *srf.trims[i];
        vn_CurveStyle style = linear;
        for (int k = 0; k < trim.count; ++k)
            style = {std::max(style.order, trim.curves[k]->dir.order),
                     std::max(style.steps, trim.curves[k]->noStep), &trim};
        styles->push_back(style);
        const bool isBorder = i == 0 && srf.autoBorder;
        outlines.push_back(isBorder ? vn_wholeSurface(0) : knownOutline(srf, i, known ? known : &none));
        if (known && !isBorder)
            kept.emplace(&trim, outlines.back());
    }
    if (known)
        known->swap(kept);
    // Without trims, the square gets the number 0, under which the linear style is added next.
    if (outlines.empty())
        outlines.push_back(vn_wholeSurface(srf.noTrims));
    styles->push_back(linear);
    return outlines;
}

static bool isWholeSurface(const std::vector<vn_RegionLoop> &loops)
{
    return loops.size() == 1 && std::all_of(loops[0].sources.begin(), loops[0].sources.end(),
                                            [](int source) { return source == VN_REGION_BORDER; });
}

static bool isSmooth(const __VN_NurbsCrv *curve)
{
    return curve->dir.order > 2;
}

// Makes the curves of a loop. If smooth curves would cross, as they may in a very narrow loop, linear ones are used.
static VN_NurbsCompCrv *newTrim(const VN_NurbsSrf &srf, const vn_RegionLoop &loop,
                                std::vector<vn_CurveStyle> styles)
{
    VN_NurbsCompCrv *trim = vn_trimOfLoop(srf, loop, styles);
    constexpr double SMALL = 1e-6;
    // Null is passed on to the caller. A trim with only linear curves isn't tested, as there is no
    // simpler form to fall back to.
    if (!trim || std::none_of(trim->curves, trim->curves + trim->count, isSmooth) ||
        vn_crossedArea({vn_trimOutline(srf, *trim, /*source=*/0)}) < SMALL)
        return trim;

    vn_printMessage(VN_SEVERITY_ERROR, "Cubic fit failed, using linear trim curve.");
    VN_nurbsCompDispose(&trim);
    for (vn_CurveStyle &style : styles)
        style = {2, style.steps};
    return vn_trimOfLoop(srf, loop, styles);
}

bool vn_replaceTrims(VN_NurbsSrf *srf, const std::vector<vn_RegionLoop> &loops,
                     const std::vector<vn_CurveStyle> &styles)
{
    const int count = isWholeSurface(loops) ? 0 : int(loops.size());
    auto **trims = static_cast<VN_NurbsCompCrv **>(VN_calloc(unsigned(count), sizeof(VN_NurbsCompCrv *)));
    if (!trims && count > 0)
        return false;

    const auto isOld = [&](int i) {
        return loops[i].wholeSource >= 0 && loops[i].wholeSource < srf->noTrims;
    };
    // New curves are made first, since only this can fail: until all exist, the surface keeps its
    // trims. The slots of old trims stay null here, and the swap below puts these nulls into the
    // old array, so that disposing of it spares the kept trims.
    for (int i = 0; i < count; ++i)
        if (!isOld(i) && !(trims[i] = newTrim(*srf, loops[i], styles))) {
            std::for_each(trims, trims + i, [](VN_NurbsCompCrv *&trim) { VN_nurbsCompDispose(&trim); });
            free(trims);
            return false;
        }
    for (int i = 0; i < count; ++i)
        if (isOld(i))
            std::swap(trims[i], srf->trims[loops[i].wholeSource]);

    VN_nurbsSrfTrmDispose(&srf);
    srf->trims = trims;
    srf->noTrims = count;
    // If this stayed set, vn_surfaceOutlines would take the first of the new trims for the whole
    // square and ignore its curves.
    srf->autoBorder = 0;
    srf->flags |= VN_NURBS_TRIMS_ON_BORDER | VN_NURBS_CHANGED;
    return true;
}
