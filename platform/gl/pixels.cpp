/*
 * Copies rectangles of 32-bit pixels between the caller's memory and the window. Both ways the
 * corners may come in any order, and the caller's rows run from the bottom up, left to right.
 * lrectwrite() follows the window's zoom, while finewrite() addresses stored pixels and ignores
 * it. Both go through write(), which cuts to the target and returns the box it wrote, from which
 * the changed rows are noted.
 */
#include <algorithm>
#include <cmath>

#include "platform/gl/call.h"
#include "platform/gl/detail.h"
#include "platform/gl/input.h"
#include "platform/gl/raster.h"

// Blocks of pixels, to and from the window.
namespace gl
{

static Box write(const Target &to, int x1, int y1, int x2, int y2, const uint32_t *pixels, double zoomX,
                 double zoomY)
{
    const int left = std::min(x1, x2), bottom = std::min(y1, y2);
    // In 64 bits, since the distance between two int corners may not fit an int.
    const int64_t width = std::abs(int64_t{x2} - x1) + 1, height = std::abs(int64_t{y2} - y1) + 1;
    // One past the last target pixel whose centre lies within the scaled block. From 10, three
    // pixels at zoom 1.5 give ceil(4.5 - 0.5) = 4, so the end is 14. The limit applies before the
    // conversion to int.
    const auto end = [](int start, int64_t size, double zoom) {
        return static_cast<int>(std::min(start + std::ceil(size * zoom - 0.5), 30000.0));
    };
    const Box box =
        common(to.box, {left, end(left, width, zoomX) - 1, bottom, end(bottom, height, zoomY) - 1});
    if (box.empty() || !to.buffers)
        return {};

    if (zoomX == 1 && zoomY == 1) {
        parallelForRows(box.bottom, box.top, box.width(), [&](int first, int last) {
            for (ptrdiff_t y = first; y < last; y++)
                span(to, box.left, int(y), box.width(),
                     pixels + (y - bottom) * ptrdiff_t(width) + (box.left - left), /*step=*/1, nullptr,
                     /*zStep=*/0);
        });
        return box;
    }

    // Each target pixel takes the source pixel under its centre.
    std::vector<size_t> columns(static_cast<size_t>(box.width()));
    // Worked out once for all rows. For three source pixels at zoom 1.5 the four columns take 0,
    // 1, 1 and 2; the minimum keeps rounding from reaching past the last one.
    for (int x = box.left; x <= box.right; x++)
        columns[static_cast<size_t>(x - box.left)] =
            static_cast<size_t>(std::min<int64_t>(width - 1, static_cast<int64_t>((x - left + 0.5) / zoomX)));
    parallelForRows(box.bottom, box.top, box.width(), [&](int first, int last) {
        std::vector<uint32_t> row(columns.size());
        for (int y = first; y < last; y++) {
            const int64_t from =
                std::min<int64_t>(height - 1, static_cast<int64_t>((y - bottom + 0.5) / zoomY));
            for (size_t i = 0; i < row.size(); i++)
                row[i] = pixels[static_cast<size_t>(from * width) + columns[i]];
            span(to, box.left, y, box.width(), row.data(), /*step=*/1, nullptr, /*zStep=*/0);
        }
    });
    return box;
}

void lrectwrite(int x1, int y1, int x2, int y2, const uint32_t *pixels)
{
    logCall(__func__, x1, y1, x2, y2);
    const FlushedWindow window(TELLS_CHANGES);
    if (!window || !pixels)
        return;
    const Box written = write(target(*window, CLEARS), x1, y1, x2, y2, pixels, window->zoomX, window->zoomY);
    noteChangedRows(*window, written.bottom, written.top);
}

void finewrite(int x1, int y1, int x2, int y2, const uint32_t *pixels)
{
    logCall(__func__, x1, y1, x2, y2);
    const FlushedWindow window(TELLS_CHANGES);
    if (!window || !pixels)
        return;
    const Box written =
        write(inStoredPixels(target(*window, CLEARS)), x1, y1, x2, y2, pixels, /*zoomX=*/1, /*zoomY=*/1);
    // Rows are divided back into those of the window: with a grain of 2, rows 5..8 become 2..4. An
    // empty box has to be left out, as its top of -1 would be divided to row 0.
    if (!written.empty())
        noteChangedRows(*window, written.bottom / window->grain(), written.top / window->grain());
}

int lrectread(int x1, int y1, int x2, int y2, uint32_t *pixels)
{
    logCall(__func__, x1, y1, x2, y2);
    catchUp();
    const FlushedWindow window(TELLS_CHANGES);
    if (!window || !pixels)
        return 0;

    const Box asked = {std::min(x1, x2), std::max(x1, x2), std::min(y1, y2), std::max(y1, y2)};
    const Box read = common(asked, window->bounds());
    if (read.empty())
        return 0;

    const Planes &planes = window->current();
    // The back planes are read only if there are any, they are being drawn to, and readsource()
    // didn't ask for the front.
    const bool readsBack = planes.isDouble && !window->readFront && window->buffers & BCKBUFFER;
    const std::vector<uint32_t> &from = readsBack ? planes.back : planes.front;
    parallelForRows(read.bottom, read.top, read.width(), [&](int first, int last) {
        for (int y = first; y < last; y++) {
            // Rows are laid out by the width asked for, so the part outside the window is skipped
            // and those entries keep their values.
            uint32_t *row =
                pixels + static_cast<size_t>(y - asked.bottom) * asked.width() + (read.left - asked.left);
            const size_t grain = static_cast<size_t>(window->grain());
            // Stored rows are grain times as wide, and grain of them make one row. With a grain of
            // 2 and a width of 100, the pixel at 3, 5 is at (5 * 2 * 100 + 3) * 2 = 2006, column 6
            // of stored row 10.
            const size_t at = (static_cast<size_t>(y) * grain * window->width + read.left) * grain;
            const auto width = static_cast<size_t>(read.width());
            if (from.empty())
                std::fill_n(row, width, 0);
            else if (grain == 1)
                std::copy_n(from.data() + at, width, row);
            else
                for (size_t i = 0; i < width; i++)
                    row[i] = from[at + i * grain];
        }
    });
    // Counts what lies in the window, which may be less than was asked for.
    return read.width() * read.height();
}

void rectzoom(float x, float y)
{
    if (recorded<rectzoom>(__func__, x, y))
        return;
    if (!(x > 0 && y > 0))
        return wrongUse("a zoom of nothing");
    const LockedWindow window;
    if (!window)
        return;
    window->zoomX = x;
    window->zoomY = y;
}

void readsource(int source)
{
    logCall(__func__, source);
    if (const LockedWindow window; window)
        window->readFront = source != READ_DRAWN;
}

} // namespace gl
