#pragma once

#include <stdint.h>

#include "core/system/hardware.h"
#include "core/system/vector.h"
#include "editor/system/hardware.h"

// The boxes round the status area: at the left colours, at the right the mode box, the frame slider and the play box
// (play_box.h).

// ---- Colour box

void vn_colorBoxDisplay();
void vn_colorBoxHide();
extern uint32_t VN_canvasMask;
constexpr uint32_t COLOUR_BOX_SHOWN = 0x20; // in there
int vn_colorBoxFnd(int x, int y); // swatch from 0
void vn_colorBoxSelect(int swatch, int highlight);

// ---- Mode box: what a transformation acts on, and in which way

void vn_modeBoxInit(); // places, for this screen
void vn_statusDisplayModeBox();
void VN_modeBoxHandle(int x, int y);         // a press in it
void vn_modeBoxActivate(int row, int value); // row 0 target, 1 scale, 2 rotate, 3 translate

// ---- Frame slider

void vn_fsliderInitPos();                       // for this screen
extern int32_t VN_statusLen, VN_statusRight2; // = 940, 135; length and origin of its bar
void VN_setTimeline(int x);                     // the user drags it; writes VN_frameCurrent

// ---- Where they lie: no screen page tells

inline VN_Irect colourBox()
{
    return VN_screenRes == 1 ? VN_Irect{2, 95, 2, 61} : VN_Irect{2, 119, 2, 76};
}

// At its left, a press there shows and hides the colours.
inline int colourBoxBar()
{
    return VN_screenRes == 1 ? 19 : 24;
}

// These lie at the right, wherever that is.
inline VN_Irect atTheRight(const VN_Irect &normal, const VN_Irect &small)
{
    const VN_Irect &box = VN_screenRes == 1 ? small : normal;
    const int wider = vn_screenGrowth().x;
    return {box.xmin + wider, box.xmax + wider, box.ymin, box.ymax};
}

inline VN_Irect playBox()
{
    return atTheRight({1159, 1279, 2, 76}, {927, 1023, 2, 61});
}

inline VN_Irect modeBox()
{
    return atTheRight({931, 1149, 1, 50}, {741, 919, 1, 40});
}

// The number at the right end of the frame slider
inline VN_Irect frameNumberPlace()
{
    return atTheRight({1089, 1149, 54, 75}, {872, 919, 43, 59});
}
