/*
 * Carries the mouse preferences between the settings file and a dialog, whose items hold warp,
 * display and bell in place of variables. Reading fills the items first and then applies what they
 * contain, so the values in effect are the ones the dialog shows. Writing takes the same items
 * back out of the dialog; the mouse position alone comes from a variable.
 */
#include <math.h>

#include "core/database/setupfile/setup_sections.h"
#include "core/dialog/dialog.h"
#include "core/editor_calls.h"
#include "core/system/tokens.h"
#include "editor/ui/canvas.h"
#include "editor/ui/status.h"
#include "platform/gl/gl.h"

// ---- Mouse: warp and bell are kept in the texts of their dialog ----

enum { DIALOG_MOUSE = 1860, ITEM_WARP = 6, ITEM_DISPLAY = 9, ITEM_BELL = 16 };

static void setWholeNumber(__VN_Dialog *dialog, int item, float value)
{
    char text[32];
    // round() takes halves away from zero, so 2.5 is shown as 3; "%.0f" alone would usually print
    // 2.
    snprintf(text, sizeof text, "%.0f", round(value));
    VN_setTexed(dialog, item, text);
}

void vn_mousePreferencesRead(FILE *file)
{
    __VN_Dialog *dialog = VN_dialogGet(DIALOG_MOUSE);
    bool warp = false, display = false, bell = false;

    // The four keywords may come in any order, and the first other word ends the loop.
    while (vn_inToken(file)) {
        if (vn_isToken("DIAL_MOUSE_POS")) {
            vn_inSvalue(file, &VN_template.dialMousePos);
        } else if (vn_isToken("DIAL_MOUSE_WARP")) {
            warp = vn_inFvalueNa(file);
            if (dialog && warp)
                setWholeNumber(dialog, ITEM_WARP, vn_fvalue);
        } else if (vn_isToken("DIAL_MOUSE_DISP")) {
            display = vn_inFvalueNa(file);
            if (dialog && display)
                setWholeNumber(dialog, ITEM_DISPLAY, vn_fvalue);
        } else if (vn_isToken("DIAL_MOUSE_BELL")) {
            bell = vn_inSvalueNa(file);
            if (dialog && bell)
                VN_setStateItem(dialog, ITEM_BELL, vn_svalue != 0);
        } else {
            break;
        }
    }

    // Warp and display are applied as a pair: if the file has just one of them, its text changes
    // in the dialog but nothing is set here.
    if (dialog && warp && display)
        VN_mouseWarpSet(VN_getTexedFloat(dialog, ITEM_WARP), VN_getTexedFloat(dialog, ITEM_DISPLAY));
    if (dialog && bell) {
        int state = 0;
        VN_getStateItem(dialog, ITEM_BELL, &state);
        gl::setbell(state);
    }
}

void vn_mousePreferencesWrite(FILE *file)
{
    __VN_Dialog *dialog = VN_dialogGet(DIALOG_MOUSE);
    if (!dialog) {
        fputc('\n', file);
        return;
    }

    int bell = 0;
    VN_getStateItem(dialog, ITEM_BELL, &bell);

    vn_outKeyword(file, "PREFERENCE_MOUSE");
    VN_setIndent(1);
    vn_outNumber(file, "DIAL_MOUSE_POS", VN_template.dialMousePos);
    vn_outKeyword(file, "DIAL_MOUSE_WARP");
    vn_outFvalue(file, VN_getTexedFloat(dialog, ITEM_WARP));
    vn_outKeyword(file, "DIAL_MOUSE_DISP");
    vn_outFvalue(file, VN_getTexedFloat(dialog, ITEM_DISPLAY));
    vn_outNumber(file, "DIAL_MOUSE_BELL", bell);
    VN_setIndent(-1);
}
