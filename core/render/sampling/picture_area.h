#pragma once

// What of the picture is rendered, in pixels: all of it, or the sub-region of VN_ren. Fields have half the lines
struct vn_PictureArea {
    int left, low, width, height;
    int right() const { return left + width - 1; }
    int high() const { return low + height - 1; }
};
vn_PictureArea vn_renderedArea();
