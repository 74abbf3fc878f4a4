// Extrudes the contour of a model with the settings of an extrusion.

#include <algorithm>
#include <cmath>

#include "core/construction/extrusion.h"
#include "core/construction/solid_parts.h"
#include "core/construction/surface_of_curves.h"
#include "core/geometry/extrusion/extrude.h"
#include "core/geometry/nurbs/nurbs_edit.h"
#include "core/geometry/nurbs/nurbs_span.h"
#include "core/model/model.h"
#include "core/system/vector_operators.h"

static constexpr const char *solidName = "extru";

namespace
{
struct Extrusion {
    const __VN_ExtrusionData &data;
    vn_FacePtr face;
    bool singleNurbs; // the model is a NURBS curve
    vn_SplinePtr splinePath;
    vn_NurbsCrvPtr nurbsPath;

    // In solids older than the setting OUTWARDS, a single NURBS curve has the opposite direction to the contour of a
    // face.
    bool runsAgainstFaces() const { return singleNurbs && !data.OUTWARDS; }
    bool alongPath() const { return data.SIMPLE == VN_EXTRUDE_PATH; }
    int steps() const { return std::max(data.STEP, 1); }
};
} // namespace

// ---- The path, in the world

// Keeps the handles of bezier curves in the keys, unlike vn_worldSpline.
static vn_SplinePtr worldCopy(const __VN_Model *model)
{
    vn_SplinePtr copy(VN_splineCopy(static_cast<VN_Spline *>(model->definition)));
    if (copy)
        VN_splineTransform(copy.get(), model->latdep->gmat);
    return copy;
}

// Returns the samples of a NURBS path as a linear spline, or if `rounded`, for faces, as the control points of a
// b-spline.
static vn_SplinePtr samplesOf(const __VN_NurbsCrv &path, int steps, bool rounded)
{
    constexpr int fewestKeys = 4;
    const vn_NurbsCrvPtr curve(VN_nurbsCrvCopy(&path));
    if (curve)
        curve->noStep = steps;
    const vn_NurbsCrvPtr line(curve ? VN_nurbsCrvConvertToLinear(curve.get()) : nullptr);
    if (!line)
        return nullptr;

    vn_SplinePtr spline(VN_nurbsCrv2SplineKeepCP(line.get(), VN_SPLINETYPE_LINEAR));
    if (spline && rounded && spline->nbKey >= fewestKeys)
        spline->type = VN_SPLINETYPE_BSPLINE;
    if (spline)
        VN_splineUpdateMatrix(spline.get());
    return spline;
}

// ---- Polygons

// Joins the pieces into which straight segments were split, since no bevel is wider than half of the piece beside a
// corner. The pieces of small splines were joined before; those of large ones are off the line by rounding.
static void joinStraightPieces(VN_Face &face, vn_Profile *profile)
{
    if (face.isSpline && profile->loops.size() != size_t(face.nbHoles) + 1)
        return;
    float farthest = 0;
    for (const VN_Vector &point : profile->points)
        farthest = std::max({farthest, std::fabs(point.x), std::fabs(point.y), std::fabs(point.z)});
    const auto isBetween = [&](const VN_Vector &point, const VN_Vector &a, const VN_Vector &b) {
        return dot(a - point, b - point) < 0 &&
               length(cross(a - point, b - point)) <= 1e-6f * farthest * length(b - a);
    };

    vn_Profile joined;
    for (const vn_Profile::Loop &loop : profile->loops) {
        const int curve = int(joined.loops.size()) - 1; // -1: the outer contour
        const int first = int(joined.points.size());
        // The user has drawn each point of a linear spline.
        const bool isDrawn = face.isSpline && vn_faceSpline(&face, curve)->type == VN_SPLINETYPE_LINEAR;
        const VN_Vector *points = &profile->points[size_t(loop.first)];
        VN_Vector before = points[loop.count - 1];
        for (int i = 0; i < loop.count; ++i)
            if (isDrawn || !isBetween(points[i], before, points[(i + 1) % loop.count]))
                joined.points.push_back(before = points[i]);
        joined.loops.push_back({first, int(joined.points.size()) - first, loop.closed});
    }
    const auto isFlat = [](const vn_Profile::Loop &loop) { return loop.count < 3; };
    if (std::ranges::none_of(joined.loops, isFlat))
        *profile = std::move(joined);
}

static VN_Mesh *meshOf(const Extrusion &extrusion, bool *tooMany)
{
    const __VN_ExtrusionData &data = extrusion.data;
    vn_Profile profile;
    if (extrusion.runsAgainstFaces())
        vn_nurbsCrvReverse(extrusion.face->nurbsCurves, nullptr, VN_MOVE_SEAM);
    if (!vn_profileOf(*extrusion.face, data.SUBDIVISION, &profile))
        return nullptr;

    if (extrusion.splinePath)
        return vn_sweep(profile, extrusion.splinePath.get(), extrusion.steps(), data.CLOSE, tooMany);
    if (extrusion.alongPath()) {
        const vn_SplinePtr path = samplesOf(*extrusion.nurbsPath, extrusion.steps(), !extrusion.singleNurbs);
        // Without samples there are too many of them; otherwise, memory is missing.
        *tooMany = !path && vn_nurbsSampleParams(extrusion.nurbsPath->dir, extrusion.steps()).empty();
        return path ? vn_sweep(profile, path.get(), /*steps=*/1, data.CLOSE, tooMany) : nullptr;
    }
    if (data.BEVEL && profile.closed()) {
        if (data.WHOLE_EDGES)
            joinStraightPieces(*extrusion.face, &profile);
        return vn_extrudeBevelled(std::move(profile), data.SIMPLE, data.DEPTH, extrusion.steps(),
                                  {std::fmax(data.RADIUS, 0.0f), std::max<int>(data.NB_BEVEL, 1),
                                   data.BEVEL_TOP != 0, data.BEVEL_SIDE != 0, data.BEVEL_BOTTOM != 0,
                                   data.WHOLE_EDGES != 0},
                                  tooMany);
    }
    return vn_extrudeStraight(profile, data.SIMPLE, data.DEPTH, extrusion.steps(), data.CLOSE, tooMany);
}

// ---- Surfaces

static VN_Patch *patchOf(const Extrusion &extrusion, VN_Spline *contour)
{
    const __VN_ExtrusionData &data = extrusion.data;
    if (extrusion.alongPath())
        return vn_sweepToPatch(contour, extrusion.splinePath.get());
    return VN_splineExtrudeToPatch(contour, vn_rowType(data.SPL_TYPE), data.DEPTH, extrusion.steps(),
                                   data.SIMPLE, data.EXTRU_STEP);
}

// A curve with the opposite direction to faces is first moved by the depth, and then extruded back to its own place.
static VN_NurbsSrf *nurbsOf(const Extrusion &extrusion, __VN_NurbsCrv *contour)
{
    const __VN_ExtrusionData &data = extrusion.data;
    if (extrusion.alongPath()) {
        if (extrusion.runsAgainstFaces())
            vn_nurbsCrvReverse(contour, nullptr, VN_MOVE_SEAM);
        return vn_sweepToNurbs(contour, extrusion.nurbsPath.get());
    }
    if (extrusion.runsAgainstFaces()) {
        float byDepth[4][4];
        const VN_Vector depth = vn_extrusionStep(data.SIMPLE, data.DEPTH);
        VN_matrixTranslation(&depth, byDepth);
        VN_nurbsCrvApplyMatrix(contour, byDepth);
    }
    return VN_nurbsExtrudeToNurbs(contour, data.SPL_TYPE,
                                  extrusion.runsAgainstFaces() ? -data.DEPTH : data.DEPTH, extrusion.steps(),
                                  data.SIMPLE, data.EXTRU_STEP);
}

static bool hasClosedPath(const Extrusion &extrusion)
{
    return extrusion.splinePath ? extrusion.splinePath->closed
                                : extrusion.nurbsPath && extrusion.nurbsPath->dir.closed;
}

static vn_SolidParts partsOf(const Extrusion &extrusion, bool caps)
{
    VN_Face *face = extrusion.face.get();
    vn_SolidParts parts;
    parts.type = face->isSpline ? VN_MODELTYPE_PATCH : VN_MODELTYPE_NURBS_SURFACE;
    for (int curve = face->isSpline ? /*contour=*/-1 : 0; curve < face->nbHoles; ++curve)
        if (face->isSpline)
            parts.surfaces.push_back(patchOf(extrusion, vn_faceSpline(face, curve)));
        else
            parts.surfaces.push_back(nurbsOf(extrusion, &face->nurbsCurves[curve]));
    if (caps && !hasClosedPath(extrusion))
        vn_addCaps(&parts, VN_CAPS_IN_V, VN_TURN_BOTTOM);
    return parts;
}

// ---- The model

// Returns the direction of the extrusion. Along a path, this is the Z axis of the contour. Bevelled solids are always
// built in the positive direction of the axis.
static VN_Vector directionOf(const Extrusion &extrusion)
{
    const __VN_ExtrusionData &data = extrusion.data;
    if (extrusion.alongPath())
        return VN_zAxis;
    return vn_extrusionStep(data.SIMPLE, data.BEVEL && !data.IS_PATCH ? 1 : data.DEPTH);
}

bool vn_extrudeModel(const __VN_Model *contour, const __VN_Model *path, __VN_Model **result,
                     const __VN_ExtrusionData &data, std::string *why)
{
    Extrusion extrusion = {data, vn_worldFace(contour), contour->type == VN_MODELTYPE_NURBS_CURVE, {}, {}};
    if (!extrusion.face || data.SIMPLE < VN_EXTRUDE_X || data.SIMPLE > VN_EXTRUDE_PATH)
        return false;

    if (extrusion.alongPath()) {
        if (!path || !path->definition)
            return false;
        const bool splines = extrusion.face->isSpline;
        if (path->type == VN_MODELTYPE_NURBS_CURVE && splines) {
            *why = "This contour can't be extruded along that path.";
            return false;
        }
        if (path->type == VN_MODELTYPE_SPLINE)
            extrusion.splinePath = worldCopy(path);
        else if (path->type == VN_MODELTYPE_NURBS_CURVE)
            extrusion.nurbsPath = vn_worldNurbsCrv(path);
        if (extrusion.splinePath && data.IS_PATCH && !splines) {
            extrusion.nurbsPath.reset(VN_spline2NurbsCrvKeepCurve(extrusion.splinePath.get()));
            extrusion.splinePath.reset();
        }
        if (!extrusion.splinePath && !extrusion.nurbsPath)
            return false;
    }

    if (data.OUTWARDS)
        vn_faceTurnLeft(extrusion.face.get(),
                        [direction = directionOf(extrusion)](const VN_Vector &) { return direction; });
    if (data.IS_PATCH) {
        const bool caps = data.CLOSE && (contour->type == VN_MODELTYPE_FACE || vn_isClosedCurve(contour));
        vn_SolidParts parts = partsOf(extrusion, caps);
        return vn_modelTakeParts(result, solidName, &parts);
    }
    bool tooMany = false;
    VN_Mesh *mesh = meshOf(extrusion, &tooMany);
    if (tooMany)
        *why = vn_tooManyPolygons();
    return mesh && vn_modelTakeSurface(result, solidName, VN_MODELTYPE_MESH, mesh);
}
