#include <set>
#include <string>
#include <utility>

#include "core/dialog/menu.h"
#include "core/matter/camera.h"
#include "core/model/active_module.h"
#include "core/model/model_types.h"
#include "core/model/view.h"
#include "core/system/manipulation.h"
#include "core/system/status.h"
#include "editor/ui/canvas.h"
#include "editor/ui/event.h"
#include "editor/ui/keymode.h"
#include "editor/ui/menu/commands.h"
#include "editor/ui/module.h"
#include "editor/ui/module/client.h"
#include "editor/ui/status.h"
#include "tests/accepted.h"
#include "tests/editor/ui/main_window.h"

using namespace gl;

namespace
{

// Five modules, each with a page without panels
struct Modules : MainWindow {
    static constexpr const char *NAMES[] = {"Model", "Motion", "Actor", "Matter", "Tools"};

    void SetUp() override
    {
        MainWindow::SetUp();
        for (int i = 0; i < VN_MODULE_COUNT; ++i) {
            pages[i] = {};
            pages[i].number = i;
            pages[i].name = const_cast<char *>(NAMES[i]);
            pages[i].titleZone = {128, 1151, 998, 1023};
            VN_network[i] = {0, i, &pages[i], 0};
        }
        VN_active = VN_MODULE_MODEL;
    }
    void TearDown() override
    {
        for (int i = 0; i < VN_MODULE_COUNT; ++i)
            VN_network[i] = {};
        VN_activeCanvas = nullptr;
        MainWindow::TearDown();
    }

    // Returns the left end of a module's name in the selector. Each place is 10 pixels wider than its text.
    static int leftOf(int module)
    {
        int x = 1151;
        for (int i = VN_MODULE_COUNT - 1; i >= module; --i)
            x -= strwidth(NAMES[i]) + 10;
        return x;
    }

    // Returns the types of the new events: 1 starts a module, 2 leaves it, 3 enters it again.
    static std::string pushed()
    {
        std::string types;
        while (const VN_Event *event = VN_getEvent())
            types += std::to_string(event->type) + " ";
        return types;
    }

    VN_Canvas pages[VN_MODULE_COUNT];
};

TEST_F(Modules, AreChosenByTheirNames)
{
    VN_network[VN_MODULE_MATTER].disabled = 1;
    const struct {
        int x, active;
        const char *events;
    } cases[] = {
        {1151, VN_MODULE_TOOLS, "2 "},
        {leftOf(VN_MODULE_TOOLS), VN_MODULE_TOOLS, "2 "},
        {leftOf(VN_MODULE_TOOLS) - 1, VN_MODULE_MODEL, ""}, // switched off
        {leftOf(VN_MODULE_MATTER) - 1, VN_MODULE_ACTOR, "2 "},
        {leftOf(VN_MODULE_MODEL) - 1, VN_MODULE_MODEL, ""},
        {1152, VN_MODULE_MODEL, ""},
    };
    for (const auto &c : cases) {
        VN_active = VN_MODULE_MODEL;
        vn_serverMonitor(&pages[0], c.x, 0);
        EXPECT_EQ(VN_active, c.active) << c.x;
        EXPECT_EQ(pushed(), c.events) << c.x;
    }
}

TEST_F(Modules, StartOnceAndThenComeBack)
{
    VN_clientActivate(VN_MODULE_ACTOR, /*views=*/0);
    EXPECT_EQ(VN_activeCanvas, &pages[VN_MODULE_ACTOR]);
    EXPECT_EQ(pushed(), "1 ");
    VN_clientActivate(VN_MODULE_ACTOR, /*views=*/0);
    EXPECT_EQ(pushed(), "3 ");
}

TEST_F(Modules, RunUntilTheyAreLeft)
{
    for (int module = 0; module < VN_MODULE_COUNT; ++module) {
        VN_Event *event = nullptr;
        vn_pushQE(VN_EVENT_LEAVE, 0, /*code=*/0, 0, 0, nullptr);
        VN_clientActivate(module, /*views=*/0);
        EXPECT_EQ(VN_moduleRun(module, &event), 1) << NAMES[module];
        EXPECT_EQ(event->type, VN_EVENT_LEAVE);
        EXPECT_EQ(pushed(), "");
    }
    VN_serverClean(); // runs all but the current module once more
    EXPECT_EQ(pushed(), "");

    VN_Event *event = nullptr;
    EXPECT_EQ(VN_moduleRun(VN_MODULE_MODEL, &event), 0) << "no event can come";
}

// Entries without a command are disabled. Commands of the module come before the common ones.
TEST_F(Modules, OfferOnlyWhatTheyHave)
{
    static std::string done;
    static constexpr VN_ModuleCommand commands[] = {
        {"dump mesh", [](VN_Event **) { done += "dump "; }},
        {"delete selection", [](VN_Event **) { done += "own delete "; }},
        {"select one", [](VN_Event **) { done += "button "; }},
    };
    static int32_t mode;
    const VN_ModuleClient client = {VN_MODULE_MODEL, commands, {}, &mode, nullptr};

    const std::string definition = "540\n1\n2\n0\nNURBS\n0\nMesh\n";
    FILE *file = fmemopen(const_cast<char *>(definition.data()), definition.size(), "r");
    __VN_Menu *menu = vn_popupRead(file, /*lists=*/nullptr, /*listCount=*/0, /*moduleSlot=*/-1);
    fclose(file);
    VN_Control control = {};
    control.kind = VN_CONTROL_MENU;
    control.menu = menu;
    VN_Group group = {};
    group.id = 140;
    group.count = 1;
    group.controls = &control;
    pages[0].groups1 = &group;
    pages[0].groupCount1 = 1;

    vn_pushQE(VN_EVENT_GROUP, 10, /*code=*/-1, 0, 0, nullptr);
    vn_pushQE(VN_EVENT_MENU, 40, /*code=*/0, 0, 0, nullptr);
    vn_pushQE(VN_EVENT_MENU, 540, /*code=*/1, 0, 0, nullptr);
    vn_pushQE(VN_EVENT_MENU, 540, /*code=*/0, 0, 0, nullptr);
    VN_clientActivate(VN_MODULE_MODEL, /*views=*/0);
    VN_Event *event = nullptr;
    vn_clientRun(client, &event);
    EXPECT_EQ(done, "dump own delete button ");
    EXPECT_EQ(menu->entries[0].ghost, 1);
    EXPECT_EQ(menu->entries[1].ghost, 0);
    vn_popupFreeMenu(menu);
}

// A command without a menu entry can't be used, nor can the second of two commands with the same name. A menu entry
// without a command would be disabled.
TEST_F(Modules, HaveACommandForEachNameInTheMenus)
{
    std::set<std::string> offered;
    for (const VN_ModuleClient *client :
         {&vn_modelModule, &vn_motionModule, &vn_actorModule, &vn_matterModule, &vn_toolsModule}) {
        std::set<std::string> named, known;
        for (const VN_CommandEntry &place : vn_commandEntries[client->module])
            named.insert(place.command);
        offered.insert(named.begin(), named.end());
        for (const VN_ModuleCommand &command : client->commands) {
            EXPECT_TRUE(named.count(command.name)) << client->module << ": " << command.name;
            EXPECT_TRUE(known.insert(command.name).second) << client->module << ": " << command.name;
        }
        for (const VN_ModuleCommand &command :
             client->module != VN_MODULE_TOOLS ? vn_sharedCommands : std::span<const VN_ModuleCommand>()) {
            EXPECT_TRUE(known.insert(command.name).second) << client->module << ": " << command.name;
        }
        for (const std::string &name : named)
            EXPECT_TRUE(known.count(name)) << client->module << ": " << name;
    }
    for (const VN_ModuleCommand &command : vn_sharedCommands)
        EXPECT_TRUE(offered.count(command.name)) << command.name;
}

// A button must be lit while its dialog is open or its mode is on.
TEST_F(Modules, SwitchTheirButtonsOffBehindThem)
{
    static constexpr VN_ModuleCommand commands[] = {{"cut from parent", [](VN_Event **) {}}, {"parent", 6}};
    static int32_t mode;
    const VN_ModuleClient client = {VN_MODULE_MODEL, commands, {}, &mode, nullptr};
    for (const int button : {530, 520}) {
        VN_Group group = {};
        group.id = button;
        group.state = 1;
        pages[0].groups1 = &group;
        pages[0].groupCount1 = 1;
        vn_pushQE(VN_EVENT_GROUP, button, /*code=*/-1, 0, 0, nullptr);
        VN_clientActivate(VN_MODULE_MODEL, /*views=*/0);
        VN_Event *event = nullptr;
        vn_clientRun(client, &event);
        EXPECT_EQ(group.state != 0, button == 520) << button;
    }
    pages[0].groupCount1 = 0;
}

// What a mode displays must disappear with it.
TEST_F(Modules, EndTheirModeWhenTheyAreLeft)
{
    static int ended;
    ended = 0;
    static constexpr VN_ModuleCommand commands[] = {{"parent", 6}};
    static constexpr VN_ModuleMode modes[] = {
        {.mode = 6, .text = "", .left = "", .middle = "", .right = "", .click = nullptr, .whenFollowed = [] {
             ++ended;
         }}};
    static int32_t mode;
    const VN_ModuleClient client = {VN_MODULE_MODEL, commands, modes, &mode, nullptr};
    VN_Group group = {};
    group.id = 520;
    pages[0].groups1 = &group;
    pages[0].groupCount1 = 1;
    vn_pushQE(VN_EVENT_LEAVE, 0, /*code=*/0, 0, 0, nullptr);
    vn_pushQE(VN_EVENT_GROUP, 520, /*code=*/-1, 0, 0, nullptr);
    VN_clientActivate(VN_MODULE_MODEL, /*views=*/0); // the module is activated first
    VN_Event *event = nullptr;
    EXPECT_TRUE(vn_clientRun(client, &event));
    EXPECT_EQ(1, ended);
    EXPECT_EQ(0, mode);
    pages[0].groupCount1 = 0;
}

// Some clicks finish what their mode is for.
TEST_F(Modules, EndTheirModeByTheClickThatFinishesIt)
{
    static constexpr VN_ModuleMode modes[] = {{.mode = 6,
                                               .text = "",
                                               .left = "Add",
                                               .middle = "Finish",
                                               .right = "",
                                               .click = [](VN_Event **event) {
                                                   if ((*event)->code == MIDDLEMOUSE)
                                                       vn_endMode();
                                               }}};
    static int32_t mode;
    const VN_ModuleClient client = {VN_MODULE_MODEL, {}, modes, &mode, nullptr};
    VN_Camera camera = {};
    camera.viewType = VN_VIEW_FRONT;
    __VN_Grafport view = {};
    view.camera = &camera;
    VN_clientActivate(VN_MODULE_MODEL, /*views=*/0);
    pushed();
    mode = 6;
    for (const int button : {LEFTMOUSE, MIDDLEMOUSE}) {
        vn_pushQE(VN_EVENT_VIEW, 0, button, 0, 0, &view);
        VN_Event *event = nullptr;
        vn_clientRun(client, &event);
        EXPECT_EQ(button == MIDDLEMOUSE ? 0 : 6, mode);
        EXPECT_STREQ(button == MIDDLEMOUSE ? "" : "Add", VN_currentLeftmouse);
    }
}

// "Copy F-curves" waits for a click on the source, and the status line promises that the right button cancels.
TEST_F(Modules, LeaveAModeWithTheRightButton)
{
    constexpr int copyCurves = 743;
    VN_Camera camera = {};
    camera.viewType = VN_VIEW_FRONT;
    __VN_Grafport view = {};
    view.camera = &camera;
    const auto run = [] {
        VN_Event *event = nullptr;
        VN_moduleRun(VN_MODULE_MOTION, &event);
    };

    vn_pushQE(VN_EVENT_MENU, copyCurves, /*code=*/0, 0, 0, nullptr);
    VN_clientActivate(VN_MODULE_MOTION, /*views=*/0); // the module is activated first
    run();
    EXPECT_STREQ(VN_currentRightmouse, "End Mode");
    const struct {
        bool hasStoppedWork, transforms, counts;
    } cases[] = {{true, false, false}, {false, true, false}, {false, false, true}};
    // The button is pressed while the last click is still being handled.
    for (const auto &[hasStoppedWork, transforms, counts] : cases) {
        VN_activeCanvas->transformOn = transforms;
        for (const int button : {LEFTMOUSE, RIGHTMOUSE})
            for (const auto &[device, value] : {std::pair(button, 1), {MOUSEX, 700}, {MOUSEY, 500}})
                qenter(device, value);
        EXPECT_TRUE(!hasStoppedWork || vn_wasPressed(RIGHTMOUSE));
        const VN_Event *next = VN_getEvent();
        EXPECT_EQ(counts, next && next->device == RIGHTMOUSE) << hasStoppedWork << transforms;
    }

    vn_pushQE(VN_EVENT_VIEW, 0, RIGHTMOUSE, 0, 0, &view); // the button is already up again
    run();
    EXPECT_STREQ(VN_currentRightmouse, "");
}

// Escape must also end the mode if it is pressed while the last click is still being processed. But if it has
// interrupted work, it must do nothing more.
TEST_F(Modules, LeaveEachModeByEscape)
{
    const auto modeAfterEscape = [](const VN_ModuleClient &client, int mode, bool hasStoppedWork) {
        VN_clientActivate(client.module, /*views=*/0);
        pushed();
        *client.mode = mode;
        qenter(ESCKEY, 1);
        qenter(ESCKEY, 0);
        if (hasStoppedWork) {
            EXPECT_TRUE(vn_wasPressed(ESCKEY));
        }
        VN_Event *event = nullptr;
        VN_moduleRun(client.module, &event);
        return std::exchange(*client.mode, 0);
    };
    for (const VN_ModuleClient *client :
         {&vn_modelModule, &vn_motionModule, &vn_actorModule, &vn_matterModule, &vn_toolsModule})
        for (const std::span<const VN_ModuleMode> modes : {client->modes, vn_sharedModes})
            for (const VN_ModuleMode &mode : modes) {
                EXPECT_EQ(0, modeAfterEscape(*client, mode.mode, false))
                    << NAMES[client->module] << ": " << mode.left;
                EXPECT_EQ(mode.mode, modeAfterEscape(*client, mode.mode, true))
                    << NAMES[client->module] << ": " << mode.left;
            }
}

// The help must stay if the user clicks several times while the key is held.
TEST_F(Modules, KeepTheHelpOfAHeldKeyBehindAClick)
{
    VN_Camera camera = {};
    camera.viewType = VN_VIEW_FRONT;
    __VN_Grafport view = {};
    view.camera = &camera;
    for (const auto &[held, help] : {std::pair(VN_KEYMODE_HISTORY, "Undo"), {VN_KEYMODE_NIL, ""}}) {
        VN_supraMode = held;
        vn_pushQE(VN_EVENT_VIEW, 0, LEFTMOUSE, 0, 0, &view);
        VN_clientActivate(VN_MODULE_MODEL, /*views=*/0);
        VN_Event *event = nullptr;
        VN_moduleRun(VN_MODULE_MODEL, &event);
        EXPECT_STREQ(VN_currentLeftmouse, help);
    }
}

// Curves have no points of models. The accepted text tells what the user learns there from a click in each mode.
TEST_F(Modules, SayWhichViewsShowPoints)
{
    VN_Camera camera = {};
    camera.viewType = VN_VIEW_FCURVES;
    __VN_Grafport view = {};
    view.camera = &camera;
    const auto window = std::exchange(VN_sysid, 0); // messages go to stderr
    for (const VN_ModuleMode &mode : vn_modelModule.modes) {
        if (!std::set<std::string>{"Add Point", "Edit Coordinates", "Delete Point", "Attach Hole",
                                   "Draw Mesh"}
                 .contains(mode.text))
            continue;
        testing::internal::CaptureStderr();
        VN_Event press = {}, *event = &press;
        press.type = VN_EVENT_VIEW;
        press.code = LEFTMOUSE;
        press.data = &view;
        mode.click(&event);
        addToAccepted(std::string(mode.text) + ": " + testing::internal::GetCapturedStderr());
    }
    VN_sysid = window;
}

TEST_F(Modules, SayThatNothingIsSelected)
{
    const auto window = std::exchange(VN_sysid, 0); // messages go to stderr
    int count = 0;
    for (const auto &commands : {vn_modelModule.commands, vn_matterModule.commands, vn_sharedCommands})
        for (const VN_ModuleCommand &command : commands)
            if (std::set<std::string>{"convert", "delete selection", "assign 2D texture to polygons"}
                    .contains(command.name)) {
                testing::internal::CaptureStderr();
                VN_Event press = {}, *event = &press;
                command.run(&event);
                EXPECT_EQ(testing::internal::GetCapturedStderr(), "An item must be selected.\n")
                    << command.name;
                ++count;
            }
    EXPECT_EQ(count, 3);
    VN_sysid = window;
}

// "Move-Z" is lit until it is pressed again, and until then each drag in a view moves the selection.
TEST_F(Modules, SayWhatTheMouseButtonsMoveUntilTheirButtonIsOff)
{
    static int32_t mode;
    mode = 0;
    const VN_ModuleClient client = {VN_MODULE_MODEL, {}, {}, &mode, nullptr};
    constexpr int translate = 3;
    VN_Canvas &page = pages[VN_MODULE_MODEL];
    page.transformGroup = translate;
    page.axes[2] = 1;
    VN_glbManip.translateMode = VN_MANIP_DRG;
    for (const int lit : {1, 0}) {
        page.transformOn = lit;
        VN_activeCanvas = &page;
        vn_clientShowMode(client);
        EXPECT_STREQ(VN_currentLeftmouse, lit ? "Drag in Z" : "");
    }
}

} // namespace
