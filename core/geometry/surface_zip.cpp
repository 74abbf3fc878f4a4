/*
 * Lays a band of control points of one surface, the zipped one, onto those of another of the same
 * type, the support, so that they coincide in space. vn_zipMove does the work: it checks the band
 * against vn_zipLimits, then carries over the points and, for NURBS, the intervals between the
 * knots. vn_zipSurfaces calls it first and may store the band as a relation, which VN_zipUpdate
 * then repeats. The band holds plain indices, so an edit that reorders points needs
 * VN_patchZipSetFlag before it and VN_patchZipUpdateIndex after it, to find the marked point
 * again.
 */
#include "core/geometry/surface_zip.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "core/anim/updlist.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldata.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/database/settings.h"
#include "core/geometry/nurbs/nurbs_edit.h"
#include "core/geometry/nurbs/nurbs_span.h"
#include "core/geometry/patch.h"
#include "core/geometry/surface_of_curves.h"
#include "core/geometry/trim/composite.h"
#include "core/model/current_scene.h"
#include "core/model/model.h"
#include "core/model/placement.h"
#include "core/system/alloc.h"
#include "core/system/errors.h"
#include "core/system/matrix.h"

namespace
{
// Control points along one direction of a surface, and the picked one among them
struct Line {
    // stride is the distance in the point array between neighbours on this line.
    int count, stride;
    bool closed;
    int picked;

    // Steps available on either side of the picked point. With 5 points and point 1 picked, an
    // open line has 1 before and 3 after. A closed one has 4 each way, as it goes round through
    // its end.
    int before() const { return closed ? count - 1 : picked; }
    int after() const { return closed ? count - 1 : count - 1 - picked; }
    // Array offset of the point that many steps away, negative ones going backwards. On a closed
    // line of 5 with point 4 picked, 2 steps lead to point 1. The offsets of a row and of a point
    // add up to an index.
    int at(int steps) const { return vn_wrapped(picked + steps, count) * stride; }
};

// A surface with a picked point. Its rows follow each other along `rows`, their points along `points`
struct Side {
    __VN_Model *model = nullptr;
    void *geometry = nullptr; // null: no such point
    // Set only together with geometry, so test that before reading them.
    Line rows, points;

    Side(__VN_Model *whose, void *surface, int index, int flag);
    bool isNurbs() const { return model->type == VN_MODELTYPE_NURBS_SURFACE; }
};
} // namespace

Side::Side(__VN_Model *whose, void *surface, int index, int flag) : model(whose)
{
    // Lines left empty have a count of 0, so a null surface or another type of model fails the
    // index test below and geometry stays null.
    Line u = {}, v = {};
    if (model->type == VN_MODELTYPE_PATCH && surface) {
        const auto *patch = static_cast<VN_Patch *>(surface);
        // A patch stores its points with v running fastest, a NURBS surface with u. With 4 points
        // along u and 5 along v, index 13 is u 2, v 3 in a patch, but u 1, v 3 in a NURBS surface.
        u = {patch->uNbPoints, patch->vNbPoints, patch->uClosed != 0, 0};
        v = {patch->vNbPoints, 1, patch->vClosed != 0, 0};
        if (!patch->points)
            return;
    } else if (isNurbs() && surface) {
        const auto *srf = static_cast<VN_NurbsSrf *>(surface);
        u = {srf->uDir.noPoints, 1, srf->uDir.closed != 0, 0};
        v = {srf->vDir.noPoints, srf->uDir.noPoints, srf->vDir.closed != 0, 0};
        if (!vn_nurbsDirFilled(srf->uDir) || !vn_nurbsDirFilled(srf->vDir))
            return;
    }
    if (index < 0 || index >= int64_t(u.count) * v.count || (flag != 0 && flag != 1))
        return;

    u.picked = index / u.stride % u.count;
    v.picked = index / v.stride % v.count;
    // Flag 0 makes the rows follow each other along u, flag 1 along v.
    rows = flag == 0 ? u : v;
    points = flag == 0 ? v : u;
    geometry = surface;
}

// The support as it is shown, and the zipped surface before its deformers
static Side supportOf(__VN_Model *model, const VN_RelZipData &band)
{
    return Side(model, model->definition, band.supIndex, band.supFlag);
}

static Side zippedOf(__VN_Model *model, const VN_RelZipData &band)
{
    return Side(model, model->nbdef > 0 ? model->data[model->curdef] : nullptr, band.zipIndex, band.zipFlag);
}

// ---- How far it may go

int vn_zipLimits(const __VN_Model *supportModel, const __VN_Model *zippedModel, const VN_RelZipData &band,
                 VN_RelZipData *limits)
{
    // The casts are needed because a Side holds a model that can be written to. Nothing is changed
    // here.
    const Side support = supportOf(const_cast<__VN_Model *>(supportModel), band);
    const Side zipped = zippedOf(const_cast<__VN_Model *>(zippedModel), band);
    if (!support.geometry || !zipped.geometry || supportModel->type != zippedModel->type)
        return 0;

    // A closed support goes round as often as need be.
    const auto room = [](const Line &own, const Line &below, int (Line::*side)() const) {
        // An open support limits the band as well. If the zipped line has 2 points before and 3
        // after the picked one, and the support 1 and 2, the room is 1 and 2. With a closed
        // support it is 2 and 3.
        return below.closed ? (own.*side)() : std::min((own.*side)(), (below.*side)());
    };
    *limits = band;
    limits->rwDown = room(zipped.rows, support.rows, &Line::before);
    limits->rwUp = room(zipped.rows, support.rows, &Line::after);
    limits->ptDown = room(zipped.points, support.points, &Line::before);
    limits->ptUp = room(zipped.points, support.points, &Line::after);
    return 1;
}

static bool fits(const VN_RelZipData &band, const VN_RelZipData &limits, const Side &zipped)
{
    const auto within = [](int extent, int limit) { return extent >= 0 && extent <= limit; };
    // A band covers down + up + 1 points. On a closed line of 6, 3 down and 2 up cover each point
    // once, but 3 and 3 would lay two places on the same point. The limits alone don't prevent
    // this, as they may allow 5 each way.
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
static Homogeneous<Number> times(const Homogeneous<Number> &p, const double m[4][4])
{
    // The point is a row vector, so the translation is in the last row of the matrix and is scaled
    // by w. The sum is formed in double and only then narrowed to the type of the point.
    const auto column = [&](int i) {
        return Number(p.x * m[0][i] + p.y * m[1][i] + p.z * m[2][i] + p.w * m[3][i]);
    };
    return {column(0), column(1), column(2), column(3)};
}

// Between the places where two models show their points
static bool spaceBetween(const __VN_Model *from, const __VN_Model *to, double matrix[4][4])
{
    float inverse[4][4];
    // Fails when the placement of the zipped model can't be inverted. The matrix is then left
    // unset.
    if (!vn_placementInverse(to->gmat, inverse))
        return false;
    for (int i = 0; i < 4; ++i)
        for (int j = 0; j < 4; ++j) {
            matrix[i][j] = 0;
            // With row vectors the left factor acts first: out of the support's space, then into
            // that of the zipped model.
            for (int k = 0; k < 4; ++k)
                matrix[i][j] += double(from->latdep->gmat[i][k]) * inverse[k][j];
        }
    return true;
}

// True: some have moved
template <class Point>
static bool layBand(const VN_RelZipData &band, const Side &support, const Point *from, const Side &zipped,
                    Point *to, const double matrix[4][4])
{
    bool moved = false;
    std::vector<Point> places; // first all, as a surface may be zipped to what it lies on itself
    for (const bool write : {false, true}) {
        // Both passes must run through rows and points in the same order, since next pairs the
        // places with their targets merely by counting.
        size_t next = 0;
        for (int row = -band.rwDown; row <= band.rwUp; ++row)
            for (int point = -band.ptDown; point <= band.ptUp; ++point) {
                if (!write) {
                    places.push_back(from[support.rows.at(row) + support.points.at(point)]);
                    continue;
                }
                const Point &source = places[next++];
                const auto place =
                    times(Homogeneous<decltype(source.x)>{source.x, source.y, source.z, source.w}, matrix);
                Point &target = to[zipped.rows.at(row) + zipped.points.at(point)];
                // The comparison is exact and in the precision of the stored point. Laying an
                // unchanged support again gives the same numbers, so a repeated update reports no
                // move and causes no rebuild.
                moved |=
                    target.x != place.x || target.y != place.y || target.z != place.z || target.w != place.w;
                target.x = place.x;
                target.y = place.y;
                target.z = place.z;
                target.w = place.w;
            }
    }
    return moved;
}

// ---- Knots. Both surfaces have the same parameters along the seam only if the intervals between their knots are equal

namespace
{
struct KnotBand {
    int first, count; // intervals under the band's points
};
} // namespace

static KnotBand knotsUnder(const VN_NurbsDir &dir, const Line &line, int down, int up)
{
    const int first = vn_wrapped(line.picked - down, line.count), wanted = down + up + dir.order - 1;
    // A closed direction may run on past its last knot, through each interval once at most. An
    // open one ends at its last interval.
    return {first, std::min(wanted, dir.closed ? dir.noKnots - 1 : dir.noKnots - 1 - first)};
}

// None: an open direction would have no range at one of its ends
static std::vector<double> withIntervals(const VN_NurbsDir &from, KnotBand source, const VN_NurbsDir &to,
                                         KnotBand target)
{
    // Works on the intervals, not the knots: those under the band are replaced, and the sums start
    // again from the first knot of the target. If the middle interval of 0, 1, 2, 3 becomes 2
    // wide, the knots are 0, 1, 3, 4, so all behind the band shift along.
    std::vector<double> gaps, knots = {to.knots[0]};
    for (int i = 0; i + 1 < to.noKnots; ++i)
        gaps.push_back(to.knots[i + 1] - to.knots[i]);
    // The two directions may differ in order and thus in the number of intervals, so only as many
    // as both have are copied.
    for (int i = 0; i < std::min(source.count, target.count); ++i) {
        const int at = (source.first + i) % (from.noKnots - 1);
        gaps[size_t(target.first + i) % gaps.size()] = from.knots[at + 1] - from.knots[at];
    }
    for (const double gap : gaps)
        knots.push_back(knots.back() + gap);

    // Looks at the first and the last interval of the range in use. If either has shrunk to
    // nothing, an open direction gets an empty result, which callers take as a refusal.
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

static ZipKnots zipKnots(const VN_RelZipData &band, const Side &support, const Side &zipped)
{
    const auto *from = static_cast<VN_NurbsSrf *>(support.geometry),
               *to = static_cast<VN_NurbsSrf *>(zipped.geometry);
    // Picks u or v separately for each surface, as the rows of one may run along u while those of
    // the other run along v. With flag 1, the rows are along v and the points along u.
    const auto along = [&](bool rows, int down, int up) {
        const VN_NurbsDir &source = (band.supFlag == 0) == rows ? from->uDir : from->vDir;
        const VN_NurbsDir &target = (band.zipFlag == 0) == rows ? to->uDir : to->vDir;
        return withIntervals(source, knotsUnder(source, rows ? support.rows : support.points, down, up),
                             target, knotsUnder(target, rows ? zipped.rows : zipped.points, down, up));
    };
    ZipKnots knots = {along(true, band.rwDown, band.rwUp), along(false, band.ptDown, band.ptUp)};
    // Up to here u holds the knots along the rows. With flag 1 the rows follow v, so the two
    // change places.
    if (band.zipFlag != 0)
        std::swap(knots.u, knots.v);
    return knots;
}

// Where a parameter has gone to with its knots
static double placeNow(double t, const std::vector<double> &before, const VN_NurbsDir &now)
{
    const size_t last = before.size() - 1;
    // Finds the interval that holds t, keeps its index between 0 and last - 1, then steps back
    // over intervals of no width. With knots 0, 0, 1, 1 and t = 1 it ends at the one from 0 to 1,
    // at its far end.
    size_t i = size_t(std::upper_bound(before.begin(), before.end(), t) - before.begin());
    i = std::clamp<size_t>(i, 1, last) - 1;
    while (i > 0 && before[i + 1] <= before[i])
        --i;
    // The share of the interval is kept: if the knots 0, 1, 2 have become 0, 3, 4, then 0.5 goes
    // to 1.5.
    const double gap = before[i + 1] - before[i], part = gap > 0 ? (t - before[i]) / gap : 0;
    return now.knots[i] + part * (now.knots[i + 1] - now.knots[i]);
}

// True: some have changed
static bool takeKnots(const std::vector<double> &knots, VN_NurbsDir *dir)
{
    // Knots that were summed up from intervals can differ in their last digits. Without the
    // tolerance, an update with nothing new could count as a change. A knot at 0 has to match
    // exactly.
    const auto isSame = [](double a, double b) { return std::fabs(a - b) <= 1e-12 * std::fabs(a); };
    if (knots.empty() || std::equal(knots.begin(), knots.end(), dir->knots, isSame))
        return false;
    std::copy(knots.begin(), knots.end(), dir->knots);
    // Has to follow the copy, as the range is set from the new knots.
    vn_nurbsDirSetRange(dir);
    return true;
}

// What is drawn on the surface stays where it is on it.
static bool layKnots(const ZipKnots &knots, VN_NurbsSrf *srf)
{
    // placeNow needs the knots from before and after, so the old ones are copied before takeKnots
    // overwrites them.
    const std::vector<double> u(srf->uDir.knots, srf->uDir.knots + srf->uDir.noKnots);
    const std::vector<double> v(srf->vDir.knots, srf->vDir.knots + srf->vDir.noKnots);
    // Two separate calls, so that v is taken over even if u has changed already.
    const bool uChanged = takeKnots(knots.u, &srf->uDir), vChanged = takeKnots(knots.v, &srf->vDir);
    if (!uChanged && !vChanged)
        return false;

    const auto follow = [&](VN_NurbsCompCrv **curves, int count) {
        for (int i = 0; i < count; ++i)
            vn_nurbsCompMove(curves[i], [&](double atU, double atV) {
                return VN_Dpoint2D{placeNow(atU, u, srf->uDir), placeNow(atV, v, srf->vDir)};
            });
    };
    follow(srf->trims, srf->noTrims);
    follow(srf->projs, srf->noProjs);
    return true;
}

// ---- All of it

int vn_zipMove(__VN_Model *supportModel, __VN_Model *zippedModel, const VN_RelZipData &band, int mustFit)
{
    VN_RelZipData limits;
    double matrix[4][4];
    // A result of 0 means that nothing has been touched, as all the tests come before the first
    // write. 1 means that the band lies in place, even if nothing had to move.
    if (supportModel == zippedModel || !vn_zipLimits(supportModel, zippedModel, band, &limits))
        return 0;
    const Side support = supportOf(supportModel, band), zipped = zippedOf(zippedModel, band);
    if (!fits(band, limits, zipped) || !spaceBetween(supportModel, zippedModel, matrix))
        return 0;

    bool changed;
    if (zipped.isNurbs()) {
        const auto *from = static_cast<VN_NurbsSrf *>(support.geometry);
        auto *to = static_cast<VN_NurbsSrf *>(zipped.geometry);
        const ZipKnots knots = zipKnots(band, support, zipped);
        // Without mustFit the points are still laid, and a direction whose knots don't fit keeps
        // its own.
        if (mustFit && (knots.u.empty() || knots.v.empty()))
            return 0;
        changed = layBand(band, support, from->points, zipped, to->points, matrix);
        changed |= layKnots(knots, to);
        if (changed) {
            // These were made from the old points and knots.
            VN_nurbsSrfDisposeLines(to);
            vn_nurbsSrfDropBezierPatches(to);
        }
    } else {
        const auto *from = static_cast<VN_Patch *>(support.geometry);
        auto *to = static_cast<VN_Patch *>(zipped.geometry);
        changed = layBand(band, support, from->points, zipped, to->points, matrix);
        if (changed) {
            to->subdivDone = 0;
            VN_patchComputeSurface(to, 0);
        }
    }
    if (changed)
        vn_surfaceIsNew(zippedModel);
    return 1;
}

// ---- Marks, by which a zip finds its points after others were put in, taken out or reordered

static void markPoint(__VN_Model *model, int index, bool on)
{
    // Works for flags of any integer width: the operators widen them to int or more, and the cast
    // brings them back.
    const auto set = [=](auto &flags, auto bit) {
        using Flags = std::remove_reference_t<decltype(flags)>;
        flags = Flags(on ? flags | bit : flags & ~bit);
    };
    // The copy that is deformed has them from here.
    for (int i = 0; i < model->nbdef; ++i)
        if (model->type == VN_MODELTYPE_PATCH) {
            const auto *patch = static_cast<VN_Patch *>(model->data[i]);
            if (patch->pointFlags && index >= 0 && index < patch->uNbPoints * patch->vNbPoints)
                set(patch->pointFlags[index], 0x2);
        } else if (model->type == VN_MODELTYPE_NURBS_SURFACE) {
            const auto *srf = static_cast<VN_NurbsSrf *>(model->data[i]);
            if (srf->points && index >= 0 && index < srf->noPoints)
                set(srf->points[index].flags, VN_NURBSPT_ZIP_MARK);
        }
}

static int findMark(const __VN_Model *model)
{
    if (model->nbdef > 0 && model->type == VN_MODELTYPE_PATCH) {
        // Definition 0 is enough, as markPoint marks each of them. If several points are marked,
        // the lowest index wins.
        const auto *patch = static_cast<VN_Patch *>(model->data[0]);
        for (int i = 0; patch->pointFlags && i < patch->uNbPoints * patch->vNbPoints; ++i)
            if (patch->pointFlags[i] & 0x2)
                return i;
    } else if (model->nbdef > 0 && model->type == VN_MODELTYPE_NURBS_SURFACE) {
        const auto *srf = static_cast<VN_NurbsSrf *>(model->data[0]);
        for (int i = 0; i < srf->noPoints; ++i)
            if (srf->points[i].flags & VN_NURBSPT_ZIP_MARK)
                return i;
    }
    return -1;
}

namespace
{
// The zip that a model takes part in, first as a support
struct Zip {
    VN_RelZipData *band = nullptr; // null: there is none that acts
    bool isSupport = false;
    __VN_Model *partner = nullptr;

    // References into the band of the relation itself: assigning to one updates what VN_zipUpdate
    // will read. Valid only while band isn't null.
    int32_t &ownIndex() const { return isSupport ? band->supIndex : band->zipIndex; }
    int32_t &otherIndex() const { return isSupport ? band->zipIndex : band->supIndex; }
};
} // namespace

static const VN_ARelation *zipRelation(const VN_Relations &side)
{
    const int at = vn_relCheck(&side, VN_RELGR_GEOM, VN_REL_SURFACE_ZIP);
    return at < 0 ? nullptr : side.groups[VN_RELGR_GEOM].rels[at];
}

static Zip findZip(__VN_Model *model)
{
    Zip zip;
    VN_ElemDict *dict = vn_currentDict();
    const __VN_Elem *elem = dict ? VN_edGetElemFromModel(model, nullptr) : nullptr;
    // The band is stored with the forward relation of the zipped element. A support has only the
    // backward one, which leads to the zipped element, and the band is fetched from there.
    const VN_ARelation *zipped = elem ? zipRelation(elem->backward) : nullptr;
    zip.isSupport = zipped != nullptr;
    const __VN_Elem *other = zipped ? VN_elemdictGetElem(dict, zipped->chapter, zipped->elem) : elem;
    const VN_ARelation *relation = other ? zipRelation(other->forward) : nullptr;
    if (!relation || !relation->active)
        return zip;

    // For a support the partner is the zipped model just found. For a zipped model it is the
    // target of its forward relation.
    const __VN_Elem *partner =
        zip.isSupport ? other : VN_elemdictGetElem(dict, relation->chapter, relation->elem);
    zip.partner = partner ? static_cast<__VN_Model *>(partner->data) : nullptr;
    zip.band = static_cast<VN_RelZipData *>(relation->data);
    return zip;
}

void VN_patchZipSetFlag(__VN_Model *model)
{
    if (const Zip zip = findZip(model); zip.band)
        markPoint(model, zip.ownIndex(), true);
}

void VN_patchZipClearIndex(__VN_Model *model)
{
    const Zip zip = findZip(model);
    if (!zip.band)
        return;
    markPoint(model, zip.ownIndex(), false);
    // The indices of the band hold for two surfaces of one type. A partner that has become
    // something else is left alone.
    if (zip.partner && zip.partner->type == model->type)
        markPoint(zip.partner, zip.otherIndex(), false);
}

void VN_patchZipUpdateIndex(__VN_Model *model)
{
    const Zip zip = findZip(model);
    if (!zip.band)
        return;
    if (const int index = findMark(model); index >= 0) {
        // Only the index on this model's side changes. The mark stays set until
        // VN_patchZipClearIndex.
        zip.ownIndex() = index;
        return;
    }

    vn_surfaceMessage(zip.isSupport ? "Relation deleted: a supported point is gone."
                                    : "Relation deleted: a zipped point is gone.",
                      VN_SEVERITY_WARNING);
    // The marks go first, as findZip needs the relation to reach the partner. Then the nodes that
    // read the support are switched off, so it is always the support that is passed on, whichever
    // side lost its point.
    VN_patchZipClearIndex(model);
    vn_surfaceForgetCurve(zip.isSupport ? model : zip.partner, VN_REL_SURFACE_ZIP);
}

// ---- The relation

int vn_zipSurfaces(__VN_Model *support, __VN_Model *zipped, const VN_RelZipData &band)
{
    if (!vn_zipMove(support, zipped, band, 1))
        return 0;

    // A relation lays the support's knots over these again and again: they aren't to be changed.
    const bool isFollowing = VN_glbManip.modellingRelation != 0;
    // Clamping comes after vn_zipMove and changes the surface once more, so it has to be announced
    // again.
    if (zipped->type == VN_MODELTYPE_NURBS_SURFACE && !isFollowing) {
        auto *srf = static_cast<VN_NurbsSrf *>(zipped->data[zipped->curdef]);
        vn_nurbsSrfClamp(srf, 0);
        vn_nurbsSrfClamp(srf, 1);
        vn_surfaceIsNew(zipped);
    }
    markPoint(support, band.supIndex, true);
    markPoint(zipped, band.zipIndex, true);
    // The relation gets its own copy of the band. If there is no memory for it, the surfaces are
    // zipped all the same, but nothing will follow the support.
    if (isFollowing)
        if (auto *data = static_cast<VN_RelZipData *>(VN_calloc(1, sizeof(VN_RelZipData)))) {
            *data = band;
            vn_edModelSetZip(zipped, support, data);
        }
    return 1;
}

void VN_zipUpdate(VN_UpdNode *node, float)
{
    auto *zipped = static_cast<__VN_Model *>(node->object);
    const auto *band = static_cast<VN_RelZipData *>(node->data);
    __VN_Model *support = vn_updNodeCurve(node, 0);
    // A node that was switched off has no data and ends here without a message.
    if (!zipped || !band || !support)
        return;

    const bool isSurface = support->type == VN_MODELTYPE_PATCH || support->type == VN_MODELTYPE_NURBS_SURFACE;
    if (isSurface && support->type == zipped->type) {
        // With mustFit 0, the points go on following a support whose knots no longer fit. The
        // result isn't used: a band that has become too large moves nothing, and the relation
        // stays.
        vn_zipMove(support, zipped, *band, 0);
        return;
    }
    // Reached when the support is no longer a surface or the two types differ. No later update
    // could lay the band, so the relation is given up.
    vn_surfaceMessage("Your relation has been deleted.", VN_SEVERITY_WARNING);
    vn_surfaceForgetCurve(support, VN_REL_SURFACE_ZIP);
}
