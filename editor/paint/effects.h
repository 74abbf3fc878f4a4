#pragma once

#include <array>
#include <span>
#include <string>

#include "editor/paint/session.h"

// Painterly effects: shared objects by third parties that repaint a picture (sceneapi/painterly_effect.h). They are in
// three folders below the one in VN_PAINTERLY_FX, or below 3D/painterly of the installation:
// PainterlyEffectsVolume1/Mosaic.so

struct vn_PaintControl {
    const char *label = nullptr; // null: the effect has no such control
    int least = 0, most = 0, value = 0;
    std::span<const char *const> choices = {}; // of a list; the value is an index
};

struct vn_PainterlyEffect {
    int volume; // from 1
    const char *title;
    std::array<vn_PaintControl, 3> controls; // with their current values

    std::string file() const; // "PainterlyEffectsVolume1/Mosaic.so"
    std::string path() const; // "" if it isn't installed
};
std::span<vn_PainterlyEffect> vn_paintEffectList(); // sorted by volume, like the menu of the dialog

enum vn_PaintEffectError {
    VN_FX_DONE,
    VN_FX_NO_ENTRY,
    VN_FX_NOT_LOADED,
    VN_FX_FAILED,
    VN_FX_NO_MEMORY,
    VN_FX_NO_LIBRARY
};
// Repaints the picture. If it returns an error, the picture is unchanged.
vn_PaintEffectError vn_paintFXApply(const vn_PainterlyEffect &effect, vn_PaintPicture *picture,
                                    bool showsProgress);

bool vn_paintEffectsDialog(vn_PaintPicture *picture); // true if the picture has changed
