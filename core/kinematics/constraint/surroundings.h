#pragma once

#include "core/model/model.h"
#include "core/model/placement.h"
#include "core/system/matrix.h"

// Conversions between the world and the geometry of the surface or curve that constrains a model

inline float vn_componentOf(const VN_Vector &v, int axis)
{
    return axis == 0 ? v.x : axis == 1 ? v.y : v.z;
}

// Transforms a direction by a matrix, without the translation
inline VN_Vector vn_transformDirection(const VN_Vector &v, const float m[4][4])
{
    return {v.x * m[0][0] + v.y * m[1][0] + v.z * m[2][0], v.x * m[0][1] + v.y * m[1][1] + v.z * m[2][1],
            v.x * m[0][2] + v.y * m[1][2] + v.z * m[2][2]};
}

// The matrix of a model's geometry. Geometry that a branch deformer has changed is in the space of the deformer's
// model.
inline const float (*vn_geometryPlacement(const __VN_Model *model))[4]
{
    return model->latdep ? model->latdep->gmat : model->gmat;
}

// The position of a model in the space of another model's geometry. False: that model is scaled to 0 along an axis
inline bool vn_positionInSpaceOf(const __VN_Model *geometry, const __VN_Model *model, float inverse[4][4],
                                 VN_Vector *position)
{
    if (!vn_placementInverse(vn_geometryPlacement(geometry), inverse))
        return false;
    VN_vectorMultiplyMatrix(&model->gtrs, inverse, position, 1);
    return true;
}
