// The dialog of the paint tool: handles each click in it

#include "editor/paint/dialog.h"

#include <algorithm>
#include <string>
#include <utility>

#include "core/dialog/dialog.h"
#include "core/dialog/items.h"
#include "core/picture/picture.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/status.h"
#include "dialogs/texture_paint.h"
#include "editor/paint/clips.h"
#include "editor/paint/items.h"
#include "editor/paint/model_view.h"
#include "editor/paint/picture_view.h"
#include "editor/paint/tools.h"
#include "editor/palette/palette_editor.h"
#include "editor/palette/palette_parameters.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/draw.h"
#include "editor/ui/dialog/event.h"
#include "editor/ui/dialog/run_dialog.h"
#include "editor/ui/event.h"
#include "editor/ui/keymode.h"
#include "editor/ui/status.h"
#include "platform/gl/gl.h"

using enum dialogs::texture_paint::Item;

namespace
{
// Tells the palette editor which items of this dialog it works with.
constexpr vn_PaletteItems paletteItems =
    vn_paletteItems<dialogs::texture_paint::Item>({{VN_PAL_GRID, PALETTE_GRID},
                                                   {VN_PAL_OPERATIONS, PALETTE_MENU},
                                                   {VN_PAL_FOLLOW, FOLLOW},
                                                   {VN_PAL_MODEL, PALETTE_MODEL},
                                                   {VN_PAL_FIELDS, PALETTE_FIELDS, 4},
                                                   {VN_PAL_USE, USE_COUNTS, 7},
                                                   {VN_PAL_SIZE, PALETTE_SIZE}});

// Ties a run of consecutive items, both ends included, to the function that handles a click on
// them. A single item has first equal to last.
struct Command {
    int first, last; // items
    void (*run)(const VN_Event &click);
};
} // namespace

// Dereferences vn_paintSession without a check, so a session must exist before the dialog is built
// or a command runs.
static vn_PaintSession &session()
{
    return *vn_paintSession;
}

// ---- Commands

template <auto Function, auto... Arguments>
static void call(const VN_Event &)
{
    // Gives a function with fixed arguments the signature that Command needs, so it can stand in
    // the table without a wrapper of its own.
    Function(Arguments...);
}

template <auto Function>
static void withButton(const VN_Event &click)
{
    // Passes on click.value, for functions that act according to the button or entry that was
    // clicked.
    Function(click.value);
}

template <auto Flag>
static void flip(const VN_Event &)
{
    // Flag is a pointer to a bool member of the session. The changed state shows up when the
    // dialog is redrawn after the click.
    session().*Flag = !(session().*Flag);
}

// For two items that stand for the two values of one flag, such as ALL_POLYGONS and
// FLAGGED_POLYGONS. Clicking the one already chosen changes nothing.
template <auto Flag, bool Value>
static void set(const VN_Event &)
{
    session().*Flag = Value;
}

static void flipChannel(const VN_Event &click)
{
    // The channel items are consecutive, so the distance from CHANNELS is the index. The range in
    // the command table limits it to LAST_CHANNEL, and the session needs a channel for each of
    // these items.
    bool &channel = session().channels[size_t(click.code - CHANNELS)];
    channel = !channel;
}

static void pressPicture(const VN_Event &click)
{
    // A dummy clip has no picture to paint on, so presses are ignored.
    if (!session().clip->isDummy)
        vn_paintPictureViewEvent(click);
}

static void pressModel(const VN_Event &click)
{
    // Without an open 3D view the item is still there, but a press in it has nothing to act on.
    if (session().showsModel)
        vn_paint3DViewEvent(click);
}

static void clickClips(const VN_Event &click)
{
    vn_paintClipListClick(click.type == VN_EVENT_DIALOG_DOUBLE);
}

void vn_paintChooseTool(vn_PaintTool tool)
{
    // Sets toolBefore as well, so that the tool remembered there is the new one and not the one in
    // use before this choice.
    session().tool = session().toolBefore = tool;
    // The items stand in the order of vn_PaintTool, so tool n belongs to item TOOLS + n. Setting
    // them all leaves exactly one on if the tool has an item, and none if it doesn't.
    for (int item = TOOLS; item <= LAST_TOOL; ++item)
        VN_setStateItem(session().dialog, item, item == TOOLS + int(tool));
    vn_paintShowToolHelp(/*isForced=*/true);
}

static void chooseTool(const VN_Event &click)
{
    // The reverse of the mapping in vn_paintChooseTool: the item's distance from TOOLS is the
    // tool.
    vn_paintChooseTool(vn_PaintTool(click.code - TOOLS));
}

static void pasteAttributes(const VN_Event &)
{
    // The two flags are read at the click, so they can't be template arguments as with call.
    vn_paintPolygonAttribPaste(session().pastesCoordinates, session().pastesColours);
}

static void toggleList(const VN_Event &)
{
    session().showsPicture ? vn_paintClipListShow() : vn_paintShowPicture();
}

static void newClip(const VN_Event &)
{
    int width = 0, height = 0;
    // If no size is returned, no clip is made.
    if (!vn_paintNewClipSize(&width, &height))
        return;
    vn_paintClipBlank(width, height);
    // The list is on display instead of the picture and has to take in the new clip.
    if (!session().showsPicture)
        vn_paintClipListRefresh();
}

static void chooseMode(const VN_Event &click)
{
    // The range is checked before the cast, so a value that is no mode is ignored. Choosing the
    // present mode does nothing.
    if (click.value >= VN_PAINT_RGBA && click.value <= VN_PAINT_INDEXES &&
        click.value != session().clip->mode)
        vn_paintSetMode(vn_PaintMode(click.value));
}

static void flipCrop(const VN_Event &)
{
    // The functions called here change isCropping themselves and also draw or remove the box, so
    // the flag must not be flipped here.
    session().isCropping ? vn_paintCropModeOff() : vn_paintCropModeOn();
}

static void flipGrid(const VN_Event &)
{
    session().grid.isShown ? vn_paintGridHide() : vn_paintGridShow();
}

static void flipSnap(const VN_Event &)
{
    session().grid.snaps = !session().grid.snaps;
}

static void flipPreview(const VN_Event &)
{
    // Flips the flag first, then calls the function for the new state. While the flag is on,
    // undo() leaves the polygons alone.
    session().previewsVertices = !session().previewsVertices;
    session().previewsVertices ? vn_paintVertexPreviewOn() : vn_paintVertexPreviewOff();
}

static void applyEffect(const VN_Event &click)
{
    // Entries that come in pairs share one function, which gets the direction as a bool: true for
    // left and for mirroring in X.
    switch (click.value) {
    case VN_PEFFECT_LEFT:
    case VN_PEFFECT_RIGHT:
        return vn_paintRotateCommand(click.value == VN_PEFFECT_LEFT);
    case VN_PEFFECT_OFFSET:
        return vn_paintOffsetHalfCommand();
    case VN_PEFFECT_MIRROR_X:
    case VN_PEFFECT_MIRROR_Y:
        return vn_paintMirrorCommand(click.value == VN_PEFFECT_MIRROR_X);
    case VN_PEFFECT_PAINTERLY:
        return vn_paintApplyEffects();
    case VN_PEFFECT_TO_RGBA:
        return vn_paintToRGBA();
    case VN_PEFFECT_RESIZE:
        return vn_paintClipResize(*session().clip);
    case VN_PEFFECT_TO_UV:
        return vn_paintUVConvertCommand();
    default:
        return;
    }
}

static void useClipboard(const VN_Event &click)
{
    // Positions in the clipboard menu, from 0 to 3. Within this function they hide the dialog
    // items called COPY, PASTE and NEW_CLIP.
    enum { CUT, COPY, PASTE, NEW_CLIP };
    const bool isEmpty = !session().clipboard;
    if (click.value == CUT || click.value == COPY) {
        vn_paintClipCopy(click.value == CUT);
    } else if (click.value == PASTE && session().showsPicture) {
        // With the picture on display, Paste only chooses the tool, and the user then places the
        // contents.
        vn_paintChooseTool(VN_PAINT_PASTE);
    } else if (click.value == PASTE && !isEmpty) {
        // Over the list there is no place to point at, so the paste tool runs at once, as if for
        // the middle button.
        vn_paintPasteTool(VN_buttonMiddle);
    } else if (click.value == NEW_CLIP && !isEmpty) {
        vn_paintClipFromClipboard();
    }
    if (!session().showsPicture)
        vn_paintClipListRefresh();
}

// Reduces the original picture again, with the current palette.
static bool applyPalette(bool dithers)
{
    vn_PaintClip &clip = *session().clip;
    vn_IndexedPicture reduced;
    // Each step runs only if the one before succeeded, so outside index mode, or after a stopped
    // reduction, the result is false and the colours stay as they are. Starting from
    // clip.unreduced keeps the losses of one reduction from adding to those of the next.
    return clip.mode == VN_PAINT_INDEXES &&
           vn_paintReduce(clip.unreduced, clip.colours.palette, dithers, &reduced) &&
           clip.colours.edit([&] { clip.colours.picture = std::move(reduced); });
}

// ---- Undo

static void undo(bool isRedo, bool ofPolygons)
{
    if (ofPolygons && session().previewsVertices)
        return; // the preview will restore the colours itself
    // Polygons have one history for the session, while each clip has its own, so undoing a picture
    // affects just the chosen clip.
    VN_UndoList *steps = ofPolygons ? &session().modelHistory : &session().clip->history;
    isRedo ? VN_gamesRedo(steps) : VN_gamesUndo(steps);
    vn_paintNotifyForegroundChanged(/*isDragged=*/false); // the step may have changed the palette
    // The step may have changed the polygons, so the 3D view builds its model again.
    if (session().showsModel)
        vn_paintTaggedBuild();
    if (!session().showsPicture)
        vn_paintClipListRefresh(); // sizes and small pictures may have changed
}

// Fixes both arguments of undo() at compile time, which makes four table entries out of one
// function.
template <bool IsRedo, bool OfPolygons>
static void undoCommand(const VN_Event &)
{
    undo(IsRedo, OfPolygons);
}

using Session = vn_PaintSession;

// handle() runs every entry whose range holds the clicked item, so ranges must not overlap. BRUSH
// has no entry because its size is read at each click, and OK and DISCARD end the editor's loop
// instead.
static constexpr Command commands[] = {
    {PICTURE, PICTURE, pressPicture},
    {MODEL, MODEL, pressModel},
    {CLIPS, CLIPS, clickClips},
    {TOOLS, LAST_TOOL, chooseTool},
    {SHOW_HANDLES, SHOW_HANDLES, flip<&Session::showsHandles>},
    {PASTE_PLACES, PASTE_PLACES, flip<&Session::pastesCoordinates>},
    {PASTE_COLOURS, PASTE_COLOURS, flip<&Session::pastesColours>},
    {MIRROR, MIRROR, withButton<vn_paintPolygonAttribMirror>},
    {ROTATE, ROTATE, withButton<vn_paintPolygonAttribRotate>},
    {COPY, COPY, call<vn_paintPolygonAttribCopy>},
    {PASTE, PASTE, pasteAttributes},
    {GRID, GRID, call<vn_paintGridDialog>},
    {CROP, CROP, flipCrop},
    {SHOW_GRID, SHOW_GRID, flipGrid},
    {SNAP, SNAP, flipSnap},
    {FEATHERED, FEATHERED, flip<&Session::isFeathered>},
    {UNDO_POLYGONS, UNDO_POLYGONS, undoCommand<false, true>},
    {REDO_POLYGONS, REDO_POLYGONS, undoCommand<true, true>},
    {SAVE_PICTURE, SAVE_PICTURE, call<vn_paintPictureSave>},
    {LOAD_PICTURE, LOAD_PICTURE, call<vn_paintPictureLoad>},
    {NEW_CLIP, NEW_CLIP, newClip},
    {UNDO, UNDO, undoCommand<false, false>},
    {REDO, REDO, undoCommand<true, false>},
    {CLIP_LIST, CLIP_LIST, toggleList},
    {SHADING, SHADING, call<vn_paintShadingDialog>},
    {CHANNELS, LAST_CHANNEL, flipChannel},
    {COINCIDENT, COINCIDENT, flip<&Session::takesCoincident>},
    {ALL_POLYGONS, ALL_POLYGONS, set<&Session::takesAllPolygons, true>},
    {FLAGGED_POLYGONS, FLAGGED_POLYGONS, set<&Session::takesAllPolygons, false>},
    {PAINT_PICTURE, PAINT_PICTURE, set<&Session::paintsVertices, false>},
    {PAINT_VERTICES, PAINT_VERTICES, set<&Session::paintsVertices, true>},
    {PREVIEW, PREVIEW, flipPreview},
    {KEEP_PREVIEW, KEEP_PREVIEW, call<vn_paintVertexPreviewApply>},
    {LIVE, LIVE, flip<&Session::updatesModel>},
    {MODE, MODE, chooseMode},
    {EFFECTS, EFFECTS, applyEffect},
    {CLIPBOARD_MENU, CLIPBOARD_MENU, useClipboard},
};

// ---- The loop

namespace
{
// Lives as long as the dialog is in use: the constructor connects the palette editor and the
// drawing hook, run() handles the events, and the destructor takes the hook away again. Only one
// may exist at a time, because the hook finds it through `shown`.
class PaintDialog
{
  public:
    PaintDialog() : dialog(session().dialog), editor(dialog, paletteItems, session().clip->colours)
    {
        // The hook below captures nothing and reaches this object through `shown`, so this must be
        // set before anything draws the dialog, as openModel() does.
        shown = this;
        dialog->changeHook = [](__VN_Dialog *) {
            shown->draw();
            return 1;
        };
        // Held keys and the pointer's position are handled each time the editor is about to wait
        // for an event.
        editor.beforeWait = [this] { handleHeldKeys(); };
        editor.applyToPicture = applyPalette;
        // Makes a new palette from the clip's present picture. The picture itself is mapped to a
        // palette in applyPalette.
        editor.reducePicture = [] {
            vn_PaintClip &clip = *session().clip;
            return vn_makePalette(clip.colours, vn_paintPixels(clip.picture), /*usesAlpha=*/true);
        };
        editor.pictureChanged = [] { vn_paintNotifyForegroundChanged(/*isDragged=*/true); };
        // The radius is one less than the size in the text field: radius 0 is shown as 1.
        VN_setTexed(dialog, BRUSH, std::to_string(session().radius + 1).c_str());
        VN_scrollSetVisible(dialog, PICTURE, /*visible=*/1);
        VN_scrollSetVisible(dialog, CLIPS, /*visible=*/0);
        if (session().model)
            openModel();
        vn_paintClipActivate(session().clip);
        vn_paintGridFit();
        vn_paintViewFit();
        // Starts with the tool whose item is already on in the dialog.
        vn_paintChooseTool(toolOfItems());
    }
    ~PaintDialog()
    {
        // Goes first, as the hook would otherwise draw through an object that is being destroyed.
        dialog->changeHook = nullptr;
        vn_paintShowPicture();
        VN_statusDisplayMouse("", "", "");
        VN_statusDisplayMessage("", VN_SEVERITY_MODE);
        shown = nullptr;
    }
    // A copy would share the hook and `shown`, and its editor's callbacks would still point to the
    // first object.
    PaintDialog(const PaintDialog &) = delete;

    // Runs until the user discards the changes, or chooses OK and the clips can be saved.
    bool run()
    {
        for (;;) {
            const int end = editor.run(
                {OK, DISCARD}, [this] { showState(); }, [this](const VN_Event &click) { handle(click); });
            // DISCARD is tested first, so it saves nothing. If saving fails after OK, the editor
            // runs again and the user can correct the cause or discard.
            if (end == DISCARD || vn_paintClipsSave())
                return end == OK;
        }
    }

    // Reports the colour as final once the editor has returned from the drag.
    void pickFast(int button)
    {
        editor.pickFast(button);
        vn_paintNotifyForegroundChanged(/*isDragged=*/false);
    }

    static inline PaintDialog *shown;

  private:
    // Returns the tool that is chosen in the dialog.
    vn_PaintTool toolOfItems() const
    {
        // Searches downwards from the last tool and stops at the first item that is on.
        // VN_PAINT_PEN is not tested, so it is the result if none is.
        int tool = VN_PAINT_COLUMN_FILL;
        while (tool > VN_PAINT_PEN && !vn_itemIsOn(dialog, TOOLS + tool))
            --tool;
        return vn_PaintTool(tool);
    }

    // Opens the 3D view inside the dialog's window, which exists only after the first drawing.
    void openModel()
    {
        VN_dialogDraw(dialog);
        const vn_DialogDrawing drawing(dialog);
        const VN_Scroll &area = dialog->item(MODEL);
        // Items are placed in the same coordinates as the dialog, the 3D view within its window.
        // With the dialog at x1 = 100, an item from 300 to 700 gives a view from 201 to 599, which
        // leaves the item's border free.
        const auto windowX = [this](int x) { return int16_t(x - dialog->x1); };
        const auto windowY = [this](int y) { return int16_t(y - dialog->y1); };
        session().showsModel = vn_3Dopen(
            {windowX(area.x1 + 1), windowX(area.x2 - 1), windowY(area.y1 + 1), windowY(area.y2 - 1)});
        // If the view can't be opened, showsModel stays false and the dialog goes on with pictures
        // alone, as drawing and commands test that flag.
        if (!session().showsModel)
            return;
        vn_3Dmodel();
        vn_initCamera();
        vn_paintAllTextures3D();
    }

    // Brings the items and the model's texture up to date with the session. Passed to the editor's
    // loop, and called again after each step undone with the held key.
    void showState()
    {
        vn_paintNotifyForegroundChanged(/*isDragged=*/false);
        if (session().showsModel)
            vn_paintClipTexture3D(*session().clip);
        vn_paintMapInfo();
        vn_paintGhostItems();
        vn_paintShowToolHelp(/*isForced=*/false);
    }

    void draw()
    {
        // The overlays come after the picture, which would cover them if it were drawn later.
        session().showsPicture ? vn_paintViewRedraw() : vn_paintClipListDraw();
        vn_paintOverlaysRedraw();
        vn_paintBrushPreview();
        vn_paintClipboardPreviewDraw();
        if (session().showsModel)
            vn_paintElemDraw();
        for (const auto &[item, title] : {std::pair(EFFECTS, "Effects"), {CLIPBOARD_MENU, "Clipboard"}})
            vn_dialogPopupDraw(&dialog->item(item), title);
        editor.draw();
    }

    void handle(const VN_Event &click)
    {
        vn_paintReadBrushSize(); // a new size may have been typed, and the click may start a stroke
        // Looks through the whole table without stopping at a match. A click on an item without an
        // entry runs no command.
        for (const Command &command : commands)
            if (click.code >= command.first && click.code <= command.last)
                command.run(click);
        // The command may have chosen another clip or made a new one, so the editor is given the
        // colours of the one that is now current.
        editor.edit(session().clip->colours);
        if (!vn_dataOf<VN_TextEdit>(dialog, click.code))
            dialog->active = -1; // so that held keys aren't typed into a text field
    }

    // ---- While the dialog waits for events

    void handleHeldKeys()
    {
        vn_paintFunctionKeys();
        // Updates heldMode, so it must come before the tests of that mode.
        vn_paintCheckSupra();
        if (session().heldMode == VN_KEYMODE_HISTORY)
            undoWhileHeld();
        else if (session().heldMode == VN_KEYMODE_FRAME)
            showWhole();
        vn_paintShowToolHelp(/*isForced=*/false);
        followPointer();
    }

    bool isPointerIn(int item) const
    {
        int x, y;
        VN_getMouse(&x, &y);
        const VN_Scroll &area = dialog->item(item);
        // The comparisons are strict, so the item's border doesn't count as inside.
        return x > area.x1 && x < area.x2 && y > area.y1 && y < area.y2;
    }

    void showWhole()
    {
        const vn_DialogDrawing drawing(dialog);
        // The pointer decides which view is fitted. Outside both, or over a view that isn't shown,
        // nothing happens.
        if (session().showsModel && isPointerIn(MODEL)) {
            vn_paintFrameModel();
            vn_paintElemDraw();
        } else if (session().showsPicture && isPointerIn(PICTURE)) {
            vn_paintViewFit();
            vn_paintViewRedraw();
            vn_paintOverlaysRedraw();
        }
    }

    // With Shift, undoes changes of polygons instead.
    void undoWhileHeld()
    {
        editor.undoWhileHeld([this](bool isRedo) {
            undo(isRedo, vn_shiftHeld());
            showState();
            // A step can change picture, model and palette at once, so the whole dialog is drawn
            // again.
            VN_dialDraw(dialog, VN_DIALOG_REDRAW);
        });
        // The key may have been released by now, so the mode is checked again and can end.
        vn_paintCheckSupra();
    }

    // Shows the pointer's position while it moves.
    static void followPointer()
    {
        vn_dialogsShowChanges(); // the reads below wait for the user without showing them
        const int axes[] = {VN_coordx, VN_coordy};
        // Movement is queued only during this loop, so that the rest of the dialog doesn't receive
        // it as events.
        std::ranges::for_each(axes, gl::qdevice);
        short value = 0;
        int device;
        do {
            vn_paintShowPosition();
            // Waits for the next event. Movements in X or Y update the position, and anything else
            // ends the loop.
            device = gl::qread(&value);
        } while (device == axes[0] || device == axes[1]);
        std::ranges::for_each(axes, gl::unqdevice);
        // The event that ended the loop belongs to the editor, which would miss it if it weren't
        // put back into the queue.
        gl::qenter(device, value);
    }

    // Must stay before `editor`: members are initialised in the order of their declaration, and
    // the editor is built from this pointer.
    __VN_Dialog *const dialog;
    vn_PaletteEditor editor;
};
} // namespace

// May be called only while the dialog runs, as `shown` is null at other times.
void vn_paintFastColourPick(int button)
{
    PaintDialog::shown->pickFast(button);
}

bool vn_paintDialogRun()
{
    // The temporary object lasts until the result is known; its destructor then removes the hook
    // and clears the status texts before the caller goes on.
    return PaintDialog().run();
}
