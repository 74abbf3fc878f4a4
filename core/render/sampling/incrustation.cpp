/*
 * Draws a text into a corner of the picture, one output row at a time. The current line selects a
 * row of the glyphs, whose bits then choose the colour of each pixel; alpha stays as it is.
 */
#include "core/render/sampling/incrustation.h"

#include <string.h>

#include <algorithm>
#include <vector>

#include "core/matter/render/framestate.h"
#include "core/matter/render/rencontrol.h"

static constexpr int glyphRows = 13, glyphColumns = 7;

static void paint(int column, int value)
{
    for (uint8_t *row : {VN_database.outR, VN_database.outG, VN_database.outB})
        row[column] = uint8_t(value);
}

static void paintPixel(int column, bool isInk)
{
    const int mode = VN_incrust.paint;
    // In the modes without a background colour, pixels beside the ink keep the picture.
    if (isInk)
        paint(column, mode == VN_INCRUST_BLACK || mode == VN_INCRUST_BLACK_ON_WHITE ? 0 : 255);
    else if (mode == VN_INCRUST_WHITE_ON_BLACK || mode == VN_INCRUST_BLACK_ON_WHITE)
        paint(column, mode == VN_INCRUST_WHITE_ON_BLACK ? 0 : 255);
}

void vn_drawTextIntoRow(int count)
{
    if (!VN_incrust.text)
        return;

    const vn_PictureArea area = vn_renderedArea();
    const int line = VN_database.line, corner = VN_incrust.corner;
    const bool isTop = corner == VN_INCRUST_TOP_LEFT || corner == VN_INCRUST_TOP_RIGHT;
    // Glyph rows count from 1 at the bottom to 13. At the bottom corners, line `low` gives 0, so
    // one line below the text stays free.
    const int row = isTop ? line - area.high() + glyphRows : line - area.low;
    if (row < 1 || row > glyphRows)
        return;

    const int length = int(strlen(VN_incrust.text));
    const bool isRight = corner == VN_INCRUST_TOP_RIGHT || corner == VN_INCRUST_BOTTOM_RIGHT;
    // Four letters in 100 columns start at 100 - 28 - 1 = 71, leaving one column free. Text that
    // is too long starts at 0 and ends with the last letter that fits whole.
    int column = isRight ? std::max(count - glyphColumns * length - 1, 0) : 0;
    for (const char *letter = VN_incrust.text; *letter && column <= count - glyphColumns; ++letter) {
        // The mask keeps the index within 128 glyphs, also for negative chars. The leftmost pixel
        // is bit 15.
        const uint16_t bits = VN_incrust.font[(*letter & 127) * glyphRows + row - 1];
        for (int i = 0; i < glyphColumns; ++i)
            paintPixel(column++, bits >> (15 - i) & 1);
    }
}
