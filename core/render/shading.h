#pragma once

#include "core/render/ray.h"

// How the colour of a hit is made up; VN_shade is the way in.

// VN_shade for a ray that `nested` others led to. Mirrors that face each other, or surfaces that all face the same way,
// would lead on for ever
VN_RGBAZO vn_shade(VN_Ray *ray, VN_RGBAZO behind, int eye, int nested);

// What a ray sees by reflection in its hit. The normal faces the ray; `behind` is for the surface seen
VN_RGBAZO vn_reflect(const VN_Ray *ray, const __VN_Material *material, VN_Vector point, VN_Vector normal,
                     VN_RGBAZO behind, int nested);

// and through it, bent by the refraction index. The normal is the surface's own
VN_RGBAZO vn_refract(const VN_Ray *ray, const __VN_Material *material, float index, VN_Vector point,
                     VN_Vector normal, int nested);

// Layered fog between the ray's origin and the point, over the colour
void vn_fog(const VN_Ray *ray, VN_Vector point, VN_RGBA *colour);

VN_RGBAZO vn_background();
