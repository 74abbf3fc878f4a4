#pragma once

#include <stdint.h>

// The colours of the interface, as indexes of the colour map, and the sizes of dialogs and of the parts around views.
// The colours of objects in views are in core/model/graflist/colour.h, with the planes that both share. All values are
// valid from the program's start, even before VN_colorInit.

extern int32_t VN_background, VN_dialogClear, VN_dialogLight, VN_dialogDark, VN_dialogGray, VN_dialogBack,
    VN_dialogBut, VN_dialogTitle, VN_dialogGhost;

// Module selector and control panel. A change of module sets VN_buttonBackHilite1 and VN_buttonBackHilite2 to
// VN_serverBack
extern int32_t VN_serverBack, VN_serverText, VN_serverTextHilite, VN_buttonBack, VN_buttonShadow,
    VN_controlBack, VN_controlText, VN_buttonBackHilite1, VN_buttonShadowHilite, VN_controlBackHilite,
    VN_controlTextHilite, VN_buttonBackHilite2;

// Views: their ground, title bars and frames
extern int32_t VN_viewBack, VN_windowText, VN_windowTitle, VN_windowBack, VN_windowTextHilite,
    VN_windowFrameHilite;

extern int32_t VN_statusBack, VN_statusLight, VN_statusText, VN_sliderColor, VN_statusWarning1,
    VN_statusWarning2, VN_playHilite1, VN_playHilite2;

// In views: camera control, axes, rulers, field guide, grid
extern int32_t VN_controlerBack, VN_controlerBack2, VN_viewAxis, VN_viewRulerBack, VN_viewRuler,
    VN_viewField1, VN_viewField2, VN_viewField3, VN_viewField4, VN_colorBoxHilite, VN_gridDark, VN_gridLight;

extern int32_t VN_dopeDialogBack, VN_dopeDialog1, VN_dopeDialog2, VN_dopeDialog3, VN_dopeDialog4,
    VN_dopeDialog5, VN_dopeDialogFore, VN_dopeDialogHilite;

// Write masks
extern int32_t VN_systemWM, VN_wholeSystemWM, VN_fullSystemWM, VN_gridWM, VN_menu1WM, VN_menu2WM, VN_menu3WM,
    VN_shadowMask;

// Colours of the pop-up planes
extern int32_t VN_popupNull, VN_popupBackgrnd, VN_popupHtext, VN_popupText, VN_popupCntr, VN_popupHilite,
    VN_popupShadow;

extern int32_t VN_colorSelect; // swatch 0 to 11 chosen in the colour box

// Red, green and blue, from 0 to 255, read from the colour file
extern int16_t VN_appcol[5][3];    // one for each canvas number
extern int16_t VN_selectCol[7][3]; // selection colours
extern int16_t VN_colorGet[12][3]; // user colours, filled by VN_colorGetMap

// Dialog colours in RGB mode
extern int16_t VN_rgbDialDarkR, VN_rgbDialDarkG, VN_rgbDialDarkB, VN_rgbDialGrayR, VN_rgbDialGrayG,
    VN_rgbDialGrayB, VN_rgbDialLightR, VN_rgbDialLightG, VN_rgbDialLightB, VN_rgbDialBackR, VN_rgbDialBackG,
    VN_rgbDialBackB;
extern int16_t VN_rgbDialButtR, VN_rgbDialButtG, VN_rgbDialButtB, VN_rgbDialTitlR, VN_rgbDialTitlG,
    VN_rgbDialTitlB, VN_rgbDialGhostR, VN_rgbDialGhostG, VN_rgbDialGhostB, VN_rgbDialHighR, VN_rgbDialHighG,
    VN_rgbDialHighB;

// Sizes in pixels, which depend on VN_screenRes: text lines and letters, title bars of views, camera control, memo
// cameras, arrows of scroll bars
extern int32_t VN_uleading, VN_dleading, VN_ascend, VN_descend, VN_baseline, VN_margin, VN_texascend,
    VN_texdescend, VN_texheight;
extern int32_t VN_titleHeight, vn_titleSetup, vn_titleLayout, VN_dovResetx;
extern int32_t VN_ctrlWidth, VN_ctrlHeight, VN_ctrlCamSmallRay, VN_ctrlCamBigRay, VN_ctrlResetHeight,
    VN_ctrlZoneMarginX;
extern int32_t VN_memoWidth, VN_memoHeight, VN_memoLeftOffset, VN_memoSpacing, VN_arrHOff, VN_arrWOff;

// Sets all these values, the colours of objects and VN_texwidth, for the planes and the screen size that
// VN_checkHardware found
void VN_colorInit();
void vn_sizesInit(); // only the sizes; call when the screen has changed to another font size
