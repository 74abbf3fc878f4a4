#pragma once

#include "core/model/model.h"
#include "core/system/matrix.h"
#include "core/system/vector.h"

// The matrix from a model's geometry to the world. Deformers of the parent also transform this geometry.
inline const float (&vn_geometryPlace(const __VN_Model *model))[4][4]
{
    return (model->latdep ? model->latdep : model)->gmat;
}

// Whether the model's matrix mirrors it, so that its polygons face the other way in the world.
inline bool vn_isMirrored(const __VN_Model *model)
{
    return VN_matrixDeterminant3(vn_geometryPlace(model)) < 0;
}

// A point of the model's geometry in world coordinates
inline VN_Dvector vn_worldPlace(const __VN_Model *model, const VN_Vector &point)
{
    const auto &m = vn_geometryPlace(model);
    const auto along = [&](int k) {
        return double(point.x) * m[0][k] + double(point.y) * m[1][k] + double(point.z) * m[2][k] + m[3][k];
    };

    return {along(0), along(1), along(2)};
}
