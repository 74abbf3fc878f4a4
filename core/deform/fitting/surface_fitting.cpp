// Deformation of models over a surface

#include <algorithm>
#include <cmath>
#include <stdlib.h>

#include "core/database/sceneelem.h"
#include "core/deform/fitting.h"
#include "core/deform/fitting/fitted_box.h"
#include "core/deform/warp.h"
#include "core/geometry/nurbs/nurbs_span.h"
#include "core/geometry/patch.h"
#include "core/geometry/spline.h"
#include "core/model/model.h"
#include "core/system/matrix.h"
#include "core/system/vector_operators.h"

namespace
{
struct SurfacePoint {
    VN_Vector position, alongU, alongV;
    VN_Vector normal; // dS/dv x dS/du, unit length
};

// A parameter of a NURBS surface, wrapped in a closed direction. beyond: distance past the end of an open direction
struct Parameter {
    double u, beyond;
};
} // namespace

static Parameter parameterIn(const VN_NurbsDir &dir, double u)
{
    if (u >= dir.start && u <= dir.end)
        return {u, 0};

    const double period = dir.end - dir.start;
    if (dir.closed && period > 1e-6) {
        const double round = std::fmod(u - dir.start, period);
        return {dir.start + (round < 0 ? round + period : round), 0};
    }
    const double inside = u < dir.start ? dir.start : dir.end;
    return {inside, dir.closed ? 0 : u - inside};
}

// The parameters are u = at.x and v = at.z; at.y is the height over the surface, which doesn't count here.
static SurfacePoint pointOn(const VN_NurbsSrf *surface, const VN_Vector &at)
{
    const Parameter u = parameterIn(surface->uDir, at.x), v = parameterIn(surface->vDir, at.z);
    VN_Dvector alongU, alongV, normal; // this normal is dS/du x dS/dv, the opposite of SurfacePoint::normal
    VN_Dvector position = vn_nurbsSrfValueAndTangents(surface, u.u, v.u, &alongU, &alongV, &normal);
    position += u.beyond * alongU + v.beyond * alongV;
    return {toFloat(position), toFloat(alongU), toFloat(alongV), toFloat(-normal)};
}

// Returns 0 at a pole, where one of the tangents is only a rounding error
static VN_Vector unitNormal(const SurfacePoint &point)
{
    const VN_Dvector alongU = toDouble(point.alongU), alongV = toDouble(point.alongV);
    const VN_Dvector normal = cross(alongV, alongU);
    const double size = length(normal), most = std::max(dot(alongU, alongU), dot(alongV, alongV));
    return size > 1e-5 * most ? toFloat(normal * (1.0 / size)) : VN_Vector{};
}

// The middle of a patch's parameter, which goes from 0 to the number of segments
static float middle(VN_SplineType type, int nbPoints, int closed)
{
    int segments, step;
    VN_splineNbSegmentStep(type, nbPoints, closed, &segments, &step);
    return 0.5f * float(segments);
}

static SurfacePoint pointOn(VN_Patch *surface, const VN_Vector &at)
{
    SurfacePoint point = {};
    VN_patchValueAndTangent(surface, at.x, at.z, &point.position, &point.alongU, &point.alongV);
    point.normal = unitNormal(point);
    if (point.normal.x == 0 && point.normal.y == 0 && point.normal.z == 0) {
        // Uses the normal of a point slightly further inside
        SurfacePoint beside = {};
        const float u = at.x + 0.01f * (middle(surface->uType, surface->uNbPoints, surface->uClosed) - at.x);
        const float v = at.z + 0.01f * (middle(surface->vType, surface->vNbPoints, surface->vClosed) - at.z);
        VN_patchValueAndTangent(surface, u, v, &beside.position, &beside.alongU, &beside.alongV);
        point.normal = unitNormal(beside);
    }
    return point;
}

// False: the surface is empty.
static bool hasSurface(const __VN_Model *model)
{
    if (model->type == VN_MODELTYPE_NURBS_SURFACE) {
        const auto *surface = static_cast<const VN_NurbsSrf *>(model->definition);
        return surface->points && vn_nurbsDirFilled(surface->uDir) && vn_nurbsDirFilled(surface->vDir);
    }
    SurfacePoint any;
    return model->type == VN_MODELTYPE_PATCH &&
           VN_patchValueAndTangent(static_cast<VN_Patch *>(model->definition), 0, 0, &any.position,
                                   &any.alongU, &any.alongV);
}

void VN_patchFit(VN_PtchFitting *fitting, const __VN_Model *owner, VN_ModelType type, void *source,
                 void *target)
{
    // Refuses to deform a surface over itself, since it would change while it is read.
    const __VN_Model *surface = fitting ? fitting->surface : nullptr;
    if (!surface || !surface->definition || surface->definition == target || !hasSurface(surface))
        return;

    const auto &matrix = fitting->fitMatrix;
    const auto warp = [&](const VN_Vector &point, VN_Vector *derivatives) {
        VN_Vector placed;
        VN_vectorMultiplyMatrix(&point, matrix, &placed, 1);
        const SurfacePoint on = surface->type == VN_MODELTYPE_PATCH
                                    ? pointOn(static_cast<VN_Patch *>(surface->definition), placed)
                                    : pointOn(static_cast<VN_NurbsSrf *>(surface->definition), placed);

        // The tangents keep their length, since a step of a parameter can be many units long.
        for (int axis = 0; derivatives && axis < 3; ++axis)
            derivatives[axis] =
                matrix[axis][0] * on.alongU + matrix[axis][1] * on.normal + matrix[axis][2] * on.alongV;
        return on.position + placed.y * on.normal;
    };
    vn_warpGeometry(type, source, target, warp, vn_WarpedWeights::One);
    vn_carryToOwner(surface, owner, type, target);
}

// ---- Putting a model on a surface

// The start and length of a parameter's range
struct ParameterRange {
    float start, length;
};

static void rangesOf(const __VN_Model *surface, ParameterRange *u, ParameterRange *v)
{
    if (surface->type == VN_MODELTYPE_PATCH) {
        const auto *patch = static_cast<const VN_Patch *>(surface->definition);
        *u = {0, 2 * middle(patch->uType, patch->uNbPoints, patch->uClosed)};
        *v = {0, 2 * middle(patch->vType, patch->vNbPoints, patch->vClosed)};
        return;
    }
    const auto *nurbs = static_cast<const VN_NurbsSrf *>(surface->definition);
    *u = {float(nurbs->uDir.start), float(nurbs->uDir.end - nurbs->uDir.start)};
    *v = {float(nurbs->vDir.start), float(nurbs->vDir.end - nurbs->vDir.start)};
}

int vn_placeOnFittedSurface(VN_PtchFitting *fitting, __VN_Model *model, int branch)
{
    const __VN_Model *surface = fitting->surface;
    if (!surface || !surface->definition || !hasSurface(surface))
        return 0;
    ParameterRange u, v;
    rangesOf(surface, &u, &v);
    if (!(u.length > 0 && v.length > 0))
        return 0;

    vn_FittedBox box = vn_boxToFit(model, branch, VN_FITTED_TO_SURFACE);
    box.widen(/*axis=*/0, 0.01f);
    box.widen(/*axis=*/1, 0.05f);
    box.widen(/*axis=*/2, 0.01f);
    // The model starts at `margin` after the start of u and v, and covers `share` of their ranges. Its height becomes
    // `share` units.
    constexpr float margin = 0.2f, share = 0.6f;
    const VN_Vector scaling = {share * u.length / (box.upper.x - box.lower.x),
                               share / (box.upper.y - box.lower.y),
                               share * v.length / (box.upper.z - box.lower.z)};
    fitting->scaling = scaling;
    fitting->rotation = {};
    fitting->translation = {u.start + margin - box.lower.x * scaling.x, -box.lower.y * scaling.y,
                            v.start + margin - box.lower.z * scaling.z};
    VN_pfittingUpdateMatrix(fitting);
    return 1;
}

int vn_modelFitToSurface(__VN_Model *model, __VN_Model *surface, int branch)
{
    VN_PtchFitting *&slot = branch ? model->branchPtchFit : model->nodePtchFit;
    VN_PtchFitting *fitting = slot || surface == model ? nullptr : VN_pfittingAllocate();
    if (!fitting)
        return 0;
    fitting->surface = surface;
    if (!vn_placeOnFittedSurface(fitting, model, branch)) {
        free(fitting);
        return 0;
    }

    slot = fitting;
    VN_edModelSetFitting(model, surface, VN_FITTED_TO_SURFACE, branch);
    VN_modelUpdateDependency(VN_modelRoot(model), nullptr);
    VN_patchFitTouch(model, branch);
    return 1;
}
