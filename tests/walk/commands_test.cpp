// Each command is chosen with an object that it is for, and again with other values in its dialogs. In modes, what the
// prompt asks for is clicked. All that the program shows and all that the command leaves is compared with the accepted
// text. To see the screen at the end of each command, set LUMACAST_PICTURES to a folder for the pictures.

#include <gtest/gtest.h>
#include <sched.h>
#include <string.h>
#include <sys/resource.h>

#include <algorithm>
#include <sstream>

#include "core/geometry/digest.h"
#include "core/matter/camera.h"
#include "core/model/active_module.h"
#include "core/model/current_scene.h"
#include "core/model/delete_all.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/view.h"
#include "core/model/view/canvas.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/process.h"
#include "core/system/status.h"
#include "core/system/user.h"
#include "editor/ui/event.h"
#include "editor/ui/message_field.h"
#include "editor/ui/module.h"
#include "editor/view/gadgets.h"
#include "editor/view/layout.h"
#include "editor/view/refresh.h"
#include "platform/gl/gl_test.h"
#include "platform/irix/clock.h"
#include "tests/accepted.h"
#include "tests/editor/transcript.h"
#include "tests/heard.h"
#include "tests/walk/commands.h"
#include "tests/walk/meant_objects.h"
#include "tests/walk/program.h"
#include "tests/walk/scene.h"

namespace
{

using SavedTexts = std::map<std::string, std::string>;

std::string menuOf(const Command &command)
{
    return command.name.substr(0, command.name.find(','));
}

// In these views, clicks do only what a mode says.
bool isIdleClick(const Command &command)
{
    const std::string menu = menuOf(command);
    return (menu == "Schematic" || menu == "F-curve view") && command.name.find(" at ") != command.name.npos;
}

// All commands, but for those that leave the program, and most of the many that do the same with another curve
std::vector<Command> commandsToTry()
{
    std::map<std::string, std::vector<Command>> menus;
    for (const Command &command : allCommands())
        if (command.name != "Exit" && command.name != "Shell" && !isIdleClick(command))
            menus[menuOf(command)].push_back(command);
    std::vector<Command> chosen;
    for (const auto &[menu, commands] : menus) {
        const size_t step = commands.size() > 90 ? 6 : 1;
        for (size_t i = 0; i < commands.size(); i += step)
            chosen.push_back(commands[i]);
    }
    return chosen;
}

// The commands whose names begin with a letter, in the scene that has objects for them
class Commands : public testing::Test, public testing::WithParamInterface<char>
{
  protected:
    static void SetUpTestSuite()
    {
        ASSERT_TRUE(walkedProgram().isReady);
        static double passed = 0;
        irix::setClock({[] { return passed; }, [](double seconds) { passed += seconds; }});
        for (const Command &command : commandsToTry())
            (isMeantForOtherScene(command.name) ? forTied : all).push_back(command);
        clickable = findClickable();
        transcriptBegin();
        compareWithAccepted();
    }
    static void tryAll(const std::vector<Command> &commands);

    static inline std::vector<Command> all, forTied;
    static inline bool isTied = false;
    static inline Clickable clickable;
};

std::string hexadecimal(const vn_Digest &digest)
{
    std::ostringstream text;
    text << std::hex << digest.value();
    return text.str();
}

// What has changed on the screen
std::string difference(const gl::Image &before, const gl::Image &after)
{
    vn_Digest digest;
    bool isSame = true;
    const size_t width = size_t(after.width);
    for (size_t row = 0; row < after.pixels.size(); row += width) {
        const uint32_t *then = &before.pixels[row], *now = &after.pixels[row];
        if (!memcmp(then, now, width * sizeof *now))
            continue;
        isSame = false;
        digest.add(row);
        for (size_t x = 0; x < width; ++x)
            digest.add(now[x] == then[x] ? 0 : now[x]);
    }
    return isSame ? "" : "shows " + hexadecimal(digest) + "\n";
}

// Files contain paths of this run, which are followed by more or fewer zeros.
std::string withoutPaths(std::string content)
{
    const std::string home = walkedProgram().home;
    for (size_t at = 0; (at = content.find(home, at)) != content.npos;)
        content.erase(at, home.size());
    content.erase(std::unique(content.begin(), content.end(), [](char a, char b) { return !a && !b; }),
                  content.end());
    return content;
}

// What the command has made, changed and deleted
std::string difference(const SavedTexts &before, const SavedTexts &after)
{
    std::string text;
    vn_Digest digest;
    for (const auto &[name, content] : after) {
        const auto former = before.find(name);
        if (former != before.end() && former->second == content)
            continue;
        text += (former == before.end() ? " +" : " ") + name;
        const std::string plain = withoutPaths(content);
        digest.add(plain.data(), plain.size());
    }
    for (const auto &[name, content] : before)
        if (!after.count(name))
            text += " -" + name;
    return text.empty() ? "" : "leaves" + text + " " + hexadecimal(digest) + "\n";
}

// While this lives, all messages and prompts are added to the text of the test.
class ToldUser : public PassingUser
{
  public:
    ToldUser() : PassingUser(&vn_user()) { vn_setUser(this); }
    ~ToldUser() override { vn_setUser(next); }

  private:
    void tell(const vn_Message &message) override
    {
        const bool isPrompt = message.kind == VN_SEVERITY_MODE;
        const std::string text = message.text;
        if (!VN_standaloneRenderer && text.find_first_not_of(" \n") != text.npos && text != last[isPrompt]) {
            last[isPrompt] = text;
            addToAccepted((isPrompt ? "asks " : "told ") + quotedText(text) + "\n");
        }
        next->tell(message);
    }
    std::string last[2]; // the last message, and the last prompt
};

// The user ends the mode that a command has entered, and has read its message.
void finish(const Command &command)
{
    vn_pushQE(VN_EVENT_REENTER);
    gl::play({gl::press(gl::ESCKEY), gl::release(gl::ESCKEY)});
    VN_Event *event = nullptr;
    VN_moduleRun(command.module, &event);
    vn_statusFlagSet(/*unread=*/0);
    vn_statusNoteInput();
    VN_displayStatus("");
    vn_refreshNow();
}

std::string titleOf(const Command &command, const std::vector<std::string> &selected, Reaction reaction)
{
    std::string title = command.name + " (";
    for (const std::string &name : selected)
        title += (title.ends_with('(') ? "" : ", ") + name;
    return title + (reaction == CHANGES ? ", other values)" : ")");
}

// What the rest of the test must know of an attempt
struct Outcome {
    bool hasDialogs, isUndone;
};

// The point that is dragged in a mode: in the camera's view, on a part of the selected object, or on another object that
// the mode asks for
std::optional<ScreenPoint> aim(const Command &command, const std::string &prompt, const Clickable &clickable)
{
    if (menuOf(command) == "Camera")
        for (int i = 0; i < 4; ++i)
            if (const __VN_Grafport &view = VN_template.views[i];
                view.camera->viewType == VN_VIEW_PERSPECTIVE)
                return ScreenPoint{(view.viewport.xmin + view.viewport.xmax) / 2,
                                   (view.viewport.ymin + view.viewport.ymax) / 2};
    __VN_GrafNode *selected = vn_currentGrafList()->lastSelected;
    if (menuOf(command) != "Curve")
        for (const std::string &name : askedFor(prompt, clickable))
            if (!selected || name != nameOfIcon(selected))
                return clickable.objects.at(name);
    for (const char *part : {"Edge", "Cut", "Pick Curve", "Polygon"})
        if (prompt.find(part) != prompt.npos)
            return pointOfSelected(/*isBetween=*/true);
    for (const char *part : {"Point", "Vertex", "Rectangle", "Tag", "Slow"})
        if (prompt.find(part) != prompt.npos)
            return pointOfSelected(/*isBetween=*/false);
    return {};
}

Outcome attempt(const Command &command, const std::vector<std::string> &selected, Reaction reaction,
                const Clickable &clickable)
{
    const std::string title = titleOf(command, selected, reaction);
    addToAccepted(title + "\n");
    const bool isInOtherView = !command.presses.empty() && command.presses[0].slot >= 0;
    if (isInOtherView)
        vn_windowCameraMenuSet(&changingView(), command.presses[0].slot);
    select(selected);
    const std::optional<ScreenPoint> key = editsCurves(command) ? showCurves() : std::nullopt;
    finish(command);
    VN_historyDispose();
    const SavedTexts before = writtenScene();
    const gl::Image screen = gl::displayed();

    Visitor visitor(reaction);
    visitor.aims = [&](const std::string &prompt) { return key ? key : aim(command, prompt, clickable); };
    visitor.patience = 28; // for dialogs that stay open
    const __VN_Dialog *last = nullptr;
    visitor.looks = [&last](const __VN_Dialog &dialog) {
        transcriptShow(dialog, /*isNew=*/std::exchange(last, &dialog) != &dialog);
    };
    const bool isOver = [&] {
        const ToldUser user;
        return act(command, visitor);
    }();
    transcriptEnd();
    keepScreen(title);
    if (!isOver) {
        addToAccepted("waits\n" + difference(screen, gl::displayed()));
        return {false, false};
    }
    finish(command);
    addToAccepted(difference(screen, gl::displayed()) + difference(before, writtenScene()));

    while (vn_historySteps() > 0 && VN_historyUndoRedo(VN_UNDO))
        ;
    if (isInOtherView || editsCurves(command))
        vn_windowCameraMenuSet(&changingView(), VN_SLOT_SCHEMATIC);
    return {visitor.dialogs > 0, writtenScene() == before};
}

// Returns false if the next command should start afresh.
bool choose(const Command &command, const Clickable &clickable)
{
    if (VN_active != command.module)
        enterModule(command.module);
    const Selections meant = meantFor(command.name);
    const std::vector<std::string> selected = meant.empty() ? std::vector<std::string>{"crate"} : meant[0];
    const Outcome first = attempt(command, selected, CONFIRMS, clickable);
    const bool isUndone = !first.hasDialogs || attempt(command, selected, CHANGES, clickable).isUndone;
    return first.isUndone && isUndone;
}

void Commands::tryAll(const std::vector<Command> &commands)
{
    std::vector<Command> mine;
    std::ranges::copy_if(commands, std::back_inserter(mine),
                         [](const Command &command) { return command.name[0] == GetParam(); });
    for (size_t next = 0; next < mine.size();) {
        const std::string told = toldByChild([&](std::ostream &text) {
            const rlimit most = {60, 65}; // seconds of processor time
            setrlimit(RLIMIT_CPU, &most);
            useOwnFolder("own");
            stayOnProcessor(sched_getcpu());
            takeAdded(); // what earlier processes have told
            const std::string menu = menuOf(mine[next]);
            while (choose(mine[next++], clickable) && next < mine.size() && menuOf(mine[next]) == menu)
                ;
            text << next << "\n" << takeAdded();
        });
        const size_t former = std::exchange(next, atoi(told.c_str()));
        ASSERT_GT(next, former) << "The process ended in this menu: " << mine[former].name << told;
        addToAccepted(told.substr(told.find('\n') + 1));
    }
}

TEST_P(Commands, ShowAndLeaveWhatTheyShould)
{
    tryAll(all);
}

TEST_P(Commands, WorkOnTiedObjects)
{
    if (!std::exchange(isTied, true)) {
        openTiedScene();
        clickable = findClickable();
    }
    tryAll(forTied);
}

INSTANTIATE_TEST_SUITE_P(By, Commands, testing::Range('A', 'Z'),
                         [](const auto &initial) { return std::string(1, initial.param); });

} // namespace
