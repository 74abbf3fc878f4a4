// Distance from a camera, for effects: no program of this project calls it.

#include "core/matter/camera.h"

#include <math.h>

#include "core/system/vector_operators.h"

float VN_vectorDistancectCam(VN_Camera *camera, const VN_Vector *point)
{
    const VN_Vector offset = *point - camera->position;
    if (camera->mode != VN_CAMERA_ORTHOGRAPHIC)
        return length(offset);
    if (camera->orientMode) {
        const float yaw = camera->rotation.x, pitch = camera->rotation.y;
        return dot(offset, {-sinf(yaw) * cosf(pitch), sinf(pitch), -cosf(yaw) * cosf(pitch)});
    }

    float matrix[4][4];
    VN_camMat(camera, matrix); // its third row points backward
    return -dot(offset, {matrix[2][0], matrix[2][1], matrix[2][2]});
}
