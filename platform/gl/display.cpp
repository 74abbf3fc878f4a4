#include <errno.h>
#include <poll.h>
#include <pthread.h>
#include <signal.h>
#include <sys/eventfd.h>
#include <time.h>
#include <unistd.h>
#include <xcb/shm.h>
#include <xcb/xcb.h>

#include <algorithm>
#include <array>
#include <bit>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <optional>
#include <utility>

#include "platform/gl/input.h"
#include "platform/gl/keyboard.h"
#include "platform/gl/raster.h"
#include "platform/gl/screen_size.h"
#include "platform/gl/shown_pixels.h"
#include "platform/gl/wake.h"
#include "platform/gl/wheel.h"

// The window on a real display that shows the screen, and the source of mouse and key events.
//
// The layer opens its own connection, so that it shares no state with connections of the host, and uses calls that
// report the loss of the display instead of ending the process.
namespace gl
{

namespace
{

template <class T>
struct Release {
    void operator()(T *reply) const { std::free(reply); }
};
template <class T>
using Reply = std::unique_ptr<T, Release<T>>;

// Writing to a display that is gone raises SIGPIPE, which must not reach the program.
class QuietPipe
{
  public:
    QuietPipe()
    {
        sigemptyset(&pipe);
        sigaddset(&pipe, SIGPIPE);
        sigset_t waiting;
        sigpending(&waiting);
        wasWaiting = sigismember(&waiting, SIGPIPE);
        pthread_sigmask(SIG_BLOCK, &pipe, &before);
    }
    ~QuietPipe()
    {
        const timespec now = {};
        while (!wasWaiting && sigtimedwait(&pipe, nullptr, &now) > 0) {
        }
        pthread_sigmask(SIG_SETMASK, &before, nullptr);
    }

  private:
    sigset_t pipe, before;
    bool wasWaiting;
};

// A rectangle in pixels of the display
struct Rectangle {
    int x = 0, y = 0, width = 0, height = 0;
};

// The bits of a display pixel that hold one colour component
struct ColourBits {
    int first = 0, bits = 8;

    uint32_t of(uint32_t value) const { return value * 257 >> (16 - bits) << first; } // value: 0 to 255
};

struct Display {
    xcb_connection_t *server = nullptr;
    const xcb_screen_t *root = nullptr;
    xcb_window_t window = 0;
    Rectangle bounds;              // the whole display
    bool fills = false;            // the window covers all of the display that is free
    bool hasTitle = true;          // the window manager gives the window a title bar
    bool follows = false;          // the screen follows the size of the window
    Rectangle requested, now;      // as requested, and as the display reports it
    bool isPlaced = false;         // the window manager has placed the window
    bool leavesPanelsFree = false; // keep the window off panels, which would cover it
    xcb_gcontext_t context = 0;
    xcb_atom_t protocols = 0, deleteWindow = 0;
    uint8_t depth = 0;
    ColourBits red, green, blue;
    int pixelsInWord = 1; // 1 or 2
    bool swapped = false; // the display has the other byte order
    size_t mostWords = 0; // largest size of a request

    int wake = -1;
    ShownPixels shown;
    bool isShown = false; // false: everything has to be sent again
    Keyboard keyboard;
    std::array<int, 256> held = {}; // by key code, the device of each key that is down
    bool keysChanged = false;       // the keyboard has to be read again
    xcb_cursor_t cursor = 0;
    Reply<xcb_generic_event_t> next; // an event that was read but not handled yet
    std::chrono::steady_clock::time_point lastLook, lastShown;
    std::optional<std::chrono::steady_clock::time_point> alarm; // when a wait ends
    bool gone = false; // no display, or lost: no new attempt until all windows are closed

    ~Display() { disconnect(); }

    void disconnect()
    {
        if (server) {
            const QuietPipe quiet;
            shown.release();
            xcb_disconnect(server);
        }
        server = nullptr;
        window = 0;
        if (wake >= 0)
            close(wake);
        wake = -1;
    }
} display;

} // namespace

static xcb_atom_t atom(const char *name)
{
    const auto cookie = xcb_intern_atom(display.server, 0, static_cast<uint16_t>(std::strlen(name)), name);
    const Reply<xcb_intern_atom_reply_t> reply(xcb_intern_atom_reply(display.server, cookie, nullptr));
    return reply ? reply->atom : 0;
}

// Returns whether the display's pixels can be used: each colour needs its own bits, and a word of 32 bits must hold one
// or two pixels.
static bool fitsPixels(const xcb_setup_t *setup, const xcb_screen_t *root)
{
    display.pixelsInWord = 0;
    for (auto f = xcb_setup_pixmap_formats_iterator(setup); f.rem; xcb_format_next(&f))
        if (f.data->depth == root->root_depth && f.data->scanline_pad == 32 &&
            (f.data->bits_per_pixel == 32 || f.data->bits_per_pixel == 16))
            display.pixelsInWord = 32 / f.data->bits_per_pixel;

    const auto part = [](uint32_t mask) { return ColourBits{std::countr_zero(mask), std::popcount(mask)}; };
    for (auto d = xcb_screen_allowed_depths_iterator(root); d.rem; xcb_depth_next(&d))
        for (auto v = xcb_depth_visuals_iterator(d.data); v.rem; xcb_visualtype_next(&v)) {
            if (v.data->visual_id != root->root_visual || v.data->_class != XCB_VISUAL_CLASS_TRUE_COLOR)
                continue;
            display.red = part(v.data->red_mask);
            display.green = part(v.data->green_mask);
            display.blue = part(v.data->blue_mask);
            return display.pixelsInWord;
        }
    return false;
}

static void setProperty(xcb_atom_t name, xcb_atom_t type, const std::vector<uint32_t> &values)
{
    xcb_change_property(display.server, XCB_PROP_MODE_REPLACE, display.window, name, type, 32,
                        static_cast<uint32_t>(values.size()), values.data());
}

// Requests a title bar, or none: a window as large as the display leaves no room for one.
static void requestTitleBar(bool isWanted)
{
    enum : uint32_t { DECORATIONS = 2, ALL_OF_THEM = 1 };
    const xcb_atom_t motif = atom("_MOTIF_WM_HINTS");
    setProperty(motif, motif, {DECORATIONS, 0, isWanted ? +ALL_OF_THEM : 0u, 0, 0});
    display.hasTitle = isWanted;
}

// Tells the window manager which sizes are allowed and where to put the window.
static void sendHints()
{
    enum : uint32_t { USER_PLACE = 1, LEAST = 16, LARGEST = 32 };
    enum { FLAGS, X, Y, LEAST_W = 5, LEAST_H, LARGEST_W, LARGEST_H, NB_HINTS = 18 }; // places in the list
    const Rectangle &area = display.requested;
    std::vector<uint32_t> hints(NB_HINTS);
    if (display.follows) {
        hints[FLAGS] = USER_PLACE | LEAST;
        hints[X] = static_cast<uint32_t>(area.x);
        hints[Y] = static_cast<uint32_t>(area.y);
        hints[LEAST_W] = static_cast<uint32_t>(std::min(+LEAST_WIDTH, area.width));
        hints[LEAST_H] = static_cast<uint32_t>(std::min(+LEAST_HEIGHT, area.height));
    } else {
        hints[FLAGS] = LEAST | LARGEST;
        hints[LEAST_W] = hints[LARGEST_W] = static_cast<uint32_t>(area.width);
        hints[LEAST_H] = hints[LARGEST_H] = static_cast<uint32_t>(area.height);
    }
    setProperty(XCB_ATOM_WM_NORMAL_HINTS, XCB_ATOM_WM_SIZE_HINTS, hints);
    if (!display.hasTitle)
        requestTitleBar(false);
    if (!display.fills)
        return;

    const bool isWhole = area.width == display.bounds.width && area.height == display.bounds.height;
    if (isWhole)
        setProperty(atom("_NET_WM_STATE"), XCB_ATOM_ATOM, {atom("_NET_WM_STATE_FULLSCREEN")});
    else
        setProperty(atom("_NET_WM_STATE"), XCB_ATOM_ATOM,
                    {atom("_NET_WM_STATE_MAXIMIZED_HORZ"), atom("_NET_WM_STATE_MAXIMIZED_VERT")});
}

static void openWindow()
{
    xcb_connection_t *server = display.server;
    const xcb_screen_t *root = display.root;
    if (!display.follows)
        display.requested = {0, 0, screen().width * screen().detail, screen().height * screen().detail};
    const Rectangle &area = display.now = display.requested;
    display.depth = root->root_depth;
    display.window = xcb_generate_id(server);
    const uint32_t values[] = {
        root->black_pixel, XCB_EVENT_MASK_EXPOSURE | XCB_EVENT_MASK_KEY_PRESS | XCB_EVENT_MASK_KEY_RELEASE |
                               XCB_EVENT_MASK_BUTTON_PRESS | XCB_EVENT_MASK_BUTTON_RELEASE |
                               XCB_EVENT_MASK_POINTER_MOTION | XCB_EVENT_MASK_STRUCTURE_NOTIFY |
                               XCB_EVENT_MASK_FOCUS_CHANGE | XCB_EVENT_MASK_KEYMAP_STATE};
    xcb_create_window(server, root->root_depth, display.window, root->root, static_cast<int16_t>(area.x),
                      static_cast<int16_t>(area.y), static_cast<uint16_t>(area.width),
                      static_cast<uint16_t>(area.height), 0, XCB_WINDOW_CLASS_INPUT_OUTPUT, root->root_visual,
                      XCB_CW_BACK_PIXEL | XCB_CW_EVENT_MASK, values);

    if (display.follows) { // also report changes of the display's size
        const uint32_t tells = XCB_EVENT_MASK_STRUCTURE_NOTIFY;
        xcb_change_window_attributes(server, root->root, XCB_CW_EVENT_MASK, &tells);
    }
    sendHints();
    xcb_change_property(server, XCB_PROP_MODE_REPLACE, display.window, XCB_ATOM_WM_NAME, XCB_ATOM_STRING, 8,
                        8, "Lumacast");
    // Instance name and class name
    const std::string names = program_invocation_short_name + std::string("\0Lumacast", 10);
    xcb_change_property(server, XCB_PROP_MODE_REPLACE, display.window, XCB_ATOM_WM_CLASS, XCB_ATOM_STRING, 8,
                        static_cast<uint32_t>(names.size()), names.data());
    display.protocols = atom("WM_PROTOCOLS");
    display.deleteWindow = atom("WM_DELETE_WINDOW");
    setProperty(display.protocols, XCB_ATOM_ATOM, {display.deleteWindow});

    display.context = xcb_generate_id(server);
    xcb_create_gc(server, display.context, display.window, 0, nullptr);
    xcb_map_window(server, display.window);
}

static bool connectToServer()
{
    if (display.server || display.gone)
        return display.server;
    display.gone = true;
    const char *name = std::getenv("DISPLAY");
    if (!name || !*name)
        return false;

    int number = 0;
    display.server = xcb_connect(name, &number);
    const xcb_setup_t *setup =
        xcb_connection_has_error(display.server) ? nullptr : xcb_get_setup(display.server);
    auto root = setup ? xcb_setup_roots_iterator(setup) : xcb_screen_iterator_t{};
    for (; root.rem > 1 && number > 0; number--)
        xcb_screen_next(&root);
    if (!root.rem || !fitsPixels(setup, root.data)) {
        wrongUse(root.rem ? "the display's colours can't be used; no window is shown"
                          : "the display can't be reached; no window is shown");
        display.disconnect();
        return false;
    }

    const uint16_t one = 1;
    display.root = root.data;
    display.bounds = {0, 0, root.data->width_in_pixels, root.data->height_in_pixels};
    display.swapped = (setup->image_byte_order == XCB_IMAGE_ORDER_LSB_FIRST) != (*(const uint8_t *)&one == 1);
    display.mostWords = std::min<size_t>(xcb_get_maximum_request_length(display.server), 1 << 20);
    display.wake = eventfd(0, EFD_NONBLOCK | EFD_CLOEXEC);
    display.gone = false;
    return true;
}

static bool ensureWindow()
{
    if (!connectToServer())
        return false;
    if (display.window)
        return true;
    display.isShown = display.isPlaced = false;
    openWindow();
    display.keyboard.read(display.server);
    screen().noteAllChanged();
    cursorChanged();
    return true;
}

static bool isLost()
{
    if (!display.server || !xcb_connection_has_error(display.server))
        return !display.server;
    wrongUse("the display is lost; work goes on without it");
    display.disconnect();
    display.gone = true;
    return true;
}

bool displayConnected()
{
    return !isLost();
}

void closeDisplay()
{
    display.disconnect();
    display.fills = display.follows = false;
    display.hasTitle = true;
    display.next.reset();
    display.cursor = 0;
    display.held = {};
    display.gone = false;
}

// ---- The size ----

// The part of the display that panels leave free, or the whole display if that part is too small
static Rectangle freeArea()
{
    const Rectangle &bounds = display.bounds;
    const auto cookie = xcb_get_property(display.server, 0, display.root->root, atom("_NET_WORKAREA"),
                                         XCB_ATOM_CARDINAL, 0, 4);
    const Reply<xcb_get_property_reply_t> reply(xcb_get_property_reply(display.server, cookie, nullptr));
    if (!reply || reply->format != 32 || xcb_get_property_value_length(reply.get()) < 16)
        return bounds;
    const auto *area = static_cast<const uint32_t *>(xcb_get_property_value(reply.get()));
    const Box free = common({0, bounds.width - 1, 0, bounds.height - 1},
                            {static_cast<int>(area[0]), static_cast<int>(area[0] + area[2]) - 1,
                             static_cast<int>(area[1]), static_cast<int>(area[1] + area[3]) - 1});
    return free.width() < LEAST_WIDTH || free.height() < LEAST_HEIGHT
               ? bounds
               : Rectangle{free.left, free.bottom, free.width(), free.height()};
}

// Reads [=][WIDTHxHEIGHT][{+-}X{+-}Y]. Positions with a minus count from the right or lower edge.
static bool readGeometry(const char *text, const Rectangle &bounds, Rectangle &area)
{
    text += *text == '=';
    Rectangle read = area;
    int used = 0, width, height;
    if (std::sscanf(text, "%5dx%5d%n", &width, &height, &used) == 2) {
        if (width < 1 || height < 1)
            return false;
        read.width = width;
        read.height = height;
        read.x = std::clamp(read.x, 0, std::max(bounds.width - read.width, 0));
        read.y = std::clamp(read.y, 0, std::max(bounds.height - read.height, 0));
        text += used;
    }
    char sides[2][2] = {};
    used = 0;
    if (*text &&
        (std::sscanf(text, "%1[+-]%6d%1[+-]%6d%n", sides[0], &read.x, sides[1], &read.y, &used) != 4 ||
         text[used]))
        return false;
    if (*sides[0] == '-')
        read.x = bounds.width - read.width - read.x;
    if (*sides[1] == '-')
        read.y = bounds.height - read.height - read.y;
    area = read;
    return true;
}

bool isgeometry(const char *text)
{
    Rectangle area;
    return *text && readGeometry(text, area, area);
}

static void setSize(int width, int height, int detail)
{
    Screen &current = screen();
    if (current.width == width && current.height == height && current.detail == detail)
        return;
    current.width = width;
    current.height = height;
    current.detail = detail;
    current.noteAllChanged();
    display.isShown = false;
    freePointer();
}

void screensize(int width, int height, int detail)
{
    const auto lock = lockScreen();
    setSize(width, height, detail);
}

// The display pixels along the side of a screen pixel: 2 where letters of 9 display pixels would be too small to read.
static int detailOf(const Rectangle &area)
{
    constexpr int MANY_LINES = 1800;
    return display.bounds.height >= MANY_LINES && area.width >= 2 * LEAST_WIDTH &&
                   area.height >= 2 * LEAST_HEIGHT
               ? 2
               : 1;
}

static void fitScreen(const Rectangle &area)
{
    const int detail = detailOf(area);
    setSize(std::max(area.width / detail, +LEAST_WIDTH), std::max(area.height / detail, +LEAST_HEIGHT),
            detail);
}

// Moves the window off the panels if the free area has room for it. If there is no room for a title bar as well, the
// window gets none.
static void keepPanelsFree(const Rectangle &free, int titleHeight)
{
    Rectangle &area = display.requested;
    const int across = free.width - area.width, down = free.height - area.height;
    if (across < 0 || down < 0)
        return;
    display.hasTitle = down >= titleHeight;
    area.x = std::clamp(area.x, free.x, free.x + across);
    area.y = std::clamp(area.y, free.y, free.y + down - (display.hasTitle ? titleHeight : 0));
}

bool filldisplay(const char *geometry)
{
    const auto lock = lockScreen();
    const QuietPipe quiet;
    if (!connectToServer() || isLost())
        return false;

    const Rectangle bounds = display.bounds, free = freeArea();
    Rectangle &area = display.requested = free;
    display.follows = true;
    display.fills = !geometry || !readGeometry(geometry, bounds, area);
    // A window that covers the free area or the whole display has no room for a title bar.
    if (area.width >= free.width && area.height >= free.height && area.width <= bounds.width &&
        area.height <= bounds.height) {
        const bool isWhole = area.width == bounds.width && area.height == bounds.height;
        area = isWhole ? bounds : free;
        display.fills = true;
    }
    display.hasTitle = !display.fills;
    constexpr int LINES_OF_TITLE = 24; // title bars are lower than this part of the display
    if (!display.fills)
        keepPanelsFree(free, bounds.height / LINES_OF_TITLE);
    display.leavesPanelsFree =
        area.x + area.width <= free.x + free.width && area.y + area.height <= free.y + free.height;
    fitScreen(area);
    return true;
}

bool followdisplay()
{
    const auto lock = lockScreen();
    const int width = screen().width, height = screen().height, detail = screen().detail;
    if (!display.follows || !display.window)
        return false;
    fitScreen(display.now);
    if (detail != screen().detail)
        cursorChanged();
    return width != screen().width || height != screen().height || detail != screen().detail;
}

// ---- Showing ----

static bool anythingToShow()
{
    const std::vector<int> &order = screen().order;
    return std::any_of(order.begin(), order.end(), [](int number) {
        const Window *window = screen().find(number);
        return window && window->onScreen && !window->hidden;
    });
}

static int wordsOf(int pixels)
{
    return (pixels + display.pixelsInWord - 1) / display.pixelsInWord;
}

// Converts composed pixels to the display's format. Pixels of 16 bits are packed at the start of the row.
static void makeDisplayPixels(std::vector<uint32_t> &row)
{
    const ColourBits red = display.red, green = display.green, blue = display.blue;
    for (uint32_t &pixel : row)
        pixel = red.of(pixel & 0xff) | green.of(pixel >> 8 & 0xff) | blue.of(pixel >> 16 & 0xff);
    if (display.pixelsInWord == 1) {
        if (display.swapped)
            for (uint32_t &pixel : row)
                pixel = __builtin_bswap32(pixel);
        return;
    }
    auto *bytes = reinterpret_cast<char *>(row.data());
    for (const uint32_t &pixel : row) {
        const auto narrow = static_cast<uint16_t>(pixel);
        const uint16_t ordered = display.swapped ? __builtin_bswap16(narrow) : narrow;
        std::memcpy(bytes, &ordered, sizeof ordered);
        bytes += sizeof ordered;
    }
}

namespace
{
// The changed columns of a row, counted in words; right < left: none
struct Columns {
    int left = INT_MAX, right = -1;

    bool any() const { return left <= right; }
    void add(const Columns &other)
    {
        left = std::min(left, other.left);
        right = std::max(right, other.right);
    }
};
} // namespace

// Updates a row of the shown pixels and returns the changed columns. `row` still holds the row above, which is often
// the same.
static Columns renewRow(int y, bool isFirst, std::vector<uint32_t> &row)
{
    const int detail = screen().detail, line = screen().height - 1 - y / detail;
    if (y % detail == 0 || isFine(line)) {
        composeScreen(line, row.data(), {detail, detail - 1 - y % detail});
        makeDisplayPixels(row);
    }

    const auto words = static_cast<size_t>(wordsOf(static_cast<int>(row.size())));
    Columns changed = {0, static_cast<int>(words) - 1};
    uint32_t *shownRow = display.shown.data() + static_cast<size_t>(y) * words;
    if (!isFirst) {
        if (std::memcmp(row.data(), shownRow, words * sizeof row[0]) == 0)
            return {};
        while (row[static_cast<size_t>(changed.left)] == shownRow[changed.left])
            changed.left++;
        while (row[static_cast<size_t>(changed.right)] == shownRow[changed.right])
            changed.right--;
    }
    std::copy(row.begin() + changed.left, row.begin() + changed.right + 1, shownRow + changed.left);
    return changed;
}

// Sends a part of the shown pixels to the display. Rows count from the top.
static void send(const Columns &columns, int from, int end)
{
    const int fullWidth = screen().width * screen().detail, first = columns.left * display.pixelsInWord,
              pixelsWide = std::min((columns.right + 1) * display.pixelsInWord, fullWidth) - first;
    if (const uint32_t shared = display.shown.sharedSegment()) {
        const auto left = static_cast<uint16_t>(first), top = static_cast<uint16_t>(from);
        xcb_shm_put_image(display.server, display.window, display.context, static_cast<uint16_t>(fullWidth),
                          static_cast<uint16_t>(screen().height * screen().detail), left, top,
                          static_cast<uint16_t>(pixelsWide), static_cast<uint16_t>(end - from),
                          static_cast<int16_t>(left), static_cast<int16_t>(top), display.depth,
                          XCB_IMAGE_FORMAT_Z_PIXMAP, 0, shared, 0);
        return;
    }
    const int width = columns.right - columns.left + 1, stride = wordsOf(fullWidth);
    const int most = std::max(static_cast<int>((display.mostWords - 16) / static_cast<size_t>(width)), 1);
    std::vector<uint32_t, UninitializedAllocator<uint32_t>> block;
    for (int y = from; y < end; y += most) {
        const int rows = std::min(most, end - y);
        const uint32_t *pixels = display.shown.data() + static_cast<size_t>(y) * stride + columns.left;
        if (width < stride) {
            block.resize(static_cast<size_t>(width) * static_cast<size_t>(rows));
            parallelForRows(/*first=*/0, rows - 1, width, [&](int first, int last) {
                for (ptrdiff_t i = first; i < last; i++)
                    std::copy_n(pixels + i * stride, width, block.data() + i * width);
            });
            pixels = block.data();
        }
        xcb_put_image(display.server, XCB_IMAGE_FORMAT_Z_PIXMAP, display.window, display.context,
                      static_cast<uint16_t>(pixelsWide), static_cast<uint16_t>(rows),
                      static_cast<int16_t>(first), static_cast<int16_t>(y), 0, display.depth,
                      static_cast<uint32_t>(width) * static_cast<uint32_t>(rows) * 4,
                      reinterpret_cast<const uint8_t *>(pixels));
    }
}

void showInPassing()
{
    constexpr std::chrono::milliseconds OFTEN_ENOUGH(30);
    if (std::chrono::steady_clock::now() - display.lastShown >= OFTEN_ENOUGH)
        showScreen();
}

void showScreen()
{
    if (screen().isChanged())
        display.lastShown = std::chrono::steady_clock::now();
    for (auto &[number, window] : screen().windows)
        drawWaiting(*window);
    if (!screen().isChanged() || display.gone || (!display.server && !anythingToShow()))
        return;
    const QuietPipe quiet;
    if (!ensureWindow() || isLost())
        return;

    const bool isComplete = !std::exchange(display.isShown, true);
    const int detail = screen().detail, width = screen().width * detail, height = screen().height * detail;
    const int top =
        isComplete
            ? 0
            : (screen().height - 1 - std::clamp(screen().changedHigh, -1, screen().height - 1)) * detail;
    const int end = isComplete
                        ? height
                        : (screen().height - std::clamp(screen().changedLow, 0, screen().height)) * detail;
    screen().changedLow = INT_MAX;
    screen().changedHigh = INT_MIN;
    display.shown.resize(display.server, static_cast<size_t>(wordsOf(width)) * static_cast<size_t>(height));
    display.shown.finishReading();

    // For few rows, starting threads would take longer than the work.
    constexpr int STRIP = 32, FEW = 128;
    const int strip = end - top > FEW ? STRIP * detail : std::max(end - top, 1);
    std::vector<Columns> changed(static_cast<size_t>(std::max(end - top, 0)));
    parallelFor((changed.size() + strip - 1) / strip, [&](size_t number) {
        std::vector<uint32_t> row(static_cast<size_t>(width));
        const int from = top + static_cast<int>(number) * strip;
        for (int y = from; y < std::min(from + strip, end); y++)
            changed[static_cast<size_t>(y - top)] = renewRow(y, isComplete, row);
    });

    // Adjacent changed rows are sent as one rectangle that covers the changes of all.
    Columns columns;
    int from = top;
    for (int y = top; y < end; y++) {
        const Columns &own = changed[static_cast<size_t>(y - top)];
        columns.add(own);
        if (own.any())
            continue;
        if (columns.any())
            send(columns, from, y);
        columns = {};
        from = y + 1;
    }
    if (columns.any())
        send(columns, from, end);
    display.shown.noteReading();
    xcb_flush(display.server);
}

// ---- Events ----

static int mouseButton(int detail)
{
    return detail == 1 ? LEFTMOUSE : detail == 2 ? MIDDLEMOUSE : detail == 3 ? RIGHTMOUSE : 0;
}

// A key's release and its repeats are reported as the key that was pressed, even if the layout has changed since.
static void handleKey(const xcb_key_press_event_t &event, bool down)
{
    if (std::exchange(display.keysChanged, false))
        display.keyboard.read(display.server);
    display.keyboard.update(event.detail, down, event.state);
    int &held = display.held[event.detail];
    if (!down) {
        if (const int device = std::exchange(held, 0))
            feedButton(device, /*down=*/false);
        return;
    }
    const Key *key = held ? keyOfDevice(held) : display.keyboard.key(event.detail);
    if (key) {
        held = key->device;
        feedButton(held, /*down=*/true);
    }
    if (const int character = display.keyboard.typed(event.detail, key))
        feedCharacter(character);
}

// Releases the keys that went up while another window had the focus, and so got their events. `down` has a bit for each
// key that is still held.
static void releaseKeys(const uint8_t *down)
{
    for (size_t code = 0; code < display.held.size(); code++)
        if (display.held[code] && !(down[code / 8] >> code % 8 & 1))
            feedButton(std::exchange(display.held[code], 0), /*down=*/false);
    display.keyboard.forgetHeldKeys();
}

static Reply<xcb_generic_event_t> nextEvent()
{
    return display.next ? std::move(display.next)
                        : Reply<xcb_generic_event_t>(xcb_poll_for_event(display.server));
}

// A held key arrives as a release and a press with the same time. The press may come in a packet of its own, but at the
// latest before the reply to a request that is sent now.
static bool isRepeat(const xcb_key_press_event_t &release)
{
    display.next.reset(xcb_poll_for_queued_event(display.server));
    if (!display.next) {
        free(xcb_get_input_focus_reply(display.server, xcb_get_input_focus(display.server), nullptr));
        display.next.reset(xcb_poll_for_queued_event(display.server));
    }
    if (!display.next || (display.next->response_type & 0x7f) != XCB_KEY_PRESS)
        return false;
    const auto &press = *reinterpret_cast<const xcb_key_press_event_t *>(display.next.get());
    return press.detail == release.detail && press.time == release.time;
}

static void handlePointer(int x, int y)
{
    const int detail = screen().detail;
    feedPointer(x / detail, screen().height - 1 - y / detail);
}

static void resizeWindow(int width, int height)
{
    if (width < 1 || height < 1 || (width == display.now.width && height == display.now.height))
        return;
    const uint32_t values[] = {static_cast<uint32_t>(width), static_cast<uint32_t>(height)};
    xcb_configure_window(display.server, display.window, XCB_CONFIG_WINDOW_WIDTH | XCB_CONFIG_WINDOW_HEIGHT,
                         values);
    xcb_flush(display.server);
    display.now.width = width; // the display's size may change again before it reports this one
    display.now.height = height;
}

// Some window managers add a title bar although none was requested, which moves a part of the window off the display.
// The window is made smaller then, but only at its first placing: later the user may move it anywhere.
static void keepInside()
{
    if (!display.follows)
        return;
    const auto cookie = xcb_translate_coordinates(display.server, display.window, display.root->root, 0, 0);
    const Reply<xcb_translate_coordinates_reply_t> corner(
        xcb_translate_coordinates_reply(display.server, cookie, nullptr));
    if (!corner)
        return;
    const Rectangle room = display.leavesPanelsFree ? freeArea() : display.bounds;
    resizeWindow(std::min(display.now.width, room.x + room.width - std::max<int>(corner->dst_x, 0)),
                 std::min(display.now.height, room.y + room.height - std::max<int>(corner->dst_y, 0)));
}

static void handleDisplaySize(int width, int height)
{
    const Rectangle former = std::exchange(display.bounds, {0, 0, width, height});
    if (display.now.width >= former.width && display.now.height >= former.height)
        resizeWindow(width, height);
    else
        keepInside();
}

static void handleWindowSize(const xcb_configure_notify_event_t &event)
{
    if (event.window == display.root->root)
        return handleDisplaySize(event.width, event.height);
    Rectangle &now = display.now;
    now.width = event.width;
    now.height = event.height;
    if (!display.hasTitle && (now.width < std::min(display.requested.width, display.bounds.width) ||
                              now.height < std::min(display.requested.height, display.bounds.height)))
        requestTitleBar(true);
    const int detail = detailOf(now);
    if (display.follows &&
        (std::max(now.width / detail, +LEAST_WIDTH) != screen().width ||
         std::max(now.height / detail, +LEAST_HEIGHT) != screen().height || detail != screen().detail))
        feedWindow(REDRAW, screen().order.empty() ? 0 : screen().order.front());
}

static void handleEvent(const xcb_generic_event_t &event)
{
    enum { WHEEL_UP = 4, WHEEL_DOWN }; // numbers of buttons
    const int top = screen().order.empty() ? 0 : screen().order.front();
    const auto &press = reinterpret_cast<const xcb_key_press_event_t &>(event);
    switch (event.response_type & 0x7f) {
    case XCB_MOTION_NOTIFY:
        return handlePointer(press.event_x, press.event_y);
    case XCB_BUTTON_PRESS:
    case XCB_BUTTON_RELEASE:
        handlePointer(press.event_x, press.event_y);
        if (press.detail == WHEEL_UP || press.detail == WHEEL_DOWN) {
            if ((event.response_type & 0x7f) == XCB_BUTTON_PRESS)
                feedWheel(press.detail == WHEEL_UP ? WHEELUP : WHEELDOWN);
            return;
        }
        if (const int button = mouseButton(press.detail))
            feedButton(button, (event.response_type & 0x7f) == XCB_BUTTON_PRESS);
        return;
    case XCB_KEY_PRESS:
        return handleKey(press, /*down=*/true);
    case XCB_KEY_RELEASE:
        if (!isRepeat(press))
            return handleKey(press, /*down=*/false);
        if (!keysRepeat())
            display.next.reset();
        return;
    case XCB_FOCUS_OUT: {
        constexpr uint8_t NONE_DOWN[32] = {};
        return releaseKeys(NONE_DOWN);
    }
    case XCB_KEYMAP_NOTIFY: // also comes if the focus follows the pointer, when no focus event is sent
        return releaseKeys(&event.response_type); // byte 0 stands for codes 0 to 7, which no key has
    case XCB_EXPOSE:
        display.isShown = false;
        screen().noteAllChanged();
        return;
    case XCB_CONFIGURE_NOTIFY:
        return handleWindowSize(reinterpret_cast<const xcb_configure_notify_event_t &>(event));
    case XCB_UNMAP_NOTIFY: // a hidden window gets no events when buttons go up
        for (const int button : {LEFTMOUSE, MIDDLEMOUSE, RIGHTMOUSE})
            if (isDown(button))
                feedButton(button, /*down=*/false);
        return feedWindow(WINFREEZE, top);
    case XCB_MAP_NOTIFY:
        if (!std::exchange(display.isPlaced, true))
            keepInside();
        return feedWindow(WINTHAW, top);
    case XCB_CLIENT_MESSAGE:
        if (reinterpret_cast<const xcb_client_message_event_t &>(event).data.data32[0] ==
            display.deleteWindow)
            feedWindow(WINQUIT, top);
        return;
    }
    display.keysChanged |= display.keyboard.isChange(event.response_type & 0x7f);
}

void lookAtDisplay()
{
    const auto now = std::chrono::steady_clock::now();
    if (!display.server || now - display.lastLook < std::chrono::milliseconds(1))
        return;
    display.lastLook = now;

    const QuietPipe quiet;
    while (!isLost()) {
        const Reply<xcb_generic_event_t> event = nextEvent();
        if (!event)
            break;
        if (!scripted() || (event->response_type & 0x7f) == XCB_EXPOSE)
            handleEvent(*event);
    }
    showInPassing();
}

void wakeAfter(double seconds)
{
    const auto lock = lockScreen();
    display.alarm = std::chrono::steady_clock::now() +
                    std::chrono::milliseconds(int64_t(std::clamp(seconds, 0.0, 1e6) * 1000));
}

void waitForDisplay(std::unique_lock<std::mutex> &lock)
{
    pollfd sources[] = {{xcb_get_file_descriptor(display.server), POLLIN, 0}, {display.wake, POLLIN, 0}};
    if (!display.next) // an event may have arrived while a reply was awaited
        display.next.reset(xcb_poll_for_queued_event(display.server));
    const int milliseconds = display.next ? 0 : 1000;
    lock.unlock();
    poll(sources, 2, milliseconds);
    lock.lock();
    if (display.alarm && std::chrono::steady_clock::now() >= *display.alarm) {
        display.alarm.reset();
        postEntry(WAKEUP, 0);
    }
    uint64_t count;
    if (display.wake >= 0 && read(display.wake, &count, sizeof count) < 0) {
        // The wait ended without wakeDisplay.
    }
    display.lastLook = {};
    lookAtDisplay();
}

void wakeDisplay()
{
    const uint64_t one = 1;
    if (display.wake >= 0 && write(display.wake, &one, sizeof one) < 0) {
        // The counter is full, so the wait ends anyway.
    }
}

// ---- Pointer, cursor and bell ----

void movePointerOnDisplay(int x, int y)
{
    if (scripted() || isLost())
        return;
    const QuietPipe quiet;
    const int detail = screen().detail;
    xcb_warp_pointer(display.server, 0, display.window, 0, 0, 0, 0, static_cast<int16_t>(x * detail),
                     static_cast<int16_t>((screen().height - 1 - y) * detail));
    xcb_flush(display.server);
}

void bellOnDisplay(int loudness)
{
    if (isLost())
        return;
    const QuietPipe quiet;
    const int percent = loudness > 1 ? 50 : 0; // 0: as loud as the user has set it; 100: the loudest
    xcb_bell(display.server, static_cast<int8_t>(percent));
    xcb_flush(display.server);
}

// Makes a one-bit bitmap whose pixels are as large as the screen's. With `isEdge`, each set pixel also sets its
// neighbours, which gives the cursor a black outline.
static xcb_pixmap_t makeBitmap(const CursorShape &shape, bool isEdge)
{
    xcb_connection_t *server = display.server;
    const int detail = screen().detail;
    const uint16_t size = static_cast<uint16_t>(shape.size * detail);
    const xcb_pixmap_t map = xcb_generate_id(server);
    xcb_create_pixmap(server, 1, map, display.window, size, size);

    const xcb_gcontext_t context = xcb_generate_id(server);
    uint32_t colour = 0;
    xcb_create_gc(server, context, map, XCB_GC_FOREGROUND, &colour);
    const xcb_rectangle_t mapArea = {0, 0, size, size};
    xcb_poly_fill_rectangle(server, map, context, 1, &mapArea);
    colour = 1;
    xcb_change_gc(server, context, XCB_GC_FOREGROUND, &colour);

    std::vector<xcb_rectangle_t> points;
    const int across = shape.size / 16;
    for (int y = 0; y < shape.size && !shape.rows.empty(); y++)
        for (int x = 0; x < shape.size; x++)
            if (shape.rows[static_cast<size_t>(y * across + x / 16)] >> (15 - x % 16) & 1) {
                const int16_t left = static_cast<int16_t>((x - isEdge) * detail),
                              top = static_cast<int16_t>((shape.size - 1 - y - isEdge) * detail);
                const uint16_t side = static_cast<uint16_t>((isEdge ? 3 : 1) * detail);
                points.push_back({left, top, side, side});
            }
    if (!points.empty())
        xcb_poly_fill_rectangle(server, map, context, static_cast<uint32_t>(points.size()), points.data());
    xcb_free_gc(server, context);
    return map;
}

static xcb_cursor_t makeCursor(const CursorShape &shape)
{
    const xcb_cursor_t cursor = xcb_generate_id(display.server);
    const xcb_pixmap_t source = makeBitmap(shape, /*isEdge=*/false),
                       mask = makeBitmap(shape, /*isEdge=*/true);
    const int last = shape.size - 1, detail = screen().detail;
    xcb_create_cursor(display.server, cursor, source, mask, 0xffff, 0xffff, 0xffff, 0, 0, 0,
                      static_cast<uint16_t>(std::clamp(shape.x, 0, last) * detail),
                      static_cast<uint16_t>((last - std::clamp(shape.y, 0, last)) * detail));
    xcb_free_pixmap(display.server, source);
    xcb_free_pixmap(display.server, mask);
    return cursor;
}

// Shows the cursor of the window under the pointer; without a definition, the display's own arrow.
void cursorChanged()
{
    if (!display.server || isLost())
        return;
    int x, y;
    pointerPosition(x, y);
    const Window *window = windowAt(x, y);
    const CursorShape none;
    const auto shape = screen().cursors.find(window ? window->cursor : 0);
    const bool hidden = window && !window->cursorShown;

    const QuietPipe quiet;
    const xcb_cursor_t before = display.cursor;
    display.cursor = hidden                            ? makeCursor(none)
                     : shape != screen().cursors.end() ? makeCursor(shape->second)
                                                       : XCB_NONE;
    xcb_change_window_attributes(display.server, display.window, XCB_CW_CURSOR, &display.cursor);
    if (before)
        xcb_free_cursor(display.server, before);
    xcb_flush(display.server);
}

} // namespace gl
