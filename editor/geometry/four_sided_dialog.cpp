/*
 * Asks for the parametrization of a four-sided NURBS surface, and returns it in newly allocated
 * data. The choice is kept in a global variable that changes with each click, so a cancel has to
 * restore the former value. The data is allocated even then, and vn_fourSidedAccepted tells the
 * two cases apart.
 */
#include "core/construction/four_sided.h"
#include "core/dialog/dialog.h"
#include "dialogs/four_sided_surface.h"
#include "editor/geometry/curve_command.h"
#include "editor/ui/dialog.h"

using enum dialogs::four_sided_surface::Item;

static void choose(__VN_Dialog *dialog, int choice)
{
    vn_fourSidedParametrization = choice;
    // Choices count from 0 in the order of the items, which must be numbered without gaps.
    for (int item = FIRST_CHOICE; item <= LAST_CHOICE; ++item)
        VN_setStateItem(dialog, item, item == FIRST_CHOICE + choice);
}

void vn_nurbsFourSidedDialog(__VN_FourSidedData **data)
{
    if (__VN_Dialog *dialog = VN_dialogOpen(DIALOG)) {
        const int former = vn_fourSidedParametrization;
        choose(dialog, former);
        VN_dialogDraw(dialog);

        int item;
        while ((item = VN_dialogGetEvent(dialog)) != OK && item != CANCEL)
            if (item >= FIRST_CHOICE && item <= LAST_CHOICE)
                choose(dialog, item - FIRST_CHOICE);

        vn_fourSidedAccepted = item == OK;
        if (!vn_fourSidedAccepted)
            choose(dialog, former);
        VN_dialogClose(dialog);
    } else {
        vn_fourSidedAccepted = 1; // without a dialog, the present choice is used
    }

    *data = VN_fourSidedDataAllocate();
    if (*data)
        (*data)->parametrization = vn_fourSidedParametrization;
}
