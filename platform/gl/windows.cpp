/*
 * Manages the windows that all threads share, kept by number in `screen().windows`, and composes
 * pictures of them. Top-level windows, children and off-screen canvases are all made by
 * openWindow, which also makes them current for the calling thread. Preferences gather in
 * `screen().next` until winopen or swinopen uses them up; likewise, mode changes wait in the
 * window until gconfig applies them. Helpers such as openWindow, closeWindow and imageOf take no
 * lock, so their callers must hold it.
 */
#include <algorithm>
#include <cstring>

#include "platform/gl/call.h"
#include "platform/gl/detail.h"
#include "platform/gl/input.h"
#include "platform/gl/raster.h"
#include "platform/gl/screen_size.h"

// Opens, places, stacks and configures windows.
namespace gl
{

static constexpr int LAST_NUMBER = 32767; // window numbers are 16-bit values in the queue
// Limits each side, so that width times height, at most 268435456, still fits an int.
static constexpr int LARGEST_SIDE = 16384;

// Goes on from the last number instead of taking the lowest free one, so the number of a closed
// window isn't reused soon. After 32767 comes 32767 % 32767 + 1 = 1; 0 is never given out, since
// it stands for no window. Returns -1 if all numbers are taken.
static int freeNumber()
{
    Screen &all = screen();
    for (int tries = 0; tries < LAST_NUMBER; tries++) {
        all.lastNumber = all.lastNumber % LAST_NUMBER + 1;
        if (!all.find(all.lastNumber))
            return all.lastNumber;
    }
    return -1;
}

static void useWholeViewport(Window &window)
{
    // The bounds are inclusive: a width of 640 gives 0 to 639.
    window.viewport = window.clip = {0, window.width - 1, 0, window.height - 1};
    window.stale = true;
}

// Maps whole coordinates to the centres of pixels. With left 0 and width 640, x = 0 becomes
// -639/640 and x = 639 becomes 639/640, each half a pixel inside the edges at -1 and 1. The
// offsets are in the last row, as points are row vectors.
static Matrix pixelMatrix(int left, int bottom, int width, int height)
{
    Matrix m = IDENTITY;
    m.m[0][0] = 2.0f / width;
    m.m[1][1] = 2.0f / height;
    m.m[2][2] = -1;
    m.m[3][0] = -(2.0f * left - 1 + width) / width;
    m.m[3][1] = -(2.0f * bottom - 1 + height) / height;
    return m;
}

static void resize(Window &window, int width, int height)
{
    // Waiting drawings were made for the old size, so they must reach the buffers before these are
    // replaced.
    drawWaiting(window);
    const auto resizeBuffer = [&](auto &buffer, auto value, size_t parts, int detail) {
        // An empty buffer is one that isn't in use, and it stays so at the new size.
        if (buffer.empty())
            return;
        // For the accumulated colours at detail 2, this makes 4 * 2 = 8 numbers for each pixel in
        // a row. With two such rows, a pixel takes 16 numbers in all.
        parts *= static_cast<size_t>(detail); // numbers in a row for each pixel
        std::remove_reference_t<decltype(buffer)> fresh(static_cast<size_t>(width) * height * detail * parts,
                                                        value);
        // Rows differ in length between the buffers, so they are copied one by one. The lower left
        // part that both sizes share is kept; new space has the fill value, and what no longer
        // fits is lost at the right and the top.
        for (int y = 0; y < std::min(height, window.height) * detail; y++)
            std::copy_n(buffer.begin() + static_cast<ptrdiff_t>(parts) * y * window.width,
                        parts * std::min(width, window.width),
                        fresh.begin() + static_cast<ptrdiff_t>(parts) * y * width);
        buffer = std::move(fresh);
    };
    for (Planes &planes : window.planes) {
        // Only the normal planes are stored at the window's detail; the others have one value for
        // each pixel.
        const int detail = &planes == &window.planes[NORMAL] ? window.detail : 1;
        resizeBuffer(planes.front, 0u, 1, detail);
        resizeBuffer(planes.back, 0u, 1, detail);
    }
    resizeBuffer(window.depth, FARTHEST, 1, window.detail);
    resizeBuffer(window.stencilled, uint8_t{0}, 1, window.detail);
    resizeBuffer(window.accumulated, 0.0f, 4, window.detail);
    // Set only now, because resizeBuffer reads the old size from the window.
    window.width = width;
    window.height = height;
    noteChangedRows(window, /*low=*/0, height - 1);
}

static Window *openWindow(int parent, int x, int y, int width, int height)
{
    // Larger than any screen or picture, so it is a mistake of the caller, and there may not be enough memory.
    if (width < 1 || height < 1 || width > LARGEST_SIDE || height > LARGEST_SIDE) {
        wrongUse("a window of no sound size is asked for");
        return nullptr;
    }
    const int number = freeNumber();
    if (number < 0)
        return nullptr;

    // The map owns the window through a pointer, so this reference stays valid when other windows
    // are added.
    Window &window = *(screen().windows[number] = std::make_unique<Window>());
    window.number = number;
    window.parent = parent;
    window.x = x;
    window.y = y;
    window.width = width;
    window.height = height;
    // Until the caller sets a projection, one unit is one pixel, counted from the lower left
    // corner.
    window.stack.back() = pixelMatrix(/*left=*/0, /*bottom=*/0, width, height);
    useWholeViewport(window);

    thread().window = number;
    // A shape that was still open belonged to the former window and is dropped.
    thread().shape = {};
    screen().noteAllChanged();
    return &window;
}

static void findPreferredPlace(int defaultWidth, int defaultHeight, int areaWidth, int areaHeight, int &x,
                               int &y, int &width, int &height)
{
    const auto &next = screen().next;
    // A size of 0 means that none was asked for. A position needs the flag `placed` instead,
    // because 0 is a possible position. By default the window is centred: 640 by 512 in an area of
    // 1280 by 1024 goes to (320, 256).
    width = next.width ? next.width : defaultWidth;
    height = next.height ? next.height : defaultHeight;
    x = next.placed ? next.x : (areaWidth - width) / 2;
    y = next.placed ? next.y : (areaHeight - height) / 2;
}

int winopen(const char *title)
{
    logCall(__func__, title);
    const auto lock = lockScreen();
    int x, y, width, height;
    findPreferredPlace(/*defaultWidth=*/640, /*defaultHeight=*/512, screen().width, screen().height, x, y,
                       width, height);
    // Resets the preferences even if opening then fails, so they apply to one attempt only. It has
    // to follow findPreferredPlace, which still reads them from the screen.
    const auto next = std::exchange(screen().next, {});
    Window *window = openWindow(/*parent=*/0, x, y, width, height);
    if (!window)
        return -1;

    window->title = title ? title : "";
    window->border = next.border;
    window->onScreen = window->pixels = next.port;
    // The end of the list is the top of the stack. A window without a port has a number but never
    // enters the list.
    if (window->onScreen)
        screen().order.push_back(window->number);
    return window->number;
}

int swinopen(int parentNumber)
{
    logCall(__func__, parentNumber);
    const auto lock = lockScreen();
    Window *parent = screen().find(parentNumber);
    if (!parent) {
        wrongUse("a child is asked for a window that is not open");
        return -1;
    }

    int x, y, width, height;
    // The parent is the area here, so a child's position is relative to its parent.
    findPreferredPlace(parent->width, parent->height, parent->width, parent->height, x, y, width, height);
    const auto next = std::exchange(screen().next, {});
    Window *window = openWindow(parentNumber, x, y, width, height);
    if (!window)
        return -1;

    window->border = false;
    window->pixels = next.port;
    window->hidden = !next.port;
    parent->children.push_back(window->number);
    return window->number;
}

// Returns a copy, which stays usable after the lock is released. An unknown parent gives an empty
// list.
std::vector<int> childwindows(int parent)
{
    const auto lock = lockScreen();
    const Window *window = screen().find(parent);
    return window ? window->children : std::vector<int>();
}

int canvas(int width, int height)
{
    logCall(__func__, width, height);
    const auto lock = lockScreen();
    // Preferences are neither used nor reset here; they still wait for the next winopen or
    // swinopen.
    Window *window = openWindow(/*parent=*/0, 0, 0, width, height);
    if (!window)
        return -1;
    window->onScreen = false;
    window->border = false;
    return window->number;
}

void prefposition(int x1, int x2, int y1, int y2)
{
    logCall(__func__, x1, x2, y1, y2);
    const auto lock = lockScreen();
    auto &next = screen().next;
    next.placed = true;
    next.x = std::min(x1, x2);
    next.y = std::min(y1, y2);
    // Both corners belong to the window and may come in either order: 100 and 499 give a width of
    // 400.
    next.width = std::abs(x2 - x1) + 1;
    next.height = std::abs(y2 - y1) + 1;
}

void prefsize(int width, int height)
{
    logCall(__func__, width, height);
    const auto lock = lockScreen();
    // At least 1, since a stored 0 would count as no preference.
    screen().next.width = std::max(width, 1);
    screen().next.height = std::max(height, 1);
}

void noborder()
{
    logCall(__func__);
    const auto lock = lockScreen();
    screen().next.border = false;
}

void noport()
{
    logCall(__func__);
    const auto lock = lockScreen();
    screen().next.port = false;
}

// The stacking list that holds the window: its parent's children or, as no window has the number
// 0, the screen's own order.
static std::vector<int> &siblings(const Window &window)
{
    Window *parent = screen().find(window.parent);
    return parent ? parent->children : screen().order;
}

static void closeWindow(int number)
{
    Window *window = screen().find(number);
    if (!window)
        return;
    // Goes through a copy, because closing a child erases it from this list. Children go first,
    // while their parent can still be found by siblings.
    for (int child : std::vector<int>(window->children))
        closeWindow(child);
    std::erase(siblings(*window), number);
    // Destroys the window, so `window` must not be used from here on.
    screen().windows.erase(number);
    if (screen().windows.empty())
        screen().team.reset();
    screen().noteAllChanged();
    // Only the calling thread is detached. Another thread may keep the number, which then finds no
    // window.
    if (thread().window == number) {
        thread().window = 0;
        thread().shape = {};
    }
}

void winclose(int win)
{
    logCall(__func__, win);
    const auto lock = lockScreen();
    closeWindow(win);
    showScreen();
}

void gexit()
{
    logCall(__func__);
    const auto lock = lockScreen();
    // Starts from the beginning each time, since closing a window also removes its children and
    // could invalidate an iterator.
    while (!screen().windows.empty())
        closeWindow(screen().windows.begin()->first);
    closeDisplay();
}

void winset(int win)
{
    logCall(__func__, win);
    const LockedWindow present; // settles an open shape, which still belongs to the former window
    Thread &own = thread();
    // Selecting 0 is allowed and leaves the thread without a window; an unknown number changes
    // nothing.
    if (win == own.window || (win && !screen().find(win)))
        return;
    if (own.shape.kind != NONE)
        wrongUse("the window changes between begin and end");
    own.shape = {};
    own.window = win;
}

int winget()
{
    logCall(__func__);
    const LockedWindow window;
    return window ? window->number : 0;
}

void winposition(int x1, int x2, int y1, int y2)
{
    logCall(__func__, x1, x2, y1, y2);
    const FlushedWindow window;
    if (!window)
        return;
    screen().noteAllChanged();

    // Four zeros hide the window, which keeps its place and size. The next call with other corners
    // shows it again.
    window->hidden = !x1 && !x2 && !y1 && !y2;
    if (window->hidden)
        return;
    window->x = std::min(x1, x2);
    window->y = std::min(y1, y2);
    const int width = std::abs(x2 - x1) + 1, height = std::abs(y2 - y1) + 1;
    if (width > LARGEST_SIDE || height > LARGEST_SIDE)
        return wrongUse("a window of no sound size is asked for");
    // The viewport keeps its old bounds; a caller that wants it to follow the new size calls
    // reshapeviewport afterwards.
    if (width != window->width || height != window->height)
        resize(*window, width, height);
}

void winmove(int x, int y)
{
    logCall(__func__, x, y);
    const FlushedWindow window;
    if (!window)
        return;
    screen().noteAllChanged();
    window->x = x;
    window->y = y;
}

static void restack(bool top)
{
    const FlushedWindow window;
    if (!window || !window->onScreen)
        return;
    screen().noteAllChanged();
    // Drawn from the beginning to the end, so the last window is on top. A child moves only among
    // its siblings.
    std::vector<int> &order = siblings(*window);
    std::erase(order, window->number);
    order.insert(top ? order.end() : order.begin(), window->number);
}

void winpop()
{
    logCall(__func__);
    restack(/*top=*/true);
}

void winpush()
{
    logCall(__func__);
    restack(/*top=*/false);
}

void wintitle(const char *title)
{
    logCall(__func__, title);
    if (const FlushedWindow window; window) {
        window->title = title ? title : "";
        screen().noteAllChanged();
    }
}

void getorigin(int *x, int *y)
{
    logCall(__func__);
    const LockedWindow window;
    int left = 0, bottom = 0;
    if (window)
        screenPosition(*window, left, bottom);
    *x = left;
    *y = bottom;
}

void getsize(int *width, int *height)
{
    logCall(__func__);
    const LockedWindow window;
    *width = window ? window->width : 0;
    *height = window ? window->height : 0;
}

void reshapeviewport()
{
    if (recorded<reshapeviewport>(__func__))
        return;
    if (const RestyledWindow window; window)
        useWholeViewport(*window);
}

void screenspace()
{
    if (recorded<screenspace>(__func__))
        return;
    const RestyledWindow window;
    if (!window)
        return;
    // Makes coordinates count from the corner of the screen: in a window at (320, 256), the point
    // (320, 256) is its lower left pixel. The matrix replaces the projection or the top of the
    // stack, depending on `viewing`.
    int x, y;
    screenPosition(*window, x, y);
    useWholeViewport(*window);
    (window->viewing ? window->projection : window->stack.back()) =
        pixelMatrix(x, y, window->width, window->height);
}

// ---- Windows with every pixel of the display ----

int detail()
{
    logCall(__func__);
    const auto lock = lockScreen();
    return screen().detail;
}

// Existing pixels are kept, each as a block of smaller ones.
void finepixels(FineLines lines)
{
    logCall(__func__);
    const FlushedWindow window;
    const int detail = screen().detail;
    if (!window)
        return;
    // Set before the early return, so the choice of lines can change in a window that already has
    // fine pixels.
    window->fineLines = lines == ALL_LINES;
    if (window->detail == detail)
        return;

    const int former = window->detail, width = window->width * detail;
    for (std::vector<uint32_t> *buffer : {&window->planes[NORMAL].front, &window->planes[NORMAL].back}) {
        if (buffer->empty())
            continue;
        std::vector<uint32_t> fine(static_cast<size_t>(width) * window->height * detail);
        for (size_t i = 0; i < fine.size(); i++) {
            // Takes the nearest old pixel by multiplying before dividing: from detail 1 to 2, the
            // fine columns 4 and 5 both read column 2.
            const size_t x = i % width * former / detail, y = i / width * former / detail;
            fine[i] = (*buffer)[y * window->width * former + x];
        }
        *buffer = std::move(fine);
    }
    // Their contents are dropped, not enlarged: at the new detail their old sizes would no longer
    // match.
    window->depth.clear();
    window->stencilled.clear();
    window->accumulated.clear();
    window->detail = detail;
}

static Image imageOf(int win)
{
    // All windows are brought up to date, because the picture may show others besides the one
    // asked for.
    for (auto &[number, window] : screen().windows)
        drawWaiting(*window);

    Image image;
    const Window *window = screen().find(win);
    // 0 asks for the whole screen. An unknown window, or one without pixels, gives an empty image.
    if (win && (!window || !window->pixels))
        return image;
    image.width = win ? window->width : screen().width;
    image.height = win ? window->height : screen().height;
    image.pixels.resize(static_cast<size_t>(image.width) * image.height);
    for (int y = 0; y < image.height; y++) {
        uint32_t *row = image.pixels.data() + static_cast<size_t>(y) * image.width;
        if (win)
            compose(*window, y, /*left=*/0, image.width, row);
        else
            composeScreen(y, row);
    }
    return image;
}

Image image(int win)
{
    logCall(__func__, win);
    catchUp();
    const LockedWindow present;
    return imageOf(win);
}

int readdisplay(int x1, int y1, int x2, int y2, uint32_t *pixels)
{
    logCall(__func__, x1, y1, x2, y2);
    catchUp();
    const LockedWindow present;
    const Image seen = imageOf(0);
    // The array is laid out for the whole rectangle asked for, and places outside the screen are
    // left untouched. For columns -10 to 9, column 0 goes to index 10 of its row, and only 10
    // pixels a row count in the result.
    const Box asked = {std::min(x1, x2), std::max(x1, x2), std::min(y1, y2), std::max(y1, y2)};
    const Box read = common(asked, {0, screen().width - 1, 0, screen().height - 1});
    if (read.empty() || !pixels)
        return 0;
    for (int y = read.bottom; y <= read.top; y++)
        for (int x = read.left; x <= read.right; x++)
            pixels[static_cast<size_t>(y - asked.bottom) * asked.width() + x - asked.left] = seen.at(x, y);
    return read.width() * read.height();
}

// ---- Configuration ----

static void configure(const char *name, const std::function<void(Window &)> &change)
{
    logCall(name);
    if (const LockedWindow window; window)
        change(*window);
}

void RGBmode()
{
    configure(__func__, [](Window &w) { w.rgbNext = true; });
}

void cmode()
{
    configure(__func__, [](Window &w) { w.rgbNext = false; });
}

void singlebuffer()
{
    // Applies to the planes that are current now, so each set of planes has its own setting.
    configure(__func__, [](Window &w) { w.current().isDoubleNext = false; });
}

void doublebuffer()
{
    configure(__func__, [](Window &w) { w.current().isDoubleNext = true; });
}

void gconfig()
{
    logCall(__func__);
    const FlushedWindow window;
    if (!window)
        return;

    // The old pixels mean something else in the other mode, so they are dropped. This comes before
    // the loop, which could otherwise copy them to a new back buffer.
    if (window->rgb != window->rgbNext) {
        window->rgb = window->rgbNext;
        window->planes[NORMAL].front.clear();
        window->planes[NORMAL].back.clear();
    }
    for (Planes &planes : window->planes) {
        // Popup planes stay single whatever was asked. A new back buffer starts as a copy of the
        // front, so the first swap doesn't show an undefined picture; a buffer no longer needed
        // gives up its contents.
        const bool isDouble = planes.isDoubleNext && &planes != &window->planes[POPUP];
        if (isDouble != planes.isDouble)
            planes.back = isDouble ? planes.front : std::vector<uint32_t>();
        planes.isDouble = isDouble;
    }
}

// Planes and buffers always exist, whatever a program asks for.
void overlay(int planes)
{
    logCall(__func__, planes);
}
void zbsize(int bits)
{
    logCall(__func__, bits);
}
void stensize(int bits)
{
    logCall(__func__, bits);
}
void acsize(int bits)
{
    logCall(__func__, bits);
}
void mssize(int samples, int zBits, int stencilBits)
{
    logCall(__func__, samples, zBits, stencilBits);
}
void glcompat(int mode, int value)
{
    logCall(__func__, mode, value);
}
void foreground()
{
    logCall(__func__);
}
void subpixel(int on)
{
    logCall(__func__, on);
}
void concave(int on)
{
    logCall(__func__, on);
}
void multisample(int on)
{
    logCall(__func__, on);
}
int getmultisample()
{
    logCall(__func__);
    return 0;
}
void minsize(int width, int height)
{
    logCall(__func__, width, height);
}
void maxsize(int width, int height)
{
    logCall(__func__, width, height);
}

int getdisplaymode()
{
    logCall(__func__);
    const LockedWindow window;
    // Without a window the result can't be told from RGB_SINGLE, which is also 0.
    if (!window)
        return 0;
    enum { RGB_SINGLE = 0, INDEX_SINGLE = 1, INDEX_DOUBLE = 2, RGB_DOUBLE = 5 };
    const bool isDouble = window->planes[NORMAL].isDouble;
    return window->rgb ? (isDouble ? RGB_DOUBLE : RGB_SINGLE) : (isDouble ? INDEX_DOUBLE : INDEX_SINGLE);
}

// Needs no window. An unknown question gives -1, since 0 is an answer: the feature is absent. In
// getgconfig unknown questions give 0.
int getgdesc(int question)
{
    logCall(__func__, question);
    switch (question) {
    case GD_XPMAX:
        return screen().width;
    case GD_YPMAX:
        return screen().height;
    case GD_ZMAX:
        return Z_FAR;
    case GD_BITS_NORM_SNG_CMODE:
        return 12;
    case GD_BITS_NORM_ZBUFFER:
        return 24;
    case GD_BITS_OVER_SNG_CMODE:
        return 8;
    case GD_BITS_ACBUF:
        return 32;
    case GD_LIGHTING_TWOSIDE:
    case GD_BLENDCOLOR:
    case GD_LINESMOOTH_RGB:
        return 1;
    case GD_MULTISAMPLE:
    case GD_COMPATIBILITY:
        return 0;
    default:
        return -1;
    }
}

int getgconfig(int question)
{
    logCall(__func__, question);
    switch (question) {
    case GC_ZMAX:
    case GC_MS_ZMAX:
        return Z_FAR;
    case GC_BITS_STENCIL:
        return 8;
    default:
        return 0;
    }
}

int gversion(char *version)
{
    logCall(__func__);
    // The caller's array needs at least 9 characters, with the terminating null.
    std::strcpy(version, "SOFT-1.0");
    return 0;
}

} // namespace gl
