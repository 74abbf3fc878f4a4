/*
 * Plays a user who opens the support form twice from the system information, leaves it once and
 * sends it once, then adds the resulting letter to the accepted text. The clicks are queued first,
 * and VN_infoIrix() has to use up all of them. A script called mail stands in for the real one and
 * catches its arguments and input in a file.
 */
#include "editor/system/system_info.h"

#include <fstream>
#include <sstream>

#include "core/dialog/dialog.h"
#include "core/dialog/items.h"
#include "core/system/process.h"
#include "core/system/temporary_value.h"
#include "dialogs/system_information.h"
#include "dialogs/technical_support.h"
#include "tests/accepted.h"
#include "tests/editor/module_pages.h"
#include "tests/editor/ui/main_window.h"
#include "tests/folder.h"

struct SystemInfo : MainWindow {
    // The position is worked out when the step is queued, not when it is played: an item from x
    // 100 to 180 is clicked at 140.
    void click(int dialog, int item, int button = gl::LEFTMOUSE)
    {
        const VN_Scroll &area = VN_dialogGet(dialog)->item(item);
        steps.insert(steps.end(), {gl::pointer((area.x1 + area.x2) / 2, (area.y1 + area.y2) / 2),
                                   gl::press(button), gl::release(button)});
    }

    std::vector<gl::Step> steps;
};

// Of what differs from machine to machine, only the titles are compared.
TEST_F(SystemInfo, IsMailedWithWhatTheUserHasFilledIn)
{
    const OwnFolder folder;
    const std::string letter = folder / "letter", path = getenv("PATH");
    std::ofstream(folder / "mail") << "#!/bin/sh\necho \"$@\" >> " + letter + "\ncat >> " + letter + "\n";
    std::filesystem::permissions(folder / "mail", std::filesystem::perms::owner_all);
    // The script's folder goes first so that its mail is the one found. The old path stays behind
    // it because the script needs cat.
    setenv("PATH", (std::string(folder) + ":" + path).c_str(), 1);
    setenv("VN_SUPPORT", "help@example.com", 1);
    char anna[] = "anna";
    const TemporaryValue name(VN_username, anna);

    modulePages();
    using namespace dialogs;
    constexpr int COMPANY = 7, PHONE = 9;
    for (const auto &[field, key, last] :
         {std::tuple(COMPANY, 'c', technical_support::EXIT), {PHONE, '5', technical_support::SEND}}) {
        click(system_information::DIALOG, system_information::SUPPORT);
        click(technical_support::DIALOG, field, gl::RIGHTMOUSE);
        steps.push_back(gl::type(key));
        click(technical_support::DIALOG, last);
    }
    click(system_information::DIALOG, system_information::EXIT);
    gl::play(steps);
    VN_infoIrix();
    EXPECT_EQ(0u, gl::stepsLeft());

    bool isFact = false;
    std::ifstream lines(letter);
    // addToAccepted() runs after the body, so it gets the shortened line: "a\tb" between the two
    // headings is added as "a".
    for (std::string line; std::getline(lines, line); addToAccepted(line + "\n")) {
        isFact = (isFact || line == "SYSTEM INFO") && line != "GL INFO";
        if (isFact)
            line = line.substr(0, line.find('\t'));
    }
    setenv("PATH", path.c_str(), 1);
    unsetenv("VN_SUPPORT");
}
