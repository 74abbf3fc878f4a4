#pragma once

#include <stdint.h>

// The colours in which views show objects, as indexes of the colour map, and the colour planes that share the map. All
// other colours of the interface are in draw/interface_colours.h.
//
// The screen has 12 colour planes. What lies in one group of planes is drawn and cleared through the write mask of the
// group, and leaves the other groups alone:
//     0 to 5    interface, and what isn't selected (VN_unselectWM)
//     6 to 8    selection, seven colours (VN_select1WM to VN_select7WM)
//     9         grid (VN_gridWM)
//     10, 11    menus
// So the index of a line is the sum of its colour and of the planes in which it is drawn. A screen of 8 planes has
// fewer colours in each group. All values are set from the start, since scenes are read and drawn without a screen too.

// The colours that users give to objects, and those of f-curves
extern int32_t VN_color1, VN_color2, VN_color3, VN_color4, VN_color5, VN_color6, VN_color7, VN_color8,
    VN_color9, VN_color10, VN_color11, VN_color12, VN_colorFirst, VN_colorLast, VN_colorNB, VN_fcurveColor1,
    VN_fcurveColor2, VN_fcurveColor3;

extern int32_t VN_windowViewport; // background of the views

// Write masks; VN_objectWM covers objects whether they are selected or not
extern int32_t VN_unselectWM, VN_objectWM, VN_select1WM, VN_select2WM, VN_select3WM, VN_select4WM,
    VN_select5WM, VN_select6WM, VN_select7WM, VN_selectStep;

void vn_objectColoursInit(); // for the planes that VN_checkHardware found; VN_colorInit calls it

// Scene files store an element's wire colour as two numbers
int VN_mapIndexToWireColour(int index, int palette);     // the wire colour for the two numbers of a file
int VN_mapWireToIndexColour(int colour, int givesIndex); // 0: gives the palette
int vn_mapLineColour(int colour);                        // the wire colour for the line colour of an old file
