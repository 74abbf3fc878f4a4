#include <algorithm>
#include <functional>
#include <span>
#include <stdlib.h>

#include "core/geometry/nurbs/nurbs_edit.h"
#include "core/geometry/nurbs/nurbs_refine.h"
#include "core/geometry/nurbs/nurbs_span.h"
#include "core/system/long_work.h"

// Makes directions compatible by giving each the union of all knots. Shapes with equal knots can be combined control
// point by control point.

namespace
{
struct Member {
    VN_NurbsDir *dir;
    std::function<void()> clamp;                        // vn_nurbsCrvClamp or vn_nurbsSrfClamp
    std::function<bool(const VN_NurbsDir &to)> rewrite; // vn_nurbsCrvRewrite or vn_nurbsSrfRewrite
    // Adapts all parameters that are stored with the shape to a new range
    std::function<void(double from, double to, double scale)> adaptParameters;
};

// A knot and how often it occurs
struct Group {
    double knot;
    int count;
};
} // namespace

static bool isSame(double a, double b)
{
    return std::fabs(a - b) < NURBS_SAME;
}

// Elevates all to the highest order. Returns false if only some are closed, or without memory
static bool shareOrder(const std::vector<Member> &members)
{
    int order = 0;
    for (const Member &member : members) {
        if (!member.dir->closed != !members[0].dir->closed)
            return false;
        order = std::max(order, member.dir->order);
    }
    for (const Member &member : members)
        while (member.dir->order < order) {
            VN_NurbsDir higher;
            nurbsDirElevateOrder(member.dir, &higher);
            if (!higher.knots || !member.rewrite(higher))
                return false;
        }
    return true;
}

static void setRange(const Member &member, double start, double end)
{
    VN_NurbsDir &dir = *member.dir;
    const double from = dir.knots[vn_firstKnot(dir)], to = dir.knots[vn_lastKnot(dir)];
    const double scale = (end - start) / (to - from);
    for (int i = 0; i < dir.noKnots; ++i)
        dir.knots[i] = dir.knots[i] == to ? end : start + (dir.knots[i] - from) * scale;
    vn_nurbsDirSetRange(&dir);
    member.adaptParameters(from, start, scale);
}

static bool sameKnots(const VN_NurbsDir &a, const VN_NurbsDir &b)
{
    return std::equal(a.knots, a.knots + a.noKnots, b.knots, b.knots + b.noKnots, isSame);
}

static bool isClamped(const VN_NurbsDir &dir)
{
    return isSame(dir.knots[0], dir.start) && isSame(dir.knots[dir.noKnots - 1], dir.end);
}

// Adds the knots inside the range and at its start, which is also the end of a closed direction
static void addGroups(const VN_NurbsDir &dir, std::vector<Group> &groups)
{
    const size_t before = groups.size();
    int atStart = dir.closed ? 0 : dir.order - 1;
    for (int i = vn_firstKnot(dir); i < vn_lastKnot(dir); ++i) {
        const double knot = dir.knots[i];
        if (isSame(knot, dir.start) || isSame(knot, dir.end))
            atStart += dir.closed ? 1 : 0;
        else if (groups.size() > before && isSame(knot, groups.back().knot))
            ++groups.back().count;
        else
            groups.push_back({knot, 1});
    }
    groups.push_back({dir.start, atStart});
}

// Returns the union of the knots. Each occurs as often as in the member that has it most often
static std::vector<double> unitedKnots(const std::vector<Member> &members)
{
    std::vector<Group> groups;
    for (const Member &member : members)
        addGroups(*member.dir, groups);
    std::sort(groups.begin(), groups.end(), [](const Group &a, const Group &b) { return a.knot < b.knot; });

    const VN_NurbsDir &first = *members[0].dir;
    std::vector<double> knots;
    for (auto group = groups.begin(); group != groups.end();) {
        const double knot = group->knot;
        int count = 1;
        for (; group != groups.end() && isSame(group->knot, knot); ++group)
            count = std::max(count, group->count);
        knots.insert(knots.end(), std::min(count, first.order - 1), knot);
    }
    knots.insert(knots.end(), first.closed ? 1 : first.order - 1, first.end);
    return knots;
}

static void refine(const Member &member, const std::vector<double> &knots)
{
    VN_NurbsDir to = *member.dir;
    to.noKnots = int(knots.size());
    to.noPoints = to.closed ? to.noKnots - 1 : to.noKnots - to.order + 2;
    to.knots = vn_knotsAllocate(to.noKnots);
    if (!to.knots)
        return;
    std::copy(knots.begin(), knots.end(), to.knots);
    if (sameKnots(*member.dir, to)) {
        std::copy(knots.begin(), knots.end(), member.dir->knots);
        free(to.knots);
    } else
        member.rewrite(to);
}

static void makeCompatible(std::vector<Member> members)
{
    std::erase_if(members, [](const Member &member) { return !vn_nurbsKnotsUsable(*member.dir); });
    if (members.size() < 2 || !shareOrder(members))
        return;

    double start = members[0].dir->knots[vn_firstKnot(*members[0].dir)];
    double end = members[0].dir->knots[vn_lastKnot(*members[0].dir)];
    for (const Member &member : members) {
        start = (start + member.dir->knots[vn_firstKnot(*member.dir)]) / 2.0;
        end = (end + member.dir->knots[vn_lastKnot(*member.dir)]) / 2.0;
    }
    for (const Member &member : members)
        setRange(member, start, end);

    // Knots outside the range can't be inserted, so they are clamped unless all members have the same.
    const VN_NurbsDir &first = *members[0].dir;
    const bool haveSameKnots = std::all_of(
        members.begin(), members.end(), [&](const Member &member) { return sameKnots(*member.dir, first); });
    for (const Member &member : members)
        if (!haveSameKnots && !member.dir->closed && !isClamped(*member.dir))
            member.clamp();

    const std::vector<double> knots =
        haveSameKnots ? std::vector(first.knots, first.knots + first.noKnots) : unitedKnots(members);
    for (const Member &member : members) {
        vn_throwIfStopped();
        refine(member, knots);
    }
}

void VN_nurbsCrvMakeCompatible(__VN_NurbsCrv **curves, int count)
{
    std::vector<Member> members;
    for (__VN_NurbsCrv *curve : std::span(curves, std::max(count, 0)))
        members.push_back({&curve->dir, [=] { vn_nurbsCrvClamp(curve); },
                           [=](const VN_NurbsDir &to) { return vn_nurbsCrvRewrite(curve, to); },
                           [=](double from, double to, double scale) {
                               curve->pickParam = to + (curve->pickParam - from) * scale;
                               vn_nurbsCrvDropLengths(curve);
                           }});
    makeCompatible(members);
}

// Adapts trims and projected curves to a new range, since they are stored in (u, v).
static void stretchCurvesOn(VN_NurbsSrf *srf, bool inU, double from, double to, double scale)
{
    if (from == to && scale == 1.0)
        return;

    const auto stretch = [=](VN_NurbsCompCrv *composite) {
        vn_nurbsCompMove(composite, [=](double u, double v) {
            return inU ? VN_Dpoint2D{to + (u - from) * scale, v} : VN_Dpoint2D{u, to + (v - from) * scale};
        });
    };
    std::for_each_n(srf->trims, srf->noTrims, stretch);
    std::for_each_n(srf->projs, srf->noProjs, stretch);
    VN_nurbsSrfDisposeLines(srf);
}

void VN_nurbsSrfMakeCompatible(VN_NurbsSrf **surfaces, int count, int direction)
{
    const bool inU = direction == VN_NURBS_U;
    std::vector<Member> members;
    for (VN_NurbsSrf *srf : std::span(surfaces, std::max(count, 0)))
        members.push_back(
            {inU ? &srf->uDir : &srf->vDir, [=] { vn_nurbsSrfClamp(srf, direction); },
             [=](const VN_NurbsDir &to) { return vn_nurbsSrfRewrite(srf, inU, to); },
             [=](double from, double to, double scale) { stretchCurvesOn(srf, inU, from, to, scale); }});
    makeCompatible(members);
}
