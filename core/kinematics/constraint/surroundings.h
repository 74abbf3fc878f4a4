#pragma once

#include "core/model/model.h"
#include "core/model/placement.h"
#include "core/system/matrix.h"

// Surfaces and curves as a constrained model meets them: where the world is, seen from their geometry

inline float vn_along(const VN_Vector &v, int axis)
{
    return axis == 0 ? v.x : axis == 1 ? v.y : v.z;
}

// A direction through a matrix, without its translation
inline VN_Vector vn_alongRows(const VN_Vector &v, const float m[4][4])
{
    return {v.x * m[0][0] + v.y * m[1][0] + v.z * m[2][0], v.x * m[0][1] + v.y * m[1][1] + v.z * m[2][1],
            v.x * m[0][2] + v.y * m[1][2] + v.z * m[2][2]};
}

// What a deformer of an ancestor has bent stands in the space of that ancestor.
inline const float (*vn_geometryPlacement(const __VN_Model *model))[4]
{
    return model->latdep ? model->latdep->gmat : model->gmat;
}

// Where the model is in the space of the other's geometry. 0: that is pressed flat
inline int vn_placeSeenFrom(const __VN_Model *geometry, const __VN_Model *model, float inverse[4][4],
                            VN_Vector *place)
{
    if (!vn_placementInverse(vn_geometryPlacement(geometry), inverse))
        return 0;
    VN_vectorMultiplyMatrix(&model->gtrs, inverse, place, 1);
    return 1;
}
