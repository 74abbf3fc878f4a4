// The colour box in the lower left corner of the screen, with colours for wire frames. The user chooses a colour, and
// clicks give it to objects while the box is shown.

#include <algorithm>

#include "core/model/graflist/colour.h"
#include "draw/boxes.h"
#include "draw/interface_colours.h"
#include "editor/ui/canvas/main_window.h"
#include "editor/ui/canvas/status_boxes.h"
#include "editor/ui/keymode.h"
#include "platform/gl/gl.h"

using namespace gl;

uint32_t VN_canvasMask;
static constexpr int ROWS = 3, COLUMNS = 4;

struct Swatch {
    int x1, y1, x2, y2;
};

// Swatches are numbered column by column, from the bottom
static Swatch swatchAt(int index)
{
    // On a larger screen, index 4 is column 1, row 1: it starts 22 pixels right of column 0 and
    // reaches from y 29 to 50. The next row starts at 53, so 3 pixels lie between them. Row 0
    // starts at 7 instead of 5 and is thus 2 pixels lower than the others.
    const bool isSmall = VN_screenRes == VN_SCREEN_SMALL;
    const int width = isSmall ? 15 : 19, height = isSmall ? 16 : 21;
    const int column = index / ROWS, row = index % ROWS;
    const int x = colourBox().xmin + colourBoxBar() + 3 + column * (width + 3);
    const int y = row == 0 ? 7 : 5 + row * (height + 3);
    return {x, y, x + width, 5 + row * 3 + (row + 1) * height};
}

static void outlineSwatch(int index, int colour)
{
    // A selection outside 0 to 11 is allowed and simply has no outline.
    if (index < 0 || index >= ROWS * COLUMNS)
        return;
    const Swatch swatch = swatchAt(index);
    color(colour);
    sboxi(swatch.x1 - 1, swatch.y1 - 1, swatch.x2 + 1, swatch.y2 + 1);
}

void vn_colorBoxSelect(int swatch, int highlight)
{
    if (hasMainWindow()) {
        const OnWholeScreen window;
        // The old outline is erased before the new one is drawn; in the other order, choosing the
        // same swatch again would leave it without an outline.
        outlineSwatch(VN_colorSelect, VN_statusBack);
        if (highlight)
            outlineSwatch(swatch, VN_colorBoxHilite);
    }
    // Stored even without a main window, so the choice is there when the box is drawn later.
    VN_colorSelect = swatch;
}

void vn_colorBoxDisplay()
{
    if (!hasMainWindow())
        return;
    VN_canvasMask |= COLOUR_BOX_SHOWN;
    VN_supraMode = VN_KEYMODE_COLORBOX;

    const OnWholeScreen window;
    const VN_Irect box = colourBox();
    color(VN_statusBack);
    VN_sboxfi(box.xmin - 2, box.ymin - 2, box.xmax + 2, box.ymax + 1);
    color(VN_statusText);
    sboxi(box.xmin, box.ymin, box.xmax, box.ymax);
    move2i(box.xmin + colourBoxBar(), box.ymin);
    draw2i(box.xmin + colourBoxBar(), box.ymax);
    for (int i = 0; i < ROWS * COLUMNS; ++i) {
        const Swatch swatch = swatchAt(i);
        color(VN_colorFirst + i);
        VN_sboxfi(swatch.x1, swatch.y1, swatch.x2, swatch.y2);
    }
    vn_colorBoxSelect(VN_colorSelect, /*highlight=*/1);
}

// Hides the box: its colours stay visible, but dimmed.
void vn_colorBoxHide()
{
    // Passing the current selection removes its outline but keeps the choice for the next display.
    vn_colorBoxSelect(VN_colorSelect, /*highlight=*/0);
    VN_canvasMask &= ~COLOUR_BOX_SHOWN;
    VN_supraMode = VN_KEYMODE_NIL;
    if (!hasMainWindow())
        return;

    const OnWholeScreen window;
    const VN_Irect box = colourBox();
    color(VN_statusBack);
    // The background is laid over the swatches through a pattern, so they show through. The
    // pattern is reset afterwards, or later fills would be patterned too.
    setpattern(2);
    VN_sboxfi(box.xmin + colourBoxBar() + 3, box.ymin + 2, box.xmax - 2, box.ymax - 2);
    setpattern(0);
}

int vn_colorBoxFnd(int x, int y)
{
    // Each position gives a swatch: gaps count to the next one, and positions outside go to the
    // nearest edge. Right of column 1 and just above row 0, the result is 2 * 3 + 1 = 7.
    int column = 0, row = 0;
    while (column < COLUMNS - 1 && x > swatchAt(column * ROWS).x2)
        ++column;
    while (row < ROWS - 1 && y > swatchAt(row).y2)
        ++row;
    return column * ROWS + row;
}
