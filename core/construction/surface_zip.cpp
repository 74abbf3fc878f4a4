/*
 * Lays a band of control points of one surface, the zipped one, onto points of another, its
 * support. A band is given by a picked point on each surface, flags for the directions, and the
 * extents on both sides of the picked points. vn_zipMove does the work: it checks the band against
 * the limits, carries the points over through a matrix and, for NURBS surfaces, takes over the
 * knot intervals and moves the trims along. The command calls it once and may store the band as a
 * relation; the update node calls it again for the stored bands. Since the picked points are
 * stored as indices, the bands must be adjusted whenever points are renumbered or a direction is
 * reversed.
 */
#include "core/construction/surface_zip.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "core/anim/updlist.h"
#include "core/construction/live_surface.h"
#include "core/construction/surface_of_curves.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldata.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/database/scenefile/stand_ins.h"
#include "core/deform/point_remap.h"
#include "core/geometry/nurbs/nurbs_edit.h"
#include "core/geometry/nurbs/nurbs_span.h"
#include "core/geometry/patch.h"
#include "core/geometry/point_flag.h"
#include "core/geometry/trim/composite.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/model/placement.h"
#include "core/system/alloc.h"
#include "core/system/errors.h"
#include "core/system/manipulation.h"

namespace
{
// The control points in one direction of a surface, and the picked one among them
struct Line {
    // The stride is the distance in the point array between neighbours in this direction.
    int count, stride;
    bool closed;
    int picked;
    bool turned; // the band counts in the opposite direction

    // Counts the steps that can be taken against the band's direction. With 5 points and point 1
    // picked, an open line has 1 step before and 3 after; turned, it has 3 before and 1 after. A
    // closed line has 4 on either side.
    int before() const { return closed ? count - 1 : turned ? count - 1 - picked : picked; }
    int after() const { return closed ? count - 1 : turned ? picked : count - 1 - picked; }
    // Gives an offset into the point array, so the offsets of a row and of a point add up to an
    // index. On a closed line of 5 points with 4 picked, 2 steps lead to 6, which wraps to point
    // 1.
    int at(int steps) const { return vn_wrapped(picked + (turned ? -steps : steps), count) * stride; }
};

// A surface with a picked point. `rows` leads from row to row, `points` from point to point of a row.
struct PickedSurface {
    __VN_Model *model = nullptr;
    void *geometry = nullptr; // null: no such point
    Line rows, points;

    PickedSurface(__VN_Model *model, void *surface, int index, int flag);
    bool isNurbs() const { return model->type == VN_MODELTYPE_NURBS_SURFACE; }
};
} // namespace

PickedSurface::PickedSurface(__VN_Model *model, void *surface, int index, int flag) : model(model)
{
    // The counts start at zero, so without a surface of a known type the range test below refuses
    // any index and the geometry stays null.
    Line u = {}, v = {};
    if (model->type == VN_MODELTYPE_PATCH && surface) {
        const auto *patch = static_cast<VN_Patch *>(surface);
        // In a patch, neighbours in v lie side by side and a step in u skips a whole line of them.
        // NURBS surfaces are stored the other way round, see below.
        u = {patch->uNbPoints, /*stride=*/patch->vNbPoints, patch->uClosed != 0, /*picked=*/0,
             /*turned=*/false};
        v = {patch->vNbPoints, /*stride=*/1, patch->vClosed != 0, /*picked=*/0, /*turned=*/false};
        if (!patch->points)
            return;
    } else if (isNurbs() && surface) {
        const auto *srf = static_cast<VN_NurbsSrf *>(surface);
        u = {srf->uDir.noPoints, /*stride=*/1, srf->uDir.closed != 0, /*picked=*/0, /*turned=*/false};
        v = {srf->vDir.noPoints, /*stride=*/srf->uDir.noPoints, srf->vDir.closed != 0, /*picked=*/0,
             /*turned=*/false};
        if (!vn_nurbsDirFilled(srf->uDir) || !vn_nurbsDirFilled(srf->vDir))
            return;
    }
    constexpr int known = VN_ZIP_ROWS_ALONG_V | VN_ZIP_ROWS_TURNED | VN_ZIP_POINTS_TURNED;
    // The product is taken in 64 bits so that large counts can't overflow. Unknown flag bits are
    // refused, too, rather than ignored.
    if (index < 0 || index >= int64_t(u.count) * v.count || (flag & ~known))
        return;

    // With 4 points in u and 3 in v, index 7 of a patch is u = 7 / 3 = 2 and v = 7 % 3 = 1. In a
    // NURBS surface of the same size it is u = 7 % 4 = 3 and v = 7 / 4 = 1.
    u.picked = index / u.stride % u.count;
    v.picked = index / v.stride % v.count;
    const bool alongV = flag & VN_ZIP_ROWS_ALONG_V;
    rows = alongV ? v : u;
    points = alongV ? u : v;
    rows.turned = flag & VN_ZIP_ROWS_TURNED;
    points.turned = flag & VN_ZIP_POINTS_TURNED;
    // Set last, so that each early return above leaves it null.
    geometry = surface;
}

// The support is used as it is shown, the zipped surface without its deformers.
static PickedSurface supportOf(__VN_Model *model, const VN_RelZipData &band)
{
    return PickedSurface(model, model->definition, band.supIndex, band.supFlag);
}

static PickedSurface zippedOf(__VN_Model *model, const VN_RelZipData &band)
{
    // The band is written into the current shape. A model without shapes gives a null surface,
    // which the constructor turns into "no such point".
    return PickedSurface(model, model->nbdef > 0 ? model->data[model->curdef] : nullptr, band.zipIndex,
                         band.zipFlag);
}

// ---- The limits of a band

bool vn_zipLimits(const __VN_Model *supportModel, const __VN_Model *zippedModel, const VN_RelZipData &band,
                  VN_RelZipData *limits)
{
    // The casts only serve the type of the member; nothing is written to the models here.
    const PickedSurface support = supportOf(const_cast<__VN_Model *>(supportModel), band);
    const PickedSurface zipped = zippedOf(const_cast<__VN_Model *>(zippedModel), band);
    if (!support.geometry || !zipped.geometry || supportModel->type != zippedModel->type)
        return false;

    // On a closed support, the band may go round several times.
    const auto room = [](const Line &own, const Line &below, int (Line::*side)() const) {
        // An open support ends the band where its own points end: with 3 steps left on the zipped
        // surface but 1 on the support, the limit is 1.
        return below.closed ? (own.*side)() : std::min((own.*side)(), (below.*side)());
    };
    *limits = band;
    // The picked points and flags stay those of the band; only the four extents become the largest
    // possible ones. Each is a limit for its side alone, so on a closed zipped surface two
    // opposite extents may still be too large together, which fits() tests.
    limits->rwDown = room(zipped.rows, support.rows, &Line::before);
    limits->rwUp = room(zipped.rows, support.rows, &Line::after);
    limits->ptDown = room(zipped.points, support.points, &Line::before);
    limits->ptUp = room(zipped.points, support.points, &Line::after);
    return true;
}

static bool fits(const VN_RelZipData &band, const VN_RelZipData &limits, const PickedSurface &zipped)
{
    const auto within = [](int extent, int limit) { return extent >= 0 && extent <= limit; };
    // A band covers down + up + 1 points. On a closed line of 6, extents 2 and 3 cover each point
    // once, but 3 and 3 would cover 7 and give one point two places. The support has no such test,
    // as its points are only read.
    const auto meetsItself = [](const Line &line, int down, int up) {
        return line.closed && down + up >= line.count;
    };
    return within(band.rwDown, limits.rwDown) && within(band.rwUp, limits.rwUp) &&
           within(band.ptDown, limits.ptDown) && within(band.ptUp, limits.ptUp) &&
           !meetsItself(zipped.rows, band.rwDown, band.rwUp) &&
           !meetsItself(zipped.points, band.ptDown, band.ptUp);
}

// ---- Points

template <class Number>
struct Homogeneous {
    Number x, y, z, w;
};

template <class Number>
static Homogeneous<Number> transformed(const Homogeneous<Number> &p, const double m[4][4])
{
    // Points are row vectors, with the translation in the last row of the matrix. It is multiplied
    // by w, so x, y and z are taken as already weighted: with w = 2, a translation by 5 adds 10 to
    // x and moves x / w by 5.
    const auto column = [&](int i) {
        return Number(p.x * m[0][i] + p.y * m[1][i] + p.z * m[2][i] + p.w * m[3][i]);
    };
    return {column(0), column(1), column(2), column(3)};
}

// Computes the matrix from the shown geometry of one model to the own space of the other.
static bool matrixBetween(const __VN_Model *from, const __VN_Model *to, double matrix[4][4])
{
    float inverse[4][4];
    // A matrix without an inverse leaves no way into the model's own space, so the band isn't
    // moved at all.
    if (!vn_placementInverse(to->gmat, inverse))
        return false;
    // Since points are row vectors, the matrix of the source stands on the left and is applied
    // first, then the inverse of the target's. The sums are kept in double, though the matrices
    // are float.
    for (int i = 0; i < 4; ++i)
        for (int j = 0; j < 4; ++j) {
            matrix[i][j] = 0;
            for (int k = 0; k < 4; ++k)
                matrix[i][j] += double(from->latdep->gmat[i][k]) * inverse[k][j];
        }
    return true;
}

// Returns whether any points have moved.
template <class Point>
static bool layBand(const VN_RelZipData &band, const PickedSurface &support, const Point *from,
                    const PickedSurface &zipped, Point *to, const double matrix[4][4])
{
    bool haveMoved = false;
    std::vector<Point> points; // read all before writing, in case both surfaces are the same geometry
    for (const bool write : {false, true}) {
        // Both passes run through the same loops in the same order, so the point read as number n
        // is the one written as number n.
        size_t next = 0;
        for (int row = -band.rwDown; row <= band.rwUp; ++row)
            for (int point = -band.ptDown; point <= band.ptUp; ++point) {
                if (!write) {
                    points.push_back(from[support.rows.at(row) + support.points.at(point)]);
                    continue;
                }
                const Point &source = points[next++];
                const auto position = transformed(
                    Homogeneous<decltype(source.x)>{source.x, source.y, source.z, source.w}, matrix);
                Point &target = to[zipped.rows.at(row) + zipped.points.at(point)];
                // The comparison is exact. Laying the same band again gives the same numbers, so
                // an update without a change reports none and spares the caller the rebuilding.
                // Only the coordinates are written; other members of the point, such as its flags,
                // stay.
                haveMoved |= target.x != position.x || target.y != position.y || target.z != position.z ||
                             target.w != position.w;
                target.x = position.x;
                target.y = position.y;
                target.z = position.z;
                target.w = position.w;
            }
    }
    return haveMoved;
}

// ---- Knots. Both surfaces have the same parameters along the seam only if the intervals between their knots are equal

namespace
{
struct KnotBand {
    int first, count; // the knot intervals that belong to the band's points
};
} // namespace

static KnotBand knotsUnder(const VN_NurbsDir &dir, const Line &line, int down, int up)
{
    // The band starts at its lowest index, which on a turned line lies on the "up" side. With
    // point 5 picked, 1 down, 2 up and order 4, it starts at 4, or at 3 if turned, and wants 1 + 2
    // + 4 - 1 = 6 intervals.
    const int first = vn_wrapped(line.picked - (line.turned ? up : down), line.count),
              wanted = down + up + dir.order - 1;
    // An open direction has no intervals beyond its last knot: with 10 knots and a start at 4,
    // just 5 are left. A closed one goes on from the beginning, but uses no interval twice.
    return {first, std::min(wanted, dir.closed ? dir.noKnots - 1 : dir.noKnots - 1 - first)};
}

// Returns the knots of `to` with the intervals of `from`. Empty: an open direction would have no range at one of its
// ends.
static std::vector<double> withIntervals(const VN_NurbsDir &from, KnotBand source, const VN_NurbsDir &to,
                                         KnotBand target, bool turned)
{
    // The work is done on intervals, not on knots, and the first knot keeps its value. If the gaps
    // of 0, 0, 1, 2 change from 0, 1, 1 to 0, 3, 1, the knots become 0, 0, 3, 4: those behind the
    // band shift, but keep their spacing.
    std::vector<double> gaps, knots = {to.knots[0]};
    for (int i = 0; i + 1 < to.noKnots; ++i)
        gaps.push_back(to.knots[i + 1] - to.knots[i]);
    for (int i = 0; i < std::min(source.count, target.count); ++i) {
        // If the surfaces run in opposite directions, the source is read from its end: with first
        // 2 and count 4, the intervals are 5, 4, 3, 2. The remainder takes a closed direction past
        // its last interval back to the first.
        const int interval = (source.first + (turned ? source.count - 1 - i : i)) % (from.noKnots - 1);
        gaps[size_t(target.first + i) % gaps.size()] = from.knots[interval + 1] - from.knots[interval];
    }
    for (const double gap : gaps)
        knots.push_back(knots.back() + gap);

    // The tested gaps are the first and the last one within the valid parameter range. A closed
    // direction is exempt from this test.
    const bool hasRange =
        gaps[size_t(vn_firstKnot(to))] >= NURBS_SAME && gaps[size_t(vn_lastKnot(to)) - 1] >= NURBS_SAME;
    return to.closed || hasRange ? knots : std::vector<double>();
}

namespace
{
struct ZipKnots {
    std::vector<double> u, v; // empty: they don't fit
};
} // namespace

static ZipKnots zipKnots(const VN_RelZipData &band, const PickedSurface &support, const PickedSurface &zipped)
{
    const auto *from = static_cast<VN_NurbsSrf *>(support.geometry),
               *to = static_cast<VN_NurbsSrf *>(zipped.geometry);
    const auto along = [&](bool rows, int down, int up) {
        const auto dirOf = [=](const VN_NurbsSrf *srf, int flag) -> const VN_NurbsDir & {
            // Rows lead along u unless the flag says v, and points along the other direction. The
            // flag is compared with what is asked for, so one expression serves both, and each
            // surface uses its own flag.
            return !(flag & VN_ZIP_ROWS_ALONG_V) == rows ? srf->uDir : srf->vDir;
        };
        const VN_NurbsDir &source = dirOf(from, band.supFlag), &target = dirOf(to, band.zipFlag);
        const Line &below = rows ? support.rows : support.points, &above = rows ? zipped.rows : zipped.points;
        // If both lines are turned, they run the same way again, so only a difference reverses the
        // intervals.
        return withIntervals(source, knotsUnder(source, below, down, up), target,
                             knotsUnder(target, above, down, up), below.turned != above.turned);
    };
    ZipKnots knots = {along(/*rows=*/true, band.rwDown, band.rwUp),
                      along(/*rows=*/false, band.ptDown, band.ptUp)};
    // The results were made in the order rows, points, which is u, v only while the rows of the
    // zipped surface lead along u.
    if (band.zipFlag & VN_ZIP_ROWS_ALONG_V)
        std::swap(knots.u, knots.v);
    return knots;
}

// Returns the new value of a parameter that has moved with its knots.
static double parameterNow(double t, const std::vector<double> &before, const VN_NurbsDir &now)
{
    const size_t last = before.size() - 1;
    // Finds the interval that contains t. The clamp keeps the index within the existing intervals,
    // so parameters outside the knots use the first or last one.
    size_t i = size_t(std::upper_bound(before.begin(), before.end(), t) - before.begin());
    i = std::clamp<size_t>(i, 1, last) - 1;
    // Empty intervals have no fraction to measure, so go back to one that has a length. With knots
    // 0, 0, 1, 1 and t = 1, the search gives interval 2, which is empty; interval 1 then gives
    // fraction 1, and t lands on the new knot 2.
    while (i > 0 && before[i + 1] <= before[i])
        --i;
    const double gap = before[i + 1] - before[i], fraction = gap > 0 ? (t - before[i]) / gap : 0;
    return now.knots[i] + fraction * (now.knots[i + 1] - now.knots[i]);
}

// Returns whether any knots have changed.
static bool setKnots(const std::vector<double> &knots, VN_NurbsDir *dir)
{
    // Knots summed up from their gaps can differ from the stored ones by rounding. Without this
    // tolerance, an unchanged surface could count as changed at each update.
    const auto isSame = [](double a, double b) { return std::fabs(a - b) <= 1e-12 * std::fabs(a); };
    // Knots that don't fit come as an empty vector, and the direction keeps its own.
    if (knots.empty() || std::equal(knots.begin(), knots.end(), dir->knots, isSame))
        return false;
    std::copy(knots.begin(), knots.end(), dir->knots);
    vn_nurbsDirSetRange(dir);
    return true;
}

// Trims and projected curves keep their places on the surface.
static bool layKnots(const ZipKnots &knots, VN_NurbsSrf *srf)
{
    // The old knots are copied before setKnots overwrites them, since parameterNow needs both the
    // old and the new ones.
    const std::vector<double> u(srf->uDir.knots, srf->uDir.knots + srf->uDir.noKnots);
    const std::vector<double> v(srf->vDir.knots, srf->vDir.knots + srf->vDir.noKnots);
    const bool uChanged = setKnots(knots.u, &srf->uDir), vChanged = setKnots(knots.v, &srf->vDir);
    if (!uChanged && !vChanged)
        return false;

    // A point on a curve keeps its fraction within its knot interval, in u and v separately. If
    // only one direction has changed, the other one maps a parameter to itself, apart from
    // rounding.
    const auto follow = [&](VN_NurbsCompCrv **curves, int count) {
        for (int i = 0; i < count; ++i)
            vn_nurbsCompMove(curves[i], [&](double atU, double atV) {
                return VN_Dpoint2D{parameterNow(atU, u, srf->uDir), parameterNow(atV, v, srf->vDir)};
            });
    };
    follow(srf->trims, srf->noTrims);
    follow(srf->projs, srf->noProjs);
    return true;
}

// ---- Moving a band

bool vn_zipMove(__VN_Model *supportModel, __VN_Model *zippedModel, const VN_RelZipData &band, bool mustFit)
{
    VN_RelZipData limits;
    double matrix[4][4];
    if (supportModel == zippedModel || !vn_zipLimits(supportModel, zippedModel, band, &limits))
        return false;
    const PickedSurface support = supportOf(supportModel, band), zipped = zippedOf(zippedModel, band);
    // The tests come before the first write, so a refused band leaves the zipped surface as it
    // was.
    if (!fits(band, limits, zipped) || !matrixBetween(supportModel, zippedModel, matrix))
        return false;

    bool hasChanged;
    if (zipped.isNurbs()) {
        const auto *from = static_cast<VN_NurbsSrf *>(support.geometry);
        auto *to = static_cast<VN_NurbsSrf *>(zipped.geometry);
        const ZipKnots knots = zipKnots(band, support, zipped);
        // A new zip is refused if the knots can't be taken over. An update goes on without them:
        // the points still follow, and the direction concerned keeps its knots.
        if (mustFit && (knots.u.empty() || knots.v.empty()))
            return false;
        hasChanged = layBand(band, support, from->points, zipped, to->points, matrix);
        // Written with |= because a short-circuiting || would skip the knots whenever points have
        // moved.
        hasChanged |= layKnots(knots, to);
        if (hasChanged) {
            // These are derived from the points and knots, so they are stale now.
            VN_nurbsSrfDisposeLines(to);
            vn_nurbsSrfDropBezierPatches(to);
        }
    } else {
        const auto *from = static_cast<VN_Patch *>(support.geometry);
        auto *to = static_cast<VN_Patch *>(zipped.geometry);
        hasChanged = layBand(band, support, from->points, zipped, to->points, matrix);
        if (hasChanged) {
            to->subdivDone = 0;
            VN_patchComputeSurface(to);
        }
    }
    // The result tells whether the band could be laid, not whether anything moved; an unchanged
    // surface returns true without being drawn anew.
    if (hasChanged)
        vn_surfaceChanged(zippedModel);
    return true;
}

// ---- The relations

namespace
{
struct Zip {
    __VN_Model *support, *zipped;
    VN_ARelation *relation; // the one that has the data

    // This is a reference to the stored data: writing to it changes the relation, and it is
    // invalid once the relation has been removed.
    VN_RelZipData &band() const { return *static_cast<VN_RelZipData *>(relation->data); }
};
} // namespace

static __VN_Model *modelAt(const VN_ARelation &relation)
{
    const __VN_Elem *elem = vn_elementAt(vn_currentDict(), relation);
    return vn_modelOf(elem);
}

// Returns the zips of a surface to its supports, the oldest first.
static std::vector<Zip> zipsOf(__VN_Model *zipped)
{
    std::vector<Zip> zips;
    const __VN_Elem *elem = vn_elementOf(zipped);
    // An element may have fewer groups than this one, and reading the group would then go past the
    // end of the array.
    if (!elem || elem->forward.nbGroups <= VN_RELGR_GEOM)
        return zips;
    const VN_RelList &group = elem->forward.groups[VN_RELGR_GEOM];
    for (VN_ARelation &each : vn_relations(group))
        if (each.id == VN_REL_SURFACE_ZIP && each.data)
            if (__VN_Model *support = modelAt(each))
                zips.push_back({support, zipped, &each});
    return zips;
}

// Returns these zips, and those of which the model is the support.
static std::vector<Zip> allZipsOf(__VN_Model *model)
{
    std::vector<Zip> zips = zipsOf(model);
    __VN_Elem *elem = vn_elementOf(model);
    if (!elem)
        return zips;
    std::vector<__VN_Elem *> others =
        vn_relationSources(vn_currentDict(), elem, VN_RELGR_GEOM, VN_REL_SURFACE_ZIP, chapters::models);
    // A surface with two zips to this support may be listed twice, and each entry would add both
    // zips. The order by address serves only to bring equal entries together.
    std::sort(others.begin(), others.end());
    others.erase(std::unique(others.begin(), others.end()), others.end());
    // Such a surface may have zips to other supports as well, so filter them by the support.
    for (const __VN_Elem *other : others)
        for (const Zip &zip : zipsOf(vn_modelOf(other)))
            if (zip.support == model)
                zips.push_back(zip);
    return zips;
}

bool vn_surfaceIsZipped(const __VN_Model *model)
{
    const bool canBe = model->type == VN_MODELTYPE_PATCH || model->type == VN_MODELTYPE_NURBS_SURFACE;
    const __VN_Elem *elem = canBe ? vn_elementOf(model) : nullptr;
    // The relation leads from the zipped surface to its support, so look forward for the first
    // role and backward for the second.
    return elem && (vn_relCheck(&elem->forward, VN_RELGR_GEOM, VN_REL_SURFACE_ZIP) >= 0 ||
                    vn_relCheck(&elem->backward, VN_RELGR_GEOM, VN_REL_SURFACE_ZIP) >= 0);
}

// Older versions find the points of a zip by these marks, also in files.
void vn_zipMarkPoints(__VN_Model *model)
{
    const std::vector<Zip> zips = allZipsOf(model);
    // Only the picked point of a zip is marked, not its whole band. A surface can be zipped in one
    // relation and the support in another, so both roles are checked.
    const auto isZipped = [&](int index) {
        return std::any_of(zips.begin(), zips.end(), [=](const Zip &zip) {
            return (zip.zipped == model && zip.band().zipIndex == index) ||
                   (zip.support == model && zip.band().supIndex == index);
        });
    };
    const auto mark = [&](auto &flags, int bit, int index) {
        using Flags = std::remove_reference_t<decltype(flags)>;
        // The bit is cleared as well as set, so marks of ended zips vanish when the function runs
        // again.
        flags = Flags(isZipped(index) ? flags | bit : flags & ~bit);
    };
    for (int i = 0; i < model->nbdef; ++i)
        if (model->type == VN_MODELTYPE_PATCH) {
            auto *patch = static_cast<VN_Patch *>(model->data[i]);
            for (int k = 0; patch->pointFlags && k < patch->uNbPoints * patch->vNbPoints; ++k)
                mark(patch->pointFlags[k], VN_POINT_ZIPPED, k);
        } else if (model->type == VN_MODELTYPE_NURBS_SURFACE) {
            auto *srf = static_cast<VN_NurbsSrf *>(model->data[i]);
            for (int k = 0; k < srf->noPoints; ++k)
                mark(srf->points[k].flags, VN_NURBSPT_ZIP_MARK, k);
        }
}

// Ends one zip. Relations between the same two surfaces can only end together, so the other zips are made anew.
static void endZip(const Zip ended)
{
    // The bands are copied by value, because the removal below takes the relations and their data
    // with it. After that, only the two models in `ended` may be used.
    std::vector<VN_RelZipData> kept;
    for (const Zip &zip : zipsOf(ended.zipped))
        if (zip.support == ended.support && zip.relation != ended.relation)
            kept.push_back(zip.band());
    VN_elemdictRemoveRelationPair(vn_currentDict(), &VN_RD, vn_edModelIndex(ended.zipped),
                                  vn_edModelIndex(ended.support), VN_REL_SURFACE_ZIP, /*rule=*/1);
    for (const VN_RelZipData &band : kept)
        if (auto *data = static_cast<VN_RelZipData *>(VN_calloc(1, sizeof(VN_RelZipData)))) {
            *data = band;
            vn_edModelSetZip(ended.zipped, ended.support, data);
        }
    vn_zipMarkPoints(ended.zipped);
    vn_zipMarkPoints(ended.support);
}

// ---- Renumbered points

void vn_zipsFollow(__VN_Model *model, const vn_Renumbering &numbers)
{
    if (!vn_surfaceIsZipped(model))
        return;

    // Returns a reference, so the assignment below writes the new number into the stored relation.
    const auto indexOf = [=](const Zip &zip) -> int32_t & {
        return zip.zipped == model ? zip.band().zipIndex : zip.band().supIndex;
    };
    std::vector<Zip> zips = allZipsOf(model);
    // All indices are renumbered before any zip ends. Thus each is renumbered just once, and the
    // bands that endZip makes anew already carry their new numbers. A negative number means that
    // the point is gone.
    for (const Zip &zip : zips)
        indexOf(zip) = numbers(indexOf(zip));

    // Ending a zip may replace the relations of others, so find the zips anew each time.
    const auto hasLostPoint = [=](const Zip &zip) { return indexOf(zip) < 0; };
    // Each round removes one zip with a lost point, so the loop comes to an end.
    for (auto ended = std::find_if(zips.begin(), zips.end(), hasLostPoint); ended != zips.end();
         ended = std::find_if(zips.begin(), zips.end(), hasLostPoint)) {
        vn_surfaceMessage(ended->zipped == model ? "Relation deleted: a zipped point is gone."
                                                 : "Relation deleted: a supported point is gone.",
                          VN_SEVERITY_WARNING);
        endZip(*ended);
        zips = allZipsOf(model);
    }
    // Needed even if no zip has ended, since the marks must move to the new indices.
    vn_zipMarkPoints(model);
}

void vn_zipsFollowReversal(__VN_Model *model, bool inU)
{
    for (const Zip &zip : allZipsOf(model)) {
        int32_t &flag = zip.zipped == model ? zip.band().zipFlag : zip.band().supFlag;
        // Reversing u turns the rows if they lead along u, otherwise the points; v is the reverse
        // case. The bit is toggled, so a second reversal restores it. The picked index isn't
        // touched here.
        flag ^= !(flag & VN_ZIP_ROWS_ALONG_V) == inU ? VN_ZIP_ROWS_TURNED : VN_ZIP_POINTS_TURNED;
    }
}

// ---- The command

bool vn_zipSurfaces(__VN_Model *support, __VN_Model *zipped, const VN_RelZipData &band)
{
    // The band is laid first, so one that doesn't fit leaves no relation behind.
    if (!vn_zipMove(support, zipped, band, /*mustFit=*/true))
        return false;

    // With a relation, each update copies the support's knot intervals, so clamp the knots only without one.
    const bool isFollowing = VN_glbManip.modellingRelation != 0;
    if (zipped->type == VN_MODELTYPE_NURBS_SURFACE && !isFollowing) {
        auto *srf = static_cast<VN_NurbsSrf *>(zipped->data[zipped->curdef]);
        vn_nurbsSrfClamp(srf, VN_NURBS_U);
        vn_nurbsSrfClamp(srf, VN_NURBS_V);
        // vn_zipMove has reported its own change, but clamping has altered the surface since.
        vn_surfaceChanged(zipped);
    }
    if (!isFollowing)
        return true;

    // A point can't have two places.
    const auto isReplaced = [&](const Zip &zip) { return zip.band().zipIndex == band.zipIndex; };
    // Zips are compared by their picked point alone. Bands that merely overlap elsewhere can
    // coexist, and the one laid last determines the shared points.
    std::vector<Zip> zips = zipsOf(zipped);
    if (const auto older = std::find_if(zips.begin(), zips.end(), isReplaced); older != zips.end())
        endZip(*older);
    if (auto *data = static_cast<VN_RelZipData *>(VN_calloc(1, sizeof(VN_RelZipData)))) {
        *data = band;
        vn_edModelSetZip(zipped, support, data);
    }
    vn_zipMarkPoints(support);
    vn_zipMarkPoints(zipped);
    vn_rememberSurface(zipped);
    return true;
}

// ---- Following. One node updates all zips of a surface

void VN_zipUpdate(VN_UpdNode *node, float)
{
    __VN_Model *model = vn_modelOf(node);
    for (const Zip &zip : model ? zipsOf(model) : std::vector<Zip>()) {
        // These conditions may pass, so the zip is left out of this update but its relation stays.
        if (!zip.relation->active || !zip.support->definition || vn_isStandIn(zip.support) ||
            vn_isStandIn(model))
            continue;
        const bool isSurface =
            zip.support->type == VN_MODELTYPE_PATCH || zip.support->type == VN_MODELTYPE_NURBS_SURFACE;
        if (isSurface && zip.support->type == model->type) {
            // The result isn't used: a band that no longer fits leaves the surface as it is and
            // keeps its relation.
            vn_zipMove(zip.support, model, zip.band(), /*mustFit=*/false);
            continue;
        }
        vn_surfaceMessage("Your relation has been deleted.", VN_SEVERITY_WARNING);
        // This ends the zips to that support, and other entries of the list may refer to them, so
        // return at once instead of going on with the loop.
        return vn_surfaceForgetCurve(zip.support, VN_REL_SURFACE_ZIP);
    }
}
