/*
 * Plays a list of closures as synthetic mouse and key input, one per tick, while the application's
 * own event loop runs. act() keeps the list as a stack, and a ticker calls next(), which takes the
 * top action once the X queue is empty. An action can push others, which then run before the rest
 * of the script: in this way clicks wait for their window, and conditions are polled without
 * blocking the loop. The stack is a local variable of act(), so actions that push may run only
 * within it.
 */
#include "tests/panel/person.h"

#include <X11/Shell.h>
#include <X11/StringDefs.h>
#include <X11/XKBlib.h>
#include <X11/extensions/XTest.h>
#include <X11/keysym.h>
#include <Xm/List.h>
#include <gtest/gtest.h>

#include <chrono>

#include "platform/viewkit/ticker.h"

using Clock = std::chrono::steady_clock;

static std::vector<Action> *waiting; // the first action comes last

// Returns the application that owns the display, also while the tested code sees another one or none.
static VkApp *application()
{
    static VkApp *last;
    return last = theApplication ? theApplication : last;
}

Widget find(const std::string &path)
{
    // The leading * lets the path start at any depth below the shell.
    return XtNameToWidget(application()->shell, ("*" + path).c_str());
}

static void press(KeySym key, bool down)
{
    XTestFakeKeyEvent(application()->display, XKeysymToKeycode(application()->display, key), down, 0);
}

static void tap(KeySym key, KeySym held)
{
    if (held)
        press(held, true);
    press(key, true);
    press(key, false);
    if (held)
        press(held, false);
}

Action key(KeySym key, KeySym held)
{
    return [=] { tap(key, held); };
}

static Widget windowOf(Widget widget)
{
    while (!XtIsShell(widget))
        widget = XtParent(widget);
    return widget;
}

static bool isSeen(const std::string &path)
{
    const Widget widget = find(path);
    XWindowAttributes window;
    // XtWindow has a window to give only after the shell is realized, hence the order of the
    // tests.
    return widget && XtIsRealized(windowOf(widget)) &&
           XGetWindowAttributes(application()->display, XtWindow(windowOf(widget)), &window) &&
           window.map_state == IsViewable;
}

static void pointAt(const std::string &path, int line = 0)
{
    const Widget widget = find(path);
    ASSERT_TRUE(widget && XtIsManaged(widget) && XtIsSensitive(widget)) << path;

    // There is no window manager, so the window must be given the keyboard focus here.
    if (!XtIsOverrideShell(windowOf(widget)))
        XSetInputFocus(application()->display, XtWindow(windowOf(widget)), RevertToPointerRoot, CurrentTime);

    Dimension width, height;
    Position x, y, lineX, lineY;
    XtVaGetValues(widget, XtNwidth, &width, XtNheight, &height, nullptr);
    XtTranslateCoords(widget, width / 2, height / 2, &x, &y);
    if (line) {
        ASSERT_TRUE(XmListPosToBounds(widget, line, &lineX, &lineY, &width, &height))
            << path << " has no such line";
        XtTranslateCoords(widget, lineX + 5, lineY + height / 2, &x, &y);
    }
    XTestFakeMotionEvent(application()->display, -1, x, y, 0);
}

void setButton(bool down)
{
    XTestFakeButtonEvent(application()->display, 1, down, 0);
}

Action clickLine(const std::string &path, int line)
{
    const auto press = [=] {
        pointAt(path, line);
        setButton(true);
        setButton(false);
    };
    return [=] {
        // press lies below the polling that wait starts, so it runs as soon as the condition
        // holds, before any later action.
        waiting->push_back(press);
        wait([path] { return isSeen(path); })();
    };
}

Action wheelDown()
{
    return [] {
        for (const bool down : {true, false})
            XTestFakeButtonEvent(application()->display, 5, down, 0);
    };
}

Action point(const std::string &path)
{
    return [=] { pointAt(path); };
}

Action click(const std::string &path)
{
    return clickLine(path, 0);
}

Action choose(const std::string &optionMenu, const std::string &entry)
{
    return [=] {
        pointAt(optionMenu);
        setButton(true);
        // Pushed last, the move to the entry runs first, and the release then picks it.
        waiting->push_back([] { setButton(false); });
        waiting->push_back([entry] { pointAt(entry); });
    };
}

Action enter(const std::string &field, const std::string &text)
{
    return [=] {
        // The typing is pushed before click() pushes its own steps, so it comes after the click.
        waiting->push_back([=] {
            tap(XK_slash, XK_Control_L); // selects all
            if (text.empty())
                tap(XK_BackSpace, 0);
            for (const char c : text) {
                // Keysyms of Latin-1 equal the character codes
                const KeySym key = static_cast<unsigned char>(c);
                const KeyCode code = XKeysymToKeycode(application()->display, key);
                // Compares with the unshifted symbol of the key: on a US layout 'A' finds 'a'
                // there and gets Shift, while 'a' needs none.
                const bool shifted = XkbKeycodeToKeysym(application()->display, code, 0, 0) != key;
                tap(key, shifted ? XK_Shift_L : 0);
            }
        });
        click(field)();
    };
}

static void waitUntil(const std::function<bool()> &condition, Clock::time_point end)
{
    if (condition())
        return;
    ASSERT_LT(Clock::now(), end) << "nothing happens";
    waiting->push_back([=] { waitUntil(condition, end); });
}

Action wait(const std::function<bool()> &condition)
{
    // The deadline counts from the start of the action, not from the building of the list.
    return [condition] { waitUntil(condition, Clock::now() + std::chrono::seconds(1000)); };
}

static Clock::time_point lastRest; // to notice programs that never become idle

static void next()
{
    // Makes the server process the faked input first; otherwise its events might be missing from
    // the count below.
    XSync(application()->display, False);
    if (XPending(application()->display) && !waiting->empty()) {
        if (Clock::now() > lastRest + std::chrono::seconds(1000)) {
            ADD_FAILURE() << "the program never comes to rest";
            waiting->clear();
        }
        return;
    }
    lastRest = Clock::now();
    if (waiting->empty())
        return;
    // Taken off before the call, because the action may push others and so move the vector's
    // elements.
    const Action action = std::move(waiting->back());
    waiting->pop_back();
    action();
}

void act(std::vector<Action> actions)
{
    constexpr int pause = 3;  // milliseconds, for work in idle time
    actions.push_back([] {}); // so that the last real action is handled, too
    std::vector<Action> reversed(actions.rbegin(), actions.rend());
    waiting = &reversed;
    // Actions follow each other faster than a person's, so two clicks would count as a double click, which a list
    // ignores on another line, and a drag as a click.
    XtSetMultiClickTime(application()->display, 1);
    lastRest = Clock::now();
    const Ticker ticker(application()->context, pause, next);
    while (!reversed.empty() && application()->isRunning())
        application()->handleEvent();
    while (XtAppPending(application()->context) & XtIMXEvent)
        application()->handleEvent();
    EXPECT_TRUE(reversed.empty()) << "the program ended before";
}
