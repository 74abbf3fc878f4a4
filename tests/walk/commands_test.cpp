// A simulated user chooses each command: with an object that it is for, again with other values in its dialogs, and again
// with a click on what it asks for. What he sees and what the command leaves is compared with the accepted text.

#include <gtest/gtest.h>
#include <sched.h>
#include <string.h>
#include <sys/resource.h>

#include <algorithm>
#include <regex>
#include <sstream>

#include "core/geometry/digest.h"
#include "core/model/active_module.h"
#include "core/model/history.h"
#include "core/model/view.h"
#include "core/system/event.h"
#include "core/system/status.h"
#include "core/system/status_log.h"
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

// All commands, but for those that leave the program, and most of the many that do the same with another curve
std::vector<Command> commandsToTry()
{
    std::map<std::string, std::vector<Command>> menus;
    for (const Command &command : allCommands())
        if (command.name != "Exit" && command.name != "Shell")
            menus[menuOf(command)].push_back(command);
    std::vector<Command> chosen;
    for (const auto &[menu, commands] : menus)
        for (size_t i = 0; i<commands.size(); i += commands.size()> 90 ? 6 : 1)
            chosen.push_back(commands[i]);
    return chosen;
}

class Commands : public testing::Test, public testing::WithParamInterface<char>
{
  protected:
    static void SetUpTestSuite()
    {
        ASSERT_TRUE(walkedProgram().isReady);
        static double passed = 0;
        irix::setClock({[] { return passed; }, [](double seconds) { passed += seconds; }});
        all = commandsToTry();
        clickable = findClickable();
        transcriptBegin();
        compareWithAccepted();
    }
    static inline std::vector<Command> all;
    static inline Clickable clickable;
};

// The process then starts no threads. These would cost more than they help here.
void stayOnOneProcessor()
{
    cpu_set_t own;
    CPU_ZERO(&own);
    CPU_SET(sched_getcpu(), &own);
    sched_setaffinity(0, sizeof own, &own);
}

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

// All messages since then, without their line breaks
std::string toldSince(size_t logged)
{
    static const std::regex lineBreak("\n +");
    return std::regex_replace(vn_messagesOfRun().substr(logged), lineBreak, "");
}

void clearMessage()
{
    vn_statusNoteInput(); // the user has read it
    VN_displayStatus("");
}

std::string titleOf(const Command &command, const std::vector<std::string> &selected, const std::string &how)
{
    std::string title = command.name + " (";
    for (const std::string &name : selected)
        title += (title.ends_with('(') ? "" : ", ") + name;
    return title + how + ")\n";
}

// What the rest of the test must know of an attempt
struct Outcome {
    bool hasDialogs, isUndone;
    std::string prompt; // of the mode
};

Outcome attempt(const Command &command, const std::vector<std::string> &selected, Reaction reaction,
                std::optional<ScreenPoint> clicked = {})
{
    const bool isInOtherView = !command.presses.empty() && command.presses[0].slot >= 0;
    if (isInOtherView)
        vn_windowCameraMenuSet(&changingView(), command.presses[0].slot);
    select(selected);
    if (editsCurves(command))
        clicked = showCurves();
    vn_refreshNow();
    clearMessage();
    VN_historyDispose();
    const SavedTexts before = writtenScene();
    const gl::Image screen = gl::displayed();
    const size_t logged = vn_messagesOfRun().size();

    Visitor visitor(reaction, {}, clicked, /*isDragged=*/editsCurves(command));
    const __VN_Dialog *last = nullptr;
    visitor.looks = [&last](const __VN_Dialog &dialog) {
        transcriptShow(dialog, /*isNew=*/std::exchange(last, &dialog) != &dialog);
    };
    const bool isOver = act(command, visitor);
    transcriptEnd();
    if (const std::string told = toldSince(logged); !told.empty())
        addToAccepted("told " + quotedText(told) + "\n");
    if (!isOver) {
        addToAccepted("waits\n");
        return {false, false, ""};
    }
    vn_pushQE(VN_EVENT_REENTER);
    VN_Event *event = nullptr;
    VN_moduleRun(command.module, &event);
    clearMessage();
    addToAccepted(difference(screen, gl::displayed()) + difference(before, writtenScene()));

    while (vn_historySteps() > 0 && VN_historyUndoRedo(VN_UNDO))
        ;
    if (isInOtherView || editsCurves(command))
        vn_windowCameraMenuSet(&changingView(), VN_SLOT_SCHEMATIC);
    return {visitor.dialogs > 0, writtenScene() == before, visitor.prompt};
}

// Returns false if the next command should start afresh.
bool choose(const Command &command, const Clickable &clickable)
{
    if (VN_active != command.module)
        enterModule(command.module);
    const Selections meant = meantFor(command.name);
    const std::vector<std::string> selected = meant.empty() ? std::vector<std::string>{"crate"} : meant[0];
    addToAccepted(titleOf(command, selected, ""));
    const Outcome first = attempt(command, selected, CONFIRMS);
    bool isUndone = first.isUndone;
    if (first.hasDialogs) {
        addToAccepted(titleOf(command, selected, ", other values"));
        isUndone &= attempt(command, selected, CHANGES).isUndone;
    }
    if (const std::vector<std::string> asked = askedFor(first.prompt, clickable); !asked.empty()) {
        addToAccepted(titleOf(command, selected, ", picks " + asked[0]));
        isUndone &= attempt(command, selected, CONFIRMS, clickable.objects.at(asked[0])).isUndone;
    }
    return isUndone;
}

TEST_P(Commands, ShowAndLeaveWhatTheyShould)
{
    std::vector<Command> mine;
    std::ranges::copy_if(all, std::back_inserter(mine),
                         [](const Command &command) { return command.name[0] == GetParam(); });
    for (size_t next = 0; next < mine.size();) {
        const std::string told = toldByChild([&](std::ostream &text) {
            const rlimit most = {60, 65}; // seconds of processor time
            setrlimit(RLIMIT_CPU, &most);
            useOwnFolder("own");
            stayOnOneProcessor();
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

INSTANTIATE_TEST_SUITE_P(By, Commands, testing::Range('A', 'Z'),
                         [](const auto &initial) { return std::string(1, initial.param); });

} // namespace
