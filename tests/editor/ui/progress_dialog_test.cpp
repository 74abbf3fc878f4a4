#include <gtest/gtest.h>
#include <string>

#include "core/system/process.h"
#include "core/system/progress.h"
#include "core/system/status.h"
#include "editor/ui/progress_dialog.h"
#include "tests/editor/dialog_user.h"

namespace
{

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
    const std::string blanks(70, ' ');
    EXPECT_EQ("begin to render\n\nRead Elements \n" + blanks + "\rhalf: 50.00% \r" + blanks +
                  "\rall: 100.00% \r\n" + blanks + "\nno light\n",
              errorOutputOf(work));

    VN_tellsProgress = 0;
    EXPECT_EQ("no light\n", errorOutputOf(work));
    VN_tellsProgress = 1;
    VN_standaloneRenderer = 0;
}

TEST(ProgressDialog, StaysAsLongAsTheWork)
{
    PresentUser user;
    user.stays = true;
    const auto shown = [](const char *work, const char *part, float percent) {
        vn_progressShow(work, part, percent);
        return vn_dialogsShown().size();
    };
    EXPECT_EQ(1u, shown("Reading", nullptr, 0));
    const uint32_t before = gl::checksum(gl::displayed());
    EXPECT_EQ(1u, shown("Reading", "half of it", 50));
    EXPECT_NE(before, gl::checksum(gl::displayed()));
    EXPECT_EQ(0u, shown(nullptr, nullptr, 0));
}

} // namespace
