/*
 * Feeds keys, clicks and window events to the editor and checks which ones its event functions
 * report, drop or leave waiting. Input comes either from play(), which takes the script of a
 * simulated user, or from qenter(), which puts an entry straight into the queue. The tests then
 * read through VN_getEvent or look with qtest() at what is left. Time is simulated too: tests move
 * it by changing passed. Queue and flags are shared state, so several tests end by clearing them.
 */
#include "core/system/event.h"
#include "core/system/process.h"
#include "editor/ui/event.h"

#include "editor/ui/canvas.h"
#include "editor/ui/event/keyboard.h"
#include "editor/ui/keymode.h"
#include "tests/editor/ui/main_window.h"

using namespace gl;

namespace
{

struct Events : MainWindow {
    // Reads events until there is one of this device.
    static const VN_Event *read(int device)
    {
        // Events of other devices are consumed on the way. If the wanted one never comes, the null
        // from VN_getEvent ends the loop and is returned.
        const VN_Event *event = VN_getEvent();
        while (event && event->device != device)
            event = VN_getEvent();
        return event;
    }

    // Returns all remaining events as "type/code".
    static std::string readAll()
    {
        std::string all;
        while (const VN_Event *event = VN_getEvent())
            all += std::to_string(event->type) + "/" + std::to_string(event->code) + " ";
        return all;
    }
};

TEST_F(Events, ThoseThatTheProgramPushesComeFirstBeginningWithTheNewest)
{
    play({press(ESCKEY), release(ESCKEY)});
    // Pushed events form a stack that is emptied before the queue is read. Codes 0 to 9 go in, 9
    // comes out first and 1 last, so the loop below reads nine and readAll() must find just the
    // Escape key.
    for (int i = 0; i < 10; ++i)
        vn_pushQE(VN_EVENT_GROUP, /*value=*/7, /*code=*/i);
    std::string order;
    for (int i = 0; i < 9; ++i) {
        const VN_Event *event = VN_getEvent();
        EXPECT_EQ(event->type, VN_EVENT_GROUP);
        order += std::to_string(event->code);
    }
    EXPECT_EQ(order, "987654321"); // the first of ten is lost
    EXPECT_EQ(readAll(), "0/1 26/31 ") << "the press of Escape, and VN_EVENT_FASTKEY when it is released";
}

TEST_F(Events, DoNotComeWithoutAUser)
{
    EXPECT_EQ(VN_getEvent(), nullptr);
    play({press(AKEY)});
    // A key is waiting now, so the null that follows is due to this flag and not to an empty
    // queue.
    VN_standaloneRenderer = 1;
    EXPECT_EQ(VN_getMainEvent(/*allowQuickKeys=*/1), nullptr);
    EXPECT_EQ(VN_mouseInterrupt(), 0);
    VN_standaloneRenderer = 0;
}

TEST_F(Events, ClicksMadeTooEarlyAreForgottenButNotEventsOfWindows)
{
    play({press(LEFTMOUSE), release(LEFTMOUSE), press(ESCKEY), release(ESCKEY), post(WINFREEZE, 1)});
    short value;
    for (int i = 0; i < 2; ++i)
        qread(&value);
    play({post(RIGHTMOUSE, 1), post(WINQUIT, 1)});
    qread(&value);
    qenter(RIGHTMOUSE, 1);
    vn_dropTypedAhead();
    EXPECT_EQ(qtest(), 0);
    // The click must go and the window request stay, although the request came later.
    qenter(LEFTMOUSE, 1);
    qenter(WINQUIT, 1);
    vn_dropTypedAhead();
    EXPECT_EQ(qtest(), WINQUIT);
    qreset();
}

// Each picked object is shown for a moment. Quick users click the next one meanwhile.
TEST_F(Events, AClickEndsWhatIsShownForAMomentAndCounts)
{
    play({});
    // The first function tells the time, the second replaces sleeping: it only adds to passed, so
    // the test takes no real time.
    irix::setClock({[] { return passed; },
                    [](double seconds) {
                        // True only for the sleep that crosses 0.1 s. The release of the former
                        // click arrives first, then the new press with its position.
                        if (passed < 0.1 && passed + seconds >= 0.1)
                            for (const auto &[device, value] :
                                 {std::pair(int{LEFTMOUSE}, 0), {LEFTMOUSE, 1}, {MOUSEX, 700}, {MOUSEY, 500}})
                                qenter(device, static_cast<short>(value));
                        passed += seconds;
                    }});
    // If this early press ended the wait, time would stop before 0.1 s, the click would never be
    // entered and the reads below would find nothing.
    qenter(MIDDLEMOUSE, 1); // before it was shown
    vn_letUserLook(/*seconds=*/0.4f);
    EXPECT_LT(passed, 0.2);
    for (const char *entry : {"the release of the former click", "the click"})
        EXPECT_TRUE(read(LEFTMOUSE)) << entry;

    // The clock is now beyond 0.1 s, so no click arrives and the full time must pass: 1 + 0.4 =
    // 1.4, with some room for the steps of sleeping.
    passed = 1;
    vn_letUserLook(/*seconds=*/0.4f);
    EXPECT_NEAR(passed, 1.4, 0.02);
}

TEST_F(Events, AClickWithWhichThePointerComesIntoAWindowCounts)
{
    // The pointer's arrival is queued before the click. VN_getMainEvent has to deal with it and
    // still return the click from the same call.
    qenter(INPUTCHANGE, static_cast<short>(VN_sysid));
    for (const auto &[device, value] : {std::pair(int{LEFTMOUSE}, 1), {MOUSEX, 700}, {MOUSEY, 500}})
        qenter(device, static_cast<short>(value));
    EXPECT_EQ(VN_getMainEvent(/*allowQuickKeys=*/1)->device, int{LEFTMOUSE});
}

TEST_F(Events, TwoPressesOfOneButtonAtOnePlaceWithinTheDelayAreADoubleClick)
{
    // The cases enclose the limits: 1 pixel is near enough and 2 are not, 0.2 s is quick enough
    // and 0.4 s is not. The last one changes the button only.
    const struct {
        int dx;
        double pause;
        int isDouble;
        int button = LEFTMOUSE;
    } cases[] = {{1, 0.2, 1}, {2, 0.2, 0}, {0, 0.4, 0}, {0, 0.2, 0, MIDDLEMOUSE}};
    for (const auto &c : cases) {
        // Ten seconds keep the last press of one case from pairing with the first press of the
        // next.
        passed += 10;
        play({pointer(700, 500), press(LEFTMOUSE), release(LEFTMOUSE), pointer(700 + c.dx, 500),
              press(c.button), release(c.button)});
        read(LEFTMOUSE);
        EXPECT_EQ(VN_DoubleClickStatus(), 0);
        // Time advances between reading the first press and reading the second, so the pause
        // counts from when events are read, not from when they were scripted.
        passed += c.pause;
        read(LEFTMOUSE); // the release
        read(c.button);
        EXPECT_EQ(VN_DoubleClickStatus(), c.isDouble)
            << c.dx << " pixels, " << c.pause << " s, button " << c.button;
        play({});
    }
}

// Long operations check whether the user wants to stop them. Events of windows must not be lost by that.
TEST_F(Events, APressInterruptsAndNothingElseDoes)
{
    play({post(AKEY, 1), post(WINQUIT, VN_sysid), post(LEFTMOUSE, 1)});
    EXPECT_EQ(VN_mouseInterrupt(), 0);
    qenter(AKEY, 1);
    qenter(WINQUIT, VN_sysid);
    EXPECT_EQ(VN_mouseInterrupt(), 0);
    for (const int device : {int{LEFTMOUSE}, int{ESCKEY}}) {
        qenter(device, 1);
        EXPECT_EQ(VN_mouseInterrupt(), 1) << device;
    }
    // The letter key has been taken out by the checks, but the window request must have survived
    // them all.
    EXPECT_EQ(qtest(), WINQUIT);
    qreset();
    qenter(ESCKEY, 1);
    qenter(ESCKEY, 0);
    EXPECT_EQ(VN_mouseInterrupt(), 1);
    EXPECT_EQ(qtest(), 0) << "its release concerns nobody else";
    qreset();
}

// Long operations check only now and then. The button may be up again by then, and other events must stay in the queue.
TEST_F(Events, AShortPressStopsLongWork)
{
    play({});
    EXPECT_FALSE(vn_wasPressed(ESCKEY));
    qenter(REDRAW, 1);
    qenter(ESCKEY, 1);
    qenter(ESCKEY, 0);
    EXPECT_TRUE(vn_wasPressed(ESCKEY));
    EXPECT_FALSE(vn_wasPressed(MIDDLEMOUSE));
    EXPECT_EQ(REDRAW, qtest());
    qreset();
    // The answer comes from the queue: once that is cleared, the earlier press no longer counts.
    EXPECT_FALSE(vn_wasPressed(ESCKEY));
}

TEST_F(Events, KeysButtonsAndWindowsAreToldApart)
{
    // Caps Lock counts as a key going down even with the value 0, unlike Z. BREAKKEY is not
    // treated as a key at all.
    const struct {
        int device, value, kind;
    } cases[] = {
        {LEFTMOUSE, 0, VN_QUEUE_BUTTON_UP}, {BPAD2, 1, VN_QUEUE_TABLET_DOWN},
        {ZKEY, 0, VN_QUEUE_KEY_UP},         {CAPSLOCKKEY, 0, VN_QUEUE_KEY_DOWN},
        {PADPLUSKEY, 1, VN_QUEUE_KEY_DOWN}, {13, 1, VN_QUEUE_OTHER},
        {KEYBD, 'a', VN_QUEUE_CHARACTER},   {WINQUIT, 1, VN_QUEUE_QUIT},
        {BREAKKEY, 1, VN_QUEUE_OTHER},
    };
    for (const auto &c : cases)
        EXPECT_EQ(VN_fndEvent(c.device, c.value), c.kind) << c.device;
}

TEST_F(Events, TheMainWindowTakesTheInputWhenThePointerComesBack)
{
    // Opening a window makes it the current one, so the first winget() below proves that the event
    // switched back to the main window.
    const int stranger = winopen("stranger");
    VN_fndEvent(INPUTCHANGE, VN_sysid);
    EXPECT_EQ(winget(), VN_sysid);
    EXPECT_EQ(VN_template.currentWindow, VN_sysid);
    VN_fndEvent(INPUTCHANGE, stranger);
    EXPECT_EQ(winget(), VN_sysid);
}

// ---- Keys ----

TEST_F(Events, EscapeActsWhenItIsReleased)
{
    play({pointer(300, 400), press(ESCKEY), release(ESCKEY)});
    EXPECT_EQ(read(ESCKEY)->type, VN_EVENT_NONE);
    // The second read finds the release. Only this one carries the command; the press before it
    // had no type.
    const VN_Event *event = read(ESCKEY);
    ASSERT_TRUE(event);
    EXPECT_EQ(event->type, VN_EVENT_FASTKEY);
    EXPECT_EQ(event->code, VN_KEYMODE_ESCAPEMODE);
    EXPECT_EQ(event->x, 300);
}

TEST_F(Events, HeldKeysAreListedInTheOrderOfCombinations)
{
    play({press(ZKEY), press(SPACEKEY), post(WAKEUP, 0), polls(1000)});
    short value;
    // Reading up to the WAKEUP mark makes sure that both presses have arrived. Z was pressed
    // first, yet Space must be listed first, and unused places hold -1.
    while (qread(&value) != WAKEUP) {
    }
    int keys[4];
    vn_getKeySequence(keys);
    EXPECT_EQ((std::vector<int>{SPACEKEY, ZKEY, -1, -1}), std::vector<int>(keys, keys + 4));
}

TEST_F(Events, KeysGiveTheCharacterOfTheirShift)
{
    // Caps Lock affects letters only, and together with Shift it still gives a capital. The keypad
    // ignores Shift. A key without a character gives '?', which must have been written, since the
    // variable starts as 0.
    const struct {
        int key, shift, caps;
        char character;
    } cases[] = {{AKEY, 0, 0, 'a'},   {AKEY, 0, 1, 'A'},     {AKEY, 1, 1, 'A'}, {TWOKEY, 0, 1, '2'},
                 {TWOKEY, 1, 0, '@'}, {QUOTEKEY, 1, 0, '"'}, {PAD7, 1, 0, '7'}, {RETKEY, 0, 0, '?'}};
    for (const auto &c : cases) {
        char character = 0;
        VN_keyboardToCar(c.key, c.shift, c.caps, &character);
        EXPECT_EQ(character, c.character) << c.key;
    }
}

TEST_F(Events, DialogsGiveTheUsersKeyRepetitionBack)
{
    const auto repetition = [] {
        short values[2];
        qcontrol(QC_GETKEYWARP, 0, nullptr, 2, values);
        return values[0];
    };
    EXPECT_EQ(repetition(), 0);
    VN_queueKeyboard();
    EXPECT_NE(repetition(), 0);
    VN_unqueueKeyboard();
    // A second call without a matching VN_queueKeyboard must change nothing.
    VN_unqueueKeyboard();
    EXPECT_EQ(repetition(), 0);
    // The editor itself works with repetition off (0); this call must turn it on again for the
    // user.
    vn_resetKeyboard();
    EXPECT_NE(repetition(), 0);
}

} // namespace
