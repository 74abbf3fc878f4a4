// Reads the colours of the interface from the desktop's colour file. Each line has red, green and blue, from 0 to 255,
// in the order of the tables below; the rest of a line is a comment. The last lines are sizes of the control panel.

#include <algorithm>
#include <errno.h>
#include <stdio.h>
#include <string.h>

#include "core/dialog/resource_text.h"
#include "core/model/graflist/colour.h"
#include "core/system/hardware.h"
#include "draw/interface_colours.h"
#include "editor/ui/canvas.h"
#include "platform/gl/gl.h"

using namespace gl;

struct Colour {
    int16_t rgb[3];
};

static Colour readColour(FILE *file)
{
    int rgb[3] = {};
    if (fscanf(file, "%d %d %d", &rgb[0], &rgb[1], &rgb[2]) != 3)
        std::fill(rgb, rgb + 3, 0);
    skipLine(file);
    Colour colour;
    std::transform(rgb, rgb + 3, colour.rgb, [](int value) { return int16_t(std::clamp(value, 0, 255)); });
    return colour;
}

static void storeColour(const Colour &colour, int16_t *rgb)
{
    std::copy(colour.rgb, colour.rgb + 3, rgb);
}

static void load(int index, const Colour &colour)
{
    mapcolor(index, colour.rgb[0], colour.rgb[1], colour.rgb[2]);
}

static void loadIn(int planes, int index, const Colour &colour)
{
    const int before = getdrawmode();
    drawmode(planes);
    load(index, colour);
    drawmode(before);
}

// The lines of a scene over a picture have to be seen on light and on dark pictures. Index 3 is for pixels with both
// kinds of lines.
static void loadColoursOverPictures()
{
    constexpr Colour selected = {{255, 32, 32}}, others = {{40, 120, 255}};
    loadIn(OVERDRAW, /*index=*/1, selected);
    loadIn(OVERDRAW, 2, others);
    loadIn(OVERDRAW, 3, selected);
}

// ---- The colours in the order of the file ----

static const int32_t *const dialogColours[] = {&VN_dialogClear, &VN_dialogLight, &VN_dialogDark,
                                               &VN_dialogGray};

static int16_t *const dialogRgb[] = {
    &VN_rgbDialDarkR,  &VN_rgbDialDarkG,  &VN_rgbDialDarkB,  &VN_rgbDialGrayR,  &VN_rgbDialGrayG,
    &VN_rgbDialGrayB,  &VN_rgbDialLightR, &VN_rgbDialLightG, &VN_rgbDialLightB, &VN_rgbDialBackR,
    &VN_rgbDialBackG,  &VN_rgbDialBackB,  &VN_rgbDialButtR,  &VN_rgbDialButtG,  &VN_rgbDialButtB,
    &VN_rgbDialTitlR,  &VN_rgbDialTitlG,  &VN_rgbDialTitlB,  &VN_rgbDialGhostR, &VN_rgbDialGhostG,
    &VN_rgbDialGhostB, &VN_rgbDialHighR,  &VN_rgbDialHighG,  &VN_rgbDialHighB};

static const int32_t *const interfaceColours[] = {
    // dope sheet
    &VN_dopeDialogFore, &VN_dopeDialogBack, &VN_dopeDialogHilite, &VN_dopeDialog1, &VN_dopeDialog2,
    &VN_dopeDialog3, &VN_dopeDialog4, &VN_dopeDialog5,
    // module selector and panel
    &VN_serverBack, &VN_serverText, &VN_serverTextHilite, &VN_buttonBack, &VN_buttonShadow, &VN_controlBack,
    &VN_controlText, &VN_buttonBackHilite1, &VN_buttonBackHilite2, &VN_buttonShadowHilite,
    &VN_controlBackHilite, &VN_controlTextHilite,
    // views: ground, title bars and frames
    &VN_viewBack, &VN_windowText, &VN_windowTitle, &VN_windowBack, &VN_windowViewport, &VN_windowTextHilite,
    &VN_windowFrameHilite,
    // status area
    &VN_statusBack, &VN_statusLight, &VN_statusText, &VN_sliderColor, &VN_statusWarning1, &VN_statusWarning2,
    &VN_playHilite1, &VN_playHilite2,
    // views: grid, camera control, axes, rulers and field guide
    &VN_gridDark, &VN_gridLight, &VN_controlerBack, &VN_controlerBack2, &VN_viewAxis, &VN_viewRulerBack,
    &VN_viewRuler, &VN_viewField1, &VN_viewField2, &VN_viewField3, &VN_viewField4, &VN_colorBoxHilite};

static const int32_t *const fcurveColours[] = {&VN_fcurveColor1, &VN_fcurveColor2, &VN_fcurveColor3};

// With 8 planes, most parts of the interface share an index, so only these colours are loaded.
static bool mustLoad(const int32_t *colour)
{
    static const int32_t *const onFewPlanes[] = {&VN_serverBack,     &VN_serverTextHilite,  &VN_buttonBack,
                                                 &VN_controlBack,    &VN_buttonBackHilite1, &VN_windowBack,
                                                 &VN_windowViewport, &VN_gridDark,          &VN_gridLight};
    return VN_bitPlanes != 8 ||
           std::find(std::begin(onFewPlanes), std::end(onFewPlanes), colour) != std::end(onFewPlanes);
}

// Fills the colour map so that selected objects have the selection colour whatever their own colour is, and the planes
// of the grid don't change the colours below them.
static void spreadOverPlanes()
{
    if (VN_bitPlanes == 8) {
        load(/*index=*/0, {});
        for (int i = 0; i < 6; ++i)
            mapcolor(3 + 2 * i, VN_selectCol[i][0], VN_selectCol[i][1], VN_selectCol[i][2]);
        return;
    }
    for (int i = 0; i < 7; ++i)
        for (int index = 64 * (i + 1); index < 64 * (i + 2); ++index)
            mapcolor(index, VN_selectCol[i][0], VN_selectCol[i][1], VN_selectCol[i][2]);
    // The grid is only visible on the ground of a view, behind all objects.
    Colour grid;
    getmcolor(VN_gridDark, &grid.rgb[0], &grid.rgb[1], &grid.rgb[2]);
    for (int index = VN_gridWM; VN_gridWM > 0 && index < 1024; ++index) {
        short red, green, blue;
        getmcolor(index - VN_gridWM, &red, &green, &blue);
        mapcolor(index, red, green, blue);
    }
    load(VN_gridWM + VN_windowViewport, grid);
    load(128, {});
}

// ---- Sizes of the control panel ----

static struct {
    int32_t *size;
    double small, round; // with the small font, the size is normal * small + round
    int normal;          // -1: not in the file
} sizes[] = {{&vn_zonGrpHoff, 0.8, 0.5, -1}, {&vn_zonGrpVoff, 0.75, 0, -1},   {&vn_grpCtrHoff, 0.8, 0.5, -1},
             {&vn_grpCtrVoff, 0.75, 0, -1},  {&vn_zonPopHoff, 0.8, 0.5, -1},  {&vn_ctrPopVoff, 0.75, 0, -1},
             {&vn_tPFamillyW, 0.8, 0.5, -1}, {&vn_tPFamillyH, 0.75, 0.5, -1}, {&vn_sFFamillyW, 0.8, 0.5, -1},
             {&vn_sFFamillyH, 0.75, 0.5, -1}};

void vn_panelSizesFit()
{
    const bool isSmall = VN_screenRes == VN_SCREEN_SMALL;
    for (const auto &each : sizes)
        if (each.normal >= 0)
            *each.size = isSmall ? int32_t(each.normal * each.small + each.round) : each.normal;
    // The value box starts to the right of the mark and ends at the right edge.
    vn_left_box = isSmall ? 10 : 14;
    vn_right_box = vn_sFFamillyW - 6;
    vn_top_box = isSmall ? 13 : 17;
}

static void readSizes(FILE *file)
{
    for (auto &each : sizes) {
        if (fscanf(file, "%d", &each.normal) != 1)
            return;              // the file has only colours
        if ((&each - sizes) % 2) // a line has two sizes
            skipLine(file);
    }
    vn_panelSizesFit();
}

int VN_canvasReadColor(const char *path, int verbose)
{
    FILE *file = path ? fopen(path, "r") : nullptr;
    if (!file) {
        if (verbose)
            fprintf(stderr, "Cannot open %s file...(%s)\n", path ? path : "", strerror(errno));
        return 0;
    }

    skipRemarks(file);
    for (int16_t *colour : VN_appcol)
        storeColour(readColour(file), colour);
    load(VN_background, readColour(file));
    for (const int32_t *index : dialogColours) {
        // Dialogs use the pop-up planes, but must look the same in a window of their own.
        const Colour colour = readColour(file);
        loadIn(PUPDRAW, *index, colour);
        loadIn(NORMALDRAW, *index, colour);
    }
    loadColoursOverPictures();
    for (int i = 0; i < int(std::size(dialogRgb)); i += 3) {
        const Colour colour = readColour(file);
        for (int channel = 0; channel < 3; ++channel)
            *dialogRgb[i + channel] = colour.rgb[channel];
    }
    for (const int32_t *index : interfaceColours) {
        const Colour colour = readColour(file);
        if (mustLoad(index))
            load(*index, colour);
    }
    for (int i = 0; i < int(std::size(VN_colorGet)); ++i) {
        const Colour colour = readColour(file);
        storeColour(colour, VN_colorGet[i]);
        if (VN_colorFirst + i <= VN_colorLast)
            load(VN_colorFirst + i, colour);
    }
    for (const int32_t *index : fcurveColours) {
        const Colour colour = readColour(file);
        if (mustLoad(index))
            load(*index, colour);
    }
    for (int16_t *colour : VN_selectCol)
        storeColour(readColour(file), colour);
    readSizes(file);
    fclose(file);

    spreadOverPlanes();
    gflush();
    return 1;
}
