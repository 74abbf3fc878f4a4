// The dialog for the colours of the interface, which are changed at once

#include <stdlib.h>

#include <algorithm>
#include <memory>
#include <string>

#include "core/dialog/dialog.h"
#include "core/dialog/items.h"
#include "core/dialog/typed_text.h"
#include "core/model/graflist/colour.h"
#include "core/model/graflist/gprops.h"
#include "core/model/view.h"
#include "core/system/colour_models.h"
#include "core/system/event.h"
#include "core/system/hardware.h"
#include "core/system/process.h"
#include "core/system/temporary_value.h"
#include "core/system/textlist.h"
#include "core/system/vector.h"
#include "dialogs/desktop_colours.h"
#include "draw/colour_map.h"
#include "draw/interface_colours.h"
#include "editor/system/settings_dialogs.h"
#include "editor/ui/canvas.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/colour_fields.h"
#include "editor/ui/dialog/draw.h"
#include "editor/ui/file_browser.h"
#include "editor/ui/module.h"
#include "platform/gl/gl.h"
#include "sceneapi/property_table.h"

namespace
{
using enum dialogs::desktop_colours::Item;

// The parts are shorts because gl::getmcolor fills them through pointers.
struct Colour {
    short red, green, blue; // 0 to 255
};
} // namespace

// Labels and value fields are paired by position. The fields named RED, GREEN and BLUE hold the
// three numbers of whichever model is shown, so read them with vn_colourFieldsGet, which takes the
// model, and not one by one.
static constexpr vn_ColourFields FIELDS = {
    {RED_LABEL, GREEN_LABEL, BLUE_LABEL}, {RED, GREEN, BLUE}, MODEL, PREVIEW};
static constexpr int FIRST_SWATCH =
    LAST_PART + 1; // the items VIEW_COLOUR to LAST_PART have swatches from here on

// Kept while the dialog is closed
static int model = VN_COLOUR_RGB, current = VIEW_COLOUR, framed = 0;

// ---- The colour of an item ----

static int indexOf(int item)
{
    // The table holds pointers because the indices are variables that must be read at each call.
    // Its order has to match the items from VIEW_COLOUR on: VIEW_COLOUR + 3 picks VN_viewBack.
    static const int32_t *const parts[] = {&VN_windowViewport, &VN_windowBack,     &VN_windowTitle,
                                           &VN_viewBack,       &VN_dialogLight,    &VN_dialogDark,
                                           &VN_dialogGray,     &VN_statusWarning2, &VN_statusWarning1,
                                           &VN_statusText,     &VN_statusBack};
    // User colours lie in one run of the map, so USER_COLOURS + 2 gives VN_colorFirst + 2. There
    // is no range check: the item must be a part of the interface or a user colour.
    return item >= USER_COLOURS ? VN_colorFirst + item - USER_COLOURS : *parts[item - VIEW_COLOUR];
}

static bool isOfDialogs(int item)
{
    return item >= DIALOG_LIGHT && item <= DIALOG_GREY; // drawn in the pop-up planes
}

// Calls `use` with the index that the item's colour has in the colour map of the main window.
template <class Use>
static void inPlanesOf(int item, const Use &use)
{
    const int window = gl::winget();
    // The main window has to be current before the draw mode is read, because that is the mode
    // which is put back below.
    gl::winset(VN_sysid);
    const int planes = gl::getdrawmode();
    gl::drawmode(isOfDialogs(item) ? gl::PUPDRAW : gl::NORMALDRAW);
    use(indexOf(item));
    // Undone in reverse order: the mode goes back while the main window is still current, then the
    // caller's window returns.
    gl::drawmode(planes);
    gl::winset(window);
}

// Reads the live colour map. The dialog keeps no copy of the colours, so swatches and fields show
// whatever was set, loaded or restored last.
static Colour colourOf(int item)
{
    Colour colour = {};
    inPlanesOf(item, [&](int index) { gl::getmcolor(index, &colour.red, &colour.green, &colour.blue); });
    return colour;
}

static void setColour(int item, const Colour &colour)
{
    inPlanesOf(item, [&](int index) {
        gl::mapcolor(index, colour.red, colour.green, colour.blue);
        // Sets the colour below the grid, too. Where only the view's background is below it, the grid has its own
        // colour.
        if (VN_gridWM > 0 && !isOfDialogs(item) && item != VIEW_COLOUR)
            gl::mapcolor(VN_gridWM + index, colour.red, colour.green, colour.blue);
    });
    // The view's background is also kept with the graphics properties, so changing the map alone
    // would leave the two different.
    if (item == VIEW_COLOUR)
        VN_gpropsSetWireBackground(colour.red, colour.green, colour.blue, /*on=*/1);
    if (item >= USER_COLOURS) {
        // Keeps the stored user colour in step with the map for this single change. The functions
        // that replace the whole map call VN_colorGetMap instead.
        int16_t *const kept = VN_colorGet[item - USER_COLOURS];
        kept[0] = colour.red;
        kept[1] = colour.green;
        kept[2] = colour.blue;
    }
}

static VN_RGBA toParts(const Colour &colour)
{
    return {float(colour.red) / 255, float(colour.green) / 255, float(colour.blue) / 255, 0};
}

// The inverse of toParts. Clamping keeps each channel in 0 to 255, and adding .5 rounds to the
// nearest step: 0.5 gives 128 and 1 gives 255, while 51, which toParts turns into 0.2, comes back
// as 51.
static Colour toMap(const VN_RGBA &colour)
{
    const auto channel = [](float value) { return short(std::clamp(value, 0.f, 1.f) * 255 + .5f); };
    return {channel(colour.red), channel(colour.green), channel(colour.blue)};
}

// ---- Display ----

static void drawSwatch(__VN_Dialog *dialog, int item)
{
    // A part's radio button and its swatch are separate items at the same distance from their
    // first one: VIEW_COLOUR + 2 is shown in FIRST_SWATCH + 2. A user colour is its own swatch.
    vn_swatchDraw(dialog, item < USER_COLOURS ? FIRST_SWATCH + item - VIEW_COLOUR : item,
                  toParts(colourOf(item)));
}

static void drawFrame(__VN_Dialog *dialog, int item, const int16_t *red, const int16_t *green,
                      const int16_t *blue)
{
    // Item 0 stands for no frame.
    const VN_Scroll *swatch = item ? vn_dialogItem(dialog, item) : nullptr;
    if (!swatch)
        return;
    const vn_DialogDrawing drawing(swatch);
    gl::RGBcolor(*red, *green, *blue);
    // Two outlines, 2 and 3 pixels outside the swatch, make one frame of double width with a gap
    // of a pixel.
    for (const int wide : {2, 3})
        gl::recti(swatch->x1 - wide, swatch->y1 - wide, swatch->x2 + wide, swatch->y2 + wide);
}

static void frame(__VN_Dialog *dialog, int item)
{
    // The old frame is painted over first. In the other order, framing the same item again, as
    // drawAll does, would wipe out its frame.
    drawFrame(dialog, framed, &VN_rgbDialLightR, &VN_rgbDialLightG, &VN_rgbDialLightB);
    framed = item;
    drawFrame(dialog, framed, &VN_rgbDialDarkR, &VN_rgbDialDarkG, &VN_rgbDialDarkB);
}

static int drawAll(__VN_Dialog *dialog)
{
    // The items between LAST_PART and USER_COLOURS are no colours, and indexOf could not handle
    // them, so they are skipped.
    for (int item = VIEW_COLOUR; item <= LAST_USER_COLOUR; ++item)
        if (item <= LAST_PART || item >= USER_COLOURS)
            drawSwatch(dialog, item);
    frame(dialog, framed);
    vn_swatchDraw(dialog, PREVIEW, vn_colourFieldsGet(dialog, FIELDS, model));
    return 1;
}

// Shows the colour as numbers. The fields' callbacks are off meanwhile, as they would set the colour.
static void showCurrent(__VN_Dialog *dialog)
{
    for (const int item : FIELDS.values)
        vn_dialogItem(dialog, item)->refresh = nullptr;
    vn_colourFieldsSet(dialog, FIELDS, model, toParts(colourOf(current)));
    // This also installs the callbacks for the first time when the dialog opens.
    for (const int item : FIELDS.values)
        vn_dialogItem(dialog, item)->refresh = vn_deskColorApply;
    vn_swatchDraw(dialog, PREVIEW, toParts(colourOf(current)));
}

// Called when a colour field changes. The colour goes from the fields to the preview and the map,
// and the swatch then reads it back from the map. It takes effect at once, so there is nothing
// left to apply on OK.
int vn_deskColorApply(__VN_Dialog *dialog)
{
    const VN_RGBA colour = vn_colourFieldsGet(dialog, FIELDS, model);
    vn_swatchDraw(dialog, PREVIEW, colour);
    setColour(current, toMap(colour));
    drawSwatch(dialog, current);
    return 1;
}

void vn_deskColorModel(__VN_Dialog *dialog)
{
    // Cycles through models 0, 1 and 2, then 0 again. The numbers are computed afresh from the
    // map, so changing the model doesn't change the colour.
    model = (model + 1) % 3;
    vn_colourFieldsShowLabels(dialog, FIELDS, model);
    showCurrent(dialog);
}

// Marks parts of the interface by their radio button and user colours by a frame.
static void choose(__VN_Dialog *dialog, int item)
{
    // Needs the former item, so it must come before current is overwritten.
    if (current <= LAST_PART)
        VN_setStateItem(dialog, current, 0);
    current = item;
    if (item <= LAST_PART)
        VN_setStateItem(dialog, item, 1);
    // Passing 0 removes the frame when a part of the interface is chosen.
    frame(dialog, item >= USER_COLOURS ? item : 0);
    showCurrent(dialog);
}

// Brings everything in line after the whole map was replaced without setColour. The fields must be
// filled before drawAll, which draws the preview from them and would otherwise show the former
// colour.
static void showNewMap(__VN_Dialog *dialog)
{
    VN_colorGetMap();
    const Colour view = colourOf(VIEW_COLOUR);
    VN_gpropsSetWireBackground(view.red, view.green, view.blue, /*on=*/1);
    showCurrent(dialog);
    drawAll(dialog);
}

// ---- Colour files ----

// "" when the user cancels
static std::string chooseFile(__VN_Dialog *dialog, bool checkWrite, const char *title)
{
    std::string name = vn_typedText(dialog, FILE_NAME);
    // Leaves only the file's name: "a/b.col" becomes "b.col". Without a slash, rfind returns npos,
    // which wraps to 0 when 1 is added, so nothing is erased.
    name.erase(0, name.rfind('/') + 1);
    VN_Textlist *files =
        VN_dialogGetMultiIconFileNamePath(".col", name.empty() ? nullptr : name.c_str(), "Filename:", VN_cwd,
                                          /*multiple=*/0, /*unused=*/0, checkWrite, title);
    // The path is copied here because the list is disposed of in the next step.
    const std::string path = files && files->count > 0 ? std::string(files->entries[0].text) + ".col" : "";
    VN_textListDispose(&files);
    VN_dialDraw(dialog, VN_DIALOG_REDRAW);
    return path;
}

static void readFile(__VN_Dialog *dialog)
{
    const std::string path = chooseFile(dialog, /*checkWrite=*/false, "Read New Desktop Colours");
    // After cancelling or a failed load, the name field and the display stay as they are.
    if (path.empty() || !VN_colorMapLoad(path.c_str()))
        return;
    VN_setTexed(dialog, FILE_NAME, path.c_str());
    showNewMap(dialog);
}

static void saveFile(__VN_Dialog *dialog)
{
    const std::string path = chooseFile(dialog, /*checkWrite=*/true, "Save Desktop Colours");
    if (!path.empty() && VN_colorMapSave(path.c_str()))
        VN_setTexed(dialog, FILE_NAME, path.c_str());
}

static void loadDefaults(__VN_Dialog *dialog)
{
    gl::winset(VN_sysid);
    if (!VN_canvasReadColor((std::string(VN_resdir) + "/Colours.rsrc").c_str(), /*verbose=*/1))
        return;
    if (VN_activeCanvas)
        VN_serverDraw(VN_activeCanvas);
    showNewMap(dialog);
}

// ---- The dialog ----

void vn_dialogBackgroundColor()
{
    const TemporaryValue rgbActive(VN_rgbActive), rgbmode(VN_rgbmode);
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return;

    if (VN_bitPlanes == 8)
        for (int item = USER_COLOURS; item <= USER_TITLE; ++item)
            VN_setStateGhost(dialog, item, 1);
    VN_rgbmode = VN_rgbActive = 1;
    // Taken before the user can change anything, as Cancel goes back to this copy.
    VN_colorMapStore(VN_PROGRAM_COLOURS);
    VN_colorGetMap();
    // The choice survives from the last time the dialog was open. If it was a user colour, no
    // button is set and drawAll draws its frame again.
    for (int item = VIEW_COLOUR; item <= LAST_PART; ++item)
        VN_setStateItem(dialog, item, item == current);
    vn_colourFieldsShowLabels(dialog, FIELDS, model);
    showCurrent(dialog);
    // Nothing else here draws all the swatches at opening, so the hook must be in place before the
    // first draw.
    dialog->changeHook = drawAll;
    VN_dialogDraw(dialog);

    int item = 0;
    while (item != OK && item != CANCEL) {
        item = VN_dialogGetEvent(dialog);
        if ((item >= VIEW_COLOUR && item <= LAST_PART) ||
            (item >= USER_COLOURS && item <= LAST_USER_COLOUR)) {
            choose(dialog, item);
        } else if (item == READ) {
            readFile(dialog);
        } else if (item == SAVE) {
            saveFile(dialog);
        } else if (item == DEFAULT) {
            loadDefaults(dialog);
        } else if (item == MODEL) {
            vn_deskColorModel(dialog);
        } else if (item == PALETTE) {
            vn_colourFieldsPick(dialog, FIELDS, model);
        }
    }

    if (item == CANCEL) {
        // Changes were made directly in the map, so cancelling means restoring it, then refreshing
        // the stored user colours and the view's background that were derived from it.
        VN_colorMapRestore(VN_PROGRAM_COLOURS);
        VN_colorGetMap();
        const Colour view = colourOf(VIEW_COLOUR);
        VN_gpropsSetWireBackground(view.red, view.green, view.blue, /*on=*/1);
    } else {
        VN_colorMapStore(VN_PROGRAM_COLOURS); // so that they are restored when the screen is redrawn
    }
    // With the callbacks removed, closing the dialog can't set a colour any more.
    for (const int value : FIELDS.values)
        vn_dialogItem(dialog, value)->refresh = nullptr;
    dialog->changeHook = nullptr;
    VN_dialogClose(dialog);
}
