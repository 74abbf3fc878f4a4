#pragma once

#include <stdint.h>

#include "core/system/hardware.h"
#include "core/system/vector.h"
#include "editor/system/hardware.h"

// The boxes in the status area: colours on the left; mode box, frame slider and play box (play_box.h) on the right.

// ---- Colour box

void vn_colorBoxDisplay();
void vn_colorBoxHide();
extern uint32_t VN_canvasMask;
constexpr uint32_t COLOUR_BOX_SHOWN = 0x20; // this bit of VN_canvasMask: the colours are shown
int vn_colorBoxFnd(int x, int y);           // returns the swatch, from 0
void vn_colorBoxSelect(int swatch, int highlight);

// Mode box: the target and the mode of transformations

enum VN_ModeBoxRow : int {
    VN_MODES_TARGET,
    VN_MODES_SCALE,
    VN_MODES_ROTATE,
    VN_MODES_TRANSLATE
}; // as transform groups

void vn_modeBoxInit(); // call before the first drawing
void vn_statusDisplayModeBox();
void vn_modeBoxUpdate();                     // draws it if a mode has changed
void VN_modeBoxRefresh();                    // also shows what the mouse buttons do
void VN_modeBoxHandle(int x, int y);         // handles a press in the box
void vn_modeBoxActivate(int row, int value); // row: VN_ModeBoxRow

// ---- Frame slider

void vn_fsliderInitPos();                     // computes positions for the present screen size
void VN_fsliderDraw(int frame);               // marks this frame
void vn_fsliderUpdate();                      // marks VN_frameCurrent, if the slider shows something else
extern int32_t VN_statusLen, VN_statusRight2; // = 940, 135; length and origin of the slider
void VN_setTimeline(int x);                   // handles a drag by the user; changes VN_frameCurrent

// ---- Positions of the boxes, which the screen pages don't define

inline VN_Irect colourBox()
{
    return VN_screenRes == VN_SCREEN_SMALL ? VN_Irect{2, 95, 2, 61} : VN_Irect{2, 119, 2, 76};
}

// The width of the bar at the left end of the colour box. A press on it shows or hides the colours.
inline int colourBoxBar()
{
    return VN_screenRes == VN_SCREEN_SMALL ? 19 : 24;
}

// Moves a box to the right edge of a larger screen. normal, small: its place with the normal and with the small font
inline VN_Irect atTheRight(const VN_Irect &normal, const VN_Irect &small)
{
    const VN_Irect &box = VN_screenRes == VN_SCREEN_SMALL ? small : normal;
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

// The frame number at the right end of the frame slider
inline VN_Irect frameNumberArea()
{
    return atTheRight({1089, 1149, 54, 75}, {872, 919, 43, 59});
}
