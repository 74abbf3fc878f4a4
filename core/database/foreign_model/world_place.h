#pragma once

#include "core/model/model.h"
#include "core/system/matrix.h"
#include "core/system/vector.h"

// Deformers that a father has place the geometry below it, too.
inline const float (&vn_geometryPlace(const __VN_Model *model))[4][4]
{
    return (model->latdep ? model->latdep : model)->gmat;
}

// Its polygons are seen from the other side in the world.
inline bool vn_isMirrored(const __VN_Model *model)
{
    return VN_matrixDeterminant3(vn_geometryPlace(model)) < 0;
}

// Where a point of its geometry lies in the world
inline VN_Dvector vn_worldPlace(const __VN_Model *model, const VN_Vector &point)
{
    const auto &m = vn_geometryPlace(model);
    const auto along = [&](int k) {
        return double(point.x) * m[0][k] + double(point.y) * m[1][k] + double(point.z) * m[2][k] + m[3][k];
    };

    return {along(0), along(1), along(2)};
}
