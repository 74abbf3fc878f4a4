// Draws tables. Three darker rows alternate with three lighter ones.

#include <stdio.h>

#include <algorithm>
#include <cmath>

#include "core/model/graflist/colour.h"
#include "core/model/view.h"
#include "core/system/hardware.h"
#include "draw/boxes.h"
#include "draw/interface_colours.h"
#include "editor/ui/canvas/main_window.h"
#include "editor/ui/scrollbar.h"
#include "editor/ui/spreadsheet.h"
#include "platform/gl/gl.h"

static constexpr int INSET = 4; // margin of texts

// Centres a line of text in a band that reaches from top down by height pixels; y grows upwards.
// With top 100, height 24, a font height of 14 and a descender of 3, the baseline is 100 - 12 - 7
// + 3 = 84.
static int baseline(int top, int height)
{
    return top - height / 2 - gl::getheight() / 2 + gl::getdescender();
}

static void clipTo(const VN_Irect &box)
{
    gl::scrmask(box.xmin, box.xmax, box.ymin, box.ymax);
}

static void write(int x, int y, const char *text)
{
    gl::cmov2i(x, y);
    gl::charstr(text);
}

static std::string shownText(const vn_SheetCell &cell, vn_CellKind kind)
{
    char number[64];
    if (kind == vn_CellKind::TEXT)
        return cell.text;
    const bool isFloat = kind == vn_CellKind::FLOAT;
    // The limits are half of the last digit shown, so -0.0004 as FLOAT gives "0.000" and -0.3 as
    // INTEGER gives "0".
    const bool isZero = std::fabs(cell.number) < (isFloat ? 0.0005 : 0.5); // avoids "-0.000"
    snprintf(number, sizeof number, isFloat ? "%.3f" : "%.0f", isZero ? 0 : cell.number);
    return number;
}

// Draws in the current colour, which drawCell sets according to the state of the cell.
static void drawCheck(const VN_Irect &box, bool on)
{
    constexpr int SIZE = 12;
    const int x = (box.xmin + box.xmax - SIZE) / 2, y = (box.ymin + box.ymax - SIZE) / 2;
    gl::sboxi(x, y, x + SIZE, y + SIZE);
    if (!on)
        return;
    gl::move2i(x, y);
    gl::draw2i(x + SIZE, y + SIZE);
    gl::move2i(x, y + SIZE);
    gl::draw2i(x + SIZE, y);
}

static void drawSwatch(const VN_Irect &box, int colour)
{
    constexpr int WIDTH = 24, MARGIN = 5;
    // A colour out of range, such as -1 for none, leaves the cell blank.
    if (colour < 0 || colour >= VN_colorNB)
        return;
    // The swatch is centred, but stays inside the outline of a narrow cell. For a box from 100 to
    // 120, the centred start would be 98, so it runs from 101 to 119.
    const int x = std::max((box.xmin + box.xmax - WIDTH) / 2, box.xmin + 1);
    gl::color(VN_colorFirst + colour);
    VN_sboxfi(x, box.ymin + MARGIN, std::min(x + WIDTH, box.xmax - 1), box.ymax - MARGIN);
}

// Numbers are aligned to the right, so that their decimal points are in line.
static void drawCell(const vn_SheetCell &cell, vn_CellKind kind, const VN_Irect &box)
{
    if (cell.selected) {
        gl::color(VN_viewBack);
        VN_sboxfi(box.xmin, box.ymin, box.xmax, box.ymax);
    }
    gl::color(VN_windowText);
    gl::sboxi(box.xmin, box.ymin, box.xmax, box.ymax);
    if (!cell.valid)
        return;

    // The order decides when several states hold: a selected cell looks selected even if its
    // object is highlighted too.
    gl::color(cell.selected      ? VN_windowTextHilite
              : cell.highlighted ? VN_statusWarning2
              : cell.editable    ? VN_windowText
                                 : VN_dialogGray);
    if (kind == vn_CellKind::CHECK)
        return drawCheck(box, cell.number != 0);
    if (kind == vn_CellKind::COLOUR)
        return drawSwatch(box, int(cell.number));

    const std::string text = shownText(cell, kind);
    // A number ends INSET pixels before the right border: in a box from 100 to 180, a text of 50
    // pixels has 22 to spare and starts at 126. If a number is too wide, it starts at the left
    // margin and is cut off at the right.
    const int freeWidth = box.xmax - box.xmin - 2 * INSET - gl::strwidth(text.c_str());
    write(box.xmin + INSET + (kind == vn_CellKind::TEXT ? 0 : std::max(freeWidth, 0)),
          baseline(box.ymax, box.ymax - box.ymin), text.c_str());
}

// Reads the cells directly instead of through cell(), which isn't const. This relies on draw
// having called followSelection first.
void vn_Sheet::drawColumn(const VN_Irect &area, int column, int x) const
{
    const vn_SheetColumn &shown = columns[size_t(column)];
    if (!shown.letters)
        return;
    const int top = area.ymax - headingHeight, end = x + shown.width;
    for (int row = firstRow; row < nbRows && top - ROW * (row - firstRow) > area.ymin; ++row) {
        const int y = top - ROW * (row - firstRow);
        // Only the clipping is limited to the area. The cell still gets its full box, so its text
        // doesn't shift when the cell is partly visible.
        clipTo({x, std::min(end, area.xmax), std::max(y - ROW, area.ymin), y});
        drawCell(cells[size_t(row) * columns.size() + size_t(column)], shown.kind, {x, end, y - ROW, y});
    }
}

void vn_Sheet::drawHeadings(const VN_Irect &area) const
{
    const int bottom = area.ymax - headingHeight, step = gl::getheight() + 4;
    int x = area.xmin + rowNumberWidth;
    // x advances in the loop header, so that a gap, which is skipped below, still takes up its
    // width.
    for (size_t c = size_t(firstColumn); c < columns.size() && x < area.xmax; x += columns[c++].width) {
        if (!columns[c].letters)
            continue;
        const int end = x + columns[c].width;
        clipTo({x, std::min(end, area.xmax), bottom, area.ymax});
        gl::color(VN_windowText);
        gl::sboxi(x, bottom, end, area.ymax);
        int y = area.ymax - step;
        for (const std::string &line : columns[c].heading) {
            write((x + end - gl::strwidth(line.c_str())) / 2, y + gl::getdescender(), line.c_str());
            y -= step;
        }
    }
}

// Each row number is drawn on the colour of the row's object
void vn_Sheet::drawRowNumbers(const VN_Irect &area) const
{
    const int x = area.xmin, end = x + rowNumberWidth;
    for (int row = firstRow; row < nbRows; ++row) {
        const int top = area.ymax - headingHeight - ROW * (row - firstRow);
        if (top <= area.ymin)
            return;
        // Rows without an entry in rowColours get the first colour.
        const int colour = VN_colorFirst + (size_t(row) < rowColours.size() ? rowColours[size_t(row)] : 0);
        clipTo({x, end, std::max(top - ROW, area.ymin), top});
        gl::color(VN_windowText);
        gl::sboxi(x, top - ROW, end, top);
        gl::color(colour);
        VN_sboxfi(x + 2, top - ROW + 2, end - 2, top - 2);

        short red, green, blue;
        gl::getmcolor(colour, &red, &green, &blue);
        // The text colour depends on the mean of the three parts, with the limit at 128: 200, 150
        // and 40 add up to 390, which is at least 384 and so counts as light.
        const bool isLight = red + green + blue >= 3 * 128;
        gl::color(isLight ? VN_windowText : VN_windowTextHilite);
        const std::string number = std::to_string(row + 1);
        write((x + end - gl::strwidth(number.c_str())) / 2, baseline(top, ROW), number.c_str());
    }
}

void vn_Sheet::draw(bool front)
{
    if (!hasMainWindow() || !view->visible)
        return;
    // Must come before the drawing, because the functions below read the highlighted flags without
    // updating them.
    followSelection();
    const VN_Irect table = area(), &viewport = view->viewport;
    {
        const OnWholeScreen window(front ? OnWholeScreen::BOTH : OnWholeScreen::BACK);
        gl::font(VN_appf);
        gl::writemask(VN_wholeSystemWM); // the former content of the view may be in any plane
        gl::color(VN_windowViewport);
        VN_sboxfi(viewport.xmin, viewport.ymin, viewport.xmax, viewport.ymax);
        // A view that is too small is just cleared; its scroll bars are not drawn either.
        if (!fits())
            return;

        clipTo(table);
        gl::color(VN_statusBack);
        VN_sboxfi(table.xmin, table.ymin, table.xmax, table.ymax);
        gl::color(VN_statusLight);
        for (int row = firstRow; row < nbRows; ++row) {
            const int top = table.ymax - headingHeight - ROW * (row - firstRow);
            // Depends on the number of the row, not on its place on the screen, so the stripes
            // move with the rows: 0 to 2 are dark, 3 to 5 light.
            if (top > table.ymin && row / 3 % 2)
                VN_sboxfi(table.xmin, top - ROW, table.xmax, top);
        }
        // Starts at the same x as drawHeadings and advances by the same widths, which keeps
        // headings above their columns.
        int x = table.xmin + rowNumberWidth;
        for (int c = firstColumn; c < int(columns.size()) && x < table.xmax; x += columns[size_t(c++)].width)
            drawColumn(table, c, x);
        drawHeadings(table);
        drawRowNumbers(table);
        // Otherwise, the small clipping box of the last row number would stay in force for later
        // drawing.
        clipTo({0, VN_xmaxscreen, 0, VN_ymaxscreen});
    }
    VN_scrollbarDraw(verticalBar, front);
    VN_scrollbarDraw(horizontalBar, front);
}
