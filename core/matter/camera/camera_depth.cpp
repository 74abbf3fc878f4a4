// Depths in a view: world coordinates for cameras that look along an axis, else distances from the camera.

#include <cmath>

#include "core/matter/camera.h"

// Gives the axis as a pointer to member, so that callers can use the same coordinate of position,
// interest and point. Null means that depths are distances.
static float VN_Vector::*axisOf(const VN_Camera &camera)
{
    switch (camera.viewType) {
    case VN_VIEW_FRONT:
        return &VN_Vector::z;
    case VN_VIEW_TOP:
        return &VN_Vector::y;
    case VN_VIEW_RIGHT:
        return &VN_Vector::x;
    default:
        return nullptr;
    }
}

void VN_getViewClipPlane(VN_Camera *camera, float *near, float *far)
{
    // These views look towards smaller coordinates, so near is the greater number: a front view at
    // z = 100 with planes 0.1 and 32768 gives 99.9 and -32668.
    float VN_Vector::*const axis = axisOf(*camera);
    *near = axis ? camera->position.*axis - camera->nearPlane : camera->nearPlane;
    *far = axis ? camera->position.*axis - camera->farPlane : camera->farPlane;
}

void VN_getVisiblePlane(VN_Camera *camera, VN_Vector *point)
{
    float VN_Vector::*const axis = axisOf(*camera);
    if (!axis)
        return;

    constexpr float justInside = 0.1f;
    float near, far;
    VN_getViewClipPlane(camera, &near, &far);
    // The depth of the interest is preferred. If it is clipped, the nearer plane is taken, a
    // little inside: with near 99.9, an interest at 150 gives 99.8.
    const float wanted = camera->interest.*axis;
    if (far <= wanted && wanted <= near)
        point->*axis = wanted;
    else if (std::fabs(wanted - far) <= std::fabs(wanted - near))
        point->*axis = far + justInside;
    else
        point->*axis = near - justInside;
}
