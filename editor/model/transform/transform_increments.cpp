// The dialog for how far a pixel of the mouse scales, rotates and translates

#include <stdio.h>

#include "core/database/settings.h"
#include "core/dialog/dialog.h"
#include "dialogs/increments.h"
#include "editor/model/transform.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/run_dialog.h"

using enum dialogs::increments::Item;

// The first of each four fields, in the order of VN_glbIncrem. Rotations are shown in degrees.
static constexpr struct {
    int item;
    float toShown, toStored;
} rows[3] = {{SCALING, 1, 1}, {ROTATION, 57.29577951308232f, 0.0174532925f}, {TRANSLATION, 1, 1}};

void VN_dialogIncrementPref()
{
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return;

    for (int row = 0; row < 3; ++row)
        for (int i = 0; i < 4; ++i) {
            char text[64];
            snprintf(text, sizeof text, "%1.6f", double(VN_glbIncrem[row][i] * rows[row].toShown));
            VN_setTexed(dialog, rows[row].item + i, text);
        }
    if (!vn_askDialog(dialog, OK, CANCEL))
        return;

    for (int row = 0; row < 3; ++row)
        for (int i = 0; i < 4; ++i)
            VN_glbIncrem[row][i] = VN_getTexedFloat(dialog, rows[row].item + i) * rows[row].toStored;
}
