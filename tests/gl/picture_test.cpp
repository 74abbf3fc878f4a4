/*
 * Draws one scene through gl calls, keeps its pixels from a run without a display, and demands the
 * same pixels from a second run on an X server that the test starts. drawEverything opens the main
 * window, sets up what the views share and calls them in turn. On the display, Onlooker counts the
 * pixels that still differ, and the test waits for 0, first for the scene and then after each of a
 * list of changes. At the end the server stops while qread waits, and drawing goes on without it.
 */
#include <xcb/xcb.h>

#include <chrono>
#include <cmath>
#include <cstdlib>
#include <filesystem>
#include <memory>
#include <thread>

#include "samples/write_picture.h"
#include "tests/gl/display_server.h"
#include "tests/gl/screen.h"

using namespace gl;

// A screen with a sample of everything: indexed lines and stipple, a shaded and textured view in its own window, text,
// a pattern, a pop-up menu. It must look the same with and without a display. If LUMACAST_PICTURES names a folder, the
// picture is written there, so that a person can look at it.

static void drawSphere(float x, float y, float radius, bool wire)
{
    // Each ring alternates between two circles of latitude, so the mesh gets two triangles per
    // step and the wire becomes a zigzag. The step i = 24 repeats the first angle and closes the
    // ring.
    for (int ring = 0; ring < 12; ring++) {
        wire ? bgnline() : bgntmesh();
        for (int i = 0; i <= 24; i++)
            for (int up = 0; up < 2; up++) {
                const float a = 6.2831853f * float(i) / 24, b = 3.1415927f * float(ring + up) / 12;
                const float n[] = {std::sin(b) * std::cos(a), std::cos(b), std::sin(b) * std::sin(a)};
                const float t[] = {2 * a / 3.1415927f, 2 * b / 3.1415927f};
                const float p[] = {x + radius * n[0], y + radius * n[1], radius * n[2]};
                n3f(n);
                t2f(t);
                v3f(p);
            }
        wire ? endline() : endtmesh();
    }
}

static void drawWireView()
{
    viewport(20, 309, 60, 349);
    color(17);
    clear();
    pushmatrix();
    // The angle is in tenths of a degree, so 400 means 40 degrees. The sphere, moved 4 away, lies
    // at distances of 3 to 5, between the planes at 1 and 10.
    perspective(400, 1, 1, 10);
    translate(0, 0, -4);
    rot(20, 'x');
    color(3);
    drawSphere(0, 0, 1, /*wire=*/true);
    color(2);
    setlinestyle(1);
    for (int i = -4; i <= 4; i++) {
        move(float(i) / 3, -1.1f, -1.3f), draw(float(i) / 3, -1.1f, 1.3f);
        move(-1.3f, -1.1f, float(i) / 3), draw(1.3f, -1.1f, float(i) / 3);
    }
    setlinestyle(0);
    popmatrix();
    reshapeviewport();
}

static void drawShadedView()
{
    prefposition(330, 619, 60, 349);
    const int parent = winget(), view = swinopen(parent);
    RGBmode();
    doublebuffer();
    gconfig();
    zbuffer(1);
    mmode(MVIEWING);
    czclear(0xff402818, Z_FAR);
    perspective(400, 1, 1, 10);
    translate(0, 0, -4);

    const float light[] = {POSITION, 2, 2, 3, 0, LMNULL},
                model[] = {AMBIENT, 0.3f, 0.3f, 0.3f, LOCALVIEWER, 1, LMNULL};
    const float red[] = {DIFFUSE, 0.9f, 0.2f, 0.1f, SPECULAR, 1, 1, 1, SHININESS, 40, LMNULL},
                white[] = {DIFFUSE, 1, 1, 1, LMNULL};
    // The third argument counts the floats with the end mark: a tag, four position values and
    // LMNULL make 6. The fourth position value is 0, which makes the light directional.
    lmdef(DEFLIGHT, 1, 6, light);
    lmdef(DEFLMODEL, 1, 7, model);
    lmdef(DEFMATERIAL, 1, 11, red);
    lmdef(DEFMATERIAL, 2, 5, white);
    lmbind(LIGHT0, 1);
    lmbind(LMODEL, 1);
    lmbind(MATERIAL, 1);
    drawSphere(-0.5f, 0.3f, 0.7f, /*wire=*/false);

    uint32_t checks[64];
    // Adding the row, i / 8, shifts every other row by one texel: 7 ends the first row white and 8
    // starts the second white, which makes a checkerboard.
    for (uint32_t i = 0; i < 64; i++)
        checks[i] = (i + i / 8) % 2 ? 0xffffffff : 0xffc08040;
    texdef2d(1, 4, 8, 8, checks, 0, nullptr);
    texbind(0, 1);
    lmbind(MATERIAL, 2);
    drawSphere(0.5f, -0.4f, 0.7f, /*wire=*/false);
    texbind(0, 0);
    linesmooth(SML_ON);
    blendfunction(BF_SA, BF_MSA);
    lmbind(LMODEL, 0);
    RGBcolor(255, 255, 0);
    for (int i = 0; i < 12; i++)
        move(-1.3f, -1.3f, 0),
            draw(-1.3f + 2.6f * std::cos(float(i) * 0.14f), -1.3f + 2.6f * std::sin(float(i) * 0.14f), 0);
    swapbuffers();
    // drawTextAndMenu draws into the current window, so the parent must be current again.
    winset(parent);
    (void)view;
}

static void drawTextAndMenu()
{
    std::string all;
    for (char c = '!'; c <= '~'; c++)
        all += c;
    color(7);
    for (int number : {1, 12}) {
        font(number);
        cmov2i(20, number == 1 ? 30 : 10);
        charstr(all.substr(0, 60).c_str());
        cmov2i(20, number == 1 ? 395 : 375);
        charstr((all.substr(60) + "  Hamburgefonstiv Lumacast, 1995").c_str());
    }
    font(2);
    cmov2i(430, 355);
    charstr("\1\2\3\4\5\6\7\10\11\12\13\14");

    uint16_t rows[16];
    for (int i = 0; i < 16; i++)
        rows[i] = static_cast<uint16_t>(0x1111 << i % 4);
    defpattern(1, 16, rows);
    setpattern(1);
    arcf(560, 25, 20, 300, 3300);
    setpattern(0);
    circ(610, 25, 20);

    // Up to NORMALDRAW, colours and map entries belong to the pop-up planes. So index 1 of the
    // picture itself keeps its colour, and the test can expect RED from it at the end.
    drawmode(PUPDRAW);
    mapcolor(1, 200, 200, 210);
    mapcolor(2, 20, 20, 60);
    color(1);
    rectf(230, 200, 400, 290);
    color(2);
    sboxi(230, 200, 400, 290);
    font(1);
    const char *entries[] = {"Wireframe", "Shaded", "Textured"};
    for (int i = 0; i < 3; i++) {
        cmov2i(240, 270 - 20 * i);
        charstr(entries[i]);
    }
    font(12);
    cmov2i(380, 232);
    charstr("\5");
    drawmode(NORMALDRAW);
}

static int drawEverything()
{
    prefposition(300, 939, 300, 719);
    const int main = winopen("Lumacast");
    // drawWireView uses style 1 and colour 17, so both are defined before it runs.
    deflinestyle(1, 0x3333);
    mapcolor(17, 40, 50, 70);
    color(17);
    clear();
    drawWireView();
    drawShadedView();
    drawTextAndMenu();
    gflush();
    return main;
}

namespace
{

// Another client of the display, which reads the window's pixels and sends events to the window.
class Onlooker
{
  public:
    explicit Onlooker(const std::string &display) : server(xcb_connect(display.c_str(), nullptr)) {}
    ~Onlooker() { xcb_disconnect(server); }

    xcb_window_t window()
    {
        // The first child of the root is taken as the gl screen, so no other window may lie below
        // it. The result is 0 while there is none.
        const xcb_window_t root = xcb_setup_roots_iterator(xcb_get_setup(server)).data->root;
        std::unique_ptr<xcb_query_tree_reply_t, decltype(&std::free)> tree(
            xcb_query_tree_reply(server, xcb_query_tree(server, root), nullptr), std::free);
        return tree && tree->children_len ? xcb_query_tree_children(tree.get())[0] : 0;
    }

    // The number of pixels that differ from the picture.
    int difference(const Image &expected)
    {
        std::unique_ptr<xcb_get_image_reply_t, decltype(&std::free)> got(
            xcb_get_image_reply(server,
                                xcb_get_image(server, XCB_IMAGE_FORMAT_Z_PIXMAP, window(), 0, 0, SCREEN_WIDTH,
                                              SCREEN_HEIGHT, ~0u),
                                nullptr),
            std::free);
        // The request fails while there is no visible window. Callers repeat while the result
        // isn't 0, so -1 counts as not yet equal.
        if (!got)
            return -1;
        const uint32_t *pixels = reinterpret_cast<const uint32_t *>(xcb_get_image_data(got.get()));
        int count = 0;
        for (int y = 0; y < SCREEN_HEIGHT; y++)
            for (int x = 0; x < SCREEN_WIDTH; x++) {
                const uint32_t c = pixels[y * SCREEN_WIDTH + x];
                // The server's pixel has red in bits 16 to 23, an Image in its lowest byte:
                // 0x00ff0000 becomes 0xff0000ff, which is RED. Rows are turned over too, as X
                // counts them from the top.
                const uint32_t colour = 0xff000000 | (c & 0xff) << 16 | (c & 0xff00) | (c >> 16 & 0xff);
                count += colour != expected.at(x, SCREEN_HEIGHT - 1 - y);
            }
        return count;
    }

    // Key and button events share one layout of 32 bytes, so one struct serves both. With an empty
    // event mask the server delivers to the client that created the window. x and y count from the
    // lower left, as in gl, and y is turned over for X.
    void send(int type, int detail, int x, int y, uint32_t time = 1)
    {
        xcb_key_press_event_t event = {};
        event.response_type = static_cast<uint8_t>(type);
        event.detail = static_cast<uint8_t>(detail);
        event.time = time;
        event.event = window();
        event.event_x = static_cast<int16_t>(x);
        event.event_y = static_cast<int16_t>(SCREEN_HEIGHT - 1 - y);
        xcb_send_event(server, 0, event.event, 0, reinterpret_cast<const char *>(&event));
        xcb_flush(server);
    }

    int keyCode(uint32_t symbol)
    {
        const xcb_setup_t *setup = xcb_get_setup(server);
        const auto cookie = xcb_get_keyboard_mapping(
            server, setup->min_keycode, static_cast<uint8_t>(setup->max_keycode - setup->min_keycode + 1));
        std::unique_ptr<xcb_get_keyboard_mapping_reply_t, decltype(&std::free)> map(
            xcb_get_keyboard_mapping_reply(server, cookie, nullptr), std::free);
        const xcb_keysym_t *symbols = xcb_get_keyboard_mapping_keysyms(map.get());
        // Each step skips to the next key, so only a key's first symbol is compared. With a lowest
        // code of 8 and 7 symbols per key, a match at i = 210 gives 8 + 30 = 38.
        for (int i = 0; i < xcb_get_keyboard_mapping_keysyms_length(map.get()); i += map->keysyms_per_keycode)
            if (symbols[i] == symbol)
                return setup->min_keycode + i / map->keysyms_per_keycode;
        return 0;
    }

  private:
    xcb_connection_t *server;
};

} // namespace

TEST_F(Screen, IsTheSameOnADisplayAndAnswersThere)
{
    drawEverything();
    const Image alone = image(0);
    if (const char *folder = std::getenv("LUMACAST_PICTURES")) {
        EXPECT_TRUE(writePicture(0, (std::filesystem::path(folder) / "screen.png").c_str()));
    }
    EXPECT_FALSE(inputPossible());

    DisplayServer server;
    if (server.name.empty())
        GTEST_SKIP() << "there is no Xvfb here";
    setenv("DISPLAY", server.name.c_str(), 1);
    openAnew();
    const int main = drawEverything();
    EXPECT_TRUE(alone.pixels == image(0).pixels);
    EXPECT_TRUE(inputPossible());

    Onlooker person(server.name);
    int different = -1;
    // Both sides take turns on this thread: gl handles its events, then the pixels are read. -1
    // and any positive count go on, for at least 100 seconds (20000 times 5 ms) before the test
    // fails.
    for (int tries = 0; tries < 20000 && different; tries++) {
        getbutton(LEFTMOUSE); // handles the event that asks for a redraw
        different = person.difference(alone);
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
    EXPECT_EQ(0, different);

    // Only changed rows are sent to the display, so each kind of call must mark all rows that it changes.
    const uint32_t block[] = {0xff0000ff, 0xff00ff00, 0xffff0000, 0xffffffff};
    const struct {
        const char *what;
        std::function<void()> change;
    } changes[] = {
        {"a line",
         [] {
             move2i(5, 200);
             draw2i(300, 260);
         }},
        {"a wide box",
         [] {
             linewidth(5);
             sboxi(40, 300, 90, 330);
             linewidth(1);
         }},
        {"a filled box", [] { rectf(20, 400, 60, 420); }},
        {"a polygon", [] { circf(200, 400, 25); }},
        {"a text",
         [] {
             cmov2i(230, 350);
             charstr("Sparge");
         }},
        {"a block of pixels", [&] { lrectwrite(270, 330, 271, 331, block); }},
        {"a colour", [] { mapcolor(17, 30, 60, 90); }},
        {"a window that moves",
         [] {
             int x, y;
             getorigin(&x, &y);
             winmove(x + 7, y + 9);
             winmove(x + 7, y - 9);
         }},
        {"a title", [] { wintitle("else"); }},
        {"a smaller window",
         [] {
             int x, y;
             getorigin(&x, &y);
             winposition(x, x + 180, y, y + 220);
         }},
        {"a new window",
         [] {
             const int former = winget();
             // The main window now spans 307 to 487 by 291 to 511, so this one overlaps its upper
             // right corner. That gives winpop, the next step, something to change, once main is
             // current again.
             prefposition(400, 500, 500, 550);
             winopen("new");
             winset(former);
         }},
        {"the uppermost window", [] { winpop(); }},
    };
    const int present = winget();
    winset(main);
    color(1);
    for (const auto &step : changes) {
        const Image former = image(0);
        step.change();
        gflush();
        const Image expected = image(0);
        // A step that changes nothing visible would prove nothing, so it fails.
        EXPECT_FALSE(former.pixels == expected.pixels) << step.what;
        different = -1;
        for (int tries = 0; tries < 20000 && different; tries++) {
            different = person.difference(expected);
            std::this_thread::sleep_for(std::chrono::milliseconds(different ? 5 : 0));
        }
        EXPECT_EQ(0, different) << step.what;
    }
    winset(present);

    // A press with its position, a character, and a held key, of whose repeated presses only the first counts.
    for (int device : {+LEFTMOUSE, +AKEY, +KEYBD, +INPUTCHANGE})
        qdevice(device);
    tie(LEFTMOUSE, MOUSEX, MOUSEY);
    short off[2] = {0, 0};
    qcontrol(QC_SETKEYWARP, 2, off, 0, nullptr);
    const int a = person.keyCode('a');
    person.send(XCB_BUTTON_PRESS, 1, 310, 320);
    person.send(XCB_KEY_PRESS, a, 310, 320, 10);
    // X reports a held key as a release and a press with the same time, here 20. Only the release
    // at 30 ends it, so the expected text has one 11/1 and one 11/0.
    person.send(XCB_KEY_RELEASE, a, 310, 320, 20);
    person.send(XCB_KEY_PRESS, a, 310, 320, 20);
    person.send(XCB_KEY_RELEASE, a, 310, 320, 30);
    std::string read;
    while (read.find("11/0") == std::string::npos) {
        short value;
        const int device = qread(&value);
        read += std::to_string(device) + "/" + std::to_string(value) + " ";
    }
    EXPECT_EQ("534/" + std::to_string(main) + " 103/1 266/310 267/320 11/1 513/97 11/0 ", read);

    // The display server ends while the program is working.
    std::thread end([&server] { server.stop(); });
    // Only the exception ends this loop: qread throws it once the server is gone. stop needs a
    // thread of its own, since this one sits in qread.
    EXPECT_THROW(
        for (;;) {
            short value;
            qread(&value);
        },
        NoInput);
    end.join();
    // The windows outlive the connection: drawing into them and reading them back still work.
    winset(main);
    color(1);
    clear();
    gflush();
    EXPECT_FALSE(inputPossible());
    EXPECT_EQ(RED, image(main).at(5, 5));
}
