// Keys that choose a tool, permanently or while they are held, and the texts that explain the mouse buttons

#include <stdint.h>

#include <algorithm>
#include <utility>

#include "core/dialog/dialog.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "dialogs/texture_paint.h"
#include "editor/paint/dialog.h"
#include "editor/paint/picture_view.h"
#include "editor/ui/dialog/event.h"
#include "editor/ui/keymode.h"
#include "editor/ui/status.h"
#include "platform/gl/gl.h"

using enum dialogs::texture_paint::Item;

// ---- Texts for the mouse buttons

namespace
{
// The texts for one tool. The comparison is of addresses, not of letters, which is enough because
// the texts are literals: should equal texts differ in address, they are just displayed again.
struct Help {
    const char *title, *left, *middle, *right;
    bool operator==(const Help &) const = default;
};
} // namespace

static constexpr const char *DRAW = "Draw, foreground colour", *DRAW_BACKGROUND = "Draw, background colour",
                            *FAST_PICK = "Fast colour pick", *FILL = "Fill colour under cursor",
                            *PICK_BACKGROUND = "Pick background colour", *FILL_TO = "Fill to backgrnd colour",
                            *CENTRE = "Position center", *RESET_CENTRE = "Reset center";

// In the order of vn_PaintTool
static constexpr Help helps[] = {
    {"Pen", DRAW, DRAW_BACKGROUND, FAST_PICK},
    {"Spray", DRAW, DRAW_BACKGROUND, FAST_PICK},
    {"Luminence painting", "Brighten ", "Darken", FAST_PICK},
    {"Smear", "Continuous smear", "Continuous smear", FAST_PICK},
    {"Blur", "Continuous blur", "One-time blur", FAST_PICK},
    {"Line", DRAW, DRAW_BACKGROUND, FAST_PICK},
    {"Ellipse", DRAW, DRAW_BACKGROUND, FAST_PICK},
    {"Rectangle", DRAW, DRAW_BACKGROUND, FAST_PICK},
    {"Flood Fill", FILL, PICK_BACKGROUND, FILL_TO},
    {"Horizontal line fill", FILL, PICK_BACKGROUND, FILL_TO},
    {"Vertical line fill", FILL, PICK_BACKGROUND, FILL_TO},
    {"Zoom", "Pan", "Zoom in", "Zoom out"},
    {"Pick colour in 2D or 3D view", "Pick foreground colour", PICK_BACKGROUND, "Selection rectangle"},
    {"Paste", "Paste", "Paste", "Paste"},
    {"3D view polygon selection", "Select poly", "Unselect poly", "Toggle Poly"},
    {"3D view polygon highlighting", "Highlight poly", "Unhighlight poly", "Toggle Poly"},
    {"Tag UV handles", "Tag", "Untag", "Toggle"},
    {"Scale tagged UV handles", "Scale", CENTRE, RESET_CENTRE},
    {"Rotate tagged UV handles", "Rotate", CENTRE, RESET_CENTRE},
    {"Translate tagged UV handles", "Translate", CENTRE, RESET_CENTRE},
    {"Move UV handles", "Move", "Move", "Move"},
    {"Raycast texture selection (+ polygon select/highlight)", "Texture + Select", "Texture + Highlight",
     "Texture"}};
// Catches a tool without a row, which would make helpOf read past the end or show the wrong texts.
// It checks the number of rows only, so their order has to be kept by hand.
static_assert(std::size(helps) == VN_PAINT_PICK_TEXTURE + 1);

// Starts from the tool's row and replaces just the texts that the held keys or the session alter.
// Cropping is tested first, as it takes over the mouse buttons whatever tool is chosen.
static Help helpOf(const vn_PaintSession &session, bool shift, bool control)
{
    if (session.isCropping)
        return {"Crop picture", "Crop", "Crop", "Crop"};
    Help help = helps[session.tool];
    switch (session.tool) {
    case VN_PAINT_PICK:
        if (session.paintsVertices)
            help.title = "Pick colour in 2D view or vertex colour in 3D view";
        return help;
    case VN_PAINT_LINE:
        if (shift)
            help.title = "Horizontal/vertical line";
        return help;
    case VN_PAINT_ELLIPSE:
        // Shift alone gives "Circle", Control alone "Ellipse outline" and both together "Circle
        // outline". The rectangle below follows the same pattern.
        help.title = shift ? control ? "Circle outline" : "Circle" : control ? "Ellipse outline" : "Ellipse";
        return help;
    case VN_PAINT_RECTANGLE:
        help.title = shift     ? control ? "Square outline" : "Square"
                     : control ? "Rectangle outline"
                               : "Rectangle";
        return help;
    case VN_PAINT_SELECT:
        // With Shift the buttons act on all polygons instead of one, while the title stays that of
        // the tool.
        return shift ? Help{help.title, "Select all polys", "Unselect all polys", "Toggle all polys"} : help;
    case VN_PAINT_HIGHLIGHT:
        return shift ? Help{help.title, "Highlight all polys", "Unhighlight all polys", "Toggle all polys"}
                     : help;
    default:
        return help;
    }
}

static bool isControlHeld()
{
    return gl::getbutton(gl::LEFTCTRLKEY) || gl::getbutton(gl::RIGHTCTRLKEY);
}

// Displays the texts only if they differ from those it displayed last, so it can be called again
// and again to follow Shift and Control. Use isForced after something else has written to the
// status line, as the comparison can't notice that.
void vn_paintShowToolHelp(bool isForced)
{
    // Starts with null pointers, which match no row, so the first call displays its texts.
    static Help shown = {};
    const Help help = helpOf(*vn_paintSession, vn_shiftHeld(), isControlHeld());
    if (!isForced && help == shown)
        return;
    shown = help;
    VN_statusDisplayMouse(help.left, help.middle, help.right);
    VN_statusDisplayMessage(help.title, VN_SEVERITY_MODE);
}

// ---- Keys that choose a tool permanently

void vn_paintFunctionKeys()
{
    // A function key pressed together with a modifier chooses no tool.
    if (vn_shiftHeld() || isControlHeld() || gl::getbutton(gl::LEFTALTKEY) || gl::getbutton(gl::RIGHTALTKEY))
        return;
    vn_PaintSession &session = *vn_paintSession;
    // Tool i belongs to the key F1KEY + i and to the item TOOLS + i, so keys, items and
    // vn_PaintTool have to run in the same order. A tool whose item is greyed can't be chosen by
    // its key either, which makes the rules in vn_paintGhostItems hold here too.
    for (int i = 0; i <= LAST_TOOL - TOOLS; ++i)
        if (gl::getbutton(gl::F1KEY + i) && !VN_getStateGhost(session.dialog, TOOLS + i))
            vn_paintChooseTool(vn_PaintTool(i));
}

// ---- Keys that are held

namespace
{
// Can't be mistaken for a tool, as tools count from 0.
constexpr int SAME_TOOL = -1;

// While key is held and isPossible agrees, tool replaces the session's tool. With SAME_TOOL the
// chosen tool stays and only the texts in the status line change.
struct HeldMode {
    VN_TSupraMode key;
    int tool;
    bool (*isPossible)(const vn_PaintSession &session);
};
} // namespace

// Stands in the table for modes without a condition, so that the search can call isPossible
// without a null test.
static bool always(const vn_PaintSession &)
{
    return true;
}

static bool showsModel(const vn_PaintSession &session)
{
    return session.showsModel;
}

static bool showsPicture(const vn_PaintSession &session)
{
    return session.showsPicture;
}

static bool showsList(const vn_PaintSession &session)
{
    return !session.showsPicture;
}

// For the tools that change handles: both views must be shown, with the handles visible and a UV
// texture on the current clip. The texture is tested for null before its method is read.
static bool showsHandles(const vn_PaintSession &session)
{
    const __VN_LclMap *texture = session.clip->texture;
    return session.showsPicture && !session.isCropping && session.showsModel && session.showsHandles &&
           texture && texture->method == VN_T2D_UV;
}

// Unlike showsHandles, this asks for neither a model nor a UV texture, but a preview of the
// vertices rules it out.
static bool canTag(const vn_PaintSession &session)
{
    return session.showsPicture && !session.isCropping && !session.previewsVertices;
}

static bool canPickTexture(const vn_PaintSession &session)
{
    return session.showsPicture && !session.isCropping;
}

// The first possible mode with a held key is used. Keys keep their names from other views: SLOPE has no slopes here.
static constexpr HeldMode heldModes[] = {{VN_KEYMODE_HISTORY, SAME_TOOL, always},
                                         {VN_KEYMODE_ORBIT, SAME_TOOL, showsModel},
                                         {VN_KEYMODE_DOLLY, SAME_TOOL, showsModel},
                                         {VN_KEYMODE_FRAME, SAME_TOOL, always},
                                         {VN_KEYMODE_ZOOM, VN_PAINT_ZOOM, showsPicture},
                                         {VN_KEYMODE_ZOOM, SAME_TOOL, showsModel},
                                         {VN_KEYMODE_SELECT, VN_PAINT_PICK, always},
                                         {VN_KEYMODE_DELETE, SAME_TOOL, showsList},
                                         {VN_KEYMODE_RAYCASTPOLYGON, VN_PAINT_SELECT, showsModel},
                                         {VN_KEYMODE_HIGHLIGHTPOLYGON, VN_PAINT_HIGHLIGHT, showsModel},
                                         {VN_KEYMODE_MOVE, VN_PAINT_MOVE, showsHandles},
                                         {VN_KEYMODE_ROTATION, VN_PAINT_ROTATE, showsHandles},
                                         {VN_KEYMODE_SCALE, VN_PAINT_SCALE, showsHandles},
                                         {VN_KEYMODE_TRANSLATION, VN_PAINT_TRANSLATE, showsHandles},
                                         {VN_KEYMODE_TAG, VN_PAINT_TAG, canTag},
                                         {VN_KEYMODE_SLOPE, VN_PAINT_PICK_TEXTURE, canPickTexture}};

// Writes the texts for modes that keep the tool; for the others changeTool does it. Undo and
// deletion act on clips or polygons here and so have their own texts, while the remaining modes
// use the general ones.
static void tellMode(VN_TSupraMode mode)
{
    if (mode == VN_KEYMODE_HISTORY) {
        VN_statusDisplayMouse("Undo", "", "Redo");
        VN_statusDisplayMessage(vn_shiftHeld() ? "Undo/Redo polygon operations" : "Undo/Redo clip operations",
                                VN_SEVERITY_MODE);
    } else if (mode == VN_KEYMODE_DELETE) {
        VN_statusDisplayMouse("Delete", "Delete", "Delete");
        VN_statusDisplayMessage("Delete user clip", VN_SEVERITY_MODE);
    } else {
        VN_displayMessages(mode);
    }
}

// Redraws the handles, as some tools also show the centre of rotation and scaling.
static void changeTool(vn_PaintTool tool)
{
    vn_paintSession->tool = tool;
    // Forced, because tellMode may have written other texts meanwhile and vn_paintShowToolHelp
    // would take its own for still displayed.
    vn_paintShowToolHelp(/*isForced=*/true);
    if (vn_paintSession->showsHandles)
        vn_paintOverlaysRedraw();
}

// Has to be called repeatedly, as it compares the keys with heldMode, where 0 means that no mode
// is active. One call either keeps the active mode, ends it or looks for a new one. While a mode
// is active no other key is considered, and after its end the next key is seen in the next call.
void vn_paintCheckSupra()
{
    vn_PaintSession &session = *vn_paintSession;
    if (session.heldMode) {
        if (VN_isSupraModeValid(VN_TSupraMode(session.heldMode)))
            return;
        // Modes that kept the tool end here as well: the tool is then set to itself, but its texts
        // come back.
        session.heldMode = 0;
        return changeTool(session.toolBefore);
    }
    // The order of the table decides. VN_KEYMODE_ZOOM is listed twice: if the picture is shown,
    // the first row switches to the zoom tool, and if only the model is shown, the second row
    // keeps the present tool.
    const auto mode = std::ranges::find_if(heldModes, [&](const HeldMode &one) {
        return VN_isSupraModeValid(one.key) && one.isPossible(session);
    });
    if (mode == std::end(heldModes))
        return;
    session.heldMode = mode->key;
    // Saved even if the tool stays, because releasing the key restores toolBefore in both cases.
    session.toolBefore = session.tool;
    if (mode->tool == SAME_TOOL)
        return tellMode(mode->key);
    changeTool(vn_PaintTool(mode->tool));
}
