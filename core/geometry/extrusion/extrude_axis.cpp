// Extrudes curves along an axis to surfaces.

#include <algorithm>

#include "core/geometry/extrusion/curve_rows.h"
#include "core/geometry/extrusion/extrude.h"
#include "core/system/vector_operators.h"

// An axis other than X, Y or Z, such as VN_EXTRUDE_PATH, gives a zero vector.
VN_Vector vn_extrusionStep(int axis, float distance)
{
    return {axis == VN_EXTRUDE_X ? distance : 0, axis == VN_EXTRUDE_Y ? distance : 0,
            axis == VN_EXTRUDE_Z ? distance : 0};
}

VN_NurbsSrf *VN_nurbsExtrudeToNurbs(__VN_NurbsCrv *profile, int degree, float depth, int steps, int axis,
                                    int vSteps)
{
    // An empty profile gives an empty surface, so null is left to mean failure.
    if (profile->dir.noPoints <= 0)
        return VN_nurbsSrfAllocate();
    if (degree < 1 || degree > 3)
        degree = 3;
    // A curve of this degree needs at least degree + 1 points. Degree 3 with 1 step becomes 3
    // steps and thus 4 rows.
    steps = std::clamp(steps, degree, VN_MOST_ROWS); // vn_nurbsForRows refuses this maximum

    VN_NurbsDir along = {};
    along.order = degree + 1;
    along.noPoints = steps + 1;
    VN_NurbsSrf *srf = vn_nurbsForRows(*profile, along, vSteps);
    if (!srf)
        return nullptr;

    float step[4][4];
    // Uses the clamped steps, so the last row lands at the full depth: 9 over 3 steps gives rows
    // at 0, 3, 6 and 9.
    const VN_Vector distance = vn_extrusionStep(axis, depth / float(steps));
    VN_matrixTranslation(&distance, step);
    vn_placeRowsByStep(srf, *profile, VN_identite, step);
    return srf;
}

VN_Patch *VN_splineExtrudeToPatch(VN_Spline *profile, VN_SplineType type, float depth, int steps, int axis,
                                  int uSteps)
{
    if (profile->nbKey <= 0)
        return VN_patchAllocate();
    // An expanded bezier lives until the function returns, which is long enough because the patch
    // has its own points.
    const vn_PatchCurve curve(profile);
    if (!curve.get())
        return nullptr;

    // For other types than linear, the outer rows only control the ends, and the surface starts at the second row.
    steps = std::clamp(steps, 1, VN_MOST_ROWS);
    const bool hasOuterRows = type != VN_SPLINETYPE_LINEAR;
    VN_Patch *patch =
        vn_patchForRows(*curve.get(), type, steps + (hasOuterRows ? 3 : 1), /*closed=*/false, uSteps);
    if (!patch)
        return nullptr;

    float start[4][4], step[4][4];
    const VN_Vector distance = vn_extrusionStep(axis, depth / float(steps));
    // Starts one step early to make room for the first outer row. Depth 8 in 4 steps gives 7 rows,
    // at -2, 0, 2, 4, 6, 8 and 10; a linear type has just the 5 from 0 to 8.
    const VN_Vector first = hasOuterRows ? -distance : VN_Vector{};
    VN_matrixTranslation(&first, start);
    VN_matrixTranslation(&distance, step);
    vn_placeRowsByStep(patch, *curve.get(), start, step);
    return patch;
}
