#pragma once

#include <stdint.h>

struct VN_Camera;

// While a view shows the scene over a picture, renders take the format of that picture. Saves and undo still use the
// format that the user has chosen, which is kept aside.

struct vn_PictureFormat {
    int32_t number; // index into VN_fmtAspect
    float width, height;
    bool operator==(const vn_PictureFormat &) const = default;
};

vn_PictureFormat vn_chosenFormat(const VN_Camera &camera);
bool vn_chooseFormat(VN_Camera *camera, const vn_PictureFormat &format); // false: it is kept aside for now

void vn_overrideFormat(VN_Camera *camera, float width, float height);
void vn_restoreFormat(VN_Camera *camera); // restores the chosen format
