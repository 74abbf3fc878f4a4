#pragma once

#include <stdint.h>

struct VN_Camera;

// While a view shows the scene over a picture, renders take the shape of that picture. The format that the user has chosen
// waits meanwhile, and is what saves and undo go by.

struct vn_PictureFormat {
    int32_t number; // of VN_fmtAspect
    float width, height;
    bool operator==(const vn_PictureFormat &) const = default;
};

vn_PictureFormat vn_chosenFormat(const VN_Camera &camera);
bool vn_chooseFormat(VN_Camera *camera, const vn_PictureFormat &format); // false: it waits

void vn_lendFormat(VN_Camera *camera, float width, float height);
void vn_endLentFormat(VN_Camera *camera); // the chosen one is back
