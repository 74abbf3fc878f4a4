// Revolves curves around an axis to make surfaces.

#include <algorithm>
#include <cmath>
#include <stdio.h>

#include "core/geometry/extrusion/curve_rows.h"
#include "core/geometry/nurbs/nurbs_edit.h"
#include "core/geometry/primitive.h"
#include "core/geometry/revolution/revolve.h"
#include "core/system/errors.h"
#include "core/system/status.h"

// Scales the profile away from the axis, since a surface that doesn't pass through its control points would be too
// narrow.
static void widen(const vn_RevolutionAxis &axis, float step, float matrix[4][4])
{
    const float factor = float(vn_bsplineRadiusFactor(std::cos(double(step))));
    // Only x or y is scaled, whichever leads away from the axis for a profile in the XY plane. For
    // a curve, all three factors stay 1.
    const bool isX = axis.kind == VN_REVOL_X, isCurve = axis.kind > VN_REVOL_Z;
    const VN_Vector scaling = {isX || isCurve ? 1 : factor, isX ? factor : 1, 1};
    VN_matrixScaling(&scaling, matrix);
}

VN_Patch *vn_revolveToPatch(VN_Spline *profile, VN_SplineType type, int steps, float angle,
                            const vn_RevolutionAxis &axis, bool widened, int uSteps)
{
    if (profile->nbKey <= 0 || steps < 1 || steps > VN_MOST_ROWS)
        return nullptr;
    const vn_PatchCurve curve(profile);
    if (!curve.get())
        return nullptr;

    // The rows run back towards the profile. For other types than linear, the outer rows only control the ends.
    const bool isFull = vn_isFullTurn(angle), hasOuterRows = !isFull && type != VN_SPLINETYPE_LINEAR;
    // 8 steps give 8 rows in a full turn, 9 in a partial linear one and 11 in other partial ones.
    const int rows = isFull ? steps : hasOuterRows ? steps + 3 : steps + 1;
    if (isFull)
        angle = std::copysign(float(2 * M_PI), angle);
    const float step = -angle / float(steps);

    int segments, keyStep;
    // Too few rows for the type leave no segment, and then no patch is made.
    VN_splineNbSegmentStep(type, rows, isFull, &segments, &keyStep);
    VN_Patch *patch = segments > 0 ? vn_patchForRows(*curve.get(), type, rows, isFull, uSteps) : nullptr;
    if (!patch)
        return nullptr;

    float start[4][4], turn[4][4];
    // Outer rows begin one step beyond the end. For 90 degrees in 3 steps, step is -30 and the
    // rows are at 120, 90, 60, 30, 0 and -30.
    axis.rotation(hasOuterRows ? angle - step : angle, start);
    axis.rotation(step, turn);
    if (widened && type == VN_SPLINETYPE_BSPLINE) {
        float wider[4][4];
        widen(axis, step, wider);
        // The profile must be widened before it is rotated, while x or y still leads away from the
        // axis.
        VN_matrixMultiply(wider, start, start);
    }
    vn_placeRowsByStep(patch, *curve.get(), start, turn);
    return patch;
}

VN_NurbsSrf *vn_revolveToNurbs(__VN_NurbsCrv *profile, int steps, int degree, float angle,
                               const vn_RevolutionAxis &axis, bool widened, int uSteps)
{
    vn_nurbsCrvReverse(profile, /*map=*/nullptr, VN_MOVE_SEAM);
    if (profile->dir.noPoints <= 0)
        return nullptr;
    if (steps < profile->dir.order - 1) {
        char text[64];
        snprintf(text, sizeof text, "You must have at least a step of %d", profile->dir.order - 1);
        VN_statusDisplayMessage(text, VN_SEVERITY_ERROR);
        return nullptr;
    }

    // There must be at least as many rows as the order.
    if (degree < 1 || degree > 3)
        degree = 3;
    const bool isFull = vn_isFullTurn(angle);
    // A closed direction has as many rows as steps, an open one has one more. For degree 3, 2
    // steps become 4 in a full turn and 3 in a partial one, which is 4 rows either way. The angle
    // of a step is computed afterwards, so the rows still cover the whole angle.
    steps = std::clamp(steps, isFull ? degree + 1 : degree, VN_MOST_ROWS);
    if (isFull)
        angle = std::copysign(float(2 * M_PI), angle);
    const float step = angle / float(steps);

    VN_NurbsDir around = {};
    around.order = degree + 1;
    around.noPoints = isFull ? steps : steps + 1;
    around.closed = isFull;
    VN_NurbsSrf *srf = vn_nurbsForRows(*profile, around, uSteps);
    if (!srf)
        return nullptr;

    float start[4][4], turn[4][4];
    VN_matrixCopy(VN_identite, start);
    // Degree 1 passes through its points and needs no widening. Without it, start stays the
    // identity and the first row is the reversed profile itself.
    if (isFull && widened && degree > 1)
        widen(axis, step, start);
    axis.rotation(step, turn);
    vn_placeRowsByStep(srf, *profile, start, turn);
    // Exchanges the two directions only after the rows have been placed.
    vn_nurbsSrfExchangeUV(srf, /*map=*/nullptr);
    return srf;
}
