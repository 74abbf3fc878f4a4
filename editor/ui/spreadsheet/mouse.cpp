// The mouse in tables: the left button selects, the middle one edits, the right one toggles check boxes.

#include <stdio.h>
#include <stdlib.h>
#include <string.h>

#include <algorithm>
#include <cmath>
#include <initializer_list>

#include "core/dialog/dialog.h"
#include "core/dialog/on_screen.h"
#include "core/model/view.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/status.h"
#include "dialogs/current_frame.h"
#include "dialogs/transform_value.h"
#include "editor/ui/canvas/number_entry.h"
#include "editor/ui/event.h"
#include "editor/ui/scrollbar.h"
#include "editor/ui/spreadsheet.h"
#include "platform/gl/gl.h"

static bool isHeld(std::initializer_list<int> keys)
{
    return std::any_of(keys.begin(), keys.end(), [](int key) { return gl::getbutton(key) != 0; });
}

// Without the space bar, the left button selects and the others edit cells. With it, each button
// starts a drag that picks objects in the scene, and the button is passed on to pick.
void vn_Sheet::press(const VN_Event &event)
{
    if (!fits())
        return;
    // The scroll bars take a pointer to an event that isn't const.
    VN_Event copy = event;
    const vn_SheetPart part = partAt(event.x, event.y);
    const vn_CellPosition position = positionAt(event.x, event.y);
    const bool isPicking = isHeld({gl::SPACEKEY});
    switch (part) {
    case vn_SheetPart::NONE:
        return;
    case vn_SheetPart::VERTICAL_BAR:
        return VN_scrollbarHandleEvent(verticalBar, &copy);
    case vn_SheetPart::HORIZONTAL_BAR:
        return VN_scrollbarHandleEvent(horizontalBar, &copy);
    case vn_SheetPart::ROW_NUMBERS:
        // The column is a placeholder, since drag covers whole rows here. Likewise, the row is 0
        // for headings.
        if (position.row >= 0 && (isPicking || event.code == gl::LEFTMOUSE))
            drag(part, {position.row, 0}, event.code);
        return;
    case vn_SheetPart::HEADINGS:
        if (position.column >= 0 && (isPicking || event.code == gl::LEFTMOUSE))
            drag(part, {0, position.column}, event.code);
        return;
    case vn_SheetPart::CELLS:
        break;
    }

    if (position.row < 0 || position.column < 0)
        return;
    if (!isPicking && event.code != gl::LEFTMOUSE)
        return edit(position, event.code == gl::RIGHTMOUSE);
    // Read before the drag, which lasts until the button is released.
    const bool isDouble = VN_DoubleClickStatus() != 0;
    drag(part, position, event.code);
    if (isDouble && !isPicking)
        tellAbout(position);
}

// ---- Selecting

vn_CellPosition vn_Sheet::nearestCell(int x, int y) const
{
    // The pointer is first moved into the area of the cells. If the table ends before that area
    // does, the position is still -1 and the last row or column is taken: below a table of 5 rows,
    // the result is row 4. The table must not be empty.
    const VN_Irect table = area();
    const vn_CellPosition position = positionAt(std::clamp(x, table.xmin + rowNumberWidth, table.xmax),
                                                std::clamp(y, table.ymin, table.ymax - headingHeight));
    return {position.row < 0 ? nbRows - 1 : position.row,
            position.column < 0 ? int(columns.size()) - 1 : position.column};
}

// Scrolls while the pointer is outside the table.
void vn_Sheet::scrollTowards(int x, int y)
{
    // Moves by one unit in each direction per call. drag calls this in each turn of its loop, so
    // scrolling goes on while the pointer rests outside.
    const VN_Irect table = area();
    if (x < table.xmin + rowNumberWidth)
        VN_scrollbarMoveLeft(horizontalBar, /*units=*/1, /*notify=*/1);
    else if (x > table.xmax)
        VN_scrollbarMoveRight(horizontalBar, /*units=*/1, /*notify=*/1);
    if (y > table.ymax - headingHeight)
        VN_scrollbarMoveUp(verticalBar, /*units=*/1, /*notify=*/1);
    else if (y < table.ymin)
        VN_scrollbarMoveDown(verticalBar, /*units=*/1, /*notify=*/1);
}

// Selects all cells between the press and the pointer, or deselects them if the pressed cell was selected. With Shift
// or Control held, the former selection is kept.
void vn_Sheet::drag(vn_SheetPart part, vn_CellPosition from, int button)
{
    // An empty table has no last row or column for nearestCell to return.
    if (!nbRows || columns.empty())
        return;
    const bool wholeRows = part == vn_SheetPart::ROW_NUMBERS, wholeColumns = part == vn_SheetPart::HEADINGS;
    const int lastRow = nbRows - 1, lastColumn = int(columns.size()) - 1;
    // Covers the rectangle between from and to, whichever way the pointer went: a drag from row 5
    // up to row 2 gives rows 2 to 5. Whole rows or columns extend it to the edges of the table.
    const auto setAll = [&](vn_CellPosition to, bool on) {
        const int rowRange[] = {wholeColumns ? 0 : std::min(from.row, to.row),
                                wholeColumns ? lastRow : std::max(from.row, to.row)};
        const int columnRange[] = {wholeRows ? 0 : std::min(from.column, to.column),
                                   wholeRows ? lastColumn : std::max(from.column, to.column)};
        for (int row = rowRange[0]; row <= rowRange[1]; ++row)
            for (int column = columnRange[0]; column <= columnRange[1]; ++column)
                select({row, column}, on);
    };

    const bool isPicking = isHeld({gl::SPACEKEY});
    const bool keepsSelection =
        isHeld({gl::LEFTSHIFTKEY, gl::RIGHTSHIFTKEY, gl::LEFTCTRLKEY, gl::RIGHTCTRLKEY});
    // Cells that can't be edited count as selected. Otherwise, a row containing one could never be
    // deselected by a press on its number. This must be found out before deselectAll clears the
    // flags.
    bool allSelected = true;
    for (int row = wholeColumns ? 0 : from.row; row <= (wholeColumns ? lastRow : from.row); ++row)
        for (int c = wholeRows ? 0 : from.column; c <= (wholeRows ? lastColumn : from.column); ++c)
            allSelected &= cell({row, c}).selected || !cell({row, c}).editable;

    if (!isPicking && !keepsSelection)
        deselectAll();
    // A copy, as selected changes during the drag. It is empty if nothing is to be kept.
    const std::vector<vn_CellPosition> before = selected;
    // Row -1 marks the first turn: it takes the pressed cell itself, doesn't scroll and tells pick
    // that a drag starts. As the condition is tested at the end, even a very short click is
    // handled.
    vn_CellPosition last = {-1, -1};
    do {
        int x, y;
        VN_getMouse(&x, &y);
        const vn_CellPosition to = last.row < 0 ? from : nearestCell(x, y);
        if (last.row >= 0)
            scrollTowards(x, y);
        if (to == last) {
            // Nothing new to select, so wait for the next screen refresh instead of running at
            // full speed. The continue still tests whether the button is held.
            gl::gsync();
            continue;
        }
        if (isPicking) {
            pick(part, to, button, last.row < 0);
        } else {
            // Each step starts again from the former selection, so that cells are given back when
            // the rectangle shrinks. After a drag from row 2 to 6 and back to 4, rows 5 and 6 are
            // as they were before.
            deselectAll();
            for (const vn_CellPosition position : before)
                select(position, /*on=*/true);
            setAll(to, !allSelected);
        }
        last = to;
        draw(/*front=*/true);
    } while (vn_isPressed(button));
}

// ---- Editing

void vn_Sheet::edit(vn_CellPosition position, bool onlyChecks)
{
    const vn_SheetCell &pressed = cell(position);
    const vn_CellKind kind = columns[size_t(position.column)].kind;
    // Comes before the check for editable cells, so that the right button on other kinds of cells
    // does nothing, without a warning.
    if (onlyChecks && kind != vn_CellKind::CHECK)
        return;
    if (!pressed.valid || !pressed.editable)
        return VN_statusDisplayMessage("Cell is not editable", VN_SEVERITY_WARNING);
    // If the pressed cell is selected already, the selection stays and all of it is edited
    // together.
    if (!pressed.selected) {
        deselectAll(); // the other selected cells must not change
        select(position, /*on=*/true);
        draw(/*front=*/true);
    }
    if (handleEdit(position))
        return;
    // The middle button gives all selected check boxes the opposite of the pressed one: if that is
    // 0, all become 1. The right button inverts each one separately.
    if (kind == vn_CellKind::CHECK)
        setChecks(onlyChecks ? -1 : pressed.number == 0);
    else if (kind != vn_CellKind::COLOUR)
        typeValue(position);
}

// state: 1 or 0; -1 toggles each cell
void vn_Sheet::setChecks(int state)
{
    std::vector<vn_CellEdit> edits;
    for (const vn_CellPosition position : selected)
        if (columns[size_t(position.column)].kind == vn_CellKind::CHECK)
            edits.push_back({position, "", double(state < 0 ? cell(position).number == 0 : state)});
    apply(edits);
    draw(/*front=*/true);
}

// Reads a change: "+3", "+=3", "-=3", "*=3" or "/=3". "-3" is a number, not a change
static vn_TypedSum changeBy(const std::string &text)
{
    const size_t start = text.find_first_not_of(' ');
    if (start == text.npos || !strchr("+-*/", text[start]))
        return {};
    // If the sign is the last character, this reads the terminating null, which std::string
    // allows.
    const bool assigns = text[start + 1] == '=';
    if (!assigns && text[start] != '+')
        return {};
    const char *number = text.c_str() + start + (assigns ? 2 : 1);
    char *end = nullptr;
    const double value = strtod(number, &end);
    // The whole rest must be a number, and it must fit in a float: "+=1e39" is refused.
    return {value, text[start], end != number && !*end && std::isfinite(float(value))};
}

vn_TypedSum vn_typedSum(std::string text, const std::string &shown)
{
    std::replace(text.begin(), text.end(), ',', '.'); // a decimal comma
    // Has to be tried first, since strtod would read "+3" as the plain number 3.
    if (const vn_TypedSum change = changeBy(text); change.valid)
        return change;
    char *end = nullptr;
    const double left = strtod(text.c_str(), &end);
    if (end == text.c_str() || !std::isfinite(float(left)))
        return {0, 0, /*valid=*/false};
    while (*end == ' ')
        ++end;
    const char operation = *end;
    if (!operation)
        return {left, 0, /*valid=*/true};
    char *last = nullptr;
    const double right = strtod(end + 1, &last);
    // The operation isn't null here, which matters because strchr would find the terminator as
    // well. Anything after the second number makes the input invalid, as in "2*3*4".
    if (!strchr("+-*/", operation) || last == end + 1 || *last || !std::isfinite(float(right)))
        return {0, 0, /*valid=*/false};
    // Both texts are read by strtod, so an unchanged number compares equal. The operation is then
    // applied to the full value of the cell: 1/3 is shown as 0.3333333, but with "*3" after it,
    // the result is 1 and not 0.9999999.
    const bool isRelative = left == strtod(shown.c_str(), nullptr);
    const vn_TypedSum sum = {right, operation, true};
    return isRelative ? sum : vn_TypedSum{vn_applySum(sum, left), 0, true};
}

double vn_applySum(const vn_TypedSum &sum, double number)
{
    switch (sum.operation) {
    case '+':
        return number + sum.value;
    case '-':
        return number - sum.value;
    case '*':
        return number * sum.value;
    case '/':
        return sum.value == 0 ? number : number / sum.value;
    default:
        return sum.value;
    }
}

// VN_getTexed hands over a text that must be freed here; null gives an empty string.
static std::string typedText(__VN_Dialog *dialog, int item)
{
    char *text = nullptr;
    VN_getTexed(dialog, item, &text);
    const std::string copy = text ? text : "";
    free(text);
    return copy;
}

static std::string editText(const vn_SheetCell &cell, vn_CellKind kind)
{
    char number[64];
    if (kind == vn_CellKind::TEXT)
        return cell.text;
    // Gives more digits than the table does: 0.12345 is drawn as 0.123, but can be edited in full.
    snprintf(number, sizeof number, "%.7g", cell.number);
    return number;
}

void vn_Sheet::typeValue(vn_CellPosition position)
{
    using dialogs::transform_value::TEXT; // this item is the same in the dialog for the frame
    __VN_Dialog *dialog = VN_dialogGet(dialogs::current_frame::DIALOG);
    if (!dialog || dialog->nitems < TEXT || dialog->item(TEXT).type != VN_ITEM_TEXTEDIT)
        return;

    // The field must not calculate the sum, since vn_typedSum does.
    auto *field = static_cast<VN_TextEdit *>(dialog->item(TEXT).data);
    // The dialog is shared, so the type of its field is put back after typing, before any of the
    // returns below.
    const VN_FieldType type = field->fieldType;
    const vn_CellKind kind = columns[size_t(position.column)].kind;
    const std::string shown = editText(cell(position), kind);
    field->fieldType = VN_FIELD_TEXT;
    VN_setTexed(dialog, TEXT, shown.c_str());
    constexpr int MARGIN = 15;
    const VN_Irect box = boxOf(position);
    const bool accepted = vn_typeInPlace(dialog, {box.xmin - MARGIN, box.xmax + MARGIN, box.ymin, box.ymax});
    const std::string typed = accepted ? typedText(dialog, TEXT) : "";
    field->fieldType = type;
    // The same value may be typed for the other selected cells.
    if (!accepted || (typed == shown && (selected.size() < 2 || !vn_dialogTypedItem(dialog))))
        return draw(/*front=*/true);

    const bool isText = kind == vn_CellKind::TEXT;
    const vn_TypedSum sum = isText ? vn_TypedSum{} : vn_typedSum(typed, shown);
    if (!isText && !sum.valid) {
        VN_statusDisplayMessage("This is no number", VN_SEVERITY_WARNING);
        return draw(/*front=*/true);
    }
    std::vector<vn_CellEdit> edits;
    for (const vn_CellPosition each : selected) {
        const vn_CellKind ownKind = columns[size_t(each.column)].kind;
        // Each cell starts from its own number: "*=2" turns 1, 2 and 3 into 2, 4 and 6.
        const double value = vn_applySum(sum, cell(each).number);
        // A text goes to text cells and a number to the others, except check boxes. Integers lose
        // their fraction towards zero, so 7 divided by 2 gives 3.
        if ((ownKind == vn_CellKind::TEXT) == isText && ownKind != vn_CellKind::CHECK)
            edits.push_back({each, typed, ownKind == vn_CellKind::INTEGER ? std::trunc(value) : value});
    }
    apply(edits);
    draw(/*front=*/true);
}
