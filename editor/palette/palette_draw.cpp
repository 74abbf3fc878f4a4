// Draws the palette editor: its entries, and the colours to pick from

#include <math.h>

#include <algorithm>
#include <numbers>
#include <utility>

#include "core/system/colour_models.h"
#include "core/system/vector.h"
#include "draw/interface_colours.h"
#include "editor/palette/palette_editor.h"
#include "editor/ui/dialog/draw.h"
#include "platform/gl/gl.h"

static void fill(uint32_t colour, int x1, int y1, int x2, int y2)
{
    gl::cpack(colour);
    gl::rectf(float(x1), float(y1), float(x2), float(y2));
}

static VN_RGBA fromHsv(float hue, float saturation, float value)
{
    VN_RGBA colour = {hue, saturation, value, 1};
    VN_colorConvert(colour, VN_COLOUR_HSV, &colour, VN_COLOUR_RGB);
    return colour;
}

static void vertex(const VN_RGBA &colour, float x, float y)
{
    const float channels[] = {colour.red, colour.green, colour.blue}, position[] = {x, y};
    gl::c3f(channels);
    gl::v2f(position);
}

// Leaves out a border of one pixel on each side: an item from 10 to 50 gives a box from 11 to 49.
// Drawing and hit tests both start from this box, so they agree.
vn_PaletteEditor::Box vn_PaletteEditor::boxOf(int part) const
{
    const VN_Scroll &area = dialog->item(item(part));
    return {area.x1 + 1, area.y1 + 1, area.x2 - 1, area.y2 - 1};
}

void vn_PaletteEditor::redraw()
{
    // draw() relies on its caller to have set up drawing in the dialog. Here that is done by the
    // local object, which must live until the flush.
    const vn_DialogDrawing drawing(dialog);
    draw();
    gl::gflush();
}

void vn_PaletteEditor::redrawColours()
{
    // Works through the static active, so it does nothing while no editor is open.
    if (!active)
        return;
    const vn_DialogDrawing drawing(active->dialog);
    active->drawGrid();
    active->drawSwatches();
}

// Adapts the ramp to the width of its item, which depends on the font size of the screen.
void vn_PaletteEditor::fitRamp()
{
    const Box box = boxOf(VN_PAL_RAMP);
    // The last key always lies at the right end, so its position is the width for which the keys
    // were made.
    const int width = box.x2 - box.x1, former = rampKeys.rbegin()->first;
    // A former width of 0 would divide by zero below, and a new width below 1 would put all keys
    // into one column.
    if (width == former || width < 1 || former < 1)
        return;
    std::map<int, VN_RGBA> fitted;
    // With a former width of 100 and a new one of 150, keys at 0, 50 and 100 move to 0, 75 and
    // 150. The ends stay exact. Shrinking can put two keys on one column, for example 50 and 51 of
    // 100 both on 25 of 50; then the right one wins.
    for (const auto &[position, colour] : rampKeys)
        fitted[position * width / former] = colour;
    rampKeys = std::move(fitted);
}

void vn_PaletteEditor::draw()
{
    // Must come before drawRamp, which takes the positions of the keys as pixels from the left
    // edge.
    fitRamp();
    drawGrid();
    drawSwatches();
    drawColours();
    drawRamp();
    for (const auto &[part, title] :
         {std::pair(VN_PAL_EDIT, "Edit"), {VN_PAL_OPERATIONS, "Pal. Oper."}, {VN_PAL_SORT, "Sort"}})
        if (item(part))
            vn_dialogPopupDraw(&dialog->item(item(part)), title);
}

void vn_PaletteEditor::followScrollBar()
{
    // drawGrid stores the row it has drawn in shownRow, so this redraws only after the list has
    // been scrolled.
    if (topRow() != shownRow)
        redraw();
}

void vn_PaletteEditor::markPlace(int x, int y) const
{
    constexpr float arm = 10;
    const vn_DialogDrawing drawing(dialog);
    gl::cpack(0);
    gl::rectf(float(x) - arm, float(y), float(x) + arm, float(y));
    gl::rectf(float(x), float(y) - arm, float(x), float(y) + arm);
    gl::gflush();
}

// ---- Entries

// Returns the side of the square for an entry: on small screens the grid is smaller.
int vn_PaletteEditor::cellSize() const
{
    const Box box = boxOf(VN_PAL_GRID);
    // The tighter of width and height decides, so that all columns and rows fit. The minimum of 1
    // keeps the divisions in entryAt valid when the item is tiny.
    return std::max(std::min((box.x2 - box.x1 - 2) / columns, (box.y2 - box.y1 - 1) / shownRows), 1);
}

int vn_PaletteEditor::entryAt(int x, int y) const
{
    const Box box = boxOf(VN_PAL_GRID);
    const int cell = cellSize();
    // The inverse of the placing in drawEntry: y grows upwards, so rows count down from box.y2 -
    // 2. With cells of 10, y = box.y2 - 13 gives 11 / 10 = row 1.
    const int column = (x - box.x1 - 3) / cell, row = (box.y2 - 2 - y) / cell;
    // The edges are tested on x and y themselves, because division rounds towards zero and would
    // count points just outside as column or row 0. The result can lie beyond the last entry;
    // callers must check that.
    const bool isIn = x >= box.x1 + 3 && y <= box.y2 - 2 && column < columns && row < shownRows;
    return isIn ? (topRow() + row) * columns + column : -1;
}

void vn_PaletteEditor::drawGrid()
{
    shownRow = topRow();
    const Box box = boxOf(VN_PAL_GRID);
    vn_dialogFill(VN_dialogLight, box.x1, box.y1, box.x2, box.y2);
    const int first = shownRow * columns;
    for (int i = first; i < std::min(first + shownRows * columns, work->palette.size()); ++i)
        drawEntry(i);
}

// Draws the entry with a line through it if it is locked, and with two frames that show its state. The outer one is red
// for the foreground, black for the background, else green. The inner one is white if the entry is selected, magenta if
// it is held for a swap.
void vn_PaletteEditor::drawEntry(int entry) const
{
    const vn_Palette &palette = work->palette;
    const vn_PaletteEntry &shown = palette.entries[size_t(entry)];
    const Box box = boxOf(VN_PAL_GRID);
    const int cell = cellSize();
    // The place is relative to the top row, so the entry must be one of those in view.
    const int index = entry - topRow() * columns, x = box.x1 + 3 + cell * (index % columns),
              y = box.y2 - 2 - cell * (index / columns) - (cell - 1);
    const bool isForeground = entry == palette.foreground, isBackground = entry == palette.background;
    // Frames are made by filling squares over each other, each one pixel further in, so the order
    // of the fills matters. The colour itself always starts two pixels in, with or without frames.
    if (isForeground || isBackground || shown.isSelected || shown.isHeld) {
        fill(isForeground ? 0xff : isBackground ? 0 : 0xaf00, x, y, x + cell - 1, y + cell - 1);
        if (shown.isSelected || shown.isHeld)
            fill(shown.isSelected ? 0xffffff : 0xff00ff, x + 1, y + 1, x + cell - 2, y + cell - 2);
    }
    // The mask removes the highest byte, as the sum below takes colour >> 16 as blue without a
    // mask of its own.
    const uint32_t colour = palette.shown(entry) & 0xffffff;
    fill(colour, x + 2, y + 2, x + cell - 3, y + cell - 3);
    if (!shown.isLocked)
        return;
    constexpr uint32_t halfBright = 382; // sum of the channels
    // Picks a line that stands out: yellow has the sum 510 and gets a black line, pure blue has
    // 255 and gets a white one.
    gl::cpack((colour & 255) + (colour >> 8 & 255) + (colour >> 16) > halfBright ? 0 : 0xffffff);
    const float ends[][2] = {{float(x + 2), float(y + 2)}, {float(x + cell - 3), float(y + cell - 3)}};
    gl::linewidth(3);
    gl::bgnline();
    gl::v2f(ends[0]);
    gl::v2f(ends[1]);
    gl::endline();
    // The line width is a state of the graphics library and would otherwise apply to later lines
    // too.
    gl::linewidth(1);
}

void vn_PaletteEditor::drawSwatches() const
{
    for (const auto &[part, entry] : {std::pair(VN_PAL_BACKGROUND, work->palette.background),
                                      {VN_PAL_FOREGROUND, work->palette.foreground}}) {
        const Box box = boxOf(part);
        fill(work->palette.shown(entry) & 0xffffff, box.x1, box.y1, box.x2, box.y2);
    }
}

// ---- Colours to pick from

static float wheelRadius(int y1, int y2)
{
    // Shared by drawWheel and hasColourAt, so that the wheel that is drawn is also the one that
    // can be clicked.
    return float(y2 - y1) / 2 - 1;
}

static void drawWheel(int x1, int y1, int x2, int y2, float lightness)
{
    constexpr int corners = 40;
    // The wheel is a fan of 40 triangles of 9 degrees each. The hue follows the angle, and the
    // library shades from grey in the centre to full saturation at the rim.
    const float x = float(x1 + x2) / 2, y = float(y1 + y2) / 2, radius = wheelRadius(y1, y2);
    const auto corner = [&](int i) {
        const float turn = float(i) / corners;
        VN_RGBA colour = {turn, lightness, 1, 1};
        VN_colorConvert(colour, VN_COLOUR_HLS, &colour, VN_COLOUR_RGB);
        vertex(colour, x + radius * cosf(2 * std::numbers::pi_v<float> * turn),
               y + radius * sinf(2 * std::numbers::pi_v<float> * turn));
    };
    const VN_RGBA grey = {lightness, lightness, lightness, 1};
    for (int i = 0; i < corners; ++i) {
        gl::bgnpolygon();
        vertex(grey, x, y);
        corner(i);
        // The remainder makes the last triangle end exactly on corner 0, so the wheel closes
        // without a gap.
        corner((i + 1) % corners);
        gl::endpolygon();
    }
}

// drawColourGrid and hasColourAt both derive the size of a cell from these, so a change applies to
// drawing and clicking alike.
static constexpr int gridColumns = 20, gridRows = 15; // cells of the grid

// Draws hues in columns, from pale to dark, and two columns of greys.
static void drawColourGrid(int x1, int y1, int x2, int y2)
{
    constexpr int greys = 2 * gridRows;
    const int width = (x2 - x1 + 1) / gridColumns, height = (y2 - y1 + 1) / gridRows;
    // Pixels that don't fill a whole cell are split between both sides: a width of 405 gives cells
    // of 20, and the 5 left over move the grid 2 to the right.
    const int left = x1 + (x2 - x1 + 1 - width * gridColumns) / 2,
              low = y1 + (y2 - y1 + 1 - height * gridRows) / 2;
    for (int row = 0; row < gridRows; ++row)
        for (int column = 0; column < gridColumns; ++column) {
            const bool isGrey = column >= gridColumns - 2;
            // Row 0 is at the bottom. There the two greys are 28 / 29 and 29 / 29, which is white;
            // in the top row they are 0 and 1 / 29.
            const float grey = float(2 * (gridRows - 1 - row) + column - (gridColumns - 2)) / (greys - 1);
            // Saturation rises from 2 / 9 in row 0 to 1 in row 7, and from row 8 on the value
            // falls, down to 2 / 9 in row 14. The pure hues are thus in row 7.
            const VN_RGBA colour =
                isGrey ? VN_RGBA{grey, grey, grey, 1}
                       : fromHsv(float(column) / (gridColumns - 2), std::min(float(row + 2) / 9, 1.0f),
                                 std::min(float(16 - row) / 9, 1.0f));
            const float channels[] = {colour.red, colour.green, colour.blue};
            gl::c3f(channels);
            const int x = left + column * width, y = low + row * height;
            gl::rectf(float(x), float(y), float(x + width - 1), float(y + height - 1));
        }
}

void vn_PaletteEditor::drawColours() const
{
    const Box box = boxOf(VN_PAL_COLOURS);
    vn_dialogFill(VN_dialogLight, box.x1, box.y1, box.x2, box.y2);
    if (chosenEntry(VN_PAL_COLOURS_KIND) == colourGrid)
        drawColourGrid(box.x1, box.y1, box.x2, box.y2);
    else
        drawWheel(box.x1, box.y1, box.x2, box.y2,
                  std::clamp(VN_getTexedFloat(dialog, item(VN_PAL_LIGHTNESS)), 0.0f, 1.0f));
}

bool vn_PaletteEditor::hasColourAt(int part, int x, int y) const
{
    const Box box = boxOf(part);
    if (x < box.x1 || x > box.x2 || y < box.y1 || y > box.y2)
        return false;
    if (part != VN_PAL_COLOURS)
        return true;
    // Distances from the centre, so that one comparison covers both opposite sides.
    const float right = std::fabs(float(x) - float(box.x1 + box.x2) / 2),
                high = std::fabs(float(y) - float(box.y1 + box.y2) / 2);
    if (chosenEntry(VN_PAL_COLOURS_KIND) != colourGrid)
        return std::hypot(right, high) < wheelRadius(box.y1, box.y2) - 1; // the edge of the wheel is jagged
    const int width = (box.x2 - box.x1 + 1) / gridColumns, height = (box.y2 - box.y1 + 1) / gridRows;
    // Excludes the margin left by whole cells: a box 405 wide has cells of 20, so points must be
    // less than 199 from the centre.
    return right < float(width * gridColumns) / 2 - 1 && high < float(height * gridRows) / 2 - 1;
}

void vn_PaletteEditor::drawRamp() const
{
    const Box box = boxOf(VN_PAL_RAMP), keys = boxOf(VN_PAL_RAMP_KEYS);
    // Joins each key with the next by a quadrilateral, which the library shades between the two
    // colours. std::next needs at least one key; the keys at both ends ensure that.
    for (auto key = rampKeys.begin(), next = std::next(key); next != rampKeys.end(); key = next++) {
        const auto from = float(box.x1 + key->first), to = float(box.x1 + next->first);
        gl::bgnpolygon();
        vertex(key->second, from, float(box.y1));
        vertex(key->second, from, float(box.y2));
        vertex(next->second, to, float(box.y2));
        vertex(next->second, to, float(box.y1));
        gl::endpolygon();
    }
    vn_dialogFill(VN_dialogLight, keys.x1, keys.y1, keys.x2, keys.y2);
    vn_dialogColour(VN_dialogDark);
    for (const auto &[position, colour] : rampKeys) {
        // Keeps the triangle, three pixels to either side, within its item: the key at 0 is drawn
        // at keys.x1 + 3. The item must be at least 6 wide for the clamp to be valid.
        const int x = std::clamp(keys.x1 + position, keys.x1 + 3, keys.x2 - 3);
        vn_dialogTriangle(x, keys.y2, x - 3, keys.y1, x + 3, keys.y1);
    }
}
