#pragma once

// The entries of the paint dialog's menu of effects
enum vn_PaintEffect {
    VN_PEFFECT_LEFT, // quarter turn
    VN_PEFFECT_RIGHT,
    VN_PEFFECT_OFFSET,
    VN_PEFFECT_MIRROR_X,
    VN_PEFFECT_MIRROR_Y,
    VN_PEFFECT_PAINTERLY,
    VN_PEFFECT_TO_RGBA,
    VN_PEFFECT_RESIZE,
    VN_PEFFECT_TO_UV
};
