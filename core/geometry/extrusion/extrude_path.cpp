// Sweeps curves along a path to surfaces, with a row for each control point of the path.

#include "core/geometry/extrusion/curve_rows.h"
#include "core/geometry/extrusion/extrude.h"
#include "core/geometry/nurbs/nurbs_edit.h"
#include "core/system/vector_operators.h"

// A mirrored contour turns the other way, so these functions reverse it. Then the surface looks outwards again.

VN_Patch *vn_sweepToPatch(VN_Spline *contour, VN_Spline *curve)
{
    const vn_PatchCurve line(curve);
    if (!line.get() || line.get()->nbKey < 2)
        return nullptr;

    const VN_Spline &keys = *line.get();
    vn_SweepPath path;
    for (int i = 0; i < keys.nbKey; ++i)
        path.points.push_back(keys.keys[i].position);
    path.closed = keys.closed;
    path.mitred = keys.type == VN_SPLINETYPE_LINEAR;

    // The key after the first one of a bezier is its handle, which may coincide with it. So the path starts towards the
    // next key.
    const bool hasHandles = keys.type == VN_SPLINETYPE_BEZIER && keys.nbKey > 2;
    path.startAlong(path.points[hasHandles ? 2 : 1], path.points[keys.nbKey > 3 ? 3 : 0]);

    bool mirrored;
    const std::vector<vn_PathFrame> frames = vn_pathFrames(path, &mirrored);
    if (mirrored)
        VN_splineInverse(contour);
    const vn_PatchCurve section(contour);
    VN_Patch *patch = section.get()
                          ? vn_patchForRows(*section.get(), keys.type, keys.nbKey, keys.closed, keys.step)
                          : nullptr;
    if (patch)
        vn_placeRows(patch, *section.get(), frames);
    return patch;
}

static vn_SweepPath pathOf(const __VN_NurbsCrv &curve)
{
    vn_SweepPath path;
    for (int i = 0; i < curve.dir.noPoints; ++i)
        path.points.push_back(toFloat(vn_cartesian(curve.points[i])));
    path.closed = curve.dir.closed;
    path.mitred = curve.dir.order == 2;

    // Curved paths take the plane of their curvature at the start as reference, straight ones the line between their
    // ends.
    if (path.mitred) {
        path.startAlong(path.points[1], path.points[0]);
        path.reference = path.points[0] - path.points.back();
    } else {
        const double start = path.closed ? curve.dir.knots[1] : curve.dir.start;
        path.direction = toFloat(VN_nurbsCrvValue(&curve, start, /*derivative=*/1));
        path.reference = toFloat(VN_nurbsCrvValue(&curve, start, /*derivative=*/2));
    }
    VN_vectorNormalize(&path.direction);
    VN_vectorNormalize(&path.reference);
    return path;
}

VN_NurbsSrf *vn_sweepToNurbs(__VN_NurbsCrv *contour, const __VN_NurbsCrv *path)
{
    if (!vn_nurbsDirValid(&path->dir))
        return nullptr;

    bool mirrored;
    const std::vector<vn_PathFrame> frames = vn_pathFrames(pathOf(*path), &mirrored);
    if (mirrored)
        vn_nurbsCrvReverse(contour, /*map=*/nullptr, VN_MOVE_SEAM);
    VN_NurbsSrf *srf = vn_nurbsForRows(*contour, path->dir, path->noStep);
    if (!srf)
        return nullptr;

    srf->uniformity = contour->uniformity == VN_KNOTS_UNIFORM && path->uniformity == VN_KNOTS_UNIFORM
                          ? VN_KNOTS_UNIFORM
                          : VN_KNOTS_NON_UNIFORM;
    srf->rational = 1;
    vn_placeRows(srf, *contour, frames);
    return srf;
}
