/*
 * Runs the graphics library against an X server started for the test, while a second connection,
 * person, plays whoever sits at the display: it presses keys, moves the focus and the pointer,
 * manages windows and reads back what is shown. A test begins with sitDown, which starts the
 * server, opens the program's window and returns false if there is no server, so that the test is
 * skipped. What one connection does reaches the other after a delay, so results are awaited with
 * comesTrue, often with a condition that also lets the library handle its events.
 */
#include <chrono>
#include <fstream>
#include <functional>
#include <memory>
#include <thread>

#include "platform/gl/detail.h"
#include "platform/gl/screen_size.h"
#include "tests/gl/display_server.h"
#include "tests/gl/screen.h"

#define Screen ScreenOfDisplay // these tests define a class Screen of their own
#include <X11/XKBlib.h>
#include <X11/Xauth.h>
#include <X11/Xutil.h>
#include <X11/extensions/XTest.h>
#include <X11/extensions/security.h>
#undef Screen

// What a program gets from a real display, and what the display shows

static bool comesTrue(const std::function<bool()> &condition)
{
    // Asks at once, then again after pauses of 5 ms, for at least 100 seconds before it gives up.
    // The condition may run many times, so it must bear being repeated.
    for (int tries = 0; tries < 20000; tries++) {
        if (condition())
            return true;
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
    return false;
}

namespace
{

class AtDisplay : public Screen
{
  protected:
    bool sitDown(const std::string &screen = "1280x1024x24", bool isTrusted = true)
    {
        gl::resetAll();
        // Comes before the server is replaced, since Xlib by default ends the process when a
        // connection breaks.
        if (person)
            XCloseDisplay(std::exchange(person, nullptr));
        server = std::make_unique<DisplayServer>(screen);
        setenv("DISPLAY", server->name.c_str(), 1);
        person = server->name.empty() ? nullptr : XOpenDisplay(server->name.c_str());
        // A held key would otherwise type its character again.
        if (person)
            XAutoRepeatOff(person);
        if (person && !isTrusted)
            distrust();
        openAnew();
        gl::clear();
        gl::gflush();
        // The pass is meant for the program's connection. The setxkbmap that choose starts later
        // must not use it, as it changes the keyboard.
        unsetenv("XAUTHORITY");
        // Waits for the window to be visible, since XSetInputFocus fails on one that isn't.
        EXPECT_TRUE(!person || comesTrue([this] {
            XWindowAttributes window = {};
            return program() && XGetWindowAttributes(person, program(), &window) &&
                   window.map_state == IsViewable;
        }));
        return person;
    }

    // Programs that connect from now on aren't trusted by the display, as through `ssh -X`.
    void distrust()
    {
        int major, minor;
        ASSERT_TRUE(XSecurityQueryExtension(person, &major, &minor));
        Xauth kind = {};
        std::string name = "MIT-MAGIC-COOKIE-1";
        kind.name = name.data();
        kind.name_length = uint16_t(name.size());
        XSecurityAuthorizationAttributes wanted = {};
        wanted.trust_level = XSecurityClientUntrusted;
        XSecurityAuthorization number;
        Xauth *pass = XSecurityGenerateAuthorization(person, &kind, XSecurityTrustLevel, &wanted, &number);
        ASSERT_TRUE(pass);
        // An authority file stores a string as two bytes of length, high byte first, and then its
        // bytes: the 18 characters of the name come after 0 and 18.
        const auto text = [](const std::string &bytes) {
            return std::string{char(bytes.size() >> 8), char(bytes.size())} + bytes;
        };
        const std::string file = std::string(getenv("HOME")) + "/stranger";
        // The family 0xffff matches any address, so address and display number stay empty. The
        // temporary stream closes at the end of the statement, so the file is complete before a
        // client reads it.
        std::ofstream(file, std::ios::binary)
            << "\xff\xff" << text("") << text("") << text(name) << text({pass->data, pass->data_length});
        XSecurityFreeXauth(pass);
        setenv("XAUTHORITY", file.c_str(), 1);
    }

    // Closes person while the server still runs; the server ends later, when the fixture is
    // destroyed.
    void TearDown() override
    {
        Screen::TearDown();
        if (person)
            XCloseDisplay(person);
    }

    Window program() // the program's window
    {
        Window root, parent, *windows = nullptr;
        unsigned count = 0;
        // Without a window manager the program's window is a child of the root. The list runs from
        // the bottom to the top, so a window raised later doesn't take the first place.
        XQueryTree(person, DefaultRootWindow(person), &root, &parent, &windows, &count);
        const Window first = count ? windows[0] : 0;
        XFree(windows);
        return first;
    }

    void key(int code, bool down)
    {
        XTestFakeKeyEvent(person, unsigned(code), down, 0);
        XSync(person, False);
    }

    static void choose(const std::string &layouts)
    {
        ASSERT_EQ(0, std::system(("setxkbmap " + layouts).c_str()));
    }

    static std::string typed() // what was typed since the last call
    {
        std::string all;
        short character;
        while (gl::qtest())
            if (gl::qread(&character) == gl::KEYBD)
                all += char(character);
        return all;
    }

    void giveFocus(Window window)
    {
        XSetInputFocus(person, window, RevertToNone, CurrentTime);
        XSync(person, False);
    }

    std::unique_ptr<DisplayServer> server;
    Display *person = nullptr;
};

} // namespace

// X keycodes, which stand for places on the keyboard: with the German layout, Y types z.
enum : int {
    SHIFT = 50,
    ALTGR = 108,
    D1 = 10,
    Q = 24,
    E = 26,
    I = 31,
    Y = 29,
    O = 32,
    L = 46,
    LEFTBRACKET = 34,
    EQUAL = 21,
    SLASH = 61,
    SPACE = 65,
    F1 = 67
}; // names as in the US layout

TEST_F(AtDisplay, AKeyIsWhatItsLayoutHasThere)
{
    const struct {
        const char *layouts;
        // active is the number of the layout in the list, and held a key that is down meanwhile,
        // or 0. The device must be reported even where the layout has no character to give, as for
        // Q under ru.
        int active, held, code;
        int device, character; // 0: no character
    } cases[] = {
        {"us,de", 0, 0, Y, gl::YKEY, 'y'},
        {"us,de", 1, 0, Y, gl::ZKEY, 'z'},
        {"us,de", 1, SHIFT, LEFTBRACKET, gl::LEFTBRACKETKEY, 0xdc},
        {"us,de", 1, ALTGR, Q, gl::QKEY, '@'},
        {"de", 0, ALTGR, Q, gl::QKEY, '@'},
        {"ru,us", 0, 0, Q, gl::QKEY, 0},
        {"ru,us", 1, 0, Q, gl::QKEY, 'q'},
        {"us,ru", 1, 0, Q, gl::QKEY, 0},
        {"ru", 0, 0, Q, gl::QKEY, 0},
        {"fr", 0, 0, D1, gl::ONEKEY, '&'},
        {"tr", 0, 0, I, gl::IKEY, 'i'},     // the dot of the i is left out
        {"pl", 0, ALTGR, L, gl::LKEY, 'l'}, // the stroke of the l is left out
    };
    for (const bool isTrusted : {true, false}) {
        if (!sitDown("1280x1024x24", isTrusted))
            GTEST_SKIP() << "there is no Xvfb here";
        gl::qdevice(gl::KEYBD);
        for (const auto &c : cases) {
            SCOPED_TRACE(std::string(c.layouts) + " " + std::to_string(c.active) + ", key " +
                         std::to_string(c.code) + (isTrusted ? "" : ", not trusted"));
            choose(c.layouts);
            XkbLockGroup(person, XkbUseCoreKbd, unsigned(c.active));
            if (c.held)
                key(c.held, true);
            key(c.code, true);
            EXPECT_TRUE(comesTrue([&] { return gl::getbutton(c.device); }));
            EXPECT_EQ(c.character ? std::string{char(c.character)} : "", typed());

            XkbLockGroup(person, XkbUseCoreKbd, unsigned(!c.active)); // the layout changes while the key is held
            // The release must be reported for the button that was pressed, although the key now
            // means another one: with us,de the Y key has turned from y to z.
            key(c.code, false);
            if (c.held)
                key(c.held, false);
            EXPECT_TRUE(comesTrue([&] { return !gl::getbutton(c.device); }));
        }
    }
}

TEST_F(AtDisplay, DeadKeysAndComposeMarkTheNextLetter)
{
    if (!sitDown())
        GTEST_SKIP() << "there is no Xvfb here";
    // The accent goes to the next letter alone, so the second e stays plain; its literal is split
    // since \xe9e would be read as one number. Before a space the accent stands for itself, and
    // before q, which has no such form, it is lost.
    const struct {
        const char *layout;
        std::vector<int> keys;
        const char *typed;
    } cases[] = {{"de",
                  {EQUAL, E, E},
                  "\xe9"
                  "e"},
                 {"de", {EQUAL, SPACE}, "'"},
                 {"de", {EQUAL, Q}, "q"},
                 {"us -option compose:ralt", {ALTGR, O, SLASH, O}, "\xf8o"}};
    gl::qdevice(gl::KEYBD);
    for (const auto &c : cases) {
        choose(c.layout);
        for (const int code : c.keys) {
            key(code, true);
            key(code, false);
        }
        // F1 types nothing and comes after the other keys, so once it is reported they have all
        // been handled.
        key(F1, true);
        EXPECT_TRUE(comesTrue([] { return gl::getbutton(gl::F1KEY); }));
        EXPECT_EQ(c.typed, typed()) << c.layout;
        key(F1, false);
    }
}

TEST_F(AtDisplay, AKeyIsLetGoWhenOthersGetTheFocus)
{
    if (!sitDown())
        GTEST_SKIP() << "there is no Xvfb here";
    const auto isHeld = [] { return gl::getbutton(gl::OKEY) != 0; };
    giveFocus(program());
    key(O, true);
    EXPECT_TRUE(comesTrue(isHeld));
    // With no focus the release below isn't sent to the program, which has to find out when the
    // focus returns.
    giveFocus(None);
    key(O, false);
    giveFocus(program());
    EXPECT_TRUE(comesTrue([&] { return !isHeld(); }));

    // Keys go to the window under the pointer, and no event says when that is another window.
    const Window root = DefaultRootWindow(person);
    giveFocus(PointerRoot);
    XWarpPointer(person, None, root, 0, 0, 0, 0, 500, 500);
    key(O, true);
    EXPECT_TRUE(comesTrue(isHeld));
    const Window other = XCreateSimpleWindow(person, root, 0, 0, 100, 100, 0, 0, 0);
    XMapRaised(person, other);
    XWarpPointer(person, None, root, 0, 0, 0, 0, 50, 50);
    key(O, false);
    XWarpPointer(person, None, root, 0, 0, 0, 0, 500, 500);
    XSync(person, False);
    EXPECT_TRUE(comesTrue([&] { return !isHeld(); }));
}

TEST_F(AtDisplay, ColoursAreTheSameWithPixelsOfAnySize)
{
    for (const char *screen : {"1280x1024x15", "1280x1024x16", "1280x1024x24", "1280x1024x30"}) {
        SCOPED_TRACE(screen);
        if (!sitDown(screen))
            GTEST_SKIP() << "there is no Xvfb here";
        constexpr int COLUMNS = 19, LINE = 9; // an odd number, since narrow pixels are sent in pairs
        uint32_t row[COLUMNS];
        // Red rises to 234, green falls to 57 and blue stays at 90, so nothing runs over into the
        // next byte.
        for (uint32_t x = 0; x < COLUMNS; x++)
            row[x] = x * 13 | (255 - x * 11) << 8 | 90 << 16;

        const auto isShown = [&] {
            gl::getbutton(gl::LEFTMOUSE); // handles the event that asks for a redraw
            XImage *image = XGetImage(person, DefaultRootWindow(person), 0, gl::SCREEN_HEIGHT - 1 - LINE,
                                      COLUMNS, 1, ~0ul, ZPixmap);
            bool same = true;
            for (int x = 0; x < COLUMNS; x++) {
                XColor seen = {};
                seen.pixel = XGetPixel(image, x, 0);
                XQueryColor(person, DefaultColormap(person, 0), &seen);
                const int there[] = {seen.red >> 8, seen.green >> 8, seen.blue >> 8};
                // Five bits make steps of 256 / 32 = 8, so a colour may be off by up to 7.
                constexpr int STEP = 8; // colours of the display have five bits
                for (int i = 0; i < 3; i++)
                    same &= std::abs(there[i] - int(row[x] >> 8 * i & 0xff)) < STEP;
            }
            XDestroyImage(image);
            return same;
        };
        for (const char *what : {"the row", "a single pixel of it"}) {
            gl::lrectwrite(0, LINE, COLUMNS - 1, LINE, row);
            gl::gflush();
            EXPECT_TRUE(comesTrue(isShown)) << what;
            // Changes one pixel for the second round; isShown compares with the row as it is then.
            row[7] = RED;
        }
    }
}

// A window manager adds a title bar to a window that fills a large display, and makes the window smaller later
TEST_F(AtDisplay, TheScreenFitsWhatIsSeenOfItsWindow)
{
    if (!sitDown("3840x2160x24"))
        GTEST_SKIP() << "there is no Xvfb here";
    gl::resetAll();
    // Makes person the window manager: requests of other clients to map or resize windows arrive
    // here as events and have no effect until person carries them out.
    XSelectInput(person, DefaultRootWindow(person), SubstructureRedirectMask);
    XSync(person, True);
    ASSERT_TRUE(gl::filldisplay(nullptr));
    EXPECT_EQ(2, gl::detail());
    open(0, 0, 20, 20);
    gl::gflush();
    XEvent event;
    do
        XNextEvent(person, &event);
    while (event.type != MapRequest);
    const Window window = event.xmaprequest.window;
    constexpr int TITLE = 40;
    XMoveWindow(person, window, 0, TITLE);
    XMapWindow(person, window);

    const auto isFollowed = [&](int width, int height, int detail) {
        return comesTrue([&] {
            gl::getbutton(gl::LEFTMOUSE);
            while (XPending(person)) {
                XNextEvent(person, &event);
                if (event.type == ConfigureRequest)
                    XResizeWindow(person, window, unsigned(event.xconfigurerequest.width),
                                  unsigned(event.xconfigurerequest.height));
            }
            gl::followdisplay();
            XWindowAttributes own; // a pending request would undo the next change of size
            XGetWindowAttributes(person, window, &own);
            return own.width / detail == width && own.height / detail == height &&
                   gl::getgdesc(gl::GD_XPMAX) == width && gl::getgdesc(gl::GD_YPMAX) == height &&
                   gl::detail() == detail;
        });
    };
    // The title takes 40 of 2160 rows, and 2120 at 2 pixels each leave 1060.
    EXPECT_TRUE(isFollowed(1920, (2160 - TITLE) / 2, 2));
    XResizeWindow(person, window, 1360, 768);
    EXPECT_TRUE(isFollowed(1360, 768, 1));
}

// A remote desktop changes its width first, and then its height.
TEST_F(AtDisplay, TheScreenStaysAsLargeAsItsDisplay)
{
    if (!sitDown())
        GTEST_SKIP() << "there is no Xvfb here";
    gl::resetAll();
    ASSERT_TRUE(gl::filldisplay(nullptr));
    open(0, 0, 20, 20);
    gl::gflush();
    const Window root = DefaultRootWindow(person);
    for (const auto &[width, height] : {std::pair{1360, 1024}, {1360, 768}}) {
        XEvent event = {};
        // These events tell of a new size while the server itself keeps the old one. The height of
        // 1024 in the first one must not remain.
        event.type = ConfigureNotify;
        event.xconfigure.event = event.xconfigure.window = root;
        event.xconfigure.width = width;
        event.xconfigure.height = height;
        XSendEvent(person, root, False, StructureNotifyMask, &event);
    }
    XSync(person, False);
    EXPECT_TRUE(comesTrue([&] {
        gl::getbutton(gl::LEFTMOUSE);
        gl::followdisplay();
        return gl::getgdesc(gl::GD_XPMAX) == 1360 && gl::getgdesc(gl::GD_YPMAX) == 768;
    }));
}
