#pragma once

#include <stddef.h>
#include <stdint.h>
#include <stdio.h>

#include "core/system/vector.h"

struct VN_Irect;
struct __VN_Dialog;

int VN_rgbwindow();                      // opens the full-screen RGB window; its GL id
void VN_menuwindow(__VN_Dialog *dialog); // closes it, back to the main window; null outside dialogs
void VN_resetBackbuffer();               // redraws the main window: call, swap, call again
void VN_showframe(int frame, int y);     // label "frame n" 30 pixels above y

// screen rectangle of the picture, maxima one past the last pixel; sets `fborgx`, `fborgy`
void vn_getRndBox(VN_Irect *box);
void vn_drawRndBox(const VN_Irect *box); // its outline
