/*
 * Works out the layout of a table with headings, row numbers and two scroll bars, finds the cell
 * or part at a point, and keeps the selection. measure() has to run after a change of the columns,
 * the number of rows or the viewport, because the other functions use the widths and heights it
 * stores. The bars report a new position through a callback, which sets firstRow or firstColumn
 * and draws the sheet. The selection is kept both as a flag in each cell and as a list of
 * positions, and the two have to agree.
 */
#include "editor/ui/spreadsheet.h"

#include <stdlib.h>

#include <algorithm>
#include <string>

#include "core/model/view.h"
#include "core/system/hardware.h"
#include "core/system/temporary_value.h"
#include "editor/ui/canvas/main_window.h"
#include "editor/ui/scrollbar.h"
#include "platform/gl/gl.h"

static constexpr int BAR = 20; // thickness of a scroll bar

vn_Sheet::vn_Sheet(__VN_Grafport *view) : view(view)
{
    // The lambda captures nothing, so it can serve as a plain function pointer; the sheet arrives
    // as user data. The bars keep this address, so the sheet must stay where it is.
    const auto onScroll = [](__VN_Scrollbar *bar, void *data, int position) {
        auto *sheet = static_cast<vn_Sheet *>(data);
        (bar == sheet->verticalBar ? sheet->firstRow : sheet->firstColumn) = position;
        sheet->draw(/*front=*/true);
    };
    // measure() sets the sizes and ranges. An arrow scrolls by 1, 2 or 3 units, depending on the mouse button.
    verticalBar =
        VN_scrollbarCreate(view, /*x=*/0, /*y=*/0, /*length=*/0, /*vertical=*/1, /*total=*/0, /*visible=*/0,
                           /*position=*/0, /*page=*/0, 1, 2, 3, this, onScroll);
    horizontalBar =
        VN_scrollbarCreate(view, /*x=*/0, /*y=*/0, /*length=*/0, /*vertical=*/0, /*total=*/0, /*visible=*/0,
                           /*position=*/0, /*page=*/0, 1, 2, 3, this, onScroll);
}

vn_Sheet::~vn_Sheet()
{
    free(verticalBar);
    free(horizontalBar);
}

VN_Irect vn_Sheet::area() const
{
    const VN_Irect &viewport = view->viewport;
    return {viewport.xmin, viewport.xmax - BAR, viewport.ymin + BAR, viewport.ymax};
}

// ---- Sizes

static int widthOf(const vn_SheetColumn &column)
{
    if (!column.letters)
        return 8;
    // The text widths depend on the current font, so measure() sets it before calling this.
    int width = column.letters * gl::strwidth("W");
    for (const std::string &line : column.heading)
        width = std::max(width, gl::strwidth(line.c_str()));
    return width + 8;
}

// Counts the columns that fit if the last one is visible. The table can be scrolled so far, and no further.
static int countFittingAtEnd(const std::vector<vn_SheetColumn> &columns, int width)
{
    // Widths 50, 60, 70 and 100 in 200 pixels give 2: after 100 and 70 only 30 pixels are left.
    // The result is at least 1, even if the last column alone is too wide.
    int count = 0;
    for (auto column = columns.rbegin(); column != columns.rend() && (width -= column->width) >= 0; ++column)
        ++count;
    return std::max(count, 1);
}

void vn_Sheet::measure()
{
    if (!hasMainWindow())
        return;
    {
        const OnWholeScreen window;
        gl::font(VN_appf);
        size_t nbLines = 1;
        for (vn_SheetColumn &column : columns) {
            column.width = widthOf(column);
            nbLines = std::max(nbLines, column.heading.size());
        }
        headingHeight = int(nbLines) * (gl::getheight() + 4) + 8;
        // The last row number has the most digits, so its width is used for all. Without rows
        // there is no such column.
        rowNumberWidth = nbRows ? gl::strwidth(std::to_string(nbRows).c_str()) + 12 : 0;
    }

    const VN_Irect table = area();
    visibleRows = std::max((table.ymax - table.ymin - headingHeight) / ROW, 1);
    const int nbColumns = int(columns.size());
    const int fitting = countFittingAtEnd(columns, table.xmax - table.xmin - rowNumberWidth);
    // The table may have shrunk or the view grown. With 100 rows and 30 visible, firstRow is at
    // most 70, so no empty rows appear below the last one.
    firstRow = std::clamp(firstRow, 0, std::max(nbRows - visibleRows, 0));
    firstColumn = std::clamp(firstColumn, 0, std::max(nbColumns - fitting, 0));

    // Hides the view, so that moving the scroll bars draws nothing.
    const TemporaryValue hidden(view->visible, 0);
    VN_scrollbarSetPos(verticalBar, table.xmax + 1, table.ymax, table.ymax - table.ymin);
    VN_scrollbarSetPos(horizontalBar, table.xmin, table.ymin - 1, table.xmax - table.xmin);
    // A page is one row less than the visible ones, so that one row stays in sight. firstRow
    // already fits the new range, so no callback is needed.
    VN_scrollbarSetUnits(verticalBar, nbRows, visibleRows, firstRow, std::max(visibleRows - 1, 1),
                         /*notify=*/0);
    VN_scrollbarSetUnits(horizontalBar, nbColumns, fitting, firstColumn, std::max(fitting - 1, 1),
                         /*notify=*/0);
}

bool vn_Sheet::fits() const
{
    const VN_Irect table = area();
    return table.xmax - table.xmin >= rowNumberWidth + 80 && table.ymax - table.ymin >= headingHeight + ROW;
}

// ---- Positions

VN_Irect vn_Sheet::boxOf(vn_CellPosition position) const
{
    const VN_Irect table = area();
    // The column must not be left of firstColumn: the loop wouldn't run, and the box would start
    // at the first visible column.
    int x = table.xmin + rowNumberWidth;
    for (int c = firstColumn; c < position.column; ++c)
        x += columns[size_t(c)].width;
    const int top = table.ymax - headingHeight - ROW * (position.row - firstRow);
    return {x, x + columns[size_t(position.column)].width, top - ROW, top};
}

vn_SheetPart vn_Sheet::partAt(int x, int y) const
{
    const VN_Irect table = area();
    const VN_Irect &viewport = view->viewport;
    if (x < viewport.xmin || x > viewport.xmax || y < viewport.ymin || y > viewport.ymax)
        return vn_SheetPart::NONE;
    // The square below the vertical bar and beside the horizontal one belongs to neither.
    if (x > table.xmax)
        return y >= table.ymin ? vn_SheetPart::VERTICAL_BAR : vn_SheetPart::NONE;
    if (y < table.ymin)
        return vn_SheetPart::HORIZONTAL_BAR;
    if (y > table.ymax - headingHeight)
        return x >= table.xmin + rowNumberWidth ? vn_SheetPart::HEADINGS : vn_SheetPart::NONE;
    // CELLS includes the empty space beside the last column and below the last row; positionAt()
    // returns -1 there.
    return x < table.xmin + rowNumberWidth ? vn_SheetPart::ROW_NUMBERS : vn_SheetPart::CELLS;
}

vn_CellPosition vn_Sheet::positionAt(int x, int y) const
{
    const VN_Irect table = area();
    // Negative in the headings. The row is then -1, but the column is still found.
    const int below = table.ymax - headingHeight - y;
    int row = below >= 0 ? firstRow + below / ROW : -1;
    if (row >= nbRows)
        row = -1;

    int right = table.xmin + rowNumberWidth;
    // Without this test, a point on the row numbers would count as the first visible column.
    if (x >= right)
        for (int c = firstColumn; c < int(columns.size()); ++c) {
            right += columns[size_t(c)].width;
            if (x < right)
                return {row, c};
        }
    return {row, -1};
}

// ---- Selection

void vn_Sheet::select(vn_CellPosition position, bool on)
{
    vn_SheetCell &changed = cell(position);
    // Ignoring a repeated selection keeps each position in the list just once. Deselecting needs
    // no permission.
    if (changed.selected == on || (on && (!changed.editable || !maySelect(position))))
        return;
    changed.selected = on;
    // A set flag means that the position is in the list, so the search finds it; erase() must not
    // be given the end of the list.
    if (on)
        selected.push_back(position);
    else
        selected.erase(std::find(selected.begin(), selected.end(), position));
}

void vn_Sheet::deselectAll()
{
    // The list leads to the flags, so it is cleared only after them.
    for (const vn_CellPosition position : selected)
        cell(position).selected = false;
    selected.clear();
}
