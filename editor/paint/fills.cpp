// Fills replace one colour, or all colours up to the background colour

#include <stdint.h>

#include <array>
#include <utility>
#include <vector>

#include "editor/paint/history.h"
#include "editor/paint/picture_view.h"
#include "editor/paint/tools.h"
#include "editor/ui/dialog/event.h"
#include "editor/ui/event.h"

namespace
{

// Tells which pixels a fill covers, given the pixel where it starts.
class Fillable
{
  public:
    // The members are initialised before the body runs, as valueAt and mask already use clip here.
    // Without toBackground the pixel at x, y is read with no test of its own, so callers first
    // check that the allowed area holds it.
    Fillable(int x, int y, bool toBackground)
        : clip(*vn_paintSession->clip), allowed(vn_paintAllowedArea()), stopsAtOthers(!toBackground)
    {
        const vn_Palette &palette = clip.colours.palette;
        if (clip.mode == VN_PAINT_INDEXES)
            sought = toBackground ? uint32_t(palette.background) : valueAt(x, y);
        else
            sought = (toBackground ? palette.shown(palette.background) : clip.picture.at(x, y)) & mask();
    }

    bool operator()(int x, int y) const
    {
        // With stopsAtOthers a pixel counts if it equals sought, without it if it differs. In a
        // fill up to the background, a background pixel gives true == false and so ends the fill.
        // The area is tested first, so that valueAt doesn't read outside it.
        return allowed.holds(x, y) && (valueAt(x, y) == sought) == stopsAtOthers;
    }

    // Returns whether the pixel already has the drawing colour, so that a fill wouldn't change anything.
    bool isFilled(int x, int y) const
    {
        const std::array<uint8_t, 4> &colour = vn_paintSession->colour;
        // Packs the colour in the byte order of the picture's pixels, with alpha on top: {255,
        // 128, 0, 255} becomes 0xFF0080FF. The casts keep the shifts unsigned, as 255 << 24
        // doesn't fit a signed int.
        const uint32_t packed =
            colour[0] | uint32_t(colour[1]) << 8 | uint32_t(colour[2]) << 16 | uint32_t(colour[3]) << 24;
        const uint32_t drawn =
            clip.mode == VN_PAINT_INDEXES ? uint32_t(vn_paintSession->colourEntry) : packed & mask();
        // A fill up to the background can start on the drawing colour and still have other pixels
        // to change, so it doesn't count as filled.
        return stopsAtOthers && valueAt(x, y) == drawn;
    }

  private:
    // Alpha is compared only if it can be changed.
    uint32_t mask() const
    {
        // With the last channel off, 0x10203040 and 0xFF203040 count as the same colour. Indexes
        // are compared without this mask.
        return clip.mode == VN_PAINT_ALPHA        ? 0xFF000000
               : vn_paintSession->channels.back() ? 0xFFFFFFFF
                                                  : 0x00FFFFFF;
    }
    uint32_t valueAt(int x, int y) const
    {
        const size_t index = size_t(y) * size_t(clip.picture.width) + size_t(x);
        return clip.mode == VN_PAINT_INDEXES ? clip.colours.picture.pixels[index]
                                             : clip.picture.pixels[index] & mask();
    }

    const vn_PaintClip &clip;
    const vn_PaintArea allowed;
    const bool stopsAtOthers;
    uint32_t sought;
};

} // namespace

// Scanline fill with a stack of seeds, one for each run of pixels. Pixels are marked before any is filled, as filling
// changes the comparison.
void vn_paintFloodFill(int x, int y, bool toBackground)
{
    const vn_PaintArea area = vn_paintAllowedArea();
    if (!area.holds(x, y))
        return;
    const Fillable isFillable(x, y, toBackground);
    // Has one byte for each pixel of the allowed area, not of the picture, so waitsAt subtracts
    // the area's corner: with x0 = 10, column 12 of the first row is byte 2.
    std::vector<uint8_t> isWaiting(size_t(area.width()) * size_t(area.height()));
    const auto waitsAt = [&](int column, int row) -> uint8_t & {
        return isWaiting[size_t(row - area.y0) * size_t(area.width()) + size_t(column - area.x0)];
    };
    for (int row = area.y0; row <= area.y1; ++row)
        for (int column = area.x0; column <= area.x1; ++column)
            waitsAt(column, row) = isFillable(column, row);

    std::vector<std::pair<int, int>> seeds = {{x, y}};
    while (!seeds.empty()) {
        const auto [column, row] = seeds.back();
        seeds.pop_back();
        // Another run may have covered this seed since it was pushed. A seed that passes clears at
        // least one mark, so the loop ends.
        if (!waitsAt(column, row))
            continue;
        int first = column, last = column;
        while (first > area.x0 && waitsAt(first - 1, row))
            --first;
        while (last < area.x1 && waitsAt(last + 1, row))
            ++last;
        for (int column = first; column <= last; ++column) {
            waitsAt(column, row) = 0;
            vn_paintPlotPixel(column, row, /*coverage=*/1);
        }
        // Pushes one seed for each waiting run that touches this one from above or below. If this
        // run goes from 2 to 6 and columns 2, 3, 5 and 6 wait in the other row, the seeds are 2
        // and 5. A run that begins left of first is still found whole, as a seed is extended both
        // ways.
        for (const int other : {row - 1, row + 1})
            for (int column = first; other >= area.y0 && other <= area.y1 && column <= last; ++column)
                if (waitsAt(column, other) && (column == first || !waitsAt(column - 1, other)))
                    seeds.emplace_back(column, other);
    }
}

void vn_paintFloodFillTool(bool toBackground)
{
    const auto [x, y] = vn_paintPixelAtPointer();
    vn_paintCurColSet(VN_buttonLeft);
    // isFilled compares with the session's colour, so the colour for the button is chosen before
    // this test. Returning here opens no undo step for a fill that would change nothing.
    if (!vn_paintAllowedArea().holds(x, y) || Fillable(x, y, toBackground).isFilled(x, y))
        return;
    VN_UndoList &history = vn_paintSession->clip->history;
    vn_paintStartRemember(history);
    vn_paintFloodFill(x, y, toBackground);
    vn_paintStopRemember(history);
    vn_paintViewRedraw();
}

// ---- Along a row or a column

static void fillLine(int x, int y, bool isRow, bool toBackground)
{
    if (!vn_paintAllowedArea().holds(x, y))
        return;
    const Fillable isFillable(x, y, toBackground);
    if (!isFillable(x, y))
        return;
    const int stepX = isRow, stepY = !isRow;
    // Counts the fillable pixels on one side, without the start itself. The edge of the allowed
    // area ends the count, as isFillable is false beyond it. For a run from 3 to 9 and a start at
    // 5, before is 2 and behind is 4.
    const auto lengthTowards = [&](int direction) {
        int length = 0;
        while (isFillable(x + (length + 1) * direction * stepX, y + (length + 1) * direction * stepY))
            ++length;
        return length;
    };
    const int before = lengthTowards(-1), behind = lengthTowards(1);
    for (int i = -before; i <= behind; ++i)
        vn_paintPlotPixel(x + i * stepX, y + i * stepY, /*coverage=*/1);
    vn_paintViewRedrawRect({x - before * stepX, y - before * stepY, x + behind * stepX, y + behind * stepY});
}

// A fast drag also fills the lines between two positions of the pointer.
void vn_paintLineFillTool(bool isRow, bool toBackground)
{
    VN_UndoList &history = vn_paintSession->clip->history;
    vn_paintCurColSet(VN_buttonLeft);
    // The step stays open for the whole drag, so that one undo takes back all its lines.
    vn_paintStartRemember(history);
    auto [lastX, lastY] = vn_paintPixelAtPointer();
    fillLine(lastX, lastY, isRow, toBackground);
    while (vn_stillHeld()) {
        const auto [x, y] = vn_paintPixelAtPointer();
        if (x == lastX && y == lastY)
            continue;
        // The first pixel is left out because its line was filled in the round before, or ahead of
        // the loop.
        vn_paintLineWalk(lastX, lastY, x, y, /*withFirst=*/false,
                         [=](int column, int row) { fillLine(column, row, isRow, toBackground); });
        lastX = x;
        lastY = y;
    }
    vn_paintStopRemember(history);
}
