#pragma once

#include <stdint.h>

#include "core/games/paint/session.h"

// Painterly effects: shared objects of others, in the folder that VN_PAINTERLY_FX names, that paint a picture anew.

struct vn_TParameters {
    int16_t controls[3]; // as the dialog has them
    uint8_t rest[294];
};

enum vn_PaintEffectError {
    VN_FX_DONE,
    VN_FX_NO_ENTRY,
    VN_FX_NOT_LOADED,
    VN_FX_FAILED, // or a wrong argument
    VN_FX_NO_MEMORY,
    VN_FX_NO_LIBRARY
};
vn_PaintEffectError vn_paintFXApply(int volume, int effect, vn_PaintPicture *picture,
                                    const vn_PaintArea &area, const vn_TParameters &parameters,
                                    bool showsProgress);

bool vn_paintEffectsDialog(vn_PaintPicture *picture); // true: it has been applied
