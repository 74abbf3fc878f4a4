/*
 * Runs a dialog that edits the paint session's grid while it is open. Each event of an item other
 * than Cancel copies all fields into the grid, lets vn_paintGridFit correct them and writes the
 * result back to the fields. The grid is visible meanwhile, and is hidden at the end if it was
 * hidden before.
 */
#include <algorithm>

#include "core/dialog/typed_text.h"
#include "dialogs/paint_grid.h"
#include "editor/paint/clips.h"
#include "editor/paint/picture_view.h"
#include "editor/ui/dialog/draw.h"
#include "editor/ui/dialog/run_dialog.h"

// The grid follows the numbers at once, and Cancel keeps the changes, too.
void vn_paintGridDialog()
{
    using enum dialogs::paint_grid::Item;
    constexpr int right = 145, up = -247; // moves the dialog over unused parts of the paint dialog
    vn_PaintSession &session = *vn_paintSession;
    vn_PaintGrid &grid = session.grid;
    const vn_PaintPicture &picture = session.clip->picture;
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return;
    vn_dialogMoveBy(dialog, right, up);

    const bool wasShown = grid.isShown;
    vn_paintGridShow();
    const auto show = [&] {
        const bool isFree = grid.origin == vn_PaintGrid::OFFSETS;
        const auto showNumber = [dialog](int item, int value, int least, int most, bool isGrey) {
            // Keeps the range at least 1 wide. With a single column the offset could only go from
            // 0 to 0, so the slider gets 0 to 1 and is greyed instead.
            VN_setSliderMinMaxi(dialog, item, least, std::max(most, least + 1));
            // Rewrites a number only if it differs, so a field that needs no correction keeps its
            // text as typed.
            if (VN_getTexedLong(dialog, item) != value)
                vn_showNumber(dialog, item, value, /*decimals=*/0);
            for (int field = item; field < item + 3; ++field) // with its arrows and its slider
                VN_setStateGhost(dialog, field, isGrey);
        };
        showNumber(COLUMNS, grid.columns, 1, picture.width - 1, /*isGrey=*/false);
        showNumber(ROWS, grid.rows, 1, picture.height - 1, /*isGrey=*/false);
        showNumber(X_OFFSET, grid.xOffset, 0, grid.columns - 1, !isFree || grid.columns == 1);
        showNumber(Y_OFFSET, grid.yOffset, 0, grid.rows - 1, !isFree || grid.rows == 1);
    };
    VN_setPopMenuSel(dialog, ORIGIN, /*menuId=*/1, grid.origin);
    // An offset of 0 equals what the field already holds, so showNumber doesn't write it and it
    // needs this text.
    for (const int item : {COLUMNS, ROWS, X_OFFSET, Y_OFFSET})
        VN_setTexed(dialog, item, "0");
    show();
    VN_dialDraw(dialog, VN_DIALOG_FIRST_DRAWING);
    for (int item = 0; item != OK && item != CANCEL;) {
        item = VN_dialogGetEvent(dialog);
        // OK passes this test, so the numbers typed last are still taken before the loop ends.
        if (item <= 0 || item == CANCEL)
            continue;
        grid.origin = vn_PaintGrid::Origin(VN_popupGetSelItem(dialog, ORIGIN));
        grid.columns = VN_getTexedLong(dialog, COLUMNS);
        grid.rows = VN_getTexedLong(dialog, ROWS);
        grid.xOffset = VN_getTexedLong(dialog, X_OFFSET);
        grid.yOffset = VN_getTexedLong(dialog, Y_OFFSET);
        vn_paintGridFit(); // keeps the grid inside the picture
        show();
    }
    vn_dialogMoveBy(dialog, -right, -up);
    VN_dialogClose(dialog);
    if (!wasShown)
        vn_paintGridHide();
}
