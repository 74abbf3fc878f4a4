/*
 * Turns rows of numbers into list texts and editable fields, and takes typed values back into the
 * rows. A call of show builds the texts and hands the dialog pointers to them; click then either
 * moves the fields to another row or applies them to the current one. Rows stay in model space:
 * for the world they pass through toWorld on the way out and toModel on the way back. The owner
 * fills the rows, and the matrices if global is used, before show, and detaches the list from the
 * dialog before this object is destroyed.
 */
#include "editor/info_dialog/point_list.h"

#include <algorithm>
#include <math.h>
#include <stdio.h>
#include <string>

#include "core/system/matrix.h"
#include "dialogs/point_list.h"
#include "editor/ui/dialog/run_dialog.h"

using enum dialogs::point_list::Item;

static vn_PointRow transformed(const vn_PointRow &row, const float matrix[4][4])
{
    VN_Vector position = {float(row.values[0]), float(row.values[1]), float(row.values[2])};
    VN_vectorMultiplyMatrix(&position, matrix, &position, 1);
    return {{double(position.x), double(position.y), double(position.z), row.values[3]}, row.changed};
}

void vn_PointList::show(__VN_Dialog *dialog, int row)
{
    current = std::clamp(row, 0, std::max(int(rows.size()) - 1, 0));
    texts.clear();
    entries.clear();
    for (size_t i = 0; i < rows.size(); ++i) {
        // The entries point into these strings. A deque leaves earlier strings in place when it
        // grows, which a vector wouldn't.
        texts.push_back(textOf(int(i)));
        entries.push_back({});
        entries.back().text = texts.back().data();
        entries.back().selected = int(i) == current;
    }
    const int top = std::max(VN_textviewGetTopItem(dialog, LIST), 0);
    // Keeps the scroll position, but doesn't start the view below the current row.
    VN_setTexView(dialog, LIST, int(entries.size()), entries.data(), std::min(top, current));
    VN_setItemTitle(dialog, COUNT, std::to_string(rows.size()).c_str());
    VN_setStateGhost(dialog, WEIGHT, !weighted);
    showFields(dialog);
}

void vn_PointList::click(__VN_Dialog *dialog, int item)
{
    if (item == LIST)
        choose(dialog, VN_getTexviewSel(dialog, LIST));
    else if (item == APPLY)
        apply(dialog);
}

bool vn_PointList::isChanged() const
{
    return std::any_of(rows.begin(), rows.end(), [](const vn_PointRow &row) { return row.changed; });
}

void vn_PointList::choose(__VN_Dialog *dialog, int row)
{
    if (row < 0 || row >= int(rows.size()))
        return;
    current = row;
    showFields(dialog);
}

void vn_PointList::apply(__VN_Dialog *dialog)
{
    if (rows.empty())
        return;
    vn_PointRow shown = shownRow(current);
    bool typed = false;
    for (int i = 0; i < (weighted ? 4 : 3); ++i) {
        const auto typedValue = double(VN_getTexedFloat(dialog, VALUES + i));
        // The field has only five decimals, so an untouched value comes back slightly off.
        // 1.234567 returns as 1.23457: the difference of 0.000003 is below the limit of about
        // 0.0000134, so the exact value stays.
        if (fabs(typedValue - shown.values[i]) <= 0.000006 * (1 + fabs(typedValue)))
            continue;
        shown.values[i] = typedValue;
        typed = true;
    }
    if (!typed)
        return;
    if (global)
        shown = transformed(shown, toModel);
    rows[size_t(current)] = shown;
    rows[size_t(current)].changed = true;
    show(dialog, current);
}

vn_PointRow vn_PointList::shownRow(int row) const
{
    if (global)
        return transformed(rows[size_t(row)], toWorld);
    return rows[size_t(row)];
}

std::string vn_PointList::textOf(int row) const
{
    const vn_PointRow shown = shownRow(row);
    char text[128];
    int length = snprintf(text, sizeof text, "%5d)", row + first);
    // snprintf returns the length that it needed, even if it cut the text, so the check keeps the
    // remaining size from wrapping around.
    for (int i = 0; i < (weighted ? 4 : 3) && length < int(sizeof text); ++i)
        length += snprintf(text + length, sizeof text - size_t(length), "  %7.5f", shown.values[i]);
    return text;
}

void vn_PointList::showFields(__VN_Dialog *dialog) const
{
    VN_setItemTitle(dialog, CURRENT, rows.empty() ? "-" : std::to_string(current + first).c_str());
    vn_PointRow shown = {};
    if (!rows.empty())
        shown = shownRow(current);
    for (int i = 0; i < 4; ++i) {
        char text[64];
        snprintf(text, sizeof text, "%7.5f", shown.values[i]);
        VN_setTexed(dialog, VALUES + i, text);
    }
}
