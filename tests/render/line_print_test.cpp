/*
 * Tests the printing of line drawings as PostScript by putting a shell script called lp first in
 * the PATH, so that printing runs it instead of a real spooler. The script stores its arguments
 * and its input as files, which the tests then search for the expected text. Each test starts from
 * a job for one plain drawing, and the table-driven ones copy that job, change the copy and print
 * it.
 */
#include "core/render/linefile/lines_to_postscript.h"

#include <regex>

#include "tests/accepted.h"
#include "tests/render/line_drawings.h"

// Prints with a spooler that only stores what it gets.
class LinePrint : public LineDrawings
{
  protected:
    void SetUp() override
    {
        LineDrawings::SetUp();
        // The environment belongs to the whole process, so the former value is kept for TearDown;
        // otherwise later tests would still find this lp.
        formerPath = getenv("PATH");
        setenv("PATH", (folder + ":" + formerPath).c_str(), 1);
        // The printf repeats its format for each argument, so a bar after each one shows where it
        // ends, even if it contains blanks.
        writeSpooler("printf '%s|' \"$@\" >" + path("arguments") + "; cat >" + path("pages"));
        draw("shot.1", {{{-1, 0}, {1, 0}}});
        draw("shot.12", {{{0, 0}, {1, 0.5f}}});
        job.file = path("shot.1.lin");
    }
    void TearDown() override
    {
        setenv("PATH", formerPath.c_str(), 1);
        LineDrawings::TearDown();
    }

    void writeSpooler(const std::string &script) const
    {
        write("lp", "#!/bin/sh\n" + script + "\n");
        std::filesystem::permissions(path("lp"), std::filesystem::perms::owner_all);
    }

    std::string print()
    {
        // Without this, a print that never reached the spooler would be judged by the pages of the
        // one before.
        std::filesystem::remove(path("pages"));
        EXPECT_EQ(1, VN_linPrintPostScript(job));
        return content("pages");
    }

    vn_LinePrint job;
    std::string formerPath;
};

TEST_F(LinePrint, DrawsWhatTheUserAskedFor)
{
    const struct {
        const char *what;
        void (*change)(vn_LinePrint &);
        std::vector<const char *> pieces; // in this order
    } cases[] = {
        {"plain",
         [](vn_LinePrint &) {},
         {"%!PS-Adobe-2.0", "%%BoundingBox: -216.000000 -216.000000 216.000000 216.000000\n",
          "0 setlinecap\n1 setlinewidth\n", "288 92 moveto\n(shot.1) show\n",
          "300 400 translate\n-216 0 m\n216 0 l\ns\n/#copies 1 def\nshowpage\n"}},
        {"moved, turned, framed",
         [](vn_LinePrint &job) {
             job.x = 1;
             job.y = -2;
             job.isLandscape = job.hasBox = true;
         },
         {"72 -144 translate\n-216 -216 m\n-216 216 l\n216 216 l\n216 -216 l\nclosepath\n  90.000000 "
          "rotate\n"}},
        {"mirrored", [](vn_LinePrint &job) { job.isMirroredX = true; }, {"\n216 0 m\n-216 0 l\n"}},
        {"a sequence with numbers",
         [](vn_LinePrint &job) {
             // Only drawings 1 and 12 exist, so the other numbers up to 20 must give no page. One
             // unit is 216 points here: the end at (1, 0.5) becomes 216 108.
             job.end = 20;
             job.showsFrame = true;
         },
         {"(shot \\(frame #1\\)) show", "showpage", "(shot \\(frame #12\\)) show", "0 0 m\n216 108 l",
          "showpage\n"}},
        {"numbers alone",
         [](vn_LinePrint &job) {
             job.end = 2;
             job.showsFrame = true;
             job.showsName = false;
         },
         {"( frame #1) show"}},
    };
    const vn_LinePrint plain = job;
    for (const auto &c : cases) {
        SCOPED_TRACE(c.what);
        job = plain;
        c.change(job);
        const std::string pages = print();
        // These header lines are left out since they depend on who prints and when.
        addToAccepted(std::string(c.what) + "\n" +
                      std::regex_replace(pages, std::regex("%%(For|Creation).*\n"), ""));
        size_t at = 0;
        for (const char *piece : c.pieces) {
            // The search goes on from the last find, which enforces the order of the pieces.
            at = pages.find(piece, at);
            ASSERT_NE(std::string::npos, at) << piece << "\nisn't in\n" << pages;
        }
    }
}

TEST_F(LinePrint, PrintersAndFilesMayHaveAnyName)
{
    print();
    EXPECT_EQ("", content("arguments").substr(1)); // without arguments, printf still writes the bar
    // The quote, the semicolon and the variable must reach the spooler as part of one argument,
    // not be interpreted by a shell.
    job.printer = "room 5'; echo \"$HOME\"";
    draw("it's (1)", {{{0, 0}, {1, 0}}});
    job.file = path("it's (1)");
    write("logo.ps", "% the logo\n");
    job.include = path("logo");
    const std::string pages = print();
    EXPECT_EQ("-d" + job.printer + "|", content("arguments"));
    EXPECT_EQ(0u, pages.find("% the logo\n%!PS"));
    EXPECT_NE(std::string::npos, pages.find("(it's \\(1\\)) show"));
}

TEST_F(LinePrint, TellsWhatWentWrong)
{
    const struct {
        void (*change)(vn_LinePrint &);
        const char *message;
    } cases[] = {
        {[](vn_LinePrint &job) { job.end = 0; }, "Start frame number bigger"},
        {[](vn_LinePrint &job) { job.include = "/nowhere/logo"; }, "File /nowhere/logo.ps not found"},
        {[](vn_LinePrint &job) { job.file = "/nowhere/shot"; }, "/nowhere/shot: No such file"},
        {[](vn_LinePrint &) {}, "Print: pipe error"},
        {[](vn_LinePrint &job) {
             job.start = 30;
             job.end = 31;
         },
         "shot.31"}, // none of the pages exists
    };
    writeSpooler("exit 1");
    const vn_LinePrint plain = job;
    for (const auto &c : cases) {
        job = plain;
        c.change(job);
        // A message left from the case before could otherwise satisfy the check.
        told.clear();
        EXPECT_EQ(0, VN_linPrintPostScript(job)) << c.message;
        EXPECT_NE(std::string::npos, told.find(c.message)) << told;
    }
}
