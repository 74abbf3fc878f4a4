// Curves are swept along a path and leave surfaces: a row for each control point of the path.

#include "core/geometry/extrusion/curve_rows.h"
#include "core/geometry/extrusion/extrude.h"
#include "core/system/vector_operators.h"

VN_Patch *vn_sweepToPatch(VN_Spline *contour, VN_Spline *curve)
{
    const vn_PatchCurve section(contour), line(curve);
    if (!section.get() || !line.get() || line.get()->nbKey < 2)
        return nullptr;

    const VN_Spline &keys = *line.get();
    vn_SweepPath path;
    for (int i = 0; i < keys.nbKey; ++i)
        path.points.push_back(keys.keys[i].position);
    path.closed = keys.closed;
    path.mitred = keys.type == VN_SPLINETYPE_LINEAR;

    // A bezier without a handle at its start leaves towards the next one.
    const bool hasHandles = keys.type == VN_SPLINETYPE_BEZIER && keys.nbKey > 2;
    path.startAlong(path.points[hasHandles ? 2 : 1], path.points[keys.nbKey > 3 ? 3 : 0]);

    VN_Patch *patch = section.get()->nbKey > 0
                          ? vn_patchOfRows(*section.get(), keys.type, keys.nbKey, keys.closed, keys.step)
                          : VN_patchAllocate();
    if (patch && patch->points)
        vn_placeRows(patch, *section.get(), vn_pathFrames(path));
    return patch;
}

static vn_SweepPath pathOf(const __VN_NurbsCrv &curve)
{
    vn_SweepPath path;
    for (int i = 0; i < curve.dir.noPoints; ++i)
        path.points.push_back(toFloat(vn_cartesian(curve.points[i])));
    path.closed = curve.dir.closed;
    path.mitred = curve.dir.order == 2;

    // Curves begin in the plane of their first bend, lines in that of their ends.
    if (path.mitred) {
        path.startAlong(path.points[1], path.points[0]);
        path.reference = path.points[0] - path.points.back();
    } else {
        const double start = path.closed ? curve.dir.knots[1] : curve.dir.start;
        path.direction = toFloat(VN_nurbsCrvValue(&curve, start, 1));
        path.reference = toFloat(VN_nurbsCrvValue(&curve, start, 2));
    }
    VN_vectorNormalize(&path.direction);
    VN_vectorNormalize(&path.reference);
    return path;
}

VN_NurbsSrf *vn_sweepToNurbs(const __VN_NurbsCrv *contour, const __VN_NurbsCrv *curve)
{
    if (contour->dir.noPoints < 1 || !vn_nurbsDirValid(&curve->dir))
        return nullptr;
    VN_NurbsSrf *srf = vn_nurbsOfRows(*contour, curve->dir, curve->noStep);
    if (!srf)
        return nullptr;

    constexpr int uniform = 0, nonUniform = 2;
    srf->uniformity = contour->uniformity == uniform && curve->uniformity == uniform ? uniform : nonUniform;
    srf->rational = 1;
    vn_placeRows(srf, *contour, vn_pathFrames(pathOf(*curve)));
    return srf;
}
