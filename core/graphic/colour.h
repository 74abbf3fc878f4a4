#pragma once

#include <stdint.h>

// Colour indexes and write masks. Values for a display of 12 planes, as our drawing layer has; for
// 8 planes. They are the static start values too, so that drawing works before VN_colorInit

// = 0, 0, 1, 2, 3, 4, 5, 6, 7
extern int32_t VN_background, VN_dialogClear, VN_dialogLight, VN_dialogDark, VN_dialogGray, VN_dialogBack,
    VN_dialogBut, VN_dialogTitle, VN_dialogGhost;

// = 4, 5, 6, 8, 9, 10, 11, 12, 13, 14, 15, 16
extern int32_t VN_serverBack, VN_serverText, VN_serverTextHilite, VN_buttonBack, VN_buttonShadow,
    VN_controlBack, VN_controlText, VN_buttonBackHilite1, VN_buttonShadowHilite, VN_controlBackHilite,
    VN_controlTextHilite, VN_buttonBackHilite2;

// = 17, 18, 19, 20, 21, 22, 23
extern int32_t VN_viewBack, VN_windowText, VN_windowTitle, VN_windowBack, VN_windowViewport,
    VN_windowTextHilite, VN_windowFrameHilite;

// = 24, 25, 26, 27, 28, 29, 30, 31
extern int32_t VN_statusBack, VN_statusLight, VN_statusText, VN_sliderColor, VN_statusWarning1,
    VN_statusWarning2, VN_playHilite1, VN_playHilite2;

// = 32, 33, 34, 35, 36, 37, 38, 39, 40, 41
extern int32_t VN_controlerBack, VN_controlerBack2, VN_viewAxis, VN_viewRulerBack, VN_viewRuler,
    VN_viewField1, VN_viewField2, VN_viewField3, VN_viewField4, VN_colorBoxHilite;

// = 42, 43, 44, 45, 46, 47, 48, 49, 50, 51, 52, 53, 42, 53, 12, 54, 55, 56
extern int32_t VN_color1, VN_color2, VN_color3, VN_color4, VN_color5, VN_color6, VN_color7, VN_color8,
    VN_color9, VN_color10, VN_color11, VN_color12, VN_colorFirst, VN_colorLast, VN_colorNB, VN_fcurveColor1,
    VN_fcurveColor2, VN_fcurveColor3;

// = 57, 58, 59, 60, 61, 62, 0x200, 63, 63, 63
extern int32_t VN_dopeDialogBack, VN_dopeDialog1, VN_dopeDialog2, VN_dopeDialog3, VN_dopeDialog4,
    VN_dopeDialog5, VN_gridDark, VN_dopeDialogFore, VN_dopeDialogHilite, VN_gridLight;

// = 0x3F, 0x3F, 0x3FF, 0xFFFFFF, 0x1FF, 0x40, 0x80, 0xc0, 0x100, 0x140, 0x180, 0x1c0, 0x40, 0x200,
// 0x400, 0x800, 0xc00, 2, 0x40; masks; VN_overplane is a draw mode
extern int32_t VN_systemWM, VN_unselectWM, VN_wholeSystemWM, VN_fullSystemWM, VN_objectWM, VN_select1WM,
    VN_select2WM, VN_select3WM, VN_select4WM, VN_select5WM, VN_select6WM, VN_select7WM, VN_selectStep,
    VN_gridWM, VN_menu1WM, VN_menu2WM, VN_menu3WM, VN_shadowMask, VN_overplane;

// = 0, 1, 1, 2, 2, 2, 3; pop-up planes
extern int32_t VN_popupNull, VN_popupBackgrnd, VN_popupHtext, VN_popupText, VN_popupCntr, VN_popupHilite,
    VN_popupShadow;
extern int32_t VN_colorSelect; // swatch 0 to 11 chosen in the colour box
// sets both VN_buttonBackHilite to VN_serverBack at each module switch
// Filled from the colour file by VN_canvasReadColor, 0 to 255
extern int16_t VN_appcol[5][3];    // one for each canvas number
extern int16_t VN_selectCol[7][3]; // selection colours
extern int16_t VN_colorGet[12][3]; // user colours
extern int16_t VN_rgbDialDarkR, VN_rgbDialDarkG, VN_rgbDialDarkB, VN_rgbDialGrayR, VN_rgbDialGrayG,
    VN_rgbDialGrayB, VN_rgbDialLightR, VN_rgbDialLightG, VN_rgbDialLightB, VN_rgbDialBackR, VN_rgbDialBackG,
    VN_rgbDialBackB;

// dialog colours in RGB mode
extern int16_t VN_rgbDialButtR, VN_rgbDialButtG, VN_rgbDialButtB, VN_rgbDialTitlR, VN_rgbDialTitlG,
    VN_rgbDialTitlB, VN_rgbDialGhostR, VN_rgbDialGhostG, VN_rgbDialGhostB, VN_rgbDialHighR, VN_rgbDialHighG,
    VN_rgbDialHighB;

// Metrics in pixels, for VN_screenRes 0 / 1 / 2 where they differ

// = 1, 2, 10/7/10, 3/2/3, 16/14/16, 20/17/20, 13/11/13, 2, 9/7/9
extern int32_t VN_uleading, VN_dleading, VN_ascend, VN_descend, VN_baseline, VN_margin, VN_texascend,
    VN_texdescend, VN_texwidth;

// = 15/13/15, 17, 120, 217/213/217, 245/200/260, 92/82/92, 66/56/66, 5, 28/23/28
extern int32_t VN_texheight, VN_titleHeight, vn_titleSetup, vn_titleLayout, VN_dovResetx, VN_ctrlWidth,
    VN_ctrlHeight, VN_ctrlCamSmallRay, VN_ctrlCamBigRay;

// = 16/14/16, 7/4/7, 15/12/15, 10, 115, 10/8/10, 2/1/2, 12/9/12
extern int32_t VN_ctrlResetHeight, VN_ctrlZoneMarginX, VN_memoWidth, VN_memoHeight, VN_memoLeftOffset,
    VN_memoSpacing, VN_arrHOff, VN_arrWOff;

// Definitions made by VN_graphicInit: line styles 1 = 0x3333, 2 = 0xAAAA; patterns 1 and 4
// checkerboard, 2, 3 halftones, 5 diagonals; cursors 0 arrow, 1 to 4 corner marks (top left, bottom
// right, bottom left, top right), 5 hourglass, 6 to 11 turning disc, 12 large arrow, 13 learn mode.

void VN_graphicInit();                 // line styles, patterns, cursors, then VN_colorInit; needs a GL window
void VN_colorInit();                   // colour indexes, masks and metrics for VN_screenRes; no GL
void VN_winColour(int index);          // current GL colour, as VN_currentDisplayType asks
void VN_colorMapStore(int slot);       // reads the map; slot 0 the workstation's, 1 our own
void VN_colorMapRestore(int slot);     // writes it back
int VN_colorMapSave(const char *path); // 1 written
int VN_colorMapLoad(const char *path); // 1 loaded, 0 map unchanged
int VN_mapIndexToWireColour(int index, int palette);   // wire colour of two file numbers
int VN_mapWireToIndexColour(int colour, int part);     // part 1 the index, 0 the palette
int vn_mapLineColour(int colour);                      // wire colour of an old file's line colour
int VN_canvasReadColor(const char *path, int verbose); // 0 cannot be opened
void VN_colorGetMap();                                 // fills VN_colorGet from the colour map
