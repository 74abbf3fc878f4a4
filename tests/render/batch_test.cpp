/*
 * Renders small scenes as a batch does and checks what reaches the disk: the CPU times in
 * shot.stats, measured against the process's own clock, and the picture, even with output to files
 * switched off.
 */
#include <sys/times.h>
#include <unistd.h>

#include <fstream>
#include <sstream>

#include "core/render/sequence.h"
#include "tests/render/rendered_scene.h"

// A batch has no display, so the pictures must be written into files, whatever the settings say.
TEST_F(RenderedScene, TellsItsTimeBesideThePicture)
{
    const auto used = [] {
        tms usage;
        times(&usage);
        return double(usage.tms_utime) / double(sysconf(_SC_CLK_TCK));
    };
    // With this head start, times counted from the start of the process would exceed the limit
    // below.
    while (used() < 0.1) // what the process did before doesn't count
        ;
    addSquare("wall", paint("red", 1, 0, 0), 8, 0);
    VN_defaultControl.timestat = 1;
    const double before = used();
    ASSERT_TRUE(VN_sequenceRender());
    // The clock advances in ticks, so a reading can lag; at 100 ticks a second, the allowance is
    // two of them.
    const double most = used() - before + 0.02;
    VN_defaultControl.timestat = 0;

    std::ifstream file(path("shot.stats"));
    std::stringstream text;
    text << file.rdbuf();
    // Times that aren't found in the text stay at -1 and fail the checks below.
    double update = -1, render = -1;
    EXPECT_EQ(2, sscanf(text.str().c_str(),
                        "frame 1, after update: real %*d sec  CPU %lf sec\n"
                        "frame 1, after render: real %*d sec  CPU %lf sec\n",
                        &update, &render))
        << text.str();
    EXPECT_GE(update, 0);
    EXPECT_GE(render, 0);
    EXPECT_LE(update + render, most);
}

TEST_F(RenderedScene, IsRenderedIntoFilesByABatch)
{
    addSurface("sheet", addMaterial("white"), {{-1, -1, 0}, {1, -1, 0}, {1, 1, 0}, {-1, 1, 0}},
               {{0, 1, 2, 3}});
    VN_defaultControl.outtofil = 0;
    VN_defaultControl.output = VN_RENDER_GHOST;
    // The failing renderer comes first, as a picture from the other one would still be there.
    EXPECT_NE(0, VN_callRender());
    EXPECT_FALSE(std::filesystem::exists(path("shot.1.pic")));
    VN_defaultControl.output = VN_RENDER_BUILT_IN;
    EXPECT_EQ(0, VN_callRender());
    EXPECT_TRUE(std::filesystem::exists(path("shot.1.pic")));
}
