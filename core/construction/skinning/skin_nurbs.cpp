// NURBS surfaces over sections. U runs along the sections, V from section to section.

#include <algorithm>
#include <cmath>
#include <span>
#include <utility>
#include <vector>

#include "core/construction/skinning.h"
#include "core/construction/skinning/skin.h"
#include "core/construction/surface_of_curves.h"
#include "core/geometry/bound.h"
#include "core/geometry/fitting.h"
#include "core/geometry/interpolation.h"
#include "core/geometry/nurbs/nurbs_edit.h"
#include "core/geometry/nurbs/nurbs_span.h"
#include "core/system/errors.h"
#include "core/system/long_work.h"
#include "core/system/vector_operators.h"

namespace
{
// Copies in world coordinates, with common knots
struct Sections {
    std::vector<vn_NurbsCrvPtr> owned;
    std::vector<__VN_NurbsCrv *> curves;

    bool empty() const { return curves.empty(); }
    int count() const { return int(curves.size()); }
    void add(vn_NurbsCrvPtr curve)
    {
        curves.push_back(curve.get());
        owned.push_back(std::move(curve));
    }
};
} // namespace

// Gives all curves the same knots. Returns false if they don't fit each other.
static bool makeAlike(const std::vector<__VN_NurbsCrv *> &curves)
{
    if (curves.empty() || std::count(curves.begin(), curves.end(), nullptr))
        return false;

    std::vector<__VN_NurbsCrv *> compatible = curves;
    VN_nurbsCrvMakeCompatible(compatible.data(), int(compatible.size()));
    const VN_NurbsDir &first = compatible[0]->dir;
    return std::all_of(compatible.begin(), compatible.end(), [&](const __VN_NurbsCrv *curve) {
        return vn_nurbsDirValid(&curve->dir) && curve->dir.order == first.order &&
               curve->dir.noPoints == first.noPoints && !curve->dir.closed == !first.closed;
    });
}

// The result is empty if there are fewer than two sections, or if they don't fit each other.
static Sections sectionsOf(__VN_Model *const *models, int count)
{
    Sections sections;
    for (int i = 0; i < count; ++i)
        sections.add(vn_worldNurbsCrv(models[i]));
    return count > 1 && makeAlike(sections.curves) ? std::move(sections) : Sections();
}

std::vector<vn_NurbsCrvPtr> vn_alikeSections(__VN_Model *const *sections, int count)
{
    return sectionsOf(sections, count).owned;
}

// Returns a surface with the settings of the section and room for `rows` rows. The caller must fill the knots of v.
static vn_NurbsSrfPtr surfaceFor(const __VN_NurbsCrv &section, int order, int rows, bool closed)
{
    const int64_t count = int64_t(section.dir.noPoints) * rows;
    vn_NurbsSrfPtr srf(count <= INT32_MAX ? VN_nurbsSrfAllocate() : nullptr);
    if (!srf || !vn_nurbsDirCopy(section.dir, &srf->uDir))
        return nullptr;

    VN_NurbsDir &across = srf->vDir;
    across.order = order;
    across.noPoints = rows;
    across.closed = closed;
    across.noKnots = closed ? rows + 1 : rows + order - 2;
    across.knots = vn_knotsAllocate(across.noKnots);
    srf->points = VN_nurbsPointsAllocate(int(count));
    if (!across.knots || !srf->points)
        return nullptr;

    srf->noPoints = int(count);
    srf->uniformity = section.uniformity;
    srf->rational = section.rational;
    srf->uNoStep = section.noStep;
    return srf;
}

// ---- Sections as rows of control points

static VN_NurbsPoint between(const VN_NurbsPoint &a, const VN_NurbsPoint &b, double fraction)
{
    const auto mixed = [=](double from, double to) { return from + fraction * (to - from); };
    return {mixed(a.x, b.x), mixed(a.y, b.y), mixed(a.z, b.z), mixed(a.w, b.w), 0};
}

// The four rows of an open surface of order 3 or 4 over only two or three sections. Each row lies between the sections
// `from` and `to`, at `fraction` of the way.
static constexpr struct {
    int from, to;
    double fraction;
} fewRows[2][4] = {{{0, 0, 0}, {0, 1, 1 / 3.0}, {0, 1, 2 / 3.0}, {1, 1, 0}},
                   {{0, 0, 0}, {0, 1, 2 / 3.0}, {1, 2, 1 / 3.0}, {2, 2, 0}}};

VN_NurbsSrf *VN_skin2Nurbs(__VN_Model **models, int count, VN_SplineType type, int close, int steps)
{
    const Sections sections = sectionsOf(models, count);
    if (sections.empty())
        return nullptr;

    // The order of a closed surface can't exceed its number of rows.
    const int wanted = 2 + std::clamp(int(type), 0, 2);
    const int order = close ? std::min(wanted, count) : wanted;
    const bool hasFewSections = !close && order > 2 && count < 4;
    vn_NurbsSrfPtr srf = surfaceFor(*sections.curves.back(), order, hasFewSections ? 4 : count, close != 0);
    if (!srf)
        return nullptr;

    const int columns = srf->uDir.noPoints;
    for (int row = 0; row < srf->vDir.noPoints; ++row)
        for (int i = 0; i < columns; ++i) {
            VN_NurbsPoint &point = srf->points[row * columns + i];
            if (hasFewSections) {
                const auto &mix = fewRows[count - 2][row];
                point = between(sections.curves[size_t(mix.from)]->points[i],
                                sections.curves[size_t(mix.to)]->points[i], mix.fraction);
            } else {
                point = sections.curves[size_t(row)]->points[i];
            }
        }

    vn_nurbsMakeUniformKnots(srf->vDir);
    srf->vNoStep = std::max(steps, 1);
    return vn_nurbsDirValid(&srf->vDir) ? srf.release() : nullptr;
}

// ---- Surfaces through the sections

// Returns the knot interval between two sections: the sum of the distances of their points, or of the square roots of
// these, divided by the number of sections.
static double spanBetween(const __VN_NurbsCrv &a, const __VN_NurbsCrv &b, int uniformity, int count)
{
    if (uniformity == VN_KNOTS_UNIFORM)
        return 1;

    double sum = 0;
    for (int i = 0; i < a.dir.noPoints; ++i) {
        const double distance = length(vn_cartesian(b.points[i]) - vn_cartesian(a.points[i]));
        sum += uniformity == VN_KNOTS_CENTRIPETAL ? std::sqrt(distance) : distance;
    }
    return sum / count;
}

// Open: triple knots at both ends, 0 0 0 a b b b. Closed: section i is at knot i + 1.
static void setKnots(VN_NurbsDir &dir, const std::vector<double> &spans)
{
    const int offset = dir.closed ? 2 : dir.order - 1, count = int(spans.size());
    for (int i = 1; i < dir.noKnots; ++i) {
        const int span = dir.closed ? (i - offset + count) % count : i - offset;
        dir.knots[i] = dir.knots[i - 1] + (span >= 0 && span < count ? spans[size_t(span)] : 0);
    }
    vn_nurbsDirSetRange(&dir);
}

static vn_NurbsSrfPtr surfaceThrough(const std::vector<__VN_NurbsCrv *> &sections, int uniformity,
                                     bool closed)
{
    constexpr double tooNear = 0.0001;
    const int count = int(sections.size());
    std::vector<double> spans;
    for (int i = 0; i < (closed ? count : count - 1); ++i)
        spans.push_back(
            spanBetween(*sections[size_t(i)], *sections[size_t((i + 1) % count)], uniformity, count));
    if (std::any_of(spans.begin(), spans.end(), [=](double span) { return !(span >= tooNear); }))
        return nullptr;

    const vn_Interpolation through(spans, closed);
    vn_NurbsSrfPtr srf = surfaceFor(*sections.back(), /*order=*/4, through.nbControls(), closed);
    if (!srf)
        return nullptr;

    const int columns = srf->uDir.noPoints;
    std::vector<VN_NurbsPoint> points(sections.size()), controls(size_t(through.nbControls()));
    for (int column = 0; column < columns; ++column) {
        vn_throwIfStopped();
        for (size_t i = 0; i < sections.size(); ++i)
            points[i] = sections[i]->points[column];
        through.solve(points.data(), controls.data());
        for (size_t row = 0; row < controls.size(); ++row)
            srf->points[int(row) * columns + column] = controls[row];
    }
    setKnots(srf->vDir, spans);
    srf->uniformity = uniformity;
    return srf;
}

// A closed cubic surface needs four rows, but three sections give only three. So this makes a surface that goes round
// twice, inserts a knot into each round, and keeps one round.
static vn_NurbsSrfPtr closedThroughThree(const std::vector<__VN_NurbsCrv *> &sections, int uniformity)
{
    std::vector<__VN_NurbsCrv *> twice = sections;
    twice.insert(twice.end(), sections.begin(), sections.end());
    vn_NurbsSrfPtr srf = surfaceThrough(twice, uniformity, /*closed=*/true);
    if (!srf)
        return nullptr;

    VN_NurbsDir &across = srf->vDir;
    const double middle = (across.knots[0] + across.knots[1]) / 2, period = across.knots[3] - across.knots[0];
    for (double u : {middle, middle + period})
        if (!vn_nurbsSrfInsert(srf.get(), &u, /*times=*/1, VN_NURBS_V))
            return nullptr;

    across.noPoints /= 2;
    across.noKnots = across.noPoints + 1;
    srf->noPoints /= 2;
    vn_nurbsDirSetRange(&across);
    return srf;
}

static vn_NurbsSrfPtr surfaceThrough(const Sections &sections, const __VN_SkinningData *data, bool close)
{
    const int count = sections.count();
    const int asked = data->NRB_UNIFORMITY,
              uniformity = asked >= 0 && asked <= VN_KNOTS_CENTRIPETAL ? asked : int(VN_KNOTS_UNIFORM);
    if (count < 2)
        return nullptr;
    return close && count == 3 ? closedThroughThree(sections.curves, uniformity)
                               : surfaceThrough(sections.curves, uniformity, close && count > 3);
}

// Tells the user once, until the sections can be skinned again.
static void refuse(__VN_SkinningData *data)
{
    if (!std::exchange(data->refused, 1))
        vn_surfaceMessage("Cannot skin such a set of curves. Please retry", VN_SEVERITY_ERROR);
}

static VN_NurbsSrf *finish(vn_NurbsSrfPtr srf, __VN_SkinningData *data)
{
    if (!srf) {
        refuse(data);
        return nullptr;
    }

    srf->vNoStep = std::max(data->STEP, 1);
    VN_knotsSrfReparametrization(srf.get());
    return srf.release();
}

VN_NurbsSrf *VN_skin2NurbsFarin(__VN_Model **sections, int count, __VN_SkinningData *data, int close)
{
    return count < 2 ? nullptr : finish(surfaceThrough(sectionsOf(sections, count), data, close != 0), data);
}

// Smoother surfaces near the sections: quadratic curves are fitted to the columns of a surface that passes through
// the sections

static vn_NurbsCrvPtr fittedColumn(const VN_NurbsSrf &srf, int column, bool steady)
{
    constexpr double tolerance = 0.5, corner = 60; // corner: degrees
    vn_NurbsCrvPtr curve(VN_nurbsCrvAllocate());
    if (curve)
        curve->points = VN_nurbsPointsAllocate(srf.vDir.noPoints);
    if (!curve || !curve->points || !vn_nurbsDirCopy(srf.vDir, &curve->dir))
        return nullptr;
    for (int row = 0; row < srf.vDir.noPoints; ++row)
        curve->points[row] = srf.points[row * srf.uDir.noPoints + column];

    curve->uniformity = VN_KNOTS_NON_UNIFORM;
    const vn_NurbsCrvPtr samples(VN_nurbsCrvConvertToLinear(curve.get()));
    const auto fit = steady ? &vn_fitNurbsCurveSteadily : &VN_fitNurbsCurve;
    return vn_NurbsCrvPtr(samples ? fit(samples.get(), /*order=*/3, tolerance, corner) : nullptr);
}

static vn_NurbsSrfPtr surfaceNear(const Sections &sections, const __VN_SkinningData *data)
{
    const vn_NurbsSrfPtr base = surfaceThrough(sections, data, /*close=*/false);
    Sections columns;
    for (int i = 0; base && i < base->uDir.noPoints; ++i) {
        vn_throwIfStopped();
        columns.add(fittedColumn(*base, i, data->ANY_SIZE));
    }
    if (!makeAlike(columns.curves))
        return nullptr;

    const VN_NurbsDir &across = columns.curves[0]->dir;
    vn_NurbsSrfPtr srf = surfaceFor(*sections.curves.back(), across.order, across.noPoints, /*closed=*/false);
    if (!srf)
        return nullptr;

    const int width = srf->uDir.noPoints;
    for (int i = 0; i < srf->noPoints; ++i)
        srf->points[i] = columns.curves[size_t(i % width)]->points[i / width];
    std::copy_n(across.knots, across.noKnots, srf->vDir.knots);
    srf->uniformity = base->uniformity;
    return srf;
}

static void scale(VN_NurbsPoint *points, int count, double factor)
{
    for (VN_NurbsPoint &point : std::span(points, size_t(count)))
        point = {point.x * factor, point.y * factor, point.z * factor, point.w, point.flags};
}

// The diagonal of the box around all control points
static double sizeOf(const Sections &sections)
{
    VN_Bound box = vn_emptyBound;
    for (const __VN_NurbsCrv *curve : sections.curves)
        for (int i = 0; i < curve->dir.noPoints; ++i)
            vn_include(&box, toFloat(vn_cartesian(curve->points[i])));
    return length(vn_highOf(box) - vn_lowOf(box));
}

// The tolerance of the fit is a length. It would flatten small skins, and give large ones thousands of polygons, so all
// are fitted at the same size.
VN_NurbsSrf *vn_skin2NurbsFitted(__VN_Model **models, int count, __VN_SkinningData *data)
{
    constexpr double usualSize = 20;
    const Sections sections = sectionsOf(models, count);
    const double size = data->ANY_SIZE && !sections.empty() ? sizeOf(sections) : usualSize,
                 factor = size > 0 ? usualSize / size : 1;
    for (__VN_NurbsCrv *curve : sections.curves)
        scale(curve->points, curve->dir.noPoints, factor);

    vn_NurbsSrfPtr srf = surfaceNear(sections, data);
    if (srf)
        scale(srf->points, srf->noPoints, 1 / factor);
    return count < 2 ? nullptr : finish(std::move(srf), data);
}
