// Edits a key of a curve by numbers, and the other keys from there.

#include <algorithm>
#include <iterator>
#include <stdio.h>

#include "core/anim/path.h"
#include "core/anim/path/path_item.h"
#include "core/dialog/dialog.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/spline.h"
#include "core/model/model.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "core/system/vector.h"
#include "dialogs/f_curve_key.h"
#include "editor/anim/dialogs.h"
#include "editor/anim/dialogs/curve_backup.h"
#include "editor/fcurve_editor.h"
#include "editor/fcurve_editor/edited_curve.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/number_fields.h"
#include "editor/ui/dialog/run_dialog.h"
#include "sceneapi/property_table.h"

namespace
{
using enum dialogs::f_curve_key::Item;
// The order has to follow the enum, because a position in this table is used as the type of the
// key. The same holds for the interpolations below.
constexpr int kinds[] = {KEY, KEYFRAME, PATH_KEY};                                // by VN_KeyType
constexpr int interpolations[] = {CONSTANT, LINEAR, SPLINE, SLOPE_ZERO, PLATEAU}; // by VN_Interpolation

// Edits one key at a time. The members hold what the dialog shows; show() fills them from the
// curve, and apply() is the only method that writes them back. Stepping to another key without
// applying discards the entries.
class KeyDialog
{
  public:
    KeyDialog(__VN_Dialog *opened, fcurve *curve, int key, bool movesScene)
        : dialog(opened), fcv(curve), path(vn_findPathSplineOwner(curve)), keyIndex(key),
          movesScene(movesScene)
    {
    }
    int run();

  private:
    void show();
    void showKind();
    void step(int direction);
    bool apply();
    bool mayMove(float frame);
    bool readPoint();
    void updatePathKeys();

    // The dialog is opened by the caller, but run() closes it.
    __VN_Dialog *dialog;
    fcurve *fcv;
    // Null if the curve doesn't belong to a path; path keys are then not offered.
    __VN_Model *path;
    int keyIndex; // key from 0
    // If set, vn_curvesWillChange() is called before each change.
    const bool movesScene;
    float frame = 0, value = 0, rightSlope = 0, leftSlope = 0;
    // The fields point at the members above, so a copy of this object would still write into the
    // original.
    const vn_NumberField fields[4] = {{FRAME, &frame, "%7.5f"},
                                      {VALUE, &value, "%7.5f"},
                                      {RIGHT_SLOPE, &rightSlope, "%7.5f"},
                                      {LEFT_SLOPE, &leftSlope, "%7.5f"}};
    // The point of the path counts from 0 here and from 1 in the dialog; -1 stands for none.
    int kind = VN_KEY_FREE, point = -1;
};
} // namespace

static void setNumber(__VN_Dialog *dialog, int item, int number)
{
    char text[20];
    snprintf(text, sizeof text, "%5d", number);
    VN_setItemTitle(dialog, item, text);
}

// Locked keys can't be moved, and the value of path keys comes from the path.
void KeyDialog::showKind()
{
    vn_chooseRadio(dialog, kinds, kind < int(std::size(kinds)) ? kinds[kind] : 0);
    for (const int item : {FRAME_LABEL, FRAME})
        VN_setStateGhost(dialog, item, kind == VN_KEY_LOCKED);
    for (const int item : {VALUE_LABEL, VALUE})
        VN_setStateGhost(dialog, item, kind == VN_KEY_LOCKED || kind == VN_KEY_PATH);
    for (const int item : {POINT_LABEL, POINT})
        VN_setStateGhost(dialog, item, kind != VN_KEY_PATH);
    VN_setTexed(dialog, POINT, kind == VN_KEY_PATH && point >= 0 ? std::to_string(point + 1).c_str() : "");
}

void KeyDialog::show()
{
    // Everything is taken from the stored key, so this also shows what the curve made of values
    // that were just applied.
    const VN_Fcvkey &key = fcv->keys[keyIndex];
    frame = VN_secAsFrame(key.time);
    value = key.value;
    rightSlope = key.rightSlope;
    leftSlope = key.leftSlope;
    kind = vn_fkeyType(key);
    point = key.pathPoint;
    setNumber(dialog, NUMBER, keyIndex + 1);
    vn_numberFieldsShow(dialog, fields);
    VN_setStateItem(dialog, AUTOMATIC, !(key.slopeFlags & VN_SLOPE_SET_BY_USER));
    // Keeps an unexpected stored value from reaching beyond the table of buttons.
    const int interp = std::clamp<int>(key.interp, VN_INTERP_CONSTANT, VN_INTERP_PLATEAU);
    vn_chooseRadio(dialog, interpolations, interpolations[interp]);
    showKind();
    vn_highlightKey(fcv, keyIndex, /*on=*/true);
}

void KeyDialog::step(int direction)
{
    vn_highlightKey(fcv, keyIndex, /*on=*/false);
    // Goes round at both ends. The number of keys is added to avoid a negative remainder: with 5
    // keys, a step back from 0 gives (0 - 1 + 5) % 5 = 4.
    keyIndex = (keyIndex + direction + fcv->nbKeys) % fcv->nbKeys;
    show();
}

bool KeyDialog::mayMove(float wanted)
{
    // The check answers true if the move is forbidden.
    if (!vn_checkKeyLock(fcv, &fcv->keys[keyIndex], wanted))
        return true;
    VN_displayStatusError("Cannot move key over a keyframe value");
    return false;
}

bool KeyDialog::readPoint()
{
    // Sets the member even if the number turns out to be invalid, which is why apply() keeps the
    // former one. Kinds other than path keys get -1 and pass.
    point = kind == VN_KEY_PATH ? VN_getTexedLong(dialog, POINT) - 1 : -1;
    // Without a path the count is 0, so no number is accepted.
    const int count = path ? vn_pathPoints(path) : 0;
    if (kind != VN_KEY_PATH || (point >= 0 && point < count))
        return true;
    vn_printMessage(VN_SEVERITY_ERROR, "VN_Spline index %d out of range (1, %d), key not set", point + 1,
                    count);
    return false;
}

// Brings the values of the path keys in line with the path, which is either a spline or a NURBS
// curve.
void KeyDialog::updatePathKeys()
{
    if (!path)
        return;
    vn_pathNoteKeys(fcv, path);
    if (VN_Spline *spline = vn_pathSpline(path))
        VN_updateFcurvePathKeys(fcv, spline);
    else if (__VN_NurbsCrv *curve = vn_pathNurbs(path))
        VN_updateFcurveNURBSPathKeys(fcv, curve);
}

bool KeyDialog::apply()
{
    const int former = point;
    vn_numberFieldsStore(dialog, fields);
    // Both checks come before the first change to the curve, so a refused entry leaves it as it
    // was.
    if (!mayMove(frame) || !readPoint()) {
        point = former;
        return false;
    }
    VN_displayStatus("");

    // Done while keyIndex still refers to the highlighted key; the move below may change it.
    vn_highlightKey(fcv, keyIndex, /*on=*/false);
    if (movesScene)
        vn_curvesWillChange({fcv});

    // A path key keeps its stored value here, since the value field is disabled and
    // updatePathKeys() sets the value.
    const VN_Vector position = {frame, kind == VN_KEY_PATH ? fcv->keys[keyIndex].value : value, 0};
    // The call counts keys from 1 and returns the new position, as a key can move past its
    // neighbours. The reference to the key must therefore be taken afterwards.
    keyIndex = VN_fcurveKeySetVectorFrame(fcv, keyIndex + 1, &position) - 1;
    VN_Fcvkey &key = fcv->keys[keyIndex];
    // No flags means automatic slopes. Those of the user are stored with a flag, and a second one
    // if the two sides differ, as with 0.5 and 2.
    key.slopeFlags = 0;
    if (!vn_itemIsOn(dialog, AUTOMATIC)) {
        key.rightSlope = rightSlope;
        key.leftSlope = leftSlope;
        key.slopeFlags = VN_SLOPE_SET_BY_USER | (leftSlope != rightSlope ? VN_SLOPE_SIDES_DIFFER : 0);
    }
    vn_fkeySetType(key, kind);
    key.pathPoint = int16_t(point);
    for (size_t i = 0; i < std::size(interpolations); ++i)
        if (vn_itemIsOn(dialog, interpolations[i]))
            key.interp = int16_t(i);
    // Needs the type and point stored above, so it can't come earlier.
    updatePathKeys();
    vn_keysChanged(fcv);
    return true;
}

int KeyDialog::run()
{
    VN_setItemTitle(dialog, NAME, fcv->name);
    setNumber(dialog, COUNT, fcv->nbKeys);
    VN_setStateGhost(dialog, kinds[VN_KEY_PATH], !path);
    show();
    static bool placed = false;
    vn_placeAboveCurves(dialog, &placed);
    VN_dialogDraw(dialog);

    int item = 0;
    while (item != CANCEL && item != OK) {
        item = VN_dialogGetEvent(dialog);
        if (item == AUTOMATIC) {
            vn_flipItem(dialog, AUTOMATIC);
        } else if (item == PREVIOUS || item == NEXT) {
            step(item == NEXT ? 1 : -1);
        } else if (item == APPLY || item == OK) {
            // A refused OK is turned into no item, which keeps the dialog open for a correction.
            if (!apply())
                item = 0;
            else if (item == APPLY) {
                show();
                vn_showCurves();
            }
        } else if (std::count(std::begin(interpolations), std::end(interpolations), item)) {
            vn_chooseRadio(dialog, interpolations, item);
        } else if (const int *chosen = std::find(std::begin(kinds), std::end(kinds), item);
                   chosen != std::end(kinds)) {
            // Saves the typed number before showKind() empties the field. If 3 was entered,
            // changing to a free key and back shows 3 again.
            if (kind == VN_KEY_PATH)
                point = VN_getTexedLong(dialog, POINT) - 1;
            kind = int(chosen - kinds);
            showKind();
        }
    }
    vn_highlightKey(fcv, keyIndex, /*on=*/false);
    VN_dialogClose(dialog);
    vn_showCurves();
    // Changes that were applied before CANCEL are not undone here.
    return item == OK ? keyIndex : -1;
}

// The key is given from 1, but the result counts from 0. It is -1 if the curve or key is missing,
// the dialog can't be opened or the user cancels.
int vn_editKeys(fcurve *fcv, int key, bool movesScene)
{
    __VN_Dialog *dialog = fcv && key >= 1 && key <= fcv->nbKeys ? VN_dialogOpen(DIALOG) : nullptr;
    return dialog ? KeyDialog(dialog, fcv, key - 1, movesScene).run() : -1;
}

int vn_fcurveSetKeyDialog(fcurve *fcv, int key)
{
    return vn_editKeys(fcv, key, /*movesScene=*/true);
}
