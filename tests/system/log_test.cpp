/*
 * Writes the same three events under different values of VN_LOG and compares the lines of the log.
 * Unset means no file at all, 0 keeps the user's line, and 6 adds mouse and keys. The variable
 * must be set before the log is opened.
 */
#include "core/system/log.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <stdlib.h>
#include <string>
#include <unistd.h>

TEST(SessionLog, HoldsWhatItsVariableAsksFor)
{
    // The name ends in the process number, and the file lies in the current directory.
    const std::string path = "VN_LOG." + std::to_string(getpid());
    const struct {
        const char *wanted, *lines;
    } cases[] = {
        {nullptr, "none"}, {"0", "USER [3] Select\n"}, {"6", "USER [3] Select\nM[103,1,20,30]\nK[11,1]\n"}};
    for (const auto &c : cases) {
        if (c.wanted)
            setenv("VN_LOG", c.wanted, 1);
        else
            unsetenv("VN_LOG");
        VN_logOpen();
        VN_log(VN_LOGTYPE_USER, "[%d] %s", 3, "Select");
        VN_mouseLog(103, 1, 20, 30);
        VN_keyLog(11, 1);
        VN_logClose();

        std::string lines = std::filesystem::exists(path) ? "" : "none";
        std::ifstream file(path);
        // The time differs from run to run and is cut off. A line shorter than this would make
        // substr throw.
        constexpr size_t stamp = 21; // "Sat Dec 19 11:56:51  "
        for (std::string line; getline(file, line);)
            lines += line.substr(stamp) + "\n";
        EXPECT_EQ(lines, c.lines) << (c.wanted ? c.wanted : "unset");
        std::filesystem::remove(path);
    }
    unsetenv("VN_LOG");
}
