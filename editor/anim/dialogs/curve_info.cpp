// Lists all keys of a curve. Several keys can get a value or other slopes at once; a single one can also be moved in
// time.

#include <algorithm>
#include <iterator>
#include <stdio.h>
#include <string>
#include <vector>

#include "core/dialog/dialog.h"
#include "core/dialog/items.h"
#include "core/system/event.h"
#include "core/system/status.h"
#include "core/system/textlist.h"
#include "core/system/vector.h"
#include "dialogs/f_curve_information.h"
#include "editor/anim/dialogs.h"
#include "editor/anim/dialogs/curve_backup.h"
#include "editor/fcurve_editor.h"
#include "editor/fcurve_editor/edited_curve.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/number_fields.h"
#include "sceneapi/property_table.h"

namespace
{
using enum dialogs::f_curve_information::Item;

// Edits the curve directly while its dialog is open. Handlers change the keys, then build makes
// the rows anew and showCurrent refreshes the two number fields. The curve must have at least one
// key, since current always has to be a valid index.
class KeyList
{
  public:
    KeyList(__VN_Dialog *opened, fcurve *curve) : dialog(opened), fcv(curve) {}
    void run();

  private:
    void build(const std::vector<bool> &selected);
    std::vector<bool> selection() const;
    void showCurrent();
    void handleClick();
    void handleDoubleClick();
    void setSlopes(bool automatic);
    void applyTyped();

    __VN_Dialog *dialog;
    fcurve *fcv;
    std::vector<std::string> texts;
    std::vector<__VN_Textnode> rows;
    int current = 0; // key whose numbers are shown, from 0
    // The numbers as last shown. applyTyped compares them with the fields to see whether the user
    // typed something.
    float frame = 0, value = 0;
    // Holds the addresses of the two members above, so a copied KeyList would write into the
    // original.
    const vn_NumberField fields[2] = {{FRAME, &frame, "%f"}, {VALUE, &value, "%f"}};
};
} // namespace

static std::string textOf(const VN_Fcvkey &key, int number)
{
    char text[100];
    // Keys store seconds, the list shows frames. The last column says "Yes" only if both slopes
    // are zero.
    snprintf(text, sizeof text, "%4d %14.5f %14.5f       %s", number, double(VN_secAsFrame(key.time)),
             double(key.value), key.leftSlope == 0 && key.rightSlope == 0 ? "Yes" : "No");
    return text;
}

// Highlights the selected keys in the views, too.
void KeyList::build(const std::vector<bool> &selected)
{
    // Kept so that the list doesn't scroll away when it is rebuilt. selected needs an entry for
    // each key of the curve.
    const int top = VN_textviewGetTopItem(dialog, KEYS);
    texts.clear();
    for (int i = 0; i < fcv->nbKeys; ++i)
        texts.push_back(textOf(fcv->keys[i], i + 1));
    // Rows point into the texts, so these must be complete first: a vector that still grows can
    // move its strings.
    rows.assign(texts.size(), {});
    for (size_t i = 0; i < rows.size(); ++i) {
        rows[i].text = texts[i].data();
        rows[i].selected = selected[i];
        vn_highlightKey(fcv, int(i), selected[i]);
    }
    VN_setTexView(dialog, KEYS, int(rows.size()), rows.data(), top);
}

std::vector<bool> KeyList::selection() const
{
    // The list marks clicked rows in the rows themselves. Handlers must read this before build
    // replaces them.
    std::vector<bool> selected;
    for (const __VN_Textnode &row : rows)
        selected.push_back(row.selected != 0);
    return selected;
}

void KeyList::showCurrent()
{
    const int count = VN_getTexviewNumSel(dialog, KEYS);
    // Two keys can't share a frame, but they can share a value. So the frame needs exactly one
    // selected key, the value at least one.
    VN_setStateGhost(dialog, FRAME, count != 1);
    VN_setStateGhost(dialog, VALUE, count == 0);
    frame = VN_secAsFrame(fcv->keys[current].time);
    value = fcv->keys[current].value;
    vn_numberFieldsShow(dialog, fields);
}

void KeyList::handleClick()
{
    for (size_t i = 0; i < rows.size(); ++i)
        vn_highlightKey(fcv, int(i), rows[i].selected);
    // If nothing is selected any more, the former key stays the current one.
    if (const int first = VN_getTexviewSel(dialog, KEYS); first >= 0)
        current = first;
    showCurrent();
}

void KeyList::handleDoubleClick()
{
    int key = VN_getTexviewSel(dialog, KEYS);
    if (key < 0)
        key = current;
    // Takes all highlights off before the dialog of the single key opens.
    build(std::vector<bool>(rows.size(), false));
    const int shown = vn_editKeys(fcv, key + 1, /*movesScene=*/false);
    // The other dialog counts keys from 1 on the way in and from 0 on the way out. After -1 the
    // former key is used, limited in case there are fewer keys now: with index 4 and three keys
    // left, it becomes 2.
    current = shown >= 0 ? shown : std::min(key, fcv->nbKeys - 1);
    std::vector<bool> selected(size_t(fcv->nbKeys), false);
    selected[size_t(current)] = true;
    build(selected);
    showCurrent();
}

void KeyList::setSlopes(bool automatic)
{
    const std::vector<bool> selected = selection();
    for (size_t i = 0; i < selected.size(); ++i) {
        if (!selected[i])
            continue;
        VN_Fcvkey &key = fcv->keys[i];
        // The flag gives the zeros their meaning: marked as set by the user they are slopes of
        // zero, unmarked they leave the slopes to the automatic calculation.
        key.slopeFlags = automatic ? 0 : VN_SLOPE_SET_BY_USER;
        key.leftSlope = key.rightSlope = 0;
    }
    vn_keysChanged(fcv);
    // Follows vn_keysChanged, so that the column for zero slopes shows the final state.
    build(selected);
    vn_showCurves();
}

// Gives a typed value to all selected keys. A typed frame is used only if a single key is selected.
void KeyList::applyTyped()
{
    constexpr float latest = 9999999, highest = 999999999;
    const float formerFrame = frame, formerValue = value;
    vn_numberFieldsStore(dialog, fields);
    frame = std::clamp(frame, -latest, latest);
    value = std::clamp(value, -highest, highest);
    // Without this, pressing any button would level the selection: with values 1, 5 and 7 selected
    // the field shows 1, and all three keys would get it.
    if (frame == formerFrame && value == formerValue)
        return;

    std::vector<bool> selected = selection();
    if (std::count(selected.begin(), selected.end(), true) == 1) {
        const VN_Vector position = {frame, value, 0};
        // Moving a key in time can change its number, so the returned one, counted from 1, becomes
        // the new current key.
        current = VN_fcurveKeySetVectorFrame(fcv, current + 1, &position) - 1;
        std::fill(selected.begin(), selected.end(), false);
        selected[size_t(current)] = true;
    } else {
        for (size_t i = 0; i < selected.size(); ++i)
            if (selected[i])
                fcv->keys[i].value = value;
    }
    vn_keysChanged(fcv);
    build(selected);
    showCurrent();
    vn_showCurves();
}

void KeyList::run()
{
    static const char *const interpolations[] = {"Constant", "Linear", "Spline", "Slope Zero", "Plateau"};
    // Made before build sets highlight bits in the keys, so that the copy doesn't contain those.
    const vn_CurveBackup backup(fcv);
    VN_setItemTitle(dialog, NAME, fcv->name);
    VN_setItemTitle(
        dialog, INTERPOLATION,
        fcv->interp >= 0 && fcv->interp < int(std::size(interpolations)) ? interpolations[fcv->interp] : "");
    std::vector<bool> selected;
    for (int i = 0; i < fcv->nbKeys; ++i)
        selected.push_back(fcv->keys[i].tag != 0);
    // Starts with the keys that are tagged in the curve. If there are none, the first key is
    // selected instead.
    const auto first = std::find(selected.begin(), selected.end(), true);
    current = first == selected.end() ? 0 : int(first - selected.begin());
    selected[size_t(current)] = true;
    VN_textviewSetTopItem(dialog, KEYS, /*row=*/0);
    build(selected);
    if (auto *list = vn_dataOf<VN_TextView>(dialog, KEYS))
        list->multiSelect = 1;
    showCurrent();
    static bool placed = false;
    vn_placeAboveCurves(dialog, &placed);
    VN_dialogDraw(dialog);

    int item = 0;
    while (item != OK && item != CANCEL) {
        // Copied, because the handlers can open another dialog, which handles events of its own.
        const VN_Event event = *VN_dialogHandleEvent(dialog);
        item = event.type == VN_EVENT_DIALOG_NONE ? 0 : event.code;
        if (item == CANCEL)
            break;
        if (item > 0 && item != KEYS) // typed numbers are taken when they are complete, not at each character
            applyTyped();
        if (item == KEYS && event.type == VN_EVENT_DIALOG_DOUBLE)
            handleDoubleClick();
        else if (item == KEYS)
            handleClick();
        else if (item == ZERO || item == AUTOMATIC)
            setSlopes(item == AUTOMATIC);
    }

    // Has to come before isEdited, which would take a remaining highlight for a change.
    for (int i = 0; i < fcv->nbKeys; ++i)
        vn_highlightKey(fcv, i, /*on=*/false);
    if (item != OK)
        backup.restore();
    else if (backup.isEdited())
        vn_curvesWillChange({fcv});
    VN_dialogClose(dialog);
    // The rows belong to this object and vanish with it, so the dialog must let go of them.
    VN_setTexview(dialog, KEYS, /*count=*/0, /*entries=*/nullptr);
    vn_showCurves();
}

void VN_dialogFcvInfo(fcurve *curve)
{
    // An empty curve is refused here because KeyList reads the current key without checking.
    if (!curve || curve->nbKeys <= 0)
        return VN_displayStatusError("No fcurve or empty fcurve.");
    if (__VN_Dialog *dialog = VN_dialogOpen(DIALOG))
        KeyList(dialog, curve).run();
}

void VN_selFcvInfo()
{
    const std::vector<fcurve *> curves = vn_selectedCurves();
    if (curves.empty())
        return VN_displayStatusError("An fcurve must be selected.");
    if (curves.size() > 1)
        return VN_displayStatusError("Please select only one fcurve.");
    VN_dialogFcvInfo(curves[0]);
}
