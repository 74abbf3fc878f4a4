// The menus and buttons of the palette editor

#include <iterator>
#include <string>
#include <utility>

#include "core/database/chapters.h"
#include "core/dialog/dialog.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "editor/database/chosen_file.h"
#include "editor/database/dialogs/rows.h"
#include "editor/palette/palette_commands.h"
#include "editor/palette/palette_editor.h"
#include "editor/palette/picture_files.h"
#include "editor/ui/message_field.h"
#include "editor/ui/status.h"

// The palette is allocated on the first call and never deleted, so no destructor runs for it when
// the program ends and the reference stays valid until then.
vn_Palette &vn_PaletteEditor::clipboard()
{
    static vn_Palette &kept = *new vn_Palette;
    return kept;
}

// Runs one entry of the edit menu, given by its position counted from 0, so the enumerators must
// keep the order of the menu. A number outside them, such as a negative one, changes nothing and
// returns false.
bool vn_PaletteEditor::editCommand(int entry, bool follows)
{
    // Each new flag depends only on the entry's own former one, so flags of 1, 0, 0 become 0, 1, 1
    // when inverted. The result is true even if no flag changes.
    const auto selectAll = [this](auto isSelected) {
        for (vn_PaletteEntry &changed : work->palette.entries)
            changed.isSelected = isSelected(changed);
        return true;
    };
    enum Entry {
        CUT,
        COPY,
        PASTE_BEFORE,
        PASTE_AFTER,
        TOGGLE_LOCKS,
        SELECT_ALL,
        INVERT_SELECTION,
        SELECT_NONE
    };
    switch (entry) {
    case CUT:
        return vn_paletteCut(*work, &clipboard(), follows);
    case COPY:
        return vn_paletteCopy(work->palette, &clipboard());
    case PASTE_BEFORE:
    case PASTE_AFTER:
        // An empty clipboard ends the test here, so the edited palette isn't touched.
        return clipboard().size() > 0 && vn_palettePaste(*work, clipboard(), entry == PASTE_BEFORE, follows);
    case TOGGLE_LOCKS:
        return vn_paletteToggleLocks(*work);
    case SELECT_ALL:
        return selectAll([](const vn_PaletteEntry &) { return true; });
    case INVERT_SELECTION:
        return selectAll([](const vn_PaletteEntry &former) { return !former.isSelected; });
    case SELECT_NONE:
        return selectAll([](const vn_PaletteEntry &) { return false; });
    default:
        return false;
    }
}

// Works like editCommand(), with the position in the operations menu. It gets no `follows`, so
// loading reads that switch itself.
bool vn_PaletteEditor::operation(int entry)
{
    enum Entry { MERGE, REMOVE_UNUSED, APPLY_DITHERED, APPLY, REDUCE, LOAD, SAVE };
    switch (entry) {
    case MERGE:
        return vn_paletteMerge(*work);
    case REMOVE_UNUSED:
        return vn_paletteRemoveUnused(*work);
    case APPLY_DITHERED:
    case APPLY:
        // The host may leave this function and reducePicture unset, and calling an empty
        // std::function throws, hence the test before each call.
        return applyToPicture && applyToPicture(entry == APPLY_DITHERED);
    case REDUCE:
        return reducePicture && reducePicture();
    case LOAD:
        load(isOn(VN_PAL_FOLLOW));
        return true;
    case SAVE:
        save();
        return true;
    default:
        return false;
    }
}

// Abandons a waiting swap or gradation. Both tests read the mode, so it may be reset only after
// them.
void vn_PaletteEditor::endMode()
{
    if (mode == SWAPPING)
        vn_paletteRelease(work->palette);
    if (mode == GRADATING) {
        work->palette.foreground = formerForeground;
        work->palette.background = formerBackground;
    }
    // The exchange also tells whether a mode was active; without one, a message that stands in the
    // status line for another reason is kept.
    if (std::exchange(mode, NONE) != NONE) {
        VN_displayStatus("");
        VN_statusDisplayMouse("", "", "");
    }
}

// Takes two clicks. The first holds the entries and starts the mode only if vn_paletteHold()
// succeeds; the second swaps. In between, endMode() can release what is held.
void vn_PaletteEditor::swap(bool follows)
{
    if (mode == SWAPPING) {
        vn_paletteSwap(*work, follows);
        mode = NONE;
        VN_displayStatus("");
    } else if (vn_paletteHold(work->palette)) {
        mode = SWAPPING;
        VN_statusDisplayMessage("Select other entries and click Swap, or Esc to cancel.", VN_SEVERITY_MODE);
    }
}

void vn_PaletteEditor::gradate()
{
    const auto channels = [this](int entry) { return work->palette.entries[size_t(entry)].channels; };
    if (mode == GRADATING) {
        // These are copies, taken before endMode() puts the former foreground and background back.
        // If those were 3 and 0 and the user then picked 10 and 20, the gradation runs between the
        // colours of 10 and 20, while 3 and 0 are current again.
        const vn_Channels first = channels(work->palette.foreground),
                          last = channels(work->palette.background);
        endMode();
        vn_paletteGradate(*work, first, last);
    } else {
        mode = GRADATING;
        formerForeground = work->palette.foreground;
        formerBackground = work->palette.background;
        VN_statusDisplayMouse("Pick start colour", "Pick end colour", "");
        VN_statusDisplayMessage("Click Grad to gradate entries or Esc to cancel.", VN_SEVERITY_MODE);
    }
}

static constexpr const char *fileKinds[] = {"pal", "dgt"};

// The file is read into a palette of its own, so a failed read leaves the edited one as it was.
// Its entries are pasted rather than replacing the whole palette.
void vn_PaletteEditor::load(bool follows)
{
    const std::optional<vn_ChosenFile> chosen =
        vn_chooseFile(chapters::palettes, fileKinds, VN_DBLEVEL_ELEMENTS);
    if (!chosen)
        return;
    const std::string &path = chosen->file;
    // A negative number means that no image was chosen, which ends the command without an error
    // message. Files with a single image give 0 without a question.
    const int image = vn_askImage(path);
    vn_Palette read;
    if (image < 0)
        return;
    if (vn_loadPalette(path, image, &read))
        vn_palettePaste(*work, read, /*isBefore=*/false, follows);
    else
        vn_printMessage(VN_SEVERITY_ERROR, "%s is no palette", path.c_str());
}

void vn_PaletteEditor::save() const
{
    const std::optional<vn_ChosenFile> chosen =
        vn_chooseFilePlace(chapters::palettes, fileKinds, VN_DBLEVEL_ELEMENTS);
    if (!chosen)
        return;
    const std::string &path = chosen->file;
    if (vn_savePalette(path, work->palette))
        vn_statusSaved(path.c_str());
    else
        vn_printMessage(VN_SEVERITY_ERROR, "Unable to write %s", path.c_str());
}

void vn_PaletteEditor::command(int part)
{
    const bool follows = isOn(VN_PAL_FOLLOW);
    switch (part) {
    case VN_PAL_EDIT:
        editCommand(chosenEntry(part), follows);
        return;
    case VN_PAL_OPERATIONS:
        operation(chosenEntry(part));
        return;
    case VN_PAL_FOLLOW:
    case VN_PAL_FRACTIONS:
        // The state of these switches is kept in the dialog's item, so a click only inverts it
        // there.
        return VN_setStateItem(dialog, item(part), !isOn(part));
    case VN_PAL_REVERSE:
        vn_paletteReverse(*work, follows);
        return;
    case VN_PAL_SORT:
        vn_paletteSort(*work, vn_PaletteOrder(chosenEntry(part)), follows);
        return;
    case VN_PAL_SWAP:
        return swap(follows);
    case VN_PAL_GRADATE:
        return gradate();
    case VN_PAL_LOAD:
        return load(follows);
    case VN_PAL_SAVE:
        return save();
    case VN_PAL_SIZE:
        // Confirming the field with an unchanged number must not count as an edit.
        if (const int size = VN_getTexedLong(dialog, item(part)); size != work->palette.size())
            vn_paletteResize(*work, size);
        return;
    case VN_PAL_MODEL:
        // A negative entry, for no choice, becomes 0, so colourModel always gets a valid lower
        // bound here.
        colourModel = std::max(chosenEntry(part), 0);
        return showModel();
    default:
        return;
    }
}
