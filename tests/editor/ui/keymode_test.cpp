/*
 * Checks how keys that are held or tapped become modes, quick keys and events. One group of tests
 * calls the searches and setters directly with made-up keys and data. The other sends simulated
 * input through the event queue and looks at VN_supraMode, or at the events returned, while it
 * reads. Modes, quick keys, frames and canvases are global, so the fixtures reset the keys and the
 * mode before each test, and tests that swap in data of their own put the former data back.
 */
#include "core/database/playctrl.h"
#include "core/database/settings.h"
#include "core/database/shown_parts.h"
#include "core/matter/camera.h"
#include "core/model/view.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/status.h"
#include "editor/ui/canvas.h"
#include "editor/ui/canvas/play_box.h"
#include "editor/ui/event.h"
#include "editor/ui/keymode.h"
#include "editor/ui/keymode/keys.h"
#include "editor/ui/menu.h"
#include "editor/ui/module.h"
#include "editor/ui/status.h"
#include "tests/editor/module_pages.h"
#include "tests/editor/ui/main_window.h"

using namespace gl;

namespace
{

struct HeldKeys : testing::Test {
    void SetUp() override
    {
        resetAll();
        vn_quickKeysClear();
        VN_defaultSupraKeys();
        VN_supraMode = VN_KEYMODE_NIL;
    }
    // Resets once more, so that tests without this fixture don't find the quick keys of the last
    // test here.
    void TearDown() override { SetUp(); }

    // Returns the number of the new quick key. After the reset numbers start at 0, so the order of
    // the calls gives the numbers that a test expects.
    static int addQuickKey(_VN_supraKeysequence keys)
    {
        const int key = VN_CreateNewUserQkey();
        vn_quickKey(key)->keys = keys;
        return key;
    }
};

// Up to four held keys, with -1 for a free place. The struct lets a case list them in braces, and
// an empty list means that no key is held.
struct Held {
    int keys[4] = {-1, -1, -1, -1};
};

// A sequence counts if all its keys are held and, when a key was just pressed, if it has that key
// too. The longest one wins, and its length is returned in count. With Space and X held, a press
// of X gives SCALE, since the sequence of Space lacks X. After a release, pressed is 0, both
// sequences count, and the first of the two equally long ones, SELECT, wins.
TEST_F(HeldKeys, SelectTheModeOfTheLongestSequenceWithTheKeyJustPressed)
{
    const struct {
        const char *what;
        int pressed;
        Held held;
        int mode, count;
    } cases[] = {
        {"one key", SPACEKEY, {{SPACEKEY, -1, -1, -1}}, VN_KEYMODE_SELECT, 1},
        {"two keys before one",
         LEFTCTRLKEY,
         {{SPACEKEY, LEFTCTRLKEY, -1, -1}},
         VN_KEYMODE_RECTANGULAR_SELECT,
         2},
        {"whatever was held before", XKEY, {{SPACEKEY, XKEY, -1, -1}}, VN_KEYMODE_SCALE, 1},
        {"released: any key", 0, {{SPACEKEY, XKEY, -1, -1}}, VN_KEYMODE_SELECT, 1},
        {"a second sequence", RIGHTSHIFTKEY, {{RIGHTSHIFTKEY, RKEY, -1, -1}}, VN_KEYMODE_REFRESH_ALL, 2},
        {"the first of two modes", RIGHTARROWKEY, {{RIGHTARROWKEY, -1, -1, -1}}, VN_KEYMODE_NEXTFRAME, 1},
        {"Ctrl is for mnemonics", DKEY, {{DKEY, LEFTCTRLKEY, -1, -1}}, VN_KEYMODE_NIL, 0},
        {"no key", 0, {}, VN_KEYMODE_NIL, 0},
    };
    for (const auto &each : cases) {
        // No search can return this length, so the check also shows that count is set to 0 when
        // nothing is found.
        int count = -7;
        EXPECT_EQ(each.mode, vn_findCurrentMode(each.pressed, each.held.keys, &count)) << each.what;
        EXPECT_EQ(each.count, count) << each.what;
    }

    // While a command has an event loop of its own, each key ends it.
    int count = 0;
    // Must be enabled again below, because this setting outlasts the test.
    VN_SupraKeyDisable();
    EXPECT_EQ(VN_KEYMODE_ESCAPEMODE, vn_findCurrentMode(SPACEKEY, cases[0].held.keys, &count));
    VN_SupraKeyEnable();
}

TEST_F(HeldKeys, FindTheLongestQuickKey)
{
    // These become the quick keys 0 to 3. Number 2 repeats number 0 to test where a search goes
    // on, and number 3 has no keys and must not be found, whatever is held.
    addQuickKey({{AKEY, -1, -1, -1}});
    addQuickKey({{AKEY, LEFTSHIFTKEY, -1, -1}});
    addQuickKey({{AKEY, -1, -1, -1}});
    addQuickKey(vn_noKeys);

    const struct {
        const char *what;
        Held held;
        int first, key;
    } cases[] = {
        {"one key", {{AKEY, -1, -1, -1}}, 0, 0},
        {"two keys before one", {{LEFTSHIFTKEY, AKEY, -1, -1}}, 0, 1},
        {"the next of the same keys", {{AKEY, -1, -1, -1}}, 1, 2},
        {"Ctrl only with Ctrl", {{AKEY, LEFTCTRLKEY, -1, -1}}, 0, -1},
        {"none has these", {{BKEY, -1, -1, -1}}, 0, -1},
    };
    for (const auto &each : cases) {
        int count = 0;
        // The search starts at quick key each.first. From 1 with only A held, it passes over
        // number 1, which also needs Shift, and finds number 2. The order in which keys are held
        // doesn't matter: Shift before A still finds number 1.
        EXPECT_EQ(each.key, vn_findDirectKey(/*pressed=*/0, each.held.keys, &count, each.first)) << each.what;
    }
}

TEST_F(HeldKeys, EveryKeyHasOneName)
{
    EXPECT_EQ(83, VN_supraString2supraKey("SPACEKEY"));
    // Names are case-sensitive. An unknown name gives -1, and a number without a name gives a null
    // pointer.
    EXPECT_EQ(-1, VN_supraString2supraKey("spacekey"));
    EXPECT_EQ(nullptr, VN_supraKey2SupraString(1000));
    for (int mode = VN_KEYMODE_SELECT; mode < VN_KEYMODE_COUNT; ++mode)
        for (int sequence = 0; sequence < 4; ++sequence)
            for (int index = 0; index < 4; ++index)
                if (const int key = VN_getSupraKey(mode, sequence, index); key != -1) {
                    // Going from the number to the name and back would give a different number if
                    // two keys shared a name.
                    EXPECT_EQ(key, VN_supraString2supraKey(VN_supraKey2SupraString(key)));
                }
}

// Quick keys must keep their view, or the group of another module's panel, whatever is displayed.
TEST_F(HeldKeys, QuickKeysKeepWhatTheyBelongTo)
{
    VN_Group motionGroup = {};
    motionGroup.id = 520;
    VN_Canvas model = {}, motion = {};
    model.number = 10;
    motion.number = 11;
    motion.groupCount2 = 1;
    motion.groups2 = &motionGroup;
    VN_ModuleSlot slots[5] = {};
    slots[0].canvas = &model;
    slots[1].canvas = &motion;
    __VN_Grafport views[2] = {};
    views[0].position = 1001;
    views[1].position = 1003;

    // All three are replaced by local data, so they must be restored before the test returns.
    VN_ModuleSlot *const network = std::exchange(VN_network, slots);
    VN_Canvas *const canvas = std::exchange(VN_activeCanvas, &model);
    const VN_Canvas screen = std::exchange(VN_template, {});
    VN_template.nbViews = 2;
    VN_template.views = views;

    const int key = addQuickKey(vn_noKeys);
    // The active canvas is module 10, which has no group 520. The quick key therefore needs its
    // module before its group.
    VN_setQuickModule(key, 11);
    VN_setQuickGroup(key, 520);
    EXPECT_EQ(&motionGroup, vn_quickKey(key)->group);
    EXPECT_EQ(520, VN_getQuickGroupId(key));

    // For this type the same setter takes its number as the position of a view, and the same field
    // then points to that view: 1003 is the second one.
    VN_setQuickType(key, VN_EVENT_LEARNED);
    VN_setQuickGroup(key, 1003);
    EXPECT_EQ(&views[1], vn_quickKey(key)->group);
    EXPECT_EQ(1003, VN_getQuickGroupId(key));

    VN_network = network;
    VN_activeCanvas = canvas;
    VN_template = screen;
}

TEST(ShowMenu, SwitchesWhatViewsDrawAndMarksItInAllModules)
{
    VN_menuTableInit();
    const int32_t tags = std::exchange(VN_shwTag, 0), areas = std::exchange(VN_shwAer, 1);
    // Returns one digit for each of the four modules, so "1111" means that the entry is checked in
    // all of them.
    const auto marks = [](int entry) {
        std::string all;
        for (int module = 0; module < 4; ++module)
            all += std::to_string(
                VN_menuStateGet(module, /*group=*/240, /*menuId=*/150, entry, VN_MARK_CHECKED));
        return all;
    };
    // Entry 5 is the one for VN_shwTag, now 0, and entry 14 the one for VN_shwAer, now 1.
    EXPECT_EQ("0000 1111", marks(5) + " " + marks(14));

    vn_toggleShown(VN_SHOWN_TAGS);
    EXPECT_EQ("1 1111", std::to_string(VN_shwTag) + " " + marks(5));
    vn_toggleShown(VN_SHOWN_TAGS);
    EXPECT_EQ("0 0000", std::to_string(VN_shwTag) + " " + marks(5));

    VN_shwTag = tags;
    VN_shwAer = areas;
}

TEST_F(HeldKeys, StepThroughTheFrames)
{
    // The tuple holds copies, not references, so it keeps the values while the cases change the
    // variables.
    const auto former = std::tuple(VN_frameStart, VN_frameEnd, VN_frameCurrent);
    const struct {
        VN_TSupraMode key;
        int frame;
    } cases[] = {{VN_KEYMODE_NEXTFRAME, 6},
                 {VN_KEYMODE_PREVIOUSFRAME, 4},
                 {VN_KEYMODE_FIRSTFRAME, 1},
                 {VN_KEYMODE_LASTFRAME, 10}};
    for (const auto &each : cases) {
        // Each case moves the current frame, so all of them start again from frame 5 of 1 to 10.
        VN_frameStart = 1;
        VN_frameEnd = 10;
        VN_frameCurrent = 5;
        VN_Event event = {};
        event.code = each.key;
        EXPECT_EQ(1, VN_fastKey(&event));
        EXPECT_EQ(each.frame, VN_frameCurrent) << each.key;
    }
    std::tie(VN_frameStart, VN_frameEnd, VN_frameCurrent) = former;

    VN_Event escape = {};
    escape.code = VN_KEYMODE_ESCAPEMODE;
    // 1 means that the event was dealt with here, 0 that it is left to the caller.
    EXPECT_EQ(0, VN_fastKey(&escape)) << "the module ends its mode itself";
}

// ---- With a simulated user ----

struct HeldKeysTyped : MainWindow {
    // There is no clean-up of quick keys after a test, since the next set-up clears them.
    void SetUp() override
    {
        MainWindow::SetUp();
        vn_quickKeysClear();
        VN_defaultSupraKeys();
        VN_supraMode = VN_KEYMODE_NIL;
    }
};

TEST_F(HeldKeysTyped, SwitchAModeOnAsLongAsTheyAreHeld)
{
    play({press(SPACEKEY), press(LEFTCTRLKEY), release(LEFTCTRLKEY), release(SPACEKEY), press(ZKEY),
          press(XKEY), release(XKEY), release(ZKEY), press(NKEY), release(NKEY), press(ESCKEY)});
    std::vector<int> modes = {VN_KEYMODE_NIL};
    const int updates = VN_glbManip.interactiveUpdate;
    // Only changes are recorded, so events that leave the mode alone add nothing. X pressed while
    // Z is held doesn't show up in the list: it doesn't replace a mode that is already on. Left
    // Ctrl does, because together with Space it makes a longer sequence.
    for (const VN_Event *event = VN_getEvent(); event->device != ESCKEY; event = VN_getEvent())
        if (VN_supraMode != modes.back())
            modes.push_back(VN_supraMode);
    EXPECT_EQ(modes, (std::vector<int>{VN_KEYMODE_NIL, VN_KEYMODE_SELECT, VN_KEYMODE_RECTANGULAR_SELECT,
                                       VN_KEYMODE_SELECT, VN_KEYMODE_NIL, VN_KEYMODE_ZOOM, VN_KEYMODE_NIL,
                                       VN_KEYMODE_INTERACTIVE_UPDATE, VN_KEYMODE_NIL}));
    EXPECT_EQ(updates, VN_glbManip.interactiveUpdate) << "only changed while N was held";
}

TEST_F(HeldKeysTyped, ActAtOnceThroughAnEventOfTheirModule)
{
    const struct {
        int key, fromKeyToKey, code;
    } cases[] = {{RKEY, 0, VN_KEYMODE_REFRESH_SCENE},
                 {RIGHTARROWKEY, 0, VN_KEYMODE_NEXTFRAME},
                 {RIGHTARROWKEY, 1, VN_KEYMODE_NEXTKEY},
                 {FKEY, 0, VN_KEYMODE_FRAMESELECTION}};
    for (const auto &each : cases) {
        // The same arrow key goes to the next frame with 0 and to the next key with 1.
        VN_actKeyfrm = each.fromKeyToKey;
        play({press(each.key), release(each.key), press(ESCKEY)});
        const VN_Event *event = VN_getEvent();
        // Stopping at Escape as well makes a missing event fail the check below instead of reading
        // on without end.
        while (event->type != VN_EVENT_FASTKEY && event->device != ESCKEY)
            event = VN_getEvent();
        EXPECT_EQ(each.code, event->code) << each.key;
    }
    VN_actKeyfrm = 0;
}

// Macros and remote desktops release a key at once, so it can be up before its press is read.
TEST_F(HeldKeysTyped, ActAlsoWhenTheyAreOnlyTapped)
{
    play({post(RKEY, 1), post(RKEY, 0), press(ESCKEY)});
    // The first event returned must already carry the mode, although the release is in the queue
    // by then.
    EXPECT_EQ(VN_KEYMODE_REFRESH_SCENE, VN_getEvent()->code);
}

// The program was busy, and all these events were queued before it reads the first one.
TEST_F(HeldKeysTyped, MeanWhatTheyMeantWhenTheMouseWasPressed)
{
    struct Entry {
        int device, value;
    };
    constexpr Entry down = {LEFTMOUSE, 1}, up = {LEFTMOUSE, 0};
    const struct {
        const char *what;
        std::vector<Entry> entries;
        int mode; // at the press; -1: forgotten
    } cases[] = {
        {"with a key", {{SPACEKEY, 1}, down, up, {SPACEKEY, 0}}, VN_KEYMODE_SELECT},
        {"with two",
         {{SPACEKEY, 1}, {LEFTCTRLKEY, 1}, down, up, {LEFTCTRLKEY, 0}, {SPACEKEY, 0}},
         VN_KEYMODE_RECTANGULAR_SELECT},
        {"before the other key",
         {{SPACEKEY, 1}, down, up, {SPACEKEY, 0}, {ZKEY, 1}, {ZKEY, 0}},
         VN_KEYMODE_SELECT},
        {"without a key", {down, up}, -1},
        {"after the key", {{SPACEKEY, 1}, {SPACEKEY, 0}, down, up}, -1},
    };
    for (const auto &each : cases) {
        for (const auto &[device, value] : each.entries) {
            // Nothing is pressed, the events are only queued. What was held at the click can
            // therefore be told only from the order of the queue.
            qenter(device, value);
            // Each event of the mouse button is followed by the two coordinates of the pointer.
            if (device == LEFTMOUSE)
                for (const int valuator : {VN_coordx, VN_coordy})
                    qenter(valuator, 400);
        }
        // Takes the mode at the first event of the button, and the release then no longer changes
        // it. It stays -1 if no such event is returned.
        int mode = -1;
        // Reads until the queue is empty, so that the next case doesn't begin with events of this
        // one.
        while (const VN_Event *event = VN_getEvent())
            if (event->device == LEFTMOUSE && mode == -1)
                mode = VN_supraMode;
        EXPECT_EQ(each.mode, mode) << each.what;
        EXPECT_EQ(VN_KEYMODE_NIL, VN_supraMode) << each.what;
    }
}

// If a menu, a dialog or a long command has read the press of a key, the held key still counts. Only keys that act when
// they go down, such as Return, don't.
TEST_F(HeldKeysTyped, CountAlsoIfAMenuOrDialogHasReadTheirPress)
{
    for (const auto &[key, mode] : {std::pair<int, int>{ZKEY, VN_KEYMODE_ZOOM}, {RETKEY, VN_KEYMODE_NIL}}) {
        play({press(key), post(INPUTCHANGE, VN_sysid)});
        // Takes the press out of the queue, as a menu or dialog would, so VN_getEvent never sees
        // it.
        while (qread(nullptr) != key) {
        }
        // Only the INPUTCHANGE event is left, and while it is read the key that is still down must
        // be noticed.
        VN_getEvent();
        EXPECT_EQ(mode, VN_supraMode);
        // The steps never release the key, so the mode has to be ended by hand before the next
        // key.
        vn_leaveSupraMode(VN_supraMode);
        VN_supraMode = VN_KEYMODE_NIL;
    }
}

TEST_F(HeldKeysTyped, LeaveNoHelpBehindAWarning)
{
    VN_statusDisplayMessage("Before", VN_SEVERITY_STATUS);
    VN_statusDisplayMessage("Careful", VN_SEVERITY_WARNING);
    VN_displayMessages(VN_KEYMODE_NIL);
    EXPECT_STREQ("Before", VN_currentMsg) << "nothing was written over the warning";

    VN_statusDisplayMessage("Careful", VN_SEVERITY_WARNING);
    VN_displayMessages(VN_KEYMODE_ZOOM);
    // Switches the help of ZOOM off again. The check is only that this help is gone, not which
    // message takes its place.
    VN_displayMessages(VN_KEYMODE_NIL);
    EXPECT_STRNE("Zoom Camera", VN_currentMsg);
}

TEST_F(HeldKeysTyped, ScaleAlongTheAxisOfTheMouseButton)
{
    VN_Canvas *const canvas = std::exchange(VN_activeCanvas, modulePages()[0]);
    VN_Camera camera = {};
    camera.viewType = VN_VIEW_FRONT;
    __VN_Grafport view = {};
    view.camera = &camera;
    const struct {
        int button;
        const char *axes;
    } cases[] = {{LEFTMOUSE, "100"}, {MIDDLEMOUSE, "010"}, {RIGHTMOUSE, "001"}};
    for (const auto &each : cases) {
        // Ends what the previous button started, so that each case finds its axis on its own.
        VN_superModeOff(/*refresh=*/0);
        play({press(XKEY), press(each.button), release(each.button), release(XKEY), press(ESCKEY),
              release(ESCKEY)});
        // The X key and the mouse button select a mode but send no such event. Escape, the last
        // key played, ends the loop.
        for (VN_Event *event = VN_getEvent(); event->type != VN_EVENT_FASTKEY; event = VN_getEvent())
            if (event->device == each.button && VN_supraMode == VN_KEYMODE_SCALE) {
                // The press is built by hand so that it belongs to the local view with the front
                // camera.
                VN_Event press = {VN_EVENT_VIEW, 1, each.button, 0, 0, &view, 0, each.button};
                VN_checkSupra(&press, VN_KEYS_ALL);
                transcriptScreen();
            }
        const VN_Canvas &page = *VN_activeCanvas;
        EXPECT_EQ(1, page.transformGroup);
        // One digit for each axis: the left button must give "100", the first axis alone, and the
        // middle button "010".
        std::string axes;
        for (const int axis : page.axes)
            axes += std::to_string(axis);
        EXPECT_EQ(each.axes, axes);
    }
    // Must come before the canvas is restored, because it has to act on the page that was scaled,
    // which other tests use too.
    VN_superModeOff(/*refresh=*/0);
    VN_activeCanvas = canvas;
}

TEST_F(HeldKeysTyped, RepeatWhatAQuickKeyWasTaught)
{
    const int key = VN_CreateNewUserQkey();
    *vn_quickKey(key) = {30, 2, 0, {{DKEY, -1, -1, -1}}, "", "", nullptr, VN_EVENT_MENU, 0, 0, 1};
    play({press(DKEY), release(DKEY)}); // DKEY is also COPY: the user's key takes precedence
    const VN_Event *event = VN_getMainEvent(/*allowQuickKeys=*/1);
    ASSERT_NE(nullptr, event);
    EXPECT_EQ(VN_EVENT_MENU, event->type);
    // What was stored above comes back in the event: the menu 30 as value, the entry 2 as code,
    // and the last field, 1, as subCode.
    EXPECT_TRUE(event->value == 30 && event->code == 2 && event->subCode == 1);
}

} // namespace
