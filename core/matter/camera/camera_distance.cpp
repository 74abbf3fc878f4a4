// Distance from a camera, for effects: no program of this project calls it.

#include "core/matter/camera.h"

#include <math.h>

#include "core/system/vector_operators.h"

float VN_vectorDistancectCam(VN_Camera *camera, const VN_Vector *point)
{
    const VN_Vector way = *point - camera->position;
    if (camera->mode != VN_CAMERA_ORTHOGRAPHIC)
        return length(way);
    if (camera->orientMode) {
        const float yaw = camera->rotation.x, pitch = camera->rotation.y;
        return dot(way, {-sinf(yaw) * cosf(pitch), sinf(pitch), -cosf(yaw) * cosf(pitch)});
    }

    float place[4][4];
    VN_camMat(camera, place); // its third row points backward
    return -dot(way, {place[2][0], place[2][1], place[2][2]});
}
