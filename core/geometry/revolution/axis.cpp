#include "core/geometry/revolution/axis.h"

#include <cmath>

#include "core/geometry/nurbs/nurbs_span.h"
#include "core/geometry/spline.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "core/system/vector_operators.h"

void vn_RevolutionAxis::rotation(float angle, float matrix[4][4]) const
{
    VN_matrixAxisRotation(angle, &direction, matrix);
    VN_correctTransOfRefMatrix(origin, matrix);
}

// The longer a curve, the nearer to it a point must lie.
bool vn_RevolutionAxis::meets(const VN_Vector &point) const
{
    constexpr float near = 0.0001f;
    if (kind > VN_REVOL_Z)
        return VN_pointsColinearDelta(&origin, &end, &point);
    const bool x = std::fabs(point.x) < near, y = std::fabs(point.y) < near, z = std::fabs(point.z) < near;
    return kind == VN_REVOL_X ? y && z : kind == VN_REVOL_Y ? x && z : x && y;
}

static bool firstPoints(const __VN_Model *model, VN_Vector points[2])
{
    if (model->type == VN_MODELTYPE_SPLINE) {
        const auto *spline = static_cast<const VN_Spline *>(model->definition);
        const bool hasOuterKeys = spline->phantom && (spline->type == VN_SPLINETYPE_BSPLINE ||
                                                      spline->type == VN_SPLINETYPE_CARDINAL);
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

bool vn_revolutionAxis(int kind, const __VN_Model *axisModel, vn_RevolutionAxis *axis)
{
    axis->kind = VN_RevolAxis(kind);
    axis->origin = VN_origin;
    switch (kind) {
    case VN_REVOL_X:
        axis->direction = VN_xAxis;
        return true;
    case VN_REVOL_Y:
        axis->direction = VN_yAxis;
        return true;
    case VN_REVOL_Z:
        axis->direction = VN_zAxis;
        return true;
    case VN_REVOL_NEW_CURVE:
    case VN_REVOL_PICKED_CURVE:
        break;
    default:
        return false;
    }

    VN_Vector points[2];
    if (!axisModel || !axisModel->definition || !firstPoints(axisModel, points))
        return false;
    VN_vectorMultiplyMatrix(points, axisModel->latdep->gmat, points, 2);
    const VN_Vector line = points[1] - points[0];
    const float size = length(line);
    if (!(size > 0))
        return false;
    axis->origin = points[0];
    axis->end = points[1];
    axis->direction = line * (1 / size);
    return true;
}

bool vn_isFullTurn(float angle)
{
    return std::fabs(angle) >= 2 * M_PI - 0.0001;
}
