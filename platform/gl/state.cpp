/*
 * Keeps the screen, its windows and the state of each thread, and composes the visible picture
 * from them. Calls get at a window through the lock classes, which first transform the vertices
 * collected so far and, for a FlushedWindow, draw what waits. Changes of pixels are noted as
 * ranges of rows, in the window and on the screen. For output, composeScreen goes through the top
 * windows from below, compose splits a row among a window and its children, and composeOwn turns
 * stored pixels into colours. Rows count upwards from the bottom.
 */
#include "platform/gl/state.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <set>

#include "platform/gl/glyphs.h"
#include "platform/gl/raster.h"

namespace gl
{

static std::mutex screenMutex;

std::unique_lock<std::mutex> lockScreen()
{
    return std::unique_lock(screenMutex);
}

bool isFree()
{
    // The temporary lock is gone at the end of the statement, so the answer holds only for that
    // moment.
    return std::unique_lock(screenMutex, std::try_to_lock).owns_lock();
}

Screen &screen()
{
    static Screen all;
    return all;
}

Thread &thread()
{
    static thread_local Thread own;
    return own;
}

Screen::Screen() : fonts(builtInFonts())
{
    colours.fill(0xff000000);
    overlayColours.fill(0xff000000);
    popupColours.fill(0xff000000);

    // Black, red, green, yellow, blue, magenta, cyan, white: the bits of the index are red, green and blue.
    for (uint32_t i = 0; i < 8; i++) {
        // Red is in the lowest byte: index 3 has the bits for red and green and becomes
        // 0xff00ffff, yellow.
        const uint32_t colour =
            0xff000000 | (i & 1 ? 0xff : 0) | (i & 2 ? 0xff00 : 0) | (i & 4 ? 0xff0000 : 0);
        colours[i] = overlayColours[i] = colour;
        if (i < popupColours.size())
            popupColours[i] = colour;
    }
}

Window *Screen::find(int number)
{
    const auto entry = windows.find(number);
    return entry == windows.end() ? nullptr : entry->second.get();
}

uint32_t *Screen::colourMap(PlaneKind kind)
{
    return kind == NORMAL ? colours.data() : kind == OVERLAY ? overlayColours.data() : popupColours.data();
}

// Defined here because state.h only declares PendingDraws, and unique_ptr needs the complete type
// to delete it.
Window::Window() : waiting(std::make_unique<PendingDraws>()) {}
Window::~Window() = default;

// The lock is declared before the window in the class and so is taken first; the search already
// runs under it.
LockedWindow::LockedWindow() : lock(screenMutex), window(screen().find(thread().window))
{
    Shape &shape = thread().shape;
    // The caller may be about to change matrices or other state, which must not affect vertices
    // given earlier.
    if (window && !shape.given.empty())
        transformShape(*window, shape);
}

RestyledWindow::RestyledWindow()
{
    if (window)
        window->stale = true;
}

void noteChangedRows(const Window &window, int low, int high)
{
    int x, y;
    // Picking and measuring write no pixels, so there is nothing to note.
    if (low > high || thread().picking.buffer || thread().extent)
        return;
    ++window.changes;
    window.differLow = std::min(window.differLow, std::max(low, 0));
    window.differHigh = std::max(window.differHigh, high);
    // A window that can't be seen keeps its own record, but leaves the screen's rows alone. For a
    // visible one at height 100, rows 5 to 9 count as screen rows 105 to 109.
    if (!screenPosition(window, x, y))
        return;
    Screen &all = screen();
    all.changedLow = std::min(all.changedLow, y + low);
    all.changedHigh = std::max(all.changedHigh, y + high);
}

FlushedWindow::FlushedWindow(Changes changes)
{
    if (!window)
        return;
    // What waits was given under the old state, so it is drawn before the caller can change
    // anything.
    drawWaiting(*window);
    window->stale = true;
    if (changes == CHANGES_ALL)
        noteChangedRows(*window, 0, window->height - 1);
}

void wrongUse(const char *what)
{
    // A mutex of its own, since the caller may or may not hold the screen's.
    static std::mutex lock;
    static std::set<std::string> told;
    const std::lock_guard guard(lock);
    if (told.insert(what).second)
        std::fprintf(stderr, "gl: %s\n", what);
}

// ---- What is seen ----

bool screenPosition(const Window &window, int &x, int &y)
{
    x = y = 0;
    // Adds up the corners from the window to its topmost parent: a child at (10, 5) in a window at
    // (100, 200) is at (110, 205). When the result is false, x and y hold an unfinished sum.
    for (const Window *w = &window; w; w = screen().find(w->parent)) {
        x += w->x;
        y += w->y;
        if (w->hidden || !w->onScreen)
            return false;
        if (!w->parent)
            return true;
    }
    return false;
}

static bool covers(const Window &window, int x, int y)
{
    return !window.hidden && window.onScreen && x >= window.x && x < window.x + window.width &&
           y >= window.y && y < window.y + window.height;
}

Window *windowAt(int x, int y)
{
    Window *result = nullptr;
    const std::vector<int> *level = &screen().order;
    for (size_t i = level->size(); i > 0; i--) {
        Window *window = screen().find((*level)[i - 1]);
        if (!window || !covers(*window, x, y))
            continue;

        // Goes on among the children, with the point relative to this window. The loop's i-- turns
        // size + 1 into size, so the highest child is tested first. If no child covers the point,
        // this window remains the result, and its lower siblings are not tried.
        result = window;
        x -= window->x;
        y -= window->y;
        level = &window->children;
        i = level->size() + 1;
    }
    return result;
}

static bool isClear(const uint32_t *pixels, int count)
{
    // If the first pixel is 0 and each pixel equals the next, all are 0. A count of 1 compares no
    // bytes; a count of 0 is not allowed.
    return !pixels[0] &&
           std::memcmp(pixels, pixels + 1, static_cast<size_t>(count - 1) * sizeof *pixels) == 0;
}

static void composeOwn(const Window &window, int y, int left, int count, uint32_t *row, FineRow fine)
{
    // Finds a stored pixel. With a detail of 2, a width of 100, y = 3, number = 1 and left = 10,
    // the line is 7 and the offset (7 * 100 + 10) * 2 = 1420. Null stands for a buffer not
    // allocated yet.
    const auto pixels = [&](const Planes &planes, int detail, int number) {
        const size_t line = static_cast<size_t>(y) * detail + number;
        return planes.front.empty()
                   ? nullptr
                   : planes.front.data() + (line * window.width + static_cast<size_t>(left)) * detail;
    };
    // Overlay and popup planes have one stored pixel for each screen pixel, whatever the window's
    // detail. A clear row is treated as missing, which saves going through it again.
    const auto pixelsAbove = [&](const Planes &planes) {
        const uint32_t *above = pixels(planes, 1, 0);
        return above && !isClear(above, count) ? above : nullptr;
    };
    // If the details differ, the first stored line and the first pixel of each group stand for the
    // whole screen pixel.
    const bool isExact = window.detail == fine.detail;
    const uint32_t *normal = pixels(window.planes[NORMAL], window.detail, isExact ? fine.number : 0);
    const uint32_t *overlay = pixelsAbove(window.planes[OVERLAY]);
    const uint32_t *popup = pixelsAbove(window.planes[POPUP]);

    const Screen &all = screen();
    const auto show = [&](const auto &colour) {
        if (!normal)
            std::fill_n(row, count * fine.detail, colour(0));
        else if (isExact)
            for (int i = 0; i < count * fine.detail; i++)
                row[i] = colour(normal[i]);
        else if (fine.detail == 2 && window.detail == 1) // like the general case below, but faster
            for (int i = 0; i < count; i++)
                row[2 * i] = row[2 * i + 1] = colour(normal[i]);
        else
            for (int i = 0; i < count; i++)
                std::fill_n(row + i * fine.detail, fine.detail, colour(normal[i * window.detail]));
    };
    if (window.rgb)
        show([](uint32_t pixel) { return 0xff000000 | pixel; });
    else
        show([&all](uint32_t pixel) { return all.colours[pixel]; });
    const auto showAbove = [&](const uint32_t *above, const uint32_t *colours) {
        for (int i = 0; above && i < count; i++)
            if (above[i])
                std::fill_n(row + i * fine.detail, fine.detail, colours[above[i]]);
    };
    // Index 0 is transparent in these planes. The popup comes last and so covers the overlay.
    showAbove(overlay, all.overlayColours.data());
    showAbove(popup, all.popupColours.data());
}

// Composes a row of a window and its first children, without the parts that higher children cover
static void composeBelow(size_t nbChildren, const Window &window, int y, int left, int count, uint32_t *row,
                         FineRow fine)
{
    // Searches from the highest child down. If a child covers 30 to 60 of a row from 0 to 100, it
    // composes that piece, and the pieces 0 to 30 and 60 to 100 go on with the lower children
    // only. The window's own pixels fill what no child takes, so nothing is composed twice.
    while (nbChildren > 0) {
        const Window *child = screen().find(window.children[--nbChildren]);
        if (!child || child->hidden || y < child->y || y >= child->y + child->height)
            continue;
        const int end = left + count, from = std::max(left, child->x),
                  to = std::min(end, child->x + child->width);
        if (from >= to)
            continue;
        compose(*child, y - child->y, from - child->x, to - from, row + (from - left) * fine.detail, fine);
        if (left < from)
            composeBelow(nbChildren, window, y, left, from - left, row, fine);
        if (to < end)
            composeBelow(nbChildren, window, y, to, end - to, row + (to - left) * fine.detail, fine);
        return;
    }
    composeOwn(window, y, left, count, row, fine);
}

// `count` must be above 0.
void compose(const Window &window, int y, int left, int count, uint32_t *row, FineRow fine)
{
    composeBelow(window.children.size(), window, y, left, count, row, fine);
}

// The title bar above a window, by which the user moves it. The title is in the interface font.
static void composeTitle(const Window &window, int y, uint32_t *row, int detail)
{
    constexpr uint32_t STRIP = 0xffb0a8a0, EDGE = 0xff686058, INK = 0xff201810;
    const int from = std::max(window.x, 0), to = std::min(window.x + window.width, screen().width);
    const bool isEdge = y == 0 || y == TITLE_HEIGHT - 1;
    if (from < to)
        std::fill_n(row + from * detail, (to - from) * detail, isEdge ? EDGE : STRIP);

    const Font &font = screen().fonts[INTERFACE_FONT];
    int pen = window.x + 8;
    for (unsigned char code : window.title) {
        if (code >= font.glyphs.size())
            continue;
        const Fontchar &glyph = font.glyphs[code];
        const int line = y - 5 - glyph.yOffset;
        for (int i = 0; line >= 0 && line < glyph.height && i < glyph.width; i++) {
            const int x = pen + glyph.xOffset + i;
            // Each line of a glyph is one 16-bit word with the leftmost pixel in the highest bit,
            // so glyphs here can be at most 16 wide.
            if (x >= from && x < to && font.raster[glyph.offset + line] >> (15 - i) & 1)
                std::fill_n(row + x * detail, detail, INK);
        }
        pen += glyph.advance;
    }
}

void composeScreen(int y, uint32_t *row, FineRow fine)
{
    // A window as wide as the screen hides all windows below it.
    const std::vector<int> &order = screen().order;
    const auto hides = [y](int number) {
        const Window *window = screen().find(number);
        return window && !window->hidden && window->onScreen && window->x <= 0 &&
               window->x + window->width >= screen().width && y >= window->y &&
               y < window->y + window->height;
    };
    // Searches from the top, so that composing can start at the highest window that fills the row;
    // the background is needed only if there is none.
    const auto above = std::find_if(order.rbegin(), order.rend(), hides);
    if (above == order.rend())
        std::fill_n(row, screen().width * fine.detail, 0xff504840);
    // base() of a reverse iterator points one past its element, hence the - 1. With the order 1,
    // 2, 3 and window 2 filling the row, composing starts at 2, and 3 is then written over it.
    for (auto at = above == order.rend() ? order.begin() : above.base() - 1; at != order.end(); ++at) {
        const Window *window = screen().find(*at);
        if (!window || window->hidden || !window->onScreen)
            continue;

        const int inside = y - window->y;
        const int from = std::max(window->x, 0), to = std::min(window->x + window->width, screen().width);
        if (inside >= 0 && inside < window->height && from < to)
            compose(*window, inside, from - window->x, to - from, row + from * fine.detail, fine);
        else if (window->border && inside >= window->height && inside < window->height + TITLE_HEIGHT)
            composeTitle(*window, inside - window->height, row, fine.detail);
    }
}

// Also true if another window covers the fine one on this row; the answer is only that the display
// rows may differ.
bool isFine(int y)
{
    const auto &windows = screen().windows;
    return std::any_of(windows.begin(), windows.end(), [y](const auto &entry) {
        const Window &window = *entry.second;
        int left, low;
        return window.detail > 1 && screenPosition(window, left, low) && y >= low && y < low + window.height;
    });
}

} // namespace gl
