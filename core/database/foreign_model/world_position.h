#pragma once

#include <algorithm>
#include <cmath>

#include "core/model/model.h"
#include "core/system/matrix.h"
#include "core/system/vector.h"

// The matrix from a model's geometry to the world. Deformers of the parent also transform this geometry.
inline const float (&vn_geometryMatrix(const __VN_Model *model))[4][4]
{
    return (model->latdep ? model->latdep : model)->gmat;
}

// Whether the model's matrix mirrors it, so that its polygons face the other way in the world.
inline bool vn_isMirrored(const __VN_Model *model)
{
    return VN_matrixDeterminant3(vn_geometryMatrix(model)) < 0;
}

// A point of the model's geometry in world coordinates
inline VN_Dvector vn_worldPosition(const __VN_Model *model, const VN_Vector &point)
{
    const auto &m = vn_geometryMatrix(model);
    const auto coordinate = [&](int k) {
        return double(point.x) * m[0][k] + double(point.y) * m[1][k] + double(point.z) * m[2][k] + m[3][k];
    };

    return {coordinate(0), coordinate(1), coordinate(2)};
}

// How many decimals the world coordinates of a model need in a text. Six are precise enough for most models; those
// under a tenth of a unit get more, so that they keep their shape. point(i) returns each of the model's points.
template <class Point>
int vn_decimals(const __VN_Model *model, int count, const Point &point)
{
    double size = 0;
    const VN_Dvector first = count > 0 ? vn_worldPosition(model, point(0)) : VN_Dvector{};
    for (int i = 1; i < count; ++i) {
        const VN_Dvector position = vn_worldPosition(model, point(i));
        size = std::max({size, std::fabs(position.x - first.x), std::fabs(position.y - first.y),
                         std::fabs(position.z - first.z)});
    }
    return size > 0 && size < 1 ? 6 - int(std::log10(size)) : 6;
}
