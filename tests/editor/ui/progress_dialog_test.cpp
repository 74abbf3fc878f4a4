/*
 * Checks what the status and progress functions write to standard error while
 * VN_standaloneRenderer is 1: everything at first, then just the warning once VN_tellsProgress is
 * 0. Both passes run the same work through errorOutputOf, which returns the captured text.
 */
#include <gtest/gtest.h>
#include <string>

#include "core/system/process.h"
#include "core/system/progress.h"
#include "core/system/status.h"

namespace
{

// Takes a plain function pointer, so a lambda passed here can't capture anything.
std::string errorOutputOf(void (*work)())
{
    testing::internal::CaptureStderr();
    work();
    return testing::internal::GetCapturedStderr();
}

TEST(ProgressDialog, OnlyWarningsAreWrittenForHostsThatShowProgressThemselves)
{
    VN_standaloneRenderer = 1;
    const auto work = [] {
        VN_displayStatus("begin to render");
        VN_dialogInProgressOpen("Read Elements");
        VN_dialogInProgressSet("half", 50);
        VN_dialogInProgressSet("all", 100);
        VN_dialogInProgressClose();
        displayStatusWarning("no light");
    };
    // Seventy blanks wipe the former progress text, and the carriage return after them starts the
    // next one at the left edge.
    const std::string blanks(70, ' ');
    EXPECT_EQ("begin to render\n\nRead Elements \n" + blanks + "\rhalf: 50.00% \r" + blanks +
                  "\rall: 100.00% \r\n" + blanks + "\nno light\n",
              errorOutputOf(work));

    VN_tellsProgress = 0;
    EXPECT_EQ("no light\n", errorOutputOf(work));
    VN_tellsProgress = 1;
    VN_standaloneRenderer = 0;
}

} // namespace
