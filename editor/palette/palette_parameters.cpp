/*
 * Makes a palette of few colours from a picture, with the number of colours, the bits per channel
 * and the kind of grouping chosen by the user. vn_makePalette() takes the defaults from the edited
 * palette, has them confirmed in the dialog, counts the picture's colours and then fills the
 * selection or replaces the whole palette. Cancelling the dialog or stopping the count leaves the
 * palette unchanged.
 */
#include "editor/palette/palette_parameters.h"

#include <initializer_list>
#include <string>
#include <utility>
#include <vector>

#include "core/system/question.h"
#include "dialogs/palette_parameters.h"
#include "editor/palette/palette_commands.h"
#include "editor/palette/shown_progress.h"
#include "editor/ui/dialog/run_dialog.h"

bool vn_askPaletteParameters(vn_PaletteParameters *chosen, bool isFixed)
{
    using enum dialogs::palette_parameters::Item;
    const auto fill = [&](__VN_Dialog *dialog) {
        VN_setTexed(dialog, COLOURS, std::to_string(chosen->colours).c_str());
        VN_setTexed(dialog, BITS, std::to_string(chosen->bits).c_str());
        for (const int item : {COLOURS_LABEL, COLOURS, COLOURS_ARROWS, BITS_LABEL, BITS, BITS_ARROWS})
            VN_setStateGhost(dialog, item, isFixed);
    };
    const auto clicked = [](__VN_Dialog *dialog, int item) {
        if (item >= FIRST_KIND && item < FIRST_KIND + 3)
            vn_chooseRadio(dialog, std::initializer_list<int>{FIRST_KIND, FIRST_KIND + 1, FIRST_KIND + 2},
                           item);
    };
    const auto accept = [&](__VN_Dialog *dialog) {
        // The button's offset is added to VN_CENTRE, so the three buttons must be in the order of
        // the vn_GroupColour values.
        for (int i = 0; i < 3; ++i)
            if (vn_itemIsOn(dialog, FIRST_KIND + i))
                chosen->kind = vn_GroupColour(VN_CENTRE + i);
        if (!isFixed) {
            chosen->colours = VN_getTexedLong(dialog, COLOURS);
            chosen->bits = VN_getTexedLong(dialog, BITS);
        }
    };
    // Numbers out of range, such as 1 colour or 9 bits, bring the dialog back with what was typed,
    // since `accept` has stored it in *chosen and `fill` shows that.
    while (vn_runDialog(DIALOG, fill, clicked, accept)) {
        // Fixed numbers skip the check: a single changeable entry gives 1 colour, which must be
        // accepted.
        if (isFixed || (chosen->colours >= 2 && chosen->colours <= vn_maxPaletteEntries &&
                        chosen->bits >= 2 && chosen->bits <= 8))
            return true;
        VN_dialogRequest("There are 2 to 65536 colours", "and 2 to 8 bits per channel.", "", "Ok");
    }
    return false;
}

bool vn_makePalette(vn_PaletteWork &work, const VN_PictureRGBA &picture, bool usesAlpha)
{
    const bool isForSelection = work.palette.selectedCount() > 0;
    const std::vector<int> changed = vn_changeableEntries(work.palette);
    vn_PaletteParameters chosen = {isForSelection ? int(changed.size()) : work.palette.size(),
                                   work.palette.bits, VN_AVERAGE_PIXEL};
    if (changed.empty() || !vn_askPaletteParameters(&chosen, isForSelection))
        return false;
    vn_ColourCount count(chosen.bits, usesAlpha);
    {
        vn_ShownProgress progress("Clip color reduction (press ESC to stop)");
        if (!count.add(picture, progress.callbackFor("Computing palette...")))
            return false;
    }
    vn_Palette made = count.palette(chosen.colours, chosen.kind);
    if (isForSelection)
        return vn_palettePaste(work, made);
    // Reads the old palette, so it has to come before the edit that overwrites it.
    vn_keepLockedEntries(&made, work.palette);
    return work.edit([&] { work.palette = std::move(made); });
}
