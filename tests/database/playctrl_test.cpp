/*
 * Writes the play controls as a PLAYCTRL text block and reads them back, also from blocks that are
 * cut off or hold bad values. The controls are global variables, so a test sets them, makes a
 * block, sets other values and reads, and values() then shows which ones the block replaced.
 * TearDown puts the globals back for the tests that follow. The last test does the same for the
 * display line of an element.
 */
#include "core/database/playctrl.h"

#include <gtest/gtest.h>
#include <string.h>

#include <string>

#include "core/database/elemdict.h"
#include "core/model/graflist.h"
#include "core/opensyst/custom_effect.h"
#include "core/system/tokens.h"

namespace
{

class PlayControl : public testing::Test
{
  protected:
    FILE *file = tmpfile();

    // The adaptive flag is always cleared here, so a 1 in values() can only come from reading, as
    // with a stored step of 0.
    void set(int start, int end, int current, int step, int pause, float rate)
    {
        VN_frameStart = start;
        VN_frameEnd = end;
        VN_frameCurrent = current;
        VN_frameStep = step;
        VN_framePause = pause;
        VN_frameRate = rate;
        VN_stepAdaptive = 0;
    }
    static std::string values()
    {
        char text[100];
        snprintf(text, sizeof text, "%d %d %d %d %d %g %d", VN_frameStart, VN_frameEnd, VN_frameCurrent,
                 VN_frameStep, VN_framePause, VN_frameRate, VN_stepAdaptive);
        return text;
    }
    // The reader expects the file to stand behind the keyword, so the block is searched from the
    // start first.
    void readBlock()
    {
        rewind(file);
        ASSERT_EQ(1, VN_fileTokenReach(file, "PLAYCTRL", ';'));
        VN_dbReadPlayControlInfo(file);
    }
    void TearDown() override
    {
        fclose(file);
        vn_cusReadingAnim = 0;
        set(1, 100, 1, 1, 0, 30);
    }
};

TEST_F(PlayControl, SurvivesAWriteAndARead)
{
    set(10, 20, 15, /*step=*/0, 3, 23.976f);
    VN_dbWritePlayControlInfo(file);
    set(1, 2, 3, 4, 5, 6);
    readBlock();
    EXPECT_EQ("10 20 15 0 3 23.976 1", values());

    char line[80];
    rewind(file);
    // The second fgets overwrites the first line, which leaves the FRAME line to compare.
    ASSERT_TRUE(fgets(line, sizeof line, file) && fgets(line, sizeof line, file));
    EXPECT_STREQ("       FRAME 10 20 15 0 \n", line);
}

TEST_F(PlayControl, KeepsWhatACutFileDoesNotHold)
{
    fputs("PLAYCTRL FRAME 10 20 ", file);
    set(1, 2, 3, 4, 5, 6);
    readBlock();
    EXPECT_EQ("10 20 3 4 5 6 0", values());
}

TEST_F(PlayControl, KeepsItsRateWhereAFileHasNone)
{
    for (const char *rate : {"0", "-24", "inf", "nan"}) {
        rewind(file);
        fprintf(file, "PLAYCTRL RATE %s EndOfPLAYCTRL \n", rate);
        set(1, 2, 3, 4, 5, 6);
        readBlock();
        EXPECT_EQ("1 2 3 4 5 6 0", values()) << rate;
    }
}

// Merging a model into a scene may widen the range of frames, but must not change the other play controls.
TEST_F(PlayControl, OnlyWidensTheRangeWhileMerging)
{
    // While this is set, reading takes the smaller start and the larger end: 1 and 10 give 1, 15
    // and 20 give 20.
    vn_cusReadingAnim = 1;
    set(10, 20, 15, 2, 3, 24);
    VN_dbWritePlayControlInfo(file);
    set(1, 15, 3, 4, 5, 6);
    readBlock();
    EXPECT_EQ("1 20 3 4 5 6 0", values());
}

TEST(ElementLines, AreWrittenForUnusualElementsOnly)
{
    __VN_Elem elem = {}, copy = {};
    elem.dispState = VN_SHOW_VISIBLE;
    elem.colour = VN_grafnodeDefColor();
    FILE *file = tmpfile();
    VN_dbWriteElementDisplay(&elem, file);
    VN_dbWriteElementWireColor(&elem, file);
    // A visible element in the default colour leaves the file empty.
    EXPECT_EQ(0, ftell(file));

    elem.selState = 3;
    elem.dispState = 0x81;
    VN_dbWriteElementDisplay(&elem, file);
    rewind(file);
    // The keyword is consumed here, since the reader called below takes only what follows it.
    ASSERT_EQ(1, VN_fileTokenRead(file));
    EXPECT_STREQ("DISPLAY", VN_dbInToken);
    VN_dbReadElementDisplay(&copy, file);
    EXPECT_EQ(3, copy.selState);
    EXPECT_EQ(0x81, copy.dispState);
    fclose(file);
}

} // namespace
