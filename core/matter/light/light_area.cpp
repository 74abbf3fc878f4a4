// The shape of an area light in the world

#include "core/matter/light.h"
#include "core/matter/light_types.h"
#include "core/system/matrix.h"
#include "core/system/vector_operators.h"

// Other types ignore areaRelative, even if it is set.
bool vn_areaFollowsSpot(const light *source)
{
    return source->type == VN_LIGHT_SPOT && source->areaRelative;
}

// Converts a point from the area's own plane into world coordinates.
static VN_Vector toWorld(const light *lig, VN_Vector point)
{
    VN_vectorMultiplyMatrix(&point, lig->areaMatrix, &point, 1);
    if (!vn_areaFollowsSpot(lig))
        return point + lig->position;

    // The placement matrix already contains the light's position, so it isn't added as it is
    // above.
    float spot[4][4];
    vn_lightPlacementMatrix(lig, spot);
    VN_vectorMultiplyMatrix(&point, spot, &point, 1);
    return point;
}

void VN_setAreaRect(light *source)
{
    // The scales are half sizes: x = 2 and y = 1 span -2 to 2 and -1 to 1, a 4 by 2 rectangle. The
    // corners run round the outline.
    const float x = source->areaScaling.x, y = source->areaScaling.y;
    float *to = source->areaShape;
    for (const VN_Vector &corner : {VN_Vector{-x, -y, 0}, {-x, y, 0}, {x, y, 0}, {x, -y, 0}}) {
        const VN_Vector placed = toWorld(source, corner);
        *to++ = placed.x;
        *to++ = placed.y;
        *to++ = placed.z;
    }
}

void VN_setAreaDisk(light *source)
{
    // Subtracting the placed origin cancels the position and leaves a pure direction. The radius
    // in areaShape[3] isn't touched.
    const VN_Vector axis = toWorld(source, {0, 0, -1}) - toWorld(source, {0, 0, 0});
    source->areaShape[0] = axis.x;
    source->areaShape[1] = axis.y;
    source->areaShape[2] = axis.z;
}
