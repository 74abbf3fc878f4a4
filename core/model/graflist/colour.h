#pragma once

#include <stdint.h>

// The colours in which views show objects, as indexes of the colour map, and the planes that share it. Those of all else that is
// drawn are in draw/interface_colours.h.
//
// The screen has 12 colour planes. What lies in one group of planes is drawn and cleared through its write mask, and
// leaves the others alone:
//     0 to 5    interface, and what isn't selected (VN_unselectWM)
//     6 to 8    selection, seven colours (VN_select1WM to VN_select7WM)
//     9         grid (VN_gridWM)
//     10, 11    menus
// So the colour of a line is the sum of its colour and of the planes it shows in. A screen of 8 planes has fewer colours
// for the same parts. All values stand from the start, since scenes are read and drawn without a screen too.

// What users colour their objects in, and f-curves
extern int32_t VN_color1, VN_color2, VN_color3, VN_color4, VN_color5, VN_color6, VN_color7, VN_color8,
    VN_color9, VN_color10, VN_color11, VN_color12, VN_colorFirst, VN_colorLast, VN_colorNB, VN_fcurveColor1,
    VN_fcurveColor2, VN_fcurveColor3;

extern int32_t VN_windowViewport; // what views show them on

// Write masks; VN_objectWM: selected or not
extern int32_t VN_unselectWM, VN_objectWM, VN_select1WM, VN_select2WM, VN_select3WM, VN_select4WM,
    VN_select5WM, VN_select6WM, VN_select7WM, VN_selectStep;

void vn_objectColoursInit(); // for the planes that VN_checkHardware found; VN_colorInit does it

// Files keep an element's wire colour as two numbers
int VN_mapIndexToWireColour(int index, int palette); // wire colour of two file numbers
int VN_mapWireToIndexColour(int colour, int part);   // part 1 the index, 0 the palette
int vn_mapLineColour(int colour);                    // wire colour of an old file's line colour
