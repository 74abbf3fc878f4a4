// The table of all gadgets, with their actions and places. For a new gadget, add a row here and a function in
// actions.cpp.

#include <string.h>

#include <array>

#include "core/matter/camera.h"
#include "core/system/hardware.h"
#include "draw/interface_colours.h"
#include "editor/system/hardware.h"
#include "editor/view/gadgets.h"
#include "editor/view/gadgets/actions.h"

// Maps each part of a view to its label, action and place. The rows name the kind of view they
// belong to, with ANY for parts not tied to a row of gadgets. On first use layOut() walks the rows
// once, adds up the text widths and stores the places by part. Drawing and hit testing both read
// these stored places, so a label and its clickable area move together.
static constexpr int ANY = 0, CURVES = VN_VIEW_FCURVES, SCHEMATIC = VN_VIEW_SCHEMATIC,
                     DOPE = VN_VIEW_DOPESHEET, ORTHO = VN_VIEW_ORTHOGRAPHIC, SHEET = VN_VIEW_SPREADSHEET;

// In the order of the title bar, from left to right
static constexpr VN_Gadget gadgets[] = {
    {VN_PART_CPTAG, "CPTAG", false, CURVES, vn_clickKeyMode},
    {VN_PART_SLOPE, "SLOPE", false, CURVES, vn_clickKeyMode},
    {VN_PART_INTERP, "INTERP", false, CURVES, vn_clickKeyMode},
    {VN_PART_SNAP, "SNAP", false, CURVES, vn_clickSnapshot},
    {VN_PART_SWAP, "SWAP", false, CURVES, vn_clickSwap},
    {VN_PART_SETKEY, "SETKEY", false, CURVES, vn_clickKeyMode},
    {VN_PART_EDITKEY, "EDITKEY", false, CURVES, vn_clickKeyMode},
    {VN_PART_EDITTAG, "EDITTAG", false, CURVES, vn_clickKeyMode},
    {VN_PART_EDITFCV, "EDITFCV", false, CURVES, vn_clickKeyMode},
    {VN_PART_CON, "CON", false, CURVES, vn_clickInterpolation},
    {VN_PART_LIN, "LIN", false, CURVES, vn_clickInterpolation},
    {VN_PART_SPL, "SPL", false, CURVES, vn_clickInterpolation},
    {VN_PART_SL0, "SL0", false, CURVES, vn_clickInterpolation},
    {VN_PART_PLA, "PLA", false, CURVES, vn_clickInterpolation},

    {VN_PART_CLEAN_ALL, "CLEAN_ALL", false, SCHEMATIC, vn_clickSort},
    {VN_PART_SCHEM_MODES, "XXXXXXXXXXXX", true, SCHEMATIC,
     vn_clickSchematicModes}, // room for vn_windowModeText()
    {VN_PART_OPEN_CLOSE, "OPEN/CLOSE", false, SCHEMATIC, vn_clickOpenClose},
    {VN_PART_DEFCOL, "DEFCOL", false, SCHEMATIC, vn_clickDefaultColours},
    {VN_PART_CLEAN, "CLEAN", false, SCHEMATIC, vn_clickSort},

    {VN_PART_ACTIV, "ACTIV", false, DOPE, vn_clickDopeSheet},
    {VN_PART_DEACT, "DEACT", false, DOPE, vn_clickDopeSheet},
    {VN_PART_COPY, "COPY", false, DOPE, vn_clickDopeSheet},
    {VN_PART_CUT, "CUT", false, DOPE, vn_clickDopeSheet},
    {VN_PART_PASTE, "PASTE", false, DOPE, vn_clickDopeSheet},
    {VN_PART_CLEAR, "CLEAR", false, DOPE, vn_clickDopeSheet},
    {VN_PART_DOPE_SETUP, "SETUP", false, DOPE, vn_clickDopeSheet},
    {VN_PART_LINK, "LINK", false, DOPE, vn_clickDopeSheet},
    {VN_PART_UNLINK, "UNLINK", false, DOPE, vn_clickDopeSheet},

    {VN_PART_X, "X", false, ORTHO, vn_clickAxis},
    {VN_PART_Y, "Y", false, ORTHO, vn_clickAxis},
    {VN_PART_Z, "Z", false, ORTHO, vn_clickAxis},

    {VN_PART_QUERY, "QUERY", false, SHEET, vn_clickSpreadsheet},
    {VN_PART_COLUMNS, "COLUMNS", false, SHEET, vn_clickSpreadsheet},
    {VN_PART_SORT, "SORT", false, SHEET, vn_clickSpreadsheet},
    {VN_PART_UPDATE, "UPDATE", false, SHEET, vn_clickSpreadsheet},
    {VN_PART_QUERIES, "QUERIES", true, SHEET, vn_clickQueries},
    {VN_PART_SPRD_SETUP, "SETUP", false, SHEET, vn_clickSpreadsheet},
    {VN_PART_SEL, "SEL", false, SHEET, vn_clickSpreadsheet},
    {VN_PART_DESEL, "DESEL", false, SHEET, vn_clickSpreadsheet},

    {VN_PART_ONE_TO_ONE, "1:1", false, ANY, vn_clickOneToOne},
    {VN_PART_SETUP, "SETUP", false, ANY, vn_clickDisplaySetup},
    {VN_PART_LAYOUT, LAYOUT_GLYPHS, false, ANY, vn_clickLayout},
    {VN_PART_CLIP, "CLIP", false, ANY, vn_clickClip},
    {VN_PART_GRAFPORT, nullptr, false, ANY, vn_clickScene},
    {VN_PART_CAM_HANDLER, nullptr, false, ANY, vn_clickCameraControl},
    {VN_PART_SELECT, nullptr, false, ANY, vn_clickSelect},
    {VN_PART_ZOOM, nullptr, false, ANY, vn_clickZoom},
    {VN_PART_MEMO_CAM, nullptr, false, ANY, vn_clickMemoCamera},
    {VN_PART_DISP_MODE, nullptr, true, ANY, vn_clickDisplayMode},
    {VN_PART_TITLE, nullptr, true, ANY, vn_clickTitle},
    {VN_PART_FCV_LIST, nullptr, false, ANY, vn_clickCurveList}};

// Null counts as no text and gives 0. The width has no spare pixel; layOut() adds one.
int vn_gadgetTextWidth(const char *text)
{
    constexpr int letter = 7; // width of a character; all are equally wide
    return text ? letter * int(strlen(text)) : 0;
}

// The distance from the left end at which the first gadget of a row begins, clear of the title and
// the memo cameras. Curve and orthographic views use the default.
static int startOfRow(int viewType)
{
    switch (viewType) {
    case DOPE:
        return 215;
    case SHEET:
        return 150;
    case SCHEMATIC:
        return VN_screenRes == VN_SCREEN_SMALL ? 230 : 250;
    default:
        return 250;
    }
}

namespace
{
// Parts without a row in the table keep a null gadget and an extent of zeros.
struct Entry {
    const VN_Gadget *gadget;
    VN_GadgetExtent extent;
};
} // namespace

// The array is indexed by part, so VN_PART_CLIP has to remain the highest part in the table. If a
// part were listed twice, the later row would win.
static std::array<Entry, VN_PART_CLIP + 1> layOut()
{
    std::array<Entry, VN_PART_CLIP + 1> entries = {};
    // No kind of view has the value -1, so the first row sets x.
    int x = 0, row = -1;
    for (const VN_Gadget &gadget : gadgets) {
        // A change of kind starts a new row. Gadgets of one kind must therefore stand together in
        // the table, or the later ones would be placed on top of the first.
        if (gadget.viewType != row)
            x = startOfRow(row = gadget.viewType);
        // CPTAG has five letters: 5 * 7 + 1 = 36. It starts at 250, so SLOPE starts at 250 + 36 +
        // 7 = 293, or at 291 on a small screen, where the gap in curve views is 5.
        const int width =
            vn_gadgetTextWidth(gadget.label) + 1 + (gadget.opensMenu ? vn_gadgetTextWidth(MENU_MARK) : 0);
        entries[gadget.part] = {&gadget, {x, width}};
        x += width + (row == CURVES && VN_screenRes == VN_SCREEN_SMALL ? 5 : 7);
    }

    // Parts of ANY got places in a row that is never drawn as such. Those with a fixed place are
    // corrected here, after the loop that would overwrite them. The zoom box, the memo cameras and
    // the display mode aren't, as vn_viewPartAt() uses ranges of its own for them.
    entries[VN_PART_ONE_TO_ONE].extent.x = VN_dovResetx;
    entries[VN_PART_LAYOUT].extent = {vn_titleLayout - (VN_screenRes == VN_SCREEN_SMALL ? 5 : 0), 22};
    entries[VN_PART_SELECT].extent = {1, 12};
    entries[VN_PART_TITLE].extent.x = 30;
    // measured from the right end
    entries[VN_PART_SETUP].extent.x = vn_titleSetup;
    // A distance from the right end to where the text begins, so users subtract it from the right
    // edge instead of adding it to the left one.
    entries[VN_PART_CLIP].extent.x = vn_titleSetup + VN_memoSpacing + 30;
    return entries;
}

static const Entry &entryOf(int part)
{
    // The places depend on the screen's size, which is known when this is first called.
    static const std::array<Entry, VN_PART_CLIP + 1> entries = layOut();
    // Stands in for a part outside the table's range: no gadget and an extent of -1.
    static constexpr Entry none = {nullptr, {-1, -1}};
    return part >= 0 && part <= VN_PART_CLIP ? entries[size_t(part)] : none;
}

// Null for a part out of range and for one without a row, so callers that take any part have to
// test the result.
const VN_Gadget *vn_gadget(VN_ViewPart part)
{
    return entryOf(part).gadget;
}

// The x of SETUP and CLIP counts from the right end, that of the other placed gadgets from the
// left. The caller has to know which applies.
VN_GadgetExtent vn_gadgetExtent(VN_ViewPart part)
{
    return entryOf(part).extent;
}
