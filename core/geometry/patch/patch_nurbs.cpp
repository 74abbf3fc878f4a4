#include <stdlib.h>

#include "core/geometry/nurbs/nurbs_edit.h"
#include "core/geometry/nurbs/nurbs_span.h"
#include "core/geometry/patch.h"
#include "core/geometry/skinning.h"
#include "core/geometry/spline.h"
#include "core/model/model.h"

// Patches become NURBS surfaces. The normal of a patch is dS/dv x dS/du, that of a NURBS surface dS/du x dS/dv: so
// U runs the other way.

static constexpr uint32_t TAGGED = 0x1;

namespace
{
// One direction of a patch
struct Side {
    VN_SplineType type;
    int count, closed, steps, lines;
    int16_t capStart, capEnd;
    int stride; // from one control point to the next
};
} // namespace

static Side uSide(const VN_Patch *patch)
{
    return {patch->uType,  patch->uNbPoints, patch->uClosed != 0, patch->uStep,
            patch->uCurve, patch->capUStart, patch->capUEnd,      patch->vNbPoints};
}

static Side vSide(const VN_Patch *patch)
{
    return {patch->vType,  patch->vNbPoints, patch->vClosed != 0, patch->vStep,
            patch->vCurve, patch->capVStart, patch->capVEnd,      1};
}

static VN_NurbsPoint pointOf(const VN_Patch *patch, int i)
{
    const VN_Hvector &from = patch->points[i];
    return {from.x, from.y, from.z, 1.0, patch->pointFlags ? patch->pointFlags[i] & TAGGED : 0};
}

// U is reversed already.
static void setSettings(VN_NurbsSrf *srf, const Side &u, const Side &v)
{
    srf->uNoStep = u.type == VN_SPLINETYPE_LINEAR ? 1 : u.steps;
    srf->vNoStep = v.type == VN_SPLINETYPE_LINEAR ? 1 : v.steps;
    srf->uCurveDraw = u.lines;
    srf->vCurveDraw = v.lines;
    srf->uStartCap = u.capEnd;
    srf->uEndCap = u.capStart;
    srf->vStartCap = v.capStart;
    srf->vEndCap = v.capEnd;
}

// --- linear, bezier and b-spline directions keep their control points

static void setDirection(VN_NurbsDir &dir, const Side &side)
{
    dir.order = side.type == VN_SPLINETYPE_LINEAR ? 2 : 4;
    dir.noPoints = side.count;
    dir.closed = int16_t(side.closed);
}

// `onCurve`: the first control point of a closed bezier direction that lies on the surface
static void setKnots(VN_NurbsSrf *srf, int direction, VN_SplineType type, int onCurve)
{
    VN_NurbsDir &dir = direction == 0 ? srf->uDir : srf->vDir;
    if (type == VN_SPLINETYPE_BEZIER) {
        vn_nurbsBezierKnots(&dir, onCurve);
        srf->uniformity = 2;
    } else if (type == VN_SPLINETYPE_BSPLINE) {
        for (int i = 0; i < dir.noKnots; ++i)
            dir.knots[i] = i;
        vn_nurbsDirSetRange(&dir);
        vn_nurbsSrfClamp(srf, direction);
    }
}

static VN_NurbsSrf *surfaceOfPoints(const VN_Patch *patch)
{
    const Side u = uSide(patch), v = vSide(patch);
    VN_NurbsSrf *srf = VN_nurbsSrfAllocate();
    if (!srf)
        return nullptr;

    setDirection(srf->uDir, u);
    setDirection(srf->vDir, v);
    srf->points = VN_nurbsPointsAllocate(u.count * v.count);
    srf->noPoints = srf->points ? u.count * v.count : 0;
    VN_knotsSrfReparametrization(srf);
    if (!srf->points || !vn_nurbsDirFilled(srf->uDir) || !vn_nurbsDirFilled(srf->vDir)) {
        VN_nurbsSrfDispose(&srf);
        return nullptr;
    }

    // A closed U keeps its first column at its place, a closed V begins with its last row.
    for (int i = 0; i < srf->noPoints; ++i) {
        const int column = i / v.count, row = i % v.count;
        const int toColumn = u.closed ? (u.count - column) % u.count : u.count - 1 - column;
        const int toRow = v.closed ? (row + 1) % v.count : row;
        srf->points[toRow * u.count + toColumn] = pointOf(patch, i);
    }
    setKnots(srf, 0, u.type, 0);
    setKnots(srf, 1, v.type, v.closed);
    setSettings(srf, u, v);
    VN_nurbsCapping(srf);
    VN_knotsSrfReparametrization(srf);
    return srf;
}

// --- a cardinal direction passes through its points: curves through them, and a surface through the curves

static __VN_NurbsCrv *curveWith(const std::vector<VN_NurbsPoint> &points, int order, int steps)
{
    __VN_NurbsCrv *curve = VN_nurbsCrvAllocate();
    if (!curve)
        return nullptr;

    curve->dir.order = order;
    curve->noStep = steps;
    curve->points = VN_nurbsPointsAllocate(int(points.size()));
    if (!curve->points) {
        VN_nurbsCrvDispose(&curve);
        return nullptr;
    }
    curve->dir.noPoints = int(points.size());
    std::copy(points.begin(), points.end(), curve->points);
    return curve;
}

static __VN_NurbsCrv *closedCurveThrough(const std::vector<VN_NurbsPoint> &points, int steps)
{
    VN_Spline *spline = VN_splineAllocate();
    if (!spline)
        return nullptr;

    spline->type = VN_SPLINETYPE_CARDINAL;
    spline->tension = 0.5f;
    spline->closed = 1;
    spline->step = steps;
    spline->keys = VN_splineKeyAllocate(int(points.size()));
    spline->nbKey = spline->keys ? int(points.size()) : 0;
    for (int i = 0; i < spline->nbKey; ++i) {
        spline->keys[i].position = {float(points[i].x), float(points[i].y), float(points[i].z)};
        spline->keys[i].flags = uint16_t(points[i].flags);
    }
    VN_splineUpdateMatrix(spline);
    __VN_NurbsCrv *curve = VN_spline2NurbsCrvKeepCurve(spline);
    VN_splineDispose(&spline);
    return curve;
}

static __VN_NurbsCrv *curveThrough(const std::vector<VN_NurbsPoint> &points, int closed, int steps)
{
    __VN_NurbsCrv *curve = nullptr;
    if (points.size() < 3) {
        curve = curveWith(points, 2, steps);
    } else if (closed) {
        curve = closedCurveThrough(points, steps);
    } else {
        __VN_NurbsCrv *data = curveWith(points, 4, steps);
        curve = data ? VN_besselEndNurbsCrv(data, 0, {}, {}) : nullptr;
        VN_nurbsCrvDispose(&data);
    }
    if (!curve)
        return nullptr;

    curve->dir.closed = int16_t(closed);
    VN_knotsCrvReparametrization(curve);
    return curve;
}

// A model for each curve. Those that could not be made are missing.
static std::vector<__VN_Model *> makeSections(const VN_Patch *patch, const Side &along, const Side &across)
{
    // The outer points of open b-spline and cardinal directions only shape the ends.
    const auto outer = [](const Side &side) {
        return !side.closed && (side.type == VN_SPLINETYPE_BSPLINE || side.type == VN_SPLINETYPE_CARDINAL);
    };
    std::vector<__VN_Model *> sections;
    for (int line = outer(across); line < across.count - outer(across); ++line) {
        std::vector<VN_NurbsPoint> points;
        for (int i = outer(along); i < along.count - outer(along); ++i)
            points.push_back(pointOf(patch, line * across.stride + i * along.stride));

        __VN_NurbsCrv *curve = curveThrough(points, along.closed, across.steps);
        __VN_Model *model = curve ? VN_modelGetNode(curve, VN_MODELTYPE_NURBS_CURVE, "section") : nullptr;
        if (model)
            sections.push_back(model);
        else
            VN_nurbsCrvDispose(&curve);
    }
    return sections;
}

static VN_NurbsSrf *skinOver(std::vector<__VN_Model *> &sections, const Side &across)
{
    const int count = int(sections.size());
    if (across.type == VN_SPLINETYPE_BEZIER || (across.type == VN_SPLINETYPE_BSPLINE && across.closed)) {
        VN_NurbsSrf *srf = VN_skin2Nurbs(sections.data(), count, VN_SPLINETYPE_BSPLINE, across.closed, 3);
        if (srf && across.type == VN_SPLINETYPE_BEZIER) {
            srf->uniformity = 2;
            vn_nurbsBezierKnots(&srf->vDir, 0);
        }
        return srf;
    }

    __VN_SkinningData *data = VN_skinningDataAllocate();
    if (!data)
        return nullptr;
    const VN_NurbsDir &dir = static_cast<__VN_NurbsCrv *>(sections[0]->definition)->dir;
    data->NB_SPLINE = count;
    data->CLOSE = int16_t(across.closed);
    data->IS_PATCH = 1;
    data->NRB_TYPE = across.type != VN_SPLINETYPE_LINEAR && dir.noPoints > dir.order - 2 ? 2 : 0;

    VN_NurbsSrf *srf = nullptr;
    if (across.type == VN_SPLINETYPE_CARDINAL) {
        srf = VN_skin2NurbsFarin(sections.data(), count, data, across.closed);
    } else {
        __VN_Model *skin = nullptr;
        if (VN_createSkinFromNurbs(sections.data(), &skin, data) && skin)
            srf = VN_nurbsSrfCopy(static_cast<VN_NurbsSrf *>(skin->definition));
        if (skin)
            VN_modelDispose(&skin, 0);
    }
    free(data);
    return srf;
}

static VN_NurbsSrf *patchCardinalConvertToNurbsSrf(const VN_Patch *patch)
{
    const Side u = uSide(patch), v = vSide(patch);
    const bool alongV = v.type == VN_SPLINETYPE_CARDINAL;
    std::vector<__VN_Model *> sections = makeSections(patch, alongV ? v : u, alongV ? u : v);
    VN_NurbsSrf *srf = sections.size() > 1 ? skinOver(sections, alongV ? u : v) : nullptr;
    for (__VN_Model *section : sections)
        VN_modelDispose(&section, 0);
    if (!srf)
        return nullptr;

    // The sections run along the surface's U.
    if (alongV)
        vn_nurbsSrfSwap(srf, nullptr);
    vn_nurbsSrfReverse(srf, 1, 0, nullptr);
    setSettings(srf, u, v);
    VN_knotsSrfReparametrization(srf);
    return srf;
}

VN_NurbsSrf *VN_patchConvertToNurbsSrf(VN_Patch *patch)
{
    if (!patch || !patch->points)
        return nullptr;
    if (patch->uType == VN_SPLINETYPE_CARDINAL || patch->vType == VN_SPLINETYPE_CARDINAL)
        return patchCardinalConvertToNurbsSrf(patch);
    return surfaceOfPoints(patch);
}
