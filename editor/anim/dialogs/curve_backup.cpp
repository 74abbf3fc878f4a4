/*
 * Keeps a copy of a curve's keys, so that a dialog can edit the curve directly and still find out
 * or undo what changed. The copy is made on construction; comparing and restoring go through the
 * stored pointer, so the curve must outlive the backup. Separate helpers mark a key in the views
 * and place a dialog on the screen.
 */
#include "editor/anim/dialogs/curve_backup.h"
#include "core/dialog/dialog.h"

#include <algorithm>

#include "core/system/hardware.h"
#include "editor/fcurve_editor/edited_curve.h"
#include "editor/ui/dialog/draw.h"

vn_CurveBackup::vn_CurveBackup(fcurve *edited)
    : fcv(edited), keys(edited->keys, edited->keys + edited->nbKeys)
{
}

// The kept keys include their slopes, so these aren't computed again.
void vn_CurveBackup::restore() const
{
    vn_fcurveSetKeys(fcv, keys.data(), int(keys.size()));
    VN_fcvMinMaxValue(fcv);
    vn_fcurveSetChanged(fcv);
}

static bool isSame(const VN_Fcvkey &a, const VN_Fcvkey &b)
{
    // keyType includes the highlight bit, so highlights have to be off before isEdited is asked,
    // or they count as edits.
    return a.time == b.time && a.value == b.value && a.leftSlope == b.leftSlope &&
           a.rightSlope == b.rightSlope && a.slopeFlags == b.slopeFlags && a.interp == b.interp &&
           a.keyType == b.keyType && a.pathPoint == b.pathPoint;
}

bool vn_CurveBackup::isEdited() const
{
    return !std::equal(fcv->keys, fcv->keys + fcv->nbKeys, keys.begin(), keys.end(), isSame);
}

void vn_highlightKey(fcurve *fcv, int key, bool on)
{
    if (key < 0 || key >= fcv->nbKeys)
        return;
    int16_t &type = fcv->keys[key].keyType;
    type = int16_t(on ? type | VN_KEY_HIGHLIGHT : type & ~VN_KEY_HIGHLIGHT);
}

void vn_placeAboveCurves(__VN_Dialog *dialog, bool *placed)
{
    // With a screen height of 1000 and a dialog of 300, the lower edge goes to 500 + (500 - 300) /
    // 2 = 600.
    const int half = VN_ymaxscreen / 2, height = dialog->y2 - dialog->y1;
    if (!*placed)
        vn_dialogMoveBy(dialog, /*dx=*/0, half + (half - height) / 2 - dialog->y1);
    *placed = true;
}
