// No program here calls this: it is for effects.

#include "core/matter/camera.h"
#include "core/system/vector_operators.h"

float VN_vectorDistancectCam(VN_Camera *camera, const VN_Vector *point)
{
    const VN_Vector way = *point - camera->position;
    if (camera->mode != VN_CAMERA_ORTHOGRAPHIC)
        return length(way);

    float place[4][4];
    VN_camMat(camera, place); // its third row points backward
    return -dot(way, {place[2][0], place[2][1], place[2][2]});
}
