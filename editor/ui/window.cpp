/*
 * Keeps a list of extra GL windows and passes window events on to their callbacks. Callers hold an
 * index into the list, and a slot is emptied rather than erased, so the other indexes stay valid.
 * An event handler translates the GL device into an event type, then raises each open window and
 * calls its function. GL has one current window for the whole program, so code here selects a
 * window before it acts on it.
 */
#include "editor/ui/window.h"

#include <optional>
#include <string>
#include <vector>

#include "core/dialog/dialog.h"
#include "core/system/event.h"
#include "editor/ui/dialog/event.h"
#include "platform/gl/gl.h"

namespace
{
struct Window {
    int id; // GL window
    void *userData;
    VN_UiWindowFunc callback;
};
} // namespace

// A closed window's index is used again for the next one.
static std::vector<std::optional<Window>> windows;

static Window *windowAt(int index)
{
    return index >= 0 && index < int(windows.size()) && windows[size_t(index)] ? &*windows[size_t(index)] : nullptr;
}

int VN_uiOpenWindow(const char *title, int x, int y, int *width, int *height, void *userData,
                    VN_UiWindowFunc callback)
{
    // GL takes inclusive edges: x = 100 and a width of 200 give 100 to 299.
    gl::prefposition(x, x + *width - 1, y, y + *height - 1);
    const int id = gl::winopen(title);
    if (id < 0)
        return -1;
    gl::getsize(width, height);
    // RGBmode only takes effect with gconfig, so the window is cleared after both.
    gl::RGBmode();
    gl::gconfig();
    gl::winpop();
    gl::clear();

    size_t index = 0;
    while (index < windows.size() && windows[index])
        ++index;
    if (index == windows.size())
        windows.emplace_back();
    windows[index] = Window{id, userData, callback};
    return int(index);
}

void VN_uiCloseWindow(int index)
{
    if (const Window *window = windowAt(index)) {
        gl::winclose(window->id);
        windows[size_t(index)].reset();
    }
}

int VN_uiGetWindowID(int index)
{
    const Window *window = windowAt(index);
    return window ? window->id : -1;
}

static void switchRedrawEvents(bool on)
{
    for (const auto &window : windows) {
        if (!window)
            continue;
        gl::winset(window->id);
        on ? gl::qdevice(gl::REDRAW) : gl::unqdevice(gl::REDRAW);
    }
}

void vn_uiDisableRedraw()
{
    switchRedrawEvents(/*on=*/false);
}

void vn_uiEnableRedraw()
{
    switchRedrawEvents(/*on=*/true);
}

// Callbacks may close their window or open others, so the list can change during the loop.
static void passToWindows(VN_Event *event)
{
    // Goes by index and reads the size anew in each round, because a callback that opens a window
    // may reallocate the list. A window opened in a later slot still gets this event.
    for (size_t i = 0; i < windows.size(); ++i) {
        if (!windows[i])
            continue;
        // A copy, so that the record outlives a callback that closes its own window.
        const Window window = *windows[i];
        gl::winset(window.id);
        gl::winpop();
        if (window.callback)
            window.callback(event, window.id, window.userData);
        gl::gsync();
    }
}

int vn_uiHandleWindowEvent(__VN_Dialog *dialog, VN_Event *event, int device, int)
{
    const struct {
        int device;
        VN_EventType type;
    } kinds[] = {{gl::WINFREEZE, VN_EVENT_STOWED}, {gl::WINTHAW, VN_EVENT_UNSTOWED}, {gl::REDRAW, VN_EVENT_REDRAW}};
    if (windows.empty())
        return 0;

    // After a move of the dialog the windows are served whatever the device is. If the device
    // matches none of the kinds, the event keeps its type.
    bool isForWindows = vn_dialogMoved;
    for (const auto &kind : kinds)
        if (kind.device == device) {
            event->type = kind.type;
            isForWindows = true;
        }
    if (!isForWindows)
        return 0;

    gl::winset(dialog->window);
    gl::unqdevice(gl::REDRAW);
    // This leaves another window current, so the dialog's window is selected again before its
    // REDRAW events are switched back on.
    passToWindows(event);
    gl::winset(dialog->window);
    gl::qdevice(gl::REDRAW);
    return 1;
}
