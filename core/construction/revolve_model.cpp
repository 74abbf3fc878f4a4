// Revolves the contour of a model with the settings of a revolution.

#include <cmath>

#include "core/construction/revolution.h"
#include "core/construction/solid_parts.h"
#include "core/construction/surface_of_curves.h"
#include "core/geometry/nurbs/nurbs_edit.h"
#include "core/geometry/nurbs/nurbs_span.h"
#include "core/geometry/revolution/revolve.h"
#include "core/model/model.h"
#include "core/system/vector_operators.h"

static constexpr const char *name = "revol";

// ---- The axis

static bool firstPoints(const __VN_Model *model, VN_Vector points[2])
{
    if (model->type == VN_MODELTYPE_SPLINE) {
        const auto *spline = static_cast<const VN_Spline *>(model->definition);
        const bool hasOuterKeys = spline->phantom && (spline->type == VN_SPLINETYPE_BSPLINE ||
                                                      spline->type == VN_SPLINETYPE_CARDINAL);
        // With phantom keys the line runs from key 1 to key 2, so the spline needs at least 3 keys
        // instead of 2.
        const int first = hasOuterKeys ? 1 : 0;
        if (spline->nbKey < first + 2)
            return false;
        for (int i = 0; i < 2; ++i)
            points[i] = spline->keys[first + i].position;
        return true;
    }
    if (model->type == VN_MODELTYPE_NURBS_CURVE) {
        const auto *curve = static_cast<const __VN_NurbsCrv *>(model->definition);
        if (curve->dir.noPoints < 2)
            return false;
        for (int i = 0; i < 2; ++i)
            points[i] = toFloat(vn_cartesian(curve->points[i]));
        return true;
    }
    return false;
}

bool vn_modelRevolutionAxis(int kind, const __VN_Model *axisModel, vn_RevolutionAxis *axis)
{
    VN_Vector points[2];
    const bool hasLine = axisModel && axisModel->definition && firstPoints(axisModel, points);
    // The points are in the space of the axis model. The contour is revolved in world space, so
    // they have to go there too.
    if (hasLine)
        VN_vectorMultiplyMatrix(points, axisModel->latdep->gmat, points, 2);
    // `points` is filled only if there is a line; otherwise null is passed, which is enough for
    // the axes that need no model.
    return vn_revolutionAxis(kind, hasLine ? points : nullptr, axis);
}

// ---- Surfaces

VN_Patch *VN_splineRevolutionToPatch(VN_Spline *profile, VN_SplineType type, int steps, float angle,
                                     int axisKind, __VN_Model *axisModel, int correction, int uSteps)
{
    vn_RevolutionAxis axis;
    return vn_modelRevolutionAxis(axisKind, axisModel, &axis)
               ? vn_revolveToPatch(profile, type, steps, angle, axis, correction, uSteps)
               : nullptr;
}

VN_NurbsSrf *VN_revolveNurbs(__VN_NurbsCrv *profile, int steps, int degree, float angle, int axisKind,
                             __VN_Model *axisModel, int correction, int uSteps)
{
    vn_RevolutionAxis axis;
    return vn_modelRevolutionAxis(axisKind, axisModel, &axis)
               ? vn_revolveToNurbs(profile, steps, degree, angle, axis, correction, uSteps)
               : nullptr;
}

// ---- The model

static VN_Mesh *meshOf(VN_Face *face, bool runsAgainstFaces, const __VN_Model *axisModel,
                       const __VN_RevolutionData &data, std::string *why)
{
    vn_RevolutionAxis axis;
    if (!vn_modelRevolutionAxis(data.AXIS, axisModel, &axis))
        return nullptr;
    // `why` is filled only for causes worth telling the user. The other failures return null and
    // leave it as it was.
    if (axis.kind > VN_REVOL_Z && axisModel->type == VN_MODELTYPE_NURBS_CURVE) {
        *why = "A spline can't turn round a NURBS curve into polygons.";
        return nullptr;
    }

    // Reverses the contour once for the old direction. partsOf reaches the same direction in
    // another way, so both places must change together.
    if (runsAgainstFaces)
        vn_nurbsCrvReverse(face->nurbsCurves, /*map=*/nullptr, VN_MOVE_SEAM);
    vn_Profile profile;
    if (!vn_profileOf(*face, data.SUBDIVISION, &profile))
        return nullptr;
    bool tooMany = false;
    VN_Mesh *mesh = vn_revolveToMesh(profile, data.STEP, data.DEGREE, axis, data.CLOSE, &tooMany);
    if (tooMany)
        *why = vn_tooManyPolygons();
    return mesh;
}

static vn_SolidParts partsOf(VN_Face *face, bool runsAgainstFaces, __VN_Model *axis,
                             const __VN_RevolutionData &data)
{
    vn_SolidParts parts;
    if (face->isSpline) {
        parts.type = VN_MODELTYPE_PATCH;
        // vn_faceSpline takes -1 for the outer contour and counts the holes from 0, so a face with
        // 2 holes gives 3 patches.
        for (int curve = -1; curve < face->nbHoles; ++curve) {
            parts.surfaces.push_back(VN_splineRevolutionToPatch(
                vn_faceSpline(face, curve), vn_rowType(data.SPL_TYPE), data.STEP, data.DEGREE, data.AXIS,
                axis, VN_RADIUS_OF_SURFACE, data.REVOL_SUB));
        }
        return parts;
    }

    parts.type = VN_MODELTYPE_NURBS_SURFACE;
    // The NURBS curves lie in one array from 0 to nbHoles - 1, without a separate index -1 as for
    // splines.
    for (int curve = 0; curve < face->nbHoles; ++curve) {
        __VN_NurbsCrv *contour = &face->nurbsCurves[curve];
        // VN_revolveNurbs reverses its profile. Reversing the contour here first cancels that, so
        // it keeps its direction. If it runs against faces, the single reversal remains, as in
        // meshOf.
        if (!runsAgainstFaces)
            vn_nurbsCrvReverse(contour, /*map=*/nullptr, VN_MOVE_SEAM);
        parts.surfaces.push_back(VN_revolveNurbs(contour, data.STEP, data.SPL_TYPE, data.DEGREE, data.AXIS,
                                                 axis, VN_RADIUS_OF_SURFACE, data.REVOL_SUB));
    }
    return parts;
}

bool vn_revolveModel(const __VN_Model *contour, __VN_Model *axis, __VN_Model **result,
                     const __VN_RevolutionData &data, std::string *why)
{
    // The following steps turn and reverse the curves of this face, not those of the contour
    // model.
    const vn_FacePtr face = vn_worldFace(contour);
    if (!face)
        return false;

    // In solids older than the setting OUTWARDS, NURBS curves have the opposite direction to the contours of faces.
    const bool runsAgainstFaces = contour->type == VN_MODELTYPE_NURBS_CURVE && !data.OUTWARDS;
    vn_RevolutionAxis line;
    // Without OUTWARDS the direction stays as drawn, so that older solids keep their sides.
    if (data.OUTWARDS && vn_modelRevolutionAxis(data.AXIS, axis, &line))
        vn_faceTurnLeft(
            face.get(),
            [&](const VN_Vector &position) {
                // The vector is perpendicular to the axis and to the line from the axis to the
                // point, so it stands on the plane in which the contour turns. A negative angle
                // turns the other way and flips it. For an axis through the origin along (0, 1,
                // 0), the point (1, 0, 0) gives (0, 0, 1), or (0, 0, -1) if DEGREE is negative.
                return cross(position - line.origin, line.direction) * std::copysign(1.0f, data.DEGREE);
            },
            [&](const vn_Profile &profile) {
                // Only a profile that encloses a solid has an outside: a closed one, or an open
                // one with both ends on the axis. An open profile with one end off the axis isn't
                // turned.
                const int last = profile.loops[0].count - 1;
                return profile.closed() || (data.OPEN_OUTWARDS && line.meets(profile.points[0]) &&
                                            line.meets(profile.points[last]));
            });
    // For polygons, vn_revolveToMesh gets CLOSE and makes the caps itself. The rule for caps below
    // concerns surfaces only.
    if (!data.IS_PATCH) {
        VN_Mesh *mesh = meshOf(face.get(), runsAgainstFaces, axis, data, why);
        return mesh && vn_modelTakeSurface(result, name, VN_MODELTYPE_MESH, mesh);
    }

    // A face has no ends after a full turn. Closed curves get caps even then, if the user has chosen them.
    const bool caps =
        contour->type == VN_MODELTYPE_FACE ? !vn_isFullTurn(data.DEGREE) : vn_isClosedCurve(contour);
    vn_SolidParts parts = partsOf(face.get(), runsAgainstFaces, axis, data);
    // An open spline or NURBS curve gets no caps even if CLOSE is set, since it bounds no area.
    if (data.CLOSE && caps)
        vn_addCaps(&parts, VN_CAPS_IN_U, vn_TurnedCap(parts.type == VN_MODELTYPE_PATCH));
    return vn_modelTakeParts(result, name, &parts);
}
