// The colour palette, from which all dialogs can take colours that the user has made before

#include <stdio.h>

#include "core/system/colour_models.h"
#include "core/system/event.h"
#include "dialogs/colour_palette.h"
#include "editor/palette/palette_dialog.h"
#include "editor/palette/palette_editor.h"
#include "editor/ui/dialog/colour_fields.h"
#include "editor/ui/dialog/run_dialog.h"
#include "platform/gl/gl.h"

namespace
{
using enum dialogs::colour_palette::Item;

constexpr vn_PaletteItems items =
    vn_paletteItems<dialogs::colour_palette::Item>({{VN_PAL_GRID, GRID},
                                                    {VN_PAL_LOAD, LOAD},
                                                    {VN_PAL_SAVE, SAVE},
                                                    {VN_PAL_MODEL, MODEL},
                                                    {VN_PAL_FIELDS, CHANNELS, 4},
                                                    {VN_PAL_SIZE, SIZE},
                                                    {VN_PAL_FRACTIONS, FRACTIONS}});

class PaletteDialog
{
  public:
    PaletteDialog(__VN_Dialog *opened, vn_PaletteWork &palette, const VN_RGBA &chosen)
        : dialog(opened), work(palette), colour(chosen), editor(opened, items, palette)
    {
        // The hook is a plain function without captures, so it finds this object through the
        // static shown, which must be set before the hook can run.
        shown = this;
        dialog->changeHook = [](__VN_Dialog *) {
            shown->draw();
            return 1;
        };
    }
    ~PaletteDialog() { dialog->changeHook = nullptr; }
    PaletteDialog(const PaletteDialog &) = delete;

    // Returns false if the user cancels.
    bool run()
    {
        // The editor's loop returns the item that ended it, so OK gives true and CANCEL false.
        return editor.run(
                   {OK, CANCEL}, [this] { showState(); },
                   [this](const VN_Event &event) { handle(event.code); }) == OK;
    }

  private:
    void draw()
    {
        const VN_Scroll &area = dialog->item(CURRENT);
        const float channels[] = {colour.red, colour.green, colour.blue};
        gl::c3f(channels);
        gl::rectf(float(area.x1 + 1), float(area.y1 + 1), float(area.x2 - 1), float(area.y2 - 1));
        editor.draw();
    }

    void showState()
    {
        const float channels[] = {colour.red, colour.green, colour.blue, colour.alpha};
        for (int i = 0; i < 4; ++i) {
            char text[32];
            // Both forms show the same channel: 0.5 reads 0.500 as a fraction, otherwise int(0.5 *
            // 255 + 0.5) = 128. Adding the half makes the cut to int round to the nearest number.
            if (vn_itemIsOn(dialog, FRACTIONS))
                snprintf(text, sizeof text, "%c  %1.3f", "RGBA"[i], double(channels[i]));
            else
                snprintf(text, sizeof text, "%c  %3d", "RGBA"[i], int(channels[i] * 255 + 0.5f));
            VN_setItemTitle(dialog, NUMBERS + i, text);
        }
        VN_setStateGhost(dialog, UNDO, !VN_isUndo(work.steps()));
        VN_setStateGhost(dialog, REDO, !VN_isRedo(work.steps()));
        for (const int item : {TO_FOREGROUND, TO_BACKGROUND})
            VN_setStateGhost(dialog, item, editor.isAsking());
    }

    void handle(int item)
    {
        // Gets the clicks that the editor doesn't handle itself. OK and CANCEL don't arrive here,
        // as they end the editor's loop first.
        if (item == UNDO)
            VN_gamesUndo(work.steps());
        else if (item == REDO)
            VN_gamesRedo(work.steps());
        else if (item == TO_FOREGROUND || item == TO_BACKGROUND)
            store(item == TO_FOREGROUND ? work.palette.foreground : work.palette.background);
    }

    void store(int entry)
    {
        vn_PaletteEntry &changed = work.palette.entries[size_t(entry)];
        // A locked entry is left alone before work.edit is reached, so no edit is started for it.
        if (changed.isLocked)
            return;
        const float channels[] = {colour.red, colour.green, colour.blue, colour.alpha};
        work.edit([&] {
            // Scales 0 to 1 to the palette's own range: with a top of 255, 0.5 becomes 127.5 + 0.5
            // = 128.
            for (size_t i = 0; i < 4; ++i)
                changed.channels[i] = uint8_t(channels[i] * float(work.palette.top()) + 0.5f);
        });
    }

    static inline PaletteDialog *shown;
    __VN_Dialog *const dialog;
    vn_PaletteWork &work;
    const VN_RGBA colour; // with which the dialog was opened
    vn_PaletteEditor editor;
};
} // namespace

VN_RGBA VN_dialogPalettes(VN_RGBA colour, int model)
{
    // Created at the first call and never deleted, so entries edited in one dialog are there in
    // the next.
    static vn_PaletteWork &work = *new vn_PaletteWork; // the palette outlives the dialog
    if (work.palette.entries.empty())
        work.palette = vn_defaultPalette();

    const vn_UseRgbMode inRgb;
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return colour;
    VN_RGBA passed = colour;
    VN_colorConvert(colour, model, &passed, VN_COLOUR_RGB);
    // Alpha is put back afterwards, so it doesn't depend on what the conversion writes there.
    passed.alpha = colour.alpha;
    // Read before the user can change it, because Cancel puts the switch back below.
    const int fractions = vn_itemIsOn(dialog, FRACTIONS);
    bool isAccepted = false;
    try {
        // The temporary is destroyed at the end of this statement, also when NoInput is thrown, so
        // the hook is removed while the dialog is still open. After NoInput, isAccepted is still
        // false, which counts as Cancel.
        isAccepted = PaletteDialog(dialog, work, passed).run();
    } catch (const gl::NoInput &) { // no further input can come
    }
    if (!isAccepted)
        VN_setStateItem(dialog, FRACTIONS, fractions);
    VN_dialogClose(dialog);
    // Undo steps last for one dialog, whereas changes to the entries stay, even after Cancel.
    work.forgetSteps();
    if (!isAccepted)
        return colour;

    const uint32_t chosen = work.palette.shown(work.palette.foreground);
    // Red is in the lowest byte: for 0x0080ff, level(0) is 1, level(8) is 128 / 255 = 0.502 and
    // level(16) is 0.
    const auto level = [=](int shift) { return float(chosen >> shift & 255) / 255; };
    VN_colorConvert({level(0), level(8), level(16), 1}, VN_COLOUR_RGB, &colour, model);
    return colour;
}
