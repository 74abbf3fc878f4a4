// The colour map index of each part of the interface, and the sizes of dialogs and of the parts around views. Both
// depend on the number of planes and the size of the screen.

#include "draw/interface_colours.h"
#include "core/dialog/field.h"
#include "core/model/graflist/colour.h"
#include "core/system/hardware.h"

// Dialogs get the indexes 0 to 7 in both columns of the table below, so they keep their indexes
// whatever the number of planes. VN_background and VN_dialogClear share index 0: a change to that
// entry of the colour map shows in both.
int32_t VN_background, VN_dialogClear, VN_dialogLight, VN_dialogDark, VN_dialogGray, VN_dialogBack,
    VN_dialogBut, VN_dialogTitle, VN_dialogGhost;
// With 12 planes the two button colours and their three highlights are five different indexes.
// With 8 planes VN_buttonBack and VN_buttonShadow are both 1 and the highlights are all 8, so a
// shadow has the same colour as its button.
int32_t VN_serverBack, VN_serverText, VN_serverTextHilite, VN_buttonBack, VN_buttonShadow, VN_controlBack,
    VN_controlText, VN_buttonBackHilite1, VN_buttonShadowHilite, VN_controlBackHilite, VN_controlTextHilite,
    VN_buttonBackHilite2;
int32_t VN_viewBack, VN_windowText, VN_windowTitle, VN_windowBack, VN_windowTextHilite, VN_windowFrameHilite;
// The two warnings differ only with 12 planes, as 28 and 29. With 8 planes both are 10.
int32_t VN_statusBack, VN_statusLight, VN_statusText, VN_sliderColor, VN_statusWarning1, VN_statusWarning2,
    VN_playHilite1, VN_playHilite2;
int32_t VN_controlerBack, VN_controlerBack2, VN_viewAxis, VN_viewRulerBack, VN_viewRuler, VN_viewField1,
    VN_viewField2, VN_viewField3, VN_viewField4, VN_colorBoxHilite;
int32_t VN_dopeDialogBack, VN_dopeDialog1, VN_dopeDialog2, VN_dopeDialog3, VN_dopeDialog4, VN_dopeDialog5,
    VN_gridDark, VN_dopeDialogFore, VN_dopeDialogHilite, VN_gridLight;

// With 12 planes VN_systemWM is 0x3F, the six lowest bits. They hold the indexes 0 to 63, so each
// colour in the table except VN_gridDark, whose 0x200 is the one bit of VN_gridWM. With 8 planes
// 0xF is enough, because the highest index is 14.
int32_t VN_systemWM, VN_wholeSystemWM, VN_fullSystemWM, VN_gridWM, VN_menu1WM, VN_menu2WM, VN_menu3WM,
    VN_shadowMask;

// These values fit in two bits. They have no row in the table, so VN_colorInit leaves them alone.
int32_t VN_popupNull = 0, VN_popupBackgrnd = 1, VN_popupHtext = 1, VN_popupText = 2, VN_popupCntr = 2,
        VN_popupHilite = 2, VN_popupShadow = 3;

int32_t VN_colorSelect;
// VN_colorInit doesn't fill the red, green and blue values; they are 0 until other code writes
// them.
int16_t VN_appcol[5][3], VN_selectCol[7][3], VN_colorGet[12][3];
int16_t VN_rgbDialDarkR, VN_rgbDialDarkG, VN_rgbDialDarkB, VN_rgbDialGrayR, VN_rgbDialGrayG, VN_rgbDialGrayB,
    VN_rgbDialLightR, VN_rgbDialLightG, VN_rgbDialLightB, VN_rgbDialBackR, VN_rgbDialBackG, VN_rgbDialBackB;
int16_t VN_rgbDialButtR, VN_rgbDialButtG, VN_rgbDialButtB, VN_rgbDialTitlR, VN_rgbDialTitlG, VN_rgbDialTitlB,
    VN_rgbDialGhostR, VN_rgbDialGhostG, VN_rgbDialGhostB, VN_rgbDialHighR, VN_rgbDialHighG, VN_rgbDialHighB;

// Sizes with a value here are the same on all screens and have no row in the table of sizes.
// VN_texheight is VN_texascend + VN_texdescend in each column: 13 + 2 = 15, or 11 + 2 = 13. A
// change to one needs a change to the others.
int32_t VN_uleading = 1, VN_dleading = 2, VN_ascend, VN_descend, VN_baseline, VN_margin, VN_texascend,
        VN_texdescend = 2;
int32_t VN_texheight, VN_titleHeight = 17, vn_titleSetup = 120, vn_titleLayout, VN_dovResetx, VN_ctrlWidth,
                      VN_ctrlHeight, VN_ctrlCamSmallRay = 5, VN_ctrlCamBigRay;
int32_t VN_ctrlResetHeight, VN_ctrlZoneMarginX, VN_memoWidth, VN_memoHeight,
    VN_memoLeftOffset = 115, VN_memoSpacing, VN_arrHOff, VN_arrWOff;

// With 12 planes each part of the interface has its own colour. With 8 planes, three of them are kept for selections,
// and the parts of the interface share the remaining colours.
static const struct {
    // Each variable has one row, so the order of rows doesn't matter. An on8Planes of -1 sets all
    // 32 bits of a mask.
    int32_t *colour, on12Planes, on8Planes;
} colours[] = {
    {&VN_background, 0, 0},          {&VN_dialogClear, 0, 0},         {&VN_dialogLight, 1, 1},
    {&VN_dialogDark, 2, 2},          {&VN_dialogGray, 3, 3},          {&VN_dialogBack, 4, 4},
    {&VN_dialogBut, 5, 5},           {&VN_dialogTitle, 6, 6},         {&VN_dialogGhost, 7, 7},
    {&VN_serverBack, 4, 4},          {&VN_serverText, 5, 0},          {&VN_serverTextHilite, 6, 10},
    {&VN_buttonBack, 8, 1},          {&VN_buttonShadow, 9, 1},        {&VN_controlBack, 10, 12},
    {&VN_controlText, 11, 1},        {&VN_buttonBackHilite1, 12, 8},  {&VN_buttonShadowHilite, 13, 8},
    {&VN_controlBackHilite, 14, 12}, {&VN_controlTextHilite, 15, 10}, {&VN_buttonBackHilite2, 16, 8},
    {&VN_viewBack, 17, 1},           {&VN_windowText, 18, 0},         {&VN_windowTitle, 19, 14},
    {&VN_windowBack, 20, 2},         {&VN_windowTextHilite, 22, 1},   {&VN_windowFrameHilite, 23, 14},
    {&VN_statusBack, 24, 12},        {&VN_statusLight, 25, 1},        {&VN_statusText, 26, 0},
    {&VN_sliderColor, 27, 12},       {&VN_statusWarning1, 28, 10},    {&VN_statusWarning2, 29, 10},
    {&VN_playHilite1, 30, 8},        {&VN_playHilite2, 31, 1},        {&VN_controlerBack, 32, 1},
    {&VN_controlerBack2, 33, 1},     {&VN_viewAxis, 34, 0},           {&VN_viewRulerBack, 35, 1},
    {&VN_viewRuler, 36, 0},          {&VN_viewField1, 37, 0},         {&VN_viewField2, 38, 1},
    {&VN_viewField3, 39, 1},         {&VN_viewField4, 40, 1},         {&VN_colorBoxHilite, 41, 10},
    {&VN_dopeDialogBack, 57, 1},     {&VN_dopeDialog1, 58, 7},        {&VN_dopeDialog2, 59, 5},
    {&VN_dopeDialog3, 60, 2},        {&VN_dopeDialog4, 61, 12},       {&VN_dopeDialog5, 62, 6},
    {&VN_dopeDialogFore, 63, 0},     {&VN_dopeDialogHilite, 63, 10},  {&VN_gridLight, 63, 0},
    {&VN_gridDark, 0x200, 0},

    {&VN_systemWM, 0x3F, 0xF},       {&VN_wholeSystemWM, 0x3FF, 0xF}, {&VN_fullSystemWM, 0xFFFFFF, -1},
    {&VN_gridWM, 0x200, 0xF},        {&VN_menu1WM, 0x400, 0x400},     {&VN_menu2WM, 0x800, 0x800},
    {&VN_menu3WM, 0xC00, 0xC00},     {&VN_shadowMask, 2, 2}};

// Indexed by VN_screenRes
static const struct {
    // The first and last columns differ only in VN_dovResetx, 245 and 260; the middle one is for
    // smaller letters.
    int32_t *size, pixels[3];
} sizes[] = {{&VN_ascend, {10, 7, 10}},           {&VN_descend, {3, 2, 3}},
             {&VN_baseline, {16, 14, 16}},        {&VN_margin, {20, 17, 20}},
             {&VN_texascend, {13, 11, 13}},       {&VN_texwidth, {9, 7, 9}},
             {&VN_texheight, {15, 13, 15}},       {&vn_titleLayout, {217, 213, 217}},
             {&VN_dovResetx, {245, 200, 260}},    {&VN_ctrlWidth, {92, 82, 92}},
             {&VN_ctrlHeight, {66, 56, 66}},      {&VN_ctrlCamBigRay, {28, 23, 28}},
             {&VN_ctrlResetHeight, {16, 14, 16}}, {&VN_ctrlZoneMarginX, {7, 4, 7}},
             {&VN_memoWidth, {15, 12, 15}},       {&VN_memoHeight, {10, 10, 10}},
             {&VN_memoSpacing, {10, 8, 10}},      {&VN_arrHOff, {2, 1, 2}},
             {&VN_arrWOff, {12, 9, 12}}};

// May be called again, but then VN_buttonBackHilite1 and VN_buttonBackHilite2 lose what a change
// of module gave them. Only exactly 8 planes select on8Planes; any other number, such as 24, gets
// the indexes for 12.
void VN_colorInit()
{
    vn_objectColoursInit();
    for (const auto &c : colours)
        *c.colour = VN_bitPlanes == 8 ? c.on8Planes : c.on12Planes;
    vn_sizesInit();
}

// Leaves the colours alone, so highlights set by a change of module survive a new font size.
void vn_sizesInit()
{
    // A VN_screenRes of -1 or 3 would read outside pixels, so it counts as 0.
    const int screen = VN_screenRes >= 0 && VN_screenRes < 3 ? VN_screenRes : 0;
    for (const auto &s : sizes)
        *s.size = s.pixels[screen];
}

// Scenes are drawn without a screen too, so the values have to be set before any call.
[[maybe_unused]] static const bool knownFromTheStart = (VN_colorInit(), true);
